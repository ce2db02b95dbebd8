/*
 * Drives the film panel in an open editor window, from dropping a film to reading the file of a
 * recorded take. The fixture owns the window and keeps a reference to the panel in it. Time passes
 * when a test asks for it: Play() runs the audio, the idle work and the window together, while
 * Advance() moves the window alone. What is loaded or written meanwhile is awaited with Comes()
 * before it is checked.
 */
#include <gtest/gtest.h>

#include "blocks/waves/wave_menu.h"
#include "editor/films/video_sample_overlay.h"
#include "editor/open_window.h"
#include "editor/samples/sample_slicer_overlay.h"
#include "instrument/core/state/data_folders.h"
#include "instrument/core/state/sound_details.h"
#include "instrument/media/film_files.cpp"  // this room has no other films
#include "instrument/synth/velmora_dsp.h"

namespace editor {
namespace {

// Gives the first control of that type in the window's order, so several of one type can't be told
// apart here. It throws instead of returning null, which ends the test at once.
template <class T>
T& Find(iplug::igraphics::IGraphics& g) {
  for (int i = 0; i < g.NControls(); ++i)
    if (auto* control = dynamic_cast<T*>(g.GetControl(i))) return *control;
  throw std::runtime_error("there is no such control");
}

class FilmCard : public testing::Test {
 protected:
  FilmCard() { open.Window().Advance(0.1); }
  bool Comes(const std::function<bool()>& holds) { return open.Until(holds); }
  // Goes the way of a user: drop the film on the waveform display, wait until the slicer has read
  // it, press import and wait for the panel. False if the slicer or the panel fails to come.
  bool Drop(const TestFilm& film) {  // on the first block
    const auto display = Find<blocks::WaveformMenu>(open.Graphics()).GetRECT();
    open.Graphics().OnDrop({FilmPath(film).string()}, display.MidX(), display.MidY());
    const auto& slicer = Find<SampleSlicerOverlay>(open.Graphics());
    if (!Comes([&] { return !slicer.IsHidden() && !slicer.IsReading(); })) return false;
    open.Window().Click(slicer.Places().import.MidX(), slicer.Places().import.MidY());
    return Comes([this] { return !panel.IsHidden(); });
  }
  void Play(double seconds) {
    // One sixtieth of a second of sound goes with one window frame: at 48000 that is 800 samples
    // for each of four channels, two in and two out, in one buffer of 3200.
    const int frames = static_cast<int>(open.velmora.SampleRate() / 60);
    std::vector<double> samples(static_cast<size_t>(4 * frames));
    double* in[] = {&samples[0], &samples[frames]};
    double* out[] = {&samples[2 * frames], &samples[3 * frames]};
    for (int i = 0; i < std::lround(60 * seconds); ++i) {
      open.velmora.AppProcess(in, out, frames);
      open.velmora.OnIdle();
      open.Window().Advance(1. / 60);
    }
  }
  void PlayNote(int note, double seconds, double pause) {
    open.velmora.SendMidiMsgFromUI(iplug::IMidiMsg::NoteOn(note, 100));
    Play(seconds);
    open.velmora.SendMidiMsgFromUI(iplug::IMidiMsg::NoteOff(note));
    Play(pause);
  }

  OpenVelmora open;
  // Declared after the window, since it is found among the controls of that window.
  VideoSampleOverlay& panel = Find<VideoSampleOverlay>(open.Graphics());
};

TEST_F(FilmCard, ATakeShowsWhatWasPlayedPausesIncluded) {
  ASSERT_TRUE(Drop(kLongGroups));
  const auto box = panel.GetRECT();
  const auto click = [&] { open.Window().Click(box.R - 98, box.T + 19); };
  click();  // "EXPORT"
  EXPECT_EQ(panel.RecordedBlock(), 0);
  PlayNote(60, 1, 1);
  PlayNote(72, 1, 1);
  click();  // "STOP"
  ASSERT_TRUE(Comes([this] { return open.Graphics().IsDialogOpen(); }));
  const std::string target = std::string(std::getenv("VELMORA_DATA_ROOT")) + "/take.mp4";
  open.Graphics().AnswerDialog(target);
  ASSERT_TRUE(Comes([&] { return std::filesystem::exists(target); }));

  std::string error;
  const auto reader = VelmoraVideoMedia::CreateReader(target, error, 0, false);
  ASSERT_TRUE(reader) << error;
  EXPECT_NEAR(reader->GetInfo().audioDuration, 4, 0.001);
  VelmoraVideoMedia::Frame frame;
  // Under note 60 the film runs at 25 pictures a second, so 0.5 s shows about 12. Note 72 starts
  // at 2 s and is an octave up, twice as fast: 2.5 s shows 25. The pause, at 1.9 s, shows picture
  // 0.
  const std::pair<double, int> seen[] = {{0.1, 2}, {0.5, 12}, {0.9, 22}, {1.9, 0},
                                         {2.1, 5}, {2.5, 25}, {2.9, 45}};
  for (const auto& [seconds, number] : seen) {
    ASSERT_TRUE(reader->ReadFrame(seconds, frame, error)) << error;
    EXPECT_NEAR(NumberIn(frame), number, 1.1) << seconds;
  }
}

// Leaving the menu leaves the panel as it was.
TEST_F(FilmCard, ShowsTheFilmOfASampleThatIsTried) {
  const auto folder = open.velmora.mFolders->userSamples;
  std::filesystem::create_directories(folder);
  std::filesystem::copy_file(FilmPath(kFilms[5]), folder / "tried.mp4");
  // The first round starts with the panel closed, the second with another film open in it; leaving
  // the menu has to bring back either state.
  for (const bool wasOpen : {false, true}) {
    ASSERT_TRUE(!wasOpen || Drop(kLongGroups));
    open.Window().Advance(0.1);
    open.Window().Click(Find<blocks::WaveformMenu>(open.Graphics()));
    open.Window().Advance(0.1);
    open.Rest("User Samples");
    open.Rest("[V] tried.mp4");
    const auto tries = [this] { return open.velmora.Block(0).mSample.videoPath.ends_with("tried.mp4"); };
    EXPECT_TRUE(Comes([&] { return tries() && panel.ShownBlock() == 0; }));
    while (open.Graphics().IsMenuOpen()) open.Window().Key(iplug::kVK_ESCAPE);
    open.Window().Advance(0.1);
    EXPECT_FALSE(tries());
    EXPECT_EQ(panel.IsHidden(), !wasOpen);
  }
}

TEST_F(FilmCard, ShowsAFilmThatABlockGetsAndTheVideoSynth) {
  EXPECT_TRUE(panel.IsHidden());
  ASSERT_TRUE(Drop(kFilms[5]));
  EXPECT_EQ(panel.ShownBlock(), 0);

  const auto box = panel.GetRECT();
  open.Window().Click(box.L + 40, box.B - 17);  // "All OSC"
  EXPECT_FALSE(panel.IsHidden());
  EXPECT_EQ(panel.ShownBlock(), -1);
  open.Window().Key(iplug::kVK_ESCAPE);
  EXPECT_TRUE(panel.IsHidden());
  open.Window().Advance(0.1);
  open.Window().Click(*open.Graphics().GetControlWithTag(Tag::kVideoSynth));  // "V.SYNTH"
  EXPECT_FALSE(panel.IsHidden());
}

TEST_F(FilmCard, FilmsOfSongsHaveTheShapeOfTheVideoSynthThatWasSpread) {
  open.Window().Click(*open.Graphics().GetControlWithTag(Tag::kVideoSynth));
  open.Window().Advance(0.1);
  EXPECT_EQ(panel.SynthShape(), 0) << "small";
  panel.SetExpanded(true);
  open.Window().Advance(0.1);
  // Taken while the panel is spread; the same shape must still be given after the panel has
  // closed.
  const double shape = panel.SynthShape();
  EXPECT_GT(shape, 1);
  open.Window().Key(iplug::kVK_ESCAPE);  // the song is opened
  ASSERT_TRUE(panel.IsHidden());
  open.Window().Advance(0.1);
  EXPECT_EQ(panel.SynthShape(), shape);
}

TEST_F(FilmCard, ATraceIsPulledToAnotherSpeed) {
  open.Window().Click(*open.Graphics().GetControlWithTag(Tag::kVideoSynth));
  const auto speed = [this] { return open.velmora.mDetails->videoSpeeds[0]; };
  const auto box = panel.GetRECT();
  open.Window().Press(box.MidX(), box.MidY());
  // The pull goes up in small steps, yet it has to be a single undo step: one undo leads from 2
  // straight back to 1.
  for (int way = 10; way <= 80; way += 10)
    open.Window().MoveTo(box.MidX(), box.MidY() - static_cast<float>(way));
  open.Window().MoveTo(box.MidX(), box.MidY() - 87);
  open.Window().Release();
  EXPECT_NEAR(speed(), 2, 0.02);
  open.velmora.UndoParamChange();
  EXPECT_EQ(speed(), 1) << "one step";
  open.velmora.RedoParamChange();
  EXPECT_NEAR(speed(), 2, 0.02);
  open.Window().Advance(1);
  for (int press = 0; press < 2; ++press) open.Window().Click(box.MidX(), box.MidY());
  EXPECT_EQ(speed(), 1);
}

}  // namespace
}  // namespace editor
