#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace editor {

// What automation lanes ask of the instrument: a target is a knob of it, or one of
// velmora_seq::AutomationTarget. [UI thread]
class LaneServices {
 public:
  virtual ~LaneServices() = default;

  virtual std::string NameOfTarget(int32_t target) const = 0;
  virtual std::string TextOf(int32_t target, float value) const = 0;  // as it is read beside the knob
  virtual float ValueOf(int32_t target) const = 0;                    // where it is now, 0 to 1
  // Where it is zero, for one that goes below that, too.
  virtual std::optional<float> ZeroOf(int32_t target) const = 0;
  // Those that a row's lanes can have, the most wanted ones first.
  virtual std::vector<int32_t> TargetsOf(int row) const = 0;
};

}  // namespace editor
