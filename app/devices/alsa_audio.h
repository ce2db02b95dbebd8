#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "app/devices/audio_driver.h"

// ALSA, through the audio library.
std::optional<std::vector<AudioDevice>> ListAlsaDevices();

// Opens and starts a stream; null when its devices refuse. It keeps `sign` until it is closed.
std::unique_ptr<AudioStream> OpenAlsaStream(const StreamRequest& request,
                                            std::shared_ptr<StreamCallback> callback,
                                            std::shared_ptr<int> sign);
