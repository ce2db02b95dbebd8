/*
 * Checks the rectangles PlaceSong computes for the song window, and that TargetAt names what lies
 * at a point among them. Most tests fill a Project, hand it to a FakeSong, put a SongModel on
 * that, call Follow and then place the result. Clips are chosen by identities read back from the
 * model's own song, and the choice has to be made before PlaceSong, since the clip buttons are
 * placed around the chosen clips. The overlap tests repeat this over many starts, lengths and
 * window sizes, as a collision may show up in only one of them.
 */
#include "editor/song/song_places.h"

#include <gtest/gtest.h>

#include "editor/song/fake_song.h"
#include "editor/song/song_target.h"
#include "instrument/sequencer/song_rows.h"

namespace editor {
namespace {

using namespace velmora_seq;

constexpr IRECT kWindow{0, 0, 1740, 1154}, kNarrow{0, 0, 600, 700};

TEST(SongPlaces, GroupsStandTogether) {
  Project song;
  song.tracks[2].linkGroup = song.tracks[5].linkGroup = 1;
  // Tracks 2 and 5 share a link group, so 5 moves up to stand right after 2, while 3 and 4 slide
  // down and keep their order.
  EXPECT_EQ(RowOrder(song), (std::vector<int>{0, 1, 2, 5, 3, 4, 6, 7, 8, 9}));
}

TEST(SongPlaces, NothingLiesOverAnythingElse) {
  Project song;
  song.audioTracks.push_back({.items = {MakeClip(6, 4)}});
  song.audioTracks[0].items = {MakeClip(0, 4)};
  for (AudioTrack& track : song.audioTracks) track.items[0].linkId = 0;
  // These cover 0 to 1, 7 to 9 and 15 to 16, so in a song of length 16 the buttons have to find
  // room at the very start, in the middle and at the very end.
  song.tracks[7].items = {MakeItem(0, 1), MakeItem(7, 2), MakeItem(15, 1)};
  for (Item& item : song.tracks[7].items) item.linkId = 4;
  // The element type of the list is deduced from the first entry alone, so that one has to name
  // std::pair.
  for (const auto& [window, length] : {std::pair{kWindow, 16.f},
                                       {kWindow, 128.f},
                                       {kNarrow, 16.f},
                                       {kNarrow, 128.f},
                                       {IRECT{0, 0, 400, 500}, 16.f}}) {
    song.length = length;
    FakeSong fake(song);
    SongModel model(fake);
    model.Follow();
    FitRows(window, model);
    for (const int row : {7, 9, 10}) {
      for (const Item& clip : ClipsOf(model.Song(), row)) {
        model.selection.Choose({clip.identity});
        for (const bool onLeft : {false, true}) {
          const SongPlaces p = PlaceSong(window, model, {onLeft, clip.start + 0.5});
          std::vector<IRECT> all(p.buttons.begin(), p.buttons.end());
          // Only the part inside the rows area counts. When the two don't meet, the height is 0
          // and there is nothing to compare.
          const IRECT add = p.addAudioTrack.Intersection(p.rows);
          if (add.H() > 0) all.push_back(add);
          for (const IRECT& r : p.clipButtons)
            if (!r.Empty()) all.push_back(r);
          const IRECT box = p.Clip(model.view.time, *p.Find(row), clip);
          if (box.Intersects(p.lanes)) all.push_back(box.Intersection(p.lanes));
          for (size_t a = 0; a < all.size(); ++a) {
            EXPECT_TRUE(window.Contains(all[a])) << window.W() << " " << a;
            // Starting below a compares each pair once and never a rectangle with itself.
            for (size_t b = 0; b < a; ++b) {
              const IRECT both = all[a].Intersection(all[b]);
              // Neighbours may share an edge: an overlap thinner than 0.01 in either direction
              // counts as rounding.
              EXPECT_TRUE(both.W() < 0.01f || both.H() < 0.01f)
                  << window.W() << " row " << row << " at " << clip.start << ": " << b << " below " << a;
            }
          }
        }
      }
    }
  }
}

// Or a press on that clip would reverse or delete the one beside it.
TEST(SongPlaces, NoButtonOfAClipLiesOnTheMiddleOfAnother) {
  for (const float length : {0.5f, 1.f, 4.f}) {
    // Slides the outer clips past the middle one in quarter steps, which a float holds exactly, so
    // 8 itself is reached. With length 4 the middle clip spans 6 to 10, and at start 7.5 all three
    // centres line up on 8.
    for (float start = 4; start <= 8; start += 0.25f) {
      Project song;
      song.length = 32;
      song.audioTracks = {
          {.items = {MakeClip(start, 1)}}, {.items = {MakeClip(6, length)}}, {.items = {MakeClip(start, 1)}}};
      FakeSong fake(song);
      SongModel model(fake);
      model.Follow();
      FitRows(kWindow, model);
      model.selection.Choose({ClipsOf(model.Song(), kFirstAudioRow + 1)[0].identity});
      const SongPlaces p = PlaceSong(kWindow, model, {});
      // Only the rows above and below the chosen clip are checked, and only at the centre of their
      // clips; a button may still cover a neighbour's edge.
      for (const int row : {kFirstAudioRow, kFirstAudioRow + 2}) {
        const IRECT clip = p.Clip(model.view.time, *p.Find(row), ClipsOf(model.Song(), row)[0]);
        for (const IRECT& button : p.clipButtons)
          EXPECT_FALSE(button.Contains(clip.MidX(), clip.MidY())) << length << " at " << start;
      }
    }
  }
}

// A take in a sound of three linked rows: whichever of its clips is pulled, it isn't deleted.
TEST(SongPlaces, ButtonsStandBesideChosenClips) {
  for (const auto& [start, length] : {std::pair(0.f, 4.f), {2, 4}, {6, 4}, {10, 4}, {12, 4}, {0, 16}}) {
    Project song;
    for (int t = 0; t < 3; ++t) song.tracks[t].items = {MakeItem(start, length, {MakeNote(0, 1, 60)})};
    for (int t = 0; t < 3; ++t) song.tracks[t].items[0].linkId = 1;
    FakeSong fake(song);
    SongModel model(fake);
    model.Follow();
    FitRows(kWindow, model);
    std::vector<uint32_t> take;
    for (int t = 0; t < 3; ++t) take.push_back(model.Song().tracks[t].items[0].identity);
    model.selection.Choose(take);
    const SongPlaces p = PlaceSong(kWindow, model, {});
    for (int t = 0; t < 3; ++t) {
      const IRECT clip = p.Clip(model.view.time, *p.Find(t), model.Song().tracks[t].items[0]);
      for (const IRECT& button : p.clipButtons) EXPECT_TRUE(!button.Intersects(clip)) << t << " at " << start;
    }
    for (const IRECT& button : p.clipButtons) {
      // Row 3 is the first one below the take. Buttons placed underneath must begin before that
      // row ends, or they would stand too far from the clips they act on.
      EXPECT_LT(button.T, p.Find(3)->bottom) << length << " at " << start;
    }
  }
}

// A phrase that was pasted twice behind itself, in a sound of four linked rows.
TEST(SongPlaces, ButtonsStandBesideAllChosenClips) {
  Project song;
  song.length = 128;
  for (int t = 0; t < 4; ++t) {
    for (int i = 0; i < 3; ++i) {
      // The three copies start at 16, 24 and 32, so each row is filled without a gap from 16 to
      // 40.
      song.tracks[t].items.push_back(MakeItem(16 + 8 * static_cast<float>(i), 8, {MakeNote(0, 1, 60)}));
      song.tracks[t].items.back().linkId = i + 1;
    }
  }
  FakeSong fake(song);
  SongModel model(fake);
  model.Follow();
  FitRows(kWindow, model);
  std::vector<uint32_t> chosen;
  for (int t = 0; t < 4; ++t)
    for (const Item& clip : model.Song().tracks[t].items) chosen.push_back(clip.identity);
  // With three clips to a row, these indices are the first clip of row 0, the second of row 1 and
  // the third of row 2.
  for (const size_t focused : {0, 4, 8}) {
    // Puts another clip first in the list. The swaps add up over the loop, but the set stays the
    // same, so the buttons must clear all twelve clips whichever one leads.
    std::swap(chosen[0], chosen[focused]);
    model.selection.Choose(chosen);
    const SongPlaces p = PlaceSong(kWindow, model, {});
    // The first clip of the top row and the last clip of the bottom row are opposite corners, so
    // their union encloses the whole choice.
    const IRECT all = p.Clip(model.view.time, *p.Find(0), model.Song().tracks[0].items[0])
                          .Union(p.Clip(model.view.time, *p.Find(3), model.Song().tracks[3].items[2]));
    for (const IRECT& button : p.clipButtons) {
      if (button.Empty()) continue;
      EXPECT_FALSE(button.Intersects(all)) << focused;
      // A negative inset grows the box by 50 on each side, so this keeps the buttons from being
      // moved clear by placing them far away.
      EXPECT_TRUE(button.Intersects(all.Inset(-50))) << focused;
    }
  }
}

// Some bars of a song that was cut into bars: the handles stand beside all of them.
TEST(SongPlaces, NoButtonLiesOnChosenClipsOfOneRow) {
  Project song;
  song.length = 64;
  for (float start = 0; start < 64; start += 4) song.tracks[1].items.push_back(MakeItem(start, 4));
  FakeSong fake(song);
  SongModel model(fake);
  model.Follow();
  FitRows(kWindow, model);
  const std::vector<Item>& clips = model.Song().tracks[1].items;
  for (const int focused : {0, 1, 2}) {
    // These bars span 20 to 32. The list is built afresh for each pass, so the swap below always
    // starts from the same order.
    std::vector<uint32_t> bars{clips[5].identity, clips[6].identity, clips[7].identity};
    std::swap(bars[0], bars[focused]);
    model.selection.Choose(bars);
    for (const bool onLeft : {false, true}) {
      const SongPlaces p = PlaceSong(kWindow, model, {.handlesOnLeft = onLeft});
      const IRECT chosen =
          p.Clip(model.view.time, *p.Find(1), clips[5]).Union(p.Clip(model.view.time, *p.Find(1), clips[7]));
      for (const IRECT& button : p.clipButtons) EXPECT_FALSE(button.Intersects(chosen)) << focused << onLeft;
    }
  }
}

TEST(SongPlaces, RowsAreAsHighAsTheWindowAllowsAndZoomAboutAPoint) {
  FakeSong fake;
  SongModel model(fake);
  model.Follow();
  FitRows(kWindow, model);
  SongPlaces p = PlaceSong(kWindow, model, {});
  EXPECT_EQ(p.maxScroll, 0);
  EXPECT_GT(p.order[0].bottom - p.order[0].top, 80);

  const float y = p.order[4].top + 10;
  // How far down the row the point lies, as a fraction. In a row 100 high it is 0.1; were the row
  // 200 high after zooming, its top would have to be 20 above y for the same spot to stay put.
  const float part = 10 / (p.order[4].bottom - p.order[4].top);
  ZoomRows(kWindow, model, 4, y);
  // Places computed before the zoom still hold the old rows, so they have to be computed again.
  p = PlaceSong(kWindow, model, {});
  const RowPlace& row = p.order[4];
  EXPECT_NEAR(row.top + part * (row.bottom - row.top), y, 1);
}

TEST(SongPlaces, WhatLiesAtAPointIsWhatIsSeenThere) {
  Project song;
  // The clips span 0 to 8 and 4 to 12. Both cover 6, neither reaches 14, and 12 is the right edge
  // of the second.
  song.tracks[1].items = {MakeItem(0, 8), MakeItem(4, 8)};
  song.tracks[1].lanesShown = true;
  song.regions = {{0, 8, "A"}, {4, 8, "B"}};
  song.loopEnd = 8;
  FakeSong fake(song);
  SongModel model(fake);
  model.Follow();
  const SongPlaces p = PlaceSong(kWindow, model, {.loopEnd = 8});
  const TimeAxis& time = model.view.time;
  const auto at = [&](float x, float y) { return TargetAt(p, model, false, x, y); };
  const auto mid = [](const IRECT& r) { return std::pair(r.MidX(), r.MidY()); };
  const auto in = [&](const IRECT& r) { return at(mid(r).first, mid(r).second); };

  const RowPlace& row = *p.Find(1);
  const float y = (row.top + row.bottom) / 2;
  EXPECT_EQ(at(time.XOf(6), y).clip, model.Song().tracks[1].items[1].identity) << "the upper one of two";
  EXPECT_EQ(at(time.XOf(12) - 5, y).kind, SongTarget::kClipEdge);
  EXPECT_EQ(at(time.XOf(14), y), (SongTarget{SongTarget::kRow, 1}));
  // Just below the row itself, where its first lane begins because lanesShown is set.
  EXPECT_EQ(at(time.XOf(14), row.bottom + 5), (SongTarget{SongTarget::kLane, 1, 0}));
  EXPECT_EQ(in(p.Button(row, HeaderButton::kSolo)), (SongTarget{SongTarget::kHeaderButton, 1, 1}));
  EXPECT_EQ(in(p.FaderSlot(row)).kind, SongTarget::kFader);
  // Both regions cover 5, and the later one in the list wins, as with the clips. A region belongs
  // to no row, hence the -1.
  EXPECT_EQ(at(time.XOf(5), p.regions.B - 2), (SongTarget{SongTarget::kRegion, -1, 1}));
  EXPECT_EQ(at(time.XOf(12), p.bars.MidY()).kind, SongTarget::kRuler);
  EXPECT_EQ(in(p.addRegion).kind, SongTarget::kAddRegion);
  EXPECT_EQ(in(p.removeLoop).kind, SongTarget::kRemoveLoop);
  EXPECT_TRUE(in(p.Of(SongButton::kMirror)).Is(SongButton::kMirror));
}

}  // namespace
}  // namespace editor
