#pragma once

#include <array>

#include "framework/graphics/dialogs/dialog_control.h"
#include "framework/graphics/popup_menu.h"
#include "framework/graphics/scroll_view.h"
#include "instrument/sequencer/midi_import.h"

namespace editor {

using namespace iplug;
using namespace iplug::igraphics;

// Asks which tracks of a MIDI file come to which block. Above are the blocks, below the tracks. Where one
// instrument plays them all, it only asks which ones come.
class MidiImportDialog final : public DialogControl {
 public:
  using Then = std::function<void(const velmora_seq::MidiImportChoice& choice)>;
  MidiImportDialog(const std::string& file, const std::vector<velmora_seq::ParsedMidiTrack>& tracks,
                   velmora_seq::MidiImportChoice first, Then then);

  const velmora_seq::MidiImportChoice& Choice() const { return mChoice; }
  IRECT BlockBox(int block) const;
  IRECT TrackBox(int track) const;  // in the window; may be scrolled away

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float d) override { mScroll.Wheel(mod, d); }
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override;
  bool IsDirty() override;

 protected:
  void LayOut() override;
  void DrawInside(IGraphics& g) override;
  void Press(int button) override;

 private:
  enum Range { kFirst, kSecond, kNone, kRanges };  // the first eight tracks, the next, no tracks
  struct TrackLine {
    std::string name, text;  // with its number and notes
  };

  bool HasRanges() const { return !mChoice.IsTogether() && mTracks.size() > 8; }
  void PressRange(int range);
  void ClickBlock(int block, float x);
  void ClickTrack(int track, float x);
  void AskForTrack(int block);
  void AskForBlock(int track);
  void Assign(int track, int block);
  void Reveal(int track);
  void Update();
  static IRECT BlockButton(const IRECT& track) { return track.FromRight(96).Inset(3, 4); }

  std::string mHeading;
  std::vector<TrackLine> mTracks;
  velmora_seq::MidiImportChoice mChoice;
  Then mThen;
  ScrollView mScroll;
  IRECT mList;
  std::array<IRECT, kRanges> mRanges;
  IPopupMenu mMenu;
  float mPressX = 0, mPressY = 0;
  int mPressed = -1;  // the track below the pointer: a click, unless it wanders
};

}  // namespace editor
