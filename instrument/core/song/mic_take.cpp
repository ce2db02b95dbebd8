#include "instrument/core/song/mic_take.h"

#include <chrono>
#include <cmath>

void MicTake::Disarm() {
  if (mState.mMicArmed.exchange(false)) ++mState.mRecordRevision;
}

void MicTake::Capture(const Buffer& buffer) {
  if (!mState.mMicArmed || !mState.mSeqRecording || mState.mCountInActive) return;
  Frame frame{.beatsPerFrame = buffer.beatsPerFrame,
              .sampleRate = buffer.sampleRate,
              .revision = mState.mRecordRevision,
              .installs = mState.mForcedInstalls};
  for (int i = 0; i < buffer.frames; ++i) {
    if (buffer.beats[i] < 0) continue;
    frame.left = buffer.left[i];
    frame.right = buffer.right[i];
    frame.beat = buffer.beats[i];
    if (mRing.Push(frame)) continue;
    mOverflow = true;
    return Disarm();
  }
}

bool MicTake::GoesOn(const Frame& frame) const {
  return frame.revision == mLast.revision && frame.sampleRate == mLast.sampleRate &&
         std::fabs(frame.beatsPerFrame - mLast.beatsPerFrame) <= 1e-12 &&
         std::fabs(frame.beat - mLast.beat - mLast.beatsPerFrame) <= mLast.beatsPerFrame / 2;
}

std::vector<velmora_seq::Item> MicTake::Drain(bool playing, std::string& message) {
  std::vector<velmora_seq::Item> clips;
  // Read before the frames, so that what was captured until then is among them.
  const bool goesOn = mState.mMicArmed && mState.mSeqRecording && playing;
  const uint64_t revision = mState.mRecordRevision;
  if (mOverflow.exchange(false)) {
    message =
        "Mic recording stopped because input arrived faster than it could be saved. The captured portion was "
        "kept.";
  }
  Frame frame;
  for (size_t waiting = mRing.Size(); waiting > 0 && mRing.Pop(frame); --waiting) {
    if (mIsOpen && !GoesOn(frame)) {
      Write(clips, message);
      Close(clips, message);
    }
    if (frame.revision == mFailed) continue;
    if (!mIsOpen) Open(frame);
    mSamples.insert(mSamples.end(), {frame.left, frame.right});
    mLast = frame;
  }
  Write(clips, message);
  if (!goesOn || revision != mLast.revision) Close(clips, message);
  return clips;
}

void MicTake::Write(std::vector<velmora_seq::Item>& clips, std::string& message) {
  const bool written = mFile.Write(mSamples.data(), mSamples.size() / 2);
  mSamples.clear();
  if (!written) Close(clips, message);
}

void MicTake::Open(const Frame& first) {
  static std::atomic<int> sTakes{0};
  const auto now = std::chrono::system_clock::now().time_since_epoch() / std::chrono::microseconds(1);
  mPath = mFolder / ("Mic_SC_" + std::to_string(now) + "_" + std::to_string(sTakes++) + ".wav");
  mFirst = first;
  mIsOpen = true;
  mFile.Open(mPath, WavFormat::Float32, 2, first.sampleRate);
}

void MicTake::Close(std::vector<velmora_seq::Item>& clips, std::string& message) {
  if (!mIsOpen.exchange(false)) return;
  const auto frames = static_cast<double>(mFile.FramesWritten());
  if (!mFile.Close()) {
    message =
        "Could not save the microphone take to User Samples. Check available disk space and folder "
        "permissions.";
    mFailed = mLast.revision;
    return Disarm();
  }
  if (mFirst.installs != mState.mForcedInstalls) return;  // it belongs to a song that is gone
  velmora_seq::Item clip;
  clip.start = static_cast<float>(mFirst.beat);
  clip.length = static_cast<float>(frames * mFirst.beatsPerFrame);
  clip.samplePath = mPath.string();
  clips.push_back(std::move(clip));
}
