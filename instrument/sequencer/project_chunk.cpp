/*
 * Turns a song into bytes and back. Writer puts out the newest layout, while Reader takes every
 * version from the first on and lets the version number decide which fields to expect. Both walk
 * the song in the same order, so a change to one needs its counterpart in the other. Any failure
 * while reading sticks in the position, and the caller's song is replaced only after the whole has
 * been read and checked. Notes hidden before a clip's edge travel in separate records that refer
 * to tracks and clips by index, so they have to be read after the song itself.
 */
#include "instrument/sequencer/project_chunk.h"

#include <algorithm>
#include <iterator>
#include <tuple>

#include "instrument/sequencer/limits.h"

namespace velmora_seq {
namespace {

constexpr uint32_t kMagic = 0x4D534551;  // "QESM"

// The format grew with the instrument. Each version adds to the one before:
enum Version : int32_t {
  kFirst = 1,          // nine tracks with items and notes; the last one belonged to the microphone
  kWithEnvelopes = 2,  // ten tracks, with lanes
  kWithLoop = 3,
  kWithLinkGroups = 4,
  kWithRegions = 5,
  kWithAudioTracks = 6,
  kWithShapes = 7,     // of automation points
  kWithLongNotes = 8,  // which may end after their item
  kWithResample = 9,
  kWithFreeRates = 10,  // of clips that keep their pitch
  kWithReverse = 11,
  kWithSidechainTrack = 12,  // as the first audio track
  kWithAudioEnvelopes = 13,
  kWithMeter = 14,  // and songs shorter than 4 beats
  kWithManualLinks = 15,
  // Stamped on each song written, and the newest that Reader accepts. A new field needs a new
  // version here and a Has check in Reader, or older songs would be read out of step.
  kCurrent = 15
};

// A note as it lies in the chunk, copied in one piece. Order and size of the fields are part of
// the format.
struct NoteRecord {
  float start, length;
  int32_t pitch, velocity, tag;
};
// Five fields of 4 bytes without padding; another size would make stored notes unreadable.
static_assert(sizeof(NoteRecord) == 20);

NoteRecord RecordOf(const Note& note) {
  return {note.start, note.length, note.pitch, note.velocity, note.tag};
}

Note NoteOf(const NoteRecord& record) {
  Note note;
  // Assigns pair by pair, so both lists must name the fields in the same order. Playing and
  // identity keep their defaults.
  std::tie(note.start, note.length, note.pitch, note.velocity, note.tag) =
      std::tie(record.start, record.length, record.pitch, record.velocity, record.tag);
  return note;
}

// The least bytes that a record takes: no file makes us set aside more than it can fill.
constexpr int kItemBytes = 17, kNoteBytes = sizeof(NoteRecord), kEnvelopeBytes = 13, kPointBytes = 12;
// A region is two floats and the length of its name, 4 bytes each. A clip is four floats and the
// length of its path; its two flags aren't counted, as older versions lack them. The shape of a
// point is left out for the same reason.
constexpr int kRegionBytes = 12, kAudioTrackBytes = 14, kClipBytes = 20;

class Writer {
 public:
  explicit Writer(iplug::IByteChunk& chunk) : mChunk(chunk) {}

  void Song(const Project& project) {
    Put(kMagic, int32_t{kCurrent}, project.length, project.tempo, project.loopStart, project.loopEnd,
        project.meterNum, project.meterDen);
    for (const Track& track : project.tracks) PutTrack(track);
    PutCount(project.regions);
    for (const Region& region : project.regions) {
      Put(region.start, region.end);
      mChunk.PutStr(region.name);
    }
    PutCount(project.audioTracks);
    for (const AudioTrack& track : project.audioTracks) PutAudioTrack(track);
  }

 private:
  // Each value goes out at the width of its own type, in the order of the arguments. Changing the
  // type of a field in the song therefore changes the format.
  template <class... T>
  void Put(const T&... values) {
    (mChunk.Put(values), ...);
  }
  template <class T>
  void PutCount(const std::vector<T>& list) {
    // GetCount reads 32 bits, whatever the width of size_t.
    Put(static_cast<int32_t>(list.size()));
  }

  void PutTrack(const Track& track) {
    // Eight bits of the mask are enough, one for each oscillator track.
    Put(track.muted, track.solo, track.lanesShown, track.focusedEnvelope, track.linkGroup,
        track.explicitLinkId, static_cast<uint8_t>(track.unlinkMask));
    // Both counts stand ahead of both lists, and GetTrack takes them in that order.
    PutCount(track.items);
    PutCount(track.envelopes);
    for (const Item& item : track.items) {
      // The notes in before are not written here; WriteHidden does that.
      Put(item.start, item.length, item.linkId, item.unique);
      PutCount(item.notes);
      for (const Note& note : item.notes) Put(RecordOf(note));
    }
    PutEnvelopes(track.envelopes);
  }

  // Leaves the count to the caller, because in a track it stands ahead of the items and not right
  // before the envelopes.
  void PutEnvelopes(const std::vector<AutomationEnvelope>& envelopes) {
    for (const AutomationEnvelope& envelope : envelopes) {
      Put(envelope.target, envelope.bypass);
      mChunk.PutStr(envelope.name);
      PutCount(envelope.points);
      for (const AutomationPoint& point : envelope.points)
        Put(point.beat, point.value, point.curve, point.shape);
    }
  }

  void PutAudioTrack(const AudioTrack& track) {
    mChunk.PutStr(track.name);
    Put(track.muted, track.solo, track.gain);
    PutCount(track.items);
    for (const Item& clip : track.items) {
      Put(clip.start, clip.length, clip.sourceOffset, clip.rate, clip.resample, clip.reverse);
      mChunk.PutStr(clip.samplePath);
    }
    // View and envelopes follow the clips, where versions before kWithAudioEnvelopes end the
    // track.
    Put(track.lanesShown, track.focusedEnvelope);
    PutCount(track.envelopes);
    PutEnvelopes(track.envelopes);
  }

  iplug::IByteChunk& mChunk;
};

// Reads on without asking; whatever is missing or wrong makes the position -1 for good.
class Reader {
 public:
  Reader(const iplug::IByteChunk& chunk, int position) : mChunk(chunk), mPosition(position) {}

  int Position() const { return mPosition; }

  Project Song() {
    Project project;
    // Read has looked at it without moving the position, so it has to be passed over here.
    Get<uint32_t>();  // the magic
    mVersion = Get<int32_t>();
    Demand(mVersion >= kFirst && mVersion <= kCurrent);
    project.length = Get<float>();
    // Songs under 4 beats came with the meter; in an older version such a length means broken
    // data.
    Demand(Has(kWithMeter) || project.length >= 4);
    project.tempo = Get<double>();
    if (Has(kWithLoop)) {
      project.loopStart = Get<float>();
      project.loopEnd = Get<float>();
    }
    if (Has(kWithMeter)) {
      project.meterNum = Get<int32_t>();
      project.meterDen = Get<int32_t>();
    }
    for (int t = 0; t < kTracks; ++t) {
      // The first version holds nine tracks. Skipping the global one puts its ninth, the
      // microphone's, at kRetiredTrack, where Finish looks for its switches.
      if (Has(kWithEnvelopes) || t != kGlobalTrack) project.tracks[t] = GetTrack();
      // Marks the link as still to be derived from linkGroup; 0 would say that there is none.
      if (!Has(kWithManualLinks)) project.tracks[t].explicitLinkId = -1;
    }
    if (Has(kWithRegions)) {
      project.regions.resize(GetCount(kMaxRegions, kRegionBytes));
      for (Region& region : project.regions) {
        region.start = Get<float>();
        region.end = Get<float>();
        region.name = GetText();
      }
    }
    // A new Project already has one audio track, which would remain beside the one that Finish
    // inserts for older songs.
    project.audioTracks.clear();
    if (Has(kWithAudioTracks)) {
      const bool first = Has(kWithSidechainTrack);
      // Older songs may bring one track less, as Finish adds the sidechain track in front.
      project.audioTracks.resize(GetCount(first ? kMaxAudioTracks : kMaxAudioTracks - 1, kAudioTrackBytes));
      for (AudioTrack& track : project.audioTracks) track = GetAudioTrack();
    }
    Finish(project);
    return project;
  }

 private:
  bool Has(Version feature) const { return mVersion >= feature; }
  // Can only spoil the position, so a later check that holds doesn't hide an earlier failure.
  void Demand(bool holds) {
    if (!holds) mPosition = -1;
  }

  template <class T>
  T Get() {
    // Zeroed first, so that a read that copies nothing gives 0 and not leftover memory.
    T value{};
    mPosition = mChunk.Get(&value, mPosition);
    return value;
  }
  bool GetFlag() {
    // Read as a number because a bool must not hold anything but 0 or 1; other bytes fail the
    // song.
    const auto byte = Get<uint8_t>();
    Demand(byte <= 1);
    return byte == 1;
  }
  std::string GetText() {
    const auto length = Get<int32_t>();
    // Asked before the string is made, so a wild length fails here instead of claiming memory.
    if (!mChunk.Holds(length, mPosition)) {
      mPosition = -1;
      return {};
    }
    std::string text(length, '\0');
    mPosition = mChunk.GetBytes(text.data(), length, mPosition);
    return text;
  }
  // 0 when the count is over its limit, or over what the rest of the chunk can hold.
  int GetCount(int limit, int bytesEach) {
    const auto count = Get<int32_t>();
    // The product is taken in 64 bits so that it can't overflow. 100 notes, for instance, need
    // 2000 more bytes in the chunk.
    Demand(count >= 0 && count <= limit && mChunk.Holds(int64_t{count} * bytesEach, mPosition));
    // Gives 0 after any earlier failure too, so the loops of the callers have nothing to run over.
    return mPosition < 0 ? 0 : count;
  }

  Track GetTrack() {
    Track track;
    track.muted = GetFlag();
    track.solo = GetFlag();
    if (Has(kWithEnvelopes)) {
      track.lanesShown = GetFlag();
      track.focusedEnvelope = Get<int32_t>();
    }
    if (Has(kWithLinkGroups)) track.linkGroup = Get<int32_t>();
    if (Has(kWithManualLinks)) {
      track.explicitLinkId = Get<int32_t>();
      track.unlinkMask = Get<uint8_t>();
    }
    const int items = GetCount(kMaxItems, kItemBytes);
    const int envelopes = Has(kWithEnvelopes) ? GetCount(kMaxEnvelopes, kEnvelopeBytes) : 0;
    track.items.resize(items);
    for (Item& item : track.items) item = GetItem();
    track.envelopes = GetEnvelopes(envelopes, Has(kWithShapes));
    return track;
  }

  Item GetItem() {
    Item item;
    item.start = Get<float>();
    item.length = Get<float>();
    item.linkId = Get<int32_t>();
    item.unique = GetFlag();
    item.notes.resize(GetCount(kMaxNotes, kNoteBytes));
    for (Note& note : item.notes) {
      note = NoteOf(Get<NoteRecord>());
      // Before kWithLongNotes a note had to end within its item, give or take rounding. In an item
      // of 4 beats, a note at 3 may last 1.0005 but not 1.01.
      Demand(Has(kWithLongNotes) || note.start + note.length <= item.length + 0.001f);
    }
    return item;
  }

  std::vector<AutomationEnvelope> GetEnvelopes(int count, bool withShapes) {
    std::vector<AutomationEnvelope> envelopes(count);
    for (AutomationEnvelope& envelope : envelopes) {
      envelope.target = Get<int32_t>();
      envelope.bypass = GetFlag();
      envelope.name = GetText();
      envelope.points.resize(GetCount(kMaxPoints, kPointBytes));
      for (AutomationPoint& point : envelope.points) {
        point.beat = Get<float>();
        point.value = Get<float>();
        point.curve = Get<float>();
        // Older points store no shape and become straight lines, not the kShapePower that a new
        // point starts with.
        point.shape = withShapes ? Get<PointShape>() : kShapeLinear;
      }
    }
    return envelopes;
  }

  AudioTrack GetAudioTrack() {
    AudioTrack track;
    track.name = GetText();
    track.muted = GetFlag();
    track.solo = GetFlag();
    track.gain = Get<float>();
    track.items.resize(GetCount(kMaxAudioItems, kClipBytes));
    for (Item& clip : track.items) {
      clip.start = Get<float>();
      clip.length = Get<float>();
      clip.sourceOffset = Get<float>();
      clip.rate = Get<float>();
      // Without these flags a clip keeps its defaults: resampled and forwards.
      if (Has(kWithResample)) clip.resample = GetFlag();
      if (Has(kWithReverse)) clip.reverse = GetFlag();
      clip.samplePath = GetText();
      // The first version with this switch played such clips at their own speed, whatever it had stored.
      if (!Has(kWithFreeRates) && !clip.resample) clip.rate = 1;
    }
    if (!Has(kWithAudioEnvelopes)) return track;
    track.lanesShown = GetFlag();
    track.focusedEnvelope = Get<int32_t>();
    const int envelopes = GetCount(kMaxAudioEnvelopes, kEnvelopeBytes);
    // The focused lane must exist; without any lanes, 0 is the one value allowed.
    Demand(track.focusedEnvelope >= 0 && track.focusedEnvelope < std::max(envelopes, 1));
    // Shapes are older than audio envelopes, so any version that gets here has them.
    track.envelopes = GetEnvelopes(envelopes, true);
    return track;
  }

  // Brings older songs to today's form, once every value has proved good.
  void Finish(Project& project) {
    Track& retired = project.tracks[kRetiredTrack];
    if (!Has(kWithSidechainTrack)) {
      // The microphone's mute and solo live on in the new track. They must be copied before the
      // retired one is cleared below.
      const AudioTrack sidechain{.name = "MIC SC", .muted = retired.muted, .solo = retired.solo};
      project.audioTracks.insert(project.audioTracks.begin(), sidechain);
    }
    // Runs after the insertion, so the check sees the list of audio tracks as it will be used.
    // WhyUnfit gives an empty text when it finds nothing wrong.
    Demand(WhyUnfit(project).empty());
    if (mPosition < 0) return;
    // Envelopes rely on points sorted by beat. The sort is stable, so points on the same beat, a
    // jump in the curve, keep their order.
    const auto sort = [](auto& track) {
      for (AutomationEnvelope& envelope : track.envelopes)
        std::stable_sort(envelope.points.begin(), envelope.points.end(),
                         [](const AutomationPoint& a, const AutomationPoint& b) { return a.beat < b.beat; });
    };
    std::for_each(project.tracks.begin(), project.tracks.end(), sort);
    std::for_each(project.audioTracks.begin(), project.audioTracks.end(), sort);
    // A solo left here would still count in TrackSwitches and silence the other tracks.
    retired = Track();
  }

  const iplug::IByteChunk& mChunk;
  int mPosition;
  // Stays 0 until Song has read it, so Has denies every feature before that.
  int32_t mVersion = 0;
};

}  // namespace

void Write(iplug::IByteChunk& chunk, const Project& project) {
  Writer(chunk).Song(project);
}

// Returns the position behind the song, or -1 when the song is broken. Without the magic there is
// no song here: the position comes back unchanged, and the project is a new one.
int Read(const iplug::IByteChunk& chunk, int position, Project& project) {
  project = Project();
  if (position < 0) return -1;
  uint32_t magic = 0;
  if (chunk.Get(&magic, position) < 0 || magic != kMagic) return position;
  Reader reader(chunk, position);
  Project read = reader.Song();
  // A song that failed halfway is dropped, and the caller keeps the fresh project from above.
  if (reader.Position() >= 0) project = std::move(read);
  return reader.Position();
}

// Each record is track, item, number of notes, then the notes. Nothing marks the end, so
// ReadHidden has to be told where it lies. The indices hold as long as tracks and items keep the
// order in which Write stored them.
void WriteHidden(iplug::IByteChunk& chunk, const Project& project) {
  for (int32_t t = 0; t < kTracks; ++t) {
    const std::vector<Item>& items = project.tracks[t].items;
    for (int32_t i = 0; i < std::ssize(items); ++i) {
      if (items[i].before.empty()) continue;
      chunk.Put(t);
      chunk.Put(i);
      chunk.Put(static_cast<int32_t>(items[i].before.size()));
      for (const Note& note : items[i].before) chunk.Put(RecordOf(note));
    }
  }
}

void ReadHidden(const iplug::IByteChunk& chunk, int position, int end, Project& project) {
  // Works on a copy, so one bad record leaves the project without any of the hidden notes instead
  // of some of them.
  Project read = project;
  while (position >= 0 && position < end) {
    int32_t track = -1, item = -1, count = -1;
    for (int32_t* number : {&track, &item, &count}) position = chunk.Get(number, position);
    const bool isThere = position >= 0 && track >= 0 && track < kTracks && item >= 0 &&
                         item < std::ssize(read.tracks[track].items);
    // The count is checked against the bytes left before anything is read: 3 notes need 60.
    if (!isThere || count < 0 || int64_t{count} * kNoteBytes > end - position) return;
    for (int i = 0; i < count; ++i) {
      NoteRecord record{};
      position = chunk.Get(&record, position);
      read.tracks[track].items[item].before.push_back(NoteOf(record));
    }
  }
  // Judges the song as a whole with its hidden notes; if it is unfit, the project stays as it was.
  if (WhyUnfit(read).empty()) project = std::move(read);
}

}  // namespace velmora_seq
