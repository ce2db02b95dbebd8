#include "app/devices/rt_midi_driver.h"

#include <alsa/asoundlib.h>
#include <rtmidi/RtMidi.h>

#include <algorithm>

#include "app/devices/midi_ports.h"
#include "app/devices/quiet_libraries.h"

namespace {

const std::string kClient = "Velmora";  // how other programs see our ports

// Asked first, since the library complains at length about a computer without MIDI.
bool HasMidi() {
  SilenceSoundLibraries();
  snd_seq_t* sequencer = nullptr;
  if (snd_seq_open(&sequencer, "default", SND_SEQ_OPEN_DUPLEX, SND_SEQ_NONBLOCK) < 0) return false;
  snd_seq_close(sequencer);
  return true;
}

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
    Close(direction);
    return Try([&] {
      const bool input = direction == Direction::kInput;
      const std::shared_ptr<RtMidi> client = MakeClient(direction);
      if (port.empty()) {
        client->openVirtualPort((input ? "To " : "From ") + kClient);
      } else {
        const auto names = AllPorts(*client);
        const auto place = std::find(names.begin(), names.end(), port);
        if (place == names.end()) return false;
        client->openPort(static_cast<unsigned>(place - names.begin()),
                         input ? "RtMidi Input" : "RtMidi Output");
      }
      (input ? mInput : mOutput) = client;
      return true;
    });
  }

  void Close(Direction direction) override { (direction == Direction::kInput ? mInput : mOutput).reset(); }

  void Send(const uint8_t* bytes, size_t size) override {
    Try([&] {
      if (mOutput) static_cast<RtMidiOut&>(*mOutput).sendMessage(bytes, size);
      return true;
    });
  }

 private:
  std::shared_ptr<RtMidi> MakeClient(Direction direction) {
    if (direction == Direction::kOutput) return std::make_shared<RtMidiOut>(RtMidi::LINUX_ALSA, kClient);
    auto input = std::make_shared<RtMidiIn>(RtMidi::LINUX_ALSA, kClient);
    input->setCallback(
        [](double, std::vector<unsigned char>* message, void* driver) {
          const auto& receive = static_cast<RtMidiDriver*>(driver)->mReceive;
          if (receive) receive(message->data(), message->size());
        },
        this);
    input->ignoreTypes(false, true, false);  // only the clock's
    return input;
  }

  std::shared_ptr<RtMidi> mInput, mOutput;
};

}  // namespace

std::unique_ptr<MidiDriver> MakeRtMidiDriver() {
  if (!HasMidi()) return nullptr;
  return std::make_unique<RtMidiDriver>();
}
