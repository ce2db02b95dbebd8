/*
 * Keeps one image in the graphics for a picture that may change, and sends pixels only when
 * needed.
 */
#include "controls/live_picture.h"

#include <utility>

namespace controls {

LivePicture::~LivePicture() {
  // mGraphics is the one last passed to Update and must still live here.
  if (mId > 0) mGraphics->DeleteImage(mId);
}

void LivePicture::Show(IGraphics& g, std::shared_ptr<const void> source, int width, int height,
                       const void* rgba) {
  // Sources are compared by address; an empty one goes on and frees the image.
  if (source && source == mSource) return;
  mSource = std::move(source);
  if (mSource) return Update(g, width, height, rgba);
  if (mId > 0) g.DeleteImage(std::exchange(mId, 0));
}

void LivePicture::Update(IGraphics& g, int width, int height, const void* rgba) {
  mGraphics = &g;
  const auto* pixels = static_cast<const uint8_t*>(rgba);
  // At the same size the image is kept and only its pixels change; otherwise it is made anew.
  if (mId > 0 && width == mWidth && height == mHeight) return g.UpdateImage(mId, pixels);
  if (mId > 0) g.DeleteImage(mId);
  mWidth = width;
  mHeight = height;
  mId = g.CreateImage(width, height, pixels, IGraphics::kPremultiplied);
}

void LivePicture::DrawFitted(IGraphics& g, const IRECT& box) const {
  const IRECT place = box.Fitted(static_cast<float>(mWidth), static_cast<float>(mHeight));
  Draw(g, place, place);
}

}  // namespace controls
