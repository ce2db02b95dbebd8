/*
 * Computes where each part of the sample editor lies from the card's size alone. Lengths are
 * shares of its width or height, kept between a least and a most. The constructor stacks title
 * row, plot, scroll bar, curve panel and footer; Button and Curve then derive single boxes from
 * what it stored.
 */
#include "editor/samples/sample_editor_places.h"

namespace editor {
namespace {

constexpr int kButtons = 8;
constexpr float kFooter = 28, kAboveFooter = 36, kAbovePanel = 42, kBelowPlot = 39;
constexpr float kWidestGap = 24;  // between curves: in a wide window they still belong together

float Part(float share, float of, float least, float most) {
  return std::clamp(share * of, least, most);
}

}  // namespace

SampleEditorPlaces::SampleEditorPlaces(const IRECT& card, bool loops) {
  const float w = card.W(), h = card.H();
  const float sideways = Part(0.035f, w, 10, 30), margin = Part(0.03f, h, 8, 18);
  const float head = Part(0.07f, h, 28, 36), row = Part(0.75f, head, 22, 28);
  const float button = Part(0.032f, w, 24, 30), gap = Part(0.005f, w, 3, 5);
  const IRECT inner = card.Inset(sideways, margin);
  mLastButton = {inner.R - button, inner.T, inner.R, inner.T + row};
  mStep = button + gap;
  title = {inner.L, inner.T, Button(kButtons - 1).L - 8, inner.T + row};

  const float footer = inner.B - kFooter;
  const float curves = loops ? Part(0.13f, h, 48, 60) + kAbovePanel : kAboveFooter;
  // The maximum keeps the plot 1 high on a card too low for all rows, so that it can't turn upside
  // down.
  plot = {inner.L, inner.T + row + 8, inner.R, std::max(footer - curves, inner.T + row + 9)};
  bar = {plot.L, plot.B + 22, plot.R, plot.B + 34};
  if (loops) panel = {plot.L, plot.B + kBelowPlot, plot.R, footer};
  done = {inner.R - Part(0.1f, w, 60, 75), inner.B - 24, inner.R, inner.B};
  resample = {inner.L, done.T, std::min(done.L - 8, inner.L + 138), inner.B};
}

IRECT SampleEditorPlaces::Button(int slot) const {
  return mLastButton.Moved(-mStep * static_cast<float>(slot), 0);
}

IRECT SampleEditorPlaces::Curve(bool fadesOut, int shape) const {
  if (panel.Empty()) return {};
  const float half = panel.W() / 2, edge = Part(0.035f, half, 6, 12), room = half - 2 * edge;
  const float width = Part(1 / 4.6f, room, 26, 44), height = std::clamp(panel.H() - 20, 20.f, 32.f);
  // Four curves leave three gaps. With half = 400, edge is 12, room 376 and width 44; the gap of
  // 66.7 is cut to 24, so step is 68.
  const float step = width + std::min((room - 4 * width) / 3, kWidestGap);
  return IRECT::Sized(panel.L + edge + (fadesOut ? half : 0) + static_cast<float>(shape) * step,
                      panel.MidY() - height / 2 + 4, width, height);
}

}  // namespace editor
