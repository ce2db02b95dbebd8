/*
 * Carries notes and sound between the song and the disk: MIDI files are imported and exported, the
 * song is rendered to a file or onto a new audio track, and sound files become clips. Press turns
 * clicks into menus, dialogs and gestures; the work goes on in callbacks that run once a path is
 * chosen, a sound is fetched or a render is done. The song may change in between, so those
 * callbacks keep a track's identity instead of its row, or values copied beforehand. A render only
 * waits in mStart until the next Follow starts it, and Follow also keeps the percentage that the
 * render button shows.
 */
#include "editor/song/file_part.h"

#include <bit>
#include <cmath>
#include <filesystem>

#include "controls/cards/hint_overlay.h"
#include "controls/text.h"
#include "editor/song/midi_import_dialog.h"
#include "editor/song/song_arrivals.h"
#include "editor/song/song_colors.h"
#include "editor/song/song_gestures.h"
#include "framework/graphics/dialogs/file_chooser.h"
#include "framework/graphics/graphics.h"
#include "instrument/sequencer/clip_edits.h"
#include "instrument/sequencer/limits.h"
#include "support/files.h"
#include "support/names_by_time.h"
#include "support/sound_names.h"
#include "support/text.h"

namespace editor {

using namespace velmora_seq;

namespace {

constexpr char kNoMidi[] = "The file can't be read as MIDI, or it has no notes.";
constexpr char kTooLong[] = "The file is longer than a song can be: its end was left out.";
constexpr char kOneTempo[] = "The file gets faster or slower. A song has one tempo: its first one was kept.";
constexpr int kTicks = 480;  // of a quarter note
// Stands in for the length of a sound that reports zero seconds or less.
constexpr double kBarsWithoutLength = 1;
// Lets a loop start that lies a rounding error before a bar line still count as being on it.
constexpr double kHair = 0.001;  // beats

// Calls itself for each inner folder and gives every level the same function, so a file can be
// chosen at any depth. Folders are listed before files.
std::unique_ptr<IPopupMenu> FolderMenu(const SampleFolder& folder, const IPopupMenu::Function& choose) {
  auto menu = std::make_unique<IPopupMenu>();
  for (const SampleFolder& inner : folder.folders) menu->AddItem(inner.name, FolderMenu(inner, choose));
  // The label is only for reading. The full path travels as the item's subject, which is what the
  // function from AskForSound looks at.
  for (const SampleFolder::File& file : folder.files)
    menu->AddItem(TimeFirst(std::filesystem::path(file.path).stem().string()), 0)->SetSubject(file.path);
  if (menu->NItems() == 0) menu->AddItem("(Empty)", -1, IPopupMenu::kDisabled);
  menu->SetFunction(choose);
  return menu;
}

// Standard MIDI files open with the four letters "MThd". A file that can't be opened or is shorter
// than that gives false.
bool BeginsLikeMidi(const std::string& path) {
  InputFile file;
  char start[4] = {};
  return file.Open(path) && file.ReadAt(0, start, 4) == 4 && std::string_view(start, 4) == "MThd";
}

// Whoever has forgotten that a loop is marked misses the rest of the song.
std::string LoopText(const SongModel& model) {
  const Project& song = model.Song();
  if (!song.HasLoop()) return "";
  // Bars are counted from 1. With bars of 4 beats, a loop from beat 8 to 16 gives 8 / 4 + 1 = 3 as
  // the first bar.
  const auto first = std::lround(SnapDown(song.loopStart + kHair, model.Bar()) / model.Bar()) + 1;
  // The end is the line behind the last bar, so nothing is added: beat 16 gives 16 / 4 = 4, hence
  // "bars 3 to 4". A loop from 8 to 12 gives 3 for both, hence "bar 3".
  const auto last = std::lround(SnapUp(song.loopEnd, model.Bar()) / model.Bar());
  return " It holds only the loop: " +
         (first < last ? "bars " + std::to_string(first) + " to " : std::string("bar ")) +
         std::to_string(last) + ".";
}

// Below 0.05 dB the one decimal would read 0.0, so nothing is said. A value of -1.5 gives "It is
// 1.5 dB quieter than the song." The leading space lets it follow another sentence.
std::string LevelText(double raised) {
  if (std::fabs(raised) < 0.05) return "";
  return " It is " + FixedText(std::fabs(raised), 1) + " dB " + (raised > 0 ? "louder" : "quieter") +
         " than the song.";
}

}  // namespace

// --- Buttons

bool FilePart::Handles(SongButton button) const {
  return button == SongButton::kImport || button == SongButton::kRender;
}

// On audio rows after the first, this button removes the track, as Press shows. The first audio
// row is left out here, in Press and in RemoveAudioTrack; the three must agree.
bool FilePart::Handles(HeaderButton button, int row) const {
  return button == HeaderButton::kArm && row > kFirstAudioRow;
}

bool FilePart::IsOn(SongButton button) const {
  return button == SongButton::kRender && mServices.IsRenderRunning();
}

// Goes by the percentage that Follow stored, not by the services, so the text changes only when
// Follow has touched the model. A negative percentage means that no render is shown.
std::string FilePart::LabelOf(SongButton button) const {
  if (button != SongButton::kRender || mShownPercent < 0) return {};
  return mIsCancelled ? "CANCELLING" : "RENDER " + std::to_string(mShownPercent) + "%";
}

std::string_view FilePart::HintFor(const SongTarget& target, float, float) const {
  return IsOn(SongButton::kRender) && target.Is(SongButton::kRender)
             ? "Render: Cancel the audio render in progress."
             : "";
}

void FilePart::Follow(bool) {
  if (!mTools.model.IsBeingEdited()) mServices.Follow();
  // mStart is emptied before the call, so a render starts once, and one that is requested during
  // the call waits for the next Follow. Starting comes before the percentage is read, so a new
  // render can show at once.
  if (const auto start = std::exchange(mStart, nullptr)) start();
  // The fraction is cut off, not rounded: 0.999 shows as 99%.
  const int percent = mServices.IsRenderRunning() ? static_cast<int>(100 * mServices.RenderProgress()) : -1;
  // Touches the model only when the whole number differs, not on each call.
  if (std::exchange(mShownPercent, percent) != percent) mTools.model.Touch();
}

void FilePart::Draw(IGraphics& g, const SongPlaces& places) {
  const IRECT& add = places.addAudioTrack;
  if (mTools.model.view.openClip != 0 || !add.Intersects(places.rows)) return;
  // Keeps a button that is scrolled partly out of the rows from being drawn over its surroundings.
  // The call without a region at the end lifts this again.
  g.PathClipRegion(places.rows);
  const IRECT name{places.content.L, add.T - 4 * places.unit, places.lanes.L, add.B + 4 * places.unit};
  controls::DrawFittedText(g, {12 * places.unit, song::kAudio, kBoldFont}, "AUDIO TRACKS", name.Inset(6, 0));
  g.FillRoundRect(mTools.held.takesNewTrack ? song::kAudio : song::kFace, add, 3 * places.unit);
  g.DrawRoundRect(song::kFaceLine, add, 3 * places.unit);
  controls::DrawFittedText(g, {12 * places.unit, song::kText, kBoldFont}, "+ ADD AUDIO TRACK",
                           add.Inset(6, 0));
  g.PathClipRegion();
}

// Returns null for a press that is not for this part. A press that has done its work at once
// returns a plain gesture, so that it still counts as taken.
SongGesturePtr FilePart::Press(const SongTarget& target, const SongPointer& at) {
  // A click asks for a sound; a drag is the arrangement's.
  class AskHere final : public SongGesture {
   public:
    AskHere(FilePart& part, SongGesturePtr usual, int row)
        : mPart(part), mUsual(std::move(usual)), mRow(row) {}
    // The first move ends this gesture either way: the usual one takes over, or whatever it
    // returns in its place. mUsual may be empty afterwards, so the caller must go on with the
    // returned gesture and drop this one. Release below is therefore reached only by a press that
    // was not dragged.
    SongGesturePtr Move(const SongPointer& at) override {
      SongGesturePtr next = mUsual->Move(at);
      return next ? std::move(next) : std::move(mUsual);
    }
    double HoldSeconds() const override { return mUsual->HoldSeconds(); }
    SongGesturePtr Hold(const SongPointer& at) override { return mUsual->Hold(at); }
    // Uses the point of the press, not of the release, for both the beat and the menu's position.
    void Release(const SongPointer& at) override {
      mPart.mTools.model.ChooseRow(mRow);
      mPart.AskForSound(mRow, mPart.mTools.model.view.time.TimeAt(at.pressX),
                        IRECT::Around(at.pressX, at.pressY, 4, 4));
    }

   private:
    FilePart& mPart;
    SongGesturePtr mUsual;
    const int mRow;
  };

  const bool isAudio = target.row >= kFirstAudioRow;
  if (target.kind == SongTarget::kRow && isAudio && mTools.model.tool == SongTool::kEdit) {
    // The arrangement decides first. If it has no gesture for this press, null is passed on and no
    // menu will open.
    SongGesturePtr usual = PressOn(mTools, target, at);
    return usual ? std::make_unique<AskHere>(*this, std::move(usual), target.row) : nullptr;
  }
  if (target.Is(SongButton::kImport)) {
    AskForMidiFile();
  } else if (target.Is(SongButton::kRender)) {
    AskHowToRender();
  } else if (target.kind == SongTarget::kAddAudioTrack) {
    AddAudioTrack();
  } else if (target.Is(HeaderButton::kArm) && target.row > kFirstAudioRow) {
    RemoveAudioTrack(target.row);
  } else {
    return nullptr;
  }
  return std::make_unique<SongGesture>();
}

// --- MIDI

void FilePart::AskForMidiFile() {
  AskForFile(*mEditor.Graphics(), "Import a MIDI File", "mid midi",
             [this](const std::string& path, const std::string&) {
               if (!path.empty()) ImportMidiFile(path);
             });
}

// The ending is compared in lower case, so "Song.MID" passes; the content is read only when the
// ending doesn't fit. True means that the file was taken for MIDI, even if the import then reports
// that it can't be read.
bool FilePart::TakeFile(const std::string& path) {
  const std::string ending = LowerAscii(std::filesystem::path(path).extension().string());
  if (ending != ".mid" && ending != ".midi" && !BeginsLikeMidi(path)) return false;
  ImportMidiFile(path);
  return true;
}

void FilePart::ImportMidiFile(const std::string& path) {
  // Shared, because the dialog and the arrival's callbacks still need the parsed file after this
  // method has returned.
  auto file = std::make_shared<ParsedMidiSong>();
  if (!ReadMidiFileFromDisk(path, *file) || file->tracks.empty()) return Tell(kNoMidi);
  SongModel& model = mTools.model;
  model.Settle();  // another sound may have come while the editor was closed
  ImportedRows originals;
  // One entry for each track: 1 for an original, 0 for a copy of another track, which is left out
  // by default.
  for (size_t t = 0; t < file->tracks.size(); ++t) originals.push_back(!IsCopy(*file, t));
  // With a single original there is nothing to ask, so the dialog is skipped. Two tracks of which
  // the second is a copy give {1, 0} and come in directly.
  if (std::count(originals.begin(), originals.end(), 1) == 1) return TakeMidi(file, originals, true, false);
  std::vector<Tune> tunes;
  for (const ParsedMidiTrack& track : file->tracks) tunes.emplace_back().Add(track.notes);
  // A copy to try the seating on. The dialog's first suggestion is worked out here without
  // touching the real song.
  Project song = model.Song();
  Stage stage = model.PlayedOn(tunes);
  // If others make way for the file, the suggestion must reckon with their rows being free and the
  // song being empty.
  if (const std::optional<int> asleep = MakesWay(model, stage)) {
    stage.on &= ~*asleep;
    EmptySong(song);
  }
  const int instrument = RowsOfInstrument(song, stage);
  std::vector<std::vector<int>> blocks;
  for (size_t t = 0; t < tunes.size(); ++t) {
    // Added before copies are skipped, so that blocks keeps the same index as the file's tracks; a
    // copy has an empty list.
    std::vector<int>& its = blocks.emplace_back();
    if (!originals[t]) continue;
    // Each seat is a set of row bits, of which the lowest one names the block: binary 1100 gives
    // 2.
    for (const int rows : SeatsFor(song, stage, tunes[t])) its.push_back(std::countr_zero(unsigned(rows)));
  }
  const MidiImportChoice first =
      instrument != 0 ? MidiImportChoice(file->tracks, instrument, model.Services().AreDrums(instrument))
                      : MidiImportChoice(std::move(blocks));
  mEditor.Graphics()->ShowDialog([=, this]() -> std::unique_ptr<DialogControl> {
    return std::make_unique<MidiImportDialog>(std::filesystem::path(path).filename().string(), file->tracks,
                                              first, [=, this](const MidiImportChoice& choice) {
                                                TakeMidi(file, choice.Rows(), choice.IsTogether(),
                                                         choice.IsByHand());
                                              });
  });
}

// A zero in rows leaves a track out. Together, all tracks form one tune and no rows are requested;
// apart, each track is a tune with its own requested rows.
void FilePart::TakeMidi(std::shared_ptr<const ParsedMidiSong> file, ImportedRows rows, bool areTogether,
                        bool isByHand) {
  Arrival arrival{.isByHand = isByHand, .isFile = true};
  // Rows of {4, 0, 2} taken apart give tunes 0 and 1 for the first and third track. The skipped
  // one keeps a 0 that is never read, as put checks its row first.
  std::vector<size_t> tuneOf(rows.size());  // of each track that comes
  for (size_t t = 0; t < rows.size(); ++t) {
    if (rows[t] == 0) continue;
    if (!areTogether) arrival.rows.push_back(rows[t]);
    if (!areTogether || arrival.tunes.empty()) arrival.tunes.emplace_back();
    tuneOf[t] = arrival.tunes.size() - 1;
    arrival.tunes.back().Add(file->tracks[t].notes);
  }
  arrival.timing = {file->tempo, file->meterNum, file->meterDen};
  // Written by put and read by then. Both lambdas hold their own copies of what they capture, so
  // the flag has to be shared.
  const auto isTooLong = std::make_shared<bool>();
  // What counts is the rows that were found, one entry for each tune, not those that were
  // requested. Tracks of the same tune land on the same rows.
  arrival.put = [=](Project& song, const std::vector<int>& found, bool) -> std::string_view {
    ImportedRows its = rows;
    for (size_t t = 0; t < its.size(); ++t)
      if (its[t] != 0) its[t] = found[tuneOf[t]];
    song = ImportMidi(song, *file, its);
    *isTooLong = IsTooLong(*file, its);
    return {};
  };
  arrival.then = [=, this](std::vector<uint32_t> clips) {
    mTools.model.selection.Choose(std::move(clips));
    if (!mTools.transport.IsPlaying()) mTools.transport.MoveTo(0);
    if (*isTooLong) Tell(kTooLong);
    // Said only if the song has in fact taken on the file's tempo; otherwise the message would be
    // untrue.
    if (file->changesTempo && mTools.model.Song().tempo == file->tempo) Tell(kOneTempo);
  };
  Receive(mTools.model, mTools.transport, std::move(arrival));
}

void FilePart::ExportMidi() {
  const Project& song = mTools.model.Song();
  const auto tracks = MidiTracksOf(song);
  if (tracks.empty()) return Tell("There are no notes on the OSC tracks.");
  // The bytes are made before the dialog opens, so the file holds the song as it was when the
  // export was chosen.
  mEditor.Graphics()->PromptForFile(
      NameByTime("Velmora_Midi_", ".mid"), "", EFileAction::Save, "mid midi",
      [this, bytes = WriteMidiSong(tracks, song.tempo, song.meterNum, song.meterDen, kTicks)](
          const std::string& path, const std::string&) {
        std::string error;
        if (path.empty()) return;
        if (WriteFile(path, bytes, &error)) {
          TellWhere(path);
        } else {
          Tell(error);
        }
      });
}

// --- Renders

void FilePart::AskHowToRender() {
  // While a render runs, the same button cancels it and no menu opens. The flag is set before the
  // call, so that the render's callback can tell a cancel from another early end.
  if (mServices.IsRenderRunning()) {
    mIsCancelled = true;
    mTools.model.Touch();
    return mServices.CancelOfflineRender();
  }
  // The menu is shared with AskForSound, so it is emptied and given its function anew each time.
  mMenu.Clear();
  mMenu.AddItem("Render to Track", 0);
  mMenu.AddItem("Render to File", 1);
  mMenu.AddItem("AV Render to File", 2);
  mMenu.AddItem("Export MIDI", 3);
  mMenu.SetFunction([this](IPopupMenu* menu) {
    const auto* item = menu->GetChosenItem();
    if (!item) return;
    if (item->GetTag() == 0) RenderToTrack();
    if (item->GetTag() == 1) RenderToFile(false);
    if (item->GetTag() == 2) RenderToFile(true);
    if (item->GetTag() == 3) ExportMidi();
  });
  mEditor.Graphics()->CreatePopupMenu(mEditor, mMenu, mTools.places.Of(SongButton::kRender));
}

// Renders the loop if there is one, else the whole song. The range is fixed here, though the start
// waits for Follow; a second call before that replaces the first.
void FilePart::Render(const std::string& path, FileServices::Done done, RenderKind kind) {
  const Project& song = mTools.model.Song();
  const double start = song.HasLoop() ? song.loopStart : 0, end = song.HasLoop() ? song.loopEnd : song.length;
  mIsCancelled = false;
  // What is being recorded, or about to be, ends here.
  if (mTools.model.IsRecording()) mTools.transport.Stop();
  mStart = [=, this, done = std::move(done)] { mServices.StartOfflineRender(start, end, path, done, kind); };
}

void FilePart::RenderToFile(bool video) {
  const std::string name = video ? NameByTime("AV_Render_", ".mp4") : NameByTime("Render_", ".wav");
  const auto render = [=, this](const std::string& path, const std::string&) {
    // The loop's text is made before the render starts, since the loop may be moved while it runs.
    const auto tell = [=, this, part = LoopText(mTools.model)](const FileServices::Rendered& rendered) {
      if (!rendered.problem.empty()) return Tell(rendered.problem);
      if (rendered.isComplete) return TellWhere(path, part + LevelText(rendered.raised));
      // A cancel was the user's own wish and needs no message.
      if (!mIsCancelled)
        Tell("The render has ended early, with the sound that it played. No file was written.");
    };
    if (!path.empty()) Render(path, tell, video ? RenderKind::kFilm : RenderKind::kFile);
  };
  mEditor.Graphics()->PromptForFile(name, "", EFileAction::Save, video ? "mp4" : "wav", render);
}

void FilePart::TellWhere(const std::string& path, const std::string& more) {
  controls::TellWhere(*mEditor.Graphics(), mTools.places.Of(SongButton::kRender), path, more);
}

void FilePart::RenderToTrack() {
  const std::filesystem::path folder = mServices.RenderFolder();
  std::error_code error;
  std::filesystem::create_directories(folder, error);
  const std::string path = FreePath(folder / NameByTime("Render_", ".wav")).string();
  const Project& song = mTools.model.Song();
  // Start, length and tempo are taken now and not when the render is done, so the clip lies where
  // its sound came from even if the loop has changed since.
  const float start = song.HasLoop() ? song.loopStart : 0;
  const float length = song.HasLoop() ? song.loopEnd - song.loopStart : song.length;
  Render(path, [this, path, start, length, tempo = song.tempo](const FileServices::Rendered& rendered) {
    if (!rendered.problem.empty()) return Tell(rendered.problem);
    if (!rendered.isComplete) return;
    SongEdit edit(mTools.model, SongEdit::By::kArrival);  // the track and its clip are one step
    const int row = AddAudioTrack(edit);
    if (row < 0)
      return Tell("The render is kept as " + path + ", but the song has no room for another track.");
    AudioTrack& track = edit.song.audioTracks[row - kFirstAudioRow];
    // The render's level becomes the track's gain, held between 0 and 2: a level of 2.6 gives 2.
    track.gain = static_cast<float>(std::clamp(rendered.level, 0.0, 2.0));
    Item clip;
    clip.identity = NewIdentity();
    clip.start = start;
    clip.length = length;
    clip.samplePath = path;
    // The song's tempo may have changed during the render, so the earlier and the present one are
    // both passed.
    KeepOnBeat(clip, tempo, edit.song.tempo);
    // Read before the clip is moved away; the selection needs it after the edit.
    const uint32_t identity = clip.identity;
    track.items.push_back(std::move(clip));
    mTools.model.view.rowToShow = row;
    if (edit.Finish()) mTools.model.selection.Choose({identity});
  });
}

// --- Audio tracks

int FilePart::AddAudioTrack() {
  SongEdit edit(mTools.model);
  return AddAudioTrack(edit);
}

// Returns the new row, or a negative number when the song is full, which callers must check before
// using it as an index.
int FilePart::AddAudioTrack(SongEdit& edit) {
  // The namespace is needed: the methods of the same name would hide the function.
  const int row = velmora_seq::AddAudioTrack(edit.song);
  if (row < 0) Tell("The song holds no more than 64 audio tracks.");
  return row;
}

void FilePart::RemoveAudioTrack(int row) {
  SongModel& model = mTools.model;
  if (row <= kFirstAudioRow || !HasRow(model.Song(), row)) return;
  SongEdit edit(model);
  edit.song.audioTracks.erase(edit.song.audioTracks.begin() + (row - kFirstAudioRow));
  // Keeps the chosen row on the same track. When row 7 goes, a chosen 9 becomes 8, and a chosen 7
  // becomes -1, which the next line leaves alone.
  if (model.row == row) model.row = -1;
  if (model.row > row) --model.row;
}

// Tracks may come and go until the sound was read.
void FilePart::AskForSound(int row, double beat, const Box& anchor) {
  // Held instead of the row, which may belong to another track by the time the sound arrives.
  const uint32_t track = mTools.model.Song().audioTracks[row - kFirstAudioRow].identity;
  mMenu.Clear();
  const IPopupMenu::Function choose = [this, track, beat](IPopupMenu* menu) {
    const auto* item = menu->GetChosenItem();
    // Entries without a path, or a menu closed without a choice, do nothing.
    if (!item || item->GetSubject().empty()) return;
    mServices.FetchSound(item->GetSubject(), false, [this, track, beat](const FileServices::Sound& sound) {
      PutSound(track, beat, sound);
    });
  };
  const SampleLibrary library = mServices.Samples();
  for (const SampleFolder& folder : library.folders) mMenu.AddItem(folder.name, FolderMenu(folder, choose));
  mMenu.AddItem("Render", FolderMenu(library.renders, choose));
  mMenu.AddSeparator();
  mMenu.AddItem("Sample Import...", 1);
  // Serves only the import entry; the folder menus carry the function above.
  mMenu.SetFunction([this, track, beat](IPopupMenu* menu) {
    const auto* item = menu->GetChosenItem();
    if (item && item->GetTag() == 1) AskForSoundFile(track, beat);
  });
  mEditor.Graphics()->CreatePopupMenu(mEditor, mMenu, anchor);
}

void FilePart::AskForSoundFile(uint32_t track, double beat) {
  AskForFile(*mEditor.Graphics(), "Import a Sound", std::string(kSoundEndings),
             [this, track, beat](const std::string& path, const std::string&) {
               if (path.empty()) return;
               mServices.FetchSound(
                   path, true, [=, this](const FileServices::Sound& sound) { PutSound(track, beat, sound); });
             });
}

void FilePart::PutSound(uint32_t track, double beat, const FileServices::Sound& sound) {
  SongModel& model = mTools.model;
  if (!sound.problem.empty()) return Tell(sound.problem);
  SongEdit edit(model, SongEdit::By::kArrival);
  std::vector<AudioTrack>& tracks = edit.song.audioTracks;
  const auto its = std::find_if(tracks.begin(), tracks.end(),
                                [track](const AudioTrack& t) { return t.identity == track; });
  // Cancelled explicitly, so that a sound without a track leaves no edit behind.
  if (its == tracks.end()) return edit.Cancel();  // it was removed meanwhile
  std::vector<Item>& clips = its->items;
  const double step = model.Grid().step, length = edit.song.length;
  // Seconds times beats per minute over 60: 3 seconds at 120 make 6 beats.
  const double beats = sound.seconds * model.Services().GetMidiSeqTempo() / 60;
  Item clip;
  clip.identity = NewIdentity();
  // At least one grid step stays between the start and the song's end. With a step of 1 and a
  // length of 64, beat 20.7 gives 20 and beat 70 gives 63. The inner max keeps the upper limit
  // from falling below 0, which std::clamp does not allow.
  clip.start = static_cast<float>(std::clamp(SnapDown(beat, step), 0.0, std::max(length - step, 0.0)));
  // Never shorter than a grid step: 0.1 seconds at 120 are 0.2 beats, which a step of 0.25 raises
  // to 0.25.
  clip.length =
      static_cast<float>(std::max(sound.seconds > 0 ? beats : kBarsWithoutLength * model.Bar(), step));
  clip.samplePath = sound.path;
  const uint32_t identity = clip.identity;
  clips.push_back(std::move(clip));
  if (edit.Finish()) mTools.commands.Choose({identity});
}

}  // namespace editor
