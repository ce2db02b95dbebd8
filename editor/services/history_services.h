#pragma once

namespace editor {

// Ways back: from an edit, and from notes that won't end. [UI thread]
class HistoryServices {
 public:
  virtual ~HistoryServices() = default;

  virtual bool CanUndo() const = 0;
  virtual bool CanRedo() const = 0;
  virtual void Undo() = 0;
  virtual void Redo() = 0;
  virtual void Panic() = 0;  // with its flash
};

}  // namespace editor
