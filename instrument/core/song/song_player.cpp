/*
 * Plays the song slice by slice. PrepareKeys goes first: it moves knobs and wheels to where the
 * automation lanes have them, tells the keys where they lie in the song, and runs the transport,
 * which gives mBeats a beat for each frame. Begin then turns those beats into mRun, on which the
 * mixing calls rely, so they must follow it in the same slice. Install swaps in another song, and
 * the end of a count-in starts the recording from within MixMetronome. Offline, the microphone,
 * the metronome and the recording of the output are left out.
 */
#include "instrument/core/song/song_player.h"

#include <algorithm>

#include "instrument/core/performance/midi_dispatch.h"
#include "support/paths.h"

using iplug::IMidiMsg;

PlayedSong::PlayedSong(const velmora_seq::Project& project, ClipSamples& samples)
    : plan(velmora_seq::Compile(project, true)),
      meter{project.meterNum, project.meterDen},
      switches(project),
      tracks(MakePlayedTracks(project, samples)) {
  for (int t = 0; t < velmora_seq::kTracks; ++t) {
    // Since these lanes are missing from the song, HasLane finds none of them: muting a track
    // makes Install let go of the knobs it moved.
    if (project.tracks[t].muted) continue;
    for (const auto& lane : project.tracks[t].envelopes) {
      if (!lane.bypass && !lane.points.empty()) lanes[t].push_back(lane);
    }
  }
}

SongPlayer::SongPlayer(AudioEngine& engine, MidiDispatch& keys, SequencerState& state, MicTake& mic,
                       Knobs knobs)
    : metronome(LoadMetronomeClicks(ProgramFolders())),
      mEngine(engine),
      mKeys(keys),
      mState(state),
      mMic(mic),
      mKnobs(std::move(knobs)) {}

void SongPlayer::PrepareKeys(int frames) {
  // The mask of audible tracks has to be right before transport.Process hands out the notes of
  // this slice.
  FollowSwitches();
  if (transport.IsPlaying()) {
    HearKnobs();
    // Emptied for each slice, or a wheel whose lane is gone would keep its last line.
    mWheels = {};
    PlayAutomation();
    mKeys.SetSongWheels(mWheels, RecordedWheels(), frames / mEngine.SampleRate());
  } else if (!mKeys.sequencer.now.running) {
    // Its last notes have ended by now.
    if (mKeys.RestSongWheels() || !(mEngine.RingsOut() || clips.RingsOut())) HearKnobs();
  }

  const bool running = transport.IsPlaying(), counting = mState.mCountInActive;
  const double beat =
      running ? transport.SongBeat(0) : transport.InputBeat(0, counting ? mState.mCountInBeat.load() : -1);
  // Put together before transport.Process moves on, so that beat, played beats and seconds all
  // belong to the first frame of this slice.
  mKeys.sequencer.now = {.at = {beat, transport.Played(), mSeconds},
                         .beatsPerFrame = mEngine.tempo / 60 / mEngine.SampleRate(),
                         .secondsPerFrame = 1 / mEngine.SampleRate(),
                         .running = running,
                         .counting = counting,
                         .recording = mState.mSeqRecording,
                         .armed = mState.mParamRecord};

  mSeconds += frames / mEngine.SampleRate();
  // A frame that the transport leaves unwritten then reads -1 and not a beat of the last slice.
  // `frames` may be at most AudioEngine::kMaxFrames, the size of mBeats.
  if (running) std::fill_n(mBeats.begin(), frames, -1.0);
  mElapsed = transport.Elapsed();
  transport.Process(
      frames, mEngine.tempo, mEngine.SampleRate(),
      [this](int block, const IMidiMsg& msg, int lane, velmora_seq::NoteEntry entry) {
        mKeys.AddSongNote(block, msg, lane, entry);
      },
      mBeats.data());
}

// Arpeggiators begin with the song.
void SongPlayer::Start(double beat) {
  transport.Start(beat);
  mKeys.BeginSong();
  mEngine.synth.RestartArps();
}

void SongPlayer::Stop(double beat) {
  // Asked before the transport stops, as only a playing song leaves something to ring out. The |=
  // keeps that mark when Stop is called twice.
  mRingsOut |= transport.IsPlaying();
  transport.Stop(beat);
  mKnobs.leaveAll();
}

void SongPlayer::Install(PlayedSong& song) {
  transport.Install(song.plan);
  meter = song.meter;
  std::swap(mLanes, song.lanes);
  // After the swap song.lanes holds the former lanes. With 5 and 9 as former targets and only 9
  // among the new ones, knob 5 is let go and knob 9 is not, even if another track moves it now.
  // Targets below 0 are no knobs.
  for (const auto& before : song.lanes) {
    for (const auto& lane : before) {
      if (lane.target >= 0 && !HasLane(lane.target)) mKnobs.leave(lane.target);
    }
  }
  std::swap(mSwitches, song.switches);
  clips.Install(song.tracks);
  // The new switches and the new plan bring their own solo bits and mask, so both are matched to
  // the blocks' parameters at once.
  FollowSwitches();
}

bool SongPlayer::HasLane(int target) const {
  return std::any_of(mLanes.begin(), mLanes.end(), [target](const auto& lanes) {
    return std::any_of(lanes.begin(), lanes.end(),
                       [target](const auto& lane) { return lane.target == target; });
  });
}

void SongPlayer::FollowAudioSolos() {
  const PlayedTracks& tracks = clips.Tracks();
  // Begin and IsAnyTrackSoloed read only this flag, so a solo changed in the clips means nothing
  // to them until this has run.
  mSwitches.audioSoloed =
      std::any_of(tracks.begin(), tracks.end(), [](const PlayedTrack& track) { return track.soloed; });
}

SongMoment SongPlayer::Now() const {
  // A scheduled beat below 0 is given as 0, because -1 stands for no jump.
  return {transport.IsPlaying(),
          transport.Position(),
          transport.HasScheduled() ? std::max(transport.ScheduledBeat(), 0.0) : -1,
          transport.IsPlayOnceActive(),
          transport.Played(),
          mSeconds};
}

void SongPlayer::Begin(const Slice& slice, SongClock& clock) {
  if (!offline) mState.mHasInput.store(slice.hasInput, std::memory_order_relaxed);
  mRun = {.playing = transport.IsPlaying(),
          .length = transport.InstalledPlan().length,
          .loop = transport.Loop(),
          .frames = slice.frames,
          .sampleRate = slice.sampleRate,
          .soloed = mSwitches.soloed || mSwitches.audioSoloed};
  mRun.beatsPerFrame = clock.BeatsPerSecond() / slice.sampleRate;
  if (!offline) {
    mMic.Capture({.left = slice.hasInput ? slice.input[0] : nullptr,
                  .right = slice.input[1],
                  .beats = mRun.playing ? mBeats.data() : nullptr,
                  .frames = slice.frames,
                  .beatsPerFrame = mRun.beatsPerFrame,
                  .sampleRate = slice.sampleRate,
                  .delay = inputDelay});
  }
  // While the song stands, `clock` stays as the caller gave it, and a waiting restart of the
  // arpeggiators goes on waiting.
  if (!mRun.playing) return;
  // A slice ends where the song jumps, but the jump may fall on the first frame of the next one.
  const bool jumps = slice.frames > 1 && std::fabs(mBeats[1] - mBeats[0]) > 2 * mRun.beatsPerFrame;
  const bool startsAnew = transport.TakeJumped();
  clock.running = true;
  // `jumps` serves as the index. If mBeats starts with 15.9999 and 0, the step is far more than
  // two frames' worth, so the slice counts from beat 0 and not from the one frame before the jump.
  clock.beat = mRun.beat = mBeats[jumps];
  // This is how far the elapsed beats are ahead of the song: 20 elapsed at beat 4 give 16. A jump
  // on the second frame begins again with 0.
  clock.wrapped = startsAnew && jumps ? 0 : mElapsed - clock.beat;
  if (mRestartsArps || (startsAnew && jumps)) mEngine.synth.RestartArps();
  // A jump that was reported but isn't seen between the first two frames restarts the arpeggiators
  // with the next playing slice.
  mRestartsArps = startsAnew && !jumps;
}

bool SongPlayer::MixSidechain(const Slice& slice, double* left, double* right) {
  // Track 0 is mixed only here, MixTracks begins with 1. False tells the caller that nothing was
  // added to `left` and `right`.
  if (mRun.playing && clips.HasClips(0)) {
    MixTrack(0, left, right);
    return true;
  }
  EngineView& view = mEngine.View();
  if (view.ShowsTrack(0)) view.waves.tracks[0].Write<double>(nullptr, nullptr, slice.frames, 1, -1, -1);
  return false;
}

// A track that somebody looks at is also mixed by itself.
double SongPlayer::MixTrack(int track, double* left, double* right) {
  EngineView& view = mEngine.View();
  if (!view.ShowsTrack(track)) return clips.Mix(track, mRun, left, right);
  double* const outputs[2] = {left, right};
  // Mixing adds to what the buffers hold, so they are cleared first, and their sum goes to the
  // outputs by hand.
  for (auto& row : mAlone) std::fill_n(row.begin(), mRun.frames, 0.0);
  const double peak = clips.Mix(track, mRun, mAlone[0].data(), mAlone[1].data());
  for (int c = 0; c < 2; ++c) {
    for (int i = 0; i < mRun.frames; ++i) outputs[c][i] += mAlone[c][i];
  }
  view.waves.tracks[track].Write(mAlone[0].data(), mAlone[1].data(), mRun.frames, 1, -1, -1);
  return peak;
}

void SongPlayer::MixTracks(const Slice& slice) {
  for (int t = 1; t < clips.Count(); ++t) {
    const double peak = MixTrack(t, slice.left, slice.right);
    const int meter = EngineView::kAudioTrack + t - 1;
    // Track 1 has the first audio meter. Tracks beyond the last meter are heard but show no level.
    if (meter < EngineView::kMeters) mEngine.ShowLevel(static_cast<EngineView::Meter>(meter), peak);
  }
}

MetronomeEngine::Song SongPlayer::MetronomeSong() const {
  return {.sampleRate = mEngine.SampleRate(),
          .tempo = mEngine.tempo,
          .beatsPerBar = meter.beats,
          .beatUnit = meter.unit,
          .transpose = mKeys.Modes().keys.scaleRoot,
          .startBeat = mState.mCountInBeat,
          .on = mState.mMetronome};
}

int SongPlayer::FramesToJump() const {
  const int frames = transport.FramesToJump(mEngine.tempo, mEngine.SampleRate());
  // The nearer event ends the slice: with 300 frames to the jump and 120 to the metronome's song,
  // the answer is 120.
  return offline ? frames : std::min(frames, metronome.FramesToSong(MetronomeSong()));
}

// Who records hears the beats. Once a bar was counted in, the recording begins with the next slice.
void SongPlayer::MixMetronome(const Slice& slice) {
  if (offline) return;
  const bool records = mState.mSeqRecording || mState.mParamRecord;
  MetronomeEngine::Song song = MetronomeSong();
  if (records && mRun.playing) song.beats = mBeats.data();
  const int end = metronome.Process(song, slice.left, slice.right, slice.frames);
  mState.mCountInShown.store(metronome.CountInBeat(), std::memory_order_relaxed);
  // A negative `end` means that no count-in ended here. The exchange clears the flag while reading
  // it, so the recording begins once, and not at all if the count-in was called off meanwhile.
  if (end < 0 || !mState.mCountInActive.exchange(false)) return;
  mState.mSeqRecording = true;
  if (!transport.IsPlaying()) Start(mState.mCountInBeat);
}

// A voice that a block speaks with is in its sound already.
void SongPlayer::Record(const Slice& slice) {
  if (!recording || offline) return;
  // Without input this starts as true, so that slice.input is handed on only when there is one. A
  // vocoder counts only in a block that is switched on.
  bool inUse = !slice.hasInput;
  for (int b = 0; b < kNumBlocks; ++b)
    inUse |= mEngine.BlockSwitch(b, BlockParam::kOscOn) && mEngine.BlockSwitch(b, BlockParam::kVocoder);
  recording->Write(slice.left, slice.right, slice.frames, inUse ? nullptr : slice.input);
}

// "Solo" of a block and of its track are one. It chooses what is heard; the others play on, since the block
// may live on them.
void SongPlayer::FollowSwitches() {
  velmora_seq::TrackSwitches& switches = mSwitches;
  for (int b = 0; b < kNumBlocks; ++b) {
    const int bit = 1 << b;
    switches.soloed =
        mEngine.BlockSwitch(b, BlockParam::kSolo) ? switches.soloed | bit : switches.soloed & ~bit;
  }
  // Inverting also sets the bits above the last track. They are cut off, or the comparison below
  // would find a difference in every slice.
  const int audible = ~switches.muted & ((1 << velmora_seq::kTracks) - 1);
  if (audible != transport.InstalledPlan().audibleMask) transport.SetAudible(audible);
}

void SongPlayer::PlayAutomation() {
  const auto beat = static_cast<float>(transport.Position());
  for (int t = 0; t < velmora_seq::kTracks; ++t) {
    for (const auto& lane : mLanes[t]) PlayLane(t, lane, beat);
  }
  // Comes after the lanes, since they have just moved the parameters that it follows.
  mKeys.FollowParams();
}

void SongPlayer::PlayLane(int track, const velmora_seq::AutomationEnvelope& lane, float beat) {
  const float value = lane.Evaluate(beat, static_cast<float>(transport.InstalledPlan().length));
  // Tested before the clamp, which lets NaN through and would turn an infinite value into a full
  // turn of the knob.
  if (!std::isfinite(value)) return;
  const double amount = std::clamp(value, 0.f, 1.f);
  if (lane.target >= 0) return mKnobs.turn(lane.target, amount);
  const bool bends = lane.target == velmora_seq::kTargetPitchBend;
  if (!bends && lane.target != velmora_seq::kTargetModWheel) return;
  // Counts the points at or before the beat, for which they must be sorted: points at 0, 4 and 8
  // give 2 at beat 4.
  const auto next = std::upper_bound(lane.points.begin(), lane.points.end(), beat,
                                     [](float b, const auto& point) { return b < point.beat; });
  // A bend goes both ways, from -1 to 1: 0.5 is the middle and gives 0, 0.75 gives 0.5. The other
  // wheel keeps 0 to 1.
  const Wheels::Line line{bends ? 2 * amount - 1 : amount, static_cast<int>(next - lane.points.begin())};
  auto& blocks = mWheels[bends ? EngineView::kBend : EngineView::kMod];
  // A block's track sets that block's own line, the global track sets the common line of every
  // block. Wheel lanes on other tracks do nothing.
  if (track < kNumBlocks) {
    blocks[track][Wheels::kOwn] = line;
  } else if (track == velmora_seq::kGlobalTrack) {
    for (auto& lines : blocks) lines[Wheels::kOfAll] = line;
  }
}

// The lines of the blocks come first, see MidiDispatch::RecordWheel.
std::optional<Wheels::Whose> SongPlayer::RecordedWheels() const {
  const int armed = mState.mParamRecord;
  // Notes being recorded or any armed track but the global one choose the own lines. The common
  // line is left for the global track armed alone.
  if (mState.mSeqRecording || (armed & ~(1 << velmora_seq::kGlobalTrack))) return Wheels::kOwn;
  return armed != 0 ? std::optional(Wheels::kOfAll) : std::nullopt;
}
