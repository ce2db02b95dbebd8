/*
 * Plays MIDI messages into a synth with four simple voices and checks which voice sounds which
 * key, and from which frame. Messages are only queued by On(), Off(), Pedal() and Add(); they take
 * effect when Render() processes a block of 512 frames. Keys() renders and then describes the
 * voices in one line, so each call also moves time on by a block.
 */
#include "framework/synth/midi_synth.h"

#include <gtest/gtest.h>

#include <memory>
#include <string>

using namespace iplug;

namespace {

// Sounds while its key is down, and until Fade() afterwards. Writes the key into every frame it plays.
struct Tone : SynthVoice {
  bool GetBusy() const override { return sounding; }
  void Trigger(double velocity, const NoteStart& start) override {
    level = velocity;
    note = start;
    sounding = true;
    ++starts;
  }
  // Does nothing, so a released voice stays busy until a test sets sounding to false.
  void Release() override {}
  void ProcessSamplesAccumulating(double**, double** outputs, int, int, int first, int frames) override {
    // Adds its key to the frame, so the output tells which keys sound together: 60 and 50 give
    // 110.
    for (int i = first; i < first + frames; ++i) outputs[0][i] += mSoundingKey;
  }
  double level = 0;
  NoteStart note;
  bool sounding = false;
  int starts = 0;
};

class Synth : public testing::Test {
 protected:
  Synth() {
    for (auto& voice : voices) {
      voice = std::make_unique<Tone>();
      synth.AddVoice(voice.get());
    }
    // One voice fewer than there are, so a test can see that the limit counts and not the number
    // of voices.
    Allocator().SetMaxVoices(3);
    synth.SetSampleRateAndBlockSize(48000, 512);
  }
  VoiceAllocator& Allocator() { return synth.Allocator(); }
  void On(int key, int velocity = 127, int offset = 0) { synth.Add(IMidiMsg::NoteOn(key, velocity, offset)); }
  void Off(int key, int offset = 0) { synth.Add(IMidiMsg::NoteOff(key, offset)); }
  void Pedal(bool down) { synth.Add(IMidiMsg::ControlChange(64, down ? 127 : 0)); }
  void Render() {
    // The voices only add to the buffer, so it has to be emptied for each block.
    std::fill_n(out, 512, 0.0);
    double* outputs[] = {out};
    synth.ProcessBlock(nullptr, outputs, 0, 1, 512);
  }
  // Held keys by their number, released ones in brackets, idle voices as dots.
  std::string Keys() {
    Render();
    std::string text;
    for (const auto& voice : voices) {
      text += text.empty() ? "" : " ";
      const std::string key = std::to_string(voice->mSoundingKey);
      text += !voice->sounding ? "." : voice->Released() ? "(" + key + ")" : key;
    }
    return text;
  }

  // Declared before synth and so destroyed after it, because synth keeps plain pointers to the
  // voices.
  std::unique_ptr<Tone> voices[4];
  MidiSynth synth;
  double out[512];
};

TEST_F(Synth, NotesStartOnTheirOwnSample) {
  On(60, 100, 100);
  On(50, 100, 300);
  // Lies beyond this block of 512 and has to wait for frame 7 of the next one.
  On(40, 100, 512 + 7);
  Render();
  EXPECT_EQ(out[99], 0);
  EXPECT_EQ(out[100], 60);
  EXPECT_EQ(out[299], 60);
  EXPECT_EQ(out[300], 110);
  Render();
  EXPECT_EQ(out[6], 110);
  EXPECT_EQ(out[7], 150);
}

TEST_F(Synth, ANewKeyTakesAnIdleVoiceThenTheOldestReleasedThenTheOldestHeld) {
  for (int key : {60, 61, 62}) On(key);
  EXPECT_EQ(Keys(), "60 61 62 .");
  // Three is the limit, so 60 is replaced although the fourth voice is idle.
  On(63);
  EXPECT_EQ(Keys(), "63 61 62 .");
  Off(62);
  Off(61);
  EXPECT_EQ(Keys(), "63 (61) (62) .");
  // 62 was released first, but 61 began earlier and goes first: age counts from the start of a
  // note.
  On(64);
  EXPECT_EQ(Keys(), "63 64 (62) .");
  voices[0]->sounding = false;
  // Voice 0 is idle now and is preferred to the released 62.
  On(65);
  EXPECT_EQ(Keys(), "65 64 (62) .");
}

TEST_F(Synth, TheSameKeyTwiceInOneSampleIsOneVoice) {
  On(60);
  On(60);
  EXPECT_EQ(Keys(), "60 . . .");
  EXPECT_EQ(voices[0]->starts, 2);
  // Keys() has rendered a block since, so this is a later sample and gets a voice of its own.
  On(60);
  EXPECT_EQ(Keys(), "60 60 . .");
}

TEST_F(Synth, OneVoiceReturnsToTheKeyThatIsStillDown) {
  // One voice can come from a limit of 1 or from legato, which uses a single voice even with 3
  // allowed. Both must behave alike.
  for (const auto mode : {VoiceAllocator::kPoly, VoiceAllocator::kLegato}) {
    Allocator().Clear();
    Allocator().SetPolyMode(mode);
    Allocator().SetMaxVoices(mode == VoiceAllocator::kPoly ? 1 : 3);
    for (auto& voice : voices) voice->sounding = false;
    synth.Add(IMidiMsg::NoteOn(60, 50), {.lane = 5});
    synth.Add(IMidiMsg::NoteOn(64, 100), {.lane = 6});
    EXPECT_EQ(Keys(), "64 . . .");
    EXPECT_TRUE(voices[0]->note.othersHeld);
    Off(64);
    EXPECT_EQ(Keys(), "60 . . .");
    // The key comes back with what it was struck with, its lane 5 and its velocity 50, and not
    // with that of the key that was let go.
    EXPECT_EQ(voices[0]->note.lane, 5);
    EXPECT_TRUE(voices[0]->note.returned);
    EXPECT_NEAR(voices[0]->level, 50 / 127.0, 1e-9);
    // This key is already up, so a second release must not disturb the 60.
    Off(64);
    EXPECT_EQ(Keys(), "60 . . .");
    Off(60);
    EXPECT_EQ(Keys(), "(60) . . .");
  }
}

TEST_F(Synth, ReleasingAnOlderKeyLeavesTheNewerOneAlone) {
  Allocator().SetPolyMode(VoiceAllocator::kLegato);
  On(60);
  On(64);
  Off(60);
  EXPECT_EQ(Keys(), "64 . . .");
  // One start for each key; the release of 60 adds none.
  EXPECT_EQ(voices[0]->starts, 2);
  Off(64);
  EXPECT_EQ(Keys(), "(64) . . .");
}

TEST_F(Synth, NoNoteHangsWhenLegatoChangesWhileKeysAreDown) {
  for (const auto mode : {VoiceAllocator::kPoly, VoiceAllocator::kLegato}) {
    Allocator().Clear();
    Allocator().SetPolyMode(mode);
    On(60);
    On(64);
    // The notes have to begin in the old mode before it changes, so that their releases meet
    // voices which the other mode assigned.
    Render();
    Allocator().SetPolyMode(mode == VoiceAllocator::kPoly ? VoiceAllocator::kLegato : VoiceAllocator::kPoly);
    Off(64);
    Off(60);
    Render();
    for (const auto& voice : voices) EXPECT_TRUE(voice->Released());
  }
}

TEST_F(Synth, ThePedalHoldsWhatWasPlayed) {
  On(60);
  Pedal(true);
  On(61);
  Off(60);
  EXPECT_EQ(Keys(), "60 61 . .");
  // Lets go only of 60, whose key is already up. 61 is still held by its key.
  Pedal(false);
  EXPECT_EQ(Keys(), "(60) 61 . .");
  Off(61);
  EXPECT_EQ(Keys(), "(60) (61) . .");
}

TEST_F(Synth, ThePedalLetsGoOfANoteThatWasStruckAgainOnAnotherChannel) {
  Pedal(true);
  // The last two arguments are offset and channel. The same key on channels 3 and 5 is two notes,
  // and the pedal later frees only the one whose own key is up.
  synth.Add(IMidiMsg::NoteOn(60, 100, 0, 3));
  synth.Add(IMidiMsg::NoteOff(60, 10, 3));
  synth.Add(IMidiMsg::NoteOn(60, 100, 20, 5));
  EXPECT_EQ(Keys(), "60 60 . .");
  Pedal(false);
  EXPECT_EQ(Keys(), "(60) 60 . .");
  synth.Add(IMidiMsg::NoteOff(60, 0, 5));
  EXPECT_EQ(Keys(), "(60) (60) . .");
}

TEST_F(Synth, ALowerPolyphonyReleasesTheVoicesAboveIt) {
  for (int key : {60, 61, 62}) On(key);
  Render();
  // The notes above the limit are released, not cut off, and so are still listed in brackets.
  Allocator().SetMaxVoices(1);
  EXPECT_EQ(Keys(), "60 (61) (62) .");
}

TEST_F(Synth, WheelsOfOtherChannelsBendTheirOwnNotes) {
  synth.SetPitchBendRange(12);
  synth.Add(IMidiMsg::NoteOn(60, 100, 0, 0));
  synth.Add(IMidiMsg::NoteOn(61, 100, 0, 1));
  synth.Add(IMidiMsg::PitchWheel(1, 0, 0));
  synth.Add(IMidiMsg::PitchWheel(-0.5, 0, 1));
  Render();
  // The wheel of channel 0 is fully up, yet it does not show in the bend of the voice.
  EXPECT_EQ(voices[0]->mPitchBend.value, 0);
  // The bend is in octaves: half of 12 semitones down is -0.5.
  EXPECT_NEAR(voices[1]->mPitchBend.value, -0.5, 1e-3);
  // A note that begins while the wheel is held is bent from its first sample.
  synth.Add(IMidiMsg::NoteOn(62, 100, 0, 1));
  Render();
  EXPECT_NEAR(voices[2]->mPitchBend.value, -0.5, 1e-3);
  // A device that announces its own range.
  for (const auto& [controller, value] :
       std::initializer_list<std::pair<int, int>>{{101, 0}, {100, 0}, {6, 48}}) {
    // Controllers 101 and 100 at 0 select the pitch bend range, and controller 6 sets it to 48
    // semitones for channel 1. Half of that down is 24 semitones, or -2 octaves.
    synth.Add(IMidiMsg::ControlChange(controller, value, 0, 1));
  }
  synth.Add(IMidiMsg::PitchWheel(-0.5, 0, 1));
  Render();
  EXPECT_NEAR(voices[1]->mPitchBend.value, -2, 1e-3);
}

TEST_F(Synth, AFullQueueStillTakesWhatEndsNotes) {
  On(60);
  Render();
  // Far more than the queue is expected to hold; the release after it must still get in.
  for (int i = 0; i < 5000; ++i) synth.Add(IMidiMsg::ControlChange(1, i & 127));
  Off(60);
  EXPECT_EQ(Keys(), "(60) . . .");
}

TEST_F(Synth, AllNotesOffReachesEveryVoice) {
  On(60);
  Pedal(true);
  On(61);
  synth.Add(IMidiMsg::ControlChange(123, 0));
  EXPECT_EQ(Keys(), "(60) (61) . .");
  // The pedal has to come up as well, or it would go on holding both notes.
  EXPECT_FALSE(Allocator().PedalDown());
}

}  // namespace
