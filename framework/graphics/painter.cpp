/*
 * Turns drawing calls in UI units into pixel shapes that are put down for later painting, and
 * keeps a number that tells what a control's picture looks like. A frame goes from BeginFrame
 * through BeginControl and EndControl pairs to EndFrame; the pixels are there only after
 * FinishFrames. All calls share one state: the target with its clip, a stack of open layers, the
 * scale and the trace. Opening a layer swaps the target for one of its own, and closing it brings
 * back the outer target and trace.
 */
#include "framework/graphics/painter.h"

#include <cmath>

#include "framework/graphics/painter_state.h"
#include "framework/graphics/spare_fonts.h"

namespace iplug::igraphics {
namespace {

// One infinite edge or NaN spoils the sum, so a single test covers all four.
bool Finite(const IRECT& r) {
  return std::isfinite(r.L + r.T + r.R + r.B);
}

// Converting a float beyond the range of int is undefined, hence the clamp. NaN passes through it
// and has to be ruled out before.
int Whole(float x) {
  return static_cast<int>(std::clamp(x, -1e6f, 1e6f));
}

}  // namespace

// Only the cairo context is destroyed; the surface belongs to somebody else and is just forgotten.
void DrawTarget::Release() {
  if (cairo) cairo_destroy(cairo);
  *this = {};
}

// Inside a layer nothing counts, as its pixels don't land in the frame. The part is cut by the
// control's own clip but not by the region, so the result may reach beyond what is being
// repainted.
void Painter::State::Touch(const PixelRect& part) {
  if (layers.empty()) target.covered = target.covered.Union(part.Intersection(target.ownClip));
}

// Rounds outwards: 1.2 to 3.1 becomes 1 to 4.
PixelRect Painter::State::Around(float l, float t, float r, float b) {
  return {Whole(std::floor(l)), Whole(std::floor(t)), Whole(std::ceil(r)), Whole(std::ceil(b))};
}

raster::Box Painter::State::Snapped(const IRECT& r) const {
  const auto snap = [](float from, float to, float& a, float& b) {
    a = NearestPixel(from);
    b = NearestPixel(to);
    if (to - from < 1) {  // too thin to have two edges
      a = std::floor(from + 0.01f);
      b = a + to - from;
    } else if (b <= a) {
      b = a + 1;
    }
  };
  raster::Box box;
  snap(X(r.L), X(r.R), box.l, box.r);
  snap(Y(r.T), Y(r.B), box.t, box.b);
  return box;
}

Painter::Painter(std::string resourceFolder) : mState(std::make_unique<State>(std::move(resourceFolder))) {
  mState->ResetTransform();
  for (const auto& [id, file] : {std::pair{kRegularFont, "Roboto-Regular.ttf"},
                                 {kMediumFont, "Roboto-Medium.ttf"},
                                 {kBoldFont, "Roboto-Bold.ttf"}}) {
    mState->fonts.Load(id, file);
  }
  // Better the machine's own letters than none.
  if (!mState->fonts.Knows(kRegularFont)) mState->fonts.Load(kRegularFont, FindFontFor('A').path);
}

// Each EndLayer destroys the context of one layer and brings back the target below, so the last
// Release meets the outermost one.
Painter::~Painter() {
  while (!mState->layers.empty()) EndLayer();
  mState->target.Release();
}

float Painter::Scale() const {
  return mState->scale;
}

void Painter::SetScale(float scale) {
  mState->scale = scale;
}

// Rounds outwards, so no touched pixel is left out: 1 to 3 units at scale 1.5 are 1.5 to 4.5,
// which gives 1 to 5.
PixelRect Painter::ToPixels(const IRECT& r) const {
  if (r.Empty() || !Finite(r)) return {};
  const float s = mState->scale;
  return {Whole(std::floor(r.L * s)), Whole(std::floor(r.T * s)), Whole(std::ceil(r.R * s)),
          Whole(std::ceil(r.B * s))};
}

void Painter::BeginFrame(Surface& target, const PixelRect& region) {
  mState->target.Release();
  mState->target.surface = target ? &target : nullptr;
  mState->target.frame = region.Intersection(target.Bounds());
  // Turning to another surface first paints all that waits for the last one, so an empty frame
  // leaves the list alone.
  if (!mState->target.frame.Empty()) mState->list.SetSurface(&target);
}

void Painter::EndFrame() {
  mState->target.Release();
}

// The target surfaces, and those given to LayGround, must live and stay as they are until this has
// run.
void Painter::FinishFrames() {
  mState->list.Run();
}

void Painter::LayGround(const Surface* below) {
  const PixelRect& frame = mState->target.frame;
  // Only the pointer is captured, and it is followed when the list runs. The step goes straight to
  // the list, so the ground counts neither as covered nor in the trace.
  mState->list.Add(frame, frame, [below](const raster::Target& target) {
    if (below) {
      target.surface->Copy(*below, target.clip);
    } else {
      target.surface->Clear(target.clip, 0xff000000);
    }
  });
}

void Painter::BeginControl(const PixelRect& within, const PixelRect& place) {
  mState->trace.Begin(place);
  mState->target.covered = {};
  // The region has to be set before the clip is lifted, because PathClipRegion works out the new
  // clip from it.
  mState->target.region = mState->target.frame.Intersection(within);
  PathClipRegion();
}

PixelRect Painter::EndControl() {
  while (!mState->layers.empty()) EndLayer();  // one that was forgotten
  // Layers must be closed by now: while one is open the target is the layer's, and clip and path
  // would be reset there instead of in the frame.
  PathClipRegion();
  PathClear();
  mState->savedTransforms.clear();
  mState->ResetTransform();
  return mState->target.covered;
}

uint64_t Painter::Trace() const {
  return mState->trace.Sum();
}

// Runs `paint` for its trace alone. A tiny layer keeps it away from the frame and its coverage,
// and an empty clip keeps it from painting. The region is emptied as well, since a PathClipRegion
// inside `paint` would otherwise bring the clip back. The sum starts from a fixed 1, so that what
// was drawn before has no influence, and it is read before EndLayer puts the earlier one back.
uint64_t Painter::TraceOf(const std::function<void()>& paint) {
  const uint64_t before = mState->trace.Sum();
  StartLayer(nullptr, {0, 0, 1 / mState->scale, 1 / mState->scale});
  mState->target.region = mState->target.clip = {};
  mState->trace.SetSum(1);
  paint();
  const uint64_t sum = mState->trace.Sum();
  EndLayer();
  mState->trace.SetSum(before);
  return sum;
}

// --- Shapes

void Painter::FillRect(const Shade& c, const IRECT& r) {
  if (r.Empty() || !Finite(r)) return;
  const raster::Box box = mState->Snapped(r);
  // Captured by value, because painting may wait until the list runs, long after the arguments are
  // gone.
  mState->Put(
      box, [=](const raster::Target& t) { raster::FillBox(t, c, box); }, c);
}

void Painter::FillRoundRect(const Shade& c, const IRECT& r, float radius) {
  if (r.Empty() || !Finite(r)) return;
  const raster::Box box = mState->Snapped(r);
  const float corner = radius * mState->scale;
  mState->Put(
      box, [=](const raster::Target& t) { raster::FillRoundBox(t, c, box, corner); }, c, corner);
}

void Painter::DrawRect(const Shade& c, const IRECT& r, float width) {
  DrawRoundRect(c, r, 0, width);
}

void Painter::DrawRoundRect(const Shade& c, const IRECT& r, float radius, float width) {
  // Written as a negated comparison so that a width of NaN is refused too.
  if (r.Empty() || !Finite(r) || !(width > 0)) return;
  raster::Box box = mState->Snapped(r);
  // The line runs along the edge: a thin one inside it, so that it hides the edge, a wide one to both sides.
  const float pixels = width * mState->scale, outside = std::floor(pixels / 2);
  // A line of 1 pixel has 0 outside and lies wholly within the box; one of 4 grows the box by 2 on
  // each side. The corner grows by the same amount to stay parallel, but a square one stays
  // square.
  box = {box.l - outside, box.t - outside, box.r + outside, box.b + outside};
  const float corner = radius > 0 ? radius * mState->scale + outside : 0;
  mState->Put(
      box, [=](const raster::Target& t) { raster::StrokeRoundBox(t, c, box, corner, pixels); }, c, corner,
      pixels);
}

void Painter::FillCircle(const Shade& c, float cx, float cy, float radius) {
  const float x = mState->X(cx), y = mState->Y(cy), r = radius * mState->scale;
  if (!(r > 0) || !std::isfinite(x + y + r)) return;
  // The extra pixel all round leaves room for the soft edge. An inner radius of -1 means that
  // there is no hole.
  mState->Put(
      raster::Box{x - r - 1, y - r - 1, x + r + 1, y + r + 1},
      [=](const raster::Target& t) { raster::FillRing(t, c, x, y, -1, r); }, c);
}

void Painter::DrawCircle(const Shade& c, float cx, float cy, float radius, float width) {
  const float x = mState->X(cx), y = mState->Y(cy), r = radius * mState->scale,
              half = width * mState->scale / 2;
  if (!(r > 0) || !(half > 0) || !std::isfinite(x + y + r + half)) return;
  // A line wider than the circle closes the hole: radius 2 with half a width of 3 gives inner -1
  // and outer 5.
  const float inner = r > half ? r - half : -1, outer = r + half;
  mState->Put(
      raster::Box{x - outer - 1, y - outer - 1, x + outer + 1, y + outer + 1},
      [=](const raster::Target& t) { raster::FillRing(t, c, x, y, inner, outer); }, c, inner);
}

void Painter::StrokeArc(IColor c, float cx, float cy, float radius, float angle1, float angle2, float width) {
  const float x = mState->X(cx), y = mState->Y(cy), r = radius * mState->scale,
              half = width * mState->scale / 2;
  if (!(r > 0) || !(half > 0) || !std::isfinite(x + y + r + half)) return;
  const float inner = std::max(r - half, 0.f), outer = r + half;
  // Sorted, so the same arc comes out whichever angle is given first.
  const float from = std::min(angle1, angle2), to = std::max(angle1, angle2);
  mState->Put(
      raster::Box{x - outer - 1, y - outer - 1, x + outer + 1, y + outer + 1},
      [=](const raster::Target& t) { raster::FillArc(t, c, x, y, inner, outer, from, to); }, c, inner, from,
      to);
}

void Painter::DrawLine(IColor c, float x1, float y1, float x2, float y2, float width, EEnds ends) {
  float ax = mState->X(x1), ay = mState->Y(y1), bx = mState->X(x2), by = mState->Y(y2);
  const float pixels = width * mState->scale;
  if (!(pixels > 0) || !std::isfinite(ax + ay + bx + by + pixels)) return;
  // Lines that stand or lie keep sharp edges.
  const auto snap = [&](float& a, float& b) {
    // The middle is placed so that both edges meet whole pixels. A line of 1 pixel at 10.3 begins
    // at 9.8, which goes to 10, so its middle is 10.5; one of 2 pixels goes from 9.3 to 9 and has
    // its middle at 10. Both ends get the same value, which also removes a tiny slant.
    const float whole = std::max(1.f, std::round(pixels));
    a = b = NearestPixel(a - whole / 2) + whole / 2;
  };
  if (std::abs(ax - bx) < 0.01f) snap(ax, bx);
  if (std::abs(ay - by) < 0.01f) snap(ay, by);
  const float reach = pixels / 2 + 1;
  const bool round = ends == EEnds::Round;
  mState->Put(
      raster::Box{std::min(ax, bx) - reach, std::min(ay, by) - reach, std::max(ax, bx) + reach,
                  std::max(ay, by) + reach},
      [=](const raster::Target& t) { raster::FillLine(t, c, ax, ay, bx, by, pixels, round); }, c,
      Spot{ax, ay}, Spot{bx, by}, pixels, round);
}

void Painter::DrawDottedLine(IColor c, float x1, float y1, float x2, float y2, float width, float dash) {
  const float dx = x2 - x1, dy = y2 - y1, length = std::sqrt(dx * dx + dy * dy);
  // Limits the loop to some 50,000 dashes, and ensures that each step is large enough to move
  // `at`. NaN fails these comparisons as well.
  if (!(dash > 0) || !(length > 0) || !(length / dash < 1e5f)) return;
  for (float at = 0; at < length; at += 2 * dash) {
    // The last dash is cut at the end of the line: length 9 with dash 2 gives 0 to 2, 4 to 6 and 8
    // to 9.
    const float a = at / length, b = std::min(at + dash, length) / length;
    DrawLine(c, x1 + dx * a, y1 + dy * a, x1 + dx * b, y1 + dy * b, width);
  }
}

void Painter::DrawShadow(const IRECT& body, float radius, float drop, float blur, IColor c) {
  if (body.Empty() || !Finite(body)) return;
  const raster::Box box = mState->Snapped(body);
  const float s = mState->scale, reach = blur * s, corner = radius * s, below = drop * s;
  // The room for the blur moves down with the shadow: a drop of 2 and a blur of 6 pixels reach 4
  // above the body, 8 below and 6 to each side.
  mState->Put(
      raster::Box{box.l - reach, box.t + below - reach, box.r + reach, box.b + below + reach},
      [=](const raster::Target& t) { raster::FillShadow(t, c, box, corner, below, reach); }, c, corner, below,
      reach);
}

// --- Text

namespace {
// More has no room on any line. Texts come from anywhere, and one letter can carry any number of accents.
std::string_view Drawn(std::string_view text) {
  size_t most = 4000;  // bytes
  if (text.size() <= most) return text;
  while ((text[most] & 0xC0) == 0x80) --most;  // not within a character
  // The byte at `most` now begins a character, so the cut falls between two: one of three bytes
  // that starts at 3999 is left out whole.
  return text.substr(0, most);
}
}  // namespace

void Painter::DrawText(const IText& text, std::string_view whole, const IRECT& box) {
  const std::string_view str = Drawn(whole);
  if (str.empty() || !Finite(box)) return;
  // Holds for 90, -90 and 270 degrees alike, since 270 leaves 90 after division by 180.
  const bool standing = std::abs(std::fmod(text.angle, 180.f)) == 90;
  // The box turns with its text.
  const IRECT line = standing ? IRECT::Around(box.MidX(), box.MidY(), box.H(), box.W()) : box;
  float x = line.L;
  if (text.align != EAlign::Near) {
    // Negative when the text is wider than its box: centred text then runs over both sides, and
    // text aligned to the far end over the near one.
    const float room = line.W() - mState->fonts.Width(text.font, text.size, str);
    x += text.align == EAlign::Center ? room / 2 : room;
  }
  float y = text.vAlign == EVAlign::Top ? line.T + FontBook::kBaselineBelowTop * text.size
                                        : line.MidY() + FontBook::kBaselineBelowMiddle * text.size;
  // Alignment was worked out as if the line lay flat. Its starting point is now turned about the
  // middle of the box, and the letters get the angle separately.
  if (text.angle != 0) {
    const float radians = text.angle * 3.14159265f / 180, c = std::cos(radians), s = std::sin(radians);
    const float dx = x - box.MidX(), dy = y - box.MidY();
    x = box.MidX() + dx * c - dy * s;
    y = box.MidY() + dx * s + dy * c;
  }
  // Text doesn't go through Put like the shapes, so its trace and coverage are noted here.
  // Whatever changes the look of a text has to be added, or a changed one would pass for the same
  // picture.
  PaintTrace& trace = mState->trace;
  trace.Add(str);
  trace.Add(text.font.hash);
  trace.Add(text.color);
  trace.Add(text.size * mState->scale);
  trace.Add(text.angle);
  trace.AddSpot(mState->X(x), mState->Y(y));
  // In a layer the letters are drawn at once: the list paints on the frame's surface, not on the
  // layer's.
  PaintList* list = mState->layers.empty() ? &mState->list : nullptr;
  mState->Touch(mState->fonts.Draw({list, mState->Raster()}, text.font, text.size * mState->scale, str,
                                   mState->X(x), mState->Y(y), text.angle, text.color));
}

float Painter::TextWidth(const IText& text, std::string_view str) const {
  return mState->fonts.Width(text.font, text.size, Drawn(str));
}

float Painter::MeasureText(const IText& text, std::string_view str, IRECT& bounds) const {
  const float width = TextWidth(text, str);
  bounds = IRECT::Sized(bounds.L, bounds.T, width, text.size);
  return width;
}

bool Painter::LoadFont(FontId id, std::string_view file) {
  return mState->fonts.Load(id, std::string(file));
}

// The user's own fonts would change every width: a system face becomes the one of ours that is nearest.
bool Painter::LoadFont(FontId id, std::string_view, std::string_view style) {
  // Looks for "old" to match both "Bold" and "bold".
  return LoadFont(id, style.find("old") != std::string_view::npos ? "Roboto-Bold.ttf" : "Roboto-Regular.ttf");
}

// --- Clip and layers

void Painter::PathClipRegion(const IRECT& r) {
  DrawTarget& target = mState->target;
  target.ownClip = kEverywhere;
  if (r != IRECT{}) {
    const auto edge = [](float x) { return Whole(NearestPixel(x)); };
    // A rectangle without area, or one that isn't finite, shuts everything out; only one of all
    // zeros lifts the clip.
    const bool holds = !r.Empty() && Finite(r);
    target.ownClip = holds ? PixelRect{edge(mState->X(r.L)), edge(mState->Y(r.T)), edge(mState->X(r.R)),
                                       edge(mState->Y(r.B))}
                           : PixelRect{};
  }
  target.clip = target.region.Intersection(target.ownClip);
  if (r != IRECT{}) mState->trace.Add(target.ownClip);
}

void Painter::StartLayer(IControl*, const IRECT& r, bool) {
  auto layer = std::make_unique<ILayer>();
  const PixelRect pixels = ToPixels(r);
  auto surface = std::make_shared<Surface>(pixels.W(), pixels.H());
  // Without a surface the layer is still pushed, so that StartLayer and EndLayer stay paired.
  // Drawing then has no target, and CheckLayer refuses the result.
  if (*surface) layer->mSurface = std::move(surface);
  layer->mBounds = r;
  layer->mX = pixels.l;
  layer->mY = pixels.t;
  layer->mScale = mState->scale;

  DrawTarget target;
  target.surface = layer->mSurface.get();
  target.x = pixels.l;
  target.y = pixels.t;
  if (target.surface) target.region = target.clip = target.surface->Bounds();
  layer->mNumber = ++mState->lastNumber;
  // The outer target is stored with its cairo context, so a path begun there survives the layer.
  mState->layers.push_back({std::move(layer), mState->target, mState->trace.Sum()});
  mState->target = target;
}

ILayerPtr Painter::EndLayer() {
  if (mState->layers.empty()) return nullptr;
  OpenLayer open = std::move(mState->layers.back());
  mState->layers.pop_back();
  // The layer's own context must go before the target is overwritten, or nobody could destroy it
  // any more.
  mState->target.Release();
  mState->target = open.below;
  mState->trace.SetSum(open.trace);  // the layer's number tells what it holds
  return std::move(open.layer);
}

// The scale is compared exactly: after any change the stored pixels no longer fit and the layer
// has to be rendered again.
bool Painter::CheckLayer(const ILayerPtr& layer) const {
  return layer && layer->mSurface && layer->mScale == mState->scale;
}

void Painter::DrawLayer(const ILayerPtr& layer, float opacity) {
  if (layer) DrawFittedLayer(layer, layer->mBounds, opacity);
}

}  // namespace iplug::igraphics
