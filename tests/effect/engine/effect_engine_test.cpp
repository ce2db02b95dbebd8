/*
 * Sends made-up sounds through the effect engine and compares what comes out with the input, with
 * a single effect or with another run. Rendering is done in place, so a test that needs the input
 * keeps a copy. The output is EffectRows::kLatency frames behind, and comparisons by frame are
 * shifted by that. The fixture starts from the default knobs, and most tests then set their own
 * and call Reset, so that no earlier sound or setting reaches into the run.
 */
#include "effect/engine/effect_engine.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <cmath>
#include <string_view>
#include <tuple>

#include "instrument/numbers/effect_ids.h"
#include "instrument/synth/click.h"
#include "support/random.h"

using namespace velmora_fx;

namespace {

enum { kEqMix = 2218, kDelayTime1 = 2253, kDelayFeedback = 2255, kDelayMix = 2256, kReverbMix = 2261 };
constexpr double kRate = 48000;

struct Sound {
  std::vector<double> left, right;
  // The right side is copied from the left, so left has to be declared first. Both begin as
  // silence, and 1.5 seconds are 72000 frames.
  explicit Sound(double seconds) : left(static_cast<size_t>(seconds * kRate)), right(left) {}
  int Frames() const { return static_cast<int>(left.size()); }
};

class Engine : public testing::Test {
 protected:
  Engine() {
    for (int i = 0; i < kNumEffectParams; ++i) {
      const FXParamTarget target = FXTargetOfParam(i);
      // Parameters that belong to none of the effects are passed over, as there is no row to read
      // their default from.
      if (target.slot >= 0 && target.slot < kFXKinds)
        engine.SetParam(i, FXValues::Row(target.slot, target.param).defaultValue);
    }
    engine.SetParam(kEqMix, 100);
    engine.Reset(kRate);
  }
  void Play(Sound& sound, int buffer = 64, int from = 0) {
    for (int at = from; at < sound.Frames(); at += buffer)
      engine.Render(&sound.left[at], &sound.right[at], std::min(buffer, sound.Frames() - at), {});
  }
  EffectEngine engine;
};

// The left side is a constant and the right one a sine lifted by 3, so a filter that takes away
// the constant part would be found. The values are compared exactly, as even a gain that is off by
// one rounding is too much.
TEST_F(Engine, AFreshOneOnlyTakesItsTimeNotEvenAConstant) {
  Sound sound(0.2);
  for (int i = 0; i < sound.Frames(); ++i) {
    sound.left[i] = 0.5;
    sound.right[i] = std::sin(i * 0.05) + 3;
  }
  const Sound before = sound;
  Play(sound);
  for (int i = EffectRows::kLatency; i < sound.Frames(); ++i) {
    ASSERT_EQ(sound.left[i], before.left[i - EffectRows::kLatency]);
    ASSERT_EQ(sound.right[i], before.right[i - EffectRows::kLatency]);
  }
}

// A hi-hat keeps its chorus.
TEST_F(Engine, TheShortestSoundComesOutOfEachEffectAsItsKnobsSay) {
  // Each effect is run twice, once alone and once in the engine with nothing else in the order,
  // and both have to agree.
  for (int kind = 0; kind < kFXKinds; ++kind) {
    const std::unique_ptr<FXBase> unit = FXRegistry()[kind].make();
    unit->Reset(kRate);
    engine.SetOrder(EffectRows::Order(FXStages{{kind}}));
    for (int i = 0; i < FXValues::ParamCount(kind); ++i) {
      const FXParamRow& row = FXValues::Row(kind, i);
      const std::string_view name = row.name;
      // The first match wins, so a name that ends in " Mix" gets 100 even if it starts with "EQ ".
      // What is too high for a knob is cut to its maximum below.
      const double value = name.ends_with(" Mix")      ? 100
                           : name == "Chorus Delay"    ? 50
                           : name.starts_with("EQ ")   ? 6
                           : name == "Delay Time 1"    ? 1000
                           : name == "Reverb PreDly"   ? 200
                           : name.ends_with(" Thresh") ? -30
                           : name == "Comp Ratio"      ? 10
                                                       : row.defaultValue;
      unit->SetParam(i, std::min(value, row.max));
      engine.SetParam(FXParamNumber(kind, i), std::min(value, row.max));
    }
    // Both are reset after the knobs were set, so that neither is still on its way from the
    // defaults when the burst comes.
    unit->Reset(kRate);
    engine.Reset(kRate);
    Sound sound(1.5);
    // A burst of 48 frames, one millisecond, after 1000 frames of silence. The effect alone starts
    // right at the burst, while the engine has to get through the silence first.
    for (int i = 0; i < 48; ++i) sound.left[1000 + i] = sound.right[1000 + i] = std::cos(i * 0.3);
    Sound plain = sound;
    unit->Process(&plain.left[1000], &plain.right[1000], plain.Frames() - 1000);
    Play(sound);
    // A late effect already holds back its own output by Wait::kFrames, so only the rest of the
    // engine's latency lies between the two.
    const int late = EffectRows::kLatency - (unit->IsLate() ? Wait::kFrames : 0);
    double peak = 0;
    for (int i = 1000; i < sound.Frames() - late; ++i) {
      ASSERT_NEAR(sound.left[i + late], plain.left[i], 1e-8) << FXRegistry()[kind].caption << " " << i;
      peak = std::max(peak, std::abs(plain.left[i]));
    }
    // Two silent outputs would agree as well, so something has to be heard.
    EXPECT_GT(peak, 1e-3) << FXRegistry()[kind].caption;
  }
}

// What is heard live is what the export writes.
TEST_F(Engine, DrumsSoundTheSameWithBuffersOfAnySize) {
  const auto play = [&](int buffer) {
    EffectEngine fresh;
    // All ten effects follow each other, each in a stage of its own.
    fresh.SetOrder(EffectRows::Order({{0}, {1}, {2}, {3}, {4}, {5}, {6}, {7}, {8}, {9}}));
    for (int kind = 0; kind < kFXKinds; ++kind)
      for (int i = 0; i < FXValues::ParamCount(kind); ++i) {
        const FXParamRow& row = FXValues::Row(kind, i);
        const bool isMix = std::string_view(row.name).ends_with(" Mix");
        fresh.SetParam(FXParamNumber(kind, i), isMix ? 40 : row.defaultValue);
      }
    // A short delay without feedback and a short reverb let the whole chain fall silent between
    // the hits.
    fresh.SetParam(kDelayTime1, 90);
    fresh.SetParam(kDelayFeedback, 0);
    fresh.SetParam(kReverbMix - 2, 0.1);  // its decay
    fresh.Reset(kRate);
    Sound sound(12);
    // Each run makes its own generator from the same seed, so all of them get the same drums.
    Random random(3);
    for (const int hit : {777, 24000, 31001, 200000, 440444}) {
      // The hits differ in level: 24000 leaves 4 when divided by 7, which gives 0.005. Rounding to
      // steps of 1/32768 turns the end of each hit into true zeros, as a sixteen bit file would
      // have.
      double level = 1e-3 * (1 + hit % 7);
      for (int i = 0; i < 3000; ++i, level *= 0.998)
        sound.left[hit + i] = sound.right[hit + i] = std::round(level * random.Bipolar() * 32768) / 32768;
    }
    // The last buffer may be shorter: 576000 frames in buffers of 1024 leave 512.
    for (int at = 0; at < sound.Frames(); at += buffer)
      fresh.Render(&sound.left[at], &sound.right[at], std::min(buffer, sound.Frames() - at), {});
    return sound.left;
  };
  const std::vector<double> usual = play(512);
  // This lies between the hits at 200000 and 440444. Without the rest, the last hit would not test
  // how the effects wake up.
  EXPECT_EQ(usual[439000], 0);  // it rested in between
  for (const int buffer : {64, 100, 1024}) EXPECT_EQ(play(buffer), usual) << buffer;
}

// Its buffers may end with a frame of silence, as sixteen bits have many.
TEST_F(Engine, ACompressorStaysLevelOnASteadyRecording) {
  for (const auto& [param, value] : {std::pair{0, -30}, {1, 10}, {4, 100}})
    engine.SetParam(FXParamNumber(3, param), value);
  engine.SetOrder(EffectRows::Order(FXStages{{3}}));
  engine.Reset(kRate);
  Sound sound(20);
  // A period of 128 frames is two buffers of 64, so the zeros of the sine fall on the same place
  // in each buffer, and a level that is misled by them would be misled all the time.
  for (int i = 0; i < sound.Frames(); ++i)
    sound.left[i] = sound.right[i] = std::round(0.5 * std::sin(2 * M_PI * i / 128) * 32768) / 32768;
  Play(sound);
  double loudest = 0;
  // The first second is left out, as the compressor has to settle. The limit is about 18 dB below
  // the input's peak of 0.5.
  for (int i = 48000; i < sound.Frames(); ++i) loudest = std::max(loudest, std::abs(sound.left[i]));
  EXPECT_LT(loudest, 0.06);
}

TEST_F(Engine, AClickComesBackAfterAnyDelayTime) {
  for (const double time : {10.0, 700.0, 2000.0}) {
    engine.SetParam(kDelayTime1, time);
    engine.SetParam(kDelayMix, 100);
    engine.SetParam(kDelayFeedback, 0);
    engine.Reset(kRate);
    Sound sound(4);
    sound.left[100] = 0.001;
    Play(sound, 512);
    // For 10 milliseconds this is 100 + 480 frames and the latency. The longest time, 96000
    // frames, still fits well into the four seconds.
    const int echo = 100 + static_cast<int>(time * kRate / 1000) + EffectRows::kLatency;
    EXPECT_NEAR(sound.left[echo], 0.001, 1e-5) << time;
  }
}

// How long the delay is heard, in seconds, after a second of sound.
double Tail(EffectEngine& engine, double level, int buffer) {
  // With full feedback the echoes last for a long time, so the length shows when the engine lets
  // them end. Only the left side gets sound, and only that side is measured.
  engine.SetParam(kDelayMix, 50);
  engine.SetParam(kDelayFeedback, 100);
  engine.SetParam(kDelayTime1, 100);
  engine.Reset(kRate);
  Sound sound(50);
  for (int i = 0; i < kRate; ++i) sound.left[i] = level;
  for (int at = 0; at < sound.Frames(); at += buffer)
    engine.Render(&sound.left[at], &sound.right[at], std::min(buffer, sound.Frames() - at), {});
  // Searches backwards for the last frame that isn't exactly zero, so the tail must end in true
  // silence, and some sound must exist to stop the search. A last frame of 2208000 is 46 seconds,
  // which is a tail of 45 after the second of sound.
  int last = sound.Frames() - 1;
  while (sound.left[last] == 0) --last;
  return last / kRate - 1;
}

TEST_F(Engine, TheTailIsAsLongAsTheSoundWasLoudAtEveryBufferSize) {
  for (const int buffer : {64, 1000}) {
    EXPECT_NEAR(Tail(engine, 1, buffer), 45, 0.05) << buffer;
    // This level is 30 dB below the first one, and the tail is 21.5 seconds shorter. The tolerance
    // of 0.05 seconds is 2400 frames, more than two of the larger buffers.
    EXPECT_NEAR(Tail(engine, 0.031623, buffer), 23.5, 0.05) << buffer;
  }
}

TEST_F(Engine, MovingAPedalDoesNotClick) {
  for (const int mix : {2224, 2238, 2242, 2247, 2252, int{kDelayMix}}) engine.SetParam(mix, 50);
  Sound sound(1);
  for (int i = 0; i < sound.Frames(); ++i) sound.left[i] = sound.right[i] = 0.3 * std::sin(i * 0.01);
  for (int at = 0, n = 0; at < sound.Frames(); at += 64, ++n) {
    // The order changes between buffers, at frames 6400, 12800, 22400 and 32000, in the middle of
    // the sine.
    if (n == 100) engine.SetOrder(EffectRows::Order({{9}, {7}, {1}}));
    if (n == 200) engine.SetOrder(EffectRows::Order({{6}, {4}, {5}, {7}}));
    if (n == 350) engine.SetOrder(EffectRows::Order({{5}, {6}}));
    if (n == 500) engine.SetOrder(EffectRows::Order(kDefaultFXStages));
    engine.Render(&sound.left[at], &sound.right[at], std::min(64, sound.Frames() - at), {});
  }
  double steepest = 0;
  for (int i = 1; i < sound.Frames(); ++i)
    steepest = std::max(steepest, std::abs(sound.left[i] - sound.left[i - 1]));
  // The input itself moves by at most 0.003 from one frame to the next, so the limit leaves about
  // three times that for the effects.
  EXPECT_LT(steepest, 0.01);
}

// The distortion is late, and goes on being so in the tray.
TEST_F(Engine, PedalsComeGoAndChangePlacesUnderANoteWithoutATick) {
  const std::tuple<int, int, double> knobs[] = {{0, 1, 12}, {1, 0, 50}, {1, 5, 30}, {6, 4, 50}, {8, 3, 50}};
  for (const auto& [kind, param, value] : knobs) engine.SetParam(FXParamNumber(kind, param), value);
  // The first order is the one already playing, so the first round changes nothing and shows that
  // the measure itself finds no click.
  const FXStages orders[] = {{{0}, {1}},           {{1}, {0}},      {{0}},     {{1}},
                             {{0}, {1}, {6}, {8}}, {{8}, {6}, {0}}, {{0}, {1}}};
  // Kept across all calls, so that the note never starts again. Otherwise its own jump would be
  // taken for the pedals' click.
  int64_t now = 0;
  const auto play = [&](int frames) {
    Sound sound(frames / kRate);
    for (double& x : sound.left) x = 0.3 * std::sin(2 * M_PI * 110 / kRate * static_cast<double>(now++));
    sound.right = sound.left;
    Play(sound);
    return std::vector<float>(sound.left.begin(), sound.left.end());
  };
  engine.SetOrder(EffectRows::Order(orders[0]));
  play(24000);
  for (const FXStages& order : orders) {
    SCOPED_TRACE(&order - orders);
    EXPECT_LT(ClickOf(play, [&] { engine.SetOrder(EffectRows::Order(order)); }), -60);
  }
}

// Fresh pages of a long echo would make many buffers late where twenty effects begin at once.
TEST_F(Engine, FirstSoundsMeetNoFreshMemory) {
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
  GTEST_SKIP() << "The sanitizer's own memory needs pages, too.";
#endif
  engine.SetParam(kDelayMix, 50);
  engine.SetParam(kReverbMix, 50);
  engine.Reset(kRate);
  // The sound is filled before counting starts, so its own pages are already in memory and don't
  // count.
  Sound sound(3);
  for (int i = 0; i < sound.Frames(); ++i) sound.left[i] = sound.right[i] = std::sin(i * 0.05);
  const auto faults = [] {
    rusage usage{};
    // Counts this thread alone, and the faults that needed no reading from a disk, as the first
    // touch of fresh memory does.
    getrusage(RUSAGE_THREAD, &usage);
    return usage.ru_minflt;
  };
  const long before = faults();
  Play(sound);
  // One second of one channel in doubles is 384000 bytes, about 94 pages of 4096, so an echo's
  // memory that is touched here for the first time would go far beyond the limit.
  EXPECT_LT(faults() - before, 20);
}

TEST_F(Engine, AMacroTurnsThePedalThatItIsLinkedTo) {
  const auto loudness = [&](double macro) {
    engine.SetParam(GlobalParam::kMacro, macro);
    engine.Reset(kRate);
    Sound sound(1);
    sound.left[0] = 1;
    Play(sound);
    double sum = 0;
    // Starts one frame behind the dry click, so that only what the delay adds is summed.
    for (int i = 1 + EffectRows::kLatency; i < sound.Frames(); ++i) sum += std::abs(sound.left[i]);
    return sum;
  };
  EffectEngine::Links links;
  links.effects = FXLinks({{kDelayMix, FXLink::kMacro, 0, 0, 0.5}});
  engine.SwapLinks(links);
  EXPECT_EQ(loudness(0), 0);
  EXPECT_GT(loudness(1), 0.1);
}

TEST_F(Engine, AnLfoMovesAMacroOnlyWhileItIsFollowed) {
  EffectEngine::Links links;
  // A chain of two links: the LFO moves the third macro, and the effect's link follows that macro.
  // Without either of them the drive would stand still.
  links.masters = {{LinkSource::Lfo(3, 1), GlobalParam::kMacro + 2, 1}};
  links.effects = FXLinks({{kEqMix + 1, FXLink::kMacro, 2, 0, 1}});  // the distortion's drive
  links.lfos[3] = 2;
  engine.SetParam(2224, 100);  // its mix
  engine.SwapLinks(links);
  Sound sound(2);
  for (int i = 0; i < sound.Frames(); ++i) sound.left[i] = 0.2 * std::sin(i * 0.05);
  const Sound input = sound;
  Play(sound);
  double low = 10, high = 0;
  // Windows of 2400 frames hold about 19 periods of the sine, so the input's energy is nearly the
  // same in each, and the ratio shows what the distortion does. The first 4800 frames are left
  // out.
  for (int at = 4800; at + 2400 < sound.Frames(); at += 2400) {
    double in = 0, out = 0;
    for (int i = 0; i < 2400; ++i) {
      in += input.left[at + i] * input.left[at + i];
      out += sound.left[at + i] * sound.left[at + i];
    }
    low = std::min(low, out / in);
    high = std::max(high, out / in);
  }
  EXPECT_GT(high, 1.5 * low);
}

}  // namespace
