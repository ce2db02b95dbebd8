#pragma once

#include <optional>

#include "blocks/services/sample_services.h"
#include "editor/velmora/notices.h"
#include "editor/velmora/sample_loader.h"
#include "instrument/core/state/loaded_sample.h"
#include "instrument/core/state/made_samples.h"
#include "instrument/core/state/sample_desk.h"
#include "instrument/core/state/sample_files.h"
#include "instrument/core/velmora.h"

namespace editor {

class VelmoraSamples final : public blocks::SampleServices {
 public:
  explicit VelmoraSamples(Velmora& velmora)
      : mVelmora(velmora), mLoader([&velmora](const std::string& path, std::string* problem) {
          return velmora.Samples().DecodeSampleFile(path, problem);
        }) {
    velmora.Samples().Shelf().ReadAhead();
  }
  // A sample of the menu is tried, the old one is back, or the user has chosen one.
  enum class Moment { kTried, kLeft, kTaken };
  std::function<void(int block, Moment moment)> onSample;
  // An imported sound or film is cut there, before it becomes a sample.
  std::function<void(int block, const std::string& path)> openSound;
  // An imported picture becomes a sample there.
  std::function<void(int block, const std::string& path)> openPicture;

  void Follow(Notices& notices);
  void OnIdle();

  SampleLibrary Samples() const override { return mVelmora.Samples().Shelf().List(); }
  void BeginTrial(int block) override;
  void TrySample(const std::string& path) override;
  void PutSampleBack() override;
  void EndTrial() override;
  void ForgetChoice(int block) override { mLoader.Forget(block); }
  bool TakeSample(int block, const std::string& path) override;
  // One that was made for the block. Whoever brings something wants to hear it: it goes on. The loop stays
  // when it is a new version of what the block plays.
  void TakeMadeSample(int block, const std::string& path, bool isNewVersion = false);

  void ImportSample(int block, const std::string& path) override;
  void ExportSample(const std::string& path) override { mVelmora.ExportSampleFilePath(path); }
  void ExportAllSamples() override { mVelmora.ExportAllUserSamplesToZip(); }
  std::vector<std::string> SamplesIn(const std::string& folder) const override {
    return ::SamplesIn(folder, *mVelmora.mFolders);
  }
  bool HaveOwnFilms(const std::vector<std::string>& samples) const override {
    return !FilmsCroppedFor(samples, *mVelmora.mFolders).empty();
  }
  bool AreInSong(const std::vector<std::string>& samples) const override;
  void DeleteSamples(const std::vector<std::string>& paths) override {
    mVelmora.Samples().DeleteSampleFiles(paths);
  }

 private:
  void Play(int block, const std::string& path);
  void Set(int block, int param, double value);
  void ResetLoop(int block);
  void Tell(int block, Moment moment) const {
    if (onSample) onSample(block, moment);
  }

  struct Trial {
    int block;
    LoadedSample before;
    std::string path;  // that sounds in its place, empty for none
  };
  static constexpr int kTrial = kNumBlocks;  // after the blocks' own places

  Velmora& mVelmora;
  std::optional<Trial> mTrial;
  SampleLoader mLoader;
};

}  // namespace editor
