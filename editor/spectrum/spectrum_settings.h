#pragma once

#include <span>
#include <string>

#include "editor/spectrum/spectrum_services.h"
#include "framework/graphics/geometry.h"
#include "framework/plugin/color.h"

namespace editor {

using namespace iplug;
using iplug::igraphics::IRECT;

// A row of the settings: a choice, or a slider where there are no options.
struct SpectrumRow {
  struct Option {
    int value;
    const char *name, *hint;
    IColor dot = COLOR_TRANSPARENT;
  };
  const char *label, *hint;
  IColor face, edge;
  std::span<const Option> options;
  int SpectrumLook::*choice = nullptr;
  float SpectrumLook::*level = nullptr;
  float least = 0, most = 1;

  float Height() const { return options.empty() ? 46 : 58; }
  float PlaceOf(const SpectrumLook& look) const {
    return std::clamp((look.*level - least) / (most - least), 0.f, 1.f);
  }
  std::string Label(const SpectrumLook& look) const;  // with the slider's value
};

std::span<const SpectrumRow> SpectrumRows();
inline constexpr float kSpectrumRowsHeight = 440;
const char* SpeedName(int speed);

}  // namespace editor
