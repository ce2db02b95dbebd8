/*
 * Draws the narrow upright tabs beside a block's wave and opens the film panel or the picture card
 * when one is pressed. A subclass answers whether its tab is there, what it opens and how it is
 * lit; the shared base turns these answers into painting, hits and repaints. No state of the
 * sample or the cards is stored beyond the last look, which IsDirty compares with a fresh one.
 */
#include "editor/films/film_tabs.h"

#include "blocks/services/services.h"
#include "editor/films/video_sample_overlay.h"
#include "instrument/links/palette.h"

namespace editor {
namespace {

constexpr IColor kImageAccent{255, 0, 140, 200};

// The row holds a function that makes a T from the Making it is given, so the same row can serve
// several blocks.
template <class T>
Row Tab() {
  constexpr IRECT kPlace{510, 472, 528, 534};  // beside the wave
  return Row{[](const Making& m) -> IControl* { return new T(m); }, kPlace}.On(Page::kSample);
}

}  // namespace

WaveformTab::WaveformTab(const Making& making, const char* letters, IColor accent)
    : Control(making.services.host, making.box),
      mServices(making.services),
      mBlock(making.block),
      mLetters(letters),
      mAccent(accent) {
  SetDblAsSingleClick(true);
}

const BlockSample& WaveformTab::Sample() const {
  return mServices.waves.Sample(mBlock);
}

bool WaveformTab::IsDirty() {
  Update(mLook, {IsThere(), Now()});
  return Control::IsDirty();
}

void WaveformTab::Paint(IGraphics& g, const IRECT& box) {
  if (!IsThere()) return;
  const Light light = Now();
  const bool isRecorded = light == Light::kRecorded;
  // The first match wins: recording shows even under the mouse, and the mouse wins over an open
  // card.
  const IColor face = isRecorded               ? IColor{235, 205, 45, 55}
                      : GetMouseIsOver()       ? mAccent.WithAlpha(245)
                      : light == Light::kShown ? mAccent.WithAlpha(235)
                                               : IColor{220, 32, 37, 52};
  g.FillRoundRect(face, box, 3);
  g.DrawRoundRect(mAccent, box, 3, 1.2f);
  // Paint reads exactly this many letters from mLetters, so a tab's word needs at least five;
  // VIDEO and IMAGE both fit.
  constexpr int kLetters = 5;
  const float height = box.H() / kLetters;
  const IText text{8.5f, light == Light::kShown ? COLOR_BLACK : COLOR_WHITE, kBoldFont};
  for (int i = 0; i < kLetters; ++i) {
    const float top = box.T + height * static_cast<float>(i);
    g.DrawText(text, std::string_view(mLetters + i, 1), {box.L, top, box.R, top + height});
  }
}

VideoWaveformTab::VideoWaveformTab(const Making& making)
    : WaveformTab(making, "VIDEO", UIConstants::kLfoColors[0]) {}

bool VideoWaveformTab::IsThere() const {
  return !Sample().videoPath.empty();
}
void VideoWaveformTab::Open() {
  mServices.cards.Open(CardId::kFilms, mBlock);
}
WaveformTab::Light VideoWaveformTab::Now() const {
  // The cast relies on kFilms being the id of a VideoSampleOverlay and of no other card.
  const auto* panel = static_cast<const VideoSampleOverlay*>(mServices.cards.Find(CardId::kFilms));
  if (!panel) return Light::kOff;
  return panel->RecordedBlock() == mBlock ? Light::kRecorded
         : panel->ShownBlock() == mBlock  ? Light::kShown
                                          : Light::kOff;
}

ImageWaveformTab::ImageWaveformTab(const Making& making) : WaveformTab(making, "IMAGE", kImageAccent) {}

bool ImageWaveformTab::IsThere() const {
  return Sample().videoPath.empty() && !Sample().imagePath.empty();
}
void ImageWaveformTab::Open() {
  mServices.cards.Open(CardId::kPicture, mBlock);
}
WaveformTab::Light ImageWaveformTab::Now() const {
  return mServices.cards.IsOpen(CardId::kPicture) ? Light::kShown : Light::kOff;
}

std::span<const Row> FilmTabRows() {
  // Built at the first call and kept until the program ends, so the span stays valid.
  static const Row kRows[] = {Tab<VideoWaveformTab>(), Tab<ImageWaveformTab>()};
  return kRows;
}

}  // namespace editor
