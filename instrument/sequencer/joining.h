#pragma once

#include <vector>

#include "instrument/sequencer/project.h"

// Several notes or clips become one.
namespace velmora_seq {

// True when at least two of the notes share a key. Indices that don't exist are passed over.
bool CanJoinNotes(const Item& item, const std::vector<int>& selected);

// Joins the selected notes of each key into one that spans them. The new selection holds the joined notes and
// the selected ones that had no partner. False, and nothing changes, when there is nothing to join.
bool JoinNotes(Item& item, const std::vector<int>& selected, std::vector<int>* newSelection = nullptr);

// For notes from several hands: a key that is struck again is released before, and of two notes that begin
// together the longer one stays. Leaves them by start, then by key.
void ReleaseInTime(std::vector<Note>& notes);

// One clip that sounds like all of them, linked to none. Taken out of automatic linking if one of them was.
Item JoinItems(const std::vector<Item>& items);

}  // namespace velmora_seq
