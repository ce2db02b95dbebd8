/*
 * Decodes the primary image of a HEIF file with libheif and hands its pixels row by row to a
 * Shrinker. The library pulls the bytes through the callbacks of Input, which keeps the position
 * between calls. The pixel count is checked after the headers are read and before decoding, since
 * decoding is what takes the memory. The library's objects sit in unique_ptrs, so the early
 * returns release them too.
 */
#include <memory>

#include <libheif/heif.h>

#include "instrument/media/picture_program/decode.h"
#include "instrument/media/pictures/shrinker.h"

namespace {

// A pointer to a function taking T* doesn't convert to one taking const T*, so the two kinds of
// release function need a template each.
template <class T, void (*kFree)(const T*)>
struct ConstFreer {
  void operator()(const T* object) const { kFree(object); }
};
template <class T, void (*kFree)(T*)>
struct Freer {
  void operator()(T* object) const { kFree(object); }
};
using Context = std::unique_ptr<heif_context, Freer<heif_context, heif_context_free>>;
using Handle =
    std::unique_ptr<const heif_image_handle, ConstFreer<heif_image_handle, heif_image_handle_release>>;
using Image = std::unique_ptr<const heif_image, ConstFreer<heif_image, heif_image_release>>;

// Gives the library the file piece by piece.
struct Input {
  const InputFile& file;
  int64_t position = 0;

  static heif_reader Reader() {
    heif_reader reader{};
    reader.reader_api_version = 1;
    reader.get_position = [](void* self) { return static_cast<Input*>(self)->position; };
    // A short read counts as a failure and leaves the position where it was.
    reader.read = [](void* target, size_t size, void* self) {
      auto& input = *static_cast<Input*>(self);
      if (input.file.ReadAt(input.position, target, size) != static_cast<int64_t>(size)) return 1;
      input.position += static_cast<int64_t>(size);
      return 0;
    };
    reader.seek = [](int64_t position, void* self) {
      static_cast<Input*>(self)->position = position;
      return position < 0 ? 1 : 0;
    };
    reader.wait_for_file_size = [](int64_t size, void* self) {
      return size <= static_cast<int64_t>(static_cast<Input*>(self)->file.Size())
                 ? heif_reader_grow_status_size_reached
                 : heif_reader_grow_status_size_beyond_eof;
    };
    return reader;
  }
};

}  // namespace

// The library needs all pixels at once, some seven bytes for each. It turns the picture itself.
bool DecodeHeif(PictureJob& job) {
  constexpr int64_t kMostPixels = 110'000'000;
  // Input and reader come before the context, so they are destroyed after it: the library reaches
  // the file through them.
  Input input{job.file};
  const heif_reader reader = Input::Reader();
  const Context context(heif_context_alloc());
  heif_context_set_maximum_image_size_limit(context.get(), 16'384);
  if (heif_context_read_from_reader(context.get(), &reader, &input, nullptr).code != heif_error_Ok)
    return false;
  heif_image_handle* primary = nullptr;
  if (heif_context_get_primary_image_handle(context.get(), &primary).code != heif_error_Ok) return false;
  const Handle handle(primary);
  // 10,000 x 11,000 pixels just pass. A refusal here puts a sentence into job.error; the other
  // failures leave it empty.
  if (IsPictureTooLarge(job, heif_image_handle_get_width(primary), heif_image_handle_get_height(primary),
                        kMostPixels))
    return false;
  heif_image* decoded = nullptr;
  if (heif_decode_image(primary, &decoded, heif_colorspace_RGB, heif_chroma_interleaved_RGBA, nullptr).code !=
      heif_error_Ok)
    return false;
  const Image image(decoded);
  const int width = heif_image_get_width(decoded, heif_channel_interleaved);
  const int height = heif_image_get_height(decoded, heif_channel_interleaved);
  int stride = 0;
  const uint8_t* pixels = heif_image_get_plane_readonly(decoded, heif_channel_interleaved, &stride);
  if (!pixels || width < 1 || height < 1) return false;
  Shrinker shrinker(width, height);
  // The library may pad its rows, so the next one begins after stride bytes, not after width * 4.
  for (int y = 0; y < height; ++y) shrinker.Add(pixels + static_cast<size_t>(y) * stride, width, y);
  job.picture = shrinker.Finish();
  return true;
}
