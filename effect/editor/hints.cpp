/*
 * Holds the help lines that this effect words in its own way and joins them with the shared ones
 * into a single book for the editor. Three constant tables sort the lines by layer parameter,
 * global parameter and tag. HelpTexts bundles the tables, lists the bundle ahead of the block
 * texts and the shared control texts, and hands the list out together with the plug-in's parameter
 * list.
 */
#include "effect/editor/hints.h"

#include "blocks/hints/block_hints.h"
#include "blocks/layout/tags.h"
#include "controls/header_tags.h"
#include "instrument/numbers/block_params.h"
#include "instrument/numbers/effect_ids.h"

namespace velmora_fx {
namespace {

using controls::HeaderTag;
using controls::HintRow;
using controls::HintTexts;
using P = BlockParam;

// What is said otherwise than in the instrument.
constexpr HintRow kParamRows[] = {
    {GlobalParam::kMasterCutoff,
     "Master Cutoff: Moves the filters of all layers, once notes play them. The pedals keep theirs."},
    {GlobalParam::kMasterResonance, "Master Resonance: The same for their resonance."},
};
// The sidechain of the layers is the track that the effect lies on.
constexpr HintRow kLayerRows[] = {
    {P::kPhase, "Phase: Drag the marker on the waveform to set the starting position."},
    {P::kDFM, "FM: If send activated, enables Frequency Modulation with this waveform."},
    {P::kSidechainFM, "Sidechain FM: Use the track's signal for frequency modulation."},
    {P::kSidechainAM, "Sidechain AM: Use the track's signal for amplitude modulation."},
    {P::kVocoder, "Enable/Disable Vocoder."},
    {P::kBlend,
     "Blend: Audio blend mode (Multiply=Ring Mod, Screen=Dense, Overlay=Punch, Difference=Wavefold, "
     "AND/OR/XOR=Bitwise)."},
    {P::Lfo(0, P::kLfoRetrig), "Retrig: Restart LFO on key press.", 4, P::kLfoParams},
    {P::kArpRetrig, "Seq Retrig: Reset sequence on key press."},
    {P::kArpType, "Seq Type: Arp direction or sequencer mode."},
    {P::kArpKeyStart, "KeyStep: Advance sequencer step by playing notes."},
    {P::kCrushMix, "Gate Threshold: Silences audio below this level. Useful for cleaning up noisy tails."},
};
// A tag may be a base plus an offset, as in the first row: it follows the base if that is
// renumbered, but not a change in the order behind it.
constexpr HintRow kTagRows[] = {
    {blocks::BlockTag::kFilterStyle + 3, "90DEG: Brick-wall slope. Resonance adds notch at cutoff edge.", 8,
     4},
    {HeaderTag::kNews, "NEWS: Read what is new in this effect."},
    {HeaderTag::kMacrosCard, "Macros: Show all eight macros below."},
    {HeaderTag::kLogo, "About: The version of this effect, and where it comes from."},
    {HeaderTag::kPreset, "Preset: Click to open the menu of all presets."},
};

}  // namespace

// The book is built at the first call and later calls return the same one, so callers may keep the
// reference.
const controls::HintBook& HelpTexts() {
  // Static, because kRooms keeps its address beyond this call; a plain local would leave that
  // pointer dangling.
  static constexpr HintTexts kOwn{.blockParams = kLayerRows, .params = kParamRows, .tags = kTagRows};
  static const HintTexts* const kRooms[] = {&kOwn, &blocks::BlockHints(), &controls::SharedHints()};
  static const controls::HintBook kBook{kRooms, kVelmoraFXParams};
  return kBook;
}

}  // namespace velmora_fx
