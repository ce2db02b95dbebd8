#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "app/devices/audio_driver.h"

// The devices of the PulseAudio server, with ids that it knows them by; nothing when there is no server. The
// audio library could do this too, but it crashes when the last output goes.
std::optional<std::vector<AudioDevice>> ListPulseDevices();

// Opens and starts a stream in one direction; null when the server refuses. `idsBegin`: what stands before
// the server's names in the ids of devices.
std::unique_ptr<AudioStream> OpenPulseStream(const StreamRequest& request,
                                             std::shared_ptr<StreamCallback> callback, std::string idsBegin);
