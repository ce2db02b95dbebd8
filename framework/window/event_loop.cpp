/*
 * Sleeps until an event, a frame or an idle call is due and serves them in turn on one thread, by
 * deadlines in milliseconds.
 */
#include "framework/window/event_loop.h"

#include <SDL.h>

#include <algorithm>
#include <cmath>

#include "framework/window/desktop_messages.h"
#include "framework/window/sdl_window.h"

namespace iplug::igraphics {

void RunEventLoop(Plugin& plugin, const std::function<void()>& idle, const std::function<bool()>& goesOn) {
  constexpr double kFrame = 1000.0 / 60, kIdle = 20, kLook = 500;
  const auto now = [] { return static_cast<double>(SDL_GetTicks64()); };
  double nextFrame = now(), lastFrame = nextFrame - kFrame, nextIdle = nextFrame, nextLook = nextFrame;
  while (goesOn()) {
    const int wait = static_cast<int>(std::ceil(std::max(0.0, std::min(nextFrame, nextIdle) - now())));
    IGraphics* graphics = plugin.Graphics();
    SDL_Event event;
    for (bool any = WaitForDesktop(graphics ? graphics->GetWindow() : nullptr, wait);
         any && SDL_PollEvent(&event);) {
      if (event.type == SDL_QUIT) return;
      SdlWindow* window = SdlWindow::Of(event);
      if (!window) continue;
      window->OnEvent(event);
      if (window->TakeCloseRequest()) return;
      // An event brings the next frame forward, but not closer than a frame's length to the last:
      // after one at 100, to 116.7.
      nextFrame = std::min(nextFrame, lastFrame + kFrame);
    }
    if (now() >= nextIdle) {
      // Due at 100 and run at 103, the next is due at 120. Run at 150, it is due at 150: missed
      // calls don't pile up.
      nextIdle = std::max(nextIdle + kIdle, now());
      idle();
    }
    if (now() >= nextLook) {
      nextLook = now() + kLook;
      SdlWindow::FollowScreens();
    }
    if (now() >= nextFrame) {
      graphics = plugin.Graphics();
      const bool changes = graphics && graphics->RunFrame();
      // While nothing moves, one wake-up serves both.
      lastFrame = std::max(nextFrame, now() - kFrame);
      nextFrame = changes ? lastFrame + kFrame : nextIdle;
    }
  }
}

}  // namespace iplug::igraphics
