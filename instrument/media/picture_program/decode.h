#pragma once

#include "instrument/media/pictures/decoders.h"

// As the decoders of the other kinds. They use libraries that can neither be stopped nor limited.
bool DecodeHeif(PictureJob& job);
bool DecodeSvg(PictureJob& job);
