#include "editor/song/song_arrivals.h"

#include <algorithm>

#include "instrument/sequencer/limits.h"

namespace editor {

using namespace velmora_seq;

namespace {

enum class Others { kStay, kPlayAlong, kGo };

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

// Whoever was shown rows doesn't mean those any more that he had chosen in the song.
Stage StageFor(const SongModel& model, const Arrival& arrival) {
  return model.PlayedOn(arrival.rows.empty() ? arrival.tunes : std::vector<Tune>{});
}

// The rows whose music goes unasked: all when the song makes way. Whoever has chosen rows loses no others,
// and there only what a file or the factory has left.
int RowsOfFormerFile(const SongModel& model, const Stage& stage, const Arrival& arrival) {
  const Project& song = model.Song();
  if (!arrival.isFile) return 0;
  const int all = MakesWay(model, stage) ? RowsWithNotes(song) : 0;
  if (!arrival.isByHand) return all;
  const int chosen = arrival.rows.empty() ? stage.chosen : UnionOf(arrival.rows);
  return (all | model.fromFiles.RowsOf(song)) & model.RelatedTracks(chosen);
}

std::vector<int> RowsFor(const Project& song, const Stage& stage, const Arrival& arrival, bool stay) {
  std::vector<int> rows = arrival.rows.empty() ? FindRows(song, stage, arrival.tunes) : arrival.rows;
  if (!arrival.isFile) return stay ? FindRows(song, stage, arrival.tunes, true) : rows;
  // Notes of a sleeping block stay silent.
  const bool wakesOthers = !arrival.isByHand && (UnionOf(rows) & RowsWithNotes(song)) != 0;
  return stay || wakesOthers ? FindRowsOrLieOver(song, stage, arrival.tunes) : rows;
}

void Land(SongModel& model, SongTransport& transport, const Arrival& arrival, Others others) {
  SongServices& services = model.Services();
  model.Settle();
  Stage stage = StageFor(model, arrival);
  const Project old = model.Song();
  const int former = others == Others::kStay ? RowsOfFormerFile(model, stage, arrival) : 0;
  const std::optional<int> next = former != 0 ? MakesWay(model, stage) : std::nullopt;
  const bool isNext = next && former == RowsWithNotes(old);
  const bool goes = others == Others::kGo || isNext, stay = others == Others::kPlayAlong;
  const int asleep = isNext ? *next : goes ? BlocksToSleep(old, stage) : 0;
  if (next && !goes) model.fromFiles.Remember(old, {}, *next);  // its other rows may be chosen next
  stage.on &= ~asleep;
  const auto makeRoom = [&](Project& song) {
    if (goes) EmptySong(song);
    for (int row = 0; row < kOscTracks; ++row)
      if (former >> row & 1) song.tracks[row].items.clear();
    DropEmptyClips(song);
  };
  Project song = old;
  makeRoom(song);
  const std::vector<int> rows = RowsFor(song, stage, arrival, stay);
  const bool hasRoom = rows.empty() || UnionOf(rows) != 0;
  if (!hasRoom && stay) return services.Tell("All oscillators have notes already: there is no free row.");
  // Whoever has chosen rows in the dialog may want the notes there all the same.
  if (!hasRoom || (arrival.isFile && !arrival.isByHand && !AreHeard(stage, rows, arrival.tunes)))
    return services.Tell("No oscillator plays these keys. Look at SPLIT and at the notes under MIDI.");

  const bool isAlone = !HasClips(song) && !model.IsRecording();  // somebody may sing to its tempo
  const auto put = [&](Project& song) {
    const std::string_view reason = arrival.put(song, rows, goes);
    return reason.empty() ? WhyUnfit(song) : reason;
  };
  if (const std::string_view reason = put(song); !reason.empty()) return services.Tell(reason);
  ClipSet before;
  ForEachClip(old, [&](int, const Item& clip) { before.insert(clip.identity); });
  services.RecordCopyAction([&] {
    if (isAlone) {
      services.SetMidiSeqTempo(arrival.timing.tempo);
      services.SetMidiSeqTimeSignature(arrival.timing.meterNum, arrival.timing.meterDen);
    }
    if (asleep != 0) services.SwitchBlocksOff(asleep);
    {
      SongEdit edit(model);
      makeRoom(edit.song);
      if (!put(edit.song).empty()) return edit.Cancel();
      LinkTunes(edit.song, rows, before);
    }
    model.ShareRoom(services.BlocksOn() & ~stage.on);
  });
  std::vector<uint32_t> taken;
  ForEachClip(model.Song(), [&](int, const Item& clip) {
    if (!before.contains(clip.identity)) taken.push_back(clip.identity);
  });
  if (arrival.isFile) model.fromFiles.Remember(model.Song(), before, services.BlocksOn() & ~stage.on);
  if (!model.Song().HasLoop()) transport.LeaveRegions();
  model.HasArrived();
  arrival.then(std::move(taken));
  if (model.HasChosenTracks()) model.ArmChosenTracks();  // the keys go where it lies
  model.Touch();
}

std::string QuestionAbout(int others) {
  std::string question = "The audio tracks still have sounds. Should they play along?";
  if (others != 0) {
    const bool isOne = (others & (others - 1)) == 0;
    question = NameRows(others) + (isOne ? " still has notes. Should it play along?"
                                         : " still have notes. Should they play along?");
  }
  return question + " \"No\" empties the song.";
}

}  // namespace

std::optional<int> MakesWay(const SongModel& model, const Stage& stage) {
  const Project& song = model.Song();
  const int asleep = BlocksToSleep(song, stage);
  if (model.fromFiles.IsAll(song)) return asleep & model.fromFiles.WokenBlocks(song);
  return model.Services().IsFactorySong() ? std::optional(asleep) : std::nullopt;
}

void Receive(SongModel& model, SongTransport& transport, Arrival arrival) {
  model.endHand();                                                      // a step of its own
  if (model.IsRecording() && !transport.IsPlaying()) transport.Stop();  // no bar is counted in any more
  model.Settle();
  const Stage stage = StageFor(model, arrival);
  arrival.isByHand |= stage.chosen != 0;
  const int others = OthersThan(model.Song(), stage, arrival.tunes, arrival.from, arrival.to);
  const bool hasOthers = others != 0 || (arrival.isFile && HasSounds(model.Song(), model.Services()));
  if (arrival.isByHand || !hasOthers || RowsOfFormerFile(model, stage, arrival) != 0)
    return Land(model, transport, arrival, Others::kStay);
  model.ask(QuestionAbout(others), [&model, &transport, others, arrival = std::move(arrival)](bool yes) {
    const Others stay = others != 0 ? Others::kPlayAlong : Others::kStay;
    Land(model, transport, arrival, yes ? stay : Others::kGo);
  });
}

}  // namespace editor
