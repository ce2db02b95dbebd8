/*
 * Brings what the device plays to the disk and makes a levelled WAV file of it.
 * OutputRecording::Write holds the own sound back until the voice has answered, and pushes both
 * into a FIFO. On the worker, Follow empties it into growing parts, and Save levels these into the
 * final file and removes them. mStopped asks for the end, mEnded says that the last frame has been
 * pushed, and mCutShort reports back that the worker gave up. Parts that an earlier run left
 * behind go through the same Save.
 */
#include "instrument/core/song/output_recorder.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <thread>
#include <utility>

#include "support/files.h"
#include "support/names_by_time.h"

namespace fs = std::filesystem;

namespace {

constexpr double kFifoSeconds = 20;  // that the disk may take a break
constexpr uint64_t kPiece = GrowingWav::kLongestPiece;
constexpr float kLoudest = 0.98f;
constexpr int kLongestDelay = 65536;  // frames
constexpr int kPatience = 50;         // ticks that a voice may be late; its device may have gone

// Calls `use` with one piece after the other, until it gives false. False when one can't be read either.
template <class Parts, class F>
bool ReadAll(const Parts& parts, F&& use) {
  std::vector<float> samples(2 * kPiece);
  for (const GrowingWav& part : parts) {
    for (uint64_t at = 0; at < part.Frames(); at += kPiece) {
      const uint64_t frames = std::min(kPiece, part.Frames() - at);
      if (!part.Read(at, samples.data(), frames) || !use(samples.data(), frames)) return false;
    }
  }
  return true;
}

}  // namespace

// The ring needs one slot more than the delay, because a frame is stored before the one that is
// mDelay older is read. All memory is taken here, so that Write needs none on the audio thread.
OutputRecording::OutputRecording(double sampleRate, int voiceDelay)
    : mSampleRate(sampleRate > 0 ? sampleRate : 44100),
      mDelay(std::clamp(voiceDelay, 0, kLongestDelay)),
      mWaiting(mDelay + 1) {
  mFifo.Init(Room());
}

// mNow counts all frames that pass, mPlayed only those before the stop. With a delay of 3, own
// frame 0 leaves together with the voice of frame 3. If the stop comes after 100 frames, the
// recording ends when mNow reaches 103.
void OutputRecording::Write(const double* left, const double* right, int frames, const float* const* voice) {
  constexpr int kFew = 256;
  std::array<double, kFew> out[2];
  int count = 0;
  const auto push = [&] {
    mFifo.TryPush(out[0].data(), out[1].data(), count);
    // Frames that found no room in the FIFO are counted, too. That is how Follow notices a gap.
    mFrames.fetch_add(count, std::memory_order_relaxed);
    count = 0;
  };
  const auto room = static_cast<int64_t>(mWaiting.size());
  for (int i = 0; i < frames; ++i) {
    if (!mStopped.load(std::memory_order_relaxed)) mWaiting[mPlayed++ % room] = {left[i], right[i]};
    const int64_t answered = mNow++ - mDelay;
    if (answered < 0) continue;
    // The last own frame has its answer; what the voice brings after it isn't recorded.
    if (answered >= mPlayed) break;
    for (int c = 0; c < 2; ++c) out[c][count] = mWaiting[answered % room][c] + (voice ? voice[c][i] : 0);
    if (++count == kFew) push();
  }
  push();
  // Set after the last push, with release: whoever reads it as true finds all frames in the FIFO.
  if (mStopped.load(std::memory_order_relaxed) && mNow - mDelay >= mPlayed)
    mEnded.store(true, std::memory_order_release);
}

// mStopped has to be set first, as Write would read the null pointers otherwise. The empty Write
// ends the recording at once if no answer is due; else later calls of Write do.
void OutputRecording::Stop() {
  mStopped = true;
  Write(nullptr, nullptr, 0);
}

// mDelay frames without a voice push out whatever still waits. A second call adds nothing, because
// the first frame already breaks off.
void OutputRecording::End() {
  mStopped = true;
  Write(nullptr, nullptr, static_cast<int>(mDelay));
}

uint64_t OutputRecording::Room() const {
  return static_cast<uint64_t>(kFifoSeconds * mSampleRate);
}

// Without an end, Follow would go on waiting for frames, and the worker would never be done.
OutputRecorder::~OutputRecorder() {
  if (const auto last = mLast.lock()) last->End();
}

std::shared_ptr<OutputRecording> OutputRecorder::Begin(double sampleRate, int voiceDelay) {
  SaveWhatIsLeft();
  auto recording = std::make_shared<OutputRecording>(sampleRate, voiceDelay);
  mLast = recording;
  // The task shares the recording, so it lives until Follow has returned, even if the player lets
  // go of it earlier.
  mWorker.Post([this, recording] { Follow(*recording); });
  return recording;
}

// Brings the sound to the disk while it comes, until it ends or can't be kept whole.
void OutputRecorder::Follow(OutputRecording& recording) {
  Parts parts;
  bool keeps = true;
  uint64_t taken = 0;
  std::vector<float> samples;
  int quiet = 0;
  for (bool ended = false; keeps && !ended;) {
    // mEnded is read before the FIFO is emptied, so the last round still takes everything. If the
    // voice stays away after a stop, about 50 rounds of 20 ms without a frame end it, roughly a
    // second.
    ended = recording.mEnded.load(std::memory_order_acquire) || (recording.mStopped && ++quiet > kPatience);
    while (keeps && recording.mFifo.PopAvailableInterleaved(samples, kPiece) > 0) {
      quiet = 0;
      taken += samples.size() / 2;
      // Fails as soon as more than Room() frames were waiting before a full piece was taken. With
      // room for 960000, one frame too many is enough, and the file would have a gap there.
      const auto isInTime = [&] { return recording.mFrames + kPiece <= taken + recording.Room(); };
      keeps = Add(parts, samples, recording.mSampleRate) && (isInTime() || Fail("the disk is too slow"));
    }
    if (keeps && !ended) std::this_thread::sleep_for(std::chrono::milliseconds(20));
  }
  recording.mCutShort = !keeps;
  if (!parts.empty()) Save(parts, keeps ? End::kWanted : End::kCutShort);
}

bool OutputRecorder::Fail(const std::string& reason) {
  mTell("The recording can't go on: " + reason + ". What was recorded until now is kept.");
  return false;
}

bool OutputRecorder::Add(Parts& parts, std::vector<float>& samples, double sampleRate) {
  if (parts.empty() || parts.back().IsFull()) {
    GrowingWav& next = parts.emplace_back(mLongestPart);
    std::string error;
    // Later parts take the name of the first, not that of the time at which they begin.
    const std::string name =
        parts.size() > 1 ? parts.front().Target().filename().string() : NameByTime("record_", ".wav");
    if (!next.Open(mFolders.recordings / name, sampleRate) &&
        !next.Open(mFolders.spare / name, sampleRate, &error)) {
      // A part that was never opened mustn't get to Save. Earlier ones are still saved by Follow.
      parts.pop_back();
      mTell(error + " Nothing is recorded from now on.");
      return false;
    }
  }
  return parts.back().Write(samples.data(), samples.size() / 2) || Fail("the disk is full");
}

// Where it can't be levelled for want of room, it stays as it is: that needs none.
void OutputRecorder::Save(Parts& parts, End end) {
  std::lock_guard lock(mSaving);
  const fs::path target = parts.front().Target();
  const bool isEmpty =
      std::all_of(parts.begin(), parts.end(), [](const auto& part) { return !part.Frames(); });
  fs::path file;
  const std::string error = isEmpty ? "" : Level(parts, file);
  if (error.empty()) {
    if (end != End::kCrash) ShowSaved(file);
    for (GrowingWav& part : parts) part.Remove();
    if (end == End::kCrash && !isEmpty)
      mTell("A recording that was cut short is saved as \"" + target.filename().string() + "\".");
    return;
  }
  bool stays = target.parent_path() == mFolders.recordings;
  // Once one fails, the rest aren't finished either. Unfinished parts are what SaveWhatIsLeft
  // looks for.
  for (GrowingWav& part : parts) stays = stays && part.Finish();
  if (stays && end == End::kCutShort) return ShowSaved(target);
  mTell(error +
        (stays ? " The recording is kept as loud as it was played."
               : " The recording is kept and will be saved when you press record again, or start Velmora "
                 "again."));
}

void OutputRecorder::ShowSaved(const fs::path& file) {
  const std::lock_guard saved(mSavedMutex);
  mSaved = file;
}

fs::path OutputRecorder::TakeSaved() {
  const std::lock_guard saved(mSavedMutex);
  return std::exchange(mSaved, {});
}

std::string OutputRecorder::Level(const Parts& parts, fs::path& file) const {
  float peak = 0;
  const bool readable = ReadAll(parts, [&](const float* samples, uint64_t frames) {
    for (uint64_t i = 0; i < 2 * frames; ++i) peak = std::max(peak, std::fabs(samples[i]));
    return true;
  });
  // A peak of 0.5 gives 1.96, one of 1.4 gives 0.7. Silence isn't divided by.
  const float gain = peak > 0 ? kLoudest / peak : 1;

  WavWriter wav;
  const auto open = [&] {
    file = FreePath(mFolders.recordings / parts.front().Target().filename());
    return wav.Open(file, WavFormat::Pcm16, 2, parts.front().SampleRate());
  };
  const uint64_t most = WavWriter::MaximumFrames(WavFormat::Pcm16, 2);
  const auto write = [&](const float* samples, uint64_t frames) {
    // A piece that doesn't fit begins another file under a free name, and `file` then names the
    // newest.
    if (wav.FramesWritten() + frames > most && !(wav.Close() && open())) return false;
    return wav.Write(samples, frames, gain);
  };
  // The parts are removed once this succeeds, so a failing Close has to count as well.
  if (readable && open() && ReadAll(parts, write) && wav.Close()) return {};
  return wav.Error().empty() ? "The recording can't be read again." : wav.Error();
}

void OutputRecorder::SaveWhatIsLeft() {
  mWorker.Post([this] {
    SaveLeftRecordings(mFolders.recordings);
    SaveLeftRecordings(mFolders.spare);
    SaveLeftTakes();
  });
}

void OutputRecorder::SaveLeftRecordings(const fs::path& folder) {
  Parts parts;
  for (const fs::path& left : LastingFile::FindLeft(folder)) {
    if (!parts.emplace_back(mLongestPart).OpenLeft(left)) {
      parts.pop_back();
      continue;
    }
    // A full part is kept for the next round: full, full and short become one recording. This
    // relies on the order in which FindLeft gives them.
    if (parts.back().IsFull()) continue;  // it went on in the next one
    Save(parts, End::kCrash);
    parts.clear();
  }
  // The last one found was full, and nothing followed it.
  if (!parts.empty()) Save(parts, End::kCrash);
}

void OutputRecorder::SaveLeftTakes() {
  for (const fs::path& left : LastingFile::FindLeft(mFolders.takes)) {
    GrowingWav take;
    if (!take.OpenLeft(left)) continue;
    if (take.Frames() == 0)
      take.Remove();
    else if (const auto path = take.Finish())
      mTell("A take of the microphone that was cut short is saved as \"" + path->filename().string() +
            "\" in User Samples.");
  }
}
