/*
 * Packs frames into JPEG bytes followed by a 64-bit hash, and unpacks them again. Each call uses a
 * short-lived Encoder or Decoder that holds the library's state, so its destructor cleans up
 * whether Run returned normally or by the error jump. DecodeFrame compares the hash before the
 * library sees the bytes.
 */
#include "instrument/media/films/frame_jpeg.h"

#include <csetjmp>
#include <cstdio>
#include <cstdlib>
#include <cstring>

#include <jpeglib.h>

#include "support/fnv.h"

namespace {

using VelmoraVideoMedia::Frame;

constexpr int kQuality = 78;

// The library reports errors by a jump over its own functions. So nothing with a destructor lives in the
// functions that call it; all that lasts is here.
struct Errors {
  Errors() {
    jpeg_std_error(&manager);
    // The library's own handler would end the process.
    manager.error_exit = [](j_common_ptr info) {
      std::longjmp(static_cast<Errors*>(info->client_data)->jump, 1);
    };
    // Keeps warnings off the console; they are still counted in num_warnings.
    manager.output_message = [](j_common_ptr) {};
  }
  jpeg_error_mgr manager{};
  std::jmp_buf jump;
};

struct Encoder {
  Encoder() {
    // Needed before jpeg_create_compress, which can already fail; it keeps these two fields when
    // it clears the rest.
    info.err = &errors.manager;
    info.client_data = &errors;
  }
  ~Encoder() {
    // Does nothing on a zeroed info, as when a malformed frame kept Run from being called.
    jpeg_destroy_compress(&info);
    std::free(bytes);
  }
  bool Run(const Frame& frame) {
    // Must come before the library calls: an error in them returns here a second time, with 1.
    if (setjmp(errors.jump)) return false;
    jpeg_create_compress(&info);
    jpeg_mem_dest(&info, &bytes, &size);
    info.image_width = frame.width;
    info.image_height = frame.height;
    info.input_components = 4;
    info.in_color_space = JCS_EXT_RGBX;
    jpeg_set_defaults(&info);
    jpeg_set_quality(&info, kQuality, TRUE);
    jpeg_start_compress(&info, TRUE);
    while (info.next_scanline < info.image_height) {
      auto* row = const_cast<JSAMPLE*>(&frame.pixels[size_t{info.next_scanline} * info.image_width * 4]);
      jpeg_write_scanlines(&info, &row, 1);
    }
    jpeg_finish_compress(&info);
    return true;
  }

  Errors errors;
  jpeg_compress_struct info{};
  unsigned char* bytes = nullptr;
  unsigned long size = 0;
};

struct Decoder {
  Decoder() {
    info.err = &errors.manager;
    info.client_data = &errors;
  }
  ~Decoder() { jpeg_destroy_decompress(&info); }
  bool Run(const char* bytes, size_t size, int width, int height, Frame& frame) {
    if (setjmp(errors.jump)) return false;
    jpeg_create_decompress(&info);
    jpeg_mem_src(&info, reinterpret_cast<const unsigned char*>(bytes), size);
    jpeg_read_header(&info, TRUE);
    // Checked before any row is read, as the rows go into a buffer made for exactly width x
    // height.
    if (static_cast<int>(info.image_width) != width || static_cast<int>(info.image_height) != height)
      return false;
    info.out_color_space = JCS_EXT_RGBA;
    jpeg_start_decompress(&info);
    while (info.output_scanline < info.output_height) {
      auto* row = &frame.pixels[size_t{info.output_scanline} * info.output_width * 4];
      jpeg_read_scanlines(&info, &row, 1);
    }
    // Damaged data is only a warning to the library, which fills in something and goes on.
    return errors.manager.num_warnings == 0;
  }

  Errors errors;
  jpeg_decompress_struct info{};
};

// A hash follows the picture, where readers of JPEG files don't look: they show damaged places as they are.
using Seal = uint64_t;

}  // namespace

std::string EncodeFrame(const Frame& frame) {
  Encoder encoder;
  if (!frame.IsWellFormed() || !encoder.Run(frame)) return {};
  std::string bytes(reinterpret_cast<const char*>(encoder.bytes), encoder.size);
  const Seal seal = Fnv(bytes.data(), bytes.size());
  // In the machine's own byte order; 50,000 bytes of JPEG become 50,008.
  return bytes.append(reinterpret_cast<const char*>(&seal), sizeof(seal));
}

bool DecodeFrame(const std::string& bytes, int width, int height, Frame& frame) {
  if (bytes.size() <= sizeof(Seal)) return false;
  const size_t size = bytes.size() - sizeof(Seal);
  const Seal seal = Fnv(bytes.data(), size);
  if (std::memcmp(&bytes[size], &seal, sizeof(seal)) != 0) return false;
  // From here on the frame is changed, even if decoding then fails.
  frame.width = width;
  frame.height = height;
  frame.pixels.resize(static_cast<size_t>(width) * height * 4);
  Decoder decoder;
  return decoder.Run(bytes.data(), size, width, height, frame);
}
