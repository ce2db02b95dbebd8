/*
 * Asks which MIDI tracks to import, and to which of eight blocks each one goes, or only which ones
 * come when a single instrument plays them all. A click changes mChoice, and Update then puts the
 * new number of chosen tracks on the Import button and asks for a repaint. LayOut places the range
 * buttons and the scrolling list, while the boxes of blocks and tracks are worked out anew for
 * both drawing and hit tests, so the two agree. Press ends the dialog and hands a copy of the
 * choice to the callback, on Import only.
 */
#include "editor/song/midi_import_dialog.h"

#include <cmath>
#include <utility>

#include "controls/text.h"
#include "editor/song/song_colors.h"
#include "framework/graphics/faces.h"
#include "framework/graphics/graphics.h"
#include "framework/graphics/utf8.h"

namespace editor {

using namespace velmora_seq;

namespace {

constexpr float kWidth = 640, kHeight = 580;
constexpr float kLine = 22, kGap = 6, kRow = 30, kListMargin = 4, kScrollBar = 12, kBox = 16;
// A pull of 3 across and 4 down is 5 units long and still a click; 5 and 5 make about 7.1 and
// scroll the list.
constexpr float kClick = 6;  // units that a click may wander
constexpr int kBlocks = 8;

void DrawBox(IGraphics& g, const IRECT& row, bool on) {
  const IRECT box = IRECT::Sized(row.L + 7, row.MidY() - kBox / 2, kBox, kBox);
  if (on) g.FillRoundRect(look::kFaceOn, box, 3);
  // The mark in the middle is 6 units wide: the box of 16 less 5 on each side.
  if (on) g.FillRect(look::kTextOnFace, box.Inset(5));
  g.DrawRoundRect(on ? look::kFaceOn : look::kCardTextQuiet, box, 3);
}

std::string BlockName(int block) {
  return "OSC " + std::to_string(block + 1);
}

}  // namespace

MidiImportDialog::MidiImportDialog(const std::string& file, const std::vector<ParsedMidiTrack>& tracks,
                                   MidiImportChoice first, Then then)
    : DialogControl("Choose the MIDI tracks to import", kWidth, kHeight),
      mHeading(std::to_string(tracks.size()) + " tracks have notes in " + ValidText(file)),
      mChoice(std::move(first)),
      mThen(std::move(then)) {
  for (size_t i = 0; i < tracks.size(); ++i) {
    const ParsedMidiTrack& track = tracks[i];
    const std::string name = "[" + std::to_string(i + 1) + "] " + ValidText(track.name);
    // Channels count from 0 here and from 1 in the text; a negative one is left out. A line may
    // read "[3] Bass  (Ch 2, 40 notes)".
    const std::string channel = track.channel >= 0 ? "Ch " + std::to_string(track.channel + 1) + ", " : "";
    mTracks.push_back({name, name + "  (" + channel + std::to_string(track.notes.size()) + " notes)"});
  }
  Update();
}

void MidiImportDialog::Update() {
  const int count = mChoice.Selected();
  // Press goes by this order: Cancel is button 0 and Import button 1.
  SetButtons({{"Cancel", false, true}, {"Import (" + std::to_string(count) + ")", true, false, count > 0}});
  SetDirty(false);
}

// --- Places

void MidiImportDialog::LayOut() {
  IRECT inside = Inside();
  float right = inside.R;
  // Goes from right to left, so that NONE ends at the edge and the first range comes last. Without
  // ranges the second one stays empty and takes no room.
  for (int i = kRanges; i-- > 0;) {
    const bool isThere = i != kSecond || HasRanges();
    mRanges[i] = isThere ? IRECT::Sized(right - 66, inside.T, 66, kLine) : IRECT{};
    if (isThere) right -= 66 + kGap;
  }
  // One line holds the heading and the ranges, and two more the blocks if they are shown. That is
  // 34 units without blocks and 90 with them.
  inside.T += static_cast<float>(mChoice.IsTogether() ? 1 : 3) * (kLine + kGap) + kGap;
  mList = inside;
  const float height = static_cast<float>(mTracks.size()) * kRow + 2 * kListMargin;
  mScroll.SetArea(mList, mList.W(), height, PixelsPerUnit());
}

IRECT MidiImportDialog::BlockBox(int block) const {
  if (mChoice.IsTogether()) return {};
  const IRECT inside = Inside();
  const float width = (inside.W() - 3 * kGap) / 4;
  // Four blocks to a line, below the heading: block 5 comes to the second column of the second
  // line.
  return IRECT::Sized(inside.L + static_cast<float>(block % 4) * (width + kGap),
                      inside.T + static_cast<float>(1 + block / 4) * (kLine + kGap), width, kLine);
}

IRECT MidiImportDialog::TrackBox(int track) const {
  const float y = kListMargin + static_cast<float>(track) * kRow;
  // The list's own places become places in the window here, so drawing and hit tests follow the
  // scrolling. Track 2 begins at 64 in the list.
  return mScroll.ToWindow(IRECT::Sized(6, y, mList.W() - 12 - kScrollBar, kRow - 2));
}

void MidiImportDialog::Reveal(int track) {
  const float top = static_cast<float>(track) * kRow;
  // A negative track means that there is nothing to show, as when a block was switched off.
  if (track >= 0) mScroll.Reveal({0, top, 0, top + kRow + 2 * kListMargin});
}

bool MidiImportDialog::IsDirty() {
  // Moves a list that still rolls on by one step per frame, and asks for the next picture as long
  // as it moves.
  if (mScroll.IsMoving() && mScroll.Advance(Graphics()->Now())) SetDirty(false);
  return DialogControl::IsDirty();
}

// --- Pointer

void MidiImportDialog::PressRange(int range) {
  if (range == kNone) {
    mChoice.Clear();
  } else {
    // The second range begins with track 8, counted from 0, which is also the line that Reveal
    // brings into view below.
    mChoice.SelectFrom(range == kFirst ? 0 : kBlocks);
  }
  if (range != kNone) Reveal(range == kFirst ? 0 : kBlocks);
  Update();
}

void MidiImportDialog::ClickBlock(int block, float x) {
  // The box at the left end switches the block; the rest of it, from 22 units on, opens the menu
  // of tracks.
  if (x > BlockBox(block).L + kLine) return AskForTrack(block);
  Reveal(mChoice.SwitchBlock(block));
  Update();
}

void MidiImportDialog::ClickTrack(int track, float x) {
  if (!mChoice.IsTogether() && x >= BlockButton(TrackBox(track)).L) return AskForBlock(track);
  mChoice.Toggle(track);
  Update();
}

void MidiImportDialog::Assign(int track, int block) {
  mChoice.Assign(track, block);
  Reveal(track);
  Update();
}

void MidiImportDialog::AskForTrack(int block) {
  mChoice.Focus(block);
  const int its = mChoice.TrackOf(block);
  mMenu.Clear();
  mMenu.AddItem("Off", -1, its < 0 ? IPopupMenu::kChecked : IPopupMenu::kNoFlags);
  for (int t = 0; t < std::ssize(mTracks); ++t) {
    const int other = mChoice.BlockOf(t);
    // Tells which other block has the track now, so that one sees where it would be taken from.
    const std::string where = other >= 0 && other != block ? "  (" + BlockName(other) + ")" : "";
    mMenu.AddItem(mTracks[t].name + where, t, t == its ? IPopupMenu::kChecked : IPopupMenu::kNoFlags);
  }
  mMenu.SetFunction([this, block](IPopupMenu* menu) {
    const auto* item = menu->GetChosenItem();
    if (!item) return;
    // Tags are track numbers, and -1 is "Off". Turning off needs the track that the block has when
    // the item is chosen; without one nothing happens.
    if (item->GetTag() >= 0)
      Assign(item->GetTag(), block);
    else if (const int track = mChoice.TrackOf(block); track >= 0)
      Assign(track, -1);
  });
  OpenMenu(mMenu, BlockBox(block));
  SetDirty(false);
}

void MidiImportDialog::AskForBlock(int track) {
  const int its = mChoice.BlockOf(track);
  mMenu.Clear();
  mMenu.AddItem("Don't import", -1, its < 0 ? IPopupMenu::kChecked : IPopupMenu::kNoFlags);
  for (int b = 0; b < kBlocks; ++b) {
    const int other = mChoice.TrackOf(b);
    const std::string who = other >= 0 && other != track ? "  (" + mTracks[other].name + ")" : "";
    mMenu.AddItem(BlockName(b) + who, b, b == its ? IPopupMenu::kChecked : IPopupMenu::kNoFlags);
  }
  mMenu.SetFunction([this, track](IPopupMenu* menu) {
    // The tag is the block, or -1 for "Don't import", and Assign takes both as they are.
    if (const auto* item = menu->GetChosenItem()) Assign(track, item->GetTag());
  });
  OpenMenu(mMenu, BlockButton(TrackBox(track)));
}

void MidiImportDialog::OnMouseDown(float x, float y, const IMouseMod& mod) {
  mPressed = -1;
  for (int i = 0; i < kRanges; ++i)
    if (mRanges[i].Contains(x, y)) return PressRange(i);
  for (int b = 0; b < kBlocks; ++b)
    if (BlockBox(b).Contains(x, y)) return ClickBlock(b, x);
  // Must come before the search for a track, as TrackBox also gives places for lines that are
  // scrolled out of the list.
  if (!mList.Contains(x, y)) return DialogControl::OnMouseDown(x, y, mod);
  if (mScroll.GrabThumb(x, y)) return SetDirty(false);
  // The press may become a click or a pull, so the content is held at once and the track only
  // remembered. OnMouseDrag or OnMouseUp decides.
  mScroll.GrabContent(x, y);
  mPressX = x;
  mPressY = y;
  for (int t = 0; t < std::ssize(mTracks); ++t)
    if (TrackBox(t).Contains(x, y)) mPressed = t;
}

void MidiImportDialog::OnMouseDrag(float x, float y, float, float, const IMouseMod&) {
  if (mPressed >= 0 && std::hypot(x - mPressX, y - mPressY) < kClick) return;
  // Once it has wandered the press stays a pull, even if it comes back to where it began.
  mPressed = -1;
  mScroll.Pull(x, y);
}

void MidiImportDialog::OnMouseUp(float x, float y, const IMouseMod& mod) {
  mScroll.LetGo();
  // Goes by where the press began, so a finger that slips a little can't get from the name to the
  // button beside it.
  if (const int track = std::exchange(mPressed, -1); track >= 0) return ClickTrack(track, mPressX);
  DialogControl::OnMouseUp(x, y, mod);
}

void MidiImportDialog::OnTouchCancelled(float x, float y, const IMouseMod& mod) {
  mScroll.LetGo();
  mPressed = -1;
  DialogControl::OnTouchCancelled(x, y, mod);
}

void MidiImportDialog::Press(int button) {
  // The function holds its own copies and nothing of the dialog, so it can still run when the
  // dialog is gone. For Cancel it holds an empty callback.
  Finish([then = button == 1 ? std::move(mThen) : nullptr, choice = mChoice] {
    if (then) then(choice);
  });
}

// --- Picture

void MidiImportDialog::DrawInside(IGraphics& g) {
  const auto text = [&](const std::string& what, const IRECT& box, IColor color,
                        EAlign align = EAlign::Near) {
    controls::DrawFittedText(g, {13, color, kRegularFont, align}, what, box);
  };
  const IRECT inside = Inside();
  text(mHeading, {inside.L, inside.T, mRanges[0].L - 8, inside.T + kLine}, look::kCardTextQuiet);
  // In the order of Range. With eight tracks or fewer the first button stands for all of them.
  const char* const ranges[] = {HasRanges() ? "1-8" : "ALL", "9-16", "NONE"};
  for (int i = 0; i < kRanges; ++i) {
    if (mRanges[i].Empty()) continue;
    DrawFace(g, mRanges[i], look::kCardCell, {});
    text(ranges[i], mRanges[i], look::kCardText, EAlign::Center);
  }
  for (int b = 0; b < kBlocks && !mChoice.IsTogether(); ++b) {
    const IRECT box = BlockBox(b);
    const int track = mChoice.TrackOf(b);
    DrawFace(g, box, look::kCardCell, {});
    if (mChoice.FocusedBlock() == b) g.DrawRoundRect(song::kFocusLine, box, look::kCorner, 1.5f);
    DrawBox(g, box, track >= 0);
    text(BlockName(b) + (track < 0 ? ": off" : ": " + mTracks[track].name),
         {box.L + 28, box.T, box.R - 4, box.B}, track < 0 ? look::kCardTextQuiet : look::kCardText);
  }

  DrawWell(g, mList);
  g.PathClipRegion(mList.Inset(2));
  for (int t = 0; t < std::ssize(mTracks); ++t) {
    const IRECT row = TrackBox(t);
    // Lines out of view are skipped; those cut by the edge are drawn and clipped.
    if (!row.Intersects(mList)) continue;
    const int block = mChoice.BlockOf(t);
    if (block >= 0) g.FillRoundRect(look::kCardCell, row);
    DrawBox(g, row, block >= 0);
    // Without blocks the button shrinks to no width at the right end, so the name gets the whole
    // line.
    const IRECT button = mChoice.IsTogether() ? row.FromRight(0) : BlockButton(row);
    text(mTracks[t].text, {row.L + 30, row.T, button.L - 6, row.B}, look::kCardText);
    if (mChoice.IsTogether()) continue;
    DrawFace(g, button, block >= 0 ? look::kFaceOn : look::kCardCell, {});
    text(block >= 0 ? BlockName(block) : "Assign", button,
         block >= 0 ? look::kTextOnFace : look::kCardTextQuiet, EAlign::Center);
  }
  mScroll.DrawThumbs(g);
  g.PathClipRegion();
}

}  // namespace editor
