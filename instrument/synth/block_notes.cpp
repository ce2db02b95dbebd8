// Which notes a block plays, and how: by itself or through its arpeggiator.

#include <algorithm>

#include "instrument/synth/block_core.h"

using iplug::IMidiMsg;

// A message passes Take first, and if refused there it restarts no LFO and reaches neither
// arpeggiator nor synth. While the arpeggiator is on, keys go to it alone, but the pedal goes to
// both.
void BlockCore::Play(const IMidiMsg& msg, int lane, bool fromSequencer, bool linkedArpActive) {
  const bool on = msg.IsNoteOn(), off = msg.IsNoteOff();
  iplug::NoteStart note{.lane = lane, .glideFrom = on ? mKeyFlip.From(msg.NoteNumber()) : -1};
  const NoteInput::Context context{state.settings, state.smartGlide, mPosition + msg.mOffset,
                                   state.sampleRate};
  if (!input.Take(msg, context, note)) return;
  if (on) RestartLfosAt(msg.mOffset);

  const bool isPedal = msg.StatusMsg() == IMidiMsg::kControlChange && msg.mData1 == IMidiMsg::kSustain;
  if (msg.IsAllNotesOff()) {
    arp.Stop(msg.mOffset, *this);
  } else if (arp.settings.on && (on || off || isPedal)) {
    arp.Add(msg, fromSequencer, linkedArpActive);
    if (on || off) return;
  }
  // Drawn only for keys that start voices directly; the arpeggiator draws from the same sequence
  // through NextFlipFlop.
  if (on) note.flipFlop = input.NextFlipFlop();
  synth.Add(msg, note);
}

// The arpeggiator's steps come in here and skip input.Take, which has already seen the keys behind
// them.
void BlockCore::NoteOn(int offset, int note, int velocity, const iplug::NoteStart& start, bool restartsLfos) {
  synth.Add(IMidiMsg::NoteOn(note, velocity, offset), start);
  if (restartsLfos) RestartLfosAt(offset);
}

// Keeps mNoteOns sorted: 10 put into {0, 64} gives {0, 10, 64}. Once kMostNoteOns are waiting,
// further restarts are dropped.
void BlockCore::RestartLfosAt(int offset) {
  offset = std::max(offset, 0);
  if (mNoteOns.size() == kMostNoteOns) return;
  mNoteOns.insert(std::upper_bound(mNoteOns.begin(), mNoteOns.end(), offset), offset);
}

void BlockCore::BeginKeyFlip(const KeySet& newKeys) {
  const BlockSettings& s = state.settings;
  if (!s.on || arp.settings.on) return;
  KeySet oldKeys, played = newKeys;
  for (const int key : input.Held()) oldKeys.set(key);
  // Both ends of the split belong to it: with 48 to 72, key 47 is dropped while 48 and 72 stay.
  for (int key = 0; key < 128 && s.splitOn; ++key) {
    if (key < s.splitLow || key > s.splitHigh) played.reset(key);
  }
  if (s.smartGlide && !s.legato) state.smartGlide.Replace(oldKeys, played, mPosition);
  mKeyFlip.Begin(oldKeys, played, input.Held().empty() ? -1 : input.Held().back(), s.smartGlide);
}

void BlockCore::SetArpLeader(const BlockCore& leader) {
  mArpLeader = &leader;
  arp.Stop(0, *this);
  // Needed even if the new leader leaves the play mode as it was, since UpdatePlayMode then
  // returns early. The leader is kept by pointer and must outlive its use here.
  Forget();
  UpdateArp();
}

void BlockCore::UpdateArp() {
  // Legato stays the block's own; all other settings come from the leader.
  const bool legato = mArpKnobs.legato;
  arp.settings = mArpLeader->mArpKnobs;
  arp.settings.legato = legato;
  UpdatePlayMode();
}

// Voices that were started in one way can't be ended in another: all notes end with a change.
void BlockCore::UpdatePlayMode() {
  const BlockSettings& s = state.settings;
  // A kPoly arpeggiator overrides the legato knob, so its chords get separate voices.
  const bool chords = arp.settings.on && arp.settings.type == ArpSettings::kPoly;
  const PlayMode before = mPlayMode;
  mPlayMode = {s.on, s.legato && !chords, arp.settings.on};
  if (mPlayMode == before) return;
  if (mPlayMode.legato != before.legato) {
    CutVoices();
  } else if (mPlayMode.on != before.on) {
    for (Voice& voice : voices) voice.FadeOut();
  }
  // Stop may still send notes through *this, so Forget follows and clears the synth's queue. The
  // allocator changes mode only once it is empty.
  arp.Stop(0, *this);
  Forget();
  synth.Allocator().SetPolyMode(mPlayMode.legato ? iplug::VoiceAllocator::kLegato
                                                 : iplug::VoiceAllocator::kPoly);
}

void BlockCore::CutVoices() {
  for (Voice& voice : voices) voice.Cut();
}

void BlockCore::Forget() {
  input.Clear();
  mNoteOns.clear();
  synth.ClearMidi();
  synth.Allocator().Clear();  // releases what still sounds
  state.smartGlide.Clear();
  mForgotten = true;
}

void BlockCore::Silence() {
  arp.Reset();
  Forget();
  // Forget merely releases voices; these resets end their sound at once.
  for (Voice& voice : voices) voice.Reset();
  state.tails.Clear();
  state.lastPitch = 0;
  state.nextLane = 0;
  state.samplesStarted = 0;
}

void BlockCore::Arpeggiate(const SongClock& transport, int frames, const float* trigger,
                           const Levels& levels) {
  // Reads the last frame, so a piece needs at least one.
  mStepTrigger = trigger ? trigger[frames - 1] : -1;
  if (arp.Rests()) return mArpValues.fill(0);
  const ModSources sources = SourcesNow(levels);
  Row row;
  // Asks for one frame only: modulation of the arpeggiator stands still for a whole piece.
  const auto sum = [&](int destination) -> double {
    return state.modulation.Total(destination, sources, row, 1).At(0);
  };
  using P = BlockParam;
  arp.modulation = {sum(P::kArpRate),       sum(P::kArpSteps),      sum(P::kArpSwing),
                    sum(P::kArpType),       sum(P::kArpRandom),     sum(P::kArpRandom + 1),
                    sum(P::kArpRandom + 2), sum(P::kArpRandom + 3), mSwing};
  arp.Process(transport, state.sampleRate, frames, trigger, *this);
  // An arpeggiator that is off can still be busy and get this far, hence the second check.
  for (int i = 0; i < Arpeggiator::kLanes; ++i)
    mArpValues[i] = arp.settings.on ? arp.LaneRow(i)[frames - 1] : 0;
}
