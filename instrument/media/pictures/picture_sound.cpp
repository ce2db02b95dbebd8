/*
 * Makes the sound of a picture in small steps, so that a caller can spread the work over time.
 * Begin checks the plan, chooses the source and resets the state; Continue then works until its
 * deadline and returns true when nothing is left. The samples pass through three stages: the
 * source fills them, ShapeEdges filters and fades them and finds the peak, and the last stage
 * scales by that peak.
 */
#include "instrument/media/pictures/picture_sound.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "instrument/media/pictures/note_source.h"
#include "instrument/media/pictures/spectrum_source.h"
#include "support/dsp/denormals.h"
#include "support/steady_clock.h"

bool PictureSound::Begin(const SoundPlan& plan, std::string& error) {
  Cancel();
  const ImageSampleParameters& settings = plan.settings;
  if (plan.maximum <= 1e-6f) {
    error = settings.interpretation == 1 ? "No filled foreground was detected against the image background."
                                         : "The image edge field is flat. Increase contrast or normal depth.";
    return false;
  }
  if (settings.pitchClassFilter) {
    auto notes = std::make_unique<NoteSource>(plan);
    if (!notes->HasNotes()) {
      error = "Enable at least one harmony note inside the selected range.";
      return false;
    }
    mSource = std::move(notes);
  } else {
    mSource = std::make_unique<SpectrumSource>(plan);
  }
  mSamples.assign(plan.frames, 0.0f);
  // 10 ms, which is 480 frames at 48,000 Hz, but at most half the sound; never 0, as ShapeEdges
  // divides by it.
  mFade = std::max(std::min(plan.rate / 100, plan.frames / 2), 1);
  mBlocksDC = settings.pitchClassFilter;
  // Puts the corner of the DC filter at about 5 Hz, as exp(-2 pi * 5 / rate): 0.99935 at 48,000
  // Hz.
  mKeep = static_cast<float>(std::exp(-10 * std::numbers::pi / plan.rate));
  mLastIn = mLastOut = mPeak = 0;
  mPosition = 0;
  mStage = Stage::Source;
  return true;
}

void PictureSound::Cancel() {
  mStage = Stage::Idle;
  mSource.reset();
  mSamples.clear();
}

bool PictureSound::Continue(int64_t deadline) {
  const NoDenormals noDenormals;
  while (mStage != Stage::Idle) {
    // Works once before it looks at the time, so even a late call gets on.
    Work();
    if (SteadyNanoseconds() >= deadline) break;
  }
  return mStage == Stage::Idle;
}

void PictureSound::Work() {
  constexpr int kPiece = 4096;
  const int frames = static_cast<int>(mSamples.size());
  const int end = std::min(mPosition + kPiece, frames);
  switch (mStage) {
    case Stage::Source:
      if (mSource->Work(mSamples)) return;
      mSource.reset();
      mStage = Stage::Edges;
      return;
    case Stage::Edges:
      ShapeEdges(end);
      break;
    case Stage::Volume:
      for (int i = mPosition; i < end && mPeak > 1e-8f; ++i) mSamples[i] *= 0.98f / mPeak;
      break;
    case Stage::Idle:
      return;
  }
  mPosition = end;
  if (end < frames) return;
  mPosition = 0;
  mStage = mStage == Stage::Edges ? Stage::Volume : Stage::Idle;
}

void PictureSound::ShapeEdges(int end) {
  const int last = static_cast<int>(mSamples.size()) - 1;
  for (int i = mPosition; i < end; ++i) {
    float& sample = mSamples[i];
    if (mBlocksDC) {
      mLastOut = sample - mLastIn + mKeep * mLastOut;
      mLastIn = sample;
      sample = mLastOut;
    }
    // 0 at the first and the last frame, so the sound starts and ends in silence.
    const int room = std::min(i, last - i);
    if (room < mFade) sample *= static_cast<float>(room) / static_cast<float>(mFade);
    mPeak = std::max(mPeak, std::abs(sample));
  }
}
