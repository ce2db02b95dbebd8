#include <gtest/gtest.h>

#include <random>
#include <set>

#include "editor/open_window.h"

#include "editor/song/midi_seq_overlay.h"
#include "instrument/core/audio/engine_view.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/numbers/block_params.h"
#include "instrument/numbers/param_ids.h"
#include "instrument/sequencer/clips.h"
#include "instrument/sequencer/limits.h"
#include "instrument/sequencer/song_rows.h"
#include "instrument/sequencer/songs.h"

namespace editor {
namespace {

using namespace velmora_seq;

constexpr int kFrames = 512, kPointers = 3;  // the mouse, and two fingers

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

  void Act() {
    if (Editor().IsHidden() && Below(2)) open.Window().Click(*open.Graphics().GetControlWithTag(9960));
    const auto finger = static_cast<uint64_t>(Below(kPointers));
    const IMouseMod touch{.L = true, .touch = finger};
    const auto [x, y] = Place();
    switch (Below(40)) {
      case 0:
        open.Graphics().OnTouchCancelled(finger);
        mIsDown[finger] = false;
        break;
      case 1:
        open.Graphics().OnFocusLost();
        break;
      case 2:
      case 3:
        Below(3) ? open.velmora.UndoParamChange() : open.velmora.RedoParamChange();
        break;
      case 4:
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
          open.velmora.CloseWindow();
          open.velmora.OpenWindow(nullptr);
        }
        break;
      default:
        if (!mIsDown[finger]) {
          open.Window().Press(x, y, touch);
          mIsDown[finger] = true;
          if (Below(2)) Lift(finger);  // a tap
        } else {
          open.Window().MoveTo(x, y, touch);
          if (Below(3) == 0) Lift(finger);
        }
    }
    Play(Below(6) ? 2 : 40);
  }
  void Lift(uint64_t finger) {
    open.Window().Release({.L = true, .touch = finger});
    mIsDown[finger] = false;
  }
  void Play(int blocks) {
    for (int i = 0; i < blocks; ++i) {
      open.velmora.AppProcess(mIn, mOut, kFrames);
      open.velmora.IdleTick();
      open.Window().Advance(kFrames / 44100.0);
    }
  }

  OpenVelmora open;

 private:
  int Below(int most) { return static_cast<int>(mRandom() % static_cast<unsigned>(most)); }
  MidiSeqOverlay& Editor() { return *static_cast<MidiSeqOverlay*>(open.Graphics().GetControlWithTag(9961)); }
  // Mostly on a clip, or between them, else anywhere.
  std::pair<float, float> Place() {
    const SongTools& tools = Editor().Tools();
    IRECT box = open.Graphics().GetBounds();
    if (!Editor().IsHidden() && !tools.places.order.empty() && Below(5)) {
      const RowPlace& row = tools.places.order[mRandom() % std::min<size_t>(tools.places.order.size(), 6)];
      box = tools.places.Timeline(row);
      const std::vector<Item>& clips = ClipsOf(tools.model.Song(), row.row);
      if (!clips.empty() && Below(3))
        box = tools.places.Clip(tools.model.view.time, row, clips[mRandom() % clips.size()])
                  .Intersection(tools.places.lanes);
    }
    return {box.L + box.W() * static_cast<float>(Below(1000)) / 1000,
            box.T + box.H() * static_cast<float>(Below(1000)) / 1000};
  }

  std::mt19937 mRandom;
  bool mIsDown[kPointers] = {};
  std::vector<double> mSound = std::vector<double>(4 * kFrames);
  double* mIn[2] = {&mSound[0], &mSound[kFrames]};
  double* mOut[2] = {&mSound[2 * kFrames], &mSound[3 * kFrames]};
};

TEST(SongHands, TwoFingersLeaveASoundSongAndNoNote) {
  for (unsigned seed = 1; seed <= 4; ++seed) {
    SCOPED_TRACE(seed);
    SongFingers hands(seed);
    Velmora& velmora = hands.open.velmora;
    std::set<uint64_t> edits;
    for (int i = 0; i < 600; ++i) {
      hands.Act();
      uint64_t edit = 0;
      ASSERT_EQ(WhyUnfit(velmora.Song().GetMidiSequencerProject(&edit)), "") << i;
      edits.insert(edit);
    }
    EXPECT_GT(edits.size(), 20u);

    for (uint64_t finger = 0; finger < kPointers; ++finger) hands.Lift(finger);
    velmora.CloseWindow();
    velmora.SetHold(false);
    velmora.StopChordRecording();
    velmora.Song().SetMidiSequencerTransport(false, 0);
    velmora.OpenWindow(nullptr);
    hands.Play(100);
    for (const auto& sounding : velmora.View().mPitchClasses) EXPECT_EQ(sounding, 0);
    for (int key = 0; key < 128; ++key) EXPECT_FALSE(velmora.IsKeyVisuallyPressed(key)) << key;
  }
}

// On a laptop the lowest rows are cut off, and nothing that is tapped there may move away below the finger.
TEST(SongHands, OnASmallScreenEachTapMeetsWhatLiesThere) {
  OpenVelmora open({1366, 700, 1, "resources"});
  open.Window().Click(*open.Graphics().GetControlWithTag(9960));
  open.Window().Advance(0.1);
  SongTools& tools = static_cast<MidiSeqOverlay*>(open.Graphics().GetControlWithTag(9961))->Tools();
  const auto song = [&] { return open.velmora.Song().GetMidiSequencerProject(); };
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
      const IRECT seen = p.Timeline(*p.Find(row)).Intersection(p.lanes);
      for (int beat = 0; beat < 4; ++beat) {
        open.Window().Click(tools.model.view.time.XOf(beat + 0.5), seen.MidY());
        open.Window().Advance(0.1);
      }
      EXPECT_EQ(RowText(song(), row), "0+1 1+1 2+1 3+1");
      open.Window().Advance(0.6);
      const uint32_t third = tools.model.Song().tracks[row].items.at(2).identity;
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
  const IRECT add = p.addAudioTrack;
  for (int i = 0; i < 4; ++i) {
    open.Window().Click(add.MidX(), add.MidY());
    open.Window().Advance(0.1);
  }
  EXPECT_EQ(song().audioTracks.size(), 5u);
}

}  // namespace
}  // namespace editor
