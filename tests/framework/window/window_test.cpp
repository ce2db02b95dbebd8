/*
 * Drives a real window on an X server and checks dragging, keys, text entry, size, dropped files
 * and placement. A test sends input through x, lets the event loop run with Until, and then looks
 * at what the controls of Editor have noted. A check right after sending would be too early, as
 * the window hears of input only while the loop runs. Input is given in pixels, and controls lie
 * in units of 0.9 pixels, so pixel (135, 150) is about unit (150, 167), on the first knob.
 */
#include <gtest/gtest.h>

#include <chrono>

#include "framework/graphics/controls/knob_control.h"
#include "framework/graphics/controls/simple_controls.h"
#include "framework/graphics/headless_window.h"
#include "framework/window/event_loop.h"
#include "framework/window/sdl_window.h"
#include "framework/window/work_area.h"
#include "tests/x_server/x_server_test.h"

using namespace iplug;
using namespace iplug::igraphics;

namespace {

class TurnedKnob : public IVKnobControl {
 public:
  using IVKnobControl::IVKnobControl;
  // dY counts downwards, so a pull upwards raises the value, and 480 units are the whole range.
  // way adds up the same distance with its sign, for the tests to compare with what the pointer
  // did.
  void OnMouseDrag(float, float, float, float dY, const IMouseMod& mod) override {
    if (holdsPointer) Graphics()->HoldPointer(mod);
    way += dY;
    SetValueFromUserInput(GetValue() - static_cast<double>(dY) / 480);
    ++drags;
  }
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override {
    IVKnobControl::OnTouchCancelled(x, y, mod);
    ++cancelled;
  }
  bool holdsPointer = false;
  float way = 0;
  int drags = 0, cancelled = 0;
};

// Two knobs and a caption of one parameter.
class Editor : public Plugin {
 public:
  explicit Editor(bool headless) : Plugin({}, MakeConfig()) {
    GetParam(0)->InitDouble("Cutoff", 25, 0, 100, 0.1, "%");
    mMakeGraphicsFunc = [this, headless] {
      const IGraphics::Setup setup{800, 600, 0.9f, "resources"};
      return headless ? HeadlessWindow::MakeGraphics(this, setup)
                      : SdlWindow::MakeGraphics(this, setup, "Test");
    };
    mLayoutFunc = [this](IGraphics* g) {
      // The controls are attached once; a further run of the layout leaves them and the pointers
      // to them alone.
      if (g->NControls() > 0) return;
      g->AttachControl(new IPanelControl(g->GetBounds(), look::kPanel));
      knob = g->AttachControl(new TurnedKnob({100, 100, 200, 220}, 0, "Cutoff"));
      other = g->AttachControl(new TurnedKnob({300, 100, 400, 220}, 0, "Cutoff"));
      caption = g->AttachControl(new ICaptionControl({100, 250, 200, 272}, 0, {14}, look::kStrip));
      g->SetKeyHandlerFunc([this](const IKeyPress& key, bool isUp) {
        keys += (isUp ? "-" : "+") + std::string(1, static_cast<char>(key.VK));
        return true;
      });
    };
  }
  // Closes while the members still exist, since the layout and the key handler write to them.
  ~Editor() override { CloseWindow(); }

  TurnedKnob *knob = nullptr, *other = nullptr;
  ICaptionControl* caption = nullptr;
  std::string keys;

 private:
  static Config MakeConfig() {
    Config config;
    config.nParams = 1;
    return config;
  }
};

class WindowTest : public XServerTest {
 protected:
  void SetUp() override {
    ASSERT_TRUE(x->IsUp()) << "Xvfb did not start";
    ASSERT_TRUE(editor.OpenWindow(nullptr));
    x->FindWindow();
    x->FocusWindow(true);
    x->MovePointer(5, 5);
    Settle();
  }

  // Lets the window live until this holds; false when it never does.
  bool Until(const std::function<bool()>& holds) {
    // holds is asked once more after the loop, so it must stay true once it was. Some conditions
    // count ticks or drive a drag as a side effect. The two minutes only bound a failure; success
    // ends the loop early.
    const auto end = std::chrono::steady_clock::now() + std::chrono::minutes(2);
    RunEventLoop(
        editor, [&] { editor.IdleTick(); },
        [&] { return !holds() && std::chrono::steady_clock::now() < end; });
    return holds();
  }
  // Long enough for the desktop to say what it has to say about a new window.
  void Settle() {
    int ticks = 0;
    Until([&] { return ++ticks > 20; });
  }
  IGraphics& g() { return *editor.Graphics(); }

  Editor editor{false};
};

TEST_F(WindowTest, ShowsExactlyTheHeadlessPicture) {
  Editor headless(true);
  headless.OpenWindow(nullptr);
  const Surface& expected = headless.Graphics()->Picture();
  ASSERT_EQ(expected.Width(), 720);
  const std::vector<uint32_t> shown = x->Screenshot(expected.Width(), expected.Height());
  ASSERT_EQ(shown.size(), size_t{720} * 540);
  int different = 0;
  for (int y = 0; y < expected.Height(); ++y) {
    for (int px = 0; px < expected.Width(); ++px) {
      // The mask drops the highest byte of the headless pixel; the screenshot has to hold 0 there.
      different += shown[static_cast<size_t>(y * expected.Width() + px)] != (expected.At(px, y) & 0xffffff);
    }
  }
  EXPECT_EQ(different, 0);
}

TEST_F(WindowTest, ADragTurnsBothKnobsAndGoesOnOutside) {
  x->MovePointer(135, 150);
  x->Button(1, true);
  x->MovePointer(135, 100);
  EXPECT_TRUE(Until([&] { return editor.knob->drags > 0; }));
  const double inside = editor.knob->GetValue();
  EXPECT_GT(inside, 0.25);
  // 140 pixels more are 155.6 units, or 0.32 of the range, well over the 0.2 that is waited for.
  x->MovePointer(135, -40);  // above the window
  EXPECT_TRUE(Until([&] { return editor.knob->GetValue() > inside + 0.2; }));
  x->Button(1, false);
  EXPECT_TRUE(Until([&] { return !g().ControlIsCaptured(); }));
  EXPECT_NEAR(editor.other->GetValue(), editor.knob->GetValue(), 0.001);
  EXPECT_EQ(editor.caption->ValueText(), editor.GetParam(0)->DisplayText() + " %");
}

// The window is 540 pixels high, and 0.9 of them are a unit.
TEST_F(WindowTest, AHeldPointerGoesOnWithoutEndAndComesBack) {
  editor.knob->holdsPointer = true;
  x->MovePointer(135, 150);
  x->Button(1, true);
  // A pull of 50 pixels is 55.6 units and is waited for before the next, so the steps can't merge.
  // After 40 of them way is near -2222, far more than the height of the window.
  for (int i = 1; i <= 40; ++i) {
    x->MovePointerBy(0, -50);
    ASSERT_TRUE(Until([&] { return editor.knob->way < -50 * static_cast<float>(i) / 0.9f + 1; })) << i;
  }
  EXPECT_NEAR(editor.knob->way, -2000 / 0.9f, 1);
  x->Button(1, false);
  EXPECT_TRUE(Until([&] { return !g().ControlIsCaptured(); }));
  Settle();
  float px = 0, py = 0;
  g().GetMouseLocation(px, py);
  // 135 / 0.9 = 150. The first drag, at pixel 150 - 50 = 100, is what calls HoldPointer, so the
  // height below is not that of the button press.
  EXPECT_NEAR(px, 150, 1);
  EXPECT_NEAR(py, 100 / 0.9f, 1);  // where the pull began to count
}

// A pen jumps back to its place when the pointer is put elsewhere.
TEST_F(WindowTest, AHeldPenTurnsByItsOwnWay) {
  editor.knob->holdsPointer = true;
  x->MovePointer(135, 150);
  x->Button(1, true);
  // 21 places from 140 down to -60 make 210 pixels, counted from 150. Three ticks after each let
  // it be handled before the next.
  for (int y = 140; y >= -60; y -= 10) {
    x->MovePointer(135, y);
    int ticks = 0;
    Until([&] { return ++ticks > 2; });
  }
  EXPECT_NEAR(editor.knob->way, -210 / 0.9f, 1);
  x->Button(1, false);
}

TEST_F(WindowTest, LosingTheFocusEndsTheDragAndLetsTheKeysGo) {
  x->MovePointer(135, 150);
  x->Button(1, true);
  x->Key('a', true);
  EXPECT_TRUE(Until([&] { return editor.keys == "+A" && g().ControlIsCaptured(); }));
  g().HideMouseCursor(true);
  x->FocusWindow(false);
  EXPECT_TRUE(Until([&] { return editor.knob->cancelled == 1; }));
  // The key is still down here; its release below comes after this check, so -A stems from the
  // lost focus.
  EXPECT_EQ(editor.keys, "+A-A");
  x->Button(1, false);
  x->Key('a', false);
}

TEST_F(WindowTest, KeysPlayUntilTextIsEntered) {
  for (const char c : {'a', 's'}) {
    x->Key(static_cast<unsigned long>(c), true);
    x->Key(static_cast<unsigned long>(c), false);
  }
  EXPECT_TRUE(Until([&] { return editor.keys == "+A-A+S-S"; }));
  // The entry starts with 25 and ends as 42, not as 2542 cut to the maximum of 100, so typing
  // replaces the text.
  g().CreateTextEntry(*editor.caption, {14}, editor.caption->GetRECT(), "25");
  for (const char c : {'4', '2'}) {
    x->Key(static_cast<unsigned long>(c), true);
    x->Key(static_cast<unsigned long>(c), false);
  }
  x->Key(0xff0d, true);  // Return
  x->Key(0xff0d, false);
  EXPECT_TRUE(Until([&] { return !g().IsTextEntryActive(); }));
  EXPECT_EQ(editor.GetParam(0)->Value(), 42);
}

TEST_F(WindowTest, AKeyThatIsHeldWhenTextIsEnteredDoesntTypeItsRepeats) {
  x->Key('7', true);
  EXPECT_TRUE(Until([&] { return editor.keys == "+7"; }));
  g().CreateTextEntry(*editor.caption, {14}, editor.caption->GetRECT(), "25");
  // Repeats begin after 0.66 s.
  const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(800);
  // The loop keeps running during the wait, so that the repeats of 7 reach the window while the
  // entry is open.
  Until([&] { return std::chrono::steady_clock::now() > end; });
  for (const char c : {'4', '2'}) {
    x->Key(static_cast<unsigned long>(c), true);
    x->Key(static_cast<unsigned long>(c), false);
  }
  x->Key('7', false);
  x->Key(0xff0d, true);  // Return
  x->Key(0xff0d, false);
  EXPECT_TRUE(Until([&] { return !g().IsTextEntryActive(); }));
  EXPECT_EQ(editor.GetParam(0)->Value(), 42);
}

TEST_F(WindowTest, TakesOverTheSizeThatTheDesktopGivesIt) {
  // At 0.9 these are 1000 by 700 units; the scale stays and the number of units changes.
  x->ResizeWindow(900, 630);
  EXPECT_TRUE(Until([&] { return g().Width() == 1000; }));
  EXPECT_EQ(g().Height(), 700);
  EXPECT_FLOAT_EQ(g().DrawScale(), 0.9f);
}

TEST_F(WindowTest, StaysMaximizedAndFullAtEachScale) {
  x->MaximizeWindow();
  ASSERT_TRUE(Until([&] { return g().Picture().Width() == XServer::kWidth; }));
  // Resize asks for 700 by 500 units, yet the maximized window keeps the size of the screen and
  // the units follow: at 0.5 there are twice as many as pixels.
  for (const float scale : {0.5f, 1.5f, 0.75f}) {
    g().Resize(700, 500, scale);
    Settle();
    EXPECT_EQ(g().Picture().Width(), XServer::kWidth) << scale;
    EXPECT_EQ(g().Picture().Height(), XServer::kHeight) << scale;
    EXPECT_NEAR(static_cast<float>(g().Width()) * scale, XServer::kWidth, 2);
    EXPECT_EQ(x->WindowSize(), std::pair(XServer::kWidth, XServer::kHeight));
  }
}

TEST_F(WindowTest, IsStillMaximizedWhenItWasMinimized) {
  x->MaximizeWindow();
  ASSERT_TRUE(Until([&] { return g().Window().IsMaximized(); }));
  for (const bool hide : {true, false}) {
    x->HideWindow(hide);
    Settle();
    EXPECT_TRUE(g().Window().IsMaximized()) << hide;
  }
}

TEST_F(WindowTest, TakesDroppedFilesTogetherAndLinksToo) {
  std::vector<std::string> dropped;
  float x0 = 0, y0 = 0;
  g().mDropHandlerFunc = [&](const std::vector<std::string>& paths, float px, float py) {
    dropped = paths;
    x0 = px;
    y0 = py;
    return true;
  };
  x->MovePointer(180, 90);
  x->DragFiles("file:///tmp/one%20take.wav\r\nfile:///tmp/two.mid\r\n");
  // Pump gets false until the window has noticed the files over it, and then true. Both calls
  // stand in the condition, so the drag moves on as long as the loop does.
  EXPECT_TRUE(Until([&] { return x->Pump(false) || g().mDragHovering; }));
  EXPECT_TRUE(Until([&] { return x->Pump(true) || !dropped.empty(); }));
  EXPECT_EQ(dropped, (std::vector<std::string>{"/tmp/one take.wav", "/tmp/two.mid"}));
  EXPECT_FALSE(g().mDragHovering);
  EXPECT_NEAR(x0, 200, 1);
  EXPECT_NEAR(y0, 100, 1);
  // Otherwise the wait below would end at once with the old paths.
  dropped.clear();
  x->DragFiles("https://example.com/picture.png\r\n");
  EXPECT_TRUE(Until([&] { return x->Pump(true) || !dropped.empty(); }));
  EXPECT_EQ(dropped, (std::vector<std::string>{"https://example.com/picture.png"}));
}

TEST_F(WindowTest, HearsWhatABrowserSaysOfADroppedPicture) {
  std::vector<std::string> dropped;
  std::string page;
  g().mDropHandlerFunc = [&](const std::vector<std::string>& paths, float, float) {
    dropped = paths;
    page = SdlWindow::DroppedPage();
    return true;
  };
  x->MovePointer(180, 90);
  x->DragFiles("https://example.com/story\r\n", "<img src='/a.png'>");
  EXPECT_TRUE(Until([&] { return x->Pump(false) || g().mDragHovering; }));
  EXPECT_TRUE(Until([&] { return x->Pump(true) || !dropped.empty(); }));
  EXPECT_EQ(dropped, (std::vector<std::string>{"https://example.com/story"}));
  EXPECT_EQ(page, "<img src='/a.png'>");
}

TEST_F(WindowTest, KnowsTheRoomOnItsScreen) {
  for (void* view : {g().GetWindow(), static_cast<void*>(nullptr)}) {
    const int room = view ? XServer::kWidth : XServer::kWidth - 2;  // one to come will have a frame
    int width = 0, height = 0;
    // A scale of 0 counts as 1, as the size in whole pixels shows.
    GetMonitorWorkArea(view, 0, width, height);
    EXPECT_EQ(width, room);
    EXPECT_EQ(height, XServer::kHeight - 45);
    GetMonitorWorkArea(view, 0.5f, width, height);
    EXPECT_EQ(width, room / 2);
  }
}

TEST_F(WindowTest, StaysWhereTheDesktopLeavesRoom) {
  const auto [width, height] = x->WindowSize();
  x->LeaveRoom(500, 100, width + 20, height + 100);
  EXPECT_TRUE(Until([&] { return x->WindowPlace().first >= 500 && x->WindowPlace().second >= 100; }));
  EXPECT_EQ(x->WindowSize(), std::pair(width, height));
  // Now the room is too small: of its height 45 pixels go to the title bar, so the window may
  // begin at most at 100 + 45 = 145.
  x->LeaveRoom(500, 100, width - 50, height);
  EXPECT_TRUE(Until([&] { return x->WindowSize() == std::pair(width - 50, height - 45); }));
  EXPECT_TRUE(Until([&] { return x->WindowPlace().first == 500 && x->WindowPlace().second <= 145; }));
}

TEST(WorkArea, CountsTheTitleBarWithinReason) {
  const auto height = [](int titleBar, float factor = 1) {
    return UsableArea({1000, 800}, {1920, 1080}, titleBar, factor).height;
  };
  // The title bar counts with at least 45 and at most 65 pixels: 800 - 45 = 755, 800 - 60 = 740,
  // 800 - 65 = 735. Half of 755 is cut to 377. Without a work area the height is 145 less than the
  // 1080 of the screen, and a width of 10 is raised to 300.
  EXPECT_EQ(height(0), 755);
  EXPECT_EQ(height(60), 740);
  EXPECT_EQ(height(200), 735);
  EXPECT_EQ(height(0, 0), 755);
  EXPECT_EQ(height(0, 0.5f), 377);
  EXPECT_EQ(UsableArea({}, {1920, 1080}, 0, 1).height, 935);
  EXPECT_EQ(UsableArea({10, 10}, {10, 10}, 0, 1).width, 300);
}

}  // namespace
