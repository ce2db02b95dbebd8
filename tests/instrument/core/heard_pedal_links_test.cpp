// What can be linked is heard, on the pedals too: each of their knobs, moved by a macro.

#include <gtest/gtest.h>

#include <cmath>

#include "instrument/core/velmora.h"
#include "instrument/effects/slots.h"
#include "instrument/links/link_model.h"
#include "instrument/numbers/param_ids.h"

namespace {

using namespace iplug;

// A chord through one pedal, with its knob moved by that much.
std::vector<double> Played(int kind, int param, double amount) {
  Velmora velmora{InstanceInfo{}};
  velmora.OnReset();
  const auto set = [&](int number, double value) {
    // The instrument takes values from 0 to 1 here, so plain ones are converted by the parameter's
    // own range.
    velmora.SendParameterValueFromUI(number, velmora.GetParam(number)->ToNormalized(value));
  };
  velmora.SetFXStages({{kind}});
  set(BlockParamIndex(0, BlockParam::kWaveform), 2);
  set(FXSendParamNumber(kind, 0), 1);
  // A pedal's knobs end where the next pedal's begin, so the last kind needs a start for the one
  // after it too. From the middle, a link can move a knob either way.
  for (int knob = GetFXEffectParamStart(kind); knob < GetFXEffectParamStart(kind + 1); ++knob)
    velmora.SendParameterValueFromUI(knob, kind == 0 ? 0.7 : 0.5);
  velmora.SetLink(LinkSource::Macro(0), param, amount);
  set(GlobalParam::kMacro, 1);
  std::vector<double> sound, silence(512), left(512), right(512);
  double *in[] = {silence.data(), silence.data()}, *out[] = {left.data(), right.data()};
  // Of 120 blocks, 20 pass before the chord, 40 hold it and 60 follow its release, so that echoes
  // and reverbs are heard as they fade.
  for (int i = 0; i < 120; ++i) {
    if (i == 20) {
      for (const int key : {40, 52, 59}) velmora.SendMidiMsgFromUI(IMidiMsg::NoteOn(key, 110));
    }
    if (i == 60) {
      for (const int key : {40, 52, 59}) velmora.SendMidiMsgFromUI(IMidiMsg::NoteOff(key));
    }
    velmora.AppProcess(in, out, 512);
    sound.insert(sound.end(), left.begin(), left.end());
    sound.insert(sound.end(), right.begin(), right.end());
  }
  return sound;
}

TEST(HeardPedalLinks, EveryKnobThatTakesOneFollowsIt) {
  const LinkModel links;
  for (int kind = 0; kind < kFXKinds; ++kind) {
    for (int param = GetFXEffectParamStart(kind); param < GetFXEffectParamStart(kind + 1); ++param) {
      if (!links.CanLink(LinkSource::Macro(0), param)) continue;
      const std::vector<double> still = Played(kind, param, 0);
      double difference = 0;
      // A knob may change little in one direction, so both are tried and the larger difference
      // counts.
      for (const double amount : {0.6, -0.6}) {
        const std::vector<double> moved = Played(kind, param, amount);
        for (size_t i = 0; i < still.size(); ++i)
          difference = std::max(difference, std::fabs(still[i] - moved[i]));
      }
      EXPECT_GT(difference, 1e-4) << "pedal " << kind << ", parameter " << param;
    }
  }
}

}  // namespace
