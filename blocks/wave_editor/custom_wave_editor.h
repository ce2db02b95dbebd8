#pragma once

#include <random>

#include "blocks/services/services.h"
#include "blocks/wave_editor/wave_edits.h"
#include "controls/card.h"
#include "controls/card_buttons.h"
#include "framework/graphics/scroll_view.h"

namespace blocks {

using namespace controls;

// Draws the wave of an oscillator or an LFO, and lets it be heard while it is drawn. Each stroke is one undo
// step.
class CustomWaveEditor final : public Card {
 public:
  explicit CustomWaveEditor(const Services& services);

  void OnOpen(int subject) override;  // WaveSubject
  bool IsHeard() const;               // its oscillator or LFO still plays a drawn wave
  void OnClose() override { FinishEdits(); }
  void FinishEdits() override;
  bool OnKey(const IKeyPress& key) override;  // Escape puts back what the hand has changed

  void PaintContent(IGraphics& g, const IRECT& content) override;
  bool IsDirty() override;
  void OnResize() override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnMouseDblClick(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float, float, const IMouseMod&) override { FinishEdits(); }
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float d) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  bool OnGesture(const IGestureInfo& info) override;
  bool GetWantsGestures() const override { return true; }
  std::string HintAt(float x, float y) const override;

 private:
  enum Button {
    kPencil,
    kLine,
    kBezier,
    kSnap,
    kNoise,
    kAmount,
    kZoomOut,
    kZoomIn,
    kWhole,
    kReset,
    kDone,
    kButtons
  };
  // What lies under the pointer, other than buttons: a point, or the handle of a way's bend.
  struct Spot {
    int point = -1, handle = -1;

    bool operator==(const Spot&) const = default;
  };
  // What the hand is doing.
  enum class Hand { kNothing, kClicks, kDraws, kPullsLine, kMovesPoint, kBends, kTurnsAmount, kScrolls };

  IRECT ButtonBox(Button button) const;
  IRECT Plot() const;
  IRECT Inner() const;  // of the plot: a cycle at full height
  WavePlaceXY PlaceAt(float x, float y) const;
  float XOf(double x) const;
  float YOf(double y) const;
  WavePlaceXY SnappedBy(const WavePlaceXY& place, const IMouseMod& mod) const;
  double Roughened(double y);
  Spot SpotAt(float x, float y) const;
  void Zoom(double factor, float x, float y);

  std::vector<CardButton> Buttons();
  void Press(Button button);
  void PressPlot(float x, float y, const IMouseMod& mod, const Spot& spot);
  void Begin(Hand hand);                           // an edit of the wave
  void Changed();                                  // its points
  void TakePoints();                               // as they are in the sound
  void Edit(const std::function<void()>& change);  // an edit of its own
  bool IsOn(Button button) const;

  void PaintGrid(IGraphics& g) const;
  void PaintWave(IGraphics& g);
  void PaintHandles(IGraphics& g) const;

  WaveServices& mWaves;
  int mBlock = 0, mWave = 0;
  WavePoints mPoints;        // as the hand has them
  CustomWaveform mShape;     // the same, to be drawn
  WavePoints mPointsBefore;  // the stroke that is being drawn
  bool mToBeSent = false, mEditing = false;

  Button mTool = kBezier;
  bool mSnaps = true, mRoughens = false;
  double mAmount = 0.1;
  std::minstd_rand mRandom;

  ScrollView mView;
  double mZoom = 1, mPinchZoom = 1;
  CardButtons mButtons{*this, [this] { return Buttons(); }};
  Spot mHovered, mPressed;
  Hand mHand = Hand::kNothing;
  float mPressX = 0, mPressY = 0, mWay = 0;
  IMouseMod mPressMod;
  WavePlaceXY mFrom;  // of a line, or where a point would be without the grid
  WavePlaceXY mTo;
  double mBefore = 0;  // the bend or amount when the press began
};

// After an undo, or with another sound: closes the editor of a wave that isn't played any more.
void CloseUnheardWave(CardStack& cards);

}  // namespace blocks
