/*
 * Lays out the panel at the window's top in three sizes. MakeRows lists the controls once, and
 * Arrange picks their places by window.top: PlaceFull asks Header about each row, while the small
 * sizes hide the rows and let Bar set the ones they need, found by tag. PlaceButtons fills the
 * first line and, in the compact size, PlacePreset a second. The order in MakeRows matters, since
 * the ground is placed by index and the macros' names and links go by their neighbour.
 */
#include "blocks/layout/colors.h"
#include "blocks/layout/header.h"
#include "controls/cards/logo.h"
#include "controls/knob.h"
#include "controls/links/source_controls.h"
#include "controls/macro_label.h"
#include "controls/news/update_button.h"
#include "controls/panel.h"
#include "controls/preset_button.h"
#include "controls/preset_display.h"
#include "editor/keys/tempo_control.h"
#include "editor/layout/window_places.h"
#include "editor/services.h"
#include "editor/services/tags.h"
#include "editor/top/buttons.h"
#include "instrument/links/palette.h"
#include "instrument/numbers/param_ids.h"

namespace editor {
namespace {

constexpr float kTop = Header::kTop, kPreset = Header::kPreset;

// --- Rows

Row Macro(int macro) {
  const Row row{[](const Making& m) -> IControl* {
                  auto* knob = new ModulatableKnob(m.services.host, m.box, m.param, "", m.row.color);
                  knob->KeepRoomBesideValue(Header::MacroLink(0).W());
                  return knob;
                },
                Header::Macro(macro, ModulatableKnob::kHeight), GlobalParam::kMacro + macro, "",
                UIConstants::kMacroColors[macro]};
  return row.Tagged(Tag::kMacro + macro);
}

Row MacroLink(int macro) {
  const Row row{
      [](const Making& m) -> IControl* { return new MacroLinkButton(m.services.host, m.box, m.row.option); },
      Header::MacroLink(macro)};
  // The index goes into option because the lambda captures nothing. The tags count on from
  // kMacroLink, so the last of the eight has 3007.
  return row.Option(macro).Tagged(Tag::kMacroLink + macro);
}

Row MacroName(int macro) {
  const Row row{[](const Making& m) -> IControl* {
                  return new MacroLabelControl(m.services.host, All(m).macros, m.box, m.row.option);
                },
                Header::MacroName(macro)};
  return row.Option(macro).Tagged(Tag::kMacroName + macro);
}

Row Line(float x) {
  return Panel({x, 12, x + 1, 118}, look::kFrame);
}

Row Well(const IRECT& box) {  // under the name and its buttons
  const Row row{[](const Making& m) -> IControl* { return new WellControl(m.services.host, m.box); }, box};
  return row.Tagged(Tag::kPresetWell);
}

Row Display(const IRECT& box) {
  const Row row{
      [](const Making& m) -> IControl* { return new PresetDisplay(m.services.host, All(m).presets, m.box); },
      box};
  return row.Tagged(Tag::kPreset);
}

Row Preset(PresetAction action, int tag, const IRECT& box) {
  const Row row{[](const Making& m) -> IControl* {
                  return new PresetButton(m.services.host, All(m).presets, m.box,
                                          static_cast<PresetAction>(m.row.option));
                },
                box};
  // The action is kept as an int, and the lambda turns it back.
  return row.Option(static_cast<int>(action)).Tagged(tag);
}

Row Update(const IRECT& box) {
  const Row row{
      [](const Making& m) -> IControl* { return new UpdateButton(m.services.host, All(m).news, m.box); },
      box};
  return row.Tagged(Tag::kUpdate);
}

Row Logo(const IRECT& box) {
  const Row row{[](const Making& m) -> IControl* {
                  CardStack& cards = m.services.cards;
                  return new SynthLogoControl(m.services.host, m.box,
                                              [&cards] { cards.Open(CardId::kAbout); });
                },
                box};
  return row.Tagged(Tag::kLogo);
}

constexpr IRECT Tool(int place) {  // in the preset's well
  // A step of 37 leaves 4.5 between the buttons. The fifth ends 376.5 from kPreset, just before
  // the arrows at 380.
  return IRECT::Sized(kPreset + 196 + 37 * static_cast<float>(place), 17, 32.5f, 32);
}

std::vector<Row> MakeRows() {
  // The ground and its lower line must stay first, as Arrange sets them by the indexes 0 and 1.
  std::vector<Row> rows{
      Panel({0, 0, 0, 130}, look::kPanel),
      Panel({0, 0, 0, 1}, look::kFrame),
      Button(TopButton::kMode, Tag::kMode, {12, 7, 46, 29}),
      Button(TopButton::kAlt, Tag::kAlt, {12, 34, 46, 56}),
      Knob(GlobalParam::kMasterVolume, "M.Vol", 48, kTop, kOrange),
      Knob(GlobalParam::kMasterCutoff, "M.Cut", 150.5f, kTop, kBlue),
      Knob(GlobalParam::kMasterResonance, "M.Res", 253, kTop, kBlue),
      Line(335.5f),
  };
  for (int macro = 0; macro < 8; ++macro) {
    // PlaceFull relies on this order: the name and then the link copy their visibility from the
    // row before.
    rows.push_back(Macro(macro));
    rows.push_back(MacroName(macro));
    rows.push_back(MacroLink(macro));
  }
  // The macro card's button has to come after the macros, since only then does PlaceFull know
  // whether one of them is hidden. Its box is empty because its place is set by tag.
  const Row others[] = {
      Line(Header::kPresetLine),
      Well({kPreset, 13, kPreset + 400, 53}),
      Display({kPreset + 2, 15, kPreset + 192, 51}),
      Button(TopButton::kSettings, Tag::kSettings, Tool(0)),
      Button(TopButton::kSpectral, Tag::kSpectral, Tool(1)),
      Button(TopButton::kPanic, Tag::kPanic, Tool(2)),
      Preset(PresetAction::kRescan, -1, Tool(3)),
      Button(TopButton::kEffects, Tag::kEffects, Tool(4)),
      Preset(PresetAction::kPrevious, Tag::kPrevious, IRECT::Sized(kPreset + 380, 13, 20, 20)),
      Preset(PresetAction::kNext, Tag::kNext, IRECT::Sized(kPreset + 380, 33, 20, 20)),
      Preset(PresetAction::kSave, Tag::kSave, Header::Cell(0, 58)),
      Preset(PresetAction::kSaveAs, Tag::kSaveAs, Header::Cell(1, 58)),
      Preset(PresetAction::kRename, Tag::kRename, Header::Cell(2, 58)),
      Preset(PresetAction::kLoad, Tag::kLoad, Header::Cell(3, 58)),
      Preset(PresetAction::kDelete, Tag::kDelete, Header::Cell(4, 58)),
      Preset(PresetAction::kReset, Tag::kReset, Header::Cell(5, 58)),
      Tempo(Header::Cell(0, 93)),
      Button(TopButton::kHideKeys, Tag::kHideKeys, Header::Cell(1, 93)),
      Button(TopButton::kBigKeys, Tag::kBigKeys, Header::Cell(2, 93)),
      Button(TopButton::kNews, Tag::kNews, Header::Cell(3, 93)),
      Update(Header::Cell(4, 93)),
      Button(TopButton::kUndo, Tag::kUndo, IRECT::Sized(kPreset + 337.5f, 93, 28.75f, 30)),
      Button(TopButton::kRedo, Tag::kRedo, IRECT::Sized(kPreset + 371.25f, 93, 28.75f, 30)),
      Button(TopButton::kMacros, Tag::kMacrosCard, {}),
      Logo(Header::Logo()),
  };
  rows.insert(rows.end(), std::begin(others), std::end(others));
  return rows;
}

// --- Places. The small panels keep their size in pixels, so all their lengths are pixels here.

class Bar {
 public:
  // Keeps a reference and two spans, so a Bar must not outlive what Arrange was given.
  Bar(const WindowState& window, std::span<const Row> rows, std::span<Place> places)
      : mWindow(window), mRows(rows), mPlaces(places) {}

  bool IsNarrow() const { return Width() < 700; }
  // In pixels, without the margins: a window 500 wide at scale 2 has 960.
  float Width() const { return std::max(mWindow.width * mWindow.scale - 2 * kMargin, 100.f); }

  void Begin(float top, float gap) {
    mLeft = kMargin;
    mTop = top;
    mGap = gap;
  }
  // Takes pixels and divides by the scale: 40 wide at scale 2 is 20 in the window's units. The
  // whole Place is replaced, which also gives shown its default back after Arrange cleared it. The
  // position moves on even if no row has the tag.
  void Put(int tag, float width) {
    const float unit = 1 / mWindow.scale;
    for (size_t i = 0; i < mRows.size(); ++i) {
      if (mRows[i].tag != tag) continue;
      mPlaces[i] = {IRECT::Sized(mLeft * unit, mTop * unit, width * unit, kHeight * unit)};
    }
    mLeft += width + mGap;
  }
  void Skip(float width) { mLeft += width + mGap; }
  // Takes the rest up to the right margin, so the line ends flush with it.
  void PutLast(int tag) { Put(tag, kMargin + Width() - mLeft); }

  static constexpr float kMargin = 20, kHeight = 22;

 private:
  const WindowState& mWindow;
  const std::span<const Row> mRows;
  const std::span<Place> mPlaces;
  float mLeft = 0, mTop = 0, mGap = 0;
};

// Both rows share their columns: two for icons, seven wide ones, two small ones.
struct Columns {
  // Eleven columns have ten gaps. A width of 960 leaves 960 - 80 - 88 - 50 = 742 for the wide
  // ones, or 106 each. The limit of 50 keeps them above zero in a tiny window.
  explicit Columns(const Bar& bar)
      : gap(bar.IsNarrow() ? 3 : 5),
        icon(bar.IsNarrow() ? 32 : 40),
        small(bar.IsNarrow() ? 34 : 44),
        wide(std::max(bar.Width() - 2 * icon - 2 * small - 10 * gap, 50.f) / 7) {}
  // Counts the gaps between the columns but none behind them: two of 106 make 217.
  float Wide(int columns) const { return static_cast<float>(columns) * (wide + gap) - gap; }

  // wide is computed from the other three, so it must be declared after them.
  float gap, icon, small, wide;
};

void PlaceButtons(Bar& bar) {
  const Columns columns(bar);
  bar.Begin(3, columns.gap);
  bar.Put(Tag::kMode, columns.icon);
  bar.Put(Tag::kSettings, columns.icon);
  for (const int tag :
       {Tag::kHideKeys, Tag::kBigKeys, Tag::kUndo, Tag::kRedo, Tag::kMacrosCard, Tag::kSpectral, Tag::kPanic})
    bar.Put(tag, columns.wide);
  bar.Put(Tag::kEffects, columns.small);
  bar.PutLast(Tag::kAlt);
}

void PlacePreset(Bar& bar) {
  constexpr float kArrow = 18, kLeastButton = 38;
  const Columns columns(bar);
  // Reaches over the two icons and three wide columns of the first line, so that the buttons
  // behind it line up with that line again. A width of 960 gives 418.
  const float name = 2 * (columns.icon + columns.gap) + columns.Wide(3);
  bar.Begin(29, 0);
  bar.Put(Tag::kPresetWell, name);
  // Back to the same start, to lay the name and its arrows over the well.
  bar.Begin(29, 0);
  bar.Put(Tag::kPreset, name - 2 * kArrow);
  bar.Put(Tag::kPrevious, kArrow);
  bar.Put(Tag::kNext, kArrow);
  bar.Begin(29, columns.gap);
  bar.Skip(name);
  if (columns.wide >= kLeastButton) {
    for (const int tag : {Tag::kSave, Tag::kSaveAs, Tag::kDelete, Tag::kReset}) bar.Put(tag, columns.wide);
  } else {  // no room for all
    // Two buttons take the room of four, while delete and reset stay hidden as Arrange left them.
    for (const int tag : {Tag::kSave, Tag::kSaveAs}) bar.Put(tag, columns.Wide(2));
  }
  bar.PutLast(TempoCombinedControl::kTag);
}

void PlaceFull(const WindowState& window, std::span<const Row> rows, std::span<Place> places) {
  const Header header(window.width);
  // Gathered as the loop passes the macros: one that doesn't fit is enough to show the card's
  // button.
  bool hidesMacros = false;
  for (size_t i = 0; i < rows.size(); ++i) {
    const Header::Place place = rows[i].tag == Tag::kLogo ? header.OfLogo() : header.Of(rows[i].box);
    places[i] = {place.box, place.shown};
    if (rows[i].tag == Tag::kMode || rows[i].tag == Tag::kAlt) places[i].shown = true;
    const auto isOneOf = [tag = rows[i].tag](int first) { return tag >= first && tag < first + 8; };
    if (isOneOf(Tag::kMacro)) hidesMacros |= !place.shown;
    if (rows[i].tag == Tag::kMacrosCard) places[i] = {{14, 61, 42, 83}, hidesMacros};  // below "ALT"
    // The row before is the macro or its name, so the three show or hide together.
    if (isOneOf(Tag::kMacroName) || isOneOf(Tag::kMacroLink)) places[i].shown = places[i - 1].shown;
  }
}

void Arrange(const WindowState& window, std::span<const Row> rows, std::span<Place> places) {
  if (window.top == TopPanel::kFull) {
    PlaceFull(window, rows, places);
  } else {
    // Hidden first, so that only what the bars put is shown.
    for (Place& place : places) place.shown = false;
    Bar bar(window, rows, places);
    PlaceButtons(bar);
    if (window.top == TopPanel::kCompact) PlacePreset(bar);
  }
  const float height = window.TopHeight();
  // Set last, because both ways above have changed the first two places.
  places[0] = {{0, 0, window.width, height}};
  places[1] = {{0, height - 1, window.width, height}};
}

}  // namespace

PanelTable TopPanelTable() {
  // Built once and kept, as the table only points to the rows.
  static const std::vector<Row> kRows = MakeRows();
  return {kRows, Arrange};
}

}  // namespace editor
