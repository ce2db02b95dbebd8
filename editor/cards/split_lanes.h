#pragma once

#include <optional>
#include <vector>

#include "controls/control.h"

namespace editor {

using namespace controls;

// Blocks that play only a part of the keyboard, as coloured lanes over the keys: there they are moved as a
// whole or pulled at their ends. For any control that shows keys.
class SplitLanes {
 public:
  // Where the keys lie, and how much room the lanes have.
  class Keyboard {
   public:
    virtual ~Keyboard() = default;
    virtual IRECT Keys() const = 0;  // those that are seen
    virtual float LeftOf(int key) const = 0;
    virtual float RightOf(int key) const = 0;
    virtual int KeyNear(float x) const = 0;
    struct Room {
      float height, gap;      // for all lanes, and between them
      float lowest, highest;  // of one lane
    };
    virtual Room LaneRoom() const = 0;
  };

  SplitLanes(IControl& owner, Host& host, const Keyboard& keyboard)
      : mOwner(owner), mHost(host), mKeyboard(keyboard) {}

  // From the owner's IsDirty. True when they look different.
  bool Follow();
  void Draw(IGraphics& g) const;

  bool IsHit(float x, float y) const { return Find(x, y).has_value(); }
  // The press takes hold of a lane. False: there is none.
  bool Press(float x, float y, uint64_t finger);
  bool Drag(float x, uint64_t finger);  // false: it holds no lane
  bool Lift(uint64_t finger);           // likewise
  void LetGo();                         // whoever holds one
  void Hover(float x, float y);
  void Leave();

 private:
  struct Lane {
    int block = 0, low = 0, high = 127;
    int row = 0;  // overlapping ones lie below each other
    bool operator==(const Lane&) const = default;
  };
  enum class Part { kWhole, kLow, kHigh };
  struct Grip {
    Lane lane;
    Part part = Part::kWhole;
  };
  struct Hold {
    Grip grip;
    int key = 0;
    uint64_t finger = 0;
  };

  std::vector<Lane> Read() const;
  IRECT BoxOf(const Lane& lane) const;  // empty for one that isn't seen
  std::optional<Grip> Find(float x, float y) const;
  int ParamOf(int block, int param) const { return mHost.NumberOf(block, param); }
  void Send(int block, int param, int key);
  void Highlight(int block);

  IControl& mOwner;
  Host& mHost;
  const Keyboard& mKeyboard;
  std::vector<Lane> mLanes;
  std::optional<Hold> mDrag;
  int mHovered = -1;  // block
};

}  // namespace editor
