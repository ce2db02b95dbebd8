#include <algorithm>
#include <cmath>
#include <compare>
#include <map>
#include <utility>
#include <vector>

#include "instrument/sequencer/midi_file.h"
#include "support/files.h"
#include "support/text.h"

namespace velmora_seq {
namespace {

constexpr uint64_t kLargestFile = 64 << 20;
constexpr double kShortestNote = 1.0 / 16;   // beats
constexpr double kUnfinishedNote = 1.0 / 4;  // at least so long, when its end is missing
constexpr double kLateRelease = 1.0 / 4;     // behind the next stroke of its key, at most
constexpr int kLargestDenominatorPower = 30;
constexpr double kHeardTempo = 0.08, kHeardPart = 0.1;  // of the first tempo, and of the music
constexpr double kTempoBeforeAll = 120;                 // holds until the first one that a file names

// Reads on through the bytes and never past their end.
class Bytes {
 public:
  explicit Bytes(std::string_view data) : mData(data) {}

  size_t Left() const { return mData.size(); }
  int Peek() const { return mData.empty() ? -1 : static_cast<uint8_t>(mData[0]); }
  int Next() {
    const int byte = Peek();
    if (byte >= 0) mData.remove_prefix(1);
    return byte;
  }
  std::string_view Take(uint64_t count) {
    const std::string_view taken = mData.substr(0, count);
    mData.remove_prefix(taken.size());
    return taken;
  }
  uint32_t Number(int bytes) {  // most significant byte first
    uint32_t value = 0;
    while (bytes-- > 0) value = value << 8 | static_cast<uint32_t>(std::max(Next(), 0));
    return value;
  }
  // Seven bits in each byte, up to four bytes; all but the last have the top bit set.
  uint32_t Quantity() {
    uint32_t value = 0;
    for (int i = 0; i < 4 && Left() > 0; ++i) {
      const int byte = Next();
      value = value << 7 | (byte & 0x7F);
      if (byte < 0x80) break;
    }
    return value;
  }

 private:
  std::string_view mData;
};

struct ChannelNote {
  int channel;
  Note note;
};

struct RawTrack {
  std::string name;
  std::vector<ChannelNote> notes;
};

// Tempo and meter from a tick on.
struct TempoChange {
  uint64_t tick;
  double tempo;
};
struct MeterChange {
  uint64_t tick;
  int num, den;
  double Quarters() const { return num * 4.0 / den; }
};

// Those of all tracks.
struct Conductor {
  std::vector<TempoChange> tempos;
  std::vector<MeterChange> meters;
  uint64_t firstNote = UINT64_MAX, end = 0;  // of the music

  bool HasOtherTempo(double tempo) const {
    double other = 0;
    for (size_t i = 0; i < tempos.size(); ++i) {
      const uint64_t from = std::max(tempos[i].tick, firstNote);
      const uint64_t to = i + 1 < tempos.size() ? std::min(tempos[i + 1].tick, end) : end;
      if (from < to && std::fabs(tempos[i].tempo / tempo - 1) > kHeardTempo)
        other += static_cast<double>(to - from);
    }
    return other > kHeardPart * static_cast<double>(end - firstNote);
  }

  // What holds where the music begins. A first bar that is shorter than the next ones is a pickup.
  void Lead(ParsedMidiSong& song) {
    const auto byTick = [](const auto& a, const auto& b) { return a.tick < b.tick; };
    std::stable_sort(tempos.begin(), tempos.end(), byTick);
    std::stable_sort(meters.begin(), meters.end(), byTick);
    if (!tempos.empty()) song.tempo = kTempoBeforeAll;
    for (const TempoChange& change : tempos)
      if (change.tick <= firstNote) song.tempo = change.tempo;
    song.changesTempo = HasOtherTempo(song.tempo);
    for (const MeterChange& change : meters) {
      if (change.tick > firstNote) break;
      const auto next = std::find_if(meters.begin(), meters.end(),
                                     [&](const MeterChange& other) { return other.tick > change.tick; });
      const bool isFirst = change.tick == meters.front().tick && next != meters.end();
      const double bar = change.Quarters() * song.division;
      const bool isPickup = isFirst && std::fabs(static_cast<double>(next->tick - change.tick) - bar) < 1 &&
                            change.Quarters() < next->Quarters();
      song.meterNum = isPickup ? next->num : change.num;
      song.meterDen = isPickup ? next->den : change.den;
    }
  }
};

// Reads one track, event by event, up to its end or to the first event that makes no sense.
class TrackParser {
 public:
  TrackParser(std::string_view data, int division, Conductor& conductor)
      : mBytes(data), mDivision(division), mConductor(conductor) {}

  RawTrack Parse() {
    do {
      mTick += mBytes.Quantity();
    } while (ParseEvent());
    for (const auto& [place, key] : mKeys) AddNotes(place, key.moves, 0);
    return std::move(mTrack);
  }

 private:
  struct Place {
    int channel, key;
    auto operator<=>(const Place&) const = default;
  };
  struct KeyMove {
    uint64_t tick;
    int velocity;  // 0: let go
  };
  struct Key {
    std::vector<KeyMove> moves;
    int down = 0;  // strokes that wait for their release
  };

  // False when the track ends here.
  bool ParseEvent() {
    if (mBytes.Left() == 0) return false;
    int status = mRunningStatus;
    if (mBytes.Peek() >= 0x80) status = mBytes.Next();
    if (status < 0xF0) mRunningStatus = status;
    switch (status >> 4) {
      case 0x8:
      case 0x9: {
        if (mBytes.Left() < 2) return false;
        const int key = mBytes.Next() & 0x7F, velocity = mBytes.Next() & 0x7F;
        MoveKey({status & 15, key}, status >= 0x90 ? velocity : 0);
        return true;
      }
      case 0xA:
      case 0xB:
      case 0xE:
        return Skip(2);
      case 0xC:
      case 0xD:
        return Skip(1);
      case 0xF:
        if (status == 0xF0 || status == 0xF7) return Skip(mBytes.Quantity());
        return status == 0xFF && ParseMeta();
      default:
        return false;  // no status yet
    }
  }

  bool Skip(uint64_t count) { return mBytes.Take(count).size() == count; }

  bool ParseMeta() {
    const int type = mBytes.Next();
    if (type < 0 || type == 0x2F) return false;
    const uint32_t length = mBytes.Quantity();
    const std::string_view data = mBytes.Take(length);
    if (data.size() < length) return false;
    Bytes values(data);
    if (type == 0x03 && mTrack.name.empty()) {
      std::string name(data);
      std::erase(name, '\0');
      mTrack.name = ToUtf8(Trim(name));
    } else if (type == 0x51 && length == 3) {
      if (const uint32_t microseconds = values.Number(3); microseconds > 0)
        mConductor.tempos.push_back({mTick, 60e6 / microseconds});
    } else if (type == 0x58 && length >= 2) {
      const int num = values.Next();
      mConductor.meters.push_back({mTick, num, 1 << std::min(values.Next() & 31, kLargestDenominatorPower)});
    }
    return true;
  }

  void MoveKey(const Place& place, int velocity) {
    Key& key = mKeys[place];
    if (velocity == 0 && key.down == 0) return;
    key.moves.push_back({mTick, velocity});
    key.down += velocity > 0 ? 1 : -1;
    if (key.down > 0) return;
    AddNotes(place, key.moves, kLateRelease);
    key.moves.clear();
  }

  // A release belongs to the oldest stroke that waits for one, and a note ends where its key is struck again.
  // Some files lack releases, and not every later note may wait for the next one's: what comes more than
  // 'late' beats behind a stroke is its own.
  void AddNotes(const Place& place, const std::vector<KeyMove>& moves, double late) {
    size_t older = 0;  // strokes that still wait
    for (size_t stroke = 0, next; stroke < moves.size(); stroke = next) {
      for (next = stroke + 1; next < moves.size() && moves[next].velocity == 0;) ++next;
      const bool isLast = next == moves.size();
      size_t release = stroke + 1 + older;
      if (release >= next && next > stroke + 1) {
        const auto wait = static_cast<double>(moves[stroke + 1].tick - moves[stroke].tick);
        if (isLast || wait > late * mDivision) release = stroke + 1;
      }
      older = release < next ? 0 : release + 1 - next;
      if (release >= next && isLast)
        AddNote(place, moves[stroke], mTick, kUnfinishedNote);
      else
        AddNote(place, moves[stroke], moves[std::min(release, next)].tick, kShortestNote);
    }
  }

  void AddNote(const Place& place, const KeyMove& stroke, uint64_t end, double shortest) {
    Note note;
    note.start = static_cast<float>(static_cast<double>(stroke.tick) / mDivision);
    note.length = static_cast<float>(std::max(static_cast<double>(end - stroke.tick) / mDivision, shortest));
    note.pitch = place.key;
    note.velocity = stroke.velocity;
    mTrack.notes.push_back({place.channel, note});
    mConductor.firstNote = std::min(mConductor.firstNote, stroke.tick);
    mConductor.end = std::max(mConductor.end, end);
  }

  Bytes mBytes;
  const int mDivision;
  Conductor& mConductor;
  RawTrack mTrack;
  uint64_t mTick = 0;
  int mRunningStatus = 0;
  std::map<Place, Key> mKeys;
};

// The notes of one channel, or all for -1.
void AddTrack(ParsedMidiSong& song, std::string name, const RawTrack& raw, int channel) {
  ParsedMidiTrack track{.index = static_cast<int32_t>(song.tracks.size()), .name = std::move(name)};
  track.channel = channel >= 0 ? channel : raw.notes[0].channel;
  for (const ChannelNote& entry : raw.notes) {
    if (channel >= 0 && entry.channel != channel) continue;
    if (entry.channel != track.channel) track.channel = -1;
    track.notes.push_back(entry.note);
    track.lastEnd = std::max(track.lastEnd, entry.note.start + entry.note.length);
  }
  std::stable_sort(track.notes.begin(), track.notes.end(), [](const Note& a, const Note& b) {
    return a.start != b.start ? a.start < b.start : a.pitch < b.pitch;
  });
  track.firstStart = track.notes[0].start;
  song.tracks.push_back(std::move(track));
}

}  // namespace

bool ReadMidiFileFromDisk(const std::string& path, ParsedMidiSong& song) {
  std::string data;
  return ReadFile(path, kLargestFile, data) && ParseMidiData(data, song);
}

bool ParseMidiData(std::string_view data, ParsedMidiSong& song) {
  Bytes file(data);
  if (data.size() < 14 || file.Take(4) != "MThd") return false;
  const uint32_t headerLength = file.Number(4);
  if (headerLength < 6 || headerLength > file.Left()) return false;
  Bytes header(file.Take(headerLength));
  song = ParsedMidiSong();
  song.format = static_cast<int32_t>(header.Number(2));
  song.headerTrackCount = static_cast<int32_t>(header.Number(2));
  const auto division = static_cast<int32_t>(header.Number(2));
  if (division > 0 && division < 0x8000) song.division = division;  // the others count in film frames

  std::vector<RawTrack> raw;
  Conductor conductor;
  while (file.Left() >= 8) {
    const std::string_view type = file.Take(4);
    const std::string_view chunk = file.Take(file.Number(4));
    if (type != "MTrk") continue;
    RawTrack track = TrackParser(chunk, song.division, conductor).Parse();
    if (!track.notes.empty()) raw.push_back(std::move(track));
  }
  conductor.Lead(song);
  if (raw.size() == 1) {
    const auto usesChannel = [&](int channel) {
      return std::any_of(raw[0].notes.begin(), raw[0].notes.end(),
                         [&](const ChannelNote& entry) { return entry.channel == channel; });
    };
    const std::string name = raw[0].name.empty() ? "Track 1" : raw[0].name;
    for (int channel = 0; channel < 16; ++channel)
      if (usesChannel(channel))
        AddTrack(song, name + " (Ch " + std::to_string(channel + 1) + ")", raw[0], channel);
    if (song.tracks.size() == 1) song.tracks[0].name = name;  // nothing to tell apart
    return true;
  }
  for (const RawTrack& track : raw)
    AddTrack(song, track.name.empty() ? "Track " + std::to_string(song.tracks.size() + 1) : track.name, track,
             -1);
  return !song.tracks.empty();
}

}  // namespace velmora_seq
