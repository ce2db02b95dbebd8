/*
 * Copies and pastes text through the X selection that Name gives. After Set the text is ours: Get
 * returns mText directly and OnSelectionRequest serves it to other programs. Otherwise LookAhead
 * asks the owner to convert its text into a property of our window, and OnSelectionNotify moves
 * that into mText. OnSelectionClear ends our ownership.
 */
#include "framework/x11/clipboard.h"

namespace iplug::igraphics::x11 {

void Clipboard::LookAhead() {
  if (mIsOurs) return;
  xcb_convert_selection(mConnection, mWindow, Name(), Text(), Place(), XCB_CURRENT_TIME);
  mConnection.Flush();
}

void Clipboard::OnSelectionNotify(const xcb_selection_notify_event_t& event) {
  if (event.selection != Name() || mIsOurs) return;
  // No property means that the owner refused, which empties the text. Reading also deletes the
  // property.
  mText = event.property == XCB_ATOM_NONE ? "" : mConnection.Property(mWindow, event.property, true);
}

std::string Clipboard::Get() {
  constexpr int kPatience = 200;
  if (mIsOurs) return mText;
  LookAhead();
  const Event answer = mConnection.Wait(kPatience, [this](const xcb_generic_event_t& event) {
    // The top bit marks events that another client sent, as these answers are, so it is masked
    // off.
    return (event.response_type & 0x7f) == XCB_SELECTION_NOTIFY &&
           reinterpret_cast<const xcb_selection_notify_event_t&>(event).selection == Name();
  });
  if (answer) OnSelectionNotify(reinterpret_cast<const xcb_selection_notify_event_t&>(*answer));
  // After 200 ms without an answer this is still the text of the last look.
  return mText;
}

void Clipboard::Set(const std::string& text) {
  mText = text;
  mIsOurs = true;
  xcb_set_selection_owner(mConnection, mWindow, Name(), XCB_CURRENT_TIME);
  mConnection.Flush();
}

void Clipboard::OnSelectionRequest(const xcb_selection_request_event_t& request) {
  xcb_selection_notify_event_t answer{};
  answer.response_type = XCB_SELECTION_NOTIFY;
  answer.time = request.time;
  answer.requestor = request.requestor;
  answer.selection = request.selection;
  answer.target = request.target;
  const xcb_atom_t targets = mConnection.Atom("TARGETS"),
                   plain = mConnection.Atom("text/plain;charset=utf-8");
  // Some requestors name no property; the target then serves as its name.
  const xcb_atom_t place = request.property != XCB_ATOM_NONE ? request.property : request.target;
  // In other cases answer.property stays none, which tells the requestor that it was refused.
  if (request.selection == Name() && mIsOurs) {
    if (request.target == targets) {
      const xcb_atom_t known[] = {targets, Text(), plain};
      xcb_change_property(mConnection, XCB_PROP_MODE_REPLACE, request.requestor, place, XCB_ATOM_ATOM, 32, 3,
                          known);
      answer.property = place;
    } else if (request.target == Text() || request.target == plain) {
      xcb_change_property(mConnection, XCB_PROP_MODE_REPLACE, request.requestor, place, request.target, 8,
                          static_cast<uint32_t>(mText.size()), mText.data());
      answer.property = place;
    }
  }
  xcb_send_event(mConnection, 0, request.requestor, 0, reinterpret_cast<const char*>(&answer));
  mConnection.Flush();
}

}  // namespace iplug::igraphics::x11
