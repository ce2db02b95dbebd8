/*
 * Converts between the sound settings and places on the pitch axis, 0 at the bottom and 1 at the
 * top, and keeps the picture over the chosen range. RangeOf() gives the range, ZoomOf() and
 * OffsetLimits() what it permits. The functions that change the range or the zoom finish with
 * CoverRange(), which brings zoom and offset back within those limits.
 */
#include "editor/pictures/picture_range.h"

#include <algorithm>
#include <cmath>

#include "instrument/media/pictures/sound_source.h"
#include "support/text.h"

namespace editor {
namespace {

constexpr int kLowestNote = 16;
constexpr double kLowestFrequency = 20, kSemitone = 1.0594630943592953;
// A span above zero keeps the zoom above zero too, as the offsets divide by it.
constexpr double kLeastSpan = 1e-4, kMostZoom = 8;

std::string NoteText(int note) {
  note = std::clamp(note, 0, 135);
  // Note 60 has pitch class 0 and octave 60 / 12 - 1 = 4.
  return kPitchClassNames[note % 12] + std::to_string(note / 12 - 1);
}
std::string FrequencyText(double hertz) {
  if (hertz >= 1000) return FixedText(hertz / 1000, hertz >= 10000 ? 0 : 1) + " kHz";
  return FixedText(hertz, 0) + " Hz";
}

Limits OffsetLimitsAt(const PictureRange& range, double zoom) {
  // Solved from the picture's top reaching range.high and its bottom range.low. The full range at
  // zoom 2 gives -0.25 to 0.25.
  return {-0.5 - (0.5 - range.high) / zoom, 0.5 - (0.5 - range.low) / zoom};
}
double Within(const Limits& limits, double x) {
  return std::max(std::min(std::isfinite(x) ? x : 0, limits.most), limits.least);
}

}  // namespace

PictureRange RangeOf(const ImageSampleParameters& settings) {
  const auto place = [&settings](int note, double hertz) {
    double at;
    if (settings.pitchClassFilter) {
      at = static_cast<double>(note - kLowestNote) / (TopNote(settings.sampleRate) - kLowestNote);
    } else {
      const double top = TopFrequency(settings.sampleRate);
      // Equal ratios take equal room: with a top of 20000, 200 Hz lies at log 10 / log 1000, a
      // third of the way up.
      at = std::log(std::clamp(hertz, kLowestFrequency, top) / kLowestFrequency) /
           std::log(top / kLowestFrequency);
    }
    return std::clamp(at, 0.0, 1.0);
  };
  // Ends stored the wrong way round are swapped here, so low never exceeds high.
  const auto [low, high] = std::minmax(
      {place(settings.lowNote, settings.lowCutoffHz), place(settings.highNote, settings.highCutoffHz)});
  return {low, high};
}

// An end stops a semitone short of the other and doesn't push it along.
void MoveRangeEnd(ImageSampleParameters& settings, RangeEnd end, double place) {
  place = std::clamp(place, 0.0, 1.0);
  if (settings.pitchClassFilter) {
    const int top = TopNote(settings.sampleRate);
    const int note = static_cast<int>(std::lround(place * (top - kLowestNote))) + kLowestNote;
    if (end == RangeEnd::kLow)
      settings.lowNote = std::max(std::min(note, settings.highNote - 1), kLowestNote);
    else
      settings.highNote = std::min(std::max(note, settings.lowNote + 1), top);
  } else {
    const double top = TopFrequency(settings.sampleRate);
    // The inverse of the logarithm in RangeOf().
    const double hertz = kLowestFrequency * std::pow(top / kLowestFrequency, place);
    if (end == RangeEnd::kLow) {
      settings.lowCutoffHz =
          static_cast<float>(std::max(std::min(hertz, settings.highCutoffHz / kSemitone), kLowestFrequency));
    } else {
      settings.highCutoffHz =
          static_cast<float>(std::min(std::max(hertz, settings.lowCutoffHz * kSemitone), top));
    }
  }
  CoverRange(settings);
}

std::string RangeText(const ImageSampleParameters& settings, RangeEnd end) {
  const bool isLow = end == RangeEnd::kLow;
  if (settings.pitchClassFilter) return NoteText(isLow ? settings.lowNote : settings.highNote);
  return FrequencyText(isLow ? std::max<double>(settings.lowCutoffHz, kLowestFrequency)
                             : std::min<double>(settings.highCutoffHz, TopFrequency(settings.sampleRate)));
}

double ZoomOf(const ImageSampleParameters& settings) {
  const PictureRange range = RangeOf(settings);
  const double zoom = std::isfinite(settings.imageZoom) ? settings.imageZoom : 1;
  // A range from 0.2 to 0.9 needs a zoom of at least 0.7 to be covered.
  return std::max(std::min(zoom, kMostZoom), std::max(range.high - range.low, kLeastSpan));
}

Limits OffsetLimits(const ImageSampleParameters& settings) {
  return OffsetLimitsAt(RangeOf(settings), ZoomOf(settings));
}

void CoverRange(ImageSampleParameters& settings) {
  // Zoom first, because the offset's limits depend on it.
  settings.imageZoom = static_cast<float>(ZoomOf(settings));
  SlidePicture(settings, settings.cropOffset);
}

void ZoomPicture(ImageSampleParameters& settings, double zoom, double place) {
  const double before = ZoomOf(settings);
  // Taken before imageZoom changes, as the limits belong to the old zoom.
  const double offset = Within(OffsetLimits(settings), settings.cropOffset);
  settings.imageZoom = static_cast<float>(zoom);
  // Read back through ZoomOf(), since the wish may have been cut to the limits.
  const double now = ZoomOf(settings), below = 0.5 - place;
  // Keeps the picture's point at place where it is. Going from zoom 1 to 2 at 0.75 with offset 0
  // gives -0.25 + 0.125 = -0.125, unless CoverRange() has to correct it.
  settings.cropOffset = static_cast<float>(offset + below / before - below / now);
  CoverRange(settings);
}

void SlidePicture(ImageSampleParameters& settings, double offset) {
  settings.cropOffset = static_cast<float>(Within(OffsetLimits(settings), offset));
}

}  // namespace editor
