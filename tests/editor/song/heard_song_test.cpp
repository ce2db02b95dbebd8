/*
 * Makes songs by random editing and checks after each edit that three lists of struck notes agree:
 * those read off the clips, those the transport plays, and those that come back from an exported
 * MIDI file. Arranger drives the editing tools from a seeded generator, while Seen, Heard and
 * Exported turn one song into strikes of track, key and beat. A further run through a random loop
 * compares the notes inside it. Edits pile up, so a step tests what the steps before it have left.
 */
#include <gtest/gtest.h>

#include <random>
#include <tuple>

#include "editor/song/note_part.h"
#include "editor/song/open_song.h"
#include "instrument/sequencer/clip_cuts.h"
#include "instrument/sequencer/clip_drag.h"
#include "instrument/sequencer/midi_file.h"
#include "instrument/sequencer/midi_import.h"
#include "instrument/sequencer/transport.h"

// What one sees in the song is what one hears, whatever was done to it.
namespace editor {
namespace {

using namespace velmora_seq;

struct Strike {
  int track, key;
  double beat;
  // Track and key come before the beat, so strikes of one key lie next to each other in time;
  // IsAnyTwice counts on that.
  bool operator<(const Strike& other) const {
    return std::tie(track, key, beat) < std::tie(other.track, other.key, other.beat);
  }
};
using Strikes = std::vector<Strike>;

std::string TextOf(const Strikes& strikes) {
  std::string text;
  for (const Strike& its : strikes)
    text += std::to_string(its.track) + ":" + std::to_string(its.key) + "@" + std::to_string(its.beat) + " ";
  return text;
}

// Each of one has a partner in the other, so many beats beside it at most.
bool AreSame(const Strikes& a, const Strikes& b, double beside) {
  // One partner may serve several strikes, so a note struck twice passes here; hence the separate
  // check with IsAnyTwice.
  const auto covers = [beside](const Strikes& some, const Strikes& all) {
    return std::all_of(some.begin(), some.end(), [&](const Strike& its) {
      return std::any_of(all.begin(), all.end(), [&](const Strike& other) {
        return its.track == other.track && its.key == other.key && std::fabs(its.beat - other.beat) < beside;
      });
    });
  };
  return covers(a, b) && covers(b, a);
}

// Where a note begins that may have been cut with its clip, once or several times.
double BeginningOf(const Project& song, const std::vector<Item>& clips, const Item& clip, const Note& note) {
  const double on = double{clip.start} + note.start;
  // Without a whole there was no cut, and the loop ends at once with the note's own beat. The
  // break takes the clips to be ordered by start, and the recursion ends because it goes to a
  // strictly earlier clip.
  const Note* whole = WholeOf(clip, note);
  for (const Item& before : clips) {
    if (!whole || before.start >= clip.start) break;
    const float heard = HeardLength(song, before);
    for (const Note& half : before.notes) {
      if (!AreAlike(half, note) || !IsPlayed(half, heard)) continue;
      // The earlier half sounds until its own end or its clip's. Say a note of 2 beats at 3 was
      // cut at 4: the half in the clip at 0 ends at min(3 + 2, 4) = 4, just where the half in the
      // clip at 4 begins.
      const double off = before.start + std::min(double{half.start} + half.length, double{heard});
      const double first = BeginningOf(song, clips, before, half);
      // Touching is not enough, as separate notes of one key may meet too: the earlier one must
      // begin no later than the whole note did.
      if (std::fabs(off - on) < 0.001 && first < clip.start + whole->start + 0.001) return first;
    }
  }
  return on;
}

Strikes Seen(const Project& song) {
  Strikes seen;
  for (int t = 0; t < kOscTracks; ++t) {
    const std::vector<Item>& clips = song.tracks[t].items;
    for (const Item& clip : clips) {
      for (const Note& note : clip.notes) {
        const double on = double{clip.start} + note.start;
        if (IsPlayed(note, HeardLength(song, clip)) && BeginningOf(song, clips, clip, note) > on - 1e-6)
          seen.push_back({t, note.pitch, on});
      }
    }
  }
  return seen;
}

bool IsAnyTwice(Strikes strikes) {
  std::sort(strikes.begin(), strikes.end());
  return std::adjacent_find(strikes.begin(), strikes.end(), [](const Strike& a, const Strike& b) {
           return a.track == b.track && a.key == b.key && b.beat - a.beat < 0.0005;
         }) != strikes.end();
}

// In a loop, that of its second turn.
Strikes Heard(const Project& song, BeatRange range, bool loops) {
  constexpr double kRate = 48000, kTempo = 120, kPerFrame = kTempo / 60 / kRate;
  constexpr int kFrames = 480;
  Plan plan = Compile(song, true);
  Transport transport;
  transport.Install(plan);
  transport.SetAudible(0xFF);
  transport.SetLoop(range, song.BeatsPerBar());
  transport.Start(range.start);
  // A range of 4 beats is 96000 frames. For a loop twice as many are played, and the first turn is
  // passed over.
  const int64_t turn = std::llround(range.Length() / kPerFrame), from = loops ? turn : 0;
  Strikes heard;
  for (int64_t at = 0; at < from + turn; at += kFrames) {
    const auto take = [&](int block, const iplug::IMidiMsg& msg, int, NoteEntry) {
      // Counted from the start of the listed turn: in a loop of 96000 frames a strike at 120000
      // gets frame 24000, one beat in, and those of the first turn are negative.
      const int64_t frame = at + msg.mOffset - from;
      if (msg.IsNoteOn() && frame >= 0 && frame < turn)
        heard.push_back({block, msg.NoteNumber(), range.start + static_cast<double>(frame) * kPerFrame});
    };
    transport.Process(static_cast<int>(std::min<int64_t>(kFrames, from + turn - at)), kTempo, kRate, take,
                      nullptr);
  }
  return heard;
}

// The track is told from the last character of its name, '1' for track 0, which works for a single
// digit.
Strikes Exported(const Project& song) {
  ParsedMidiSong file;
  Strikes strikes;
  ParseMidiData(WriteMidiSong(MidiTracksOf(song), song.tempo, song.meterNum, song.meterDen, 480), file);
  for (const ParsedMidiTrack& track : file.tracks)
    for (const Note& note : track.notes) strikes.push_back({track.name.back() - '1', note.pitch, note.start});
  return strikes;
}

class Arranger : public OpenSong {
 public:
  explicit Arranger(unsigned seed) : mRandom(seed) {
    song->AddPart(mNotes);
    fake.on = 0xFF;
    fake.ties.feeds[1] = Below(4) == 0;
    if (Below(3) == 0) fake.Change([](Project& its) { SetMeter(its, 6, 8); });
    Window().Advance(0.05);
  }
  // Gives 0 to most - 1, so most must be above zero.
  int Below(int most) { return static_cast<int>(mRandom() % static_cast<unsigned>(most)); }

  void Work() {
    const uint32_t clip = AnyClip();
    const Project& now = mTools.model.Song();
    // Quarter beats with both ends included: a length of 4 draws 0 to 16 and gives 0 to 4, so a
    // split may fall on a clip's very edge.
    const auto beat = [&](double length) { return Below(static_cast<int>(4 * length) + 1) / 4.0; };
    // Without an audible clip there is nothing to edit, so one is placed. Draws of 13 to 19 fall
    // to the default, so 7 in 20 write notes.
    switch (clip == 0 ? 0 : Below(20)) {
      case 0:
        mTools.commands.Place(Below(4), beat(now.length));
        break;
      case 1:
      case 2:
        mTools.commands.Choose({clip});
        mTools.commands.Copy();
        if (Below(2)) mTools.transport.MoveTo(beat(now.length));
        for (int i = Below(2); i >= 0; --i) mTools.commands.Paste();
        break;
      case 3:
        mTools.commands.Choose({clip});
        mTools.transport.MoveTo(mTools.model.Clip(clip)->start + beat(mTools.model.Clip(clip)->length));
        mTools.commands.Split();
        break;
      case 4:
        mTools.commands.Choose({clip, AnyClip()});
        mTools.commands.Join();
        break;
      case 5:
        mTools.commands.Choose({clip});
        mTools.commands.Mirror();
        break;
      case 6:
      case 7:
      case 8: {  // a third of a beat makes triplets
        SongEdit edit(mTools.model);
        const float way = Below(2) ? static_cast<float>(Below(9) - 4) : 2.f / 3;
        ClipDrag(edit.song, {clip})
            .Pull(edit.song, Below(3) ? ClipDrag::Edge::kEnd : ClipDrag::Edge::kStart, way, 0.25f,
                  Below(3) ? 0 : mTools.model.Clip(clip)->length);
        break;
      }
      case 9:
        mTools.commands.SetLength(std::to_string(1 + Below(8)));
        break;
      case 10: {
        SongEdit edit(mTools.model);
        LinkTracks(edit.song, 3 << Below(3));
        break;
      }
      case 11:
        fake.swing = 0.1 * Below(11);
        break;
      case 12:
        if (!fake.steps.empty()) fake.Undo();
        break;
      default:
        WriteNotes(clip);
    }
    Window().Advance(0.05);
  }

 private:
  // Clips of which nothing is heard are left out, and 0 stands for no clip; Work relies on that.
  uint32_t AnyClip() {
    std::vector<uint32_t> clips;
    ForEachClip(mTools.model.Song(), [&](int, const Item& clip) {
      if (HeardLength(mTools.model.Song(), clip) > 0) clips.push_back(clip.identity);
    });
    return clips.empty() ? 0 : clips[mRandom() % clips.size()];
  }
  // Taps and pulls on five keys.
  void WriteNotes(uint32_t clip) {
    NoteDesk& desk = mNotes.Desk();
    desk.Open(clip, mTools.places.lanes.L + 5);
    Window().Advance(0.6);
    for (int i = Below(6); i >= 0; --i) {
      // Made anew each round, because the gesture before may have changed the view.
      const NotePlaces p(mTools.places, mTools.model.view);
      const float x = p.notes.L + p.notes.W() * static_cast<float>(Below(1000)) / 1000;
      const float y = p.notes.MidY() + static_cast<float>(Below(5) - 2) * p.keyHeight;
      const std::vector<Note>& notes = desk.Clip()->notes;
      if (notes.empty() || Below(3)) {
        Window().Click(x, y);
      } else {
        const IRECT note = p.Note(mTools.model.view.time, desk.Length(), notes[mRandom() % notes.size()])
                               .Intersection(p.notes);
        Window().Press(Below(2) ? note.R - 2 : note.MidX(), note.MidY());
        Window().MoveTo(x, Below(2) ? note.MidY() : y);
        Window().Advance(0.02);
        Window().Release();
      }
      Window().Advance(0.6);
    }
    desk.Close();
  }

  // Must stand before mNotes, which is built from it.
  SongTools& mTools = song->Tools();
  NotePart mNotes{mTools};
  std::mt19937 mRandom;
};

// More of them, and others each time: --gtest_shuffle --gtest_repeat=N.
TEST(HeardSong, EachNoteInSightIsStruckOnceWhereItStands) {
  // GoogleTest's seed is 0 unless the tests are shuffled, so a plain run goes through seeds 0 to
  // 5.
  const auto first = static_cast<unsigned>(testing::UnitTest::GetInstance()->random_seed());
  for (unsigned seed = first; seed < first + 6; ++seed) {
    Arranger hands(seed);
    for (int step = 0; step < 60; ++step) {
      SCOPED_TRACE(std::to_string(seed) + ", step " + std::to_string(step));
      hands.Work();
      const Project& song = hands.fake.song;
      Strikes seen = Seen(song);
      const Strikes heard = Heard(song, {0, song.length}, false), exported = Exported(song);
      ASSERT_TRUE(AreSame(seen, heard, 0.0011)) << TextOf(seen) << "\nheard " << TextOf(heard);
      ASSERT_FALSE(IsAnyTwice(heard)) << TextOf(heard);
      ASSERT_TRUE(AreSame(seen, exported, 0.006)) << TextOf(seen) << "\nin the file " << TextOf(exported);

      // The loop starts on a bar and is 1 to 3 bars long, cut at the song's end: with 16 beats of
      // 4/4, a start at 12 and 3 bars would reach 24 and end at 16. The song must hold a whole
      // bar, or Below would get 0.
      const double bar = song.BeatsPerBar(), start = bar * hands.Below(static_cast<int>(song.length / bar));
      const BeatRange loop{start, std::min<double>(start + bar * (1 + hands.Below(3)), song.length)};
      Strikes looped = Heard(song, loop, true);
      // Notes that come from before sound from the loop's beginning on, and those close to its end may be
      // early.
      const auto isElsewhere = [&](const Strike& its) {
        return its.beat < loop.start + 0.001 || its.beat > loop.end - 1.001 * kBeside;
      };
      // Thins seen itself, so this has to come after the comparisons over the whole song. Both
      // lists lose the same margins, or strikes left in one would find no partner.
      std::erase_if(seen, isElsewhere);
      std::erase_if(looped, isElsewhere);
      ASSERT_TRUE(AreSame(seen, looped, 0.0011)) << TextOf(seen) << "\nin a loop " << TextOf(looped);
    }
  }
}

}  // namespace
}  // namespace editor
