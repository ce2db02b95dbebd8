#include "editor/cards.h"

#include "controls/cards/macro_overlay.h"
#include "editor/layout/window_places.h"
#include "editor/velmora/cards.h"

namespace editor {
namespace {

using controls::Bits;
using controls::Card;
using controls::CardId;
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

constexpr bool kSilencesKeys = true, kKeysPlayOn = false;

// They would lie over an editor that takes the canvas.
constexpr uint32_t kInFront = Bits({CardId::kFilms, CardId::kSpectrum, CardId::kPerformance});

// From the back to the front.
constexpr CardRow kRows[] = {
    {CardId::kWave, MakeWaveCard, AboveKeys, {kKeysPlayOn, kInFront}},
    {CardId::kPicture, MakePicturesCard, BelowTopPanel, {kSilencesKeys, kInFront}, 43},
    {CardId::kSample, MakeSampleCard, AboveKeys, {kKeysPlayOn, kInFront}},
    {CardId::kSlicer, MakeSlicerCard, AboveKeys, {kSilencesKeys, kInFront}},
    {CardId::kRouting, MakeRoutingCard, BetweenPanels, {kKeysPlayOn, Bits({CardId::kSong})}, 9963},
    {CardId::kSong, MakeSongCard, BetweenPanels, {kKeysPlayOn, Bits({CardId::kRouting})}, 9961},
    {CardId::kPedals, MakePedalsCard, BetweenPanels, {kKeysPlayOn}},
    {CardId::kMacros, MakeMacrosCard, MacroStrip, {kKeysPlayOn}, 9973},
    {CardId::kPerformance, MakePerformanceCard, PerformanceStrip, {kKeysPlayOn}, 9971},
    {CardId::kSettings, MakeSettingsCard, WholeWindow, {kSilencesKeys}},
    {CardId::kSpectrum, MakeSpectrumCard, BetweenPanels, {kKeysPlayOn, Bits({CardId::kFilms})}, 40},
    {CardId::kFilms,
     MakeFilmsCard,
     BetweenPanels,
     {kKeysPlayOn, Bits({CardId::kSpectrum, CardId::kPicture})},
     42},
    {CardId::kWheels, MakeWheelsCard, WholeWindow, {kSilencesKeys}, 9978},
    {CardId::kLinks, MakeLinkMatrixCard, BetweenPanels, {kKeysPlayOn}, 9964},
    {CardId::kAbout, MakeAboutCard, WholeWindow, {kSilencesKeys}},
    {CardId::kNews, MakeNewsCard, WholeWindow, {kSilencesKeys}},
    {CardId::kBigKeys, MakeBigKeysCard, BelowTopPanel, {kKeysPlayOn}, 2},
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
