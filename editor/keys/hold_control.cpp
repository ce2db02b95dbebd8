/*
 * Shows and switches the playing mode: hold, chord and scale. The mode lives in KeyServices;
 * presses and menu choices change it there, and IsDirty fetches it back into mMode, from which
 * Paint draws. LongPressControl decides whether a press is a short one or opens the menu.
 */
#include "editor/keys/hold_control.h"

#include "editor/services.h"
#include "editor/services/key_menus.h"

namespace editor {
namespace {

constexpr double kLongPress = 0.4, kBlink = 0.35;

struct HoldLook {
  const char* text;
  float size;
  PillLook pill;
};
// Both recording looks share caption and size, so only the colours change as it blinks.
constexpr HoldLook kRecording{"\u25CF REC", 12, {{255, 200, 30, 30}, {255, 255, 100, 100}}},
    kRecordingDim{"\u25CF REC", 12, {{255, 92, 20, 20}, {255, 140, 25, 25}}},
    kChordHeld{"CHORD", 12, {{255, 22, 104, 54}, {255, 60, 210, 110}}},
    kChord{"CHORD", 12, {{255, 26, 62, 40}, {255, 50, 160, 90}}},
    kHolding{"HOLD", 13, {kPillOn, kPillOnFrame}},
    kChordOff{"CHORD (OFF)", 11, {{255, 40, 56, 50}, {255, 50, 100, 70}}}, kIdle{"HOLD", 13, {}};

// The order is the priority: recording hides everything else, then a chord that plays, then hold.
// With a chord that is switched off while hold is on, the pill says HOLD, not CHORD (OFF).
HoldLook LookOf(const PlayingMode& mode, bool bright) {
  if (mode.recordsChord) return bright ? kRecording : kRecordingDim;
  if (mode.hasChord && mode.playsChord) return mode.holds ? kChordHeld : kChord;
  if (mode.holds) return kHolding;
  return mode.hasChord ? kChordOff : kIdle;
}

}  // namespace

HoldControl::HoldControl(Host& host, KeyServices& keys, const IRECT& box)
    : LongPressControl(host, box, kLongPress), mKeys(keys) {}

void HoldControl::OnShortPress(float, float) {
  const PlayingMode mode = mKeys.Mode();
  // During a chord's recording a click ends it and leaves hold alone.
  if (mode.recordsChord) {
    mKeys.RecordChord(false);
  } else {
    mKeys.SetHold(!mode.holds);
  }
}

void HoldControl::FillMenu(IPopupMenu& menu) {
  const PlayingMode mode = mKeys.Mode();
  AddChordItems(menu, mode);
  menu.AddSeparator();
  auto scales = std::make_unique<IPopupMenu>();
  AddScaleItems(*scales, mode);
  menu.AddItem("Scales", std::move(scales));
}

void HoldControl::OnPopupMenuSelection(IPopupMenu* menu, int) {
  ChooseKeyItem(mKeys, menu);
}

// --- Picture

bool HoldControl::Blinks() const {
  // Time is cut into slices of 0.35 seconds, and the even ones are bright: 0.2 falls in slice 0,
  // 0.5 in slice 1, which is dim. There may be no window yet, hence the test of Graphics().
  return mKeys.Mode().recordsChord && Graphics() && static_cast<int64_t>(Graphics()->Now() / kBlink) % 2 == 0;
}

bool HoldControl::IsDirty() {
  Update(mMode, mKeys.Mode());
  Update(mBright, Blinks());
  return Control::IsDirty();
}

void HoldControl::Paint(IGraphics& g, const IRECT& box) {
  HoldLook look = LookOf(mMode, mBright);
  look.pill.hovered = GetMouseIsOver();
  look.pill.pressed = IsHeld();
  IRECT room = DrawPill(g, box, look.pill);
  // The badge takes the left end, so the caption's room shrinks by 14.
  if (mMode.oneKeyFlip && !mMode.recordsChord) {
    g.FillCircle({255, 30, 130, 175}, box.L + 11, box.MidY(), 6);
    g.DrawText({10, COLOR_WHITE, kBoldFont}, "1", IRECT::Around(box.L + 11, box.MidY(), 12, 12));
    room.L += 14;
  }
  DrawPillText(g, room, look.pill, look.text, look.size);
  if (mMode.scale != 0) g.FillCircle({255, 60, 220, 255}, box.R - 8, box.T + 8, 2.5f);
}

Row HoldPill() {
  const Row row{
      [](const Making& m) -> IControl* { return new HoldControl(m.services.host, All(m).keys, m.box); },
      {0, 0, 90, 24}};
  return row.Tagged(HoldControl::kTag);
}

}  // namespace editor
