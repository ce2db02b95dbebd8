/*
 * Turns what the user does into steps of the undo history, and takes them back or does them again.
 * BeginEdit and EndEdit may be nested; the outermost pair compares the sound before and after, and
 * a knob's gesture is such a pair. Changes outside any edit go through loose, filled before the
 * parameter changes and closed in OnParamChangeUI. Commits of the song can wait until a step that
 * depends on them, or a move in the history, flushes them. While a step or a state is being
 * applied, nothing is recorded.
 */
#include <algorithm>
#include <cmath>
#include <limits>

#include "instrument/core/editor_link.h"
#include "instrument/core/pedal_sends.h"
#include "instrument/core/routes.h"
#include "instrument/core/song/sequencer_editor.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/core/state/edit_state.h"
#include "instrument/core/velmora.h"
#include "support/steady_clock.h"

using iplug::EParamSource;
using velmora_seq::Project;
using velmora_seq::ProjectEdit;
using P = BlockParam;

namespace {

bool Differ(const std::shared_ptr<ProjectEdit>& edit) {
  return edit && !velmora_seq::Equal(edit->before, edit->after, false);
}

// Later changes of parameters go into earlier ones.
void Join(std::vector<ParamChange>& changes, const std::vector<ParamChange>& later) {
  for (const ParamChange& change : later) {
    const auto same = std::find_if(changes.begin(), changes.end(),
                                   [&](const auto& c) { return c.paramIdx == change.paramIdx; });
    if (same == changes.end()) {
      changes.push_back(change);
    } else {
      // The oldest value before and the newest after remain: 0.2 to 0.5 and then 0.5 to 0.7 become
      // 0.2 to 0.7.
      same->after = change.after;
    }
  }
}
bool Meet(const std::vector<ParamChange>& a, const std::vector<ParamChange>& b) {
  return std::any_of(a.begin(), a.end(), [&](const ParamChange& x) {
    return std::any_of(b.begin(), b.end(), [&](const auto& y) { return x.paramIdx == y.paramIdx; });
  });
}

// Not the blends, which are tried while a menu rests on them.
bool MakesModulators(int param) {
  const int own = kVelmoraParams.PlaceOf(param).param;
  return own == P::kSendTo || own == P::kDFM || own == P::kAFM || own == P::kAM;
}

// Through a pedal, the modulator of one key shapes the others, too, and a chord becomes noise. So a block
// leaves its pedals when it becomes a modulator, and returns when it is heard again; whoever wants a
// modulator in a pedal sends it there afterwards. Gives the sends that follow.
std::map<int, double> SendsThatFollow(const Velmora& velmora, EditState& edits) {
  const uint32_t heard = BlocksHeardAlone(velmora);
  std::map<int, double> changes;
  if (heard == edits.heard) return changes;
  const FXSends sends = SendsOf(velmora);
  for (int slot = 0; slot < kFXSlots; ++slot) {
    if (IsVolumeSlot(slot)) continue;
    for (int b = 0; b < kNumBlocks; ++b) {
      // Only blocks whose state has changed count. If blocks 0 and 1 were heard and now only 0 is,
      // 3 ^ 1 = 2 picks out block 1.
      if (!((heard ^ edits.heard) >> b & 1)) continue;
      const int send = FXSendParamNumber(slot, b);
      // Extracting forgets the old send in any case, so it is brought back at most once.
      const auto lost = edits.lostSends.extract(send);
      if (heard >> b & 1) {
        // A send that the user has set in the meantime is left alone.
        if (lost && !sends.Takes(slot, b)) changes[send] = lost.mapped();
      } else if (sends.Takes(slot, b)) {
        changes[send] = 0;
        edits.lostSends[send] = velmora.GetParam(send)->Value();
      }
    }
  }
  return changes;
}

}  // namespace

std::shared_ptr<const velmora_seq::KeptEdit> EditState::Keep(std::shared_ptr<ProjectEdit> edit) {
  if (!Differ(edit)) return nullptr;
  // Moves the songs out of the edit, so it can't be used again, and Differ has to come first. Each
  // kept song is built upon the one before it, to share what is equal.
  const velmora_seq::KeptSong before(std::move(edit->before), lastSong ? &lastSong->after : nullptr);
  const velmora_seq::KeptSong after(std::move(edit->after), &before);
  lastSong = std::make_shared<const velmora_seq::KeptEdit>(velmora_seq::KeptEdit{before, after});
  return lastSong;
}

bool Velmora::IsRecordingEdits() const {
  return !mEdits->applying && !mApplyingState;
}

void Velmora::BeginEdit() {
  EditState& edits = *mEdits;
  edits.BeHere();
  if (edits.open++ > 0) return;
  // Decided once for the whole edit, so that EndEdit compares only when a sound was stored at the
  // beginning.
  edits.isRecorded = IsRecordingEdits();
  if (!edits.isRecorded) return;
  edits.joinsWaiting = false;
  ReadCurrentSound(*edits.before);
  edits.wasModified = mPresetModified;
}

void Velmora::EndEdit() {
  EditState& edits = *mEdits;
  if (--edits.open > 0) return;
  // What was gathered is taken out before the return for unrecorded edits, or it would turn up in
  // the next one.
  const auto touched = std::exchange(edits.params, {});
  const auto song = std::move(edits.song);
  const auto timing = std::exchange(edits.timing, std::nullopt);
  edits.KeepReplaced();
  if (!edits.isRecorded) return;

  ReadCurrentSound(*edits.after);
  // The song and the host may have moved parameters meanwhile. With equal params on both sides,
  // Difference finds none, and the touched ones are added below with their own old values.
  edits.after->params = edits.before->params;  // only those count that the user has touched
  edits.after->TakeLooks(*edits.before);
  ParamHistoryStep step = Difference(*edits.before, *edits.after);
  for (const auto& [param, value] : touched) {
    const double after = HandValue(param);
    if (std::fabs(after - value) >= kSameValue) step.paramChanges.push_back({param, value, after});
  }
  step.song = edits.Keep(song);
  if (const SongTiming now = Song().Timing(); timing && *timing != now) step.timing = {*timing, now};
  if (step.Empty()) {
    // The edit came to nothing, so the preset counts as modified only if it was before or a song
    // commit still waits.
    mPresetModified = edits.wasModified || Differ(edits.waitingSong);  // a knob that is back left its curve
    return;
  }
  OnEdited();
  if (std::exchange(edits.joinsWaiting, false)) {
    // The knob's curve is in waitingSong, so its parameter waits there too and both become one
    // step. Whatever else the edit changed goes on to a step of its own.
    Join(edits.waitingParams, std::exchange(step.paramChanges, {}));
    if (step.Empty()) return;
  }
  // Waiting changes are older. If this step touches the song, the timing or one of the same
  // parameters, they have to be pushed first, or undo would restore values in the wrong order.
  if (step.song || step.timing || Meet(edits.waitingParams, step.paramChanges)) FlushMidiSequencerHistory();
  edits.history.Push(std::move(step));
}

void Velmora::RecordCopyAction(const std::function<void()>& action) {
  const EditScope edit(*this);
  action();
}

void Velmora::BeginInformHostOfParamChangeFromUI(int paramIdx) {
  if (GetParam(paramIdx)) mParamsHeld[paramIdx] = true;
  Plugin::BeginInformHostOfParamChangeFromUI(paramIdx);
  ShowCurveOf(paramIdx);
  if (!GetParam(paramIdx) || !IsRecordingEdits() || mEdits->draggedParam == paramIdx) return;
  // There is only one open gesture, so one that was left open for another knob is closed before
  // this one starts.
  CommitActiveGesture();
  BeginEdit();
  mEdits->draggedParam = paramIdx;
  Song().RecordTouchedSequencerParameter(paramIdx);
}

void Velmora::EndInformHostOfParamChangeFromUI(int paramIdx) {
  Plugin::EndInformHostOfParamChangeFromUI(paramIdx);
  LeaveCurveOf(paramIdx);
  CommitActiveGesture();
  if (GetParam(paramIdx)) mParamsHeld[paramIdx] = false;  // once the song knows what the hand has done
}

void Velmora::CommitActiveGesture() {
  // Cleared before anything else, so that a nested call finds no gesture and EndEdit runs only
  // once for it.
  const int param = std::exchange(mEdits->draggedParam, -1);
  if (param < 0) return;
  Song().RecordTouchedSequencerParameter(param);
  mEdits->joinsWaiting = false;
  // Has to run before EndEdit: a commit made here with its edit in progress sets joinsWaiting,
  // which EndEdit reads.
  if (ISequencerEditor* song = Song().Editor())
    song->OnKnobReleased(param);  // its curve belongs to the same step
  EndEdit();
}

void Velmora::BeforeParamChangeFromUI(int paramIdx) {
  mEdits->BeHere();
  const double value = HandValue(paramIdx);
  mSongValues[paramIdx] = std::numeric_limits<double>::quiet_NaN();  // a hand's may be the same
  if (!IsRecordingEdits()) return;
  // Taken before the value changes, since SendsThatFollow compares it with who is heard
  // afterwards.
  if (MakesModulators(paramIdx)) mEdits->heard = BlocksHeardAlone(*this);
  if (mEdits->draggedParam < 0) Song().RecordTouchedSequencerParameter(paramIdx);  // where it was until now
  if (mEdits->open > 0) {
    // Keeps the first old value, however often the parameter moves within the edit.
    mEdits->params.try_emplace(paramIdx, value);
  } else {
    mEdits->loose = {{paramIdx, value, value}};
  }
}

void Velmora::NoteFollowingParam(int param, double before) {
  if (mStateLock.IsHeldHere() || !mEdits->IsHere() || !IsRecordingEdits()) return;  // song or host move it
  if (mEdits->open > 0) {
    mEdits->params.try_emplace(param, before);
  } else if (!mEdits->loose.empty()) {
    // Both values are the old one for now; OnParamChangeUI fills in the new one when all followers
    // have moved.
    mEdits->loose.push_back({param, before, before});
  }
}

void Velmora::OnParamChangeUI(int paramIdx, EParamSource source) {
  Plugin::OnParamChangeUI(paramIdx, source);
  mEdits->BeHere();
  if (source == iplug::kHost) ChangeOthers(paramIdx);  // what had to wait for this thread
  if (source != iplug::kUI || !IsRecordingEdits()) return;
  if (MakesModulators(paramIdx)) {
    // Done before loose is taken below, so that followers noted on the way still belong to this
    // change.
    for (const auto& [send, value] : SendsThatFollow(*this, *mEdits)) SetOtherParam(send, value);
  }
  if (mEdits->draggedParam < 0) Song().RecordTouchedSequencerParameter(paramIdx);
  std::vector<ParamChange> changes = std::exchange(mEdits->loose, {});
  for (ParamChange& change : changes) change.after = HandValue(change.paramIdx);
  std::erase_if(changes, [](const ParamChange& c) { return std::fabs(c.after - c.before) < kSameValue; });
  if (mEdits->open == 0) {
    if (changes.empty()) return;
    // Older commits of the song go first, to keep the history in the order of events.
    FlushMidiSequencerHistory();
    mEdits->history.PushLoose(std::move(changes), SteadyNanoseconds());
  }
  OnEdited();
}

void Velmora::RecordMidiSequencerHistory(const Project& before, const Project& after, bool editInProgress) {
  if (!IsRecordingEdits() || velmora_seq::Equal(before, after, false)) return;
  EditState& edits = *mEdits;
  edits.joinsWaiting = editInProgress;
  // A finished commit doesn't merge with what was waiting; that becomes a step before it.
  if (!editInProgress) FlushMidiSequencerHistory();
  // A finished commit within an open edit belongs to that edit's step. All others go to
  // waitingSong, and outside an edit a finished one is flushed at once.
  auto& edit = edits.open > 0 && !editInProgress ? edits.song : edits.waitingSong;
  if (edit) {
    // Commits that follow each other keep the first song before: A to B and B to C become A to C.
    edit->after = after;
  } else {
    edit = std::make_shared<ProjectEdit>(ProjectEdit{before, after});
  }
  if (!editInProgress && edits.open == 0) FlushMidiSequencerHistory();
}

void Velmora::FlushMidiSequencerHistory() {
  ParamHistoryStep step{.paramChanges = std::exchange(mEdits->waitingParams, {})};
  const auto song = std::move(mEdits->waitingSong);
  // By now the waiting changes have been taken out, so they are dropped when nothing may be
  // recorded.
  if (!IsRecordingEdits()) return;
  step.song = mEdits->Keep(song);
  if (!step.Empty()) mEdits->history.Push(std::move(step));
}

void Velmora::ClearHistory() {
  // Closes the open gesture first, so that its step is cleared too instead of arriving afterwards.
  CommitActiveGesture();
  mEdits->waitingSong = nullptr;
  mEdits->waitingParams.clear();
  mEdits->history.Clear();
  mEdits->lastSong = nullptr;
  mEdits->replaced.clear();
  mEdits->replacing.clear();
  mEdits->lostSends.clear();
}

bool Velmora::CanUndo() const {
  const ISequencerEditor* song = Song().Editor();
  // Changes that still wait count as well, since MoveInHistory makes them a step before it goes
  // back.
  return (song && song->HasRecorded()) || mEdits->history.CanUndo() || !mEdits->waitingParams.empty() ||
         Differ(mEdits->waitingSong);
}
bool Velmora::CanRedo() const {
  // A waiting song would be pushed as a new step before the redo.
  return mEdits->history.CanRedo() && !Differ(mEdits->waitingSong);
}

// What is open in the window becomes a step of its own first.
void Velmora::FinishEdits() {
  if (mEditorLink) mEditorLink->FinishEdits();
  CommitActiveGesture();
  FlushMidiSequencerHistory();
}

bool Velmora::MoveInHistory(bool forwards) {
  // What was just played is the newest step, and goes first.
  if (ISequencerEditor* song = Song().Editor(); song && !forwards) song->StoreRecorded(true);
  FinishEdits();
  // An edit that is still open after the gesture was closed has no step yet, so the history
  // mustn't move beneath it.
  if (mEdits->open > 0) return false;
  ParamHistoryStep* step = forwards ? mEdits->history.Redo() : mEdits->history.Undo();
  if (!step) return false;
  if (step->timing) step->timing->Replace(Song().Timing(), forwards);
  // Keeps IsRecordingEdits false during ApplyStep, or taking a step back would be recorded as a
  // new one.
  mEdits->applying = true;
  ApplyStep(*step, forwards);
  mEdits->applying = false;
  Song().KeepRoutes();
  HasChanges();
  return true;
}
bool Velmora::UndoParamChange() {
  return MoveInHistory(false);
}
bool Velmora::RedoParamChange() {
  return MoveInHistory(true);
}

void Velmora::EditSound(const std::function<void(SoundRecord&)>& edit) {
  const EditScope scope(*this);
  const auto before = CurrentSound(false);
  // The change works on a copy, and only the difference is applied to the instrument.
  const auto after = std::make_unique<SoundRecord>(*before);
  edit(*after);
  const ParamHistoryStep step = Difference(*before, *after);
  if (IsRecordingEdits()) {
    // EndEdit looks only at touched parameters, so each changed one is noted with its old value
    // before ApplyStep moves it.
    for (const ParamChange& change : step.paramChanges)
      mEdits->params.try_emplace(change.paramIdx, change.before);
  }
  ApplyStep(step, true);
  // Still within the scope, so that what follows from the change falls into the same edit.
  FollowArpSwitches();
  Song().SyncSequencerCarrierModulatorRouting();
}
