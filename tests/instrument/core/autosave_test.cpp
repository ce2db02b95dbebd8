/*
 * Checks what becomes of unsaved work when the instrument goes away and comes back. A restart is
 * one instrument saving and being destroyed and another being made, which reads the autosave file
 * while it is created; other tests put a file of their own in its place first. They look at
 * whether the sound, the mark for unsaved changes and the knowledge about the song's origin
 * survive, and at what happens to files that are cut short or newer. The last ones fill the disk
 * or kill the writer, after which a whole earlier or later state must be in the file.
 */
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include "instrument/core/editor_link.h"
#include "instrument/core/presets/preset_manager.h"
#include "instrument/core/presets/stored_preset.h"
#include "instrument/core/saved_sound.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/core/state/autosave_file.h"
#include "instrument/core/state/sample_desk.h"
#include "instrument/core/state/sound_chunk.h"
#include "instrument/core/state/state_format.h"
#include "instrument/numbers/param_ids.h"
#include "instrument/sequencer/arrivals.h"
#include "instrument/sequencer/songs.h"
#include "support/files.h"
#include "support/full_disk.h"
#include "support/wav_writer.h"

namespace fs = std::filesystem;
using iplug::IByteChunk;
using P = BlockParam;

namespace {

struct Messages : IEditorLink {
  void RedrawAll() override {}
  void ReleasePressedKeys() override {}
  void ShowMessage(const std::string& caption, const std::string& text) override {
    texts.push_back(caption + ": " + text);
  }
  std::vector<std::string> texts;
};

class SavedWork : public ::testing::Test {
 protected:
  // Empties the whole data folder, since a file left by another test would be taken up by the next
  // MakePlug.
  void SetUp() override { fs::remove_all(mPath.parent_path()); }
  void TearDown() override { fs::remove_all(mPath.parent_path()); }

  // Messages raised while no editor was there, as during creation, arrive here. The link is taken
  // away again before the local object it points to goes.
  static std::vector<std::string> MessagesOf(Velmora& velmora) {
    Messages messages;
    velmora.SetEditorLink(&messages);
    for (int i = 0; i < 5; ++i) velmora.IdleTick();
    velmora.SetEditorLink(nullptr);
    return messages.texts;
  }
  std::string File() const {
    std::string bytes;
    EXPECT_TRUE(ReadFile(mPath, 1 << 24, bytes));
    return bytes;
  }
  void PutFile(const IByteChunk& chunk) const {
    ASSERT_TRUE(WriteFile(mPath, {reinterpret_cast<const char*>(chunk.GetData()), size_t(chunk.Size())}));
  }

  // VELMORA_DATA_ROOT has to be set before the tests run, as a path can't be made from a null
  // pointer.
  const fs::path mPath = fs::path(getenv("VELMORA_DATA_ROOT")) / "Velmora/autosave.preset";
};

TEST_F(SavedWork, BringsTheWorkBackAfterARestart) {
  IByteChunk before;
  {
    const auto velmora = MakePlug({});
    velmora->PutSound(RandomSound(11).Make());
    velmora->SaveAutosavePreset();
    before = Saved(*velmora);
  }
  const auto velmora = MakePlug({});
  // -1 means that no difference was found.
  EXPECT_EQ(Difference(Saved(*velmora), before), -1);
  EXPECT_TRUE(velmora->mPresetModified);  // the next preset asks before it replaces this work
  // Bringing work back is not an edit, so there is nothing to undo.
  EXPECT_FALSE(velmora->CanUndo());
  EXPECT_TRUE(MessagesOf(*velmora).empty());
}

// Then it makes way for the next file.
TEST_F(SavedWork, KnowsWhetherItsSongIsAsAFileHasLeftIt) {
  auto velmora = MakePlug({});
  // Gives the blocks as bits, or -1 if the song holds anything that isn't known to come from a
  // file.
  const auto woken = [&] {
    const velmora_seq::Project song = velmora->Song().GetMidiSequencerProject();
    const velmora_seq::FileMusic& files = velmora->Song().FromFiles();
    return files.IsAll(song) ? files.WokenBlocks(song) : -1;
  };
  const auto restart = [&] {
    velmora->SaveAutosavePreset();
    // The old instrument has to be gone first. In a plain assignment the new one would be made
    // while the old still lived, perhaps before its file was complete.
    velmora = nullptr;
    velmora = MakePlug({});
  };
  const auto put = [&](const velmora_seq::Project& song) {
    ASSERT_NE(velmora->Song().UpdateMidiSequencerProject(song, 0), 0u);
  };
  velmora_seq::Project song;
  // Neither 0.1 nor a third is exact in binary, so the song is recognised again only if the file
  // keeps the very same floats.
  song.tracks[1].items = {velmora_seq::MakeItem(0.1f, 4, {velmora_seq::MakeNote(1.f / 3, 0.7f, 60)})};
  put(song);
  restart();
  EXPECT_EQ(woken(), -1) << "somebody has played it";
  // 0b10 is bit 1, in keeping with the notes on tracks[1].
  velmora->Song().FromFiles().Remember(song, {}, 0b10);
  for (int start = 0; start < 3; ++start) {
    // Checked before each restart, so the three rounds see the mask fresh, after one restart and
    // after two.
    EXPECT_EQ(woken(), 0b10) << start;
    restart();
  }
  const std::string bytes = File();

  song.tracks[1].items[0].notes.push_back(velmora_seq::MakeNote(2, 1, 64));
  put(song);
  restart();
  EXPECT_EQ(woken(), -1) << "and went on playing";

  // Destroyed before the older file is put back, so that it can't write over it.
  velmora = nullptr;
  ASSERT_TRUE(WriteFile(mPath, bytes));
  velmora = MakePlug({});
  EXPECT_EQ(woken(), 0b10);
  ASSERT_TRUE(velmora->Presets().SavePreset("Mine"));
  EXPECT_EQ(woken(), -1) << "a song of his own";
  ASSERT_TRUE(velmora->Presets().LoadPreset(velmora->Presets().GetCurrentPresetPath()));
  EXPECT_EQ(woken(), -1) << "in which nothing tells of a file";
}

TEST_F(SavedWork, IsMarkedAsUnsavedOnlyIfItsPresetIsAnother) {
  // The inner scope ends the first instrument before the second is made; the result is whether the
  // second believes its work to be unsaved.
  const auto restart = [](auto&& work) {
    {
      const auto velmora = MakePlug({});
      work(*velmora);
      velmora->SaveAutosavePreset();
    }
    return MakePlug({})->mPresetModified.load();
  };
  EXPECT_FALSE(restart([](Velmora&) {}));
  EXPECT_FALSE(restart([](Velmora& velmora) {
    velmora.PutSound(RandomSound(11).Make());
    EXPECT_TRUE(velmora.Presets().SavePreset("Kept"));
    BlockDetails& block = velmora.mDetails->blocks[3];
    std::swap(block.effectView, block.vocoderView);  // another page is looked at
  }));
  EXPECT_TRUE(restart([](Velmora& velmora) { velmora.SendParameterValueFromUI(P::kCutoff, 0.3); }));
}

// Factory presets call their samples by short names.
TEST_F(SavedWork, IsNoOtherSoundBecauseItsSamplesWereFound) {
  const fs::path root = mPath.parent_path(), preset = root / "presets/Kick.fxp";
  const std::vector<float> tone(2000, 0.5f);
  {
    const auto velmora = MakePlug({});
    ASSERT_TRUE(WriteWav(root / "Samples/kick.wav", WavFormat::Pcm16, 1, 48000, tone.data(), tone.size()));
    ASSERT_TRUE(velmora->Samples().LoadSampleFile(0, root / "Samples/kick.wav"));
    velmora->GetParam(P::kWaveform)->Set(kSampleWave);
    ASSERT_TRUE(velmora->Presets().SavePreset("Kick"));
    const StoredPreset stored = ReadPreset(root / "presets/user presets/Kick.fxp", *velmora);
    // Gives the stored preset a short sample name and writes it as another preset. Loading that
    // one finds the real file, so the sound in memory names its sample differently from the
    // preset, which must not count as a change.
    const auto renamed =
        WithSamplePaths(stored, [](const std::string&) { return "Factory Samples/kick.wav"; });
    ASSERT_TRUE(WriteFile(preset, renamed.value()));
    ASSERT_TRUE(velmora->Presets().LoadPreset(preset));
    velmora->SaveAutosavePreset();
  }
  const auto velmora = MakePlug({});
  EXPECT_EQ(velmora->Presets().GetCurrentPresetPath(), preset);
  EXPECT_FALSE(velmora->mPresetModified);
}

TEST_F(SavedWork, ThatCantBeReadIsKeptAndTheUserToldWhere) {
  IByteChunk chunk;
  WriteSound(*RandomSound(2).Make(), chunk);
  for (const int size : {chunk.Size() / 2, 100}) {
    // Clears what the last size left behind, so the name "autosave 2.preset" is free again.
    SetUp();
    IByteChunk cut = chunk;
    cut.Resize(size);
    PutFile(cut);
    const std::string damaged = File();
    const auto velmora = MakePlug({});
    const auto messages = MessagesOf(*velmora);
    ASSERT_EQ(messages.size(), 1u) << size;
    const fs::path kept = mPath.parent_path() / "autosave 2.preset";
    EXPECT_NE(messages[0].find(kept.string()), std::string::npos) << messages[0];
    // A later save has to go to the usual file and leave the kept copy as it was.
    velmora->SaveAutosavePreset();
    EXPECT_TRUE(velmora->FinishAutosave());
    std::string bytes;
    EXPECT_TRUE(ReadFile(kept, 1 << 24, bytes));
    EXPECT_EQ(bytes, damaged);
  }
}

// Who tries an older version for a moment finds all of it again in the newer one.
TEST_F(SavedWork, OfANewerVersionIsKeptUnderAnotherName) {
  IByteChunk chunk;
  WriteSound(*RandomSound(2).Make(), chunk);
  PresetStateFormat::Layout layout;
  ASSERT_EQ(PresetStateFormat::ReadHeader(chunk, 0, layout), PresetStateFormat::Header::kValid);
  uint32_t version = PresetStateFormat::kStateVersion;
  int at = 0;
  // Steps through the chunk four bytes at a time until it meets the version. As at is raised after
  // each read, it ends 4 past it, hence at - 4 below.
  for (uint32_t found = 0; found != version; at += 4) chunk.Get(&found, at);
  ++version;
  std::memcpy(chunk.GetData() + at - 4, &version, 4);
  // Data behind the known end, as a newer version might add; the kept copy must contain it too.
  chunk.PutStr("from the future");
  PutFile(chunk);
  const std::string newer = File();
  const auto velmora = MakePlug({});
  EXPECT_TRUE(velmora->FinishAutosave());
  EXPECT_NE(File(), newer) << "what could be read is saved at once";
  const fs::path kept = mPath.parent_path() / "autosave 2.preset";
  std::string bytes;
  EXPECT_TRUE(ReadFile(kept, 1 << 24, bytes));
  EXPECT_EQ(bytes, newer);
  const auto messages = MessagesOf(*velmora);
  ASSERT_FALSE(messages.empty());
  EXPECT_NE(messages.back().find(kept.string()), std::string::npos) << messages.back();
}

TEST_F(SavedWork, KnowsHowBlocksBlendEvenWhenTheRestIsLost) {
  auto sound = RandomSound(3).Make();
  IByteChunk chunk;
  BlendTrailer(*sound).Write(chunk);
  // The offset used further down relies on this layout.
  EXPECT_EQ(chunk.Size(), 108);
  PutFile(chunk);
  const auto velmora = MakePlug({});
  for (int b = 0; b < kNumBlocks; ++b) {
    EXPECT_EQ(velmora->BlockValue(b, P::kBlend), sound->params[BlockParamIndex(b, P::kBlend)]);
    EXPECT_EQ(velmora->GetParam(GlobalParam::kSpectralBlend + b)->Value(),
              sound->params[GlobalParam::kSpectralBlend + b]);
  }
  // A value that can't be makes it something else.
  const double tooMuch = 23.5;
  // Overwrites one of the stored doubles, bytes 44 to 51, after which the chunk must no longer
  // pass for a trailer.
  std::memcpy(chunk.GetData() + 44, &tooMuch, 8);
  EXPECT_FALSE(BlendTrailer::Take(chunk));
}

TEST_F(SavedWork, OnAFullDiskKeepsTheOldFileAndSaysSoOnce) {
  const auto velmora = MakePlug({});
  velmora->SaveAutosavePreset();
  ASSERT_TRUE(velmora->FinishAutosave());
  const std::string before = File();
  // Makes the next state differ from the file, so an unchanged file shows that the failed saves
  // didn't touch it.
  velmora->GetParam(P::kVolume)->Set(12);
  {
    const FullDisk full(100'000);
    // Two saves fail, but the user is to hear of it once.
    for (int i = 0; i < 2; ++i) {
      velmora->SaveAutosavePreset();
      EXPECT_FALSE(velmora->FinishAutosave());
    }
  }
  EXPECT_EQ(File(), before);
  EXPECT_EQ(MessagesOf(*velmora).size(), 1u);
  velmora->SaveAutosavePreset();
  EXPECT_TRUE(velmora->FinishAutosave());
  EXPECT_NE(File(), before);
}

// The power may fail at any moment.
TEST_F(SavedWork, IsAlwaysOneOfTheTwoStatesThatWereSaved) {
  fs::create_directories(mPath.parent_path());
  std::string states[2];
  for (int i = 0; i < 2; ++i) {
    IByteChunk chunk;
    WriteSound(*RandomSound(20 + i).Make(), chunk);
    states[i].assign(reinterpret_cast<const char*>(chunk.GetData()), chunk.Size());
  }
  // A valid state is there from the start, in case the saver is killed before its first write is
  // done.
  ASSERT_TRUE(WriteFile(mPath, states[0]));
  Random random(1);
  // The counter hides the function of the same name, which is why the call below needs its colons.
  for (int kill = 0; kill < 200; ++kill) {
    const pid_t saver = fork();
    ASSERT_GE(saver, 0);
    if (saver == 0) {
      // The child writes both states in turn without end and leaves this loop only by being
      // killed, so it never runs on into the test code.
      for (int i = 0;; ++i) WriteFile(mPath, states[i % 2]);
    }
    // Up to 4 milliseconds, so that the kills strike at different points of a write.
    usleep(random.Below(4000));
    ::kill(saver, SIGKILL);
    // Waits until the child is really gone; otherwise the file might still change while it is
    // read.
    waitpid(saver, nullptr, 0);
    const std::string file = File();
    ASSERT_TRUE(file == states[0] || file == states[1]) << "after " << kill << " kills";
  }
}

}  // namespace
