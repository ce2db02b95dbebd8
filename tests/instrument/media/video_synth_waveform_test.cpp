/*
 * Checks a ring of sound samples that one side writes and others read as columns for drawing. The
 * tests write blocks, take snapshots and look at the columns from the right, where the newest are.
 * Some report the starts of waves along with the samples, which lets a reader hold a steady tone
 * in place. The last ones let the display run on without new sound, and read from several threads
 * during the writing.
 */
#include "instrument/media/video_synth_waveform.h"

#include <gtest/gtest.h>

#include <cmath>
#include <memory>
#include <numbers>
#include <thread>
#include <vector>

namespace {

using Ring = VideoSynthWaveformBuffer;

class WaveformRingTest : public testing::Test {
 protected:
  // The last two numbers say how many samples before the end of the block the latest wave and the
  // one before it began; -1 stands for none.
  void Write(const std::vector<double>& samples, double latest = -1, double previous = -1, float speed = 1) {
    ring->Write(samples.data(), samples.data(), static_cast<int>(samples.size()), speed, latest, previous);
  }
  // Plays on with a sine, in blocks, and reports the starts of its waves as a synth would.
  void Play(double period, int frames) {
    for (int done = 0; done < frames; done += 64) {
      std::vector<double> block(64);
      for (double& x : block) x = 0.8 * std::sin(2 * std::numbers::pi * played++ / period);
      // The reported start is at least 17 samples old. With a period of 20.3 and 64 samples played
      // it is at 40.6, so 23.4 and 43.7 are passed on.
      const double latest = std::floor((played - 17) / period) * period;  // so that what follows is there
      Write(block, played - latest, played - latest + period);
    }
  }
  float Newest(int back = 0) const { return snapshot.columns[Ring::kColumns - 1 - back].max; }

  const std::unique_ptr<Ring> ring = std::make_unique<Ring>();
  Ring::Snapshot snapshot;
  double played = 0;
};

TEST_F(WaveformRingTest, ShowsTheLastSamplesAsTheyWere) {
  const double samples[] = {1, -1, 0.5, NAN, 0.25, 7};
  // Without a second channel the first counts in full and isn't halved. NAN becomes 0 and 7 is
  // held at 1.
  ring->Write(samples, static_cast<const double*>(nullptr), 6, 1, -1, -1);
  ASSERT_TRUE(ring->Read(snapshot, 0, false, 1));
  const float expected[] = {1, 0.25f, 0, 0.5f, -1, 1, 0, 0};  // and nothing before the first
  for (int i = 0; i < 8; ++i) EXPECT_NEAR(Newest(i), expected[i], 1e-4) << i;
  EXPECT_EQ(snapshot.writePosition, 6u);
  EXPECT_EQ(snapshot.columnPosition, 6u);

  // Two channels are averaged: 1 and 0 give 0.5, 1 and -1 give 0.
  const float left[] = {1, 1}, right[] = {0, -1};
  ring->Write(left, right, 2, 1, -1, -1);
  ring->Write(static_cast<const float*>(nullptr), right, 1, 1, -1, -1);
  // The 0.5 is sample 6, counted from 0, so reading from 7 leaves it blank and reading from 6
  // shows it.
  ASSERT_TRUE(ring->Read(snapshot, 7, false, 1));
  EXPECT_EQ(Newest(0), 0);
  EXPECT_EQ(Newest(1), 0);
  EXPECT_EQ(Newest(2), 0) << "before the wanted position";
  ASSERT_TRUE(ring->Read(snapshot, 6, false, 1));
  EXPECT_NEAR(Newest(2), 0.5, 1e-4);
}

TEST_F(WaveformRingTest, AnotherOneFollows) {
  const auto other = std::make_unique<Ring>();
  Ring::Snapshot followed;
  for (const int frames : {64 * 3, 64 * 40, 64 * 2000}) {  // the last ones don't fit in
    Play(100.3, frames);
    // Called after each stretch of playing, it has to catch up both with a few blocks and with
    // more than the ring holds.
    other->Follow(*ring);
    ASSERT_TRUE(ring->Read(snapshot, 0, true, 1) && other->Read(followed, 0, true, 1));
    for (int i = 0; i < Ring::kColumns; ++i) ASSERT_EQ(followed.columns[i].max, snapshot.columns[i].max) << i;
    EXPECT_EQ(followed.synced, snapshot.synced);
    EXPECT_EQ(followed.columnPosition, snapshot.columnPosition);
  }
}

TEST_F(WaveformRingTest, ASteadyToneStandsStill) {
  for (const double period : {20.3, 48.7, 100.1, 777.7}) {
    for (const float speed : {0.5f, 1.0f, 7.3f}) {
      Play(period, 64 * 200);
      Ring::Snapshot first;
      ASSERT_TRUE(ring->Read(first, 0, true, speed));
      EXPECT_TRUE(first.synced);
      for (int i = 0; i < 10; ++i) {
        // 192 samples are no whole number of these waves, so a picture that wasn't held by the
        // reported starts would move.
        Play(period, 64 * 3);
        ASSERT_TRUE(ring->Read(snapshot, 0, true, speed));
        for (int c = 0; c < Ring::kColumns; ++c) {
          ASSERT_NEAR(snapshot.columns[c].max, first.columns[c].max, 0.002)
              << period << " " << speed << " " << c;
        }
      }
    }
  }
}

TEST_F(WaveformRingTest, WavesKeepTheirHeightWhenManyFallIntoOneColumn) {
  Play(9, 64 * 1000);
  // At this speed a column takes in 20 samples, more than two waves of 9, so each has to show the
  // peaks on both sides. The samples reach 0.8 * sin(80°) = 0.788, which the tolerance allows for.
  ASSERT_TRUE(ring->Read(snapshot, 0, true, 0.05f));
  EXPECT_FALSE(snapshot.synced);
  for (const auto& column : snapshot.columns) {
    EXPECT_NEAR(column.max, 0.8, 0.02);
    EXPECT_NEAR(column.min, -0.8, 0.02);
  }
}

TEST_F(WaveformRingTest, OddSpeedsFallBack) {
  // 100 samples at speed 2 make 200 columns. Reading with an unusable speed has to fall back on
  // the one that was written.
  Write(std::vector<double>(100, 0.5), -1, -1, 2);
  for (const float speed : {0.f, -2.f, INFINITY, NAN}) {
    ASSERT_TRUE(ring->Read(snapshot, 0, false, speed));
    EXPECT_EQ(snapshot.columnPosition, 200u);
  }
  // The written speed is unusable as well now, so 1 is left: 200 samples make 200 columns.
  Write(std::vector<double>(100, 0.5), -1, -1, INFINITY);
  ASSERT_TRUE(ring->Read(snapshot, 0, false, 0));
  EXPECT_EQ(snapshot.columnPosition, 200u);
}

TEST_F(WaveformRingTest, GlidesOnWhenNoSoundArrives) {
  Ring::DisplayState state;
  Write(std::vector<double>(3000, 0.5));
  const auto update = [&](double now) { ring->UpdateDisplay(state, now, 48000, 512, 1); };
  // What glides in is silence, so the zeros at the right tell how far the picture has moved.
  const auto moved = [&] {
    int count = 0;
    while (count < Ring::kColumns && state.snapshot.columns[Ring::kColumns - 1 - count].max == 0) ++count;
    return count;
  };
  update(10);
  EXPECT_EQ(moved(), 0);
  update(10.05);
  EXPECT_EQ(moved(), 0);  // it may just be late
  update(10.06);
  // The first 50 milliseconds without sound are waited out. The 10 after that are 480 samples at
  // 48000 a second, and one more makes 528.
  EXPECT_NEAR(moved(), 480, 1);
  update(10.061);
  EXPECT_NEAR(moved(), 528, 1);
  // A time that is no number leaves the picture where it was.
  update(NAN);
  EXPECT_NEAR(moved(), 528, 1);
  Write(std::vector<double>(100, 0.25));
  update(10.07);  // only what is new
  EXPECT_EQ(moved(), 0);
  EXPECT_NEAR(state.snapshot.columns[Ring::kColumns - 100].max, 0.25, 1e-4);
  // The silence shown meanwhile stays to the left of the 100 new samples.
  EXPECT_EQ(state.snapshot.columns[Ring::kColumns - 101].max, 0);
  update(100);
  EXPECT_EQ(moved(), Ring::kColumns);
}

// Each block has one value throughout, so a mixture of old and new would show.
TEST_F(WaveformRingTest, ReadersNeverSeeHalfOfABlock) {
  std::atomic<int> reads{0};
  std::atomic<bool> done{false};
  std::vector<std::thread> readers;
  for (int i = 0; i < 4; ++i) {
    readers.emplace_back([&, i] {
      Ring::Snapshot seen;
      while (!done) {
        // A read may fail while the writer is busy; it is tried again and not counted.
        if (!ring->Read(seen, 0, i % 2, 1)) continue;
        ++reads;
        // The position gives the number of the block, and with it the one value that all columns
        // must have: after 11 blocks it is 3 / 8.
        const uint64_t blocks = seen.writePosition / 2048;
        const float expected = static_cast<float>(blocks % 8) / 8;
        for (const auto& column : seen.columns) {
          if (std::abs(column.max - expected) > 1e-3f) ADD_FAILURE() << column.max << " in block " << blocks;
        }
      }
    });
  }
  std::vector<double> block(2048);
  // Writing goes on until there were 50 good reads, so the test can't pass without having looked.
  for (int i = 1; i < 2000 || reads < 50; ++i) {
    std::fill(block.begin(), block.end(), (i % 8) / 8.0);
    Write(block);
    if (i % 16 == 0) std::this_thread::yield();
  }
  // The readers run until they see this, so it has to be set before they are joined.
  done = true;
  for (std::thread& reader : readers) reader.join();
}

}  // namespace
