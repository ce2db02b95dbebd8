#pragma once

#include <atomic>

#include "framework/vst3/interface.h"
#include "framework/x11/x11_window.h"

namespace iplug::vst3 {

class Vst3Component;

// The editor in the host's window. It lives from the host's loop: one timer, and the editor's line to the
// display. Before it is attached it only tells its size. [UI thread]
class Vst3View {
 public:
  explicit Vst3View(Vst3Component& component);  // the first reference belongs to the caller
  v3_plugin_view** AsView() { return reinterpret_cast<v3_plugin_view**>(&mView); }
  bool AskForSize(int width, int height);

  v3_result QueryInterface(const uint8_t* id, void** object);
  uint32_t AddRef() { return ++mReferences; }
  uint32_t Release();

  v3_result IsPlatformSupported(const char* type);
  v3_result Attached(void* parent, const char* type);
  v3_result Removed();
  v3_result OnWheel(float) { return V3_NOT_IMPLEMENTED; }
  v3_result OnKey(int16_t, int16_t, int16_t) { return V3_NOT_IMPLEMENTED; }  // the window has its own
  v3_result GetSize(v3_view_rect* size);
  v3_result OnSize(v3_view_rect* size);
  v3_result OnFocus(v3_bool) { return V3_NOT_IMPLEMENTED; }
  v3_result SetFrame(v3_plugin_frame** frame);
  // The size is the editor's alone. Still it says yes, but for one question: otherwise hosts agree to a size
  // that the editor asks for, and then take it back.
  v3_result CanResize();
  v3_result CheckSize(v3_view_rect* size);

  void OnSocket(int socket);
  void OnTimer();

 private:
  ~Vst3View();
  void Connect();  // to the host's loop
  void Disconnect();
  igraphics::X11Window* Window() const;

  std::atomic<uint32_t> mReferences{1};
  Face<Vst3View> mView, mSocketHandler, mTimerHandler;
  Vst3Component& mComponent;  // holds a reference
  Ref<v3_plugin_frame> mFrame;
  Ref<v3_run_loop> mLoop;  // only while connected to it
  bool mIsOpen = false, mInTimer = false;
};

}  // namespace iplug::vst3
