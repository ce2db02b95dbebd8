#pragma once

#include "instrument/numbers/pedal_params.h"

// The pedals of the instrument and where their parameters lie in its list. These numbers are part of every
// saved sound.
//
//   slots 0 to 9     the ten kinds, slot = kind
//   slots 10 to 17   volume pedals: nothing but their sends
//   slots 18 to 87   copies 2 to 8 of the ten kinds
//
// Ten is final: there is no gap in the list, so an eleventh kind would take the knobs of others. A new effect
// needs a range of its own behind all that is there.
inline constexpr int kFXBlocks = 8;  // oscillator blocks that send to the pedals
inline constexpr int kFirstVolumeSlot = kFXKinds;
inline constexpr int kFirstCopySlot = kFirstVolumeSlot + 8;
inline constexpr int kFXSlots = kFirstCopySlot + kFXCopies * kFXKinds;
static_assert(kFXKinds == 10 && kFXSlots == 88, "saved sounds count on these numbers");

constexpr bool IsFXSlot(int slot) {
  return slot >= 0 && slot < kFXSlots;
}
constexpr bool IsVolumeSlot(int slot) {
  return slot >= kFirstVolumeSlot && slot < kFirstCopySlot;
}
// -1 for volume pedals and unknown slots.
constexpr int FXSlotKind(int slot) {
  return !IsFXSlot(slot) || IsVolumeSlot(slot)
             ? -1
             : (slot < kFirstCopySlot ? slot : (slot - kFirstCopySlot) % kFXKinds);
}

// The first parameter of a kind's first pedal. kind = number of kinds gives the end of the last one.
int GetFXEffectParamStart(int kind);

// The number of a pedal's parameter in the instrument's list, -1 if there is none.
int FXParamNumber(int slot, int param);

struct FXParamTarget {
  int slot = -1;
  int param = -1;
};
// The other way round: slot -1 for parameters that belong to no pedal.
FXParamTarget FXTargetOfParam(int number);

// How much of a block goes into a pedal: 0 to 1.
constexpr int FXSendParamNumber(int slot, int block) {
  if (!IsFXSlot(slot) || block < 0 || block >= kFXBlocks) return -1;
  if (slot < kFirstVolumeSlot) return 2270 + 8 * slot + block;
  if (slot < kFirstCopySlot) return 2401 + 8 * (slot - kFirstVolumeSlot) + block;
  return 2865 + 8 * (slot - kFirstCopySlot) + block;
}
// Whether the blocks share one effect. The first ten pedals keep that switch outside the parameters: -1.
constexpr int FXSumParamNumber(int slot) {
  if (!IsFXSlot(slot) || slot < kFirstVolumeSlot) return -1;
  return slot < kFirstCopySlot ? 2455 + slot : 3407 + slot;
}

struct FXSendTarget {
  int slot = -1;
  int block = -1;  // -1: the sum switch of the slot
};
// The pedal whose send or sum switch a parameter is; slot -1 for all others.
constexpr FXSendTarget FXSendTargetOfParam(int number) {
  if (number >= 2270 && number < 2350) return {(number - 2270) / 8, (number - 2270) % 8};
  if (number >= 2401 && number < 2465) return {kFirstVolumeSlot + (number - 2401) / 8, (number - 2401) % 8};
  if (number >= 2465 && number < 2473) return {number - 2455};
  if (number >= 2865 && number < 3425) return {kFirstCopySlot + (number - 2865) / 8, (number - 2865) % 8};
  if (number >= 3425 && number < 3495) return {number - 3407};
  return {};
}
