#pragma once

#include <filesystem>
#include <string>

// Where the user's things lie, below the data root.
struct DataFolders {
  std::filesystem::path root, presets, userPresets, importedPresets;
  std::filesystem::path samples, userSamples, importedSamples, recorded;
  std::filesystem::path formerPreset;  // that of the factory which was open when a newer version replaced it

  explicit DataFolders(const std::filesystem::path& itsRoot)
      : root(itsRoot),
        presets(root / "presets"),
        userPresets(presets / "user presets"),
        importedPresets(presets / "imported"),
        samples(root / "Samples"),
        userSamples(root / "User Samples"),
        importedSamples(root / "Imported Samples"),
        recorded(root / "Recorded"),
        formerPreset(root / "former.preset") {}

  // Where a preset lies today whose path was stored before the root was moved or copied; else the path as it
  // was.
  std::string FindPreset(const std::string& stored) const;
  static bool IsDataRoot(const std::filesystem::path& folder);  // this one or another
};
