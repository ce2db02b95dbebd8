/*
 * Words what lies under the pointer on the picture card. HintAt finds the spot through the same
 * HoveredAt that clicks use, then builds the sentence from the current settings, the worker's view
 * and the play state, so that toggles and values read as they stand now. PictureSliderText adds a
 * slider's value with its unit. Nothing is changed here.
 */
#include "editor/pictures/image_sample_overlay.h"
#include "support/text.h"

namespace editor {
namespace {

std::string Signed(double x, int decimals) {
  return (x < 0 ? "" : "+") + FixedText(x, decimals);
}

}  // namespace

// `slider` is an index into kPictureSliders and must lie between 0 and 3; it isn't checked.
// Exposure (0) and hue (2) can be negative and get a sign, while contrast (1) and depth (3) are
// factors and share the "x" form.
std::string PictureSliderText(const ImageSampleParameters& settings, int slider) {
  const float value = settings.*kPictureSliders[slider].value;
  if (slider == 0) return Signed(value, 2) + " EV";
  if (slider == 2) return Signed(value, 0) + " deg";
  return FixedText(value, 2) + "x";
}

std::string ImageSampleOverlay::HintAt(float x, float y) const {
  // A hidden card gives no hint, whatever the coordinates are.
  if (IsHidden()) return {};
  const Hovered at = HoveredAt(x, y);
  // Puts the value behind the name, as in "Exposure (+1.50 EV): ". The number passed with the name
  // must be that slider's index in kPictureSliders, or the hint shows another slider's value.
  const auto named = [this](std::string name, int slider) {
    return name.append(" (").append(PictureSliderText(mSettings, slider)).append("): ");
  };
  const bool isFilled = mSettings.interpretation == 1;
  switch (at.spot) {
    case PictureSpot::kCancel:
      return "Cancel: Close the Image-to-Sample overlay without importing.";
    case PictureSpot::kImport:
      return "Import Sample: Synthesize and save audio as a WAV file into User Samples, loading it into this "
             "oscillator.";
    case PictureSpot::kPlay:
      // Two states share the stop text because Play() ends something in both: it stops the
      // playback, or cancels a sound that is still being made.
      return IsPlaying() || mView.isMakingSound
                 ? "Stop Preview: Stop auditioning the synthesized audio sample."
                 : "Play Preview: Synthesize and audition the generated audio sample.";
    case PictureSpot::kRotateLeft:
      return "Rotate Left: Rotate the source image 90 degrees counter-clockwise.";
    case PictureSpot::kRotateRight:
      return "Rotate Right: Rotate the source image 90 degrees clockwise.";
    case PictureSpot::kMirrorHorizontal:
      return "Mirror Horizontal: Flip the image horizontally along the time axis.";
    case PictureSpot::kMirrorVertical:
      return "Mirror Vertical: Flip the image vertically along the frequency axis.";
    case PictureSpot::kExposure:
      return named("Exposure", 0) + "Adjust brightness offset before image edge analysis.";
    case PictureSpot::kContrast:
      return named("Contrast", 1) + "Adjust image contrast to boost or soften edge definition.";
    case PictureSpot::kHue:
      return named("Hue", 2) + "Rotate image hue angle to emphasize specific color bands.";
    case PictureSpot::kDepth:
      // One slider and one field, `depth`, under two names: the interpretation decides what it is
      // called.
      return isFilled ? named("Fill Strength", 3) + "Adjust foreground mask sensitivity and energy weight."
                      : named("Normal Depth", 3) + "Adjust edge prominence and normal-map slope steepness.";
    case PictureSpot::kWaveform:
      return "Waveform Preview: Displays the synthesized audio waveform generated from the image spectrum.";
    case PictureSpot::kKeys:
      // The pointer can be on the keys' spot without KeyAt naming a key; returning here also keeps
      // -1 out of the name table and the shift below.
      if (at.key < 0) return {};
      return std::string("Pitch Filter (") + kPitchClassNames[at.key] +
             "): " + (mSettings.pitchClassMask >> at.key & 1 ? "Active" : "Excluded") +
             ". Click to toggle this note across all octaves.";
    case PictureSpot::kFilter:
      return mSettings.pitchClassFilter
                 ? "Pitch Class Filter: Active. Click to bypass chromatic filtering and restore continuous "
                   "log "
                   "frequencies."
                 : "Pitch Class Filter: Bypassed. Click to enable chromatic note filtering.";
    case PictureSpot::kNegative:
      return mSettings.negativeGamma
                 ? "Negative Gamma: Active (energy inverted). Click to restore standard spectrum polarity."
                 : "Negative Gamma: Off. Click to invert spectrum energy so dark areas produce sound.";
    case PictureSpot::kImprint:
      return mSettings.imprint
                 ? "Imprint: Active (full image fitted inside cutoff range). Click to crop instead."
                 : "Imprint: Off (cutoff range crops the image). Click to fit full image between cutoffs.";
    case PictureSpot::kFilled:
      return isFilled ? "Filled Mode: Solid foreground shapes produce spectrum energy. Click to switch to "
                        "Edge mode."
                      : "Edge Mode: Outlines produce spectrum energy via Sobel edge detection. Click to "
                        "switch to Filled mode.";
    case PictureSpot::kZoomOut:
      return "Zoom Out: Decrease vertical zoom of the source image inside the spectrum range.";
    case PictureSpot::kZoomIn:
      return "Zoom In: Increase vertical zoom of the source image inside the spectrum range.";
    case PictureSpot::kZoom:
      return "Image Zoom (" + FixedText(mSettings.imageZoom, 2) +
             "x): Magnifies the source image vertically within active spectrum cutoffs.";
    case PictureSpot::kHighEnd:
      // RangeText words both ends of the range here and in the status line during a drag, so the
      // two agree.
      return "High Cutoff (" + RangeText(mSettings, RangeEnd::kHigh) +
             "): Drag vertically to set the highest pitch or frequency included in the spectrum.";
    case PictureSpot::kLowEnd:
      return "Low Cutoff (" + RangeText(mSettings, RangeEnd::kLow) +
             "): Drag vertically to set the lowest pitch or frequency included in the spectrum.";
    case PictureSpot::kSlide:
      return "Slide Image: Drag vertically to pan the source image within the active frequency range.";
    case PictureSpot::kBand:
      return "Spectrum Crop: Drag vertically to pan the source image, or use mouse wheel to zoom.";
    case PictureSpot::kSpectrum:
      return "Spectrum Display: Shows frequency bands over time. Vertical axis is pitch; horizontal axis is "
             "time.";
    case PictureSpot::kDuration:
      return "Duration (" + FixedText(mSettings.durationSeconds, 0) +
             "s): Choose playback and export length in seconds.";
    case PictureSpot::kResolution:
      return "Resolution (" + std::to_string(mSettings.gridWidth) + " x " +
             std::to_string(mSettings.gridHeight) + "): Choose image analysis grid resolution.";
    case PictureSpot::kNone:
      break;
  }
  // Reached from kNone and from a value that no case names: the general sentence about the card.
  return "Image to Sample: Convert and synthesize bitmap and vector images into playable oscillator samples.";
}

}  // namespace editor
