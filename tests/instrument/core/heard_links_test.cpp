// What can be linked is heard: each parameter of a block that takes links, moved by a macro. And it goes as
// far as its knob shows.

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <optional>

#include "instrument/core/velmora.h"
#include "instrument/links/link_reach.h"
#include "instrument/links/link_rules.h"
#include "instrument/synth/player.h"

using P = BlockParam;

namespace {

struct Setting {
  int param;
  double value;
};

// Everything that a plain note can have is on.
constexpr Setting kNote[] = {
    {P::kWaveform, 2},      {P::kUnison, 3},           {P::kDetune, 20},
    {P::kWidth, 30},        {P::kRetrigger, 1},        {P::kAttack, 30},
    {P::kDecay, 50},        {P::kRelease, 60},         {P::kGlissando, 100},
    {P::kAlwaysGlide, 1},   {P::kFilterType, 1},       {P::kCutoff, 1000},
    {P::kResonance, 20},    {P::kFilterEnvAmount, 30}, {P::kFilterVelocity, 30},
    {P::kFilterAttack, 30}, {P::kFilterDecay, 50},     {P::kFilterRelease, 60},
    {P::kFXOn, 1},          {P::kFXDrive, 6},          {P::kFXMix, 50},
    {P::kBitDepth, 8},      {P::kRateRedux, 4},        {P::kJitter, 20},
    {P::kAAFilter, 5000},   {P::kCrushMix, 50},        {P::kFXTone, 0.5},
    {P::kVelSens, 20},      {P::kFilterSustain, 50},   {P::kFilterKeyTrack, 20},
};
// The gates and velocities set here stand at 0.5, so a link has room to move them.
constexpr Setting kArp[] = {{P::kArpOn, 1},         {P::kArpRate, 40},      {P::kArpSync, 0},
                            {P::kArpSwing, 20},     {P::kRetrigger, 1},     {P::kVelSens, 100},
                            {P::kArpSteps, 4},      {P::kArpPitch + 4, 7},  {P::kArpGate, 0.5},
                            {P::kArpGate + 1, 0.5}, {P::kArpVelocity, 0.5}, {P::kArpVelocity + 1, 0.5}};

// The arpeggiator's parameters lie in two ranges, and the second has no upper end here: the loops
// below stop at kArpRandom + 4.
bool IsOfArp(int param) {
  return (param >= P::kArpOn && param <= P::kArpKeyStart) || param >= P::kArpRandom;
}
bool IsOfSample(int param) {
  return param >= P::kSampleLoop && param <= P::kSampleLoopShift;
}
bool IsOfRoute(int param) {
  return param == P::kBlend || (param >= P::kBlendGain && param <= P::kAMGain);
}

// Left and right, with the parameter at this value and moved by that much.
std::vector<float> Played(int param, float amount, std::optional<double> value = {}) {
  // A fresh player for each call, so that two calls differ only in their arguments and can be
  // compared sample by sample.
  Player p;
  const auto set = [&](const auto& settings) {
    for (const Setting& s : settings) p.Set(0, s.param, s.value);
  };
  std::vector<ModLink> links{{ModSource::kMacro, param, amount}};
  if (IsOfArp(param)) {
    set(kArp);
  } else if (IsOfSample(param)) {
    std::vector<float> rising(20000);
    // The pitch climbs all along the sample, from about 611 Hz at 0.2 to about 1222 Hz at 0.4, so
    // that a loop moved to another place sounds different.
    for (size_t i = 0; i < rising.size(); ++i) rising[i] = std::sin(1e-5f * i * i);
    p.engine.Block(0).mSample.sampleBuffer.Replace(MakeSampleBuffer(rising, {}, 48000));
    set(std::initializer_list<Setting>{
        {P::kWaveform, 10}, {P::kSampleLoop, 2}, {P::kSampleLoopStart, 0.2}, {P::kSampleLoopEnd, 0.4}});
  } else if (IsOfRoute(param)) {
    // Block 0 is sent into block 1, for kSendTo counts from 1. The three modulations are on unless
    // blending is under test, and blending itself is on only when its gain is: kBlend has to start
    // from off for its link to switch it.
    p.Set(1, P::kOscOn, 1);
    for (const int on : {P::kDFM, P::kAFM, P::kAM})
      p.Set(0, on, param != P::kBlend && param != P::kBlendGain);
    p.Set(0, P::kBlend, param == P::kBlendGain);
    p.Set(0, P::kSendTo, 2);
  } else {
    set(kNote);
    for (int i = 0; i < 4; ++i) {
      // An LFO is heard only through what it moves, so each of the four gets a link to the volume.
      // Otherwise a change to its rate or envelope would leave no trace.
      links.push_back({ModSource::kLfo + i, P::kVolume, 0.3f});
      const std::pair<P::LfoId, double> lfo[] = {
          {P::kLfoRate, 7 + i}, {P::kLfoRetrig, 1},   {P::kLfoEnvAmount, 50}, {P::kLfoAttack, 40},
          {P::kLfoDecay, 50},   {P::kLfoSustain, 50}, {P::kLfoRelease, 50},   {P::kLfoGain, 50}};
      for (const auto& [id, value] : lfo) p.Set(0, P::Lfo(i, id), value);
    }
  }
  // After the general settings, which may hold the same parameter and would overwrite it.
  if (value) p.Set(0, param, *value);
  if (param == P::kPhase) p.Set(0, P::kUnison, 1);  // whose parts spread by the knob alone
  // Half a macro gives half of each macro link: an amount of 0.4 moves the parameter by 0.2 of its
  // reach.
  p.Set(0, GlobalParam::kMacro, 0.5);
  p.Link(0, links);
  p.Play(128);
  p.MakeRoom();
  for (const int block : {0, 1}) {
    p.On(45, 200, block, 3, 90);
    // These two keys come in over the held 45, so that glide and the arpeggiator have several
    // notes to work with. The 4800 frames played after the last key is up hold the releases.
    for (const int key : {52, 57}) p.On(key, 4800, block, key, 90);
    p.Off(45, 9600, block);
    for (const int key : {52, 57}) p.Off(key, 9600, block);
  }
  // A routed parameter is heard in block 1, where block 0 arrives; true turns into that number.
  std::vector<float> sound = p.Play(14400, IsOfRoute(param));
  sound.insert(sound.end(), p.right.begin(), p.right.end());
  return sound;
}

TEST(HeardLinks, EveryParameterThatTakesOneFollowsIt) {
  for (int param = 0; param < P::kArpRandom + 4; ++param) {
    if (!FollowsLinks(param)) continue;
    const std::vector<float> still = Played(param, 0), moved = Played(param, IsOfArp(param) ? 0.8f : 0.4f);
    double difference = 0;
    for (size_t i = 0; i < still.size(); ++i)
      difference = std::max<double>(difference, std::fabs(still[i] - moved[i]));
    EXPECT_GT(difference, 1e-3) << "parameter " << param;
  }
}

// The root of the mean square. Both must be equally long and not empty, which holds for two calls
// of Played with the same parameter.
double Difference(const std::vector<float>& a, const std::vector<float>& b) {
  double sum = 0;
  for (size_t i = 0; i < a.size(); ++i) sum += std::pow(a[i] - b[i], 2);
  return std::sqrt(sum / static_cast<double>(a.size()));
}

// At the end of a link's ring the knob alone would sound the same.
TEST(HeardLinks, AKnobShowsHowFarItsLinksGo) {
  constexpr double kAmount = 0.34, kMacro = 0.5;
  Velmora velmora{iplug::InstanceInfo{}};
  // As in kArp, so that the knob's values mean the same here and in Played. This instrument makes
  // no sound; it only tells values and reaches.
  velmora.GetParam(P::kArpSync)->Set(0);
  for (int param = 0; param < P::kArpRandom + 4; ++param) {
    if (!FollowsLinks(param) || param == P::kSampleLoopShift) continue;  // which is shown in the wave
    // Played moves the parameter by 0.34 through a macro at 0.5, so the link describes the same
    // move as one amount of 0.17.
    const Link link{LinkSource::Macro(0), kVelmoraParams.NumberOf(0, param), kAmount * kMacro};
    iplug::IParam& knob = *velmora.GetParam(link.param);
    knob.SetNormalized(0.4);
    // The knob is read back because a stepped one may not stand at exactly 0.4. With a reach of 1
    // the end would be 0.4 + 0.17 = 0.57.
    const double end = knob.GetNormalized() + link.amount * ReachOf(velmora, link, kVelmoraParams);
    const std::vector<float> moved = Played(param, kAmount, knob.Value());
    const double way = Difference(moved, Played(param, 0, knob.Value()));
    // The sound at the knob's end may miss the linked one by a tenth of what the link changed. The
    // small constant keeps the limit above zero where the link changes almost nothing.
    EXPECT_LT(Difference(moved, Played(param, 0, knob.FromNormalized(end))), 0.1 * way + 1e-5)
        << "parameter " << param << " at " << knob.Value();
  }
}

}  // namespace
