#pragma once

#include <algorithm>
#include <array>
#include <vector>

#include "instrument/links/link_model.h"
#include "instrument/numbers/param_ids.h"

// "M.Cutoff", "M.Reso" and the macros, with everything that moves them, and what else links may follow.
// Blocks and pedals read it all from here.
class MasterValues {
 public:
  static constexpr int kFirst = GlobalParam::kMasterCutoff, kCount = 10;  // parameters side by side
  static constexpr double kSeconds = 0.02;                                // a knob needs for 63 % of its way

  struct Sources {
    std::array<double, 7> performance{};
    std::array<double, kNumBlocks> outputs{};              // levels of the blocks
    std::array<std::array<double, 4>, kNumBlocks> lfos{};  // of each block
    std::array<std::array<double, 4>, kNumBlocks> arps{};  // likewise: length, note, velocity, pulse
  };
  // As it was from one frame of the slice on.
  struct Moment {
    int frame = 0;
    std::array<double, kCount> values{};  // -1 to 1
    Sources sources;

    double Value(int param) const { return values[param - kFirst]; }
    double Macro(int macro) const { return Value(GlobalParam::kMacro + macro); }
  };

  void SetKnob(int param, double value) { mKnobs[param - kFirst].target = value; }
  // The knobs are where they were turned to.
  void Arrive();
  void BeginSlice();
  bool IsMoving() const {  // a knob is on its way
    return std::any_of(mKnobs.begin(), mKnobs.end(), [](const Knob& k) { return k.value != k.target; });
  }
  void Move(const Sources& sources, int frames, double sampleRate);

  const Moment& Now() const { return mMoments[mCount - 1]; }
  // Of the slice that was rendered last.
  const Moment& At(int frame) const;

  std::vector<Link> links;  // those that lead here; to be swapped

 private:
  struct Knob {
    double value = 0, target = 0;
  };
  double Sum(int param, const Moment& now) const;

  std::array<Knob, kCount> mKnobs;
  std::array<Moment, 10> mMoments{};  // a slice has at most 9 pieces
  int mCount = 1, mFrame = 0;
};
