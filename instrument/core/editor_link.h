#pragma once

// The open editor, as the core sees it. [UI thread]
class IEditorLink {
 public:
  virtual ~IEditorLink() = default;
  virtual void RedrawAll() = 0;
};
