/*
 * Holds MIDI messages sorted by frame offset and plays them at their own frames by cutting the
 * buffer into stretches. ProcessBlock has BeginStretch play what is due, renders the busy voices
 * up to the next message, then has EndStretch advance the clock and the offsets that remain. Play
 * turns a message into an event for the allocator, which picks the voices.
 */
#include "framework/synth/midi_synth.h"

namespace iplug {

namespace {
constexpr double kControlGlideSeconds = 0.01;
constexpr int kNoParameter = 127 << 7 | 127;
}  // namespace

MidiSynth::MidiSynth() {
  mQueue.reserve(kQueueSize);
  mRegistered.fill(kNoParameter);
}

// In Play a message without a status means a transposition. Only Transpose may queue one, so those
// that come in here are dropped.
void MidiSynth::Add(const IMidiMsg& msg, const NoteStart& note) {
  if (msg.StatusMsg() != IMidiMsg::kNone) Insert(msg, note);
}

void MidiSynth::Insert(const IMidiMsg& msg, const NoteStart& note) {
  // From 768 waiting messages on, only those that end notes still get in, up to 1024. That is also
  // the reserved size, so the insertion never reallocates.
  if (mQueue.size() >= static_cast<size_t>(msg.EndsNotes() ? kQueueSize : kQueueSize - kKeptForEnds)) return;
  const auto at = std::upper_bound(mQueue.begin(), mQueue.end(), msg.mOffset,
                                   [](int offset, const Queued& q) { return offset < q.msg.mOffset; });
  mQueue.insert(at, {msg, note});
}

void MidiSynth::SetSampleRateAndBlockSize(double sampleRate, int blockSize) {
  mAllocator.SetControlGlide(static_cast<int>(kControlGlideSeconds * sampleRate));
  ForEachVoice([&](SynthVoice& voice) { voice.SetSampleRateAndBlockSize(sampleRate, blockSize); });
  mAllocator.Clear();
}

bool MidiSynth::ProcessBlock(double** inputs, double** outputs, int nInputs, int nOutputs, int nFrames) {
  if (mQueue.empty() && !mVoicesActive) return false;
  for (int first = 0; first < nFrames;) {
    // A stretch has at least one frame, since what is due has left the queue and the next offset
    // is above 0. With 64 frames and messages at 0 and 20, the stretches are 20 and 44 frames
    // long.
    const int frames = BeginStretch(nFrames - first);
    for (int i = 0; i < mAllocator.ActiveVoices(); ++i) {
      SynthVoice& voice = *mAllocator.Voice(i);
      if (voice.GetBusy())
        voice.ProcessSamplesAccumulating(inputs, outputs, nInputs, nOutputs, first, frames);
    }
    EndStretch(frames);
    first += frames;
  }
  mVoicesActive = mAllocator.AnyBusy();
  return true;
}

int MidiSynth::BeginStretch(int mostFrames) {
  size_t due = 0;
  for (; due < mQueue.size() && mQueue[due].msg.mOffset <= 0; ++due) Play(mQueue[due]);
  mQueue.erase(mQueue.begin(), mQueue.begin() + due);
  return mQueue.empty() ? mostFrames : std::min(mQueue.front().msg.mOffset, mostFrames);
}

void MidiSynth::EndStretch(int frames) {
  mAllocator.AdvanceControls(frames);
  mTime += frames;
  // Offsets count from the next stretch: a message at 100 stands at 36 after a buffer of 64
  // frames.
  for (Queued& queued : mQueue) queued.msg.mOffset -= frames;
}

void MidiSynth::Play(const Queued& queued) {
  const IMidiMsg& msg = queued.msg;
  VoiceInputEvent event;
  event.note = queued.note;
  // Channel 1 speaks for every voice, the others for the notes that began on them.
  event.address.channel = msg.Channel() == 0 ? VoiceAddress::kAny : msg.Channel();
  const auto send = [&](VoiceInputEvent::EAction action, double value) {
    event.action = action;
    event.value = value;
    mAllocator.Handle(event, mTime);
  };
  switch (msg.StatusMsg()) {
    case IMidiMsg::kNone:
      return send(VoiceInputEvent::kTranspose, queued.note.transpose);
    case IMidiMsg::kNoteOn:
    case IMidiMsg::kNoteOff:
      event.address.key = msg.NoteNumber();
      return send(msg.IsNoteOn() ? VoiceInputEvent::kNoteOn : VoiceInputEvent::kNoteOff,
                  msg.Velocity() / 127.0);
    case IMidiMsg::kPolyAftertouch:
      event.address.key = msg.NoteNumber();
      return send(VoiceInputEvent::kPressure, msg.mData2 / 127.0);
    case IMidiMsg::kChannelAftertouch:
      return send(VoiceInputEvent::kPressure, msg.mData1 / 127.0);
    case IMidiMsg::kPitchWheel: {
      if (msg.Channel() == 0) return;  // the engine bends by this wheel itself
      // A device's range of 0 counts as set. A wheel value of 1 with a range of 2 semitones gives
      // 1 * 2 / 12, about 0.167 octaves.
      const int range = mDeviceRange >= 0 ? mDeviceRange : mPitchBendRange;
      return send(VoiceInputEvent::kPitchBend, msg.PitchWheelValue() * range / 12);
    }
    case IMidiMsg::kControlChange:
      if (TakeRangeMessage(msg)) return;
      if (msg.mData1 == IMidiMsg::kTimbre) return send(VoiceInputEvent::kTimbre, msg.mData2 / 127.0);
      if (msg.mData1 == IMidiMsg::kSustain) return send(VoiceInputEvent::kSustain, msg.mData2 / 127.0);
      if (msg.mData1 == IMidiMsg::kAllNotesOff || msg.mData1 == IMidiMsg::kAllSoundOff) {
        return send(VoiceInputEvent::kAllNotesOff, 0);
      }
      return;
    default:
      return;
  }
}

// Registered parameter 0 is the range of the wheel, in semitones.
bool MidiSynth::TakeRangeMessage(const IMidiMsg& msg) {
  int& registered = mRegistered[msg.Channel()];
  switch (msg.mData1) {
    case 101:
      // Replaces the upper 7 bits and keeps the lower ones. From 16383, a 0 here gives 127, and a
      // 0 by controller 100 then gives 0.
      registered = msg.mData2 << 7 | (registered & 127);
      return true;
    case 100:
      registered = (registered & ~127) | msg.mData2;
      return true;
    case 6:
      // One range serves channels 2 to 16 and takes effect with the next wheel message. On channel
      // 1 the value is swallowed.
      if (registered == 0 && msg.Channel() > 0) mDeviceRange = msg.mData2;
      return true;
    case 38:
      return true;
    default:
      return false;
  }
}

}  // namespace iplug
