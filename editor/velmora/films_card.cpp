/*
 * Lets the film panel work on the instrument: it answers the panel's questions about blocks,
 * tracks, waves and takes from Velmora's state, and passes edits and messages on. Follow ties the
 * other direction: notices and the moments of trying samples open, close or restore the panel
 * through the card stack. Follow must run before any dialog or notice, since those use the panel
 * it stores. The maker returns the panel together with these services.
 */
#include <algorithm>
#include <optional>
#include <string>
#include <utility>

#include "editor/films/video_sample_overlay.h"
#include "editor/services.h"
#include "editor/velmora/cards.h"
#include "editor/velmora/velmora_samples.h"
#include "instrument/core/audio/engine_view.h"
#include "instrument/core/films.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/core/state/data_folders.h"
#include "instrument/core/state/media_links.h"
#include "instrument/core/state/sample_desk.h"
#include "instrument/core/state/sound_details.h"
#include "instrument/core/state/sound_record.h"
#include "instrument/core/velmora.h"
#include "instrument/synth/velmora_dsp.h"

namespace editor {
namespace {

// Films as the instrument has them, and when their panel comes and goes by itself.
class VelmoraFilms final : public FilmServices {
 public:
  explicit VelmoraFilms(const CardMaking& making) : mVelmora(making.velmora), mCards(making.services.cards) {}

  void Follow(VideoSampleOverlay& panel, const Services& services) {
    mPanel = &panel;
    services.notices.Listen([this](IEditorLink::Notice notice, int block) { OnNotice(notice, block); });
    // The function assigned here replaces one that was set before, so one listener at a time hears
    // of samples.
    static_cast<VelmoraSamples*>(services.samples)->onSample =
        [this](int block, VelmoraSamples::Moment moment) { OnSample(block, moment); };
  }

  // --- A block
  bool IsOn(int block) const override { return mVelmora.BlockSwitch(block, BlockParam::kOscOn); }
  bool PlaysSample(int block) const override {
    return mVelmora.BlockValue(block, BlockParam::kWaveform) == kSampleWave;
  }
  FilmFollower::Film FilmOf(int block) const override {
    if (!mVelmora.Samples().HasSampleVideo(block)) return {};
    const SampleSource& sample = mVelmora.Block(block).mSample;
    return {.path = sample.videoPath, .start = sample.videoStart, .end = sample.videoEnd};
  }
  double PlaceOf(int block) const override { return FilmPlace(mVelmora, block); }
  PlayMode ModeOf(int block) const override {
    return {mVelmora.BlockValue(block, BlockParam::kSampleLoop) != 0,
            mVelmora.BlockSwitch(block, BlockParam::kSamplePingPong),
            mVelmora.BlockSwitch(block, BlockParam::kSampleReverse)};
  }
  Picture PictureOf(int block) const override {
    if (!mVelmora.Samples().HasSampleImage(block)) return {};
    const SampleSource& sample = mVelmora.Block(block).mSample;
    return {sample.imagePath, sample.samplePath};
  }
  PictureLook LookOf(int block) const override {
    PictureLook look;
    // The look is stored with the link between picture and sample, so it is found by the sample's
    // path; without a link the defaults stay.
    if (const auto link = FindImageOfSample(mVelmora.Block(block).mSample.samplePath, *mVelmora.mFolders))
      look = {link->parameters, link->turn};
    return look;
  }
  void EditPicture(int block) override { mVelmora.Samples().ReEditImageSample(block); }

  // --- All that sounds
  std::vector<Track> Tracks() const override {
    std::vector<Track> tracks;
    for (const auto& track : mVelmora.Song().GetSynthAudioTracks())
      tracks.push_back({track.index, track.name});
    return tracks;
  }
  // The leading `::` is needed: inside the class this method's own name hides the free function.
  void ShowWaves(uint32_t blocks, uint32_t tracks) override { ::ShowWaves(mVelmora, blocks, tracks); }
  const VideoSynthWaves& Waves() const override { return mVelmora.View().waves; }
  float SpeedOf(int source) const override { return mVelmora.mDetails->videoSpeeds[source]; }
  void SetSpeed(int source, float speed) override {
    // Speeds are read from the details in use, but written through EditSound into the record of
    // the sound.
    mVelmora.EditSound([=](SoundRecord& sound) { sound.details.videoSpeeds[source] = speed; });
  }
  double SampleRate() const override { return mVelmora.SampleRate(); }
  int BufferFrames() const override { return mVelmora.BlockSize(); }

  // --- Takes
  bool BeginTake(int block) override { return mVelmora.BeginLiveVideoAudioCapture(block); }
  void EndTake() override { mVelmora.EndLiveVideoAudioCapture(); }
  void DrainTake(std::vector<float>& samples, std::vector<float>& places) override {
    // No limit on the count, so one call asks for everything there is.
    constexpr size_t kAll = SIZE_MAX;
    mVelmora.DrainLiveVideoAudio(samples, kAll, &places);
  }
  std::filesystem::path TakeFolder() const override { return mVelmora.mFolders->root / "Temp"; }
  void Tell(const std::string& text) override { mVelmora.Tell("Video Export", text); }
  void Ask(const std::string& question, std::function<void(bool yes)> then) override {
    mPanel->Graphics()->ShowMessageBox(
        question.c_str(), "Export Video", kMB_YESNO,
        [then = std::move(then)](EMsgBoxResult result) { then(result == kYES); });
  }
  void AskWhereToSave(const std::string& name, const std::string& ending,
                      std::function<void(const std::filesystem::path& target)> then) override {
    mPanel->Graphics()->PromptForFile(
        name, mVelmora.mFolders->recorded, EFileAction::Save, ending.c_str(),
        [then = std::move(then)](const std::string& path, const std::string&) { then(path); });
  }

 private:
  void Show(int block) { mCards.Open(CardId::kFilms, block); }

  void OnNotice(IEditorLink::Notice notice, int block) {
    if (notice == IEditorLink::kNewSound || notice == IEditorLink::kDefaults) {
      mPanel->EndTake();  // even if the new sound has the same film
      mCards.Close(CardId::kFilms);
    }
    if (notice == IEditorLink::kOpenVideo) Show(block);
  }

  // What rests under the pointer is seen as well as heard. Afterwards the panel is as it was before.
  void OnSample(int block, VelmoraSamples::Moment moment) {
    using Moment = VelmoraSamples::Moment;
    // Only the first try records the panel; later ones would record what a try had opened itself.
    if (moment == Moment::kTried && !mBefore)
      mBefore = Before{mCards.IsOpen(CardId::kFilms), mPanel->ShownBlock()};
    // Any other moment takes the record out and clears it, so the next round of tries starts
    // afresh.
    const std::optional<Before> before =
        moment == Moment::kTried ? mBefore : std::exchange(mBefore, std::nullopt);
    const Before now{mCards.IsOpen(CardId::kFilms), mPanel->ShownBlock()};
    // A panel that was open without a block is left alone. While samples are tried the record
    // decides this, not the present state.
    if ((before ? *before : now).IsSynth()) return;
    if (moment == Moment::kLeft) {
      // Without a record no try has changed the panel, so there is nothing to put back.
      if (before) {
        if (before->isOpen) {
          Show(before->block);
        } else {
          mCards.Close(CardId::kFilms);
        }
      }
    } else if (mVelmora.Samples().HasSampleVideo(block) ||
               (moment == Moment::kTried && mVelmora.Samples().HasSampleImage(block))) {
      // A picture opens the panel only while it is tried, a film at other moments too.
      Show(block);
    } else if (moment == Moment::kTried || now.block == block) {
      // Trying a sample with neither closes the panel. At other moments it closes only if it shows
      // this very block: when block 2 has no film, a panel on block 5 stays open.
      mCards.Close(CardId::kFilms);
    }
  }

  struct Before {
    bool isOpen = false;
    int block = -1;
    bool IsSynth() const { return isOpen && block < 0; }
  };

  Velmora& mVelmora;
  CardStack& mCards;
  VideoSampleOverlay* mPanel = nullptr;
  std::optional<Before> mBefore;  // a menu began to try samples
};

}  // namespace

MadeCard MakeFilmsCard(const CardMaking& making) {
  const auto films = std::make_shared<VelmoraFilms>(making);
  auto* panel = new VideoSampleOverlay(making.services.host, *films);
  films->Follow(*panel, making.services);
  // The listeners set by Follow hold a bare pointer to the services; the card gets shared
  // ownership, so they live on after this function.
  return {panel, films};
}

}  // namespace editor
