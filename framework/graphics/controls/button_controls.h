#pragma once

#include "framework/graphics/control.h"
#include "framework/graphics/controls/vector_base.h"

namespace iplug::igraphics {

// A button that stays down. With a parameter it switches that, else its action reads the new value.
class IVToggleControl : public IControl, public IVectorBase {
 public:
  IVToggleControl(const IRECT& bounds, int paramIdx, const char* label = "",
                  const IVStyle& style = DEFAULT_STYLE, const char* offText = "OFF",
                  const char* onText = "ON");
  IVToggleControl(const IRECT& bounds, ActionFunction action, const char* label = "",
                  const IVStyle& style = DEFAULT_STYLE, const char* offText = "OFF",
                  const char* onText = "ON");

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnResize() override;
  void Draw(IGraphics& g) override;
  void DrawWidget(IGraphics& g) override { DrawFaceOf(g, GetValue() > 0.5); }
  void DrawValue(IGraphics& g, bool mouseOver) override;

 protected:
  void DrawFaceOf(IGraphics& g, bool on);

  std::string mOffText, mOnText;
  IColor mFaceColor;  // as last drawn: the text has to be read on it
};

// A button that springs back. The action runs on the press.
class IVButtonControl : public IControl, public IVectorBase {
 public:
  explicit IVButtonControl(const IRECT& bounds, ActionFunction action = nullptr, const char* label = "",
                           const IVStyle& style = DEFAULT_STYLE, bool labelInButton = true,
                           bool valueInButton = true, bool square = false);

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnEndAnimation() override;
  void OnResize() override;
  void Draw(IGraphics& g) override;
  void DrawWidget(IGraphics& g) override;
  void DrawLabel(IGraphics& g) override;

 protected:
  bool mSquare;
};

}  // namespace iplug::igraphics
