#pragma once

#include <memory>
#include <vector>

#include "controls/card_stack.h"

class Velmora;

namespace editor {

struct ProgramCommands;
struct Services;
struct WindowState;

// What a card is made from. Only its maker sees the instrument; the card itself gets a service of its room.
struct CardMaking {
  Velmora& velmora;
  const Services& services;
  const ProgramCommands& commands;
};
struct MadeCard {
  controls::Card* card = nullptr;  // null: there is none in this build
  std::shared_ptr<void> service;   // what it stands on: lives longer
};

// The window's cards. To add one, fill in its row in cards.cpp; its button wakes up by itself.
class Cards {
 public:
  explicit Cards(controls::CardStack& stack) : mStack(stack) {}
  void Make(iplug::igraphics::IGraphics& graphics, const CardMaking& making);
  void Place(const WindowState& window);

 private:
  controls::CardStack& mStack;
  std::vector<std::shared_ptr<void>> mServices;
};

}  // namespace editor
