#include "editor/song/note_part.h"

#include "editor/song/note_gestures.h"
#include "editor/song/note_paint.h"

namespace editor {

SongGesturePtr NotePart::PressButton(SongButton button, const SongPointer& at) {
  switch (button) {
    case SongButton::kDone:
      mDesk.Close();
      break;
    case SongButton::kClear:  // the slider lies over these two
    case SongButton::kRecord:
      return PressVelocity(mTools, mDesk, at);
    case SongButton::kMirror:
      mDesk.Mirror();
      break;
    case SongButton::kCopy:
      mDesk.Copy();
      break;
    case SongButton::kPaste:
      mDesk.Paste();
      break;
    case SongButton::kJoin:
      if (mDesk.CanJoin()) mDesk.Join();
      break;
    default:
      break;
  }
  return std::make_unique<SongGesture>();  // all is done, and nobody else takes it
}

SongGesturePtr NotePart::Press(const SongTarget& target, const SongPointer& at) {
  if (!mDesk.IsOpen()) return nullptr;
  if (target.kind == SongTarget::kNotes) {
    SongGesturePtr gesture = PressNotes(mTools, mDesk, at);
    return gesture ? std::move(gesture) : std::make_unique<SongGesture>();
  }
  if (target.kind != SongTarget::kButton) return nullptr;
  const auto button = static_cast<SongButton>(target.number);
  constexpr SongButton kIts[] = {SongButton::kDone,   SongButton::kClear, SongButton::kRecord,
                                 SongButton::kMirror, SongButton::kCopy,  SongButton::kPaste,
                                 SongButton::kJoin};
  return std::find(std::begin(kIts), std::end(kIts), button) == std::end(kIts) ? nullptr
                                                                               : PressButton(button, at);
}

bool NotePart::DoubleClick(const SongTarget& target, const SongPointer& at) {
  if (!mDesk.IsOpen()) {
    const bool isClip = target.kind == SongTarget::kClip || target.kind == SongTarget::kClipEdge;
    if (!isClip || velmora_seq::KindOfRow(target.row) == velmora_seq::RowKind::kAudio) return false;
    mDesk.Open(target.clip);
    return true;
  }
  const velmora_seq::Item* clip = mDesk.Clip();
  const uint32_t note = target.kind == SongTarget::kNotes && clip ? NoteAt(mTools, *clip, at.x, at.y) : 0;
  if (note == 0) return false;
  mDesk.Erase(mDesk.Has(note) ? mDesk.Chosen() : velmora_seq::NoteChoice{note});
  return true;
}

std::string NotePart::LabelOf(SongButton button) const {
  return mDesk.IsOpen() && button == SongButton::kDone ? "BACK" : "";
}

std::optional<bool> NotePart::CanPress(SongButton button) const {
  if (!mDesk.IsOpen()) return {};
  if (button == SongButton::kMirror || button == SongButton::kCopy) return !mDesk.Chosen().empty();
  if (button == SongButton::kPaste) return mDesk.CanPaste();
  if (button == SongButton::kJoin) return mDesk.CanJoin();
  return {};
}

std::string NotePart::Title() const {
  const int row = mTools.model.FocusedRow();
  return mDesk.IsOpen() ? "OSC " + std::to_string(row + 1) + " / MIDI NOTES" : "";
}

bool NotePart::Key(const iplug::IKeyPress& key) {
  if (!mDesk.IsOpen()) return false;
  if (key.VK == iplug::kVK_ESCAPE) {
    mDesk.Close();
  } else if (key.VK == iplug::kVK_DELETE || key.VK == iplug::kVK_BACK) {
    mDesk.Erase(mDesk.Chosen());
  } else {
    return false;
  }
  return true;
}

void NotePart::Draw(iplug::igraphics::IGraphics& g, const SongPlaces&) {
  if (mDesk.IsOpen()) PaintNotes(g, mTools, mDesk);
}

void NotePart::DrawMoving(iplug::igraphics::IGraphics& g, const SongPlaces&) {
  if (mDesk.IsOpen()) PaintNoteCursor(g, mTools, mDesk);
}

}  // namespace editor
