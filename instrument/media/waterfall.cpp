/*
 * Turns the latest sound in a ring buffer into coloured spectrum columns on a background thread.
 * The maker keeps its own read position and cuts what is new into steps; each step is one
 * spectrum, blended with the one before into one or more columns. The thread looks about twice per
 * step, works without holding the lock and appends to a store that Take empties. A counter that
 * rises with each change of settings or visibility makes it start afresh and drop work begun
 * before.
 */
#include "instrument/media/waterfall.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <system_error>
#include <utility>

#include "support/worker_queue.h"

void WaterfallMaker::Set(const WaterfallSettings& settings) {
  mSettings = settings;
  mEngine.SetFFTSize(settings.fftSize);
  mEngine.SetSampleRate(settings.sampleRate);
  mEngine.SetWindowAlgorithm(settings.window);
  mEngine.SetLogCurve(settings.logCurve);
  mEngine.SetGatingThreshold(settings.gate);
  mEngine.SetPalette(settings.palette);
  mFrame.resize(mEngine.FFTSize());
  Restart();
}

void WaterfallMaker::Restart() {
  mRead = mRing.WritePosition();
  mHasLast = false;
}

void WaterfallMaker::Advance(WaterfallColumns& columns) {
  constexpr int64_t kHeard = 28672;  // frames that the ring has for certain
  // A step's frame reaches one FFT size back from its end, so reading from here on keeps it within
  // kHeard: 28672 - 4096 = 24576.
  const int64_t oldest = kHeard - mEngine.FFTSize();
  const int64_t step =
      std::clamp<int64_t>(std::llround(mSettings.sampleRate / mSettings.stepsPerSecond), 32, oldest);
  const int64_t mostAtOnce = mSettings.stepsPerSecond >= 120 ? 4 : 2;
  const int64_t now = mRing.WritePosition();
  if (now < mRead) Restart();
  mRead = std::max(mRead, now - oldest);
  // Skips whole steps and leaves the remainder for the next call. With 4000 samples waiting and
  // steps of 800, 5 - 2 = 3 are skipped and 2 are made.
  mRead += step * std::max<int64_t>((now - mRead) / step - mostAtOnce, 0);
  for (; mRead + step <= now; mRead += step) AddStep(mRead + step, step, columns);
}

void WaterfallMaker::AddStep(int64_t end, int64_t length, WaterfallColumns& columns) {
  const int rows = mSettings.rows, count = std::max(mSettings.columnsPerStep, 1);
  mRing.CopyMono(end, mFrame.data(), static_cast<int>(mFrame.size()));
  const float peak = mRing.Peak(end - length, end);
  columns.outputDb = peak > 1e-6f ? 20 * std::log10(peak) : -120;
  columns.peakHz = 0;
  columns.peakDb = -120;
  mColumn.resize(rows);
  mEngine.Process(mFrame.data(), mColumn.data(), rows, columns.peakHz, columns.peakDb);
  // After a restart there is nothing to blend from, so the first column serves as its own
  // predecessor.
  if (!mHasLast || mLast.size() != mColumn.size()) mLast = mColumn;
  mHasLast = true;

  columns.rows = rows;
  const size_t first = columns.colours.size();
  columns.colours.resize(first + size_t(count) * rows);
  uint32_t* colour = &columns.colours[first];
  for (int k = 1; k <= count; ++k) {
    // With two columns this is 0.5 and then 1, so the last one is exactly the new spectrum.
    const float way = static_cast<float>(k) / static_cast<float>(count);
    for (int row = rows - 1; row >= 0; --row)
      *colour++ = mEngine.GetColorRGBA(mLast[row] + way * (mColumn[row] - mLast[row]));
  }
  mLast.swap(mColumn);
}

Waterfall::Waterfall(SpectralAudioRingBuffer& ring, std::function<void()> onColumns)
    : mRing(ring), mOnColumns(std::move(onColumns)) {
  try {
    mThread = std::thread([this] { Run(); });
  } catch (const std::system_error&) {  // then nothing is seen
  }
}

Waterfall::~Waterfall() {
  // Takes the lock itself, so it has to stay outside the block below.
  Show(false);
  {
    const std::lock_guard lock(mMutex);
    mEnd = true;
  }
  mWake.notify_all();
  if (mThread.joinable()) mThread.join();
}

void Waterfall::Set(const WaterfallSettings& settings) {
  {
    const std::lock_guard lock(mMutex);
    if (settings == mSettings) return;
    mSettings = settings;
    mColumns = {};
    ++mWish;
  }
  mWake.notify_all();
}

// The thread tests and sleeps under the same lock, so it can't miss this.
void Waterfall::Show(bool show) {
  {
    const std::lock_guard lock(mMutex);
    if (show == mIsShown) return;
    mIsShown = show;
    if (show) {
      mRing.Enable();
    } else {
      mRing.Disable();
    }
    mColumns = {};
    ++mWish;
  }
  mWake.notify_all();
}

WaterfallColumns Waterfall::Take() {
  const std::lock_guard lock(mMutex);
  WaterfallColumns taken = std::move(mColumns);
  // The levels stay, so a call between two steps still reports the newest ones.
  mColumns = {.rows = taken.rows, .peakHz = taken.peakHz, .peakDb = taken.peakDb, .outputDb = taken.outputDb};
  return taken;
}

void Waterfall::Run() {
  NameThisThread("waterfall");
  constexpr size_t kMostColours = size_t{4096} * 2048;  // nobody takes them, or a picture is full
  WaterfallMaker maker(mRing);
  int64_t wish = 0;
  std::unique_lock lock(mMutex);
  for (;;) {
    mWake.wait(lock, [this] { return mEnd || mIsShown; });
    if (mEnd) return;
    if (wish != mWish) {
      wish = mWish;
      maker.Set(mSettings);
    }
    // Half a step, at 60 per second 500 / 60 = 8 ms, but at least 2.
    const std::chrono::milliseconds pause(std::max(500 / std::max(mSettings.stepsPerSecond, 1), 2));
    WaterfallColumns made;
    lock.unlock();
    maker.Advance(made);
    lock.lock();
    // A change made while the lock was open leaves these columns out of date.
    if (wish == mWish && made.Count() > 0) {
      if (mColumns.rows != made.rows || mColumns.colours.size() > kMostColours) mColumns.colours.clear();
      made.colours.insert(made.colours.begin(), mColumns.colours.begin(), mColumns.colours.end());
      mColumns = std::move(made);
      if (mOnColumns) {
        // Take needs the lock, so a callback that calls it would otherwise hang.
        lock.unlock();
        mOnColumns();
        lock.lock();
      }
    }
    mWake.wait_for(lock, pause, [&] { return mEnd || wish != mWish; });
  }
}
