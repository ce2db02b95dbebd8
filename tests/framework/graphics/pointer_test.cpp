/*
 * Drives controls with a simulated hand and compares what they report, in order, with a written
 * list. A Stage supplies the graphics context, the hand that presses, moves and lets time pass,
 * and a log in which parameter edits show up as begin, set and end. Listener controls write their
 * mouse events to a separate Log under the name they were given, so one comparison checks both who
 * got an event and when. Controls attached later lie above earlier ones, so the order of attaching
 * matters wherever they overlap. The last tests turn to parameter values and dropped files.
 */
#include <gtest/gtest.h>

#include "framework/graphics/controls/button_controls.h"
#include "framework/graphics/controls/keyboard_control.h"
#include "framework/graphics/stage.h"

namespace iplug::igraphics {
namespace {

// The press binds the pointer to a, so b hears nothing although the pointer crosses it at 250,150.
// Drags arrive as steps from the previous position and are not clipped to the window: from 250,150
// to -500,5000 is -750 4850.
TEST(Pointer, APressKeepsItsControlOutsideTheWindowAndEndsThere) {
  Log log;
  Stage s;
  s.g().AttachControl(new Listener({100, 100, 200, 200}, log, "a"));
  s.g().AttachControl(new Listener({200, 100, 300, 200}, log, "b"));
  s.hand().Press(150, 150);
  s.hand().MoveTo(250, 150, {.L = true});
  s.hand().MoveTo(-500, 5000, {.L = true});
  s.hand().Release();
  EXPECT_EQ(log, (Log{"a down", "a drag 100 0", "a drag -750 4850", "a up"}));
}

TEST(Pointer, TheTopmostControlThatIsShownAndHitGetsThePress) {
  Log log;
  Stage s;
  s.g().AttachControl(new Listener({0, 0, 100, 100}, log, "below"));
  auto* top = s.g().AttachControl(new Listener({0, 0, 100, 100}, log, "top"));
  // Lies above the other two but lets the mouse through, so the first press must reach the one
  // named top.
  s.g().AttachControl(new Listener({0, 0, 100, 100}, log, "ignoring"))->SetIgnoreMouse(true);
  s.hand().Press(50, 50);
  s.hand().Release();
  top->Hide(true);
  s.hand().Press(50, 50);
  s.hand().Release();
  EXPECT_EQ(log, (Log{"top down", "top up", "below down", "below up"}));
}

TEST(Pointer, APressThatIsPassedOnEndsItsEditBeforeTheNextOneBegins) {
  struct Cap : Listener {
    using Listener::Listener;
    // Hands the running press to the knob at the first drag and logs nothing, so no cap drag
    // appears in the list below.
    void OnMouseDrag(float, float, float, float, const IMouseMod&) override {
      Graphics()->PassMouseTo(*knob);
    }
    IControl* knob = nullptr;
  };
  Log log;
  Stage s;
  IControl* knob = s.g().AttachControl(new Listener({0, 0, 100, 100}, log, "knob", 0));
  s.g().AttachControl(new Cap({40, 40, 60, 60}, log, "cap", 2))->knob = knob;
  s.TakeLog();
  s.hand().Press(50, 50);
  s.hand().MoveTo(50, 30, {.L = true});
  // The knob owns the press by now and gets just the step from 30 to 20. The 20 units the cap was
  // pulled before do not reach it.
  s.hand().MoveTo(50, 20, {.L = true});
  s.hand().Release();
  // Parameter 2 is closed before parameter 0 is opened, so the two edits never overlap. The knob's
  // edit begins although it never received a down of its own.
  EXPECT_EQ(s.TakeLog(), (Log{"begin 2", "end 2", "begin 0", "end 0"}));
  EXPECT_EQ(log, (Log{"cap down", "knob drag 0 -10", "knob up"}));
}

struct Clicks {
  const char* name;
  // Seconds between the first release and the second press.
  double pause;
  // How far beside the first press the second one lands, and how far the first press strays before
  // it comes back.
  float way, dragged;
  const char* second;
};

class DoubleClicks : public testing::TestWithParam<Clicks> {};

TEST_P(DoubleClicks, AreTwoPressesThatAreQuickNearAndStill) {
  const Clicks& c = GetParam();
  Log log;
  Stage s;
  s.g().AttachControl(new Listener({0, 0, 800, 600}, log));
  s.hand().Press(100, 100);
  // The pointer strays and returns before the release, so stillness is judged by the farthest
  // point and not by where the press ended.
  s.hand().MoveTo(100 + c.dragged, 100, {.L = true});
  s.hand().MoveTo(100, 100, {.L = true});
  s.hand().Release();
  s.hand().Advance(c.pause);
  log.clear();
  s.hand().Press(100 + c.way, 100);
  s.hand().Release();
  s.hand().Advance(0.1);
  s.hand().Press(100 + c.way, 100);
  // After a double click, the third press is a first one again.
  const std::string third = c.second == std::string("double") ? "down" : "double";
  // The quick case gives double, up, down. The slow case gives down, up, double, because its
  // second press came too late for the first but starts a new pair with the third, 0.1 s later.
  EXPECT_EQ(log, (Log{c.second, "up", third}));
}

// The cases come in pairs around a limit: pauses of 0.44 and 0.47 s, distances of 34 and 36,
// straying of 3 and 4. The names end up in the test names, so they have to be unique and free of
// spaces.
INSTANTIATE_TEST_SUITE_P(
    Pointer, DoubleClicks,
    testing::Values(Clicks{"quick", 0.44, 0, 0, "double"}, Clicks{"slow", 0.47, 0, 0, "down"},
                    Clicks{"near", 0.1, 34, 0, "double"}, Clicks{"far", 0.1, 36, 0, "down"},
                    Clicks{"trembling", 0.1, 0, 3, "double"}, Clicks{"dragged", 0.1, 0, 4, "down"}),
    [](const auto& info) { return info.param.name; });

TEST(Pointer, EverySecondQuickClickOnAButtonCounts) {
  Stage s;
  int clicks = 0;
  s.g().AttachControl(new IVButtonControl(
      {0, 0, 80, 30}, [&](IControl*) { ++clicks; }, "GO"));
  // Clicks this close together also arrive as double clicks, and the button has to count those
  // like plain ones.
  for (int i = 0; i < 5; ++i) s.hand().Click(40, 15);
  EXPECT_EQ(clicks, 5);
}

TEST(Pointer, HoveringEndsOnceAndNeedsNoButton) {
  Log log;
  Stage s;
  s.g().AttachControl(new Listener({0, 0, 100, 100}, log, "a"));
  s.g().AttachControl(new Listener({100, 0, 200, 100}, log, "b"));
  s.hand().MoveTo(50, 50);
  s.hand().MoveTo(60, 50);
  s.hand().MoveTo(150, 50);
  s.hand().MoveTo(400, 400);
  s.hand().MoveTo(500, 400);
  // The out of a comes before the over of b, and the second move over empty ground reports nothing
  // more.
  EXPECT_EQ(log, (Log{"a over", "a over", "a out", "b over", "b out"}));
  float x = 0, y = 0;
  s.g().GetMouseLocation(x, y);
  EXPECT_EQ(x, 500);
  s.g().OnMouseLeave();
  s.g().GetMouseLocation(x, y);
  // Leaving the window puts the remembered position at -1, outside it, so nothing there can count
  // as hovered.
  EXPECT_EQ(x, -1);
}

TEST(Pointer, LosingTheFocusCancelsTheDragShowsThePointerAndLetsEveryKeyGo) {
  Log log;
  Stage s;
  s.g().AttachControl(new Listener({0, 0, 100, 100}, log, "", 0));
  // Logs the key code of each press and release. A key sent without a code shows up as 0.
  s.g().SetKeyHandlerFunc([&](const IKeyPress& key, bool isUp) {
    log.push_back((isUp ? "key up " : "key down ") + std::to_string(key.VK));
    return true;
  });
  s.hand().Press(50, 50);
  s.g().HideMouseCursor(true);
  s.g().OnKeyDown({.VK = 'A'});
  s.g().OnKeyDown({.VK = 'A'});  // the keyboard repeats it: still one note
  s.g().OnKeyDown({.VK = 'S'});
  s.g().OnKeyDown({.utf8 = ",", .place = 'W'});  // it has no letter there
  // Hiding the pointer with one argument also locks it.
  EXPECT_TRUE(s.hand().cursorHidden && s.hand().cursorLocked);
  s.g().OnFocusLost();
  EXPECT_FALSE(s.hand().cursorHidden);
  // The drag is cancelled first, then the held keys are released in the order they were pressed.
  // The key without a code gets its release too, so no note hangs.
  EXPECT_EQ(log, (Log{"down", "key down 65", "key down 83", "key down 0", "cancelled", "key up 65",
                      "key up 83", "key up 0"}));
  // A cancelled press still closes the edit it opened; an edit left open would have no end.
  EXPECT_EQ(s.TakeLog(), (Log{"begin 0", "end 0"}));
  // The button comes up after the press was cancelled, and this must add nothing to the eight
  // entries.
  s.hand().Release();
  EXPECT_EQ(log.size(), 8u);
}

TEST(Pointer, IsNeverLeftHiddenByAControlThatGoesAway) {
  Log log;
  Stage s;
  // The first round hides the control in the middle of its press, the second removes it. The
  // pointer must be back before the button is released, as the control can no longer bring it back
  // itself.
  for (const bool remove : {false, true}) {
    auto* control = s.g().AttachControl(new Listener({0, 0, 100, 100}, log));
    s.hand().Press(50, 50);
    s.g().HideMouseCursor(true);
    if (remove) {
      s.g().RemoveControl(control);
    } else {
      control->Hide(true);
    }
    EXPECT_FALSE(s.hand().cursorHidden);
    s.hand().Release();
  }
}

TEST(Pointer, ALockedPointerMovesWithoutLimitAndStaysPut) {
  Log log;
  Stage s;
  s.g().AttachControl(new Listener({0, 0, 100, 100}, log));
  s.hand().Press(50, 50);
  s.g().HideMouseCursor(true, true);
  // The positions run to -950, -1950 and -2950, far above the window, and each move still yields
  // its full step of -1000.
  for (int i = 1; i <= 3; ++i) s.hand().MoveTo(50, 50 - 1000.f * static_cast<float>(i), {.L = true});
  EXPECT_EQ(log, (Log{"down", "drag 0 -1000", "drag 0 -1000", "drag 0 -1000"}));
  s.hand().Release();
  s.hand().Press(50, 50);
  EXPECT_EQ(log.back(), "down");  // no double click: the first press was a drag
}

// Logs which finger plays which note instead of playing it. The base class handlers are not
// called, so the log holds nothing but these entries.
class PlayedKeys : public IVKeyboardControl {
 public:
  PlayedKeys(const IRECT& bounds, Log& log) : IVKeyboardControl(bounds, 60, 71), mLog(log) {}
  void OnMouseDown(float x, float y, const IMouseMod& mod) override {
    mLog.push_back(std::to_string(mod.touch) + " plays " + std::to_string(NoteAt(x, y)));
  }
  void OnMouseUp(float, float, const IMouseMod& mod) override {
    mLog.push_back(std::to_string(mod.touch) + " ends");
  }

 private:
  // A reference, so the log has to outlive the control. The test declares it before the Stage, and
  // locals are destroyed in reverse order.
  Log& mLog;
};

TEST(Pointer, TwoFingersPlayTwoKeysAndTurnOneKnobOnlyOnce) {
  Log log;
  Stage s;
  s.g().AttachControl(new PlayedKeys({0, 0, 700, 100}, log));
  s.g().AttachControl(new Listener({0, 200, 100, 300}, log, "knob"));
  const IMouseMod first{.L = true, .touch = 1}, second{.L = true, .touch = 2};
  s.hand().Press(50, 90, first);
  // The octave from 60 to 71 has seven white keys on a width of 700, so 100 each. 50 falls on the
  // first, note 60, and 250 on the third, note 64.
  s.hand().Press(250, 90, second);
  s.hand().Release(second);
  s.hand().Release(first);
  EXPECT_EQ(log, (Log{"1 plays 60", "2 plays 64", "2 ends", "1 ends"}));
  log.clear();
  s.hand().Press(50, 250, first);
  s.hand().Press(60, 250, second);
  s.hand().Release(second);
  s.hand().Release(first);
  // Two presses and two releases on the same knob leave one down and one up, unlike on the
  // keyboard, where each finger has a note.
  EXPECT_EQ(log, (Log{"knob down", "knob up"}));
}

TEST(Pointer, AClickTremblesWithoutTurningAndAPullCountsFromItsStart) {
  for (const uint64_t touch : {0, 1}) {
    // A finger may wander farther than the mouse, which is touch 0, before its press becomes a
    // pull. Moving by exactly the slack is still a click.
    const float slack = touch ? 10 : 3;
    const IMouseMod mod{.L = true, .touch = touch};
    Log log;
    Stage s;
    s.g().AttachControl(new Listener({0, 0, 800, 600}, log));
    s.hand().Press(100, 100, mod);
    s.hand().MoveTo(100, 100 - slack, mod);
    EXPECT_FALSE(s.g().IsPull(touch));
    s.hand().MoveTo(100, 80, mod);
    EXPECT_TRUE(s.g().IsPull(touch));
    s.hand().MoveTo(100, 79, mod);
    // The first drag covers the whole way from the press, 100 to 80, and not just the part beyond
    // the slack. After that the steps are counted as usual.
    EXPECT_EQ(log, (Log{"down", "drag 0 -20", "drag 0 -1"}));
  }
}

class Scrolled : public Listener {
 public:
  using Listener::Listener;
  // Adds up the steps so that a test can check the whole way. Returning true tells the caller that
  // the scrolling was taken.
  bool OnTwoFingers(float dX, float dY) override {
    x += dX;
    y += dY;
    return true;
  }
  float x = 0, y = 0;
};

TEST(Pointer, TwoFingersPullWhatScrollsAndPressNothing) {
  Log log;
  Stage s;
  auto* one = s.g().AttachControl(new Scrolled({0, 0, 100, 100}, log, "one", 0));
  s.g().AttachControl(new Scrolled({100, 0, 200, 100}, log, "other"));
  const IMouseMod first{.L = true, .touch = 1}, second{.L = true, .touch = 2};
  s.hand().Press(50, 50, first);
  s.hand().Advance(0.05);
  // The second finger comes 0.05 s after the first, while the first one's press is still held
  // back, so the two become a scroll and not two presses.
  s.hand().Press(150, 50, second);
  s.hand().MoveTo(150, 90, second);
  s.hand().MoveTo(50, 90, first);
  s.hand().Release(first);
  s.hand().Release(second);
  // Both fingers go down by 40 and the control scrolls by 40, not 80. It is the control under the
  // first finger that gets it, although the second lies on the other one.
  EXPECT_EQ(one->y, 40);
  EXPECT_EQ(log, Log{});
  EXPECT_EQ(s.TakeLog(), Log{});
  // One finger alone presses, a moment later.
  s.hand().Press(50, 50, first);
  // After 0.2 s without a second finger the held press is delivered. From then on another finger
  // starts a press of its own.
  s.hand().Advance(0.2);
  EXPECT_EQ(log, (Log{"one down"}));
  s.hand().MoveTo(50, 30, first);  // two hands turn two knobs
  s.hand().Press(150, 50, second);
  s.hand().Release(second);
  s.hand().Release(first);
  EXPECT_EQ(log, (Log{"one down", "one drag 0 -20", "other down", "other up", "one up"}));
}

TEST(Pointer, AWheelThatBeganAsScrollingTurnsNothingThatComesBelowIt) {
  Log log;
  Stage s;
  auto* ground = s.g().AttachControl(new Listener({0, 0, 800, 600}, log, "ground"));
  s.hand().Wheel(50, 50, 1);
  s.g().AttachControl(new Listener({0, 0, 800, 600}, log, "value"));
  s.hand().Advance(0.2);
  s.hand().Wheel(50, 50, 1);
  s.hand().Advance(0.4);
  s.hand().Wheel(50, 50, 1);
  // The second turn comes 0.2 s after the first and still belongs to the ground, although the
  // value now covers it. After a rest of 0.4 s the wheel looks again for what lies under the
  // pointer.
  EXPECT_EQ(log, (Log{"ground wheel", "ground wheel", "value wheel"}));
  s.g().RemoveControl(ground);
}

class Zoomed : public Listener {
 public:
  using Listener::Listener;
  // Asks for gestures, so that two fingers on the control are taken as one gesture and not as two
  // presses.
  bool GetWantsGestures() const override { return true; }
  bool OnGesture(const IGestureInfo& info) override {
    last = info;
    ++gestures;
    return true;
  }
  IGestureInfo last;
  int gestures = 0;
};

TEST(Pointer, TwoFingersOnWhatCanBeZoomedPinchIt) {
  Log log;
  Stage s;
  auto* control = s.g().AttachControl(new Zoomed({0, 0, 800, 600}, log));
  s.g().AttachGestureRecognizer(EGestureType::Pinch);
  const IMouseMod first{.L = true, .touch = 1}, second{.L = true, .touch = 2};
  s.hand().Press(100, 100, first);
  s.hand().Press(200, 100, second);
  s.hand().Advance(0.05);
  s.hand().MoveTo(300, 100, second);
  EXPECT_EQ(log, (Log{"down", "cancelled"}));  // the first finger's press was no press
  // The fingers were 100 apart and are now 200 apart, hence a scale of 2. The centre lies between
  // 100 and 300, at 200, and both are on one level, so the angle is 0.
  EXPECT_FLOAT_EQ(control->last.scale, 2);
  EXPECT_FLOAT_EQ(control->last.x, 200);
  EXPECT_FLOAT_EQ(control->last.angle, 0);
  EXPECT_EQ(control->last.state, EGestureState::InProgress);
  s.hand().Release(second);
  EXPECT_EQ(control->last.state, EGestureState::Ended);
  s.hand().Release(first);
  EXPECT_EQ(control->gestures, 3);
  // The log has not grown since the cancelling: lifting the fingers brings no up.
  EXPECT_EQ(log.size(), 2u);
}

TEST(Pointer, AControlMayRemoveItselfAndAllOthersInItsHandler) {
  Log log;
  int clicks = 0;
  Stage s;
  for (int i = 0; i < 3; ++i) s.g().AttachControl(new Listener({0, 0, 100, 100}, log, "", 0), 10 + i);
  // The handler removes the button while its own click is still being handled, then everything
  // from index 1 on, which leaves the listener with tag 10.
  s.g().AttachControl(new IVButtonControl({0, 0, 80, 30}, [&](IControl* button) {
    ++clicks;
    s.g().RemoveControl(button);
    s.g().RemoveControls(1);
  }));
  s.hand().Click(40, 15);
  s.hand().Click(40, 15);
  s.hand().Advance(0.1);
  EXPECT_EQ(clicks, 1);
  EXPECT_EQ(s.g().NControls(), 1);
  EXPECT_NE(s.g().GetControlWithTag(10), nullptr);
  EXPECT_EQ(s.g().GetControlWithTag(11), nullptr);
  // The second click lands where the button was and goes to the listener that remained beneath it.
  EXPECT_EQ(log.back(), "up");
}

TEST(Values, TurningOneControlTurnsAllThatShowItsParameterBeforeTheCallReturns) {
  Log log;
  Stage s;
  auto* knob = s.g().AttachControl(new Listener({0, 0, 50, 50}, log, "", 0));
  auto* other = s.g().AttachControl(new Listener({50, 0, 100, 50}, log, "", 0));
  auto* caption = s.g().AttachControl(new ICaptionControl({0, 50, 50, 70}, 0, {}));
  s.g().AttachControl(new Listener({100, 0, 150, 50}, log, "", 3));
  EXPECT_EQ(s.TakeLog(), Log{});
  knob->SetValueFromUserInput(0.4321);
  // The parameter moves in whole steps, so 0.4321 becomes 43, and the controls showing it take
  // over the rounded 0.43.
  EXPECT_EQ(caption->ValueText(), "43.0 %");
  EXPECT_DOUBLE_EQ(other->GetValue(), 0.43);
  EXPECT_EQ(s.GetParam(0)->Value(), 43);
  // One set is sent although three controls show the value, and without a press around it there is
  // no begin or end.
  EXPECT_EQ(s.TakeLog(), (Log{"set 0"}));
  // A value that is not a number must be dropped and leave the parameter at 43.
  knob->SetValueFromUserInput(std::nan(""));
  EXPECT_DOUBLE_EQ(s.GetParam(0)->Value(), 43);
  // From here on the control shows parameter 3 and no longer follows the knob.
  other->SetParamIdx(3);
  knob->SetValueFromUserInput(0.9);
  EXPECT_DOUBLE_EQ(other->GetValue(), 0.43);
}

// Knobs send their value when they are attached; that must not count as an edit.
TEST(Values, BuildingTheEditorSendsNothing) {
  struct Eager : Listener {
    using Listener::Listener;
    // Marks its value as changed by the user as soon as it is attached, the case that must stay
    // silent.
    void OnAttached() override { SetDirty(true); }
  };
  Log log;
  Stage s({800, 600, 1, "resources"}, [&](IGraphics& g) {
    g.AttachControl(new Eager({0, 0, 50, 50}, log, "", 0));
  });
  s.g().Resize(900, 700, 1);
  s.g().AttachControl(new Eager({0, 0, 50, 50}, log, "", 0));
  EXPECT_EQ(s.TakeLog(), Log{});
  // One layout for the opening and one for the resize; attaching a control afterwards causes none.
  EXPECT_EQ(s.layouts, 2);
  EXPECT_DOUBLE_EQ(s.g().GetControl(0)->GetValue(), 0.5);
}

TEST(Values, ADragIsOneChange) {
  Log log;
  Stage s;
  s.g().AttachControl(new Listener({0, 0, 50, 50}, log, "", 0));
  s.hand().Press(20, 20);
  s.g().GetControl(0)->SetValueFromUserInput(0.1);
  s.g().GetControl(0)->SetValueFromUserInput(0.2);
  s.hand().Release();
  // The press opens the edit and the release closes it, however many values are set in between.
  EXPECT_EQ(s.TakeLog(), (Log{"begin 0", "set 0", "set 0", "end 0"}));
}

TEST(Files, DroppedOnesGoToTheHandlerThenToTheControlUnderThem) {
  struct Basket : Listener {
    using Listener::Listener;
    // A single file comes here and several go to the method below. The path is copied into a
    // string, so it can be read after the call.
    void OnDrop(const char* path) override { one = path; }
    void OnDropMultiple(const std::vector<const char*>& paths) override {
      many = static_cast<int>(paths.size());
    }
    std::string one;
    int many = 0;
  };
  Log log;
  Stage s;
  auto* basket = s.g().AttachControl(new Basket({0, 0, 100, 100}, log));
  int handled = 0;
  s.g().mDropHandlerFunc = [&](const std::vector<std::string>& paths, float x, float) {
    handled += static_cast<int>(paths.size());
    // True means the handler has dealt with the files and the control is not asked; here that is
    // the case right of 100.
    return x > 100;
  };
  s.g().OnDrop({"/a.wav", "/b.wav"}, 50, 50);
  s.g().OnDrop({"/a.wav"}, 50, 50);
  s.g().OnDrop({"/c.wav"}, 150, 50);
  // The handler sees all three drops, 2 + 1 + 1 files, including the two it leaves to the basket.
  EXPECT_EQ(handled, 4);
  EXPECT_EQ(basket->many, 2);
  EXPECT_EQ(basket->one, "/a.wav");
}

}  // namespace
}  // namespace iplug::igraphics
