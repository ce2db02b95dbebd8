#pragma once

#include <functional>
#include <string>
#include <vector>

#include "controls/card.h"
#include "controls/card_buttons.h"
#include "framework/graphics/popup_menu.h"
#include "framework/graphics/scroll_view.h"

namespace editor {

using namespace controls;

// A value that is typed, or chosen from a menu.
struct SettingValue {
  std::function<std::string()> text;
  std::string hint = "";

  std::function<std::string()> typed = nullptr;  // what the hand begins with
  std::function<void(double)> type = nullptr;

  std::function<void(IPopupMenu&)> fill = nullptr;
  std::function<void(int item)> choose = nullptr;
};

// A line of the card: what it sets, a box to switch it, and its values. All is asked for while it is drawn,
// so the card tells the truth whoever has changed something.
struct Setting {
  std::string label, hint;
  std::function<bool()> isOn = nullptr;  // null: it has no box
  std::function<void()> flip = nullptr;
  std::string switchHint = "";  // where the box says something else
  std::vector<SettingValue> values = {};
  std::function<bool()> isUsed = nullptr;  // false: the values mean nothing now. null: they always do
  bool isLocked = false;                   // then they can't be changed either
};

// The program's options. Each acts at once and is saved; there is nothing to confirm.
class SettingsOverlay final : public Card {
 public:
  // What the title line leads to. Without a caption it isn't there.
  struct Door {
    std::string caption, hint;
    std::function<void()> open;
  };
  SettingsOverlay(Host& host, std::vector<Setting> settings, Door door);

  void OnOpen(int subject) override;
  void OnResize() override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override { EndPull(); }
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override { EndPull(); }
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float d) override;
  void OnPopupMenuSelection(IPopupMenu* menu, int field) override;
  void OnTextEntryCompletion(const char* text, int field) override;
  std::string HintAt(float x, float y) const override;
  bool IsDirty() override;
  void PaintContent(IGraphics& g, const IRECT& content) override;

  // Where the box or a value of a line lies, for those who press it by name.
  IRECT SwitchOf(const std::string& label) const;
  IRECT ValueOf(const std::string& label, int value = 0) const;

 private:
  void LayOut();
  bool IsNarrow() const { return mPanel.W() < 430; }
  float Pitch() const { return IsNarrow() ? 74 : 44; }
  IRECT RowBox(int row) const;    // as it is scrolled
  IRECT Controls(int row) const;  // the part of it that can be pressed
  IRECT SwitchBox(int row) const;
  IRECT ValueBox(int row, int value) const;
  int Find(const std::string& label) const;
  std::vector<CardButton> Buttons();
  void Open(int row, int value);  // a menu, or a text to type
  bool IsUsed(const Setting& setting) const { return !setting.isUsed || setting.isUsed(); }
  void EndPull();
  void PaintRow(IGraphics& g, int row) const;

  const std::vector<Setting> mSettings;
  const Door mDoor;
  IRECT mPanel;
  ScrollView mScroll;
  CardButtons mButtons{*this, [this] { return Buttons(); }};
  float mX = -1, mY = -1;
  IPopupMenu mMenu;
  std::string mShown;  // all values
};

}  // namespace editor
