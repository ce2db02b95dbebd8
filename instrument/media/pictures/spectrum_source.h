#pragma once

#include "instrument/media/pictures/sound_source.h"

// The picture as a spectrum: a short transform every 256 frames, in which each frequency is as loud as the
// picture where it lies.
class SpectrumSource : public SoundSource {
 public:
  explicit SpectrumSource(const SoundPlan& plan);
  bool Work(std::vector<float>& samples) override;

 private:
  void FillLevels();

  const SoundPlan mPlan;
  int mFirstBin = 0, mBins = 0;
  std::vector<RowPair> mRows;               // of each bin
  std::vector<uint32_t> mPhases, mAdvance;  // of each bin; 2^32 is a full turn
  float mReferenceLoudness = 0;

  int mFrame = 0;              // the next transform
  std::vector<float> mEnergy;  // column by column
  std::vector<float> mColumn;  // at the moment of a transform
  std::vector<float> mLevels;  // of each bin
  std::vector<float> mRe, mIm, mWave;
  std::vector<float> mWindow, mWindowSums;
};
