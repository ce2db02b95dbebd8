#include "editor/song/song_arrivals.h"

#include <algorithm>

#include "instrument/sequencer/limits.h"

namespace editor {

using namespace velmora_seq;

namespace {

enum class Others { kNone, kPlayAlong, kGo };

// Renders of an old piece, for instance. The first track is only heard by sidechains.
bool HasSounds(const Project& song, const SongServices& services) {
  return std::any_of(song.audioTracks.begin() + (services.HasListeningBlock() ? 0 : 1),
                     song.audioTracks.end(),
                     [](const AudioTrack& track) { return !track.muted && !track.items.empty(); });
}

// Clips that somebody has tapped into an empty song, but not filled, are nothing to keep.
void DropEmptyClips(Project& song) {
  bool hasMusic = false;
  ForEachClip(song,
              [&](int, const Item& clip) { hasMusic |= !clip.notes.empty() || !clip.samplePath.empty(); });
  for (int row = 0; row < CountRows(song) && !hasMusic; ++row) ClipsOf(song, row).clear();
}

void Land(SongModel& model, SongTransport& transport, const Arrival& arrival, Others others) {
  SongServices& services = model.Services();
  model.Settle();
  Stage stage = model.PlayedOn(arrival.tunes);
  const bool goes = others == Others::kGo, stay = others == Others::kPlayAlong;
  const int asleep = goes ? BlocksToSleep(model.Song(), stage) : 0;
  stage.on &= ~asleep;
  Project song = model.Song();
  if (goes) EmptySong(song);
  DropEmptyClips(song);
  const std::vector<int> rows =
      arrival.rows.empty() ? FindRows(song, stage, arrival.tunes, stay) : arrival.rows;
  if (!rows.empty() && std::none_of(rows.begin(), rows.end(), [](int its) { return its != 0; }))
    return services.Tell(stay ? "All oscillators have notes already: there is no free row."
                              : "No oscillator plays these keys.");

  const bool isAlone =
      arrival.Replaces() ? OthersThan(song, stage, rows) == 0 && !HasSounds(song, services) : !HasClips(song);
  const auto put = [&](Project& song) {
    const std::string_view reason = arrival.put(song, rows, goes);
    return reason.empty() ? WhyUnfit(song) : reason;
  };
  if (const std::string_view reason = put(song); !reason.empty()) return services.Tell(reason);
  ClipSet before;
  ForEachClip(model.Song(), [&](int, const Item& clip) { before.insert(clip.identity); });
  services.RecordCopyAction([&] {
    if (isAlone) {
      services.SetMidiSeqTempo(arrival.timing.tempo);
      services.SetMidiSeqTimeSignature(arrival.timing.meterNum, arrival.timing.meterDen);
    }
    if (asleep != 0) services.SwitchBlocksOff(asleep);
    SongEdit edit(model);
    if (goes) EmptySong(edit.song);
    DropEmptyClips(edit.song);
    if (!put(edit.song).empty()) return edit.Cancel();
    LinkTunes(edit.song, rows, before);
  });
  std::vector<uint32_t> taken;
  ForEachClip(model.Song(), [&](int, const Item& clip) {
    if (!before.contains(clip.identity)) taken.push_back(clip.identity);
  });
  if (!model.Song().HasLoop()) transport.LeaveRegions();
  model.HasArrived();
  arrival.then(std::move(taken));
  if (model.HasChosenTracks()) model.ArmChosenTracks();  // the keys go where it lies
  model.Touch();
}

std::string QuestionAbout(int others) {
  if (others == 0) return "The audio tracks still have sounds. Should they play along?";
  const bool isOne = (others & (others - 1)) == 0;
  return NameRows(others) +
         (isOne ? " still has notes. Should it play along?" : " still have notes. Should they play along?");
}

}  // namespace

void Receive(SongModel& model, SongTransport& transport, Arrival arrival) {
  model.endHand();                                                      // a step of its own
  if (model.IsRecording() && !transport.IsPlaying()) transport.Stop();  // no bar is counted in any more
  model.Settle();
  const Stage stage = model.PlayedOn(arrival.tunes);
  const bool isByHand = arrival.isByHand || (arrival.rows.empty() && stage.chosen != 0);
  const int others = arrival.rows.empty()
                         ? OthersThan(model.Song(), stage, arrival.tunes, arrival.from, arrival.to)
                         : OthersThan(model.Song(), stage, arrival.rows);
  if (isByHand || !(others != 0 || (arrival.Replaces() && HasSounds(model.Song(), model.Services()))))
    return Land(model, transport, arrival, Others::kNone);
  model.ask(QuestionAbout(others), [&model, &transport, others, arrival = std::move(arrival)](bool yes) {
    const Others stay = others != 0 ? Others::kPlayAlong : Others::kNone;
    Land(model, transport, arrival, yes ? stay : Others::kGo);
  });
}

}  // namespace editor
