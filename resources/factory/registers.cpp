/*
 * Lays a set of samples across the keyboard, one block for each, with key ranges that meet without
 * gap or overlap.
 */
#include "registers.h"
#include "instrument/numbers/block_params.h"

using P = BlockParam;

void PlayRegisters(Patch& patch, int firstBlock, std::span<const SampleRegister> registers,
                   std::initializer_list<Value> values) {
  int low = 0;
  for (size_t i = 0; i < registers.size(); ++i) {
    const int block = firstBlock + static_cast<int>(i);
    // Halfway to the next key, rounded down: 48 and 68 give 58, and the next block begins at 59.
    // The last reaches 127.
    const int high = i + 1 < registers.size() ? (registers[i].key + registers[i + 1].key) / 2 : 127;
    patch.Sample(block, registers[i].file);
    patch.Block(block, {{P::kSampleBaseNote, double(registers[i].key)},
                        {P::kSplitOn, 1},
                        {P::kSplitLow, double(low)},
                        {P::kSplitHigh, double(high)}});
    patch.Block(block, values);
    low = high + 1;
  }
}
