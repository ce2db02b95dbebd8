/*
 * Turns what shall be played into ranges, jumps and starts for the sequencer, and reads back what
 * has become of them. A region is held by identity: while the song plays it waits first, and Tick
 * makes it the playing one when the scheduled jump is gone. SendRange works out the range from
 * mPlaying and the song's loop, so both have to be up to date before it is called. Moves are
 * counted, so that others can notice them by comparing numbers.
 */
#include "editor/song/song_transport.h"

#include <algorithm>

namespace editor {

using namespace velmora_seq;

namespace {

constexpr double kBeforeEnd = 0.001;  // as far as the cursor goes

}  // namespace

int SongTransport::IndexOf(uint32_t region) const {
  const std::vector<Region>& regions = mModel.Song().regions;
  const auto at = std::find_if(regions.begin(), regions.end(),
                               [&](const Region& r) { return region != 0 && r.identity == region; });
  return at == regions.end() ? -1 : static_cast<int>(at - regions.begin());
}

// A region comes once and gives way to the loop, or is the loop itself.
void SongTransport::SendRange() {
  const Project& song = mModel.Song();
  const int index = IndexOf(mPlaying);
  const Region* region = index < 0 ? nullptr : &song.regions[index];
  if (region && song.HasLoop()) {
    mServices.SetMidiSequencerPlayOnce(true, region->end, song.loopStart, song.loopEnd);
    return;
  }
  // Play-once may still be on from an earlier region and has to go before a plain loop is set.
  mServices.SetMidiSequencerPlayOnce(false, 0, 0, 0);
  if (region)
    mServices.SetMidiSequencerTransportLoop(region->start, region->end);
  else if (song.HasLoop())
    mServices.SetMidiSequencerTransportLoop(song.loopStart, song.loopEnd);
  else
    mServices.SetMidiSequencerTransportLoop(0, song.length);
}

void SongTransport::Play() {
  for (const auto& finish : mModel.beforeEdit) finish();
  mWaiting = 0;
  mServices.CancelScheduledMidiSequencerTransport();
  SendRange();
  mServices.SetMidiSequencerTransport(true, Position());
  mWasPlaying = true;
}

void SongTransport::Stop() {
  for (const auto& finish : mModel.beforeEdit) finish();
  mServices.CancelScheduledMidiSequencerTransport();
  mServices.SetMidiSequencerTransport(false, mCursor);
  // Tick would otherwise see a stop of its own here and leave the regions a second time.
  mWasPlaying = false;
  LeaveRegions();
}

void SongTransport::MoveTo(double beat) {
  ++mMoves;
  for (const auto& finish : mModel.beforeEdit) finish();
  const Project& song = mModel.Song();
  if (IsPlaying()) {
    // The jump scheduled below is for the cursor, so Tick must not take it for the waiting
    // region's.
    mWaiting = 0;
    // One beat of the meter, counted in quarters: 0.5 for a denominator of 8. The latest target
    // lies that much before the end.
    const double unit = 4.0 / song.meterDen;
    mCursor = std::clamp(SnapTo(beat, unit), 0.0, std::max(song.length - unit, 0.0));
    mServices.ScheduleMidiSequencerTransport(mCursor, mModel.Bar(), 0, 0);
  } else {
    mServices.CancelScheduledMidiSequencerTransport();
    mCursor = std::clamp(beat, 0.0, song.length - kBeforeEnd);
    mServices.SetMidiSequencerTransport(false, mCursor);
  }
  mModel.Touch();
}

void SongTransport::PlayRegion(int index) {
  const Project& song = mModel.Song();
  if (index < 0 || index >= static_cast<int>(song.regions.size())) return;
  const Region region = song.regions[index];
  if (IsPlaying()) {
    mWaiting = region.identity;
    // A region shorter than a bar sets its own boundary: 2 beats long in a bar of 4, it gives 2.
    const double boundary = std::min<double>(region.end - region.start, mModel.Bar());
    if (song.HasLoop()) {
      mServices.ScheduleMidiSequencerTransportWithPlayOnce(region.start, boundary, region.end, song.loopStart,
                                                           song.loopEnd);
    } else {
      mServices.ScheduleMidiSequencerTransport(region.start, boundary, region.start, region.end);
    }
  } else {
    mWaiting = 0;
    MoveTo(region.start);
    // Set after the move and before SendRange, which reads it to find the region.
    mPlaying = region.identity;
    SendRange();
  }
  mModel.Touch();
}

void SongTransport::LeaveRegions() {
  mPlaying = mWaiting = 0;
  SendRange();
  mModel.Touch();
}

void SongTransport::Loop(double start, double end) {
  mPlaying = mWaiting = 0;
  mServices.SetMidiSequencerPlayOnce(false, 0, 0, 0);
  mServices.SetMidiSequencerTransportLoop(start, start < end ? end : mModel.Song().length);
  // Without a loop only the range changes: the cursor stays, and no move is counted.
  if (start >= end) return;
  ++mMoves;
  mCursor = start;
  if (!IsPlaying()) mServices.SetMidiSequencerTransport(false, start);
}

void SongTransport::BeginAnew() {
  ++mMoves;
  mCursor = 0;
  mPlaying = mWaiting = 0;
  mWasPlaying = false;
}

void SongTransport::Tick() {
  if (mWaiting != 0 && IndexOf(mWaiting) < 0) {  // it was removed
    mWaiting = 0;
    mServices.CancelScheduledMidiSequencerTransport();
    mModel.Touch();
  }
  const PlayMoment now = mServices.Now();
  // A negative jump means that none is scheduled any more, so the waiting region has begun.
  if (mWaiting != 0 && now.jump < 0) {
    mPlaying = std::exchange(mWaiting, 0);
    mModel.Touch();
  }
  // Read before the return below, so mWasPlaying keeps up even when no region plays.
  const bool hasStopped = std::exchange(mWasPlaying, now.playing) && !now.playing;
  if (mPlaying == 0) return;
  if (hasStopped || IndexOf(mPlaying) < 0) return LeaveRegions();
  if (!now.playing || now.once || !mModel.Song().HasLoop()) return;
  mPlaying = 0;  // it came once, and the loop has returned
  mModel.Touch();
}

}  // namespace editor
