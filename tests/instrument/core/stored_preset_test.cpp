/*
 * Checks which sample, video, image and clip paths a stored preset reports, and that replacing
 * them leaves the rest of the file the same to the byte. One record serves twice: it is stored and
 * read as a preset, then edited by hand into what WithSamplePaths should give.
 */
#include "instrument/core/presets/stored_preset.h"

#include <gtest/gtest.h>

#include "instrument/core/random_sound.h"
#include "instrument/numbers/param_ids.h"
#include "support/preset_file.h"

namespace {

std::string Stored(const SoundRecord& record) {
  iplug::IByteChunk chunk;
  WriteSound(record, chunk);
  return MakePresetFile({reinterpret_cast<const char*>(chunk.GetData()), static_cast<size_t>(chunk.Size())},
                        "Name")
      .value();
}

TEST(StoredPreset, TellsWhichFilesItPlaysAndTakesOtherPaths) {
  const auto sound = RandomSound(1).Make();
  // The explicit length keeps the zero bytes, at which a plain C string would end: 4 + 4 + 1 + 4 =
  // 13.
  sound->details.macroNames[0] = std::string("PLPS\1\0\0\0xMDIV", 13);  // looks like a section
  for (int b = 0; b < kNumBlocks; ++b) {
    sound->params[BlockParamIndex(b, BlockParam::kWaveform)] = b < 3 ? kSampleWave : 0;
    sound->samples[b] = {.samplePath = b == 1 ? "/b/kick.wav" : "/a/kick.wav"};
  }
  sound->samples[2].videoPath = "/films/sea.mp4";
  sound->samples[1].imagePath = "/pictures/sun.png";
  sound->samples[5].imagePath = "/pictures/nobody sees it.png";
  sound->project.audioTracks = {
      {.name = "A", .items = {velmora_seq::Item{.samplePath = "C:\\clips\\hit.wav"}}}};

  const StoredPreset preset = ReadPresetBytes(Stored(*sound), "", Declarations());
  ASSERT_TRUE(preset);
  // Blocks 0 and 2 share a file, which is listed once. Block 5 plays no sample, so its picture is
  // left out.
  EXPECT_EQ(GetUsedSamplePaths(preset),
            (std::vector<std::string>{"/a/kick.wav", "/b/kick.wav", "/films/sea.mp4", "/pictures/sun.png",
                                      "C:\\clips\\hit.wav"}));

  const auto file = WithSamplePaths(preset, [](const std::string& path) { return "new " + path; });
  for (int b = 0; b < kNumBlocks; ++b) {
    for (std::string SampleSource::*path :
         {&SampleSource::samplePath, &SampleSource::videoPath, &SampleSource::imagePath}) {
      std::string& text = sound->samples[b].*path;
      // From block 3 on the paths are expected to be emptied, and an empty path isn't renamed.
      text = b < 3 && !text.empty() ? "new " + text : "";
    }
  }
  sound->project.audioTracks[0].items[0].samplePath = "new C:\\clips\\hit.wav";
  EXPECT_TRUE(file == Stored(*sound)) << "and nothing else";
}

}  // namespace
