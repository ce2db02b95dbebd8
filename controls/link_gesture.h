#pragma once

#include <functional>
#include <optional>

#include "framework/graphics/geometry.h"
#include "instrument/links/link.h"

namespace iplug::igraphics {
class IControl;
class IGraphics;
}  // namespace iplug::igraphics

namespace controls {

class Card;
class Control;
class Host;

// The outputs of all blocks as one source: which of them is asked when the target is known.
inline constexpr LinkSource kAnyOutput = LinkSource::Performance(kLinkPerfSources);

// What a source would be linked to.
struct LinkTarget {
  Control* control = nullptr;
  int param = -1;

  explicit operator bool() const { return control; }
  bool operator==(const LinkTarget&) const = default;
};
// The topmost one at this spot, else the nearest one around it.
LinkTarget FindLinkTarget(iplug::igraphics::IGraphics& graphics, float x, float y);

// A link on its way from a source to a control. It is pulled there; or a click on the source arms it, and
// then each click on a target links or unlinks that one. Whoever shows a source hands its pointer on, and has
// nothing else to do:
//
//   OnMouseDown       mHost.link.Press(*this, source);
//   OnMouseDrag       mHost.link.Pull(*this, x, y);
//   OnMouseUp         mHost.link.Release(*this);
//   OnTouchCancelled  mHost.link.Cancel();
//   OnMouseOver       mHost.link.Rest(source);
//   OnMouseOut        mHost.link.Leave(source);
//   SourceHandle          where the handle of the source is, so that lines begin there
//
// [UI thread]
class LinkGesture {
 public:
  using IControl = iplug::igraphics::IControl;

  explicit LinkGesture(Host& host) : mHost(host) {}

  void Press(const IControl& handle, const LinkSource& source);
  void Pull(const IControl& handle, float x, float y);
  void Release(const IControl& handle);
  void Cancel();  // whatever goes on, without a link
  void Rest(const LinkSource& source) { mRestedOn = source; }
  void Leave(const LinkSource& source);

  // While it is armed, for whoever gets the pointer: a click beside all targets ends it.
  void Hover(iplug::igraphics::IGraphics& graphics, float x, float y);
  void Click(iplug::igraphics::IGraphics& graphics, float x, float y);

  void Follow(iplug::igraphics::IGraphics& graphics);  // the window has moved below the hand

  // Which output, when all of them were dropped on a parameter.
  std::function<void(int param, float x, float y)> askForOutput;

  // Whose strip of depths is to be opened: after a link has been made, or when a control asks for it.
  const Control* showDepthOf = nullptr;
  bool hideDepths = false;              // the open ones
  const Control* openDepths = nullptr;  // whose strip is open

  bool IsPulled() const { return mState == kPulled; }
  bool IsArmed() const { return mState == kArmed; }
  // The source in hand; nothing while none is.
  const std::optional<LinkSource>& InHand() const { return mSource; }
  // The source whose links are shown: the one in hand, else what the pointer rests on.
  const std::optional<LinkSource>& Shown() const { return mSource ? mSource : mRestedOn; }
  // What takes the source if it is let go now.
  const LinkTarget& Target() const { return mTarget; }
  float X() const { return mX; }
  float Y() const { return mY; }
  bool CanLink(const LinkSource& source, int param) const;  // also the outputs as one source

 private:
  enum State { kIdle, kPressed, kPulled, kArmed };

  void Carry(const IControl& handle, float x, float y);
  void EndCarry();
  void Aim(iplug::igraphics::IGraphics& graphics, float x, float y);
  void Link(const LinkTarget& target);

  Host& mHost;
  State mState = kIdle;
  const IControl* mHandle = nullptr;
  Card* mBelow = nullptr;  // that the end is held over; null: the canvas
  std::optional<LinkSource> mSource, mRestedOn;
  bool mWasArmed = false;  // with this source, when it was pressed
  LinkTarget mTarget;
  float mX = 0, mY = 0;
};

}  // namespace controls
