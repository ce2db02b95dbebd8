#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "controls/card.h"
#include "editor/routing/routing_part.h"
#include "framework/graphics/scroll_view.h"

namespace editor {

// "ROUTING MATRIX": the sound's architecture on one table. It frames its parts, scrolls and zooms them, and
// passes on what the hand does. [UI thread]
class RoutingMatrixOverlay final : public controls::Card, private RoutingTable {
 public:
  static constexpr float kLeastZoom = 0.6f, kMostZoom = 2.2f, kUsualZoom = 1.2f;

  // `hintOf` knows what help says of a parameter.
  RoutingMatrixOverlay(controls::Host& host, std::function<std::string(int param)> hintOf);

  // From top to bottom.
  template <class T>
  T& AddPart(std::unique_ptr<T> part) {
    T& added = *part;
    added.LieOn(*this);
    mParts.push_back({std::move(part)});
    return added;
  }
  RoutingPart& Part(size_t index) const { return *mParts[index].part; }
  float ShownZoom() const { return mZoom; }
  IRECT OnWindow(const IRECT& r) const override {
    return {r.L * mZoom, r.T * mZoom, r.R * mZoom, r.B * mZoom};
  }
  const ScrollView& View() const { return mView; }

  void OnOpen(int subject) override;
  void OnClose() override { mPinch.isOn = false; }
  void FinishEdits() override;
  bool OnKey(const IKeyPress& key) override;  // Escape ends a drag first
  std::string HintAt(float x, float y) const override;

  void OnAttached() override { Graphics()->AttachGestureRecognizer(EGestureType::Pinch); }
  void OnResize() override { Arrange(); }
  bool IsDirty() override;
  bool IsOpaque() const override { return true; }
  void PaintContent(IGraphics& g, const IRECT& content) override;

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDblClick(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override { FinishEdits(); }
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float d) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  bool OnGesture(const IGestureInfo& info) override;
  bool GetWantsGestures() const override { return !IsHidden(); }

  bool WantsPopupMenuPreview() const override { return true; }
  void OnPopupMenuPreview(IPopupMenu* menu, int valIdx) override;
  void OnPopupMenuPreviewCancel(int valIdx) override;
  void OnPopupMenuSelection(IPopupMenu* menu, int valIdx) override;

 private:
  struct Placed {
    std::unique_ptr<RoutingPart> part;
    IRECT box = {};  // with its title, in the part's units
    float width = 0;
  };

  void Redraw() override { SetDirty(false); }
  void Rearrange() override;
  void OpenMenu(IPopupMenu& menu, const IRECT& anchor) override;
  void BringIntoSight(const IRECT& box) override;
  IRECT OnContent(const IRECT& box) const;  // of a part, as the view counts
  IGraphics& Window() const override { return *Graphics(); }
  Plugin& Instrument() const override { return *Delegate(); }

  IRECT Viewport() const;
  IRECT FoldButton() const;
  void Arrange();     // measures, and places
  void PlaceParts();  // after each scrolling
  void ZoomTo(float zoom, float x, float y, float contentX, float contentY);
  void Glide();
  RoutingPointer At(float x, float y, float dX, float dY, const IMouseMod& mod) const;
  bool Press(float x, float y, const IMouseMod& mod, bool twice);
  void LetGo();

  const std::function<std::string(int param)> mHintOf;
  std::vector<Placed> mParts;
  ScrollView mView;
  float mZoom = kUsualZoom;
  RoutingPart *mHeld = nullptr, *mMenuOwner = nullptr;
  bool mIsOverFold = false;
  struct Pinch {
    bool isOn = false;
    float zoom = 1, x = 0, y = 0;  // at its beginning; the place of the content under the fingers
  } mPinch;
};

}  // namespace editor
