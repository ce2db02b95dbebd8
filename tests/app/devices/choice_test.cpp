/*
 * Checks decisions that need no open device: which rates and buffer sizes are tried and in what
 * order, which device or port a name means, and what is kept of a settings text. The tests call
 * the functions directly with made-up devices and compare whole lists, because the order is part
 * of the result.
 */
#include <gtest/gtest.h>

#include "app/devices/app_state.h"
#include "app/devices/device_names.h"
#include "app/devices/midi_ports.h"
#include "app/devices/stream_plan.h"

namespace {

using Rates = std::vector<int>;

// Two channels each way unless a test changes it. Empty `rates` describe a device that doesn't
// tell what it can do.
AudioDevice Device(const char* name, Rates rates, int preferred = 0) {
  AudioDevice device;
  device.id = device.name = name;
  device.inputs = device.outputs = 2;
  device.rates = std::move(rates);
  device.preferredRate = preferred;
  return device;
}

TEST(StreamPlan, RatesAreOfferedFromTheWantedOneToWhateverIsLeft) {
  const AudioDevice studio = Device("Studio", {44100, 48000}), silent = Device("Silent", {}, 32000),
                    headset = Device("Headset", {24000, 48000}), fast = Device("Fast", {88200, 96000});
  EXPECT_EQ(PlanOutput(96000, 512, studio, nullptr, false).rates, (Rates{48000, 44100}));
  EXPECT_EQ(PlanOutput(48000, 512, silent, nullptr, false).rates, (Rates{48000, 24000, 44100, 32000}));
  EXPECT_EQ(PlanOutput(44100, 512, fast, nullptr, false).rates, (Rates{96000, 88200}));
  // Only a headset that listens and plays at once begins with its low rate.
  EXPECT_EQ(PlanOutput(48000, 512, headset, &headset, false).rates, (Rates{24000, 48000}));
  EXPECT_EQ(PlanOutput(48000, 512, headset, nullptr, true).rates, (Rates{24000, 48000}));
  EXPECT_EQ(PlanOutput(48000, 512, headset, nullptr, false).rates, (Rates{48000, 24000}));
  // Only 48000 is common to both devices, so nothing else is left to try.
  EXPECT_EQ(PlanOutput(44100, 512, studio, &headset, false).rates, (Rates{48000}));
  EXPECT_EQ(PlanInput(44100, 512, headset).rates, (Rates{24000, 48000}));
}

TEST(StreamPlan, BuffersOnlyGrow) {
  const AudioDevice device = Device("Studio", {48000});
  // The wanted size comes first, then the larger ones of 1024, 2048 and 4096. 5000 is above them
  // all and stays alone.
  const auto frames = [&](int wanted) { return PlanOutput(48000, wanted, device, nullptr, false).frames; };
  EXPECT_EQ(frames(600), (Rates{600, 1024, 2048, 4096}));
  EXPECT_EQ(frames(1024), (Rates{1024, 2048, 4096}));
  EXPECT_EQ(frames(5000), (Rates{5000}));
}

TEST(DeviceNames, ADeviceIsFoundByItsShortName) {
  EXPECT_EQ(ShortDeviceName("hw:  Desk: left \n"), "Desk: left");
  EXPECT_EQ(ShortDeviceName("Studio: Main"), "Studio: Main");
  EXPECT_EQ(ShortDeviceName(std::string(120, 'x')).size(), 99u);

  AudioDevices devices{"Test",
                       {Device("hw: Desk", {}), Device("hw:Desk", {}), Device("Monitor of Desk", {})}};
  // Both devices are called Desk for short. Without inputs the first can't be meant when a
  // microphone is looked for, so the second is found.
  devices.list[0].inputs = 0;
  devices.list[2].isMonitor = devices.list[2].isDefaultInput = true;
  EXPECT_EQ(FindDevice(devices, Direction::kOutput, " Desk "), &devices.list[0]);
  EXPECT_EQ(FindDevice(devices, Direction::kInput, "Desk"), &devices.list[1]);
  EXPECT_EQ(FindDevice(devices, Direction::kOutput, "desk"), nullptr);
  EXPECT_EQ(FindDevice(devices, Direction::kInput, "Monitor of Desk"), &devices.list[2]);
  // It would feed the instrument with its own sound.
  EXPECT_EQ(FindDevice(devices, Direction::kInput, kSystemDefaultInput), nullptr);
}

TEST(MidiPorts, NamesLastLongerThanTheirAddresses) {
  // The address at the end changes when a keyboard is plugged in again, so it is cut off, and
  // equal names are then numbered. "x: 1:" has no complete address and stays whole.
  EXPECT_EQ(PlainPortNames({"Keys:Keys MIDI 1 20:0", "Keys:Keys MIDI 1 24:0", "Organ 5 ", "x: 1:"}),
            (std::vector<std::string>{"Keys:Keys MIDI 1", "Keys:Keys MIDI 1 2", "Organ 5", "x: 1:"}));
}

TEST(AppState, AValueThatMakesNoSenseCostsOnlyItself) {
  // Channel 17 is refused and 16 taken, which shows where the range ends. Each refused value
  // leaves its default.
  const AppState state = ReadAppState(IniFile::FromText(
      "[audio]\nsr=fast\nbuffer=-5\nin1=3\noutdev=\ndriver=7\n[midi]\ninchan=17\noutchan=16\n"));
  AppState expected;
  expected.mInputChannelL = 3;
  expected.mMidiOutChannel = 16;
  EXPECT_EQ(state, expected);

  AppState other;
  other.mMidiInputName = "Keys";
  EXPECT_TRUE(AudioSettingsInStateAreEqual(state, ReadAppState(IniFile::FromText("[audio]\nin1=3"))));
  EXPECT_FALSE(MIDISettingsInStateAreEqual(other, AppState()));

  IniFile file = IniFile::FromText("[audio]\nsr=48000\nmine=1\n");
  WriteAppState(state, file);
  EXPECT_EQ(file.Lines().size(), 16u);  // 13 settings, two sections and the line of another
  EXPECT_EQ(ReadAppState(file), state);
}

}  // namespace
