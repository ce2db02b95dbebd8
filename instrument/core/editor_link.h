#pragma once

// The open editor, as the core sees it. [UI thread]
class IEditorLink {
 public:
  virtual ~IEditorLink() = default;
  virtual void RedrawAll() = 0;
  // That of an oscillator block, or with lfo 0 to 3 that of one of its LFOs.
  virtual void RedrawDisplay(int block, int lfo) = 0;
  // All notes were ended: keys that are shown as pressed no longer are.
  virtual void ReleasePressedKeys() = 0;
};
