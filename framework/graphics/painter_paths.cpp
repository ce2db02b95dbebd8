/*
 * Builds paths in a cairo context that belongs to the current target and is made when first
 * needed. Filling or stroking copies the path, works out a number from its shape and look, and
 * searches the kept pictures for it. Only if none is found does cairo paint the path, on a
 * separate sheet and on the calling thread. What goes to the painter's Put is just the copying of
 * that finished picture, so other threads never touch cairo.
 */
#include <algorithm>
#include <cmath>
#include <memory>

#include "framework/graphics/painter.h"
#include "framework/graphics/painter_state.h"

namespace iplug::igraphics {
namespace {

constexpr double kTolerance = 0.2;  // of a pixel, for curves

void SetColor(cairo_t* cairo, IColor c) {
  cairo_set_source_rgba(cairo, c.R / 255.0, c.G / 255.0, c.B / 255.0, c.A / 255.0);
}

// A path that holds a number cairo can't place would spoil all that follows.
bool Sane(float a, float b) {
  // Comparisons with NaN are false, so it is refused like a number that is too large.
  return std::abs(a) < 1e6f && std::abs(b) < 1e6f;
}

}  // namespace

Gradient Gradient::Vertical(float top, float bottom, std::initializer_list<Stop> stops) {
  Gradient gradient;
  gradient.y = top;
  gradient.end = bottom;
  for (const Stop& stop : stops) gradient.AddStop(stop.offset, stop.color);
  return gradient;
}

Gradient Gradient::Radial(float cx, float cy, float radius, std::initializer_list<Stop> stops) {
  // Vertical puts its two numbers into y and end, which here hold the centre's y and the radius.
  Gradient gradient = Vertical(cy, radius, stops);
  gradient.radial = true;
  gradient.x = cx;
  return gradient;
}

void Gradient::AddStop(float offset, IColor color) {
  // Stops beyond the eighth are dropped silently.
  if (count < kMaxStops) stops[count++] = {offset, color};
}

void Painter::State::ResetTransform() {
  cairo_matrix_init_identity(&transform);
}

// Null without a surface, and then the path calls do nothing. The matrix is set anew each time,
// because scale and transform may change between two points of one path. The path's own transform
// comes first, then the scale, then the target's offset: with a shift of 10, scale 2 and offset
// 30, x = 5 becomes 15, 30 and finally 0.
cairo_t* Painter::State::Cairo() {
  if (!target.surface) return nullptr;
  if (!target.cairo) {
    target.cairo = cairo_create(target.surface->Cairo());
    cairo_set_tolerance(target.cairo, kTolerance);
  }
  cairo_matrix_t matrix;
  cairo_matrix_init(&matrix, scale, 0, 0, scale, -target.x, -target.y);
  cairo_matrix_multiply(&matrix, &transform, &matrix);
  cairo_set_matrix(target.cairo, &matrix);
  return target.cairo;
}

void Painter::PathClear() {
  // Without a context no path was begun, and there is no need to make one.
  if (mState->target.cairo) cairo_new_path(mState->target.cairo);
}

void Painter::PathMoveTo(float x, float y) {
  if (cairo_t* cairo = Sane(x, y) ? mState->Cairo() : nullptr) cairo_move_to(cairo, x, y);
}

void Painter::PathLineTo(float x, float y) {
  if (cairo_t* cairo = Sane(x, y) ? mState->Cairo() : nullptr) cairo_line_to(cairo, x, y);
}

void Painter::PathCurveTo(float x1, float y1, float x2, float y2, float x, float y) {
  if (!Sane(x1, y1) || !Sane(x2, y2) || !Sane(x, y)) return;
  if (cairo_t* cairo = mState->Cairo()) cairo_curve_to(cairo, x1, y1, x2, y2, x, y);
}

void Painter::PathRect(const IRECT& r) {
  if (r.Empty() || !Sane(r.L, r.T) || !Sane(r.R, r.B)) return;
  if (cairo_t* cairo = mState->Cairo()) cairo_rectangle(cairo, r.L, r.T, r.W(), r.H());
}

void Painter::PathRoundRect(const IRECT& r, float radius) {
  // The arcs must not overlap: a box of 20 by 10 with radius 8 gets corners of 5. If nothing is
  // left of the radius, it is a plain rectangle.
  const float d = std::clamp(radius, 0.f, std::min(r.W(), r.H()) / 2);
  if (!(d > 0)) return PathRect(r);
  if (r.Empty() || !Sane(r.L, r.T) || !Sane(r.R, r.B)) return;
  cairo_t* cairo = mState->Cairo();
  if (!cairo) return;
  // Otherwise cairo would draw a line from the last point to the first arc. The arcs go clockwise
  // from the top right corner, and cairo adds the straight sides between them, so their order
  // matters.
  cairo_new_sub_path(cairo);
  cairo_arc(cairo, r.R - d, r.T + d, d, -M_PI / 2, 0);
  cairo_arc(cairo, r.R - d, r.B - d, d, 0, M_PI / 2);
  cairo_arc(cairo, r.L + d, r.B - d, d, M_PI / 2, M_PI);
  cairo_arc(cairo, r.L + d, r.T + d, d, M_PI, M_PI * 1.5);
  cairo_close_path(cairo);
}

void Painter::PathCircle(float cx, float cy, float radius) {
  if (!(radius > 0) || !Sane(cx, cy) || !Sane(radius, 0)) return;
  cairo_t* cairo = mState->Cairo();
  if (!cairo) return;
  cairo_new_sub_path(cairo);
  cairo_arc(cairo, cx, cy, radius, 0, 2 * M_PI);
  cairo_close_path(cairo);
}

void Painter::PathClose() {
  if (mState->target.cairo) cairo_close_path(mState->target.cairo);
}

// Notes what a path covers, in pixels and generously.
static PixelRect PathReach(cairo_t* cairo, double spread) {
  double l, t, r, b;
  cairo_matrix_t matrix;
  cairo_get_matrix(cairo, &matrix);
  // With the identity matrix cairo reports the extents in pixels. The path itself stays in place,
  // as cairo transformed its points when they were added. The caller's matrix must be put back,
  // since widths and gradients still depend on it.
  cairo_identity_matrix(cairo);
  cairo_path_extents(cairo, &l, &t, &r, &b);
  cairo_set_matrix(cairo, &matrix);
  spread += 1;
  return {static_cast<int>(std::floor(l - spread)), static_cast<int>(std::floor(t - spread)),
          static_cast<int>(std::ceil(r + spread)), static_cast<int>(std::ceil(b + spread))};
}

namespace {

// One path with all that it takes to paint it.
struct PathPaint {
  // Borrowed from PutPath, which frees it on return.
  const cairo_path_t* path = nullptr;
  // As it was when the path was copied. The copied points are in its units, so painting needs the
  // same one again.
  cairo_matrix_t matrix{};
  IColor color;
  Gradient gradient;  // without stops: the colour
  EFillRule rule = EFillRule::NonZero;
  float width = 0;  // of the stroke; 0: it is filled
  EJoin join = EJoin::Miter;

  // The part of the target's pixels, on an empty sheet.
  std::shared_ptr<const PathPicture> Paint(Surface& sheet, const PixelRect& part) const;
  void SetSource(cairo_t* cairo) const;
};

void PathPaint::SetSource(cairo_t* cairo) const {
  // The matrix has to be set before this, because cairo ties a gradient to the one in force when
  // it becomes the source.
  if (gradient.count == 0) return SetColor(cairo, color);
  cairo_pattern_t* pattern = gradient.radial
                                 ? cairo_pattern_create_radial(gradient.x, gradient.y, 0, gradient.x,
                                                               gradient.y, std::max(gradient.end, 0.f))
                                 : cairo_pattern_create_linear(0, gradient.y, 0, gradient.end);
  for (int i = 0; i < gradient.count; ++i) {
    const auto& [offset, c] = gradient.stops[i];
    cairo_pattern_add_color_stop_rgba(pattern, offset, c.R / 255.0, c.G / 255.0, c.B / 255.0, c.A / 255.0);
  }
  cairo_set_source(cairo, pattern);
  // The context keeps its own reference, so only ours is given up.
  cairo_pattern_destroy(pattern);
}

std::shared_ptr<const PathPicture> PathPaint::Paint(Surface& sheet, const PixelRect& part) const {
  if (!sheet) return nullptr;
  cairo_t* cairo = cairo_create(sheet.Cairo());
  cairo_set_tolerance(cairo, kTolerance);
  // Set before the matrix, so that the clip is in pixels of the sheet: nothing is painted beyond
  // the size that PathPicture is told.
  cairo_rectangle(cairo, 0, 0, part.W(), part.H());
  cairo_clip(cairo);
  cairo_matrix_t there = matrix;
  // These two act after the scaling and are therefore pixels: column part.l of the target becomes
  // column 0 of the sheet.
  there.x0 -= part.l;
  there.y0 -= part.t;
  cairo_set_matrix(cairo, &there);
  cairo_append_path(cairo, path);
  SetSource(cairo);
  if (width > 0) {
    cairo_set_line_width(cairo, width);
    cairo_set_line_join(cairo, join == EJoin::Round ? CAIRO_LINE_JOIN_ROUND : CAIRO_LINE_JOIN_MITER);
    cairo_set_line_cap(cairo, join == EJoin::Round ? CAIRO_LINE_CAP_ROUND : CAIRO_LINE_CAP_BUTT);
    // A pointed corner reaches at most 10 widths from inside to outside, half of that beyond the
    // path. PathStroke reckons with these 5 widths, so both numbers must change together.
    cairo_set_miter_limit(cairo, 10);
    cairo_stroke(cairo);
  } else {
    cairo_set_fill_rule(cairo,
                        rule == EFillRule::EvenOdd ? CAIRO_FILL_RULE_EVEN_ODD : CAIRO_FILL_RULE_WINDING);
    cairo_fill(cairo);
  }
  cairo_destroy(cairo);
  return std::make_shared<PathPicture>(sheet, part.W(), part.H());
}

// Where its points and colours come to lie, seen from the left top of `reach`. Cairo knows 256 places within
// a pixel; with less, one path would be taken for another that differs by a shade.
void NotePath(PaintTrace& trace, const PathPaint& paint, const PixelRect& reach) {
  const auto note = [&](double x, double y) {
    // One of cairo's steps, 1/256 of a pixel, becomes 16 here, so paths that differ by a step get
    // different numbers.
    constexpr double kPlaces = 4096;
    cairo_matrix_transform_point(&paint.matrix, &x, &y);
    trace.Add(std::llround(std::clamp(x - reach.l, -1e6, 1e6) * kPlaces));
    trace.Add(std::llround(std::clamp(y - reach.t, -1e6, 1e6) * kPlaces));
  };
  // The length counts the header itself: a curve has 4 entries, of which 3 are points, and a
  // closing has only 1.
  for (int i = 0; i < paint.path->num_data; i += paint.path->data[i].header.length) {
    const cairo_path_data_t* part = &paint.path->data[i];
    trace.Add(static_cast<int>(part->header.type));
    for (int p = 1; p < part->header.length; ++p) note(part[p].point.x, part[p].point.y);
  }
  const Gradient& gradient = paint.gradient;
  if (gradient.count == 0) return;
  note(gradient.x, gradient.y);
  // For a radial gradient this is a point on its rim, so that the transformed radius is noted too.
  note(gradient.x, gradient.radial ? gradient.y + gradient.end : gradient.end);
  trace.Add(gradient.radial);
  for (int i = 0; i < gradient.count; ++i) {
    trace.Add(gradient.stops[static_cast<size_t>(i)].offset * 1000);
    trace.Add(gradient.stops[static_cast<size_t>(i)].color);
  }
}

// Takes over the path that was built, which begins afresh unless it is kept. Cairo is left to this thread,
// and paints each path once.
template <class State>  // the painter's
void PutPath(State& state, PathPaint paint, double spread, bool keep) {
  cairo_t* cairo = state.Cairo();
  if (!cairo) return;
  // Measured before the path is cleared below, which also happens when copying failed, so a broken
  // path doesn't linger.
  const PixelRect reach = PathReach(cairo, spread);
  const std::unique_ptr<cairo_path_t, decltype(&cairo_path_destroy)> path(cairo_copy_path(cairo),
                                                                          cairo_path_destroy);
  if (!keep) cairo_new_path(cairo);
  if (path->status != CAIRO_STATUS_SUCCESS) return;
  paint.path = path.get();
  cairo_get_matrix(cairo, &paint.matrix);

  PaintTrace trace;
  // Counted from the path's own corner, so the same shape moved by whole pixels finds the same
  // picture.
  trace.Begin(reach);
  NotePath(trace, paint, reach);
  trace.Add(paint.color);
  trace.Add(static_cast<int>(paint.rule));
  trace.Add(std::llround(static_cast<double>(paint.width * state.scale) * 4096));
  trace.Add(static_cast<int>(paint.join));
  // Taken before the visible part is added. How the surface's edge cuts the path matters for the
  // kept picture, but shouldn't change what the control looks like.
  const uint64_t looks = trace.Sum();
  // What lies outside of the surface isn't painted.
  const PixelRect part = reach.Intersection(state.target.surface->Bounds());
  trace.Add(part);
  std::shared_ptr<const PathPicture> picture;
  // Outside the clip no picture is made, but the path still goes to Put with its look.
  if (part.Meets(state.target.clip)) {
    picture = state.pathPictures.Find(trace.Sum());
    if (!picture) {
      picture = paint.Paint(state.pathPictures.Sheet(part.W(), part.H()), part);
      if (picture) state.pathPictures.Keep(trace.Sum(), picture);
    }
    // The step below holds a bare pointer, as PaintList takes plain values only. The list
    // therefore has to keep the picture alive until it runs, even if it is no longer among the
    // kept ones.
    if (picture && state.layers.empty()) state.list.Hold(picture);
  }
  state.Put(
      reach,
      [at = picture.get(), x = part.l, y = part.t](const raster::Target& target) {
        if (at) at->Paint(target, x, y);
      },
      looks);
}

}  // namespace

void Painter::PathFill(IColor c, EFillRule rule, bool keep) {
  PutPath(*mState, {.color = c, .rule = rule}, 0, keep);
}

void Painter::PathFill(const Gradient& gradient, EFillRule rule, bool keep) {
  // The pattern's points don't pass through PathMoveTo and the like, so they are checked here.
  if (!Sane(gradient.x, gradient.y) || !Sane(gradient.end, 0)) return;
  PutPath(*mState, {.color = COLOR_TRANSPARENT, .gradient = gradient, .rule = rule}, 0, keep);
}

void Painter::PathStroke(IColor c, float width, EJoin join, bool keep) {
  if (!(width > 0) || !std::isfinite(width)) return;
  // The spread is how far the line may reach beyond its path: at 2 pixels wide, 1 with round joins
  // and 10 with pointed ones.
  PutPath(*mState, {.color = c, .width = width, .join = join},
          width * mState->scale * (join == EJoin::Round ? 0.5 : 5), keep);
}

void Painter::PathTransformSave() {
  mState->savedTransforms.push_back(mState->transform);
}

void Painter::PathTransformRestore() {
  // Too many restores are ignored, and saves without a restore are dropped by EndControl.
  if (mState->savedTransforms.empty()) return;
  mState->transform = mState->savedTransforms.back();
  mState->savedTransforms.pop_back();
}

void Painter::PathTransformTranslate(float x, float y) {
  // Acts before the transforms already there: after a scale of 2, a shift by 3 moves by 6.
  if (Sane(x, y)) cairo_matrix_translate(&mState->transform, x, y);
}

void Painter::PathTransformScale(float x, float y) {
  // Nothing could be drawn, or undone, at scale 0.
  if (Sane(x, y) && std::abs(x) > 1e-6f && std::abs(y) > 1e-6f) cairo_matrix_scale(&mState->transform, x, y);
}

void Painter::FillTriangle(IColor c, float x1, float y1, float x2, float y2, float x3, float y3) {
  const float ax = mState->X(x1), ay = mState->Y(y1), bx = mState->X(x2), by = mState->Y(y2),
              cx = mState->X(x3), cy = mState->Y(y3);
  if (!std::isfinite(ax + ay + bx + by + cx + cy)) return;
  // Painted without cairo, so a path that is being built stays as it is.
  mState->Put(
      raster::Box{std::min({ax, bx, cx}) - 1, std::min({ay, by, cy}) - 1, std::max({ax, bx, cx}) + 1,
                  std::max({ay, by, cy}) + 1},
      [=](const raster::Target& t) { raster::FillTriangle(t, c, ax, ay, bx, by, cx, cy); }, c, Spot{ax, ay},
      Spot{bx, by}, Spot{cx, cy});
}

void Painter::DrawTriangle(IColor c, float x1, float y1, float x2, float y2, float x3, float y3,
                           float width) {
  // Uses the one path there is: whatever was being built is lost, and afterwards the path is
  // empty.
  PathClear();
  PathMoveTo(x1, y1);
  PathLineTo(x2, y2);
  PathLineTo(x3, y3);
  PathClose();
  PathStroke(c, width);
}

}  // namespace iplug::igraphics
