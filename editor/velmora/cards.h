#pragma once

#include "editor/cards.h"

// Makers of the cards, with the real services that they stand on. Each in a file of its own.
namespace editor {

MadeCard MakeAboutCard(const CardMaking& making);

}  // namespace editor
