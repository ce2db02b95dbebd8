#pragma once

#include <atomic>
#include <functional>
#include <string>
#include <vector>

#include "framework/graphics/events.h"
#include "framework/graphics/geometry.h"
#include "framework/graphics/pixels.h"
#include "framework/plugin/midi_msg.h"

namespace iplug {
class IParam;
class Plugin;
}  // namespace iplug

namespace iplug::igraphics {

class IGraphics;
class IPopupMenu;
class ScrollPane;

// Everything that is drawn and touched derives from this. A control belongs to the IGraphics that it is
// attached to. All of it runs on the UI thread; only SetDirty(false) may be called from any thread.
class IControl {
 public:
  using ActionFunction = std::function<void(IControl*)>;
  using AnimationFunction = std::function<void(IControl*)>;

  explicit IControl(const IRECT& bounds, int paramIdx = -1, ActionFunction action = nullptr);
  virtual ~IControl() = default;
  IControl(const IControl&) = delete;
  IControl& operator=(const IControl&) = delete;

  // --- Pointer. x and y are UI units of the window, dX and dY the way since the last event.
  virtual void OnMouseDown(float x, float y, const IMouseMod& mod) {}
  virtual void OnMouseUp(float x, float y, const IMouseMod& mod) {}
  virtual void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) {}
  // Comes in place of the second press, and is one for whoever knows no double click.
  virtual void OnMouseDblClick(float x, float y, const IMouseMod& mod) { OnMouseDown(x, y, mod); }
  virtual void OnMouseWheel(float x, float y, const IMouseMod& mod, float d) {}  // up is positive, 1 a notch
  virtual void OnMouseOver(float x, float y, const IMouseMod& mod);
  virtual void OnMouseOut();
  // The press ends without a release: the window lost the focus, or a gesture took the fingers over.
  virtual void OnTouchCancelled(float x, float y, const IMouseMod& mod) {}

  // --- Keys, files, gestures. True: handled.
  virtual bool OnKeyDown(float x, float y, const IKeyPress& key) { return false; }
  virtual void OnDrop(const char* path) {}
  virtual void OnDropMultiple(const std::vector<const char*>& paths) {}
  virtual bool OnGesture(const IGestureInfo& info) { return false; }
  virtual bool GetWantsGestures() const { return false; }
  // Two fingers pull at what this lies on. False: that doesn't scroll.
  virtual bool OnTwoFingers(float dX, float dY) { return false; }

  // --- Life
  virtual void OnInit() {}      // context and delegate are set
  virtual void OnAttached() {}  // the control is in the list and has been laid out
  virtual void OnResize() {}    // a rectangle changed
  virtual void OnRescale() {}   // the window's size or scale changed: cached pictures are void

  // --- Menus and text. A null menu or text means that the user cancelled.
  virtual void OnPopupMenuSelection(IPopupMenu* menu, int valIdx);
  virtual bool WantsPopupMenuPreview() const { return false; }  // controls with a parameter always are
  virtual void OnPopupMenuPreview(IPopupMenu* menu, int valIdx) { OnPopupMenuSelection(menu, valIdx); }
  virtual void OnPopupMenuPreviewCancel(int valIdx) {}  // the values themselves are restored already
  virtual void OnTextEntryCompletion(const char* text, int valIdx) {}

  // --- Picture
  virtual void Draw(IGraphics& g) = 0;
  // Fills all of its rectangle with solid colour: nothing below has to be drawn there.
  virtual bool IsOpaque() const { return false; }
  virtual bool IsHit(float x, float y) const { return mTargetRECT.Contains(x, y); }
  virtual bool IsDirty() {
    return mDirty.load(std::memory_order_relaxed) || mAnimated || !mDirtyPart.Empty();
  }
  virtual void SetClean() { mDirty.store(false, std::memory_order_relaxed); }
  // Asks for a redraw. With `triggerAction` also sends the value (all values for -1) and runs the action.
  virtual void SetDirty(bool triggerAction = true, int valIdx = -1);
  // From IsDirty: only this part has changed.
  void SetPartDirty(const IRECT& part) { mDirtyPart = mDirtyPart.Union(part); }
  virtual void Hide(bool hide);
  virtual void SetDisabled(bool disable);
  virtual void SetIgnoreMouse(bool ignore);
  virtual void OnEndAnimation();  // forgets the animation

  // --- Values, 0 to 1, each bound to a parameter or (-1) to none
  virtual int GetValIdxForPos(float x, float y) const { return GetParamIdx() >= 0 ? 0 : -1; }
  virtual void SetValue(double value, int valIdx = 0);              // only stores
  virtual void SetValueFromDelegate(double value, int valIdx = 0);  // stores and redraws
  virtual void SetValueFromUserInput(double value,
                                     int valIdx = 0);  // stores, redraws, sends, runs the action
  virtual void SetValueToDefault(int valIdx = -1);     // only stores; SetDirty sends it

  // --- Questions that editor code asks of any control
  virtual void ResetPressedKeys() {}  // lets go of every key it shows as held, with note-offs
  virtual bool IsWaveformMarker() const { return false; }
  virtual bool IsLoopFadeFader() const { return false; }
  virtual bool IsWaveformMenu() const { return false; }
  // Played rather than clicked: it hears the smallest movement, and works while a menu is open.
  virtual bool IsKeyboardControl() const { return false; }
  virtual bool IsPlayableKeyboardHit(float x, float y) const { return false; }
  virtual bool IsScrollControlFocusCloseHit(float x, float y) const { return false; }
  virtual bool IsArpGridControl() const { return false; }
  virtual bool IsArpLinkMatrixControl() const { return false; }

  // A cheap cast for loops over thousands of controls. A class that is looked for this way writes
  //   static constexpr char kKind = 0;
  //   bool IsKind(const char* kind) const override { return kind == &kKind || Base::IsKind(kind); }
  virtual bool IsKind(const char* kind) const { return false; }
  template <class T>
  T* As() {
    return IsKind(&T::kKind) ? static_cast<T*>(this) : nullptr;
  }

  const IRECT& GetRECT() const { return mRECT; }  // where it draws
  void SetRECT(const IRECT& bounds) { mRECT = bounds; }
  const IRECT& GetTargetRECT() const { return mTargetRECT; }  // where it is touched
  void SetTargetRECT(const IRECT& bounds) { mTargetRECT = bounds; }
  void Place(const IRECT& bounds);  // both; hovering ends and OnResize runs

  bool IsHidden() const { return mHidden; }
  bool IsDisabled() const { return mDisabled; }
  bool GetIgnoreMouse() const { return mIgnoreMouse; }
  bool GetMouseIsOver() const { return mMouseIsOver; }
  void SetMouseIsOver(bool over) { mMouseIsOver = over; }
  bool GetDblAsSingleClick() const { return mDblAsSingleClick; }
  void SetDblAsSingleClick(bool single) { mDblAsSingleClick = single; }
  bool GetWantsMultiTouch() const { return mWantsMultiTouch; }
  void SetWantsMultiTouch(bool wants) { mWantsMultiTouch = wants; }
  // Big, mostly see-through and redrawn all the time: what lies below the lowest one is kept as a picture.
  bool IsSeeThroughLayer() const { return mSeeThroughLayer; }
  void SetSeeThroughLayer(bool layer) { mSeeThroughLayer = layer; }

  // Belongs to whoever scrolls it, and outlives the control.
  void SetScrollPane(ScrollPane* pane) { mPane = pane; }
  const ScrollPane* Pane() const { return mPane; }

  int NVals() const { return static_cast<int>(mValues.size()); }
  void SetNVals(int count);
  double GetValue(int valIdx = 0) const { return HasVal(valIdx) ? mValues[valIdx].value : 0.0; }
  int GetParamIdx(int valIdx = 0) const { return HasVal(valIdx) ? mValues[valIdx].paramIdx : -1; }
  void SetParamIdx(int paramIdx, int valIdx = 0);
  const IParam* GetParam(int valIdx = 0) const;  // null without one
  bool IsBound() const;                          // at least one value has a parameter

  void SetActionFunction(ActionFunction action) { mActionFunction = std::move(action); }
  const std::string& GetTooltip() const { return mTooltip; }
  void SetTooltip(std::string tooltip) { mTooltip = std::move(tooltip); }
  int GetTextEntryLength() const { return mTextEntryLength; }  // in characters
  void SetTextEntryLength(int length) { mTextEntryLength = length; }
  // Typed text is taken with Return alone. For others a press elsewhere is enough.
  bool GetTextNeedsReturn() const { return mTextNeedsReturn; }
  void SetTextNeedsReturn(bool needs) { mTextNeedsReturn = needs; }

  // The function runs before every frame while the control is shown, which redraws it each time. It may
  // replace or remove itself.
  void SetAnimation(AnimationFunction function) {
    mAnimation = std::move(function);
    mAnimated = static_cast<bool>(mAnimation);
  }
  const AnimationFunction& GetAnimationFunction() const { return mAnimation; }
  void StartAnimation(int milliseconds);
  double GetAnimationProgress() const;  // 0 at StartAnimation, 1 when the time is over, then more

  IGraphics* Graphics() const { return mGraphics; }  // null while not attached
  Plugin* Delegate() const { return mDelegate; }     // likewise
  int GetTag() const { return mTag; }                // -1: none
  const std::string& GetGroup() const { return mGroup; }

 protected:
  IRECT mRECT, mTargetRECT;

 private:
  friend class IGraphics;
  friend class ControlList;
  friend class FrameBuilder;

  struct Value {
    double value = 0.0;
    int paramIdx = -1;
  };
  bool HasVal(int valIdx) const { return valIdx >= 0 && valIdx < NVals(); }

  // What a frame asks first stands first.
  std::atomic<bool> mDirty{true};
  bool mHidden = false;
  bool mShown = false;  // the window's picture holds something of it
  bool mDisabled = false;
  bool mIgnoreMouse = false;
  bool mMouseIsOver = false;
  bool mDblAsSingleClick = false;
  bool mWantsMultiTouch = false;
  bool mSeeThroughLayer = false;
  bool mAnimated = false;
  IRECT mDirtyPart;     // asks for a redraw even when mDirty doesn't
  IRECT mShownRECT;     // where it was when it was drawn
  PixelRect mCovered;   // what its last drawing touched
  uint64_t mTrace = 0;  // what it painted, 0: unknown
  ScrollPane* mPane = nullptr;

  AnimationFunction mAnimation;
  IGraphics* mGraphics = nullptr;
  Plugin* mDelegate = nullptr;
  std::vector<Value> mValues;
  ActionFunction mActionFunction;
  double mAnimationStart = 0, mAnimationSeconds = 0;
  int mTag = -1;
  int mTextEntryLength = 7;
  bool mTextNeedsReturn = false;
  std::string mGroup;
  std::string mTooltip;
};

}  // namespace iplug::igraphics
