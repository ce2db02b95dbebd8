#include "instrument/sequencer/midi_import.h"

#include <gtest/gtest.h>

#include "instrument/sequencer/limits.h"
#include "instrument/sequencer/song_rows.h"

namespace velmora_seq {
namespace {

std::string Blocks(const MidiImportChoice& choice) {
  std::string text;
  for (int t = 0; t < choice.Count(); ++t)
    text += choice.BlockOf(t) < 0 ? "-" : std::to_string(choice.BlockOf(t) + 1);
  return text;
}

ParsedMidiSong File(int tracks, float end = 3) {
  ParsedMidiSong file;
  for (int t = 0; t < tracks; ++t) file.tracks.push_back({t, "", {MakeNote(0, end, 40 + t)}});
  return file;
}

TEST(MidiImport, EachBlockTakesAtMostOneTrack) {
  MidiImportChoice choice(12);
  EXPECT_EQ(Blocks(choice), "12345678----");
  choice.Toggle(10);  // all are taken: it replaces the first
  EXPECT_EQ(Blocks(choice), "-2345678--1-");
  choice.Toggle(11);
  EXPECT_EQ(Blocks(choice), "--345678--12");
  choice.Toggle(4);
  choice.Toggle(0);  // the free one
  EXPECT_EQ(Blocks(choice), "5-34-678--12");
  choice.Focus(7);
  choice.Toggle(1);  // takes the place of track 8, then goes on with OSC 1
  EXPECT_EQ(Blocks(choice), "5834-67---12");
  EXPECT_EQ(choice.FocusedBlock(), 0);
  choice.SelectFrom(8);
  EXPECT_EQ(Blocks(choice), "--------1234");
  EXPECT_EQ(choice.SwitchBlock(1), -1);
  EXPECT_EQ(choice.SwitchBlock(5), 5);
  EXPECT_EQ(choice.SwitchBlock(5), -1);
  EXPECT_EQ(Blocks(choice), "--------1-34");
  choice.Assign(3, -1);
  choice.Clear();
  EXPECT_EQ(choice.Selected(), 0);
}

TEST(MidiImport, BringsNotesTempoAndMeterTogether) {
  Project song;
  song.tracks[0].items = {MakeItem(2, 2)};
  song.tracks[3].items = {MakeItem(2, 2)};
  song.audioTracks[0].items = {MakeClip(0, 4)};
  ParsedMidiSong file = File(2, 37.5f);
  file.tempo = 90;
  file.meterNum = 3;
  file.tracks[1].notes = {MakeNote(-1, 0, 130, 0)};
  MidiImportChoice choice(2);
  choice.Assign(1, 4);
  const Project result = ImportMidi(song, file, choice.Tracks());
  EXPECT_EQ(result.tempo, 90);
  EXPECT_EQ(result.audioTracks[0].items[0].rate, 0.75f) << "audio stays on the beat";
  EXPECT_EQ(result.length, 39) << "whole bars";
  EXPECT_FALSE(result.HasLoop());
  EXPECT_EQ(RowText(result, 0), "0+38");
  EXPECT_EQ(RowText(result, 3), "2+2");
  EXPECT_EQ(RowText(result, 4), "0+3");
  EXPECT_EQ(NotesText(result.tracks[4].items[0]), "127:0+0.0625");
  EXPECT_EQ(WhyUnfit(result), "");

  file.tempo = 1000;
  EXPECT_EQ(ImportMidi(song, file, choice.Tracks()).tempo, 120);
}

TEST(MidiImport, OnlyWhatIsHeardIsExported) {
  Project song;
  song.length = 12;
  song.tracks[0].items = {MakeItem(4, 2, {MakeNote(0, 1, 60), MakeNote(1, 3, 61), MakeNote(2, 1, 62)}),
                          MakeItem(10, 4, {MakeNote(0, 4, 63), MakeNote(3, 1, 64)})};
  const auto tracks = MidiTracksOf(song);
  ASSERT_EQ(tracks.size(), 1u);
  EXPECT_EQ(NotesText(MakeItem(0, 0, tracks[0].notes)), "60:4+1 61:5+1 63:10+2");
}

TEST(MidiImport, AGroupPlaysWhatOneOfItsRowsTakes) {
  Project song;
  for (const int row : {1, 2, 4}) song.tracks[row].linkGroup = 1;
  song.tracks[4].items = {MakeItem(8, 4)};
  ImportedTracks tracks;
  tracks.fill(-1);
  tracks[2] = 0;
  song = ImportMidi(song, File(2), tracks);
  for (const int row : {1, 2, 4}) EXPECT_EQ(RowText(song, row), "0+4") << row;
  tracks[4] = 1;
  song = ImportMidi(song, File(2), tracks);
  EXPECT_EQ(song.tracks[1].items[0].notes[0].pitch, 40);
  EXPECT_EQ(song.tracks[4].items[0].notes[0].pitch, 41) << "it has something of its own";
  EXPECT_EQ(RowText(song, 0), "");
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
  MidiImportChoice choice(2);
  choice.Assign(1, 6);
  const Project again = ImportMidi(song, file, choice.Tracks());
  EXPECT_NEAR(again.tempo, 97, 0.001);
  EXPECT_EQ(again.meterDen, 8);
  const auto back = MidiTracksOf(again);
  ASSERT_EQ(back.size(), 2u);
  for (int t = 0; t < 2; ++t) {
    const Item before = MakeItem(0, 0, tracks[t].notes), after = MakeItem(0, 0, back[t].notes);
    EXPECT_EQ(NotesText(after), NotesText(before));
    EXPECT_EQ(back[t].notes[0].velocity, tracks[t].notes[0].velocity);
  }
}

}  // namespace
}  // namespace velmora_seq
