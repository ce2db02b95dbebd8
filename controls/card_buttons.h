#pragma once

#include <cstdint>
#include <functional>
#include <string_view>
#include <utility>
#include <vector>

#include "controls/button.h"

namespace controls {

// A button of a card, as it is now.
struct CardButton {
  using SignFunction = std::function<void(IGraphics& g, const IRECT& box, IColor color)>;
  using PaintFunction = std::function<void(IGraphics& g, const IRECT& box, ButtonLight light)>;

  IRECT box;  // empty: it isn't there
  ButtonFace face;
  std::string_view hint = "";
  std::function<void()> press = nullptr;
  // In its frame, where that holds no words.
  SignFunction sign = nullptr;
  // All of it, where it has no such frame. What the light says belongs to its ground.
  PaintFunction paint = nullptr;
  float reach = 0;  // of the hand, beyond the box
  IRECT page = {};  // what it scrolls in, and is cut by
};

// The buttons that a card draws by itself, because they scroll with its page. The card lists them, always in
// the same order, and passes on what it hears; they look and feel like a FramedButton. Places are in the
// units of Paint.
class CardButtons {
 public:
  using List = std::function<std::vector<CardButton>()>;
  CardButtons(Control& card, List list) : mCard(card), mList(std::move(list)) {}

  void Follow();  // from IsDirty: asks for a redraw when a hand comes or goes
  bool Press(float x, float y,
             const IMouseMod& mod);                 // from OnMouseDown. False: nothing can be pressed there
  std::string_view HintAt(float x, float y) const;  // empty: there is none
  void Paint(IGraphics& g) const;

 private:
  int PointedAt() const;

  Control& mCard;
  const List mList;
  int mPointed = -1, mHeld = -1;
  uint64_t mTouch = 0;  // that holds it
};

}  // namespace controls
