#include "instrument/sequencer/band_level.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "instrument/sequencer/plan.h"

namespace velmora_seq {
namespace {

constexpr int kSoftest = 24;       // decibels, which are the steps
constexpr double kRoom = 1 / 1.2;  // for a single note; the peaks of many add up as their square root
constexpr double kDigit = 0.0011;  // so much is lost where a level is kept as a number with few digits

double Step(int decibels) {
  return std::pow(10, -decibels / 20.0);
}

}  // namespace

int MostNotesAtOnce(const Project& song, int rows) {
  std::vector<std::pair<double, int>> changes;  // those that end go in front
  for (const Span& span : Compile(song, true).spans) {
    if (!(rows >> span.track & 1)) continue;
    changes.emplace_back(span.on, 1);
    changes.emplace_back(span.off, -1);
  }
  std::sort(changes.begin(), changes.end());
  int now = 0, most = 0;
  for (const auto& [beat, change] : changes) most = std::max(most, now += change);
  return most;
}

double BandLevel(int notes) {
  const double decibels = 20 * std::log10(std::sqrt(std::max(notes, 1)) / kRoom);
  return Step(std::min(static_cast<int>(std::ceil(decibels)), kSoftest));
}

bool IsBandLevel(double level) {
  for (int step = 0; step <= kSoftest; ++step)
    if (std::fabs(level - Step(step)) < kDigit) return true;
  return false;
}

}  // namespace velmora_seq
