/*
 * Runs the editor: its size, its list of controls, the values that pass between controls and
 * plug-in, and the frame. RunFrame brings these together: it takes over a size the window has
 * reported, runs animations, scripted answers and the tooltip, then has the frame builder draw
 * what changed and hands the picture to the window. A value set in a control goes through
 * SendValuesOf to the plug-in and the other controls; one from the plug-in comes in through
 * ShowParameterValue. Busy scopes put off the deletion of removed controls until the outermost
 * scope ends.
 */
#include "framework/graphics/graphics.h"

#include <chrono>
#include <cmath>

#include "framework/graphics/graphics_busy.h"

namespace iplug::igraphics {
namespace {

double SteadySeconds() {
  return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

// No more than the units cover: a last one would show only half of what lies there.
int Pixels(int units, float scale) {
  // The cast cuts off the fraction: 401 units at scale 1.25 are 501.25, which gives 501 pixels.
  // The 0.01 keeps a product that rounding has put just below a whole number from losing a pixel.
  return static_cast<int>(static_cast<float>(units) * scale + 0.01f);
}

}  // namespace

IGraphics::IGraphics(Plugin* delegate, std::unique_ptr<IWindow> window, const Setup& setup)
    : Painter(setup.resources),
      mDelegate(delegate),
      mWindow(std::move(window)),
      mClock(SteadySeconds),
      mParts(std::make_unique<Parts>(*this)) {
  mParts->floats.tooltip = std::make_unique<Tooltip>();
  AttachFloating(*mParts->floats.tooltip);
  // Stays off until EnableTooltips; RunFrame doesn't move a disabled tooltip.
  mParts->floats.tooltip->SetDisabled(true);
  const float scale = std::clamp(setup.scale, kMinScale, kMaxScale);
  const int width = std::max(setup.width, kMinWidth), height = std::max(setup.height, kMinHeight);
  TakeSize(width, height, Pixels(width, scale), Pixels(height, scale), scale);
}

IGraphics::~IGraphics() {
  if (mParts->open) CloseWindow();
  mParts.reset();  // controls go before the pictures they hold
}

// --- Size

float IGraphics::ScreenScale() const {
  return mWindow->ScreenScale();
}

void* IGraphics::GetWindow() const {
  return mWindow->Handle();
}

// mScale has to be set before SetScale, since GetBackingPixelScale reads it. Controls hear nothing
// from here: callers that already have some call OnRescale and RunLayout afterwards.
void IGraphics::TakeSize(int width, int height, int pixelWidth, int pixelHeight, float scale) {
  mWidth = width;
  mHeight = height;
  mScale = scale;
  SetScale(GetBackingPixelScale());
  mParts->frame.Resize(pixelWidth, pixelHeight);
}

void IGraphics::Resize(int width, int height, float scale, bool tellWindow) {
  // A scale that isn't a number would pass through the clamp unchanged.
  if (!std::isfinite(scale)) return;
  scale = std::clamp(scale, kMinScale, kMaxScale);
  width = std::max(width, kMinWidth);
  height = std::max(height, kMinHeight);
  const int pixelWidth = Pixels(width, scale * ScreenScale()),
            pixelHeight = Pixels(height, scale * ScreenScale());
  // A size the window reported earlier is out of date now; the next frame would otherwise put it
  // in place of this one.
  mParts->newSize.reset();
  Busy busy(*this);
  TakeSize(width, height, pixelWidth, pixelHeight, scale);
  if (tellWindow) mWindow->Resize(pixelWidth, pixelHeight);
  for (int i = 0; i < NControls(); ++i) GetControl(i)->OnRescale();
  for (IControl* control : mParts->floats.InDrawingOrder()) control->OnRescale();
  RunLayout();
}

void IGraphics::RunLayout() {
  Busy busy(*this);
  // Makes SendValuesOf return at once, so values set by the layout don't reach the plug-in as
  // changes.
  Quiet quiet(*this);
  if (mDelegate) mDelegate->RunLayout(this);
}

void IGraphics::OnWindowResized(int width, int height) {
  // Only noted here. Several reports between two frames cost one layout, as the last one replaces
  // those before it.
  if (width > 0 && height > 0) mParts->newSize = {width, height};
}

void IGraphics::OnParentWindowResize(int width, int height) {
  OnWindowResized(width, height);
}

// --- Controls

void IGraphics::Attach(IControl* control, int tag, const char* group) {
  Busy busy(*this);
  Quiet quiet(*this);
  control->mTag = tag;
  control->mGroup = group;
  control->mGraphics = this;
  control->mDelegate = mDelegate;
  // In the list and linked to its context before any of its hooks run, so they can already use
  // both.
  mParts->controls.Add(control);
  // Values with a parameter start from what it holds; the others keep what the control gave them.
  for (int i = 0; i < control->NVals(); ++i) {
    if (const IParam* param = control->GetParam(i)) control->SetValue(param->GetNormalized(), i);
  }
  control->OnInit();
  control->OnResize();
  control->OnAttached();
}

// Floating controls never enter the list: NControls doesn't count them and RemoveControls doesn't
// reach them. Their owner is mParts->floats.
void IGraphics::AttachFloating(IControl& control) {
  control.mGraphics = this;
  control.mDelegate = mDelegate;
  control.OnInit();
}

void IGraphics::Detach(IControl& control) {
  // Menu and text go first, while the control still has its context, because dismissing the menu
  // calls the owner's handler. The links are cut last; the object itself lives until the outermost
  // Busy ends.
  if (mParts->menuOwner.control == &control) DismissMenu();
  if (mParts->textOwner.control == &control) mParts->floats.entry->DismissEdit();
  mParts->pointer.Forget(&control);
  mParts->frame.Forget(control);
  mParts->controls.Remove(&control);
  control.mGraphics = nullptr;
  control.mDelegate = nullptr;
}

void IGraphics::RemoveControl(IControl* control) {
  Busy busy(*this);
  // A control that was removed earlier in the same outer call still exists, but its mGraphics is
  // null, so removing it twice does nothing.
  if (!control || control->mGraphics != this || !mParts->controls.Holds(control)) return;
  Detach(*control);
  SetAllControlsDirty();
}

void IGraphics::RemoveControls(int first) {
  Busy busy(*this);
  while (NControls() > std::max(first, 0)) Detach(*GetControl(NControls() - 1));
  SetAllControlsDirty();
}

int IGraphics::NControls() const {
  return mParts->controls.Size();
}

IControl* IGraphics::GetControl(int idx) const {
  return mParts->controls.At(idx);
}

IControl* IGraphics::GetControlWithTag(int tag) const {
  return mParts->controls.WithTag(tag);
}

void IGraphics::SetAllControlsDirty() {
  for (int i = 0; i < NControls(); ++i) GetControl(i)->SetDirty(false);
  for (IControl* control : mParts->floats.InDrawingOrder()) control->SetDirty(false);
}

void IGraphics::ForceRedrawFrames(int) {
  // Only marks the whole picture as damaged; the drawing is done by the next Build.
  mParts->frame.DrawAllAgain();
}

// --- Values

void IGraphics::OnBindingChanged() {
  mParts->controls.OnBindingChanged();
}

// The value goes to the plug-in, then to all others that show it, before this returns: callers raise flags
// around the call.
void IGraphics::SendValuesOf(IControl& control, int valIdx) {
  // Nothing is sent during attaching and layout, nor before the window opens or after it has
  // closed.
  if (mParts->quiet > 0 || !mParts->open) return;
  Busy busy(*this);
  for (int i = 0; i < control.NVals(); ++i) {
    // A negative valIdx sends all values, any other only its own. With valIdx 1 and three values,
    // 0 and 2 get -1 here.
    const int paramIdx = valIdx < 0 || valIdx == i ? control.GetParamIdx(i) : -1;
    const IParam* param = mDelegate ? mDelegate->GetParam(paramIdx) : nullptr;
    if (!param) continue;
    mDelegate->SendParameterValueFromUI(paramIdx, control.GetValue(i));
    // Read back after sending, so the others show what the parameter holds now rather than what
    // this control asked for.
    const double shown = param->GetNormalized();
    mParts->controls.ForParam(paramIdx, [&](IControl& other, int otherValIdx) {
      if (&other != &control) other.SetValueFromDelegate(shown, otherValIdx);
    });
  }
  // Called also when no value has a parameter. It runs from a copy, so the action may replace
  // mActionFunction while it runs.
  if (const IControl::ActionFunction action = control.mActionFunction) action(&control);
}

void IGraphics::ShowParameterValue(int paramIdx, double normalized) {
  Busy busy(*this);
  mParts->controls.ForParam(
      paramIdx, [&](IControl& control, int valIdx) { control.SetValueFromDelegate(normalized, valIdx); });
}

// --- Window

bool IGraphics::OpenWindow(void* parent) {
  if (!mWindow->Open(*this, parent)) return false;
  // Set before the first frame, which would otherwise be drawn but not shown.
  mParts->open = true;
  RunFrame();
  return true;
}

void IGraphics::CloseWindow() {
  if (!mParts->open) return;
  {
    Busy busy(*this);
    // Presses, edits and keys end while the window still counts as open, so that what they change
    // can still go through SendValuesOf.
    OnFocusLost();
    FinishEdits();
    // What sounds on for a moment after its key would never end.
    for (int i = 0; i < NControls(); ++i) GetControl(i)->ResetPressedKeys();
    // Nobody answered these: their handlers are dropped.
    mParts->waitingDialogs.clear();
    // The waiting ones were cleared first, or this would open the next of them. Null means that no
    // handler is told.
    if (mParts->floats.dialog) OnDialogFinished(nullptr);
  }
  mParts->open = false;
  mWindow->Close();
}

void IGraphics::Retire(std::unique_ptr<IEditorView> self) {
  // Inside a call the context is kept until the outermost Busy ends. Otherwise `self` is destroyed
  // on return, and the context with it.
  if (mParts->busy > 0) mParts->retired = std::move(self);
}

void IGraphics::Together(const std::function<void()>& calls) {
  Busy busy(*this);
  calls();
}

bool IGraphics::RunFrame() {
  Busy busy(*this);
  OpenNextDialog();  // one that came while a text was typed
  // Taken out of mParts, so each report is handled once.
  if (const auto size = std::exchange(mParts->newSize, std::nullopt)) {
    const auto [width, height] = *size;
    const float scale = GetBackingPixelScale();
    const auto units = [&](int pixels) {
      // Rounded up, so that the units cover every pixel: 901 pixels at scale 1.5 are 600.67, which
      // gives 601 units. The 0.01 keeps 900 pixels at 600 despite rounding errors.
      return static_cast<int>(std::ceil(static_cast<float>(pixels) / scale - 0.01f));
    };
    // When the window only reports back the size that Resize gave it, there is nothing to do.
    if (width != Picture().Width() || height != Picture().Height()) {
      const int w = std::max(units(width), kMinWidth), h = std::max(units(height), kMinHeight);
      // The user's resizing changes the units and leaves mScale alone. The picture never gets
      // smaller than the minimum, even if the window does: at scale 1.5 it stays at least 600 by
      // 450 pixels.
      TakeSize(w, h, std::max(width, Pixels(kMinWidth, scale)), std::max(height, Pixels(kMinHeight, scale)),
               mScale);
      for (int i = 0; i < NControls(); ++i) GetControl(i)->OnRescale();
      for (IControl* control : mParts->floats.InDrawingOrder()) control->OnRescale();
      RunLayout();
    }
  }
  mParts->pointer.Tick();
  const ControlList& controls = mParts->controls;
  for (int i = 0; i < controls.Size(); ++i) {
    IControl* control = controls.At(i);
    if (!control->mAnimated || control->mHidden) continue;
    // A copy, since the animation may replace or end itself while it runs.
    const IControl::AnimationFunction animation = control->mAnimation;
    animation(control);
  }
  if (mParts->floats.dialog && !mParts->scriptedAnswers.empty()) {
    const std::string answer = mParts->scriptedAnswers.front();
    // Out of the queue before it is used, as the answer can run handlers that queue more. One
    // answer is used per frame.
    mParts->scriptedAnswers.pop_front();
    mParts->floats.dialog->Dialog().Answer(answer);
  }
  Tooltip& tooltip = *mParts->floats.tooltip;
  if (!tooltip.IsDisabled()) {
    const bool rests = !mParts->pointer.AnyCaptured() && !IsMenuOpen() && !IsDialogOpen();
    // Null while a press, a menu or a dialog is going on: the tooltip then has no control to
    // follow.
    tooltip.Follow(rests ? mParts->pointer.Hovered() : nullptr, mParts->pointer.X(), mParts->pointer.Y());
  }
  // Comes after everything in the frame that can change a control, so those changes show in this
  // frame and not the next.
  const auto changed = mParts->frame.Build(mParts->controls, mParts->floats.InDrawingOrder());
  if (changed.empty()) return false;
  // An animation or answer above may have closed the window; the picture is then drawn but not
  // shown, and the result is still true.
  if (mParts->open) mWindow->Show(Picture(), changed);
  return true;
}

const Surface& IGraphics::Picture() const {
  return mParts->frame.Picture();
}

void IGraphics::EnableTooltips(bool enable) {
  mParts->floats.tooltip->SetDisabled(!enable);
  // RunFrame no longer calls Follow on a disabled tooltip, so one that is showing has to be hidden
  // here.
  if (!enable) mParts->floats.tooltip->Hide(true);
}

}  // namespace iplug::igraphics
