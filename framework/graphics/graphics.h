#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "framework/graphics/control.h"
#include "framework/graphics/painter.h"
#include "framework/graphics/popup_menu.h"
#include "framework/graphics/window.h"
#include "framework/plugin/editor_view.h"
#include "framework/plugin/plugin.h"

namespace iplug::igraphics {

class DialogControl;
class IPopupMenuControl;
class ITextEntryControl;

// Return gives the harmless answer, No or Cancel. Only where that would lose something, use kMB_YESORNO:
// there it says Yes.
enum EMsgBoxType { kMB_OK, kMB_OKCANCEL, kMB_YESNO, kMB_YESORNO, kMB_YESNOCANCEL };
enum EMsgBoxResult { kOK, kCANCEL, kYES, kNO };
enum class EFileAction { Open, Save };

// The editor's drawing context: it owns the controls, draws them into a picture, and brings them what the
// user does. A window shows the picture; without a screen a headless one does. [UI thread]
class IGraphics : public IEditorView, public Painter {
 public:
  struct Setup {
    int width = 600, height = 400;  // UI units
    float scale = 1;                // pixels per unit
    std::string resources = "resources";
  };
  static constexpr int kMinWidth = 400, kMinHeight = 300;
  static constexpr float kMinScale = 0.25f, kMaxScale = 2;

  IGraphics(Plugin* delegate, std::unique_ptr<IWindow> window, const Setup& setup);
  ~IGraphics() override;

  Plugin* Delegate() const { return mDelegate; }

  // --- Size
  int Width() const { return mWidth; }
  int Height() const { return mHeight; }
  IRECT GetBounds() const { return {0, 0, static_cast<float>(mWidth), static_cast<float>(mHeight)}; }
  float DrawScale() const { return mScale; }
  float ScreenScale() const;
  float GetBackingPixelScale() const { return DrawScale() * ScreenScale(); }
  // Limited to what can be used. Every control hears OnRescale, then the layout runs.
  void Resize(int width, int height, float scale, bool tellWindow = true);
  void RunLayout();         // the plug-in's layout function; nothing that it does sends a value
  void* GetWindow() const;  // the platform's handle
  IWindow& Window() const { return *mWindow; }

  // --- Controls, in drawing order
  template <class T>
  T* AttachControl(T* control, int tag = -1, const char* group = "") {  // owns it from here on
    Attach(control, tag, group);
    return control;
  }
  void RemoveControl(IControl* control);
  void RemoveControls(int first);  // this one and all later ones
  int NControls() const;
  IControl* GetControl(int idx) const;
  IControl* GetControlWithTag(int tag) const;
  void SetAllControlsDirty();
  void ForceRedrawFrames(int);  // paints everything, changed or not

  // --- Pointer and keys
  void GetMouseLocation(float& x, float& y) const;  // -1, -1 outside the window
  IControl* GetCapturedControl(uint64_t touch = 0) const;
  bool ControlIsCaptured() const;
  bool IsPull(uint64_t touch = 0) const;  // the press has moved too far for a click
  void ReleaseMouseCapture();             // the rest of the press goes to the menu or text that it opens
  void PassMouseTo(IControl& control);    // the rest of the press goes to this one
  IControl* GetMouseControl(float x, float y, bool capture, bool mouseOver = false, uint64_t touch = 0);
  void SetMouseCursor(ECursor cursor = ECursor::Arrow);
  // Hidden and locked, the pointer stays put while drags go on without limit.
  void HideMouseCursor(bool hide = true, bool lock = true);
  // The same for the rest of a press that turns something. Fingers have no pointer.
  void HoldPointer(const IMouseMod& mod) {
    if (!mod.IsTouch()) HideMouseCursor();
  }
  using KeyHandlerFunc = std::function<bool(const IKeyPress& key, bool isUp)>;
  // One that wraps the last one is installed once, not by every layout: it would wrap itself.
  void SetKeyHandlerFunc(KeyHandlerFunc function) { mKeyHandler = std::move(function); }
  void AttachGestureRecognizer(EGestureType type);
  void EnableTooltips(bool enable);

  // --- Menus. They are drawn above everything; without AttachPopupMenuControl they look like the rest.
  void AttachPopupMenuControl(const IText& text = {}, const IRECT& area = {});
  IPopupMenuControl* GetPopupMenuControl() const;
  void RemovePopupMenuControl();
  void CreatePopupMenu(IControl& owner, IPopupMenu& menu, const IRECT& anchor, int valIdx = 0);
  void CreatePopupMenu(IControl& owner, IPopupMenu& menu, float x, float y, int valIdx = 0);
  void PreviewControlValueFromPopupMenu(IPopupMenu* menu);
  void CancelPopupMenuPreview();
  void SetControlValueAfterPopupMenu(IPopupMenu* menu);  // null: nothing was chosen
  bool IsMenuOpen() const;

  // --- Text entry, drawn like the menus
  void AttachTextEntryControl();
  ITextEntryControl* GetTextEntryControl() const;
  void CreateTextEntry(IControl& owner, const IText& text, const IRECT& bounds, const char* str = "",
                       int valIdx = 0);
  void SetControlValueAfterTextEdit(const char* str);  // null: cancelled
  bool IsTextEntryActive() const;
  // Typing arrives as text between these two. Both may be called repeatedly.
  void PlatformGrabTextEntryFocus();
  void PlatformReleaseTextEntryFocus();

  // --- Dialogs. They return at once and answer later; a second one waits for the first, and for a text that
  // is being typed. When the editor closes, those who wait are forgotten, not answered.
  using MsgBoxHandler = std::function<void(EMsgBoxResult result)>;
  void ShowMessageBox(const char* text, const char* title, EMsgBoxType type, MsgBoxHandler handler = nullptr);
  // The full path, empty when the user cancelled, and its folder. `extensions` are separated by blanks. A
  // name to save under has one of them, and the user has agreed to replace a file of that name.
  using FileHandler = std::function<void(const std::string& path, const std::string& folder)>;
  void PromptForFile(const std::string& fileName, const std::string& folder, EFileAction action,
                     const char* extensions, FileHandler handler);
  void PromptForDirectory(const std::string& folder, FileHandler handler);
  // One of the editor's own. It is made when its turn comes.
  void ShowDialog(std::function<std::unique_ptr<DialogControl>()> make);
  bool IsDialogOpen() const;
  // For tests: presses the button with this caption or, in a file chooser, picks this path; empty cancels.
  // When no dialog is open, the next one is answered in its first frame.
  bool AnswerDialog(const std::string& answer);
  std::string DialogText() const;              // likewise: what the open one says
  bool OpenURL(const char* url);               // http and https only
  bool OpenFolder(const std::string& folder);  // shows it in the desktop's file manager
  std::string GetTextFromClipboard() const;
  void SetTextInClipboard(const std::string& text);
  // Ends drags with what they have changed so far, and menus and text entries without. Held keys sound on.
  void FinishEdits();

  // --- Files dragged onto the window. The function is asked first; false passes them on to the control.
  std::function<bool(const std::vector<std::string>& paths, float x, float y)> mDropHandlerFunc;
  bool mDragHovering = false;

  // --- Asked of older contexts; this one needs none of it.
  void SetLayoutOnResize(bool) {}
  void SetStrictDrawing(bool) {}

  // --- IEditorView
  IGraphics* AsGraphics() override { return this; }
  bool OpenWindow(void* parent) override;
  void CloseWindow() override;
  void Retire(std::unique_ptr<IEditorView> self) override;
  void OnParentWindowResize(int width, int height) override;
  void ShowParameterValue(int paramIdx, double normalized) override;

  // --- For whoever runs the window. Positions are pixels of the window.
  void OnMouseDown(float x, float y, const IMouseMod& mod);
  void OnMouseUp(float x, float y, const IMouseMod& mod);
  void OnMouseMove(float x, float y, const IMouseMod& mod);
  void OnMouseMoveBy(float dX, float dY, const IMouseMod& mod);  // while the pointer is locked
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float delta);
  void OnMouseLeave();
  void OnTouchCancelled(uint64_t touch);
  bool OnKeyDown(const IKeyPress& key);
  bool OnKeyUp(const IKeyPress& key);
  void OnFocusLost();  // ends every press, lets every held key go
  void OnDrop(const std::vector<std::string>& paths, float x, float y);
  void OnDragHover(bool over);
  void OnWindowResized(int width, int height);  // taken over by the next frame
  // Calls that belong together. If one of them closes the editor, the context lives until all are over.
  void Together(const std::function<void()>& calls);
  // Draws what changed and shows it; up to 60 times a second. False: nothing changed.
  bool RunFrame();
  const Surface& Picture() const;          // as last drawn
  double Now() const { return mClock(); }  // seconds; never runs backwards
  void SetClock(std::function<double()> clock) { mClock = std::move(clock); }

 private:
  friend class IControl;
  friend class PointerRouter;
  friend class DialogControl;
  friend class ITextEntryControl;
  struct Parts;
  class Busy;
  class Quiet;

  void Attach(IControl* control, int tag, const char* group);
  void AttachFloating(IControl& control);
  void Detach(IControl& control);
  void TakeSize(int width, int height, int pixelWidth, int pixelHeight, float scale);
  void SendValuesOf(IControl& control, int valIdx);
  void OnBindingChanged();
  void OnControlHidden(IControl& control);
  void OnTextEntryDismissed();
  void OpenNextDialog();
  void OnDialogFinished(std::function<void()> tell);
  void DismissMenu();
  void ForgetFloating(IControl& control);

  Plugin* const mDelegate;
  std::unique_ptr<IWindow> mWindow;
  int mWidth = 0, mHeight = 0;
  float mScale = 1;
  KeyHandlerFunc mKeyHandler;
  std::function<double()> mClock;
  std::unique_ptr<Parts> mParts;
};

}  // namespace iplug::igraphics
