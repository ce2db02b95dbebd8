/*
 * Puts the host on fake audio and MIDI devices and a settings file in a temporary folder, so that
 * tests decide when time passes. Start builds the host, also a second time to play a restart, and
 * Run moves the fake audio and the host's idle work on in turn. The audio outlives each host,
 * while the MIDI driver is copied for each new one.
 */
#pragma once

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <memory>
#include <sstream>
#include <string>
#include <vector>

#include "app/devices/device_host.h"
#include "fake_audio.h"
#include "tone_plug.h"

// Index 0 of mOpen is the input and 1 the output. An empty text there means closed, and a port
// opened without a name is noted as "own".
struct FakeMidi final : MidiDriver {
  std::vector<std::string> Ports(Direction direction) override {
    return direction == Direction::kInput ? mInputs : mOutputs;
  }
  bool Open(Direction direction, const std::string& port) override {
    mOpen[direction == Direction::kOutput] = port.empty() ? "own" : port;
    return true;
  }
  void Close(Direction direction) override { mOpen[direction == Direction::kOutput] = ""; }
  void Send(const uint8_t* bytes, size_t size) override { mSent.assign(bytes, bytes + size); }
  // Hands the news over and clears it, so each piece is told once.
  News TakeNews() override { return std::exchange(mNews, {}); }

  void Plug(const std::string& name) {
    mInputs.push_back(name);
    mNews.came = true;
  }
  // Only the loss of the port that is open is news. mOpen keeps its name until the host closes it.
  void Unplug(const std::string& name) {
    std::erase(mInputs, name);
    mNews.lost[0] |= mOpen[0] == name;
  }
  void Receive(std::initializer_list<uint8_t> bytes) { mReceive(bytes.begin(), bytes.size()); }

  std::vector<std::string> mInputs{"Midi Through:Midi Through Port-0", "Keys"}, mOutputs;
  std::string mOpen[2];
  News mNews;
  std::vector<uint8_t> mSent;
};

// The whole program with devices that the test plugs and unplugs.
struct Rig {
  // Somebody has chosen a rate and a buffer, unless the settings do.
  explicit Rig(std::string settings = "[audio]\n") {
    std::filesystem::create_directories(folder);
    const size_t audio = settings.find("[audio]\n");
    // The 8 is the length of "[audio]\n", so both lines land right below that heading. Settings
    // with an sr= of their own, or without the heading, stay as they are.
    if (settings.find("sr=") == settings.npos && audio != settings.npos)
      settings.insert(audio + 8, "sr=44100\nbuffer=512\n");
    std::ofstream(folder / "settings.ini") << settings;
  }
  ~Rig() {
    // The host goes first, so that it can't write into a folder that is already gone.
    host.reset();
    std::filesystem::remove_all(folder);
  }
  void Start() {
    // Copies the ports before the old host goes, since that host owns the driver midi points to.
    // Ports plugged in earlier are thus still there after a restart.
    auto ports = std::make_unique<FakeMidi>(*midi);
    host.reset();
    lines.clear();
    midi = ports.get();
    IPlugAPPHost::Parts parts;
    parts.makePlug = [this](const iplug::InstanceInfo& info) {
      auto made = std::make_unique<TonePlug>(info);
      plug = made.get();
      return made;
    };
    parts.audio = audio;
    parts.midi = std::move(ports);
    parts.settings = folder / "settings.ini";
    parts.say = [this](const std::string& line) { lines += line + "\n"; };
    parts.thread = DeviceThread::Mode::kAtOnce;
    host = std::make_unique<IPlugAPPHost>(std::move(parts));
    host->Init();
    host->TryToChangeAudio();
  }
  // Steps of 20 ms, each followed by idle work, so the host can react between buffers.
  void Run(double seconds) {
    for (double t = 0; t < seconds; t += 0.02) {
      audio->Run(0.02);
      host->OnIdle();
    }
  }
  // New samples must have come, and the last must be 0.5. Needs a stream that plays.
  bool IsHeard() {
    const size_t before = audio->Playing().heard.size();
    Run(0.1);
    const auto& heard = audio->Playing().heard;
    return heard.size() > before && heard.back() == 0.5f;
  }
  std::string Settings() const {
    std::stringstream text;
    text << std::ifstream(folder / "settings.ini").rdbuf();
    return text.str();
  }
  bool Says(const std::string& text) const { return lines.find(text) != std::string::npos; }

  // The process number keeps tests that run side by side out of each other's settings.
  const std::filesystem::path folder =
      std::filesystem::path(testing::TempDir()) / ("velmora-rig-" + std::to_string(getpid()));
  std::shared_ptr<FakeAudio> audio = std::make_shared<FakeAudio>();
  // Stands in until the first Start, so a test can change the ports through midi before there is a
  // host.
  FakeMidi firstMidi;
  FakeMidi* midi = &firstMidi;
  std::string lines;
  TonePlug* plug = nullptr;
  std::unique_ptr<IPlugAPPHost> host;
};
