/*
 * Feeds a SeparateInput from one simulated clock and reads it from another, to see that pitch,
 * level and delay hold while the clocks drift, threads come late or sound is lost. Pair runs both
 * sides on one thread in the order in which they fall due, so a run of ten minutes needs no
 * waiting and comes out the same each time. Run returns what was heard and leaves delays and holes
 * in the fields. Power and LargestJump then judge the sound.
 */
#include "app/devices/separate_input.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <utility>
#include <vector>

#include "support/random.h"
#include "support/steady_clock.h"

namespace {

// A microphone and an instrument with clocks of their own, stepped buffer by buffer.
struct Pair {
  int inputRate = 48000, outputRate = 48000, frames = 512, deviceChannels = 2;
  double inputError = 0;  // 1e-6 means one part in a million too fast
  double hertz = 1000;
  double lateness = 0;   // of the threads, in seconds at most
  double pause = 0;      // of the output, once, in seconds
  // Run uses up settles, pause and loss once they have happened, so a second Run of the same pair
  // goes without them.
  double settles = 1e9;  // when it is told to, in seconds
  double loss = 0;       // of the input, likewise: what is sung then never comes

  // Plays a tone into the input. Gives the instrument's left channel.
  std::vector<double> Run(double seconds, std::vector<double>* right = nullptr) {
    TestClock clock;
    SeparateInput input(deviceChannels, inputRate, outputRate, 2);
    input.SetBufferSizes(frames, frames);
    // A clock that is too fast delivers its buffers sooner: at 48000 with 512 frames the step is
    // 10.67 ms, and a positive error shortens it.
    const double inputStep = frames / (inputRate * (1 + inputError));
    const double outputStep = static_cast<double>(frames) / outputRate;
    // The input starts 3 ms after the output, so the first Read finds nothing yet.
    double now = 0, nextInput = 0.003, nextOutput = 0;
    double lateInput = 0, lateOutput = 0;
    Random random(1);
    int64_t place = 0;
    std::vector<float> left(frames), other(frames);
    std::vector<double> out[2] = {std::vector<double>(frames), std::vector<double>(frames)}, heard;
    while (now < seconds) {
      const bool isInput = nextInput + lateInput <= nextOutput + lateOutput;
      // A late call can push the time past the moment when the other side was due. The maximum
      // keeps the clock from going back.
      const double next = std::max(now, isInput ? nextInput + lateInput : nextOutput + lateOutput);
      clock.Advance(next - now);
      now = next;
      if (isInput) {
        for (int i = 0; i < frames; ++i, ++place) {
          left[i] = static_cast<float>(0.5 * std::sin(2 * std::numbers::pi * hertz * place / inputRate));
          // The opposite of the left channel, so that mixing the two or taking the wrong one would
          // show.
          other[i] = -left[i];
        }
        const float* channels[] = {left.data(), other.data()};
        input.OnAudio(channels, nullptr, frames);
        nextInput += inputStep;
        if (now > 5 && loss > 0) {
          // The next buffer comes later and the tone moves on by as much, 1920 frames for 0.04 s
          // at 48000, as if it had been sung while nobody listened.
          nextInput += loss;
          place += std::llround(loss * inputRate);
          loss = 0;
        }
        lateInput = random.Uniform(0, lateness);
      } else {
        double* channels[] = {out[0].data(), out[1].data()};
        if (now > settles) {
          input.Settle();
          settles = 1e9;
        }
        input.Read(channels, frames);
        heard.insert(heard.end(), out[0].begin(), out[0].end());
        if (right) right->insert(right->end(), out[1].begin(), out[1].end());
        nextOutput += outputStep;
        lateOutput = random.Uniform(0, lateness);
        if (now > 5) nextOutput += std::exchange(pause, 0);
        lastDelay = input.Delay();
        // Counts only from 20 s on, when the start and the break at 5 s are over. Shorter runs
        // leave the extremes at 0 and 1.
        longestDelay = std::max(longestDelay, now > 20 ? input.Delay() : 0);
        shortestDelay = std::min(shortestDelay, now > 20 ? input.Delay() : 1);
      }
    }
    holes = input.Holes();
    return heard;
  }
  double lastDelay = 0;
  double longestDelay = 0, shortestDelay = 1;
  int holes = 0;
};

// Gives the amplitude at one pitch, not its square: a sine of 0.5 comes out as 0.5. The window
// fades both ends, so that a part of a cycle at the edge doesn't spill into other pitches.
double Power(const std::vector<double>& x, size_t from, double cyclesPerFrame) {
  double re = 0, im = 0, norm = 0;
  for (size_t i = from; i < x.size(); ++i) {
    const double place = static_cast<double>(i - from) / static_cast<double>(x.size() - from);
    const double window = 0.5 - 0.5 * std::cos(2 * std::numbers::pi * place);
    re += window * x[i] * std::cos(2 * std::numbers::pi * cyclesPerFrame * i);
    im += window * x[i] * std::sin(2 * std::numbers::pi * cyclesPerFrame * i);
    norm += window;
  }
  return 2 * std::hypot(re, im) / norm;
}

// The largest step that a sine of this pitch doesn't explain.
double LargestJump(const std::vector<double>& x, size_t from, double cyclesPerFrame) {
  // For any sine, x[i] equals turn * x[i - 1] - x[i - 2], whatever its level and phase. What
  // remains is a click or a bend.
  const double turn = 2 * std::cos(2 * std::numbers::pi * cyclesPerFrame);
  double largest = 0;
  for (size_t i = from + 2; i < x.size(); ++i) {
    largest = std::max(largest, std::abs(x[i] - turn * x[i - 1] + x[i - 2]));
  }
  return largest;
}

// Both measurements skip the first second. For 1000 Hz the mirrored tone lies at 48000 - 1000 -
// 44100 = 2900 Hz, and its limit is a ten-thousandth of the tone.
TEST(SeparateInput, AToneKeepsItsPitchAndLevelAtAnotherRate) {
  for (const double hertz : {1000.0, 15000.0}) {
    Pair pair{.inputRate = 48000, .outputRate = 44100, .hertz = hertz};
    const std::vector<double> heard = pair.Run(2);
    EXPECT_NEAR(Power(heard, 44100, hertz / 44100), 0.5, 0.005) << hertz;
    // The mirrored tone that careless reading between the samples leaves.
    EXPECT_LT(Power(heard, 44100, (48000 - hertz - 44100) / 44100), 5e-5) << hertz;
  }
}

// In 600 s a drift of 200e-6 adds up to 0.12 s, or 480 frames at 4000, more than five buffers of
// 86. Without correction the store would run empty or pile up. The low rate keeps the long run
// short to compute.
TEST(SeparateInput, ClocksThatDriftForTenMinutesLeaveNoHoleAndNoJump) {
  for (const double drift : {200e-6, -200e-6}) {
    Pair pair{.inputRate = 4000, .outputRate = 4000, .frames = 86, .inputError = drift, .hertz = 83};
    const std::vector<double> heard = pair.Run(600);
    EXPECT_EQ(pair.holes, 0) << drift;
    EXPECT_LT(LargestJump(heard, 400, 83.0 / 4000), 1e-4) << drift;
    const double buffer = 86 / 4000.0;
    EXPECT_GT(pair.shortestDelay, 2 * buffer);
    EXPECT_LT(pair.longestDelay, 3 * buffer);
  }
}

// It catches up, and is where it was: a voice that is recorded on doesn't wander.
TEST(SeparateInput, ABreakOfTheOutputIsFollowedByNoOther) {
  for (const int frames : {512, 1024}) {
    // The pause of 0.06 s is 2880 frames, so more than five buffers of 512 pile up, or nearly
    // three of 1024.
    Pair pair{.frames = frames, .inputError = 1e-4, .pause = 0.06};
    pair.Run(60);
    EXPECT_EQ(pair.holes, 0) << frames;
    EXPECT_LT(pair.longestDelay - pair.shortestDelay, 0.003) << frames;
  }
}

// The microphone gets a ramp, so each frame tells when it was sung.
TEST(SeparateInput, ItsDelayIsTheWayOfAVoiceThoughThreadsComeLate) {
  constexpr int kRate = 48000, kFrames = 1024;
  constexpr double kBuffer = static_cast<double>(kFrames) / kRate, kLatest = 0.01, kUntilHeard = 0.03;
  TestClock clock;
  SeparateInput input(1, kRate, kRate, 1);
  input.SetBufferSizes(kFrames, kFrames);
  Random random(1);
  std::vector<float> sung(kFrames);
  std::vector<double> heard(kFrames);
  for (int i = 0; i < 1000; ++i) {
    const double lateInput = random.Uniform(0, kLatest), lateOutput = random.Uniform(0, kLatest);
    clock.Advance(lateInput);
    // Steps of 1e-6 take the ramp to about 1 after all 1000 rounds, where a float still tells
    // neighbouring frames apart.
    for (int f = 0; f < kFrames; ++f) sung[f] = static_cast<float>(1e-6 * (i * kFrames + f));
    const float* in[] = {sung.data()};
    input.OnLatency(lateInput);
    input.OnAudio(in, nullptr, kFrames);
    clock.Advance(kLatest - lateInput + lateOutput);
    double* out[] = {heard.data()};
    // The later the thread, the less time is left until the sound is heard, so the moment of
    // hearing stays the same in each round. The three advances likewise add up to exactly one
    // buffer.
    input.Read(out, kFrames, kUntilHeard - lateOutput);
    clock.Advance(kBuffer - kLatest - lateOutput);
    if (i < 10) continue;
    // The ramp counts from the first sung frame, which was one buffer old when it was delivered,
    // hence i + 1.
    const double wasSung = (1e6 * heard[0] + 1) / kRate, isHeard = (i + 1) * kBuffer + kLatest + kUntilHeard;
    EXPECT_NEAR(input.Delay(), isHeard - wasSung, 0.001) << i;
  }
}

TEST(SeparateInput, AVoiceKeepsItsWayWhenTheDeviceLosesSound) {
  for (const int frames : {128, 512, 1024}) {
    Pair pair{.frames = frames, .lateness = 0.002, .loss = 0.04};
    // Ends before the loss, which comes after 5 s. The second run starts anew with the same random
    // numbers and goes through it.
    pair.Run(4.9);
    const double before = pair.lastDelay;
    pair.Run(8);
    EXPECT_EQ(pair.holes, 1) << frames;
    EXPECT_NEAR(pair.lastDelay, before, 0.001) << frames;
  }
}

// The pause at 5 s leaves too much sound waiting, and Settle at 7 s has to remove it smoothly. The
// second run has neither, so its delay is the one to return to.
TEST(SeparateInput, SettlesWithoutAClick) {
  Pair pair{.pause = 0.05, .settles = 7};
  const std::vector<double> heard = pair.Run(7.5);
  EXPECT_EQ(pair.holes, 0);
  EXPECT_LT(LargestJump(heard, 48000, 1000.0 / 48000), 0.01);
  const double then = pair.lastDelay;
  pair.Run(12);  // without a break
  EXPECT_NEAR(then, pair.lastDelay, 0.003);
}

TEST(SeparateInput, AMonoMicrophoneReachesBothChannels) {
  Pair pair{.deviceChannels = 1};
  std::vector<double> right;
  const std::vector<double> left = pair.Run(0.2, &right);
  // The second channel that Pair offers is the opposite of the first, so equal sides show that it
  // wasn't read.
  EXPECT_EQ(left, right);
  EXPECT_GT(Power(left, 4800, 1000.0 / 48000), 0.49);
}

TEST(SeparateInput, ThreadsThatComeLateLeaveNoHole) {
  // 32 frames last 0.67 ms, so a thread that is 3 ms late misses more than four buffers.
  for (const int frames : {32, 128, 1024}) {
    Pair pair{.frames = frames, .inputError = 1e-4, .lateness = 0.003};
    const std::vector<double> heard = pair.Run(10);
    EXPECT_LE(pair.holes, 1) << frames;  // the first moment may start too early
    EXPECT_LT(LargestJump(heard, 48000, 1000.0 / 48000), 1e-4) << frames;
  }
}

}  // namespace
