/*
 * Plays and records through a JACK server, and shows its clients as devices. List() reads the
 * server's ports through the connection of the stream that plays, or through a short-lived one of
 * its own. Open() builds a stream with its own client: it registers ports, sets the callbacks,
 * activates the client and then lays cables to the device's ports. From then on the server calls
 * Play() for each buffer. Its other callbacks mostly raise flags, which IsLost() and IsLedBack()
 * look into when asked.
 */
#include "app/devices/jack_audio.h"

#include <jack/jack.h>

#include <algorithm>
#include <atomic>
#include <string>

// A connection to the server, under the name that patchbays show.
class JackClient {
 public:
  // Never starts a server: without a running one the client is null, and IsConnected() says no.
  // The shutdown callback keeps this object's address, which is why it can't be copied.
  JackClient() : mClient(jack_client_open("Velmora", JackNoStartServer, nullptr)) {
    if (mClient)
      jack_on_shutdown(
          mClient, [](void* client) { static_cast<JackClient*>(client)->mEnded = true; }, this);
  }
  ~JackClient() {
    if (mClient) jack_client_close(mClient);
  }
  JackClient(const JackClient&) = delete;
  JackClient& operator=(const JackClient&) = delete;

  bool IsConnected() const { return mClient && !mEnded; }
  jack_client_t* Get() const { return mClient; }

 private:
  jack_client_t* const mClient;
  std::atomic<bool> mEnded{false};
};

namespace {

struct Port {
  std::string name;       // "system:playback_1"
  std::string client;     // "system"
  bool isSocket = false;  // of a sound card
};

// Those in one direction. PipeWire lists what a card plays among its inputs, before the microphone. So where
// there are sockets, only these count, or the instrument would hear itself.
std::vector<Port> ListPorts(jack_client_t* client, JackPortFlags direction) {
  std::vector<Port> ports;
  const char** names = jack_get_ports(client, nullptr, JACK_DEFAULT_AUDIO_TYPE, direction);
  for (const char** name = names; name && *name; ++name) {
    const jack_port_t* port = jack_port_by_name(client, *name);
    // The client that lists may be the one that plays, and its own ports are no device.
    if (!port || jack_port_is_mine(client, port)) continue;
    const std::string_view whole = *name;
    ports.push_back({*name, std::string(whole.substr(0, whole.find(':'))),
                     (jack_port_flags(port) & JackPortIsPhysical) != 0});
  }
  jack_free(names);
  std::vector<std::string> cards;
  for (const Port& port : ports) {
    if (port.isSocket) cards.push_back(port.client);
  }
  // Needs the full list of cards first, as a card's other ports may come before its sockets. With
  // "card:monitor_1" and the socket "card:capture_1", only the second stays; a client without
  // sockets keeps all its ports.
  std::erase_if(ports, [&](const Port& port) {
    return !port.isSocket && std::count(cards.begin(), cards.end(), port.client) > 0;
  });
  return ports;
}

std::vector<AudioDevice> ListClients(jack_client_t* client) {
  std::vector<AudioDevice> list;
  // The server has one rate for everybody, so each device offers just this one.
  const int rate = static_cast<int>(jack_get_sample_rate(client));
  for (const JackPortFlags direction : {JackPortIsInput, JackPortIsOutput}) {
    const bool plays = direction == JackPortIsInput;  // what is an output for us takes sound in
    bool hasDefault = false;
    for (const Port& port : ListPorts(client, direction)) {
      auto device =
          std::find_if(list.begin(), list.end(), [&](const AudioDevice& d) { return d.id == port.client; });
      if (device == list.end()) {
        device = list.emplace(list.end());
        device->id = device->name = port.client;
        device->rates = {rate};
        device->preferredRate = device->currentRate = rate;
      }
      ++(plays ? device->outputs : device->inputs);
      // The first socket in each direction makes its client the default. Where there are only
      // other programs, no device is one.
      if (hasDefault || !port.isSocket) continue;
      hasDefault = true;
      (plays ? device->isDefaultOutput : device->isDefaultInput) = true;
    }
  }
  return list;
}

class JackStream final : public AudioStream {
 public:
  explicit JackStream(std::shared_ptr<StreamCallback> callback)
      : mCallback(std::move(callback)), mClient(std::make_shared<JackClient>()) {}
  // Play() must not be called while the members go, and the client alone doesn't ensure that, as
  // it may live longer than the stream.
  ~JackStream() override {
    if (mClient->Get()) jack_deactivate(mClient->Get());  // others may still list devices with it
  }

  bool Open(const StreamRequest& request);
  const std::shared_ptr<JackClient>& Client() const { return mClient; }

  int Frames() const override { return mFrames; }
  int LatencyFrames() const override { return mLatency; }
  // Output and input latency together are the way round, which is one buffer through such a cable.
  // With 256 frames and an output latency of 1024, the input gets 256 - 1024 = -768.
  int InputLatencyFrames() const override { return IsLedBack() ? mFrames - mLatency : mInputLatency; }
  bool IsLost() const override;
  // While another program exports a song, the server runs as fast as it can.
  bool RunsInRealTime() const override { return false; }

 private:
  bool MakePorts(int count, const char* name, unsigned long flags, std::vector<jack_port_t*>& ports) const;
  bool Connect(const std::vector<jack_port_t*>& ports, const std::string& device, JackPortFlags direction);
  bool IsLedBack() const;
  int Latency(const std::vector<jack_port_t*>& ports, jack_latency_callback_mode_t mode) const;
  int Play(jack_nframes_t frames);  // [audio thread]

  const std::shared_ptr<StreamCallback> mCallback;
  const std::shared_ptr<JackClient> mClient;
  std::vector<jack_port_t*> mOutPorts, mInPorts;
  std::vector<float*> mOut, mIn;
  std::vector<std::string> mPartners;  // the device's ports
  std::atomic<int> mFrames{0};
  int mRate = 0, mLatency = 0, mInputLatency = 0;
  // Raised by the server's notifications and taken back by the const queries. A notification must
  // not call the server itself, so the questions wait until then.
  mutable std::atomic<bool> mPortsWent{false}, mCablesMoved{false}, mIsLedBack{false};
  mutable std::atomic<bool> mLost{false};
};

bool JackStream::Open(const StreamRequest& request) {
  jack_client_t* const client = mClient->Get();
  if (!client ||
      !MakePorts(request.outputChannels, "out_", JackPortIsOutput | JackPortIsTerminal, mOutPorts) ||
      !MakePorts(request.inputChannels, "in_", JackPortIsInput | JackPortIsTerminal, mInPorts)) {
    return false;
  }
  // Sized before activation, as Play() may run before the cables are laid, and it writes into
  // these without allocating.
  mOut.resize(mOutPorts.size());
  mIn.resize(mInPorts.size());
  mRate = static_cast<int>(jack_get_sample_rate(client));
  // A client can't choose the rate, so a request for any other is refused.
  if (mRate != request.rate) return false;
  mFrames = static_cast<int>(jack_get_buffer_size(client));

  const auto onBuffer = [](jack_nframes_t frames, void* stream) {
    return static_cast<JackStream*>(stream)->Play(frames);
  };
  const auto onSize = [](jack_nframes_t frames, void* stream) {
    static_cast<JackStream*>(stream)->mFrames = static_cast<int>(frames);
    return 0;
  };
  const auto onRate = [](jack_nframes_t rate, void* data) {
    auto* stream = static_cast<JackStream*>(data);
    // At another rate the sound would have the wrong pitch. A notice that repeats the present rate
    // changes nothing.
    if (static_cast<int>(rate) != stream->mRate) stream->mLost = true;
    return 0;
  };
  const auto onPort = [](jack_port_id_t, int came, void* stream) {
    if (!came) static_cast<JackStream*>(stream)->mPortsWent = true;
  };
  const auto onCable = [](jack_port_id_t, jack_port_id_t, int, void* stream) {
    static_cast<JackStream*>(stream)->mCablesMoved = true;
  };
  jack_set_process_callback(client, onBuffer, this);
  jack_set_buffer_size_callback(client, onSize, this);
  jack_set_sample_rate_callback(client, onRate, this);
  jack_set_port_registration_callback(client, onPort, this);
  jack_set_port_connect_callback(client, onCable, this);
  // JACK takes callbacks only before activation and cables only after it. When a step fails, the
  // caller drops the stream, and ports and cables go with its client.
  if (jack_activate(client) != 0 || !Connect(mOutPorts, request.output, JackPortIsInput) ||
      !Connect(mInPorts, request.input, JackPortIsOutput)) {
    return false;
  }
  // Read after connecting, since latencies follow from the cables, and the input first, since a
  // stream without outputs derives the other from it: 512 with buffers of 256 gives 256.
  mInputLatency = Latency(mInPorts, JackCaptureLatency);
  mLatency = mOutPorts.empty() ? mInputLatency - mFrames : Latency(mOutPorts, JackPlaybackLatency);
  return true;
}

bool JackStream::MakePorts(int count, const char* name, unsigned long flags,
                           std::vector<jack_port_t*>& ports) const {
  for (int i = 1; i <= count; ++i) {
    jack_port_t* port = jack_port_register(mClient->Get(), (name + std::to_string(i)).c_str(),
                                           JACK_DEFAULT_AUDIO_TYPE, flags, 0);
    if (!port) return false;
    ports.push_back(port);
  }
  return true;
}

// Pairs the ports in the order of the server's list; `direction` is that of the device's ports.
// Spare ones of the device stay free, but too few are a failure. Without own ports there is
// nothing to do, and it succeeds.
bool JackStream::Connect(const std::vector<jack_port_t*>& ports, const std::string& device,
                         JackPortFlags direction) {
  size_t next = 0;
  for (const Port& partner : ListPorts(mClient->Get(), direction)) {
    if (next == ports.size()) break;
    if (partner.client != device) continue;
    const char* own = jack_port_name(ports[next++]);
    const bool plays = direction == JackPortIsInput;
    // JACK wants the source first, so the order turns with the direction.
    if (jack_connect(mClient->Get(), plays ? own : partner.name.c_str(),
                     plays ? partner.name.c_str() : own) != 0) {
      return false;
    }
    mPartners.push_back(partner.name);
  }
  return next == ports.size();
}

int JackStream::Latency(const std::vector<jack_port_t*>& ports, jack_latency_callback_mode_t mode) const {
  if (ports.empty()) return 0;
  jack_latency_range_t range{};
  jack_port_get_latency_range(ports[0], mode, &range);
  // The first port speaks for all. A device that reports less than one buffer counts as one
  // buffer.
  return std::max(static_cast<int>(range.max), mFrames.load());
}

// A cable from our output to our input passes by the device: what is played comes with the next buffer.
bool JackStream::IsLedBack() const {
  // The flag is cleared before the server is asked, so a cable moved meanwhile leads to another
  // look. Without news the last answer holds.
  if (!mOutPorts.empty() && !mInPorts.empty() && mCablesMoved.exchange(false)) {
    mIsLedBack = std::any_of(mOutPorts.begin(), mOutPorts.end(), [this](const jack_port_t* out) {
      return jack_port_connected_to(mInPorts[0], jack_port_name(out)) != 0;
    });
  }
  return mIsLedBack;
}

// Whoever pulls a cable in a patchbay wants silence, but a device that is gone needs a stand-in.
bool JackStream::IsLost() const {
  // Only the device's ports matter: when another program closes, its ports go too, but no name in
  // mPartners is missing. Once lost, the stream stays lost, even if the port returns.
  if (mPortsWent.exchange(false)) {
    for (const std::string& name : mPartners)
      mLost = mLost || !jack_port_by_name(mClient->Get(), name.c_str());
  }
  return mLost || !mClient->IsConnected();
}

int JackStream::Play(jack_nframes_t frames) {
  const auto read = [frames](const std::vector<jack_port_t*>& ports, std::vector<float*>& buffers) {
    for (size_t c = 0; c < ports.size(); ++c) {
      buffers[c] = static_cast<float*>(jack_port_get_buffer(ports[c], frames));
    }
  };
  // Fetched anew for every buffer, as JACK may move them between two calls.
  read(mOutPorts, mOut);
  read(mInPorts, mIn);
  mCallback->OnAudio(mIn.data(), mOut.data(), static_cast<int>(frames));
  return 0;
}

}  // namespace

// The weak pointer lets a closed stream's client go. Whoever gets the client here keeps it open
// while using it, even if the stream ends meanwhile.
std::shared_ptr<JackClient> JackAudio::Playing() {
  std::lock_guard lock(mMutex);
  auto client = mPlaying.lock();
  return client && client->IsConnected() ? client : nullptr;
}

std::optional<std::vector<AudioDevice>> JackAudio::List() {
  auto client = Playing();
  if (!client) client = std::make_shared<JackClient>();
  if (!client->IsConnected()) return std::nullopt;
  auto list = ListClients(client->Get());
  // A server without a sound card to play on counts as none at all, so the caller gets no list
  // instead of one without a default.
  if (std::none_of(list.begin(), list.end(),
                   [](const AudioDevice& device) { return device.isDefaultOutput; })) {
    return std::nullopt;
  }
  return list;
}

std::unique_ptr<AudioStream> JackAudio::Open(const StreamRequest& request,
                                             std::shared_ptr<StreamCallback> callback) {
  auto stream = std::make_unique<JackStream>(std::move(callback));
  if (!stream->Open(request)) return nullptr;
  std::lock_guard lock(mMutex);
  // Only after success, so that List() never borrows the client of a stream that failed to open.
  mPlaying = stream->Client();
  return stream;
}
