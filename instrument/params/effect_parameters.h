#pragma once

namespace iplug {
class Plugin;
}

// Gives the effect plug-in's 2,350 parameters their meaning. Those that it has no use for stay as they are:
// without a name, but stored.
void DeclareVelmoraFXParams(iplug::Plugin& plugin);
