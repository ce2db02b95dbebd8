#pragma once

#include <span>
#include <string>

#include "framework/plugin/plugin.h"

struct FXParamRow;

// One line of a parameter table. Numbers that a saved sound knows parameters by stand beside their meaning.
struct ParamRow {
  int number;
  const char* name;  // "{}" stands for the count of a repeated row, from 1
  iplug::IParam::EParamType type;
  double defaultValue = 0, min = 0, max = 1, step = 0;
  const char* label = "";
  std::span<const char* const> texts = {};  // of a choice

  const char* group = "";
  iplug::ParamShape shape = {};
  int flags = iplug::IParam::kFlagsNone;
  int count = 1, stride = 1;                    // repeated that often, each so many numbers further
  std::string (*text)(double value) = nullptr;  // where number and label don't say it
  int syncDistance = 0;  // how many numbers further the switch lies that makes this rate follow the tempo

  static constexpr ParamRow Number(int number, const char* name, double defaultValue, double min, double max,
                                   double step, const char* label = "") {
    return {number, name, iplug::IParam::kTypeDouble, defaultValue, min, max, step, label};
  }
  static constexpr ParamRow Percent(int number, const char* name, double defaultValue, double min = 0,
                                    double step = 0.1) {
    return Number(number, name, defaultValue, min, 100, step, "%");
  }
  static constexpr ParamRow Whole(int number, const char* name, int defaultValue, int min, int max,
                                  const char* label = "") {
    return {number, name, iplug::IParam::kTypeInt, double(defaultValue), double(min), double(max), 1, label};
  }
  static constexpr ParamRow Switch(int number, const char* name, bool on = false) {
    return {number, name, iplug::IParam::kTypeBool, on ? 1.0 : 0.0};
  }
  static constexpr ParamRow Choice(int number, const char* name, std::span<const char* const> texts) {
    return {number, name, iplug::IParam::kTypeEnum, 0, 0, double(texts.size()) - 1, 1, "", texts};
  }

  constexpr ParamRow In(const char* itsGroup) const {
    ParamRow row = *this;
    row.group = itsGroup;
    return row;
  }
  constexpr ParamRow Curved(double exponent) const {
    ParamRow row = *this;
    row.shape = iplug::IParam::ShapePowCurve(exponent);
    return row;
  }
  constexpr ParamRow Exponential() const {
    ParamRow row = *this;
    row.shape = iplug::IParam::ShapeExp();
    return row;
  }
  constexpr ParamRow NotAutomatable() const {
    ParamRow row = *this;
    row.flags |= iplug::IParam::kFlagCannotAutomate;
    return row;
  }
  constexpr ParamRow Times(int itsCount, int itsStride = 1) const {
    ParamRow row = *this;
    row.count = itsCount;
    row.stride = itsStride;
    return row;
  }
  constexpr ParamRow Shown(std::string (*itsText)(double)) const {
    ParamRow row = *this;
    row.text = itsText;
    return row;
  }
  constexpr ParamRow SyncedBy(int distance) const {
    ParamRow row = *this;
    row.syncDistance = distance;
    return row;
  }
};

// Declares the rows from `base` on; their names end in `suffix`.
void DeclareParams(iplug::Plugin& plugin, std::span<const ParamRow> rows, int base = 0,
                   const std::string& suffix = "");

// Declares the parameters of one effect.
void DeclareEffectParams(iplug::Plugin& plugin, std::span<const FXParamRow> rows, int base,
                         const std::string& suffix = "");
