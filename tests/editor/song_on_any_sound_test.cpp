/*
 * Plays the same five keys on the sounds that come with the program, in one instance without a
 * window and in one with the song editor open, and wants both to be heard alike. What the closed
 * one plays is then the measure for a pasted tune, a recorded take, an imported file and a
 * restored state in the open one. Loudness is taken from the meters of each block, and since these
 * fall slowly, Silence() has to come before each measured key.
 */
#include <gtest/gtest.h>

#include "editor/open_window.h"

#include "editor/song/midi_seq_overlay.h"
#include "instrument/core/audio/engine_view.h"
#include "instrument/core/presets/preset_manager.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/core/state/factory_content.h"
#include "instrument/numbers/param_ids.h"
#include "instrument/sequencer/clips.h"
#include "instrument/sequencer/midi_file.h"
#include "instrument/sequencer/songs.h"
#include "instrument/synth/velmora_dsp.h"
#include "support/files.h"
#include "support/temporary_folder.h"

namespace editor {
namespace {

using namespace velmora_seq;

// A buffer lasts 512 / 48000 s, about 10.7 ms, so the 12 buffers of a struck key make 128 ms.
constexpr int kFrames = 512, kRate = 48000;
constexpr int kLowest = 36, kHighest = 84, kStep = 12;
constexpr float kFaint = 0.004f;  // samples that begin anywhere may just have a pause there

// One key after the other, on every sound that comes with the program. Each part takes some of them.
class SongOnAnySound : public testing::TestWithParam<int> {
 public:
  // Each part takes every eighth sound, beginning with its own number. Part 3 has 3, 11, 19 and so
  // on up to 91.
  static constexpr int kParts = 8;

 protected:
  SongOnAnySound() {
    const std::filesystem::path presets = open.velmora.Presets().GetPresetsRootPath();
    EXPECT_EQ(FactoryContent(presets.parent_path()).Install(FACTORY_CONTENT), "");
    for (const auto& file : std::filesystem::recursive_directory_iterator(presets)) {
      if (file.path().extension() == ".fxp") sounds.push_back(file.path());
    }
    // Folders are listed in no certain order, and each part lists them for itself. Unsorted, two
    // parts might take the same sound and leave out another.
    std::sort(sounds.begin(), sounds.end());
    Prepare(closed);
    Prepare(open.velmora);
    // With a count before it, a take might not have begun when the first key is struck.
    open.velmora.Song().mSequencer.mPreCount = false;
  }
  static void Prepare(Velmora& velmora) {
    velmora.SetSampleRate(kRate);
    velmora.SetBlockSize(kFrames);
    velmora.OnReset();
  }

  // The loudest moment of each block, for each key.
  struct Heard {
    std::array<std::array<float, kNumBlocks>, 128> levels{};
    // Where something is missing.
    std::string Lacks(const Heard& other) const {
      std::string keys;
      for (int key = kLowest; key <= kHighest; ++key) {
        for (int b = 0; b < kNumBlocks; ++b) {
          if (other.levels[key][b] > kFaint && levels[key][b] < 0.02f * other.levels[key][b])
            keys += " " + std::to_string(key) + " on " + std::to_string(b + 1);
        }
      }
      return keys;
    }
  };
  // A slow wave may just pass its silence when a key is struck, so that gets some more tries.
  std::string Missing(Velmora& velmora, Heard& heard, const Heard& other) {
    for (int tries = 0; tries < 8 && !heard.Lacks(other).empty(); ++tries) {
      const Heard again = PlayKeys(velmora);
      // Tries only add to what was heard: the louder of the two stays. `heard` is the caller's, so
      // the raised levels also count in its later comparisons.
      for (size_t key = 0; key < heard.levels.size(); ++key)
        for (int b = 0; b < kNumBlocks; ++b)
          heard.levels[key][b] = std::max(heard.levels[key][b], again.levels[key][b]);
    }
    return heard.Lacks(other);
  }
  // Raises `levels` to the loudest meter seen and doesn't clear them first, so a caller who wants
  // a fresh measure passes zeros.
  void Run(Velmora& velmora, int buffers, std::array<float, kNumBlocks>& levels) {
    std::vector<double> samples(4 * kFrames);
    double* in[] = {&samples[0], &samples[kFrames]};
    double* out[] = {&samples[2 * kFrames], &samples[3 * kFrames]};
    for (int i = 0; i < buffers; ++i) {
      velmora.AppProcess(in, out, kFrames);
      for (int b = 0; b < kNumBlocks; ++b)
        levels[b] = std::max(levels[b], velmora.View().mSeqMeters[b].load());
    }
    // Only one of the two instances has a window. It gets as much time as the sound took, so both
    // run in step.
    if (&velmora == &open.velmora) open.Window().Advance(buffers * double{kFrames} / kRate);
    velmora.IdleTick();
  }
  void Run(double seconds) {
    std::array<float, kNumBlocks> ignored;
    // Rounds down to whole buffers: 0.05 s are 4 of them and 0.02 s just one. Less than about
    // 0.011 s would run nothing.
    Run(open.velmora, static_cast<int>(seconds * kRate / kFrames), ignored);
  }
  Heard PlayKeys(Velmora& velmora) {
    Heard heard;
    for (int key = kLowest; key <= kHighest; key += kStep) {
      Silence(velmora);  // it drops what is played before its next buffer
      Strike(velmora, key, 12, heard.levels[key]);
    }
    return heard;
  }
  void Strike(Velmora& velmora, int key, int buffers, std::array<float, kNumBlocks>& levels) {
    velmora.SendMidiMsgFromUI(iplug::IMidiMsg::NoteOn(key, 100));
    Run(velmora, buffers, levels);
    for (int b = 0; b < kNumBlocks; ++b) {  // an arpeggio may rest while a key is down
      // For an arpeggio the level is replaced by 1 or 0, for whether it is at a step. This has to
      // be asked before the key is let go.
      if (velmora.Block(b).Arpeggiates()) levels[b] = velmora.Block(b).PlayingStep() >= 0;
    }
    velmora.SendMidiMsgFromUI(iplug::IMidiMsg::NoteOff(key));
  }
  // Meters fall slowly, and knobs glide to where another sound has them.
  void Silence(Velmora& velmora) {
    velmora.Panic();
    float loudest = 1;
    // At least 20 buffers, about 0.2 s, give the knobs time to arrive. After that it goes on until
    // no block is above 0.0001, with no upper limit.
    for (int buffers = 0; buffers < 20 || loudest > 0.0001f; ++buffers) {
      std::array<float, kNumBlocks> levels{};
      Run(velmora, 1, levels);
      loudest = *std::max_element(levels.begin(), levels.end());
    }
  }
  // Blocks that were heard with a key, but whose rows don't have it.
  std::string NotWritten(const Heard& heard) {
    const Project song = open.velmora.Song().GetMidiSequencerProject();
    std::string keys;
    for (int key = kLowest; key <= kHighest; key += kStep) {
      for (int b = 0; b < kNumBlocks; ++b) {
        bool isThere = heard.levels[key][b] <= 0.001f;
        for (const Item& clip : song.tracks[b].items)
          for (const Note& note : clip.notes) isThere |= note.pitch == key;
        if (!isThere) keys += " " + std::to_string(key) + " on " + std::to_string(b + 1);
      }
    }
    return keys;
  }
  // Blocks that were heard with any key, but are silent while the song plays.
  std::string SilentInSong(const Heard& heard) {
    std::array<float, kNumBlocks> played{};
    Silence(open.velmora);
    open.velmora.Song().SetMidiSequencerTransport(true, 0);
    // 80 buffers, about 0.85 s from the start of the song.
    Run(open.velmora, 80, played);
    open.velmora.Song().SetMidiSequencerTransport(false, 0);
    std::string blocks;
    for (int b = 0; b < kNumBlocks; ++b) {
      float live = 0;
      for (const auto& levels : heard.levels) live = std::max(live, levels[b]);
      // The level kept for an arpeggio is only 1 or 0, which can't be held against a meter.
      if (open.velmora.Block(b).Arpeggiates()) continue;
      if (live > 0.001f && played[b] < 0.02f * live) blocks += " " + std::to_string(b + 1);
    }
    return blocks;
  }
  MidiSeqOverlay& Editor() {
    return *static_cast<MidiSeqOverlay*>(open.Graphics().GetControlWithTag(Tag::kSongCard));
  }
  void OpenSong() {
    open.Window().Click(*open.Graphics().GetControlWithTag(Tag::kSong));
    Run(0.05);
    ASSERT_FALSE(Editor().IsHidden());
  }
  int BlocksOn() {
    int on = 0;
    // One bit for each block: the first and the third alone give 1 + 4 = 5. The test compares this
    // number before and after a paste or an import, which must switch no block on or off.
    for (int b = 0; b < kNumBlocks; ++b) on |= open.velmora.BlockSwitch(b, BlockParam::kOscOn) << b;
    return on;
  }
  // Plays the keys in a new sound, and copies them.
  void CopyATune() {
    Click(SongButton::kRecord);
    std::array<float, kNumBlocks> ignored;
    for (int key = kLowest; key <= kHighest; key += kStep) Strike(open.velmora, key, 12, ignored);
    Click(SongButton::kPlay);
    Click(SongButton::kCopy);
  }
  void Click(SongButton button) {
    // The place is asked for at each click, as the layout may have changed since the last one.
    const IRECT& box = Editor().Tools().places.Of(button);
    open.Window().Click(box.MidX(), box.MidY());
    Run(0.05);
  }

  OpenVelmora open;
  // Has no window, and so tells how a sound plays without the editor.
  Velmora closed{iplug::InstanceInfo{}};
  std::vector<std::filesystem::path> sounds;
};

TEST_P(SongOnAnySound, KeysTakesAndFilesPlayWhatTheKeysPlayWithoutIt) {
  // Must be changed along with the sounds that are installed. It also shows that none was missed,
  // which the loop over them wouldn't notice.
  ASSERT_EQ(sounds.size(), 96u);
  TemporaryFolder folder;
  const std::string piece = (folder / "hands.mid").string();
  std::vector<Note> left, right;
  // The keys follow each other at quarters of a beat: 36 and 48 go to the left hand, 60, 72 and 84
  // to the right.
  float beat = 0;
  for (int key = kLowest; key <= kHighest; key += kStep, beat += 0.25f)
    (key < 60 ? left : right).push_back(MakeNote(beat, 0.25f, key));
  ASSERT_TRUE(WriteFile(piece, WriteMidiSong({{"Right", right}, {"Left", left}}, 120, 4, 4, 480)));

  OpenSong();
  CopyATune();
  for (size_t i = static_cast<size_t>(GetParam()); i < sounds.size(); i += kParts) {
    const std::filesystem::path& path = sounds[i];
    SCOPED_TRACE(path.stem());
    ASSERT_TRUE(closed.Presets().LoadPreset(path));
    ASSERT_TRUE(open.velmora.Presets().LoadPreset(path));
    Run(0.02);
    Heard without = PlayKeys(closed), with = PlayKeys(open.velmora);
    // First what the window takes away, then what it adds. Both are needed, as each call finds
    // only what is lacking on one side.
    EXPECT_EQ(Missing(open.velmora, with, without), "");
    EXPECT_EQ(Missing(closed, without, with), "");

    open.velmora.Song().SetMidiSequencerTransport(true, 0);
    Run(0.1);
    open.velmora.Song().SetMidiSequencerTransport(false, 0);
    Run(0.02);
    EXPECT_FALSE(open.velmora.HasChanges()) << "it was only looked at, and played";

    // Kept from before the paste, since a single undo must bring exactly this back.
    const Project song = open.velmora.Song().GetMidiSequencerProject();
    const bool hasSong = HasClips(song);  // for several instruments
    const int on = BlocksOn();
    Click(SongButton::kPaste);
    // A sound that brings clips of its own must lead to a question when something is pasted. One
    // without them goes on directly.
    if (hasSong) {
      ASSERT_TRUE(open.Graphics().IsDialogOpen());
      ASSERT_TRUE(open.Graphics().AnswerDialog("No"));
      Run(0.02);
    }
    EXPECT_EQ(NotWritten(without), "") << "in a copy";
    EXPECT_EQ(SilentInSong(without), "") << "in a copy";
    EXPECT_EQ(BlocksOn(), on);
    open.velmora.UndoParamChange();
    Run(0.02);
    EXPECT_TRUE(Equal(open.velmora.Song().GetMidiSequencerProject(), song, false));

    Click(SongButton::kRecord);
    Heard ignored;
    // All keys share one row of levels, because here only the notes that are recorded matter.
    for (int key = kLowest; key <= kHighest; key += kStep) Strike(open.velmora, key, 12, ignored.levels[0]);
    Click(SongButton::kPlay);
    EXPECT_EQ(NotWritten(without), "") << "in a take";
    EXPECT_EQ(SilentInSong(without), "") << "in a take";

    ASSERT_TRUE(Editor().TakeFile(piece));
    Run(0.02);
    ASSERT_TRUE(open.Graphics().AnswerDialog("Import (2)"));
    Run(0.02);
    // Whether a second question comes depends on the sound, so it is answered if it is there and
    // not demanded.
    if (open.Graphics().IsDialogOpen()) open.Graphics().AnswerDialog("No");
    Run(0.02);
    EXPECT_EQ(NotWritten(without), "") << "in an import";
    EXPECT_EQ(SilentInSong(without), "") << "in an import";
    EXPECT_EQ(BlocksOn(), on);
    for (const AudioTrack& track : open.velmora.Song().GetMidiSequencerProject().audioTracks)
      EXPECT_TRUE(track.items.empty()) << "of the song before";

    // The state goes back into the instance it came from, with the imported song in it, and the
    // keys must still be heard as in the closed one.
    iplug::IByteChunk chunk;
    open.velmora.SerializeState(chunk);
    open.velmora.UnserializeState(chunk, 0);
    Run(0.02);
    Heard again = PlayKeys(open.velmora);
    EXPECT_EQ(Missing(open.velmora, again, without), "") << "after a restart";
  }
}

// The end of the range is left out, so the parts are 0 to 7. Each is a test of its own with its
// own instances and can be run alone.
INSTANTIATE_TEST_SUITE_P(Sounds, SongOnAnySound, testing::Range(0, SongOnAnySound::kParts));

}  // namespace
}  // namespace editor
