/*
 * Works the waveform menu, sample loading, the wave display and the filter curve through a window
 * opened in the test, then checks what the blocks hold, what is drawn and what can be undone. Menu
 * tests open a block's menu, rest on items to try them or click them to choose, and poll for the
 * result because files arrive later than the mouse. The other tests compare pixels or sound taken
 * before and after a change.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <fstream>

#include "blocks/waves/filter_curve.h"
#include "blocks/waves/sample_marks.h"
#include "blocks/waves/wave_display.h"
#include "blocks/waves/wave_menu.h"
#include "controls/knob.h"
#include "editor/layout/window_places.h"
#include "editor/open_window.h"
#include "editor/samples/sample_slicer_overlay.h"
#include "editor/velmora/velmora_samples.h"
#include "framework/graphics/menus/popup_menu_control.h"
#include "instrument/core/state/data_folders.h"
#include "instrument/core/state/sample_desk.h"
#include "instrument/core/state/sound_details.h"
#include "instrument/numbers/param_ids.h"
#include "instrument/synth/velmora_dsp.h"
#include "support/steady_clock.h"
#include "support/wav_writer.h"

namespace editor {
namespace {

using P = BlockParam;
using iplug::igraphics::IRECT;
using iplug::igraphics::MenuPanel;

struct WavesTest : ::testing::Test {
  WavesTest() { open.velmora.mPresetModified = false; }

  // Writes a half-loud sine as 16-bit mono at 48 kHz into the user samples folder, where the menu
  // finds it under "User Samples". The default 4800 frames last 0.1 s; the 3000000 of some tests
  // last 62.5 s, so that reading them takes long enough to be overtaken. The returned string is
  // what a block's samplePath is compared with.
  std::string MakeSample(const std::string& name, int frames = 4800) {
    const std::filesystem::path path = open.velmora.mFolders->userSamples / name;
    std::filesystem::create_directories(path.parent_path());
    std::vector<float> tone(static_cast<size_t>(frames));
    for (size_t i = 0; i < tone.size(); ++i) tone[i] = 0.5f * std::sin(0.05f * static_cast<float>(i));
    WavWriter wav;
    EXPECT_TRUE(wav.Open(path, WavFormat::Pcm16, 1, 48000) && wav.Write(tone.data(), tone.size(), 1) &&
                wav.Close());
    return path.string();
  }
  // Counts only controls of the wanted type, in the order of the graphics' list: Find<T>(2) passes
  // two of them over and returns the third. Derived types count as well. It throws rather than
  // returning null, so a missing control ends the test at once.
  template <class T>
  T& Find(int number = 0) {
    for (int i = 0; i < open.Graphics().NControls(); ++i) {
      // The type is tested before the number is lowered, so that other controls don't use it up.
      if (auto* control = dynamic_cast<T*>(open.Graphics().GetControl(i)); control && number-- == 0)
        return *control;
    }
    throw std::runtime_error("there is no such control");
  }
  IRECT KnobOf(int param) {
    // The loop needs no end of its own: once i passes the last knob, Find throws.
    for (int i = 0;; ++i) {
      const auto& knob = Find<controls::ModulatableKnob>(i);
      if (knob.GetParamIdx() == param) return knob.GetRECT();
    }
  }
  // Block 1 is reached with number 5 and block 2 with 10, which holds as long as the controls
  // stand in the list block by block.
  void OpenMenu(int block = 0) {  // each block has five: the LFOs have theirs too
    open.Window().Advance(0.1);
    open.Window().Click(Find<WaveformMenu>(5 * block));
  }
  // The item that was opened last, when there are several of the name.
  IRECT Item(const std::string& text) {
    const std::vector<MenuPanel>& panels = open.Graphics().GetPopupMenuControl()->Panels();
    // Lowering inside the condition lets the unsigned index end at 0 without wrapping, and an
    // empty list gives no round at all.
    for (size_t i = panels.size(); i-- > 0;) {
      for (const MenuPanel::Cell& cell : panels[i].cells) {
        const auto* item = panels[i].menu->GetItem(cell.item);
        if (item && item->GetText() == text) return cell.rect;
      }
    }
    throw std::runtime_error("the menu doesn't offer " + text);
  }
  // At the arrow, which opens what can be done with a sample.
  void RestOn(const std::string& text) { open.Window().MoveTo(Item(text).R - 12, Item(text).MidY()); }
  void Choose(const std::string& text) { open.Window().Click(Item(text).MidX(), Item(text).MidY()); }
  // A click near the left edge, away from the items, closes the menu without a choice.
  void Leave() { open.Window().Click(5, 600); }

  // Files are read beside the window.
  bool Until(const std::function<bool()>& holds) { return open.Until(holds); }
  // A block that has the path but is set to another wave doesn't count as playing the sample.
  bool Plays(const std::string& path, int block = 0) {
    return open.velmora.Block(block).mSample.samplePath == path && Wave(block) == 10;
  }
  int Wave(int block = 0) { return static_cast<int>(open.velmora.BlockValue(block, P::kWaveform)); }
  // Advances the window first, so that changes made just before are drawn, then copies the
  // display's pixels row by row without its outermost 4 units. Control coordinates are used
  // directly as pixel positions, so one unit has to be one pixel here.
  std::vector<uint32_t> Display() {
    open.Window().Advance(0.05);
    const IRECT r = Find<WaveDisplay>().GetRECT().Inset(4);
    const auto& picture = open.Graphics().Picture();
    std::vector<uint32_t> pixels;
    for (int y = static_cast<int>(r.T); y < static_cast<int>(r.B); ++y) {
      const uint32_t* row = picture.Row(y);
      pixels.insert(pixels.end(), row + static_cast<int>(r.L), row + static_cast<int>(r.R));
    }
    return pixels;
  }

  // gtest builds the fixture anew for each test, so no block, history or open menu carries over
  // from the one before.
  OpenVelmora open;
};

// Resting on an item really changes the block: the wave turns to 4, and later kick.wav is loaded
// and plays. Leaving has to take all of that back, without a step in the history or a mark on the
// preset.
TEST_F(WavesTest, LeavingTheMenuWithoutAChoiceLeavesNoTrace) {
  const std::string old = MakeSample("old.wav"), kick = MakeSample("kick.wav");
  open.velmora.Samples().LoadSampleFile(0, old);
  std::filesystem::remove(old);  // it lives on in the block only
  // Kept to compare the sound itself later. The file is gone, so reading the path again could not
  // bring it back.
  const auto sound = open.velmora.Block(0).mSample.sampleBuffer.Newest();
  // Clears what the preparation may have left behind, so that the last two checks speak of the
  // menu alone.
  open.velmora.ClearHistory();
  open.velmora.mPresetModified = false;

  OpenMenu();
  RestOn("Square");
  EXPECT_EQ(Wave(), 4);
  RestOn("User Samples");
  RestOn("kick.wav");
  EXPECT_TRUE(Until([&] { return Plays(kick); }));
  Leave();
  EXPECT_EQ(Wave(), 0);
  EXPECT_EQ(open.velmora.Block(0).mSample.samplePath, old);
  EXPECT_EQ(open.velmora.Block(0).mSample.sampleBuffer.Newest(), sound);
  EXPECT_FALSE(open.velmora.CanUndo());
  EXPECT_FALSE(open.velmora.mPresetModified);
}

TEST_F(WavesTest, TheMenuLeavesTheDisplayToBeSeenInLowWindows) {
  for (const int height : {1154, 800, 700}) {  // in lower ones it has to be scrolled to
    open.Graphics().Resize(1366, height, 1);
    OpenMenu();
    // An assertion that ends the test, because the next line takes the first panel and needs one
    // to be there.
    ASSERT_TRUE(open.Graphics().IsMenuOpen()) << height;
    const IRECT menu = open.Graphics().GetPopupMenuControl()->Panels()[0].rect;
    EXPECT_FALSE(menu.Intersects(Find<WaveformMenu>().GetRECT())) << height;
    // The same window serves all three heights, so the menu has to be closed before the next round
    // opens it again.
    Leave();
  }
}

TEST_F(WavesTest, AChosenSampleIsOneStep) {
  const std::string kick = MakeSample("kick.wav"), snare = MakeSample("snare.wav");
  // The first round chooses kick.wav while snare.wav may still be on its way, the second after
  // snare.wav already plays. Either way one undo has to pass over Triangle and snare.wav and end
  // at wave 0 with no path. That is also the state the second round starts from.
  for (const bool tried : {false, true}) {
    OpenMenu(1);
    RestOn("Triangle");
    RestOn("User Samples");
    RestOn("snare.wav");
    if (tried) {
      EXPECT_TRUE(Until([&] { return Plays(snare, 1); }));
    }
    Choose("kick.wav");
    EXPECT_TRUE(Until([&] { return Plays(kick, 1); }));
    EXPECT_TRUE(open.velmora.UndoParamChange());
    EXPECT_EQ(Wave(1), 0);
    EXPECT_EQ(open.velmora.Block(1).mSample.samplePath, "");
    EXPECT_FALSE(open.velmora.CanUndo());
  }
}

// Block 0 is given a long file and block 1 a short one. Then block 0 tries z.wav in the menu,
// while its own choice may still be being read.
TEST_F(WavesTest, AChosenSampleComesWhateverElseIsTriedMeanwhile) {
  const std::string first = MakeSample("long.wav", 3000000), second = MakeSample("z.wav");
  const auto choose = [&](int block, const char* name) {
    OpenMenu(block);
    RestOn("User Samples");
    Choose(name);
  };
  choose(0, "long.wav");
  choose(1, "z.wav");
  OpenMenu(0);  // its file may come in the middle of this
  RestOn("User Samples");
  RestOn("z.wav");
  EXPECT_TRUE(Until([&] { return Plays(second); }));
  // Leaving must lead to the chosen long.wav, even if it had not arrived when the menu was opened,
  // and not to the empty block from before that choice.
  Leave();
  EXPECT_TRUE(Until([&] { return Plays(first) && Plays(second, 1); }));
  // Two choices make two steps. The z.wav tried in block 0 must not add a third.
  for (int steps = 0; steps < 2; ++steps) EXPECT_TRUE(open.velmora.UndoParamChange());
  EXPECT_FALSE(open.velmora.CanUndo());
}

TEST_F(WavesTest, TheNewestSampleWinsAndABrokenOneBringsTheOldOneBack) {
  MakeSample("long.wav", 3000000);
  const std::string last = MakeSample("z.wav");
  // Plain text under the name of a sound: the menu lists it, but reading it as a sample fails.
  std::ofstream(open.velmora.mFolders->userSamples / "broken.wav") << "no sound";
  OpenMenu();
  RestOn("User Samples");
  RestOn("long.wav");
  // long.wav was asked for first and may be ready later, yet it must not replace z.wav.
  RestOn("z.wav");
  EXPECT_TRUE(Until([&] { return Plays(last); }));
  RestOn("broken.wav");
  // Resting on the broken file gives up the tried z.wav too and leads back to the empty path from
  // before the menu was opened.
  EXPECT_TRUE(Until([&] { return open.velmora.Block(0).mSample.samplePath.empty(); }));
  Choose("broken.wav");
  // Only a choice reports the failure in a dialog. It leaves wave 0 and no step to undo.
  EXPECT_TRUE(Until([&] { return open.Graphics().IsDialogOpen(); }));
  EXPECT_EQ(Wave(), 0);
  EXPECT_FALSE(open.velmora.CanUndo());
}

TEST_F(WavesTest, ADeletedSampleLeavesItsBlocksAndOneThatStaysDoesNot) {
  const std::string kick = MakeSample("kick.wav"), snare = MakeSample("snare.wav");
  open.velmora.Samples().LoadSampleFile(2, kick);
  open.velmora.Samples().LoadSampleFile(3, snare);
  // Resting on the sample's arrow opens the panel with "Delete", and the given answer goes to the
  // question that follows. The menu is that of block 0, though the samples are in blocks 2 and 3.
  const auto remove = [&](const char* name, const char* answer) {
    OpenMenu();
    RestOn("User Samples");
    RestOn(name);
    Choose("Delete");
    open.Graphics().AnswerDialog(answer);
  };
  remove("kick.wav", "Cancel");
  EXPECT_TRUE(std::filesystem::exists(kick));
  remove("kick.wav", "OK");
  EXPECT_FALSE(std::filesystem::exists(kick));
  EXPECT_EQ(open.velmora.Block(2).mSample.samplePath, "");

  OpenMenu();  // a folder has taken the file's place meanwhile
  RestOn("User Samples");
  RestOn("snare.wav");
  std::filesystem::remove(snare);
  // Makes a folder with something in it at the sample's path. Removing the path as a single file
  // fails on it, even after "OK".
  std::filesystem::create_directories(snare + "/full");
  Choose("Delete");
  open.Graphics().AnswerDialog("OK");
  // As the deletion failed, the block keeps its path and a dialog tells of it.
  EXPECT_EQ(open.velmora.Block(3).mSample.samplePath, snare);
  EXPECT_TRUE(Until([&] { return open.Graphics().IsDialogOpen(); }));
}

TEST_F(WavesTest, SoundsFromAnywhereCanBeDroppedOrImported) {
  const std::string away = MakeSample("my sound.wav");
  open.Window().Advance(0.1);
  const auto& slicer = Find<SampleSlicerOverlay>();
  // Number 5 is the first menu of block 1, so the drop lands on a block other than the first.
  const IRECT display = Find<WaveformMenu>(5).GetRECT();
  open.Graphics().OnDrop({away}, display.MidX(), display.MidY());
  EXPECT_FALSE(slicer.IsHidden());
  open.Window().Key(iplug::kVK_ESCAPE);
  EXPECT_TRUE(slicer.IsHidden());

  OpenMenu(2);
  RestOn("Noise");
  Choose("Import Sample...");
  // Resting on "Noise" had tried it. Choosing the import takes that back before any file has been
  // named.
  EXPECT_EQ(Wave(2), 0);
  open.Graphics().AnswerDialog(away);
  EXPECT_FALSE(slicer.IsHidden());
}

// They lie on the handles of the marks.
TEST_F(WavesTest, TheSmallFadersOfALoopCanBeCaught) {
  open.velmora.Samples().LoadSampleFile(0, MakeSample("pad.wav"));
  // The first call sets the parameter as a control would; the second tells the controls, so that
  // the marks stand at the new values before the mouse reaches for them.
  const auto set = [&](int param, double value) {
    const double normalized = open.velmora.GetParam(param)->ToNormalized(value);
    open.velmora.SendParameterValueFromUI(param, normalized);
    open.velmora.SendParameterValueFromDelegate(param, normalized, true);
  };
  set(P::kWaveform, 10);
  set(P::kSampleLoop, 1);
  set(P::kSampleLoopStart, 0.3);
  set(P::kSampleLoopEnd, 0.7);
  open.Window().Advance(0.1);
  const IRECT room = WaveRoom(Find<WaveDisplay>().GetRECT());
  // Each place is a part of the room's width: the fade in lies at the loop's start of 0.3, the
  // fade out at its end of 0.7, and the random start at the left edge.
  for (const auto& [param, place] : {std::pair{P::kSampleFadeIn, 0.3f}, std::pair{P::kSampleFadeOut, 0.7f},
                                     std::pair{P::kSampleStartRandom, 0.f}}) {
    ASSERT_EQ(open.Value(param), 0);
    // Pressed just below the room and drawn straight up by 62 units, since y grows downwards.
    open.Window().Press(room.L + place * room.W(), room.B + 2);
    open.Window().MoveTo(room.L + place * room.W(), room.B - 60);
    open.Window().Release();
    open.Window().Advance(0.6);
    EXPECT_GT(open.Value(param), 0);
  }
  // The handle of the loop's start lies at the same spot and must not have been caught instead.
  EXPECT_EQ(open.Value(P::kSampleLoopStart), 0.3);
}

TEST_F(WavesTest, TheDisplayShowsTheCurveOfATouchedKnobUntilASecondAfterwards) {
  TestClock clock;
  const auto wave = Display();
  const IRECT cutoff = KnobOf(P::kCutoff);
  open.Window().Press(cutoff.MidX(), cutoff.T + 48);
  const auto curve = Display();
  EXPECT_NE(curve, wave);
  // Five seconds pass with the button held, so the second can't be counted from the press. After
  // the release 0.9 s still show the curve, and 0.9 + 0.2 = 1.1 s show the wave again.
  clock.Advance(5);
  open.velmora.OnIdle();
  EXPECT_EQ(Display(), curve);
  open.Window().Release();
  clock.Advance(0.9);
  open.velmora.OnIdle();
  EXPECT_EQ(Display(), curve);
  clock.Advance(0.2);
  open.velmora.OnIdle();
  EXPECT_EQ(Display(), wave);
}

// Plays one held note through each pairing of three styles and three types, and compares the
// measured change in loudness with what the curve says at the note's pitch.
TEST_F(WavesTest, TheFilterCurveTellsWhatIsHeard) {
  open.velmora.OnReset();
  const auto set = [&](int param, double value) {
    const int idx = BlockParamIndex(0, param);
    open.velmora.SendParameterValueFromUI(idx, open.velmora.GetParam(idx)->ToNormalized(value));
  };
  // Lets 0.58 s pass unmeasured, so that a changed filter can settle, then sums the squares of
  // 0.46 s. The sum isn't divided by the number of samples, because equal lengths cancel out in
  // the ratio.
  const auto loudness = [&] {
    double power = 0;
    open.Play(0.58);
    for (const double x : open.Play(0.46).left) power += x * x;
    return std::sqrt(power);
  };
  set(P::kSustain, 100);
  set(P::kResonance, 30);
  // MIDI note 69 is the A of 440 Hz, the frequency looked up in the curve below. It is never
  // released, and the full sustain keeps it sounding through all rounds.
  open.velmora.SendMidiMsgFromUI(iplug::IMidiMsg::NoteOn(69, 100));
  const double unfiltered = loudness();
  for (const FilterStyle style : {FilterStyle::kDiode, FilterStyle::kStateVariable, FilterStyle::kElliptic}) {
    for (const FilterType type : {FilterType::kLowPass, FilterType::kBandPass, FilterType::kHighPass}) {
      // Keeps 440 Hz on the passing side of both the low pass and the high pass, but close to the
      // cutoff.
      const double cutoff = type == FilterType::kHighPass ? 400 : 460;
      set(P::kFilterType, static_cast<int>(type));
      set(P::kFilterStyle, static_cast<int>(style));
      set(P::kCutoff, cutoff);
      // As decibels of amplitude: half the loudness would give about -6.
      const double heard = 20 * std::log10(loudness() / unfiltered);
      FilterCurve curve;
      // Starts 440 Hz away from the target, so any level between 0 and 880 Hz replaces it.
      FilterCurve::Level nearest{0, 0};
      for (const auto& level : curve.Levels({type, style, cutoff, 0.3, open.velmora.SampleRate(), 2, true})) {
        if (std::fabs(level.hertz - 440) < std::fabs(nearest.hertz - 440)) nearest = level;
      }
      // Half a decibel is a difference of about 6 percent in amplitude.
      EXPECT_NEAR(nearest.decibels, heard, 0.5) << static_cast<int>(style) << ' ' << static_cast<int>(type);
    }
  }
}

TEST_F(WavesTest, ASampleIsDrawnAnewOnlyWhileItsPlayLineMoves) {
  const std::string tone = MakeSample("tone.wav", 96000);
  open.velmora.Samples().LoadSampleFile(0, tone);
  // The value is normalized, so 1 means the top of the parameter's range and not the wave numbered
  // 1.
  open.velmora.SendParameterValueFromUI(BlockParamIndex(0, P::kWaveform), 1);
  open.velmora.OnReset();
  const auto framesIn = [&](double seconds) {
    const int before = open.Window().framesShown;
    open.Window().Advance(seconds);
    return open.Window().framesShown - before;
  };
  // Uses up the frames still due from loading. Only the next half second has to be without any.
  framesIn(0.5);
  EXPECT_EQ(framesIn(0.5), 0);
  const auto still = Display();
  open.Graphics().OnKeyDown({'A'});
  open.Play(0.46);
  EXPECT_EQ(open.velmora.Block(0).GetSamplePlaces().size(), 1u);
  EXPECT_NE(Display(), still);
  open.Graphics().OnFocusLost();
  // The file holds 2 s of sound. With the 0.46 s before, 2.78 s have been played, more than it
  // lasts at its own pitch.
  open.Play(2.32);
  EXPECT_EQ(Display(), still);
}

TEST_F(WavesTest, ADrawnWaveIsSeenBeforeTheNextBuffer) {
  std::vector<double> silence(64), left(64), right(64);
  double *in[] = {silence.data(), silence.data()}, *out[] = {left.data(), right.data()};
  open.velmora.OnReset();
  // One buffer has been processed before the wave is set and none follows, so the points must be
  // readable without the audio side's help.
  open.velmora.AppProcess(in, out, 64);
  const std::vector<CustomWaveform::Point> points{{0, 1}, {0.4f, -1}, {1, 1}};
  open.velmora.SetWave(0, kOscillatorWave, {points});
  EXPECT_EQ(open.velmora.Block(0).GetDrawnWave(kOscillatorWave).points, points);
}

TEST_F(WavesTest, ASampleThatABlockPlaysCountsAsNeeded) {
  const std::string played = MakeSample("a.wav"), other = MakeSample("b.wav");
  open.velmora.Samples().LoadSampleFile(3, played);
  const VelmoraSamples samples(open.velmora);
  // One played sample in the list is enough, wherever it stands.
  EXPECT_TRUE(samples.AreInSong({other, played}));
  EXPECT_FALSE(samples.AreInSong({other}));
}

}  // namespace
}  // namespace editor
