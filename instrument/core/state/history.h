#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <variant>
#include <vector>

#include "instrument/core/state/sound_record.h"
#include "instrument/sequencer/kept_song.h"

// What changed between two states of a sound, small enough to be kept by the hundreds.

struct ParamChange {
  int paramIdx;
  double before, after;  // plain values
};
struct SampleChange {
  int block;
  SampleSource before, after;
};
// Eight bytes of the link tables.
struct LinkChange {
  int place;
  uint64_t before, after;
};
// A value of SoundDetails or SoundKeys: the `place`th that ForEachValue meets there.
struct DetailChange {
  using Value = std::variant<bool, int, float, std::string, std::vector<int>, FXStages, WaveRecord>;
  int place;
  Value before, after;
};

// Tempo and meter change on their own, and no step brings them back but one that came with a whole song.
struct SongTiming {
  double tempo = 120;
  int meterNum = 4, meterDen = 4;
  bool operator==(const SongTiming&) const = default;
};
struct TimingChange {
  SongTiming before, after;

  // Somebody may have set another one since. The step that is taken now leads back to it, and what it doesn't
  // change stays.
  void Replace(const SongTiming& now, bool forwards);
};

struct ParamHistoryStep {
  std::vector<ParamChange> paramChanges;
  std::vector<SampleChange> sampleChanges;
  std::vector<LinkChange> linkChanges;
  std::vector<DetailChange> detailChanges;
  std::shared_ptr<const velmora_seq::KeptEdit> song;  // null for none
  std::optional<TimingChange> timing;

  bool Empty() const;
};

// All differences but those of the song.
ParamHistoryStep Difference(const SoundRecord& before, const SoundRecord& after);
inline constexpr double kSameValue = 1e-12;  // parameter values that are closer count as equal

// The links, and all that SoundDetails and SoundKeys hold, after a step or before it.
void ApplyLinkChanges(const std::vector<LinkChange>& changes, bool forwards, LinkTables& links);
void ApplyDetailChanges(const std::vector<DetailChange>& changes, bool forwards, SoundDetails& details,
                        SoundKeys& keys);

// The steps that can be undone and done again. [UI thread]
class History {
 public:
  static constexpr size_t kMostSteps = 256;
  static constexpr int64_t kMergeTime = 400'000'000;  // nanoseconds

  void Push(ParamHistoryStep step);
  // A change outside of any edit, with those that follow from it: what a wheel or a key does to one knob in a
  // short time is one step.
  void PushLoose(std::vector<ParamChange> changes, int64_t now);
  void Clear();

  bool CanUndo() const { return !mUndo.empty(); }
  bool CanRedo() const { return !mRedo.empty(); }
  // The step to be taken back, or done again; from then on it waits on the other side. Null when there is
  // none.
  ParamHistoryStep* Undo() { return Move(mUndo, mRedo); }
  ParamHistoryStep* Redo() { return Move(mRedo, mUndo); }

 private:
  using Steps = std::vector<std::unique_ptr<ParamHistoryStep>>;
  ParamHistoryStep* Move(Steps& from, Steps& to);

  Steps mUndo, mRedo;  // the last one is the next
  int mLooseParam = -1;
  int64_t mLooseTime = 0;
};
