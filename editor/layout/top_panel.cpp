#include "controls/button.h"
#include "controls/icons.h"
#include "controls/knob.h"
#include "controls/panel.h"
#include "controls/preset_button.h"
#include "controls/preset_display.h"
#include "editor/keys/tempo_control.h"
#include "editor/layout/colors.h"
#include "editor/layout/tables.h"
#include "editor/services/services.h"
#include "editor/top/logo.h"
#include "editor/top/macro_label.h"
#include "instrument/core/param_ids.h"
#include "instrument/links/palette.h"

namespace editor {
namespace {

constexpr float kTop = 13, kPreset = 1033, kPitch = 67.5f;
constexpr float kMacros = 351.5f, kMacroPitch = 83;

// How the bars find what they show. The others show nothing else than the full panel does.
enum Tag {
  kUndo = 9,
  kRedo = 10,
  kSettings = 21,
  kSpectral = 26,
  kPanic = 27,
  kEffects = 28,
  kMacrosCard = 29,
  kDisplay = 32,
  kSave = 33,
  kSaveAs = 34,
  kDelete = 37,
  kReset = 38,
  kPrevious = 50,
  kNext,
  kWell
};

// --- Rows

Row Macro(int macro) {
  Row row = Knob(GlobalParam::kMacro + macro, "", 0, kTop, UIConstants::kMacroColors[macro]);
  const float middle = kMacros + 29 + kMacroPitch * static_cast<float>(macro);
  row.box = IRECT::Sized(middle - kMacroPitch / 2, kTop, kMacroPitch, ModulatableKnob::kHeight);
  return row.Tagged(3400 + macro);
}

Row MacroName(int macro) {
  const Row row{[](const Making& m) -> IControl* {
                  return new MacroLabelControl(m.services.host, m.services.macros, m.box, m.row.option);
                },
                IRECT::Sized(kMacros - 10 + kMacroPitch * static_cast<float>(macro), kTop, 78, 20)};
  return row.Option(macro).Tagged(3100 + macro);
}

Row Line(float x) {
  return Panel({x, 12, x + 1, 118}, look::kFrame);
}

Row Well(const IRECT& box) {  // under the name and its buttons
  const Row row{[](const Making& m) -> IControl* { return new WellControl(m.services.host, m.box); }, box};
  return row.Tagged(kWell);
}

Row Display(const IRECT& box) {
  const Row row{[](const Making& m) -> IControl* {
                  return new PresetDisplay(m.services.host, m.services.presets, m.box);
                },
                box};
  return row.Tagged(kDisplay);
}

Row Preset(PresetAction action, int tag, const IRECT& box) {
  const Row row{[](const Making& m) -> IControl* {
                  return new PresetButton(m.services.host, m.services.presets, m.box,
                                          static_cast<PresetAction>(m.row.option));
                },
                box};
  return row.Option(static_cast<int>(action)).Tagged(tag);
}

Row History(bool forth, int tag, const IRECT& box) {
  const Row row{
      [](const Making& m) -> IControl* {
        HistoryServices& history = m.services.history;
        if (m.row.option) {
          return new ActionButton(
              m.services.host, m.box,
              [&history] { return ButtonFace{.icon = DrawForthArrow, .canPress = history.CanRedo()}; },
              [&history](const IMouseMod&) { history.Redo(); });
        }
        return new ActionButton(
            m.services.host, m.box,
            [&history] { return ButtonFace{.icon = DrawBackArrow, .canPress = history.CanUndo()}; },
            [&history](const IMouseMod&) { history.Undo(); });
      },
      box};
  return row.Option(forth).Tagged(tag);
}

Row Panic(const IRECT& box) {
  const Row row{[](const Making& m) -> IControl* {
                  static constexpr FrameLooks kLooks{kFrame.still,
                                                     {{240, 140, 50, 40}, {255, 255, 120, 80}, COLOR_WHITE}};
                  return new ActionButton(
                      m.services.host, m.box,
                      [] {
                        return ButtonFace{"PANIC", "PNC", DrawWarningSign, kLooks};
                      },
                      [&history = m.services.history](const IMouseMod&) { history.Panic(); });
                },
                box};
  return row.Tagged(kPanic);
}

// Opens what isn't there yet.
constexpr ButtonFace kWaiting[] = {
    {.icon = DrawGear, .canPress = false},    {"SPECTRAL", "SPEC", DrawSpectrum, kFrame, false},
    {.label = "FX", .canPress = false},       {"MACROS", "MCR", DrawKnobs, kFrame, false},
    {.label = "BIG KEYS", .canPress = false}, {.label = "NEWS", .canPress = false},
    {.label = "UPDATE", .canPress = false},
};
enum Later {
  kLaterSettings,
  kLaterSpectral,
  kLaterEffects,
  kLaterMacros,
  kLaterBigKeys,
  kLaterNews,
  kLaterUpdate
};

Row Waits(Later what, int tag, const IRECT& box) {
  const Row row{[](const Making& m) -> IControl* {
                  return new ActionButton(
                      m.services.host, m.box, [face = &kWaiting[m.row.option]] { return *face; },
                      [](const IMouseMod&) {});
                },
                box};
  return row.Option(what).Tagged(tag);
}

Row Logo(const IRECT& box) {
  const Row row{[](const Making& m) -> IControl* { return new SynthLogoControl(m.services.host, m.box); },
                box};
  return row.Tagged(14);
}

constexpr IRECT Cell(int column, float top) {
  return IRECT::Sized(kPreset + kPitch * static_cast<float>(column), top, 62.5f, 30);
}
constexpr IRECT Tool(int place) {  // in the preset's well
  return IRECT::Sized(kPreset + 196 + 37 * static_cast<float>(place), 17, 32.5f, 32);
}

std::vector<Row> MakeRows() {
  std::vector<Row> rows{
      Panel({0, 0, 0, 130}, look::kPanel),
      Panel({0, 0, 0, 1}, look::kFrame),
      Knob(GlobalParam::kMasterVolume, "M.Vol", 43, kTop, kOrange),
      Knob(GlobalParam::kMasterCutoff, "M.Cut", 147, kTop, kBlue),
      Knob(GlobalParam::kMasterResonance, "M.Res", 251, kTop, kBlue),
      Line(334.5f),
  };
  for (int macro = 0; macro < 8; ++macro) {
    rows.push_back(Macro(macro));
    rows.push_back(MacroName(macro));
  }
  const Row others[] = {
      Line(1016),
      Well({kPreset, 13, kPreset + 400, 53}),
      Display({kPreset + 2, 15, kPreset + 192, 51}),
      Waits(kLaterSettings, kSettings, Tool(0)),
      Waits(kLaterSpectral, kSpectral, Tool(1)),
      Panic(Tool(2)),
      Preset(PresetAction::kRescan, -1, Tool(3)),
      Waits(kLaterEffects, kEffects, Tool(4)),
      Preset(PresetAction::kPrevious, kPrevious, IRECT::Sized(kPreset + 379, 17, 17, 15)),
      Preset(PresetAction::kNext, kNext, IRECT::Sized(kPreset + 379, 34, 17, 15)),
      Preset(PresetAction::kSave, kSave, Cell(0, 58)),
      Preset(PresetAction::kSaveAs, kSaveAs, Cell(1, 58)),
      Preset(PresetAction::kRename, 35, Cell(2, 58)),
      Preset(PresetAction::kLoad, 36, Cell(3, 58)),
      Preset(PresetAction::kDelete, kDelete, Cell(4, 58)),
      Preset(PresetAction::kReset, kReset, Cell(5, 58)),
      Tempo(Cell(0, 93)),
      Waits(kLaterBigKeys, 15, Cell(2, 93)),
      Waits(kLaterNews, 7, Cell(3, 93)),
      Waits(kLaterUpdate, 8, Cell(4, 93)),
      History(false, kUndo, IRECT::Sized(kPreset + 337.5f, 93, 28.75f, 30)),
      History(true, kRedo, IRECT::Sized(kPreset + 371.25f, 93, 28.75f, 30)),
      Waits(kLaterMacros, kMacrosCard, {}),
      Logo({kPreset + 415, 5, kPreset + 665, 125}),
  };
  rows.insert(rows.end(), std::begin(others), std::end(others));
  return rows;
}

// --- Places

// The small panels have no room for most of it.
void Arrange(const WindowState& window, std::span<const Row> rows, std::span<Place> places) {
  const float height = window.TopHeight();
  for (size_t i = 0; i < rows.size(); ++i)
    places[i].shown = window.top == TopPanel::kFull && rows[i].tag != kMacrosCard;
  places[0] = {{0, 0, window.width, height}};
  places[1] = {{0, height - 1, window.width, height}};
}

}  // namespace

PanelTable TopPanelTable() {
  static const std::vector<Row> kRows = MakeRows();
  return {kRows, Arrange};
}

}  // namespace editor
