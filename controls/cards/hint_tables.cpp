#include "controls/cards/hint_texts.h"

namespace controls {
namespace {

// These numbers mean the same in both products.
constexpr HintRow kParamRows[] = {
    {2200, "Master Volume: Adjusts the overall output level."},
    {2201, "Master Cutoff: Applies a global offset to all Voice, Filter and EQ cutoffs."},
    {2202, "Master Resonance: Applies a global resonance boost/cut."},
    {2203, "Macro 1: Custom modulation source 1."},
    {2204, "Macro 2: Custom modulation source 2."},
    {2205, "Macro 3: Custom modulation source 3."},
    {2206, "Macro 4: Custom modulation source 4."},
    {2207, "Macro 5: Custom modulation source 5."},
    {2208, "Macro 6: Custom modulation source 6."},
    {2209, "Macro 7: Custom modulation source 7."},
    {2210, "Macro 8: Custom modulation source 8."},
    {2211, "Pitch Bend Range."},
    {2212, "Mod Wheel Intensity."},
    {2213, "Polyphony: Click to change maximum number of simultaneous voices (1-128)."},
    {2214, "FX EQ Slope: Adjusts filter steepness (12-24 dB/oct)."},
    {2215, "FX EQ Low: Low shelf gain."},
    {2216, "FX EQ Mid: Peak filter gain."},
    {2217, "FX EQ High: High shelf gain."},
    {2218, "FX EQ Mix: Dry/Wet balance."},
    {2219, "FX Drive: Input saturation gain."},
    {2220, "FX Bias: Asymmetry/DC offset."},
    {2221, "FX Dist Type: Clipping algorithm."},
    {2222, "FX Tone: Filter brightness."},
    {2223, "FX Volume: Output level."},
    {2224, "FX Dist Mix: Dry/Wet balance."},
    {2225, "FX Bit Depth: Quantization resolution."},
    {2226, "FX Sample Redux: Sample rate reduction."},
    {2227, "FX Jitter: Timing instability noise."},
    {2228, "FX Gate: Silence floors below threshold."},
    {2229, "FX Crush Mix: Dry/Wet balance."},
    {2230, "FX Comp Threshold: Level where compression begins."},
    {2231, "FX Comp Ratio: Intensity of gain reduction."},
    {2232, "FX Comp Attack: Reaction speed."},
    {2233, "FX Comp Release: Recovery speed."},
    {2234, "FX Comp Mix: Parallel compression blend."},
    {2235, "FX Phaser Rate: Speed of phase sweeping."},
    {2236, "FX Phaser Depth: Modulation intensity."},
    {2237, "FX Phaser Feedback: Resonance intensity."},
    {2238, "FX Phaser Mix: Dry/Wet balance."},
    {2239, "FX Flanger Rate: Speed of comb-filter sweeping."},
    {2240, "FX Flanger Depth: Modulation intensity."},
    {2241, "FX Flanger Feedback: Recirculation intensity."},
    {2242, "FX Flanger Mix: Dry/Wet balance."},
    {2243, "FX Chorus Rate: Speed of pitch modulation."},
    {2244, "FX Chorus Depth: Modulation width."},
    {2245, "FX Chorus Delay: Initial offset time."},
    {2246, "FX Chorus Voices: Kept from older sounds. One detuned voice on each side always plays."},
    {2247, "FX Chorus Mix: Dry/Wet balance."},
    {2248, "FX Filter Cutoff: Center frequency."},
    {2249, "FX Filter Resonance: Peak emphasis."},
    {2250, "FX Filter Type: Mode (LP/HP/BP)."},
    {2251, "FX Filter Style: Algorithm (LDDR/Diode/etc)."},
    {2252, "FX Filter Mix: Dry/Wet balance."},
    {2253, "FX Delay Time: Echo interval."},
    {2254, "FX Delay Time 2: Stereo/Offset interval."},
    {2255, "FX Delay Feedback: Number of repeats."},
    {2256, "FX Delay Mix: Dry/Wet balance."},
    {2257, "FX Delay Sync: Lock time to BPM."},
    {2258, "FX Delay Mode: Stereo, Tape, or Ping-Pong."},
    {2259, "FX Reverb Decay: Time for echoes to fade."},
    {2260, "FX Reverb Size: Virtual room dimensions."},
    {2261, "FX Reverb Mix: Room/Wet balance."},
    {2262, "FX Reverb Damping: High frequency absorption."},
    {2263, "FX Reverb Mode: Plate, Hall, or Spring."},
    {2264, "FX Pre-Delay: Time before first reflection."},
    {2265, "FX Reverb Diffusion: Density of reflections."},
    {2266, "FX Reverb Mod Speed: Variation speed."},
    {2267, "FX Reverb Mod Depth: Variation intensity."},
    {2268, "FX Reverb Width: Stereo image spread."},
    {2269, "FX Reverb Tab: Toggle Basic/Advanced controls."},
};

constexpr HintRow kTagRows[] = {
    {3000, "Link Macro: Drag to parameter to assign control.", 8},
    {3100, "Macro Label: Click to rename.", 8},
};

}  // namespace

const HintTexts& SharedHints() {
  static constexpr HintTexts kTexts{.params = kParamRows, .tags = kTagRows};
  return kTexts;
}

}  // namespace controls
