#pragma once

#include <string>

#include "framework/graphics/graphics.h"

namespace iplug::igraphics {

// What controls with a style share: a label, a widget and a value, each with its own place.
class IVectorBase {
 public:
  explicit IVectorBase(std::string label, const IVStyle& style, bool labelInWidget = false,
                       bool valueInWidget = false)
      : mStyle(style),
        mLabelStr(std::move(label)),
        mLabelInWidget(labelInWidget),
        mValueInWidget(valueInWidget) {}
  virtual ~IVectorBase() = default;

  virtual void DrawWidget(IGraphics& g) = 0;
  virtual void DrawLabel(IGraphics& g);
  virtual void DrawValue(IGraphics& g, bool mouseOver);

 protected:
  // Cuts the bounds into label, widget and value from the top down.
  void PlaceParts(const IRECT& bounds);

  IVStyle mStyle;
  std::string mLabelStr, mValueStr;
  bool mLabelInWidget, mValueInWidget;
  IRECT mWidgetBounds, mLabelBounds, mValueBounds;
};

}  // namespace iplug::igraphics
