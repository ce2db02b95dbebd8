/*
 * Keeps one delay line for each side and feeds its echoes back into the lines. Retime turns times,
 * sync, tempo, swing and type into target lengths, and has to run after a change to any of them.
 * Render cuts the block into slices no longer than the shortest delay; for each, Read fetches the
 * echoes, Feed writes input and feedback and advances the lines, and the mix comes last. When the
 * mix is closed and the echoes have died, the lines rest until it opens again.
 */
#include "instrument/effects/units/delay.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "instrument/effects/delay_time.h"
#include "instrument/effects/fx_room.h"

namespace {

using Row = FXParamRow;
enum Param { kTime1, kTime2, kFeedback, kMix, kSync, kType };
constexpr const char* kOffOn[] = {"off", "on"};
constexpr const char* kTypes[] = {"Mono", "Stereo", "Tape", "P-Pong", "Multi"};
constexpr Row kRows[] = {
    Row::Number("Delay Time 1", 500, 1, 2000, 1).SyncedBy(kSync),
    Row::Number("Delay Time 2", 500, 1, 2000, 1).SyncedBy(kSync),
    Row::Percent("Delay Feedback", 50),
    Row::Percent("Delay Mix", 0),
    Row::Switch("Delay Sync", kOffOn),
    Row::Choice("Delay Type", kTypes).In("Delay"),
};

constexpr double kLongestSeconds = 2.75;  // without more room
constexpr double kLoudest = 64;           // at full feedback echoes may go on for ever, but not grow for ever
constexpr int kSlice = DelayLine::kRun;

}  // namespace

const std::span<const FXParamRow> FXDelay::kParams = kRows;

// Until the repeats have fallen by 80 dB.
FXTail FXDelay::Tail(const double* values, double tempo) {
  const bool sync = values[kSync] > 0.5;
  const double time =
      std::max(DelaySeconds(values[kTime1], sync, tempo), DelaySeconds(values[kTime2], sync, tempo));
  // The limits keep the logarithm away from 0 and the division away from log(1) = 0. At 50 % and
  // 0.5 s the tail is 0.5 * 9.21 / 0.693, about 6.6 s.
  const double feedback = std::clamp(values[kFeedback] / 100, 0.01, 0.95);
  return {.delay = std::clamp(time * std::log(0.0001) / std::log(feedback), 0.25, 30.0),
          .echoSpan = time + 0.1};
}

void FXDelay::Prepare(double sampleRate) {
  mTapeMoves = 1 - Kept(0.7);
  mLeft.moves = mRight.moves = 1 - Kept(0.9995);
  // Never shrinks, so that room taken over earlier still counts.
  mLongest = std::max(mLongest, static_cast<int>(kLongestSeconds * sampleRate));
  mLeft.line.Reserve(mLongest);
  mRight.line.Reserve(mLongest);
}

void FXDelay::TakeRoom(FXRoom& room) {
  if (room.frames <= mLongest) return;
  for (int side = 0; side < 2; ++side) {
    Echo& echo = side ? mRight : mLeft;
    room.lines[side].TakeOver(echo.line, echo.heard);
    // The old line held no more than the old mLongest frames, so anything further back has to
    // count as silence. That is why mLongest grows only after this loop.
    echo.heard = std::min(echo.heard, mLongest);
    std::swap(echo.line, room.lines[side]);
  }
  mLongest = room.frames;
  Retime();
}

void FXDelay::Clear() {
  // Has to come before Arrive, which jumps to the targets set here.
  Retime();
  for (Echo* echo : {&mLeft, &mRight}) {
    // Enough to silence the line: Read gives 0 for all that lies further back than this count,
    // whatever the memory still holds.
    echo->heard = 0;
    echo->tape = 0;
    echo->Arrive();
  }
  mSnap = false;
  mFeedback.Arrive();
  mMix.Arrive();
  mBounce.Arrive();
}

void FXDelay::PrepareForRender() {
  mLeft.line.Touch();
  mRight.line.Touch();
}

void FXDelay::SetTempo(double beatsPerMinute, bool transportRuns) {
  if (beatsPerMinute != mTempo && std::isfinite(beatsPerMinute)) {
    mTempo = beatsPerMinute;
    Retime();
  }
  // Stays set until Render uses it, even if the tempo is set again before that.
  mSnap |= transportRuns && !mTransportRuns;
  mTransportRuns = transportRuns;
}

void FXDelay::SetTransportSwing(double amount) {
  if (amount == mSwing || !std::isfinite(amount)) return;
  mSwing = amount;
  Retime();
}

void FXDelay::Apply(int index, double value) {
  switch (index) {
    case kTime1:
    case kTime2:
      mTimes[index - kTime1] = value;
      break;
    case kFeedback:
      return mFeedback.To(value / 100);
    case kMix:
      return mMix.SetPercent(value);
    case kSync:
      mSync = value > 0.5;
      break;
    case kType:
      mType = static_cast<int>(std::lround(value));
      break;
  }
  Retime();
}

// A delay settles on whole frames: between them each repeat would lose some treble. One that is too long for
// the memory plays half its step meanwhile, or half of that.
void FXDelay::Retime() {
  double frames[2];
  for (int side = 0; side < 2; ++side)
    frames[side] = DelaySeconds(mTimes[side], mSync, mTempo) * SampleRate();
  // Compared before swing pulls the two times apart, so a swung ping-pong with equal times still
  // bounces.
  mBounce.To(mType == kPingPong && frames[0] == frames[1] ? 1 : 0);
  if (mSync && mSwing > 0.001) {
    // Full swing turns 24000 and 24000 frames into 31920 and 16080: the pair still lasts 48000.
    frames[0] *= 1 + 0.33 * mSwing;
    frames[1] *= 1 - 0.33 * mSwing;
  }
  if (mType == kMono) frames[1] = frames[0];
  const double longest = std::ceil(std::max(frames[0], frames[1]));
  // Taken before the halving below, so it asks for the full length.
  mMissing = longest > mLongest ? static_cast<int>(longest) : 0;
  // With 132000 frames of memory a step of 300000 is halved twice, to 75000. The least of 1 also
  // keeps Run above 0; otherwise the loop in Render would never end.
  for (double& each : frames) {
    while (each > mLongest) each /= 2;
    each = std::max(std::round(each), 1.0);
  }
  mLeft.target = frames[0];
  mRight.target = frames[1];
}

// Echoes of the next frames, as many as Run allows.
void FXDelay::Echo::Read(double* echoes, int frames) {
  int i = 0;
  for (; i < frames && Moving(); ++i) {
    delay += moves * (target - delay);
    // The way left shrinks by a fixed part each frame and would hardly ever reach 0. Landing on
    // the target ends Moving, and the plain copy below takes over.
    if (std::abs(target - delay) < 1e-4) delay = target;
    const int whole = static_cast<int>(delay);
    const double* at = line.Back(whole + 1 - i);
    // Reads between two frames: a delay of 100.25 takes 0.75 of the frame 100 back and 0.25 of the
    // one 101 back.
    echoes[i] = whole + 1 - i > heard ? 0 : at[1] + (delay - whole) * (at[0] - at[1]);
  }
  const int whole = static_cast<int>(delay);
  // With 100 frames heard and a delay of 150, the first 50 echoes are silent and copying starts at
  // the 51st.
  for (const int silent = std::min(whole - heard, frames); i < silent; ++i) echoes[i] = 0;
  if (i < frames) std::copy_n(line.Back(whole) + i, frames - i, echoes + i);
}

// What goes back into the lines: the input and its echoes. Those that cross at the same time bounce only if
// the input begins on one side; what lies in the middle is as loud there as on both.
void FXDelay::Feed(const double* left, const double* right, const double* echoLeft, const double* echoRight,
                   int frames) {
  double *toLeft = mLeft.line.Next(), *toRight = mRight.line.Next();
  const auto feed = [&](auto&& add) {
    for (int i = 0; i < frames; ++i) {
      double l = 0, r = 0;
      add(mFeedback.Next(), echoLeft[i], echoRight[i], l, r);
      const double input = mMix.NextInput(), bounce = mBounce.Next();
      double inLeft = left[i], inRight = right[i];
      // At full bounce the right line gets no input and the left one (l + r) / sqrt(2): 0.5 on
      // both sides becomes 0.71 on one, which has the same power.
      if (bounce > 0) {
        inLeft += bounce * ((left[i] + right[i]) / std::numbers::sqrt2 - left[i]);
        inRight -= bounce * right[i];
      }
      toLeft[i] = std::clamp(input * inLeft + l, -kLoudest, kLoudest);
      toRight[i] = std::clamp(input * inRight + r, -kLoudest, kLoudest);
    }
  };
  switch (mType) {
    case kTape:
      feed([&](double feedback, double l, double r, double& addLeft, double& addRight) {
        // The filter and the curve sit inside the loop, so each repeat gets duller, and tanh keeps
        // what is fed back below 0.9.
        mLeft.tape += mTapeMoves * (feedback * l - mLeft.tape);
        mRight.tape += mTapeMoves * (feedback * r - mRight.tape);
        addLeft = 0.9 * std::tanh(1.1 * mLeft.tape);
        addRight = 0.9 * std::tanh(1.1 * mRight.tape);
      });
      break;
    case kPingPong:
      feed([](double feedback, double l, double r, double& addLeft, double& addRight) {
        addLeft = feedback * r;
        addRight = feedback * l;
      });
      break;
    case kMulti:
      feed([](double feedback, double l, double r, double& addLeft, double& addRight) {
        // Half of the sum, so that two equal echoes come back at the feedback's level and not at
        // twice that.
        addLeft = addRight = 0.5 * feedback * (l + r);
      });
      break;
    default:
      feed([](double feedback, double l, double r, double& addLeft, double& addRight) {
        addLeft = feedback * l;
        addRight = feedback * r;
      });
  }
  mLeft.Advance(frames);
  mRight.Advance(frames);
}

void FXDelay::Render(double* left, double* right, int frames) {
  double echoLeft[kSlice], echoRight[kSlice];
  if (mMix.Wakes()) {
    // Clear makes the mix arrive at once. Putting the copy back lets it fade in from where it was.
    const EchoMix mix = mMix;
    Clear();
    mMix = mix;
  }
  const int span = static_cast<int>(std::max(mLeft.target, mRight.target)) + 1;
  while (frames > 0) {
    const int needed = mMix.FramesNeeded(frames, span);
    if (needed == 0) return;
    if (mSnap) {
      mLeft.Arrive();
      mRight.Arrive();
      mSnap = false;
    }
    // No slice is longer than the shorter delay, so Read never needs a frame that Feed has yet to
    // write. A delay of 10 frames gives slices of at most 10.
    const int count = std::min({needed, kSlice, mLeft.Run(), mRight.Run()});
    mLeft.Read(echoLeft, count);
    mRight.Read(echoRight, count);
    Feed(left, right, echoLeft, echoRight, count);
    // Comes after Feed, which still needs the plain input that this overwrites.
    mMix.Apply(left, right, echoLeft, echoRight, count);
    left += count;
    right += count;
    frames -= count;
  }
}
