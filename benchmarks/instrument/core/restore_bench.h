/*
 * Declares a single benchmark entry point that takes and returns nothing.
 */
#pragma once

void BenchmarkRestore();
