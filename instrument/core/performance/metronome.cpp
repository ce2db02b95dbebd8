/*
 * Mixes metronome clicks into audio buffers, either counting in one bar by its own clock or
 * following the beat positions given for each frame. Process runs the frames: CountIn or Follow
 * decides whether a beat starts and calls Click, which rewinds a sound that NextFrame then reads
 * out. When the count-in ends, it hands its last beat to the song's state, so that Follow doesn't
 * click it twice. Without loadable files the two sounds are computed.
 */
#include "instrument/core/performance/metronome.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

#include "support/decoding/decode_audio.h"

namespace {

constexpr double kJump = 0.08;  // beats; from one frame to the next the song never goes so far
constexpr float kLoudest = 0.5f;

using Folders = std::vector<std::filesystem::path>;

// Tries the folders in order and goes on past a file that can't be loaded or is empty. The
// computed sine gets a linear fade on top of the exponential one, so it ends close to zero; 3925
// frames at 44100 Hz last 89 ms.
std::shared_ptr<const SampleBuffer> LoadClick(const Folders& folders, const char* file, double hz,
                                              int frames) {
  std::error_code error;
  for (const auto& folder : folders) {
    if (!std::filesystem::exists(folder / file, error)) continue;
    const auto click = LoadSampleBuffer(folder / file, KeepChannels::Mean);
    if (click && click->frameCount > 0) return click;
  }
  constexpr double kRate = 44100;
  std::vector<float> samples(frames);
  for (int i = 0; i < frames; ++i) {
    const double seconds = i / kRate, fade = 1 - static_cast<double>(i) / frames;
    const double wave = std::sin(2 * std::numbers::pi * hz * seconds);
    samples[i] = static_cast<float>(0.99 * wave * fade * std::exp(-60 * seconds));
  }
  return MakeSampleBuffer(std::move(samples), {}, kRate);
}

}  // namespace

MetronomeClicks LoadMetronomeClicks(const Folders& folders) {
  return {LoadClick(folders, "m1.wav", 1760, 3925), LoadClick(folders, "m2.wav", 1174.66, 2910)};
}

// Where its beats lie, and how fast time passes.
struct MetronomeEngine::Meter {
  double unit, perFrame;
  int bar;

  // Positions are in quarter notes: 6/8 gives a unit of 0.5 and a bar of 6. At tempo 120 and 44100
  // Hz perFrame is 2 / 44100, so a quarter lasts 22050 frames.
  explicit Meter(const Song& song)
      : unit(4.0 / std::clamp(song.beatUnit, 1, 128)),
        perFrame((song.tempo > 10 ? song.tempo : 120) / (60 * song.sampleRate)),
        bar(std::clamp(song.beatsPerBar, 1, 128)) {}
  // The last beat that has begun: a hair early, so that rounding doesn't make it late.
  int64_t At(double beat) const { return static_cast<int64_t>(std::floor(beat / unit + 1e-7)); }
};

void MetronomeEngine::StartCountIn() {
  Cancel();
  mCounts = true;
}

void MetronomeEngine::Cancel() {
  mCounts = false;
  mElapsed = 0;
  mCounted = -1;
  mBeat = -1;
  mClick = nullptr;
}

void MetronomeEngine::Click(bool accent) {
  mClick = accent ? mClicks.accent.get() : mClicks.normal.get();
  mGain = accent ? 0.45f : 0.38f;
  mPlace = 0;
}

// True on the frame on which the bar is over.
bool MetronomeEngine::CountIn(const Song& song, const Meter& meter, int frame) {
  if (mCounted < 0) {
    mCounted = 0;
    Click(true);
  }
  const int64_t count = meter.At(mElapsed + (frame + 1) * meter.perFrame);
  if (count <= mCounted) return false;
  mCounted = static_cast<int>(count);
  if (count < meter.bar) {
    Click(false);
    return false;
  }
  // The song's first beat sounds now; it begins with the next slice.
  mCounts = false;
  mBeat = song.startBeat;
  mLast = meter.At(mBeat);
  if (song.on) Click(mLast % meter.bar == 0);
  return true;
}

int MetronomeEngine::FramesToSong(const Song& song) const {
  if (!mCounts || !(song.sampleRate > 0)) return std::numeric_limits<int>::max();
  const Meter meter(song);
  // A 4/4 bar at 120 and 44100 Hz gives 88200 frames, and CountIn ends on index 88199. Taking off
  // 0.01 keeps a rounding error from adding a frame.
  return std::max(static_cast<int>(std::ceil((meter.bar * meter.unit - mElapsed) / meter.perFrame - 0.01)),
                  1);
}

void MetronomeEngine::Follow(double beat, const Meter& meter) {
  // After a jump or a standstill the last beat is taken from one frame earlier: in 4/4, landing on
  // 4.0 gives 3 and clicks, landing on 4.5 gives 4 and stays quiet.
  if (mBeat < 0 || std::fabs(beat - mBeat) > kJump) mLast = meter.At(beat - meter.perFrame);
  mBeat = beat;
  if (beat < 0 || meter.At(beat) == mLast) return;
  mLast = meter.At(beat);
  Click(mLast % meter.bar == 0);
}

float MetronomeEngine::NextFrame(double step) {
  const auto place = static_cast<int>(mPlace);
  if (place + 1 >= mClick->frameCount) {
    mClick = nullptr;
    return 0;
  }
  const auto part = static_cast<float>(mPlace - place);
  const float* const samples = mClick->left.data() + place;
  mPlace += step * mClick->sampleRate;
  return std::clamp(mGain * (samples[0] + part * (samples[1] - samples[0])), -kLoudest, kLoudest);
}

int MetronomeEngine::Process(const Song& song, double* left, double* right, int frames) {
  const bool follows = song.on && song.beats;
  if (!mCounts && !follows) mBeat = -1;
  if (!(song.sampleRate > 0) || (!mCounts && !follows && !mClick)) return -1;
  const Meter meter(song);
  const double step = std::exp2(song.transpose / 12.0) / song.sampleRate;
  int end = -1;
  for (int i = 0; i < frames; ++i) {
    if (mCounts) {
      if (CountIn(song, meter, i)) end = i;
    } else if (follows && end < 0) {
      Follow(song.beats[i], meter);
    }
    if (!mClick) continue;
    const float value = NextFrame(step);
    left[i] += value;
    right[i] += value;
  }
  // CountIn adds the frame's offset itself, so this moves on only once the whole buffer is done.
  if (mCounts) mElapsed += frames * meter.perFrame;
  return end;
}
