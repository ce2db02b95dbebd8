#pragma once

#include "controls/cards/hint_texts.h"

namespace velmora_fx {

const controls::HintBook& HelpTexts();  // of the whole window

}  // namespace velmora_fx
