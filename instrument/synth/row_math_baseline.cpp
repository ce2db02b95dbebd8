/*
 * Builds the same kernel for the ordinary target, as the table for other machines.
 */
#include "instrument/synth/row_math_kernel.inc"

const RowMath kRowsBaseline = kTable;
