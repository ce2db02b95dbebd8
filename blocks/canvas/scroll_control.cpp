/*
 * Scrolls and zooms the controls that AddControl() collects, and handles the pointer on the
 * strips. Two scroll views hold the positions, one for the blocks and one for a zoomed section;
 * Shown() picks the one in use. Input changes a view and starts Glide(), whose ticks in OnGlide()
 * advance both, and PlaceControls() copies their positions to the CanvasView and moves or hides
 * the controls. A change of size or zoom goes through Measure() first, which gives the views their
 * new ranges.
 */
#include "blocks/canvas/scroll_control.h"

#include <cmath>

#include "blocks/canvas/marks.h"
#include "blocks/layout/tables.h"

namespace blocks {
namespace {

IRECT GroupBox(int group) {
  const Section& section = Sections()[static_cast<size_t>(group % kSections)];
  const float left = kFirstBlock + kBlockPitch * static_cast<float>(group / kSections);
  return {left, section.top, left + kBlockWidth, section.bottom};
}

int SectionCount() {
  return static_cast<int>(Sections().size());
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
  mZoomThumb = attach(CanvasMark::kSlimThumb);
  mCloseBox = attach(CanvasMark::kCloseBox);
}

void PluginScrollControl::SetArea(const IRECT& area) {
  mView.area = area;
  mView.scale = Graphics() ? Graphics()->GetBackingPixelScale() : 1;
  Place(area);
  Measure();
  PlaceControls();
}

void PluginScrollControl::Measure() {
  mScroll.SetArea(mView.area, mView.contentWidth, mView.contentHeight, mView.scale);
  mScroll.SetTrack(ScrollView::kX, mView.BlockStrip());
  mScroll.SetTrack(ScrollView::kY, mView.SectionStrip());
  const IRECT room = mView.ZoomArea();
  // The content is the room plus MaxGroupY(), so the section scrolls down by just that much and
  // not sideways.
  mZoomScroll.SetArea(room, room.W(), room.H() + mView.MaxGroupY(), mView.scale);
  mZoomScroll.SetTrack(ScrollView::kY, room.FromRight(CanvasView::kTrack));
  mPane.Renew();
}

void PluginScrollControl::PlaceControls() {
  constexpr float kMargin = 50;  // shown before they come into view, since some draw beyond their box
  mView.x = mScroll.X();
  mView.y = mScroll.Y();
  mView.groupY = mZoomScroll.Y();
  const IRECT pane = mView.Pane(), near = pane.Grown(kMargin);
  mPane.SetArea(pane);
  mPane.ScrollTo(mView.PixelsX(), mView.PixelsY());
  const float zoom = mView.Zoom();
  for (const Managed& managed : mControls) {
    const bool inGroup = !mView.IsZoomed() || managed.block * kSections + managed.section == mView.group;
    const IRECT place = mView.ToWindow(managed.box);
    const bool shown = inGroup && place.Intersects(near) && mShowsPage(managed.block, managed.page);
    // Placed before it is shown, so it doesn't appear at an old place; one that stays hidden isn't
    // moved.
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
  // The asked block comes before the nearest one: the last blocks may not reach the left edge, as
  // scrolling ends at MaxX().
  if (mAskedBlock >= 0) return mAskedBlock;
  // Scrolled by 1.6 pitches, this gives block 2, counted from 0.
  return std::clamp(static_cast<int>(std::lround(mView.x / kBlockPitch)), 0, kNumBlocks - 1);
}

int PluginScrollControl::CurrentSection() const {
  if (mView.IsZoomed()) return mView.group % kSections;
  if (mAskedSection >= 0) return mAskedSection;
  int nearest = 0;
  const auto distance = [&](int section) {
    return std::fabs(Sections()[static_cast<size_t>(section)].top - mView.y - kCanvasTop);
  };
  for (int i = 1; i < SectionCount(); ++i) {
    if (distance(i) < distance(nearest)) nearest = i;
  }
  return nearest;
}

// The group box must be set before Measure(), which takes the zoomed height from it, and both
// before PlaceControls(). -1 ends the zoom.
void PluginScrollControl::Focus(int group) {
  mView.group = group;
  mView.groupBox = group >= 0 ? GroupBox(group) : IRECT{};
  mZoomScroll.JumpTo(0, 0);
  Measure();
  PlaceControls();
}

void PluginScrollControl::ToggleFocusGroup(int group) {
  if (group < 0 || group >= kNumBlocks * kSections || group % kSections >= SectionCount()) return;
  // Holds the blocks where they are now, so a glide under way doesn't move them behind the zoom.
  mScroll.JumpTo(mView.x, mView.y);
  Focus(group == mView.group ? -1 : group);
}

void PluginScrollControl::ClearFocusGroup() {
  if (mView.IsZoomed()) Focus(-1);
}

void PluginScrollControl::NavigateAndFocusOsc(int block) {
  if (block < 0 || block >= kNumBlocks) return;
  // Keeps the section and changes the block. The blocks' own view glides there too, so it is at
  // the same block when the zoom ends.
  if (mView.IsZoomed()) Focus(block * kSections + mView.group % kSections);
  mAskedBlock = block;
  mScroll.GlideTo(kBlockPitch * static_cast<float>(block), mScroll.TargetY());
  Glide();
}

void PluginScrollControl::NavigateAndFocusSection(int section) {
  if (section < 0 || section >= SectionCount()) return;
  // The division drops the old section: from 3 * kSections + 1, asking for section 2 gives 3 *
  // kSections + 2.
  if (mView.IsZoomed()) return Focus(mView.group / kSections * kSections + section);
  mAskedSection = section;
  const float top = Sections()[static_cast<size_t>(section)].top;
  mScroll.GlideTo(mScroll.TargetX(), section == 0 ? 0 : top - kCanvasTop);
  Glide();
}

void PluginScrollControl::ScrollBy(float dX, float dY) {
  mAskedBlock = mAskedSection = -1;
  Shown().GlideBy(dX, dY);
  Glide();
}

void PluginScrollControl::Carry(float x, float y) {
  Shown().Carry(x, y);
  Glide();
}

void PluginScrollControl::EndCarry() {
  // Both, since the zoom may have changed since the carry began.
  mScroll.EndCarry();
  mZoomScroll.EndCarry();
}

IRECT PluginScrollControl::EdgeTowards(const Control& control) const {
  const auto at = std::find_if(mControls.begin(), mControls.end(),
                               [&](const Managed& managed) { return managed.control == &control; });
  if (at == mControls.end() || mView.IsZoomed() || !mShowsPage(at->block, at->page)) return {};
  constexpr float kSize = 8;
  // Inset by half the mark, so that it stays whole inside the pane: with the edge at 800, a
  // control beyond it gets a box from 792 to 800.
  const IRECT place = mView.ToWindow(at->box), pane = mView.Pane().Inset(kSize / 2);
  return IRECT::Around(std::clamp(place.MidX(), pane.L, pane.R), std::clamp(place.MidY(), pane.T, pane.B),
                       kSize, kSize);
}

void PluginScrollControl::Glide() {
  // One animation serves both views; a call while it runs leaves it as it is.
  if (!GetAnimationFunction()) SetAnimation([this](IControl*) { OnGlide(); });
}

void PluginScrollControl::OnGlide() {
  const double now = Graphics()->Now();
  // Both are advanced before the test, since || would skip the second while the first moves.
  const bool blocks = mScroll.Advance(now), section = mZoomScroll.Advance(now);
  if (blocks || section) {
    PlaceControls();
    HoverAnew();
  }
  if (!mScroll.IsMoving() && !mZoomScroll.IsMoving()) OnEndAnimation();
}

// Another control has come under a pointer that rests.
void PluginScrollControl::HoverAnew() {
  float x, y;
  Graphics()->GetMouseLocation(x, y);
  // OnMouseMove takes pixels, hence the scale. A captured control keeps the pointer, so nothing is
  // sent then.
  if (x >= 0 && !Graphics()->ControlIsCaptured())
    Graphics()->OnMouseMove(x * mView.scale, y * mView.scale, {});
}

// --- Strips and what lies over them

void PluginScrollControl::PlaceMarks() {
  // Layout may come before OnAttached() or SetTabs(), when there is nothing yet to place.
  if (!mCloseBox || !mBlockTabs) return;
  const auto show = [](Control& control, const IRECT& box) {
    if (control.GetRECT() != box) control.Place(box);
    if (control.IsHidden() != box.Empty()) control.Hide(box.Empty());
  };
  show(*mBlockTabs, mView.BlockStrip());
  show(*mSectionTabs, mView.SectionStrip());
  show(*mZoomThumb, ZoomThumb());
  show(*mCloseBox, CloseBox());
}

void PluginScrollControl::TouchMarks(float x, float y) {
  // A held thumb stays lit when the pointer leaves it, so -1, -1 puts out only what isn't held.
  mBlockThumbLit = (mScroll.IsThumbHeld(ScrollView::kX) || BlockThumb().Contains(x, y));
  mSectionThumbLit = (mScroll.IsThumbHeld(ScrollView::kY) || SectionThumb().Contains(x, y));
  mZoomThumb->Light(mZoomScroll.IsHeld() || ZoomThumb().Contains(x, y));
  mCloseBox->Light(CloseBox().Contains(x, y));
}

IRECT PluginScrollControl::CloseBox() const {
  const IRECT& area = mView.area;
  return mView.IsZoomed() ? IRECT::Sized(area.L + 8, area.T + 8, 30, 30) : IRECT{};
}

int PluginScrollControl::TabAt(const IRECT& strip, int count, float x, float y) const {
  if (!strip.Contains(x, y)) return -1;
  // The longer side tells which way the tabs run. With 8 tabs on a strip of 800, 250 from its
  // start is 2.5, thus tab 2; the clamp keeps the far edge in the last tab.
  const float at = strip.W() > strip.H() ? (x - strip.L) / strip.W() : (y - strip.T) / strip.H();
  return std::clamp(static_cast<int>(at * static_cast<float>(count)), 0, count - 1);
}

// The control's rectangle covers the whole canvas, so the box is passed over and only strips,
// close box and thumbs count.
bool PluginScrollControl::Hits(const IRECT&, float x, float y) const {
  return mView.BlockStrip().Contains(x, y) || mView.SectionStrip().Contains(x, y) ||
         CloseBox().Contains(x, y) || ZoomThumb().Contains(x, y);
}

// --- The pointer

void PluginScrollControl::OnMouseDown(float x, float y, const IMouseMod& mod) {
  mPress = {};
  const int block = TabAt(mView.BlockStrip(), kNumBlocks, x, y);
  const int section = TabAt(mView.SectionStrip(), SectionCount(), x, y);
  // The order decides: thumbs lie on the tabs and must be asked before them. A grab waits for the
  // release with its tab in mPress, while a plain press on a tab acts at once.
  if (CloseBox().Contains(x, y)) {
    ClearFocusGroup();
  } else if (mHost.ReachesAllBlocks(mod)) {
    Shown().GrabContent(x, y);
    mPress = {block, section};
  } else if (ZoomThumb().Contains(x, y)) {
    mZoomScroll.GrabThumb(ScrollView::kY, x, y);
  } else if (BlockThumb().Contains(x, y)) {
    mScroll.GrabThumb(ScrollView::kX, x, y);
    mPress.block = block;
  } else if (SectionThumb().Contains(x, y)) {
    mScroll.GrabThumb(ScrollView::kY, x, y);
    mPress.section = section;
  } else if (block >= 0) {
    NavigateAndFocusOsc(block);
  } else if (section >= 0) {
    NavigateAndFocusSection(section);
  }
  TouchMarks(x, y);
}

void PluginScrollControl::OnMouseDrag(float x, float y, float, float, const IMouseMod&) {
  if (!Shown().IsHeld()) return;
  mAskedBlock = mAskedSection = -1;
  Shown().Pull(x, y);
  Glide();
}

void PluginScrollControl::OnMouseUp(float x, float y, const IMouseMod& mod) {
  mScroll.LetGo();
  mZoomScroll.LetGo();
  TouchMarks(x, y);
  // Taken out and cleared, so that no later release can use it again. A pull keeps the position it
  // reached and leads to no tab.
  const Press press = std::exchange(mPress, {});
  if (Graphics()->IsPull(mod.touch)) return;
  if (press.block >= 0) NavigateAndFocusOsc(press.block);
  if (press.section >= 0) NavigateAndFocusSection(press.section);
}

void PluginScrollControl::OnTouchCancelled(float, float, const IMouseMod&) {
  mPress = {};
  mScroll.LetGo();
  mZoomScroll.LetGo();
  TouchMarks(-1, -1);
}

void PluginScrollControl::OnMouseWheel(float, float, const IMouseMod& mod, float d) {
  if (!Shown().Wheel(mod, d)) return;
  mAskedBlock = mAskedSection = -1;
  Glide();
}

void PluginScrollControl::OnMouseOver(float x, float y, const IMouseMod& mod) {
  TouchMarks(x, y);
  const int block = TabAt(mView.BlockStrip(), kNumBlocks, x, y);
  const int section = TabAt(mView.SectionStrip(), SectionCount(), x, y);
  // The tabs ignore the mouse and read this from the host in their IsDirty().
  mHost.hovered = block >= 0     ? Hovered{Hovered::kBlockTab, block}
                  : section >= 0 ? Hovered{Hovered::kSectionTab, section}
                                 : Hovered{};
}

void PluginScrollControl::OnMouseOut() {
  TouchMarks(-1, -1);
  mHost.hovered = {};
}

std::string PluginScrollControl::HintAt(float x, float y) const {
  // Indexed by section, so it needs a text for each row of Sections(), in that order. Here it
  // hides the layout's kSections.
  constexpr const char* kSections[] = {"OSC Section: Click to scroll/zoom to Oscillators.",
                                       "VCF Section: Click to scroll/zoom to Filter (VCF).",
                                       "LFO Section: Click to scroll/zoom to Low Frequency Oscillators.",
                                       "MIDI Section: Click to scroll/zoom to MIDI Rerouting & Microtuning.",
                                       "ARP Section: Click to scroll/zoom to Arpeggiator & Sequencer."};
  if (!mBlockTabs) return {};
  // No tab gives -1 and so "0"; tab 2 gives "3".
  const std::string block = std::to_string(TabAt(mView.BlockStrip(), kNumBlocks, x, y) + 1);
  if (block != "0") return "OSC " + block + ": Click to scroll viewport to Oscillator " + block + ".";
  const int section = TabAt(mView.SectionStrip(), SectionCount(), x, y);
  return section < 0 ? "" : kSections[section];
}

}  // namespace blocks
