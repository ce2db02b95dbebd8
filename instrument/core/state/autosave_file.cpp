/*
 * Turns a sound into the bytes of the autosave and writes them to disk when they differ from what
 * was last known to be there. The bytes are the sound, then, if given, a marker with the woken
 * blocks, then the blend trailer. The trailer is looked for from the end of a chunk, so nothing
 * may be written behind it, while the marked values are read at a position that the caller gives.
 */
#include "instrument/core/state/autosave_file.h"

#include <algorithm>

#include "framework/plugin/byte_chunk.h"
#include "framework/plugin/byte_reader.h"
#include "instrument/core/state/sound_chunk.h"
#include "instrument/numbers/param_ids.h"
#include "support/files.h"

namespace {

constexpr int32_t kMagic = 0x4C425341;  // "ASBL"
constexpr int32_t kMoved = 0x564D5341;  // "ASMV"
constexpr int32_t kWoken = 0x4B575341;  // "ASWK"
// Three int32 values, 12 bytes, stand before the modes. With eight blocks the older form takes 12
// + 32 = 44 bytes, the full one 44 + 64 = 108.
constexpr int kModesSize = 12 + 4 * kNumBlocks, kFullSize = kModesSize + 8 * kNumBlocks;
constexpr int kLastMode = 8;
constexpr double kMostBlend = 23;

bool TakeHead(ByteReader& in, int version, std::array<int32_t, kNumBlocks>& modes) {
  if (!in.TakeMarker(kMagic) || !in.TakeMarker(version) || !in.TakeMarker(kNumBlocks)) return false;
  for (int32_t& mode : modes) mode = in.Take<int32_t>(-1);
  return std::all_of(modes.begin(), modes.end(), [](int32_t m) { return m >= 0 && m <= kLastMode; });
}

std::string Bytes(const SoundRecord& sound, std::optional<int> wokenByFile) {
  iplug::IByteChunk chunk;
  WriteSound(sound, chunk);
  if (wokenByFile) {
    chunk.Put(kWoken);
    chunk.Put(int32_t{*wokenByFile});
  }
  BlendTrailer(sound).Write(chunk);
  return {reinterpret_cast<const char*>(chunk.GetData()), static_cast<size_t>(chunk.Size())};
}

}  // namespace

// Amounts that are present make Write choose version 2. The clamps keep to the ranges that Take
// checks, since one value outside would make it refuse the full form.
BlendTrailer::BlendTrailer(const SoundRecord& sound) : amounts(std::in_place) {
  for (int b = 0; b < kNumBlocks; ++b) {
    modes[b] = std::clamp(static_cast<int>(sound.params[GlobalParam::kSpectralBlend + b]), 0, kLastMode);
    (*amounts)[b] = std::clamp(sound.params[BlockParamIndex(b, BlockParam::kBlend)], 0.0, kMostBlend);
  }
}

std::optional<BlendTrailer> BlendTrailer::Take(iplug::IByteChunk& chunk) {
  BlendTrailer trailer;
  // The full form is tried before the older one. The chunk is shortened only when a form has
  // passed its checks, so it keeps its size when nothing is returned.
  ByteReader full(chunk, chunk.Size() - kFullSize);
  if (TakeHead(full, 2, trailer.modes)) {
    trailer.amounts.emplace();
    for (double& amount : *trailer.amounts) amount = full.Take<double>(-1);
    const auto valid = [](double amount) { return amount >= 0 && amount <= kMostBlend; };
    if (std::all_of(trailer.amounts->begin(), trailer.amounts->end(), valid)) {
      chunk.Resize(chunk.Size() - kFullSize);
      return trailer;
    }
  }
  trailer.amounts.reset();
  ByteReader old(chunk, chunk.Size() - kModesSize);
  if (!TakeHead(old, 1, trailer.modes)) return std::nullopt;
  chunk.Resize(chunk.Size() - kModesSize);
  return trailer;
}

void BlendTrailer::Write(iplug::IByteChunk& chunk) const {
  chunk.Put(kMagic);
  chunk.Put(int32_t{amounts ? 2 : 1});
  chunk.Put(int32_t{kNumBlocks});
  chunk.Put(modes);
  if (amounts) chunk.Put(*amounts);
}

void BlendTrailer::Apply(SoundRecord& sound) const {
  for (int b = 0; b < kNumBlocks; ++b) {
    sound.params[GlobalParam::kSpectralBlend + b] = modes[b];
    // A trailer of version 1 has no amounts, and the sound keeps its own.
    if (amounts) sound.params[BlockParamIndex(b, BlockParam::kBlend)] = (*amounts)[b];
  }
}

std::vector<int> ReadMovedBySong(const iplug::IByteChunk& chunk, int position) {
  std::vector<int> moved;
  ByteReader in(chunk, position);
  if (!in.TakeMarker(kMoved)) return moved;
  // The count comes from the chunk itself, so a failed read ends the loop as well.
  for (int left = in.Take<int32_t>(); left > 0 && !in.Failed(); --left) {
    if (const int param = in.TakeIndex(kNumParams); param >= 0) moved.push_back(param);
  }
  return moved;
}

std::optional<int> ReadWokenByFile(const iplug::IByteChunk& chunk, int position) {
  ByteReader in(chunk, position);
  if (!in.TakeMarker(kWoken)) return std::nullopt;
  const auto woken = in.Take<int32_t>();
  return in.Failed() ? std::nullopt : std::optional<int>(woken);
}

bool AutosaveFile::Update(const std::filesystem::path& path, const SoundRecord& sound,
                          std::optional<int> wokenByFile, std::string& problem) {
  std::string bytes = Bytes(sound, wokenByFile);
  std::error_code error;
  // Equal bytes aren't enough when the file has been deleted; then it is written again.
  if (bytes == mBytes && std::filesystem::exists(path, error)) return true;
  if (!WriteFile(path, bytes, &problem)) return false;
  // Only after a successful write, so that the next call tries again after a failed one.
  Know(std::move(bytes));
  return true;
}
