/*
 * Renders a stretch of the song through a second instrument, so that the one being played isn't
 * used for it. StartOfflineRender describes the job and hands it the function that Copier makes.
 * Copier takes the settings, the sound, the samples and a few switches when the render is asked
 * for; the function builds a new Velmora from them when it is called. While a render runs, another
 * start does nothing.
 */
#include <filesystem>
#include <functional>
#include <memory>
#include <vector>

#include "instrument/core/audio/audio_engine.h"
#include "instrument/core/editor_link.h"
#include "instrument/core/film_editor_link.h"
#include "instrument/core/song/offline_render.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/core/state/loaded_sample.h"
#include "instrument/core/state/sample_desk.h"
#include "instrument/core/state/settings_text.h"
#include "instrument/core/state/sound_record.h"
#include "instrument/core/velmora.h"

bool Velmora::IsRenderRunning() const {
  return mRender && mRender->IsRunning();
}

namespace {

// The knob and its lines.
void LeaveOutMasterVolume(SoundRecord& sound) {
  constexpr int kVolume = GlobalParam::kMasterVolume;
  // Both have to go: a lane left behind would turn the knob again while the copy plays.
  sound.params[kVolume] = 1;
  for (velmora_seq::Track& track : sound.project.tracks)
    std::erase_if(track.envelopes, [](const auto& lane) { return lane.target == kVolume; });
}

}  // namespace

std::function<std::unique_ptr<Velmora>()> Velmora::Copier(bool hasMasterVolume) const {
  std::vector<LoadedSample> samples;
  for (int b = 0; b < kNumBlocks; ++b) samples.push_back(Samples().GetSample(b));
  const IniFile settings = WithSettings({}, mSettings, {});
  const std::shared_ptr<SoundRecord> sound = CurrentSound();
  if (!hasMasterVolume) LeaveOutMasterVolume(*sound);
  return [this, settings, swing = GetParam(GlobalParam::kMasterSwing)->Value(), sound, samples,
          rate = SampleRate(), bypassed = mFXBypassed, gate = mEngine->sidechainGate,
          hasInput = Song().mSequencer.mHasInput.load()] {
    // The copy is given a pointer to this instrument, which therefore has to outlive it.
    std::unique_ptr<Velmora> copy(new Velmora({}, this));
    SettingsOfOthers unused;
    ReadSettings(settings, *copy->mOwnSettings, unused);
    copy->GetParam(GlobalParam::kMasterSwing)->Set(swing);
    copy->SetSampleRate(rate);
    copy->SetBlockSize(OfflineRender::kBufferFrames);
    copy->OnReset();
    copy->ApplySettings();
    // Each call copies the record again, so that no copy changes the one that was captured.
    copy->PutSound(std::make_unique<SoundRecord>(*sound), samples);
    copy->SetFXBypassed(bypassed);
    copy->mEngine->sidechainGate = gate;
    copy->Song().mSequencer.mHasInput = hasInput;
    return copy;
  };
}

void Velmora::StartOfflineRender(float startBeat, float endBeat, const std::string& path,
                                 std::function<void(float)> progress, std::function<void(bool)> done,
                                 bool video, bool isForSong) {
  if (IsRenderRunning()) return;
  // Destroyed first, or the old render would still exist while the new one is built.
  mRender.reset();
  // Null without an editor, or with one that has no films; the shape is then 0.
  const auto* films = dynamic_cast<const IFilmEditorLink*>(mEditorLink);
  std::error_code error;  // then there is no path, which can't be written
  mRender = std::make_unique<OfflineRender>(
      OfflineRender::Job{{startBeat, endBeat},
                         std::filesystem::absolute(path, error),
                         std::move(progress),
                         video,
                         OfflineRender::FilmSize::Of(films ? films->VideoSynthShape() : 0),
                         isForSong});
  // A render for the song leaves the master volume out, hence the negation.
  mRender->Start(Copier(!isForSong), std::move(done));
}

void Velmora::CancelOfflineRender(bool wait) {
  if (!mRender) return;
  mRender->Cancel();
  if (wait) mRender->Finish();
}
