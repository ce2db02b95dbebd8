// How long the window takes for a frame while 16 voices sound in real time: bench_editor [full|song|
// recording|media|films] [SCALE...] With "full", each column of the canvas is filled with further knobs, down
// to where it will end one day. With "song", it is the arrangement of one that has 10,000 clips; with
// "recording", keys and a knob go into one that has 20,000 notes. With "media", it is the spectrum, a picture
// that becomes a sound, with "films" four of them beside four noises.

#include <sys/resource.h>
#include <time.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <functional>
#include <thread>
#include <vector>

#include "blocks/canvas/scroll_control.h"
#include "blocks/layout/tables.h"
#include "blocks/waves/wave_menu.h"
#include "controls/knob.h"
#include "controls/panel.h"
#include "editor/films/video_sample_overlay.h"
#include "editor/layout/window_places.h"
#include "editor/open_editor.h"
#include "editor/pictures/image_sample_overlay.h"
#include "editor/song/midi_seq_overlay.h"
#include "editor/spectrum/spectral_display_overlay.h"
#include "editor/velmora/velmora_host.h"
#include "framework/graphics/headless_window.h"
#include "framework/graphics/menus/popup_menu_control.h"
#include "instrument/core/desks/sample_desk.h"
#include "instrument/core/desks/song_desk.h"
#include "instrument/core/settings.h"
#include "instrument/core/velmora.h"
#include "instrument/links/link_model.h"
#include "instrument/sequencer/limits.h"
#include "instrument/synth/velmora_dsp.h"

namespace {

using namespace iplug;
using namespace iplug::igraphics;
using editor::PluginScrollControl;
using Clock = std::chrono::steady_clock;

double MillisecondsSince(Clock::time_point start) {
  return std::chrono::duration<double, std::milli>(Clock::now() - start).count();
}

// Of this thread's work alone: others may keep the machine busy.
double CpuMilliseconds() {
  timespec now{};
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
  return static_cast<double>(now.tv_sec) * 1e3 + static_cast<double>(now.tv_nsec) * 1e-6;
}

// Asks for the sound as a device does, and counts the buffers that came too late.
class Device {
 public:
  explicit Device(Velmora& velmora) : mThread([this, &velmora] { Run(velmora); }) {}
  ~Device() {
    mRuns = false;
    mThread.join();
  }
  std::atomic<int> buffers{0}, late{0};

 private:
  static constexpr int kFrames = 256, kRate = 48000;

  void Run(Velmora& velmora) {
    std::vector<double> samples(4 * kFrames);
    double* in[] = {&samples[0], &samples[kFrames]};
    double* out[] = {&samples[2 * kFrames], &samples[3 * kFrames]};
    const auto step = std::chrono::nanoseconds(1'000'000'000LL * kFrames / kRate);
    auto due = Clock::now() + step;
    while (mRuns) {
      velmora.AppProcess(in, out, kFrames);
      ++buffers;
      if (Clock::now() > due) {
        ++late;
        due = Clock::now();
      }
      std::this_thread::sleep_until(due);
      due += step;
    }
  }
  std::atomic<bool> mRuns{true};
  std::thread mThread;
};

// Frames follow each other at 60 a second; only the time that they take is counted: on the clock, and of one
// core.
void Measure(const char* name, Velmora& velmora, int frames, const std::function<void(int frame)>& act) {
  HeadlessWindow& window = HeadlessWindow::Of(*velmora.Graphics());
  std::vector<double> times, work;
  Device device(velmora);
  for (int i = 0; i < frames; ++i) {
    const auto start = Clock::now();
    const double cpu = CpuMilliseconds();
    const int shown = window.framesShown;
    act(i);
    if (i % 2 == 0) velmora.IdleTick();
    window.Advance(1.0 / 60);
    if (window.framesShown != shown) {  // else nothing had changed
      times.push_back(MillisecondsSince(start));
      work.push_back(CpuMilliseconds() - cpu);
    }
    std::this_thread::sleep_until(start + std::chrono::microseconds(16667));
  }
  if (times.empty()) times.push_back(0), work.push_back(0);
  std::sort(times.begin(), times.end());
  std::sort(work.begin(), work.end());
  const size_t n = times.size();
  std::printf(
      "  %-28s %3zu frames: median %5.2f ms, slowest 1 %% %5.2f, worst %5.2f (of one core %5.2f, %5.2f, "
      "%5.2f); late buffers %d of %d\n",
      name, n, times[n / 2], times[n - 1 - n / 100], times[n - 1], work[n / 2], work[n - 1 - n / 100],
      work[n - 1], device.late.load(), device.buffers.load());
}

// Puts knobs below the last section of every block.
void FillColumns(Velmora& velmora, editor::VelmoraHost& host, PluginScrollControl& canvas) {
  constexpr float kEnd = 1717, kRow = 113, kColumn = 104;
  IGraphics& g = *velmora.Graphics();
  const float top = editor::Sections().back().bottom;
  const auto add = [&](controls::Control* control, int block) {
    g.AttachControl(control);
    canvas.AddControl(*control, control->GetRECT(), block, 1, editor::Page::kAlways);
  };
  for (int b = 0; b < 8; ++b) {
    const float left = editor::kFirstBlock + editor::kBlockPitch * static_cast<float>(b);
    add(new controls::PanelControl(host, {left, top, left + editor::kBlockWidth, kEnd}, look::kPanel), b);
    for (int i = 0; top + 10 + kRow * static_cast<float>(i / 5 + 1) <= kEnd; ++i) {
      const IRECT box = IRECT::Sized(left + kColumn * static_cast<float>(i % 5),
                                     top + 10 + kRow * static_cast<float>(i / 5), kColumn, kColumn);
      add(new controls::ModulatableKnob(host, box, BlockParamIndex(b, BlockParam::kTune + i), "Further",
                                        IColor{255, 255, 150, 40}),
          b);
    }
  }
  canvas.SetArea(canvas.View().area);
}

IControl* KnobOf(IGraphics& g, int param) {
  for (int i = 0; i < g.NControls(); ++i) {
    if (g.GetControl(i)->GetParamIdx() == param) return g.GetControl(i);
  }
  return nullptr;
}

// 8,192 clips with four notes each, and 1,808 of audio.
velmora_seq::Project FullSong() {
  velmora_seq::Project song;
  song.length = velmora_seq::kMaxSongLength;
  const auto clip = [](int i) {
    velmora_seq::Item item;
    item.start = static_cast<float>(i) * 0.5f;
    item.length = 0.5f;
    return item;
  };
  for (int i = 0; i < velmora_seq::kMaxItems; ++i) {
    velmora_seq::Item& item = song.tracks[i % 8].items.emplace_back(clip(i / 8));
    for (int n = 0; n < 4; ++n) {
      velmora_seq::Note& note = item.notes.emplace_back();
      note.start = 0.12f * static_cast<float>(n);
      note.length = 0.1f;
      note.pitch = 40 + (i * 7 + n * 5) % 40;
    }
  }
  song.audioTracks.resize(3);
  for (int i = 0; i < 1808; ++i)
    song.audioTracks[1 + i % 2].items.emplace_back(clip(i / 2)).samplePath = "/no/such/file.wav";
  return song;
}

void RunSong(Velmora& velmora) {
  IGraphics& g = *velmora.Graphics();
  HeadlessWindow& window = HeadlessWindow::Of(g);
  velmora.Song().UpdateMidiSequencerProject(FullSong(), 0);
  window.Click(*g.GetControlWithTag(9960));
  window.Advance(0.5);
  const auto& song = *static_cast<editor::MidiSeqOverlay*>(g.GetControlWithTag(9961));
  const IRECT card = song.GetRECT();
  const float x = card.MidX(), y = card.T + 160;
  Measure("it rests", velmora, 120, [](int) {});
  velmora.Song().SetMidiSequencerTransport(true, 0);
  Measure("it plays", velmora, 240, [](int) {});
  velmora.Song().SetMidiSequencerTransport(false, 0);
  Measure("zoom in and out", velmora, 240,
          [&](int i) { window.Wheel(x, y, i % 120 < 60 ? 0.5f : -0.5f, {.C = true}); });
  for (int i = 0; i < 20; ++i) window.Wheel(x, y, 1, {.C = true});
  Measure("scroll time", velmora, 240,
          [&](int i) { window.Wheel(x, y, i % 120 < 60 ? -1.f : 1.f, {.S = true}); });
  for (int i = 0; i < 20; ++i) window.Wheel(x, y, -1, {.C = true});
  window.Press(x, y + 560);  // held, it draws a frame around clips
  window.Advance(0.4);
  Measure("frame all of them", velmora, 240, [&](int i) {
    const float way = std::fabs(std::sin(static_cast<float>(i) / 30));
    window.MoveTo(x - way * (x - card.L - 200), y + 560 - way * 560);
  });
  window.MoveTo(card.L + 185, y - 20);
  window.Advance(0.1);
  window.Release();
  window.Press(x, y);
  Measure("drag them", velmora, 240, [&](int i) { window.MoveTo(x + 6 + static_cast<float>(i), y); });
  const auto start = Clock::now();
  window.Release();
  std::printf("  let go after %.1f ms\n", MillisecondsSince(start));
}

// 20,000 notes in 200 clips.
velmora_seq::Project LongSong() {
  velmora_seq::Project song;
  song.length = 128;
  for (int i = 0; i < 200; ++i) {
    velmora_seq::Item& clip = song.tracks[i % 8].items.emplace_back();
    clip.start = 5 * static_cast<float>(i / 8);
    clip.length = 4;
    for (int n = 0; n < 100; ++n) {
      velmora_seq::Note& note = clip.notes.emplace_back();
      note.start = 0.04f * static_cast<float>(n);
      note.length = 0.03f;
      note.pitch = 40 + (i * 7 + n * 5) % 40;
    }
  }
  return song;
}

// Eight armed blocks record keys and a knob; then the notes of a clip are looked at.
void RunRecording(Velmora& velmora) {
  IGraphics& g = *velmora.Graphics();
  HeadlessWindow& window = HeadlessWindow::Of(g);
  velmora.Song().UpdateMidiSequencerProject(LongSong(), 0);
  window.Click(*g.GetControlWithTag(9960));
  window.Advance(0.5);
  velmora.Song().SetMidiSequencerTransport(true, 0);
  Measure("it plays", velmora, 240, [](int) {});
  for (int b = 0; b < 8; ++b) velmora.Song().SetOscParamRecordActive(b, true);
  const int cutoff = BlockParamIndex(0, BlockParam::kCutoff);
  velmora.BeginInformHostOfParamChangeFromUI(cutoff);
  Measure("keys and a knob are recorded", velmora, 900, [&](int i) {
    const int key = 50 + i / 12 % 20;
    if (i % 12 == 0) velmora.SendMidiMsgFromUI(IMidiMsg::NoteOn(key, 100));
    if (i % 12 == 8) velmora.SendMidiMsgFromUI(IMidiMsg::NoteOff(key));
    velmora.SendParameterValueFromUI(cutoff, 0.5 + 0.4 * std::sin(i * 0.05));
  });
  velmora.EndInformHostOfParamChangeFromUI(cutoff);
  for (int b = 0; b < 8; ++b) velmora.Song().SetOscParamRecordActive(b, false);
  window.Advance(1);
  auto& tools = static_cast<editor::MidiSeqOverlay*>(g.GetControlWithTag(9961))->Tools();
  const editor::RowPlace& row = *tools.places.Find(0);
  for (int i = 0; i < 2; ++i) window.Click(tools.model.view.time.XOf(1), (row.top + row.bottom) / 2);
  window.Advance(0.5);
  velmora.Song().SetMidiSequencerTransport(true, 0);
  Measure("notes while it plays", velmora, 120, [](int) {});
}

template <class T>
T& Find(IGraphics& g) {
  for (int i = 0; i < g.NControls(); ++i)
    if (auto* control = dynamic_cast<T*>(g.GetControl(i))) return *control;
  std::abort();
}
std::string InDataFolder(const char* name) {
  return std::filesystem::path(std::getenv("VELMORA_DATA_ROOT")) / name;
}
uint32_t Spot(int x, int y, int time) {  // of a picture with edges everywhere
  const auto wave = [&](int a, int b) {
    return static_cast<uint32_t>(128 + 100 * std::sin((x * a + y * b + 40 * time) * 0.01));
  };
  return 0xFF000000u | wave(3, 1) << 16 | wave(-1, 4) << 8 | (wave(7, 5) & ((x ^ y) & 64 ? 255 : 40));
}

// Six seconds of full size, with sound.
std::string MakeFilm() {
  using namespace VelmoraVideoMedia;
  constexpr int kWidth = 1920, kHeight = 1080, kFps = 25, kSamples = 48000 / kFps;
  std::string error;
  const auto writer = CreateWriter(InDataFolder("film.mp4"), kWidth, kHeight, kFps, 48000, 1, error);
  Frame frame{kWidth, kHeight, 0, std::vector<uint8_t>(size_t{4} * kWidth * kHeight)};
  const std::vector<float> sound(kSamples, 0.1f);
  for (int n = 0; n < 6 * kFps; ++n) {
    auto* pixel = reinterpret_cast<uint32_t*>(frame.pixels.data());
    for (int y = 0; y < kHeight; y += 2)
      for (int x = 0; x < kWidth; x += 2)
        for (const int at : {0, 1, kWidth, kWidth + 1}) pixel[y * kWidth + x + at] = Spot(x / 2, y / 2, n);
    while (writer->AppendVideoFrame(frame, n, error) == AppendResult::NotReady) {
    }
    while (writer->AppendAudio(sound.data(), kSamples, int64_t{n} * kSamples, error) ==
           AppendResult::NotReady) {
    }
  }
  writer->MarkVideoFinished(error);
  writer->MarkAudioFinished(error);
  writer->Finish(error);
  return InDataFolder("film.mp4");
}

void RunPicture(Velmora& velmora) {
  IGraphics& g = *velmora.Graphics();
  HeadlessWindow& window = HeadlessWindow::Of(g);
  Surface photo(3000, 2000);
  for (int y = 0; y < 2000; ++y)
    for (int x = 0; x < 3000; ++x) photo.Row(y)[x] = Spot(x, y, 0);
  photo.WritePNG(InDataFolder("photo.png"));
  const IRECT display = Find<blocks::WaveformMenu>(g).GetRECT();
  g.OnDrop({InDataFolder("photo.png")}, display.MidX() * g.DrawScale(), display.MidY() * g.DrawScale());
  auto& card = Find<editor::ImageSampleOverlay>(g);
  const auto wait = [&](const auto& condition) {
    const auto start = Clock::now();
    while (!condition()) {
      window.Advance(1.0 / 60);
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return MillisecondsSince(start);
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
    Measure(size, velmora, 180, [&](int i) {
      window.MoveTo(contrast.MidX() + 200 * std::sin(static_cast<float>(i) / 20), contrast.MidY());
      if (std::exchange(seen, card.Shown().spectrum.get()) != card.Shown().spectrum.get()) ++spectra;
    });
    std::printf("  %d spectra in 3 s; the last one %.0f ms after the hand\n", spectra, wait(isNew));
    window.Release();
  }
  window.Key(kVK_ESCAPE);
}

void RunMedia(Velmora& velmora) {
  IGraphics& g = *velmora.Graphics();
  HeadlessWindow& window = HeadlessWindow::Of(g);
  velmora.ChangeSettings([](Settings& settings) {
    settings.spectralFPS = 120;
    settings.spectralOpacity = 0.5f;
  });
  window.Click(*g.GetControlWithTag(26));
  Measure("spectrum", velmora, 240, [](int) {});
  const IRECT box = Find<editor::SpectralDisplayOverlay>(g).GetRECT();
  window.Click(box.R - 89, box.T + 20);
  Measure("wide, see-through, fast", velmora, 240, [](int) {});
  window.Key(kVK_ESCAPE);
  RunPicture(velmora);
}

void RunFilms(Velmora& velmora) {
  IGraphics& g = *velmora.Graphics();
  const std::string film = MakeFilm();
  for (int b = 0; b < 4; ++b) velmora.Samples().LoadSampleFile(b, film);
  for (int b = 0; b < 8; ++b)
    velmora.SendParameterValueFromUI(
        BlockParamIndex(b, BlockParam::kWaveform),
        velmora.GetParam(BlockParamIndex(b, BlockParam::kWaveform))->ToNormalized(b < 4 ? 10 : 8));
  for (int i = 0; i < 2; ++i) velmora.SendMidiMsgFromUI(IMidiMsg::NoteOn(55 + 7 * i, 100));
  HeadlessWindow::Of(g).Click(*g.GetControlWithTag(9957));
  Find<editor::VideoSampleOverlay>(g).SetExpanded(true);
  Measure("four films, four noises", velmora, 60, [](int) {});
  Measure("the same, once it is warm", velmora, 240, [](int) {});
}

enum class Show { kCanvas, kFull, kSong, kRecording, kMedia, kFilms };

void Run(float scale, Show show) {
  const bool full = show == Show::kFull;
  const auto start = Clock::now();
  Velmora velmora{InstanceInfo{}};
  editor::InstallEditor(velmora, [scale](Plugin* plugin) {
    return HeadlessWindow::MakeGraphics(plugin, {1740, 1154, scale, "resources"});
  });
  velmora.OpenWindow(nullptr);
  std::printf("scale %.2f: first picture after %.0f ms\n", static_cast<double>(scale),
              MillisecondsSince(start));

  velmora.SetSampleRate(48000);
  velmora.SetBlockSize(256);
  velmora.OnReset();
  IGraphics& g = *velmora.Graphics();
  HeadlessWindow& window = HeadlessWindow::Of(g);
  for (int b = 0; b < 8; ++b) {
    velmora.SendParameterValueFromUI(BlockParamIndex(b, BlockParam::kOscOn), 1);
    velmora.SendParameterValueFromDelegate(BlockParamIndex(b, BlockParam::kOscOn), 1, true);
  }
  const auto wait = [] { std::this_thread::sleep_for(std::chrono::milliseconds(50)); };
  {
    Device device(velmora);
    wait();
    for (int i = 0; i < 2; ++i) velmora.SendMidiMsgFromUI(IMidiMsg::NoteOn(48 + 7 * i, 100));  // for 8 blocks
    wait();
  }
  int sounding = 0;
  for (int b = 0; b < 8; ++b) sounding += static_cast<int>(velmora.Block(b).HeldNotes().count());

  auto& canvas = *static_cast<PluginScrollControl*>(g.GetControlWithTag(PluginScrollControl::kTag));
  editor::VelmoraHost host(velmora);
  host.SetCanvas(&canvas);
  if (full) FillColumns(velmora, host, canvas);
  if (full) canvas.NavigateAndFocusSection(1);  // where knobs fill the whole canvas
  window.Advance(1);
  std::printf("  %d voices, %d controls\n", sounding, g.NControls());
  if (show != Show::kCanvas && !full) {
    (show == Show::kSong        ? RunSong
     : show == Show::kRecording ? RunRecording
     : show == Show::kMedia     ? RunMedia
                                : RunFilms)(velmora);
    return velmora.CloseWindow();
  }
  Measure("nothing is touched", velmora, 240, [](int) {});  // what comes late here is the machine's doing
  Measure("all controls say redraw", velmora, 60, [&](int) { g.SetAllControlsDirty(); });
  Measure("everything is painted", velmora, 60, [&](int) { g.ForceRedrawFrames(1); });
  Measure("scroll to OSC 8 and back", velmora, 240, [&](int i) {
    if (i % 60 == 0) canvas.NavigateAndFocusOsc(i / 60 % 2 == 0 ? 7 : 0);
  });
  Measure("scroll by wheel", velmora, 240,
          [&](int i) { window.Wheel(400, 400, i % 120 < 60 ? -1.f : 1.f, {.S = true}); });

  int knobs = 0;
  for (int i = 0; i < g.NControls(); ++i) {
    const int param = g.GetControl(i)->GetParamIdx();
    if (!g.GetControl(i)->IsHidden() && param >= 0 && ++knobs % 3 == 0)
      velmora.SetLink(LinkSource::Lfo(std::max(kVelmoraParams.PlaceOf(param).block, 0), knobs / 3 % 4), param,
                      0.5);
  }
  const IRECT cut = KnobOf(g, BlockParamIndex(0, BlockParam::kCutoff))->GetRECT();
  window.Press(cut.MidX(), cut.T + 48);
  Measure("turn Cut, a third modulated", velmora, 240,
          [&](int i) { window.MoveTo(cut.MidX(), cut.T + 48 + 150 * std::sin(static_cast<float>(i) / 20)); });
  window.Release();
  Measure("scroll, a third modulated", velmora, 240, [&](int i) {
    if (i % 60 == 0) canvas.NavigateAndFocusOsc(i / 60 % 2 == 0 ? 7 : 0);
  });
  velmora.CloseWindow();
  rusage usage{};
  getrusage(RUSAGE_SELF, &usage);
  std::printf("  memory %ld MB\n", usage.ru_maxrss / 1024);
}

}  // namespace

int main(int argc, char** argv) {
  std::vector<float> scales;
  Show show = Show::kCanvas;
  for (int i = 1; i < argc; ++i) {
    const std::string_view word = argv[i];
    if (word == "full") {
      show = Show::kFull;
    } else if (word == "song") {
      show = Show::kSong;
    } else if (word == "recording") {
      show = Show::kRecording;
    } else if (word == "media") {
      show = Show::kMedia;
    } else if (word == "films") {
      show = Show::kFilms;
    } else {
      scales.push_back(std::strtof(argv[i], nullptr));
    }
  }
  if (scales.empty()) scales = {1, 1.5f};
  for (const float scale : scales) {  // each with a sound of its own
    std::string folder = (std::filesystem::temp_directory_path() / "velmora-bench-XXXXXX").string();
    setenv("VELMORA_DATA_ROOT", mkdtemp(folder.data()), 1);
    Run(scale, show);
    std::filesystem::remove_all(folder);
  }
}
