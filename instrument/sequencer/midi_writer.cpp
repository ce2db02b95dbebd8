/*
 * Turns tracks of notes into the bytes of a MIDI file: a header, a conductor track with meter and
 * tempo, then one track for each list of notes that isn't empty. Notes go from beats to ticks,
 * split into strokes and releases, and are sorted by time, because each event is written with its
 * wait since the one before. The header is made last, when the number of tracks is known.
 */
#include <algorithm>
#include <cmath>

#include "instrument/sequencer/joining.h"
#include "instrument/sequencer/midi_file.h"

namespace velmora_seq {
namespace {

constexpr int64_t kLastTick = 0x0FFFFFFF;  // the longest time that an event can wait

void PutNumber(std::string& out, uint32_t value, int bytes) {
  while (bytes-- > 0) out += static_cast<char>(value >> 8 * bytes);
}

// The top bit says that more bytes follow: 480 becomes 0x83 0x60, since 480 is 3 * 128 + 96. Four
// bytes hold 28 bits.
void PutQuantity(std::string& out, uint32_t value) {
  for (int shift = 21; shift > 0; shift -= 7)
    if (value >> shift) out += static_cast<char>((value >> shift & 0x7F) | 0x80);
  out += static_cast<char>(value & 0x7F);
}

void PutName(std::string& out, const std::string& name) {
  out += std::string("\0\xFF\x03", 3);
  PutQuantity(out, static_cast<uint32_t>(name.size()));
  out += name;
}

// Closes the track and puts it into the file.
void PutTrack(std::string& file, std::string events) {
  // Comes before the length is taken, which has to count this end event too.
  events += std::string("\0\xFF\x2F\0", 4);
  file += "MTrk";
  PutNumber(file, static_cast<uint32_t>(events.size()), 4);
  file += events;
}

std::string ConductorEvents(double tempo, int meterNum, int meterDen) {
  std::string events;
  PutName(events, "Conductor");
  int power = 2;  // a quarter, also in place of what has no power of its own
  for (const int p : {0, 1, 3, 4, 5})
    if (meterDen == 1 << p) power = p;
  events += std::string("\0\xFF\x58\x04", 4);
  for (const int value : {meterNum < 1 ? 4 : meterNum, power, 24, 8})
    PutNumber(events, static_cast<uint32_t>(value), 1);
  // A tempo of 120 gives 500000. Slower ones stop at what three bytes hold, and a tempo that isn't
  // above zero is written as 500000.
  const double microseconds = tempo > 0 ? std::min(std::round(60e6 / tempo), double{0xFFFFFF}) : 0;
  events += std::string("\0\xFF\x51\x03", 4);
  PutNumber(events, microseconds >= 1 ? static_cast<uint32_t>(microseconds) : 500000, 3);
  return events;
}

struct Edge {
  int64_t tick;
  bool isOn;
  int pitch, velocity;
};

// A player lets a key go with the first note that ends there, so none ends behind the key's next one.
std::string NoteEvents(const std::vector<Note>& notes, int channel, int division) {
  const auto tickOf = [&](double beat) {
    return static_cast<float>(std::llround(std::max(0.0, std::min(double{kLastTick}, beat * division))));
  };
  std::vector<Note> played;  // in ticks
  for (const Note& note : notes) {
    // The end is rounded from its own beat, so notes that meet in beats also meet in ticks. Each
    // lasts at least one tick, or its release would sort before its stroke. Velocity stays above
    // 0, which would mean a release.
    const float on = tickOf(note.start), off = tickOf(double{note.start} + note.length);
    played.push_back(
        {on, std::max(off - on, 1.0f), std::clamp(note.pitch, 0, 127), std::clamp(note.velocity, 1, 127)});
  }
  ReleaseInTime(played);
  std::vector<Edge> edges;
  for (const Note& note : played) {
    edges.push_back({std::llround(note.start), true, note.pitch, note.velocity});
    edges.push_back({std::llround(note.start + note.length), false, note.pitch, 0});
  }
  std::stable_sort(edges.begin(), edges.end(), [](const Edge& a, const Edge& b) {
    if (a.tick != b.tick) return a.tick < b.tick;
    // Releases go first within a tick; otherwise the end of one note would silence the next one on
    // its key.
    return a.isOn != b.isOn ? b.isOn : a.pitch < b.pitch;
  });
  std::string events;
  int64_t now = 0;
  for (const Edge& edge : edges) {
    // As a float, kLastTick rounds up to 0x10000000, one more than a quantity can hold.
    PutQuantity(events, static_cast<uint32_t>(std::min(edge.tick - now, kLastTick)));
    now = edge.tick;
    for (const int byte : {(edge.isOn ? 0x90 : 0x80) + channel, edge.pitch, edge.velocity})
      events += static_cast<char>(byte);
  }
  return events;
}

}  // namespace

std::string WriteMidiSong(const std::vector<ExportMidiTrack>& tracks, double tempo, int meterNum,
                          int meterDen, int division) {
  // The top bit of the two bytes would mean film frames, so only 15 bits are left for ticks.
  if (division < 1 || division > 0x7FFF) division = 480;
  std::string body;
  PutTrack(body, ConductorEvents(tempo, meterNum, meterDen));
  int count = 0;
  for (const ExportMidiTrack& track : tracks) {
    if (track.notes.empty()) continue;
    std::string events;
    PutName(events, track.name.empty() ? "Track " + std::to_string(count + 1) : track.name);
    // Empty tracks use up no number. The seventeenth written track shares channel 0 with the
    // first.
    PutTrack(body, events + NoteEvents(track.notes, count % 16, division));
    ++count;
  }
  std::string file = "MThd";
  PutNumber(file, 6, 4);
  PutNumber(file, 1, 2);
  PutNumber(file, static_cast<uint32_t>(count + 1), 2);
  PutNumber(file, static_cast<uint32_t>(division), 2);
  return file + body;
}

}  // namespace velmora_seq
