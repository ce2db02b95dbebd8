#pragma once

#include <rtaudio/RtAudio.h>

#include <memory>
#include <string>

#include "app/devices/audio_driver.h"

// Opens and starts a stream on devices with these names; null when they refuse. On a thread that ends soon:
// it is given the priority that the stream's own threads shall inherit. The stream keeps `sign` until it is
// closed.
std::unique_ptr<AudioStream> OpenRtStream(RtAudio::Api api, const StreamRequest& request,
                                          const std::string& output, const std::string& input,
                                          std::shared_ptr<StreamCallback> callback,
                                          std::shared_ptr<int> sign);
