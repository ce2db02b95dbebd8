#include <gtest/gtest.h>

#include <thread>

#include "editor/open_window.h"

#include "editor/song/midi_seq_overlay.h"
#include "instrument/core/desks/song_desk.h"
#include "instrument/sequencer/songs.h"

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
  // Gives the loudest sample.
  double Play(double seconds) {
    double peak = 0;
    std::vector<double> samples(4 * kFrames);
    double* in[] = {&samples[0], &samples[kFrames]};
    double* out[] = {&samples[2 * kFrames], &samples[3 * kFrames]};
    for (int i = 0; i < seconds * kRate / kFrames; ++i) {
      open.velmora.AppProcess(in, out, kFrames);
      for (int s = 2 * kFrames; s < 4 * kFrames; ++s) peak = std::max(peak, std::fabs(samples[s]));
      open.velmora.IdleTick();
      open.Window().Advance(double{kFrames} / kRate);
    }
    return peak;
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
  const double before = open.Value(cutoff);
  open.velmora.ClearHistory();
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

  EXPECT_TRUE(open.velmora.UndoParamChange());
  EXPECT_TRUE(Song().tracks[0].items.empty());
  EXPECT_TRUE(Song().tracks[0].envelopes.empty());
  EXPECT_EQ(open.Value(cutoff), before);
  EXPECT_FALSE(open.velmora.CanUndo());
  EXPECT_TRUE(open.velmora.RedoParamChange());
  EXPECT_EQ(Song().tracks[0].items.at(0).notes.size(), 2u);
}

TEST_F(SongPlayedIn, AChordOfStepsIsOneStepBack) {
  Click(SongButton::kStep);
  Strike(60, 0.2);
  Play(0.2);
  open.velmora.ClearHistory();
  for (const int key : {64, 67, 71}) open.velmora.SendMidiMsgFromUI(iplug::IMidiMsg::NoteOn(key, 100));
  Play(0.2);
  for (const int key : {64, 67, 71}) open.velmora.SendMidiMsgFromUI(iplug::IMidiMsg::NoteOff(key));
  Play(0.1);
  const auto notes = [&] { return Song().tracks[0].items.at(0).notes.size(); };
  EXPECT_EQ(notes(), 4u);
  EXPECT_TRUE(open.velmora.UndoParamChange());
  EXPECT_EQ(notes(), 1u);
  EXPECT_FALSE(open.velmora.CanUndo());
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

TEST_F(SongPlayedIn, ARenderedTrackIsWhereTheSongWasAndAsLoud) {
  Project song;
  song.length = 16;
  song.tracks[0].items = {MakeItem(4, 4, {MakeNote(1, 2, 60), MakeNote(1, 2, 67)})};
  std::tie(song.loopStart, song.loopEnd) = std::pair(4.f, 8.f);
  ASSERT_NE(open.velmora.Song().UpdateMidiSequencerProject(song, 0), 0u);
  Play(0.1);
  open.velmora.Song().SetMidiSequencerTransport(true, 4);
  const double loudness = Play(2);
  open.velmora.Song().SetMidiSequencerTransport(false, 4);
  Play(1);
  EXPECT_GT(loudness, 0.01);

  Click(SongButton::kRender);
  open.Choose("Render to Track");
  Play(0.05);
  for (int i = 0; i < 500 && Song().audioTracks.size() < 2; ++i) {
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    open.Window().Advance(0.02);
  }
  song = Song();
  ASSERT_EQ(song.audioTracks.size(), 2u);
  const Item& clip = song.audioTracks[1].items.at(0);
  EXPECT_EQ(clip.start, 4);
  EXPECT_EQ(clip.length, 4);
  const auto sound = open.velmora.Song().GetAudioTrackSampleBuffer(clip.samplePath);
  ASSERT_TRUE(sound);
  const auto first =
      std::find_if(sound->left.begin(), sound->left.end(), [](float s) { return std::fabs(s) > 0.01; });
  EXPECT_NEAR(static_cast<double>(first - sound->left.begin()) / sound->sampleRate, 0.5, 0.01) << "beat 5";

  song.tracks[0].muted = true;
  ASSERT_NE(open.velmora.Song().UpdateMidiSequencerProject(song, 0), 0u);
  open.velmora.Song().SetMidiSequencerTransport(true, 4);
  EXPECT_NEAR(Play(2) / loudness, 1, 0.05);
}

}  // namespace
}  // namespace editor
