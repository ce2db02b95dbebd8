/*
 * Runs the delay line beside a plain vector that keeps every sample, and compares all ways of
 * reading with it. Writing alternates between single samples and whole runs put straight into the
 * ring. A second test fills the ring with ones and looks for any that survive Clear.
 */
#include "support/dsp/delay_line.h"

#include <gtest/gtest.h>

#include <vector>

namespace {

// Sizes around the length of a run are where the ring's seam shows.
TEST(DelayLine, ReturnsWhatWasWrittenHoweverItIsReadAndWritten) {
  for (const int longest : {1, 67, 68, 100, 1000}) {
    DelayLine line;
    line.Resize(longest);
    std::vector<double> written(longest, 0.0);  // silence before the first sample
    double next = 1;
    for (int round = 0; round < 300; ++round) {
      double run[DelayLine::kRun];
      const int count = 1 + round % DelayLine::kRun;
      for (double& value : run) value = next++;
      // The loop above numbers all kRun values but only count of them are written, so next goes
      // back to keep the written numbers without gaps.
      next -= DelayLine::kRun - count;
      if (round % 3) {
        std::copy_n(run, count, line.Next());
        // A run may spill over into kSpare places behind it. The -1 must never be read back as a
        // sample.
        std::fill_n(line.Next() + count, DelayLine::kSpare, -1);
        line.Advance(count);
      } else
        for (int i = 0; i < count; ++i) line.Write(run[i]);
      written.insert(written.end(), run, run + count);

      const double* now = written.data() + written.size();
      for (const int delay : {1, 2, longest / 2, longest - 1, longest}) {
        // Short lines make some delays meaningless: for longest 1 the list is 1, 2, 0, 0, 1.
        if (delay < 1 || delay > longest) continue;
        ASSERT_EQ(line.Read(delay), now[-delay]) << longest << " " << delay;
        const double* back = line.Back(delay);
        for (int i = 0; i < std::min(delay, DelayLine::kRun); ++i) ASSERT_EQ(back[i], now[i - delay]);
      }
      if (longest > 2) {
        // Between samples the line interpolates: 2.25 is a quarter of the way from 2 back to 3
        // back, so the line must hold 3.
        ASSERT_DOUBLE_EQ(line.Read(2.25), 0.75 * now[-2] + 0.25 * now[-3]);
      }
    }
    // Nothing is newer than the last sample, nothing older than the line.
    EXPECT_EQ(line.Read(0.3), written.back());
    if (longest > DelayLine::kRun * 2) {
      EXPECT_EQ(line.Read(1e9), written[written.size() - longest]);
    }
  }
}

TEST(DelayLine, IsSilentAfterClearing) {
  DelayLine line;
  line.Reserve(2000);
  for (const int written : {5, 300, 5000}) {
    for (const int longest : {400, 2000}) {
      line.Resize(longest);
      for (int i = 0; i < written; ++i) line.Write(1);
      line.Clear();
      for (int i = 0; i < longest; ++i) {
        // One zero goes in per step and the longest delay is read before it, so the loop passes
        // over every place of the line.
        for (const int delay : {1, 70, longest}) ASSERT_EQ(line.Read(delay), 0);
        line.Write(0);
      }
      for (int i = 0; i < written; ++i) line.Write(1);  // left for the next size to clear
    }
  }
}

}  // namespace
