#pragma once

#include "instrument/synth/velmora_dsp.h"

namespace velmora_fx {

template <class Sample>
class VelmoraFXDSP;

// One layer of the effect: a block of the instrument that is told the effect's numbers. Most of them mean the
// same. Layers don't feed each other.
template <>
class VelmoraFXDSP<double> {
 public:
  explicit VelmoraFXDSP(VelmoraDSP<double>& block);

  void SetParam(int param, double value);  // a BlockParam, or a global one that layers follow
  bool IsOn() const { return mIsOn; }
  bool IsSolo() const { return mIsSolo; }
  // Sounds that are quieter are cut off; 0 for none.
  float Gate() const { return mGate; }

 private:
  void SendArpRate();

  VelmoraDSP<double>& mBlock;
  bool mIsOn = true, mIsSolo = false, mHasEffects = false;
  double mGateLevel = -90;  // dB
  float mGate = 0;
  double mArpRate = 2;
  bool mArpSyncs = true;
};

}  // namespace velmora_fx
