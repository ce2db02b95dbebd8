/*
 * Connects the picture editor to the instrument. A picture to open is left in mImported, which
 * TargetOf uses up; without one, the block's own picture is shown. Import writes the finished
 * sound to a sample file on a worker thread, and Imported has to be asked until it gives a value,
 * because only there does the block get the sample. Both threads share a Making, and its hasEnded
 * tells when `made` may be read.
 */
#include <atomic>
#include <memory>
#include <optional>
#include <stop_token>
#include <string>
#include <utility>

#include "editor/pictures/image_sample_overlay.h"
#include "editor/services.h"
#include "editor/velmora/cards.h"
#include "editor/velmora/velmora_samples.h"
#include "instrument/core/state/made_samples.h"
#include "instrument/core/state/media_links.h"
#include "instrument/core/state/sample_files.h"
#include "instrument/core/velmora.h"
#include "instrument/synth/velmora_dsp.h"
#include "support/worker_queue.h"

namespace editor {
namespace {

// Pictures that become samples: how their editor is opened, and what comes of it.
class VelmoraPictures final : public PictureServices {
 public:
  explicit VelmoraPictures(const CardMaking& making)
      : mVelmora(making.velmora),
        mCards(making.services.cards),
        mSamples(*static_cast<VelmoraSamples*>(making.services.samples)) {
    // This callback and the listener below hold a bare `this`, so they must not be called once
    // this object is gone.
    mSamples.openPicture = [this](int block, const std::string& path) {
      mImported = path;
      mCards.Open(CardId::kPicture, block);
    };
    making.services.notices.Listen([this](IEditorLink::Notice notice, int block) {
      // What was to be made of the picture was meant for the old sound.
      if (notice == IEditorLink::kNewSound || notice == IEditorLink::kDefaults)
        mCards.Close(CardId::kPicture);
      // No path is left in mImported here, so TargetOf falls back to the block's own picture.
      if (notice == IEditorLink::kEditImage) mCards.Open(CardId::kPicture, block);
    });
  }

  // The stop is requested before mWorker is destroyed, so a running job can still notice it.
  ~VelmoraPictures() override { StopImport(); }

  // A new picture, or the block's own as it was left.
  Target TargetOf(int block) override {
    // Has to be read before the next line empties mImported. Import passes it on to
    // TakeMadeSample.
    mIsOwn = mImported.empty();
    if (!mImported.empty()) return {.picture = std::exchange(mImported, {})};
    const BlockSample& sample = mVelmora.Block(block).mSample;
    // A link brings back the editor's parameters and turn as well; without one only the picture's
    // path is known.
    const auto link = FindImageOfSample(sample.samplePath, *mVelmora.mFolders);
    if (!link) return {.picture = sample.imagePath};
    return {link->path, link->parameters, link->turn};
  }
  double SampleRate() const override { return mVelmora.SampleRate(); }
  void Play(const std::vector<float>& samples, double sampleRate) override {
    mVelmora.PlayPreview(samples, 1, sampleRate, 0, 1);
  }
  void Stop() override {
    if (mVelmora.IsPreviewPlaying()) mVelmora.StopPreview();
  }
  int PlayPlace() const override { return mVelmora.GetPreviewPlayPos(); }

  void Import(int block, std::shared_ptr<const PictureWorker::Sound> sound) override {
    StopImport();
    mImport = std::make_shared<Making>();
    mImport->block = block;
    // Copied now, since TargetOf may change mIsOwn for another picture before this job has ended.
    mImport->isOwn = mIsOwn;
    // The job holds its own share of Making, so StopImport can let go of mImport while the job
    // still writes to it.
    const auto make = [making = mImport, sound = std::move(sound), &folders = *mVelmora.mFolders] {
      if (!IsJobStopped()) making->made = KeepPictureSound(*sound, folders);
      // If the stop came while the file was being written, nobody will fetch the result, so the
      // file is removed again.
      if (IsJobStopped() && !making->made.path.empty()) RemoveSample(making->made.path);
      // Set last: once it is true, Imported reads `made` without a lock.
      making->hasEnded = true;
    };
    mWorker.Post(make, mImport->stop.get_token());
  }
  std::optional<std::string> Imported() override {
    if (!mImport || !mImport->hasEnded) return std::nullopt;
    // Moving it out makes the result come once; the next call gives nullopt again. An empty string
    // stands for success, any other text for the error.
    const std::shared_ptr<Making> import = std::move(mImport);
    if (import->made.path.empty()) return import->made.error;
    mSamples.TakeMadeSample(import->block, import->made.path, import->isOwn);
    return "";
  }
  void StopImport() override {
    if (mImport) std::exchange(mImport, nullptr)->stop.request_stop();
  }

 private:
  Velmora& mVelmora;
  CardStack& mCards;
  VelmoraSamples& mSamples;
  std::string mImported;  // a picture that the card is opened for
  bool mIsOwn = false;    // it is opened for that of the block
  struct Making {
    int block = 0;
    bool isOwn = false;
    MadeSample made;
    std::stop_source stop;
    std::atomic<bool> hasEnded{false};
  };
  std::shared_ptr<Making> mImport;
  WorkerQueue mWorker{"picture import"};  // ends before all else
};

}  // namespace

MadeCard MakePicturesCard(const CardMaking& making) {
  // The overlay gets only a reference, so the shared pointer is handed over along with it to keep
  // the services alive.
  const auto pictures = std::make_shared<VelmoraPictures>(making);
  return {new ImageSampleOverlay(making.services.host, *pictures), pictures};
}

}  // namespace editor
