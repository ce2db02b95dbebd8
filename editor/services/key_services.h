#pragma once

namespace editor {

// Playing: keys, wheels, scales, chords and tempo. [UI thread]
class KeyServices {
 public:
  virtual ~KeyServices() = default;
};

}  // namespace editor
