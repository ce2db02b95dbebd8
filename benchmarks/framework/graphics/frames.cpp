// What a frame of the editor costs: 1740 x 1154 at scale 1, 6,900 controls of which some 500 are on the
// screen. Times are milliseconds on one core; a frame at 60 a second has 16.7, and the audio threads need
// most of them.

#include <chrono>
#include <cstdio>

#include "framework/graphics/controls/knob_control.h"
#include "framework/graphics/controls/simple_controls.h"
#include "framework/graphics/headless_window.h"

using namespace iplug;
using namespace iplug::igraphics;

namespace {

// 16 columns by 7 rows give the 112 visible knobs that the titles in Measure name. 1400 knobs fill
// 87 rows and half of an 88th.
constexpr int kKnobs = 1400, kColumns = 16, kVisibleRows = 7;

struct Ring {
  IColor color;
  float radius;
};

class RingedKnob : public IVKnobControl {
 public:
  using IVKnobControl::IVKnobControl;
  // The dial scales with the shorter side of the cell: a cell of 128 gives s = 1, one of 64 halves
  // every measure.
  void OnResize() override {
    const float s = std::min(mRECT.W(), mRECT.H()) / 128;
    mWidgetBounds = IRECT::Around(mRECT.MidX(), mRECT.T + 78.75f * s, 57.5f * s, 57.5f * s);
  }
  void DrawLabel(IGraphics& g) override {
    // The label hangs on the dial and not on the cell: 20 high, right above it, and 15 wider on
    // either side so that the text has room.
    const IRECT& w = mWidgetBounds;
    g.DrawText(mStyle.labelText, mLabelStr, {w.L - 15, w.T - 20, w.R + 15, w.T});
  }
  void Draw(IGraphics& g) override {
    IVKnobControl::Draw(g);
    const float x = mWidgetBounds.MidX(), y = mWidgetBounds.MidY(), r = mWidgetBounds.W() / 2 - 5;
    // Each pass draws one pair: a faint long arc, then an opaque shorter one over it. With r = 20
    // the three pairs lie at radii 20, 16.5 and 25, so the third is outside the first two.
    for (int i = 0; i < rings; ++i) {
      const float radius = i < 2 ? r - 3.5f * static_cast<float>(i) : r + 5;
      g.StrokeArc({40, 255, 180, 40}, x, y, radius, -100, 60, 3);
      g.StrokeArc({255, 255, 180, 40}, x, y, radius, -40, 20, 3);
    }
  }
  // Shared by all knobs, so one assignment in Measure changes what each of them draws.
  static inline int rings = 0;
};

class Layer : public IControl {
 public:
  explicit Layer(const IRECT& r) : IControl(r) {
    SetSeeThroughLayer(true);
    SetIgnoreMouse(true);
  }
  void Draw(IGraphics& g) override { g.DrawLine({200, 255, 180, 40}, 100, 100, 900, 700, 3); }
};

class Editor : public Plugin {
 public:
  // Parameters and both functions have to be in place before OpenWindow, since the window is made
  // and filled through them and each knob is tied to a parameter by its index.
  explicit Editor(float scale) : Plugin({}, MakeConfig()) {
    for (int i = 0; i < kKnobs; ++i) GetParam(i)->InitDouble("Cutoff", 2400, 20, 20000, 1, "Hz");
    mMakeGraphicsFunc = [this, scale] {
      return HeadlessWindow::MakeGraphics(this, {1740, 1154, scale, "resources"});
    };
    mLayoutFunc = [this](IGraphics* g) {
      // A layout that runs again must not build again: it would attach every control twice and
      // double the lists below.
      if (g->NControls() == 0) Build(*g);
    };
    OpenWindow(nullptr);
  }
  // Closed here, while the members and the functions that captured this still exist.
  ~Editor() override { CloseWindow(); }

  // All that a canvas scrolls.
  void Scroll(float dx) {
    // Moves from where each control now stands, so steps add up. Hidden controls and those beside
    // the screen move too.
    for (IControl* control : canvas) control->Place(control->GetRECT().Moved(dx, 0));
  }
  // Pointers to controls that the graphics were given; nothing here deletes them.
  std::vector<IControl*> canvas;
  IControl* knob = nullptr;
  std::vector<IControl*> layers;

 private:
  // Static because it runs before the Plugin base is constructed.
  static Config MakeConfig() {
    Config config;
    config.nParams = kKnobs;
    return config;
  }
  // Controls are attached from back to front: background, panels, the parts of each knob, then the
  // layers. Background and layers stay out of the canvas and so do not scroll.
  void Build(IGraphics& g) {
    g.AttachControl(new IPanelControl(g.GetBounds(), look::kWindow));
    IVStyle style = DEFAULT_STYLE;
    style.showValue = false;
    style.labelText = {18, {255, 200, 200, 200}, kBoldFont};
    style.foreground = {255, 230, 80, 120};
    for (int b = 0; b < 3; ++b) {
      canvas.push_back(g.AttachControl(
          new IPanelControl(IRECT::Sized(20 + 560 * static_cast<float>(b), 150, 540, 900), look::kPanel)));
    }
    for (int i = 0; i < kKnobs; ++i) {
      // A tenth is on the screen; the others wait beside it or are hidden.
      const int column = i % kColumns, row = i / kColumns;
      // Each group of seven rows lies 2000 further right. Knob 200 is in row 12, column 8: y = 180
      // + 113 * 5 = 745 and x = 862 + 2000, well past the window's width of 1740.
      const float x = 30 + 104 * static_cast<float>(column),
                  y = 180 + 113 * static_cast<float>(row % kVisibleRows),
                  away = row < kVisibleRows ? 0 : 2000 * static_cast<float>(row / kVisibleRows);
      const IRECT cell = IRECT::Sized(x + away - 35, y - 30, 128, 128),
                  strip = IRECT::Sized(x + away - 18, y + 80, 94, 22);
      IControl* parts[] = {
          g.AttachControl(new RingedKnob(cell, i, "Cutoff", style)),
          g.AttachControl(new IPanelControl(strip, look::kStrip)),
          g.AttachControl(new ILambdaControl(
              strip, [](ILambdaControl*, IGraphics& gr, IRECT& r) { gr.DrawRect(look::kStripFrame, r); })),
          g.AttachControl(new ICaptionControl(strip, i, {14})),
          g.AttachControl(new IPanelControl(strip, COLOR_RED))};
      parts[4]->Hide(true);
      for (IControl* part : parts) {
        canvas.push_back(part);
        // Rows from 14 on lie off the screen anyway, so hiding every other one leaves the visible
        // part as it is.
        if (row >= 2 * kVisibleRows && row % 2) part->Hide(true);
      }
      // Knob 40 is in column 8 of row 2, at x = 862 and y = 406, so turning it changes something
      // visible.
      if (i == 40) knob = parts[0];
    }
    for (int i = 0; i < 3; ++i) layers.push_back(g.AttachControl(new Layer(g.GetBounds())));
  }
};

template <class Work>
void Time(const char* what, double budget, int count, Work work) {
  // One run goes uncounted, so that work done only the first time stays out of the figures. The
  // mean is the main figure; the budget is printed beside it and not enforced.
  work();
  double best = 1e9, sum = 0;
  for (int i = 0; i < count; ++i) {
    const auto start = std::chrono::steady_clock::now();
    work();
    const double ms =
        std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
    best = std::min(best, ms);
    sum += ms;
  }
  std::printf("  %-52s %7.3f ms  (best %.3f, budget %.1f)\n", what, sum / count, best, budget);
}

// All timings share one editor, so each starts from what the one before it left behind.
void Measure(float scale) {
  Editor editor(scale);
  IGraphics& g = *editor.Graphics();
  std::printf("scale %.2f, %d controls\n", static_cast<double>(scale), g.NControls());
  Time("asking who is dirty", 0.1, 500, [&] { g.RunFrame(); });
  double value = 0;
  Time("one knob turned beneath the layers", 1, 200, [&] {
    // Climbs by 0.01 and falls back to 0 once past 0.9, so that no two frames in a row show the
    // same value.
    editor.knob->SetValueFromUserInput(value = value > 0.9 ? 0 : value + 0.01);
    g.RunFrame();
  });
  Time("the layers move, nothing else", 8, 100, [&] {
    // The argument does not clear the mark: false asks for a redraw without the control's action.
    for (IControl* layer : editor.layers) layer->SetDirty(false);
    g.RunFrame();
  });
  // The count stays at 3 after the loop, so the scrolling and the menu are timed with rings drawn.
  for (const int rings : {0, 3}) {
    RingedKnob::rings = rings;
    Time(rings ? "complete redraw, 112 knobs with three ring pairs"
               : "complete redraw, 112 knobs with captions",
         rings ? 8 : 5, 50, [&] {
           g.ForceRedrawFrames(1);
           g.RunFrame();
         });
  }
  float way = 0;
  Time("everything scrolls", 8, 100, [&] {
    // 31 steps of 3.3 reach 102.3, and the next step goes back by just that much. The canvas thus
    // never drifts far enough to bring the waiting knobs into view.
    const float step = way > 100 ? -way : 3.3f;
    editor.Scroll(step);
    way += step;
    g.RunFrame();
  });
  IPopupMenu menu;
  // Filled before the clock starts, so that only the opening and its frame count.
  for (int i = 0; i < 5000; ++i) menu.AddItem("A preset with a name " + std::to_string(i), i);
  Time("a menu of 5,000 items opens", 20, 20, [&] {
    g.CreatePopupMenu(*editor.knob, menu, editor.knob->GetRECT());
    g.RunFrame();
  });
}

}  // namespace

int main() {
  for (const float scale : {0.5f, 1.f, 1.5f}) Measure(scale);
}
