/*
 * Plays single sounds for the sample editors, hands out the audio that films record, and shows
 * curves in the displays while knobs are held. A preview is built here and swapped into the engine
 * through Change; its id tells whether the engine has come to it yet. Film audio goes through a
 * capture that Begin prepares, Drain empties and End closes. Knob movements are mapped from a
 * parameter to a block or LFO curve, and ExpirePreviews has to be called repeatedly to let old
 * curves and ended sounds go.
 */
#include <algorithm>
#include <cmath>
#include <utility>

#include "instrument/core/audio/audio_engine.h"
#include "instrument/core/display_previews.h"
#include "instrument/core/films.h"
#include "instrument/core/velmora.h"

// --- Sounds of the sample editors --------------------------------------------------------------------------

void Velmora::PlayPreview(const std::vector<float>& samples, int channels, double sampleRate, double start,
                          double end) {
  // An incomplete frame at the end is dropped: 7 values in 2 channels make 3 frames. No channels
  // make no frames, which also avoids a division by zero.
  const size_t frames = channels > 0 ? samples.size() / static_cast<size_t>(channels) : 0;
  auto sound = std::make_shared<SampleBuffer>();
  const auto side = [&](int channel) {
    std::vector<float> own(frames);
    for (size_t i = 0; i < frames; ++i) {
      const float x = samples[i * static_cast<size_t>(channels) + static_cast<size_t>(channel)];
      // A NaN or an infinite value becomes silence instead of reaching the output.
      own[i] = std::isfinite(x) ? x : 0;
    }
    return own;
  };
  if (frames > 0) sound->left = side(0);
  // With one channel the right side stays empty. Channels after the second aren't heard.
  if (frames > 0 && channels > 1) sound->right = side(1);
  sound->frameCount = static_cast<int32_t>(frames);
  sound->sampleRate = std::isfinite(sampleRate) && sampleRate > 0 ? sampleRate : SampleRate();
  PlayPreview(std::move(sound), start, end);
}

void Velmora::PlayPreview(std::shared_ptr<const SampleBuffer> sound, double start, double end) {
  auto preview = std::make_unique<PreviewSound>();
  // Each call gets a new id, also one without a sound, which is how StopPreview replaces what
  // plays by silence.
  preview->id = ++mPreviewId;
  mPreviewStart = -1;
  if (sound && sound->frameCount > 0) {
    preview->range = PreviewRange(*sound, start, end);
    preview->sound = std::move(sound);
    mPreviewStart = preview->range.start;
  }
  Change([this, preview = std::unique_ptr<const PreviewSound>(std::move(preview))]() mutable {
    mEngine->preview.Swap(preview);
  });
}

// The id is taken now, not when the engine gets to it, so a late move can be told apart from one
// for a newer sound.
void Velmora::MovePreview(const SampleBuffer& sound, double start, double end) {
  Change(
      [this, id = mPreviewId, range = PreviewRange(sound, start, end)] { mEngine->preview.Move(id, range); });
}

void Velmora::StopPreview() {
  PlayPreview(nullptr, 0, 0);
}

bool Velmora::IsPreviewPlaying() const {
  return GetPreviewPlayPos() >= 0;
}

int Velmora::GetPreviewPlayPos() const {
  const SamplePreview::Place now = mEngine->preview.Now();
  // Until the engine reports the newest id, this gives the frame where that sound will start, so
  // it counts as playing at once. After StopPreview this is -1, and it counts as ended at once.
  return now.id == mPreviewId ? now.frame : mPreviewStart;  // it may not have begun
}

SpectralAudioRingBuffer& Velmora::Spectrum() {
  return mView->spectrum;
}

// --- What films record
// ---------------------------------------------------------------------------------------

bool Velmora::BeginLiveVideoAudioCapture(int block) {
  if (block < 0 || block >= kNumBlocks) return false;
  MakeRoomForCapture(*mView, SampleRate());
  // What is left of an earlier capture must not turn up in the new film.
  mView->capturedBefore = std::nullopt;
  mView->capturedBlock = block;
  return true;
}

void Velmora::EndLiveVideoAudioCapture() {
  mView->capturedBlock = -1;
}

size_t Velmora::DrainLiveVideoAudio(std::vector<float>& interleaved, size_t maxFrames,
                                    std::vector<float>* cursors) {
  // What was captured before comes first and in one piece, whatever maxFrames says. The exchange
  // empties it, so the next call goes on with the running capture. Samples are in stereo pairs,
  // hence half as many frames.
  if (auto before = std::exchange(mView->capturedBefore, std::nullopt)) {
    interleaved = std::move(before->samples);
    if (cursors) *cursors = std::move(before->places);
    return interleaved.size() / 2;
  }
  return mView->capture.PopAvailableInterleaved(interleaved, maxFrames, cursors);
}

// --- Curves in the displays
// ----------------------------------------------------------------------------------

namespace {

DisplayPreview* BlockPreview(DisplayPreviews& previews, int block) {
  return block >= 0 && block < kNumBlocks ? &previews.blocks[block] : nullptr;
}
DisplayPreview* LfoPreview(DisplayPreviews& previews, int block, int lfo) {
  return block >= 0 && block < kNumBlocks && lfo >= 0 && lfo < 4 ? &previews.lfos[block][lfo] : nullptr;
}

using P = BlockParam;

// The curve that a block's parameter is a part of.
Velmora::EOscPreviewType CurveOf(int param) {
  // The comparisons rely on the order of the parameters: whatever is put between the first and the
  // last of a range becomes part of its curve.
  if (param >= P::kAttack && param <= P::kRelease) return Velmora::kAmpEnvelope;
  if (param >= P::kFilterAttack && param <= P::kFilterRelease) return Velmora::kFilterEnvelope;
  const bool filter = (param >= P::kFilterType && param <= P::kResonance) || param == P::kFilterStyle;
  return filter ? Velmora::kFilterResponse : Velmora::kNoPreview;
}
bool IsLfoEnvelope(int param) {
  // The LFOs follow each other with kLfoParams parameters each, and the remainder is the place
  // within one of them. kLfoFirst + kLfoParams + kLfoAttack, for example, is the attack of the
  // second LFO.
  return param >= P::kLfoFirst && param < P::kArpOn &&
         (param - P::kLfoFirst) % P::kLfoParams >= P::kLfoAttack;
}

}  // namespace

void Velmora::TriggerOscPreview(int block, EOscPreviewType type, int paramIdx, bool gesture) {
  DisplayPreview* preview = BlockPreview(*mDisplayPreviews, block);
  if (preview) preview->Show(type, paramIdx, gesture);
}
void Velmora::EndOscPreviewGesture(int block, int paramIdx) {
  DisplayPreview* preview = BlockPreview(*mDisplayPreviews, block);
  if (preview) preview->EndGesture(paramIdx);
}
void Velmora::CancelOscPreview(int block) {
  DisplayPreview* preview = BlockPreview(*mDisplayPreviews, block);
  if (preview) *preview = {};
}

void Velmora::TriggerLfoAdsrPreview(int block, int lfo, int paramIdx, bool gesture) {
  DisplayPreview* preview = LfoPreview(*mDisplayPreviews, block, lfo);
  if (preview) preview->Show(kAmpEnvelope, paramIdx, gesture);
}
void Velmora::EndLfoAdsrPreviewGesture(int block, int lfo, int paramIdx) {
  DisplayPreview* preview = LfoPreview(*mDisplayPreviews, block, lfo);
  if (preview) preview->EndGesture(paramIdx);
}
void Velmora::CancelLfoAdsrPreview(int block, int lfo) {
  DisplayPreview* preview = LfoPreview(*mDisplayPreviews, block, lfo);
  if (preview) *preview = {};
}

// A hand has taken or let go of a knob.
void Velmora::ShowCurveOf(int param) {
  const auto [block, own] = kVelmoraParams.PlaceOf(param);
  if (block < 0) return;
  // Works as a condition because kNoPreview is zero. The display is told the parameter's number in
  // the whole instrument, not the one within its block.
  if (const EOscPreviewType curve = CurveOf(own)) return TriggerOscPreview(block, curve, param, true);
  // Any other knob of the block takes its curve away, and one of an LFO only that LFO's.
  // Parameters behind the LFOs may give an index above 3, which LfoPreview answers with null.
  if (own < P::kLfoFirst) return CancelOscPreview(block);
  const int lfo = (own - P::kLfoFirst) / P::kLfoParams;
  if (IsLfoEnvelope(own)) return TriggerLfoAdsrPreview(block, lfo, param, true);
  CancelLfoAdsrPreview(block, lfo);
}
void Velmora::LeaveCurveOf(int param) {
  const auto [block, own] = kVelmoraParams.PlaceOf(param);
  if (block < 0) return;
  // Only the gesture ends here; the curve itself goes later, in ExpirePreviews.
  if (CurveOf(own)) EndOscPreviewGesture(block, param);
  if (IsLfoEnvelope(own)) EndLfoAdsrPreviewGesture(block, (own - P::kLfoFirst) / P::kLfoParams, param);
}

void Velmora::ExpirePreviews() {
  for (int b = 0; b < kNumBlocks; ++b) {
    mDisplayPreviews->blocks[b].Expire();
    for (DisplayPreview& lfo : mDisplayPreviews->lfos[b]) lfo.Expire();
  }
  // A sound that has ended keeps its memory until another one takes its place.
  if (mPreviewStart >= 0 && !IsPreviewPlaying()) StopPreview();
}
