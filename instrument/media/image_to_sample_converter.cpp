/*
 * Works out an energy field from a picture and makes either a sound or preview points from it.
 * Analysis and preview share mField, so Analyze copies its results, and a preview checks at each
 * slice whether the field is still its own. Sound and preview both run as a Begin followed by
 * Continue calls until one says Done. A new or turned picture goes through ForgetResults, which
 * ends both and empties what was found.
 */
#include "instrument/media/image_to_sample_converter.h"

#include <algorithm>
#include <cmath>

#include "instrument/media/pictures/load_picture.h"
#include "instrument/media/supported_files.h"
#include "support/steady_clock.h"
#include "support/wav_writer.h"

namespace {

// Even 0 milliseconds count as 1, so a slice has some time to get on.
int64_t DeadlineIn(int milliseconds, int most) {
  return SteadyNanoseconds() + std::clamp(milliseconds, 1, most) * int64_t{1'000'000};
}

// Empty when it covers the white everywhere.
Picture LaidOnWhite(const Picture& picture) {
  // Colours are taken as already multiplied by alpha, so the missing part is simply added: alpha
  // 128 adds 127, and a colour of 100 becomes 227. The copy is made at the first point that isn't
  // opaque.
  constexpr size_t kAlpha = 3;
  Picture laid;
  for (size_t at = 0; at < picture.pixels.size(); at += 4) {
    const int white = 255 - picture.pixels[at + kAlpha];
    if (white == 0) continue;
    if (laid.pixels.empty()) laid = picture;
    for (size_t c = at; c < at + kAlpha; ++c)
      laid.pixels[c] = static_cast<uint8_t>(std::min(picture.pixels[c] + white, 255));
    laid.pixels[at + kAlpha] = 255;
  }
  return laid;
}

}  // namespace

bool ImageToSampleConverter::LoadImage(const std::filesystem::path& path, std::string& error) {
  error.clear();
  // The old picture goes first, so after a failure there is neither picture nor path. From here on
  // an empty `error` stands for success.
  UseImage({}, {});
  if (path.empty()) {
    error = "No image was selected.";
  } else if (!SupportsPicturePath(path)) {
    error = "Unsupported image type. Use JPEG/JPG/JPE/JFIF, PNG, HEIF, HEIC, or SVG.";
  } else if (Picture picture; LoadPicture(path, picture, error)) {
    UseImage(path, std::move(picture));
  }
  return error.empty();
}

void ImageToSampleConverter::UseImage(const std::filesystem::path& path, Picture picture) {
  mPath = path;
  mPicture = std::move(picture);
  mTurn = kUpright;
  ForgetResults();
}

// The empty energy plane tells callers that there is no analysis.
void ImageToSampleConverter::ForgetResults() {
  CancelSynthesis();
  CancelNormalPreview();
  mField.Reset();
  mOnWhite = {};
  mEnergy.Resize(0, 0);
  mSamples.clear();
}

void ImageToSampleConverter::TransformImage(ImageSampleTransform transform) {
  // Indexed by the enum, so both must keep the same order.
  constexpr PictureTurn kTurns[] = {kUpright, 5, 6, 1, 2};
  Turned(kTurns[static_cast<int>(transform)]);
}
void ImageToSampleConverter::RestoreTurn(PictureTurn turn) {
  // Keeps a number from a file within 0 to 7: 13 becomes 5.
  Turned(turn & 7);
}

void ImageToSampleConverter::Turned(PictureTurn turn) {
  if (mPicture.pixels.empty() || turn == kUpright) return;
  TurnPicture(mPicture, turn);
  // Combined with the earlier turns, so that a single RestoreTurn on the freshly loaded picture
  // gives the same result.
  mTurn = TurnsTogether(mTurn, turn);
  ForgetResults();
}

// Each result is that of a fresh picture: other settings begin on its own ground again.
EnergyField::Layer ImageToSampleConverter::BeginField(const ImageSampleParameters& settings, int columns,
                                                      int rows) {
  // Without this, new settings would be worked out on white even where the picture itself gives
  // something, and the result would depend on what was asked before.
  if (!mOnWhite.pixels.empty() && !mField.IsOf(settings, columns, rows)) {
    mOnWhite = {};
    mField.Reset();
  }
  return mField.Begin(settings, columns, rows);
}

// Most logos and icons are black on nothing, which is black too. They are meant for paper.
bool ImageToSampleConverter::ContinueField(int64_t deadline) {
  // False means that the time ran out, and the next call goes on from there. White is tried only
  // when the finished field is empty. An opaque picture has no white version, so its empty field
  // is the answer.
  if (!mOnWhite.pixels.empty()) return mField.Continue(mOnWhite, deadline);
  if (!mField.Continue(mPicture, deadline)) return false;
  if (!mField.IsEmpty()) return true;
  mOnWhite = LaidOnWhite(mPicture);
  return mOnWhite.pixels.empty() || (mField.Restart(), mField.Continue(mOnWhite, deadline));
}

bool ImageToSampleConverter::Analyze(const ImageSampleParameters& wanted, std::string& error) {
  error.clear();
  // What is running belongs to the analysis before this one.
  CancelSynthesis();
  if (mPicture.pixels.empty()) {
    error = "No image is loaded.";
    return false;
  }
  const ImageSampleParameters settings = wanted.WithinRanges();
  BeginField(settings, settings.gridWidth, settings.gridHeight);
  ContinueField(EnergyField::kNever);
  // Copies, for the next preview changes the field while a sound is made.
  mBase.CopyFrom(mField.Base());
  mEnergy.CopyFrom(mField.Energy());
  mMaximum = mField.Maximum();
  return true;
}

bool ImageToSampleConverter::BeginSynthesis(const ImageSampleParameters& settings, std::string& error) {
  // Cleared before anything can fail, so that old sound isn't taken for the new one.
  mSamples.clear();
  if (!Analyze(settings, error)) return false;
  // Analyze limited its own copy of the settings; the plan needs the same limits to match the
  // planes.
  const SoundPlan plan(settings.WithinRanges(), mBase, mEnergy, mMaximum);
  mSampleRate = plan.rate;
  return mSound.Begin(plan, error);
}

ImageToSampleConverter::Progress ImageToSampleConverter::ContinueSynthesis(int milliseconds,
                                                                           std::string& error) {
  error.clear();
  if (!mSound.IsRunning()) {
    error = "Sound generation has not been started.";
    return Progress::Failed;
  }
  if (!mSound.Continue(DeadlineIn(milliseconds, 50))) return Progress::More;
  mSamples = mSound.Take();
  return Progress::Done;
}

bool ImageToSampleConverter::Synthesize(const ImageSampleParameters& settings, std::string& error) {
  if (!BeginSynthesis(settings, error)) return false;
  while (ContinueSynthesis(50, error) == Progress::More) {
  }
  return true;
}

bool ImageToSampleConverter::WriteWav(const std::filesystem::path& path, std::string& error) const {
  error.clear();
  if (path.empty() || mSamples.empty()) {
    error = "There is no synthesized audio to save.";
    return false;
  }
  WavWriter writer;
  if (!writer.Open(path, WavFormat::Pcm16, 1, mSampleRate)) {
    // Closing belongs to the check, since the last bytes may fail only then.
    error = "The WAV output file could not be created.";
  } else if (!writer.Write(mSamples.data(), mSamples.size()) || !writer.Close()) {
    error = "The WAV file could not be written completely.";
  }
  return error.empty();
}

bool ImageToSampleConverter::BeginNormalPreview(const ImageSampleParameters& settings, int columns,
                                                int rows) {
  mPreviewing = !mPicture.pixels.empty() && columns >= 1 && rows >= 1;
  mPreviewed = settings;
  // The preview's size replaces the grid of the settings and is limited like it: 10 columns become
  // 48, and the points come in rows of 48.
  mPreviewed.gridWidth = columns;
  mPreviewed.gridHeight = rows;
  mPreviewed = mPreviewed.WithinRanges();
  mPixels.clear();
  return mPreviewing;
}

ImageToSampleConverter::Progress ImageToSampleConverter::ContinueNormalPreview(
    int milliseconds, std::vector<uint32_t>& pixels) {
  if (!mPreviewing) return Progress::Failed;
  const int64_t deadline = DeadlineIn(milliseconds, 12);
  const int columns = mPreviewed.gridWidth, rows = mPreviewed.gridHeight;
  // An analysis may have used the field meanwhile.
  if (BeginField(mPreviewed, columns, rows) != EnergyField::Layer::Done) mPixels.clear();
  if (!ContinueField(deadline)) return Progress::More;

  const LevelCurve curve = LevelCurve::For(mPreviewed.contrast, 0.65f);
  // Keeps the peak above zero for a field without energy.
  const float peak = std::max(mField.Maximum(), 1e-6f);
  // Eight spare places lie behind each row; only the first `columns` are copied on.
  mLevels.resize(columns + 8);
  mLine.resize(columns + 8);
  mPixels.reserve(static_cast<size_t>(columns) * rows);
  // Only whole rows are added, so their number tells where to go on: 576 points at 192 columns
  // mean row 3.
  for (int row = static_cast<int>(mPixels.size()) / columns; row < rows; ++row) {
    ApplyLevelCurve(curve, mField.Energy().Row(row), peak, 1, mLevels.data(), columns);
    Paint(mLevels.data(), mLine.data(), columns);
    mPixels.insert(mPixels.end(), mLine.begin(), mLine.begin() + columns);
    // Asked after a row is done, so each slice that gets here paints at least one. The last row
    // doesn't ask, as another slice would have nothing to do.
    if (row + 1 < rows && SteadyNanoseconds() >= deadline) return Progress::More;
  }
  mPreviewing = false;
  pixels.swap(mPixels);
  return Progress::Done;
}
