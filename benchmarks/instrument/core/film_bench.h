/*
 * Declares the film benchmark, which writes its files into the given folder.
 */
#pragma once

#include <string>

void BenchmarkFilms(const std::string& folder);
