/*
 * Renders a stretch of the song on a thread of its own, in two passes. Play drives the player
 * buffer by buffer, and its samples go to a store beside the target while the peak is taken. Save
 * writes the file only then, because the gain depends on the peak of the whole. Measure has to
 * come before StartSong, and both before the first Play, since they set the frame counts that
 * Play, HasRungOut and FramesHeard go by.
 */
#include "instrument/core/song/offline_render.h"

#include <algorithm>
#include <cmath>
#include <system_error>
#include <vector>

#include "instrument/core/song/song_desk.h"
#include "instrument/core/velmora.h"
#include "support/loud_wav.h"
#include "support/worker_queue.h"

void OfflineRender::Start(MakePlayer makePlayer, std::function<void(bool)> done) {
  mRunning = true;
  mMakePlayer = std::move(makePlayer);
  const auto run = [this, done] {
    NameThisThread("render");
    mPlayer = mMakePlayer();
    const bool complete = Render();
    // The player goes on the thread that made it, and before mRunning falls: whoever sees the
    // render ended finds no second instrument alive.
    mPlayer.reset();
    mRunning = false;
    if (done) done(complete);
  };
  try {
    mThread = std::thread(run);
  } catch (const std::system_error&) {
    mError = "There is no room for another task on this computer.";
    mRunning = false;
    if (done) done(false);
  }
}

// The thread works on this object, so it has to be joined before the members go.
OfflineRender::~OfflineRender() {
  Cancel();
  Finish();
}

void OfflineRender::Finish() {
  if (mThread.joinable()) mThread.join();
}

// Four beats at 120 BPM and 48000 Hz are 60 / 120 * 4 * 48000 = 96000 frames. A product a hair
// above that would be rounded up to 96001 without kHair. An empty or reversed range counts as
// 0.001 beats, here 24 frames.
int64_t OfflineRender::CountFrames(const velmora_seq::BeatRange& beats, double tempo, double sampleRate) {
  constexpr double kShortest = 0.001;
  constexpr double kHair = 1e-6;  // what rounding adds is no frame
  const double length = std::max(beats.Length(), kShortest);
  return static_cast<int64_t>(std::ceil(60 / tempo * length * sampleRate - kHair));
}

namespace {

constexpr double kLongestTail = 10,
                 kFadedTail = 1;      // seconds; what still sounds then fades within the last one
constexpr double kLongestPause = 4;   // between two echoes
constexpr float kMostOfTrack = 2;     // by so much a track can raise its sound
constexpr float kSilence = 0.00003f;  // of the loudest sample: less is none in 16 bits

}  // namespace

void OfflineRender::Measure() {
  const velmora_seq::Project song = mPlayer->Song().GetMidiSequencerProject();
  mSongFrames = CountFrames(mJob.beats, mPlayer->Song().GetMidiSeqTempo(), mPlayer->SampleRate());
  // A range that begins in the middle but reaches the song's end gets its tail as well. Without a
  // tail MostFrames is mSongFrames, so the render stops on the beat, and Play doesn't fade.
  const bool isWhole = !song.HasLoop() && mJob.beats.start < song.length && mJob.beats.end >= song.length;
  mLongestTail = isWhole ? static_cast<int64_t>(kLongestTail * mPlayer->SampleRate()) : 0;
}

void OfflineRender::StartSong() {
  mPlayed = mHeard = 0;
  for (const auto& track : mPlayer->Song().GetMidiSequencerProject().audioTracks) {
    for (const auto& clip : track.items)
      mPlayer->Song().GetAudioTrackSampleBuffer(clip.samplePath);  // waits for it
  }
  // The loop ends behind the range, so that the last frame can't begin anew. But not far: what was played a
  // hair early for the next bar isn't heard.
  constexpr int kBehind = 64;  // frames
  // In beats: 64 frames at 120 BPM and 48000 Hz are 64 * 120 / 60 / 48000 = 0.0027.
  const double behind = kBehind * mPlayer->Song().GetMidiSeqTempo() / 60 / mPlayer->SampleRate();
  mPlayer->Song().SetMidiSequencerTransportLoop(mJob.beats.start,
                                                std::max(mJob.beats.start, mJob.beats.end) + behind);
  mPlayer->Song().SetMidiSequencerTransport(true, mJob.beats.start);
}

bool OfflineRender::IsPart() const {
  const velmora_seq::Project song = mPlayer->Song().GetMidiSequencerProject();
  const velmora_seq::TrackSwitches switches(song);
  return song.HasLoop() || switches.muted != 0 || switches.soloed != 0 || switches.audioSoloed ||
         std::any_of(song.audioTracks.begin(), song.audioTracks.end(),
                     [](const auto& track) { return track.muted; });
}

bool OfflineRender::Save(const LoudWav& sound, WavWriter& file) {
  constexpr uint64_t kPiece = 1 << 20;
  // The store may hold seconds of silence from the wait for another echo. They are left out here.
  const auto frames = static_cast<uint64_t>(FramesHeard());
  for (uint64_t at = 0; at < frames; at += kPiece) {
    // mError stays empty, which tells a cancelled render from a failed one.
    if (mCancelled) return false;
    // The last argument is the level that the peak has after the gain: a peak of 2.5 with a gain
    // of 1 / 2.5 comes to 1, full scale.
    if (sound.Write(file, at, std::min(frames, at + kPiece), mGain * sound.Peak())) continue;
    mError = file.Error().empty() ? "The sound can't be read again from the disk." : file.Error();
    return false;
  }
  if (!file.Close()) mError = file.Error();
  return mError.empty();
}

const std::vector<float>& OfflineRender::Play(int frames) {
  mLeft.resize(frames);
  mRight.resize(frames);
  mSamples.resize(size_t{2} * frames);
  // Nobody sings, but who listens to a microphone hears silence there, not none.
  mSilence.resize(frames);
  double* inputs[2] = {mSilence.data(), mSilence.data()};
  const bool hasInput = mPlayer->Song().mSequencer.mHasInput;
  for (int at = 0, n = 0; at < frames; at += n) {
    // A block never reaches across the song's last frame, so mPlayed meets it exactly, and the
    // transport stops there once. With 96000 frames, the buffer that begins at 95744 is played as
    // 256 frames of song and 256 of tail.
    if (mPlayed == mSongFrames) mPlayer->Song().SetMidiSequencerTransport(false, mJob.beats.end);
    const int64_t left = mPlayed < mSongFrames ? mSongFrames - mPlayed : frames;
    n = static_cast<int>(std::min<int64_t>(frames - at, left));
    double* outputs[2] = {&mLeft[at], &mRight[at]};
    mPlayer->ProcessBlock(hasInput ? inputs : nullptr, outputs, n);
    const double end = static_cast<double>(MostFrames()), fade = kFadedTail * mPlayer->SampleRate();
    for (int i = at; i < at + n; ++i, ++mPlayed) {
      // With the end at frame 576000 and 48000 Hz, the gain is 1 up to frame 528000, 0.5 at
      // 552000, and near 0 at the last one.
      const double gain = mLongestTail > 0 ? std::min((end - static_cast<double>(mPlayed)) / fade, 1.0) : 1;
      mSamples[2 * i] = static_cast<float>(gain * mLeft[i]);
      mSamples[2 * i + 1] = static_cast<float>(gain * mRight[i]);
      const float size = std::max(std::fabs(mSamples[2 * i]), std::fabs(mSamples[2 * i + 1]));
      // An infinite sample would make the peak infinite and the gain 0, and so silence the whole
      // file.
      if (std::isfinite(size)) mPeak = std::max(mPeak, size);
      // Measured against the peak so far, since the gain may raise a quiet song later. In a song
      // without any sound mHeard stays 0.
      if (size > kSilence * mPeak) mHeard = mPlayed + 1;
    }
  }
  return mSamples;
}

// FramesHeard is never less than mSongFrames, so a long rest within the song doesn't end the
// render, only one in the tail.
bool OfflineRender::HasRungOut() const {
  return static_cast<double>(mPlayed - FramesHeard()) > kLongestPause * mPlayer->SampleRate();
}

void OfflineRender::ShowProgress(double progress) {
  mProgress = static_cast<float>(progress);
  if (mJob.progress) mJob.progress(mProgress);
}

namespace {

// What the disk lacks for the file, and for the sound beside it while it is rendered.
int64_t MissingBytes(const std::filesystem::path& folder, int64_t frames) {
  // 12 bytes: two channels, each as a float in the store and as 16 bits in the file.
  constexpr int64_t kFrameBytes = 2 * (sizeof(float) + sizeof(int16_t));
  std::error_code error;
  const auto space = std::filesystem::space(folder, error);
  // If the room can't be found out, the render is tried anyway. The limit keeps a huge number from
  // turning negative in the cast, which would look like a full disk.
  return error ? 0
               : frames * kFrameBytes - static_cast<int64_t>(std::min<uintmax_t>(space.available, INT64_MAX));
}

}  // namespace

bool OfflineRender::Render() {
  return mJob.video ? RenderFilm() : RenderSound();
}

bool OfflineRender::RenderSound() {
  const double sampleRate = mPlayer->SampleRate();
  Measure();
  const int64_t frames = MostFrames();
  WavWriter file;
  LoudWav sound;
  if (frames > static_cast<int64_t>(WavWriter::MaximumFrames(WavFormat::Pcm16, 2))) {
    mError = "A WAV file can't be larger than 4 GB. Render a shorter part of the song.";
  } else if (!file.Open(mJob.file, WavFormat::Pcm16, 2, sampleRate)) {
    mError = file.Error();
  } else if (const int64_t missing = MissingBytes(mJob.file.parent_path(), frames); missing > 0) {
    mError = "The disk has too little room: " + std::to_string(missing / 1'000'000 + 1) + " MB are missing.";
  } else {
    sound.Open(mJob.file.parent_path(), &mError);
  }
  if (!mError.empty()) return false;

  const Velmora::RenderAlone alone(*mPlayer);
  StartSong();
  while (mPlayed < frames && !HasRungOut()) {
    if (mCancelled) return false;
    const int n = static_cast<int>(std::min<int64_t>(kBufferFrames, frames - mPlayed));
    if (!sound.Add(Play(n).data(), n)) {
      mError = "The disk is full. Make room, and render again.";
      return false;
    }
    // Counted against the longest tail, so a song that falls silent sooner ends below 1.
    ShowProgress(static_cast<double>(mPlayed) / static_cast<double>(frames));
  }
  // A peak of 1.5 gives 0.67 even for a part, which would clip otherwise. A peak of 0.25 gives 4
  // for a whole song, but leaves a part at 1. Silence keeps 1, too.
  if (mPeak > 1 || (mPeak > 0 && !IsPart())) mGain = 1 / mPeak;
  // A track can make up for a gain of 1 / 2 at most. So a peak of 3 is written as 1.5, more than
  // 16 bits can hold, and the track brings it back to 3.
  if (mJob.isForSong && mPeak > kMostOfTrack) {  // floating point holds what lies above full scale
    mGain = 1 / kMostOfTrack;
    file.Open(mJob.file, WavFormat::Float32, 2, sampleRate);  // Save tells what fails
  }
  return Save(sound, file);
}
