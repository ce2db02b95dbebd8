/*
 * Turns the outcome of reading a sound into texts for the user. A refused sound gets exactly one;
 * a loaded one gets up to three, or none when there is nothing to tell.
 */
#include "instrument/core/state/sound_messages.h"

#include "instrument/core/state/sound_chunk.h"

std::vector<SoundMessage> SoundMessages(const SoundOutcome& sound) {
  // Asked first, because a sound of the effect is refused as well and would otherwise be called
  // damaged.
  if (sound.isEffects)
    return {{"VelmoraFX Preset", "This preset is for VelmoraFX, the effect. The sound stays as it was."}};
  if (sound.outcome == SoundOutcome::kRefused) {
    if (sound.newer)
      return {{"Newer Velmora Preset",
               "This preset is for a newer incompatible version of Velmora and could not be loaded."}};
    return {{"Damaged Preset", "This preset is damaged and could not be loaded. The sound stays as it was."}};
  }
  std::vector<SoundMessage> messages;
  // From here on the sound was loaded, so newer is only a warning.
  if (sound.newer) {
    messages.push_back({"Newer Velmora Preset",
                        "This preset is for a newer version of Velmora. Some features will not work."});
  }
  if (sound.outcome == SoundOutcome::kIncomplete) {
    messages.push_back({"Incomplete Preset",
                        sound.songLost ? "The song of this preset could not be read. The sound was loaded."
                                       : "A part of this preset is missing. What is there was loaded."});
  }
  if (sound.gentlerBlocks) {
    messages.push_back(
        {"Legacy Detune Behavior",
         "This preset uses bugged detune normalization behavior. Modulators have been reduced to "
         "preserve the original sound."});
  }
  return messages;
}
