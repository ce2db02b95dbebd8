#include "instrument/media/video_synth_render.h"

#include <algorithm>
#include <cmath>
#include <thread>
#include <utility>
#include <vector>

extern "C" {
#include <libswscale/swscale.h>
}

using namespace VelmoraVideoMedia;

namespace {

constexpr float kLineWidth = 1.5f;  // pixels

int Workers() {
  return std::clamp(static_cast<int>(std::thread::hardware_concurrency()) - 1, 1, 4);
}

int Width(const MatrixCell& cell) {
  return cell.x1 - cell.x0;
}
int Height(const MatrixCell& cell) {
  return cell.y1 - cell.y0;
}

// How much a picture has to grow to cover the cell.
double Cover(const MatrixCell& cell, int width, int height) {
  return std::max(static_cast<double>(Width(cell)) / width, static_cast<double>(Height(cell)) / height);
}

void Fill(Frame& canvas, MatrixColour colour) {
  for (size_t i = 0; i < canvas.pixels.size(); i += 4) {
    canvas.pixels[i] = colour.red;
    canvas.pixels[i + 1] = colour.green;
    canvas.pixels[i + 2] = colour.blue;
    canvas.pixels[i + 3] = 255;
  }
}

}  // namespace

// One source of the picture. It keeps what it needs for the next one. Each has its own place, so all of them
// can be drawn side by side.
struct VideoSynthRender::Field {
  ~Field() { sws_freeContext(mScaler); }

  void DrawTrace(Frame& canvas, const MatrixCell& cell, const VideoSynthWaveformBuffer& wave, float speed,
                 MatrixColour colour) {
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
    if (moment != mMoment || !mPicture.IsWellFormed()) {
      if (!mReader->ReadFrame(moment, mPicture, error) || !mPicture.IsWellFormed())
        return error.empty() ? "Could not decode video." : error;
      mMoment = moment;
    }
    return Put(canvas, cell) ? "" : "Could not draw video.";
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
      const auto reader = CreateReader(path, error, 0, false);
      if (!reader) return false;
      mPath = path;
      mFull = reader->GetInfo();
    }
    constexpr double kHair = 1e-6;  // that rounding adds
    const double side = Cover(cell, mFull.width, mFull.height) * std::max(mFull.width, mFull.height);
    const int longest = static_cast<int>(std::ceil(side - kHair));
    if (mReader && longest == mLongest) return true;
    auto reader = CreateReader(path, error, longest, false);
    const std::lock_guard lock(mMutex);
    if (reader && mIsStopped) reader->Stop();
    mReader = std::move(reader);
    mLongest = longest;
    mPicture = {};
    return mReader != nullptr;
  }

  // The middle of the picture covers the cell.
  bool Put(Frame& canvas, const MatrixCell& cell) {
    const auto copy = [](const uint8_t* from, size_t fromStride, int width, int height, uint8_t* to,
                         size_t toStride) {
      for (int y = 0; y < height; ++y)
        std::copy_n(from + y * fromStride, size_t(width) * 4, to + y * toStride);
    };
    const int wide = Width(cell), high = Height(cell);
    uint8_t* const target = &canvas.pixels[(size_t(cell.y0) * canvas.width + cell.x0) * 4];
    const int spareWidth = mPicture.width - wide, spareHeight = mPicture.height - high;
    // What rounding leaves over isn't worth another scaling.
    const bool fits = spareWidth >= 0 && spareHeight >= 0 && std::min(spareWidth, spareHeight) <= 2;
    const double scale = fits ? 1 : Cover(cell, mPicture.width, mPicture.height);
    const int width = std::clamp(static_cast<int>(std::lround(wide / scale)), 1, mPicture.width);
    const int height = std::clamp(static_cast<int>(std::lround(high / scale)), 1, mPicture.height);
    const size_t left = (mPicture.width - width) / 2, top = (mPicture.height - height) / 2;
    const uint8_t* const source = &mPicture.pixels[(top * mPicture.width + left) * 4];
    if (fits) {
      copy(source, size_t(mPicture.width) * 4, wide, high, target, size_t(canvas.width) * 4);
      return true;
    }
    // The scaler reads and writes whole groups of pixels, beyond the ends of rows.
    const auto room = [](int pixels) { return (pixels + 31) / 16 * 64; };
    const int strides[2] = {room(width), room(wide)};
    mSmall.resize(size_t(strides[0]) * (height + 1));
    mLarge.resize(size_t(strides[1]) * (high + 1));
    copy(source, size_t(mPicture.width) * 4, width, height, mSmall.data(), strides[0]);
    mScaler = sws_getCachedContext(mScaler, width, height, AV_PIX_FMT_RGB0, wide, high, AV_PIX_FMT_RGB0,
                                   SWS_BICUBIC | SWS_FULL_CHR_H_INT | SWS_FULL_CHR_H_INP, nullptr, nullptr,
                                   nullptr);
    const uint8_t* const from[4] = {mSmall.data()};
    uint8_t* const to[4] = {mLarge.data()};
    if (!mScaler || sws_scale(mScaler, from, strides, 0, height, to, strides + 1) != high) return false;
    copy(mLarge.data(), strides[1], wide, high, target, size_t(canvas.width) * 4);
    return true;
  }

  std::string mPath;
  Info mFull;  // of the film in its own size
  int mLongest = 0;
  std::mutex mMutex;  // for changing the reader and stopping it
  std::unique_ptr<Reader> mReader;
  bool mIsStopped = false;
  Frame mPicture;
  double mMoment = 0;  // that it was read for
  SwsContext* mScaler = nullptr;
  std::vector<uint8_t> mSmall, mLarge;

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
  mIsStopped = true;
  for (const auto& field : mFields) field->Stop();
}

bool VideoSynthRender::Compose(const Scene& scene) {
  if (!mWriter || mIsStopped) return false;
  Fill(mCanvas, kMatrixGround);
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
    if (!source.active || source.videoPath.empty()) field.Close();
    if (!source.active) continue;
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
  if (mIsStopped) return false;
  for (int b = 0; b < VideoSynthWaves::kBlocks; ++b) {
    if (errors[b].empty()) continue;
    mError = "OSC " + std::to_string(b + 1) + ": " + errors[b];
    return false;
  }
  return true;
}

bool VideoSynthRender::Append(int64_t picture, int64_t firstFrame, const float* samples, int frames) {
  return !mIsStopped && mWriter &&
         mWriter->AppendVideoFrame(mCanvas, picture, mError) == AppendResult::Accepted &&
         mWriter->AppendAudio(samples, frames, firstFrame, mError) == AppendResult::Accepted;
}

bool VideoSynthRender::Finish() {
  return !mIsStopped && mWriter && mWriter->Finish(mError);
}
