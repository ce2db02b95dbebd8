#pragma once

#include "blocks/services/block_services.h"
#include "blocks/services/sample_services.h"
#include "blocks/services/wave_services.h"
#include "controls/card_stack.h"
#include "controls/host.h"

namespace blocks {

// What the controls of blocks ask of the product, one small interface for each subject. A control takes those
// that it needs, so a test fakes no more than that.
struct Services {
  controls::Host& host;
  controls::CardStack& cards;
  BlockServices& blocks;
  WaveServices& waves;
  SampleServices* samples = nullptr;  // null where blocks play none
  int firstNote = 0;                  // the pitch class that note maps begin with, from C
};

}  // namespace blocks
