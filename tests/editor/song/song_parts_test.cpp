#include <gtest/gtest.h>

#include "editor/song/fake_player.h"
#include "editor/song/lane_part.h"
#include "editor/song/lane_places.h"
#include "editor/song/note_part.h"
#include "editor/song/open_song.h"
#include "editor/song/record_part.h"
#include "instrument/sequencer/song_rows.h"

// Notes, lanes and recording in the song's editor, as a hand meets them.
namespace editor {
namespace {

using namespace velmora_seq;

class Song : public OpenSong {
 public:
  explicit Song(Project project = {}) : OpenSong(std::move(project)) {
    song->AddPart(record);
    song->AddPart(notes);
    song->AddPart(lanes);
    tools.model.Touch();
    Window().Advance(0.05);
  }
  void DoubleClick(float x, float y) {
    Window().Click(x, y);
    Window().Click(x, y);
    Window().Advance(0.05);
  }
  void Click(float x, float y) { OpenSong::Click(IRECT::Around(x, y, 2, 2)); }
  using OpenSong::Click;
  void Drag(float x, float y, float toX, float toY) {
    Window().Press(x, y);
    Window().MoveTo((x + toX) / 2, (y + toY) / 2);
    Window().Advance(0.02);
    Window().MoveTo(toX, toY);
    Window().Advance(0.02);
    Window().Release();
    Window().Advance(0.5);
  }
  NotePlaces Keys() const { return {tools.places, tools.model.view}; }
  float KeyY(int key) const { return Keys().KeyRow(key).MidY(); }
  const Item& Clip(int track = 0) const { return fake.song.tracks[track].items[0]; }

  FakePlayer player{fake};
  SongTools& tools = song->Tools();
  SongRecording recording{tools.model, tools.transport, player, player};
  RecordPart record{tools, recording, player, *song};
  NotePart notes{tools};
  LanePart lanes{tools, player, *song};
};

Project OneClip() {
  Project song;
  song.tracks[0].items = {MakeItem(4, 4, {MakeNote(0, 1, 60), MakeNote(2, 1, 64)})};
  return song;
}

TEST(SongParts, NotesAreAddedMovedAndErased) {
  Song song(OneClip());
  song.DoubleClick(song.X(5), song.Y(0));
  ASSERT_NE(song.tools.model.view.openClip, 0u);
  song.Click(song.X(1.1), song.KeyY(62));
  EXPECT_EQ(song.Clip().notes.size(), 3u);
  song.Window().Advance(1);
  const size_t steps = song.fake.steps.size();
  song.Drag(song.X(2.2), song.KeyY(64), song.X(3.2), song.KeyY(63));
  EXPECT_EQ(song.fake.steps.size(), steps + 1);
  EXPECT_NE(NotesText(song.Clip()).find("63:3+1"), std::string::npos) << NotesText(song.Clip());
  song.song->OnKey({kVK_DELETE});
  EXPECT_EQ(song.Clip().notes.size(), 2u);
  song.Click(SongButton::kDone);
  EXPECT_EQ(song.tools.model.view.openClip, 0u);
  EXPECT_FALSE(song.song->IsHidden());
}

TEST(SongParts, AHeldPressFramesNotes) {
  Song song(OneClip());
  song.DoubleClick(song.X(5), song.Y(0));
  song.Window().Press(song.X(0.5), song.KeyY(65));
  song.Window().Advance(0.4);
  song.Window().MoveTo(song.X(2.5), song.KeyY(62));
  song.Window().Advance(0.1);
  song.Window().Release();
  song.Window().Advance(0.1);
  EXPECT_EQ(song.notes.Desk().Chosen().size(), 1u);
  EXPECT_EQ(song.Clip().notes.size(), 2u);
}

TEST(SongParts, AnUndoThatTakesTheOpenClipAwayLeadsBack) {
  Song song;
  song.Click(song.X(2.5), song.Y(1));
  song.Window().Advance(1);
  const double shown = song.tools.model.view.time.Shown();
  song.DoubleClick(song.X(2.5), song.Y(1));
  ASSERT_NE(song.tools.model.view.openClip, 0u);
  song.fake.Undo();
  song.Window().Advance(0.1);
  EXPECT_EQ(song.tools.model.view.openClip, 0u);
  EXPECT_EQ(song.tools.model.view.time.Shown(), shown);
}

TEST(SongParts, LanesOpenTakePointsAndGo) {
  Song song(OneClip());
  song.Click(song.tools.places.Button(*song.tools.places.Find(0), HeaderButton::kLanes));
  ASSERT_EQ(song.fake.song.tracks[0].envelopes.size(), 1u);
  const auto lane = [&] { return LanePlaces(song.tools.places, *song.tools.places.Find(0), 0); };
  const auto& envelope = [&]() -> const AutomationEnvelope& { return song.fake.song.tracks[0].envelopes[0]; };
  const size_t before = envelope().points.size();
  song.Window().Advance(1);
  song.Click(song.X(6), lane().YOf(0.5f));
  song.Window().Advance(1);
  EXPECT_GT(envelope().points.size(), before);
  song.Drag(song.X(6), lane().YOf(0.5f), song.X(6), lane().YOf(0.9f));
  EXPECT_NEAR(envelope().Evaluate(6, 16), 0.9, 0.03);
  song.Click(lane().Of(LaneButton::kRemove));
  EXPECT_TRUE(song.fake.song.tracks[0].envelopes.empty());
}

TEST(SongParts, RecRecordsAndItsMenuHasTheGrid) {
  Song song;
  song.Click(SongButton::kRecord);
  EXPECT_TRUE(song.player.records);
  song.Window().Advance(1);
  song.Click(SongButton::kRecord);
  EXPECT_FALSE(song.player.records);
  song.Window().Advance(1);
  const IRECT& rec = song.tools.places.Of(SongButton::kRecord);
  song.Window().Press(rec.MidX(), rec.MidY());
  song.Window().Advance(0.6);
  song.Window().Release();
  song.Window().Advance(0.1);
  song.Choose("1/8 note");
  EXPECT_EQ(song.recording.ShownGrid().beats, 0.5f);
  EXPECT_FALSE(song.player.records);
}

TEST(SongParts, KeysAreTakenWhileTheSongRecords) {
  Song song;
  song.Click(SongButton::kRecord);
  song.cards.Close(controls::CardId::kSong);
  song.Window().Advance(0.1);
  EXPECT_GE(song.fake.inputMask, 0);
  song.recording.Toggle();
  song.Window().Advance(0.1);
  EXPECT_EQ(song.fake.inputMask, -1);
}

}  // namespace
}  // namespace editor
