/*
 * Lets a drawn wave of an oscillator or an LFO be shaped by hand on a card. The editor works on
 * its own copy of the points, mPoints: a press chooses what the hand does, drags change the copy,
 * and Changed renders it for the picture. IsDirty passes changes on to the wave services with the
 * next frame, and takes the points over from there when no edit is open. Begin and FinishEdits
 * enclose each edit, so that it becomes one undo step. Points live in wave coordinates, 0 to 1
 * across and -1 to 1 upwards, which zoom and scrolling turn into places on screen.
 */
#include "blocks/wave_editor/custom_wave_editor.h"

#include <cmath>
#include <cstdio>

#include "controls/text.h"
#include "framework/plugin/plugin.h"
#include "instrument/numbers/block_params.h"
#include "instrument/synth/waves/wave_generator.h"
#include "support/text.h"

namespace blocks {
namespace {

constexpr float kClick = 30;  // a press that stays so near adds a point
constexpr float kPointReach = 26, kHandleReach = 24;
constexpr double kMostZoom = 1000, kZoomStep = 1.25;
constexpr double kStroke = 0.004;  // between two points of the pencil
constexpr IColor kWaveColor{255, 0, 255, 255};

struct ButtonRow {
  const char* caption;
  float left, width;  // from the right and the lower edge where it is negative
  const char* hint;
};
// In the order of CustomWaveEditor::Button.
constexpr ButtonRow kRows[] = {
    {"Pencil", 20, 60, "Pencil Tool: Freehand draw points. Drag on the plot to shape the wave."},
    {"Line", 84, 60, "Line Tool: Click and drag to create straight line segments."},
    {"Bezier", 148, 60, "Bezier Tool: Add points and adjust curvatures (Bezier curves)."},
    {"Snap", 222, 50,
     "Snap: Toggle grid snapping (1/32 phase, 1/8 amplitude). Hold Ctrl to temporarily override."},
    {"Noise", 287, 60, "Noise Toggle: Enable or disable additive noise on the waveform."},
    {"", 387, 50, "Noise Amplitude: Drag up/down to adjust the intensity of the noise."},
    {"-", 477, 30, "Zoom Out: View more of the waveform."},
    {"+", 511, 30, "Zoom In: Magnify the waveform display for precision editing."},
    {"R", 545, 30, "Reset View: Restore default zoom and scroll positions."},
    {"Reset", -165, 75, "Reset: Return to the shape that every drawn wave begins with."},
    {"Done", -80, 75, "Done: Apply changes and return to the main editor."},
};

}  // namespace

CustomWaveEditor::CustomWaveEditor(const Services& services)
    : Card(services.host, "CUSTOM WAVE"), mWaves(services.waves) {
  // Double clicks must arrive as such, since OnMouseDblClick removes points and switches handles.
  SetDblAsSingleClick(false);
}

// --- Opening and closing

void CustomWaveEditor::OnOpen(int subject) {
  // Has to come first: what is still to be sent belongs to the block and wave that were open until
  // now.
  FinishEdits();
  // Undoes WaveSubject: 13 is block 2 and wave 3, titled "WAVE OF LFO 3-4", and 14 is the
  // oscillator of the same block. A negative subject opens the first block's oscillator.
  mBlock = std::max(subject, 0) / 5;
  mWave = subject < 0 ? WaveServices::kOscillator : subject % 5;
  const std::string block = std::to_string(mBlock + 1);
  SetTitle(mWave == WaveServices::kOscillator ? "WAVE OF OSC " + block
                                              : "WAVE OF LFO " + block + "-" + std::to_string(mWave + 1));
  mZoom = 1;
  OnResize();
  TakePoints();
}

// Whether the wave parameter of this oscillator or LFO stands on the custom wave; false too if
// there is no such parameter.
bool CustomWaveEditor::IsHeard() const {
  const int wave = mWave == WaveServices::kOscillator ? int{BlockParam::kWaveform}
                                                      : BlockParam::Lfo(mWave, BlockParam::kLfoWave);
  const IParam* param = Delegate()->GetParam(mHost.NumberOf(mBlock, wave));
  return param && static_cast<Wave>(param->Int()) == Wave::kCustom;
}

void CloseUnheardWave(CardStack& cards) {
  // The cast relies on the card under kWave being a CustomWaveEditor.
  const auto* editor = static_cast<const CustomWaveEditor*>(cards.Find(CardId::kWave));
  if (editor && !editor->IsHeard()) cards.Close(CardId::kWave);
}

void CustomWaveEditor::TakePoints() {
  mPoints = mWaves.DrawnPoints(mBlock, mWave);
  // The index under the hand belonged to the old points.
  mHovered = {};
  mShape.points = mPoints;
  mShape.RenderTable();
  SetDirty(false);
}

void CustomWaveEditor::FinishEdits() {
  // The last change may not have met a frame yet. It has to go out before EndDrawing, or it would
  // miss its undo step.
  if (mToBeSent && mEditing) mWaves.DrawWave(mBlock, mWave, mPoints);
  // The exchange lets EndDrawing answer each BeginDrawing once, so calling this with no edit open
  // ends nothing twice.
  if (std::exchange(mEditing, false)) mWaves.EndDrawing();
  mToBeSent = false;
  mHand = Hand::kNothing;
  mPressed = {};
  mView.LetGo();
  SetDirty(false);
}

// Escape takes back what the hand is doing; with an idle hand the key is left to others. Frames
// may have sent part of the edit already, so the old points are sent as one more change within the
// same step. Scrolling stays where it is.
bool CustomWaveEditor::OnKey(const IKeyPress& key) {
  if (key.VK != iplug::kVK_ESCAPE || mHand == Hand::kNothing) return false;
  if (mHand == Hand::kTurnsAmount) mAmount = mBefore;
  if (mEditing && mPoints != mPointsBefore) {
    mPoints = mPointsBefore;
    Changed();
  }
  FinishEdits();
  return true;
}

// --- Edits. What the hand does is seen at once, and heard with the next frame.

void CustomWaveEditor::Begin(Hand hand) {
  mHand = hand;
  // A further call within an open edit changes the hand alone. The points to go back to remain
  // those from before the first call.
  if (std::exchange(mEditing, true)) return;
  mPointsBefore = mPoints;
  mWaves.BeginDrawing();
}

void CustomWaveEditor::Changed() {
  mToBeSent = true;
  mShape.points = mPoints;
  mShape.RenderTable();
  SetDirty(false);
}

// For changes that are complete at once: opens an edit, sends the result and closes it. The change
// runs before FinishEdits clears mPressed, so it may still read a spot that refers to it.
void CustomWaveEditor::Edit(const std::function<void()>& change) {
  Begin(mHand);
  change();
  Changed();
  FinishEdits();
}

bool CustomWaveEditor::IsDirty() {
  if (IsHidden()) return false;
  if (mEditing) {
    // However many drags fall between two frames, one DrawWave with the latest points goes out.
    if (std::exchange(mToBeSent, false)) mWaves.DrawWave(mBlock, mWave, mPoints);
  } else if (mWaves.DrawnPoints(mBlock, mWave) != mPoints) {
    TakePoints();  // somebody else has changed it
  }
  if (mView.IsMoving() && mView.Advance(Graphics()->Now())) SetDirty(false);
  mButtons.Follow();
  return Card::IsDirty();
}

// --- Places

IRECT CustomWaveEditor::ButtonBox(Button button) const {
  const ButtonRow& row = kRows[button];
  const IRECT all = Content();
  // Such buttons hang on the lower right corner: "Done" starts 80 from the right edge and is 75
  // wide, which leaves 5.
  if (row.left < 0) return IRECT::Sized(all.R + row.left, all.B - 35, row.width, 30);
  const IRECT box = IRECT::Sized(all.L + row.left, all.T + 6, row.width, 30);
  return button == kAmount ? box.Inset(0, 5) : box;
}

IRECT CustomWaveEditor::Plot() const {
  const IRECT all = Content();
  // The lower limits keep the plot at least 1 wide and high when the card is too small for its
  // margins.
  return {all.L + 45, all.T + 50, std::max(all.R - 65, all.L + 46), std::max(all.B - 65, all.T + 51)};
}

// The wave's range at zoom 1. The margin leaves room in the plot around points at the ends and at
// full height.
IRECT CustomWaveEditor::Inner() const {
  return Plot().Inset(10);
}

// Must also follow each change of mZoom, since the scrolled area is the inner box times the zoom.
void CustomWaveEditor::OnResize() {
  const IRECT inner = Inner();
  mView.SetArea(inner, inner.W() * static_cast<float>(mZoom), inner.H() * static_cast<float>(mZoom));
  const IRECT plot = Plot();
  mView.SetTrack(ScrollView::kX, {plot.L, plot.B + 2, plot.R, plot.B + 14});
  mView.SetTrack(ScrollView::kY, {plot.R + 2, plot.T, plot.R + 14, plot.B});
}

float CustomWaveEditor::XOf(double x) const {
  const IRECT inner = Inner();
  return inner.L - mView.X() + static_cast<float>(x * mZoom) * inner.W();
}
// Heights run downwards on screen: 1 is at the top, 0 in the middle, -1 at the bottom. With an
// inner height of 400 at zoom 1, 0.5 lies (1 - 0.5) / 2 * 400 = 100 below the top.
float CustomWaveEditor::YOf(double y) const {
  const IRECT inner = Inner();
  return inner.T - mView.Y() + static_cast<float>((1 - y) / 2 * mZoom) * inner.H();
}
// The inverse of XOf and YOf. Nothing is clamped, so a place beyond the inner box gives values
// beyond the wave's range.
WavePlaceXY CustomWaveEditor::PlaceAt(float x, float y) const {
  const IRECT inner = Inner();
  return {static_cast<double>((x - inner.L + mView.X()) / inner.W()) / mZoom,
          1 - 2 * static_cast<double>((y - inner.T + mView.Y()) / inner.H()) / mZoom};
}

void CustomWaveEditor::Zoom(double factor, float x, float y) {
  const WavePlaceXY held = PlaceAt(x, y);
  mZoom = std::clamp(mZoom * factor, 1.0, kMostZoom);
  OnResize();
  // Scrolls by as much as the held place has moved, so that it stays under the hand. Unscrolled, a
  // place 100 from the left comes to 125 when zoom goes from 1 to 1.25, so the view moves on by
  // 25.
  mView.JumpTo(mView.X() + XOf(held.x) - x, mView.Y() + YOf(held.y) - y);
  SetDirty(false);
}

WavePlaceXY CustomWaveEditor::SnappedBy(const WavePlaceXY& place, const IMouseMod& mod) const {
  // Ctrl inverts the button: it frees the hand while snapping is on, and snaps while it is off.
  return mSnaps != mod.C ? Snapped(place) : place;
}

double CustomWaveEditor::Roughened(double y) {
  if (!mRoughens) return y;
  // An amount of 0.3 turns 0.9 into something from 0.6 to 1, as the sum is cut at full height.
  return std::clamp(y + std::uniform_real_distribution(-mAmount, mAmount)(mRandom), -1.0, 1.0);
}

CustomWaveEditor::Spot CustomWaveEditor::SpotAt(float x, float y) const {
  const IRECT plot = Plot();
  if (!plot.Contains(x, y)) return {};
  // Finds the nearest of count places that is closer than reach and lies within the plot, or -1.
  // What has been scrolled out of sight can't be caught.
  const auto nearest = [&](int count, float reach, auto&& place, float& distance) {
    int found = -1;
    distance = reach;
    for (int i = 0; i < count; ++i) {
      const WavePlaceXY at = place(i);
      const float way = std::hypot(XOf(at.x) - x, YOf(at.y) - y);
      if (way >= distance || !plot.Contains(XOf(at.x), YOf(at.y))) continue;
      found = i;
      distance = way;
    }
    return found;
  };
  const int count = static_cast<int>(mPoints.size());
  float toPoint = 0, toHandle = 0;
  const int point = nearest(
      count, kPointReach,
      [&](int i) {
        const auto& at = mPoints[static_cast<size_t>(i)];
        return WavePlaceXY{at.x, at.y};
      },
      toPoint);
  // There is one handle between each two neighbouring points, hence one fewer.
  const int handle = nearest(
      count - 1, kHandleReach, [&](int i) { return HandleOf(mPoints, i); }, toHandle);
  // At equal distance the point wins. If neither was found, handle is -1 and the spot is empty.
  if (point >= 0 && (handle < 0 || toPoint <= toHandle)) return {.point = point};
  return {.handle = handle};
}

// --- The hand

std::vector<CardButton> CustomWaveEditor::Buttons() {
  std::vector<CardButton> buttons;
  for (int i = 0; i < kButtons; ++i) {
    const auto button = static_cast<Button>(i);
    const std::string caption = button == kAmount ? FixedText(mAmount, 2) : kRows[i].caption;
    buttons.push_back(
        {.box = ButtonBox(button),
         .face = {.looks = IsOn(button) ? kFrameOn : kFrame},
         .hint = kRows[i].hint,
         .press = [this, button] { Press(button); },
         .sign =
             [caption, bar = button == kAmount && mRoughens ? mAmount : 0](IGraphics& g, const IRECT& box,
                                                                           IColor color) {
               const IRECT inside = box.Inset(2);
               if (bar > 0)
                 g.FillRect({130, 220, 70, 70}, inside.FromLeft(inside.W() * static_cast<float>(bar)));
               DrawFittedText(g, {14, color, kBoldFont}, caption, box.Inset(3, 0));
             }});
  }
  return buttons;
}

void CustomWaveEditor::OnMouseDown(float x, float y, const IMouseMod& mod) {
  if (IsOnCloseBox(x, y)) return Card::OnMouseDown(x, y, mod);
  FinishEdits();
  // After FinishEdits, which clears mPressed. The place and the keys must be stored before the
  // buttons get the press, because Press and the drags that follow read them.
  mHovered = mPressed = SpotAt(x, y);
  mPressX = x;
  mPressY = y;
  mPressMod = mod;
  mWay = 0;
  if (mButtons.Press(x, y, mod)) return;
  if (mView.GrabThumb(x, y)) return void(mHand = Hand::kScrolls);
  if (!Plot().Contains(x, y)) return;
  if (!mod.A) return PressPlot(x, y, mod, mPressed);
  mView.GrabContent(x, y);
  mHand = Hand::kScrolls;
}

void CustomWaveEditor::Press(Button button) {
  const IRECT plot = Plot();
  switch (button) {
    case kPencil:
    case kLine:
    case kBezier:
      mTool = button;
      break;
    case kSnap:
      mSnaps = !mSnaps;
      break;
    case kNoise:
      // With Shift the switch stays as it is, and the points there already are roughened once.
      if (!mPressMod.S) {
        mRoughens = !mRoughens;
        break;
      }
      return Edit([this] {
        // Roughened changes nothing while noise is off, so it is switched on for this one pass and
        // then put back.
        const bool roughens = std::exchange(mRoughens, true);
        ChangeHeights(mPoints, [this](double y) { return Roughened(y); });
        mRoughens = roughens;
      });
    case kAmount:
      mHand = Hand::kTurnsAmount;
      mBefore = mAmount;
      break;
    case kZoomOut:
      return Zoom(1 / kZoomStep, plot.MidX(), plot.MidY());
    case kZoomIn:
      return Zoom(kZoomStep, plot.MidX(), plot.MidY());
    case kWhole:
      // A factor of 0 is clamped to the least zoom, 1, which shows the whole wave.
      return Zoom(0, plot.MidX(), plot.MidY());
    case kReset:
      return Edit([this] { mPoints = CustomWaveform::SinePoints(); });
    default:
      return Close();
  }
  SetDirty(false);
}

void CustomWaveEditor::PressPlot(float x, float y, const IMouseMod& mod, const Spot& spot) {
  // The pencil draws across points and handles instead of catching them. With the right button it
  // lets go of that: points are removed and handles bend, as with the other tools.
  const bool draws = mTool == kPencil && !mod.R;
  if (spot.point >= 0 && mod.R) return Edit([&] { RemovePoint(mPoints, spot.point); });
  if (spot.point >= 0 && !draws) {
    const auto& point = mPoints[static_cast<size_t>(spot.point)];
    mFrom = {point.x, point.y};
    return Begin(Hand::kMovesPoint);
  }
  if (spot.handle >= 0 && !draws) {
    mBefore = mPoints[static_cast<size_t>(spot.handle)].curve;
    return Begin(Hand::kBends);
  }
  if (mod.R) return;
  mFrom = mTo = SnappedBy(PlaceAt(x, y), mod);
  if (mTool == kLine) return Begin(Hand::kPullsLine);
  // No edit is opened yet. A drag with the pencil makes it a stroke, and a release close by adds a
  // point.
  mHand = Hand::kClicks;
}

void CustomWaveEditor::OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) {
  // Keeps the farthest distance, so a hand that wanders off and comes back has not clicked.
  mWay = std::max(mWay, std::hypot(x - mPressX, y - mPressY));
  const double fine = mod.S ? 0.1 : 1;
  switch (mHand) {
    case Hand::kScrolls:
      mView.Pull(x, y);
      return SetDirty(false);
    case Hand::kTurnsAmount:
      // Counted from the press, not from the last drag: from 0.2, 30 upwards gives 0.5, and 100
      // covers the whole range.
      mAmount = std::clamp(mBefore + static_cast<double>(mPressY - y) * 0.01, 0.0, 1.0);
      return SetDirty(false);
    case Hand::kBends:
      mPoints[static_cast<size_t>(mPressed.handle)].curve =
          std::clamp(mBefore + static_cast<double>(mPressY - y) * 0.007, -1.0, 1.0);
      return Changed();
    case Hand::kMovesPoint: {
      const IRECT inner = Inner();
      // mFrom gathers the movement unsnapped. If the snapped place were carried on, steps smaller
      // than half a grid cell would be lost. On an inner width of 500 at zoom 1, 50 to the right
      // is 0.1, or 0.01 with Shift.
      mFrom.x = std::clamp(mFrom.x + static_cast<double>(dX / inner.W()) * fine / mZoom, 0.0, 1.0);
      // Doubled, as the height spans two units, from -1 to 1.
      mFrom.y = std::clamp(mFrom.y - static_cast<double>(2 * dY / inner.H()) * fine / mZoom, -1.0, 1.0);
      MovePoint(mPoints, mPressed.point, SnappedBy(mFrom, mod));
      return Changed();
    }
    case Hand::kPullsLine:
      mTo = SnappedBy(PlaceAt(x, y), mod);
      return SetDirty(false);
    case Hand::kClicks:
      if (mTool != kPencil) return;
      Begin(Hand::kDraws);
      // No place of this stroke yet, so that the first point passes the distance test below.
      mFrom.x = -1;
      [[fallthrough]];
    case Hand::kDraws: {
      const WavePlaceXY place = SnappedBy(PlaceAt(x, y), mod);
      // Keeps points from crowding: after one at 0.500, a place at 0.503 is passed over.
      if (mFrom.x >= 0 && std::fabs(place.x - mFrom.x) < kStroke) return;
      PencilPoint(mPoints, {place.x, Roughened(place.y)});
      mFrom = place;
      return Changed();
    }
    case Hand::kNothing:
      return;
  }
}

void CustomWaveEditor::OnMouseUp(float, float, const IMouseMod&) {
  if (mHand == Hand::kPullsLine) {
    // The line reaches the points on release; until then PaintWave shows it as a preview. Noise
    // moves its far end alone.
    blocks::DrawLine(mPoints, mFrom, {mTo.x, Roughened(mTo.y)});
    Changed();
  } else if (mHand == Hand::kClicks && mWay <= kClick) {
    return Edit([this] {
      const WavePlaceXY place{mFrom.x, Roughened(mFrom.y)};
      if (mTool == kPencil) {
        PencilPoint(mPoints, place);
      } else {
        InsertPoint(mPoints, place);
      }
    });
  }
  FinishEdits();
}

void CustomWaveEditor::OnMouseDblClick(float x, float y, const IMouseMod& mod) {
  const Spot spot = SpotAt(x, y);
  // On an empty place the second click counts as a press of its own, so quick clicks can go on
  // adding points.
  if (spot.point < 0 && spot.handle < 0) return OnMouseDown(x, y, mod);
  Edit([&] {
    if (spot.point >= 0) return void(RemovePoint(mPoints, spot.point));
    mPoints[static_cast<size_t>(spot.handle)].flag ^= 1;
  });
  // Removing a point shifts the indices after it, so the spot is looked up again.
  mHovered = SpotAt(x, y);
}

void CustomWaveEditor::OnMouseWheel(float x, float y, const IMouseMod& mod, float d) {
  // One notch up zooms by 1.25, one down by 0.8, and fractions of a notch in proportion, about the
  // pointer.
  if (mod.C) return Zoom(std::pow(kZoomStep, static_cast<double>(d)), x, y);
  if (mView.Wheel(mod, d)) SetDirty(false);
}

bool CustomWaveEditor::OnGesture(const IGestureInfo& info) {
  if (info.type != EGestureType::Pinch) return false;
  if (info.state == EGestureState::Began) {
    FinishEdits();
    mPinchZoom = mZoom;
  }
  // The scale counts from the start of the pinch, while Zoom wants a factor on the present zoom.
  // Begun at 2 and now at 2.5, a scale of 1.5 gives 2 * 1.5 / 2.5 = 1.2, and so 3.
  if (info.scale > 0) Zoom(mPinchZoom * static_cast<double>(info.scale) / mZoom, info.x, info.y);
  return true;
}

void CustomWaveEditor::OnMouseOver(float x, float y, const IMouseMod& mod) {
  Card::OnMouseOver(x, y, mod);
  Update(mHovered, SpotAt(x, y));
}

void CustomWaveEditor::OnMouseOut() {
  Update(mHovered, Spot{});
  Card::OnMouseOut();
}

std::string CustomWaveEditor::HintAt(float x, float y) const {
  if (const std::string_view hint = mButtons.HintAt(x, y); !hint.empty()) return std::string(hint);
  const Spot spot = SpotAt(x, y);
  if (spot.point >= 0) return "Control Point: Drag to move, Right-Click to delete.";
  if (spot.handle >= 0) return "Curve Handle: Drag up/down to change the curvature of this segment.";
  return "Waveform Editor: Use the tools above to design your custom oscillator or LFO shape.";
}

// --- Picture

bool CustomWaveEditor::IsOn(Button button) const {
  return button == mTool || (button == kSnap && mSnaps) || (button == kNoise && mRoughens);
}

void CustomWaveEditor::PaintContent(IGraphics& g, const IRECT&) {
  mButtons.Paint(g);
  const IRECT amount = ButtonBox(kAmount);
  g.DrawText({13, look::kTextQuiet, kRegularFont, EAlign::Far},
             "Amp:", {amount.L - 40, amount.T, amount.L - 5, amount.B});
  const IRECT plot = Plot();
  g.FillRect(look::kWindow, plot);
  g.DrawRect({50, 255, 255, 255}, plot);
  mView.DrawThumbs(g);
  // When zoomed in, wave and points reach far beyond the plot. The call without a box at the end
  // lifts the clipping again.
  g.PathClipRegion(plot);
  PaintGrid(g);
  PaintWave(g);
  PaintHandles(g);
  g.PathClipRegion();
}

void CustomWaveEditor::PaintGrid(IGraphics& g) const {
  const IRECT plot = Plot();
  if (mSnaps) {
    constexpr IColor kGrid{25, 80, 140, 255};
    for (int i = 0; i <= 32; ++i) g.DrawLine(kGrid, XOf(i / 32.0), plot.T, XOf(i / 32.0), plot.B);
    for (int i = -8; i <= 8; ++i) g.DrawLine(kGrid, plot.L, YOf(i / 8.0), plot.R, YOf(i / 8.0));
  }
  for (int i = 0; i <= 4; ++i)
    g.DrawDottedLine({50, 255, 255, 255}, XOf(i / 4.0), plot.T, XOf(i / 4.0), plot.B);
  g.DrawDottedLine({100, 255, 255, 255}, plot.L, YOf(0), plot.R, YOf(0));
}

void CustomWaveEditor::PaintWave(IGraphics& g) {
  const IRECT plot = Plot();
  g.PathClear();
  // One sample for each pixel across, so the work doesn't grow with zoom. PlaceAt is asked for x
  // alone; the height given to it doesn't matter.
  for (float x = plot.L; x <= plot.R; ++x) {
    const float y = YOf(mShape.GetSample(PlaceAt(x, plot.T).x));
    if (x == plot.L) {
      g.PathMoveTo(x, y);
    } else {
      g.PathLineTo(x, y);
    }
  }
  g.PathStroke(kWaveColor, 2.5f, EJoin::Round);
  if (mHand != Hand::kPullsLine) return;
  constexpr IColor kPulled{200, 255, 200, 0};
  g.DrawLine(kPulled, XOf(mFrom.x), YOf(mFrom.y), XOf(mTo.x), YOf(mTo.y), 1.5f);
  g.FillCircle(kPulled, XOf(mTo.x), YOf(mTo.y), 5);
}

void CustomWaveEditor::PaintHandles(IGraphics& g) const {
  // Wider than the plot, so that marks whose middle lies just outside still show the part that
  // reaches in.
  const IRECT near = Plot().Grown(20);
  for (int i = 0; i + 1 < static_cast<int>(mPoints.size()); ++i) {
    const WavePlaceXY at = HandleOf(mPoints, i);
    const float x = XOf(at.x), y = YOf(at.y);
    if (!near.Contains(x, y)) continue;
    const auto& point = mPoints[static_cast<size_t>(i)];
    const bool active = i == mHovered.handle || (mHand == Hand::kBends && i == mPressed.handle);
    const float s = active ? 9 : 6;
    const IColor color = point.flag ? IColor{200, 0, 160, 220} : IColor{190, 210, 110, 0};
    g.FillTriangle(color.WithAlpha(active ? 255 : 190), x - s, y, x, y - s, x + s, y);
    g.FillTriangle(color.WithAlpha(active ? 255 : 190), x - s, y, x, y + s, x + s, y);
    if (!active) continue;
    char text[16];
    std::snprintf(text, sizeof(text), "%s:%.2f", point.flag ? "S" : "A", point.curve);
    // The label sits above the handle, or below it where it would stick out of the plot's top.
    const float top = y - s - 18 < Plot().T ? y + s + 2 : y - s - 18;
    g.DrawText({12, {255, 255, 230, 120}, kBoldFont}, text, {x - 28, top, x + 28, top + 16});
  }
  // After the handles, so that points lie on top of them, just as SpotAt prefers points at equal
  // distance.
  for (int i = 0; i < static_cast<int>(mPoints.size()); ++i) {
    const auto& point = mPoints[static_cast<size_t>(i)];
    const float x = XOf(point.x), y = YOf(point.y);
    if (!near.Contains(x, y)) continue;
    const bool held = mHand == Hand::kMovesPoint && i == mPressed.point;
    if (i == mHovered.point || held) g.FillCircle({90, 255, 255, 100}, x, y, 13);
    g.FillCircle(held ? IColor{255, 255, 80, 0} : COLOR_WHITE, x, y, 6);
    g.DrawCircle({180, 50, 50, 50}, x, y, 6, 1.5f);
    // Which way it bends after this point, and how much.
    const auto bend = static_cast<float>(point.curve);
    // A stroke of 6 plus 8 times the curve, upwards for positive ones: 0.5 gives 10 up, -1 gives
    // 14 down. Nearly straight segments get none.
    if (std::fabs(bend) > 0.05f)
      g.DrawLine({200, 255, 140, 0}, x, y, x, y - std::copysign(6, bend) - 8 * bend, 2.5f);
  }
}

}  // namespace blocks
