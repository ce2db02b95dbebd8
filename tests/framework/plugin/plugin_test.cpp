/*
 * Checks the parts of a plug-in that need no window: how parameters convert between value,
 * normalized value and text, how chunks are read back, how the MIDI queue behaves when full, and
 * in which order a plug-in passes things on. The Plugin tests use Log, which writes each callback
 * as a line, so that one comparison covers both content and order. Values reach it from the
 * editor, the host or a saved block, and keys through AppProcess().
 */
#include "framework/plugin/plugin.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

using namespace iplug;

namespace {

TEST(Param, ShapesStepsAndTextsAgreeWithTheirValues) {
  IParam attack;
  attack.InitDouble("Attack", 10, 0.001, 9999.9, 0.1, "ms", 0, "ADSR", IParam::ShapePowCurve(3));
  // With a power of 3 the middle lies at 0.5 cubed, an eighth of the range: 0.125 * 9999.9 is
  // about 1250.
  EXPECT_NEAR(attack.FromNormalized(0.5), 1250.0, 0.1);
  EXPECT_NEAR(attack.ToNormalized(1250.0), 0.5, 1e-4);
  attack.Set(12.26);
  // Steps are whole multiples of 0.1 and are not counted from the minimum, or this would be
  // 12.301.
  EXPECT_DOUBLE_EQ(attack.Value(), 12.3);
  EXPECT_EQ(attack.DisplayText(), "12.3");

  IParam cutoff;
  cutoff.InitDouble("Cutoff", 20000, 1, 20000, 1, "Hz", 0, "", IParam::ShapeExp());
  // The exponential shape puts the geometric mean in the middle: the root of 1 * 20000 is about
  // 141.
  EXPECT_NEAR(cutoff.FromNormalized(0.5), 141, 0.5);
  EXPECT_EQ(cutoff.StringToValue(" 440 Hz"), 440.0);
  // A number out of range is limited, while a text without a number gives no value at all.
  EXPECT_EQ(cutoff.StringToValue("1e9"), 20000.0);
  EXPECT_EQ(cutoff.StringToValue("loud"), std::nullopt);
  EXPECT_EQ(cutoff.StringToValue("nan"), std::nullopt);
  // A NaN must not be stored; the value stays at the 20000 it had.
  cutoff.Set(std::nan(""));
  EXPECT_EQ(cutoff.Value(), 20000.0);

  IParam type;
  type.InitEnum("VCF Type", 0, {"Off", "LP", "BP", "HP"});
  EXPECT_EQ(type.StringToValue("bp"), 2.0);
  EXPECT_EQ(type.DisplayText(3), "HP");

  IParam copy;
  // Takes over range and texts, and replaces "VCF" in the name by "Filter".
  copy.Init(type, "VCF", "Filter");
  EXPECT_STREQ(copy.GetName(), "Filter Type");
  EXPECT_EQ(copy.DisplayText(1), "LP");
}

TEST(Param, WhatATextFunctionShowsLeadsBackToItsValue) {
  IParam slope, tuning, rate;
  slope.InitDouble("Slope", 0, 0, 1, 0);
  slope.SetDisplayFunc([](double value, std::string& text) {
    text = value < 0.01 ? "12dB" : value > 0.99 ? "24dB" : FormatFixed(value * 100, 0) + "%";
  });
  tuning.InitDouble("C", 0, -1, 1, 0.001, "cents");
  tuning.SetDisplayFunc([](double value, std::string& text) { text = FormatFixed(value * 100, 1); });
  rate.InitDouble("Rate", 2, 0.1, 10000, 0.01, "", 0, "", IParam::ShapeExp());
  rate.SetDisplayFunc([](double value, std::string& text) {
    text = value >= 1000 ? FormatFixed(value / 1000, 1) + " kHz" : FormatFixed(value, 2) + " Hz";
  });
  // The text function may scale the value, so reading has to undo that: "50%" is 0.5 and "-20.0"
  // is -0.2. "150" would be 1.5 and is limited to 1. A bare "440" counts as Hz, "2.5 kHz" as 2500,
  // and a comma may stand for the decimal point.
  const struct {
    const IParam& param;
    const char* text;
    double value;
  } cases[] = {
      {slope, "12dB", 0},    {slope, "24 db", 1},     {slope, "50%", 0.5},       {tuning, "-20.0", -0.2},
      {tuning, "7", 0.07},   {tuning, "150", 1},      {rate, "440", 440},        {rate, "440.00 Hz", 440},
      {rate, "2,5 Hz", 2.5}, {rate, "2.5 kHz", 2500}, {rate, "10.0 kHz", 10000},
  };
  for (const auto& [param, text, value] : cases) {
    const auto found = param.StringToValue(text);
    ASSERT_TRUE(found) << text;
    // Two percent leaves room for the digits that the text rounds away. For a value of 0 the
    // tolerance is 0 too, so "12dB" must give exactly 0.
    EXPECT_NEAR(*found, value, 0.02 * std::abs(value)) << text;
  }
  EXPECT_EQ(rate.StringToValue("loud"), std::nullopt);
}

TEST(Param, AHostsAutomationKnowsNoStepsButThoseOfSwitchesAndWholeNumbers) {
  IParam volume, voices;
  volume.InitDouble("Volume", 1, 0, 2, 0.01);
  voices.InitInt("Voices", 8, 0, 10);
  // 0.0012 * 2 is 0.0024, which stays although the step is 0.01. The whole number below is
  // rounded: 0.52 * 10 is 5.2 and becomes 5.
  EXPECT_DOUBLE_EQ(volume.FromNormalized(0.0012), 0.0024);
  EXPECT_EQ(voices.FromNormalized(0.52), 5);
  // A host may keep the value as a float. What comes back that close to a step has to land on it
  // exactly.
  EXPECT_EQ(volume.FromNormalized(static_cast<float>(volume.ToNormalized(0.37))), 0.37);
  volume.SetNormalized(0.0012);
  EXPECT_DOUBLE_EQ(volume.GetNormalized(), 0.0012);
  // Set() does round to steps, so the same 0.0024 that SetNormalized() kept becomes 0.
  volume.Set(0.0024);
  EXPECT_EQ(volume.Value(), 0);
}

TEST(ByteChunk, AReaderTakesNothingThatIsNotThere) {
  IByteChunk chunk;
  chunk.Put(int32_t{7});
  chunk.PutStr("name");
  chunk.Put(int32_t{1 << 30});  // claims a text of a gigabyte
  int32_t number = 0;
  std::string text;
  // Each read returns the position after it, so the calls can be nested: the text begins where the
  // number ends.
  int pos = chunk.GetStr(text, chunk.Get(&number, 0));
  EXPECT_EQ(number, 7);
  EXPECT_EQ(text, "name");
  // The claimed length is compared with the bytes that are there before text is touched, so it
  // keeps "name".
  EXPECT_EQ(chunk.GetStr(text, pos), -1);
  EXPECT_EQ(text, "name");
  // A position of -1 fails again, so a failed read carries through a chain of reads and needs
  // checking only at its end.
  EXPECT_EQ(chunk.Get(&number, -1), -1);
  // Two bytes are left where four are needed.
  EXPECT_EQ(chunk.Get(&number, chunk.Size() - 2), -1);
  EXPECT_EQ(number, 7);
}

TEST(MidiQueue, AFullQueueStillTakesWhatEndsNotes) {
  MidiQueue queue;
  int taken = 0;
  // Push() returns whether it took the message. Note-ons are refused after 768, which keeps room
  // for the 128 note-offs that follow.
  for (int i = 0; i < 2000; ++i) taken += queue.Push(IMidiMsg::NoteOn(i % 128, 100));
  for (int i = 0; i < 128; ++i) EXPECT_TRUE(queue.Push(IMidiMsg::NoteOff(i)));
  EXPECT_EQ(taken, 768);

  // Only the note-offs stay, in their order, and there is room for a new note-on behind them.
  queue.DropNoteOns();
  EXPECT_EQ(queue.Size(), 128u);
  queue.Push(IMidiMsg::NoteOn(1, 1));
  IMidiMsg msg;
  for (int i = 0; i < 128; ++i) {
    ASSERT_TRUE(queue.Pop(msg));
    EXPECT_EQ(msg, IMidiMsg::NoteOff(i));
  }
  ASSERT_TRUE(queue.Pop(msg));
  EXPECT_TRUE(msg.IsNoteOn());
}

struct Log : Plugin {
  explicit Log(IPluginHost* host = nullptr) : Plugin({host}, MakeConfig()) {
    for (int i = 0; i < 3; ++i) GetParam(i)->InitDouble("P", 0, 0, 10, 1);
  }
  static Config MakeConfig() {
    Config config;
    config.nParams = 4;
    return config;
  }
  void OnParamChange(int i) override { calls.push_back("change " + std::to_string(i)); }
  void OnParamChangeUI(int i, EParamSource source) override {
    calls.push_back("ui " + std::to_string(i) + " " + std::to_string(source));
  }
  void ProcessMidiMsg(const IMidiMsg& msg) override {
    const char* const kind = msg.IsNoteOn() ? "on " : msg.IsNoteOff() ? "off " : "control ";
    calls.push_back(kind + std::to_string(msg.NoteNumber()) + " at " + std::to_string(msg.mOffset));
  }
  std::vector<std::string> calls;
};

TEST(Plugin, AValueFromTheEditorReachesEngineEditorAndHostBeforeTheCallReturns) {
  struct Host : IPluginHost {
    Log* log = nullptr;
    void ParamEdited(int i, double normalized) override {
      log->calls.push_back("host " + std::to_string(normalized));
    }
  } host;
  Log log(&host);
  // Log needs the host to be constructed, so the host learns of the log afterwards. No edit may
  // come in between.
  host.log = &log;
  // 0.47 of 0 to 10 is 4.7, which the step of 1 rounds to 5. The host is told 0.5, the rounded
  // value, and not the 0.47 that came in.
  log.SendParameterValueFromUI(1, 0.47);
  EXPECT_EQ(log.GetParam(1)->Value(), 5.0);
  EXPECT_EQ(log.calls, (std::vector<std::string>{"change 1", "ui 1 3", "host 0.500000"}));
  // An index beyond the four parameters must be ignored, and GetParam() answers it with null.
  log.SendParameterValueFromUI(99, 0.5);
  EXPECT_EQ(log.GetParam(99), nullptr);
}

TEST(Plugin, AutomationReachesTheEditorWithTheNextIdleTick) {
  Log log;
  log.SetParameterFromHost(2, 1.0);
  EXPECT_EQ(log.calls, (std::vector<std::string>{"change 2"}));
  log.IdleTick();
  // The second tick adds nothing: a change is shown once.
  log.IdleTick();
  EXPECT_EQ(log.calls, (std::vector<std::string>{"change 2", "ui 2 1"}));
}

TEST(Plugin, AShortParameterBlockChangesNothing) {
  Log log;
  log.GetParam(0)->Set(3);
  IByteChunk chunk;
  log.SerializeParams(chunk);
  log.GetParam(0)->Set(4);
  IByteChunk cut;
  cut.PutBytes(chunk.GetData(), chunk.Size() - 1);
  // Only the last byte is missing, yet parameter 0 keeps its 4. The block is taken as a whole or
  // not at all.
  EXPECT_EQ(log.UnserializeParams(cut, 0), -1);
  EXPECT_EQ(log.GetParam(0)->Value(), 4);
  EXPECT_EQ(log.UnserializeParams(chunk, 0), chunk.Size());
  EXPECT_EQ(log.GetParam(0)->Value(), 3);
}

TEST(Plugin, KeysReachTheEngineBeforeTheBufferTheyBelongTo) {
  Log log;
  log.DeviceMidi().Push(IMidiMsg::NoteOn(60, 100));
  log.SendMidiMsgFromUI(IMidiMsg::NoteOn(61, 100));
  double left[8], right[8];
  // Filled with ones, so that the zero checked below shows that the buffer was written.
  std::fill_n(left, 8, 1.0);
  double* outputs[] = {left, right};
  log.AppProcess(nullptr, outputs, 8);
  EXPECT_EQ(log.calls, (std::vector<std::string>{"on 60 at 0", "on 61 at 0"}));
  EXPECT_EQ(left[7], 0.0);
}

TEST(Plugin, AKeyThatWasTappedBetweenTwoBuffersSounds) {
  const auto on = [](int key) { return IMidiMsg::NoteOn(key, 100); };
  const auto off = [](int key) { return IMidiMsg::NoteOff(key); };
  const auto pedal = [](int value) { return IMidiMsg::ControlChange(IMidiMsg::kSustain, value); };
  // The messages have no time of their own and would all fall on frame 0, where a tap makes no
  // sound. A release therefore waits until the last frame, 99. If the same key or the pedal
  // follows it, it goes to the middle, 50, together with what follows, so that their order is
  // kept. A release whose key went down before this buffer stays at 0.
  const struct {
    const char* what;
    std::vector<IMidiMsg> played;
    std::vector<std::string> heard;
  } cases[] = {
      {"a tap lasts until the end", {on(36), off(36)}, {"on 36 at 0", "off 36 at 99"}},
      {"two pads at once",
       {on(36), off(36), on(38), off(38)},
       {"on 36 at 0", "on 38 at 0", "off 36 at 99", "off 38 at 99"}},
      {"a roll",
       {on(36), off(36), on(36), off(36)},
       {"on 36 at 0", "off 36 at 50", "on 36 at 50", "off 36 at 99"}},
      {"a key that stays down", {on(36), off(36), on(36)}, {"on 36 at 0", "off 36 at 50", "on 36 at 50"}},
      {"a key from before", {off(36), on(36)}, {"off 36 at 0", "on 36 at 0"}},
      {"the pedal comes too late for it",
       {on(36), off(36), pedal(127)},
       {"on 36 at 0", "off 36 at 50", "control 64 at 50"}},
  };
  for (const auto& test : cases) {
    Log log;
    for (const IMidiMsg& msg : test.played) log.DeviceMidi().Push(msg);
    std::vector<double> left(100), right(100);
    double* outputs[] = {left.data(), right.data()};
    log.AppProcess(nullptr, outputs, 100);
    EXPECT_EQ(log.calls, test.heard) << test.what;
  }
}

}  // namespace
