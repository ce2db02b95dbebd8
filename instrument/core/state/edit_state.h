#pragma once

#include <map>

#include "instrument/core/state/history.h"
#include "instrument/sequencer/links.h"
#include "support/sample_buffer.h"

// What is remembered of the edits that go on, until they are steps of the history. [UI thread]
struct EditState {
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

  // Commits of the song: within an edit, and while its own editor is at work.
  std::shared_ptr<velmora_seq::ProjectEdit> song, waitingSong;

  // What blocks played before the last step that gave them other samples, and before the one that goes on. So
  // taking it back, or doing it again, needn't wait for long files.
  using Samples = std::map<int, std::shared_ptr<const SampleBuffer>>;
  Samples replaced, replacing;
  void KeepReplaced() {
    if (!replacing.empty()) replaced = std::exchange(replacing, {});
  }

  velmora_seq::BlockTies ties;  // as the song's links know them

  bool applying = false;  // a step is taken back or done again
};
