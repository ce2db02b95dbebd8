/*
 * Plays random recordings and edits into the song card and checks after each act that rows which
 * belong together still hold the same notes. The constructor prepares the sound and opens the
 * card; Act() then picks one thing to do, working through clicks, keys and MIDI messages like a
 * user. Different() reads the song afterwards and names the rows that have drifted apart. Clicks
 * and playing alternate, since the audio side has to run between two acts for the song to move on.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <tuple>

#include "editor/open_window.h"

#include "editor/song/midi_seq_overlay.h"
#include "instrument/core/presets/preset_manager.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/core/state/factory_content.h"
#include "instrument/numbers/param_ids.h"
#include "instrument/sequencer/song_rows.h"

namespace editor {
namespace {

using namespace velmora_seq;

constexpr int kRate = 48000, kActs = 40;

// Somebody records and edits a sound of several layers, in any order. What one edits is what one hears: each
// layer has the same notes, whatever was done.
class LinkedRows : public testing::TestWithParam<const char*> {
 protected:
  // The factory content is installed first, because the named presets are loaded from the folder
  // beside it. Failures are reported with EXPECT, as ASSERT can't be used in a constructor.
  LinkedRows() {
    const std::filesystem::path presets = open.velmora.Presets().GetPresetsRootPath();
    EXPECT_EQ(FactoryContent(presets.parent_path()).Install(FACTORY_CONTENT), "");
    open.velmora.SetSampleRate(kRate);
    open.velmora.SetBlockSize(512);
    open.velmora.OnReset();
    if (AreUnlinked()) {
      // Without a preset, the oscillators of blocks 1 and 3 are switched on by hand. Different()
      // counts on this choice.
      for (const int block : {1, 3})
        open.velmora.SendParameterValueFromUI(BlockParamIndex(block, BlockParam::kOscOn), 1);
    } else {
      EXPECT_TRUE(open.velmora.Presets().LoadPreset((presets / (std::string(GetParam()) + ".fxp")).string()));
    }
    open.velmora.Song().mSequencer.mPreCount = false;
    open.Window().Click(*open.Graphics().GetControlWithTag(Tag::kSong));
    Play(0.05);
  }

  // A new sound: its rows have only their music in common.
  static bool AreUnlinked() { return *GetParam() == 0; }
  void Play(double seconds) { open.Live(seconds); }
  void Pause() { open.Window().Advance(0.6); }  // no double click
  // Gives 0 to n - 1. n must be above 0, or the remainder divides by zero.
  int Below(int n) { return static_cast<int>(mRandom() % static_cast<unsigned>(n)); }
  SongTools& Tools() {
    return static_cast<MidiSeqOverlay*>(open.Graphics().GetControlWithTag(Tag::kSongCard))->Tools();
  }
  // A copy, so the test can hold the song from before an act against the one after it.
  Project Song() { return open.velmora.Song().GetMidiSequencerProject(); }

  void Click(const IRECT& box, IMouseMod mod = {.L = true}) {
    Pause();
    open.Window().Click(box.MidX(), box.MidY(), mod);
    Play(0.02);
  }
  void Click(SongButton button) { Click(Tools().places.Of(button)); }
  // The row must have a place on the card at the moment, since the result of Find() is used
  // unchecked.
  IRECT PlaceOf(int row, const Item& clip) {
    const SongPlaces& p = Tools().places;
    return p.Clip(Tools().model.view.time, *p.Find(row), clip);
  }
  // Unless a button lies there: one of them unlinks.
  void ClickClip(int row, const Item& clip, IMouseMod mod = {.L = true}) {
    const IRECT box = PlaceOf(row, clip);
    const auto& buttons = Tools().places.clipButtons;
    if (std::none_of(buttons.begin(), buttons.end(),
                     [&](const IRECT& button) { return button.Contains(box.MidX(), box.MidY()); }))
      Click(box, mod);
  }
  // One of any row that a hand can meet. None when there are none.
  ClipPlace AnyClip() {
    // Clips shorter than 0.5 are left out. With nothing to choose from, the default ClipPlace
    // makes Act() record instead.
    std::vector<ClipPlace> clips;
    for (int row = 0; row < kOscTracks; ++row) {
      const std::vector<Item>& items = Tools().model.Song().tracks[row].items;
      for (int i = 0; i < std::ssize(items); ++i)
        if (items[i].length >= 0.5f) clips.push_back({row, i});
    }
    return clips.empty() ? ClipPlace{} : clips[Below(static_cast<int>(clips.size()))];
  }
  void Choose(ClipPlace place, bool andAnother) {
    // Copied, because the first click comes before the list is used again. The Shift+click may
    // land on the same clip once more.
    const std::vector<Item> clips = Tools().model.Song().tracks[place.row].items;
    ClickClip(place.row, clips[place.index]);
    if (andAnother)
      ClickClip(place.row, clips[Below(static_cast<int>(clips.size()))], {.L = true, .S = true});
  }

  void Record() {
    Pause();
    Tools().transport.MoveTo(Below(12));
    Click(SongButton::kRecord);
    // One to three notes, as Below(3) gives 0 to 2 and the loop includes 0. Keys run from 40 to
    // 79, velocities from 50 to 119, and a key is held for 0.05 to 0.4 seconds.
    for (int i = Below(3); i >= 0; --i) {
      const int key = 40 + Below(40);
      open.velmora.SendMidiMsgFromUI(iplug::IMidiMsg::NoteOn(key, 50 + Below(70)));
      Play(0.05 + 0.05 * Below(8));
      open.velmora.SendMidiMsgFromUI(iplug::IMidiMsg::NoteOff(key));
      Play(0.05 * Below(8));
    }
    Click(SongButton::kPlay);
  }
  void Split() {
    const Item* clip = Tools().model.FocusedClip();
    if (!clip) return;
    // Goes to a quarter, the half or three quarters of the clip: one from 4 to 6 is split at 4.5,
    // 5 or 5.5. The button is looked up after playing on, and an empty place means it isn't
    // offered.
    Tools().transport.MoveTo(clip->start + clip->length * 0.25 * (1 + Below(3)));
    Play(0.02);
    if (const IRECT& split = Tools().places.Of(ClipButton::kSplit); !split.Empty()) Click(split);
  }
  void EditNotes(ClipPlace place) {
    const Item clip = Tools().model.Song().tracks[place.row].items[place.index];
    ClickClip(place.row, clip);
    const IRECT box = PlaceOf(place.row, clip);
    // No Pause() before this click, unlike in Click(), so that the two make a double click and
    // open the clip. If none has opened, there is nothing to edit.
    open.Window().Click(box.MidX(), box.MidY());
    Play(0.02);
    if (Tools().model.view.openClip == 0) return;
    const IRECT grid = Tools().places.lanes.Inset(60);
    // The grid has to be at least 1 wide and high, or Below() gets a 0.
    const auto anywhere = [&] {
      return std::pair(grid.L + static_cast<float>(Below(static_cast<int>(grid.W()))),
                       grid.T + static_cast<float>(Below(static_cast<int>(grid.H()))));
    };
    for (int i = Below(4); i >= 0; --i) {
      Pause();
      const auto [x, y] = anywhere();
      open.Window().Press(x, y);
      // x and y come from two separate draws, which is as random as one point.
      if (Below(2)) open.Window().MoveTo(anywhere().first, anywhere().second);
      open.Window().Advance(0.02);
      open.Window().Release();
      if (Below(3) == 0) open.Window().Key(iplug::kVK_DELETE);
      if (Below(3) == 0) Click(SongButton::kMirror);
    }
    open.Window().Key(iplug::kVK_ESCAPE);
    Play(0.02);
  }
  void SaveAndLoad() {
    iplug::IByteChunk chunk;
    open.velmora.SerializeState(chunk);
    open.velmora.UnserializeState(chunk, 0);
    Play(0.05);
  }
  // Gives what was done.
  const char* Act() {
    // Starts with nothing selected, so an act doesn't depend on the choice of the one before.
    Tools().model.selection.Clear();
    Play(0.02);
    const ClipPlace clip = AnyClip();
    // The comma does the act first and then returns its name, here and in the cases below.
    if (!clip.IsValid() || Below(8) == 0) return Record(), "record";
    switch (Below(7)) {
      case 0:
        return Choose(clip, true), Click(SongButton::kJoin), "join";
      case 1:
        // This click comes while no clip is selected; the second one has a clip to work on.
        Click(SongButton::kErase);
        Choose(clip, false);
        return Click(SongButton::kErase), "erase";
      case 2:
        return Choose(clip, Below(2)), Click(SongButton::kMirror), "mirror";
      case 3:
        return Choose(clip, false), Split(), "split";
      case 4:
        return EditNotes(clip), "edit";
      case 5:
        return open.velmora.UndoParamChange(), Play(0.02), "undo";
      default:
        return SaveAndLoad(), "save and load";
    }
  }

  // Of all its clips, where they sound.
  using Sounding = std::vector<std::tuple<float, float, int, int>>;
  // Counts from the start of the song, so it doesn't matter how a row is cut: a note at 0.5 in a
  // clip at 4 equals one at 0 in a clip at 4.5. Sorting removes the order of clips and notes.
  static Sounding NotesOf(const Track& track) {
    Sounding notes;
    for (const Item& clip : track.items)
      for (const Note& note : clip.notes)
        notes.emplace_back(clip.start + note.start, note.length, note.pitch, note.velocity);
    std::sort(notes.begin(), notes.end());
    return notes;
  }
  std::string Different() {
    const Project song = Song();
    std::string rows;
    for (int a = 0; a < kOscTracks; ++a) {
      for (int b = a + 1; b < kOscTracks; ++b) {
        const int group = song.tracks[a].linkGroup;
        const bool areLinked = group != 0 && song.tracks[b].linkGroup == group;
        // Group 0 means not linked. In an unlinked sound the second condition leaves rows 0, 1 and
        // 3, compared as 0-1, 0-3 and 1-3: the first and the two switched on in the constructor.
        if (!areLinked && !(AreUnlinked() && a != 2 && b < 4 && b != 2)) continue;
        if (NotesOf(song.tracks[a]) != NotesOf(song.tracks[b]))
          rows += std::to_string(a + 1) + ": " + RowText(song, a) + ", " + std::to_string(b + 1) + ": " +
                  RowText(song, b) + "\n";
      }
    }
    return rows;
  }

  OpenVelmora open;
  // Never seeded, so a sound gets the same acts in each run and a failure can be repeated.
  std::mt19937 mRandom;
};

TEST_P(LinkedRows, HaveTheSameNotesWhateverIsDone) {
  std::string done;
  int changes = 0;
  for (int i = 0; i < 3; ++i) Record();
  for (int i = 0; i < kActs; ++i) {
    const Project before = Song();
    done += std::string(Act()) + ", ";
    changes += !Equal(before, Song(), false);
    ASSERT_EQ(Different(), "") << done;
  }
  // Acts that change nothing would pass without proving anything. 40 / 3 is 13, so at least 14 of
  // them must have altered the song.
  EXPECT_GT(changes, kActs / 3);
}

INSTANTIATE_TEST_SUITE_P(Sounds, LinkedRows,
                         testing::Values("Keys/Winter Grand", "Drums/Circuit Kit", "Strings/Rosin Cello",
                                         ""));

}  // namespace
}  // namespace editor
