/*
 * Turns parameter values into knob positions and texts, and back. The Init calls go through
 * Declare, which resets the whole meaning and stores the default, and then add their own shape,
 * texts or display function. Constrain rounds to the step and keeps to the range; ToNormalized and
 * FromNormalized use it through Limit, which lets kTypeDouble values lie between steps.
 * StringToValue reverses DisplayText, if need be by trying out what it writes. The value is atomic
 * but the meaning around it is not, so declaring must be over before other threads read the
 * parameter.
 */
#include "framework/plugin/param.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>

namespace iplug {
namespace {

template <size_t N>
void CopyText(char (&target)[N], std::string_view text) {
  // One byte is kept for the closing zero. If the first byte cut off continues a UTF-8 character,
  // the cut moves back to where that character starts: with room for 31 bytes and a two-byte
  // character at positions 30 and 31, 30 bytes remain.
  size_t length = std::min(text.size(), N - 1);
  if (length < text.size()) {
    while (length > 0 && (text[length] & 0xC0) == 0x80) --length;  // not inside a character
  }
  std::memcpy(target, text.data(), length);
  target[length] = 0;
}

int DecimalsOf(double step) {
  int decimals = 0;
  // Multiplies by ten until the step is whole: 0.25 goes to 2.5 and then 25, so it needs two
  // decimals. A step of 0 needs none, and six is the most.
  for (double rest = step; decimals < 6 && std::abs(rest - std::round(rest)) > 1e-6; ++decimals) rest *= 10.0;
  return decimals;
}

std::string_view Trim(std::string_view text) {
  const char* blanks = " \t\r\n";
  const size_t first = text.find_first_not_of(blanks);
  return first == std::string_view::npos ? "" : text.substr(first, text.find_last_not_of(blanks) - first + 1);
}

// A number at the start of a text, and what follows it. With a comma it is one too.
struct Number {
  // from_chars takes no leading plus and knows only the dot. Swapping commas in a copy keeps the
  // length, so the end it reports fits the original text too: "1,5 ms" gives 1.5 and the unit
  // "ms". The unit is a view into the caller's text, which must outlive it.
  explicit Number(std::string_view text) {
    if (!text.empty() && text.front() == '+') text.remove_prefix(1);
    std::string number(text);
    std::replace(number.begin(), number.end(), ',', '.');
    const auto result = std::from_chars(number.data(), number.data() + number.size(), value);
    // from_chars also accepts "inf" and "nan", which are no numbers here.
    isOne = result.ec == std::errc{} && std::isfinite(value);
    if (isOne) unit = Trim(text.substr(static_cast<size_t>(result.ptr - number.data())));
  }
  bool isOne = false;
  double value = 0;
  std::string_view unit;
};

bool EqualIgnoringCase(std::string_view a, std::string_view b) {
  return std::equal(a.begin(), a.end(), b.begin(), b.end(), [](unsigned char x, unsigned char y) {
    const auto lower = [](unsigned char c) { return c >= 'A' && c <= 'Z' ? c + 32 : c; };
    return lower(x) == lower(y);
  });
}

// Whether this is what somebody typed, perhaps without the unit.
bool Reads(std::string_view shown, std::string_view typed) {
  if (EqualIgnoringCase(shown, typed)) return true;
  // A shown "12.0 Hz" is matched by "12" and by "12 hz", but not by "12 ms".
  const Number its(shown), number(typed);
  return its.isOne && number.isOne && its.value == number.value &&
         (number.unit.empty() || EqualIgnoringCase(its.unit, number.unit));
}

// Steps are for hands: automation moves more finely. Only switches, lists and whole numbers have no other
// values.
double Limit(const IParam& param, double value) {
  return param.Type() == IParam::kTypeDouble && std::isfinite(value)
             ? std::clamp(value, param.GetMin(), param.GetMax())
             : param.Constrain(value);
}

// Of all values with this text, the middle one of the knob's way; an end of it, if that is among them.
std::optional<double> FindShown(const IParam& param, std::string_view text) {
  constexpr int kPlaces = 4096;  // no knob shows as many texts that aren't numbers of its own
  std::vector<double> found;
  // Tries 4097 evenly spaced positions, both ends included, from min upward. Of five hits the
  // third is returned, unless the first or last hit is a limit of the range.
  for (int i = 0; i <= kPlaces; ++i) {
    const double value = param.FromNormalized(i / double{kPlaces});
    if (Reads(param.DisplayText(value), text)) found.push_back(value);
  }
  if (found.empty()) return std::nullopt;
  for (const double end : {param.GetMin(), param.GetMax()}) {
    if (found.front() == end || found.back() == end) return end;
  }
  return found[found.size() / 2];
}

}  // namespace

std::string FormatFixed(double value, int decimals) {
  // Room for every finite double with the six decimals that DecimalsOf gives at most. A text that
  // doesn't fit comes back empty.
  char text[400];
  const auto end = std::to_chars(text, text + sizeof(text), value, std::chars_format::fixed, decimals);
  return end.ec == std::errc{} ? std::string(text, end.ptr) : std::string();
}

void IParam::Declare(EParamType type, std::string_view name, double defaultValue, double min, double max,
                     double step, std::string_view label, int flags, std::string_view group) {
  mType = type;
  mMin = min;
  // std::clamp needs the limits in order, so a max below min is raised to it: an empty list in
  // InitEnum asks for 0 to -1 and gets 0 to 0.
  mMax = std::max(min, max);
  mStep = step;
  mDecimals = DecimalsOf(step);
  mFlags = flags;
  mShape = {};
  mUnit = kUnitCustom;
  mTexts = nullptr;
  mDisplay = nullptr;
  mGroup = group;
  SetName(name);
  SetLabel(label);
  // Needs both limits set. The default is clamped but not rounded to the step.
  mDefault = std::clamp(defaultValue, mMin, mMax);
  SetToDefault();
}

void IParam::InitBool(std::string_view name, bool defaultValue, std::string_view label, int flags,
                      std::string_view group, std::string_view offText, std::string_view onText) {
  Declare(kTypeBool, name, defaultValue, 0, 1, 1, label, flags, group);
  mTexts = std::make_shared<const std::vector<std::string>>(
      std::vector<std::string>{std::string(offText), std::string(onText)});
}

void IParam::InitEnum(std::string_view name, int defaultValue, std::vector<std::string> texts,
                      std::string_view group, int flags) {
  Declare(kTypeEnum, name, defaultValue, 0, static_cast<double>(texts.size()) - 1, 1, "", flags, group);
  // Has to follow Declare, which clears mTexts and is given the size of the list before it is
  // moved away.
  mTexts = std::make_shared<const std::vector<std::string>>(std::move(texts));
}

void IParam::InitInt(std::string_view name, int defaultValue, int min, int max, std::string_view label,
                     int flags, std::string_view group) {
  Declare(kTypeInt, name, defaultValue, min, max, 1, label, flags, group);
}

void IParam::InitDouble(std::string_view name, double defaultValue, double min, double max, double step,
                        std::string_view label, int flags, std::string_view group, Shape shape,
                        EParamUnit unit, DisplayFunc display) {
  Declare(kTypeDouble, name, defaultValue, min, max, step, label, flags, group);
  mShape = shape;
  mUnit = unit;
  mDisplay = std::move(display);
}

void IParam::Init(const IParam& source, std::string_view search, std::string_view replace,
                  std::string_view group) {
  std::string name = source.GetName();
  // An empty search would match at the start and put the replacement in front of the name.
  // Otherwise the first match alone is replaced.
  if (!search.empty()) {
    if (const size_t at = name.find(search); at != std::string::npos)
      name.replace(at, search.size(), replace);
  }
  Declare(source.mType, name, source.mDefault, source.mMin, source.mMax, source.mStep, source.mLabel,
          source.mFlags, group.empty() ? source.mGroup : group);
  // Declare has just cleared these four. The list of texts is shared with the source, which works
  // because it is const.
  mShape = source.mShape;
  mUnit = source.mUnit;
  mTexts = source.mTexts;
  mDisplay = source.mDisplay;
}

int IParam::Int() const {
  return static_cast<int>(std::lround(Value()));
}

double IParam::Constrain(double value) const {
  if (!std::isfinite(value)) return mDefault;
  // Steps count from 0, not from min. The clamp comes last, so a limit that is no multiple of the
  // step can still be reached: with max 5 and step 2, 5 rounds to 6 and comes back to 5.
  if (mStep > 0.0) value = std::round(value / mStep) * mStep;
  return std::clamp(value, mMin, mMax);
}

double IParam::ToNormalized(double value) const {
  value = Limit(*this, value);
  // A range of a single value would divide by zero below.
  if (mMax <= mMin) return 0.0;
  double normalized = 0.0;
  switch (mShape.kind) {
    case Shape::kLinear:
      normalized = (value - mMin) / (mMax - mMin);
      break;
    case Shape::kPow:
      // Inverse of the power in FromNormalized: from 0 to 100 with exponent 2, 25 gives 0.5.
      normalized = std::pow((value - mMin) / (mMax - mMin), 1.0 / mShape.exponent);
      break;
    case Shape::kExp:
      // Both limits must be nonzero and have the same sign. From 20 to 20000, 200 gives log 10 /
      // log 1000, a third of the way.
      normalized = std::log(value / mMin) / std::log(mMax / mMin);
      break;
  }
  return std::clamp(normalized, 0.0, 1.0);
}

double IParam::FromNormalized(double normalized) const {
  if (!std::isfinite(normalized)) return mDefault;
  normalized = std::clamp(normalized, 0.0, 1.0);
  double value = mMin;
  switch (mShape.kind) {
    case Shape::kLinear:
      value = mMin + (mMax - mMin) * normalized;
      break;
    case Shape::kPow:
      value = mMin + (mMax - mMin) * std::pow(normalized, mShape.exponent);
      break;
    case Shape::kExp:
      value = mMin * std::pow(mMax / mMin, normalized);
      break;
  }
  // Hosts keep fewer digits: what is that close to a step is the step.
  constexpr double kDigits = 1e-6;
  const double stepped = Constrain(value);
  // From 0 to 10 in steps of 1, 0.3000001 is close enough to become exactly 3. 0.35 is not: a
  // kTypeDouble keeps 3.5, while a kTypeInt is rounded to 4 by Limit.
  return std::abs(ToNormalized(stepped) - normalized) < kDigits ? stepped : Limit(*this, value);
}

const char* IParam::GetText(int item) const {
  return item >= 0 && item < TextCount() ? (*mTexts)[item].c_str() : "";
}

std::string IParam::DisplayText(double value) const {
  // An automated value between two steps is shown as the nearest step, though it is stored
  // unrounded.
  value = Constrain(value);
  if (mDisplay) {
    std::string text;
    mDisplay(value, text);
    return text;
  }
  if (mTexts) return GetText(static_cast<int>(std::lround(value - mMin)));
  // Rounding -0.04 to a step of 0.1 leaves a negative zero, which would print its sign.
  if (std::abs(value) < 0.5 * std::pow(10.0, -mDecimals)) value = 0.0;  // never "-0"
  return FormatFixed(value, mDecimals);
}

std::optional<double> IParam::StringToValue(std::string_view text) const {
  text = Trim(text);
  // The texts are tried before numbers, so an entry that looks like a number stands for its place
  // in the list.
  for (int i = 0; i < TextCount(); ++i) {
    if (EqualIgnoringCase(text, (*mTexts)[i])) return mMin + i;
  }
  const Number typed(text);
  if (mDisplay) {
    // A display function may show other numbers than the value. If it writes 0.5 as "50" in a
    // range of 0 to 1, a typed 50 is clamped to 1 and shows as "100", so the search takes over and
    // finds a value near 0.5.
    if (typed.isOne && Reads(DisplayText(typed.value), text)) return Constrain(typed.value);
    if (const auto shown = FindShown(*this, text)) return shown;
  }
  return typed.isOne ? std::optional(Constrain(typed.value)) : std::nullopt;
}

void IParam::SetName(std::string_view name) {
  CopyText(mName, name);
}
void IParam::SetLabel(std::string_view label) {
  CopyText(mLabel, label);
}

}  // namespace iplug
