#include "editor/song/song_model.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <tuple>
#include <unordered_set>

#include "instrument/sequencer/band_level.h"
#include "instrument/sequencer/limits.h"

namespace editor {

using namespace velmora_seq;

namespace {

constexpr float kHair = 0.001f;  // beats
constexpr int kMostTries = 3;    // against those who change the song at the same time

// Of the blocks, bit by bit.
int RowsWithClips(const Project& song) {
  int rows = 0;
  for (int t = 0; t < kOscTracks; ++t) rows |= !song.tracks[t].items.empty() << t;
  return rows;
}

}  // namespace

// --- Exchange with the instrument

void SongModel::Load() {
  const Project song = mServices.GetMidiSequencerProject(&mGeneration);
  const size_t chosen = selection.Clips().size();
  const int tracks = TracksOfChosen();
  mSong = song;
  PutInOrder(mSong, mServices.Ties());
  Refresh();
  // Chosen clips that an undo takes to other rows take the keys along.
  if (selection.Clips().size() == chosen && TracksOfChosen() != tracks) ArmChosenTracks();
  LeaveBareRows();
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
  SetMeter(expected, theirs.meterNum, theirs.meterDen);
  for (int t = 0; t < kOscTracks; ++t) expected.tracks[t].solo = theirs.tracks[t].solo;
  if (!Equal(expected, theirs, true)) return false;
  for (int t = 0; t < kOscTracks; ++t)
    if (mSong.tracks[t].solo == mCommitted.tracks[t].solo) mSong.tracks[t].solo = theirs.tracks[t].solo;
  mCommitted = std::move(expected);
  mGeneration = generation;
  SetMeter(mSong, theirs.meterNum, theirs.meterDen);
  if (mEdits == 0) SetTempo(mSong, theirs.tempo);  // what is in a hand gets it in the end
  Touch();
  return true;
}

void SongModel::Follow() {
  if (const int on = mServices.BlocksOn(); std::exchange(mBlocksOn, on) != on) Touch();
  if (mGeneration == 0) return Load();
  const auto meter = mServices.GetMidiSeqTimeSignature();
  if (meter != std::pair(mSong.meterNum, mSong.meterDen)) {
    for (Project* song : {&mSong, &mCommitted}) SetMeter(*song, meter.first, meter.second);
    Refresh();
  }
  if (mServices.EditGeneration() != mGeneration && !Adopt()) Load();
}

void SongModel::LayLanes(const std::function<float(int32_t target)>& valueOf) {
  if (mEdits > 0) return;
  for (int lanesRow = 0; lanesRow < CountRows(mSong); ++lanesRow) {
    for (AutomationEnvelope& lane : LanesOf(mSong, lanesRow)) {
      if (lane.points.empty() || !lane.FollowsKnob()) continue;
      const float value = valueOf(lane.target);
      if (lane.points[0].value == value) continue;
      for (AutomationPoint& point : lane.points) point.value = value;
      Touch();
    }
  }
}

bool SongModel::Commit(bool keepsStep) {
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
  const auto record = [&] { mServices.RecordMidiSequencerHistory(mCommitted, mSong, keepsStep); };
  const int begun = Sleeping(TracksWithNewMusic());
  const int left =
      keepsStep ? 0 : mWoken & mServices.BlocksOn() & mServices.PlainBlocks() & ~RowsWithClips(mSong);
  if (begun == 0 && left == 0) {
    record();
  } else {
    mServices.RecordCopyAction([&] {
      if (begun != 0) {
        BlendIn(begun);
        mServices.SwitchBlocksOn(begun, keepsStep);
      }
      if (left != 0) mServices.SwitchBlocksOff(left);
      record();
    });
  }
  mWoken &= ~left;
  LeaveBareRows();
  mCommitted = mSong;
  return true;
}

// Each row would be as loud as a single one, and several are far too loud.
void SongModel::ShareRoom(int woken) {
  constexpr int kHand = 2;  // notes that it will play on a row that is still empty
  const int on = mServices.BlocksOn() | woken;
  if ((on & ~mServices.PlainBlocks()) != 0) return;
  const int written = on & RowsWithNotes(mSong), rows = written | woken;
  const int notes = MostNotesAtOnce(mSong, written) + kHand * std::popcount(unsigned(rows & ~written));
  const double part = std::popcount(unsigned(rows)) > 1 ? BandLevel(notes) : 1;
  // The way of a fader is the square root of its level.
  const auto partOf = [&](int row) {
    return std::pow(mServices.TrackLevel(row) / mServices.DefaultTrackLevel(row), 2);
  };
  int unset = 0, shared = woken;
  for (int t = 0; t < kOscTracks; ++t) {
    unset |= IsBandLevel(partOf(t)) << t;
    shared |= (partOf(t) < 0.99) << t;
  }
  if ((shared & unset & rows) == 0) return;
  for (int t = 0; t < kOscTracks; ++t)
    if ((unset & rows) >> t & 1) mServices.FitTrackLevel(t, std::sqrt(part) * mServices.DefaultTrackLevel(t));
}

// A plain block that comes to a finished sound is set as loud as the others there, or softer: a bare wave is
// heard above what filters and envelopes have shaped, and its chords still more. When its music leaves, it
// sleeps again.
void SongModel::BlendIn(int blocks) {
  constexpr double kBareLevel = 0.2;
  const int plain = mServices.PlainBlocks(), parts = mServices.BlocksOn() & ~plain;
  if (parts == 0) return;
  double level = 0;
  for (int t = 0; t < kOscTracks; ++t)
    if (parts >> t & 1) level += mServices.TrackLevel(t) / std::popcount(unsigned(parts));
  const int notes = std::max(MostNotesAtOnce(mSong, blocks & plain), 1);
  level = std::min(level, kBareLevel) * std::pow(notes, -0.25);  // see BandLevel
  for (int t = 0; t < kOscTracks; ++t)
    if ((blocks & plain) >> t & 1) mServices.FitTrackLevel(t, std::min(level, mServices.TrackLevel(t)));
  mWoken |= blocks & plain;
}

// Those that have notes, but none that was there before.
int SongModel::TracksWithNewMusic() const {
  int tracks = 0;
  for (int t = 0; t < kOscTracks; ++t) {
    if (mServices.BlocksOn() >> t & 1) continue;
    std::unordered_set<uint32_t> before;
    for (const Item& clip : mCommitted.tracks[t].items)
      for (const Note& note : clip.notes) before.insert(note.identity);
    bool hasNotes = false, isNew = true;
    for (const Item& clip : mSong.tracks[t].items) {
      hasNotes |= !clip.notes.empty();
      for (const Note& note : clip.notes) isNew &= !before.contains(note.identity);
    }
    if (hasNotes && isNew) tracks |= 1 << t;
  }
  return tracks;
}

int SongModel::Sleeping(int tracks) const {
  const int on = mServices.BlocksOn();
  int sleeping = 0;
  for (int t = 0; t < kOscTracks; ++t)
    if ((tracks >> t & 1) && (RelatedTracks(1 << t, true) & on) == 0) sleeping |= 1 << t;
  return sleeping;
}

bool SongModel::AreBare(int tracks) const {
  return tracks != 0 && (RowsWithClips(mSong) & tracks) == 0 && Sleeping(tracks) == tracks;
}

void SongModel::WakeBlocks(int tracks) {
  const int sleeping = Sleeping(tracks);
  if (sleeping == 0) return;
  mServices.RecordCopyAction([&] {
    BlendIn(sleeping);
    ShareRoom(sleeping);
    mServices.SwitchBlocksOn(sleeping, keepsStepOpen);
  });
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

bool SongModel::PullsStart(const Item& clip, bool isLeftHalf) const {
  const bool shrinks = HeardLength(mSong, clip) > Grid().step + kHair;
  const bool pullsStart = shrinks || clip.start > kHair,
             pullsEnd = shrinks || EndOf(clip) < mSong.length - kHair;
  return isLeftHalf ? pullsStart || !pullsEnd : pullsStart && !pullsEnd;
}

int SongModel::RelatedTracks(int tracks, bool withArpeggiators) const {
  return velmora_seq::RelatedTracks(mSong, mServices.Ties(), tracks, withArpeggiators);
}

Stage SongModel::PlayedOn(const std::vector<Tune>& tunes) const {
  Stage stage{mServices.Ties(), mServices.BlocksOn(), mServices.PlainBlocks()};
  for (int t = 0; t < kOscTracks; ++t) std::tie(stage.keys[t].low, stage.keys[t].high) = mServices.KeysOf(t);
  stage.layers = LayersOf(mSong, stage);
  // In an empty song it goes where the keys do. But nobody means a row that can't play it.
  const bool isEmpty = HasChosenTracks() && RowsWithNotes(mSong) == 0;
  const int chosen = mAreMeant || isEmpty ? KeyTracks() : 0;
  const bool areFor =
      std::any_of(tunes.begin(), tunes.end(), [&](const Tune& tune) { return AreFor(stage, chosen, tune); });
  if (areFor && (stage.on & ~chosen) != 0) stage.chosen = chosen;  // all of them are no choice
  return stage;
}

void SongModel::Arm(int tracks, bool areMeant) {
  mAreMeant = areMeant;
  if (tracks != 0) mArmedBefore = tracks;
  if (std::exchange(mArmed, tracks) != tracks) Touch();
}

int SongModel::TracksOfChosen() const {
  const ClipSet chosen = WithCopies(mSong, selection.Set());
  int tracks = 0;
  for (int t = 0; t < kOscTracks; ++t)
    for (const Item& clip : mSong.tracks[t].items)
      if (chosen.contains(clip.identity)) tracks |= 1 << t;
  return tracks;
}

void SongModel::ArmChosenTracks(bool areMeant) {
  mIsChoiceWaiting = mIsRecording;
  if (mIsRecording) return;
  row = FocusedRow();  // it stays chosen when its clips are gone
  const bool isBlock = row >= 0 && KindOfRow(row) == RowKind::kBlock;
  const int tracks = selection.IsEmpty() && isBlock ? 1 << row : TracksOfChosen();
  if (tracks != 0) Arm(RelatedTracks(tracks), areMeant || (mAreMeant && selection.IsEmpty()));
}

void SongModel::SetRecording(bool on) {
  mIsRecording = on;
  HasArrived();
  if (!on && mIsChoiceWaiting) ArmChosenTracks();
  Touch();
}

void SongModel::ArmForRecording() {
  if (ArmedTracks() == 0) mArmed = mArmedBefore;
  if (ArmedTracks() == 0) Arm(1, false);
}

void SongModel::ForgetArmed() {
  row = -1;
  mArmed = mArmedBefore = {};
  mAreMeant = false;
}

// Whoever deletes the only clip of a row that sleeps, or takes it back, has tapped there by mistake: the keys
// go back to the sound.
void SongModel::LeaveBareRows() {
  const int chosen = ChosenTracks();
  if (!mIsRecording && (RowsWithClips(mCommitted) & chosen) != 0 && AreBare(chosen)) ForgetArmed();
}

void SongModel::BeginAnew() {
  selection.Clear();
  mWoken = 0;
  ForgetArmed();
  if (guests.IsEmpty()) guests = std::move(clipboard);
  clipboard = {};
  pastedGuests.clear();
  view.time.ZoomTo(1, view.time.Left(), 0);
  view.scrollY = view.height = 0;
  view.isZoomed = false;
  isChoosingTracks = mIsChoiceWaiting = false;
  Touch();
}

void SongModel::ChooseRow(int chosen) {
  if (!HasRow(mSong, chosen)) return;
  selection.Clear();
  row = chosen;
  if (!mIsRecording) Arm(KindOfRow(chosen) == RowKind::kBlock ? RelatedTracks(1 << chosen) : 0);
  Touch();
}

// --- Edits

void SongModel::Settle() {
  for (const auto& finish : beforeEdit) finish();
  Follow();
}

SongEdit::SongEdit(SongModel& model, By by) : song(model.mSong), mModel(model), mBy(by) {
  if (by == By::kCommand) mModel.endHand();
  if (mModel.mEdits == 0) {
    mModel.Settle();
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
  const bool isDone = model.Commit(model.keepsStepOpen && mBy == By::kPlayer);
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
