/*
 * Computes a landscape, films and melodies on the spot and feeds them to the instrument, so that
 * its media panels have something to show. The files are written below VELMORA_DATA_ROOT, then
 * dropped on the waveform display or loaded into a block. Two clocks matter: window.Advance()
 * moves only the window's, while worker threads need real time, so the loops that wait for them
 * sleep as well. ExportFilm goes on where RecordFilm ends, and RecordNextFilm where ExportFilm
 * ends, so a change to the first shifts the others.
 */
#include <chrono>
#include <cmath>
#include <filesystem>
#include <stdexcept>
#include <thread>

#include "blocks/waves/wave_menu.h"
#include "editor/films/video_sample_overlay.h"
#include "editor/pictures/image_sample_overlay.h"
#include "editor/samples/sample_slicer_overlay.h"
#include "editor/services/tags.h"
#include "editor/spectrum/spectral_display_overlay.h"
#include "instrument/core/settings.h"
#include "instrument/core/state/sample_desk.h"
#include "instrument/media/video_media.h"
#include "instrument/numbers/param_ids.h"
#include "instrument/synth/velmora_dsp.h"
#include "scenes.h"

using namespace iplug;
using namespace iplug::igraphics;

namespace {

// Workers take their time, which the window's clock doesn't know.
template <class Condition>
void WaitFor(Velmora& velmora, HeadlessWindow& window, const Condition& condition) {
  // Gives up after 5000 rounds, which is at least ten seconds of real time, and returns as it does
  // on success. The scene then goes on with what is there.
  for (int i = 0; i < 5000 && !condition(); ++i) {
    velmora.OnIdle();
    window.Advance(0.01);
    std::this_thread::sleep_for(std::chrono::milliseconds(2));
  }
}

// Mountains before an evening sky, with a tree.
std::string Landscape() {
  constexpr int kWidth = 960, kHeight = 600;
  const auto ridge = [](double x, double phase, double height) {
    // Three waves of different lengths sway by at most 103 around the height. As y grows
    // downwards, a larger height lies lower in the picture.
    return height + 60 * std::sin(x / 90 + phase) + 34 * std::sin(x / 37 + 2 * phase) + 9 * std::sin(x / 11);
  };
  Surface picture(kWidth, kHeight);
  for (int y = 0; y < kHeight; ++y) {
    for (int x = 0; x < kWidth; ++x) {
      const double sky = static_cast<double>(y) / kHeight;
      double red = 30 + 240 * sky, green = 36 + 150 * sky * sky, blue = 90 + 30 * sky;
      // What comes later covers what came before: sun, far ridge, near ridge, tree.
      if (std::hypot(x - 640, y - 250) < 66) red = 255, green = 240, blue = 190;
      if (y > ridge(x, 0.5, 330)) red = 74, green = 58, blue = 94;
      if (y > ridge(x, 2.2, 460)) red = 31, green = 42, blue = 44;
      // Branches repeat every 40 rows. At the top of each stretch they are 40 from the trunk,
      // halfway down 20, and at its end they meet it.
      const double branch = std::fmod(y, 40);
      if (y > 260 && y < 500 && (std::abs(x - 130) < 7 || std::abs(std::abs(x - 130) - 40 + branch) < 3))
        red = green = blue = 14;
      // Red is capped because the sky's formula runs towards 270, which doesn't fit into a byte
      // and would wrap round to 14.
      picture.Row(y)[x] = 0xFF000000u | static_cast<uint32_t>(std::min(red, 255.)) << 16 |
                          static_cast<uint32_t>(green) << 8 | static_cast<uint32_t>(blue);
    }
  }
  // The variable must be set, as building a path from null is not allowed.
  const std::string path = std::filesystem::path(std::getenv("VELMORA_DATA_ROOT")) / "Evening.png";
  picture.WritePNG(path);
  return path;
}

// A picture becomes a sound: a narrow range, some notes off, and a sound that is there already.
void EditPicture(Velmora& velmora, HeadlessWindow& window) {
  IGraphics& g = *velmora.Graphics();
  const IRECT display = FindControl<blocks::WaveformMenu>(g).GetRECT();
  // A drop comes in pixels of the screen, while boxes are in units of the layout: at a scale of
  // 1.5, 200 becomes 300.
  g.OnDrop({Landscape()}, display.MidX() * g.DrawScale(), display.MidY() * g.DrawScale());
  auto& card = FindControl<editor::ImageSampleOverlay>(g);
  const auto click = [&](const IRECT& box) { window.Click(box.MidX(), box.B - 4); };
  // The card has no picture until a worker has read it, so the clicks wait for its width.
  WaitFor(velmora, window, [&] { return card.Shown().width > 0; });
  for (const int key : {1, 3, 6, 8, 10, 5}) click(card.Places().Key(key));
  for (const auto& [end, way] :
       {std::pair(editor::PictureSpot::kHighEnd, 0.5f), {editor::PictureSpot::kLowEnd, -0.7f}}) {
    // The box is read within the loop, after the other end has been moved. The way is a share of
    // the axis' height, and positive is down.
    const IRECT box = card.Places().Of(end);
    window.Press(box.MidX(), box.MidY());
    window.MoveTo(box.MidX(), box.MidY() + way * card.Places().axis.H());
    window.Release();
  }
  click(card.Places().Of(editor::PictureSpot::kPlay));
  WaitFor(velmora, window, [&] { return card.Shown().sound != nullptr; });
}

// Twelve seconds of a ball that rolls through a coloured sky, with a bell whenever it turns.
std::string Film(const std::string& name, int hue) {
  using namespace VelmoraVideoMedia;
  constexpr int kWidth = 640, kHeight = 360, kFps = 25, kPictures = 12 * kFps, kRate = 48000;
  const std::string path = std::filesystem::path(std::getenv("VELMORA_DATA_ROOT")) / (name + ".mp4");
  std::string error;
  const auto writer = CreateWriter(path, kWidth, kHeight, kFps, kRate, 1, error);
  Frame frame{kWidth, kHeight, 0, std::vector<uint8_t>(size_t{4} * kWidth * kHeight)};
  // 1920 samples for each picture. The rate divides evenly, so sound and pictures don't drift
  // apart.
  std::vector<float> sound(kRate / kFps);
  for (int n = 0; n < kPictures; ++n) {
    // The middle of the ball stays between about 77 and 563 across and 140 and 230 down. With its
    // radius of 42 it keeps inside the picture and at its lowest just touches the floor at 272.
    const double turn = n * 0.08, cx = kWidth * (0.5 + 0.38 * std::sin(turn)),
                 cy = 230 - 90 * std::fabs(std::cos(3 * turn));
    for (int y = 0; y < kHeight; ++y) {
      for (int x = 0; x < kWidth; ++x) {
        const double light = std::hypot(x - cx, y - cy) < 42 ? 1 : y > 272 ? 0.12 : 0.25 + 0.4 * y / kHeight;
        uint8_t* pixel = &frame.pixels[size_t{4} * (size_t{kWidth} * y + x)];
        // The colour's factor lies between 0.1 and 1 and the light is at most 1, so the product
        // fits into a byte.
        for (int c = 0; c < 3; ++c)
          pixel[c] =
              static_cast<uint8_t>(255 * light * (0.55 + 0.45 * std::cos(2.1 * (c + hue) + 0.004 * x)));
        pixel[3] = 255;
      }
    }
    for (size_t i = 0; i < sound.size(); ++i) {
      // Seconds since the last stroke of the bell, which comes every 39 pictures, or 1.56 seconds.
      // For n = 40 and i = 960 it is (1 + 0.5) / 25 = 0.06.
      const double t = (n % 39 + static_cast<double>(i) / static_cast<double>(sound.size())) / kFps;
      sound[i] = static_cast<float>(0.7 * std::exp(-2.5 * t) * std::sin(2764 * t + 2 * std::sin(3900 * t)));
    }
    // The writer may still be busy; the same picture is offered until it is taken. The sound below
    // is treated alike, at its position in samples: picture 10 begins at 19200.
    while (writer->AppendVideoFrame(frame, n, error) == AppendResult::NotReady) {
    }
    const auto length = static_cast<int>(sound.size());
    while (writer->AppendAudio(sound.data(), length, int64_t{n} * length, error) == AppendResult::NotReady) {
    }
  }
  writer->MarkVideoFinished(error);
  writer->MarkAudioFinished(error);
  // Stops the run rather than let a scene go on without its film.
  if (!writer->Finish(error)) throw std::runtime_error(error);
  return path;
}

// The panel with the film of the first block, while a key is held.
editor::VideoSampleOverlay& ShowFilm(Velmora& velmora, HeadlessWindow& window) {
  IGraphics& g = *velmora.Graphics();
  const IRECT display = FindControl<blocks::WaveformMenu>(g).GetRECT();
  g.OnDrop({Film("Rolling", 0)}, display.MidX() * g.DrawScale(), display.MidY() * g.DrawScale());
  auto& panel = FindControl<editor::VideoSampleOverlay>(g);
  auto& slicer = FindControl<editor::SampleSlicerOverlay>(g);
  // The drop leads to the slicer first. Its import button is pressed only when it has finished
  // reading, and that brings up the panel.
  WaitFor(velmora, window, [&] { return !slicer.IsHidden() && !slicer.IsReading(); });
  window.Click(slicer.Places().import.MidX(), slicer.Places().import.MidY());
  WaitFor(velmora, window, [&] { return !panel.IsHidden(); });
  velmora.SendMidiMsgFromUI(IMidiMsg::NoteOn(60, 100));
  Sound(velmora, 2);
  // Two seconds for the window and at least one of real time for the threads behind the film.
  for (int i = 0; i < 100; ++i) {
    window.Advance(0.02);
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  }
  return panel;
}
void WatchFilm(Velmora& velmora, HeadlessWindow& window) {
  ShowFilm(velmora, window);
}
// "EXPORT" and "STOP"
void PressFilmButton(Velmora& velmora, HeadlessWindow& window) {
  // The button is found by its distance from the upper right corner. The same spot starts and
  // stops a take, so calls must alternate. Afterwards the hand leaves it for the middle of the
  // panel.
  const IRECT box = FindControl<editor::VideoSampleOverlay>(*velmora.Graphics()).GetRECT();
  window.Click(box.R - 98, box.T + 19);
  window.MoveTo(box.MidX(), box.MidY());
  window.Advance(0.1);
}
void RecordFilm(Velmora& velmora, HeadlessWindow& window) {
  ShowFilm(velmora, window);
  PressFilmButton(velmora, window);
  // The take is still running when this returns: ExportFilm relies on that to stop it with its
  // next press.
  Sound(velmora, 3);
  velmora.OnIdle();
}
void ExportFilm(Velmora& velmora, HeadlessWindow& window) {
  RecordFilm(velmora, window);
  // 27 more seconds, in portions with idle work between them, make a take of about half a minute.
  for (int i = 0; i < 3; ++i) {
    Sound(velmora, 9);
    velmora.OnIdle();
  }
  PressFilmButton(velmora, window);
  velmora.OnIdle();  // its film is begun
  // Real time only: the export goes on beside the window, whose clock stands still.
  std::this_thread::sleep_for(std::chrono::milliseconds(1500));
}
// The film of the first take waits until the second one has ended.
void RecordNextFilm(Velmora& velmora, HeadlessWindow& window) {
  ExportFilm(velmora, window);
  PressFilmButton(velmora, window);
  Sound(velmora, 3);
  velmora.OnIdle();
}
void PreviewPicture(Velmora& velmora, HeadlessWindow& window) {
  EditPicture(velmora, window);
  auto& card = FindControl<editor::ImageSampleOverlay>(*velmora.Graphics());
  window.Click(card.Places().Of(editor::PictureSpot::kImport).MidX(),
               card.Places().Of(editor::PictureSpot::kImport).MidY());
  // The import is done when the block knows its picture; only then is the panel opened for it.
  WaitFor(velmora, window, [&] { return !velmora.Block(0).mSample.imagePath.empty(); });
  auto& panel = FindControl<editor::VideoSampleOverlay>(*velmora.Graphics());
  panel.Hide(false);
  panel.OnOpen(0);
  for (int i = 0; i < 100; ++i) {
    window.Advance(0.02);
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  }
}
// All of the window: four films and four sounds.
void VideoSynth(Velmora& velmora, HeadlessWindow& window) {
  using P = BlockParam;
  for (int b = 0; b < 8; ++b) {
    Set(velmora, BlockParamIndex(b, P::kOscOn), 1);
    Set(velmora, BlockParamIndex(b, P::kWaveform), b % 2 ? 10 : b);
    // Blocks 1, 3, 5 and 7 get films with hues 0 to 3. The block's number is in the name, so that
    // no film overwrites another.
    if (b % 2) velmora.Samples().LoadSampleFile(b, Film("Film " + std::to_string(b), b / 2));
  }
  window.Click(*velmora.Graphics()->GetControlWithTag(editor::Tag::kVideoSynth));
  window.Advance(0.1);
  auto& panel = FindControl<editor::VideoSampleOverlay>(*velmora.Graphics());
  panel.SetExpanded(true);
  for (const int note : {48, 55}) velmora.SendMidiMsgFromUI(IMidiMsg::NoteOn(note, 100));
  // Two seconds in which sound and window advance by equal steps, slept through at roughly real
  // speed so that the films can keep up.
  for (int i = 0; i < 120; ++i) {
    Sound(velmora, 1. / 60);
    window.Advance(1. / 60);
    std::this_thread::sleep_for(std::chrono::milliseconds(16));
  }
}

// What was played in the last seconds: a melody over a chord.
void Hear(Velmora& velmora, HeadlessWindow& window) {
  for (const int note : {45, 52, 57}) velmora.SendMidiMsgFromUI(IMidiMsg::NoteOn(note, 90));
  int last = 0;
  // Nine seconds, with a new melody note each second.
  for (int i = 0; i < 540; ++i) {
    if (i % 60 == 0) {
      // 0 means that no note has been played yet. The chord and the last note are never released,
      // so they still sound at the end.
      if (last) velmora.SendMidiMsgFromUI(IMidiMsg::NoteOff(last));
      // Worked out from left to right: second 3 gives 3 * 5 % 12 = 3, hence 67. The notes stay
      // between 64 and 75.
      last = 64 + i / 60 * 5 % 12;
      velmora.SendMidiMsgFromUI(IMidiMsg::NoteOn(last, 120));
    }
    Sound(velmora, 1. / 60);
    std::this_thread::sleep_for(std::chrono::milliseconds(4));  // for the one that draws it
    window.Advance(1. / 60);
  }
}
void Spectrum(Velmora& velmora, HeadlessWindow& window) {
  // Opened before the music, so that the display sees it being played.
  window.Click(*velmora.Graphics()->GetControlWithTag(editor::Tag::kSpectral));
  window.Advance(0.05);
  Hear(velmora, window);
  const IRECT box = FindControl<editor::SpectralDisplayOverlay>(*velmora.Graphics()).PlotRect();
  window.MoveTo(box.MidX(), box.B - 0.4f * box.H());
}
// Wide and see-through.
void WideSpectrum(Velmora& velmora, HeadlessWindow& window) {
  velmora.ChangeSettings([](Settings& settings) { settings.spectralOpacity = 0.5f; });
  window.Click(*velmora.Graphics()->GetControlWithTag(editor::Tag::kSpectral));
  const IRECT box = FindControl<editor::SpectralDisplayOverlay>(*velmora.Graphics()).GetRECT();
  // Buttons of this display are reached from its upper right corner: this one 89 to the left, the
  // one in SpectrumSettings 55.
  window.Click(box.R - 89, box.T + 20);
  Hear(velmora, window);
}
void SpectrumSettings(Velmora& velmora, HeadlessWindow& window) {
  window.Click(*velmora.Graphics()->GetControlWithTag(editor::Tag::kSpectral));
  const IRECT box = FindControl<editor::SpectralDisplayOverlay>(*velmora.Graphics()).GetRECT();
  window.Click(box.R - 55, box.T + 20);
  Hear(velmora, window);
}

}  // namespace

std::span<const Scene> MediaScenes() {
  // The third value is how long the window runs on before the picture is taken. It is short for
  // the export, and 0 for the synth, whose picture is drawn just as the scene leaves it.
  static constexpr Scene kScenes[] = {{"picture", EditPicture},
                                      {"picture_preview", PreviewPicture},
                                      {"film", WatchFilm},
                                      {"film_recording", RecordFilm},
                                      {"film_exporting", ExportFilm, 0.1},
                                      {"film_next_take", RecordNextFilm},
                                      {"video_synth", VideoSynth, 0},
                                      {"spectrum", Spectrum},
                                      {"wide_spectrum", WideSpectrum},
                                      {"spectrum_settings", SpectrumSettings}};
  return kScenes;
}
