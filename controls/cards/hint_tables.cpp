/*
 * Holds the hint texts that both products share, as tables of rows that pair a number with a text.
 * The rows for global parameters are written out with their numbers, while the pedals' texts get
 * theirs from their position. Both are joined into one array at compile time, and SharedHints
 * hands it out together with the rows for the header's tags. Whoever adds, removes or moves a
 * pedal's text therefore changes which knob the texts after it belong to.
 */
#include "controls/cards/hint_texts.h"

#include <algorithm>
#include <array>
#include <iterator>

#include "controls/header_tags.h"
#include "instrument/numbers/param_ids.h"
#include "instrument/numbers/pedal_params.h"

namespace controls {
namespace {

// These numbers mean the same in both products.
constexpr HintRow kGlobalRows[] = {
    {GlobalParam::kMasterVolume, "Master Volume: Adjusts the overall output level."},
    {GlobalParam::kMasterCutoff,
     "Master Cutoff: Applies a global offset to all Voice, Filter and EQ cutoffs."},
    {GlobalParam::kMasterResonance, "Master Resonance: Applies a global resonance boost/cut."},
    {GlobalParam::kMacro, "Macro 1: Custom modulation source 1."},
    {GlobalParam::kMacro + 1, "Macro 2: Custom modulation source 2."},
    {GlobalParam::kMacro + 2, "Macro 3: Custom modulation source 3."},
    {GlobalParam::kMacro + 3, "Macro 4: Custom modulation source 4."},
    {GlobalParam::kMacro + 4, "Macro 5: Custom modulation source 5."},
    {GlobalParam::kMacro + 5, "Macro 6: Custom modulation source 6."},
    {GlobalParam::kMacro + 6, "Macro 7: Custom modulation source 7."},
    {GlobalParam::kMacro + 7, "Macro 8: Custom modulation source 8."},
    {GlobalParam::kPitchBendRange, "Pitch Bend Range."},
    {GlobalParam::kModWheelRatio, "Mod Wheel Intensity."},
    {GlobalParam::kPolyphony, "Polyphony: Click to change maximum number of simultaneous voices (1-128)."},
};

// One for each knob of a set of pedals, in their order.
constexpr const char* kPedalHints[] = {
    "FX EQ Slope: Adjusts filter steepness (12-24 dB/oct).",
    "FX EQ Low: Low shelf gain.",
    "FX EQ Mid: Peak filter gain.",
    "FX EQ High: High shelf gain.",
    "FX EQ Mix: Dry/Wet balance.",
    "FX Drive: Input saturation gain.",
    "FX Bias: Asymmetry/DC offset.",
    "FX Dist Type: Clipping algorithm.",
    "FX Tone: Filter brightness.",
    "FX Volume: Output level.",
    "FX Dist Mix: Dry/Wet balance.",
    "FX Bit Depth: Quantization resolution.",
    "FX Sample Redux: Sample rate reduction.",
    "FX Jitter: Timing instability noise.",
    "FX Gate: Silence floors below threshold.",
    "FX Crush Mix: Dry/Wet balance.",
    "FX Comp Threshold: Level where compression begins.",
    "FX Comp Ratio: Intensity of gain reduction.",
    "FX Comp Attack: Reaction speed.",
    "FX Comp Release: Recovery speed.",
    "FX Comp Mix: Parallel compression blend.",
    "FX Phaser Rate: Speed of phase sweeping.",
    "FX Phaser Depth: Modulation intensity.",
    "FX Phaser Feedback: Resonance intensity.",
    "FX Phaser Mix: Dry/Wet balance.",
    "FX Flanger Rate: Speed of comb-filter sweeping.",
    "FX Flanger Depth: Modulation intensity.",
    "FX Flanger Feedback: Recirculation intensity.",
    "FX Flanger Mix: Dry/Wet balance.",
    "FX Chorus Rate: Speed of pitch modulation.",
    "FX Chorus Depth: Modulation width.",
    "FX Chorus Delay: Initial offset time.",
    "FX Chorus Voices: Kept from older sounds. One detuned voice on each side always plays.",
    "FX Chorus Mix: Dry/Wet balance.",
    "FX Filter Cutoff: Center frequency.",
    "FX Filter Resonance: Peak emphasis.",
    "FX Filter Type: Mode (LP/HP/BP).",
    "FX Filter Style: Algorithm (LDDR/Diode/etc).",
    "FX Filter Mix: Dry/Wet balance.",
    "FX Delay Time: Echo interval.",
    "FX Delay Time 2: Stereo/Offset interval.",
    "FX Delay Feedback: Number of repeats.",
    "FX Delay Mix: Dry/Wet balance.",
    "FX Delay Sync: Lock time to BPM.",
    "FX Delay Mode: Stereo, Tape, or Ping-Pong.",
    "FX Reverb Decay: Time for echoes to fade.",
    "FX Reverb Size: Virtual room dimensions.",
    "FX Reverb Mix: Room/Wet balance.",
    "FX Reverb Damping: High frequency absorption.",
    "FX Reverb Mode: Plate, Hall, or Spring.",
    "FX Pre-Delay: Time before first reflection.",
    "FX Reverb Diffusion: Density of reflections.",
    "FX Reverb Mod Speed: Variation speed.",
    "FX Reverb Mod Depth: Variation intensity.",
    "FX Reverb Width: Stereo image spread.",
    "FX Reverb Tab: Toggle Basic/Advanced controls.",
};
// A missing or surplus text stops the build here. The order isn't checked: two texts that have
// changed places compile, and each then describes the other's knob.
static_assert(std::size(kPedalHints) == kFXParamsPerCopy);

// The lambda runs during compilation, so the joined table needs no setup at run time and can be
// used by other constant data. Its length comes from the two sources, 14 global rows and 56 pedal
// texts at present, and so follows when either grows.
constexpr auto kParamRows = [] {
  std::array<HintRow, std::size(kGlobalRows) + std::size(kPedalHints)> rows{};
  // The copy returns the place after the last global row, which is where the pedals' rows
  // continue.
  auto row = std::copy(std::begin(kGlobalRows), std::end(kGlobalRows), rows.begin());
  // Numbers run on from kFirstFXParam without gaps: the first text gets that number, the third
  // gets it plus 2. This holds only as long as the knobs are numbered in the same order as the
  // texts. The rows end at kFirstFXParam + kFXParamsPerCopy - 1, so parameters beyond that get no
  // row here.
  for (int param = kFirstFXParam; const char* text : kPedalHints) *row++ = {param++, text};
  return rows;
}();

// These rows give a third value, which the parameters' rows leave at its default. The macros'
// parameters have eight rows of their own instead, because each of their texts names its number.
constexpr HintRow kTagRows[] = {
    {HeaderTag::kMacroLink, "Link Macro: Drag to parameter to assign control.", 8},
    {HeaderTag::kMacroName, "Macro Label: Click to rename.", 8},
};

}  // namespace

// The texts and both tables are static, so the reference stays valid while the program runs and
// callers needn't copy anything. Members of HintTexts that aren't named here keep their defaults.
const HintTexts& SharedHints() {
  static constexpr HintTexts kTexts{.params = kParamRows, .tags = kTagRows};
  return kTexts;
}

}  // namespace controls
