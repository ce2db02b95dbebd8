/*
 * Brings samples into the blocks: tried from the menu, chosen, made or imported. A trial begins
 * with BeginTrial(), which remembers the block's sample; TrySample() lets others sound in its
 * place, and then either TakeSample() keeps one or EndTrial() brings the old one back. Files are
 * read by mLoader under a place, a block's number or kTrial, and its callbacks do the actual
 * change. OnIdle() has to be called regularly to keep the loader going.
 */
#include "editor/velmora/velmora_samples.h"

#include <algorithm>
#include <utility>

#include "instrument/core/song/song_desk.h"
#include "instrument/core/state/sample_desk.h"
#include "instrument/core/state/sample_finder.h"
#include "instrument/media/supported_files.h"
#include "instrument/sequencer/project.h"
#include "instrument/synth/velmora_dsp.h"
#include "instrument/synth/waves/wave_generator.h"

namespace editor {

void VelmoraSamples::Follow(Notices& notices) {
  // The listener holds this object, so the notices must not call it once the object is gone.
  notices.Listen([this](IEditorLink::Notice notice, int) {
    const bool isNew = notice == IEditorLink::kNewSound || notice == IEditorLink::kDefaults;
    if (isNew) mLoader.ForgetAll();  // it was meant for the old sound
  });
}

// The file is decoded: this doesn't wait.
void VelmoraSamples::Play(int block, const std::string& path) {
  // The scope spans the file and the switch to the sample wave, so that both belong to one edit.
  const Velmora::EditScope edit(mVelmora);
  mVelmora.Samples().LoadSampleFile(block, path);
  Set(block, BlockParam::kWaveform, static_cast<int>(Wave::kSample));
}

// Takes a plain value, such as 1 for a switch, and converts it, as both calls below expect it
// normalized.
void VelmoraSamples::Set(int block, int param, double value) {
  const int number = BlockParamIndex(block, param);
  const double normalized = mVelmora.GetParam(number)->ToNormalized(value);
  mVelmora.SendParameterValueFromUI(number, normalized);
  mVelmora.SendParameterValueFromDelegate(number, normalized, true);
}

// What was chosen before waits until the menu is closed.
void VelmoraSamples::OnIdle() {
  // No block has the number -1, so without a trial none is held back.
  mLoader.OnIdle(mTrial ? mTrial->block : -1);
}

// End a running trial first. This replaces it, and whatever sounds in the block now, even a tried
// sample, becomes the one to return to.
void VelmoraSamples::BeginTrial(int block) {
  mTrial = Trial{block, mVelmora.Samples().GetSample(block), {}};
}

void VelmoraSamples::TrySample(const std::string& path) {
  // If the sample already sounds, only a different one still being read has to be dropped.
  if (!mTrial || path == mTrial->path) return mLoader.Forget(kTrial);
  // The callback may rely on mTrial: EndTrial() makes the loader forget kTrial before it clears
  // the trial.
  mLoader.Load(kTrial, path, [this, path](const std::string& problem) {
    if (!problem.empty()) return PutSampleBack();
    Play(mTrial->block, path);
    mTrial->path = path;
    Tell(mTrial->block, Moment::kTried);
  });
}

void VelmoraSamples::PutSampleBack() {
  mLoader.Forget(kTrial);
  // The exchange empties the path while asking for it, so a second call changes nothing and kLeft
  // is told once. The trial itself goes on.
  if (!mTrial || std::exchange(mTrial->path, {}).empty()) return;
  mVelmora.Samples().ChangeSample(mTrial->block, mTrial->before);
  Tell(mTrial->block, Moment::kLeft);
}

void VelmoraSamples::EndTrial() {
  PutSampleBack();
  mTrial.reset();
}

// True when the sample already sounds from the trial and simply stays. False when it must be read
// first; kTaken then follows from the callback, or a message if reading fails.
bool VelmoraSamples::TakeSample(int block, const std::string& path) {
  if (mTrial && mTrial->block == block && mTrial->path == path) {
    mTrial->path.clear();  // it stays
    // An earlier choice still being read would otherwise replace this sample later.
    ForgetChoice(block);
    EndTrial();
    Tell(block, Moment::kTaken);
    return true;
  }
  mLoader.Load(block, path, [this, block, path](const std::string& problem) {
    if (!problem.empty()) return mVelmora.Tell("Load Sample", problem);
    Play(block, path);
    Tell(block, Moment::kTaken);
  });
  EndTrial();  // only now: it may have begun to read the file
  return false;
}

// Start and loop were those of the old sample.
void VelmoraSamples::ResetLoop(int block) {
  const auto reset = [&](int param) {
    Set(block, param, mVelmora.GetParam(BlockParamIndex(block, param))->GetDefault());
  };
  reset(BlockParam::kPhase);
  // Goes by the order of the enum: a parameter put between these two is reset as well.
  for (int param = BlockParam::kSampleLoop; param <= BlockParam::kSampleLoopShift; ++param) reset(param);
}

void VelmoraSamples::TakeMadeSample(int block, const std::string& path, bool isNewVersion) {
  mLoader.Load(block, path, [this, block, path, isNewVersion](const std::string& problem) {
    // Leaves before anything is touched, so after a failure the block keeps its sample and its
    // loop.
    if (!problem.empty()) return mVelmora.Tell("Import Sample", problem);
    const Velmora::EditScope edit(mVelmora);
    if (!isNewVersion) ResetLoop(block);
    Play(block, path);
    Set(block, BlockParam::kOscOn, 1);
    Tell(block, Moment::kTaken);
  });
}

// What a block plays or shows is needed as well.
bool VelmoraSamples::AreInSong(const std::vector<std::string>& samples) const {
  const auto isAmongThem = [&](const std::string& path) {
    // Blocks without a film or picture have empty paths, which must not match.
    return !path.empty() && std::find(samples.begin(), samples.end(), path) != samples.end();
  };
  for (int b = 0; b < kNumBlocks; ++b) {
    const SampleSource& source = mVelmora.Block(b).mSample;
    if (isAmongThem(source.samplePath) || isAmongThem(source.videoPath) || isAmongThem(source.imagePath))
      return true;
  }
  for (const velmora_seq::AudioTrack& track : mVelmora.Song().GetMidiSequencerProject().audioTracks) {
    for (const velmora_seq::Item& clip : track.items) {
      if (isAmongThem(mVelmora.Samples().ResolveSampleFilePath(clip.samplePath))) return true;
    }
  }
  return false;
}

// An empty path is ignored. Both callbacks must be set beforehand, as calling an empty
// std::function throws.
void VelmoraSamples::ImportSample(int block, const std::string& path) {
  const std::string file = CleanFilePath(path);
  if (file.empty()) return;
  if (SupportsPicturePath(file)) {
    openPicture(block, file);
  } else {
    openSound(block, file);
  }
}

}  // namespace editor
