#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <filesystem>
#include <memory>
#include <mutex>
#include <string>

#include "instrument/media/video_matrix.h"
#include "instrument/media/video_media.h"
#include "instrument/media/video_synth_waveform.h"
#include "support/worker_queue.h"

// Turns a song into a film while it is rendered: a field for each block that is on and for each audio track
// that is heard, with the block's own film or the trace of the sound. One thread calls all but Stop.
class VideoSynthRender {
 public:
  static constexpr int kFps = 30;

  // What is seen at one moment.
  struct Source {
    bool active = false;
    std::string videoPath;                // empty for a trace
    double videoStart = 0, videoEnd = 1;  // the part of the film, as places in its sound
    double playhead = 0;                  // 0 to 1 of that part
    float speed = 1;                      // of the trace
  };
  struct AudioTrackSource {
    bool enabled = false;
    std::string label;
    float speed = 1;
  };
  struct Scene {
    std::array<Source, VideoSynthWaves::kBlocks> sources;
    std::array<AudioTrackSource, VideoSynthWaves::kTracks> audioTracks;
  };

  // The waves are written by whoever renders the sound, between the calls. An older film at the path stays
  // until Finish.
  VideoSynthRender(const std::filesystem::path& path, int width, int height, double sampleRate,
                   const VideoSynthWaves& waves);
  ~VideoSynthRender();
  VideoSynthRender(const VideoSynthRender&) = delete;
  VideoSynthRender& operator=(const VideoSynthRender&) = delete;

  // All give false after a failure, and once it was stopped.
  bool Compose(const Scene& scene);
  // The composed picture, and the stereo sound that is heard from it on.
  bool Append(int64_t picture, int64_t firstFrame, const float* samples, int frames);
  bool Finish();
  // For the user; empty when it was only stopped.
  const std::string& Error() const { return mError; }

  // [any thread] What runs ends within a moment.
  void Stop();

  const VelmoraVideoMedia::Frame& Picture() const { return mCanvas; }

 private:
  struct Field;

  const VideoSynthWaves& mWaves;
  std::unique_ptr<VelmoraVideoMedia::Writer> mWriter;
  VelmoraVideoMedia::Frame mCanvas;
  std::string mError;
  std::atomic<bool> mIsStopped{false};
  std::array<std::unique_ptr<Field>, VideoSynthWaves::kBlocks + VideoSynthWaves::kTracks> mFields;
  WorkerQueue mWorkers;  // ends before all else
};
