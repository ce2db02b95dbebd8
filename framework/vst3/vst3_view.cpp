/*
 * Runs the plug-in's editor inside a host's window on X11. The host calls through three tables,
 * for the view, the socket and the timer, which lead to the same object with one count of
 * references. Attached opens the window and Connect registers it with the host's loop; from then
 * on OnSocket reads events and OnTimer also draws. Removed and SetFrame take the registrations
 * back before they do anything else.
 */
#include "framework/vst3/vst3_view.h"

#include "framework/vst3/vst3_component.h"

namespace iplug::vst3 {
namespace {

using V = Vst3View;

// Time between two calls of OnTimer: 16 ms make about 62 frames a second at most.
constexpr uint64_t kMilliseconds = 16;

// The host calls by position, so the entries have to keep the interface's order. OnKey fills two
// places.
constexpr v3_plugin_view_cpp kViewTable{
    {kUnknown<V>},
    {kCall<&V::IsPlatformSupported>, kCall<&V::Attached>, kCall<&V::Removed>, kCall<&V::OnWheel>,
     kCall<&V::OnKey>, kCall<&V::OnKey>, kCall<&V::GetSize>, kCall<&V::OnSize>, kCall<&V::OnFocus>,
     kCall<&V::SetFrame>, kCall<&V::CanResize>, kCall<&V::CheckSize>}};
constexpr v3_event_handler_cpp kSocketTable{{kUnknown<V>}, {kCall<&V::OnSocket>}};
constexpr v3_timer_handler_cpp kTimerTable{{kUnknown<V>}, {kCall<&V::OnTimer>}};

}  // namespace

Vst3View::Vst3View(Vst3Component& component)
    : mView{&kViewTable, this},
      mSocketHandler{&kSocketTable, this},
      mTimerHandler{&kTimerTable, this},
      mComponent(component) {
  mComponent.AddRef();
}

Vst3View::~Vst3View() {
  // Closes what the host may have left open. It still needs the plug-in, so the component is
  // released after it.
  Removed();
  mComponent.Release();
}

uint32_t Vst3View::Release() {
  const uint32_t left = --mReferences;
  if (left == 0) delete this;
  return left;
}

v3_result Vst3View::QueryInterface(const uint8_t* id, void** object) {
  Face<Vst3View>* face = IsOneOf(id, v3_funknown_iid, v3_plugin_view_iid) ? &mView
                         : IsOneOf(id, v3_event_handler_iid)              ? &mSocketHandler
                         : IsOneOf(id, v3_timer_handler_iid)              ? &mTimerHandler
                                                                          : nullptr;
  *object = face;
  // The caller finds null in `object`, and no reference is counted.
  if (!face) return V3_NO_INTERFACE;
  AddRef();
  return V3_OK;
}

igraphics::X11Window* Vst3View::Window() const {
  // Null unless the editor is open in an X11 window: callers then use the plug-in's EditorSize or
  // do nothing.
  igraphics::IGraphics* graphics = mIsOpen ? mComponent.GetPlugin().Graphics() : nullptr;
  return graphics ? dynamic_cast<igraphics::X11Window*>(&graphics->Window()) : nullptr;
}

// --- Opening and closing

v3_result Vst3View::IsPlatformSupported(const char* type) {
  return type && std::string_view(type) == V3_VIEW_PLATFORM_TYPE_X11 ? V3_OK : V3_FALSE;
}

v3_result Vst3View::Attached(void* parent, const char* type) {
  if (!parent || IsPlatformSupported(type) != V3_OK) return V3_FALSE;
  if (!mComponent.FindRunLoop(mFrame.Get())) return V3_FALSE;  // it would stand still
  mComponent.TakeView(*this);
  mIsOpen = mComponent.GetPlugin().OpenWindow(parent);
  if (!mIsOpen) {
    mComponent.OnViewClosed(*this);
    return V3_FALSE;
  }
  Connect();
  return V3_OK;
}

v3_result Vst3View::Removed() {
  // Has to run while mIsOpen is still set: otherwise Window() gives null and the socket stays
  // registered.
  Disconnect();
  // A second call ends here, such as the destructor's after the host's.
  if (!std::exchange(mIsOpen, false)) return V3_FALSE;
  mComponent.GetPlugin().CloseWindow();
  mComponent.OnViewClosed(*this);
  return V3_OK;
}

// Some hosts take the frame away before the view: from then on nothing here may be called.
v3_result Vst3View::SetFrame(v3_plugin_frame** frame) {
  Disconnect();
  mFrame = Ref<v3_plugin_frame>(frame);
  // An open editor moves to the loop found with the new frame. With null it stays unconnected
  // until another frame comes.
  if (frame && mIsOpen) Connect();
  return V3_OK;
}

void Vst3View::Connect() {
  mLoop = mComponent.FindRunLoop(mFrame.Get());
  if (!mLoop) return;
  mLoop->register_timer(mLoop.Get(), reinterpret_cast<v3_timer_handler**>(&mTimerHandler), kMilliseconds);
  if (const igraphics::X11Window* window = Window())
    mLoop->register_event_handler(mLoop.Get(), reinterpret_cast<v3_event_handler**>(&mSocketHandler),
                                  window->Socket());
}

void Vst3View::Disconnect() {
  if (!mLoop) return;
  mLoop->unregister_timer(mLoop.Get(), reinterpret_cast<v3_timer_handler**>(&mTimerHandler));
  if (Window())
    mLoop->unregister_event_handler(mLoop.Get(), reinterpret_cast<v3_event_handler**>(&mSocketHandler));
  // Empty means unconnected, so a further Disconnect does nothing.
  mLoop = {};
}

// --- Size

v3_result Vst3View::GetSize(v3_view_rect* size) {
  if (!size) return V3_INVALID_ARG;
  const igraphics::X11Window* window = Window();
  const auto [width, height] = window ? window->Size() : mComponent.GetPlugin().EditorSize();
  *size = {0, 0, width, height};
  return V3_OK;
}

v3_result Vst3View::CanResize() {
  const igraphics::X11Window* window = Window();
  return !window || window->CanResize() ? V3_OK : V3_FALSE;
}

v3_result Vst3View::CheckSize(v3_view_rect* size) {
  if (!size) return V3_INVALID_ARG;
  const igraphics::X11Window* window = Window();
  const auto [width, height] = window ? window->AllowedSize() : mComponent.GetPlugin().EditorSize();
  // The corner stays and the extent is replaced: 10, 10, 500, 400 with 800 x 600 allowed becomes
  // 10, 10, 810, 610.
  size->right = size->left + width;
  size->bottom = size->top + height;
  return V3_OK;
}

v3_result Vst3View::OnSize(v3_view_rect* size) {
  if (!size) return V3_INVALID_ARG;
  if (igraphics::X11Window* window = Window())
    window->TakeSize(size->right - size->left, size->bottom - size->top);
  return V3_OK;
}

bool Vst3View::AskForSize(int width, int height) {
  v3_view_rect size{0, 0, width, height};
  return mFrame && mFrame->resize_view(mFrame.Get(), AsView(), &size) == V3_OK;
}

// --- The host's loop

void Vst3View::OnSocket(int) {
  AddRef();  // the host may close it meanwhile
  if (igraphics::X11Window* window = Window()) window->ReadEvents();
  Release();
}

// A host may run its loop inside a call of ours: then the outer round is enough.
void Vst3View::OnTimer() {
  if (!mIsOpen || mInTimer) return;
  mInTimer = true;
  // Keeps the view alive to the end: the calls below may make the host drop its reference, and
  // mInTimer is written after them.
  AddRef();
  OnSocket(0);  // what has been read already wakes nobody
  mComponent.GetPlugin().IdleTick();
  // Asked for after IdleTick, so a pointer from before it is never used.
  if (igraphics::IGraphics* graphics = mComponent.GetPlugin().Graphics()) graphics->RunFrame();
  mInTimer = false;
  Release();
}

}  // namespace iplug::vst3
