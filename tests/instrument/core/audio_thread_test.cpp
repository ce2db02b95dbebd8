/*
 * Plays an instrument as an audio device would and checks that its audio path neither allocates
 * memory nor waits for the state lock. The first test does so on one thread, with the edits made
 * between buffers and left out of the count. The second sets an editing and a host thread against
 * the playing one; they share the flag that ends them and the count of buffers that paces the
 * edits. Once both are joined, it lets go of all that could hold a note and expects silence from
 * every block.
 */
#include <gtest/gtest.h>

#include <thread>

#include "allocations.h"
#include "instrument/core/performance/midi_dispatch.h"
#include "player/instrument_player.h"
#include "support/random.h"

using iplug::IMidiMsg;
using P = BlockParam;

namespace {

// The block size announced to the instrument and the length of each buffer here, so no call of
// Play may ask for more frames.
constexpr int kMostFrames = 1024;

// What a device does, without anything of the test around it.
class Device {
 public:
  explicit Device(Velmora& velmora) : mVelmora(velmora) {
    velmora.SetSampleRate(48000);
    velmora.SetBlockSize(kMostFrames);
    velmora.OnReset();
  }
  void Play(int frames) {
    double* inputs[2] = {mInput.data(), nullptr};
    double* outputs[2] = {mLeft.data(), mRight.data()};
    mVelmora.ProcessBlock(inputs, outputs, frames);
    for (int i = 0; i < frames; ++i) finite &= std::isfinite(mLeft[i]) && std::isfinite(mRight[i]);
  }
  // Stays false after the first bad sample, so one look at the end covers all buffers played
  // before.
  bool finite = true;

 private:
  Velmora& mVelmora;
  std::vector<double> mInput = std::vector<double>(kMostFrames, 0.1);
  // Both copy mInput, which has to be declared before them because members are initialised in that
  // order.
  std::vector<double> mLeft = mInput, mRight = mInput;
};

TEST(AudioThread, NeitherAllocatesNorWaits) {
  const auto velmora = MakePlug({});
  Device device(*velmora);
  // Takes plain values such as 20000 for a cutoff and normalizes them, the form in which an edit
  // from the UI arrives.
  const auto set = [&](int param, double value) {
    velmora->SendParameterValueFromUI(param, velmora->GetParam(param)->ToNormalized(value));
  };
  for (int b = 0; b < 4; ++b) set(BlockParamIndex(b, P::kOscOn), 1);
  set(BlockParamIndex(1, P::kAM), 1);
  set(BlockParamIndex(1, P::kSendTo), 1);
  Random random(7);
  const std::vector<float> sound(4800, 0.5f);
  int allocations = 0;
  for (int round = 0; round < 60; ++round) {
    set(BlockParamIndex(random.Below(4), P::kCutoff), random.Uniform(20, 20000));
    set(BlockParamIndex(2, P::kOscOn), round % 2);
    set(BlockParamIndex(3, P::kLegato), round % 3 == 0);
    set(GlobalParam::kPolyphony, 1 + random.Below(24));
    set(GlobalParam::kMacro, random.Bipolar());
    velmora->SetLink(LinkSource::Macro(0), BlockParamIndex(0, P::kCutoff), random.Bipolar());
    velmora->SetScale(random.Below(12), random.Below(15));
    velmora->SetHold(round % 5 == 0);
    velmora->SetHoldOneKeyFlip(round % 2);
    velmora->SetRecordedChord({0, 3, 7, 10}, round % 3 == 1);
    if (round % 7 == 3) {
      velmora->StartChordRecording();
    } else {
      velmora->StopChordRecording();
    }
    set(BlockParamIndex(round % 4, P::kArpOn), round % 8 < 4);
    set(BlockParamIndex(0, P::kArpRate), random.Uniform(1, 100));
    set(BlockParamIndex(0, P::kArpType), random.Below(10));
    velmora->SetArpSource(1, round % 2 ? 0 : -1);
    velmora->PlayPreview(sound, 1, 44100, random.Uniform(), 1);

    // Created after the edits, which may allocate; from here on come just the MIDI messages and
    // the buffer.
    AllocationCount count;
    // Even steps press a key and odd ones release another random key, so many notes stay held into
    // later rounds.
    for (int i = 0; i < 6; ++i) {
      const int key = 36 + random.Below(48);
      velmora->ProcessMidiMsg(i % 2 ? IMidiMsg::NoteOff(key, i) : IMidiMsg::NoteOn(key, 100, i));
    }
    velmora->ProcessMidiMsg(IMidiMsg::PitchWheel(random.Bipolar(), 20));
    velmora->ProcessMidiMsg(IMidiMsg::ControlChange(IMidiMsg::kSustain, random.Below(128), 30));
    // Between 1 and 1024 frames, so the offsets of up to 30 above may lie beyond the end of a
    // short buffer.
    device.Play(1 + random.Below(kMostFrames));
    // The first ten rounds may still allocate what is kept afterwards; rounds 10 to 59 count.
    if (round >= 10) allocations += count.Count();
  }
  EXPECT_EQ(allocations, 0);
  EXPECT_EQ(velmora->mStateLock.AudioWaits(), 0);
}

// Everything at once, for the thread sanitizer: one thread plays, one edits, one is a host that takes the
// lock.
class Torture : public ::testing::Test {
 protected:
  using Values = std::vector<double>;

  Values Defaults() const {
    Values values;
    for (int i = 0; i < velmora->ParamCount(); ++i) values.push_back(velmora->GetParam(i)->GetDefault());
    return values;
  }
  // Wild, but not so heavy that it takes minutes.
  Values Wild(uint64_t seed) const {
    Random random(seed);
    Values values;
    for (int i = 0; i < velmora->ParamCount(); ++i) {
      values.push_back(velmora->GetParam(i)->FromNormalized(random.Uniform()));
    }
    for (int b = 0; b < kNumBlocks; ++b) {
      values[BlockParamIndex(b, P::kUnison)] = random.Below(3);
      values[BlockParamIndex(b, P::kVocoder)] = b == 3;
    }
    values[GlobalParam::kPolyphony] = 3;
    return values;
  }
  void Apply(const Values& values) {
    // Lives until the function returns and so spans the whole loop of Set calls.
    const Velmora::WholeState state(*velmora);
    for (int i = 0; i < velmora->ParamCount(); ++i) velmora->GetParam(i)->Set(values[i]);
  }

  void Edit() {
    Random random(1);
    const Values sets[] = {Defaults(), Wild(5)};
    const std::vector<float> sound(9600, 0.5f);
    for (int i = 0; !done; ++i) {
      // Edits come faster than any hand, but not without limit: each buffer has to carry them out.
      while (!done && i > 10 * played) std::this_thread::yield();
      const int param = random.Below(velmora->ParamCount());
      // The remainder finds kUnison in whichever block it belongs to, which needs the blocks'
      // parameters to follow one another in strides of kCount.
      const bool heavy = param == GlobalParam::kPolyphony || param % P::kCount == P::kUnison;
      if (!heavy) velmora->SendParameterValueFromUI(param, random.Uniform());
      if (i % 50 == 0) Apply(sets[random.Below(2)]);
      // The periods have no common factor, so the calls meet in ever other combinations; at i = 0
      // all of them run.
      if (i % 7 == 0) velmora->SetScale(random.Below(12), random.Below(15));
      if (i % 11 == 0) velmora->SetRecordedChord({0, 3 + random.Below(2), 7}, random.Below(2));
      if (i % 13 == 0) velmora->ToggleHold();
      if (i % 17 == 0) velmora->PlayPreview(sound, 2, 44100, random.Uniform(), random.Uniform());
      if (i % 19 == 0) velmora->ToggleLink(LinkSource::Macro(random.Below(8)), random.Below(3503));
      if (i % 23 == 0)
        velmora->ToggleLink(LinkSource::Lfo(random.Below(8), random.Below(4)), 2201 + random.Below(80));
      if (i % 101 == 0) velmora->Panic();
      velmora->IdleTick();
    }
  }
  void Host() {
    Random random(2);
    while (!done) {
      for (int i = 0; i < 1000; ++i) velmora->SetParameterFromHost(random.Below(200), random.Uniform());
      const std::lock_guard lock(velmora->mStateLock);
    }
  }
  void Perform(int buffers) {
    Random random(3);
    for (int i = 0; i < buffers; ++i) {
      for (int k = random.Below(4); k > 0; --k) {
        // Offsets stay below 64 and a buffer has at least 64 frames, so each of these notes falls
        // inside its buffer.
        const int key = 40 + random.Below(24), at = random.Below(64);
        velmora->ProcessMidiMsg(random.Below(2) ? IMidiMsg::NoteOff(key, at) : IMidiMsg::NoteOn(key, 90, at));
      }
      velmora->ProcessMidiMsg(IMidiMsg::PitchWheel(random.Bipolar()));
      velmora->ProcessMidiMsg(IMidiMsg::ControlChange(random.Below(3), random.Below(128)));
      if (i % 5 == 0) velmora->ProcessMidiMsg(IMidiMsg::ControlChange(IMidiMsg::kSustain, random.Below(128)));
      device.Play(64 + random.Below(128));
      ++played;
    }
    EXPECT_TRUE(device.finite);
  }

  const std::unique_ptr<Velmora> velmora = MakePlug({});
  Device device{*velmora};
  // Has to be set before the threads are joined, since both loop until they see it.
  std::atomic<bool> done{false};
  // Edit waits while its counter is above ten times this: after 3 buffers, edit 31 waits for the
  // fourth.
  std::atomic<int> played{0};  // buffers
};

TEST_F(Torture, LeavesTheSoundFiniteAndNoVoiceBehind) {
  std::thread editor([this] { Edit(); });
  std::thread host([this] { Host(); });
  Perform(400);
  done = true;
  editor.join();
  host.join();

  Apply(Defaults());
  // Hold, pressed keys and the sustain pedal can each keep a note alive, so all three are released
  // before voices are counted.
  velmora->SetHold(false);
  for (int key = 0; key < 128; ++key) velmora->ProcessMidiMsg(IMidiMsg::NoteOff(key));
  velmora->ProcessMidiMsg(IMidiMsg::ControlChange(IMidiMsg::kSustain, 0));
  // 48 buffers of 1024 frames are 49152, a little over a second at 48 kHz, in which the released
  // voices die away.
  for (int i = 0; i < 48; ++i) device.Play(kMostFrames);
  for (int b = 0; b < kNumBlocks; ++b) {
    EXPECT_TRUE(velmora->Block(b).HeldNotes().none()) << b;
    EXPECT_FALSE(velmora->Block(b).HasActiveVoices()) << b;
  }
  EXPECT_EQ(velmora->mStateLock.AudioWaits(), 0);
}

}  // namespace
