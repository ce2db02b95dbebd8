/*
 * Describes the wave display of a block's oscillator, with the buttons, marks and faders on it.
 * The builders for marker, pencil, mirror, noise seed, menu and curve take the display as an
 * argument, so the LFO pages use them too; the page in the row then says whose wave is meant.
 * Mark, kind and the like travel as the row's option and are cast back when the control is made.
 */
#include "blocks/layout/tables.h"
#include "blocks/layout/tags.h"
#include "blocks/services/services.h"
#include "blocks/waves/curve_display.h"
#include "blocks/waves/markers.h"
#include "blocks/waves/wave_buttons.h"
#include "blocks/waves/wave_display.h"
#include "blocks/waves/wave_menu.h"

namespace blocks {
namespace {

constexpr IRECT kDisplay{325, 451, 507, 555};

template <class T>
Row OnDisplay() {
  return {
      [](const Making& m) -> IControl* { return new T(m.services.host, m.services.waves, m.box, m.block); },
      kDisplay};
}

// Side by side, from the right; the copy button has the first place.
IRECT Badge(const IRECT& display, int place) {
  // Badges are 18 wide with 3 between them. In kDisplay place 0 begins at 507 - 23 = 484 and place
  // 6 at 358. The copy button's 484, 456 is place 0 written out by hand, so it must be changed
  // along with the display.
  return IRECT::Sized(display.R - 23 - 21 * static_cast<float>(place), display.T + 5, 18, 18);
}

// The lambda can't see the argument, so it reads the kind back from the option.
Row Sampler(SamplerSwitch kind, int place) {
  const Row row{[](const Making& m) -> IControl* {
                  const auto kind = static_cast<SamplerSwitch>(m.row.option);
                  return new SamplerToggleButton(m.services, m.box, m.block, kind);
                },
                Badge(kDisplay, place)};
  return row.Option(static_cast<int>(kind));
}

// T gets the LFO's number from the row's page, so one builder serves both the oscillator's display
// and those of the LFOs.
template <class T>
Row WaveButton(const IRECT& box) {
  return {[](const Making& m) -> IControl* { return new T(m.services, m.box, m.block, LfoOf(m.row.page)); },
          box};
}

// The box is the whole display whatever the kind, so the kind alone tells these faders apart.
Row Fade(LoopFadeFader::Kind kind) {
  const Row row{[](const Making& m) -> IControl* {
                  return new LoopFadeFader(m.services, m.box, m.block,
                                           static_cast<LoopFadeFader::Kind>(m.row.option));
                },
                kDisplay};
  return row.Option(static_cast<int>(kind));
}

}  // namespace

// The box doesn't depend on the mark and reaches kBelowDisplay further down, which leaves room for
// the handles; the marks differ by the option alone.
Row Marker(const IRECT& display, int mark) {
  const Row row{[](const Making& m) -> IControl* {
                  const auto mark = static_cast<SampleMarks::Mark>(m.row.option);
                  return new WaveformMarkerControl(m.services, m.box, m.block, mark, LfoOf(m.row.page));
                },
                {display.L, display.T, display.R, display.B + kBelowDisplay}};
  return row.Option(mark);
}

// The option keeps ofSample as 0 or 1. The oscillator's table has a pencil of both sorts, at
// places 2 and 5, while an LFO's page has just the one that isn't for a sample.
Row Pencil(const IRECT& display, int place, bool ofSample) {
  const Row row{[](const Making& m) -> IControl* {
                  return new WaveformPencilButton(m.services, m.box, m.block, LfoOf(m.row.page),
                                                  m.row.option);
                },
                Badge(display, place)};
  return row.Option(ofSample);
}
Row Mirror(const IRECT& display, int place) {
  return WaveButton<WaveformMirrorButton>(Badge(display, place));
}
Row NoiseSeed(const IRECT& display, int place) {
  return WaveButton<LFONoiseSeedButton>(Badge(display, place));
}

Row WaveMenu(const IRECT& display) {
  return {[](const Making& m) -> IControl* {
            return new WaveformMenu(m.services, m.box, m.block, LfoOf(m.row.page));
          },
          display};
}

Row CurveOver(const IRECT& display) {
  return {[](const Making& m) -> IControl* {
            // For a page that is no LFO's the number is below 0, and kOscillator takes its place.
            const int lfo = LfoOf(m.row.page);
            return new CurveDisplay(m.services.host, m.services.waves, m.box, m.block,
                                    lfo < 0 ? WaveServices::kOscillator : lfo);
          },
          display};
}

// The curves come last: they cover all the others.
std::span<const Row> BlockWaveRows() {
  // Mirror and the first pencil share places 1 and 2 with the switches for zero snap and loop,
  // which come later and so lie above them. Place 7, at 337, is still free and the last that fits:
  // place 8 would begin at 316, left of the display.
  static const Row kRows[] = {
      OnDisplay<WaveDisplay>(),
      OnDisplay<PlayLines>().Extra(),
      WaveMenu(kDisplay),
      Copy(CopiedSection::kWave, 484, 456).Tagged(BlockTag::kCopyWave),
      Mirror(kDisplay, 1).Tagged(BlockTag::kMirrorWave).Extra(),
      Pencil(kDisplay, 2, false).Tagged(BlockTag::kEditWave).Extra(),
      Sampler(SamplerSwitch::kZeroSnap, 1).Extra(),
      Sampler(SamplerSwitch::kLoop, 2).Extra(),
      Sampler(SamplerSwitch::kPingPong, 3).Extra(),
      Sampler(SamplerSwitch::kReverse, 4).Extra(),
      Pencil(kDisplay, 5, true).Extra(),
      WaveButton<SamplerSlicerButton>(Badge(kDisplay, 6)).Tagged(BlockTag::kSlicer).Extra(),
      PasteMark(kDisplay, CopiedSection::kWave),
      CurveOver(kDisplay)};
  return kRows;
}

// Their handles hang over the knobs below, so they come last of the section. The small faders lie on the
// marks.
std::span<const Row> BlockMarkerRows() {
  // The kLoop row comes first, so the other marks lie over it.
  static const Row kRows[] = {Marker(kDisplay, SampleMarks::kLoop).Extra(),
                              Marker(kDisplay, SampleMarks::kBegin),
                              Marker(kDisplay, SampleMarks::kLoopStart).Extra(),
                              Marker(kDisplay, SampleMarks::kLoopEnd).Extra(),
                              Fade(LoopFadeFader::kFadeIn).Extra(),
                              Fade(LoopFadeFader::kFadeOut).Extra(),
                              Fade(LoopFadeFader::kRandomStart).Extra()};
  return kRows;
}

}  // namespace blocks
