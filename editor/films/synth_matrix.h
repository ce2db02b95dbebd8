#pragma once

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "editor/films/film_services.h"
#include "instrument/media/film_follower.h"
#include "instrument/media/video_matrix.h"

namespace editor {

// What the video synth shows: a field for each block that is on and for each audio track, with the block's
// film or the trace of its sound. [UI thread]
class SynthMatrix {
 public:
  static constexpr int kSources = VideoSynthWaves::kBlocks + VideoSynthWaves::kTracks;

  struct Field {
    int source = 0;  // as in FilmServices
    bool isFilm = false;
    bool IsTrack() const { return source >= VideoSynthWaves::kBlocks; }
    bool operator==(const Field&) const = default;
  };

  // For films in a field of so many pixels. One of three sizes, so that a film stays open while the window is
  // pulled.
  static int SideFor(int width, int height);

  explicit SynthMatrix(FilmServices& services) : mServices(services) {}
  ~SynthMatrix() { Close(); }

  // Follows the blocks and tracks, for an area of so many pixels. True: there are other fields now.
  bool Update(int width, int height);
  void Close();

  const std::vector<Field>& Fields() const { return mFields; }
  const std::vector<VelmoraVideoMedia::MatrixCell>& Cells() const { return mCells; }  // in pixels
  // Of a film: what there is to see, and a number that goes up when that changes.
  FilmFollower::View FilmIn(const Field& field) const;
  int64_t ChangesIn(const Field& field) const;
  // Of a trace, at a moment in seconds.
  const VideoSynthWaveformBuffer::Snapshot& WaveIn(const Field& field, double now);

  // A hand that pulls at a trace. Upwards it runs faster; `fine` moves it by a quarter.
  void BeginPull(int source, float y);
  void Pull(float y, bool fine);
  void EndPull();  // keeps it, as one undo step
  void Turn(int source, float wheel, bool fine);
  void ResetSpeed(int source);
  float SpeedOf(int source) const { return source == mPulled ? mPulledSpeed : mServices.SpeedOf(source); }
  bool IsPulled() const { return mPulled >= 0; }

 private:
  static float Clamped(float speed, bool fine);

  FilmServices& mServices;
  std::vector<Field> mFields;
  std::vector<VelmoraVideoMedia::MatrixCell> mCells;
  int mWidth = 0, mHeight = 0;
  std::array<std::unique_ptr<FilmFollower>, VideoSynthWaves::kBlocks> mFilms;
  std::array<std::unique_ptr<VideoSynthWaveformBuffer::DisplayState>, kSources> mWaves;

  int mPulled = -1;
  float mPullStart = 0, mStartSpeed = 1, mPulledSpeed = 1;
};

}  // namespace editor
