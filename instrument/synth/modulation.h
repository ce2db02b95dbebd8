#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "instrument/numbers/mod_source.h"
#include "instrument/synth/mod_value.h"

using ModSources = std::array<ModValue, ModSource::kCount>;

struct ModLink {
  int source = 0;       // ModSource
  int destination = 0;  // a parameter of the block
  float amount = 0;     // -1 to 1
};

// The links of one block, as a finished list with the room that its sums need. Made outside the audio thread
// and handed over whole.
class Modulation {
 public:
  // A block's 219 parameters, then its arpeggiator's four random amounts.
  static constexpr int kDestinations = 223;
  static constexpr float kLeastAmount = 1e-6f;

  Modulation() : Modulation(std::span<const ModLink>{}) {}
  // Links without a source, a destination or an amount are left out.
  explicit Modulation(std::span<const ModLink> links);

  bool Uses(int source) const { return mUsed >> source & 1; }
  uint32_t Used() const { return mUsed; }  // a bit for each source
  bool Empty() const { return mLinks.empty(); }
  std::span<const int> Destinations() const { return mDestinations; }  // those that are linked
  bool Links(int destination) const { return mFirst[destination] < mFirst[destination + 1]; }
  std::span<const ModLink> To(int destination) const {
    return {mLinks.data() + mFirst[destination], mLinks.data() + mFirst[destination + 1]};
  }

  // [audio thread] Sums up the sources in `shared` (one bit each), which are the same for all voices.
  void BeginPiece(const ModSources& sources, uint32_t shared, int n);
  // What a destination receives from them: a row where it is followed frame by frame, else one number.
  const ModValue& Shared(int destination) const { return mSums[destination]; }
  // The same with a voice's own sources, for n frames from `first` on; theirs begin with the stretch.
  ModValue Sum(int destination, const ModSources& own, Row& row, int first, int n) const;

  // Some destinations follow their sources with every frame, the others once per piece.
  static bool FollowsFrames(int destination);

  // What it receives from all sources, without any of the above.
  ModValue Total(int destination, const ModSources& sources, Row& row, int n) const {
    return Add(destination, sources, ~0u, {}, row, n);
  }

  std::unique_ptr<Modulation> spentBefore;  // for LiveModulation: another one to be freed

 private:
  ModValue Add(int destination, const ModSources& sources, uint32_t take, ModValue sum, Row& row,
               int n) const;

  std::vector<ModLink> mLinks;                       // by destination
  std::array<uint16_t, kDestinations + 1> mFirst{};  // of each destination
  std::vector<int> mDestinations;                    // those that are linked
  std::vector<Row> mRows;                            // one for each of them
  std::array<ModValue, kDestinations> mSums{};
  uint32_t mUsed = 0, mShared = 0;
};
