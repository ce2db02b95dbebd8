/*
 * Writes and reads a 60-byte header with big-endian numbers, followed by one chunk. MakePresetFile
 * lays the fields down in file order, and PresetChunk checks a file before anything is taken from
 * it. ReplacePresetChunk and PresetFrameName build on these two, while the last two functions turn
 * typed text into a file name.
 */
#include "support/preset_file.h"

#include <cstdint>

#include "support/text.h"

namespace {

// Seven fields of 4 bytes, the name's 28 and the chunk's size in the last 4 make 60.
constexpr size_t kHeaderSize = 60;
constexpr size_t kNameSize = 28;  // with at least one zero byte
constexpr std::string_view kMagic = "CcnK";

void PutBigEndian(std::string& bytes, uint32_t value) {
  for (int shift = 24; shift >= 0; shift -= 8) bytes += static_cast<char>(value >> shift);
}

// The caller makes sure that four bytes are there. The cast to unsigned keeps bytes from 0x80 up
// from spilling ones into the higher bits.
uint32_t GetBigEndian(std::string_view bytes, size_t position) {
  uint32_t value = 0;
  for (size_t i = 0; i < 4; ++i) value = value << 8 | static_cast<uint8_t>(bytes[position + i]);
  return value;
}

}  // namespace

std::optional<std::string> MakePresetFile(std::string_view chunk, std::string_view name) {
  // The upper limit also makes the cast to 32 bits below lossless.
  if (chunk.empty() || chunk.size() > kLargestPresetChunk) return std::nullopt;
  const auto size = static_cast<uint32_t>(chunk.size());
  std::string file(kMagic);
  file.reserve(kHeaderSize + chunk.size());
  // The header less its first two fields is 52 bytes: a chunk of 100 gives 152 here, in a file of
  // 160.
  PutBigEndian(file, size + 52);  // what follows this field
  file += "FPCh";                 // one opaque chunk
  PutBigEndian(file, 1);          // version of the format
  file += "Qrvn";                 // of both products
  PutBigEndian(file, 1);          // version of the plug-in
  PutBigEndian(file, 0);          // no single parameters
  file += name.substr(0, kNameSize - 1);
  // Fills the rest of the name with zeros up to byte 56, where the size of the chunk must stand.
  file.resize(kHeaderSize - 4);
  PutBigEndian(file, size);
  return file.append(chunk);
}

// `file` must have a whole header. Bytes 8 to 55, name included, are taken from it; both size
// fields come from the new frame, as they depend on the new chunk.
std::optional<std::string> ReplacePresetChunk(std::string_view file, std::string_view chunk) {
  constexpr size_t kFirstSize = 8, kSecondSize = kHeaderSize - 4;  // what lies between them stays
  std::optional<std::string> result = MakePresetFile(chunk, "");
  if (result)
    result->replace(kFirstSize, kSecondSize - kFirstSize, file, kFirstSize, kSecondSize - kFirstSize);
  return result;
}

std::optional<std::string_view> PresetChunk(std::string_view file) {
  if (file.size() < kHeaderSize || file.substr(0, kMagic.size()) != kMagic) return std::nullopt;
  const size_t size = GetBigEndian(file, kHeaderSize - 4);
  // The subtraction can't wrap, since the length was checked above. Bytes after the chunk are
  // tolerated.
  if (size == 0 || size > kLargestPresetChunk || size > file.size() - kHeaderSize) return std::nullopt;
  return file.substr(kHeaderSize, size);
}

std::string_view PresetFrameName(std::string_view file) {
  if (!PresetChunk(file)) return {};
  // The name starts at byte 28. The result is a view into `file` and lives no longer than its
  // bytes.
  const std::string_view name = file.substr(kHeaderSize - 4 - kNameSize, kNameSize);
  return name.substr(0, name.find('\0'));
}

// The limit counts typed bytes, before any are dropped. Letters outside ASCII vanish whole, as
// none of their UTF-8 bytes falls into these ranges.
std::string PresetLetters(std::string_view name) {
  std::string clean;
  for (const char c : name.substr(0, kLongestTypedName)) {
    const bool isLetter = (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z');
    if (isLetter || (c >= '0' && c <= '9') || c == ' ' || c == '-' || c == '_') clean += c;
  }
  return std::string(Trim(clean));  // "Lead " beside "Lead" would look like the same preset twice
}

std::string CleanPresetName(std::string_view name) {
  const std::string letters = PresetLetters(name);
  return letters.empty() ? "Preset" : letters;
}
