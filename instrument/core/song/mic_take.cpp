#include "instrument/core/song/mic_take.h"

#include <chrono>
#include <cmath>
#include <thread>
#include <utility>

namespace {

constexpr auto kTick = std::chrono::milliseconds(20);
constexpr int kQuietTicks = 10;  // the last frames come later than the state says that a take ends
constexpr int kLastTicks = 75;   // the first ones, too: as late as a device may be

constexpr char kNotSaved[] =
    "Could not save the microphone take to User Samples. Check available disk space and folder permissions.";
constexpr char kFull[] =
    "The microphone take can't go on: the disk is full. What was sung until now is kept.";
constexpr char kTooFast[] =
    "Mic recording stopped because input arrived faster than it could be saved. The captured portion was "
    "kept.";

}  // namespace

void MicTake::Disarm() {
  if (mState.mMicArmed.exchange(false)) ++mState.mRecordRevision;
}

void MicTake::Lose() {
  mOverflow = true;
  Disarm();
}

bool MicTake::GoesOn(const Stretch& next) const {
  return mCaptured.number > 0 && next.revision == mCaptured.revision &&
         next.sampleRate == mCaptured.sampleRate &&
         std::fabs(next.beatsPerFrame - mCaptured.beatsPerFrame) <= 1e-12 &&
         std::fabs(next.beat - mNextBeat) <= next.beatsPerFrame / 2;
}

double MicTake::BeatAnswered(int64_t frame) const {
  const int64_t played = frame - mDelay;
  return played >= mBegin && played < mEnd ? mBeats[played % kRemembered] : -1;
}

// Who sings to the song hears it later than it is played, and the voice needs its time, too.
void MicTake::Capture(const Buffer& buffer) {
  if (!buffer.left || buffer.delay < 0) return Restart();
  const bool isOn = buffer.beats && mState.mMicArmed && mState.mSeqRecording && !mState.mCountInActive;
  const int64_t start = mNow;
  mNow += buffer.frames;
  if (isOn) {
    if (!std::exchange(mIsOn, true)) mBegin = start;
    mRecorded = {.beatsPerFrame = buffer.beatsPerFrame,
                 .sampleRate = buffer.sampleRate,
                 .revision = mState.mRecordRevision,
                 .installs = mState.mForcedInstalls};
    for (int i = 0; i < buffer.frames; ++i) mBeats[(start + i) % kRemembered] = buffer.beats[i];
    mEnd = mNow;
  }
  mIsOn = isOn;
  if (start - mDelay >= mEnd) return;
  // What is measured swings, though the way stays the same: a take keeps the delay that it began with.
  if (start == mBegin) mDelay = std::clamp(buffer.delay, 0, kRemembered - buffer.frames);
  Stretch now = mRecorded;
  for (int i = 0; i < buffer.frames; ++i) {
    now.beat = BeatAnswered(start + i);
    if (now.beat < 0) continue;
    if (!GoesOn(now)) {
      now.number = mCaptured.number + 1;
      if (!mStretches.Push(now)) return Lose();
      mCaptured = now;
    }
    mNextBeat = now.beat + now.beatsPerFrame;
    if (!mFrames.Push({buffer.left[i], buffer.right[i], mCaptured.number})) return Lose();
  }
}

void MicTake::Follow() {
  mWorker.Post([this] { Work(); });
}

std::vector<velmora_seq::Item> MicTake::Drain(std::string& message) {
  std::lock_guard lock(mMutex);
  if (!mMessage.empty()) message = std::exchange(mMessage, {});
  if (mOverflow.exchange(false)) message = kTooFast;
  mHasNews = false;
  return std::exchange(mClips, {});
}

void MicTake::Finish() const {
  while (mFrames.Size() > 0 || (mIsBusy && !IsRunning())) std::this_thread::sleep_for(kTick);
}

void MicTake::Work() {
  for (int quiet = 0, off = 0;; ++quiet) {
    if (mFrames.Size() > 0) {
      mIsBusy = true;
      TakeFrames();
      quiet = 0;
    }
    off = mState.mMicArmed ? 0 : off + 1;
    if (quiet >= kQuietTicks || mEnds) {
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
  for (size_t waiting = mFrames.Size(); waiting > 0 && mFrames.Pop(frame); --waiting) {
    if (frame.stretch != mStretch.number) {
      Write();
      Close();
      while (mStretch.number != frame.stretch && mStretches.Pop(mStretch)) mBeat = mStretch.beat;
    }
    mSamples.insert(mSamples.end(), {frame.left, frame.right});
    if (mSamples.size() == 2 * GrowingWav::kLongestPiece) Write();
  }
  Write();
}

void MicTake::Write() {
  const uint64_t frames = mSamples.size() / 2;
  if (mIsOpen && mFile.IsFull()) Close();
  if (frames > 0 && mStretch.revision != mFailed && (mIsOpen || Open()) &&
      !mFile.Write(mSamples.data(), frames)) {
    const bool isAnyKept = mFile.Frames() > 0;
    Close();
    Fail(isAnyKept ? kFull : kNotSaved);
  }
  mBeat += static_cast<double>(frames) * mStretch.beatsPerFrame;
  mSamples.clear();
}

bool MicTake::Open() {
  static std::atomic<int> sTakes{0};
  const auto now = std::chrono::system_clock::now().time_since_epoch() / std::chrono::microseconds(1);
  const std::string name = "Mic_SC_" + std::to_string(now) + "_" + std::to_string(sTakes++) + ".wav";
  mFirstBeat = mBeat;
  mIsOpen = mFile.Open(mFolder / name, mStretch.sampleRate);
  if (!mIsOpen) Fail(kNotSaved);
  return mIsOpen;
}

void MicTake::Close() {
  if (!std::exchange(mIsOpen, false)) return;
  if (mFile.Frames() == 0) return mFile.Remove();
  const auto frames = static_cast<double>(mFile.Frames());
  const auto path = mFile.Finish();
  if (!path) return Fail(kNotSaved);
  if (mStretch.installs != mState.mForcedInstalls) return;  // it belongs to a song that is gone
  velmora_seq::Item clip;
  clip.start = static_cast<float>(mFirstBeat);
  clip.length = static_cast<float>(frames * mStretch.beatsPerFrame);
  clip.samplePath = path->string();
  std::lock_guard lock(mMutex);
  mClips.push_back(std::move(clip));
  mHasNews = true;
}

void MicTake::Fail(const char* message) {
  {
    std::lock_guard lock(mMutex);
    mMessage = message;
    mHasNews = true;
  }
  mFailed = mStretch.revision;
  Disarm();
}
