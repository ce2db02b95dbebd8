/*
 * Picks the AVX2 table at the first call if the processor can run it, else the baseline.
 */
#include "instrument/synth/row_math.h"

#include "support/dsp/cpu.h"

const RowMath& Rows() {
#if defined(__x86_64__)
  static const RowMath& rows = HasAvx2() ? kRowsAvx2 : kRowsBaseline;
  return rows;
#else
  return kRowsBaseline;
#endif
}
