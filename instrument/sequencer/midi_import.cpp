/*
 * Carries notes between MIDI files and the song in both directions. On the way in, the choice
 * holds a block or -1 for each track of the file, Rows turns these into bit masks, and ImportMidi
 * gathers the notes for each row and adds them as one clip to a copy of the song. Masks and tracks
 * are matched by index, so both must come from the same file. On the way out, the song's compiled
 * events are turned back into notes.
 */
#include "instrument/sequencer/midi_import.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "instrument/sequencer/clips.h"
#include "instrument/sequencer/joining.h"
#include "instrument/sequencer/limits.h"
#include "instrument/sequencer/plan.h"

namespace velmora_seq {
namespace {

constexpr float kShortestNote = 1.0f / 16;

bool IsBlock(int block) {
  return block >= 0 && block < kOscTracks;
}

// Gives where the music ends.
float PutNotes(Project& song, int row, const std::vector<Note>& notes) {
  Item clip;
  float end = 0;
  for (const Note& from : notes) {
    if (from.start >= kMaxSongLength) continue;
    end = std::max(end, from.start + from.length);
    // Velocity starts at 1, because a note-on with 0 means a release in MIDI.
    clip.notes.push_back({std::max(from.start, 0.0f), std::max(from.length, kShortestNote),
                          std::clamp(from.pitch, 0, 127), std::clamp(from.velocity, 1, 127), false, -1,
                          NewIdentity()});
  }
  ReleaseInTime(clip.notes);
  const auto bar = static_cast<float>(song.BeatsPerBar());
  // Whole beats, but at least a bar: in 4/4, music up to 5.3 gives 6 beats and music up to 2.5
  // gives 4. The caller gets the end without this rounding.
  clip.length = std::min(std::max(std::ceil(end), bar), kMaxSongLength);
  clip.identity = NewIdentity();
  Track& track = song.tracks[row];
  std::erase_if(track.items, [](const Item& its) { return its.notes.empty(); });  // somebody has tapped there
  track.items.push_back(std::move(clip));
  track.muted = false;
  return end;
}

}  // namespace

// Members are initialised in the order of their declaration, mBlocks before mWishes, so the size
// is read before the vector is moved away.
MidiImportChoice::MidiImportChoice(std::vector<std::vector<int>> blocks)
    : mBlocks(blocks.size(), -1), mWishes(std::move(blocks)) {
  SelectFrom(0);
}

MidiImportChoice::MidiImportChoice(const std::vector<ParsedMidiTrack>& tracks, int instrument, bool isKit)
    : mInstrument(instrument) {
  const auto isMeant = [=](const ParsedMidiTrack& track) {
    constexpr int kDrums = 9;  // the channel
    return (track.channel == kDrums) == isKit;
  };
  // When no track fits, all are chosen: a kit offered a file without a drum channel still plays
  // it. Here 0 just means chosen, and mWishes stays empty.
  const bool hasNone = std::none_of(tracks.begin(), tracks.end(), isMeant);
  for (const ParsedMidiTrack& track : tracks) mBlocks.push_back(hasNone || isMeant(track) ? 0 : -1);
}

int MidiImportChoice::Selected() const {
  return static_cast<int>(std::count_if(mBlocks.begin(), mBlocks.end(), IsBlock));
}

int MidiImportChoice::TrackOf(int block) const {
  const auto track = std::find(mBlocks.begin(), mBlocks.end(), block);
  // Without the check of the block, -1 would find the first track that isn't imported.
  return IsBlock(block) && track != mBlocks.end() ? static_cast<int>(track - mBlocks.begin()) : -1;
}

ImportedRows MidiImportChoice::Rows() const {
  ImportedRows rows;
  for (const int block : mBlocks) rows.push_back(block < 0 ? 0 : IsTogether() ? mInstrument : 1 << block);
  return rows;
}

// Wishes are binding: when they are all taken the answer is -1, even if other blocks are free. A
// track without wishes takes the first free block. Not for one instrument, which has no wishes to
// look up.
int MidiImportChoice::FreeBlock(int track) const {
  const auto isFree = [this](int block) { return TrackOf(block) < 0; };
  for (const int block : mWishes[track])
    if (isFree(block)) return block;
  for (int block = 0; block < kOscTracks && mWishes[track].empty(); ++block)
    if (isFree(block)) return block;
  return -1;
}

void MidiImportChoice::Assign(int track, int block) {
  mIsByHand = true;
  Put(track, block);
}

void MidiImportChoice::Put(int track, int block) {
  if (track < 0 || track >= Count()) return;
  // Keeps each block with one track at most. If the track already has this block, it is cleared
  // here and set again below.
  if (const int before = TrackOf(block); before >= 0) mBlocks[before] = -1;
  mBlocks[track] = IsBlock(block) ? block : -1;
  if (IsBlock(block)) mNext = (block + 1) % kOscTracks;
}

void MidiImportChoice::Toggle(int track) {
  if (track < 0 || track >= Count()) return;
  if (const int block = mBlocks[track]; block >= 0) {
    mBlocks[track] = -1;
    // The block just given up is the first to be used when a later track finds none free.
    mNext = block;
    return;
  }
  if (IsTogether()) {
    mBlocks[track] = 0;
    return;
  }
  if (IsBlock(mFocus)) {
    Assign(track, mFocus);
    mFocus = (mFocus + 1) % kOscTracks;
    return;
  }
  const int free = FreeBlock(track);
  // Uses Put, not Assign, as nobody has named a block. When nothing is free, Put moves mNext on,
  // so with mNext at 0 three new tracks in a row replace those on 0, 1 and 2.
  Put(track, free >= 0 ? free : mNext);
}

void MidiImportChoice::SelectFrom(int first) {
  Clear();
  if (IsTogether()) return std::fill(mBlocks.begin(), mBlocks.end(), 0);
  // Earlier tracks choose first: if track 0 wishes for 0 or 1 and track 1 just for 0, track 1
  // stays out. Tracks without wishes use up a place among these too.
  for (int track = first; track < std::min(first + kOscTracks, Count()); ++track)
    if (!mWishes[track].empty()) mBlocks[track] = FreeBlock(track);
}

void MidiImportChoice::Clear() {
  std::fill(mBlocks.begin(), mBlocks.end(), -1);
  mFocus = -1;
  mNext = 0;
}

int MidiImportChoice::SwitchBlock(int block) {
  if (const int track = TrackOf(block); track >= 0) {
    mBlocks[track] = -1;
    mFocus = block;
    return -1;
  }
  int track = block;
  // The track with the block's own number goes first, so the block must be a valid one. If that
  // track is missing or in use, the first one left takes its place.
  if (track >= Count() || mBlocks[track] >= 0)
    track = static_cast<int>(std::find(mBlocks.begin(), mBlocks.end(), -1) - mBlocks.begin());
  if (track == Count()) return -1;
  Assign(track, block);
  return track;
}

bool IsCopy(const ParsedMidiSong& file, size_t track) {
  const std::vector<Note>& notes = file.tracks[track].notes;
  return std::any_of(file.tracks.begin(), file.tracks.begin() + track, [&](const ParsedMidiTrack& earlier) {
    // Velocity is left out, so layers of different loudness still count as copies. The first of
    // several equal tracks isn't one.
    return std::equal(notes.begin(), notes.end(), earlier.notes.begin(), earlier.notes.end(),
                      [](const Note& a, const Note& b) {
                        return a.start == b.start && a.length == b.length && a.pitch == b.pitch;
                      });
  });
}

bool IsTooLong(const ParsedMidiSong& file, const ImportedRows& rows) {
  for (size_t t = 0; t < rows.size(); ++t)
    if (rows[t] != 0 && file.tracks[t].lastEnd > kMaxSongLength) return true;
  return false;
}

Project ImportMidi(const Project& song, const ParsedMidiSong& file, const ImportedRows& rows) {
  Project result = song;
  std::array<std::vector<Note>, kOscTracks> notes;
  for (int row = 0; row < kOscTracks; ++row) {
    const int group = song.tracks[row].linkGroup;
    int related = 1 << row;
    // A row also takes what was meant for its group: with rows 0 and 2 grouped, a track sent to
    // row 0 lands on both. A track sent to both is still added once to each.
    for (int other = 0; other < kOscTracks && group != 0; ++other)
      related |= (song.tracks[other].linkGroup == group) << other;
    for (size_t t = 0; t < rows.size(); ++t) {
      const std::vector<Note>& its = file.tracks[t].notes;
      if (rows[t] & related) notes[row].insert(notes[row].end(), its.begin(), its.end());
    }
  }
  for (Track& track : result.tracks) track.solo = false;
  for (AudioTrack& track : result.audioTracks) track.solo = false;
  float end = 0;
  for (int row = 0; row < kOscTracks; ++row)
    if (!notes[row].empty()) end = std::max(end, PutNotes(result, row, notes[row]));

  const auto bar = static_cast<float>(result.BeatsPerBar());
  // A loop from 0 to 8 stays for music that ends at 7.5 and goes for music that ends at 9. One
  // that starts later than 0 goes in either case.
  if (result.loopStart > 0 || result.loopEnd < end) result.loopStart = result.loopEnd = 0;
  // Rounds up to whole bars, so 9.5 beats in 4/4 give 12, and asks for no less than the old
  // length.
  SetSongLength(result, std::max(std::ceil(end / bar) * bar, result.length));
  return result;
}

// What is heard: a note ends where its key is struck again, and the last one as late as any of them.
std::vector<ExportMidiTrack> MidiTracksOf(const Project& song) {
  std::array<ExportMidiTrack, kOscTracks> rows;
  std::array<std::array<SongKey, 128>, kOscTracks> keys;
  // An index rather than a pointer, since the vector may move its notes as it grows. It counts
  // only while the key is held.
  std::array<std::array<size_t, 128>, kOscTracks> last{};
  for (const Event& event : Compile(song, true).events) {
    if (event.track >= kOscTracks) continue;
    std::vector<Note>& notes = rows[event.track].notes;
    SongKey& key = keys[event.track][event.pitch];
    size_t& held = last[event.track][event.pitch];
    // Has to be read before Begin or End changes the key.
    const bool wasHeld = key.IsHeld();
    if (!(event.isOn ? key.Begin(event) : key.End(event))) continue;
    // A key struck again ends its earlier note here and opens a new one below: struck at 1 and 2
    // and released at 3, it gives notes from 1 to 2 and from 2 to 3.
    if (wasHeld) notes[held].length = static_cast<float>(event.beat - notes[held].start);
    if (!event.isOn) continue;
    held = notes.size();
    Note& note = notes.emplace_back();
    note.start = static_cast<float>(event.beat);
    note.pitch = event.pitch;
    note.velocity = event.velocity;
  }
  std::vector<ExportMidiTrack> tracks;
  for (int t = 0; t < kOscTracks; ++t) {
    if (rows[t].notes.empty()) continue;
    // Numbered by row, so empty rows leave gaps: with notes on the first and third row the names
    // are OSC 1 and OSC 3.
    rows[t].name = "OSC " + std::to_string(t + 1);
    tracks.push_back(std::move(rows[t]));
  }
  return tracks;
}

}  // namespace velmora_seq
