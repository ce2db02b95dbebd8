/*
 * Checks who feeds whom among eight blocks and which edits of these routes are offered. Routes and
 * Text turn short strings into routings and the resulting trees back into strings, with blocks
 * counted from 1 there and from 0 in the calls. A target in sendTo sleeps until a switch such as
 * dfm, am or blend is on. The edits give back new routings, which the tests then compare with the
 * old ones or search for circles.
 */
#include "instrument/synth/block_routes.h"

#include <gtest/gtest.h>

#include <string>

namespace {

// "1>2 2>3": who feeds whom. All blocks are on, and modulate by "DFM".
BlockRoutings Routes(const std::string& feeds) {
  BlockRoutings routes;
  for (BlockRouting& routing : routes) routing.on = true;
  // Each route takes four characters with its space: in "1>2 2>3" the digits stand at 0 and 2,
  // then at 4 and 6. An empty string ends the loop at once.
  for (size_t i = 0; i + 2 < feeds.size(); i += 4) {
    BlockRouting& routing = routes[static_cast<size_t>(feeds[i] - '1')];
    routing.dfm = true;
    routing.sendTo |= 1u << (feeds[i + 2] - '1');
  }
  return routes;
}

// "3(2(1))": the blocks below each other.
std::string Text(const BlockRoutings& routes) {
  std::string text;
  int depth = 0;
  for (const RouteNode& node : RouteTrees(routes)) {
    // A node may be several levels higher than the last, but only one deeper: after "3(2(1" the 4
    // at depth 0 closes two brackets.
    for (; depth > node.depth; --depth) text += ')';
    if (depth < node.depth) text += '(';
    depth = node.depth;
    text += std::to_string(node.block + 1);
  }
  return text + std::string(static_cast<size_t>(depth), ')');
}

TEST(BlockRoutes, ShowWhoHangsBelowWhom) {
  EXPECT_EQ(Text(Routes("")), "12345678");
  EXPECT_EQ(Text(Routes("1>2 2>3")), "3(2(1))45678");
  EXPECT_EQ(Text(Routes("1>2 1>3")), "2(1)3(1)45678") << "one that feeds two hangs below both";
  EXPECT_EQ(Text(Routes("1>2 2>1 3>1")), "1(23)45678") << "a circle without a carrier";
  // With everybody feeding everybody, writing out each way without repeats would make thousands of
  // nodes, so the list has to have a limit.
  BlockRoutings all = Routes("");
  for (BlockRouting& routing : all) routing.sendTo = 0xFF, routing.am = true;
  EXPECT_LT(RouteTrees(all).size(), 64u);
}

// In all routes of three blocks whose switches may sleep: an edit that is offered never silences anybody.
TEST(BlockRoutes, NoEditThatIsOfferedLeadsIntoACircle) {
  for (int state = 0; state < 8 * 8 * 8 * 8; ++state) {
    BlockRoutings routes = Routes("");
    for (size_t b = 0; b < 3; ++b) {
      // Bits 0 to 8 hold three targets per block, its own bit taken out, and bits 9 to 11 whether
      // they are awake. State 522 is 512 + 10: block 0 feeds 1, while the route from 1 to 0
      // sleeps.
      routes[b].sendTo = state >> 3 * b & 7 & ~(1 << b);
      routes[b].am = state >> (9 + b) & 1;
    }
    const auto silent = [](const BlockRoutings& r) {
      return IsInCircle(r, 0) || IsInCircle(r, 1) || IsInCircle(r, 2);
    };
    if (silent(routes)) continue;
    for (int a = 0; a < 3; ++a) {
      for (int b = 0; b < 3; ++b) {
        EXPECT_FALSE(a != b && silent(WithoutNewCircles(routes, Copied(routes, a, b)))) << state;
        if (CanSwap(routes, a, b)) {
          const BlockRoutings after = Swapped(routes, a, b);
          EXPECT_FALSE(silent(after)) << state;
          // The swap turns the route round, so the second press has a and b exchanged and must
          // restore the targets of all three blocks.
          EXPECT_TRUE(TargetsOf(after, b) >> a & 1);
          ASSERT_TRUE(CanSwap(after, b, a)) << "a second press leads back";
          const BlockRoutings back = Swapped(after, b, a);
          for (int k = 0; k < 3; ++k) EXPECT_EQ(TargetsOf(back, k), TargetsOf(routes, k)) << state;
        }
        for (const bool left : {false, true}) {
          const RouteDrop drop = DropOnto(routes, a, b, left);
          if (drop == RouteDrop::kCircle || drop == RouteDrop::kNothing) continue;
          // DropOnto's answer decides whether the old targets go, so what is announced is also
          // what is done.
          const BlockRoutings after = Feeding(routes, a, b, drop == RouteDrop::kReplaces);
          EXPECT_FALSE(silent(after)) << state;
          EXPECT_TRUE(TargetsOf(after, a) >> b & 1);
        }
      }
    }
  }
}

TEST(BlockRoutes, ASwapThatWakesUpASleepingRouteIsRefused) {
  BlockRoutings routes = Routes("1>2 1>3 2>3");
  EXPECT_TRUE(CanSwap(routes, 0, 2));
  routes[2].am = true;  // from earlier: 1 would go on feeding 2, 2 feeds 3, and 3 would feed 1
  EXPECT_FALSE(CanSwap(routes, 0, 2));
  routes = Routes("1>2 3>2");
  routes[1].sendTo = 1 << 2;  // without a switch that is on
  EXPECT_FALSE(CanSwap(routes, 0, 1)) << "2 would begin to feed 3, which feeds 2";
}

TEST(BlockRoutes, AnEditTellsWhomItWouldBringIntoACircle) {
  const auto brought = [](const char* before, const char* after) {
    return BroughtIntoCircle(Routes(before), Routes(after));
  };
  EXPECT_EQ(brought("1>2", "1>2 2>3"), 0u);
  // Bit 0 is block 1, so 0b11 names blocks 1 and 2.
  EXPECT_EQ(brought("1>2", "1>2 2>1"), 0b11u);
  EXPECT_EQ(brought("1>2 2>3 4>1", "1>2 2>3 4>1 3>1"), 0b111u) << "who only feeds the circle isn't in it";
  EXPECT_EQ(brought("1>2 2>1", "1>2 2>1 1>3"), 0u) << "an old circle hinders nobody";
  EXPECT_EQ(brought("1>2 2>1 1>3", "1>2 2>1 1>3 3>2"), 0b100u);
  BlockRoutings sleeping = Routes("1>2"), awake;
  // The target is the same before and after; switching blend on wakes it and closes the circle.
  sleeping[1].sendTo = 1;
  awake = sleeping;
  awake[1].blend = true;
  EXPECT_EQ(BroughtIntoCircle(sleeping, awake), 0b11u);
}

TEST(BlockRoutes, ACopyStandsWhereItsSourceStandsUnlessThatClosesACircle) {
  const auto copied = [](const char* feeds, int from, int to) {
    const BlockRoutings before = Routes(feeds);
    return Text(WithoutNewCircles(before, Copied(before, from, to)));
  };
  EXPECT_EQ(copied("1>2", 0, 3), "2(14)35678") << "it feeds the same block";
  EXPECT_EQ(copied("1>2", 1, 3), "2(1)4(1)35678") << "and is fed by the same one";
  EXPECT_EQ(copied("1>2 2>3", 0, 2), "3(2(1))45678") << "2 and 3 would feed each other";
  EXPECT_EQ(copied("1>2", 1, 0), "12345678") << "it took the modulator's place";
  BlockRoutings sleeping = Routes("1>2 2>3");
  sleeping[2].sendTo = 1;  // without a switch that is on
  const BlockRoutings after = WithoutNewCircles(sleeping, Copied(sleeping, 1, 2));
  EXPECT_FALSE(BroughtIntoCircle(sleeping, after));
}

TEST(BlockRoutes, ADropSaysWhatItWillDo) {
  const BlockRoutings routes = Routes("1>2 3>4 3>5");
  EXPECT_EQ(DropOnto(routes, 0, 2, true), RouteDrop::kAdds);
  EXPECT_EQ(DropOnto(routes, 0, 2, false), RouteDrop::kReplaces);
  EXPECT_EQ(DropOnto(routes, 0, 1, true), RouteDrop::kNothing);
  EXPECT_EQ(DropOnto(routes, 2, 3, true), RouteDrop::kNothing);
  EXPECT_EQ(DropOnto(routes, 2, 3, false), RouteDrop::kReplaces) << "it feeds 5 no more";
  EXPECT_EQ(DropOnto(routes, 1, 0, true), RouteDrop::kCircle);
  EXPECT_EQ(DropOnto(routes, 7, 0, true), RouteDrop::kReplaces);
  // Block 8 has no switch on before, so Feeding has to set dfm as well, or the new target would
  // sleep.
  const BlockRoutings after = Feeding(Routes(""), 7, 0, true);
  EXPECT_TRUE(after[7].dfm && TargetsOf(after, 7) == 1);
}

}  // namespace
