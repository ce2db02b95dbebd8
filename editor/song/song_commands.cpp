/*
 * Carries out what buttons, keys and menus ask of the song: clips are copied, pasted, joined,
 * split, placed and cleared, and links, length, regions and loop are set. Changes go through a
 * SongEdit; where a command chooses clips or moves the playhead, that follows the edit. Copying
 * fills the clipboard and remembers the playhead's count of moves. As long as that count stays the
 * same and the song rests, a paste goes behind the one before. Clips from another song go through
 * Receive() instead, and become the ordinary clipboard once they are in.
 */
#include "editor/song/song_commands.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "editor/song/song_arrivals.h"
#include "instrument/sequencer/clip_cuts.h"
#include "instrument/sequencer/clip_edits.h"
#include "instrument/sequencer/limits.h"
#include "instrument/sequencer/links.h"
#include "instrument/sequencer/regions.h"

namespace editor {

using namespace velmora_seq;

namespace {

constexpr double kHair = 0.00001;     // beats that no ear or eye tells apart
constexpr double kBeforeEnd = 0.001;  // beats: a click behind the end means the last one

// Whoever deletes what he has copied wants it back where it was, as long as nothing else lies there.
bool IsCut(const Project& song, const ClipBoard& board) {
  // True only if each original is gone and its old place is free. A single one that is still in
  // the song makes it a copy.
  return std::all_of(board.entries.begin(), board.entries.end(), [&](const ClipBoard::Entry& entry) {
    if (FindClip(song, entry.clip.identity).IsValid()) return false;
    if (!HasRow(song, entry.row)) return true;
    const std::vector<Item>& clips = ClipsOf(song, entry.row);
    return std::none_of(clips.begin(), clips.end(), [&](const Item& clip) {
      // Clips that merely touch don't count as overlapping: for a copied clip from 4 to 8, a
      // neighbor that begins at 8 leaves the place free.
      return clip.start < EndOf(entry.clip) - kHair && EndOf(clip) > entry.clip.start + kHair;
    });
  });
}

// Whoever has moved what he copied means the place behind that.
double WayOfMoved(const Project& song, const ClipBoard& board) {
  // The first original that still exists speaks for all. Copied at beat 4 and now at 12, it gives
  // 8; with none left the way is 0.
  for (const ClipBoard::Entry& entry : board.entries) {
    const ClipPlace place = FindClip(song, entry.clip.identity);
    if (place.IsValid()) return ClipsOf(song, place.row)[place.index].start - entry.clip.start;
  }
  return 0;
}

}  // namespace

void SongCommands::Choose(std::vector<uint32_t> clips) {
  mModel.selection.Choose(std::move(clips));
  if (mModel.HasChosenTracks()) mModel.ArmChosenTracks();
  mModel.Touch();
}

bool SongCommands::Can(SongCommand command) const {
  switch (command) {
    case SongCommand::kPaste:
      // Either board will do: Paste() chooses between the clips of this song and the guests.
      return !mModel.clipboard.IsEmpty() || !mModel.guests.IsEmpty();
    case SongCommand::kJoin:
      return CanJoin();
    case SongCommand::kMirror: {  // a single sound has REVERSE
      const Item* clip = mModel.FocusedClip();
      return mModel.selection.Clips().size() > 1 || (clip && clip->samplePath.empty());
    }
    case SongCommand::kDelete:  // during a take it would mean that, and what is chosen is older
      return !mModel.selection.IsEmpty() && !mModel.IsRecording() && !mModel.awaitsVoice;
    default:
      return !mModel.selection.IsEmpty();
  }
}

void SongCommands::Do(SongCommand command) {
  switch (command) {
    case SongCommand::kCopy:
      return Copy();
    case SongCommand::kPaste:
      return Paste();
    case SongCommand::kJoin:
      return Join();
    case SongCommand::kMirror:
      return Mirror();
    case SongCommand::kDelete:
      return Delete();
  }
}

// --- Clipboard

void SongCommands::Copy() {
  CopyFrom(mModel.Song(), mModel.selection.Set());
}

// From the beat where they begin to the end of their last one.
void SongCommands::CopyNotes(const NoteChoice& notes) {
  // Works on a copy of the whole song: there the open clip is stripped to the chosen notes and
  // trimmed, then CopyFrom() takes it like any other clip. The song itself stays as it is.
  const ClipPlace place = mModel.Place(mModel.view.openClip);
  if (!place.IsValid()) return;
  Project song = mModel.Song();
  Item& open = ClipsOf(song, place.row)[place.index];
  std::erase_if(open.notes, [&](const Note& note) { return !notes.contains(note.identity); });
  open.before.clear();
  // One beat of the meter, counted in quarters: 1 in 4/4, 0.5 in 6/8.
  const double unit = 4.0 / song.meterDen;
  float first = open.length, end = 0;
  for (const Note& note : open.notes) {
    const double on = double{open.start} + note.start;
    // The end of the beat in which the note begins. In 4/4, with the clip at 4 and a short note 1
    // beat into it, on is 5 and step is 6 if MeantBeat() leaves the 5 alone, so the copy reaches
    // at least 2 beats into the clip.
    const double step = SnapDown(MeantBeat(on, on + note.length), unit) + unit;  // a short one fills its own
    first = std::min(first, note.start);
    end = std::max({end, note.start + note.length, static_cast<float>(step) - open.start});
  }
  // Lines are those of the song, not of the clip, which may begin between them: hence its start is
  // added before snapping and taken off again. The clamp keeps the cut from falling before the
  // clip or behind the first note.
  const float from =
      std::clamp(static_cast<float>(SnapDown(MeantBeat(open.start + first), unit)) - open.start, 0.0f, first);
  const float to =
      std::min(static_cast<float>(SnapUp(MeantBeat(open.start + end), unit)) - open.start, open.length);
  CopyNotesToLinked(song, place);
  const ClipSet copies = WithCopies(song, {open.identity});
  ForEachClip(song, [&](int, Item& clip) {
    if (!copies.contains(clip.identity)) return;
    // Here from and to count from the old start: a clip at 8 with from 2 and to 6 comes to lie at
    // 10 and is 4 long. Its start has to move along with its contents, so MoveStart() gets the
    // same way.
    clip.start += from;
    clip.length = to - from;
    MoveStart(clip, from);
  });
  CopyFrom(song, {open.identity});
}

void SongCommands::CopyFrom(const Project& song, const ClipSet& clips) {
  mModel.clipboard = CopyClips(song, clips);
  int rows = 0;
  for (const ClipBoard::Entry& entry : mModel.clipboard.entries)
    if (KindOfRow(entry.row) == RowKind::kBlock) rows |= 1 << entry.row;
  // No block that is on may be missing: with blocks 0, 1 and 2 on and only 0 and 1 copied, bit 2
  // remains and this is false.
  mModel.clipboard.hasAllRows = (mModel.Services().BlocksOn() & ~rows) == 0;
  // Paste() prefers guests, so older ones must go or they would come instead of what was just
  // copied.
  mModel.guests = {};
  const ClipBoard& board = mModel.clipboard;
  // The next place is right behind the original. Paste() forms the same sum to see that no copy
  // has been made yet, so the two must stay alike.
  mCopies.Begin(mTransport.Position(), board.start + board.Stride(static_cast<float>(mModel.Bar())));
  mMoves = mTransport.Moves();
  mModel.Touch();  // now it can be pasted
}

void SongCommands::FollowCopies() {
  // Costs next to nothing in a frame without changes: the rest runs once for each new revision.
  if (std::exchange(mSeen, mModel.Revision()) == mModel.Revision()) return;
  const bool rests = !mTransport.IsPlaying() && mTransport.Moves() == mMoves;
  // Follow() stands first so that it learns of vanished copies even while the song plays. Only the
  // playhead is then left alone, also when somebody has moved it since.
  if (!mCopies.Follow([this](uint32_t clip) { return mModel.Place(clip).IsValid(); }) || !rests) return;
  mTransport.MoveTo(mCopies.Cursor());
  // Our own move has raised the count too. Without taking it anew, the next paste would think that
  // somebody had put the playhead elsewhere.
  mMoves = mTransport.Moves();
}

std::string_view WhyNoRoom(const Project& song) {
  // Lengthening is suggested only if one more bar still fits below the limit.
  return song.length + song.BeatsPerBar() > kMaxSongLength
             ? "The copy has no room before the end of the song."
             : "The copy has no room before the end of the song. BARS makes it longer.";
}

void SongCommands::Paste() {
  // Guests go first until one of their pasted clips is in the song. From then on the clipboard,
  // which PasteGuests() has filled with them, serves for further copies. If an undo takes all of
  // them out, they arrive as guests again.
  const bool isHere = std::any_of(mModel.pastedGuests.begin(), mModel.pastedGuests.end(),
                                  [this](uint32_t clip) { return mModel.Place(clip).IsValid(); });
  if (!mModel.guests.IsEmpty() && !isHere) return PasteGuests();
  const ClipBoard& board = mModel.clipboard;
  if (board.IsEmpty()) return;
  mModel.Follow();  // an undo may have come since the last frame
  FollowCopies();
  const auto bar = static_cast<float>(mModel.Bar());
  // The last beat at which the board still fits: in a song of 64 beats, a board that needs 8 may
  // begin at 56. The hair forgives rounding.
  const double stride = board.Stride(bar), last = mModel.Song().length - board.Room(bar) + kHair;
  // Only an untouched playhead in a resting song continues the row of copies. Otherwise the
  // position itself is meant.
  const bool rests = !mTransport.IsPlaying(), goesOn = rests && mTransport.Moves() == mMoves;
  const double position = std::max(mTransport.Position(), 0.0);
  const bool isFirst = mCopies.Place() == board.start + board.Stride(bar);
  double beat = goesOn ? mCopies.Place() : position;
  // The order matters: a moved original shifts the first copy by the same way, and a cut one then
  // sets the beat outright, back to where it was.
  if (goesOn && isFirst) beat += WayOfMoved(mModel.Song(), board);
  if (goesOn && isFirst && IsCut(mModel.Song(), board)) beat = board.start;
  // While it plays, a late paste is drawn back to the last grid line that has room: with room
  // until 56 and a step of 4, beat 59 becomes 56. At rest the beat is kept, and the check below
  // tells why it fails.
  if (!rests) beat = std::max(std::min(mModel.Snap(beat), SnapDown(last, mModel.Grid().step)), 0.0);
  const auto unit = static_cast<float>(4.0 / mModel.Song().meterDen);
  const double beside = board.Beside(unit, bar);
  // On a beat line, the clips keep their distance from it: with beside at 0.5, a playhead at 8
  // puts them at 8.5. A negative one, an upbeat, may not reach before the start of the song.
  if (!goesOn && std::fabs(std::remainder(beat, unit)) < kHair) beat = std::max(beat + beside, 0.0);
  if (beat > last) return mModel.Services().Tell(WhyNoRoom(mModel.Song()));

  // Back to their rows, unless another one was chosen since that can take them.
  const int row = mModel.FocusedRow();
  const bool takesThem = row >= 0 && KindOfRow(row) == KindOfRow(board.topRow);
  const bool isTheirs = std::any_of(board.entries.begin(), board.entries.end(),
                                    [row](const ClipBoard::Entry& entry) { return entry.row == row; });
  // Rows to move by: copied from row 2 up, with row 5 focused, gives 3. A focused row that is
  // among the copied ones gives 0.
  const int down = takesThem && !isTheirs ? row - board.topRow : 0;
  ClipBoard copied = down != 0 ? WithoutCopies(board, board.topRow) : board;
  if (down == 0) FindRoomForSounds(mModel.Song(), copied, static_cast<float>(std::max(beat, 0.0)));
  std::vector<uint32_t> pasted;
  {
    SongEdit edit(mModel);
    pasted = PasteClips(edit.song, copied, static_cast<float>(std::max(beat, 0.0)), down,
                        [this](AutomationEnvelope& lane, int from, int to) {
                          return mModel.Services().CarryLane(lane, from, to);
                        });
    if (down != 0) edit.arrived = {pasted.begin(), pasted.end()};
    // Nothing found a place, so no empty undo step is left behind.
    if (pasted.empty()) return edit.Cancel();
    if (!edit.Finish()) return;
  }
  // Has to be made before Choose() takes the vector away.
  const ClipSet copy(pasted.begin(), pasted.end());
  Choose(std::move(pasted));
  // Only a resting playhead goes along. Its distance from the line is taken off again: pasted at
  // 8.5 with a stride of 4 and beside at 0.5, the next copy goes to 12.5 while the playhead stands
  // on 12.
  if (rests) {
    if (!goesOn) mCopies.Begin(position, beat);
    GoBehind(copy, beat + stride, beat + stride - beside);
  }
  // Blocks that would land below the last track. The bits name the rows they came from, since the
  // message speaks of those.
  int left = 0;
  for (const ClipBoard::Entry& entry : copied.entries)
    if (KindOfRow(entry.row) == RowKind::kBlock && entry.row + down >= kOscTracks) left |= 1 << entry.row;
  TellLeftOut(left);
}

void SongCommands::GoBehind(const ClipSet& copy, double next, double cursor) {
  mCopies.Add(copy, cursor, next);
  mTransport.MoveTo(cursor);
  // Taken after MoveTo(), so that our own move doesn't end the row of copies.
  mMoves = mTransport.Moves();
}

void SongCommands::TellLeftOut(int rows) {
  if (rows != 0)
    mModel.Services().Tell("There is no row left for what was copied from " + NameRows(rows) + ".");
}

// Its place in the other song means nothing here.
void SongCommands::PasteGuests() {
  // Prepares an Arrival and leaves the rest to Receive(). Its put works out the beat and the
  // length of the song and pastes; its then chooses the clips and sets up the copies that follow.
  const std::vector<CopiedTune> tunes = TunesOf(mModel.guests);
  const ClipBoard& board = mModel.guests;
  const bool rests = !mTransport.IsPlaying();
  const double position = std::max(mTransport.Position(), 0.0);
  const double place = rests ? position : mModel.Snap(position);
  struct Landing {
    double line = 0, beat = 0;  // that was meant, and where the first clip begins
    bool isAlone = false;
    int left = 0;
  };
  // Written by put and read by then. Both may run after this method has returned, so they share
  // ownership.
  const auto landing = std::make_shared<Landing>();
  Arrival arrival{.timing = {board.tempo, board.meterNum, board.meterDen}};
  for (const CopiedTune& tune : tunes) {
    Tune& its = arrival.tunes.emplace_back();
    its.home = tunes.size() == 1 && board.hasAllRows ? 0 : tune.rows;
    for (const size_t entry : tune.entries) its.Add(board.entries[entry].clip.notes);
  }
  // Without tunes, there is nothing to ask about rows.
  arrival.isByHand = tunes.empty();
  arrival.from = static_cast<float>(place);
  arrival.to = arrival.from + board.length;
  // Measured in the meter of the other song, from which the clips come: 6/8 gives a beat of 0.5
  // and a bar of 3.
  const float beatThere = 4.f / static_cast<float>(board.meterDen);
  const float barThere = beatThere * static_cast<float>(board.meterNum);
  const float beside = board.Beside(beatThere, barThere), inBar = board.InBar(barThere);
  arrival.put = [this, tunes, place, beside, inBar, landing](Project& song, const std::vector<int>& rows,
                                                             bool isNew) -> std::string_view {
    // A copy, since KeepSpeed() changes it and the guests must stay as they were for another
    // paste.
    ClipBoard board = mModel.guests;
    board.KeepSpeed(song.tempo);
    const auto bar = static_cast<float>(song.BeatsPerBar());
    const double line = isNew ? 0 : place;
    *landing = {line, line, !HasClips(song)};
    double& beat = landing->beat;
    // Before beat 0 there is no room for an upbeat, so at the start of the song it isn't treated
    // as one.
    const bool isUpbeat = beside < 0 && line > 0;
    if (std::fabs(std::remainder(line, bar)) < kHair && !isUpbeat) {
      beat = line + inBar;
    } else if (std::fabs(std::remainder(line, 4.0 / song.meterDen)) < kHair) {
      beat = std::max(line + beside, 0.0);
    }
    const float room = board.Room(bar);
    // Whole bars up to the end of the arrival: from beat 8, a room of 6 in bars of 4 gives 3.5, so
    // 4 bars. The hair keeps a rounding error from adding a bar.
    double bars = std::ceil((beat + (landing->isAlone ? board.length : room)) / bar - kHair);
    if (landing->isAlone)  // the next copy would begin at the same place of its bar
      bars = std::max(bars, std::ceil(std::floor(beat / bar + kHair) + board.Stride(bar) / bar - kHair));
    // A lone arrival at the start that fits into its own loop gives the song the length of that
    // loop, as long as the song is no longer than a new one. This alone can make it shorter;
    // otherwise the length only grows.
    const bool isLoop = landing->isAlone && line == 0 && beat + room <= board.loop + kHair &&
                        song.length <= kNewSongBars * bar;
    SetSongLength(song, isLoop ? board.loop : std::max(song.length, static_cast<float>(bars) * bar));
    // A loop that doesn't hold the whole arrival is dropped: one from 0 to 8 goes if the clips lie
    // from 4 to 12.
    if (song.loopStart > beat || song.loopEnd < beat + room) song.loopStart = song.loopEnd = 0;
    // Measured against the length that the song has now, not the one that was asked for.
    if (beat + room > song.length + kHair) return WhyNoRoom(song);
    ClipBoard onRows = PutOnRows(board, tunes, rows);
    FindRoomForSounds(song, onRows, static_cast<float>(beat), mModel.selection.IsEmpty() ? mModel.row : -1);
    PasteClips(song, onRows, static_cast<float>(beat), 0, [this](AutomationEnvelope& lane, int from, int to) {
      return mModel.Services().CarryLane(lane, from, to);
    });
    // A tune without a row was left out; its former rows are kept for the message.
    for (size_t t = 0; t < tunes.size(); ++t)
      if (rows[t] == 0) landing->left |= tunes[t].rows;
    return {};
  };
  arrival.then = [this, position, landing, rests](std::vector<uint32_t> clips) {
    mModel.pastedGuests = {clips.begin(), clips.end()};
    // Copied anew from this song, where the clips now have their own rows and identities. So the
    // next Paste() treats them as clips of this song, and the stride is that of the new clipboard.
    mModel.clipboard = CopyClips(mModel.Song(), mModel.pastedGuests);
    const double next = landing->beat + mModel.clipboard.Stride(static_cast<float>(mModel.Bar()));
    Choose(std::move(clips));
    if (rests) {
      mCopies.Begin(position, landing->beat);
      // What is new here is heard first. The next copy goes behind it all the same.
      GoBehind(mModel.pastedGuests, next, landing->line);
    }
    TellLeftOut(landing->left);
  };
  Receive(mModel, mTransport, std::move(arrival));
}

// --- Clips

bool SongCommands::CanJoin() const {
  return CanJoinClips(mModel.Song(), mModel.selection.Set());
}

void SongCommands::Join() {
  if (!CanJoin()) return;
  mCopies.Settle();
  SongEdit edit(mModel);
  // Read before the old clips give way to joined ones. The partition then puts those of this row
  // first and leaves the order otherwise as it was.
  const int row = mModel.FocusedRow();
  std::vector<uint32_t> joined = JoinClips(edit.song, mModel.selection.Set());
  if (!edit.Finish()) return;
  std::stable_partition(joined.begin(), joined.end(),
                        [&](uint32_t clip) { return mModel.Place(clip).row == row; });
  Choose(std::move(joined));
}

void SongCommands::Split() {
  const double beat = mTransport.Position(), step = mTransport.IsPlaying() ? mModel.Grid().step : 0;
  // The first line that really cuts something wins. In 4/4 with a step of 4, a playhead at 6.2
  // snaps to 8, which misses a clip from 5 to 7; the next try snaps to 6 and cuts it. At rest all
  // three steps are 0.
  SongEdit edit(mModel);
  // A short clip may lie between two lines, but not between two beats.
  for (const double lines : {step, std::min(step, 4.0 / edit.song.meterDen), 0.0})
    if (SplitClips(edit.song, mModel.selection.Set(), static_cast<float>(SnapTo(beat, lines)))) return;
}

void SongCommands::Mirror() {
  if (mModel.selection.IsEmpty()) return;
  SongEdit edit(mModel);
  MirrorClips(edit.song, mModel.selection.Set());
}

void SongCommands::Delete() {
  if (mModel.selection.IsEmpty()) return;
  SongEdit edit(mModel);
  // A selection that stands for a take loses that take only, not its whole clips.
  if (const Take& take = mModel.selection.Taken(); take.since != 0)
    DeleteTake(edit.song, mModel.selection.Set(), take);
  else
    DeleteClips(edit.song, mModel.selection.Set());
  // If the edit doesn't go through, the clips are still there and stay chosen.
  if (edit.Finish()) mModel.selection.Clear();
}

void SongCommands::Unlink() {
  const uint32_t clip = mModel.selection.Focused();
  if (clip == 0) return;
  SongEdit edit(mModel);
  UnlinkClips(edit.song, {clip});
}

template <class Change>
void SongCommands::ChangeFocusedClip(Change change) {
  // The place is looked up in the model but used in edit.song, so nothing may be added or removed
  // in the edit before that. Without a focused clip nothing changes.
  SongEdit edit(mModel);
  const ClipPlace place = mModel.Place(mModel.selection.Focused());
  if (place.IsValid()) change(ClipsOf(edit.song, place.row)[place.index]);
}

void SongCommands::Reverse() {
  ChangeFocusedClip([](Item& clip) { clip.reverse = !clip.reverse; });
}

void SongCommands::Resample() {
  ChangeFocusedClip([](Item& clip) { clip.resample = !clip.resample; });
}

void SongCommands::Place(int row, double beat) {
  std::vector<uint32_t> placed;
  {
    SongEdit edit(mModel);
    // Marks the border between old and new: a clip with a higher identity was made by PlaceClip(),
    // a lower one was there already and is merely chosen.
    const uint32_t last = NewIdentity();
    // A click at or behind the end of a song of 64 beats counts as 63.999, so it still falls into
    // the song.
    const double place = std::clamp(beat, 0.0, edit.song.length - kBeforeEnd);
    const uint32_t clip =
        PlaceClip(edit.song, row, static_cast<float>(place), static_cast<float>(mModel.Grid().step));
    if (clip == 0) return edit.Cancel();
    if (clip > last) edit.arrived.insert(clip);
    if (!edit.Finish()) return;
    // Asks the model, so it has to wait for Finish(). The clip that was pointed at goes to the
    // front, its copies behind it.
    for (const uint32_t copy : WithCopies(mModel.Song(), {clip}))
      placed.insert(copy == clip ? placed.begin() : placed.end(), copy);
  }
  Choose(std::move(placed));
  mModel.ArmChosenTracks(true);  // somebody pointed at the row
}

void SongCommands::ClearSong(Clear what) {
  int tracks = what == kAllTracks ? (1 << kOscTracks) - 1 : 0;
  // Chosen are the armed tracks, the focused one and those with a chosen clip. Audio rows have no
  // bit here.
  if (what == kChosenTracks) {
    tracks = mModel.ArmedTracks();
    const int row = mModel.FocusedRow();
    if (row >= 0 && row < kOscTracks) tracks |= 1 << row;
    for (int t = 0; t < kOscTracks; ++t)
      for (const Item& clip : mModel.Song().tracks[t].items)
        if (mModel.selection.Has(clip.identity)) tracks |= 1 << t;
  }
  // An empty mask stops only the chosen tracks; for note and audio clips it is normal, as they are
  // cleared without one.
  if (what == kCancel || (what == kChosenTracks && tracks == 0)) return;
  mModel.endHand();  // a step of its own
  // Holds the clearing and the reset of the parameters together, and the reset comes only if the
  // edit went through.
  mModel.Services().RecordCopyAction([&] {
    SongEdit edit(mModel);
    if (tracks != 0) ClearTracks(edit.song, tracks);
    if (what == kNoteClips) ClearNoteClips(edit.song);
    if (what == kAudioClips) ClearAudioTracks(edit.song);
    if (edit.Finish() && tracks != 0) mModel.Services().ResetOSCParameters(tracks);
  });
}

// --- Tracks

void SongCommands::LinkTracks() {
  {
    // The inner block ends the edit, so that RelatedTracks() below already sees the new links.
    SongEdit edit(mModel);
    velmora_seq::LinkTracks(edit.song, mModel.ChosenTracks());
  }
  mModel.isChoosingTracks = false;
  mModel.Arm(mModel.RelatedTracks(mModel.ChosenTracks()));
  mModel.Touch();
}

void SongCommands::UnlinkTracks(int group) {
  {
    SongEdit edit(mModel);
    velmora_seq::UnlinkTracks(edit.song, group);
  }
  mModel.isChoosingTracks = false;
  mModel.Touch();
}

namespace {

template <class Member, class AudioMember>
void Toggle(SongModel& model, int row, Member member, AudioMember audioMember) {
  // Must come first, since the row becomes an index: into tracks below kFirstAudioRow, from there
  // on into audioTracks, counted from 0 again.
  if (!HasRow(model.Song(), row)) return;
  SongEdit edit(model);
  bool& on = row < kFirstAudioRow ? edit.song.tracks[row].*member
                                  : edit.song.audioTracks[row - kFirstAudioRow].*audioMember;
  on = !on;
}

}  // namespace

void SongCommands::ToggleMute(int row) {
  Toggle(mModel, row, &Track::muted, &AudioTrack::muted);
}
void SongCommands::ToggleSolo(int row) {
  Toggle(mModel, row, &Track::solo, &AudioTrack::solo);
}
void SongCommands::ToggleLanes(int row) {
  Toggle(mModel, row, &Track::lanesShown, &AudioTrack::lanesShown);
}

// --- Length, loop and regions

int SongCommands::Bars() const {
  // A begun bar counts as a whole one: 14 beats in bars of 4 make 4. The hair keeps 16.00001 from
  // making 5.
  return static_cast<int>(std::ceil(mModel.Song().length / mModel.Bar() - kHair));
}

void SongCommands::SetLength(std::string_view text) {
  const int bars = BarsFromText(text);
  if (bars == 0) return;
  {
    // Closed before the playhead is compared with the new length; one that would rest behind the
    // end goes back to the start.
    SongEdit edit(mModel);
    SetSongLength(edit.song, LengthOfBars(edit.song, bars));
  }
  // A song that plays finds back by itself.
  if (!mTransport.IsPlaying() && mTransport.Position() >= mModel.Song().length) mTransport.MoveTo(0);
}

void SongCommands::AddRegion(double start, double end) {
  bool isFull = false;
  {
    SongEdit edit(mModel);
    // Asked before adding: afterwards, a region that took the last free place would be reported as
    // refused.
    isFull = edit.song.regions.size() >= kMaxRegions;
    velmora_seq::AddRegion(edit.song, static_cast<float>(start), static_cast<float>(end));
  }
  if (isFull) mModel.Services().Tell("The song holds no more than 256 regions.");
}

void SongCommands::RemoveRegion(int region) {
  SongEdit edit(mModel);
  velmora_seq::RemoveRegion(edit.song, region);
}

void SongCommands::NameRegion(int region, std::string_view name) {
  SongEdit edit(mModel);
  velmora_seq::NameRegion(edit.song, region, name);
}

void SongCommands::RemoveLoop() {
  SongEdit edit(mModel);
  // The transport and the song each hold the loop, so both are emptied.
  mTransport.Loop(0, 0);
  edit.song.loopStart = edit.song.loopEnd = 0;
}

}  // namespace editor
