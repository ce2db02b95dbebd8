#include "instrument/sequencer/midi_import.h"

#include <algorithm>
#include <cmath>

#include "instrument/sequencer/clips.h"
#include "instrument/sequencer/limits.h"

namespace velmora_seq {
namespace {

constexpr float kShortestNote = 1.0f / 16;

bool IsBlock(int block) {
  return block >= 0 && block < kOscTracks;
}

void PutTrack(Project& song, int block, const ParsedMidiTrack& track) {
  const auto bar = static_cast<float>(song.BeatsPerBar());
  Item clip;
  float end = 0;
  for (const Note& from : track.notes) {
    if (from.start >= kMaxSongLength) continue;
    end = std::max(end, from.start + from.length);
    clip.notes.push_back({std::max(from.start, 0.0f), std::max(from.length, kShortestNote),
                          std::clamp(from.pitch, 0, 127), std::clamp(from.velocity, 1, 127), false, -1,
                          NewIdentity()});
  }
  clip.length = std::min(std::max(std::ceil(end), bar), kMaxSongLength);
  clip.identity = NewIdentity();
  song.tracks[block].items = {std::move(clip)};
  if (end <= song.length) return;
  SetSongLength(song, std::ceil(end / bar) * bar);
  song.loopStart = song.loopEnd = 0;  // or what is new wouldn't be played
}

}  // namespace

int MidiImportChoice::Selected() const {
  return static_cast<int>(std::count_if(mBlocks.begin(), mBlocks.end(), IsBlock));
}

int MidiImportChoice::TrackOf(int block) const {
  const auto track = std::find(mBlocks.begin(), mBlocks.end(), block);
  return IsBlock(block) && track != mBlocks.end() ? static_cast<int>(track - mBlocks.begin()) : -1;
}

ImportedTracks MidiImportChoice::Tracks() const {
  ImportedTracks tracks;
  for (int block = 0; block < kOscTracks; ++block) tracks[block] = TrackOf(block);
  return tracks;
}

void MidiImportChoice::Assign(int track, int block) {
  if (track < 0 || track >= Count()) return;
  if (const int before = TrackOf(block); before >= 0) mBlocks[before] = -1;
  mBlocks[track] = IsBlock(block) ? block : -1;
  if (IsBlock(block)) mNext = (block + 1) % kOscTracks;
}

void MidiImportChoice::Toggle(int track) {
  if (track < 0 || track >= Count()) return;
  if (const int block = mBlocks[track]; block >= 0) {
    mBlocks[track] = -1;
    mNext = block;
    return;
  }
  if (IsBlock(mFocus)) {
    Assign(track, mFocus);
    mFocus = (mFocus + 1) % kOscTracks;
    return;
  }
  int block = 0;
  while (block < kOscTracks && TrackOf(block) >= 0) ++block;
  Assign(track, block < kOscTracks ? block : mNext);
}

void MidiImportChoice::SelectFrom(int first) {
  Clear();
  for (int block = 0; block < kOscTracks && first + block < Count(); ++block) mBlocks[first + block] = block;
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
  if (track >= Count() || mBlocks[track] >= 0)
    track = static_cast<int>(std::find(mBlocks.begin(), mBlocks.end(), -1) - mBlocks.begin());
  if (track == Count()) return -1;
  Assign(track, block);
  return track;
}

bool IsTooLong(const ParsedMidiSong& file, const ImportedTracks& tracks) {
  return std::any_of(tracks.begin(), tracks.end(),
                     [&](int track) { return track >= 0 && file.tracks[track].lastEnd > kMaxSongLength; });
}

Project ImportMidi(const Project& song, const ParsedMidiSong& file, ImportedTracks tracks) {
  Project result = song;
  SetTempo(result, file.tempo);
  const auto isMeter = [](int number) { return number >= 1 && number <= kMaxMeter; };
  if (isMeter(file.meterNum) && isMeter(file.meterDen)) SetMeter(result, file.meterNum, file.meterDen);
  for (int t = 0; t < kOscTracks; ++t) {
    const int group = song.tracks[t].linkGroup;
    for (int other = 0; other < kOscTracks && group != 0 && tracks[t] < 0; ++other)
      if (song.tracks[other].linkGroup == group) tracks[t] = tracks[other];
    if (tracks[t] >= 0) PutTrack(result, t, file.tracks[tracks[t]]);
  }
  return result;
}

std::vector<ExportMidiTrack> MidiTracksOf(const Project& song) {
  std::vector<ExportMidiTrack> tracks;
  for (int t = 0; t < kOscTracks; ++t) {
    ExportMidiTrack track{"OSC " + std::to_string(t + 1), {}};
    for (const Item& clip : song.tracks[t].items) {
      const float end = std::min(EndOf(clip), song.length);
      for (Note note : clip.notes) {
        note.start += clip.start;
        note.length = std::min(note.length, end - note.start);
        if (note.length > 0) track.notes.push_back(note);
      }
    }
    if (!track.notes.empty()) tracks.push_back(std::move(track));
  }
  return tracks;
}

}  // namespace velmora_seq
