#include "editor/song/song_model.h"

#include <algorithm>

#include "instrument/sequencer/limits.h"

namespace editor {

using namespace velmora_seq;

namespace {

constexpr int kMostTries = 3;  // against those who change the song at the same time
constexpr int kAllTracks = (1 << kOscTracks) - 1;

void SetMeter(Project& song, std::pair<int, int> meter) {
  song.meterNum = meter.first;
  song.meterDen = meter.second;
}

}  // namespace

// --- Exchange with the instrument

void SongModel::Load() {
  const Project song = mServices.GetMidiSequencerProject(&mGeneration);
  mSong = song;
  PrepareForEditing(mSong);
  UpdateLinks(mSong, mServices.Ties());
  Refresh();
  mCommitted = mSong;
  // The sound gets what was brought in order, so that both have the same song. It is no step: it would cut
  // off those that can be done again.
  if (!Equal(song, mSong, true)) {
    if (const uint64_t generation = mServices.UpdateMidiSequencerProject(mSong, mGeneration))
      mGeneration = generation;
  }
  ++mReplacements;
  mIsLost = mEdits > 0;
}

void SongModel::Refresh() {
  ClipSet existing;
  ForEachClip(mSong, [&](int, const Item& clip) { existing.insert(clip.identity); });
  selection.Keep(existing);
  row = std::min(row, CountRows(mSong) - 1);
  if (!existing.contains(view.openClip)) view.openClip = 0;
  if (view.openClip == 0) view.time.SetLength(mSong.length);
  Touch();
}

// True when the instrument's song differs only in what others may change at any time.
bool SongModel::Adopt() {
  uint64_t generation = 0;
  const Project theirs = mServices.GetMidiSequencerProject(&generation);
  Project expected = mCommitted;
  SetTempo(expected, theirs.tempo);
  SetMeter(expected, {theirs.meterNum, theirs.meterDen});
  for (int t = 0; t < kOscTracks; ++t) expected.tracks[t].solo = theirs.tracks[t].solo;
  if (!Equal(expected, theirs, true)) return false;
  for (int t = 0; t < kOscTracks; ++t)
    if (mSong.tracks[t].solo == mCommitted.tracks[t].solo) mSong.tracks[t].solo = theirs.tracks[t].solo;
  mCommitted = std::move(expected);
  mGeneration = generation;
  SetMeter(mSong, {theirs.meterNum, theirs.meterDen});
  if (mEdits == 0) SetTempo(mSong, theirs.tempo);  // what is in a hand gets it in the end
  Touch();
  return true;
}

void SongModel::Follow() {
  if (mGeneration == 0) return Load();
  const auto meter = mServices.GetMidiSeqTimeSignature();
  if (meter != std::pair(mSong.meterNum, mSong.meterDen)) {
    SetMeter(mSong, meter);
    SetMeter(mCommitted, meter);
    Touch();
  }
  if (mServices.EditGeneration() != mGeneration && !Adopt()) Load();
}

bool SongModel::Commit() {
  Follow();
  if (mIsLost) return false;
  SetTempo(mSong, mCommitted.tempo);
  if (Equal(mSong, mCommitted, true)) return true;
  if (const std::string_view reason = WhyUnfit(mSong); !reason.empty()) {
    mSong = mCommitted;
    Refresh();
    mServices.Tell(reason);
    return false;
  }
  uint64_t generation = 0;
  for (int tries = 0; generation == 0; ++tries) {
    generation = mServices.UpdateMidiSequencerProject(mSong, mGeneration);
    if (generation != 0) break;
    if (tries == kMostTries || !Adopt()) {
      Load();
      return false;
    }
    SetTempo(mSong, mCommitted.tempo);
  }
  mGeneration = generation;
  mServices.RecordMidiSequencerHistory(mCommitted, mSong, keepsStepOpen);
  mCommitted = mSong;
  return true;
}

// --- What is chosen

const Item* SongModel::Clip(uint32_t identity) const {
  const ClipPlace place = Place(identity);
  return place.IsValid() ? &ClipsOf(mSong, place.row)[place.index] : nullptr;
}

int SongModel::FocusedRow() const {
  const ClipPlace place = Place(selection.Focused());
  return place.IsValid() ? place.row : row;
}

int SongModel::RelatedTracks(int tracks, bool withArpeggiators) const {
  return velmora_seq::RelatedTracks(mSong, mServices.Ties(), tracks, withArpeggiators);
}

void SongModel::ArmChosenTracks() {
  const int focused = FocusedRow();
  const bool isBlock = focused >= 0 && KindOfRow(focused) == RowKind::kBlock;
  if (tool == SongTool::kSelect) {
    if (isBlock) armedTracks = 1 << focused;
    return;
  }
  if (selection.IsEmpty()) {
    armedTracks = RelatedTracks(isBlock ? 1 << focused : 1);
    return;
  }
  int tracks = 0;
  ForEachClip(mSong, [&](int r, const Item& clip) {
    if (selection.Has(clip.identity)) tracks |= 1 << r & kAllTracks;
  });
  if (tracks != 0) armedTracks = RelatedTracks(tracks);
}

void SongModel::ChooseRow(int chosen) {
  if (!HasRow(mSong, chosen)) return;
  selection.Clear();
  row = chosen;
  armedTracks = KindOfRow(chosen) == RowKind::kBlock ? RelatedTracks(1 << chosen) : 0;
  Touch();
}

// --- Edits

SongEdit::SongEdit(SongModel& model) : song(model.mSong), mModel(model) {
  if (mModel.mEdits == 0) {
    for (const auto& finish : mModel.beforeEdit) finish();
    mModel.Follow();
    mModel.mIsLost = false;
  }
  ++mModel.mEdits;
}

bool SongEdit::Finish() {
  if (!std::exchange(mIsOpen, false)) return true;
  SongModel& model = mModel;
  if (!model.mIsLost) {
    SortClips(song);
    const int joined = UpdateLinks(song, model.mServices.Ties());
    SpreadTracks(song, joined);
    SpreadClips(song, arrived);
    model.Refresh();
  }
  if (model.mEdits > 1) {
    --model.mEdits;
    return !model.mIsLost;
  }
  const bool isDone = model.Commit();
  --model.mEdits;
  return isDone;
}

void SongEdit::Cancel() {
  if (!std::exchange(mIsOpen, false)) return;
  if (!mModel.mIsLost) {
    song = mModel.mCommitted;
    mModel.Refresh();
  }
  --mModel.mEdits;
}

}  // namespace editor
