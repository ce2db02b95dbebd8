/*
 * Opens and ends menus, text entry and dialogs, and carries their results back to the controls
 * that asked for them. A menu or text entry has one owner at a time, kept in menuOwner or
 * textOwner; that record is cleared before the owner's handler runs, because the handler may open
 * the next one. Dialogs are queued as functions that make them, and OpenNextDialog makes one when
 * neither another dialog nor a text entry is open. Menus and dialogs that are done move to
 * `finished`, where they outlive the call that ended them. The last few methods pass requests on
 * to the desktop.
 */
#include "framework/graphics/dialogs/file_chooser.h"
#include "framework/graphics/dialogs/message_box.h"
#include "framework/graphics/graphics.h"
#include "framework/graphics/graphics_busy.h"

// Menus, text entry and dialogs, as the controls that open them see it.
namespace iplug::igraphics {

// --- Menus

void IGraphics::AttachPopupMenuControl(const IText& text, const IRECT& area) {
  // An open menu is dismissed by this, so its owner hears that nothing was chosen before the new
  // control takes over.
  RemovePopupMenuControl();
  mParts->floats.menu = std::make_unique<IPopupMenuControl>(text);
  AttachFloating(*mParts->floats.menu);
  mParts->floats.menu->SetArea(area);
}

IPopupMenuControl* IGraphics::GetPopupMenuControl() const {
  return mParts->floats.menu.get();
}

void IGraphics::RemovePopupMenuControl() {
  Busy busy(*this);
  DismissMenu();
  // Tested again at each step, since dismissing and forgetting can run handlers that remove the
  // menu themselves.
  if (mParts->floats.menu) ForgetFloating(*mParts->floats.menu);
  // Kept rather than deleted, as this may run inside a call of the menu itself. The outermost Busy
  // deletes it.
  if (mParts->floats.menu) mParts->finished.push_back(std::move(mParts->floats.menu));
}

bool IGraphics::IsMenuOpen() const {
  return mParts->floats.IsMenuOpen();
}

void IGraphics::DismissMenu() {
  if (!IsMenuOpen()) return;
  // Closed before the owner is told: IsMenuOpen is then false, and a menu opened by the owner's
  // handler isn't taken for this one.
  mParts->floats.menu->Close();
  SetControlValueAfterPopupMenu(nullptr);
}

void IGraphics::CreatePopupMenu(IControl& owner, IPopupMenu& menu, float x, float y, int valIdx) {
  // A point is an anchor without width or height.
  CreatePopupMenu(owner, menu, {x, y, x, y}, valIdx);
}

void IGraphics::CreatePopupMenu(IControl& owner, IPopupMenu& menu, const IRECT& anchor, int valIdx) {
  Busy busy(*this);
  // The last owner has to get its answer before menuOwner is overwritten below.
  DismissMenu();
  if (IsTextEntryActive()) mParts->floats.entry->LeaveEdit();
  // Keeps the text at 14 pixels or more: at scale 0.5 it is 28 units, which are 14 pixels; at
  // scale 2 it stays 14 units, which are 28 pixels.
  if (!mParts->floats.menu) AttachPopupMenuControl(14 / std::min(1.f, GetBackingPixelScale()));

  MenuOwner& state = mParts->menuOwner;
  state = {.control = &owner, .valIdx = valIdx};
  // What CancelPopupMenuPreview goes back to.
  for (int i = 0; i < owner.NVals(); ++i) state.values.push_back(owner.GetValue(i));
  // The press that opened the menu began the change. A menu that opened by itself begins one.
  if (auto edit = mParts->pointer.TakeEdit(&owner)) {
    mParts->menuEdit.End();
    mParts->menuEdit = std::move(*edit);
  } else if (!mParts->menuEdit.IsOpen()) {
    // Still open only when the last menu's handler opens this one: the chain of menus then counts
    // as one change.
    mParts->menuEdit = EditGesture(owner);
  }
  // The caller may use the same menu object again; a choice left from last time would count as
  // made now.
  menu.SetChosenItemIdx(-1);
  mParts->floats.menu->Open(menu, anchor);
  if (!IsMenuOpen()) SetControlValueAfterPopupMenu(nullptr);  // there was nothing to choose from
}

void IGraphics::PreviewControlValueFromPopupMenu(IPopupMenu* menu) {
  Busy busy(*this);
  MenuOwner& state = mParts->menuOwner;
  IControl* owner = state.control;
  if (!owner || !menu || !(owner->IsBound() || owner->WantsPopupMenuPreview())) return;
  const int item = menu->GetChosenItemIdx();
  // Called repeatedly while the pointer rests on an item, this previews it once. Without an item
  // under the pointer, the last preview stays.
  if (item < 0 || (menu == state.lastMenu && item == state.lastItem)) return;
  state.lastMenu = menu;
  state.lastItem = item;
  // Set before the owner is called, so a cancel from its handler already restores the values.
  state.previewed = true;
  owner->OnPopupMenuPreview(menu, state.valIdx);
}

void IGraphics::CancelPopupMenuPreview() {
  Busy busy(*this);
  MenuOwner& state = mParts->menuOwner;
  IControl* owner = state.control;
  if (!owner) return;
  // Copies, because the calls below can run handlers that clear or replace menuOwner, which
  // `state` refers to.
  const std::vector<double> values = state.values;
  const int valIdx = state.valIdx;
  // Forgotten, so that the same item can be previewed again after the cancel.
  state.lastMenu = nullptr;
  state.lastItem = -1;
  if (std::exchange(state.previewed, false)) {
    // The owner may have another number of values than when the menu opened; only those that exist
    // on both sides are restored.
    const int count = std::min(owner->NVals(), static_cast<int>(values.size()));
    for (int i = 0; i < count; ++i) {
      owner->SetValue(values[static_cast<size_t>(i)], i);
      owner->SetDirty(true, i);
    }
  }
  // The owner hears of the cancel even if nothing was previewed; only the values depend on that.
  owner->OnPopupMenuPreviewCancel(valIdx);
}

void IGraphics::SetControlValueAfterPopupMenu(IPopupMenu* menu) {
  Busy busy(*this);
  IControl* owner = mParts->menuOwner.control;
  if (!owner) return;
  const int valIdx = mParts->menuOwner.valIdx;
  // A menu without a chosen item counts like null: the preview is undone and the owner gets null.
  const bool chosen = menu && menu->GetChosenItemIdx() >= 0;
  if (!chosen) CancelPopupMenuPreview();
  // The handler may open the next menu: this one is over before it is called.
  mParts->menuOwner = {};
  owner->OnPopupMenuSelection(chosen ? menu : nullptr, valIdx);
  // An owner here means that the handler has opened another menu, which goes on with the same
  // edit.
  if (!mParts->menuOwner.control) mParts->menuEdit.End();
}

// --- Text entry

void IGraphics::AttachTextEntryControl() {
  if (mParts->floats.entry) return;
  mParts->floats.entry = std::make_unique<ITextEntryControl>();
  AttachFloating(*mParts->floats.entry);
}

ITextEntryControl* IGraphics::GetTextEntryControl() const {
  return mParts->floats.entry.get();
}

bool IGraphics::IsTextEntryActive() const {
  return mParts->floats.IsEntryOpen();
}

void IGraphics::CreateTextEntry(IControl& owner, const IText& text, const IRECT& bounds, const char* str,
                                int valIdx) {
  Busy busy(*this);
  AttachTextEntryControl();
  // The text before this one ends while textOwner still names its owner. Setting the new owner
  // earlier would lose it again, as the end of an edit clears textOwner.
  if (IsTextEntryActive()) mParts->floats.entry->LeaveEdit();
  DismissMenu();
  mParts->textOwner = {&owner, valIdx};
  mParts->floats.entry->Open(bounds, text, str, owner);
  // Follows Open, because the window is given the entry's rectangle.
  PlatformGrabTextEntryFocus();
  owner.SetDirty(false);
}

void IGraphics::OnTextEntryDismissed() {
  // From here on SetControlValueAfterTextEdit finds no owner and does nothing.
  mParts->textOwner = {};
  PlatformReleaseTextEntryFocus();
}

void IGraphics::PlatformGrabTextEntryFocus() {
  mWindow->StartTextInput(mParts->floats.entry ? ToPixels(mParts->floats.entry->GetRECT()) : PixelRect{});
}

void IGraphics::PlatformReleaseTextEntryFocus() {
  mWindow->StopTextInput();
}

void IGraphics::SetControlValueAfterTextEdit(const char* str) {
  Busy busy(*this);
  // Copied out, since dismissing the edit clears textOwner.
  const auto [owner, valIdx] = mParts->textOwner;
  if (!owner) return;
  mParts->floats.entry->DismissEdit();  // before the handler, which may open the next one
  const IParam* param = owner->GetParam(valIdx);
  if (!param) {
    // Without a parameter the owner gets the text as typed, or null when cancelled. With one, it
    // gets a normalized value, and a null or unreadable text changes nothing.
    owner->OnTextEntryCompletion(str, valIdx);
  } else if (const auto value = str ? param->StringToValue(str) : std::nullopt) {
    owner->SetValueFromUserInput(param->ToNormalized(param->Constrain(*value)), valIdx);
  }
}

// --- Dialogs

bool IGraphics::IsDialogOpen() const {
  return mParts->floats.dialog != nullptr;
}

void IGraphics::OpenNextDialog() {
  // Called after every request and at the start of every frame, so a dialog held up by a text
  // entry opens in the first frame after that has ended.
  Busy busy(*this);
  const auto waits = [this] {
    return IsDialogOpen() || IsTextEntryActive() || mParts->waitingDialogs.empty();
  };
  if (waits()) return;
  DismissMenu();
  if (waits()) return;  // the menu's owner may have opened something
  // Taken off the queue before it is called: making the dialog may queue another.
  const Parts::DialogMaker make = std::move(mParts->waitingDialogs.front());
  mParts->waitingDialogs.pop_front();
  mParts->floats.dialog = std::make_unique<DialogFrame>(make());
  // The frame and the dialog inside it are two controls, and both need the context before they are
  // placed.
  AttachFloating(*mParts->floats.dialog);
  AttachFloating(mParts->floats.dialog->Dialog());
  mParts->floats.dialog->Place(GetBounds());
}

void IGraphics::ForgetFloating(IControl& control) {
  // A control inside a dialog can own the text being typed; the entry must not keep a pointer to
  // it.
  if (mParts->textOwner.control == &control) mParts->floats.entry->DismissEdit();
  mParts->pointer.Forget(&control);
  mParts->frame.Forget(control);
}

void IGraphics::OnDialogFinished(std::function<void()> tell) {
  Busy busy(*this);
  ForgetFloating(*mParts->floats.dialog);
  ForgetFloating(mParts->floats.dialog->Dialog());
  // Usually the dialog itself is the caller, so it has to live on until the outermost Busy ends.
  // The move also empties floats.dialog, so `tell` can open a new dialog at once; OpenNextDialog
  // then finds one open and leaves the rest waiting.
  mParts->finished.push_back(std::move(mParts->floats.dialog));
  if (tell) tell();
  OpenNextDialog();
}

std::string IGraphics::DialogText() const {
  return IsDialogOpen() ? mParts->floats.dialog->Dialog().Text() : "";
}

bool IGraphics::AnswerDialog(const std::string& answer) {
  Busy busy(*this);
  if (IsDialogOpen()) return mParts->floats.dialog->Dialog().Answer(answer);
  // Kept for RunFrame, which gives it to the next open dialog. True says only that it was queued.
  mParts->scriptedAnswers.push_back(answer);
  return true;
}

void IGraphics::ShowMessageBox(const char* text, const char* title, EMsgBoxType type, MsgBoxHandler handler) {
  // The texts are copied, as the dialog may be made long after the caller's strings are gone. Null
  // becomes an empty text.
  mParts->waitingDialogs.push_back([this, text = std::string(text ? text : ""),
                                    title = std::string(title ? title : ""), type,
                                    handler = std::move(handler)] {
    return std::make_unique<MessageBox>(*this, text, title, type, handler);
  });
  OpenNextDialog();
}

void IGraphics::ShowDialog(std::function<std::unique_ptr<DialogControl>()> make) {
  mParts->waitingDialogs.push_back(std::move(make));
  OpenNextDialog();
}

void IGraphics::PromptForFile(const std::string& fileName, const std::string& folder, EFileAction action,
                              const char* extensions, FileHandler handler) {
  const auto mode = action == EFileAction::Open ? FileChooser::EMode::Open : FileChooser::EMode::Save;
  // Copying by [=] would keep only the pointer of `extensions`, so the characters get a string of
  // their own.
  mParts->waitingDialogs.push_back([=, endings = std::string(extensions ? extensions : "")] {
    return std::make_unique<FileChooser>(mode, fileName, folder, endings.c_str(), handler);
  });
  OpenNextDialog();
}

void IGraphics::PromptForDirectory(const std::string& folder, FileHandler handler) {
  mParts->waitingDialogs.push_back(
      [=] { return std::make_unique<FileChooser>(FileChooser::EMode::Folder, "", folder, "", handler); });
  OpenNextDialog();
}

void IGraphics::FinishEdits() {
  Busy busy(*this);
  // Drags end first and keep their values; the menu and the text are cancelled after them.
  mParts->pointer.CancelEdits();
  HideMouseCursor(false);  // nothing is turned any more, whoever keeps the press
  DismissMenu();
  if (IsTextEntryActive()) mParts->floats.entry->CancelEdit();  // half a name is none
}

// --- The desktop

bool IGraphics::OpenURL(const char* url) {
  const std::string_view address = url ? url : "";
  // The comparison is exact, so capital letters in the scheme are refused too, as is null, which
  // became an empty address.
  if (!address.starts_with("https://") && !address.starts_with("http://")) return false;
  for (const char c : address) {
    // Refuses blanks and control characters. Without the cast, a byte such as 0xC3 would be -61
    // where char is signed, and would be refused as well.
    if (static_cast<unsigned char>(c) <= ' ' || c == 0x7F) return false;
  }
  return mWindow->OpenWithDesktop(std::string(address));
}

bool IGraphics::OpenFolder(const std::string& folder) {
  // Takes only a full path to a folder that exists; for anything else the desktop isn't asked.
  return !folder.empty() && folder[0] == '/' && IsFolder(folder) && mWindow->OpenWithDesktop(folder);
}

std::string IGraphics::GetTextFromClipboard() const {
  return mWindow->GetClipboardText();
}

void IGraphics::SetTextInClipboard(const std::string& text) {
  mWindow->SetClipboardText(text);
}

}  // namespace iplug::igraphics
