/*
 * Shows the links of the sound as a scrolling list on a card and lets the hand change them.
 * IsDirty drives the whole: it has ReadLinks rebuild entries and lines when links or macro names
 * have changed, then moves the scrolling on and lets FollowSources mark the dots that have moved.
 * Lay, BoxOf and LayRow compute all places afresh from the card's box and the scroll position, and
 * both painting and SpotAt use them, so what is seen and what is hit agree. Edits go to the host
 * and come back through ReadLinks. A pull on a fader is bracketed by BeginLinkEdit and
 * EndLinkEdit.
 */
#include "editor/routing/link_matrix_overlay.h"

#include <cmath>

#include "controls/text.h"

namespace editor {
namespace {

// A group's index in kGroups is the number that header and add lines carry.
struct Group {
  LinkSource::Kind kind;
  const char* title;
  const char* hint;  // of the button that adds one
};
// In the order in which ListLinks has them.
constexpr Group kGroups[] = {
    {LinkSource::kMacro, "MACRO LINKS",
     "Add Macro Link: Choose a Macro and assign it to modulate an oscillator or global parameter."},
    {LinkSource::kLfo, "LFO LINKS",
     "Add LFO Link: Choose an LFO and assign it to modulate an oscillator parameter, macro, or global "
     "parameter."},
    {LinkSource::kArp, "ARP LINKS",
     "Add ARP Link: Choose a lane of an arpeggiator and assign it to modulate a parameter."},
    {LinkSource::kPerformance, "PERFORMANCE LINKS",
     "Add Performance Link: Connect Pitch Bend, Mod Wheel, Velocity, Aftertouch, Keytrack, Flip Flop, "
     "Breath, or "
     "OSC 1-8 to a parameter."}};
constexpr int kGroupCount = static_cast<int>(std::size(kGroups));

// Steps from one line of the list to the next. BoxOf draws lower boxes, for instance 34 of the 38
// of a link, and the rest is the gap between them.
constexpr float kHeader = 28, kRow = 38, kAddRow = 32, kEnds = 8;
constexpr double kLeast = 0.01;  // a pull never removes a link
constexpr IColor kBehind{205, 5, 7, 14};

int GroupOf(const LinkEntry& entry) {
  for (int group = 0; group < kGroupCount; ++group) {
    if (kGroups[group].kind == entry.link.source.kind) return group;
  }
  // An entry whose kind is in no group gets no line in the list.
  return -1;
}

}  // namespace

LinkMatrixOverlay::LinkMatrixOverlay(Host& host, const MacroServices& macros,
                                     const pedals::PedalServices& pedals)
    : Card(host), mMacros(macros), mPedals(pedals) {
  // Double clicks have to arrive in OnMouseDblClick, which sets a fader to its full amount.
  SetDblAsSingleClick(false);
}

// --- Where things lie

LinkMatrixOverlay::Places LinkMatrixOverlay::Lay() const {
  const IRECT box = Box();
  // A margin of 10 stays on each side until the card reaches its largest size: a box of 1000 by
  // 700 gives 860 by 620, one 400 wide gives 380. The lower limit of 1 keeps the size positive in
  // a tiny window.
  const IRECT card = IRECT::Around(box.MidX(), box.MidY(), std::clamp(box.W() - 20, 1.f, 860.f),
                                   std::clamp(box.H() - 20, 1.f, 620.f));
  Places places{.card = card, .line = card.T + std::min(card.H(), 45.f)};
  // The button takes 0.22 of the width within its limits, 66 for a card 300 wide. The footer
  // starts 26 above the lower edge but not above the line under the title, however low the card
  // is.
  const float done = std::clamp(0.22f * card.W(), 48.f, 74.f), footer = std::max(card.B - 26, places.line);
  places.done = {card.R - done - 12, card.T + 7, card.R - 12, card.T + 35};
  places.title = {card.L + 16, card.T + 6, places.done.L - 8, card.T + 38};
  places.footer = {card.L + 18, footer, card.R - 18, card.B - 2};
  // The list begins at line + 8 and ends no higher than line + 9, so its height stays at least 1.
  places.list = {card.L + 14, places.line + 8, card.R - 14, std::max(footer - 4, places.line + 9)};
  return places;
}

// Turns a line's place in the list into one on the card by taking off the scroll position. The
// right side leaves 14 free, more than the left, as room for the scroll thumb.
IRECT LinkMatrixOverlay::BoxOf(const Line& line) const {
  const IRECT& list = mScroll.Area();
  const float top = list.T + line.top - mScroll.Y(), left = list.L + 4, right = list.R - 14;
  if (line.kind == Line::kHeader) return {left, top, right, top + 24};
  if (line.kind == Line::kLink) return {left, top, right, top + 34};
  return IRECT::Around((left + right) / 2, top + 13.5f, std::clamp(0.28f * (right - left), 92.f, 150.f), 23);
}

// Shares out a row from the left: source, fader and amount first, while the destination gets what
// remains before the cross. In a row 600 wide the source ends at 144, the fader runs from 152 to
// 302, the amount from 306 to 354, the destination from 362 to 572 and the cross from 576 to 598.
LinkMatrixOverlay::RowPlaces LinkMatrixOverlay::LayRow(const IRECT& row) {
  RowPlaces places;
  places.source = {row.L + 9, row.T, row.L + std::max(0.24f * row.W(), 58.f), row.B};
  const float left = places.source.R + 8, right = left + std::max(0.25f * row.W(), 54.f);
  places.fader = {left, row.MidY() - 6, right, row.MidY() + 6};
  places.remove = {row.R - 24, row.T + 5, row.R - 2, row.B - 5};
  places.amount = {right + 4, row.T, right + 52, row.B};
  places.destination = {places.amount.R + 8, row.T, row.R - 28, row.B};
  return places;
}

// Expects unzoomed coordinates. The order of the tests decides where areas overlap: the thumb wins
// over the list beneath it, and the list is tested before its lines, so that a row scrolled out of
// it can't be hit.
LinkMatrixOverlay::Spot LinkMatrixOverlay::SpotAt(float x, float y) const {
  const Places places = Lay();
  if (!places.card.Contains(x, y)) return {kOutside};
  if (mScroll.Thumb(ScrollView::kY).Grown(3).Contains(x, y)) return {kThumb};
  if (!places.list.Contains(x, y)) return {};
  for (const Line& line : mLines) {
    const IRECT box = BoxOf(line);
    if (line.kind != Line::kLink || !box.Contains(x, y)) continue;
    const RowPlaces row = LayRow(box);
    if (row.remove.Contains(x, y)) return {kRemove, line.number};
    // The fader is only 12 high, so 6 more on each side count as part of it. The rest of the row
    // is kLink, which scrolls when dragged.
    return {row.fader.Grown(6).Contains(x, y) ? kFader : kLink, line.number};
  }
  return {kList};
}

void LinkMatrixOverlay::OnResize() {
  // May be called before there are graphics; the pixel scale below can't be had then.
  if (!Graphics()) return;
  KeepReadable();
  // The last line is an add button, since ReadLinks closes each group with one; hence its height
  // is what follows the last top. Without links this gives 216 + 32 + 8 = 256.
  const float height = mLines.empty() ? 0 : mLines.back().top + kAddRow + kEnds;
  const IRECT list = Lay().list;
  mScroll.SetArea(list, list.W(), height, Graphics()->GetBackingPixelScale() * Zoom());
}

void LinkMatrixOverlay::OnOpen(int) {
  mScroll.JumpTo(0, 0);
}

// --- What is shown

MacroNames LinkMatrixOverlay::Macros() const {
  MacroNames names;
  for (size_t i = 0; i < names.size(); ++i) names[i] = mMacros.MacroName(static_cast<int>(i));
  return names;
}

// Rebuilds the list when it no longer matches the host. The names count too, because the entries
// are made with them.
void LinkMatrixOverlay::ReadLinks() {
  MacroNames names = Macros();
  // The test for empty lines lets the first call through even when there are no links: headers and
  // add buttons are needed all the same.
  if (!mLines.empty() && mLinks == mHost.Links() && mNames == names) return;
  mLinks = mHost.Links();
  mNames = std::move(names);
  mEntries = ListLinks(mLinks, *Delegate(), mNames, mHost.Params());
  // Keeps one value per entry under the same index, as FollowSources and PaintLink rely on.
  mLive.assign(mEntries.size(), 0);
  mLines.clear();
  float top = kEnds;
  // Puts a line at the present top and moves the top past it, so lines are stored from top to
  // bottom.
  const auto add = [&](Line::Kind kind, int number, float height) {
    mLines.push_back({kind, number, top});
    top += height;
  };
  for (int group = 0; group < kGroupCount; ++group) {
    add(Line::kHeader, group, kHeader);
    // Goes through all entries once for each group. The number stored is the entry's index, not
    // its place within the group.
    for (int i = 0; i < static_cast<int>(mEntries.size()); ++i) {
      if (GroupOf(mEntries[static_cast<size_t>(i)]) == group) add(Line::kLink, i, kRow);
    }
    add(Line::kAdd, group, kAddRow);
  }
  // The content's height has changed with the lines, so the scroll area must be set again.
  OnResize();
  SetDirty(false);
}

// Only the dots that have moved are painted anew.
void LinkMatrixOverlay::FollowSources() {
  const IRECT list = mScroll.Area();
  for (const Line& line : mLines) {
    if (line.kind != Line::kLink) continue;
    const auto i = static_cast<size_t>(line.number);
    const IRECT fader = LayRow(BoxOf(line)).fader;
    // Rows out of sight keep their old value in mLive and catch up once they are scrolled into
    // view.
    if (!fader.Intersects(list)) continue;
    const Link& link = mEntries[i].link;
    const auto live = static_cast<float>(mHost.LiveValue(link.source, link.param));
    // On a fader 150 wide, changes below 1/150 are passed over. As mLive is left alone then, slow
    // drifts add up until they count.
    if (std::fabs(live - mLive[i]) * fader.W() < 1) continue;
    mLive[i] = live;
    // The cap stands out above and below the fader, so the area is grown; the cut with the list
    // keeps it off the rest of the card.
    SetPartDirty(OnScreen(fader.Grown(5).Intersection(list)));
  }
}

bool LinkMatrixOverlay::IsDirty() {
  if (Graphics() && Delegate()) {
    // Has to come first: FollowSources and the buttons work from the lines and entries that it may
    // replace.
    ReadLinks();
    if (mScroll.Advance(Graphics()->Now())) SetDirty(false);
    FollowSources();
    mButtons.Follow();
  }
  return Card::IsDirty();
}

// --- The hand

std::vector<CardButton> LinkMatrixOverlay::Buttons() {
  const Places places = Lay();
  std::vector<CardButton> buttons{
      {.box = places.done,
       .hint = "Done: Close the Link Matrix overlay. Changes are saved automatically.",
       .press = [this] { Close(); },
       .paint =
           [this](IGraphics& g, const IRECT& box, ButtonLight light) {
             // Done also lights up while the pointer is outside the card, where a press closes it
             // just the same.
             const bool closes = light.isLit || mHovered.part == kOutside;
             g.FillRoundRect(light.On(closes ? look::kFaceOn : look::kFace), box, 4);
             g.DrawText({14, look::kTextOnFace, kBoldFont}, "DONE", box);
           }}};
  for (const Line& line : mLines) {
    if (line.kind != Line::kAdd) continue;
    const IRECT box = BoxOf(line);
    buttons.push_back({.box = box,
                       .hint = kGroups[line.number].hint,
                       .press = [this, box, group = line.number] { OpenAddMenu(OnScreen(box), group); },
                       .paint =
                           [](IGraphics& g, const IRECT& box, ButtonLight light) {
                             g.FillRoundRect(light.On(light.isLit ? look::kFaceQuiet : look::kWindow), box,
                                             4);
                             g.DrawRoundRect(look::kFrame, box, 4);
                             g.DrawText({12, look::kText, kBoldFont}, "+  ADD LINK", box);
                           },
                       .page = places.list});
  }
  return buttons;
}

void LinkMatrixOverlay::OnMouseDown(float x, float y, const IMouseMod& mod) {
  const float atX = Unzoomed(x), atY = Unzoomed(y);
  // Buttons go first; SpotAt knows nothing of them and would take an add button for the empty
  // list.
  if (mButtons.Press(atX, atY, mod)) return;
  const Spot spot = SpotAt(atX, atY);
  switch (spot.part) {
    case kOutside:
      return Close();
    case kRemove: {
      const Link link = mEntries[static_cast<size_t>(spot.number)].link;
      // An amount of 0 removes the link.
      return mHost.SetLink(link.source, link.param, 0);
    }
    case kFader:
      // Pressing alone changes nothing, as the pull is relative to the amount held here. mBefore
      // is what Escape goes back to.
      mPulled = mEntries[static_cast<size_t>(spot.number)].link;
      mBefore = mPulled->amount;
      return mHost.BeginLinkEdit();
    case kThumb:
      return mScroll.GrabThumb(ScrollView::kY, atX, atY);
    case kLink:
    case kList:
      return mScroll.GrabContent(atX, atY);
    case kNothing:
      return;
  }
}

void LinkMatrixOverlay::OnMouseDblClick(float x, float y, const IMouseMod& mod) {
  const Spot spot = SpotAt(Unzoomed(x), Unzoomed(y));
  // Anywhere but on a fader the second click counts as another press, so quick clicks on buttons
  // and crosses aren't lost.
  if (spot.part != kFader) return OnMouseDown(x, y, mod);
  const Link link = mEntries[static_cast<size_t>(spot.number)].link;
  mHost.SetLink(link.source, link.param, 1);
}

void LinkMatrixOverlay::OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) {
  if (!mPulled) {
    if (mScroll.IsHeld()) mScroll.Pull(Unzoomed(x), Unzoomed(y));
    return;
  }
  Graphics()->HoldPointer(mod);
  // The stronger direction of the step decides, and upward counts like rightward: dX 2 with dY -5
  // pulls by 5. Shift or Ctrl makes it fine.
  Pull(std::fabs(dX) >= std::fabs(dY) ? dX : -dY, mod.S || mod.C);
}

void LinkMatrixOverlay::Pull(float way, bool fine) {
  constexpr double kWay = 600, kFine = 4;  // units for an amount of 1
  // Adds up in mPulled and not in the host, which gets a changed value near 0. Thus 300 units give
  // 0.5, or 0.125 when fine, wherever the pull passes.
  double& amount = mPulled->amount;
  amount = std::clamp(amount + static_cast<double>(way) / (kWay * (fine ? kFine : 1)), -1.0, 1.0);
  mHost.SetLink(mPulled->source, mPulled->param,
                std::fabs(amount) < kLeast ? std::copysign(kLeast, amount) : amount);
}

void LinkMatrixOverlay::OnMouseUp(float, float, const IMouseMod&) {
  mScroll.LetGo();
  // Clears the pull and tells whether there was one, so EndLinkEdit comes once per BeginLinkEdit
  // even if a release, a cancelled touch and FinishEdits follow each other.
  if (std::exchange(mPulled, {})) mHost.EndLinkEdit();
}

void LinkMatrixOverlay::FinishEdits() {
  if (!mPulled) return;
  OnMouseUp(0, 0, {});
  Graphics()->ReleaseMouseCapture();  // and the pointer is back
}

void LinkMatrixOverlay::OnMouseWheel(float, float, const IMouseMod& mod, float d) {
  mScroll.Wheel(mod, d);
}

bool LinkMatrixOverlay::OnKey(const IKeyPress& key) {
  const float page = 0.8f * mScroll.Area().H();
  const auto scroll = [this](float way) {
    mScroll.GlideBy(0, way);
    // When everything fits there is nothing to scroll, and the key is reported as not used.
    return mScroll.Max(ScrollView::kY) > 0;
  };
  switch (key.VK) {
    case kVK_ESCAPE:
      if (!mPulled) return false;
      // The old amount must be set before FinishEdits, so that it still falls within the same
      // edit. Without a pull Escape is not used here.
      mHost.SetLink(mPulled->source, mPulled->param, mBefore);
      FinishEdits();
      return true;
    case kVK_PRIOR:
      return scroll(-page);
    case kVK_NEXT:
      return scroll(page);
    case kVK_UP:
      return scroll(-kRow);
    case kVK_DOWN:
      return scroll(kRow);
    default:
      return false;
  }
}

void LinkMatrixOverlay::OnMouseOver(float x, float y, const IMouseMod& mod) {
  Update(mHovered, SpotAt(Unzoomed(x), Unzoomed(y)));
  Card::OnMouseOver(x, y, mod);
}

void LinkMatrixOverlay::OnMouseOut() {
  Update(mHovered, {});
  Card::OnMouseOut();
}

// --- New links

void LinkMatrixOverlay::OpenAddMenu(const IRECT& anchor, int group) {
  LinkChoices choices{mHost, *Delegate(), Macros(), {}};
  // Joins the slots of all stages into one list, in the order of the stages.
  for (const std::vector<int>& stage : mPedals.Stages())
    choices.pedals.insert(choices.pedals.end(), stage.begin(), stage.end());
  // The tags in mMenu are indices into mChoices, so both are replaced together and kept until the
  // choice arrives.
  mChoices = FillLinkMenu(mMenu, kGroups[group].kind, choices);
  Graphics()->CreatePopupMenu(*this, mMenu, anchor);
}

void LinkMatrixOverlay::OnPopupMenuSelection(IPopupMenu* menu, int) {
  const IPopupMenu::Item* item = menu ? menu->GetChosenItem() : nullptr;
  // Covers a menu closed without a choice as well as the title, whose tag is -1.
  if (!item || item->GetTag() < 0) return;
  const Link& link = mChoices[static_cast<size_t>(item->GetTag())];
  // Asks the host anew instead of going by the item's check mark, which shows how things were when
  // the menu was filled.
  const std::vector<Link>& links = mHost.LinksTo(link.param);
  const bool isThere =
      std::any_of(links.begin(), links.end(), [&](const Link& other) { return other.source == link.source; });
  if (isThere) {
    mHost.SetLink(link.source, link.param, 1);
  } else {
    mHost.ToggleLink(link.source, link.param);
  }
}

// --- Picture

std::string LinkMatrixOverlay::HintAt(float x, float y) const {
  const std::string_view hint = mButtons.HintAt(Unzoomed(x), Unzoomed(y));
  if (!hint.empty()) return std::string(hint);
  const Spot spot = SpotAt(Unzoomed(x), Unzoomed(y));
  switch (spot.part) {
    case kOutside:
      return "Close: Click outside the card to close the Link Matrix overlay.";
    case kThumb:
      return "Link Matrix Scrollbar: Drag to scroll through modulation links.";
    case kRemove:
      return "Remove Link: Click to remove this modulation link.";
    case kFader:
      return "Modulation Depth: Drag left/right to adjust modulation amount (-100% to +100%). Double-click "
             "to set to "
             "100%.";
    case kLink: {
      const LinkEntry& entry = mEntries[static_cast<size_t>(spot.number)];
      const long percent = std::lround(entry.link.amount * 100);
      // Negative numbers bring their own sign; the plus is added from 0 upward, so 0 reads "+0%".
      return "Modulation Link: " + entry.source + " -> " + entry.destination + " (" +
             (percent < 0 ? "" : "+") + std::to_string(percent) + "%).";
    }
    case kList:
    case kNothing:
      break;
  }
  if (Lay().footer.Contains(Unzoomed(x), Unzoomed(y)))
    return "Link Matrix Status: Summary of active links and editing instructions.";
  return "Link Matrix: Add, adjust, or remove Macro, LFO, and Performance modulation links.";
}

void LinkMatrixOverlay::PaintLink(IGraphics& g, const IRECT& row, int number) const {
  const LinkEntry& entry = mEntries[static_cast<size_t>(number)];
  const RowPlaces places = LayRow(row);
  DrawFittedText(g, {13, entry.color, kBoldFont, EAlign::Near}, entry.source, places.source);
  DrawFittedText(g, {13, look::kText, kRegularFont, EAlign::Near}, entry.destination, places.destination);

  DrawFittedText(g, {12, look::kTextQuiet, kRegularFont, EAlign::Far},
                 std::to_string(std::lround(entry.link.amount * 100)) + " %", places.amount);

  const IRECT& fader = places.fader;
  const float middle = fader.MidX(), half = fader.W() / 2;
  const auto amount = static_cast<float>(entry.link.amount);
  // The 3 keeps the knob's cap, 2.5 to each side, within the fader at full amount. With a fader
  // 150 wide, 0.5 lies 72 * 0.5 = 36 right of the middle.
  const float knob = middle + (half - 3) * amount;
  const bool isLit = mHovered == Spot{kFader, number};
  g.FillRoundRect(look::kStrip, fader, 4);
  g.DrawRoundRect(isLit ? look::kTextQuiet : look::kFrame, fader, 4);
  if (std::fabs(knob - middle) > 0.25f)
    g.FillRoundRect(entry.color, {std::min(middle, knob), fader.T + 2, std::max(middle, knob), fader.B - 2},
                    2);
  g.DrawLine(look::kText.WithAlpha(210), middle, fader.T + 1, middle, fader.B - 1);
  const IRECT cap{knob - 2.5f, fader.T - 2, knob + 2.5f, fader.B + 2};
  g.FillRoundRect(COLOR_WHITE, cap, 2);
  g.DrawRoundRect(entry.color, cap, 2);
  // The dot shows the source's value times the amount, so a negative amount mirrors it: a source
  // at 1 with -0.5 puts it 35.5 left of the middle of such a fader. It is painted over the cap.
  const float live = middle + (half - 4) * std::clamp(amount * mLive[static_cast<size_t>(number)], -1.f, 1.f);
  g.DrawLine(COLOR_WHITE.WithAlpha(96), middle, fader.MidY(), live, fader.MidY(), 1.5f);
  g.FillCircle({205, 8, 10, 18}, live, fader.MidY(), 4);
  g.FillCircle({242, 255, 255, 255}, live, fader.MidY(), 2.4f);
  g.DrawCircle(entry.color, live, fader.MidY(), 3.2f);

  const float x = places.remove.MidX(), y = places.remove.MidY();
  const IColor cross = mHovered == Spot{kRemove, number} ? IColor{255, 255, 70, 70} : look::kTextQuiet;
  // Two strokes, one for each diagonal of the cross.
  for (const float side : {-5.f, 5.f}) g.DrawLine(cross, x - 5, y - side, x + 5, y + side, 1.5f);
}

void LinkMatrixOverlay::PaintContent(IGraphics& g, const IRECT& content) {
  const Places places = Lay();
  const bool isNarrow = places.card.W() < 390;
  g.FillRect(kBehind, content);
  g.FillRoundRect(look::kPanel, places.card, 8);
  g.DrawRoundRect(look::kFrame, places.card, 8, 2);
  g.DrawText({isNarrow ? 17.f : 20.f, COLOR_WHITE, kBoldFont, EAlign::Near}, "LINK MATRIX", places.title);
  g.DrawLine(look::kFrame, places.card.L, places.line, places.card.R, places.line);

  // Rows that are partly scrolled out must not be painted over title and footer.
  g.PathClipRegion(places.list);
  bool isSecond = false;
  for (const Line& line : mLines) {
    const IRECT box = BoxOf(line);
    if (!box.Intersects(places.list)) continue;
    if (line.kind == Line::kHeader) {
      const auto count = std::count_if(mEntries.begin(), mEntries.end(),
                                       [&](const LinkEntry& entry) { return GroupOf(entry) == line.number; });
      g.FillRoundRect(look::kFaceQuiet, box, 4);
      g.DrawText({13, look::kText, kBoldFont, EAlign::Near},
                 std::string(kGroups[line.number].title) + "  " + std::to_string(count), box.Inset(8, 0));
      isSecond = false;
    } else if (line.kind == Line::kLink) {
      if (std::exchange(isSecond, !isSecond)) g.FillRoundRect(look::kHover.WithAlpha(12), box, 3);
      PaintLink(g, box, line.number);
    }
  }
  // Lifts the clipping again before the buttons, as Done lies outside the list.
  g.PathClipRegion();
  mButtons.Paint(g);
  mScroll.DrawThumbs(g);
  const size_t count = mEntries.size();
  DrawFittedText(g, {11, look::kTextQuiet, kBoldFont, EAlign::Near},
                 std::to_string(count) + (count == 1 ? " LINK" : " LINKS") + "  |  DRAG FADERS  |  X REMOVES",
                 places.footer);
}

}  // namespace editor
