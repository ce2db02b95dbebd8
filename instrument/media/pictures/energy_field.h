#pragma once

#include <cstdint>
#include <vector>

#include "instrument/media/image_sample_parameters.h"
#include "instrument/media/pictures/energy_rows.h"
#include "instrument/media/pictures/picture.h"
#include "instrument/media/pictures/plane.h"

// How loud each place of a picture will be, on a grid of columns (time) and rows (pitch, the highest first).
// Worked out row by row, so that a window can do it in between; what a changed setting doesn't touch is kept.
class EnergyField {
 public:
  static constexpr int64_t kNever = INT64_MAX;

  // In the order in which they are made; each needs those before it.
  enum class Layer { Base, Raw, Smooth, Levels, Done };

  // Forgets everything, for another picture.
  void Reset() { mLayer = Layer::Base, mRow = 0, mSettings = {}, mColumns = 0; }
  void Restart() { mLayer = Layer::Base, mRow = 0; }  // with the same settings and another picture
  bool IsOf(const ImageSampleParameters& settings, int columns, int rows) const;  // or becomes so
  // Settings within their ranges. Gives the first layer that has to be made.
  Layer Begin(const ImageSampleParameters& settings, int columns, int rows);
  // True when all layers are there; false when the time is over (SteadyNanoseconds), after a row at least.
  bool Continue(const Picture& picture, int64_t deadline);

  // What stands out from the background, before the settings of strength: its slopes are the edges.
  const Plane& Base() const { return mBase; }
  const Plane& Energy() const { return mEnergy; }
  float Maximum() const { return mMaximum; }
  bool IsEmpty() const { return mMaximum <= 1e-6f; }  // nothing would be heard

 private:
  void FindBackground(const Picture& picture);
  void PlaceColumns(const Picture& picture);
  void MakeBase(const Picture& picture, int row);
  void MakeRaw(int row);

  ImageSampleParameters mSettings;
  int mColumns = 0, mRows = 0;
  Layer mLayer = Layer::Base;  // being made
  int mRow = 0;                // its next row
  CellMath mMath{mSettings};

  std::vector<int32_t> mLeft, mRight;  // picture columns on both sides of each cell
  std::vector<float> mPart;            // and how far it lies between them
  std::vector<uint32_t> mCorners;
  std::vector<float> mScratch;
  Plane mBase, mAcross, mEnergy;
  float mMaximum = 0;
};
