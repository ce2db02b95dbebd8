/*
 * Drives the tempo field and the fields for voices, tuning and swing as a user would, with clicks
 * and keys in an open window, and then reads the song or the parameter. Text that can't be used
 * leaves the old value. Numbers out of range are refused for the tempo but limited for voices and
 * tuning. The cases of a table share one window, so many of them depend on the value left by the
 * case before.
 */
#include <gtest/gtest.h>

#include "editor/keys/tempo_control.h"
#include "editor/open_window.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/numbers/param_ids.h"
#include "instrument/sequencer/project.h"

namespace editor {
namespace {

struct TempoTest : ::testing::Test {
  IControl& Field() { return *open.Graphics().GetControlWithTag(TempoCombinedControl::kTag); }
  // The right button opens the menu and the chosen item opens the text entry. Ctrl+A makes the new
  // text replace the old.
  void Type(const std::string& item, const std::string& text) {
    const IRECT& box = Field().GetRECT();
    open.Window().Press(box.MidX(), box.MidY(), {.R = true});
    open.Window().Release({.R = true});
    open.Choose(item);
    open.Window().Key('A', {.C = true});
    open.Window().Type(text);
    open.Window().Key(kVK_RETURN);
  }
  OpenVelmora open;
};

TEST_F(TempoTest, ATypedTempoIsTakenWhenItIsOne) {
  // Only the first and last texts are taken; those between must leave 99.5 alone. So 400 isn't cut
  // down to a limit, and 90x isn't read as 90.
  const struct {
    const char* text;
    double tempo;
  } kCases[] = {{"99.5", 99.5}, {"400", 99.5}, {"fast", 99.5},
                {"90x", 99.5},  {"-5", 99.5},  {"101.5 ", 101.5}};
  for (const auto& [text, tempo] : kCases) {
    Type("Set Tempo", text);
    EXPECT_EQ(open.velmora.Song().GetMidiSeqTempo(), tempo) << text;
  }
}

TEST_F(TempoTest, AMeterThatIsNoneIsRefusedWithAMessage) {
  Type("Set Time Signature", "7 / 8");
  EXPECT_EQ(open.velmora.Song().GetMidiSeqTimeSignature(), std::pair(7, 8));
  for (const char* text : {"3/4x", "0/4", "3", "3/200"}) {
    Type("Set Time Signature", text);
    EXPECT_TRUE(open.Graphics().IsDialogOpen()) << text;
    // The message has to be answered before the next text can be typed.
    open.Graphics().AnswerDialog("OK");
    EXPECT_EQ(open.velmora.Song().GetMidiSeqTimeSignature(), std::pair(7, 8));
  }
}

// It changes the length of the song, and whoever wants it back presses Ctrl+Z.
TEST_F(TempoTest, AMeterIsAStepOfItsOwnAndATempoIsNone) {
  const SongDesk& song = open.velmora.Song();
  const auto length = [&] { return song.GetMidiSequencerProject().length; };
  const float before = length();
  Type("Set Time Signature", "3/4");
  // The number of bars stays and each shrinks from 4 beats to 3, so 16 beats would become 12.
  EXPECT_EQ(length(), before / 4 * 3);
  Type("Set Tempo", "90");
  // One undo passes over the tempo typed last and takes back the meter before it.
  open.velmora.UndoParamChange();
  EXPECT_EQ(song.GetMidiSeqTimeSignature(), std::pair(4, 4));
  EXPECT_EQ(length(), before);
  EXPECT_EQ(song.GetMidiSeqTempo(), 90);
  open.velmora.RedoParamChange();
  EXPECT_EQ(song.GetMidiSeqTimeSignature(), std::pair(3, 4));
  EXPECT_EQ(song.GetMidiSeqTempo(), 90);
}

TEST_F(TempoTest, TapsSetTheTempoAndALongPressIsNone) {
  // Two taps 0.6 seconds apart give 60 / 0.6 = 100 beats a minute.
  for (int tap = 0; tap < 2; ++tap) {
    open.Window().Click(Field());
    open.Window().Advance(0.6);
  }
  EXPECT_NEAR(open.velmora.Song().GetMidiSeqTempo(), 100, 0.2);
  open.Window().Press(Field().GetRECT().MidX(), Field().GetRECT().MidY());
  // The menu opens while the button is still down, and the release must not close it.
  open.Window().Advance(0.55);
  EXPECT_TRUE(open.Graphics().IsMenuOpen());
  open.Window().Release();
  EXPECT_TRUE(open.Graphics().IsMenuOpen());
  EXPECT_NEAR(open.velmora.Song().GetMidiSeqTempo(), 100, 0.2);
}

TEST_F(TempoTest, TypedVoicesAndTuningStayInTheirRange) {
  const struct {
    int tag, param;
    const char* text;
    double value;
  } kCases[] = {{Tag::kPolyphony, GlobalParam::kPolyphony, "200", 128},
                {Tag::kPolyphony, GlobalParam::kPolyphony, "many", 128},
                {Tag::kPolyphony, GlobalParam::kPolyphony, "0", 1},
                {Tag::kTune, GlobalParam::kTune, "432", 432},
                {Tag::kTune, GlobalParam::kTune, "high", 432},
                {Tag::kTune, GlobalParam::kTune, "100", 240},
                {Tag::kSwing, GlobalParam::kMasterSwing, "25", 25},
                {Tag::kSwing, GlobalParam::kMasterSwing, "", 25}};
  for (const auto& [tag, param, text, value] : kCases) {
    open.Window().Click(*open.Graphics().GetControlWithTag(tag));
    open.Window().Key('A', {.C = true});
    // The text is deleted first so that the empty case really enters nothing instead of keeping
    // the old text.
    open.Window().Key(kVK_DELETE);
    open.Window().Type(text);
    open.Window().Key(kVK_RETURN);
    EXPECT_EQ(open.Value(param), value) << text;
  }
}

}  // namespace
}  // namespace editor
