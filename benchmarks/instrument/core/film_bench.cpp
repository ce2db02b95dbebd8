/*
 * Builds one instrument and one song, renders the song to a film file twice and prints how fast
 * each render ran. Both passes share the instrument, so the second keeps the notes and changes
 * only four blocks. A render reports its end through a callback, and the code waits for that
 * before it goes on.
 */
#include "instrument/core/film_bench.h"

#include <cstdio>
#include <ctime>
#include <future>

#include "instrument/core/song/song_desk.h"
#include "instrument/core/state/sample_desk.h"
#include "instrument/core/velmora.h"
#include "instrument/media/full_film.h"
#include "instrument/sequencer/project.h"
#include "support/measure.h"

// Twenty seconds of a song with eight traces, then with films in four of the fields.
void BenchmarkFilms(const std::string& folder) {
  constexpr double kSeconds = 20;
  const auto velmora = MakePlug({});
  velmora->SetSampleRate(48000);
  velmora->OnReset();
  const auto set = [&](int block, int param, double value) {
    iplug::IParam& knob = *velmora->GetParam(BlockParamIndex(block, param));
    velmora->SendParameterValueFromUI(BlockParamIndex(block, param), knob.ToNormalized(value));
  };
  velmora_seq::Project song;
  // In beats: 40 of them last 20 seconds at 120 a minute, and the printed ratios rest on that.
  song.length = 2 * kSeconds;
  for (int b = 0; b < kNumBlocks; ++b) {
    set(b, BlockParam::kOscOn, 1);
    set(b, BlockParam::kWaveform, b);
    auto& clip = song.tracks[b].items.emplace_back();
    clip.length = song.length;
    for (int i = 0; i < song.length; ++i) {
      auto& note = clip.notes.emplace_back();
      note.start = static_cast<float>(i);
      note.length = 0.8f;
      // Steps of seven folded into one octave above the block's own root: block 1, note 2 gives 45
      // + 14 % 12 = 47.
      note.pitch = 40 + 5 * b + i * 7 % 12;
    }
  }
  velmora->Song().UpdateMidiSequencerProject(song, 0);
  const std::string film = MakeFullFilm(folder + "/film.mp4");
  for (const bool withFilms : {false, true}) {
    for (int b = 0; withFilms && b < 4; ++b) {
      velmora->Samples().LoadSampleFile(b, film);
      set(b, BlockParam::kWaveform, 10);
    }
    const std::string target = folder + (withFilms ? "/films.mp4" : "/traces.mp4");
    std::promise<bool> done;
    // Elapsed time gives the speed, processor time the effort: 4 s elapsed are 5 times real time,
    // and 30 s of work are 1.5 s for each second of film.
    const double start = SteadySeconds();
    const std::clock_t work = std::clock();  // of all threads
    velmora->StartOfflineRender(
        0, song.length, target, nullptr, [&](bool complete) { done.set_value(complete); }, true);
    // Blocks until the callback has run. It holds a reference to the promise, which must not go
    // out of scope before that.
    const bool complete = done.get_future().get();
    std::printf("a song as film, %s: %5.1f times real time, %.2f s of one core for a second%s\n",
                withFilms ? "four films  " : "eight traces", kSeconds / (SteadySeconds() - start),
                static_cast<double>(std::clock() - work) / CLOCKS_PER_SEC / kSeconds,
                complete ? "" : " (it failed)");
  }
}
