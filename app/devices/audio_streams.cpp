/*
 * Opens an output with an input beside it, and closes both. The list of devices becomes
 * candidates, and each candidate gets a plan of rates and buffer sizes that is tried until the
 * driver grants one. Where input and output are the same device they can share a stream; otherwise
 * the input gets one of its own, matched to the rate that the output got. The result records what
 * was granted, not what was asked. On the way down the sound fades and the instrument is
 * disconnected before the streams close, since a closing that hangs is given up.
 */
#include "app/devices/audio_streams.h"

#include <algorithm>

#include "app/devices/device_names.h"
#include "app/devices/patiently.h"
#include "app/devices/stream_plan.h"

namespace {

constexpr double kLongestFade = 0.5, kFadePoll = 0.01;  // seconds
constexpr double kServerDelay = 0.05;                   // what a server may hold beside the driver
constexpr double kLongestClose = 2.0;

std::string Quoted(const AudioDevice& device) {
  return "\"" + ShortDeviceName(device.name) + "\"";
}

// A device to try, and the name under which it runs.
struct Choice {
  // Points into the AudioDevices it was chosen from, which must outlive it.
  const AudioDevice* device;
  std::string name;
};

OpenInput OpenSeparateInput(AudioDriver& driver, const Choice& choice, int rate, int frames, int inputs) {
  const AudioDevice& device = *choice.device;
  const int channels = std::min(inputs, device.inputs);
  const StreamPlan plan = PlanInput(rate, frames, device);
  for (const int inputRate : plan.rates) {
    // Built anew for each rate, because it is made to go from inputRate to the output's rate.
    auto sound = std::make_shared<SeparateInput>(channels, inputRate, rate, inputs);
    StreamRequest request;
    request.input = device.id;
    request.inputChannels = channels;
    request.rate = inputRate;
    request.frames = frames;
    if (auto stream = driver.Open(request, sound)) {
      sound->SetBufferSizes(stream->Frames(), frames);
      // In seconds, by the input's own rate: 480 frames at 48000 are 0.01.
      sound->OnLatency(stream->LatencyFrames() / static_cast<double>(inputRate));
      return {sound, std::move(stream), ShortDeviceName(device.name), choice.name};
    }
  }
  return {};
}

// Tries all that the plan holds. `input` is on the same stream, or null.
std::unique_ptr<OpenAudio> OpenOutput(AudioDriver& driver, const AudioRequest& request,
                                      const AudioDevice& output, const AudioDevice* input, bool pair) {
  StreamRequest stream;
  stream.output = output.id;
  stream.outputChannels = std::min(request.outputs, output.outputs);
  if (input) {
    stream.input = input->id;
    stream.inputChannels = std::min(request.inputs, input->inputs);
  }
  const AppState& wanted = request.wanted;
  const int ownRate = output.currentRate > 0 ? output.currentRate : output.preferredRate;
  // A wish of 0 means the device's own rate; a device that names none gets 48000.
  const int firstRate = wanted.mSampleRate > 0 ? wanted.mSampleRate : ownRate > 0 ? ownRate : 48000;
  const StreamPlan plan = PlanOutput(firstRate, wanted.mBufferFrames, output, input, pair);
  for (const int rate : plan.rates) {
    // All buffer sizes are tried at one rate before the next rate.
    for (const int frames : plan.frames) {
      stream.rate = rate;
      stream.frames = frames;
      auto played = std::make_shared<PlayedStream>(stream.inputChannels, stream.outputChannels);
      auto opened = driver.Open(stream, played);
      if (!opened) continue;
      played->OnLatency(opened->LatencyFrames() / static_cast<double>(rate));
      auto audio = std::make_unique<OpenAudio>();
      audio->state = wanted;
      audio->state.mSampleRate = rate;
      // Later steps rely on this: asked for 256 and granted 512, the state says 512, and a
      // separate input is opened with 512.
      audio->state.mBufferFrames = opened->Frames();
      audio->played = std::move(played);
      audio->stream = std::move(opened);
      audio->device = ShortDeviceName(output.name);
      if (input) audio->input.device = ShortDeviceName(input->name);
      return audio;
    }
  }
  return nullptr;
}

// The chosen device if it is there, else the system's default one; when all may stand in, both.
std::vector<Choice> Choices(const AudioDevices& devices, Direction direction, const std::string& name,
                            bool strict) {
  std::vector<Choice> choices;
  if (const AudioDevice* device = FindDevice(devices, direction, name)) choices.push_back({device, name});
  const AudioDevice* standIn = DefaultDevice(devices, direction);
  // Strict still takes the default if the chosen device is absent; it only forbids a second
  // candidate. Devices are compared, not names, so a chosen device that is the default isn't tried
  // twice.
  const bool isNew = standIn && (choices.empty() || (!strict && choices[0].device != standIn));
  const std::string standInName = direction == Direction::kInput ? kSystemDefaultInput : kSystemDefaultOutput;
  if (isNew) choices.push_back({standIn, standInName});
  return choices;
}

// The output with the first input that works. Strict: with the first one or not at all.
std::unique_ptr<OpenAudio> OpenPair(AudioDriver& driver, const AudioRequest& request, const Choice& output,
                                    const std::vector<Choice>& inputs, std::vector<std::string>& notes) {
  std::unique_ptr<OpenAudio> audio;
  // One device for both ways is tried as a single stream first. If that fails and strict is off,
  // the output goes alone, and the loop below skips this input and tries what is left.
  const bool same = !inputs.empty() && inputs[0].device->id == output.device->id;
  if (same) {
    audio = OpenOutput(driver, request, *output.device, output.device, false);
    if (audio) {
      audio->state.mAudioInputName = inputs[0].name;
      return audio;
    }
    if (request.strict) return nullptr;
  }
  // Two ids with the same short name: the plan is told, though the streams stay separate.
  const bool pair = !same && !inputs.empty() &&
                    ShortDeviceName(inputs[0].device->name) == ShortDeviceName(output.device->name);
  audio = OpenOutput(driver, request, *output.device, nullptr, pair);
  if (!audio) return nullptr;

  for (const Choice& input : inputs) {
    if (same && &input == &inputs[0]) continue;
    const AppState& state = audio->state;
    audio->input = OpenSeparateInput(driver, input, state.mSampleRate, state.mBufferFrames, request.inputs);
    if (audio->input.stream) {
      audio->played->SetSeparateInput(audio->input.sound);
      audio->state.mAudioInputName = input.name;
      return audio;
    }
    if (request.strict) {
      // Closed here with a deadline; left to the destructor, a server that hangs would hold the
      // caller.
      CloseStream(std::move(audio->stream));
      return nullptr;
    }
  }
  if (!inputs.empty()) {
    notes.push_back("The input " + Quoted(*inputs[0].device) + " can't be opened: playing without it.");
  }
  return audio;
}

std::unique_ptr<OpenAudio> OpenFrom(AudioDriver& driver, const AudioRequest& request,
                                    const AudioDevices& devices, std::vector<std::string>& notes) {
  const AppState& wanted = request.wanted;
  const auto outputs = Choices(devices, Direction::kOutput, wanted.mAudioOutputName, request.strict);
  const auto inputs = Choices(devices, Direction::kInput, wanted.mAudioInputName, request.strict);
  for (const Choice& output : outputs) {
    auto audio = OpenPair(driver, request, output, inputs, notes);
    if (!audio) {
      notes.push_back("The output " + Quoted(*output.device) + " can't be opened.");
      continue;
    }
    audio->server = devices.server;
    audio->state.mAudioOutputName = output.name;
    if (output.name != wanted.mAudioOutputName) {
      notes.push_back("\"" + wanted.mAudioOutputName + "\" isn't available: playing on the default output.");
    }
    return audio;
  }
  return nullptr;
}

}  // namespace

AudioResult OpenAudioStreams(AudioDriver& driver, const AudioRequest& request) {
  AudioResult result;
  const AudioDevices devices = ListDevices(driver);
  result.hasOutputs = std::any_of(devices.list.begin(), devices.list.end(),
                                  [](const AudioDevice& device) { return device.outputs > 0; });
  result.audio = OpenFrom(driver, request, devices, result.notes);
  result.asWanted = result.audio != nullptr;
  if (!result.audio && request.strict) {
    AudioRequest back = request;
    back.wanted = request.before;
    back.strict = false;
    // The notes so far tell of the refused attempt; what is opened now reports for itself.
    // asWanted stays false.
    result.notes.clear();
    result.audio = OpenFrom(driver, back, devices, result.notes);
  }
  return result;
}

OpenInput ReopenInput(AudioDriver& driver, const AppState& running, int inputs) {
  const AudioDevices devices = ListDevices(driver);
  for (const Choice& input : Choices(devices, Direction::kInput, running.mAudioInputName, false)) {
    // At the rate and buffer size of the running output, which isn't reopened for this.
    OpenInput open = OpenSeparateInput(driver, input, running.mSampleRate, running.mBufferFrames, inputs);
    if (open.stream) return open;
  }
  return {};
}

void CloseAudioStreams(AudioDriver& driver, std::unique_ptr<OpenAudio> audio) {
  if (!audio) return;
  // With no instrument connected or the stream lost there is nothing to fade, and waiting would
  // gain nothing.
  if (audio->played->IsConnected() && !audio->stream->IsLost()) {
    // What the driver still holds is thrown away when it closes, so its silence must get there first.
    audio->played->FadeOut();
    // With a latency of 512 at 48000 this is 1024 + 2400 = 3424 frames, about 71 ms.
    const int64_t heard =
        2 * audio->stream->LatencyFrames() + static_cast<int64_t>(kServerDelay * audio->state.mSampleRate);
    for (double waited = 0; waited < kLongestFade && audio->played->SilentFrames() <= heard;
         waited += kFadePoll) {
      driver.Wait(kFadePoll);
    }
  }
  // Before the closing, because a stream that hangs may outlive this call and still call back.
  audio->played->Disconnect();
  CloseStream(std::move(audio->input.stream));
  CloseStream(std::move(audio->stream));
}

bool CloseStream(std::unique_ptr<AudioStream> stream) {
  if (!stream) return true;
  // The box is shared with the function that empties it: if the time runs out, that function still
  // holds the stream, and returning from here doesn't destroy it.
  const auto box = std::make_shared<std::unique_ptr<AudioStream>>(std::move(stream));
  return Patiently<bool>(kLongestClose,
                         [box] {
                           box->reset();
                           return true;
                         })
      .has_value();
}
