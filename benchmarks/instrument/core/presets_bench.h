/*
 * Declares the preset benchmark, which needs VELMORA_DATA_ROOT to be set.
 */
#pragma once

void BenchmarkPresets();
