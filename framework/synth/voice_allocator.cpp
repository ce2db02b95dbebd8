/*
 * Chooses the voice for a note-on and keeps voices, held keys and pedal in step. Events enter by
 * Handle: a note-on goes through NoteOn to Start, a note-off leads to Stop, to a pedal mark or
 * back to an earlier key, and controllers glide on the matching voices. A voice's mKey ties it to
 * its key until Stop; mSoundingKey outlives that, and mStartOrder is the age by which voices are
 * reused.
 */
#include "framework/synth/voice_allocator.h"

#include <stdexcept>

namespace iplug {

VoiceAllocator::HeldKey* VoiceAllocator::KeyList::Find(int key) {
  const auto it = std::find_if(mKeys.begin(), mKeys.end(), [key](const HeldKey& h) { return h.key == key; });
  return it == mKeys.end() ? nullptr : &*it;
}
void VoiceAllocator::KeyList::Add(int key, const VoiceInputEvent& event) {
  // A key pressed again while it is held keeps its place in the order and takes the new event.
  if (HeldKey* held = Find(key)) {
    held->event = event;
  } else if (mKeys.size() < mKeys.capacity()) {
    mKeys.push_back({key, event});
  }
}
void VoiceAllocator::KeyList::Remove(int key) {
  std::erase_if(mKeys, [key](const HeldKey& h) { return h.key == key; });
}

VoiceAllocator::VoiceAllocator() {
  mVoices.reserve(kMaxVoices);
}

void VoiceAllocator::AddVoice(SynthVoice* voice, int zone) {
  if (VoiceCount() >= kMaxVoices) throw std::runtime_error("VoiceAllocator: max voices exceeded!");
  voice->mKey = voice->mSoundingKey = -1;
  voice->mZone = zone;
  mVoices.push_back(voice);
}

void VoiceAllocator::SetMaxVoices(int count) {
  mMaxVoices = count;
  // Note-offs reach only voices below the limit, so those beyond it have to be stopped now.
  for (int i = std::max(count, 0); i < VoiceCount(); ++i) {
    if (mVoices[i]->GetBusy()) Stop(i);
  }
}

// Calls the action with the index of each active voice that fits. Released voices have mKey -1, so
// an address with a key passes them by, while kAny also reaches notes that are dying away.
template <class Action>
void VoiceAllocator::ForMatching(const VoiceAddress& address, Action action) {
  constexpr int kAny = VoiceAddress::kAny;
  for (int i = 0; i < ActiveVoices(); ++i) {
    const SynthVoice& voice = *mVoices[i];
    if ((address.zone == kAny || address.zone == voice.mZone) &&
        (address.channel == kAny || address.channel == voice.mChannel) &&
        (address.key == kAny || address.key == voice.mKey)) {
      action(i);
    }
  }
}

void VoiceAllocator::Handle(const VoiceInputEvent& event, int64_t time) {
  const auto control = [&](ControlRamp SynthVoice::*ramp, double Channel::*kept) {
    ForMatching(event.address, [&](int i) { (mVoices[i]->*ramp).Glide(event.value, mControlGlide); });
    // Pressure on a single key stays with its voices. Without a key, the value is also kept for
    // notes that start later on the channel.
    if (event.address.key != VoiceAddress::kAny) return;
    for (int c = 0; c < 16; ++c) {
      if (event.address.channel == VoiceAddress::kAny || event.address.channel == c) {
        mChannels[c].*kept = event.value;
      }
    }
  };
  switch (event.action) {
    case VoiceInputEvent::kNoteOn:
      return NoteOn(event, time);
    case VoiceInputEvent::kNoteOff:
      return NoteOff(event);
    case VoiceInputEvent::kPitchBend:
      return control(&SynthVoice::mPitchBend, &Channel::bend);
    case VoiceInputEvent::kPressure:
      return control(&SynthVoice::mPressure, &Channel::pressure);
    case VoiceInputEvent::kTimbre:
      return control(&SynthVoice::mTimbre, &Channel::timbre);
    case VoiceInputEvent::kSustain:
      mPedalDown = event.value >= 0.5;
      if (!mPedalDown) PedalUp();
      return;
    case VoiceInputEvent::kAllNotesOff:
      return Clear();
    case VoiceInputEvent::kTranspose:
      return ForMatching(event.address, [&](int i) {
        if (mVoices[i]->GetBusy() && !mVoices[i]->Released()) mVoices[i]->Transpose(event.value);
      });
  }
}

void VoiceAllocator::AdvanceControls(int frames) {
  for (int i = 0; i < ActiveVoices(); ++i) {
    SynthVoice& voice = *mVoices[i];
    voice.mPitchBend.Advance(frames);
    voice.mPressure.Advance(frames);
    voice.mTimbre.Advance(frames);
  }
}

bool VoiceAllocator::AnyBusy() const {
  for (int i = 0; i < ActiveVoices(); ++i) {
    if (mVoices[i]->GetBusy()) return true;
  }
  return false;
}

bool VoiceAllocator::IsHeld(int key) const {
  return std::any_of(mHeld.mKeys.begin(), mHeld.mKeys.end(),
                     [key](const HeldKey& h) { return h.key == key; });
}

void VoiceAllocator::Clear() {
  mHeld.Clear();
  mPedalDown = false;
  mLowestVelocity = 1;
  mNext = 0;
  // The time of -1 in an empty entry never equals a sample count, which keeps Allocate from
  // indexing mVoices with -1. mChannels stays, so later notes still begin with the last controller
  // values.
  mLastFor.fill({});
  for (int i = 0; i < VoiceCount(); ++i) Stop(i);
}

void VoiceAllocator::NoteOn(const VoiceInputEvent& event, int64_t time) {
  const int key = event.address.key;
  if (key < 0 || key > 127 || ActiveVoices() == 0) return;
  VoiceInputEvent started = event;
  started.note.othersHeld =
      std::any_of(mHeld.mKeys.begin(), mHeld.mKeys.end(), [key](const HeldKey& h) { return h.key != key; });
  // This has to come before the new key is added, while Last() is still an earlier key. If no busy
  // voice is on that key, one is allocated as in poly mode.
  int voice = mMode == kLegato && !mHeld.Empty() ? VoiceOnKey(mHeld.Last().key) : -1;
  if (voice < 0) voice = Allocate(key, time);
  Start(voice, started);

  mHeld.Add(key, event);
  mLowestVelocity = std::min(mLowestVelocity, event.value);
}

void VoiceAllocator::NoteOff(const VoiceInputEvent& event) {
  const int key = event.address.key;
  mHeld.Remove(key);
  const bool othersHeld = !mHeld.Empty();
  // One voice for several held keys goes back to the key that was pressed before.
  const bool shared = othersHeld && (mMode == kLegato || (ActiveVoices() == 1 && !mPedalDown));
  if (shared) {
    int playing = -1;
    ForMatching(event.address, [&](int i) { playing = playing < 0 ? i : playing; });
    // Returning changes the voice's mKey, so the loop below no longer finds and stops it. With 60
    // and 64 held in legato, letting go of 64 restarts its voice on 60; letting go of 60 instead
    // finds no voice there, and 64 sounds on.
    if (playing >= 0 && VoiceOnKey(mHeld.Last().key) < 0) ReturnToLastHeld(playing);
  }
  if (!othersHeld) mLowestVelocity = 1;
  ForMatching(event.address, [&](int i) {
    if (mPedalDown) {
      mVoices[i]->mPedalHeld = true;
    } else {
      Stop(i);
    }
  });
}

// The mark belongs to a voice, not to a key: if a key was struck again on another voice while the
// pedal was down, only the earlier voice stops.
void VoiceAllocator::PedalUp() {
  for (int i = 0; i < ActiveVoices(); ++i) {
    if (mVoices[i]->mPedalHeld) Stop(i);
  }
}

// The voice that was started last on a key that is still down; -1 for none.
int VoiceAllocator::VoiceOnKey(int key) const {
  int found = -1;
  for (int i = 0; i < ActiveVoices(); ++i) {
    const SynthVoice& voice = *mVoices[i];
    if (voice.mKey != key || !voice.GetBusy()) continue;
    if (found < 0 || voice.mStartOrder > mVoices[found]->mStartOrder) found = i;
  }
  return found;
}

int VoiceAllocator::Allocate(int key, int64_t time) {
  Allocation& last = mLastFor[key];
  // Two note-ons for key 60 at sample 480 get the same voice. The sounding key is compared because
  // another key may have taken that voice at the same sample.
  const bool twice =
      last.time == time && last.voice < ActiveVoices() && mVoices[last.voice]->mSoundingKey == key;
  int voice = twice ? last.voice : FindFreeVoice();
  if (voice < 0) voice = FindVoiceToSteal(key);
  last = {voice, time};
  mNext = voice + 1;
  return voice;
}

// An idle voice, else the one released first, else -1.
int VoiceAllocator::FindFreeVoice() const {
  const int count = ActiveVoices();
  int released = -1;
  for (int n = 0; n < count; ++n) {
    // Begins after the voice allocated last and wraps: with 4 voices and mNext at 4, voice 0 comes
    // first. NoteOn has returned before this if there are no active voices, so count isn't 0.
    const int i = (mNext + n) % count;
    const SynthVoice& voice = *mVoices[i];
    if (!voice.GetBusy()) return i;
    // Among released voices the earliest start wins, whatever the order of their releases.
    if (voice.Released() && (released < 0 || voice.mStartOrder < mVoices[released]->mStartOrder))
      released = i;
  }
  return released;
}

// The voice held longest; one that plays the new key only when all do.
int VoiceAllocator::FindVoiceToSteal(int key) const {
  // Reached only when all active voices are busy and unreleased. With 60, 60 and 64 started in
  // this order, a new 60 takes the voice of 64.
  int other = -1, any = 0;
  for (int i = 0; i < ActiveVoices(); ++i) {
    const SynthVoice& voice = *mVoices[i];
    if (voice.mStartOrder < mVoices[any]->mStartOrder) any = i;
    if (voice.mSoundingKey == key) continue;
    if (other < 0 || voice.mStartOrder < mVoices[other]->mStartOrder) other = i;
  }
  return other < 0 ? any : other;
}

void VoiceAllocator::Start(int index, const VoiceInputEvent& event) {
  SynthVoice& voice = *mVoices[index];
  // A note-on addresses the channel that it came on; channel 1 is 0 here although it speaks for all.
  const int channel = event.address.channel == VoiceAddress::kAny ? 0 : event.address.channel;
  const Channel& now = mChannels[channel & 15];
  // Jump drops a glide left over from the voice's former note. The fields are all set before
  // Trigger, so it can read them.
  voice.mPitchBend.Jump(now.bend);
  voice.mPressure.Jump(now.pressure);
  voice.mTimbre.Jump(now.timbre);
  voice.mStartOrder = ++mStarts;
  voice.mChannel = channel;
  voice.mKey = voice.mSoundingKey = event.address.key;
  voice.mPedalHeld = false;
  voice.Trigger(event.value, event.note);
}

// Needs at least one held key. The stored note-on is played with the lowest velocity since no key
// was down: after 0.9 and 0.4, the return has 0.4.
void VoiceAllocator::ReturnToLastHeld(int voice) {
  VoiceInputEvent event = mHeld.Last().event;
  event.value = mLowestVelocity;
  event.note.glideFrom = -1;
  event.note.othersHeld = event.note.returned = true;
  Start(voice, event);
}

void VoiceAllocator::Stop(int index) {
  // Comes before Release, so that Released() is already true inside it.
  mVoices[index]->mKey = -1;
  mVoices[index]->mPedalHeld = false;
  mVoices[index]->Release();
}

}  // namespace iplug
