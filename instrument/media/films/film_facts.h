#pragma once

#include <string>

#include "instrument/media/pictures/picture.h"
#include "instrument/media/video_media.h"
#include "support/decoding/media_file.h"

// What an opened file says about itself, as far as it is true.
struct FilmFacts {
  VelmoraVideoMedia::Info info;  // the size is that of the upright picture, with square pixels
  int stream = -1;               // the one with the pictures
  PictureTurn turn = kUpright;   // makes decoded pictures upright
  double finestRate = 0;         // pictures a second if all were as short as the shortest
  double start = 0;              // seconds of the file's clock at which the film begins
};

// False with a sentence for the user. The file's place is anywhere afterwards.
bool ReadFilmFacts(const MediaFile& file, FilmFacts& facts, std::string& error);
