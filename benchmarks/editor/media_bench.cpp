#include "media_bench.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <thread>
#include <vector>

#include "blocks/waves/wave_menu.h"
#include "editor/films/video_sample_overlay.h"
#include "editor/pictures/image_sample_overlay.h"
#include "editor/samples/sample_slicer_overlay.h"
#include "editor/spectrum/spectral_display_overlay.h"
#include "framework/graphics/headless_window.h"
#include "framework/graphics/menus/popup_menu_control.h"
#include "instrument/core/desks/sample_desk.h"
#include "instrument/core/settings.h"
#include "instrument/core/velmora.h"
#include "instrument/media/full_film.h"

using namespace iplug;
using namespace iplug::igraphics;

namespace {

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
  const auto wait = [&](const auto& condition) {
    const auto start = std::chrono::steady_clock::now();
    while (!condition()) {
      window.Advance(1.0 / 60);
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
  };
  const auto isNew = [&card] {
    return card.Shown().spectrum && card.Shown().spectrum->settings == card.Settings();
  };
  std::printf("  the photo is there after %.0f ms\n", wait(isNew));
  const IRECT play = card.Places().Of(editor::PictureSpot::kPlay);
  window.Click(play.MidX(), play.MidY());
  std::printf("  it sounds after %.0f ms\n", wait([&] { return velmora.IsPreviewPlaying(); }));
  const IRECT sizes = card.Places().Of(editor::PictureSpot::kResolution);
  const IRECT contrast = card.Places().Of(editor::PictureSpot::kContrast);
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
    const void* seen = nullptr;
    int spectra = 0;
    window.Press(contrast.MidX(), contrast.MidY());
    measure(size, velmora, 180, [&](int i) {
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
    const float x = from + view.Width() * static_cast<float>(0.05 + std::fmod(0.37 * i, 0.9));
    const auto rests = std::chrono::steady_clock::now();
    window.MoveTo(x, y);
    const double place = view.PlaceAt(x);
    while (std::fabs(card.Film().place - place) > 1e-3)
      std::this_thread::sleep_for(std::chrono::microseconds(200));
    waits.push_back(
        std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - rests).count());
  }
  std::sort(waits.begin(), waits.end());
  std::printf("  its picture is right %.1f ms after the hand rests (median), %.1f at most\n", waits[10],
              waits.back());
  window.Release();
  measure("sound zoomed", velmora, 60, [&](int frame) {
    window.Wheel(view.Plot().MidX(), view.Plot().MidY(), frame / 15 % 2 ? -1 : 1, {.C = true});
  });
  window.Key(kVK_ESCAPE);
}

}  // namespace

void RunMedia(Velmora& velmora, const MeasureFrames& measure) {
  IGraphics& g = *velmora.Graphics();
  HeadlessWindow& window = HeadlessWindow::Of(g);
  velmora.ChangeSettings([](Settings& settings) {
    settings.spectralFPS = 120;
    settings.spectralOpacity = 0.5f;
  });
  window.Click(*g.GetControlWithTag(26));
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
  HeadlessWindow::Of(g).Click(*g.GetControlWithTag(9957));
  Find<editor::VideoSampleOverlay>(g).SetExpanded(true);
  measure("four films, four noises", velmora, 60, [](int) {});
  measure("the same, once it is warm", velmora, 240, [](int) {});

  // As notes do that begin anywhere.
  FilmFollower follower;
  follower.Show({.path = film}, 0);
  for (const char* when : {"new", "opened before"}) {
    std::vector<double> waits;
    for (int i = 1; i <= 60; ++i) {
      const double place = std::fmod(0.37 * i, 1);
      const auto start = std::chrono::steady_clock::now();
      follower.LookAt(place);
      while (!follower.Now().picture || follower.Now().place != place)
        std::this_thread::sleep_for(std::chrono::microseconds(200));
      waits.push_back(
          std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
    }
    std::sort(waits.begin(), waits.end());
    std::printf("  a film that is %s: pictures come after %.1f ms (median), %.1f (worst)\n", when, waits[30],
                waits[59]);
    std::this_thread::sleep_for(std::chrono::seconds(5));  // the rest is decoded meanwhile
  }
}
