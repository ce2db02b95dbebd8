/*
 * Writes archives entry by entry and reads them back from front to back. The writer puts a local
 * header of zeros before each entry, adds the bytes, then overwrites the header once checksum and
 * size are known; Close builds the directory from the entries it remembers. The reader goes from
 * one local header to the next, and Peek supplies its bytes from one buffer. Read sends the data
 * through CopyStored or Inflate into an Unpacking, which counts, sums and limits it. Each Read
 * needs a Next before it, and once mEnd is set no further entry is found.
 */
#include "support/zip.h"

#include <zlib.h>

#include <algorithm>
#include <bit>
#include <cerrno>
#include <cstring>
#include <utility>

namespace {

static_assert(std::endian::native == std::endian::little, "fields are stored as they lie in memory");

// Read as little-endian numbers: 0x04034b50 lies in the file as the bytes 50 4b 03 04.
constexpr uint32_t kLocalHeader = 0x04034b50;
constexpr uint32_t kDescriptor = 0x08074b50;
constexpr uint32_t kDirectoryHeader = 0x02014b50;
constexpr uint32_t kDirectoryEnd = 0x06054b50;
constexpr size_t kLocalHeaderSize = 30;
constexpr uint16_t kUtf8Names = 0x0800;
constexpr uint16_t kEncrypted = 0x0001;
constexpr uint16_t kSizesFollow = 0x0008;
// Peek can't give more than this at once, so whatever it is asked for has to be shorter. Names and
// extra fields end at 65535 bytes.
constexpr size_t kBufferSize = 128 * 1024;  // more than the longest name

// The type decides how many bytes are written. A plain literal would be an int and take 4, so the
// calls name the type.
template <class T>
void Put(std::string& bytes, T value) {
  bytes.append(reinterpret_cast<const char*>(&value), sizeof(value));
}

// A field that doesn't lie wholly inside gives 0, so callers may ask beyond the end: of 10 bytes,
// a uint16_t at 8 is read and one at 10 is 0.
template <class T>
T Get(std::string_view bytes, size_t position) {
  T value{};
  if (position + sizeof(value) <= bytes.size()) std::memcpy(&value, bytes.data() + position, sizeof(value));
  return value;
}

uint32_t AddToCrc(uint32_t crc, std::string_view bytes) {
  return static_cast<uint32_t>(crc32_z(crc, reinterpret_cast<const Bytef*>(bytes.data()), bytes.size()));
}

// Local headers and those of the directory have these fields in common.
void PutCommonFields(std::string& header, uint32_t crc, uint32_t size, const std::string& name) {
  Put<uint16_t>(header, 10);  // version needed
  Put<uint16_t>(header, kUtf8Names);
  Put<uint16_t>(header, 0);           // stored
  // The high half is the date: years since 1980 times 512, plus month times 32, plus day, so 0 +
  // 32 + 1 = 0x0021.
  Put<uint32_t>(header, 0x00210000);  // no time: the first day there is, 1980-01-01
  Put<uint32_t>(header, crc);
  // Packed and unpacked size, equal because nothing is compressed.
  Put<uint32_t>(header, size);
  Put<uint32_t>(header, size);
  Put<uint16_t>(header, static_cast<uint16_t>(name.size()));
  Put<uint16_t>(header, 0);  // no extra field
}

// The length depends on the name alone: 4 + 26 bytes and the name. So the header that End writes
// covers exactly the one from Begin.
std::string LocalHeader(uint32_t crc, uint32_t size, const std::string& name) {
  std::string header;
  Put(header, kLocalHeader);
  PutCommonFields(header, crc, size, name);
  return header + name;
}

}  // namespace

bool ZipWriter::Fits(uint64_t entries, uint64_t nameBytes, uint64_t contentBytes) {
  // A name lies in both headers. Two entries with names of 5 bytes and 100 bytes of contents in
  // all take 2 * 76 + 2 * 10 + 100 + 22 = 294 bytes.
  constexpr uint64_t kBothHeaders = 30 + 46, kEnd = 22;
  // The single limits come first, since they keep the sum below from overflowing 64 bits.
  return entries <= kMostEntries && contentBytes <= UINT32_MAX && nameBytes <= UINT32_MAX &&
         entries * kBothHeaders + 2 * nameBytes + contentBytes + kEnd <= UINT32_MAX;
}

void ZipWriter::Reset() {
  mEntries.clear();
  mInside = false;
  mError.clear();
}

// The first text stays. Errors of mFile aren't noted here; Error falls back to them while mError
// is empty.
bool ZipWriter::Fail(std::string text) {
  if (mError.empty()) mError = std::move(text);
  return false;
}

bool ZipWriter::Begin(std::string_view name) {
  if (!mError.empty() || (mInside && !End())) return false;
  if (name.size() > UINT16_MAX) return Fail("A name is too long for a zip archive.");
  if (mEntries.size() >= kMostEntries) return Fail("There are too many files for a zip archive.");
  // The offset is taken before the header is written, so it points at the header, where End and
  // the directory need it.
  mEntries.push_back({std::string(name), mFile.Size()});
  mInside = true;
  return mFile.Write(LocalHeader(0, 0, mEntries.back().name));
}

bool ZipWriter::Write(std::string_view bytes) {
  if (!mError.empty() || !mInside) return false;
  Entry& entry = mEntries.back();
  // The limit is for the whole file, which also keeps each entry's size and offset within 32 bits.
  if (mFile.Size() + bytes.size() > UINT32_MAX) return Fail("A zip archive can't be larger than 4 GB.");
  entry.crc = AddToCrc(entry.crc, bytes);
  entry.size += static_cast<uint32_t>(bytes.size());
  return mFile.Write(bytes);
}

bool ZipWriter::End() {
  if (!mError.empty() || !mInside) return false;
  // Cleared before the write, so that Close doesn't try a failed one again.
  mInside = false;
  const Entry& entry = mEntries.back();
  const std::string header = LocalHeader(entry.crc, entry.size, entry.name);
  return mFile.WriteAt(entry.offset, header.data(), header.size());
}

bool ZipWriter::AddFile(std::string_view name, const std::filesystem::path& source,
                        const std::function<bool(size_t bytes)>& goesOn) {
  InputFile file;
  std::string error;
  if (!file.Open(source, &error)) return Fail(error);
  if (!Begin(name)) return false;
  std::string buffer(kBufferSize, '\0');
  // Goes on until nothing more comes instead of asking for the size first, so the header fits what
  // was really copied even if the source grows meanwhile.
  for (uint64_t position = 0;;) {
    const int64_t count = file.ReadAt(position, buffer.data(), buffer.size());
    if (count < 0) return Fail(FileError("read", source, errno));
    if (count == 0) return End();
    if (!Write({buffer.data(), static_cast<size_t>(count)})) return false;
    // Cancelling counts as an error, so Close gives up the whole archive and no shortened entry
    // remains.
    if (goesOn && !goesOn(static_cast<size_t>(count))) return Fail("It was cancelled.");
    position += count;
  }
}

bool ZipWriter::Close() {
  if (mInside) End();
  const uint64_t start = mFile.Size();
  std::string directory;
  for (const Entry& entry : mEntries) {
    Put(directory, kDirectoryHeader);
    Put<uint16_t>(directory, 0x0314);  // made on Unix, or some tools take the names for another alphabet
    PutCommonFields(directory, entry.crc, entry.size, entry.name);
    directory.append(6, '\0');                          // no comment, first disk, no attributes
    // The upper half holds the Unix mode, 0100000 for a plain file and 0644 for its rights. It has
    // to be unsigned, since the shift reaches the topmost bit.
    Put<uint32_t>(directory, uint32_t{0100644} << 16);  // a file with the usual rights
    Put(directory, static_cast<uint32_t>(entry.offset));
    directory += entry.name;
  }
  const size_t size = directory.size();
  // 22 is the length of the record that follows. That record is still put together after a
  // failure, but the check of mError below keeps it from being written.
  if (start + size + 22 > UINT32_MAX) Fail("A zip archive can't be larger than 4 GB.");
  Put(directory, kDirectoryEnd);
  Put<uint32_t>(directory, 0);  // one disk
  Put(directory, static_cast<uint16_t>(mEntries.size()));
  Put(directory, static_cast<uint16_t>(mEntries.size()));
  Put(directory, static_cast<uint32_t>(size));
  Put(directory, static_cast<uint32_t>(start));
  Put<uint16_t>(directory, 0);  // no comment
  if (mError.empty() && mFile.Write(directory) && mFile.Commit()) return true;
  mFile.Abandon();
  return false;
}

// What is being unpacked: counts, checks and passes on.
class ZipReader::Unpacking {
 public:
  // `leftInAll` is the reader's own count, so what one entry uses up is missing for the later
  // ones.
  Unpacking(uint64_t limit, uint64_t& leftInAll, const std::function<bool(std::string_view)>& sink)
      : mLimit(limit), mLeftInAll(leftInAll), mSink(sink) {}

  // Nothing more is passed on after the first false.
  bool Take(std::string_view bytes) {
    if (bytes.size() > mLeftInAll) {
      isAllUsedUp = true;
      result = Result::TooLarge;
      return false;
    }
    // Counting goes on after the entry's limit is passed or the sink has refused, because
    // PassDescriptor compares size and checksum with the whole entry.
    mLeftInAll -= bytes.size();
    size += bytes.size();
    crc = AddToCrc(crc, bytes);
    if (result == Result::Done && size > mLimit) result = Result::TooLarge;
    if (result == Result::Done && mSink && !mSink(bytes)) result = Result::Stopped;
    return result == Result::Done;
  }

  Result result = Result::Done;
  bool isAllUsedUp = false;
  uint64_t packed = 0;
  uint64_t size = 0;
  uint32_t crc = 0;

 private:
  const uint64_t mLimit;
  uint64_t& mLeftInAll;
  const std::function<bool(std::string_view)>& mSink;
};

// An archive without entries begins with the end record and gives false.
bool ZipReader::IsZip(const std::filesystem::path& path) {
  InputFile file;
  uint32_t signature = 0;
  return file.Open(path) && file.ReadAt(0, &signature, sizeof(signature)) == sizeof(signature) &&
         signature == kLocalHeader;
}

bool ZipReader::Open(const std::filesystem::path& path, uint64_t mostUnpacked, std::string* error) {
  mBuffer.resize(kBufferSize);
  mPosition = mBufferStart = mBuffered = 0;
  mLeft = mostUnpacked;
  mInside = false;
  mEnd = Result::Done;
  return mFile.Open(path, error);
}

// Reads again only if the wanted bytes aren't all buffered: with 0 to 131071 in the buffer, 30
// bytes at 131060 cause a read from 131060 on. The view may be longer than asked for, and the next
// Peek can overwrite it.
std::string_view ZipReader::Peek(size_t size) {
  if (mPosition < mBufferStart || mPosition + size > mBufferStart + mBuffered) {
    // A failed read counts like the end of the file.
    mBuffered = std::max<int64_t>(mFile.ReadAt(mPosition, mBuffer.data(), mBuffer.size()), 0);
    mBufferStart = mPosition;
  }
  return std::string_view(mBuffer).substr(0, mBuffered).substr(mPosition - mBufferStart);
}

bool ZipReader::Next() {
  if (mInside) {
    if (mFlags & kSizesFollow) {
      // Only unpacking shows where this entry ends. No limit of its own applies, but the one for
      // all entries does.
      Read(UINT64_MAX, nullptr);
    } else {
      mPosition += std::min(mPacked, FileSize());  // never past the largest number, back to the start
    }
  }
  mInside = false;
  if (mEnd != Result::Done) return false;
  const std::string_view header = Peek(kLocalHeaderSize);
  const auto signature = Get<uint32_t>(header, 0);
  if (signature != kLocalHeader || header.size() < kLocalHeaderSize) {
    // Either signature is a regular end, even with fewer than 30 bytes left. A file that just
    // stops between two entries is Damaged.
    const bool isEnd = signature == kDirectoryHeader || signature == kDirectoryEnd;
    mEnd = isEnd ? Result::Done : Result::Damaged;
    return false;
  }
  mFlags = Get<uint16_t>(header, 6);
  mMethod = Get<uint16_t>(header, 8);
  mCrc = Get<uint32_t>(header, 14);
  mPacked = Get<uint32_t>(header, 18);
  mUnpacked = Get<uint32_t>(header, 22);
  const size_t nameSize = Get<uint16_t>(header, 26), extraSize = Get<uint16_t>(header, 28);
  mPosition += kLocalHeaderSize;
  mName = Peek(nameSize).substr(0, nameSize);
  mPosition += nameSize;
  TakeSizesFromExtra(Peek(extraSize).substr(0, extraSize));
  mPosition += extraSize;
  mInside = true;
  return true;
}

// Some tools always write sizes of 64 bits, which lie here.
void ZipReader::TakeSizesFromExtra(std::string_view extra) {
  while (extra.size() >= 4) {
    const size_t size = Get<uint16_t>(extra, 2);
    if (Get<uint16_t>(extra, 0) == 1) {
      size_t place = 4;
      // Only sizes that are full in the header lie here, the unpacked one first. If only mPacked
      // is full, its 8 bytes begin at 4.
      for (uint64_t* field : {&mUnpacked, &mPacked}) {
        if (*field != UINT32_MAX) continue;
        *field = Get<uint64_t>(extra, place);
        place += 8;
      }
    }
    extra.remove_prefix(std::min(4 + size, extra.size()));
  }
}

void ZipReader::CopyStored(Unpacking& unpacking) {
  while (unpacking.packed < mPacked) {
    const std::string_view piece = Peek(1).substr(0, mPacked - unpacking.packed);
    if (piece.empty()) {
      unpacking.result = Result::Damaged;
      return;
    }
    mPosition += piece.size();
    unpacking.packed += piece.size();
    if (!unpacking.Take(piece)) return;
  }
}

void ZipReader::Inflate(Unpacking& unpacking) {
  const bool findsEnd = mFlags & kSizesFollow;  // then all of it has to be unpacked
  z_stream stream{};
  // Negative bits mean bare deflate data, without the header and checksum of zlib.
  if (inflateInit2(&stream, -MAX_WBITS) != Z_OK) {
    unpacking.result = Result::Damaged;
    return;
  }
  char output[32 * 1024];
  int state = Z_OK;
  // When the input runs out too early, inflate makes no progress and gives Z_BUF_ERROR, which ends
  // the loop as Damaged.
  while (state == Z_OK) {
    std::string_view input = Peek(1);
    if (!findsEnd) input = input.substr(0, mPacked - unpacking.packed);
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(input.data()));
    stream.avail_in = static_cast<uInt>(input.size());
    stream.next_out = reinterpret_cast<Bytef*>(output);
    stream.avail_out = sizeof(output);
    state = inflate(&stream, Z_NO_FLUSH);
    // Only what inflate used counts. If 200 of 1000 bytes are left over, both numbers grow by 800
    // and the rest is looked at again.
    mPosition += input.size() - stream.avail_in;
    unpacking.packed += input.size() - stream.avail_in;
    const bool goesOn = unpacking.Take({output, sizeof(output) - stream.avail_out});
    if (!goesOn && (!findsEnd || unpacking.isAllUsedUp)) break;
  }
  inflateEnd(&stream);
  const bool failed = state != Z_OK && state != Z_STREAM_END;
  if (failed) unpacking.result = Result::Damaged;
}

// Behind the data: checksum and both sizes, with or without a signature, of 32 or 64 bits. Only what fits the
// data is taken for it.
bool ZipReader::PassDescriptor(const Unpacking& unpacking) {
  const std::string_view bytes = Peek(24);
  // The form without a signature is tried even if one seems to be there, as the checksum may have
  // that very value.
  for (const size_t start : {4, 0}) {
    if (start == 4 && Get<uint32_t>(bytes, 0) != kDescriptor) continue;
    if (Get<uint32_t>(bytes, start) != unpacking.crc) continue;
    const bool isShort = Get<uint32_t>(bytes, start + 4) == unpacking.packed &&
                         Get<uint32_t>(bytes, start + 8) == unpacking.size;
    const bool isLong = Get<uint64_t>(bytes, start + 4) == unpacking.packed &&
                        Get<uint64_t>(bytes, start + 12) == unpacking.size;
    const size_t size = start + (isLong ? 20 : 12);
    // Fields beyond the end read as 0 and could fit an empty entry, hence the check of the length.
    if ((!isShort && !isLong) || size > bytes.size()) continue;
    mPosition += size;
    return true;
  }
  return false;
}

ZipReader::Result ZipReader::Read(uint64_t limit, const std::function<bool(std::string_view)>& sink) {
  if (!mInside) return Result::Damaged;
  mInside = false;
  const bool sizesFollow = mFlags & kSizesFollow;
  const bool isReadable = !(mFlags & kEncrypted) && (mMethod == 0 || mMethod == Z_DEFLATED);
  const uint64_t start = mPosition;
  // An entry that is longer than it says isn't unpacked to its end.
  Unpacking unpacking(sizesFollow ? limit : std::min(limit, mUnpacked), mLeft, sink);
  if (!isReadable) {
    unpacking.result = Result::Damaged;
  } else if (!sizesFollow && mUnpacked > limit) {
    unpacking.result = Result::TooLarge;
  } else {
    if (mMethod == 0) {
      CopyStored(unpacking);
    } else {
      Inflate(unpacking);
    }
  }
  if (unpacking.isAllUsedUp) mEnd = Result::TooLarge;
  if (sizesFollow) {
    // A deflated entry that the sink or its limit refused was still unpacked to its end, so its
    // descriptor can be found and the next entry reached.
    if (mEnd == Result::Done && (unpacking.result == Result::Damaged || !PassDescriptor(unpacking))) {
      unpacking.result = mEnd = Result::Damaged;  // nobody knows where the next entry begins
    }
  } else {
    // Goes by the header, not by what was used, so the next entry is also reached after a refusal
    // or an unknown method.
    mPosition = start + std::min(mPacked, FileSize());
    const bool isWhole = unpacking.crc == mCrc && unpacking.size == mUnpacked;
    // If the header says 100 bytes and the limit is 1000, Take refuses once the size passes 100.
    // That is damage, not an entry too large for the caller.
    const bool isLonger = unpacking.size > mUnpacked;
    if ((unpacking.result == Result::Done && !isWhole) || isLonger) unpacking.result = Result::Damaged;
  }
  return unpacking.result;
}

// After any result but Done, `bytes` may hold a part of the entry.
ZipReader::Result ZipReader::Read(uint64_t limit, std::string& bytes) {
  bytes.clear();
  return Read(limit, [&](std::string_view piece) {
    bytes += piece;
    return true;
  });
}
