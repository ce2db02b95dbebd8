/*
 * Loads the built VST3 plug-in into a small test host and works its editor through a virtual X
 * server, as a user would. Mouse and keys go in through x, the host's loop has to run before the
 * editor can react, and results are read from screenshots, the keyboard focus and the messages in
 * plug.handler. Open() starts each test with a fresh editor and an empty message list. Later tests
 * close, move and replace the editor at awkward moments and check that nothing stays registered
 * with the loop.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "tests/vst3_host/host.h"
#include "tests/x_server/x_server_test.h"

namespace {

constexpr unsigned long kLetter = 'x', kReturn = 0xff0d, kEscape = 0xff1b;
enum { kGain };

class HostedEditor : public XServerTest {
 protected:
  void SetUp() override {
    ASSERT_TRUE(x->IsUp()) << "Xvfb did not start";
    Open();
  }
  void Open() {
    editor = std::make_unique<host::Editor>(plug, loop);
    ASSERT_TRUE(editor->IsOpen());
    x->UseWindow(editor->Window());
    x->FocusWindow(true);
    // Parks the pointer away from the knob, so that no test begins by hovering over it.
    x->MovePointer(300, 280);
    loop.Run(50);
    // Drops what was said while opening, so a test sees only the messages it causes.
    plug.handler.Take();
  }
  void Click(int left, int top) {
    x->MovePointer(left, top);
    x->Button(1, true);
    x->Button(1, false);
    loop.Run(50);
  }
  void Press(unsigned long key) {
    x->Key(key, true);
    x->Key(key, false);
    loop.Run(50);
  }
  // What is typed comes to the knob's open text, none of it to the host, and Return gives the keys back.
  void ExpectToTakeText() {
    for (const unsigned long key : {'0', '.', '5'}) Press(key);
    Press(kReturn);
    // The typed 0.5 is a plain value, while Get() returns the normalized one, 0.25.
    EXPECT_EQ(plug.Get(kGain), 0.25);
    // The count starts over with each call, so keys that the host was given and that were counted
    // earlier do not show here.
    EXPECT_EQ(editor->CountKeys(), 0);
    EXPECT_TRUE(loop.RunUntil([&] { return x->Focused() == editor->Window(); }));
  }

  // The order of these members matters: they are destroyed from the last to the first, so the
  // editor goes before the instance, module and loop that it uses.
  host::Loop loop;
  host::Module module{PLUGINS "/SmallPlugin.vst3"};
  host::Instance plug{module};
  std::unique_ptr<host::Editor> editor;
};

TEST_F(HostedEditor, ShowsItselfInTheHostsWindow) {
  EXPECT_EQ(editor->size.right, 420);
  const std::vector<uint32_t> picture = x->Screenshot(420, 300);
  ASSERT_EQ(picture.size(), 420u * 300);
  EXPECT_EQ(picture[0], 0x23283cu);
  // Row times width plus column: the point at x 100, y 110.
  EXPECT_NE(picture[110 * 420 + 100], picture[0]);  // the knob
}

TEST_F(HostedEditor, ADraggedKnobIsOneEditAndNeverJumpsBack) {
  std::vector<double> late;
  plug.handler.onEdit = [&](uint32_t, double value) { late.push_back(value); };
  x->MovePointer(100, 110);
  x->Button(1, true);
  for (int i = 1; i <= 5; ++i) {
    x->MovePointer(100, 110 - 10 * i);
    ASSERT_TRUE(loop.RunUntil([&] { return late.size() >= static_cast<size_t>(i); }));
    const double now = plug.Get(kGain);
    // Plays the host that sends values back late: in round 3 it sets the value of the second edit
    // while the knob is already at the third. The drag must win.
    if (i > 1) plug.Set(kGain, late[static_cast<size_t>(i) - 2]);
    EXPECT_EQ(plug.Get(kGain), now);
  }
  x->Button(1, false);
  loop.Run(50);
  const std::vector<std::string> said = plug.handler.Take();
  EXPECT_EQ(said.front(), "begin 0");
  EXPECT_EQ(said.back(), "end 0");
  EXPECT_EQ(std::count(said.begin(), said.end(), "begin 0"), 1);
  EXPECT_NEAR(plug.Get(kGain), 0.75, 0.001);

  // The function refers to late, which is gone before the fixture is, so it must not stay in the
  // handler.
  plug.handler.onEdit = nullptr;
  // X reports a wheel turned upwards as button 4.
  x->Button(4, true);  // the wheel is an edit of its own
  x->Button(4, false);
  loop.Run(50);
  EXPECT_EQ(plug.handler.Take(), (std::vector<std::string>{"begin 0", "0 = 0.80", "end 0"}));
}

TEST_F(HostedEditor, AnAutomatedKnobMovesOnTheScreen) {
  const auto before = x->Screenshot(420, 300);
  plug.Start();
  // Carries an automation point of 1.0 at the start of a block of 64 frames. The editor must pick
  // it up without any input of its own.
  plug.Play(host::Sound(64), 64, {{kGain, {{0, 1.0}}}});
  EXPECT_TRUE(loop.RunUntil([&] { return x->Screenshot(420, 300) != before; }));
}

TEST_F(HostedEditor, KeysStayWithTheHostUntilATextIsTyped) {
  x->MovePointer(100, 110);
  loop.Run(50);
  Press(kLetter);
  // Hovering over the knob must not take the focus, and the host gets the key.
  EXPECT_EQ(x->Focused(), editor->Window());
  EXPECT_EQ(editor->CountKeys(), 1);

  Click(100, 215);  // the value, as a text
  ASSERT_TRUE(loop.RunUntil([&] { return x->Focused() != editor->Window(); }));
  ExpectToTakeText();
  const std::vector<std::string> said = plug.handler.Take();
  ASSERT_GE(said.size(), 3u);
  // Only the end is compared, as the click that opened the text may have left messages before it.
  EXPECT_EQ(std::vector(said.end() - 3, said.end()),
            (std::vector<std::string>{"begin 0", "0 = 0.25", "end 0"}));
}

// The desktop answers a click by giving the keys to the host's window, sometimes only after it.
TEST_F(HostedEditor, ATextKeepsTheKeysWhenTheHostsWindowTakesThemLate) {
  x->FocusWindow(false);  // another program had them
  Click(100, 215);
  // The text has to own the keys first; only then is taking them away below the late answer that
  // is meant.
  ASSERT_TRUE(loop.RunUntil([&] { return x->Focused() != editor->Window(); }));
  x->FocusWindow(true);
  ASSERT_TRUE(loop.RunUntil([&] { return x->Focused() != editor->Window(); }));
  ExpectToTakeText();
}

TEST_F(HostedEditor, AMenuTakesEscapeAndGivesTheKeysBack) {
  Click(270, 215);
  ASSERT_TRUE(loop.RunUntil([&] { return x->Focused() != editor->Window(); }));
  // Taken while the menu is open, so that a different picture afterwards shows that it has gone.
  const auto open = x->Screenshot(420, 300);
  Press(kEscape);
  EXPECT_TRUE(loop.RunUntil([&] { return x->Focused() == editor->Window(); }));
  EXPECT_NE(x->Screenshot(420, 300), open);
}

TEST_F(HostedEditor, KeepsASizeThatItAsksFor) {
  // This spot in the lower right corner asks for a width of 520 instead of 420.
  Click(410, 290);
  EXPECT_TRUE(loop.RunUntil([&] { return editor->size.right == 520; }));
  loop.Run(50);
  // The last pixel of the first row: the picture has to reach the new edge.
  EXPECT_EQ(x->Screenshot(520, 300)[519], 0x23283cu);
  // Now the host refuses, so window and picture must both stay at 520.
  editor->allowsSizes = false;
  Click(410, 290);
  loop.Run(50);
  EXPECT_EQ(editor->size.right, 520);
  EXPECT_EQ(x->Screenshot(520, 300)[519], 0x23283cu);
}

TEST_F(HostedEditor, WithoutALoopItSaysThatItCantOpen) {
  host::Instance other(module);
  EXPECT_FALSE(host::Editor(other, loop, false).IsOpen());
}

TEST_F(HostedEditor, MayBeClosedInTheMiddleOfWhatItTellsTheHost) {
  // Closes the editor from inside its own call to the host, while the button is still down.
  plug.handler.onEdit = [&](uint32_t, double) { editor->Close(); };
  x->MovePointer(100, 110);
  x->Button(1, true);
  x->MovePointer(100, 60);
  ASSERT_TRUE(loop.RunUntil([&] { return !editor->IsOpen(); }));
  x->Button(1, false);
  loop.Run(20);
  EXPECT_TRUE(loop.IsIdle());
  const std::vector<std::string> said = plug.handler.Take();
  // The edit that had begun must be ended exactly once, although the button came up only after the
  // closing.
  EXPECT_EQ(std::count(said.begin(), said.end(), "end 0"), 1);

  plug.handler.onEdit = nullptr;
  Open();
  // The same for a resize: the editor closes while the host is answering its request.
  editor->onSize = [&] { editor->Close(); };
  Click(410, 290);
  EXPECT_TRUE(loop.RunUntil([&] { return !editor->IsOpen(); }));
  loop.Run(20);
  EXPECT_TRUE(loop.IsIdle());
}

TEST_F(HostedEditor, MovesToAnotherWindowAndASecondViewTakesOver) {
  editor->MoveToNewWindow();
  // Screenshots and input follow the window chosen here, so it has to be set again after each
  // change.
  x->UseWindow(editor->Window());
  EXPECT_TRUE(loop.RunUntil([&] { return x->Screenshot(420, 300).at(0) == 0x23283cu; }));
  // Opened on the same instance while the first editor still exists.
  host::Editor second(plug, loop);
  EXPECT_TRUE(second.IsOpen());
  x->UseWindow(second.Window());
  EXPECT_TRUE(loop.RunUntil([&] { return x->Screenshot(420, 300).at(0) == 0x23283cu; }));
  editor->Close();
  loop.Run(20);
  EXPECT_FALSE(loop.IsIdle());  // the second one lives on
}

TEST_F(HostedEditor, OpensAndClosesWhileItPlaysWhateverGoesFirst) {
  plug.Start();
  // The remainders by 5, 2 and 3 combine differently for 30 rounds, so closing meets varied
  // states: little or no time to draw, the window already destroyed, or the loop run in between.
  for (int i = 0; i < 50; ++i) {
    plug.Play(host::Sound(64), 64, {{kGain, {{0, i / 50.0}}}});
    loop.Run(i % 5);
    if (i % 2) editor->DestroyWindow();
    if (i % 3 == 0) loop.Run(5);
    editor->Close();
    EXPECT_TRUE(loop.IsIdle());
    // The new editor is made before the old object is deleted, which is why the old one had to be
    // closed above.
    editor = std::make_unique<host::Editor>(plug, loop);
    ASSERT_TRUE(editor->IsOpen());
  }
  editor->Close();
  // Neither loop nor editor may still be referenced by the plug-in once the view is closed.
  EXPECT_EQ(loop.references, 0);
  EXPECT_EQ(editor->references, 0);
}

}  // namespace
