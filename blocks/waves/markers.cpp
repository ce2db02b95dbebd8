/*
 * Draws and moves the handles in a wave's display: the start of a wave or LFO, the ends of a
 * sample's loop, the loop as a whole, and small faders for the fades and the random start. Both
 * kinds of control keep a SampleMarks snapshot, renewed in IsDirty, and paint and hit-test from
 * it. Pulling goes the other way: a press stores the value it began from, drags change the
 * parameters, and the next check brings them back into the snapshot. Links add bars to a mark, and
 * the loop's band follows their live values.
 */
#include "blocks/waves/markers.h"

#include <cmath>

#include "blocks/layout/colors.h"
#include "instrument/numbers/block_params.h"
#include "instrument/synth/waves/wave_generator.h"

namespace blocks {
namespace {

using P = BlockParam;

constexpr float kHandle = SampleMarks::kHandle, kLine = 2;
constexpr float kFlags = 40, kFlagGap = 0.5f;  // the height of all bars, and of a mark's gap in bars
constexpr double kSlow = 0.4, kFine = 0.2;     // of the hand's way; with Shift of that
constexpr double kFaderSlow = 4.5;             // times its own length
constexpr IColor kBegin{255, 0, 220, 255}, kStart{255, 90, 230, 110}, kEnd{255, 230, 90, 90},
    kLoop{150, 255, 180, 50}, kLfo{255, 220, 180, 60}, kBehindBars{170, 10, 10, 16};

// Indexed by SampleMarks::Mark, so the order must follow that enum; entries 1 to 3 also serve as
// the extra values of the loop's marks. The two tables below are indexed by LoopFadeFader::Kind in
// the same way.
constexpr int kMarkParams[] = {P::kPhase, P::kSampleLoopStart, P::kSampleLoopEnd, P::kSampleLoopShift};
constexpr int kFadeParams[] = {P::kSampleFadeIn, P::kSampleFadeOut, P::kSampleStartRandom};
constexpr SampleMarks::Mark kAnchors[] = {SampleMarks::kLoopStart, SampleMarks::kLoopEnd,
                                          SampleMarks::kBegin};

IColor ColorOf(SampleMarks::Mark mark) {
  constexpr IColor kColors[] = {kBegin, kStart, kEnd, kLoop};
  return kColors[mark];
}
// The display in a control that reaches further down.
IRECT Display(const IRECT& box) {
  return {box.L, box.T, box.R, box.B - kBelowDisplay};
}

}  // namespace

SampleMarks MarksOf(const Host& host, const iplug::Plugin& plugin, int block) {
  const auto value = [&](int param) {
    const int number = host.NumberOf(block, param);
    // A negative number is no index for GetParam, so a parameter that the block lacks reads as 0.
    return number < 0 ? 0 : plugin.GetParam(number)->Value();
  };
  // The phase is in degrees and becomes a share of the wave: 90 gives 0.25. The loop switch counts
  // as on from 0.5, so its states 1 and 2 both loop.
  return {.begin = value(P::kPhase) / 360,
          .loopStart = value(P::kSampleLoopStart),
          .loopEnd = value(P::kSampleLoopEnd),
          .shift = value(P::kSampleLoopShift),
          .isSample = static_cast<Wave>(static_cast<int>(value(P::kWaveform))) == Wave::kSample,
          .loops = value(P::kSampleLoop) >= 0.5,
          .reversed = value(P::kSampleReverse) >= 0.5};
}

// --- Marks

WaveformMarkerControl::WaveformMarkerControl(const Services& services, const IRECT& box, int block, Mark mark,
                                             int lfo)
    : BlockControl(services.host, box, block), mMark(mark), mLfo(lfo) {
  SetParamIdx(services.host.NumberOf(block, lfo < 0 ? kMarkParams[mark] : P::kLfoStartPhase + lfo));
  if (mark == SampleMarks::kBegin) return;
  // Whatever of the loop is pulled, all of it may change, as one step.
  SetNVals(4);
  // Value 0 stays the mark's own parameter, which is then held a second time at one of the places
  // 1 to 3. Send relies on all three being here.
  for (int i = 1; i < 4; ++i) SetParamIdx(services.host.NumberOf(block, kMarkParams[i]), i);
}

SampleMarks WaveformMarkerControl::Now() const {
  // An LFO has just a start. The other fields keep their defaults, and since isSample is false,
  // Shows leaves out every loop mark.
  if (mLfo >= 0) return {.begin = GetValue()};
  return MarksOf(mHost, *Delegate(), mBlock);
}

bool WaveformMarkerControl::IsDirty() {
  // The snapshot comes first, because FollowLinks works out bars and edges from mShown.
  Update(mShown, Now());
  FollowLinks();
  return BlockControl::IsDirty();
}

// While links move, only the bars are drawn anew, and the edges of the loop.
void WaveformMarkerControl::FollowLinks() {
  if (!mShown.Shows(mMark)) return;
  std::vector<controls::Ring> rings = RingsOf(mHost, GetParamIdx());
  // Compared with the rings as last drawn, not as last seen: mRings is replaced only when the look
  // differs, so a slow drift still adds up to a redraw.
  const bool same =
      std::equal(rings.begin(), rings.end(), mRings.begin(), mRings.end(),
                 [](const controls::Ring& a, const controls::Ring& b) { return a.LooksLike(b); });
  // Has to precede Bars below, which takes its top and height from mFlag.
  Update(mFlag, FlagNow());
  if (!same) {
    if (rings.size() == mRings.size()) {
      // With as many links as before, the bars keep their number and redrawing their strip is
      // enough. A link added or removed also changes the dot on the handle, so then the whole
      // control is drawn.
      SetPartDirty(OnScreen(Bars(Box()).Grown(1)));
    } else {
      SetDirty(false);
    }
    mRings = std::move(rings);
  }
  if (mMark != SampleMarks::kLoop) return;
  const auto moved = [this](int param) {
    double sum = 0;
    for (const controls::Ring& ring : RingsOf(mHost, mHost.NumberOf(mBlock, param)))
      sum += static_cast<double>(ring.live);
    return sum;
  };
  // A copy of the set values plus the live offsets of all links: a start of 0.2 with links at 0.05
  // and -0.02 is heard at 0.23. PlaceOf then adds the shift, clamps and mirrors.
  SampleMarks heard = mShown;
  heard.loopStart += moved(P::kSampleLoopStart);
  heard.loopEnd += moved(P::kSampleLoopEnd);
  heard.shift += moved(P::kSampleLoopShift);
  const IRECT display = Display(Box()), room = WaveRoom(display);
  const auto follow = [&](float& shown, double place) {
    const float x = room.L + room.W() * static_cast<float>(place), old = shown;
    // Moves below a quarter unit are skipped without touching the kept place, so they add up until
    // they are worth drawing. The strip drawn anew spans old and new place, or the old edge would
    // stay behind.
    if (std::fabs(x - shown) < 0.25f) return;
    shown = x;
    SetPartDirty(OnScreen({std::min(x, old) - 2, room.T - 2, std::max(x, old) + 2, display.B + 2}));
  };
  follow(mHeardStart, heard.PlaceOf(SampleMarks::kLoopStart));
  follow(mHeardEnd, heard.PlaceOf(SampleMarks::kLoopEnd));
}

// Stacks the flags of all visible marks in the order of the enum. If the beginning has 2 links and
// the loop's start 1, they need 2.5 + 1.5 = 4 bars; a bar is then at most 40 / 4 = 10 high, and
// the flag of the loop's start begins 2.5 bars down. Marks without links take no room, and the
// lower limit of 1 avoids dividing by zero.
WaveformMarkerControl::Flag WaveformMarkerControl::FlagNow() const {
  float above = 0, all = 0;  // bars, and the gaps below them
  for (int mark = 0; mark < SampleMarks::kMarks; ++mark) {
    if (!mShown.Shows(static_cast<Mark>(mark))) continue;
    const int param = mLfo >= 0 ? GetParamIdx() : mHost.NumberOf(mBlock, kMarkParams[mark]);
    const size_t bars = mHost.LinksTo(param).size();
    const float its = bars > 0 ? static_cast<float>(bars) + kFlagGap : 0;
    if (mark < mMark) above += its;
    all += its;
  }
  const float bar = std::min(controls::kBarPitch, kFlags / std::max(all, 1.f));
  return {bar * above, bar * static_cast<float>(mHost.LinksTo(GetParamIdx()).size())};
}

IRECT WaveformMarkerControl::Bars(const IRECT& box) const {
  const IRECT room = WaveRoom(Display(box));
  return IRECT::Sized(room.L, room.T + mFlag.top, room.W(), mFlag.height);
}

void WaveformMarkerControl::PaintBars(IGraphics& g, const IRECT& box, float x) const {
  if (mRings.empty()) return;
  const IRECT bars = Bars(box);
  // The dark ground reaches equally far to both sides, by the widest swing: low -0.1 and high 0.3
  // in a room 200 wide give 60 each way, cut off at the strip's edges.
  float reach = 0;
  for (const controls::Ring& ring : mRings)
    reach = std::max({reach, -ring.low * bars.W(), ring.high * bars.W()});
  g.FillRect(kBehindBars,
             IRECT{x - reach - 1, bars.T - 1, x + reach + 1, bars.B}.Intersection(bars.Grown(1)));
  const bool forwards = !mShown.isSample || !mShown.reversed;
  DrawBars(g, bars, mRings, (x - bars.L) / bars.W(), forwards);
  // Drawn last, so that the mark's place stays visible over its bars. Full alpha matters for the
  // loop, whose colour is translucent.
  g.FillRect(mLfo >= 0 ? kLfo : ColorOf(mMark).WithAlpha(255), {x - 1.5f, bars.T - 1, x + 1.5f, bars.B});
}

IRECT WaveformMarkerControl::Handle(const IRECT& box) const {
  const IRECT display = Display(box), room = WaveRoom(display);
  const float x = room.L + room.W() * static_cast<float>(mShown.PlaceOf(mMark));
  // DropOf counts in heights of a handle, so the width goes in divided by kHandle and the result
  // comes out multiplied by it. The largest drop, 2.2 heights, is 35.2 units; with the 10 of the
  // loop's square that makes 45.2, within kBelowDisplay.
  const float drop = kHandle * mShown.DropOf(mMark, room.W() / kHandle);
  if (mMark == SampleMarks::kLoop) return IRECT::Around(x, display.B + 10 + drop, 18, 18);
  return {x - 0.625f * kHandle, display.B + drop - kHandle, x + 0.625f * kHandle, display.B + drop};
}

bool WaveformMarkerControl::Hits(const IRECT& box, float x, float y) const {
  if (!mShown.Shows(mMark)) return false;
  const IRECT handle = Handle(box);
  if (handle.Grown(mMark == SampleMarks::kLoop ? 2 : 4).Contains(x, y)) return true;
  // The line itself can be gripped too, less than 2 units to either side. The loop as a whole has
  // no line, only its square.
  return mMark != SampleMarks::kLoop && std::fabs(x - handle.MidX()) < kLine &&
         y >= WaveRoom(Display(box)).T && y < handle.B;
}

void WaveformMarkerControl::Send(int param, double value) {
  // Finds which of the control's values stands for the parameter and sends it through that one;
  // the first match wins, so a mark's own parameter goes out as value 0. A parameter that isn't
  // held is ignored.
  for (int i = 0; i < NVals(); ++i) {
    if (GetParamIdx(i) == mHost.NumberOf(mBlock, param))
      return SetValueFromUserInput(GetParam(i)->ToNormalized(value), i);
  }
}

void WaveformMarkerControl::Settle() {
  // Both results are worked out before anything is sent, as each Send changes what Now reads. A
  // loop from 0.2 to 0.6 shifted by 0.1 becomes 0.3 to 0.7 with shift 0; were the shift left, it
  // would count twice.
  const SampleMarks now = Now(), settled = now.Settled();
  if (now.shift == 0) return;
  Send(P::kSampleLoopStart, settled.loopStart);
  Send(P::kSampleLoopEnd, settled.loopEnd);
  Send(P::kSampleLoopShift, 0);
}

void WaveformMarkerControl::OnMouseDown(float, float, const IMouseMod&) {
  mHeld = true;
  mWay = 0;
  // Settling comes before mFrom is read, so that the pull starts at the end's place with the shift
  // already in it. The loop takes its shift from Now because that is a plain value, not a
  // normalized one.
  if (mMark == SampleMarks::kLoopStart || mMark == SampleMarks::kLoopEnd) Settle();
  mFrom = mMark == SampleMarks::kLoop ? Now().shift : GetValue();
  SetDirty(false);
}

// A double click on the knob of the same parameter does something else.
std::string WaveformMarkerControl::HintAt(float, float) const {
  if (mMark != SampleMarks::kBegin || mLfo >= 0) return {};
  return "Phase / Sample Start: Drag to set the starting position. "
         "Double-click to show/hide modulation depth knobs.";
}

void WaveformMarkerControl::OnMouseDblClick(float x, float y, const IMouseMod& mod) {
  const bool isOpen = mHost.link.openDepths == this;
  mHost.link.hideDepths = isOpen;
  if (!isOpen) mHost.link.showDepthOf = this;
  // The second press counts as a press as well. Without it mHeld would be false and a pull that
  // follows the double click would do nothing.
  OnMouseDown(x, y, mod);
}

void WaveformMarkerControl::OnMouseDrag(float, float, float dX, float, const IMouseMod& mod) {
  if (!mHeld) return;
  // Screen distance as a share of the wave's width, slowed down: 50 units in a room 200 wide move
  // the mark by 0.25 * 0.4 = 0.1, or by 0.02 with Shift.
  const double way = static_cast<double>(dX / Zoom() / WaveRoom(Display(Box())).W()) * kSlow;
  // Loop marks of a reversed sample are drawn mirrored, so a hand going right must lower their
  // value. The beginning is not mirrored and keeps its direction.
  const bool runsBack = mMark != SampleMarks::kBegin && mShown.isSample && mShown.reversed;
  mWay += way * (mod.S ? kFine : 1) * (runsBack ? -1 : 1);
  if (mMark == SampleMarks::kLoop) return Send(P::kSampleLoopShift, Now().LimitedShift(mFrom + mWay));
  // Only the result is clamped, not mWay: a hand that went past the edge has to come back as far
  // before the mark moves again.
  SetValueFromUserInput(std::clamp(mFrom + mWay, 0.0, 1.0));
}

void WaveformMarkerControl::OnMouseUp(float, float, const IMouseMod&) {
  mHeld = false;
  SetDirty(false);
}

void WaveformMarkerControl::Paint(IGraphics& g, const IRECT& box) {
  if (!mShown.Shows(mMark)) return;
  const IRECT display = Display(box), room = WaveRoom(display), handle = Handle(box);
  const bool lit = mHeld || GetMouseIsOver();
  const IColor own = mLfo >= 0 ? kLfo : ColorOf(mMark), color = lit ? COLOR_WHITE : own;
  const float x = handle.MidX();
  const auto dot = [&] {
    if (mRings.empty()) return;
    g.FillCircle(mRings.front().color, x, handle.MidY() + 1, 3.5f);
    g.DrawCircle(COLOR_WHITE, x, handle.MidY() + 1, 4, 1.2f);
  };
  if (mMark == SampleMarks::kLoop) {
    // Reversing swaps the edges on screen, hence the min and max. The band shows the loop as links
    // have moved it, while the line further down joins the ends as they are set.
    const IRECT loop{std::min(mHeardStart, mHeardEnd), room.T, std::max(mHeardStart, mHeardEnd), display.B};
    g.FillRect(kLoop.WithAlpha(40), loop);
    g.DrawRect(kLoop.WithAlpha(100), loop);
    PaintBars(g, box, x);
    const auto at = [&](Mark mark) { return room.L + room.W() * static_cast<float>(mShown.PlaceOf(mark)); };
    g.DrawLine(kLoop, at(SampleMarks::kLoopStart), handle.MidY(), at(SampleMarks::kLoopEnd), handle.MidY(),
               1.5f);
    g.FillRoundRect(color, handle.Inset(2), 2);
    g.DrawRoundRect(COLOR_BLACK, handle.Inset(2), 2);
    return dot();
  }
  g.DrawLine(color.WithAlpha(127), x, room.T, x, handle.T, 1.5f);
  PaintBars(g, box, x);
  g.FillTriangle(color, handle.L, handle.B, handle.R, handle.B, x, handle.T);
  dot();
  if (lit) g.DrawCircle(COLOR_WHITE.WithAlpha(76), x, handle.MidY(), 0.8f * kHandle, 2);
}

// --- Fades

LoopFadeFader::LoopFadeFader(const Services& services, const IRECT& box, int block, Kind kind)
    : BlockControl(services.host, box, block), mKind(kind) {
  SetParamIdx(services.host.NumberOf(block, kFadeParams[kind]));
}

bool LoopFadeFader::IsDirty() {
  Update(mShown, MarksOf(mHost, *Delegate(), mBlock));
  return BlockControl::IsDirty();
}

IRECT LoopFadeFader::Thumb(const IRECT& box) const {
  const IRECT room = WaveRoom(box);
  const float x = room.L + room.W() * static_cast<float>(mShown.PlaceOf(kAnchors[mKind]));
  // Value 0 lies at the bottom of the wave, 1 at its top. The fader's box is the display itself,
  // so it needs no Display around it.
  return IRECT::Around(x, room.B - room.H() * static_cast<float>(GetValue()), 12, 5);
}

bool LoopFadeFader::Hits(const IRECT& box, float x, float y) const {
  // isSample is asked separately because the random start hangs on kBegin, which Shows reports for
  // every wave.
  return mShown.isSample && mShown.Shows(kAnchors[mKind]) && Thumb(box).Grown(4).Contains(x, y);
}

void LoopFadeFader::OnMouseDown(float, float, const IMouseMod&) {
  mHeld = true;
  mValue = GetValue();
  SetDirty(false);
}

void LoopFadeFader::OnMouseDrag(float, float, float, float dY, const IMouseMod& mod) {
  if (!mHeld) return;
  // The way for the full range: a wave 100 high at zoom 1 takes 450 units, and 2250 with Shift.
  const double length = static_cast<double>(WaveRoom(Box()).H() * Zoom()) * kFaderSlow / (mod.S ? kFine : 1);
  // Kept apart from the parameter, which may round to steps and would swallow small moves. Clamped
  // here, so the fader turns back at once when the hand does. Down is positive, hence the minus.
  mValue = std::clamp(mValue - static_cast<double>(dY) / length, 0.0, 1.0);
  SetValueFromUserInput(mValue);
}

void LoopFadeFader::OnMouseUp(float, float, const IMouseMod&) {
  mHeld = false;
  SetDirty(false);
}

void LoopFadeFader::OnMouseDblClick(float, float, const IMouseMod&) {
  // The random start has no curve to choose.
  if (mKind == kRandomStart) return;
  const int number =
      mHost.NumberOf(mBlock, mKind == kFadeIn ? int{P::kSampleFadeInCurve} : int{P::kSampleFadeOutCurve});
  const IParam& curve = *Delegate()->GetParam(number);
  // The curve is not one of this control's values, so it goes through the delegate. The four
  // shapes go round: 2 becomes 3, 3 becomes 0.
  Delegate()->SendParameterValueFromUI(number, curve.ToNormalized((curve.Int() + 1) % 4));
}

void LoopFadeFader::Paint(IGraphics& g, const IRECT& box) {
  if (!mShown.isSample || !mShown.Shows(kAnchors[mKind])) return;
  const IRECT thumb = Thumb(box), room = WaveRoom(box);
  const IColor color = ColorOf(kAnchors[mKind]);
  g.DrawLine(color.WithAlpha(89), thumb.MidX(), thumb.MidY(), thumb.MidX(), room.B, 1.5f);
  g.FillRoundRect({120, 0, 0, 0}, thumb.Moved(1, 1), 1.5f);
  g.FillRoundRect(mHeld || GetMouseIsOver() ? COLOR_WHITE : color, thumb, 1.5f);
  g.DrawRoundRect(COLOR_BLACK, thumb, 1.5f, 0.8f);
}

}  // namespace blocks
