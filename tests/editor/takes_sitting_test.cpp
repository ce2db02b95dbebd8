/*
 * Records random playing and checks that the song then plays back what was heard. A Sitting sends
 * keys, wheels, knob and pedal into a running recording and samples the sound after each step,
 * opening a new pass whenever the song jumps back. The test plays the result and asks At which
 * keys and values the latest pass over a beat allows. Last it undoes everything and weighs the
 * undo steps against the passes. Play and At rely on Record having run first.
 */
#include <gtest/gtest.h>

#include <array>
#include <bitset>
#include <map>

#include "editor/hands_on_time.h"
#include "instrument/sequencer/clip_cuts.h"
#include "instrument/synth/velmora_dsp.h"
#include "support/random.h"

namespace editor {
namespace {

using namespace velmora_seq;

// A step is 0.02 beats, the amount by which Record advances its clock, so the two have to change
// together.
constexpr int kBeat = HandsOnTime::kBeat, kStep = kBeat / 50;
constexpr double kHair = 0.06;   // beats by which window and sound may differ
constexpr size_t kMostKeys = 4;  // that sound when another one is struck: a block has eight voices
constexpr int kCutoff = BlockParamIndex(0, BlockParam::kCutoff);

using Keys = std::bitset<128>;
// The wheels come before the knob so that a loop up to kKnob moves them alone; Listen lists its
// values in this order.
enum Control { kBend, kModWheel, kKnob, kControls };

// What is heard of the first block at a moment of the song.
struct Heard {
  double beat = 0;
  Keys keys, goneOn;  // some go on since before the song's turn
  std::array<double, kControls> values{};
  std::array<bool, kControls> areHeld{};  // since then: wheels without a key, a knob for a moment
};
using Pass = std::vector<Heard>;

// Somebody records at random: keys, wheels, a knob and the pedal, in a loop or over an older clip.
class Sitting {
 public:
  explicit Sitting(int seed) : mRandom(seed) {
    hands.OpenSong();
    const IRECT& box = hands.Editor().Tools().places.Of(SongButton::kRecord);
    hands.open.Window().Click(box.MidX(), box.MidY(), {.R = true});
    hands.open.Choose("No snap");
    Project song;
    // A song without a loop is repeated whole. With a loop and end at 8, the song grows to 16
    // beats and the loop runs from 4 to 12.
    end = song.length = static_cast<float>(4 * (1 + mRandom.Below(3)));
    if (mRandom.Below(3) == 0) {
      song.length += 8;
      std::tie(song.loopStart, song.loopEnd) = std::pair(start = 4, end = 4 + end);
    }
    if (mRandom.Below(2) == 0) {
      Item clip = MakeItem(4 * static_cast<float>(mRandom.Below(2)), 4);
      // Keys come from mNext, so nothing struck later shares a pitch with this clip.
      for (float at = 0; at < 4; at += 1 + static_cast<float>(mRandom.Below(2)))
        clip.notes.push_back(MakeNote(at, 0.7f, mNext++));
      song.tracks[0].items = {clip};
    }
    EXPECT_NE(hands.Desk().UpdateMidiSequencerProject(song, 0), 0u);
    hands.Editor().Tools().transport.MoveTo(start);
    hands.Run(kBeat);
    // Undo has to stop at this prepared song, which the test compares with at the end.
    hands.open.velmora.ClearHistory();
  }

  // The clock only grows while the beat follows the loop, so holds timed by the clock can last
  // across a turn. Each round sends its events, runs a step and then listens.
  void Record(double beats, bool withKnob, bool withPedal) {
    if (withKnob) {
      hands.Desk().SetOscParamRecordActive(0, true);
      hands.Run(kBeat);
    }
    hands.Click(SongButton::kRecord);
    passes.emplace_back();
    for (double clock = 0; clock < beats; clock += 0.02) {
      const double beat = hands.Beat();
      // The exchange stands first so that mLast is renewed in every round. Going from 7.9 to 4.0
      // is a turn; a step back of a beat or less is none.
      if (beat < std::exchange(mLast, beat) - 1 && clock > 0) Turn();
      // In this span no key is struck and no control is taken up, but both may still be let go.
      mIsNearTurn = beat > end - 0.25 || beat < start + 0.05;
      Strike(clock);
      for (int control = 0; control < (withKnob ? kControls : kKnob); ++control)
        Move(static_cast<Control>(control), clock);
      if (withPedal && mRandom.Below(60) == 0) Press(!mPedal);
      hands.Run(kStep);
      Heard heard = Listen();
      heard.goneOn = mGoneOn;
      heard.areHeld = mAreHeld;
      passes.back().push_back(heard);
      // A knob held over the turn counts again once it has stayed up for more than 1.06 beats of
      // the new pass. Let go sooner, it stays marked as held until it is next taken up or the song
      // turns.
      if (mAreHeld[kKnob] && mValues[kKnob] != 0 && beat > start + 1 + kHair) MeanTheBeginning();
    }
    hands.Click(SongButton::kPlay);
    // This must be read before LetGo, which sets the controls to 0.
    for (int control = 0; control < kControls; ++control) wereUp[control] = mValues[control] != 0;
    LetGo();
  }
  // Samples one round until the beat no longer grows. The sample that shows this belongs to the
  // next round and is dropped.
  Pass Play() {
    Pass pass;
    hands.Click(SongButton::kPlay);
    do {
      hands.Run(kStep);
      pass.push_back(Listen());
    } while (pass.size() < 2 || pass.back().beat > pass[pass.size() - 2].beat);
    pass.pop_back();
    hands.Click(SongButton::kPlay);
    hands.Run(kBeat);
    return pass;
  }

  HandsOnTime hands;
  std::vector<Pass> passes;
  double start = 0, end = 0;
  std::array<bool, kControls> wereUp{};  // when the recording ended
  size_t turnsWithKnob = 0;              // that it was held over

 private:
  void Send(const iplug::IMidiMsg& msg) { hands.Send(msg, hands.now); }
  Heard Listen() {
    const auto& block = hands.open.velmora.Block(0);
    return {.beat = hands.Beat(),
            .keys = block.HeldNotes(),
            .values = {block.mPitchBendValue, block.mModWheelValue,
                       hands.open.velmora.GetParam(kCutoff)->GetNormalized()}};
  }
  // mGoneOn is never cleared. It needn't be, as a key that sounded across a turn is not struck
  // again.
  void Turn() {
    passes.emplace_back();
    turnsWithKnob += mValues[kKnob] != 0;
    for (int control = 0; control < kControls; ++control) mAreHeld[control] = mValues[control] != 0;
    mGoneOn |= Listen().keys;
  }
  // A knob that is let go earlier was only let go late.
  void MeanTheBeginning() {
    mAreHeld[kKnob] = false;
    for (Heard& heard : passes.back()) heard.areHeld[kKnob] = false;
  }
  // Releases the keys that are due, then strikes a new one in about one of 40 steps and holds it
  // for 0.1 to 2.1 beats.
  void Strike(double clock) {
    std::erase_if(mHeld, [&](const auto& its) {
      if (clock < its.second) return false;
      Send(iplug::IMidiMsg::NoteOff(its.first));
      return true;
    });
    if (mNext > 127 || mIsNearTurn || mRandom.Below(40) > 0 || Listen().keys.count() > kMostKeys) return;
    mHeld[mNext] = clock + 0.1 + 2 * mRandom.Uniform();
    Send(iplug::IMidiMsg::NoteOn(mNext++, 100));
    mAreHeld[kBend] = mAreHeld[kModWheel] = false;
  }
  // A control that is up falls when its time is over; one that is down rests for more than 0.3
  // beats first. New values lie between 0.25 and 0.75, so they never collide with 0, which stands
  // for let go.
  void Move(Control control, double clock) {
    const bool isUp = mValues[control] != 0;
    if (isUp ? clock > mUntil[control]
             : clock > mUntil[control] + 0.3 && !mIsNearTurn && mRandom.Below(120) == 0) {
      Set(control, isUp ? 0 : 0.25 + 0.5 * mRandom.Uniform());
      if (!isUp) mUntil[control] = clock + 0.5 + 5 * mRandom.Uniform();
      if (!isUp) mAreHeld[control] = false;
    }
  }
  void Set(Control control, double to) {
    mValues[control] = to;
    if (control == kBend) return Send(iplug::IMidiMsg::PitchWheel(to));
    if (control == kModWheel)
      return Send(iplug::IMidiMsg::ControlChange(iplug::IMidiMsg::kModWheel, static_cast<int>(127 * to)));
    // Letting go of the knob ends the gesture without sending a value, whereas the wheels do send
    // 0.
    if (to == 0) return hands.open.velmora.EndInformHostOfParamChangeFromUI(kCutoff);
    hands.open.velmora.BeginInformHostOfParamChangeFromUI(kCutoff);
    hands.open.velmora.SendParameterValueFromUI(kCutoff, to);
  }
  void Press(bool down) {
    mPedal = down;
    Send(iplug::IMidiMsg::ControlChange(iplug::IMidiMsg::kSustain, down ? 127 : 0));
  }
  void LetGo() {
    for (const auto& [key, until] : mHeld) Send(iplug::IMidiMsg::NoteOff(key));
    if (mPedal) Press(false);
    hands.Run(kBeat / 4);
    for (int control = 0; control < kControls; ++control)
      if (mValues[control] != 0) Set(static_cast<Control>(control), 0);
    hands.Desk().SetOscParamRecordActive(0, false);
    hands.Run(kBeat);
  }

  Random mRandom;
  double mLast = 0;
  int mNext = 1;                // each key is struck once
  std::map<int, double> mHeld;  // keys, and until when
  Keys mGoneOn;
  std::array<double, kControls> mValues{}, mUntil{};
  std::array<bool, kControls> mAreHeld{};
  bool mPedal = false, mIsNearTurn = false;
};

std::string Names(const Keys& keys) {
  std::string text;
  for (int key = 0; key < 128; ++key)
    if (keys[key]) text += std::to_string(key) + " ";
  return text;
}

// What was heard around a beat in the last pass that came there.
struct Expected {
  Keys all, any;  // keys that must and may sound
  std::array<double, kControls> low, high;
  std::array<bool, kControls> areFree{};
};
Expected At(const Sitting& sitting, const Project& song, double beat) {
  const Pass* last = nullptr;
  Expected its{Keys().set(), {}, {2, 2, 2}, {-2, -2, -2}};
  // The latest pass that reaches past this beat wins. If the recording stopped at beat 3, beat 5
  // is judged by the pass before.
  for (const Pass& pass : sitting.passes)
    if (!pass.empty() && pass.back().beat > beat + kHair && pass.front().beat < beat + kHair) last = &pass;
  for (const Pass& pass : sitting.passes) {
    for (const Heard& heard : pass) {
      if (std::fabs(heard.beat - beat) > kHair) continue;
      // A key heard in any pass may sound, but only the last pass requires keys and sets the range
      // of values.
      its.any |= heard.keys;
      if (&pass != last) continue;
      its.all &= heard.keys & ~heard.goneOn;
      for (int control = 0; control < kControls; ++control) {
        its.low[control] = std::min(its.low[control], heard.values[control]);
        its.high[control] = std::max(its.high[control], heard.values[control]);
        its.areFree[control] |=
            heard.areHeld[control] || (last != &sitting.passes.back() && sitting.wereUp[control]);
      }
    }
  }
  // No pass covers this beat, so nothing is required and everything is allowed.
  if (!last) its = {{}, Keys().set(), {-2, -2, -2}, {2, 2, 2}};
  // A clip begins and ends with a bar. Its first note, if that came a hair early, is as long as it was
  // struck; its last one may ring on.
  for (const Item& clip : song.tracks[0].items) {
    const bool isBefore = beat > clip.start - kBeside - kHair && beat < clip.start + kHair;
    const bool isBehind = beat > EndOf(clip) - kHair && beat < EndOf(clip) + 1 + kHair;
    for (const Note& note : clip.notes) {
      const bool isFirst = note.start == 0;
      if (isBehind || (isBefore && isFirst)) its.all[note.pitch] = false;
      if (isFirst && std::fabs(clip.start + note.length - beat) < kBeside + kHair) its.any[note.pitch] = true;
    }
  }
  return its;
}

TEST(TakesSitting, PlayPlaysWhatWasHeardAndEachUndoTakesAPass) {
  // Seeds 10 and 22 have both knob and pedal. The length is drawn from a generator of its own, so
  // it uses up none of the sitting's draws. With 8 beats to repeat, 1.3 rounds record 10.7 beats.
  for (int seed = 0; seed < 30; ++seed) {
    SCOPED_TRACE("seed " + std::to_string(seed));
    Sitting sitting(seed);
    const Project before = sitting.hands.Song();
    const double rounds = 2.6 * Random(seed + 1000).Uniform();
    sitting.Record(rounds * (sitting.end - sitting.start) + 0.3, seed % 3 == 1, seed % 4 == 2);
    const Project song = sitting.hands.Song();
    for (const Heard& now : sitting.Play()) {
      const Expected its = At(sitting, song, now.beat);
      ASSERT_TRUE((now.keys & ~its.any).none() && (its.all & ~now.keys).none())
          << "at " << now.beat << ": " << Names(now.keys) << "were " << Names(its.all) << "to "
          << Names(its.any);
      for (int control = 0; control < kControls; ++control) {
        if (its.areFree[control]) continue;
        ASSERT_GT(now.values[control], its.low[control] - 0.02) << control << " at " << now.beat;
        ASSERT_LT(now.values[control], its.high[control] + 0.02) << control << " at " << now.beat;
      }
    }
    size_t steps = 0, empty = 0;
    // The exchange hands back the song from before this undo while storing the one after it; if
    // both are equal, the step was empty.
    for (Project last = song; sitting.hands.open.velmora.UndoParamChange(); ++steps) {
      sitting.hands.Run(kStep);
      empty += Equal(std::exchange(last, sitting.hands.Song()), sitting.hands.Song(), false);
    }
    EXPECT_LE(empty, sitting.turnsWithKnob + sitting.wereUp[kKnob])
        << "a knob that was let go after a pass is a step of its own";
    EXPECT_LE(steps - empty, sitting.passes.size());
    EXPECT_TRUE(Equal(sitting.hands.Song(), before, false));
  }
}

}  // namespace
}  // namespace editor
