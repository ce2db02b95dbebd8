#include "instrument/sequencer/song_recorder.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "instrument/sequencer/automation.h"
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

// Linked copies get its notes and last as long, also on rows that the keys don't play.
void ShareClip(Project& song, int track, const RecordClip& open, const ClipRules& rules) {
  const int index = open.IndexIn(song.tracks[track]);
  if (index < 0) return;
  CopyNotesToLinked(song, {track, index});
  const Item& clip = song.tracks[track].items[index];
  float heard = 0;  // as with the clip itself, notes need no room
  for (const Note& note : clip.notes)
    heard = std::max(heard, std::min(note.start + note.length, clip.length));
  for (int t = 0; t < kOscTracks && clip.linkId != 0; ++t) {
    Track& other = song.tracks[t];
    const int copy = open.IndexIn(other);
    if (copy < 0 || other.items[copy].linkId != clip.linkId) continue;
    other.items[copy].length = std::max(other.items[copy].length, heard);
    open.GrowTo(other, EndOf(clip), rules);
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

bool SongRecorder::PutInto(Project& song, const SongTime& now, const Settings& settings, const NameOf& nameOf,
                           bool everything) {
  const ClipRules rules = RulesOf(settings);
  const auto notes = everything ? mKeys.TakeAll() : mKeys.TakePast(now.clock);
  const auto curves = mMoves.Take(now);
  const bool hasJumped = std::exchange(mHasJumped, false);
  const bool isNearEnd = IsNearEnd(now, settings);
  const double end = hasJumped ? mJumpedFrom : isNearEnd ? settings.range.end : now.beat;
  bool grows = false;
  for (int t = 0; t < kOscTracks; ++t) {
    RecordClip& clip = mClips[t];
    Track& track = song.tracks[t];
    for (const RecordedNote& note : notes) {
      if (!(note.tracks >> t & 1)) continue;
      const size_t clips = track.items.size();
      clip.Add(track, note, rules);
      if (track.items.size() > clips) mMade.insert(track.items.back().identity);
      ShareClip(song, t, clip, rules);
    }
    if (!clip.IsOpen()) continue;
    grows = true;
    clip.GrowTo(track, end, rules);
    const RecordClip open = clip;
    if (hasJumped) clip.Close(track, rules);
    ShareClip(song, t, open, rules);
  }
  if (hasJumped || isNearEnd) LinkTake(song, std::exchange(mMade, {}));
  PutCurves(song, curves, nameOf);
  return grows || !curves.empty();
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
    track.lanesShown = true;
    PutCurve(*lane, curve, song.length);
  }
  if (!curves.empty()) ThinRecorded(song, curves);
}

void SongRecorder::CloseClips(Project& song, const Settings& settings) {
  for (int t = 0; t < kOscTracks; ++t) {
    const RecordClip open = mClips[t];
    mClips[t].Close(song.tracks[t], RulesOf(settings));
    ShareClip(song, t, open, RulesOf(settings));
  }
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
  bool changes = clip.IsOpen();
  for (const RecordedNote& note : mKeys.Notes(now.clock)) {
    if (!(note.tracks >> number & 1)) continue;
    clip.Add(track, note, RulesOf(settings));
    changes = true;
  }
  clip.GrowTo(track, now.beat, RulesOf(settings));
  return changes;
}

}  // namespace velmora_seq
