/*
 * Brings files and links from outside into the window and checks where they end: in a block's
 * sample, the sequencer, the picture card, a menu that asks or a dialog that refuses. The fixture
 * writes its files to a folder beside the instrument's data folder, drops them at a point and
 * waits with Until, because the work is done by others meanwhile. WriteLoop also makes that folder
 * and sets mFolder, so tests with files of their own call it first. One test needs no window and
 * reads link files directly.
 */
#include <gtest/gtest.h>

#include <fstream>

#include "editor/open_window.h"
#include "editor/samples/sample_slicer_overlay.h"
#include "editor/shared_files.h"
#include "editor/velmora/outside_files.h"
#include "framework/graphics/control.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/core/state/loaded_sample.h"
#include "instrument/core/state/sample_desk.h"
#include "instrument/numbers/param_ids.h"
#include "instrument/sequencer/project.h"
#include "support/news/web_server.h"
#include "support/wav_writer.h"

namespace editor {
namespace {

using namespace iplug::igraphics;

class OutsideFiles : public ::testing::Test {
 protected:
  // Writes 4800 equal samples, a tenth of a second at 48000. The path climbs out of the data root
  // with ".." and carries the process id, so the file lies outside the instrument's own data and
  // runs side by side don't share it.
  std::string WriteLoop(const char* name, float level = 0.5f) {
    const std::vector<float> samples(4800, level);
    const std::filesystem::path path = std::filesystem::path(std::getenv("VELMORA_DATA_ROOT")) / ".." /
                                       ("outside-" + std::to_string(getpid())) / name;
    std::filesystem::create_directories(path.parent_path());
    mFolder = path.parent_path();
    WriteWav(path, WavFormat::Pcm16, 1, 48000, samples.data(), samples.size());
    return path.lexically_normal().string();
  }
  // Runs before the members go, so the files vanish while the instrument still lives.
  ~OutsideFiles() override { std::filesystem::remove_all(mFolder); }

  // Finds the display by the parameter it controls, not by its place among the controls. An empty
  // box comes back when there is none.
  IRECT DisplayOf(int block) {
    for (int i = 0; i < open.Graphics().NControls(); ++i) {
      const IControl& control = *open.Graphics().GetControl(i);
      if (control.IsWaveformMenu() && control.GetParamIdx() == BlockParamIndex(block, BlockParam::kWaveform))
        return control.GetRECT();
    }
    return {};
  }
  void Drop(const std::string& path, float x, float y) { open.Graphics().OnDrop({path}, x, y); }
  std::string SampleOf(int block) { return open.velmora.Samples().GetSample(block).source.samplePath; }
  // Files are read and copied by workers.
  bool Until(const std::function<bool()>& holds) { return open.Until(holds); }

  // In the slicer that opens.
  void TakeAll() {
    // Waits until the slicer is shown and has read the file, since a click on its import button
    // before that would come too early.
    for (int i = 0; i < open.Graphics().NControls(); ++i) {
      auto* slicer = dynamic_cast<SampleSlicerOverlay*>(open.Graphics().GetControl(i));
      if (!slicer) continue;
      EXPECT_TRUE(Until([&] { return !slicer->IsHidden() && !slicer->IsReading(); }));
      open.Window().Click(slicer->Places().import.MidX(), slicer->Places().import.MidY());
    }
  }

  std::filesystem::path mFolder;
  OpenVelmora open;
};

TEST_F(OutsideFiles, ALoopDroppedOnAnOscillatorOutlivesItsFile) {
  const IRECT display = DisplayOf(1);
  const std::string loop = WriteLoop("Loop.wav");
  Drop(loop, display.MidX(), display.MidY());
  TakeAll();
  ASSERT_TRUE(Until([&] { return !SampleOf(1).empty(); }));
  EXPECT_EQ(std::filesystem::path(SampleOf(1)).parent_path().filename(), "User Samples");
  EXPECT_EQ(open.Value(BlockParamIndex(1, BlockParam::kWaveform)), 10);
  EXPECT_TRUE(open.Value(BlockParamIndex(1, BlockParam::kOscOn))) << "or nothing would be heard";
  // One undo has to take back both the sample and the oscillator's switch.
  open.velmora.UndoParamChange();
  EXPECT_EQ(SampleOf(1), "");
  EXPECT_FALSE(open.Value(BlockParamIndex(1, BlockParam::kOscOn)));
  open.velmora.RedoParamChange();
  // After the redo the original is deleted, and the path in the block must still lead to a file:
  // the copy under User Samples.
  std::filesystem::remove(loop);
  EXPECT_TRUE(std::filesystem::exists(SampleOf(1)));
}

TEST_F(OutsideFiles, BesideTheDisplaysAMenuAsksForTheOscillator) {
  const std::string loop = WriteLoop("Loop.wav");
  Drop(loop, 700, 250);
  ASSERT_TRUE(open.Graphics().IsMenuOpen());
  // Blocks count from zero, so OSC 3 is block 2 below.
  open.Choose("OSC 3");
  TakeAll();
  EXPECT_TRUE(Until([&] { return !SampleOf(2).empty(); }));
}

TEST_F(OutsideFiles, WhatIsOpenedFromOutsideAsksWhenNoHandIsOnTheWindow) {
  const IRECT master = open.Graphics().GetControlWithTag(Tag::kModWheel)->GetRECT();
  // The button stays down through the five ticks. The shared file has to wait for the release
  // before its menu may open.
  open.Window().Press(master.MidX(), master.MidY());
  ShareFile(WriteLoop("Loop.wav"));
  for (int i = 0; i < 5; ++i) open.velmora.IdleTick();
  EXPECT_FALSE(open.Graphics().IsMenuOpen());
  open.Window().Release();
  EXPECT_TRUE(Until([&] { return open.Graphics().IsMenuOpen(); }));
}

TEST_F(OutsideFiles, AMessageOverTheQuestionOnlyDelaysIt) {
  Drop(WriteLoop("Loop.wav"), 700, 250);
  open.velmora.Tell("News", "Something has happened.");
  ASSERT_TRUE(Until([&] { return open.Graphics().IsDialogOpen(); }));
  // The menu must be seen to close under the dialog. Otherwise the wait after the answer could be
  // met by the old menu and wouldn't show that the question comes again.
  ASSERT_TRUE(Until([&] { return !open.Graphics().IsMenuOpen(); }));
  open.velmora.IdleTick();
  open.Graphics().AnswerDialog("OK");
  ASSERT_TRUE(Until([&] { return open.Graphics().IsMenuOpen(); }));
  open.Window().Key(iplug::kVK_ESCAPE);
  for (int i = 0; i < 5; ++i) open.velmora.IdleTick();
  EXPECT_FALSE(open.Graphics().IsMenuOpen()) << "the user didn't want it";
}

TEST_F(OutsideFiles, WhatACardCoversIsntMeant) {
  const IRECT display = DisplayOf(1);
  // The song card now lies over the display, so a drop at the display's place has to ask instead
  // of taking block 1.
  open.Window().Click(*open.Graphics().GetControlWithTag(Tag::kSong));
  Drop(WriteLoop("Loop.wav"), display.MidX(), display.MidY());
  EXPECT_TRUE(open.Graphics().IsMenuOpen());
}

TEST_F(OutsideFiles, ASongGoesToTheSequencerWhateverItsNameIs) {
  WriteLoop("Loop.wav");
  // One track with a note, as any sequencer writes it.
  constexpr char kSong[] =
      "MThd\0\0\0\6\0\0\0\1\0\x60MTrk\0\0\0\xC\0\x90\x3C\x40\x60\x80\x3C\x40\0\xFF\x2F\0";
  for (const char* name : {"SONG.MID", "song"}) {
    // The data holds zero bytes, so its length is given, less the one zero that ends the literal.
    std::ofstream(mFolder / name, std::ios::binary).write(kSong, sizeof kSong - 1);
    // Each round starts from the defaults, as the notes of the first file would otherwise answer
    // for the second.
    open.velmora.ResetToDefaults();
    Drop((mFolder / name).string(), 700, 250);
    EXPECT_TRUE(Until([&] { return !open.velmora.Song().GetMidiSequencerProject().tracks[0].items.empty(); }))
        << name;
    EXPECT_FALSE(open.Graphics().GetControlWithTag(Tag::kSongCard)->IsHidden());
  }
}

TEST_F(OutsideFiles, WhatNobodyCanReadIsRefusedInWords) {
  WriteLoop("Loop.wav");
  std::ofstream(mFolder / "notes.txt") << "Buy strings.";
  Drop((mFolder / "notes.txt").string(), 700, 250);
  EXPECT_TRUE(Until([&] { return open.Graphics().IsDialogOpen(); }));
}

TEST(LinkFiles, SayWhereTheyLead) {
  using namespace std::string_literals;
  // The link has a query with an ampersand, which has to come out plain although the XML file
  // writes it as an entity.
  const std::string link = "https://example.org/a.png?x=1&y=2";
  const std::string start = "<plist><dict><key>Title</key><string>A</string><key>URL</key>\n<string>";
  // The first file has a decoy, BASEURL, before a key in small letters with spaces around its
  // equals sign. The last one states the link's length in a byte of its own, here 33.
  const std::pair<std::string, std::string> files[] = {
      {"a.url", "[InternetShortcut]\r\nBASEURL=https://example.org/\r\nurl = " + link + "\r\n"},
      {"a.desktop", "[Desktop Entry]\nType=Link\nURL=" + link},
      {"a.webloc", start + "https://example.org/a.png?x=1&amp;y=2</string></dict></plist>"},
      {"b.webloc",
       "bplist00\xD1\x01\x02SURL\x5F\x10"s + static_cast<char>(link.size()) + link + "\x08\x0B\x0F"},
  };
  for (const auto& [name, text] : files) {
    const std::filesystem::path file = std::filesystem::path(getenv("VELMORA_DATA_ROOT")) / name;
    std::filesystem::create_directories(file.parent_path());
    std::ofstream(file) << text;
    EXPECT_EQ(LinkInFile(file), link) << name;
    // Cuts just behind the first "RL", so the key remains without a value. In a.url that is the
    // end of BASEURL, at 27 bytes. The result must be empty, not a piece of something.
    std::filesystem::resize_file(file, text.find("RL") + 2);
    EXPECT_EQ(LinkInFile(file), "") << name << " cut";
    std::filesystem::remove(file);
  }
}

TEST_F(OutsideFiles, APictureFromTheWebEndsInItsEditorOrInAMessage) {
  WriteLoop("Loop.wav");  // makes the folder
  WebServer server;
  server.Set("/a.svg",
             WebServer::Page("<svg xmlns=\"http://www.w3.org/2000/svg\" width=\"9\" height=\"9\"/>"));
  const IRECT display = DisplayOf(0);
  Drop(server.Address("/gone.png"), display.MidX(), display.MidY());
  ASSERT_TRUE(Until([&] { return open.Graphics().IsDialogOpen(); }));
  // The dialog has to be gone before the next drop, or the next wait would be met by the old one.
  open.Graphics().AnswerDialog("OK");
  std::ofstream(mFolder / "Picture.url")
      << "[InternetShortcut]\r\nURL=" << server.Address("/gone.png") << "\r\n";
  // The same missing picture again, this time through a link file: it has to fail in the same
  // visible way.
  Drop((mFolder / "Picture.url").string(), display.MidX(), display.MidY());
  ASSERT_TRUE(Until([&] { return open.Graphics().IsDialogOpen(); }));
  open.Graphics().AnswerDialog("OK");
  Drop(server.Address("/a.svg"), display.MidX(), display.MidY());
  EXPECT_TRUE(Until([&] { return !open.Graphics().GetControlWithTag(Tag::kPicturesCard)->IsHidden(); }));
}

}  // namespace
}  // namespace editor
