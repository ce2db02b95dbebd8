/*
 * Works out the master values of a slice, piece by piece. BeginSlice carries the last moment over
 * to frame 0; then Move stores the sources for a piece, turns the knobs further and adds the
 * links, and At finds the moment that holds at a frame.
 */
#include "instrument/links/master_values.h"

#include <algorithm>
#include <cmath>

void MasterValues::Arrive() {
  for (Knob& knob : mKnobs) knob.value = knob.target;
}

void MasterValues::BeginSlice() {
  mMoments[0] = Now();
  mMoments[0].frame = 0;
  mCount = 1;
  mFrame = 0;
}

void MasterValues::Move(const Sources& sources, int frames, double sampleRate) {
  const Moment& before = Now();
  // The first piece writes over the moment carried over. Later ones start as a copy, because Sum
  // may read macros that this pass hasn't reached yet.
  if (mFrame > 0 && mCount < static_cast<int>(mMoments.size())) mMoments[mCount++] = before;
  Moment& now = mMoments[mCount - 1];
  now.frame = mFrame;
  now.sources = sources;
  mFrame += frames;

  // The share of the remaining way: 960 frames at 48000 Hz are 0.02 s, which gives 1 - 1/e, about
  // 0.63.
  const double part = IsMoving() ? -std::expm1(-frames / (kSeconds * sampleRate)) : 0;
  // Macros first: the others may follow them.
  for (int i = kCount - 1; i >= 0; --i) {
    Knob& knob = mKnobs[i];
    const double way = knob.target - knob.value;
    // Snaps to the target at the end, so that IsMoving becomes false.
    knob.value = std::fabs(way) < 1e-5 ? knob.target : knob.value + part * way;
    now.values[i] = std::clamp(knob.value + Sum(kFirst + i, now), -1.0, 1.0);
  }
}

const MasterValues::Moment& MasterValues::At(int frame) const {
  int i = mCount - 1;
  while (i > 0 && mMoments[i].frame > frame) --i;
  return mMoments[i];
}

double MasterValues::Sum(int param, const Moment& now) const {
  constexpr double kRange = 2;  // of all these parameters
  const Sources& sources = now.sources;
  double sum = 0;
  for (const Link& link : links) {
    if (link.param != param) continue;
    const int i = link.source.index;
    switch (link.source.kind) {
      case LinkSource::kMacro:
        if (param != GlobalParam::kMacro + i) sum += link.amount * now.Macro(i) * kRange;
        break;
      case LinkSource::kPerformance:
        sum +=
            link.amount * kRange *
            (i < kFirstOutputSource ? sources.performance[i] : 10 * sources.outputs[i - kFirstOutputSource]);
        break;
      case LinkSource::kLfo:
      case LinkSource::kArp: {
        // An LFO swings to both sides of a macro already.
        const auto& blocks = link.source.kind == LinkSource::kLfo ? sources.lfos : sources.arps;
        sum += link.amount * blocks[link.source.block][i] * (param >= GlobalParam::kMacro ? 1 : kRange);
        break;
      }
    }
  }
  return sum;
}
