#include <gtest/gtest.h>

#include <numbers>

#include "instrument/core/desks/song_desk.h"
#include "instrument/core/settings.h"
#include "instrument/core/song_fixture.h"
#include "instrument/core/state/data_folders.h"
#include "support/full_disk.h"
#include "support/sample_buffer.h"

namespace fs = std::filesystem;
using velmora_seq::Project;

namespace {

constexpr int kBeat = 24000;

class Recordings : public SongPlayed {
 protected:
  void SetUp() override {
    player.ConnectInput([](int64_t frame) { return 0.25 + 1e-7 * static_cast<double>(frame); });
    velmora.EnsureFolderStructure();
  }
  static std::vector<fs::path> Files(const fs::path& folder) {
    std::vector<fs::path> files;
    for (const auto& entry : fs::directory_iterator(folder)) files.push_back(entry.path());
    return files;
  }
  // In place of a folder that can't be written.
  static void Block(const fs::path& folder) {
    fs::remove_all(folder);
    WriteFile(folder, "in the way");
  }
  static void Unblock(const fs::path& folder) {
    fs::remove(folder);
    fs::create_directories(folder);
  }

  const DataFolders& folders = *velmora.mFolders;
  std::string message;
};

TEST_F(Recordings, ATakeOverTheEndOfALoopBecomesTwoClips) {
  Project song;
  song.loopStart = 1;
  song.loopEnd = 3;
  Install(song);
  velmora.Song().SetMidiSeqMicArmed(true);
  velmora.Song().SetMidiSeqRecording(true);
  Start(2);
  const int64_t start = player.now;
  std::vector<velmora_seq::Item> clips;
  const auto drain = [&] {
    for (auto& clip : velmora.Song().DrainMidiSeqMicRecording(message)) clips.push_back(clip);
  };
  for (int i = 0; i < 20; ++i) player.Play(kBeat / 10), drain();
  EXPECT_TRUE(velmora.Song().IsMidiSeqMicTakeWaiting());
  velmora.Song().SetMidiSeqRecording(false);
  drain();
  EXPECT_FALSE(velmora.Song().IsMidiSeqMicTakeWaiting());
  EXPECT_EQ(message, "");

  ASSERT_EQ(clips.size(), 2u);
  EXPECT_NEAR(clips[0].start, 2, 1e-4);
  EXPECT_NEAR(clips[1].start, 1, 1e-4);
  for (int i = 0; i < 2; ++i) {
    EXPECT_NEAR(clips[i].length, 1, 1e-4);
    const auto sound = velmora.Song().GetAudioTrackSampleBuffer(clips[i].samplePath);
    ASSERT_TRUE(sound);
    EXPECT_NEAR(sound->frameCount, kBeat, 1);
    EXPECT_NEAR(sound->left[100], 0.25 + 1e-7 * (start + i * kBeat + 100), 2e-7);
  }
}

TEST_F(Recordings, ATakeThatCantBeSavedIsToldAndLeavesNoFile) {
  Block(folders.userSamples);
  velmora.Song().SetMidiSeqMicArmed(true);
  velmora.Song().SetMidiSeqRecording(true);
  Start();
  player.Play(kBeat);
  EXPECT_TRUE(velmora.Song().DrainMidiSeqMicRecording(message).empty());
  EXPECT_EQ(message,
            "Could not save the microphone take to User Samples. Check available disk space and folder "
            "permissions.");
  EXPECT_FALSE(velmora.Song().mSequencer.mMicArmed);
  Unblock(folders.userSamples);
}

TEST_F(Recordings, ADiskThatFillsUpInATakeIsToldAndLeavesNoHalfFile) {
  velmora.Song().SetMidiSeqMicArmed(true);
  velmora.Song().SetMidiSeqRecording(true);
  Start();
  player.Play(kBeat / 4);
  EXPECT_TRUE(velmora.Song().DrainMidiSeqMicRecording(message).empty());
  ASSERT_EQ(message, "");
  {
    const FullDisk disk(100'000);
    for (int i = 0; i < 8 && message.empty(); ++i) {
      player.Play(kBeat / 4);
      EXPECT_TRUE(velmora.Song().DrainMidiSeqMicRecording(message).empty());
    }
  }
  EXPECT_TRUE(message.starts_with("Could not save the microphone take")) << message;
  EXPECT_FALSE(velmora.Song().mSequencer.mMicArmed);
  EXPECT_TRUE(Files(folders.userSamples).empty());
}

TEST_F(Recordings, ATakeThatNobodyDrainsEndsButKeepsWhatWasSung) {
  velmora.Song().SetMidiSeqMicArmed(true);
  velmora.Song().SetMidiSeqRecording(true);
  Start();
  player.Play(3 * kBeat);
  const auto clips = velmora.Song().DrainMidiSeqMicRecording(message);
  EXPECT_EQ(message,
            "Mic recording stopped because input arrived faster than it could be saved. The captured portion "
            "was kept.");
  ASSERT_EQ(clips.size(), 1u);
  EXPECT_NEAR(clips[0].length, 65536.0 / kBeat, 0.001);
}

TEST_F(Recordings, TheOutputIsRecordedAsLoudAsCanBeEachTimeIntoAFileOfItsOwn) {
  velmora.ChangeSettings([](Settings& settings) { settings.iosEnableMic = false; });
  for (const auto& file : Files(folders.recorded)) fs::remove(file);
  player.Press(69);
  player.Play(4800);
  for (int i = 0; i < 2; ++i) {
    velmora.ToggleRecording();
    player.Play(kBeat);
    EXPECT_NEAR(velmora.GetRecordingSeconds(), 0.5, 0.001);
    velmora.ToggleRecording();
    player.Play(512);
  }
  velmora.FinishRecordings();
  const auto files = Files(folders.recorded);
  ASSERT_EQ(files.size(), 2u);
  for (const fs::path& file : files) {
    const auto sound = velmora.Song().GetAudioTrackSampleBuffer(file.string());
    ASSERT_TRUE(sound);
    EXPECT_EQ(sound->frameCount, kBeat);
    EXPECT_NEAR(*std::max_element(sound->left.begin(), sound->left.end()), 0.98, 0.001);
  }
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
  Unblock(folders.recorded);
  velmora.ToggleRecording();
  player.Play(512);
  velmora.ToggleRecording();
  player.Play(512);
  velmora.FinishRecordings();
  EXPECT_EQ(Files(folders.recorded).size(), 2u);
}

}  // namespace
