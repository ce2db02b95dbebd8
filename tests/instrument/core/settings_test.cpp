/*
 * Passes ini text through reading and writing and checks which values are taken, limited or
 * refused, and which lines of an old text survive. Read fills a new Settings together with
 * mOthers, and Write merges both into an older text, so a round trip is a Read followed by a
 * Write. The last test uses the real file: an instrument takes its values from it when it is built
 * and rewrites it when a setting changes.
 */
#include <gtest/gtest.h>

#include <cstring>

#include "instrument/core/settings.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/core/state/settings_text.h"
#include "instrument/core/velmora.h"
#include "own_data_root.h"
#include "support/files.h"

namespace {

class SettingsFile : public ::testing::Test {
 protected:
  // The new object keeps the values of an earlier text out of this one, while mOthers stays as it
  // was. The returned reference ends with the next Read.
  Settings& Read(const std::string& text) {
    mSettings = std::make_unique<Settings>();
    ReadSettings(IniFile::FromText(text), *mSettings, mOthers);
    return *mSettings;
  }
  std::string Write(const std::string& old = "") {
    return WithSettings(IniFile::FromText(old), *mSettings, mOthers).ToText();
  }

  std::unique_ptr<Settings> mSettings = std::make_unique<Settings>();
  SettingsOfOthers mOthers;
};

TEST_F(SettingsFile, SaysWhatANewInstrumentHas) {
  EXPECT_EQ(Write(),
            "[Window]\nwidth=1740\nheight=1024\nscale=0.5\nfullScreen=0\nprevWidth=1740\nprevHeight=1024\n"
            "prevScale=0.5\nmaximized=0\n"
            "[Settings]\nhintDelay=1000\nenableHints=1\nlegacyHints=0\nshowSendLines=1\nlqMode=0\n"
            "enableOversampling=1\noversampling=2\nenableFilterOversampling=1\nfilterOversampling=2\n"
            "nativeDropdowns=0\ntwoFingerScroll=0\nlastLaunchDate=\nglobalTuning=440\nenableDCBlocker=1\n"
            "dcBlockerFrequency=30\nmasterTempo=120\nmasterSwing=0\nhideBottomPanel=0\nhideTopPanel=0\n"
            "iosEnableMic=1\n"
            "[Spectral]\nspectralWindow=0\nspectralFPS=60\nspectralFFTSize=4096\nspectralLogCurve=1\n"
            "spectralGating=-90\nspectralPalette=0\nspectralResolution=1024\nspectralOpacity=1\n");
}

TEST_F(SettingsFile, BringsBackWhatWasSaved) {
  std::string changed = Write();
  for (const auto& [from, to] : std::initializer_list<std::pair<const char*, const char*>>{
           {"width=1740", "width=1200.5"},
           {"prevWidth=1740", "prevWidth=1200.5"},
           {"lqMode=0", "lqMode=1"},
           {"\noversampling=2", "\noversampling=8"},
           {"enableFilterOversampling=1", "enableFilterOversampling=0"},
           {"lastLaunchDate=", "lastLaunchDate=2025-12-31"},
           {"masterSwing=0", "masterSwing=12.5"},
           {"iosEnableMic=1", "iosEnableMic=0"},
           {"spectralGating=-90", "spectralGating=-72"}}) {
    // The key must be in the text that Write gives: if find returns npos, replace throws
    // std::out_of_range.
    changed.replace(changed.find(from), strlen(from), to);
  }
  Read(changed);
  EXPECT_EQ(Write(), changed);
}

TEST_F(SettingsFile, KeepsTheLinesOfOthersAndReplacesOnlyItsOwn) {
  const std::string fresh = Write();
  const std::string old =
      "; by hand\n[audio]\nrate=48000\n\n[Window]\nwidth=900\n[midi]\nin=Keys\n[Settings]\n# mine\nhqMode=1\n"
      "fromTheFuture=7\n";
  std::string expected = fresh;
  // Values come from mSettings, so the old width=900 is gone, and so is hqMode=1, an older name of
  // a known setting. The comment and the unknown key move to the end of their section, just ahead
  // of [Spectral].
  expected.insert(expected.find("[Spectral]"), "# mine\nfromTheFuture=7\n");
  expected += "; by hand\n[audio]\nrate=48000\n\n[midi]\nin=Keys\n";
  EXPECT_EQ(Write(old), expected);
  EXPECT_EQ(Write(expected), expected);
}

// Another program's section may have a key of the same name, and some write above all sections.
TEST_F(SettingsFile, BelievesItsOwnSectionsMost) {
  const std::string others = "[Tuner]\nglobalTuning=432\n";
  EXPECT_EQ(Read("globalTuning=415\n[Settings]\nglobalTuning=442\n" + others).globalTuning, 442);
  // The key above all sections counts as one of its own lines and goes, while the comment below it
  // stays.
  const std::string written = Write("globalTuning=415\n; by hand\n" + others);
  EXPECT_TRUE(written.ends_with("; by hand\n" + others)) << written;
  EXPECT_EQ(written.find("415"), std::string::npos);
}

TEST_F(SettingsFile, TakesOnlyValuesThatMakeSense) {
  // Some bad values leave the default, as 1e300 does for hintDelay. Others are pulled to a limit:
  // 9000 becomes 500, 7 becomes 2 and -4 becomes 1.
  const Settings& s = Read(
      "width=100\nheight=nan\nprevWidth=100\nprevScale=3\nscale=0.05\nfullScreen=true\nhintDelay=1e300\n"
      "globalTuning=1e999\ndcBlockerFrequency=9000\nmasterTempo=500\nmasterSwing=150\nhideTopPanel=7\n"
      "spectralFPS=0\nspectralFFTSize=5000\nspectralResolution=-4\nspectralOpacity=0\nspectralGating=x\n"
      "spectralPalette=3\n");
  EXPECT_EQ(s.width, 1740);
  EXPECT_EQ(s.height, 1024);
  EXPECT_EQ(s.scale, 0.5f);
  EXPECT_FALSE(s.fullScreen);
  EXPECT_EQ(s.hintDelay, 1000);
  EXPECT_EQ(s.globalTuning, 440);
  EXPECT_EQ(s.dcBlockerFrequency, 500);
  EXPECT_EQ(mOthers.masterTempo, 120);
  EXPECT_EQ(s.hideTopPanel, 2);
  EXPECT_EQ(s.spectralFPS, 1);
  EXPECT_EQ(s.spectralFFTSize, 4096);
  EXPECT_EQ(s.spectralResolution, 1);
  EXPECT_EQ(s.spectralOpacity, 0.2f);
  EXPECT_EQ(s.spectralGating, -90);
  EXPECT_EQ(s.spectralPalette, 3);
  // This Read replaces the object behind s, so it has to come last.
  EXPECT_EQ(Read("scale=5\n").scale, 2);
}

TEST_F(SettingsFile, UnderstandsOlderFiles) {
  // hqMode means the opposite of lqMode, so its 0 switches lqMode on.
  EXPECT_TRUE(Read("hqMode=0\n").lqMode);
  EXPECT_FALSE(Read("enableMic=0\n").iosEnableMic);
  // Left in full screen, they have its size beside the one to return to.
  EXPECT_EQ(Read("width=1920\nfullScreen=1\nprevWidth=1200\n").width, 1200);
  // The key oversampling may carry the switch as well: 1x turns it off, 100x turns it on with a
  // factor of 16. A plain 8 sets the factor and leaves the switch alone. When a key comes twice,
  // the later line counts.
  const struct {
    const char* text;
    bool on;
    int factor;
  } cases[] = {
      {"enableOversampling=off\noversampling=8\n", false, 8},
      {"enableOversampling=0\noversampling=8\n", false, 8},
      {"enableOversampling=0\noversampling=4\nenableOversampling= ON \n", true, 4},
      {"oversampling=1x\n", false, 2},
      {"oversampling=x3\n", true, 2},
      {"oversampling=off\noversampling=100x\n", true, 16},
      {"enableOversampling=0\noversampling=on\n", true, 2},
      {"oversampling=\n", true, 2},
  };
  for (const auto& c : cases) {
    const Settings& s = Read(c.text);
    EXPECT_EQ(s.enableOversampling, c.on) << c.text;
    EXPECT_EQ(s.oversampling, c.factor) << c.text;
  }
}

TEST(SettingsOfTheInstrument, ActFromTheStart) {
  const std::string path = MakePlug({})->GetSettingsPath();
  // The first instrument was asked for nothing but the path; the next is built after this write
  // and so starts from the file.
  ASSERT_TRUE(WriteFile(path, "masterSwing=25\nmasterTempo=90\n[audio]\nrate=48000\n"));
  const auto velmora = MakePlug({});
  EXPECT_EQ(velmora->GetParam(GlobalParam::kMasterSwing)->Value(), 25);
  EXPECT_EQ(velmora->Song().GetMidiSeqTempo(), 90);

  EXPECT_TRUE(velmora->ChangeSettings([](Settings& settings) { settings.lqMode = true; }));
  std::string text;
  // The change must be in the file by the time ChangeSettings returns.
  ASSERT_TRUE(ReadFile(path, 10000, text));
  EXPECT_NE(text.find("lqMode=1"), std::string::npos);
  EXPECT_NE(text.find("[audio]\nrate=48000\n"), std::string::npos);
}

}  // namespace
