#pragma once

#include <map>

#include "instrument/core/state/history.h"
#include "instrument/sequencer/links.h"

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

  velmora_seq::BlockTies ties;  // as the song's links know them

  bool applying = false;  // a step is taken back or done again
};
