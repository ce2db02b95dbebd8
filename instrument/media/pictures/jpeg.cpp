/*
 * Decodes a JPEG row by row into a small upright picture. Decode first lets Start read the header
 * and choose a scale, then passes the rows from ReadRow to a Shrinker, and turns the result last,
 * as Exif says. The library pulls its input through Fill and Skip, which share a buffer and a file
 * position. Errors and lateness leave the library by a jump to whichever of Start and ReadRow is
 * running.
 */
#include <csetjmp>
#include <cstdio>
#include <cstring>

#include <jpeglib.h>

#include "instrument/media/pictures/decoders.h"
#include "instrument/media/pictures/shrinker.h"

namespace {

constexpr long kLibrarysMemory = 700L << 20;  // progressive files are kept whole, at their full size

// The library reports errors by a jump over its own functions. So nothing with a destructor lives in the
// functions that call it; all that lasts is here.
class JpegDecoder {
 public:
  explicit JpegDecoder(PictureJob& job) : mJob(job) {
    mInfo.err = jpeg_std_error(&mErrors);
    mInfo.client_data = this;
    // The library demands that this never returns. The jump lands in the setjmp of Start or
    // ReadRow, so library calls that can fail belong in one of these two, while it is still
    // running.
    mErrors.error_exit = [](j_common_ptr info) { std::longjmp(Self(info).mJump, 1); };
    mErrors.emit_message = [](j_common_ptr, int) {};
    mErrors.output_message = [](j_common_ptr) {};
    mProgress.progress_monitor = [](j_common_ptr info) {
      if (Self(info).mJob.IsLate()) std::longjmp(Self(info).mJump, 1);
    };
    mSource.init_source = [](j_decompress_ptr) {};
    mSource.fill_input_buffer = [](j_decompress_ptr info) { return Self(info).Fill(); };
    mSource.skip_input_data = [](j_decompress_ptr info, long count) { Self(info).Skip(count); };
    mSource.resync_to_restart = &jpeg_resync_to_restart;
    mSource.term_source = [](j_decompress_ptr) {};
    mSource.bytes_in_buffer = 0;
  }
  ~JpegDecoder() { jpeg_destroy_decompress(&mInfo); }
  JpegDecoder(const JpegDecoder&) = delete;
  JpegDecoder& operator=(const JpegDecoder&) = delete;

  bool Decode() {
    if (!Start()) return false;
    Shrinker shrinker(static_cast<int>(mInfo.output_width), static_cast<int>(mInfo.output_height));
    mRow.resize(static_cast<size_t>(mInfo.output_width) * 4);
    while (mInfo.output_scanline < mInfo.output_height) {
      const auto y = static_cast<int>(mInfo.output_scanline);
      if (!ReadRow()) {
        // Without a single row there is nothing to show, and a late job must fail so that
        // DecodeHere can report the time.
        if (y == 0 || mJob.IsLate()) return false;
        break;  // what could be read is better than nothing
      }
      if (mInfo.out_color_space == JCS_CMYK) InksToLight();
      shrinker.Add(mRow.data(), static_cast<int>(mInfo.output_width), y);
    }
    mJob.picture = shrinker.Finish();
    TurnPicture(mJob.picture, Turn());
    return true;
  }

 private:
  template <class Info>
  static JpegDecoder& Self(Info* info) {
    return *static_cast<JpegDecoder*>(info->client_data);
  }

  bool Start() {
    if (setjmp(mJump)) return false;
    jpeg_create_decompress(&mInfo);
    // jpeg_create_decompress clears the struct except for `err` and `client_data`: those two are
    // set before it, the source and the progress after it.
    mInfo.src = &mSource;
    mInfo.progress = &mProgress;
    mInfo.mem->max_memory_to_use = kLibrarysMemory;
    jpeg_save_markers(&mInfo, JPEG_APP0 + 1, 0xFFFF);
    jpeg_read_header(&mInfo, TRUE);
    if (IsPictureTooLarge(mJob, mInfo.image_width, mInfo.image_height)) return false;
    const bool hasInks = mInfo.jpeg_color_space == JCS_CMYK || mInfo.jpeg_color_space == JCS_YCCK;
    mInfo.out_color_space = hasInks ? JCS_CMYK : JCS_EXT_RGBA;
    // The library shrinks to eighths nearly for free.
    mInfo.scale_denom = 8;
    // Takes the fewest eighths with which one side reaches the limit, and the Shrinker does the
    // rest. With a limit of 2,048, 6000 x 4000 is tried as 750 x 500 and 1500 x 1000, and stays at
    // 2250 x 1500.
    mInfo.scale_num = 0;
    do {
      ++mInfo.scale_num;
      jpeg_calc_output_dimensions(&mInfo);
    } while (mInfo.scale_num < 8 && mInfo.output_width < Shrinker::kLongestSide &&
             mInfo.output_height < Shrinker::kLongestSide);
    return jpeg_start_decompress(&mInfo);
  }

  bool ReadRow() {
    if (setjmp(mJump)) return false;
    JSAMPROW row = mRow.data();
    return jpeg_read_scanlines(&mInfo, &row, 1) == 1;
  }

  // Most programs store inks reversed, and say so by a marker of their own.
  void InksToLight() {
    // With the marker, 255 means no ink already; without it, the bits are flipped first. Cyan 255
    // and black 128 then give red (255 * 128 + 127) / 255 = 128.
    const uint8_t reversed = mInfo.saw_Adobe_marker ? 0 : 255;
    for (size_t i = 0; i < mRow.size(); i += 4) {
      const int black = mRow[i + 3] ^ reversed;
      for (int c = 0; c < 3; ++c)
        mRow[i + c] = static_cast<uint8_t>(((mRow[i + c] ^ reversed) * black + 127) / 255);
      mRow[i + 3] = 255;
    }
  }

  PictureTurn Turn() const {
    constexpr char kExif[] = "Exif\0";  // and one more zero
    for (const auto* marker = mInfo.marker_list; marker; marker = marker->next) {
      if (marker->data_length > sizeof(kExif) && std::memcmp(marker->data, kExif, sizeof(kExif)) == 0)
        return ExifTurn(marker->data + sizeof(kExif), marker->data_length - sizeof(kExif));
    }
    return kUpright;
  }

  // A file that ends too early gets an end, as the library wishes; the rest of the picture is grey.
  boolean Fill() {
    int64_t count = mJob.file.ReadAt(mPosition, mBuffer, sizeof(mBuffer));
    if (count <= 0) {
      mBuffer[0] = 0xFF;
      mBuffer[1] = JPEG_EOI;
      count = 2;
    }
    mPosition += count;
    mSource.next_input_byte = mBuffer;
    mSource.bytes_in_buffer = count;
    return TRUE;
  }
  void Skip(long count) {
    if (count <= 0) return;
    if (static_cast<size_t>(count) <= mSource.bytes_in_buffer) {
      mSource.next_input_byte += count;
      mSource.bytes_in_buffer -= count;
    } else {
      // mPosition is already behind the buffer, so only the excess counts: with 100 bytes left,
      // skipping 300 moves it on by 200.
      mPosition += count - mSource.bytes_in_buffer;
      mSource.bytes_in_buffer = 0;
    }
  }

  PictureJob& mJob;
  jpeg_decompress_struct mInfo{};
  jpeg_error_mgr mErrors{};
  jpeg_progress_mgr mProgress{};
  jpeg_source_mgr mSource{};
  std::jmp_buf mJump;
  uint64_t mPosition = 0;
  uint8_t mBuffer[16 * 1024];
  std::vector<uint8_t> mRow;
};

}  // namespace

bool DecodeJpeg(PictureJob& job) {
  return JpegDecoder(job).Decode();
}
