#pragma once

#include <functional>
#include <vector>

#include "blocks/canvas/canvas_view.h"
#include "blocks/layout/row.h"
#include "blocks/layout/tags.h"
#include "controls/control.h"
#include "framework/graphics/scroll_pane.h"
#include "framework/graphics/scroll_view.h"

namespace blocks {

using namespace controls;

class CanvasMark;

// The canvas that the eight blocks lie on. It places its controls, and takes the pointer only where its
// strips are: a tab for each block at the lower edge, one for each section at the right one, and the thumbs
// over them.
class PluginScrollControl final : public Control {
 public:
  static constexpr int kTag = BlockTag::kCanvas;
  using ShowsPage = std::function<bool(int block, Page page)>;

  PluginScrollControl(Host& host, ShowsPage showsPage);

  // From the back to the front, before the first SetArea.
  void AddControl(Control& control, const IRECT& box, int block, int section, Page page);
  void SetTabs(Control* blocks, Control* sections);
  void SetArea(const IRECT& area);  // the window was laid out
  void PlaceControls();             // pages have changed
  const CanvasView& View() const { return mView; }
  bool IsOpenGround(float x, float y) const;

  void ToggleFocusGroup(int group);  // block * kSections + section
  void ClearFocusGroup();
  // Scroll there; while a section is zoomed, another one takes its place.
  void NavigateAndFocusOsc(int block);
  void NavigateAndFocusSection(int section);
  void ScrollBy(float dX, float dY);  // smoothly
  // Something is carried over the canvas, the end of a link say. Near an edge it brings what lies beyond.
  void Carry(float x, float y);
  void EndCarry();
  IRECT EdgeTowards(const Control& control) const;  // as Host has it

  // What was asked for, until somebody scrolls; then what is nearest to the canvas' corner.
  int CurrentBlock() const;
  // The tabs paint the thumb that lies on them.
  struct Thumb {
    IRECT box;
    bool lit = false;
    bool operator==(const Thumb&) const = default;
  };
  Thumb BlockThumbShown() const { return {BlockThumb(), mBlockThumbLit}; }
  Thumb SectionThumbShown() const { return {SectionThumb(), mSectionThumbLit}; }
  int CurrentSection() const;

  // Others paint: tabs and marks. As large as it is, it must never ask for a redraw, not even while it
  // glides.
  void Paint(IGraphics&, const IRECT&) override {}
  bool IsDirty() override { return false; }
  void OnAttached() override;
  bool Hits(const IRECT& box, float x, float y) const override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override;
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float d) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  std::string HintAt(float x, float y) const override;

 private:
  struct Managed {
    Control* control;
    IRECT box;
    int block, section;
    Page page;
  };
  // A press on a thumb, or with Alt, that doesn't move means the tab below it.
  struct Press {
    int block = -1, section = -1;
  };

  void PlaceMarks();
  void TouchMarks(float x, float y);
  IRECT CloseBox() const;
  IRECT BlockThumb() const { return mView.IsZoomed() ? IRECT{} : mScroll.Thumb(ScrollView::kX); }
  IRECT SectionThumb() const { return mView.IsZoomed() ? IRECT{} : mScroll.Thumb(ScrollView::kY); }
  IRECT ZoomThumb() const { return mView.IsZoomed() ? mZoomScroll.Thumb(ScrollView::kY) : IRECT{}; }
  int TabAt(const IRECT& strip, int count, float x, float y) const;  // -1: none
  ScrollView& Shown() { return mView.IsZoomed() ? mZoomScroll : mScroll; }
  void Measure();  // after any change of size or zoom
  void Glide();
  void OnGlide();
  void HoverAnew();
  void Focus(int group);

  ShowsPage mShowsPage;
  std::vector<Managed> mControls;
  CanvasView mView;
  ScrollView mScroll, mZoomScroll;  // of the blocks, and of the zoomed section
  ScrollPane mPane;
  Control *mBlockTabs = nullptr, *mSectionTabs = nullptr;
  CanvasMark *mZoomThumb = nullptr, *mCloseBox = nullptr;
  bool mBlockThumbLit = false, mSectionThumbLit = false;
  Press mPress;
  int mAskedBlock = -1, mAskedSection = -1;
};

}  // namespace blocks
