#pragma once

#include <bit>
#include <cstdint>
#include <cstring>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

namespace iplug {

static_assert(std::endian::native == std::endian::little, "chunks are stored as they lie in memory");

// A growing row of bytes, read by position. Every reader gives the position behind what it read, or -1 when
// the bytes aren't there; then its target is untouched, and -1 handed in gives -1 again. So a row of reads
// needs one check at its end.
class IByteChunk {
 public:
  int Size() const { return static_cast<int>(mBytes.size()); }
  const uint8_t* GetData() const { return mBytes.data(); }
  uint8_t* GetData() { return mBytes.data(); }
  bool IsEqual(const IByteChunk& other) const { return mBytes == other.mBytes; }

  void Clear() { mBytes.clear(); }
  void Resize(int size) { mBytes.resize(size < 0 ? 0 : size); }  // new bytes are zero
  void Reserve(int size) { mBytes.reserve(size < 0 ? 0 : size); }

  // Each gives the new size.
  int PutBytes(const void* data, int size) {
    if (size > 0) {
      const auto* bytes = static_cast<const uint8_t*>(data);
      mBytes.insert(mBytes.end(), bytes, bytes + size);
    }
    return Size();
  }
  template <class T>
  int Put(const T& value) {
    static_assert(std::is_trivially_copyable_v<T> && !std::is_pointer_v<T>);
    return PutBytes(&value, sizeof(T));
  }
  int PutStr(std::string_view text) {
    Put(static_cast<int32_t>(text.size()));
    return PutBytes(text.data(), static_cast<int>(text.size()));
  }
  int PutChunk(const IByteChunk& other) { return PutBytes(other.GetData(), other.Size()); }

  int GetBytes(void* target, int size, int pos) const {
    if (!Holds(size, pos)) return -1;
    if (size > 0) std::memcpy(target, mBytes.data() + pos, size);
    return pos + size;
  }
  template <class T>
  int Get(T* target, int pos) const {
    static_assert(std::is_trivially_copyable_v<T> && !std::is_pointer_v<T>);
    return GetBytes(target, sizeof(T), pos);
  }
  // The text ends at its first zero byte, if it has one.
  int GetStr(std::string& target, int pos) const {
    int32_t length = 0;
    pos = Get(&length, pos);
    if (!Holds(length, pos)) return -1;
    const std::string_view text(reinterpret_cast<const char*>(mBytes.data()) + pos, length);
    target = text.substr(0, text.find('\0'));
    return pos + length;
  }
  // True when that many bytes lie at the position. Ask before sizing anything by a count that was read.
  bool Holds(int64_t size, int pos) const { return pos >= 0 && size >= 0 && size <= int64_t{Size()} - pos; }

 private:
  std::vector<uint8_t> mBytes;
};

}  // namespace iplug
