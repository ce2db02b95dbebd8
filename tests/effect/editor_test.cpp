/*
 * Opens the plug-in's editor on a virtual X server, moves a pointer and presses keys there, and
 * reads the results from parameter values, messages to the host, saved state and screenshots. Each
 * test begins with Open, which also finds the scale that turns window units into pixels. The loop
 * has to run after an input before its effect can be seen, so the helpers run it themselves. Pull
 * leaves the button down, so that a test can look, close or open something in the middle of a
 * drag, and the test lets go on its own.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <fstream>

#include "tests/open_effect/data_folder.h"
#include "tests/vst3_host/host.h"
#include "tests/x_server/x_server_test.h"

// The effect's window as a host opens it, played by a real pointer.
namespace {

constexpr int kMasterVolume = 2200, kMacro = 2203;
constexpr unsigned long kSpace = ' ', kReturn = 0xff0d, kEscape = 0xff1b;

// For the folder of open descriptors the iterator's own one is counted too. That is the same in
// each call, so two counts can still be compared.
int CountFiles(const char* folder) {
  const std::filesystem::directory_iterator files(folder);
  return static_cast<int>(std::distance(begin(files), end(files)));
}

// The second number in statm is the resident size in pages, taken here as 4096 bytes each: 25000
// pages give 102.4.
double MegaBytes() {
  std::ifstream statm("/proc/self/statm");
  double all = 0, resident = 0;
  statm >> all >> resident;
  return resident * 4096 / 1e6;
}

class EffectEditor : public XServerTest {
 protected:
  void SetUp() override { ASSERT_TRUE(x->IsUp()) << "Xvfb did not start"; }
  void Open() {
    // The new editor is built before the pointer lets go of an old one, so a test that opens again
    // has to close the first beforehand.
    editor = std::make_unique<host::Editor>(plug, loop);
    ASSERT_TRUE(editor->IsOpen());
    // The layout is 1740 units wide. In a window of 1305 pixels the scale is 0.75, and a knob at
    // 380 is met at pixel 285.
    scale = editor->size.right / 1740.0;
    x->UseWindow(editor->Window());
    x->FocusWindow(true);
    loop.Run(30);
  }
  // In units of the window, as a first start lays it out.
  void MoveTo(double left, double top) {
    x->MovePointer(static_cast<int>(std::lround(left * scale)), static_cast<int>(std::lround(top * scale)));
    loop.Run(20);
  }
  // The way is split into four moves, so that the window sees a drag and not one leap: from 61 by
  // 60 the pointer stops at 76, 91, 106 and 121.
  void Pull(double left, double top, double dX, double dY) {
    MoveTo(left, top);
    x->Button(1, true);
    for (int i = 1; i <= 4; ++i) MoveTo(left + dX * i / 4, top + dY * i / 4);
  }
  void Click(double left, double top) {
    MoveTo(left, top);
    x->Button(1, true);
    x->Button(1, false);
    loop.Run(40);
  }
  void Press(unsigned long key) {
    x->Key(key, true);
    x->Key(key, false);
    loop.Run(40);
  }
  double Bottom() const { return editor->size.bottom / scale; }

  // The order of these members matters. The data folder is there before the module is loaded, and
  // the editor goes before the instance and the loop that it was given.
  DataFolder data;
  host::Loop loop;
  host::Module module{PLUGINS "/VelmoraFX.vst3"};
  host::Instance plug{module};
  std::unique_ptr<host::Editor> editor;
  double scale = 1;
};

TEST_F(EffectEditor, OpensWholeAndReadableAndTurnsTheVolume) {
  Open();
  EXPECT_LE(editor->size.right, XServer::kWidth);
  EXPECT_LE(editor->size.bottom, XServer::kHeight);
  EXPECT_GT(editor->size.right, 900);
  Pull(72, 61, 0, 60);
  EXPECT_TRUE(loop.RunUntil([&] { return plug.Get(kMasterVolume) < 0.45; }));
  x->Button(1, false);
  loop.Run(50);
  // Taken only after the release has been handled, or the closing "end" would be missing.
  const auto said = plug.handler.Take();
  EXPECT_EQ(said.front(), "begin 2200");
  EXPECT_EQ(said.back(), "end 2200");
}

// A musician's first minutes, while the track plays.
TEST_F(EffectEditor, OneSittingFromTheTrayToTheSavedProject) {
  constexpr int kPhaserMix = 2238, kDelayFeedback = 2255, kDelayMix = 2256;
  Open();
  // Centres a height of 500 between the header, 130 high, and the lower edge. With a bottom at
  // 1000, top is 315 and tray is 960.
  const double top = 130 + (Bottom() - 130 - 500) / 2, tray = Bottom() - 40;
  plug.Start();
  plug.Set(kDelayMix, 0.4);
  int frame = 0;
  // The frame number lives outside, so the sine runs on from call to call without a jump of its
  // own. A period is about 126 frames, so each stretch of 480 holds more than three peaks, and a
  // low maximum means a gap in the sound. Fewer than 480 frames give 1.
  const auto play = [&](int frames, double loudness = 0.3) {  // the softest hundredth of a second
    host::Sound sound(static_cast<size_t>(frames));
    for (float& sample : sound.left) sample = static_cast<float>(loudness * std::sin(0.05 * frame++));
    sound.right = sound.left;
    sound = plug.Play(sound, 256);
    double least = 1;
    for (int i = 0; i + 480 <= frames; i += 480) {
      const auto begin = sound.left.begin() + i;
      least = std::min<double>(least, *std::max_element(begin, begin + 480));
    }
    return least;
  };
  play(48000);
  const auto let = [&] {
    x->Button(1, false);
    loop.Run(400);
  };

  Pull(622, tray, 610, 600 - tray);  // the phaser, to the line behind the delay
  EXPECT_GT(play(9600), 0.1);
  // Empties the list after the drag, so that what is taken next comes from letting go alone.
  plug.handler.Take();
  let();
  EXPECT_EQ(plug.handler.Take(), std::vector<std::string>{"dirty"});  // or the host closes without asking
  EXPECT_GT(play(9600), 0.1);
  Pull(1294, top + 227, 0, -150);
  let();
  EXPECT_GT(plug.Get(kPhaserMix), 0.2);
  EXPECT_GT(play(9600), 0.05);

  // The way down is the difference of both heights, so the drag ends at top + 227, the row in
  // which the phaser's knob was turned.
  Pull(407, 104, 529, top + 227 - 104);  // the macro's "L", to "Fdbk"
  let();
  // A low feedback makes the echoes before the macro's turn faint, and leaves room for the link to
  // raise them.
  plug.Set(kDelayFeedback, 0.1);
  const auto echoes = [&] {  // a second and a half after the last sound
    play(48000);
    play(72000, 0);
    return play(12000, 0);
  };
  const double before = echoes();
  Pull(380, 61, 0, -100);
  let();
  EXPECT_GT(plug.Get(kMacro), 0.6);
  EXPECT_GT(echoes(), 5 * before);

  Click(1133, 73);  // "SAVE AS"
  for (const unsigned long key : {'d', 'u', 'b'}) Press(key);
  Press(kReturn);
  EXPECT_TRUE(std::filesystem::exists(data.Path() / "VelmoraFX/presets/user presets/dub.fxp"));

  // Both pictures are taken with the pointer in the same place outside the window. The header's
  // rows are cut off: at a scale of 0.75, 97.5 is rounded up to 98 whole rows, each as long as the
  // window is wide.
  const auto board = [&] {
    MoveTo(60, Bottom() + 20);  // beside the window
    loop.Run(400);
    std::vector<uint32_t> picture = x->Screenshot(editor->size.right, editor->size.bottom);
    const auto header = static_cast<ptrdiff_t>(editor->size.right * std::ceil(130 * scale));
    return std::vector(picture.begin() + header, picture.end());
  };
  const auto seen = board();
  const host::Bytes saved = plug.Save();
  editor->Close();
  host::Instance again(module);
  ASSERT_TRUE(again.Load(saved));
  // Loading and saving again has to give the same bytes, so nothing may be lost or rounded anew on
  // the way.
  EXPECT_EQ(again.Save(), saved);
  editor = std::make_unique<host::Editor>(again, loop);
  x->UseWindow(editor->Window());
  const std::vector<uint32_t> now = board();
  ASSERT_EQ(now.size(), seen.size());
  int others = 0;  // the scale was kept with six digits
  for (size_t i = 0; i < now.size(); ++i) others += now[i] != seen[i];
  EXPECT_LT(others, 500);
}

TEST_F(EffectEditor, KeysAreTheHostsUntilANameIsTyped) {
  Open();
  MoveTo(600, 400);
  // Asked once beforehand, so that the next count holds the space alone.
  editor->CountKeys();
  Press(kSpace);
  EXPECT_EQ(editor->CountKeys(), 1);
  Click(380, 22);  // the first macro's name
  // The keys go to whoever has the focus, so typing has to wait until the name's field has taken
  // it from the editor.
  ASSERT_TRUE(loop.RunUntil([&] { return x->Focused() != editor->Window(); }));
  for (const unsigned long key : {'a', ' ', 'b'}) Press(key);
  Press(kReturn);
  EXPECT_EQ(editor->CountKeys(), 0);
  EXPECT_TRUE(loop.RunUntil([&] { return x->Focused() == editor->Window(); }));
  const host::Bytes saved = plug.Save();
  const std::string name = "a b";
  // The name is looked for as plain bytes anywhere in the state, its space included, which shows
  // that the space reached the field and not the host.
  EXPECT_NE(std::search(saved.begin(), saved.end(), name.begin(), name.end()), saved.end());
  Click(1590, 60);  // the logo: a card
  ASSERT_TRUE(loop.RunUntil([&] { return x->Focused() != editor->Window(); }));
  Press(kEscape);
  EXPECT_TRUE(loop.RunUntil([&] { return x->Focused() == editor->Window(); }));
}

TEST_F(EffectEditor, MayBeClosedWithAnythingInTheHand) {
  const std::function<void()> kHands[] = {
      [&] { Pull(380, 61, 0, -40); },                 // a knob
      [&] { Pull(1730, Bottom() - 8, -100, -100); },  // the corner
      [&] { Pull(400, 300, 300, 60); },               // a pedal
      [&] { Pull(380, 116, 20, 300); },               // a link
      [&] { Click(1130, 30); },                       // a menu
      [&] { Click(1266, 73); },                       // a dialog
      [&] { Click(463, 22), Press('x'); },            // a name, half typed
  };
  constexpr int kRounds = 35;
  int threads = 0, files = 0;
  [[maybe_unused]] double memory = 0;
  for (int i = 0; i < kRounds; ++i) {
    Open();
    // Seven hands take turns for 35 rounds, five rounds each. Only the first one turns a
    // parameter, so only its rounds may send edits or change the saved state.
    const bool turns = i % std::size(kHands) == 0;
    const host::Bytes before = plug.Save();
    kHands[i % std::size(kHands)]();
    editor->Close();
    // The button is let go after the window has closed, so the end of the knob's edit can't come
    // from a release that the window saw. It also has to be up before the next round presses it.
    x->Button(1, false);
    const auto said = plug.handler.Take();
    const auto count = [&](const char* word) {
      return std::count_if(said.begin(), said.end(),
                           [&](const std::string& s) { return s.starts_with(word); });
    };
    EXPECT_EQ(count("begin"), count("end")) << i;
    EXPECT_EQ(count("begin") > 0, turns) << i;
    if (!turns) {
      EXPECT_EQ(plug.Save(), before) << i;
    }
    // By the tenth round each hand has been used at least once, so what is set up on first use is
    // already part of these numbers.
    if (i == 9) {
      threads = CountFiles("/proc/self/task");
      files = CountFiles("/proc/self/fd");
      memory = MegaBytes();
    }
  }
  EXPECT_EQ(CountFiles("/proc/self/task"), threads);
  EXPECT_EQ(CountFiles("/proc/self/fd"), files);
#ifndef __SANITIZE_ADDRESS__  // it keeps what was freed
  // There are 25 rounds after the first measure, so each may keep about 0.16 megabytes on average.
  EXPECT_LT(MegaBytes(), memory + 4);
#endif
}

TEST_F(EffectEditor, ADragGoesOnWhileAnotherInstanceOpensAndCloses) {
  Open();
  Pull(380, 61, 0, -20);
  const double before = plug.Get(kMacro);
  host::Instance other(module);
  // Each second editor is destroyed at the end of its round, while the first one's button is still
  // down in the same loop.
  for (int i = 0; i < 3; ++i) {
    host::Editor second(other, loop);
    ASSERT_TRUE(second.IsOpen());
    loop.Run(30);
  }
  // The pull ended at 41, so this goes another 31 units up and has to raise the macro further.
  MoveTo(380, 10);
  EXPECT_TRUE(loop.RunUntil([&] { return plug.Get(kMacro) > before; }));
  x->Button(1, false);
  loop.Run(30);
  EXPECT_EQ(plug.handler.Take().back(), "end 2203");
}

TEST_F(EffectEditor, WhateverSizeTheHostGivesThePictureFillsIt) {
  Open();
  // The very last pixel, at the lower right. If it has the colour seen at the start, the picture
  // reaches the corner.
  const auto corner = [&] { return x->Screenshot(editor->size.right, editor->size.bottom).back(); };
  const uint32_t ridge = corner();
  // A host may give less than it was asked for; here it is 61 pixels narrower and 30 lower.
  editor->gives = [](v3_view_rect wanted) {
    wanted.right -= 61;
    wanted.bottom -= 30;
    return wanted;
  };
  Pull(1730, Bottom() - 8, -300, -200);
  x->Button(1, false);
  EXPECT_TRUE(loop.RunUntil([&] { return editor->size.right < 1000 && corner() == ridge; }));
  editor->gives = nullptr;
  editor->answersLate = true;
  // The scale is still that of the first size, so the corner's place is worked out from the
  // present width instead of 1730.
  Pull(editor->size.right / scale - 10, Bottom() - 8, 100, 50);
  x->Button(1, false);
  loop.Run(100);
  editor->Answer();
  EXPECT_TRUE(loop.RunUntil([&] { return corner() == ridge; }));
  // Now the host refuses, and neither the width nor the corner may change.
  editor->answersLate = editor->allowsSizes = false;
  const int width = editor->size.right;
  Pull(width / scale - 10, Bottom() - 8, -200, -100);
  x->Button(1, false);
  loop.Run(100);
  EXPECT_EQ(editor->size.right, width);
  EXPECT_EQ(corner(), ridge);
}

TEST_F(EffectEditor, GetsSmallerInAWindowThatKeepsItsLeastSize) {
  Open();
  editor->least = editor->size;
  const auto pull = [&](double dX, double dY) {
    Pull(editor->size.right / scale - 10, Bottom() - 8, dX, dY);
    x->Button(1, false);
    loop.Run(30);  // it asks
    // The host lays its window out again and again, and the size is judged only after the fifth
    // time, so a smaller one has to last.
    for (int i = 0; i < 5; ++i) {
      editor->LayOut();
      loop.Run(30);
    }
  };
  // Smaller, larger and smaller again, with half as much in height. For the pull outwards it is
  // enough that neither side shrinks.
  for (const double pulls : {-200, 100, -100}) {
    const v3_view_rect last = editor->size;
    pull(pulls, pulls / 2);
    EXPECT_EQ(editor->size.right < last.right, pulls < 0) << pulls;
    EXPECT_EQ(editor->size.bottom < last.bottom, pulls < 0) << pulls;
  }
}

}  // namespace
