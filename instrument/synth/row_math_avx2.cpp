/*
 * Builds the shared kernel as the AVX2 table, if the compiler targets that.
 */
#if defined(__AVX2__)
#include "instrument/synth/row_math_kernel.inc"

const RowMath kRowsAvx2 = kTable;
#endif
