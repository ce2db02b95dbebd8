#pragma once

#include "instrument/effects/chain/fx_sends.h"

class Velmora;

// What goes into the pedals, as the parameters say.
FXSends SendsOf(const Velmora& velmora);
int AllModulators(const Velmora& velmora);  // a bit for each block that feeds others
