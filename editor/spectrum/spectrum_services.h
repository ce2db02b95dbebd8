#pragma once

#include "support/spectral_ring.h"

namespace editor {

// How the spectrum is made and drawn. Kept with the program's settings.
struct SpectrumLook {
  int window = 0;  // ESpectralWindow
  int speed = 60;  // stretches of sound a second
  int fftSize = 4096;
  float curve = 1;    // of the frequency axis: above 1, low tones get more room
  float floor = -90;  // dB; what is quieter isn't seen
  int palette = 0;    // ESpectralPalette
  int resolution = 1024;
  float opacity = 1;  // of the ground

  bool operator==(const SpectrumLook&) const = default;
};

// What the spectrometer asks of the instrument. [UI thread]
class SpectrumServices {
 public:
  virtual ~SpectrumServices() = default;
  virtual SpectralAudioRingBuffer& Output() = 0;
  virtual double SampleRate() const = 0;
  virtual SpectrumLook Look() const = 0;
  virtual void Keep(const SpectrumLook& look) = 0;
  virtual void OnSettings() = 0;  // they were opened or closed
};

}  // namespace editor
