/*
 * Renders a stretch of the song into a file on a second instrument, so that the live one keeps its
 * own state. Copy builds that instrument, StartOfflineRender quiets the live one and hands the
 * copy to an OfflineRender, and CancelOfflineRender ends it early. mRender outlives its job: the
 * next start replaces it.
 */
#include "instrument/core/audio/audio_engine.h"
#include "instrument/core/audio/waiting_midi.h"
#include "instrument/core/performance/midi_dispatch.h"
#include "instrument/core/performance/offline_render.h"
#include "instrument/core/song/song_player.h"
#include "instrument/core/state/loaded_sample.h"
#include "instrument/core/state/settings_text.h"
#include "instrument/core/state/sound_record.h"
#include "instrument/core/velmora.h"

bool Velmora::IsRenderRunning() const {
  return mRender && mRender->IsRunning();
}

std::unique_ptr<Velmora> Velmora::Copy() const {
  std::unique_ptr<Velmora> copy(new Velmora({}, this));
  iplug::IParam& swing = *copy->GetParam(GlobalParam::kMasterSwing);
  ReadSettings(WithSettings({}, mSettings, swing), copy->mSettings, swing);
  copy->SetSampleRate(SampleRate());
  copy->SetBlockSize(OfflineRender::kBufferFrames);
  copy->OnReset();
  copy->UpdateOversampling();
  copy->UpdateDCBlocker();
  copy->PropagateEffectiveTuning();

  // The newest buffer of each block goes along with its description, so the copy gets the sound
  // and its samples in one call.
  std::vector<LoadedSample> samples;
  for (int b = 0; b < kNumBlocks; ++b) {
    const BlockSample& sample = Block(b).mSample;
    samples.push_back({sample, sample.sampleBuffer.Newest()});
  }
  copy->PutSound(CurrentSound(), std::move(samples));
  copy->SetFXBypassed(mFXBypassed);
  std::lock_guard lock(mStateLock);
  copy->mEngine->sidechainGate = mEngine->sidechainGate;
  return copy;
}

void Velmora::StartOfflineRender(float startBeat, float endBeat, const std::string& path,
                                 std::function<void(float)> progress, std::function<void(bool)> done,
                                 bool video) {
  // A request during a render is dropped, and neither callback is called for it.
  if (IsRenderRunning()) return;
  mRender.reset();
  // Taken before the transport stops: what happens after the render depends on whether and where
  // the song played.
  const SongMoment before = mSequencer.transport.Now();
  SetMidiSequencerTransport(false, before.position);
  Change([this] {
    Hush();
    mEngine->BeginAnew();  // without a click
  });

  // The work runs while RenderAlone lives. After it the song goes on from its old beat if it
  // played before; one that stood still stays so.
  const auto playAlone = [this, before](const std::function<void()>& work) {
    const RenderAlone alone(*this);
    work();
    Conduct(before, [this, before](velmora_seq::Transport&) {
      Hush();
      if (before.playing) mSongPlayer->Start(before.position);
    });
  };
  mRender = std::make_unique<OfflineRender>(
      Copy(),
      OfflineRender::Job{{startBeat, endBeat}, std::filesystem::absolute(path), std::move(progress), video},
      playAlone, std::move(done));
}

void Velmora::CancelOfflineRender(bool wait) {
  if (!mRender) return;
  // Without waiting this returns while the job may still be winding down.
  mRender->Cancel();
  if (wait) mRender->Finish();
}
