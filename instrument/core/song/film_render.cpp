/*
 * Renders the song into a film in two passes. The first only finds the peak; the second plays a
 * fresh player, scales its sound by the gain and takes a scene at the start of each picture. A
 * writer thread composes and appends one picture while the next stretch of the song is played, so
 * the two sides meet once for each picture. Cancel may come at any time and also stops the film
 * being written.
 */
#include <algorithm>
#include <cmath>
#include <cstdio>

#include "instrument/core/audio/engine_view.h"
#include "instrument/core/films.h"
#include "instrument/core/song/offline_render.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/core/state/sample_desk.h"
#include "instrument/core/state/sound_details.h"
#include "instrument/core/state/sound_record.h"
#include "instrument/core/velmora.h"
#include "instrument/media/video_synth_render.h"
#include "instrument/synth/velmora_dsp.h"
#include "support/worker_queue.h"

namespace {

constexpr int kFps = VideoSynthRender::kFps;

// What the video synth shows of an instrument at this moment.
VideoSynthRender::Scene SceneOf(const Velmora& player) {
  VideoSynthRender::Scene scene;
  const auto& speeds = player.mDetails->videoSpeeds;
  for (int b = 0; b < kNumBlocks; ++b) {
    VideoSynthRender::Source& source = scene.sources[b];
    source.active = player.BlockSwitch(b, BlockParam::kOscOn);
    source.speed = speeds[b];
    const bool hasFilm =
        player.BlockValue(b, BlockParam::kWaveform) == kSampleWave && player.Samples().HasSampleVideo(b);
    // A block without a film still keeps its speed and whether it is active; only the video fields
    // stay at their defaults.
    if (!source.active || !hasFilm) continue;
    const SampleSource& sample = player.Block(b).mSample;
    source.videoPath = sample.videoPath;
    source.videoStart = sample.videoStart;
    source.videoEnd = sample.videoEnd;
    source.playhead = FilmPlace(player, b);
  }
  for (const auto& track : player.Song().GetSynthAudioTracks())
    scene.audioTracks[track.index] = {true, track.name, speeds[kNumBlocks + track.index]};
  return scene;
}

}  // namespace

// The longer side is 1280 and the shorter one is cut to an even number: a shape of 1.5 gives 853,
// then 852, so 1280 x 852. Zero, negative shapes and NaN give the default size.
OfflineRender::FilmSize OfflineRender::FilmSize::Of(double shape) {
  constexpr int kLonger = 1280, kLeast = 128;
  if (!(shape > 0)) return {};
  shape = std::clamp(shape, 0.1, 10.0);
  const int shorter = std::max(static_cast<int>(kLonger * std::min(shape, 1 / shape)) & ~1, kLeast);
  return shape < 1 ? FilmSize{shorter, kLonger} : FilmSize{kLonger, shorter};
}

// The flag is set before the lock is taken. If the film isn't registered yet, setFilm finds the
// flag and stops it; otherwise it is stopped here.
void OfflineRender::Cancel() {
  mCancelled = true;
  const std::lock_guard lock(mFilmMutex);
  if (mFilm) mFilm->Stop();
}

// The song is played twice: only then it is known how loud it gets. Loud ones would be distorted.
bool OfflineRender::RenderFilm() {
  constexpr double kFirstShare = 0.1;  // of the time
  Measure();
  FindPeak(kFirstShare);
  const int64_t frames = FramesHeard();
  // A peak of 2 gives a gain of 0.5; a peak below 1 leaves the sound as it is.
  mGain = 1 / std::max(mPeak, 1.f);
  if (mCancelled) return false;
  mPlayer = mMakePlayer();
  const auto waves = std::make_unique<VideoSynthWaves>();  // that are drawn
  VideoSynthRender film(mJob.file, mJob.size.width, mJob.size.height, mPlayer->SampleRate(), *waves);
  const auto setFilm = [this](VideoSynthRender* now) {
    const std::lock_guard lock(mFilmMutex);
    mFilm = now;
    if (mCancelled && mFilm) mFilm->Stop();
  };
  setFilm(&film);
  const bool complete = RenderPictures(film, *waves, frames, mGain, kFirstShare) && film.Finish();
  // The film is a local, so Cancel must lose its pointer before it is destroyed.
  setFilm(nullptr);
  if (complete) {
    ShowProgress(1);
  } else {
    if (!mCancelled) mError = film.Error();
    std::printf("[Velmora] Error: Offline render failed: %s\n", mError.c_str());
    std::fflush(stdout);
  }
  return complete;
}

void OfflineRender::FindPeak(double share) {
  const Velmora::RenderAlone alone(*mPlayer);
  StartSong();
  const int64_t frames = MostFrames();
  while (mPlayed < frames && !HasRungOut() && !mCancelled) {
    Play(static_cast<int>(std::min<int64_t>(kBufferFrames, frames - mPlayed)));
    ShowProgress(share * static_cast<double>(mPlayed) / static_cast<double>(frames));
  }
}

// While a picture is drawn and written, the song is played on to the next one.
bool OfflineRender::RenderPictures(VideoSynthRender& film, VideoSynthWaves& waves, int64_t frames, float gain,
                                   double from) {
  struct Part {  // of the film
    int64_t picture = 0, first = 0;
    VideoSynthRender::Scene scene;
    std::vector<float> sound;
  } played, written;
  bool isWritten = true;
  WorkerQueue writer("film pictures");  // ends before what it works on

  const Velmora::RenderAlone alone(*mPlayer);
  ShowWaves(*mPlayer, ~0u, ~0u);
  StartSong();
  int64_t done = 0;
  for (int64_t picture = 0; done < frames; ++picture) {
    played.picture = picture;
    played.first = done;
    played.sound.clear();
    // Counted from the picture's number, so rounding doesn't add up. With 44100 Hz and, say, 24
    // pictures a second, the ends are 1838, 3675 and 5513. The last picture may be shorter.
    const int64_t end = std::min<int64_t>(
        frames, std::llround(static_cast<double>(picture + 1) * mPlayer->SampleRate() / kFps));
    while (done < end) {
      if (mCancelled) return false;
      // The picture shows the moment at which it begins.
      const bool begins = done == played.first;
      // A single frame is played first, so that the scene is taken right at the picture's start
      // and not a whole buffer later.
      const int n = begins ? 1 : static_cast<int>(std::min<int64_t>(kBufferFrames, end - done));
      for (const float x : Play(n)) played.sound.push_back(x * gain);
      if (begins) played.scene = SceneOf(*mPlayer);
      done += n;
    }
    // Waits for the previous picture. Only then may isWritten be read, and waves and written be
    // changed, since the job uses them by reference.
    writer.Finish();
    if (!isWritten) return false;
    waves.Follow(mPlayer->View().waves);
    std::swap(played, written);
    writer.Post([&] {
      isWritten =
          film.Compose(written.scene) && film.Append(written.picture, written.first, written.sound.data(),
                                                     static_cast<int>(written.sound.size() / 2));
    });
    // Goes on from the share of the first pass: with 0.1 before it, half of the frames give 0.1 +
    // 0.88 * 0.5 = 0.54.
    constexpr double kWritten = 0.98;  // then the file is put in its place
    ShowProgress(from + (kWritten - from) * static_cast<double>(done) / static_cast<double>(frames));
  }
  writer.Finish();
  return isWritten;
}
