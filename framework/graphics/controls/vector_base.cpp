/*
 * Gives label, widget and value their places and draws the two texts there.
 */
#include "framework/graphics/controls/vector_base.h"

namespace iplug::igraphics {

void IVectorBase::PlaceParts(const IRECT& bounds) {
  mWidgetBounds = bounds;
  // A text that gets no strip of its own keeps the whole bounds and is drawn across them.
  mLabelBounds = mValueBounds = bounds;
  if (mStyle.showLabel && !mLabelInWidget && !mLabelStr.empty()) {
    // A text size of 10 gives a strip of 12, and the widget begins 14 below the top.
    mLabelBounds = bounds.FromTop(mStyle.labelText.size * 1.2f);
    mWidgetBounds.T = mLabelBounds.B + 2;
  }
  if (mStyle.showValue && !mValueInWidget) {
    mValueBounds = bounds.FromBottom(mStyle.valueText.size * 1.2f);
    mWidgetBounds.B = mValueBounds.T - 2;
  }
}

void IVectorBase::DrawLabel(IGraphics& g) {
  if (mStyle.showLabel) g.DrawText(mStyle.labelText, mLabelStr, mLabelBounds);
}

void IVectorBase::DrawValue(IGraphics& g, bool mouseOver) {
  if (!mStyle.showValue) return;
  if (mouseOver) g.FillRoundRect(mStyle.highlight, mValueBounds, mStyle.roundness);
  g.DrawText(mStyle.valueText, mValueStr, mValueBounds);
}

}  // namespace iplug::igraphics
