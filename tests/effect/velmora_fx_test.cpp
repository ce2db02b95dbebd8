/*
 * Plays the built plug-in through a small VST3 host and compares what comes out, what is saved and
 * what the host is told. A HostedEffect test opens an Instance of the module, may load a sound,
 * calls Start and then passes blocks and automation lines to Play. The EffectPresets tests skip
 * the host and call VelmoraFX directly, to follow the current preset and its mark for changes.
 * LinkedSound connects both ways: the class makes its bytes and the hosted plug-in loads them.
 */
#include "effect/velmora_fx.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <cmath>
#include <filesystem>
#include <fstream>
#include <functional>
#include <thread>

#include "tests/open_effect/data_folder.h"
#include "tests/vst3_host/host.h"

// The plug-in as a musician's host plays it.
namespace {

using host::Bytes;
using host::Line;
using host::Sound;

// Parameter numbers as the host uses them. The enum has no scope, so they pass as plain integers.
enum { kDelayTime = 2253, kDelayMix = 2256, kReverbMix = 2261, kFilterCutoff = 2248, kFilterMix = 2252 };

// Linux lists one entry for each thread of the process in this folder.
int CountThreads() {
  const std::filesystem::directory_iterator tasks("/proc/self/task");
  return static_cast<int>(std::distance(begin(tasks), end(tasks)));
}

// Four beats a second, each fading from 1 to about 0.0025 of its level within 12000 frames at
// 48000 a second. Left and right have different pitches, so swapped channels would be noticed.
// Nothing is random, so two calls with the same length give equal sounds.
Sound Music(double seconds) {
  Sound sound(static_cast<size_t>(seconds * 48000));
  for (int i = 0; i < sound.Frames(); ++i) {
    const double beat = std::exp(-(i % 12000) / 2000.0);
    sound.left[i] = static_cast<float>(0.4 * beat * std::sin(i * 0.03));
    sound.right[i] = static_cast<float>(0.4 * beat * std::sin(i * 0.021));
  }
  return sound;
}

// Counts the frames in a row in which both channels are exactly 0, and returns the longest run. A
// single other value, however small, starts the count again.
double LongestSilence(const Sound& sound) {
  int longest = 0, now = 0;
  for (int i = 0; i < sound.Frames(); ++i) {
    now = sound.left[i] == 0 && sound.right[i] == 0 ? now + 1 : 0;
    longest = std::max(longest, now);
  }
  return longest;
}

// A sound with everything that a project keeps: made by the plug-in's own class, since links have no
// parameters.
Bytes LinkedSound() {
  // The plug-in reports to this object, so it's declared first and destroyed last.
  iplug::IProjectHost nobody;
  velmora_fx::VelmoraFX plugin(nobody);
  // Set takes the parameter's own units here, such as 40, while the hosted tests turn the same
  // parameter between 0 and 1.
  plugin.GetParam(kDelayMix)->Set(40);
  plugin.GetParam(kReverbMix)->Set(30);
  plugin.GetParam(kFilterMix)->Set(100);
  plugin.GetParam(GlobalParam::kMacro)->Set(0.4);
  EXPECT_TRUE(plugin.SetLink(LinkSource::Macro(0), kFilterCutoff, 0.5));
  // Together with the link above this makes a chain: the LFO moves the first macro, and the macro
  // moves the cutoff.
  EXPECT_TRUE(plugin.SetLink(LinkSource::Lfo(2, 1), GlobalParam::kMacro, 0.3));
  plugin.SetRows({{7}, {8, 9}});
  iplug::IByteChunk chunk;
  plugin.SerializeState(chunk);
  return {chunk.GetData(), chunk.GetData() + chunk.Size()};
}

constexpr int kLatency = 16;

// A new fixture is built for each test, so each one loads the module again. An Instance inside a
// test is gone before the module, which must outlive it.
class HostedEffect : public testing::Test {
 protected:
  host::Module module{PLUGINS "/VelmoraFX.vst3"};
};

TEST_F(HostedEffect, AFreshOneChangesNothingButTheTimeThatTheHostMakesUpFor) {
  host::Instance plug(module);
  plug.Start();
  const uint32_t late = plug.processor->get_latency_samples(plug.processor.Get());
  EXPECT_EQ(late, uint32_t{kLatency});
  const Sound before = Music(1), after = plug.Play(before, 256);
  // The comparison is exact: frame 16 of the output must be frame 0 of the input, and so on for
  // 48000 - 16 = 47984 frames.
  EXPECT_TRUE(std::equal(after.left.begin() + late, after.left.end(), before.left.begin()));
  EXPECT_TRUE(std::equal(after.right.begin() + late, after.right.end(), before.right.begin()));
}

TEST_F(HostedEffect, AProjectSoundsTheSameWhenItIsOpenedAgain) {
  // The reverb's mix rises from 0.1 at the first frame to 0.9 at frame 40000.
  const std::vector<Line> lines{{kReverbMix, {{0, 0.1}, {40000, 0.9}}}};
  const Bytes sound = LinkedSound();
  Sound first;
  Bytes saved;
  {
    host::Instance plug(module);
    ASSERT_TRUE(plug.Load(sound));
    saved = plug.Save();
    // Loading and saving must give back the very same bytes, so nothing may be rounded or left out
    // on the way.
    EXPECT_EQ(saved, sound);
    plug.Start();
    first = plug.Play(Music(1), 64, lines);
  }
  // The first instance ended with its block, so this one has the saved bytes alone to go by.
  host::Instance plug(module);
  ASSERT_TRUE(plug.Load(saved));
  plug.Start();
  EXPECT_EQ(plug.Play(Music(1), 64, lines), first);
  EXPECT_NE(first, Music(1));
}

TEST_F(HostedEffect, AnAutomatedRampSoundsTheSameWithEveryBufferSize) {
  const std::vector<Line> lines{{kDelayMix, {{0, 0.0}, {30000, 1.0}}},
                                {kFilterMix, {{10000, 0.2}, {45000, 0.6}}}};
  Sound results[2];
  for (const bool large : {false, true}) {
    host::Instance plug(module);
    // Both passes announce blocks of up to 2048 frames, and just the size that is really played
    // differs. A new instance in each pass keeps echoes of the first out of the second.
    plug.Start(48000, 2048);
    results[large] = plug.Play(Music(1), large ? 2048 : 64, lines);
  }
  double difference = 0;
  for (int i = 0; i < results[0].Frames(); ++i)
    difference = std::max<double>(difference, std::abs(results[0].left[i] - results[1].left[i]));
  EXPECT_LT(difference, 1e-3);
}

TEST_F(HostedEffect, RestoringAndTurningLeaveNoHoleWhileItPlays) {
  host::Instance plug(module);
  const Bytes sound = LinkedSound();
  for (const bool offline : {false, true}) {
    plug.Load(sound);
    plug.Start(48000, 64, offline);
    std::atomic<bool> ends{false};
    // This thread restores the sound and turns the delay time through 0, 0.1 and so on to 0.9,
    // while the main thread plays.
    std::thread hand([&] {
      for (int i = 0; !ends; ++i) {
        plug.Load(sound);
        for (int n = 0; n < 50; ++n) plug.Set(kDelayTime, (i + n) % 10 / 10.0);
      }
    });
    Sound constant(96000);
    // The input has no zero in it, so a run of zeros in the output is a hole that the plug-in
    // made.
    for (int i = 0; i < constant.Frames(); ++i) constant.left[i] = constant.right[i] = i % 2 ? 0.3f : 0.2f;
    // An expectation lets the test go on when it fails. Leaving here would destroy a thread that
    // hasn't been joined, which ends the whole program.
    EXPECT_LT(LongestSilence(plug.Play(constant, 64)), kLatency + 2);  // that long at the start
    ends = true;
    hand.join();
  }
}

TEST_F(HostedEffect, SoundsOfTheInstrumentAndPiecesOfOursAreRefusedWithoutAChange) {
  host::Instance plug(module);
  ASSERT_TRUE(plug.Load(LinkedSound()));
  Bytes foreign = LinkedSound();
  // Four other letters at the start are enough for a refusal, though the rest of the bytes is
  // intact. The piece below lacks the start altogether.
  std::copy_n("VLST", 4, foreign.begin());
  EXPECT_FALSE(plug.Load(foreign));
  EXPECT_FALSE(plug.Load(Bytes(foreign.begin() + 4, foreign.begin() + 9000)));
  EXPECT_EQ(plug.Save(), LinkedSound());
}

TEST(EffectPresets, KnowWhatNoFileHolds) {
  const DataFolder data;
  iplug::IProjectHost nobody;
  velmora_fx::VelmoraFX plugin(nobody);
  // One entry for each way in which a user changes the sound, whether by knob, host, link, order,
  // name or drawing.
  const std::function<void()> kHands[] = {
      [&] { plugin.SendParameterValueFromUI(kDelayMix, 0.5); },
      [&] { plugin.OnTurnedInHost(kDelayMix); },
      [&] { plugin.SetLink(LinkSource::Macro(0), kFilterCutoff, 0.5); },
      [&] { plugin.SetRows({{8}}); },
      [&] { plugin.SetMacroName(0, "Room"); },
      [&] {
        plugin.DrawLayerWave(0, 1, {{0, 0.5, -1}});
      },
  };
  for (const auto& hand : kHands) {
    // Each round begins at the unchanged first preset. Sending the value that is already set and
    // automation must both leave it so, which makes the mark below the work of the hand alone.
    plugin.Presets().LoadInitPreset();
    plugin.SendParameterValueFromUI(kDelayMix, plugin.GetParam(kDelayMix)->GetNormalized());
    plugin.SetParameterFromHost(kDelayMix, 0.3);  // automation
    EXPECT_FALSE(plugin.HasChanges());
    hand();
    EXPECT_TRUE(plugin.HasChanges()) << &hand - kHands;
  }
  // With a project comes a sound that no preset holds, or the first one.
  iplug::IByteChunk sound, first;
  // This sound still holds the wave that the last hand has drawn, and the one saved below is the
  // first preset.
  plugin.SerializeState(sound);
  plugin.Presets().LoadInitPreset();
  plugin.SerializeState(first);
  plugin.UnserializeState(sound, 0);
  EXPECT_TRUE(plugin.HasChanges());
  plugin.UnserializeState(first, 0);
  EXPECT_FALSE(plugin.HasChanges());
}

TEST(EffectPresets, ComeBackByNameWithAProject) {
  const DataFolder data;
  iplug::IProjectHost nobody;
  velmora_fx::VelmoraFX plugin(nobody);
  ASSERT_TRUE(plugin.Presets().SavePreset("Echo"));
  plugin.OnSaved();
  const auto save = [&] {
    iplug::IByteChunk chunk;
    EXPECT_TRUE(plugin.SerializeState(chunk));
    return chunk;
  };
  // Opens a project in a new plug-in and returns the preset's name, with a star behind it if the
  // sound counts as changed.
  const auto open = [&](const iplug::IByteChunk& project) {
    velmora_fx::VelmoraFX later(nobody);
    EXPECT_GE(later.UnserializeState(project, 0), 0);
    later.OnIdle();
    return later.Presets().GetCurrentPresetName() + (later.HasChanges() ? "*" : "");
  };
  // Kept until the end of the test, where it names a preset that has been renamed since.
  const iplug::IByteChunk saved = save();
  EXPECT_EQ(open(saved), "Echo");
  plugin.SendParameterValueFromUI(kDelayMix, 0.5);
  EXPECT_EQ(open(save()), "Echo*");
  ASSERT_TRUE(plugin.Presets().RenamePreset(plugin.Presets().GetCurrentPresetPath(), "Room"));
  EXPECT_EQ(open(save()), "Room*");
  EXPECT_EQ(open(saved), "Echo*") << "no file holds it any more";
}

TEST(EffectPresets, ImportedOnesReplaceNoOthers) {
  const DataFolder data;
  iplug::IProjectHost nobody;
  velmora_fx::VelmoraFX plugin(nobody);
  auto& presets = plugin.Presets();
  const auto save = [&](double mix) {
    plugin.GetParam(kDelayMix)->Set(mix);
    EXPECT_TRUE(presets.SavePreset("Bass"));
    return presets.GetCurrentPresetPath();
  };
  // The first file has a mix of 10. Its copy lies outside of the presets until it's imported.
  const std::string bass = save(10), other = (data.Path() / "Bass.fxp").string();
  std::filesystem::copy(bass, other);
  EXPECT_TRUE(presets.ImportPreset(other));
  // Saving under the same name puts a mix of 20 into the first file. The next copy therefore
  // differs from the Bass imported before, and it has to become "Bass 2".
  save(20);
  std::filesystem::copy(bass, other, std::filesystem::copy_options::overwrite_existing);
  EXPECT_TRUE(presets.ImportPreset(other));
  EXPECT_EQ(presets.GetCurrentPresetName(), "Bass 2");
  EXPECT_EQ(presets.GetCurrentBankName(), "imported");
  EXPECT_TRUE(presets.ImportPreset(bass));
  EXPECT_EQ(presets.GetCurrentPresetPath(), bass) << "it is one of them already";
  // The Bass imported first must still hold its mix of 10.
  EXPECT_TRUE(presets.LoadPreset(presets.GetPresetsRootPath() + "/imported/Bass.fxp"));
  EXPECT_EQ(plugin.GetParam(kDelayMix)->Value(), 10);

  // One byte less makes the file invalid. Both ways of opening it must fail and leave the current
  // preset and its values alone.
  std::filesystem::resize_file(other, std::filesystem::file_size(other) - 1);
  EXPECT_FALSE(presets.LoadPreset(other));
  EXPECT_FALSE(presets.ImportPreset(other));
  EXPECT_EQ(presets.GetCurrentBankName(), "imported");
  EXPECT_EQ(plugin.GetParam(kDelayMix)->Value(), 10);
}

TEST(EffectPresets, BringBackTheSoundAndTellTheHost) {
  const DataFolder data;
  struct Host : iplug::IProjectHost {
    void ValuesChanged() override { ++values; }
    void StateChanged() override { ++states; }
    int values = 0, states = 0;
  } itsHost;
  velmora_fx::VelmoraFX plugin(itsHost);
  plugin.GetParam(kDelayMix)->Set(70);
  plugin.SetRows({{8}});
  ASSERT_TRUE(plugin.Presets().SavePreset("Echo"));
  plugin.Presets().LoadInitPreset();
  EXPECT_EQ(plugin.GetParam(kDelayMix)->Value(), 0);
  EXPECT_EQ(plugin.GetRows(), kDefaultFXStages);
  // Sets both counters back to 0 in place. The plug-in goes on reporting to the same object.
  itsHost = {};
  ASSERT_TRUE(plugin.Presets().LoadNextPreset());
  EXPECT_EQ(plugin.GetParam(kDelayMix)->Value(), 70);
  EXPECT_EQ(plugin.GetRows(), FXStages{{8}});
  // A preset sets many values, yet the host hears of each kind of change once.
  EXPECT_EQ(itsHost.values, 1);
  EXPECT_EQ(itsHost.states, 1);

  iplug::IByteChunk foreign;
  foreign.Resize(4);
  std::copy_n("VLST", 4, foreign.GetData());
  EXPECT_NE(plugin.LoadSound(foreign), "");
  EXPECT_TRUE(plugin.Presets().DeletePreset(plugin.Presets().GetCurrentPresetPath()));
}

TEST_F(HostedEffect, AWholeNoteOfASlowSongComesBackInTime) {
  host::Instance plug(module);
  plug.transport.tempo = 20;
  plug.Start();
  plug.Set(2255, 0);  // the feedback
  plug.Set(kDelayMix, 1);
  plug.Set(2257, 1);               // in time with the song
  // The middle of the ninth of 32 equal steps, as far as possible from both neighbours.
  plug.Set(kDelayTime, 8.5 / 32);  // "1/1": three seconds
  plug.Play(Sound(64), 64);
  Sound click(200000);
  click.left[1000] = 1;
  const Sound echoes = plug.Play(click, 512);
  // The search begins behind the click itself, which can come through at 1016. The echo belongs at
  // 1000 + 144000 + 16 = 145016, well within the 200000 frames.
  const auto loudest = std::max_element(echoes.left.begin() + 2000, echoes.left.end()) - echoes.left.begin();
  EXPECT_NEAR(loudest, 1000 + 3 * 48000 + kLatency, 2);
}

TEST_F(HostedEffect, HostsFindWhatIsHeardFirstAndNothingElse) {
  host::Instance plug(module);
  std::vector<uint32_t> shown;
  const int count = plug.controller->get_parameter_count(plug.controller.Get());
  EXPECT_EQ(count, 2350);
  for (int i = 0; i < count; ++i) {
    v3_param_info info{};
    ASSERT_EQ(plug.controller->get_parameter_info(plug.controller.Get(), i, &info), V3_OK);
    // Compares all flags, so a hidden parameter that carried any other flag as well would count as
    // shown and fail below.
    if (info.flags == V3_PARAM_IS_HIDDEN) continue;
    EXPECT_TRUE(info.flags & V3_PARAM_CAN_AUTOMATE);
    // The shown ones must have no hidden one in front of them or between them.
    EXPECT_EQ(shown.size(), i);
    shown.push_back(info.param_id);
  }
  // The expected order is the volume, eight macros and 56 numbers of the pedals, which makes 65.
  std::vector<uint32_t> heard{GlobalParam::kMasterVolume};
  for (int macro = 0; macro < 8; ++macro) heard.push_back(GlobalParam::kMacro + macro);
  for (uint32_t pedal = 2214; pedal < 2270; ++pedal) heard.push_back(pedal);
  EXPECT_EQ(shown, heard);
}

// Of all that can be automated, and of the first layer.
TEST_F(HostedEffect, EveryTextThatItShowsLeadsBackToIt) {
  host::Instance plug(module);
  const auto textOf = [&](uint32_t param, double value) {
    v3_str_128 text{};
    plug.controller->get_parameter_string_for_value(plug.controller.Get(), param, value, text);
    return iplug::vst3::ReadText(text, 128);
  };
  int lost = 0;
  std::string example;
  // Times can be shown in seconds or in notes, so everything is tried with the sync switches off
  // and on.
  for (const bool synced : {false, true}) {
    for (const uint32_t sync : {2257, 54, 64, 74, 84, 94}) plug.Set(sync, synced);
    // From 200 the loop jumps to 2200 and leaves out the numbers between.
    for (uint32_t param = 0; param < 2270; param = param == 200 ? 2200 : param + 1) {
      for (int i = 0; i <= 13; ++i) {
        // Goes from value to text, to value and to text again. The texts are compared, not the
        // values, since a rounded text can stand for several values.
        const std::string text = textOf(param, i / 13.0);
        v3_str_128 typed{};
        iplug::vst3::WriteText(text, typed);
        double value = 0;
        if (plug.controller->get_parameter_value_for_string(plug.controller.Get(), param, typed, &value) ==
                V3_OK &&
            textOf(param, value) == text)
          continue;
        ++lost;
        example = std::to_string(param) + ": " + text + " became " + textOf(param, value);
      }
    }
  }
  EXPECT_EQ(lost, 0) << example;
}

TEST_F(HostedEffect, ASlowFadeOutHasNoStairs) {
  host::Instance plug(module);
  plug.Start();
  Sound ones(48000);
  std::fill(ones.left.begin(), ones.left.end(), 1.f);
  const Sound fade = plug.Play(ones, 512, {{GlobalParam::kMasterVolume, {{0, 0.02}, {48000, 0.0}}}});
  // The setting of 0.02 is a gain of 0.04, which must fall in a straight line: 0.036 after 4800
  // frames, 0.02 after 24000. Steps larger than the tolerance would miss it.
  for (int i = 4800; i < 43200; i += 4800) EXPECT_NEAR(fade.left[i], 0.04 * (1 - i / 48000.0), 0.001) << i;
}

TEST_F(HostedEffect, TheHostLearnsHowLongItRings) {
  host::Instance plug(module);
  plug.Start();
  EXPECT_EQ(plug.processor->get_tail_samples(plug.processor.Get()), 0u);
  plug.Set(kReverbMix, 0.5);
  plug.Play(Sound(64), 64);
  // That is 508800 frames, give or take one.
  EXPECT_NEAR(plug.processor->get_tail_samples(plug.processor.Get()), 10.6 * 48000,
              1);  // 2.5 times the decay
}

TEST(HostedEffects, TwentyDisturbNobodyAndLeaveNothingBehind) {
  std::thread([] {}).join();  // with the first one a sanitizer begins its own
  const int threads = CountThreads();
  const Bytes sound = LinkedSound();
  for (int round = 0; round < 2; ++round) {
    host::Module module(PLUGINS "/VelmoraFX.vst3");
    ASSERT_EQ(module.Failure(), "");
    std::vector<std::unique_ptr<host::Instance>> plugs;
    for (int i = 0; i < 20; ++i) plugs.push_back(std::make_unique<host::Instance>(module));
    // Sized before the threads begin, so each writes into its own element and nothing is moved
    // under them.
    std::vector<Sound> results(20);
    std::vector<std::thread> players;
    for (int i = 0; i < 20; ++i) {
      plugs[i]->Load(sound);
      plugs[i]->Start();
      // The number is captured by value because the loop changes it while the thread runs.
      players.emplace_back([&, i] { results[i] = plugs[i]->Play(Music(0.2), 64); });
    }
    for (std::thread& player : players) player.join();
    for (const Sound& result : results) EXPECT_EQ(result, results[0]);
  }
  // The module and its instances ended with each round, so no thread of theirs may be left and the
  // library must be gone from memory.
  EXPECT_EQ(CountThreads(), threads);
  std::ifstream maps("/proc/self/maps");
  EXPECT_EQ(std::string(std::istreambuf_iterator<char>(maps), {}).find("VelmoraFX.so"), std::string::npos);
}

}  // namespace
