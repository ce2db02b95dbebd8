#include "instrument/synth/waves/sample_player.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double kCrossfadeSeconds = 0.001, kEndSeconds = 0.001;
constexpr float kFaded = 0.001f;

// Between the samples on a smooth curve; nothing before the first and after the last one.
struct Reader {
  const std::vector<float>& s;

  float operator()(double place) const {
    const int last = static_cast<int>(s.size()) - 1;
    if (!(place >= 0) || place > last) return 0;
    const int i = std::min(static_cast<int>(place), last - 1);
    const float f = static_cast<float>(place - i);
    const float a = s[std::max(i - 1, 0)], b = s[i], c = s[i + 1], d = s[std::min(i + 2, last)];
    const float slope = 0.5f * (c - a), next = 0.5f * (d - b), rise = c - b;
    return b + f * (slope + f * (3 * rise - 2 * slope - next + f * (slope + next - 2 * rise)));
  }
};

float Curve(float t, int curve) {
  switch (curve) {
    case 1:
      return t * t;
    case 2:
      return 1 - (1 - t) * (1 - t);
    case 3:
      return t * t * (3 - 2 * t);
    default:
      return t;
  }
}

}  // namespace

void SamplePlayer::Jump(Part& part, double to, int direction) {
  part.oldTime = part.time;
  part.oldDirection = part.direction;
  part.oldStretch = part.stretch;
  part.oldGain = 1;
  part.time = to;
  part.direction = direction;
}

// Keeps the part inside its loop, once it has been there.
void SamplePlayer::Wrap(const SampleRequest& request, Part& part) {
  const auto [start, end] = request.loop;
  const double length = end - start;
  if (part.time >= start && part.time < end) part.inLoop = true;
  if (!part.inLoop) return;
  const bool forwards = part.direction > 0;
  if (forwards ? part.time < end : part.time >= start) return;
  const double beyond = std::fmod(forwards ? part.time - end : start - part.time, length);
  if (request.pingPong) {
    Jump(part, forwards ? end - beyond : start + beyond, -part.direction);
  } else {
    Jump(part, forwards ? start + beyond : end - beyond, part.direction);
  }
}

double SamplePlayer::PlaceInSample() const {
  return BendSampleTime(mParts[0].time, mPulseWidth);
}

void SamplePlayer::Process(const SampleRequest& request, WavePart* parts, int count, float* left,
                           float* right, int n) {
  std::fill_n(left, n, 0.f);
  if (right) std::fill_n(right, n, 0.f);
  if (!request.sample || request.sample->left.size() < 2) return;
  const SampleBuffer& sample = *request.sample;
  const Reader readLeft{sample.left},
      readRight{sample.right.size() == sample.left.size() ? sample.right : sample.left};
  const bool stereo = right && &readLeft.s != &readRight.s;
  const double last = static_cast<double>(sample.left.size() - 1);
  const float fade = static_cast<float>(std::exp(-1 / (kCrossfadeSeconds * request.sampleRate)));
  const double ending = std::min(kEndSeconds * sample.sampleRate / last, 0.5);
  mPulseWidth = request.pulseWidth.At(n - 1);
  mLoop = request.loops ? std::optional(request.loop) : std::nullopt;

  for (int k = 0; k < count; ++k) {
    Part& part = mParts[k];
    for (int i = 0; i < n; ++i, parts[k].MoveGains(1)) {
      const float leftGain = parts[k].left, rightGain = parts[k].right;
      const double speed = request.step[i] * parts[k].ratio * request.framesPerCycle;  // frames of the sample
      const double width = request.pulseWidth.At(i);
      const double shift = request.offset ? request.offset[i] * request.framesPerCycle : 0;
      // Where a way through the sample reads at this moment, and how loud.
      const auto read = [&](double time, int direction, SamplePlaybackStretch& stretch, float gain) {
        if (gain == 0 || time < 0 || time > 1) return;
        const double place = width == 0.5 ? time * last : BendSampleTime(time, width) * last;
        float l, r = 0;
        if (request.resamples || width == 0.5) {
          l = readLeft(place + shift);
          if (stereo) r = readRight(place + shift);
        } else {
          const double next = BendSampleTime(time + direction * speed / last, width) * last;
          const auto at =
              stretch.Advance(place, direction * speed, next - place, sample.sampleRate, readLeft);
          l = at.ReadAt(readLeft, shift);
          if (stereo) r = at.ReadAt(readRight, shift);
        }
        left[i] += gain * leftGain * l;
        if (right) right[i] += gain * rightGain * (stereo ? r : l);
      };
      // Towards the ends of the loop, or of the sample. Without a loop the end is never sudden.
      const auto volume = [&](double time, int direction) {
        const bool inLoop = part.inLoop && request.loops;
        const double first = inLoop ? request.loop.start : 0, end = inLoop ? request.loop.end : 1;
        const double length = end - first;
        const double ahead = direction > 0 ? end - time : time - first, behind = length - ahead;
        float gain = 1;
        if (request.fadeOut * length > 1e-9 && ahead < request.fadeOut * length) {
          gain = Curve(static_cast<float>(std::max(ahead / (request.fadeOut * length), 0.0)),
                       request.fadeOutCurve);
        }
        if (request.fadeIn * length > 1e-9 && behind < request.fadeIn * length) {
          gain = std::min(gain, Curve(static_cast<float>(std::max(behind / (request.fadeIn * length), 0.0)),
                                      request.fadeInCurve));
        }
        if (!request.loops && ahead < ending) gain *= static_cast<float>(std::max(ahead / ending, 0.0));
        return gain;
      };

      read(part.time, part.direction, part.stretch, (1 - part.oldGain) * volume(part.time, part.direction));
      if (part.oldGain > 0) {
        read(part.oldTime, part.oldDirection, part.oldStretch,
             part.oldGain * volume(part.oldTime, part.oldDirection));
        part.oldTime += part.oldDirection * speed / last;
        part.oldGain = part.oldGain * fade > kFaded ? part.oldGain * fade : 0;
      }
      part.time += part.direction * speed / last;
      if (request.loops) Wrap(request, part);
    }
  }
}
