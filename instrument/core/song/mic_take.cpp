/*
 * Turns the microphone's input into clips that lie where the song was when they were sung. Capture
 * matches each frame with the beat played mDelay frames before and pushes it, marked with the
 * number of its stretch, into a queue. Work, on the worker, writes the frames to files and makes a
 * clip of each file that it closes. Drain hands over the clips and the latest message, and Finish
 * waits until the queue is empty and, once nothing runs, the file is closed.
 */
#include "instrument/core/song/mic_take.h"

#include <chrono>
#include <cmath>
#include <thread>
#include <utility>

namespace {

constexpr auto kTick = std::chrono::milliseconds(20);
constexpr int kQuietTicks = 10;   // the last frames come later than the state says that a take ends
constexpr int kLastTicks = 75;    // the first ones, too: as late as a device may be
constexpr double kBefore = 0.25;  // seconds that are kept of what was sung before a clip begins

constexpr char kNotSaved[] =
    "Could not save the microphone take to User Samples. Check available disk space and folder permissions.";
constexpr char kFull[] =
    "The microphone take can't go on: the disk is full. What was sung until now is kept.";
constexpr char kTooFast[] =
    "Mic recording stopped because input arrived faster than it could be saved. The captured portion was "
    "kept.";

}  // namespace

// The revision moves on only for the call that really switched it off, so repeated calls don't
// count twice.
void MicTake::Disarm() {
  if (mState.mMicArmed.exchange(false)) ++mState.mRecordRevision;
}

void MicTake::Lose() {
  mOverflow = true;
  Disarm();
}

// The beat may be off by half a frame at most. A jump in the song fails here; a change of tempo
// passes and fails only in GoesOn.
bool MicTake::IsNext(const Stretch& next) const {
  return mCaptured.number > 0 && next.revision == mCaptured.revision &&
         next.sampleRate == mCaptured.sampleRate &&
         std::fabs(next.beat - mNextBeat) <= next.beatsPerFrame / 2;
}

bool MicTake::GoesOn(const Stretch& next) const {
  return IsNext(next) && std::fabs(next.beatsPerFrame - mCaptured.beatsPerFrame) <= 1e-12;
}

// With a delay of 480, frame 1000 answers what was played at frame 520. Only frames from mBegin up
// to mEnd have beats of this recording.
MicTake::Played MicTake::Answered(int64_t frame) const {
  const int64_t played = frame - mDelay;
  return played >= mBegin && played < mEnd ? mBeats[played % kRemembered] : Played{};
}

// Another tempo only goes on where the last one ended.
bool MicTake::Begin(Stretch next, int64_t frame) {
  // At 48000 Hz this is 12000 frames. The cap leaves a quarter of the ring for the buffer that
  // Capture has already stored in it.
  const auto most = std::min(static_cast<int64_t>(kBefore * next.sampleRate), int64_t{kRemembered * 3 / 4});
  next.before = IsNext(next) ? 0 : static_cast<int>(std::min(most, frame - mHeardSince));
  next.number = mCaptured.number + 1;
  // The stretch goes in before its frames, as TakeFrames looks for it when it meets the first
  // frame with the new number.
  if (!mStretches.Push(next)) return false;
  mCaptured = next;
  for (int64_t f = frame - next.before; f < frame; ++f) {
    const Frame& heard = mHeard[f % kRemembered];
    if (!mFrames.Push({heard.left, heard.right, next.number})) return false;
  }
  return true;
}

// Who sings to the song hears it later than it is played, and the voice needs its time, too.
void MicTake::Capture(const Buffer& buffer) {
  if (!buffer.left || buffer.delay < 0) return Restart();
  const bool isOn = buffer.beats && mState.mMicArmed && mState.mSeqRecording && !mState.mCountInActive;
  const int64_t start = mNow;
  mNow += buffer.frames;
  for (int i = 0; i < buffer.frames; ++i)
    mHeard[(start + i) % kRemembered] = {buffer.left[i], buffer.right[i]};
  if (isOn) {
    if (!std::exchange(mIsOn, true)) mBegin = start;
    // Stays as it is once recording stops, so that late frames still belong to the revision they
    // were sung in.
    mRecorded = {.sampleRate = buffer.sampleRate,
                 .revision = mState.mRecordRevision,
                 .installs = mState.mForcedInstalls};
    for (int i = 0; i < buffer.frames; ++i)
      mBeats[(start + i) % kRemembered] = {buffer.beats[i], buffer.beatsPerFrame};
    mEnd = mNow;
  }
  mIsOn = isOn;
  // Input is taken for mDelay frames after the recording's end: if it ended at frame 10000 with a
  // delay of 480, up to frame 10480.
  if (start - mDelay >= mEnd) return;
  // What is measured swings, though the way stays the same: a take keeps the delay that it began with.
  if (start == mBegin) mDelay = std::clamp(buffer.delay, 0, kRemembered - buffer.frames);
  Stretch now = mRecorded;
  for (int i = 0; i < buffer.frames; ++i) {
    const Played answered = Answered(start + i);
    if (answered.beat < 0) continue;
    now.beat = answered.beat;
    now.beatsPerFrame = answered.beatsPerFrame;
    if (!GoesOn(now) && !Begin(now, start + i)) return Lose();
    mNextBeat = now.beat + now.beatsPerFrame;
    if (!mFrames.Push({buffer.left[i], buffer.right[i], mCaptured.number})) return Lose();
  }
}

void MicTake::Follow() {
  mWorker.Post([this] { Work(); });
}

std::vector<velmora_seq::Item> MicTake::Drain(double tempo, std::string& message) {
  std::lock_guard lock(mMutex);
  if (!mMessage.empty()) message = std::exchange(mMessage, {});
  if (mOverflow.exchange(false)) message = kTooFast;
  mHasNews = false;
  std::vector<velmora_seq::Item> clips;
  for (Sung& sung : std::exchange(mSung, {})) {
    velmora_seq::KeepOnBeat(sung.clip, sung.tempo, tempo);
    clips.push_back(std::move(sung.clip));
  }
  return clips;
}

void MicTake::Finish() const {
  while (mFrames.Size() > 0 || (mIsBusy && !IsRunning())) std::this_thread::sleep_for(kTick);
}

void MicTake::Work() {
  for (int quiet = 0, off = 0;; ++quiet) {
    if (mFrames.Size() > 0) {
      // Set before frames are popped; otherwise Finish could find the queue empty while they
      // aren't written yet.
      mIsBusy = true;
      TakeFrames();
      quiet = 0;
    }
    off = mState.mMicArmed ? 0 : off + 1;
    if (quiet >= kQuietTicks || mEnds) {
      // While the song runs on under the same revision, a pause in the input leaves the file open.
      if (!IsRunning() || mState.mRecordRevision != mStretch.revision || mEnds) Close();
      if (!mIsOpen && (off > kLastTicks || mEnds)) break;
    }
    mIsBusy = mIsOpen;
    std::this_thread::sleep_for(kTick);
  }
  mIsBusy = false;
}

void MicTake::TakeFrames() {
  Frame frame;
  // Takes only what waits now, so the loop ends even while Capture goes on pushing.
  for (size_t waiting = mFrames.Size(); waiting > 0 && mFrames.Pop(frame); --waiting) {
    if (frame.stretch != mStretch.number) {
      // What is left belongs to the old stretch and must be written and closed while mStretch
      // still has its tempo and revision.
      Write();
      Close();
      while (mStretch.number != frame.stretch && mStretches.Pop(mStretch))
        mBeat = mStretch.beat - mStretch.before * mStretch.beatsPerFrame;
    }
    mSamples.insert(mSamples.end(), {frame.left, frame.right});
    if (mSamples.size() == 2 * GrowingWav::kLongestPiece) Write();
  }
  Write();
}

void MicTake::Write() {
  const uint64_t frames = mSamples.size() / 2;
  // A full file becomes a clip of its own, and Open starts the next one at mBeat, where it ended.
  if (mIsOpen && mFile.IsFull()) Close();
  if (frames > 0 && mStretch.revision != mFailed && (mIsOpen || Open()) &&
      !mFile.Write(mSamples.data(), frames)) {
    // Asked before Close, which finishes or removes the file.
    const bool isAnyKept = mFile.Frames() > 0;
    Close();
    Fail(isAnyKept ? kFull : kNotSaved);
  }
  // Moves on even when frames were dropped after a failure, so that mBeat stays in step with the
  // input.
  mBeat += static_cast<double>(frames) * mStretch.beatsPerFrame;
  mSamples.clear();
}

bool MicTake::Open() {
  static std::atomic<int> sTakes{0};
  const auto now = std::chrono::system_clock::now().time_since_epoch() / std::chrono::microseconds(1);
  const std::string name = "Mic_SC_" + std::to_string(now) + "_" + std::to_string(sTakes++) + ".wav";
  mFirstBeat = mBeat;
  mInstalls = mStretch.installs;
  mIsOpen = mFile.Open(mFolder / name, mStretch.sampleRate);
  if (!mIsOpen) Fail(kNotSaved);
  return mIsOpen;
}

// What was kept from before the start stays in the file but is hidden by the offset. If the
// stretch begins at beat 8 and the file at 7.5, a file of 4.5 beats gives a clip at 8 with length
// 4 and offset 0.5. If nothing is left beyond the hidden part, the file is removed.
void MicTake::Close() {
  if (!std::exchange(mIsOpen, false)) return;
  const double hidden = std::max(mStretch.beat - mFirstBeat, 0.0);  // beats
  const double length = static_cast<double>(mFile.Frames()) * mStretch.beatsPerFrame - hidden;
  if (length < mStretch.beatsPerFrame / 2) return mFile.Remove();
  const auto path = mFile.Finish();
  if (!path) return Fail(kNotSaved);
  if (mStretch.installs != mState.mForcedInstalls) return;  // it belongs to a song that is gone
  velmora_seq::Item clip;
  clip.start = static_cast<float>(mFirstBeat + hidden);
  clip.length = static_cast<float>(length);
  clip.sourceOffset = static_cast<float>(hidden);
  clip.samplePath = path->string();
  std::lock_guard lock(mMutex);
  mSung.push_back({std::move(clip), mStretch.Tempo()});
  mHasNews = true;
}

void MicTake::Fail(const char* message) {
  {
    std::lock_guard lock(mMutex);
    mMessage = message;
    mHasNews = true;
  }
  // Makes Write drop the frames of this revision that are still queued, instead of trying to open
  // another file.
  mFailed = mStretch.revision;
  Disarm();
}
