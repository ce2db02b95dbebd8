#pragma once

#include "instrument/core/state/sound_record.h"

namespace iplug {
class IByteChunk;
class Plugin;
}  // namespace iplug

// A sound as bytes: the body of presets, of the autosave and of what a host stores. The layout is fixed to
// the letter, since sounds of all versions have to load in all others. New things go to the end, where older
// versions stop reading.

void WriteSound(const SoundRecord& record, iplug::IByteChunk& chunk);

// What became of a saved sound.
struct SoundOutcome {
  enum Kind {
    kRefused,
    kIncomplete,  // something is missing that should be there
    kLoaded
  };
  Kind outcome = kRefused;
  bool newer = false;          // made by a later version: perhaps that is why it was refused
  bool isEffects = false;      // refused: it belongs to the effect, VelmoraFX
  bool songLost = false;       // the song can't be read; there is an empty one
  bool gentlerBlocks = false;  // some gains were lowered, so that modulators sound as they did
  int end = -1;                // the position behind what was read
};
// Where the paths of samples, films, pictures and the song lie in a saved sound: the positions behind their
// sections' markers, -1 for those that it doesn't have.
struct MediaPlaces {
  int samples = -1, videos = -1, images = -1;
  int song = -1, songEnd = -1;  // the whole section
};
struct SoundReading : SoundOutcome {
  std::unique_ptr<SoundRecord> record;  // null when refused
  MediaPlaces media;
};

// Reads a sound of any version and touches nothing else. The plug-in tells the parameters' meaning. Paths
// are left as they are stored.
SoundReading ReadSound(const iplug::IByteChunk& chunk, int position, const iplug::Plugin& plugin);
