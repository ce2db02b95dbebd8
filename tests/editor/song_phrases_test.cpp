/*
 * Loads a song of legato, slightly early notes into an open instrument and puts it through the
 * editor's own edits: copying bars, splitting and joining, moving a clip and trimming its left
 * edge. The edits run inside Try, which compares projects before and after, checks undo and redo,
 * and leaves the change undone, so that each edit starts from the loaded song. Load has to come
 * first, since it opens the editor and fills the pointers to the tools and the note desk that the
 * helpers use.
 */
#include <gtest/gtest.h>

#include "editor/open_window.h"

#include "editor/song/midi_seq_overlay.h"
#include "editor/song/note_part.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/sequencer/clip_cuts.h"
#include "instrument/sequencer/clip_drag.h"
#include "instrument/sequencer/clip_edits.h"
#include "instrument/sequencer/limits.h"
#include "instrument/sequencer/song_rows.h"
#include "support/random.h"

// Music that was played rather than drawn, arranged in the song's editor.
namespace editor {
namespace {

using namespace velmora_seq;

class SongPhrases : public testing::Test {
 protected:
  void Load(Project song) {
    ASSERT_EQ(WhyUnfit(song), "");
    ASSERT_NE(open.velmora.Song().UpdateMidiSequencerProject(std::move(song), 0), 0u);
    // Loading must not remain in the history, or an undo too many in Try would take the song
    // itself away.
    open.velmora.ClearHistory();
    auto* editor = static_cast<MidiSeqOverlay*>(open.Graphics().GetControlWithTag(Tag::kSongCard));
    if (editor->IsHidden()) open.Window().Click(*open.Graphics().GetControlWithTag(Tag::kSong));
    open.Window().Advance(0.05);
    tools = &editor->Tools();
    for (SongPart* part : tools->parts)
      if (auto* found = dynamic_cast<NotePart*>(part)) notes = &found->Desk();
  }
  Project Now() { return open.velmora.Song().GetMidiSequencerProject(); }
  // This refers into the editor's model, so whoever needs the clip as it was before an edit has to
  // copy it, as SplitAndJoin does.
  const Item& Clip(int row) { return tools->model.Song().tracks[row].items[0]; }

  // What it does is one step, whose undo and redo are exact. It is undone in the end.
  template <class F>
  void Try(const std::string& what, F edit) {
    const Project before = Now();
    edit();
    const Project after = Now();
    if (Equal(before, after, true)) return;
    EXPECT_TRUE(open.velmora.UndoParamChange());
    EXPECT_TRUE(Equal(Now(), before, true)) << "undo: " << what;
    EXPECT_TRUE(open.velmora.RedoParamChange());
    EXPECT_TRUE(Equal(Now(), after, true)) << "redo: " << what;
    EXPECT_TRUE(open.velmora.UndoParamChange());
    // The undo went to the instrument directly, while Clip reads the editor's model, which has to
    // catch up before the next edit.
    tools->model.Follow();
  }

  // The notes of each bar are copied behind it. Tells how many of them lie a bar later.
  std::pair<int, int> CopyEachBar(int row) {
    int inTime = 0, all = 0;
    notes->Open(Clip(row).identity, 0);
    const auto bar = static_cast<float>(tools->model.Bar());
    // The copy needs a whole bar of room behind its source. With 24 beats and bars of 4, the start
    // runs from 0 to 16, which makes five copies.
    for (float start = 0; start + 2 * bar <= Clip(row).length; start += bar) {
      NoteChoice chosen;
      float first = start + bar;
      for (const Note& note : Clip(row).notes) {
        // The window of a bar is moved forward by kBeside, so a note struck a little early counts
        // for the bar it was meant for and not for the one before.
        if (note.start < start - kBeside || note.start >= start + bar - kBeside) continue;
        chosen.insert(note.identity);
        first = std::min(first, note.start);
      }
      if (chosen.empty()) continue;
      notes->Choose(chosen);
      Try("a copied bar", [&] {
        notes->Copy();
        notes->Paste();
        float pasted = Clip(row).length;
        for (const uint32_t note : notes->Chosen()) pasted = std::min(pasted, notes->Find(note)->start);
        ++all;
        inTime += std::fabs(pasted - first - bar) < 0.0001f;
      });
    }
    notes->Close();
    return {inTime, all};
  }

  // A row is split at each bar and joined again.
  void SplitAndJoin(int row) {
    const Item whole = Clip(row);
    const auto bar = static_cast<float>(tools->model.Bar());
    Try("split and joined", [&] {
      SongEdit one(tools->model);
      for (float cut = bar; cut < whole.length; cut += bar) {
        // The last clip of the row is what remains to be cut, so it is chosen anew for each cut.
        tools->model.selection.Choose({one.song.tracks[row].items.back().identity});
        SplitClips(one.song, tools->model.selection.Set(), whole.start + cut);
      }
      ClipSet parts;
      size_t strikes = 0;
      for (const Item& part : one.song.tracks[row].items) {
        parts.insert(part.identity);
        // A whole note that began before its part has a negative start. Those within kBeside of
        // the cut are counted; a chord held from beats earlier is not.
        strikes += std::count_if(part.notes.begin(), part.notes.end(), [&](const Note& note) {
          const Note* whole = WholeOf(part, note);
          return whole && -whole->start <= kBeside;
        });
      }
      struck += strikes;
      if (parts.size() > 1) JoinClips(one.song, parts);
      const Item& joined = one.song.tracks[row].items[0];
      EXPECT_EQ(joined.length, whole.length);
      EXPECT_EQ(Sorted(joined), Sorted(whole)) << "row " << row;
    });
  }
  // The later half of a row lies four bars on for a while, with the curve below it.
  void PullAwayAndBack(int row) {
    const auto bar = static_cast<float>(tools->model.Bar());
    // The cut falls on the bar line nearest the middle: 24 beats are 6 bars, so it lies at 3 bars,
    // beat 12. A clip shorter than a bar rounds to 0 and is left out.
    const float middle = std::round(Clip(row).length / bar / 2) * bar;
    if (middle < bar) return;
    Try("cut, pulled away and back", [&] {
      SongEdit one(tools->model);
      SplitClips(one.song, {Clip(row).identity}, Clip(row).start + middle);
      const Project before = one.song;
      const ClipSet later{one.song.tracks[row].items.back().identity};
      EXPECT_EQ(ClipDrag(one.song, later).Move(one.song, 4 * bar), 4 * bar);
      const float end = Clip(row).start + middle;
      const AutomationEnvelope &was = before.tracks[row].envelopes[0],
                               &is = one.song.tracks[row].envelopes[0];
      for (float beat = 0; beat < end; beat += bar / 4)
        EXPECT_NEAR(is.Evaluate(beat, 0), was.Evaluate(beat, 0), 1e-5);
      // Sampling starts an eighth of a bar behind the cut, because on the cut itself the old and
      // the moved curve meet.
      for (float beat = end + bar / 8; beat < EndOf(before.tracks[row].items.back()); beat += bar / 4)
        EXPECT_NEAR(is.Evaluate(beat + 4 * bar, 0), was.Evaluate(beat, 0), 1e-5);
      ClipDrag(one.song, later).Move(one.song, -4 * bar);
      EXPECT_TRUE(Equal(one.song, before, true)) << "row " << row;
    });
  }
  // Pulled in at its left, and out again.
  void PullInAndOut(int row) {
    const auto bar = static_cast<float>(tools->model.Bar());
    if (Clip(row).length <= 3 * bar) return;
    Try("pulled in and out", [&] {
      SongEdit one(tools->model);
      const Item whole = Clip(row);
      // Two bars in and two out add up to nothing, and more than three bars of length leave
      // something to hold meanwhile.
      for (const float way : {bar, bar, -2 * bar})
        EXPECT_EQ(ClipDrag(one.song, {whole.identity}).Pull(one.song, ClipDrag::Edge::kStart, way, 1), way);
      EXPECT_EQ(Sorted(Clip(row)), Sorted(whole)) << "row " << row;
    });
  }
  static std::string Sorted(Item clip) {
    std::sort(clip.notes.begin(), clip.notes.end(), [](const Note& a, const Note& b) {
      return std::pair(a.start, a.pitch) < std::pair(b.start, b.pitch);
    });
    // A note may ring past its clip, and joining may trim it there. One from 23.48 with length
    // 0.55 counts as 0.52 in a clip of 24.
    for (Note& note : clip.notes) note.length = std::min(note.length, clip.length - note.start);
    return NotesText(clip);
  }

  OpenVelmora open;
  SongTools* tools = nullptr;
  NoteDesk* notes = nullptr;
  size_t struck = 0;  // notes that began a hair before their bar
};

// Six bars of a melody that comes up to 50 ms early and is played legato, over chords that are held.
Project Played() {
  Project song;
  song.length = 40;
  Random chance(7);
  Item melody = MakeItem(0, 24), chords = melody;
  for (int i = 0; i < 48; ++i) {
    // The first note can't be early, as it would start before its clip.
    const auto early = static_cast<float>(i == 0 ? 0 : chance.Uniform(0, 0.1));
    melody.notes.push_back(MakeNote(i * 0.5f - early, 0.55f, 60 + i * 5 % 12, 60 + i));
    if (i % 12 == 0)
      for (const int key : {40, 47}) chords.notes.push_back(MakeNote(i * 0.5f, 5.8f, key));
  }
  song.tracks[0].items = {melody};
  song.tracks[2].items = {chords};
  for (const int row : {0, 2}) song.tracks[row].envelopes = {MakeEnvelope(41 + row, {{0, 1}, {24, 0.2f}})};
  return song;
}

TEST_F(SongPhrases, WhatIsCopiedSplitAndPulledStaysInTime) {
  Load(Played());
  EXPECT_EQ(CopyEachBar(0), std::pair(5, 5));
  for (const int row : {0, 2}) {
    SplitAndJoin(row);
    PullInAndOut(row);
    PullAwayAndBack(row);
  }
  // Five cuts in the melody each meet one early note; the chords add none.
  EXPECT_EQ(struck, 5u);
}

}  // namespace
}  // namespace editor
