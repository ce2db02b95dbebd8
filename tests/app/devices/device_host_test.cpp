#include "app/devices/device_host.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <sstream>

#include "fake_audio.h"
#include "tone_plug.h"

using iplug::IMidiMsg;

namespace {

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

  std::vector<std::string> mInputs{"Midi Through:Midi Through Port-0", "Keys"}, mOutputs;
  std::string mOpen[2];
  std::vector<uint8_t> mSent;
};

// The whole program with devices that the test plugs and unplugs.
struct Rig {
  explicit Rig(const std::string& settings = "") {
    std::filesystem::create_directories(folder);
    if (!settings.empty()) std::ofstream(folder / "settings.ini") << settings;
  }
  ~Rig() {
    host.reset();
    std::filesystem::remove_all(folder);
  }
  void Start() {
    host.reset();
    lines.clear();
    auto ports = std::make_unique<FakeMidi>();
    *ports = *midi;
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
  void Run(double seconds) {
    for (double t = 0; t < seconds; t += 0.02) {
      audio->Run(0.02);
      host->OnIdle();
    }
  }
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

  const std::filesystem::path folder =
      std::filesystem::path(testing::TempDir()) /
      (std::string("rig-") + testing::UnitTest::GetInstance()->current_test_info()->name());
  std::shared_ptr<FakeAudio> audio = std::make_shared<FakeAudio>();
  FakeMidi firstMidi;
  FakeMidi* midi = &firstMidi;
  std::string lines;
  TonePlug* plug = nullptr;
  std::unique_ptr<IPlugAPPHost> host;
};

TEST(DeviceHost, SoundRisesFromZeroAndFallsToZero) {
  Rig rig;
  rig.Start();
  rig.Run(0.1);
  auto& heard = rig.audio->Playing().heard;
  const auto first = std::find_if(heard.begin(), heard.end(), [](float x) { return x != 0; }) - heard.begin();
  EXPECT_EQ(first % 512, 1);
  EXPECT_FLOAT_EQ(heard[first + 255], 0.25f);
  EXPECT_FLOAT_EQ(heard[first + 510], 0.5f * 511 / 512);

  const size_t end = heard.size();
  rig.host.reset();
  EXPECT_EQ(rig.audio->OpenStreams(), 0);
  EXPECT_FLOAT_EQ(heard[end], 0.5f * 511 / 512);
  EXPECT_EQ(heard[end + 511], 0.0f);
  // What the driver still holds when it closes is silence.
  EXPECT_GE(heard.size(), end + 3 * 512);
  EXPECT_EQ(heard.back(), 0.0f);
}

TEST(DeviceHost, LargerBuffersThanAgreedComeInPieces) {
  Rig rig;
  rig.Start();
  rig.audio->Playing().request.frames = 3000;
  EXPECT_TRUE(rig.IsHeard());
  EXPECT_EQ(rig.plug->mLargestBuffer, 512);
}

TEST(DeviceHost, AMissingDeviceKeepsItsPlaceInTheSettings) {
  Rig rig(
      "[audio]\noutdev=Interface\nindev=Line\nsr=44100\nbuffer=256\n[Settings]\nother=1\n[midi]\nindev="
      "Organ\n");
  rig.audio->mAccepts = [](const StreamRequest& request) { return request.rate == 48000; };
  rig.Start();
  EXPECT_TRUE(rig.IsHeard());
  EXPECT_EQ(rig.host->Running()->device, "Speakers");
  EXPECT_EQ(rig.midi->mOpen[0], "Keys");
  rig.host->UpdateINI();
  const std::string settings = rig.Settings();
  for (const char* line : {"outdev=Interface", "indev=Line", "sr=44100", "other=1", "indev=Organ"}) {
    EXPECT_NE(settings.find(line), std::string::npos) << line;
  }

  rig.audio->mAccepts = [](const StreamRequest&) { return true; };
  rig.audio->Plug("maker: Interface", 0, 4);
  rig.Start();
  EXPECT_EQ(rig.host->Running()->device, "Interface");
}

TEST(DeviceHost, TheFirstKeyboardIsTakenAndRemembered) {
  Rig rig;
  rig.midi->mInputs = {"Midi Through:Midi Through Port-0"};
  rig.Start();
  EXPECT_EQ(rig.midi->mOpen[0], "own");
  rig.midi->mInputs.push_back("Keys");
  rig.Start();
  EXPECT_EQ(rig.midi->mOpen[0], "Keys");
  EXPECT_NE(rig.Settings().find("indev=Keys"), std::string::npos);
  EXPECT_TRUE(rig.Says("MIDI input: Keys"));
}

TEST(DeviceHost, KeysReachTheNextBufferAndNoBurstLeavesANoteHanging) {
  Rig rig;
  rig.Start();
  rig.Run(0.1);
  for (int i = 0; i < 5000; ++i) {
    const uint8_t on[] = {0x90, static_cast<uint8_t>(i % 128), 100};
    rig.midi->mReceive(on, 3);
  }
  for (int i = 0; i < 5000; ++i) {
    const uint8_t off[] = {0x80, static_cast<uint8_t>(i / 40), 0};
    rig.midi->mReceive(off, 3);
  }
  const std::vector<uint8_t> sysEx(513, 0xF0);
  rig.midi->mReceive(sysEx.data(), 513);
  rig.midi->mReceive(sysEx.data(), 512);
  rig.audio->Run(0.02);
  bool sounding[128] = {};
  for (const IMidiMsg& msg : rig.plug->mMidi) {
    if (msg.IsNoteOn()) sounding[msg.NoteNumber()] = true;
    if (msg.IsNoteOff()) sounding[msg.NoteNumber()] = false;
    if (msg.StatusMsg() == IMidiMsg::kControlChange && msg.mData1 == 123) std::fill_n(sounding, 128, false);
  }
  EXPECT_EQ(std::count(sounding, sounding + 128, true), 0);
  EXPECT_EQ(rig.plug->mSysEx, (std::vector<int>{512}));
}

TEST(DeviceHost, MessagesLeaveAtTheirTrueLength) {
  Rig rig("[midi]\noutdev=virtual output\n");
  rig.Start();
  rig.plug->SendMidiMsg({0, 0xC0, 5, 0});
  EXPECT_EQ(rig.midi->mSent, (std::vector<uint8_t>{0xC0, 5}));
}

TEST(DeviceHost, KeysStruckWhileNothingPlaysStaySilent) {
  Rig rig;
  rig.audio->Unplug("Speakers");
  rig.Start();
  EXPECT_TRUE(rig.Says("No sound"));
  const uint8_t on[] = {0x90, 60, 100}, pedal[] = {0xB0, 64, 127};
  rig.midi->mReceive(on, 3);
  rig.midi->mReceive(pedal, 3);
  rig.Run(2);
  rig.audio->Plug("Speakers", 0, 2).isDefaultOutput = true;
  rig.Run(1.5);
  EXPECT_TRUE(rig.IsHeard());
  EXPECT_EQ(rig.plug->mMidi, (std::vector<IMidiMsg>{{0, 0xB0, 64, 127}}));
}

TEST(DeviceHost, RefusedSettingsBringBackTheEarlierOnes) {
  Rig rig;
  rig.Start();
  AppState wanted = rig.host->State();
  wanted.mSampleRate = 48000;
  wanted.mBufferFrames = 128;
  wanted.mMidiInChannel = 3;
  rig.audio->mAsked.clear();
  rig.audio->mAccepts = [](const StreamRequest& request) { return request.frames == 512; };
  bool changed = true;
  rig.host->ChangeAudio(wanted, [&](bool result) { changed = result; });
  EXPECT_FALSE(changed);
  EXPECT_TRUE(rig.IsHeard());
  EXPECT_EQ(rig.host->State().mSampleRate, 44100);
  EXPECT_EQ(rig.host->State().mBufferFrames, 512);
  const auto& asked = rig.audio->mAsked;
  ASSERT_GE(asked.size(), 9u);  // both rates with all sizes, then what worked
  EXPECT_EQ(asked[0].rate, 48000);
  EXPECT_EQ(asked[0].frames, 128);
  EXPECT_EQ(asked[1].frames, 1024);
  EXPECT_EQ(asked[4].rate, 44100);

  rig.audio->mAccepts = [](const StreamRequest&) { return true; };
  rig.host->ChangeAudio(wanted, [&](bool result) { changed = result; });
  EXPECT_TRUE(changed);
  EXPECT_EQ(rig.host->State().mBufferFrames, 128);
  EXPECT_EQ(rig.host->State().mMidiInChannel, 0);  // not an audio setting
}

TEST(DeviceHost, AMicrophoneThatFailsNeverTakesTheSoundAway) {
  Rig rig;
  rig.audio->mAccepts = [](const StreamRequest& request) { return request.input.empty(); };
  rig.Start();
  EXPECT_TRUE(rig.IsHeard());
  EXPECT_TRUE(rig.Says("playing without it"));
}

TEST(DeviceHost, LostDevicesAreReplacedAndTheSettingsKeepThem) {
  Rig rig("[audio]\noutdev=Interface\nindev=Line\n");
  rig.audio->Plug("Interface", 0, 2);
  rig.audio->Plug("Line", 2, 0);
  rig.Start();
  rig.Run(1);
  EXPECT_EQ(rig.host->Running()->input.device, "Line");

  const int resets = rig.plug->mResets;
  rig.audio->Unplug("Line");
  rig.Run(1.5);
  EXPECT_EQ(rig.host->Running()->input.device, "Microphone");
  EXPECT_EQ(rig.plug->mResets, resets);  // the sound went on
  rig.audio->Unplug("Microphone");
  rig.Run(1.5);
  EXPECT_EQ(rig.host->Running()->input.device, "");
  EXPECT_EQ(rig.plug->mResets, resets);

  rig.audio->Unplug("Interface");
  rig.Run(1.5);
  EXPECT_EQ(rig.host->Running()->device, "Speakers");
  EXPECT_TRUE(rig.IsHeard());

  rig.audio->Unplug("Speakers");
  rig.Run(5);
  EXPECT_EQ(rig.host->Running(), nullptr);
  rig.audio->Plug("Speakers", 0, 2).isDefaultOutput = true;
  rig.Run(1.2);
  EXPECT_TRUE(rig.IsHeard());
  EXPECT_EQ(rig.host->State().mAudioOutputName, "Interface");
  rig.host->UpdateINI();
  EXPECT_NE(rig.Settings().find("outdev=Interface"), std::string::npos);
}

TEST(DeviceHost, DevicesWaitForAnOfflineRender) {
  Rig rig;
  rig.Start();
  rig.Run(1);
  const int resets = rig.plug->mResets;
  rig.plug->mRenders = true;
  rig.audio->Find("Speakers")->id = "Speakers again";
  rig.Run(3);
  EXPECT_EQ(rig.plug->mResets, resets);
  EXPECT_FALSE(rig.plug->RestartAudio());
  rig.plug->mRenders = false;
  rig.Run(0.1);
  EXPECT_TRUE(rig.IsHeard());
}

}  // namespace
