#pragma once

#include "controls/cards/hint_texts.h"

namespace editor {

const controls::HintBook& HelpTexts();  // of the whole window

}  // namespace editor
