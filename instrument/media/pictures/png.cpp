/*
 * Reads a PNG with libpng and feeds it row by row to a Shrinker, so the full-size pixels are never
 * in memory at once. Start has to succeed first: it reads the header, checks the size and fixes
 * the row format for which Decode then sizes its buffer. Start and ReadRow each set the jump
 * target for errors of the library, so the calls that read are made inside these two.
 */
#include <csetjmp>

#include <png.h>

#include "instrument/media/pictures/decoders.h"
#include "instrument/media/pictures/shrinker.h"

namespace {

// The library reports errors by a jump over its own functions: see JpegDecoder.
class PngDecoder {
 public:
  explicit PngDecoder(PictureJob& job) : mJob(job) {
    mPng = png_create_read_struct(
        PNG_LIBPNG_VER_STRING, this,
        [](png_structp png, png_const_charp) {
          std::longjmp(static_cast<PngDecoder*>(png_get_error_ptr(png))->mJump, 1);
        },
        [](png_structp, png_const_charp) {});
    // If either struct can't be made, mInfo stays null and Decode fails before it reads.
    mInfo = mPng ? png_create_info_struct(mPng) : nullptr;
  }
  ~PngDecoder() { png_destroy_read_struct(&mPng, &mInfo, nullptr); }
  PngDecoder(const PngDecoder&) = delete;
  PngDecoder& operator=(const PngDecoder&) = delete;

  bool Decode() {
    if (!mInfo || !Start()) return false;
    const auto width = static_cast<int>(png_get_image_width(mPng, mInfo));
    const auto height = static_cast<int>(png_get_image_height(mPng, mInfo));
    const bool interlaced = png_get_interlace_type(mPng, mInfo) != PNG_INTERLACE_NONE;
    Shrinker shrinker(width, height);
    mRow.resize(png_get_rowbytes(mPng, mInfo));
    bool any = false;
    // An interlaced picture comes as seven smaller ones, each with pixels that lie between those of the
    // others.
    for (int pass = 0; pass < (interlaced ? PNG_INTERLACE_ADAM7_PASSES : 1); ++pass) {
      const int x = interlaced ? PNG_PASS_START_COL(pass) : 0,
                xStep = interlaced ? PNG_PASS_COL_OFFSET(pass) : 1;
      const int y = interlaced ? PNG_PASS_START_ROW(pass) : 0,
                yStep = interlaced ? PNG_PASS_ROW_OFFSET(pass) : 1;
      // Rounds up to the pixels that a row has in this pass: at width 10 the second pass starts at
      // column 4 and steps by 8, so (10 - 4 + 7) / 8 = 1.
      const int count = (width - x + xStep - 1) / xStep;
      // The library passes over a pass without columns by itself, so a read here would take a row
      // of the next one.
      if (count <= 0) continue;
      for (int row = y; row < height; row += yStep) {
        if (mJob.IsLate()) return false;
        if (!ReadRow()) {
          if (!any) return false;
          mJob.picture = shrinker.Finish();  // what could be read is better than nothing
          return true;
        }
        any = true;
        shrinker.Add(mRow.data(), count, row, x, xStep);
      }
    }
    mJob.picture = shrinker.Finish();
    png_bytep exif = nullptr;
    png_uint_32 size = 0;
    if (png_get_eXIf_1(mPng, mInfo, &size, &exif)) TurnPicture(mJob.picture, ExifTurn(exif, size));
    return true;
  }

 private:
  bool Start() {
    if (setjmp(mJump)) return false;
    png_set_read_fn(mPng, this, [](png_structp png, png_bytep target, png_size_t size) {
      auto* self = static_cast<PngDecoder*>(png_get_io_ptr(png));
      // png_error jumps and doesn't return, so the position moves on only after a full read.
      if (self->mJob.file.ReadAt(self->mPosition, target, size) != static_cast<int64_t>(size))
        png_error(png, "the file ends");
      self->mPosition += size;
    });
    png_read_info(mPng, mInfo);
    if (IsPictureTooLarge(mJob, png_get_image_width(mPng, mInfo), png_get_image_height(mPng, mInfo)))
      return false;
    // Whatever it is, it becomes R, G, B, A with 8 bits each.
    png_set_scale_16(mPng);
    png_set_expand(mPng);
    png_set_gray_to_rgb(mPng);
    // Adds an opaque 255 only where the file gave no alpha. Shrinker::Add relies on four bytes per
    // pixel.
    png_set_add_alpha(mPng, 255, PNG_FILLER_AFTER);
    png_read_update_info(mPng, mInfo);
    return true;
  }
  // The jump lands here and not in Decode, whose changed locals would be indeterminate after it.
  bool ReadRow() {
    if (setjmp(mJump)) return false;
    png_read_row(mPng, mRow.data(), nullptr);
    return true;
  }

  PictureJob& mJob;
  png_structp mPng = nullptr;
  png_infop mInfo = nullptr;
  std::jmp_buf mJump;
  uint64_t mPosition = 0;
  std::vector<uint8_t> mRow;
};

}  // namespace

bool DecodePng(PictureJob& job) {
  return PngDecoder(job).Decode();
}
