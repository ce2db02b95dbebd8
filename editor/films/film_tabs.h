#pragma once

#include <span>

#include "blocks/layout/row.h"
#include "instrument/synth/block_sample.h"

namespace editor {

using namespace blocks;

// Beside a block's wave, while it plays a sample that was made from a film or a picture: a tab that opens it.
class WaveformTab : public Control {
 public:
  WaveformTab(const Making& making, const char* letters, IColor accent);

  void Paint(IGraphics& g, const IRECT& box) override;
  bool Hits(const IRECT& box, float x, float y) const override {
    return IsThere() && Control::Hits(box, x, y);
  }
  bool IsDirty() override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override { Open(); }

 protected:
  virtual bool IsThere() const = 0;
  virtual void Open() = 0;
  enum class Light { kOff, kShown, kRecorded };  // what it opens is open
  virtual Light Now() const { return Light::kOff; }
  const BlockSample& Sample() const;

  const blocks::Services& mServices;
  const int mBlock;

 private:
  const char* const mLetters;
  const IColor mAccent;
  struct Look {
    bool isThere = false;
    Light light = Light::kOff;
    bool operator==(const Look&) const = default;
  } mLook;
};

class VideoWaveformTab final : public WaveformTab {
 public:
  explicit VideoWaveformTab(const Making& making);
  std::string HintAt(float, float) const override {
    return "Video: Open the video player overlay for this oscillator's loaded video.";
  }

 private:
  bool IsThere() const override;
  void Open() override;
  Light Now() const override;
};

// Where there is a film too, only that one has a tab.
class ImageWaveformTab final : public WaveformTab {
 public:
  explicit ImageWaveformTab(const Making& making);
  std::string HintAt(float, float) const override {
    return "Image: Open the Image-to-Sample editor for this oscillator's loaded image.";
  }

 private:
  bool IsThere() const override;
  void Open() override;
  Light Now() const override;
};

// To be added to the wave's section of each block.
std::span<const Row> FilmTabRows();

}  // namespace editor
