/*
 * Answers the shell's flat functions from one registered window. The constructor of WindowQueries
 * puts itself into gWindow and its instrument into gOwner, and the destructor takes both back.
 * Questions about cards and controls go through Window(), which gives null unless an owner is set,
 * so they come out false without a window. Tags are plain numbers and need no window, except that
 * the routing card's tag depends on which card is open.
 */
#include "editor/velmora/window_queries.h"

#include <atomic>
#include <initializer_list>

#include "blocks/routes/route_lines.h"
#include "blocks/window/scale_menu.h"
#include "editor/open_work.h"
#include "editor/services/tags.h"
#include "editor/shared_files.h"
#include "pedals/pedal_body.h"

namespace editor {
namespace {

std::atomic<void*> gOwner{nullptr};
const WindowQueries* gWindow = nullptr;

const WindowQueries* Window() {
  // The acquire pairs with the release in Velmora_SetTouchBridgeOwner: whoever sees the owner also
  // sees the gWindow that was written before it.
  return gOwner.load(std::memory_order_acquire) ? gWindow : nullptr;
}

bool IsOpen(controls::CardId card) {
  return Window() && Window()->cards.IsOpen(card);
}

template <class T>
T* ControlAt(float x, float y) {
  // The cast gives null if there is no control at that place or it is of another type, so callers
  // test one pointer for both.
  return Window() ? dynamic_cast<T*>(Window()->graphics.GetMouseControl(x, y, false)) : nullptr;
}

}  // namespace

WindowQueries::WindowQueries(void* instrument, controls::CardStack& cards, controls::Host& host,
                             iplug::igraphics::IGraphics& graphics)
    : cards(cards), host(host), graphics(graphics), mInstrument(instrument) {
  // Set before the owner, since the owner is what lets Window() hand it out. A later window simply
  // takes the place of an earlier one.
  gWindow = this;
  Velmora_SetTouchBridgeOwner(instrument);
}

WindowQueries::~WindowQueries() {
  // A newer window may have taken the place already, and must stay when the older one goes.
  if (gWindow == this) gWindow = nullptr;
  // A copy, because a failed exchange writes the owner it found into its first argument, and
  // mInstrument is const.
  void* own = mInstrument;
  gOwner.compare_exchange_strong(own, nullptr);
}

std::string UnfinishedWork() {
  // Goes by gWindow alone and doesn't ask for an owner.
  return gWindow ? OpenWork(gWindow->cards).Unfinished() : "";
}

}  // namespace editor

using controls::CardId;
using editor::IsOpen;
using editor::Window;

bool Velmora_GetModalOverlayActive() {
  return Window() && Window()->cards.SilencesKeys();
}
bool Velmora_GetFXOverlayActive() {
  return IsOpen(CardId::kPedals);
}
bool Velmora_GetSpectralOverlayActive() {
  return IsOpen(CardId::kSpectrum);
}
bool Velmora_GetVideoOverlayActive() {
  return IsOpen(CardId::kFilms);
}
bool Velmora_GetRoutingMatrixOverlayActive() {
  return IsOpen(CardId::kRouting) || IsOpen(CardId::kSong);
}
bool Velmora_GetMidiSeqOverlayActive() {
  return IsOpen(CardId::kSong);
}
bool Velmora_GetLinkMatrixOverlayActive() {
  return IsOpen(CardId::kLinks);
}
bool Velmora_GetLinkModeActive() {
  if (!Window()) return false;
  const controls::LinkGesture& link = Window()->host.link;
  return link.InHand() && !link.IsPulled() && !link.IsArmed();
}
bool Velmora_GetDynamicIslandFormattingEnabled() {
  return false;
}

int Velmora_GetLogoControlTag() {
  return editor::Tag::kLogo;
}
int Velmora_GetScaleControlTag() {
  return blocks::ScaleMenuButton::kTag;
}
int Velmora_GetMidiSeqButtonControlTag() {
  return editor::Tag::kSong;
}
int Velmora_GetUnfocusControlTag() {
  return editor::Tag::kUnfocus;
}
int Velmora_GetMobileKeyboardControlTag() {
  return 2;
}
int Velmora_GetSpectralOverlayTag() {
  return 40;
}
int Velmora_GetVideoOverlayTag() {
  return 42;
}
int Velmora_GetRoutingMatrixOverlayTag() {
  return IsOpen(CardId::kSong) ? Velmora_GetMidiSeqOverlayTag() : editor::Tag::kRoutingCard;
}
int Velmora_GetMidiSeqOverlayTag() {
  return editor::Tag::kSongCard;
}
int Velmora_GetLinkMatrixOverlayTag() {
  return editor::Tag::kLinksCard;
}

bool Velmora_GetFXOverlayRects(float* left, float* top, float* right, float* bottom, float* closeLeft,
                               float* closeTop, float* closeRight, float* closeBottom) {
  if (!IsOpen(CardId::kPedals)) return false;
  // IsOpen has just shown that there is a window and that the card is open, so neither pointer is
  // tested again.
  const iplug::igraphics::IRECT board = Window()->cards.Find(CardId::kPedals)->GetRECT();
  // The close box hangs on the board's upper right corner. For a board with R = 1000 and T = 100
  // it reaches from 944 to 996 across and from 102 to 150 down.
  const std::pair<float*, float> places[] = {{left, board.L},           {top, board.T},
                                             {right, board.R},          {bottom, board.B},
                                             {closeLeft, board.R - 56}, {closeTop, board.T + 2},
                                             {closeRight, board.R - 4}, {closeBottom, board.T + 50}};
  for (const auto& [place, value] : places) {
    if (place) *place = value;
  }
  return true;
}

bool Velmora_IsFXAllButtonHit(float x, float y) {
  const auto* pedal = editor::ControlAt<pedals::FXPedalBody>(x, y);
  // The pedal under the point decides for itself whether its badge is hit, in the same
  // coordinates.
  return pedal && pedal->IsOnBadge(x, y);
}
bool Velmora_IsRoutingSwapButtonHit(float x, float y) {
  return editor::ControlAt<blocks::RouteLines>(x, y);  // nothing else of it can be hit
}

void Velmora_SetTouchBridgeOwner(void* instrument) {
  if (instrument) editor::gOwner.store(instrument, std::memory_order_release);
}
void Velmora_SetPendingShareURL(const char* path) {
  if (path) editor::ShareFile(path);
}
