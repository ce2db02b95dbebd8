/*
 * Checks the decisions that are made before any sound: which note a key becomes, in which order
 * blocks run and at which old key a new note begins its glide. Schedule turns the levels of a
 * block schedule into a short string, and Sources lists the glide's answer for each new key, so
 * the expectations can be read as plain values.
 */
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "instrument/synth/block_schedule.h"
#include "instrument/synth/scales.h"
#include "instrument/synth/voice/held_key_glide.h"

TEST(Scales, NotesSnapToTheNearestOfTheScale) {
  const struct {
    // A root of -1, scale 0, the scales 15 and -2 and notes outside 0 to 127 leave the note as it
    // was. Note 0 with root 1 has to go up to 1, as there is nothing below it.
    int note, root, scale, expected;
  } cases[] = {
      {61, 0, 1, 60},   {66, 0, 1, 65},  // two are equally near: the lower one
      {62, 0, 11, 63},  {64, 0, 11, 63}, {61, 9, 2, 60},   {61, 0, 0, 61},  {61, -1, 1, 61}, {0, 1, 10, 1},
      {127, 0, 1, 127}, {-3, 0, 1, -3},  {130, 0, 1, 130}, {61, 0, 15, 61}, {61, 0, -2, 61},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(SnapNoteToScale(c.note, c.root, c.scale), c.expected)
        << c.note << " " << c.root << " " << c.scale;
  }
  for (int scale = 0; scale < kNumScales; ++scale) {
    for (int note = 0; note < 128; ++note) {
      EXPECT_TRUE(IsNoteInScale(SnapNoteToScale(note, 5, scale), 5, scale))
          << note << " in " << GetScaleName(scale);
    }
  }
}

TEST(Scales, AMapMovesNotesToItsPitchClasses) {
  const struct {
    // Bit n of the mask stands for pitch class n. Between two equally near notes the upper one
    // wins, unlike in a scale: 61 with 0x005 goes to 62, and 60 with 0x040 to 66 instead of 54. An
    // empty mask changes nothing.
    int note, mask, expected;
  } cases[] = {{61, 0x001, 60}, {61, 0x004, 62}, {61, 0x005, 62}, {0, 0x800, 0},  {59, 0x002, 61},
               {60, 0x400, 58}, {61, 0, 61},     {61, 0xFFF, 61}, {60, 0x040, 66}};
  for (const auto& c : cases) EXPECT_EQ(GetMappedNote(c.note, c.mask), c.expected) << c.note << " " << c.mask;
}

namespace {

// "01/2": blocks 0 and 1 first, then block 2.
std::string Schedule(const BlockRoutings& routings) {
  const BlockSchedule schedule = BuildOSCDAGSchedule(routings);
  std::string result;
  for (int i = 0; i < schedule.levelCount; ++i) {
    if (i) result += '/';
    for (int j = 0; j < schedule.levels[i].count; ++j) result += std::to_string(schedule.levels[i].blocks[j]);
  }
  return result;
}

BlockRoutings AllOn() {
  BlockRoutings routings;
  for (BlockRouting& routing : routings) routing.on = true;
  return routings;
}

}  // namespace

TEST(BlockSchedule, ModulatorsComeBeforeWhatTheyFeed) {
  EXPECT_EQ(Schedule({}), "");
  EXPECT_EQ(Schedule(AllOn()), "01234567");

  BlockRoutings r = AllOn();
  // The block also names itself here, which must not hold it back once a way is switched on.
  r[2].sendTo = 1 << 5 | 1 << 2;
  EXPECT_EQ(Schedule(r), "01234567") << "nothing is on that could modulate";
  r[2].am = true;
  EXPECT_EQ(Schedule(r), "0123467/5");
  // This is seen from the reader's side: block 5 uses the output of 7, and 7 that of 0, so the
  // order becomes 0, 7, 5.
  r[5].outputsUsed = 1 << 7;
  r[7].outputsUsed = 1 << 0;
  EXPECT_EQ(Schedule(r), "012346/7/5");
  // A block that is off drops out along with its demands, but 5 still waits for 2, which modulates
  // it.
  r[7].on = false;
  EXPECT_EQ(Schedule(r), "012346/5");
  r[5].on = false;
  EXPECT_EQ(Schedule(r), "012346");

  r = AllOn();
  r[3].sendTo = 1 << 3;
  r[3].dfm = true;
  EXPECT_EQ(Schedule(r), "01234567") << "a block doesn't feed itself";
}

TEST(BlockSchedule, CirclesDontStopIt) {
  BlockRoutings r = AllOn();
  r[1].sendTo = 1 << 4;
  r[4].sendTo = 1 << 1;
  r[1].dfm = r[4].dfm = true;
  // Blocks outside the circle come first. Then the circle is opened at its lowest block, and 4
  // follows 1.
  EXPECT_EQ(Schedule(r), "023567/1/4");
  r[6].sendTo = 1 << 1;
  r[6].blend = true;
  EXPECT_EQ(Schedule(r), "023567/1/4");
  for (BlockRouting& routing : r) routing = {true, 0xFF, true};
  // Here each block feeds the others, so none is ever free and they run one by one by number.
  EXPECT_EQ(Schedule(r), "0/1/2/3/4/5/6/7");
}

TEST(BlockSchedule, MacrosAndOutputsOrderOnlyWhatIsFree) {
  for (const auto moving : {&BlockRouting::macroSources, &BlockRouting::outputsUsed}) {
    BlockRoutings r = AllOn();
    r[0].*moving = 1 << 6;
    EXPECT_EQ(Schedule(r), "1234567/0");
    // Now 0 reads from 6 and also modulates it. Both can't come first, and the modulation decides.
    r[0].sendTo = 1 << 6;
    r[0].am = true;
    EXPECT_EQ(Schedule(r), "0123457/6") << "the modulator still comes before what it feeds";
  }
}

namespace {

KeySet Keys(std::initializer_list<int> keys) {
  KeySet set;
  for (const int key : keys) set.set(key);
  return set;
}

// The old key at which each of the new ones begins.
std::vector<int> Sources(const KeySet& before, const KeySet& now, int lastKey, bool smart) {
  HeldKeyGlide glide;
  glide.Begin(before, now, lastKey, smart);
  std::vector<int> result;
  for (int key = 0; key < 128; ++key) {
    if (now[key]) result.push_back(glide.From(key));
  }
  glide.End();
  // After End no key has a source any more, and keys just outside the keyboard may be asked for as
  // well.
  for (int key = -1; key <= 128; ++key) EXPECT_EQ(glide.From(key), -1);
  return result;
}

}  // namespace

TEST(HeldKeyGlide, EachNewNoteBeginsAtAnOldOne) {
  const KeySet chord = Keys({60, 64, 67});
  using Expected = std::vector<int>;
  const auto smart = [](const KeySet& before, const KeySet& now) { return Sources(before, now, -1, true); };
  EXPECT_EQ(smart(chord, Keys({62, 65, 69})), (Expected{60, 64, 67}));
  EXPECT_EQ(smart(chord, Keys({60, 65, 69})), (Expected{60, 64, 67}));
  // With more new keys than old ones, the extra key shares the nearest old one: 71 begins at 67,
  // like 67 itself.
  EXPECT_EQ(smart(chord, Keys({60, 64, 67, 71})), (Expected{60, 64, 67, 67}));
  EXPECT_EQ(smart(chord, Keys({65})), (Expected{64}));
  EXPECT_EQ(smart(Keys({60}), Keys({50, 62, 70})), (Expected{60, 60, 60}));
  // Key 62 is nearer to 60 but begins at 70, so that both old keys are taken up and the order of
  // the notes is kept.
  EXPECT_EQ(smart(Keys({60, 70}), Keys({50, 62, 80, 81})), (Expected{60, 70, 70, 70}));
  EXPECT_EQ(smart({}, Keys({60})), (Expected{-1}));

  // Without the smart way all notes begin at the last key, if it is among the old ones. Key 50 is
  // not, so the highest old key, 67, takes its place.
  EXPECT_EQ(Sources(chord, Keys({62, 65, 69}), 64, false), (Expected{64, 64, 64}));
  EXPECT_EQ(Sources(chord, Keys({62, 65, 69}), 50, false), (Expected{67, 67, 67}));
}
