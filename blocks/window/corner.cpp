/*
 * Lets a hand pull the window to a new size by its corner. A drag writes the size to come into
 * draggedWidth and draggedHeight of the shared WindowSize and leaves the window as it is. The
 * readout looks at these numbers in IsDirty and shows them near the corner to come. Letting go
 * hands them to SetSize, and 0 means that no drag is under way.
 */
#include "blocks/window/corner.h"

#include <cmath>

#include "framework/graphics/faces.h"

namespace blocks {
namespace {

constexpr int kWidth = 1600, kHeight = 1030;  // after a double click
constexpr float kReadoutWidth = 240, kReadoutHeight = 50;

// Works before each frame and paints nothing.
class Follower final : public IControl {
 public:
  // The function keeps a reference to the window, so the window has to outlive this control.
  explicit Follower(WindowSize& window) : IControl({}) {
    SetIgnoreMouse(true);
    SetAnimation([&window](IControl*) { window.Follow(); });
  }
  void Draw(IGraphics&) override {}
  bool IsDirty() override { return false; }
};

}  // namespace

// --- The corner

void CustomCornerResizer::OnAttached() {
  Graphics()->AttachControl(new Follower(mWindow));
}

// The lower right half of the box, cut along its diagonal. In a box of 20 by 20, a point 5 from
// the right and 10 from the bottom hits (15), one 15 and 10 away doesn't (25).
bool CustomCornerResizer::Hits(const IRECT& box, float x, float y) const {
  return box.Contains(x, y) && (box.R - x) + (box.B - y) <= box.W();
}

void CustomCornerResizer::OnMouseOver(float x, float y, const IMouseMod& mod) {
  Control::OnMouseOver(x, y, mod);
  Graphics()->SetMouseCursor(ECursor::SizeNWSE);
}

void CustomCornerResizer::OnMouseOut() {
  Control::OnMouseOut();
  Graphics()->SetMouseCursor(ECursor::Arrow);
}

void CustomCornerResizer::OnMouseDown(float x, float y, const IMouseMod&) {
  mX = x;
  mY = y;
}

// Adds the whole way since the press to the present size, not the last step, so rounding doesn't
// pile up. Pressed at 990 and now at 1040.4, a width of 1000 becomes 1050.
void CustomCornerResizer::OnMouseDrag(float x, float y, float, float, const IMouseMod&) {
  const auto dragged = [](int size, float way, int least) {
    return std::max(size + static_cast<int>(std::lround(way)), least);
  };
  mWindow.draggedWidth = dragged(Graphics()->Width(), x - mX, IGraphics::kMinWidth);
  mWindow.draggedHeight = dragged(Graphics()->Height(), y - mY, IGraphics::kMinHeight);
}

void CustomCornerResizer::End() {
  mWindow.draggedWidth = mWindow.draggedHeight = 0;
}

void CustomCornerResizer::OnMouseUp(float, float, const IMouseMod&) {
  // Copied first, because End sets both to 0. After a press without a drag they are 0 already, and
  // nothing is resized.
  const int width = mWindow.draggedWidth, height = mWindow.draggedHeight;
  End();
  if (width > 0) mWindow.SetSize(width, height);
}

void CustomCornerResizer::OnMouseDblClick(float, float, const IMouseMod&) {
  mWindow.SetSize(kWidth, kHeight);
  mWindow.SetScale(mWindow.Scale());  // as far as the screen has room
}

// Three ridges, as on things that want to be pulled.
void CustomCornerResizer::Paint(IGraphics& g, const IRECT& box) {
  const IColor ground = GetMouseIsOver() ? look::kFaceOn : look::kFace;
  g.FillTriangle(ground, box.R, box.B, box.R, box.T, box.L, box.B);
  for (const float way : {8.f, 14.f, 20.f})
    g.DrawLine(look::kTextOnFace, box.R - way, box.B - 2, box.R - 2, box.B - way, 1.5f);
}

// --- What it says

bool SizeReadout::IsDirty() {
  std::string text;
  if (mWindow.draggedWidth > 0)
    text =
        "RESIZING TO: " + std::to_string(mWindow.draggedWidth) + "x" + std::to_string(mWindow.draggedHeight);
  if (text != mText) {
    mText = std::move(text);
    // The nearer of the two edges: in a window 1000 wide, a drag to 1200 puts the readout's right
    // side at 1000, where it can still be seen, and a drag to 800 puts it at 800.
    const float right = static_cast<float>(std::min(mWindow.draggedWidth, Graphics()->Width()));
    const float bottom = static_cast<float>(std::min(mWindow.draggedHeight, Graphics()->Height()));
    // Without a text it stays where it was, and the redraw there clears it.
    if (!mText.empty()) Place({right - kReadoutWidth, bottom - kReadoutHeight, right, bottom});
    SetDirty(false);
  }
  return Control::IsDirty();
}

void SizeReadout::Paint(IGraphics& g, const IRECT& box) {
  if (mText.empty()) return;
  const IRECT card{box.L + 8, box.T + 8, box.R - 12, box.B - 12};
  DrawCard(g, card);
  g.DrawText({15, look::kCardText, kBoldFont}, mText, card);
  g.FillRect(look::kAccent, box.FromRight(2));
  g.FillRect(look::kAccent, box.FromBottom(2));
}

}  // namespace blocks
