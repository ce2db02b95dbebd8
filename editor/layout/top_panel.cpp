#include "controls/button.h"
#include "controls/knob.h"
#include "editor/keys/tempo_control.h"
#include "editor/layout/colors.h"
#include "editor/layout/tables.h"
#include "editor/services/services.h"
#include "instrument/core/param_ids.h"

namespace editor {
namespace {

constexpr float kTop = 13, kPreset = 1033;
constexpr float kMacros = 351.5f, kMacroPitch = 83;

Row Macro(int macro, const char* caption) {
  Row row = Knob(GlobalParam::kMacro + macro, caption, 0, kTop, kViolet);
  const float middle = kMacros + 29 + kMacroPitch * static_cast<float>(macro);
  row.box = IRECT::Sized(middle - kMacroPitch / 2, kTop, kMacroPitch, ModulatableKnob::kHeight);
  return row.Tagged(3400 + macro);
}

enum Action { kUndo, kRedo, kPanic };

Row Button(Action action, const char* caption, float left) {
  const Row row{[](const Making& m) -> IControl* {
                  HistoryServices& history = m.services.history;
                  std::function<void()> press = [&history] { history.Panic(); };
                  std::function<bool()> canPress;
                  if (m.row.option == kUndo) {
                    press = [&history] { history.Undo(); };
                    canPress = [&history] { return history.CanUndo(); };
                  } else if (m.row.option == kRedo) {
                    press = [&history] { history.Redo(); };
                    canPress = [&history] { return history.CanRedo(); };
                  }
                  return new ActionButton(m.services.host, m.box, m.row.caption, press, canPress);
                },
                IRECT::Sized(left, 93, 62.5f, 30), -1, caption};
  return row.Option(action);
}

const Row kRows[] = {
    Panel({0, 0, 0, 130}, look::kPanel),
    Knob(GlobalParam::kMasterVolume, "M.Vol", 43, kTop, kOrange),
    Knob(GlobalParam::kMasterCutoff, "M.Cut", 147, kTop, kBlue),
    Knob(GlobalParam::kMasterResonance, "M.Res", 251, kTop, kBlue),
    Macro(0, "Macro 1"),
    Macro(1, "Macro 2"),
    Macro(2, "Macro 3"),
    Macro(3, "Macro 4"),
    Macro(4, "Macro 5"),
    Macro(5, "Macro 6"),
    Macro(6, "Macro 7"),
    Macro(7, "Macro 8"),
    Tempo(IRECT::Sized(kPreset, 93, 62.5f, 30)),
    Button(kPanic, "PANIC", kPreset + 202.5f),
    Button(kUndo, "UNDO", kPreset + 270),
    Button(kRedo, "REDO", kPreset + 337.5f),
};

// The small panels have no room for any of it.
void Arrange(const WindowState& window, std::span<const Row>, std::span<Place> places) {
  for (Place& place : places) place.shown = window.top == TopPanel::kFull;
  places[0] = {{0, 0, window.width, window.TopHeight()}};
}

}  // namespace

PanelTable TopPanelTable() {
  return {kRows, Arrange};
}

}  // namespace editor
