/*
 * Works the pedals on the routing card with clicks and drags, and checks the stages, parameters
 * and undo history that result. The fixture opens the card from the send menu, finds a target with
 * At() and lets the window run on after a click or drag. Targets come from the card's current
 * places, so a rectangle kept from earlier is good as long as the rows have not moved. The last
 * test mixes random input with undos and changes from outside.
 */
#include <gtest/gtest.h>

#include <random>

#include "editor/open_window.h"
#include "editor/routing/pedal_part.h"
#include "editor/routing/routing_matrix_overlay.h"
#include "instrument/core/settings.h"
#include "pedals/pedal_table.h"

namespace editor {
namespace {

using namespace iplug;
using namespace iplug::igraphics;
using T = PedalTarget;

constexpr int kDistortion = 1, kDelay = 8, kReverb = 9;

// The pedals on the routing card.
struct RoutingPedalsTest : ::testing::Test {
  RoutingPedalsTest() {
    open.Window().Advance(0.1);
    open.Window().Click(*open.Graphics().GetControlWithTag(blocks::BlockTag::kSendMenu));
    open.Choose("Routing Matrix");
    open.Window().Advance(0.1);
  }
  RoutingMatrixOverlay& Card() {
    return *static_cast<RoutingMatrixOverlay*>(open.Graphics().GetControlWithTag(Tag::kRoutingCard));
  }
  // Part 1 has to be the pedal part, as the cast checks nothing.
  const PedalPlaces& Places() { return static_cast<PedalPart&>(Card().Part(1)).Places(); }
  IRECT At(const T& target) { return Card().OnWindow(Places().BoxOf(target)); }
  void Click(const T& target) {
    open.Window().Click(At(target).MidX(), At(target).MidY());
    open.Window().Advance(0.6);
  }
  // The target rectangle is worked out before the press, from the rows as they lie before the
  // drag.
  void Drag(const T& from, const IRECT& to) {
    open.Window().Press(At(from).MidX(), At(from).MidY());
    open.Window().MoveTo(to.MidX(), to.MidY());
    open.Window().Release();
    open.Window().Advance(0.1);
  }
  const FXStages& Stages() const { return open.velmora.GetFXStages(); }
  OpenVelmora open;
};

TEST_F(RoutingPedalsTest, AClickSendsABlockThroughAPedalThatIsHeard) {
  Click({T::kSend, kDelay, 0});
  EXPECT_EQ(open.Value(FXSendParamNumber(kDelay, 0)), 1);
  // With its mix at 0 the pedal would not be heard, so the click that sends the block also raises
  // the mix to 50.
  EXPECT_EQ(open.Value(pedals::MixParamOf(kDelay)), 50);
  Click({T::kSend, kDelay, 0});
  EXPECT_EQ(open.Value(FXSendParamNumber(kDelay, 0)), 0);
  EXPECT_EQ(open.Value(pedals::MixParamOf(kDelay)), 50);
  // Two undos take back two clicks: the send and the mix raised with it are one step.
  open.velmora.UndoParamChange();
  open.velmora.UndoParamChange();
  EXPECT_EQ(open.Value(pedals::MixParamOf(kDelay)), 0);
  EXPECT_FALSE(open.velmora.CanUndo());
  Click({T::kSum, kDelay});
  EXPECT_FALSE(open.velmora.GetPedalSum(kDelay));
}

TEST_F(RoutingPedalsTest, PedalsAreStackedInsertedAddedAndRemoved) {
  Drag({T::kGrip, kReverb}, At({T::kTitle, kDelay}));
  // An inner list holds the pedals stacked in one stage. Pedal 9 joins 8, and the stage it had to
  // itself is gone.
  EXPECT_EQ(Stages(), (FXStages{{0}, {1}, {7}, {kDelay, kReverb}}));
  // Group 3 is the stage just stacked. Dropped at 0 it goes to the front, and the others move back
  // by one.
  Drag({T::kGroup, -1, 3}, Card().OnWindow(Places().DropBox({0, -1})));
  EXPECT_EQ(Stages(), (FXStages{{kDelay, kReverb}, {0}, {1}, {7}}));
  Click({T::kRemove, kDistortion});
  EXPECT_EQ(Stages(), (FXStages{{kDelay, kReverb}, {0}, {7}}));
  Click({T::kAdd});
  open.Choose("EQ 2");
  EXPECT_EQ(Stages(), (FXStages{{kDelay, kReverb}, {0}, {7}, {18}}));
  // Stacking, moving, removing and adding are one step each, so four undos reach the default.
  for (int i = 0; i < 4; ++i) open.velmora.UndoParamChange();
  EXPECT_EQ(Stages(), kDefaultFXStages);
  EXPECT_FALSE(open.velmora.CanUndo());
}

TEST_F(RoutingPedalsTest, APedalOnItsOwnRowStaysAndAnUndoEndsTheDrag) {
  open.velmora.mPresetModified = false;
  Drag({T::kTitle, 0}, At({T::kMix, 0}));
  EXPECT_FALSE(open.velmora.CanUndo());
  EXPECT_FALSE(open.velmora.mPresetModified);
  const IRECT grip = At({T::kGrip, 0}), other = At({T::kTitle, kDelay});
  open.Window().Press(grip.MidX(), grip.MidY());
  open.Window().MoveTo(other.MidX(), other.MidY() - 20);
  // The history is empty here, so this undo has no step to take back, yet it must end the drag.
  open.velmora.UndoParamChange();
  open.Window().MoveTo(other.MidX(), other.MidY());
  open.Window().Release();
  EXPECT_EQ(Stages(), kDefaultFXStages);
}

TEST_F(RoutingPedalsTest, AnOpenPedalShowsItsFadersAndTheyTurn) {
  Click({T::kTitle, kReverb});
  ASSERT_EQ(Places().RowOf(kReverb)->faders.size(), 10u);
  const IRECT size = At({T::kFader, kReverb, 1});
  const double before = open.Value(FXParamNumber(kReverb, 1));
  open.Window().Press(size.MidX(), size.MidY());
  open.Window().MoveTo(size.MidX() + 60, size.MidY());
  open.Window().Release();
  EXPECT_GT(open.Value(FXParamNumber(kReverb, 1)), before);
  open.velmora.UndoParamChange();
  EXPECT_EQ(open.Value(FXParamNumber(kReverb, 1)), before);

  open.Window().Press(size.MidX(), size.MidY());  // an undo comes while it is held
  open.Window().MoveTo(size.MidX() + 60, size.MidY());
  EXPECT_TRUE(open.Window().cursorHidden);
  open.velmora.UndoParamChange();
  // The undo ends the drag without a release, so it also has to bring the hidden cursor back.
  EXPECT_FALSE(open.Window().cursorHidden);
  // The button is still down, but the fader has been let go, so this move must not change the
  // value.
  open.Window().MoveTo(size.MidX() + 90, size.MidY());
  EXPECT_EQ(open.Value(FXParamNumber(kReverb, 1)), before);
}

// Presses and pulls anywhere on the card, with undos, zooming and changes by others in between.
TEST_F(RoutingPedalsTest, NoPedalIsLostOrDoubled) {
  std::mt19937 random(11);
  const auto at = [&random](float low, float high) {
    return low + (high - low) * static_cast<float>(random() % 1000) / 1000;
  };
  const IRECT area = Card().GetRECT();
  for (int i = 0; i < 300; ++i) {
    // About half the presses aim at a pedal's grip, provided there are rows, since a remainder by
    // a size of 0 is undefined.
    const bool grips = random() % 2 && !Places().rows.empty();
    const IRECT grip = grips ? Card().OnWindow(Places().rows[random() % Places().rows.size()].Grip()) : area;
    // For a press anywhere on the card, !grips is 1 and keeps it 40 off the right edge. On a grip
    // it is 0 and the full width counts.
    open.Window().Press(at(grip.L, grip.R - 40 * !grips), at(grip.T, grip.B));
    for (int moves = static_cast<int>(random() % 4); moves > 0; --moves) {
      open.Window().MoveTo(at(area.L, area.R), at(area.T, area.B));
      open.Window().Advance(0.02);
    }
    if (random() % 8 == 0) open.velmora.UndoParamChange();
    // The number drawn, 0 to 87, may repeat one of the others: an 8 gives {8}, {8, 1}, {0, 18},
    // with pedal 8 twice.
    if (random() % 12 == 0) open.velmora.SetFXStages({{static_cast<int>(random() % 88)}, {8, 1}, {0, 18}});
    open.Window().Release();
    open.Window().Key(kVK_RETURN);  // a menu may be open
    open.Window().Wheel(area.MidX(), area.MidY(), at(-4, 4),
                        {.S = random() % 4 == 0, .C = random() % 4 == 0});
    open.Window().Advance(0.05);
    // Whoever set the stages, cleaning them again must change nothing.
    ASSERT_EQ(Stages(), CleanFXStages(Stages()));
    // The input may have closed the card, and the next round needs it open.
    if (Card().IsHidden()) Card().Hide(false);
  }
  EXPECT_TRUE(open.velmora.CanUndo());
}

}  // namespace
}  // namespace editor
