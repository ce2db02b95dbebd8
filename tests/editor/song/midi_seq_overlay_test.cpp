#include "editor/song/midi_seq_overlay.h"

#include <gtest/gtest.h>

#include "controls/card_stack.h"
#include "controls/test_window.h"
#include "editor/song/fake_song.h"
#include "framework/graphics/menus/popup_menu_control.h"
#include "instrument/sequencer/song_rows.h"

namespace editor {
namespace {

using namespace velmora_seq;

// The editor in a window without a screen.
class Open : public controls::TestHost {
 public:
  explicit Open(Project project = {}) : fake(std::move(project)) {
    mMakeGraphicsFunc = [this] { return HeadlessWindow::MakeGraphics(this, {1740, 1154, 1, "resources"}); };
    song = new MidiSeqOverlay(*this, fake);
    song->Hide(true);
    TestHost::Open(song);
    cards.Add(controls::CardId::kSong, *song, {});
    song->Place(Graphics()->GetBounds());
    cards.Open(controls::CardId::kSong);
    Window().Advance(0.05);
  }
  ~Open() override { CloseWindow(); }
  void ShowBlock(int block) override { shownBlock = block; }
  float X(double beat) const { return song->Tools().model.view.time.XOf(beat); }
  float Y(int row) const {
    const RowPlace& place = *song->Tools().places.Find(row);
    return (place.top + place.bottom) / 2;
  }
  void Click(const IRECT& box) {
    Window().Click(box.MidX(), box.MidY());
    Window().Advance(0.05);
  }
  void Click(SongButton button) { Click(song->Tools().places.Of(button)); }
  void Choose(const std::string& text) {
    for (const auto& panel : (*Graphics()).GetPopupMenuControl()->Panels())
      for (const auto& cell : panel.cells)
        if (panel.menu->GetItem(cell.item)->GetText() == text) return Click(cell.rect);
    FAIL() << text;
  }

  FakeSong fake;
  controls::CardStack cards;
  MidiSeqOverlay* song = nullptr;
  int shownBlock = -1;
};

Project TwoClips() {
  Project song;
  song.tracks[0].items = {MakeItem(0, 4, {MakeNote(0, 1, 60)}), MakeItem(8, 4)};
  return song;
}

TEST(MidiSeqOverlay, MenusAndFieldsReachTheSong) {
  Open open(TwoClips());
  open.Click(SongButton::kBars);
  open.Window().Type("8");
  open.Window().Key(kVK_RETURN);
  EXPECT_EQ(open.fake.song.length, 32);

  open.Window().Advance(1);
  open.Click(SongButton::kClear);
  open.Choose("Clear MIDI Items");
  EXPECT_EQ(RowText(open.fake.song, 0), "");
}

TEST(MidiSeqOverlay, ACancelledNameLeavesTheNextEntryAlone) {
  Project song;
  song.regions = {{0, 8, "A"}};
  Open open(song);
  const auto ask = [&] {
    open.Window().Press(open.X(2), open.song->Tools().places.regions.MidY());
    open.Window().Advance(0.5);
    open.Window().Release();
    open.Choose("Edit Text");
  };
  ask();
  open.Window().Key(kVK_ESCAPE);
  open.Window().Advance(1);
  open.Click(SongButton::kBars);
  open.Window().Type("2");
  open.Window().Key(kVK_RETURN);
  EXPECT_EQ(open.fake.song.regions[0].name, "A");
  EXPECT_EQ(open.fake.song.length, 8);
  open.Window().Advance(1);
  ask();
  open.Window().Type(" Verse ");
  open.Window().Key(kVK_RETURN);
  EXPECT_EQ(open.fake.song.regions[0].name, "Verse");
}

TEST(MidiSeqOverlay, ADragThatIsCutOffKeepsWhatItChangedAsOneStep) {
  Open open(TwoClips());
  open.Window().Click(open.X(9.5), open.Y(0));
  open.Window().Advance(1);
  open.Window().Press(open.X(9.5), open.Y(0));
  open.Window().MoveTo(open.X(11.5), open.Y(0));
  open.Window().Advance(0.05);
  open.cards.Close(controls::CardId::kSong);
  EXPECT_EQ(RowText(open.fake.song, 0), "0+4 10+4");
  EXPECT_EQ(open.fake.steps.size(), 1u);
  open.Window().MoveTo(open.X(3), open.Y(0));
  open.Window().Release();
  EXPECT_EQ(open.fake.steps.size(), 1u);
}

TEST(MidiSeqOverlay, OnlyWhatMovesIsPaintedWhileTheSongPlays) {
  Open open(TwoClips());
  open.fake.now = {.playing = true, .beat = 13};
  open.Window().Advance(0.1);
  const Surface& after = (*open.Graphics()).Picture();
  Surface before(after.Width(), after.Height());
  before.Copy(after, after.Bounds());
  open.fake.now.beat = 13.2;
  ASSERT_TRUE((*open.Graphics()).RunFrame());
  int changed = 0;
  for (int x = 0; x < after.Width(); ++x) changed += before.Row(600)[x] != after.Row(600)[x];
  EXPECT_GT(changed, 0);
  EXPECT_LT(changed, 8);
  EXPECT_FALSE((*open.Graphics()).RunFrame());
}

TEST(MidiSeqOverlay, TheHeaderLeadsToItsBlock) {
  Open open;
  const IRECT header = open.song->Tools().places.Header(*open.song->Tools().places.Find(4));
  for (int i = 0; i < 2; ++i) open.Window().Click(header.L + 30, header.MidY());
  EXPECT_EQ(open.shownBlock, 4);
  EXPECT_EQ(open.fake.focus, 4);
  EXPECT_TRUE(open.song->IsHidden());
}

}  // namespace
}  // namespace editor
