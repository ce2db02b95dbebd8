/*
 * Runs the host with audio and MIDI devices that exist only in the tests, and looks at what is
 * heard, what reaches the instrument and what the driver is asked for. Most tests build a Rig,
 * start it, plug or unplug something and let time pass with Run before they compare. The seconds
 * matter, since the host waits for some changes, for instance until nothing sounds or no key is
 * held. The last test has RestlessAudio instead, whose streams run on real threads, so callbacks,
 * losses and the host's idle work overlap.
 */
#include "app/devices/device_host.h"

#include <gtest/gtest.h>

#include <atomic>
#include <cmath>
#include <numbers>
#include <set>
#include <thread>

#include "app/devices/device_names.h"
#include "rig.h"

using iplug::IMidiMsg;

namespace {

TEST(DeviceHost, SoundRisesFromZeroAndFallsToZero) {
  Rig rig;
  rig.Start();
  rig.Run(0.1);
  auto& heard = rig.audio->Playing().heard;
  const auto first = std::find_if(heard.begin(), heard.end(), [](float x) { return x != 0; }) - heard.begin();
  // The rise fills one buffer of 512 frames, and frame n has 0.5 * n / 512. Frame 0 is silent, so
  // the first sound is frame 1; frame 256 has 0.25 and frame 511 is just below the full 0.5.
  EXPECT_EQ(first % 512, 1);
  EXPECT_FLOAT_EQ(heard[first + 255], 0.25f);
  EXPECT_FLOAT_EQ(heard[first + 510], 0.5f * 511 / 512);

  const size_t end = heard.size();
  // The end of the host fades the sound over one more buffer, where frame n has 0.5 * (511 - n) /
  // 512.
  rig.host.reset();
  EXPECT_EQ(rig.audio->OpenStreams(), 0);
  EXPECT_FLOAT_EQ(heard[end], 0.5f * 511 / 512);
  EXPECT_EQ(heard[end + 511], 0.0f);
  // What the driver still holds when it closes is silence.
  EXPECT_GE(heard.size(), end + 3 * 512);
  EXPECT_EQ(heard.back(), 0.0f);
}

TEST(DeviceHost, PlaysAtTheDevicesOwnRateAndAnswersAtOnceUntilSomebodyChooses) {
  // With empty settings nobody has chosen a rate or a size, so both come from the host.
  Rig rig("");
  rig.Start();
  EXPECT_EQ(rig.audio->mAsked.front().rate, 48000);
  EXPECT_EQ(rig.audio->mAsked.front().frames, 256);
}

// What stays within full scale passes bit by bit.
TEST(DeviceHost, ADeviceGetsNoFrameAboveFullScale) {
  Rig rig;
  rig.Start();
  rig.Run(0.1);
  rig.plug->mLevel = 4;
  rig.Run(0.2);
  auto& heard = rig.audio->Playing().heard;
  EXPECT_EQ(*std::max_element(heard.begin(), heard.end()), 1);
  rig.plug->mLevel = 0.7;
  // Long enough for what held the loud sound down to let go completely. The comparison is exact,
  // since 0.7 has to pass unchanged.
  rig.Run(6);
  EXPECT_EQ(heard.back(), 0.7f);
}

TEST(DeviceHost, WithoutAMicrophoneTheInstrumentHearsNoneInsteadOfSilence) {
  Rig rig;
  rig.audio->Unplug("Microphone");
  rig.Start();
  rig.Run(0.1);
  EXPECT_FALSE(rig.plug->mHasInput);
  rig.audio->Plug("Microphone", 2, 0).isDefaultInput = true;
  rig.Start();
  rig.Run(0.1);
  EXPECT_TRUE(rig.plug->mHasInput);
}

TEST(DeviceHost, AMicrophoneThatComesLaterIsHeardWhileTheMusicPlays) {
  Rig rig;
  rig.audio->Unplug("Microphone");
  rig.Start();
  // In the first round there was no microphone at the start; in the second it was heard before and
  // then lost.
  for (int i = 0; i < 2; ++i) {
    rig.Run(4);
    EXPECT_FALSE(rig.plug->mHasInput);
    rig.audio->Plug("Microphone", 2, 0).isDefaultInput = true;
    const size_t streams = rig.audio->mStreams.size();
    rig.Run(4);
    EXPECT_TRUE(rig.plug->mHasInput);
    EXPECT_GT(rig.plug->InputDelay(), 0);
    EXPECT_EQ(rig.audio->mStreams.size(), streams + 1) << "what plays goes on";
    rig.audio->Unplug("Microphone");
  }
}

TEST(DeviceHost, AVoiceThatIsRecordedAfterABreakDoesntWander) {
  Rig rig;
  rig.Start();
  rig.Run(4);
  const int delay = rig.plug->InputDelay();
  // Holds the output back by 30 ms, which is 1323 frames at 44100, while the microphone goes on
  // filling its buffer.
  rig.audio->Playing().next += 0.03;
  rig.Run(3);
  // 441 frames are 10 ms: after 3 seconds the extra delay isn't worked off yet.
  EXPECT_GT(rig.plug->InputDelay(), delay + 441) << "it catches up slowly, since somebody may listen";
  // Takes away at once what would otherwise shrink slowly, so a recording starts with the usual
  // delay.
  rig.plug->SettleInputs();
  rig.Run(0.02);
  EXPECT_NEAR(rig.plug->InputDelay(), delay, 200);
}

TEST(DeviceHost, LargerBuffersThanAgreedComeInPieces) {
  Rig rig;
  rig.Start();
  // The driver now brings 3000 frames at a time though 512 were agreed. The instrument has to get
  // them in pieces of at most 512.
  rig.audio->Playing().request.frames = 3000;
  EXPECT_TRUE(rig.IsHeard());
  EXPECT_EQ(rig.plug->mLargestBuffer, 512);
}

TEST(DeviceHost, AMissingDeviceKeepsItsPlaceInTheSettings) {
  Rig rig(
      "[audio]\noutdev=Interface\nindev=Line\nsr=44100\nbuffer=256\n[Settings]\nother=1\n[midi]\nindev="
      "Organ\n");
  // What is wished for can't be had: neither the devices nor the rate of 44100. UpdateINI must
  // still write the wishes, not what plays instead.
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
  // The settings say "Interface" only; the device is found by its short name.
  rig.audio->Plug("hw:Interface", 0, 4);
  rig.Start();
  EXPECT_EQ(rig.host->Running()->device, "Interface");
}

TEST(DeviceHost, TwoDevicesOfOneNameCanBothBeChosen) {
  Rig rig("[audio]\noutdev=USB Audio Device 2\n");
  // Only the ids differ. The second device of a name is shown and stored with a 2 behind it.
  for (const char* id : {"first", "second"}) rig.audio->Plug("USB Audio Device", 0, 2).id = id;
  rig.Start();
  EXPECT_EQ(rig.audio->Playing().request.output, "second");
  EXPECT_EQ(rig.host->Running()->device, "USB Audio Device 2");
}

TEST(DeviceNames, ThatBeginAlikeAreShownByTheirEnds) {
  const std::string laptop = "Alder Lake High Definition Audio Controller ";
  using Names = std::vector<std::string>;
  EXPECT_EQ(ShownNames({"System Default Output", laptop + "HDMI 1", laptop + "HDMI 2", laptop + "Speaker"}),
            Names({"System Default Output", "HDMI 1", "HDMI 2", "Speaker"}));
  for (const Names& names :
       {Names{"System Default Output"}, Names{"System Default Output", "USB Audio", "USB Audio 2"}})
    EXPECT_EQ(ShownNames(names), names);
  // One name that begins differently is enough to change the result: the two that are alike then
  // keep part of their beginning and lose the middle.
  EXPECT_EQ(ShownNames({"System Default Output", laptop + "Speaker", laptop + "HDMI 1", "USB Audio"}),
            Names({"System Default Output", "Alder Lake…Controller Speaker", "Alder Lake…Controller HDMI 1",
                   "USB Audio"}));
}

TEST(DeviceHost, TheFirstKeyboardIsTakenAndRemembered) {
  Rig rig;
  // This port is no keyboard, so it isn't taken, and "own" is open until one appears.
  rig.midi->mInputs = {"Midi Through:Midi Through Port-0"};
  rig.Start();
  EXPECT_EQ(rig.midi->mOpen[0], "own");
  rig.midi->mInputs.push_back("Keys");
  rig.Start();
  EXPECT_EQ(rig.midi->mOpen[0], "Keys");
  EXPECT_NE(rig.Settings().find("indev=Keys"), std::string::npos);
  EXPECT_TRUE(rig.Says("MIDI input: Keys"));
}

// Keys that the instrument was told to play and not to end, and whether a pedal is down.
struct Sounding {
  // Goes through the messages from the first to the last, so the result is what holds after all
  // that has arrived so far.
  explicit Sounding(const Rig& rig) {
    for (const IMidiMsg& msg : rig.plug->mMidi) {
      if (msg.IsNoteOn()) keys.insert(msg.NoteNumber());
      if (msg.IsNoteOff()) keys.erase(msg.NoteNumber());
      if (msg.StatusMsg() == IMidiMsg::kControlChange && msg.mData1 == IMidiMsg::kSustain)
        pedal = msg.mData2 > 63;
      if (msg.StatusMsg() == IMidiMsg::kPitchWheel) bend = msg.PitchWheelValue();
    }
  }
  std::set<int> keys;
  bool pedal = false;
  double bend = 0;
};

TEST(DeviceHost, AKeyboardThatSlipsLetsGoAndPlaysAgainWhenItIsBack) {
  // Quickly means that the keyboard goes and returns before the host runs, so the host never sees
  // a list without it.
  for (const bool quickly : {false, true}) {
    Rig rig;
    rig.Start();
    rig.Run(0.1);
    for (const uint8_t key : {60, 64}) rig.midi->Receive({0x93, key, 100});
    rig.midi->Receive({0xB3, 64, 127});
    // The bend is 100 * 128 = 12800 against a middle of 8192, so it stands at 0.5625 until the
    // host sets it back.
    rig.midi->Receive({0xE3, 0, 100});
    rig.Run(0.1);
    EXPECT_EQ(Sounding(rig).keys, std::set<int>({60, 64}));
    rig.midi->Unplug("Keys");
    if (!quickly) {
      rig.Run(0.1);
      EXPECT_EQ(rig.midi->mOpen[0], "own");
    }
    rig.midi->Plug("Keys");
    // Marks the connection that was open before. The plain name further down shows that the port
    // was opened anew, not just found again by name.
    rig.midi->mOpen[0] += " (dead)";
    rig.Run(0.1);
    EXPECT_EQ(Sounding(rig).keys, std::set<int>());
    EXPECT_FALSE(Sounding(rig).pedal);
    EXPECT_EQ(Sounding(rig).bend, 0);
    EXPECT_EQ(rig.midi->mOpen[0], "Keys");
    for (const IMidiMsg& msg : rig.plug->mMidi) EXPECT_FALSE(msg.IsAllNotesOff());  // it would end HOLD
  }
}

TEST(DeviceHost, TheChosenKeyboardTakesOverWhenNothingIsHeld) {
  Rig rig("[midi]\nindev=Organ\n");
  rig.Start();
  rig.Run(0.1);
  EXPECT_EQ(rig.midi->mOpen[0], "Keys");
  rig.midi->Receive({0x90, 60, 100});
  rig.midi->Plug("Organ");
  // The chosen keyboard is there, but key 60 is held on the other one. Changing now would leave
  // its note without an end.
  rig.Run(0.5);
  EXPECT_EQ(rig.midi->mOpen[0], "Keys");
  rig.midi->Receive({0x80, 60, 0});
  rig.Run(0.1);
  EXPECT_EQ(rig.midi->mOpen[0], "Organ");
  // The chosen one is already open, so a further keyboard changes nothing.
  rig.midi->Plug("Another");
  rig.Run(0.1);
  EXPECT_EQ(rig.midi->mOpen[0], "Organ");
}

TEST(DeviceHost, AKeyboardThatIsPluggedInLaterPlaysUnlessNoneIsWanted) {
  for (const bool off : {false, true}) {
    Rig rig;
    rig.midi->mInputs = {"Midi Through:Midi Through Port-0"};
    rig.Start();
    rig.Run(0.1);
    if (off) rig.host->Midi().Select(Direction::kInput, kMidiOff);
    rig.midi->Plug("Keys");
    rig.Run(0.1);
    EXPECT_EQ(rig.midi->mOpen[0], off ? "" : "Keys");
  }
}

// The plug between the keyboard and an interface that stays.
TEST(DeviceHost, AKeyboardThatGivesNoSignOfLifeLetsGo) {
  Rig rig;
  rig.Start();
  // Holds a key for 8 * 0.3 = 2.4 seconds and says how many still sound. 0xFE is the MIDI message
  // by which a keyboard shows that it is still connected.
  const auto hold = [&](bool signs) {
    rig.midi->Receive({0x90, 60, 100});
    for (int i = 0; i < 8; ++i) {
      if (signs) rig.midi->Receive({0xFE});
      rig.Run(0.3);
    }
    return Sounding(rig).keys.size();
  };
  EXPECT_EQ(hold(false), 1u);  // many give none
  EXPECT_EQ(hold(true), 1u);
  // Signs came before and now stop, so the silence means a lost connection and the key is let go.
  // Without earlier signs it would mean nothing.
  rig.Run(1);
  EXPECT_EQ(Sounding(rig).keys.size(), 0u);
}

TEST(DeviceHost, KeysReachTheNextBufferAndNoBurstLeavesANoteHanging) {
  Rig rig;
  rig.Start();
  rig.Run(0.1);
  for (int i = 0; i < 5000; ++i) {
    const uint8_t on[] = {0x90, static_cast<uint8_t>(i % 128), 100};
    rig.midi->mReceive(on, 3);
  }
  // These name the keys 0 to 124, since 4999 / 40 is 124. Keys 125 to 127 get no end of their own,
  // so controller 123 has to end them if they began.
  for (int i = 0; i < 5000; ++i) {
    const uint8_t off[] = {0x80, static_cast<uint8_t>(i / 40), 0};
    rig.midi->mReceive(off, 3);
  }
  // One byte more than is passed on; of the two messages only the one with 512 bytes arrives.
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
  // A program change has one data byte. The message object has room for two, and the second must
  // not be sent.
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
  // The note is gone, as it would sound long after the key was struck. The pedal is still down, so
  // the instrument has to learn of it.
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
  // Begins as the opposite of what is expected, so an answer that never comes makes the test fail.
  bool changed = true;
  rig.host->ChangeAudio(wanted, [&](bool result) { changed = result; });
  EXPECT_FALSE(changed);
  EXPECT_TRUE(rig.IsHeard());
  EXPECT_EQ(rig.host->State().mSampleRate, 44100);
  EXPECT_EQ(rig.host->State().mBufferFrames, 512);
  const auto& asked = rig.audio->mAsked;
  // For each rate 128, 1024, 2048 and 4096 are tried, which makes 8. The ninth request goes back
  // to 512.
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
  // Refuses each request that names an input, so only output streams can open.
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

  // If this number stays, the output wasn't started anew: only the input changes here.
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
  // Two other outputs have come and gone, yet the state still names the chosen one.
  EXPECT_EQ(rig.host->State().mAudioOutputName, "Interface");
  rig.host->UpdateINI();
  EXPECT_NE(rig.Settings().find("outdev=Interface"), std::string::npos);
}

TEST(DeviceHost, TheChosenOutputTakesOverAgainWhenNothingSounds) {
  Rig rig("[audio]\noutdev=Interface\n");
  rig.audio->Plug("Interface", 0, 2);
  rig.Start();
  rig.Run(1);
  rig.audio->Unplug("Interface");
  rig.Run(1.5);
  rig.audio->Plug("Interface", 0, 2);
  // The chosen output is back, but the tone still sounds and a change would interrupt it.
  rig.Run(10);
  EXPECT_EQ(rig.host->Running()->device, "Speakers");
  rig.plug->mLevel = 0;
  rig.Run(1.5);
  EXPECT_EQ(rig.host->Running()->device, "Speakers");  // a short rest
  // With the 1.5 seconds before, it has now been silent for 5.5, which is enough for the change.
  rig.Run(4);
  EXPECT_EQ(rig.host->Running()->device, "Interface");

  // Likewise the server.
  const int resets = rig.plug->mResets;
  rig.audio->SetServer("Another");
  rig.audio->Unplug("Interface");
  rig.Run(8);
  EXPECT_EQ(rig.host->Running()->server, "Another");
  // One restart has to cover both the new server and the lost output.
  EXPECT_EQ(rig.plug->mResets, resets + 1);
}

TEST(DeviceHost, WhatTheServerHasMovedReturnsToTheChosenOutputWhenNothingSounds) {
  Rig rig("[audio]\noutdev=Interface\n");
  rig.audio->Plug("Interface", 0, 2);
  rig.Start();
  rig.Run(1);
  const int resets = rig.plug->mResets;
  rig.audio->Unplug("Interface");
  // The server carries the running stream over to the other device, so the host has to show the
  // new name without a restart.
  rig.audio->Move("Speakers");
  rig.Run(5);
  EXPECT_EQ(rig.host->Running()->device, "Speakers");
  rig.audio->Plug("Interface", 0, 2);
  rig.Run(5);
  EXPECT_EQ(rig.plug->mResets, resets);  // no gap so far
  rig.plug->mLevel = 0;
  rig.Run(6);
  EXPECT_EQ(rig.host->Running()->device, "Interface");

  // The same move as before, but now the chosen output is present. So it counts as somebody's wish
  // and isn't undone in the silence.
  rig.audio->Move("Speakers");  // by hand: the chosen one is there
  rig.Run(10);
  EXPECT_EQ(rig.host->Running()->device, "Speakers");
}

TEST(DeviceHost, AStandInThatGoesAtOnceLeavesTheChosenOutputItsChance) {
  Rig rig("[audio]\noutdev=Interface\n");
  rig.Start();
  rig.Run(0.1);
  // Four changes at once, before the host runs: it mustn't settle on the new default when the
  // chosen output is there too.
  rig.audio->Unplug("Speakers");
  rig.audio->Plug("Headphones", 0, 2).isDefaultOutput = true;
  rig.audio->Plug("Interface", 0, 2);
  rig.audio->SetServer("Another");
  rig.Run(5);
  EXPECT_EQ(rig.host->Running()->device, "Interface");
  const int resets = rig.plug->mResets;
  rig.plug->mLevel = 0;
  rig.Run(10);
  EXPECT_EQ(rig.plug->mResets, resets);  // it is there already
}

TEST(DeviceHost, DevicesWaitForAnOfflineRender) {
  Rig rig;
  rig.Start();
  rig.Run(1);
  const int resets = rig.plug->mResets;
  rig.plug->mRenders = true;
  // To the host the open device has gone and another with the same name has come. It would open
  // that one at once if no render were running.
  rig.audio->Find("Speakers")->id = "Speakers again";
  rig.Run(3);
  EXPECT_EQ(rig.plug->mResets, resets);
  EXPECT_FALSE(rig.plug->RestartAudio());
  rig.plug->mRenders = false;
  rig.Run(0.1);
  EXPECT_TRUE(rig.IsHeard());
}

TEST(DeviceHost, AMicrophoneWithItsOwnClockAndRateSoundsAsItShould) {
  Rig rig;
  rig.audio->Find("Microphone")->rates = {48000};
  rig.audio->Find("Microphone")->inputs = 1;
  rig.Start();
  EXPECT_EQ(rig.host->Running()->state.mSampleRate, 44100);
  // Lets the input settle before anything is kept, so the start of the stream isn't compared.
  rig.Run(0.5);
  rig.plug->mKeepsInput = true;
  rig.Run(1);
  const std::vector<double>& heard = rig.plug->mLeft;
  // A microphone with one channel has to reach both sides alike.
  EXPECT_EQ(heard, rig.plug->mRight);
  // A sine of 1 kHz: each sample follows from the two before, and the level is that of the source.
  const double turn = 2 * std::cos(2 * std::numbers::pi * 1000 / 44100);
  // sin(n * w) = 2 * cos(w) * sin((n - 1) * w) - sin((n - 2) * w), here with a factor of about
  // 1.98. A lost or doubled frame breaks this at its place, whatever the phase.
  for (size_t i = 2; i < heard.size(); ++i) ASSERT_NEAR(heard[i], turn * heard[i - 1] - heard[i - 2], 2e-4);
  EXPECT_NEAR(*std::max_element(heard.begin(), heard.end()), 0.5, 0.002);
}

// Streams with threads of their own, that fail at any moment.
class RestlessAudio final : public AudioDriver {
 public:
  // Both devices stay in the list, so a loss shows only in IsLost.
  AudioDevices List() override {
    AudioDevice output, input;
    output.id = output.name = "Speakers";
    output.outputs = 2;
    output.isDefaultOutput = true;
    input.id = input.name = "Microphone";
    input.inputs = 2;
    input.isDefaultInput = true;
    return {"Test", {output, input}};
  }
  std::unique_ptr<AudioStream> Open(const StreamRequest& request,
                                    std::shared_ptr<StreamCallback> callback) override {
    return std::make_unique<Stream>(*this, request, std::move(callback));
  }
  void Wait(double) override { std::this_thread::yield(); }

  std::atomic<int> mOutputs{0}, mInputs{0};  // how often they were lost

 private:
  // Notes how many losses there were when it opened. One more makes each older stream of its kind
  // lost for good, while a new one starts from the new number.
  struct Stream final : AudioStream {
    Stream(RestlessAudio& driver, const StreamRequest& request, std::shared_ptr<StreamCallback> callback)
        : losses(request.input.empty() ? driver.mOutputs : driver.mInputs),
          before(losses),
          thread([this, callback = std::move(callback)] {
            std::vector<float> samples(64);
            float* channels[] = {samples.data(), samples.data()};
            while (!ends) callback->OnAudio(channels, channels, 64);
          }) {}
    ~Stream() override {
      // The loop has to be told before the join, which would otherwise wait forever.
      ends = true;
      thread.join();
    }
    int Frames() const override { return 64; }
    int LatencyFrames() const override { return 64; }
    bool IsLost() const override { return losses != before; }
    bool RunsInRealTime() const override { return false; }

    std::atomic<int>& losses;
    const int before;
    std::atomic<bool> ends{false};
    // Declared last, because the thread starts at once and reads `ends`, which must exist by then.
    std::thread thread;
  };
};

TEST(DeviceHost, DevicesMayComeAndGoAHundredTimes) {
  const auto audio = std::make_shared<RestlessAudio>();
  IPlugAPPHost::Parts parts;
  TonePlug* plug = nullptr;
  parts.makePlug = [&](const iplug::InstanceInfo& info) {
    auto made = std::make_unique<TonePlug>(info);
    plug = made.get();
    return made;
  };
  parts.audio = audio;
  parts.settings = std::filesystem::path(testing::TempDir()) /
                   ("velmora-restless-" + std::to_string(getpid())) / "settings.ini";
  const std::filesystem::path folder = parts.settings.parent_path();
  IPlugAPPHost host(std::move(parts));
  host.Init();
  std::filesystem::remove_all(folder);
  host.TryToChangeAudio();
  for (int i = 0; i < 100; ++i) {
    const int64_t before = plug->mFrame;
    // Waits until a stream runs, no change is under way and 64 more frames were played. Otherwise
    // several losses could fall into one restart.
    while (!host.Running() || host.IsChangingAudio() || plug->mFrame < before + 64) {
      host.OnIdle();
      std::this_thread::yield();
    }
    ++(i % 3 == 0 ? audio->mInputs : audio->mOutputs);
    if (i % 10 == 0) host.RestartAudio();
  }
  // 34 of the losses hit the microphone and 66 the speakers. The bound lies below 66, as a loss
  // and a requested restart can fall together.
  EXPECT_GE(plug->mResets, 60);
}

}  // namespace
