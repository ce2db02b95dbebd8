#pragma once

#include "editor/song/copy_row.h"
#include "editor/song/song_transport.h"
#include "instrument/sequencer/note_edits.h"

namespace editor {

std::string_view WhyNoRoom(const velmora_seq::Project& song);  // for a copy, and what helps

// What buttons and keys share. Notes and lanes have their own meaning of them, see SongPart.
enum class SongCommand { kCopy, kPaste, kJoin, kMirror, kDelete };

// What buttons, keys and menus do with the song. Each is one undo step. [UI thread]
class SongCommands {
 public:
  enum Clear { kCancel, kChosenTracks, kAllTracks, kNoteClips, kAudioClips };

  SongCommands(SongModel& model, SongTransport& transport) : mModel(model), mTransport(transport) {}

  bool Can(SongCommand command) const;
  void Do(SongCommand command);

  void Copy();
  void CopyNotes(const velmora_seq::NoteChoice& notes);  // of the open clip, as one of their own
  // At the position of the song. While it rests there since the copy was taken, it comes behind the original,
  // and the next one behind it.
  void Paste();
  void FollowCopies();  // once a frame: an undo of PASTE brings its position back
  bool CanJoin() const;
  void Join();
  void Split();  // at the position of the song, on the nearest line while it plays
  void Mirror();
  void Delete();
  void Unlink();
  void Reverse();
  void Resample();
  void Place(int row, double beat);
  void ClearSong(Clear what);

  void LinkTracks();
  void UnlinkTracks(int group);
  void ToggleMute(int row);
  void ToggleSolo(int row);
  void ToggleLanes(int row);

  void SetLength(std::string_view bars);  // as it was typed; ignores what is no number of bars
  int Bars() const;
  void AddRegion(double start, double end);
  void RemoveRegion(int region);
  void NameRegion(int region, std::string_view name);
  void RemoveLoop();

  // And arms their tracks, unless all hear the keys because nobody has chosen one yet.
  void Choose(std::vector<uint32_t> clips);

 private:
  void CopyFrom(const velmora_seq::Project& song, const velmora_seq::ClipSet& clips);
  void PasteGuests();
  void GoBehind(const velmora_seq::ClipSet& copy, double next, double cursor);
  void TellLeftOut(int rows);
  template <class Change>
  void ChangeFocusedClip(Change change);

  SongModel& mModel;
  SongTransport& mTransport;
  CopyRow<velmora_seq::ClipSet> mCopies;
  int mMoves = -1;     // of the playhead, since clips were copied or pasted last
  uint64_t mSeen = 0;  // revision of the song
};

}  // namespace editor
