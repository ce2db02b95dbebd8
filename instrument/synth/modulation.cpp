/*
 * Sums up what the links send to a destination. The constructor sorts the links so that those of
 * one destination lie side by side, with mFirst telling where they begin. BeginPiece adds up the
 * shared sources once per piece; Sum then starts from that result and adds the remaining sources,
 * so BeginPiece has to come first. A sum stays a single number until a source with a row meets a
 * destination that follows frames.
 */
#include "instrument/synth/modulation.h"

#include <algorithm>
#include <cmath>

#include "instrument/numbers/block_params.h"

using P = BlockParam;

bool Modulation::FollowsFrames(int destination) {
  switch (destination) {
    case P::kVolume:
    case P::kTune:
    case P::kFine:
    case P::kOctave:
    case P::kPulseWidth:
    case P::kSustain:
    case P::kGlissando:
    case P::kPan:
    case P::kPhase:
    case P::kVelSens:
    case P::kCutoff:
    case P::kResonance:
    case P::kFilterEnvAmount:
    case P::kFilterVelocity:
    case P::kFilterKeyTrack:
    case P::kFilterSustain:
    case P::kBlendGain:
    case P::kDFMGain:
    case P::kAFMGain:
    case P::kAMGain:
    case P::kLfoStartPhase:
    case P::kLfoStartPhase + 1:
    case P::kLfoStartPhase + 2:
    case P::kLfoStartPhase + 3:
      return true;
    default:
      return false;
  }
}

Modulation::Modulation(std::span<const ModLink> links) {
  for (const ModLink& link : links) {
    const bool exists = link.source >= 0 && link.source < ModSource::kCount && link.destination >= 0 &&
                        link.destination < kDestinations;
    if (exists && std::fabs(link.amount) > kLeastAmount) mLinks.push_back(link);
  }
  std::stable_sort(mLinks.begin(), mLinks.end(),
                   [](const ModLink& a, const ModLink& b) { return a.destination < b.destination; });
  for (const ModLink& link : mLinks) {
    // Counts go one place further on, and the loop below makes them beginnings: two links to 0 and
    // one to 2 give 0, 2, 0, 1, then 0, 2, 2, 3. There mFirst[d + 1] is still the bare count when
    // it is tested.
    ++mFirst[link.destination + 1];
    mUsed |= ModSource::Bit(link.source);
  }
  for (int d = 0; d < kDestinations; ++d) {
    if (mFirst[d + 1]) mDestinations.push_back(d);
    mFirst[d + 1] += mFirst[d];
  }
  mRows.resize(mDestinations.size());
}

ModValue Modulation::Add(int destination, const ModSources& sources, uint32_t take, ModValue sum, Row& row,
                         int n) const {
  const RowMath& math = Rows();
  const bool follows = FollowsFrames(destination);
  for (const ModLink& link : To(destination)) {
    if (!(take >> link.source & 1)) continue;
    const ModValue& source = sources[link.source];
    const float amount = link.amount * ModSource::Factor(link.source);
    if (source.row && follows) {
      if (!sum.row) math.Fill(row, sum.value, n);
      // The sum may lie in the row that BeginPiece filled; it is copied before anything is added,
      // so that the shared result stays as it was.
      if (sum.row && sum.row != row.v) math.Copy(row, sum.row, n);
      math.AddScaled(row, source.row, amount, n);
      sum = {0, row};
    } else {
      // One value stands for the whole piece, that of its middle frame.
      const float value = amount * source.At(n / 2);
      if (sum.row && sum.row != row.v) math.Copy(row, sum.row, n), sum.row = row;
      if (sum.row) {
        math.AddConstant(row, value, n);
      } else {
        sum.value += value;
      }
    }
  }
  return sum;
}

void Modulation::BeginPiece(const ModSources& sources, uint32_t shared, int n) {
  mShared = shared;
  for (size_t i = 0; i < mDestinations.size(); ++i) {
    const int d = mDestinations[i];
    mSums[d] = Add(d, sources, shared, {}, mRows[i], n);
  }
}

ModValue Modulation::Sum(int destination, const ModSources& own, Row& row, int first, int n) const {
  // ~mShared takes just the sources that BeginPiece left out, so no link counts twice. The shared
  // sum is read from frame `first` on, the own sources from the start of their rows.
  return Add(destination, own, ~mShared, mSums[destination].From(first), row, n);
}
