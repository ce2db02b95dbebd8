/*
 * Asks fontconfig for the scalable font closest to sans-serif that should cover a character, and
 * returns its path and index only once coverage is confirmed.
 */
#include "framework/graphics/spare_fonts.h"

#include <fontconfig/fontconfig.h>

namespace iplug::igraphics {

FontFile FindFontFor(char32_t character) {
  FontFile file;
  FcConfig* config = FcInitLoadConfigAndFonts();  // our own, whatever else lives in this process
  if (!config) return file;
  FcCharSet* characters = FcCharSetCreate();
  FcCharSetAddChar(characters, character);
  FcPattern* wanted = FcPatternCreate();
  FcPatternAddCharSet(wanted, FC_CHARSET, characters);
  FcPatternAddBool(wanted, FC_SCALABLE, FcTrue);
  FcPatternAddString(wanted, FC_FAMILY, reinterpret_cast<const FcChar8*>("sans-serif"));
  // Both substitutions have to precede FcFontMatch, which expects a completed pattern.
  FcConfigSubstitute(config, wanted, FcMatchPattern);
  FcDefaultSubstitute(wanted);

  FcResult result;
  FcPattern* found = FcFontMatch(config, wanted, &result);
  FcCharSet* has = nullptr;
  FcChar8* path = nullptr;
  // A match is merely the nearest font and may lack the character, so its own set is checked.
  if (found && FcPatternGetCharSet(found, FC_CHARSET, 0, &has) == FcResultMatch &&
      FcCharSetHasChar(has, character) && FcPatternGetString(found, FC_FILE, 0, &path) == FcResultMatch) {
    // The path belongs to the pattern, so it is copied before that is destroyed.
    file.path = reinterpret_cast<const char*>(path);
    FcPatternGetInteger(found, FC_INDEX, 0, &file.index);
  }
  if (found) FcPatternDestroy(found);
  FcPatternDestroy(wanted);
  FcCharSetDestroy(characters);
  FcConfigDestroy(config);
  return file;
}

}  // namespace iplug::igraphics
