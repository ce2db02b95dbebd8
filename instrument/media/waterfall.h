#pragma once

#include <condition_variable>
#include <cstdint>
#include <functional>
#include <mutex>
#include <thread>
#include <vector>

#include "instrument/media/spectral_engine.h"
#include "support/spectral_ring.h"

struct WaterfallSettings {
  int fftSize = 4096;
  double sampleRate = 48000;
  ESpectralWindow window = ESpectralWindow::BlackmanHarris;
  float logCurve = 1, gate = -90;  // as in SpectralEngine
  ESpectralPalette palette = ESpectralPalette::Psy;
  int stepsPerSecond = 60;  // each brings `columnsPerStep` of the picture
  int columnsPerStep = 2, rows = 1024;

  bool operator==(const WaterfallSettings&) const = default;
};

// Colours for a stretch of the waterfall: column by column from the oldest, each from the highest row down.
struct WaterfallColumns {
  int rows = 0;
  std::vector<uint32_t> colours;    // R is the lowest byte
  float peakHz = 0, peakDb = -120;  // of the newest column: its strongest tone
  float outputDb = -120;            // and how loud the output was
  int Count() const { return rows > 0 ? static_cast<int>(colours.size()) / rows : 0; }
};

// Makes the columns one after the other, wherever it is called. One thread at a time.
class WaterfallMaker {
 public:
  explicit WaterfallMaker(const SpectralAudioRingBuffer& ring) : mRing(ring) {}
  void Set(const WaterfallSettings& settings);
  // From what is heard now on.
  void Restart();
  // Adds what has been heard since the last call, and leaves out what is too old to be seen in time.
  void Advance(WaterfallColumns& columns);

 private:
  void AddStep(int64_t end, int64_t length, WaterfallColumns& columns);

  const SpectralAudioRingBuffer& mRing;
  SpectralEngine mEngine;
  WaterfallSettings mSettings;
  int64_t mRead = 0;  // position in the ring
  bool mHasLast = false;
  std::vector<float> mFrame, mColumn, mLast;
};

// The same on a thread of its own, which sleeps while nobody looks. [UI thread]
class Waterfall {
 public:
  // `onColumns` is called on the waterfall's thread.
  explicit Waterfall(SpectralAudioRingBuffer& ring, std::function<void()> onColumns = nullptr);
  ~Waterfall();
  Waterfall(const Waterfall&) = delete;
  Waterfall& operator=(const Waterfall&) = delete;

  // What was made with other settings is forgotten.
  void Set(const WaterfallSettings& settings);
  void Show(bool show);
  bool IsShown() const { return mRing.IsEnabled(); }
  // What has come since the last call.
  WaterfallColumns Take();

 private:
  void Run();

  SpectralAudioRingBuffer& mRing;
  const std::function<void()> mOnColumns;
  std::mutex mMutex;  // for all below
  std::condition_variable mWake;
  bool mEnd = false, mIsShown = false;
  WaterfallSettings mSettings;
  int64_t mWish = 1;  // goes up with each change of the above
  WaterfallColumns mColumns;
  std::thread mThread;
};
