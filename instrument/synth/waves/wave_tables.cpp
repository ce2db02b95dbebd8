/*
 * Works out the tables that oscillators read, in rows that each hold a limited number of
 * harmonics. HarmonicSum gathers the harmonics of a row as a spectrum and transforms it into
 * samples; saws and parabolas come from there, though the saws are looked for in a cache file
 * first. WaveBank copies such rows into entries that also hold the difference to the next row.
 * Drawn waves take a similar path, from the spectrum of their table. The first call of GetAWTables
 * does all the fixed work, files included.
 */
#include "instrument/synth/waves/wave_tables.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numbers>
#include <string>

#include "support/dsp/fft.h"
#include "support/files.h"

namespace {

constexpr int kLength = WaveBank::kLength;
constexpr float kRowsPerOctave = 10;
constexpr double kLowestRow = -14;  // octaves below the sample rate
// Rows below have more harmonics than kLength can show, rows above have none.
constexpr int kFirstUsed = 20, kLastUsed = 120;

// Saws and parabolas of the row with the given number, by their harmonics: sine for the odd waves, cosine for
// the even ones. `amplitude` belongs to harmonic k.
class HarmonicSum {
 public:
  template <class Amplitude>
  void Add(double frequency, float* row, bool even, Amplitude amplitude) {
    // As many harmonics as fit below half the sample rate: 2048 in row 20, at 2^-12 cycles per
    // frame, and 2 in row 120, at 2^-2. The cap at 0.49 keeps the count from falling to 0.
    const int count = static_cast<int>(0.5 / std::min(frequency, 0.49));
    std::vector<double> re(kLength / 2 + 1), im(re);
    for (int k = 1; k <= count; ++k) {
      // The top tenth fades out linearly, as a sharp end would ring more at the jump. Of 100
      // harmonics the 95th keeps half. Of 2 only the first sounds, and a count of 1 gives silence.
      const double fade = k <= 0.9 * count ? 1 : (count - k) / (0.1 * count);
      const double a = amplitude(k) * fade / 2;
      // Samples can't tell a harmonic beyond half their number from one below it.
      const int place = k % kLength, bin = std::min(place, kLength - place);
      (even ? re : im)[bin] += even ? a : place > kLength / 2 ? a : -a;
    }
    // A sine in either of these bins is zero at every sample, so nothing is lost.
    im.front() = im.back() = 0;
    mTransform.Inverse(re.data(), im.data(), mSignal.data());
    for (int i = 0; i < kLength; ++i) row[i] = static_cast<float>(mSignal[i]);
  }

 private:
  RealFft<double> mTransform{kLength};
  std::vector<double> mSignal = std::vector<double>(kLength);
};

double RowFrequency(int row) {
  return std::exp2(row / kRowsPerOctave + kLowestRow);
}

// The file: these four numbers, then the rows.
constexpr uint32_t kHeader[] = {0x0C700005, 1, FastAWTables::kRows, kLength};

bool ReadSaws(const std::filesystem::path& file, std::vector<float>& saws) {
  const size_t size = saws.size() * sizeof(float);
  InputFile input;
  uint32_t header[4];
  if (!input.Open(file) || input.ReadAt(0, header, sizeof header) != sizeof header) return false;
  // Refuses files with another number or length of rows. A change to the harmonics or their fade
  // doesn't show here: unless the header changes with it, old files still match.
  if (std::memcmp(header, kHeader, sizeof header) != 0) return false;
  if (input.ReadAt(sizeof header, saws.data(), size) != static_cast<int64_t>(size)) return false;
  // A NaN fails this too. After a failure `saws` may be partly filled; MakeSaw then writes every
  // row anew.
  return std::all_of(saws.begin(), saws.end(), [](float x) { return std::abs(x) < 2; });
}

void WriteSaws(const std::filesystem::path& file, const std::vector<float>& saws) {
  SafeFile output;
  if (!output.Open(file)) return;
  output.Write(kHeader, sizeof kHeader);
  output.Write(saws.data(), saws.size() * sizeof(float));
  output.Commit();  // without the file the next start works them out again
}

WaveBank MakeSaw(const std::filesystem::path& cacheFolder) {
  std::vector<float> saws(static_cast<size_t>(FastAWTables::kRows) * kLength);
  const std::filesystem::path file = cacheFolder / FastAWTables::kCacheFile;
  if (cacheFolder.empty() || !ReadSaws(file, saws)) {
    HarmonicSum sum;
    for (int row = 0; row < FastAWTables::kRows; ++row) {
      sum.Add(RowFrequency(row), &saws[static_cast<size_t>(row) * kLength], false,
              [](int k) { return -2 / (k * std::numbers::pi); });
    }
    if (!cacheFolder.empty()) WriteSaws(file, saws);
  }
  const size_t first = static_cast<size_t>(kFirstUsed) * kLength;
  const size_t end = static_cast<size_t>(kLastUsed + 1) * kLength;
  // Passes on 101 rows, the first for 2^-12 cycles per frame. The bank copies them, so `saws` may
  // end here.
  return {std::span(saws).subspan(first, end - first), kLowestRow + kFirstUsed / kRowsPerOctave,
          kRowsPerOctave};
}

WaveBank MakeParabola() {
  std::vector<float> waves(static_cast<size_t>(kLastUsed + 1 - kFirstUsed) * kLength);
  HarmonicSum sum;
  for (int row = kFirstUsed; row <= kLastUsed; ++row) {
    sum.Add(RowFrequency(row), &waves[static_cast<size_t>(row - kFirstUsed) * kLength], true,
            [](int k) { return 1 / (std::numbers::pi * std::numbers::pi * k * k); });
  }
  return {waves, kLowestRow + kFirstUsed / kRowsPerOctave, kRowsPerOctave};
}

std::vector<float> MakeHarmonics() {
  constexpr int kRow = FastAWTables::kHarmonicRow;
  std::vector<double> sine(kLength), sum(kRow);
  for (int i = 0; i < kLength; ++i) sine[i] = std::sin(2 * std::numbers::pi * i / kLength);
  std::vector<float> rows(static_cast<size_t>(FastAWTables::kMostHarmonics + 1) * kRow);
  for (int k = 1; k <= FastAWTables::kMostHarmonics; ++k) {
    const double amplitude = -2 / (k * std::numbers::pi);
    float* row = &rows[static_cast<size_t>(k) * kRow];
    for (int i = 0; i <= FastAWTables::kHalf; ++i) {
      // Each row is the one before plus harmonic k. The sum stays in double, so that rounding to
      // float doesn't pile up over the rows. The mask wraps k * i into the cycle.
      sum[i] += amplitude * sine[(k * i) & (kLength - 1)];
      row[i] = static_cast<float>(sum[i]);
    }
    row[kRow - 1] = row[kRow - 2];
  }
  return rows;
}

}  // namespace

WaveBank::WaveBank(std::span<const float> waves, float lowest, float rowsPerOctave)
    : mLowest(lowest), mRowsPerOctave(rowsPerOctave) {
  // The last row given is only the upper neighbour of the one before it: 101 rows become 100. It
  // takes two or more.
  const size_t rows = waves.size() / kLength - 1;
  mEntries.reserve(rows * kRow);
  for (size_t row = 0; row < rows; ++row) {
    const float* const wave = &waves[row * kLength];
    for (size_t i = 0; i < kLength; ++i) mEntries.push_back({wave[i], wave[i + kLength] - wave[i]});
    mEntries.push_back(mEntries[row * kRow]);
  }
}

std::shared_ptr<const WaveBank> MakeDrawnWave(std::span<const double> table) {
  constexpr int kBins = kDrawnLength / 2 + 1;
  constexpr float kLowest = -11, kHighest = -2, kPerOctave = 2;
  constexpr int kRows = static_cast<int>((kHighest - kLowest) * kPerOctave) + 1;
  std::vector<double> signal(table.begin(), table.begin() + kDrawnLength), re(kBins), im(kBins);
  signal[0] = (table.front() + table[kDrawnLength]) / 2;  // where the ends differ, the wave jumps
  RealFft<double>(kDrawnLength).Forward(signal.data(), re.data(), im.data());

  const RealFft<double> transform(kLength);
  std::vector<float> waves(static_cast<size_t>(kRows) * kLength);
  signal.resize(kLength);
  for (int row = 0; row < kRows; ++row) {
    // Up to 0.9 of what the rate carries. What the next row's pitch folds back stays above hearing.
    const int count = static_cast<int>(0.45 / std::exp2(row / kPerOctave + kLowest));
    std::vector<double> rowRe(kLength / 2 + 1), rowIm(rowRe);
    // Row 0 asks for 921 harmonics, the last row for 1. Harmonic 0 stays, and with it the mean of
    // the drawing; the bin at half the table's rate is left out.
    for (int k = 0; k <= std::min(count, kBins - 2); ++k) {
      rowRe[k] = re[k] / kDrawnLength;
      rowIm[k] = im[k] / kDrawnLength;
    }
    transform.Inverse(rowRe.data(), rowIm.data(), signal.data());
    for (int i = 0; i < kLength; ++i)
      waves[static_cast<size_t>(row) * kLength + i] = static_cast<float>(signal[i]);
  }
  return std::make_shared<const WaveBank>(waves, kLowest, kPerOctave);
}

FastAWTables::FastAWTables(const std::filesystem::path& cacheFolder)
    : mSaw(MakeSaw(cacheFolder)), mParabola(MakeParabola()), mHarmonics(MakeHarmonics()) {}

const FastAWTables& GetAWTables(const std::filesystem::path& cacheFolder) {
  // Only the first call's folder counts; later calls get the same tables whatever they pass.
  static const FastAWTables tables(cacheFolder);
  return tables;
}
