#pragma once

#include <string_view>

#include "instrument/sequencer/project.h"

// What a song may hold. Files are refused beyond these limits, so whoever adds something asks before, and
// whatever the instrument once accepted loads again.
namespace velmora_seq {

inline constexpr float kMinSongLength = 1.0f / 32;
inline constexpr float kMaxSongLength = 512;
inline constexpr float kNewSongBars = 4;
inline constexpr float kLastBeat = 512.001f;  // no clip on a track ends later, no point lies later
inline constexpr double kMinTempo = 20;
inline constexpr double kMaxTempo = 360;
inline constexpr int kMaxMeter = 128;
inline constexpr int kMaxItems = 8192;      // on all ten tracks together
inline constexpr int kMaxNotes = 131072;    // in the whole song
inline constexpr int kMaxEnvelopes = 1024;  // on all ten tracks together
inline constexpr int kMaxPoints = 65536;    // in all envelopes, those of audio tracks included
inline constexpr int kMaxRegions = 256;
inline constexpr int kMaxAudioTracks = 65;
inline constexpr int kMaxAudioItems = 1024;   // on each audio track
inline constexpr int kMaxAudioEnvelopes = 2;  // on each audio track
inline constexpr int kMaxNameBytes = 64;      // of regions and audio tracks; CutUtf8 cuts a name to it
inline constexpr int kMaxEnvelopeNameBytes = 256;
inline constexpr int kMaxPathBytes = 1024;
inline constexpr int kMaxLinkId = 1'000'000'000;

// Why the song can't be kept, as a sentence for the user; empty when it fits. Says nothing about view state,
// which is clamped instead.
std::string_view WhyUnfit(const Project& project);

// Points each track's focus to a lane that exists.
void ClampView(Project& project);

// Changes the length, within the limits. The loop and the regions are cut to it, regions beyond it are
// dropped.
void SetSongLength(Project& project, float length);

}  // namespace velmora_seq
