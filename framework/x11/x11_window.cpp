/*
 * Shows an editor's picture in a child of the host's window and turns what the X server sends into
 * calls on IGraphics. ReadEvents drives it: it hands the events one by one to Parts::Handle, then
 * settles what had to wait for them, first a new size and then who has the keyboard. What belongs
 * to an open window sits in Parts, and mParts is null while closed. A call into graphics or the
 * host may close the editor, so ReadEvents and AskForSize hold a copy of the pointer and compare
 * it with mParts afterwards.
 */
#include "framework/x11/x11_window.h"

#include <bitset>
#include <cstring>

#include "framework/graphics/desktop.h"
#include "framework/graphics/utf8.h"
#include "framework/plugin/hosted_plugin.h"
#include "framework/x11/canvas.h"
#include "framework/x11/clipboard.h"
#include "framework/x11/drop_target.h"
#include "framework/x11/keyboard.h"
#include "framework/x11/pointer.h"
#include "framework/x11/surroundings.h"
#include "framework/x11/work_area.h"

namespace iplug::igraphics {
namespace {

// An event mask is replaced as a whole, so ShareKeys has to send these again whenever it adds or
// drops kKeys.
constexpr uint32_t kAlways = XCB_EVENT_MASK_EXPOSURE | XCB_EVENT_MASK_STRUCTURE_NOTIFY |
                             XCB_EVENT_MASK_FOCUS_CHANGE | XCB_EVENT_MASK_POINTER_MOTION |
                             XCB_EVENT_MASK_BUTTON_PRESS | XCB_EVENT_MASK_BUTTON_RELEASE |
                             XCB_EVENT_MASK_ENTER_WINDOW | XCB_EVENT_MASK_LEAVE_WINDOW;
constexpr uint32_t kKeys = XCB_EVENT_MASK_KEY_PRESS | XCB_EVENT_MASK_KEY_RELEASE;

// Pixels as our pictures have them; 0 when the screen has no such colours.
xcb_visualid_t VisualOf(const xcb_screen_t& screen) {
  // Of several that fit, the first is kept unless the screen's own is among them: that one wins
  // wherever it stands in the list.
  xcb_visualid_t found = 0;
  for (auto depth = xcb_screen_allowed_depths_iterator(&screen); depth.rem > 0; xcb_depth_next(&depth)) {
    if (depth.data->depth != 24) continue;
    for (auto v = xcb_depth_visuals_iterator(depth.data); v.rem > 0; xcb_visualtype_next(&v)) {
      if (v.data->_class != XCB_VISUAL_CLASS_TRUE_COLOR || v.data->red_mask != 0xff0000) continue;
      if (found == 0 || v.data->visual_id == screen.root_visual) found = v.data->visual_id;
    }
  }
  return found;
}

xcb_window_t MakeWindow(x11::Connection& x, xcb_window_t parent, const Surface& picture) {
  const xcb_visualid_t visual = VisualOf(x.Screen());
  if (visual == 0) return XCB_WINDOW_NONE;
  // The default colour map goes only with the root's visual. For another one the server would
  // refuse the window unless it gets a map made for that visual.
  xcb_colormap_t colours = x.Screen().default_colormap;
  if (visual != x.Screen().root_visual) {
    colours = xcb_generate_id(x);
    xcb_create_colormap(x, XCB_COLORMAP_ALLOC_NONE, colours, parent, visual);
  }
  const xcb_window_t window = xcb_generate_id(x);
  // The host's window may have other colours: then border and colour map have to be given.
  const uint32_t values[] = {XCB_BACK_PIXMAP_NONE, 0, XCB_GRAVITY_NORTH_WEST, kAlways, colours};
  // The values stand in the order of the mask's bits, lowest first, as the protocol wants them.
  // North-west gravity keeps the old pixels at the top left when the size changes.
  const auto cookie = xcb_create_window_checked(
      x, 24, window, parent, 0, 0, static_cast<uint16_t>(picture.Width()),
      static_cast<uint16_t>(picture.Height()), 0, XCB_WINDOW_CLASS_INPUT_OUTPUT, visual,
      XCB_CW_BACK_PIXMAP | XCB_CW_BORDER_PIXEL | XCB_CW_BIT_GRAVITY | XCB_CW_EVENT_MASK | XCB_CW_COLORMAP,
      values);
  if (const x11::Reply<xcb_generic_error_t> refused{xcb_request_check(x, cookie)}) return XCB_WINDOW_NONE;
  // Hosts look for it, and some fall over when it isn't there.
  const uint32_t versionAndVisible[] = {0, 1};
  const xcb_atom_t embed = x.Atom("_XEMBED_INFO");
  xcb_change_property(x, XCB_PROP_MODE_REPLACE, window, embed, embed, 32, 2, versionAndVisible);
  return window;
}

template <class T>
const T& As(const xcb_generic_event_t& event) {
  return reinterpret_cast<const T&>(event);
}

// In a button event the state is that of the moment before it: a left press comes without L, its
// release still with it. OnButton therefore sets L and R itself.
IMouseMod Modifiers(uint16_t state) {
  return {.L = (state & XCB_BUTTON_MASK_1) != 0,
          .R = (state & XCB_BUTTON_MASK_3) != 0,
          .S = (state & XCB_MOD_MASK_SHIFT) != 0,
          .C = (state & XCB_MOD_MASK_CONTROL) != 0,
          .A = (state & XCB_MOD_MASK_1) != 0};
}

}  // namespace

struct X11Window::Parts {
  Parts(IGraphics& g, xcb_window_t host) : graphics(g), parent(host) {}
  // Without a window nothing was made. When the host's window went first, the server has destroyed
  // ours with it, and its number must not be used again.
  ~Parts() {
    if (window == XCB_WINDOW_NONE) return;
    canvas.reset();
    if (!isGone) xcb_destroy_window(x, window);
    x.Flush();
  }

  bool MakeWindow() {
    if (!x.IsAlive()) return false;
    window = igraphics::MakeWindow(x, parent, graphics.Picture());
    if (window == XCB_WINDOW_NONE) return false;
    width = graphics.Picture().Width();
    height = graphics.Picture().Height();
    canvas.emplace(x, window);
    pointer.emplace(x, window);
    clipboard.emplace(x, window);
    drops.emplace(x, window,
                  x11::DropTarget::Ears{[this](bool over) { graphics.OnDragHover(over); },
                                        [this](const std::vector<std::string>& paths, int left, int top) {
                                          graphics.OnDrop(paths, static_cast<float>(left),
                                                          static_cast<float>(top));
                                        }});
    keyboard.Load(x);
    xcb_map_window(x, window);
    x.Flush();
    return true;
  }

  void Handle(const xcb_generic_event_t& event);
  void OnButton(const xcb_button_press_event_t& event, bool down);
  void OnMotion(const xcb_motion_notify_event_t& event);
  void OnKey(const xcb_key_press_event_t& event, bool down);
  void Type(x11::Keysym key);
  void OnFocusOut(const xcb_focus_out_event_t& event);
  void ShareKeys(bool needed);
  void WantFocus();
  void TakeFocus();
  bool HostIsLate();
  void SetSize(int newWidth, int newHeight);
  bool IsTakenBack() const;
  bool IsInside(int left, int top) const { return left >= 0 && top >= 0 && left < width && top < height; }

  IGraphics& graphics;
  // Members are destroyed from the last to the first, so this has to stay declared before the
  // canvas, the pointer and whatever else is made with it.
  x11::Connection x;
  const xcb_window_t parent;
  xcb_window_t window = XCB_WINDOW_NONE;
  bool isGone = false;  // the host has closed it
  int width = 0, height = 0;
  std::optional<std::pair<int, int>> wanted;  // a size that the host hasn't been asked for yet
  std::optional<std::pair<int, int>> asked;   // one that it is thinking about
  // Some hosts agree, but a moment later they give the least size that their window has. They learn a new
  // least size only from an editor that can't be resized: so the second question for a size says that, and
  // the third is for the size again.
  int questions = 0;
  std::optional<std::pair<int, int>> agreed;  // the last one, agreed to at this time
  double agreedAt = 0;
  std::optional<x11::Canvas> canvas;
  std::optional<x11::Pointer> pointer;
  std::optional<x11::Clipboard> clipboard;
  std::optional<x11::DropTarget> drops;
  x11::Keyboard keyboard;
  x11::DeadKeys deadKeys;
  std::bitset<256> keysDown;
  bool takesText = false, hasKeys = false;
  double wantedKeysAt = 0;  // a click or something that it opened, last
  xcb_window_t focusBefore = XCB_WINDOW_NONE;
};

std::unique_ptr<IGraphics> X11Window::MakeGraphics(Plugin* delegate, const IGraphics::Setup& setup) {
  return std::make_unique<IGraphics>(delegate, std::make_unique<X11Window>(), setup);
}

X11Window::X11Window() = default;
X11Window::~X11Window() = default;

bool X11Window::Open(IGraphics& graphics, void* parent) {
  if (mParts || !parent) return false;
  auto parts =
      std::make_shared<Parts>(graphics, static_cast<xcb_window_t>(reinterpret_cast<uintptr_t>(parent)));
  if (!parts->MakeWindow()) return false;
  mParts = std::move(parts);
  return true;
}

// The held keys are forgotten first, or ShareKeys would wait for them and the focus would not go
// back to the host before the window is destroyed.
void X11Window::Close() {
  if (!mParts) return;
  mParts->keysDown.reset();
  mParts->ShareKeys(false);
  mParts.reset();
}

void* X11Window::Handle() {
  return mParts ? reinterpret_cast<void*>(uintptr_t{mParts->window}) : nullptr;
}

int X11Window::Socket() const {
  return mParts ? mParts->x.Socket() : -1;
}

// --- Picture

void X11Window::Show(const Surface& picture, std::span<const PixelRect> parts) {
  if (mParts && !mParts->isGone) mParts->canvas->Show(picture, parts);
}

// The host is asked when no control is in the middle of something: it may answer with anything.
void X11Window::Resize(int width, int height) {
  // A later wish replaces one that hasn't been asked yet. The count starts anew here but not where
  // TakeSize renews a wish, which is what ends the repeating.
  if (!mParts) return;
  mParts->wanted = {width, height};
  mParts->questions = 0;
}

// Until the host has answered, the window is as it was: hosts compare.
void X11Window::AskForSize() {
  const std::shared_ptr<Parts> parts = mParts;
  const std::pair before{parts->width, parts->height};
  const auto wanted = std::exchange(parts->wanted, std::nullopt);
  if (!wanted || *wanted == before) return;
  auto* plugin = dynamic_cast<HostedPlugin*>(parts->graphics.Delegate());
  // While the host is being asked, AllowedSize gives this size. TakeSize clears it, so if it is
  // empty after the call, the host has already given a size of its own and that one stands.
  parts->asked = wanted;
  parts->agreed.reset();
  ++parts->questions;
  const bool agrees = plugin && plugin->Project().ResizeEditor(wanted->first, wanted->second);
  const bool waits = std::exchange(parts->asked, std::nullopt).has_value();
  if (mParts != parts) return;  // the host has closed it
  if (agrees) parts->agreed = wanted;
  parts->agreedAt = parts->graphics.Now();
  if (!waits) return;  // it has given a size
  // After a yes only the window has to follow, and graphics isn't told. A no goes through TakeSize
  // with the old size, so that graphics hears that this one stays.
  if (agrees) {
    parts->SetSize(wanted->first, wanted->second);
  } else {
    TakeSize(before.first, before.second);
  }
}

std::pair<int, int> X11Window::Size() const {
  return mParts ? std::pair(mParts->width, mParts->height) : std::pair(0, 0);
}

bool X11Window::CanResize() const {
  return !mParts || !mParts->asked || mParts->questions != 2;
}

std::pair<int, int> X11Window::AllowedSize() const {
  return mParts && mParts->asked ? *mParts->asked : Size();
}

// Sizes of zero or less are ignored. When the host has taken its yes back, graphics isn't told;
// the agreed size becomes a wish again, and the next ReadEvents asks for it.
void X11Window::TakeSize(int width, int height) {
  if (!mParts || width <= 0 || height <= 0) return;
  mParts->asked.reset();
  mParts->SetSize(width, height);
  if (mParts->IsTakenBack()) {
    mParts->wanted = mParts->agreed;
  } else {
    mParts->graphics.OnWindowResized(width, height);
  }
}

// Say 500 x 400 was agreed to at the first question, and half a second later the host gives 800 x
// 600. That is larger, within the second and below three questions, so 500 x 400 is asked for
// again. After the third question the host's size stands. A smaller size is taken as it is.
bool X11Window::Parts::IsTakenBack() const {
  constexpr int kQuestions = 3;
  constexpr double kMoment = 1;
  return agreed && questions < kQuestions && graphics.Now() - agreedAt < kMoment &&
         (width > agreed->first || height > agreed->second);
}

void X11Window::Parts::SetSize(int newWidth, int newHeight) {
  width = newWidth;
  height = newHeight;
  const uint32_t size[] = {static_cast<uint32_t>(width), static_cast<uint32_t>(height)};
  xcb_configure_window(x, window, XCB_CONFIG_WINDOW_WIDTH | XCB_CONFIG_WINDOW_HEIGHT, size);
  x.Flush();
}

IWindow::Room X11Window::RoomOnScreen() const {
  Room room;
  x11::GetMonitorWorkArea(const_cast<X11Window*>(this)->Handle(), 1, room.width, room.height);
  return room;
}

float X11Window::DesktopFactor() const {
  return x11::GetDesktopFactor();
}

// --- Pointer

void X11Window::SetCursor(ECursor cursor) {
  if (mParts) mParts->pointer->SetShape(cursor);
}

void X11Window::HideCursor(bool hide, bool lock) {
  if (mParts) mParts->pointer->Hide(hide, lock);
}

void X11Window::Parts::OnMotion(const xcb_motion_notify_event_t& event) {
  const IMouseMod mod = Modifiers(event.state);
  if (pointer->IsLocked()) {
    const auto [dX, dY] = pointer->OnMove(event.event_x, event.event_y);
    if (dX != 0 || dY != 0) graphics.OnMouseMoveBy(static_cast<float>(dX), static_cast<float>(dY), mod);
  } else {
    pointer->OnPosition(event.event_x, event.event_y);
    graphics.OnMouseMove(event.event_x, event.event_y, mod);
  }
}

void X11Window::Parts::OnButton(const xcb_button_press_event_t& event, bool down) {
  constexpr int kLeft = 1, kRight = 3, kWheelUp = 4, kWheelRight = 7;
  if (!pointer->IsLocked()) pointer->OnPosition(event.event_x, event.event_y);
  const HeldPointer::Spot at = pointer->At();
  const auto left = static_cast<float>(at.x), top = static_cast<float>(at.y);
  IMouseMod mod = Modifiers(event.state);
  mod.L = event.detail == kLeft;
  mod.R = event.detail == kRight;
  // Wheel steps come as buttons 4 to 7, a press and a release each, of which the press counts.
  // Even numbers give 1, odd ones -1: button 5 is a step down, button 7 one to the right, with S
  // set.
  if (event.detail >= kWheelUp && event.detail <= kWheelRight) {
    // Up, down, left and right; sideways counts as with Shift.
    if (event.detail > kWheelUp + 1) mod.S = true;
    if (down) graphics.OnMouseWheel(left, top, mod, event.detail % 2 == 0 ? 1.f : -1.f);
  } else if (!mod.L && !mod.R) {
    return;
  } else if (down) {
    if (hasKeys) WantFocus();
    graphics.OnMouseDown(left, top, mod);
  } else {
    graphics.OnMouseUp(left, top, mod);
    // Handle holds back a leave event during a drag, so it is made up for here. The event's own
    // place counts, as that of a locked pointer may be another.
    if (!IsInside(event.event_x, event.event_y)) return graphics.OnMouseLeave();
    mod.L = mod.R = false;
    graphics.OnMouseMove(left, top, mod);  // it may rest on something else than what it held
  }
}

// --- Keys

void X11Window::StartTextInput(const PixelRect&) {
  if (!mParts) return;
  if (!mParts->takesText) mParts->clipboard->LookAhead();
  mParts->takesText = true;
}

void X11Window::StopTextInput() {
  if (!mParts) return;
  mParts->takesText = false;
  mParts->deadKeys.Forget();
}

// Sets the clock that HostIsLate reads. OnFocusOut calls TakeFocus alone and leaves the clock as
// it is, so the contest with the host over the focus ends after a second.
void X11Window::Parts::WantFocus() {
  wantedKeysAt = graphics.Now();
  TakeFocus();
}

void X11Window::Parts::TakeFocus() {
  xcb_set_input_focus(x, XCB_INPUT_FOCUS_PARENT, window, XCB_CURRENT_TIME);
  x.Flush();
}

// A window that wants keys gets them as soon as the pointer is over it, and the host's shortcuts would be
// dead. Keys that are down are waited for, so that whoever heard them pressed hears them let go.
void X11Window::Parts::ShareKeys(bool needed) {
  if (needed == hasKeys || (!needed && keysDown.any()) || isGone) return;
  hasKeys = needed;
  const uint32_t events = kAlways | (needed ? kKeys : 0);
  xcb_change_window_attributes(x, window, XCB_CW_EVENT_MASK, &events);
  const x11::Reply<xcb_get_input_focus_reply_t> now(
      xcb_get_input_focus_reply(x, xcb_get_input_focus(x), nullptr));
  if (needed) {
    focusBefore = now ? now->focus : parent;
    WantFocus();
  } else if (now && now->focus == window) {
    // The focus goes back only if it is still here, or it would be pulled away from where the user
    // has gone. The window that had it before may no longer exist: the checked request tells, and
    // then the host's window gets it.
    const auto cookie = xcb_set_input_focus_checked(x, XCB_INPUT_FOCUS_PARENT, focusBefore, XCB_CURRENT_TIME);
    if (const x11::Reply<xcb_generic_error_t> gone{xcb_request_check(x, cookie)})
      xcb_set_input_focus(x, XCB_INPUT_FOCUS_PARENT, parent, XCB_CURRENT_TIME);
  }
  x.Flush();
}

// A click brings the host's window to the front, and that one gets the keys: after a short click only when
// they have been taken here.
bool X11Window::Parts::HostIsLate() {
  constexpr double kMoment = 1;
  if (graphics.Now() - wantedKeysAt > kMoment) return false;
  const x11::Reply<xcb_get_input_focus_reply_t> now(
      xcb_get_input_focus_reply(x, xcb_get_input_focus(x), nullptr));
  // The values 0 and 1 stand for no focus and for whatever is under the pointer, not for a
  // window's number. Focus in another top-level window means that the user has gone there, and
  // that isn't to be undone.
  if (!now || now->focus <= XCB_INPUT_FOCUS_POINTER_ROOT ||
      x11::TopLevelOf(x, now->focus) != x11::TopLevelOf(x, window))
    return false;
  if (now->focus != window) focusBefore = now->focus;
  return true;
}

void X11Window::Parts::OnFocusOut(const xcb_focus_out_event_t& event) {
  const bool onlyGrabbed = event.mode == XCB_NOTIFY_MODE_GRAB || event.mode == XCB_NOTIFY_MODE_UNGRAB;
  const bool onlyPointer = event.detail == XCB_NOTIFY_DETAIL_POINTER;
  if (!hasKeys || onlyGrabbed || onlyPointer) return;
  if (HostIsLate()) return TakeFocus();
  // The releases of these keys go elsewhere now. Left set, they would keep ShareKeys from giving
  // the keyboard back.
  keysDown.reset();
  graphics.OnFocusLost();
}

void X11Window::Parts::OnKey(const xcb_key_press_event_t& event, bool down) {
  IKeyPress key = keyboard.KeyPress(event.detail, event.state);
  if (!down) {
    // A held key sends pairs of these: it is let go only when no press follows at once.
    const xcb_generic_event_t* next = x.Peek();
    // Such a pair has the same key and the same time. The key then stays in keysDown, and the
    // press that follows reaches graphics as one more OnKeyDown.
    if (next && (next->response_type & 0x7f) == XCB_KEY_PRESS) {
      const auto& press = reinterpret_cast<const xcb_key_press_event_t&>(*next);
      if (press.detail == event.detail && press.time == event.time) return;
    }
    keysDown.reset(event.detail);
    graphics.OnKeyUp(key);
    return;
  }
  keysDown.set(event.detail);
  const x11::Keysym meaning = keyboard.At(event.detail, event.state);
  const char32_t character = x11::CharacterOf(meaning);
  // Read before OnKeyDown, which may open a text: the key that opened it must not be typed into
  // it.
  const bool types = takesText;
  // Without a text the character goes along with the key itself, if it is one from '!' to '~'.
  // With a text it comes from Type, in a call of its own.
  if (!types && character > ' ' && character < 0x7f) key.utf8[0] = static_cast<char>(character);
  graphics.OnKeyDown(key);
  if (types && !key.C && !key.A) Type(meaning);
}

void X11Window::Parts::Type(x11::Keysym key) {
  // Each character goes out as an OnKeyDown that has nothing but text in it. takesText is looked
  // at every time, as the character before may have ended the text.
  for (const char32_t character : deadKeys.Type(key)) {
    std::string text;
    AppendCharacter(text, character);
    IKeyPress typed;
    std::memcpy(typed.utf8, text.c_str(), text.size() + 1);
    if (takesText) graphics.OnKeyDown(typed);
  }
}

// --- Text and files

std::string X11Window::GetClipboardText() {
  return mParts ? mParts->clipboard->Get() : "";
}

void X11Window::SetClipboardText(const std::string& text) {
  if (mParts) mParts->clipboard->Set(text);
}

bool X11Window::OpenWithDesktop(const std::string& target) {
  return igraphics::OpenWithDesktop(target);
}

// --- Events

void X11Window::ReadEvents() {
  // A wish for a size is put to the host only here, and the keyboard is taken only here, so a
  // quiet socket is no reason not to call this.
  const std::shared_ptr<Parts> parts = mParts;
  if (!parts) return;
  parts->graphics.Together([&] {  // an event may close the editor, and so may the host's answer
    while (mParts == parts) {
      const x11::Event event = parts->x.Next();
      if (!event) break;
      parts->Handle(*event);
    }
    if (mParts == parts) AskForSize();
    if (mParts != parts) return;
    const IGraphics& g = parts->graphics;
    parts->ShareKeys(parts->takesText || g.IsMenuOpen() || g.IsDialogOpen() || (mNeedsKeys && mNeedsKeys()));
  });
}

void X11Window::Parts::Handle(const xcb_generic_event_t& event) {
  // The top bit only marks events that another program has sent.
  switch (event.response_type & 0x7f) {
    case XCB_EXPOSE: {
      const auto& e = As<xcb_expose_event_t>(event);
      const PixelRect part = PixelRect{0, 0, e.width, e.height}.Moved(e.x, e.y);
      canvas->Show(graphics.Picture(), {&part, 1});
      return;
    }
    case XCB_DESTROY_NOTIFY:
      isGone = true;
      return;
    case XCB_MOTION_NOTIFY:
      return OnMotion(As<xcb_motion_notify_event_t>(event));
    case XCB_BUTTON_PRESS:
    case XCB_BUTTON_RELEASE:
      return OnButton(As<xcb_button_press_event_t>(event), (event.response_type & 0x7f) == XCB_BUTTON_PRESS);
    case XCB_LEAVE_NOTIFY: {
      const auto& e = As<xcb_leave_notify_event_t>(event);
      // In a drag the server goes on reporting motion from outside the window, so the control that
      // is held must not hear of a leave yet.
      const bool drags = e.state & (XCB_BUTTON_MASK_1 | XCB_BUTTON_MASK_3);
      if (!drags && !pointer->IsLocked()) graphics.OnMouseLeave();
      return;
    }
    case XCB_KEY_PRESS:
    case XCB_KEY_RELEASE:
      return OnKey(As<xcb_key_press_event_t>(event), (event.response_type & 0x7f) == XCB_KEY_PRESS);
    case XCB_MAPPING_NOTIFY:
      return keyboard.Load(x);
    case XCB_FOCUS_IN:
      return clipboard->LookAhead();
    case XCB_FOCUS_OUT:
      return OnFocusOut(As<xcb_focus_out_event_t>(event));
    case XCB_CLIENT_MESSAGE:
      return drops->OnMessage(As<xcb_client_message_event_t>(event));
    case XCB_SELECTION_NOTIFY:
      clipboard->OnSelectionNotify(As<xcb_selection_notify_event_t>(event));
      return drops->OnSelectionNotify(As<xcb_selection_notify_event_t>(event));
    case XCB_SELECTION_REQUEST:
      return clipboard->OnSelectionRequest(As<xcb_selection_request_event_t>(event));
    case XCB_SELECTION_CLEAR:
      return clipboard->OnSelectionClear();
    default:
      return;  // errors come here too: mostly a window that is gone
  }
}

}  // namespace iplug::igraphics
