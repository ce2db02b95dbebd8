/*
 * Compares songs, restores stored ones and carries them over to another tempo, meter or view.
 * Comparison runs from the song down through tracks and clips to notes and points, with a strict
 * flag that adds tempo, meter and view. RestoreEdit starts from the stored song and sends it
 * through SetTempo, SetMeter and TakeView, so its clips and length adapt to the present settings.
 * SetMeter keeps its memory in the song's given field, which is why a change of meter can be taken
 * back exactly.
 */
#include "instrument/sequencer/project.h"

#include <algorithm>
#include <utility>

#include "instrument/sequencer/clip_cuts.h"
#include "instrument/sequencer/limits.h"
#include "instrument/sequencer/regions.h"

namespace velmora_seq {
namespace {

// Taken off before rounding up, so that 4.000001 bars count as 4 and not as 5.
constexpr double kHair = 0.00001;  // bars

// Positions of clips and regions and gains may differ by what a drag can't aim at.
bool Near(float a, float b) {
  return std::fabs(double{a} - b) < 0.0001;
}

template <class T, class Same>
bool AllEqual(const std::vector<T>& a, const std::vector<T>& b, Same same) {
  // With both ends given, lists of different length are unequal and neither is read past its end.
  return std::equal(a.begin(), a.end(), b.begin(), b.end(), same);
}

bool SamePoint(const AutomationPoint& a, const AutomationPoint& b) {
  return a.beat == b.beat && a.value == b.value && a.curve == b.curve && a.shape == b.shape;
}

// Leaves out playing and identity, which say nothing about the music.
bool SameNote(const Note& a, const Note& b) {
  return a.start == b.start && a.length == b.length && a.pitch == b.pitch && a.velocity == b.velocity &&
         a.tag == b.tag;
}

// Beats of note clips must match exactly, unlike those of SameClip. The hidden notes count too,
// since a later edit can bring them back.
bool SameItem(const Item& a, const Item& b) {
  return a.start == b.start && a.length == b.length && a.linkId == b.linkId && a.unique == b.unique &&
         AllEqual(a.notes, b.notes, SameNote) && AllEqual(a.before, b.before, SameNote);
}

bool SameClip(const Item& a, const Item& b) {
  return Near(a.start, b.start) && Near(a.length, b.length) && Near(a.sourceOffset, b.sourceOffset) &&
         Near(a.rate, b.rate) && a.samplePath == b.samplePath && a.resample == b.resample &&
         a.reverse == b.reverse;
}

// Compares field by field because identity must stay out of it.
bool SameRegion(const Region& a, const Region& b) {
  return Near(a.start, b.start) && Near(a.end, b.end) && a.name == b.name;
}

bool SameTrack(const Track& a, const Track& b, bool strict) {
  return a.muted == b.muted && a.solo == b.solo && (!strict || a.lanesShown == b.lanesShown) &&
         a.linkGroup == b.linkGroup && a.explicitLinkId == b.explicitLinkId && a.unlinkMask == b.unlinkMask &&
         AllEqual(a.items, b.items, SameItem) && EqualEnvelopes(a.envelopes, b.envelopes);
}

bool SameAudioTrack(const AudioTrack& a, const AudioTrack& b, bool strict) {
  return a.name == b.name && a.muted == b.muted && a.solo == b.solo && Near(a.gain, b.gain) &&
         (!strict || (a.lanesShown == b.lanesShown && a.focusedEnvelope == b.focusedEnvelope)) &&
         EqualEnvelopes(a.envelopes, b.envelopes) && AllEqual(a.items, b.items, SameClip);
}

// A song stored during playback still carries the marks of that moment.
void ClearPlaying(std::vector<Item>& items) {
  for (Item& item : items) {
    item.playing = false;
    for (Note& note : item.notes) note.playing = false;
  }
}

template <class AnyTrack>
void TakeView(AnyTrack& track, const AnyTrack& from) {
  track.lanesShown = from.lanesShown;
  track.focusedEnvelope = from.focusedEnvelope;
}

}  // namespace

// Two lanes that both follow their knob are equal whatever points they hold. Names don't count.
bool EqualEnvelopes(const std::vector<AutomationEnvelope>& a, const std::vector<AutomationEnvelope>& b) {
  return AllEqual(a, b, [](const AutomationEnvelope& x, const AutomationEnvelope& y) {
    return x.target == y.target && x.bypass == y.bypass &&
           ((x.FollowsKnob() && y.FollowsKnob()) || AllEqual(x.points, y.points, SamePoint));
  });
}

bool Equal(const Project& a, const Project& b, bool strict) {
  if (a.length != b.length || a.loopStart != b.loopStart || a.loopEnd != b.loopEnd) return false;
  if (strict && (a.tempo != b.tempo || a.meterNum != b.meterNum || a.meterDen != b.meterDen)) return false;
  return AllEqual(a.regions, b.regions, SameRegion) &&
         AllEqual(a.audioTracks, b.audioTracks,
                  [&](const AudioTrack& x, const AudioTrack& y) { return SameAudioTrack(x, y, strict); }) &&
         std::equal(a.tracks.begin(), a.tracks.end(), b.tracks.begin(),
                    [&](const Track& x, const Track& y) { return SameTrack(x, y, strict); });
}

// Audio tracks are matched by index; those beyond the shorter list keep their own view.
void TakeView(Project& song, const Project& from) {
  for (int t = 0; t < kTracks; ++t) TakeView(song.tracks[t], from.tracks[t]);
  for (size_t t = 0; t < std::min(song.audioTracks.size(), from.audioTracks.size()); ++t)
    TakeView(song.audioTracks[t], from.audioTracks[t]);
  // Comes last, since a focused lane taken from the other song may not exist here.
  ClampView(song);
}

Project RestoreEdit(const Project& current, const Project& stored) {
  Project result = stored;
  // Must go through the setters: they need the stored tempo and meter as the old ones to convert
  // clips and length. Assigning the fields would leave the clips off the beat.
  SetTempo(result, current.tempo);
  SetMeter(result, current.meterNum, current.meterDen);
  for (Track& track : result.tracks) ClearPlaying(track.items);
  for (AudioTrack& track : result.audioTracks) ClearPlaying(track.items);
  TakeView(result, current);
  return result;
}

void KeepOnBeat(Item& clip, double from, double to) {
  const auto isTempo = [](double tempo) { return tempo >= kMinTempo && tempo <= kMaxTempo; };
  if (clip.samplePath.empty() || !isTempo(from) || !isTempo(to) || std::fabs(to - from) <= 0.0001) return;
  // From 120 to 60 the ratio is 0.5. An offset of 4 beats, 2 seconds into the sample, becomes 2
  // beats, and rate 1 becomes 0.5, as each beat now lasts twice as long.
  const double ratio = to / from;
  clip.sourceOffset = static_cast<float>(std::max(0.0, clip.sourceOffset * ratio));
  // A rate of 0.001 or less counts as 1, so the ratio has something to work on.
  const double rate = std::clamp((clip.rate > 0.001f ? clip.rate : 1.0) * ratio, 0.01, 100.0);
  // Back at the clip's own tempo it plays untouched, not through a stretch by a rounding error.
  clip.rate = std::fabs(rate - 1) < 1e-6 ? 1.0f : static_cast<float>(rate);
}

void SetTempo(Project& project, double tempo) {
  // Written as a negation so that NaN is turned away as well.
  if (!(tempo >= kMinTempo && tempo <= kMaxTempo)) return;
  const double old = std::exchange(project.tempo, tempo);
  for (AudioTrack& track : project.audioTracks)
    for (Item& clip : track.items) KeepOnBeat(clip, old, tempo);
}

namespace {

// Clips and drawn points make a song non-empty; a loop, regions or lanes without points don't.
bool IsEmpty(const Project& song) {
  const auto isEmpty = [](const auto& track) {
    return track.items.empty() && std::all_of(track.envelopes.begin(), track.envelopes.end(),
                                              [](const auto& lane) { return lane.points.empty(); });
  };
  return std::all_of(song.tracks.begin(), song.tracks.end(), isEmpty) &&
         std::all_of(song.audioTracks.begin(), song.audioTracks.end(), isEmpty);
}

// Music, the loop or a region that a song of this length would lose.
bool ReachesBeyond(const Project& song, float length) {
  const auto begins = [&](const Item& clip) {
    // A clip counts when it begins at or after the new end, or when a note heard now would fall
    // silent. With length 12 and a clip at 8, its notes are tested against 4 beats. A sample that
    // would just be shortened doesn't count.
    return clip.start >= length || std::any_of(clip.notes.begin(), clip.notes.end(), [&](const Note& note) {
             return IsPlayed(note, clip) && !IsPlayed(note, length - clip.start);
           });
  };
  const auto holds = [&](const auto& track) {
    return std::any_of(track.items.begin(), track.items.end(), begins);
  };
  return song.loopEnd > length ||
         std::any_of(song.regions.begin(), song.regions.end(),
                     [&](const Region& region) { return region.end > length; }) ||
         std::any_of(song.tracks.begin(), song.tracks.end(), holds) ||
         std::any_of(song.audioTracks.begin(), song.audioTracks.end(), holds);
}

}  // namespace

void FillLastBar(Project& project) {
  const auto bars = static_cast<int>(std::ceil(project.length / project.BeatsPerBar() - kHair));
  // The max keeps a length that lies a hair past a bar line from shrinking.
  project.length = std::max(project.length, LengthOfBars(project, bars));
}

void SetMeter(Project& project, int numerator, int denominator) {
  if (numerator == project.meterNum && denominator == project.meterDen) return;
  const bool isEmpty = IsEmpty(project);
  GivenLength& given = project.given;
  // Starts afresh from the present length when something else changed it, when an empty song got
  // music, or when music, loop or a region now lies beyond the given length. Must happen before
  // the meter is overwritten, as it records the old one.
  if (project.length != given.present || (given.wasEmpty && !isEmpty) ||
      (!isEmpty && ReachesBeyond(project, given.beats)))
    given = {project.length, project.meterNum, project.meterDen, isEmpty};
  const double before = project.BeatsPerBar(), givenBar = given.meterNum * 4.0 / given.meterDen;
  project.meterNum = numerator;
  project.meterDen = denominator;
  const double bar = project.BeatsPerBar();
  // Keeps the place in bars: from 4/4 to 3/4, beat 8 becomes beat 6, still the start of the third
  // bar.
  const auto move = [&](float& beat) { beat = static_cast<float>(beat / before * bar); };
  if (isEmpty) {
    move(project.loopStart);
    move(project.loopEnd);
    for (Region& region : project.regions) {
      move(region.start);
      move(region.end);
    }
  }
  const bool isBack = numerator == given.meterNum && denominator == given.meterDen;
  // Counts from the given length, not the present one, so repeated changes don't add up. 16 beats
  // of 4/4 become 12 in 3/4 when empty, and 18 with music, as 5.33 bars round up to 6. Going on to
  // 2/4 with music gives 16 again, not 18.
  const double bars = std::ceil(given.beats / (isEmpty ? givenBar : bar) - kHair);
  SetSongLength(project, isBack ? given.beats : LengthOfBars(project, static_cast<int>(bars)));
  // Read back from the song, so that whatever SetSongLength made of it isn't mistaken for somebody
  // else's change next time.
  given.present = project.length;
}

TrackSwitches::TrackSwitches(const Project& project) {
  for (int t = 0; t < kTracks; ++t) {
    muted |= project.tracks[t].muted << t;
    soloed |= project.tracks[t].solo << t;
  }
  for (const AudioTrack& track : project.audioTracks) audioSoloed |= track.solo;
}

int TrackSwitches::Audible() const {
  // A solo on an audio track alone leaves soloed at 0, which silences all ten tracks. Mute wins
  // over solo: soloed 0b0110 with muted 0b0010 gives 0b0100.
  const int heard = soloed || audioSoloed ? soloed : (1 << kTracks) - 1;
  return heard & ~muted;
}

int EnabledTrackMask(const Project& project) {
  return TrackSwitches(project).Audible();
}

}  // namespace velmora_seq
