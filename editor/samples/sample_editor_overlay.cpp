/*
 * Shows one block's sample with its start, loop and fades, and lets the hand change them. The
 * parameters are the truth: Watch reads them through Now into mShown, and painting, hit tests and
 * buttons work from that copy. A press finds a Spot, Grab opens the host's edits and remembers a
 * starting value, Pull adds the hand's way and sends the result, and FinishEdits closes the edits.
 * Code that sends a value and then needs the new state must call Watch in between.
 */
#include "editor/samples/sample_editor_overlay.h"

#include <cmath>

#include "blocks/waves/markers.h"
#include "blocks/waves/wave_buttons.h"
#include "controls/text.h"
#include "instrument/numbers/block_params.h"
#include "instrument/synth/waves/fade_curve.h"

namespace editor {
namespace {

using namespace controls;
using P = BlockParam;
using blocks::SamplerSwitch;

// A fader's handle stands 40 above the plot's bottom at zero and 80 higher at its full value.
constexpr float kHandle = 16, kFaderReach = 80, kFaderGround = 40;
constexpr double kFine = 0.1, kZoomStep = 1.25;
// A fade ends at 0.5 and so takes 200 units of the hand, as many as the random start takes from 0
// to 1.
constexpr double kFadeWay = 400, kRandomWay = 200;  // units of the hand for a whole one
constexpr IColor kStartColor{255, 0, 200, 255}, kLoopStartColor{255, 90, 230, 110},
    kLoopEndColor{255, 230, 90, 90}, kLoopColor{150, 255, 180, 50};
// Indexed by Marks::Mark. The names below have no entry for the loop as a whole.
constexpr IColor kMarkColors[] = {kStartColor, kLoopStartColor, kLoopEndColor, kLoopColor};
constexpr const char* kMarkNames[] = {"S", "LS", "LE"};
constexpr const char* kShapeNames[] = {"Lin", "Exp", "Log", "S"};

// In the order of SampleEditorOverlay::Spot.
constexpr const char* kHints[] = {
    "Sample Start: Drag to set where playback begins when a note is pressed.",
    "Loop Start: Drag to adjust the start point of the looped region.",
    "Loop End: Drag to adjust the end point of the looped region.",
    "Loop: Drag to move the whole loop.",
    "Random Start: Drag to add random variation to the sample start point.",
    "Fade In Length: Drag to adjust the crossfade duration at loop start.",
    "Fade Out Length: Drag to adjust the crossfade duration at loop end.",
    "Loop: Drag to move the whole loop.",
};

void DrawExport(IGraphics& g, const IRECT& box, IColor color) {
  // In a box 20 by 20, s is 8.4, so the arrow's tip lies 6.3 above the middle and the tray's floor
  // about 5.5 below it.
  const float x = box.MidX(), y = box.MidY(), s = 0.42f * std::min(box.W(), box.H());
  g.PathClear();
  g.PathMoveTo(x - 0.7f * s, y + 0.15f * s);
  g.PathLineTo(x - 0.7f * s, y + 0.65f * s);
  g.PathLineTo(x + 0.7f * s, y + 0.65f * s);
  g.PathLineTo(x + 0.7f * s, y + 0.15f * s);
  g.PathStroke(color, 1.5f);
  g.DrawLine(color, x, y + 0.25f * s, x, y - 0.75f * s, 1.5f);
  for (const float side : {-0.45f, 0.45f})
    g.DrawLine(color, x, y - 0.75f * s, x + side * s, y - 0.3f * s, 1.5f);
}

// One curve button: the shape is drawn in 16 steps above its name. A fade out runs through the
// same function backwards, so at a quarter of the way it takes the value for 0.75.
void DrawCurve(IGraphics& g, const IRECT& box, bool out, int shape, bool chosen, ButtonLight light) {
  const IColor own = out ? kLoopEndColor : kLoopStartColor,
               quiet = light.isLit ? look::kFaceQuiet : look::kPanel;
  const float name = std::max(9.5f, LeastText(g));
  g.FillRoundRect(light.On(chosen ? look::Mix(look::kWindow, own, 0.3f) : quiet), box);
  g.DrawRoundRect(chosen ? own : look::kFrame, box, look::kCorner, chosen ? 2 : 1);
  g.PathClear();
  constexpr int kSteps = 16;
  const IRECT curve{box.L + 4, box.T + 4, box.R - 4, box.B - name - 1.5f};
  for (int i = 0; i <= kSteps; ++i) {
    const float t = static_cast<float>(i) / kSteps;
    g.PathLineTo(curve.L + t * curve.W(), curve.B - curve.H() * FadeCurve(out ? 1 - t : t, shape));
  }
  g.PathStroke(chosen ? own : look::kTextQuiet, 1.5f, EJoin::Round);
  const IText text{name, chosen ? COLOR_WHITE : look::kTextQuiet, kBoldFont};
  DrawFittedText(g, text, kShapeNames[shape], {box.L, box.B - name - 1.5f, box.R, box.B - 1});
}

}  // namespace

bool SampleEditorOverlay::Shown::operator==(const Shown& other) const {
  const auto values = [](const Shown& s) {
    // A new field of Shown has to be added here too, or a change of it alone counts as no change.
    // The loop is compared by its two ends.
    return std::tie(s.marks, s.pulseWidth, s.random, s.fadeIn, s.fadeOut, s.loopMode, s.fadeInCurve,
                    s.fadeOutCurve, s.pingPong, s.zeroSnap, s.resamples, s.sample, s.loop.start, s.loop.end);
  };
  return values(*this) == values(other);
}

SampleEditorOverlay::SampleEditorOverlay(const blocks::Services& services, SampleEditorServices& own)
    : SampleCard(services.host, SampleEditorPlaces::kLeastHeight), mWaves(services.waves), mOwn(own) {}

void SampleEditorOverlay::OnOpen(int block) {
  // Edits of the block shown before are closed first. A block of -1 then becomes 0, and Watch
  // fills mShown for the new block without waiting for the next frame.
  FinishEdits();
  mBlock = std::max(block, 0);
  mHovered = kNothing;
  mView.ShowAll();
  Watch();
  SetDirty(false);
}

// --- Parameters

double SampleEditorOverlay::Value(int param) const {
  return Delegate()->GetParam(mHost.NumberOf(mBlock, param))->Value();
}

// `value` is in the parameter's own units and is normalized here. The host hears of it through the
// first call, the controls in the window through the second. Hold must have opened the edit
// before, and FinishEdits closes it.
void SampleEditorOverlay::Send(int param, double value) {
  const int number = mHost.NumberOf(mBlock, param);
  const double normalized = Delegate()->GetParam(number)->ToNormalized(value);
  Delegate()->SendParameterValueFromUI(number, normalized);
  Delegate()->SendParameterValueFromDelegate(number, normalized, true);
}

void SampleEditorOverlay::Hold(std::initializer_list<int> params) {
  for (const int param : params) {
    // The number is kept with the block already worked in, so the edit is closed for the right
    // parameter even if mBlock changes meanwhile.
    mHeldParams.push_back(mHost.NumberOf(mBlock, param));
    Delegate()->BeginInformHostOfParamChangeFromUI(mHeldParams.back());
  }
}

// A whole edit at one stroke, for buttons. It ends with FinishEdits, so whatever else was held is
// let go as well.
void SampleEditorOverlay::Change(int param, double value) {
  Hold({param});
  Send(param, value);
  FinishEdits();
}

void SampleEditorOverlay::FinishEdits() {
  // The list is emptied as it is taken, so a second call finds nothing to close and the host gets
  // one end for each beginning. Presses, releases, opening and closing may therefore all call
  // this.
  for (const int number : std::exchange(mHeldParams, {}))
    Delegate()->EndInformHostOfParamChangeFromUI(number);
  mHeld = kNothing;
  SampleCard::FinishEdits();
}

SampleEditorOverlay::Shown SampleEditorOverlay::Now() const {
  Shown now{.marks = blocks::MarksOf(mHost, *Delegate(), mBlock),
            .pulseWidth = Value(P::kPulseWidth) / 100,
            .random = Value(P::kSampleStartRandom),
            .fadeIn = Value(P::kSampleFadeIn),
            .fadeOut = Value(P::kSampleFadeOut),
            .loopMode = static_cast<int>(std::lround(Value(P::kSampleLoop))),
            .fadeInCurve = static_cast<int>(std::lround(Value(P::kSampleFadeInCurve))),
            .fadeOutCurve = static_cast<int>(std::lround(Value(P::kSampleFadeOutCurve))),
            .pingPong = IsOn(P::kSamplePingPong),
            .zeroSnap = IsOn(P::kSampleZeroSnap),
            .resamples = IsOn(P::kSampleResample),
            .sample = mWaves.Sample(mBlock).sampleBuffer.Newest()};
  now.marks.isSample = true;  // another wave may be heard meanwhile
  const Marks set = now.marks.Settled();
  // What the synth says it plays comes first. If it names no loop, the one set by the parameters
  // stands in.
  now.loop = mOwn.PlayedLoop(mBlock).value_or(SampleLoop{set.loopStart, set.loopEnd});
  return now;
}

void SampleEditorOverlay::Watch() {
  // Taken before Update overwrites mShown. The places depend on whether there is a loop, so they
  // are worked out again when that turns.
  const bool looped = mShown.marks.loops;
  Update(mShown, Now());
  mView.SetReversed(mShown.marks.reversed);
  if (looped != mShown.marks.loops) LayOut();
}

std::vector<double> SampleEditorOverlay::PlayPlaces() const {
  const std::vector<float> places = mWaves.PlayPlaces(mBlock);
  return {places.begin(), places.end()};
}

// --- Places

void SampleEditorOverlay::LayOut() {
  // The base card calls this after a resize or a scroll, since the page's top has moved then. The
  // view gets its plot and bar from the same places.
  mPlaces = SampleEditorPlaces(Page(), mShown.marks.loops);
  mView.Place(mPlaces.plot, mPlaces.bar);
}

float SampleEditorOverlay::DropOf(Marks::Mark mark) const {
  // Marks counts in widths of a handle, hence the division and the multiplication: a drop of 1
  // hangs a mark 16 units lower. Without a loop there is nothing to make way for.
  return mShown.marks.loops ? kHandle * mShown.marks.DropOf(mark, mView.Width() / kHandle) : 0;
}

// Where a fade's end of the loop lies at the start, its handle stands beside that of the start.
IRECT SampleEditorOverlay::Handle(Spot fader) const {
  constexpr float kWidth = 18;
  const float start = XOf(Marks::kBegin);
  float x = start;
  double value = mShown.random;
  if (fader != kRandom) {
    x = XOf(fader == kFadeIn ? Marks::kLoopStart : Marks::kLoopEnd);
    // A fade goes up to 0.5, so it is doubled to use the fader's whole reach: 0.25 stands at half
    // of it, 40 + 40 = 80 above the bottom.
    value = 2 * (fader == kFadeIn ? mShown.fadeIn : mShown.fadeOut);
    // The handle moves by its own width to the side where the middle of the loop lies. It is set
    // off from the start's handle, not from its own place, so the two don't overlap.
    if (std::fabs(x - start) < kWidth) x = start + (XOf(Marks::kLoop) < x ? -kWidth : kWidth);
  }
  return IRECT::Around(x, mPlaces.plot.B - kFaderGround - kFaderReach * static_cast<float>(value), kWidth,
                       7.5f);
}

// The loop as a whole has a square.
IRECT SampleEditorOverlay::MarkBox(Marks::Mark mark) const {
  // The bottom edge of a mark: the triangles stand on it, 20 wide and 16 high, while the loop's
  // square hangs below it, its middle 10 lower.
  const float x = XOf(mark), y = mPlaces.plot.B + DropOf(mark);
  if (mark == Marks::kLoop) return IRECT::Around(x, y + 10, 18, 18);
  return {x - 0.625f * kHandle, y - kHandle, x + 0.625f * kHandle, y};
}

// Marks come first, then the nearest fader, and the loop's area last, because it lies beneath the
// others and would take their presses. Without a sample nothing can be grabbed.
SampleEditorOverlay::Spot SampleEditorOverlay::SpotAt(float x, float y) const {
  if (!mShown.sample) return kNothing;
  const IRECT& plot = mPlaces.plot;
  if (x < plot.L - kHandle || x > plot.R + kHandle) return kNothing;
  for (const Marks::Mark mark : {Marks::kLoop, Marks::kBegin, Marks::kLoopStart, Marks::kLoopEnd}) {
    // A negative inset makes the target larger than the picture. The cast holds because the first
    // four Spots have the order of the marks.
    if (mShown.marks.Shows(mark) && MarkBox(mark).Inset(mark == Marks::kLoop ? -2 : -4).Contains(x, y))
      return static_cast<Spot>(mark);
  }
  Spot nearest = kNothing;
  float way = 18;
  for (const Spot fader : {kRandom, kFadeOut, kFadeIn}) {
    const IRECT handle = Handle(fader);
    // The larger of the two distances counts: 10 across and 6 up is 10. It must be below 18, and
    // on a tie the fader named earlier in the list keeps the place.
    const float far = std::max(std::fabs(x - handle.MidX()), std::fabs(y - handle.MidY()));
    if (far >= way || (fader != kRandom && !mShown.marks.loops)) continue;
    nearest = fader;
    way = far;
  }
  if (nearest != kNothing) return nearest;
  // The loop's end may lie to the left of its start, so the two are sorted before the test.
  const auto [first, last] = std::minmax({XOf(Marks::kLoopStart), XOf(Marks::kLoopEnd)});
  return mShown.marks.loops && plot.Contains(x, y) && x >= first && x <= last ? kRegion : kNothing;
}

// --- The hand

std::vector<CardButton> SampleEditorOverlay::Buttons() {
  constexpr FrameLook kGreen{
      {255, 50, 170, 60}, {255, 130, 240, 140}, COLOR_WHITE};  // notes begin in the loop
  const auto on = [](bool isOn) { return ButtonFace{.looks = isOn ? kFrameOn : kFrame}; };
  const auto letter = [](const char* text) {
    return [text](IGraphics& g, const IRECT& box, IColor color) {
      g.DrawText({15, color, kBoldFont}, text, box);
    };
  };
  const auto sign = [](SamplerSwitch kind) {
    return [kind](IGraphics& g, const IRECT& box, IColor color) {
      blocks::DrawSign(g, kind, box.CentredSquare(), color);
    };
  };
  // Zooms about the start mark while that is in sight, otherwise about the middle of the plot. In
  // and out are 1.25 and 0.8, which cancel each other.
  const auto zoom = [this](double by) {
    return [this, by] {
      const float start = XOf(Marks::kBegin);
      mView.ZoomBy(by, mView.IsInPlot(start) ? start : mPlaces.plot.MidX());
    };
  };
  // The state is read when the button is pressed, not when the list is built.
  const auto flip = [this](int param) { return [this, param] { Change(param, IsOn(param) ? 0 : 1); }; };
  const Shown& now = mShown;
  std::vector<CardButton> buttons{
      {mPlaces.Button(0),
       {},
       "Reset View: Restore default zoom and scroll positions.",
       [this] { mView.ShowAll(); },
       letter("R")},
      {mPlaces.Button(1), {}, "Zoom In: Magnify the sample waveform.", zoom(kZoomStep), letter("+")},
      {mPlaces.Button(2),
       {},
       "Zoom Out: View more of the sample waveform.",
       zoom(1 / kZoomStep),
       letter("–")},
      {mPlaces.Button(3), now.loopMode == 2 ? ButtonFace{.looks = {kGreen, kGreen}} : on(now.loopMode > 0),
       "Loop: Toggle sample looping on/off.", [this] { TurnLoop(); }, sign(SamplerSwitch::kLoop)},
      {mPlaces.Button(4), on(now.pingPong), "Ping-Pong: Alternate forward/reverse playback inside the loop.",
       flip(P::kSamplePingPong), sign(SamplerSwitch::kPingPong)},
      {mPlaces.Button(5), on(now.marks.reversed), "Reverse: Play the sample backward.",
       flip(P::kSampleReverse), sign(SamplerSwitch::kReverse)},
      {mPlaces.Button(6), on(now.zeroSnap),
       "Zero-Cross Snap: Toggle automatic snapping to zero amplitude points.", flip(P::kSampleZeroSnap),
       sign(SamplerSwitch::kZeroSnap)},
      {mPlaces.Button(7),
       {},
       "Export Sample: Export the current sample as a WAV audio file.",
       [this] { mOwn.ExportSample(mBlock); },
       [this](IGraphics& g, const IRECT& box, IColor color) {
         DrawExport(g, box, mShown.sample ? color : look::kTextQuiet);
       }},
      {mPlaces.resample,
       {.label = now.resamples ? "RESAMPLE ON" : "RESAMPLE OFF", .looks = on(now.resamples).looks},
       "Resample: \"PW\" bends pitch and time together. Off: it bends the time alone.",
       flip(P::kSampleResample)},
      {mPlaces.done, {"Done"}, "Done: Apply changes and close the sample editor.", [this] { Close(); }},
  };
  // The first four set the fade in, the next four the fade out: 6 is shape 2 of the fade out. The
  // lambdas copy these values, since the loop's variables are gone when they run.
  for (int i = 0; i < 8 && now.sample; ++i) {
    const bool out = i >= 4;
    const int shape = i % 4, param = out ? P::kSampleFadeOutCurve : P::kSampleFadeInCurve;
    const bool isChosen = shape == (out ? now.fadeOutCurve : now.fadeInCurve);
    buttons.push_back({.box = mPlaces.Curve(out, shape),
                       .hint = out ? "Fade Out Curve: Select the shape for the end crossfade."
                                   : "Fade In Curve: Select the shape for the start crossfade.",
                       .press = [this, param, shape] { Change(param, shape); },
                       .paint = [=](IGraphics& g, const IRECT& box,
                                    ButtonLight light) { DrawCurve(g, box, out, shape, isChosen, light); }});
  }
  return buttons;
}

bool SampleEditorOverlay::Press(float x, float y, const IMouseMod& mod) {
  if (mButtons.Press(x, y, mod)) return true;
  // Hovering is set here too, because a finger may press without having moved over the spot first.
  // False lets the base card try the scroll bar.
  const Spot spot = mHovered = SpotAt(x, y);
  if (spot == kNothing) return false;
  Grab(spot);
  return true;
}

// A loop that begins out of sight comes into view.
void SampleEditorOverlay::TurnLoop() {
  // Goes round through 0, 1 and 2, from 2 back to 0. Watch must follow, as the test below asks
  // mShown whether there is a loop now.
  Change(P::kSampleLoop, (mShown.loopMode + 1) % 3);
  Watch();
  const float start = XOf(Marks::kLoopStart), end = XOf(Marks::kLoopEnd);
  if (mShown.marks.loops && !(mView.IsInPlot(start) && mView.IsInPlot(end)))
    mView.Centre((PlaceOf(Marks::kLoopStart) + PlaceOf(Marks::kLoopEnd)) / 2);
}

// Opens the edits for what is held and sets mValue, the value that Pull moves on. It is kept apart
// from the parameter, which may be snapped or limited.
void SampleEditorOverlay::Grab(Spot mark) {
  mHeld = mark;
  switch (mark) {
    case kStart:
      Hold({P::kPhase});
      mValue = PlaceOf(Marks::kBegin);
      return;
    case kRandom:
      Hold({P::kSampleStartRandom});
      mValue = mShown.random;
      return;
    case kFadeIn:
      Hold({P::kSampleFadeIn});
      mValue = mShown.fadeIn;
      return;
    case kFadeOut:
      Hold({P::kSampleFadeOut});
      mValue = mShown.fadeOut;
      return;
    default:
      break;
  }
  // The shift goes into the loop's ends before these are moved.
  Hold({P::kSampleLoopStart, P::kSampleLoopEnd, P::kSampleLoopShift});
  // Worked out while the shift is still in the marks. Once the shift is sent as 0, these ends
  // alone say where the loop lies.
  const Marks settled = mShown.marks.Settled();
  if (mShown.marks.shift != 0) {
    Send(P::kSampleLoopStart, settled.loopStart);
    Send(P::kSampleLoopEnd, settled.loopEnd);
    Send(P::kSampleLoopShift, 0);
    Watch();
  }
  // A shift is sent as it is, without snapping. With zero snap on, the loop is moved as a region
  // instead, by way of MoveLoop, which snaps its ends.
  if (mark == kLoopShift && mShown.zeroSnap) mHeld = kRegion;
  // Negative when the end lies before the start; MoveLoop keeps that direction.
  mLength = settled.loopEnd - settled.loopStart;
  // The shift starts from 0, since the old one has just gone into the ends. A region is led by its
  // start.
  mValue = mHeld == kLoopShift ? 0 : mark == kLoopEnd ? settled.loopEnd : settled.loopStart;
}

// Limits first, then looks for the zero crossing, so the search begins at a place within the
// sample.
double SampleEditorOverlay::Snapped(double place) const {
  place = std::clamp(place, 0.0, 1.0);
  if (!mShown.zeroSnap || !mShown.sample) return place;
  return GetNearestZeroCrossing(*mShown.sample, place, mShown.pulseWidth);
}

void SampleEditorOverlay::MoveLoop(double start) {
  // Keeps both ends within 0 and 1. With a length of 0.3 the start may go from 0 to 0.7; with -0.3
  // from 0.3 to 1, as the end lies 0.3 before it.
  start = std::clamp(start, std::max(-mLength, 0.0), std::min(1 - mLength, 1.0));
  SampleLoop loop{start, start + mLength};
  if (mShown.zeroSnap && mShown.sample) {
    // The floor of 10 bounds the quotient below and rules out a division by zero: at a sample rate
    // of 48000 it is at most 4800.
    const double pitch = std::max(PitchOfSample(Value(P::kSampleBaseNote)), 10.0);
    loop = SnapLoopToZero(*mShown.sample, loop, mShown.pulseWidth, mShown.sample->sampleRate / pitch);
    if (mLength < 0) std::swap(loop.start, loop.end);
  }
  Send(P::kSampleLoopStart, loop.start);
  Send(P::kSampleLoopEnd, loop.end);
}

void SampleEditorOverlay::Pull(float x, float dX, float dY, const IMouseMod& mod) {
  // A press that hit nothing is still followed by drags.
  if (mHeld == kNothing) return;
  const double fine = mod.S || mod.C ? kFine : 1;
  // Measured as the difference of two places in the view, so the mark keeps to the hand at
  // whatever zoom. Shift or Control makes it a tenth.
  const double across = (mView.PlaceAt(x) - mView.PlaceAt(x - dX)) * fine;
  const double up = -static_cast<double>(dY) * fine;
  switch (mHeld) {
    case kStart: {
      // The sum stays unsnapped and unlimited, only what is sent is not. Otherwise small steps
      // would fall back to the same zero crossing again and again. A hand that has gone 0.1 past
      // the end has to come back by as much before the mark moves.
      mValue += across;
      const double place = Snapped(mValue);
      // The phase counts in degrees: 0.25 is sent as 90.
      Send(P::kPhase, 360 * mShown.marks.Shown(place));
      break;
    }
    case kLoopStart:
    case kLoopEnd:
      mValue += across;
      Send(mHeld == kLoopStart ? P::kSampleLoopStart : P::kSampleLoopEnd, Snapped(mValue));
      break;
    case kLoopShift:
      mValue += across;
      Send(P::kSampleLoopShift, mShown.marks.LimitedShift(mValue));
      break;
    case kRegion:
      mValue += across;
      MoveLoop(mValue);
      break;
    case kRandom:
      // Here the sum itself is limited, so the fader answers at once when the hand turns back. 40
      // units up add 0.2, which lifts the handle by 16.
      mValue = std::clamp(mValue + up / kRandomWay, 0.0, 1.0);
      Send(P::kSampleStartRandom, mValue);
      break;
    default:
      // The two fades. 40 units up add 0.1, which is doubled for the handle and lifts it by the
      // same 16.
      mValue = std::clamp(mValue + up / kFadeWay, 0.0, 0.5);
      Send(mHeld == kFadeIn ? P::kSampleFadeIn : P::kSampleFadeOut, mValue);
  }
  // Without this the next pull would reckon with the marks from before this one until a frame
  // came.
  Watch();
}

void SampleEditorOverlay::OnMouseOver(float x, float y, const IMouseMod& mod) {
  SampleCard::OnMouseOver(x, y, mod);
  Update(mHovered, SpotAt(x, y));
}

void SampleEditorOverlay::OnMouseOut() {
  Update(mHovered, kNothing);
  SampleCard::OnMouseOut();
}

std::string SampleEditorOverlay::HintAt(float x, float y) const {
  if (const std::string_view hint = mButtons.HintAt(x, y); !hint.empty()) return std::string(hint);
  const Spot spot = SpotAt(x, y);
  // The table has no entry for kNothing, so that is sorted out first.
  return spot == kNothing ? "" : kHints[spot];
}

int SampleEditorOverlay::TakesLink(float x, float y) const {
  // In the order of Spot, like the hints. The loop's square and its area both stand for the shift.
  constexpr int kParams[] = {P::kPhase,           P::kSampleLoopStart,   P::kSampleLoopEnd,
                             P::kSampleLoopShift, P::kSampleStartRandom, P::kSampleFadeIn,
                             P::kSampleFadeOut,   P::kSampleLoopShift};
  const Spot spot = SpotAt(x, y);
  return spot < kNothing ? mHost.NumberOf(mBlock, kParams[spot]) : -1;
}

// --- Picture

void SampleEditorOverlay::PaintPage(IGraphics& g) {
  g.DrawText({16, look::kText, kBoldFont, EAlign::Near},
             "OSC " + std::to_string(mBlock + 1) + " — Sample Editor", mPlaces.title);
  mView.DrawGround(g);
  if (mShown.sample) {
    PaintSample(g);
  } else {
    mView.DrawMessage(g, "No sample loaded");
  }
  mButtons.Paint(g);
}

// From back to front. What belongs to the sound is clipped to the plot; marks and handles come
// after the clip is lifted, because they reach below it.
void SampleEditorOverlay::PaintSample(IGraphics& g) {
  g.PathClipRegion(mPlaces.plot);
  PaintRanges(g);
  mView.DrawWave(g, mShown.sample, mShown.pulseWidth);
  // Set once more, so that the fades and play lines stay in the plot whatever DrawWave has done to
  // the clip.
  g.PathClipRegion(mPlaces.plot);
  if (mShown.marks.loops) {
    PaintFade(g, false);
    PaintFade(g, true);
  }
  DrawPlayLines(g);
  g.PathClipRegion();
  mView.DrawBar(g);
  // The later ones lie on top, and SpotAt asks in the opposite order: where marks overlap, the
  // hand gets the one it sees.
  for (const Marks::Mark mark : {Marks::kLoopEnd, Marks::kLoopStart, Marks::kBegin}) PaintMark(g, mark);
  PaintFader(g, kRandom);
  if (!mShown.marks.loops) return;
  PaintFader(g, kFadeIn);
  PaintFader(g, kFadeOut);
  PaintLoopHandle(g);
  PaintCurvePanel(g);
}

// The loop that is heard, and where notes may begin.
void SampleEditorOverlay::PaintRanges(IGraphics& g) const {
  const auto range = [&](double from, double to, IColor fill, IColor line) {
    // Sorted, because the ends may come in either order, then cut to the plot. A range that lies
    // wholly outside is left empty and isn't drawn.
    const auto [first, last] = std::minmax({mView.XOf(from), mView.XOf(to)});
    const IRECT box{std::max(first, mPlaces.plot.L), mPlaces.plot.T, std::min(last, mPlaces.plot.R),
                    mPlaces.plot.B};
    if (box.Empty()) return;
    g.FillRect(fill, box);
    if (line.A > 0) g.DrawRect(line, box);
  };
  const SampleLoop& loop = mShown.loop;
  const bool lit = IsLit(kRegion) || IsLit(kLoopShift);
  if (mShown.marks.loops)
    range(loop.start, loop.end, kLoopColor.WithAlpha(lit ? 60 : 40), kLoopColor.WithAlpha(100));
  if (mShown.random <= 0) return;
  if (mShown.loopMode == 2) {
    // Notes begin within the loop here. For a loop from 0.2 to 0.6 and a random of 0.5 the way is
    // 0.2: the range is 0.2 to 0.4, or 0.4 to 0.6 when reversed.
    const double way = (loop.end - loop.start) * mShown.random;
    if (mShown.marks.reversed) {
      range(loop.end - way, loop.end, {50, 0, 150, 255}, {});
    } else {
      range(loop.start, loop.start + way, {50, 0, 150, 255}, {});
    }
  } else {
    // Otherwise the range lies evenly about the start: at 0.3 with a random of 0.2 it goes from
    // 0.2 to 0.4.
    const double start = PlaceOf(Marks::kBegin), way = mShown.random / 2;
    range(start - way, start + way, {30, 0, 200, 255}, {});
  }
}

void SampleEditorOverlay::PaintFade(IGraphics& g, bool fadesOut) const {
  const auto [first, last] = std::minmax({PlaceOf(Marks::kLoopStart), PlaceOf(Marks::kLoopEnd)});
  // A fade is a part of the loop's length: 0.25 of a loop from 0.2 to 0.6 is 0.1.
  const double length = (last - first) * (fadesOut ? mShown.fadeOut : mShown.fadeIn);
  if (length <= 0) return;
  constexpr int kSteps = 60;
  const int shape = fadesOut ? mShown.fadeOutCurve : mShown.fadeInCurve;
  g.PathClear();
  for (int i = 0; i <= kSteps; ++i) {
    const float t = static_cast<float>(i) / kSteps;
    const double way = length * static_cast<double>(t);
    const float height = 0.9f * mPlaces.plot.H() * FadeCurve(t, shape);
    // Both curves are drawn from the loop's outer edge inwards, so the same t gives a mirrored
    // picture for the fade out.
    g.PathLineTo(mView.XOf(fadesOut ? last - way : first + way), mPlaces.plot.B - height);
  }
  g.PathStroke(fadesOut ? IColor{200, 50, 150, 255} : IColor{200, 255, 150, 50}, 2, EJoin::Round);
}

void SampleEditorOverlay::PaintMark(IGraphics& g, Marks::Mark mark) const {
  const IRECT box = MarkBox(mark);
  const float x = box.MidX();
  // The clip is off by now, so a mark outside the plot has to be left out here.
  if (!mShown.marks.Shows(mark) || !mView.IsInPlot(x)) return;
  const bool lit = IsLit(static_cast<Spot>(mark));
  const IColor color = lit ? COLOR_WHITE : kMarkColors[mark];
  g.DrawLine(color, x, mPlaces.plot.T, x, box.T, 1.5f);
  g.FillTriangle(color, box.L, box.B, box.R, box.B, x, box.T);
  if (lit) g.DrawCircle({76, 255, 255, 255}, x, box.MidY(), 0.8f * kHandle, 2);
  // The label drops as far as its mark, which keeps the names of close marks apart too. It keeps
  // its own colour when the mark turns white.
  const float top = mPlaces.plot.T + 2 + DropOf(mark);
  const IRECT label{x - 12, top, x + 12, top + 14};
  g.FillRoundRect(look::kWindow, label, 3);
  g.DrawText({11, kMarkColors[mark], kBoldFont}, kMarkNames[mark], label);
}

void SampleEditorOverlay::PaintFader(IGraphics& g, Spot fader) const {
  const IRECT handle = Handle(fader);
  if (!mView.IsInPlot(handle.MidX())) return;
  const IColor color = fader == kRandom ? kStartColor : fader == kFadeIn ? kLoopStartColor : kLoopEndColor;
  // The stem starts where the handle stands at zero, so its length shows the value.
  g.DrawLine(color.WithAlpha(80), handle.MidX(), mPlaces.plot.B - kFaderGround, handle.MidX(), handle.MidY(),
             1.5f);
  g.FillRoundRect(IsLit(fader) ? COLOR_WHITE : color, handle, 1.5f);
  g.DrawRoundRect(COLOR_BLACK, handle, 1.5f, 0.8f);
}

void SampleEditorOverlay::PaintLoopHandle(IGraphics& g) const {
  const IRECT handle = MarkBox(Marks::kLoop);
  if (!mView.IsInPlot(handle.MidX())) return;
  // The loop's ends may be far out of sight while its square is not, so the line is cut to the
  // plot by hand.
  const auto inPlot = [&](float x) { return std::clamp(x, mPlaces.plot.L, mPlaces.plot.R); };
  const float y = handle.MidY();
  g.DrawLine(kLoopColor, inPlot(XOf(Marks::kLoopStart)), y, inPlot(XOf(Marks::kLoopEnd)), y, 1.5f);
  g.FillRoundRect(IsLit(kLoopShift) ? COLOR_WHITE : kLoopColor.WithAlpha(255), handle, 2);
  g.DrawRoundRect(COLOR_BLACK, handle, 2);
}

void SampleEditorOverlay::PaintCurvePanel(IGraphics& g) const {
  const IRECT& panel = mPlaces.panel;
  g.FillRoundRect(look::kWindow, panel);
  g.DrawRoundRect(look::kFrame, panel);
  g.DrawLine(look::kFrame, panel.MidX(), panel.T + 3, panel.MidX(), panel.B - 3);
  // Each title takes one half of the panel, 8 in from either side.
  for (const bool out : {false, true}) {
    const float left = out ? panel.MidX() : panel.L;
    g.DrawText({11, look::kTextQuiet, kMediumFont, EAlign::Near}, out ? "Fade Out Curve" : "Fade In Curve",
               {left + 8, panel.T + 2, left + panel.W() / 2 - 8, panel.T + 15});
  }
}

}  // namespace editor
