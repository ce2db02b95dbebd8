/*
 * Declares the entry point that runs the full-song and clip benchmarks.
 */
#pragma once

void BenchmarkSongs();
