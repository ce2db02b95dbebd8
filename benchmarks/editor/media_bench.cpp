/*
 * Plays the user in a window without a screen: clicks, drags, drops and keys go in while measure
 * follows the frames. RunMedia takes the spectrum, then a picture and a film in the slicer;
 * RunFilms fills blocks with films and ends in PlayFilm, which compares the picture on the screen
 * with the place of the sound. The steps build on each other: a panel has to be there before Find
 * can return it, and Escape clears the way for the next step.
 */
#include "media_bench.h"
#include "editor/services/tags.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <set>
#include <thread>
#include <vector>

#include "blocks/waves/wave_menu.h"
#include "editor/films/video_sample_overlay.h"
#include "editor/pictures/image_sample_overlay.h"
#include "editor/samples/sample_slicer_overlay.h"
#include "editor/spectrum/spectral_display_overlay.h"
#include "framework/graphics/headless_window.h"
#include "framework/graphics/menus/popup_menu_control.h"
#include "instrument/core/films.h"
#include "instrument/core/settings.h"
#include "instrument/core/state/sample_desk.h"
#include "instrument/core/velmora.h"
#include "instrument/media/full_film.h"

using namespace iplug;
using namespace iplug::igraphics;

namespace {

// Gives the first control of the type. There has to be one: the program aborts if the panel wasn't
// opened before.
template <class T>
T& Find(IGraphics& g) {
  for (int i = 0; i < g.NControls(); ++i)
    if (auto* control = dynamic_cast<T*>(g.GetControl(i))) return *control;
  std::abort();
}
std::string InDataFolder(const char* name) {
  return std::filesystem::path(std::getenv("VELMORA_DATA_ROOT")) / name;
}
void RunPicture(Velmora& velmora, const MeasureFrames& measure) {
  IGraphics& g = *velmora.Graphics();
  HeadlessWindow& window = HeadlessWindow::Of(g);
  Surface photo(3000, 2000);
  for (int y = 0; y < 2000; ++y)
    for (int x = 0; x < 3000; ++x) photo.Row(y)[x] = EdgesEverywhere(x, y, 0);
  photo.WritePNG(InDataFolder("photo.png"));
  const IRECT display = Find<blocks::WaveformMenu>(g).GetRECT();
  g.OnDrop({InDataFolder("photo.png")}, display.MidX() * g.DrawScale(), display.MidY() * g.DrawScale());
  auto& card = Find<editor::ImageSampleOverlay>(g);
  // Steps the window by 1/60 s of its own time, but returns real milliseconds. The sleep leaves
  // other threads time to work.
  const auto wait = [&](const auto& condition) {
    const auto start = std::chrono::steady_clock::now();
    while (!condition()) {
      window.Advance(1.0 / 60);
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
  };
  // It isn't enough that there is a spectrum, as the one from before a change may still be on
  // show: it must have been made with the present settings.
  const auto isNew = [&card] {
    return card.Shown().spectrum && card.Shown().spectrum->settings == card.Settings();
  };
  std::printf("  the photo is there after %.0f ms\n", wait(isNew));
  const IRECT play = card.Places().Of(editor::PictureSpot::kPlay);
  window.Click(play.MidX(), play.MidY());
  std::printf("  it sounds after %.0f ms\n", wait([&] { return velmora.IsPreviewPlaying(); }));
  const IRECT sizes = card.Places().Of(editor::PictureSpot::kResolution);
  const IRECT contrast = card.Places().Of(editor::PictureSpot::kContrast);
  // Returns with the click and looks at no further cell, because the click may change the very
  // panels that the loops walk through.
  const auto choose = [&](const std::string& size) {
    window.Click(sizes.MidX(), sizes.MidY());
    for (const auto& panel : g.GetPopupMenuControl()->Panels())
      for (const auto& cell : panel.cells)
        if (panel.menu->GetItem(cell.item)->GetText() == size)
          return window.Click(cell.rect.MidX(), cell.rect.MidY());
  };
  for (const char* size : {"1024 x 512", "2048 x 1024 (Max)"}) {
    choose(size);
    wait(isNew);
    // Starts as null, so a spectrum that is there at the first frame counts too.
    const void* seen = nullptr;
    int spectra = 0;
    window.Press(contrast.MidX(), contrast.MidY());
    measure(size, velmora, 180, [&](int i) {
      // Swings 200 units to either side, once in about 126 frames (2 pi * 20).
      window.MoveTo(contrast.MidX() + 200 * std::sin(static_cast<float>(i) / 20), contrast.MidY());
      if (std::exchange(seen, card.Shown().spectrum.get()) != card.Shown().spectrum.get()) ++spectra;
    });
    std::printf("  %d spectra in 3 s; the last one %.0f ms after the hand\n", spectra, wait(isNew));
    window.Release();
  }
  window.Key(kVK_ESCAPE);
}

// A film's handle is pulled, and its picture follows; then the sound is looked at from near.
void RunSlicer(Velmora& velmora, const MeasureFrames& measure) {
  IGraphics& g = *velmora.Graphics();
  HeadlessWindow& window = HeadlessWindow::Of(g);
  Find<blocks::WaveformMenu>(g).OnDrop(MakeFullFilm(InDataFolder("film.mp4")).c_str());
  const auto& card = Find<editor::SampleSlicerOverlay>(g);
  while (card.IsReading()) window.Advance(1.0 / 60);
  const editor::SampleView& view = card.View();
  const float from = view.XOf(0), y = view.Plot().B - 3;
  window.Press(from, y);
  measure("film's handle", velmora, 240,
          [&](int frame) { window.MoveTo(from + 0.9f * view.Width() * static_cast<float>(frame) / 240, y); });
  std::vector<double> waits;
  for (int i = 1; i <= 20; ++i) {
    // Jumps far from one place to the next, yet stays between 0.05 and 0.95 of the width: 0.42,
    // 0.79, then 0.26, as 1.11 wraps at 0.9.
    const float x = from + view.Width() * static_cast<float>(0.05 + std::fmod(0.37 * i, 0.9));
    const auto rests = std::chrono::steady_clock::now();
    window.MoveTo(x, y);
    const double place = view.PlaceAt(x);
    // The window isn't advanced here, so no frame's length gets into the result. Looking every 200
    // microseconds sets how fine it can be.
    while (std::fabs(card.Film().place - place) > 1e-3)
      std::this_thread::sleep_for(std::chrono::microseconds(200));
    waits.push_back(
        std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - rests).count());
  }
  std::sort(waits.begin(), waits.end());
  std::printf("  its picture is right %.1f ms after the hand rests (median), %.1f at most\n", waits[10],
              waits.back());
  window.Release();
  // Fifteen steps one way and fifteen back, twice.
  measure("sound zoomed", velmora, 60, [&](int frame) {
    window.Wheel(view.Plot().MidX(), view.Plot().MidY(), frame / 15 % 2 ? -1 : 1, {.C = true});
  });
  window.Key(kVK_ESCAPE);
}

// Each picture tells its number, in bars that count in twos. Whoever plays sees them on the screen.
class NumberedFilm {
 public:
  explicit NumberedFilm(Velmora& velmora)
      : mVelmora(velmora), mPanel(Find<editor::VideoSampleOverlay>(*velmora.Graphics())) {
    constexpr int kWidth = 640, kHeight = 360;
    // Bar 0 at the left is the lowest bit, and each bar is 80 pixels wide: in picture 5 the bars 0
    // and 2 are white.
    const std::string film =
        MakeFilm(InDataFolder("numbers.mp4"), kWidth, kHeight, kPictures, [](int n, uint32_t* pixel) {
          for (int i = 0; i < kWidth * kHeight; ++i)
            pixel[i] = n >> (kBars * (i % kWidth) / kWidth) & 1 ? 0xFFFFFFFF : 0xFF000000;
        });
    velmora.Samples().LoadSampleFile(0, film);
    velmora.Samples().AttachVideoToSample(0, film, 0, 1, false, true);
    mPanel.SetExpanded(false);
  }
  static constexpr int kPictures = 250;

  int Shown() const {
    const IRECT box = mPanel.GetRECT().Inset(8);
    const float scale = mVelmora.Graphics()->GetBackingPixelScale();
    const uint32_t* row =
        HeadlessWindow::Of(*mVelmora.Graphics()).shown.Row(static_cast<int>(box.MidY() * scale));
    int number = 0;
    for (int bar = 0; bar < kBars; ++bar) {
      const float x = box.L + (static_cast<float>(bar) + 0.5f) * box.W() / kBars;
      // Looks at the green byte in the middle of a bar. With the limit at half brightness, colours
      // that the film's compression has changed a little can still be read.
      number |= (row[static_cast<int>(x * scale)] >> 8 & 255) > 127 ? 1 << bar : 0;
    }
    return number;
  }
  // Turns the place in the film into a picture's number: 0.5 gives 125.
  int Heard() const { return static_cast<int>(FilmPlace(mVelmora, 0) * kPictures); }

 private:
  // Eight bars count to 255, enough for kPictures; a film of more than 256 pictures would repeat
  // its numbers.
  static constexpr int kBars = 8;
  Velmora& mVelmora;
  editor::VideoSampleOverlay& mPanel;
};

void PlayFilm(Velmora& velmora, const MeasureFrames& measure) {
  // RunFilms leaves the keys 55 and 62 held, and they would play along.
  for (int key = 0; key < 128; ++key) velmora.SendMidiMsgFromUI(IMidiMsg::NoteOff(key));
  const NumberedFilm film(velmora);
  constexpr int kKey = 60;  // plays it as it was recorded
  measure("a film is opened", velmora, 300, [](int) {});
  std::set<int> seen;
  int farthest = 0;
  measure("it plays at its own pitch", velmora, 540, [&](int i) {
    if (i == 0) velmora.SendMidiMsgFromUI(IMidiMsg::NoteOn(kKey, 100));
    // Leaves the first frames out: what is on the screen before sound and picture have begun would
    // count as far from the sound.
    if (i < 10) return;
    seen.insert(film.Shown());
    farthest = std::max(farthest, std::abs(film.Shown() - film.Heard()));
  });
  // Compares with the pictures between the lowest and the highest seen, both included: from 3 to
  // 232 there are 230.
  std::printf("  %zu of %d pictures were seen, %d from the sound at most\n", seen.size(),
              *seen.rbegin() - *seen.begin() + 1, farthest);

  constexpr int kFramesEach = 12;
  std::vector<int> waits;
  // Frames since the note began, or -1 once its picture has come, so that a note adds one wait at
  // most. A picture next to the right one is good enough. A note whose picture doesn't come within
  // 11 frames adds none, which is why the number of waits is printed.
  int waited = 0;
  measure("notes begin anywhere", velmora, 100 * kFramesEach, [&](int i) {
    if (i % kFramesEach == 0) {
      velmora.SendMidiMsgFromUI(IMidiMsg::NoteOff(kKey));
      // Goes out before the note, so that the note begins at the new phase.
      velmora.SendParameterValueFromUI(BlockParamIndex(0, BlockParam::kPhase), std::fmod(0.37 * i, 0.9));
      velmora.SendMidiMsgFromUI(IMidiMsg::NoteOn(kKey, 100));
      waited = 0;
    } else if (waited >= 0 && ++waited && std::abs(film.Shown() - film.Heard()) <= 1) {
      waits.push_back(std::exchange(waited, -1));
    }
  });
  std::sort(waits.begin(), waits.end());
  std::printf("  %zu of 100 pictures came, after %d frames (median), %d (worst)\n", waits.size(),
              waits[waits.size() / 2], waits.back());
}

}  // namespace

void RunMedia(Velmora& velmora, const MeasureFrames& measure) {
  IGraphics& g = *velmora.Graphics();
  HeadlessWindow& window = HeadlessWindow::Of(g);
  velmora.ChangeSettings([](Settings& settings) {
    settings.spectralFPS = 120;
    settings.spectralOpacity = 0.5f;
  });
  window.Click(*g.GetControlWithTag(editor::Tag::kSpectral));
  measure("spectrum", velmora, 240, [](int) {});
  const IRECT box = Find<editor::SpectralDisplayOverlay>(g).GetRECT();
  window.Click(box.R - 89, box.T + 20);
  measure("wide, see-through, fast", velmora, 240, [](int) {});
  window.Key(kVK_ESCAPE);
  RunPicture(velmora, measure);
  RunSlicer(velmora, measure);
}

void RunFilms(Velmora& velmora, const MeasureFrames& measure) {
  IGraphics& g = *velmora.Graphics();
  const std::string film = MakeFullFilm(InDataFolder("film.mp4"));
  for (int b = 0; b < 4; ++b) velmora.Samples().LoadSampleFile(b, film);
  for (int b = 0; b < 8; ++b)
    velmora.SendParameterValueFromUI(
        BlockParamIndex(b, BlockParam::kWaveform),
        velmora.GetParam(BlockParamIndex(b, BlockParam::kWaveform))->ToNormalized(b < 4 ? 10 : 8));
  for (int i = 0; i < 2; ++i) velmora.SendMidiMsgFromUI(IMidiMsg::NoteOn(55 + 7 * i, 100));
  HeadlessWindow::Of(g).Click(*g.GetControlWithTag(editor::Tag::kVideoSynth));
  Find<editor::VideoSampleOverlay>(g).SetExpanded(true);
  // Measured apart, so that what the first frames cost stays out of the figures after them.
  measure("four films, four noises", velmora, 60, [](int) {});
  measure("the same, once it is warm", velmora, 240, [](int) {});

  HeadlessWindow::Of(g).Key(kVK_ESCAPE);
  PlayFilm(velmora, measure);
}
