/*
 * Plays the touch keyboard card with numbered fingers and checks the notes it sends and the edits
 * it makes to key splits. The fixture puts the card in a stack, opens it and finds the piano among
 * the window's controls. Notes are read from the fake keys, whose Played() gives what has come
 * since the last call, so each check also clears the way for the next. Edits are read from the
 * host, which counts their beginnings and ends.
 */
#include "editor/cards/touch_keyboard.h"

#include <gtest/gtest.h>

#include "controls/card_stack.h"
#include "controls/test_window.h"
#include "editor/fake_keys.h"
#include "instrument/numbers/block_params.h"

namespace editor {
namespace {

using P = BlockParam;

// Counts the steps back that edits would make.
class SplitHost final : public TestHost {
 public:
  SplitHost() : TestHost(8 * P::kCount) {
    for (int b = 0; b < 8; ++b) {
      GetParam(NumberOf(b, P::kSplitOn))->InitBool("Split On", false);
      GetParam(NumberOf(b, P::kSplitLow))->InitInt("Split Low", 0, 0, 127);
      GetParam(NumberOf(b, P::kSplitHigh))->InitInt("Split High", 127, 0, 127);
    }
  }
  const ParamMap& Params() const override {
    static constexpr ParamMap kParams(P::kCount);
    return kParams;
  }
  // Each begin must be matched by an end: open tells how many edits are still under way, and steps
  // how many were finished.
  void BeginInformHostOfParamChangeFromUI(int) override { ++open; }
  void EndInformHostOfParamChangeFromUI(int) override {
    --open;
    ++steps;
  }
  // Sets the values directly, without begin and end, so preparing a split adds nothing to steps.
  void Split(int block, int low, int high) {
    GetParam(NumberOf(block, P::kSplitOn))->Set(1);
    GetParam(NumberOf(block, P::kSplitLow))->Set(low);
    GetParam(NumberOf(block, P::kSplitHigh))->Set(high);
  }
  std::string SplitOf(int block) const {
    return std::to_string(GetParam(NumberOf(block, P::kSplitLow))->Int()) + "-" +
           std::to_string(GetParam(NumberOf(block, P::kSplitHigh))->Int());
  }
  int open = 0, steps = 0;
};

class TouchKeyboard : public testing::Test {
 protected:
  // The card is hidden first so that it is the stack that brings it up, as closing through the
  // stack is tested too.
  TouchKeyboard() {
    host.Open(card);
    stack.Add(CardId::kBigKeys, *card, {});
    card->Hide(true);
    card->Place({0, 100, 800, 600});
    stack.Open(CardId::kBigKeys);
    for (int i = 0; i < host.Graphics()->NControls(); ++i) {
      if (auto* keys = dynamic_cast<TouchKeys*>(host.Graphics()->GetControl(i))) piano = keys;
    }
    host.Window().Advance(0.02);
  }
  void Press(float x, float y, uint64_t finger) { host.Window().Press(x, y, {.L = true, .touch = finger}); }
  void Slide(float x, float y, uint64_t finger) { host.Window().MoveTo(x, y, {.L = true, .touch = finger}); }
  void Lift(uint64_t finger) { host.Window().Release({.L = true, .touch = finger}); }
  float X(int note) const { return piano->GetKeyRECT(note).MidX(); }

  FakeKeys keys;
  SplitHost host;
  CardStack stack;
  // Built from host and keys, so it has to be declared after both.
  MobilePianoRollOverlay* card = new MobilePianoRollOverlay(host, keys);
  TouchKeys* piano = nullptr;
};

TEST_F(TouchKeyboard, ANoteEndsALittleAfterItsLastFinger) {
  Press(X(60), 590, 1);
  Press(X(60), 590, 2);
  EXPECT_EQ(keys.Played(), "+60:127 ");
  Lift(1);
  host.Window().Advance(0.1);
  EXPECT_EQ(keys.Played(), "") << "another one holds it";
  Lift(2);
  EXPECT_EQ(keys.Played(), "");
  Press(X(62), 590, 1);
  // The end of 60 is due only now, after 62 has begun, which is why the two join without a gap.
  host.Window().Advance(0.05);
  EXPECT_EQ(keys.Played(), "+62:127 -60 ") << "without a gap";
  Lift(1);
  // No time has passed since the lift, so the old note is still sounding and has to end before the
  // new one starts.
  Press(X(62), 590, 1);
  EXPECT_EQ(keys.Played(), "-62 +62:127 ") << "struck again";
}

TEST_F(TouchKeyboard, ClosingEndsAllThatFingersDo) {
  Press(X(60), 590, 1);
  Press(X(64), 590, 2);
  // Note 64 has lost its finger but not yet ended, so closing has to end it along with the held
  // 60.
  Lift(2);
  keys.mode.recordsChord = true;
  keys.Played();
  stack.Close(CardId::kBigKeys);
  EXPECT_EQ(keys.Played(), "-60 -64 ");
  EXPECT_FALSE(keys.mode.recordsChord);
  // Lifting a finger after the close must not end its note a second time.
  Lift(1);
  EXPECT_EQ(keys.Played(), "");
}

TEST_F(TouchKeyboard, ASplitIsMovedInOneStepAndStopsAtTheEnds) {
  host.Split(0, 48, 52);
  host.Split(1, 50, 70);  // overlaps: lies below
  host.Window().Advance(0.05);
  const float lane = piano->GetRECT().T + 8;
  // Taken at 50 and let go at 55, the split moves by 5: 48-52 becomes 53-57.
  Press(X(50), lane, 1);
  Press(X(59), 590, 2);  // meanwhile somebody plays
  Slide(X(53), lane, 1);
  Slide(X(55), lane, 1);
  EXPECT_EQ(host.SplitOf(0), "53-57");
  Lift(1);
  EXPECT_EQ(host.steps, 1);
  EXPECT_EQ(keys.Played(), "+59:127 ");
  host.Window().Advance(0.02);
  // Near the right edge of key 57 it is the upper end that is taken. Pulled to 48, it would pass
  // the lower end and stops at 53.
  Press(piano->GetKeyRECT(57).R - 2, lane, 1);
  Slide(X(48), lane, 1);
  EXPECT_EQ(host.SplitOf(0), "53-53") << "an end stops at the other one";
  stack.Close(CardId::kBigKeys);
  // The finger is still down, so it is the closing that has to finish the edit.
  EXPECT_EQ(host.open, 0);
}

}  // namespace
}  // namespace editor
