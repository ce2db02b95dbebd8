#include "instrument/synth/waves/sample_player.h"

#include <algorithm>
#include <cmath>

#include "instrument/synth/waves/fade_curve.h"
#include "support/sample_view.h"

namespace {

constexpr double kCrossfadeSeconds = 0.001, kEndSeconds = 0.001;
constexpr float kFaded = 0.001f;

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

// The way of one voice's parts through the sample, for the frames at hand.
class SamplePlayer::Pass {
 public:
  Pass(const SampleRequest& request, float* left, float* right, int n)
      : r(request), mLeft(left), mRight(right), mFrames(n) {
    mCount = static_cast<int>(r.sample->left.size());
    mLast = mCount - 1;
    mFade = static_cast<float>(std::exp(-1 / (kCrossfadeSeconds * r.sampleRate)));
    mEnding = std::min(kEndSeconds * r.sample->sampleRate / mLast, 0.5);
    mEven = !r.pulseWidth.row && r.pulseWidth.value == 0.5f;
    mFastest = *std::max_element(r.step, r.step + n);
    mLoop = r.loop;
    if (!r.loops || r.loop.end < 1) return;
    // As many frames as the sample has: the last one lasts as long as the others.
    const int first = static_cast<int>(std::lround(r.loop.start * mLast));
    mLoop = {first / mLast, mCount / mLast};
    mEnds = {first, GoesOn(r.sample->left, first)};
  }

  void Play(Part& part, WavePart& wave) {
    const double perStep = wave.ratio * r.framesPerCycle;  // frames of the sample
    if (r.resamples) part.stretch.Reset();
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
  // Once a note's time has been bent, its grains lie beside their place: there is no way back without a
  // click.
  bool Stretches(const Part& part) const { return !r.resamples && (!mEven || part.stretch.IsRunning()); }
  double FadeOut(double length) const { return std::max(r.fadeOut, 0.0) * length; }
  double FadeIn(double length) const { return std::max(r.fadeIn, 0.0) * length; }

  // For how many frames nothing happens but that the sample is read.
  int PlainFrames(const Part& part, const SampleView& view, double fastest, int most) const {
    if (!mEven || r.offset || part.oldGain > 0 || Stretches(part)) return 0;
    double low = view.First() / mLast, high = view.End() / mLast;
    const bool forwards = part.direction > 0;
    const double start = r.loops ? mLoop.start : 0, end = r.loops ? mLoop.end : 1;
    // A loop that has moved away takes the part along.
    if (InLoop(part) && (forwards ? part.time >= end : part.time < start)) return 0;
    const bool fadesIn = !r.loops || part.turned;
    const double out = FadeOut(end - start) + (r.loops ? 0 : mEnding), in = fadesIn ? FadeIn(end - start) : 0;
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
    const bool stretches = Stretches(part);
    // Where a way through the sample reads at this moment, and how loud.
    const auto read = [&](double time, int direction, SamplePlaybackStretch& stretch, float gain) {
      if (gain == 0 || (!InLoop(part) && (time < 0 || time > 1))) return;
      float left, right;
      const double place = Bend(time, width) * mLast;
      if (!stretches) {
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

    read(part.time, part.direction, part.stretch,
         (1 - part.oldGain) * Volume(part, part.time, part.direction));
    if (part.oldGain > 0) {
      read(part.oldTime, part.oldDirection, part.oldStretch,
           part.oldGain * Volume(part, part.oldTime, part.oldDirection));
      part.oldTime += part.oldDirection * speed / mLast;
      part.oldGain = part.oldGain * mFade > kFaded ? part.oldGain * mFade : 0;
    }
    part.time += part.direction * speed / mLast;
    if (r.loops) Wrap(part, speed / mLast);
    wave.MoveGains(1);
  }

  static double Bend(double time, double width) {
    if (width == 0.5) return time;
    return time <= 1 ? BendSampleTime(time, width) : 1 + (time - 1) * 0.5 / (1 - width);
  }

  // Towards the ends of the sample, or of the loop where it turns. Without a turn the end is never sudden.
  float Volume(const Part& part, double time, int direction) const {
    const bool inLoop = InLoop(part);
    const double first = inLoop ? mLoop.start : 0, end = inLoop ? mLoop.end : 1, length = end - first;
    const double ahead = direction > 0 ? end - time : time - first, behind = length - ahead;
    float gain = 1;
    if (inLoop || !r.loops) {
      const double out = FadeOut(length), in = inLoop && !part.turned ? 0 : FadeIn(length);
      if (out > 1e-9 && ahead < out)
        gain = FadeCurve(static_cast<float>(std::max(ahead / out, 0.0)), r.fadeOutCurve);
      if (in > 1e-9 && behind < in)
        gain = std::min(gain, FadeCurve(static_cast<float>(std::max(behind / in, 0.0)), r.fadeInCurve));
    }
    if (!inLoop && ahead < mEnding) gain *= static_cast<float>(std::max(ahead / mEnding, 0.0));
    return gain;
  }

  // Keeps the part inside its loop, once it has been there.
  void Wrap(Part& part, double speed) const {
    const auto [start, end] = mLoop;
    const double length = end - start;
    if (part.time >= start && part.time < end) part.inLoop = true;
    if (!part.inLoop) return;
    const bool forwards = part.direction > 0;
    if (forwards ? part.time < end : part.time >= start) return;
    part.turned = true;
    const double beyond = std::fmod(forwards ? part.time - end : start - part.time, length);
    const double there = forwards != r.pingPong ? start + beyond : end - beyond;
    if (mEnds.goesRound && !r.pingPong && !Stretches(part) && r.fadeIn <= 0 && r.fadeOut <= 0) {
      part.time = there;  // nobody hears it
    } else {
      Jump(part, there, r.pingPong ? -part.direction : part.direction);
      // It turned between two frames.
      part.oldGain = std::pow(mFade, static_cast<float>(beyond < speed ? beyond / speed : 1));
    }
  }

  static void Jump(Part& part, double to, int direction) {
    part.oldTime = part.time;
    part.oldDirection = part.direction;
    part.oldStretch = part.stretch;
    part.stretch.Leap();
    part.time = to;
    part.direction = direction;
  }

  const SampleRequest& r;
  float *const mLeft, *const mRight;
  const int mFrames;
  int mCount;
  double mLast;  // frame
  float mFade;
  double mEnding;
  bool mEven;  // "PW" bends nothing
  double mFastest;
  SampleLoop mLoop;
  SampleEnds mEnds;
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
  Pass pass(request, left, right, n);
  for (int k = 0; k < count; ++k) pass.Play(mParts[k], parts[k]);
}
