#pragma once

#include <filesystem>
#include <string>

#include "instrument/media/pictures/picture.h"

// Photos (JPEG, PNG, HEIF) and drawings (SVG), upright, at most 2,048 pixels long. Which kind a photo is
// tells its content, not its name. Such files come from anywhere: this never takes much longer than
// `patience` seconds nor a gigabyte of memory. False with a sentence for the user. Any thread but the audio
// thread.
bool LoadPicture(const std::filesystem::path& path, Picture& picture, std::string& error,
                 double patience = 9);
