/*
 * Holds the table behind the settings card: for each row its label, hint and colours, and the
 * member of SpectrumLook that it stands for. Rows of choices point to an int through choice,
 * sliders to a float through level, so the painting can read values from a look without a case for
 * each setting. Label and SpeedName turn values into words for the card and the footer.
 */
#include "editor/spectrum/spectrum_settings.h"

#include "support/text.h"

namespace editor {
namespace {

using Option = SpectrumRow::Option;

// The numbers are ESpectralWindow values and are kept with the program's settings, so they must
// keep their meaning. The footer asks SpectralEngine::GetWindowName instead, so a new name here
// doesn't change it there.
constexpr Option kWindows[] = {
    {0, "B/H",
     "Blackman-Harris Window: Suppresses spectral leakage to help reveal quiet frequencies near loud ones."},
    {1, "Hann", "Hann Window: A general-purpose balance between frequency detail and spectral leakage."},
    {2, "Hamming", "Hamming Window: Tapers the analysis frame to reduce leakage from its edges."},
    {3, "Flat-Top",
     "Flat-Top Window: Prioritizes amplitude accuracy over separating closely spaced frequencies."},
    {4, "Gaussian", "Gaussian Window: Uses a smooth bell-shaped analysis window."},
    {5, "Rect", "Rectangular Window: Uses no taper; offers narrow peaks but more spectral leakage."}};
// SpeedName searches this table too, so a speed added here also gets its name in the footer.
constexpr Option kSpeeds[] = {
    {15, "Slow", "Slow: Analyze 15 frames per second for a slower waterfall."},
    {30, "Med", "Medium: Analyze 30 frames per second."},
    {60, "Normal", "Normal: Analyze 60 frames per second."},
    {120, "Fast",
     "Fast: Analyze 120 frames per second for finer timing detail and greater processing load."}};
// At 48000 Hz, 512 samples last about 10.7 ms and give steps of 93.75 Hz; 8192 last about 171 ms
// and give steps of 5.9 Hz.
constexpr Option kSizes[] = {
    {512, "512", "512-point FFT: Fast response with coarse frequency detail."},
    {1024, "1024", "1024-point FFT: Short analysis frames with moderate frequency detail."},
    {2048, "2048", "2048-point FFT: A balance between frequency detail and response time."},
    {4096, "4096", "4096-point FFT: More frequency detail from a longer audio frame."},
    {8192, "8192", "8192-point FFT: The finest available frequency detail, with a longer analysis frame."}};
constexpr Option kResolutions[] = {
    {512, "512 (Fast)",
     "512 Display Resolution: A smaller waterfall texture with lower graphics memory use."},
    {1024, "1024 (HD)", "1024 Display Resolution: A medium-resolution waterfall texture."},
    {2048, "2048 (Ultra)",
     "2048 Display Resolution: A more detailed waterfall texture with higher graphics memory use."}};
constexpr Option kPalettes[] = {
    {0, "Psy", "Psy Palette: Use the synth's signature colors for spectral intensity.", {255, 233, 69, 96}},
    {1, "Nephrite", "Nephrite Palette: Use green shades for spectral intensity.", {255, 0, 255, 136}},
    {2, "Cyan", "VCF Cyan Palette: Use cyan shades for spectral intensity.", {255, 0, 170, 255}},
    {3, "Amethyst", "Amethyst Palette: Use purple shades for spectral intensity.", {255, 180, 50, 255}},
    {4, "Solar", "Solar Gold Palette: Use gold shades for spectral intensity.", {255, 255, 102, 0}},
    {5, "Mono", "Monochrome Palette: Use grayscale for spectral intensity.", {255, 220, 230, 245}}};

using L = SpectrumLook;
// Buttons and painting know a row by its index here. A row sets either options with choice, or
// level; the painting tells them apart by whether level is null. Labels of sliders end in a space
// because Label appends the value. Opacity names no limits and takes the defaults of SpectrumRow.
constexpr SpectrumRow kRows[] = {
    {.label = "ALGORITHM:",
     .hint = "Window Algorithm: Choose how the audio frame is weighted before frequency analysis.",
     .face = {255, 83, 52, 131},
     .edge = {255, 180, 50, 255},
     .options = kWindows,
     .choice = &L::window},
    {.label = "SCROLL SPEED:",
     .hint = "Scroll Speed: Set how quickly new frequency slices enter the waterfall.",
     .face = {255, 0, 120, 90},
     .edge = {255, 0, 255, 136},
     .options = kSpeeds,
     .choice = &L::speed},
    {.label = "FFT RESOLUTION:",
     .hint = "FFT Size: Larger analysis frames separate nearby frequencies more clearly but cover more time.",
     .face = {255, 0, 100, 160},
     .edge = {255, 0, 170, 255},
     .options = kSizes,
     .choice = &L::fftSize},
    {.label = "DISPLAY RESOLUTION:",
     .hint = "Display Resolution: Set waterfall texture detail independently of FFT analysis size.",
     .face = {255, 60, 40, 95},
     .edge = {255, 230, 140, 255},
     .options = kResolutions,
     .choice = &L::resolution},
    {.label = "LOG FREQ CURVE: ",
     .hint = "Log Frequency Curve: Change the vertical frequency spacing. Lower values expand treble; higher "
             "values expand bass.",
     .face = {255, 0, 170, 255},
     .level = &L::curve,
     .least = 0.2f,
     .most = 3},
    {.label = "NOISE FLOOR / SENSITIVITY: ",
     .hint = "Noise Floor / Sensitivity: Set the quietest visible signal level. Lower thresholds reveal "
             "quieter details.",
     .face = {255, 233, 69, 96},
     .level = &L::floor,
     .least = -120,
     .most = -20},
    {.label = "BACKGROUND OPACITY: ",
     .hint = "Background Opacity: Adjust the analyzer background transparency. Below 95%, normal input can "
             "pass through to the instrument underneath.",
     .face = {255, 0, 255, 200},
     .level = &L::opacity},
    {.label = "UI PALETTE (Velmora Design System):",
     .hint = "Palette: Choose the colors used to display spectral intensity.",
     .face = {255, 45, 55, 80},
     .options = kPalettes,
     .choice = &L::palette},
};

}  // namespace

// The table is static, so references to its rows and options stay good; the paint functions of the
// option buttons rely on that.
std::span<const SpectrumRow> SpectrumRows() {
  return kRows;
}

std::string SpectrumRow::Label(const SpectrumLook& look) const {
  std::string text = label;
  if (!level) return text;
  const float value = look.*level;
  // The member pointer tells which slider this is: a floor of -90 reads "-90 dB", an opacity of
  // 0.944 reads "94%". A new slider needs its own branch, or it gets the curve's wording.
  if (level == &L::floor) return text.append(FixedText(value, 0)).append(" dB");
  if (level == &L::opacity) return text.append(FixedText(100 * value, 0)).append("%");
  // Both limits belong to the middle kind: 0.8 and 1.3 still say Musical Log.
  const char* kind = value < 0.8f ? " (Treble Expand)" : value > 1.3f ? " (Bass Expand)" : " (Musical Log)";
  return text.append(FixedText(value, 2)).append(kind);
}

const char* SpeedName(int speed) {
  for (const Option& option : kSpeeds)
    if (option.value == speed) return option.name;
  // A speed that isn't in the table, such as 45, gets the name of the default, 60.
  return "Normal";
}

}  // namespace editor
