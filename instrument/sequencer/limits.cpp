/*
 * Checks a song against the limits and cuts its length. WhyUnfit goes from the song's own values
 * and totals down to tracks, clips, notes and points, and gives the first reason it meets. Each
 * check returns an empty view when all is well, and the callers pass the first other one straight
 * up. The reasons are string literals, so they outlast the song. WhyUnfit changes nothing, while
 * ClampView and SetSongLength adjust the song in place.
 */
#include "instrument/sequencer/limits.h"

#include <algorithm>
#include <cmath>

namespace velmora_seq {
namespace {

using Reason = std::string_view;  // empty: nothing is wrong

bool Within(double value, double low, double high) {
  return value >= low && value <= high;
}  // false for NaN
// Infinity passes a plain comparison with 0, so it is ruled out separately.
bool IsStart(float beat) {
  return std::isfinite(beat) && beat >= 0;
}
bool IsLength(float beats) {
  return std::isfinite(beats) && beats > 0;
}
bool IsLinkId(int id) {
  return id >= 0 && id <= kMaxLinkId;
}

Reason CheckNote(const Note& note, bool isHidden = false) {
  // A hidden note must begin before its clip, at less than 0, and any other at 0 or later. The sum
  // is tested too, since two finite floats can add up to infinity.
  if (!(isHidden ? std::isfinite(note.start) && note.start < 0 : IsStart(note.start)) ||
      !IsLength(note.length) || !std::isfinite(note.start + note.length))
    return "A note has no proper start and length.";
  // Velocity 0 is refused, while a tag may be -1.
  if (!Within(note.pitch, 0, 127) || !Within(note.velocity, 1, 127) || !Within(note.tag, -1, 127))
    return "A note's key, velocity or tag is out of range.";
  return {};
}

Reason CheckItem(const Item& item) {
  if (!IsStart(item.start) || !IsLength(item.length)) return "A clip has no proper start and length.";
  // A clip at 508 may last 4 beats. The thousandth in kLastBeat leaves room for rounding in the
  // sum.
  if (item.start + item.length > kLastBeat) return "A clip ends after beat 512.";
  if (!IsLinkId(item.linkId)) return "A clip's link number is out of range.";
  for (const Note& note : item.notes)
    if (const Reason reason = CheckNote(note); !reason.empty()) return reason;
  // Notes from before the clip's start go through the same check, with the sign of the start
  // reversed.
  for (const Note& note : item.before)
    if (const Reason reason = CheckNote(note, true); !reason.empty()) return reason;
  return {};
}

Reason CheckEnvelope(const AutomationEnvelope& envelope) {
  if (envelope.name.size() > kMaxEnvelopeNameBytes) return "The name of an automation lane is too long.";
  // Values may leave 0 to 1 by a hundredth, so small rounding errors don't cost the user a song.
  // The curve only has to be finite.
  for (const AutomationPoint& point : envelope.points)
    if (!Within(point.beat, 0, kLastBeat) || !Within(point.value, -0.01f, 1.01f) ||
        !std::isfinite(point.curve) || point.shape > kShapeInstant)
      return "An automation point is out of range.";
  return {};
}

Reason CheckTrack(const Track& track) {
  // An explicit link number may also be -1, which the group number may not.
  if (!IsLinkId(track.linkGroup) || !(track.explicitLinkId == -1 || IsLinkId(track.explicitLinkId)))
    return "A track's link number is out of range.";
  for (const Item& item : track.items)
    if (const Reason reason = CheckItem(item); !reason.empty()) return reason;
  for (const AutomationEnvelope& envelope : track.envelopes)
    if (const Reason reason = CheckEnvelope(envelope); !reason.empty()) return reason;
  return {};
}

Reason CheckAudioTrack(const AudioTrack& track) {
  if (track.name.size() > kMaxNameBytes) return "The name of an audio track is longer than 64 bytes.";
  if (!Within(track.gain, 0, 2)) return "An audio track's volume is out of range.";
  if (track.items.size() > kMaxAudioItems) return "An audio track holds more than 1024 clips.";
  for (const Item& item : track.items) {
    if (!IsStart(item.start) || !IsLength(item.length)) return "A clip has no proper start and length.";
    // The offset may be negative. The rate has to be above 0.001, which rules out standstill and
    // playing backwards.
    if (!std::isfinite(item.sourceOffset) || !std::isfinite(item.rate) || item.rate <= 0.001f)
      return "A clip's speed or offset is out of range.";
    if (item.samplePath.size() > kMaxPathBytes)
      return "The path of a clip's sample is longer than 1024 bytes.";
  }
  const auto& envelopes = track.envelopes;
  // With at most two lanes let through, comparing the first two finds any double.
  if (envelopes.size() > kMaxAudioEnvelopes ||
      (envelopes.size() == 2 && envelopes[0].target == envelopes[1].target))
    return "An audio track has more than one lane for volume or pan.";
  for (const AutomationEnvelope& envelope : envelopes) {
    if (envelope.target != kTargetVolume && envelope.target != kTargetPan)
      return "An audio track automates something other than volume and pan.";
    if (const Reason reason = CheckEnvelope(envelope); !reason.empty()) return reason;
  }
  return {};
}

Reason CheckTotals(const Project& project) {
  size_t items = 0, notes = 0, envelopes = 0, points = 0;
  for (const Track& track : project.tracks) {
    items += track.items.size();
    envelopes += track.envelopes.size();
    // Hidden notes count towards the limit like the others.
    for (const Item& item : track.items) notes += item.notes.size() + item.before.size();
    for (const AutomationEnvelope& envelope : track.envelopes) points += envelope.points.size();
  }
  // Audio tracks add only their points here. Their clips and lanes have limits per track in
  // CheckAudioTrack.
  for (const AudioTrack& track : project.audioTracks)
    for (const AutomationEnvelope& envelope : track.envelopes) points += envelope.points.size();
  if (items > kMaxItems) return "The song holds more than 8192 clips with notes.";
  if (notes > kMaxNotes) return "The song holds more than 131072 notes.";
  if (envelopes > kMaxEnvelopes) return "The song holds more than 1024 automation lanes.";
  if (points > kMaxPoints) return "The song holds more than 65536 automation points.";
  return {};
}

template <class AnyTrack>
void ClampFocus(AnyTrack& track) {
  // Turned into int before the subtraction, because an unsigned 0 minus 1 would be huge. A track
  // without lanes gets focus 0.
  const int last = std::max<int>(static_cast<int>(track.envelopes.size()) - 1, 0);
  track.focusedEnvelope = std::clamp(track.focusedEnvelope, 0, last);
}

}  // namespace

std::string_view WhyUnfit(const Project& project) {
  if (!Within(project.length, kMinSongLength, kMaxSongLength)) return "The song's length is out of range.";
  if (!Within(project.tempo, kMinTempo, kMaxTempo)) return "The tempo is outside 20 to 360 beats per minute.";
  if (!Within(project.meterNum, 1, kMaxMeter) || !Within(project.meterDen, 1, kMaxMeter))
    return "The meter is out of range.";
  // Start and end both at 0 stand for a song without a loop, which is fine. Anything else has to
  // be a proper loop inside the song.
  const bool noLoop = project.loopStart == 0 && project.loopEnd == 0;
  if (!noLoop && !(project.loopStart >= 0 && project.HasLoop() && project.loopEnd <= project.length))
    return "The loop lies outside the song.";
  if (const Reason reason = CheckTotals(project); !reason.empty()) return reason;
  for (const Track& track : project.tracks)
    if (const Reason reason = CheckTrack(track); !reason.empty()) return reason;
  if (project.regions.size() > kMaxRegions) return "The song holds more than 256 regions.";
  for (const Region& region : project.regions) {
    // Asks for what is right and negates it, so that a NaN in either end is refused as well.
    if (!(region.start >= 0 && region.start < region.end && region.end <= project.length))
      return "A region lies outside the song.";
    if (region.name.size() > kMaxNameBytes) return "The name of a region is longer than 64 bytes.";
  }
  if (project.audioTracks.empty()) return "The audio track for the sidechains is missing.";
  if (project.audioTracks.size() > kMaxAudioTracks) return "The song holds more than 65 audio tracks.";
  for (const AudioTrack& track : project.audioTracks)
    if (const Reason reason = CheckAudioTrack(track); !reason.empty()) return reason;
  return {};
}

void ClampView(Project& project) {
  for (Track& track : project.tracks) ClampFocus(track);
  for (AudioTrack& track : project.audioTracks) ClampFocus(track);
}

void SetSongLength(Project& project, float length) {
  // clamp would hand a NaN through as the length.
  if (!std::isfinite(length)) return;
  project.length = std::clamp(length, kMinSongLength, kMaxSongLength);
  // The end is cut before HasLoop is asked, since the cut can leave nothing of the loop. A loop
  // from 8 to 12 in a song cut to 10 ends at 10.
  project.loopEnd = std::min(project.loopEnd, project.length);
  if (!project.HasLoop()) project.loopStart = project.loopEnd = 0;
  // With a new length of 8, a region from 6 to 10 ends at 8. One from 9 to 12 would end before it
  // begins and is dropped below. Clips and automation points are left as they are.
  for (Region& region : project.regions) region.end = std::min(region.end, project.length);
  std::erase_if(project.regions, [](const Region& region) { return !(region.start < region.end); });
}

}  // namespace velmora_seq
