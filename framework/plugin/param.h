#pragma once

#include <atomic>
#include <functional>
#include <initializer_list>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace iplug {

// How the knob's way (0 to 1) maps to the range.
struct ParamShape {
  enum Kind { kLinear, kPow, kExp } kind = kLinear;
  double exponent = 1.0;
};

// One parameter: its meaning, set once at start-up, and its value, which any thread may read and store.
// Storing notifies nobody; Plugin has the calls that do.
//
// A parameter that was never declared still exists: no name, range 0 to 1, value 0, stored and saved.
class IParam {
 public:
  enum EParamType { kTypeNone, kTypeBool, kTypeInt, kTypeEnum, kTypeDouble };
  enum EFlags { kFlagsNone = 0, kFlagCannotAutomate = 1 };
  enum EParamUnit { kUnitCustom, kUnitPercentage, kUnitSeconds, kUnitMilliseconds, kUnitDB, kUnitFrequency };

  using Shape = ParamShape;
  static constexpr Shape ShapePowCurve(double exponent) {
    return {Shape::kPow, exponent};
  }                                                                 // min + (max-min) n^c
  static constexpr Shape ShapeExp() { return {Shape::kExp, 1.0}; }  // min (max/min)^n

  // Writes the text of a value, without its unit.
  using DisplayFunc = std::function<void(double value, std::string& text)>;

  static constexpr size_t kMaxNameBytes = 31;

  void InitBool(std::string_view name, bool defaultValue, std::string_view label = "", int flags = 0,
                std::string_view group = "", std::string_view offText = "off",
                std::string_view onText = "on");
  void InitEnum(std::string_view name, int defaultValue, std::vector<std::string> texts,
                std::string_view group = "", int flags = 0);
  void InitInt(std::string_view name, int defaultValue, int min, int max, std::string_view label = "",
               int flags = 0, std::string_view group = "");
  void InitDouble(std::string_view name, double defaultValue, double min, double max, double step,
                  std::string_view label = "", int flags = 0, std::string_view group = "", Shape shape = {},
                  EParamUnit unit = kUnitCustom, DisplayFunc display = nullptr);
  // Copies the meaning of another parameter; `search` in its name becomes `replace`. The value is the
  // default.
  void Init(const IParam& source, std::string_view search = "", std::string_view replace = "",
            std::string_view group = "");

  double Value() const { return mValue.load(std::memory_order_relaxed); }
  int Int() const;
  bool Bool() const { return Value() >= 0.5; }

  void Set(double value) { Store(Constrain(value)); }
  void SetNormalized(double normalized) { Store(FromNormalized(normalized)); }
  void SetToDefault() { Store(mDefault); }
  void Store(double value) { mValue.store(value, std::memory_order_relaxed); }  // as it is, for restores

  // Rounded to the step, half away from zero, then clamped. What isn't finite becomes the default.
  double Constrain(double value) const;
  double ToNormalized(double value) const;
  double FromNormalized(double normalized) const;
  double GetNormalized() const { return ToNormalized(Value()); }

  std::string DisplayText(double value) const;
  std::string DisplayText() const { return DisplayText(Value()); }
  int TextCount() const { return mTexts ? static_cast<int>(mTexts->size()) : 0; }
  const char* GetText(int item) const;  // "" outside the list
  // The value that a typed text means: one of the parameter's texts, or a number with whatever follows it.
  std::optional<double> StringToValue(std::string_view text) const;

  const char* GetName() const { return mName; }
  const char* GetLabel() const { return mLabel; }
  const std::string& GetGroup() const { return mGroup; }
  void SetName(std::string_view name);    // [UI thread] cut at 31 bytes, between characters
  void SetLabel(std::string_view label);  // [UI thread] likewise
  void SetDisplayFunc(DisplayFunc display) { mDisplay = std::move(display); }

  EParamType Type() const { return mType; }
  double GetDefault() const { return mDefault; }
  double GetMin() const { return mMin; }
  double GetMax() const { return mMax; }
  double GetStep() const { return mStep; }
  bool GetCanAutomate() const { return !(mFlags & kFlagCannotAutomate); }

 private:
  void Declare(EParamType type, std::string_view name, double defaultValue, double min, double max,
               double step, std::string_view label, int flags, std::string_view group);

  std::atomic<double> mValue{0.0};
  double mDefault = 0.0, mMin = 0.0, mMax = 1.0, mStep = 0.0;
  Shape mShape;
  EParamType mType = kTypeNone;
  EParamUnit mUnit = kUnitCustom;
  int mFlags = 0;
  int mDecimals = 0;
  char mName[kMaxNameBytes + 1] = "";
  char mLabel[kMaxNameBytes + 1] = "";
  std::string mGroup;
  std::shared_ptr<const std::vector<std::string>> mTexts;
  DisplayFunc mDisplay;
};

// A number as text with a dot, whatever the user's language.
std::string FormatFixed(double value, int decimals);

}  // namespace iplug
