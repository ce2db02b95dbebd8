#pragma once

#include <span>

#include "instrument/params/param_row.h"

namespace iplug {
class Plugin;
}

// What both products have: the parameters of one block, and those above all blocks.
std::span<const ParamRow> BlockParamRows();
std::span<const ParamRow> GlobalParamRows();

// Gives the instrument's 3,503 parameters their meaning.
void DeclareInstrumentParams(iplug::Plugin& plugin);
