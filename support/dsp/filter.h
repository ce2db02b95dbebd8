#pragma once

#include <algorithm>

// The one filter of the instrument: voices, filter pedals and the response curve all run it. It works on rows
// of floats, one value per frame, and takes many channels at once: each step of a filter waits for the one
// before, so eight channels cost what one costs. Hand over all voices of a block, left and right, together.

enum class FilterType { kOff, kLowPass, kBandPass, kHighPass };

// In the order of the "Style" lists. Diode and state-variable are one structure. They differ in what
// ConditionFilter makes of cutoff and resonance, and the second one restrains what rings too loud.
enum class FilterStyle { kLadder, kDiode, kStateVariable, kElliptic };

struct FilterSetup {
  FilterType type = FilterType::kLowPass;
  FilterStyle style = FilterStyle::kLadder;
  float sampleRate = 44100;
  // Of the ladder, at 48 kHz; the state-variable styles take half of it, the elliptic one ignores it.
  int oversampling = 1;
  // The ladder's high-pass as the input less the low-pass, instead of a ladder of its own.
  bool plainLadderHighPass = false;

  bool operator==(const FilterSetup&) const = default;
};

// What a filter remembers. The values belong to one structure; a filter that runs as another one begins with
// silence.
struct FilterState {
  enum Structure : int {
    kNone,
    kLadder,           // low-pass and band-pass: 4 outputs, 4 last inputs, feedback
    kLadderHighPass,   // 4 stages
    kStateVariable,    // 2 sections of 2
    kEllipticLowPass,  // 5 sections of 2, then the resonance peak
    kEllipticHighPass,
    kEllipticBandPass,  // 5 sections of the high-pass, 5 of the low-pass
  };
  static constexpr int kMaxValues = 20;

  Structure structure = kNone;
  float values[kMaxValues] = {};

  // The structure that these settings run, and how many values it has.
  static Structure For(const FilterSetup& setup);
  static int ValueCount(Structure structure);

  void Reset() { *this = {}; }
};

struct FilterChannel {
  float* signal = nullptr;           // filtered in place
  const float* cutoff = nullptr;     // Hz; limited to what the structure can follow
  const float* resonance = nullptr;  // 0 to 0.99
  FilterState* state = nullptr;
};

// [audio thread] Channels may share cutoff and resonance rows, but no signal and no state. A channel whose
// signal became non-finite is silent from there on and starts afresh.
void ProcessFilters(const FilterSetup& setup, const FilterChannel* channels, int count, int frames);

// What a style makes of the cutoff and resonance that the player set.
inline void ConditionFilter(FilterStyle style, float sampleRate, float& cutoff, float& resonance) {
  float low = 10, high = 0.45f * sampleRate;
  switch (style) {
    case FilterStyle::kLadder:
      resonance *= 0.95f;
      break;
    case FilterStyle::kDiode:
      cutoff *= 0.95f;
      resonance = std::min(0.95f * resonance, 0.9f);
      break;
    case FilterStyle::kStateVariable:
      resonance = std::min(1.2f * resonance, 0.99f);
      break;
    case FilterStyle::kElliptic:
      low = 1;
      high = std::min(0.49f * sampleRate, 20000.f);
      break;
  }
  cutoff = std::clamp(cutoff, low, high);
  resonance = std::clamp(resonance, 0.f, 0.99f);
}

// Left and right of one signal, for whoever filters just that.
class StereoFilter {
 public:
  void Reset();
  void Process(const FilterSetup& setup, float* left, float* right, const float* cutoff,
               const float* resonance, int frames);

 private:
  FilterState mStates[2];
};
