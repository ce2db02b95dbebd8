/*
 * Builds the rows of the settings card, each with its texts and the functions that read and change
 * its value. Stored settings are changed through Velmora::ChangeSettings, and the window's scale,
 * size and full screen through WindowServices. The functions refer to the instrument, its settings
 * and the window, but not to the Lines object, which is gone once the card is made. So those three
 * have to outlive the card.
 */
#include <cmath>

#include "blocks/window/scale_menu.h"
#include "editor/cards/settings_overlay.h"
#include "editor/open_editor.h"
#include "editor/services.h"
#include "editor/velmora/cards.h"
#include "instrument/core/settings.h"
#include "instrument/core/velmora.h"
#include "support/text.h"

namespace editor {
namespace {

// The position is the power of two: item 3 is x8, as 1 << 3 = 8. Item 0 is kept for off.
constexpr const char* kFactors[] = {"Off", "x2", "x4", "x8", "x16"};

std::string Whole(double value) {
  return std::to_string(std::lround(value));
}
std::string Hertz(double value) {
  return std::fabs(value - std::round(value)) < 0.05 ? Whole(value) : FixedText(value, 1);
}

// The lines of the card, each with what it reads and changes.
class Lines {
 public:
  Lines(Velmora& velmora, WindowServices& window) : mVelmora(velmora), mWindow(window) {}

  std::vector<Setting> All() const {
    return {
        Scale(),
        Size(),
        {"Full Screen", "Full Screen: Toggle full-screen mode for the standalone app.",
         [&window = mWindow] { return window.IsFullScreen(); },
         [&window = mWindow] { window.ToggleFullScreen(); }},
        LegacyHints(),
        HintDelay(),
        Switch("Show Send Routing Lines",
               "Show Send Routing Lines: Show or hide the connections between oscillator blocks.",
               &Settings::showSendLines),
        Switch("LQ Mode", "LQ Mode: Use the lower-quality audio processing mode to reduce CPU usage.",
               &Settings::lqMode),
        Oversampling("Oversampling", "oscillator", &Settings::enableOversampling, &Settings::oversampling),
        Oversampling("Filter Oversampling", "filter", &Settings::enableFilterOversampling,
                     &Settings::filterOversampling),
        Tuning(),
        DCBlocker(),
        Microphone()};
  }

 private:
  // A reference to the live settings, so functions that capture it show the present value whenever
  // they are called.
  const Settings& Now() const { return mVelmora.mSettings; }

  // A change of one field, limited to what makes sense.
  template <class T>
  std::function<void(double)> Typed(T Settings::*field, double least, double most) const {
    // The number is limited before it is converted, so even a huge one fits the field. With limits
    // 0 and 10000, a typed 12000 is stored as 10000. An integer field drops the fraction.
    return [&velmora = mVelmora, field, least, most](double typed) {
      velmora.ChangeSettings(
          [&](Settings& settings) { settings.*field = static_cast<T>(std::clamp(typed, least, most)); });
    };
  }

  Setting Switch(const char* label, const char* hint, bool Settings::*field) const {
    return {label, hint, [&now = Now(), field] { return now.*field; },
            [&velmora = mVelmora, field] {
              // Flips the value that ChangeSettings hands in, rather than setting one that was
              // read earlier.
              velmora.ChangeSettings([field](Settings& settings) { settings.*field = !(settings.*field); });
              // A switch such as the one for the routing lines changes what is drawn outside this
              // card, so the whole editor is redrawn.
              velmora.RedrawEditor();
            }};
  }

  Setting Scale() const {
    Setting line{"UI Scale", "UI Scale: Choose the size of the interface controls."};
    line.values = {{.text = [&window = mWindow] { return blocks::ScaleText(window); },
                    .fill = [&window = mWindow](IPopupMenu& menu) { blocks::FillScaleMenu(window, menu); },
                    .choose = [&window = mWindow](int item) { blocks::ChooseScale(window, item); }}};
    return line;
  }

  // As the file has it, the height leaves out the piano.
  Setting Size() const {
    constexpr int kPiano = static_cast<int>(Settings::kBottomArea);
    const auto width = [&velmora = mVelmora] { return velmora.Graphics()->Width(); };
    const auto height = [&velmora = mVelmora] { return velmora.Graphics()->Height() - kPiano; };
    // Limited while still a double, since converting a number too large for int would be
    // undefined.
    const auto limited = [](double typed, int least, int most) {
      return static_cast<int>(std::clamp<double>(typed, least, most));
    };
    Setting line{"Window Size", "Window Size: Set the editor width and height."};
    // Each field sets its own side and passes the other on as it is. The limits for the height
    // hold without the piano: a typed 100 becomes 300, and the window gets 300 + kPiano. When the
    // width is typed, height() has left out the piano, so it is added again, or the window would
    // shrink each time.
    line.values = {
        {.text = [width] { return "W: " + std::to_string(width()); },
         .hint = "Window Width: Enter the editor width.",
         .typed = [width] { return std::to_string(width()); },
         .type = [&window = mWindow, height,
                  limited](double typed) { window.SetSize(limited(typed, 400, 4000), height() + kPiano); }},
        {.text = [height] { return "H: " + std::to_string(height()); },
         .hint = "Window Height: Enter the editor height.",
         .typed = [height] { return std::to_string(height()); },
         .type = [&window = mWindow, width,
                  limited](double typed) { window.SetSize(width(), limited(typed, 300, 3000) + kPiano); }}};
    return line;
  }

  // With them come the bubbles that belong to them.
  Setting LegacyHints() const {
    Setting line =
        Switch("Legacy hints",
               "Legacy hints: Enable the original automatic hover and touch hints. HELP works independently.",
               &Settings::legacyHints);
    // Replaces the flip that Switch made, because two fields may have to change together.
    line.flip = [&velmora = mVelmora] {
      velmora.ChangeSettings([](Settings& settings) {
        settings.legacyHints = !settings.legacyHints;
        // Turning legacy hints on also turns the popups on, but turning them off leaves
        // enableHints alone. From off and off, one flip gives on and on, the next gives off and
        // on.
        settings.enableHints |= settings.legacyHints;
      });
    };
    return line;
  }

  Setting HintDelay() const {
    // The row's switch is enableHints, while its number is hintDelay.
    Setting line = Switch("Legacy hint delay (ms)",
                          "Legacy Hint Delay: Set the wait in milliseconds before an automatic hint appears. "
                          "The HELP circle keeps its own short delay.",
                          &Settings::enableHints);
    line.switchHint =
        "Enable Legacy Popups: Allow or suppress automatic hint popups while Legacy hints is enabled.";
    const auto delay = [&now = Now()] { return Whole(now.hintDelay); };
    line.values = {{.text = delay, .typed = delay, .type = Typed(&Settings::hintDelay, 0, 10000)}};
    // The delay has an effect only while both switches are on, since enableHints alone shows no
    // automatic hints.
    line.isUsed = [&now = Now()] { return now.legacyHints && now.enableHints; };
    line.isLocked = true;
    return line;
  }

  Setting Oversampling(const char* label, const std::string& what, bool Settings::*on,
                       int Settings::*factor) const {
    // The hint is left empty here because it is put together below from the label and `what`.
    Setting line = Switch(label, "", on);
    line.hint = std::string(label) + ": Choose the " + what +
                " oversampling factor (Off, x2, x4, x8, x16; default x2).";
    line.switchHint = "Enable " + std::string(label) + ": Toggle " + what + " oversampling on or off.";
    line.isUsed = [&now = Now(), on] { return now.*on; };
    line.values = {{.text =
                        [&now = Now(), on, factor] {
                          const std::string text = "x" + std::to_string(OversamplingStep(now.*factor));
                          // The factor is kept while oversampling is off, and is shown in
                          // brackets, as in "Off (x4)".
                          return now.*on ? text : "Off (" + text + ")";
                        },
                    .fill =
                        [&now = Now(), on, factor](IPopupMenu& menu) {
                          for (const char* item : kFactors) menu.AddItem(item);
                          const int step = OversamplingStep(now.*factor);
                          // The inverse of 1 << item: a step of 8 has three zero bits at its end,
                          // so item 3, "x8", gets the mark. This needs OversamplingStep to give a
                          // power of two that the menu has.
                          menu.CheckItemAlone(!(now.*on) ? 0 : std::countr_zero(static_cast<unsigned>(step)));
                        },
                    .choose =
                        [&velmora = mVelmora, on, factor](int item) {
                          velmora.ChangeSettings([=](Settings& settings) {
                            settings.*on = item > 0;
                            // "Off" leaves the factor untouched, so the row's switch can later
                            // bring back the same one. Item 2 stores 1 << 2 = 4.
                            if (item > 0) settings.*factor = 1 << item;
                          });
                        }}};
    return line;
  }

  Setting Tuning() const {
    Setting line{"Global Tuning (Hz)",
                 "Global Tuning: Set the reference pitch in Hz; 440 Hz is standard A4 tuning."};
    // The text to edit leaves out the unit that the row shows. A typed 700 is stored as 640, the
    // upper limit.
    line.values = {{.text = [&now = Now()] { return FixedText(now.globalTuning, 1) + " Hz"; },
                    .typed = [&now = Now()] { return FixedText(now.globalTuning, 1); },
                    .type = Typed(&Settings::globalTuning, 240, 640)}};
    return line;
  }

  Setting DCBlocker() const {
    Setting line =
        Switch("HP DC Blocker (Hz)",
               "HP DC Blocker: Set the high-pass DC blocker cutoff frequency in Hz (default 30 Hz).",
               &Settings::enableDCBlocker);
    line.switchHint = "Enable HP DC Blocker: Toggle high-pass DC blocker filtering on or off.";
    // Switching the blocker off only marks the frequency as unused; the number stays stored for
    // the next time.
    line.isUsed = [&now = Now()] { return now.enableDCBlocker; };
    line.values = {{.text = [&now = Now()] { return Hertz(now.dcBlockerFrequency) + " Hz"; },
                    .typed = [&now = Now()] { return Hertz(now.dcBlockerFrequency); },
                    .type = Typed(&Settings::dcBlockerFrequency, 1, 500)}};
    return line;
  }

  Setting Microphone() const {
    // Written out rather than made by Switch: this flag is read with load(), so it is no plain
    // bool that a bool member pointer could point to.
    return {
        "Enable Microphone Input",
        "Enable Mic: Allow microphone or audio input for recording and sidechain processing.",
        [&now = Now()] { return now.iosEnableMic.load(); },
        [&velmora = mVelmora] {
          velmora.ChangeSettings([](Settings& settings) { settings.iosEnableMic = !settings.iosEnableMic; });
        }};
  }

  Velmora& mVelmora;
  WindowServices& mWindow;
};

}  // namespace

MadeCard MakeSettingsCard(const CardMaking& making) {
  // Stays empty when there is no preferences command, so the overlay is given no label or action
  // for it.
  SettingsOverlay::Door devices;
  if (making.commands.preferences)
    devices = {"Audio & MIDI…", "Audio & MIDI: Choose the devices that you play and hear with.",
               making.commands.preferences};
  return {new SettingsOverlay(making.services.host, Lines(making.velmora, making.services.window).All(),
                              std::move(devices))};
}

}  // namespace editor
