#include <gtest/gtest.h>

#include "editor/open_window.h"
#include "editor/song/midi_seq_overlay.h"
#include "instrument/core/desks/song_desk.h"

namespace editor {
namespace {

using namespace velmora_seq;

constexpr int kFrames = 512, kRate = 48000;

// Somebody plays into the song, on keys and knobs.
class SongPlayedIn : public testing::Test {
 protected:
  SongPlayedIn() {
    open.velmora.SetSampleRate(kRate);
    open.velmora.SetBlockSize(kFrames);
    open.velmora.OnReset();
    open.velmora.Song().SetMidiSeqTempo(120);
    open.velmora.Song().mSequencer.mPreCount = false;
    open.Window().Click(*open.Graphics().GetControlWithTag(9960));
    Play(0.1);
  }
  void Play(double seconds) {
    std::vector<double> samples(4 * kFrames);
    double* in[] = {&samples[0], &samples[kFrames]};
    double* out[] = {&samples[2 * kFrames], &samples[3 * kFrames]};
    for (int i = 0; i < seconds * kRate / kFrames; ++i) {
      open.velmora.AppProcess(in, out, kFrames);
      open.velmora.IdleTick();
      open.Window().Advance(double{kFrames} / kRate);
    }
  }
  void Strike(int key, double seconds) {
    open.velmora.SendMidiMsgFromUI(iplug::IMidiMsg::NoteOn(key, 100));
    Play(seconds);
    open.velmora.SendMidiMsgFromUI(iplug::IMidiMsg::NoteOff(key));
  }
  MidiSeqOverlay& Editor() { return *static_cast<MidiSeqOverlay*>(open.Graphics().GetControlWithTag(9961)); }
  void Click(SongButton button) {
    const IRECT& box = Editor().Tools().places.Of(button);
    open.Window().Click(box.MidX(), box.MidY());
    Play(0.05);
  }
  Project Song() { return open.velmora.Song().GetMidiSequencerProject(); }

  OpenVelmora open;
};

TEST_F(SongPlayedIn, KeysAndKnobsComeBackAsOneStep) {
  const int cutoff = BlockParamIndex(0, BlockParam::kCutoff);
  Click(SongButton::kRecord);
  EXPECT_TRUE(open.velmora.Song().mSequencer.transport.IsPlaying());
  Strike(60, 0.4);
  Click(SongButton::kDone);  // it goes on without its editor
  EXPECT_TRUE(Editor().IsHidden());
  Strike(64, 0.4);
  open.velmora.Song().SetOscParamRecordActive(0, true);
  open.velmora.BeginInformHostOfParamChangeFromUI(cutoff);
  for (int i = 0; i < 10; ++i) {
    open.velmora.SendParameterValueFromUI(cutoff, 0.1 * i);
    Play(0.05);
  }
  open.velmora.EndInformHostOfParamChangeFromUI(cutoff);
  Play(0.5);
  open.velmora.Song().SetOscParamRecordActive(0, false);
  open.velmora.Song().SetMidiSequencerTransport(false, 0);
  Play(0.2);

  const Track track = Song().tracks[0];
  ASSERT_EQ(track.items.size(), 1u);
  ASSERT_EQ(track.items[0].notes.size(), 2u);
  EXPECT_EQ(track.items[0].notes[1].pitch, 64);
  ASSERT_EQ(track.envelopes.size(), 1u);
  EXPECT_EQ(track.envelopes[0].target, cutoff);
  EXPECT_GT(track.envelopes[0].points.size(), 1u);
  EXPECT_FALSE(open.velmora.Song().mSequencer.mSeqRecording);

  for (int steps = 0; steps < 4 && !Song().tracks[0].items.empty(); ++steps) open.velmora.UndoParamChange();
  EXPECT_TRUE(Song().tracks[0].items.empty());
}

TEST_F(SongPlayedIn, ACountInLeadsToTheFirstNote) {
  open.velmora.Song().mSequencer.mPreCount = true;
  Click(SongButton::kRecord);
  EXPECT_FALSE(open.velmora.Song().mSequencer.transport.IsPlaying());
  Play(1.9);
  Strike(60, 0.6);
  Play(0.5);
  Click(SongButton::kPlay);
  Play(0.2);
  const Track track = Song().tracks[0];
  ASSERT_EQ(track.items.size(), 1u);
  ASSERT_EQ(track.items[0].notes.size(), 1u);
  EXPECT_EQ(track.items[0].notes[0].start, 0);
}

}  // namespace
}  // namespace editor
