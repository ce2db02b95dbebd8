/*
 * Works the sample cards of a running editor as a user would and checks what is then heard, stored
 * and shown: the loop editor, the slicer for sounds and films, and the card that turns a picture
 * into sound. Tests drop files, pull handles and press buttons, then look at parameters, sample
 * buffers, folders and rendered audio. Files are read and cut beside the window, so tests wait
 * with Until for the result. The window's clock and the sound move separately, by Window().Advance
 * and Play. The random test at the end mixes many of these actions and then checks the files that
 * are left.
 */
#include <gtest/gtest.h>

#include <chrono>
#include <cmath>
#include <fstream>
#include <set>
#include <thread>

#include "blocks/waves/wave_buttons.h"
#include "blocks/waves/wave_menu.h"
#include "controls/rings.h"
#include "editor/keys/bottom_keyboard.h"
#include "editor/open_window.h"
#include "editor/pictures/image_sample_overlay.h"
#include "editor/samples/sample_editor_overlay.h"
#include "editor/samples/sample_slicer_overlay.h"
#include "editor/shared_files.h"
#include "editor/velmora/velmora_host.h"
#include "instrument/core/presets/preset_manager.h"
#include "instrument/core/state/data_folders.h"
#include "instrument/core/state/sample_desk.h"
#include "instrument/links/link_model.h"
#include "instrument/media/film_files.h"
#include "instrument/numbers/param_ids.h"
#include "instrument/synth/velmora_dsp.h"
#include "patience.h"
#include "support/decoding/decode_audio.h"
#include "support/files.h"
#include "support/full_disk.h"
#include "support/random.h"
#include "support/wav_writer.h"

namespace editor {
namespace {

using P = BlockParam;
namespace fs = std::filesystem;

constexpr const TestFilm& kSilentFilm = kFilms[10];

struct SampleCards : ::testing::Test {
  SampleCards() { open.Window().Advance(0.1); }

  // Writes a mono tone into a folder of its own, apart from those for user and imported samples,
  // so tests can tell the source from what is made of it. 48000 frames are one second. The sine
  // moves on by 0.05 a frame, a period of about 126 frames, and starts at 0.5 * sin(1), about
  // 0.42, not at zero.
  std::string MakeSound(const std::string& name, int frames = 48000) {
    const fs::path path = open.velmora.mFolders->root / "Elsewhere" / name;
    fs::create_directories(path.parent_path());
    std::vector<float> tone(static_cast<size_t>(frames));
    for (size_t i = 0; i < tone.size(); ++i) tone[i] = 0.5f * std::sin(0.05f * static_cast<float>(i) + 1);
    EXPECT_TRUE(WriteWav(path, WavFormat::Pcm16, 1, 48000, tone.data(), tone.size()));
    return path.string();
  }
  // A picture small enough to be written as text. Its name returns in that of the sample,
  // image_Evening.wav.
  fs::path MakePhoto() {
    const fs::path photo = open.velmora.mFolders->root / "Evening.svg";
    std::ofstream(photo) << "<svg xmlns='http://www.w3.org/2000/svg' width='300' height='200'>"
                            "<rect width='300' height='200' fill='#123'/>"
                            "<path d='M0 200 L120 90 L300 180 V200Z' fill='#7b9'/></svg>";
    return photo;
  }
  template <class T>
  T& Find(int number = 0) {
    // Counts matches only: number goes down just when the cast succeeds, so Find<T>(1) gives the
    // second control of that type. If there are too few it throws, which fails the test and spares
    // callers a null check.
    for (int i = 0; i < open.Graphics().NControls(); ++i) {
      if (auto* control = dynamic_cast<T*>(open.Graphics().GetControl(i)); control && number-- == 0)
        return *control;
    }
    throw std::runtime_error("there is no such control");
  }
  // What lies beside the window goes on.
  bool Until(const std::function<bool()>& holds) { return open.Until(holds); }
  // Works on block 0 and takes the value in the parameter's own units. The first call wants it
  // normalized, the second takes it as it is, which its last argument says. No time passes here,
  // so callers advance the window themselves where it has to follow.
  void Set(int param, double value) {
    const int number = BlockParamIndex(0, param);
    open.velmora.SendParameterValueFromUI(number, open.velmora.GetParam(number)->ToNormalized(value));
    open.velmora.SendParameterValueFromDelegate(number, value, false);
  }
  double Value(int param) { return open.velmora.BlockValue(0, param); }
  // The file name of the block's sample without its folder, or an empty string if it has none.
  std::string Plays(int block = 0) {
    return fs::path(open.velmora.Block(block).mSample.samplePath).filename().string();
  }
  // Pulls sideways in eight equal moves, the last of which ends exactly at x + way; a negative way
  // goes left. The modifiers are held from the press to the release.
  void Pull(float x, float y, float way, IMouseMod mod = {.L = true}) {
    open.Window().MoveTo(x, y);
    open.Window().Press(x, y, mod);
    for (int i = 1; i <= 8; ++i) open.Window().MoveTo(x + way * static_cast<float>(i) / 8, y, mod);
    open.Window().Release(mod);
    open.Window().Advance(0.05);
  }
  void Click(const IRECT& box) {
    open.Window().Click(box.MidX(), box.MidY());
    open.Window().Advance(0.05);
  }
  // There are five controls of this type to a block, so the display of block 1 is number 5. The
  // file is dropped on its middle, which decides the block that gets the sample.
  void Drop(const std::string& path, int block = 0) {
    const IRECT display = Find<blocks::WaveformMenu>(5 * block).GetRECT();
    open.Graphics().OnDrop({path}, display.MidX(), display.MidY());
    open.Window().Advance(0.05);
  }

  // Leaves block 0 with a one-second tone that loops from 0.25 to 0.5 and with the loop editor
  // asked for. The history is cleared at the end of the setup, so tests count their own steps from
  // zero. The check is an EXPECT because an ASSERT can't return from a function that gives a
  // reference.
  SampleEditorOverlay& OpenEditor() {
    EXPECT_TRUE(open.velmora.Samples().LoadSampleFile(0, MakeSound("tone.wav")));
    Set(P::kWaveform, 10);
    Set(P::kSampleLoop, 1);
    Set(P::kSampleLoopStart, 0.25);
    Set(P::kSampleLoopEnd, 0.5);
    open.Window().Advance(0.1);
    open.velmora.ClearHistory();
    OpenCard();
    open.Window().Advance(0.1);
    return Find<SampleEditorOverlay>();
  }
  void OpenCard(int block = 0) {  // by the pencil over the display
    // Each pencil that is shown may belong to another block. The right one lies within 30 pixels
    // around this block's display and can be hit in its middle. If there is none, nothing is
    // clicked, so callers check that the card is open.
    const IRECT display = Find<blocks::WaveformMenu>(5 * block).GetRECT().Grown(30);
    for (int i = 0; i < open.Graphics().NControls(); ++i) {
      auto* pencil = dynamic_cast<blocks::WaveformPencilButton*>(open.Graphics().GetControl(i));
      if (pencil && !pencil->IsHidden() &&
          pencil->IsHit(pencil->GetRECT().MidX(), pencil->GetRECT().MidY()) &&
          display.Contains(pencil->GetRECT()))
        return open.Window().Click(*pencil);
    }
  }

  // A key that is held for more than a second, with only this one of the first two blocks.
  static double PlayKey(Velmora& velmora, int block) {
    // Sets both switches, the wanted one to 1 and the other to 0, so that the loudness can't come
    // from the wrong block. The function is static and is given the instrument, so it serves a
    // second, restored one as well.
    for (const int b : {0, 1}) {
      const int on = BlockParamIndex(b, P::kOscOn);
      velmora.SendParameterValueFromUI(on, b == block);
      velmora.SendParameterValueFromDelegate(on, b == block, true);
    }
    velmora.OnReset();
    velmora.SendMidiMsgFromUI(iplug::IMidiMsg::NoteOn(60, 100));
    const double loudness = Listen(velmora, 1.39).Peak();
    velmora.SendMidiMsgFromUI(iplug::IMidiMsg::NoteOff(60));
    // Gives the released note time to fade before the next block is tried.
    Listen(velmora, 0.23);
    return loudness;
  }

  OpenVelmora open;
};

// A marker has to follow the hand pixel by pixel, whatever part of the sound the plot shows and in
// whichever direction it plays. The view is held by reference, so XOf answers for the present
// zoom.
TEST_F(SampleCards, MarkersStayUnderThePointerAtEveryZoom) {
  SampleEditorOverlay& card = OpenEditor();
  ASSERT_FALSE(card.IsHidden());
  const SampleView& view = card.View();
  // Markers are taken by their lower end, just above the bottom of the plot. Higher up, the same x
  // reaches other handles or the region.
  const float y = view.Plot().B - 3;
  for (const bool reversed : {false, true}) {
    Set(P::kSampleReverse, reversed);
    for (const int notches : {0, 8, 20}) {
      // Put back for each zoom, so that every pull starts from the same place and has room to the
      // right.
      Set(P::kSampleLoopStart, 0.25);
      Set(P::kSampleLoopEnd, 0.9);
      open.Window().Advance(0.05);
      // Zooms around the loop start, which keeps that marker in view at 20 notches too.
      for (int i = 0; i < notches; ++i) open.Window().Wheel(view.XOf(0.25), y - 50, 1, {.C = true});
      open.Window().Advance(0.05);
      const float x = view.XOf(0.25);
      Pull(x, y, 60);
      EXPECT_NEAR(view.XOf(Value(P::kSampleLoopStart)), x + 60, 0.5) << reversed << ' ' << notches;
      // With Shift the hand counts for a tenth: -50 pixels move the marker by -5, from x + 60 to x
      // + 55.
      Pull(x + 60, y, -50, {.L = true, .S = true});
      EXPECT_NEAR(view.XOf(Value(P::kSampleLoopStart)), x + 55, 0.5) << "a tenth of the way";
      for (int i = 0; i < notches; ++i) open.Window().Wheel(x, y - 50, -1, {.C = true});
    }
  }
}

TEST_F(SampleCards, EachDragAndEachButtonIsOneStep) {
  SampleEditorOverlay& card = OpenEditor();
  const SampleView& view = card.View();
  const SampleEditorPlaces places(card.GetRECT(), true);
  // The shift of 0.1 set below moves the region to 0.35 to 0.6. The grip, a little right of 0.375,
  // must lie within that and not on a marker.
  const float middle = (view.XOf(0.25) + view.XOf(0.5)) / 2;
  Set(P::kSampleLoopShift, 0.1);
  open.velmora.ClearHistory();
  open.Window().Advance(0.05);
  Pull(middle + 20, view.Plot().T + 40, 0.2f * view.Width());  // the region, with its shift
  // The pull takes the shift into the markers: 0.25 + 0.1 + 0.2 = 0.55 and 0.5 + 0.1 + 0.2 = 0.8,
  // and the shift goes back to 0.
  EXPECT_NEAR(Value(P::kSampleLoopStart), 0.55, 1e-3);
  EXPECT_NEAR(Value(P::kSampleLoopEnd), 0.8, 1e-3);
  EXPECT_EQ(Value(P::kSampleLoopShift), 0);
  // The button goes round the kinds of loop, here from 1 to 2 and from there to 0.
  Click(places.Button(3));
  EXPECT_EQ(Value(P::kSampleLoop), 2);
  Click(places.Button(3));
  EXPECT_EQ(Value(P::kSampleLoop), 0);
  open.velmora.UndoParamChange();
  EXPECT_EQ(Value(P::kSampleLoop), 2);
  // This one takes the loop from 2 to 1, the next one takes back the pull. Start, end and shift
  // return together, so three undos empty the history.
  open.velmora.UndoParamChange();
  open.velmora.UndoParamChange();
  EXPECT_EQ(Value(P::kSampleLoopStart), 0.25);
  EXPECT_NEAR(Value(P::kSampleLoopShift), 0.1, 1e-9);
  EXPECT_FALSE(open.velmora.CanUndo());
}

// With the loop over the whole sound, its start, the fade and the random start all begin at the
// left edge. The fade's handle stands 18 pixels to the right, so that each can be taken alone.
TEST_F(SampleCards, OnAFreshLoopTheFadeAndTheRandomStartHaveAHandleEach) {
  const SampleEditorOverlay& card = OpenEditor();
  Set(P::kSampleLoopStart, 0);
  Set(P::kSampleLoopEnd, 1);
  const auto pullUp = [&](float x) {
    open.Window().Advance(0.05);
    open.Window().Press(x, card.View().Plot().B - 40);
    open.Window().MoveTo(x, card.View().Plot().B - 80);
    open.Window().Release();
  };
  pullUp(card.View().XOf(0) + 18);  // green
  EXPECT_GT(Value(P::kSampleFadeIn), 0);
  EXPECT_EQ(Value(P::kSampleStartRandom), 0);
  pullUp(card.View().XOf(0));  // blue
  EXPECT_GT(Value(P::kSampleStartRandom), 0);
}

TEST_F(SampleCards, WithZeroSnapMarkersLandWhereTheWaveRises) {
  SampleEditorOverlay& card = OpenEditor();
  Set(P::kSampleZeroSnap, 1);
  open.Window().Advance(0.05);
  const float x = card.View().XOf(Value(P::kSampleLoopEnd)), y = card.View().Plot().B - 3;
  // 37 pixels end at no special place of the wave. A period of the tone is about 126 frames, so
  // the nearest rising crossing is never far and the marker may miss the hand by no more than 4
  // pixels.
  Pull(x, y, 37);
  const auto sample = open.velmora.Block(0).mSample.sampleBuffer.Newest();
  // 1 stands for the last frame, hence frameCount - 1. The value falls between two frames: the one
  // before must not be above zero and the one after must be.
  const double frame = Value(P::kSampleLoopEnd) * (sample->frameCount - 1);
  const auto before = static_cast<size_t>(frame);
  EXPECT_LE(sample->left[before], 0);
  EXPECT_GT(sample->left[before + 1], 0);
  EXPECT_NEAR(card.View().XOf(Value(P::kSampleLoopEnd)), x + 37, 4);
}

// What the display shows of a loop that links move, for each kind of source.
TEST_F(SampleCards, ALinkedLoopIsShownWhereItIsHeard) {
  OpenEditor();
  const int end = BlockParamIndex(0, P::kSampleLoopEnd), macro = GlobalParam::kMacro;
  open.velmora.SendParameterValueFromUI(macro, 0.9);
  open.velmora.OnReset();
  open.velmora.SendMidiMsgFromUI(iplug::IMidiMsg::NoteOn(60, 100));
  // The rings are asked for through the same kind of host that the editor's controls use, so the
  // test compares what is shown with what the block plays.
  const VelmoraHost host(open.velmora);
  for (const LinkSource& source :
       {LinkSource::Lfo(0, 0), LinkSource::Macro(0), LinkSource::Performance(2 /* velocity */)}) {
    open.velmora.SetLink(source, end, 0.2);
    open.Play(0.02);  // it glides there
    double most = 0;
    for (int i = 0; i < 40; ++i) {
      open.Play(0.01);
      const std::vector<controls::Ring> bars = controls::RingsOf(host, end);
      ASSERT_EQ(bars.size(), 1u);
      const double moved = static_cast<double>(bars[0].live);
      most = std::max(most, std::fabs(moved));
      // The loop end is set to 0.5, so the ring's offset on top of it must be where the voice
      // turns back.
      EXPECT_NEAR(open.velmora.Block(0).GetPlayedLoop()->end, 0.5 + moved, 0.01);
    }
    // Without this the test would also pass if neither the ring nor the loop moved.
    EXPECT_GT(most, 0.12);
    // An amount of 0 takes the link away, so that the next source acts alone and one ring is left.
    open.velmora.SetLink(source, end, 0);
  }
}

TEST_F(SampleCards, TheLoopThatIsPulledIsHeardAtOnce) {
  SampleEditorOverlay& card = OpenEditor();
  open.velmora.OnReset();
  open.Graphics().OnKeyDown({'A'});  // letters play on
  // The note must have reached its loop first, since GetPlayedLoop has nothing to give before.
  open.Play(1.16);
  ASSERT_TRUE(open.velmora.Block(0).GetPlayedLoop());
  const float x = card.View().XOf(0.5), y = card.View().Plot().B - 3;
  open.Window().Press(x, y);
  // A tenth of the width takes the end from 0.5 to 0.4. The button is still down when the sound is
  // checked.
  open.Window().MoveTo(x - 0.1f * card.View().Width(), y);
  open.Play(0.01);
  EXPECT_NEAR(open.velmora.Block(0).GetPlayedLoop()->end, 0.4, 1e-3);
  open.velmora.UndoParamChange();  // in the middle of the drag
  EXPECT_EQ(Value(P::kSampleLoopEnd), 0.5);
  open.Window().MoveTo(x, y);
  open.Window().Release();
  EXPECT_EQ(Value(P::kSampleLoopEnd), 0.5);
}

// --- The slicer

TEST_F(SampleCards, APieceOfASoundBecomesASampleAsOneStep) {
  const std::string sound = MakeSound("my sound.wav");
  std::string bytes, later;
  ASSERT_TRUE(ReadFile(sound, 1 << 20, bytes));
  const int start = BlockParamIndex(1, BlockParam::kPhase),
            loop = BlockParamIndex(1, BlockParam::kSampleLoop);
  // Half of the range is 180 for the phase. The new sample must not inherit this start, and the
  // undo must bring it back.
  for (const int param : {start, loop})
    open.velmora.SendParameterValueFromUI(param, 0.5);  // of an old sample
  open.velmora.ClearHistory();
  Drop(sound, 1);
  auto& card = Find<SampleSlicerOverlay>();
  ASSERT_FALSE(card.IsHidden());
  ASSERT_TRUE(Until([&] { return !card.IsReading(); }));
  const SampleView& view = card.View();
  // The markers go from 0 to 0.25 and from 1 to 0.75. Of 48000 frames that leaves 24000, from
  // frame 12000 on, where the preview must begin.
  Pull(view.XOf(0), view.Plot().B - 3, 0.25f * view.Width());
  Pull(view.XOf(1), view.Plot().B - 3, -0.25f * view.Width());
  open.Window().Key('Z', {.C = true});  // belongs to what the card hides
  Click(card.Places().play);
  EXPECT_NEAR(open.velmora.GetPreviewPlayPos(), 12000, 100);
  Click(card.Places().import);
  ASSERT_TRUE(Until([&] { return Plays(1) == "sliced_my sound.wav"; }));
  EXPECT_TRUE(card.IsHidden());
  EXPECT_NEAR(open.velmora.Block(1).mSample.sampleBuffer.Newest()->frameCount, 24000, 200);
  EXPECT_EQ(open.velmora.BlockValue(1, P::kWaveform), 10);
  EXPECT_EQ(open.Value(start), 0) << "it begins where it was cut";
  EXPECT_EQ(open.Value(loop), 0);
  ASSERT_TRUE(ReadFile(sound, 1 << 20, later));
  EXPECT_EQ(later, bytes);

  EXPECT_TRUE(open.velmora.UndoParamChange());
  EXPECT_EQ(open.Value(start), 180);
  EXPECT_EQ(Plays(1), "");
  EXPECT_EQ(open.velmora.BlockValue(1, P::kWaveform), 0);
  // Also shows that Ctrl and Z, pressed over the open card, neither used up the step nor added
  // one.
  EXPECT_FALSE(open.velmora.CanUndo());
  EXPECT_TRUE(open.velmora.RedoParamChange());
  EXPECT_EQ(Plays(1), "sliced_my sound.wav");
}

// The cut is heard within the chord that it is made for.
TEST_F(SampleCards, PianoAndLettersPlayOnWhileAPieceIsCut) {
  open.velmora.OnReset();
  Drop(MakeSound("tone.wav"));
  auto& card = Find<SampleSlicerOverlay>();
  ASSERT_TRUE(Until([&] { return !card.IsHidden() && !card.IsReading(); }));
  auto& piano = Find<BottomKeyboard>();
  // Asks for both signs at once: the key is drawn as pressed and the sound is louder than 0.01.
  const auto lit = [&](int note) {
    const double peak = open.Play(0.1).Peak();
    open.Window().Advance(0.02);
    return piano.IsKeyPressed(note) && peak > 0.01;
  };
  open.Graphics().OnKeyDown({'A'});
  EXPECT_TRUE(lit(48));
  const IRECT key = piano.GetKeyRECT(60);
  const IMouseMod finger{.L = true, .touch = 1};
  open.Window().Press(key.L + 3, key.B - 5, finger);
  EXPECT_TRUE(lit(60));
  Click(card.Places().import);  // both are still held
  ASSERT_TRUE(Until([&] { return Plays() == "sliced_tone.wav"; }));
  open.Graphics().OnKeyUp({'A'});
  open.Window().Release(finger);
  // Two seconds for the notes to fade. A note that missed its release would sound on and fail the
  // check below.
  for (int i = 0; i < 20; ++i) open.Play(0.1);
  EXPECT_LT(open.Play(0.1).Peak(), 1e-4);
}

// The same file is imported ten times, so each sample needs a file name of its own. An import that
// wrote over an earlier one would show no new name, and the wait would fail.
TEST_F(SampleCards, TenSlicesOfASoundAreTenSamples) {
  const std::string sound = MakeSound("kick.wav", 5000);
  std::string bytes, later;
  ASSERT_TRUE(ReadFile(sound, 1 << 20, bytes));
  auto& card = Find<SampleSlicerOverlay>();
  std::set<std::string> samples;
  for (int i = 0; i < 10; ++i) {
    Drop(sound);
    ASSERT_TRUE(Until([&] { return !card.IsReading(); }));
    Click(card.Places().import);
    // Waits for a name that isn't in the set yet, as the block still plays the last slice when the
    // card is already closed.
    ASSERT_TRUE(Until([&] { return card.IsHidden() && !samples.contains(Plays()) && !Plays().empty(); }));
    samples.insert(Plays());
  }
  for (const std::string& sample : samples)
    EXPECT_TRUE(LoadSampleBuffer(open.velmora.mFolders->userSamples / sample, KeepChannels::Mean)) << sample;
  ASSERT_TRUE(ReadFile(sound, 1 << 20, later));
  EXPECT_EQ(later, bytes);
}

TEST_F(SampleCards, WhatCannotBeReadIsToldAndTheOldSamplePlaysOn) {
  open.velmora.Samples().LoadSampleFile(0, MakeSound("old.wav"));
  const std::string text = (open.velmora.mFolders->root / "text.wav").string();
  std::ofstream(text) << "this is no sound";
  auto& card = Find<SampleSlicerOverlay>();
  // One file is no sound at all, the other a film that gives the slicer nothing to cut. For both,
  // Play does nothing and Import closes the card without touching the block.
  for (const std::string& file : {text, FilmPath(kSilentFilm).string()}) {
    Drop(file);
    ASSERT_TRUE(Until([&] { return !card.IsReading(); }));
    EXPECT_NE(card.Message(), "") << file;
    Click(card.Places().play);
    EXPECT_FALSE(open.velmora.IsPreviewPlaying());
    Click(card.Places().import);
    EXPECT_TRUE(card.IsHidden());
    EXPECT_EQ(Plays(), "old.wav");
  }

  const fs::path gone = open.velmora.mFolders->root / "gone.mp4";
  fs::copy_file(FilmPath(kFilms[5]), gone);
  Drop(gone.string());
  ASSERT_TRUE(Until([&] { return !card.IsReading(); }));
  // The film was readable when the card opened it and is gone when the import needs it again. The
  // card stays open with its message, in contrast to the files above.
  fs::remove(gone);
  Click(card.Places().import);
  // A message that ends in three dots reports work under way, so the test waits for one that
  // doesn't.
  EXPECT_TRUE(Until([&] { return !card.Message().empty() && !card.Message().ends_with("..."); }));
  EXPECT_FALSE(card.IsHidden());
  EXPECT_EQ(Plays(), "old.wav");
}

TEST_F(SampleCards, AFullDiskIsToldAndLeavesNothingHalf) {
  open.velmora.Samples().LoadSampleFile(0, MakeSound("old.wav"));
  auto& card = Find<SampleSlicerOverlay>();
  for (const std::string& source : {MakeSound("new.wav"), FilmPath(kFilms[5]).string()}) {
    Drop(source);
    ASSERT_TRUE(Until([&] { return !card.IsReading(); }));
    {
      // The work isn't saved meanwhile: the box that tells of its trouble would lie over the card.
      open.velmora.FinishAutosave();
      // Takes effect for this block of code, so the message is awaited while the disk is still
      // full and the next round can write its source again.
      const FullDisk full(20000);
      Click(card.Places().import);
      EXPECT_TRUE(
          Eventually([&] { return card.Message().ends_with('.') && !card.Message().ends_with("..."); },
                     [this] { open.Window().Advance(0.02); }))
          << card.Message();
    }
    EXPECT_FALSE(card.IsHidden());
    EXPECT_EQ(Plays(), "old.wav");
    // Neither the sound's folder nor the film's may hold a remainder, whichever of the two sources
    // was cut.
    for (const fs::path& folder :
         {open.velmora.mFolders->userSamples, open.velmora.mFolders->importedSamples / "Videos"})
      EXPECT_TRUE(!fs::exists(folder) || fs::is_empty(folder)) << folder;
  }
}

// First cancels a running film cut, once by Escape and once by the button, and looks for
// remainders. Then it lets a cut finish and compares the clicks in the new sound with the pictures
// in the new film.
TEST_F(SampleCards, AFilmIsCutWithItsSoundUnlessItIsCancelled) {
  const fs::path film = FilmPath(kLongGroups);
  const fs::path films = open.velmora.mFolders->importedSamples / "Videos";
  const auto isEmpty = [](const fs::path& folder) {
    std::error_code error;
    return !fs::exists(folder) || fs::is_empty(folder, error);
  };
  auto& card = Find<SampleSlicerOverlay>();
  open.velmora.OnReset();
  // Whether the hand was there before the film: on a busy machine it may be late.
  const auto isCancelled = [&](const std::function<void()>& cancel) {
    // Each attempt starts from an empty preset and empty folders, as the attempt before may have
    // finished its film.
    open.velmora.Presets().LoadInitPreset();
    for (const fs::path& folder : {films, open.velmora.mFolders->userSamples}) fs::remove_all(folder);
    open.velmora.SendMidiMsgFromUI(iplug::IMidiMsg::NoteOn(60, 100));
    open.Play(0.23);
    Drop(film.string());
    EXPECT_TRUE(Until([&] { return !card.IsReading(); }));
    Click(card.Places().import);
    double quietest = 1;
    // Half a second of sound in small pieces: the lowest peak shows a gap that an overall peak
    // would hide.
    for (int i = 0; i < 50; ++i) quietest = std::min(quietest, open.Play(0.01).Peak());
    open.Window().Advance(0.05);
    // The cut was done before it could be cancelled, so this attempt proves nothing. Eventually is
    // given the false and tries again.
    if (card.IsHidden() || card.Message() != "Creating a cropped video copy...") return false;
    EXPECT_GT(quietest, 0.01) << "the held note sounds on";
    cancel();
    EXPECT_TRUE(card.IsHidden());
    // Real time for the worker beside the window. If it went on in spite of the cancel, its file
    // would appear now.
    std::this_thread::sleep_for(std::chrono::seconds(1));
    EXPECT_TRUE(Until([&] { return isEmpty(films); }));
    EXPECT_TRUE(isEmpty(open.velmora.mFolders->userSamples));
    return true;
  };
  EXPECT_TRUE(Eventually([&] { return isCancelled([&] { open.Window().Key(iplug::kVK_ESCAPE); }); }));
  EXPECT_TRUE(Eventually([&] { return isCancelled([&] { Click(card.Places().cancel); }); }));

  Drop(film.string());
  ASSERT_TRUE(Until([&] { return !card.IsReading(); }));
  const SampleView& view = card.View();  // some 3 seconds from the tenth on
  // The film has 25 pictures a second and 750 in all, so it lasts 30 seconds. The start goes just
  // past a third, 10 seconds, and the end to 13/30, 13 seconds. The 11 extra pixels leave out the
  // click at 10, so those at 11 and 12 remain.
  Pull(view.XOf(0), view.Plot().B - 3, view.Width() / 3 + 11);
  Pull(view.XOf(1), view.Plot().B - 3, -view.Width() * 17 / 30);
  Click(card.Places().import);
  ASSERT_TRUE(Until([&] { return open.velmora.Samples().HasSampleVideo(0); }));
  EXPECT_EQ(Plays(), "sliced_long.wav");
  const SampleSource& sample = open.velmora.Block(0).mSample;
  EXPECT_EQ(sample.videoPath, (films / "cropped_long.mp4").string());
  std::string error;
  const auto reader = VelmoraVideoMedia::CreateReader(sample.videoPath, error, 0, false);
  ASSERT_TRUE(reader) << error;
  const auto sound = open.velmora.Block(0).mSample.sampleBuffer.Newest();
  // Sound and film are written as two files, and they must last equally long to stay together.
  EXPECT_NEAR(reader->GetInfo().duration, sound->frameCount / sound->sampleRate, 0.05);
  // Each second there is a click, and a picture with a number that 25 divides.
  int clicks = 0;
  for (int i = 0; i < sound->frameCount; ++i) {
    if (std::fabs(sound->left[static_cast<size_t>(i)]) < 0.3f) continue;
    VelmoraVideoMedia::Frame picture;
    ASSERT_TRUE(reader->ReadFrame(i / sound->sampleRate, picture, error));
    // The distance to the nearest multiple of 25, with its sign: 49 gives 61 % 25 - 12 = -1, 50
    // gives 0 and 51 gives 1. One picture of rounding is allowed.
    EXPECT_LE(std::abs((NumberIn(picture) + 12) % 25 - 12), 1) << NumberIn(picture);
    ++clicks;
    // Jumps half a second ahead, so that one click isn't counted for each of its loud frames.
    i += static_cast<int>(sound->sampleRate / 2);
  }
  EXPECT_EQ(clicks, 2);
}

// The hand moves on before a picture is there; what it rests on counts.
TEST_F(SampleCards, TheFilmShowsWhereTheHandleRests) {
  Drop(FilmPath(kLongGroups).string());
  const auto& card = Find<SampleSlicerOverlay>();
  // The loop below reads the picture without a check, so the first one has to be there.
  ASSERT_TRUE(Until([&] { return !card.IsReading() && card.Film().picture; }));
  const SampleView& view = card.View();
  const float y = view.Plot().B - 3;
  open.Window().Press(view.XOf(0), y);
  // Goes forward, far forward and back, as a decoder has to jump for the last. Each time eleven
  // moves lead up to the place, starting 0.1 before it, and the last one lands on it.
  for (const float place : {0.3f, 0.8f, 0.1f}) {
    for (int i = -10; i <= 0; ++i)
      open.Window().MoveTo(view.XOf(0) + (place + 0.01f * static_cast<float>(i)) * view.Width(), y);
    // The film has 750 pictures, so 0.3 stands for picture 225, 0.8 for 600 and 0.1 for 75.
    const int picture = static_cast<int>(place * 750);
    EXPECT_TRUE(Until([&] { return std::abs(NumberIn(*card.Film().picture) - picture) <= 1; })) << place;
  }
  open.Window().Release();
}

// One long session over two blocks: a picture becomes the sample of block 0, a piece of a film
// that of block 1, whose loop is then changed. The test undoes and redoes all of it, stores the
// state and opens it in a second editor, where samples, film and picture settings must be the
// same.
TEST_F(SampleCards, ASittingWithPhotoFilmAndLoopComesBackAfterARestart) {
  Drop(MakePhoto().string());
  auto& pictures = Find<ImageSampleOverlay>();
  ASSERT_TRUE(Until([&] { return pictures.Shown().width > 0; }));
  // Looks the places up anew at each call, since the card may lay itself out differently once the
  // picture is turned.
  const auto spot = [&](PictureSpot which) { return pictures.Places().Of(which); };
  Click(spot(PictureSpot::kRotateLeft));
  ASSERT_TRUE(Until([&] { return pictures.Shown().turn != kUpright; }));
  Pull(spot(PictureSpot::kContrast).MidX(), spot(PictureSpot::kContrast).MidY(), 120);
  const IRECT high = spot(PictureSpot::kHighEnd);
  open.Window().Press(high.MidX(), high.MidY());
  open.Window().MoveTo(high.MidX(), high.MidY() + 150);
  open.Window().Release();
  // Copied before the import, to be compared with what the restored editor shows at the end.
  const ImageSampleParameters settings = pictures.Settings();
  Click(spot(PictureSpot::kPlay));
  EXPECT_TRUE(Until([&] { return open.velmora.IsPreviewPlaying(); }));
  Click(spot(PictureSpot::kImport));
  ASSERT_TRUE(Until([&] { return Plays() == "image_Evening.wav"; }));

  Drop(FilmPath(kLongGroups).string(), 1);
  const auto& slicer = Find<SampleSlicerOverlay>();
  ASSERT_TRUE(Until([&] { return !slicer.IsHidden() && !slicer.IsReading(); }));
  Pull(slicer.View().XOf(0), slicer.View().Plot().B - 3, slicer.View().Width() / 3);
  Pull(slicer.View().XOf(1), slicer.View().Plot().B - 3, -slicer.View().Width() / 2);
  Click(slicer.Places().import);
  ASSERT_TRUE(Until([&] { return slicer.IsHidden() && Plays(1) == "sliced_long.wav"; }));
  open.Window().Key(iplug::kVK_ESCAPE);  // the film's panel

  for (const int block : {0, 1}) EXPECT_GT(PlayKey(open.velmora, block), 0.01) << block;

  const int loop = BlockParamIndex(1, P::kSampleLoop), end = BlockParamIndex(1, P::kSampleLoopEnd);
  // Does what Set does, for a parameter of any block.
  const auto change = [&](int param, double value) {
    open.velmora.SendParameterValueFromUI(param, open.velmora.GetParam(param)->ToNormalized(value));
    open.velmora.SendParameterValueFromDelegate(param, value, false);
  };
  change(loop, 1);
  open.Window().Advance(0.1);
  OpenCard(1);
  open.Window().Advance(0.1);
  auto& editor = Find<SampleEditorOverlay>();
  ASSERT_FALSE(editor.IsHidden());
  open.velmora.OnReset();
  open.velmora.SendMidiMsgFromUI(iplug::IMidiMsg::NoteOn(60, 100));
  open.Play(0.23);
  ASSERT_TRUE(open.velmora.Block(1).GetPlayedLoop());
  // Kept as the value was after the import, so the checks don't depend on what the import sets it
  // to.
  const double before = open.Value(end);
  Pull(editor.View().XOf(before), editor.View().Plot().B - 3, -0.25f * editor.View().Width());
  open.Play(0.02);
  EXPECT_NEAR(open.Value(end), before - 0.25, 1e-2);
  EXPECT_NEAR(open.velmora.Block(1).GetPlayedLoop()->end, open.Value(end), 1e-3);
  open.Window().Key(iplug::kVK_ESCAPE);

  // Takes back the pull alone: the loop end returns and the cut sample stays.
  open.velmora.UndoParamChange();
  EXPECT_EQ(open.Value(end), before);
  EXPECT_EQ(Plays(1), "sliced_long.wav");
  while (open.velmora.CanUndo()) open.velmora.UndoParamChange();
  // Both names in one string, so a single comparison shows that neither block has a sample.
  EXPECT_EQ(Plays(0) + Plays(1), "");
  while (open.velmora.CanRedo()) open.velmora.RedoParamChange();
  EXPECT_EQ(Plays(0) + Plays(1), "image_Evening.wavsliced_long.wav");
  EXPECT_NEAR(open.Value(end), before - 0.25, 1e-2);

  iplug::IByteChunk sound;
  ASSERT_TRUE(open.velmora.SerializeState(sound));
  OpenVelmora again;
  // Gives the position behind the data it has read, so anything not above 0 is a failure.
  ASSERT_GT(again.velmora.UnserializeState(sound, 0), 0);
  for (const int block : {0, 1}) {
    const auto was = open.velmora.Block(block).mSample.sampleBuffer.Newest();
    const auto is = again.velmora.Block(block).mSample.sampleBuffer.Newest();
    ASSERT_TRUE(was && is);
    // Frame by frame, not just by name: the restored sound must be the very same samples.
    EXPECT_EQ(is->left, was->left);
  }
  EXPECT_EQ(again.Value(end), open.Value(end));
  EXPECT_TRUE(again.velmora.Samples().HasSampleVideo(1));
  for (const int block : {0, 1}) EXPECT_GT(PlayKey(again.velmora, block), 0.01) << block;
  // Opens the picture card for the finished sample again. This works from what the state has
  // stored, as the picture was never dropped on this editor.
  again.velmora.Samples().ReEditImageSample(0);
  for (int i = 0; i < again.Graphics().NControls(); ++i) {
    const auto* card = dynamic_cast<ImageSampleOverlay*>(again.Graphics().GetControl(i));
    if (!card) continue;
    EXPECT_FALSE(card->IsHidden());
    EXPECT_NEAR(card->Settings().contrast, settings.contrast, 1e-4);
    EXPECT_EQ(card->Settings().highNote, settings.highNote);
  }
}

// --- What happens meanwhile

TEST_F(SampleCards, UndoRestsWhileASampleIsMade) {
  const fs::path photo = MakePhoto();
  // The sound opens the slicer and the photo the picture card; the rule holds under both. Clearing
  // the history leaves the volume as the one step to take back.
  for (const std::string& file : {MakeSound("tone.wav"), photo.string()}) {
    open.velmora.ClearHistory();
    Set(P::kVolume, 10);
    Drop(file);
    // Arrows and shortcut go unheard while the card is open. After Escape the same arrow has to
    // work, so the step was held and not lost.
    for (const int arrow : {Tag::kUndo, Tag::kRedo})
      open.Window().Click(*open.Graphics().GetControlWithTag(arrow));
    open.Window().Key('Z', {.C = true});
    EXPECT_EQ(Value(P::kVolume), 10) << "nobody would see it go";
    open.Window().Key(iplug::kVK_ESCAPE);
    open.Window().Advance(0.05);
    open.Window().Click(*open.Graphics().GetControlWithTag(Tag::kUndo));
    EXPECT_NE(Value(P::kVolume), 10);
  }
}

// Three more files arrive while the slicer is still cutting the first. They have to wait and are
// then offered one after another in the order they came, each with a menu that asks for its block.
TEST_F(SampleCards, WhatComesMeanwhileWaitsForItsTurn) {
  const fs::path photo = MakePhoto();
  auto& slicer = Find<SampleSlicerOverlay>();
  auto& pictures = Find<ImageSampleOverlay>();
  Drop(FilmPath(kLongGroups).string());
  ASSERT_TRUE(Until([&] { return !slicer.IsReading(); }));
  Click(slicer.Places().import);
  for (const std::string& file : {FilmPath(kFilms[5]).string(), photo.string(), MakeSound("tone.wav")})
    ShareFile(file);
  open.Window().Click(*open.Graphics().GetControlWithTag(Tag::kEffects));  // the pedals cover it
  ASSERT_TRUE(slicer.IsWaiting());
  bool isAskedEarly = false;
  ASSERT_TRUE(Until([&] {
    // Looked at in every round of the wait, since a menu that came up and went again would be
    // missed by one look at the end.
    isAskedEarly |= open.Graphics().IsMenuOpen() && slicer.IsWaiting();
    return Plays() == "sliced_long.wav";
  }));
  EXPECT_FALSE(isAskedEarly);

  // Takes the file that is offered next into the given block and waits for its sample. An ASSERT
  // leaves just this function, not the test.
  const auto cut = [&](int block, const std::string& sample) {
    ASSERT_TRUE(Until([&] { return open.Graphics().IsMenuOpen(); }));
    open.Choose("OSC " + std::to_string(block + 1));
    ASSERT_TRUE(Until([&] { return !slicer.IsHidden() && !slicer.IsReading(); }));
    Click(slicer.Places().import);
    ASSERT_TRUE(Until([&] { return Plays(block) == sample; }));
  };
  cut(1, "sliced_" + FilmPath(kFilms[5]).stem().string() + ".wav");
  ASSERT_TRUE(Until([&] { return open.Graphics().IsMenuOpen(); }));
  open.Rest("Import \"Evening.svg\" To...");
  open.Choose("OSC 3");
  ASSERT_TRUE(Until([&] { return pictures.Shown().width > 0; }));
  // The sound is still waiting, and its menu must not come up over the open picture card.
  EXPECT_FALSE(open.Graphics().IsMenuOpen());
  Click(pictures.Places().Of(PictureSpot::kImport));
  ASSERT_TRUE(Until([&] { return Plays(2) == "image_Evening.wav"; }));
  cut(3, "sliced_tone.wav");
  EXPECT_EQ(Plays(), "sliced_long.wav");
}

// A reset would throw away a picture that has been worked on, so it asks first, and No keeps the
// card. When the same picture is dropped again and nothing is changed, there is nothing to lose
// and no question.
TEST_F(SampleCards, NoHalfMadeSampleGoesUnasked) {
  const fs::path photo = MakePhoto();
  Drop(photo.string());
  auto& pictures = Find<ImageSampleOverlay>();
  ASSERT_TRUE(Until([&] { return pictures.Shown().width > 0; }));
  const IControl& reset = *open.Graphics().GetControlWithTag(Tag::kReset);
  const IRECT contrast = pictures.Places().Of(PictureSpot::kContrast);
  Pull(contrast.MidX(), contrast.MidY(), 120);
  open.Window().Click(reset);
  ASSERT_TRUE(open.Graphics().IsDialogOpen());
  open.Graphics().AnswerDialog("No");
  EXPECT_FALSE(pictures.IsHidden());
  Click(pictures.Places().Of(PictureSpot::kCancel));
  Drop(photo.string());
  ASSERT_TRUE(Until([&] { return pictures.Shown().width > 0; }));
  open.Window().Click(reset);
  EXPECT_FALSE(open.Graphics().IsDialogOpen()) << "it was only looked at";
}

TEST_F(SampleCards, APictureThatIsWorkedOnAgainKeepsItsLoop) {
  Drop(MakePhoto().string());
  auto& pictures = Find<ImageSampleOverlay>();
  // Used for the first import and for the second after ReEditImageSample. The second time the
  // block already has a sample, so the wait in here can end early, and the test waits for the new
  // name as well.
  const auto import = [&] {
    ASSERT_TRUE(Until([&] { return pictures.Shown().width > 0; }));
    Click(pictures.Places().Of(PictureSpot::kImport));
    ASSERT_TRUE(Until([&] { return pictures.IsHidden() && !Plays().empty(); }));
  };
  import();
  Set(P::kSampleLoop, 1);
  Set(P::kSampleLoopStart, 0.25);
  const std::string first = Plays();
  open.velmora.Samples().ReEditImageSample(0);
  import();
  ASSERT_TRUE(Until([&] { return Plays() != first; }));
  EXPECT_EQ(Value(P::kSampleLoop), 1);
  EXPECT_EQ(Value(P::kSampleLoopStart), 0.25);
}

// Whatever comes in the middle of whatever: it ends cleanly, and each file that is there plays.
TEST_F(SampleCards, ARandomHandLeavesWholeFilesAndAQuietWindow) {
  const std::vector<std::string> sounds{MakeSound("a.wav"), MakeSound("b.wav", 3000),
                                        FilmPath(kFilms[5]).string(), MakeSound("c.wav", 200000)};
  // A fixed seed gives the same run of choices each time, though the workers beside the window may
  // still finish at other moments.
  Random random(7);
  const auto any = [&](int count) { return random.Below(count); };
  open.velmora.OnReset();
  bool isDown = false;
  for (int step = 0; step < 700; ++step) {
    const auto x = static_cast<float>(random.Uniform(0, 1740)),
               y = static_cast<float>(random.Uniform(130, 1020));
    const IMouseMod mod{.L = true, .S = any(4) == 0, .C = any(6) == 0};
    // Nine cases have one chance in sixteen each. The other seven sixteenths go to the pointer,
    // which makes presses and drags the most frequent action.
    switch (any(16)) {
      case 0:
        // Not while the slicer is open, as its card covers the pencil.
        if (Find<SampleSlicerOverlay>().IsHidden()) OpenCard();
        break;
      case 1:
        Drop(sounds[static_cast<size_t>(any(4))], any(2));
        break;
      case 2:
        open.Window().Key(iplug::kVK_ESCAPE);
        break;
      case 3:
        if (any(2)) {
          open.velmora.UndoParamChange();
        } else {
          open.velmora.RedoParamChange();
        }
        break;
      case 4:
        Set(any(2) ? P::kSampleLoop : P::kSampleReverse, any(2));
        Set(P::kSampleZeroSnap, any(2));
        break;
      case 5:
        open.velmora.Samples().LoadSampleFile(any(2), sounds[static_cast<size_t>(any(2))]);
        break;
      case 6:
        open.Window().Wheel(x, y, any(2) ? 1.f : -1.f, mod);
        break;
      case 7: {
        const auto& slicer = Find<SampleSlicerOverlay>();
        const IRECT button = any(2) ? slicer.Places().import : slicer.Places().play;
        // A click would come in the middle of a drag if the button were already down.
        if (!slicer.IsHidden() && !isDown) open.Window().Click(button.MidX(), button.MidY());
        break;
      }
      case 8:
        open.velmora.SendMidiMsgFromUI(any(2) ? iplug::IMidiMsg::NoteOn(60, 100)
                                              : iplug::IMidiMsg::NoteOff(60));
        break;
      default:
        if (isDown) {
          open.Window().MoveTo(x, y, mod);
          if (any(3) == 0) open.Window().Release();
          isDown = any(3) != 0;
          // A press is made just while one of the two cards is open, so the hand works on them and
          // not on the rest of the editor.
          if (!isDown) open.Window().Release();
        } else if (!Find<SampleEditorOverlay>().IsHidden() || !Find<SampleSlicerOverlay>().IsHidden()) {
          open.Window().Press(x, y, mod);
          isDown = true;
        }
    }
    open.Play(0.01);
    open.velmora.OnIdle();
    // The window moves on in about one step of three, while sound and idle work do so in each.
    // Their order against each other therefore varies.
    if (any(3) == 0) open.Window().Advance(0.017);
  }
  open.Window().Release();
  for (int i = 0; i < 3; ++i) open.Window().Key(iplug::kVK_ESCAPE);
  EXPECT_TRUE(Find<SampleEditorOverlay>().IsHidden() && Find<SampleSlicerOverlay>().IsHidden());
  EXPECT_FALSE(open.velmora.IsPreviewPlaying());
  // A file that is still being written ends in .part. The check below must wait until there are
  // none, or it could meet a cut in progress.
  const auto isWhole = [&] {  // nothing is written any more
    fs::recursive_directory_iterator files(open.velmora.mFolders->root);
    return std::none_of(begin(files), end(files),
                        [](const fs::directory_entry& file) { return file.path().extension() == ".part"; });
  };
  EXPECT_TRUE(Until(isWhole));
  // Covers sources, cut samples and imported films alike: whatever bears a finished name has to
  // load.
  for (const auto& file : fs::recursive_directory_iterator(open.velmora.mFolders->root)) {
    const std::string name = file.path().filename().string();
    if (name.ends_with(".wav") || name.ends_with(".mp4")) {
      EXPECT_TRUE(LoadSampleBuffer(file.path(), KeepChannels::Mean)) << name;
    }
  }
  // After all this the history must still take one step and give back exactly that one.
  open.velmora.ClearHistory();
  Set(P::kVolume, 10);
  EXPECT_TRUE(open.velmora.UndoParamChange());
  EXPECT_FALSE(open.velmora.CanUndo());
}

}  // namespace
}  // namespace editor
