/*
 * Checks the MIDI reader and writer against files built byte by byte and against each other.
 * Bytes, Chunk, Name and File assemble a file from events, Parse turns it into a ParsedMidiSong,
 * and the tests compare tempo, meter, tracks and notes. Times in events are waits in ticks since
 * the event before, while parsed notes count in beats, so 480 ticks are one beat unless a test
 * sets another division. The writer is checked once against exact bytes, and otherwise by reading
 * back what it wrote.
 */
#include "instrument/sequencer/midi_file.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <random>

#include "instrument/sequencer/song_rows.h"

namespace velmora_seq {
namespace {

// Each int is cut to its low eight bits on the way into the string, which is why Chunk can pass
// shifted sizes without masking them.
std::string Bytes(std::initializer_list<int> values) {
  return {values.begin(), values.end()};
}
// The size is written with its highest byte first: 13 bytes of data give 0, 0, 0, 13.
std::string Chunk(const char* type, const std::string& data) {
  const size_t size = data.size();
  return type + Bytes({int(size >> 24), int(size >> 16), int(size >> 8), int(size)}) + data;
}
// The division takes two bytes, high one first: 480 becomes 1 and 224.
std::string File(std::initializer_list<std::string> tracks, int division = 480, int format = 1) {
  std::string file =
      Chunk("MThd", Bytes({0, format, 0, static_cast<int>(tracks.size()), division >> 8, division & 255}));
  for (const std::string& track : tracks) file += Chunk("MTrk", track);
  return file;
}
// The length is a single byte, so this holds for names of up to 127 bytes. Longer ones would need
// a length of several bytes.
std::string Name(const std::string& name) {
  return Bytes({0, 0xFF, 3, static_cast<int>(name.size())}) + name;
}
const std::string kEnd = Bytes({0, 0xFF, 0x2F, 0});
// The wait 0x83 0x60 carries seven bits a byte: 3 * 128 + 96 = 480 ticks, so key 60 sounds for
// exactly one beat.
const std::string kBeatOfC = Bytes({0, 0x90, 60, 100, 0x83, 0x60, 0x80, 60, 0});

// The result of ParseMidiData is dropped, so after a failure a test sees whatever fields the song
// has by then.
ParsedMidiSong Parse(const std::string& data) {
  ParsedMidiSong song;
  ParseMidiData(data, song);
  return song;
}

TEST(MidiReader, KeepsTempoMeterNamesAndNotes) {
  // Both tempos stand at tick 0 and the later one counts: 0x07A120 is 500000 microseconds a beat,
  // or 120 beats a minute.
  const std::string conductor = Bytes({0, 0xFF, 0x51, 3, 0x05, 0, 0}) +
                                Bytes({0, 0xFF, 0x58, 4, 3, 2, 24, 8}) +
                                Bytes({0, 0xFF, 0x51, 3, 0x07, 0xA1, 0x20}) + kEnd;
  // The blank name is passed over, the next is trimmed and its Latin-1 byte turned into UTF-8, and
  // a name after that changes nothing.
  const std::string lead = Name("  ") + Name("  Fl\xF6te\r\n") + Name("Bass") + kBeatOfC + kEnd;
  const ParsedMidiSong song = Parse(File({conductor, kBeatOfC + kEnd, lead}));
  EXPECT_EQ(song.tempo, 120);
  EXPECT_EQ(song.meterNum, 3);
  // The conductor has no notes and gives no track, so the index counts from the first track that
  // plays.
  ASSERT_EQ(song.tracks.size(), 2u);
  EXPECT_EQ(song.tracks[0].name, "Track 1");
  EXPECT_EQ(song.tracks[1].name, "Flöte");
  EXPECT_EQ(song.tracks[1].index, 1);
  EXPECT_EQ(song.tracks[1].channel, 0);
  ASSERT_EQ(song.tracks[1].notes.size(), 1u);
  EXPECT_EQ(song.tracks[1].notes[0].length, 1);
  EXPECT_EQ(song.tracks[1].notes[0].tag, -1);
}

// Ends may slow down, and songs may begin before their first bar.
TEST(MidiReader, TempoAndMeterAreThoseWhereTheMusicBegins) {
  // The wait always takes two bytes, even for 0, so that the type of the first event is at a fixed
  // place. 9600 ticks give 75 | 0x80 and 0.
  const auto tempo = [](int ticks, int microseconds) {  // up to 127 times 128 ticks later
    return Bytes({0x80 | ticks >> 7, ticks & 127, 0xFF, 0x51, 3, microseconds >> 16, microseconds >> 8 & 255,
                  microseconds & 255});
  };
  const auto meter = [](int ticks, int num) {
    return Bytes({0x80 | ticks >> 7, ticks & 127, 0xFF, 0x58, 4, num, 2, 24, 8});
  };
  struct Case {
    std::string conductor;
    double tempo;
    int num;
  };
  // With the first note at tick 480, the second case has passed from 60 to 120 and reaches 240 one
  // tick too late. In the third, the only tempo comes after the start, so the usual 120 holds. The
  // last three are about pickups: one bar of 1/4 gives way to the 3 after it, but 3 stays if a
  // shorter meter follows, or if 4 comes only after two bars of 1440 ticks. Without any tempo
  // event the tempo is 0.
  for (const Case& c : {
           Case{tempo(0, 500'000) + meter(0, 4) + tempo(9600, 1'500'000), 120, 4},
           Case{tempo(0, 1'000'000) + tempo(480, 500'000) + tempo(1, 250'000), 120, 4},
           Case{tempo(9600, 1'500'000), 120, 4},
           Case{meter(0, 1) + meter(480, 3) + meter(1440, 4), 0, 3},
           Case{meter(0, 3) + meter(1440, 2), 0, 3},
           Case{meter(0, 3) + meter(2880, 4), 0, 3},
       }) {
    // The first note comes on the second beat, or on the first one where a pickup is tried.
    const bool isPickup = c.conductor[3] == 0x58;
    // Byte 3 is the type of the first event, and 0x58 is a meter. Otherwise an empty text event
    // after 480 ticks pushes the first note to the second beat.
    const std::string notes = (isPickup ? "" : Bytes({0x83, 0x60, 0xFF, 1, 0})) + kBeatOfC;
    const ParsedMidiSong song = Parse(File({c.conductor + kEnd, notes + kEnd}));
    EXPECT_EQ(song.tempo, c.tempo) << c.num;
    EXPECT_EQ(song.meterNum, c.num);
  }
}

// A slower end belongs to any piece, and nobody hears two beats more in a minute.
TEST(MidiReader, TellsWhetherThePieceGetsFasterOrSlower) {
  std::string notes;
  for (int i = 0; i < 20; ++i) notes += kBeatOfC;
  struct Case {
    int beat, tempo;
    bool isHeard;
  };
  // The piece has 20 beats. A change to 60 counts at beat 10 but not at 19, where only the last
  // beat is slower, and 122 is too close to 120 to count.
  for (const Case& c : {Case{10, 60, true}, Case{19, 60, false}, Case{2, 122, false}, Case{10, 150, true}}) {
    const int ticks = 480 * c.beat, length = 60'000'000 / c.tempo;
    const std::string conductor = Bytes({0, 0xFF, 0x51, 3, 0x07, 0xA1, 0x20, 0x80 | ticks >> 7, ticks & 127,
                                         0xFF, 0x51, 3, length >> 16, length >> 8 & 255, length & 255});
    const ParsedMidiSong song = Parse(File({conductor + kEnd, notes + kEnd}));
    EXPECT_EQ(song.tempo, 120);
    EXPECT_EQ(song.changesTempo, c.isHeard) << c.beat << " " << c.tempo;
  }
}

TEST(MidiReader, NotesEndInManyWays) {
  const auto notes = [](const std::string& events) {
    return Parse(File({events + kEnd})).tracks.at(0).notes;
  };
  // Velocity 0 ends a note, running status goes on, a second strike ends the first note.
  const auto struck = notes(Bytes({0, 0x90, 60, 100, 0x81, 0x70, 60, 90, 0x81, 0x70, 60, 0}));
  // The wait 0x81 0x70 is 240 ticks, half a beat. The strike at 240 cuts the first note to 0.5,
  // and the velocity 0 at 480 ends the second.
  ASSERT_EQ(struck.size(), 2u);
  EXPECT_EQ(struck[0].length, 0.5f);
  EXPECT_EQ(struck[1].start, 0.5f);
  EXPECT_EQ(struck[1].velocity, 90);
  // 10 ticks would be about 0.02 beats, so the length is raised to the shortest one, 0.0625.
  EXPECT_EQ(notes(Bytes({0, 0x90, 60, 100, 10, 0x80, 60, 0}))[0].length, 0.0625f);
  // The last event is at tick 30, which would leave only 0.0625. A note without a release gets
  // 0.25 here.
  EXPECT_EQ(notes(Bytes({0, 0x90, 60, 100, 30, 0xB0, 7, 100}))[0].length, 0.25f);  // never released
  EXPECT_EQ(notes(Bytes({0, 0x90, 64, 1, 0, 60, 1, 0, 62, 1}))[0].pitch, 60);      // one chord, by key
}

// Times are in sixteenths of a beat.
TEST(MidiReader, ALateReleaseEndsTheStrokeBefore) {
  struct Case {
    const char* what;
    std::vector<std::pair<int, bool>> moves;
    const char* notes;
  };
  // In "once" the release at 17 belongs to the stroke at 0, which the stroke at 16 has already
  // ended, so the second note lasts until 32. That reading needs a release for each stroke. Where
  // one is missing, or the last comes long after the music, a release ends the note that is
  // sounding: 16 to 17 is then 0.0625 beats.
  const Case cases[] = {
      {"once", {{0, true}, {16, true}, {17, false}, {32, false}}, "60:0+1 60:1+1"},
      {"again and again",
       {{0, true}, {16, true}, {17, false}, {32, true}, {34, false}, {48, false}},
       "60:0+1 60:1+1 60:2+1"},
      {"at the same time", {{0, true}, {16, true}, {16, false}, {32, false}}, "60:0+1 60:1+1"},
      {"a release is missing",
       {{0, true}, {16, true}, {17, false}, {32, true}, {33, false}, {64, true}, {72, false}},
       "60:0+1 60:1+0.0625 60:2+0.0625 60:4+0.5"},
      {"it comes at the end",
       {{0, true}, {16, true}, {24, false}, {32, true}, {40, false}, {64, true}, {72, false}, {999, false}},
       "60:0+1 60:1+0.5 60:2+0.5 60:4+0.5"},
      {"one too many", {{0, true}, {8, false}, {16, false}, {32, true}, {40, false}}, "60:0+0.5 60:2+0.5"},
  };
  for (const Case& c : cases) {
    std::string events;
    int now = 0;
    for (const auto& [time, isStroke] : c.moves) {
      // The exchange stores the new time and hands back the old one, which gives the wait since
      // the last event.
      const int wait = time - std::exchange(now, time);
      events += Bytes({0x80 | wait >> 7, wait & 0x7F, 0x90, 60, isStroke ? 100 : 0});
    }
    // A division of 16 makes one tick a sixteenth of a beat, so the times in the table can be
    // written as they are.
    const ParsedMidiSong song = Parse(File({events + kEnd}, 16));
    EXPECT_EQ(NotesText(MakeItem(0, 0, song.tracks.at(0).notes)), c.notes) << c.what;
  }
}

TEST(MidiReader, ASingleTrackIsSplitByItsChannels) {
  const std::string both =
      Bytes({0, 0x99, 36, 100, 0, 0x90, 36, 90, 60, 0x89, 36, 0, 60, 0x80, 36, 0}) + kEnd;
  // Both channels hold key 36. The release on channel 10 comes at tick 60 and must not end the
  // note of channel 1, which lasts 120 ticks or 0.25 beats.
  const ParsedMidiSong song = Parse(File({Name("Song") + both}, 480, 0));
  ASSERT_EQ(song.tracks.size(), 2u);
  EXPECT_EQ(song.tracks[0].name, "Song (Ch 1)");
  EXPECT_EQ(song.tracks[1].name, "Song (Ch 10)");
  EXPECT_EQ(song.tracks[1].channel, 9);
  EXPECT_EQ(song.tracks[0].notes[0].length, 0.25f);
  // A format 1 file with a single track is split too. With a second track beside it there is no
  // split, and a track of mixed channels reports -1.
  EXPECT_EQ(Parse(File({both})).tracks[0].name, "Track 1 (Ch 1)");
  EXPECT_EQ(Parse(File({both, kBeatOfC})).tracks[0].channel, -1);
}

TEST(MidiReader, TakesOddFilesAsFarAsTheyGo) {
  ParsedMidiSong song;
  // The 77 shows whether a refused file has touched the song.
  song.tempo = 77;
  const std::string good = File({kBeatOfC + kEnd});
  // The header chunk takes 14 bytes, so 13 can't hold it.
  EXPECT_FALSE(ParseMidiData(good.substr(0, 13), song));
  EXPECT_FALSE(ParseMidiData("RIFF" + good, song));
  std::string header = good;
  // Bytes 4 to 7 are the header's length. It has to be at least 6, and with 0xFF in front it runs
  // far past the end.
  header[7] = 5;
  EXPECT_FALSE(ParseMidiData(header, song));
  header[4] = '\xFF';
  EXPECT_FALSE(ParseMidiData(header, song));
  EXPECT_EQ(song.tempo, 77);
  // The header is good here, so the song has been reset before the lack of notes makes the call
  // fail.
  EXPECT_FALSE(ParseMidiData(File({kEnd}), song));
  EXPECT_EQ(song.tempo, 0);

  EXPECT_EQ(Parse(File({kBeatOfC}, 0)).division, 480);
  // With the top bit set the division counts frames of a second instead of ticks of a beat, and
  // the usual 480 is taken.
  EXPECT_EQ(Parse(File({kBeatOfC}, 0xE728)).division, 480);
  // The stray 0xF8 ends the track: the note before it is kept, the one after it is lost. The
  // system message in the next line has a length and is skipped whole.
  EXPECT_EQ(Parse(File({kBeatOfC + Bytes({0, 0xF8}) + kBeatOfC})).tracks[0].notes.size(), 1u);
  EXPECT_EQ(Parse(File({Bytes({0, 0xF0, 2, 1, 0xF7}) + kBeatOfC})).tracks[0].notes.size(), 1u);
  // The denominator is a power of two. 31 is held at 30, as 1 << 31 doesn't fit into a positive
  // int.
  EXPECT_EQ(Parse(File({Bytes({0, 0xFF, 0x58, 2, 4, 31}) + kBeatOfC})).meterDen, 1 << 30);

  const std::string track = Chunk("MTrk", kBeatOfC);
  // The header promises no tracks, yet the one that follows an unknown chunk is found.
  EXPECT_TRUE(ParseMidiData(File({}) + Chunk("XFIH", "abc") + track, song));
  // In 32 bits this size plus the chunk's own 8 bytes would wrap to 0. An unknown chunk like this
  // hides all that follows, while a track is read as far as its bytes go.
  EXPECT_FALSE(ParseMidiData(File({}) + "XFIH\xFF\xFF\xFF\xF8" + track, song));  // runs past the end
  EXPECT_TRUE(ParseMidiData(File({}) + "MTrk\xFF\xFF\xFF\xF8" + kBeatOfC, song));
}

TEST(MidiReader, DamageNeverCrashes) {
  const std::string whole = WriteMidiSong(
      {{"A", {MakeNote(0, 1, 60), MakeNote(1, 1, 62)}}, {"B", {MakeNote(3, 2, 64)}}}, 120, 4, 4, 480);
  std::mt19937 random(5);
  ParsedMidiSong song;
  for (size_t size = 0; size < whole.size(); ++size) ParseMidiData(whole.substr(0, size), song);
  for (int i = 0; i < 20000; ++i) {
    std::string bad = whole;
    // The first 14 bytes stay whole, or many files would be refused at the header and never reach
    // the track reader. The fixed seed repeats the same damage in each run.
    for (int n = 0; n < 4; ++n) bad[14 + random() % (bad.size() - 14)] = static_cast<char>(random());
    ParseMidiData(bad, song);
    for (const ParsedMidiTrack& track : song.tracks) ASSERT_TRUE(std::isfinite(track.lastEnd));
  }
}

TEST(MidiWriter, WritesTheKnownBytes) {
  // The first track has no notes and isn't written, so only the conductor and OSC 1 are expected.
  const std::string file = WriteMidiSong({{"", {}}, {"OSC 1", {MakeNote(0, 1, 60)}}}, 120, 6, 8, 480);
  const std::string conductor = Name("Conductor") + Bytes({0, 0xFF, 0x58, 4, 6, 3, 24, 8}) +
                                Bytes({0, 0xFF, 0x51, 3, 0x07, 0xA1, 0x20}) + kEnd;
  // 13 bytes for the name, 8 for the meter, 7 for the tempo and 4 for the end.
  EXPECT_EQ(conductor.size(), 32u);
  EXPECT_EQ(file, File({conductor, Name("OSC 1") + kBeatOfC + kEnd}));
  EXPECT_EQ(WriteMidiSong({}, 120, 6, 8, 480), File({conductor}));
}

TEST(MidiWriter, ASongSurvivesTheJourney) {
  std::mt19937 random(1);
  std::vector<ExportMidiTrack> tracks{{"Größe", {}}, {"", {}}, {"Lead", {}}};
  for (ExportMidiTrack& track : tracks) {
    float beat = 0;
    for (int n = 0; n < 200; ++n) {  // no key overlaps itself
      // Starts never go back, so the notes can be compared by index after the journey. The
      // velocity runs from 1 to 127, since 0 would be read as a release.
      beat += static_cast<float>(random() % 1000) / 999;
      track.notes.push_back(
          MakeNote(beat, 0.0625f + static_cast<float>(random() % 1000) / 500, n % 128, 1 + n % 127));
    }
  }
  ParsedMidiSong song;
  const std::filesystem::path path = std::filesystem::path(::testing::TempDir()) / "journey.mid";
  // The stream is a temporary and closes at the end of this statement, so the file is complete
  // before it is read.
  std::ofstream(path, std::ios::binary) << WriteMidiSong(tracks, 133.25, 5, 16, 480);
  ASSERT_TRUE(ReadMidiFileFromDisk(path.string(), song));
  std::filesystem::remove(path);
  // The file is gone by now. The checks below also rely on this failed read leaving the song as it
  // was.
  EXPECT_FALSE(ReadMidiFileFromDisk(path.string(), song));
  // The file stores whole microseconds a beat, so 133.25 comes back only nearly.
  EXPECT_NEAR(song.tempo, 133.25, 0.001);
  EXPECT_EQ(song.meterNum, 5);
  EXPECT_EQ(song.meterDen, 16);
  ASSERT_EQ(song.tracks.size(), 3u);
  EXPECT_EQ(song.tracks[0].name, "Größe");
  EXPECT_EQ(song.tracks[1].name, "Track 2");
  for (size_t t = 0; t < 3; ++t) {
    EXPECT_EQ(song.tracks[t].channel, static_cast<int>(t));
    ASSERT_EQ(song.tracks[t].notes.size(), 200u);
    for (size_t n = 0; n < 200; ++n) {
      const Note &before = tracks[t].notes[n], &after = song.tracks[t].notes[n];
      // Starts and lengths are rounded to ticks, which allows a difference of one tick.
      EXPECT_NEAR(after.start, before.start, 1.0 / 480);
      EXPECT_NEAR(after.length, before.length, 1.0 / 480);
      EXPECT_EQ(after.pitch, before.pitch);
      EXPECT_EQ(after.velocity, before.velocity);
    }
  }
}

// A player that counts nothing lets a key go at the first end that comes.
TEST(MidiWriter, NoNoteSilencesTheNextOneOfItsKey) {
  const std::vector<Note> notes = {MakeNote(0, 1.5f, 60),  MakeNote(1, 1, 60),     MakeNote(0, 0.5f, 64, 90),
                                   MakeNote(0, 2, 64, 80), MakeNote(3, 0.25f, 64), MakeNote(3.0001f, 1, 64)};
  // Key 60 is cut from 1.5 to 1 beat by its next strike. The two strikes of 64 at 0 become one
  // with the longer length, and so do those at 3 and 3.0001, which fall on the same tick, 1440.
  const ParsedMidiSong song = Parse(WriteMidiSong({{"A", notes}}, 120, 4, 4, 480));
  ASSERT_EQ(song.tracks.size(), 1u);
  EXPECT_EQ(NotesText(MakeItem(0, 0, song.tracks[0].notes)), "60:0+1 64:0+2 60:1+1 64:3+1");
}

TEST(MidiWriter, WhatIsOutOfRangeIsBroughtIn) {
  struct Case {
    double tempo;
    int num, den;
    double tempoAfter;
    int numAfter, denAfter;
  };
  // 90 beats a minute are 666666.67 microseconds a beat, stored as 666667, so the exact value read
  // back differs a little from 90. A tempo of 1 would need 60 million, more than the three bytes
  // hold, and stops at 0xFFFFFF.
  for (const Case& c :
       {Case{0, 0, 64, 120, 4, 4}, {90, 5, 4, 60e6 / 666667, 5, 4}, {1, 3, 1, 60e6 / 0xFFFFFF, 3, 1}}) {
    const ParsedMidiSong song =
        Parse(WriteMidiSong({{"", {MakeNote(0, 0.0001f, 130, 0)}}}, c.tempo, c.num, c.den, 0));
    EXPECT_EQ(song.tempo, c.tempoAfter);
    EXPECT_EQ(song.meterNum, c.numAfter);
    EXPECT_EQ(song.meterDen, c.denAfter);
    EXPECT_EQ(song.division, 480);
    EXPECT_EQ(song.tracks[0].notes[0].pitch, 127);
    EXPECT_EQ(song.tracks[0].notes[0].velocity, 1);
  }
  // Both events fall on tick 480. The release has to be written before the strike, or it would end
  // the new note at once.
  const auto close = Parse(WriteMidiSong({{"", {MakeNote(1, 1, 60), MakeNote(0, 1, 60)}}}, 120, 4, 4, 480));
  ASSERT_EQ(close.tracks[0].notes.size(), 2u);  // one ends where the other starts
  EXPECT_EQ(close.tracks[0].notes[1].length, 1);
}

}  // namespace
}  // namespace velmora_seq
