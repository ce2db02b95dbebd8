/*
 * Applies table rows to the plug-in's parameters. DeclareParams goes through the repetitions of
 * each row, initialises the parameter by its type and adds a display function where the row calls
 * for one. Effect rows have a format of their own, so DeclareEffectParams converts them one at a
 * time and sends them the same way.
 */
#include "instrument/params/param_row.h"

#include "instrument/effects/param_row.h"
#include "support/dsp/sync_steps.h"

using iplug::IParam;

namespace {

std::string WithCount(const char* name, int count) {
  std::string text = name;
  if (const size_t at = text.find("{}"); at != std::string::npos) text.replace(at, 2, std::to_string(count));
  return text;
}

void Declare(IParam& param, const ParamRow& row, const std::string& name) {
  switch (row.type) {
    case IParam::kTypeBool:
      if (row.texts.empty()) {
        param.InitBool(name, row.defaultValue > 0.5, row.label, row.flags, row.group);
      } else {
        // Reads two texts, so a switch's row must have either none or both.
        param.InitBool(name, row.defaultValue > 0.5, row.label, row.flags, row.group, row.texts[0],
                       row.texts[1]);
      }
      break;
    case IParam::kTypeEnum:
      param.InitEnum(name, static_cast<int>(row.defaultValue), {row.texts.begin(), row.texts.end()},
                     row.group, row.flags);
      break;
    case IParam::kTypeInt:
      param.InitInt(name, static_cast<int>(row.defaultValue), static_cast<int>(row.min),
                    static_cast<int>(row.max), row.label, row.flags, row.group);
      break;
    default:
      param.InitDouble(name, row.defaultValue, row.min, row.max, row.step, row.label, row.flags, row.group,
                       row.shape);
  }
}

// What a rate or time says: its own text, or the tempo step at its place while the switch is on.
IParam::DisplayFunc Display(const ParamRow& row, const IParam* param) {
  // Copied, because the display function can outlive the row.
  const auto text = row.text;
  if (row.syncDistance == 0) {
    return text ? IParam::DisplayFunc([text](double value, std::string& out) { out = text(value); })
                : nullptr;
  }
  // This needs the parameters to lie in memory in the order of their numbers. A distance lets each
  // repetition find its own switch: LFO rate 52 and sync 54 are two apart, and so are 62 and 64.
  const IParam* sync = param + row.syncDistance;
  return [=](double value, std::string& out) {
    // The switch is read at each call, so the text follows it. The row's own text is called
    // unchecked and must exist.
    out = sync->Bool() ? SyncStepAt(param->ToNormalized(value)).label : text(value);
  };
}

std::string Milliseconds(double value) {
  return iplug::FormatFixed(value, 1) + " ms";
}

ParamRow FromEffect(const FXParamRow& row, int number) {
  // Indexed by the effect row's type, so the order has to match that enumeration.
  constexpr IParam::EParamType kTypes[] = {IParam::kTypeDouble, IParam::kTypeInt, IParam::kTypeBool,
                                           IParam::kTypeEnum};
  ParamRow result{number,  row.name, kTypes[row.type], row.defaultValue, row.min,
                  row.max, row.step, row.label,        row.texts,        row.group};
  if (row.curve != 1) result.shape = IParam::ShapePowCurve(row.curve);
  result.text = row.text;
  if (row.syncSwitch >= 0) {
    result.text = Milliseconds;
    // Both numbers count within the same pedal: a time at 2 with its switch at 6 gives 4.
    result.syncDistance = row.syncSwitch - number;
  }
  return result;
}

}  // namespace

void DeclareParams(iplug::Plugin& plugin, std::span<const ParamRow> rows, int base,
                   const std::string& suffix) {
  for (const ParamRow& row : rows) {
    for (int i = 0; i < row.count; ++i) {
      // With base 201, number 52 and stride 10, the second repetition is 201 + 52 + 10 = 263.
      IParam* param = plugin.GetParam(base + row.number + i * row.stride);
      Declare(*param, row, WithCount(row.name, i + 1) + suffix);
      if (auto display = Display(row, param)) param->SetDisplayFunc(std::move(display));
    }
  }
}

void DeclareEffectParams(iplug::Plugin& plugin, std::span<const FXParamRow> rows, int base,
                         const std::string& suffix) {
  for (size_t i = 0; i < rows.size(); ++i) {
    // A row's place in the list is its number, so reordering the list moves parameters.
    const ParamRow row = FromEffect(rows[i], static_cast<int>(i));
    DeclareParams(plugin, {&row, 1}, base, suffix);
  }
}
