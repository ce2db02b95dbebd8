// Decodes a drawing ("svg") or a photo ("heif") for Velmora. The picture comes through the standard input,
// and the answer goes to the standard output, which is a file: width and height, then the pixels. Without a
// width it is a sentence for the user.

#include <array>
#include <new>
#include <string_view>

#include "instrument/media/picture_program/decode.h"
#include "support/helper.h"

int main(int argc, char** argv) {
  constexpr uint64_t kMostMemory = 1 << 30;
  BeginToHelp(kMostMemory);
  PictureJob job;
  job.file.Take(0);
  bool isDone = false;
  try {
    isDone = std::string_view(argv[argc - 1]) == "svg" ? DecodeSvg(job) : DecodeHeif(job);
  } catch (const std::bad_alloc&) {
  }
  const Picture& picture = job.picture;
  const std::array<int32_t, 2> size{isDone ? picture.width : 0, isDone ? picture.height : 0};
  Answer(size.data(), sizeof(size));
  return isDone ? !Answer(picture.pixels.data(), picture.pixels.size())
                : !Answer(job.error.data(), job.error.size());
}
