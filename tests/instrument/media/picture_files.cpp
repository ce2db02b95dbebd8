/*
 * Writes test pictures to disk as JPEG, PNG and HEIC, and turns a picture back into four letters
 * so that a test can compare them. FourFields makes RGBA pixels, a writer encodes them, and
 * FieldsOf reads the colour in the middle of each quarter. Both ends share the index into
 * kColours. A file that can't be opened and a failing libheif call end the program, and the
 * default error handlers of libjpeg and libpng don't return either, so callers get no result to
 * check.
 */
#include "instrument/media/picture_files.h"

#include <cstdio>
#include <cstdlib>

#include <jpeglib.h>
#include <libheif/heif.h>
#include <png.h>

// The encoder of HEIC keeps a little to itself when the program ends.
extern "C" const char* __lsan_default_suppressions() {
  // LeakSanitizer finds this function by its name, hence the C linkage, and leaves out leaks with
  // a match for libx265 in their stack.
  return "leak:libx265\n";
}

namespace {

// The place of a letter is its colour: G is at 2, so only the second bit is set, and Y at 3 has
// red and green.
const std::string kColours = "KRGYBMCW";  // bits are red, green and blue

// Writers declare it before the encoder's structures, so the file is still open while those flush
// into it. It must not be copied, as each copy would close the same file.
struct OutputFile {
  explicit OutputFile(const std::filesystem::path& path) : file(std::fopen(path.c_str(), "wb")) {
    if (!file) std::abort();
  }
  ~OutputFile() { std::fclose(file); }
  FILE* file;
};

void Check(const heif_error& error) {
  if (error.code != heif_error_Ok) std::abort();
}

}  // namespace

Picture FourFields(int width, int height, const std::string& colours) {
  Picture picture{width, height, {}};
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      // The lower half adds 2 and the right half 1, so the fields count 0 to 3 row by row. With an
      // odd size the right and lower fields get the extra pixels: of 5 columns, 2 are left and 3
      // right. The string needs four letters.
      const size_t colour = kColours.find(colours[(y >= height / 2) * 2 + (x >= width / 2)]);
      // B is at 4, so the loop pushes 0, 0 and 255.
      for (int c = 0; c < 3; ++c) picture.pixels.push_back(colour >> c & 1 ? 255 : 0);
      picture.pixels.push_back(255);
    }
  }
  return picture;
}

std::string FieldsOf(const Picture& picture) {
  std::string fields;
  for (int field = 0; field < 4; ++field) {
    // The middles are at one and three quarters: in 80 by 40 pixels field 3 is read at 60, 30.
    const int x = picture.width * (1 + field % 2 * 2) / 4, y = picture.height * (1 + field / 2 * 2) / 4;
    const uint8_t* pixel = &picture.pixels[(static_cast<size_t>(y) * picture.width + x) * 4];
    size_t colour = 0;
    // The margins leave room for lossy encoders. A value between them adds 8, which puts the index
    // beyond the eight letters: 250, 128, 10 gives 1 | 8 = 9 and so "?".
    for (int c = 0; c < 3; ++c) colour |= pixel[c] > 215 ? 1 << c : pixel[c] < 40 ? 0 : 8;
    fields += colour < 8 ? kColours[colour] : '?';
  }
  return fields;
}

void WriteJpeg(const std::filesystem::path& path, const Picture& picture, const JpegKind& kind) {
  const OutputFile output(path);
  jpeg_compress_struct info{};
  jpeg_error_mgr errors{};
  // The error handler has to be there before the compressor is created, since creating it can
  // already report errors.
  info.err = jpeg_std_error(&errors);
  jpeg_create_compress(&info);
  jpeg_stdio_dest(&info, output.file);
  const bool inks = kind.colours == JpegKind::Inks || kind.colours == JpegKind::ReversedInks;
  info.image_width = picture.width;
  info.image_height = picture.height;
  // Four bytes a pixel fit both ways of reading them: the fourth is ignored as alpha, but is the
  // black ink in CMYK.
  info.input_components = 4;
  info.in_color_space = inks ? JCS_CMYK : JCS_EXT_RGBA;
  // The defaults depend on in_color_space, and they choose the file's colours and the Adobe marker
  // too. So the input is described before this call, and the changes for grey and for inks come
  // after it.
  jpeg_set_defaults(&info);
  if (kind.colours == JpegKind::Grey) jpeg_set_colorspace(&info, JCS_GRAYSCALE);
  if (kind.colours == JpegKind::Inks) info.write_Adobe_marker = FALSE;
  jpeg_set_quality(&info, 95, TRUE);
  if (kind.progressive) jpeg_simple_progression(&info);
  jpeg_start_compress(&info, TRUE);
  if (kind.exifOrientation) {
    // A big-endian TIFF header with one directory at offset 8, whose entry is tag 0x0112, the
    // orientation, as one 16-bit number.
    uint8_t exif[] = {'E', 'x',  'i', 'f', 0, 0, 'M', 'M', 0, 42, 0, 0, 0, 8, 0, 1,  // one entry:
                      1,   0x12, 0,   3,   0, 0, 0,   1,   0, 0,  0, 0, 0, 0, 0, 0};
    // Bytes 24 and 25 hold the number, high byte first, so 1 to 8 goes into the second.
    exif[25] = static_cast<uint8_t>(kind.exifOrientation);
    // libjpeg takes extra markers only between the start of compression and the first row.
    jpeg_write_marker(&info, JPEG_APP0 + 1, exif, sizeof(exif));
  }
  std::vector<uint8_t> row(picture.width * 4);
  for (int y = 0; y < picture.height; ++y) {
    const uint8_t* from = &picture.pixels[static_cast<size_t>(y) * row.size()];
    for (size_t i = 0; i < row.size(); ++i) {
      row[i] = from[i];
      // Alpha gives way to 255 before the turning round below, so that it becomes no black ink.
      // Red is 255, 0, 0, 255 as reversed inks, and 0, 255, 255, 0 as plain ones: full magenta and
      // yellow.
      if (inks && i % 4 == 3) row[i] = 255;
      if (kind.colours == JpegKind::Inks) row[i] = 255 - row[i];
    }
    JSAMPROW rows = row.data();
    jpeg_write_scanlines(&info, &rows, 1);
  }
  jpeg_finish_compress(&info);
  jpeg_destroy_compress(&info);
}

void WritePng(const std::filesystem::path& path, const Picture& picture, PngKind kind) {
  const OutputFile output(path);
  png_structp png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
  png_infop info = png_create_info_struct(png);
  png_init_io(png, output.file);
  png_set_compression_level(png, 1);
  const bool palette = kind == PngKind::Palette, deep = kind == PngKind::Deep;
  png_set_IHDR(png, info, picture.width, picture.height, deep ? 16 : 8,
               palette ? PNG_COLOR_TYPE_PALETTE : PNG_COLOR_TYPE_RGBA,
               kind == PngKind::Interlaced ? PNG_INTERLACE_ADAM7 : PNG_INTERLACE_NONE,
               PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
  png_color colours[8];
  // Entry i has the same bits as kColours: 5 is red and blue. The rows below compute their indexes
  // in that way.
  for (int i = 0; i < 8; ++i)
    colours[i] = {png_byte(i & 1 ? 255 : 0), png_byte(i & 2 ? 255 : 0), png_byte(i & 4 ? 255 : 0)};
  if (palette) png_set_PLTE(png, info, colours, 8);
  png_write_info(png, info);
  // Seven passes for Adam7, otherwise one. Each pass is given all rows in full, and libpng picks
  // the pixels it needs.
  const int passes = png_set_interlace_handling(png);
  std::vector<uint8_t> row;
  for (int pass = 0; pass < passes; ++pass) {
    for (int y = 0; y < picture.height; ++y) {
      const uint8_t* from = &picture.pixels[static_cast<size_t>(y) * picture.width * 4];
      row.clear();
      for (int x = 0; x < picture.width; ++x, from += 4) {
        if (palette) row.push_back((from[0] > 127) + (from[1] > 127) * 2 + (from[2] > 127) * 4);
        // At 16 bits the byte is written twice, so 255 becomes 0xFFFF and the order of the two
        // bytes doesn't matter.
        for (int c = 0; c < 4 && !palette; ++c) row.insert(row.end(), deep ? 2 : 1, from[c]);
      }
      png_write_row(png, row.data());
    }
  }
  png_write_end(png, info);
  png_destroy_write_struct(&png, &info);
}

void WritePngHeader(const std::filesystem::path& path, int width, int height) {
  const OutputFile output(path);
  png_structp png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
  png_infop info = png_create_info_struct(png);
  png_init_io(png, output.file);
  png_set_IHDR(png, info, width, height, 8, PNG_COLOR_TYPE_RGB, PNG_INTERLACE_NONE,
               PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
  png_write_info(png, info);
  // Writing the chunk directly goes round the row functions, so no pixels are needed however large
  // the size is. The single byte is no zlib stream, and no end chunk follows.
  png_write_chunk(png, reinterpret_cast<png_const_bytep>("IDAT"), reinterpret_cast<png_const_bytep>("x"), 1);
  png_destroy_write_struct(&png, &info);
}

void WriteHeic(const std::filesystem::path& path, const Picture& picture, int orientation) {
  heif_image* image = nullptr;
  Check(heif_image_create(picture.width, picture.height, heif_colorspace_RGB, heif_chroma_interleaved_RGBA,
                          &image));
  Check(heif_image_add_plane(image, heif_channel_interleaved, picture.width, picture.height, 8));
  int stride = 0;
  uint8_t* plane = heif_image_get_plane(image, heif_channel_interleaved, &stride);
  for (int y = 0; y < picture.height; ++y) {
    const uint8_t* row = &picture.pixels[static_cast<size_t>(y) * picture.width * 4];
    // Rows in libheif's plane may be longer than the pixels need, so each one is copied to its own
    // multiple of the stride.
    std::copy(row, row + picture.width * 4, plane + static_cast<size_t>(y) * stride);
  }
  heif_context* context = heif_context_alloc();
  heif_encoder* encoder = nullptr;
  Check(heif_context_get_encoder_for_format(context, heif_compression_HEVC, &encoder));
  heif_encoder_set_lossy_quality(encoder, 80);
  heif_encoding_options* options = heif_encoding_options_alloc();
  options->save_alpha_channel = 0;
  // The values of heif_orientation are the EXIF numbers 1 to 8, so a cast is enough.
  options->image_orientation = static_cast<heif_orientation>(orientation);
  Check(heif_context_encode_image(context, image, encoder, options, nullptr));
  Check(heif_context_write_to_file(context, path.c_str()));
  heif_encoding_options_free(options);
  heif_encoder_release(encoder);
  heif_context_free(context);
  heif_image_release(image);
}
