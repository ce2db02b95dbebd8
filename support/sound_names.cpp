/*
 * Recognises sound files by looking up their lowercased ending as a whole word in kSoundEndings.
 */
#include "support/sound_names.h"

#include <filesystem>
#include <string>

#include "support/text.h"

bool IsSoundName(std::string_view name) {
  const std::string ending = LowerAscii(std::filesystem::path(name).extension().string());
  // An ending such as ".wav aif" would otherwise match across two words of the list.
  if (ending.size() < 2 || ending.find(' ') != std::string::npos) return false;
  // The blanks around it keep "if" from matching within "aif".
  return (" " + std::string(kSoundEndings) + " ").find(" " + ending.substr(1) + " ") != std::string::npos;
}
