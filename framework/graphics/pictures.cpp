/*
 * Shows pictures that exist already: bitmaps from PNG files, images whose pixels the caller
 * supplies, and layers painted earlier. Images and layers that fit pixel for pixel are overlaid
 * unchanged and otherwise scaled by DrawStretched, while bitmaps are scaled into a copy that is
 * kept. Bitmaps and unscaled layers go through State::Put and may wait in the paint list, so their
 * pixels must last until it runs; the rest is painted directly. Either way the trace has to hear
 * of everything that changes the result.
 */
#include <bit>
#include <cmath>
#include <cstring>

#include "framework/graphics/blend.h"
#include "framework/graphics/painter.h"
#include "framework/graphics/painter_state.h"
#include "framework/graphics/png.h"

#pragma GCC optimize("O3")  // whole pictures are converted here

// Pictures and layers: what was drawn, loaded or computed before and is shown again.
namespace iplug::igraphics {
namespace {

struct Stretch {
  float l, t, r, b;  // of the source, in its pixels
  raster::Box to;    // where that goes, in pixels of the target
  cairo_extend_t beyond = CAIRO_EXTEND_PAD;
  cairo_filter_t filter = CAIRO_FILTER_BILINEAR;
};

void DrawStretched(const raster::Target& target, const Surface& from, const Stretch& stretch,
                   const PixelRect& part, float opacity) {
  const PixelRect clip = part.Intersection(target.clip);
  const float w = stretch.to.r - stretch.to.l, h = stretch.to.b - stretch.to.t;
  // Written as !(w > ...) so that a NaN is turned away as well. The sizes are divisors below.
  if (!target.surface || !from || clip.Empty() || !(w > 0.01f && h > 0.01f) || !(opacity > 0)) return;
  cairo_t* cairo = cairo_create(target.surface->Cairo());
  cairo_rectangle(cairo, clip.l, clip.t, clip.W(), clip.H());
  cairo_clip(cairo);
  cairo_pattern_t* pattern = cairo_pattern_create_for_surface(from.Cairo());
  // Cairo wants the way back, from target to source. For a source of 0 to 100 shown at 20 to 70,
  // perX is 2 and the offset 0 - 20 * 2 = -40, so 20 leads to 0 and 70 to 100.
  const double perX = (stretch.r - stretch.l) / w, perY = (stretch.b - stretch.t) / h;
  cairo_matrix_t matrix;
  cairo_matrix_init(&matrix, perX, 0, 0, perY, stretch.l - stretch.to.l * perX,
                    stretch.t - stretch.to.t * perY);
  cairo_pattern_set_matrix(pattern, &matrix);
  cairo_pattern_set_filter(pattern, stretch.filter);
  cairo_pattern_set_extend(pattern, stretch.beyond);
  cairo_set_source(cairo, pattern);
  if (opacity >= 1) {
    cairo_paint(cairo);
  } else {
    cairo_paint_with_alpha(cairo, opacity);
  }
  cairo_pattern_destroy(pattern);
  cairo_destroy(cairo);
}

PixelRect Around(const raster::Box& box) {
  // Limited before the cast, because converting a float that no int can hold is undefined.
  const auto whole = [](float x) { return static_cast<int>(std::clamp(NearestPixel(x), -1e6f, 1e6f)); };
  return {whole(box.l), whole(box.t), whole(box.r), whole(box.b)};
}

bool Drawable(const IRECT& r) {
  // One infinity or NaN among the four spoils the sum, so a single test covers them all.
  return !r.Empty() && std::isfinite(r.L + r.T + r.R + r.B);
}

struct Alphas {
  uint32_t least, most;  // 255 and 0 are certain, the rest says no more than "something in between"
};

// Red and blue change places; where all is solid, there is no more to do.
Alphas SwapColours(uint32_t* to, const uint8_t* rgba, int n) {
  // The bytes R, G, B, A are read as 0xAABBGGRR, and the swap makes Cairo's 0xAARRGGBB of it. That
  // holds for this byte order alone.
  static_assert(std::endian::native == std::endian::little);
  uint32_t all = ~0u, any = 0;
  for (int x = 0; x < n; ++x) {
    uint32_t c;
    std::memcpy(&c, rgba + 4 * x, 4);
    // The AND of the alphas is 255 only if each one is, and the OR is 0 only if each one is.
    // Alphas of 0x80 and 0x7F give 0 and 255, which proves nothing about either.
    all &= c;
    any |= c;
    to[x] = (c & 0xFF00FF00) | (c >> 16 & 0xFF) | (c & 0xFF) << 16;
  }
  return {all >> 24, any >> 24};
}

// A premultiplied colour can't be stronger than its alpha.
void LimitColours(uint32_t* pixels, int n) {
  for (int x = 0; x < n; ++x) {
    const uint32_t c = pixels[x], a = c >> 24;
    const uint32_t r = std::min(c >> 16 & 255, a), g = std::min(c >> 8 & 255, a), b = std::min(c & 255, a);
    pixels[x] = a << 24 | r << 16 | g << 8 | b;
  }
}

// `rgba` is laid out as the whole picture, to.Width() pixels a row, even if only the columns from
// fromX on are converted. Columns outside the picture are cut off.
void ConvertPixels(Surface& to, const uint8_t* rgba, int flags, int fromX, int n) {
  const PixelRect part = to.Bounds().Intersection({fromX, 0, fromX + n, to.Height()});
  for (int y = part.t; y < part.b; ++y) {
    const uint8_t* from = rgba + (static_cast<ptrdiff_t>(y) * to.Width() + part.l) * 4;
    uint32_t* row = to.Row(y) + part.l;
    const Alphas alphas = SwapColours(row, from, part.W());
    if (alphas.least == 255) continue;
    if (alphas.most == 0) {
      // Colours under an alpha of 0 must go, or they would add light when the picture is blended.
      std::fill_n(row, part.W(), 0);
    } else if (flags & Painter::kPremultiplied) {
      LimitColours(row, part.W());
    } else {
      // Made solid first, so that scaling by the pixel's own alpha brings the alpha back to itself
      // and premultiplies the colours: 0x80FF0000 becomes about 0x80800000.
      for (int x = 0; x < part.W(); ++x) row[x] = raster::Scaled(row[x] | 0xFF000000, row[x] >> 24);
    }
  }
}

}  // namespace

// --- Bitmaps

float IBitmap::W() const {
  return mPixels ? static_cast<float>(mPixels->surface.Width()) : 0;
}

float IBitmap::H() const {
  // The states lie below one another, and rows left over by the division belong to none: 100 rows
  // in 3 states make 33 each.
  return mPixels ? static_cast<float>(mPixels->surface.Height() / mPixels->states) : 0;
}

std::string IBitmap::GetName() const {
  return mPixels ? mPixels->name : std::string();
}

IBitmap Painter::LoadBitmap(const char* name, int states) {
  IBitmap bitmap;
  if (!name || !*name) return bitmap;
  // Each name is read from disk once. A later call gets the same pixels with the number of states
  // given first, whatever it asks for.
  const auto [at, isNew] = mState->bitmaps.try_emplace(name);
  if (isNew) {
    auto pixels = std::make_shared<IBitmap::Pixels>();
    const std::string path = name;
    pixels->surface = ReadPNG(path.find('/') == 0 ? path : mState->resources + "/" + path);
    pixels->name = name;
    // Every state gets at least one row. The inner max keeps the limits in order for a surface
    // that couldn't be read and has height 0.
    pixels->states = std::clamp(states, 1, std::max(1, pixels->surface.Height()));
    if (pixels->surface) at->second = std::move(pixels);  // else it stays known as missing
  }
  bitmap.mPixels = at->second;
  return bitmap;
}

void Painter::DrawBitmap(const IBitmap& bitmap, const IRECT& r, int state) {
  if (!bitmap || !Drawable(r)) return;
  IBitmap::Pixels& pixels = *bitmap.mPixels;
  const raster::Box box = mState->Snapped(r);
  const PixelRect place = Around(box);
  if (place.Empty()) return;
  // Only one size and state is kept, so a bitmap shown in two sizes by turns is scaled anew each
  // time.
  if (pixels.fitted.Width() != place.W() || pixels.fitted.Height() != place.H() ||
      pixels.fittedState != state) {
    mState->list.Run();  // which may still want the old one
    pixels.fitted = Surface(place.W(), place.H());
    pixels.fittedState = state;
    // With 160 rows in 4 states, state 2 begins at row 80; state 9 is taken as 3 and begins at
    // 120.
    const float height = bitmap.H(),
                top = height * static_cast<float>(std::clamp(state, 0, pixels.states - 1));
    const raster::Box whole{0, 0, static_cast<float>(place.W()), static_cast<float>(place.H())};
    DrawStretched({&pixels.fitted, pixels.fitted.Bounds()}, pixels.surface,
                  {0, top, bitmap.W(), top + height, whole, CAIRO_EXTEND_PAD, CAIRO_FILTER_GOOD},
                  pixels.fitted.Bounds(), 1);
  }
  // The paint keeps the address of `fitted`, not its pixels, which is why the list has to run
  // before they are replaced.
  mState->Put(
      place,
      [from = &pixels.fitted, place](const raster::Target& t) {
        raster::Overlay(t, *from, place.l, place.t, 1);
      },
      std::string_view(pixels.name), state);
}

// --- Pictures that change

int Painter::CreateImage(int width, int height, const uint8_t* rgba, int flags) {
  Surface pixels(width, height);
  if (!pixels) return 0;
  // Numbers start at 1, which leaves 0 to say that no image was made.
  const int id = ++mState->lastImage;
  mState->images[id] = {std::move(pixels), flags};
  if (rgba) UpdateImage(id, rgba);
  return id;
}

void Painter::UpdateImage(int id, const uint8_t* rgba) {
  const auto at = mState->images.find(id);
  if (at != mState->images.end() && rgba) {
    // The trace sees this number instead of the pixels. Without a new one, a changed image would
    // pass for the old one.
    at->second.version = ++mState->lastNumber;
    ConvertPixels(at->second.pixels, rgba, at->second.flags, 0, at->second.pixels.Width());
  }
}

void Painter::UpdateImageColumns(int id, int x, int n, const uint8_t* rgba) {
  const auto at = mState->images.find(id);
  if (at == mState->images.end() || !rgba) return;
  at->second.version = ++mState->lastNumber;
  ConvertPixels(at->second.pixels, rgba, at->second.flags, x, n);
}

// DrawImage leaves nothing in the paint list that points at these pixels, so an image may go in
// the middle of a frame.
void Painter::DeleteImage(int id) {
  mState->images.erase(id);
}

// The whole picture is laid over `spans`, but only `fill` is painted. Where that reaches further,
// the edge pixels go on or, with kRepeatX, the picture starts over.
void Painter::DrawImage(int id, const IRECT& spans, const IRECT& fill, float opacity) {
  const auto at = mState->images.find(id);
  if (at == mState->images.end() || !Drawable(spans) || !Drawable(fill)) return;
  const Surface& pixels = at->second.pixels;
  const PixelRect place = Around(mState->Snapped(fill));
  mState->Touch(place);
  const raster::Box to{mState->X(spans.L), mState->Y(spans.T), mState->X(spans.R), mState->Y(spans.B)};
  // Put isn't used here, so what it would note is noted by hand.
  PaintTrace& trace = mState->trace;
  trace.Add(id);
  trace.Add(at->second.version);
  trace.Add(place);
  trace.AddSpot(to.l, to.t);
  trace.AddSpot(to.r, to.b);
  // The trace counts in steps of 1/64. Unscaled, 0.5 and 0.505 would both be 32; times 100 they
  // are 3200 and 3232.
  trace.Add(opacity * 100);
  // As large as it is, it is copied.
  const float x = NearestPixel(to.l), y = NearestPixel(to.t);
  const auto isNear = [](float a, float b) { return std::fabs(a - b) < 0.02f; };
  // A picture 200 wide at 30.01 to 230.01 is copied to 30; at 30.4 it has to be resampled.
  if (isNear(to.r - to.l, static_cast<float>(pixels.Width())) && isNear(to.l, x) && isNear(to.t, y) &&
      isNear(to.b - to.t, static_cast<float>(pixels.Height())) && !(at->second.flags & kRepeatX)) {
    raster::Target target = mState->Direct();
    // Overlay gets no other limit, so `fill` has to narrow the clip.
    target.clip = target.clip.Intersection(place);
    return raster::Overlay(target, pixels, static_cast<int>(x), static_cast<int>(y), opacity);
  }
  DrawStretched(mState->Direct(), pixels,
                {0, 0, static_cast<float>(pixels.Width()), static_cast<float>(pixels.Height()), to,
                 at->second.flags & kRepeatX ? CAIRO_EXTEND_REPEAT : CAIRO_EXTEND_PAD},
                place, opacity);
}

// --- Layers

void Painter::DrawFittedLayer(const ILayerPtr& layer, const IRECT& r, float opacity) {
  if (!layer || !layer->mSurface || !Drawable(r) || !Drawable(layer->mBounds)) return;
  const IRECT& bounds = layer->mBounds;
  // At scale 2, bounds.L of 10.25 lies at 20.5; if the surface starts at 20, `left` is 0.5.
  const float s = layer->mScale, left = bounds.L * s - static_cast<float>(layer->mX),
              top = bounds.T * s - static_cast<float>(layer->mY);  // where the bounds begin on the surface
  const bool sameSize = s == mState->scale && std::abs(r.W() - bounds.W()) * s < 0.5f &&
                        std::abs(r.H() - bounds.H()) * s < 0.5f;
  if (sameSize) {
    // Rounded to a whole pixel so that the layer is moved without being resampled: a target of
    // 100.5 less a `left` of 0.5 gives 100.
    const int x = static_cast<int>(std::lround(std::clamp(mState->X(r.L) - left, -1e6f, 1e6f)));
    const int y = static_cast<int>(std::lround(std::clamp(mState->Y(r.T) - top, -1e6f, 1e6f)));
    // The paint has a bare pointer and may run later, so the list is given the owner too. Inside a
    // layer it runs at once.
    if (mState->layers.empty()) mState->list.Hold(layer->mSurface);
    mState->Put(
        layer->mSurface->Bounds().Moved(x, y),
        [from = layer->mSurface.get(), x, y, opacity](const raster::Target& t) {
          raster::Overlay(t, *from, x, y, opacity);
        },
        layer->mNumber, opacity * 100);
    return;
  }
  const raster::Box to{mState->X(r.L), mState->Y(r.T), mState->X(r.R), mState->Y(r.B)};
  const PixelRect place = Around(to);
  mState->trace.Add(place);
  mState->trace.Add(layer->mNumber);
  mState->trace.Add(opacity * 100);
  mState->Touch(place);
  DrawStretched(mState->Direct(), *layer->mSurface,
                {left, top, left + bounds.W() * s, top + bounds.H() * s, to}, place, opacity);
}

// --- What many controls have in common

IRECT Painter::Aligned(const IRECT& r) const {
  // Moves the middle onto a whole pixel and keeps the size. At scale 1.5 a middle of 10.5 is pixel
  // 15.75, so the box moves by 0.25 / 1.5, about 0.17.
  const float s = mState->scale, x = r.MidX() * s, y = r.MidY() * s;
  if (!Drawable(r)) return r;
  return r.Moved((NearestPixel(x) - x) / s, (NearestPixel(y) - y) / s);
}

void Painter::DrawShared(SharedPaint paint, int variant, const IRECT& r, float reach) {
  constexpr size_t kMost = 48;  // a window shows a few sizes, each in a few variants
  if (!Drawable(r)) return;
  std::vector<SharedDrawing>& shared = mState->shared;
  const float scale = mState->scale;
  // Place and `reach` aren't compared: the layer can be moved, but the same paint, variant and
  // size must come with the same reach.
  const auto same = [&](const SharedDrawing& drawing) {
    return drawing.paint == paint && drawing.variant == variant && drawing.scale == scale &&
           std::abs(drawing.width - r.W()) * scale < 0.02f &&
           std::abs(drawing.height - r.H()) * scale < 0.02f;
  };
  auto at = std::find_if(shared.begin(), shared.end(), same);
  if (at == shared.end()) {
    // Drops the oldest 24 at once, by when they were made and not by when they were last used.
    if (shared.size() >= kMost) shared.erase(shared.begin(), shared.begin() + kMost / 2);
    StartLayer(nullptr, r.Grown(reach));
    paint(*this, r, variant);
    // The end is looked up only after paint(), which may call DrawShared itself and make the
    // vector grow.
    at = shared.insert(shared.end(), {paint, variant, r.W(), r.H(), scale, EndLayer()});
  }
  // Grown just as the layer was, so that the sizes agree and it is copied, not stretched.
  DrawFittedLayer(at->layer, r.Grown(reach));
}

}  // namespace iplug::igraphics
