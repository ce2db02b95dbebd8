/*
 * Turns incoming MIDI into notes and controller values for each synth block. Play first lets song
 * notes that are due go ahead, then sends keys to PlayKey and the rest to PlayControl. Key
 * presses, Hold, the pedal and mode changes edit the held keys; Update then compares what each
 * block should play with what it was told, in mTold, and sends the difference. Wheels, breath and
 * pressure go by a separate path, and ReachBlocks brings blocks that join later up to date.
 * FollowParams does the same for notes after parameter changes.
 */
#include "instrument/core/performance/midi_dispatch.h"

#include <algorithm>
#include <utility>

#include "instrument/synth/scales.h"

using iplug::IMidiMsg;
using P = BlockParam;

namespace {

constexpr int kAllBlocks = 0xFF;
constexpr int kResetControllers = 121;

}  // namespace

bool MidiDispatch::IsAtRest() const {
  return keys.mKeyHeld.none() && !mSustainDown &&
         std::all_of(mTold.begin(), mTold.end(), [](const ToldNotes& told) { return told.notes.none(); });
}

void MidiDispatch::Play(const IMidiMsg& msg) {
  // Keys and notes index arrays of 128, so larger data bytes must not get through.
  if (msg.mData1 > 127 || msg.mData2 > 127) return;
  PlaySongNotes(msg.mOffset);
  const bool isWheel = msg.StatusMsg() == IMidiMsg::kPitchWheel ||
                       (msg.StatusMsg() == IMidiMsg::kControlChange && msg.mData1 == IMidiMsg::kModWheel);
  if (!sequencer.now.running && (msg.IsNoteOn() || isWheel)) LeaveSongWheels(kAllBlocks);
  if (msg.IsNoteOn() || msg.IsNoteOff()) {
    PlayKey(msg);
  } else {
    PlayControl(msg);
  }
}

void MidiDispatch::Send(int blocks, const IMidiMsg& msg) {
  for (int b = 0; b < kNumBlocks; ++b) {
    if (blocks >> b & 1) mEngine.synth.Block(b).ProcessMidiMsg(msg);
  }
}

void MidiDispatch::PlayKey(const IMidiMsg& msg) {
  const int key = msg.NoteNumber();
  const bool stays = mHolds || mRecords, isHeld = keys.mKeyHeld[key];
  if (msg.IsNoteOff()) {
    // With Hold or a recording, letting go means nothing: the key ends when it is pressed again. A
    // key that only the pedal keeps, or one last struck on another channel, ignores this release
    // as well.
    if (stays || !keys.ByHand()[key] || keys.mKeyChannel[key] != msg.Channel()) return;
    keys.LetGo(NoteSet().set(key), mSustainDown);
    return Update(msg.mOffset);
  }
  const int blocks = mModes.FocusedBlocks() & sequencer.Blocks();
  // With Hold, key 60 playing in block 0 and the focus now on block 1, a press adds block 1 and
  // leaves block 0 alone. Another press ends it in block 1 only. A recording takes the key out of
  // all blocks.
  if (isHeld && stays && (mRecords || !blocks || (keys.mKeyBlocks[key] & blocks))) {
    keys.Leave(mRecords || !blocks ? kAllBlocks : blocks, NoteSet().set(key));  // it ends where it is pressed
    return Update(msg.mOffset);
  }
  // A key flip goes on from what hands or Hold still keep. The pedal alone only lets it ring.
  const bool replaces = Flips(), flips = replaces && keys.ByHand().any();
  if (replaces) keys.Leave(blocks);
  const Strike strike{flips && !isHeld ? -1 : key, blocks};
  PressKey(msg, strike, blocks, keys.mKeyHeld[key] && (stays || keys.mByPedal[key]));
  Update(msg.mOffset, strike, flips);
}

void MidiDispatch::PressKey(const IMidiMsg& msg, const Strike& strike, int blocks, bool stays) {
  const int key = msg.NoteNumber();
  const auto snap = [this](int note) {
    return SnapNoteToScale(note, mModes.keys.scaleRoot, mModes.keys.scale);
  };
  const int root = mRecords ? key : snap(key);
  NoteSet notes;
  if (mRecords || !PlaysChord()) {
    notes.set(root);
  } else {
    for (const int interval : mModes.keys.chord) {
      // Intervals may snap to the same note, which then sounds once. Those beyond 127 are left
      // out.
      if (interval >= 0 && root + interval < 128) notes.set(snap(root + interval));
    }
  }
  // Hold comes before StruckAgain, which reads the key's new notes; mTold still has the old ones
  // until Update.
  keys.Hold(key, msg.Channel(), root, notes, blocks, ++mPresses, stays);
  sequencer.mKeys[key] = sequencer.Takes();

  NoteSet lasting;  // notes that sound on as they are
  for (int b = 0; b < kNumBlocks; ++b) lasting |= mTold[b].notes & ~StruckAgain(b, strike);
  // The chord may lack its root, but blocks in Legato play it, so it needs a lane and a velocity,
  // too.
  notes.set(root);
  ForEachNote(notes, [&](int note) {
    // A note that lasts in some block keeps its lane, so that blocks which join in find the voice
    // there. Without a strike, as in a flip to a new key, it keeps velocity and channel as well.
    if (!lasting[note]) {
      mNotes[note].lane = mNextLane;
      mNextLane = (mNextLane + 1) % 128;
    }
    if (!lasting[note] || strike.key >= 0) {
      mNotes[note].velocity = msg.Velocity();
      mNotes[note].channel = msg.Channel();
    }
    mNotes[note].press = mPresses;
  });
}

// Of the notes that a block plays, those that a key strikes once more, whoever holds them.
NoteSet MidiDispatch::StruckAgain(int block, const Strike& strike) const {
  if (strike.key < 0 || !(strike.blocks >> block & 1)) return {};
  return keys.NotesFor(NoteSet().set(strike.key), block, PlaysOneNote(block)) & mTold[block].notes;
}

bool MidiDispatch::PlaysOneNote(int block) const {
  return mEngine.BlockSwitch(block, P::kLegato) && !mEngine.synth.Block(block).Arpeggiates();
}

NoteSet MidiDispatch::NotesOfKeys(int block, const NoteSet& some) const {
  const bool one = PlaysOneNote(block);
  return keys.NotesFor(one ? some & ~keys.mPassed[block] : some, block, one);
}

NoteSet MidiDispatch::InSplit(int block, const NoteSet& notes) const {
  if (!mEngine.BlockSwitch(block, P::kSplitOn)) return notes;
  const auto low = static_cast<size_t>(mEngine.BlockValue(block, P::kSplitLow)),
             above = static_cast<size_t>(127 - mEngine.BlockValue(block, P::kSplitHigh));
  // Both ends belong to the split: 48 to 72 shifts by 48 and by 55, which clears the notes below
  // 48 and above 72.
  return notes & ~NoteSet() << low & ~NoteSet() >> above;
}

void MidiDispatch::Update(int offset, const Strike& strike, bool flips) {
  for (int b = 0; b < kNumBlocks; ++b) {
    if (PlaysOneNote(b)) keys.PassOn(b, false);
    // Has to come before the exchange: compared with the new notes, the struck key's notes would
    // all seem to sound already.
    const NoteSet again = StruckAgain(b, strike);
    const NoteSet wanted = NotesOfKeys(b) | sequencer.HeldNotes(b);
    const NoteSet before = std::exchange(mTold[b].notes, wanted);
    const bool played = InSplit(b, before).any(), plays = InSplit(b, wanted).any();
    if (played != plays) (plays ? mTold[b].since : mTold[b].until) = sequencer.SecondsAt(offset);
    if (wanted == before && again.none()) continue;
    VelmoraDSP<double>& block = mEngine.synth.Block(b);
    const NoteSet ending = before & ~wanted, starting = (wanted & ~before) | again;
    if (block.Arpeggiates()) {  // new notes first, so that it doesn't stop
      StartNotes(b, starting, 128, offset);
      EndNotes(b, ending, offset);
    } else if (flips) {  // likewise, so that a voice glides on
      EndNotes(b, again, offset);
      block.BeginKeyFlipChord(wanted);
      StartNotes(b, starting, 128, offset);
      EndNotes(b, ending, offset);
      block.EndKeyFlip();
    } else {
      // The old note has to end first, as its note-off uses the channel that StartNotes
      // overwrites.
      EndNotes(b, ending | again, offset);
      StartNotes(b, starting, 128, offset);
    }
  }
  LiftFingers();
  RecordKeys(offset, strike);
  ShowKeys();
}

// In the order of their presses.
template <class F>
void MidiDispatch::ForEachPress(const NoteSet& notes, int most, F&& act) const {
  std::array<int, 128> ordered;
  int count = 0;
  ForEachNote(notes, [&](int note) { ordered[count++] = note; });
  // Notes of one chord share a press number, so the lower one comes first and the order is
  // definite. With 5 notes and most at 3, the loop below starts at index 2.
  std::sort(ordered.begin(), ordered.begin() + count, [this](int a, int b) {
    return mNotes[a].press != mNotes[b].press ? mNotes[a].press < mNotes[b].press : a < b;
  });
  for (int i = std::max(count - most, 0); i < count; ++i) act(ordered[i]);
}

// At most so many, those pressed last.
void MidiDispatch::StartNotes(int block, const NoteSet& notes, int most, int offset) {
  ForEachPress(notes, most, [&](int key) {
    const NotePress& note = mNotes[key];
    // Kept for the note-off, since mNotes may get another channel from a later press.
    mTold[block].channels[key] = static_cast<uint8_t>(note.channel);
    mEngine.synth.Block(block).ProcessMidiMsg(IMidiMsg::NoteOn(key, note.velocity, offset, note.channel),
                                              note.lane);
  });
}

// The newest last: a single voice plays that one, and would go back to any other that is still held.
void MidiDispatch::EndNotes(int block, const NoteSet& notes, int offset) {
  ForEachPress(notes, 128, [&](int note) {
    mEngine.synth.Block(block).ProcessMidiMsg(IMidiMsg::NoteOff(note, offset, mTold[block].channels[note]));
  });
}

// Blocks glide from notes that hands hold, not from those that only ring.
void MidiDispatch::LiftFingers() {
  if (!mSustainDown) return;
  for (int b = 0; b < kNumBlocks; ++b)
    mEngine.synth.Block(b).KeepFingers(NotesOfKeys(b, keys.ByHand(b)) | sequencer.HeldNotes(b));
}

// Without those that others have followed in Legato, wherever they are played.
NoteSet MidiDispatch::HeardKeys() const {
  NoteSet heard;
  for (int b = 0; b < kNumBlocks; ++b) {
    if (!mEngine.BlockSwitch(b, P::kOscOn)) continue;
    const NoteSet passed = PlaysOneNote(b) ? keys.mPassed[b] : NoteSet();
    // One block is enough: a key that was passed in one Legato block is still heard if another
    // block plays it.
    ForEachNote(keys.mKeyHeld & ~passed,
                [&](int key) { heard[key] = heard[key] || keys.mKeyBlocks[key] >> b & 1; });
  }
  return heard;
}

void MidiDispatch::SetHold(bool on) {
  mHoldActive = on;
  if (std::exchange(mHolds, on) == on) return;
  if (on) {
    // Keys that the pedal keeps but no switched-on block lets sound would otherwise stay held once
    // Hold takes over. Leave is given mByPedal, so it comes before that is cleared.
    keys.Leave(kAllBlocks, keys.mByPedal & ~HeardKeys());
    keys.TakeOverFromPedal();
  } else {
    // The pedal, if it is down, goes on keeping the keys. A finger still on one no longer counts,
    // and its release is ignored later.
    keys.LetGo(keys.mKeyHeld, mSustainDown);
    mKeysForgotten = true;
  }
  KeepLastHeldKey();
  Update(0);
}

void MidiDispatch::SetModes(PlayModes& newModes) {
  const bool played = PlaysChord();
  std::swap(mModes, newModes);
  // After the swap newModes has the old modes, so this compares the chord before with the one now.
  // Another chord ends the keys, even when the chord mode stays on.
  if (played && (!PlaysChord() || mModes.keys.chord != newModes.keys.chord))
    keys.LetGo(keys.mKeyHeld, mSustainDown);
  // The others end their notes, but not what only the pedal keeps there.
  ForEachNote(keys.ByHand(),
              [&](int key) { keys.mKeyBlocks[key] &= mModes.FocusedBlocks() | keys.mPedalBlocks[key]; });
  KeepLastHeldKey();
  Update(0);
  ReachBlocks();
}

void MidiDispatch::KeepLastHeldKey() {
  const int kept = keys.Newest(keys.mKeyHeld);
  if (!Flips() || kept < 0) return;
  keys.mKeyHeld.reset();
  keys.mKeyHeld.set(kept);
}

void MidiDispatch::StartChordRecording() {
  mChordRecording = true;
  if (std::exchange(mRecords, true)) return;
  std::array<NoteSet, kNumBlocks> played;
  // Notes that only the song plays are left out. A key 60 that sounds 60, 64 and 67 becomes three
  // keys, each with its one note, so each can be taken out alone.
  for (int b = 0; b < kNumBlocks; ++b) played[b] = mTold[b].notes & NotesOfKeys(b);
  HeldKeys recorded;
  for (int note = 0; note < 128; ++note) {
    int blocks = 0;
    for (int b = 0; b < kNumBlocks; ++b) blocks |= played[b][note] << b;
    if (blocks) {
      const NotePress& press = mNotes[note];
      recorded.Hold(note, press.channel, note, NoteSet().set(note), blocks, press.press);
    }
  }
  // The blocks already sound these notes, so no Update is needed. The new rows have no pedal
  // marks: lifting the pedal ends none of them.
  keys = recorded;
  ShowKeys();
}

void MidiDispatch::StopChordRecording() {
  mChordRecording = false;
  if (!std::exchange(mRecords, false)) return;
  keys.LetGo(keys.mKeyHeld, mSustainDown);
  mKeysForgotten = true;
  Update(0);
}

void MidiDispatch::PlayControl(const IMidiMsg& msg) {
  const uint8_t focus = mModes.FocusedBlocks();
  const int played = focus & sequencer.Blocks();
  const double amount = msg.mData2 / 127.0;
  // The way back reaches every block, also those that lost the focus meanwhile.
  const auto reached = [](double value, int blocks) { return value == 0 ? kAllBlocks : blocks; };
  switch (msg.StatusMsg()) {
    case IMidiMsg::kNone:
      return;
    case IMidiMsg::kPitchWheel: {
      const double bend = msg.PitchWheelValue();
      const int blocks = reached(bend, played);
      if (msg.Channel() == 0) mWheels.Turn(EngineView::kBend, blocks, bend);
      TurnWheels();
      RecordWheel(msg, played);
      return Send(blocks, msg);
    }
    case IMidiMsg::kControlChange:
      break;
    case IMidiMsg::kPolyAftertouch:
      return PressHarder(msg);
    case IMidiMsg::kChannelAftertouch:
      mPressure[msg.Channel()] = msg.mData1;
      return Send(reached(msg.mData1, focus), msg);
    default:
      return Send(focus, msg);
  }
  switch (msg.mData1) {
    case IMidiMsg::kAllNotesOff:
    case IMidiMsg::kAllSoundOff:
      return ReleaseAllKeys(msg.mOffset);
    case kResetControllers:
      return ResetControllers(msg.mOffset);
    case IMidiMsg::kModWheel:
      mWheels.Turn(EngineView::kMod, reached(amount, played), amount);
      TurnWheels();
      RecordWheel(msg, played);
      return Send(reached(amount, played), msg);
    case IMidiMsg::kBreath:
      mBreath = amount;
      for (int b = 0; b < kNumBlocks; ++b) {
        if (reached(amount, focus) >> b & 1) mEngine.synth.Block(b).mBreathValue = amount;
      }
      return Send(reached(amount, focus), msg);
    case IMidiMsg::kSustain:
      return SetPedal(msg.mData2 > 63, msg.mOffset);
    default:
      break;
  }
  Send(focus, msg);
}

// A block that is played from now on hears what is up already.
void MidiDispatch::ReachBlocks() {
  int played = mModes.FocusedBlocks() & sequencer.Blocks();
  // Blocks whose kOscOn is off don't count as reached, so switching one on makes it join. With
  // 0b0001 reached and 0b0011 played now, joined is 0b0010.
  for (int b = 0; b < kNumBlocks; ++b) played &= ~(!mEngine.BlockSwitch(b, P::kOscOn) << b);
  const int joined = played & ~std::exchange(mReached, played);
  if (joined == 0) return;
  mWheels.Join(joined);
  TurnWheels();
  for (int b = 0; b < kNumBlocks; ++b) {
    if (joined >> b & 1) mEngine.synth.Block(b).mBreathValue = mBreath;
  }
  for (int channel = 0; channel < 16; ++channel) {
    if (mPressure[channel] > 0) Send(joined, IMidiMsg::ChannelAftertouch(mPressure[channel], 0, channel));
  }
}

// A third hand: it keeps the keys that the others let go. The blocks don't hear of it.
void MidiDispatch::SetPedal(bool down, int offset) {
  // Pressing the pedal only sets the flag, which LetGo is given at the next release. Lifting it
  // ends what it alone kept.
  if (std::exchange(mSustainDown, down) == down || down) return;
  keys.LiftPedal();
  Update(offset);
}

// A key's pressure, to each note that it plays. It may come to rest after its key.
void MidiDispatch::PressHarder(const IMidiMsg& msg) {
  const int key = msg.mData1;
  if (msg.mData2 == 0 && !keys.mKeyHeld[key]) return Send(kAllBlocks, msg);
  for (int b = 0; b < kNumBlocks; ++b) {
    ForEachNote(NotesOfKeys(b, NoteSet().set(key)) & mTold[b].notes, [&](int note) {
      // The message is rebuilt for the note and the channel it began on: kind 0xA with channel 2
      // makes status 0xA2.
      const int status = IMidiMsg::kPolyAftertouch << 4 | mTold[b].channels[note];
      mEngine.synth.Block(b).ProcessMidiMsg({msg.mOffset, status, note, msg.mData2});
    });
  }
}

void MidiDispatch::ReleaseAllKeys(int offset) {
  keys.mKeyHeld.reset();
  // Update sends the note-offs; ForgetKeys by itself tells the blocks nothing. Notes that the
  // sequencer holds go on.
  Update(offset);
  ForgetKeys();
}

void MidiDispatch::ResetControllers(int offset) {
  const int played = mModes.FocusedBlocks() & sequencer.Blocks();
  // Recorded before the wheels are turned, since afterwards they are at rest and there is no move
  // to record. ReleaseWheels then passes on both wheels with one TurnWheels.
  if (!mWheels.IsAtRest(EngineView::kBend)) RecordWheel(IMidiMsg::PitchWheel(0, offset), played);
  if (!mWheels.IsAtRest(EngineView::kMod))
    RecordWheel(IMidiMsg::ControlChange(IMidiMsg::kModWheel, 0, offset), played);
  mWheels.Turn(EngineView::kMod, kAllBlocks, 0);
  ReleaseWheels(offset);
  mBreath = 0;
  for (int b = 0; b < kNumBlocks; ++b) mEngine.synth.Block(b).mBreathValue = 0;
  SetPedal(false, offset);
}

void MidiDispatch::ReleaseWheels(int offset) {
  mWheels.Turn(EngineView::kBend, kAllBlocks, 0);
  TurnWheels();
  mPressure.fill(0);
  for (int channel = 0; channel < 16; ++channel) {
    Send(kAllBlocks, IMidiMsg::PitchWheel(0, offset, channel));
    Send(kAllBlocks, IMidiMsg::ChannelAftertouch(0, offset, channel));
  }
}

void MidiDispatch::ResetWheels(int blocks) {
  mWheels.Turn(EngineView::kBend, blocks, 0);
  mWheels.Turn(EngineView::kMod, blocks, 0);
  TurnWheels();
}

void MidiDispatch::ForgetKeys() {
  mHoldActive = mHolds = false;
  mSustainDown = false;
  keys = {};
  mKeysForgotten = true;
  ShowKeys();
}

void MidiDispatch::Silence() {
  mChordRecording = mRecords = false;
  ForgetKeys();
  sequencer.ForgetNotes();
  for (int b = 0; b < kNumBlocks; ++b) {
    mEngine.synth.Block(b).SilenceVoicesAndClearMidiState();
    mEngine.synth.Block(b).SnapAudioStateToCurrentParams();
  }
  FollowParams();
}

void MidiDispatch::NoteParam(int param) {
  mParamsChanged |= kVelmoraParams.PlaceOf(param).block >= 0;
  mPolyphonyChanged |= param == GlobalParam::kPolyphony;
}

void MidiDispatch::FollowParams() {
  mEngine.synth.UpdateArps();
  bool changed = std::exchange(mParamsChanged, false);
  for (int b = 0; b < kNumBlocks; ++b) {
    if (!mEngine.synth.Block(b).TakeForgotten()) continue;
    changed = true;
    // With its list emptied, the block gets a note-on from Update for each note that should still
    // be held.
    mTold[b].notes.reset();
  }
  if (changed) {
    Update(0);
    ReachBlocks();
  }
  if (!std::exchange(mPolyphonyChanged, false)) return;
  for (int b = 0; b < kNumBlocks; ++b) FillVoices(b);
}

// Plays what hands hold and doesn't sound, as far as the block has voices.
void MidiDispatch::FillVoices(int block) {
  if (mEngine.synth.Block(block).Arpeggiates()) return;
  const NoteSet sounding = mEngine.synth.Block(block).HeldNotes();
  const NoteSet held = NotesOfKeys(block, keys.ByHand(block)) | sequencer.HeldNotes(block),
                silent = InSplit(block, held & mTold[block].notes & ~sounding);
  const int voices =
      mEngine.BlockSwitch(block, P::kLegato) ? 1 : static_cast<int>(mEngine.Param(GlobalParam::kPolyphony));
  // When the polyphony goes from 4 to 8 with 6 notes held and 4 of them sounding, there is room
  // for 4, so both silent ones start. With less room the newest get it.
  StartNotes(block, silent, std::max(voices - static_cast<int>(sounding.count()), 0), 0);
}

void MidiDispatch::ShowKeys() {
  NoteSet pressed, roots, notes;
  ForEachNote(keys.ByHand(), [&](int key) {
    notes |= keys.mKeyNotes[key];
    roots.set(keys.mKeyRootNote[key]);
  });
  // With Hold or a recording a key ends by pressing it again, so the pressed key shows even where
  // the scale moved its note.
  pressed = mHolds || mRecords ? notes | keys.ByHand() : notes;
  const bool chord = PlaysChord() && !mRecords;
  picture.pressed.Store(pressed);
  picture.roots.Store(chord ? roots : NoteSet());
  picture.voices.Store(chord ? notes & ~roots : NoteSet());
  picture.recorded.Store(mRecords ? keys.mKeyHeld : NoteSet());
}
