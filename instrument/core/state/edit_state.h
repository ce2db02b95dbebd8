#pragma once

#include <atomic>
#include <map>
#include <thread>

#include "instrument/core/state/history.h"
#include "instrument/sequencer/links.h"
#include "support/sample_buffer.h"

// What is remembered of the edits that go on, until they are steps of the history. [UI thread]
struct EditState {
  // The thread that edits. A host turns parameters on a thread of its own; what follows from that for the
  // history and the song waits for the next idle tick.
  std::atomic<std::thread::id> thread = std::this_thread::get_id();
  bool IsHere() const { return thread.load(std::memory_order_relaxed) == std::this_thread::get_id(); }
  void BeHere() { thread.store(std::this_thread::get_id(), std::memory_order_relaxed); }

  History history;

  int open = 0;             // edits within each other
  bool isRecorded = false;  // the outermost one
  // The sound as it began and as it ended. Their memory stays, since edits can follow each other quickly.
  const std::unique_ptr<SoundRecord> before = std::make_unique<SoundRecord>(),
                                     after = std::make_unique<SoundRecord>();
  std::map<int, double> params;  // those that were touched since, with their old values
  bool wasModified = false;
  int draggedParam = -1;  // whose gesture is open

  std::vector<ParamChange> loose;  // outside of any edit: the parameter that changes, and who follows it

  // Commits of the song: within an edit, and while its own editor is at work. What is played into the song is
  // one step with the knobs that were recorded, however often they were let go.
  std::shared_ptr<velmora_seq::ProjectEdit> song, waitingSong;
  std::vector<ParamChange> waitingParams;
  bool joinsWaiting = false;         // the knob that was let go has brought its curve
  std::optional<SongTiming> timing;  // before the edit that goes on, if it brings its own
  // As a step keeps it, with all that the last one has already. Null when nothing has changed.
  std::shared_ptr<const velmora_seq::KeptEdit> Keep(std::shared_ptr<velmora_seq::ProjectEdit> edit);
  std::shared_ptr<const velmora_seq::KeptEdit> lastSong;

  // What blocks played before the last step that gave them other samples, and before the one that goes on. So
  // taking it back, or doing it again, needn't wait for long files.
  using Samples = std::map<int, std::shared_ptr<const SampleBuffer>>;
  Samples replaced, replacing;
  void KeepReplaced() {
    if (!replacing.empty()) replaced = std::exchange(replacing, {});
  }

  velmora_seq::BlockTies ties;  // as the song's links know them

  uint32_t heard = 0;  // the blocks that were heard by themselves before the parameter changed, bit by bit
  // The sends that blocks have lost by becoming modulators, with what they were.
  std::map<int, double> lostSends;

  bool applying = false;  // a step is taken back or done again
};
