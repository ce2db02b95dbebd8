/*
 * Draws the links of the source that is shown, and takes the clicks and the choice of an output
 * for a link on its way. IsDirty has Look gather all that is seen into a Picture and hands it to
 * Update together with mShown; Paint then works from mShown alone. Anything new to be drawn must
 * therefore be part of Picture, or its changes go unnoticed. A default Picture paints nothing.
 */
#include "controls/links/modulation_overlay.h"

#include "instrument/links/link_names.h"

namespace controls {
namespace {

constexpr double kRest = 0.12;  // seconds: a pointer that only passes by shows nothing
constexpr IColor kShade{80, 0, 0, 0}, kUnlink{255, 255, 50, 50};

void DrawCross(IGraphics& g, IColor color, const IRECT& place, float arm, float width) {
  const float x = place.MidX(), y = place.MidY();
  for (const float side : {-arm, arm}) {
    g.DrawLine(kShade, x - arm + 1, y - side + 1, x + arm + 1, y + side + 1, width + 1, EEnds::Round);
    g.DrawLine(color, x - arm, y - side, x + arm, y + side, width, EEnds::Round);
  }
}

}  // namespace

ModulationOverlayControl::ModulationOverlayControl(Host& host) : Control(host, {0, 0, 1, 1}) {
  SetSeeThroughLayer(true);
  SetDblAsSingleClick(true);
  // The callback holds this, so the overlay has to outlive the host's use of it.
  mHost.link.askForOutput = [this](int param, float x, float y) { ShowOscOutLinkMenu(param, x, y); };
}

// --- Clicks, while a source is armed

bool ModulationOverlayControl::Hits(const IRECT& box, float x, float y) const {
  if (!mHost.link.IsArmed() || !box.Contains(x, y)) return false;
  for (int i = Graphics()->NControls() - 1; i >= 0; --i) {
    IControl* control = Graphics()->GetControl(i);
    if (control == this || control->IsHidden()) continue;
    // Keys and source handles are let through at whatever depth they lie, so notes can be played
    // and another source taken while one is armed.
    if (control->IsPlayableKeyboardHit(x, y)) return false;
    if (control->IsKeyboardControl() && control->IsHit(x, y)) return false;
    const auto* mine = control->As<Control>();
    if (mine && mine->IsSourceHandleAt(x, y) && mine->IsHit(x, y)) return false;
  }
  return true;
}

void ModulationOverlayControl::OnMouseDown(float x, float y, const IMouseMod&) {
  mHost.link.Click(*Graphics(), x, y);
}

// --- Which output

void ModulationOverlayControl::ShowOscOutLinkMenu(int param, float x, float y) {
  // The choice arrives later, in OnPopupMenuSelection, so the param is kept until then. Tags count
  // from 0: "OSC 3" has tag 2 and stands for kFirstOutputSource + 2.
  mOutputsTarget = param;
  mOutputs.Clear();
  for (int block = 0; block < kNumBlocks; ++block) {
    const bool isOn = IsLinked(mHost, LinkSource::Performance(kFirstOutputSource + block), param);
    mOutputs.AddItem("OSC " + std::to_string(block + 1), block,
                     isOn ? IPopupMenu::kChecked : IPopupMenu::kNoFlags);
  }
  Graphics()->CreatePopupMenu(*this, mOutputs, x, y);
}

void ModulationOverlayControl::OnPopupMenuSelection(IPopupMenu* menu, int) {
  // Without a menu or a chosen item no link changes.
  const IPopupMenu::Item* chosen = menu ? menu->GetChosenItem() : nullptr;
  if (chosen)
    mHost.ToggleLink(LinkSource::Performance(kFirstOutputSource + chosen->GetTag()), mOutputsTarget);
}

// --- Picture

bool ModulationOverlayControl::HasRested(const LinkSource& source) {
  const double now = Graphics()->Now();
  // Another source starts the wait anew: rested on at 3.00 s, it is shown from 3.12 s. While a
  // control has the mouse captured, there is no wait.
  if (std::exchange(mRestedOn, source) != source) mRestedSince = now;
  return now - mRestedSince >= kRest || Graphics()->ControlIsCaptured();
}

ModulationOverlayControl::Picture ModulationOverlayControl::Look() {
  LinkGesture& link = mHost.link;
  const std::optional<LinkSource> source = link.Shown();
  // Forgetting the source makes a return to the same one wait again.
  if (!source) mRestedOn.reset();
  if (!source || (!link.InHand() && !HasRested(*source))) return {};
  Picture now{.color = ColorOf(*source),
              .from = FindSourceHandle(mHost, *Graphics(), *source),
              .ends = FindLinkEnds(mHost, *Graphics(), *source)};
  if (!link.IsPulled() && !link.IsArmed()) return now;
  link.Follow(*Graphics());
  now.inHand = true;
  now.x = link.X();
  now.y = link.Y();
  if (const LinkTarget& target = link.Target()) {
    now.target = target.control->LinkPlace();
    // kAnyOutput never shows the cross, although IsLinked would match it with any linked output.
    now.unlinks = source != kAnyOutput && IsLinked(mHost, *source, target.param);
  }
  return now;
}

bool ModulationOverlayControl::IsDirty() {
  if (Graphics()) Update(mShown, Look());
  return Control::IsDirty();
}

void ModulationOverlayControl::PaintTarget(IGraphics& g) const {
  const IRECT& place = mShown.target;
  const IColor color = mShown.color;
  if (mShown.unlinks) return DrawCross(g, kUnlink, place, 8, 3);
  // Clearly long places get a frame, others a circle: 60 by 30 is framed, as 60 exceeds 45. In 40
  // by 40 the circle has a radius of 17, with fainter rings at 19 and 21; tiny places still get 4.
  if (place.W() > 1.5f * place.H() || place.H() > 1.5f * place.W()) {
    g.FillRoundRect(color.WithAlpha(40), place, 4);
    return g.DrawRoundRect(color, place, 4, 2.5f);
  }
  const float radius = std::max(std::min(place.W(), place.H()) / 2 - 3, 4.f);
  g.FillCircle(color.WithAlpha(60), place.MidX(), place.MidY(), radius);
  g.DrawCircle(color, place.MidX(), place.MidY(), radius, 2);
  g.DrawCircle(color.WithAlpha(127), place.MidX(), place.MidY(), radius + 2, 2);
  g.DrawCircle(color.WithAlpha(63), place.MidX(), place.MidY(), radius + 4, 2);
}

void ModulationOverlayControl::Paint(IGraphics& g, const IRECT&) {
  const IColor color = mShown.color;
  const float x = mShown.from.MidX(), y = mShown.from.MidY();
  const bool hasStart = !mShown.from.Empty();
  // The more there are, the more they let show of what they cross; the one in hand stands out.
  const int depth = mShown.inHand ? 100 : mShown.ends.size() > 10 ? 130 : 190;
  for (const LinkEnd& end : mShown.ends) {
    const float endX = end.place.MidX(), endY = end.place.MidY();
    if (hasStart) {
      g.DrawLine(kShade, x + 1, y + 1, endX + 1, endY + 1, 1.5f);
      g.DrawLine(color.WithAlpha(depth), x, y, endX, endY, 1.5f);
    }
    const bool isTarget = end.place == mShown.target;
    if (mShown.inHand && end.isSeen) {
      // PaintTarget marks the target itself further down, so it gets no cross here.
      if (!isTarget) DrawCross(g, color, end.place, 7, 2.5f);
    } else {
      g.FillCircle(kShade, endX + 1, endY + 1, 4.5f);
      g.FillCircle(color, endX, endY, 4);
    }
  }
  if (!mShown.inHand) return;
  if (!mShown.target.Empty()) PaintTarget(g);
  // Without a handle to start from there is no line, but the marks at the ends and the dot at the
  // hand are still drawn.
  if (hasStart) {
    g.DrawLine(kShade, x + 1, y + 1, mShown.x + 1, mShown.y + 1, 3);
    g.DrawLine(color, x, y, mShown.x, mShown.y, 2.5f);
  }
  g.FillCircle(kShade, mShown.x + 1, mShown.y + 1, 7);
  g.FillCircle(color, mShown.x, mShown.y, 6);
  g.DrawCircle(COLOR_WHITE, mShown.x, mShown.y, 6, 1.5f);
}

}  // namespace controls
