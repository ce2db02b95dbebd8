#pragma once

#include <string>

#include "instrument/media/video_media.h"

// Pictures of films as small files that are made and read in half a millisecond. Transparency is not kept.
// Empty on failure.
std::string EncodeFrame(const VelmoraVideoMedia::Frame& frame);

// Only whole and undamaged files of exactly this size.
bool DecodeFrame(const std::string& bytes, int width, int height, VelmoraVideoMedia::Frame& frame);
