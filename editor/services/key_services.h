#pragma once

namespace editor {

// Playing: keys, wheels, scales, chords and tempo. [UI thread]
class KeyServices {
 public:
  virtual ~KeyServices() = default;

  virtual void PlayNote(int note, int velocity) = 0;  // 0 ends it
  virtual int SnapToScale(int note) const = 0;
  virtual bool IsLit(int note) const = 0;  // held by whoever plays
};

}  // namespace editor
