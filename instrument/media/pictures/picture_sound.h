#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "instrument/media/pictures/sound_source.h"

// Makes the sound of a picture in small steps. However these are cut, the result is the same.
class PictureSound {
 public:
  // False, with a sentence for the user, if nothing would be heard.
  bool Begin(const SoundPlan& plan, std::string& error);
  void Cancel();
  bool IsRunning() const { return mStage != Stage::Idle; }
  // True when the sound is complete; false when the time is over (SteadyNanoseconds).
  bool Continue(int64_t deadline);
  // The complete sound.
  std::vector<float> Take() { return std::move(mSamples); }

 private:
  enum class Stage { Idle, Source, Edges, Volume };
  void Work();
  void ShapeEdges(int end);

  Stage mStage = Stage::Idle;
  std::unique_ptr<SoundSource> mSource;
  std::vector<float> mSamples;
  int mPosition = 0;  // of the stages behind the source
  int mFade = 1;      // frames
  bool mBlocksDC = false;
  float mKeep = 0, mLastIn = 0, mLastOut = 0;  // of the DC blocker
  float mPeak = 0;
};
