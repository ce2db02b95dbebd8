#pragma once

#include <vector>

#include "controls/card.h"
#include "controls/card_buttons.h"
#include "editor/samples/sample_view.h"
#include "framework/graphics/scroll_view.h"

namespace editor {

// What the cards that show a sound have in common: the view of it with its gestures, lines that move with the
// notes, and a page that scrolls where the window is too low for it.
class SampleCard : public controls::Card {
 public:
  SampleCard(controls::Host& host, float leastHeight);

  void OnClose() override { FinishEdits(); }
  void FinishEdits() override;  // also lets go of the scroll bar

  void OnAttached() override;
  void OnResize() final;
  bool IsDirty() final;
  bool IsOpaque() const final { return true; }
  void OnMouseDown(float x, float y, const IMouseMod& mod) final;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) final;
  void OnMouseUp(float, float, const IMouseMod&) final { FinishEdits(); }
  void OnTouchCancelled(float, float, const IMouseMod&) final { FinishEdits(); }
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float d) final;
  bool OnGesture(const IGestureInfo& info) final;
  bool GetWantsGestures() const final { return true; }

  const SampleView& View() const { return mView; }

 protected:
  // Everything lies on the page: at least as high as can be read, and moved by what is scrolled.
  IRECT Page() const;
  virtual void LayOut() = 0;
  virtual bool Press(float x, float y, const IMouseMod& mod) = 0;  // false: nothing is there
  virtual void Pull(float x, float dX, float dY, const IMouseMod& mod) = 0;
  // Before each frame while it is open: whatever has changed asks for a redraw.
  virtual void Watch() = 0;
  virtual std::vector<double> PlayPlaces() const = 0;  // where notes are in the sound
  virtual void PaintPage(IGraphics& g) = 0;
  virtual std::vector<controls::CardButton> Buttons() = 0;
  void DrawPlayLines(IGraphics& g) const;

  SampleView mView;
  controls::CardButtons mButtons{*this, [this] { return Buttons(); }};

 private:
  void PaintContent(IGraphics& g, const IRECT& content) final;

  const float mLeastHeight;
  ScrollView mPage;
  std::vector<double> mPlaying;
};

}  // namespace editor
