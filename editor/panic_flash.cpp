/*
 * Lays a red glow over the window, strongest at the edges, that fades within half a second.
 * Trigger shows the control and starts the animation, whose callback hides it again at the end.
 */
#include "editor/panic_flash.h"

namespace editor {

using namespace iplug;
using namespace iplug::igraphics;

namespace {

constexpr int kMilliseconds = 500;
constexpr float kEdgeAlpha = 160;

}  // namespace

PanicFlashOverlay::PanicFlashOverlay(const IRECT& window) : IControl(window) {
  SetIgnoreMouse(true);
  SetSeeThroughLayer(true);
  Hide(true);
}

void PanicFlashOverlay::Trigger() {
  Hide(false);
  SetAnimation([](IControl* control) {
    if (control->GetAnimationProgress() < 1) return;
    control->OnEndAnimation();
    control->Hide(true);
  });
  StartAnimation(kMilliseconds);
}

void PanicFlashOverlay::Draw(IGraphics& g) {
  const float p = std::min(static_cast<float>(GetAnimationProgress()), 1.f);
  // Smoothstep: at p = 0.5 this is 0.25 * 2 = 0.5, which leaves an edge alpha of 80.
  const float fade = p * p * (3 - 2 * p);
  const IColor red{0, 255, 24, 16};
  const auto edge = static_cast<int>((1 - fade) * kEdgeAlpha);
  g.PathTransformSave();
  g.PathTransformTranslate(mRECT.MidX(), mRECT.MidY());
  // Stretches the round gradient into an ellipse of the window's proportions.
  g.PathTransformScale(mRECT.W() / 200, mRECT.H() / 200);
  g.PathRect({-100, -100, 100, 100});
  g.PathFill(Gradient::Radial(0, 0, 100, {{0.35f, red}, {1, red.WithAlpha(edge)}}));
  g.PathTransformRestore();
}

}  // namespace editor
