/*
 * Builds the effect's window and keeps its parts in step. The first Layout calls Build, and later
 * ones only place what is there: header, macro strip, then board and columns in the same area,
 * with cards and overlays across the whole window. OnIdle swaps between board and columns,
 * OnNewSound breaks off what was in progress. The plugin reaches the editor through two callbacks,
 * which are given back when it closes.
 */
#include "effect/editor/editor.h"

#include "blocks/wave_editor/custom_wave_editor.h"
#include "blocks/window/corner.h"
#include "blocks/window/scale_menu.h"
#include "controls/cards/about_card.h"
#include "controls/cards/hint_overlay.h"
#include "controls/cards/macro_overlay.h"
#include "controls/links/mod_intensity_overlay.h"
#include "controls/links/modulation_overlay.h"
#include "controls/news/announcer_overlay.h"
#include "controls/panel.h"
#include "controls/preset_actions.h"
#include "effect/editor/hints.h"
#include "effect/editor/product_page.h"
#include "framework/graphics/menus/popup_menu_control.h"
#include "framework/x11/x11_window.h"
#include "pedals/board.h"
#include "support/paths.h"

namespace velmora_fx {
namespace {

constexpr float kMenuText = 14;   // pixels at least, or small scales couldn't be read
constexpr double kHintDelay = 1;  // seconds
constexpr float kButtons = 108;   // what scale and corner take of the board's lower edge

pedals::BoardSetup Board() {
  pedals::BoardMeasures measures;
  measures.gap = 20;
  measures.shelfWidth = measures.pedalWidth;
  // Keeps the shelf clear of the scale button, which begins 98 from the right edge, with 10 to
  // spare.
  measures.shelfEnd = kButtons;
  measures.near = 36;
  return {.slots = {0, 1, 2, 3, 4, 5, 6, 7, 8, 9},
          .hasSends = false,
          .closes = false,
          .dragsAnywhere = true,
          .playsInLine = true,
          .measures = measures};
}

// One for all windows, and for as long as the module is loaded: what the server has told stays known.
AnnouncerManager& News() {
  static AnnouncerManager news({.version = VELMORA_FX_VERSION,
                                .versionMember = "latest_fx_version",
                                .dataFolder = DataRoot("VelmoraFX")});
  return news;
}

}  // namespace

Editor::Editor(VelmoraFX& plugin, IGraphics& graphics)
    : mPlugin(plugin),
      mGraphics(graphics),
      mHost(plugin),
      mMacros(plugin),
      mPresets(plugin),
      mPedals(plugin),
      mColumns(plugin, mHost, mCards),
      mWindow(plugin, graphics),
      mNews(News()) {
  // Both callbacks hold this object's address, so LetGo must clear them before it is gone.
  mPlugin.onIdle = [this] { OnIdle(); };
  mPlugin.onNewSound = [this] { OnNewSound(); };
}

Editor::~Editor() {
  LetGo();
}

// Once it is closed, the next one may be there already.
void Editor::LetGo() {
  // Works once. The destructor after OnClosing finds the flag down and leaves alone the callbacks
  // that a next editor may have set by then.
  if (!std::exchange(mIsHeard, false)) return;
  mPlugin.onIdle = mPlugin.onNewSound = nullptr;
}

// Needs the controls that Build makes: mDepths and mBoard are used without a test.
void Editor::FinishEdits() {
  mHost.link.Cancel();
  mDepths->FinishEdits();
  mCards.FinishEdits();
  mBoard->FinishEdits();
  mGraphics.FinishEdits();
}

void Editor::OnClosing() {
  // Edits end while the plugin's callbacks are still in place; LetGo comes last.
  FinishEdits();
  mWindow.Remember();
  LetGo();
}

void Editor::Build() {
  mGraphics.AttachPopupMenuControl();
  mGraphics.AttachTextEntryControl();
  mGraphics.SetKeyHandlerFunc([this](const IKeyPress& key, bool isUp) { return !isUp && OnKey(key); });
  // Null on platforms with another window class, and then there is nothing to set. Under X11 the
  // window asks for keys just while a card silences them or a link is armed.
  if (auto* window = dynamic_cast<X11Window*>(&mGraphics.Window()))
    window->SetNeedsKeys([this] { return mCards.SilencesKeys() || mHost.link.IsArmed(); });
  mGraphics.mDropHandlerFunc = [this](const std::vector<std::string>& paths, float, float) {
    return ImportDropped(mGraphics, mPresets, paths);
  };
  // Attached first, so it lies beneath all that follows; the order of the calls below is the order
  // of the layers.
  mGround = mGraphics.AttachControl(new PanelControl(mHost, mGraphics.GetBounds(), look::kWindow));
  mColumns.Build(mGraphics);
  mBoard = mGraphics.AttachControl(new pedals::FXOverlay(mHost, mPedals, Board()));
  mHeader.Build(mGraphics, {mPlugin, mHost, mCards, mMacros, mPresets, mNews});
  mMacroStrip = new MacroOverlay(mHost, mMacros);
  mMacroStrip->Hide(true);
  // Added without silencesKeys, unlike the cards below, so the keys go on playing while the strip
  // is open.
  mCards.Add(CardId::kMacros, *mMacroStrip, {});
  mGraphics.AttachControl(mMacroStrip);
  mCards.onChange = [this] { Layout(); };
  mScale =
      mGraphics.AttachControl(new blocks::ScaleMenuButton(mHost, mWindow, {}), blocks::ScaleMenuButton::kTag);
  mCorner = mGraphics.AttachControl(new blocks::CustomCornerResizer(mHost, mWindow, {}),
                                    blocks::CustomCornerResizer::kTag);
  mReadout = mGraphics.AttachControl(new blocks::SizeReadout(mHost, mWindow, {}));
  // Every card made here starts hidden, silences the keys while open and joins mLayers, which
  // Layout stretches over the window.
  const auto card = [this](CardId id, Card* its, CardSize size = CardSize::kVeil) {
    its->Hide(true);
    mCards.Add(id, *its, {.size = size, .silencesKeys = true});
    mLayers.push_back(mGraphics.AttachControl(its));
  };
  card(CardId::kWave, new blocks::CustomWaveEditor(mColumns.Services()), CardSize::kPage);
  if (mNews.HasServer())  // or its button stays dark
    card(CardId::kNews, new AnnouncerOverlay(mHost, mNews, AnnouncerOverlay::kOnlyByButton));
  card(CardId::kAbout,
       new AboutOverlayControl(mHost, {"Dovrane VelmoraFX", "Ten effects in any order", ProductPage()}));
  // Kept by name as well as in mLayers, because FinishEdits has to reach it.
  mDepths = mGraphics.AttachControl(new ModIntensityOverlay(mHost));
  mLayers.push_back(mDepths);
  mLayers.push_back(mGraphics.AttachControl(new ModulationOverlayControl(mHost)));
  const auto delay = [] { return kHintDelay; };
  mLayers.push_back(mGraphics.AttachControl(new HintOverlay(mHost, {HelpTexts(), delay, nullptr})));
}

void Editor::Layout() {
  // The ground is the first control that Build stores, so it tells whether the window has been
  // built.
  if (!mGround) Build();
  const IRECT window = mGraphics.GetBounds();
  const float scale = std::min(1.f, mGraphics.DrawScale());
  mHeader.Place(window.R);
  // When the header has room for the macros again, the strip isn't needed. Closing it changes the
  // cards, and mCards.onChange runs Layout anew, so this pass stops here.
  if (mCards.IsOpen(CardId::kMacros) && !mHeader.HidesMacros()) return mCards.Close(CardId::kMacros);
  const float strip = mCards.IsOpen(CardId::kMacros) ? MacroOverlay::HeightFor(window.R) : 0;
  // Placed at its full height even while closed; what lies below begins under it only when it is
  // open, as strip is 0 otherwise.
  mMacroStrip->Place(IRECT::Sized(0, blocks::Header::kHeight, window.R, MacroOverlay::HeightFor(window.R)));
  mHost.area = {0, blocks::Header::kHeight + strip, window.R, window.B};
  mGraphics.GetPopupMenuControl()->SetArea(mHost.area.Inset(8, 2));
  // Units shrink with the scale, so the size is divided by it: at 0.5 the text gets 28 units,
  // which are 14 pixels. Above 1 the divisor stays 1 and the text grows with the window.
  mGraphics.GetPopupMenuControl()->SetText(kMenuText / scale);
  mGround->Place(window);
  mBoard->Place(mHost.area);
  mColumns.Place(mHost.area);
  // 62 wide and 28 high, ending 6 to the left of the corner.
  mScale->Place({window.R - 98, window.B - 38, window.R - 36, window.B - 10});
  const IRECT corner{window.R - 30, window.B - 30, window.R, window.B};
  mCorner->Place(corner);
  mReadout->Place(corner);  // until it is wanted
  for (IControl* layer : mLayers) layer->Place(window);
}

bool Editor::OnKey(const IKeyPress& key) {
  // Escape first drops a link that is in hand, and the cards don't see that key. Anything else is
  // theirs.
  if (key.VK != kVK_ESCAPE || !mHost.link.InHand()) return mCards.OnKey(key);
  mHost.link.Cancel();
  return true;
}

void Editor::OnIdle() {
  mNews.OnIdle();
  mHeader.OnIdle();
  mWindow.OnIdle();
  // The columns are to be shown exactly when the board is hidden. On a change the host gets the
  // new canvas or null, and Layout has to follow, since the columns ignore their area while
  // hidden.
  if (mBoard->IsHidden() != mColumns.IsShown()) {
    mColumns.Show(mBoard->IsHidden());
    mHost.SetCanvas(mColumns.IsShown() ? &mColumns.Canvas() : nullptr);
    Layout();
  }
  mColumns.OnIdle();
}

// Whatever a hand was in the middle of belonged to the sound that is gone.
void Editor::OnNewSound() {
  // Gestures and open edits end first, before the copied block is forgotten and the wave card is
  // dealt with; at last everything is drawn anew with the new values.
  mGraphics.OnFocusLost();
  FinishEdits();
  mColumns.OnNewSound();
  blocks::CloseUnheardWave(mCards);
  mGraphics.SetAllControlsDirty();
}

}  // namespace velmora_fx
