/*
 * Carries edits and transport commands from the editors' song to the player, and lets automation
 * turn knobs without losing what hands have set. An edit is compiled into a PlayedSong first and
 * installed within mVelmora.Change; mEditGeneration tells whether a returned copy is still up to
 * date. Transport commands go through Conduct, which shows the expected moment until the real one
 * is there. For knobs, mSongValues holds what the song set last and mHandValues what stood there
 * before it, and giving back relies on both.
 */
#include <algorithm>
#include <cmath>
#include <limits>

#include "instrument/core/settings.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/core/song/song_player.h"
#include "instrument/core/state/data_folders.h"
#include "instrument/core/state/edit_state.h"
#include "instrument/core/state/sample_desk.h"
#include "instrument/core/velmora.h"
#include "instrument/sequencer/arrivals.h"
#include "instrument/sequencer/limits.h"

// The song as its editors know it lies in mSong and belongs to the UI thread. The sound has a compiled copy.

SongDesk::SongDesk(Velmora& velmora, const SongDesk* lender)
    : mVelmora(velmora),
      mClipSamples(lender ? lender->mClipSamples
                          : std::make_shared<ClipSamples>([this](const std::string& path) {
                              // A borrowed ClipSamples still loads through the desk that made it,
                              // as this belongs to the lender. That is one reason why the lender
                              // has to live longer.
                              return mVelmora.Samples().LoadSampleBufferFromFile(
                                  mVelmora.Samples().ResolveSampleFilePath(path));
                            })),
      mMicTake(std::make_unique<MicTake>(mSequencer, velmora.mFolders->userSamples)),
      mSongPlayer(std::make_unique<SongPlayer>(
          *velmora.mEngine, *velmora.mKeys, mSequencer, *mMicTake,
          SongPlayer::Knobs{[this](int param, double normalized) { mVelmora.Automate(param, normalized); },
                            [this](int param) { mVelmora.GiveBack(param); },
                            [this] { mVelmora.GiveAllBack(); }, [this] { mVelmora.HearGivenBack(); }})),
      mSong(std::make_unique<velmora_seq::Project>()),
      mFromFiles(std::make_unique<velmora_seq::FileMusic>()) {}

// Defined here because the unique_ptr members need complete types to be destroyed, and the header
// only declares them.
SongDesk::~SongDesk() = default;

void SongDesk::BeginWithTempo(double bpm) {
  mSong->tempo = mVelmora.mEngine->tempo = bpm;
}

void SongDesk::Conduct(const SongMoment& expected, std::function<void(velmora_seq::Transport&)> command) {
  // When the caller already holds the state lock, no expectation is put up, and none is taken back
  // below. Every Expect has its Arrive.
  const bool isExpected = !mVelmora.mStateLock.IsHeldHere();
  if (isExpected) mSequencer.transport.Expect(expected);
  mVelmora.Change([this, isExpected, command = std::move(command)] {
    command(mSongPlayer->transport);
    // Shown before Arrive, so that the true moment is in place when the expectation falls away.
    mSequencer.transport.Show(mSongPlayer->Now());
    if (isExpected) mSequencer.transport.Arrive();
  });
}

void SongDesk::SetMidiSequencerTransport(bool play, double beat) {
  // Has to come before std::max, which would hand a NaN in its first argument straight back.
  if (!std::isfinite(beat)) return;
  beat = std::max(beat, 0.0);
  if (!play) {  // nothing is recorded by itself afterwards
    if (mSequencer.mCountInActive) CancelMidiSeqMetronomeCountIn();
    SetMidiSeqRecording(false);
  }
  SongMoment soon = mSequencer.transport.Now();
  soon.playing = play;
  soon.position = beat;
  soon.jump = -1;
  Conduct(soon, [this, play, beat](velmora_seq::Transport&) {
    if (play) {
      mSongPlayer->Start(beat);
    } else {
      mSongPlayer->Stop(beat);
    }
  });
}

void SongDesk::SetMidiSequencerTransportLoop(double start, double end) {
  SongMoment soon = mSequencer.transport.Now();
  soon.jump = -1;
  soon.playOnce = false;
  Conduct(soon, [start, end, bar = mSong->BeatsPerBar()](velmora_seq::Transport& t) {
    t.SetLoop({start, end}, bar);
  });
}

void SongDesk::ScheduleMidiSequencerTransport(double beat, double quantum, double loopStart, double loopEnd) {
  SongMoment soon = mSequencer.transport.Now();
  // Clamped because a negative jump reads as none. The transport still gets the beat as given: -2
  // is shown as 0 and scheduled as -2.
  soon.jump = std::max(beat, 0.0);
  Conduct(soon, [=](velmora_seq::Transport& t) { t.Schedule(beat, quantum, {loopStart, loopEnd}); });
}

void SongDesk::ScheduleMidiSequencerTransportWithPlayOnce(double beat, double quantum, double playEnd,
                                                          double returnStart, double returnEnd) {
  SongMoment soon = mSequencer.transport.Now();
  soon.jump = std::max(beat, 0.0);
  soon.playOnce = true;
  Conduct(soon, [=](velmora_seq::Transport& t) {
    t.SchedulePlayOnce(beat, quantum, playEnd, {returnStart, returnEnd});
  });
}

void SongDesk::CancelScheduledMidiSequencerTransport() {
  SongMoment soon = mSequencer.transport.Now();
  soon.jump = -1;
  Conduct(soon, [](velmora_seq::Transport& t) { t.CancelScheduled(); });
}

bool SongDesk::HasScheduledMidiSequencerTransport() const {
  return mSequencer.transport.Now().jump >= 0;
}

// Gives -1 at rest even when a jump is noted, whereas HasScheduledMidiSequencerTransport counts
// that jump.
double SongDesk::GetScheduledMidiSequencerBeat() const {
  const SongMoment now = mSequencer.transport.Now();
  return now.playing ? now.jump : -1;
}

void SongDesk::SetMidiSequencerPlayOnce(bool on, double playEnd, double returnStart, double returnEnd) {
  SongMoment soon = mSequencer.transport.Now();
  soon.playOnce = on;
  Conduct(soon, [=](velmora_seq::Transport& t) {
    if (on) {
      t.SetPlayOnce(playEnd, {returnStart, returnEnd});
    } else {
      t.CancelPlayOnce();
    }
  });
}

bool SongDesk::IsMidiSeqPlayOnceActive() const {
  return mSequencer.transport.Now().playOnce;
}

double SongDesk::GetMidiSeqTempo() const {
  return mSong->tempo;
}

void SongDesk::SetMidiSeqTempo(double bpm) {
  // Negated so that NaN is refused too, since all comparisons with it are false.
  if (!(bpm >= velmora_seq::kMinTempo && bpm <= velmora_seq::kMaxTempo)) return;
  velmora_seq::SetTempo(*mSong, bpm);
  // Comes after SetTempo, because the clips are sent with the song's tempo.
  SendClips();
  mVelmora.OnEdited();
  ++mSequencer.mEditGeneration;
}

std::pair<int, int> SongDesk::GetMidiSeqTimeSignature() const {
  return {mSong->meterNum, mSong->meterDen};
}

void SongDesk::SetMidiSeqTimeSignature(int numerator, int denominator) {
  const auto valid = [](int number) { return number >= 1 && number <= velmora_seq::kMaxMeter; };
  if (!valid(numerator) || !valid(denominator)) return;
  velmora_seq::SetMeter(*mSong, numerator, denominator);
  // The capture compiles the song before Change is called, which leaves only the installing to the
  // command.
  mVelmora.Change(
      [this, played = PlayedSong(*mSong, *mClipSamples)]() mutable { mSongPlayer->Install(played); });
  mVelmora.OnEdited();
}

SongTiming SongDesk::Timing() const {
  return {mSong->tempo, mSong->meterNum, mSong->meterDen};
}

void SongDesk::SetTiming(const SongTiming& timing) {
  SetMidiSeqTempo(timing.tempo);
  SetMidiSeqTimeSignature(timing.meterNum, timing.meterDen);
}

void SongDesk::KeepTimingInStep() {
  EditState& edits = *mVelmora.mEdits;
  // Only the first call of an open edit counts. A later one would replace the old timing with one
  // that has already been changed.
  if (edits.open > 0 && !edits.timing) edits.timing = Timing();
}

velmora_seq::Project SongDesk::GetMidiSequencerProject(uint64_t* generation) const {
  // Read before the solos. If automation switches one in between, the number has moved on and the
  // edit made from this copy is refused, instead of undoing that switch.
  if (generation) *generation = mSequencer.mEditGeneration;
  velmora_seq::Project song = *mSong;
  for (int b = 0; b < kNumBlocks; ++b) song.tracks[b].solo = mVelmora.BlockSwitch(b, BlockParam::kSolo);
  return song;
}

uint64_t SongDesk::UpdateMidiSequencerProject(velmora_seq::Project project, uint64_t baseGeneration) {
  // Numbers begin at 1, so 0 is free to mean no known edit and is never stale. With the song at 8,
  // a copy based on 7 is refused.
  const auto isStale = [&] { return baseGeneration != 0 && baseGeneration != mSequencer.mEditGeneration; };
  velmora_seq::ClampView(project);
  if (isStale() || !velmora_seq::WhyUnfit(project).empty()) return 0;
  PlayedSong played(project, *mClipSamples);
  if (isStale()) return 0;  // automation has switched a solo meanwhile

  // The refusals lie above this point, so a refused project leaves the knobs and the song
  // untouched.
  for (int b = 0; b < kNumBlocks; ++b)
    mVelmora.SetOtherParam(BlockParamIndex(b, BlockParam::kSolo), project.tracks[b].solo);
  if (baseGeneration == 0) {
    ++mSequencer.mForcedInstalls;
    SetMidiSeqMicArmed(false);
    SetMidiSeqRecording(false);
  }
  const auto hasContent = [](const auto& track) { return !track.items.empty(); };
  const auto hasAutomation = [](const velmora_seq::Track& track) {
    return std::any_of(track.envelopes.begin(), track.envelopes.end(),
                       [](const auto& envelope) { return !envelope.points.empty() && !envelope.bypass; });
  };
  // Worked out before the project is moved into mSong, after which its tracks can't be relied on.
  // Lanes that are empty or bypassed don't count as automation.
  mSequencer.mHasContent = std::any_of(project.tracks.begin(), project.tracks.end(), hasContent) ||
                           std::any_of(project.tracks.begin(), project.tracks.end(), hasAutomation) ||
                           std::any_of(project.audioTracks.begin(), project.audioTracks.end(), hasContent);
  *mSong = std::move(project);
  // The tempo travels as a copy, so the command needn't read mSong, which belongs to the UI
  // thread.
  mVelmora.Change([this, played = std::move(played), tempo = mSong->tempo]() mutable {
    mSongPlayer->Install(played);
    mVelmora.mEngine->tempo = tempo;
  });
  return ++mSequencer.mEditGeneration;
}

// The audio thread's way to a knob. Once all are turned, the keys follow.
void Velmora::Automate(int param, double normalized) {
  iplug::IParam* knob = GetParam(param);
  if (!knob || mApplyingState || mParamsHeld[param]) return;
  // Compared after Constrain, so a move that ends on the value the knob already has goes no
  // further.
  const double value = knob->Constrain(knob->FromNormalized(normalized)), before = knob->Value();
  if (value == before) return;
  // Must precede TurnBySong, as it reads the value that the knob is about to lose.
  TakeForSong(param, value);
  TurnBySong(param, value);
}

// Whatever the song hasn't set itself comes from a hand.
void Velmora::TakeForSong(int param, double value) {
  const double before = GetParam(param)->Value();
  // A hand leaves 0.3 and the song sets 0.5: 0.3 is kept. The song goes on to 0.6: the knob stood
  // at the song's own 0.5, so 0.3 stays. If a hand then turns it to 0.8, the next move of the song
  // keeps 0.8.
  if (before != mSongValues[param]) mHandValues[param] = before;
  mSongValues[param] = value;
}

double Velmora::HandValue(int param) const {
  const double value = GetParam(param)->Value(), left = mHandValues[param];
  // The kept value counts only while the knob stands exactly where the song put it. Otherwise a
  // hand has moved it since, and its present value is the hand's.
  return value == mSongValues[param] && !std::isnan(left) ? left : value;
}

// Its lane is gone: it stands again where a hand had left it.
void Velmora::GiveBack(int param) {
  const double left = HandValue(param);
  if (mApplyingState || left == GetParam(param)->Value()) return;
  TurnBySong(param, left);
  // NaN equals nothing, so the song's next move takes whatever it finds as the hand's value.
  mSongValues[param] = mHandValues[param] = std::numeric_limits<double>::quiet_NaN();
}

// The song rests, and all knobs stand again where hands have left them. The sound follows with HearGivenBack.
void Velmora::GiveAllBack() {
  std::bitset<kNumParams> given;
  for (int i = 0; i < kNumParams; ++i) {
    const double left = HandValue(i);
    given[i] = left != GetParam(i)->Value();
    if (given[i]) GetParam(i)->Store(left);
  }
  // A second pass, so that ChangeOthers meets all knobs in their final places and not a mixture.
  // The bits are needed because, once stored, a knob no longer differs from its hand value.
  for (int i = 0; i < kNumParams; ++i) {
    if (!given[i]) continue;
    ChangeOthers(i);
    SendParameterValueFromAPI(i, 0, false);
  }
  ForgetSongValues();
}

void Velmora::HearGivenBack() {
  if (mApplyingState) return;  // all are heard afterwards
  for (int i = 0; i < kNumParams; ++i) TakeParam(i);
  // Macros glide for the notes that they move. Without any, the next one begins where they rest.
  if (!mEngine->synth.AnySounded()) mEngine->master.Arrive();
  mKeys->FollowParams();
}

void Velmora::TurnBySong(int param, double value) {
  // Stored first, since TakeParam and ChangeOthers are given just the index and not the value.
  GetParam(param)->Store(value);
  TakeParam(param);
  ChangeOthers(param);
  SendParameterValueFromAPI(param, value, false);
}

void SongDesk::SyncMidiSequencerOscSolo(int block) {
  if (block < 0 || block >= kNumBlocks) return;
  const auto bit = static_cast<uint8_t>(1 << block);
  const bool on = mVelmora.BlockSwitch(block, BlockParam::kSolo);
  const uint8_t before = on ? mSequencer.mSolos.fetch_or(bit) : mSequencer.mSolos.fetch_and(~bit);
  // Counts as an edit only when the bit flips. With block 2 switched on, 0b001 becomes 0b101 and
  // the number grows; a second call changes nothing. Copies with the old solo are thereby stale
  // for UpdateMidiSequencerProject.
  if (on != !!(before & bit)) ++mSequencer.mEditGeneration;
}

void SongDesk::StartMidiSeqMetronomeCountIn(double startBeat) {
  if (!std::isfinite(startBeat)) return;
  if (mSequencer.mMicArmed) mVelmora.SettleInputs();
  // Set before mCountInActive, so that whoever sees the count-in active also finds its beat.
  mSequencer.mCountInBeat = std::max(startBeat, 0.0);
  mSequencer.mCountInActive = true;
  mVelmora.Change([this] { mSongPlayer->metronome.StartCountIn(); });
}

void SongDesk::CancelMidiSeqMetronomeCountIn() {
  // Falls at once for those who read it; the metronome itself stops with the command.
  mSequencer.mCountInActive = false;
  mVelmora.Change([this] { mSongPlayer->metronome.Cancel(); });
}
