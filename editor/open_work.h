#pragma once

#include <string>

#include "controls/card_stack.h"

namespace editor {

// What may pass the cards that are open: arrows, keys, files from outside and questions all ask here. On two
// of them a sample is made of which the sound knows nothing before the import. [UI thread]
class OpenWork {
 public:
  explicit OpenWork(const controls::CardStack& cards) : mCards(cards) {}

  bool AllowsUndo() const;  // or it would change what hides below that sample
  bool TakesMedia() const;  // another sound, film or picture would push it aside, whether it is seen or not
  bool IsVeiled() const;    // no command of the keyboard is meant for what lies in the dark
  // What a hand has changed there, and would be lost with another sound: a sentence, empty for nothing.
  std::string Unfinished() const;

  void OnIdle() const;  // what is ready arrives whatever lies over the card

 private:
  const controls::CardStack& mCards;
};

// As the table of cards has it.
controls::CardSize SizeOf(controls::CardId id);

}  // namespace editor
