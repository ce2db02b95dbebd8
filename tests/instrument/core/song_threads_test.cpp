/*
 * Plays a dense song through the instrument and checks that the audio path allocates no memory and
 * doesn't wait for the state lock while another thread edits. BusySong makes the song from a seed,
 * SetUp writes the clip for its audio tracks, and Play runs one buffer through ProcessBlock. The
 * first test edits and plays in turn on one thread; the second plays on the main thread while an
 * editor thread works until it is told to stop.
 */
#include <gtest/gtest.h>

#include <thread>

#include "allocations.h"
#include "instrument/core/song/sequencer_input.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/core/song_fixture.h"
#include "instrument/numbers/param_ids.h"
#include "support/random.h"
#include "support/temporary_folder.h"

using velmora_seq::MakeClip;
using velmora_seq::MakeEnvelope;
using velmora_seq::MakeNote;
using velmora_seq::Project;

namespace {

class SongAmongThreads : public SongPlayed {
 protected:
  // Notes, knobs and clips, with a short loop.
  Project BusySong(uint64_t seed) {
    // The same seed gives the same song. Apart from this local generator just the constant mFile
    // is read, so the editor thread may call this during playback.
    Random random(seed);
    Project song;
    // Much shorter than the items below, so playback soon has to jump back.
    song.loopEnd = static_cast<float>(random.Uniform(0.2, 4));
    for (int t = 0; t < 3; ++t) {
      song.tracks[t].items = {velmora_seq::MakeItem(0, 16)};
      for (int i = 0; i < 100; ++i) {
        song.tracks[t].items[0].notes.push_back(MakeNote(static_cast<float>(random.Uniform(0, 8)),
                                                         static_cast<float>(random.Uniform(0.01, 1)),
                                                         40 + random.Below(40)));
      }
      song.tracks[t].envelopes = {MakeEnvelope(BlockParamIndex(t, BlockParam::kCutoff), {{0, 0}, {4, 1}}),
                                  MakeEnvelope(velmora_seq::kTargetPitchBend, {{0, 0.2f}, {4, 0.8f}})};
    }
    song.audioTracks.resize(4);
    for (auto& track : song.audioTracks) {
      for (int i = 0; i < 4; ++i) {
        track.items.push_back(MakeClip(static_cast<float>(random.Uniform(0, 4)), 1, mFile));
        track.items.back().resample = i % 2;
        track.items.back().rate = 0.7f;
      }
    }
    return song;
  }
  void SetUp() override {
    std::vector<float> samples(48000);
    // A stereo square wave: the sign turns after 3000 samples, which are 1500 frames, and 48000
    // samples make half a second.
    for (size_t i = 0; i < samples.size(); ++i) samples[i] = i % 6000 < 3000 ? 0.3f : -0.3f;
    ASSERT_TRUE(WriteWav(mFile, WavFormat::Float32, 2, 48000, samples.data(), samples.size() / 2));
    ASSERT_TRUE(velmora.Song().GetAudioTrackSampleBuffer(mFile));
    for (int b = 0; b < 3; ++b) player.Turn(b, BlockParam::kOscOn, 1);
  }
  // Both inputs read the same silent row. The rows hold 1024 frames, so no call may ask for more.
  void Play(int frames) {
    double* inputs[2] = {mRows[0].data(), mRows[0].data()};
    double* outputs[2] = {mRows[1].data(), mRows[2].data()};
    velmora.ProcessBlock(inputs, outputs, frames);
  }

  TemporaryFolder mFolder;
  const std::string mFile = mFolder / "clip.wav";
  std::vector<double> mRows[3] = {std::vector<double>(1024), std::vector<double>(1024),
                                  std::vector<double>(1024)};
};

TEST_F(SongAmongThreads, PlayingItNeitherAllocatesNorWaits) {
  velmora.Song().SetMidiSeqMicArmed(true);
  velmora.Song().SetMidiSeqRecording(true);
  std::string message;
  int allocations = 0;
  for (int round = 0; round < 40; ++round) {
    velmora.Song().UpdateMidiSequencerProject(BusySong(round), velmora.Song().mSequencer.mEditGeneration);
    velmora.Song().SetMidiSequencerTransport(true, round % 5);
    velmora.Song().SetMidiSeqTempo(100 + round);
    velmora.Song().DrainMidiSeqMicRecording(message);
    if (round % 4 == 0) velmora.ToggleRecording();
    // Counting starts after the edits, so just the four buffers below are measured.
    AllocationCount count;
    for (int i = 0; i < 4; ++i) Play(512);
    // The first ten rounds are a warm-up in which allocations are tolerated.
    if (round >= 10) allocations += count.Count();
  }
  EXPECT_EQ(allocations, 0);
}

// For the thread sanitizer.
TEST_F(SongAmongThreads, EverythingCanBeEditedWhileItPlays) {
  std::atomic<bool> done{false};
  std::thread editor([&] {
    Random random(1);
    std::string message;
    MidiSequencerInput input;
    for (int i = 0; !done; ++i) {
      uint64_t generation;
      Project song = velmora.Song().GetMidiSequencerProject(&generation);
      if (i % 5 == 0) song = BusySong(i);
      velmora.Song().UpdateMidiSequencerProject(std::move(song), i % 3 ? generation : 0);
      velmora.Song().SetMidiSequencerTransport(random.Below(4), random.Uniform(0, 4));
      // The two ends are drawn apart, so a loop that ends before it starts comes up too.
      velmora.Song().SetMidiSequencerTransportLoop(random.Uniform(0, 2), random.Uniform(0, 4));
      velmora.Song().SetMidiSeqTempo(random.Uniform(60, 200));
      velmora.Song().SetAudioTrackVolume(1, static_cast<float>(random.Uniform()));
      velmora.Song().SetAudioTrackSolo(random.Below(4), random.Below(2));
      velmora.Song().SetMidiSequencerInputMask(random.Below(5) - 1);
      while (velmora.Song().ReadMidiSequencerInput(input)) {
      }
      velmora.Song().SetMidiSeqMicArmed(random.Below(2));
      velmora.Song().SetMidiSeqRecording(random.Below(2));
      velmora.Song().DrainMidiSeqMicRecording(message);
      if (i % 20 == 0) velmora.ToggleRecording();
      if (i % 30 == 0) velmora.Song().ClearAudioTrackSampleCache();
      velmora.IdleTick();
    }
  });
  Random random(2);
  for (int i = 0; i < 600; ++i) {
    const int key = 40 + random.Below(20);
    // On and off alternate, but the key is drawn anew, so a note-off often names another key than
    // the note-on before it.
    velmora.ProcessMidiMsg(i % 2 ? iplug::IMidiMsg::NoteOff(key) : iplug::IMidiMsg::NoteOn(key, 100, 3));
    Play(64 + random.Below(256));
  }
  done = true;
  // done has to be set before this, or the editor would loop for ever. The join also makes sure
  // that no edit is under way when the waits are read.
  editor.join();
  EXPECT_EQ(velmora.mStateLock.AudioWaits(), 0);
}

}  // namespace
