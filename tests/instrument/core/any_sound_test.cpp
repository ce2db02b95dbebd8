// Two hands on sounds that nobody has thought of: random valid values in every place, and all links in use.
//
// VELMORA_SOUNDS=n plays so many of them, from the one that VELMORA_SEED says (1 otherwise).

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <cstdlib>

#include "instrument/core/audio/audio_engine.h"
#include "instrument/core/random_sound.h"
#include "instrument/core/velmora.h"
#include "support/random.h"

using iplug::IMidiMsg;

namespace {

constexpr double kRate = 48000;

int FromOutside(const char* name, int otherwise) {
  const char* value = std::getenv(name);
  return value ? std::atoi(value) : otherwise;
}

// A chord that changes, each key going down before the last one is up. False where a block gave something
// that is no number.
bool PlayChords(Velmora& velmora, int buffer, Random& random) {
  SynthEngine& synth = velmora.Engine().synth;
  std::array<int, 6> keys{};
  for (int played = 0, i = 0; played < kRate / 2; played += buffer, ++i) {
    if (played / 4800 != (played - buffer) / 4800 || i == 0) {
      int& key = keys[static_cast<size_t>(random.Below(6))];
      const int next = 36 + random.Below(60), velocity = 1 + random.Below(127);
      for (int b = 0; b < kNumBlocks; ++b) {
        synth.Block(b).ProcessMidiMsg(IMidiMsg::NoteOn(next, velocity, random.Below(buffer)));
        if (key) synth.Block(b).ProcessMidiMsg(IMidiMsg::NoteOff(key, buffer - 1));
      }
      key = next;
    }
    synth.Process({.beat = played / kRate * 2, .running = true}, buffer);
    for (int b = 0; b < kNumBlocks; ++b) {
      for (int n = 0; n < 2 * buffer; ++n) {
        if (!std::isfinite(synth.Output(b, n % 2)[n / 2])) return false;
      }
    }
  }
  return true;
}

TEST(AnySound, PlaysOverlappingNotesInBuffersOfAnyLength) {
  const auto velmora = MakePlug({});
  std::vector<float> noise(30000);
  Random random(1);
  for (float& x : noise) x = static_cast<float>(random.Bipolar());
  for (int b = 0; b < kNumBlocks; ++b)
    velmora->Block(b).mSample.sampleBuffer.Replace(MakeSampleBuffer(noise, {}, 44100));
  const int first = FromOutside("VELMORA_SEED", 1);
  for (int seed = first; seed < first + FromOutside("VELMORA_SOUNDS", 4); ++seed) {
    const int buffer = std::array{64, 256, 441, 512}[static_cast<size_t>(seed % 4)];
    velmora->PutSound(RandomSound(static_cast<uint64_t>(seed)).Make());
    velmora->Engine().Reset(kRate);
    velmora->Engine().synth.Reset(kRate);
    velmora->Engine().synth.MakeAllRoom();
    EXPECT_TRUE(PlayChords(*velmora, buffer, random)) << "VELMORA_SEED=" << seed;
  }
}

}  // namespace
