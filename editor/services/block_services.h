#pragma once

namespace editor {

// The blocks as wholes: how they feed each other, and copies of their sections. [UI thread]
class BlockServices {
 public:
  virtual ~BlockServices() = default;

  virtual bool IsModulator(int block) const = 0;  // it feeds another block
};

}  // namespace editor
