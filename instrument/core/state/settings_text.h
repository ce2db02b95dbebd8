#pragma once

#include "support/ini_file.h"

struct Settings;

// What the file remembers, too, but others own.
struct SettingsOfOthers {
  double masterTempo = 120;  // the song's, in beats per minute
  double masterSwing = 0;    // the parameter's, in percent
};

// Takes what the file says. A value that can't be read, or makes no sense, costs only itself.
void ReadSettings(const IniFile& file, Settings& settings, SettingsOfOthers& others);

// The file with these settings in it: our three sections first, then every line that isn't ours, unchanged.
IniFile WithSettings(const IniFile& file, const Settings& settings, const SettingsOfOthers& others);
