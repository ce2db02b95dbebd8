#include "framework/graphics/frame_builder.h"

#include "framework/graphics/graphics.h"

namespace iplug::igraphics {
namespace {

constexpr uint32_t kOpaqueBlack = 0xff000000;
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
  if (control.mShown) mBelowDamage.Add(control.mCovered);
  control.mShown = false;
  if (mLowestLayer == &control) mLowestLayer = nullptr;
}

PixelRect FrameBuilder::Area(const IControl& control) const {
  if (control.mSeeThroughLayer) return control.mCovered;
  return mGraphics.ToPixels(control.mRECT).Union(control.mCovered).Intersection(mPicture.Bounds());
}

void FrameBuilder::Examine(IControl& control, Damage& damage, std::vector<IControl*>& visible) {
  const IRECT& r = control.mRECT;
  const bool onScreen = !control.mHidden && r.L < mGraphics.Width() + kOverhang && r.R > -kOverhang &&
                        r.T < mGraphics.Height() + kOverhang && r.B > -kOverhang && !r.Empty();
  if (!onScreen) {
    if (control.mShown) damage.Add(control.mCovered);
    control.mShown = false;
    return;
  }
  visible.push_back(&control);
  const bool moved = !control.mShown || control.mShownRECT != r;
  if (!control.IsDirty() && !moved) return;
  if (control.mShown) damage.Add(control.mCovered);
  if (moved) control.mCovered = {};
  control.mShown = true;
  control.mShownRECT = r;
  control.SetClean();  // before it draws: whatever changes from now on is for the next frame
  if (control.mSeeThroughLayer) {
    control.mCovered = Touched(control);
    damage.Add(control.mCovered);
  } else {
    damage.Add(mGraphics.ToPixels(r).Intersection(mPicture.Bounds()));
  }
}

// Layers are as big as the window, but draw little on it: one round without paint tells where.
PixelRect FrameBuilder::Touched(IControl& control) {
  mGraphics.BeginFrame(mPicture, {});
  mGraphics.BeginControl();
  control.Draw(mGraphics);
  const PixelRect covered = mGraphics.EndControl().Intersection(mPicture.Bounds());
  mGraphics.EndFrame();
  return covered;
}

// The topmost control that hides all below it in this part; -1 when there is none.
int FrameBuilder::GroundOf(const PixelRect& part, const std::vector<IControl*>& visible) const {
  const float half = 0.5f / mGraphics.Scale();  // fills end at the nearest whole pixel
  for (int i = static_cast<int>(visible.size()) - 1; i >= 0; --i) {
    const IControl& control = *visible[static_cast<size_t>(i)];
    if (mGraphics.ToPixels(control.mRECT.Inset(half)).Contains(part) && control.IsOpaque()) return i;
  }
  return -1;
}

// Texts may run out of their boxes. If one covers other pixels than before, those are painted in another
// round.
void FrameBuilder::Draw(Surface& surface, const std::vector<IControl*>& visible, Damage& damage) {
  Damage todo = damage;
  for (int round = 0; round < 3 && !todo.Empty(); ++round) {
    Damage more;
    for (const PixelRect& part : todo.Parts()) {
      const int ground = GroundOf(part, visible);
      if (ground < 0 && &surface == &mBelow) surface.Clear(part, kOpaqueBlack);
      if (ground < 0 && &surface == &mPicture) surface.Copy(mBelow, part);
      mGraphics.BeginFrame(surface, part);
      for (size_t i = static_cast<size_t>(std::max(ground, 0)); i < visible.size(); ++i) {
        IControl* control = visible[i];
        if (!Area(*control).Meets(part) || !control->Graphics()) continue;
        mGraphics.BeginControl();
        control->Draw(mGraphics);
        const PixelRect covered = mGraphics.EndControl().Intersection(surface.Bounds());
        const PixelRect both = covered.Union(control->mCovered);
        if (covered != control->mCovered && !todo.Holds(both)) more.Add(both);
        control->mCovered = covered;
      }
      mGraphics.EndFrame();
    }
    damage.Add(more);
    todo = more;
  }
}

std::span<const PixelRect> FrameBuilder::Build(const ControlList& controls,
                                               std::span<IControl* const> floating) {
  mShown.Clear();
  mVisibleBelow.clear();
  mVisibleTop.clear();
  const IControl* lowestLayer = nullptr;
  for (int i = 0; i < controls.Size(); ++i) {
    IControl& control = *controls.At(i);
    if (!lowestLayer && control.mSeeThroughLayer && !control.mHidden) lowestLayer = &control;
    if (lowestLayer) {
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
  Draw(mPicture, mVisibleTop, mTopDamage);
  std::swap(mShown, mTopDamage);
  mBelowDamage.Clear();
  mTopDamage.Clear();
  return mShown.Parts();
}

}  // namespace iplug::igraphics
