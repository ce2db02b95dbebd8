/*
 * Plays the instrument through its open window, with letters, mouse and fingers, and judges by the
 * sound that comes out and the keys that stay lit. Input goes in through the window, then
 * Loudness() lets the engine play a stretch and the window catch up, so a check that depends on
 * the engine follows such a stretch. Several tests hold a key or a finger while something else
 * happens, and ask for silence and an unbent pitch afterwards. Within a test there is one
 * instrument, so what a step leaves behind carries over to the next.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "editor/keys/bottom_keyboard.h"
#include "editor/open_window.h"
#include "instrument/core/audio/engine_view.h"
#include "instrument/core/presets/preset_manager.h"
#include "instrument/core/settings.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/numbers/param_ids.h"

namespace editor {
namespace {

// Played through the whole window and heard.
struct PlayingTest : ::testing::Test {
  // The reset comes before the first note, as a host resets a plug-in before it asks for sound.
  PlayingTest() { open.velmora.OnReset(); }
  // The loudest sample of the next tenth of a second.
  double Loudness() {
    const double peak = open.Play(0.1).Peak();
    // The window gets its turn after the sound, so the keys it shows can follow what the engine
    // has just played.
    open.Window().Advance(0.02);
    return peak;
  }
  // Lets two seconds go by for releases and echoes to die away, then asks for a tenth of a second
  // below 1e-4, which a hanging note would exceed.
  bool IsSilentSoon() {
    for (int i = 0; i < 20; ++i) Loudness();
    return Loudness() < 1e-4;
  }
  IControl& Tagged(int tag) { return *open.Graphics().GetControlWithTag(tag); }
  BottomKeyboard& Piano() { return static_cast<BottomKeyboard&>(Tagged(BottomKeyboard::kTag)); }
  // The depth is a share of the key's height, 0 at its top edge and 1 at its bottom. The finger
  // stays down until the caller releases it.
  void Touch(int note, float depth, uint64_t finger = 0) {
    const IRECT key = Piano().GetKeyRECT(note);
    open.Window().Press(key.L + 3, key.T + depth * key.H(), {.L = true, .touch = finger});
  }
  OpenVelmora open;
};

TEST_F(PlayingTest, ALetterSoundsWhileItIsHeld) {
  open.Graphics().OnKeyDown({'A'});
  EXPECT_GT(Loudness(), 0.01);
  EXPECT_TRUE(Piano().IsKeyPressed(48));
  open.Graphics().OnFocusLost();  // the release goes to another window
  EXPECT_TRUE(IsSilentSoon());
  EXPECT_FALSE(Piano().IsKeyPressed(48));
}

TEST_F(PlayingTest, TheDeeperAKeyIsPressedTheLouderItSounds) {
  open.velmora.SendParameterValueFromUI(BlockParamIndex(0, BlockParam::kVelSens), 1);
  Touch(60, 0.95f);
  const double loud = Loudness();
  open.Window().Release();
  // The first note has to fade before the second, or its tail would be counted in quiet.
  for (int i = 0; i < 20; ++i) Loudness();
  Touch(60, 0.25f);
  const double quiet = Loudness();
  open.Window().Release();
  EXPECT_GT(loud, 1.5 * quiet);
  EXPECT_GT(quiet, 0);
}

TEST_F(PlayingTest, AChordIsRecordedAndThenPlaysOnEachKey) {
  const IRECT hold = Tagged(Tag::kHold).GetRECT();
  open.Window().Press(hold.MidX(), hold.MidY(), {.R = true});
  open.Window().Release({.R = true});
  open.Choose("Record Chord");
  Loudness();
  // These letters are the keys 48, 52 and 55, a chord of 0, 4 and 7 semitones. Played from key 50
  // it has to light 50, 54 and 57.
  for (const int letter : {'A', 'D', 'G'}) open.Graphics().OnKeyDown({letter});
  Loudness();
  for (const int letter : {'A', 'D', 'G'}) open.Graphics().OnKeyUp({letter});
  Loudness();
  EXPECT_TRUE(Piano().IsKeyPressed(55));  // what belongs to it stays lit
  // During a recording, a click on this button ends the recording and must not leave hold switched
  // on.
  open.Window().Click(Tagged(Tag::kHold));
  EXPECT_FALSE(open.velmora.IsHoldActive());
  EXPECT_TRUE(IsSilentSoon());
  Touch(50, 0.9f);
  Loudness();
  for (const int note : {50, 54, 57}) EXPECT_TRUE(Piano().IsKeyPressed(note)) << note;
  open.Window().Release();
  EXPECT_TRUE(IsSilentSoon());
}

// Whoever wants the sound back as it was presses Ctrl+Z, or chooses so in the same menu.
TEST_F(PlayingTest, AChordAndAScaleAreStepsOfTheirOwn) {
  // Opens the menu with a right click on the hold button. When inner is given, item is the submenu
  // to rest on and inner is what gets chosen.
  const auto choose = [&](const char* item, const char* inner = nullptr) {
    const IRECT hold = Tagged(Tag::kHold).GetRECT();
    open.Window().Press(hold.MidX(), hold.MidY(), {.R = true});
    open.Window().Release({.R = true});
    if (inner) open.Rest(item);
    open.Choose(inner ? inner : item);
  };
  const struct {
    const char* what;
    std::function<void()> change, back;
  } kCases[] = {
      {"chord",
       [&] {
         choose("Record Chord");
         for (const int letter : {'A', 'D'}) open.Window().Key(letter), Loudness();
         open.Window().Click(Tagged(Tag::kHold));
       },
       [&] { choose("Clear Chord"); }},
      {"scale", [&] { choose("Scales", "Major (Ionian)"); }, [&] { choose("Scales", "Off (Chromatic)"); }},
      {"flip", [&] { choose("1 Key flip"); }, [&] { choose("1 Key flip"); }},
  };
  const int volume = BlockParamIndex(0, BlockParam::kVolume);
  open.velmora.SendParameterValueFromUI(volume, 0.3);
  // The saved preset is what the modified flag is measured against. The volume set before it is an
  // older step, which Ctrl+Z must leave alone.
  ASSERT_TRUE(open.velmora.Presets().SavePreset("Mine"));
  const double quiet = open.Value(volume);
  const SoundKeys before = open.velmora.mModes.keys;
  for (const auto& [what, change, back] : kCases) {
    change();
    const SoundKeys changed = open.velmora.mModes.keys;
    EXPECT_NE(changed, before) << what;
    EXPECT_TRUE(open.velmora.mPresetModified) << what;
    open.Window().Key('Z', {.C = true});
    EXPECT_EQ(open.velmora.mModes.keys, before) << what;
    EXPECT_EQ(open.Value(volume), quiet) << what << ": the knob before it stays";
    EXPECT_FALSE(open.velmora.mPresetModified) << what;
    open.Window().Key('Y', {.C = true});
    EXPECT_EQ(open.velmora.mModes.keys, changed) << what;
    // Choosing the way back is an edit too, yet the preset must count as unmodified, so the flag
    // has to follow the sound and not the number of edits.
    back();
    EXPECT_EQ(open.velmora.mModes.keys, before) << what;
    EXPECT_FALSE(open.velmora.mPresetModified) << what << ": nothing is left to be saved";
  }
}

// Whatever happens between a press and its release, the note ends.
TEST_F(PlayingTest, NothingLeavesANoteHanging) {
  // The order matters, as the cases share one instrument and build on each other. The chord that
  // one case sets is in force when the next presses its keys and then switches it off, so a note
  // can begin in one mode and end in another.
  const struct {
    const char* what;
    std::function<void()> happens;
  } kCases[] = {
      {"another scale", [this] { open.velmora.SetScale(1, 1); }},
      {"each key plays a chord",
       [this] {
         open.velmora.SetRecordedChord({0, 4, 7}, true);
       }},
      {"and no longer does", [this] { open.velmora.SetChordModeActive(false); }},
      {"a chord is recorded",
       [this] {
         open.velmora.StartChordRecording();
         Loudness();
         open.velmora.StopChordRecording();
       }},
      {"notes are held for a while",
       [this] {
         open.velmora.SetHold(true);
         Loudness();
         open.velmora.SetHold(false);
       }},
      {"the block is played by the song's keys alone",
       [this] { open.velmora.Song().SetMidiSequencerInputMask(1); }},
      {"and by all again", [this] { open.velmora.Song().SetMidiSequencerInputMask(-1); }},
      {"other keys are shown", [this] { open.Window().Click(Tagged(Tag::kFewerOctaves)); }},
      {"the letters move", [this] { open.Graphics().OnKeyDown({kVK_RIGHT}); }},
      {"Ctrl is down",
       [this] {
         open.Graphics().OnKeyDown({'S', "", false, true});
       }},
      {"a text is typed", [this] { open.Window().Click(Tagged(Tag::kPolyphony)); }},
      {"the canvas is pulled by a mouse, and the finger leaves the keys",
       [this] {
         open.Window().Press(5, 500, {.L = true, .A = true});
         open.Window().Release({.L = true});
         open.Window().MoveTo(900, 500, {.L = true, .touch = 1});
       }},
      {"the piano is hidden",
       [this] {
         // This case stands last because nothing shows the piano again for a later round to touch.
         open.velmora.ChangeSettings([](Settings& settings) { settings.hideBottomPanel = true; });
         open.Graphics().RunLayout();
       }},
  };
  for (const auto& [what, happens] : kCases) {
    // One note comes from a letter and one from finger 1, as the two are released in different
    // ways.
    open.Graphics().OnKeyDown({'D'});
    Touch(66, 0.3f, 1);
    EXPECT_GT(Loudness(), 0.01) << what;
    happens();
    Loudness();
    open.Graphics().OnKeyUp({'D'});
    open.Window().Release({.L = true, .touch = 1});
    EXPECT_TRUE(IsSilentSoon()) << what;
    // Escape closes what the case may have left open, such as a text entry, before the next letter
    // is pressed.
    open.Window().Key(kVK_ESCAPE);
  }
}

TEST_F(PlayingTest, AWindowThatClosesLetsGoOfTheBigKeys) {
  open.Window().Click(Tagged(Tag::kBigKeys));
  Loudness();
  const IRECT keys = Tagged(Tag::kBigKeysCard).GetRECT();
  open.Window().Press(keys.MidX(), keys.B - 40, {.L = true, .touch = 1});
  EXPECT_GT(Loudness(), 0.01);
  // Finger 1 is still down and no release follows, so closing the window has to end the note by
  // itself.
  open.velmora.CloseWindow();
  open.velmora.OpenWindow(nullptr);
  EXPECT_TRUE(IsSilentSoon());
}

TEST_F(PlayingTest, AFingerThatBendsWhileItsCardClosesAndComesBackLeavesNoBend) {
  open.Window().Click(Tagged(Tag::kBigKeys));
  IControl& card = Tagged(Tag::kBigKeysCard);
  const IRECT box = card.GetRECT();
  const auto bend = [&] {
    Loudness();
    // The bend is read from the engine's side, so the engine has to play a stretch before the
    // value can be current.
    return open.velmora.View().wheels[EngineView::kBend].load();
  };
  const IMouseMod finger{.L = true, .touch = 1};
  open.Window().Press(box.L + 30, box.T + 70, finger);
  EXPECT_GT(bend(), 0.5);
  // Finger 1 is not released here, so closing the card has to bring the bend back to 0.
  open.Window().Click(box.L + 40, box.T + 30);  // "CLOSE"
  EXPECT_TRUE(card.IsHidden());
  EXPECT_EQ(bend(), 0);
  open.Window().Click(Tagged(Tag::kBigKeys));
  // The finger that went down before the card closed now moves over the reopened one, and must not
  // take up its old bend again.
  open.Window().MoveTo(box.L + 30, box.T + 80, finger);
  open.Window().Release(finger);
  EXPECT_EQ(bend(), 0);
}

TEST_F(PlayingTest, TenFingersOnTheBigKeysLeaveNoNoteAndNoBend) {
  for (const int block : {1, 2}) {
    // Gives block 1 the keys 60 to 74 and block 2 the keys 70 to 84, so there are split ranges for
    // the fingers to drag.
    open.velmora.GetParam(BlockParamIndex(block, BlockParam::kSplitOn))->Set(1);
    open.velmora.GetParam(BlockParamIndex(block, BlockParam::kSplitLow))->Set(50 + 10 * block);
    open.velmora.GetParam(BlockParamIndex(block, BlockParam::kSplitHigh))->Set(64 + 10 * block);
  }
  // How often the wave of a key begins anew.
  const auto pitch = [this] {
    int crossings = 0;
    bool isUp = false;
    open.velmora.SendMidiMsgFromUI(iplug::IMidiMsg::NoteOn(69, 100));
    Loudness();
    // Counts the rises through zero in 1.04 seconds, after a first tenth has passed. A bend left
    // behind would shift the count.
    for (const double x : open.Play(1.04).left) {
      if (isUp != (x > 0)) isUp = !isUp, crossings += isUp;
    }
    open.velmora.SendMidiMsgFromUI(iplug::IMidiMsg::NoteOff(69));
    EXPECT_TRUE(IsSilentSoon());
    return crossings;
  };
  const int before = pitch();
  ASSERT_GT(before, 100);

  IControl& card = Tagged(Tag::kBigKeysCard);
  // The fixed seed brings the same fingers back on each run, so a failure can be repeated.
  std::mt19937 random(12);
  const auto below = [&](int n) { return static_cast<int>(random() % static_cast<unsigned>(n)); };
  // Indexed by the finger's number, 1 to 10, so slot 0 stays unused.
  bool isDown[11] = {};
  double loudest = 0;
  for (int round = 0; round < 4; ++round) {
    for (int i = 0; i < 250; ++i) {
      if (card.IsHidden()) open.Window().Click(Tagged(Tag::kBigKeys));
      ASSERT_FALSE(card.IsHidden());
      const IRECT box = card.GetRECT();
      const uint64_t finger = 1 + static_cast<uint64_t>(below(10));
      // One time in three x falls in the leftmost 120, and one time in three y falls in the
      // uppermost 40 of its range. The bend is pressed in that corner, at 30 and 70, so it is met
      // often.
      const float x = box.L + static_cast<float>(below(below(3) ? static_cast<int>(box.W()) : 120));
      const float y = box.T + 62 + static_cast<float>(below(below(3) ? static_cast<int>(box.H()) - 64 : 40));
      bool& down = isDown[finger];
      if (!down) {
        open.Window().Press(x, y, {.L = true, .touch = finger});
        down = true;
      } else if (below(3)) {
        open.Window().MoveTo(x, y, {.L = true, .touch = finger});
      } else {
        open.Window().Release({.L = true, .touch = finger});
        down = false;
      }
      if (below(60) == 0) open.velmora.StartChordRecording();
      if (below(60) == 0) open.velmora.StopChordRecording();
      if (below(80) == 0) open.Window().Click(Tagged(Tag::kPanic));
      if (below(80) == 0) open.Window().Click(box.L + 40, box.T + 30);  // "CLOSE"
      if (i % 25 == 0) loudest = std::max(loudest, Loudness());
    }
    for (uint64_t finger = 1; finger <= 10; ++finger) {
      // The exchange clears the mark while reading it, so the next round starts with all fingers
      // up.
      if (std::exchange(isDown[finger], false)) open.Window().Release({.L = true, .touch = finger});
    }
    // A chord recorded on the way would make pitch() sound several notes, so recording and chord
    // mode end before it is measured.
    open.velmora.StopChordRecording();
    open.velmora.SetChordModeActive(false);
    EXPECT_TRUE(IsSilentSoon()) << "round " << round;
    EXPECT_NEAR(pitch(), before, 2) << "round " << round;
    for (int key = 0; key < 128; ++key) EXPECT_FALSE(Piano().IsKeyPressed(key)) << key;

    // Whoever still bends and plays while it closes, or panics, hears nothing of it any more.
    if (card.IsHidden()) open.Window().Click(Tagged(Tag::kBigKeys));
    const IRECT box = card.GetRECT();
    open.Window().Press(box.L + 30, box.T + 70, {.L = true, .touch = 1});
    // pitch() plays its own note while finger 1 bends. A semitone is about 5.9 percent, so 1.05
    // asks for nearly that much.
    EXPECT_GT(pitch(), 1.05 * before);
    open.Window().Press(box.MidX(), box.B - 20, {.L = true, .touch = 2});
    EXPECT_GT(Loudness(), 0.01);
    // Odd rounds panic and even rounds close the card, both with fingers 1 and 2 still down.
    if (round % 2) {
      open.Window().Click(Tagged(Tag::kPanic));
    } else {
      open.Window().Click(box.L + 40, box.T + 30);
    }
    EXPECT_TRUE(IsSilentSoon()) << "round " << round;
    EXPECT_NEAR(pitch(), before, 2) << "round " << round;
    // The releases come after the checks, so the silence cannot be owed to them.
    for (const uint64_t finger : {1, 2}) open.Window().Release({.L = true, .touch = finger});
  }
  // Had nothing sounded on the way, the silence after each round would prove nothing.
  EXPECT_GT(loudest, 0.01);
  EXPECT_NE(open.Value(BlockParamIndex(1, BlockParam::kSplitLow)), 60) << "no finger met a lane";
}

TEST_F(PlayingTest, TheSwitchOfAPageShowsItAndSwitchesItsEffectOn) {
  const int fx = BlockParamIndex(0, BlockParam::kFXOn);
  IControl& button = *open.Graphics().GetControlWithTag(blocks::BlockTag::kEffects);
  open.Window().Click(button);
  EXPECT_EQ(open.Value(fx), 1);
  open.Window().Advance(0.1);
  EXPECT_EQ(button.GetValue(), 1);
  open.Window().Click(button);
  EXPECT_EQ(open.Value(fx), 1);  // the page goes, the effect stays
  open.Window().Advance(0.1);
  EXPECT_EQ(button.GetValue(), 0);
}

TEST_F(PlayingTest, APageComesBackWithItsSound) {
  const auto shows = [this](int param) {
    // Goes on past a hidden control, because another one with the same parameter may be visible.
    for (int i = 0; i < open.Graphics().NControls(); ++i) {
      const IControl& control = *open.Graphics().GetControl(i);
      if (control.GetParamIdx() == param && !control.IsHidden()) return true;
    }
    return false;
  };
  open.Window().Click(*open.Graphics().GetControlWithTag(blocks::BlockTag::kVocoder));
  EXPECT_TRUE(shows(BlockParam::kVocLow));
  iplug::IByteChunk sound;
  open.velmora.SerializeState(sound);
  open.Window().Click(*open.Graphics().GetControlWithTag(blocks::BlockTag::kEffects));
  EXPECT_FALSE(shows(BlockParam::kVocLow));
  open.velmora.UnserializeState(sound, 0);
  // The page is looked for after an idle tick, which gives the window its chance to follow the
  // restored sound.
  open.velmora.IdleTick();
  EXPECT_TRUE(shows(BlockParam::kVocLow));
}

}  // namespace
}  // namespace editor
