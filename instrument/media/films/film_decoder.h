#pragma once

#include <atomic>
#include <cstdint>
#include <filesystem>
#include <limits>
#include <string>

#include "instrument/media/films/film_facts.h"
#include "instrument/media/films/libav.h"
#include "support/decoding/media_file.h"

// Decodes the pictures of a film. Most films can only be decoded from a key picture on, and these may lie
// 250 pictures apart: so whoever wants one picture should keep what passes by on the way. One thread at a
// time; times are seconds of the film.
class FilmDecoder {
 public:
  static constexpr double kAlways = std::numeric_limits<double>::infinity();

  FilmDecoder() = default;
  FilmDecoder(const FilmDecoder&) = delete;
  FilmDecoder& operator=(const FilmDecoder&) = delete;

  // False with a sentence for the user. The decoder itself starts with the first picture.
  bool Open(const std::filesystem::path& path, int mostThreads, std::string& error);
  bool IsOpen() const { return mFile.Context() != nullptr; }
  const FilmFacts& Facts() const { return mFacts; }
  // Gives back the decoder's memory, some hundred megabytes for a large film. The next picture starts it
  // again.
  void Rest();
  // [any thread] Ends a long search; nothing can be decoded any more.
  void Stop() {
    mStopped = true;
    mFile.Stop();
  }

  enum class Step { Arrived, OnTheWay, Failed };
  // Goes one picture nearer to the last one that begins no later than `moment`, from wherever that is best.
  // Whoever goes backwards will want those before it too.
  Step StepTo(double moment, bool backwards = false);

  // The picture that was reached, and when it is shown. The first begins at -kAlways, the last ends at
  // kAlways.
  const AVFrame& Picture() const { return *mPicture; }
  double Begin() const { return mBegin; }
  double End() const { return mNextBegin; }

  // How many pictures it had to decode so far.
  int64_t Decoded() const { return mDecoded; }

 private:
  bool StartDecoder();
  bool IsBestWayOn(double moment) const;
  double StartFor(double moment, bool backwards) const;
  bool Seek(double moment);
  bool SeekFile(double target);
  bool Advance();
  bool Decode();
  bool Feed();
  // The file counts time in stamps.
  double SecondsOf(int64_t stamp) const;
  int64_t StampOf(double seconds) const;
  double KeyBefore(double moment) const;

  MediaFile mFile;
  FilmFacts mFacts;
  int mMostThreads = 1;
  OwnedCodec mCodec;
  OwnedPacket mPacket;
  OwnedFrame mPicture, mNext;
  bool mHasPicture = false;
  bool mIsBroken = false;  // nothing could be decoded, not even from the start
  double mBegin = 0, mNextBegin = 0;
  double mGoal = 0;       // moments up to here are reached best by going on
  double mLanding = 0;    // of the first packet after a seek
  double mEnd = kAlways;  // when the film's last picture begins, once that is known
  std::atomic<bool> mStopped{false};
  std::atomic<int64_t> mDecoded{0};
};
