#pragma once

#include <functional>

#include "framework/plugin/plugin.h"

namespace iplug::igraphics {

// Runs the user interface of a program: brings events to the plug-in's window, draws up to 60 frames a
// second, and calls `idle` every 20 ms, whatever is open or being dragged. Returns when the user closes the
// window or `goesOn` says no. [UI thread]
void RunEventLoop(Plugin& plugin, const std::function<void()>& idle, const std::function<bool()>& goesOn);

}  // namespace iplug::igraphics
