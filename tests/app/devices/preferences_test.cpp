/*
 * Drives the preferences over a host with fake devices: a test picks list items by their text,
 * presses Ok, Apply or Cancel, and then looks at the running audio, the saved settings, the
 * message and whether the card closed. Card starts the host on given settings, lets half a second
 * pass and opens the preferences on it. The plug counts its resets, so an unchanged count is the
 * sign that the sound was left alone. The last test needs no card and asks for the hint directly.
 */
#include "app/devices/preferences.h"

#include <gtest/gtest.h>

#include "rig.h"

namespace {

// Preferences that are open, with what they say.
struct Card : Rig {
  // The base has written the settings file by now. Start makes the host that Open hands to the
  // preferences, so it has to come first.
  explicit Card(const std::string& settings = "[audio]\n") : Rig(settings) {
    Start();
    Run(0.5);
    Open();
  }
  // The callbacks write to message and closed, which are declared later and so would be destroyed
  // before the preferences. Resetting here ends the preferences while both still exist, and before
  // the base drops the host.
  ~Card() { preferences.reset(); }
  // Can be called again to open anew, which tests do after plugging something in or after Ok. It
  // clears closed but keeps the last message.
  void Open() {
    preferences = std::make_unique<Preferences>(*host);
    preferences->mOnMessage = [this](const std::string&, const std::string& text) { message = text; };
    preferences->mOnClose = [this] { closed = true; };
    closed = false;
  }
  // The item must be in the list: otherwise the index is one past the end.
  void Choose(Preferences::List list, const std::string& item) {
    const auto& items = preferences->Get(list).items;
    preferences->Choose(list, static_cast<int>(std::find(items.begin(), items.end(), item) - items.begin()));
  }
  // A negative selection reads as an empty text.
  std::string Shown(Preferences::List list) const {
    const Preferences::Choice& choice = preferences->Get(list);
    return choice.selected < 0 ? "" : choice.items[choice.selected];
  }

  std::unique_ptr<Preferences> preferences;
  std::string message;
  bool closed = false;
};

// None of the three saved devices is plugged in, so the card shows substitutes. Ok must not write
// these over the saved names.
TEST(Preferences, OkWithoutAChangeKeepsSoundAndMissingDevices) {
  Card card("[audio]\noutdev=Interface\nindev=Line\n[midi]\nindev=Organ\n");
  EXPECT_EQ(card.Shown(Preferences::kOutputDevice), kSystemDefaultOutput);
  EXPECT_EQ(card.Shown(Preferences::kMidiInput), "Keys");
  const int resets = card.plug->mResets;
  card.preferences->Ok();
  EXPECT_TRUE(card.closed);
  EXPECT_EQ(card.plug->mResets, resets);
  for (const char* line : {"outdev=Interface", "indev=Line", "indev=Organ"}) {
    EXPECT_NE(card.Settings().find(line), std::string::npos) << line;
  }
}

// The first press finds the interface missing and must leave the speakers playing without a reset.
// The second one finds it plugged in. Ok has closed the card in between, so that round opens it
// again.
TEST(Preferences, TheChosenOutputThatIsBackTakesOverAtOnce) {
  for (const bool close : {false, true}) {
    Card card("[audio]\noutdev=Interface\n");
    const auto press = [&] {
      if (close) {
        card.preferences->Ok();
      } else {
        card.preferences->Apply();
      }
    };
    const int resets = card.plug->mResets;
    press();
    EXPECT_EQ(card.host->Running()->device, "Speakers");
    EXPECT_EQ(card.plug->mResets, resets);
    if (close) card.Open();
    card.audio->Plug("Interface", 0, 2);  // while the card is open
    press();
    EXPECT_EQ(card.host->Running()->device, "Interface");
    EXPECT_EQ(card.closed, close);
  }
}

// Ok and Apply differ when nothing was chosen: Ok leaves the running server alone, Apply moves to
// the one shown.
TEST(Preferences, ApplyLeadsToTheServerWhoseDevicesAreShown) {
  Card card;
  card.audio->SetServer("Studio");  // has come up while another one plays
  card.Open();
  EXPECT_EQ(card.Shown(Preferences::kDriver), "Studio");
  const int resets = card.plug->mResets;
  card.preferences->Ok();
  EXPECT_EQ(card.plug->mResets, resets);  // nothing was changed, so the sound goes on
  card.Open();
  card.preferences->Apply();
  EXPECT_EQ(card.host->Running()->server, "Studio");
  EXPECT_TRUE(card.IsHeard());
}

// The right channel follows the left one: left 3 gives right 4, and left 4, the last, leaves right
// at 4. Then 96 frames are asked for and 128 granted, and both the list and the file must show
// 128.
TEST(Preferences, ApplyTakesOverWhatTheDeviceGrants) {
  Card card;
  card.audio->Plug("Interface", 0, 4);
  card.Open();
  card.Choose(Preferences::kOutputDevice, "Interface");
  card.Choose(Preferences::kOutputL, "3");
  EXPECT_EQ(card.Shown(Preferences::kOutputR), "4");
  card.Choose(Preferences::kOutputL, "4");
  EXPECT_EQ(card.Shown(Preferences::kOutputR), "4");
  card.Choose(Preferences::kBufferSize, "96");
  card.audio->mGranted = 128;
  card.preferences->Apply();
  EXPECT_FALSE(card.closed);
  EXPECT_EQ(card.Shown(Preferences::kBufferSize), "128");
  EXPECT_EQ(card.host->Running()->device, "Interface");
  EXPECT_NE(card.Settings().find("buffer=128"), std::string::npos);
}

// Two ways to fail. First the fake refuses each request with the microphone, so the rate goes back
// to the 44100 that Rig wrote. Then the plug reports that it renders, and the buffer stays at
// Rig's 512.
TEST(Preferences, RefusedSettingsSayWhatHappened) {
  Card card;
  card.Choose(Preferences::kSampleRate, "48000");
  card.Choose(Preferences::kInputDevice, "Microphone");
  card.audio->mAccepts = [](const StreamRequest& request) { return request.input != "Microphone"; };
  card.preferences->Ok();
  EXPECT_EQ(card.message, "Audio settings could not be applied. Restored previous audio settings.");
  EXPECT_FALSE(card.closed);
  EXPECT_EQ(card.Shown(Preferences::kSampleRate), "44100");
  EXPECT_TRUE(card.IsHeard());

  card.plug->mRenders = true;
  card.Choose(Preferences::kBufferSize, "64");
  card.preferences->Apply();
  EXPECT_NE(card.message.find("rendered"), std::string::npos);
  EXPECT_EQ(card.host->Running()->state.mBufferFrames, 512);
}

// A chosen MIDI port opens at once, before any button, so Cancel has to open the old one again.
// The buffer size only waits in the card, hence no reset.
TEST(Preferences, CancelBringsBackTheOpenPorts) {
  Card card;
  card.midi->mInputs.push_back("Organ");
  card.Open();
  card.Choose(Preferences::kMidiInput, "Organ");
  card.Choose(Preferences::kMidiInChannel, "5");
  card.Choose(Preferences::kBufferSize, "64");
  EXPECT_EQ(card.midi->mOpen[0], "Organ");
  const int resets = card.plug->mResets;
  card.preferences->Cancel();
  EXPECT_TRUE(card.closed);
  EXPECT_EQ(card.midi->mOpen[0], "Keys");
  EXPECT_EQ(card.plug->mResets, resets);
  card.host->UpdateINI();
  EXPECT_EQ(card.host->State().mMidiInChannel, 0);
  EXPECT_NE(card.Settings().find("indev=Keys"), std::string::npos);
}

TEST(Preferences, WirelessDevicesGiveAHint) {
  AudioDevice speakers, input;
  speakers.name = "Speakers";
  speakers.outputs = 2;
  speakers.isDefaultOutput = true;
  input.name = "Line";
  input.inputs = 2;
  input.isDefaultInput = true;
  // Takes both devices by reference and copies them at each call, so it sees what was changed
  // since the last one.
  const auto hint = [&] { return BluetoothAudioHint(AppState(), {"Test", {input, speakers}}); };
  const std::string inputHint = "Bluetooth input: try 128 if glitchy.";
  EXPECT_EQ(hint(), "");
  speakers.name = "My AirPods";
  EXPECT_EQ(hint(), "Bluetooth output: try 256-512 if glitchy.");
  // An input that offers nothing above 16000 counts as wireless whatever its name, and its hint
  // goes before that of the output. If it also offers 48000, the current rate decides: 8000 brings
  // the hint back.
  input.rates = {16000};
  EXPECT_EQ(hint(), inputHint);
  input.rates = {16000, 48000};
  input.preferredRate = 48000;
  EXPECT_NE(hint(), inputHint);
  input.currentRate = 8000;
  EXPECT_EQ(hint(), inputHint);
  input.currentRate = 48000;
  // The name alone is enough here, in capitals too, since the rate is 48000 again.
  input.name = "Gaming HEADSET";
  EXPECT_EQ(hint(), inputHint);
}

}  // namespace
