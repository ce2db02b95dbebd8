#pragma once

#include <memory>
#include <string>

#include "instrument/media/films/film_decoder.h"
#include "instrument/media/films/film_grid.h"
#include "instrument/media/films/frame_converter.h"
#include "instrument/media/films/picture_store.h"

// Decodes pictures of a film and keeps what it meets on the way. One thread at a time.
class PictureMaker {
 public:
  // The decoder is open.
  PictureMaker(FilmDecoder& decoder, const FilmGrid& grid, const VelmoraVideoMedia::Info& info,
               PictureStore& store)
      : mDecoder(decoder),
        mGrid(grid),
        mConverter(info.width, info.height, decoder.Facts().turn),
        mStore(store) {}

  struct Result {
    FilmDecoder::Step step;
    FilmSpan span;                  // of the picture that was met
    PictureStore::Picture picture;  // there when it has arrived
  };
  // Goes one picture nearer to the one with this number.
  Result StepTo(int64_t number);

 private:
  FilmDecoder& mDecoder;
  const FilmGrid mGrid;
  FrameConverter mConverter;
  PictureStore& mStore;
};
