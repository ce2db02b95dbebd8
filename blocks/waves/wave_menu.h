#pragma once

#include "blocks/services/services.h"
#include "controls/control.h"
#include "framework/graphics/popup_menu.h"

namespace blocks {

using namespace controls;

// All waves that an oscillator or an LFO plays, each with its value as its tag.
void AddWaves(IPopupMenu& menu, const IParam& waves, bool ofLfo);
// What a choice among them brings besides the value: a sample that is still being read is wanted no more, and
// a wave to draw opens its editor. `lfo` is -1 for the oscillator.
void OnWaveChosen(SampleServices* samples, CardStack& cards, int block, int lfo, int wave);

// Lies over the display of a wave. A click offers all waves, and the sounds in the user's folders. What the
// pointer rests on can be heard and seen at once; leaving without a choice brings everything back.
class WaveformMenu final : public Control {
 public:
  // Of the oscillator, or of an LFO, which plays no samples.
  WaveformMenu(const Services& services, const IRECT& box, int block, int lfo = -1);
  void Paint(IGraphics& g, const IRECT& box) override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnDrop(const char* path) override {
    if (mSamples) mSamples->ImportSample(mBlock, path);
  }
  void OnDropMultiple(const std::vector<const char*>& paths) override { OnDrop(paths.front()); }

  void OnPopupMenuPreview(IPopupMenu* menu, int valIdx) override;
  void OnPopupMenuSelection(IPopupMenu* menu, int valIdx) override;
  std::string HintAt(float, float) const override { return mHint; }
  bool IsWaveformMenu() const override { return true; }

 private:
  void ChooseWave(int wave);
  void Run(int action, const std::string& subject);
  void AskToDelete(const std::string& title, const std::string& text, std::vector<std::string> samples);

  CardStack& mCards;
  const WaveServices& mWaves;
  SampleServices* const mSamples;  // null: there are none to choose from
  const char* const mHint;
  const int mBlock, mLfo;
  IPopupMenu mMenu;
  double mBefore = 0;  // the value when the menu opened
};

}  // namespace blocks
