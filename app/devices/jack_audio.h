#pragma once

#include <memory>
#include <mutex>
#include <optional>
#include <vector>

#include "app/devices/audio_driver.h"

class JackClient;

// The JACK server, or PipeWire in its place. Each client there with sound ports is a device: the sound card,
// and other programs. All run at the server's rate and buffer.
class JackAudio {
 public:
  // Nothing without a server, or when it has no sound card to play on. While a stream of ours runs, its
  // client is the one that asks: others would show in everybody's patchbay.
  std::optional<std::vector<AudioDevice>> List();
  // Opens, starts and connects a stream; null when the device isn't there. It goes on when the server changes
  // its buffer size.
  std::unique_ptr<AudioStream> Open(const StreamRequest& request, std::shared_ptr<StreamCallback> callback);

 private:
  std::shared_ptr<JackClient> Playing();

  std::mutex mMutex;
  std::weak_ptr<JackClient> mPlaying;
};
