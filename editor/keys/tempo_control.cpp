#include "editor/keys/tempo_control.h"

#include <optional>

#include "controls/text.h"
#include "editor/services/services.h"
#include "framework/graphics/faces.h"
#include "support/text.h"

namespace editor {
namespace {

constexpr double kLongPress = 0.5;
constexpr int kFlashMilliseconds = 100;
constexpr IColor kFace{255, 88, 60, 96};

std::string MeterText(const BarMeter& meter) {
  return std::to_string(meter.numerator) + "/" + std::to_string(meter.denominator);
}

// A number and nothing else, but blanks around it.
std::optional<double> TypedNumber(std::string_view text) {
  std::string_view rest;
  const auto number = ReadNumber(text, &rest);
  return Trim(rest).empty() ? number : std::nullopt;
}

// Such as "3/4" or "7 / 8".
std::optional<BarMeter> TypedMeter(std::string_view text) {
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
    : Control(host, box), mKeys(keys) {
  SetDblAsSingleClick(true);  // each press of a quick series is a tap
  SetTextEntryLength(16);
}

std::string TempoCombinedControl::Shown() const {
  return FixedText(mKeys.Tempo(), 1) + " " + MeterText(mKeys.Meter());
}

bool TempoCombinedControl::IsDirty() {
  return Control::IsDirty() || Shown() != mDrawn;
}

// --- Tapping

void TempoCombinedControl::OnMouseDown(float, float, const IMouseMod& mod) {
  if (mod.R) return OpenMenu();
  mPress.Begin(*this, kLongPress, [this] { OpenMenu(); });
}

void TempoCombinedControl::OnMouseUp(float x, float y, const IMouseMod&) {
  if (!mPress.End(*this) || !IsHit(x, y)) return;
  mKeys.TapTempo(mPress.Began());
  Flash();
}

void TempoCombinedControl::OnTouchCancelled(float, float, const IMouseMod&) {
  mPress.End(*this);
}

void TempoCombinedControl::Flash() {
  mFlash = 1;
  SetAnimation([this](IControl*) {
    mFlash = std::max(1 - static_cast<float>(GetAnimationProgress()), 0.f);
    if (mFlash == 0) OnEndAnimation();
  });
  StartAnimation(kFlashMilliseconds);
}

// --- Typing

void TempoCombinedControl::OpenMenu() {
  mMenu.Clear();
  mMenu.AddItem("Set Tempo", kTempo);
  mMenu.AddItem("Set Time Signature", kMeter);
  Graphics()->CreatePopupMenu(*this, mMenu, mRECT);
}

void TempoCombinedControl::OnPopupMenuSelection(IPopupMenu* menu, int) {
  if (!menu || !menu->GetChosenItem()) return;
  const int choice = menu->GetChosenItem()->GetTag();
  const std::string text = choice == kTempo ? FixedText(mKeys.Tempo(), 1) : MeterText(mKeys.Meter());
  Graphics()->CreateTextEntry(*this, {16}, mRECT, text.c_str(), choice);
}

void TempoCombinedControl::OnTextEntryCompletion(const char* text, int choice) {
  if (!text) return;
  if (choice == kTempo) {
    if (const auto tempo = TypedNumber(text)) mKeys.SetTempo(*tempo);
    return;
  }
  const auto meter = TypedMeter(text);
  if (!*text || (meter && mKeys.SetMeter(*meter))) return;
  Graphics()->ShowMessageBox(
      "Enter a time signature as numerator/denominator (1 to 128 each), for example 3/4 or 7/8.",
      "Set Time Signature", kMB_OK);
}

// --- Picture

void TempoCombinedControl::Paint(IGraphics& g, const IRECT& box) {
  mDrawn = Shown();
  const IColor face = look::Mix(kFace, COLOR_WHITE, mFlash);
  DrawFace(g, box.Inset(1), face, {.hovered = GetMouseIsOver(), .pressed = mPress.IsHeld()});
  DrawFittedText(g, {13, TextOnFace(face, look::kText, false), kBoldFont}, mDrawn, box.Inset(5, 0));
}

Row Tempo(const IRECT& box) {
  const Row row{[](const Making& m) -> IControl* {
                  return new TempoCombinedControl(m.services.host, m.services.keys, m.box);
                },
                box};
  return row.Tagged(TempoCombinedControl::kTag);
}

}  // namespace editor
