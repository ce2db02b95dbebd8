#pragma once

#include "blocks/parts/block_control.h"
#include "blocks/services/services.h"
#include "blocks/waves/sample_marks.h"
#include "controls/rings.h"

// What is pulled in a wave's display: where it begins, and where a sample loops.
namespace blocks {

inline constexpr float kBelowDisplay = 60;  // so far down the marks' boxes reach: there hang their handles

// A place in the wave: a line with a handle, and like a flag on it a bar for each source that moves it.
// Slower than the hand, for it is a matter of milliseconds.
class WaveformMarkerControl final : public BlockControl {
 public:
  using Mark = SampleMarks::Mark;
  // `lfo` -1: in the oscillator's display. The loop as a whole has a square handle.
  WaveformMarkerControl(const Services& services, const IRECT& box, int block, Mark mark, int lfo = -1);

  void Paint(IGraphics& g, const IRECT& box) override;
  bool IsDirty() override;
  bool Hits(const IRECT& box, float x, float y) const override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  std::string HintAt(float x, float y) const override;
  void OnMouseDblClick(float x, float y, const IMouseMod& mod) override;  // opens and closes its depths
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override { OnMouseUp(x, y, mod); }
  int TakesLink(float, float) const override { return GetParamIdx(); }
  IRECT LinkPlace() const override { return OnScreen(Handle(Box())); }
  bool IsWaveformMarker() const override { return true; }

 private:
  SampleMarks Now() const;
  IRECT Handle(const IRECT& box) const;
  // Where its bars are, from the top of the wave. Each mark has its own height, so that none covers others'.
  struct Flag {
    float top = 0, height = 0;

    bool operator==(const Flag&) const = default;
  };
  Flag FlagNow() const;
  IRECT Bars(const IRECT& box) const;
  void PaintBars(IGraphics& g, const IRECT& box, float x) const;
  void FollowLinks();
  void Settle();  // the shift goes into the loop's ends, before these are moved
  void Send(int param, double value);

  const Mark mMark;
  const int mLfo;
  SampleMarks mShown;
  std::vector<controls::Ring> mRings;  // as they are drawn
  Flag mFlag;
  float mHeardStart = 0, mHeardEnd = 0;  // of the loop, once links have moved it: places in the display
  bool mHeld = false;
  double mFrom = 0, mWay = 0;  // where the press began, and how far it has come
};

// How long a loop fades in and out, and how far notes scatter their beginning: a small fader on its mark.
class LoopFadeFader final : public BlockControl {
 public:
  enum Kind { kFadeIn, kFadeOut, kRandomStart };
  LoopFadeFader(const Services& services, const IRECT& box, int block, Kind kind);

  void Paint(IGraphics& g, const IRECT& box) override;
  bool IsDirty() override;
  bool Hits(const IRECT& box, float x, float y) const override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnMouseDblClick(float x, float y, const IMouseMod& mod) override;  // the next shape of the fade
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override { OnMouseUp(x, y, mod); }
  bool IsLoopFadeFader() const override { return true; }

 private:
  IRECT Thumb(const IRECT& box) const;

  const Kind mKind;
  SampleMarks mShown;
  bool mHeld = false;
  double mValue = 0;  // between the steps too
};

// All values of a block that its marks follow.
SampleMarks MarksOf(const Host& host, const iplug::Plugin& plugin, int block);

}  // namespace blocks
