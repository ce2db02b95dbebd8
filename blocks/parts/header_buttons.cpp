/*
 * Draws and handles the small buttons for copying, solo and recording. The copied section lives in
 * the shared BlockServices, so a press on one CopyButton changes the role of others; each works
 * out its role again in IsDirty() and keeps it in mShown for Paint(). The solo's pulse and the
 * armed state go the same way: polled, stored, then painted.
 */
#include "blocks/parts/header_buttons.h"

#include <cmath>
#include <utility>

#include "blocks/layout/colors.h"
#include "controls/cards/hint_overlay.h"
#include "instrument/links/palette.h"

namespace blocks {
namespace {

constexpr IColor kDark{255, 45, 45, 50}, kQuiet{255, 90, 90, 98};
constexpr int kPulseSteps = 16;

IColor ColorOf(const CopiedSection& section) {
  // The LFO number goes before the kind, so what belongs to an LFO, its wave too, has the colour
  // of that LFO.
  if (section.lfo >= 0) return UIConstants::kLfoColors[section.lfo];
  switch (section.kind) {
    case CopiedSection::kFilter:
      return kBlue;
    case CopiedSection::kArpeggiator:
      return kSectionColors[4];
    case CopiedSection::kMidi:
      return kSectionColors[3];
    case CopiedSection::kWave:
      return {255, 0, 220, 255};
    case CopiedSection::kTuning:
      return {255, 0, 200, 150};
    case CopiedSection::kBlock:
      return {255, 255, 200, 50};
    default:
      return kCarrier;
  }
}

}  // namespace

// --- Copy and paste

CopyButton::CopyButton(Host& host, BlockServices& blocks, const IRECT& box, const CopiedSection& section)
    : BadgeButton(host, box), mBlocks(blocks), mSection(section) {}

CopyButton::Role CopyButton::RoleNow() const {
  // The order counts: the copied section itself has to be found before kinds are compared, or its
  // own button would be treated as a place to paste. CanPaste() is asked only when the kinds
  // match.
  if (mBlocks.copied == mSection) return kIsCopied;
  if (mBlocks.copied.kind != mSection.kind) return kCopies;
  return mBlocks.CanPaste(mBlocks.copied, mSection) ? kPastes : kRefuses;
}

std::string CopyButton::HintAt(float, float) const {
  if (RoleNow() == kPastes) return "Paste: Put the copied settings here.";
  if (RoleNow() == kRefuses) return "Paste: An LFO can't play a sample.";
  if (RoleNow() == kIsCopied) return "Copied: Click a \"P\" to paste it there, or this again to let it go.";
  if (mSection.kind != CopiedSection::kMidi) return "";  // its tag has a text
  return "Copy MIDI: Copy which notes sound, and their tuning, to another block.";
}

void CopyButton::Press(const IMouseMod&) {
  const Role role = RoleNow();
  if (role == kRefuses) return;
  // A paste, or a click on the copied section, leaves nothing copied; only kCopies puts a new
  // section in. The role had to be read before this line, which changes what RoleNow() finds.
  const CopiedSection copied = std::exchange(mBlocks.copied, {});
  if (role == kCopies) mBlocks.copied = mSection;
  if (role != kPastes) return;
  // Paste() returns a text when something was left out; an empty one needs no bubble.
  if (std::string leftOut = mBlocks.Paste(copied, mSection); !leftOut.empty())
    TellBeside(*Graphics(), GetRECT(), std::move(leftOut));
}

bool CopyButton::IsDirty() {
  Update(mShown, RoleNow());
  return BadgeButton::IsDirty();
}

void CopyButton::Paint(IGraphics& g, const IRECT& box) {
  const bool whole = mSection.kind == CopiedSection::kBlock;
  // A refusal keeps the caption for pasting, and only the quiet colours tell it apart.
  const bool pastes = mShown == kPastes || mShown == kRefuses;
  const char* caption = pastes ? (whole ? "PA" : "P") : (whole ? "CA" : "C");
  const FrameLook frame = mShown == kIsCopied  ? FrameLook{COLOR_WHITE, COLOR_WHITE, COLOR_BLACK}
                          : mShown == kRefuses ? FrameLook{kDark, kQuiet, kQuiet}
                                               : FrameLook{kDark, ColorOf(mSection), COLOR_WHITE};
  PaintBadge(g, box, frame, caption);
}

// --- Solo

void SoloButton::Press(const IMouseMod& mod) {
  Flip(mod);
}

// Six radians a second.
int SoloButton::Pulse() const {
  if (GetValue() < 0.5 || !Graphics()) return 0;
  const double wave = std::sin(std::fmod(Graphics()->Now() * 6, 2 * M_PI));
  // The sine's -1 to 1 becomes whole steps: 0 gives 8 of 16. Moments that fall on the same step
  // compare equal in IsDirty().
  return static_cast<int>(std::lround((wave + 1) / 2 * kPulseSteps));
}

bool SoloButton::IsDirty() {
  Update(mShownPulse, Pulse());
  return BadgeButton::IsDirty();
}

void SoloButton::Paint(IGraphics& g, const IRECT& box) {
  FrameLook badge{{255, 100, 100, 110}, {255, 140, 140, 150}, COLOR_WHITE};
  if (GetValue() >= 0.5) {
    // The cast keeps this from being a whole-number division, which would give 0 for every step
    // below 16.
    const float light = static_cast<float>(mShownPulse) / kPulseSteps;
    badge.fill = look::Mix({255, 130, 25, 30}, {255, 225, 45, 45}, light);
    badge.border = {255, 255, 110, 110};
  }
  PaintBadge(g, box, badge, "S");
}

// --- Recording

ParamRecordButton::ParamRecordButton(Host& host, BlockServices& blocks, const IRECT& box, int block)
    : BadgeButton(host, box), mBlocks(blocks), mBlock(block) {}

void ParamRecordButton::Press(const IMouseMod&) {
  mBlocks.ArmRecording(mBlock, !mBlocks.IsRecordingArmed(mBlock));
}

bool ParamRecordButton::IsDirty() {
  // Polled, because the armed state is kept in BlockServices and not in this button.
  Update(mShownArmed, mBlocks.IsRecordingArmed(mBlock));
  return BadgeButton::IsDirty();
}

void ParamRecordButton::Paint(IGraphics& g, const IRECT& box) {
  FrameLook badge{{255, 30, 35, 48}, {255, 60, 70, 95}, COLOR_WHITE};
  IColor dot{255, 215, 65, 82};
  if (mShownArmed) {
    badge.fill = {255, 180, 25, 40};
    badge.border = {255, 255, 80, 100};
    dot = COLOR_WHITE;
  }
  PaintBadge(g, box, badge);
  const float radius = 0.24f * box.H();
  g.FillCircle(dot, box.MidX(), box.MidY(), radius);
  if (mShownArmed) g.DrawCircle(COLOR_WHITE, box.MidX(), box.MidY(), radius + 1.5f);
}

}  // namespace blocks
