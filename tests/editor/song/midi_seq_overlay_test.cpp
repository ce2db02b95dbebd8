#include "editor/song/midi_seq_overlay.h"

#include <gtest/gtest.h>

#include "editor/song/fake_song.h"
#include "framework/graphics/menus/popup_menu_control.h"
#include "framework/graphics/stage.h"
#include "instrument/sequencer/song_rows.h"

namespace editor {
namespace {

using namespace velmora_seq;

// The editor in a window without a screen.
class Open {
 public:
  explicit Open(Project project = {})
      : fake(std::move(project)), stage({1740, 1154, 1, "resources"}, [this](IGraphics& g) {
          song = new MidiSeqOverlay(g.GetBounds(), fake);
          song->AttachTo(g);
          song->Hide(false);
        }) {
    hand.Advance(0.05);
  }
  float X(double beat) const { return song->Tools().model.view.time.XOf(beat); }
  float Y(int row) const {
    const RowPlace& place = *song->Tools().places.Find(row);
    return (place.top + place.bottom) / 2;
  }
  void Click(const IRECT& box) {
    hand.Click(box.MidX(), box.MidY());
    hand.Advance(0.05);
  }
  void Click(SongButton button) { Click(song->Tools().places.Of(button)); }
  void Choose(const std::string& text) {
    for (const auto& panel : stage.g().GetPopupMenuControl()->Panels())
      for (const auto& cell : panel.cells)
        if (panel.menu->GetItem(cell.item)->GetText() == text) return Click(cell.rect);
    FAIL() << text;
  }

  FakeSong fake;
  MidiSeqOverlay* song = nullptr;
  Stage stage;
  HeadlessWindow& hand = stage.hand();
};

Project TwoClips() {
  Project song;
  song.tracks[0].items = {MakeItem(0, 4, {MakeNote(0, 1, 60)}), MakeItem(8, 4)};
  return song;
}

TEST(MidiSeqOverlay, MenusAndFieldsReachTheSong) {
  Open open(TwoClips());
  open.Click(SongButton::kBars);
  open.hand.Type("8");
  open.hand.Key(kVK_RETURN);
  EXPECT_EQ(open.fake.song.length, 32);

  open.hand.Advance(1);
  open.Click(SongButton::kClear);
  open.Choose("Clear MIDI Items");
  EXPECT_EQ(RowText(open.fake.song, 0), "");
}

TEST(MidiSeqOverlay, ACancelledNameLeavesTheNextEntryAlone) {
  Project song;
  song.regions = {{0, 8, "A"}};
  Open open(song);
  const auto ask = [&] {
    open.hand.Press(open.X(2), open.song->Tools().places.regions.MidY());
    open.hand.Advance(0.5);
    open.hand.Release();
    open.Choose("Edit Text");
  };
  ask();
  open.hand.Key(kVK_ESCAPE);
  open.hand.Advance(1);
  open.Click(SongButton::kBars);
  open.hand.Type("2");
  open.hand.Key(kVK_RETURN);
  EXPECT_EQ(open.fake.song.regions[0].name, "A");
  EXPECT_EQ(open.fake.song.length, 8);
  open.hand.Advance(1);
  ask();
  open.hand.Type(" Verse ");
  open.hand.Key(kVK_RETURN);
  EXPECT_EQ(open.fake.song.regions[0].name, "Verse");
}

TEST(MidiSeqOverlay, ADragThatIsCutOffKeepsWhatItChangedAsOneStep) {
  Open open(TwoClips());
  open.hand.Click(open.X(9.5), open.Y(0));
  open.hand.Advance(1);
  open.hand.Press(open.X(9.5), open.Y(0));
  open.hand.MoveTo(open.X(11.5), open.Y(0));
  open.hand.Advance(0.05);
  open.song->Hide(true);
  EXPECT_EQ(RowText(open.fake.song, 0), "0+4 10+4");
  EXPECT_EQ(open.fake.steps.size(), 1u);
  open.hand.MoveTo(open.X(3), open.Y(0));
  open.hand.Release();
  EXPECT_EQ(open.fake.steps.size(), 1u);
}

TEST(MidiSeqOverlay, OnlyWhatMovesIsPaintedWhileTheSongPlays) {
  Open open(TwoClips());
  open.fake.now = {.playing = true, .beat = 13};
  open.hand.Advance(0.1);
  const Surface& after = open.stage.g().Picture();
  Surface before(after.Width(), after.Height());
  before.Copy(after, after.Bounds());
  open.fake.now.beat = 13.2;
  ASSERT_TRUE(open.stage.g().RunFrame());
  int changed = 0;
  for (int x = 0; x < after.Width(); ++x) changed += before.Row(600)[x] != after.Row(600)[x];
  EXPECT_GT(changed, 0);
  EXPECT_LT(changed, 8);
  EXPECT_FALSE(open.stage.g().RunFrame());
}

TEST(MidiSeqOverlay, TheHeaderLeadsToItsBlock) {
  Open open;
  const IRECT header = open.song->Tools().places.Header(*open.song->Tools().places.Find(4));
  for (int i = 0; i < 2; ++i) open.hand.Click(header.L + 30, header.MidY());
  EXPECT_EQ(open.fake.shownBlock, 4);
}

}  // namespace
}  // namespace editor
