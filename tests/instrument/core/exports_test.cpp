/*
 * Drives the exports of a loaded sample, a sample file, a preset and all the user's samples, then
 * reads back what landed on the disk. An export asks the editor for its target, so a test has to
 * set the reply with Answer before it exports. The path that the dialog proposed is afterwards
 * found in mEditor.asked.
 */
#include <gtest/gtest.h>

#include "instrument/core/preset_fixture.h"
#include "instrument/core/state/sample_desk.h"
#include "instrument/synth/velmora_dsp.h"
#include "support/decoding/decode_audio.h"
#include "support/zip.h"

namespace fs = std::filesystem;

namespace {

class Exports : public PresetsTest {
 protected:
  // The user picks this file in the next dialog.
  std::string Answer(const char* name) { return mEditor.answer = mBase / name; }
};

TEST_F(Exports, WriteASampleAsLoudAsItFits) {
  EXPECT_FALSE(Done(mVelmora->ExportSampleFile(2)));
  EXPECT_EQ(Messages(), "Export Sample: No sample is loaded in this oscillator to export.\n");
  // 0.5 * 32767 = 16383.5 loses its fraction on the way to 16 bits, and 2.0, which does not fit,
  // comes out as the highest step, 32767. Reading divides by 32768.
  for (const auto& [peak, written] : {std::pair{0.5f, 16383 / 32768.0f}, {2.0f, 32767 / 32768.0f}}) {
    const float samples[] = {0, peak, -peak / 2};
    ASSERT_TRUE(WriteWav(mBase / "loud.wav", WavFormat::Float32, 1, 48000, samples, 3));
    ASSERT_TRUE(mVelmora->Samples().LoadSampleFile(2, mBase / "loud.wav"));
    const std::string path = Answer("copy.wav");
    EXPECT_TRUE(Done(mVelmora->ExportSampleFile(2)));
    // The name is that of the loaded file, but the folder is the one for recordings, not the one
    // it came from.
    EXPECT_EQ(mEditor.asked, mFolders.recorded / "loud.wav");
    const auto copy = LoadSampleBuffer(path, KeepChannels::FirstTwo);
    ASSERT_TRUE(copy);
    EXPECT_EQ(copy->frameCount, 3);
    EXPECT_EQ(copy->left[1], written);
  }
  // An empty answer is a cancelled dialog, which counts as done. Number 8 fails under the same
  // answer, so it is refused for itself.
  mEditor.answer = "";
  EXPECT_TRUE(Done(mVelmora->ExportSampleFile(2)));
  EXPECT_FALSE(Done(mVelmora->ExportSampleFile(8)));
  mVelmora->SetEditorLink(nullptr);
  EXPECT_FALSE(Done(mVelmora->ExportSampleFile(2)));
}

TEST_F(Exports, CopyASampleFileAsItIs) {
  // These bytes are no AIFF, so a copy that decoded the file would fail here.
  Put(mBase / "loop.aiff", "bytes");
  const std::string path = Answer("out/loop.aiff");
  EXPECT_TRUE(Done(mVelmora->ExportSampleFilePath(mBase / "loop.aiff")));
  EXPECT_EQ(mEditor.asked, mFolders.recorded / "loop.aiff");
  EXPECT_EQ(Get(path), "bytes");
  EXPECT_FALSE(Done(mVelmora->ExportSampleFilePath(mBase / "missing.wav")));
}

TEST_F(Exports, WriteAPresetAsAPack) {
  ASSERT_TRUE(Presets().SavePreset("Pad"));
  const std::string path = Answer("Pad.fxp");
  EXPECT_TRUE(Done(mVelmora->ExportPresetFilePath(mFolders.userPresets / "Pad.fxp")));
  EXPECT_NE(fs::path(mEditor.asked).parent_path(), mFolders.userPresets) << "it would replace the preset";
  EXPECT_TRUE(ZipReader::IsZip(path));
  // Loading a pack puts its preset among the imported ones, and that copy becomes the current
  // preset, not the pack.
  EXPECT_TRUE(Done(Presets().LoadPreset(path)));
  EXPECT_EQ(Presets().GetCurrentPresetPath(), mFolders.importedPresets / "Pad.fxp");
}

TEST_F(Exports, ArchiveAllSamplesOfTheUser) {
  const std::string path = Answer("all.zip");
  EXPECT_FALSE(Done(mVelmora->ExportAllUserSamplesToZip()));
  EXPECT_EQ(Messages(), "Export Samples: No user, recorded, or imported samples found to export.\n");
  EXPECT_FALSE(fs::exists(path));
  // Only the first two belong in the archive: the others have a wrong ending or lie outside the
  // user's folders. Each file holds its own name, so that an entry's bytes can be checked against
  // its name.
  for (const char* name : {"Recorded/Täke.WAV", "Imported Samples/Pad/kick.wav.ilink",
                           "User Samples/notes.txt", "Recorded/Take.doc", "Samples/factory.wav"}) {
    Put(mFolders.root / name, name);
  }
  EXPECT_TRUE(Done(mVelmora->ExportAllUserSamplesToZip()));
  EXPECT_EQ(Messages(), "");
  std::string names, bytes;
  ZipReader zip;
  ASSERT_TRUE(zip.Open(path, 1 << 20));
  while (zip.Next()) {
    EXPECT_EQ(zip.Read(1000, bytes), ZipReader::Result::Done);
    EXPECT_EQ(bytes, zip.Name());
    names += zip.Name() + ", ";
  }
  EXPECT_EQ(names, "Recorded/Täke.WAV, Imported Samples/Pad/kick.wav.ilink, ");
}

}  // namespace
