/*
 * Keeps a field for each block that is on and each audio track, and feeds it with a film or a
 * trace. Update is made to be called again and again: it lays out the cells only when fields or
 * area have changed, but moves the films each time. Films and waves are found by source, cells by
 * their position among the fields, so fields and cells must change together. A pulled speed stays
 * here until EndPull hands it to the services.
 */
#include "editor/films/synth_matrix.h"

#include <algorithm>
#include <cmath>

namespace editor {
namespace {

constexpr int kBlocks = VideoSynthWaves::kBlocks;

}  // namespace

// A field of 500 by 280 pixels gives 640; beyond 1280 the side stays at 1280.
int SynthMatrix::SideFor(int width, int height) {
  const int longest = std::max(width, height);
  return longest <= 320 ? 320 : longest <= 640 ? 640 : 1280;
}

bool SynthMatrix::Update(int width, int height) {
  std::vector<Field> fields;
  uint32_t blocks = 0, tracks = 0;
  for (int b = 0; b < kBlocks; ++b) {
    if (!mServices.IsOn(b)) continue;
    const bool isFilm = mServices.PlaysSample(b) && !mServices.FilmOf(b).path.empty();
    fields.push_back({b, isFilm});
    // A block that shows its film needs no wave, so its bit stays clear.
    if (!isFilm) blocks |= 1u << b;
  }
  for (const FilmServices::Track& track : mServices.Tracks()) {
    fields.push_back({kBlocks + track.index, false});
    tracks |= 1u << track.index;
  }
  const bool isNew = fields != mFields || width != mWidth || height != mHeight;
  if (isNew) {
    mFields = std::move(fields);
    mWidth = width;
    mHeight = height;
    mCells = MatrixCells(static_cast<int>(mFields.size()), width, height);
    mServices.ShowWaves(blocks, tracks);
    for (int s = 0; s < kSources; ++s) {
      // Source and kind must both match. A block that turns from trace to film is still among the
      // fields, but loses its wave state, and a later trace starts afresh.
      const auto has = [s](bool film) {
        return [s, film](const Field& field) { return field.source == s && field.isFilm == film; };
      };
      if (std::none_of(mFields.begin(), mFields.end(), has(false))) mWaves[s] = nullptr;
      if (s < kBlocks && std::none_of(mFields.begin(), mFields.end(), has(true))) mFilms[s] = nullptr;
    }
  }
  for (size_t i = 0; i < mFields.size(); ++i) {
    const int block = mFields[i].source;
    if (!mFields[i].isFilm) continue;
    FilmFollower::Film film = mServices.FilmOf(block);
    film.width = mCells[i].x1 - mCells[i].x0;
    film.height = mCells[i].y1 - mCells[i].y0;
    film.longestSide = SideFor(film.width, film.height);
    const double place = mServices.PlaceOf(block);
    if (!mFilms[block]) mFilms[block] = std::make_unique<FilmFollower>();
    mFilms[block]->Follow(film, place);
  }
  return isNew;
}

void SynthMatrix::Close() {
  // First, so that a speed still being pulled is kept before the fields go.
  EndPull();
  mFields.clear();
  mCells.clear();
  mWidth = mHeight = 0;
  for (auto& film : mFilms) film = nullptr;
  for (auto& wave : mWaves) wave = nullptr;
  mServices.ShowWaves(0, 0);
}

FilmFollower::View SynthMatrix::FilmIn(const Field& field) const {
  return field.isFilm && mFilms[field.source] ? mFilms[field.source]->Now() : FilmFollower::View{};
}
int64_t SynthMatrix::ChangesIn(const Field& field) const {
  return field.isFilm && mFilms[field.source] ? mFilms[field.source]->Changes() : 0;
}

const VideoSynthWaveformBuffer::Snapshot& SynthMatrix::WaveIn(const Field& field, double now) {
  const VideoSynthWaves& waves = mServices.Waves();
  const auto& wave = field.IsTrack() ? waves.tracks[field.source - kBlocks] : waves.blocks[field.source];
  auto& state = mWaves[field.source];
  if (!state) {
    // From what is heard now on.
    state = std::make_unique<VideoSynthWaveformBuffer::DisplayState>();
    wave.Read(state->snapshot, UINT64_MAX, false, 1);
    // Nothing written before this moment is left to show.
    state->readFrom = state->lastWritePosition = state->snapshot.writePosition;
  }
  wave.UpdateDisplay(*state, now, mServices.SampleRate(), mServices.BufferFrames(), SpeedOf(field.source));
  return state->snapshot;
}

float SynthMatrix::Clamped(float speed, bool fine) {
  constexpr float kNear = 0.03f;
  speed = std::clamp(speed, VideoSynthWaveformBuffer::kSlowest, VideoSynthWaveformBuffer::kFastest);
  // Near normal speed it snaps: 0.98 becomes 1, while 1.05 stays. With `fine` 0.98 stays too.
  return !fine && std::fabs(speed - 1) < kNear ? 1 : speed;
}

void SynthMatrix::BeginPull(int source, float y) {
  mStartSpeed = mPulledSpeed = mServices.SpeedOf(source);
  mPulled = source;
  mPullStart = y;
}

void SynthMatrix::Pull(float y, bool fine) {
  // Reckoned from where the pull began and not from the last step, so the snap to 1 can't hold the
  // hand back. Equal ways multiply equally: 100 upwards give about 2.2 times the speed, or 1.2
  // with `fine`.
  if (mPulled >= 0)
    mPulledSpeed = Clamped(mStartSpeed * std::exp((mPullStart - y) * (fine ? 0.002f : 0.008f)), fine);
}

void SynthMatrix::EndPull() {
  // A press without a change leaves no undo step.
  if (mPulled >= 0 && mPulledSpeed != mStartSpeed) mServices.SetSpeed(mPulled, mPulledSpeed);
  mPulled = -1;
}

void SynthMatrix::Turn(int source, float wheel, bool fine) {
  // Up and down nearly cancel out: 1.1 times 0.909 is 0.9999. The coarse step must exceed the
  // snap's 3 percent, or the wheel would stick at 1.
  const float step = wheel > 0 ? (fine ? 1.02f : 1.1f) : (fine ? 0.98f : 0.909f);
  mServices.SetSpeed(source, Clamped(mServices.SpeedOf(source) * step, fine));
}

void SynthMatrix::ResetSpeed(int source) {
  // The first press of a double-click has begun a pull; letting go must not bring its speed back.
  mPulled = -1;
  if (mServices.SpeedOf(source) != 1) mServices.SetSpeed(source, 1);
}

}  // namespace editor
