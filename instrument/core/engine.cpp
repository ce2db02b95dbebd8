#include "instrument/core/audio/audio_engine.h"
#include "instrument/core/performance/midi_dispatch.h"
#include "instrument/core/settings.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/core/velmora.h"

// New effects come in the place of those that ring: to clear them would take longer than a small buffer.
void Velmora::Panic() {
  CancelOfflineRender(true);
  Song().SetMidiSequencerTransport(false, 0);
  const WholeState whole(*this);
  RenewEffects(false);
  Change([this] {
    mKeys->Silence();  // what comes with this buffer acts afterwards
    mKeys->ReleaseWheels(0);
    mEngine->preview.Stop();
    mEngine->BeginAnew();  // without a click
  });
}

void Velmora::ApplySettings() {
  UpdateOversampling();
  UpdateDCBlocker();
  PropagateEffectiveTuning();
}

void Velmora::UpdateOversampling() {
  mOwnSettings->oversampling = OversamplingStep(mSettings.oversampling);
  mOwnSettings->filterOversampling = OversamplingStep(mSettings.filterOversampling);
  const int oscillators = mSettings.enableOversampling && !mSettings.lqMode ? mSettings.oversampling : 1;
  const int filters = mSettings.enableFilterOversampling ? mSettings.filterOversampling : 1;
  Change([this, oscillators, filters] { mEngine->SetOversampling(oscillators, filters); });
}

void Velmora::UpdateDCBlocker() {
  Change([this, on = mSettings.enableDCBlocker, hz = mSettings.dcBlockerFrequency] {
    mEngine->SetDCBlocker(on, hz);
  });
}

void Velmora::PropagateEffectiveTuning() {
  Change([this, hz = mSettings.globalTuning] { mEngine->SetReferencePitch(hz); });
}
