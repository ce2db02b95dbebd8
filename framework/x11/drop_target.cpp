/*
 * Receives files by the XDND protocol. An enter message sets mSource and mHasFiles; each position
 * message is answered with whether we take the drop; the drop itself asks for the list of
 * addresses as a selection. When that arrives, OnSelectionNotify reads it, tells the source that
 * we are finished, and passes the paths to the drop callback in window coordinates.
 */
#include "framework/x11/drop_target.h"

#include <algorithm>
#include <charconv>
#include <sstream>

namespace iplug::igraphics::x11 {
namespace {

constexpr uint32_t kVersion = 5;

// Turns "%20" into a space. A percent sign without two characters behind it, or with ones that
// don't parse as hexadecimal, is copied as it stands.
std::string Decoded(std::string_view text) {
  std::string result;
  for (size_t i = 0; i < text.size(); ++i) {
    int code = 0;
    if (text[i] == '%' && i + 2 < text.size() &&
        std::from_chars(text.data() + i + 1, text.data() + i + 3, code, 16).ptr == text.data() + i + 3) {
      result += static_cast<char>(code);
      i += 2;
    } else {
      result += text[i];
    }
  }
  return result;
}

}  // namespace

std::vector<std::string> DroppedPaths(const std::string& list) {
  std::vector<std::string> paths;
  std::istringstream lines(list);
  for (std::string line; std::getline(lines, line);) {
    while (!line.empty() && (line.back() == '\r' || line.back() == '\0')) line.pop_back();
    // Links stay encoded, unlike the paths of files below.
    if (line.starts_with("http://") || line.starts_with("https://")) {
      paths.push_back(line);
    } else if (line.starts_with("file:")) {
      // file:/path, file:///path or file://machine/path
      size_t start = 5;
      if (line.compare(start, 2, "//") == 0) start = line.find('/', start + 2);
      if (start != std::string::npos) paths.push_back(Decoded(std::string_view(line).substr(start)));
    }
  }
  return paths;
}

DropTarget::DropTarget(Connection& connection, xcb_window_t window, Ears ears)
    : mConnection(connection), mWindow(window), mEars(std::move(ears)) {
  xcb_change_property(mConnection, XCB_PROP_MODE_REPLACE, mWindow, mConnection.Atom("XdndAware"),
                      XCB_ATOM_ATOM, 32, 1, &kVersion);
}

void DropTarget::Answer(const char* what, uint32_t accepted, uint32_t lastWord) {
  xcb_client_message_event_t message{};
  message.response_type = XCB_CLIENT_MESSAGE;
  message.format = 32;
  message.window = mSource;
  message.type = mConnection.Atom(what);
  message.data.data32[0] = mWindow;
  message.data.data32[1] = accepted;
  // The action belongs in word 2 of an accepted XdndFinished, but in word 4 of XdndStatus.
  // Refusals pass 0, so its place doesn't matter then.
  message.data.data32[accepted && std::string_view(what) == "XdndFinished" ? 2 : 4] = lastWord;
  xcb_send_event(mConnection, 0, mSource, 0, reinterpret_cast<const char*>(&message));
  mConnection.Flush();
}

void DropTarget::OnEnter(const uint32_t* data) {
  mSource = data[0];
  const xcb_atom_t files = mConnection.Atom("text/uri-list");
  // Words 2 to 4 carry up to three types directly.
  mHasFiles = std::find(data + 2, data + 5, files) != data + 5;
  // Bit 0 says that there are more types, listed in a property of the source window.
  if (mHasFiles || !(data[1] & 1)) return;
  const std::string all = mConnection.Property(mSource, mConnection.Atom("XdndTypeList"));
  const auto* types = reinterpret_cast<const xcb_atom_t*>(all.data());
  mHasFiles = std::find(types, types + all.size() / 4, files) != types + all.size() / 4;
}

void DropTarget::OnMessage(const xcb_client_message_event_t& message) {
  const uint32_t* data = message.data.data32;
  const auto is = [&](const char* name) { return message.type == mConnection.Atom(name); };
  if (is("XdndEnter")) {
    OnEnter(data);
  } else if (data[0] != mSource || mSource == XCB_WINDOW_NONE) {
    // Only an enter message can set a new source; others must come from the one that is known.
    return;
  } else if (is("XdndPosition")) {
    // Two 16-bit halves, x above y: 0x006400c8 is 100, 200.
    mPlace = data[2];
    if (mHasFiles) mEars.hover(true);
    Answer("XdndStatus", mHasFiles, mHasFiles ? mConnection.Atom("XdndActionCopy") : 0);
  } else if (is("XdndLeave")) {
    mSource = XCB_WINDOW_NONE;
    mEars.hover(false);
  } else if (is("XdndDrop")) {
    mEars.hover(false);
    if (!mHasFiles) return Answer("XdndFinished", 0, 0);
    // data[2] is the time of the drop here, not a place. mSource stays set, because the answer
    // still has to go to it.
    xcb_convert_selection(mConnection, mWindow, mConnection.Atom("XdndSelection"),
                          mConnection.Atom("text/uri-list"), mConnection.Atom("DROPPED_FILES"), data[2]);
    mConnection.Flush();
  }
}

void DropTarget::OnSelectionNotify(const xcb_selection_notify_event_t& event) {
  if (event.selection != mConnection.Atom("XdndSelection") || mSource == XCB_WINDOW_NONE) return;
  std::vector<std::string> paths;
  if (event.property != XCB_ATOM_NONE)
    paths = DroppedPaths(mConnection.Property(mWindow, event.property, true));
  // Sent even when nothing usable came, so that the source needn't wait. It must precede the reset
  // of mSource, to which Answer sends.
  Answer("XdndFinished", !paths.empty(), paths.empty() ? 0 : mConnection.Atom("XdndActionCopy"));
  mSource = XCB_WINDOW_NONE;
  const auto cookie =
      xcb_translate_coordinates(mConnection, mConnection.Screen().root, mWindow,
                                static_cast<int16_t>(mPlace >> 16), static_cast<int16_t>(mPlace & 0xffff));
  const Reply<xcb_translate_coordinates_reply_t> at(
      xcb_translate_coordinates_reply(mConnection, cookie, nullptr));
  if (at && !paths.empty()) mEars.drop(paths, at->dst_x, at->dst_y);
}

}  // namespace iplug::igraphics::x11
