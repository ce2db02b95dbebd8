#pragma once

#include <array>

#include "controls/card.h"
#include "editor/cards/split_keyboard.h"

namespace editor {

// The keys of the big keyboard. They may be wider than what is seen.
class TouchKeys final : public SplitKeyboard {
 public:
  TouchKeys(Host& host, KeyServices& keys);
  int NoteNear(float x) const { return KeyNear(x); }
};

// "BIG KEYS": a piano for ten fingers that fills the window below the top panel, with wheels, scales and
// chords.
class MobilePianoRollOverlay final : public Card {
 public:
  MobilePianoRollOverlay(Host& host, KeyServices& keys);

  void ScrollToOctave(int octave);

  void OnAttached() override;
  void OnResize() override;
  void OnClose() override;
  void Hide(bool hide) override;
  void PaintContent(IGraphics& g, const IRECT& content) override;

 private:
  void AddHeader();
  void NameParts();
  void SetKeyWidth(float width);
  void ScrollTo(float scroll);
  void PlaceKeys();
  bool HasWheels() const { return GetRECT().W() > 2 * mKeyWidth + 50; }
  IRECT KeyArea() const;
  float Hidden() const;  // of the keys' width

  KeyServices& mKeys;
  float mKeyWidth = 60;  // of a white one
  float mScroll = 0;     // of the keyboard's left edge
  float mAnchor = 0;     // what stays in the middle while the keys grow, in white keys
  int mOctave = 4;       // that was chosen last

  TouchKeys* mPiano = nullptr;
  std::array<IControl*, 2> mWheels{};
  // From the left to the right.
  IControl *mClose = nullptr, *mScales = nullptr, *mChords = nullptr, *mDown = nullptr, *mOctaves = nullptr,
           *mUp = nullptr, *mSizes = nullptr, *mView = nullptr;
};

}  // namespace editor
