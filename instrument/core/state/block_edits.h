#pragma once

#include "instrument/core/state/sound_record.h"

namespace iplug {
class Plugin;
}

// Copying, resetting and swapping of blocks, as changes of a sound. What belongs to a block is told by one
// table in block_edits.cpp. Blocks are 0 to 7 and differ where there are two.

void CopyOscillator(SoundRecord& sound, int from, int to);
void CopyFilter(SoundRecord& sound, int from, int to);
void CopyArpeggiator(SoundRecord& sound, int from, int to);
void CopyKeyMap(SoundRecord& sound, int from, int to);  // with the microtuning
void CopyMicrotuning(SoundRecord& sound, int from, int to);
// Who else feeds or is fed is told by Copied, in block_routes.h.
void CopyBlock(SoundRecord& sound, int from, int to);

struct WavePlace {
  int block;
  int wave;  // 0 to 3 of an LFO, or kOscillatorWave
  bool operator==(const WavePlace&) const = default;
};
void CopyLfo(SoundRecord& sound, WavePlace from, WavePlace to);
void CopyWave(SoundRecord& sound, WavePlace from, WavePlace to);
// A ramp becomes the opposite one, a drawn wave is turned from left to right, all others upside down.
void MirrorWave(SoundRecord& sound, WavePlace place);

// The plug-in tells the parameters' defaults. Nothing stays, not even links from its LFOs to others.
void ResetBlock(SoundRecord& sound, int block, const iplug::Plugin& plugin);

// A block that feeds another becomes the one that is fed.
void SwapRoles(SoundRecord& sound, int modulator, int carrier);
