#include "framework/graphics/frame_builder.h"

#include <cmath>
#include <utility>

#include "framework/graphics/graphics.h"

namespace iplug::igraphics {
namespace {

constexpr float kOverhang = 64;  // units that a text may run out of its control and still be looked after

}  // namespace

void FrameBuilder::Resize(int width, int height) {
  mBelow = Surface(width, height);
  mPicture = Surface(width, height);
  mBelowDamage.Clear();
  mTopDamage.Clear();
  DrawAllAgain();
}

void FrameBuilder::Forget(IControl& control) {
  if (control.mShown) mBelowDamage.Add(Seen(control, control.mCovered));
  control.mShown = false;
  if (mLowestLayer == &control) mLowestLayer = nullptr;
}

PixelRect FrameBuilder::Area(const IControl& control) const {
  if (control.mSeeThroughLayer) return control.mCovered;
  return Seen(control, mGraphics.ToPixels(control.mRECT).Union(control.mCovered));
}

PixelRect FrameBuilder::Edges(const IRECT& r) const {
  const auto edge = [scale = mGraphics.Scale()](float x) {
    return static_cast<int>(NearestPixel(x * scale));
  };
  return {edge(r.L), edge(r.T), edge(r.R), edge(r.B)};
}

PixelRect FrameBuilder::Seen(const IControl& control, const PixelRect& part) const {
  const PixelRect seen = part.Intersection(mPicture.Bounds());
  return control.mPane ? seen.Intersection(Edges(control.mPane->Area())) : seen;
}

// --- Scrolling

// Moves the picture of a pane's controls, and asks for what came into view.
void FrameBuilder::Scroll(ScrollPane& pane) {
  const ScrollPane::State old = std::exchange(pane.mShown, pane.mNow), now = pane.mNow;
  Scrolled& scrolled =
      mScrolled.emplace_back(Scrolled{&pane, Edges(now.area).Intersection(mPicture.Bounds())});
  if (old.area != now.area || old.layout != now.layout) return;
  const PixelRect& area = scrolled.area;
  const int dx = scrolled.dx = old.x - now.x, dy = scrolled.dy = old.y - now.y;
  if (dx == 0 && dy == 0) return;
  const Damage waiting = mBelowDamage;
  for (const PixelRect& part : waiting.Parts()) mBelowDamage.Add(part.Moved(dx, dy).Intersection(area));
  mBelow.Move(area, dx, dy);
  if (dx != 0)
    mBelowDamage.Add({dx > 0 ? area.l : area.r + dx, area.t, dx > 0 ? area.l + dx : area.r, area.b});
  if (dy != 0)
    mBelowDamage.Add({area.l, dy > 0 ? area.t : area.b + dy, area.r, dy > 0 ? area.t + dy : area.b});
  mTopDamage.Add(area);
}

// The pane's controls have moved with the picture; what stands over it has left a trace, and a hole.
void FrameBuilder::FollowScroll(IControl& control, const Scrolled& scrolled, bool below) {
  const auto [pane, area, dx, dy] = scrolled;
  if ((dx == 0 && dy == 0) || !control.mShown) return;
  if (control.mPane == pane) {
    const float unit = 1 / mGraphics.Scale();
    const IRECT moved =
        control.mShownRECT.Moved(static_cast<float>(dx) * unit, static_cast<float>(dy) * unit);
    const auto near = [unit](float a, float b) { return std::fabs(a - b) < 0.05f * unit; };
    const IRECT& r = control.mRECT;
    const bool same = near(moved.L, r.L) && near(moved.T, r.T) && near(moved.R, r.R) && near(moved.B, r.B);
    control.mShownRECT = same ? r : moved;
    control.mCovered = control.mCovered.Moved(dx, dy);
  } else if (below) {
    mBelowDamage.Add(control.mCovered.Intersection(area));
    mBelowDamage.Add(control.mCovered.Moved(dx, dy).Intersection(area));
  }
}

// --- What changed

void FrameBuilder::FindCovers(const ControlList& controls) {
  mCovers.clear();
  const float half = 0.5f / mGraphics.Scale(), least = mGraphics.Width() * mGraphics.Height() / 4.f;
  for (int i = 0; i < controls.Size(); ++i) {
    const IControl& control = *controls.At(i);
    if (control.mHidden) continue;
    const IRECT& r = control.mRECT;
    if (r.W() * r.H() >= least && control.IsOpaque())
      mCovers.push_back({i, Seen(control, mGraphics.ToPixels(r.Inset(half)))});
  }
}

// Texts may run out of their controls. Where no pane holds them, only what is as it was is known to be
// hidden.
bool FrameBuilder::IsCovered(IControl& control, int index) const {
  if (mCovers.empty() || mCovers.back().index <= index || control.mSeeThroughLayer) return false;
  const PixelRect area = Area(control);
  const bool isHidden = std::any_of(mCovers.begin(), mCovers.end(), [&](const Cover& cover) {
    return cover.index > index && cover.hides.Contains(area);
  });
  const auto isKnown = [&] {
    return control.mTrace != 0 && control.mShownRECT == control.mRECT && !control.IsDirty();
  };
  return isHidden && (control.mPane || isKnown());
}

void FrameBuilder::Examine(IControl& control, Damage& damage, std::vector<IControl*>& visible) {
  const IRECT& r = control.mRECT;
  const bool onScreen = !control.mHidden && r.L < mGraphics.Width() + kOverhang && r.R > -kOverhang &&
                        r.T < mGraphics.Height() + kOverhang && r.B > -kOverhang && !r.Empty();
  if (!onScreen) {
    if (control.mShown) damage.Add(Seen(control, control.mCovered));
    control.mShown = false;
    return;
  }
  visible.push_back(&control);
  const bool moved = !control.mShown || control.mShownRECT != r;
  if (!control.IsDirty() && !moved) return;
  const IRECT part = std::exchange(control.mDirtyPart, {});
  if (!part.Empty() && !moved && !control.mDirty && !control.mAnimated)
    return damage.Add(Seen(control, mGraphics.ToPixels(part)));
  control.SetClean();  // before it draws: whatever changes from now on is for the next frame
  // Many ask for a redraw when only one of them has changed.
  if (!moved && !control.mSeeThroughLayer && !control.mAnimated) {
    Touched(control);
    if (mGraphics.Trace() == control.mTrace) return;
  }
  if (control.mShown) damage.Add(Seen(control, control.mCovered));
  if (moved) control.mCovered = {};
  control.mShown = true;
  control.mShownRECT = r;
  if (control.mSeeThroughLayer) {
    control.mCovered = Seen(control, Touched(control));
    damage.Add(control.mCovered);
  } else if (control.mPane && moved) {
    control.mCovered = Touched(control);  // it may come into view bit by bit
    damage.Add(Seen(control, control.mCovered));
  } else {
    damage.Add(Seen(control, mGraphics.ToPixels(r)));
  }
}

// Layers are as big as the window, but draw little on it: one round without paint tells where.
PixelRect FrameBuilder::Touched(IControl& control) {
  mGraphics.BeginFrame(mPicture, {});
  mGraphics.BeginControl({}, Edges(control.mRECT));
  control.Draw(mGraphics);
  const PixelRect covered = mGraphics.EndControl();
  mGraphics.EndFrame();
  return covered;
}

void FrameBuilder::Survey(const std::vector<IControl*>& visible) {
  const float half = 0.5f / mGraphics.Scale();  // fills end at the nearest whole pixel
  mAreas.clear();
  mGrounds.clear();
  for (const IControl* control : visible) {
    if (control->IsOpaque())
      mGrounds.push_back(
          {static_cast<int>(mAreas.size()), Seen(*control, mGraphics.ToPixels(control->mRECT.Inset(half)))});
    mAreas.push_back(Area(*control));
  }
}

// The topmost control that hides all below it in this part; -1 when there is none.
int FrameBuilder::GroundOf(const PixelRect& part) const {
  const auto at = std::find_if(mGrounds.rbegin(), mGrounds.rend(),
                               [&](const Ground& ground) { return ground.hides.Contains(part); });
  return at == mGrounds.rend() ? -1 : at->control;
}

// Texts may run out of their boxes. If one covers other pixels than before, those are painted in another
// round.
void FrameBuilder::Draw(Surface& surface, const std::vector<IControl*>& visible, Damage& damage) {
  Damage todo = damage;
  for (int round = 0; round < 3 && !todo.Empty(); ++round) {
    Damage more;
    Survey(visible);
    for (const PixelRect& part : todo.Parts()) {
      const int ground = GroundOf(part);
      mGraphics.BeginFrame(surface, part);
      if (ground < 0) mGraphics.LayGround(&surface == &mPicture ? &mBelow : nullptr);
      for (size_t i = static_cast<size_t>(std::max(ground, 0)); i < visible.size(); ++i) {
        IControl* control = visible[i];
        if (!mAreas[i].Meets(part) || !control->Graphics()) continue;
        mGraphics.BeginControl(Seen(*control, surface.Bounds()), Edges(control->mRECT));
        control->Draw(mGraphics);
        PixelRect covered = mGraphics.EndControl();
        if (!control->mPane) covered = covered.Intersection(surface.Bounds());
        const PixelRect both = Seen(*control, covered.Union(control->mCovered));
        if (covered != control->mCovered && !todo.Holds(both)) more.Add(both);
        control->mCovered = covered;
        // One that has changed, though only a part of it is painted now, shows nobody knows what.
        if (const uint64_t trace = mGraphics.Trace(); trace != control->mTrace)
          control->mTrace = todo.Holds(Seen(*control, mGraphics.ToPixels(control->mRECT))) ? trace : 0;
      }
      mGraphics.EndFrame();
    }
    mGraphics.FinishFrames();
    damage.Add(more);
    todo = more;
  }
}

std::span<const PixelRect> FrameBuilder::Build(const ControlList& controls,
                                               std::span<IControl* const> floating) {
  mShown.Clear();
  mScrolled.clear();
  mVisibleBelow.clear();
  mVisibleTop.clear();
  FindCovers(controls);
  const IControl* lowestLayer = nullptr;
  const ScrollPane* lastPane = nullptr;
  for (int i = 0; i < controls.Size(); ++i) {
    IControl& control = *controls.At(i);
    // There may be thousands of these.
    if (control.mHidden && !control.mShown && (!control.mPane || control.mPane == lastPane)) continue;
    if (control.mPane) lastPane = control.mPane;
    if (!lowestLayer && control.mSeeThroughLayer && !control.mHidden) lowestLayer = &control;
    const auto isIts = [&control](const Scrolled& scrolled) { return scrolled.pane == control.mPane; };
    if (control.mPane && std::none_of(mScrolled.begin(), mScrolled.end(), isIts)) Scroll(*control.mPane);
    for (const Scrolled& scrolled : mScrolled) FollowScroll(control, scrolled, !lowestLayer);
    if (!control.mHidden && IsCovered(control, i)) {
      control.mShown = false;  // it is drawn when it can be seen again
    } else if (lowestLayer) {
      Examine(control, mTopDamage, mVisibleTop);
    } else {
      Examine(control, mBelowDamage, mVisibleBelow);
    }
  }
  for (IControl* control : floating) Examine(*control, mTopDamage, mVisibleTop);
  if (lowestLayer != mLowestLayer) DrawAllAgain();  // controls changed from one picture to the other
  mLowestLayer = lowestLayer;

  if (mBelowDamage.Empty() && mTopDamage.Empty()) return {};
  Draw(mBelow, mVisibleBelow, mBelowDamage);
  mTopDamage.Add(mBelowDamage);
  const bool wasLayered = std::exchange(mLayered, !mVisibleTop.empty());
  if (mLayered && !wasLayered) mPicture.Copy(mBelow, mBelow.Bounds());
  if (mLayered) Draw(mPicture, mVisibleTop, mTopDamage);
  std::swap(mShown, mTopDamage);
  mBelowDamage.Clear();
  mTopDamage.Clear();
  return mShown.Parts();
}

}  // namespace iplug::igraphics
