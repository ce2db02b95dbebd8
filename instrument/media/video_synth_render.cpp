/*
 * Composes each picture of the film from one field per source and hands it to the writer together
 * with its sound. Compose clears the canvas, divides it into cells and posts one job per visible
 * field; Append then passes the canvas on, and Finish completes the film. Jobs share the canvas
 * but draw into separate cells, and each uses its own Field, so they need no lock among
 * themselves. The mutex in Field is there for Stop, which may come from another thread while a job
 * changes its reader.
 */
#include "instrument/media/video_synth_render.h"

#include <algorithm>
#include <cmath>
#include <thread>
#include <utility>
#include <vector>

#include "instrument/media/films/cell_cover.h"

using namespace VelmoraVideoMedia;

namespace {

constexpr float kLineWidth = 1.5f;  // pixels

// One less than the hardware has, within 1 to 4. An unknown count is reported as 0 and still gives
// 1.
int Workers() {
  return std::clamp(static_cast<int>(std::thread::hardware_concurrency()) - 1, 1, 4);
}

}  // namespace

// One source of the picture. It keeps what it needs for the next one. Each has its own place, so all of them
// can be drawn side by side.
struct VideoSynthRender::Field {
  void DrawTrace(Frame& canvas, const MatrixCell& cell, const VideoSynthWaveformBuffer& wave, float speed,
                 MatrixColour colour) {
    // A read that fails leaves mWave alone, so the previous trace is drawn again.
    wave.Read(mWave, 0, true, speed);
    mPainter.Draw(canvas, cell, mWave, colour, kLineWidth);
  }

  // Gives an error, or nothing.
  std::string DrawFilm(Frame& canvas, const MatrixCell& cell, const Source& source) {
    std::string error;
    if (!Open(source.videoPath, cell, error)) return error.empty() ? "Could not open video." : error;
    const double place = source.videoStart + std::max(source.videoEnd - source.videoStart, 0.0) *
                                                 std::clamp(source.playhead, 0.0, 1.0);
    const double moment = mReader->GetInfo().SourceSecondsForAudioNorm(place);
    // A playhead that stands still asks for the same moment again and needs no decoding. Open
    // empties mPicture when it changes the reader, which forces a read.
    if (moment != mMoment || !mPicture.IsWellFormed()) {
      if (!mReader->ReadFrame(moment, mPicture, error) || !mPicture.IsWellFormed())
        return error.empty() ? "Could not decode video." : error;
      mMoment = moment;
    }
    return mCover.Put(mPicture, canvas, cell) ? "" : "Could not draw video.";
  }

  void Close() {
    const std::lock_guard lock(mMutex);
    mReader = nullptr;
    mPath.clear();
  }
  void Stop() {
    const std::lock_guard lock(mMutex);
    mIsStopped = true;
    if (mReader) mReader->Stop();
  }

 private:
  // In the size that covers the cell, so that nothing is scaled twice.
  bool Open(const std::string& path, const MatrixCell& cell, std::string& error) {
    if (path != mPath) {
      Close();
      // Made only to learn the film's own size, from which the wanted size is computed; it is
      // released at the end of this block.
      const auto reader = CreateReader(path, error, 0, false);
      if (!reader) return false;
      mPath = path;
      mFull = reader->GetInfo();
    }
    constexpr double kHair = 1e-6;  // that rounding adds
    const double side = CoverScale(cell, mFull.width, mFull.height) * std::max(mFull.width, mFull.height);
    // A side of 720.0000001 gives 720, not 721.
    const int longest = static_cast<int>(std::ceil(side - kHair));
    if (mReader && longest == mLongest) return true;
    auto reader = CreateReader(path, error, longest, false);
    const std::lock_guard lock(mMutex);
    // The reader was made without the lock, so Stop may have come meanwhile, when it couldn't
    // reach this one yet. The stop is passed on here.
    if (reader && mIsStopped) reader->Stop();
    mReader = std::move(reader);
    mLongest = longest;
    mPicture = {};
    return mReader != nullptr;
  }

  std::string mPath;
  Info mFull;  // of the film in its own size
  int mLongest = 0;
  std::mutex mMutex;  // for changing the reader and stopping it
  std::unique_ptr<Reader> mReader;
  bool mIsStopped = false;
  Frame mPicture;
  double mMoment = 0;  // that it was read for
  CellCover mCover;

  VideoSynthWaveformBuffer::Snapshot mWave;
  TracePainter mPainter;
};

VideoSynthRender::VideoSynthRender(const std::filesystem::path& path, int width, int height,
                                   double sampleRate, const VideoSynthWaves& waves)
    : mWaves(waves),
      mWriter(CreateWriter(path, width, height, kFps, sampleRate, 2, mError)),
      mCanvas{width, height, 0, std::vector<uint8_t>(size_t(width) * height * 4)},
      mWorkers("film fields", Workers()) {
  for (auto& field : mFields) field = std::make_unique<Field>();
}
VideoSynthRender::~VideoSynthRender() = default;

void VideoSynthRender::Stop() {
  // Set before the readers are stopped, so that film jobs that begin later do nothing.
  mIsStopped = true;
  for (const auto& field : mFields) field->Stop();
}

bool VideoSynthRender::Compose(const Scene& scene) {
  if (!mWriter || mIsStopped) return false;
  ClearMatrix(mCanvas);
  const auto count =
      std::count_if(scene.sources.begin(), scene.sources.end(), [](const auto& s) { return s.active; }) +
      std::count_if(scene.audioTracks.begin(), scene.audioTracks.end(),
                    [](const auto& s) { return s.enabled; });
  const std::vector<MatrixCell> cells = MatrixCells(static_cast<int>(count), mCanvas.width, mCanvas.height);
  std::array<std::string, VideoSynthWaves::kBlocks> errors;
  auto cell = cells.begin();
  for (int b = 0; b < VideoSynthWaves::kBlocks; ++b) {
    Field& field = *mFields[b];
    const Source& source = scene.sources[b];
    // A block that shows no film gives up its reader. The field has no job yet in this call, so it
    // can be changed here.
    if (!source.active || source.videoPath.empty()) field.Close();
    if (!source.active) continue;
    // `*cell++` is evaluated here, not in the job, so cells are given out in order. `scene` and
    // `errors` are held by reference and must outlive the jobs.
    mWorkers.Post([this, &field, &source, &error = errors[b], &wave = mWaves.blocks[b], cell = *cell++] {
      if (source.videoPath.empty()) {
        field.DrawTrace(mCanvas, cell, wave, source.speed, kBlockTrace);
      } else if (!mIsStopped) {
        error = field.DrawFilm(mCanvas, cell, source);
      }
    });
  }
  for (int t = 0; t < VideoSynthWaves::kTracks; ++t) {
    if (!scene.audioTracks[t].enabled) continue;
    mWorkers.Post([this, &field = *mFields[VideoSynthWaves::kBlocks + t], &wave = mWaves.tracks[t],
                   speed = scene.audioTracks[t].speed,
                   cell = *cell++] { field.DrawTrace(mCanvas, cell, wave, speed, kTrackTrace); });
  }
  mWorkers.Finish();
  // Looked at before the errors: a reader that was stopped may fail, and that is nothing to tell
  // the user.
  if (mIsStopped) return false;
  for (int b = 0; b < VideoSynthWaves::kBlocks; ++b) {
    if (errors[b].empty()) continue;
    mError = "OSC " + std::to_string(b + 1) + ": " + errors[b];
    return false;
  }
  return true;
}

// The picture goes first: if it isn't accepted, no sound is appended.
bool VideoSynthRender::Append(int64_t picture, int64_t firstFrame, const float* samples, int frames) {
  return !mIsStopped && mWriter &&
         mWriter->AppendVideoFrame(mCanvas, picture, mError) == AppendResult::Accepted &&
         mWriter->AppendAudio(samples, frames, firstFrame, mError) == AppendResult::Accepted;
}

bool VideoSynthRender::Finish() {
  return !mIsStopped && mWriter && mWriter->Finish(mError);
}
