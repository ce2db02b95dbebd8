/*
 * Holds the fixed looks of each kind of pedal and answers questions about a slot from them.
 * FXSlotKind leads from a slot to its kind, and a negative kind stands for a volume pedal, which
 * has an entry of its own beside the table. Knob numbers count within their kind and become
 * numbers of the product's list only through FXParamNumber, so all pedals of a kind can share one
 * row.
 */
#include "pedals/pedal_table.h"

#include <array>

#include "instrument/effects/registry.h"

namespace pedals {
namespace {

using K = PedalKnob;

constexpr PedalKnob kEq[] = {{0, "Slope", "Slope", 0},
                             {1, "Low", "Low", 1},
                             {2, "Mid", "Mid", 2},
                             {3, "High", "High", 3},
                             {4, "Mix", "Mix", 4}};
constexpr PedalKnob kDistortion[] = {{0, "Drive", "Drive", 0},   {1, "Bias", "Bias", 1},
                                     {2, "Type", "Type", 2},     {3, "Tone", "Tone", 3},
                                     {4, "Volume", "Volume", 4}, {5, "Mix", "Mix", 5}};
constexpr PedalKnob kBitcrusher[] = {{0, "Bits", "Bits", 0},
                                     {1, "Samples", "Samples", 1},
                                     {2, "Jitter", "Jitter", 2},
                                     {3, "Mod", "Mod", 3},
                                     {4, "Mix", "Mix", 4}};
constexpr PedalKnob kCompressor[] = {{0, "Thresh", "Thresh", 0},
                                     {1, "Ratio", "Ratio", 1},
                                     {2, "Atk", "Attack", 2},
                                     {3, "Rel", "Release", 3},
                                     {4, "Mix", "Mix", 4}};
// Both kinds point to this one list, so a change for one shows on the other.
constexpr PedalKnob kSweep[] = {  // phaser and flanger
    {0, "Rate", "Rate", 0},
    {1, "Depth", "Depth", 1},
    {2, "Fdbk", "Feedback", 2},
    {3, "Mix", "Mix", 3}};
constexpr PedalKnob kChorus[] = {{0, "Rate", "Rate", 0},
                                 {1, "Depth", "Depth", 1},
                                 {2, "Dly", "Delay", 2},
                                 {3, "Voices", "Voices", 3},
                                 {4, "Mix", "Mix", 4}};
constexpr PedalKnob kFilter[] = {{0, "Cutoff", "Cutoff", 0},
                                 {1, "Reso", "Reso", 1},
                                 {2, "Type", "Type", 2},
                                 {3, "Style", "Style", 3},
                                 {4, "Mix", "Mix", 4}};
// The first number names the parameter, not the place in the list: "Mix" is parameter 3 but comes
// last, in cell 5. Reordering rows is harmless to the sound, renumbering them isn't.
constexpr PedalKnob kDelay[] = {{0, "Time 1", "Time 1", 0}, {1, "Time 2", "Time 2", 1},
                                {2, "Fdbk", "Feedback", 2}, {4, "Sync", "Sync", 3},
                                {5, "Mode", "Mode", 4},     {3, "Mix", "Mix", 5}};
// Cells 0 to 3 are each given twice, once for every page: cell 0 shows "Size" on "BASIC" and
// "Decay" on "ADV". "Width" and "Mix" stay on both, so either page fills six cells. Two knobs that
// are seen together must not share a cell.
constexpr PedalKnob kReverb[] = {
    {0, "Decay", "Decay", 0, K::kAdvanced},     {1, "Size", "Size", 0, K::kBasic},
    {3, "Damp", "Damp", 1, K::kAdvanced},       {5, "PreDly", "PreDly", 2, K::kBasic},
    {6, "Diff", "Diff", 3, K::kBasic},          {7, "ModSpeed", "ModSpd", 2, K::kAdvanced},
    {8, "ModDepth", "ModDep", 3, K::kAdvanced}, {9, "Width", "Width", 4},
    {4, "Type", "Type", 1, K::kBasic},          {2, "Mix", "Mix", 5}};

// Indexed by kind, as FXRegistry is in MixParamOf, so both need the same order. A forgotten row
// would still compile and leave null titles at the end. Only the reverb names a page parameter,
// 10, which has no knob in its list because the switch on the case sets it.
constexpr std::array<PedalKind, kFXKinds> kKinds{{
    {"EQ", "EQ", {255, 100, 200, 255}, kEq},
    {"Distortion", "DIST", {255, 200, 50, 50}, kDistortion},
    {"Bitcrusher", "BITCRUSH", {255, 50, 200, 50}, kBitcrusher},
    {"Compressor", "COMP", {255, 50, 50, 200}, kCompressor},
    {"Phaser", "PHASER", {255, 200, 100, 0}, kSweep},
    {"Flanger", "FLANGER", {255, 200, 200, 0}, kSweep},
    {"Chorus", "CHORUS", {255, 100, 100, 255}, kChorus},
    {"Filter", "FILTER", {255, 0, 200, 200}, kFilter},
    {"Delay", "DELAY", {255, 100, 200, 100}, kDelay},
    {"Reverb", "REVERB", {255, 150, 50, 200}, kReverb, 10},
}};
// Without knobs and with the default page of -1, so it shows neither.
constexpr PedalKind kVolume{"Volume", "VOLUME", {255, 145, 145, 145}, {}};

std::string Numbered(const char* title, int slot) {
  if (IsVolumeSlot(slot)) return std::string(title) + " " + std::to_string(slot - kFirstVolumeSlot + 1);
  if (slot < kFirstCopySlot) return title;
  // Copies lie in runs of kFXKinds slots. The first run gives 0 + 2 = 2, the next one 3, as the
  // original without a number counts as the first.
  return std::string(title) + " " + std::to_string((slot - kFirstCopySlot) / kFXKinds + 2);
}

}  // namespace

const PedalKind& PedalKindOf(int slot) {
  const int kind = FXSlotKind(slot);
  // The check must come before the cast, which would make a huge index of a negative kind.
  return kind < 0 ? kVolume : kKinds[static_cast<size_t>(kind)];
}

int MixParamOf(int slot) {
  const int kind = FXSlotKind(slot);
  return kind < 0 ? -1 : FXParamNumber(slot, FXRegistry()[static_cast<size_t>(kind)].mixParam);
}

std::string PedalTitle(int slot) {
  return Numbered(PedalKindOf(slot).title, slot);
}
std::string ShortPedalTitle(int slot) {
  return Numbered(PedalKindOf(slot).shortTitle, slot);
}

const char* DropText(const FXPlace& place, bool playsInLine) {
  // Nowhere has to be ruled out first; the other two texts are for places where the pedal can go.
  if (!place.IsSomewhere()) return playsInLine ? "Drag between other Pedals" : "Drag to Stage or Group";
  if (place.IsNewStage()) return "Drop to Insert as Serial Stage";
  return playsInLine ? "Drop to Insert in this Row" : "Drop to STACK in Parallel Group";
}

IColor BlockColor(int block) {
  constexpr IColor kColors[] = {{255, 230, 80, 80},  {255, 80, 230, 80},  {255, 80, 80, 230},
                                {255, 220, 200, 50}, {255, 200, 80, 230}, {255, 80, 200, 230},
                                {255, 230, 150, 50}, {255, 200, 200, 200}};
  // The mask keeps the index within the eight colours, block 8 starting again at the first. It
  // only works while their number is a power of two and fits it.
  return kColors[block & 7];
}

}  // namespace pedals
