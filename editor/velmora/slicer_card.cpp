/*
 * Connects the slicer card to the instrument. Open leaves a path in mBrought, and SourceFor uses
 * it up to choose between that file, the block's sample and the film it came from. Make starts a
 * SliceMaker, and Now has to be asked until it ends, because only there does the block get the new
 * sample. Stopped makers are set aside, and FreeStopped clears them away once they have ended.
 */
#include <algorithm>
#include <filesystem>
#include <vector>

#include "editor/samples/sample_slicer_overlay.h"
#include "editor/services.h"
#include "editor/velmora/cards.h"
#include "editor/velmora/velmora_samples.h"
#include "instrument/core/state/sample_desk.h"
#include "instrument/core/state/slice_maker.h"
#include "instrument/core/velmora.h"
#include "instrument/media/supported_files.h"
#include "instrument/synth/velmora_dsp.h"

namespace editor {
namespace {

bool IsFile(const std::string& path) {
  // With an error_code a missing or unreadable path gives false instead of an exception.
  std::error_code error;
  return std::filesystem::is_regular_file(path, error);
}
bool IsSameFile(const std::string& a, const std::string& b) {
  std::error_code error;
  // Asks the file system instead of comparing text, so two spellings of one file count as the
  // same. An error counts as different.
  return !a.empty() && !b.empty() && std::filesystem::equivalent(a, b, error);
}

class VelmoraSlicer final : public SlicerServices {
 public:
  explicit VelmoraSlicer(const CardMaking& making)
      : mVelmora(making.velmora),
        mCards(making.services.cards),
        mSamples(static_cast<VelmoraSamples&>(*making.services.samples)) {}

  void Open(int block, const std::string& path) {
    // Stored before the card opens, so that SourceFor finds it however early it is asked.
    mBrought = path;
    mCards.Open(CardId::kSlicer, block);
  }

  // A sample of a film is cut with its film. One whose file is gone is still there to be heard.
  Source SourceFor(int block) override {
    // Emptied at once, so a later call for a block doesn't get an old path.
    const std::string brought = std::exchange(mBrought, {});
    const BlockSample& sample = mVelmora.Block(block).mSample;
    // Bringing the block's own sample file counts as bringing nothing. Bringing its film leaves
    // isOwn false but makes isOwnFilm true, so the film opens with the part that the sample came
    // from. Any other file is opened by its path alone.
    const bool isOwn = brought.empty() || IsSameFile(brought, sample.samplePath);
    const bool isOwnFilm = mVelmora.Samples().HasSampleVideo(block) && IsFile(sample.videoPath) &&
                           (isOwn || IsSameFile(brought, sample.videoPath));
    if (isOwnFilm) return {sample.videoPath, sample.videoStart, sample.videoEnd, nullptr};
    if (!isOwn) return {.path = brought};
    if (IsFile(sample.samplePath)) return {.path = sample.samplePath};
    return {.path = sample.samplePath, .sound = sample.sampleBuffer.Newest()};
  }

  void PlayPreview(std::shared_ptr<const SampleBuffer> sound, double start, double end) override {
    mVelmora.PlayPreview(std::move(sound), start, end);
  }
  void MovePreview(const SampleBuffer& sound, double start, double end) override {
    mVelmora.MovePreview(sound, start, end);
  }
  void StopPreview() override { mVelmora.StopPreview(); }
  int PreviewFrame() const override { return mVelmora.GetPreviewPlayPos(); }

  void Make(int block, const Slice& slice) override {
    // Only one maker is current, so an earlier one is set aside first.
    StopMaking();
    const int64_t frames = slice.sound->frameCount;
    const auto frameAt = [&](double place) {
      return static_cast<int64_t>(place * static_cast<double>(frames));
    };
    // The places are fractions of the whole, and the limits leave at least one frame. With 1000
    // frames, 0.5 to 0.5 gives frame 500 and end 501; a start of 1 gives frame 999 and end 1000.
    // The sound must have at least one frame, or the lower limit would be above the upper.
    const int64_t first = std::clamp<int64_t>(frameAt(slice.start), 0, frames - 1);
    const int64_t end = std::clamp(frameAt(slice.end), first + 1, frames);
    // Now gives the result to the block that the slice was made for.
    mBlock = block;
    mMaker = std::make_unique<SliceMaker>(SoundSlice{slice.path, slice.sound, first, end - first},
                                          VelmoraVideoMedia::IsFilm(slice.path) ? slice.path : "",
                                          *mVelmora.mFolders);
  }
  void StopMaking() override {
    if (!mMaker) return;
    mMaker->Stop();
    // Destroying it here could mean waiting for its work to end, so it is only moved.
    mStopped.push_back(std::move(mMaker));  // the window needn't wait for it
  }
  void FreeStopped() override {
    // Only makers that have ended are destroyed. Without calls to this, stopped ones would pile up
    // as long as the slicer lives.
    std::erase_if(mStopped, [](const auto& maker) { return maker->HasEnded(); });
  }
  Making Now() override {
    if (!mMaker) return {};
    if (!mMaker->HasEnded()) return {Making::kRuns, mMaker->Progress(), ""};
    // Taken out of mMaker, so success or failure is told once; the next call returns an empty
    // Making.
    const std::unique_ptr<SliceMaker> maker = std::move(mMaker);
    const MadeSample& made = maker->Result();
    if (made.path.empty()) return {Making::kFailed, 0, made.error};
    mSamples.TakeMadeSample(mBlock, made.path);
    return {Making::kDone, 1, ""};
  }

  void ShowFilmOf(int block) override {
    if (mVelmora.Samples().HasSampleVideo(block)) mCards.Open(CardId::kFilms, block);
  }

 private:
  Velmora& mVelmora;
  controls::CardStack& mCards;
  VelmoraSamples& mSamples;
  std::string mBrought;  // the file that the card is opened for
  int mBlock = 0;
  std::unique_ptr<SliceMaker> mMaker;
  std::vector<std::unique_ptr<SliceMaker>> mStopped;
};

}  // namespace

MadeCard MakeSlicerCard(const CardMaking& making) {
  const auto slicer = std::make_shared<VelmoraSlicer>(making);
  // Captures the card stack alone, so this listener doesn't depend on how long the slicer lives.
  making.services.notices.Listen([&cards = making.services.cards](IEditorLink::Notice notice, int) {
    if (notice == IEditorLink::kNewSound || notice == IEditorLink::kDefaults) cards.Close(CardId::kSlicer);
  });
  // The function holds a share of the slicer, so it can be called for as long as it is set, even
  // after the card has let go of its own.
  static_cast<VelmoraSamples*>(making.services.samples)->openSound =
      [slicer](int block, const std::string& path) { slicer->Open(block, path); };
  return {new SampleSlicerOverlay(making.services.host, *slicer), slicer};
}

}  // namespace editor
