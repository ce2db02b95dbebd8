/*
 * Microphone takes and recordings of the output are followed here from the first frame to the file
 * on the disk. Most tests play frames through the instrument, end with FinishRecordings and then
 * look at the clips or files that came of it; others drive MicTake or OutputRecorder directly, to
 * hand over sound faster than a disk can write it. Writing goes on beside the sound, so a test
 * either finishes the recordings before it looks or polls with Eventually. Folders are emptied
 * before files are counted, and FullDisk or a file in a folder's place makes writing fail.
 */
#include <gtest/gtest.h>

#include <chrono>
#include <cmath>
#include <numbers>
#include <set>
#include <thread>

#include "instrument/core/settings.h"
#include "instrument/core/song/mic_take.h"
#include "instrument/core/song/output_recorder.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/core/song_fixture.h"
#include "instrument/core/state/data_folders.h"
#include "patience.h"
#include "support/full_disk.h"
#include "support/sample_buffer.h"
#include "support/temporary_folder.h"

namespace fs = std::filesystem;
using velmora_seq::Project;

namespace {

// Frames of a beat at 120 beats a minute and 48000 Hz, half a second.
constexpr int kBeat = 24000;

class Recordings : public SongPlayed {
 protected:
  void SetUp() override {
    // Each frame has a level of its own, so a recorded sample tells when it came in: frame 24000
    // is 0.2524. A tolerance of 2e-7 is two frames.
    player.ConnectInput([](int64_t frame) { return 0.25 + 1e-7 * static_cast<double>(frame); });
    velmora.EnsureFolderStructure();
  }
  static std::vector<fs::path> Files(const fs::path& folder) {
    std::vector<fs::path> files;
    for (const auto& entry : fs::directory_iterator(folder)) files.push_back(entry.path());
    return files;
  }
  // FinishRecordings comes first, so that the last clips are there to be drained. The message is
  // filled by the drain, so a test reads it after this call.
  std::vector<velmora_seq::Item> Clips() {
    velmora.FinishRecordings();
    return velmora.Song().DrainMidiSeqMicRecording(message);
  }
  // A frame of its file. The first ones are hidden before its beginning.
  double HeardAt(const velmora_seq::Item& clip, int64_t frame) {
    // A file that is missing or too short gives NAN, which fails any EXPECT_NEAR.
    const auto sound = velmora.Song().GetAudioTrackSampleBuffer(clip.samplePath);
    return sound && frame < sound->frameCount ? sound->left[frame] : NAN;
  }
  // The offset is in beats, so this holds at 120 beats a minute: 0.5 is 12000 frames.
  static int64_t HiddenFrames(const velmora_seq::Item& clip) {
    return std::lround(clip.sourceOffset * kBeat);
  }
  // What went wrong is told while the song goes on.
  bool MicrophoneWasStopped() {
    return Eventually([&] { return !velmora.Song().mSequencer.mMicArmed; });
  }
  // In place of a folder that can't be written.
  static void Block(const fs::path& folder) {
    // A file of the same name makes every path below it impossible, also for a user whom
    // permissions don't stop. What was in the folder is lost.
    fs::remove_all(folder);
    WriteFile(folder, "in the way");
  }
  static void Unblock(const fs::path& folder) {
    fs::remove(folder);
    fs::create_directories(folder);
  }

  // The instrument belongs to the base class, so it exists before this reference is bound.
  const DataFolders& folders = *velmora.mFolders;
  std::string message;
};

// Two beats from beat 2, in a loop from 1 to 3, run from 2 to 3 and then from 1 to 2. That gives
// one clip at 2 and one at 1, each a beat long, and the second holds the input of one beat later.
TEST_F(Recordings, ATakeOverTheEndOfALoopBecomesTwoClips) {
  Project song;
  song.loopStart = 1;
  song.loopEnd = 3;
  Install(song);
  velmora.Song().SetMidiSeqMicArmed(true);
  velmora.Song().SetMidiSeqRecording(true);
  Start(2);
  const int64_t start = player.now;
  player.Play(2 * kBeat);
  // A take counts as waiting until its clips have been drained, also after the sound has been
  // played.
  EXPECT_TRUE(velmora.Song().IsMidiSeqMicTakeWaiting());
  velmora.Song().SetMidiSeqRecording(false);
  const auto clips = Clips();
  EXPECT_FALSE(velmora.Song().IsMidiSeqMicTakeWaiting());
  EXPECT_EQ(message, "");

  ASSERT_EQ(clips.size(), 2u);
  EXPECT_NEAR(clips[0].start, 2, 1e-4);
  EXPECT_NEAR(clips[1].start, 1, 1e-4);
  for (int i = 0; i < 2; ++i) {
    EXPECT_NEAR(clips[i].length, 1, 1e-4);
    const auto sound = velmora.Song().GetAudioTrackSampleBuffer(clips[i].samplePath);
    ASSERT_TRUE(sound);
    // The file holds the hidden frames before the clip and then its one beat.
    EXPECT_NEAR(sound->frameCount, HiddenFrames(clips[i]) + kBeat, 1);
    EXPECT_NEAR(HeardAt(clips[i], HiddenFrames(clips[i]) + 100), 0.25 + 1e-7 * (start + i * kBeat + 100),
                2e-7);
  }
}

// What is sung comes in later than it was answered to: also over the end of a loop, and of the recording.
TEST_F(Recordings, ATakeLiesWhereItWasSung) {
  constexpr int kDelay = 1200;
  Project song;
  song.loopStart = 1;
  song.loopEnd = 3;
  Install(song);
  velmora.SetInputDelay(kDelay);
  velmora.Song().SetMidiSeqMicArmed(true);
  velmora.Song().SetMidiSeqRecording(true);
  Start(2);
  const int64_t start = player.now;
  player.Play(2 * kBeat);
  velmora.Song().SetMidiSequencerTransport(false, 1);
  // The last 1200 frames that were sung arrive after the song has stopped. Without more buffers
  // the second clip would lack its end.
  player.Play(kBeat);
  const auto clips = Clips();
  ASSERT_EQ(clips.size(), 2u);
  for (int i = 0; i < 2; ++i) {
    EXPECT_NEAR(clips[i].start, i == 0 ? 2 : 1, 1e-4);
    EXPECT_NEAR(clips[i].length, 1, 1e-3);
    // The clips stay on their beats; it is the input that is taken from 1200 frames later.
    EXPECT_NEAR(HeardAt(clips[i], HiddenFrames(clips[i]) + 100),
                0.25 + 1e-7 * (start + kDelay + i * kBeat + 100), 2e-7);
  }
}

// A word begins before its beat. Whoever pulls the clip's beginning finds all of it, at each turn of a loop,
// too.
TEST_F(Recordings, ATakeKeepsTheQuarterOfASecondBeforeItsFirstBeat) {
  constexpr int kDelay = 1200, kBefore = 12000;
  Project song;
  song.loopStart = 1;
  song.loopEnd = 3;
  Install(song);
  velmora.SetInputDelay(kDelay);
  velmora.Song().SetMidiSeqMicArmed(true);
  // A beat is heard before the song starts, so there is sound from before the first beat to be
  // kept.
  player.Play(kBeat);
  velmora.Song().SetMidiSeqRecording(true);
  Start(1);
  const int64_t start = player.now;
  // Three beats from 1 go once through the loop of two beats and one beat into the next turn, so
  // both clips begin at 1, two beats of input apart.
  player.Play(3 * kBeat);
  Stop();
  player.Play(kBeat);
  const auto clips = Clips();
  ASSERT_EQ(clips.size(), 2u);
  for (int i = 0; i < 2; ++i) {
    EXPECT_NEAR(clips[i].start, 1, 1e-4);
    // A quarter of a second is 12000 frames, half a beat. The file's frame 0 lies that much before
    // the beat, which for the second clip is sound from the end of the first turn.
    EXPECT_NEAR(clips[i].sourceOffset, 0.5, 1e-4);
    EXPECT_NEAR(HeardAt(clips[i], 0), 0.25 + 1e-7 * (start + kDelay + i * 2 * kBeat - kBefore), 2e-7);
  }
}

// Also while the last frames of the old one are still on their way.
TEST_F(Recordings, ANewTempoLeavesWhatWasSungBeforeWhereItWas) {
  velmora.SetInputDelay(4800);
  velmora.Song().SetMidiSeqMicArmed(true);
  velmora.Song().SetMidiSeqRecording(true);
  Start();
  player.Play(4 * kBeat);
  // The last 4800 frames sung at the old tempo haven't arrived yet. They still belong to the first
  // clip.
  velmora.Song().SetMidiSeqTempo(300);
  player.Play(4 * kBeat);
  Stop();
  player.Play(kBeat);
  const auto clips = Clips();
  EXPECT_EQ(message, "");
  ASSERT_EQ(clips.size(), 2u);
  EXPECT_NEAR(clips[0].length, 4, 1e-3);
  // The first clip keeps its four beats by playing 300 / 120 = 2.5 times as fast. The 96000 frames
  // after the change are two seconds, ten beats at 300, and need no other rate.
  EXPECT_NEAR(clips[0].rate, 2.5, 1e-6);
  EXPECT_NEAR(clips[1].start, 4, 1e-3);
  EXPECT_NEAR(clips[1].length, 10, 1e-3);
  EXPECT_EQ(clips[1].rate, 1);
}

// The request to settle is used up by asking for it. It comes up when a take is about to begin:
// with recording on and the microphone armed, when recording is switched on anew, or with a
// count-in. Switching on what is already on doesn't raise it again.
TEST_F(Recordings, ATakeBeginsWithInputsThatHaveSettled) {
  velmora.Song().SetMidiSeqRecording(true);
  EXPECT_FALSE(velmora.TakeSettleInputs()) << "nobody sings";
  velmora.Song().SetMidiSeqMicArmed(true);
  EXPECT_TRUE(velmora.TakeSettleInputs());
  velmora.Song().SetMidiSeqRecording(true);
  EXPECT_FALSE(velmora.TakeSettleInputs()) << "the take has begun";
  velmora.Song().SetMidiSeqRecording(false);
  velmora.Song().SetMidiSeqRecording(true);
  EXPECT_TRUE(velmora.TakeSettleInputs());
  velmora.Song().StartMidiSeqMetronomeCountIn(0);
  EXPECT_TRUE(velmora.TakeSettleInputs());
}

// The device's delay is measured again and again, and swings by more than a buffer.
TEST_F(Recordings, ATakeStaysWholeWhileItsDelayIsMeasured) {
  velmora.SetInputDelay(1200);
  velmora.Song().SetMidiSeqMicArmed(true);
  velmora.Song().SetMidiSeqRecording(true);
  Start();
  for (int i = 1; i <= 8; ++i) {
    player.Play(kBeat);
    // The delay goes back and forth between 1200 and 2200 frames. A take that followed each change
    // would be cut into pieces or lose frames; one clip of eight beats is expected.
    velmora.SetInputDelay(1200 + (i % 2) * 1000);
  }
  velmora.Song().SetMidiSequencerTransport(false, 0);
  player.Play(kBeat);
  const auto clips = Clips();
  ASSERT_EQ(clips.size(), 1u);
  EXPECT_NEAR(clips[0].length, 8, 1e-3);
}

TEST_F(Recordings, ATakeThatCantBeSavedIsToldAndLeavesNoFile) {
  // The folder is taken away before the take begins, so not even its first frame finds a place.
  Block(folders.userSamples);
  velmora.Song().SetMidiSeqMicArmed(true);
  velmora.Song().SetMidiSeqRecording(true);
  Start();
  player.Play(kBeat);
  EXPECT_TRUE(MicrophoneWasStopped());
  EXPECT_TRUE(Clips().empty());
  EXPECT_EQ(message,
            "Could not save the microphone take to User Samples. Check available disk space and folder "
            "permissions.");
  // The folder is put back for whoever uses it next.
  Unblock(folders.userSamples);
}

TEST_F(Recordings, ADiskThatFillsUpInATakeIsToldAndKeepsWhatFoundRoom) {
  velmora.Song().SetMidiSeqMicArmed(true);
  velmora.Song().SetMidiSeqRecording(true);
  Start();
  {
    const FullDisk disk(100'000);
    player.Play(2 * kBeat);
    EXPECT_TRUE(MicrophoneWasStopped());
  }
  // Drained with room on the disk again. What was written before stays a clip, though the take had
  // ended by itself.
  const auto clips = Clips();
  EXPECT_TRUE(message.ends_with("the disk is full. What was sung until now is kept.")) << message;
  ASSERT_EQ(clips.size(), 1u);
  const auto sound = velmora.Song().GetAudioTrackSampleBuffer(clips[0].samplePath);
  ASSERT_TRUE(sound);
  // At eight bytes a frame, 100,000 bytes hold 12,500 frames, about 0.52 beats. The 8 frames of
  // tolerance leave 64 bytes for what isn't sound.
  EXPECT_NEAR(sound->frameCount, 100'000 / 8, 8);
  EXPECT_NEAR(clips[0].length, 100'000.0 / 8 / kBeat, 0.001);
}

TEST_F(Recordings, ATakeGoesOnWhileTheWindowStandsStill) {
  velmora.Song().SetMidiSeqMicArmed(true);
  velmora.Song().SetMidiSeqRecording(true);
  Start();
  // Two and a half seconds pass without anybody draining clips, and still there is one clip
  // without a gap.
  player.Play(5 * kBeat);
  Stop();
  player.Play(512);
  const auto clips = Clips();
  EXPECT_EQ(message, "");
  ASSERT_EQ(clips.size(), 1u);
  EXPECT_NEAR(clips[0].length, 5, 0.001);
}

TEST(MicTakeTest, OneThatADiskCantFollowEndsButKeepsWhatWasSung) {
  const TemporaryFolder folder;
  SequencerState state;
  // The take reads these switches and also turns the microphone off itself when it has to give up;
  // the loop below waits for that.
  state.mMicArmed = state.mSeqRecording = true;
  MicTake take(state, folder.Path());
  constexpr int kFrames = 1000;
  const std::vector<float> sound(kFrames, 0.5f);
  std::vector<double> beats(kFrames);
  int frames = 0;
  // Buffers are handed over without a pause, far faster than a device would. The limit of 1e7
  // frames ends the test if the take keeps up.
  while (state.mMicArmed && frames < 1e7) {
    for (double& beat : beats) beat = frames++ / 24000.0;
    take.Capture({sound.data(), sound.data(), beats.data(), kFrames, 1 / 24000.0, 48000});
  }
  take.Follow();
  take.Finish();
  std::string message;
  const auto clips = take.Drain(120, message);
  EXPECT_TRUE(message.starts_with("Mic recording stopped because input arrived faster")) << message;
  ASSERT_EQ(clips.size(), 1u);
  // What was handed over until the end has to be in the clip, to within 2400 frames.
  EXPECT_NEAR(clips[0].length, frames / 24000.0, 0.1);
}

// What was sung before it was switched off is still on its way through the device.
TEST(MicTakeTest, OneThatIsSwitchedOffAtOnceKeepsNobodyWaiting) {
  const TemporaryFolder folder;
  SequencerState state;
  state.mMicArmed = true;
  MicTake take(state, folder.Path());
  take.Follow();
  std::this_thread::sleep_for(std::chrono::milliseconds(300));  // it rests by now
  constexpr int kFrames = 1000, kDelay = 4800;
  const std::vector<float> sound(kFrames, 0.5f);
  std::vector<double> beats(kFrames);
  for (int i = 0; i < kFrames; ++i) beats[i] = i / 24000.0;
  // The delay of 4800 frames is longer than the one buffer that is captured while recording is on,
  // so what belongs to the take comes in with later buffers.
  MicTake::Buffer buffer{sound.data(), sound.data(), beats.data(), kFrames, 1 / 24000.0, 48000, kDelay};
  state.mSeqRecording = true;
  take.Capture(buffer);
  state.mMicArmed = state.mSeqRecording = false;
  // The song has stopped, so the buffers have no beats any more, but they still carry the sound
  // that is on its way.
  buffer.beats = nullptr;
  std::this_thread::sleep_for(std::chrono::milliseconds(100));
  // Ten buffers are 10000 frames, more than the delay and the sung buffer together.
  for (int i = 0; i < 10; ++i) take.Capture(buffer);
  std::string message;
  std::vector<velmora_seq::Item> clips;
  // Each try drains anew; the clips are kept from the one that finds some.
  EXPECT_TRUE(Eventually([&] { return !(clips = take.Drain(120, message)).empty(); }));
  EXPECT_TRUE(Eventually([&] { return !take.IsWaiting(); }));
}

TEST_F(Recordings, TheOutputIsRecordedAsLoudAsCanBeEachTimeIntoAFileOfItsOwn) {
  // Without the microphone the file holds the instrument alone.
  velmora.ChangeSettings([](Settings& settings) { settings.iosEnableMic = false; });
  for (const auto& file : Files(folders.recorded)) fs::remove(file);
  player.Press(69);
  player.Play(4800);
  for (int i = 0; i < 2; ++i) {
    velmora.ToggleRecording();
    player.Play(kBeat);
    EXPECT_NEAR(velmora.GetRecordingSeconds(), 0.5, 0.001);
    velmora.ToggleRecording();
    // A buffer after the switch, so that the recording ends before the next one is begun.
    player.Play(512);
  }
  velmora.FinishRecordings();
  const auto files = Files(folders.recorded);
  ASSERT_EQ(files.size(), 2u);
  for (const fs::path& file : files) {
    const auto sound = velmora.Song().GetAudioTrackSampleBuffer(file.string());
    ASSERT_TRUE(sound);
    EXPECT_EQ(sound->frameCount, kBeat);
    // Each file is levelled to a peak of 0.98, however quiet the note was.
    EXPECT_NEAR(*std::max_element(sound->left.begin(), sound->left.end()), 0.98, 0.001);
  }
}

// Who sings to what he hears comes in later than it was played. A vocoder that is off doesn't take the voice.
TEST_F(Recordings, AVoiceIsRecordedWithWhatItAnswersTo) {
  constexpr int kDelay = 1200;
  for (const auto& file : Files(folders.recorded)) fs::remove(file);
  velmora.ChangeSettings([](Settings& settings) { settings.iosEnableMic = true; });
  velmora.SetInputDelay(kDelay);
  // This block's oscillator is off, so its vocoder mustn't keep the voice from the recording.
  player.Turn(1, BlockParam::kVocoder, 1);
  ASSERT_FALSE(velmora.BlockSwitch(1, BlockParam::kOscOn));
  const int64_t start = 5120, end = start + 10240;
  // The voice is two single frames of 1. Each comes in 1200 frames after the moment it belongs to:
  // the first with the note, the second on the last frame that is recorded.
  player.ConnectInput(
      [=](int64_t frame) { return frame == start + 5000 + kDelay || frame == end - 1 + kDelay; });
  player.Play(start);
  player.Press(69, start + 5000);
  velmora.ToggleRecording();
  player.Play(end - start);
  velmora.ToggleRecording();
  // The voice for the last frames arrives after the recording was switched off, so the device has
  // to run on.
  player.Play(4 * kDelay);
  velmora.FinishRecordings();
  const auto files = Files(folders.recorded);
  ASSERT_EQ(files.size(), 1u);
  const auto sound = velmora.Song().GetAudioTrackSampleBuffer(files[0].string());
  ASSERT_TRUE(sound);
  // Waiting for the voice doesn't make the file longer: it has the 10240 frames between the two
  // presses.
  ASSERT_EQ(sound->frameCount, end - start);
  const auto first = std::find_if(sound->left.begin(), sound->left.end(), [](float x) { return x != 0; });
  // The note and the voice begin on the same frame. A voice that wasn't moved would lie at 6200.
  EXPECT_EQ(first - sound->left.begin(), 5000);
  EXPECT_GT(*first, 0.5);
  EXPECT_GT(sound->left.back(), 0.5);
}

TEST_F(Recordings, EachRateOfTheDeviceHasAFileOfItsOwn) {
  velmora.ChangeSettings([](Settings& settings) { settings.iosEnableMic = false; });
  for (const auto& file : Files(folders.recorded)) fs::remove(file);
  player.Press(69);
  velmora.ToggleRecording();
  // One recording runs through both restarts. The first rate is the one the device already has, so
  // it needs none.
  for (const double rate : {48000., 96000., 44100.}) {
    if (rate != velmora.SampleRate()) player.Restart(rate, 512);
    player.Press(69);
    player.Play(static_cast<int64_t>(rate / 2));
  }
  velmora.ToggleRecording();
  player.Play(512);
  velmora.FinishRecordings();
  std::set<int> rates;
  for (const fs::path& file : Files(folders.recorded)) {
    const auto sound = velmora.Song().GetAudioTrackSampleBuffer(file.string());
    ASSERT_TRUE(sound);
    // Half a second was played at each rate, whatever the number of frames.
    EXPECT_NEAR(sound->frameCount, sound->sampleRate / 2, 1);
    rates.insert(static_cast<int>(sound->sampleRate));
  }
  EXPECT_EQ(rates, (std::set{44100, 48000, 96000}));
}

TEST_F(Recordings, OneThatCantBeSavedIsKeptUntilTheNextPress) {
  for (const auto& file : Files(folders.recorded)) fs::remove(file);
  Block(folders.recorded);
  player.Press(69);
  velmora.ToggleRecording();
  player.Play(kBeat);
  velmora.ToggleRecording();
  player.Play(512);
  velmora.FinishRecordings();
  // The folder is back before the next press, which saves the first recording along with its own:
  // two files.
  Unblock(folders.recorded);
  velmora.ToggleRecording();
  player.Play(512);
  velmora.ToggleRecording();
  player.Play(512);
  velmora.FinishRecordings();
  EXPECT_EQ(Files(folders.recorded).size(), 2u);
}

TEST_F(Recordings, OneThatADiskCantTakeEndsAndTheNextPressBeginsAnother) {
  for (const auto& file : Files(folders.recorded)) fs::remove(file);
  velmora.ToggleRecording();
  {
    const FullDisk disk(100'000);
    player.Play(2 * kBeat);
    // IdleTick is called at each try, since the end is noticed there. A negative time means that
    // nothing is being recorded.
    EXPECT_TRUE(Eventually([&] { return velmora.IdleTick(), velmora.GetRecordingSeconds() < 0; }));
    velmora.FinishRecordings();
  }
  velmora.ToggleRecording();
  player.Play(kBeat);
  EXPECT_NEAR(velmora.GetRecordingSeconds(), 0.5, 0.001);
  velmora.ToggleRecording();
  player.Play(512);
  velmora.FinishRecordings();
  // The one that was cut short and the new one.
  EXPECT_EQ(Files(folders.recorded).size(), 2u);
}

// As a killed program leaves them.
TEST_F(Recordings, WhatACrashCutShortIsThereAfterTheNextStart) {
  for (const auto& file : Files(folders.recorded)) fs::remove(file);
  std::vector<float> samples(2 * 4800, 0.25f);
  for (const fs::path& target : {folders.recorded / "record_1.wav", folders.userSamples / "Mic_SC_1_0.wav"}) {
    GrowingWav wav;
    ASSERT_TRUE(wav.Open(target, 48000));
    // Five times 4800 frames are the 24000 that are looked for below.
    for (int i = 0; i < 5; ++i) wav.Write(samples.data(), 4800);
  }
  // A second instrument on the same folders stands for the next start.
  const auto next = MakePlug({});
  next->FinishRecordings();
  const struct {
    fs::path path;
    float level;
  } kWanted[] = {{folders.recorded / "record_1.wav", 0.98f}, {folders.userSamples / "Mic_SC_1_0.wav", 0.25f}};
  // The recording of the output is levelled as if it had ended properly, while the microphone take
  // keeps the level it was sung at.
  for (const auto& [path, level] : kWanted) {
    const auto sound = next->Song().GetAudioTrackSampleBuffer(path.string());
    ASSERT_TRUE(sound) << path;
    EXPECT_EQ(sound->frameCount, kBeat);
    EXPECT_NEAR(sound->left[100], level, 0.001);
    fs::remove(path);
  }
  // Nothing else may be left over, such as a half-written file.
  EXPECT_TRUE(Files(folders.recorded).empty());
}

// One that has begun: two seconds lie on the disk.
class RecordingThatEndsEarly : public ::testing::Test {
 protected:
  void SetUp() override {
    const auto size = [&] {
      // The folder and its file may not be there yet; that counts as size 0 and not as an error.
      std::error_code error;
      const fs::directory_iterator file(folder / "recorded", error);
      return error || file == fs::directory_iterator() ? 0 : file->file_size();
    };
    Write();
    ASSERT_TRUE(Eventually([&] { return size() > 100'000; }));
  }
  void Write() { recording->Write(sound.data(), sound.data(), static_cast<int>(sound.size())); }
  // Without a saved file its size can't be read, which fails the test as well.
  void ExpectTheBeginning() { EXPECT_GT(fs::file_size(recorder.TakeSaved()), 100'000u); }

  const TemporaryFolder folder;
  const std::vector<double> sound = std::vector<double>(96000, 0.1);
  // Declared before the recorder, whose callback writes into it, and so destroyed after it.
  std::vector<std::string> told;
  OutputRecorder recorder{{folder / "recorded", folder.Path(), folder / "takes"},
                          [&](const std::string& text) { told.push_back(text); }};
  const std::shared_ptr<OutputRecording> recording = recorder.Begin(48000);
};

// It comes faster than any disk can write.
TEST_F(RecordingThatEndsEarly, WhatADiskCantFollowEndsWithAWordAndKeepsTheRest) {
  // Each Write hands over two seconds of sound and doesn't wait for the disk, so a backlog grows
  // until the recording gives up.
  for (int i = 0; i < 10'000 && !recording->IsCutShort(); ++i) Write();
  EXPECT_TRUE(Eventually([&] { return recording->IsCutShort(); }));
  recorder.Finish();
  ASSERT_EQ(told.size(), 1u);
  EXPECT_TRUE(told[0].find("too slow") != std::string::npos) << told[0];
  ExpectTheBeginning();
}

// There is no room to level what was recorded, either; it stays as it is.
TEST_F(RecordingThatEndsEarly, AFullDiskIsToldOnce) {
  {
    const FullDisk disk(2000);
    Write();
    EXPECT_TRUE(Eventually([&] { return recording->IsCutShort(); }));
    // Finished while the disk is still full, so that the levelling fails too. That second failure
    // must not be told again.
    recorder.Finish();
  }
  EXPECT_EQ(told.size(), 1u) << told.back();
  ExpectTheBeginning();
}

// The third argument limits the length of a piece, so this sound is spread over several. The
// second half is twice as loud and sets the gain for both: 0.98 / 0.2 = 4.9, which takes the first
// half to 0.49. Pieces levelled one by one would bring the quiet half to 0.98 too.
TEST(OutputRecorderTest, SoundThatFillsSeveralFilesIsLevelledAsOne) {
  const TemporaryFolder folder;
  OutputRecorder recorder(
      {folder / "recorded", folder.Path(), folder / "takes"}, [](const std::string&) {},
      3 * GrowingWav::kLongestPiece);
  const auto recording = recorder.Begin(48000);
  constexpr int kFrames = 8192;
  for (int i = 0; i < 60; ++i) {
    const std::vector<double> sound(kFrames, i < 30 ? 0.1 : 0.2);
    recording->Write(sound.data(), sound.data(), kFrames);
  }
  recording->End();
  recorder.Finish();
  int files = 0;
  for (const auto& entry : fs::directory_iterator(folder / "recorded")) {
    ++files;
    EXPECT_EQ(recorder.TakeSaved(), entry.path()) << "the window tells where it is";
    // A header of 44 bytes, then two channels of 16 bits: 44 + 4 * 491520 = 1966124.
    EXPECT_EQ(entry.file_size(), 44u + 4 * 60 * kFrames);
    std::string bytes;
    ASSERT_TRUE(ReadFile(entry.path(), 1 << 24, bytes));
    int16_t early, late;
    std::memcpy(&early, &bytes[44 + 4 * 1000], 2);
    std::memcpy(&late, &bytes[bytes.size() - 2], 2);
    EXPECT_NEAR(early, 0.49 * 32767, 2);
    EXPECT_NEAR(late, 0.98 * 32767, 2);
  }
  EXPECT_EQ(files, 1);
}

}  // namespace
