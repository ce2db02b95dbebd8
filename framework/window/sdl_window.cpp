/*
 * Shows the plug-in's picture in a desktop window of SDL and brings back what the user does there.
 * Open creates the window and ties it to its SdlWindow; Of finds that object again for an event,
 * and OnEvent turns the event into calls of IGraphics. The first exposure centres the window, and
 * FollowScreens later fits it to a screen that has shrunk. The list of open windows and the page
 * last dropped are shared by all objects. mGraphics is there from Open to Close, and events
 * outside that time are dropped.
 */
#include "framework/window/sdl_window.h"

#include <SDL.h>

#include <cstdlib>
#include <cstring>
#include <span>

#include "framework/graphics/desktop.h"
#include "framework/graphics/png.h"
#include "framework/graphics/utf8.h"
#include "framework/window/desktop_messages.h"
#include "framework/window/keys.h"
#include "framework/window/work_area.h"

namespace iplug::igraphics {
namespace {

// Name under which an SDL window keeps the pointer to its SdlWindow: set in Open, read in Of and
// FollowScreens.
constexpr char kSelf[] = "velmora";

// The event watch depends on it too: the first window adds the watch and the last one to close
// removes it.
std::vector<SDL_Window*> gWindows;  // that are open
// HTML of the latest drop. It stays after the drop, for DroppedPage, until another drag passes
// over a window.
std::string gDroppedPage;

// SDL calls this when an event is added to its queue, before the loop reads it. It ignores what a
// watch returns.
int WatchEvents(void*, SDL_Event* event) {
  AskForDroppedPage(*event);
  return 0;
}

// Defaults that suit a game: the click that activates the window is lost, fingers count as a mouse too, the
// screen never sleeps, the desktop stops its compositor, and a close box ends the program unasked.
void SetHints() {
  SDL_SetHint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1");
  SDL_SetHint(SDL_HINT_TOUCH_MOUSE_EVENTS, "0");
  SDL_SetHint(SDL_HINT_VIDEO_ALLOW_SCREENSAVER, "1");
  SDL_SetHint(SDL_HINT_VIDEO_X11_NET_WM_BYPASS_COMPOSITOR, "0");
  SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");
  SDL_SetHint(SDL_HINT_QUIT_ON_LAST_WINDOW_CLOSE, "0");
}

// The mouse buttons are left out: each caller adds those that its event tells of.
IMouseMod Modifiers() {
  const SDL_Keymod keys = SDL_GetModState();
  return {.S = (keys & KMOD_SHIFT) != 0, .C = (keys & KMOD_CTRL) != 0, .A = (keys & KMOD_LALT) != 0};
}

// Of the window's inside, what lies on its screen.
PixelRect VisiblePart(SDL_Window* window) {
  int left = 0, top = 0, width = 0, height = 0;
  SDL_GetWindowPosition(window, &left, &top);
  SDL_GetWindowSize(window, &width, &height);
  SDL_Rect screen{};
  // A display that can't be found counts as the first. If that has no bounds either, the whole
  // inside is taken as visible.
  if (SDL_GetDisplayBounds(std::max(0, SDL_GetWindowDisplayIndex(window)), &screen) != 0)
    return {0, 0, width, height};
  // The screen in the window's own coordinates. With the window at 1500 on a screen 1920 wide, it
  // reaches from -1500 to 420, so of an inside 800 wide, 0 to 420 is left.
  const PixelRect whole{screen.x - left, screen.y - top, screen.x - left + screen.w,
                        screen.y - top + screen.h};
  return PixelRect{0, 0, width, height}.Intersection(whole);
}

// SDL gives no window the number 0, so it stands for events that name none; Of then tries
// IsMessageFor.
uint32_t WindowOf(const SDL_Event& event) {
  switch (event.type) {
    case SDL_WINDOWEVENT:
      return event.window.windowID;
    case SDL_KEYDOWN:
    case SDL_KEYUP:
      return event.key.windowID;
    case SDL_TEXTINPUT:
      return event.text.windowID;
    case SDL_MOUSEMOTION:
      return event.motion.windowID;
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP:
      return event.button.windowID;
    case SDL_MOUSEWHEEL:
      return event.wheel.windowID;
    case SDL_FINGERDOWN:
    case SDL_FINGERUP:
    case SDL_FINGERMOTION:
      return event.tfinger.windowID;
    case SDL_DROPBEGIN:
    case SDL_DROPFILE:
    case SDL_DROPTEXT:
    case SDL_DROPCOMPLETE:
      return event.drop.windowID;
    default:
      return 0;
  }
}

}  // namespace

std::unique_ptr<IGraphics> SdlWindow::MakeGraphics(Plugin* delegate, const IGraphics::Setup& setup,
                                                   std::string title) {
  return std::make_unique<IGraphics>(
      delegate, std::make_unique<SdlWindow>(std::move(title), setup.resources + "/icon.png"), setup);
}

SdlWindow::~SdlWindow() {
  Close();
}

bool SdlWindow::Open(IGraphics& graphics, void* parent) {
  // This is a window of its own: a parent is refused, and so is a second call while it is open.
  if (mWindow || parent) return false;
  // Comes first, since SDL reads some of the hints when its subsystems start.
  SetHints();
  if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0) return false;
  // Without a desktop the library shows windows to nobody, unless it was told to.
  if (std::string_view(SDL_GetCurrentVideoDriver()) == "offscreen" && !std::getenv("SDL_VIDEODRIVER")) {
    // SDL counts the starts of a subsystem, so each successful one is given back once: on the
    // failures here and below, or in Close.
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
    return false;
  }
  // Pixels go to the desktop as they are. Without this, a whole OpenGL driver comes along to copy them.
  if (std::string_view(SDL_GetCurrentVideoDriver()) == "x11")
    SDL_SetHint(SDL_HINT_FRAMEBUFFER_ACCELERATION, "0");
  // Where a window that begins maximized lies afterwards.
  const Surface& picture = graphics.Picture();
  SDL_Rect free{};
  Room room;
  GetMonitorWorkArea(nullptr, 1, room.width, room.height);
  SDL_GetDisplayUsableBounds(0, &free);
  // In the middle of the free area, still without the title bar: 1920 free and a picture 1000 wide
  // give 460 from the left. Centre does it again when the borders are known.
  mWindow = SDL_CreateWindow(mTitle.c_str(), free.x + std::max(0, room.width - picture.Width()) / 2,
                             free.y + std::max(0, room.height - picture.Height()) / 2, picture.Width(),
                             picture.Height(), SDL_WINDOW_RESIZABLE);
  if (!mWindow) {
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
    return false;
  }
  // Before LimitSize, which asks mGraphics for the scale.
  mGraphics = &graphics;
  SDL_SetWindowData(mWindow, kSelf, this);
  ShowIcon();
  LimitSize();
  // An input method would keep the letters that play notes for itself.
  SDL_StopTextInput();
  // SDL keeps these off by default. Without them no raw message of the desktop would reach
  // OnEvent.
  SDL_EventState(SDL_SYSWMEVENT, SDL_ENABLE);
  SDL_EventState(SDL_DROPFILE, SDL_ENABLE);
  SDL_EventState(SDL_DROPTEXT, SDL_ENABLE);
  if (gWindows.empty()) SDL_AddEventWatch(WatchEvents, nullptr);
  gWindows.push_back(mWindow);
  return true;
}

void SdlWindow::Close() {
  if (!mWindow) return;
  for (const auto& [name, cursor] : mCursors) SDL_FreeCursor(cursor);
  mCursors.clear();
  // Leaves the list before the window is destroyed, since Of and FollowScreens use whatever stands
  // there.
  std::erase(gWindows, mWindow);
  if (gWindows.empty()) SDL_DelEventWatch(WatchEvents, nullptr);
  SDL_DestroyWindow(std::exchange(mWindow, nullptr));
  // From here on OnEvent ignores whatever still arrives.
  mGraphics = nullptr;
  SDL_QuitSubSystem(SDL_INIT_VIDEO);
}

// --- Picture

void SdlWindow::Show(const Surface& picture, std::span<const PixelRect> parts) {
  // Fetched each time, because SDL replaces the surface when the window changes its size.
  SDL_Surface* screen = mWindow ? SDL_GetWindowSurface(mWindow) : nullptr;
  if (!screen) return;
  std::vector<SDL_Rect> changed;
  for (const PixelRect& part : parts) {
    // Cut to both, since window and picture may differ in size for a while during a change.
    const PixelRect p = part.Intersection({0, 0, screen->w, screen->h}).Intersection(picture.Bounds());
    if (p.Empty()) continue;
    const int bytes = screen->format->BytesPerPixel;
    auto* to = static_cast<uint8_t*>(screen->pixels) + p.t * screen->pitch + p.l * bytes;
    // The distance between two rows is counted in pixels, hence the 4; it includes any padding.
    // RGB888 takes 32 bits a pixel and ignores the upper 8.
    SDL_ConvertPixels(p.W(), p.H(), SDL_PIXELFORMAT_RGB888, picture.Row(p.t) + p.l,
                      static_cast<int>((picture.Row(1) - picture.Row(0)) * 4), screen->format->format, to,
                      screen->pitch);
    changed.push_back({p.l, p.t, p.W(), p.H()});
  }
  if (!changed.empty())
    SDL_UpdateWindowSurfaceRects(mWindow, changed.data(), static_cast<int>(changed.size()));
}

void SdlWindow::Resize(int width, int height) {
  if (!mWindow) return;
  // The smallest size depends on the scale, which may have changed along with the size.
  LimitSize();
  if (FillsScreen()) {
    // The desktop refuses it, though the library would report the size that was asked for.
    SDL_GetWindowSize(mWindow, &width, &height);
    // The graphics get the size that the window really has, in place of the one asked for.
    return mGraphics->OnWindowResized(width, height);
  }
  SDL_SetWindowSize(mWindow, width, height);
  // Before the first exposure the place isn't touched: OnWindowEvent centres the window then.
  if (!mIsPlaced) return;
  if (mIsCentred) return KeepOnScreen(width, height);
  Centre();  // it has begun maximized or in full screen
}

void SdlWindow::Maximize() {
  if (mWindow) SDL_MaximizeWindow(mWindow);
}

bool SdlWindow::IsFullScreen() const {
  // The mask includes the bit of ordinary full screen, so either kind counts.
  return mWindow && (SDL_GetWindowFlags(mWindow) & SDL_WINDOW_FULLSCREEN_DESKTOP);
}

IWindow::Room SdlWindow::RoomOnScreen() const {
  Room room;
  if (mWindow) GetMonitorWorkArea(mWindow, 1, room.width, room.height);
  return room;
}

float SdlWindow::DesktopFactor() const {
  return GetDesktopFactor();
}

// In the part of the screen that panels leave free, title bar included. That is known when the window is
// there.
void SdlWindow::Centre() {
  // Set even when the bounds can't be read. From now on Resize keeps the window where it is and
  // merely holds it on the screen.
  mIsCentred = true;
  SDL_Rect free{};
  int top = 0, left = 0, bottom = 0, right = 0, width = 0, height = 0;
  if (SDL_GetDisplayUsableBounds(std::max(0, SDL_GetWindowDisplayIndex(mWindow)), &free) != 0) return;
  SDL_GetWindowBordersSize(mWindow, &top, &left, &bottom, &right);
  SDL_GetWindowSize(mWindow, &width, &height);
  // SDL places the inside of the window, so the borders are added. With 1080 free, a title bar of
  // 30 and a height of 750, the top is 30 + 300 / 2 = 180. A window that is too large begins at
  // the upper left of the free part.
  SDL_SetWindowPosition(mWindow, free.x + left + std::max(0, free.w - left - right - width) / 2,
                        free.y + top + std::max(0, free.h - top - bottom - height) / 2);
}

// One that has grown may stick out of its screen, and with it the button that would make it smaller.
void SdlWindow::KeepOnScreen(int width, int height) {
  SDL_Rect free{};
  int top = 0, left = 0, bottom = 0, right = 0, x = 0, y = 0;
  if (FillsScreen()) return;
  if (SDL_GetDisplayUsableBounds(std::max(0, SDL_GetWindowDisplayIndex(mWindow)), &free) != 0) return;
  SDL_GetWindowBordersSize(mWindow, &top, &left, &bottom, &right);
  SDL_GetWindowPosition(mWindow, &x, &y);
  // At 1500 with a size of 800 and room from 0 to 1920, it moves to 1120. When the window is
  // larger than the room, `from` wins, so the title bar stays within reach and the far side sticks
  // out.
  const auto inside = [](int at, int size, int from, int to) {
    return std::max(std::min(at, to - size), from);
  };
  const int newX = inside(x, width, free.x + left, free.x + free.w - right);
  const int newY = inside(y, height, free.y + top, free.y + free.h - bottom);
  if (newX != x || newY != y) SDL_SetWindowPosition(mWindow, newX, newY);
}

// RunEventLoop calls this twice a second.
void SdlWindow::FollowScreens() {
  for (SDL_Window* window : gWindows)
    static_cast<SdlWindow*>(SDL_GetWindowData(window, kSelf))->FollowScreen();
}

// Whoever pushes it over the edge by hand means it.
void SdlWindow::FollowScreen() {
  const Room before = std::exchange(mRoom, RoomOnScreen());
  const int screen = SDL_GetWindowDisplayIndex(mWindow);
  // Only the same screen getting smaller counts, as with a new panel or a lower resolution, not a
  // move to another screen. The exchange stands first, so mScreen is kept up to date whatever the
  // sizes say.
  const bool isSmaller = std::exchange(mScreen, screen) == screen &&
                         (mRoom.width < before.width || mRoom.height < before.height);
  if (FillsScreen()) {
    // Remembered for the first look after the window stops filling the screen: then it is fitted
    // once, even if the room is unchanged.
    mLeavesScreen = true;
  } else if (std::exchange(mLeavesScreen, false) || isSmaller) {
    int width = 0, height = 0;
    SDL_GetWindowSize(mWindow, &width, &height);
    const int fitting = std::min(width, mRoom.width), flat = std::min(height, mRoom.height);
    if (fitting != width || flat != height) SDL_SetWindowSize(mWindow, fitting, flat);
    KeepOnScreen(fitting, flat);
  }
}

// Returns whether the window is in full screen afterwards. On the way in it notes state, title bar
// and place, and on the way out it puts them back, waiting for the desktop where a step depends on
// its answer.
bool SdlWindow::SetFullScreen(bool on) {
  const bool wasOn = IsFullScreen();
  if (mWindow && on && !wasOn) {
    mBefore.isMaximized = mIsMaximized;
    // -1 marks a window that went into full screen before its first exposure, so there is no place
    // worth returning to.
    mBefore.titleBar = mIsPlaced ? TitleBar() : -1;
    SDL_GetWindowPosition(mWindow, &mBefore.place.x, &mBefore.place.y);
  }
  int width = 0, height = 0;
  const bool isOn = SetPlatformWindowFullScreen(mWindow, on, width, height, 1) && on;
  // Only a real return from full screen has something to put back.
  if (!wasOn || isOn) return isOn;
  // Places count the title bar, which the desktop gives back a moment later.
  const auto await = [](const auto& holds) {
    // Gives up after 30 times 10 ms, about a third of a second, and goes on with what is there.
    // Pumping lets SDL take in the desktop's answers and leaves the events in the queue.
    constexpr int kTries = 30, kMilliseconds = 10;
    for (int i = 0; i < kTries && !holds(); ++i) {
      SDL_Delay(kMilliseconds);
      SDL_PumpEvents();
    }
  };
  const bool beganSo = mBefore.titleBar < 0;
  // The old height is the sign to wait for. Where none is known, any title bar will do.
  await([&] { return beganSo ? TitleBar() > 0 : TitleBar() == mBefore.titleBar; });
  if (mBefore.isMaximized) {
    SDL_MaximizeWindow(mWindow);
    await([&] { return igraphics::IsMaximized(mWindow); });
    mIsMaximized = true;
  } else if (!beganSo) {
    SDL_SetWindowPosition(mWindow, mBefore.place.x, mBefore.place.y);
  }
  return false;
}

int SdlWindow::TitleBar() const {
  // Stays 0 while SDL can't tell the borders.
  int top = 0;
  SDL_GetWindowBordersSize(mWindow, &top, nullptr, nullptr, nullptr);
  return top;
}

void SdlWindow::ShowIcon() {
  Surface icon = ReadPNG(mIcon);
  if (!icon) return;
  for (int y = 0; y < icon.Height(); ++y) {
    for (uint32_t& pixel : std::span(icon.Row(y), static_cast<size_t>(icon.Width()))) {
      // Desktops want colours as they are without their alpha.
      const uint32_t alpha = pixel >> 24;
      // Divides the alpha out again, rounded: alpha 128 with red 64 gives (64 * 255 + 64) / 128 =
      // 128. The limit of 255 keeps a channel from running into its neighbour, and alpha 0 gives
      // black rather than a division by zero.
      const auto plain = [&](int shift) {
        return alpha ? std::min(255u, ((pixel >> shift & 255) * 255 + alpha / 2) / alpha) << shift : 0;
      };
      pixel = alpha << 24 | plain(16) | plain(8) | plain(0);
    }
  }
  const int pitch = static_cast<int>((icon.Row(1) - icon.Row(0)) * sizeof(uint32_t));
  // The surface borrows the pixels of `icon`, which has to outlive it. SDL_SetWindowIcon makes a
  // copy, so both may go afterwards.
  SDL_Surface* surface = SDL_CreateRGBSurfaceWithFormatFrom(icon.Row(0), icon.Width(), icon.Height(), 32,
                                                            pitch, SDL_PIXELFORMAT_ARGB8888);
  if (surface) SDL_SetWindowIcon(mWindow, surface);
  SDL_FreeSurface(surface);
}

void SdlWindow::LimitSize() {
  const float scale = mGraphics->GetBackingPixelScale();
  const int width = static_cast<int>(IGraphics::kMinWidth * scale),
            height = static_cast<int>(IGraphics::kMinHeight * scale);
  int oldWidth = 0, oldHeight = 0, x = 0, y = 0;
  SDL_GetWindowMinimumSize(mWindow, &oldWidth, &oldHeight);
  // Ends here when the limit is unchanged, which spares the window the move described below.
  if (width == oldWidth && height == oldHeight) return;
  SDL_GetWindowPosition(mWindow, &x, &y);
  SDL_SetWindowMinimumSize(mWindow, width, height);
  // That alone moves it down by its title bar.
  if (mIsPlaced && !FillsScreen()) SDL_SetWindowPosition(mWindow, x, y);
}

// --- Pointer

void SdlWindow::SetCursor(ECursor cursor) {
  if (!mWindow || cursor == mCursor) return;
  mCursor = cursor;
  // A shape is made when first needed and kept in the map until Close frees it.
  SDL_Cursor*& shape = mCursors[cursor];
  if (!shape) {
    shape = SDL_CreateSystemCursor(cursor == ECursor::Hand       ? SDL_SYSTEM_CURSOR_HAND
                                   : cursor == ECursor::SizeWE   ? SDL_SYSTEM_CURSOR_SIZEWE
                                   : cursor == ECursor::SizeNWSE ? SDL_SYSTEM_CURSOR_SIZENWSE
                                                                 : SDL_SYSTEM_CURSOR_ARROW);
  }
  SDL_SetCursor(shape);
}

void SdlWindow::HideCursor(bool hide, bool lock) {
  if (!mWindow) return;
  if (lock && !mLocked) {
    // Noted when the hold begins: the pointer returns here when it ends, and clicks count here
    // meanwhile.
    mLockedAt = mPointer;
    mHeld.Begin(mPointer, VisiblePart(mWindow));
  } else if (!lock && mLocked) {
    SDL_WarpMouseInWindow(mWindow, mLockedAt.x, mLockedAt.y);
  }
  // Set last, because the tests above compare the wish with the state until now.
  mLocked = lock;
  SDL_ShowCursor(hide ? SDL_DISABLE : SDL_ENABLE);
}

void SdlWindow::OnMouseMotion(const SDL_Event& event) {
  IMouseMod mod = Modifiers();
  mod.L = event.motion.state & SDL_BUTTON_LMASK;
  mod.R = event.motion.state & SDL_BUTTON_RMASK;
  mPointer = {event.motion.x, event.motion.y};
  if (!mLocked)
    return mGraphics->OnMouseMove(static_cast<float>(mPointer.x), static_cast<float>(mPointer.y), mod);
  // While held, the graphics get ways instead of places, so a drag isn't stopped by the edge of
  // the screen.
  const HeldPointer::Spot way = mHeld.Move(mPointer);
  if (const auto middle = mHeld.WhereToPut()) {
    // The jump brings a motion event of its own, so mHeld is told of the new spot before the
    // pointer goes there.
    mHeld.OnPut(*middle);
    SDL_WarpMouseInWindow(mWindow, middle->x, middle->y);
  }
  if (way.x != 0 || way.y != 0)
    mGraphics->OnMouseMoveBy(static_cast<float>(way.x), static_cast<float>(way.y), mod);
}

void SdlWindow::OnFinger(const SDL_Event& event) {
  const Surface& picture = mGraphics->Picture();
  // SDL gives fingers as fractions of the window: 0.25 of a width of 800 is 200.
  const float x = event.tfinger.x * static_cast<float>(picture.Width());
  const float y = event.tfinger.y * static_cast<float>(picture.Height());
  IMouseMod mod = Modifiers();
  mod.L = true;
  // One more than SDL's number, so that finger 0 doesn't come out as 0.
  mod.touch = static_cast<uint64_t>(event.tfinger.fingerId) + 1;
  if (event.type == SDL_FINGERDOWN) {
    mGraphics->OnMouseDown(x, y, mod);
  } else if (event.type == SDL_FINGERUP) {
    mGraphics->OnMouseUp(x, y, mod);
  } else {
    mGraphics->OnMouseMove(x, y, mod);
  }
}

// --- Text and files

std::string SdlWindow::LetterAt(char place) const {
  return LetterAtPlace(place);
}

std::string SdlWindow::GetClipboardText() {
  char* text = SDL_GetClipboardText();
  // The text is SDL's own allocation: it is copied and then given back with SDL_free, which
  // accepts null.
  const std::string copy = text ? text : "";
  SDL_free(text);
  return copy;
}

void SdlWindow::SetClipboardText(const std::string& text) {
  SDL_SetClipboardText(text.c_str());
}

void SdlWindow::StartTextInput(const PixelRect& where) {
  const SDL_Rect rect{where.l, where.t, where.W(), where.H()};
  SDL_SetTextInputRect(&rect);
  SDL_StartTextInput();
  // Has to agree with SDL's state: OnEvent goes by it to decide whether keys carry characters
  // themselves.
  mTakesText = true;
}

void SdlWindow::StopTextInput() {
  SDL_StopTextInput();
  mTakesText = false;
}

// One event may bring several characters.
void SdlWindow::OnText(const char* text) {
  std::string_view rest = text;
  // Looked at before each character, since one of them may end the input; the rest is then
  // dropped.
  while (!rest.empty() && mTakesText) {
    std::string character;
    AppendCharacter(character, TakeCharacter(rest));
    IKeyPress key;
    // The extra byte is the closing zero. A character takes up to 4 bytes in UTF-8, so the field
    // needs room for 5.
    std::memcpy(key.utf8, character.c_str(), character.size() + 1);
    mGraphics->OnKeyDown(key);
  }
}

void SdlWindow::OnDrop(const SDL_Event& event) {
  // Each file is an event of its own, gathered until SDL_DROPCOMPLETE. The string belongs to
  // whoever reads the event, hence the SDL_free.
  if ((event.type == SDL_DROPFILE || event.type == SDL_DROPTEXT) && event.drop.file) {
    mDropped.push_back(event.drop.file);
    SDL_free(event.drop.file);
  }
  if (event.type != SDL_DROPCOMPLETE) return;
  // The pointer belonged to the other window until now.
  int x = 0, y = 0, left = 0, top = 0;
  SDL_GetGlobalMouseState(&x, &y);
  SDL_GetWindowPosition(mWindow, &left, &top);
  // The list is handed over and left empty for the next drop. A pointer at 700 over a window at
  // 500 gives 200.
  mGraphics->OnDrop(std::exchange(mDropped, {}), static_cast<float>(x - left), static_cast<float>(y - top));
}

bool SdlWindow::OpenWithDesktop(const std::string& target) {
  return igraphics::OpenWithDesktop(target);
}

// --- Events

SdlWindow* SdlWindow::Of(const SDL_Event& event) {
  SDL_Window* window = SDL_GetWindowFromID(WindowOf(event));
  // Raw messages carry no number of SDL's, so the open windows are compared with the message one
  // by one.
  const auto meant = std::find_if(gWindows.begin(), gWindows.end(),
                                  [&](SDL_Window* own) { return IsMessageFor(event, own); });
  if (!window && meant != gWindows.end()) window = *meant;
  return window ? static_cast<SdlWindow*>(SDL_GetWindowData(window, kSelf)) : nullptr;
}

void SdlWindow::BringToFront(IGraphics& graphics) {
  if (void* window = graphics.GetWindow()) ActivateWindow(static_cast<SDL_Window*>(window));
}

void SdlWindow::ShowAlone(const char* title, const char* text) {
  SDL_ShowSimpleMessageBox(SDL_MESSAGEBOX_INFORMATION, title, text, nullptr);
}

const std::string& SdlWindow::DroppedPage() {
  return gDroppedPage;
}

void SdlWindow::OnWindowEvent(const SDL_Event& event) {
  mIsMaximized = igraphics::IsMaximized(mWindow);
  switch (event.window.event) {
    case SDL_WINDOWEVENT_SIZE_CHANGED:
      mGraphics->OnWindowResized(event.window.data1, event.window.data2);
      break;
    case SDL_WINDOWEVENT_EXPOSED: {
      // The borders that Centre needs are known by now. A window that fills the screen is left
      // alone, and Resize centres it later.
      if (!std::exchange(mIsPlaced, true) && !FillsScreen()) Centre();
      const PixelRect whole = mGraphics->Picture().Bounds();
      Show(mGraphics->Picture(), {&whole, 1});
      break;
    }
    case SDL_WINDOWEVENT_FOCUS_LOST:
      mGraphics->OnFocusLost();
      break;
    case SDL_WINDOWEVENT_LEAVE:
      // A held pointer is moved about by this class, so its leaving says nothing about the user.
      if (!mLocked) mGraphics->OnMouseLeave();
      break;
    case SDL_WINDOWEVENT_CLOSE:
      // Merely noted: RunEventLoop asks for it after each event and returns.
      mWantsToClose = true;
      break;
    default:
      break;
  }
}

void SdlWindow::OnEvent(const SDL_Event& event) {
  if (!mGraphics) return;
  switch (event.type) {
    case SDL_WINDOWEVENT:
      return OnWindowEvent(event);
    case SDL_MOUSEMOTION:
      return OnMouseMotion(event);
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP: {
      if (event.button.button != SDL_BUTTON_LEFT && event.button.button != SDL_BUTTON_RIGHT) return;
      IMouseMod mod = Modifiers();
      // What counts is the button that has changed, also when it is let go, not those still held.
      mod.L = event.button.button == SDL_BUTTON_LEFT;
      mod.R = !mod.L;
      if (!mLocked) mPointer = {event.button.x, event.button.y};
      // During a hold the real pointer wanders, so clicks go to the place where the hold began.
      const HeldPointer::Spot at = mLocked ? mLockedAt : mPointer;
      const float x = static_cast<float>(at.x), y = static_cast<float>(at.y);
      if (event.type == SDL_MOUSEBUTTONDOWN) {
        mGraphics->OnMouseDown(x, y, mod);
      } else {
        mGraphics->OnMouseUp(x, y, mod);
      }
      return;
    }
    case SDL_MOUSEWHEEL: {
      // Flipped means that the desktop has turned the direction round; the sign turns it back.
      const float sign = event.wheel.direction == SDL_MOUSEWHEEL_FLIPPED ? -1 : 1;
      const float x = static_cast<float>(event.wheel.mouseX), y = static_cast<float>(event.wheel.mouseY);
      IMouseMod mod = Modifiers();
      if (event.wheel.preciseY != 0) mGraphics->OnMouseWheel(x, y, mod, event.wheel.preciseY * sign);
      mod.S = true;  // sideways, as with Shift
      // SDL counts to the right as positive; the minus makes that the same as turning the wheel
      // down with Shift.
      if (event.wheel.preciseX != 0) mGraphics->OnMouseWheel(x, y, mod, -event.wheel.preciseX * sign);
      return;
    }
    case SDL_FINGERDOWN:
    case SDL_FINGERUP:
    case SDL_FINGERMOTION:
      return OnFinger(event);
    case SDL_KEYDOWN: {
      const SDL_Scancode key = event.key.keysym.scancode;
      // Decided at the first press and kept for its repeats. If a key is held and text input
      // begins meanwhile, its repeats would write into the field; with mRepeatsNote set,
      // SDL_TEXTINPUT drops them.
      if (!event.key.repeat) mPlayed[static_cast<size_t>(key)] = !mTakesText;
      mRepeatsNote = mPlayed[static_cast<size_t>(key)];
      mGraphics->OnKeyDown(KeyPressOf(event.key.keysym, mTakesText));
      return;
    }
    case SDL_KEYUP: {
      mRepeatsNote = false;
      mGraphics->OnKeyUp(KeyPressOf(event.key.keysym, mTakesText));
      return;
    }
    case SDL_TEXTINPUT:
      if (!mRepeatsNote) OnText(event.text.text);
      return;
    case SDL_DROPBEGIN:
    case SDL_DROPFILE:
    case SDL_DROPTEXT:
    case SDL_DROPCOMPLETE:
      return OnDrop(event);
    case SDL_SYSWMEVENT: {
      if (IsChangeOfState(event)) mIsMaximized = igraphics::IsMaximized(mWindow);
      const EDragMessage drag = DragMessageOf(event);
      // A new drag must not inherit the page of the one before.
      if (drag == EDragMessage::Over) gDroppedPage.clear();
      if (drag != EDragMessage::Nothing) mGraphics->OnDragHover(drag == EDragMessage::Over);
      if (std::string page = DroppedPageOf(event); !page.empty()) gDroppedPage = std::move(page);
      // Replaces what OnDrop has gathered so far, and goes to the graphics at SDL_DROPCOMPLETE.
      if (auto links = DroppedLinksOf(event); !links.empty()) mDropped = std::move(links);
      return;
    }
    default:
      return;
  }
}

}  // namespace iplug::igraphics
