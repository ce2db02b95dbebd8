#pragma once

#include <memory>

#include "app/devices/midi_driver.h"

// The MIDI ports of this computer; null when it has no MIDI.
std::unique_ptr<MidiDriver> MakeRtMidiDriver();
