#pragma once

#include "support/ini_file.h"

namespace iplug {
class IParam;
}
struct Settings;

// Takes what the file says. A value that can't be read, or makes no sense, costs only itself.
void ReadSettings(const IniFile& file, Settings& settings, iplug::IParam& masterSwing);

// The file with these settings in it: our three sections first, then every line that isn't ours, unchanged.
IniFile WithSettings(const IniFile& file, const Settings& settings, const iplug::IParam& masterSwing);
