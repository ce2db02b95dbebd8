#include "editor/song/song_arrivals.h"

#include <algorithm>

#include "instrument/sequencer/arrivals.h"
#include "instrument/sequencer/limits.h"

namespace editor {

using namespace velmora_seq;

namespace {

enum class Others { kNone, kPlayAlong, kGo };

std::vector<int> RowsOf(const Arrival& arrival, const Project& song, const Stage& stage, bool spares) {
  return arrival.rows.empty() ? FindRows(song, stage, arrival.homes, spares) : arrival.rows;
}

void Land(SongModel& model, SongTransport& transport, const Arrival& arrival, Others others) {
  SongServices& services = model.Services();
  model.Settle();
  Stage stage = model.PlayedOn();
  const bool goes = others == Others::kGo;
  const int asleep = goes ? BlocksToSleep(model.Song(), stage) : 0;
  stage.on &= ~asleep;
  const std::vector<int> rows = RowsOf(arrival, model.Song(), stage, others == Others::kPlayAlong);
  if (!rows.empty() && std::none_of(rows.begin(), rows.end(), [](int its) { return its != 0; }))
    return services.Tell("All oscillators have notes already: there is no free row.");

  const bool isEmpty = goes || !HasClips(model.Song());
  const auto put = [&](Project& song) {
    if (goes) EmptySong(song);
    const std::string_view reason = arrival.put(song, rows, goes);
    return reason.empty() ? WhyUnfit(song) : reason;
  };
  Project song = model.Song();
  if (const std::string_view reason = put(song); !reason.empty()) return services.Tell(reason);
  ClipSet before;
  ForEachClip(model.Song(), [&](int, const Item& clip) { before.insert(clip.identity); });
  services.RecordCopyAction([&] {
    if (arrival.timing.always || isEmpty) {
      services.SetMidiSeqTempo(arrival.timing.tempo);
      services.SetMidiSeqTimeSignature(arrival.timing.meterNum, arrival.timing.meterDen);
    }
    if (asleep != 0) services.SwitchBlocksOff(asleep);
    SongEdit edit(model);
    if (!put(edit.song).empty()) edit.Cancel();
  });
  std::vector<uint32_t> taken;
  ForEachClip(model.Song(), [&](int, const Item& clip) {
    if (!before.contains(clip.identity)) taken.push_back(clip.identity);
  });
  if (!model.Song().HasLoop()) transport.LeaveRegions();
  arrival.then(std::move(taken));
  model.Touch();
}

}  // namespace

void Receive(SongModel& model, SongTransport& transport, Arrival arrival) {
  model.endHand();                                                      // a step of its own
  if (model.IsRecording() && !transport.IsPlaying()) transport.Stop();  // no bar is counted in any more
  model.Settle();
  const Stage stage = model.PlayedOn();
  const bool isByHand = arrival.isByHand || (arrival.rows.empty() && stage.chosen != 0);
  const auto othersThan = [&](bool spares) {
    return OthersThan(model.Song(), stage, RowsOf(arrival, model.Song(), stage, spares));
  };
  if (isByHand || othersThan(false) == 0) return Land(model, transport, arrival, Others::kNone);
  const int others = othersThan(true);
  const bool isOne = (others & (others - 1)) == 0;
  model.ask(NameRows(others) + (isOne ? " still has notes. Should it play along?"
                                      : " still have notes. Should they play along?"),
            [&model, &transport, arrival = std::move(arrival)](bool yes) {
              Land(model, transport, arrival, yes ? Others::kPlayAlong : Others::kGo);
            });
}

}  // namespace editor
