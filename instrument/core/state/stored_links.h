#pragma once

#include "instrument/links/link_tables.h"

// Which links lie where in a saved sound.

// What a player moves, in this order towards blocks.
inline constexpr int kPlayerSources[] = {LinkSource::kModWheel, LinkSource::kPitchBend, LinkSource::kVelocity,
                                         LinkSource::kAftertouch, LinkSource::kKeytrack};

// Links for which older versions have no place, in the order in which they are stored: from the arpeggiator's
// lanes 0 to 2 to the parameters of its block, and from sources 5 to 14 to the arpeggiator's random amounts.
struct MoreLinks {
  static constexpr int kSources = 15;
  static constexpr bool Has(int source, int slot) {
    const bool isRandom = slot >= kBlockDestinations - 4;
    return slot >= 0 && slot < kBlockDestinations &&
           (source >= 0 && source < 3 ? !isRandom : source >= 5 && source < kSources && isRandom);
  }
  template <class Links>
  static auto& Amount(Links& links, int source, int slot) {
    return source < 3 ? links.mArpLinks[source][slot] : links.mPerfLinks[source][slot];
  }
};
