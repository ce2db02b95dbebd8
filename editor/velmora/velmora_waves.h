#pragma once

#include <optional>

#include "editor/services/notices.h"
#include "editor/services/wave_services.h"
#include "editor/velmora/sample_loader.h"
#include "instrument/core/state/loaded_sample.h"
#include "instrument/core/velmora.h"

namespace editor {

class VelmoraWaves final : public WaveServices {
 public:
  explicit VelmoraWaves(Velmora& velmora)
      : mVelmora(velmora), mLoader([&velmora](const std::string& path, std::string* problem) {
          return velmora.DecodeSampleFile(path, problem);
        }) {}
  void Follow(Notices& notices);
  void OnIdle();

  CustomWaveform DrawnWave(int block) const override;
  const std::vector<CustomWaveform::Point>& DrawnPoints(int block) const override;
  const BlockSample& Sample(int block) const override;
  std::vector<float> PlayPlaces(int block) const override;
  ShownCurve Curve(int block) const override;
  void EndCurve(int block) override { mVelmora.CancelOscPreview(block); }
  std::string StageText(int stage, double value) const override {
    return Velmora::FormatAdsrValue(stage, value);
  }
  int FilterOversampling() const override;
  bool IsFed(int block) const override;

  SampleLibrary Samples() const override { return ListSamples(*mVelmora.mFolders); }
  void BeginTrial(int block) override;
  void TrySample(const std::string& path) override;
  void PutSampleBack() override;
  void EndTrial() override;
  void ForgetChoice(int block) override { mLoader.Forget(block); }
  bool TakeSample(int block, const std::string& path) override;

  void ImportSample(int block, const std::string& path) override;
  void ExportSample(const std::string& path) override { mVelmora.ExportSampleFilePath(path); }
  void ExportAllSamples() override { mVelmora.ExportAllUserSamplesToZip(); }
  void DeleteSamples(const std::vector<std::string>& paths) override { mVelmora.DeleteSampleFiles(paths); }

 private:
  void Play(int block, const std::string& path);

  struct Trial {
    int block;
    Velmora::LoadedSample before;
    std::string path;  // that sounds in its place, empty for none
  };
  static constexpr int kTrial = kNumBlocks;  // after the blocks' own places

  Velmora& mVelmora;
  std::optional<Trial> mTrial;
  SampleLoader mLoader;
};

}  // namespace editor
