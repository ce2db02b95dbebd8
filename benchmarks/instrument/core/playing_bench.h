/*
 * Declares the benchmark of playing speed, which prints its own table.
 */
#pragma once

void BenchmarkPlaying();
