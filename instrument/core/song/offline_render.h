#pragma once

#include <algorithm>
#include <atomic>
#include <filesystem>
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "instrument/sequencer/plan.h"

class LoudWav;
class Velmora;
class VideoSynthRender;
class WavWriter;
struct VideoSynthWaves;

// A stretch of the song on its way into a WAV file (16 bits, stereo) or into an MP4 with the picture of the
// video synth. It is played as fast as the machine allows, on a thread of its own, by an instrument of its
// own. So nobody waits for a render, and nothing that is done meanwhile gets into the file.
//
// A whole song gets as loud as can be, and ends when its last sound has, at most ten seconds behind its last
// bar. A loop, or any other part of the song, ends on its beat. What is only a part, or only some tracks,
// stays as loud as it is, so that stems add up. Until the file is complete, an older one stays.
class OfflineRender {
 public:
  struct FilmSize {
    int width = 1280, height = 720;
    // As wide for its height as `shape` says, with 1280 pixels on the longer side; 0 is the usual one.
    static FilmSize Of(double shape);
    bool operator==(const FilmSize&) const = default;
  };
  // Always the same, whatever the sound device uses: so equal songs become equal files.
  static constexpr int kBufferFrames = 512;

  struct Job {
    velmora_seq::BeatRange beats;
    std::filesystem::path file;
    std::function<void(float)> progress;  // from 0 to 1, after each buffer; may be empty
    bool video = false;
    FilmSize size;           // of its pictures
    bool isForSong = false;  // a track will play it, at most twice as loud
  };
  using MakePlayer = std::function<std::unique_ptr<Velmora>()>;
  explicit OfflineRender(Job job) : mJob(std::move(job)) {}
  ~OfflineRender();  // cancels and waits

  // Once. `done` comes last, true when the file is complete. Both are called on the render's thread.
  void Start(MakePlayer makePlayer, std::function<void(bool)> done);
  void Cancel();
  void Finish();  // waits until it has ended

  // [any thread]
  bool IsRunning() const { return mRunning; }
  float Progress() const { return mProgress; }
  // Why it failed, for the user; empty when it was cancelled. Only once it doesn't run any more.
  const std::string& Error() const { return mError; }
  float Gain() const { return mGain; }  // of the file over the song; likewise

  // A tiny range at least: a file without a frame is none.
  static int64_t CountFrames(const velmora_seq::BeatRange& beats, double tempo, double sampleRate);

 private:
  bool Render();
  bool RenderSound();
  void Measure();  // the song, before it starts
  void StartSong();
  // Plays on, and gives interleaved samples. Behind the song's last frame it rings out.
  const std::vector<float>& Play(int frames);
  int64_t MostFrames() const { return mSongFrames + mLongestTail; }
  bool HasRungOut() const;
  int64_t FramesHeard() const { return std::max(mSongFrames, mHeard); }  // so far
  void ShowProgress(double progress);
  bool Save(const LoudWav& sound, WavWriter& file);
  bool IsPart() const;  // of the song: a loop, or some of its tracks

  // Films, in film_render.cpp.
  bool RenderFilm();
  void FindPeak(double share);
  bool RenderPictures(VideoSynthRender& film, VideoSynthWaves& waves, int64_t frames, float gain,
                      double from);

  std::unique_ptr<Velmora> mPlayer;
  MakePlayer mMakePlayer;
  const Job mJob;
  std::vector<double> mLeft, mRight, mSilence;
  std::vector<float> mSamples;
  int64_t mSongFrames = 0, mLongestTail = 0;  // what rings on may last so long
  int64_t mPlayed = 0, mHeard = 0;            // the latter: behind the last frame that was no silence
  std::mutex mFilmMutex;
  VideoSynthRender* mFilm = nullptr;  // while one is made
  std::atomic<bool> mCancelled{false}, mRunning{false};
  std::atomic<float> mProgress{0};
  std::string mError;
  float mPeak = 0;  // of the song so far
  float mGain = 1;
  std::thread mThread;
};
