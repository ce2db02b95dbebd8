/*
 * Translates between the lines of an ini file and the settings, by a table of rows that serves
 * both directions. ReadSettings looks up a row for each line and lets it change a Target;
 * WithSettings goes through the table to write our sections anew and then adds the lines that no
 * row claims. A key taken out of the tables therefore becomes an unknown line, which stays in the
 * file.
 */
#include "instrument/core/state/settings_text.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <functional>
#include <limits>
#include <map>
#include <vector>

#include "instrument/core/settings.h"
#include "support/text.h"

namespace {

// What the rows write into while a file is read. The sizes and flags hold what can be judged only
// together with other lines, which may come in any order.
struct Target {
  Settings& settings;
  SettingsOfOthers& others;
  float widthBefore = 0, heightBefore = 0;  // full screen; 0: not in the file
  bool oscillatorSwitchSeen = false, filterSwitchSeen = false;
};

// One line of the file. Old keys are read, but no longer written.
struct Row {
  const char* section;
  const char* key;
  std::function<void(Target&, std::string_view)> read;
  std::function<std::string(const Settings&, const SettingsOfOthers&)> write;  // none: it stays as it is
};

constexpr double kAny = std::numeric_limits<double>::infinity();
enum Outside { kClamp, kDefault };  // what becomes of a number outside its range

// An unreadable text changes nothing. A number outside the range becomes the nearest one with
// kClamp and the default with kDefault: a width of 300 is clamped to 400, differs from what was
// read, and so gives the default width, while a hideTopPanel of 5 becomes 2.
template <class T>
Row Number(const char* section, const char* key, T Settings::*member, double min = -kAny, double max = kAny,
           Outside outside = kClamp) {
  const auto read = [=](Target& target, std::string_view text) {
    std::optional<double> value = ReadNumber(text);
    if (std::is_integral_v<T>) value = ReadInteger(text);
    if (!value) return;
    const T nearest = static_cast<T>(std::clamp(*value, min, max));
    // The comparison is made in T, so that rounding a double to float doesn't count as being
    // outside the range. What isn't finite after clamping takes the default, too.
    const bool usable =
        std::isfinite(static_cast<double>(nearest)) && (outside == kClamp || nearest == T(*value));
    target.settings.*member = usable ? nearest : Settings().*member;
  };
  const auto write = [=](const Settings& settings, const auto&) {
    return std::is_integral_v<T> ? std::to_string(settings.*member) : NumberText(settings.*member);
  };
  return {section, key, read, write};
}

template <class Bool>
Row Switch(const char* section, const char* key, Bool Settings::*member) {
  const auto read = [=](Target& target, std::string_view text) {
    if (const auto value = ReadInteger(text)) target.settings.*member = *value != 0;
  };
  return {section, key, read,
          [=](const Settings& settings, const auto&) { return settings.*member ? "1" : "0"; }};
}

bool IsOn(std::string_view word) {
  return word == "on" || word == "true";
}
bool IsOff(std::string_view word) {
  return word == "off" || word == "false";
}

// Takes words as well as numbers. The switch counts as seen even when its text is unreadable; from
// then on a factor of 2 or more no longer turns oversampling on by itself.
Row OversamplingSwitch(const char* key, bool Settings::*member, bool Target::*seen) {
  Row row = Switch("Settings", key, member);
  // The capture copies the number reader before row.read is replaced, so the new reader can still
  // fall back on it.
  row.read = [=, number = row.read](Target& target, std::string_view text) {
    const std::string word = LowerAscii(Trim(text));
    target.*seen = true;
    if (IsOn(word) || IsOff(word)) {
      target.settings.*member = IsOn(word);
    } else {
      number(target, word);
    }
  };
  return row;
}

// Older files have no switch: there the factor is one too. It was written in many ways, as "x4" or "off".
Row OversamplingFactor(const char* key, int Settings::*member, bool Settings::*enabled,
                       bool Target::*switchSeen) {
  Row row = Number("Settings", key, member);
  row.read = [=](Target& target, std::string_view text) {
    const std::string word = LowerAscii(Trim(text));
    // starts_with gives 0 or 1, the number of characters to drop: "x4" becomes "4", and "4" stays.
    const auto factor = ReadInteger(std::string_view(word).substr(word.starts_with('x')));
    if (IsOn(word)) {
      target.settings.*enabled = true;
    } else if (IsOff(word) || (factor && *factor < 2)) {
      target.settings.*enabled = false;
    } else if (factor) {
      target.settings.*member = OversamplingStep(*factor);
      // If the switch's line comes later, its value overrides what is set here, so for a factor of
      // 2 or more a readable switch wins in either order.
      if (!(target.*switchSeen)) target.settings.*enabled = true;
    }
  };
  return row;
}

// For older versions, which return to this size from full screen. Here it always equals the one beside it; in
// their own files it alone is right.
Row SizeBefore(const char* key, float Settings::*now, double min, float Target::*before) {
  Row row = Number("Window", key, now);
  // Only the writer of the Number row remains, which puts out the current size. What is read goes
  // to the Target, since ReadSettings uses it for full screen alone; a size out of range leaves
  // the 0 there.
  row.read = [=](Target& target, std::string_view text) {
    const auto value = ReadNumber(text);
    if (value && *value >= min && *value <= 20000) target.*before = static_cast<float>(*value);
  };
  return row;
}

// A switch that only older versions know: they would miss it.
Row Kept(const char* key) {
  // Without a writer WithSettings copies the value from the file, or 0 if there is none. The empty
  // reader still makes the key a known one, so that its old line isn't kept a second time.
  return {"Settings", key, [](Target&, std::string_view) {}, nullptr};
}

const std::vector<Row>& Rows() {
  using S = Settings;
  constexpr double kLowest = 300 - S::kBottomArea;
  // Within a section the order here is the order in the file. FindRow hands out pointers into this
  // table, so it must not change once it is built.
  static const std::vector<Row> rows{
      Number("Window", "width", &S::width, 400, 20000, kDefault),
      Number("Window", "height", &S::height, kLowest, 20000, kDefault),
      Number("Window", "scale", &S::scale, -kAny, 2),
      Switch("Window", "fullScreen", &S::fullScreen),
      SizeBefore("prevWidth", &S::width, 400, &Target::widthBefore),
      SizeBefore("prevHeight", &S::height, kLowest, &Target::heightBefore),
      {"Window", "prevScale", [](Target&, std::string_view) {},
       [](const S& settings, const auto&) { return NumberText(settings.scale); }},
      Switch("Window", "maximized", &S::maximized),

      Number("Settings", "hintDelay", &S::hintDelay),
      Switch("Settings", "enableHints", &S::enableHints),
      Switch("Settings", "legacyHints", &S::legacyHints),
      Switch("Settings", "showSendLines", &S::showSendLines),
      Switch("Settings", "lqMode", &S::lqMode),
      OversamplingSwitch("enableOversampling", &S::enableOversampling, &Target::oscillatorSwitchSeen),
      OversamplingFactor("oversampling", &S::oversampling, &S::enableOversampling,
                         &Target::oscillatorSwitchSeen),
      OversamplingSwitch("enableFilterOversampling", &S::enableFilterOversampling, &Target::filterSwitchSeen),
      OversamplingFactor("filterOversampling", &S::filterOversampling, &S::enableFilterOversampling,
                         &Target::filterSwitchSeen),
      Kept("nativeDropdowns"),
      Kept("twoFingerScroll"),
      {"Settings", "lastLaunchDate",
       [](Target& target, std::string_view text) { target.settings.lastLaunchDate = text; },
       [](const S& settings, const auto&) { return settings.lastLaunchDate; }},
      Number("Settings", "globalTuning", &S::globalTuning),
      Switch("Settings", "enableDCBlocker", &S::enableDCBlocker),
      Number("Settings", "dcBlockerFrequency", &S::dcBlockerFrequency, 1, 500),
      {"Settings", "masterTempo",
       [](Target& target, std::string_view text) {
         // Outside 20 to 360 the default counts and not the nearest limit: 400 gives 120.
         const auto value = ReadNumber(text);
         if (value)
           target.others.masterTempo =
               *value >= 20 && *value <= 360 ? *value : SettingsOfOthers().masterTempo;
       },
       [](const S&, const SettingsOfOthers& others) { return NumberText(others.masterTempo); }},
      {"Settings", "masterSwing",
       [](Target& target, std::string_view text) {
         if (const auto value = ReadNumber(text)) target.others.masterSwing = *value;
       },
       [](const S&, const SettingsOfOthers& others) { return NumberText(others.masterSwing); }},
      Switch("Settings", "hideBottomPanel", &S::hideBottomPanel),
      Number("Settings", "hideTopPanel", &S::hideTopPanel, 0, 2),
      Switch("Settings", "iosEnableMic", &S::iosEnableMic),

      Number("Spectral", "spectralWindow", &S::spectralWindow, 0, 5),
      Number("Spectral", "spectralFPS", &S::spectralFPS, 1),
      Number("Spectral", "spectralFFTSize", &S::spectralFFTSize, 512, 8192),
      Number("Spectral", "spectralLogCurve", &S::spectralLogCurve),
      Number("Spectral", "spectralGating", &S::spectralGating),
      Number("Spectral", "spectralPalette", &S::spectralPalette, 0, 5),
      Number("Spectral", "spectralResolution", &S::spectralResolution, 1),
      Number("Spectral", "spectralOpacity", &S::spectralOpacity, 0.2, 1),
  };
  return rows;
}

// Read but not written, since WithSettings goes through Rows alone. FindRow knows these keys all
// the same, so their lines vanish from our sections at the next saving; otherwise an old hqMode
// could override the lqMode written beside it.
const std::vector<Row>& OldRows() {
  static const std::vector<Row> rows{
      {"Settings", "hqMode",
       [](Target& target, std::string_view text) {
         if (const auto value = ReadInteger(text)) target.settings.lqMode = *value == 0;
       }},
      Switch("Settings", "enableMic", &Settings::iosEnableMic),
  };
  return rows;
}

bool IsOurSection(std::string_view name) {
  return std::any_of(Rows().begin(), Rows().end(), [&](const Row& row) { return name == row.section; });
}

// The line's row, whatever section it stands in; `text` becomes the value.
const Row* FindRow(std::string_view line, std::string_view& text) {
  // The key has to match to the letter up to the equals sign, spaces included. `text` is changed
  // even if no row is found.
  const size_t equals = line.find('=');
  if (equals == std::string_view::npos) return nullptr;
  text = line.substr(equals + 1);
  for (const auto* rows : {&Rows(), &OldRows()}) {
    for (const Row& row : *rows) {
      if (line.substr(0, equals) == row.key) return &row;
    }
  }
  return nullptr;
}

}  // namespace

// Ours are read last, so that they count: other programs' sections may have keys of the same name, and in old
// files keys stand anywhere.
void ReadSettings(const IniFile& file, Settings& settings, SettingsOfOthers& others) {
  Target target{settings, others};
  std::string_view text;
  // Lines ahead of the first section count as not ours. Within a round a later line overrides an
  // earlier one.
  for (const bool readsOurs : {false, true}) {
    bool isOurs = false;
    for (const std::string& line : file.Lines()) {
      if (const auto name = IniFile::SectionName(line)) isOurs = IsOurSection(*name);
      if (isOurs != readsOurs) continue;
      if (const Row* row = FindRow(line, text)) row->read(target, text);
    }
  }
  // Only now that all lines are read is it known whether the size was that of the full screen:
  // fullScreen=1, width=1920 and prevWidth=1200 give a width of 1200.
  if (settings.fullScreen && target.widthBefore > 0) settings.width = target.widthBefore;
  if (settings.fullScreen && target.heightBefore > 0) settings.height = target.heightBefore;
  if (settings.scale <= 0.1f) settings.scale = Settings().scale;
  // Rounds down to a power of two: 3000 becomes 2048. The row has kept what was read between 512
  // and 8192.
  settings.spectralFFTSize =
      static_cast<int>(std::bit_floor(static_cast<unsigned>(settings.spectralFFTSize)));
}

IniFile WithSettings(const IniFile& file, const Settings& settings, const SettingsOfOthers& others) {
  std::map<std::string, std::string> ours;  // by section
  for (const Row& row : Rows()) {
    const std::string text =
        row.write ? row.write(settings, others) : file.GetText(row.section, row.key).value_or("0");
    ours[row.section] += std::string(row.key) + "=" + text + "\n";
  }
  // Lines that we don't know stay in their place: comments, and settings of a newer version.
  std::string rest;
  std::string* section = &rest;
  bool isAnothers = false;  // what stands there is none of ours, whatever it is called
  std::string_view text;
  for (const std::string& line : file.Lines()) {
    if (const auto name = IniFile::SectionName(line)) {
      const auto own = ours.find(std::string(*name));
      isAnothers = own == ours.end();
      section = isAnothers ? &rest : &own->second;
      // Our headers are written anew at the end, and a section that occurs twice is merged into
      // one.
      if (own != ours.end()) continue;
    }
    // A known key is dropped, for its row has written it already. In another program's section it
    // stays, like width=5 under a foreign header.
    if (isAnothers || !FindRow(line, text)) *section += line + "\n";
  }
  return IniFile::FromText("[Window]\n" + ours["Window"] + "[Settings]\n" + ours["Settings"] +
                           "[Spectral]\n" + ours["Spectral"] + rest);
}
