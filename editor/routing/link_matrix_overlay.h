#pragma once

#include <optional>

#include "controls/card.h"
#include "controls/card_buttons.h"
#include "controls/macro_services.h"
#include "editor/routing/link_matrix_menu.h"
#include "framework/graphics/scroll_view.h"
#include "instrument/links/link_list.h"
#include "pedals/pedal_services.h"

namespace editor {

// Every link of the sound as a list: who moves what, how deeply, and how strongly just now.
class LinkMatrixOverlay final : public Card {
 public:
  LinkMatrixOverlay(Host& host, const MacroServices& macros, const pedals::PedalServices& pedals);

  bool IsDirty() override;
  void OnResize() override;
  void OnOpen(int subject) override;
  void OnClose() override { FinishEdits(); }
  void FinishEdits() override;
  bool OnKey(const IKeyPress& key) override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDblClick(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override { OnMouseUp(x, y, mod); }
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float d) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  void OnPopupMenuSelection(IPopupMenu* menu, int valIdx) override;
  std::string HintAt(float x, float y) const override;

 private:
  // Where everything lies.
  struct Places {
    IRECT card, title, done, list, footer;
    float line = 0;  // below the title
  };
  struct RowPlaces {
    IRECT source, fader, amount, destination, remove;
  };
  // The list from its top: for each kind of source a header, its links, and a button that adds one.
  struct Line {
    enum Kind { kHeader, kLink, kAdd } kind;
    int number;  // of the group or entry
    float top;
  };
  enum Part { kNothing, kOutside, kFader, kRemove, kLink, kThumb, kList };
  struct Spot {
    Part part = kNothing;
    int number = -1;  // of the entry

    bool operator==(const Spot&) const = default;
  };

  Places Lay() const;
  static RowPlaces LayRow(const IRECT& row);
  IRECT BoxOf(const Line& line) const;
  Spot SpotAt(float x, float y) const;  // other than buttons
  std::vector<CardButton> Buttons();
  void ReadLinks();
  void FollowSources();
  MacroNames Macros() const;
  void OpenAddMenu(const IRECT& anchor, int group);
  void Pull(float way, bool fine);

  void PaintContent(IGraphics& g, const IRECT& content) override;
  void PaintLink(IGraphics& g, const IRECT& row, int entry) const;

  const MacroServices& mMacros;
  const pedals::PedalServices& mPedals;
  std::vector<Link> mLinks;  // those that the list was made from
  MacroNames mNames;         // likewise
  std::vector<LinkEntry> mEntries;
  std::vector<float> mLive;  // what each source gives now, -1 to 1
  std::vector<Line> mLines;
  ScrollView mScroll;
  Spot mHovered;
  CardButtons mButtons{*this, [this] { return Buttons(); }};
  std::optional<Link> mPulled;  // with the amount between the steps
  double mBefore = 0;           // its amount when the pull began
  IPopupMenu mMenu;
  std::vector<Link> mChoices;  // of the menu
};

}  // namespace editor
