#pragma once

namespace iplug {
class Plugin;
}

// Gives the instrument's 3,503 parameters their meaning.
void DeclareInstrumentParams(iplug::Plugin& plugin);
