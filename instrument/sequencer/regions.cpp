/*
 * Keeps a song's regions sorted by start, and turns typed bar counts into lengths. Regions are
 * addressed by index, which shifts for those behind when one is inserted or erased, so an older
 * index may then mean another region.
 */
#include "instrument/sequencer/regions.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "instrument/sequencer/clips.h"
#include "instrument/sequencer/limits.h"
#include "support/text.h"

namespace velmora_seq {
namespace {

constexpr int kMostBars = 128;

// Ends at the latest one number beyond the count of regions; with R1 and R3 taken it gives R2.
std::string FreeRegionName(const Project& song) {
  for (int number = 1;; ++number) {
    const std::string name = "R" + std::to_string(number);
    if (std::none_of(song.regions.begin(), song.regions.end(),
                     [&](const Region& region) { return region.name == name; }))
      return name;
  }
}

bool HasRegion(const Project& song, int region) {
  return region >= 0 && region < static_cast<int>(song.regions.size());
}

}  // namespace

int AddRegion(Project& song, float start, float end) {
  end = std::min(end, song.length);
  // The negated test turns away NaN as well, which would break the order that the search below
  // relies on.
  if (!(start >= 0 && start < end) || song.regions.size() >= kMaxRegions) return -1;
  // Among equal starts the new region comes last.
  const auto behind = std::upper_bound(song.regions.begin(), song.regions.end(), start,
                                       [](float beat, const Region& region) { return beat < region.start; });
  // Taken before the insertion, which makes the iterator invalid.
  const int index = static_cast<int>(behind - song.regions.begin());
  song.regions.insert(behind, {start, end, FreeRegionName(song), NewIdentity()});
  return index;
}

bool NameRegion(Project& song, int region, std::string_view name) {
  name = CutUtf8(Trim(name), kMaxNameBytes);
  if (name.empty() || !HasRegion(song, region)) return false;
  song.regions[region].name = name;
  return true;
}

void RemoveRegion(Project& song, int region) {
  if (HasRegion(song, region)) song.regions.erase(song.regions.begin() + region);
}

int BarsFromText(std::string_view text) {
  std::string_view rest;
  const auto bars = ReadInteger(Trim(text), &rest);
  return bars && rest.empty() && *bars >= 1 && *bars <= kMostBars ? *bars : 0;
}

float LengthOfBars(const Project& song, int bars) {
  const double bar = song.BeatsPerBar();
  // At least one bar, even where that exceeds the limit. With a limit of 100 beats and bars of 3,
  // 40 bars become 33, or 99 beats.
  const double most = std::max(std::floor(kMaxSongLength / bar), 1.0);
  return static_cast<float>(std::min(bars * bar, most * bar));
}

}  // namespace velmora_seq
