#include "editor/pictures/image_sample_overlay.h"
#include "editor/services.h"
#include "editor/velmora/cards.h"
#include "editor/velmora/velmora_samples.h"
#include "instrument/core/state/made_samples.h"
#include "instrument/core/state/media_links.h"
#include "instrument/core/velmora.h"
#include "instrument/synth/velmora_dsp.h"

namespace editor {
namespace {

// Pictures that become samples: how their editor is opened, and what comes of it.
class VelmoraPictures final : public PictureServices {
 public:
  explicit VelmoraPictures(const CardMaking& making)
      : mVelmora(making.velmora),
        mCards(making.services.cards),
        mSamples(*static_cast<VelmoraSamples*>(making.services.samples)) {
    mSamples.openPicture = [this](int block, const std::string& path) {
      mImported = path;
      mCards.Open(CardId::kPicture, block);
    };
    making.services.notices.Listen([this](IEditorLink::Notice notice, int block) {
      // What was to be made of the picture was meant for the old sound.
      if (notice == IEditorLink::kNewSound || notice == IEditorLink::kDefaults)
        mCards.Close(CardId::kPicture);
      if (notice == IEditorLink::kEditImage) mCards.Open(CardId::kPicture, block);
    });
  }

  // A new picture, or the block's own as it was left.
  Target TargetOf(int block) override {
    if (!mImported.empty()) return {.picture = std::exchange(mImported, {})};
    const BlockSample& sample = mVelmora.Block(block).mSample;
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

  std::string Import(int block, const PictureWorker::Sound& sound) override {
    const MadeSample made = KeepPictureSound(sound, *mVelmora.mFolders);
    if (made.path.empty()) return made.error;
    mSamples.TakeMadeSample(block, made.path);
    return "";
  }

 private:
  Velmora& mVelmora;
  CardStack& mCards;
  VelmoraSamples& mSamples;
  std::string mImported;  // a picture that the card is opened for
};

}  // namespace

MadeCard MakePicturesCard(const CardMaking& making) {
  const auto pictures = std::make_shared<VelmoraPictures>(making);
  return {new ImageSampleOverlay(making.services.host, *pictures), pictures};
}

}  // namespace editor
