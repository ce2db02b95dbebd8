/*
 * Lists, opens and closes MIDI ports through RtMidi on ALSA, with at most one open client for each
 * direction. Incoming messages go from the library's callback to mReceive, and Send passes bytes
 * to the open output. Exceptions of the library stop at Try, so a failure shows as false or as an
 * empty list. Opening and closing also tell the PortWatch which port to follow.
 */
#include "app/devices/rt_midi_driver.h"

#include <rtmidi/RtMidi.h>

#include <algorithm>

#include "app/devices/midi_ports.h"
#include "app/devices/port_watch.h"
#include "app/devices/quiet_libraries.h"

namespace {

const std::string kClient = "Velmora";  // how other programs see our ports

// False means either that the function said so or that it threw; callers can't tell which.
template <class F>
bool Try(F function) {
  try {
    return function();
  } catch (const std::exception&) {
    return false;
  }
}

std::vector<std::string> AllPorts(RtMidi& midi) {
  std::vector<std::string> names;
  for (unsigned i = 0; i < midi.getPortCount(); ++i) names.push_back(midi.getPortName(i));
  return PlainPortNames(names);
}

// Each port that opens gets a client of its own: an old one would keep the name and openness it had.
class RtMidiDriver final : public MidiDriver {
 public:
  explicit RtMidiDriver(std::unique_ptr<PortWatch> watch) : mWatch(std::move(watch)) {}

  News TakeNews() override { return mWatch->TakeNews(); }

  std::vector<std::string> Ports(Direction direction) override {
    std::vector<std::string> names;
    Try([&] {
      names = AllPorts(*MakeClient(direction));
      return true;
    });
    std::erase_if(names, [](const std::string& name) { return name.rfind(kClient + ":", 0) == 0; });
    return names;
  }

  bool Open(Direction direction, const std::string& port) override {
    // Closing comes first, so an Open that fails leaves this direction without a port.
    Close(direction);
    return Try([&] {
      const bool input = direction == Direction::kInput;
      const std::shared_ptr<RtMidi> client = MakeClient(direction);
      // No name means a virtual port that others connect to. There is nothing to follow then, and
      // Close has just cleared that.
      if (port.empty()) {
        client->openVirtualPort((input ? "To " : "From ") + kClient);
      } else {
        // The place in this list serves as the port number, so PlainPortNames has to keep the
        // count and the order. Of equal names the first is taken.
        const auto names = AllPorts(*client);
        const auto place = std::find(names.begin(), names.end(), port);
        if (place == names.end()) return false;
        const auto number = static_cast<unsigned>(place - names.begin());
        mWatch->Follow(direction, client->getPortName(number));  // before it can get lost
        client->openPort(number, input ? "RtMidi Input" : "RtMidi Output");
      }
      (input ? mInput : mOutput) = client;
      return true;
    });
  }

  void Close(Direction direction) override {
    mWatch->Follow(direction, "");
    (direction == Direction::kInput ? mInput : mOutput).reset();
  }

  void Send(const uint8_t* bytes, size_t size) override {
    Try([&] {
      // The cast holds because mOutput only gets clients made for kOutput, which are RtMidiOut.
      // Without an open output the bytes are dropped.
      if (mOutput) static_cast<RtMidiOut&>(*mOutput).sendMessage(bytes, size);
      return true;
    });
  }

 private:
  std::shared_ptr<RtMidi> MakeClient(Direction direction) {
    if (direction == Direction::kOutput) return std::make_shared<RtMidiOut>(RtMidi::LINUX_ALSA, kClient);
    auto input = std::make_shared<RtMidiIn>(RtMidi::LINUX_ALSA, kClient);
    // Set before the port opens, so that no message ends up in the library's queue instead.
    input->setCallback(
        [](double, std::vector<unsigned char>* message, void* driver) {
          const auto& receive = static_cast<RtMidiDriver*>(driver)->mReceive;
          if (receive) receive(message->data(), message->size());
        },
        this);
    input->ignoreTypes(false, true, false);  // only the clock's
    return input;
  }

  const std::unique_ptr<PortWatch> mWatch;
  std::shared_ptr<RtMidi> mInput, mOutput;
};

}  // namespace

std::unique_ptr<MidiDriver> MakeRtMidiDriver() {
  SilenceSoundLibraries();
  // Asked first, since the library complains at length about a computer without MIDI.
  auto watch = PortWatch::Make();
  return watch ? std::make_unique<RtMidiDriver>(std::move(watch)) : nullptr;
}
