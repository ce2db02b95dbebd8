/*
 * Keeps the focused block and the mask of those linked to it, and sends each change on to what
 * sounds.
 */
#include <utility>

#include "instrument/core/performance/play_modes.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/core/velmora.h"

// The keys play one block and its relatives.

void Velmora::SetTrackFocus(int block) {
  if (block < 0 || block >= kNumBlocks) return ClearTrackFocus();
  mModes.mTrackFocus = block;
  RefreshTrackFocus();
}

void Velmora::RefreshTrackFocus() {
  if (mModes.mTrackFocus < 0) return;
  // Worked out anew from the song's links.
  mModes.mFocusMask = static_cast<uint8_t>(Song().GetLinkedOscMask(mModes.mTrackFocus, true));
  SendPlayModes();
  RedrawEditor();
}

void Velmora::ClearTrackFocus() {
  // Nothing is sent when there was no focus.
  if (std::exchange(mModes.mTrackFocus, -1) < 0) return;
  SendPlayModes();
  RedrawEditor();
}
