#include <gtest/gtest.h>

#include <chrono>
#include <thread>

#include "blocks/waves/wave_menu.h"
#include "editor/films/video_sample_overlay.h"
#include "editor/open_window.h"
#include "editor/samples/sample_slicer_overlay.h"
#include "instrument/media/film_files.cpp"  // this room has no other films

namespace editor {
namespace {

template <class T>
T& Find(iplug::igraphics::IGraphics& g) {
  for (int i = 0; i < g.NControls(); ++i)
    if (auto* control = dynamic_cast<T*>(g.GetControl(i))) return *control;
  throw std::runtime_error("there is no such control");
}

TEST(FilmCard, ShowsAFilmThatABlockGetsAndTheVideoSynth) {
  const std::string film = FilmPath(kFilms[5]).string();
  OpenVelmora open;
  open.Window().Advance(0.1);
  auto& panel = Find<VideoSampleOverlay>(open.Graphics());
  EXPECT_TRUE(panel.IsHidden());

  const auto display = Find<blocks::WaveformMenu>(open.Graphics()).GetRECT();
  open.Graphics().OnDrop({film}, display.MidX(), display.MidY());
  auto& slicer = Find<SampleSlicerOverlay>(open.Graphics());
  while (slicer.IsReading()) open.Window().Advance(0.02);
  open.Window().Advance(0.02);
  open.Window().Click(slicer.Places().import.MidX(), slicer.Places().import.MidY());
  for (int i = 0; i < 2000 && panel.IsHidden(); ++i) {
    open.velmora.OnIdle();
    open.Window().Advance(0.02);
    std::this_thread::sleep_for(std::chrono::milliseconds(5));
  }
  ASSERT_FALSE(panel.IsHidden());
  EXPECT_EQ(panel.ShownBlock(), 0);

  const auto box = panel.GetRECT();
  open.Window().Click(box.L + 40, box.B - 17);  // "All OSC"
  EXPECT_FALSE(panel.IsHidden());
  EXPECT_EQ(panel.ShownBlock(), -1);
  open.Window().Key(iplug::kVK_ESCAPE);
  EXPECT_TRUE(panel.IsHidden());
  open.Window().Advance(0.1);
  open.Window().Click(*open.Graphics().GetControlWithTag(9957));  // "V.SYNTH"
  EXPECT_FALSE(panel.IsHidden());
}

}  // namespace
}  // namespace editor
