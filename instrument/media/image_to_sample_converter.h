#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <vector>

#include "instrument/media/image_sample_parameters.h"
#include "instrument/media/pictures/energy_field.h"
#include "instrument/media/pictures/picture.h"
#include "instrument/media/pictures/picture_sound.h"

enum class ImageSampleTransform { None, RotateLeft, RotateRight, MirrorHorizontal, MirrorVertical };

// Reads a picture as a spectrogram: columns are time, rows are pitch, the highest first. Long work can be
// done in slices, which never change the result. Settings outside their ranges count as the nearest inside.
// One thread at a time; functions that give false leave a sentence for the user.
class ImageToSampleConverter {
 public:
  enum class Progress { More = 0, Done = 1, Failed = 2 };

  ImageToSampleConverter() = default;
  ImageToSampleConverter(const ImageToSampleConverter&) = delete;
  ImageToSampleConverter& operator=(const ImageToSampleConverter&) = delete;

  bool LoadImage(const std::filesystem::path& path, std::string& error);
  // The same with a picture that LoadPicture gave on another thread.
  void UseImage(const std::filesystem::path& path, Picture picture);
  const std::filesystem::path& ImagePath() const { return mPath; }  // empty without a picture
  const Picture& Image() const { return mPicture; }

  void TransformImage(ImageSampleTransform transform);
  // All transforms since loading as one. To be kept with the sample, and given back when the picture was
  // loaded again.
  PictureTurn Turn() const { return mTurn; }
  void RestoreTurn(PictureTurn turn);

  // Finds out what is to be heard. Costs next to nothing when nothing changed.
  bool Analyze(const ImageSampleParameters& settings, std::string& error);
  // Of the last analysis; no rows when there is none.
  const Plane& Energy() const { return mEnergy; }

  bool BeginSynthesis(const ImageSampleParameters& settings, std::string& error);
  // Works for 1 to 50 ms.
  Progress ContinueSynthesis(int milliseconds, std::string& error);
  void CancelSynthesis() { mSound.Cancel(); }
  // All at once.
  bool Synthesize(const ImageSampleParameters& settings, std::string& error);
  // One channel at the rate of the settings; empty until a synthesis is done.
  const std::vector<float>& Samples() const { return mSamples; }
  bool WriteWav(const std::filesystem::path& path, std::string& error) const;

  // A picture of the energy, one point for each cell.
  bool BeginNormalPreview(const ImageSampleParameters& settings, int columns, int rows);
  // Works for 1 to 12 ms. When done, the points (R is the lowest byte) are exchanged with those passed in, so
  // that their memory is used again.
  Progress ContinueNormalPreview(int milliseconds, std::vector<uint32_t>& pixels);
  void CancelNormalPreview() { mPreviewing = false; }

 private:
  void Turned(PictureTurn turn);
  void ForgetResults();
  EnergyField::Layer BeginField(const ImageSampleParameters& settings, int columns, int rows);
  bool ContinueField(int64_t deadline);

  std::filesystem::path mPath;
  Picture mPicture;
  PictureTurn mTurn = kUpright;

  EnergyField mField;  // serves preview and analysis
  Picture mOnWhite;    // what the field is worked out from when the picture itself gives nothing; else empty
  Plane mBase, mEnergy;  // what the analysis found
  float mMaximum = 0;

  PictureSound mSound;
  std::vector<float> mSamples;
  int mSampleRate = 0;

  bool mPreviewing = false;
  ImageSampleParameters mPreviewed;
  std::vector<uint32_t> mPixels;
  std::vector<float> mLevels;
  std::vector<uint32_t> mLine;
};
