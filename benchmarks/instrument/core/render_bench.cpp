/*
 * Times offline renders to a WAV file, and compares the loop inside such a render with calling
 * ProcessBlock directly. Song builds the chords, Render writes them through the instrument and
 * waits for the end, and PlayBare plays the same song without writing anything. All of them use
 * one instrument, whose song is replaced between the two parts.
 */
#include "instrument/core/render_bench.h"
#include "instrument/core/song/song_desk.h"

#include <cstdio>
#include <cstdlib>
#include <future>

#include "instrument/core/velmora.h"
#include "instrument/sequencer/project.h"
#include "support/measure.h"

namespace {

constexpr double kRate = 48000;

// A chord in every bar, on some of the blocks.
velmora_seq::Project Song(float beats, int blocks) {
  velmora_seq::Project song;
  song.length = beats;
  for (int b = 0; b < blocks; ++b) {
    // One item for each bar of four beats: 240 beats give 60 items on a track, each with four
    // notes.
    for (float beat = 0; beat < beats; beat += 4) {
      auto& item = song.tracks[b].items.emplace_back();
      item.start = beat;
      item.length = 4;
      for (const int key : {48, 55, 64, 71}) {
        auto& note = item.notes.emplace_back();
        // A little short of the bar, so each chord is released before the next one strikes the
        // same keys.
        note.length = 3.9f;
        note.pitch = key;
      }
    }
  }
  return song;
}

struct RenderTimes {
  // The high start values lose to the first real run when minima are taken.
  double all = 1e9, loop = 1e9;  // seconds; the loop is what plays the song
};
RenderTimes Render(Velmora& velmora, float beats) {
  const double start = SteadySeconds();
  double first = 0, last = 0;
  // Notes the first and the last report. The time between them leaves out what the render does
  // before its first report and after its last.
  const auto progress = [&](float) {
    last = SteadySeconds();
    if (first == 0) first = last;
  };
  std::promise<bool> done;
  velmora.StartOfflineRender(
      0, beats, std::string(std::getenv("VELMORA_DATA_ROOT")) + "/song.wav", progress,
      [&](bool complete) { done.set_value(complete); }, false);
  // Waiting here also makes first and last final before they are read below.
  if (!done.get_future().get()) std::printf("The render failed.\n");
  return {SteadySeconds() - start, last - first};
}

double PlayBare(Velmora& velmora, double seconds) {
  std::vector<double> left(512), right(512);
  double* outputs[2] = {left.data(), right.data()};
  // Lives until the function returns, so it covers each block played.
  const Velmora::RenderAlone alone(velmora);
  velmora.Song().SetMidiSequencerTransport(true, 0);
  const double start = SteadySeconds();
  // A buffer of 512 frames lasts 10.67 ms, so 120 seconds take about 11,250 of them.
  for (double played = 0; played < seconds; played += 512 / kRate)
    velmora.ProcessBlock(nullptr, outputs, 512);
  return SteadySeconds() - start;
}

}  // namespace

// An hour, then a song on eight blocks against the engine alone.
void BenchmarkRender() {
  const auto velmora = MakePlug({});
  velmora->SetSampleRate(kRate);
  velmora->OnReset();
  const auto set = [&](int block, int param, double value) {
    iplug::IParam& knob = *velmora->GetParam(BlockParamIndex(block, param));
    velmora->SendParameterValueFromUI(BlockParamIndex(block, param), knob.ToNormalized(value));
  };
  for (int b = 0; b < kNumBlocks; ++b) {
    set(b, BlockParam::kOscOn, 1);
    set(b, BlockParam::kWaveform, 2);
    set(b, BlockParam::kUnison, 5);
    set(b, BlockParam::kFilterType, 1);
  }
  velmora_seq::Project slow = Song(512, 1);
  slow.tempo = 20;
  velmora->Song().UpdateMidiSequencerProject(slow, 0);
  TakePeakMegabytes();
  const double before = TakePeakMegabytes();
  // 1200 beats at 20 a minute are 60 minutes.
  const double seconds = Render(*velmora, 1200).all;
  std::printf("\nrender an hour:         %8.2f s, %.0f MB more memory\n", seconds,
              TakePeakMegabytes() - before);

  // 240 beats are the two minutes at 120 a minute, the same stretch that PlayBare plays as 120
  // seconds.
  velmora->Song().UpdateMidiSequencerProject(Song(240, kNumBlocks), 0);
  double bare = 1e9;
  RenderTimes rendered;
  for (int run = 0; run < 5; ++run) {
    const RenderTimes times = Render(*velmora, 240);
    // Each minimum stands alone, so the two may come from different runs.
    rendered = {std::min(rendered.all, times.all), std::min(rendered.loop, times.loop)};
    bare = std::min(bare, PlayBare(*velmora, 120));
  }
  // A loop of 5.5 s against 5 s for the bare engine would print 10 %.
  std::printf("render two minutes:     %8.2f s, %.0f times real time; its loop adds %.1f %% to the engine\n",
              rendered.all, 120 / rendered.all, 100 * (rendered.loop / bare - 1));
}
