/*
 * Dropped files and files queued by Open meet in Drop, which offers them to Take until one is
 * accepted. Take tells web links, files that hold a link, presets, songs and media apart and hands
 * each to its owner. Pictures from the web are downloaded first and come back through OnIdle,
 * which takes up at most one thing per call and starts nothing while the user is busy with a
 * dialog, menu, text entry or drag. AttachChooser has to run before Drop and OnIdle, as mChooser
 * and mSign are null until then.
 */
#include "editor/velmora/outside_files.h"

#include <algorithm>
#include <filesystem>

#include "controls/preset_actions.h"
#include "editor/cards/fetch_sign.h"
#include "editor/cards/shared_import.h"
#include "editor/open_work.h"
#include "editor/services.h"
#include "instrument/core/state/sample_files.h"
#include "instrument/core/state/sample_finder.h"
#include "instrument/core/velmora.h"
#include "instrument/media/supported_files.h"
#include "support/files.h"
#include "support/paths.h"
#include "support/text.h"

namespace editor {
namespace {

std::string EndingOf(const std::string& path) {
  return LowerAscii(std::filesystem::path(path).extension().string());
}

}  // namespace

bool IsLink(const std::string& text) {
  const std::string start = LowerAscii(text.substr(0, 8));
  return start.starts_with("http://") || start.starts_with("https://");
}

OutsideFiles::OutsideFiles(Velmora& velmora, IGraphics& graphics, const Services& services,
                           std::function<std::string()> page)
    : mVelmora(velmora), mGraphics(graphics), mServices(services), mPage(std::move(page)) {}
OutsideFiles::~OutsideFiles() = default;

void OutsideFiles::AttachChooser() {
  mChooser = mGraphics.AttachControl(new SharedImportOscChooserControl(
      [this](int block, const std::string& path) { mServices.samples->ImportSample(block, path); }));
  mSign = mGraphics.AttachControl(new FetchSign);
}

// Endings are tried first, so the file is opened only when none of them is known.
OutsideFiles::Kind OutsideFiles::KindOf(const std::string& path) {
  const std::string ending = EndingOf(path);
  if (SupportsPicturePath(path)) return Kind::kMedia;
  if (ending == ".mid" || ending == ".midi") return Kind::kSong;
  if (ending == ".fxp" || ending == ".zip") return Kind::kPreset;
  if (IsSampleName(path)) return Kind::kMedia;
  // Without a known ending, the beginning may tell.
  InputFile file;
  char start[4] = {};
  // A file that can't be opened or gives fewer than four bytes is nothing, even if it has no
  // ending.
  if (!file.Open(path) || file.ReadAt(0, start, 4) != 4) return Kind::kNothing;
  const std::string_view mark(start, 4);
  if (mark == "MThd") return Kind::kSong;
  if (mark == "PK\3\4" || mark == "CcnK") return Kind::kPreset;
  // With no ending at all the file is still tried as media, but an ending that is unknown here is
  // turned down.
  return ending.empty() ? Kind::kMedia : Kind::kNothing;
}

void OutsideFiles::Drop(const std::vector<std::string>& paths, float x, float y) {
  const Place place{x, y};
  if (std::any_of(paths.begin(), paths.end(), [&](const std::string& path) { return Take(path, place); }))
    return;
  // Only the first name is told, though none of the paths could be used.
  const std::string name = paths.empty() ? "" : std::filesystem::path(paths.front()).filename().string();
  mVelmora.Tell("Import", "\"" + name + "\" is no sound, film, picture, song or preset that can be read.");
}

bool OutsideFiles::Take(const std::string& text, const Place& place) {
  if (IsLink(text)) {
    // Paths from Open arrive with x = -1. They must not ask mPage, since that speaks of the last
    // drop and not of them.
    const bool wasDropped = place.x >= 0;  // then a browser may have told more
    FetchPicture(wasDropped && mPage ? PictureAddress(text, mPage()) : text, place);
    return true;
  }
  const std::string path = CleanFilePath(text);
  if (path.empty()) return false;
  // This comes before KindOf, since what counts is the address inside and not the kind of file
  // that holds it.
  if (const std::string link = LinkInFile(path); !link.empty()) {
    FetchPicture(link, place);
    return true;
  }
  switch (KindOf(path)) {
    case Kind::kPreset:
      controls::ImportPresets(mGraphics, mServices.presets, path);
      return true;
    case Kind::kSong:
      // A refusal by the cards is passed on as false, so Drop goes on to the next path.
      return mServices.cards.TakeFile(path);
    case Kind::kMedia:
      TakeMedia(path, place);
      return true;
    default:
      return false;
  }
}

// Onto the display of an oscillator, or else the user is asked. What a card covers can't be meant.
void OutsideFiles::TakeMedia(const std::string& path, const Place& place) {
  // The place isn't kept with the path. When its turn comes in OnIdle it has none, so the user is
  // asked even if it was dropped on an oscillator.
  if (!OpenWork(mServices.cards).TakesMedia()) return mMedia.push_back(path);
  // Without a place there is no control, the parameter index becomes -1, and the path ends at the
  // question below.
  const IControl* control = place.x >= 0 ? mGraphics.GetMouseControl(place.x, place.y, false) : nullptr;
  const ParamPlace param = mServices.host.Params().PlaceOf(control ? control->GetParamIdx() : -1);
  if (control && control->IsWaveformMenu() && param.param == BlockParam::kWaveform)
    return mServices.samples->ImportSample(param.block, path);
  mChooser->PromptForSharedImport(path, place.x, place.y);
}

// --- From the web

void OutsideFiles::FetchPicture(const std::string& address, const Place& place) {
  mDownloads.push_back({std::make_unique<PictureDownload>(address), place});
  mSign->ShowAt(place.x, place.y);
}

void OutsideFiles::OnIdle() {
  const auto isOnItsWay = [](const Download& download) { return !download.picture->HasEnded(); };
  // The sign stays until the last download has ended, whether or not the ended ones have been
  // taken yet.
  if (!mSign->IsHidden() && std::none_of(mDownloads.begin(), mDownloads.end(), isOnItsWay)) mSign->Hide(true);
  const bool isBusy = mGraphics.IsDialogOpen() || mGraphics.IsMenuOpen() || mGraphics.IsTextEntryActive() ||
                      mGraphics.ControlIsCaptured();  // no question opens below a hand
  for (Download& download : mDownloads) {
    if (download.isTaken || isBusy || !download.picture->HasEnded()) continue;
    // The entry stays in the list for the sake of its file, so this mark is what keeps it from
    // being taken again at the next call.
    download.isTaken = true;
    if (!download.picture->Error().empty()) {
      mVelmora.Tell("Image URL Import", download.picture->Error());
    } else {
      TakeMedia(download.picture->File().string(), download.place);
    }
    // One per call: TakeMedia may just have opened a question, and isBusy was worked out before
    // that.
    return;
  }
  // A message that came over the question has pushed it aside.
  if (const std::string left = mChooser->TakeLeft(); !left.empty() && mGraphics.IsDialogOpen())
    mMedia.push_front(left);
  // What was pushed aside is put back even while busy, and at the front, so that it is asked again
  // before newer media.
  if (isBusy) return;
  if (!mMedia.empty() && OpenWork(mServices.cards).TakesMedia()) {
    const std::string path = std::move(mMedia.front());
    mMedia.pop_front();
    return TakeMedia(path, {});
  }
  if (mWaiting.empty()) return;
  const std::string path = std::move(mWaiting.front());
  mWaiting.pop_front();
  // A single path at (-1, -1) takes the same way as a drop, including the message if it can't be
  // used.
  Drop({path}, -1, -1);
}

}  // namespace editor
