/*
 * Carries out the commands that copy, swap and reset blocks on the running instrument. Each checks
 * its numbers first and does nothing when they don't fit, then hands a change from block_edits.h
 * to EditSound, which applies the difference and has it recorded. Routes are worked out from the
 * present state before the edit begins.
 */
#include "instrument/core/performance/midi_dispatch.h"
#include "instrument/core/routes.h"
#include "instrument/core/state/block_edits.h"
#include "instrument/core/velmora.h"
#include "instrument/synth/velmora_dsp.h"

// One undo step each, of its own or within the edit that is open.

namespace {

bool AreTwoBlocks(int a, int b) {
  const auto exists = [](int block) { return block >= 0 && block < kNumBlocks; };
  return exists(a) && exists(b) && a != b;
}

}  // namespace

// Takes a plain function pointer, so a lambda given here can't capture anything; the blocks reach
// it as arguments.
void Velmora::CopyBetweenBlocks(void (*copy)(SoundRecord&, int, int), int from, int to) {
  if (AreTwoBlocks(from, to)) EditSound([=](SoundRecord& sound) { copy(sound, from, to); });
}

void Velmora::CopyAllParams(int from, int to) {
  if (!AreTwoBlocks(from, to)) return;
  // Taken before the edit, since CopyBlock overwrites the target's mask with the source's. The
  // masks of all blocks are written after it, because a copy can also change who feeds the target.
  const BlockRoutings before = RoutesOf(*this), routes = WithoutNewCircles(before, Copied(before, from, to));
  EditSound([=](SoundRecord& sound) {
    CopyBlock(sound, from, to);
    for (int b = 0; b < kNumBlocks; ++b)
      sound.params[BlockParamIndex(b, BlockParam::kSendTo)] = routes[static_cast<size_t>(b)].sendTo;
  });
}
void Velmora::CopyOSCParams(int from, int to) {
  CopyBetweenBlocks(CopyOscillator, from, to);
}
void Velmora::CopyVCFParams(int from, int to) {
  CopyBetweenBlocks(CopyFilter, from, to);
}
void Velmora::CopyARPParams(int from, int to) {
  CopyBetweenBlocks(CopyArpeggiator, from, to);
}
void Velmora::CopyMIDIParams(int from, int to) {
  CopyBetweenBlocks(CopyKeyMap, from, to);
}
void Velmora::CopyMicrotuningParams(int from, int to) {
  CopyBetweenBlocks(CopyMicrotuning, from, to);
}
void Velmora::SwapCarrierModulatorRouting(int modulator, int carrier) {
  // The blocks are checked first, so CanSwap is asked only about two different ones that exist.
  if (AreTwoBlocks(modulator, carrier) && CanSwap(RoutesOf(*this), modulator, carrier))
    CopyBetweenBlocks(SwapRoles, modulator, carrier);
}

void Velmora::CopyLFOParams(int fromBlock, int fromLfo, int toBlock, int toLfo) {
  const auto isLfo = [](int lfo) { return lfo >= 0 && lfo < kLinkLfos; };
  // With -1 all LFOs are copied, each to its own number, and toLfo is ignored.
  if (fromLfo == -1) {
    return CopyBetweenBlocks(
        [](SoundRecord& sound, int from, int to) {
          for (int lfo = 0; lfo < kLinkLfos; ++lfo) CopyLfo(sound, {from, lfo}, {to, lfo});
        },
        fromBlock, toBlock);
  }
  // A target that is no LFO means the same number as the source: from LFO 1 with toLfo -1, the
  // copy goes to LFO 1.
  const WavePlace from{fromBlock, fromLfo}, to{toBlock, isLfo(toLfo) ? toLfo : fromLfo};
  if (!isLfo(fromLfo) || from == to || (fromBlock != toBlock && !AreTwoBlocks(fromBlock, toBlock))) return;
  EditSound([=](SoundRecord& sound) { CopyLfo(sound, from, to); });
}

void Velmora::CopyWaveform(int fromBlock, bool fromIsLfo, int fromLfo, int toBlock, bool toIsLfo, int toLfo) {
  const WavePlace from{fromBlock, fromIsLfo ? fromLfo : kOscillatorWave};
  const WavePlace to{toBlock, toIsLfo ? toLfo : kOscillatorWave};
  const auto exists = [](const WavePlace& place) {
    return place.block >= 0 && place.block < kNumBlocks && place.wave >= 0 && place.wave < kBlockWaves;
  };
  if (exists(from) && exists(to) && from != to) {
    EditSound([=](SoundRecord& sound) { CopyWave(sound, from, to); });
  }
}

void Velmora::ResetOSCParameters(int blockMask) {
  // One bit for each of the eight blocks; a mask of 5 resets blocks 0 and 2. All of them share one
  // edit, and an empty mask opens none.
  blockMask &= 0xFF;
  if (!blockMask) return;
  EditSound([=, this](SoundRecord& sound) {
    for (int b = 0; b < kNumBlocks; ++b) {
      if (blockMask >> b & 1) ResetBlock(sound, b, *this);
    }
  });
  Change([this, blockMask] { mKeys->ResetWheels(blockMask); });
}
