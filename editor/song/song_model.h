#pragma once

#include <functional>
#include <optional>
#include <string_view>
#include <vector>

#include "editor/song/song_selection.h"
#include "editor/song/song_services.h"
#include "editor/timeline/beat_grid.h"
#include "editor/timeline/time_axis.h"
#include "instrument/sequencer/arrivals.h"

namespace editor {

enum class SongTool { kSelect, kEdit, kErase };

// What of the song is in view.
struct SongView {
  TimeAxis time;
  float rowZoom = 1;  // how much higher than usual rows are
  float scrollY = 0;  // what is scrolled away above, in UI units
  // What could be scrolled when it was laid out last. Rows that close leave their room below until somebody
  // scrolls, or the others would slide down below the pointer.
  float height = 0;
  // Comes into view as soon as it has its place, -1: none. For what comes from elsewhere: a tap never moves
  // what lies below the pointer.
  int rowToShow = -1;
  bool isZoomed = false;  // the user has chosen the rows' height
  uint32_t openClip = 0;  // whose notes are being edited in place of the arrangement, 0: none
  double noteCursor = 0;  // in beats of that clip: where the next paste goes, and a step
};

// The song as its editor has it: a copy to work on, what is chosen there, and what is in view. Whoever shows
// something reads it here. Whoever changes the song does so in a SongEdit. [UI thread]
class SongModel {
 public:
  // Knows no song before the first Follow.
  explicit SongModel(SongServices& services) : fromFiles(services.FromFiles()), mServices(services) {}
  SongModel(const SongModel&) = delete;
  SongModel& operator=(const SongModel&) = delete;

  const velmora_seq::Project& Song() const { return mSong; }
  SongServices& Services() { return mServices; }
  const SongServices& Services() const { return mServices; }

  // Takes over what others have changed. Edits that are open go on when only tempo, meter or a solo switch
  // differ; otherwise they are lost.
  void Follow();
  // Lays the lanes that follow their knobs to where these stand, 0 to 1. That is no edit.
  void LayLanes(const std::function<float(int32_t target)>& valueOf);
  // Grows with every change of the song, of what is chosen, or of the view. Those who change these two say
  // so.
  uint64_t Revision() const { return mRevision; }
  void Touch() { ++mRevision; }
  // Grows when the copy was replaced: by undo, a preset, or another editor.
  uint64_t Replacements() const { return mReplacements; }
  bool IsBeingEdited() const { return mEdits > 0; }

  // The clip, null for one that is gone.
  const velmora_seq::Item* Clip(uint32_t identity) const;
  velmora_seq::ClipPlace Place(uint32_t identity) const { return velmora_seq::FindClip(mSong, identity); }
  const velmora_seq::Item* FocusedClip() const { return Clip(selection.Focused()); }
  int FocusedRow() const;
  // The end that a hand on this half of the clip can pull is its beginning. One at bar 1 that is as short as
  // the grid allows has only the other.
  bool PullsStart(const velmora_seq::Item& clip, bool isLeftHalf) const;

  int RelatedTracks(int tracks, bool withArpeggiators = false) const;
  // Who hears the keys: the blocks' tracks that were chosen, bit by bit. Until somebody chooses a row or a
  // clip, these are all whose blocks are on, so that the song may be opened on any sound. While something is
  // recorded, it stays on its tracks; what is chosen meanwhile counts afterwards.
  int ArmedTracks() const { return mArmed ? *mArmed : mServices.BlocksOn(); }
  int ChosenTracks() const { return mArmed.value_or(0); }
  // Also when it is none of the blocks', but the row of a voice or of the macros.
  bool HasChosenTracks() const { return mArmed.has_value(); }
  // Somebody points at them, or only at clips there: what comes from elsewhere next doesn't follow these.
  void Arm(int tracks, bool areMeant = true);
  void ArmChosenTracks(bool areMeant = false);
  // The armed tracks with all that arpeggiators tie to them. Keys play these, and are recorded on them.
  int KeyTracks() const { return RelatedTracks(ArmedTracks(), true); }
  void HasArrived() { mAreMeant = false; }  // they were meant for it
  // For music from elsewhere, see FindRows.
  velmora_seq::Stage PlayedOn(const std::vector<velmora_seq::Tune>& tunes) const;
  // Whoever brings music to a row whose block sleeps wants to hear it: the block is switched on, in the same
  // undo step. Edits do that by themselves; here it is for keys that are being played into the song. One that
  // belongs to a block that is on was switched off by hand, and stays so.
  void WakeBlocks(int tracks);
  // Rows of a new sound that nobody has set get levels at which they fit together, once others are woken by
  // keys or by music from elsewhere. The next piece may need less room, or more.
  void ShareRoom(int woken);
  int Sleeping(int tracks) const;  // of these, with all that belong to them
  void SetRecording(bool on);
  bool IsRecording() const { return mIsRecording; }  // or a bar is being counted in
  // For what is recorded there always is a track: if none is armed, those that were armed last.
  void ArmForRecording();
  // Another sound has come: nothing is chosen in it yet.
  void BeginAnew();
  // A row, with its relatives if it is a block's.
  void ChooseRow(int row);

  double Bar() const { return mSong.BeatsPerBar(); }
  BeatGrid Grid() const { return Grid(view.time.Shown()); }
  BeatGrid Grid(double shown) const { return {shown, mSong.meterNum, 4.0 / mSong.meterDen, mSong.length}; }
  double Snap(double beat) const { return SnapTo(beat, Grid().step); }

  SongSelection selection;
  int row = -1;                   // the one that has the focus while no clip has, -1 none
  bool isChoosingTracks = false;  // headers are added one by one
  bool awaitsVoice = false;       // it comes a moment after its take, and is chosen then
  SongTool tool = SongTool::kEdit;
  velmora_seq::ClipBoard clipboard;
  // What was copied in another song, and its clips here once it was pasted. As long as any of these is there,
  // the clipboard has them as they lie here.
  velmora_seq::ClipBoard guests;
  velmora_seq::ClipSet pastedGuests;
  velmora_seq::FileMusic& fromFiles;
  SongView view;

  // Run before an edit begins: what is being recorded or auditioned ends, and may make an edit of its own.
  std::vector<std::function<void()>> beforeEdit;
  // Ends what the hand on the editor does, as Escape does. While that hand itself acts, nothing happens.
  std::function<void()> endHand = [] {};
  // Asks the user. Nothing follows when he cancels.
  using Then = std::function<void(bool yes)>;
  std::function<void(const std::string& question, Then then)> ask = [](const std::string&, Then) {};
  void Settle();  // runs those before an edit, and follows the song
  // While it is set, what is played makes one undo step together, until FlushMidiSequencerHistory or somebody
  // else's edit.
  bool keepsStepOpen = false;

 private:
  friend class SongEdit;

  void Load();
  bool Adopt();
  bool Commit(bool keepsStep);
  void Refresh();  // what depends on the copy, after it has changed
  int TracksOfChosen() const;
  bool AreBare(int tracks) const;  // they sleep, and no clip lies there
  void ForgetArmed();
  void LeaveBareRows();
  void BlendIn(int blocks);
  int TracksWithNewMusic() const;

  SongServices& mServices;
  velmora_seq::Project mSong, mCommitted;
  std::optional<int> mArmed, mArmedBefore;  // the latter: when there were any last. None: nobody has chosen
  bool mAreMeant = false;                   // see Arm
  bool mIsRecording = false, mIsChoiceWaiting = false;  // until the recording ends
  int mBlocksOn = 0;                                    // as they were seen last
  int mWoken = 0;                                       // see BlendIn
  uint64_t mGeneration = 0, mRevision = 1, mReplacements = 0;
  int mEdits = 0;        // open ones, within each other
  bool mIsLost = false;  // what they work on was replaced
};

// The scope of every change of the song. In the end links are brought up to date, the sound gets the song,
// and all of it is one undo step. One within another belongs to that. What the song can't hold is refused:
// the user hears why, and the song is as it was.
class SongEdit {
 public:
  // A command first ends what a hand does, whoever gives it. What arrives by itself, such as a render, leaves
  // the hand alone, and has to wait while the song is being edited. So does what is played into the song.
  enum class By { kCommand, kArrival, kPlayer };
  explicit SongEdit(SongModel& model, By by = By::kCommand);
  ~SongEdit() { Finish(); }
  SongEdit(const SongEdit&) = delete;
  SongEdit& operator=(const SongEdit&) = delete;

  // Ends it before its scope does. False when the song is as it was because it couldn't be changed.
  bool Finish();
  void Cancel();  // nothing has happened
  // The song was replaced meanwhile: what was kept of it names nothing any more.
  bool IsLost() const { return mModel.mIsLost; }

  velmora_seq::Project& song;  // the model's
  // Clips that are new on their tracks: relatives get copies.
  velmora_seq::ClipSet arrived;

 private:
  SongModel& mModel;
  const By mBy;
  bool mIsOpen = true;
};

}  // namespace editor
