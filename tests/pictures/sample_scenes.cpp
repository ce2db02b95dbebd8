/*
 * Brings the instrument into the states in which its sample editor and its slicer are to be seen,
 * and lists them by name for Scenes(). A scene works the headless window as a user would and
 * returns once its state is reached. OpenSample leads to the editor, from which LoopSample and
 * EditSample go on; SliceFilm leads to the slicer, fed by Film() or Recording(). Positions are
 * read after the window has advanced, so the waits between the steps are part of the scenes.
 */
#include <chrono>
#include <cmath>
#include <filesystem>
#include <stdexcept>
#include <thread>

#include "blocks/canvas/scroll_control.h"
#include "blocks/waves/wave_buttons.h"
#include "blocks/waves/wave_menu.h"
#include "editor/samples/sample_editor_overlay.h"
#include "editor/samples/sample_slicer_overlay.h"
#include "instrument/core/state/sample_desk.h"
#include "instrument/media/video_media.h"
#include "instrument/numbers/param_ids.h"
#include "scenes.h"
#include "support/wav_writer.h"

using namespace iplug;
using namespace iplug::igraphics;

namespace {

// The editor of the first block's sample.
const editor::SampleEditorOverlay& OpenSample(Velmora& velmora, HeadlessWindow& window) {
  // The file goes into block 0 first, then the block is switched to waveform 10, the same two
  // steps that PlayLoop takes.
  velmora.Samples().LoadSampleFile(0, Recording());
  Set(velmora, BlockParamIndex(0, BlockParam::kWaveform), 10);
  window.Advance(0.1);
  static_cast<blocks::PluginScrollControl*>(
      velmora.Graphics()->GetControlWithTag(blocks::PluginScrollControl::kTag))
      ->ScrollBy(0, 150);  // so that the display is seen in low windows too
  window.Advance(0.5);
  const auto& card = FindControl<editor::SampleEditorOverlay>(*velmora.Graphics());
  // The card can be found while it is still hidden, so its visibility ends the search: once a
  // click has opened it, no further pencil is tried. A pencil that is hidden or takes no hit at
  // its own middle is passed over.
  for (int i = 0; i < velmora.Graphics()->NControls() && card.IsHidden(); ++i) {
    auto* pencil = dynamic_cast<blocks::WaveformPencilButton*>(velmora.Graphics()->GetControl(i));
    if (pencil && !pencil->IsHidden() && pencil->IsHit(pencil->GetRECT().MidX(), pencil->GetRECT().MidY()))
      window.Click(*pencil);
  }
  window.Advance(0.1);
  return card;
}
// Its loop has just been switched on.
void LoopSample(Velmora& velmora, HeadlessWindow& window) {
  OpenSample(velmora, window);
  // The loop's start and end are left alone, unlike in EditSample, so the editor shows a loop at
  // the values it had.
  Set(velmora, BlockParamIndex(0, BlockParam::kSampleLoop), 1);
}
// A loop with fades, seen from near while it plays.
void EditSample(Velmora& velmora, HeadlessWindow& window) {
  using P = BlockParam;
  const auto& card = OpenSample(velmora, window);
  const std::pair<int, double> values[] = {{P::kSampleLoop, 1},          {P::kSampleLoopStart, 0.12},
                                           {P::kSampleLoopEnd, 0.4},     {P::kSampleFadeIn, 0.2},
                                           {P::kSampleFadeInCurve, 3},   {P::kSampleFadeOut, 0.3},
                                           {P::kSampleFadeOutCurve, 1},  {P::kPhase, 20},
                                           {P::kSampleStartRandom, 0.05}};
  for (const auto& [param, value] : values) Set(velmora, BlockParamIndex(0, param), value);
  window.Advance(0.1);
  const IRECT plot = card.View().Plot();
  // The plot was copied before the wheel turns, so the three turns happen at one point. While the
  // whole sample is in view, a fifth of the width lies between the loop's start at 0.12 and its
  // end at 0.4.
  for (int i = 0; i < 3; ++i) window.Wheel(plot.L + 0.2f * plot.W(), plot.MidY(), 1, {.C = true});
  velmora.SendMidiMsgFromUI(IMidiMsg::NoteOn(60, 100));
  Sound(velmora, 0.2);
}

// A short film: a ball that falls, and a tone for each time that it jumps.
std::string Film() {
  constexpr int kWidth = 640, kHeight = 360, kFps = 25, kPictures = 100, kRate = 48000;
  const std::filesystem::path path =
      std::filesystem::path(std::getenv("VELMORA_DATA_ROOT")) / "Jumping Ball.mp4";
  std::string error;
  const auto writer = VelmoraVideoMedia::CreateWriter(path, kWidth, kHeight, kFps, kRate, 1, error);
  if (!writer) throw std::runtime_error(error);
  VelmoraVideoMedia::Frame frame{kWidth, kHeight, 0, std::vector<uint8_t>(kWidth * kHeight * 4)};
  // 48000 / 25 gives 1920 samples a picture with no remainder, so picture i and the sound from
  // sample 1920 * i on stay together through all 4 seconds.
  std::vector<float> sound(kRate / kFps);
  for (int i = 0; i < kPictures; ++i) {
    // jump runs from 0 to 1 in 0.8 seconds. jump * (1 - jump) is 0 at both ends and 0.25 halfway,
    // so the ball rises from 320 to 95 and comes back. At t = 0.4 it is at x = 112, y = 95.
    const double t = i / 25.0, jump = std::fmod(t, 0.8) / 0.8;
    const double x = 60 + 130 * t, y = 320 - 900 * jump * (1 - jump);
    for (int row = 0; row < kHeight; ++row) {
      for (int column = 0; column < kWidth; ++column) {
        // Four bytes a pixel, rows without padding. The loops write the whole picture anew, so one
        // buffer serves for all frames.
        uint8_t* pixel = &frame.pixels[static_cast<size_t>(row * kWidth + column) * 4];
        const bool ball = std::hypot(column - x, row - y) < 34;
        pixel[0] = static_cast<uint8_t>(ball ? 250 : 30 + row / 4);
        pixel[1] = static_cast<uint8_t>(ball ? 170 : 60 + row / 6);
        pixel[2] = static_cast<uint8_t>(ball ? 60 : 110);
        pixel[3] = 255;
      }
    }
    for (size_t s = 0; s < sound.size(); ++s) {
      // Time runs on across the chunks, so the wave has no seam between pictures. since drops to 0
      // at 0.8, 1.6 and so on, when the ball is at its lowest, and the tone is loud again.
      const double at = t + static_cast<double>(s) / kRate, since = std::fmod(at, 0.8);
      sound[s] = static_cast<float>(0.8 * std::exp(-7 * since) * std::sin(1800 * at));
    }
    writer->AppendVideoFrame(frame, i, error);
    writer->AppendAudio(sound.data(), static_cast<int32_t>(sound.size()),
                        static_cast<int64_t>(sound.size()) * i, error);
  }
  // The path is handed out after Finish has succeeded, so the slicer is not given a film that is
  // still being written.
  if (!writer->Finish(error)) throw std::runtime_error(error);
  return path.string();
}

// A piece of a film is chosen.
editor::SampleSlicerOverlay& SliceFilm(Velmora& velmora, HeadlessWindow& window, const std::string& path) {
  FindControl<blocks::WaveformMenu>(*velmora.Graphics()).OnDrop(path.c_str());
  auto& card = FindControl<editor::SampleSlicerOverlay>(*velmora.Graphics());
  while (card.IsReading()) window.Advance(0.02);
  const editor::SampleView& view = card.View();
  // The first drag takes the left end from 0 to 0.2, the second takes the right end from 1 to 0.6,
  // and the piece between remains. The pointer stays 3 above the plot's lower edge.
  for (const auto& [from, to] : {std::pair{0.f, 0.2f}, {1.f, 0.6f}}) {
    window.Press(view.XOf(static_cast<double>(from)), view.Plot().B - 3);
    window.MoveTo(view.XOf(static_cast<double>(to)), view.Plot().B - 3);
    window.Release();
  }
  std::this_thread::sleep_for(std::chrono::milliseconds(500));  // the film follows
  return card;
}
void Slice(Velmora& velmora, HeadlessWindow& window) {
  SliceFilm(velmora, window, Film());
}
// It is on its way into the block.
void Crop(Velmora& velmora, HeadlessWindow& window) {
  const auto& card = SliceFilm(velmora, window, Film());
  // The scene returns a short while after this click without asking whether the import has ended,
  // since the picture is to catch it under way.
  window.Click(card.Places().import.MidX(), card.Places().import.MidY());
  std::this_thread::sleep_for(std::chrono::milliseconds(150));
}
void SliceSound(Velmora& velmora, HeadlessWindow& window) {
  SliceFilm(velmora, window, Recording());
}

}  // namespace

std::span<const Scene> SampleScenes() {
  // The table is static, so the span stays valid after the return. film_crop alone gives a third
  // value; the others leave it to the default of Scene.
  static constexpr Scene kScenes[] = {{"sample", EditSample},
                                      {"fresh_loop", LoopSample},
                                      {"film_slice", Slice},
                                      {"film_crop", Crop, 0.02},
                                      {"slice", SliceSound}};
  return kScenes;
}
