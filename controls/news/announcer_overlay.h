/*
 * Declares the card that shows what AnnouncerManager has fetched. Opening or the button starts a
 * fetch, the poll in IsDirty wraps what came, and PaintContent draws it from the stored lines.
 */
#pragma once

#include <memory>

#include "controls/card.h"
#include "framework/graphics/scroll_view.h"
#include "support/news/announcer_manager.h"

namespace controls {

// The news, as a text to scroll through.
class AnnouncerOverlay final : public Card {
 public:
  // With kOnlyByButton, opening shows what is there and asks nobody.
  enum Asks { kWhenOpened, kOnlyByButton };
  AnnouncerOverlay(Host& host, AnnouncerManager& news, Asks asks = kWhenOpened)
      : Card(host), mNews(news), mAsks(asks) {}

  void OnOpen(int subject) override;
  void OnResize() override;
  bool OnKey(const IKeyPress& key) override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  // A cancelled touch has to let go of the scroll as a lifted finger does, or it would stay held.
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override { OnMouseUp(x, y, mod); }
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float d) override;
  std::string HintAt(float x, float y) const override;
  bool IsDirty() override;
  void PaintContent(IGraphics& g, const IRECT& box) override;

 private:
  IRECT Panel() const;
  IRECT Bar() const;  // below and above the text
  IRECT CloseBox() const;
  IRECT RefreshButton() const;
  void Refresh();
  void Wrap();

  AnnouncerManager& mNews;
  const Asks mAsks;
  // Only its lifetime counts, not its value: callbacks hold it weakly and see by it whether the
  // overlay still exists.
  const std::shared_ptr<bool> mIsThere = std::make_shared<bool>(true);  // the answer may come later
  ScrollView mScroll;
  std::string mText;                // as it was wrapped
  std::vector<std::string> mLines;  // empty ones are lower
  // The pointer, unzoomed like the rectangles it is compared with.
  float mX = -1, mY = -1;
};

}  // namespace controls
