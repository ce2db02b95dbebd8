#pragma once

namespace iplug::igraphics {

// A kind of control, for IControl::IsKind: a press on it takes over what is being typed, as Return does.
struct TakesText {
  static constexpr char kKind = 0;
};

}  // namespace iplug::igraphics
