/*
 * Turns what is played and chosen at the keys into calls on the instrument and its song, and reads
 * back what the keys should show. One-key flip, chords and scales go through Edit and so can be
 * undone, while hold, tempo and the notes themselves go straight to the instrument or its song.
 */
#include "editor/velmora/velmora_keys.h"

#include "instrument/core/audio/engine_view.h"
#include "instrument/core/settings.h"
#include "instrument/core/song/sequencer_editor.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/core/velmora.h"

namespace editor {

using iplug::IMidiMsg;

// --- Notes

void VelmoraKeys::PlayNote(int note, int velocity) {
  // A velocity of zero or less lets the note go.
  mVelmora.SendMidiMsgFromUI(velocity > 0 ? IMidiMsg::NoteOn(note, velocity) : IMidiMsg::NoteOff(note));
}

// A chord is recorded as it is played.
int VelmoraKeys::SnapToScale(int note) const {
  return mVelmora.IsRecordingChord() ? note : mVelmora.SnapNoteToScale(note);
}

KeyLook VelmoraKeys::LookOf(int note) const {
  return {.lit = mVelmora.IsKeyVisuallyPressed(note),
          .inScale = mVelmora.IsNoteInScale(note),
          .isRoot = mVelmora.IsChordRootKeyHeld(note),
          .isVoice = mVelmora.IsChordVoiceKeyHeld(note)};
}

double VelmoraKeys::PitchWheel() const {
  // Moves the bend from the range -1 to 1 into 0 to 1: a wheel at rest gives 0.5, and one pushed
  // fully up gives 1. The mod wheel is passed on as it is.
  return (1 + mVelmora.View().wheels[EngineView::kBend]) / 2;
}
double VelmoraKeys::ModWheel() const {
  return mVelmora.View().wheels[EngineView::kMod];
}

// --- Hold, chords and scales

PlayingMode VelmoraKeys::Mode() const {
  const PlayModes& modes = mVelmora.mModes;
  // A chord can be there without being played: hasChord tells of recorded notes, playsChord of the
  // mode.
  return {.holds = mVelmora.IsHoldActive(),
          .oneKeyFlip = modes.keys.oneKeyFlip,
          .recordsChord = mVelmora.IsRecordingChord(),
          .hasChord = !modes.keys.chord.empty(),
          .playsChord = modes.keys.chordMode,
          .chordNotes = static_cast<int>(modes.keys.chord.size()),
          .scaleRoot = modes.keys.scaleRoot,
          .scale = modes.keys.scale};
}

void VelmoraKeys::SetHold(bool on) {
  mVelmora.SetHold(on);
}
void VelmoraKeys::SetOneKeyFlip(bool on) {
  Edit([&] { mVelmora.SetHoldOneKeyFlip(on); });
}
void VelmoraKeys::RecordChord(bool on) {
  // The start does not go through Edit, only the end does, so the recorded chord is one step to
  // undo.
  if (on) return mVelmora.StartChordRecording();
  Edit([&] { mVelmora.StopChordRecording(); });
}
void VelmoraKeys::PlayChord(bool on) {
  Edit([&] { mVelmora.SetChordModeActive(on); });
}
void VelmoraKeys::ClearChord() {
  Edit([&] { mVelmora.ClearRecordedChord(); });
}
void VelmoraKeys::SetScale(int root, int scale) {
  Edit([&] { mVelmora.SetScale(root, scale); });
}

// What a sound remembers of its keys is a step to undo. Chosen back by hand, it leaves nothing to be saved.
void VelmoraKeys::Edit(const std::function<void()>& change) {
  mVelmora.RecordCopyAction(change);
  // The answer is not used; the call is made for its effect, and after the change so that it sees
  // the new state.
  mVelmora.HasChanges();
}

// --- Tempo

void VelmoraKeys::ClearTrackFocus() {
  mVelmora.ClearTrackFocus();
}

double VelmoraKeys::Tempo() const {
  return mVelmora.Song().GetMidiSeqTempo();
}
void VelmoraKeys::SetTempo(double bpm) {
  mVelmora.Song().SetMidiSeqTempo(bpm);
  // The tempo is kept with the settings too, and saved at each change.
  mVelmora.SaveSettings();
}
void VelmoraKeys::TapTempo(double seconds) {
  using std::chrono::steady_clock;
  const std::chrono::duration<double> time(seconds);
  // The seconds are taken as time since the steady clock's epoch and cut to whole ticks of that
  // clock, so callers have to measure their taps on one timeline.
  mVelmora.TapTempo(steady_clock::time_point(std::chrono::duration_cast<steady_clock::duration>(time)));
}
BarMeter VelmoraKeys::Meter() const {
  const auto [numerator, denominator] = mVelmora.Song().GetMidiSeqTimeSignature();
  return {numerator, denominator};
}
// Tells whether the song took exactly this meter, by reading it back: if 7/8 was asked for and
// another meter stands afterwards, the answer is false.
bool VelmoraKeys::SetMeter(const BarMeter& meter) {
  // Or the song would count as empty, and get shorter than what was just played.
  if (ISequencerEditor* song = mVelmora.Song().Editor()) song->StoreRecorded(false);
  const Velmora::EditScope edit(mVelmora);  // it changes the song's length
  // Called while the old time signature still stands, and inside the same edit as the new one.
  mVelmora.Song().KeepTimingInStep();
  mVelmora.Song().SetMidiSeqTimeSignature(meter.numerator, meter.denominator);
  return mVelmora.Song().GetMidiSeqTimeSignature() == std::pair(meter.numerator, meter.denominator);
}

// --- Recording

bool VelmoraKeys::IsSongPlaying() const {
  return mVelmora.Song().mSequencer.transport.IsPlaying();
}
bool VelmoraKeys::IsSongRecording() const {
  const SequencerState& song = mVelmora.Song().mSequencer;
  // Recording parameters counts as well as recording notes, whether or not the song plays.
  return song.mSeqRecording || song.mParamRecord != 0;
}
bool VelmoraKeys::HasSong() const {
  return mVelmora.Song().mSequencer.mHasContent;
}

// This recording is the instrument's own, with its own length and saved result, apart from the
// song recording asked about above.
void VelmoraKeys::ToggleRecording() {
  mVelmora.ToggleRecording();
}
double VelmoraKeys::RecordedSeconds() const {
  return mVelmora.GetRecordingSeconds();
}
std::string VelmoraKeys::TakeSavedRecording() {
  return mVelmora.TakeSavedRecording();
}
bool VelmoraKeys::HearsMicrophone() const {
  // Tells what the setting says, not whether a sound comes in.
  return mVelmora.mSettings.iosEnableMic;
}

}  // namespace editor
