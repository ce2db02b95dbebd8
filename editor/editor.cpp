/*
 * Builds the window's controls from tables, places them, and passes keys and notices between the
 * window and the instrument. Layout builds once and afterwards only places, with all sizes taken
 * from one WindowState. Desk holds the services that controls, cards and key commands share. Keys
 * run through a fixed chain in OnKey, where the first taker ends the search. OnIdle polls for
 * whatever may have changed without a notice, such as the shown pages and the track focus.
 */
#include "editor/editor.h"

#include "blocks/canvas/scroll_control.h"
#include "blocks/canvas/tabs.h"
#include "blocks/layout/tables.h"
#include "controls/cards/logo.h"
#include "controls/cards/macro_overlay.h"
#include "controls/links/mod_intensity_overlay.h"
#include "controls/links/modulation_overlay.h"
#include "controls/panel.h"
#include "controls/preset_actions.h"
#include "editor/cards/performance_overlay.h"
#include "editor/films/film_tabs.h"
#include "editor/films/video_sample_overlay.h"
#include "editor/hints.h"
#include "editor/open_work.h"
#include "editor/panic_flash.h"
#include "editor/services.h"
#include "editor/services/tags.h"
#include "editor/shared_files.h"
#include "editor/velmora/daily_news.h"
#include "editor/velmora/outside_files.h"
#include "editor/velmora/velmora_blocks.h"
#include "editor/velmora/velmora_history.h"
#include "editor/velmora/velmora_keys.h"
#include "editor/velmora/velmora_macros.h"
#include "editor/velmora/velmora_pedals.h"
#include "editor/velmora/velmora_presets.h"
#include "editor/velmora/velmora_samples.h"
#include "editor/velmora/velmora_waves.h"
#include "editor/velmora/velmora_window.h"
#include "editor/velmora/window_queries.h"
#include "framework/graphics/menus/popup_menu_control.h"
#include "instrument/core/settings.h"
#include "instrument/core/song/sequencer_editor.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/core/state/data_folders.h"
#include "instrument/synth/waves/wave_generator.h"

namespace editor {

namespace {

// Layout divides this by the scale when that is below 1.
constexpr float kMenuText = 14;  // pixels at least, or small scales couldn't be read

}  // namespace

// Members are built in the order of their declaration, and later ones hold on to earlier ones:
// work needs cards, history and presets need work, services gathers most of them, and outside and
// queries come last. Moving a declaration can hand out something that isn't built yet. What needs
// notices but is declared before it, like samples, is connected in the constructor's body.
struct Editor::Desk {
  Desk(Velmora& velmora, IGraphics& graphics, Host& host, std::function<void()> onPages,
       std::function<void()> flash, std::function<void()> releaseKeys, std::function<std::string()> html)
      : blocks(velmora, std::move(onPages)),
        waves(velmora),
        samples(velmora),
        keys(velmora, std::move(releaseKeys)),
        history(velmora, work, std::move(flash)),
        presets(velmora, work),
        window(velmora, graphics),
        macros(velmora),
        news({.version = controls::VersionOf(velmora), .dataFolder = velmora.mFolders->root}),
        effects(velmora),
        services{{host, cards, blocks, waves, &samples},
                 keys,
                 history,
                 presets,
                 notices,
                 window,
                 macros,
                 news,
                 effects},
        outside(velmora, graphics, services, std::move(html)),
        queries(&velmora, cards, host, graphics) {
    samples.Follow(notices);
    // A new sound drops the section that was picked up for copying, as Escape does.
    notices.Listen([this](IEditorLink::Notice notice, int) {
      if (notice == IEditorLink::kNewSound) blocks.copied = {};
    });
  }

  CardStack cards;
  OpenWork work{cards};
  VelmoraBlocks blocks;
  VelmoraWaves waves;
  VelmoraSamples samples;
  VelmoraKeys keys;
  VelmoraHistory history;
  VelmoraPresets presets;
  Notices notices;
  VelmoraWindow window;
  VelmoraMacros macros;
  AnnouncerManager news;
  DailyNews dailyNews{news};
  VelmoraPedals effects;
  Services services;
  OutsideFiles outside;
  WindowQueries queries;
};

// The callbacks use mFlash and mKeys, which are set only after the desk is built, so the desk must
// not call them while it is being constructed. The desk also copies droppedPage before commands is
// moved into mCommands; that holds because mDesk is declared first.
Editor::Editor(Velmora& velmora, IGraphics& graphics, ProgramCommands commands)
    : mVelmora(velmora),
      mGraphics(graphics),
      mHost(velmora),
      mDesk(std::make_unique<Desk>(
          velmora, graphics, mHost, [this] { PlacePages(); }, [this] { mFlash->Trigger(); },
          [this] { ReleasePressedKeys(); }, commands.droppedPage)),
      mCommands(std::move(commands)),
      mKeys(mDesk->keys),
      mCards(mDesk->cards),
      mPages(ShownPages()) {
  mVelmora.SetEditorLink(this);
  mDesk->cards.onChange = [this] { OnCards(); };
}

// Keys are let go while the services still exist. Clearing the link here keeps the instrument from
// calling an editor whose members are being destroyed.
Editor::~Editor() {
  mKeys.ReleaseAll();
  mVelmora.SetEditorLink(nullptr);
}

void Editor::OnOpened() {
  mDesk->window.OnOpened();
}

// Open edits and a running recording are finished first, so that the preset saved at the end
// contains them.
void Editor::OnClosing() {
  FinishEdits();
  if (ISequencerEditor* song = mVelmora.Song().Editor()) song->FinishRecording();
  mVelmora.CancelOfflineRender(true);
  mDesk->window.Remember();
  mVelmora.SaveAutosavePreset();
}

// --- Layout

IControl* Editor::Make(const Row& row, int block, int section) {
  // A block of -1 means a panel outside the canvas: its rows keep their own parameter, tag and
  // box. In a block the box moves right by the block's place, and a tag of 100 with a step of 10
  // becomes 120 in block 2. Negative parameters and tags pass through unchanged.
  const bool inBlock = block >= 0;
  const float left = inBlock ? kFirstBlock + kBlockPitch * static_cast<float>(block) : 0;
  const int param = row.param >= 0 && inBlock ? mHost.NumberOf(block, row.param) : row.param;
  const int tag = row.tag >= 0 && inBlock ? row.tag + row.tagStep * block : row.tag;
  IControl* control = row.make({row, mDesk->services, block, section, param, row.box.Moved(left, 0)});
  return mGraphics.AttachControl(control, tag);
}

// Adds one control for each row in the same order, because Layout matches controls and places by
// index.
void Editor::BuildPanel(const PanelTable& table) {
  BuiltPanel& panel = mPanels.emplace_back(BuiltPanel{table, {}});
  for (const Row& row : table.rows) panel.controls.push_back(Make(row, -1, -1));
}

// The order of attaching matters: later controls lie above earlier ones, and two places count on a
// position. Layout takes control 0 for the background, and OnKey takes the flash for the last.
void Editor::Build() {
  mGraphics.AttachPopupMenuControl();
  mGraphics.AttachTextEntryControl();
  mGraphics.EnableTooltips(false);  // their texts are help's
  mGraphics.SetKeyHandlerFunc([this](const IKeyPress& key, bool isUp) { return OnKey(key, isUp); });
  mGraphics.mDropHandlerFunc = [this](const std::vector<std::string>& paths, float x, float y) {
    mDesk->outside.Drop(paths, x, y);
    return true;
  };
  mGraphics.AttachControl(new PanelControl(mHost, mGraphics.GetBounds(), look::kWindow));
  mCanvas = new PluginScrollControl(mHost, [this](int block, Page page) { return ShowsPage(block, page); });
  std::vector<SectionTable> tables(BlockTables().begin(), BlockTables().end());
  tables.push_back({0, FilmTabRows()});
  for (int block = 0; block < kNumBlocks; ++block) {
    for (const SectionTable& table : tables) {
      for (const Row& row : table.rows) {
        // Rows of block tables must make a Control or something derived from it, since the cast
        // doesn't check.
        auto* control = static_cast<Control*>(Make(row, block, table.section));
        mCanvas->AddControl(*control, control->GetRECT(), block, table.section, row.page);
      }
    }
  }
  mCanvas->SetTabs(mGraphics.AttachControl(new BlockTabs(mHost, mDesk->blocks, *mCanvas)),
                   mGraphics.AttachControl(new SectionTabs(mHost, *mCanvas)));
  mGraphics.AttachControl(mCanvas, PluginScrollControl::kTag);
  mHost.SetCanvas(mCanvas);
  for (const PanelTable& table : {TopPanelTable(), BottomPanelTable(), FloatingTable()}) BuildPanel(table);
  mCards.Make(mGraphics, {mVelmora, mDesk->services, mCommands});
  mDepths = mGraphics.AttachControl(new ModIntensityOverlay(mHost));
  mLayers = {mDepths, mGraphics.AttachControl(new ModulationOverlayControl(mHost))};
  mDesk->outside.AttachChooser();
  mHints = mGraphics.AttachControl(new HintOverlay(mHost, HintRules()));
  // Stays the last of the controls attached here: OnKey concludes from any other control at the
  // end that something covers the window.
  mFlash = mGraphics.AttachControl(new PanicFlashOverlay(mGraphics.GetBounds()));
}

HintOverlay::Rules Editor::HintRules() {
  // Holds a reference to the settings, so a change counts at once. The setting is in milliseconds:
  // 1500 gives 1.5 seconds, and -1 is returned when either switch is off.
  const auto delay = [&now = mVelmora.mSettings] {
    return now.legacyHints && now.enableHints ? now.hintDelay / 1000.0 : -1;
  };
  const auto stop = [this] {
    mVelmora.ChangeSettings([](Settings& settings) { settings.enableHints = false; });
  };
  const auto button = [this] { return mGraphics.GetControlWithTag(Tag::kHelp)->GetRECT(); };
  return {HelpTexts(), delay, stop, button};
}

WindowState Editor::Window() const {
  WindowState window{.width = static_cast<float>(mGraphics.Width()),
                     .height = static_cast<float>(mGraphics.Height()),
                     .scale = mGraphics.DrawScale(),
                     .top = mDesk->window.ShownTopPanel(),
                     .bottomCollapsed = mDesk->window.IsBottomCollapsed(),
                     .sectionZoomed = mCanvas && mCanvas->View().IsZoomed(),
                     .trackFocused = mVelmora.mModes.mTrackFocus >= 0};
  // Fills in the heights that depend on open cards. MissingSources is asked with the window as
  // filled so far, so the strip's height has to come last; each set bit in its result counts as
  // one source.
  if (mDesk->cards.IsOpen(CardId::kMacros))
    window.cardBottom = window.TopHeight() + MacroOverlay::HeightFor(window.width);
  if (mDesk->cards.IsOpen(CardId::kPerformance))
    window.stripHeight = PerformanceOverlay::HeightFor(window.width, std::popcount(MissingSources(window)));
  return window;
}

void Editor::Layout() {
  // The canvas doubles as the sign that everything is built.
  if (!mCanvas) Build();
  const WindowState window = Window();
  mGraphics.GetControl(0)->Place(window.Bounds());
  mFlash->Place(window.Bounds());
  for (IControl* layer : mLayers) layer->Place(window.Bounds());
  mHints->Place(window.Bounds());
  mGraphics.GetPopupMenuControl()->SetArea(window.Menus());
  // At a scale of 0.5 the text is set to 28 units, which is 14 pixels on the screen. From a scale
  // of 1 upwards it stays at 14 units and grows with the window.
  mGraphics.GetPopupMenuControl()->SetText(kMenuText / std::min(1.f, window.scale));
  mCanvas->SetArea(window.Canvas());
  static_cast<PerformanceOverlay*>(mDesk->cards.Find(CardId::kPerformance))->List(MissingSources(window));
  mCards.Place(window);
  for (const BuiltPanel& panel : mPanels) {
    const std::vector<Place> places = PlaceRows(panel.table, window);
    for (size_t i = 0; i < places.size(); ++i) {
      panel.controls[i]->Place(places[i].box);
      // Equal values mean that the control's state is the opposite of what is wanted, so Hide is
      // called only on a change.
      if (panel.controls[i]->IsHidden() == places[i].shown) panel.controls[i]->Hide(!places[i].shown);
    }
  }
}

bool Editor::ShowsPage(int block, Page page) const {
  // LFO pages are chosen apart from the others, so one can be visible next to the oscillator or
  // sample page.
  if (const int lfo = LfoOf(page); lfo >= 0) return lfo == mDesk->blocks.ShownLfo(block);
  const Page shown = mPages[static_cast<size_t>(block)];
  // A block that plays a sample keeps its oscillator controls and gets the sample's in addition.
  return page == Page::kAlways || page == shown || (page == Page::kOscillator && shown == Page::kSample);
}

Editor::Pages Editor::ShownPages() const {
  Pages pages;
  for (int b = 0; b < kNumBlocks; ++b) {
    // The sample page isn't chosen by itself: it takes the place of an open oscillator page while
    // the wave is a sample. On other pages the wave makes no difference.
    const bool samples = mVelmora.BlockValue(b, BlockParam::kWaveform) == static_cast<int>(Wave::kSample);
    const Page page = mDesk->blocks.ShownPage(b);
    pages[static_cast<size_t>(b)] = samples && page == Page::kOscillator ? Page::kSample : page;
  }
  return pages;
}

void Editor::PlacePages() {
  // Must be set before the controls are placed, since the canvas asks ShowsPage, which reads
  // mPages.
  mPages = ShownPages();
  mCanvas->PlaceControls();
}

// --- Keys

// Keys that sound are let go whatever else is going on.
bool Editor::OnKey(const IKeyPress& key, bool isUp) {
  if (isUp) return mKeys.Release(key.Place());
  // What the program has put over the window hears of Escape next, and the cards below hear nothing.
  const bool isCovered = mGraphics.GetControl(mGraphics.NControls() - 1) != mFlash;
  if (isCovered && key.VK == kVK_ESCAPE) return false;
  if (key.VK == kVK_ESCAPE && mHost.link.InHand()) {
    mHost.link.Cancel();
    return true;
  }
  // Escape is used up only if help was on; otherwise the key goes on down the chain.
  if (key.VK == kVK_ESCAPE && std::exchange(mHost.helps, false)) return true;
  if (!isCovered && mDesk->cards.OnKey(key)) return true;
  // A song that plays is stopped from anywhere.
  Card* song = mDesk->cards.Find(CardId::kSong);
  if (key.VK == kVK_SPACE && song && song->OnKey(key)) return true;
  // Ctrl with Alt is left alone, because AltGr arrives as both on Windows and types ordinary
  // characters.
  if (key.C) return !key.A && OnCommand(key, isCovered || mDesk->work.IsVeiled());
  if (key.VK == kVK_ESCAPE) return OnEscape();
  // Only keys without Ctrl that nothing above has taken get to play notes.
  return mKeys.Press(key);
}

// One thing after another: a copy that is picked up, an enlarged section, full screen.
bool Editor::OnEscape() {
  if (mDesk->blocks.copied != CopiedSection{}) {
    mDesk->blocks.copied = {};
  } else if (mCanvas->View().IsZoomed()) {
    mCanvas->ClearFocusGroup();
  } else if (mDesk->window.IsFullScreen()) {
    mDesk->window.ToggleFullScreen();
  } else {
    return false;
  }
  return true;
}

// Strips among the cards take room from the canvas.
void Editor::OnCards() {
  KeyServices& keys = mDesk->keys;
  if (std::exchange(keys.silenced, mDesk->cards.SilencesKeys()) != keys.silenced) ReleasePressedKeys();
  mGraphics.RunLayout();
}

// Full screen and quitting work even under a veil. Other commands are swallowed there, so that
// undo can't change what lies beneath.
bool Editor::OnCommand(const IKeyPress& key, bool isVeiled) {
  // A program may leave a command empty, and calling an empty std::function throws.
  const auto run = [](const std::function<void()>& command) {
    if (command) command();
  };
  if (key.VK == kVK_RETURN) {
    mDesk->window.ToggleFullScreen();
  } else if (key.VK == 'Q') {
    run(mCommands.quit);
  } else if (isVeiled) {
    return true;
  } else if (key.VK == 'Z' && !key.S) {
    // Shift is excluded here, so Ctrl+Shift+Z falls through to the next branch and redoes.
    mDesk->history.Undo();
  } else if (key.VK == 'Z' || key.VK == 'Y') {
    mDesk->history.Redo();
  } else if (key.utf8[0] == ',') {
    // Compared by the typed character, as the key code of a comma depends on the keyboard layout.
    run(mCommands.preferences);
  }
  return true;  // a letter with Ctrl is never a note
}

// --- From the instrument

void Editor::RedrawAll() {
  mGraphics.SetAllControlsDirty();
}

// Clears both sides: the notes held by computer keys, and what each control keeps as pressed.
void Editor::ReleasePressedKeys() {
  mKeys.ReleaseAll();
  for (int i = 0; i < mGraphics.NControls(); ++i) mGraphics.GetControl(i)->ResetPressedKeys();
}

void Editor::FinishEdits() {
  mDesk->cards.FinishEdits();
  mHost.link.Cancel();
  // Null until Build has run, and edits may be finished before that.
  if (mDepths) mDepths->FinishEdits();
  mGraphics.FinishEdits();
}

void Editor::ShowMessage(const std::string& caption, const std::string& text) {
  mGraphics.ShowMessageBox(text.c_str(), caption.c_str(), kMB_OK);
}

void Editor::AskWhereToSave(const std::string& name, const std::string& folder, const std::string& ending,
                            std::function<void(const std::string& path)> then) {
  mGraphics.PromptForFile(
      name, folder, EFileAction::Save, ending.c_str(),
      [then = std::move(then)](const std::string& path, const std::string&) { then(path); });
}

VideoSampleOverlay* Editor::FilmPanel() const {
  return static_cast<VideoSampleOverlay*>(mDesk->cards.Find(CardId::kFilms));
}
double Editor::VideoSynthShape() const {
  const VideoSampleOverlay* films = FilmPanel();
  return films ? films->SynthShape() : 0;
}

// Listeners hear of a new sound before the view moves.
void Editor::OnNotice(Notice notice, int block) {
  mDesk->notices.Tell(notice, block);
  if (notice == kNewSound) ShowSomethingOn();
}

// What was looked at in the last sound may be off in this one.
void Editor::ShowSomethingOn() {
  if (!mCanvas) return;
  const CanvasView& view = mCanvas->View();
  const auto isSeen = [&](int block) {
    // Groups are numbered block by block, so the whole-number division gives the block of the
    // enlarged section.
    if (view.IsZoomed()) return view.group / kSections == block;
    // A block counts as seen when its middle lies within the pane; an edge that peeks in isn't
    // enough.
    const float middle = kBlockPitch * static_cast<float>(block) + kFirstBlock + kBlockWidth / 2 - view.x;
    return middle > 0 && middle < view.Pane().W();
  };
  int first = -1;
  // Runs backwards so that first ends as the lowest block that is on: with 1 and 2 on and neither
  // seen, it becomes 2, then 1. One seen block that is on ends the search and leaves the view
  // alone.
  for (int b = kNumBlocks - 1; b >= 0; --b) {
    if (!mVelmora.BlockSwitch(b, BlockParam::kOscOn)) continue;
    if (isSeen(b)) return;
    first = b;
  }
  // Still -1 when all blocks are off; then the view stays.
  if (first >= 0) mCanvas->NavigateAndFocusOsc(first);
}

// Whoever turns a page or changes a wave, the controls come and go.
void Editor::OnIdle() {
  const bool isFocused = mVelmora.mModes.mTrackFocus >= 0;
  // The focus is part of WindowState, so its start and end each need one new layout.
  if (std::exchange(mWasFocused, isFocused) != isFocused) mGraphics.RunLayout();
  mDesk->samples.OnIdle();
  mDesk->news.OnIdle();
  mDesk->dailyNews.OnIdle(mVelmora, mDesk->cards);
  for (const std::string& path : TakeSharedFiles()) {
    mDesk->dailyNews.Skip();
    mDesk->outside.Open(path);
  }
  mDesk->outside.OnIdle();
  mDesk->work.OnIdle();
  if (VideoSampleOverlay* films = FilmPanel()) films->OnIdle();
  // Compares on each idle call but places the controls only on a difference, which keeps the
  // polling cheap.
  if (ShownPages() != mPages) PlacePages();
}

}  // namespace editor
