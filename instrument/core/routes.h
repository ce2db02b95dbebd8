#pragma once

#include "instrument/synth/block_routes.h"

class Velmora;

// Who shapes whom, as the parameters and links say.
BlockRouting RoutingOf(const Velmora& velmora, int block);
BlockRoutings RoutesOf(const Velmora& velmora);
// The blocks that are heard by themselves, bit by bit: all but those that do nothing but shape others.
uint32_t BlocksHeardAlone(const Velmora& velmora);
