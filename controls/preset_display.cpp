/*
 * Shows the preset that plays and turns presses on it into browsing, stepping and renaming.
 * IsDirty asks the host for the title, transfers and sound mark and keeps copies, which Paint then
 * draws. A press is judged when it is released: by how far it has moved, it opens the menu, loads
 * a neighbour or does nothing. The menu answers through OnPopupMenuSelection, which hands a choice
 * back to mMenu or, without one, may take it as the second click that starts a rename.
 */
#include "controls/preset_display.h"

#include <cmath>
#include <utility>

#include "controls/cards/hint_overlay.h"
#include "controls/preset_actions.h"
#include "controls/text.h"

namespace controls {
namespace {

constexpr float kSwipe = 20;           // so far a press may move and still be a click
constexpr double kSecondPress = 0.45;  // seconds after the first one
constexpr float kTwoLines = 24;        // pixels that they need
constexpr int kNewsMilliseconds = 3300;
constexpr IColor kNewPresets{255, 80, 255, 120}, kChanged{255, 255, 190, 130}, kMark{255, 80, 255, 80};
constexpr IColor kBank{255, 160, 160, 160};

std::string UpperCase(std::string text) {
  for (char& c : text) {
    // Only ASCII letters change. The bytes of longer UTF-8 characters lie outside this range and
    // pass as they are.
    if (c >= 'a' && c <= 'z') c = static_cast<char>(c - 'a' + 'A');
  }
  return text;
}

}  // namespace

PresetDisplay::PresetDisplay(Host& host, PresetHost& presets, const IRECT& box)
    : Control(host, box), mPresets(presets), mMenu(presets), mArrivals(presets.arrivals.number) {
  SetDblAsSingleClick(true);
  SetTextEntryLength(kLongestPresetName);
  SetTextNeedsReturn(true);
}

// --- Pointer

void PresetDisplay::OnMouseDown(float x, float y, const IMouseMod&) {
  mHeld = true;
  mPressX = x;
  mPressY = y;
}

void PresetDisplay::OnMouseUp(float x, float y, const IMouseMod&) {
  // Reads and clears the flag in one step, so a release without a press, or after a cancelled
  // touch, does nothing.
  if (!std::exchange(mHeld, false)) return;
  const float dx = x - mPressX, dy = y - mPressY;
  if (std::fabs(dx) <= kSwipe && std::fabs(dy) <= kSwipe) return OpenMenu();
  // Past the 20 units a swipe has to go further sideways than up or down: 30 across and 10 down
  // steps, 30 and 30 does nothing.
  if (std::fabs(dx) <= std::fabs(dy)) return;
  if (dx > 0) {
    LoadNextPreset(*Graphics(), mPresets);
  } else {
    LoadPreviousPreset(*Graphics(), mPresets);
  }
}

void PresetDisplay::OnTouchCancelled(float, float, const IMouseMod&) {
  mHeld = false;
}

void PresetDisplay::OpenMenu() {
  // Noted before the menu opens, so that OnPopupMenuSelection measures from this press even if it
  // is called while Open still runs.
  mOpenedAt = Graphics()->Now();
  mMenu.Open(*this, mHost.CanvasArea());
}

void PresetDisplay::OnPopupMenuSelection(IPopupMenu* menu, int) {
  // A null menu means that nothing was chosen. If that comes within 0.45 seconds of the opening,
  // with the pointer still on the display, it counts as a second click.
  if (menu) return mMenu.Choose(*Graphics(), *menu);
  float x, y;
  Graphics()->GetMouseLocation(x, y);
  if (Graphics()->Now() - mOpenedAt < kSecondPress && IsHit(x, y)) Rename();
}

void PresetDisplay::Rename() {
  const std::string& path = mPresets.CurrentPath();
  if (path.empty() || mPresets.IsFactory(path)) return;
  Graphics()->CreateTextEntry(*this, PresetNameText(mRECT), mRECT, mPresets.Current().name.c_str());
}

void PresetDisplay::OnTextEntryCompletion(const char* text, int) {
  RenamePreset(*Graphics(), mPresets, text);
}

// --- Picture

bool PresetDisplay::IsDirty() {
  PresetHost::Title title = mPresets.Current();
  const PresetHost::Transfer transfer = mPresets.Running();
  // A running transfer takes the place of the folder's name. The cast cuts off fractions:
  // "Exporting" at 0.426 reads "Exporting 42%".
  title.bank = transfer.name.empty()
                   ? PresetHost::TitleOf(title.bank)
                   : transfer.name + " " + std::to_string(static_cast<int>(100 * transfer.progress)) + "%";
  Update(mTransfers, !transfer.name.empty());
  if (const std::string file = mPresets.TakeExported(); !file.empty()) TellWhere(*Graphics(), mRECT, file);
  Update(mTitle, title);
  Update(mMark, std::string(mPresets.SoundMark()));
  // The running number is compared, not the count of presets, so that two arrivals of three
  // presets each are told as two. The constructor starts from the host's number, so what came
  // before this display existed is not told.
  if (mPresets.arrivals.number != mArrivals) {
    mArrivals = mPresets.arrivals.number;
    SetAnimation([](IControl* control) {
      // Paint shows the news as long as an animation function is set, so it has to be ended here
      // or the title would not come back.
      if (control->GetAnimationProgress() >= 1) control->OnEndAnimation();
    });
    StartAnimation(kNewsMilliseconds);
  }
  return Control::IsDirty();
}

void PresetDisplay::PaintName(IGraphics& g, const IRECT& box, float size) const {
  IText text{size, COLOR_WHITE, kBoldFont, EAlign::Near};
  const std::string name = UpperCase(mTitle.name);
  const float mark = mTitle.changed ? g.TextWidth(text, "*") : 0, width = g.TextWidth(text, name);
  // Room for the star is taken off first: a long name shrinks or is cut, but the star stays in
  // sight, behind the name or at the end of the room, whichever comes first.
  const float room = box.W() - mark;
  DrawFittedText(g, text, name, {box.L, box.T, box.L + room, box.B});
  if (mTitle.changed) {
    text.color = kChanged;
    g.DrawText(text, "*", {box.L + std::min(width, room) + 1, box.T, box.R, box.B});
  }
}

void PresetDisplay::Paint(IGraphics& g, const IRECT& box) {
  const float height = box.H(), margin = 0.2f * height;
  if (GetMouseIsOver()) g.FillRoundRect(look::kHover.WithAlpha(16), box);
  if (GetAnimationFunction()) {
    const int count = mPresets.arrivals.presets;
    const std::string arrivals =
        count > 0 ? std::to_string(count) + (count == 1 ? " NEW PRESET" : " NEW PRESETS") : "NO NEW PRESETS";
    // Full strength for three quarters of the time, then a fade: at a progress of 0.9 it is 4 *
    // 0.1 = 0.4.
    const auto fade = static_cast<float>(std::clamp(4 * (1 - GetAnimationProgress()), 0.0, 1.0));
    const IText text{std::min(14.f, 0.6f * height), look::Faded(count > 0 ? kNewPresets : COLOR_WHITE, fade),
                     kBoldFont};
    return DrawFittedText(g, text, arrivals, box.Inset(margin, 0));
  }

  IRECT room{box.L + margin, box.T, box.R - margin, box.B};
  if (!mMark.empty()) {
    const IText text{std::min(12.f, 0.5f * height), kMark, kBoldFont, EAlign::Far};
    g.DrawText(text, mMark, room);
    room.R -= g.TextWidth(text, mMark) + margin;
  }
  const IText bank{0.38f * height, mTransfers ? kNewPresets : kBank, kRegularFont, EAlign::Near};
  // Measured in pixels, not units: a height of 20 gets two lines at a scale of 1.5 (30 pixels),
  // but one line at a scale of 1.
  if (height * g.DrawScale() >= kTwoLines) {
    DrawFittedText(g, bank, mTitle.bank, {room.L, box.T + 0.06f * height, room.R, box.T + 0.44f * height});
    return PaintName(g, {room.L, box.T + 0.42f * height, room.R, box.B - 0.04f * height}, 0.46f * height);
  }
  // On a single line the folder is shown only if there is more than eight times the height in
  // width, and it takes at most 35 % of that.
  if (room.W() > 8 * height) {
    const IText text = bank.WithSize(0.5f * height);
    const float width = std::min(g.TextWidth(text, mTitle.bank), 0.35f * room.W());
    DrawFittedText(g, text, mTitle.bank, {room.L, room.T, room.L + width, room.B});
    room.L += width + 1.5f * margin;
  }
  PaintName(g, room, 0.58f * height);
}

}  // namespace controls
