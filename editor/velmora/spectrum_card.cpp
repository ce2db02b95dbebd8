/*
 * Gives the spectrum display the instrument's output to draw and keeps its look in the
 * instrument's settings. The display reads the ring buffer, the sample rate and the look through
 * SpectrumServices, and hands a changed look back as a whole. The notices kNewSound and kDefaults
 * close the card.
 */
#include "editor/services.h"
#include "editor/spectrum/spectral_display_overlay.h"
#include "editor/velmora/cards.h"
#include "instrument/core/settings.h"
#include "instrument/core/velmora.h"

namespace editor {
namespace {

class VelmoraSpectrum final : public SpectrumServices {
 public:
  explicit VelmoraSpectrum(const CardMaking& making)
      : mVelmora(making.velmora), mCards(making.services.cards) {
    making.services.notices.Listen([this](IEditorLink::Notice notice, int) {
      if (notice == IEditorLink::kNewSound || notice == IEditorLink::kDefaults)
        mCards.Close(CardId::kSpectrum);
    });
  }

  SpectralAudioRingBuffer& Output() override { return mVelmora.Spectrum(); }
  double SampleRate() const override { return mVelmora.SampleRate(); }
  // Look and Keep have to pair the same fields, though the names differ: speed is spectralFPS and
  // floor is spectralGating. A pair changed on one side alone would give back another look than
  // was kept.
  SpectrumLook Look() const override {
    const Settings& s = mVelmora.mSettings;
    return {.window = s.spectralWindow,
            .speed = s.spectralFPS,
            .fftSize = s.spectralFFTSize,
            .curve = s.spectralLogCurve,
            .floor = s.spectralGating,
            .palette = s.spectralPalette,
            .resolution = s.spectralResolution,
            .opacity = s.spectralOpacity};
  }
  void Keep(const SpectrumLook& look) override {
    mVelmora.ChangeSettings([&look](Settings& s) {
      s.spectralWindow = look.window;
      s.spectralFPS = look.speed;
      s.spectralFFTSize = look.fftSize;
      s.spectralLogCurve = look.curve;
      s.spectralGating = look.floor;
      s.spectralPalette = look.palette;
      s.spectralResolution = look.resolution;
      s.spectralOpacity = look.opacity;
    });
  }
  void OnSettings() override {
    // The callback may be unset, so it is tested before the call.
    if (mCards.onChange) mCards.onChange();
  }

 private:
  Velmora& mVelmora;
  CardStack& mCards;
};

}  // namespace

MadeCard MakeSpectrumCard(const CardMaking& making) {
  const auto spectrum = std::make_shared<VelmoraSpectrum>(making);
  // The display works on a reference to the services, so the shared pointer goes into the card
  // with it.
  return {new SpectralDisplayOverlay(making.services.host, *spectrum), spectrum};
}

}  // namespace editor
