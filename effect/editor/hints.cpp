#include "effect/editor/hints.h"

#include "blocks/hints/block_hints.h"
#include "instrument/numbers/effect_ids.h"

namespace velmora_fx {
namespace {

using controls::HintRow;
using controls::HintTexts;

// What is said otherwise than in the instrument.
constexpr HintRow kParamRows[] = {
    {GlobalParam::kMasterCutoff, "Master Cutoff: Moves the filters of all layers. The pedals keep theirs."},
    {GlobalParam::kMasterResonance, "Master Resonance: The same for their resonance."},
};
constexpr HintRow kTagRows[] = {
    {7, "NEWS: Read what is new in this effect."},
    {14, "About: The version of this effect, and where it comes from."},
    {32, "Preset: Click to open the menu of all presets."},
};

}  // namespace

const controls::HintBook& HelpTexts() {
  static constexpr HintTexts kOwn{.params = kParamRows, .tags = kTagRows};
  static const HintTexts* const kRooms[] = {&kOwn, &blocks::BlockHints(), &controls::SharedHints()};
  static const controls::HintBook kBook{kRooms, kVelmoraFXParams};
  return kBook;
}

}  // namespace velmora_fx
