/*
 * Checks that a line drawn in the song does to its knob, or to the pitch bend, what it shows.
 * HandsOnLines holds a window whose song has lines on track 0 and on the global track. Step() does
 * one random thing to them by hand, then Compare() plays from random beats and holds each line
 * against the knob it moves. The knobs as they were before playing are what the hand has left, and
 * they must be back when the song stops.
 */
#include <gtest/gtest.h>

#include <random>

#include "editor/open_window.h"
#include "editor/song/lane_places.h"
#include "editor/song/midi_seq_overlay.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/sequencer/automation.h"
#include "instrument/sequencer/songs.h"
#include "instrument/synth/velmora_dsp.h"

// What hands do with the lines of a song, in the whole window.
namespace editor {
namespace {

using namespace velmora_seq;

// Also the length of the arrays in Process(), so no more frames than this may be asked for.
constexpr int kFrames = 32;

class HandsOnLines {
 public:
  explicit HandsOnLines(unsigned seed) : mRandom(seed) {
    velmora.SetSampleRate(48000);
    velmora.SetBlockSize(kFrames);
    velmora.OnReset();
    Project song;
    // The same 32 beats are given to Evaluate() and used as the end of the loop below, so they
    // have to change together.
    song.length = 32;
    for (const int row : kRows) song.tracks[row].lanesShown = true;
    // A bend of 0.5 means none, as Bend() makes 2 * 0.5 - 1 = 0 of it. Both rows get a bend line,
    // so that CompareLine() has two that compete.
    song.tracks[0].envelopes = {
        MakeEnvelope(BlockParamIndex(0, BlockParam::kCutoff), {{0, 0.5f}, {32, 0.5f}}),
        MakeEnvelope(kTargetPitchBend, {{0, 0.5f}, {5, 0.9f}, {7, 0.5f}})};
    song.tracks[kGlobalTrack].envelopes = {
        MakeEnvelope(GlobalParam::kMacro, {{0, 0}, {9, 1}, {20, 0.5f}}),
        MakeEnvelope(kTargetPitchBend, {{0, 0.5f}, {6, 0.2f}, {20, 0.5f}})};
    EXPECT_NE(velmora.Song().UpdateMidiSequencerProject(song, 0), 0u);
    open.Window().Click(*open.Graphics().GetControlWithTag(Tag::kSong));
    Live();
  }

  void Step() {
    // A menu or dialog from the step before would take the input meant for the lines.
    while (open.Graphics().IsDialogOpen() || open.Graphics().IsMenuOpen())
      open.Window().Key(iplug::kVK_ESCAPE), Live();
    const RowPlace& row = *Tools().places.Find(kRows[Below(2)]);
    // A row without lanes counts as one here, since Below(0) would divide by zero.
    const LanePlaces lane(Tools().places, row, Below(std::max(row.lanes, 1)));
    const IRECT body = lane.body.Intersection(Tools().places.lanes);
    const auto x = [&] { return body.L + body.W() * static_cast<float>(Below(1000)) / 1000; };
    // Only nine heights, 0 to 1 in eighths, so points often meet the same level. A draw of 4 gives
    // 0.5, where the cutoff line begins.
    const auto y = [&] { return lane.YOf(static_cast<float>(Below(9)) / 8); };
    // Pasting has three of the 16 draws, undo and free drags two each, the others one. Every case
    // returns right after its action, because `row` refers to places that the action may lay out
    // anew.
    switch (Below(16)) {
      case 0:
        return Click(lane.Of(LaneButton::kDraw));
      case 1:
        return Click(lane.Of(LaneButton::kShape));
      case 2:
        return Click(Tools().places.Button(row, HeaderButton::kMute));
      case 3: {
        const IRECT& ruler = Tools().places.ruler;
        return Click(IRECT::Around(x(), ruler.B - 5, 2, 2));
      }
      case 4:
      case 5:
        velmora.UndoParamChange();
        return Live();
      case 6:
        velmora.RedoParamChange();
        return Live();
      case 7:
      case 8:
      case 9:
        return Press(SongButton::kPaste);
      case 10:
        return Press(SongButton::kCopy);
      case 11:
        open.Window().Key(iplug::kVK_DELETE);
        return Live();
      case 12:
        return Click(IRECT::Around(x(), y(), 2, 2));
      case 13:
        return Reload();
      default:  // a line, a frame, or whatever lies there
        open.Window().Press(x(), y());
        if (Below(2)) Live(0.3);
        // One to four moves. The comma keeps Live() inside the loop, so time passes after each of
        // them.
        for (int i = Below(4); i >= 0; --i) open.Window().MoveTo(x(), y()), Live();
        open.Window().Release();
        return Live(0.5);
    }
  }

  // At some places, and over the end of a loop.
  void Compare() {
    const Project& song = Tools().model.Song();
    const bool loops = Below(2);
    std::vector<double> hand;  // where it has left the knobs
    // Has to be read before the song starts, since its lines move the same knobs.
    for (int i = 0; i < velmora.ParamCount(); ++i) hand.push_back(velmora.GetParam(i)->Value());
    for (int i = 0; i < 4; ++i) {
      const double beat = static_cast<double>(Below(31000)) / 1000;
      // A loop ends 0.01 beats after the start, so that the slices run over its end. At 120 beats
      // a minute that is 5 ms, while the 16 slices last 15 * 33 + 1 = 496 frames, about 10 ms.
      velmora.Song().SetMidiSequencerTransportLoop(loops ? std::max(beat - 2, 0.0) : 0,
                                                   loops ? beat + 0.01 : 32);
      velmora.Song().SetMidiSequencerTransport(true, beat);
      for (int slice = 0; slice < (loops ? 16 : 2); ++slice) {
        if (slice > 0) Process(kFrames);
        // Read before the single frame is processed, so it is the position of just that frame.
        // Taken after it, or with a whole buffer, the line would be asked at another place than
        // the knob was set for.
        at = velmora.Song().mSequencer.transport.Now().position;
        Process(1);
        for (const int row : kRows) {
          for (const AutomationEnvelope& lane : LanesOf(song, row)) {
            // A line that is muted, bypassed or without points must leave its knob where the hand
            // put it. Targets below 0, such as the pitch bend, have no knob to look at.
            if (!song.tracks[row].muted && !lane.bypass && !lane.points.empty()) {
              CompareLine(song, lane);
            } else if (lane.target >= 0) {
              EXPECT_EQ(velmora.GetParam(lane.target)->Value(), hand[lane.target])
                  << lane.name << " at " << at;
            }
          }
        }
      }
      velmora.Song().SetMidiSequencerTransport(false, 0);
      Process(1);
      // Exactly equal, not merely near: playing must leave no trace in any parameter.
      for (int i = 0; i < velmora.ParamCount(); ++i) EXPECT_EQ(velmora.GetParam(i)->Value(), hand[i]) << i;
    }
  }

  OpenVelmora open;
  // Refers into `open`, which therefore has to be declared before it.
  Velmora& velmora = open.velmora;
  double at = 0;

 private:
  static constexpr int kRows[] = {0, kGlobalTrack};

  int Below(int most) { return static_cast<int>(mRandom() % static_cast<unsigned>(most)); }
  SongTools& Tools() {
    return static_cast<MidiSeqOverlay*>(open.Graphics().GetControlWithTag(Tag::kSongCard))->Tools();
  }
  void Live(double seconds = 0.03) {
    velmora.IdleTick();
    open.Window().Advance(seconds);
  }
  void Click(const IRECT& box) {
    open.Window().Click(box.MidX(), box.MidY());
    // The long pause keeps two clicks on one spot from becoming a double click.
    Live(0.5);
  }
  void Press(SongButton button) { Click(Tools().places.Of(button)); }
  // The sound is thrown away, as only the knobs and bends are looked at.
  void Process(int frames) {
    double samples[2][kFrames];
    double* out[] = {samples[0], samples[1]};
    velmora.ProcessBlock(nullptr, out, frames);
  }
  void Reload() {
    iplug::IByteChunk saved;
    ASSERT_TRUE(velmora.SerializeState(saved));
    // The position after reading must be the size of what was saved, so nothing is left unread. A
    // failed ASSERT leaves only this method; the test sees it through HasFailure().
    ASSERT_EQ(velmora.UnserializeState(saved, 0), saved.Size());
    velmora.OnRestoreState();
    Live();
  }
  // Turns 0 to 1 into -1 to 1, so 0.9 becomes 0.8. Without a line there is no bend.
  static double Bend(const AutomationEnvelope* lane, double beat) {
    return lane ? 2 * lane->Evaluate(static_cast<float>(beat), 32) - 1 : 0;
  }
  // The first bend line that acts, or null. The pointer leads into the track, so it holds only as
  // long as the song isn't changed.
  static const AutomationEnvelope* BendOf(const Track& track) {
    if (track.muted) return nullptr;
    const auto& lanes = track.envelopes;
    const auto its = std::find_if(lanes.begin(), lanes.end(), [](const AutomationEnvelope& lane) {
      return lane.target == kTargetPitchBend && !lane.bypass && !lane.points.empty();
    });
    return its == lanes.end() ? nullptr : &*its;
  }
  void CompareLine(const Project& song, const AutomationEnvelope& lane) {
    const auto beat = static_cast<float>(at);
    if (lane.target >= 0) {
      const iplug::IParam& knob = *velmora.GetParam(lane.target);
      // The line's value goes through the knob's own range and steps, so a knob with few positions
      // is compared at the one it can take. The comparison is made from 0 to 1, which gives one
      // tolerance for all ranges.
      const double wanted =
          knob.Constrain(knob.FromNormalized(std::clamp(lane.Evaluate(beat, 32), 0.f, 1.f)));
      EXPECT_NEAR(knob.GetNormalized(), knob.ToNormalized(wanted), 1e-4) << lane.name << " at " << at;
      return;
    }
    // The stronger of the two bends wins on block 0, whatever its sign: 0.3 of its own against
    // -0.6 for all gives -0.6. With equal strength its own stays. Block 1 has to follow the global
    // line alone.
    const double own = Bend(BendOf(song.tracks[0]), at), all = Bend(BendOf(song.tracks[kGlobalTrack]), at);
    EXPECT_NEAR(velmora.Block(0).mPitchBendValue, std::fabs(all) > std::fabs(own) ? all : own, 1e-4) << at;
    EXPECT_NEAR(velmora.Block(1).mPitchBendValue, all, 1e-4) << at;
  }

  std::mt19937 mRandom;
};

// More of them, and others each time: --gtest_shuffle --gtest_repeat=N.
TEST(SongLines, EachLineInSightIsWhatItsKnobDoes) {
  const auto seed = static_cast<unsigned>(testing::UnitTest::GetInstance()->random_seed());
  SCOPED_TRACE(seed);
  HandsOnLines hands(seed);
  // Stops after the first step that fails, since later ones would only repeat what it broke.
  for (int step = 0; step < 200 && !testing::Test::HasFailure(); ++step) {
    SCOPED_TRACE(step);
    hands.Step();
    hands.Compare();
  }
}

}  // namespace
}  // namespace editor
