#pragma once

#include "controls/card.h"

namespace controls {

// Who this is: the logo, the version, and the way to more. A click anywhere else closes it.
class AboutOverlayControl final : public Card {
 public:
  struct Texts {
    std::string name;  // the version follows it
    std::string subtitle;
    std::string page;  // on the web, with https; empty: there is none to tell
  };
  AboutOverlayControl(Host& host, Texts texts) : Card(host), mTexts(std::move(texts)) {}

  std::string HintAt(float, float) const override { return "About: Click anywhere to close."; }
  void PaintContent(IGraphics& g, const IRECT& box) override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  void OnClose() override { PointAt(false); }

 private:
  IRECT Link() const;
  void PointAt(bool link);

  const Texts mTexts;
  bool mOnLink = false;
};

// In the browser. Without one it says where the page is.
void ShowPage(IGraphics& graphics, const std::string& page);

}  // namespace controls
