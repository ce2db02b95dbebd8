#include "effect/engine/effect_engine.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <cmath>

#include "instrument/numbers/effect_ids.h"

using namespace velmora_fx;

namespace {

enum { kEqMix = 2218, kDelayTime1 = 2253, kDelayFeedback = 2255, kDelayMix = 2256, kReverbMix = 2261 };
constexpr double kRate = 48000;

struct Sound {
  std::vector<double> left, right;
  explicit Sound(double seconds) : left(static_cast<size_t>(seconds * kRate)), right(left) {}
  int Frames() const { return static_cast<int>(left.size()); }
};

class Engine : public testing::Test {
 protected:
  Engine() {
    for (int i = 0; i < kNumEffectParams; ++i) {
      const FXParamTarget target = FXTargetOfParam(i);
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

TEST_F(Engine, AFreshOneChangesNothingNotEvenAConstant) {
  Sound sound(0.2);
  for (int i = 0; i < sound.Frames(); ++i) {
    sound.left[i] = 0.5;
    sound.right[i] = std::sin(i * 0.05) + 3;
  }
  const Sound before = sound;
  Play(sound);
  EXPECT_EQ(sound.left, before.left);
  EXPECT_EQ(sound.right, before.right);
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
    const int echo = 100 + static_cast<int>(time * kRate / 1000);
    EXPECT_NEAR(sound.left[echo], 0.001, 1e-5) << time;
  }
}

// How long the delay is heard, in seconds, after a second of sound.
double Tail(EffectEngine& engine, double level, int buffer) {
  engine.SetParam(kDelayMix, 50);
  engine.SetParam(kDelayFeedback, 100);
  engine.SetParam(kDelayTime1, 100);
  engine.Reset(kRate);
  Sound sound(50);
  for (int i = 0; i < kRate; ++i) sound.left[i] = level;
  for (int at = 0; at < sound.Frames(); at += buffer)
    engine.Render(&sound.left[at], &sound.right[at], std::min(buffer, sound.Frames() - at), {});
  int last = sound.Frames() - 1;
  while (sound.left[last] == 0) --last;
  return last / kRate - 1;
}

TEST_F(Engine, TheTailIsAsLongAsTheSoundWasLoudAtEveryBufferSize) {
  for (const int buffer : {64, 1000}) {
    EXPECT_NEAR(Tail(engine, 1, buffer), 45, 0.05) << buffer;
    EXPECT_NEAR(Tail(engine, 0.031623, buffer), 23.5, 0.05) << buffer;
  }
}

TEST_F(Engine, MovingAPedalDoesNotClick) {
  for (const int mix : {2224, 2238, 2242, 2247, 2252, int{kDelayMix}}) engine.SetParam(mix, 50);
  Sound sound(1);
  for (int i = 0; i < sound.Frames(); ++i) sound.left[i] = sound.right[i] = 0.3 * std::sin(i * 0.01);
  for (int at = 0, n = 0; at < sound.Frames(); at += 64, ++n) {
    if (n == 100) engine.SetOrder(EffectRows::Order({{9}, {7}, {1}}));
    if (n == 200) engine.SetOrder(EffectRows::Order({{6}, {4}, {5}, {7}}));
    if (n == 350) engine.SetOrder(EffectRows::Order({{5}, {6}}));
    if (n == 500) engine.SetOrder(EffectRows::Order(kDefaultFXStages));
    engine.Render(&sound.left[at], &sound.right[at], std::min(64, sound.Frames() - at), {});
  }
  double steepest = 0;
  for (int i = 1; i < sound.Frames(); ++i)
    steepest = std::max(steepest, std::abs(sound.left[i] - sound.left[i - 1]));
  EXPECT_LT(steepest, 0.01);
}

// Fresh pages of a long echo would make many buffers late where twenty effects begin at once.
TEST_F(Engine, FirstSoundsMeetNoFreshMemory) {
  engine.SetParam(kDelayMix, 50);
  engine.SetParam(kReverbMix, 50);
  engine.Reset(kRate);
  Sound sound(3);
  for (int i = 0; i < sound.Frames(); ++i) sound.left[i] = sound.right[i] = std::sin(i * 0.05);
  const auto faults = [] {
    rusage usage{};
    getrusage(RUSAGE_THREAD, &usage);
    return usage.ru_minflt;
  };
  const long before = faults();
  Play(sound);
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
    for (int i = 1; i < sound.Frames(); ++i) sum += std::abs(sound.left[i]);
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
