/*
 * Sends MIDI notes to the whole plug-in and judges the left output by its peak and pitch. The
 * tests that play notes send one and call OnIdle before they listen, as the layers aren't heard
 * until then. Knobs are set and then announced with OnParamChange, and Play is run for a while
 * afterwards so that the change has passed before anything is measured.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <set>

#include "effect/velmora_fx.h"

// Notes play the eight layers, and these go through the effects.
namespace velmora_fx {
namespace {

using iplug::IMidiMsg;
using P = BlockParam;

struct LayersTest : testing::Test {
  LayersTest() {
    plugin.SetSampleRate(48000);
    plugin.SetBlockSize(512);
    plugin.OnReset();
  }
  void Set(int layer, int param, double value) {
    const int number = kVelmoraFXParams.NumberOf(layer, param);
    plugin.GetParam(number)->Set(value);
    plugin.OnParamChange(number);
  }
  // The sound of so many buffers.
  std::vector<double> Play(int buffers, double input = 0) {
    std::vector<double> sound, left(512), right(512), music(512);
    double *in[] = {music.data(), music.data()}, *out[] = {left.data(), right.data()};
    for (int i = 0; i < buffers; ++i) {
      // The phase counts across the buffers of one call, so that the input has no jumps between
      // them; the next call starts at zero again.
      for (int n = 0; n < 512; ++n) music[n] = input * std::sin((512 * i + n) * 0.05);
      plugin.ProcessBlock(in, out, 512);
      sound.insert(sound.end(), left.begin(), left.end());
    }
    return sound;
  }
  static double Peak(const std::vector<double>& sound) {
    double peak = 0;
    for (const double x : sound) peak = std::max(peak, std::fabs(x));
    return peak;
  }
  // From upward crossings.
  static double Hertz(const std::vector<double>& sound) {
    // Starting at -1 makes cycles the number of whole periods between the crossings, so at least
    // two are needed. Crossings at 100, 209 and 318 give 2 periods in 218 frames, about 440 Hz.
    int first = -1, last = 0, cycles = -1;
    for (int i = 1; i < static_cast<int>(sound.size()); ++i) {
      if (sound[i - 1] >= 0 || sound[i] < 0) continue;
      if (first < 0) first = i;
      last = i;
      ++cycles;
    }
    return cycles * 48000.0 / (last - first);
  }

  iplug::IProjectHost nobody;
  VelmoraFX plugin{nobody};
};

TEST_F(LayersTest, TheFirstNoteWaitsForThemAndNoneHangs) {
  // Without a note the output is exactly zero, not just soft.
  EXPECT_EQ(Peak(Play(4)), 0);
  plugin.ProcessMidiMsg(IMidiMsg::NoteOn(69, 100));
  Play(2);
  plugin.OnIdle();
  Play(4);
  EXPECT_NEAR(Hertz(Play(40)), 440, 1);
  plugin.ProcessMidiMsg(IMidiMsg::NoteOff(69));
  // 200 buffers are about 2.1 seconds, enough for the release and whatever rings on in the
  // effects.
  Play(200);
  EXPECT_LT(Peak(Play(4)), 1e-6);
}

TEST_F(LayersTest, TheyFollowTheirOwnKnobsLinksAndSolo) {
  plugin.ProcessMidiMsg(IMidiMsg::NoteOn(69, 100));
  plugin.OnIdle();
  Set(1, P::kOscOn, 1);
  Set(1, P::kOctave, 1);
  Set(1, P::kSolo, 1);
  plugin.ProcessMidiMsg(IMidiMsg::NoteOn(69, 100));
  Play(20);
  EXPECT_NEAR(Hertz(Play(40)), 880, 2);  // the first one isn't heard
  EXPECT_GT(plugin.LayerLevel(1, 0), 0.01f);
  // The macro is still down when the link is made. Turning it up then takes the solo layer's
  // volume down until next to nothing is heard.
  EXPECT_TRUE(plugin.SetLink(LinkSource::Macro(0), kVelmoraFXParams.NumberOf(1, P::kVolume), -0.5));
  plugin.GetParam(GlobalParam::kMacro)->Set(1);
  plugin.OnParamChange(GlobalParam::kMacro);
  Play(60);
  EXPECT_LT(Peak(Play(4)), 0.01);
  // With its oscillator off, the solo layer no longer keeps the first one silent, and its 440 Hz
  // come back.
  Set(1, P::kOscOn, 0);
  Play(60);
  EXPECT_NEAR(Hertz(Play(40)), 440, 1);
}

TEST_F(LayersTest, AWheelTurnsThePedalThatItIsLinkedTo) {
  constexpr int kDelayMix = 2256, kDelayTime = 2253;
  plugin.ProcessMidiMsg(IMidiMsg::NoteOn(69, 100));
  plugin.OnIdle();
  plugin.GetParam(kDelayTime)->Set(600);
  plugin.OnParamChange(kDelayTime);
  EXPECT_TRUE(plugin.SetLink(LinkSource::Performance(LinkSource::kModWheel), kDelayMix, 1));
  // The long wait lets earlier echoes fade. The note then lasts 8 buffers, and with the next 44
  // about 555 milliseconds have passed since it began. The last 12 reach to about 683, so the echo
  // at 600 falls into what is measured and the dry note does not.
  const auto echo = [&] {
    Play(200);
    plugin.ProcessMidiMsg(IMidiMsg::NoteOn(69, 100));
    Play(8);
    plugin.ProcessMidiMsg(IMidiMsg::NoteOff(69));
    Play(44);
    return Peak(Play(12));
  };
  plugin.ProcessMidiMsg(IMidiMsg::NoteOff(69));
  EXPECT_LT(echo(), 1e-4);
  plugin.ProcessMidiMsg(IMidiMsg::ControlChange(IMidiMsg::kModWheel, 127));
  EXPECT_GT(echo(), 0.01);
}

TEST_F(LayersTest, AnArpeggiatorStepsThroughTheHeldNotes) {
  plugin.ProcessMidiMsg(IMidiMsg::NoteOn(57, 100));
  plugin.OnIdle();
  Set(0, P::kArpOn, 1);
  Set(0, P::kArpSync, 0);
  Set(0, P::kArpRate, 10);
  Play(2);
  // These are 220 and 440 Hz, so dividing by 220 and rounding gives 1 and 2.
  for (const int note : {57, 69}) plugin.ProcessMidiMsg(IMidiMsg::NoteOn(note, 100));
  std::set<int> steps, octaves;
  // The 40 rounds are about 0.85 seconds. A window in which the note changes may give some other
  // number, so it is only asked whether both are among them.
  for (int i = 0; i < 40; ++i) {
    octaves.insert(static_cast<int>(std::lround(Hertz(Play(2)) / 220)));
    steps.insert(plugin.LayerStep(0));
  }
  EXPECT_GT(steps.size(), 3u);
  EXPECT_TRUE(octaves.contains(1) && octaves.contains(2));
  for (const int note : {57, 69}) plugin.ProcessMidiMsg(IMidiMsg::NoteOff(note));
  Play(200);
  EXPECT_LT(Peak(Play(4)), 1e-6);
}

TEST_F(LayersTest, TheVocoderListensToTheTrack) {
  plugin.ProcessMidiMsg(IMidiMsg::NoteOn(45, 100));
  plugin.OnIdle();
  Set(0, P::kWaveform, 2);
  Set(0, P::kVocoder, 1);
  Play(60);
  // The note is still held, but without a track there is nothing to shape it, so it stays almost
  // silent.
  EXPECT_LT(Peak(Play(10)), 0.001);
  EXPECT_GT(Peak(Play(40, 0.3)), 0.4);  // more than what comes in
}

TEST_F(LayersTest, ASectionIsCopiedToAnotherLayer) {
  Set(2, P::kVolume, 80);
  Set(2, P::kCutoff, 500);
  Set(2, P::Lfo(1, P::kLfoRate), 7);
  const auto value = [&](int layer, int param) {
    return plugin.GetParam(kVelmoraFXParams.NumberOf(layer, param))->Value();
  };
  plugin.CopyOSCParams(2, 5);
  EXPECT_EQ(value(5, P::kVolume), 80);
  // Copying the oscillator's section must leave the filter alone; its cutoff moves only with the
  // next call.
  EXPECT_EQ(value(5, P::kCutoff), 20000);
  plugin.CopyVCFParams(2, 5);
  EXPECT_EQ(value(5, P::kCutoff), 500);
  plugin.CopyLFOParams(2, 1, 2, 9);  // onto itself
  // Source and target are a layer and an LFO each, so the rate of 7 goes from LFO 1 of layer 2 to
  // LFO 0 of layer 5.
  plugin.CopyLFOParams(2, 1, 5, 0);
  EXPECT_EQ(value(5, P::Lfo(0, P::kLfoRate)), 7);
  plugin.CopyARPParams(0, 8);
}

}  // namespace
}  // namespace velmora_fx
