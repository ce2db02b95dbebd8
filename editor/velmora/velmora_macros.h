/*
 * Reads the macros' names from the sound's details and renames them through an edit of the sound.
 */
#pragma once

#include "controls/macro_services.h"
#include "instrument/core/state/sound_details.h"
#include "instrument/core/state/sound_record.h"
#include "instrument/core/velmora.h"

namespace editor {

class VelmoraMacros final : public MacroServices {
 public:
  explicit VelmoraMacros(Velmora& velmora) : mVelmora(velmora) {}

  const std::string& MacroName(int macro) const override {
    return mVelmora.mDetails->macroNames[static_cast<size_t>(macro)];
  }
  void RenameMacro(int macro, const std::string& name) override {
    // An unchanged name stops here, so that it makes no edit of the sound.
    if (name == MacroName(macro)) return;
    mVelmora.EditSound(
        [&](SoundRecord& sound) { sound.details.macroNames[static_cast<size_t>(macro)] = name; });
  }

 private:
  Velmora& mVelmora;
};

}  // namespace editor
