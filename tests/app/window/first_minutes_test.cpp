/*
 * Plays the instrument through its main window on a virtual X screen: pointer and key events go
 * in, and the sound that comes out is judged by its partials. Until runs the event loop, whose
 * timer ticks the instrument and renders audio through Hear; Hear keeps the latest samples for
 * Partial. Nothing is drawn, handled or heard outside that loop, so each action ends in a wait.
 * Start and Leave can be repeated over one data folder, which is how a restart is tested.
 */
#include <gtest/gtest.h>

#include <chrono>
#include <cmath>
#include <filesystem>
#include <functional>
#include <string>

#include "app/window/main_window.h"
#include "blocks/layout/tags.h"
#include "controls/cards/hint_overlay.h"
#include "editor/open_editor.h"
#include "editor/samples/sample_slicer_overlay.h"
#include "editor/services/tags.h"
#include "framework/graphics/menus/popup_menu_control.h"
#include "framework/window/event_loop.h"
#include "instrument/core/presets/preset_manager.h"
#include "instrument/core/velmora.h"
#include "support/wav_writer.h"
#include "tests/x_server/x_server.h"

using namespace iplug;
using namespace iplug::igraphics;

namespace {

constexpr int kRate = 48000;
// 440 * 2^((48 - 69) / 12)
constexpr double kKey48 = 130.8128;  // Hz

// Somebody who has never seen the instrument: looks at its window, moves the mouse, types, and listens.
class Musician {
 public:
  explicit Musician(XServer& screen) : mScreen(screen) {}

  void Start() {
    // Asked before the instrument is made, so that a file it writes can't make a first start look
    // like a later one. The lambda below keeps the answer by value, as it may run after Start has
    // returned.
    const bool first = !std::filesystem::exists(Data() / "settings.ini");
    mVelmora = MakePlug({});
    mVelmora->SetSampleRate(kRate);
    mVelmora->SetBlockSize(kFrames);
    mVelmora->OnReset();
    editor::InstallEditor(*mVelmora, [this, first](Plugin*) { return MakeMainWindow(*mVelmora, first); });
    ASSERT_TRUE(mVelmora->OpenWindow(nullptr));
    ASSERT_TRUE(Until([&] { return mScreen.FindWindow(); }));
    mScreen.FocusWindow(true);
    mScreen.MovePointer(5, 5);
    // Longer than the 0.2 s that mLast holds, so no sound from before a restart is left in it.
    Wait(0.3);
  }
  // Controls and the graphics belong to the window: references to them must not be used after
  // this, and G() only after the next Start.
  void Leave() {
    mVelmora->CloseWindow();
    mVelmora.reset();
  }

  // The window lives, and the sound goes on with it, until this holds; false when it never does.
  bool Until(const std::function<bool()>& holds) {
    // The limit is on the real clock, so a condition that never holds ends the test instead of
    // hanging it. The condition is asked on many turns and once more at the end, so it must bear
    // being repeated.
    const auto end = std::chrono::steady_clock::now() + std::chrono::minutes(2);
    RunEventLoop(
        *mVelmora,
        [this] {
          mVelmora->IdleTick();
          // Three buffers of 960 frames make 60 ms of sound for each turn of the timer.
          for (int i = 0; i < kHaste; ++i) Hear();
        },
        [&] { return !holds() && std::chrono::steady_clock::now() < end; });
    return holds();
  }
  void Wait(double seconds) {
    // Counts sound, not clock time: 0.3 s is 14400 frames, which are 15 buffers or 5 turns of the
    // timer.
    const size_t heard = mHeard + static_cast<size_t>(seconds * kRate);
    Until([&] { return mHeard >= heard; });
  }

  // How strong a partial of key 48 is in the last fifth of a second.
  double Partial(int number) const {
    // Compares the samples with a cosine and a sine of the partial's frequency; using both makes
    // the phase irrelevant. The raised cosine below fades the ends of the stretch, so that strong
    // partials don't leak into the weak ones beside them.
    const double step = 2 * M_PI * kKey48 * number / kRate;
    double re = 0, im = 0;
    for (size_t i = 0; i < mLast.size(); ++i) {
      const double window =
          1 - std::cos(2 * M_PI * static_cast<double>(i) / static_cast<double>(mLast.size()));
      re += window * mLast[i] * std::cos(step * static_cast<double>(i));
      im += window * mLast[i] * std::sin(step * static_cast<double>(i));
    }
    // The window's mean is 1, so this is the amplitude: a partial that swings between -0.5 and 0.5
    // gives about 0.5.
    return 2 * std::hypot(re, im) / static_cast<double>(mLast.size());
  }
  bool HearsKey48() const { return Partial(1) > 0.01; }
  // The sixth and the seventh partial beside the first one.
  double Brightness() const { return (Partial(6) + Partial(7)) / Partial(1); }

  void Key(unsigned long key, bool down) { mScreen.Key(key, down); }
  void Command(unsigned long key, bool shift = false) {
    constexpr unsigned long kCtrl = 0xffe3, kShift = 0xffe1;
    // The modifiers go down first and come up last, so that the key is seen with them held. The
    // wait at the end is longer than the stretch Partial measures, so a test can listen right
    // away.
    mScreen.Key(kCtrl, true);
    if (shift) mScreen.Key(kShift, true);
    mScreen.Key(key, true);
    mScreen.Key(key, false);
    if (shift) mScreen.Key(kShift, false);
    mScreen.Key(kCtrl, false);
    Wait(0.3);
  }
  // In place of what the open field has.
  void Type(const std::string& text) {
    constexpr unsigned long kShift = 0xffe1, kReturn = 0xff0d;
    // Selects the old text, which the first letter then replaces. Letters are sent by their
    // character code, which is also their X key symbol; 'F' goes as Shift and 'f'. Other
    // characters get no Shift.
    Command('a');
    for (const char letter : text) {
      const bool isCapital = std::isupper(letter);
      if (isCapital) mScreen.Key(kShift, true);
      for (const bool down : {true, false})
        mScreen.Key(static_cast<unsigned long>(std::tolower(letter)), down);
      if (isCapital) mScreen.Key(kShift, false);
    }
    for (const bool down : {true, false}) mScreen.Key(kReturn, down);
    Wait(0.3);
  }
  void PointAt(float x, float y) {
    // Places of controls are in layout units, while the X server wants pixels.
    const float scale = G().GetBackingPixelScale();
    mScreen.MovePointer(static_cast<int>(x * scale), static_cast<int>(y * scale));
    Wait(0.1);
  }
  void PointAt(const IRECT& place) { PointAt(place.MidX(), place.MidY()); }
  void Click(const IRECT& place) {
    PointAt(place);
    mScreen.Button(1, true);
    mScreen.Button(1, false);
    Wait(0.1);
  }
  // Turns the dial of a knob until this holds.
  bool Turn(int param, float way, const std::function<bool()>& holds) {
    const IRECT knob = Find([&](IControl& c) { return c.GetParamIdx() == param; }).GetRECT();
    // The drag starts 48 units below the top of the control, and not in its middle, to land on the
    // dial.
    const float x = knob.MidX(), y = knob.T + 48;
    PointAt(x, y);
    mScreen.Button(1, true);
    // Goes up for a positive way and down for a negative one: -8 puts the pointer 0, 8, 16 and
    // more units below the start, at most 600. PointAt waits after each step, so the condition
    // sees its effect. A way of 0 would never get on.
    for (float moved = 0; !holds() && moved < 600; moved += std::fabs(way))
      PointAt(x, y - (way > 0 ? moved : -moved));
    mScreen.Button(1, false);
    Wait(0.3);
    return holds();
  }

  // From another program's window, until this holds.
  bool DropAt(const IRECT& place, const std::string& file, const std::function<bool()>& holds) {
    PointAt(place);
    // The name goes into the address as it is, so the caller must have escaped it, with %20 for a
    // space.
    mScreen.DragFiles("file://" + file + "\r\n");
    // The files are let go only after the window has noticed them or the first pumping has
    // reported success; then pumping goes on until the condition holds.
    return Until([&] { return mScreen.Pump(false) || G().mDragHovering; }) &&
           Until([&] { return mScreen.Pump(true), holds(); });
  }
  // Pulls the ring there and reads what it says.
  std::string Ask(const IRECT& from, const IRECT& place) {
    PointAt(from);
    mScreen.Button(1, true);
    PointAt(place);
    mScreen.Button(1, false);
    // Find skips hidden controls and throws when nothing fits, so the help must be switched on
    // before. The cast is sound because the search accepts nothing but a HintOverlay.
    auto& hints = static_cast<controls::HintOverlay&>(
        Find([](IControl& c) { return dynamic_cast<controls::HintOverlay*>(&c); }));
    Until([&] { return !hints.ShownText().empty(); });
    return hints.ShownText();
  }

  IControl& Find(const std::function<bool(IControl&)>& is) {
    // Takes the first match in the order of the controls, and passes over hidden ones.
    for (int i = 0; i < G().NControls(); ++i) {
      if (!G().GetControl(i)->IsHidden() && is(*G().GetControl(i))) return *G().GetControl(i);
    }
    throw std::runtime_error("there is no such control");
  }
  // Of the open menu.
  IRECT Item(const std::string& text) {
    // Looks through all open panels, so an entry of a submenu is found once its panel is open.
    for (const MenuPanel& panel : G().GetPopupMenuControl()->Panels()) {
      for (const MenuPanel::Cell& cell : panel.cells) {
        const auto* item = panel.menu->GetItem(cell.item);
        if (item && item->GetText() == text) return cell.rect;
      }
    }
    throw std::runtime_error("the menu doesn't offer " + text);
  }

  Velmora& Instrument() { return *mVelmora; }
  IGraphics& G() { return *mVelmora->Graphics(); }
  double Value(int blockParam) { return mVelmora->BlockValue(0, blockParam); }

 private:
  static constexpr int kFrames = kRate / 50;
  static constexpr int kHaste = 3;  // the sound runs faster than the clock
  // The variable must be set before Start, as a path can't be made from a null pointer.
  static std::filesystem::path Data() {
    return std::filesystem::path(getenv("VELMORA_DATA_ROOT")) / "Velmora";
  }

  void Hear() {
    std::vector<double> silence(kFrames), left(kFrames), right(kFrames);
    double *in[] = {silence.data(), silence.data()}, *out[] = {left.data(), right.data()};
    mVelmora->AppProcess(in, out, kFrames);
    // The left side is enough to judge the partials. The next line keeps its last 9600 samples,
    // while mHeard goes on counting all frames, also across restarts, since Wait compares with it.
    mLast.insert(mLast.end(), left.begin(), left.end());
    if (mLast.size() > kRate / 5) mLast.erase(mLast.begin(), mLast.end() - kRate / 5);
    mHeard += kFrames;
  }

  XServer& mScreen;
  std::unique_ptr<Velmora> mVelmora;
  std::vector<double> mLast;
  size_t mHeard = 0;
};

TEST(FirstMinutes, PlayShapeAndKeepASoundWithoutAManual) {
  XServer screen;
  if (!screen.IsUp()) GTEST_SKIP() << "Xvfb did not start";
  std::string folder = std::filesystem::temp_directory_path() / "velmora-first-XXXXXX";
  // mkdtemp writes the final name into folder itself, so the clean-up at the end removes the right
  // one.
  setenv("VELMORA_DATA_ROOT", mkdtemp(folder.data()), 1);
  using P = BlockParam;

  Musician musician(screen);
  musician.Start();
  // Held until the filter and undo steps are over, because Brightness needs a sounding note. The
  // first sound is close to a sine, hence the limit of 0.01.
  musician.Key('a', true);
  EXPECT_TRUE(musician.Until([&] { return musician.HearsKey48(); }));
  musician.Wait(0.3);
  EXPECT_LT(musician.Brightness(), 0.01);

  // Rest on a wave and hear it, then choose it.
  musician.Click(musician.Find([](IControl& c) { return c.IsWaveformMenu(); }).GetRECT());
  ASSERT_TRUE(musician.Until([&] { return musician.G().IsMenuOpen(); }));
  const IRECT saw = musician.Item("Saw Up");
  musician.PointAt(saw);
  // Time for the preview to begin and to fill the 0.2 s that is measured. The menu is still open
  // below, so nothing has been chosen yet.
  musician.Wait(0.4);
  EXPECT_GT(musician.Brightness(), 0.2);
  EXPECT_TRUE(musician.G().IsMenuOpen());
  musician.Click(saw);
  musician.Wait(0.4);
  EXPECT_FALSE(musician.G().IsMenuOpen());
  EXPECT_GT(musician.Brightness(), 0.2);

  // Close the filter while the note sounds.
  EXPECT_TRUE(musician.Turn(P::kFilterType, 4, [&] {
    return musician.Instrument().GetParam(P::kFilterType)->DisplayText().starts_with("LP");
  }));
  EXPECT_GT(musician.Brightness(), 0.2);
  // The first partial, at 131 Hz, still gets through, but the sixth and seventh, at 785 and 916
  // Hz, are cut.
  EXPECT_TRUE(musician.Turn(P::kCutoff, -8, [&] { return musician.Value(P::kCutoff) < 200; }));
  EXPECT_LT(musician.Brightness(), 0.05);
  EXPECT_TRUE(musician.HearsKey48());

  const double closed = musician.Value(P::kCutoff);
  // One undo takes back the whole drag, although it came in many steps, and redo brings back
  // exactly the value it ended on.
  musician.Command('z');
  EXPECT_GT(musician.Value(P::kCutoff), 10000);
  EXPECT_GT(musician.Brightness(), 0.2);
  musician.Command('z', true);
  EXPECT_EQ(musician.Value(P::kCutoff), closed);
  EXPECT_LT(musician.Brightness(), 0.05);

  musician.Key('a', false);

  // Keep it, and find it again after a restart.
  const auto button = [&](int tag) { return musician.G().GetControlWithTag(tag)->GetRECT(); };
  musician.Click(button(editor::Tag::kSaveAs));
  musician.Type("First");
  EXPECT_TRUE(musician.Until([&] { return musician.Instrument().GetRenderPresetName() == "First"; }));
  musician.Leave();
  musician.Start();
  EXPECT_EQ(musician.Value(P::kCutoff), closed);
  EXPECT_EQ(musician.Instrument().Presets().GetCurrentPresetName(), "First");  // without a "*"
  musician.Click(button(editor::Tag::kPreset));
  ASSERT_TRUE(musician.Until([&] { return musician.G().IsMenuOpen(); }));
  // Resting on the entry is enough to open its submenu; Item throws if the preset isn't there.
  musician.PointAt(musician.Item("User Presets"));
  EXPECT_NO_THROW(musician.Item("First"));

  musician.Leave();
  std::filesystem::remove_all(folder);
}

TEST(FirstMinutes, ARingExplainsAndADroppedLoopStays) {
  XServer screen;
  if (!screen.IsUp()) GTEST_SKIP() << "Xvfb did not start";
  std::string folder = std::filesystem::temp_directory_path() / "velmora-first-XXXXXX";
  setenv("VELMORA_DATA_ROOT", mkdtemp(folder.data()), 1);
  Musician musician(screen);
  musician.Start();
  const auto place = [&](int tag) { return musician.G().GetControlWithTag(tag)->GetRECT(); };
  const auto placeOf = [&](int param) {
    return musician.Find([&](IControl& c) { return c.GetParamIdx() == param; }).GetRECT();
  };

  musician.Click(place(editor::Tag::kHelp));
  // The first pull starts in the middle of the window; the second starts at the send menu, where
  // the ring was let go.
  const IRECT send = place(blocks::BlockTag::kSendMenu), window = musician.G().GetBounds();
  EXPECT_TRUE(musician.Ask(window, send).starts_with("Send: Route output as FM"));
  EXPECT_TRUE(musician.Ask(send, placeOf(BlockParam::kDFM)).starts_with("DFM: Digital FM"));
  musician.Click(place(editor::Tag::kHelp));

  const std::filesystem::path loop = folder + "/Loop one.wav";
  std::vector<float> sine(kRate);
  // 4 * 130.8 = 523 Hz. Key 48 plays it an octave lower, at 262 Hz, which Partial counts as number
  // 2.
  for (size_t i = 0; i < sine.size(); ++i)
    sine[i] = static_cast<float>(0.5 * std::sin(2 * M_PI * 4 * kKey48 * static_cast<double>(i) / kRate));
  WriteWav(loop, WavFormat::Pcm16, 1, kRate, sine.data(), sine.size());
  const int wave = BlockParamIndex(1, BlockParam::kWaveform);
  const auto playsLoop = [&] { return musician.Instrument().GetParam(wave)->Int() == 10; };
  const editor::SampleSlicerOverlay* slicer = nullptr;
  // The overlay is still hidden here, so Find would pass it over.
  for (int i = 0; !slicer; ++i)
    slicer = dynamic_cast<editor::SampleSlicerOverlay*>(musician.G().GetControl(i));
  const auto isReady = [&] { return !slicer->IsHidden() && !slicer->IsReading(); };
  ASSERT_TRUE(musician.DropAt(placeOf(wave), folder + "/Loop%20one.wav", isReady));
  musician.Click(slicer->Places().import);
  ASSERT_TRUE(musician.Until(playsLoop));
  // With the file gone, what sounds after the restart can only come from what the instrument has
  // kept.
  std::filesystem::remove(loop);
  musician.Leave();

  musician.Start();
  ASSERT_TRUE(playsLoop());
  // The loop is in block 1. Block 0 would add its own first partial and spoil the check that there
  // is none.
  musician.Instrument().SendParameterValueFromUI(BlockParam::kOscOn, 0);
  musician.Key('a', true);
  EXPECT_TRUE(musician.Until([&] { return musician.Partial(2) > 0.01; }))
      << "key 48 is an octave below the loop";
  EXPECT_LT(musician.Partial(1), 0.01);
  musician.Key('a', false);
  musician.Leave();
  std::filesystem::remove_all(folder);
}

}  // namespace
