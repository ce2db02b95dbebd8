/*
 * Shows and edits the depths of links in strips of dials beside the controls they move. IsDirty
 * drives it: it advances the opening state and then builds the strips anew into mStrips, which
 * Paint draws and the pointer methods search. At most one strip, that of mOpened, is open at a
 * time. A press on an open dial starts a pull, drags change the link through the host, and the
 * release ends the edit; BeginLinkEdit and EndLinkEdit must stay paired.
 */
#include "controls/links/mod_intensity_overlay.h"

#include <cmath>

#include "controls/links/front_to_back.h"
#include "controls/text.h"
#include "instrument/links/link_names.h"

namespace controls {
namespace {

constexpr double kRest = 0.1;            // seconds: hands on their way to the next knob open nothing
constexpr double kOpening = 0.12;        // likewise, for the whole way
constexpr double kWay = 480, kFine = 5;  // units for an amount of 1; with Shift so many times more
constexpr double kLeast = 2 * LinkModel::kLeastAmount;  // a pull through zero keeps the link
constexpr float kAngle = 135;
constexpr IColor kGround{245, 18, 25, 45}, kRemoves{255, 255, 70, 70};

}  // namespace

ModIntensityOverlay::ModIntensityOverlay(Host& host) : Control(host, {0, 0, 1, 1}) {
  SetSeeThroughLayer(true);
  SetDblAsSingleClick(true);
}

// --- Which strips there are

std::vector<DepthStrip> ModIntensityOverlay::Strips() const {
  std::vector<DepthStrip> strips;
  if (mHost.Links().empty()) return strips;
  const IRECT window = Box(), canvas = mHost.CanvasPane();
  std::vector<Control*> inFront;  // but for what lies on the canvas
  // A dial lies outside its knob, so something else may cover it. What scrolls together covers nothing.
  const auto isCovered = [&inFront](const Control& control, float x, float y) {
    // The control itself is already in inFront when this is asked; having the same pane, it
    // doesn't count unless it is a card.
    return std::any_of(inFront.begin(), inFront.end(), [&](Control* other) {
      return (other->Pane() != control.Pane() || other->As<Card>()) && other->IsHit(x, y);
    });
  };
  FromFrontToBack(*Graphics(), [&](Control& control, const auto& isSeen) {
    if (control.IsHidden()) return false;
    if (!control.LiesOnCanvas() && !control.IsSeeThroughLayer() && !control.GetIgnoreMouse())
      inFront.push_back(&control);
    const IRECT place = control.LinkPlace();
    const int param = control.TakesLink(place.MidX(), place.MidY());
    if (param < 0 || (control.IsWaveformMarker() && &control != mOpened)) return false;
    const std::vector<Link>& links = mHost.LinksTo(param);
    if (links.empty() || !isSeen(place)) return false;
    const ParamPlace at = mHost.Params().PlaceOf(param);
    DepthStrip strip{.target = &control,
                     .param = param,
                     .isOfNoBlock = at.block < 0,
                     .isHigh = at.block >= 0 && at.param == BlockParam::kGlissando,
                     .links = links};
    // The first dial is the one seen while closed, and performance sources get it if there are
    // any. The order within both groups stays: macro 1, performance, macro 2 becomes performance,
    // macro 1, macro 2. Slot numbers count in this list, not in the host's.
    std::stable_partition(strip.links.begin(), strip.links.end(),
                          [](const Link& link) { return link.source.kind == LinkSource::kPerformance; });
    strip.area = control.LiesOnCanvas() ? canvas : window;
    strip.unit = control.Zoom();
    strip.open = &control == mOpened ? mOpen : 0;
    strip.PlaceBeside(place, canvas, control.LiesOnCanvas());
    if (&control != mOpened && isCovered(control, strip.x, strip.y)) return false;
    // Where the canvas ends, an open one goes on over the panels: its first dial stays under the hand.
    if (&control == mOpened) strip.area = {strip.area.L, window.T, strip.area.R, window.B};
    strips.push_back(std::move(strip));
    return false;
  });
  // The open strip goes last, so it is painted over the others, and StripAt, which searches from
  // the end, finds it first.
  std::stable_partition(strips.begin(), strips.end(),
                        [this](const DepthStrip& strip) { return strip.target != mOpened; });
  return strips;
}

// The result points into mStrips, so it holds only until IsDirty replaces the strips.
const DepthStrip* ModIntensityOverlay::StripAt(float x, float y) const {
  for (auto strip = mStrips.rbegin(); strip != mStrips.rend(); ++strip) {
    if (strip->Hits(x, y)) return &*strip;
  }
  return nullptr;
}

// --- Opening and closing

void ModIntensityOverlay::Open(const Control* target, bool keep) {
  // For the strip that is already open mOpen stays, so one that was closing turns round from where
  // it is; another starts from 0.
  if (target != mOpened) mOpen = 0;
  mOpened = target;
  mKept = keep;
  mCloses = false;
}

void ModIntensityOverlay::Animate() {
  Slide();
  mHost.link.openDepths = mOpened;
}

void ModIntensityOverlay::Slide() {
  const double now = Graphics()->Now(), passed = now - std::exchange(mTime, now);
  // Both requests are taken out of the host, so each acts once. Hiding comes second and wins if
  // both are set.
  if (const Control* target = std::exchange(mHost.link.showDepthOf, nullptr)) Open(target, true);
  if (std::exchange(mHost.link.hideDepths, false)) mOpened = nullptr;
  float x, y;
  Graphics()->GetMouseLocation(x, y);
  if (mRestsOn && mRestsOn != mOpened && now - mRestsSince >= kRest) Open(mRestsOn, false);
  if (!mOpened) return;
  // During a pull the pointer may be far from the dial, so its place doesn't count then.
  if (!mPull) {
    // These strips still stand as in the last frame, so the open one may be anywhere among them.
    const DepthStrip *at = StripAt(x, y), *open = nullptr;
    for (const DepthStrip& strip : mStrips) {
      if (strip.target == mOpened) open = &strip;
    }
    // To a strip at the left, the way leads over the knob.
    const bool overTarget = mKept || (open && open->leftwards);
    const bool isThere =
        (at && at == open) || (overTarget && mOpened->IsHit(x, y)) || (open && open->way.Contains(x, y));
    // With mKept the strip first opens fully, even if the pointer is elsewhere; only then may it
    // close.
    if (!isThere && (mOpen >= 1 || !mKept)) mCloses = true;
    if (isThere) mCloses = false;
  }
  // A late frame counts as 0.05 s at most, a step of about 0.42, so even after a long pause the
  // strip takes three frames to open.
  const auto step = static_cast<float>(std::min(passed, 0.05) / kOpening);
  mOpen = std::clamp(mOpen + (mCloses ? -step : step), 0.f, 1.f);
  if (mCloses && mOpen == 0) mOpened = nullptr;
}

bool ModIntensityOverlay::IsDirty() {
  if (Graphics()) {
    // Animate must run before Strips, which reads mOpened and mOpen.
    Animate();
    Update(mStrips, Strips());
  }
  return Control::IsDirty();
}

// --- The pointer

bool ModIntensityOverlay::Hits(const IRECT&, float x, float y) const {
  return !mHost.link.InHand() && StripAt(x, y);
}

// Leave and Rest on the host stay paired: the old source is left before the new one is rested on,
// and staying on the same one does nothing.
void ModIntensityOverlay::Rest(const std::optional<LinkSource>& source) {
  if (mRested == source) return;
  if (mRested) mHost.link.Leave(*mRested);
  if (source) mHost.link.Rest(*source);
  mRested = source;
}

void ModIntensityOverlay::OnMouseOver(float x, float y, const IMouseMod& mod) {
  const DepthStrip* strip = StripAt(x, y);
  const Control* target = strip ? strip->target : nullptr;
  // The time starts anew only when the strip changes, so moves within a dial don't delay the
  // opening.
  if (std::exchange(mRestsOn, target) != target) mRestsSince = Graphics()->Now();
  const int slot = strip && strip->open == 1 ? strip->SlotAt(x, y) : -1;
  Rest(slot >= 0 ? std::optional(strip->links[static_cast<size_t>(slot)].source) : std::nullopt);
  Update(mCross, slot >= 0 && strip->SlotOf(slot).cross.Contains(x, y) ? slot : -1);
  Control::OnMouseOver(x, y, mod);
  if (strip) mHost.hovered = {Hovered::kParam, strip->param};
}

void ModIntensityOverlay::OnMouseOut() {
  mRestsOn = nullptr;
  mHost.hovered = {};
  Rest(std::nullopt);
  Update(mCross, -1);
  Control::OnMouseOut();
}

void ModIntensityOverlay::OnMouseDown(float x, float y, const IMouseMod& mod) {
  const DepthStrip* strip = StripAt(x, y);
  if (!strip) return;
  // A press on a strip that is less than three quarters open only opens it; no pull starts, so the
  // release does nothing.
  if (strip->open < 0.75f) return Open(strip->target, false);
  const int slot = strip->SlotAt(x, y);
  if (slot < 0) return;
  const Link& link = strip->links[static_cast<size_t>(slot)];
  // An amount of 0 removes the link. No edit has begun yet, so none has to be ended.
  if (strip->SlotOf(slot).cross.Contains(x, y)) return mHost.SetLink(link.source, link.param, 0);
  mHost.BeginLinkEdit();
  // The pull names its link by source and param, as mStrips may be replaced while it lasts.
  mPull = Pull{link.source, link.param, link.amount};
  // The right button sets the full depth at once, and a drag can go on from there.
  if (!mod.R) return;
  mPull->amount = 1;
  Change(mod);
}

void ModIntensityOverlay::OnMouseDrag(float, float, float dX, float dY, const IMouseMod& mod) {
  if (!mPull) return;
  Graphics()->HoldPointer(mod);
  const double way = kWay * (mod.S ? kFine : 1);
  // Right and up both add: 48 units give 0.1, or 0.02 with Shift. The sum stays in mPull as it is,
  // so the pull can pass through zero although the link never gets there.
  mPull->amount = std::clamp(mPull->amount + static_cast<double>(dX - dY) / way, -1.0, 1.0);
  Change(mod);
}

void ModIntensityOverlay::Change(const IMouseMod& mod) {
  // Near zero the link gets kLeast with the sign of the pull, as 0 would remove it.
  const double amount =
      std::fabs(mPull->amount) < kLeast ? std::copysign(kLeast, mPull->amount) : mPull->amount;
  mHost.SetLink(mPull->source, mPull->param, amount);
  if (!mHost.ReachesAllBlocks(mod)) return;
  // The links are copied first, since SetLink may change the list that is walked.
  for (const Link& link : std::vector<Link>(mHost.LinksTo(mPull->param)))
    mHost.SetLink(link.source, link.param, amount);
}

void ModIntensityOverlay::OnMouseUp(float, float, const IMouseMod&) {
  // Taking mPull out makes a second call do nothing, so EndLinkEdit runs once for each pull.
  if (!std::exchange(mPull, {})) return;
  mHost.EndLinkEdit();
  SetDirty(false);  // the source's name is back in place of the depth
}

void ModIntensityOverlay::FinishEdits() {
  if (!mPull) return;
  OnMouseUp(0, 0, {});
  Graphics()->ReleaseMouseCapture();  // and the pointer is back
}

std::string ModIntensityOverlay::HintAt(float x, float y) const {
  const DepthStrip* strip = StripAt(x, y);
  const int slot = strip ? strip->SlotAt(x, y) : -1;
  return slot < 0 ? "" : AmountHint(strip->links[static_cast<size_t>(slot)].source);
}

// --- Picture

void ModIntensityOverlay::PaintSlot(IGraphics& g, const DepthStrip& strip, int link) const {
  const Link& shown = strip.links[static_cast<size_t>(link)];
  const DepthStrip::Slot slot = strip.SlotOf(link);
  const float unit = strip.unit, open = strip.open;
  // The first dial is seen in a closed strip too, so it alone doesn't fade.
  const auto faded = [&](IColor color) {
    return link == 0 ? color : color.WithAlpha(static_cast<int>(static_cast<float>(color.A) * open));
  };
  const IColor color = faded(ColorOf(shown.source));
  g.FillCircle(faded(look::kKnobBottom), slot.x, slot.y, slot.radius);
  const float radius = slot.radius - 1.5f * unit, width = 2.5f * unit;
  g.StrokeArc(faded(look::kKnobRim), slot.x, slot.y, radius, -kAngle, kAngle, width);
  // An amount of -0.5 is drawn from -67.5 to 0 degrees, one of 1 from 0 to 135; min and max keep
  // the start below the end.
  const float angle = static_cast<float>(shown.amount) * kAngle;
  if (std::fabs(angle) > 0.05f)
    g.StrokeArc(color, slot.x, slot.y, radius, std::min(angle, 0.f), std::max(angle, 0.f), width);
  g.FillCircle(color, slot.x, slot.y, 2.5f * unit);
  if (open < 0.7f) return;

  const bool isPulled = mPull && mPull->source == shown.source && mPull->param == shown.param;
  const std::string amount = std::to_string(std::lround(shown.amount * 100)) + " %";
  const IRECT above{slot.box.L, slot.box.T, slot.box.R, slot.y - slot.radius};
  DrawFittedText(g, {11 * unit, isPulled ? COLOR_WHITE : look::kText, kBoldFont},
                 isPulled ? amount : ShortName(shown.source, strip.isOfNoBlock), above);
  const float x = slot.cross.MidX(), y = slot.cross.MidY(), arm = 4 * unit;
  const IColor cross = strip.target == mOpened && link == mCross ? kRemoves : look::kTextQuiet;
  for (const float side : {-arm, arm}) g.DrawLine(cross, x - arm, y - side, x + arm, y + side, 1.5f * unit);
}

void ModIntensityOverlay::Paint(IGraphics& g, const IRECT& box) {
  for (const DepthStrip& strip : mStrips) {
    g.PathClipRegion(strip.area);
    if (strip.open > 0.01f) {
      const IRECT panel = strip.Panel().Grown(2);
      g.FillRoundRect(kGround.WithAlpha(static_cast<int>(strip.open * 255)), panel, 6 * strip.unit);
      g.DrawRoundRect(COLOR_WHITE.WithAlpha(static_cast<int>(strip.open * 80)), panel, 6 * strip.unit);
    }
    const int count = strip.open > 0.01f ? static_cast<int>(strip.links.size()) : 1;
    // From the last to the first, so that the first dial lies on top where they overlap.
    for (int link = count - 1; link >= 0; --link) PaintSlot(g, strip, link);
  }
  // Without this, the last strip's area would go on clipping what is drawn next.
  g.PathClipRegion();
}

}  // namespace controls
