#pragma once

#include <optional>
#include <vector>

#include "framework/graphics/control.h"
#include "framework/graphics/edit_gesture.h"

namespace iplug::igraphics {

class IGraphics;

// A wheel that rests for so many seconds begins another turn. What a turn has begun on has all of it,
// whatever it moves below the pointer.
inline constexpr double kWheelPause = 0.3;

// Decides which control hears of the mouse and of every finger: who was pressed keeps its pointer until the
// release. A press that hardly moves is a click, and nobody hears of that trembling. Once it goes further, it
// is a pull, and its whole way counts. Positions are UI units.
class PointerRouter {
 public:
  explicit PointerRouter(IGraphics& graphics) : mGraphics(graphics) {}

  void Down(float x, float y, const IMouseMod& mod);
  void Up(float x, float y, const IMouseMod& mod);
  void Move(float x, float y, const IMouseMod& mod);
  void MoveBy(float dX, float dY, const IMouseMod& mod);  // the pointer itself is locked
  void Wheel(float x, float y, const IMouseMod& mod, float delta);
  void Leave();
  void Cancel(uint64_t touch);
  void CancelAll();
  void CancelEdits();  // only presses that change a parameter
  void Tick();         // before every frame

  // Who would get an event there: the captured control, then what floats, then the topmost control.
  IControl* Find(float x, float y, uint64_t touch) const;
  IControl* Capture(float x, float y, uint64_t touch);  // null: nobody is there, or it has a finger already
  IControl* Captured(uint64_t touch) const;
  bool AnyCaptured() const;
  bool IsPull(uint64_t touch) const;  // also while its release is told
  bool Captures(const IControl* control) const;
  void ReleaseCaptures();
  void Pass(IControl& control);  // the press that is being told, from whoever has it
  void Forget(IControl* control);
  // The open edit of the press on this control, for a menu that it opens.
  std::optional<EditGesture> TakeEdit(IControl* control);

  void WantPinches() { mWantsPinches = true; }
  float X() const { return mX; }
  float Y() const { return mY; }
  IControl* Hovered() const { return mHovered; }
  void SetHovered(IControl* control) { mHovered = control; }

 private:
  struct Press {
    uint64_t touch = 0;
    IControl* pressed = nullptr;  // who heard of the press
    IControl* control = nullptr;  // who keeps the pointer; null: given up, the rest is for what floats
    EditGesture edit;
    float x = 0, y = 0;        // last position
    float wayX = 0, wayY = 0;  // since the press
    IMouseMod mod;
    double time = 0;
    bool pulls = false;
    bool isSecond = false;   // of a double click
    bool waits = false;      // for another finger: nobody has heard of it yet
    bool swallowed = false;  // nobody hears of it
  };
  struct LastPress {
    const IControl* control = nullptr;
    bool right = false, touch = false;
    float x = 0, y = 0;
    double time = -1;
    bool dragged = false;
  };
  struct Pinch {
    IControl* control = nullptr;
    uint64_t first = 0, second = 0;
    float distance = 0, scale = 1;
    double time = 0;
    bool scrolls = false;  // no pinch: they pull what lies below them
    float midX = 0, midY = 0;
  };
  struct WheelTurn {  // events that come one after the other
    IControl* control = nullptr;
    double time = 0;
  };

  Press* PressOf(uint64_t touch);
  IControl* Listener(const Press& press, float x, float y) const;
  bool IsSecondOfTwo(const IControl* control, float x, float y, const IMouseMod& mod);
  void Begin(Press& press);
  void End(Press& press, bool cancelled, float x, float y, const IMouseMod& mod);
  void Drag(Press& press, float x, float y, float dX, float dY, const IMouseMod& mod);
  void Hover(float x, float y, const IMouseMod& mod);
  bool BeginPinch(const IMouseMod& mod, float x, float y);
  IControl* ScrolledByTwo(const Press& first, const IMouseMod& mod, float x, float y) const;
  bool ContinuePinch(EGestureState state);

  IGraphics& mGraphics;
  uint64_t mActing = 0;  // the touch whose press or pull was handed on last
  std::vector<Press> mPresses;
  LastPress mLast;
  Pinch mPinch;
  WheelTurn mWheel;
  IControl* mHovered = nullptr;
  float mX = -1, mY = -1;
  bool mWantsPinches = false;
};

}  // namespace iplug::igraphics
