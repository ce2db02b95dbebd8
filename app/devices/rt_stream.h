#pragma once

#include <rtaudio/RtAudio.h>

#include <memory>
#include <string>

#include "app/devices/audio_driver.h"

// For JACK and ALSA. Opens and starts a stream on devices with these names; null when they refuse. Its
// threads inherit the caller's priority. It keeps `sign` until it is closed.
std::unique_ptr<AudioStream> OpenRtStream(RtAudio::Api api, const StreamRequest& request,
                                          std::shared_ptr<StreamCallback> callback,
                                          std::shared_ptr<int> sign);
