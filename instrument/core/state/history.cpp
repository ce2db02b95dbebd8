/*
 * Finds what differs between two states of a sound, applies such differences in either direction,
 * and keeps them as steps to undo and redo. Difference() stores both values of whatever changed,
 * so one step serves both ways. Details are stored by their place in the walk of ForEachValue, so
 * finding and applying have to walk in the same order. History moves a step between its two stacks
 * and hands it out; applying it is left to the caller.
 */
#include "instrument/core/state/history.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <type_traits>

#include "instrument/numbers/param_ids.h"

namespace {

constexpr size_t kWord = sizeof(uint64_t);
// The tables are compared and copied as raw bytes, eight at a time. A size that isn't a multiple
// of eight would leave a rest that no step notices.
static_assert(std::is_trivially_copyable_v<LinkTables> && sizeof(LinkTables) % kWord == 0);

uint64_t WordAt(const LinkTables& links, size_t place) {
  uint64_t word;
  std::memcpy(&word, reinterpret_cast<const char*>(&links) + place * kWord, kWord);
  return word;
}

std::vector<DetailChange> DetailChanges(const SoundRecord& before, const SoundRecord& after) {
  std::vector<DetailChange> changes;
  int place = 0;
  // Equal values are counted too, since the place is all that tells ApplyDetailChanges() where a
  // change belongs.
  const auto compare = [&](const auto& from, const auto& to) {
    if (from != to) changes.push_back({place, from, to});
    ++place;
  };
  ForEachValue(compare, before.details, after.details);
  ForEachValue(compare, before.keys, after.keys);
  return changes;
}

}  // namespace

// Say a step took the tempo from 120 to 140, and somebody has set 100 since. Undoing leads to 120
// and stores 100 as `after`, so redoing leads to 100. What differs has to be found first, before
// one side is overwritten.
void TimingChange::Replace(const SongTiming& now, bool forwards) {
  const bool hasTempo = before.tempo != after.tempo;
  const bool hasMeter = before.meterNum != after.meterNum || before.meterDen != after.meterDen;
  SongTiming& next = forwards ? after : before;
  (forwards ? before : after) = now;
  next = {hasTempo ? next.tempo : now.tempo, hasMeter ? next.meterNum : now.meterNum,
          hasMeter ? next.meterDen : now.meterDen};
}

bool ParamHistoryStep::Empty() const {
  return paramChanges.empty() && sampleChanges.empty() && linkChanges.empty() && detailChanges.empty() &&
         !song && !timing;
}

ParamHistoryStep Difference(const SoundRecord& before, const SoundRecord& after) {
  ParamHistoryStep step;
  for (int i = 0; i < kNumParams; ++i) {
    const double from = before.params[i], to = after.params[i];
    if (std::fabs(from - to) >= kSameValue) step.paramChanges.push_back({i, from, to});
  }
  for (int b = 0; b < kNumBlocks; ++b) {
    if (before.samples[b] != after.samples[b]) {
      step.sampleChanges.push_back({b, before.samples[b], after.samples[b]});
    }
  }
  step.detailChanges = DetailChanges(before, after);
  // Links come last because equal tables, compared in one go, end the function here.
  if (std::memcmp(&before.links, &after.links, sizeof(LinkTables)) == 0) return step;
  for (size_t place = 0; place < sizeof(LinkTables) / kWord; ++place) {
    const uint64_t from = WordAt(before.links, place), to = WordAt(after.links, place);
    if (from != to) step.linkChanges.push_back({static_cast<int>(place), from, to});
  }
  return step;
}

void ApplyLinkChanges(const std::vector<LinkChange>& changes, bool forwards, LinkTables& links) {
  for (const LinkChange& change : changes) {
    std::memcpy(reinterpret_cast<char*>(&links) + change.place * kWord,
                forwards ? &change.after : &change.before, kWord);
  }
}

void ApplyDetailChanges(const std::vector<DetailChange>& changes, bool forwards, SoundDetails& details,
                        SoundKeys& keys) {
  int place = 0;
  auto next = changes.begin();
  // The changes are sorted by place, so one pass is enough. With changes at 2 and 5, places 0 and
  // 1 are passed over. std::get throws if the type at a place isn't the stored one.
  const auto apply = [&]<class T>(T& value) {
    if (next == changes.end() || next->place != place++) return;
    value = std::get<T>(forwards ? next->after : next->before);
    ++next;
  };
  ForEachValue(apply, details);
  ForEachValue(apply, keys);
}

// Ends any merging, so PushLoose() has to set mLooseParam after this call and not before.
void History::Push(ParamHistoryStep step) {
  mLooseParam = -1;
  mRedo.clear();
  mUndo.push_back(std::make_unique<ParamHistoryStep>(std::move(step)));
  if (mUndo.size() > kMostSteps) mUndo.erase(mUndo.begin());
}

// `changes` mustn't be empty, as its first one names the knob. Each call renews the time, so turns
// 300 ms apart stay one step however long they go on.
void History::PushLoose(std::vector<ParamChange> changes, int64_t now) {
  const int param = changes[0].paramIdx;
  if (param != mLooseParam || now - mLooseTime >= kMergeTime || mUndo.empty()) {
    Push({.paramChanges = std::move(changes)});
    mLooseParam = param;
  } else {
    std::vector<ParamChange>& last = mUndo.back()->paramChanges;
    for (const ParamChange& change : changes) {
      const auto same = std::find_if(last.begin(), last.end(),
                                     [&](const auto& c) { return c.paramIdx == change.paramIdx; });
      if (same == last.end()) {
        last.push_back(change);
      } else {
        // `before` stays that of the first change: 0.2 to 0.3 and then 0.3 to 0.5 become 0.2 to
        // 0.5.
        same->after = change.after;
      }
    }
    std::erase_if(last, [](const ParamChange& c) { return std::fabs(c.after - c.before) < kSameValue; });
    // The knob is back where it began, so the step goes. Without the reset, the next turn would be
    // merged into an older step.
    if (last.empty()) {
      mUndo.pop_back();
      mLooseParam = -1;
    }
  }
  mLooseTime = now;
}

void History::Clear() {
  mUndo.clear();
  mRedo.clear();
  mLooseParam = -1;
}

// The step itself stays where it is in memory and only its owner changes, so the pointer holds
// until the step is dropped, for instance when Push() clears mRedo.
ParamHistoryStep* History::Move(Steps& from, Steps& to) {
  mLooseParam = -1;
  if (from.empty()) return nullptr;
  to.push_back(std::move(from.back()));
  from.pop_back();
  return to.back().get();
}
