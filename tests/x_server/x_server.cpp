/*
 * Runs a private Xvfb server and plays the user and the desktop for the window under test. The
 * constructor starts the server and connects to it. FindWindow or UseWindow must then choose
 * mWindow, on which nearly all the other calls act. Input goes in through XTest, while closing and
 * dragging are client messages sent to the window. A drag starts in DragFiles and advances only as
 * Pump is called again and again.
 */
#include "tests/x_server/x_server.h"

#include <X11/Xatom.h>
#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <X11/extensions/XTest.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <string>

// The desktop's message library keeps a little to itself when the program ends, and so does that of JACK's
// database where a disk is full.
extern "C" const char* __lsan_default_suppressions() {
  // LeakSanitizer finds this function by its name, hence the C linkage. Each line holds one
  // pattern to leave out of its report.
  return "leak:libdbus-1\nleak:libdb-5\n";
}

static Display* Of(void* display) {
  return static_cast<Display*>(display);
}

XServer::XServer() {
  int numbers[2];
  if (pipe(numbers) != 0) return;
  // A failed fork gives -1: the parent then closes the only write end, reads nothing and returns
  // without a display.
  mProcess = fork();
  if (mProcess == 0) {
    prctl(PR_SET_PDEATHSIG, SIGKILL);  // a test that crashes leaves no server behind
    const std::string screen = std::to_string(kWidth) + "x" + std::to_string(kHeight) + "x24",
                      fd = std::to_string(numbers[1]);
    if (!freopen("/dev/null", "w", stderr)) _exit(1);
    // The pipe's write end stays open across exec, so Xvfb can pick a free display number and
    // write it there.
    execlp("Xvfb", "Xvfb", "-displayfd", fd.c_str(), "-screen", "0", screen.c_str(), "-nolisten", "tcp",
           nullptr);
    _exit(1);
  }
  // With this copy open, the read below would never see the end of the pipe if the server died
  // early, and would hang.
  close(numbers[1]);
  std::string name = ":";  // the first free one, told when the server is ready
  // If the server writes "7" and a newline, the name becomes ":7"; if it exits first, the name
  // stays ":" and the constructor gives up.
  for (char c; read(numbers[0], &c, 1) == 1 && c != '\n';) name += c;
  close(numbers[0]);
  if (name.size() < 2) return;
  setenv("DISPLAY", name.c_str(), 1);
  setenv("SDL_VIDEODRIVER", "x11", 1);
  // Else the window's library starts a message bus of its own, and now and then waits for it for ever.
  setenv("DBUS_SESSION_BUS_ADDRESS", "disabled:", 1);
  // With no name given, Xlib reads DISPLAY, so that has to be set before.
  mDisplay = XOpenDisplay(nullptr);
}

XServer::~XServer() {
  if (mDisplay) XCloseDisplay(Of(mDisplay));
  // Neither 0 nor -1 may reach kill, which would signal a whole group of processes instead of one.
  if (mProcess > 0) {
    kill(mProcess, SIGTERM);
    waitpid(mProcess, nullptr, 0);
  }
}

bool XServer::FindWindow() {
  mWindow = 0;
  Window root, parent, *children = nullptr;
  unsigned count = 0;
  XQueryTree(Of(mDisplay), DefaultRootWindow(Of(mDisplay)), &root, &parent, &children, &count);
  // Children come from bottom to top, so the last match, the topmost window, wins. Unmapped and
  // narrow ones are passed over.
  for (unsigned i = 0; i < count; ++i) {
    XWindowAttributes about;
    if (XGetWindowAttributes(Of(mDisplay), children[i], &about) && about.map_state == IsViewable &&
        about.width > 100)
      mWindow = children[i];
  }
  if (children) XFree(children);
  return mWindow;
}

void XServer::FocusWindow(bool focus) {
  XSetInputFocus(Of(mDisplay), focus ? mWindow : PointerRoot, RevertToNone, CurrentTime);
  // Focus ends at None, where keys are dropped; PointerRoot alone would still pass them to the
  // window under the pointer.
  if (!focus) XSetInputFocus(Of(mDisplay), None, RevertToNone, CurrentTime);
  // Waits until the server has handled the requests, so that what the test does next finds them
  // done.
  XSync(Of(mDisplay), 0);
}

unsigned long XServer::Focused() const {
  Window window = 0;
  int revert = 0;
  XGetInputFocus(Of(mDisplay), &window, &revert);
  return window;
}

void XServer::ResizeWindow(int width, int height) {
  XResizeWindow(Of(mDisplay), mWindow, static_cast<unsigned>(width), static_cast<unsigned>(height));
  XSync(Of(mDisplay), 0);
}

void XServer::MaximizeWindow() {
  Display* display = Of(mDisplay);
  const auto atom = [&](const char* name) { return XInternAtom(display, name, 0); };
  const Atom state[] = {atom("_NET_WM_STATE_MAXIMIZED_VERT"), atom("_NET_WM_STATE_MAXIMIZED_HORZ")};
  // The state is written before the resize, so a window that looks it up on its size event finds
  // it there.
  XChangeProperty(display, mWindow, atom("_NET_WM_STATE"), atom("ATOM"), 32, PropModeReplace,
                  reinterpret_cast<const unsigned char*>(state), 2);
  ResizeWindow(kWidth, kHeight);
}

void XServer::HideWindow(bool hide) {
  if (hide) {
    XUnmapWindow(Of(mDisplay), mWindow);
  } else {
    XMapWindow(Of(mDisplay), mWindow);
  }
  XSync(Of(mDisplay), 0);
}

void XServer::LeaveRoom(int left, int top, int width, int height) {
  Display* display = Of(mDisplay);
  // Xlib takes 32-bit property data as an array of long, even where a long has 64 bits.
  const long room[] = {left, top, width, height};
  XChangeProperty(display, DefaultRootWindow(display), XInternAtom(display, "_NET_WORKAREA", 0), XA_CARDINAL,
                  32, PropModeReplace, reinterpret_cast<const unsigned char*>(room), 4);
  XSync(display, 0);
}

std::pair<int, int> XServer::WindowPlace() const {
  Window child;
  int x = 0, y = 0;
  XTranslateCoordinates(Of(mDisplay), mWindow, DefaultRootWindow(Of(mDisplay)), 0, 0, &x, &y, &child);
  return {x, y};
}

std::pair<int, int> XServer::WindowSize() const {
  XWindowAttributes window;
  XGetWindowAttributes(Of(mDisplay), mWindow, &window);
  return {window.width, window.height};
}

void XServer::MovePointer(int x, int y) {
  Window child;
  int left = 0, top = 0;
  XTranslateCoordinates(Of(mDisplay), mWindow, DefaultRootWindow(Of(mDisplay)), 0, 0, &left, &top, &child);
  // XTest wants screen coordinates: with the window at 200, 100, a move to 10, 20 goes to 210,
  // 120.
  XTestFakeMotionEvent(Of(mDisplay), -1, left + x, top + y, 0);
  XSync(Of(mDisplay), 0);
}

void XServer::MovePointerBy(int x, int y) {
  XTestFakeRelativeMotionEvent(Of(mDisplay), x, y, 0);
  XSync(Of(mDisplay), 0);
}

// Counted from the window's top left corner, so left of it or above it the values are negative.
std::pair<int, int> XServer::PointerPlace() const {
  Window root, child;
  int rootX, rootY, x = 0, y = 0;
  unsigned held;
  XQueryPointer(Of(mDisplay), mWindow, &root, &child, &rootX, &rootY, &x, &y, &held);
  return {x, y};
}

void* XServer::Root() const {
  return reinterpret_cast<void*>(DefaultRootWindow(Of(mDisplay)));
}

void XServer::Button(int button, bool down) {
  XTestFakeButtonEvent(Of(mDisplay), static_cast<unsigned>(button), down, 0);
  XSync(Of(mDisplay), 0);
}

void XServer::Key(unsigned long keysym, bool down) {
  // A keysym only selects the physical key: 'A' and 'a' press the same one, and Shift has to be
  // pressed separately.
  XTestFakeKeyEvent(Of(mDisplay), XKeysymToKeycode(Of(mDisplay), keysym), down, 0);
  XSync(Of(mDisplay), 0);
}

static void Tell(Display* display, Window to, Window from, const char* what, long b, long c, long d, long e) {
  XEvent event{};
  event.xclient.type = ClientMessage;
  event.xclient.window = to;
  event.xclient.message_type = XInternAtom(display, what, 0);
  event.xclient.format = 32;
  const long words[] = {static_cast<long>(from), b, c, d, e};
  std::copy(words, words + 5, event.xclient.data.l);
  // With an empty event mask the message goes to the client that created the window.
  XSendEvent(display, to, 0, NoEventMask, &event);
  XFlush(display);
}

void XServer::CloseWindow() {
  // WM_PROTOCOLS carries the protocol's atom in the first word, where drag messages have their
  // source window.
  Tell(Of(mDisplay), mWindow, XInternAtom(Of(mDisplay), "WM_DELETE_WINDOW", 0), "WM_PROTOCOLS", CurrentTime,
       0, 0, 0);
}

void XServer::DragFiles(const std::string& uris, const std::string& page) {
  Display* d = Of(mDisplay);
  mDragged = uris;
  mDraggedPage = page;
  mAccepted = mDroppedIt = false;
  // This window is never mapped; it owns the selection and is the address for the target's
  // replies.
  mSource = XCreateSimpleWindow(d, DefaultRootWindow(d), 0, 0, 1, 1, 0, 0, 0);
  XSetSelectionOwner(d, XInternAtom(d, "XdndSelection", 0), mSource, CurrentTime);
  const long type = static_cast<long>(XInternAtom(d, "text/uri-list", 0));
  // The top byte holds the XDND protocol version, 5; the low bit stays 0, as the types fit in the
  // message itself.
  Tell(d, mWindow, mSource, "XdndEnter", 5 << 24, type, 0, 0);
  Tell(d, mWindow, mSource, "XdndPosition", 0, 0, CurrentTime,
       static_cast<long>(XInternAtom(d, "XdndActionCopy", 0)));
}

// Never waits for events: it handles what has arrived and returns, so the caller repeats it while
// the window under test runs. The drop goes out once, after a status reply, and the data is
// usually asked for in a later call.
bool XServer::Pump(bool drop) {
  Display* d = Of(mDisplay);
  while (XPending(d) > 0) {
    XEvent event;
    XNextEvent(d, &event);
    if (event.type == ClientMessage && event.xclient.message_type == XInternAtom(d, "XdndStatus", 0))
      mAccepted = true;
    if (event.type == ClientMessage && event.xclient.message_type == XInternAtom(d, "XdndFinished", 0))
      return true;
    if (event.type != SelectionRequest) continue;
    const XSelectionRequestEvent& request = event.xselectionrequest;
    const bool wantsPage = request.target == XInternAtom(d, "text/html", 0);
    const std::string& data = wantsPage ? mDraggedPage : mDragged;
    // The data must be in place before the notification below, on which the requestor reads it.
    XChangeProperty(d, request.requestor, request.property, request.target, 8, PropModeReplace,
                    reinterpret_cast<const unsigned char*>(data.data()), static_cast<int>(data.size()));
    XEvent answer{};
    answer.xselection = {
        SelectionNotify,  0,           1, d, request.requestor, request.selection, request.target,
        request.property, request.time};
    XSendEvent(d, request.requestor, 0, NoEventMask, &answer);
    XFlush(d);
  }
  if (drop && mAccepted && !mDroppedIt) {
    mDroppedIt = true;
    Tell(d, mWindow, mSource, "XdndDrop", 0, CurrentTime, 0, 0);
  }
  return false;
}

std::vector<uint32_t> XServer::Screenshot(int width, int height) {
  std::vector<uint32_t> pixels;
  // The window may just be changing its size, and be too small for this picture.
  const auto strict = XSetErrorHandler([](Display*, XErrorEvent*) { return 0; });
  // XGetImage waits for its reply, so an error arrives while the quiet handler is still set. The
  // result is then all zeros, but of the full size.
  XImage* image = XGetImage(Of(mDisplay), mWindow, 0, 0, static_cast<unsigned>(width),
                            static_cast<unsigned>(height), AllPlanes, ZPixmap);
  XSetErrorHandler(strict);
  if (!image) return std::vector<uint32_t>(static_cast<size_t>(width) * height);
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x)
      pixels.push_back(static_cast<uint32_t>(XGetPixel(image, x, y)) & 0xffffff);
  }
  XDestroyImage(image);
  return pixels;
}
