/*
 * Runs the dialog in which somebody picks a path from the listing of a folder. GoTo reads a folder
 * into mEntries; clicks, keys, places and typed paths lead there or to Select, which sets the
 * selection and, for a file, the name. Confirm builds the path from mode, folder, name and
 * selection, asks before it replaces a file, and gives the answer to the handler through Finish.
 * LayOut sets the rectangles that both the drawing and the hit tests use, so the two agree.
 */
#include "framework/graphics/dialogs/file_chooser.h"

#include <cmath>
#include <cstdio>
#include <map>
#include <utility>

#include "framework/graphics/faces.h"
#include "framework/graphics/fitted_text.h"
#include "framework/graphics/utf8.h"

namespace iplug::igraphics {
namespace {

constexpr float kRow = 26, kPlacesWidth = 132, kFieldHeight = 28, kGap = 10, kScrollBar = 8, kListMargin = 4;
constexpr IText kRowText{14, look::kCardText, kRegularFont, EAlign::Near};
constexpr int kMaxNameBytes = 240;  // of 255 that a file system takes, with room for an ending

const char* TitleOf(FileChooser::EMode mode) {
  return mode == FileChooser::EMode::Open   ? "Open"
         : mode == FileChooser::EMode::Save ? "Save"
                                            : "Choose a Folder";
}

// By the endings that were asked for. [UI thread]
std::string& LastFolder(const std::string& endings) {
  // Endings not seen before get an empty string here, which the constructor turns into the home
  // folder.
  static std::map<std::string, std::string> folders;
  return folders[endings];
}

std::string SizeText(int64_t bytes) {
  char text[32];
  // Kilobytes are rounded up, so that a file of 1 byte shows 1 kB and not 0. Megabytes go to the
  // nearest: 1,499,999 bytes show 1 MB, 1,500,000 show 2 MB.
  if (bytes < 1000 * 1000) {
    std::snprintf(text, sizeof text, "%d kB", static_cast<int>((bytes + 999) / 1000));
  } else {
    std::snprintf(text, sizeof text, "%d MB", static_cast<int>((bytes + 500000) / 1000000));
  }
  return text;
}

void DrawFolderIcon(Painter& g, float x, float y, IColor c) {
  g.FillRoundRect(c, {x, y - 6, x + 7, y}, 1.5f);
  g.FillRoundRect({look::Lighter(c, 0.15f), c}, {x, y - 4, x + 15, y + 6}, 1.5f);
}

void DrawFileIcon(Painter& g, float x, float y, IColor c) {
  g.DrawRoundRect(c, {x + 2, y - 7, x + 13, y + 7}, 1.5f);
  for (int i = -1; i <= 1; ++i) {
    g.FillRect(c, IRECT::Around(x + 7.5f, y + static_cast<float>(i) * 3, 5, 1));
  }
}

}  // namespace

// The endings must not be null, since mKind is built from them as a string; an empty list lets
// every file through.
FileChooser::FileChooser(EMode mode, std::string name, const std::string& folder, const char* extensions,
                         IGraphics::FileHandler handler, const std::string& title)
    : DialogControl(title.empty() ? TitleOf(mode) : title, 680, 520),
      mMode(mode),
      mKind(extensions),
      mEndings(extensions),
      mHandler(std::move(handler)) {
  // A folder that is gone gives way to its nearest ancestor that exists: "/a/b/c" becomes "/a"
  // when b is missing.
  mFolder = folder.empty() ? LastFolder(mKind) : folder;
  while (mFolder.size() > 1 && !IsFolder(mFolder)) mFolder = ParentFolder(mFolder);
  // Climbing as far as the root counts as finding nothing, and so does a relative path; both begin
  // at home.
  if (mFolder.size() <= 1 || mFolder[0] != '/') mFolder = HomeFolder();
  mName = mMode == EMode::Save ? mEndings.Complete(name) : "";
  SetTextEntryLength(kMaxNameBytes);
  SetDblAsSingleClick(false);
  FindPlaces();
  // This also makes the buttons for the first time.
  AskToReplace(false);
}

void FileChooser::FindPlaces() {
  const std::string home = HomeFolder();
  // Home and Computer are listed without a check; the folders between them have to exist.
  mPlaces.push_back({"Home", home, {}});
  for (const char* name : {"Desktop", "Documents", "Downloads", "Music", "Pictures", "Videos"}) {
    if (IsFolder(JoinPath(home, name))) mPlaces.push_back({name, JoinPath(home, name), {}});
  }
  mPlaces.push_back({"Computer", "/", {}});
}

void FileChooser::AskToReplace(bool ask) {
  mAsksToReplace = ask;
  const char* action = mMode == EMode::Open ? "Open" : mMode == EMode::Save ? "Save" : "Choose";
  // Press goes by this order: button 0 leads back, button 1 goes on. UpdateButtons then enables or
  // disables the new button 1.
  SetButtons({{ask ? "Back" : "Cancel", ask, true}, {ask ? "Replace" : action, !ask, false}});
  UpdateButtons();
}

// Opening needs no more than a name, even if the folder couldn't be listed. Saving needs a name
// and a readable folder, and choosing a folder depends on the folder alone.
void FileChooser::UpdateButtons() {
  const bool ready =
      mMode == EMode::Folder ? mReadable : !mName.empty() && (mReadable || mMode == EMode::Open);
  EnableButton(1, ready);
}

void FileChooser::LayOut() {
  IRECT inside = Inside();
  mPathRect = IRECT::Sized(inside.L, inside.T, inside.W(), kFieldHeight);
  inside.T += kFieldHeight + kGap;
  if (mMode == EMode::Save) {
    // The name row is cut off the bottom before the places and the list take their share, so that
    // both end above it.
    mNameRect = inside.FromBottom(kFieldHeight);
    mNameRect.L += kPlacesWidth + kGap;
    inside.B -= kFieldHeight + kGap;
  }
  // Without room for two columns the places go. Their rectangles then come out empty, which hides
  // them from drawing and from clicks.
  const bool narrow = inside.W() < 420;
  mPlacesRect = narrow ? IRECT{} : inside.FromLeft(kPlacesWidth);
  mListRect = inside;
  if (!narrow) mListRect.L += kPlacesWidth + kGap;
  for (size_t i = 0; i < mPlaces.size(); ++i) {
    const float y = mPlacesRect.T + static_cast<float>(i) * kRow;
    // A place that doesn't fit as a whole is left out: in a height of 100, three rows of 26 fit,
    // and the fourth would end at 104.
    mPlaces[i].rect =
        y + kRow <= mPlacesRect.B ? IRECT::Sized(mPlacesRect.L, y, kPlacesWidth, kRow) : IRECT{};
  }
  MeasureList();
  // The first layout opens the name field, which needs mNameRect; later ones, as after a resize,
  // leave the field alone.
  if (!std::exchange(mIsPlaced, true)) EditName();
}

// A new file's name can be typed at once, in each folder that somebody clicks.
void FileChooser::EditName() {
  // In the other modes this does nothing, so callers needn't look at the mode.
  if (mMode == EMode::Save) EditText(kRowText, mNameRect, ValidText(mName));
}

// --- Folder and list

void FileChooser::GoTo(const std::string& folder) {
  mFolder = folder;
  mReadable = ListFolder(folder, mEndings, mMode == EMode::Folder, mEntries);
  // Both are indices into the former entries and could lie past the end of the new ones.
  mSelected = mHoveredEntry = -1;
  // When opening, the name belonged to the folder that was left. When saving, it stays, so that
  // one can type it first and look for the folder afterwards. Whoever wants a name set along with
  // the folder must set it after this call.
  if (mMode == EMode::Open) mName.clear();
  MeasureList();
  mScroll.JumpTo(0, 0);
  UpdateButtons();
  SetDirty(false);
}

void FileChooser::MeasureList() {
  // Ten entries make 10 * 26 + 2 * 4 = 268. The height depends on the entries and the area on the
  // layout, so GoTo and LayOut both call this.
  const float height = static_cast<float>(mEntries.size()) * kRow + 2 * kListMargin;
  mScroll.SetArea(mListRect, mListRect.W(), height, PixelsPerUnit());
}

bool FileChooser::IsDirty() {
  // Asking also moves the list on to the present time. It has to happen before the base class
  // answers, so that this very answer includes the new position.
  if (mScroll.IsMoving() && mScroll.Advance(Graphics()->Now())) SetDirty(false);
  return DialogControl::IsDirty();
}

IRECT FileChooser::EntryRect(int entry) const {
  const float y = kListMargin + static_cast<float>(entry) * kRow;
  // The right edge lies 4 + kScrollBar inside the list, the same limit that EntryAt sets for x.
  const IRECT r = mScroll.ToWindow(IRECT::Sized(4, y, mListRect.W() - 8 - kScrollBar, kRow));
  // A row that is partly in view keeps its full height; the clip region in DrawInside cuts it.
  return r.T < mListRect.B && r.B > mListRect.T ? r : IRECT{};
}

int FileChooser::EntryAt(float x, float y) const {
  if (!mListRect.Contains(x, y) || x > mListRect.R - 4 - kScrollBar) return -1;
  // Unscrolled, 50 below the top gives (50 - 4) / 26 = 1.77, which is entry 1. In the margin above
  // the first row the quotient is slightly negative; floor makes it -1, where a plain cast would
  // give entry 0.
  const int entry = static_cast<int>(std::floor((y - mListRect.T - kListMargin + mScroll.Y()) / kRow));
  return entry >= 0 && entry < static_cast<int>(mEntries.size()) ? entry : -1;
}

void FileChooser::Select(int entry) {
  mSelected = entry;
  // A folder leaves the name as it is, so that a name to save under outlasts a look around.
  if (entry >= 0 && !mEntries[entry].isFolder) mName = mEntries[entry].name;
  const float top = static_cast<float>(entry) * kRow;
  // The range is the row with a margin above and below, so the first entry brings the list right
  // to its top.
  if (entry >= 0) mScroll.Reveal({0, top, 0, top + kRow + 2 * kListMargin});
  UpdateButtons();
  SetDirty(false);
}

void FileChooser::OpenEntry(int entry) {
  // Selecting comes first because it sets the name that Confirm uses for a file.
  Select(entry);
  if (mEntries[entry].isFolder) {
    GoTo(JoinPath(mFolder, std::string(mEntries[entry].name)));
  } else {
    Confirm();
  }
}

// --- Answer

std::string FileChooser::ChosenPath() const {
  if (mMode == EMode::Folder) {
    // A marked folder is the answer itself; with nothing marked it is the folder whose contents
    // are shown.
    const bool into = mSelected >= 0 && mEntries[mSelected].isFolder;
    return into ? JoinPath(mFolder, mEntries[mSelected].name) : mFolder;
  }
  return JoinPath(mFolder, mMode == EMode::Save ? mEndings.Complete(mName) : mName);
}

void FileChooser::Confirm() {
  const std::string path = ChosenPath();
  if (mMode == EMode::Save) {
    // From here on the name has its ending, so the question shows what would really be replaced.
    mName = mEndings.Complete(mName);
    // A name that belongs to a folder leads into it and gives no answer yet.
    if (IsFolder(path)) return GoTo(path);
    // With "wav" asked for, "take" becomes "take.wav". If that exists, the first call only asks;
    // "Replace" calls again with mAsksToReplace set and gets past this line.
    if (FileExists(path) && !mAsksToReplace) return AskToReplace(true);
  }
  // A chosen folder is remembered by its parent, so that the next dialog lists it among its
  // neighbours.
  LastFolder(mKind) = mMode == EMode::Folder ? ParentFolder(path) : mFolder;
  // The closure owns the handler and copies of both strings, so it needs none of this object's
  // members when it runs.
  Finish([handler = std::move(mHandler), path, folder = mMode == EMode::Folder ? path : mFolder] {
    if (handler) handler(path, folder);
  });
}

void FileChooser::Press(int button) {
  if (button == 1) return Confirm();
  // While the question is up, the first button takes back the question and not the dialog.
  if (mAsksToReplace) return AskToReplace(false);
  Finish([handler = std::move(mHandler), folder = mFolder] {
    // An empty path tells the handler that nothing was chosen.
    if (handler) handler("", folder);
  });
}

bool FileChooser::Answer(const std::string& answer) {
  // Only an absolute path is an answer for this class; the rest, such as a button's label, is left
  // to the base class.
  if (answer.empty() || answer[0] != '/') return DialogControl::Answer(answer);
  if (mMode == EMode::Folder) {
    GoTo(answer);
  } else {
    GoTo(ParentFolder(answer));
    // This has to follow GoTo, which clears the name when opening. "/a/b.wav" lists "/a" and sets
    // "b.wav".
    mName = answer.substr(answer.rfind('/') + 1);
  }
  Confirm();
  return true;
}

// --- Pointer and keys

void FileChooser::OnMouseDown(float x, float y, const IMouseMod& mod) {
  // The question covers the list, so presses must not reach what lies beneath it.
  if (mAsksToReplace) return DialogControl::OnMouseDown(x, y, mod);
  // There is no return here: a finger that may begin to scroll also selects the row under it.
  if (mod.IsTouch() && mListRect.Contains(x, y)) mScroll.GrabContent(x, y);
  if (mScroll.GrabThumb(x, y)) {
    SetDirty(false);
  } else if (mPathRect.FromLeft(kFieldHeight).Contains(x, y)) {
    GoTo(ParentFolder(mFolder));
    EditName();
  } else if (mNameRect.Contains(x, y)) {
    EditName();
  } else if (const int entry = EntryAt(x, y); entry >= 0) {
    Select(entry);
  } else {
    for (const Place& place : mPlaces) {
      if (!place.rect.Contains(x, y)) continue;
      GoTo(place.folder);
      return EditName();
    }
    // What hits nothing of this class may be one of the buttons.
    DialogControl::OnMouseDown(x, y, mod);
  }
}

void FileChooser::OnMouseDblClick(float x, float y, const IMouseMod& mod) {
  const int entry = mAsksToReplace ? -1 : EntryAt(x, y);
  if (entry >= 0) {
    // This is read beforehand, because OpenEntry may fill mEntries anew, and then the index means
    // something else.
    const bool isFolder = mEntries[entry].isFolder;
    OpenEntry(entry);
    if (isFolder) EditName();
  } else {
    // Elsewhere a double click counts as another press, so two quick clicks on the arrow go up two
    // folders.
    OnMouseDown(x, y, mod);
  }
}

void FileChooser::OnMouseDrag(float x, float y, float, float, const IMouseMod&) {
  mScroll.Pull(x, y);
}

void FileChooser::OnMouseUp(float x, float y, const IMouseMod& mod) {
  mScroll.LetGo();
  DialogControl::OnMouseUp(x, y, mod);
}

void FileChooser::OnMouseOver(float x, float y, const IMouseMod& mod) {
  DialogControl::OnMouseOver(x, y, mod);
  const int entry = mAsksToReplace ? -1 : EntryAt(x, y);
  int place = -1;
  for (size_t i = 0; i < mPlaces.size(); ++i) {
    if (mPlaces[i].rect.Contains(x, y)) place = static_cast<int>(i);
  }
  // Moving about within one row changes nothing in the picture, so it asks for no drawing.
  if (entry != mHoveredEntry || place != mHoveredPlace) SetDirty(false);
  mHoveredEntry = entry;
  mHoveredPlace = place;
}

void FileChooser::OnMouseWheel(float, float, const IMouseMod& mod, float d) {
  mScroll.Wheel(mod, d);
}

bool FileChooser::OnKeyDown(float x, float y, const IKeyPress& key) {
  const int last = static_cast<int>(mEntries.size()) - 1;
  // Past this line there is at least one entry, so the limits below give Select a valid index.
  if (mAsksToReplace || last < 0) return DialogControl::OnKeyDown(x, y, key);
  switch (key.VK) {
    case kVK_UP:
      // With nothing selected, mSelected is -1, and both Up and Down arrive at entry 0.
      Select(std::max(mSelected - 1, 0));
      return true;
    case kVK_DOWN:
      Select(std::min(mSelected + 1, last));
      return true;
    case kVK_PRIOR:
      Select(std::max(mSelected - 10, 0));
      return true;
    case kVK_NEXT:
      Select(std::min(mSelected + 10, last));
      return true;
    case kVK_BACK:
      GoTo(ParentFolder(mFolder));
      return true;
    case kVK_RETURN:
      // When choosing a folder, the marked one is the answer, so Return doesn't step into it but
      // goes on to the base class.
      if (mMode != EMode::Folder && mSelected >= 0 && mEntries[mSelected].isFolder) {
        OpenEntry(mSelected);
        return true;
      }
      break;
    default:
      break;
  }
  return DialogControl::OnKeyDown(x, y, key);
}

// Goes where a typed path leads, and gives what is left of it: the name, or nothing when it is a folder.
std::string FileChooser::FollowPath(std::string typed) {
  if (typed.starts_with("~/")) typed.replace(0, 1, HomeFolder());
  // What isn't an absolute path goes back unchanged, slashes included; the caller replaces those.
  if (typed.empty() || typed[0] != '/') return typed;
  // "/music/new.wav" lists "/music" and leaves "new.wav"; "/music", being a folder, is listed and
  // leaves nothing.
  GoTo(IsFolder(typed) ? typed : ParentFolder(typed));
  return IsFolder(typed) ? "" : typed.substr(typed.rfind('/') + 1);
}

void FileChooser::OnTextEntryCompletion(const char* text, int) {
  if (!text) return;
  mSelected = -1;  // Return means the name now
  std::string name = FollowPath(text);
  // A slash left in the name would point into another folder: "a/b" becomes "a-b".
  std::replace(name.begin(), name.end(), '/', '-');
  while (!name.empty() && (name.front() == ' ' || name.front() == '.'))
    name.erase(0, 1);  // it would be hidden
  // The cut after 240 bytes can split the last character, so that one is dropped: 300 plain
  // letters become 239.
  if (name.size() > kMaxNameBytes)
    name.resize(BytePosition(name, CountCharacters(name.substr(0, kMaxNameBytes)) - 1));
  // Names that aren't text keep their bytes as long as nobody rewrites them.
  if (!name.empty() && name != ValidText(mName)) mName = name;
  UpdateButtons();
  SetDirty(false);
}

// --- Picture

void FileChooser::DrawInside(IGraphics& g) {
  // OnMouseDown takes the same square at the left of the path for the way up.
  const IRECT up = mPathRect.FromLeft(kFieldHeight);
  DrawWell(g, mPathRect);
  g.PathClear();
  g.PathMoveTo(up.MidX() - 5, up.MidY() + 2);
  g.PathLineTo(up.MidX(), up.MidY() - 3);
  g.PathLineTo(up.MidX() + 5, up.MidY() + 2);
  g.PathStroke(look::kCardText, 2, EJoin::Round);
  const IRECT path = {up.R + 4, mPathRect.T, mPathRect.R - 8, mPathRect.B};
  g.DrawText(kRowText, FittedEnd(g, kRowText, ValidText(mFolder), path.W()), path);

  for (size_t i = 0; i < mPlaces.size(); ++i) {
    const Place& place = mPlaces[i];
    if (place.rect.Empty()) continue;
    if (place.folder == mFolder) {
      g.FillRoundRect(look::kChosen, place.rect);
    } else if (static_cast<int>(i) == mHoveredPlace) {
      g.FillRoundRect(look::kHover, place.rect);
    }
    g.DrawText(kRowText, place.label, place.rect.Inset(10, 0));
  }

  DrawWell(g, mListRect);
  // Rows that are half scrolled away would otherwise paint over the edge of the list. The region
  // must be lifted again before the name field is drawn.
  g.PathClipRegion(mListRect.Inset(2));
  for (int i = 0; i < static_cast<int>(mEntries.size()); ++i) {
    const IRECT row = EntryRect(i);
    if (row.Empty()) continue;
    const FileEntry& entry = mEntries[static_cast<size_t>(i)];
    if (i == mSelected) {
      g.FillRoundRect(look::kChosen, row);
    } else if (i == mHoveredEntry) {
      g.FillRoundRect(look::kHover, row);
    }
    if (entry.isFolder) {
      DrawFolderIcon(g, row.L + 8, row.MidY(), look::kCardTextQuiet);
    } else {
      DrawFileIcon(g, row.L + 8, row.MidY(), look::kCardTextQuiet);
      g.DrawText(kRowText.WithColor(look::kCardTextQuiet).WithAlign(EAlign::Far), SizeText(entry.size),
                 row.Inset(8, 0));
    }
    // The 72 at the right of a file keep its name clear of the size; a folder shows no size and
    // needs just the margin.
    const IRECT name = {row.L + 32, row.T, row.R - (entry.isFolder ? 8 : 72), row.B};
    g.DrawText(kRowText, FittedStart(g, kRowText, entry.shown, name.W()), name);
  }
  if (mEntries.empty()) {
    const char* reason = !mReadable               ? "This folder can't be read."
                         : mMode == EMode::Folder ? "No folders in here."
                                                  : "Nothing to open in here.";
    g.DrawText({14, look::kCardTextQuiet},
               mMode == EMode::Save && mReadable ? "Nothing in here yet." : reason, mListRect);
  }
  mScroll.DrawThumbs(g);
  g.PathClipRegion();

  if (mMode == EMode::Save) {
    // The label stands in the column of the places, and is left out when there is no such column.
    const IRECT label = {mListRect.L - kPlacesWidth - kGap, mNameRect.T, mNameRect.L - kGap, mNameRect.B};
    if (!mPlacesRect.Empty()) g.DrawText(kRowText.WithAlign(EAlign::Far), "Name", label);
    DrawWell(g, mNameRect, look::kEntryGround);
    g.DrawText(kRowText, FittedEnd(g, kRowText, ValidText(mName), mNameRect.W() - 16), mNameRect.Inset(8, 0));
  }
  if (mAsksToReplace) {
    const IRECT all = {mPathRect.L, mPathRect.T, mPathRect.R, Inside().B};
    // The veil comes after the rest of this picture, so that everything beneath shows through
    // faintly.
    g.FillRect(look::kCard.WithAlpha(225), all.Grown(2));
    const std::string question = "\"" + ValidText(mName) + "\" is already there. Replace it?";
    const IText style = kRowText.WithSize(16);
    const std::vector<std::string> lines = WrapText(g, style, question, all.W() - 40);
    // Half of each line's 22 goes above the middle: three lines begin 33 above it.
    float y = all.MidY() - static_cast<float>(lines.size()) * 11;
    for (const std::string& line : lines) {
      g.DrawText(style.WithAlign(EAlign::Center), line, IRECT::Sized(all.L, y, all.W(), 22));
      y += 22;
    }
  }
}

void AskForFile(IGraphics& graphics, const std::string& title, const std::string& extensions,
                IGraphics::FileHandler handler) {
  // Title and endings are copied into the closure, so they outlive the caller's strings if the
  // dialog is made later. The handler is copied once more for each chooser, so the closure can be
  // called again.
  graphics.ShowDialog([=, handler = std::move(handler)]() -> std::unique_ptr<DialogControl> {
    return std::make_unique<FileChooser>(FileChooser::EMode::Open, "", "", extensions.c_str(), handler,
                                         title);
  });
}

}  // namespace iplug::igraphics
