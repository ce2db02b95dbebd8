// A program elsewhere that plays the instrument. It is built and run by a test.
#include <cstdio>
#include <vector>

#include "instrument/core/velmora.h"

#ifdef __NO_MATH_ERRNO__
#error "The instrument's compiler flags reached a program that uses it"
#endif

int main() {
  auto velmora = MakePlug({});
  velmora->SetSampleRate(48000);
  velmora->SetBlockSize(512);
  velmora->OnReset();
  velmora->ProcessMidiMsg(iplug::IMidiMsg::NoteOn(60, 100));

  // Both sides begin at 1e9, far outside the range checked below, so a frame that ProcessBlock
  // leaves unwritten is reported instead of passing as silence.
  std::vector<double> left(512, 1e9), right(512, 1e9);
  double* inputs[2] = {};
  double* outputs[2] = {left.data(), right.data()};
  velmora->ProcessBlock(inputs, outputs, 512);
  for (int i = 0; i < 512; ++i) {
    // Negated as a whole because comparisons with NaN are false: a NaN is reported too.
    if (!(left[i] >= -8 && left[i] <= 8 && right[i] >= -8 && right[i] <= 8)) {
      std::printf("Frame %d holds %g and %g\n", i, left[i], right[i]);
      return 1;
    }
  }
  return 0;
}
