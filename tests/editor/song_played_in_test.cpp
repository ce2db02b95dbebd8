/*
 * Plays the instrument as a person would, with keys, wheels, knobs, clicks and files, and checks
 * what the song then holds, what sounds and how far each undo reaches. SongPlayedIn sends messages
 * from the side of the user interface, lets time pass with Play and PlayUntil, and reads the
 * outcome as bit masks in which bit n stands for block or row n. What was played reaches the
 * project with a delay, so tests let a little time pass before they read it. TakesOfHands adds a
 * log of bend, mod wheel and cutoff by beat, with which a live pass is compared with its playback.
 */
#include <gtest/gtest.h>

#include <array>
#include <functional>
#include <map>
#include <random>

#include "editor/open_song.h"
#include "editor/shared_files.h"
#include "editor/velmora/velmora_keys.h"
#include "editor/velmora/velmora_record.h"
#include "instrument/core/song/offline_render.h"
#include "instrument/numbers/param_ids.h"
#include "instrument/sequencer/midi_file.h"
#include "instrument/sequencer/song_rows.h"
#include "instrument/sequencer/songs.h"
#include "instrument/synth/velmora_dsp.h"
#include "pedals/pedal_table.h"
#include "support/files.h"
#include "support/temporary_folder.h"

namespace editor {
namespace {

using namespace velmora_seq;

// Somebody plays into the song, on keys and knobs.
class SongPlayedIn : public OpenSong {
 protected:
  // The key is released at the very end, and no time passes afterwards. A test that reads the song
  // right after it needs a further Play.
  void Strike(int key, double seconds) {
    open.velmora.SendMidiMsgFromUI(iplug::IMidiMsg::NoteOn(key, 100));
    Play(seconds);
    open.velmora.SendMidiMsgFromUI(iplug::IMidiMsg::NoteOff(key));
  }
  // Blocks whose bit is 0 are switched off, so the mask describes the whole sound: 0b1011 leaves
  // blocks 0, 1 and 3 on, whatever was on before.
  void SwitchOn(int blocks) {
    for (int b = 0; b < kNumBlocks; ++b)
      open.velmora.SendParameterValueFromUI(BlockParamIndex(b, BlockParam::kOscOn), blocks >> b & 1);
    Play(0.05);
  }
  // The blocks that a key plays, bit by bit.
  int Heard() {
    // The probe is a real key press, so during a take it would be played into the song. The tests
    // therefore call this when no take is running.
    open.velmora.SendMidiMsgFromUI(iplug::IMidiMsg::NoteOn(60, 100));
    Play(0.05);
    int heard = 0;
    for (int b = 0; b < kNumBlocks; ++b) {
      const bool isOn = open.velmora.BlockSwitch(b, BlockParam::kOscOn);
      // Both conditions are needed: a block may be on without getting the key, or hold the note
      // while its oscillator is off.
      heard |= (isOn && open.velmora.Block(b).HeldNotes()[60]) << b;
    }
    open.velmora.SendMidiMsgFromUI(iplug::IMidiMsg::NoteOff(60));
    Play(0.05);
    return heard;
  }
  // The rows that have notes.
  int Written() {
    const Project song = Song();
    int rows = 0;
    for (int t = 0; t < kOscTracks; ++t) {
      // An empty clip leaves its bit at 0. The negation comes before the shift, so each clip adds
      // either 0 or 1 << t.
      for (const Item& clip : song.tracks[t].items) rows |= !clip.notes.empty() << t;
    }
    return rows;
  }
  // A tap on an empty place leaves an empty clip there and chooses the row. Several tests count on
  // both, and on the tap being a step of its own in the history.
  void ClickRow(int row, double beat) {
    const SongTools& tools = Editor().Tools();
    const RowPlace& place = *tools.places.Find(row);
    open.Window().Click(tools.model.view.time.XOf(beat), (place.top + place.bottom) / 2);
    Play(0.6);  // no double click
  }
};

TEST_F(SongPlayedIn, KeysAndKnobsComeBackAsOneStep) {
  const int cutoff = BlockParamIndex(0, BlockParam::kCutoff);
  const double before = open.Value(cutoff);
  // With an empty history, the final look at CanUndo proves that keys and knob together made
  // exactly one step.
  open.velmora.ClearHistory();
  Click(SongButton::kRecord);
  EXPECT_TRUE(open.velmora.Song().mSequencer.transport.IsPlaying());
  Strike(60, 0.4);
  Click(SongButton::kDone);  // it goes on without its editor
  EXPECT_TRUE(Editor().IsHidden());
  Strike(64, 0.4);
  open.velmora.Song().SetOscParamRecordActive(0, true);
  open.velmora.BeginInformHostOfParamChangeFromUI(cutoff);
  // Ten values from 0 to 0.9 over half a second, between the begin and the end of a gesture, are a
  // hand on the knob. One value alone wouldn't show that the lane has more than one point.
  for (int i = 0; i < 10; ++i) {
    open.velmora.SendParameterValueFromUI(cutoff, 0.1 * i);
    Play(0.05);
  }
  open.velmora.EndInformHostOfParamChangeFromUI(cutoff);
  Play(0.5);
  open.velmora.Song().SetOscParamRecordActive(0, false);
  // The editor is hidden by now, so the transport is stopped directly instead of through a button.
  open.velmora.Song().SetMidiSequencerTransport(false, 0);
  Play(0.2);

  const Track track = Song().tracks[0];
  ASSERT_EQ(track.items.size(), 1u);
  ASSERT_EQ(track.items[0].notes.size(), 2u);
  EXPECT_EQ(track.items[0].notes[1].pitch, 64);
  ASSERT_EQ(track.envelopes.size(), 1u);
  EXPECT_EQ(track.envelopes[0].target, cutoff);
  EXPECT_GT(track.envelopes[0].points.size(), 1u);
  EXPECT_FALSE(open.velmora.Song().mSequencer.mSeqRecording);

  // One undo takes both notes and the lane away and also puts the knob back, though playing moved
  // it to 0.9.
  EXPECT_TRUE(open.velmora.UndoParamChange());
  EXPECT_TRUE(Song().tracks[0].items.empty());
  EXPECT_TRUE(Song().tracks[0].envelopes.empty());
  EXPECT_EQ(open.Value(cutoff), before);
  EXPECT_FALSE(open.velmora.CanUndo());
  EXPECT_TRUE(open.velmora.RedoParamChange());
  EXPECT_EQ(Song().tracks[0].items.at(0).notes.size(), 2u);
}

// Notes are struck after each of two clicks on the same control. They must land in one clip, and a
// pitch wheel that nobody touched must not leave an envelope in the row.
TEST_F(SongPlayedIn, BigKeysThatNobodyBentLeaveNoLane) {
  Click(SongButton::kRecord);
  for (int i = 0; i < 2; ++i) {
    open.Window().Click(*open.Graphics().GetControlWithTag(Tag::kBigKeys));
    Play(0.1);
    Strike(60, 0.2);
  }
  open.velmora.Song().SetMidiSequencerTransport(false, 0);
  Play(0.2);
  EXPECT_EQ(Song().tracks[0].items.size(), 1u);
  EXPECT_TRUE(Song().tracks[0].envelopes.empty());
}

TEST_F(SongPlayedIn, AMidiFileEndsTheCountIn) {
  const TemporaryFolder folder;
  const std::string path = (folder / "one.mid").string();
  ASSERT_TRUE(WriteFile(path, WriteMidiSong({{"A", {MakeNote(0, 1, 60)}}}, 120, 4, 4, 480)));
  open.velmora.Song().mSequencer.mPreCount = true;
  Click(SongButton::kRecord);
  Play(0.3);
  ASSERT_TRUE(open.velmora.Song().mSequencer.mCountInActive);
  EXPECT_TRUE(Editor().TakeFile(path));
  // A count-in of one bar lasts two seconds at 120 beats per minute. After three more seconds, a
  // take that was merely put off would be running, and the checks below would see it.
  Play(3);
  EXPECT_FALSE(open.velmora.Song().mSequencer.transport.IsPlaying());
  EXPECT_FALSE(open.velmora.Song().mSequencer.mSeqRecording);
  EXPECT_EQ(Song().tracks[0].items.size(), 1u);
}

TEST_F(SongPlayedIn, KeysPlayAllThatIsOnUntilSomebodyChoosesARow) {
  SwitchOn(0b1111);
  EXPECT_EQ(Heard(), 0b1111);
  Click(SongButton::kRecord);
  Strike(60, 0.2);
  Click(SongButton::kPlay);
  EXPECT_EQ(Written(), 0b1111);
  // A fifth block is switched on after the take and gets the keys as well, so recording alone
  // doesn't count as choosing rows.
  SwitchOn(0b11111);
  EXPECT_EQ(Heard(), 0b11111) << "nobody has chosen yet";

  // Row 2 is bit 2, which is why 0b100 is expected although five blocks are on.
  ClickRow(2, 12);
  EXPECT_EQ(Heard(), 0b100);
  open.velmora.ResetToDefaults();
  Play(0.05);
  // After the reset block 0 alone is on. Switching on a second one then shows that the choice of
  // row 2 didn't survive into the new sound.
  EXPECT_EQ(Heard(), 1);
  SwitchOn(0b11);
  EXPECT_EQ(Heard(), 0b11) << "each sound begins like that";
}

TEST_F(SongPlayedIn, ARowThatWasChosenKeepsTheKeys) {
  SwitchOn(0b1111);
  ClickRow(2, 4);
  // Each call strikes the probe key, and of the four blocks that are on the one in row 2 alone may
  // answer. The text tells which action lost the choice.
  const auto expectKept = [&](const char* after) { EXPECT_EQ(Heard(), 0b100) << after; };
  expectKept("a tap");
  open.Window().Key(kVK_DELETE);
  expectKept("Delete");
  for (int i = 0; i < 2; ++i) open.velmora.UndoParamChange();
  expectKept("undo");
  Click(SongButton::kRecord);
  Strike(60, 0.2);
  Click(SongButton::kPlay);
  EXPECT_EQ(Written(), 0b100);
  expectKept("a take");
  Click(SongButton::kDone);
  // Leaving the editor suspends the choice without forgetting it: all four blocks answer
  // meanwhile, and row 2 alone does so again once the editor is back.
  EXPECT_EQ(Heard(), 0b1111);
  open.Window().Click(*open.Graphics().GetControlWithTag(Tag::kSong));
  Play(0.1);
  expectKept("DONE and back");
}

// It is heard, so it is recorded: a follower plays the arpeggio of its leader with notes of its own.
TEST_F(SongPlayedIn, AStrayTapThatIsTakenBackLeavesTheKeysToTheSound) {
  SwitchOn(0b11);
  open.velmora.ClearHistory();
  // Block 4 is off in this sound. The tap and the steps after it bring the keys to its row all the
  // same, so the mask of what is written is 1 << 4.
  ClickRow(4, 2);
  Click(SongButton::kStep);
  for (const int key : {60, 62}) Strike(key, 0.1);
  Play(0.2);
  ASSERT_EQ(Written(), 1 << 4);
  // Going back until nothing is left also takes back the tap that made the clip. With it goes the
  // choice of the row, and the keys return to the two blocks of the sound.
  while (open.velmora.CanUndo()) {
    open.velmora.UndoParamChange();
    Play(0.05);
  }
  EXPECT_EQ(Heard(), 0b11);
}

// One of them may only be heard through the other.
TEST_F(SongPlayedIn, KeysPlayOnAllRowsThatWereUnlinkedAfterATake) {
  SwitchOn(0b11);
  Project song = Song();
  // The same nonzero link id on both rows makes them a linked pair before the take starts.
  song.tracks[0].explicitLinkId = song.tracks[1].explicitLinkId = 1;
  open.velmora.Song().UpdateMidiSequencerProject(song, 0);
  Play(0.1);
  Click(SongButton::kRecord);
  Strike(60, 0.2);
  Click(SongButton::kPlay);
  const SongPlaces& places = Editor().Tools().places;
  // The place of the button is looked up after the take, as it belongs to the layout of that
  // moment.
  const IRECT unlink = places.Strip(places.Find(1)->unlink);
  open.Window().Click(unlink.MidX(), unlink.MidY());
  Play(0.1);
  // Group 0 means that the row is linked to nobody. It is asserted first, because a click that
  // missed would let the check below pass for the wrong reason.
  ASSERT_EQ(Song().tracks[1].linkGroup, 0);
  EXPECT_EQ(Heard(), 0b11);
}

TEST_F(SongPlayedIn, AnArpeggiatorsFollowerIsInTheTakeOfItsLeader) {
  SwitchOn(0b111);
  // Block 1 follows the arpeggiator of block 0, and row 0 is the chosen one. Row 2 is on too but
  // neither chosen nor a follower, so it must stay empty: 0b11, not 0b111.
  open.velmora.SetArpSource(1, 0);
  ClickRow(0, 12);
  Click(SongButton::kRecord);
  Strike(60, 0.2);
  Click(SongButton::kPlay);
  EXPECT_EQ(Written(), 0b11);
}

TEST_F(SongPlayedIn, ABlockThatOnlyFollowsAnArpeggiatorStaysOff) {
  open.velmora.SetArpSource(1, 0);
  Play(0.1);
  Click(SongButton::kRecord);
  Strike(60, 0.2);
  Click(SongButton::kPlay);
  EXPECT_FALSE(open.velmora.BlockSwitch(1, BlockParam::kOscOn));
  // What matters here is that the leader was recorded. Whether the row of the silent follower has
  // notes is left open, as the mask is looked at in bit 0 alone.
  EXPECT_TRUE(Written() & 1);
}

TEST_F(SongPlayedIn, AnArmedRowIsTheOneThatRecordsUntilAnotherSoundComes) {
  SwitchOn(0b111);
  // No click on the record button follows: arming the row is enough for the key to be written, and
  // it goes to row 1 although three blocks would play.
  open.velmora.Song().SetOscParamRecordActive(1, true);
  Play(0.05);
  Strike(60, 0.2);
  Click(SongButton::kPlay);
  EXPECT_EQ(Written(), 0b10);
  open.velmora.ResetToDefaults();
  Play(0.05);
  // An armed row left over from the old sound would record into the new one at the next key.
  EXPECT_FALSE(open.velmora.Song().HasAnyOscParamRecordActive());
}

// Only the first one is on.
TEST_F(SongPlayedIn, WhoBringsMusicToASleepingOscillatorHearsIt) {
  // This reads the switches and strikes no key, unlike Heard, so it can be called anywhere without
  // adding a note.
  const auto blocksOn = [&] {
    int on = 0;
    for (int b = 0; b < kNumBlocks; ++b) on |= open.velmora.BlockSwitch(b, BlockParam::kOscOn) << b;
    return on;
  };
  // The block that was woken and the notes that woke it must go with a single undo. The history is
  // cleared at the end, so the next case can't borrow a step from this one.
  const auto expectOneStep = [&](int after, const char* how) {
    EXPECT_EQ(blocksOn(), after) << how;
    EXPECT_TRUE(open.velmora.UndoParamChange());
    Play(0.05);
    EXPECT_EQ(blocksOn(), 1) << how;
    EXPECT_EQ(Written(), 0) << how;
    open.velmora.ClearHistory();
  };
  // The tap makes an empty clip in the row of a block that is off. Its step is cleared from the
  // history, so what follows has to bring its own.
  ClickRow(1, 4);
  open.velmora.ClearHistory();
  EXPECT_EQ(blocksOn(), 1) << "an empty clip is no music";
  // No take is running: the key goes into the clip that the tap has chosen.
  Strike(60, 0.2);
  Play(0.3);
  expectOneStep(0b11, "into a clip that was empty");

  Click(SongButton::kRecord);
  open.velmora.SendMidiMsgFromUI(iplug::IMidiMsg::NoteOn(60, 100));
  Play(0.1);
  // Play returns how loud its stretch was. The first tenth of a second gives the block time to
  // switch on, and the second one is measured while the key is still down.
  EXPECT_GT(Play(0.1), 0.01) << "at once, not only when the take is over";
  open.velmora.SendMidiMsgFromUI(iplug::IMidiMsg::NoteOff(60));
  Play(0.1);
  Click(SongButton::kPlay);
  Play(0.1);
  expectOneStep(0b11, "a take");

  TemporaryFolder folder;
  const std::string path = (folder / "one.mid").string();
  ASSERT_TRUE(WriteFile(path, WriteMidiSong({{"A", {MakeNote(0, 1, 72)}}}, 120, 4, 4, 480)));
  ASSERT_TRUE(Editor().TakeFile(path));
  Play(0.1);
  EXPECT_EQ(Written(), 0b10);
  expectOneStep(0b11, "a file");
}

TEST_F(SongPlayedIn, APlainOscillatorThatJoinsAFinishedSoundIsAsLoudAsTheOthers) {
  SwitchOn(0b11);
  Project band;
  for (const int row : {0, 1}) {
    // Two rows with music and with a waveform and volume of their own make this a finished sound.
    // A third oscillator at its default volume would stand out from them.
    band.tracks[row].items = {MakeItem(0, 4, {MakeNote(0, 1, 60 + row)})};
    for (const auto& [param, value] : {std::pair(BlockParam::kWaveform, 0.3), {BlockParam::kVolume, 0.2}})
      open.velmora.SendParameterValueFromUI(BlockParamIndex(row, param), value);
  }
  ASSERT_NE(open.velmora.Song().UpdateMidiSequencerProject(band, 0), 0u);
  Play(0.1);
  const auto volume = [&] {
    return open.velmora.GetParam(BlockParamIndex(2, BlockParam::kVolume))->GetNormalized();
  };
  const double before = volume();
  TemporaryFolder folder;
  const std::string path = (folder / "one.mid").string();
  ASSERT_TRUE(WriteFile(path, WriteMidiSong({{"A", {MakeNote(0, 1, 72)}}}, 120, 4, 4, 480)));
  // The question that the import asks is answered with yes at once. The two rows then stay, and
  // the file goes to a third.
  Editor().Tools().model.ask = [](const std::string&, const SongModel::Then& then) { then(true); };
  ASSERT_TRUE(Editor().TakeFile(path));
  Play(0.1);
  EXPECT_EQ(Written(), 0b111);
  EXPECT_NEAR(volume(), 0.2, 1e-6);
  EXPECT_TRUE(open.velmora.UndoParamChange());
  // The volume was adjusted by the import, so it has to go back in the same step as the notes.
  EXPECT_EQ(volume(), before);
  EXPECT_EQ(Written(), 0b11);

  Play(0.05);
  // The same again by the other way in: a take on the third row has to set the volume and give it
  // back like the file did.
  Editor().Tools().model.ChooseRow(2);
  Click(SongButton::kRecord);
  Strike(60, 0.2);
  Click(SongButton::kPlay);
  EXPECT_EQ(Written(), 0b111);
  EXPECT_NEAR(volume(), 0.2, 1e-6);
  EXPECT_TRUE(open.velmora.UndoParamChange());
  EXPECT_EQ(volume(), before);
  EXPECT_EQ(Written(), 0b11);
}

// Four chords at once, which would be far beyond full scale, then a melody.
TEST_F(SongPlayedIn, ABandInANewSoundFitsAndASingleRowIsAsLoudAsEver) {
  TemporaryFolder folder;
  const std::string path = (folder / "band.mid").string();
  const auto volume = [&](int row) { return open.Value(BlockParamIndex(row, BlockParam::kVolume)); };
  // Writes a file with the given number of tracks, four beats of three-note chords each, a fifth
  // higher from track to track. More than one track raises a question whose button names their
  // number, as in "Import (4)"; a single one must come in without it.
  const auto import = [&](int rows) {
    std::vector<ExportMidiTrack> tracks;
    for (int t = 0; t < rows; ++t) {
      std::vector<Note> notes;
      for (int beat = 0; beat < 4; ++beat)
        for (const int key : {0, 4, 7}) notes.push_back(MakeNote(beat, 0.9f, 40 + 7 * t + key));
      tracks.push_back({"T", notes});
    }
    ASSERT_TRUE(WriteFile(path, WriteMidiSong(tracks, 120, 4, 4, 480)));
    ASSERT_TRUE(Editor().TakeFile(path));
    Play(0.1);
    ASSERT_EQ(open.Graphics().IsDialogOpen(), rows > 1);
    if (rows > 1) open.Graphics().AnswerDialog("Import (" + std::to_string(rows) + ")");
    Play(0.1);
  };
  const double usual = volume(0);
  import(4);
  EXPECT_EQ(Written(), 0b1111);
  open.velmora.Song().SetMidiSequencerTransport(true, 0);
  const double peak = Play(2);
  EXPECT_LT(peak, 1);
  // The lower bound matters as much as the upper one: turning the rows down too far, or playing
  // nothing, would also stay below full scale.
  EXPECT_GT(peak, 0.5);
  open.velmora.Song().SetMidiSequencerTransport(false, 0);
  EXPECT_TRUE(open.velmora.UndoParamChange());
  EXPECT_EQ(volume(0), usual);
  // The import is brought back, so the steps below start from rows that were already turned down.
  EXPECT_TRUE(open.velmora.RedoParamChange());

  open.velmora.SendParameterValueFromUI(BlockParamIndex(1, BlockParam::kVolume), 0.3);  // by hand
  // This is read back after the change by hand, and the next import has to leave exactly this
  // value alone while it still lowers row 0.
  const double set = volume(1);
  import(2);
  EXPECT_EQ(Written(), 0b11);
  EXPECT_EQ(volume(1), set);
  EXPECT_LT(volume(0), usual);
  import(1);
  EXPECT_EQ(Written(), 0b1);
  // Once a single row is left, nothing has to be shared any more, and the volume returns to where
  // it was before the first import.
  EXPECT_NEAR(volume(0), usual, 1e-6);

  // A second row joins by being played. Both rows then get the same lower volume, as they would
  // with an imported pair.
  open.velmora.Song().SetOscParamRecordActive(2, true);
  Click(SongButton::kRecord);
  Play(0.3);
  Strike(60, 0.2);
  Click(SongButton::kPlay);
  EXPECT_EQ(Written(), 0b101);
  EXPECT_LT(volume(0), usual);
  EXPECT_EQ(volume(2), volume(0));
  // Row 2 is armed while its volume is changed by the instrument. That change must not be taken
  // for a hand on the fader and written as an envelope.
  EXPECT_TRUE(Song().tracks[2].envelopes.empty()) << "no hand has moved a fader";
}

TEST_F(SongPlayedIn, AMidiFilePlaysAllRowsThatTheKeysPlay) {
  SwitchOn(0b1011);
  TemporaryFolder folder;
  // The second file comes over the first. Each row then has to hold "74:0+1", pitch, start and
  // length, so the tune of the first one is replaced and not joined.
  for (const int key : {72, 74}) {
    const std::string path = (folder / "one.mid").string();
    ASSERT_TRUE(WriteFile(path, WriteMidiSong({{"A", {MakeNote(0, 1, key)}}}, 120, 4, 4, 480)));
    ASSERT_TRUE(Editor().TakeFile(path));
    Play(0.1);
    EXPECT_EQ(Written(), 0b1011);
    for (const int row : {0, 1, 3})
      EXPECT_EQ(NotesText(Song().tracks[row].items.at(0)), std::to_string(key) + ":0+1");
  }
  // Nothing was clicked since the import. That one key press empties all three rows shows that the
  // import left its own clips chosen.
  open.Window().Key(kVK_DELETE);
  Play(0.1);
  EXPECT_EQ(Written(), 0) << "what came is chosen";
}

// Layers that nobody has linked play it together.
TEST_F(SongPlayedIn, ATuneThatComesToSeveralRowsIsEditedAsOne) {
  SwitchOn(0b1011);
  TemporaryFolder folder;
  const std::string path = (folder / "one.mid").string();
  ASSERT_TRUE(WriteFile(path, WriteMidiSong({{"A", {MakeNote(0, 1, 60)}}}, 120, 4, 4, 480)));
  const auto import = [&] { return Editor().TakeFile(path); };
  // What is copied is the tune that the round before has left chosen, and it is taken before the
  // reset removes it from the song.
  const auto paste = [&] {  // into another sound
    Click(SongButton::kCopy);
    open.velmora.ResetToDefaults();
    SwitchOn(0b1011);
    Click(SongButton::kPaste);
    return true;
  };
  const auto record = [&] {
    open.velmora.ResetToDefaults();
    SwitchOn(0b1011);
    Click(SongButton::kRecord);
    Strike(60, 0.4);
    Click(SongButton::kPlay);
    return true;
  };
  const auto importAgain = [&] {  // a tap has taken the keys to one row
    open.velmora.ResetToDefaults();
    SwitchOn(0b1011);
    import();
    Play(0.1);
    ClickRow(1, 0.5);
    return import();
  };
  // Four ways bring the same tune to rows 0, 1 and 3, and after each of them the rows must behave
  // as one without anybody having linked them.
  for (const std::function<bool()>& bring :
       {std::function<bool()>(import), {paste}, {record}, {importAgain}}) {
    ASSERT_TRUE(bring());
    Play(0.1);
    ASSERT_EQ(Written(), 0b1011);
    EXPECT_EQ(Heard(), 0b1011) << "the keys play what has come";
    iplug::IByteChunk chunk;
    // Saving and loading lies between arrival and editing, so the tie between the rows must be
    // part of the saved state and not just of the open editor.
    open.velmora.SerializeState(chunk);
    open.velmora.UnserializeState(chunk, 0);
    Play(0.6);
    ClickRow(1, 0.5);
    // Row 1 alone was tapped, yet all three rows get the keys, and Delete empties all three.
    EXPECT_EQ(Heard(), 0b1011);
    open.Window().Key(kVK_DELETE);
    Play(0.1);
    EXPECT_EQ(Written(), 0);
    EXPECT_TRUE(open.velmora.UndoParamChange());
    Play(0.1);
    ClickRow(1, 0.5);
    const IRECT& unlink = Editor().Tools().places.Of(ClipButton::kUnlink);
    ASSERT_FALSE(unlink.Empty());
    open.Window().Click(unlink.MidX(), unlink.MidY());
    Play(0.6);
    open.Window().Key(kVK_DELETE);
    Play(0.1);
    // After unlinking, Delete reaches row 1 alone: 0b1011 without bit 1 is 0b1001.
    EXPECT_EQ(Written(), 0b1001);
    // The first undo brings the deleted clip back and the second one the link. If the first fails,
    // the second isn't tried.
    EXPECT_TRUE(open.velmora.UndoParamChange() && open.velmora.UndoParamChange());
    Play(0.1);
    // This leaves the tune chosen for the next round, where pasting begins with a copy of it.
    ClickRow(1, 0.5);
  }
}

TEST_F(SongPlayedIn, DeleteAfterATakeMeansTheTake) {
  SwitchOn(0b11);
  ClickRow(0, 12);
  ClickRow(1, 12);
  // The second tap has replaced the choice of the first, so the keys and the take belong to row 1.
  ASSERT_EQ(Editor().Tools().model.selection.Clips().size(), 1u);
  Click(SongButton::kRecord);
  for (const int key : {60, 64}) {
    Strike(key, 0.2);
    open.Window().Key(kVK_DELETE);  // there is no take yet, and the clip that was chosen before isn't meant
  }
  Click(SongButton::kPlay);
  Play(0.1);
  EXPECT_EQ(Written(), 0b10);
  open.Window().Key(kVK_DELETE);
  Play(0.1);
  EXPECT_EQ(Written(), 0);
  // Delete took the notes of the take but not the clips, since both clips were there before the
  // recording began.
  EXPECT_EQ(Song().tracks[0].items.size(), 1u);
  EXPECT_EQ(Song().tracks[1].items.size(), 1u);
  EXPECT_EQ(Heard(), 0b10) << "the keys stay where they were";
}

TEST_F(SongPlayedIn, DeleteAfterATakeOverASongLeavesTheSong) {
  SwitchOn(0b11);
  Project song = Song();
  song.tracks[0].items = {MakeItem(0, 4, {MakeNote(0, 4, 48)}), MakeItem(4, 4, {MakeNote(0, 4, 50)})};
  open.velmora.Song().UpdateMidiSequencerProject(song, 0);
  Play(0.1);
  Click(SongButton::kRecord);
  open.velmora.SendMidiMsgFromUI(iplug::IMidiMsg::PitchWheel(0.7));
  for (const int key : {60, 64}) Strike(key, 0.2);
  open.velmora.SendMidiMsgFromUI(iplug::IMidiMsg::PitchWheel(0));
  // From beat 6 the key is down for two seconds, four beats at 120. It ends near beat 10, past the
  // end of its clip at 8, so the clip grows to 12: "4+4" becomes "4+8".
  PlayUntil(6);
  Strike(67, 2);  // longer than its clip
  Click(SongButton::kPlay);
  Play(0.1);
  ASSERT_EQ(Written(), 0b11);
  // Three notes are the old one and the first two keys, which were played into the clip that was
  // there.
  ASSERT_EQ(Song().tracks[0].items[0].notes.size(), 3u);
  ASSERT_EQ(RowText(Song(), 0), "0+4 4+8");
  ASSERT_EQ(Song().tracks[0].envelopes.size(), 1u);
  // The first press must take back notes, bend and the added length. The second one finds nothing
  // left of the take, and must not go on to the older song.
  for (int presses = 0; presses < 2; ++presses) {
    open.Window().Key(kVK_DELETE);
    Play(0.1);
    EXPECT_TRUE(Song().tracks[0].envelopes.empty()) << "older notes aren't bent";
    EXPECT_EQ(RowText(Song(), 0), "0+4 4+4");
    EXPECT_EQ(NotesText(Song().tracks[0].items[0]), "48:0+4");
    EXPECT_EQ(RowText(Song(), 1), "");
  }
}

// Another note on a key ends the one that sounds, or takes the place of one that begins there.
TEST_F(SongPlayedIn, DeleteAfterATakeGivesNotesOnItsKeysBack) {
  SwitchOn(0b11);
  for (const bool areLinked : {false, true}) {
    Project song = Song();
    song.tracks[0].items = {MakeItem(0, 4, {MakeNote(0, 4, 48), MakeNote(1, 0.5f, 60)})};
    // The flag becomes link id 1 or 0, and 0 leaves the clip unlinked.
    song.tracks[0].items[0].linkId = areLinked;
    if (areLinked) song.tracks[1].items = song.tracks[0].items;
    open.velmora.Song().UpdateMidiSequencerProject(song, 0);
    Play(0.1);
    ClickRow(0, 2);
    // Struck at beat 1, key 60 meets an old note that begins there, and key 48 meets one that
    // sounds from 0 to 4. So both ways of displacing a note are tried.
    for (const int key : {60, 48}) {
      Editor().Tools().transport.MoveTo(0);
      Click(SongButton::kRecord);
      PlayUntil(1);
      Strike(key, 0.5);
      Click(SongButton::kPlay);
      Play(0.1);
      // The first round expects the notes to differ from the old ones and then presses Delete; the
      // second expects them back exactly, with their old lengths.
      for (const bool isThere : {true, false}) {
        // The flag counts as 0 or 1 here, so row 1 is looked at just when it is linked and has a
        // clip.
        for (int row = 0; row <= areLinked; ++row) {
          ASSERT_EQ(Song().tracks[row].items.size(), 1u) << key;
          EXPECT_EQ(NotesText(Song().tracks[row].items[0]) != "48:0+4 60:1+0.5", isThere) << key << row;
        }
        if (isThere) open.Window().Key(kVK_DELETE);
        Play(0.1);
      }
    }
  }
}

TEST_F(SongPlayedIn, AnotherSoundBeginsAtItsBeginningWithNothingOfTheOldSong) {
  ClickRow(1, 4.5);
  Click(SongButton::kCopy);
  Editor().Tools().transport.MoveTo(8);
  const IRECT header = Editor().Tools().places.Header(*Editor().Tools().places.Find(3));
  // Holding the header for 0.6 seconds starts the choosing of tracks. Together with the zoom, the
  // scrolling and the playhead at 8, this is the state that must not reach the next sound.
  open.Window().Press(header.L + 30, header.MidY());
  Play(0.6);
  open.Window().Release();
  ASSERT_TRUE(Editor().Tools().model.isChoosingTracks);
  ZoomRows(Editor().GetRECT(), Editor().Tools().model, 3, 0);
  Editor().Tools().model.view.scrollY = 200;

  open.velmora.ResetToDefaults();
  Play(0.1);
  EXPECT_EQ(Editor().Tools().model.view.scrollY, 0);
  EXPECT_FALSE(Editor().Tools().model.isChoosingTracks);
  Click(SongButton::kPaste);
  // The clip was copied from around beat 4 with the playhead at 8. That it lands at 0 shows that
  // the position belongs to the new sound, though the clipboard outlives the old one.
  EXPECT_EQ(RowText(Song(), 1), "0+1");
  open.velmora.ResetToDefaults();
  Play(0.1);
  Click(SongButton::kPlay);
  Play(0.3);
  Click(SongButton::kPlay);
  // Stopping returns to where playing began, so this would be 8 if the old position had been kept
  // somewhere.
  EXPECT_EQ(Beat(), 0);
}

TEST_F(SongPlayedIn, EachPassOfALoopIsHeardInTheNextAndIsAStep) {
  Project song;
  song.length = 32;
  song.tracks[0].items = {MakeItem(0, 32, {MakeNote(2, 1, 48), MakeNote(20, 1, 50)})};
  std::tie(song.loopStart, song.loopEnd) = std::pair(8.f, 12.f);
  ASSERT_NE(open.velmora.Song().UpdateMidiSequencerProject(song, 0), 0u);
  open.velmora.Song().SetMidiSequencerTransport(false, 8);
  Play(0.1);
  const Project before = Song();
  open.velmora.ClearHistory();
  Click(SongButton::kRecord);
  for (int pass = 0; pass <= 4; ++pass) {
    if (pass > 0) {
      // The note of the pass before begins at 7.25 + pass. For pass 1, listening starts at beat
      // 8.1, takes 0.04 beats as reference and then 0.3 more, up to about 8.44, which covers the
      // note at 8.25.
      PlayUntil(7.1 + pass);
      const double before = Play(0.02);
      // The factor compares with what still rings, and the small constant keeps near silence from
      // passing as a note.
      EXPECT_GT(Play(0.15), 5 * before + 0.01) << "the note of pass " << pass;
    }
    // The fifth pass is for listening, so four notes are played and each is heard in the pass
    // after it.
    if (pass == 4) break;
    PlayUntil(8.25 + pass);
    Strike(60 + pass, 0.1);
  }
  open.velmora.Song().SetMidiSequencerTransport(false, 8);
  Play(0.2);

  const Track track = Song().tracks[0];
  ASSERT_EQ(track.items.size(), 1u);
  EXPECT_EQ(track.items[0].length, 32);
  std::map<int, float> starts;
  for (const Note& note : track.items[0].notes) starts[note.pitch] = note.start;
  // The map keeps one start for each pitch and would hide a doubled note, so the number of notes
  // is checked as well: two old and four new.
  EXPECT_EQ(track.items[0].notes.size(), 6u);
  EXPECT_EQ(starts, (std::map<int, float>{
                        {48, 2.f}, {50, 20.f}, {60, 8.25f}, {61, 9.25f}, {62, 10.25f}, {63, 11.25f}}));
  // Each undo removes the note of one pass, the latest first, until the two notes of the original
  // song are left.
  for (const size_t left : {5, 4, 3, 2}) {
    EXPECT_TRUE(open.velmora.UndoParamChange());
    EXPECT_EQ(Song().tracks[0].items[0].notes.size(), left);
  }
  EXPECT_TRUE(Equal(Song(), before, false));
  EXPECT_FALSE(open.velmora.CanUndo());
}

TEST_F(SongPlayedIn, LayersAreTakenBackAndBroughtBackWhileTheBeatGoesOn) {
  Project song;
  std::tie(song.loopStart, song.loopEnd) = std::pair(0.f, 4.f);
  ASSERT_NE(open.velmora.Song().UpdateMidiSequencerProject(song, 0), 0u);
  Play(0.1);
  open.velmora.ClearHistory();
  const auto notes = [&] {
    const Track track = Song().tracks[0];
    return track.items.empty() ? 0 : track.items[0].notes.size();
  };
  Click(SongButton::kRecord);
  // Each round ends at beat 0.2 of the next pass, so the pass with the note is over and has become
  // a layer of its own before the next key.
  for (const int key : {36, 38, 42}) {
    PlayUntil(1);
    Strike(key, 0.1);
    PlayUntil(0.2);
  }
  EXPECT_EQ(notes(), 3u);
  // Recording goes on through both undos. The count is read at beat 2, half a pass later, to make
  // sure that the layer doesn't come back.
  for (const size_t left : {2, 1}) {
    EXPECT_TRUE(open.velmora.UndoParamChange());
    PlayUntil(2);
    EXPECT_EQ(notes(), left);
    PlayUntil(0.2);
  }
  EXPECT_TRUE(open.velmora.RedoParamChange());
  // The loop comes round once more with nothing played. Such an empty pass must neither end the
  // recording nor throw away the second redo.
  PlayUntil(2);
  PlayUntil(0.2);
  EXPECT_TRUE(open.velmora.Song().mSequencer.mSeqRecording);
  EXPECT_TRUE(open.velmora.RedoParamChange());
  Click(SongButton::kPlay);
  Play(0.2);
  EXPECT_EQ(notes(), 3u);
}

// Whatever a pass has begun belongs to it, though fingers stay down over its end.
TEST_F(SongPlayedIn, WhatIsHeldOverTheEndOfAPassGoesWithIt) {
  for (const bool arpeggiates : {false, true}) {
    // The song comes round at beat 16. The key is released well before that, just before it, just
    // after it, and well after it, and the note belongs to the pass that began it in each case.
    for (const double until : {15.5, 15.95, 0.2, 0.7}) {
      SCOPED_TRACE(std::to_string(until) + (arpeggiates ? " with an arpeggio" : ""));
      ASSERT_NE(open.velmora.Song().UpdateMidiSequencerProject({}, 0), 0u);
      open.velmora.SendParameterValueFromUI(BlockParamIndex(0, BlockParam::kArpOn), arpeggiates);
      open.velmora.Song().SetMidiSequencerTransport(false, 0);
      Play(0.1);
      open.velmora.ClearHistory();
      Click(SongButton::kRecord);
      PlayUntil(4);
      Strike(60, 0.5);
      PlayUntil(12);
      open.velmora.SendMidiMsgFromUI(iplug::IMidiMsg::NoteOn(64, 100));
      // This reaches about beat 13. In the wait that follows, a beat above 1 still belongs to the
      // old pass: a release at 15.5 is waited for there, while one at 0.2 has to wait until the
      // song has come round.
      Play(0.5);
      while (Beat() > 1 ? until < 1 || Beat() < until : Beat() < until) Play(0.01);
      open.velmora.SendMidiMsgFromUI(iplug::IMidiMsg::NoteOff(64));
      PlayUntil(1);
      Click(SongButton::kPlay);
      Play(0.2);
      ASSERT_EQ(Song().tracks[0].items.size(), 1u);
      // Two keys make two notes with the arpeggiator as well, so the keys are written and not the
      // steps it makes of them.
      EXPECT_EQ(Song().tracks[0].items[0].notes.size(), 2u);
      // One undo has to empty the row, though the second note may have been released in the next
      // pass.
      EXPECT_TRUE(open.velmora.UndoParamChange());
      EXPECT_TRUE(Song().tracks[0].items.empty());
    }
  }
}

// Each change comes while a key is down.
TEST_F(SongPlayedIn, WhoeverChangesTempoMeterOrRoutesMeanwhileLosesNoNote) {
  Project empty;
  empty.length = 256;
  ASSERT_NE(open.velmora.Song().UpdateMidiSequencerProject(empty, 0), 0u);
  Play(0.1);
  // The seed is fixed, and the standard fixes the sequence of this generator. Taking the remainder
  // keeps the same order of changes on each platform, so a failure can be repeated.
  std::mt19937 random(4);
  const auto below = [&](unsigned n) { return static_cast<int>(random() % n); };
  // The value comes in the units of the parameter and is normalized here. The gesture around it
  // makes the change one of a hand.
  const auto turn = [&](int param, double value) {
    open.velmora.BeginInformHostOfParamChangeFromUI(param);
    open.velmora.SendParameterValueFromUI(param, open.velmora.GetParam(param)->ToNormalized(value));
    open.velmora.EndInformHostOfParamChangeFromUI(param);
  };
  bool isRouted = false;
  const std::function<void()> kChanges[] = {
      [&] { open.velmora.Song().SetMidiSeqTempo(60 + below(120)); },
      [&] { open.velmora.Song().SetMidiSeqTimeSignature(3 + below(4), 4); },
      [&] {
        isRouted = !isRouted;
        turn(BlockParamIndex(1, BlockParam::kSendTo), isRouted ? 1 : 0);
        turn(BlockParamIndex(1, BlockParam::kDFM), isRouted ? 0.5 : 0);
        // The route has to be in force at once. Without this check the test could pass because
        // nothing was ever rerouted.
        EXPECT_EQ(open.velmora.Song().GetBlockTies().feeds[1], isRouted ? 1 : 0);
      },
      [&] { turn(BlockParamIndex(0, BlockParam::kVolume), 0.3 + 0.1 * below(5)); },
      [&] {
        uint64_t known = 0;
        // The project is read with its version, changed in row 5 and handed back against that
        // version. The keys go to row 0, and its take must survive the replacement of the project.
        Project song = open.velmora.Song().GetMidiSequencerProject(&known);
        song.tracks[5].items = {MakeItem(static_cast<float>(below(100)), 4)};
        EXPECT_NE(open.velmora.Song().UpdateMidiSequencerProject(song, known), 0u);
      },
      [&] { open.Window().Click(*open.Graphics().GetControlWithTag(Tag::kSong)); },
  };
  Click(SongButton::kRecord);
  constexpr int kFirst = 40, kKeys = 60;
  for (int key = kFirst; key < kFirst + kKeys; ++key) {
    open.velmora.SendMidiMsgFromUI(iplug::IMidiMsg::NoteOn(key, 100));
    Play(0.01 * below(10));
    kChanges[below(std::size(kChanges))]();
    Play(0.01 * (1 + below(10)));
    // The key before is released after the new one is down, so neighbouring notes overlap and the
    // change above comes with at least one key held.
    if (key > kFirst) open.velmora.SendMidiMsgFromUI(iplug::IMidiMsg::NoteOff(key - 1));
    Play(0.01 * below(10));
  }
  open.velmora.SendMidiMsgFromUI(iplug::IMidiMsg::NoteOff(kFirst + kKeys - 1));
  Play(0.1);
  open.velmora.Song().SetMidiSequencerTransport(false, 0);
  Play(2);
  // Two seconds after the stop, a release that got lost would still be heard.
  EXPECT_LT(Play(0.2), 1e-4) << "a note hangs";

  std::map<int, int> found;
  double last = -1;
  const Track track = Song().tracks[0];
  for (const Item& clip : track.items) {
    for (const Note& note : clip.notes) {
      ++found[note.pitch];
      EXPECT_GT(note.length, 0) << note.pitch;
      // From one press to its release the calls of Play add up to 0.47 seconds at most. At the
      // highest tempo, 179, that is about 1.4 beats, so 2 beats would mean a release that came
      // late or never.
      EXPECT_LT(note.length, 2) << note.pitch;
      last = std::max<double>(last, clip.start + note.start);
    }
  }
  // The keys differ from each other, so each pitch must occur once: 0 is a lost note, and 2 is one
  // that was cut in two.
  for (int key = kFirst; key < kFirst + kKeys; ++key) EXPECT_EQ(found[key], 1) << key;
  // The playhead must have moved on through the changes; notes piled up at the beginning would
  // pass the checks above.
  EXPECT_GT(last, 10);
}

TEST_F(SongPlayedIn, ANewMeterInTheFirstTakeLeavesItItsRoom) {
  Click(SongButton::kRecord);
  PlayUntil(13);
  Strike(60, 0.2);
  Play(0.2);
  EXPECT_TRUE(VelmoraKeys(open.velmora, [] {}).SetMeter({3, 4}));
  Play(0.1);
  EXPECT_GT(Beat(), 13) << "it goes on";
  Strike(62, 0.2);
  Click(SongButton::kPlay);
  Play(0.1);
  // The 16 beats of the song are no whole number of bars of three, so it grows to six of them, 18
  // beats. The clip keeps the bar of four in which the take began, from 12 to 16, with both notes.
  EXPECT_EQ(Song().length, 18);
  EXPECT_EQ(RowText(Song(), 0), "12+4");
  EXPECT_EQ(Song().tracks[0].items[0].notes.size(), 2u);
}

// Bends that are held, a mod wheel that stays up, a knob that is pulled twice; then another take over half of
// it.
class TakesOfHands : public SongPlayedIn {
 protected:
  // Being constexpr, it can be used in the static helpers and in the lists of hands without a
  // capture.
  static constexpr int kCutoff = BlockParamIndex(0, BlockParam::kCutoff);

  TakesOfHands() {
    Project song;
    song.length = 32;
    open.velmora.Song().UpdateMidiSequencerProject(song, 0);
    Play(0.1);
  }
  void Bend(double to) { open.velmora.SendMidiMsgFromUI(iplug::IMidiMsg::PitchWheel(to)); }
  void Modulate(int to) {
    open.velmora.SendMidiMsgFromUI(iplug::IMidiMsg::ControlChange(iplug::IMidiMsg::kModWheel, to));
  }
  // This just sends a value. A knob that is held needs Hold around it, and the two are separate so
  // that a hand may pull several times in one gesture.
  void Pull(double to) { open.velmora.SendParameterValueFromUI(kCutoff, to); }
  void Hold(bool on) {
    if (on) {
      open.velmora.BeginInformHostOfParamChangeFromUI(kCutoff);
    } else {
      open.velmora.EndInformHostOfParamChangeFromUI(kCutoff);
    }
  }

  // Bend, mod wheel and cutoff.
  using Heard = std::map<double, std::array<double, 3>>;
  using Hands = std::map<double, std::function<void()>>;
  // The song from one beat to another, and what hands do meanwhile.
  Heard Listen(double from, double to, Hands hands = {}) {
    // The hands are taken by value, since each one is erased once it has acted. The map keeps them
    // in order of their beats.
    Heard heard;
    open.velmora.Song().SetMidiSequencerTransport(true, from);
    for (double last = from;; last = Beat()) {
      Play(0.01);
      // The pass ends at its last beat, or when the beat jumps back because the song came round.
      // Without the first condition, a wrap before the end would make the loop go on forever.
      if (Beat() < last || Beat() >= to) break;
      // More than one hand may be due within a hundredth of a second. They act before the values
      // are read, so the log shows the result at that beat.
      for (; !hands.empty() && hands.begin()->first <= Beat(); hands.erase(hands.begin()))
        hands.begin()->second();
      heard[Beat()] = {open.velmora.Block(0).mPitchBendValue, open.velmora.Block(0).mModWheelValue,
                       open.velmora.GetParam(kCutoff)->GetNormalized()};
    }
    open.velmora.Song().SetMidiSequencerTransport(false, 0);
    Play(0.1);
    return heard;
  }
  // Where the values move, they may do so a little earlier or later.
  static void ExpectSame(const Heard& was, const Heard& is, const char* what) {
    constexpr double kLate = 0.08;
    for (const auto& [beat, values] : is) {
      for (size_t i = 0; i < values.size(); ++i) {
        // Low and high start the wrong way round. If the other pass has no reading near this beat
        // they stay so, and the beat is skipped below.
        double low = 1, high = -1;
        // A value is held against the range that was heard within 0.08 beats on either side. Where
        // the bend leaps from 0.5 to -1 at beat 5, anything between passes, but at beat 6 the
        // range has shrunk to -1.
        for (auto at = was.lower_bound(beat - kLate); at != was.end() && at->first <= beat + kLate; ++at) {
          low = std::min(low, at->second[i]);
          high = std::max(high, at->second[i]);
        }
        if (low > high) continue;
        EXPECT_GE(values[i], low - 0.01) << what << ", value " << i << " at beat " << beat;
        EXPECT_LE(values[i], high + 0.01) << what << ", value " << i << " at beat " << beat;
      }
    }
  }
};

TEST_F(TakesOfHands, ComeBackAsTheyWereHeard) {
  Project song = Song();  // in which all rows bend three times, as far as these hands do or farther
  song.tracks[kGlobalTrack].envelopes = {MakeEnvelope(kTargetPitchBend, {{0, 0.5f},
                                                                         {3, 0.5f},
                                                                         {3.1f, 0.1f},
                                                                         {4, 0.1f},
                                                                         {4.1f, 0.5f},
                                                                         {12, 0.5f},
                                                                         {13, 0.7f},
                                                                         {13.1f, 0.5f},
                                                                         {29, 0.5f},
                                                                         {30, 0},
                                                                         {30.1f, 0.5f}})};
  ASSERT_NE(open.velmora.Song().UpdateMidiSequencerProject(song, 0), 0u);
  const auto record = [&] {
    open.velmora.Song().SetOscParamRecordActive(0, true);
    Play(0.05);
  };
  const auto stop = [&] {
    open.velmora.Song().SetOscParamRecordActive(0, false);
    Play(0.05);
  };
  // Recording is switched on by the first hand, right after the start, and off at beat 31, so the
  // whole pass with all its gestures lies in one take.
  Hands first = {{0.01, record},
                 {2, [&] { Bend(0.5); }},
                 {5, [&] { Bend(-1); }},
                 {7, [&] { Bend(0); }},
                 {8, [&] { Modulate(80); }},
                 {10, [&] { Hold(true), Pull(0.3); }},
                 {11, [&] { Pull(0.6); }},
                 {12, [&] { Hold(false); }},
                 {18, [&] { Hold(true), Pull(0.2); }},
                 {19, [&] { Hold(false); }},
                 {25, [&] { Bend(0.25); }},
                 {28, [&] { Bend(0); }},
                 {31, stop}};
  // The live pass is logged while the hands act. The next one runs without hands, so what it logs
  // has to come from the song.
  const Heard live = Listen(0, 31.9, first);
  ExpectSame(live, Listen(0, 31.9), "the first take");

  // This take covers beats 9 to 24. Gestures of the first take lie before, inside and after it,
  // and those outside must play as they did.
  Hands second = {{9, record},
                  {10, [&] { Bend(0.8); }},
                  {14, [&] { Bend(0); }},
                  {15, [&] { Modulate(20); }},
                  {16, [&] { Hold(true), Pull(0.9); }},
                  {17, [&] { Hold(false); }},
                  {20, [&] { Modulate(0); }},
                  {24, stop}};
  Heard both = Listen(0, 31.9, second);
  Modulate(0);
  Play(0.1);
  ExpectSame(both, Listen(0, 31.9), "the second take");

  EXPECT_TRUE(open.velmora.UndoParamChange());
  // The second take is one step: a single undo has to bring back all three values of the first
  // one, also where both overlapped.
  ExpectSame(live, Listen(0, 31.9), "after an undo");
  EXPECT_TRUE(open.velmora.RedoParamChange());
  ExpectSame(both, Listen(0, 31.9), "after a redo");
  iplug::IByteChunk chunk;
  open.velmora.SerializeState(chunk);
  // The reset lies between saving and loading, so nothing that is still in memory can stand in for
  // what the saved state lacks.
  open.velmora.ResetToDefaults();
  open.velmora.UnserializeState(chunk, 0);
  Play(0.1);
  ExpectSame(both, Listen(0, 31.9), "loaded again");
}

TEST_F(TakesOfHands, ASendIsCalledAsOnThePedalBoard) {
  const VelmoraRecord record(open.velmora);
  // Both numbers count from zero, so the last oscillator index 3 is shown as OSC 4.
  const int send = FXSendParamNumber(9, 3);
  EXPECT_EQ(record.NameOfTarget(send), pedals::PedalTitle(9) + " OSC 4");
  EXPECT_EQ(record.TextOf(send, 0.68f), "68.0%");
}

TEST_F(TakesOfHands, AKnobGoesBackWhenItsLaneDoes) {
  Pull(0.4);
  Play(0.1);
  open.velmora.ClearHistory();
  uint64_t known = 0;
  const Project before = open.velmora.Song().GetMidiSequencerProject(&known);
  Project drawn = before;
  drawn.tracks[0].envelopes = {MakeEnvelope(kCutoff, {{0, 0.9f}, {16, 0.7f}})};
  ASSERT_NE(open.velmora.Song().UpdateMidiSequencerProject(drawn, known), 0u);
  // The drawn lane is entered into the history here, with the song before and after, and this is
  // the step that the undo below takes back.
  open.velmora.RecordMidiSequencerHistory(before, drawn, false);
  open.velmora.Song().SetMidiSequencerTransport(true, 0);
  Play(0.5);
  // Half a second is one beat, where a line from 0.9 to 0.7 over 16 beats stands at about 0.89. So
  // the lane moves the knob, which was left at 0.4.
  EXPECT_GT(open.velmora.GetParam(kCutoff)->GetNormalized(), 0.8);
  EXPECT_TRUE(open.velmora.UndoParamChange());
  Play(0.1);
  // The transport is still running. Removing the lane alone would leave the knob at the last value
  // it was moved to.
  EXPECT_NEAR(open.velmora.GetParam(kCutoff)->GetNormalized(), 0.4, 0.001);
}

TEST_F(SongPlayedIn, AnUndoMeanwhileTakesBackWhatWasJustPlayedAndNothingOlder) {
  Click(SongButton::kRecord);
  for (const int key : {60, 64}) Strike(key, 0.2);
  Click(SongButton::kRecord);
  Click(SongButton::kPlay);
  Play(0.2);
  const Project first = Song();
  ASSERT_EQ(first.tracks[0].items.at(0).notes.size(), 2u);

  open.velmora.Song().SetMidiSequencerTransport(false, 8);
  Play(0.1);
  Click(SongButton::kRecord);
  Strike(61, 0.2);  // wrong
  // The wrong note was released a moment ago and the take is still running. The undo must reach
  // this note first, and leave the take before it alone.
  EXPECT_TRUE(open.velmora.UndoParamChange());
  Play(0.3);
  EXPECT_TRUE(Equal(Song(), first, false));
  EXPECT_TRUE(open.velmora.Song().mSequencer.mSeqRecording);
  Strike(62, 0.2);
  Play(0.3);
  Click(SongButton::kPlay);
  Play(0.2);
  const Track track = Song().tracks[0];
  ASSERT_EQ(track.items.size(), 2u);
  // The first take still has its two notes and the second one has 62 alone, so the note that was
  // taken back didn't slip in again at the end.
  EXPECT_EQ(track.items[0].notes.size(), 2u);
  ASSERT_EQ(track.items[1].notes.size(), 1u);
  EXPECT_EQ(track.items[1].notes[0].pitch, 62);
  EXPECT_TRUE(open.velmora.UndoParamChange());
  EXPECT_TRUE(Equal(Song(), first, false));
}

// Who quits in the middle of a note finds it at the next start: the sound is saved while the window closes.
TEST_F(SongPlayedIn, AWindowThatClosesKeepsWhatIsBeingPlayed) {
  open.velmora.Song().SetMidiSeqMicArmed(true);
  Play(0.1);
  Click(SongButton::kRecord);
  Strike(60, 0.2);
  Play(0.3);
  // This key is never released, and the take is never stopped. Closing the window has to write
  // down the note as far as it has sounded.
  open.velmora.SendMidiMsgFromUI(iplug::IMidiMsg::NoteOn(62, 100));
  Play(0.3);
  open.velmora.CloseWindow();
  ASSERT_TRUE(open.velmora.FinishAutosave());
  // A new instance reads what was saved, so the check concerns the stored sound and not the memory
  // of the old instance.
  const Velmora next{iplug::InstanceInfo{}};
  const Project song = next.Song().GetMidiSequencerProject();
  ASSERT_EQ(song.tracks[0].items.size(), 1u);
  EXPECT_EQ(song.tracks[0].items[0].notes.size(), 2u);
  EXPECT_EQ(song.audioTracks[0].items.size(), 1u) << "what was sung";
}

TEST_F(SongPlayedIn, NoOtherSoundTakesItAwayUnasked) {
  Play(0.1);
  Click(SongButton::kRecord);
  Strike(60, 0.2);
  Play(0.3);
  open.Window().Click(*open.Graphics().GetControlWithTag(Tag::kReset));  // "RESET"
  Play(0.1);
  ASSERT_TRUE(open.Graphics().IsDialogOpen());
  open.Graphics().AnswerDialog("No");
  Strike(62, 0.2);
  Play(0.1);
  // The take is still running after the refused reset. Saving in the middle of it has to include
  // the note before the question and the one after it.
  open.velmora.SaveAutosavePreset();
  ASSERT_TRUE(open.velmora.FinishAutosave());
  const Velmora next{iplug::InstanceInfo{}};
  const Project song = next.Song().GetMidiSequencerProject();
  ASSERT_EQ(song.tracks[0].items.size(), 1u);
  EXPECT_EQ(song.tracks[0].items[0].notes.size(), 2u) << "what is saved has it, too";
}

TEST_F(SongPlayedIn, APassCanBeTakenBackWhileTheNextOneIsPlayed) {
  Project song;
  song.length = 16;
  std::tie(song.loopStart, song.loopEnd) = std::pair(0.f, 4.f);
  ASSERT_NE(open.velmora.Song().UpdateMidiSequencerProject(song, 0), 0u);
  Play(0.1);
  open.velmora.ClearHistory();
  Click(SongButton::kRecord);
  PlayUntil(1);
  Strike(60, 0.2);
  PlayUntil(0.5);
  // At beat 0.5 of the second pass nothing new has been played, so the undo goes to the note of
  // the first pass. The rest of this pass must still be recorded.
  EXPECT_TRUE(open.velmora.UndoParamChange());
  PlayUntil(2);
  Strike(62, 0.2);
  PlayUntil(0.5);
  open.velmora.Song().SetMidiSequencerTransport(false, 0);
  Play(0.2);
  song = Song();
  ASSERT_EQ(song.tracks[0].items.size(), 1u);
  ASSERT_EQ(song.tracks[0].items[0].notes.size(), 1u);
  EXPECT_EQ(song.tracks[0].items[0].notes[0].pitch, 62);
}

TEST_F(SongPlayedIn, AChordOfStepsIsOneStepBack) {
  Click(SongButton::kStep);
  Strike(60, 0.2);
  Play(0.2);
  open.velmora.ClearHistory();
  // No time passes between the three keys, so they are one chord. It adds three notes to the one
  // that is there, and one undo has to take all three.
  for (const int key : {64, 67, 71}) open.velmora.SendMidiMsgFromUI(iplug::IMidiMsg::NoteOn(key, 100));
  Play(0.2);
  for (const int key : {64, 67, 71}) open.velmora.SendMidiMsgFromUI(iplug::IMidiMsg::NoteOff(key));
  Play(0.1);
  const auto notes = [&] { return Song().tracks[0].items.at(0).notes.size(); };
  EXPECT_EQ(notes(), 4u);
  EXPECT_TRUE(open.velmora.UndoParamChange());
  EXPECT_EQ(notes(), 1u);
  // The first step was cleared from the history, so the chord left a single entry and not one for
  // each key.
  EXPECT_FALSE(open.velmora.CanUndo());
}

TEST_F(SongPlayedIn, StepsAreEnteredOnlyWhereTheyAreSeen) {
  Click(SongButton::kStep);
  Strike(60, 0.2);
  const auto notes = [&] { return Song().tracks[0].items.at(0).notes.size(); };
  // The lambda has the name of the fixture's member and hides it from here on, so the member is
  // reached through this.
  const auto open = [this](int tag) {
    this->open.Window().Click(*this->open.Graphics().GetControlWithTag(tag));
    Play(0.1);
  };
  open(Tag::kLinkMatrix);  // all links, as a list
  ASSERT_TRUE(Editor().IsHidden());
  Strike(62, 0.2);
  this->open.Window().Key(iplug::kVK_ESCAPE);
  Play(0.3);
  // The key that was struck over the list of links must not have been entered, although step entry
  // is still on when the editor returns.
  EXPECT_EQ(notes(), 1u);
  open(Tag::kBigKeys);  // large keys are there to be played
  ASSERT_TRUE(Editor().IsHidden());
  Strike(64, 0.2);
  Play(0.3);
  // The editor is hidden here too, but this time the key counts. Being hidden is therefore not
  // what decides.
  EXPECT_EQ(notes(), 2u);
}

TEST_F(SongPlayedIn, ACountInLeadsToTheFirstNote) {
  open.velmora.Song().mSequencer.mPreCount = true;
  Click(SongButton::kRecord);
  EXPECT_FALSE(open.velmora.Song().mSequencer.transport.IsPlaying());
  // The count-in lasts one bar, two seconds at 120. The key goes down a tenth of a second too soon
  // and is held across the beginning, and its note has to start at 0 instead of being lost.
  Play(1.9);
  Strike(60, 0.6);
  Play(0.5);
  Click(SongButton::kPlay);
  Play(0.2);
  const Track track = Song().tracks[0];
  ASSERT_EQ(track.items.size(), 1u);
  ASSERT_EQ(track.items[0].notes.size(), 1u);
  EXPECT_EQ(track.items[0].notes[0].start, 0);
}

TEST_F(SongPlayedIn, ARenderedTrackIsWhereTheSongWasAndAsLoud) {
  Project song;
  song.length = 16;
  song.tracks[0].items = {MakeItem(4, 4, {MakeNote(1, 2, 60), MakeNote(1, 2, 67)})};
  std::tie(song.loopStart, song.loopEnd) = std::pair(4.f, 8.f);
  // It fades out once, whatever the knob says.
  song.tracks[kGlobalTrack].envelopes = {
      MakeEnvelope(GlobalParam::kMasterVolume, {{0, 0.5f}, {5, 0.5f}, {7, 0.1f}})};
  open.velmora.SendParameterValueFromUI(GlobalParam::kMasterVolume, 0.25);
  ASSERT_NE(open.velmora.Song().UpdateMidiSequencerProject(song, 0), 0u);
  Play(0.1);
  const auto loudness = [&] {
    open.velmora.Song().SetMidiSequencerTransport(true, 4);
    // The first second covers beats 4 to 6. A quarter of a second is played and thrown away, and
    // the last measurement runs from 6.5 to 6.9, where the lane has fallen from 0.5 to between 0.2
    // and 0.12.
    const double begun = Play(1), faded = (Play(0.25), Play(0.2));
    open.velmora.Song().SetMidiSequencerTransport(false, 4);
    Play(1);
    return std::pair(begun, faded);
  };
  const auto [begun, faded] = loudness();
  EXPECT_GT(begun, 0.01);
  EXPECT_LT(faded, 0.6 * begun);

  Click(SongButton::kRender);
  open.Choose("Render to Track");
  Play(0.05);
  // Rendering goes on beside the editor, so the new row is waited for. The song has one audio row
  // to begin with.
  EXPECT_TRUE(open.Until([&] { return Song().audioTracks.size() == 2; }));
  song = Song();
  ASSERT_EQ(song.audioTracks.size(), 2u);
  const Item& clip = song.audioTracks[1].items.at(0);
  EXPECT_EQ(clip.start, 4);
  EXPECT_EQ(clip.length, 4);
  const auto sound = open.velmora.Song().GetAudioTrackSampleBuffer(clip.samplePath);
  ASSERT_TRUE(sound);
  const auto first =
      std::find_if(sound->left.begin(), sound->left.end(), [](float s) { return std::fabs(s) > 0.01; });
  // The note is at beat 5 and the clip begins with the loop at beat 4. One beat at 120 is half a
  // second of silence before the first sound.
  EXPECT_NEAR(static_cast<double>(first - sound->left.begin()) / sound->sampleRate, 0.5, 0.01) << "beat 5";

  // With the notes muted, the rendered clip is heard alone. The master fade still applies to it:
  // if it were also contained in the audio, the end would come out quieter than before.
  song.tracks[0].muted = true;
  ASSERT_NE(open.velmora.Song().UpdateMidiSequencerProject(song, 0), 0u);
  const auto [begunThere, fadedThere] = loudness();
  EXPECT_NEAR(begunThere / begun, 1, 0.05);
  EXPECT_NEAR(fadedThere / faded, 1, 0.05);
}

// He answers all questions with Return.
TEST_F(SongPlayedIn, NoFileTakesAwayWhatSomebodyHasPlayedSungOrDrawn) {
  const TemporaryFolder folder;
  std::vector<ExportMidiTrack> tracks;
  std::vector<std::string> files;
  // The tracks are kept from one file to the next, so the file with three begins with the track of
  // the file with one, and the file with nine contains both.
  for (const int count : {1, 3, 9}) {
    while (std::ssize(tracks) < count) tracks.push_back({"T", {MakeNote(0, 8, 40 + count)}});
    files.push_back((folder / (std::to_string(count) + ".mid")).string());
    ASSERT_TRUE(WriteFile(files.back(), WriteMidiSong(tracks, 90, 3, 4, 480)));
  }
  const auto play = [&] {
    Click(SongButton::kRecord);
    for (const int key : {72, 74}) Strike(key, 0.3);
    Click(SongButton::kPlay);
  };
  // Makes an action out of a change to the project. The change itself is captured by copy, because
  // the parameter is gone by the time the action is called.
  const auto change = [&](const std::function<void(Project & song)>& how) {
    return [&, how] {
      Project song = Song();
      how(song);
      ASSERT_NE(open.velmora.Song().UpdateMidiSequencerProject(song, 0), 0u);
      Play(0.1);
    };
  };
  const auto sing = change([](Project& song) { song.audioTracks[0].items = {MakeClip(0, 4)}; });
  const auto draw = change([](Project& song) {
    song.tracks[0].envelopes = {MakeEnvelope(kTargetPitchBend, {{0, 0.5f}, {4, 1}})};
    song.regions = {{0, 4, "Verse"}};
  });
  const auto drop = [&](const std::string& path) { open.Graphics().OnDrop({path}, 700, 250); };
  const auto import = [&](const std::string& path) {
    Click(SongButton::kImport);
    open.Graphics().AnswerDialog(path);
  };
  // Three kinds of work meet three ways of bringing a file. Each pair starts from a fresh sound
  // and gets all three files in a row, which makes 27 arrivals.
  for (const std::function<void()>& work : {std::function<void()>(play), {sing}, {draw}}) {
    for (const std::function<void(const std::string&)>& bring :
         {std::function<void(const std::string&)>(drop), {ShareFile}, {import}}) {
      open.velmora.ResetToDefaults();
      Play(0.1);
      work();
      // This is read once, before the first file, so the work has to survive all three and not
      // just the last one.
      const Project before = Song();
      for (const std::string& file : files) {
        bring(file);
        Play(0.2);
        // Several questions may follow each other, and each is answered with Return, the choice of
        // somebody who doesn't read them. The bound keeps a question that returns from holding up
        // the test.
        for (int i = 0; i < 3 && open.Graphics().IsDialogOpen(); ++i) {
          open.Window().Key(kVK_RETURN);
          Play(0.1);
        }
        const Project song = Song();
        EXPECT_NE(Written(), 0);
        for (const Item& tune : before.tracks[0].items)
          EXPECT_EQ(NotesText(song.tracks[0].items.at(0)), NotesText(tune));
        EXPECT_EQ(song.tracks[0].envelopes, before.tracks[0].envelopes);
        EXPECT_EQ(song.regions.size(), before.regions.size());
        EXPECT_EQ(RowText(song, kFirstAudioRow), RowText(before, kFirstAudioRow));
      }
    }
  }
}

TEST_F(SongPlayedIn, AnImportGoesWithItsTempoAndMeterInOneStep) {
  Project song;
  song.tracks[0].items = {MakeItem(4, 4, {MakeNote(1, 2, 60)})};
  ASSERT_NE(open.velmora.Song().UpdateMidiSequencerProject(song, 0), 0u);
  Play(0.1);
  open.velmora.ClearHistory();
  TemporaryFolder folder;
  const std::string path = (folder / "one.mid").string();
  ASSERT_TRUE(WriteFile(path, WriteMidiSong({{"A", {MakeNote(0, 1, 72)}}}, 90, 3, 4, 480)));
  const auto state = [&] {
    const Track track = Song().tracks[0];
    const auto [beats, unit] = open.velmora.Song().GetMidiSeqTimeSignature();
    // A MIDI file stores whole microseconds for each quarter note. 90 beats per minute become
    // 666667, which reads back as slightly less than 90, hence the rounding.
    return std::tuple(track.items.at(0).notes.at(0).pitch, std::lround(open.velmora.Song().GetMidiSeqTempo()),
                      beats, unit);
  };
  const auto before = state(), after = std::tuple(72, 90L, 3, 4);
  EXPECT_TRUE(Editor().TakeFile(path));
  Play(0.1);
  // With this answer the file takes the place of the old tune, whose pitch 60 gives way to 72.
  ASSERT_TRUE(open.Graphics().AnswerDialog("No"));
  Play(0.1);
  EXPECT_EQ(state(), after);
  EXPECT_TRUE(open.velmora.UndoParamChange());
  Play(0.1);
  EXPECT_EQ(state(), before);
  // Notes, tempo and meter have come back with one undo, and nothing is left in the history that
  // one of them might have entered for itself.
  EXPECT_FALSE(open.velmora.CanUndo());
  EXPECT_TRUE(open.velmora.RedoParamChange());
  Play(0.1);
  EXPECT_EQ(state(), after);
}

TEST_F(SongPlayedIn, AFileThatComesWhileSomebodySingsKeepsHisTempo) {
  const TemporaryFolder folder;
  const std::string path = (folder / "one.mid").string();
  ASSERT_TRUE(WriteFile(path, WriteMidiSong({{"A", {MakeNote(0, 1, 72)}}}, 90, 3, 4, 480)));
  open.velmora.Song().SetMidiSeqMicArmed(true);
  Click(SongButton::kRecord);
  Play(1);
  ASSERT_TRUE(Editor().TakeFile(path));
  Play(1);
  Click(SongButton::kPlay);
  // The sung part is finished some time after the stop, so the clip can't be looked for before the
  // take has arrived.
  ASSERT_TRUE(open.Until([&] { return !open.velmora.Song().IsMidiSeqMicTakeWaiting(); }));
  Play(0.1);
  // The file says 90. Its notes are taken, but a tempo that changed under a running recording
  // would no longer fit what is being sung.
  EXPECT_EQ(open.velmora.Song().GetMidiSeqTempo(), 120);
  EXPECT_EQ(Written(), 1);
  EXPECT_FALSE(Song().audioTracks[0].items.empty());
}

TEST_F(SongPlayedIn, ACancelledRenderLeavesNeitherFileNorRow) {
  Project song;
  song.length = 512;
  // At 20 beats per minute, 512 beats are 1536 seconds of music, so the render is still busy when
  // the second click comes.
  song.tempo = 20;
  song.tracks[0].items = {MakeItem(0, 512, {MakeNote(0, 500, 60), MakeNote(0, 500, 67)})};
  ASSERT_NE(open.velmora.Song().UpdateMidiSequencerProject(song, 0), 0u);
  Play(0.1);
  const auto render = [&] { return open.velmora.GetOfflineRender(); };
  Click(SongButton::kRender);
  open.Choose("Render to Track");
  // Some progress is waited for, so that the cancelling meets a render that has really begun.
  ASSERT_TRUE(open.Until([&] { return render() && render()->IsRunning() && render()->Progress() > 0.001; }));
  Click(SongButton::kRender);
  EXPECT_TRUE(open.Until([&] { return !render()->IsRunning(); }));
  Play(0.2);
  EXPECT_EQ(Song().audioTracks.size(), 1u);
  EXPECT_FALSE(open.Graphics().IsDialogOpen());
  const std::filesystem::path renders =
      std::filesystem::path(getenv("VELMORA_DATA_ROOT")) / "Velmora" / "Render";
  ASSERT_TRUE(std::filesystem::exists(renders));
  // Folders may stay behind, but no file may, not even one that was written in part.
  for (const auto& entry : std::filesystem::recursive_directory_iterator(renders))
    EXPECT_TRUE(entry.is_directory()) << entry.path();
}

TEST_F(SongPlayedIn, ATakeThatLosesItsInputSaysSoOnceAndGoesOn) {
  open.velmora.Song().SetMidiSeqMicArmed(true);
  Click(SongButton::kRecord);
  Play(1);
  EXPECT_FALSE(open.Graphics().IsDialogOpen());
  // The input is taken away in the middle of the take and kept aside, to be given back further
  // down.
  const auto silence = std::exchange(voice, nullptr);
  Play(1);
  EXPECT_TRUE(open.Graphics().AnswerDialog("OK"));
  Play(1);
  // The input is still missing for another second after the answer, and the question must not come
  // again.
  EXPECT_FALSE(open.Graphics().IsDialogOpen());
  voice = silence;
  Play(1);
  Click(SongButton::kPlay);
  ASSERT_TRUE(open.Until([&] { return !open.velmora.Song().IsMidiSeqMicTakeWaiting(); }));
  Play(0.1);
  EXPECT_EQ(Song().audioTracks[0].items.size(), 2u) << "what was sung before and after";
}

TEST_F(SongPlayedIn, AClipInTheHandTakesItsNotesWhenItIsLetGo) {
  ClickRow(0, 4.2);
  open.velmora.ClearHistory();
  const SongTools& tools = Editor().Tools();
  const RowPlace& row = *tools.places.Find(0);
  const auto x = [&](double beat) { return tools.model.view.time.XOf(beat); };
  // The lower part of the row is taken hold of and not its middle, and the clip is pressed near
  // its beginning, so the whole clip moves by the distance of the pointer.
  const float y = row.top + 0.8f * (row.bottom - row.top);
  // From 4.4 to 6.4 and on to 8.4, the clip is carried four beats, from 4 to 8. The keys are
  // struck while it is held at the first stop.
  open.Window().Press(x(4.4), y);
  open.Window().MoveTo(x(6.4), y);
  Play(0.1);
  Strike(48, 0.2);
  Play(0.2);
  open.velmora.SendMidiMsgFromUI(iplug::IMidiMsg::NoteOn(60, 100));
  Strike(64, 0.3);
  open.velmora.SendMidiMsgFromUI(iplug::IMidiMsg::NoteOff(60));
  Play(0.2);
  open.Window().MoveTo(x(8.4), y);
  open.Window().Release();
  Play(0.2);
  const auto text = [&] {
    const std::vector<Item> clips = Song().tracks[0].items;
    std::string text = clips.size() == 1 ? std::to_string(std::lround(clips[0].start)) + ":" : "";
    for (const Note& note : clips.at(0).notes) text += " " + std::to_string(note.pitch);
    return text;
  };
  EXPECT_EQ(text(), "8: 60 64") << "the last chord, as without a hand";
  // The move comes first in the history, though the clip was let go last. The undos remove the
  // chord, then the 48 that it had replaced, and then the move.
  for (const char* before : {"8: 48", "8:", "4:"}) {
    EXPECT_TRUE(open.velmora.UndoParamChange());
    Play(0.1);
    EXPECT_EQ(text(), before);
  }
}

// Also in the middle of a take, which is cut there.
TEST_F(SongPlayedIn, UndoGoesBackInTheOrderInWhichHandsActed) {
  ClickRow(1, 8.2);
  Click(SongButton::kCopy);
  open.velmora.ClearHistory();
  const int solo = BlockParamIndex(1, BlockParam::kSolo);
  const auto state = [&] {
    size_t notes = 0, clips = 0;
    for (const Track& track : Song().tracks) {
      clips += track.items.size();
      for (const Item& clip : track.items) notes += clip.notes.size();
    }
    // Three numbers are enough to tell the steps apart: all notes and all clips of the song, and
    // the solo switch as 0 or 1.
    return std::array{notes, clips, static_cast<size_t>(open.Value(solo))};
  };
  Click(SongButton::kRecord);
  Strike(60, 0.3);
  Play(0.3);
  Click(SongButton::kPaste);
  // The place of the button is looked up for each press, and the wait keeps two presses from
  // counting as a double click.
  const auto pressSolo = [&] {
    const SongPlaces& places = Editor().Tools().places;
    const IRECT box = places.Button(*places.Find(1), HeaderButton::kSolo);
    open.Window().Click(box.MidX(), box.MidY());
    Play(0.6);
  };
  pressSolo();
  open.velmora.BeginInformHostOfParamChangeFromUI(solo);  // as the block's own button does
  open.velmora.SendParameterValueFromUI(solo, 0);
  open.velmora.EndInformHostOfParamChangeFromUI(solo);
  Play(0.1);
  pressSolo();
  Strike(62, 0.3);
  Play(0.3);
  Click(SongButton::kPlay);
  Play(0.1);

  using State = std::array<size_t, 3>;  // notes, clips, solo
  // There is a state before and after each of six steps: the first half of the take, the paste,
  // solo on, off and on again, and the second half. The paste cuts the take, so the last note
  // comes with a clip of its own, the fourth.
  const State states[] = {{0, 1, 0}, {1, 2, 0}, {1, 3, 0}, {1, 3, 1}, {1, 3, 0}, {1, 3, 1}, {2, 4, 1}};
  EXPECT_EQ(state(), states[6]);
  for (int i = 5; i >= 0; --i) {
    EXPECT_TRUE(open.velmora.UndoParamChange());
    Play(0.1);
    EXPECT_EQ(state(), states[i]) << i;
  }
  EXPECT_FALSE(open.velmora.CanUndo());
  for (int i = 1; i < 7; ++i) {
    EXPECT_TRUE(open.velmora.RedoParamChange());
    Play(0.1);
    EXPECT_EQ(state(), states[i]) << i;
  }
}

}  // namespace
}  // namespace editor
