#pragma once

#include "controls/cards/hint_texts.h"

namespace blocks {

const controls::HintTexts& BlockHints();  // of a block's parameters and buttons

}  // namespace blocks
