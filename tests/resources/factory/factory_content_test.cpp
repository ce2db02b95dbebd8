/*
 * Loads the sounds that come with the program into a whole instrument and measures what it plays:
 * peaks, levels in decibels, brightness, or sample for sample. The fixture links the factory
 * content into a program folder, works from there and starts a fresh instrument for each test.
 * Most tests then walk through the presets or load one by name, send keys, process blocks by hand
 * and compare. Solo, held keys and knobs outlast a measurement, so tests load again or call Panic
 * before the next one where it matters.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <future>
#include <set>

#include "instrument/core/presets/preset_manager.h"
#include "instrument/core/song/offline_render.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/core/velmora.h"
#include "instrument/media/video_media.h"
#include "instrument/sequencer/project.h"
#include "instrument/synth/velmora_dsp.h"
#include "own_data_root.h"
#include "support/decoding/decode_audio.h"
#include "support/files.h"

namespace fs = std::filesystem;

namespace {

// A first start, with what comes with the program.
class FirstMinute : public testing::Test {
 protected:
  // VELMORA_DATA_ROOT must be set before the fixture is made. The link may be there from an
  // earlier test, so it is made only once, and the working directory changes before Start so that
  // the instrument begins in the program folder.
  FirstMinute() {
    const fs::path program = fs::path(getenv("VELMORA_DATA_ROOT")) / "program";
    fs::create_directories(program);
    if (!fs::exists(program / "resources"))
      fs::create_directory_symlink(FACTORY_CONTENT, program / "resources");
    fs::current_path(program);
    Start();
  }
  // The assignment makes the new instrument before it destroys the old one. A test that restarts
  // therefore resets the pointer first, so that the two never live at the same time.
  void Start() {
    velmora = MakePlug({});
    velmora->SetSampleRate(48000);
    velmora->OnReset();
  }
  ~FirstMinute() override { fs::current_path(mBefore); }

  std::vector<double> PlayANote() { return Play({38}, 110); }
  // Returns the left side of 40 blocks, 20480 frames or about 0.43 seconds. One block before the
  // keys is played and dropped. The keys are never released, so a following call with no keys
  // listens on to the same notes.
  std::vector<double> Play(const std::vector<int>& keys, int velocity) {
    std::vector<double> left(512), right(512), sound;
    double* outputs[2] = {left.data(), right.data()};
    velmora->ProcessBlock(nullptr, outputs, 512);
    for (const int key : keys) velmora->ProcessMidiMsg(iplug::IMidiMsg::NoteOn(key, velocity));
    for (int i = 0; i < 40; ++i) {
      velmora->ProcessBlock(nullptr, outputs, 512);
      sound.insert(sound.end(), left.begin(), left.end());
    }
    return sound;
  }

  // Takes the folder and the name without its ending, as in "Keys/Felt Strings".
  void Load(const std::string& name) {
    const fs::path presets = fs::path(getenv("VELMORA_DATA_ROOT")) / "Velmora/presets";
    ASSERT_TRUE(velmora->Presets().LoadPreset(presets / (name + ".fxp")));
  }
  // In decibels, of two keys while they are held and after, with one block alone; -1: all.
  std::pair<double, double> LevelsOf(int block) {
    // 94 blocks of 512 frames are 48128, about one second for each half.
    constexpr int kHalf = 94;
    // The solo is not taken back here; the tests load the sound anew before they measure another
    // block.
    if (block >= 0) velmora->SendParameterValueFromUI(BlockParamIndex(block, BlockParam::kSolo), 1);
    std::vector<double> left(512), right(512);
    double* outputs[2] = {left.data(), right.data()};
    // Not zero, so that silence gives -120 dB instead of the logarithm of nothing.
    std::array<double, 2> energy{1e-12, 1e-12};
    // Eight blocks pass before the keys go down at 0, and whatever sounds in them counts to the
    // first half. The keys go up at 94, and the second half runs to the end.
    for (int i = -8; i < 2 * kHalf; ++i) {
      for (const int key : {48, 60}) {
        if (i == 0) velmora->ProcessMidiMsg(iplug::IMidiMsg::NoteOn(key, 100));
        if (i == kHalf) velmora->ProcessMidiMsg(iplug::IMidiMsg::NoteOff(key, 0));
      }
      velmora->ProcessBlock(nullptr, outputs, 512);
      velmora->IdleTick();  // new routes get their room
      for (const double x : left) energy[i >= kHalf] += x * x;
    }
    // Sums over the left side, not averages, so they mean something only against another result of
    // this method.
    return {10 * std::log10(energy[0]), 10 * std::log10(energy[1])};
  }

  std::unique_ptr<Velmora> velmora;

 private:
  // Read before the constructor's body changes the directory, so the destructor can go back.
  const fs::path mBefore = fs::current_path();
};

TEST_F(FirstMinute, NextReachesEveryFactorySoundAndAllOfThemPlay) {
  PresetManager& presets = velmora->Presets();
  std::set<std::string> heard;
  presets.LoadNextPreset();
  EXPECT_EQ(presets.GetCurrentPresetName(), "Aurora Steps");
  EXPECT_EQ(presets.GetCurrentBankName(), "Arps");
  // Ends at the first path that comes up again, when the button has gone round. A sound that was
  // skipped makes the set too small for the counts below.
  while (heard.insert(presets.GetCurrentPresetPath()).second) {
    SCOPED_TRACE(presets.GetCurrentPresetPath());
    for (int b = 0; b < kNumBlocks; ++b) EXPECT_FALSE(velmora->Block(b).mSample.sampleMissing);
    const velmora_seq::Project song = velmora->Song().GetMidiSequencerProject();
    for (const auto& track : song.audioTracks) {
      for (const auto& clip : track.items)
        EXPECT_TRUE(velmora->Song().GetAudioTrackSampleBuffer(clip.samplePath)) << clip.samplePath;
    }
    for (int b = 0; b < kNumBlocks; ++b) {
      // A block without a split has no key range that a note could miss. With one, a song note
      // outside it would be silent: for a range of 36 to 47, a note at 48 fails.
      if (!velmora->BlockSwitch(b, BlockParam::kSplitOn)) continue;
      for (const auto& clip : song.tracks[b].items) {
        for (const auto& note : clip.notes) {
          EXPECT_GE(note.pitch, velmora->BlockValue(b, BlockParam::kSplitLow)) << "silent in row " << b + 1;
          EXPECT_LE(note.pitch, velmora->BlockValue(b, BlockParam::kSplitHigh)) << "silent in row " << b + 1;
        }
      }
    }
    const std::vector<double> sound = PlayANote();
    EXPECT_GT(*std::max_element(sound.begin(), sound.end()), 0.002);
    // The single note was never released and would otherwise add to the chord.
    velmora->Panic();
    const std::vector<double> chord = Play({36, 48, 52, 55, 60, 64, 67, 72}, 127);
    EXPECT_LT(*std::max_element(chord.begin(), chord.end()), 1) << "both hands, as hard as they can";
    presets.LoadNextPreset();
  }
  // Adding or removing a factory sound changes this number, here and in the restart test.
  EXPECT_EQ(heard.size(), 96u);
  EXPECT_EQ(static_cast<int>(heard.size()), presets.GetPresetCount());
}

TEST_F(FirstMinute, NoWheelOrMacroTakesAChordToFullScale) {
  PresetManager& presets = velmora->Presets();
  presets.LoadNextPreset();
  for (int count = presets.GetPresetCount(); count > 0; --count, presets.LoadNextPreset()) {
    const std::string group = presets.GetCurrentBankName();
    // Each group gets keys that suit it: for kits kick, snare and both hats, for basses a low
    // chord.
    const std::vector<int> chord = group == "Drums"    ? std::vector{36, 38, 42, 46}
                                   : group == "Basses" ? std::vector{33, 40, 45, 49}
                                                       : std::vector{48, 55, 60, 64};
    const auto peak = [&] {  // of its first moment, which no limiter holds
      std::vector<double> left(512), right(512);
      double* outputs[2] = {left.data(), right.data()};
      velmora->Panic();
      for (int i = 0; i < 4; ++i) velmora->ProcessBlock(nullptr, outputs, 512);  // the knobs arrive
      for (const int key : chord) velmora->ProcessMidiMsg(iplug::IMidiMsg::NoteOn(key, 127));
      // Only this block of 512 frames is measured, about 11 milliseconds from the attack.
      velmora->ProcessBlock(nullptr, outputs, 512);
      double loudest = 0;
      for (const auto* side : {&left, &right}) {
        for (const double x : *side) loudest = std::max(loudest, std::fabs(x));
      }
      return loudest;
    };
    const auto trace = [&](const std::string& moved) {
      return presets.GetCurrentPresetName() + ", " + moved;
    };
    // One macro at a time goes to each end while the others stay where they are, and it returns to
    // the middle before the next one moves.
    for (int macro = 0; macro < 8; ++macro) {
      for (const double end : {0.0, 1.0}) {
        velmora->SendParameterValueFromUI(GlobalParam::kMacro + macro, end);
        EXPECT_LT(peak(), 1) << trace("macro " + std::to_string(macro + 1) + (end > 0 ? " up" : " down"));
      }
      velmora->SendParameterValueFromUI(GlobalParam::kMacro + macro, 0.5);
    }
    for (const auto& [name, moved] : {std::pair{"wheel", iplug::IMidiMsg::ControlChange(1, 127)},
                                      {"pressure", iplug::IMidiMsg::ChannelAftertouch(127)}}) {
      velmora->ProcessMidiMsg(moved);
      EXPECT_LT(peak(), 1) << trace(name);
      // Both go back to zero whichever was moved, so pressure is not tested on top of the wheel.
      velmora->ProcessMidiMsg(iplug::IMidiMsg::ControlChange(1, 0));
      velmora->ProcessMidiMsg(iplug::IMidiMsg::ChannelAftertouch(0));
    }
  }
}

// Of sounds without any chance in them: blocks that others shape, that follow an arpeggiator, loop a sample.
TEST_F(FirstMinute, ACopiedBlockSoundsLikeTheBlock) {
  struct Case {
    const char* sound;
    int block;
  };
  for (const auto& [name, block] :
       {Case{"Leads/Wow Speaker", 0}, Case{"Leads/Eight Masks", 0}, Case{"Arps/Two Hands", 3},
        Case{"Basses/Molten Wobble", 1}, Case{"Bells & Mallets/Harbour Pans", 0},
        Case{"Brass & Reeds/Pencil Flute", 0}, Case{"Guitars/Canyon Steel", 0}, Case{"Keys/Felt Strings", 0},
        Case{"Plucks/Falling Numbers", 0}, Case{"Voices/Sleep Singer", 0}}) {
    SCOPED_TRACE(name);
    // The copy goes to a block that the sound leaves off, so it replaces nothing that is heard.
    // The assertion below stops the test if a sound should use it.
    constexpr int kFree = 7;
    Load(name);
    ASSERT_FALSE(velmora->BlockSwitch(kFree, BlockParam::kOscOn));
    const auto [held, ringing] = LevelsOf(block);
    // Loaded again so that the copy is made from the sound as stored, not from the state that the
    // measurement left.
    Load(name);
    velmora->CopyAllParams(block, kFree);
    const auto [copyHeld, copyRinging] = LevelsOf(kFree);
    // Half a decibel is about 6 percent in amplitude.
    EXPECT_NEAR(copyHeld, held, 0.5);
    EXPECT_NEAR(copyRinging, ringing, 0.5);
  }
}

// Whatever a section has been, its copy button makes it sound like the other block's.
TEST_F(FirstMinute, ACopiedSectionSoundsLikeTheSection) {
  using P = BlockParam;
  // Fits the LFO copy, which takes two more arguments, to the form that the other sections share.
  const auto copyLfos = [](Velmora& v, int from, int to) { v.CopyLFOParams(from, -1, to, -1); };
  // A section's parameters need not lie together, so each has a list of ranges. A parameter that
  // is added to a section must fall into one of them to be tested.
  const struct {
    const char* name;
    std::vector<std::pair<int, int>> params;  // from the first one to before the second one
    std::function<void(Velmora&, int, int)> copy;
  } kSections[] = {
      {"oscillator", {{P::kVolume, P::kOscOn}, {P::kSampleLoop, P::kBlendGain}}, &Velmora::CopyOSCParams},
      {"filter", {{P::kFilterType, P::kMidiMap}}, &Velmora::CopyVCFParams},
      {"LFOs", {{P::kLfoFirst, P::kArpOn}, {P::kLfoStartPhase, P::kSmartGlide}}, copyLfos},
      {"arpeggiator", {{P::kArpOn, P::kFXOn}}, &Velmora::CopyARPParams},
      {"keys", {{P::kMidiMap, P::kLfoFirst}, {P::kNoteTuning, P::kLfoStartPhase}}, &Velmora::CopyMIDIParams}};
  constexpr int kFree = 7;
  for (const auto& [name, block] :
       {std::pair{"Leads/Wow Speaker", 0}, {"Arps/Two Hands", 3}, {"Bells & Mallets/Harbour Pans", 0}}) {
    Load(name);
    const auto [held, ringing] = LevelsOf(block);
    for (const auto& section : kSections) {
      SCOPED_TRACE(std::string(section.name) + " of " + name);
      Load(name);
      // The whole block is copied first, so that afterwards only the section under test can differ
      // from the original.
      velmora->CopyAllParams(block, kFree);
      for (const auto& [first, end] : section.params) {
        // Spoils the section with 0, 0.5 and 1 in turn: parameter 7 gets 0.5, 8 gets 1 and 9 gets
        // 0. What the section's copy leaves out stays spoiled and can show in the levels.
        for (int param = first; param < end; ++param)
          velmora->SendParameterValueFromUI(BlockParamIndex(kFree, param), param % 3 / 2.0);
      }
      section.copy(*velmora, block, kFree);
      const auto [copyHeld, copyRinging] = LevelsOf(kFree);
      EXPECT_NEAR(copyHeld, held, 0.5);
      EXPECT_NEAR(copyRinging, ringing, 0.5);
    }
  }
}

TEST_F(FirstMinute, ClearedBlocksPlayTheSameSineAsAfterAReset) {
  velmora->ResetToDefaults();
  // The level after a reset is the measure for all that follow. No block is soloed, so anything
  // that still sounds beside the sine counts too.
  const double sine = LevelsOf(-1).first;
  for (const char* name : {"Leads/Wow Speaker", "Leads/Eight Masks", "Arps/Two Hands", "Arps/Aurora Steps",
                           "Basses/Molten Wobble", "Drums/Circuit Kit", "Guitars/Canyon Steel",
                           "Films & Pictures/Glass Room", "Songs/Neon Avenue", "Voices/Sleep Singer"}) {
    Load(name);
    velmora->ResetOSCParameters(0xFF);
    EXPECT_NEAR(LevelsOf(-1).first, sine, 0.1) << name;
  }
}

TEST_F(FirstMinute, DrumPatternsFromElsewhereFindTheirDrums) {
  // Kick, snare, low tom, closed and open hat, high tom, cymbal.
  const std::vector<std::vector<int>> drums = {{35, 36}, {38}, {41}, {42, 44}, {46}, {47, 48}, {49, 51, 57}};
  const fs::path folder = fs::path(getenv("VELMORA_DATA_ROOT")) / "Velmora/presets/Drums";
  int kits = 0;
  for (const auto& kit : fs::directory_iterator(folder)) {
    SCOPED_TRACE(kit.path());
    ASSERT_TRUE(velmora->Presets().LoadPreset(kit.path()));
    // All blocks whose split range holds the key, both limits included.
    const auto blockOf = [&](int key) {
      std::vector<int> blocks;
      for (int b = 0; b < kNumBlocks; ++b) {
        const auto at = [&](int param) { return velmora->GetParam(BlockParamIndex(b, param))->Value(); };
        if (at(BlockParam::kSplitLow) <= key && key <= at(BlockParam::kSplitHigh)) blocks.push_back(b);
      }
      return blocks;
    };
    // Each row of keys must lead to one block, and no two rows to the same one. If 42 and 46
    // shared a block, the second insert would fail and name key 46.
    std::set<std::vector<int>> found;
    for (const std::vector<int>& keys : drums) {
      for (const int key : keys) EXPECT_EQ(blockOf(key), blockOf(keys[0])) << key;
      EXPECT_EQ(blockOf(keys[0]).size(), 1u);
      EXPECT_TRUE(found.insert(blockOf(keys[0])).second) << keys[0];
    }
    ++kits;
  }
  // Also fails when the folder is empty and the loop has tested nothing.
  EXPECT_EQ(kits, 6);
}

// Pads send both ends of a tap at once. A roll has 30 of them in a second.
TEST_F(FirstMinute, EachTapOnADrumPadIsHeardWhateverTheBuffer) {
  constexpr int kStroke = 1600, kHeard = 1000;  // frames between strokes, and until one has been heard
  const fs::path folder = fs::path(getenv("VELMORA_DATA_ROOT")) / "Velmora/presets/Drums";
  for (const auto& kit : fs::directory_iterator(folder)) {
    ASSERT_TRUE(velmora->Presets().LoadPreset(kit.path()));
    // The largest buffer is longer than the 1600 frames between strokes, so some buffers get two
    // strokes at once.
    for (const int frames : {64, 256, 2048}) {
      std::vector<double> left(frames), right(frames);
      double* outputs[2] = {left.data(), right.data()};
      // How loud each stroke is.
      const auto play = [&](int key, int strokes, bool isHeld) {
        // The block after Panic lets it take effect before the idle call, so no stroke is measured
        // with the last one's tail.
        velmora->Panic();
        velmora->AppProcess(nullptr, outputs, frames);
        velmora->OnIdle();  // frees the silenced pedals
        std::vector<double> sound;
        std::vector<size_t> begins;
        // Runs 4096 frames past the strokes, so the window of the last one still lies within the
        // sound.
        for (int next = 0, now = 0; now < strokes * kStroke + 4096; now += frames) {
          for (int inBuffer = 0; next < std::min(now + frames, strokes * kStroke); next += kStroke) {
            velmora->DeviceMidi().Push(iplug::IMidiMsg::NoteOn(key, 100));
            if (!isHeld) velmora->DeviceMidi().Push(iplug::IMidiMsg::NoteOff(key));
            // A second stroke in the same buffer is looked for from its middle. With 2048 frames,
            // the strokes at 0 and 1600 both go into the first buffer and are expected from 0 and
            // 1024, which leaves room for a window of 1000.
            begins.push_back(now + inBuffer++ * frames / 2);
          }
          velmora->AppProcess(nullptr, outputs, frames);
          for (int i = 0; i < frames; ++i) sound.push_back(std::max(std::fabs(left[i]), std::fabs(right[i])));
        }
        std::vector<double> peaks;
        for (const size_t at : begins)
          peaks.push_back(*std::max_element(sound.begin() + at, sound.begin() + at + kHeard));
        return peaks;
      };
      // One key for each drum of the pattern test above.
      for (const int key : {36, 38, 41, 42, 46, 48, 49}) {
        SCOPED_TRACE(kit.path().stem().string() + ", key " + std::to_string(key) + ", buffers of " +
                     std::to_string(frames));
        // The held stroke is the measure: a tap must reach half its peak, and the weakest of 12
        // strokes in a roll a third.
        const double held = play(key, 1, true)[0];
        EXPECT_GT(held, 0.01);
        EXPECT_GT(play(key, 1, false)[0], held / 2);
        const std::vector<double> roll = play(key, 12, false);
        EXPECT_GT(*std::min_element(roll.begin(), roll.end()), held / 3);
      }
    }
  }
}

TEST_F(FirstMinute, TheWowSpeakersMouthOpensAndClosesAgain) {
  const fs::path root = getenv("VELMORA_DATA_ROOT");
  ASSERT_TRUE(velmora->Presets().LoadPreset(root / "Velmora/presets/Leads/Wow Speaker.fxp"));
  // The energy of the steps between samples against that of the samples. Steps grow with
  // frequency, and the ratio leaves loudness out: a sound twice as loud gives the same value.
  const auto brightness = [](const std::vector<double>& sound) {  // in decibels
    double all = 0, high = 0;
    for (size_t i = 1; i < sound.size(); ++i) {
      all += sound[i] * sound[i];
      high += (sound[i] - sound[i - 1]) * (sound[i] - sound[i - 1]);
    }
    return 10 * std::log10(high / all);
  };
  // One held note, heard in four stretches of about 0.44 seconds. The first and third are dropped;
  // the second is compared with the fourth.
  Play({60}, 100);
  const double open = brightness(Play({}, 0));
  Play({}, 0);
  const double closed = brightness(Play({}, 0));
  EXPECT_GT(open, closed + 2);
}

TEST_F(FirstMinute, AfterARestartNoFactorySoundCountsAsChanged) {
  std::set<std::string> seen;
  velmora->Presets().LoadNextPreset();
  while (seen.insert(velmora->Presets().GetCurrentPresetPath()).second) {
    velmora->Song().SetMidiSequencerTransport(true, 0);  // songs turn knobs
    PlayANote();
    velmora->IdleTick();
    velmora->Song().SetMidiSequencerTransport(false, 0);
    EXPECT_FALSE(velmora->HasChanges()) << velmora->Presets().GetCurrentPresetPath();
    // The save must be finished before the instrument goes, since the next one is to take up from
    // it.
    velmora->SaveAutosavePreset();
    ASSERT_TRUE(velmora->FinishAutosave());
    velmora.reset();
    Start();
    EXPECT_TRUE(seen.contains(velmora->Presets().GetCurrentPresetPath()));
    EXPECT_FALSE(velmora->mPresetModified) << velmora->Presets().GetCurrentPresetPath();
    // Goes on from where the restart came back. If the place were lost, the walk would meet a
    // known path early and end short of 96.
    velmora->Presets().LoadNextPreset();
  }
  EXPECT_EQ(seen.size(), 96u);
}

TEST_F(FirstMinute, ASongLeavesAsAFilmAsLongAsItsSoundAndAlwaysTheSame) {
  const fs::path root = getenv("VELMORA_DATA_ROOT");
  ASSERT_TRUE(velmora->Presets().LoadPreset(root / "Velmora/presets/Songs/Neon Avenue.fxp"));
  const auto render = [&](const char* name, bool video) {
    std::promise<bool> done;
    velmora->StartOfflineRender(
        0, 8, root / name, nullptr, [&](bool complete) { done.set_value(complete); }, video);
    // Waits until the render calls back, so the file is read only after that.
    EXPECT_TRUE(done.get_future().get()) << velmora->GetOfflineRender()->Error();
    std::string bytes;
    EXPECT_TRUE(ReadFile(root / name, 1 << 28, bytes));
    return bytes;
  };
  render("song.wav", false);
  // Byte for byte, so nothing in the file may depend on the time or on its name. Compared outside
  // the macro, which would otherwise print whole films on failure.
  EXPECT_TRUE(render("song.mp4", true) == render("again.mp4", true));

  std::string error;
  const auto film = VelmoraVideoMedia::CreateReader(root / "song.mp4", error, 0, false);
  const auto sound = LoadSampleBuffer(root / "song.wav", KeepChannels::FirstTwo);
  const auto filmSound = LoadSampleBuffer(root / "song.mp4", KeepChannels::FirstTwo);
  ASSERT_TRUE(film && sound && filmSound) << error;
  const VelmoraVideoMedia::Info& info = film->GetInfo();
  EXPECT_EQ(std::pair(info.width, info.height), std::pair(1280, 720));
  EXPECT_EQ(info.frameRate, 30);
  // The picture may miss the sound's length by one film frame, 1600 frames of sound.
  EXPECT_NEAR(info.videoDuration, sound->frameCount / 48000.0, 1.0 / 30);
  EXPECT_NEAR(filmSound->frameCount, sound->frameCount, 1024) << "the encoder fills its last block";
}

// Packs leave the factory samples out: everybody has them, though in another place.
TEST_F(FirstMinute, ASharedSoundFindsTheFactorySamplesOfAFriend) {
  const fs::path root = getenv("VELMORA_DATA_ROOT"), pack = root / "Bars.zip";
  ASSERT_TRUE(velmora->Presets().LoadPreset(root / "Velmora/presets/Arps/Copper Wheel.fxp"));
  ASSERT_TRUE(velmora->Presets().SavePreset("Bars"));
  velmora->Presets().ExportPresetToZip(root / "Velmora/presets/user presets/Bars.fxp", pack);
  ASSERT_TRUE(velmora->Presets().GetTransfers().Finish().isDone);
  // Played from the saved copy, as the measure for the friend's side.
  const std::vector<double> here = PlayANote();

  // The old data folder goes and the root moves, so a path into the old place would find nothing.
  velmora.reset();
  fs::remove_all(root / "Velmora");
  setenv("VELMORA_DATA_ROOT", (root / "friend").c_str(), 1);
  Start();
  velmora->Presets().ImportZipPreset(pack);
  EXPECT_TRUE(velmora->Presets().GetTransfers().Finish().isDone);
  // Equal in each sample, which a missing or different factory sample would break.
  EXPECT_TRUE(PlayANote() == here);
  // The variable belongs to the whole process, and the next fixture reads it.
  setenv("VELMORA_DATA_ROOT", root.c_str(), 1);
}

}  // namespace
