#include <gtest/gtest.h>

#include <cmath>
#include <set>

#include "instrument/core/desks/song_desk.h"
#include "instrument/core/presets/preset_manager.h"
#include "instrument/core/velmora.h"
#include "instrument/sequencer/project.h"
#include "instrument/synth/velmora_dsp.h"
#include "own_data_root.h"

namespace fs = std::filesystem;

namespace {

// A first start, with what comes with the program.
class FirstMinute : public testing::Test {
 protected:
  FirstMinute() {
    const fs::path program = fs::path(getenv("VELMORA_DATA_ROOT")) / "program";
    fs::create_directories(program);
    if (!fs::exists(program / "resources"))
      fs::create_directory_symlink(FACTORY_CONTENT, program / "resources");
    fs::current_path(program);
    Start();
  }
  void Start() {
    velmora = MakePlug({});
    velmora->SetSampleRate(48000);
    velmora->OnReset();
  }
  ~FirstMinute() override { fs::current_path(mBefore); }

  std::vector<double> PlayANote() {
    std::vector<double> left(512), right(512), sound;
    double* outputs[2] = {left.data(), right.data()};
    velmora->ProcessBlock(nullptr, outputs, 512);
    velmora->ProcessMidiMsg(iplug::IMidiMsg::NoteOn(38, 110));
    for (int i = 0; i < 40; ++i) {
      velmora->ProcessBlock(nullptr, outputs, 512);
      sound.insert(sound.end(), left.begin(), left.end());
    }
    return sound;
  }

  std::unique_ptr<Velmora> velmora;

 private:
  const fs::path mBefore = fs::current_path();
};

TEST_F(FirstMinute, NextReachesEveryFactorySoundAndAllOfThemPlay) {
  PresetManager& presets = velmora->Presets();
  std::set<std::string> heard;
  presets.LoadNextPreset();
  EXPECT_EQ(presets.GetCurrentPresetName(), "Aurora Steps");
  EXPECT_EQ(presets.GetCurrentBankName(), "Arps");
  while (heard.insert(presets.GetCurrentPresetPath()).second) {
    SCOPED_TRACE(presets.GetCurrentPresetPath());
    for (int b = 0; b < kNumBlocks; ++b) EXPECT_FALSE(velmora->Block(b).mSample.sampleMissing);
    const velmora_seq::Project song = velmora->Song().GetMidiSequencerProject();
    for (const auto& track : song.audioTracks) {
      for (const auto& clip : track.items)
        EXPECT_TRUE(velmora->Song().GetAudioTrackSampleBuffer(clip.samplePath)) << clip.samplePath;
    }
    const std::vector<double> sound = PlayANote();
    EXPECT_GT(*std::max_element(sound.begin(), sound.end()), 0.002);
    presets.LoadNextPreset();
  }
  EXPECT_GE(heard.size(), 24u);
  EXPECT_EQ(static_cast<int>(heard.size()), presets.GetPresetCount());
}

TEST_F(FirstMinute, AfterARestartNoFactorySoundCountsAsChanged) {
  std::set<std::string> seen;
  velmora->Presets().LoadNextPreset();
  while (seen.insert(velmora->Presets().GetCurrentPresetPath()).second) {
    velmora->Song().SetMidiSequencerTransport(true, 0);  // songs turn knobs
    PlayANote();
    velmora->IdleTick();
    velmora->Song().SetMidiSequencerTransport(false, 0);
    velmora->SaveAutosavePreset();
    ASSERT_TRUE(velmora->FinishAutosave());
    velmora.reset();
    Start();
    EXPECT_TRUE(seen.contains(velmora->Presets().GetCurrentPresetPath()));
    EXPECT_FALSE(velmora->mPresetModified) << velmora->Presets().GetCurrentPresetPath();
    velmora->Presets().LoadNextPreset();
  }
  EXPECT_GE(seen.size(), 24u);
}

// Packs leave the factory samples out: everybody has them, though in another place.
TEST_F(FirstMinute, ASharedSoundFindsTheFactorySamplesOfAFriend) {
  const fs::path root = getenv("VELMORA_DATA_ROOT"), pack = root / "Bars.zip";
  ASSERT_TRUE(velmora->Presets().LoadPreset(root / "Velmora/presets/Arps/Copper Wheel.fxp"));
  ASSERT_TRUE(velmora->Presets().SavePreset("Bars"));
  ASSERT_TRUE(velmora->Presets().ExportPresetToZip(root / "Velmora/presets/user presets/Bars.fxp", pack));
  const std::vector<double> here = PlayANote();

  velmora.reset();
  fs::remove_all(root / "Velmora");
  setenv("VELMORA_DATA_ROOT", (root / "friend").c_str(), 1);
  Start();
  EXPECT_TRUE(velmora->Presets().ImportZipPreset(pack));
  EXPECT_TRUE(PlayANote() == here);
  setenv("VELMORA_DATA_ROOT", root.c_str(), 1);
}

}  // namespace
