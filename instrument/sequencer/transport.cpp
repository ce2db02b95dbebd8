#include "instrument/sequencer/transport.h"

#include <algorithm>
#include <cmath>

#include "instrument/sequencer/clip_cuts.h"
#include "instrument/sequencer/limits.h"

namespace velmora_seq {
namespace {

constexpr double kShortestLoop = 0.01;  // a file may hold a shorter one, which would never let go of a buffer
constexpr double kAtBoundary = 0.0001;  // this close before a bar counts as on it
// Rounding may put a beat a hair before the frame it belongs to. What lies this close to the next frame, or
// to the next buffer, belongs there: so notes fall on the same frames whatever the size of the buffers.
constexpr double kHair = 0.01;

bool IsRange(const BeatRange& range) {
  return std::isfinite(range.start) && std::isfinite(range.end) && range.start >= 0 &&
         range.start < range.end;
}

}  // namespace

struct Transport::Buffer {
  int frames;
  double beatsPerFrame;
  const NoteCallback& onNote;
  double* beats;

  int FrameAt(double consumed) const {
    return std::clamp(static_cast<int>(std::floor(consumed / beatsPerFrame + kHair)), 0, frames - 1);
  }
  // The first frame that doesn't come before the moment; may lie behind the buffer.
  int FrameFrom(double consumed) const {
    return std::clamp(static_cast<int>(std::ceil(consumed / beatsPerFrame - kHair)), 0, frames);
  }
};

void Transport::Process(int frames, double tempo, double sampleRate, NoteCallback onNote, double* beats) {
  if (!std::isfinite(tempo) || frames <= 0 || !(sampleRate > 0)) return;
  const double beatsPerFrame = std::clamp(tempo, kMinTempo, kMaxTempo) / (sampleRate * 60);
  const Buffer buffer{frames, beatsPerFrame, onNote, beats};
  if (mRelocate) Relocate(buffer);
  if (!mPlaying) return;

  const double hair = kHair * beatsPerFrame;
  const double total = frames * beatsPerFrame;
  double consumed = 0;
  while (total - consumed > hair) {
    const int first = buffer.FrameAt(consumed);
    if (mPosition >= mLoop.end) ReachLoopEnd(buffer, first);
    if (mRestrike) {
      ReleaseAll(buffer, first);
      Chase(buffer, first);
    }
    const double stop = NextStop();
    if (stop != mStop) Chase(buffer, first);
    const bool reaches = stop - mPosition <= total - consumed;
    const double length = reaches ? stop - mPosition : total - consumed;
    PlaySegment(buffer, consumed, length, reaches ? stop : mPosition + length - hair);
    consumed += length;
    mPosition = reaches ? stop : mPosition + length;
    if (!reaches) break;
    const int last = buffer.FrameAt(consumed);
    if (mScheduled.active)
      FireScheduled(buffer, last);
    else
      ReachLoopEnd(buffer, last);
  }
  if (consumed < total) mPosition += total - consumed;
  mElapsed += total;
  mPlayed += total;
}

int Transport::FramesToJump(double tempo, double sampleRate) const {
  constexpr int kFar = 1 << 30;
  if (!mPlaying || !std::isfinite(tempo) || !(sampleRate > 0)) return kFar;
  const double beatsPerFrame = std::clamp(tempo, kMinTempo, kMaxTempo) / (sampleRate * 60);
  const double frames = std::floor((NextStop() - mPosition) / beatsPerFrame + kHair);
  // After a jump on the first frame, at least the shortest loop follows.
  return static_cast<int>(std::clamp(frames > 0 ? frames : kShortestLoop / beatsPerFrame, 1.0, double{kFar}));
}

void Transport::JumpTo(double beat) {
  mPosition = mPlayedTo = beat;
}

void Transport::Relocate(const Buffer& buffer) {
  mRelocate = false;
  if (!mPlaying) {
    JumpTo(std::clamp(mPosition, 0.0, mPlan.length));
    ReleaseAll(buffer, 0);
    mRestrike = false;
    return;
  }
  if (mPosition >= mLoop.end) JumpTo(Wrap(mPosition));
  if (mRestrike) ReleaseAll(buffer, 0);
  Chase(buffer, 0);
}

// Plays the events up to a beat and writes the frames' beats for a stretch in which the position runs on.
void Transport::PlaySegment(const Buffer& buffer, double consumed, double length, double playedTo) {
  auto event = std::lower_bound(mPlan.events.begin(), mPlan.events.end(), mPlayedTo,
                                [](const Event& e, double beat) { return e.beat < beat; });
  for (; event != mPlan.events.end() && event->beat < playedTo; ++event) {
    // Played a hair early, it belongs to what would come behind the jump.
    if (event->isOn && LiesBehind(event->beat, event->off, mStop)) continue;
    Deliver(buffer, *event, buffer.FrameAt(event->beat - mPosition + consumed));
  }
  mPlayedTo = std::max(mPlayedTo, playedTo);
  if (!buffer.beats) return;
  const int end = buffer.FrameFrom(consumed + length);
  for (int frame = buffer.FrameFrom(consumed); frame < end; ++frame)
    buffer.beats[frame] = std::max(mPosition, mPosition + frame * buffer.beatsPerFrame - consumed);
}

void Transport::Deliver(const Buffer& buffer, const Event& event, int frame) {
  for (int block = 0; block < kOscTracks; ++block) {
    if (!Plays(block, event.track)) continue;
    SongKey& key = mKeys[block][event.pitch];
    if (!(event.isOn ? key.Begin(event) : key.End(event))) continue;
    const auto msg = event.isOn ? iplug::IMidiMsg::NoteOn(event.pitch, event.velocity, frame)
                                : iplug::IMidiMsg::NoteOff(event.pitch, frame);
    buffer.onNote(block, msg, event.tag, NoteEntry::kBeginning);
  }
}

void Transport::ReleaseAll(const Buffer& buffer, int frame) {
  for (int block = 0; block < kOscTracks; ++block) {
    for (int key = 0; key < 128; ++key) {
      if (std::exchange(mKeys[block][key], {}).IsHeld())
        buffer.onNote(block, iplug::IMidiMsg::NoteOff(key, frame), key, NoteEntry::kBeginning);
    }
  }
}

// Ends what the plan doesn't hold at the position and starts, in mid-note, what it does. Notes that reach a
// hair over the position, or over the next jump, sound on, but aren't struck for it.
void Transport::Chase(const Buffer& buffer, int frame) {
  mRestrike = false;
  mStop = NextStop();
  const PerKey<SongKey> before = std::exchange(mKeys, {});
  PerKey<const Span*> first{};
  for (const Span& span : mPlan.spans) {
    if (!(span.on < mPlayedTo && mPlayedTo < span.off)) continue;
    const bool isMeant = !LiesBefore(span.on, span.off, mPlayedTo) && !LiesBehind(span.on, span.off, mStop);
    for (int block = 0; block < kOscTracks; ++block) {
      if (!Plays(block, span.track) || !(isMeant || before[block][span.pitch].IsHeld())) continue;
      SongKey& key = mKeys[block][span.pitch];
      if (!key.IsHeld()) first[block][span.pitch] = &span;
      key.until = std::max(key.until, span.off);
    }
  }
  for (int block = 0; block < kOscTracks; ++block) {
    const int track = mTrackOfBlock[block];
    for (int key = 0; key < 128; ++key) {
      const Span* span = first[block][key];
      const bool wasHeld = before[block][key].IsHeld();
      if (wasHeld && !span) {
        buffer.onNote(block, iplug::IMidiMsg::NoteOff(key, frame), key, NoteEntry::kBeginning);
      } else if (!wasHeld && span) {
        const bool joins = track != block && track < kOscTracks && before[track][key].IsHeld();
        buffer.onNote(block, iplug::IMidiMsg::NoteOn(key, span->velocity, frame), span->tag,
                      joins ? NoteEntry::kJoined : NoteEntry::kMiddle);
      }
    }
  }
}

void Transport::ReachLoopEnd(const Buffer& buffer, int frame) {
  if (!mPlayOnce) {
    JumpTo(mLoop.start);
    mRestrike = true;
    return;
  }
  mPlayOnce = false;
  ReleaseAll(buffer, frame);
  mLoop = mThen;
  JumpTo(mLoop.start);
  Chase(buffer, frame);
}

void Transport::FireScheduled(const Buffer& buffer, int frame) {
  const Scheduled jump = std::exchange(mScheduled, {});
  ReleaseAll(buffer, frame);
  if (IsRange(jump.loop)) mLoop = jump.loop;
  mPlayOnce = jump.playOnce;
  mThen = jump.then;
  JumpTo(Wrap(jump.beat));
  Chase(buffer, frame);
  mJumped = true;
}

void Transport::Start(double beat) {
  if (!std::isfinite(beat)) return;
  CancelScheduled();
  mPlaying = true;
  JumpTo(Wrap(beat));
  mElapsed = mPosition;
  mRelocate = true;
}

void Transport::Stop(double beat) {
  CancelScheduled();
  mPlaying = false;
  if (std::isfinite(beat)) JumpTo(std::fmod(std::max(beat, 0.0), mPlan.length));
  mRelocate = mRestrike = true;
}

void Transport::Install(Plan& plan) {
  std::swap(mPlan, plan);
  const Plan& old = plan;
  if (!(mPlan.length > 0)) mPlan.length = 16;
  mPlan.loop = Playable(mPlan.loop);
  const auto isOwn = [&](const BeatRange& range) {
    return range == old.loop || range == BeatRange{0, old.length};
  };
  const auto cut = [&](BeatRange range) {
    range.end = std::min(range.end, mPlan.length);
    return IsRange(range) ? Playable(range) : mPlan.loop;
  };
  const bool hasOwnLoop = mPlan.loop != BeatRange{0, mPlan.length};
  const bool waits = mPlayOnce || IsRange(mScheduled.loop);
  mLoop = waits || (!hasOwnLoop && !isOwn(mLoop)) ? cut(mLoop) : mPlan.loop;
  for (BeatRange* then : {&mThen, &mScheduled.then}) *then = isOwn(*then) ? mPlan.loop : cut(*then);
  if (IsRange(mScheduled.loop)) mScheduled.loop = cut(mScheduled.loop);
  mRelocate = true;
}

void Transport::SetLoop(BeatRange loop, double beatsPerBar) {
  CancelScheduled();
  mPlayOnce = false;
  loop = Playable(loop);
  if (mPlaying && loop.end <= mPosition)
    Schedule(loop.start, std::min(beatsPerBar, loop.Length()), loop);
  else
    mLoop = loop;
}

void Transport::SetPlayOnce(double end, BeatRange then) {
  if (!std::isfinite(end)) return;
  mPlayOnce = mPosition < end;
  mThen = Playable(then);
  mLoop = mPlayOnce ? Playable({mPosition, end}) : mThen;
}

void Transport::Schedule(double beat, double quantum, BeatRange loop) {
  if (!std::isfinite(beat)) return;
  const bool newLoop = IsRange(loop);
  if (!(quantum > 0)) quantum = 4;
  // Fixed here: looked for again in each buffer, a boundary that falls right behind one would be passed over.
  const double boundary = (std::floor((mPosition + kAtBoundary) / quantum) + 1) * quantum;
  mScheduled = {.active = true,
                .beat = newLoop ? beat : Wrap(std::round(beat)),
                .boundary = boundary,
                .loop = newLoop ? Playable(loop) : BeatRange{}};
  mJumped = false;
}

void Transport::SchedulePlayOnce(double beat, double quantum, double end, BeatRange then) {
  if (!IsRange({beat, end})) return;
  Schedule(beat, quantum, {beat, end});
  mScheduled.playOnce = true;
  mScheduled.then = Playable(then);
}

void Transport::SetAudible(int mask) {
  mPlan.audibleMask = mask;
  mRelocate = true;
}

// A range that can be looped: the whole song in place of an empty one, and none too short.
BeatRange Transport::Playable(BeatRange range) const {
  if (!IsRange(range)) return {0, mPlan.length};
  range.end = std::max(range.end, range.start + kShortestLoop);
  return range;
}

double Transport::Wrap(double beat) const {
  beat = std::max(beat, 0.0);
  return beat < mLoop.end ? beat : mLoop.start + std::fmod(beat - mLoop.start, mLoop.Length());
}

double Transport::InputBeat(double offset, double fallback) const {
  if (mPlaying) return std::max(offset, 0.0) + mElapsed;
  return fallback >= 0 ? Wrap(fallback) : mPosition;
}

}  // namespace velmora_seq
