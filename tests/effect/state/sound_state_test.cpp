/*
 * Checks how a sound becomes bytes and comes back from them, through round trips, chunks that end
 * early, older layouts and random damage. Sound joins a SoundState with its LinkTables because
 * writing and reading need both. The tests save one, alter or build the bytes, load them into a
 * Sound and compare what has arrived. The later tests look at the curves between a waveform's
 * points, the editor's settings file and the record of the preset that a sound came from.
 */
#include "effect/state/sound_state.h"

#include <gtest/gtest.h>

#include <cmath>
#include <filesystem>
#include <fstream>
#include <map>
#include <memory>
#include <random>

#include "effect/state/editor_settings.h"

using namespace velmora_fx;
using iplug::IByteChunk;

namespace {

// The links lie behind a unique_ptr, so a Sound can be moved but not copied. A second equal one
// comes from another call of FullSound.
struct Sound {
  SoundState state;
  std::unique_ptr<LinkTables> links = std::make_unique<LinkTables>();

  IByteChunk Saved() const {
    IByteChunk chunk;
    WriteSoundState(state, *links, chunk);
    return chunk;
  }
  // Reads from the first byte into the sound that is already here, so what a chunk lacks may keep
  // its former value.
  void Load(const IByteChunk& chunk) { ReadSoundState(chunk, 0, state, *links); }
};

Sound FullSound() {
  Sound sound;
  sound.state.rows = {{9, 1}, {0}, {8, 2, 3}};
  sound.state.macroNames[3] = "A name that is longer than a parameter's may be";
  sound.state.layers[2].view.vocoder = true;
  sound.state.layers[7].waves[4].points = {{0, -1, 0.5}, {0.3, 1, -1}, {0.9, 0.25}};
  // Setting the points leaves the table as it was. Without this call the round trip would compare
  // a loaded table with one that doesn't belong to these points.
  sound.state.layers[7].waves[4].GenerateLUT();
  sound.links->blocks[5].mPerfLinks[1][200] = 0.75;
  sound.links->blocks[0].mLfoLinks[3][0] = -0.5;
  sound.links->global.mMacroGlobalRoutes[0][48] = 1;
  sound.links->global.lfoToMacro.amounts[2][7] = 0.125;
  sound.links->global.lfoToMacro.slots[2][7] = 6;
  return sound;
}

TEST(SoundState, ComesBackWithTheSameBytes) {
  Sound sound = FullSound(), other;
  for (const bool hasLaneLinks : {false, true}) {
    // The same two sounds serve both passes, so the second load has to write 0.5 over the 0 of the
    // first.
    sound.links->blocks[1].mArpLinks[2][41] = hasLaneLinks ? 0.5 : 0;
    other.Load(sound.Saved());
    EXPECT_TRUE(other.Saved().IsEqual(sound.Saved()));
    EXPECT_EQ(other.links->blocks[1].mArpLinks[2][41], hasLaneLinks ? 0.5 : 0);
    EXPECT_EQ(*other.state.layers[7].waves[4].table, *sound.state.layers[7].waves[4].table);
  }
}

TEST(SoundState, WhatAShortSoundLacksStaysOrIsEmpty) {
  const IByteChunk whole = FullSound().Saved();
  Sound sound = FullSound();
  IByteChunk chunk;
  chunk.PutBytes(whole.GetData(), 4);  // nothing but the version
  sound.Load(chunk);
  // The waves are emptied, while links, rows and the vocoder switch keep what FullSound had put
  // there.
  EXPECT_TRUE(sound.state.layers[7].waves[4].points.empty());
  EXPECT_EQ(sound.state.layers[7].waves[4].table->at(700), 0);
  EXPECT_EQ(sound.links->blocks[5].mPerfLinks[1][200], 0.75);
  EXPECT_EQ(sound.state.rows, FullSound().state.rows);
  EXPECT_TRUE(sound.state.layers[2].view.vocoder);
}

// Everything in front of the rows is as it is written today.
IByteChunk WithRows(std::initializer_list<int32_t> rows) {
  Sound sound;
  // Without rows, and with waves that have no points, the end of the chunk has a known length: 8 +
  // 4 + 40 * 44 = 1772 bytes are cut off below. Any point in a wave would move the cut.
  sound.state.rows = {};
  const IByteChunk whole = sound.Saved();
  // Behind the rows lie their marker and count, then for each of 40 waves a count and five curves.
  const int end = whole.Size() - 8 - 4 - 40 * (4 + 5 * 8);
  IByteChunk chunk;
  chunk.PutBytes(whole.GetData(), end);
  for (const int32_t number : rows) chunk.Put(number);
  return chunk;
}

TEST(SoundState, OlderOrdersOfTheEffectsLoad) {
  // The first number tells the layout. With 0x2D4659 two rows follow, each behind its length: 2,
  // 0, 7 and 1, 1. With 0x2D4658 the same numbers are columns, so {0, 7} and {1} turn into the
  // rows {0, 1} and {7}. Without a marker, 3 is the count and each effect gets a row of its own.
  const struct {
    std::initializer_list<int32_t> saved;
    FXStages rows;
  } cases[] = {
      {{0x2D4659, 2, 2, 0, 7, 1, 1}, {{0, 7}, {1}}},
      {{0x2D4658, 2, 2, 0, 7, 1, 1}, {{0, 1}, {7}}},
      {{3, 0, 8, 9}, {{0}, {8}, {9}}},
      {{0x2D4659, 2, 3, 4, 4, 77, 2, -1, 5}, {{4}, {5}}},  // each known one once
      {{0x2D4659, 21}, kDefaultFXStages},
      {{}, kDefaultFXStages},
  };
  for (const auto& [saved, rows] : cases) {
    Sound sound;
    sound.Load(WithRows(saved));
    EXPECT_EQ(sound.state.rows, rows);
  }
}

TEST(SoundState, DamagedSoundsNeitherCrashNorLeaveTheirLimits) {
  const IByteChunk whole = FullSound().Saved();
  // The fixed seed gives the same damage in every run, so a failing round can be repeated.
  std::mt19937 random(5);
  for (int round = 0; round < 60; ++round) {
    IByteChunk chunk = whole;
    if (round % 3 == 0) chunk.Resize(static_cast<int>(random() % static_cast<unsigned>(whole.Size())));
    // An emptied chunk skips the loop, since the modulo below would divide by zero.
    for (int i = 0; i < 20 && chunk.Size() > 0; ++i)
      chunk.GetData()[random() % static_cast<unsigned>(chunk.Size())] = static_cast<uint8_t>(random());
    Sound sound;
    sound.Load(chunk);
    for (const auto& layer : sound.state.layers) {
      for (const auto& wave : layer.waves) {
        ASSERT_EQ(wave.table->size(), 2049u);
        // A NaN fails here too, because it isn't less than or equal to anything.
        for (const double value : *wave.table) ASSERT_LE(std::abs(value), 1);
      }
    }
    for (const auto& row : sound.links->global.mMacroGlobalRoutes)
      for (const double amount : row) ASSERT_LE(std::abs(amount), 1);
    // Loading may correct damaged values, so the damaged bytes are no measure. What was loaded
    // must survive another saving and loading unchanged.
    Sound again;
    again.Load(sound.Saved());
    ASSERT_TRUE(again.Saved().IsEqual(sound.Saved()));
  }
}

TEST(CustomWaveform, JoinsItsPointsInTheirCurves) {
  CustomWaveform wave;
  // Before any points are set the table holds a wave with its peak at 512 and its trough at 1536.
  EXPECT_EQ(wave.table->at(512), 1);
  EXPECT_EQ(wave.table->at(1536), -1);
  wave.points = {{0, 0, -1}, {1, 1}};
  EXPECT_NEAR(wave.CalculateSampleFromPoints(0.3), 0.3, 1e-12);
  // In front of the first point and behind the last one the last point's value holds: 1 at 0.1 as
  // well, not -1.
  wave.points = {{0.2, -1}, {0.8, 1}};
  EXPECT_EQ(wave.CalculateSampleFromPoints(0.1), 1);
  EXPECT_EQ(wave.CalculateSampleFromPoints(0.9), 1);
  wave.points = {{0.3, 0.5}};
  EXPECT_EQ(wave.CalculateSampleFromPoints(0.2), 0.5);
}

TEST(EditorSettings, KeepWhatMakesSense) {
  const std::filesystem::path path = std::filesystem::path(testing::TempDir()) / "velmora_fx_settings.ini";
  const auto load = [&](const char* text) {
    // The unnamed stream closes at the end of this statement, so the text is in the file before
    // LoadSettings reads it.
    std::ofstream(path) << text;
    return LoadSettings(path);
  };
  EXPECT_EQ(load("[Window]\nwidth=900px\nheight=\n").width, 900);
  EXPECT_EQ(load("[Window]\nwidth=900px\nheight=\n").height, 1024);
  EXPECT_EQ(load("[Window]\nwidth=900px\n").scale, 0.5f);
  // A scale of 0 is raised to 0.25, and it counts although it stands under another section.
  EXPECT_EQ(load("[Other]\nscale=0\nwidth=nan\n").scale, 0.25f);
  EXPECT_FALSE(load("[Window]\nwidth=1740\nheight=1024\nscale=0.5\n").isChosen);
  SaveSettings(path, {1000, 800, 1.25f, true});
  EXPECT_EQ(LoadSettings(path).scale, 1.25f);
  EXPECT_TRUE(LoadSettings(path).isChosen);
  std::filesystem::remove(path);

  // Here the width is too small: 1280 / 1740 is about 0.736. In the last case 1920 is wide enough
  // and the height of 645 brings the scale down to 0.75.
  EXPECT_NEAR(FirstSettings(1280, 900, 1).scale, 1280 / 1740.0, 1e-3);
  EXPECT_EQ(FirstSettings(3840, 2100, 1).scale, 1);  // larger than usual only where everything is
  EXPECT_EQ(FirstSettings(3840, 2100, 2).scale, 2);
  EXPECT_EQ(FirstSettings(1920, 1050, 1).scale, 1);  // the board gets lower first
  EXPECT_EQ(FirstSettings(1920, 1050, 1).height, 874);
  EXPECT_NEAR(FirstSettings(1920, 645, 1).scale, 0.75, 1e-3);
}

TEST(SoundOrigin, NamesNoFileOutsideOfThePresets) {
  // Each pair holds the path that is written and the one that must be read. A refused path comes
  // back empty and marks the sound as changed, although false was written.
  for (const auto& [path, read] :
       std::map<std::string, std::string>{{"", ""},
                                          {"user presets/Echo.fxp", "user presets/Echo.fxp"},
                                          {"../../letter", ""},
                                          {"/etc/passwd", ""}}) {
    IByteChunk chunk;
    WriteSoundOrigin({path, false}, chunk);
    const auto origin = ReadSoundOrigin(chunk, 0);
    ASSERT_TRUE(origin) << path;
    EXPECT_EQ(origin->preset, read);
    EXPECT_EQ(origin->isChanged, path != read) << path;
  }
  // Without any bytes there is no origin at all, unlike a refused path, which still gives one.
  EXPECT_FALSE(ReadSoundOrigin(IByteChunk(), 0));
}

}  // namespace
