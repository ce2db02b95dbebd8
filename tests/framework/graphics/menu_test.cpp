/*
 * Plays the user of popup menus with pointer, finger, wheel and keys, and checks what the menu's
 * owner hears and which parameter changes are announced. The fixture holds a menu of four items
 * and a Listener that owns it; Open shows the menu, and Hover and Click aim at the cells its
 * panels show at that moment. Results are read from two logs: heard for the owner's previews and
 * choices, s.TakeLog() for begin, set and end of a parameter change. Opening a menu for a bound
 * control begins a change, and closing it, by whatever way, must end it once.
 */
#include <gtest/gtest.h>

#include "framework/graphics/controls/keyboard_control.h"
#include "framework/graphics/menus/menu_cell.h"
#include "framework/graphics/menus/popup_menu_control.h"
#include "framework/graphics/stage.h"
#include "framework/graphics/utf8.h"

namespace iplug::igraphics {
namespace {

// A control bound to "Wave" that opens a menu of its four texts, and hands for it.
class Menus : public testing::Test {
 protected:
  Menus() {
    owner = s.g().AttachControl(new Listener({300, 100, 400, 130}, heard, "", 1));
    for (const char* text : {"Sine", "Saw", "Square", "Noise"}) menu.AddItem(text);
    s.g().RunFrame();
  }
  void Open() { s.g().CreatePopupMenu(*owner, menu, owner->GetRECT()); }
  // Panel 0 is the menu itself and panel 1 the submenu opened from it. Asking for one that isn't
  // open throws, which fails the test.
  const MenuPanel& Panel(size_t i = 0) { return s.g().GetPopupMenuControl()->Panels().at(i); }
  // Counts the cells shown now, not the menu's items. Once a list has scrolled the two differ, and
  // an arrow takes a cell too. The rectangle is a copy and can still be used after the menu has
  // closed.
  IRECT Cell(size_t cell, size_t panel = 0) { return Panel(panel).cells.at(cell).rect; }
  void Hover(size_t cell, size_t panel = 0) {
    s.hand().MoveTo(Cell(cell, panel).MidX(), Cell(cell, panel).MidY());
  }
  void Click(size_t cell, size_t panel = 0) {
    s.hand().Click(Cell(cell, panel).MidX(), Cell(cell, panel).MidY());
  }

  // The order matters: members are destroyed from the last to the first, so the stage goes before
  // the log and the menu that its controls refer to.
  Log heard;
  IPopupMenu menu;
  Stage s;
  Listener* owner = nullptr;
};

// Takes the item's value like the default does.
class Chooser : public IControl {
 public:
  using IControl::IControl;
  void Draw(IGraphics&) override {}
};

// Starts from the highest value, which is item 3. Pointing at cells 1, 1, 2, 1 makes three
// changes, as staying on a cell counts for nothing, and the press outside adds the one that
// restores the 3: four sets between one begin and one end.
TEST_F(Menus, HoveringTriesEachItemOnceAndAPressOutsideBringsTheOldValueBack) {
  auto* control = s.g().AttachControl(new Chooser({0, 0, 50, 20}, 1));
  control->SetValueFromUserInput(1);
  // Drops what setting the value has logged, so that the log begins with the opening of the menu.
  s.TakeLog();
  s.g().CreatePopupMenu(*control, menu, control->GetRECT());
  for (const size_t cell : {1, 1, 2, 1}) Hover(cell);
  EXPECT_EQ(s.GetParam(1)->Int(), 1);
  s.hand().Click(700, 500);
  EXPECT_FALSE(s.g().IsMenuOpen());
  EXPECT_EQ(s.GetParam(1)->Int(), 3);
  EXPECT_EQ(s.TakeLog(), (Log{"begin 1", "set 1", "set 1", "set 1", "set 1", "end 1"}));
}

// The owner hears of the cancelled preview first and then that nothing was chosen. There is no
// set, since no item was ever pointed at.
TEST_F(Menus, JustLookingSendsNothing) {
  Open();
  s.hand().Click(700, 500);
  EXPECT_EQ(s.TakeLog(), (Log{"begin 1", "end 1"}));
  EXPECT_EQ(heard, (Log{"cancel preview", "chose nothing"}));
}

TEST_F(Menus, AChoiceIsOneChangeFromOpeningToClosing) {
  struct Opener : Listener {
    using Listener::Listener;
    // Opens the menu while the button is still down and keeps the mouse, so the release comes back
    // to this control as "up" and not to the menu.
    void OnMouseDown(float, float, const IMouseMod&) override {
      Graphics()->CreatePopupMenu(*this, *menu, mRECT);
    }
    IPopupMenu* menu = nullptr;
  };
  auto* opener = s.g().AttachControl(new Opener({0, 0, 50, 20}, heard, "", 1));
  opener->menu = &menu;
  s.hand().Press(20, 10);
  s.hand().Release();  // the owner kept the press: the menu hears nothing of it
  EXPECT_TRUE(s.g().IsMenuOpen());
  Click(2);
  EXPECT_EQ(heard, (Log{"up", "preview Square", "chose Square"}));
  EXPECT_EQ(s.TakeLog(), (Log{"begin 1", "end 1"}));
}

TEST_F(Menus, OnePressCanOpenDragToAnItemAndChooseIt) {
  struct Opener : Listener {
    using Listener::Listener;
    void OnMouseDown(float, float, const IMouseMod&) override {
      // Letting go of the mouse first gives the rest of this press to the menu. Without it the
      // drag and the release would stay with the owner, as in the test before.
      Graphics()->ReleaseMouseCapture();
      Graphics()->CreatePopupMenu(*this, *menu, mRECT);
    }
    IPopupMenu* menu = nullptr;
  };
  auto* opener = s.g().AttachControl(new Opener({0, 0, 50, 20}, heard, "", 1));
  opener->menu = &menu;
  s.hand().Press(20, 10);
  const IRECT cell = Cell(3);
  // A short move with the button held comes before the one to the item, as in a real drag. The
  // release over the fourth cell then chooses "Noise" without a second press.
  s.hand().MoveTo(20, 15, {.L = true});
  s.hand().MoveTo(cell.MidX(), cell.MidY(), {.L = true});
  s.hand().Release();
  EXPECT_EQ(heard.back(), "chose Noise");
  EXPECT_EQ(s.TakeLog(), (Log{"begin 1", "end 1"}));
}

// Two rounds, just under and just over the limit of half a second. A release over an item leaves
// the menu open in the first and chooses in the second.
TEST_F(Menus, TheReleaseOfTheOpeningClickChoosesOnlyAfterHalfASecond) {
  for (const double held : {0.45, 0.55}) {
    heard.clear();
    s.g().CreatePopupMenu(*owner, menu, owner->GetRECT());
    s.hand().Advance(held);
    IPopupMenuControl& control = *s.g().GetPopupMenuControl();
    // Handed to the menu directly, as the release of a press it has not seen itself.
    control.OnMouseUp(Cell(1).MidX(), Cell(1).MidY(), {});
    EXPECT_EQ(s.g().IsMenuOpen(), held < 0.5);
    // Closes the menu left open by the short round. In the long round it is closed already, and
    // the choice stays the last thing heard.
    s.hand().Key(kVK_ESCAPE);
  }
  EXPECT_EQ(heard.back(), "chose Saw");
}

// A keyboard along the bottom edge gets its click although it lies outside the menu, and the menu
// stays. A click at height 450, on neither of them, closes it.
TEST_F(Menus, APianoKeyPlaysWhileTheMenuStaysOpen) {
  struct Piano : IVKeyboardControl {
    using IVKeyboardControl::IVKeyboardControl;
    void OnMouseDown(float, float, const IMouseMod&) override { ++presses; }
    int presses = 0;
  };
  auto* piano = s.g().AttachControl(new Piano({0, 500, 800, 600}));
  Open();
  s.hand().Click(400, 590);
  EXPECT_EQ(piano->presses, 1);
  EXPECT_TRUE(s.g().IsMenuOpen());
  s.hand().Click(400, 450);
  EXPECT_FALSE(s.g().IsMenuOpen());
}

// Cells 0 to 3 are a title, a disabled item, a separator and a submenu without a tag. Clicking
// them neither closes the menu nor tells the owner anything.
TEST_F(Menus, WhatCannotBeChosenKeepsTheMenuOpen) {
  menu.Clear();
  menu.AddItem("Title", 1, IPopupMenu::kTitle);
  menu.AddItem("Gone", 2, IPopupMenu::kDisabled);
  menu.AddSeparator();
  auto more = std::make_unique<IPopupMenu>();
  more->AddItem("Inner");
  menu.AddItem("More", std::move(more));
  auto folder = std::make_unique<IPopupMenu>();
  folder->AddItem("Load");
  // The 7 is a tag, and that is what makes this submenu's own name a choice. "More" has none and
  // just opens.
  menu.AddItem("Preset", std::move(folder), 7);
  Open();
  for (const size_t cell : {0, 1, 2, 3}) {
    Click(cell);
    EXPECT_TRUE(s.g().IsMenuOpen()) << cell;
  }
  EXPECT_EQ(heard, Log{});
  Click(4);  // a submenu with a tag is an item too
  EXPECT_EQ(heard.back(), "chose Preset");
  Open();
  // Pointing at the folder opens it as panel 1, whose first cell is then an ordinary choice.
  Hover(3);
  Click(0, 1);
  EXPECT_EQ(heard.back(), "chose Inner");
}

TEST_F(Menus, TheWayToASubmenuMayCutCorners) {
  menu.Clear();
  for (int i = 0; i < 5; ++i) {
    auto submenu = std::make_unique<IPopupMenu>();
    for (int j = 0; j < 9; ++j) submenu->AddItem("Inner " + std::to_string(j));
    menu.AddItem("Folder " + std::to_string(i), std::move(submenu));
  }
  Open();
  Hover(1);
  // Both rectangles are taken while the submenu is open. There has to be a gap between the panels,
  // or the next point would not lie outside both.
  const IRECT submenu = Panel(1).rect, cell = Cell(1);
  ASSERT_GT(submenu.L, cell.R);
  s.hand().MoveTo((cell.R + submenu.L) / 2, cell.MidY());  // between both panels
  ASSERT_EQ(s.g().GetPopupMenuControl()->Panels().size(), 2u);
  EXPECT_EQ(Panel(1).parentItem, 1);
  // Pointing at a name in the submenu must leave its folder highlighted in the first panel, as
  // that shows where the submenu belongs.
  Hover(8, 1);
  EXPECT_EQ(Panel(1).highlighted, 8);
  EXPECT_EQ(Panel(0).highlighted, 1);
}

// The straight way crosses the folders below, whether the hand is fast or slow.
TEST_F(Menus, ANameIsReachedStraightFromItsFolder) {
  menu.Clear();
  for (int i = 0; i < 12; ++i) {
    auto folder = std::make_unique<IPopupMenu>();
    for (int j = 0; j < 40; ++j) folder->AddItem(std::to_string(i) + " " + std::to_string(j));
    menu.AddItem("Folder " + std::to_string(i), std::move(folder));
  }
  s.g().AttachPopupMenuControl({14});
  // Moves the pointer along a straight line at one step per sixtieth of a second, rounded to whole
  // coordinates. A way of 300 in steps of 40 becomes 8 moves. There is always at least one, so the
  // division holds and the end is reached.
  const auto go = [&](float x, float y, float toX, float toY, float step) {
    const int steps = static_cast<int>(std::hypot(toX - x, toY - y) / step) + 1;
    for (int i = 1; i <= steps; ++i) {
      const float part = static_cast<float>(i) / static_cast<float>(steps);
      s.hand().MoveTo(std::round(x + (toX - x) * part), std::round(y + (toY - y) * part));
      s.hand().Advance(1.0 / 60);
    }
  };
  // Steps of 1, 3 and 40 units are speeds of 60, 180 and 2400 units a second. They are combined
  // with folders, starting points and names from top to bottom, so the ways slope both up and
  // down.
  for (const float step : {1.f, 3.f, 40.f}) {
    for (const size_t folder : {0, 3, 11}) {
      for (const float startsAt : {0.1f, 0.5f, 0.8f}) {
        for (const size_t name : {0, 9, 19}) {
          // The layout holds for one opening, so it has to be set anew before each.
          s.g().GetPopupMenuControl()->NextLayout() = {
              .area = {0, 100, 800, 580}, .openBelow = false, .panel = {0, 100, 200, 580}, .browses = true};
          Open();
          const IRECT from = Cell(folder);
          const float x = from.L + startsAt * from.W(), y = from.MidY();
          s.hand().MoveTo(x, y);
          // Rests long enough for the folder to open. The target is read after that, because panel
          // 1 might show another folder's names before.
          s.hand().Advance(0.3);
          const IRECT to = Cell(name, 1);
          go(x, y, to.L + 10, to.MidY(), step);
          s.hand().Press(to.L + 10, to.MidY());
          s.hand().Release();
          EXPECT_EQ(heard.back(), "chose " + std::to_string(folder) + " " + std::to_string(name))
              << "from " << startsAt << " in steps of " << step;
        }
      }
    }
  }

  // By finger and by keys, too.
  const IMouseMod finger{.L = true, .touch = 1};
  const auto open = [&] {
    s.g().GetPopupMenuControl()->NextLayout() = {
        .area = {0, 100, 800, 580}, .openBelow = false, .panel = {0, 100, 200, 580}, .browses = true};
    Open();
  };
  open();
  // Taps folder 7, then folder 2, then the name in cell 12. The later folder must have replaced
  // the first one's names, so the choice is "2 12".
  for (const auto& [cell, panel] : {std::pair<size_t, size_t>{7, 0}, {2, 0}, {12, 1}}) {
    s.hand().Press(Cell(cell, panel).MidX(), Cell(cell, panel).MidY(), finger);
    s.hand().Release(finger);
    s.hand().Advance(0.05);
  }
  EXPECT_EQ(heard.back(), "chose 2 12");
  open();
  // Three times down reaches folder 2, as the first press lands on folder 0. Right enters its
  // names at the first, and two more presses reach name 2.
  for (const int key : {kVK_DOWN, kVK_DOWN, kVK_DOWN, kVK_RIGHT, kVK_DOWN, kVK_DOWN, kVK_RETURN})
    s.hand().Key(key);
  EXPECT_EQ(heard.back(), "chose 2 2");

  // Down the folders, each opens at once; on the way to the column, when the pointer rests.
  Open();
  Hover(1);
  // Straight down there is no move towards the submenu, so the folders open one after the other
  // without a wait.
  go(Cell(1).MidX(), Cell(1).MidY(), Cell(4).MidX(), Cell(4).MidY(), 3);
  EXPECT_EQ(Panel(1).parentItem, 4);
  // Leaning to the right by 20 units on the way down looks like heading for the names, so folder 4
  // stays open while the pointer crosses others. Half a second of rest then opens the folder it
  // has stopped on.
  go(Cell(4).MidX(), Cell(4).MidY(), Cell(6).MidX() + 20, Cell(6).MidY(), 3);
  EXPECT_EQ(Panel(1).parentItem, 4);
  s.hand().Advance(0.5);
  EXPECT_EQ(Panel(1).parentItem, 6);
}

TEST_F(Menus, LongMenusScrollToTheirLastItemAndKeepTheirTitle) {
  menu.Clear();
  menu.AddItem("Presets", -1, IPopupMenu::kTitle);
  for (int i = 1; i <= 5000; ++i) menu.AddItem("Preset " + std::to_string(i), i);
  Open();
  // Lists what the panel shows now. A cell without an item has a number below zero and stands for
  // an arrow.
  const auto texts = [&] {
    Log shown;
    for (const auto& cell : Panel().cells)
      shown.push_back(cell.item < 0 ? "arrow" : menu.GetItem(cell.item)->GetText());
    return shown;
  };
  const size_t last = Panel().cells.size() - 1;
  EXPECT_EQ(texts()[0], "Presets");
  EXPECT_EQ(texts()[1], "Preset 1");
  EXPECT_EQ(texts()[last], "arrow");
  Hover(last);  // and rest there: it goes on evenly
  std::vector<float> ways;
  // Records how far the list moves in each twentieth of a second. From the ninth on no stretch may
  // reach one and a half times that one, so the speed has settled. A list standing still would
  // fail too, as zero is not less than zero.
  for (int i = 0; i < 20; ++i) {
    const float before = Panel().scroll.Y();
    s.hand().Advance(0.05);
    ways.push_back(Panel().scroll.Y() - before);
  }
  EXPECT_LT(*std::max_element(ways.begin() + 8, ways.end()), 1.5f * ways[8]);
  // The title keeps the first cell, so the arrow for going back up takes the second.
  EXPECT_EQ(texts()[1], "arrow");
  Click(Panel().cells.size() - 1);  // an arrow is no choice
  EXPECT_TRUE(s.g().IsMenuOpen());
  // Far more turns than it takes to get to the end, so going past it must do no harm. With nothing
  // left below, the last cell holds an item instead of an arrow.
  for (int i = 0; i < 2000; ++i) s.hand().Wheel(Cell(3).MidX(), Cell(3).MidY(), -1);
  s.hand().Advance(1);
  EXPECT_EQ(texts().back(), "Preset 5000");
  Click(Panel().cells.size() - 1);
  EXPECT_EQ(heard.back(), "chose Preset 5000");
}

TEST_F(Menus, AFingerScrollsAndChoosesNothing) {
  menu.Clear();
  for (int i = 1; i <= 200; ++i) menu.AddItem("Preset " + std::to_string(i), i);
  Open();
  const IMouseMod finger{.L = true, .touch = 1};
  s.hand().Press(Cell(9).MidX(), Cell(9).MidY(), finger);
  // Dragging up by 100 moves the list by 100. As the finger has moved, lifting it over an item is
  // no choice.
  s.hand().MoveTo(Cell(9).MidX(), Cell(9).MidY() - 100, finger);
  s.hand().Release(finger);
  s.hand().Advance(1);
  EXPECT_TRUE(s.g().IsMenuOpen());
  EXPECT_NEAR(Panel().scroll.Y(), 100, 0.5f);
  const IRECT cell = Cell(5);
  // After scrolling, cell 5 shows some later item, so the expected text is looked up through the
  // cell's item number.
  const std::string text = menu.GetItem(Panel().cells[5].item)->GetText();
  s.hand().Press(cell.MidX(), cell.MidY(), finger);
  s.hand().Release(finger);
  EXPECT_EQ(heard.back(), "chose " + text);
}

TEST_F(Menus, ArrowKeysAndReturnChooseAndLettersPlayOn) {
  auto folder = std::make_unique<IPopupMenu>();
  folder->AddItem("Inner");
  menu.AddItem("More", std::move(folder));
  std::string letters;
  // Records the presses that the menu lets through and skips their releases. The final "A" shows
  // that arrows and Return were kept by the menu, while the letter went on to the handler.
  s.g().SetKeyHandlerFunc([&](const IKeyPress& key, bool isUp) {
    if (!isUp) letters += static_cast<char>(key.VK);
    return true;
  });
  Open();
  // The first press down lands on "Sine", the second on "Saw". The letter changes nothing, up and
  // down cancel out, and Return takes "Saw".
  for (const int key : std::initializer_list<int>{kVK_DOWN, kVK_DOWN, 'A', kVK_UP, kVK_DOWN, kVK_RETURN})
    s.hand().Key(key);
  EXPECT_EQ(heard.back(), "chose Saw");
  EXPECT_EQ(letters, "A");
  Open();
  // End goes to the last item, the folder; Right opens it with its first item highlighted.
  for (const int key : {kVK_END, kVK_RIGHT, kVK_RETURN}) s.hand().Key(key);
  EXPECT_EQ(heard.back(), "chose Inner");
  Open();
  for (const int key : {kVK_HOME, kVK_RETURN}) s.hand().Key(key);
  EXPECT_EQ(heard.back(), "chose Sine");
}

// Folders on the left, and what is in them beside it.
TEST_F(Menus, ABrowserOpensAtWhatIsCheckedAndFillsItsArea) {
  // Two folders of 300 names each, with one name checked: number 250 in the second, which has
  // index 249.
  menu.Clear();
  for (const char* name : {"Arps", "Bass"}) {
    auto folder = std::make_unique<IPopupMenu>();
    for (int i = 1; i <= 300; ++i)
      folder->AddItem(name + std::to_string(i), i, *name == 'B' && i == 250 ? IPopupMenu::kChecked : 0);
    menu.AddItem(name, std::move(folder));
  }
  s.g().AttachPopupMenuControl({14});
  s.g().GetPopupMenuControl()->NextLayout() = {
      .area = {0, 100, 800, 500}, .openBelow = false, .panel = {0, 100, 200, 500}, .browses = true};
  Open();
  // Both panels are there without any pointing, since the folder holding the checked name opens by
  // itself. The second must reach the right edge of the area, at 800.
  ASSERT_EQ(s.g().GetPopupMenuControl()->Panels().size(), 2u);
  EXPECT_EQ(Panel(1).rect.R, 800);
  EXPECT_EQ(Panel(1).highlighted, 249);
  EXPECT_TRUE(Panel(1).CellOf(249));
  EXPECT_GT(Panel(1).cells.back().rect.L, Panel(1).cells[0].rect.L);  // in columns
  // No key or move came before this, so Return chooses the name highlighted at opening.
  s.hand().Key(kVK_RETURN);
  EXPECT_EQ(heard.back(), "chose Bass250");
}

// It covers all that one could click to get rid of it.
TEST_F(Menus, ABrowserClosesByAClickBesideItsNames) {
  menu.Clear();
  for (const char* name : {"Keys", "Strings"}) {
    auto folder = std::make_unique<IPopupMenu>();
    for (int i = 1; i <= 8; ++i) {
      // Each name has a submenu of its own and a tag as well, so the names can be chosen and still
      // open a third panel.
      auto more = std::make_unique<IPopupMenu>();
      more->AddItem("Delete");
      folder->AddItem(name + std::to_string(i), std::move(more), i);
    }
    menu.AddItem(name, std::move(folder));
  }
  s.g().AttachPopupMenuControl({14});
  // Opens the browser, goes into "Strings" and points at its third name, so there is a preview for
  // the click beside the names to cancel.
  const auto open = [&] {
    s.g().GetPopupMenuControl()->NextLayout() = {
        .area = {0, 100, 800, 500}, .openBelow = false, .panel = {0, 100, 200, 500}, .browses = true};
    Open();
    Click(1);
    Hover(2, 1);
  };
  open();
  // Copied while the menu is open. They stay right for later openings, which use the same layout.
  const IRECT last = Cell(7, 1), folder = Cell(1);
  // Three empty spots: level with the last name but far to its right, half a line below that name,
  // and under the two folders.
  const struct {
    const char* where;
    float x, y;
  } kCases[] = {{"far right", 780, last.MidY()},
                {"a line below the last name", last.MidX(), last.B + last.H() / 2},
                {"below the folders", folder.MidX(), 450}};
  for (const IMouseMod& hand : {IMouseMod{.L = true}, IMouseMod{.L = true, .touch = 1}}) {
    for (const auto& [where, x, y] : kCases) {
      // A click that works closes the menu, so it is opened again for the next spot. The log is
      // cleared after that, to leave out what opening and pointing have written.
      if (!s.g().IsMenuOpen()) open();
      heard.clear();
      s.hand().Press(x, y, hand);
      s.hand().Release(hand);
      EXPECT_EQ(heard, (Log{"cancel preview", "chose nothing"})) << where;
      EXPECT_FALSE(s.g().IsMenuOpen()) << where;
    }
  }
  // What keys have chosen stays chosen while the pointer rests there.
  open();
  // The third name is highlighted by then, so two presses lead to the fifth. Moving to an empty
  // spot must not undo that.
  for (const int key : {kVK_DOWN, kVK_DOWN}) s.hand().Key(key);
  s.hand().MoveTo(780, 450);
  s.hand().Key(kVK_RETURN);
  EXPECT_EQ(heard.back(), "chose Strings5");
}

// Beside the thumb of a long list, and at its edge.
TEST_F(Menus, AClickChoosesOnlyWhatLiesThere) {
  menu.Clear();
  for (const int items : {200, 5}) {
    auto folder = std::make_unique<IPopupMenu>();
    for (int i = 1; i <= items; ++i) folder->AddItem("Sample " + std::to_string(i));
    menu.AddItem("Folder", std::move(folder));
  }
  Open();
  Hover(0);
  const IRECT track = Panel(1).rect;
  heard.clear();
  // A point 6 units inside the right edge and near the bottom. The list stands at its start, so
  // the thumb is far above, and the click is neither a choice nor a way to close the menu.
  s.hand().Click(track.R - 6, track.B - 30);
  EXPECT_TRUE(s.g().IsMenuOpen());
  EXPECT_EQ(heard, Log{});
  Hover(1);
  s.hand().Advance(0.3);
  // Two units above the panel's lower edge. The strip at the edge belongs to the nearest name,
  // here the last of five.
  s.hand().Click(Cell(4, 1).MidX(), Panel(1).rect.B - 2);
  EXPECT_EQ(heard.back(), "chose Sample 5");
}

// The preview is 3 when the owner is removed. Its parameter goes back to 0 and the change is
// ended, which gives two sets in the log: the preview and its undoing.
TEST_F(Menus, AnOwnerThatGoesAwayClosesItsMenuAndItsChange) {
  auto* control = s.g().AttachControl(new Chooser({0, 0, 50, 20}, 1));
  s.g().CreatePopupMenu(*control, menu, control->GetRECT());
  Hover(3);
  EXPECT_EQ(s.GetParam(1)->Int(), 3);
  s.g().RemoveControl(control);
  EXPECT_EQ(s.GetParam(1)->Int(), 0);
  EXPECT_FALSE(s.g().IsMenuOpen());
  EXPECT_EQ(s.TakeLog(), (Log{"begin 1", "set 1", "set 1", "end 1"}));
}

TEST_F(Menus, ClosingTheEditorRestoresThePreviewBeforeTheStateIsSaved) {
  auto* control = s.g().AttachControl(new Chooser({0, 0, 50, 20}, 1));
  s.g().CreatePopupMenu(*control, menu, control->GetRECT());
  Hover(3);
  // Forgets the begin and the preview's set, so the log shows what closing alone does. The
  // restoring set and the end must both come before "close".
  s.TakeLog();
  s.CloseWindow();
  EXPECT_EQ(s.TakeLog(), (Log{"set 1", "end 1", "close"}));
  EXPECT_EQ(s.GetParam(1)->Int(), 0);
}

TEST_F(Menus, AHandlerMayOpenTheNextMenu) {
  IPopupMenu next;
  next.AddItem("Sure");
  owner->whenChosen = [&](IPopupMenu* chosen) {
    // The question which menu was chosen from keeps a choice in the second from opening it once
    // more.
    if (chosen == &menu) s.g().CreatePopupMenu(*owner, next, owner->GetRECT());
  };
  Open();
  Click(1);
  ASSERT_TRUE(s.g().IsMenuOpen());
  Click(0);
  EXPECT_EQ(heard, (Log{"preview Saw", "chose Saw", "preview Sure", "chose Sure"}));
  // Both menus belong to one change: the first doesn't end it when its handler opens the next for
  // the same owner.
  EXPECT_EQ(s.TakeLog(), (Log{"begin 1", "end 1"}));
}

// Neither control is given a parameter. Just the one that asks for previews hears of the item
// pointed at. Opening the second menu closes the first, whose owner is told that nothing was
// chosen.
TEST_F(Menus, OnlyThoseWhoWantItAreTried) {
  auto* plain = s.g().AttachControl(new Listener({0, 0, 50, 20}, heard, "plain"));
  auto* eager = s.g().AttachControl(new Listener({0, 0, 50, 20}, heard, "eager"));
  eager->previews = true;
  for (Listener* control : {plain, eager}) {
    s.g().CreatePopupMenu(*control, menu, control->GetRECT());
    Hover(2);
  }
  EXPECT_EQ(heard, (Log{"plain cancel preview", "plain chose nothing", "eager preview Square"}));
}

TEST_F(Menus, StayInTheirAreaWithAsManyColumnsAsTheyNeed) {
  menu.Clear();
  for (int i = 0; i < 60; ++i) menu.AddItem("Item");
  s.g().AttachPopupMenuControl({}, {8, 100, 792, 500});
  for (const int columns : {1, 4}) {
    s.g().GetPopupMenuControl()->NextLayout().maxColumns = columns;
    // Opened from the right edge of the window, where the panel would stick out of its area unless
    // it is moved. In one column the 60 items have to scroll; in up to four they fit, and the last
    // cell lies to the right of the first.
    s.g().CreatePopupMenu(*owner, menu, {790, 300, 800, 320});
    EXPECT_TRUE((IRECT{8, 100, 792, 500}).Contains(Panel().rect));
    EXPECT_EQ(Panel().Scrolls(), columns == 1);
    EXPECT_EQ(Cell(Panel().cells.size() - 1).L > Cell(0).L, columns == 4);
  }
  Open();
  EXPECT_TRUE(Panel().Scrolls());  // what was agreed held for one opening
}

// A wave is recognised when name and tag agree: "Tri" with 1 and "Sample" with 10 do. "Sine" with
// 1 doesn't, and "Sine" with 0 is refused as it is a title. The answer is then -1.
TEST(MenuCells, KnowTheirWavesAndLengths) {
  IPopupMenu menu;
  EXPECT_EQ(PopupWaveformPreviewKind(menu.AddItem("Tri", 1)), 1);
  EXPECT_EQ(PopupWaveformPreviewKind(menu.AddItem("Sample", 10)), 10);
  EXPECT_EQ(PopupWaveformPreviewKind(menu.AddItem("Pulse", 4)), -1);
  EXPECT_EQ(PopupWaveformPreviewKind(menu.AddItem("Sine", 1)), -1);
  EXPECT_EQ(PopupWaveformPreviewKind(menu.AddItem("Sine", 0, IPopupMenu::kTitle)), -1);
  // 28 plain characters and two that take two bytes each: 30 characters, but 32 bytes. Counting
  // bytes would shorten it wrongly. With one character more, 27 are kept and three dots bring it
  // back to 30.
  const std::string thirty = "123456789 123456789 12345678\xC3\xA4\xC3\xB6";
  EXPECT_EQ(GetTruncatedItemText(thirty, 30), thirty);
  EXPECT_EQ(GetTruncatedItemText(thirty + "x", 30), "123456789 123456789 1234567...");
}

}  // namespace
}  // namespace iplug::igraphics
