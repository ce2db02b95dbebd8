/*
 * Writes and reads each lane as its macro links followed by its global ones, amounts before slots.
 * Put and Take must keep to the same order, as nothing in the bytes marks where a part begins.
 */
#include "instrument/core/state/arp_serial.h"

#include "framework/plugin/byte_reader.h"

namespace VelmoraArpSerial {
namespace {

constexpr int kLanes = 3;

template <int N>
void Put(iplug::IByteChunk& chunk, const OwnedLinks<N>& links, int lane) {
  chunk.PutBytes(links.amounts[lane], sizeof(links.amounts[lane]));
  chunk.PutBytes(links.slots[lane], sizeof(links.slots[lane]));
}

template <int N>
void Take(ByteReader& in, OwnedLinks<N>& links, int lane, int count) {
  in.TakeAmounts(links.amounts[lane], N, count);
  // All `count` slots are read even if fewer fit, or the next lane would begin at the wrong byte.
  // With N = 10, a count of 12 drops the last two, and a count of 8 leaves two as ResetArpData
  // made them.
  for (int i = 0; i < count && !in.Failed(); ++i) {
    const int block = in.TakeIndex(kNumBlocks);
    if (i < N) links.slots[lane][i] = block;
  }
}

}  // namespace

void SerializeArpData(iplug::IByteChunk& chunk, const ToMacros& toMacros, const ToGlobal& toGlobal) {
  for (int lane = 0; lane < kLanes; ++lane) {
    Put(chunk, toMacros, lane);
    Put(chunk, toGlobal, lane);
  }
}

int DeserializeArpData(const iplug::IByteChunk& chunk, int position, ToMacros& toMacros, ToGlobal& toGlobal,
                       int count) {
  ResetArpData(toMacros, toGlobal);
  ByteReader in(chunk, position);
  for (int lane = 0; lane < kLanes; ++lane) {
    Take(in, toMacros, lane, kLinkMacros);
    Take(in, toGlobal, lane, count);
  }
  return in.Position();
}

void ResetArpData(ToMacros& toMacros, ToGlobal& toGlobal) {
  for (int lane = 0; lane < kLanes; ++lane) {
    toMacros.ClearRow(lane);
    toGlobal.ClearRow(lane);
  }
}

}  // namespace VelmoraArpSerial
