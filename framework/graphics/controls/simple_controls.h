/*
 * Small controls that paint a ground, a text, a parameter's value or whatever a function draws.
 * Each paints within its own bounds from the members it holds. Setters that change the look call
 * SetDirty(false), since no value changes with them; a subclass that writes these protected
 * members directly has to do the same to be painted again.
 */
#pragma once

#include <functional>
#include <string>
#include <typeinfo>

#include "framework/graphics/control.h"
#include "framework/graphics/graphics.h"

namespace iplug::igraphics {

// A plain ground.
class IPanelControl : public IControl {
 public:
  IPanelControl(const IRECT& bounds, IColor color) : IControl(bounds), mColor(color) {}
  void Draw(IGraphics& g) override { g.FillRect(mColor, mRECT); }
  // Derived panels may draw anything.
  bool IsOpaque() const override { return mColor.A == 255 && typeid(*this) == typeid(IPanelControl); }
  void SetColor(IColor color) {
    mColor = color;
    SetDirty(false);
  }

 protected:
  IColor mColor;
};

class ITextControl : public IControl {
 public:
  // A null string becomes an empty one, since std::string can't be built from null.
  ITextControl(const IRECT& bounds, const char* str, const IText& text = {},
               IColor background = COLOR_TRANSPARENT)
      : IControl(bounds), mStr(str ? str : ""), mText(text), mBackground(background) {}
  void Draw(IGraphics& g) override {
    g.FillRect(mBackground, mRECT);
    g.DrawText(mText, mStr, mRECT);
  }
  void SetStr(const std::string& str) {
    // An unchanged text costs no new painting, so this may be called often.
    if (mStr == str) return;
    mStr = str;
    SetDirty(false);
  }
  const std::string& GetStr() const { return mStr; }
  void SetText(const IText& text) {
    mText = text;
    SetDirty(false);
  }

 protected:
  std::string mStr;
  IText mText;
  IColor mBackground;
};

// Shows a parameter's value as text, and takes a typed or chosen one.
class ICaptionControl : public IControl {
 public:
  ICaptionControl(const IRECT& bounds, int paramIdx, const IText& text, IColor background = COLOR_TRANSPARENT,
                  bool showUnit = true)
      : IControl(bounds, paramIdx), mText(text), mBackground(background), mShowUnit(showUnit) {
    SetDblAsSingleClick(true);
  }
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void Draw(IGraphics& g) override;
  std::string ValueText() const;

 protected:
  IText mText;
  IColor mBackground;
  bool mShowUnit;
  // Filled anew at each press that offers texts. As a member it outlives the OnMouseDown that
  // opens it.
  IPopupMenu mMenu;
};

// For what is drawn in one place only.
class ILambdaControl : public IControl {
 public:
  using DrawFunction = std::function<void(ILambdaControl* control, IGraphics& g, IRECT& bounds)>;
  ILambdaControl(const IRECT& bounds, DrawFunction draw, int paramIdx = -1, ActionFunction action = nullptr)
      : IControl(bounds, paramIdx, std::move(action)), mDraw(std::move(draw)) {}
  void Draw(IGraphics& g) override {
    // The function gets a copy, so it may cut the bounds down as it draws without moving the
    // control.
    IRECT bounds = mRECT;
    if (mDraw) mDraw(this, g, bounds);
  }

 private:
  // May be empty, then nothing is drawn. What it captures by reference has to live as long as this
  // control.
  DrawFunction mDraw;
};

}  // namespace iplug::igraphics
