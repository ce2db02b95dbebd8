/*
 * Lets a block's blend mode be chosen from a menu, heard while the menu is still open, or turned
 * by the wheel. BlendMenu::Open has to come first: it notes the routes and the normalized modes of
 * all blocks, and Try, Take and PutBack rely on these notes. Trying only sends parameters; the
 * routes are edited when a choice is taken, and if that edit fails the noted modes return. The
 * button forwards the menu's events, and its wheel asks for the same edit of the routes before it
 * changes the mode.
 */
#include "blocks/blend/blend_menu.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "blocks/routes/route_edits.h"
#include "controls/rings.h"
#include "controls/text.h"
#include "framework/graphics/edit_gesture.h"
#include "framework/plugin/param.h"
#include "instrument/numbers/blend_names.h"
#include "instrument/numbers/block_params.h"

namespace blocks {
namespace {

using P = BlockParam;

constexpr double kWheelPause = 0.5;  // seconds: after that, another turn begins
constexpr int kSpectralWays = 1000;  // tags from here on; below them stand the modes themselves

constexpr IColor kOn{255, 38, 150, 84}, kOnHovered{255, 58, 170, 104}, kOnFrame{255, 115, 225, 150};
constexpr IColor kOff{255, 24, 42, 34}, kOffHovered{255, 34, 72, 52}, kOffFrame{255, 65, 115, 90};
constexpr IColor kTrack{255, 8, 42, 26}, kSet{255, 52, 135, 82}, kLive{255, 105, 190, 125},
    kMovedLive{255, 88, 230, 130};

// A block that only begins to feed others is gone from the mix: one of them has to be on.
bool FallsSilent(const BlockRoutings& before, const BlockRoutings& after) {
  for (int b = 0; b < kNumBlocks; ++b) {
    const uint32_t targets = TargetsOf(after, b);
    // Only a block that is on and feeds others now, but fed none before, can fail here.
    bool sounds = !after[static_cast<size_t>(b)].on || !targets || TargetsOf(before, b);
    for (int to = 0; to < kNumBlocks; ++to)
      sounds |= (targets >> to & 1) && after[static_cast<size_t>(to)].on;
    if (!sounds) return true;
  }
  return false;
}

}  // namespace

const char* BlendName(double mode, int spectral) {
  const auto nearest = static_cast<size_t>(std::clamp(std::lround(mode), 0l, long{kSpectralMode}));
  // A negative `spectral` stands for a block without that parameter, which gets the plain name of
  // the mode.
  if (nearest < kSpectralMode || spectral < 0) return kBlendModeShortNames[nearest];
  return kSpectralBlendAlgorithmShortNames[std::min(static_cast<size_t>(spectral), size_t{8})];
}

// --- The menu

IPopupMenu& BlendMenu::Open(IGraphics& window, bool all, const IRECT& from) {
  Plugin& plugin = *window.Delegate();
  mWindow = &window;
  mPlugin = &plugin;
  mAll = all;
  mFrom = from;
  mRoutes = mBlocks.Routes();
  // The routes as they would be with a blend, worked out once for both Try and Take. Bit b of the
  // mask is block b, so 0xFF means all eight.
  mBlended = Blending(mRoutes, all ? 0xFF : 1u << mBlock);
  const auto param = [&](int block, int which) { return plugin.GetParam(mHost.NumberOf(block, which)); };
  for (int b = 0; b < kNumBlocks; ++b) {
    // Not every block need have this parameter. The 0 noted in its place is never sent, as Send
    // skips what doesn't exist.
    const IParam* spectral = param(b, P::kSpectralBlend);
    mBefore[static_cast<size_t>(b)] = {param(b, P::kBlend)->GetNormalized(),
                                       spectral ? spectral->GetNormalized() : 0};
  }
  const long mode = std::lround(param(mBlock, P::kBlend)->Value());
  const auto mark = [](bool is) { return is ? IPopupMenu::kChecked : IPopupMenu::kNoFlags; };
  mMenu.Clear();
  for (int i = 0; i < kSpectralMode; ++i)
    mMenu.AddItem(kBlendModeNames[static_cast<size_t>(i)], i, mark(i == mode));
  const IParam* spectral = param(mBlock, P::kSpectralBlend);
  if (!spectral) return mMenu;
  auto ways = std::make_unique<IPopupMenu>();
  for (int i = 0; i < static_cast<int>(kSpectralBlendAlgorithmNames.size()); ++i)
    ways->AddItem(kSpectralBlendAlgorithmNames[static_cast<size_t>(i)], kSpectralWays + i,
                  mark(i == spectral->Int()));
  // The entry that holds the submenu has the tag -1, which Put ignores.
  mMenu.AddItem(kBlendModeNames[kSpectralMode], std::move(ways), -1, mark(mode == kSpectralMode));
  return mMenu;
}

void BlendMenu::Send(int block, int param, double value) {
  const int number = mHost.NumberOf(block, param);
  if (!mPlugin->GetParam(number)) return;
  mPlugin->SendParameterValueFromUI(number, value);
  mPlugin->SendParameterValueFromDelegate(number, value, true);
}

// Tag 2 gives mode 2 and a negative `spectral`, so the spectral way stays as it is. Tag 1003 gives
// kSpectralMode and way 3.
void BlendMenu::Put(const IPopupMenu::Item& item) {
  const int tag = item.GetTag(), blend = std::min(tag, int{kSpectralMode}), spectral = tag - kSpectralWays;
  if (tag < 0) return;
  const auto normalized = [&](int param, int value) {
    return mPlugin->GetParam(mHost.NumberOf(mBlock, param))->ToNormalized(value);
  };
  for (int b = 0; b < kNumBlocks; ++b) {
    if (b != mBlock && !mAll) continue;
    // The way goes first, so that it is already set when the mode turns spectral. PutBack keeps
    // the same order.
    if (spectral >= 0) Send(b, P::kSpectralBlend, normalized(P::kSpectralBlend, spectral));
    Send(b, P::kBlend, normalized(P::kBlend, blend));
  }
}

void BlendMenu::Take(const IPopupMenu::Item& item) {
  // Tag 0 is "Off" and needs no routes. For the others the edit comes before the mode, so that a
  // failed edit leaves nothing behind but what was tried, and PutBack undoes that.
  if (item.GetTag() > 0 && !EditRoutes(mHost, *mWindow, mRoutes, mBlended, mFrom)) return PutBack();
  Put(item);
}

// "Off" lets hear once more what there was, to compare with. What would silence the block isn't heard.
void BlendMenu::Try(const IPopupMenu::Item& item) {
  // Both tests look at the routes noted by Open, as trying an item changes none.
  const bool silences = !WhyRefused(mRoutes, mBlended).empty() || FallsSilent(mRoutes, mBlended);
  if (item.GetTag() == 0 || silences) {
    PutBack();
  } else {
    Put(item);
  }
}

void BlendMenu::PutBack() {
  // Before the first Open there is no plugin to send to and nothing noted.
  if (!mPlugin) return;
  for (int b = 0; b < kNumBlocks; ++b) {
    // The same blocks that Put reaches, but each gets its own earlier mode instead of a common
    // one.
    if (b != mBlock && !mAll) continue;
    const Mode& before = mBefore[static_cast<size_t>(b)];
    Send(b, P::kSpectralBlend, before.spectral);
    Send(b, P::kBlend, before.blend);
  }
}

// --- The button

BlendModeButton::BlendModeButton(Host& host, const BlockServices& blocks, const IRECT& box, int block)
    : BlockControl(host, box, block), mBlocks(blocks), mMenu(host, blocks, block) {
  // Value 0 is the mode and value 1 the spectral way; Paint reads the second to name the mode.
  SetNVals(2);
  SetParamIdx(host.NumberOf(block, P::kBlend), 0);
  SetParamIdx(host.NumberOf(block, P::kSpectralBlend), 1);
  SetDblAsSingleClick(true);
}

void BlendModeButton::OnMouseDown(float, float, const IMouseMod& mod) {
  if (mod.IsTouch()) mHost.hovered = WhatItIs();  // its fader comes
  Graphics()->CreatePopupMenu(*this, mMenu.Open(*Graphics(), mHost.ReachesAllBlocks(mod), WithName(mRECT)),
                              mRECT);
}

void BlendModeButton::OnPopupMenuPreview(IPopupMenu* menu, int) {
  mMenu.Try(*menu->GetChosenItem());
}

void BlendModeButton::OnPopupMenuSelection(IPopupMenu* menu, int) {
  // Without a chosen item nothing happens here; OnPopupMenuPreviewCancel is what puts back the
  // modes that were tried.
  if (const IPopupMenu::Item* item = menu ? menu->GetChosenItem() : nullptr) mMenu.Take(*item);
}

void BlendModeButton::OnMouseWheel(float, float, const IMouseMod& mod, float d) {
  const IParam* param = GetParam();
  if (!param || d == 0) return;
  // A touchpad sends many small turns: a mode for as much of them as one notch of a wheel.
  const double now = Graphics()->Now();
  if (now - std::exchange(mTurnedAt, now) > kWheelPause) mTurned = {};
  // Turns with and without Shift add up apart, so a remainder of one never counts for the other.
  double& turned = mTurned[mod.S];
  turned += static_cast<double>(d);
  // The small push makes up for rounding: ten turns of 0.1 may add up to 0.9999999 and still have
  // to count as one notch. It points away from zero, so it works in both directions.
  const double notches = std::trunc(turned + std::copysign(1e-3, turned));
  if (notches == 0) return;
  turned -= notches;
  const double mode = param->FromNormalized(GetValue()) + (mod.S ? 0.1 : 1) * notches;
  const double value = param->ToNormalized(param->Constrain(mode));
  const BlockRoutings routes = mBlocks.Routes(),
                      blended = Blending(routes, mHost.ReachesAllBlocks(mod) ? 0xFF : 1u << mBlock);
  // "Off" needs no routes, and where they already are as a blend wants them there is nothing to
  // edit.
  if (value <= 0 || blended == routes) return ChangeByWheel(value, mod);
  // Lives to the end of the method, so the routes and the mode change within one gesture.
  const EditGesture edit(*Delegate(), GetParamIdx());
  if (EditRoutes(mHost, *Graphics(), routes, blended, WithName(mRECT))) Change(value, mod);
}

bool BlendModeButton::IsDirty() {
  double moved = 0;
  for (const controls::Ring& ring : RingsOf(mHost, GetParamIdx())) moved += static_cast<double>(ring.live);
  // The links move by shares of the whole range, hence the factor to get modes. Rounding to
  // hundredths keeps tinier movements from changing mMoved.
  Update(mMoved, std::round(moved * kSpectralMode * 100) / 100);
  return Control::IsDirty();
}

void BlendModeButton::Paint(IGraphics& g, const IRECT& box) {
  const IParam* param = GetParam();
  if (!param) return;
  const double set = param->FromNormalized(GetValue()), most = param->GetMax();
  const double live = std::clamp(set + mMoved, 0.0, most);
  const bool on = live > 0.001, moves = std::fabs(live - set) > 0.005, lit = GetMouseIsOver();
  const IRECT face = box.Inset(1);
  g.FillRoundRect(on ? (lit ? kOnHovered : kOn) : lit ? kOffHovered : kOff, face, look::kCorner);
  g.DrawRoundRect(on ? kOnFrame : kOffFrame, face, look::kCorner, on ? 1.5f : 1);
  const int spectral = GetParam(1) ? GetParam(1)->Int() : -1;
  DrawRaisedText(g, {14, on ? COLOR_WHITE : look::kText, kBoldFont}, BlendName(live, spectral),
                 {face.L + 3, face.T, face.R - 3, face.B - (on ? 3.f : 0.f)});

  const IRECT track{face.L + 4, face.B - 4.5f, face.R - 4, face.B - 2.5f};
  const auto part = [&](double mode) { return track.W() * static_cast<float>(mode / most); };
  g.FillRoundRect(kTrack, track, 1);
  const auto fill = [&](IColor color, double mode) {
    if (part(mode) > 0.5f) g.FillRoundRect(color, {track.L, track.T, track.L + part(mode), track.B}, 1);
  };
  // The order matters: the live bar lies below and the set part covers it. With 4 set and 6 live,
  // the bright colour stays visible from 4 to 6; with 2 live, the bar ends at 2 and only the line
  // marks the 4.
  fill(moves ? kMovedLive : kLive, live);
  if (!moves) return;
  fill(kSet, std::min(set, live));
  const float x = track.L + part(set);
  g.DrawLine({255, 225, 255, 230}, x, track.T - 1, x, track.B + 1);
}

}  // namespace blocks
