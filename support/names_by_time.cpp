/*
 * Puts the local time into file names and turns such names round for a list. TimeFirst lets
 * WithMoment rewrite microphone names into the same pattern first, so one search serves both
 * kinds. The first match decides; a name without one is not rearranged.
 */
#include "support/names_by_time.h"

#include <algorithm>
#include <ctime>

namespace {

constexpr std::string_view kPattern = "00000000_000000";  // year, month, day; hour, minute, second
constexpr const char* kMonths[] = {"Jan", "Feb", "Mar", "Apr", "May", "Jun",
                                   "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};

bool IsMoment(std::string_view text) {
  // A 0 in the pattern takes any digit, and the underscore only itself. A text of another length
  // is unequal too.
  return std::equal(kPattern.begin(), kPattern.end(), text.begin(), text.end(),
                    [](char wanted, char c) { return wanted == '0' ? c >= '0' && c <= '9' : c == wanted; });
}

std::string MomentOf(std::time_t time) {
  std::tm local{};
  localtime_r(&time, &local);
  char moment[32];
  std::strftime(moment, sizeof moment, "%Y%m%d_%H%M%S", &local);
  return moment;
}

// Takes of the microphone count microseconds instead, and which one it was since the program began.
std::string WithMoment(const std::string& name) {
  constexpr std::string_view kStart = "Mic_SC_";
  constexpr size_t kDigits = 16;
  const size_t end = kStart.size() + kDigits;
  if (!name.starts_with(kStart) || name.size() <= end || name[end] != '_') return name;
  const std::string count = name.substr(kStart.size(), kDigits);
  if (!std::all_of(count.begin(), count.end(), [](char c) { return c >= '0' && c <= '9'; })) return name;
  // In UTC, "Mic_SC_1700000000000000_2" becomes "Mic_SC_20231114_221320 2", which TimeFirst shows
  // as "14 Nov 2023, 22:13:20 (Mic SC 2)". Sixteen digits always fit a long long.
  return std::string(kStart) + MomentOf(std::stoll(count) / 1'000'000) + " " + name.substr(end + 1);
}

}  // namespace

std::string NameByTime(std::string_view start, std::string_view ending) {
  return std::string(start) + MomentOf(std::time(nullptr)) + std::string(ending);
}

std::string TimeFirst(const std::string& file) {
  const std::string name = WithMoment(file);
  for (size_t at = 0; at + kPattern.size() <= name.size(); ++at) {
    const std::string moment = name.substr(at, kPattern.size());
    if (!IsMoment(moment)) continue;
    const int month = std::stoi(moment.substr(4, 2)), day = std::stoi(moment.substr(6, 2));
    // Digits alone don't make a date, and the month is about to be an index into twelve names.
    if (month < 1 || month > 12 || day < 1 || day > 31) return name;
    std::string rest = name.substr(0, at), end = name.substr(at + kPattern.size());
    while (rest.ends_with('_')) rest.pop_back();
    std::replace(rest.begin(), rest.end(), '_', ' ');
    return std::to_string(day) + " " + kMonths[month - 1] + " " + moment.substr(0, 4) + ", " +
           moment.substr(9, 2) + ":" + moment.substr(11, 2) + ":" + moment.substr(13, 2) + " (" + rest + end +
           ")";
  }
  return name;
}
