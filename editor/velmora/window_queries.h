#pragma once

#include <string>

#include "controls/card_stack.h"

// What a shell around the program may ask about the open window: flat functions that a linker finds by name.
// Without a window all answers are false. [UI thread]
extern "C" {

// --- What is open
bool Velmora_GetModalOverlayActive();  // something that the keys don't play under
bool Velmora_GetFXOverlayActive();
bool Velmora_GetSpectralOverlayActive();
bool Velmora_GetVideoOverlayActive();
bool Velmora_GetRoutingMatrixOverlayActive();  // or the sequencer, which has the same place
bool Velmora_GetMidiSeqOverlayActive();
bool Velmora_GetLinkMatrixOverlayActive();
bool Velmora_GetLinkModeActive();  // a source of modulation is chosen, but neither pulled nor armed
bool Velmora_GetDynamicIslandFormattingEnabled();

// --- Tags of controls
int Velmora_GetLogoControlTag();
int Velmora_GetScaleControlTag();
int Velmora_GetMidiSeqButtonControlTag();
int Velmora_GetUnfocusControlTag();
int Velmora_GetMobileKeyboardControlTag();
int Velmora_GetSpectralOverlayTag();
int Velmora_GetVideoOverlayTag();
int Velmora_GetRoutingMatrixOverlayTag();  // of the one that is open
int Velmora_GetMidiSeqOverlayTag();
int Velmora_GetLinkMatrixOverlayTag();

// --- Places, in the window's units
// The board of the pedals and its close box. Pointers may be null; false writes nothing.
bool Velmora_GetFXOverlayRects(float* left, float* top, float* right, float* bottom, float* closeLeft,
                               float* closeTop, float* closeRight, float* closeBottom);
bool Velmora_IsFXAllButtonHit(float x, float y);  // "ALL" or "SUM" of a pedal
bool Velmora_IsRoutingSwapButtonHit(float x, float y);

// --- What it may tell
void Velmora_SetTouchBridgeOwner(void* instrument);  // who answers; null changes nothing
void Velmora_SetPendingShareURL(const char* path);   // a file to open [any thread]

}  // extern "C"

namespace editor {

// The open window, while it lives.
class WindowQueries {
 public:
  WindowQueries(void* instrument, controls::CardStack& cards, controls::Host& host,
                iplug::igraphics::IGraphics& graphics);
  ~WindowQueries();
  WindowQueries(const WindowQueries&) = delete;
  WindowQueries& operator=(const WindowQueries&) = delete;

  controls::CardStack& cards;
  controls::Host& host;
  iplug::igraphics::IGraphics& graphics;

 private:
  void* const mInstrument;
};

// What a hand has made in that window and would be lost with it, as a sentence; empty for nothing.
std::string UnfinishedWork();

}  // namespace editor
