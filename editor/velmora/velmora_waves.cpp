#include "editor/velmora/velmora_waves.h"

#include <utility>

#include "instrument/core/display_previews.h"
#include "instrument/core/state/sound_details.h"
#include "instrument/media/supported_files.h"
#include "instrument/synth/velmora_dsp.h"
#include "instrument/synth/wave_generator.h"

namespace editor {

CustomWaveform VelmoraWaves::DrawnWave(int block) const {
  return mVelmora.Block(block).GetDrawnWave(VelmoraDSP<double>::kOscillatorWave);
}
const std::vector<CustomWaveform::Point>& VelmoraWaves::DrawnPoints(int block) const {
  return mVelmora.mDetails->blocks[static_cast<size_t>(block)].waves[kOscillatorWave].points;
}
const BlockSample& VelmoraWaves::Sample(int block) const {
  return mVelmora.Block(block).mSample;
}
std::vector<float> VelmoraWaves::PlayPlaces(int block) const {
  return mVelmora.Block(block).GetSamplePlaces();
}

ShownCurve VelmoraWaves::Curve(int block) const {
  const DisplayPreview& shown = mVelmora.GetDisplayPreviews().blocks[static_cast<size_t>(block)];
  if (shown.kind == Velmora::kNoPreview) return {};
  return {static_cast<ShownCurve::Kind>(shown.kind), shown.param % BlockParam::kCount};
}

int VelmoraWaves::FilterOversampling() const {
  const Settings& settings = mVelmora.mSettings;
  return settings.enableFilterOversampling ? settings.filterOversampling : 1;
}

bool VelmoraWaves::IsFed(int block) const {
  for (int b = 0; b < kNumBlocks; ++b) {
    const bool sends = static_cast<int>(mVelmora.BlockValue(b, BlockParam::kSendTo)) >> block & 1;
    if (b != block && sends && mVelmora.BlockSwitch(b, BlockParam::kOscOn) && mVelmora.IsBlockModulator(b))
      return true;
  }
  return false;
}

// --- Samples

void VelmoraWaves::Follow(Notices& notices) {
  notices.Listen([this](IEditorLink::Notice notice, int) {
    const bool isNew = notice == IEditorLink::kNewSound || notice == IEditorLink::kDefaults;
    if (isNew) mLoader.ForgetAll();  // it was meant for the old sound
  });
}

// The file is decoded: this doesn't wait.
void VelmoraWaves::Play(int block, const std::string& path) {
  const Velmora::EditScope edit(mVelmora);
  mVelmora.LoadSampleFile(block, path);
  const int param = BlockParamIndex(block, BlockParam::kWaveform);
  const double sample = mVelmora.GetParam(param)->ToNormalized(static_cast<int>(Wave::kSample));
  mVelmora.SendParameterValueFromUI(param, sample);
  mVelmora.SendParameterValueFromDelegate(param, sample, true);
}

// What was chosen before waits until the menu is closed.
void VelmoraWaves::OnIdle() {
  mLoader.OnIdle(mTrial ? mTrial->block : -1);
}

void VelmoraWaves::BeginTrial(int block) {
  mTrial = Trial{block, mVelmora.GetSample(block), {}};
}

void VelmoraWaves::TrySample(const std::string& path) {
  if (!mTrial || path == mTrial->path) return mLoader.Forget(kTrial);
  mLoader.Load(kTrial, path, [this, path](const std::string& problem) {
    if (!problem.empty()) return PutSampleBack();
    Play(mTrial->block, path);
    mTrial->path = path;
  });
}

void VelmoraWaves::PutSampleBack() {
  mLoader.Forget(kTrial);
  if (mTrial && !std::exchange(mTrial->path, {}).empty())
    mVelmora.ChangeSample(mTrial->block, mTrial->before);
}

void VelmoraWaves::EndTrial() {
  PutSampleBack();
  mTrial.reset();
}

bool VelmoraWaves::TakeSample(int block, const std::string& path) {
  if (mTrial && mTrial->block == block && mTrial->path == path) {
    mTrial->path.clear();  // it stays
    ForgetChoice(block);
    EndTrial();
    return true;
  }
  mLoader.Load(block, path, [this, block, path](const std::string& problem) {
    problem.empty() ? Play(block, path) : mVelmora.Tell("Load Sample", problem);
  });
  EndTrial();  // only now: it may have begun to read the file
  return false;
}

void VelmoraWaves::ImportSample(int block, const std::string& path) {
  const std::string file = Velmora::CleanFilePath(path);
  if (file.empty()) return;
  if (SupportsPicturePath(file))
    return mVelmora.Tell("Import Sample", "Pictures can't be played as samples.");
  TakeSample(block, file);
}

}  // namespace editor
