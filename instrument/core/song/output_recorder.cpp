#include "instrument/core/song/output_recorder.h"

#include <algorithm>
#include <chrono>
#include <ctime>
#include <thread>

namespace {

constexpr double kFifoSeconds = 20;  // that the disk may take a break
constexpr uint64_t kPiece = 65536;   // frames
constexpr float kLoudest = 0.98f;

std::string NameByTime() {
  const std::time_t now = std::time(nullptr);
  std::tm local{};
  localtime_r(&now, &local);
  char name[64];
  std::strftime(name, sizeof name, "record_%Y%m%d_%H%M%S.wav", &local);
  return name;
}

}  // namespace

OutputRecording::OutputRecording(double sampleRate) : mSampleRate(sampleRate > 0 ? sampleRate : 44100) {
  mFifo.Init(static_cast<uint64_t>(kFifoSeconds * mSampleRate));
}

OutputRecorder::~OutputRecorder() {
  if (const auto last = mLast.lock()) last->End();
}

std::shared_ptr<OutputRecording> OutputRecorder::Begin(double sampleRate) {
  std::vector<Recording> unsaved;
  {
    std::lock_guard lock(mSaving);
    std::swap(unsaved, mUnsaved);
  }
  for (const Recording& recording : unsaved) mWorker.Post([this, recording] { Save(recording); });

  auto recording = std::make_shared<OutputRecording>(sampleRate);
  mLast = recording;
  mWorker.Post([this, recording] {
    Follow(*recording);
    Save(recording);
  });
  return recording;
}

// Brings the sound to the disk while it comes.
void OutputRecorder::Follow(OutputRecording& recording) {
  std::string error;
  std::error_code ignored;
  std::filesystem::create_directories(mFolder, ignored);
  bool keeps = recording.mSound.Open(mFolder) ||
               recording.mSound.Open(std::filesystem::temp_directory_path(ignored), &error);
  std::vector<float> samples;
  for (bool ended = false; !ended;) {
    ended = recording.mEnded.load(std::memory_order_acquire);
    while (recording.mFifo.PopAvailableInterleaved(samples, kPiece) > 0) {
      if (!keeps) continue;
      keeps = recording.mSound.Add(samples.data(), samples.size() / 2);
      if (!keeps) mTell("The recording can't go on: the disk is full. What was recorded until now is kept.");
    }
    if (!ended) std::this_thread::sleep_for(std::chrono::milliseconds(20));
  }
  if (!error.empty()) mTell(error);
}

void OutputRecorder::Save(const Recording& recording) {
  if (recording->mSound.Frames() == 0) return;
  std::lock_guard lock(mSaving);
  const std::string error = Write(*recording);
  if (error.empty()) return;
  mUnsaved.push_back(recording);
  mTell(error + " The recording is kept until Velmora closes: make room and press record again.");
}

std::string OutputRecorder::Write(OutputRecording& recording) const {
  const uint64_t frames = recording.mSound.Frames();
  const uint64_t most = WavWriter::MaximumFrames(WavFormat::Pcm16, 2);
  for (uint64_t at = 0; at < frames; at += most) {
    WavWriter file;
    file.Open(FreePath(mFolder / NameByTime()), WavFormat::Pcm16, 2, recording.mSampleRate);
    if (!recording.mSound.Write(file, at, std::min(frames, at + most), kLoudest) && file.Error().empty())
      return "The recording can't be read again.";
    if (!file.Close()) return file.Error();
  }
  return {};
}
