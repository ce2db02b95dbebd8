/*
 * Plays a sample as the wave of a voice: finds the loop for the pass, starts the voice's player
 * when the sample is another one, and hands it all settings in one request. Places are fractions
 * of the sample, from 0 to 1, so that they don't depend on its length. Width and modulation come
 * first, since both the loop and the starting place follow them.
 */
#include <cmath>

#include "instrument/synth/voice/voice.h"
#include "support/random.h"

using P = BlockParam;

namespace {
constexpr double kLeastLoop = 0.0001, kLeastFrames = 2, kRestSeconds = 0.05;
constexpr int kRoundRobin = 4;
constexpr double kRoundRobinSeconds = 0.005;
}  // namespace

// The loop with all that moves it, as fractions of the playing time.
SampleLoop Voice::Loop(const ModSources& sources, double width, int first, int n) {
  const BlockSettings& s = mBlock->settings;
  Row row;
  const auto mod = [&](int destination) { return Mod(destination, sources, row, first, n).At(0); };
  const double shift = s.sampleLoopShift + mod(P::kSampleLoopShift);
  SampleLoop loop{s.sampleLoopStart + mod(P::kSampleLoopStart) + shift,
                  s.sampleLoopEnd + mod(P::kSampleLoopEnd) + shift};
  // The sample is used without asking whether there is one: callers have to make sure that it
  // exists and has at least two frames. With fewer, the lower limit of `least` would exceed its
  // upper one, which std::clamp doesn't allow.
  const SampleBuffer& sample = *mBlock->sample.Get();
  if (s.sampleZeroSnap) {
    // The search takes its time: once for each new place.
    SnappedLoop& last = mSnapped;
    if (last.from.start != loop.start || last.from.end != loop.end ||
        std::fabs(last.width - width) > 0.0001) {
      last = {loop,
              SnapLoopToZero(sample, loop, width, sample.sampleRate / std::max(mBlock->SamplePitch(), 10.0)),
              width};
    }
    loop = last.to;
  }
  if (loop.end < loop.start) std::swap(loop.start, loop.end);
  // What is left of one that was moved out of the sample still sounds like it.
  const double frames = static_cast<double>(sample.left.size());
  // In a sample of one second, a loop moved to 1.1 to 1.4 keeps 50 ms of its length: `least` is
  // 0.05, and the loop becomes 0.95 to 1. Shorter loops keep their own length, down to two frames
  // or a ten-thousandth of the sample.
  const double rest = std::min(loop.end - loop.start, kRestSeconds * sample.sampleRate / frames);
  const double least = std::clamp(rest, std::max(kLeastLoop, kLeastFrames / frames), 1.0);
  loop.start = std::clamp(loop.start, 0.0, 1 - least);
  loop.end = std::clamp(loop.end, loop.start + least, 1.0);
  return loop;
}

// Where it begins may follow whatever the note brings along, as its loop does.
void Voice::StartSample(const ModSources& sources, double width, int first, int n) {
  // The version is taken over even if there is no sample, or every pass would try to start again.
  // The snapped loop belongs to the old sample and is forgotten.
  mSampleVersion = mBlock->sampleVersion;
  mSnapped = {};
  const SampleBuffer* sample = mBlock->sample.Get();
  if (!sample || sample->left.size() < 2) return;
  const BlockSettings& s = mBlock->settings;
  const SampleLoop loop = Loop(sources, width, first, n);
  const bool startsInLoop = s.sampleLoop == 2;
  Row row;
  double start = s.phase + Mod(P::kPhase, sources, row, first, n).At(0);
  // Played backwards, a loop of 0.2 to 0.6 begins at 1 - 0.6 = 0.4.
  if (startsInLoop) start = s.sampleReverse ? 1 - loop.end : loop.start;
  const int turn = mBlock->samplesStarted++ % kRoundRobin;
  if (s.samplePingPong) {  // so that equal notes don't lie exactly on each other
    // The turns 0 to 3 begin 0, 5, 10 and 15 ms later, counted over the notes of the whole block.
    start += turn * kRoundRobinSeconds * sample->sampleRate / static_cast<double>(sample->left.size());
  }
  Random random(mSeed);
  const double spread = s.retrigger ? 0 : s.sampleStartRandom;
  mBlock->samplePlayers[mSlot].Start(s.sampleReverse, [&](int) {
    double place = start;
    if (spread > 0) {
      // Within a loop, parts are spread forwards over at most 0.99 of its length, so they begin
      // inside it. Otherwise they are spread to both sides of the start, and the clamp below keeps
      // them in the sample.
      place += startsInLoop ? random.Uniform() * (loop.end - loop.start) * spread * 0.99
                            : random.Bipolar() * spread * 0.5;
    }
    return std::clamp(place, 0.0, 0.999);
  });
}

void Voice::PlaySample(const ModValue& pulseWidth, const float* step, const float* offset, int first, int n,
                       VoiceRows& rows) {
  const BlockSettings& s = mBlock->settings;
  const SampleBuffer* sample = mBlock->sample.Get();
  Row width;
  SampleRequest request;
  request.sample = sample;
  request.step = step;
  request.offset = offset;
  request.sampleRate = mBlock->sampleRate;
  request.pulseWidth = mSampleWidth.Next(pulseWidth, mBlock->smoothing.sampleWidth, width, n);
  // Has to come after the width, which the start depends on, and before Process(), which plays
  // from there.
  if (mSampleVersion != mBlock->sampleVersion) StartSample(rows.sources, request.pulseWidth.At(0), first, n);
  request.resamples = mBlock->resamples;
  if (sample && sample->left.size() > 1) {
    request.framesPerCycle = sample->sampleRate / mBlock->SamplePitch();
    request.loops = s.sampleLoop != 0;
    request.loop = Loop(rows.sources, request.pulseWidth.At(0), first, n);
    request.pingPong = s.samplePingPong;
    request.fadeIn = s.sampleFadeIn;
    request.fadeOut = s.sampleFadeOut;
    request.fadeInCurve = s.sampleFadeInCurve;
    request.fadeOutCurve = s.sampleFadeOutCurve;
    // A right channel of another length is not counted as one, and the sample is then no reason
    // for stereo.
    rows.stereo |= sample->right.size() == sample->left.size();
  }
  mBlock->samplePlayers[mSlot].Process(request, mParts.data(), mPartCount, rows.left,
                                       rows.stereo ? rows.right.v : nullptr, n);
}
