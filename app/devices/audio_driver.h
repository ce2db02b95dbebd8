#pragma once

#include <memory>
#include <string>
#include <vector>

// What the program needs of the system's sound. The real one stands in system_audio.h; tests bring their
// own, with a clock that they step.

struct AudioDevice {
  std::string id;    // means one device and direction, as long as its server runs
  std::string name;  // as the server writes it
  int inputs = 0, outputs = 0;
  std::vector<int> rates;  // never empty for a device that can be opened
  int preferredRate = 0, currentRate = 0;
  bool isDefaultInput = false, isDefaultOutput = false;
  bool isMonitor = false;  // an input that plays back what the computer plays
};

struct AudioDevices {
  std::string server;  // "JACK"; empty when nobody has a device
  std::vector<AudioDevice> list;
};

// What a stream calls on its audio thread. Channels are separate; `inputs` and `outputs` hold as many as the
// stream was opened with.
class StreamCallback {
 public:
  virtual ~StreamCallback() = default;
  virtual void OnAudio(const float* const* inputs, float* const* outputs, int frames) = 0;
  // Before OnAudio, where the way changes from buffer to buffer: the seconds until the first frame of this
  // one is heard; of a stream that only listens, since its last frame came to the microphone.
  virtual void OnLatency(double seconds) {}
};

struct StreamRequest {
  std::string output, input;  // device ids; one of them may be empty
  int outputChannels = 0, inputChannels = 0;
  int rate = 0;
  int frames = 0;  // per buffer
};

// A stream that runs. Destroying it closes it. That may take long and, with a server that hangs, never end:
// see CloseStream in audio_streams.h.
class AudioStream {
 public:
  virtual ~AudioStream() = default;
  virtual int Frames() const = 0;  // per buffer, as the device granted
  // From the callback to the loudspeaker; of a stream that only listens, from the microphone to the callback,
  // counted from the last frame of the buffer. Some learn it while they run, and tell the callback more
  // exactly.
  virtual int LatencyFrames() const = 0;
  // Of a stream that does both: from the microphone to the callback.
  virtual int InputLatencyFrames() const { return 0; }
  // True once the driver itself knows that nothing more will come. Many notice nothing.
  virtual bool IsLost() const = 0;
  // The id of the device that the server has taken it to since it was opened; empty: none. It plays on there.
  virtual std::string MovedTo() const { return {}; }
  // False where buffers may be asked for faster than they sound.
  virtual bool RunsInRealTime() const { return true; }
};

// Blocking calls, for one thread at a time, and never the one that draws the window.
class AudioDriver {
 public:
  virtual ~AudioDriver() = default;
  // Looks anew for the first server that has a device.
  virtual AudioDevices List() = 0;
  // Null when the device refuses. The callback lives as long as the stream needs it.
  virtual std::unique_ptr<AudioStream> Open(const StreamRequest& request,
                                            std::shared_ptr<StreamCallback> callback) = 0;
  virtual void Wait(double seconds) = 0;
};
