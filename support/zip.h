#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "support/files.h"

// Zip archives in pieces, so that a pack of any size needs little memory. Names are UTF-8 with "/" between
// folders. Not for the audio thread.

// Entries are stored as they are, since samples hardly shrink.
class ZipWriter {
 public:
  static constexpr uint64_t kMostEntries = 65535;
  // What the format can hold. Ask before the first byte: the sums of all names' and all contents' lengths.
  static bool Fits(uint64_t entries, uint64_t nameBytes, uint64_t contentBytes);

  bool Open(const std::filesystem::path& target) { return Reset(), mFile.Open(target); }
  // After the first failure nothing more is written, and Close fails too.
  bool Add(std::string_view name, std::string_view bytes) { return Begin(name) && Write(bytes) && End(); }
  // `goesOn` hears of each piece that is written, and may end it all.
  bool AddFile(std::string_view name, const std::filesystem::path& source,
               const std::function<bool(size_t bytes)>& goesOn = {});
  // An entry whose length is known last.
  bool Begin(std::string_view name);
  bool Write(std::string_view bytes);
  bool End();

  size_t Count() const { return mEntries.size(); }
  // The archive takes its place only here, complete; an older file stays until then.
  bool Close();
  void Abandon() { mFile.Abandon(); }
  const std::string& Error() const { return mError.empty() ? mFile.Error() : mError; }

 private:
  struct Entry {
    std::string name;
    uint64_t offset;
    uint32_t size = 0;
    uint32_t crc = 0;
  };
  void Reset();
  bool Fail(std::string text);

  SafeFile mFile;
  std::vector<Entry> mEntries;
  bool mInside = false;
  std::string mError;
};

// Reads an archive from its beginning, one entry after the other. The list at its end is not believed: its
// entries can overlap and so unpack to any size.
class ZipReader {
 public:
  enum class Result {
    Done,      // complete, and its checksum is right
    TooLarge,  // larger than the limit, or all entries together are
    Damaged,   // or packed in a way that isn't known
    Stopped,   // by the sink
  };

  static bool IsZip(const std::filesystem::path& path);  // by its first bytes

  // `mostUnpacked`: for all entries together, those passed over included if they have to be unpacked for it.
  bool Open(const std::filesystem::path& path, uint64_t mostUnpacked, std::string* error = nullptr);
  uint64_t FileSize() const { return mFile.Size(); }
  uint64_t Position() const { return mPosition; }  // how much of it is read

  // Goes to the next entry, whatever was read of the present one. False at the end; End says why it is there.
  bool Next();
  Result End() const { return mEnd; }

  const std::string& Name() const { return mName; }  // as stored: any bytes, any path
  bool IsFolder() const { return !mName.empty() && (mName.back() == '/' || mName.back() == '\\'); }

  // Once for each entry.
  Result Read(uint64_t limit, std::string& bytes);
  Result Read(uint64_t limit, const std::function<bool(std::string_view)>& sink);

 private:
  class Unpacking;

  // Bytes from the position on: at least so many, unless the file ends before.
  std::string_view Peek(size_t size);
  void Inflate(Unpacking& unpacking);
  void CopyStored(Unpacking& unpacking);
  void TakeSizesFromExtra(std::string_view extra);
  bool PassDescriptor(const Unpacking& unpacking);

  InputFile mFile;
  uint64_t mPosition = 0;  // of the next byte that isn't used yet
  std::string mBuffer;
  uint64_t mBufferStart = 0;
  size_t mBuffered = 0;
  uint64_t mLeft = 0;  // to unpack in all

  std::string mName;
  uint16_t mFlags = 0;
  uint16_t mMethod = 0;
  uint32_t mCrc = 0;
  uint64_t mPacked = 0;
  uint64_t mUnpacked = 0;
  bool mInside = false;
  Result mEnd = Result::Done;
};
