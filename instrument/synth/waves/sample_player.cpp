#include "instrument/synth/waves/sample_player.h"

#include <algorithm>
#include <cmath>

#include "instrument/synth/waves/fade_curve.h"
#include "support/dsp/eased.h"
#include "support/sample_view.h"

namespace {

constexpr double kLeapSeconds = 0.004, kFollowSeconds = 0.0013, kEndSeconds = 0.001,
                 kLeastFadeSeconds = 0.001;
constexpr float kFaded = 1e-5f;

// Whether the end goes on at this frame with no greater step than those around it.
bool GoesOn(const std::vector<float>& s, int frame) {
  const int last = static_cast<int>(s.size()) - 1;
  float usual = 1e-4f;
  for (int i = 0; i < 8; ++i) {
    if (frame + i < last) usual = std::max(usual, std::fabs(s[frame + i + 1] - s[frame + i]));
    if (last - i > frame) usual = std::max(usual, std::fabs(s[last - i] - s[last - i - 1]));
  }
  return std::fabs(s[last] - s[frame]) <= 1.5f * usual;
}

}  // namespace

// How long a fade lasts that takes this share of the way. In a loop it comes again and again: one that takes
// no time would tick.
double SamplePlayer::Fades::FadeOf(double share, double length) const {
  if (share <= 0) return 0;
  return loops ? std::max(share * length, std::min(least, 0.5 * length)) : share * length;
}

// Towards the ends of the sample, or of the loop where it turns. Without a turn the end is never sudden.
float SamplePlayer::Fades::Volume(const Part& part) const {
  const bool inLoop = loops && part.inLoop;
  const double first = inLoop ? loop.start : 0, end = inLoop ? loop.end : 1, length = end - first;
  const double ahead = part.direction > 0 ? end - part.time : part.time - first, behind = length - ahead;
  float gain = 1;
  if (inLoop || !loops) {
    const double fadeOut = FadeOf(out, length);
    const double fadeIn = inLoop && !part.turned ? 0 : FadeOf(in, length);
    if (fadeOut > 1e-9 && ahead < fadeOut)
      gain = FadeCurve(static_cast<float>(std::max(ahead / fadeOut, 0.0)), outCurve);
    // Whoever is on the way back into a loop that has moved, is heard.
    if (fadeIn > 1e-9 && behind < fadeIn && (behind >= 0 || !inLoop))
      gain = std::min(gain, FadeCurve(static_cast<float>(std::max(behind / fadeIn, 0.0)), inCurve));
  }
  if (!inLoop && ahead < ending) gain *= static_cast<float>(std::max(ahead / ending, 0.0));
  return gain;
}

// The way of one voice's parts through the sample, for the frames at hand.
class SamplePlayer::Pass {
 public:
  Pass(const SampleRequest& request, const std::optional<Fades>& before, float* left, float* right, int n)
      : r(request), mBefore(before), mLeft(left), mRight(right), mFrames(n) {
    mCount = static_cast<int>(r.sample->left.size());
    mLast = mCount - 1;
    mSoft = static_cast<float>(std::exp(-1 / (kFollowSeconds * r.sampleRate)));
    mEven = !r.pulseWidth.row && r.pulseWidth.value == 0.5f;
    mFastest = *std::max_element(r.step, r.step + n);
    mLoop = r.loop;
    if (r.loops && r.loop.end >= 1) {
      // As many frames as the sample has: the last one lasts as long as the others.
      const int first = static_cast<int>(std::lround(r.loop.start * mLast));
      mLoop = {first / mLast, mCount / mLast};
      mEnds = {first, GoesOn(r.sample->left, first)};
    }
    mFades = {r.loops,
              mLoop,
              r.fadeIn,
              r.fadeOut,
              r.fadeInCurve,
              r.fadeOutCurve,
              std::min(kEndSeconds * r.sample->sampleRate / mLast, 0.5),
              kLeastFadeSeconds * r.sample->sampleRate / mLast};
  }

  const Fades& Now() const { return mFades; }

  void Play(Part& part, WavePart& wave) {
    const double perStep = wave.ratio * r.framesPerCycle;  // frames of the sample
    if (mBefore && *mBefore != mFades) {
      const float change = mBefore->Volume(part) - mFades.Volume(part);
      for (float& c : part.change) c += change;
      // Before a loop that has moved: it will enter it like a new note.
      if (part.direction > 0 ? part.time < mLoop.start : part.time >= mLoop.end) part.turned = false;
    }
    Bend(part);
    SampleView view(*r.sample, r.step[mFrames - 1] * perStep);
    for (int i = 0; i < mFrames;) {
      view.ends = mEnds;
      view.ends.comesRound = mEnds.goesRound && (part.turned || part.direction < 0);
      const int plain = PlainFrames(part, view, mFastest * perStep, mFrames - i);
      if (plain > 0) {
        PlayPlain(part, wave, view, perStep, i, plain);
        i += plain;
      } else {
        PlayFrame(part, wave, view, perStep, i++);
      }
    }
  }

 private:
  bool InLoop(const Part& part) const { return r.loops && part.inLoop; }

  // Once a note's time has been bent, its grains lie beside their place: from there it has to lead over.
  void Bend(Part& part) const {
    const bool bends = !r.resamples && (!mEven || part.bends.value_or(false));
    if (part.bends == bends || part.old.left > 0) return;
    if (part.bends) {
      Leap(part, part.time, part.direction, kLeapSeconds * r.sampleRate);
      part.stretch.Reset();
    }
    part.bends = bends;
  }

  // For how many frames nothing happens but that the sample is read.
  int PlainFrames(const Part& part, const SampleView& view, double fastest, int most) const {
    if (!mEven || r.offset || part.old.left > 0 || *part.bends || part.change[0] != 0) return 0;
    double low = view.First() / mLast, high = view.End() / mLast;
    const bool forwards = part.direction > 0;
    const double start = r.loops ? mLoop.start : 0, end = r.loops ? mLoop.end : 1;
    // A loop that has moved away takes the part along.
    if (InLoop(part) && (forwards ? part.time >= end : part.time < start)) return 0;
    const bool fadesIn = !r.loops || part.turned;
    const double out = mFades.FadeOf(r.fadeOut, end - start) + (r.loops ? 0 : mFades.ending);
    const double in = fadesIn ? mFades.FadeOf(r.fadeIn, end - start) : 0;
    // Whoever is beyond a loop that it has never been in, leaves it alone.
    if (forwards && part.time < end) {
      high = std::min(high, end - out);
      if (in > 0) low = std::max(low, start + in);
    } else if (!forwards && part.time >= start) {
      low = std::max(low, start + out);
      if (in > 0) high = std::min(high, end - in);
    }
    if (!(part.time >= low && part.time < high)) return 0;
    const double room = (forwards ? high - part.time : part.time - low) * mLast / std::max(fastest, 1e-9);
    return static_cast<int>(std::min<double>(room, most));
  }

  void PlayPlain(Part& part, WavePart& wave, const SampleView& view, double perStep, int first, int count) {
    double place = part.time * mLast;
    const double way = part.direction * perStep;
    for (int i = first; i < first + count; ++i, wave.MoveGains(1)) {
      float left, right;
      view.Read(place, left, right);
      mLeft[i] += wave.left * left;
      if (mRight) mRight[i] += wave.right * right;
      place += way * r.step[i];
    }
    part.time = place / mLast;
    part.inLoop |= r.loops && part.time >= mLoop.start && part.time < mLoop.end;
  }

  void PlayFrame(Part& part, WavePart& wave, const SampleView& view, double perStep, int i) {
    const double speed = r.step[i] * perStep;
    const double width = r.pulseWidth.At(i), shift = r.offset ? r.offset[i] * r.framesPerCycle : 0;
    // Where a way through the sample reads at this moment, and how loud.
    const auto read = [&](double time, int direction, bool bends, SamplePlaybackStretch& stretch,
                          float gain) {
      if (gain == 0 || (!InLoop(part) && (time < 0 || time > 1))) return;
      float left, right;
      const double place = BendTime(time, width) * mLast;
      if (!bends) {
        view.Read(place + shift, left, right);
      } else {
        const auto at =
            stretch.Advance(place, direction * speed, r.sample->sampleRate,
                            {r.sample->left.data(), view.IsStereo() ? r.sample->right.data() : nullptr,
                             mCount, view.ends, InLoop(part)});
        view.Read(at.posA + shift, left, right);
        if (at.fade > 0) {
          float newLeft, newRight;
          view.Read(at.posB + shift, newLeft, newRight);
          left += static_cast<float>(at.fade) * (newLeft - left);
          right += static_cast<float>(at.fade) * (newRight - right);
        }
      }
      mLeft[i] += gain * wave.left * left;
      if (mRight) mRight[i] += gain * wave.right * right;
    };

    auto& old = part.old;
    const float leaving = Eased(old.left);
    read(part.time, part.direction, *part.bends, part.stretch, (1 - leaving) * Volume(part));
    if (old.left > 0) {
      read(old.time, old.direction, old.bends, old.stretch, leaving * old.volume);
      old.time += old.direction * speed / mLast;
      old.left = std::max(old.left - old.step, 0.f);
    }
    part.time += part.direction * speed / mLast;
    FollowChange(part);
    if (r.loops) Wrap(part, speed / mLast);
    wave.MoveGains(1);
  }

  static double BendTime(double time, double width) {
    if (width == 0.5) return time;
    return time <= 1 ? BendSampleTime(time, width) : 1 + (time - 1) * 0.5 / (1 - width);
  }

  float Volume(const Part& part) const { return std::max(mFades.Volume(part) + part.change[2], 0.f); }

  void FollowChange(Part& part) const {
    auto& [first, second, third] = part.change;
    if (first == 0 && second == 0 && third == 0) return;
    first *= mSoft;
    second = first + mSoft * (second - first);
    third = second + mSoft * (third - second);
    if (std::fabs(first) + std::fabs(second) + std::fabs(third) < kFaded) first = second = third = 0;
  }

  // Keeps the part inside its loop, once it has been there.
  void Wrap(Part& part, double speed) const {
    const auto [start, end] = mLoop;
    const double length = end - start;
    if (part.time >= start && part.time < end) part.inLoop = true;
    if (!part.inLoop) return;
    const bool forwards = part.direction > 0;
    const double beyond = forwards ? part.time - end : start - part.time;
    if (forwards ? beyond < 0 : beyond <= 0) return;
    const double left = std::fmod(beyond, length);
    const double there = forwards != r.pingPong ? start + left : end - left;
    const bool isUnheard =
        mEnds.goesRound && !r.pingPong && beyond <= speed && !*part.bends && r.fadeIn <= 0 && r.fadeOut <= 0;
    if (isUnheard) {
      part.time = there;
    } else if (part.old.left == 0) {      // otherwise it waits
      const bool turns = beyond < speed;  // between two frames; otherwise the loop has moved
      const double most = kLeapSeconds * r.sampleRate;
      Leap(part, there, r.pingPong ? -part.direction : part.direction,
           turns ? std::min(most, 0.5 * length / speed) : most);
      if (turns) part.old.left = 1 - static_cast<float>(beyond / speed) * part.old.step;
    } else {
      return;
    }
    part.turned = true;
  }

  // The old way fades out in so many frames.
  void Leap(Part& part, double to, int direction, double frames) const {
    part.old = {part.time,
                part.direction,
                part.bends.value_or(false),
                part.stretch,
                Volume(part),
                1,
                static_cast<float>(1 / std::max(frames, 1.0))};
    std::fill_n(part.change, 3, 0.f);
    part.stretch.Leap();
    part.time = to;
    part.direction = direction;
  }

  const SampleRequest& r;
  const std::optional<Fades>& mBefore;
  float *const mLeft, *const mRight;
  const int mFrames;
  int mCount;
  double mLast;  // frame
  float mSoft;
  bool mEven;  // "PW" bends nothing
  double mFastest;
  SampleLoop mLoop;
  SampleEnds mEnds;
  Fades mFades;
};

double SamplePlayer::PlaceInSample() const {
  return BendSampleTime(mParts[0].time, mPulseWidth);
}

void SamplePlayer::Process(const SampleRequest& request, WavePart* parts, int count, float* left,
                           float* right, int n) {
  std::fill_n(left, n, 0.f);
  if (right) std::fill_n(right, n, 0.f);
  if (!request.sample || request.sample->left.size() < 2) return;
  mPulseWidth = request.pulseWidth.At(n - 1);
  mLoop = request.loops ? std::optional(request.loop) : std::nullopt;
  Pass pass(request, mFades, left, right, n);
  for (int k = 0; k < count; ++k) pass.Play(mParts[k], parts[k]);
  mFades = pass.Now();
}
