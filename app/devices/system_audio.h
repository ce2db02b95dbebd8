#pragma once

#include <memory>

#include "app/devices/audio_driver.h"

// The sound servers of this computer: JACK if it runs, else PulseAudio (or PipeWire in its name), else ALSA.
std::shared_ptr<AudioDriver> MakeSystemAudio();
