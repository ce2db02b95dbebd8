#pragma once

#include <functional>

#include "controls/cards/hint_texts.h"
#include "controls/control.h"

namespace controls {

// Tells what things do, in a bubble beside them. In help mode a ring lies over the window: what it is pulled
// onto explains itself. Without it, the pointer can do the same where it rests, if the user likes that.
//
// Help mode is Host::helps; whoever switches it need not know this. What others tell beside a control stands
// here, too.
class HintOverlay final : public Control {
 public:
  static constexpr char kKind = 0;
  bool IsKind(const char* kind) const override { return kind == &kKind || Control::IsKind(kind); }

  struct Rules {
    const HintBook& book;
    std::function<double()> delay;      // seconds that the pointer rests; negative: only the ring helps
    std::function<void()> stopBubbles;  // what the button in the pointer's bubbles does; null: it isn't there
    std::function<IRECT()> helpButton;  // that ends help mode: no bubble lies over it; null: there is none
  };
  HintOverlay(Host& host, Rules rules);

  static constexpr double kRest = 0.75;  // seconds, of the ring
  static constexpr double kTold = 4;     // that something told is seen

  bool IsDirty() override;
  bool Hits(const IRECT& box, float x, float y) const override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override { OnMouseUp(x, y, mod); }
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float d) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  void OnResize() override { mBubble.lines.clear(); }
  void Paint(IGraphics& g, const IRECT& box) override;

  // Says something beside a control for some seconds, whether hints are on or not.
  void Tell(std::string text, const IRECT& from);
  const std::string& ShownText() const { return mBubble.text; }  // empty: there is no bubble
  void MoveRing(float x, float y);
  IRECT BubbleBox() const { return InUnits(mBubble.box); }

 private:
  struct Bubble {
    std::string text;    // empty: there is none
    float x = 0, y = 0;  // what it belongs to
    IRECT from;          // the control that something is told of; else empty
    float alpha = 1;
    std::vector<std::string> lines;
    int first = 0, shown = 0;  // of the lines
    IRECT box, up, down, end;  // and its buttons
  };

  // The ring and what belongs to it keep their size on the screen, and no bubble is smaller than at scale 1.
  // So lengths are pixels then, and units otherwise.
  float Unit() const;
  IRECT Window() const;
  IRECT InUnits(const IRECT& r) const;

  void SwitchTo(bool helps);
  void FollowRing();
  void FollowPointer();
  bool IsTold() const { return !mBubble.from.Empty(); }
  // Otherwise the pointer reaches what lies under the bubble.
  bool HasButtons() const { return !mBubble.text.empty() && !mBubble.end.Empty(); }
  void Fade(bool in);
  std::string TextUnder(float x, float y) const;
  std::string TextInRing() const;
  void Show(std::string text, float x, float y);
  void Clear();
  void LayOut(const IGraphics& g);
  IRECT RoomForBubble(float least) const;
  IRECT ClearOfButton(const IRECT& box) const;
  IRECT Instruction() const;
  IRECT CloseCircle() const;
  IRECT Surroundings() const;  // all that is drawn but the veil
  void RedrawAround(const std::function<void()>& change);
  void ScrollBy(int lines);
  void PaintRing(IGraphics& g) const;
  void PaintClose(IGraphics& g) const;
  void PaintBubble(IGraphics& g) const;

  const Rules mRules;
  bool mHelps = false;
  float mX = -1, mY = -1;  // the ring's centre, in units; -1: it has never been out
  bool mHeld = false;
  float mGrabX = 0, mGrabY = 0, mPulledFrom = 0;
  bool mOnClose = false;
  bool mIsUnderstood = false;          // it has been pulled onto something: no instruction is needed any more
  float mPointerX = 0, mPointerY = 0;  // where it rests
  double mNextLook = 0, mLastFrame = 0;
  double mToldUntil = 0;
  Bubble mBubble;
};

// Why a press has done nothing, where a file has gone: said beside the control that it is about. Without such
// an overlay on the window, nobody hears of it.
void TellBeside(IGraphics& graphics, const IRECT& from, std::string text);
// Where a file has gone, and what else there is to say.
void TellWhere(IGraphics& graphics, const IRECT& from, const std::string& path, const std::string& more = "");

}  // namespace controls
