#pragma once

#include "framework/graphics/dialogs/dialog_control.h"
#include "framework/graphics/dialogs/file_list.h"
#include "framework/graphics/graphics.h"
#include "framework/graphics/scroll_view.h"

namespace iplug::igraphics {

// Finds a file to open, a name to save under, or a folder. Without a folder to begin in, it begins where the
// last file with these endings lay, as long as the program runs.
class FileChooser : public DialogControl {
 public:
  enum class EMode { Open, Save, Folder };
  FileChooser(EMode mode, std::string name, const std::string& folder, const char* extensions,
              IGraphics::FileHandler handler, const std::string& title = "");

  bool Answer(const std::string& answer) override;

  const std::string& Folder() const { return mFolder; }
  const std::string& Name() const { return mName; }
  const std::vector<FileEntry>& Entries() const { return mEntries; }
  IRECT EntryRect(int entry) const;  // empty while it is scrolled away

  void OnInit() override { GoTo(mFolder); }
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnMouseDblClick(float x, float y, const IMouseMod& mod) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float d) override;
  bool OnKeyDown(float x, float y, const IKeyPress& key) override;
  void OnTextEntryCompletion(const char* text, int valIdx) override;
  bool IsDirty() override;  // also while the list glides

 protected:
  void LayOut() override;
  void DrawInside(IGraphics& g) override;
  void Press(int button) override;

 private:
  struct Place {
    std::string label, folder;
    IRECT rect;
  };

  void GoTo(const std::string& folder);
  void EditName();
  void Select(int entry);
  void OpenEntry(int entry);
  std::string FollowPath(std::string typed);
  void Confirm();  // of the name or folder that is set
  void AskToReplace(bool ask);
  void FindPlaces();
  void MeasureList();
  int EntryAt(float x, float y) const;
  std::string ChosenPath() const;
  void UpdateButtons();

  const EMode mMode;
  const std::string mKind;  // the endings as they were asked for
  FileEndings mEndings;
  IGraphics::FileHandler mHandler;
  std::string mFolder, mName;  // as the disk has them
  std::vector<FileEntry> mEntries;
  std::vector<Place> mPlaces;
  bool mReadable = true;
  bool mAsksToReplace = false;
  bool mIsPlaced = false;
  int mSelected = -1, mHoveredEntry = -1, mHoveredPlace = -1;
  ScrollView mScroll;
  IRECT mPlacesRect, mPathRect, mListRect, mNameRect;
};

// Asks for a file to open, under a title that says what for.
void AskForFile(IGraphics& graphics, const std::string& title, const std::string& extensions,
                IGraphics::FileHandler handler);

}  // namespace iplug::igraphics
