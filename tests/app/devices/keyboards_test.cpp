/*
 * Checks that a MIDI keyboard may vanish and come back while it is played, with no note left
 * hanging and none lost that something else holds. Stage steps the whole program on fake sound,
 * while a Keyboard sends notes and pulls its own plug, either within FakeMidi or as a process in
 * ALSA's sequencer. SlipAHundredTimes treats both alike and compares the notes that a block holds
 * with those expected after the slip.
 */
#include <alsa/asoundlib.h>
#include <gtest/gtest.h>
#include <sys/prctl.h>
#include <sys/wait.h>

#include <csignal>
#include <set>
#include <thread>

#include "app/devices/rt_midi_driver.h"
#include "instrument/core/performance/held_keys.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/core/velmora.h"
#include "instrument/sequencer/songs.h"
#include "instrument/synth/velmora_dsp.h"
#include "rig.h"
#include "support/random.h"

namespace {

// SystemKeyboard's client and port names, joined by a colon, must give this same text: the
// settings name it as the input and PlaysKeyboard compares with it.
constexpr char kKeyboard[] = "Velmora Test:Keys";

// A keyboard with a plug.
class Keyboard {
 public:
  virtual ~Keyboard() = default;
  virtual void Plug() = 0;
  virtual void Unplug() = 0;
  virtual void Play(uint8_t key, uint8_t velocity) = 0;
};

class FakeKeyboard final : public Keyboard {
 public:
  explicit FakeKeyboard(FakeMidi& midi) : mMidi(midi) {}
  void Plug() override { mMidi.Plug(kKeyboard); }
  void Unplug() override { mMidi.Unplug(kKeyboard); }
  // Notes are lost while the program hasn't opened the port, as with a real plug that is out.
  // Velocity 0 is MIDI's other way to let a key go.
  void Play(uint8_t key, uint8_t velocity) override {
    if (mMidi.mOpen[0] == kKeyboard) mMidi.Receive({0x90, key, velocity});
  }

 private:
  FakeMidi& mMidi;
};

// A process with a port of its own in the system's sequencer, like that of a real keyboard.
class SystemKeyboard final : public Keyboard {
 public:
  SystemKeyboard() {
    // One pipe serves all plugs: a new process inherits it, and notes that a killed one had not
    // read wait for the next.
    if (pipe(mPipe) != 0) throw std::runtime_error("no pipe");
  }
  ~SystemKeyboard() override {
    Unplug();
    for (const int end : mPipe) close(end);
  }
  void Plug() override {
    mProcess = fork();
    if (mProcess != 0) return;
    // The process holds the pipe's writing end too, so it would not see the pipe close if the test
    // died; this ends it then.
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    snd_seq_t* sequencer = nullptr;
    if (snd_seq_open(&sequencer, "default", SND_SEQ_OPEN_OUTPUT, 0) < 0) _exit(1);
    snd_seq_set_client_name(sequencer, "Velmora Test");
    const int port =
        snd_seq_create_simple_port(sequencer, "Keys", SND_SEQ_PORT_CAP_READ | SND_SEQ_PORT_CAP_SUBS_READ,
                                   SND_SEQ_PORT_TYPE_MIDI_GENERIC);
    for (uint8_t note[2]; read(mPipe[0], note, 2) == 2;) {
      snd_seq_event_t event;
      snd_seq_ev_clear(&event);
      snd_seq_ev_set_source(&event, static_cast<unsigned char>(port));
      snd_seq_ev_set_subs(&event);
      snd_seq_ev_set_direct(&event);
      snd_seq_ev_set_noteon(&event, 0, note[0], note[1]);
      snd_seq_event_output_direct(sequencer, &event);
    }
    _exit(0);
  }
  void Unplug() override {
    // After a failed fork or an earlier Unplug mProcess is -1, and kill with -1 would signal every
    // process that this user may signal.
    if (mProcess <= 0) return;
    kill(mProcess, SIGKILL);
    waitpid(mProcess, nullptr, 0);
    mProcess = -1;
  }
  void Play(uint8_t key, uint8_t velocity) override {
    const uint8_t note[] = {key, velocity};
    if (write(mPipe[1], note, 2) != 2) ADD_FAILURE() << "the keyboard doesn't listen";
  }

 private:
  int mPipe[2] = {-1, -1};
  pid_t mProcess = -1;
};

// The program with the whole instrument. Its sound runs on a clock that is stepped; a system's keyboard plays
// meanwhile in real time.
class Stage {
 public:
  explicit Stage(std::unique_ptr<MidiDriver> midi, bool realTime) : mRealTime(realTime) {
    std::filesystem::create_directories(mFolder);
    std::ofstream(mFolder / "settings.ini")
        << "[audio]\nsr=48000\nbuffer=128\n[midi]\nindev=" << kKeyboard << "\n";
    IPlugAPPHost::Parts parts;
    parts.makePlug = [this](const iplug::InstanceInfo& info) {
      auto made = MakePlug(info);
      velmora = made.get();
      return made;
    };
    parts.audio = mAudio;
    parts.midi = std::move(midi);
    parts.settings = mFolder / "settings.ini";
    parts.thread = DeviceThread::Mode::kAtOnce;
    host = std::make_unique<IPlugAPPHost>(std::move(parts));
    host->Init();
    host->TryToChangeAudio();
  }
  ~Stage() {
    // Goes before the folder that its settings are in, and while the members it was given are
    // still there.
    host.reset();
    std::filesystem::remove_all(mFolder);
  }
  void Run(double seconds) {
    // Whole steps, rounded up: Run(0.01) moves on by 0.02 s and Run(0.05) by three steps.
    for (double t = 0; t < seconds; t += kStep) {
      if (mRealTime) std::this_thread::sleep_for(std::chrono::duration<double>(kStep));
      mAudio->Run(kStep);
      host->OnIdle();
    }
  }
  bool Within(double seconds, const std::function<bool()>& holds) {
    for (double t = 0; t < seconds && !holds(); t += kStep) Run(kStep);
    return holds();
  }
  // What a block plays.
  std::set<int> Notes(int block) {
    std::set<int> notes;
    const NoteSet held = velmora->Block(block).HeldNotes();
    ForEachNote(held, [&](int note) { notes.insert(note); });
    return notes;
  }
  bool PlaysKeyboard() const { return host->Midi().Selected(Direction::kInput) == kKeyboard; }

  Velmora* velmora = nullptr;
  std::unique_ptr<IPlugAPPHost> host;

 private:
  static constexpr double kStep = 0.02;
  const bool mRealTime;
  const std::filesystem::path mFolder =
      std::filesystem::path(testing::TempDir()) / ("velmora-stage-" + std::to_string(getpid()));
  const std::shared_ptr<FakeAudio> mAudio = std::make_shared<FakeAudio>();
};

using Notes = std::set<int>;

// Its plug comes out and goes in again a hundred times, often for a moment only, while both hands play. A
// letter key (30) is down all the time, and the song holds a note (31) of the second block.
void SlipAHundredTimes(Stage& stage, Keyboard& keyboard) {
  Velmora& velmora = *stage.velmora;
  const auto turn = [&](int block, int param, double value) {
    const int number = BlockParamIndex(block, param);
    velmora.SendParameterValueFromUI(number, velmora.GetParam(number)->ToNormalized(value));
  };
  turn(1, BlockParam::kOscOn, 1);
  velmora_seq::Project song;
  song.tracks[1].items = {velmora_seq::MakeItem(0, 500, {velmora_seq::MakeNote(0, 500, 31)})};
  ASSERT_NE(velmora.Song().UpdateMidiSequencerProject(std::move(song), 0), 0u);
  velmora.Song().SetMidiSequencerTransport(true, 0);
  velmora.SendMidiMsgFromUI(iplug::IMidiMsg::NoteOn(30, 100));
  keyboard.Plug();
  // The settings named this keyboard before it was there, so the program has to take it up by
  // itself when it appears.
  ASSERT_TRUE(stage.Within(1, [&] { return stage.PlaysKeyboard(); }));

  Random random(5);
  for (int round = 0; round < 100; ++round) {
    SCOPED_TRACE(round);
    // In rounds 0, 5, 10 and so on hold is on, so the chord must outlast the plug; in the others,
    // whatever the keyboard left down must end.
    const bool holds = round % 5 == 0;
    Notes chord;
    if (holds) {
      velmora.SetHold(true);
      for (const int key : {60, 64, 67}) keyboard.Play(static_cast<uint8_t>(key), 100);
      chord = {60, 64, 67};
      ASSERT_TRUE(stage.Within(1, [&] { return stage.Notes(0) == Notes({30, 60, 64, 67}); }));
    } else {
      for (int i = 0; i < 60; ++i) {
        // Keys 50, 57, 64, 71 or 78, pressed more often than let go, so some are likely to be down
        // when the plug comes out.
        keyboard.Play(static_cast<uint8_t>(50 + 7 * random.Below(5)), random.Below(3) ? 100 : 0);
        if (i % 10 == 9) stage.Run(0.02);
      }
    }
    keyboard.Unplug();
    // In the rounds without this pause the program gets no OnIdle between the plug's coming out
    // and going in.
    if (random.Below(2)) stage.Run(0.01 * random.Below(30));
    keyboard.Plug();
    // In a round with hold the expected notes sound before the slip as well; without these two
    // steps Within could accept them before the program has run at all.
    stage.Run(0.04);
    Notes expected = chord;
    expected.insert(30);
    EXPECT_TRUE(stage.Within(1, [&] { return stage.PlaysKeyboard() && stage.Notes(0) == expected; }))
        << testing::PrintToString(stage.Notes(0)) << stage.host->Midi().Selected(Direction::kInput);
    EXPECT_TRUE(stage.Notes(1).count(31));
    if (holds) {
      velmora.SetHold(false);  // which lets go of all keys
      // Key 30 went with the others, and later rounds expect it to be down.
      velmora.SendMidiMsgFromUI(iplug::IMidiMsg::NoteOn(30, 100));
      stage.Run(0.04);
      EXPECT_EQ(stage.Notes(0), Notes({30}));
    }
    keyboard.Play(90, 100);
    EXPECT_TRUE(stage.Within(1, [&] { return stage.Notes(0) == Notes({30, 90}); }));
    keyboard.Play(90, 0);
    EXPECT_TRUE(stage.Within(1, [&] { return stage.Notes(0) == Notes({30}); }));
  }
  velmora.SendMidiMsgFromUI(iplug::IMidiMsg::NoteOff(30));
  EXPECT_TRUE(stage.Within(1, [&] { return stage.Notes(0).empty(); }));
}

TEST(Keyboards, MaySlipAHundredTimesUnderBothHands) {
  auto midi = std::make_unique<FakeMidi>();
  midi->mInputs = {"Midi Through:Midi Through Port-0"};
  // Taken before the move, which hands over the pointer and leaves the FakeMidi itself where it
  // is.
  FakeKeyboard keyboard(*midi);
  Stage stage(std::move(midi), false);
  SlipAHundredTimes(stage, keyboard);
}

TEST(Keyboards, OfTheSystemMayToo) {
  auto midi = MakeRtMidiDriver();
  if (!midi) GTEST_SKIP() << "This computer has no MIDI.";
  SystemKeyboard keyboard;
  Stage stage(std::move(midi), true);
  SlipAHundredTimes(stage, keyboard);
}

}  // namespace
