#pragma once

#include "framework/plugin/plugin.h"
#include "instrument/core/state/sound_record.h"
#include "instrument/core/state/state_format.h"

// The value that a parameter takes for a stored number: the nearest one in its range.
double CheckedParam(const iplug::Plugin& plugin, int param, double stored);

// Reads the parameter values of a sound of any version; the chunk holds them all. The plug-in tells the
// parameters' meaning, its values are neither read nor changed.
void ReadParams(const iplug::IByteChunk& chunk, const PresetStateFormat::Layout& layout,
                const iplug::Plugin& plugin, ParamValues& params);

// Blocks with several voices in unison once modulated others less than they do today. Sounds of that time
// keep their loudness. True when one had to be changed.
bool KeepOldModulators(const iplug::Plugin& plugin, ParamValues& params);
