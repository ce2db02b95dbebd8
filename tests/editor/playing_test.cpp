#include <gtest/gtest.h>

#include <cmath>

#include "editor/keys/bottom_keyboard.h"
#include "editor/open_window.h"

namespace editor {
namespace {

using iplug::igraphics::IControl;
using iplug::igraphics::IMouseMod;

struct PlayingTest : ::testing::Test {
  PlayingTest() { open.velmora.OnReset(); }
  // The loudest sample of the next tenth of a second.
  double Loudness() {
    std::vector<double> silence(512), left(512), right(512);
    double *in[] = {silence.data(), silence.data()}, *out[] = {left.data(), right.data()};
    double peak = 0;
    for (int i = 0; i < 9; ++i) {
      open.velmora.AppProcess(in, out, 512);
      for (const double x : left) peak = std::max(peak, std::fabs(x));
    }
    return peak;
  }
  BottomKeyboard& Keyboard() {
    for (int i = open.Graphics().NControls() - 1; i >= 0; --i) {
      if (auto* keyboard = dynamic_cast<BottomKeyboard*>(open.Graphics().GetControl(i))) return *keyboard;
    }
    throw std::runtime_error("no keyboard");
  }
  OpenVelmora open;
};

TEST_F(PlayingTest, ALetterSoundsWhileItIsHeld) {
  open.Graphics().OnKeyDown({'A'});
  EXPECT_GT(Loudness(), 0.01);
  open.Graphics().OnFocusLost();  // the release goes to another window
  for (int i = 0; i < 20; ++i) Loudness();
  EXPECT_LT(Loudness(), 1e-4);
}

TEST_F(PlayingTest, TheDeeperAKeyIsPressedTheLouderItSounds) {
  open.velmora.SendParameterValueFromUI(BlockParamIndex(0, BlockParam::kVelSens), 1);
  const auto key = Keyboard().GetKeyRECT(60);
  open.Window().Press(key.L + 3, key.B - 3);
  const double loud = Loudness();
  open.Window().Release();
  for (int i = 0; i < 20; ++i) Loudness();
  open.Window().Press(key.L + 3, key.T + 0.25f * key.H());
  const double quiet = Loudness();
  open.Window().Release();
  EXPECT_GT(loud, 1.5 * quiet);
  EXPECT_GT(quiet, 0);
}

TEST_F(PlayingTest, TheSwitchOfAPageShowsItAndSwitchesItsEffectOn) {
  const int fx = BlockParamIndex(0, BlockParam::kFXOn);
  IControl& button = *open.Graphics().GetControlWithTag(3300);
  open.Window().Click(button);
  EXPECT_EQ(open.Value(fx), 1);
  open.Window().Advance(0.1);
  EXPECT_EQ(button.GetValue(), 1);
  open.Window().Click(button);
  EXPECT_EQ(open.Value(fx), 1);  // the page goes, the effect stays
  open.Window().Advance(0.1);
  EXPECT_EQ(button.GetValue(), 0);
}

}  // namespace
}  // namespace editor
