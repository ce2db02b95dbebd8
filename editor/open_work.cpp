/*
 * Decides from the open cards whether undo, new media and key commands may pass, and fetches the
 * sentence about unimported work. No answer is stored; each question looks at the card stack
 * again.
 */
#include "editor/open_work.h"

#include "editor/pictures/image_sample_overlay.h"
#include "editor/samples/sample_slicer_overlay.h"

namespace editor {
namespace {

using controls::Card;
using controls::CardId;

// A card that is hidden but waiting counts as open; a null one doesn't.
bool IsOpen(const Card* card) {
  return card && (!card->IsHidden() || card->IsWaiting());
}

}  // namespace

// Large keys show nothing of the sound either.
bool OpenWork::AllowsUndo() const {
  // With large keys open, TakesMedia decides, which also counts a picture or slicer card that
  // waits while hidden.
  if (mCards.IsOpen(CardId::kBigKeys)) return TakesMedia();
  return !mCards.IsOpen(CardId::kPicture) && !mCards.IsOpen(CardId::kSlicer);
}

bool OpenWork::TakesMedia() const {
  return !IsOpen(mCards.Find(CardId::kPicture)) && !IsOpen(mCards.Find(CardId::kSlicer));
}

bool OpenWork::IsVeiled() const {
  for (int i = 0; i < static_cast<int>(CardId::kNone); ++i) {
    const auto id = static_cast<CardId>(i);
    if (mCards.IsOpen(id) && SizeOf(id) == controls::CardSize::kVeil) return true;
  }
  return false;
}

std::string OpenWork::Unfinished() const {
  const auto* pictures = static_cast<const ImageSampleOverlay*>(mCards.Find(CardId::kPicture));
  const auto* slicer = static_cast<const SampleSlicerOverlay*>(mCards.Find(CardId::kSlicer));
  std::string work = IsOpen(pictures) ? pictures->Unfinished() : "";
  // The picture's sentence goes first; the slicer is asked when that one is empty.
  return work.empty() && IsOpen(slicer) ? slicer->Unfinished() : work;
}

void OpenWork::OnIdle() const {
  if (auto* pictures = static_cast<ImageSampleOverlay*>(mCards.Find(CardId::kPicture))) pictures->OnIdle();
  if (auto* slicer = static_cast<SampleSlicerOverlay*>(mCards.Find(CardId::kSlicer))) slicer->OnIdle();
}

}  // namespace editor
