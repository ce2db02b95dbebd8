/*
 * Asks the PulseAudio server three things at once, for its defaults, its outputs and its inputs,
 * and gathers the answers in one record. The callbacks run while ListPulseDevices waits, on its
 * own thread, so the record needs no lock. Defaults are marked only at the end, since their names
 * and the devices come in separate answers.
 */
#include <algorithm>
#include <string>

#include "app/devices/pulse_audio.h"
#include "app/devices/pulse_client.h"
#include "app/devices/stream_plan.h"

namespace {

// What the server tells, piece by piece.
struct Answers {
  std::string defaultOutput, defaultInput;
  std::vector<AudioDevice> list;
  // One for each question. A list calls back once per device and once more at its end or on error,
  // and only that last call counts.
  int missing = 3;
};

std::string Text(const char* text) {
  return text ? text : "";
}

// Outputs and inputs are described alike.
template <class Info>
AudioDevice Describe(const Info& info) {
  AudioDevice device;
  device.id = Text(info.name);
  device.name = Text(info.description);
  if (device.name.empty()) device.name = device.id;
  // The server converts whatever rate it gets.
  device.preferredRate = device.currentRate = static_cast<int>(info.sample_spec.rate);
  device.rates = {44100, 48000, 88200, 96000, 176400, 192000};
  AddUniqueRate(device.rates, device.currentRate);
  // The rate in use may not be a usual one; 32000 has to end up before 44100.
  std::sort(device.rates.begin(), device.rates.end());
  return device;
}

void OnServer(pa_context*, const pa_server_info* info, void* data) {
  auto& answers = *static_cast<Answers*>(data);
  --answers.missing;
  if (!info) return;
  answers.defaultOutput = Text(info->default_sink_name);
  answers.defaultInput = Text(info->default_source_name);
}

void OnOutput(pa_context*, const pa_sink_info* info, int end, void* data) {
  auto& answers = *static_cast<Answers*>(data);
  if (end || !info) {
    --answers.missing;
    return;
  }
  AudioDevice device = Describe(*info);
  // One channel is reported as two, six stay six.
  device.outputs = std::max<int>(2, info->sample_spec.channels);  // it mixes for a single loudspeaker
  answers.list.push_back(std::move(device));
}

void OnInput(pa_context*, const pa_source_info* info, int end, void* data) {
  auto& answers = *static_cast<Answers*>(data);
  if (end || !info) {
    --answers.missing;
    return;
  }
  AudioDevice device = Describe(*info);
  device.inputs = info->sample_spec.channels;
  device.isMonitor = info->monitor_of_sink != PA_INVALID_INDEX;
  answers.list.push_back(std::move(device));
}

}  // namespace

std::optional<std::vector<AudioDevice>> ListPulseDevices() {
  Answers answers;  // lives longer than the client, which may still write to it
  PulseClient client;
  if (!client.Connect()) return std::nullopt;
  for (pa_operation* question : {pa_context_get_server_info(client.Context(), OnServer, &answers),
                                 pa_context_get_sink_info_list(client.Context(), OnOutput, &answers),
                                 pa_context_get_source_info_list(client.Context(), OnInput, &answers)}) {
    // Giving up the handle doesn't cancel the question; its callback still comes.
    if (question) pa_operation_unref(question);
  }
  // No value means no complete answer in time; a server without devices gives an empty list
  // instead.
  if (!client.WaitUntil([&] { return answers.missing <= 0; })) return std::nullopt;
  for (AudioDevice& device : answers.list) {
    device.isDefaultOutput = device.outputs > 0 && device.id == answers.defaultOutput;
    device.isDefaultInput = device.inputs > 0 && device.id == answers.defaultInput;
  }
  return answers.list;
}
