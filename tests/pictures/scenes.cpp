#include "scenes.h"
#include "instrument/core/desks/sample_desk.h"

#include <chrono>
#include <cmath>
#include <filesystem>
#include <stdexcept>
#include <thread>

#include "blocks/canvas/scroll_control.h"
#include "blocks/layout/tables.h"
#include "blocks/waves/wave_menu.h"
#include "editor/films/video_sample_overlay.h"
#include "editor/layout/window_places.h"
#include "editor/pictures/image_sample_overlay.h"
#include "editor/song/midi_seq_overlay.h"
#include "editor/spectrum/spectral_display_overlay.h"
#include "instrument/core/desks/song_desk.h"
#include "instrument/core/settings.h"
#include "instrument/effects/slots.h"
#include "instrument/links/link_model.h"
#include "instrument/media/video_media.h"
#include "instrument/synth/velmora_dsp.h"
#include "support/wav_writer.h"

using namespace iplug;
using namespace iplug::igraphics;
using editor::PluginScrollControl;

namespace {

void Sound(Velmora& velmora, double seconds) {
  constexpr int kFrames = 256, kRate = 48000;
  std::vector<double> samples(4 * kFrames);
  double* in[] = {&samples[0], &samples[kFrames]};
  double* out[] = {&samples[2 * kFrames], &samples[3 * kFrames]};
  for (int i = 0; i < seconds * kRate / kFrames; ++i) velmora.AppProcess(in, out, kFrames);
  velmora.IdleTick();
}

IControl& ShownControl(IGraphics& g, int param) {
  for (int i = 0; i < g.NControls(); ++i) {
    if (g.GetControl(i)->GetParamIdx() == param && !g.GetControl(i)->IsHidden()) return *g.GetControl(i);
  }
  throw std::runtime_error("no control shows parameter " + std::to_string(param));
}

PluginScrollControl& Canvas(Velmora& velmora) {
  return static_cast<PluginScrollControl&>(*velmora.Graphics()->GetControlWithTag(PluginScrollControl::kTag));
}

std::string Recording() {
  std::vector<float> samples(48000);
  for (size_t i = 0; i < samples.size(); ++i) {
    const double t = static_cast<double>(i) / 48000;
    samples[i] = static_cast<float>(std::exp(-3 * t) * std::sin(1400 * t) * (0.7 + 0.3 * std::sin(40 * t)));
  }
  const std::string path = std::filesystem::path(std::getenv("VELMORA_DATA_ROOT")) / "Plucked String.wav";
  WriteWav(path, WavFormat::Pcm16, 1, 48000, samples.data(), samples.size());
  return path;
}

// As from a control, and all others show it.
void Set(Velmora& velmora, int param, double value) {
  velmora.SendParameterValueFromUI(param, velmora.GetParam(param)->ToNormalized(value));
  velmora.SendParameterValueFromDelegate(param, value, false);
}

void Rest(Velmora&, HeadlessWindow&) {}

// A chord is held; knobs have links; one block plays a sample, the next shows its effects.
void Play(Velmora& velmora, HeadlessWindow& window) {
  for (const int block : {1, 2}) Set(velmora, BlockParamIndex(block, BlockParam::kOscOn), 1);
  using P = BlockParam;
  const int knobs[] = {P::kCutoff, P::kResonance, P::kDetune, P::kAttack};
  for (int i = 0; i < 4; ++i) {
    const int param = BlockParamIndex(0, knobs[i]);
    velmora.SetLink(LinkSource::Macro(i), param, 0.4);
    velmora.SetLink(LinkSource::Lfo(0, i), param, -0.3);
    if (i < 2) velmora.SetLink(LinkSource::Performance(i), param, 0.25);
  }
  for (int m = 0; m < 8; ++m) Set(velmora, GlobalParam::kMacro + m, 0.2 * m - 0.6);
  velmora.Samples().LoadSampleFile(1, Recording());
  Set(velmora, BlockParamIndex(1, P::kWaveform), 10);
  Set(velmora, BlockParamIndex(1, P::kSampleLoop), 1);
  Set(velmora, BlockParamIndex(1, P::kSampleLoopStart), 0.3);
  Set(velmora, BlockParamIndex(1, P::kSampleLoopEnd), 0.7);
  Set(velmora, BlockParamIndex(1, P::kSampleFadeIn), 0.2);
  if (IControl* page = velmora.Graphics()->GetControlWithTag(3302)) window.Click(*page);
  for (const int note : {48, 55, 60, 64}) velmora.SendMidiMsgFromUI(IMidiMsg::NoteOn(note, 100));
  Sound(velmora, 0.5);
}

// One block shapes another, a third is heard alone, and a whole block is about to be copied.
void Route(Velmora& velmora, HeadlessWindow& window) {
  using P = BlockParam;
  Set(velmora, BlockParamIndex(1, P::kOscOn), 1);
  Set(velmora, BlockParamIndex(1, P::kAM), 1);
  Set(velmora, BlockParamIndex(1, P::kSendTo), 1);
  Set(velmora, BlockParamIndex(0, P::kAlwaysGlide), 1);
  Set(velmora, BlockParamIndex(0, P::kSolo), 1);
  for (const int tag : {1921, 1900}) window.Click(*velmora.Graphics()->GetControlWithTag(tag));
  velmora.SendMidiMsgFromUI(IMidiMsg::NoteOn(48, 60));
  Sound(velmora, 0.5);
}

void Zoom(Velmora& velmora, HeadlessWindow&) {
  Canvas(velmora).ToggleFocusGroup(1);  // the filter
}

// The end of the column, while an arpeggio plays.
void Column(Velmora& velmora, HeadlessWindow& window) {
  using P = BlockParam;
  Set(velmora, BlockParamIndex(0, P::kArpOn), 1);
  Set(velmora, BlockParamIndex(0, P::Lfo(0, P::kLfoWave)), 1);
  Set(velmora, BlockParamIndex(1, P::kOscOn), 1);
  for (int step = 0; step < 16; ++step) {
    Set(velmora, BlockParamIndex(0, P::kArpPitch + step), step * 5 % 13 - 4);
    Set(velmora, BlockParamIndex(0, P::kArpGate + step), 0.3 + 0.1 * (step % 8));
    Set(velmora, BlockParamIndex(0, P::kArpVelocity + step), 1 - 0.06 * step);
  }
  Set(velmora, BlockParamIndex(0, P::kArpJoint + 4), 1);
  Canvas(velmora).ScrollBy(0, 5000);
  for (const int note : {48, 55}) velmora.SendMidiMsgFromUI(IMidiMsg::NoteOn(note, 100));
  Sound(velmora, 0.5);
  window.Advance(1);
}

// A song is being arranged: a clip is chosen, and a region waits for its turn.
void Arrange(Velmora& velmora, HeadlessWindow& window) {
  velmora_seq::Project song;
  song.length = 32;
  for (int track = 0; track < 6; ++track) {
    for (int bar = 0; bar < 8; ++bar) {
      if ((bar * 7 + track * 3) % 5 == 0) continue;
      velmora_seq::Item& clip = song.tracks[track].items.emplace_back();
      clip.start = static_cast<float>(4 * bar);
      clip.length = track == 3 ? 2 : 4;
      for (int n = 0; n < (track + bar) % 4 * 4; ++n)
        clip.notes.push_back({0.5f * static_cast<float>(n), 0.45f, 48 + n * (track + 3) % 17});
    }
  }
  const std::string sample = Recording();
  song.audioTracks.push_back({.name = "Strings"});
  for (int i = 0; i < 6; ++i) {
    velmora_seq::Item& clip = song.audioTracks[1].items.emplace_back();
    clip.start = 3.5f * static_cast<float>(i);
    clip.length = 4;
    clip.rate = 0.5f;
    clip.samplePath = sample;
  }
  song.regions = {{0, 8, "Intro"}, {8, 24, "Verse"}, {24, 32, "Out"}};
  song.loopStart = 8;
  song.loopEnd = 16;
  velmora.Song().UpdateMidiSequencerProject(song, 0);
  velmora.Song().GetAudioTrackSampleBuffer(sample);
  window.Click(*velmora.Graphics()->GetControlWithTag(9960));
  window.Advance(0.1);
  auto& editor = *static_cast<editor::MidiSeqOverlay*>(velmora.Graphics()->GetControlWithTag(9961));
  editor::SongTools& tools = editor.Tools();
  const editor::RowPlace& row = *tools.places.Find(2);
  velmora.Song().SetMidiSequencerTransport(true, 9.5);
  Sound(velmora, 0.2);
  window.Click(tools.model.view.time.XOf(10.5), (row.top + row.bottom) / 2);
  tools.transport.PlayRegion(2);
}

// The notes of a clip, some of them chosen.
void EditNotes(Velmora& velmora, HeadlessWindow& window) {
  Arrange(velmora, window);
  window.Advance(1);
  editor::SongTools& tools =
      static_cast<editor::MidiSeqOverlay*>(velmora.Graphics()->GetControlWithTag(9961))->Tools();
  const editor::RowPlace& row = *tools.places.Find(1);
  const float x = tools.model.view.time.XOf(9), y = (row.top + row.bottom) / 2;
  window.Click(x, y);
  window.Click(x, y);
  window.Advance(0.1);
  const IRECT& lanes = tools.places.lanes;
  window.Press(lanes.L + 20, lanes.T + 60);
  window.Advance(0.4);
  window.MoveTo(lanes.L + 0.4f * lanes.W(), lanes.B - 60);
  window.Advance(0.1);
  window.Release();
  window.Advance(0.1);
}

// Automation below two rows: a curve with bends, and a lane that was just opened.
void EditLanes(Velmora& velmora, HeadlessWindow& window) {
  Arrange(velmora, window);
  velmora_seq::Project song = velmora.Song().GetMidiSequencerProject();
  velmora_seq::AutomationEnvelope lane{BlockParamIndex(0, BlockParam::kCutoff), "Cutoff"};
  for (int i = 0; i < 9; ++i)
    lane.points.push_back({.beat = 4.f * static_cast<float>(i),
                           .value = i % 2 ? 0.85f : 0.2f,
                           .curve = 0.12f * static_cast<float>(i) - 0.5f});
  song.tracks[0].envelopes = {lane};
  song.tracks[0].lanesShown = true;
  velmora.Song().UpdateMidiSequencerProject(song, velmora.Song().mSequencer.mEditGeneration);
  window.Advance(1);
  editor::SongTools& tools =
      static_cast<editor::MidiSeqOverlay*>(velmora.Graphics()->GetControlWithTag(9961))->Tools();
  const auto click = [&](const IRECT& box) {
    window.Click(box.MidX(), box.MidY());
    window.Advance(1);
  };
  click(tools.places.Button(*tools.places.Find(1), editor::HeaderButton::kLanes));
  const editor::RowPlace& row = *tools.places.Find(0);
  click(IRECT::Around(tools.model.view.time.XOf(12), row.LaneTop(0) + 0.15f * row.laneHeight, 2, 2));
}

// An oscillator's wave is being drawn.
void Draw(Velmora& velmora, HeadlessWindow& window) {
  using P = BlockParam;
  Set(velmora, BlockParamIndex(0, P::kWaveform), 7);
  window.Advance(0.1);
  window.Click(*velmora.Graphics()->GetControlWithTag(4400));
  window.Advance(0.1);
  const float middle = static_cast<float>(velmora.Graphics()->Height()) / 2;
  for (const auto [x, y] : {std::pair{300.f, -150.f}, {420.f, 120.f}, {900.f, -60.f}}) {
    window.Click(x, middle + y);
    window.Advance(0.6);
  }
}

// Pedals side by side, a volume pedal, a reverb with its other knobs.
void Board(Velmora& velmora, HeadlessWindow& window) {
  velmora.SetFXStages({{1}, {8, 3}, {10}, {9}, {0}});
  for (const int slot : {1, 8, 9}) {
    Set(velmora, FXSendParamNumber(slot, 0), 1);
    Set(velmora, FXSendParamNumber(slot, 1), 0.4);
  }
  for (int block = 0; block < 8; ++block) Set(velmora, FXSendParamNumber(10, block), 1 - 0.1 * block);
  for (int param = 0; param < 10; ++param) {
    velmora.SetLink(LinkSource::Macro(param % 8), FXParamNumber(9, param), 0.3);
    Set(velmora, FXParamNumber(8, param % 6), 40);
  }
  Set(velmora, FXParamNumber(9, 10), 1);
  velmora.SetPedalSum(9, false);
  window.Click(*velmora.Graphics()->GetControlWithTag(28));
  window.Advance(1);
}

// One is on its way from the shelf.
void CarryPedal(Velmora& velmora, HeadlessWindow& window) {
  Board(velmora, window);
  const auto width = static_cast<float>(velmora.Graphics()->Width());
  const auto height = static_cast<float>(velmora.Graphics()->Height());
  window.Press(200, height - 170);
  for (int i = 0; i < 10; ++i) {
    window.MoveTo(200 + (width / 2 - 5 - 200) * static_cast<float>(i) / 9,
                  height - 170 - 45 * static_cast<float>(i));
    window.Advance(0.05);
  }
}

void Menu(Velmora& velmora, HeadlessWindow& window) {
  IControl& menu = ShownControl(*velmora.Graphics(), BlockParamIndex(0, BlockParam::kWaveform));
  window.Click(menu);
}

// The keyboard for fingers, in a scale, with a chord and two blocks that share the keys.
void BigKeys(Velmora& velmora, HeadlessWindow& window) {
  using P = BlockParam;
  for (const int block : {0, 1}) {
    Set(velmora, BlockParamIndex(block, P::kOscOn), 1);
    Set(velmora, BlockParamIndex(block, P::kSplitOn), 1);
    Set(velmora, BlockParamIndex(block, block == 0 ? P::kSplitHigh : P::kSplitLow), block == 0 ? 62 : 58);
  }
  velmora.SetScale(0, 1);
  velmora.SetRecordedChord({0, 4, 7}, true);
  window.Click(*velmora.Graphics()->GetControlWithTag(15));
  window.Advance(0.1);
  velmora.SendMidiMsgFromUI(IMidiMsg::NoteOn(60, 100));
  Sound(velmora, 0.5);
}

template <class T>
T& FindControl(IGraphics& g) {
  for (int i = 0; i < g.NControls(); ++i) {
    if (auto* control = dynamic_cast<T*>(g.GetControl(i))) return *control;
  }
  throw std::runtime_error("there is no such control");
}

// Workers take their time, which the window's clock doesn't know.
template <class Condition>
void WaitFor(Velmora& velmora, HeadlessWindow& window, const Condition& condition) {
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
    return height + 60 * std::sin(x / 90 + phase) + 34 * std::sin(x / 37 + 2 * phase) + 9 * std::sin(x / 11);
  };
  Surface picture(kWidth, kHeight);
  for (int y = 0; y < kHeight; ++y) {
    for (int x = 0; x < kWidth; ++x) {
      const double sky = static_cast<double>(y) / kHeight;
      double red = 30 + 240 * sky, green = 36 + 150 * sky * sky, blue = 90 + 30 * sky;
      if (std::hypot(x - 640, y - 250) < 66) red = 255, green = 240, blue = 190;
      if (y > ridge(x, 0.5, 330)) red = 74, green = 58, blue = 94;
      if (y > ridge(x, 2.2, 460)) red = 31, green = 42, blue = 44;
      const double branch = std::fmod(y, 40);
      if (y > 260 && y < 500 && (std::abs(x - 130) < 7 || std::abs(std::abs(x - 130) - 40 + branch) < 3))
        red = green = blue = 14;
      picture.Row(y)[x] = 0xFF000000u | static_cast<uint32_t>(std::min(red, 255.)) << 16 |
                          static_cast<uint32_t>(green) << 8 | static_cast<uint32_t>(blue);
    }
  }
  const std::string path = std::filesystem::path(std::getenv("VELMORA_DATA_ROOT")) / "Evening.png";
  picture.WritePNG(path);
  return path;
}

// A picture becomes a sound: a narrow range, some notes off, and a sound that is there already.
void EditPicture(Velmora& velmora, HeadlessWindow& window) {
  IGraphics& g = *velmora.Graphics();
  const IRECT display = FindControl<blocks::WaveformMenu>(g).GetRECT();
  g.OnDrop({Landscape()}, display.MidX() * g.DrawScale(), display.MidY() * g.DrawScale());
  auto& card = FindControl<editor::ImageSampleOverlay>(g);
  const auto click = [&](const IRECT& box) { window.Click(box.MidX(), box.B - 4); };
  WaitFor(velmora, window, [&] { return card.Shown().width > 0; });
  for (const int key : {1, 3, 6, 8, 10, 5}) click(card.Places().Key(key));
  for (const auto& [end, way] :
       {std::pair(editor::PictureSpot::kHighEnd, 0.5f), {editor::PictureSpot::kLowEnd, -0.7f}}) {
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
  std::vector<float> sound(kRate / kFps);
  for (int n = 0; n < kPictures; ++n) {
    const double turn = n * 0.08, cx = kWidth * (0.5 + 0.38 * std::sin(turn)),
                 cy = 230 - 90 * std::fabs(std::cos(3 * turn));
    for (int y = 0; y < kHeight; ++y) {
      for (int x = 0; x < kWidth; ++x) {
        const double light = std::hypot(x - cx, y - cy) < 42 ? 1 : y > 272 ? 0.12 : 0.25 + 0.4 * y / kHeight;
        uint8_t* pixel = &frame.pixels[size_t{4} * (size_t{kWidth} * y + x)];
        for (int c = 0; c < 3; ++c)
          pixel[c] =
              static_cast<uint8_t>(255 * light * (0.55 + 0.45 * std::cos(2.1 * (c + hue) + 0.004 * x)));
        pixel[3] = 255;
      }
    }
    for (size_t i = 0; i < sound.size(); ++i) {
      const double t = (n % 39 + static_cast<double>(i) / static_cast<double>(sound.size())) / kFps;
      sound[i] = static_cast<float>(0.7 * std::exp(-2.5 * t) * std::sin(2764 * t + 2 * std::sin(3900 * t)));
    }
    while (writer->AppendVideoFrame(frame, n, error) == AppendResult::NotReady) {
    }
    const auto length = static_cast<int>(sound.size());
    while (writer->AppendAudio(sound.data(), length, int64_t{n} * length, error) == AppendResult::NotReady) {
    }
  }
  writer->MarkVideoFinished(error);
  writer->MarkAudioFinished(error);
  if (!writer->Finish(error)) throw std::runtime_error(error);
  return path;
}

// The panel with the film of the first block, while a key is held.
editor::VideoSampleOverlay& ShowFilm(Velmora& velmora, HeadlessWindow& window) {
  IGraphics& g = *velmora.Graphics();
  const IRECT display = FindControl<blocks::WaveformMenu>(g).GetRECT();
  g.OnDrop({Film("Rolling", 0)}, display.MidX() * g.DrawScale(), display.MidY() * g.DrawScale());
  auto& panel = FindControl<editor::VideoSampleOverlay>(g);
  WaitFor(velmora, window, [&] { return !panel.IsHidden(); });
  velmora.SendMidiMsgFromUI(IMidiMsg::NoteOn(60, 100));
  Sound(velmora, 2);
  for (int i = 0; i < 100; ++i) {
    window.Advance(0.02);
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  }
  return panel;
}
void WatchFilm(Velmora& velmora, HeadlessWindow& window) {
  ShowFilm(velmora, window);
}
void RecordFilm(Velmora& velmora, HeadlessWindow& window) {
  const IRECT box = ShowFilm(velmora, window).GetRECT();
  window.Click(box.R - 98, box.T + 19);
  Sound(velmora, 3);
  velmora.OnIdle();
}
void ExportFilm(Velmora& velmora, HeadlessWindow& window) {
  RecordFilm(velmora, window);
  Sound(velmora, 9);
  velmora.OnIdle();
  Sound(velmora, 9);
  const IRECT box = FindControl<editor::VideoSampleOverlay>(*velmora.Graphics()).GetRECT();
  window.Click(box.R - 98, box.T + 19);
  std::this_thread::sleep_for(std::chrono::milliseconds(500));
}
void PreviewPicture(Velmora& velmora, HeadlessWindow& window) {
  EditPicture(velmora, window);
  auto& card = FindControl<editor::ImageSampleOverlay>(*velmora.Graphics());
  window.Click(card.Places().Of(editor::PictureSpot::kImport).MidX(),
               card.Places().Of(editor::PictureSpot::kImport).MidY());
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
    if (b % 2) velmora.Samples().LoadSampleFile(b, Film("Film " + std::to_string(b), b / 2));
  }
  window.Click(*velmora.Graphics()->GetControlWithTag(9957));
  window.Advance(0.1);
  auto& panel = FindControl<editor::VideoSampleOverlay>(*velmora.Graphics());
  panel.SetExpanded(true);
  for (const int note : {48, 55}) velmora.SendMidiMsgFromUI(IMidiMsg::NoteOn(note, 100));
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
  for (int i = 0; i < 540; ++i) {
    if (i % 60 == 0) {
      if (last) velmora.SendMidiMsgFromUI(IMidiMsg::NoteOff(last));
      last = 64 + i / 60 * 5 % 12;
      velmora.SendMidiMsgFromUI(IMidiMsg::NoteOn(last, 120));
    }
    Sound(velmora, 1. / 60);
    std::this_thread::sleep_for(std::chrono::milliseconds(4));  // for the one that draws it
    window.Advance(1. / 60);
  }
}
void Spectrum(Velmora& velmora, HeadlessWindow& window) {
  window.Click(*velmora.Graphics()->GetControlWithTag(26));
  window.Advance(0.05);
  Hear(velmora, window);
  const IRECT box = FindControl<editor::SpectralDisplayOverlay>(*velmora.Graphics()).PlotRect();
  window.MoveTo(box.MidX(), box.B - 0.4f * box.H());
}
// Wide and see-through.
void WideSpectrum(Velmora& velmora, HeadlessWindow& window) {
  velmora.ChangeSettings([](Settings& settings) { settings.spectralOpacity = 0.5f; });
  window.Click(*velmora.Graphics()->GetControlWithTag(26));
  const IRECT box = FindControl<editor::SpectralDisplayOverlay>(*velmora.Graphics()).GetRECT();
  window.Click(box.R - 89, box.T + 20);
  Hear(velmora, window);
}
void SpectrumSettings(Velmora& velmora, HeadlessWindow& window) {
  window.Click(*velmora.Graphics()->GetControlWithTag(26));
  const IRECT box = FindControl<editor::SpectralDisplayOverlay>(*velmora.Graphics()).GetRECT();
  window.Click(box.R - 55, box.T + 20);
  Hear(velmora, window);
}

}  // namespace

std::span<const Scene> Scenes() {
  static constexpr Scene kScenes[] = {{"rest", Rest},
                                      {"played", Play},
                                      {"routed", Route},
                                      {"zoomed", Zoom},
                                      {"menu", Menu},
                                      {"column", Column},
                                      {"big_keys", BigKeys},
                                      {"drawing", Draw},
                                      {"song", Arrange},
                                      {"notes", EditNotes},
                                      {"lanes", EditLanes},
                                      {"picture", EditPicture},
                                      {"film", WatchFilm},
                                      {"film_recording", RecordFilm},
                                      {"film_exporting", ExportFilm},
                                      {"picture_preview", PreviewPicture},
                                      {"video_synth", VideoSynth, 0},
                                      {"spectrum", Spectrum},
                                      {"wide_spectrum", WideSpectrum},
                                      {"spectrum_settings", SpectrumSettings},
                                      {"board", Board},
                                      {"pedal_carried", CarryPedal}};
  return kScenes;
}
