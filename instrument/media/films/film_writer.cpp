/*
 * Writes a film from frames and sound samples. CreateWriter brings the caller's numbers into
 * ranges that the encoders can work with, opens a FilmWriter and hands it out only if that worked.
 * Frames go through the picture encoder and samples through the sound encoder, both into one
 * shared output, which is opened before them and begins after both are set up. Finish ends the two
 * inputs and then the output. The state leaves Writing once, for Complete or Aborted, and never
 * comes back.
 */
#include <algorithm>
#include <cstdio>

#include "instrument/media/films/film_output.h"
#include "instrument/media/films/picture_encoder.h"
#include "instrument/media/films/sound_encoder.h"
#include "instrument/media/video_media.h"

namespace {

using VelmoraVideoMedia::AppendResult;
using VelmoraVideoMedia::Frame;

class FilmWriter : public VelmoraVideoMedia::Writer {
 public:
  bool Open(const std::filesystem::path& path, int width, int height, int fps, double sampleRate,
            int channels, std::string& error) {
    const auto fail = [&](const std::string& text) {
      error = mOutput.Error().empty() ? text : mOutput.Error();
      return false;
    };
    if (!path.has_filename()) return fail("The sampled-video output path is invalid.");
    if (!mOutput.Open(path)) return fail("Could not create the sampled-video file.");
    if (!mPictures.Open(width, height, fps, mOutput)) {
      return fail("This device cannot encode the sampled video at " + std::to_string(width) + " x " +
                  std::to_string(height) + " using H.264.");
    }
    if (!mSound.Open(sampleRate, channels, mOutput))
      return fail("This device cannot encode the sampled-video AAC audio stream.");
    return mOutput.Begin() || fail("Could not start the sampled-video encoder.");
  }

  AppendResult AppendVideoFrame(const Frame& frame, int64_t frameIndex, std::string& error) override {
    if (mState != State::Writing || mPicturesEnded || !frame.IsWellFormed())
      return Fail("The sampled-video writer received an invalid frame.", error);
    // Returns once the colours are converted. The encoding goes on behind it, so trouble with this
    // frame may show only in a later call.
    if (!mPictures.Encode(frame, frameIndex, mOutput))
      return Fail("Could not append the sampled video frame.", error);
    // Finish refuses a film that has nothing but sound.
    mHasPictures = true;
    return AppendResult::Accepted;
  }

  AppendResult AppendAudio(const float* samples, int32_t frames, int64_t startFrame,
                           std::string& error) override {
    // Comes before the check of the state: an empty block is accepted even after the end of the
    // sound.
    if (frames <= 0) return AppendResult::Accepted;
    if (mState != State::Writing || mSoundEnded || !samples)
      return Fail("The sampled-video audio writer is not initialized.", error);
    if (!mSound.Encode(samples, frames, startFrame, mOutput))
      return Fail("Could not append sampled-video audio.", error);
    return AppendResult::Accepted;
  }

  bool MarkVideoFinished(std::string& error) override { return End(mPictures, mPicturesEnded, error); }
  bool MarkAudioFinished(std::string& error) override { return End(mSound, mSoundEnded, error); }

  bool Finish(std::string& error) override {
    // A second call after success is harmless. After an abort each call fails, because the state
    // is no longer Writing.
    if (mState == State::Complete) return true;
    if (!MarkVideoFinished(error) || !MarkAudioFinished(error)) return false;
    if (mState == State::Writing && mHasPictures && mOutput.Finish()) {
      mState = State::Complete;
      return true;
    }
    Fail("The sampled video could not be finalized.", error);
    Abort();
    return false;
  }

  void Abort() override {
    if (mState != State::Writing) return;
    mState = State::Aborted;
    // Waits for the encoder's thread, which may still be writing to the output; only then can the
    // output be given up.
    mPictures.Stop();
    mOutput.Abandon();
  }

 private:
  enum class State { Writing, Complete, Aborted };

  // What the disk says tells the user more.
  AppendResult Fail(const char* text, std::string& error) {
    error = mOutput.Error().empty() ? text : mOutput.Error();
    std::printf("[Velmora] Error: film writer: %s\n", error.c_str());
    std::fflush(stdout);
    return AppendResult::Failed;
  }

  template <class Encoder>
  bool End(Encoder& encoder, bool& ended, std::string& error) {
    if (ended) return true;
    // Set before the attempt, so that no encoder is flushed twice.
    ended = true;
    if (mState == State::Writing && encoder.Finish(mOutput)) return true;
    Fail("The sampled-video encoder stopped while finishing its inputs.", error);
    Abort();
    return false;
  }

  // Declared before the encoders and so destroyed after them: queued pictures hold a reference to
  // it.
  FilmOutput mOutput;
  PictureEncoder mPictures;
  SoundEncoder mSound;
  State mState = State::Writing;
  bool mHasPictures = false, mPicturesEnded = false, mSoundEnded = false;
};

}  // namespace

std::unique_ptr<VelmoraVideoMedia::Writer> VelmoraVideoMedia::CreateWriter(const std::filesystem::path& path,
                                                                           int32_t width, int32_t height,
                                                                           int32_t fps, double sampleRate,
                                                                           int32_t channels,
                                                                           std::string& error) {
  // Clears the lowest bit, since 4:2:0 pictures halve both sides: 1081 becomes 1080, while 1, 0
  // and negative numbers become 2.
  const auto even = [](int32_t side) { return std::max(2, side & ~1); };
  auto writer = std::make_unique<FilmWriter>();
  // A rate of 1000 or less becomes 44100, and more than two channels become two.
  const bool open = writer->Open(path, even(width), even(height), std::clamp(fps, 1, 120),
                                 sampleRate > 1000 ? sampleRate : 44100, channels < 2 ? 1 : 2, error);
  return open ? std::move(writer) : nullptr;
}
