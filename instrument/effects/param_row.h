#pragma once

#include <span>
#include <string>

// One parameter of an effect as a plain row. The instrument and the effect plug-in declare their parameters
// from these rows, and the units receive the values in the same units.
struct FXParamRow {
  enum Type { kNumber, kWhole, kSwitch, kChoice };

  const char* name;
  Type type = kNumber;
  double defaultValue = 0;
  double min = 0, max = 1;
  double step = 0;  // 0: any value
  const char* label = "";
  const char* group = "";
  double curve = 1;                             // half way n of the knob gives min + (max - min) n^curve
  std::span<const char* const> texts = {};      // of a choice or a switch, from 0 on
  std::string (*text)(double value) = nullptr;  // where number and label don't say it
  int syncSwitch = -1;  // a time: while this parameter of the same effect is on, it means a tempo step

  static constexpr FXParamRow Number(const char* name, double defaultValue, double min, double max,
                                     double step, const char* label = "") {
    return {name, kNumber, defaultValue, min, max, step, label};
  }
  static constexpr FXParamRow Percent(const char* name, double defaultValue, double step = 0.1) {
    return Number(name, defaultValue, 0, 100, step, "%");
  }
  static constexpr FXParamRow Whole(const char* name, int defaultValue, int min, int max) {
    return {name, kWhole, double(defaultValue), double(min), double(max), 1};
  }
  static constexpr FXParamRow Switch(const char* name, std::span<const char* const> texts,
                                     const char* label = "") {
    return {name, kSwitch, 0, 0, 1, 1, label, "", 1, texts};
  }
  static constexpr FXParamRow Choice(const char* name, std::span<const char* const> texts) {
    return {name, kChoice, 0, 0, double(texts.size()) - 1, 1, "", "", 1, texts};
  }

  constexpr FXParamRow In(const char* itsGroup) const {
    FXParamRow row = *this;
    row.group = itsGroup;
    return row;
  }
  constexpr FXParamRow Curved(double exponent) const {
    FXParamRow row = *this;
    row.curve = exponent;
    return row;
  }
  constexpr FXParamRow Shown(std::string (*itsText)(double)) const {
    FXParamRow row = *this;
    row.text = itsText;
    return row;
  }
  constexpr FXParamRow SyncedBy(int param) const {
    FXParamRow row = *this;
    row.syncSwitch = param;
    return row;
  }
};
