#pragma once

#include <cstddef>
#include <filesystem>
#include <memory>
#include <span>
#include <vector>

// Waves of one cycle without harmonics that the sample rate can't carry: one row for each stretch of pitches,
// reading goes from row to row without a step. Sample i of a row lies at phase i / kLength.
class WaveBank {
 public:
  static constexpr int kLength = 4096;

  // A reading finds all that it needs side by side, in an entry and the one behind it: at a place `r` above
  // this row the sample is value + r * above.
  struct Entry {
    float value, above;
  };
  static constexpr int kRow = kLength + 1;  // the last one is the first again

  // `waves` holds kLength samples for each row. Row 0 serves the frequency 2^lowest cycles per frame, the
  // others follow at equal distances.
  WaveBank(std::span<const float> waves, float lowest, float rowsPerOctave);

  const Entry* Entries() const { return mEntries.data(); }
  float Lowest() const { return mLowest; }
  float RowsPerOctave() const { return mRowsPerOctave; }
  int Rows() const { return static_cast<int>(mEntries.size() / kRow); }

 private:
  std::vector<Entry> mEntries;
  float mLowest, mRowsPerOctave;
};

// A drawn wave, from kDrawnLength + 1 values of one cycle, for oscillators. Made outside the audio thread
// after each edit; takes about a millisecond and a megabyte.
inline constexpr int kDrawnLength = 2048;
std::shared_ptr<const WaveBank> MakeDrawnWave(std::span<const double> table);

// What all oscillators read. Made once, before audio starts; constant afterwards.
class FastAWTables {
 public:
  // Saws are kept as a file in this folder; an empty path keeps nothing.
  explicit FastAWTables(const std::filesystem::path& cacheFolder);

  static constexpr int kRows = 130;
  static constexpr const char* kCacheFile = "Velmora_AWTables.bin";

  const WaveBank& Saw() const { return mSaw; }            // 2x - 1
  const WaveBank& Parabola() const { return mParabola; }  // x^2 - x + 1/6

  // The rising saw of exactly `count` harmonics, 0 to kMostHarmonics. It is odd, so a row holds half a cycle:
  // kHalf + 2 samples, of which the last repeats the one before.
  static constexpr int kMostHarmonics = 2047, kHalf = WaveBank::kLength / 2, kHarmonicRow = kHalf + 2;
  const float* Harmonics(int count) const { return &mHarmonics[static_cast<size_t>(count) * kHarmonicRow]; }

 private:
  WaveBank mSaw, mParabola;
  std::vector<float> mHarmonics;
};

// The one set of the program; the first call makes it and says where the cache lies.
const FastAWTables& GetAWTables(const std::filesystem::path& cacheFolder = {});
