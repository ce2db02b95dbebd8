#pragma once

#include <filesystem>

// Figures for reading and writing films. Needs ffmpeg, which makes one.
void MeasureFilms();

// Pictures of a film at even distances with their times, as one PNG in the current folder. False with a line
// on standard error.
bool MakeSheetOf(const std::filesystem::path& film);
