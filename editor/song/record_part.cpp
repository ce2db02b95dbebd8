/*
 * Answers presses on the record, step and arm buttons, and paints notes that are played but not
 * yet stored in the song. Follow polls the recording and keeps the counted beat, from which
 * LabelOf makes the text of the record button. Press acts at once, except on the record button,
 * where PressRecord waits to see whether the press is short or long. AskForGrid builds its menu
 * anew each time, and the choice comes back later through callbacks. DrawMoving paints the rows
 * first and the step cursor over them.
 */
#include "editor/song/record_part.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <utility>

#include "editor/song/song_colors.h"
#include "editor/song/song_paint.h"

namespace editor {

using namespace iplug;
using namespace iplug::igraphics;
using namespace velmora_seq;

namespace {

constexpr double kLongPress = 0.45;  // seconds

// A short press records, a long one or the right button asks for the grid.
class PressRecord final : public SongGesture {
 public:
  PressRecord(SongTools& tools, RecordPart& part, SongRecording& recording)
      : mTools(tools), mPart(part), mRecording(recording) {}
  double HoldSeconds() const override { return kLongPress; }
  // Opens the menu while the button is still down. This gesture stays in charge afterwards, so the
  // flag is what keeps Release from toggling the recording too.
  SongGesturePtr Hold(const SongPointer&) override {
    mWasHeld = true;
    mPart.AskForGrid();
    return nullptr;
  }
  SongGesturePtr Move(const SongPointer& at) override {
    // Stays set once the pointer has left the button: coming back before letting go does not
    // record.
    mHasLeft |= !mTools.places.Of(SongButton::kRecord).Contains(at.x, at.y);
    return nullptr;
  }
  void Release(const SongPointer&) override {
    if (!mWasHeld && !mHasLeft) mRecording.Toggle();
  }

 private:
  SongTools& mTools;
  RecordPart& mPart;
  SongRecording& mRecording;
  bool mWasHeld = false, mHasLeft = false;
};

struct GridEntry {
  const char* text;
  SongRecording::Grid grid;
};
constexpr auto kStraight = RecordGrid::kStraight, kDotted = RecordGrid::kDotted,
               kTriplet = RecordGrid::kTriplet;
// Steps are counted in quarter notes, so 1/4 is 1 and 1/32 is 0.125. Only the first entry is
// marked as a bar.
constexpr GridEntry kPlain[] = {{"1 bar", {4, kStraight, true}},   {"1/2 note", {2, kStraight}},
                                {"1/4 note", {1, kStraight}},      {"1/8 note", {0.5f, kStraight}},
                                {"1/16 note", {0.25f, kStraight}}, {"1/32 note", {0.125f, kStraight}}};
// One and a half times the plain step: 1/4 dotted is 1.5.
constexpr GridEntry kDots[] = {{"1/2 dotted", {3, kDotted}},
                               {"1/4 dotted", {1.5f, kDotted}},
                               {"1/8 dotted", {0.75f, kDotted}},
                               {"1/16 dotted", {0.375f, kDotted}},
                               {"1/32 dotted", {0.1875f, kDotted}}};
// Two thirds of the plain step: 1/4 triplet is 2/3, so three of them fill two quarters.
constexpr GridEntry kTriplets[] = {{"1/2 triplet", {4 / 3.0f, kTriplet}},
                                   {"1/4 triplet", {2 / 3.0f, kTriplet}},
                                   {"1/8 triplet", {1 / 3.0f, kTriplet}},
                                   {"1/16 triplet", {1 / 6.0f, kTriplet}},
                                   {"1/32 triplet", {1 / 12.0f, kTriplet}}};
constexpr GridEntry kFree[] = {{"No snap", {0, kStraight}}};

int Checked(bool on) {
  return on ? IPopupMenu::kChecked : IPopupMenu::kNoFlags;
}

}  // namespace

bool RecordPart::Handles(SongButton button) const {
  return button == SongButton::kRecord || button == SongButton::kStep;
}

bool RecordPart::Handles(HeaderButton button, int row) const {
  // Rows up to the first audio row can be armed. That last one stands for the microphone, the ones
  // before it for bits of ArmedRows.
  return button == HeaderButton::kArm && row <= kFirstAudioRow;
}

bool RecordPart::IsOn(SongButton button) const {
  // The record button is lit during the count-in too, not only once recording has begun.
  return button == SongButton::kRecord ? mRecording.Now() != SongRecording::State::kOff
                                       : mRecording.steps.AreOn();
}

bool RecordPart::IsOn(HeaderButton, int row) const {
  return row == kFirstAudioRow ? mServices.IsMicArmed() : mServices.ArmedRows() >> row & 1;
}

std::string RecordPart::LabelOf(SongButton button) const {
  if (button == SongButton::kStep) return mRecording.steps.AreOn() ? "STEP ON" : "";
  // With a clip open the record button has no label, as the velocity control of the note editor
  // takes its place.
  if (button != SongButton::kRecord || mTools.model.view.openClip != 0) return "";
  if (mRecording.Now() == SongRecording::State::kOn) return "REC ON";
  // The beat is kept from 0 and shown from 1: mCounted 0 reads "REC (1)", and -1 gives no label.
  return mCounted < 0 ? "" : "REC (" + std::to_string(mCounted + 1) + ")";
}

void RecordPart::Follow(bool isOpen) {
  // Comes first, so that the state read below is the one after this update.
  mRecording.Follow(isOpen);
  const bool counts = mRecording.Now() == SongRecording::State::kCountingIn;
  // CountedBeat can still be -1 while the count-in is on. It is raised to 0 then, because -1 is
  // kept for no count-in at all.
  const int counted = counts ? std::max(mServices.CountedBeat(), 0) : -1;
  // Touches the model only when the beat differs from the one kept, not on each call.
  if (std::exchange(mCounted, counted) != counted) mTools.model.Touch();
}

// Returns null for what is not handled here, which includes the record button while a clip is
// open.
SongGesturePtr RecordPart::Press(const SongTarget& target, const SongPointer& at) {
  const bool isOpen = mTools.model.view.openClip != 0;
  if (target.Is(SongButton::kRecord) && !isOpen) {
    if (!at.mod.R) return std::make_unique<PressRecord>(mTools, *this, mRecording);
    AskForGrid();
  } else if (target.Is(SongButton::kStep)) {
    mRecording.ToggleSteps();
  } else if (target.Is(HeaderButton::kArm) && target.row == kFirstAudioRow) {
    mServices.SetMidiSeqMicArmed(!mServices.IsMicArmed());
    mTools.model.Touch();
  } else if (target.Is(HeaderButton::kArm) && target.row < kFirstAudioRow) {
    // Flips the row's own bit: with ArmedRows at 5, a press on row 2 disarms it and one on row 1
    // arms it.
    mServices.ArmRow(target.row, !(mServices.ArmedRows() >> target.row & 1));
  } else {
    return nullptr;
  }
  // The press is taken, but nothing is left to do while it is held, so a plain gesture stands in.
  return std::make_unique<SongGesture>();
}

void RecordPart::AskForGrid() {
  // The menu is a member because it can stay open after this method returns. It is cleared so that
  // a second opening does not add the same items again.
  mMenu.Clear();
  const auto onOff = [](bool on, IPopupMenu::Function choose) {
    auto menu = std::make_unique<IPopupMenu>();
    menu->AddItem("On", 1, Checked(on));
    menu->AddItem("Off", 0, Checked(!on));
    menu->SetFunction(std::move(choose));
    return menu;
  };
  // Fills a menu from a table, with the index as the tag. The callback keeps only a span, so the
  // table must outlive the menu.
  const auto add = [this](IPopupMenu& menu, std::span<const GridEntry> entries) {
    for (int i = 0; i < std::ssize(entries); ++i) {
      const auto &grid = entries[i].grid, &now = mRecording.ShownGrid();
      // Two bar grids count as the same even if their steps differ, since the table has a fixed 4
      // for the bar.
      menu.AddItem(entries[i].text, i, Checked(grid == now || (grid.isBar && now.isBar)));
    }
    menu.SetFunction([this, entries](IPopupMenu* chosen) {
      const auto* item = chosen->GetChosenItem();
      // Nothing changes if the menu closes without a choice or the tag is no index of this table.
      if (item && item->GetTag() >= 0 && item->GetTag() < std::ssize(entries))
        mRecording.SetGrid(entries[item->GetTag()].grid);
    });
  };
  // Static, because the callback set by add still points into it after this method has returned.
  // The plain steps come first and "No snap" last.
  static constexpr auto kTop = [] {
    std::array<GridEntry, std::size(kPlain) + 1> all{};
    std::copy(std::begin(kPlain), std::end(kPlain), all.begin());
    all.back() = kFree[0];
    return all;
  }();
  add(mMenu, kTop);
  auto dots = std::make_unique<IPopupMenu>(), triplets = std::make_unique<IPopupMenu>();
  add(*dots, kDots);
  add(*triplets, kTriplets);
  // Marks the submenu that holds the current grid, so that it can be found without opening both.
  const RecordGrid::Kind kind = mRecording.ShownGrid().kind;
  mMenu.AddItem("Dotted", std::move(dots), -1, Checked(kind == kDotted));
  mMenu.AddItem("Triplet", std::move(triplets), -1, Checked(kind == kTriplet));
  mMenu.AddSeparator();
  const auto chosenOn = [](IPopupMenu* menu) {
    return menu->GetChosenItem() && menu->GetChosenItem()->GetTag() == 1;
  };
  // The callbacks copy chosenOn, as they may run when the locals here are gone.
  mMenu.AddItem("Metronome", onOff(mServices.HasMetronome(),
                                   [=, this](IPopupMenu* menu) { mServices.SetMetronome(chosenOn(menu)); }));
  mMenu.AddItem("Pre-Count", onOff(mServices.CountsIn(),
                                   [=, this](IPopupMenu* menu) { mServices.SetCountIn(chosenOn(menu)); }));
  mEditor.Graphics()->CreatePopupMenu(mEditor, mMenu, mTools.places.Of(SongButton::kRecord));
}

// The clip that takes the notes grows with the song, and they with it.
void RecordPart::PaintPlayed(IGraphics& g, const RowPlace& row) {
  // Show fills in the row's track as it stands with the playing included. What goes beyond the
  // stored track is painted here.
  Track played;
  if (!mRecording.Show(row.row, played)) return;
  const std::vector<Item>& stored = mTools.model.Song().tracks[row.row].items;
  const TimeAxis& time = mTools.model.view.time;
  g.PathClipRegion(mTools.places.Timeline(row).Intersection(mTools.places.lanes));
  for (size_t i = 0; i < played.items.size(); ++i) {
    const Item& clip = played.items[i];
    // Clips are matched by index and new notes are expected after the stored ones. With 5 stored
    // and 7 played, only notes 5 and 6 are drawn below.
    const size_t known = i < stored.size() ? stored[i].notes.size() : 0;
    const bool grows = i >= stored.size() || clip.length > stored[i].length;
    // A clip that is neither new nor longer and has no further notes is left as it is.
    if (!grows && clip.notes.size() == known) continue;
    const IRECT box = mTools.places.Clip(time, row, clip);
    if (i >= stored.size()) g.FillRoundRect(song::kRed.WithAlpha(70), box, 3);
    g.DrawRoundRect(song::kRedLine, box, 3, 1.5f);
    // Takes all notes of the clip, not just the new ones, so that their heights share one scale.
    const NoteHeights heights(clip.notes, box, mTools.places.unit);
    for (size_t n = known; n < clip.notes.size(); ++n) {
      const Note& note = clip.notes[n];
      const float left = time.XOf(clip.start + note.start),
                  right = time.XOf(clip.start + note.start + note.length);
      const float y = heights.YOf(note.pitch);
      // At least 2 pixels wide, so that a note that has just begun can be seen.
      g.FillRect(song::kRedLine, {left, y - 2, std::max(right, left + 2), y + 2});
    }
  }
  g.PathClipRegion();
}

void RecordPart::DrawMoving(IGraphics& g, const SongPlaces& places) {
  for (const RowPlace& row : places.order) {  // none while notes are edited
    // Only oscillator rows that are at least partly in view.
    if (row.row < kOscTracks && row.top < places.rows.B && row.bottom > places.rows.T) PaintPlayed(g, row);
  }
  if (!mRecording.steps.AreOn()) return;
  const float x = mTools.model.view.time.XOf(mRecording.steps.Cursor());
  if (x >= places.lanes.L && x <= places.lanes.R) {
    // One step of the grid in pixels. The band is cut at the edge of the lanes.
    const float width = static_cast<float>(mTools.model.Grid().step * mTools.model.view.time.Density());
    g.FillRect({40, 255, 160, 40},
               IRECT{x, places.rows.T, x + width, places.rows.B}.Intersection(places.lanes));
    g.DrawLine({255, 255, 180, 50}, x, places.rows.T, x, places.rows.B, 2);
  }
}

}  // namespace editor
