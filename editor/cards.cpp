/*
 * A constant table drives everything here. Each row names a card, the function that makes it, the
 * function that finds its box, its rules for the stack and its tag. Make() walks the table to
 * build the cards, and Place() walks it again whenever boxes are needed. SizeOf() answers from the
 * same rows, so a card is described in one place. The stack is handed references, while the
 * services behind the cards are kept by Cards itself.
 */
#include "editor/cards.h"

#include <algorithm>
#include <iterator>

#include "controls/cards/macro_overlay.h"
#include "editor/layout/window_places.h"
#include "editor/open_work.h"
#include "editor/services/tags.h"
#include "editor/velmora/cards.h"

namespace editor {
namespace {

using controls::Bits;
using controls::Card;
using controls::CardId;
using controls::CardSize;
using controls::CardStack;

// --- Where they lie

IRECT WholeWindow(const WindowState& window) {
  return window.Bounds();
}
IRECT BetweenPanels(const WindowState& window) {
  return window.Canvas();
}
// A collapsed bottom counts as no height at all. The box stays at least 1 high: with a height of
// 300, a top of 200 and keys of 150, it ends at 201 and not at 150.
IRECT AboveKeys(const WindowState& window) {
  const float top = window.TopHeight(), keys = window.bottomCollapsed ? 0 : window.BottomHeight();
  return {0, top, window.width, std::max(window.height - keys, top + 1)};
}
IRECT BelowTopPanel(const WindowState& window) {
  const float top = window.TopHeight();
  return {0, top, window.width, std::max(window.height, top + 1)};
}

// The canvas lies between these two.
IRECT MacroStrip(const WindowState& window) {
  // The copy has cardBottom cleared, so TopHeight() answers without it and the strip's top doesn't
  // depend on that value.
  WindowState bare = window;
  bare.cardBottom = 0;
  return IRECT::Sized(0, bare.TopHeight(), window.width, MacroOverlay::HeightFor(window.width));
}
IRECT PerformanceStrip(const WindowState& window) {
  // The strip takes the uppermost part of the bottom area: with a height of 800, a BottomHeight()
  // of 200 and a stripHeight of 38, it runs from 600 to 638.
  const float bottom = window.height - window.BottomHeight();
  return IRECT::Sized(0, bottom, window.width, window.stripHeight);
}

struct CardRow {
  CardId id;
  MadeCard (*make)(const CardMaking& making);
  IRECT (*place)(const WindowState& window);
  CardStack::Rules rules = {};
  int tag = -1;
};

constexpr CardSize kStrip = CardSize::kStrip, kPage = CardSize::kPage, kPanel = CardSize::kPanel,
                   kVeil = CardSize::kVeil;
constexpr bool kSilencesKeys = true, kKeysPlayOn = false;

// It would lie below an editor that takes all the room above the keys.
constexpr uint32_t kPills = Bits({CardId::kPerformance});
// Song and routing name each other in their rows, and so do spectrum and films. The slicer names
// films, but films doesn't name the slicer.
constexpr uint32_t kSong = Bits({CardId::kSong}), kRouting = Bits({CardId::kRouting}),
                   kSpectrum = Bits({CardId::kSpectrum}), kFilms = Bits({CardId::kFilms});

// From the back to the front.
constexpr CardRow kRows[] = {
    {CardId::kMacros, MakeMacrosCard, MacroStrip, {kStrip, kKeysPlayOn}, Tag::kMacroStrip},
    {CardId::kPerformance, MakePerformanceCard, PerformanceStrip, {kStrip, kKeysPlayOn}, Tag::kPillStrip},
    {CardId::kWave, MakeWaveCard, AboveKeys, {kPage, kKeysPlayOn, kPills}},
    {CardId::kPicture, MakePicturesCard, BelowTopPanel, {kPage, kSilencesKeys, kPills}, Tag::kPicturesCard},
    {CardId::kSample, MakeSampleCard, AboveKeys, {kPage, kKeysPlayOn, kPills}},
    {CardId::kSlicer, MakeSlicerCard, AboveKeys, {kPage, kKeysPlayOn, kPills | kFilms}},
    {CardId::kRouting, MakeRoutingCard, BetweenPanels, {kPage, kKeysPlayOn, kSong}, Tag::kRoutingCard},
    {CardId::kSong, MakeSongCard, BetweenPanels, {kPage, kKeysPlayOn, kRouting}, Tag::kSongCard},
    {CardId::kPedals, MakePedalsCard, BetweenPanels, {kPage, kKeysPlayOn}},
    {CardId::kLinks, MakeLinkMatrixCard, BetweenPanels, {kPage, kKeysPlayOn}, Tag::kLinksCard},
    {CardId::kBigKeys, MakeBigKeysCard, BelowTopPanel, {kPage, kKeysPlayOn}, Tag::kBigKeysCard},
    {CardId::kSpectrum, MakeSpectrumCard, BetweenPanels, {kPanel, kKeysPlayOn, kFilms}, Tag::kSpectrumCard},
    {CardId::kFilms, MakeFilmsCard, BetweenPanels, {kPanel, kKeysPlayOn, kSpectrum}, Tag::kFilmsCard},
    {CardId::kSettings, MakeSettingsCard, WholeWindow, {kVeil, kSilencesKeys}},
    {CardId::kWheels, MakeWheelsCard, WholeWindow, {kVeil, kSilencesKeys}, Tag::kWheelsCard},
    {CardId::kAbout, MakeAboutCard, WholeWindow, {kVeil, kSilencesKeys}},
    {CardId::kNews, MakeNewsCard, WholeWindow, {kVeil, kSilencesKeys}},
};

}  // namespace

CardSize SizeOf(CardId id) {
  const auto* row =
      std::find_if(std::begin(kRows), std::end(kRows), [id](const CardRow& r) { return r.id == id; });
  // An id without a row counts as a strip.
  return row == std::end(kRows) ? kStrip : row->rules.size;
}

void Cards::Make(IGraphics& graphics, const CardMaking& making) {
  for (const CardRow& row : kRows) {
    MadeCard made = row.make(making);
    // A maker may return no card. It is then missing from the stack too, which is why Place()
    // tests what Find() returns.
    if (!made.card) continue;
    mServices.push_back(std::move(made.service));
    // Hidden before it is attached, so that no card shows until it is opened.
    made.card->Hide(true);
    mStack.Add(row.id, *made.card, row.rules);
    graphics.AttachControl(made.card, row.tag);
  }
}

void Cards::Place(const WindowState& window) {
  for (const CardRow& row : kRows) {
    if (Card* card = mStack.Find(row.id)) card->Place(row.place(window));
  }
}

}  // namespace editor
