#include "instrument/sequencer/song_recorder.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "instrument/sequencer/automation.h"
#include "instrument/sequencer/clip_cuts.h"
#include "instrument/sequencer/limits.h"
#include "instrument/sequencer/links.h"

namespace velmora_seq {
namespace {

constexpr double kJump = 0.2;           // beats; less is the clocks' unsteadiness
constexpr double kAheadSeconds = 0.12;  // that the song needs to be ready when the range begins anew
constexpr size_t kMostPoints = kMaxPoints - 4096;  // the rest is for the user's own

size_t CountPoints(const Project& song) {
  size_t points = 0;
  for (const Track& track : song.tracks)
    for (const AutomationEnvelope& lane : track.envelopes) points += lane.points.size();
  for (const AudioTrack& track : song.audioTracks)
    for (const AutomationEnvelope& lane : track.envelopes) points += lane.points.size();
  return points;
}

// There what was played goes into the song, to be ready when the range begins anew.
bool IsNearEnd(const SongTime& now, const SongRecorder::Settings& settings) {
  return settings.range.end - now.beat < kAheadSeconds * settings.beatsPerSecond;
}

// A wheel that never rests would fill the song within minutes.
void ThinRecorded(Project& song, const std::vector<RecordedCurve>& curves) {
  for (float tolerance = 0.004f; tolerance < 2 && CountPoints(song) > kMostPoints; tolerance *= 1.5f) {
    for (const RecordedCurve& curve : curves) {
      for (AutomationEnvelope& lane : song.tracks[curve.track].envelopes) {
        if (lane.target == curve.target) SimplifyAutomation(lane, tolerance);
      }
    }
  }
}

// The first note that begins behind the curve on its row, or on any for those of all rows.
float NextNote(const Project& song, const RecordedCurve& curve) {
  constexpr float kBefore = 0.0005f;  // beats: it begins with its own bend
  const float end = curve.points.back().beat;
  float next = 2 * kMaxSongLength;
  ForEachClip(song, [&](int row, const Item& clip) {
    if (curve.track != kGlobalTrack && row != curve.track) return;
    for (const Note& note : clip.notes)
      if (clip.start + note.start >= end && IsPlayed(note, clip))
        next = std::min(next, clip.start + note.start);
  });
  return next - kBefore;
}

// Where the first of the keys that still wait was struck on a row, or this note.
double FirstStart(const std::vector<RecordedNote>& waiting, int row, const RecordedNote& note) {
  double first = note.start;
  for (const RecordedNote& other : waiting)
    if (other.tracks >> row & 1) first = std::min(first, other.start);
  return first;
}

// Linked copies get its notes, and room for them, also on rows that the keys don't play.
void ShareNote(Project& song, int track, const RecordClip& open, const RecordedNote& note,
               const SongRecorder::Settings& settings) {
  const int index = open.IndexIn(song.tracks[track]);
  if (index < 0) return;
  CopyNotesToLinked(song, {track, index});
  const int link = song.tracks[track].items[index].linkId;
  for (int t = 0; t < kOscTracks && link != 0; ++t) {
    const int copy = open.IndexIn(song.tracks[t]);
    if (copy >= 0 && song.tracks[t].items[copy].linkId == link)
      open.MakeRoom(song.tracks[t], note, settings.range, settings.bar);
  }
}

}  // namespace

void SongRecorder::Begin(const SongTime& now) {
  *this = {};
  mLast = now;
}

void SongRecorder::LetGoAll(const SongTime& at) {
  mKeys.ReleaseAll(at.clock);
  mMoves.LetGoAll(at);
}

bool SongRecorder::Follow(const SongTime& now, const Settings& settings) {
  const SongTime last = std::exchange(mLast, now);
  const double runsTo = last.beat + now.clock - last.clock;
  if (std::fabs(runsTo - now.beat) > kJump) {
    mHasJumped = true;
    mJumpedFrom = std::min(runsTo, settings.range.end);
    mIsPrepared = false;
    return true;
  }
  return IsNearEnd(now, settings) && !std::exchange(mIsPrepared, true);
}

void SongRecorder::PutInto(Project& song, const SongTime& now, const Settings& settings, const NameOf& nameOf,
                           bool everything) {
  const auto notes = everything ? mKeys.TakeAll() : mKeys.TakePast(now.clock);
  const auto waiting = mKeys.Notes(now.clock);
  std::vector<RecordedCurve> curves = mMoves.Take(now);
  // A wheel that was left up is so until the next older note: that keeps its own bend.
  for (RecordedCurve& curve : curves) {
    const std::optional<float> rest = RestOfWheel(curve.target);
    if (rest && !StandsAtRest(curve.points.back().value - *rest))
      curve.until = std::min(curve.until, NextNote(song, curve));
  }
  for (int t = 0; t < kOscTracks; ++t) {
    Track& track = song.tracks[t];
    for (const RecordedNote& note : notes) {
      if (!(note.tracks >> t & 1)) continue;
      const size_t clips = track.items.size();
      mClips[t].Add(track, note, settings.range, settings.bar, FirstStart(waiting, t, note));
      if (track.items.size() > clips) mMade.insert(track.items.back().identity);
      ShareNote(song, t, mClips[t], note, settings);
    }
  }
  const bool hasJumped = std::exchange(mHasJumped, false);
  if (hasJumped || IsNearEnd(now, settings)) LinkTake(song, std::exchange(mMade, {}));
  if (hasJumped && now.beat > mJumpedFrom)  // layers of a loop go into one clip
    for (RecordClip& clip : mClips) clip.Close();
  PutCurves(song, curves, nameOf);
}

void SongRecorder::PutCurves(Project& song, const std::vector<RecordedCurve>& curves,
                             const NameOf& nameOf) const {
  for (const RecordedCurve& curve : curves) {
    Track& track = song.tracks[curve.track];
    std::vector<AutomationEnvelope>& lanes = track.envelopes;
    const auto isIts = [&](const AutomationEnvelope& lane) { return lane.target == curve.target; };
    auto lane = std::find_if(lanes.rbegin(), lanes.rend(), isIts);  // of several, the last one is heard
    if (lane == lanes.rend()) {
      if (IsWheelAtRest(curve)) continue;  // some keyboards tell with each key that nobody bends
      track.focusedEnvelope = static_cast<int32_t>(lanes.size());
      lanes.push_back({curve.target, nameOf(curve.target)});
      lane = lanes.rbegin();
    }
    if (!IsNewIn(*lane, curve)) continue;
    track.lanesShown = true;
    PutCurve(*lane, curve, song.length);
  }
  if (!curves.empty()) ThinRecorded(song, curves);
}

void SongRecorder::CloseClips(Project& song) {
  for (RecordClip& clip : mClips) clip.Close();
  LinkTake(song, std::exchange(mMade, {}));
}

bool SongRecorder::HasOpenClips() const {
  return std::any_of(mClips.begin(), mClips.end(), [](const RecordClip& clip) { return clip.IsOpen(); });
}

bool SongRecorder::IsReady(const SongTime& now) const {
  return mKeys.HasPast(now.clock) || mMoves.HasDone(now) || (mHasJumped && HasOpenClips());
}

bool SongRecorder::Show(Track& track, int number, const SongTime& now, const Settings& settings) const {
  RecordClip clip = mClips[number];
  bool changes = false;
  for (const RecordedNote& note : mKeys.Notes(now.clock)) {
    if (!(note.tracks >> number & 1)) continue;
    clip.Add(track, note, settings.range, settings.bar, note.start);
    changes = true;
  }
  return changes;
}

}  // namespace velmora_seq
