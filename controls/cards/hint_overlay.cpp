/*
 * Shows hints in a bubble, found by a ring in help mode or by the resting pointer otherwise.
 * IsDirty is the clock: it notices a change of Host::helps, lets told texts run out, and otherwise
 * follows the ring or the pointer, which look up a text and show it. Changes of the ring's place
 * or the bubble's content go through RedrawAround, which lays out the bubble and marks the old and
 * new areas. Places are kept in units, but sizes and boxes are worked out in lengths scaled by
 * Unit(), so the two must be converted wherever they meet.
 */
#include "controls/cards/hint_overlay.h"

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <numbers>
#include <utility>

#include "framework/graphics/dialogs/dialog_control.h"
#include "framework/graphics/faces.h"

namespace controls {
namespace {

constexpr float kRing = 30, kLine = 10;  // the ring's radius and the width of its line
constexpr float kInstructionHeight = 30, kCloseRadius = 12;
constexpr float kEdge = 5;  // of the window, left free
constexpr float kMargin = 12, kLineHeight = 22, kButtons = 30, kButton = 72, kArrow = 50;
constexpr float kWidest = 420, kNarrowest = 200;
constexpr float kFade = 0.2f;            // seconds
constexpr double kLookAgain = 0.25;      // what lies there may have changed
constexpr float kStill = 2, kNear = 24;  // units: the pointer rests; it is still at its bubble
constexpr IText kText{16, look::kCardText, kRegularFont, EAlign::Near};

void DrawButton(IGraphics& g, const IRECT& box, const char* caption, bool canPress) {
  // LayOut leaves the boxes of buttons that a bubble doesn't have empty.
  if (box.Empty()) return;
  g.FillRoundRect(look::kCardCell, box);
  g.DrawText({14, canPress ? COLOR_WHITE : look::kCardTextQuiet}, caption, box);
}

}  // namespace

HintOverlay::HintOverlay(Host& host, Rules rules) : Control(host, {}), mRules(std::move(rules)) {
  // The second of two quick presses on Up or Down arrives as a press of its own and scrolls again.
  SetDblAsSingleClick(true);
}

// --- Places

float HintOverlay::Unit() const {
  // Others divide by this, so it stays above zero. At scale 2 the pointer's bubble has unit 1 and
  // grows with the window; at 0.5 a width of 200 takes 400 units, which are still 200 pixels.
  const float scale = Graphics() ? std::max(Graphics()->DrawScale(), 0.01f) : 1;
  return mHelps ? scale : std::min(scale, 1.f);
}
IRECT HintOverlay::Window() const {
  return {0, 0, mRECT.R * Unit(), mRECT.B * Unit()};
}
IRECT HintOverlay::InUnits(const IRECT& r) const {
  const float unit = Unit();
  return {r.L / unit, r.T / unit, r.R / unit, r.B / unit};
}

// Above the ring, or below it where there is no room.
IRECT HintOverlay::Instruction() const {
  if (mIsUnderstood) return {};
  const IRECT window = Window();
  const float x = mX * Unit(), y = mY * Unit(), width = std::min(window.W() - 8, 200.f);
  // With the ring at y = 60 this is -20, so the box goes below, to 128. The 38 there leave room
  // for the close circle, which ends 32 below the ring.
  const float above = y - kRing - 20 - kInstructionHeight;
  const float top = above >= 4 ? above : y + kRing + 38;
  return IRECT::Sized(std::clamp(x - width / 2, 4.f, std::max(window.R - 4 - width, 4.f)),
                      std::clamp(top, 4.f, std::max(window.B - 4 - kInstructionHeight, 4.f)), width,
                      kInstructionHeight);
}

IRECT HintOverlay::CloseCircle() const {
  // The ring's own bubble has a button that ends help mode, so the circle is left out beside it. A
  // told bubble has no buttons, and the circle stays.
  if (!mHelps || (!mBubble.text.empty() && !IsTold())) return {};
  const IRECT window = Window();
  const float x = std::clamp(mX * Unit(), 18.f, std::max(window.R - 18, 18.f));
  const float y = std::min(mY * Unit() + kRing + 20, std::max(window.B - 18, 16.f));
  return IRECT::Around(x, y, 2 * kCloseRadius, 2 * kCloseRadius);
}

IRECT HintOverlay::Surroundings() const {
  // The result is in units, as SetPartDirty needs it. In help mode the ring's square reaches 40
  // from the centre, while its line ends at 35.
  if (!mHelps) return mBubble.text.empty() ? IRECT{} : BubbleBox().Grown(look::kCardShadowBlur * 2);
  const float reach = 2 * (kRing + kLine);
  IRECT all = IRECT::Around(mX * Unit(), mY * Unit(), reach, reach).Union(Instruction());
  if (const IRECT close = CloseCircle(); !close.Empty()) all = all.Union(close.Grown(4));
  if (!mBubble.text.empty()) all = all.Union(mBubble.box.Grown(look::kCardShadowBlur * 2));
  return InUnits(all);
}

// Only what is drawn anew costs something, and the veil is as large as the window.
void HintOverlay::RedrawAround(const std::function<void()>& change) {
  // Surroundings reads the present state, so the old area must be marked before the change. The
  // layout comes before the second marking, since that one needs the new box.
  SetPartDirty(Surroundings());
  change();
  if (Graphics() && !mBubble.text.empty()) LayOut(*Graphics());
  SetPartDirty(Surroundings());
}

// The larger part of the window, above or below the ring.
IRECT HintOverlay::RoomForBubble(float least) const {
  // With a window 600 high and the ring at y = 200, the room below is 250 to 595 and the room
  // above 5 to 150, so below wins. If even the larger part can't hold the frame and one line, the
  // bubble may cover the ring.
  const IRECT all = Window().Inset(kEdge);
  if (!mHelps || IsTold()) return all;
  IRECT below = all, above = all;
  below.T = mY * Unit() + kRing + 20;
  above.B = mY * Unit() - kRing - 20;
  const IRECT& larger = above.H() > below.H() ? above : below;
  return larger.H() >= least ? larger : all;
}

// Above it, or else beside it.
IRECT HintOverlay::ClearOfButton(const IRECT& box) const {
  // The button comes in units and is scaled to match the box. If the bubble would leave the window
  // at the top, it keeps its height and moves to the left of the button.
  if (!mHelps || !mRules.helpButton) return box;
  constexpr float kGap = 8;
  const float unit = Unit();
  const IRECT button = mRules.helpButton();
  if (!IRECT{button.L * unit, button.T * unit, button.R * unit, button.B * unit}.Intersects(box)) return box;
  const IRECT above = box.Moved(0, button.T * unit - kGap - box.B);
  return above.T >= kEdge ? above : box.Moved(button.L * unit - kGap - box.R, 0);
}

void HintOverlay::LayOut(const IGraphics& g) {
  Bubble& bubble = mBubble;
  const IRECT window = Window();
  // A told bubble has no row and thus no end button, so HasButtons is false and presses go through
  // to what lies under it.
  const bool hasRow = !IsTold() && (mHelps || mRules.stopBubbles);
  const float frame = 2 * kMargin + (hasRow ? kButtons : 0);
  const IRECT room = RoomForBubble(frame + kLineHeight);
  // Wrapping is done once for each text; scrolling keeps the lines. OnResize empties them, because
  // the width they were wrapped to depends on the window.
  if (bubble.lines.empty())
    bubble.lines = WrapText(g, kText, bubble.text, std::min(window.W() - 2 * kEdge, kWidest) - 2 * kMargin);
  const int lines = static_cast<int>(bubble.lines.size());
  // A room 186 high with a row of buttons holds (186 - 54) / 22 = 6 lines. One is shown even where
  // there is no room for it.
  bubble.shown = std::clamp(static_cast<int>((room.H() - frame) / kLineHeight), 1, std::max(lines, 1));
  // ScrollBy relies on this: it adds to first without looking at the ends.
  bubble.first = std::clamp(bubble.first, 0, std::max(lines - bubble.shown, 0));
  float width = kNarrowest;
  for (const std::string& line : bubble.lines)
    width = std::max(width, g.TextWidth(kText, line) + 2 * kMargin + 2);
  width = std::min(width, window.W() - 2 * kEdge);
  const float height = frame + kLineHeight * static_cast<float>(bubble.shown);

  // Beside what it belongs to, on the side where there is room.
  const float way = mHelps ? 42 : 16;
  // For a place at 500, a size of 200 and a way of 42, the far end would be 742. If the room ends
  // at 595, the bubble goes to the other side and starts at 258. Where neither side fits, the
  // room's near edge wins.
  const auto beside = [way](float at, float size, float from, float to) {
    const float wanted = at + way + size <= to ? at + way : at - way - size;
    return std::max(std::min(wanted, to - size), from);
  };
  const float unit = Unit();
  bubble.box = IRECT::Sized(beside(bubble.x * unit, width, room.L, room.R),
                            beside(bubble.y * unit, height, room.T, room.B), width, height);
  // This replaces the box from above, since Tell gives a control's rectangle and no point.
  if (IsTold()) {  // above, since faders and menus hang below their buttons
    const float above = bubble.from.T * unit - 8 - height, below = bubble.from.B * unit + 8;
    bubble.box = IRECT::Sized(
        std::clamp(bubble.from.MidX() * unit - width / 2, room.L, std::max(room.R - width, room.L)),
        above >= room.T ? above : std::min(below, room.B - height), width, height);
  }
  bubble.box = ClearOfButton(bubble.box);
  bubble.up = bubble.down = bubble.end = {};
  if (!hasRow) return;
  const IRECT row = bubble.box.Inset(kMargin - 4).FromBottom(kButtons - 4);
  // In the pointer's bubbles the one button takes the whole row and there are no arrows; longer
  // texts are scrolled there by wheel or by pulling.
  bubble.end = mHelps ? row.FromRight(std::min(kButton, row.W())) : row;
  if (!mHelps || lines <= bubble.shown) return;
  // A bubble 200 wide has a row of 184, which gives each arrow its full 50. At a width of 160 they
  // shrink to 30, so that they don't run into the end button.
  const float arrow = std::clamp((row.W() - kButton - 12) / 2, 0.f, kArrow);
  bubble.up = row.FromLeft(arrow);
  bubble.down = bubble.up.Moved(arrow + 4, 0);
}

bool HintOverlay::Hits(const IRECT&, float x, float y) const {
  // The given box is ignored, since the overlay lies over the whole window: what isn't claimed
  // here goes to the controls below. The distance to the ring is measured in units and then
  // scaled, so it can be grabbed up to 46 from its centre.
  const float unit = Unit();
  if (HasButtons() && mBubble.box.Contains(x * unit, y * unit)) return true;
  if (!mHelps) return false;
  return CloseCircle().Grown(6).Contains(x * unit, y * unit) ||
         std::hypot(x - mX, y - mY) * unit <= kRing + 16;
}

// --- What is shown, and when

void HintOverlay::SwitchTo(bool helps) {
  // This has to come before mHelps changes, because Unit and Surroundings depend on it and must
  // still describe what is on the screen.
  Clear();
  mHelps = helps;
  mHeld = mOnClose = false;
  if (mX < 0) {
    mX = mRECT.MidX();
    mY = mRECT.MidY();
  }
  mNextLook = Graphics()->Now() + kRest;
  // The veil comes or goes, so here the whole window is drawn anew.
  SetDirty(false);
}

bool HintOverlay::IsDirty() {
  if (!Graphics()) return Control::IsDirty();
  if (mHost.helps != mHelps) SwitchTo(mHost.helps);
  if (IsTold()) {
    // Until then neither ring nor pointer is followed, so nothing they find replaces the told
    // text.
    if (Graphics()->Now() > mToldUntil) Fade(false);
  } else {
    if (mHelps) {
      FollowRing();
    } else {
      FollowPointer();
    }
  }
  // Set last, since Fade takes its step from the time since the previous call.
  mLastFrame = Graphics()->Now();
  return Control::IsDirty();
}

std::string HintOverlay::TextUnder(float x, float y) const {
  // From the last control to the first, so the one in front answers. The first that is hit
  // decides, even if it has no hint; what lies behind it isn't asked.
  for (int i = Graphics()->NControls() - 1; i >= 0; --i) {
    IControl& control = *Graphics()->GetControl(i);
    if (&control == this || control.IsHidden() || control.GetIgnoreMouse() || !control.IsHit(x, y)) continue;
    return HintOf(mRules.book, control, x, y);
  }
  return "";
}

// In its middle, or else what lies nearest to that.
std::string HintOverlay::TextInRing() const {
  // Tries the centre, then eight points on a circle of 10 and eight on one of 20, in steps of 45
  // degrees. The first text found wins.
  constexpr float kNearer = kRing / 3, kPi = std::numbers::pi_v<float>;
  std::string text = TextUnder(mX, mY);
  for (float reach = kNearer; text.empty() && reach <= 2 * kNearer; reach += kNearer) {
    for (int way = 0; text.empty() && way < 8; ++way) {
      const float angle = static_cast<float>(way) * kPi / 4, length = reach / Unit();
      text = TextUnder(mX + length * std::cos(angle), mY + length * std::sin(angle));
    }
  }
  return text;
}

void HintOverlay::FollowRing() {
  const float x = std::clamp(mX, 0.f, mRECT.R), y = std::clamp(mY, 0.f, mRECT.B);
  // The window may have become smaller and left the ring outside.
  if (x != mX || y != mY) MoveRing(x, y);
  const double now = Graphics()->Now();
  const IControl* held = Graphics()->GetCapturedControl();
  if (held && held != this) {  // the user is trying it
    if (!mBubble.text.empty()) Clear();
    mNextLook = now + kRest;
  }
  if (now < mNextLook) return;
  mNextLook = now + kLookAgain;
  std::string text = TextInRing();
  // The same text stays untouched, with its scrolled place. A different one first removes the
  // bubble and is shown only after another rest.
  if (text == mBubble.text) return;
  if (mBubble.text.empty()) return Show(std::move(text), mX, mY);
  Clear();
  mNextLook = now + kRest;
}

void HintOverlay::FollowPointer() {
  // Without a function for the delay, the pointer's hints are off.
  const double delay = mRules.delay ? mRules.delay() : -1;
  if (delay < 0) {
    if (!mBubble.text.empty()) Clear();
    return;
  }
  const double now = Graphics()->Now();
  float x = 0, y = 0;
  Graphics()->GetMouseLocation(x, y);
  const bool rests = std::fabs(x - mPointerX) <= kStill && std::fabs(y - mPointerY) <= kStill;
  const bool isHeld = Graphics()->ControlIsCaptured() && Graphics()->GetCapturedControl() != this;
  // Menus and dialogs lie over it.
  const bool isBusy = isHeld || Graphics()->IsMenuOpen() || Graphics()->IsDialogOpen();
  if (!mBubble.text.empty()) {
    // A bubble with a button stays while the pointer is on its way there, or nobody could press
    // it. One without a button goes as soon as the pointer leaves its resting place.
    const bool reachesButton = HasButtons() && BubbleBox().Grown(kNear).Contains(x, y);
    return Fade((rests || reachesButton) && !isBusy);
  }
  if (!rests || isBusy || x < 0) {
    // The resting place moves only while there is no bubble, so a shown one is measured against
    // the point where it came up.
    mPointerX = x;
    mPointerY = y;
    mNextLook = now + delay;
  } else if (now >= mNextLook) {
    // With a delay of 0 and nothing to tell, the controls would otherwise be searched on every
    // call.
    mNextLook = now + std::max(delay, kLookAgain);
    Show(TextUnder(x, y), x, y);
    // Show makes it opaque; from 0 the next calls of FollowPointer fade it in.
    mBubble.alpha = 0;
  }
}

void HintOverlay::Tell(std::string text, const IRECT& from) {
  mToldUntil = Graphics()->Now() + kTold;
  RedrawAround([&] {
    mBubble = {};
    mBubble.text = std::move(text);
    // This is what makes IsTold true, so an empty rectangle would give an ordinary bubble.
    mBubble.from = from;
  });
}

void TellBeside(IGraphics& graphics, const IRECT& from, std::string text) {
  for (int i = graphics.NControls() - 1; i >= 0; --i) {
    if (auto* hints = graphics.GetControl(i)->As<HintOverlay>()) return hints->Tell(std::move(text), from);
  }
}

void TellWhere(IGraphics& graphics, const IRECT& from, const std::string& path, const std::string& more) {
  // For "/songs/a.wav" this says that "a.wav" is in /songs. What follows is joined directly to the
  // full stop, so it has to bring its own space.
  const std::filesystem::path file(path);
  TellBeside(graphics, from,
             "\"" + file.filename().string() + "\" is in " + file.parent_path().string() + "." + more);
}

void HintOverlay::Fade(bool in) {
  // A full fade takes 0.2 seconds: a frame of 1/60 second changes alpha by about 0.083, whatever
  // the frame rate does in between.
  const float step = static_cast<float>(Graphics()->Now() - mLastFrame) / kFade;
  const float alpha = std::clamp(mBubble.alpha + (in ? step : -step), 0.f, 1.f);
  if (alpha == mBubble.alpha) return;
  // Clearing the text too, not just hiding it, lets the search start again.
  if (alpha == 0) return Clear();
  mBubble.alpha = alpha;
  SetPartDirty(Surroundings());
}

void HintOverlay::Show(std::string text, float x, float y) {
  if (text.empty()) return;
  RedrawAround([&] {
    mBubble = {.text = std::move(text), .x = x, .y = y};
    // Set inside the change, so that the area of the instruction that now disappears is marked as
    // well.
    mIsUnderstood |= mHelps;
  });
}

void HintOverlay::Clear() {
  RedrawAround([this] { mBubble = {}; });
}

// Any move drops the bubble, a told one too, and starts the rest anew, so a ring being pulled
// stays silent.
void HintOverlay::MoveRing(float x, float y) {
  RedrawAround([&] {
    mBubble = {};
    mX = std::clamp(x, 0.f, mRECT.R);
    mY = std::clamp(y, 0.f, mRECT.B);
  });
  mNextLook = Graphics()->Now() + kRest;
}

void HintOverlay::ScrollBy(int lines) {
  RedrawAround([&] { mBubble.first += lines; });
}

// --- The hand

void HintOverlay::OnMouseDown(float x, float y, const IMouseMod&) {
  const float unit = Unit(), pixelX = x * unit, pixelY = y * unit;
  mPulledFrom = y;
  if (HasButtons() && mBubble.box.Contains(pixelX, pixelY)) {
    if (mBubble.up.Contains(pixelX, pixelY)) ScrollBy(-1);
    if (mBubble.down.Contains(pixelX, pixelY)) ScrollBy(1);
    // A press elsewhere on the bubble does nothing yet, but a drag from here scrolls by way of
    // mPulledFrom.
    if (!mBubble.end.Contains(pixelX, pixelY)) return;
    if (mHelps) {
      // Just the flag: IsDirty sees the difference and calls SwitchTo.
      mHost.helps = false;
    } else {
      // Not null here: without it LayOut gives the pointer's bubbles no end button, and HasButtons
      // would have been false.
      mRules.stopBubbles();
    }
    return;
  }
  if (CloseCircle().Grown(6).Contains(pixelX, pixelY)) {
    mHost.helps = false;
    return;
  }
  mHeld = true;
  // Keeps the ring from jumping so that its centre is under the pointer.
  mGrabX = x - mX;
  mGrabY = y - mY;
  // The place stays the same; this drops the bubble and shows the ring in its held colour.
  MoveRing(mX, mY);
}

void HintOverlay::OnMouseDrag(float x, float y, float, float, const IMouseMod&) {
  if (mHeld) return MoveRing(x - mGrabX, y - mGrabY);
  // Pulling up by 50 gives two lines. The start moves only once a whole line has been reached, so
  // slow pulls add up instead of being lost.
  const int lines = static_cast<int>((mPulledFrom - y) * Unit() / kLineHeight);
  if (lines == 0) return;
  mPulledFrom = y;
  ScrollBy(lines);
}

void HintOverlay::OnMouseUp(float, float, const IMouseMod&) {
  RedrawAround([this] { mHeld = false; });
}

void HintOverlay::OnMouseWheel(float, float, const IMouseMod&, float d) {
  if (!mBubble.text.empty()) ScrollBy(d > 0 ? -1 : 1);
}

void HintOverlay::OnMouseOver(float x, float y, const IMouseMod&) {
  const bool onClose = CloseCircle().Grown(6).Contains(x * Unit(), y * Unit());
  if (std::exchange(mOnClose, onClose) != onClose) SetPartDirty(Surroundings());
}

void HintOverlay::OnMouseOut() {
  if (std::exchange(mOnClose, false)) SetPartDirty(Surroundings());
}

// --- Picture

void HintOverlay::PaintRing(IGraphics& g) const {
  const float x = mX * Unit(), y = mY * Unit();
  // With the even-odd rule the circle cuts a hole into the veil, and what lies in the ring keeps
  // its brightness.
  g.PathRect(Window());
  g.PathCircle(x, y, kRing);
  g.PathFill(IColor{48, 0, 0, 0}, EFillRule::EvenOdd);
  // Wider than the light ring drawn over it, so a dark rim of 2 remains on both sides.
  g.DrawCircle({210, 0, 0, 0}, x, y, kRing, kLine);
  g.DrawCircle(mHeld ? IColor{255, 150, 215, 250} : IColor{255, 235, 240, 250}, x, y, kRing, 6);
  g.FillCircle({80, 0, 0, 0}, x, y, 4);
  g.FillCircle({150, 255, 255, 255}, x, y, 2.75f);
  const IRECT instruction = Instruction();
  if (instruction.Empty()) return;
  g.FillRoundRect({240, 25, 30, 38}, instruction, 6);
  g.DrawText({13.5f, COLOR_WHITE, kBoldFont}, "Drag to an element for hints", instruction);
}

void HintOverlay::PaintClose(IGraphics& g) const {
  const IRECT circle = CloseCircle();
  if (circle.Empty()) return;
  const float x = circle.MidX(), y = circle.MidY(), arm = 4.5f;
  g.FillCircle(mOnClose ? IColor{255, 60, 65, 75} : IColor{230, 25, 30, 38}, x, y, kCloseRadius);
  g.DrawCircle(mOnClose ? IColor{255, 150, 215, 250} : IColor{180, 80, 85, 95}, x, y, kCloseRadius, 1.5f);
  const IColor cross = mOnClose ? IColor{255, 255, 120, 120} : IColor{240, 230, 235, 245};
  g.DrawLine(cross, x - arm, y - arm, x + arm, y + arm, 2);
  g.DrawLine(cross, x - arm, y + arm, x + arm, y - arm, 2);
}

void HintOverlay::PaintBubble(IGraphics& g) const {
  const Bubble& bubble = mBubble;
  DrawCard(g, bubble.box, {255, 30, 30, 30});
  IRECT line = bubble.box.Inset(kMargin).FromTop(kLineHeight);
  for (int i = 0; i < bubble.shown; ++i) {
    g.DrawText(kText, bubble.lines[static_cast<size_t>(bubble.first + i)], line);
    line = line.Moved(0, kLineHeight);
  }
  const int lines = static_cast<int>(bubble.lines.size());
  DrawButton(g, bubble.up, "Up", bubble.first > 0);
  DrawButton(g, bubble.down, "Down", bubble.first + bubble.shown < lines);
  DrawButton(g, bubble.end, mHelps ? "Hide" : "Disable hints", true);
}

void HintOverlay::Paint(IGraphics& g, const IRECT&) {
  if (!mHelps && mBubble.text.empty()) return;
  // Everything below is drawn in lengths scaled by Unit(), and this brings it back to units.
  const Painter::Zoom zoom(g, 1 / Unit());
  if (mHelps) {
    PaintRing(g);
    PaintClose(g);
  }
  if (mBubble.text.empty()) return;
  // OnResize has emptied the lines, and the box from before doesn't fit the new window.
  if (mBubble.lines.empty()) LayOut(g);
  if (mBubble.alpha >= 1) return PaintBubble(g);
  // The bubble is drawn opaque into a layer, shadow included, and blended as one picture. Fading
  // each part by itself would let the card show through its buttons.
  g.StartLayer(this, mBubble.box.Grown(look::kCardShadowBlur * 2));
  PaintBubble(g);
  g.DrawLayer(g.EndLayer(), mBubble.alpha);
}

}  // namespace controls
