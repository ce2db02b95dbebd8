#pragma once

#include "app/devices/device_host.h"
#include "framework/graphics/graphics.h"

// Shows the choice of audio and MIDI devices over everything in this window. Does nothing while it is open.
void OpenPreferences(IPlugAPPHost& host, iplug::igraphics::IGraphics& graphics);
