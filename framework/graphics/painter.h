#pragma once

#include <array>
#include <functional>
#include <initializer_list>
#include <memory>
#include <string_view>

#include "framework/graphics/geometry.h"
#include "framework/graphics/raster.h"
#include "framework/graphics/style.h"

namespace iplug::igraphics {

class IControl;
using raster::Shade;

// Runs down from the top of an area, or outwards from a point. After its last stop it keeps that colour.
struct Gradient {
  struct Stop {
    float offset;  // 0 to 1
    IColor color;
  };
  static constexpr int kMaxStops = 8;

  static Gradient Vertical(float top, float bottom, std::initializer_list<Stop> stops);
  static Gradient Radial(float cx, float cy, float radius, std::initializer_list<Stop> stops);
  void AddStop(float offset, IColor color);

  bool radial = false;
  float x = 0, y = 0, end = 0;  // vertical: y to end; radial: the centre, and the radius in end
  std::array<Stop, kMaxStops> stops{};
  int count = 0;
};

// A loaded picture. Copies share their pixels.
class IBitmap {
 public:
  struct Pixels;

  IBitmap() = default;
  explicit operator bool() const { return IsValid(); }
  bool IsValid() const { return mPixels != nullptr; }
  float W() const;  // one state's size, in pixels of the file
  float H() const;
  std::string GetName() const;

 private:
  friend class Painter;
  std::shared_ptr<Pixels> mPixels;
};

// A part of the drawing that was rendered once, to be shown again.
class ILayer {
 public:
  const IRECT& Bounds() const { return mBounds; }

 private:
  friend class Painter;
  std::shared_ptr<Surface> mSurface;  // null when there is no such picture
  uint64_t mNumber = 0;               // no other layer has it
  IRECT mBounds;
  int mX = 0, mY = 0;  // of its first pixel
  float mScale = 0;
};
using ILayerPtr = std::unique_ptr<ILayer>;

enum class EJoin { Miter, Round };
enum class EEnds { Flat, Round };
enum class EFillRule { NonZero, EvenOdd };

// Everything that can be drawn. Lengths, positions and line widths are UI units; what isn't a number or has
// no size draws nothing. Only inside IControl::Draw or between StartLayer and EndLayer; measuring works
// always.
//
// Straight edges fall on whole pixels, whatever the scale: fills lie close together, and lines stay sharp.
class Painter {
 public:
  explicit Painter(std::string resourceFolder);
  ~Painter();
  Painter(const Painter&) = delete;
  Painter& operator=(const Painter&) = delete;

  // --- Shapes. A Shade is one colour, or one for the top and one for the bottom. Angles are degrees: 0 is
  // up, and they grow clockwise.
  void FillRect(const Shade& c, const IRECT& r);
  void DrawRect(const Shade& c, const IRECT& r, float width = 1);
  void FillRoundRect(const Shade& c, const IRECT& r, float radius = look::kCorner);
  void DrawRoundRect(const Shade& c, const IRECT& r, float radius = look::kCorner, float width = 1);
  void FillCircle(const Shade& c, float cx, float cy, float radius);
  void DrawCircle(const Shade& c, float cx, float cy, float radius, float width = 1);
  void StrokeArc(IColor c, float cx, float cy, float radius, float angle1, float angle2, float width = 1);
  void FillTriangle(IColor c, float x1, float y1, float x2, float y2, float x3, float y3);
  void DrawTriangle(IColor c, float x1, float y1, float x2, float y2, float x3, float y3, float width = 1);
  void DrawLine(IColor c, float x1, float y1, float x2, float y2, float width = 1, EEnds ends = EEnds::Flat);
  void DrawDottedLine(IColor c, float x1, float y1, float x2, float y2, float width = 1, float dash = 2);
  // The one soft shadow of the instrument, cast by a body of this shape.
  void DrawShadow(const IRECT& body, float radius = look::kCorner, float drop = look::kShadowDrop,
                  float blur = look::kShadowBlur, IColor c = look::kShadow);

  // --- Text: one line, never cut. It may run over its box.
  void DrawText(const IText& text, std::string_view str, const IRECT& box);
  // Returns the width. `bounds` keeps its left top corner and gets the text's size.
  float MeasureText(const IText& text, std::string_view str, IRECT& bounds) const;
  float TextWidth(const IText& text, std::string_view str) const;
  // The first registration of an id wins. Unknown ids draw with Roboto Regular.
  bool LoadFont(FontId id, std::string_view file);
  bool LoadFont(FontId id, std::string_view systemFace, std::string_view style);

  // --- Paths. Points are transformed when they are added, widths and gradients when they are drawn.
  void PathClear();
  void PathMoveTo(float x, float y);
  void PathLineTo(float x, float y);
  void PathCurveTo(float x1, float y1, float x2, float y2, float x, float y);
  void PathRect(const IRECT& r);
  void PathRoundRect(const IRECT& r, float radius);
  void PathCircle(float cx, float cy, float radius);
  void PathClose();
  // Filling and stroking end the path, unless it is kept for the other one.
  void PathFill(IColor c, EFillRule rule = EFillRule::NonZero, bool keep = false);
  void PathFill(const Gradient& gradient, EFillRule rule = EFillRule::NonZero, bool keep = false);
  void PathStroke(IColor c, float width, EJoin join = EJoin::Miter, bool keep = false);
  void PathTransformSave();
  void PathTransformRestore();
  void PathTransformTranslate(float x, float y);
  void PathTransformScale(float x, float y);

  // Replaces the last clip; no rectangle, or one of zeros, lifts it. Edges fall on whole pixels.
  void PathClipRegion(const IRECT& r = {});

  // --- Layers. They nest.
  void StartLayer(IControl* owner, const IRECT& r, bool cacheable = false);
  ILayerPtr EndLayer();
  bool CheckLayer(const ILayerPtr& layer) const;  // false: render it again
  void DrawLayer(const ILayerPtr& layer, float opacity = 1);
  // What `paint` would paint, as a number: equal ones mean the same picture.
  uint64_t TraceOf(const std::function<void()>& paint);
  void DrawFittedLayer(const ILayerPtr& layer, const IRECT& r, float opacity = 1);

  // --- What many controls have in common, like the body of a knob, is drawn once and then copied.
  // The same rectangle with its middle on a whole pixel. Only there do all copies look alike.
  IRECT Aligned(const IRECT& r) const;
  // `paint` draws into r, which is aligned, and up to `reach` beyond; what it draws depends on nothing but
  // the size and the variant.
  using SharedPaint = void (*)(Painter& g, const IRECT& r, int variant);
  void DrawShared(SharedPaint paint, int variant, const IRECT& r, float reach);

  // --- Pictures
  // A PNG from the resources, or a whole path. `states` pictures lie below each other.
  IBitmap LoadBitmap(const char* name, int states = 1);
  void DrawBitmap(const IBitmap& bitmap, const IRECT& r, int state = 0);
  void DrawFittedBitmap(const IBitmap& bitmap, const IRECT& r) { DrawBitmap(bitmap, r); }

  // Pictures that change: rows of R, G, B, A from the top. 0: there is no such picture.
  enum EImageFlags { kRepeatX = 1, kPremultiplied = 2 };
  int CreateImage(int width, int height, const uint8_t* rgba, int flags = 0);
  void UpdateImage(int id, const uint8_t* rgba);
  // n columns from x on; `rgba` holds a whole picture, of which only these are read.
  void UpdateImageColumns(int id, int x, int n, const uint8_t* rgba);
  void DeleteImage(int id);
  // Stretches the picture over `spans` and shows what lies inside `fill`.
  void DrawImage(int id, const IRECT& spans, const IRECT& fill, float opacity = 1);

  float Scale() const;  // pixels per unit of what is being drawn into
  // While it lives, everything is drawn larger by this factor, as seen from the window's left top corner.
  class Zoom {
   public:
    Zoom(Painter& painter, float factor) : mPainter(painter), mScale(painter.Scale()) {
      painter.SetScale(mScale * factor);
    }
    ~Zoom() { mPainter.SetScale(mScale); }
    Zoom(const Zoom&) = delete;
    Zoom& operator=(const Zoom&) = delete;

   private:
    Painter& mPainter;
    float mScale;
  };

 protected:
  friend class FrameBuilder;
  // Draws into `target` inside `region` only, and says what was touched. The pixels are there after
  // FinishFrames.
  void BeginFrame(Surface& target, const PixelRect& region);
  void EndFrame();
  void FinishFrames();
  void LayGround(const Surface* below);  // null: black
  // Nothing outside is touched. `place` is where the control lies.
  void BeginControl(const PixelRect& within, const PixelRect& place);
  PixelRect EndControl();  // clip, path and transform are as before; returns the pixels it covered
  uint64_t Trace() const;  // of the last control: the same picture, wherever it lay, has the same number
  void SetScale(float scale);
  PixelRect ToPixels(const IRECT& r) const;  // whole pixels that hold it

 private:
  struct State;
  std::unique_ptr<State> mState;
};

}  // namespace iplug::igraphics
