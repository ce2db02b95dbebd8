/*
 * Declares the effect's parameters on a bare plugin and checks them by number, since the number is
 * what the rest of a plugin addresses them by. A table samples names, types, ranges and labels.
 * Two loops then go over the whole range, one for which parameters can be automated and one for
 * which numbers are left without a parameter.
 */
#include "instrument/params/effect_parameters.h"

#include <gtest/gtest.h>

#include "framework/plugin/plugin.h"
#include "instrument/numbers/effect_ids.h"

using iplug::IParam;

namespace {

struct Effect : iplug::Plugin {
  Effect() : Plugin({}, {.nParams = kNumEffectParams}) { DeclareVelmoraFXParams(*this); }
};

// Where the two products differ, and where their numbers lie apart.
TEST(EffectParameters, AreTheInstrumentsButForAFew) {
  // Eight blocks of 201 numbers come first, so a block's parameter is 201 * (block - 1) + its
  // offset: Attack 2 is 201 + 10 = 211, and Snap Octave 8 ends the last block at 7 * 201 + 200 =
  // 1607. Values are compared exactly, so a default or limit has to be declared with the same
  // number as here.
  const struct {
    int number;
    const char* name;
    IParam::EParamType type;
    double defaultValue, min, max;
    const char* label;
  } cases[] = {
      {0, "Volume 1", IParam::kTypeDouble, 50, 0, 200, "%"},
      {1, "Waveform 1", IParam::kTypeEnum, 0, 0, 8, ""},
      {201 + 10, "Attack 2", IParam::kTypeDouble, 10, 0, 9999.9, "ms"},
      {18, "Osc On 1", IParam::kTypeBool, 1, 0, 1, ""},
      {201 + 18, "Osc On 2", IParam::kTypeBool, 0, 0, 1, ""},
      {22, "FM 1", IParam::kTypeBool, 0, 0, 1, ""},
      {30, "Blend 1", IParam::kTypeEnum, 0, 0, 22, ""},
      {2 * 201 + 62, "Rate LFO 2 3", IParam::kTypeDouble, 2, 0.1, 100, ""},
      {2 * 201 + 65, "Retrig LFO 2 3", IParam::kTypeBool, 0, 0, 1, ""},
      {93, "Arp Rate 1", IParam::kTypeDouble, 2, 0.1, 50, ""},
      {98, "Arp Type 1", IParam::kTypeEnum, 0, 0, 7, ""},
      {104, "Gate 5 1", IParam::kTypeDouble, 1, 0, 1, ""},
      {174, "Gate 1", IParam::kTypeDouble, -90, -90, 0, "dB"},
      {3 * 201 + 179, "C# 4", IParam::kTypeDouble, 0, -1, 1, "cents"},
      {1607, "Snap Octave 8", IParam::kTypeBool, 1, 0, 1, ""},
      {2211, "PB Range", IParam::kTypeDouble, 2, 0, 24, "st"},
      {2218, "EQ Mix", IParam::kTypeDouble, 100, 0, 100, "%"},
      {2269, "Reverb Tab", IParam::kTypeBool, 0, 0, 1, "Mode"},
  };
  const Effect effect;
  for (const auto& expected : cases) {
    const IParam& param = *effect.GetParam(expected.number);
    EXPECT_STREQ(param.GetName(), expected.name) << expected.number;
    EXPECT_EQ(param.Type(), expected.type) << expected.name;
    EXPECT_EQ(param.GetDefault(), expected.defaultValue) << expected.name;
    EXPECT_EQ(param.GetMin(), expected.min) << expected.name;
    EXPECT_EQ(param.GetMax(), expected.max) << expected.name;
    EXPECT_STREQ(param.GetLabel(), expected.label) << expected.name;
  }
  // No parameter of the eight blocks can be automated, nor can PB Range at 2211, though EQ Mix at
  // 2218 can.
  const auto isHeard = [](int i) { return i == 2200 || (i >= 2203 && i <= 2210) || (i >= 2214 && i < 2270); };
  for (int i = 0; i < 2270; ++i) {
    const IParam& param = *effect.GetParam(i);
    if (param.Type() == IParam::kTypeNone) continue;
    EXPECT_EQ(param.GetCanAutomate(), isHeard(i)) << param.GetName();
  }
  int nameless = 0;
  for (int i = 0; i < kNumEffectParams; ++i) {
    // The numbers from 8 * 201 = 1608 up to 2199 are a gap of 592, and 80 more follow from 2270,
    // together 672. The total catches a changed kNumEffectParams, which the loop alone would
    // follow without complaint.
    const bool isUnused = (i >= 1608 && i < 2200) || i >= 2270;
    EXPECT_EQ(effect.GetParam(i)->Type() == IParam::kTypeNone, isUnused) << i;
    nameless += isUnused;
  }
  EXPECT_EQ(nameless, 672);
}

}  // namespace
