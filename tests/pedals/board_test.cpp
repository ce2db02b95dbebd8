/*
 * Moves pedals about an 800 x 600 headless window with a simulated hand and checks the order that
 * results. The board reads and writes that order through an Order, which keeps the stages and
 * counts the calls that change them, so a move can be told from a gesture without effect. A
 * typical test sets the stages, opens the board, takes a pedal by its title, carries it with
 * pauses on the window's clock, releases it and compares. One test asks BoardPlaces for its
 * geometry without opening a board. The random tests have fixed seeds, so their runs repeat.
 */
#include "pedals/board.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numeric>
#include <random>

#include "controls/test_window.h"
#include "pedals/pedal_body.h"
#include "pedals/pedal_edits.h"
#include "pedals/pedal_table.h"
#include "pedals/routing_slot.h"

namespace pedals {
namespace {

constexpr int kParams = 3503;

// Holds the order that the board shows. Stages() hands out the very member that Arrange()
// overwrites, so a test can also assign it directly, as somebody beside the board would; that
// doesn't count in changes.
struct Order final : PedalServices {
  FXStages stages = kDefaultFXStages;
  int changes = 0;
  const FXStages& Stages() const override { return stages; }
  void Arrange(const FXStages& changed) override {
    stages = changed;
    ++changes;
  }
};

std::vector<int> TenPedals() {
  std::vector<int> slots(10);
  std::iota(slots.begin(), slots.end(), 0);
  return slots;
}
std::vector<int> AllPedals() {
  std::vector<int> slots = TenPedals();
  // The copies come before the volume slots although their numbers are higher, so the list isn't
  // ascending.
  for (int slot = kFirstCopySlot; slot < kFXSlots; ++slot) slots.push_back(slot);
  for (int slot = kFirstVolumeSlot; slot < kFirstCopySlot; ++slot) slots.push_back(slot);
  return slots;
}

// A board of 800 x 600, and the hand over it.
struct BoardTest : testing::Test {
  void Open(BoardSetup setup) {
    board = new FXOverlay(host, order, std::move(setup));
    host.Open(board);
    board->Place(host.Graphics()->GetBounds());
    // A second on the window's clock passes before a test reads where things are.
    host.Window().Advance(1);
  }
  HeadlessWindow& Hand() { return host.Window(); }

  // Skips hidden bodies, so null means that the pedal isn't to be seen, for example because it
  // lies beyond the edge. Look it up again after each move rather than keep its box.
  FXPedalBody* Body(int slot) const {
    for (int i = 0; i < host.Graphics()->NControls(); ++i) {
      auto* body = dynamic_cast<FXPedalBody*>(host.Graphics()->GetControl(i));
      if (body && !body->IsHidden() && body->Slot() == slot) return body;
    }
    return nullptr;
  }
  // By its title.
  void Take(int slot) {
    // The pedal must be visible, since Body() gives null otherwise.
    const IRECT& box = Body(slot)->GetRECT();
    Hand().Press(box.MidX(), box.T + 12);
  }
  void CarryTo(float x, float y) {
    Hand().MoveTo(x, y);
    // The pause is part of the gesture: what the board does while a pedal is held, such as
    // scrolling at the edge, needs time to pass.
    Hand().Advance(0.5);
  }

  TestHost host{kParams};
  Order order;
  FXOverlay* board = nullptr;
};

TEST_F(BoardTest, APedalGoesBetweenOthersBelowOneAndToTheShelf) {
  // An inner list is a column from top to bottom, and the columns run from left to right.
  order.stages = {{0}, {1}};
  Open({.slots = AllPedals()});
  EXPECT_GT(Body(1)->GetRECT().L, Body(0)->GetRECT().R);

  Take(1);
  CarryTo(600, 300);
  CarryTo(Body(0)->GetRECT().MidX(), Body(0)->GetRECT().T - 5);  // above the first one: side by side with it
  Hand().Release();
  ASSERT_EQ(order.stages, (FXStages{{1, 0}}));
  Hand().Advance(1);

  Take(1);
  // Ten from the right border is past the last column, so the pedal gets a stage of its own there.
  CarryTo(790, 200);
  Hand().Release();
  ASSERT_EQ(order.stages, (FXStages{{0}, {1}}));
  Hand().Advance(1);

  Take(0);
  // At 580 the hand is over the shelf. The pedal leaves the order, and its emptied stage goes with
  // it.
  CarryTo(300, 580);
  Hand().Release();
  EXPECT_EQ(order.stages, (FXStages{{1}}));
  // Three drops, three changes: a board that arranged on the way would count more.
  EXPECT_EQ(order.changes, 3);
}

TEST_F(BoardTest, WhatEndsWhereItBeganChangesNothing) {
  order.stages = {{0}, {1}, {2}};
  Open({.slots = AllPedals()});
  Take(0);
  Hand().Release();  // only a click
  Take(0);
  CarryTo(Body(0)->GetRECT().MidX() + 5, 60);
  Hand().Release();
  Hand().Press(60, 580);  // trembles over the shelf
  Hand().MoveTo(66, 578);
  Hand().Release();
  EXPECT_EQ(order.changes, 0);

  // An undo comes while it is in the hand: the rest of the press does nothing.
  Take(0);
  CarryTo(790, 200);
  // Slot 0 is a pedal like others, so an empty hand is -1.
  EXPECT_EQ(board->Carried(), 0);
  board->FinishEdits();
  CarryTo(780, 210);
  EXPECT_EQ(board->Carried(), -1);
  Hand().Release();
  EXPECT_EQ(order.changes, 0);
}

TEST_F(BoardTest, OthersMayChangeTheOrderAndTurnThePage) {
  order.stages = {{9}};
  Open({.slots = AllPedals()});
  const auto shown = [this](int param) {
    for (int i = 0; i < host.Graphics()->NControls(); ++i) {
      const IControl& control = *host.Graphics()->GetControl(i);
      if (control.GetParamIdx() == FXParamNumber(9, param) && !control.IsHidden()) return true;
    }
    return false;
  };
  EXPECT_TRUE(shown(1) && !shown(0));  // size, not decay
  // The page is a parameter too. It is set without telling the board, which has to notice by
  // itself within a tenth of a second, as it must with the order below.
  host.GetParam(PageParamOf(9))->Set(1);
  Hand().Advance(0.1);
  EXPECT_TRUE(shown(0) && !shown(1));
  order.stages = {{8}};
  Hand().Advance(0.1);
  EXPECT_TRUE(Body(8) && !Body(9));
}

TEST_F(BoardTest, ASendSwitchesWithAClickAndNeverFallsPastThePedal) {
  order.stages = {{0}};
  Open({.slots = AllPedals()});
  const int param = FXSendParamNumber(0, 2), mix = MixParamOf(0);
  host.GetParam(mix)->InitDouble("Mix", 0, 0, 100, 0.1);
  host.GetParam(param)->Set(0);
  IControl* send = nullptr;
  for (int i = 0; i < host.Graphics()->NControls(); ++i) {
    if (host.Graphics()->GetControl(i)->GetParamIdx() == param) send = host.Graphics()->GetControl(i);
  }
  const float x = send->GetRECT().MidX(), y = send->GetRECT().MidY();
  Hand().Press(x, y);
  // Two pixels off is still a click: the send goes fully on, and the mix, which stood at 0, goes
  // to 50.
  Hand().MoveTo(x + 2, y - 2);
  Hand().Release();
  EXPECT_EQ(host.Value(param), 1);
  EXPECT_EQ(host.Value(mix), 50);
  Hand().Advance(1);
  Hand().Press(x, y);
  Hand().MoveTo(x, y + 100);
  // Far below the pedal the value stops at 0.01, not 0, so pulling down doesn't switch the send
  // off.
  Hand().MoveTo(x, y + 400);
  EXPECT_DOUBLE_EQ(host.Value(param), 0.01);
  Hand().Release();
  EXPECT_DOUBLE_EQ(host.Value(param), 0.01);
}

// As the effect has it.
TEST_F(BoardTest, TenPedalsWithoutSendsAndCloseBox) {
  BoardSetup setup{.slots = TenPedals(), .hasSends = false, .closes = false, .dragsAnywhere = true};
  setup.measures.gap = 20;
  setup.measures.shelfWidth = 225;
  order.stages = {{0}, {1}};
  Open(std::move(setup));
  for (int i = 0; i < host.Graphics()->NControls(); ++i)
    EXPECT_FALSE(dynamic_cast<FXRoutingMatrixSlot*>(host.Graphics()->GetControl(i)));
  // The upper right corner, which must do nothing here as closes is false.
  Hand().Click(770, 26);
  EXPECT_FALSE(board->IsHidden());
  const IRECT box = Body(0)->GetRECT();
  Hand().Press(box.MidX(), box.B - 30);  // below the knobs
  CarryTo(790, 200);
  Hand().Release();
  EXPECT_EQ(order.stages, (FXStages{{1}, {0}}));
  // With 0 and 1 on the board, the shelf begins with slot 2. Dropped at the left border, it
  // becomes the first stage.
  Hand().Press(100, 580);  // the first one on the shelf
  CarryTo(5, 200);
  Hand().Release();
  EXPECT_EQ(order.stages, (FXStages{{2}, {1}, {0}}));
}

TEST_F(BoardTest, HeldAtTheEdgeAPedalBringsWhatLiesBeyond) {
  order.stages = {{0}, {1}, {2}, {3}, {4}, {5}};
  Open({.slots = AllPedals()});
  EXPECT_FALSE(Body(5));
  Take(0);
  CarryTo(500, 300);
  // Six halts of half a second, four pixels from the border: three seconds for the board to
  // scroll.
  for (int i = 0; i < 6; ++i) CarryTo(796, 300);
  ASSERT_TRUE(Body(5));
  CarryTo(Body(5)->GetRECT().R + 6, 300);
  Hand().Release();
  EXPECT_EQ(order.stages, (FXStages{{1}, {2}, {3}, {4}, {5}, {0}}));
}

// Whoever pulls a pedal to a place that he has seen before he took it finds it there, on the boards of both
// products: between two columns at the height of their titles, above a column, and below it.
TEST_F(BoardTest, APedalLandsWhereOneHasAimedBeforeItWasLifted) {
  BoardMeasures ofEffect;
  ofEffect.gap = 20;
  ofEffect.near = 36;
  std::mt19937 random(3);
  // Includes the upper end: upTo(4) gives 0 to 4.
  const auto upTo = [&random](int most) {
    return static_cast<int>(random() % static_cast<unsigned>(most + 1));
  };
  for (int i = 0; i < 500; ++i) {
    const BoardMeasures measures = i % 2 ? ofEffect : BoardMeasures{};
    // One to five columns. The loop below counts down to 0 inclusive, so each gets one to three
    // pedals, numbered on without gaps or doubles.
    FXStages stages(static_cast<size_t>(1 + upTo(4)));
    int slot = 0;
    for (std::vector<int>& stage : stages) {
      for (int row = upTo(2); row >= 0; --row) stage.push_back(slot++);
    }
    const BoardPlaces places(measures, stages, static_cast<float>(500 + upTo(1500)), 600);
    for (int stage = 0; stage < std::ssize(stages); ++stage) {
      const auto boxOf = [&](int its) {
        for (const BoardPlaces::Pedal& pedal : places.Pedals()) {
          if (pedal.slot == its) return pedal.box;
        }
        return IRECT{};
      };
      const std::vector<int>& column = stages[static_cast<size_t>(stage)];
      const IRECT first = boxOf(column.front()), last = boxOf(column.back());
      const float title = first.T + 12, half = measures.gap / 2;
      // A row of -1 asks for a new column at that index; otherwise the pedal joins the column at
      // that row. With two pedals in column 1, the places are {1, -1} to the left, {2, -1} to the
      // right, {1, 0} above and {1, 2} below.
      EXPECT_EQ(places.FindPlace(first.L - half, title), (FXPlace{stage, -1}));
      EXPECT_EQ(places.FindPlace(first.R + half, title), (FXPlace{stage + 1, -1}));
      EXPECT_EQ(places.FindPlace(first.MidX(), first.T - half), (FXPlace{stage, 0}));
      EXPECT_EQ(places.FindPlace(last.MidX(), last.B + half),
                (FXPlace{stage, static_cast<int>(column.size())}));
      EXPECT_EQ(places.FindPlace(first.MidX(), first.MidY()), FXPlace{}) << "on a pedal: nowhere";
      // The neighbours make a little room, and nothing else moves.
      const BoardPlaces carried(measures, stages, 1000, 600, {stage, -1});
      const BoardPlaces still(measures, stages, 1000, 600);
      for (size_t p = 0; p < still.Pedals().size(); ++p)
        EXPECT_LE(std::fabs(carried.Pedals()[p].box.L - still.Pedals()[p].box.L), 12);
    }
  }
}

TEST_F(BoardTest, AMixThatIsPulledUpFromNothingLetsAllBlocksIn) {
  order.stages = {{8}};
  const int mix = MixParamOf(8), send = FXSendParamNumber(8, 0);
  host.GetParam(mix)->InitDouble("Mix", 0, 0, 100, 0.1);
  for (int block = 0; block < kFXBlocks; ++block) host.GetParam(send + block)->Set(0);
  Open({.slots = AllPedals()});
  const auto pull = [&](float way) {
    for (int i = 0; i < host.Graphics()->NControls(); ++i) {
      const IControl& knob = *host.Graphics()->GetControl(i);
      if (knob.GetParamIdx() != mix) continue;
      const float x = knob.GetRECT().MidX(), y = knob.GetRECT().T + 48;
      Hand().Press(x, y);
      Hand().MoveTo(x, y - way / 2);
      Hand().MoveTo(x, y - way);
      Hand().Release();
      Hand().Advance(1);
    }
  };
  // The mix leaves 0 while no send is open, which opens them all. In the second pull it starts
  // above 0, so sends that were closed on purpose stay closed.
  pull(100);
  EXPECT_GT(host.Value(mix), 10);
  EXPECT_TRUE(HasAllSends(host, 8));
  PedalServices& services = order;
  ClearSends(services, host, 8);  // somebody wants it so
  pull(50);
  EXPECT_FALSE(HasAnySend(host, 8));
}

// Pulls from anywhere to anywhere, with undos, wheels and changes by others in between.
TEST_F(BoardTest, NoPedalIsLostOrDoubled) {
  Open({.slots = AllPedals()});
  std::mt19937 random(7);
  const auto at = [&random](int size) { return static_cast<float>(random() % static_cast<unsigned>(size)); };
  for (int i = 0; i < 200; ++i) {
    Hand().Press(at(740), random() % 2 ? 560 + at(40) : at(600));
    for (int moves = static_cast<int>(random() % 4); moves > 0; --moves) {
      Hand().MoveTo(at(800), at(600));
      Hand().Advance(0.05);
    }
    if (random() % 8 == 0) board->FinishEdits();
    // The random slot may be one of the others: 8 would give {{8}, {8}, {0, 18}}. Cleaning first
    // keeps doubles out of what the board is given.
    if (random() % 8 == 0) order.stages = CleanFXStages({{static_cast<int>(random() % 88)}, {8}, {0, 18}});
    Hand().Release();
    if (random() % 3 == 0) Hand().Wheel(at(800), at(600), at(9) - 4, {.S = random() % 2 == 0});
    Hand().Advance(0.1);
    // Cleaning an order without doubles changes nothing, so any difference means that the board
    // has broken it.
    ASSERT_EQ(order.stages, CleanFXStages(order.stages));
    if (board->IsHidden()) board->Hide(false);
  }
  // Without this the test would also pass if no pull ever moved a pedal.
  EXPECT_GT(order.changes, 10);
  EXPECT_EQ(board->Carried(), -1);
}

}  // namespace
}  // namespace pedals
