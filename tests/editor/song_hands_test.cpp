/*
 * Puts random or scripted input into the song editor of a whole window and looks at the song
 * afterwards. Two of the tests draw both what happens and where from a seeded generator, and after
 * each round they want an empty answer from WhyUnfit. The first then lets go of everything and
 * expects silence, the second undoes its way back to the song it began with. The last test is
 * scripted: it scrolls rows into view on a low window and taps at places it works out from the
 * layout.
 */
#include <gtest/gtest.h>

#include <random>
#include <set>

#include "editor/open_window.h"

#include "editor/song/lane_places.h"
#include "editor/song/midi_seq_overlay.h"
#include "editor/song/note_places.h"
#include "instrument/core/audio/engine_view.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/numbers/block_params.h"
#include "instrument/numbers/param_ids.h"
#include "instrument/sequencer/clips.h"
#include "instrument/sequencer/limits.h"
#include "instrument/sequencer/midi_file.h"
#include "instrument/sequencer/song_rows.h"
#include "instrument/sequencer/songs.h"
#include "support/files.h"
#include "support/temporary_folder.h"

namespace editor {
namespace {

using namespace velmora_seq;

constexpr int kPointers = 3;  // the mouse, and two fingers

// Four clips of 4 beats stand end to end on each of the three tracks, at beats 0, 4, 8 and 12. The
// lower note differs with track and bar: the last clip of track 4 has 48 + 4 + 3 = 55. Only track
// 0 has a line, with points at beats 0 and 9.
Project BusySong() {
  Project song;
  for (const int track : {0, 1, 4}) {
    for (int bar = 0; bar < 4; ++bar)
      song.tracks[track].items.push_back(MakeItem(4.f * static_cast<float>(bar), 4,
                                                  {MakeNote(0, 3.5, 48 + track + bar), MakeNote(2, 2, 67)}));
  }
  song.tracks[0].envelopes = {MakeEnvelope(BlockParamIndex(0, BlockParam::kCutoff), {{0, 0.2f}, {9, 0.8f}})};
  song.regions = {{0, 8, "A"}, {8, 16, "B"}};
  return song;
}

// The mouse and two fingers on the song's editor, while the song plays. Each presses, drags and lets go as it
// likes, two may pinch, and now and then the screen loses one, or the song changes below them.
class SongFingers {
 public:
  explicit SongFingers(unsigned seed) : mRandom(seed) {
    open.velmora.OnReset();
    EXPECT_NE(open.velmora.Song().UpdateMidiSequencerProject(BusySong(), 0), 0u);
  }

  // One step: a finger and a place are drawn, one of 40 things happens, then time passes. Cases 0
  // to 7 take 8 of the 40, so four steps in five press, move or lift the finger.
  void Act() {
    // Half of the steps that find the editor hidden leave it so, and their presses then land
    // anywhere in the window. Place() is asked after this click, so it already sees an editor that
    // was just opened.
    if (Editor().IsHidden() && Below(2)) open.Window().Click(*open.Graphics().GetControlWithTag(Tag::kSong));
    const auto finger = static_cast<uint64_t>(Below(kPointers));
    const IMouseMod touch{.L = true, .touch = finger};
    const auto [x, y] = Place();
    switch (Below(40)) {
      case 0:
        open.Graphics().OnTouchCancelled(finger);
        // Without this the next step of this finger would be a move, although the screen has lost
        // it.
        mIsDown[finger] = false;
        break;
      case 1:
        // mIsDown stays as it is here, so fingers that were down go on with moves and lifts after
        // the focus is gone.
        open.Graphics().OnFocusLost();
        break;
      case 2:
      case 3:
        if (Below(3)) {
          open.velmora.UndoParamChange();
        } else {
          open.velmora.RedoParamChange();
        }
        break;
      case 4:
        // One step in 160 puts in a new song while fingers may still be holding a part of the old
        // one.
        if (Below(4) == 0) open.velmora.Song().UpdateMidiSequencerProject(BusySong(), 0);
        break;
      case 5:
        open.Window().Key(iplug::kVK_ESCAPE);
        break;
      case 6:
        open.Window().Key(Below(2) ? iplug::kVK_SPACE : iplug::kVK_DELETE);
        break;
      case 7:
        if (Below(4) == 0) {
          // Nothing is lifted first, so the window can close in the middle of a drag.
          open.velmora.CloseWindow();
          open.velmora.OpenWindow(nullptr);
        }
        break;
      default:
        // A finger that is up can only press, one that is down can only move or lift. Half of the
        // presses end at once, and one move in three is followed by a lift.
        if (!mIsDown[finger]) {
          open.Window().Press(x, y, touch);
          mIsDown[finger] = true;
          if (Below(2)) Lift(finger);  // a tap
        } else {
          open.Window().MoveTo(x, y, touch);
          if (Below(3) == 0) Lift(finger);
        }
    }
    // Five steps in six last 0.02 s and the sixth 0.46 s, so fingers are held both briefly and
    // long.
    open.Live(Below(6) ? 0.02 : 0.46);
  }
  void Lift(uint64_t finger) {
    open.Window().Release({.L = true, .touch = finger});
    mIsDown[finger] = false;
  }

  OpenVelmora open;

 private:
  // Gives 0 to most - 1. It needs at least 1, as 0 would divide by zero.
  int Below(int most) { return static_cast<int>(mRandom() % static_cast<unsigned>(most)); }
  // Looked up at each call, because Act() may have closed and opened the window since the last
  // one, and a kept pointer might then lead nowhere.
  MidiSeqOverlay& Editor() {
    return *static_cast<MidiSeqOverlay*>(open.Graphics().GetControlWithTag(Tag::kSongCard));
  }
  // Mostly on a clip, or between them, else anywhere.
  std::pair<float, float> Place() {
    const SongTools& tools = Editor().Tools();
    IRECT box = open.Graphics().GetBounds();
    // Below(5) comes last, so one place in five is drawn from the whole window even when rows are
    // in sight. The test for an empty order has to come before the modulus below.
    if (!Editor().IsHidden() && !tools.places.order.empty() && Below(5)) {
      const RowPlace& row = tools.places.order[mRandom() % std::min<size_t>(tools.places.order.size(), 6)];
      box = tools.places.Timeline(row);
      const std::vector<Item>& clips = ClipsOf(tools.model.Song(), row.row);
      if (!clips.empty() && Below(3))
        box = tools.places.Clip(tools.model.view.time, row, clips[mRandom() % clips.size()])
                  .Intersection(tools.places.lanes);
    }
    // The share runs from 0 to 0.999, so the point stays short of the right and lower edge. A draw
    // of 250 in a box that begins at 100 and is 400 wide gives 200.
    return {box.L + box.W() * static_cast<float>(Below(1000)) / 1000,
            box.T + box.H() * static_cast<float>(Below(1000)) / 1000};
  }

  std::mt19937 mRandom;
  // What the test has sent, by the number of the finger, not what the window believes.
  bool mIsDown[kPointers] = {};
};

TEST(SongHands, TwoFingersLeaveASoundSongAndNoNote) {
  for (unsigned seed = 1; seed <= 4; ++seed) {
    SCOPED_TRACE(seed);
    SongFingers hands(seed);
    Velmora& velmora = hands.open.velmora;
    // The numbers of the edits that were seen. More than 20 different ones show that the hands did
    // change the song; otherwise the test could pass with input that does nothing.
    std::set<uint64_t> edits;
    for (int i = 0; i < 600; ++i) {
      hands.Act();
      uint64_t edit = 0;
      // Looked at after each act, so the number in the message is the first act after which the
      // song was unfit.
      ASSERT_EQ(WhyUnfit(velmora.Song().GetMidiSequencerProject(&edit)), "") << i;
      edits.insert(edit);
    }
    EXPECT_GT(edits.size(), 20u);

    // All pointers are lifted, down or not. The random clicks may also have left hold, chord
    // recording or the song itself running, and any of these could keep a note alive, so they are
    // ended before silence is expected.
    for (uint64_t finger = 0; finger < kPointers; ++finger) hands.Lift(finger);
    velmora.CloseWindow();
    velmora.SetHold(false);
    velmora.StopChordRecording();
    velmora.Song().SetMidiSequencerTransport(false, 0);
    velmora.OpenWindow(nullptr);
    hands.open.Live(1.16);
    for (const auto& sounding : velmora.View().mPitchClasses) EXPECT_EQ(sounding, 0);
    for (int key = 0; key < 128; ++key) EXPECT_FALSE(velmora.IsKeyVisuallyPressed(key)) << key;
  }
}

// One hand holds something of the song, and whatever else can happen does: keys, buttons below a second
// finger, undo, another sound, files that are dropped, notes that are played in.
class SongHolder {
 public:
  // The file is written before the first round, as Command() drops it on the window.
  explicit SongHolder(unsigned seed) : mRandom(seed) {
    open.velmora.OnReset();
    WriteFile(mFile.string(),
              WriteMidiSong({{"A", {MakeNote(0, 1, 60), MakeNote(4, 2, 62)}}}, 90, 4, 4, 480));
    TakeSong();
  }
  // Makes a fresh song the beginning of the history. The history is cleared after the song has
  // gone in, and `first` is read back from the desk instead of copied from `song`, so it holds
  // what the desk made of it. Command() calls this again after a reset, which moves the point that
  // the last undo must reach.
  void TakeSong() {
    Project song = BusySong();
    song.tracks[0].lanesShown = song.tracks[4].lanesShown = true;
    song.audioTracks.push_back({.name = "Drums", .items = {MakeClip(0, 4), MakeClip(3, 4)}});
    EXPECT_NE(open.velmora.Song().UpdateMidiSequencerProject(song, 0), 0u);
    open.Window().Advance(0.05);
    open.velmora.ClearHistory();
    first = Song();
  }
  Project Song() { return open.velmora.Song().GetMidiSequencerProject(); }

  // One round: a grip is found, perhaps clicked, pressed and pulled. Then one to three commands
  // follow, each with another pull, while the press is still held, and only then is it released.
  void HoldAndCommand() {
    if (Editor().IsHidden()) open.Window().Click(*open.Graphics().GetControlWithTag(Tag::kSong));
    Live();
    const IRECT grip = Grip();
    // The holding pointer is 0 or 1. Commands press with 2, so they can't be taken for the hand
    // that holds.
    const IMouseMod mod{.L = true, .S = Below(8) == 0, .C = Below(8) == 0, .touch = Below(2) ? 1u : 0u};
    mX = grip.L + grip.W() * Part();
    mY = grip.T + grip.H() * Part();
    if (Below(3)) {  // what is chosen can be pulled
      open.Window().Click(mX, mY, mod);
      // Five times in six the pause parts this click from the press below. Without it the two come
      // so close together that they may count as one double click.
      if (Below(6)) open.Window().Advance(0.5);  // or it is a double click
    }
    open.Window().Press(mX, mY, mod);
    if (Below(3) == 0) Live(0.4);
    if (Below(4)) Pull(mod);
    for (int i = Below(3); i >= 0; --i) {
      // Counted right before the command, so it tells how many commands met an edit that was going
      // on.
      held += Editor().Tools().model.IsBeingEdited();
      Command();
      Pull(mod);
    }
    open.Window().Release(mod);
    Live();
  }
  // Nothing is held or open any more, and the song rests.
  void Rest() {
    open.Graphics().FinishEdits();
    // One Escape may close only the uppermost of several things, so up to nine are sent. The limit
    // keeps a dialog that won't go from hanging the test.
    for (int i = 0; i < 9 && (open.Graphics().IsDialogOpen() || open.Graphics().IsMenuOpen()); ++i)
      open.Window().Key(iplug::kVK_ESCAPE), open.Window().Advance(0.02);
    open.velmora.Song().SetMidiSequencerTransport(false, 0);
    Live(0.2);
  }

  OpenVelmora open;
  Project first;               // as it was when the first step began
  int commands = 0, held = 0;  // the latter: while an edit was in the hand

 private:
  int Below(int most) { return static_cast<int>(mRandom() % static_cast<unsigned>(most)); }
  float Part() { return static_cast<float>(Below(1000)) / 1000; }
  MidiSeqOverlay& Editor() {
    return *static_cast<MidiSeqOverlay*>(open.Graphics().GetControlWithTag(Tag::kSongCard));
  }
  void Live(double seconds = 0.03) { open.Live(seconds); }
  // Moves by up to 150 across and 100 down or up, from where the last pull ended: a Part() of 0.9
  // gives 300 * 0.4 = 120. Nothing keeps the place within the window, so a drag can leave it.
  void Pull(const IMouseMod& mod) {
    mX += 300 * (Part() - 0.5f);
    mY += 200 * (Part() - 0.5f);
    open.Window().MoveTo(mX, mY, mod);
    Live(Below(4) ? 0.02 : 0.2);
  }

  // A clip, its edge or handle, a note, a point or the way to the next one, a region, the ruler, a header.
  IRECT Grip() {
    const SongTools& tools = Editor().Tools();
    const SongPlaces& p = tools.places;
    const SongView& view = tools.model.view;
    if (view.openClip != 0) {
      const Item* clip = tools.model.Clip(view.openClip);
      // The clip may be gone or hold no notes. Both are asked before the modulus by the number of
      // notes below.
      if (!clip || clip->notes.empty() || Below(3) == 0) return p.content;
      return NotePlaces(p, view).Note(view.time, clip->length, clip->notes[mRandom() % clip->notes.size()]);
    }
    const RowPlace& row = p.order[mRandom() % std::min<size_t>(p.order.size(), 6)];
    const std::vector<Item>& clips = ClipsOf(tools.model.Song(), row.row);
    const auto& lanes = LanesOf(tools.model.Song(), row.row);
    // Of nine draws the ruler and the header get one each, points and clip buttons two each, and
    // clips three. Where a row lacks what was drawn, its timeline is taken instead.
    switch (Below(9)) {
      case 0:
        return p.ruler;
      case 1:
        return p.Header(row);
      case 2:
      case 3:
        if (row.lanes > 0 && !lanes.empty() && !lanes[0].points.empty()) {
          const LanePlaces lane(p, row, 0);
          const int point = Below(static_cast<int>(lanes[0].points.size()));
          const IRECT handle = lane.Handle(view.time, lanes[0], point);
          // A handle can be empty. Then, and in half of the other cases, the point itself is the
          // grip.
          if (!handle.Empty() && Below(2)) return handle;
          return IRECT::Around(view.time.XOf(lanes[0].points[point].beat),
                               lane.YOf(lanes[0].points[point].value), 4, 4);
        }
        return p.Timeline(row);
      case 4:
      case 5:
        // Each button in sight is taken with a chance of one half, in this order. With all three
        // there, length gets 1/2, stretch 1/4, slide 1/8, and the timeline the last 1/8.
        for (const IRECT& box :
             {p.Of(ClipButton::kLength), p.Of(ClipButton::kStretch), p.Of(ClipButton::kSlide)})
          if (!box.Empty() && Below(2)) return box;
        return p.Timeline(row);
      default:
        if (clips.empty()) return p.Timeline(row);
        return p.Clip(view.time, row, clips[mRandom() % clips.size()]).Intersection(p.lanes);
    }
  }

  void Command() {
    ++commands;
    const IMouseMod second{.L = true, .touch = 2};
    const SongPlaces& p = Editor().Tools().places;
    // Buttons that aren't shown now have an empty box and are passed over.
    const auto press = [&](const IRECT& box) {
      if (!box.Empty()) open.Window().Click(box.MidX(), box.MidY(), second);
    };
    switch (Below(14)) {
      case 0:
      case 1:
        open.Window().Key(iplug::kVK_DELETE);
        break;
      case 2:
      case 3:
        // Picks one letter out of the string and sends it with the control key.
        open.Window().Key("CVJM" [Below(4)], { .C = true });
        break;
      case 4:
        open.velmora.UndoParamChange();
        break;
      case 5:
        if (Below(2)) {
          open.velmora.RedoParamChange();
        } else {
          open.velmora.UndoParamChange();
        }
        break;
      case 6:
        open.Window().Key(Below(3) ? iplug::kVK_SPACE : iplug::kVK_ESCAPE);
        break;
      case 7:
      case 8:
        press(p.buttons[mRandom() % p.buttons.size()]);
        // The menu is dealt with at once, since it would otherwise take the input that follows.
        AnswerMenu();
        break;
      case 9:
        press(p.clipButtons[mRandom() % p.clipButtons.size()]);
        break;
      case 10:
        if (!p.order.empty())
          press(p.Button(p.order[mRandom() % p.order.size()], static_cast<HeaderButton>(Below(4))));
        break;
      case 11:
        open.Graphics().OnDrop({mFile.string()}, 400, 400);
        break;
      case 12: {
        const int key = 48 + Below(24);
        open.velmora.SendMidiMsgFromUI(iplug::IMidiMsg::NoteOn(key, 100));
        Live(0.05);
        // The key is let go within the same command, so no note is left hanging from here.
        open.velmora.SendMidiMsgFromUI(iplug::IMidiMsg::NoteOff(key));
        break;
      }
      default:
        // The comma puts both calls under the condition. A reset without a new song would leave
        // `first` and the history telling of different beginnings.
        if (Below(8) == 0) open.velmora.ResetToDefaults(), TakeSong();
    }
    Live(0.02);
  }
  // Half of the menus get a click on a random cell of the first panel, save for one item that is
  // left out by its text. What is still open then, menu or dialog, gets an Escape.
  void AnswerMenu() {
    Live(0.02);
    if (open.Graphics().IsMenuOpen() && Below(2)) {
      const auto& panel = open.Graphics().GetPopupMenuControl()->Panels().front();
      const auto& cell = panel.cells[mRandom() % panel.cells.size()];
      const auto* item = panel.menu->GetItem(cell.item);
      if (item && item->GetText() != "Render to Track")
        open.Window().Click(cell.rect.MidX(), cell.rect.MidY(), {.L = true, .touch = 2});
      Live(0.02);
    }
    if (open.Graphics().IsMenuOpen() || open.Graphics().IsDialogOpen()) open.Window().Key(iplug::kVK_ESCAPE);
  }

  std::mt19937 mRandom;
  // Has to stand before mFile, which is built from it: members are made in the order they are
  // declared.
  const TemporaryFolder mFolder;
  const std::filesystem::path mFile = mFolder / "one.mid";
  float mX = 0, mY = 0;
};

// More of them, and others each time: --gtest_shuffle --gtest_repeat=N.
TEST(SongHands, WhateverHappensWhileSomethingIsHeldEachStepLeadsBack) {
  // Without --gtest_shuffle this is 0, so plain runs repeat the same choices.
  const auto seed = static_cast<unsigned>(testing::UnitTest::GetInstance()->random_seed());
  SCOPED_TRACE(seed);
  SongHolder hands(seed);
  // Counts commands, not rounds. A round brings one to three, so the loop ends with 200 to 202.
  while (hands.commands < 200) {
    hands.HoldAndCommand();
    ASSERT_EQ(WhyUnfit(hands.Song()), "") << hands.commands;
  }
  // An edit still in the hand or an open dialog could stand in the way of undo, so they are ended
  // first.
  hands.Rest();
  int steps = 0;
  while (hands.open.velmora.UndoParamChange()) ++steps;
  EXPECT_TRUE(Equal(hands.Song(), hands.first, false));
  // If no command had met an edit in the hand, the test would have shown nothing.
  EXPECT_GT(hands.held, 0);
}

// On a laptop the lowest rows are cut off, and nothing that is tapped there may move away below the finger.
TEST(SongHands, OnASmallScreenEachTapMeetsWhatLiesThere) {
  OpenVelmora open({1366, 700, 1, "resources"});
  open.Window().Click(*open.Graphics().GetControlWithTag(Tag::kSong));
  open.Window().Advance(0.1);
  SongTools& tools = static_cast<MidiSeqOverlay*>(open.Graphics().GetControlWithTag(Tag::kSongCard))->Tools();
  const auto song = [&] { return open.velmora.Song().GetMidiSequencerProject(); };
  // A reference, so that p.Find and p.rows tell of the layout after each scroll. With a copy the
  // scrolling loops below would not end.
  const SongPlaces& p = tools.places;
  const auto scroll = [&](float way) {
    open.Window().Wheel(p.lanes.MidX(), p.lanes.MidY(), way);
    open.Window().Advance(0.05);
  };
  for (const bool showsLanes : {false, true}) {
    for (int row = 0; row < kOscTracks; ++row) {
      SCOPED_TRACE(std::to_string(row) + (showsLanes ? " with lanes" : ""));
      Project empty;
      for (Track& track : empty.tracks) track.lanesShown = showsLanes;
      open.velmora.Song().UpdateMidiSequencerProject(empty, 0);
      open.Window().Advance(0.6);
      while (p.Find(row)->top + 20 > p.rows.B) scroll(-1);
      while (p.Find(row)->bottom - 20 < p.rows.T) scroll(1);
      // The row may be cut off by the edge, so the taps go to the middle of the part that can be
      // seen.
      const IRECT seen = p.Timeline(*p.Find(row)).Intersection(p.lanes);
      for (int beat = 0; beat < 4; ++beat) {
        // Each tap in the middle of an empty beat must make a clip of one beat there. If the row
        // moved after a tap, the next would land elsewhere and the text below would differ.
        open.Window().Click(tools.model.view.time.XOf(beat + 0.5), seen.MidY());
        open.Window().Advance(0.1);
      }
      EXPECT_EQ(RowText(song(), row), "0+1 1+1 2+1 3+1");
      open.Window().Advance(0.6);
      const uint32_t third = tools.model.Song().tracks[row].items.at(2).identity;
      // Two clicks 0.1 s apart open the clip. The pause before them keeps the last tap from
      // counting as the first of the two.
      for (int i = 0; i < 2; ++i) {
        open.Window().Click(tools.model.view.time.XOf(2.5), seen.MidY());
        open.Window().Advance(0.1);
      }
      EXPECT_EQ(tools.model.view.openClip, third);
      open.Window().Key(iplug::kVK_ESCAPE);
      open.Window().Advance(0.1);
    }
  }
  while (p.addAudioTrack.B > p.rows.B) scroll(-1);
  // A copy this time: all four taps must go to the same spot, whatever the new rows do to the
  // layout. They give five tracks, as one is there before.
  const IRECT add = p.addAudioTrack;
  for (int i = 0; i < 4; ++i) {
    open.Window().Click(add.MidX(), add.MidY());
    open.Window().Advance(0.1);
  }
  EXPECT_EQ(song().audioTracks.size(), 5u);
  // Once the pointer has left the button, the fifth audio row must be in sight down to its lower
  // edge, give or take 1.
  open.Window().MoveTo(add.MidX(), add.B + 30);
  open.Window().Advance(0.1);
  EXPECT_LE(p.Find(kFirstAudioRow + 4)->bottom, p.rows.B + 1);
}

}  // namespace
}  // namespace editor
