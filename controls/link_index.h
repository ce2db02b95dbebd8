#pragma once

#include <unordered_map>
#include <utility>
#include <vector>

#include "instrument/links/link.h"

namespace controls {

// A product's links, read once after every change, and found by what they move.
class LinkIndex {
 public:
  template <class Read>
  void Follow(uint64_t version, Read&& read) {
    if (std::exchange(mVersion, version) == version) return;
    mLinks = read();
    mTo.clear();
    for (const Link& link : mLinks) mTo[link.param].push_back(link);
  }
  const std::vector<Link>& All() const { return mLinks; }
  const std::vector<Link>& To(int param) const {
    static const std::vector<Link> kNone;
    const auto at = mTo.find(param);
    return at == mTo.end() ? kNone : at->second;
  }

 private:
  std::vector<Link> mLinks;
  std::unordered_map<int, std::vector<Link>> mTo;
  uint64_t mVersion = ~0ull;
};

}  // namespace controls
