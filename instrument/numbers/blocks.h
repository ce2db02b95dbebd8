#pragma once

// Oscillator blocks of the instrument, and layers of the effect.
inline constexpr int kNumBlocks = 8;
