/*
 * Small songs built by hand go through Compile and CompileAudioCrossfades, and what comes out is
 * compared with numbers worked out beforehand. A plan is read in two ways: spans tell where a note
 * begins and ends, events tell in which order keys go on and off. Where a clip is cut, shortened
 * or moved, the song is compiled anew and both readings are compared as text, so only what sounds
 * counts.
 */
#include "instrument/sequencer/plan.h"

#include <gtest/gtest.h>

#include "instrument/sequencer/clip_edits.h"
#include "instrument/sequencer/songs.h"
#include "support/text.h"

namespace velmora_seq {
namespace {

TEST(Plan, NotesEndWithTheirClipAndTheSong) {
  Project song;
  song.length = 10;
  // The first note would last from 7 to 9 and is cut at 8, where its clip ends; the second begins
  // right there and is dropped. In the next clip, 9 to 13 is cut at the song's end, 10, and the
  // note on 10 is dropped.
  song.tracks[0].items = {
      MakeItem(4, 4, {MakeNote(3, 2, 60, 90), MakeNote(4, 1, 61), MakeNote(0, 1, 64, 100, 12)}),
      MakeItem(8, 8, {MakeNote(1, 4, 65), MakeNote(2, 1, 66)})};
  // The same clips on track 9 add nothing: three spans are expected, not six.
  song.tracks[9].items = song.tracks[0].items;
  const Plan plan = Compile(song, true);
  ASSERT_EQ(plan.spans.size(), 3u);
  // Spans lie in the order of the clip's notes, not of time: 7 comes before 4.
  EXPECT_EQ(plan.spans[0].on, 7);
  EXPECT_EQ(plan.spans[0].off, 8);
  EXPECT_EQ(plan.spans[0].tag, 60);
  EXPECT_EQ(plan.spans[1].tag, 12);
  EXPECT_EQ(plan.spans[2].off, 10);
  EXPECT_EQ(plan.loop, (BeatRange{0, 10}));
  song.loopStart = 4;
  song.loopEnd = 8;
  EXPECT_EQ(Compile(song, true).loop, (BeatRange{4, 8}));
}

TEST(Plan, ANoteEndsBeforeTheNextOneStarts) {
  Project song;
  // The later note is listed first. The other one ends on 5, where the key is struck again; with
  // the two events swapped, the new note would be silenced at once.
  song.tracks[0].items = {MakeItem(0, 8, {MakeNote(5, 1, 60), MakeNote(1, 4, 60)})};
  const Plan plan = Compile(song, true);
  ASSERT_EQ(plan.events.size(), 4u);
  EXPECT_FALSE(plan.events[1].isOn);
  EXPECT_TRUE(plan.events[2].isOn);
  EXPECT_EQ(plan.events[1].beat, plan.events[2].beat);
}

// Swung sixteenths on one key lie on thirds of a beat.
TEST(Plan, NotesThatTouchAreAllHeardWhereverTheyLie) {
  Project song;
  song.length = 512;
  Item clip = MakeItem(300, 212);
  // In floats i/3 + 1/3 isn't always (i + 1)/3, so an end may fall a hair behind the next start.
  // On and off must alternate all the same.
  for (int i = 0; i < 600; ++i) clip.notes.push_back(MakeNote(static_cast<float>(i) / 3, 1.f / 3, 42));
  song.tracks[0].items = {clip};
  const Plan plan = Compile(song, true);
  ASSERT_EQ(plan.events.size(), 1200u);
  for (size_t i = 0; i < plan.events.size(); ++i) EXPECT_EQ(plan.events[i].isOn, i % 2 == 0) << i;
}

TEST(Plan, ACutThroughAClipChangesNothingThatSounds) {
  Project song;
  song.tracks[1].items = {MakeItem(0, 12, {MakeNote(1, 10, 60), MakeNote(2, 2.3f, 64), MakeNote(4, 1, 67)})};
  const auto sound = [&] {
    std::string text;
    for (const Event& event : Compile(song, true).events)
      text += std::to_string(event.pitch) + (event.isOn ? "+" : "-") + std::to_string(event.beat) + " ";
    return text;
  };
  const std::string before = sound();
  PrepareForEditing(song);
  // The second cut has to hit the piece that the first one left behind, hence the last item.
  for (const float beat : {4.f, 8.f})
    EXPECT_TRUE(SplitClips(song, {song.tracks[1].items.back().identity}, beat));
  ASSERT_EQ(song.tracks[1].items.size(), 3u);
  EXPECT_EQ(sound(), before);
  song.tracks[1].items[2].start += 1;  // now it is music of its own
  // The long note now sounds from 1 to 8 and again from 9, which makes two spans of one.
  EXPECT_EQ(Compile(song, true).spans.size(), 4u);
}

// The first note of the next bar came a hair early.
TEST(Plan, AShortenedClipSoundsAsIfItWereCutThere) {
  Project song;
  song.tracks[0].items = {MakeItem(
      0, 12, {MakeNote(3, 1.05f, 64), MakeNote(7.5f, 1, 62), MakeNote(7.97f, 1, 60), MakeNote(8, 1, 67)})};
  PrepareForEditing(song);
  // Copied after PrepareForEditing, so that the identity read from the song fits the copy as well.
  Project cut = song, shorter = song, ending = song;
  ASSERT_TRUE(SplitClips(cut, {song.tracks[0].items[0].identity}, 8));
  cut.tracks[0].items.pop_back();
  shorter.tracks[0].items[0].length = 8;
  ending.length = 8;
  const auto notes = [](const Project& its) {
    std::string text;
    for (const Span& span : Compile(its, true).spans)
      text += std::to_string(span.pitch) + ":" + NumberText(span.on) + "-" + NumberText(span.off) + " ";
    return text;
  };
  EXPECT_EQ(notes(cut), notes(shorter));
  EXPECT_EQ(notes(cut), notes(ending)) << "the same with BARS";
  EXPECT_EQ(notes(cut).find("60:"), std::string::npos);
}

TEST(Plan, MutedTracksAreLeftOutOnRequest) {
  Project song;
  song.tracks[2].muted = true;
  song.tracks[2].items = {MakeItem(0, 4, {MakeNote(0, 1, 60)})};
  EXPECT_EQ(Compile(song, true).events.size(), 2u);
  // The muted track is still compiled; only its bit, 1 << 2, is missing from the mask.
  EXPECT_EQ(Compile(song, true).audibleMask & 4, 0);
  EXPECT_TRUE(Compile(song, false).events.empty());
}

TEST(Crossfades, DependOnHowTheClipsLie) {
  struct Case {
    BeatRange a, b, overlap;
    AudioCrossfade::Kind kindA, kindB;
  };
  const Case cases[] = {
      {{0, 4}, {2, 6}, {2, 4}, AudioCrossfade::kFadeOut, AudioCrossfade::kFadeIn},
      {{2, 6}, {0, 4}, {2, 4}, AudioCrossfade::kFadeIn, AudioCrossfade::kFadeOut},
      {{0, 8}, {2, 4}, {2, 4}, AudioCrossfade::kMakeRoom, AudioCrossfade::kWithin},
      {{1, 3}, {1, 3}, {1, 3}, AudioCrossfade::kHalf, AudioCrossfade::kHalf},
      {{1, 3}, {1, 5}, {1, 3}, AudioCrossfade::kFadeOut, AudioCrossfade::kFadeIn},
  };
  for (const Case& c : cases) {
    AudioTrack track;
    for (const BeatRange& range : {c.a, c.b})
      track.items.push_back(MakeClip(static_cast<float>(range.start), static_cast<float>(range.Length())));
    track.items.push_back(MakeItem(0, 16));  // without a sample
    const auto fades = CompileAudioCrossfades(track);
    ASSERT_EQ(fades[0].size(), 1u);
    ASSERT_EQ(fades[1].size(), 1u);
    EXPECT_TRUE(fades[2].empty());
    EXPECT_EQ(fades[0][0].kind, c.kindA);
    EXPECT_EQ(fades[1][0].kind, c.kindB);
    EXPECT_EQ(fades[0][0].start, c.overlap.start);
    EXPECT_EQ(fades[0][0].end, c.overlap.end);
    // The same sound in both clips keeps its level.
    for (double beat = 0; beat < 8; beat += 0.1) {
      const double sum = fades[0][0].Gain(beat) + fades[1][0].Gain(beat);
      // Gain is 1 outside the overlap, so two clips add up to 2 there and to 1 within it.
      EXPECT_NEAR(sum, beat >= c.overlap.start && beat <= c.overlap.end ? 1 : 2, 1e-9);
    }
  }
  // 4.00001 + 3.99998 ends before 8 and 4.00001 + 4.00002 behind it. Taken literally, the second
  // clip would lie within the first or follow it; both have to count as the same place.
  for (const float rounding : {-0.00002f, 0.00002f}) {  // the rounds of a loop
    AudioTrack rounds;
    rounds.items = {MakeClip(4, 4), MakeClip(4.00001f, 4 + rounding)};
    for (const auto& fades : CompileAudioCrossfades(rounds))
      EXPECT_EQ(fades.at(0).kind, AudioCrossfade::kHalf) << rounding;
  }
  AudioTrack touching;
  touching.items = {MakeClip(0, 2), MakeClip(2, 2)};
  EXPECT_TRUE(CompileAudioCrossfades(touching)[0].empty());
}

}  // namespace
}  // namespace velmora_seq
