// How long the window takes for a frame while 16 voices sound in real time: bench_editor [links|column|
// routing|pedals|song|recording|help|media|films|cards] [SCALE...] With "links", a link is pulled through the
// window. With "column", it is the lower end of the blocks, where all LFOs and arpeggiators run. With
// "routing", blocks are dragged on their card. With "song", it is the arrangement of one that has 10,000
// clips; with "recording", keys and a knob go into one that has 20,000 notes. "cards" tells what each card's
// first frame takes. "media" and "films" are explained in media_bench.h.

#include <sched.h>
#include <sys/resource.h>
#include <time.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <functional>
#include <thread>
#include <utility>
#include <vector>

#include "blocks/canvas/scroll_control.h"
#include "blocks/layout/tables.h"
#include "blocks/layout/tags.h"
#include "controls/preset_display.h"
#include "editor/layout/window_places.h"
#include "editor/open_editor.h"
#include "editor/routing/osc_part.h"
#include "editor/routing/pedal_part.h"
#include "editor/routing/routing_matrix_overlay.h"
#include "editor/services/tags.h"
#include "editor/song/midi_seq_overlay.h"
#include "framework/graphics/headless_window.h"
#include "framework/graphics/menus/popup_menu_control.h"
#include "instrument/core/presets/preset_manager.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/core/velmora.h"
#include "instrument/links/link_model.h"
#include "instrument/sequencer/limits.h"
#include "instrument/synth/velmora_dsp.h"
#include "media_bench.h"

namespace {

using namespace iplug;
using namespace iplug::igraphics;
using editor::PluginScrollControl;
using Clock = std::chrono::steady_clock;

// Drives the real editor in a headless window and prints how long its frames take while a second
// thread pulls sound from the same instance. Run builds the instance, opens the editor, strikes
// two notes that stay held and hands over to the scenario that was asked for. A scenario brings
// the window into some state with clicks and wheel turns, then gives Measure an action to repeat
// frame by frame. Measure owns a Device for just that long, so the counts of late buffers belong
// to one measurement. Two Devices must not live at once, as both would process the same instance.
double MillisecondsSince(Clock::time_point start) {
  return std::chrono::duration<double, std::milli>(Clock::now() - start).count();
}

// Of this thread's work alone: others may keep the machine busy.
double CpuMilliseconds() {
  // The sound is made on the thread of Device, so its processor time does not show up here,
  // although both work on the same instance.
  timespec now{};
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
  return static_cast<double>(now.tv_sec) * 1e3 + static_cast<double>(now.tv_nsec) * 1e-6;
}

// Asks for the sound as a device does, before all other threads, and counts the buffers that came too late.
class Device {
 public:
  explicit Device(Velmora& velmora) : mThread([this, &velmora] { Run(velmora); }) {}
  // The flag has to fall before the join, or the loop would not end. It is looked at once per
  // buffer, so this waits for about one period of 5.3 ms.
  ~Device() {
    mRuns = false;
    mThread.join();
  }
  // Atomic because Measure and RunCards print them while the thread is still counting.
  std::atomic<int> buffers{0}, late{0};

 private:
  static constexpr int kFrames = 256, kRate = 48000;

  // Plays the part of a sound card: a buffer is processed, then the thread sleeps until that
  // buffer would be due.
  void Run(Velmora& velmora) {
    sched_param raised{};
    raised.sched_priority = 10;
    // The result is ignored on purpose: without the right to real-time scheduling the thread goes
    // on at normal priority, and more buffers may be late. The reset flag keeps threads that are
    // started from this one from inheriting the raised priority.
    sched_setscheduler(0, SCHED_RR | SCHED_RESET_ON_FORK, &raised);  // as far as the system grants it
    // One block for two inputs and two outputs, allocated before the loop so that no allocation
    // falls into the timed part. The inputs start as silence.
    std::vector<double> samples(4 * kFrames);
    double* in[] = {&samples[0], &samples[kFrames]};
    double* out[] = {&samples[2 * kFrames], &samples[3 * kFrames]};
    // 256 frames at 48,000 a second last 5,333,333 ns. The LL matters: the product of 256 billion
    // does not fit into 32 bits.
    const auto step = std::chrono::nanoseconds(1'000'000'000LL * kFrames / kRate);
    auto due = Clock::now() + step;
    while (mRuns) {
      velmora.AppProcess(in, out, kFrames);
      ++buffers;
      // After a late buffer the deadline starts again from now. Otherwise one long stall would
      // make the buffers after it late as well, and be counted many times.
      if (Clock::now() > due) {
        ++late;
        due = Clock::now();
      }
      std::this_thread::sleep_until(due);
      due += step;
    }
  }
  std::atomic<bool> mRuns{true};
  // Declared last, since members are initialised in this order: the counters and mRuns must be
  // ready before the thread starts to use them.
  std::thread mThread;
};

// Frames follow each other at 60 a second; only the time that they take is counted: on the clock, and of one
// core.
void Measure(const char* name, Velmora& velmora, int frames, const std::function<void(int frame)>& act) {
  HeadlessWindow& window = HeadlessWindow::Of(*velmora.Graphics());
  std::vector<double> times, work;
  // Lives until the function returns, so sound is processed during the action, the painting and
  // the pauses between frames.
  Device device(velmora);
  for (int i = 0; i < frames; ++i) {
    const auto start = Clock::now();
    const double cpu = CpuMilliseconds();
    const int shown = window.framesShown;
    // The action lies inside the timed span, so what a click or a wheel turn costs counts towards
    // its frame.
    act(i);
    // Every second frame, so the idle work runs at about 30 a second beside 60 frames.
    if (i % 2 == 0) velmora.IdleTick();
    window.Advance(1.0 / 60);
    // The counter rises only if a picture was shown. Frames without one are left out, so the
    // printed number of frames can be lower than the number asked for.
    if (window.framesShown != shown) {  // else nothing had changed
      times.push_back(MillisecondsSince(start));
      work.push_back(CpuMilliseconds() - cpu);
    }
    // Counted from the start of this frame. After a slow frame the next begins at once, and lost
    // time is not caught up.
    std::this_thread::sleep_until(start + std::chrono::microseconds(16667));
  }
  // A window that showed nothing still gets its line, with zeros; the indices below need at least
  // one entry.
  if (times.empty()) times.push_back(0), work.push_back(0);
  std::sort(times.begin(), times.end());
  // Sorted apart from the clock times, so the two medians or the two worst values need not come
  // from the same frame.
  std::sort(work.begin(), work.end());
  // With 240 frames the median is entry 120, the slowest 1 % entry 237 and the worst entry 239.
  // Below 100 frames the last two are the same entry.
  const size_t n = times.size();
  std::printf(
      "  %-28s %3zu frames: median %5.2f ms, slowest 1 %% %5.2f, worst %5.2f (of one core %5.2f, %5.2f, "
      "%5.2f); late buffers %d of %d\n",
      name, n, times[n / 2], times[n - 1 - n / 100], times[n - 1], work[n / 2], work[n - 1 - n / 100],
      work[n - 1], device.late.load(), device.buffers.load());
}

// Gives the first control with this parameter in the order of the window, or null if there is
// none.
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
  // The argument is the place within a track, not the number of the clip: clips are half a unit
  // long and follow each other without gaps.
  const auto clip = [](int i) {
    velmora_seq::Item item;
    item.start = static_cast<float>(i) * 0.5f;
    item.length = 0.5f;
    return item;
  };
  for (int i = 0; i < velmora_seq::kMaxItems; ++i) {
    // Dealt out to eight tracks in turn: clip 17 goes to track 1 and starts at 1.0, as the third
    // one there.
    velmora_seq::Item& item = song.tracks[i % 8].items.emplace_back(clip(i / 8));
    for (int n = 0; n < 4; ++n) {
      velmora_seq::Note& note = item.notes.emplace_back();
      // The fourth note ends at 0.36 + 0.1 = 0.46, still inside the clip of 0.5. Pitches stay
      // within 40 to 79.
      note.start = 0.12f * static_cast<float>(n);
      note.length = 0.1f;
      note.pitch = 40 + (i * 7 + n * 5) % 40;
    }
  }
  song.audioTracks.resize(3);
  // The clips alternate between audio tracks 1 and 2, 904 on each; track 0 stays empty. Their file
  // does not exist, so no samples are read from it.
  for (int i = 0; i < 1808; ++i)
    song.audioTracks[1 + i % 2].items.emplace_back(clip(i / 2)).samplePath = "/no/such/file.wav";
  return song;
}

void RunSong(Velmora& velmora) {
  IGraphics& g = *velmora.Graphics();
  HeadlessWindow& window = HeadlessWindow::Of(g);
  // The song goes in before the card is opened, so that the card has the clips from its first
  // frame on.
  velmora.Song().UpdateMidiSequencerProject(FullSong(), 0);
  window.Click(*g.GetControlWithTag(editor::Tag::kSong));
  window.Advance(0.5);
  const auto& song = *static_cast<editor::MidiSeqOverlay*>(g.GetControlWithTag(editor::Tag::kSongCard));
  const IRECT card = song.GetRECT();
  const float x = card.MidX(), y = card.T + 160;
  Measure("it rests", velmora, 120, [](int) {});
  velmora.Song().SetMidiSequencerTransport(true, 0);
  Measure("it plays", velmora, 240, [](int) {});
  velmora.Song().SetMidiSequencerTransport(false, 0);
  // Sixty frames one way and sixty back, twice over, so that the view does not run off in one
  // direction.
  Measure("zoom in and out", velmora, 240,
          [&](int i) { window.Wheel(x, y, i % 120 < 60 ? 0.5f : -0.5f, {.C = true}); });
  // Time is scrolled at another zoom: twenty steps are taken here, and twenty the other way
  // afterwards.
  for (int i = 0; i < 20; ++i) window.Wheel(x, y, 1, {.C = true});
  Measure("scroll time", velmora, 240,
          [&](int i) { window.Wheel(x, y, i % 120 < 60 ? -1.f : 1.f, {.S = true}); });
  for (int i = 0; i < 20; ++i) window.Wheel(x, y, -1, {.C = true});
  // The press starts below the clips. The pause of 0.4 s before the first move is what makes it a
  // held press.
  window.Press(x, y + 560);  // held, it draws a frame around clips
  window.Advance(0.4);
  Measure("frame all of them", velmora, 240, [&](int i) {
    // Runs between 0 and 1: at 0 the pointer is where it was pressed, at 1 it is 560 higher and
    // 200 from the left edge of the card. The frame thus grows and shrinks over the clips.
    const float way = std::fabs(std::sin(static_cast<float>(i) / 30));
    window.MoveTo(x - way * (x - card.L - 200), y + 560 - way * 560);
  });
  // The sine may stop anywhere, so the pointer is led to the far corner before the release. What
  // the frame holds then is what gets dragged next.
  window.MoveTo(card.L + 185, y - 20);
  window.Advance(0.1);
  window.Release();
  window.Press(x, y);
  Measure("drag them", velmora, 240, [&](int i) { window.MoveTo(x + 6 + static_cast<float>(i), y); });
  // Timed by itself, as the work of dropping the clips falls into the release and not into a frame
  // of the drag.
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
    // 25 clips on each of eight tracks, with a gap of one unit between them. The last starts at
    // 120 and ends at 124, within the length of 128. In a clip, note 99 ends at 3.96 + 0.03 =
    // 3.99, before the clip does.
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
  window.Click(*g.GetControlWithTag(editor::Tag::kSong));
  window.Advance(0.5);
  velmora.Song().SetMidiSequencerTransport(true, 0);
  Measure("it plays", velmora, 240, [](int) {});
  for (int b = 0; b < 8; ++b) velmora.Song().SetOscParamRecordActive(b, true);
  const int cutoff = BlockParamIndex(0, BlockParam::kCutoff);
  // Begin and end enclose the changes as when a hand holds the knob. The end comes before the
  // blocks are disarmed.
  velmora.BeginInformHostOfParamChangeFromUI(cutoff);
  Measure("keys and a knob are recorded", velmora, 900, [&](int i) {
    // A key lasts 12 frames and sounds for 8 of them: 50 goes down at frame 0 and up at frame 8,
    // 51 goes down at frame 12. The number does not change in between, so each note-off meets its
    // note-on, and the last one falls at frame 896 of 900.
    const int key = 50 + i / 12 % 20;
    if (i % 12 == 0) velmora.SendMidiMsgFromUI(IMidiMsg::NoteOn(key, 100));
    if (i % 12 == 8) velmora.SendMidiMsgFromUI(IMidiMsg::NoteOff(key));
    velmora.SendParameterValueFromUI(cutoff, 0.5 + 0.4 * std::sin(i * 0.05));
  });
  velmora.EndInformHostOfParamChangeFromUI(cutoff);
  for (int b = 0; b < 8; ++b) velmora.Song().SetOscParamRecordActive(b, false);
  window.Advance(1);
  auto& tools = static_cast<editor::MidiSeqOverlay*>(g.GetControlWithTag(editor::Tag::kSongCard))->Tools();
  // Found only now that the card is open and has been laid out; the row is that of track 0.
  const editor::RowPlace& row = *tools.places.Find(0);
  // Two clicks on the same spot open the notes of the clip. Time 1 lies in the first clip of track
  // 0, which reaches from 0 to 4.
  for (int i = 0; i < 2; ++i) window.Click(tools.model.view.time.XOf(1), (row.top + row.bottom) / 2);
  window.Advance(0.5);
  velmora.Song().SetMidiSequencerTransport(true, 0);
  Measure("notes while it plays", velmora, 120, [](int) {});
}

// Takes a plain value, such as a rate, and normalises it. It is sent twice since the two
// directions are separate: once as from the window to the plugin, once from the plugin to the
// controls, which would otherwise show the old value.
void Set(Velmora& velmora, int param, double value) {
  const double normalized = velmora.GetParam(param)->ToNormalized(value);
  velmora.SendParameterValueFromUI(param, normalized);
  velmora.SendParameterValueFromDelegate(param, normalized, true);
}

// All LFOs and arpeggiators run in sight.
void RunColumn(Velmora& velmora, PluginScrollControl& canvas) {
  using P = BlockParam;
  HeadlessWindow& window = HeadlessWindow::Of(*velmora.Graphics());
  for (int b = 0; b < 8; ++b) {
    Set(velmora, BlockParamIndex(b, P::kArpOn), 1);
    for (int lfo = 0; lfo < 4; ++lfo) {
      // From 0.7 up to 5.8 for LFO 3 of block 7. No two of the 32 rates are equal, so the LFOs do
      // not move in step.
      Set(velmora, BlockParamIndex(b, P::Lfo(lfo, P::kLfoRate)), 0.7 + 0.3 * b + lfo);
      // The four LFOs of a block go to four neighbouring parameters, beginning at the cutoff, so
      // that knobs move too.
      velmora.SetLink(LinkSource::Lfo(b, lfo), BlockParamIndex(b, P::kCutoff + lfo), 0.3);
    }
  }
  for (const int section : {2, 4}) {
    canvas.NavigateAndFocusSection(section);
    // A second of frames lets the scrolling come to rest, so that it is not measured along with
    // the section.
    window.Advance(1);
    Measure(section == 2 ? "LFOs run" : "arpeggiators run", velmora, 240, [](int) {});
  }
  Measure("scroll up and down", velmora, 240,
          [&](int i) { window.Wheel(400, 400, i % 60 < 30 ? 1.f : -1.f); });
  Measure("scroll to OSC 8 and back", velmora, 240, [&](int i) {
    // Frames 0 and 120 go to the last block, 60 and 180 back to the first; the frames between them
    // show the way there.
    if (i % 60 == 0) canvas.NavigateAndFocusOsc(i / 60 % 2 == 0 ? 7 : 0);
  });
}

// The ring is led through the window, and then explains what it rests on.
void RunHelp(Velmora& velmora) {
  IGraphics& g = *velmora.Graphics();
  HeadlessWindow& window = HeadlessWindow::Of(g);
  window.Click(*g.GetControlWithTag(editor::Tag::kHelp));
  window.Advance(0.1);
  window.Press(static_cast<float>(g.Width()) / 2, static_cast<float>(g.Height()) / 2);
  Measure("lead the ring", velmora, 240, [&](int i) {
    // The two periods differ, so the ring sweeps the area and does not trace one line. With 70 to
    // 1670 across and 77 to 1077 down it stays inside the window of 1740 by 1154.
    window.MoveTo(870 + 800 * std::sin(static_cast<float>(i) / 30),
                  577 + 500 * std::cos(static_cast<float>(i) / 17));
  });
  window.Release();
  Measure("the ring rests", velmora, 120, [](int) {});
  // The help is left first, so that the next click is meant for the settings button.
  window.Key(kVK_ESCAPE);
  window.Click(*g.GetControlWithTag(editor::Tag::kSettings));
  window.Advance(1);
  Measure("the settings rest", velmora, 120, [](int) {});
}

// A block is carried over the others.
void RunRouting(Velmora& velmora) {
  IGraphics& g = *velmora.Graphics();
  HeadlessWindow& window = HeadlessWindow::Of(g);
  for (int b = 1; b < 8; ++b) {
    Set(velmora, BlockParamIndex(b, BlockParam::kDFM), 1);
    // The shift comes after the division, so the value has one bit set, that of block (b - 1) / 2:
    // blocks 1 and 2 send to 0, 3 and 4 to 1, 5 and 6 to 2, and 7 to 3. This makes a tree with
    // many connections to draw.
    Set(velmora, BlockParamIndex(b, BlockParam::kSendTo), 1 << (b - 1) / 2);
  }
  auto& card = *static_cast<editor::RoutingMatrixOverlay*>(g.GetControlWithTag(editor::Tag::kRoutingCard));
  window.Click(*g.GetControlWithTag(blocks::BlockTag::kSendMenu));
  window.Advance(0.1);
  const auto& cells = g.GetPopupMenuControl()->Panels()[0].cells;
  // The card has no button of its own here: it is opened by the last entry of the send menu.
  window.Click(cells.back().rect.MidX(), cells.back().rect.MidY());
  window.Advance(0.5);
  Measure("the card rests", velmora, 120, [](int) {});
  const auto drag = [&](const char* name, const IRECT& box) {
    window.Press(box.MidX(), box.T + 10);
    Measure(name, velmora, 240, [&](int i) {
      const float way = std::sin(static_cast<float>(i) / 20);
      // The square keeps the vertical offset positive, so the block swings from side to side along
      // a curve below its start.
      window.MoveTo(box.MidX() + 300 * way, box.MidY() + 150 * way * way);
    });
    window.Release();
  };
  // Places are kept in the card's own coordinates and must be turned into those of the window
  // before the pointer can use them.
  drag("drag a block", card.OnWindow(static_cast<editor::OscPart&>(card.Part(0)).Places().cards[1].box));
  // Brings the pedals into view. Their place is asked for after the scrolling has ended, or the
  // press would miss the grip.
  window.Wheel(600, 600, -5);
  window.Advance(1);
  drag("drag a pedal", card.OnWindow(static_cast<editor::PedalPart&>(card.Part(1)).Places().rows[0].Grip()));
  Measure("scroll the card", velmora, 240, [&](int i) { window.Wheel(600, 600, i % 60 < 30 ? -1.f : 1.f); });
}

// 5,000 presets beside the one that plays. Every second frame opens their names, the other closes them.
void OpenBrowser(Velmora& velmora) {
  velmora.Presets().SavePreset("Mine");
  // The path is known only once a preset has been saved, which is why "Mine" comes first. The
  // folder lies under the temporary data root that main removes.
  const std::filesystem::path folder =
      std::filesystem::path(velmora.Presets().GetCurrentPresetPath()).parent_path();
  // Files with a single character are enough, as it is the names that fill the list.
  for (int i = 0; i < 5000; ++i) std::ofstream(folder / ("Preset " + std::to_string(i) + ".fxp")) << "-";
  velmora.Presets().ScanPresets();
  IGraphics& g = *velmora.Graphics();
  HeadlessWindow& window = HeadlessWindow::Of(g);
  IRECT display;
  for (int i = 0; i < g.NControls(); ++i)
    if (g.GetControl(i)->IsKind(&controls::PresetDisplay::kKind)) display = g.GetControl(i)->GetRECT();
  Measure("open the browser, or close it", velmora, 40, [&](int i) {
    if (i % 2 == 0) {
      window.Press(display.L + 20, display.MidY());
    } else {
      // A press beside the display, near the top edge, closes the list again.
      window.Press(display.L - 20, 5);
    }
    window.Release();
  });
}

// All pedals that there are, in stages of two.
void RunPedals(Velmora& velmora) {
  IGraphics& g = *velmora.Graphics();
  HeadlessWindow& window = HeadlessWindow::Of(g);
  // The same button opens and closes the board, so the calls must alternate; the second of frames
  // lets it arrive.
  const auto switchBoard = [&] {
    window.Click(*g.GetControlWithTag(editor::Tag::kEffects));
    window.Advance(1);
  };
  const auto carry = [&](const char* name) {
    window.Press(200, 985);  // from the shelf
    Measure(name, velmora, 240, [&](int i) {
      window.MoveTo(870 + 700 * std::sin(static_cast<float>(i) / 30),
                    500 + 300 * std::cos(static_cast<float>(i) / 17));
    });
    // Brought back to the shelf before it is let go, so that carrying does not leave the pedal
    // somewhere on the board.
    window.MoveTo(200, 985);
    window.Release();
    window.Advance(1);
  };
  switchBoard();
  Measure("the board rests", velmora, 120, [](int) {});
  carry("carry one of five");
  switchBoard();
  FXStages all(42);
  // Slots 0 and 1 form stage 0, and so on up to slots 82 and 83 in stage 41.
  for (int slot = 0; slot < 84; ++slot) all[static_cast<size_t>(slot / 2)].push_back(slot);
  velmora.SetFXStages(all);
  const auto start = Clock::now();
  // The board was closed before the stages were set, so this time covers building and showing all
  // of them at once.
  switchBoard();
  std::printf("  84 pedals are there after %.1f ms, with a second of frames\n", MillisecondsSince(start));
  carry("carry one among 84");
  Measure("scroll past them", velmora, 240,
          [&](int i) { window.Wheel(800, 500, i % 120 < 60 ? -1.f : 1.f, {.S = true}); });
}

// A link is pulled through the window while its source moves 25 others, and a third of the knobs are moving.
void RunLinks(Velmora& velmora) {
  IGraphics& g = *velmora.Graphics();
  HeadlessWindow& window = HeadlessWindow::Of(g);
  int knobs = 0, lines = 0;
  for (int i = 0; i < g.NControls(); ++i) {
    const int param = g.GetControl(i)->GetParamIdx();
    // Controls that are hidden, have no parameter or cannot take a link are passed over and not
    // counted.
    if (g.GetControl(i)->IsHidden() || param < 0 || !velmora.Links().CanLink(LinkSource::Macro(0), param))
      continue;
    // Counts the knobs that can be linked. The third gets LFO 1 of its block, the sixth LFO 2, the
    // twelfth LFO 0. A parameter outside the blocks has a negative block number and falls back to
    // block 0.
    if (++knobs % 3 == 0)
      velmora.SetLink(LinkSource::Lfo(std::max(kVelmoraParams.PlaceOf(param).block, 0), knobs / 3 % 4), param,
                      0.5);
    // The count of lines rises only at every fourth knob, since the left side is checked first; it
    // stops linking after 25. Knob 12 gets both kinds of link.
    if (knobs % 4 == 0 && lines++ < 25) velmora.SetLink(LinkSource::Macro(0), param, 0.5);
  }
  window.Advance(1);
  Measure("a third of the knobs move", velmora, 240, [](int) {});
  const IRECT handle = g.GetControlWithTag(editor::Tag::kMacroLink)->GetRECT();
  // Resting on the handle is enough to show the lines, so this is measured before the press.
  window.MoveTo(handle.MidX(), handle.MidY());
  Measure("25 lines are shown", velmora, 240, [](int) {});
  window.Press(handle.MidX(), handle.MidY());
  Measure("a link is pulled", velmora, 480, [&](int i) {
    window.MoveTo(870 + 600 * std::sin(static_cast<float>(i) / 30),
                  560 + 300 * std::cos(static_cast<float>(i) / 17));
  });
  window.Release();
}

// What a hand waits for that has opened a card.
void RunCards(Velmora& velmora) {
  IGraphics& g = *velmora.Graphics();
  HeadlessWindow& window = HeadlessWindow::Of(g);
  const auto open = [&](const char* name, int tag) {
    std::vector<double> times;
    Device device(velmora);
    // Twenty clicks on a button that toggles: the even ones open the card and are timed, the odd
    // ones close it. That gives ten times and leaves the card closed for the next one.
    for (int i = 0; i < 20; ++i) {
      const IControl& button = *g.GetControlWithTag(tag);
      if (button.IsHidden()) return std::printf("  %-12s has no button here\n", name);
      const auto start = Clock::now();
      window.Click(button);
      window.Advance(1.0 / 60);
      if (i % 2 == 0) times.push_back(MillisecondsSince(start));
      // Lets the card finish moving, and gives the sound thread about a quarter of a second of
      // real time in which buffers can be late.
      for (int frame = 0; frame < 20; ++frame) {
        velmora.IdleTick();
        window.Advance(1.0 / 60);
        std::this_thread::sleep_for(std::chrono::milliseconds(12));
      }
    }
    // Read before the sorting, as the first opening may have to build what later ones find ready.
    const double first = times.front();
    std::sort(times.begin(), times.end());
    return std::printf(
        "  %-12s the very first frame %5.2f ms, later ones %5.2f, worst %5.2f; late buffers %d of %d\n", name,
        first, times[times.size() / 2], times.back(), device.late.load(), device.buffers.load());
  };
  open("settings", editor::Tag::kSettings);
  open("spectrum", editor::Tag::kSpectral);
  open("pedals", editor::Tag::kEffects);
  open("big keys", editor::Tag::kBigKeys);
  open("films", editor::Tag::kVideoSynth);
  open("song", editor::Tag::kSong);
  open("all links", editor::Tag::kLinkMatrix);
  open("top panel", editor::Tag::kMode);
  // These have buttons where the panels have no room for what they show.
  while (g.GetControlWithTag(editor::Tag::kMacrosCard)->IsHidden()) {
    // Clicks through the modes of the top panel until the one is reached in which the macros have
    // a button.
    window.Click(*g.GetControlWithTag(editor::Tag::kMode));
    window.Advance(1);
  }
  open("macros", editor::Tag::kMacrosCard);
  // Last, because the narrower window changes the layout for whatever would follow.
  g.Resize(900, 1154, g.DrawScale());
  window.Advance(1);
  open("more links", editor::Tag::kMoreLinks);
}

// Canvas is what runs without a word on the command line; the others take its place and skip the
// memory line.
enum class Show {
  kCanvas,
  kLinks,
  kColumn,
  kRouting,
  kPedals,
  kSong,
  kRecording,
  kHelp,
  kMedia,
  kFilms,
  kCards
};

void Run(float scale, Show show) {
  const auto start = Clock::now();
  Velmora velmora{InstanceInfo{}};
  editor::InstallEditor(velmora, [scale](Plugin* plugin) {
    return HeadlessWindow::MakeGraphics(plugin, {1740, 1154, scale, "resources"});
  });
  velmora.OpenWindow(nullptr);
  std::printf("scale %.2f: first picture after %.0f ms\n", static_cast<double>(scale),
              MillisecondsSince(start));

  // Rate and block size must match kRate and kFrames of Device, and be set before the first Device
  // runs.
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
    // Notes are taken in while buffers are processed, so a Device has to run around them; 50 ms
    // are about nine buffers.
    Device device(velmora);
    wait();
    // Keys 48 and 55 on eight blocks make the 16 voices. They are not released, so they sound on
    // in each later measurement.
    for (int i = 0; i < 2; ++i) velmora.SendMidiMsgFromUI(IMidiMsg::NoteOn(48 + 7 * i, 100));  // for 8 blocks
    wait();
  }
  int sounding = 0;
  // Counted after the Device has gone, so no other thread changes the notes meanwhile.
  for (int b = 0; b < 8; ++b) sounding += static_cast<int>(velmora.Block(b).HeldNotes().count());

  auto& canvas = *static_cast<PluginScrollControl*>(g.GetControlWithTag(PluginScrollControl::kTag));
  window.Advance(1);
  std::printf("  %d voices, %d controls\n", sounding, g.NControls());
  if (show != Show::kCanvas) {
    if (show == Show::kLinks) RunLinks(velmora);
    if (show == Show::kColumn) RunColumn(velmora, canvas);
    if (show == Show::kRouting) RunRouting(velmora);
    if (show == Show::kPedals) RunPedals(velmora);
    if (show == Show::kSong) RunSong(velmora);
    if (show == Show::kRecording) RunRecording(velmora);
    if (show == Show::kHelp) RunHelp(velmora);
    if (show == Show::kMedia) RunMedia(velmora, Measure);
    if (show == Show::kFilms) RunFilms(velmora, Measure);
    if (show == Show::kCards) RunCards(velmora);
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
  // Pressed 48 below the top of the control, on the knob itself; the turn then swings 150 up and
  // down from there.
  window.Press(cut.MidX(), cut.T + 48);
  Measure("turn Cut, a third modulated", velmora, 240,
          [&](int i) { window.MoveTo(cut.MidX(), cut.T + 48 + 150 * std::sin(static_cast<float>(i) / 20)); });
  window.Release();
  Measure("scroll, a third modulated", velmora, 240, [&](int i) {
    if (i % 60 == 0) canvas.NavigateAndFocusOsc(i / 60 % 2 == 0 ? 7 : 0);
  });
  OpenBrowser(velmora);
  velmora.CloseWindow();
  // Linux gives the peak of the whole process in kilobytes. With several scales, a later line
  // therefore includes what an earlier scale needed.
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
    if (word == "links") {
      show = Show::kLinks;
    } else if (word == "column") {
      show = Show::kColumn;
    } else if (word == "routing") {
      show = Show::kRouting;
    } else if (word == "song") {
      show = Show::kSong;
    } else if (word == "recording") {
      show = Show::kRecording;
    } else if (word == "help") {
      show = Show::kHelp;
    } else if (word == "pedals") {
      show = Show::kPedals;
    } else if (word == "media") {
      show = Show::kMedia;
    } else if (word == "films") {
      show = Show::kFilms;
    } else if (word == "cards") {
      show = Show::kCards;
    } else {
      // Any word that names no scenario is read as a scale. Of several scenarios the last one
      // counts, and it runs at every scale given.
      scales.push_back(std::strtof(argv[i], nullptr));
    }
  }
  if (scales.empty()) scales = {1, 1.5f};
  for (const float scale : scales) {  // each with a sound of its own
    std::string folder = (std::filesystem::temp_directory_path() / "velmora-bench-XXXXXX").string();
    // mkdtemp writes the real name over the six X in place, so folder can be used for the removal
    // below. The variable must be set before Run creates the instance.
    setenv("VELMORA_DATA_ROOT", mkdtemp(folder.data()), 1);
    Run(scale, show);
    std::filesystem::remove_all(folder);
  }
}
