/*
 * Builds the song editor's window and the room it stands on, and ties both to the instrument. The
 * room owns the services, the recording and the four parts that are added to the window. While it
 * lives it is the instrument's sequencer editor: what the instrument reports about moved
 * parameters and finished takes goes through it to the one SongRecording. The card gets the window
 * together with a shared hold on the room.
 */
#include "editor/services.h"
#include "editor/song/file_part.h"
#include "editor/song/lane_part.h"
#include "editor/song/midi_seq_overlay.h"
#include "editor/song/note_part.h"
#include "editor/song/record_part.h"
#include "editor/velmora/cards.h"
#include "editor/velmora/velmora_files.h"
#include "editor/velmora/velmora_record.h"
#include "editor/velmora/velmora_song.h"
#include "instrument/core/song/mic_take.h"
#include "instrument/core/song/sequencer_editor.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/core/velmora.h"

namespace editor {
namespace {

// What the song's editor stands on, with the parts that were added to it.
class SongRoom final : public ISequencerEditor {
 public:
  SongRoom(Velmora& velmora, controls::Host& host, const controls::CardStack& cards)
      : mVelmora(velmora),
        mCards(cards),
        mSong(velmora),
        mPlayed(velmora),
        mStored(velmora),
        editor(new MidiSeqOverlay(host, mSong)) {
    // The parts are declared further down but are already built here, as the constructor's body
    // runs after the last member is initialised.
    editor->AddPart(mRecord);
    editor->AddPart(mNotes);
    editor->AddPart(mLanes);
    editor->AddPart(mFiles);
    mRecording.steps.onStep = [this](const velmora_seq::NoteChoice& notes) { mNotes.Desk().Choose(notes); };
    mRecording.takesKeys = [this] { return TakesKeys(); };
    // Registered last, so that a call from the instrument finds the parts and callbacks in place.
    // The destructor takes it back before the members go.
    mVelmora.Song().SetSequencerEditor(this);
  }
  ~SongRoom() override { mVelmora.Song().SetSequencerEditor(nullptr); }

  void OnParamRecordChanged(uint32_t) override { mRecording.OnArmed(); }
  void RecordAutomationPoint(int track, int param, float value, bool isHeld) override {
    mRecording.OnMove(track, param, value, isHeld);
  }
  void OnKnobReleased(int param) override { mRecording.OnLetGo(param); }
  bool HasRecorded() const override { return mRecording.HasPlayed(); }
  void PutRecordedInto(velmora_seq::Project& copy) const override { mRecording.PutInto(copy); }
  void StoreRecorded(bool everything) override {
    mRecording.Store(everything);
    const SequencerState& state = mVelmora.Song().mSequencer;
    // The voice is left alone only while the song both records and plays. In the other cases the
    // take is closed, and it is followed further if the editor is seen.
    if (!(state.mSeqRecording && state.transport.IsPlaying())) TakeVoice(!editor->IsHidden());
  }
  void FinishRecording() override {
    mRecording.Finish();
    TakeVoice(false);
  }

 private:
  // What was sung until now comes to the disk a moment later.
  void TakeVoice(bool isOpen) {
    mVelmora.Song().Mic().Finish();
    mRecording.Follow(isOpen);
  }
  // Once a frame. Large keys that were opened over the editor play for it.
  bool TakesKeys() {
    const bool isSeen = !editor->IsHidden(), hasKeys = mCards.IsOpen(controls::CardId::kBigKeys);
    const controls::Card* keys = mCards.Find(controls::CardId::kBigKeys);
    // The flag remembers that the big keys came up over the editor. If the editor was seen last
    // frame and the keys are open now, it turns true and stays so while they are open, even with
    // the editor hidden. Once they close it lasts only as long as their card is waiting. Keys
    // opened without the editor seen before leave it false.
    mIsBelowKeys = hasKeys ? mIsBelowKeys || mWasSeen : mIsBelowKeys && keys && keys->IsWaiting();
    // Set after the flag above is worked out, which needs the value of the frame before.
    mWasSeen = isSeen;
    return isSeen || (hasKeys && mIsBelowKeys);
  }

  Velmora& mVelmora;
  const controls::CardStack& mCards;
  bool mWasSeen = false, mIsBelowKeys = false;
  VelmoraSong mSong;
  VelmoraRecord mPlayed;
  VelmoraFiles mStored;

 public:
  MidiSeqOverlay* const editor;  // the window's

 private:
  // Members are built in the order they are declared: the tools come from the window, the
  // recording needs the tools and mPlayed, and the parts need these in turn. Moving one of them up
  // would read a member that is not built yet.
  SongTools& mTools = editor->Tools();
  SongRecording mRecording{mTools.model, mTools.transport, mPlayed, mPlayed};
  RecordPart mRecord{mTools, mRecording, mPlayed, *editor};
  NotePart mNotes{mTools};
  LanePart mLanes{mTools, mPlayed, *editor};
  FilePart mFiles{mTools, mStored, *editor};
};

}  // namespace

MadeCard MakeSongCard(const CardMaking& making) {
  const auto room = std::make_shared<SongRoom>(making.velmora, making.services.host, making.services.cards);
  // The listener holds the window's pointer and not the room, so listening does not keep the room
  // alive.
  making.services.notices.Listen([editor = room->editor](IEditorLink::Notice notice, int) {
    if (notice == IEditorLink::kNewSound) editor->BeginAnew();
  });
  return {room->editor, room};
}

}  // namespace editor
