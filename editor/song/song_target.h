#pragma once

#include "editor/song/song_places.h"

namespace editor {

// What lies at a point. Press, double click, hover and hint all ask here, so they never disagree.
struct SongTarget {
  enum Kind {
    kNothing,
    kButton,  // number: SongButton
    kHTrack,  // scroll bars
    kHThumb,
    kVTrack,
    kVThumb,
    kSelecting,  // the sign that several tracks are being chosen
    kAddAudioTrack,
    kUnlinkTracks,  // number: the group
    kLinkTracks,
    kClipButton,  // number: ClipButton
    kPlayhead,
    kAddRegion,
    kRemoveLoop,
    kRegion,  // number: its index
    kRuler,
    kFader,
    kHeaderButton,  // number: HeaderButton
    kHeader,
    kClip,
    kClipEdge,  // the end where the focused clip has its handles, or any other clip's end
    kRow,       // where no clip lies
    kLane,      // of automation, number: which one; with x in the headers its buttons
    kNotes,     // the open clip's, in place of ruler and rows
    kOther      // below the rows, or beside everything
  };
  Kind kind = kNothing;
  int row = -1;
  int number = -1;
  uint32_t clip = 0;
  bool isLeft = false;  // the clip's beginning is nearer, and can be pulled

  bool Is(SongButton button) const { return kind == kButton && number == static_cast<int>(button); }
  bool Is(ClipButton button) const { return kind == kClipButton && number == static_cast<int>(button); }
  bool Is(HeaderButton button) const { return kind == kHeaderButton && number == static_cast<int>(button); }
  bool operator==(const SongTarget&) const = default;
};

SongTarget TargetAt(const SongPlaces& places, const SongModel& model, bool handlesOnLeft, float x, float y,
                    bool withClipButtons = true);
// The handle there that pulls the clip that has the focus, or its sample; kNothing for none. Handles lie over
// everything else but take no clicks: those are for what TargetAt finds.
SongTarget HandleAt(const SongPlaces& places, const SongModel& model, float x, float y);

}  // namespace editor
