#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

namespace iplug::igraphics {

// What a menu offers. A control keeps its menus as members and refills them for every opening, so handlers
// can tell menus apart by address.
class IPopupMenu {
 public:
  enum EFlags { kNoFlags = 0, kDisabled = 1, kTitle = 2, kSeparator = 4, kChecked = 8 };

  class Item {
   public:
    Item(std::string text, int tag, int flags, std::unique_ptr<IPopupMenu> submenu)
        : mText(std::move(text)), mTag(tag), mFlags(flags), mSubmenu(std::move(submenu)) {}

    const std::string& GetText() const { return mText; }
    void SetText(std::string text) { mText = std::move(text); }
    int GetTag() const { return mTag; }
    // What a choice is about, like the path of a file: tags tell only what is to be done.
    const std::string& GetSubject() const { return mSubject; }
    void SetSubject(std::string subject) { mSubject = std::move(subject); }
    IPopupMenu* GetSubmenu() const { return mSubmenu.get(); }
    bool GetEnabled() const { return !(mFlags & kDisabled); }
    bool GetChecked() const { return mFlags & kChecked; }
    bool GetIsTitle() const { return mFlags & kTitle; }
    bool GetIsSeparator() const { return mFlags & kSeparator; }
    // Can be previewed and chosen: a plain item, or one with a submenu that has a tag of its own.
    bool GetIsChoosable() const {
      return !(mFlags & (kDisabled | kTitle | kSeparator)) && (!mSubmenu || mTag >= 0);
    }
    void SetChecked(bool on) { Set(kChecked, on); }

   private:
    void Set(int flag, bool on) { mFlags = on ? mFlags | flag : mFlags & ~flag; }

    std::string mText, mSubject;
    int mTag;
    int mFlags;
    std::unique_ptr<IPopupMenu> mSubmenu;
  };

  void Clear() {
    mItems.clear();
    mChosenItemIdx = -1;
  }
  Item* AddItem(std::string text, int tag = -1, int flags = kNoFlags) {
    return Add(std::move(text), tag, flags, nullptr);
  }
  Item* AddItem(std::string text, std::unique_ptr<IPopupMenu> submenu, int tag = -1, int flags = kNoFlags) {
    return Add(std::move(text), tag, flags, std::move(submenu));
  }
  Item* AddSeparator() { return AddItem("", -1, kSeparator); }

  int NItems() const { return static_cast<int>(mItems.size()); }
  Item* GetItem(int idx) const { return idx >= 0 && idx < NItems() ? mItems[idx].get() : nullptr; }
  void CheckItemAlone(int idx) {
    for (int i = 0; i < NItems(); ++i) mItems[i]->SetChecked(i == idx);
  }

  int GetChosenItemIdx() const { return mChosenItemIdx; }  // -1: none
  void SetChosenItemIdx(int idx) { mChosenItemIdx = idx; }
  Item* GetChosenItem() const { return GetItem(mChosenItemIdx); }

  // Runs with the menu that holds the choice, before the owner hears of it.
  using Function = std::function<void(IPopupMenu*)>;
  void SetFunction(Function function) { mFunction = std::move(function); }
  const Function& GetFunction() const { return mFunction; }

 private:
  Item* Add(std::string text, int tag, int flags, std::unique_ptr<IPopupMenu> submenu) {
    mItems.push_back(std::make_unique<Item>(std::move(text), tag, flags, std::move(submenu)));
    return mItems.back().get();
  }

  std::vector<std::unique_ptr<Item>> mItems;
  int mChosenItemIdx = -1;
  Function mFunction;
};

}  // namespace iplug::igraphics
