#pragma once

#include <algorithm>
#include <vector>

#include "instrument/sequencer/clip_edits.h"

namespace editor {

// The clips that are chosen, in the order in which they were. One of them has the focus: it shows its
// buttons, and what acts on a single clip acts on it. By identity, so it outlives sorting, splitting and
// undo.
class SongSelection {
 public:
  const std::vector<uint32_t>& Clips() const { return mClips; }
  const velmora_seq::ClipSet& Set() const { return mSet; }
  uint32_t Focused() const { return mFocused; }  // 0 for none
  bool IsEmpty() const { return mClips.empty(); }
  bool Has(uint32_t clip) const { return mSet.contains(clip); }

  void Clear() { Choose({}); }
  // These alone, the first one with the focus.
  void Choose(std::vector<uint32_t> clips) {
    mTake = {};
    mSet = {clips.begin(), clips.end()};
    mClips = std::move(clips);
    mFocused = mClips.empty() ? 0 : mClips.front();
  }
  // The clips that a take went to. Until somebody chooses anew, "Delete" means what was played there.
  void ChooseTake(std::vector<uint32_t> clips, velmora_seq::Take take) {
    Choose(std::move(clips));
    mTake = std::move(take);
  }
  const velmora_seq::Take& Taken() const { return mTake; }  // since 0 when whole clips are meant
  void Add(uint32_t clip) {
    mTake = {};
    if (mSet.insert(clip).second) mClips.push_back(clip);
    mFocused = clip;
  }
  // The last one of the others gets the focus.
  void Remove(uint32_t clip) {
    if (mSet.erase(clip) == 0) return;
    mTake = {};
    std::erase(mClips, clip);
    if (mFocused == clip) mFocused = mClips.empty() ? 0 : mClips.back();
  }
  // What is gone from the song is no longer chosen.
  void Keep(const velmora_seq::ClipSet& existing) {
    std::erase_if(mClips, [&](uint32_t clip) { return !existing.contains(clip); });
    if (mClips.size() == mSet.size()) return;
    mSet = {mClips.begin(), mClips.end()};
    if (!mSet.contains(mFocused)) mFocused = mClips.empty() ? 0 : mClips.front();
  }

 private:
  std::vector<uint32_t> mClips;
  velmora_seq::ClipSet mSet;
  uint32_t mFocused = 0;
  velmora_seq::Take mTake;
};

}  // namespace editor
