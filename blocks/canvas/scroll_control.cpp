#include "blocks/canvas/scroll_control.h"

#include <cmath>

#include "blocks/canvas/marks.h"
#include "blocks/layout/tables.h"
#include "instrument/numbers/param_map.h"

namespace blocks {
namespace {

constexpr float kWheelStep = 30;   // units for a notch
constexpr float kClickSlack = 4;   // further, and a press on a thumb was a drag
constexpr float kLeastThumb = 30;  // in units
constexpr double kGlide = 0.7;     // of the way is left after a 60th of a second

IRECT GroupBox(int group) {
  const Section& section = Sections()[static_cast<size_t>(group % kSections)];
  const float left = kFirstBlock + kBlockPitch * static_cast<float>(group / kSections);
  return {left, section.top, left + kBlockWidth, section.bottom};
}

int SectionCount() {
  return static_cast<int>(Sections().size());
}

// A thumb on its track: `shown` of `whole`, `at` of the way that there is.
std::pair<float, float> ThumbOn(float from, float to, float shown, float whole, float at) {
  const float length = std::clamp(shown / std::max(whole, 1.f) * (to - from), kLeastThumb, to - from);
  const float start = from + std::clamp(at, 0.f, 1.f) * (to - from - length);
  return {start, start + length};
}

}  // namespace

PluginScrollControl::PluginScrollControl(Host& host, ShowsPage showsPage)
    : Control(host, {0, 0, 1, 1}), mShowsPage(std::move(showsPage)) {}

// --- The controls on it

void PluginScrollControl::AddControl(Control& control, const IRECT& box, int block, int section, Page page) {
  control.LieOnCanvas();
  control.SetScrollPane(&mPane);
  mControls.push_back({&control, box, block, section, page});
  mView.contentWidth = std::max(mView.contentWidth, box.R + kFirstBlock);
  mView.contentHeight = std::max(mView.contentHeight, box.B - kCanvasTop + kBelowBlocks);
}

void PluginScrollControl::SetTabs(Control* blocks, Control* sections) {
  mBlockTabs = blocks;
  mSectionTabs = sections;
}

void PluginScrollControl::OnAttached() {
  const auto attach = [this](CanvasMark::Kind kind) {
    return Graphics()->AttachControl(new CanvasMark(mHost, kind));
  };
  mBlockThumb = attach(CanvasMark::kThumb);
  mSectionThumb = attach(CanvasMark::kThumb);
  mZoomThumb = attach(CanvasMark::kSlimThumb);
  mCloseBox = attach(CanvasMark::kCloseBox);
}

void PluginScrollControl::SetArea(const IRECT& area) {
  mView.area = area;
  mView.scale = Graphics() ? Graphics()->GetBackingPixelScale() : 1;
  mView.Limit();
  mTargetX = std::clamp(mTargetX, 0.f, mView.MaxX());
  mTargetY = std::clamp(mTargetY, 0.f, mView.MaxY());
  Place(area);
  mPane.Renew();
  PlaceControls();
}

void PluginScrollControl::PlaceControls() {
  constexpr float kMargin = 50;  // shown before they come into view, since some draw beyond their box
  const IRECT pane = mView.Pane(), near = pane.Grown(kMargin);
  mPane.SetArea(pane);
  mPane.ScrollTo(mView.PixelsX(), mView.PixelsY());
  const float zoom = mView.Zoom();
  for (const Managed& managed : mControls) {
    const bool inGroup = !mView.IsZoomed() || managed.block * kSections + managed.section == mView.group;
    const IRECT place = mView.ToWindow(managed.box);
    const bool shown = inGroup && place.Intersects(near) && mShowsPage(managed.block, managed.page);
    if (shown) managed.control->PlaceZoomed(place, zoom);
    if (managed.control->IsHidden() == shown) managed.control->Hide(!shown);
  }
  PlaceMarks();
}

bool PluginScrollControl::IsOpenGround(float x, float y) const {
  return mView.Pane().Contains(x, y) && !Hits(mRECT, x, y);
}

// --- Where to

int PluginScrollControl::CurrentBlock() const {
  if (mView.IsZoomed()) return mView.group / kSections;
  return std::clamp(static_cast<int>(std::lround(mView.x / kBlockPitch)), 0, kNumBlocks - 1);
}

int PluginScrollControl::CurrentSection() const {
  if (mView.IsZoomed()) return mView.group % kSections;
  int nearest = 0;
  const auto distance = [&](int section) {
    return std::fabs(Sections()[static_cast<size_t>(section)].top - mView.y - kCanvasTop);
  };
  for (int i = 1; i < SectionCount(); ++i) {
    if (distance(i) < distance(nearest)) nearest = i;
  }
  return nearest;
}

void PluginScrollControl::Focus(int group) {
  mView.group = group;
  mView.groupBox = group >= 0 ? GroupBox(group) : IRECT{};
  mView.groupY = 0;
  mView.Limit();
  mPane.Renew();
  PlaceControls();
}

void PluginScrollControl::ToggleFocusGroup(int group) {
  if (group < 0 || group >= kNumBlocks * kSections || group % kSections >= SectionCount()) return;
  mTargetX = mView.x;
  mTargetY = mView.y;
  Focus(group == mView.group ? -1 : group);
}

void PluginScrollControl::ClearFocusGroup() {
  if (mView.IsZoomed()) Focus(-1);
}

void PluginScrollControl::NavigateAndFocusOsc(int block) {
  if (block < 0 || block >= kNumBlocks) return;
  if (mView.IsZoomed()) Focus(block * kSections + mView.group % kSections);
  ScrollTo(kBlockPitch * static_cast<float>(block), mTargetY);
}

void PluginScrollControl::NavigateAndFocusSection(int section) {
  if (section < 0 || section >= SectionCount()) return;
  if (mView.IsZoomed()) return Focus(mView.group / kSections * kSections + section);
  const float top = Sections()[static_cast<size_t>(section)].top;
  ScrollTo(mTargetX, section == 0 ? 0 : top - kCanvasTop);
}

void PluginScrollControl::ScrollBy(float dX, float dY) {
  if (mView.IsZoomed()) {
    const float before = mView.groupY;
    mView.groupY += dY;
    mView.Limit();
    if (mView.groupY != before) PlaceControls();
  } else {
    ScrollTo(mTargetX + dX, mTargetY + dY);
  }
}

void PluginScrollControl::ScrollTo(float x, float y) {
  mTargetX = std::clamp(x, 0.f, mView.MaxX());
  mTargetY = std::clamp(y, 0.f, mView.MaxY());
  if (!Graphics() || GetAnimationFunction() || (mTargetX == mView.x && mTargetY == mView.y)) return;
  mLastGlide = Graphics()->Now() - 1.0 / 60;
  SetAnimation([this](IControl*) { Glide(); });
}

// Moves the canvas a part of the way that is left, the same in a second whatever the number of frames.
void PluginScrollControl::Glide() {
  const double now = Graphics()->Now();
  const auto part = static_cast<float>(1 - std::pow(kGlide, (now - mLastGlide) * 60));
  mLastGlide = now;
  const auto approach = [&](float& at, float target) {
    at += part * (target - at);
    if (std::fabs(target - at) * mView.scale < 0.5f) at = target;
  };
  const int pixelsX = mView.PixelsX(), pixelsY = mView.PixelsY();
  approach(mView.x, mTargetX);
  approach(mView.y, mTargetY);
  PlaceControls();
  if (mView.PixelsX() != pixelsX || mView.PixelsY() != pixelsY) HoverAnew();
  if (mView.x == mTargetX && mView.y == mTargetY) OnEndAnimation();
}

// Another control has come under a pointer that rests.
void PluginScrollControl::HoverAnew() {
  float x, y;
  Graphics()->GetMouseLocation(x, y);
  if (x >= 0 && !Graphics()->ControlIsCaptured())
    Graphics()->OnMouseMove(x * mView.scale, y * mView.scale, {});
}

// --- Strips and what lies over them

void PluginScrollControl::PlaceMarks() {
  if (!mCloseBox || !mBlockTabs) return;
  const auto show = [](Control& control, const IRECT& box) {
    if (control.GetRECT() != box) control.Place(box);
    if (control.IsHidden() != box.Empty()) control.Hide(box.Empty());
  };
  show(*mBlockTabs, mView.BlockStrip());
  show(*mSectionTabs, mView.SectionStrip());
  show(*mBlockThumb, BlockThumb());
  show(*mSectionThumb, SectionThumb());
  show(*mZoomThumb, ZoomThumb());
  show(*mCloseBox, CloseBox());
}

void PluginScrollControl::TouchMarks(float x, float y) {
  mBlockThumb->Light(mDrag.kind == Drag::kBlockThumb || BlockThumb().Contains(x, y));
  mSectionThumb->Light(mDrag.kind == Drag::kSectionThumb || SectionThumb().Contains(x, y));
  mZoomThumb->Light(mDrag.kind == Drag::kZoomThumb || ZoomThumb().Contains(x, y));
  mCloseBox->Light(CloseBox().Contains(x, y));
}

IRECT PluginScrollControl::CloseBox() const {
  const IRECT& area = mView.area;
  return mView.IsZoomed() ? IRECT::Sized(area.L + 8, area.T + 8, 30, 30) : IRECT{};
}

IRECT PluginScrollControl::BlockThumb() const {
  const IRECT strip = mView.BlockStrip();
  if (strip.Empty() || mView.IsZoomed()) return {};
  const auto [l, r] =
      ThumbOn(strip.L, strip.R, mView.area.W(), mView.contentWidth, mView.x / std::max(mView.MaxX(), 1.f));
  return {l, strip.T, r, strip.B};
}

IRECT PluginScrollControl::SectionThumb() const {
  const IRECT strip = mView.SectionStrip();
  if (strip.Empty() || mView.IsZoomed()) return {};
  const auto [t, b] =
      ThumbOn(strip.T, strip.B, mView.area.H(), mView.contentHeight, mView.y / std::max(mView.MaxY(), 1.f));
  return {strip.L, t, strip.R, b};
}

IRECT PluginScrollControl::ZoomThumb() const {
  if (!mView.IsZoomed() || mView.MaxGroupY() <= 0.01f) return {};
  const IRECT track = mView.ZoomArea().FromRight(CanvasView::kTrack);
  const auto [t, b] = ThumbOn(track.T, track.B, track.H(), mView.groupBox.H() * mView.Zoom(),
                              mView.groupY / mView.MaxGroupY());
  return {track.L, t, track.R, b};
}

int PluginScrollControl::TabAt(const IRECT& strip, int count, float x, float y) const {
  if (!strip.Contains(x, y)) return -1;
  const float at = strip.W() > strip.H() ? (x - strip.L) / strip.W() : (y - strip.T) / strip.H();
  return std::clamp(static_cast<int>(at * static_cast<float>(count)), 0, count - 1);
}

bool PluginScrollControl::Hits(const IRECT&, float x, float y) const {
  return mView.BlockStrip().Contains(x, y) || mView.SectionStrip().Contains(x, y) ||
         CloseBox().Contains(x, y) || ZoomThumb().Contains(x, y);
}

// --- The pointer

void PluginScrollControl::OnMouseDown(float x, float y, const IMouseMod& mod) {
  mDrag = {.x = x, .y = y, .scrollX = mTargetX, .scrollY = mView.IsZoomed() ? mView.groupY : mTargetY};
  const int block = TabAt(mView.BlockStrip(), kNumBlocks, x, y);
  const int section = TabAt(mView.SectionStrip(), SectionCount(), x, y);
  if (CloseBox().Contains(x, y)) {
    ClearFocusGroup();
  } else if (ZoomThumb().Contains(x, y)) {
    mDrag.kind = Drag::kZoomThumb;
  } else if (BlockThumb().Contains(x, y) && !mod.A) {
    mDrag.kind = Drag::kBlockThumb;
    mDrag.tab = block;
  } else if (SectionThumb().Contains(x, y) && !mod.A) {
    mDrag.kind = Drag::kSectionThumb;
    mDrag.tab = section;
  } else if (mod.A) {
    mDrag.kind = Drag::kPan;
  } else if (block >= 0) {
    NavigateAndFocusOsc(block);
  } else if (section >= 0) {
    NavigateAndFocusSection(section);
  }
  TouchMarks(x, y);
}

void PluginScrollControl::OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod&) {
  mDrag.way += std::fabs(dX) + std::fabs(dY);
  const float wayX = x - mDrag.x, wayY = y - mDrag.y;
  const auto scale = [](float content, float track, float thumb) {
    return track > thumb ? content / (track - thumb) : 0;
  };
  switch (mDrag.kind) {
    case Drag::kNone:
      break;
    case Drag::kBlockThumb:
      ScrollTo(mDrag.scrollX + wayX * scale(mView.MaxX(), mView.BlockStrip().W(), BlockThumb().W()),
               mTargetY);
      break;
    case Drag::kSectionThumb:
      ScrollTo(mTargetX,
               mDrag.scrollY + wayY * scale(mView.MaxY(), mView.SectionStrip().H(), SectionThumb().H()));
      break;
    case Drag::kZoomThumb:
      ScrollBy(0, mDrag.scrollY - mView.groupY +
                      wayY * scale(mView.MaxGroupY(), mView.ZoomArea().H(), ZoomThumb().H()));
      break;
    case Drag::kPan:
      if (mView.IsZoomed()) {
        ScrollBy(0, mDrag.scrollY - wayY - mView.groupY);
      } else {
        ScrollTo(mDrag.scrollX - wayX, mDrag.scrollY - wayY);
      }
      break;
  }
}

void PluginScrollControl::OnMouseUp(float x, float y, const IMouseMod&) {
  const Drag drag = std::exchange(mDrag, {});
  TouchMarks(x, y);
  if (drag.way > kClickSlack || drag.tab < 0) return;
  if (drag.kind == Drag::kBlockThumb) NavigateAndFocusOsc(drag.tab);
  if (drag.kind == Drag::kSectionThumb) NavigateAndFocusSection(drag.tab);
}

void PluginScrollControl::OnTouchCancelled(float, float, const IMouseMod&) {
  mDrag = {};
  TouchMarks(-1, -1);
}

void PluginScrollControl::OnMouseWheel(float, float, const IMouseMod& mod, float d) {
  const float way = -d * kWheelStep;
  ScrollBy(mod.S ? way : 0, mod.S ? 0 : way);
}

void PluginScrollControl::OnMouseOver(float x, float y, const IMouseMod& mod) {
  TouchMarks(x, y);
  const int block = TabAt(mView.BlockStrip(), kNumBlocks, x, y);
  const int section = TabAt(mView.SectionStrip(), SectionCount(), x, y);
  mHost.hovered = block >= 0     ? Hovered{Hovered::kBlockTab, block}
                  : section >= 0 ? Hovered{Hovered::kSectionTab, section}
                                 : Hovered{};
}

void PluginScrollControl::OnMouseOut() {
  TouchMarks(-1, -1);
  mHost.hovered = {};
}

}  // namespace blocks
