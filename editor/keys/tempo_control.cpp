/*
 * Shows tempo and meter, takes taps and reads typed values. A short press is a tap; a long one
 * opens a menu whose item tags travel on through the text entry, so that its completion knows
 * which of the two was typed. Both values belong to KeyServices, and IsDirty redraws when their
 * text differs from the one last drawn.
 */
#include "editor/keys/tempo_control.h"

#include <optional>

#include "controls/frame.h"
#include "editor/services.h"
#include "support/text.h"

namespace editor {
namespace {

constexpr double kLongPress = 0.5;
constexpr int kFlashMilliseconds = 100;
constexpr FrameLooks kLooks{{{255, 80, 50, 80}, kFrame.still.border, kFrame.still.text},
                            {{255, 120, 80, 120}, kFrame.hovered.border, COLOR_WHITE}};

std::string MeterText(const BarMeter& meter) {
  return std::to_string(meter.numerator) + "/" + std::to_string(meter.denominator);
}

// A number and nothing else, but blanks around it.
std::optional<double> TypedNumber(std::string text) {
  // A decimal comma counts as a point: "120,5" is 120.5, while "120 bpm" is refused for what
  // follows the number.
  std::replace(text.begin(), text.end(), ',', '.');
  std::string_view rest;
  const auto number = ReadNumber(text, &rest);
  return Trim(rest).empty() ? number : std::nullopt;
}

// Such as "3/4" or "7 / 8".
std::optional<BarMeter> TypedMeter(std::string_view text) {
  // For "7 / 8", the first read leaves " / 8", trimmed to "/ 8"; what follows the slash gives 8.
  // Only the form is checked here, the range is left to SetMeter.
  std::string_view rest;
  const auto numerator = ReadInteger(text, &rest);
  rest = Trim(rest);
  if (!numerator || !rest.starts_with('/')) return std::nullopt;
  const auto denominator = ReadInteger(rest.substr(1), &rest);
  if (!denominator || !Trim(rest).empty()) return std::nullopt;
  return BarMeter{*numerator, *denominator};
}

}  // namespace

TempoCombinedControl::TempoCombinedControl(Host& host, KeyServices& keys, const IRECT& box)
    : LongPressControl(host, box, kLongPress), mKeys(keys) {
  SetTextEntryLength(16);
}

std::string TempoCombinedControl::Shown() const {
  return FixedText(mKeys.Tempo(), 1) + " " + MeterText(mKeys.Meter());
}

bool TempoCombinedControl::IsDirty() {
  Update(mShown, Shown());
  return Control::IsDirty();
}

// --- Tapping

void TempoCombinedControl::OnShortPress(float x, float y) {
  // A release outside the control is no tap.
  if (!IsHit(x, y)) return;
  // The time of the press counts, not that of the release, so how long the finger stays down
  // doesn't disturb the beat.
  mKeys.TapTempo(PressedAt());
  Flash();
}

void TempoCombinedControl::Flash() {
  mFlash = 1;
  SetAnimation([this](IControl*) {
    // Falls from 1 to 0 within 100 ms. The animation must end itself at 0.
    mFlash = std::max(1 - static_cast<float>(GetAnimationProgress()), 0.f);
    if (mFlash == 0) OnEndAnimation();
  });
  StartAnimation(kFlashMilliseconds);
}

// --- Typing

void TempoCombinedControl::FillMenu(IPopupMenu& menu) {
  menu.AddItem("Set Tempo", kTempo);
  menu.AddItem("Set Time Signature", kMeter);
}

void TempoCombinedControl::OnPopupMenuSelection(IPopupMenu* menu, int) {
  if (!menu || !menu->GetChosenItem()) return;
  const int choice = menu->GetChosenItem()->GetTag();
  const std::string text = choice == kTempo ? FixedText(mKeys.Tempo(), 1) : MeterText(mKeys.Meter());
  // The choice goes along as the entry's number and comes back in OnTextEntryCompletion.
  Graphics()->CreateTextEntry(*this, {std::min(16.f, 0.7f * mRECT.H())}, mRECT, text.c_str(), choice);
}

void TempoCombinedControl::OnTextEntryCompletion(const char* text, int choice) {
  if (!text) return;
  if (choice == kTempo) {
    // Text that isn't a number leaves the tempo as it was, without a message.
    if (const auto tempo = TypedNumber(text)) mKeys.SetTempo(*tempo);
    return;
  }
  const auto meter = TypedMeter(text);
  // An empty field counts as giving up. The message is for text that can't be read and for a meter
  // that SetMeter turns down.
  if (!*text || (meter && mKeys.SetMeter(*meter))) return;
  Graphics()->ShowMessageBox(
      "Enter a time signature as numerator/denominator (1 to 128 each), for example 3/4 or 7/8.",
      "Set Time Signature", kMB_OK);
}

// --- Picture

void TempoCombinedControl::Paint(IGraphics& g, const IRECT& box) {
  // The bool is the index: 0 is the still look, 1 the hovered one.
  FrameLook look = kLooks[GetMouseIsOver()];
  look.fill = look::Mix(look.fill, COLOR_WHITE, mFlash);
  DrawFrame(g, box, look);
  DrawFrameText(g, box, mShown, look::Mix(look.text, look::kTextOnFace, mFlash));
}

Row Tempo(const IRECT& box) {
  const Row row{[](const Making& m) -> IControl* {
                  return new TempoCombinedControl(m.services.host, All(m).keys, m.box);
                },
                box};
  return row.Tagged(TempoCombinedControl::kTag);
}

}  // namespace editor
