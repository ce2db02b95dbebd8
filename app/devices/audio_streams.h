#pragma once

#include <memory>
#include <string>
#include <vector>

#include "app/devices/app_state.h"
#include "app/devices/audio_driver.h"
#include "app/devices/played_stream.h"
#include "app/devices/separate_input.h"

// How streams open and close. All of this may take long and belongs to the device thread.

// An input that runs beside the output, on a device and a clock of its own.
struct OpenInput {
  std::shared_ptr<SeparateInput> sound;
  std::unique_ptr<AudioStream> stream;
  std::string device;  // its name; also when the input is part of the output's stream
  std::string choice;  // under which it runs: the same, or that of the default
};

struct OpenAudio {
  std::shared_ptr<PlayedStream> played;
  std::unique_ptr<AudioStream> stream;
  OpenInput input;
  std::string server, device;
  // What runs: with the names of stand-ins where a chosen device is missing.
  AppState state;
};

struct AudioRequest {
  AppState wanted;
  AppState before;              // what worked, if `strict` is refused
  bool strict = false;          // all that is there must open as wanted, or nothing changes
  int inputs = 2, outputs = 2;  // of the instrument
};

struct AudioResult {
  std::unique_ptr<OpenAudio> audio;  // null when nothing plays; it runs in silence until it is connected
  bool asWanted = false;             // false: refused, and `audio` is what worked before
  bool hasOutputs = false;           // the system has a device to play on
  std::vector<std::string> notes;    // what the user should know, a sentence each
};

AudioResult OpenAudioStreams(AudioDriver& driver, const AudioRequest& request);

// Looks for the input again, after it was lost: the one that ran, or the default, or none.
OpenInput ReopenInput(AudioDriver& driver, const AppState& running, int inputs);

// Fades out, waits at most half a second until that was heard, and closes.
void CloseAudioStreams(AudioDriver& driver, std::unique_ptr<OpenAudio> audio);

// A server that hangs can keep a stream for good. After some seconds it is left to a thread of its own; false
// then. The instrument must be disconnected before.
bool CloseStream(std::unique_ptr<AudioStream> stream);
