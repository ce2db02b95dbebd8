/*
 * Plays the part of a computer's sound hardware in tests: it keeps a list of devices, hands out
 * streams and calls their callbacks as the test moves time on. Open records the request and the
 * stream; Run then finds the stream that is due first, moves the clock there, lets it hear a sine
 * and keeps what it plays. A closed stream stays in mStreams, so a test can still look at what was
 * heard.
 */
#pragma once

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>
#include <memory>
#include <numbers>
#include <string>
#include <vector>

#include "app/devices/audio_driver.h"
#include "support/steady_clock.h"

// Sound devices without hardware, on a clock that the test steps.
class FakeAudio final : public AudioDriver {
 public:
  struct Stream {
    StreamRequest request;
    std::shared_ptr<StreamCallback> callback;
    double next = 0;  // when the device wants its next buffer
    // Counted across buffers, so that the microphone's sine goes on without a jump from one buffer
    // to the next.
    int64_t framesIn = 0;
    std::vector<float> heard;  // the first output channel
    bool open = true;
    std::string movedTo;
  };

  FakeAudio() {
    mDevices.server = "Fake";
    Plug("Speakers", 0, 2).isDefaultOutput = true;
    Plug("Microphone", 2, 0).isDefaultInput = true;
  }

  // The reference points into the list: change the device at once, as the constructor does, and
  // don't keep it across another Plug or Unplug.
  AudioDevice& Plug(const std::string& name, int inputs, int outputs) {
    AudioDevice device;
    device.id = device.name = name;
    device.inputs = inputs;
    device.outputs = outputs;
    device.rates = {44100, 48000};
    device.preferredRate = device.currentRate = 48000;
    mDevices.list.push_back(device);
    return mDevices.list.back();
  }
  void Unplug(const std::string& name) {
    std::erase_if(mDevices.list, [&](const AudioDevice& device) { return device.name == name; });
  }
  // As a server does when a device goes, or as somebody tells it to.
  void Move(const std::string& id) { Playing().request.output = Playing().movedTo = id; }
  void SetServer(const std::string& name) { mDevices.server = name; }
  AudioDevice* Find(const std::string& name) {
    for (AudioDevice& device : mDevices.list) {
      if (device.name == name) return &device;
    }
    return nullptr;
  }

  // All that a device can refuse.
  std::function<bool(const StreamRequest&)> mAccepts = [](const StreamRequest&) { return true; };
  int mGranted = 0;      // buffer size, if not what was asked for
  double mHertz = 1000;  // what every microphone hears
  std::vector<StreamRequest> mAsked;
  std::vector<std::shared_ptr<Stream>> mStreams;
  int mListed = 0;

  int OpenStreams() const {
    return static_cast<int>(
        std::count_if(mStreams.begin(), mStreams.end(), [](const auto& stream) { return stream->open; }));
  }
  // The open stream that plays, or the last one.
  Stream& Playing() {
    for (auto& stream : mStreams) {
      if (stream->open && !stream->request.output.empty()) return *stream;
    }
    for (auto stream = mStreams.rbegin(); stream != mStreams.rend(); ++stream) {
      if (!(*stream)->request.output.empty()) return **stream;
    }
    return *mStreams.back();
  }

  AudioDevices List() override {
    ++mListed;
    return mDevices;
  }

  std::unique_ptr<AudioStream> Open(const StreamRequest& request,
                                    std::shared_ptr<StreamCallback> callback) override {
    mAsked.push_back(request);
    if (!mAccepts(request)) return nullptr;
    auto stream = std::make_shared<Stream>();
    stream->request = request;
    // mAsked keeps the size that the program wanted, while the stream and its handle go by the
    // granted one.
    if (mGranted > 0) stream->request.frames = mGranted;
    stream->callback = std::move(callback);
    stream->next = mNow;
    mStreams.push_back(stream);
    return std::make_unique<Handle>(stream);
  }

  void Wait(double seconds) override { Run(seconds); }

  void Run(double seconds) {
    const double end = mNow + seconds;
    while (Stream* stream = NextDue(end)) {
      // A stream whose device was away is behind, and time must not go back. It gets the buffers
      // it missed one after another, at the present time.
      MoveTo(std::max(stream->next, mNow));
      Call(*stream);
      // Counted from the due time and not from mNow, so nothing drifts: 128 frames at 48000 last
      // 2.67 ms, so Run(0.02) calls a fresh stream 8 times and the next Run goes on at 21.33 ms.
      stream->next += static_cast<double>(stream->request.frames) / stream->request.rate;
    }
    MoveTo(end);
  }

 private:
  struct Handle final : AudioStream {
    explicit Handle(std::shared_ptr<Stream> stream) : mStream(std::move(stream)) {}
    ~Handle() override {
      mStream->open = false;
      // The stream's record lives on without its callback. NextDue passes over closed streams, so
      // the empty pointer isn't called.
      mStream->callback.reset();
    }
    int Frames() const override { return mStream->request.frames; }
    int LatencyFrames() const override { return 2 * mStream->request.frames; }
    // An unplugged device shows as silence and a gap in List, not as a lost stream.
    bool IsLost() const override { return false; }
    std::string MovedTo() const override { return mStream->movedTo; }
    std::shared_ptr<Stream> mStream;
  };

  bool IsThere(const std::string& id) {
    return id.empty() || std::any_of(mDevices.list.begin(), mDevices.list.end(),
                                     [&](const AudioDevice& device) { return device.id == id; });
  }
  Stream* NextDue(double end) {
    Stream* next = nullptr;
    for (auto& stream : mStreams) {
      if (!stream->open || !IsThere(stream->request.output) || !IsThere(stream->request.input)) continue;
      // A buffer due exactly at the end waits for the next Run; of two due together, the stream
      // opened earlier goes first.
      if (stream->next < end && (!next || stream->next < next->next)) next = stream.get();
    }
    return next;
  }
  void MoveTo(double time) {
    // Both clocks move here by the same amount; setting mNow elsewhere would part them.
    mClock.Advance(time - mNow);
    mNow = time;
  }
  void Call(Stream& stream) {
    const StreamRequest& request = stream.request;
    std::vector<std::vector<float>> in(request.inputChannels, std::vector<float>(request.frames));
    // Far outside the usual range of samples, so what the callback leaves unwritten stands out in
    // heard.
    std::vector<std::vector<float>> out(request.outputChannels, std::vector<float>(request.frames, 9.0f));
    std::vector<float*> ins, outs;
    for (int i = 0; i < request.frames; ++i, ++stream.framesIn) {
      const double phase = mHertz * static_cast<double>(stream.framesIn) / request.rate;
      for (auto& channel : in) channel[i] = static_cast<float>(0.5 * std::sin(2 * std::numbers::pi * phase));
    }
    for (auto& channel : in) ins.push_back(channel.data());
    for (auto& channel : out) outs.push_back(channel.data());
    stream.callback->OnAudio(ins.data(), outs.data(), request.frames);
    if (!out.empty()) stream.heard.insert(stream.heard.end(), out[0].begin(), out[0].end());
  }

  TestClock mClock;
  double mNow = 0;
  AudioDevices mDevices;
};
