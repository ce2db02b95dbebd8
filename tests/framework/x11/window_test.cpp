/*
 * Embeds X11Window into the root window of an X server and checks dragging, the clipboard and
 * dropped files. No event loop runs here: Until reads the events of the editors it is given,
 * sleeps a millisecond and asks again. An editor that is missing from its list answers nothing
 * meanwhile. The scale is 1, so pixels and units are the same and distances can be compared
 * exactly.
 */
#include <gtest/gtest.h>
#include <poll.h>

#include <chrono>

#include "framework/graphics/controls/simple_controls.h"
#include "framework/x11/x11_window.h"
#include "tests/x_server/x_server_test.h"

using namespace iplug;
using namespace iplug::igraphics;

namespace {

// Hides the pointer while it is dragged, and counts how far it went.
class Wheel : public IControl {
 public:
  using IControl::IControl;
  void Draw(IGraphics& g) override { g.FillRect(look::kAccent, mRECT); }
  // Hiding the pointer is also what lets a drag go on past the edge of the screen, so OnMouseUp
  // has to show it again.
  void OnMouseDown(float, float, const IMouseMod&) override { Graphics()->HideMouseCursor(true); }
  void OnMouseDrag(float, float, float, float dY, const IMouseMod&) override { way += dY; }
  void OnMouseUp(float, float, const IMouseMod&) override { Graphics()->HideMouseCursor(false); }
  float way = 0;
};

class Editor : public Plugin {
 public:
  Editor() : Plugin({}, {}) {
    mMakeGraphicsFunc = [this] { return X11Window::MakeGraphics(this, {400, 300, 1, "resources"}); };
    mLayoutFunc = [this](IGraphics* g) { wheel = g->AttachControl(new Wheel(g->GetBounds())); };
  }
  ~Editor() override { CloseWindow(); }
  X11Window& Window() { return static_cast<X11Window&>(Graphics()->Window()); }
  Wheel* wheel = nullptr;
};

class EmbeddedWindow : public XServerTest {
 protected:
  void SetUp() override {
    ASSERT_TRUE(x->IsUp()) << "Xvfb did not start";
    ASSERT_TRUE(editor.OpenWindow(x->Root()));
    // Has to follow OpenWindow, as there is no window to name before.
    x->UseWindow(reinterpret_cast<unsigned long>(editor.Graphics()->GetWindow()));
    x->MovePointer(200, 150);
  }
  static bool Until(const std::vector<Editor*>& editors, const std::function<bool()>& holds) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::minutes(2);
    while (!holds()) {
      if (std::chrono::steady_clock::now() > end) return false;
      for (Editor* e : editors) e->Window().ReadEvents();
      poll(nullptr, 0, 1);
    }
    return true;
  }

  Editor editor;
};

TEST_F(EmbeddedWindow, ALockedPointerDragsWithoutLimitAndComesBack) {
  x->Button(1, true);
  ASSERT_TRUE(Until({&editor}, [&] { return editor.Graphics()->ControlIsCaptured(); }));
  for (int i = 1; i <= 40; ++i) {
    const float before = editor.wheel->way;
    x->MovePointerBy(0, -50);  // 2,000 pixels upwards on a screen of 900
    ASSERT_TRUE(Until({&editor}, [&] { return editor.wheel->way < before; }));
  }
  EXPECT_EQ(editor.wheel->way, -2000);
  x->Button(1, false);
  ASSERT_TRUE(Until({&editor}, [&] { return !editor.Graphics()->ControlIsCaptured(); }));
  // The place where the button went down, in the middle of the window.
  EXPECT_EQ(x->PointerPlace(), std::pair(200, 150));
}

// As pens, remote desktops and virtual machines do: their pointer is where the hand is, wherever it was put.
TEST_F(EmbeddedWindow, ALockedPenDragsByItsOwnWay) {
  // From 290 to 10 in steps of 10 are 28 moves and 280 pixels. If putting the pointer back were
  // counted as well, the sum would be another.
  x->MovePointer(200, 290);
  x->Button(1, true);
  ASSERT_TRUE(Until({&editor}, [&] { return editor.Graphics()->ControlIsCaptured(); }));
  for (int y = 280; y >= 10; y -= 10) {
    x->MovePointer(200, y);
    for (int i = 0; i < 5; ++i) {
      editor.Window().ReadEvents();
      poll(nullptr, 0, 1);
    }
  }
  EXPECT_EQ(editor.wheel->way, -280);
  x->Button(1, false);
}

TEST_F(EmbeddedWindow, TextGoesFromEditorToEditorThoughNeitherCanWait) {
  Editor other;
  ASSERT_TRUE(other.OpenWindow(x->Root()));
  const auto arrives = [&](Editor& at, const char* text) {
    at.Window().StartTextInput({});  // looks ahead: the other one can't answer while this one waits
    // Both editors are read, since the one that owns the text has to answer the request of the
    // other.
    return Until({&editor, &other}, [&] { return at.Window().GetClipboardText() == text; });
  };
  editor.Window().SetClipboardText("Ünder");
  // The owner gets its own text at once, without a round of reading events.
  EXPECT_EQ(editor.Window().GetClipboardText(), "Ünder");
  EXPECT_TRUE(arrives(other, "Ünder"));
  other.Window().SetClipboardText("new");
  EXPECT_TRUE(arrives(editor, "new"));
}

TEST_F(EmbeddedWindow, FilesAreDroppedOnTheControlUnderThem) {
  std::vector<std::string> paths;
  bool hovered = false;
  editor.Graphics()->mDropHandlerFunc = [&](const std::vector<std::string>& dropped, float, float) {
    paths = dropped;
    return true;
  };
  x->DragFiles("file:///tmp/a%20b.wav\r\n");
  EXPECT_TRUE(Until({&editor}, [&] {
    // mDragHovering is false again after the drop, so hovered remembers that it was once true and
    // Pump keeps getting true.
    hovered |= editor.Graphics()->mDragHovering;
    return x->Pump(hovered);
  }));
  EXPECT_EQ(paths, std::vector<std::string>{"/tmp/a b.wav"});
  EXPECT_FALSE(editor.Graphics()->mDragHovering);
}

}  // namespace
