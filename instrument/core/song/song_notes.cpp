// What the song and its editor play, and what they take of the player's keys.

#include <algorithm>
#include <cmath>

#include "instrument/core/performance/midi_dispatch.h"
#include "instrument/synth/arpeggiator/arpeggiator.h"

using iplug::IMidiMsg;
using P = BlockParam;
using velmora_seq::NoteEntry;

void MidiDispatch::AddSongNote(int block, const IMidiMsg& msg, int lane, NoteEntry entry) {
  if (mSongNotes.size() == kMostSongNotes) PlaySongNotes(msg.mOffset + 1);
  mSongNotes.push_back({block, msg, lane, entry});
}

void MidiDispatch::PlaySongNotes(int frame) {
  for (; mNextSongNote < mSongNotes.size() && mSongNotes[mNextSongNote].msg.mOffset < frame;
       ++mNextSongNote) {
    if (!IsStruckAgain(mNextSongNote))
      PlayHeldNote(sequencer.mSeqPlaybackNoteHeld, mSongNotes[mNextSongNote]);
  }
  if (mNextSongNote < mSongNotes.size()) return;
  mSongNotes.clear();
  mNextSongNote = 0;
}

// An arpeggio that others keep going goes on with a note that is struck where it ends, as when a hand strikes
// a held key.
bool MidiDispatch::IsStruckAgain(size_t ending) const {
  const SongNote& end = mSongNotes[ending];
  if (!end.msg.IsNoteOff() || !mEngine.synth.Block(end.block).Arpeggiates()) return false;
  NoteSet others = mTold[end.block].notes;
  bool isStruck = false;
  for (const SongNote& song : mSongNotes) {
    if (song.block != end.block || song.msg.mOffset != end.msg.mOffset) continue;
    const int note = song.msg.NoteNumber();
    if (song.msg.IsNoteOff()) others.reset(note);
    isStruck |= song.msg.IsNoteOn() && note == end.msg.NoteNumber();
  }
  return isStruck && others.any();
}

void MidiDispatch::PlayEditorNote(int block, const IMidiMsg& msg, int lane) {
  if (!msg.IsNoteOn() && !msg.IsNoteOff()) return mEngine.synth.Block(block).ProcessMidiMsg(msg, lane);
  if (!sequencer.now.running) LeaveSongWheels(1 << block);
  PlayHeldNote(sequencer.mSeqEditorNoteHeld, {block, msg, lane});
}

// Each strike is heard, whoever holds the note already. It ends when the last one lets go. In the middle of a
// note the song strikes nothing that is held.
void MidiDispatch::PlayHeldNote(std::array<NoteSet, 8>& holder, const SongNote& song) {
  const int b = song.block, note = song.msg.NoteNumber(), offset = song.msg.mOffset;
  VelmoraDSP<double>& block = mEngine.synth.Block(b);
  ToldNotes& told = mTold[b];
  if (song.msg.IsNoteOff()) {
    holder[b].reset(note);
    if (!told.notes[note] || (NotesOfKeys(b) | sequencer.HeldNotes(b))[note]) return;
    told.notes.reset(note);
    return block.ProcessMidiMsg(IMidiMsg::NoteOff(note, offset, told.channels[note]), song.lane, true);
  }
  const bool isHeld = (NotesOfKeys(b, keys.ByHand(b)) | sequencer.HeldNotes(b))[note];
  holder[b].set(note);
  if (told.notes[note] && isHeld && song.entry != NoteEntry::kBeginning) return;
  NoteSet ending;
  if (PlaysOneNote(b)) {
    keys.PassOn(b, true);
    ending = told.notes & ~(NotesOfKeys(b) | sequencer.HeldNotes(b));
  }
  if (told.notes[note] && !block.Arpeggiates()) ending.set(note);
  EndNotes(b, ending, offset);
  told.notes &= ~ending;
  if (InSplit(b, told.notes).none()) told.since = sequencer.SecondsAt(offset);
  told.notes.reset(note);
  bool sounds = false;
  for (const ToldNotes& others : mTold) sounds |= others.notes[note];
  if (!sounds) mNotes[note] = {song.msg.Velocity(), 0, song.lane, ++mPresses};
  told.notes.set(note);
  told.channels[note] = 0;
  block.ProcessMidiMsg(song.msg, song.lane, true, song.entry == NoteEntry::kJoined);
}

// Only new keys go elsewhere. Those that are held belong to the blocks that they started.
void MidiDispatch::SetSequencerInput(int tracks) {
  const bool took = sequencer.Takes();
  sequencer.mSeqInputMask = tracks;
  ReachBlocks();
  if (sequencer.Takes() == took) return;
  sequencer.mKeys = took ? NoteSet() : keys.mKeyHeld;
  sequencer.mRecorded.reset();
  RecordKeys(0, {}, true);
}

// The notes of the keys that the song takes, as they are heard: without those that the pedal keeps and
// another key in Legato has followed.
NoteSet MidiDispatch::NotesToRecord(const NoteSet& some) const {
  int on = 0;
  for (int b = 0; b < kNumBlocks; ++b) on |= mEngine.BlockSwitch(b, BlockParam::kOscOn) << b;
  NoteSet notes;
  ForEachNote(some & keys.mKeyHeld & sequencer.mKeys, [&](int key) {
    const int blocks = keys.mKeyBlocks[key], heard = blocks & on;
    for (int b = 0; b < kNumBlocks; ++b) {
      if ((heard ? heard : blocks) >> b & 1) notes |= NotesOfKeys(b, NoteSet().set(key));
    }
  });
  return notes;
}

// A running arpeggio counts a key that comes or goes from its next step on, and a first key from the one that
// it was meant for. In the song it has to lie between the same steps, or others would play its notes.
velmora_seq::StepsBefore MidiDispatch::FindSteps(int note, int offset, bool ends) const {
  const SequencerInput::Now& now = sequencer.now;
  const double beat = now.at.beat + offset * now.beatsPerFrame, seconds = sequencer.SecondsAt(offset);
  velmora_seq::StepsBefore steps;
  for (int b = 0; b < kNumBlocks; ++b) {
    const VelmoraDSP<double>& block = mEngine.synth.Block(b);
    const bool plays = ends ? mTold[b].notes.any() || mTold[b].until == seconds : NotesOfKeys(b)[note];
    if (!plays || !mEngine.BlockSwitch(b, P::kOscOn) || !block.Arpeggiates()) continue;
    if (InSplit(b, NoteSet().set(note)).none()) continue;
    const double sinceFirst = (seconds - mTold[b].since) / now.secondsPerFrame * now.beatsPerFrame;
    const KeyAmongSteps place = block.FindKeyInArp(beat, now.beatsPerFrame, ends ? HUGE_VAL : sinceFirst);
    steps.missed = std::min(steps.missed, place.missed);
    steps.counts = std::max(steps.counts, place.counts);
    steps.arps |= 1 << b;
    steps.keepsOrder |= place.isStep;
  }
  return steps;
}

// Rows on which these keys play only the roots of their chords. They record nothing else of them, or the song
// would play the last note there.
int MidiDispatch::RowsWithout(int note, const NoteSet& some) const {
  int rows = 0;
  for (int b = 0; b < kNumBlocks; ++b)
    rows |= (PlaysOneNote(b) && (keys.NotesFor(some, b, false) & ~keys.NotesFor(some, b, true))[note]) << b;
  return rows;
}

// Hands over which notes have begun and ended since the last time. Those that were down before the song took
// the keys belong to the blocks that play them.
void MidiDispatch::RecordKeys(int offset, const Strike& strike, bool wereDown) {
  if (!sequencer.Takes() || mRecords) return;
  const NoteSet notes = NotesToRecord(keys.mKeyHeld), before = std::exchange(sequencer.mRecorded, notes);
  NoteSet again = strike.key < 0 ? NoteSet() : before & notes & NotesToRecord(NoteSet().set(strike.key));
  // With a flip, the root of the next chord may go on from the last one.
  ForEachNote(before & notes, [&](int note) {
    if (sequencer.mRowsWithout[note] & ~RowsWithout(note, keys.mKeyHeld)) again.set(note);
  });
  const NoteSet begin = (notes & ~before) | again;
  const NoteSet struck = strike.key < 0 ? keys.mKeyHeld : NoteSet().set(strike.key);
  const int tracks = sequencer.mSeqInputMask;
  ForEachNote((before & ~notes) | again, [&](int note) {
    velmora_seq::StepsBefore steps = FindSteps(note, offset, true);
    steps.givesWay = begin.any();
    sequencer.Record(IMidiMsg::NoteOff(note, offset, sequencer.mRecordedChannels[note]), tracks, false,
                     steps);
  });
  ForEachNote(begin, [&](int note) {
    const NotePress& press = mNotes[note];
    sequencer.mRecordedChannels[note] = static_cast<uint8_t>(press.channel);
    sequencer.mRowsWithout[note] = static_cast<uint8_t>(RowsWithout(note, struck));
    int playing = 0;
    for (int b = 0; b < kNumBlocks; ++b) playing |= NotesOfKeys(b)[note] << b;
    sequencer.Record(IMidiMsg::NoteOn(note, press.velocity, offset, press.channel),
                     wereDown ? playing : tracks & ~sequencer.mRowsWithout[note], wereDown,
                     wereDown ? velmora_seq::StepsBefore{.arps = playing} : FindSteps(note, offset, false));
  });
}

// All blocks get it only when none of them records it by itself.
void MidiDispatch::RecordWheel(const IMidiMsg& msg, int blocks) {
  constexpr int kOfAll = 1 << velmora_seq::kGlobalTrack;
  const SequencerInput::Now& now = sequencer.now;
  int tracks = now.armed | (now.recording && sequencer.Takes() ? sequencer.mSeqInputMask & blocks : 0);
  if (tracks & ~kOfAll) tracks &= ~kOfAll;
  if (tracks && (now.running || now.counting)) sequencer.Record(msg, tracks);
}

void MidiDispatch::SetSongWheels(const Wheels::Lines& lines, std::optional<Wheels::Whose> recorded,
                                 double seconds) {
  mWheels.FollowSong(lines, recorded, seconds);
  TurnWheels();
}

bool MidiDispatch::RestSongWheels() {
  int blocks = 0;
  for (int b = 0; b < kNumBlocks; ++b) blocks |= mTold[b].notes.any() << b;
  if (blocks) LeaveSongWheels(blocks);
  return blocks != 0;
}

void MidiDispatch::LeaveSongWheels(int blocks) {
  mWheels.LeaveSong(blocks);
  TurnWheels();
}

void MidiDispatch::TurnWheels() {
  for (int b = 0; b < kNumBlocks; ++b) {
    VelmoraDSP<double>& block = mEngine.synth.Block(b);
    block.mPitchBendValue = mWheels.Heard(EngineView::kBend, b);
    block.mModWheelValue = mWheels.Heard(EngineView::kMod, b);
  }
}
