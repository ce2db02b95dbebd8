/*
 * Checks how a sound is written to bytes and read back: the exact layout, round trips, older
 * layouts, and chunks that are cut, damaged or random. A typical test builds a SoundRecord, turns
 * it into a chunk with Written, changes bytes with Overwrite or Cut, and constructs a Loaded,
 * which reads the chunk at once and holds the outcome beside the record. Chunks without a header
 * come from OldSound, since WriteSound puts one in front. Positions are byte offsets, found with
 * Find or added up by hand.
 */
#include "instrument/core/state/sound_chunk.h"

#include <gtest/gtest.h>

#include <limits>

#include "instrument/core/fuzz_sound.h"
#include "instrument/core/saved_sound.h"
#include "instrument/core/state/state_format.h"
#include "instrument/numbers/param_ids.h"
#include "instrument/sequencer/project_chunk.h"
#include "instrument/sequencer/songs.h"
#include "support/zip.h"

using iplug::IByteChunk;

namespace {

constexpr double kNaN = std::numeric_limits<double>::quiet_NaN();
constexpr double kInfinity = std::numeric_limits<double>::infinity();

std::unique_ptr<SoundRecord> NewSound() {
  auto record = std::make_unique<SoundRecord>();
  for (int i = 0; i < kNumParams; ++i) record->params[i] = Declarations().GetParam(i)->GetDefault();
  return record;
}

IByteChunk Written(const SoundRecord& record) {
  IByteChunk chunk;
  WriteSound(record, chunk);
  return chunk;
}

struct Loaded : SoundReading {
  explicit Loaded(const IByteChunk& chunk) : SoundReading(ReadSound(chunk, 0, Declarations())) {}
  double Param(int block, int param) const { return record->params[BlockParamIndex(block, param)]; }
};

// Gives the offset of the first match, or -1, which the cast makes of npos. The search knows no
// sections, so a text with the same letters would match too.
int Find(const IByteChunk& chunk, std::string_view marker) {
  const std::string_view bytes(reinterpret_cast<const char*>(chunk.GetData()), chunk.Size());
  return static_cast<int>(bytes.find(marker));
}
// The type of the value decides how many bytes change: a plain 5 replaces four, -3.0 replaces
// eight. The position isn't checked and must leave room for the value inside the chunk.
template <class T>
void Overwrite(IByteChunk& chunk, int position, T value) {
  std::memcpy(chunk.GetData() + position, &value, sizeof(value));
}
IByteChunk Cut(const IByteChunk& chunk, int size) {
  IByteChunk result = chunk;
  result.Resize(size);
  return result;
}

// As sounds were stored before they had a header.
IByteChunk OldSound(int paramsPerBlock, const std::function<double(int block, int param)>& value) {
  // With 215 parameters per block, the blocks fill places 0 to 1719, zeros follow up to 2199, and
  // declared defaults close the list.
  IByteChunk chunk;
  for (int i = 0; i < 2350; ++i) {
    const int block = i / paramsPerBlock, param = i % paramsPerBlock;
    chunk.Put(block < 8 ? value(block, param) : i < 2200 ? 0.0 : Declarations().GetParam(i)->GetDefault());
  }
  chunk.Put(int32_t{8});
  for (int block = 0; block < 8; ++block) {
    for (int wave = 0; wave < 5; ++wave) {
      // One point per wave: the count, then x and y.
      chunk.Put(int32_t{1});
      chunk.Put(0.25);
      chunk.Put(-0.5);
    }
    for (int link = 0; link < 12 * paramsPerBlock; ++link) chunk.Put(0.125);
  }
  chunk.Put(int32_t{0x1337});
  chunk.Resize(chunk.Size() + 16);  // what the editor showed
  return chunk;
}
// A layout with 270 parameters per block asks for places past kCount, which have no declaration to
// take a default from.
double DefaultOf(int block, int param) {
  return param < BlockParam::kCount ? Declarations().GetParam(BlockParamIndex(block, param))->GetDefault()
                                    : 0;
}

// Every section at its place, by sizes that are worked out here once more.
TEST(SavedSound, KeepsItsLayoutForEver) {
  const auto record = NewSound();
  const IByteChunk chunk = Written(*record);
  int at = 0;
  // Compares four bytes at the current place, then steps over them and the content behind them. A
  // section of another length makes the next comparison fail, so the first failure can lie one
  // section behind its cause.
  const auto expect = [&](int32_t marker, int bytesBehind) {
    int32_t found = 0;
    chunk.Get(&found, at);
    EXPECT_EQ(found, marker) << "at " << at;
    at += 4 + bytesBehind;
  };
  const int points = 5, curves = 9 * 5, names = 8 * (4 + 7), pairs = 12;
  // Eleven header values of four bytes make the 44 that the third one states. The parameter counts
  // fit together too: 2200 + 1303 = 3503.
  for (const int32_t value : {0x54534C56, 1, 44, 1, 8, 8, 219, 3503, 2200, 1303, 4}) expect(value, 0);
  at += 3503 * 8;
  // Per block: 20 bytes for five point counts, 16 for each of 25 points, and 12 * 219 links of
  // eight bytes, which are the 21'024.
  expect(8, 8 * (20 + 16 * 5 * points + 21'024));
  expect(0x1337, 16 + 8 * 219 * 5 * 8 + names + 32 * pairs + 4 * 1303 * pairs + 8 * 1303 * 8 + 1303 * 5 * 8 +
                     4 + 5 * 8);
  expect(0xC0F1, 8 * 5 * (4 + curves));
  expect(0xA4B5, 288 + 36 * 1303);
  expect(0x50525354, 4);
  expect(0xA2D4, 8 * 4 * 8);
  expect(0xA2E5, 8 * (4 * 17 + 12) * 8);
  expect(0xA1C0, 32);
  expect(0xA3B1, 8);
  expect(0xFFB0, (8 * 219 + 1303) * 8);
  expect(0xA4D0, 8);
  expect(0x53504C50, 32);
  expect(0x57525653, 40);
  expect(0x4C4E5344, 32);
  expect(0x53554D53, 10);
  expect(0x53424C44, 64);
  expect(0x5649444D, 8 * 20);
  expect(0x494D474D, 32);
  expect(0x53574E47, 8);
  expect(0x42433032, (8 * 219 + 1303) * 8);
  expect(0x4F53434F, (8 * 8 * 219 + 8 * 1303) * 8);
  expect(0x534B4348, 13);
  velmora_seq::Project song;
  // The song's length isn't added up here; its own reader tells where it ends.
  at = velmora_seq::Read(chunk, at, song);
  expect(0x56575353, 96);
  expect(0x41535450, 8 * pairs + 1303 * pairs + 8 * 223 * 8);
  expect(0x484B464C, 1);
  EXPECT_EQ(at, chunk.Size());
}

TEST(SavedSound, ComesBackWithEveryValue) {
  for (uint64_t seed = 1; seed <= 3; ++seed) {
    const auto record = RandomSound(seed).Make();
    const IByteChunk chunk = Written(*record);
    const Loaded loaded(chunk);
    EXPECT_EQ(loaded.outcome, SoundReading::kLoaded);
    EXPECT_EQ(loaded.end, chunk.Size());
    EXPECT_TRUE(loaded.record->absent.none());
    EXPECT_TRUE(loaded.record->details == record->details);
    // Writing the loaded record once more also compares what the checks above leave out, such as
    // parameters and links.
    EXPECT_EQ(Difference(Written(*loaded.record), chunk), -1);
  }
}

TEST(SavedSound, HidesNoLinkFromOlderVersions) {
  const auto record = NewSound();
  EXPECT_EQ(Find(Written(*record), "XLNK"), -1);
  record->links.blocks[2].mArpLinks[1][40] = 0.5;
  record->links.blocks[1].mPerfLinks[14][222] = -0.25;
  IByteChunk chunk = Written(*record);
  const int at = Find(chunk, "XLNK");
  // The section has 12 bytes in front and 20 per link: three int32 for block, list and place, then
  // a double for the amount.
  ASSERT_EQ(chunk.Size(), at + 12 + 2 * 20);
  int32_t first[3];
  chunk.Get(&first, at + 12);
  // Block 1 comes first although its link was set second.
  EXPECT_EQ(std::to_array(first), (std::array<int32_t, 3>{1, 14, 222}));

  Overwrite(chunk, at + 12 + 8, int32_t{218});  // a place that this list doesn't have
  const Loaded loaded(chunk);
  EXPECT_EQ(loaded.outcome, SoundReading::kLoaded);
  EXPECT_EQ(loaded.record->links.blocks[1].mPerfLinks[14][218], 0);
  EXPECT_EQ(loaded.record->links.blocks[2].mArpLinks[1][40], 0.5);
}

// A clip that was pulled in at its left still has the notes when it is pulled out again another day.
TEST(SavedSound, KeepsWhatAClipHidesBeforeItsBeginning) {
  using namespace velmora_seq;
  const auto record = NewSound();
  EXPECT_EQ(Find(Written(*record), "HIDE"), -1);
  record->project.tracks[3].items = {MakeItem(0, 1), MakeItem(4, 4, {MakeNote(1, 1, 62)})};
  record->project.tracks[3].items[1].before = {MakeNote(-3, 1, 60, 90, 5), MakeNote(-1, 1, 62)};
  IByteChunk chunk = Written(*record);
  const Loaded loaded(chunk);
  EXPECT_EQ(loaded.end, chunk.Size());
  EXPECT_TRUE(Equal(loaded.record->project, record->project, true));

  Overwrite(chunk, Find(chunk, "HIDE") + 8, int32_t{99});  // no such track
  const Loaded damaged(chunk);
  // The hidden notes are lost with their track number, but the visible note stays and the chunk
  // still counts as loaded.
  EXPECT_EQ(damaged.outcome, SoundReading::kLoaded);
  EXPECT_EQ(damaged.record->project.tracks[3].items[1].notes.size(), 1u);
  EXPECT_TRUE(damaged.record->project.tracks[3].items[1].before.empty());
}

TEST(SavedSound, OfAnyOlderLayoutLoads) {
  // The old layout doesn't state how many parameters a block has, so the reader must work it out.
  // 270 is more than the 219 written now, and 1 leaves a block with just its first parameter.
  for (const int perBlock : {215, 202, 180, 1, 270}) {
    SCOPED_TRACE(perBlock);
    const Loaded loaded(OldSound(perBlock, [](int block, int param) {
      return param == BlockParam::kVolume     ? 10.0 + block
             : param == BlockParam::kCrushMix ? -1
                                              : DefaultOf(block, param);
    }));
    EXPECT_EQ(loaded.outcome, SoundReading::kLoaded);
    EXPECT_FALSE(loaded.newer || loaded.gentlerBlocks);
    EXPECT_EQ(loaded.Param(7, BlockParam::kVolume), 17);
    // A stored -1 is read as 100. Where the block was too short to hold the parameter, 0 is
    // expected.
    EXPECT_EQ(loaded.Param(7, BlockParam::kCrushMix), perBlock > BlockParam::kCrushMix ? 100 : 0);
    EXPECT_EQ(loaded.Param(7, BlockParam::kAMGain), 100);
    EXPECT_EQ(loaded.record->params[FXSumParamNumber(kFirstVolumeSlot)], 0);
    // The last link that fits: place 214 for 215 per block, and 218 for 270, whose further places
    // are dropped.
    EXPECT_EQ(loaded.record->links.blocks[7].mMacroLinks[7][std::min(perBlock, 219) - 1], 0.125);
    const CustomWaveform::Point point{0.25, -0.5};
    EXPECT_EQ(loaded.record->details.blocks[7].waves[3].points, std::vector{point});
    EXPECT_TRUE(loaded.record->IsAbsent(SoundPart::kMacroNames));
    EXPECT_FALSE(loaded.record->IsAbsent(SoundPart::kViews));
  }
}

TEST(SavedSound, WithOldUnisonKeepsTheLoudnessOfItsModulators) {
  using P = BlockParam;
  const auto value = [](int block, int param) {
    if (param == P::kUnison) return 4.0;
    // The value is a mask with one bit per block: 2 from block 0 means block 1, and 1 << 3 from
    // block 3 means block 3.
    if (param == P::kSendTo) return block == 0 ? 2.0 : 1.0 * (1 << block);  // the others feed themselves
    if (param == P::kDFM) return 1.0;
    return DefaultOf(block, param);
  };
  const Loaded old(OldSound(219, value));
  EXPECT_TRUE(old.gentlerBlocks);
  // Four unison voices bring the modulator's gain down to 100 / 4 = 25. Its AM gain stays, and so
  // does the gain of block 1, which feeds itself.
  EXPECT_EQ(old.Param(0, P::kDFMGain), 25);
  EXPECT_EQ(old.Param(0, P::kAMGain), 100);
  EXPECT_EQ(old.Param(1, P::kDFMGain), 100);

  IByteChunk chunk = Written(*old.record);
  Overwrite(chunk, 16, 5);
  EXPECT_FALSE(Loaded(chunk).gentlerBlocks);
}

TEST(SavedSound, IsRefusedWhenItsHeaderCantBeFollowed) {
  const IByteChunk chunk = Written(*NewSound());
  // Each case changes one int32 of the header. Some limits follow from its other values: 8 * 4096
  // parameters exceed the 3503 in the list, and the blocks end at 8 * 219 = 1752, so effects can't
  // start at 1751. A newer version still loads, while an unknown format, kind or block count is
  // refused but reported as newer.
  const struct {
    const char* what;
    int position;
    int32_t value;
    SoundOutcome::Kind outcome;
    bool newer;
  } cases[] = {
      {"a newer format", 4, 2, SoundReading::kRefused, true},
      {"another kind of sound", 12, 2, SoundReading::kRefused, true},
      {"nine blocks", 20, 9, SoundReading::kRefused, true},
      {"a newer version", 16, 9, SoundReading::kLoaded, true},
      {"no version", 16, 0, SoundReading::kRefused, false},
      {"a header without end", 8, 0x7FFFFFFF, SoundReading::kRefused, false},
      {"more blocks than parameters", 24, 4096, SoundReading::kRefused, false},
      {"effects before the blocks' end", 32, 1751, SoundReading::kRefused, false},
      {"too many random amounts", 40, 1025, SoundReading::kRefused, false},
      {"another magic", 0, 0, SoundReading::kRefused, false},
  };
  for (const auto& c : cases) {
    IByteChunk changed = chunk;
    Overwrite(changed, c.position, c.value);
    const Loaded loaded(changed);
    EXPECT_EQ(loaded.outcome, c.outcome) << c.what;
    EXPECT_EQ(loaded.newer, c.newer) << c.what;
  }
  // The parameters have to be complete: one byte short of their end at 44 + 3503 * 8 is still
  // refused.
  for (const int size : {0, 3, 40, 44, 44 + 3503 * 8 - 1, 44 + 800}) {
    EXPECT_EQ(Loaded(Cut(chunk, size)).outcome, SoundReading::kRefused) << size;
  }
}

TEST(SavedSound, ThatIsCutLoadsAsFarAsItGoes) {
  const auto record = RandomSound(5).Make();
  const IByteChunk chunk = Written(*record);
  // Starts where the parameters are just complete. The odd step makes the cuts fall at changing
  // places within ints and doubles.
  for (int size = 44 + 3503 * 8; size < chunk.Size(); size += 4999) {
    const Loaded loaded(Cut(chunk, size));
    ASSERT_EQ(loaded.outcome, SoundReading::kIncomplete) << size;
    ASSERT_EQ(loaded.record->params[5], record->params[5]);
  }
  // Cuts inside the song. The keys stand before it and survive; the project comes back empty
  // rather than half read.
  const Loaded loaded(Cut(chunk, Find(chunk, "QESM") + 20));
  EXPECT_TRUE(loaded.songLost);
  EXPECT_EQ(loaded.end, -1);
  EXPECT_EQ(loaded.record->keys.chord, record->keys.chord);
  EXPECT_TRUE(velmora_seq::Equal(loaded.record->project, velmora_seq::Project(), true));
}

// One bad value costs only itself.
TEST(SavedSound, WithBadValuesKeepsTheRest) {
  const auto record = RandomSound(6).Make();
  record->details.blocks[0].waves[kOscillatorWave].points = {{0, 0}, {0.5, 1}};
  const IByteChunk good = Written(*record);
  const auto with = [&](int position, auto value) {
    IByteChunk chunk = good;
    Overwrite(chunk, position, value);
    return Loaded(chunk);
  };
  // Behind the parameters come the block count and the first wave's point count, four bytes each,
  // then the x of its first point. The y is 8 further.
  const int params = 44, points = params + 3503 * 8 + 8;
  // Not a number gives the default of 50, while values out of range go to the nearer limit, 500 or
  // 0.
  EXPECT_EQ(with(params, kNaN).record->params[0], 50);
  EXPECT_EQ(with(params, kInfinity).record->params[0], 500);
  EXPECT_EQ(with(params, -3.0).record->params[0], 0);
  EXPECT_EQ(with(points + 8, kNaN).record->details.blocks[0].waves[kOscillatorWave].points[0].y, 0);
  EXPECT_EQ(with(points + 8, 7.0).record->details.blocks[0].waves[kOscillatorWave].points[0].y, 1);

  for (const auto& loaded : {with(Find(good, "DLBS") + 4, kInfinity), with(Find(good, "GNWS") + 4, kNaN)}) {
    EXPECT_EQ(loaded.outcome, SoundReading::kLoaded);
    EXPECT_EQ(Difference(Written(*loaded.record), good), -1);
  }
  // Marker, key, scale and flag take 4 + 4 + 4 + 1 bytes, so the chord's count stands at 13.
  const auto badChord = with(Find(good, "HCKS") + 13, int32_t{200});  // its notes would reach into the song
  EXPECT_EQ(badChord.record->keys.scale, 0);
  EXPECT_TRUE(badChord.record->keys.chord.empty());
}

TEST(SavedSound, HoldsOnlyWhatTheInstrumentKnows) {
  const auto record = NewSound();
  record->details.fxStages = {{1, 88, 2, 1}, {}, {-4}, {2, 3}};
  record->details.blocks[3].arpSource = 8;
  record->links.global.lfoToMacro.slots[0][0] = 99;
  record->keys = {-1, 15, true, {0, 128, 129}};
  const Loaded loaded(Written(*record));
  EXPECT_EQ(loaded.outcome, SoundReading::kLoaded);
  // 88 and -4 are unknown, the second 1 is a repetition, and 2 already stands in the first stage.
  // Stages left empty vanish, so the 3 moves up to the second.
  EXPECT_EQ(loaded.record->details.fxStages, (FXStages{{1, 2}, {3}}));
  EXPECT_EQ(loaded.record->details.blocks[3].arpSource, -1);
  EXPECT_EQ(loaded.record->links.global.lfoToMacro.slots[0][0], -1);
  // The key wraps around the octave, from -1 to 11, while the scale is limited to 14. Of the chord
  // 128 is still accepted and 129 is dropped.
  EXPECT_EQ(loaded.record->keys, (SoundKeys{11, 14, true, {0, 128}}));
}

TEST(SavedSound, WithoutSomePartsTakesThemFromTheCurrentOne) {
  const auto current = RandomSound(7).Make();
  Loaded old(OldSound(202, DefaultOf));
  // Fills gaps from the current sound, but not everywhere: image paths, keys and some links are
  // expected at their defaults, as the checks below tell apart.
  old.record->Complete(*current);
  const SoundRecord& sound = *old.record;
  EXPECT_EQ(sound.details.macroNames, current->details.macroNames);
  EXPECT_EQ(sound.details.fxStages, current->details.fxStages);
  EXPECT_EQ(sound.links.blocks[4].mPerfLinks[5][218], current->links.blocks[4].mPerfLinks[5][218]);
  EXPECT_EQ(sound.links.blocks[4].mPerfLinks[5][219], 0);  // would leak from sound to sound
  EXPECT_EQ(sound.links.blocks[4].mArpLinks[0][7], 0);
  EXPECT_EQ(sound.links.blocks[4].mArpLinks[0][219], current->links.blocks[4].mArpLinks[0][219]);
  EXPECT_EQ(sound.samples[3].samplePath, current->samples[3].samplePath);
  EXPECT_EQ(sound.samples[3].imagePath, "");
  EXPECT_EQ(sound.keys, SoundKeys());
}

TEST(SavedSound, OfRandomBytesDoesNoHarm) {
  ZipReader archive;
  ASSERT_TRUE(archive.Open("tests/instrument/core/sounds.zip", 1 << 26));
  int tried = 0;
  for (std::string bytes; archive.Next(); ++tried) {
    ASSERT_EQ(archive.Read(1 << 20, bytes), ZipReader::Result::Done);
    IByteChunk chunk;
    chunk.PutBytes(bytes.data(), static_cast<int>(bytes.size()));
    TrySound(chunk, true);
  }
  // An archive with few or no entries would otherwise pass without having tested much.
  EXPECT_GT(tried, 200);
}

}  // namespace
