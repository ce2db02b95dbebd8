/*
 * Runs an editor frame by frame and checks that repainting the changed parts gives the picture a
 * complete redraw would give, and that frames with nothing new to show paint nothing. Tests attach
 * controls through s.g(), change them, call RunFrame and read the pixels in s.hand().shown.
 * RunFrame answers whether it had anything to paint, which several tests use as their measure. A
 * later frame paints over the shown surface, so a picture needed for comparison is copied first.
 * RandomRun mixes many edits at random; the tests after it pin down single cases of frames and
 * sizes, then of paths, layers, text and images.
 */
#include <gtest/gtest.h>

#include <random>
#include <thread>

#include "framework/graphics/controls/button_controls.h"
#include "framework/graphics/controls/keyboard_control.h"
#include "framework/graphics/controls/knob_control.h"
#include "framework/graphics/scroll_pane.h"
#include "framework/graphics/stage.h"

namespace iplug::igraphics {
namespace {

// Gives the largest difference found in any colour channel, from 0 to 255. Surfaces of unequal
// size give 256, which is more than two bytes can differ by, so it fails whatever tolerance a test
// allows. The pixels 0xff0000ff and 0xff0010ff are 16 apart.
int WorstDifference(const Surface& a, const Surface& b) {
  if (a.Width() != b.Width() || a.Height() != b.Height()) return 256;
  int worst = 0;
  for (int y = 0; y < a.Height(); ++y) {
    for (int x = 0; x < a.Width(); ++x) {
      for (int shift = 0; shift < 32; shift += 8) {
        // The shift binds tighter than the mask, so this picks one byte of each pixel. Both are
        // made int before the subtraction, so that a smaller first value goes below zero and abs
        // can handle it.
        const int difference =
            static_cast<int>(a.At(x, y) >> shift & 255) - static_cast<int>(b.At(x, y) >> shift & 255);
        worst = std::max(worst, std::abs(difference));
      }
    }
  }
  return worst;
}

// What the window shows must be what a complete redraw gives.
int RepairError(Stage& s) {
  // This frame paints just what is pending. It has to run before the forced one, which would cover
  // up whatever it left wrong.
  s.g().RunFrame();
  Surface repaired(s.hand().shown.Width(), s.hand().shown.Height());
  repaired.Copy(s.hand().shown, repaired.Bounds());
  // The complete redraw is both the yardstick and a clean start: an error found after one edit
  // can't linger and be blamed on the next.
  s.g().ForceRedrawFrames(1);
  s.g().RunFrame();
  return WorstDifference(repaired, s.hand().shown);
}

// A layer over other controls that leaves most of what is below it visible. Changing phase moves
// its line and circle but reports nothing, so whoever sets it must call SetDirty too. With bounds
// from 0 to 640 and a phase of 100, the line runs from x 100 to 540 and the circle sits at x 200.
class Veil : public IControl {
 public:
  explicit Veil(const IRECT& bounds) : IControl(bounds) {
    SetSeeThroughLayer(true);
    SetIgnoreMouse(true);
  }
  void Draw(IGraphics& g) override {
    g.DrawLine({120, 255, 180, 40}, mRECT.L + phase, mRECT.T, mRECT.R - phase, mRECT.B, 3);
    g.FillCircle({60, 40, 230, 230}, 100 + phase, 200, 80);
  }
  float phase = 0;
};

// The parameter is the scale at which the stage opens.
class RandomRun : public testing::TestWithParam<float> {};

// Stacks some sixty controls of six kinds, then makes 150 rounds of random edits. After each round
// the repaired picture is held against a complete redraw.
TEST_P(RandomRun, LeavesNoTraceOfWhatWasThereBefore) {
  Stage s({640, 480, GetParam(), "resources"},
          [](IGraphics& g) { g.AttachControl(new IPanelControl(g.GetBounds(), look::kPanel)); });
  IGraphics& g = s.g();
  // The seed is fixed, so the same build goes through the same edits in each run and a step number
  // from a failure can be found again.
  std::mt19937 random(7);
  // Gives 0 to n - 1. n must be above zero, since it is the divisor.
  const auto upTo = [&](int n) { return static_cast<int>(random() % static_cast<unsigned>(n)); };
  const auto anyRect = [&] {
    // Positions come in tenths, from -20 to 659.9 across and to 479.9 down, so edges fall between
    // pixels and some controls lie partly or wholly outside the window. Sizes are whole, 10 to 129
    // by 10 to 99. The order in which these arguments draw their random numbers is up to the
    // compiler.
    return IRECT::Sized(static_cast<float>(upTo(6800)) / 10 - 20, static_cast<float>(upTo(5000)) / 10 - 20,
                        static_cast<float>(10 + upTo(120)), static_cast<float>(10 + upTo(90)));
  };
  const char* const texts[] = {"", "i", "A long text that runs far out of its box on both sides", "Wide",
                               "-12.5 dB"};
  // The remainder gives ten controls of each kind and mixes the kinds through the stack, so that
  // unlike neighbours overlap.
  for (int i = 0; i < 60; ++i) {
    switch (i % 6) {
      case 0:
        g.AttachControl(new IVKnobControl(anyRect(), 0, "Cutoff"));
        break;
      case 1:
        g.AttachControl(new ITextControl(anyRect(), texts[upTo(5)], {static_cast<float>(9 + upTo(14))}));
        break;
      case 2:
        g.AttachControl(new IVToggleControl(anyRect(), 2, "On"));
        break;
      case 3:
        g.AttachControl(new ICaptionControl(anyRect(), upTo(2), {14}));
        break;
      case 4:
        g.AttachControl(new IPanelControl(anyRect(), {100 + upTo(156), upTo(256), upTo(256), upTo(256)}));
        break;
      default:
        g.AttachControl(new IVKeyboardControl(anyRect(), 40, 60));
        break;
    }
    // Two veils, so that one see-through layer also lies over another, with ordinary controls
    // between and above them.
    if (i == 40 || i == 45) g.AttachControl(new Veil(g.GetBounds()));
    if (i == 30) g.AttachControl(new IPanelControl({20, 30, 600, 440}, look::kPanel));  // hides most of them
  }
  for (int step = 0; step < 150; ++step) {
    // One to four edits pile up before a frame, so changes have to be repaired together, even
    // several to the same control.
    for (int edits = 1 + upTo(4); edits > 0; --edits) {
      // The index starts at 1, which leaves out the background panel attached by the layout. An
      // opaque ground thus stays below whatever is hidden or moved.
      IControl* control = g.GetControl(1 + upTo(g.NControls() - 1));
      switch (upTo(9)) {
        case 0:
          control->Hide(!control->IsHidden());
          break;
        case 1:
          control->SetRECT(anyRect());
          break;
        case 2:
          control->Place(anyRect());
          break;
        case 3:
          control->SetValueFromUserInput(upTo(100) / 100.0);
          break;
        case 4:
          if (auto* text = dynamic_cast<ITextControl*>(control)) text->SetStr(texts[upTo(5)]);
          break;
        case 5:
          // The phase has to be set before SetDirty. Other controls that land here report a change
          // although they look as before.
          if (auto* veil = dynamic_cast<Veil*>(control)) veil->phase = static_cast<float>(upTo(200));
          control->SetDirty(false);
          break;
        case 6:
          control->SetDisabled(!control->IsDisabled());
          break;
        case 7:
          s.hand().MoveTo(static_cast<float>(upTo(640)), static_cast<float>(upTo(480)));
          break;
        default:
          // Resizing is rare: it needs step 49, 99 or 149 and the last of the nine cases. The size
          // becomes 600 to 699 by 460 to 519, and the scale stays at the parameter or grows by a
          // fifth.
          if (step % 50 == 49) g.Resize(600 + upTo(100), 460 + upTo(60), GetParam() * (upTo(2) ? 1 : 1.2f));
      }
    }
    // Sixteen of 255 steps are allowed per channel. The assertion ends the run at the first bad
    // step, as later ones would tell nothing new.
    ASSERT_LE(RepairError(s), 16) << "step " << step;
  }
}

INSTANTIATE_TEST_SUITE_P(Frames, RandomRun, testing::Values(1.f, 0.85f));

// The count is compared with what was shown by then, so frames from opening the editor don't
// matter. Half a second then passes without a single new one.
TEST(Frames, AnUntouchedEditorDrawsNothing) {
  Stage s({640, 480, 1, "resources"},
          [](IGraphics& g) { g.AttachControl(new IPanelControl(g.GetBounds(), look::kPanel)); });
  const int before = s.hand().framesShown;
  s.hand().Advance(0.5);
  EXPECT_EQ(s.hand().framesShown, before);
}

// All three controls report a change before each of the five frames, so the counts differ just by
// whether a control can be seen. Five draws for the visible one mean neither a skipped frame nor a
// second painting within one.
TEST(Frames, HiddenAndDistantControlsAreNotDrawnAndOthersOnceAFrame) {
  struct Counter : IControl {
    using IControl::IControl;
    void Draw(IGraphics& g) override {
      ++draws;
      g.FillRect(COLOR_RED, mRECT);
    }
    int draws = 0;
  };
  Stage s;
  auto* hidden = s.g().AttachControl(new Counter({0, 0, 100, 100}));
  auto* distant = s.g().AttachControl(new Counter({5000, 0, 5100, 100}));
  auto* shown = s.g().AttachControl(new Counter({200, 200, 300, 300}));
  // Hidden before the first frame runs, as a draw before that would spoil the expected zero.
  hidden->Hide(true);
  for (int i = 0; i < 5; ++i) {
    for (Counter* control : {hidden, distant, shown}) control->SetDirty(false);
    s.g().RunFrame();
  }
  EXPECT_EQ(hidden->draws, 0);
  EXPECT_EQ(distant->draws, 0);
  EXPECT_EQ(shown->draws, 5);
}

TEST(Frames, WhatMovesBelowACardCostsNothing) {
  int drawn = 0;
  class Counter : public IControl {
   public:
    Counter(const IRECT& bounds, int& drawn) : IControl(bounds), mDrawn(drawn) {}
    void Draw(IGraphics& g) override {
      ++mDrawn;
      g.FillRect(COLOR_RED, mRECT);
    }

   private:
    int& mDrawn;
  };
  Stage s;
  ScrollPane pane;
  pane.SetArea({50, 50, 400, 400});
  auto* moving = s.g().AttachControl(new Counter({100, 100, 200, 200}, drawn));
  moving->SetScrollPane(&pane);
  auto* card = s.g().AttachControl(new IPanelControl(s.g().GetBounds(), look::kPanel));
  // Uses up the repaint that attaching the controls asked for. The counter is reset after it, so
  // it counts what follows from SetDirty alone.
  s.g().RunFrame();
  drawn = 0;
  moving->SetDirty(false);
  EXPECT_FALSE(s.g().RunFrame());
  EXPECT_EQ(drawn, 0);
  // Taking the card away uncovers the change that was skipped. The forced redraw would raise the
  // counter anyway; it is the zero error that shows the frame before it had painted the control
  // rightly.
  card->Hide(true);
  EXPECT_EQ(RepairError(s), 0);
  EXPECT_GT(drawn, 0);
  card->Hide(false);
  EXPECT_EQ(RepairError(s), 0);
}

// A worker reports changes while this thread runs frames. The level is atomic because the drawing
// function reads it here while the worker counts it up.
TEST(Frames, AnyThreadMayAskForARedraw) {
  Stage s;
  std::atomic<int> level{0};
  auto* control =
      s.g().AttachControl(new ILambdaControl({0, 0, 100, 100}, [&](ILambdaControl*, IGraphics& g, IRECT& r) {
        // The worker counts to 1000, so a quarter of it reaches 250 and stays within a colour
        // channel. The colour changes with each fourth step.
        g.FillRect({255, level.load() / 4, 0, 0}, r);
      }));
  s.g().RunFrame();
  std::atomic<bool> done{false};
  std::thread worker([&] {
    for (int i = 0; i < 1000; ++i) {
      ++level;
      control->SetDirty(false);
    }
    done = true;
  });
  int drawn = 0;
  while (!done) drawn += s.g().RunFrame();
  worker.join();
  // The last request may come after the last frame of the loop, so one more frame is run once the
  // worker has ended. After that nothing may be left to paint, which the final check asks for.
  drawn += s.g().RunFrame();
  EXPECT_GT(drawn, 0);
  EXPECT_FALSE(s.g().RunFrame());
}

// A reported change is not enough for a repaint: as long as the controls would draw the same,
// RunFrame finds nothing to do.
TEST(Frames, WhatLooksAsBeforeIsNotPaintedAgain) {
  Stage s({640, 480, 1, "resources"}, [](IGraphics& g) {
    g.AttachControl(new IPanelControl(g.GetBounds(), look::kPanel));
    g.AttachControl(new IVKnobControl({100, 100, 200, 200}, 0, "Cutoff"));
    g.AttachControl(new IVToggleControl({300, 100, 360, 130}, 2, "On"));
  });
  s.g().SetAllControlsDirty();
  EXPECT_FALSE(s.g().RunFrame());
  // The 2 here is the toggle's parameter; in the next line it is the toggle's place in the stack,
  // after the panel and the knob. The two numbers are independent.
  s.GetParam(2)->Set(1);
  s.g().GetControl(2)->SetValue(1);
  s.g().SetAllControlsDirty();
  EXPECT_TRUE(s.g().RunFrame());
  EXPECT_FALSE(s.g().RunFrame());
}

// A neighbour is painted anew while a control has changed, but hasn't said so yet.
TEST(Frames, WhatWasPaintedInPartIsPaintedWhollyOnceItSaysSo) {
  IControl* small = nullptr;
  auto* wide = new ITextControl({100, 100, 400, 140}, "one");
  Stage s({640, 480, 1, "resources"}, [&](IGraphics& g) {
    g.AttachControl(new IPanelControl(g.GetBounds(), look::kPanel));
    g.AttachControl(wide);
    small = g.AttachControl(new IVToggleControl({380, 110, 430, 130}, 2, "On"));
  });
  s.g().RunFrame();
  wide->SetStr("seven");
  // Takes back the report that came with the new text. The control now differs from what is on
  // screen and nobody has been told.
  wide->SetClean();
  s.GetParam(2)->Set(1);
  small->SetValue(1);
  // The toggle covers x 380 to 430 and the text reaches to 400, so repairing the toggle paints the
  // last 20 units of the text with its new content while the rest still shows the old one.
  small->SetDirty(false);
  s.g().RunFrame();
  // Now the text reports itself. Having been drawn with this content in the frame before must not
  // count as being up to date, or its left part would stay old.
  wide->SetDirty(false);
  EXPECT_LE(RepairError(s), 1);
}

TEST(Frames, AnAnimationRunsOnceAFrameAndMayReplaceItself) {
  Stage s;
  auto* control = s.g().AttachControl(new IPanelControl({0, 0, 100, 100}, COLOR_RED));
  int first = 0, second = 0;
  // The first function replaces itself in its third call, while it is still running. Both counters
  // belong to the test, so the second function doesn't depend on the one that made it.
  control->SetAnimation([&](IControl* c) {
    if (++first < 3) return;
    c->SetAnimation([&](IControl* c2) {
      if (++second == 2) c2->OnEndAnimation();
    });
  });
  // Long enough for at least five frames: three for the first function and two for the second.
  // Further frames must not raise either count.
  s.hand().Advance(0.2);
  EXPECT_EQ(first, 3);
  EXPECT_EQ(second, 2);
  EXPECT_FALSE(control->IsDirty());
}

TEST(Frames, ManyResizesInOneFrameLayOutOnce) {
  Stage s;
  const int before = s.layouts;
  // A window being dragged reports many sizes. They wait for the next frame, which lays out once,
  // for the last of them: 800 + 49 = 849.
  for (int i = 0; i < 50; ++i) s.g().OnWindowResized(800 + i, 600);
  s.g().RunFrame();
  EXPECT_EQ(s.layouts, before + 1);
  EXPECT_EQ(s.g().Width(), 849);
  EXPECT_EQ(s.hand().shown.Width(), 849);
  s.g().OnWindowResized(10, 10);
  s.g().RunFrame();
  EXPECT_EQ(s.g().Width(), IGraphics::kMinWidth);
  // Unlike the window's report, Resize shows in Width at once. The width of 100 is raised to 400
  // and the scale of 77 lowered to 2.
  s.g().Resize(100, 9000, 77);
  EXPECT_EQ(s.g().Width(), 400);
  EXPECT_FLOAT_EQ(s.g().DrawScale(), 2);
}

TEST(Frames, TwoEditorsOfDifferentScalesDrawInTurnAndEitherClosesFirst) {
  const auto layout = [](IGraphics& g) {
    g.AttachControl(new IPanelControl(g.GetBounds(), look::kPanel));
    g.AttachControl(new IVKnobControl({100, 100, 200, 200}, 0, "Cutoff"));
  };
  // The editors run at different scales and take turns in each round, so anything kept from one
  // that depends on scale would show up in the other.
  auto a = std::make_unique<Stage>(IGraphics::Setup{500, 400, 0.5f, "resources"}, layout);
  auto b = std::make_unique<Stage>(IGraphics::Setup{500, 400, 1.5f, "resources"}, layout);
  for (int i = 0; i < 3; ++i) {
    for (Stage* s : {a.get(), b.get()}) {
      s->g().GetControl(1)->SetValueFromUserInput(0.3 * i);
      EXPECT_LE(RepairError(*s), 16);
    }
  }
  // The first editor goes while the second lives on and must still draw rightly. Its surface is
  // 500 * 1.5 = 750 pixels wide.
  a.reset();
  EXPECT_LE(RepairError(*b), 16);
  EXPECT_EQ(b->hand().shown.Width(), 750);
}

// --- Whatever is asked of it, the rest is still drawn

class Careless : public IControl {
 public:
  using IControl::IControl;
  // Passes hopeless values to the drawing calls: empty, undefined, infinite, reversed and enormous
  // rectangles, a font that doesn't exist, and text with broken UTF-8.
  void Draw(IGraphics& g) override {
    const float bad = std::nanf(""), far = std::numeric_limits<float>::infinity();
    const IText text{20, COLOR_WHITE, "No-Such-Font"};
    for (const IRECT& r : {IRECT{}, IRECT{bad, 0, 10, 10}, IRECT{-far, 0, far, 10}, IRECT{10, 10, 5, 5},
                           IRECT{-1e30f, 0, 1e30f, 1}}) {
      g.FillRect(COLOR_RED, r);
      g.DrawRect(COLOR_RED, r, bad);
      g.DrawRoundRect(COLOR_RED, r, 1e9f);
      g.DrawShadow(r);
      g.FillCircle(COLOR_RED, r.L, r.T, r.R);
      g.StrokeArc(COLOR_RED, 50, 50, 20, r.L, r.R, 3);
      g.DrawLine(COLOR_RED, r.L, r.T, r.R, r.B);
      g.DrawText(text, "broken \xff\xc3 text \xf0\x9f", r);
      g.PathRect(r);
      g.PathMoveTo(r.L, r.T);
      g.PathLineTo(5, 5);
      g.PathFill(COLOR_RED);
      g.PathClipRegion(r);
      // Within the loop the layer is ended and the clip lifted, so each rectangle is tried from
      // the same state. What stays open is left for the end.
      g.StartLayer(this, r);
      g.FillRect(COLOR_RED, r);
      g.DrawLayer(g.EndLayer());
      g.PathClipRegion();
      g.DrawImage(1234, r, r);
    }
    g.DrawText(text.WithSize(1e9f), "huge", mRECT);
    g.DrawFittedBitmap(g.LoadBitmap("no_such_picture.png"), mRECT);
    // From here on the state is left in ruins on purpose: a scale of zero, a clip of one unit and
    // an open layer. Were any of it to outlast this control, the next one would draw nothing
    // visible.
    g.PathTransformScale(0, 0);
    g.PathTransformTranslate(500, 500);  // never restored
    g.PathClipRegion({0, 0, 1, 1});      // never lifted
    g.StartLayer(this, mRECT);           // never ended
  }
};

TEST(Drawing, CarelessControlsSpoilNothingForTheOthers) {
  for (const char* resources : {"resources", "no/such/folder"}) {
    Stage s({400, 300, 1, resources});
    s.g().AttachControl(new Careless({0, 0, 200, 200}));
    // Attached later, so it is drawn after the careless control in the same frame. Its rectangle
    // lies outside that control's bounds, and the pixel checked is its centre.
    s.g().AttachControl(new ILambdaControl({0, 0, 400, 300}, [](ILambdaControl*, IGraphics& g, IRECT&) {
      g.PathRect({300, 200, 350, 250});
      g.PathFill(COLOR_WHITE);
    }));
    s.g().RunFrame();
    EXPECT_EQ(s.hand().shown.At(325, 225), 0xffffffffu);
  }
}

// Each path is painted once and kept, by all that it depends on.
TEST(Drawing, APathLooksAsItIsAskedForWhateverWasDrawnBefore) {
  // One way to draw the same star. The defaults give a white, filled one at x 20, and each later
  // entry of the table departs from that in what a kept path depends on.
  struct Look {
    IColor color = COLOR_WHITE;
    float x = 20, width = 0;
    EJoin join = EJoin::Miter;
    EFillRule rule = EFillRule::NonZero;
    Gradient gradient = {};
  };
  const std::vector<Look> looks = {
      {},
      {.color = COLOR_RED},
      {.x = 20.5f},
      {.x = 21},
      {.width = 2},
      {.width = 6},
      {.width = 6, .join = EJoin::Round},
      {.rule = EFillRule::EvenOdd},
      {.gradient = Gradient::Vertical(20, 80, {{0, COLOR_RED}, {1, COLOR_WHITE}})},
      {.gradient = Gradient::Vertical(20, 60, {{0, COLOR_RED}, {1, COLOR_WHITE}})},
      {.gradient = Gradient::Radial(50, 50, 40, {{0, COLOR_RED}, {1, COLOR_WHITE}})},
      {.x = -30},
      {.x = 70}};
  const auto draw = [](IGraphics& g, const Look& look) {
    // Five points joined crosswise, so the outline crosses itself. Without that, the two fill
    // rules would give the same picture. A width above zero strokes it and leaves rule and
    // gradient unused.
    g.PathMoveTo(look.x, 20);
    for (const auto& [x, y] : {std::pair{60, 80}, {0, 40}, {60, 40}, {0, 80}})
      g.PathLineTo(look.x + static_cast<float>(x), static_cast<float>(y));
    g.PathClose();
    if (look.width > 0) return g.PathStroke(look.color, look.width, look.join);
    if (look.gradient.count > 0) {
      g.PathFill(look.gradient, look.rule);
    } else {
      g.PathFill(look.color, look.rule);
    }
  };
  const auto show = [&](Stage& s, size_t look) {
    // Clears the stage down to the first control, so the picture holds one star. The function
    // keeps its own copy of the look's number, as it is called after show has returned.
    s.g().RemoveControls(0);
    s.g().AttachControl(new ILambdaControl(
        s.g().GetBounds(), [&, look](ILambdaControl*, IGraphics& g, IRECT&) { draw(g, looks[look]); }));
    s.g().RunFrame();
  };
  // This stage goes through all looks in turn and collects whatever is kept between them. Each
  // look is also drawn on a fresh stage, which can't have kept anything from the others.
  Stage all({100, 100, 1.3f, "resources"});
  std::vector<Surface> pictures;
  for (size_t i = 0; i < looks.size(); ++i) {
    Stage alone({100, 100, 1.3f, "resources"});
    show(alone, i);
    show(all, i);
    EXPECT_EQ(WorstDifference(all.hand().shown, alone.hand().shown), 0) << i;
    // The reference is used within this round alone, since a later emplace_back may move the
    // pictures.
    Surface& picture = pictures.emplace_back(all.hand().shown.Width(), all.hand().shown.Height());
    picture.Copy(all.hand().shown, picture.Bounds());
    // Each pair of looks must differ clearly. Otherwise a star wrongly taken from an earlier look
    // could pass unnoticed.
    for (size_t k = 0; k < i; ++k) EXPECT_GT(WorstDifference(picture, pictures[k]), 50) << i << " and " << k;
  }
  // In the second round each look has been drawn before, so what was kept for it is put to use and
  // must give the same pixels again.
  for (size_t i = 0; i < looks.size(); ++i) {
    show(all, i);
    EXPECT_EQ(WorstDifference(all.hand().shown, pictures[i]), 0) << i;
  }
}

TEST(Drawing, NeighboursLeaveNoSeamAtAnyScale) {
  for (const float scale : {0.5f, 0.85f, 1.3f}) {
    Stage s({400, 300, scale, "resources"});
    s.g().AttachControl(new ILambdaControl({0, 0, 400, 300}, [](ILambdaControl*, IGraphics& g, IRECT&) {
      for (int i = 0; i < 40; ++i)
        g.FillRect(COLOR_WHITE, IRECT::Sized(static_cast<float>(i) * 7.3f, 0, 7.3f, 300));
    }));
    s.g().RunFrame();
    // The 40 strips are 7.3 wide and reach to 292, so stopping at 280 keeps their right end out of
    // it. At scale 0.5 a strip is 3.65 pixels wide; where two share a pixel, their parts must add
    // up to full white.
    for (int x = 0; x < static_cast<int>(280 * scale); ++x)
      ASSERT_EQ(s.hand().shown.At(x, 50), 0xffffffffu) << x;
  }
}

TEST(Drawing, TextIsAsWideAtEveryScaleAndCountsInEms) {
  Stage small({400, 300, 0.5f, "resources"}), big({400, 300, 2, "resources"});
  const IText text{10};
  const float width = small.g().TextWidth(text, "Filter 440.0 Hz");
  EXPECT_GT(width, 50);
  EXPECT_EQ(width, big.g().TextWidth(text, "Filter 440.0 Hz"));
  EXPECT_FLOAT_EQ(width * 2, big.g().TextWidth(text.WithSize(20), "Filter 440.0 Hz"));
  // Only the corner is given. Measuring keeps it and fills in the rest: the text's width, and its
  // size of 10 as the height.
  IRECT bounds{30, 40, 0, 0};
  EXPECT_EQ(big.g().MeasureText(text, "Filter 440.0 Hz", bounds), width);
  EXPECT_EQ(bounds, IRECT::Sized(30, 40, width, 10));
}

TEST(Drawing, ALayerShowsTheSameAsDrawingDirectlyUntilTheScaleChanges) {
  // Declared before the stage and so destroyed after it, because the control's function refers to
  // it.
  ILayerPtr layer;
  Stage s({400, 300, 0.85f, "resources"});
  const auto scene = [](IGraphics& g, const IRECT& r) {
    g.FillRoundRect({200, 90, 120, 200}, r, 6);
    g.DrawText({14}, "Layer", r);
  };
  bool direct = true;
  auto* control = s.g().AttachControl(
      new ILambdaControl({13, 17, 213, 117}, [&](ILambdaControl* c, IGraphics& g, IRECT& r) {
        if (direct) return scene(g, r);
        // The layer is painted when there is none that still fits, and merely put down in later
        // frames.
        if (!g.CheckLayer(layer)) {
          g.StartLayer(c, r);
          scene(g, r);
          layer = g.EndLayer();
        }
        g.DrawLayer(layer);
      }));
  s.g().RunFrame();
  Surface expected(s.hand().shown.Width(), s.hand().shown.Height());
  expected.Copy(s.hand().shown, expected.Bounds());
  direct = false;
  control->SetDirty(false);
  s.g().RunFrame();
  EXPECT_LE(WorstDifference(expected, s.hand().shown), 2);
  EXPECT_TRUE(s.g().CheckLayer(layer));
  // The same size at another scale. The layer was painted for 0.85 and must no longer pass as
  // usable.
  s.g().Resize(400, 300, 1);
  EXPECT_FALSE(s.g().CheckLayer(layer));
}

// What was put down before is painted later, from pictures and letters that a layer may want otherwise.
TEST(Drawing, ALayerLeavesAloneWhatWasPutDownBefore) {
  Stage s({400, 300, 1, "resources"});
  Surface halves(60, 40);
  halves.Clear(halves.Bounds(), 0xffff0000);
  halves.Clear({30, 0, 60, 40}, 0xff0000ff);
  const std::string file = testing::TempDir() + "velmora_halves.png";
  ASSERT_TRUE(halves.WritePNG(file));
  const IBitmap picture = s.g().LoadBitmap(file.c_str());
  // The file goes right after loading, so from here on nothing can be read from it again.
  std::remove(file.c_str());
  bool layered = false;
  auto* control = s.g().AttachControl(
      new ILambdaControl({0, 0, 300, 200}, [&](ILambdaControl* c, IGraphics& g, IRECT& r) {
        g.DrawBitmap(picture, {0, 0, 150, 100});
        g.DrawText({14, COLOR_WHITE}, "Hamburg", {0, 110, 150, 130});
        // The first frame stops here and gives the expected picture.
        if (!layered) return;
        // The second frame fills a layer with huge text, twelve more text sizes and the same
        // picture at twice the size, then drops it unused. Nothing of that may show in what was
        // put down above.
        g.StartLayer(c, r);
        g.DrawText({1900}, "MWQ@MWQ@ABCDEFGH", r);  // more letters than are kept
        for (int size = 8; size < 20; ++size) g.DrawText({static_cast<float>(size)}, "Other letters 1234", r);
        g.DrawBitmap(picture, r);
        g.EndLayer();
      }));
  s.g().RunFrame();
  Surface expected(s.hand().shown.Width(), s.hand().shown.Height());
  expected.Copy(s.hand().shown, expected.Bounds());
  layered = true;
  control->SetDirty(false);
  s.g().ForceRedrawFrames(1);
  s.g().RunFrame();
  EXPECT_EQ(WorstDifference(expected, s.hand().shown), 0);
}

TEST(Drawing, ARunningPictureWrapsAroundAndTakesColumns) {
  Stage s({400, 300, 1, "resources"});
  std::vector<uint8_t> pixels(4 * 8 * 2);
  for (int y = 0; y < 2; ++y) {
    for (int x = 0; x < 8; ++x) {
      uint8_t* p = &pixels[static_cast<size_t>((y * 8 + x) * 4)];
      p[0] = x < 4 ? 255 : 0;  // red on the left, blue on the right
      p[2] = x < 4 ? 0 : 255;
      p[3] = 255;
    }
  }
  const int id = s.g().CreateImage(8, 2, pixels.data(), Painter::kRepeatX);
  EXPECT_NE(id, 0);
  // Zero is the answer for an image that can't be made, be it empty or of 2^40 pixels.
  EXPECT_EQ(s.g().CreateImage(0, 5, nullptr), 0);
  EXPECT_EQ(s.g().CreateImage(1 << 20, 1 << 20, nullptr), 0);
  // The picture is laid 40 units further right than the area it fills. Its red half thus begins at
  // 40, and the blue half wraps around to 0 to 40.
  auto* control = s.g().AttachControl(new ILambdaControl(
      {0, 0, 80, 20}, [&](ILambdaControl*, IGraphics& g, IRECT& r) { g.DrawImage(id, r.Moved(40, 0), r); }));
  s.g().RunFrame();
  EXPECT_EQ(s.hand().shown.At(20, 10), 0xff0000ffu);
  EXPECT_EQ(s.hand().shown.At(60, 10), 0xffff0000u);
  for (size_t i = 0; i < pixels.size(); i += 4) pixels[i] = pixels[i + 1] = pixels[i + 2] = 255;
  // The whole buffer is white now, but just columns 4 to 7 are taken over. A column is 10 units
  // wide, so x 20 falls on column 6 and turns white, while x 60 falls on column 2 and stays red.
  s.g().UpdateImageColumns(id, 4, 4, pixels.data());
  control->SetDirty(false);
  s.g().RunFrame();
  EXPECT_EQ(s.hand().shown.At(20, 10), 0xffffffffu);
  EXPECT_EQ(s.hand().shown.At(60, 10), 0xffff0000u);
  // The control goes on drawing with the deleted number, which must leave the black ground as it
  // is.
  s.g().DeleteImage(id);
  control->SetDirty(false);
  s.g().RunFrame();
  EXPECT_EQ(s.hand().shown.At(20, 10), 0xff000000u);
}

}  // namespace
}  // namespace iplug::igraphics
