#pragma once

#include <functional>
#include <string>

// The open editor, as the core sees it. [UI thread]
class IEditorLink {
 public:
  virtual ~IEditorLink() = default;
  virtual void RedrawAll() = 0;
  // All notes were ended: keys that are shown as pressed no longer are.
  virtual void ReleasePressedKeys() = 0;

  // Ends what is open: drags with what they have changed so far, menus and text entries without.
  virtual void FinishEdits() {}
  virtual void ShowMessage(const std::string& caption, const std::string& text) {}
  // Asks where to save a file and returns at once. `then` gets the whole path with its ending; an empty one
  // when the user doesn't want to. When the editor closes before there is an answer, it never runs.
  virtual void AskWhereToSave(const std::string& name, const std::string& folder, const std::string& ending,
                              std::function<void(const std::string& path)> then) {}
  // Something else than parameters has changed. Panels that show it open, close or lay out again.
  enum Notice {
    kNewSound,   // everything was replaced
    kDefaults,   // likewise, by a new sound's: editors of samples, waves and pictures close
    kHistory,    // undo or redo
    kSample,     // of the block: its sample, film or picture
    kOpenVideo,  // the block's film wants to be seen
    kEditImage   // the block's picture is to be worked on again
  };
  virtual void OnNotice(Notice notice, int block) {}
  virtual void OnIdle() {}  // the instrument's own idle work is done
};
