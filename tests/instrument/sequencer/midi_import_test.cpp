/*
 * Checks how tracks of a MIDI file are matched to the blocks of the instrument, brought into a
 * song, and taken out again. MidiImportChoice holds which file track goes to which block, and its
 * Rows gives one mask of song rows for each track. ImportMidi uses these masks to build a new
 * Project from the old one and the parsed file. MidiTracksOf goes the other way and collects what
 * a song plays, so the last test can send notes through export, the MIDI bytes and import and
 * compare both ends.
 */
#include "instrument/sequencer/midi_import.h"
#include "instrument/sequencer/clip_edits.h"

#include <gtest/gtest.h>

#include <tuple>

#include "instrument/sequencer/limits.h"
#include "instrument/sequencer/song_rows.h"

namespace velmora_seq {
namespace {

// One character stands for each file track: the block counted from 1, or a dash for none.
std::string Blocks(const MidiImportChoice& choice) {
  std::string text;
  for (int t = 0; t < choice.Count(); ++t)
    text += choice.BlockOf(t) < 0 ? "-" : std::to_string(choice.BlockOf(t) + 1);
  return text;
}

// Each track would take any of the eight blocks, with block 0 first, so only the order of the
// calls decides.
MidiImportChoice Choice(int tracks) {
  return MidiImportChoice(std::vector(tracks, std::vector{0, 1, 2, 3, 4, 5, 6, 7}));
}

// Each track has its own pitch, 40 + t, which later shows where its notes have gone.
ParsedMidiSong File(int tracks, float end = 3) {
  ParsedMidiSong file;
  for (int t = 0; t < tracks; ++t) file.tracks.push_back({t, "", {MakeNote(0, end, 40 + t)}});
  return file;
}

TEST(MidiImport, EachBlockTakesAtMostOneTrack) {
  MidiImportChoice choice = Choice(12);
  EXPECT_EQ(Blocks(choice), "12345678----");
  choice.Toggle(10);  // all are taken: it replaces the first
  EXPECT_EQ(Blocks(choice), "-2345678--1-");
  // The replacing goes on with the next block: track 11 takes the second one from track 1.
  choice.Toggle(11);
  EXPECT_EQ(Blocks(choice), "--345678--12");
  choice.Toggle(4);
  choice.Toggle(0);  // the free one
  EXPECT_EQ(Blocks(choice), "5-34-678--12");
  // The focused block is the one the next track gets, even if it is taken. Track 7 loses block 7
  // to track 1, and the focus wraps round to 0.
  choice.Focus(7);
  choice.Toggle(1);  // takes the place of track 8, then goes on with OSC 1
  EXPECT_EQ(Blocks(choice), "5834-67---12");
  EXPECT_EQ(choice.FocusedBlock(), 0);
  choice.SelectFrom(8);
  EXPECT_EQ(Blocks(choice), "--------1234");
  // Block 1 is let go by the track that had it, which gives -1. Block 5 belongs to no track, so
  // switching it on and off changes only the result and not the text.
  EXPECT_EQ(choice.SwitchBlock(1), -1);
  EXPECT_EQ(choice.SwitchBlock(5), 5);
  EXPECT_EQ(choice.SwitchBlock(5), -1);
  EXPECT_EQ(Blocks(choice), "--------1-34");
  choice.Assign(3, -1);
  choice.Clear();
  EXPECT_EQ(choice.Selected(), 0);
}

TEST(MidiImport, ATrackTakesTheBestBlockThatIsFree) {
  // Tracks choose in order. The first takes block 1, so the second falls back to 2. The fourth
  // wants only 2 and gets none, while block 0 is still there for the last.
  MidiImportChoice choice({{1, 0}, {1, 2}, {}, {2}, {0}});
  EXPECT_EQ(Blocks(choice), "23--1");
  choice.Toggle(2);  // by hand, though none can play it
  EXPECT_EQ(Blocks(choice), "234-1");
}

TEST(MidiImport, FollowsTheSongInBeatsAndBars) {
  Project song;
  song.meterNum = 3;
  song.tracks[0].items = {MakeItem(2, 2)};
  song.tracks[3].items = {MakeItem(2, 2)};
  song.audioTracks[0].items = {MakeClip(0, 4)};
  // 37.5 beats need a clip of 38, and the song grows to 39, the next multiple of its three beats a
  // bar. Its tempo stays at 120 although the file says 90.
  ParsedMidiSong file = File(2, 37.5f);
  file.tempo = 90;
  // Everything about this note is out of range: it is moved to 0, made 0.0625 long and lowered to
  // key 127, and its clip still gets a whole bar.
  file.tracks[1].notes = {MakeNote(-1, 0, 130, 0)};
  MidiImportChoice choice = Choice(2);
  choice.Assign(1, 4);
  const Project result = ImportMidi(song, file, choice.Rows());
  EXPECT_EQ(result.tempo, 120);
  EXPECT_EQ(result.length, 39) << "whole bars";
  EXPECT_FALSE(result.HasLoop());
  EXPECT_EQ(RowText(result, 0), "0+38");
  EXPECT_EQ(RowText(result, 3), "2+2");
  EXPECT_EQ(RowText(result, 4), "0+3");
  EXPECT_EQ(NotesText(result.tracks[4].items[0]), "127:0+0.0625");
  EXPECT_EQ(WhyUnfit(result), "");
}

TEST(MidiImport, OnlyWhatIsHeardIsExported) {
  Project song;
  song.length = 12;
  // The first clip ends at beat 6: it cuts 61 to one beat and hides 62, which would begin there.
  // The song ends at 12, which shortens 63 to two beats and drops 64 at 13.
  song.tracks[0].items = {MakeItem(4, 2, {MakeNote(0, 1, 60), MakeNote(1, 3, 61), MakeNote(2, 1, 62)}),
                          MakeItem(10, 4, {MakeNote(0, 4, 63), MakeNote(3, 1, 64)})};
  const auto tracks = MidiTracksOf(song);
  ASSERT_EQ(tracks.size(), 1u);
  EXPECT_EQ(NotesText(MakeItem(0, 0, tracks[0].notes)), "60:4+1 61:5+1 63:10+2");
}

TEST(MidiImport, ANoteThatWasSplitIsExportedAsOne) {
  Project song;
  song.tracks[0].items = {MakeItem(0, 8, {MakeNote(2, 4, 60)})};
  PrepareForEditing(song);
  // The split at 4 leaves a note in each clip, 2 to 4 and 4 to 6. The export has to join them, or
  // the key would be struck twice.
  ASSERT_TRUE(SplitClips(song, {song.tracks[0].items[0].identity}, 4));
  EXPECT_EQ(NotesText(MakeItem(0, 0, MidiTracksOf(song).at(0).notes)), "60:2+4");
}

TEST(MidiImport, OneInstrumentPlaysAllTracksButTheDrums) {
  ParsedMidiSong file = File(10);
  // Channels count from 0, so 9 is MIDI channel 10, the one for drums. An ordinary instrument
  // leaves it out and a kit takes nothing else, but by hand each can be changed.
  file.tracks[3].channel = 9;
  MidiImportChoice choice(file.tracks, 0b11);
  EXPECT_EQ(choice.Selected(), 9);
  EXPECT_FALSE(choice.IsSelected(3));
  const MidiImportChoice kit(file.tracks, 0b11, true);
  EXPECT_EQ(kit.Selected(), 1);
  EXPECT_TRUE(kit.IsSelected(3));
  choice.Toggle(0);
  EXPECT_EQ(choice.Rows(), (ImportedRows{0, 3, 3, 0, 3, 3, 3, 3, 3, 3}));
  choice.SelectFrom(0);
  EXPECT_EQ(choice.Selected(), 10);
  // Only the drum track is left now. An empty choice would be of no use, so it is taken even
  // without a kit.
  file.tracks.erase(file.tracks.begin(), file.tracks.begin() + 3);
  file.tracks.resize(1);
  EXPECT_EQ(MidiImportChoice(file.tracks, 1).Selected(), 1) << "there is nothing else";
  file.tracks[0].channel = 0;
  EXPECT_EQ(MidiImportChoice(file.tracks, 1, true).Selected(), 1) << "likewise";
}

// Rows 2, 3 and 5 are one instrument.
TEST(MidiImport, AGroupPlaysAllThatOneOfItsRowsTakes) {
  Project song;
  for (const int row : {1, 2, 4}) song.tracks[row].linkGroup = 1;
  song.tracks[4].items = {MakeItem(8, 4)};
  ParsedMidiSong file = File(3);
  file.tracks[1].notes = {MakeNote(0, 1, 40), MakeNote(1, 1, 40), MakeNote(2, 4, 60)};
  // The masks send the file's tracks to rows 2, 4 and 0. Rows 1, 2 and 4 are one group, so all
  // three get the first two tracks merged, even row 1, which no mask names. Key 40 from 0 to 3 is
  // cut at 1, where the other track strikes it again.
  const Project result = ImportMidi(song, file, {1 << 2, 1 << 4, 1});
  for (const int row : {1, 2, 4}) {
    ASSERT_EQ(RowText(result, row), "0+6") << row;
    EXPECT_EQ(NotesText(result.tracks[row].items[0]), "40:0+1 40:1+1 60:2+4")
        << "a key is struck once at a time";
  }
  EXPECT_EQ(NotesText(result.tracks[0].items.at(0)), "42:0+3");
}

TEST(MidiImport, WhatWasPlayedAndDrawnStaysBesideIt) {
  Project old;
  old.length = 64;
  old.loopEnd = 16;
  old.tracks[0].items = {MakeItem(0, 8, {MakeNote(0, 1, 60)})};
  old.tracks[0].envelopes = {MakeEnvelope(kTargetPitchBend, {{0, 1}})};
  old.tracks[0].muted = old.tracks[5].solo = true;
  old.tracks[1].items = {MakeItem(2, 1)};
  old.regions = {{0, 16, "Intro"}};
  // Row 0 has notes, so its clip stays and the new one is laid over it. The clip on row 1 is empty
  // and gives way. The loop of 16 beats is kept because the 10 new ones fit into it.
  const Project result = ImportMidi(old, File(2, 10), {1, 2});
  EXPECT_EQ(RowText(result, 0), "0+8 0+10");
  EXPECT_EQ(RowText(result, 1), "0+10") << "somebody had only tapped there";
  EXPECT_EQ(result.tracks[0].envelopes.size(), 1u);
  EXPECT_EQ(result.regions.size(), 1u);
  EXPECT_EQ(result.length, 64);
  EXPECT_TRUE(result.HasLoop()) << "it holds all of it";
  EXPECT_FALSE(result.tracks[0].muted || result.tracks[5].solo) << "or the file wouldn't be heard";
}

TEST(MidiImport, WhatIsExportedComesBack) {
  Project song;
  song.tracks[0].items = {MakeItem(0, 4, {MakeNote(0.25f, 1, 60, 33), MakeNote(1, 0.5f, 64)}),
                          MakeItem(8, 4, {MakeNote(0, 4, 60)})};
  song.tracks[6].items = {MakeItem(4, 4, {MakeNote(2, 1, 72)})};
  const auto tracks = MidiTracksOf(song);
  ASSERT_EQ(tracks.size(), 2u);
  EXPECT_EQ(tracks[1].name, "OSC 7");
  ParsedMidiSong file;
  ASSERT_TRUE(ParseMidiData(WriteMidiSong(tracks, 97, 6, 8, 480), file));
  MidiImportChoice choice = Choice(2);
  // The file knows only its second track, not that it came from row 6, so the row has to be chosen
  // again.
  choice.Assign(1, 6);
  EXPECT_NEAR(file.tempo, 97, 0.001);
  EXPECT_EQ(file.meterDen, 8);
  const Project again = ImportMidi({}, file, choice.Rows());
  const auto back = MidiTracksOf(again);
  ASSERT_EQ(back.size(), 2u);
  // Two clips on row 0 come back as one. The notes are therefore compared in song time, as
  // exported, and not clip by clip.
  for (int t = 0; t < 2; ++t) {
    const Item before = MakeItem(0, 0, tracks[t].notes), after = MakeItem(0, 0, back[t].notes);
    EXPECT_EQ(NotesText(after), NotesText(before));
    EXPECT_EQ(back[t].notes[0].velocity, tracks[t].notes[0].velocity);
  }
}

}  // namespace
}  // namespace velmora_seq
