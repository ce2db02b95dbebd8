#pragma once

#include <filesystem>

// Writes the sound of a picture beside the current folder's other files, in both ways of making it, with the
// spectrum as a picture: what was drawn can be read there. False with a line on standard error.
bool MakeSoundOf(const std::filesystem::path& picture);
