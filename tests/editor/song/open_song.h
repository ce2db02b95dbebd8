/*
 * Opens the song overlay in a headless window, so that tests can click, type and pick from popup
 * menus. The constructor hides the overlay, opens it, gives it the window's bounds and shows it as
 * the song card. The helpers then take beats, rows and buttons to window positions by the
 * overlay's own layout, and a click lets 50 ms pass, so that what is read next comes after it.
 */
#pragma once

#include <gtest/gtest.h>

#include "controls/card_stack.h"
#include "controls/test_window.h"
#include "editor/song/fake_song.h"
#include "editor/song/midi_seq_overlay.h"
#include "framework/graphics/menus/popup_menu_control.h"

namespace editor {

// The editor in a window without a screen.
class OpenSong : public controls::TestHost {
 public:
  explicit OpenSong(velmora_seq::Project project = {}) : fake(std::move(project)) {
    mMakeGraphicsFunc = [this] { return HeadlessWindow::MakeGraphics(this, {1740, 1154, 1, "resources"}); };
    song = new MidiSeqOverlay(*this, fake);
    song->Hide(true);
    TestHost::Open(song);
    cards.Add(controls::CardId::kSong, *song, {});
    song->Place(Graphics()->GetBounds());
    cards.Open(controls::CardId::kSong);
    Window().Advance(0.05);
  }
  ~OpenSong() override { CloseWindow(); }
  void ShowBlock(int block) override { shownBlock = block; }
  float X(double beat) const { return song->Tools().model.view.time.XOf(beat); }
  float Y(int row) const {
    // The row must have a place in the present layout, as the result of Find is dereferenced at
    // once.
    const RowPlace& place = *song->Tools().places.Find(row);
    return (place.top + place.bottom) / 2;
  }
  void Click(const IRECT& box) {
    Window().Click(box.MidX(), box.MidY());
    Window().Advance(0.05);
  }
  void Click(SongButton button) { Click(song->Tools().places.Of(button)); }
  bool Key(int vk, bool withCtrl = false) {
    iplug::IKeyPress key;
    key.VK = vk;
    key.C = withCtrl;
    return song->OnKey(key);
  }
  // Clicks the first cell whose text is exactly this one, in whichever panel it is; with no match
  // the test fails and names the text.
  void Choose(const std::string& text) {
    for (const auto& panel : (*Graphics()).GetPopupMenuControl()->Panels())
      for (const auto& cell : panel.cells)
        if (panel.menu->GetItem(cell.item)->GetText() == text) return Click(cell.rect);
    FAIL() << text;
  }

  FakeSong fake;
  controls::CardStack cards;
  MidiSeqOverlay* song = nullptr;
  int shownBlock = -1;
};

}  // namespace editor
