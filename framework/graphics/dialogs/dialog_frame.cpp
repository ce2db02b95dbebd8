/*
 * Fits a dialog into the window by one zoom factor: a resize picks it and places the dialog in
 * window size divided by it, and drawing scales by the same factor.
 */
#include "framework/graphics/dialogs/dialog_frame.h"

#include "framework/graphics/graphics.h"

namespace iplug::igraphics {

void DialogFrame::OnResize() {
  // As large as at scale 1, if there is room.
  const float wanted = std::max(1.f, 1 / Graphics()->GetBackingPixelScale());
  const float least = mDialog->Bends() ? 1 : 0.5f;
  const float fits = std::min((mRECT.W() - 16) / mDialog->Width(), (mRECT.H() - 16) / mDialog->Height());
  // The lower bound beats the room, so in a tiny window the dialog can be larger than fits.
  mZoom = std::max(least, std::min(wanted, fits));
  mDialog->SetZoom(mZoom);
  mDialog->Place({0, 0, mRECT.W() / mZoom, mRECT.H() / mZoom});
}

void DialogFrame::OnRescale() {
  Place(Graphics()->GetBounds());
}

void DialogFrame::Draw(IGraphics& g) {
  const Painter::Zoom zoom(g, mZoom);
  mDialog->Draw(g);
}

}  // namespace iplug::igraphics
