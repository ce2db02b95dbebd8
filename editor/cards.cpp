#include "editor/cards.h"

#include "controls/cards/macro_overlay.h"
#include "editor/layout/window_places.h"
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
  WindowState bare = window;
  bare.cardBottom = 0;
  return IRECT::Sized(0, bare.TopHeight(), window.width, MacroOverlay::HeightFor(window.width));
}
IRECT PerformanceStrip(const WindowState& window) {
  const float bottom = window.height - window.BottomHeight();
  return IRECT::Sized(0, bottom, window.width, window.stripHeight);
}

struct CardRow {
  CardId id;
  MadeCard (*make)(const CardMaking& making);  // null: not there yet, and its button is dark
  IRECT (*place)(const WindowState& window);
  CardStack::Rules rules = {};
  int tag = -1;
};

constexpr CardSize kStrip = CardSize::kStrip, kPage = CardSize::kPage, kPanel = CardSize::kPanel,
                   kVeil = CardSize::kVeil;
constexpr bool kSilencesKeys = true, kKeysPlayOn = false;

// It would lie below an editor that takes all the room above the keys.
constexpr uint32_t kPills = Bits({CardId::kPerformance});

// From the back to the front.
constexpr CardRow kRows[] = {
    {CardId::kMacros, MakeMacrosCard, MacroStrip, {kStrip, kKeysPlayOn}, 9973},
    {CardId::kPerformance, MakePerformanceCard, PerformanceStrip, {kStrip, kKeysPlayOn}, 9971},
    {CardId::kWave, MakeWaveCard, AboveKeys, {kPage, kKeysPlayOn, kPills}},
    {CardId::kPicture, MakePicturesCard, BelowTopPanel, {kPage, kSilencesKeys, kPills}, 43},
    {CardId::kSample, MakeSampleCard, AboveKeys, {kPage, kKeysPlayOn, kPills}},
    {CardId::kSlicer, MakeSlicerCard, AboveKeys, {kPage, kSilencesKeys, kPills | Bits({CardId::kFilms})}},
    {CardId::kRouting, MakeRoutingCard, BetweenPanels, {kPage, kKeysPlayOn, Bits({CardId::kSong})}, 9963},
    {CardId::kSong, MakeSongCard, BetweenPanels, {kPage, kKeysPlayOn, Bits({CardId::kRouting})}, 9961},
    {CardId::kPedals, MakePedalsCard, BetweenPanels, {kPage, kKeysPlayOn}},
    {CardId::kLinks, MakeLinkMatrixCard, BetweenPanels, {kPage, kKeysPlayOn}, 9964},
    {CardId::kBigKeys, MakeBigKeysCard, BelowTopPanel, {kPage, kKeysPlayOn}, 2},
    {CardId::kSpectrum, MakeSpectrumCard, BetweenPanels, {kPanel, kKeysPlayOn, Bits({CardId::kFilms})}, 40},
    {CardId::kFilms, MakeFilmsCard, BetweenPanels, {kPanel, kKeysPlayOn, Bits({CardId::kSpectrum})}, 42},
    {CardId::kSettings, MakeSettingsCard, WholeWindow, {kVeil, kSilencesKeys}},
    {CardId::kWheels, MakeWheelsCard, WholeWindow, {kVeil, kSilencesKeys}, 9978},
    {CardId::kAbout, MakeAboutCard, WholeWindow, {kVeil, kSilencesKeys}},
    {CardId::kNews, MakeNewsCard, WholeWindow, {kVeil, kSilencesKeys}},
};

}  // namespace

void Cards::Make(IGraphics& graphics, const CardMaking& making) {
  for (const CardRow& row : kRows) {
    if (!row.make) continue;
    MadeCard made = row.make(making);
    if (!made.card) continue;
    mServices.push_back(std::move(made.service));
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
