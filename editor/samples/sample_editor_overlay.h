#pragma once

#include "blocks/services/services.h"
#include "blocks/waves/sample_marks.h"
#include "editor/samples/sample_card.h"
#include "editor/samples/sample_editor_places.h"
#include "editor/samples/sample_services.h"

namespace editor {

// How a block plays its sample: where notes begin, the loop with its fades, and which way it runs. All of it
// are parameters, so it is heard while it is pulled. A drag is one undo step, and so is a button.
class SampleEditorOverlay final : public SampleCard {
 public:
  SampleEditorOverlay(const blocks::Services& services, SampleEditorServices& own);

  void OnOpen(int block) override;
  void FinishEdits() override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  std::string HintAt(float x, float y) const override;
  int TakesLink(float x, float y) const override;

 private:
  using Marks = blocks::SampleMarks;
  // What lies under the pointer, other than buttons. The marks come first, in their own order.
  enum Spot { kStart, kLoopStart, kLoopEnd, kLoopShift, kRandom, kFadeIn, kFadeOut, kRegion, kNothing };
  // All that the picture depends on.
  struct Shown {
    Marks marks;
    double pulseWidth = 0.5, random = 0, fadeIn = 0, fadeOut = 0;
    int loopMode = 0, fadeInCurve = 0, fadeOutCurve = 0;
    bool pingPong = false, zeroSnap = false, resamples = true;
    std::shared_ptr<const SampleBuffer> sample;
    SampleLoop loop;  // that plays, or would

    bool operator==(const Shown& other) const;
  };

  void LayOut() override;
  void Watch() override;
  bool Press(float x, float y, const IMouseMod& mod) override;
  void Pull(float x, float dX, float dY, const IMouseMod& mod) override;
  std::vector<double> PlayPlaces() const override;
  std::vector<controls::CardButton> Buttons() override;

  // --- Parameters of the block
  double Value(int param) const;
  bool IsOn(int param) const { return Value(param) >= 0.5; }
  void Send(int param, double value);
  void Hold(std::initializer_list<int> params);  // until FinishEdits; all changes are one step
  void Change(int param, double value);          // a step of its own
  Shown Now() const;

  // --- Places
  double PlaceOf(Marks::Mark mark) const { return mShown.marks.Shown(mShown.marks.PlaceOf(mark)); }
  float XOf(Marks::Mark mark) const { return mView.XOf(PlaceOf(mark)); }
  float DropOf(Marks::Mark mark) const;
  IRECT Handle(Spot fader) const;  // of a fade, or of the random start
  IRECT MarkBox(Marks::Mark mark) const;
  Spot SpotAt(float x, float y) const;

  void TurnLoop();
  void Grab(Spot mark);
  double Snapped(double place) const;
  void MoveLoop(double start);

  // --- Picture
  void PaintPage(IGraphics& g) override;
  void PaintSample(IGraphics& g);
  void PaintRanges(IGraphics& g) const;
  void PaintFade(IGraphics& g, bool fadesOut) const;
  void PaintMark(IGraphics& g, Marks::Mark mark) const;
  void PaintFader(IGraphics& g, Spot fader) const;
  void PaintLoopHandle(IGraphics& g) const;
  void PaintCurvePanel(IGraphics& g) const;
  bool IsLit(Spot spot) const { return mHeld == spot || (mHeld == kNothing && mHovered == spot); }

  const blocks::WaveServices& mWaves;
  SampleEditorServices& mOwn;
  int mBlock = 0;
  Shown mShown;
  SampleEditorPlaces mPlaces{{}, false};
  Spot mHovered = kNothing, mHeld = kNothing;
  std::vector<int> mHeldParams;
  double mValue = 0, mLength = 0;  // what the hand holds, also beyond its limits; of the loop that it moves
};

}  // namespace editor
