#include <gtest/gtest.h>
#include <zlib.h>

#include <cstdlib>

#include "instrument/core/preset_fixture.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/core/song_fixture.h"
#include "instrument/core/state/factory_content.h"
#include "instrument/core/state/sample_desk.h"
#include "instrument/numbers/param_ids.h"
#include "instrument/synth/velmora_dsp.h"
#include "patience.h"
#include "support/full_disk.h"
#include "support/preset_file.h"
#include "support/random.h"
#include "support/zip.h"

namespace fs = std::filesystem;

namespace {

class Packs : public PresetsTest {
 protected:
  // Two blocks play different samples of the same name, a track plays a clip.
  void MakeSound(int hz = 300) {
    const fs::path folder = mOwn / std::to_string(hz);
    const std::string samples[] = {PutTone(folder / "a/kick.wav", hz),
                                   PutTone(folder / "b/Kick.wav", 2 * hz)};
    for (int b = 0; b < 2; ++b) LetPlay(b, samples[b]);
    velmora_seq::Project song;
    song.audioTracks.push_back(
        {.name = "Audio", .items = {velmora_seq::MakeClip(0, 1, PutTone(folder / "clip.wav", 3 * hz))}});
    ASSERT_NE(mVelmora->Song().UpdateMidiSequencerProject(song, 0), 0u);
  }
  void LetPlay(int block, const std::string& sample) {
    for (const auto& [param, value] : {std::pair{BlockParam::kWaveform, 10}, {BlockParam::kOscOn, 1}}) {
      const int index = BlockParamIndex(block, param);
      mVelmora->SendParameterValueFromUI(index, mVelmora->GetParam(index)->ToNormalized(value));
    }
    ASSERT_TRUE(mVelmora->Samples().LoadSampleFile(block, sample));
  }
  // What a new instrument plays with the preset.
  static Sound Play(const std::string& preset) {
    InstrumentPlayer player;
    EXPECT_TRUE(player.velmora->Presets().LoadPreset(preset));
    for (const auto& track : player.velmora->Song().GetMidiSequencerProject().audioTracks)
      for (const auto& clip : track.items)
        EXPECT_TRUE(player.velmora->Song().GetAudioTrackSampleBuffer(clip.samplePath));
    player.Press(60);
    player.velmora->Song().SetMidiSequencerTransport(true, 0);
    Sound sound = player.Play(24000);
    EXPECT_GT(sound.Peak(), 0.1);
    return sound;
  }
  static void Run(const std::string& command) { ASSERT_EQ(std::system(command.c_str()), 0) << command; }

  const fs::path mOwn = mBase / "own";
};

TEST_F(Packs, SoundTheSameOnAFriendsMachine) {
  MakeSound();
  ASSERT_TRUE(Presets().SavePreset("Duo"));
  const Sound original = Play(mFolders.userPresets / "Duo.fxp");
  const fs::path pack = mBase / "Duo pack.fxp";
  ASSERT_TRUE(Done(Presets().ExportPresetToZip(mFolders.userPresets / "Duo.fxp", pack)));
  Run("cd '" + mBase.string() + "' && unzip -q 'Duo pack.fxp' -d out && cd out && zip -qr ../again.zip .");
  fs::remove_all(mOwn);
  for (const fs::path& each : {pack, mBase / "again.zip"}) {
    SCOPED_TRACE(each);
    MoveElsewhere();
    EXPECT_TRUE(Done(Presets().ImportPreset(each)));
    EXPECT_EQ(Presets().GetCurrentPresetPath(), mFolders.importedPresets / "Duo.fxp");
    EXPECT_EQ(FilesIn(mFolders.importedSamples), "Duo/Kick_2.wav, Duo/clip.wav, Duo/kick.wav, ");
    const Sound copy = Play(mFolders.importedPresets / "Duo.fxp");
    EXPECT_TRUE(copy.left == original.left && copy.right == original.right);
    EXPECT_EQ(Messages(), "");
  }
}

// An exported preset is one, too, wherever the user puts it.
TEST_F(Packs, ArePlayedByTheArrowsWhereTheyLie) {
  for (const char* name : {"A", "C"}) ASSERT_TRUE(Presets().SavePreset(name));
  MakeSound();
  ASSERT_TRUE(Presets().SavePreset("Duo"));
  const fs::path duo = mFolders.userPresets / "Duo.fxp", pack = mFolders.userPresets / "B.fxp";
  ASSERT_TRUE(Done(Presets().ExportPresetToZip(duo, pack)));
  fs::remove(duo);
  Presets().ScanPresets();
  const fs::path played = mFolders.importedPresets / "Duo.fxp";
  ASSERT_TRUE(Presets().LoadPreset(mFolders.userPresets / "A.fxp"));
  for (int i = 0; i < 2; ++i) {
    EXPECT_TRUE(Done(Presets().LoadNextPreset()));
    EXPECT_EQ(Presets().GetCurrentPresetPath(), played);
    EXPECT_TRUE(Presets().LoadNextPreset());
    EXPECT_EQ(Presets().GetCurrentPresetName(), "C");
    EXPECT_TRUE(Done(Presets().LoadPrevPreset()));
    EXPECT_EQ(Presets().GetCurrentPresetPath(), played);
    EXPECT_TRUE(Presets().LoadPrevPreset());
    EXPECT_EQ(Presets().GetCurrentPresetName(), "A");
  }
  EXPECT_EQ(FilesIn(mFolders.importedPresets), "Duo.fxp, ") << "it comes once";

  // Whoever steps on before it is there isn't brought back.
  EXPECT_TRUE(Presets().LoadNextPreset());
  EXPECT_TRUE(Presets().LoadNextPreset());
  Presets().GetTransfers().Finish();
  EXPECT_EQ(Presets().GetCurrentPresetName(), "C");
}

// The second "Duo" must not change the kick of the first.
TEST_F(Packs, KeepApartWhatHasTheSameName) {
  const fs::path duo = mFolders.userPresets / "Duo.fxp", packs[] = {mBase / "1.zip", mBase / "2.zip"};
  std::vector<double> sounds[2];
  for (int i = 0; i < 2; ++i) {
    MakeSound(300 + 100 * i);
    ASSERT_TRUE(Presets().SavePreset("Duo"));
    sounds[i] = Play(duo).left;
    ASSERT_TRUE(Done(Presets().ExportPresetToZip(duo, packs[i])));
  }
  fs::remove_all(mOwn);
  MoveElsewhere();
  for (int again = 0; again < 2; ++again) {
    for (const fs::path& pack : packs) EXPECT_TRUE(Done(Presets().ImportZipPreset(pack)));
    EXPECT_EQ(FilesIn(mFolders.importedPresets), "Duo 2.fxp, Duo.fxp, ");
    EXPECT_EQ(
        FilesIn(mFolders.importedSamples),
        "Duo 2/Kick_2.wav, Duo 2/clip.wav, Duo 2/kick.wav, Duo/Kick_2.wav, Duo/clip.wav, Duo/kick.wav, ");
  }
  EXPECT_EQ(Play(mFolders.importedPresets / "Duo.fxp").left, sounds[0]);
  EXPECT_EQ(Play(mFolders.importedPresets / "Duo 2.fxp").left, sounds[1]);
}

TEST_F(Packs, HoldAllPresetsOfTheUserInTheirFolders) {
  const char* names[] = {"Duo.fxp", "Bass/Duo.fxp"};
  std::vector<double> sounds[2];
  for (int i = 0; i < 2; ++i) {
    MakeSound(300 + 100 * i);
    ASSERT_TRUE(Presets().SavePreset("New"));
    Put(mFolders.userPresets / names[i], Get(mFolders.userPresets / "New.fxp"));
    sounds[i] = Play(mFolders.userPresets / names[i]).left;
  }
  ASSERT_TRUE(Presets().DeletePreset(mFolders.userPresets / "New.fxp"));
  ASSERT_TRUE(Done(Presets().ExportUserPresetsToZip(mBase / "My Pack.zip")));
  fs::remove_all(mOwn);
  MoveElsewhere();
  EXPECT_TRUE(Done(Presets().ImportPreset(mBase / "My Pack.zip")));
  EXPECT_EQ(FilesIn(mFolders.importedPresets), "My Pack/Bass/Duo.fxp, My Pack/Duo.fxp, ");
  for (int i = 0; i < 2; ++i)
    EXPECT_EQ(Play(mFolders.importedPresets / "My Pack" / names[i]).left, sounds[i]);
}

TEST_F(Packs, CarryTheLinksOfSamplesToTheirPictures) {
  MakeSound();
  const fs::path folder = mOwn / "300/a";
  Put(folder / "kick.wav.ilink", "/pictures/sun.png\r\n0.5\n1");
  ASSERT_TRUE(Presets().SavePreset("Duo"));
  ASSERT_TRUE(Done(Presets().ExportPresetToZip(mFolders.userPresets / "Duo.fxp", mBase / "Duo.zip")));
  MoveElsewhere();
  EXPECT_TRUE(Done(Presets().ImportPreset(mBase / "Duo.zip")));
  const fs::path samples = mFolders.importedSamples / "Duo";
  EXPECT_EQ(Get(samples / "kick.wav.ilink"), (samples / "sun.png").string() + "\n0.5\n1");
  EXPECT_TRUE(Done(Presets().ImportPreset(mBase / "Duo.zip")));
  EXPECT_EQ(FilesIn(mFolders.importedSamples),
            "Duo/Kick_2.wav, Duo/clip.wav, Duo/kick.wav, Duo/kick.wav.ilink, ");
}

TEST_F(Packs, AreNotWrittenWithoutAllTheirSamples) {
  MakeSound();
  ASSERT_TRUE(Presets().SavePreset("Duo"));
  const std::string duo = mFolders.userPresets / "Duo.fxp", pack = mBase / "Duo.zip";
  Put(pack, "older");
  EXPECT_FALSE(Done(Presets().ExportPresetToZip(duo, duo)));
  EXPECT_NE(Messages().find("replace the preset itself"), std::string::npos);
  {
    const FullDisk disk(100000);
    EXPECT_FALSE(Done(Presets().ExportPresetToZip(duo, pack)));
  }
  fs::remove(mOwn / "300/clip.wav");
  Messages();
  EXPECT_FALSE(Done(Presets().ExportPresetToZip(duo, pack)));
  EXPECT_NE(Messages().find("clip.wav\", which can't be found"), std::string::npos);
  EXPECT_FALSE(Done(Presets().ExportPresetToZip("", pack)));
  EXPECT_EQ(Get(pack), "older");
}

// The disk may be slow, and the hands aren't.
TEST_F(Packs, ThatComeWhileSomebodyPlaysOnLeaveHisSoundAlone) {
  MakeSound();
  ASSERT_TRUE(Presets().SavePreset("Duo"));
  ASSERT_TRUE(Done(Presets().ExportPresetToZip(mFolders.userPresets / "Duo.fxp", mBase / "Duo.zip")));
  EXPECT_EQ(Presets().TakeExported(), mBase / "Duo.zip");
  MoveElsewhere();
  bool hasCome = false;
  Presets().ImportPreset(mBase / "Duo.zip", [&] { hasCome = true; });
  Tune(450);
  EXPECT_TRUE(Done(true));
  EXPECT_TRUE(hasCome);
  EXPECT_EQ(Tuning(), 450);
  EXPECT_EQ(FilesIn(mFolders.importedPresets), "Duo.fxp, ");
}

TEST_F(Packs, LeaveNothingWhenTheyAreCancelled) {
  Put(mFolders.userSamples / "long.wav", std::string(100 << 20, 'x'));
  Presets().ExportUserSamplesToZip(mBase / "out/Samples.zip");
  EXPECT_EQ(Presets().GetTransfers().Now().name, "Exporting");
  ASSERT_TRUE(Eventually([&] { return Presets().GetTransfers().Now().progress > 0; }));
  Presets().GetTransfers().Cancel();
  EXPECT_EQ(Presets().GetTransfers().Now().name, "");
  Presets().GetTransfers().Finish();
  EXPECT_EQ(FilesIn(mBase / "out") + Presets().TakeExported() + Messages(), "");
}

// A preset from elsewhere may call anything its sample.
TEST_F(Packs, CarryNoPrivateFilesAndGoWithoutWhatIsMissing) {
  MakeSound();
  ASSERT_TRUE(Presets().SavePreset("Duo"));
  Put(mOwn / "300/a/kick.wav", "-----BEGIN PRIVATE KEY-----");
  const fs::path pack = mBase / "Duo.zip";
  EXPECT_FALSE(Done(Presets().ExportPresetToZip(mFolders.userPresets / "Duo.fxp", pack)));
  Messages();
  EXPECT_TRUE(Done(Presets().ExportUserPresetsToZip(pack)));
  EXPECT_NE(Messages().find("kick.wav\", which can't be found"), std::string::npos);
  EXPECT_EQ(Get(pack).find("PRIVATE KEY"), std::string::npos);
  EXPECT_NE(Get(pack).find("samples/Duo/clip.wav"), std::string::npos);
}

// Everybody has the samples that come with the program, but not those that the user has put beside them.
TEST_F(Packs, LeaveOutFactorySamples) {
  PutTone(mBase / "factory/Factory Samples/Drums/snare.wav", 500);
  ASSERT_EQ(FactoryContent(mFolders.root).Install(mBase / "factory"), "");
  MakeSound();
  ASSERT_TRUE(mVelmora->Samples().LoadSampleFile(0, "Factory Samples/Drums/snare.wav"));
  ASSERT_TRUE(mVelmora->Samples().LoadSampleFile(1, PutTone(mFolders.samples / "mine.wav", 600)));
  LetPlay(2, PutTone(mFolders.userSamples / "Factory Samples/own.wav", 700));
  ASSERT_TRUE(Presets().SavePreset("Duo"));
  const Sound original = Play(mFolders.userPresets / "Duo.fxp");
  ASSERT_TRUE(Done(Presets().ExportPresetToZip(mFolders.userPresets / "Duo.fxp", mBase / "Duo.zip")));
  MoveElsewhere();
  ASSERT_EQ(FactoryContent(mFolders.root).Install(mBase / "factory"), "");
  EXPECT_TRUE(Done(Presets().ImportPreset(mBase / "Duo.zip")));
  EXPECT_EQ(FilesIn(mFolders.importedSamples), "Duo/clip.wav, Duo/mine.wav, Duo/own.wav, ");
  EXPECT_EQ(Play(mFolders.importedPresets / "Duo.fxp").left, original.left);
}

class HostilePacks : public Packs {
 protected:
  void SetUp() override {
    MakeSound();
    ASSERT_TRUE(Presets().SavePreset("Duo"));
    mPreset = Get(mFolders.userPresets / "Duo.fxp");
  }
  fs::path Pack(const std::vector<std::pair<std::string, std::string>>& entries) {
    const fs::path path = mBase / "pack.zip";
    ZipWriter zip;
    EXPECT_TRUE(zip.Open(path));
    for (const auto& [name, bytes] : entries) EXPECT_TRUE(zip.Add(name, bytes));
    EXPECT_TRUE(zip.Close());
    return path;
  }
  // All files but the imported ones.
  std::string Others() const {
    std::string names = FilesIn(mBase);
    for (const fs::path& folder : {mFolders.importedPresets, mFolders.importedSamples}) {
      const std::string start = folder.lexically_relative(mBase).string() + "/";
      for (size_t at; (at = names.find(start)) != std::string::npos;)
        names.erase(at, names.find(", ", at) + 2 - at);
    }
    return names;
  }

  std::string mPreset;
};

TEST_F(HostilePacks, WriteNothingOutsideTheImports) {
  std::vector<std::pair<std::string, std::string>> entries;
  const std::string names[] = {"../../up.",      "/tmp/velmora-absolute.", "..\\..\\up.",
                               "a/../../../up.", {"nu\0ll.", 6},           std::string(300, 'x') + "."};
  for (const std::string& name : names) {
    entries.push_back({name + "fxp", mPreset});
    entries.push_back({"samples/" + name + "wav", "sound"});
  }
  entries.push_back({"Inner.fxp", Get(Pack({{"Duo.fxp", mPreset}}))});
  entries.push_back({"samples\\Duo\\kick.wav", "sound"});
  entries.push_back({"__MACOSX/Duo.fxp", mPreset});
  entries.push_back({"._Duo.fxp", mPreset});
  entries.push_back({"Sub\\Duo.FXP", mPreset});
  entries.push_back({"samples/Duo/run.sh", "echo"});
  entries.push_back({".Sly.fxp", mPreset});  // it would never be listed
  entries.push_back({"Broken.fxp", "damaged"});
  const fs::path pack = Pack(entries);
  const std::string before = Others();
  EXPECT_TRUE(Done(Presets().ImportZipPreset(pack)));
  EXPECT_EQ(Others(), before);
  EXPECT_EQ(FilesIn(mFolders.importedPresets), "pack/Preset Sly.fxp, pack/Sub/Duo.fxp, ");
  EXPECT_EQ(FilesIn(mFolders.importedSamples), "Duo/kick.wav, ");
  EXPECT_FALSE(fs::exists("/tmp/velmora-absolute.fxp"));
  const std::string messages = Messages();
  EXPECT_NE(messages.find("A part of \"pack.zip\" can't be used"), std::string::npos);
  EXPECT_NE(messages.find("Broken"), std::string::npos);
}

TEST_F(HostilePacks, LeaveNothingWhenTheyHoldNoPreset) {
  EXPECT_FALSE(
      Done(Presets().ImportZipPreset(Pack({{"samples/Duo/kick.wav", "sound"}, {"Duo.fxp", "damaged"}}))));
  EXPECT_EQ(FilesIn(mFolders.importedPresets) + FilesIn(mFolders.importedSamples), "");
  // Nor when the disk is full.
  const fs::path pack = Pack(
      {{"Duo.fxp", mPreset}, {"samples/Duo/a.wav", "sound"}, {"samples/Duo/b.wav", std::string(50000, 'b')}});
  const FullDisk disk(10000);
  EXPECT_FALSE(Done(Presets().ImportZipPreset(pack)));
  EXPECT_TRUE(fs::is_empty(mFolders.importedPresets) && fs::is_empty(mFolders.importedSamples));
}

// 4 MB that unpack to 4 GB.
TEST_F(HostilePacks, DontFillTheDisk) {
  const std::string zeros(1 << 20, 0);
  std::string packed(1 << 16, 0);
  z_stream stream{};
  deflateInit2(&stream, 9, Z_DEFLATED, -MAX_WBITS, 9, Z_DEFAULT_STRATEGY);
  stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(zeros.data()));
  stream.avail_in = zeros.size();
  stream.next_out = reinterpret_cast<Bytef*>(packed.data());
  stream.avail_out = packed.size();
  ASSERT_EQ(deflate(&stream, Z_FULL_FLUSH), Z_OK);  // so that it can be repeated
  packed.resize(stream.total_out);
  deflateEnd(&stream);
  const std::string name = "samples/Duo/a.wav";
  const std::string honest = Get(Pack({{"Duo.fxp", mPreset}}));
  // What lies about its size is damaged, and left out.
  for (const auto& [size, reason] : {std::pair{4095u << 20, "far more"}, {100u, "A part of"}}) {
    uint32_t header[7] = {0x04034b50, 10, 8, 0, 0, static_cast<uint32_t>(4095 * packed.size()), size};
    std::string pack = honest.substr(0, honest.find("PK\1\2"));
    pack.append(reinterpret_cast<const char*>(header), 6);
    pack += std::string("\0\0\10\0\0\0\0\0\0\0\0\0", 12);
    pack.append(reinterpret_cast<const char*>(header + 5), 8);
    pack += std::string{static_cast<char>(name.size()), 0, 0, 0} + name;
    for (int i = 0; i < 4095; ++i) pack += packed;
    Put(mBase / "bomb.zip", pack);
    Done(Presets().ImportZipPreset(mBase / "bomb.zip"));
    EXPECT_NE(Messages().find(reason), std::string::npos);
    EXPECT_EQ(FilesIn(mFolders.importedSamples), "");
  }
}

// Cut anywhere, and with random bits changed: whatever arrives is whole.
TEST_F(HostilePacks, ArriveWholeOrNotAtAll) {
  Random random(1);
  std::string noise(20000, 0);
  for (char& c : noise) c = static_cast<char>(random.Next());
  const std::string whole =
      Get(Pack({{"samples/Duo/a.wav", noise}, {"Duo.fxp", mPreset}, {"samples/Duo/b.wav", noise + noise}}));
  const fs::path pack = mBase / "damaged.zip";
  Put(pack);
  const std::string before = Others();
  int arrived = 0;
  for (int i = 0; i < 40; ++i) {
    std::string bytes = whole;
    const int size = static_cast<int>(whole.size());
    if (i % 2) {
      bytes.resize(random.Below(size));
    } else {
      // In the headers, most of the time.
      const size_t near[] = {0, whole.find("Duo.fxp"), whole.find("samples/Duo/b.wav"),
                             whole.rfind("samples/Duo/a.wav")};
      for (int n = 0; n < 3; ++n)
        bytes[(near[random.Below(4)] + random.Below(60)) % size] ^= 1 << random.Below(8);
    }
    Put(pack, bytes);
    arrived += Done(Presets().ImportZipPreset(pack));
    for (const auto& entry : fs::recursive_directory_iterator(mFolders.importedSamples)) {
      if (entry.is_directory()) continue;
      const std::string sample = Get(entry.path());
      EXPECT_TRUE(sample == noise || sample == noise + noise) << i << entry.path();
    }
    for (const auto& entry : fs::recursive_directory_iterator(mFolders.importedPresets)) {
      if (entry.is_directory()) continue;
      EXPECT_TRUE(Presets().LoadPreset(entry.path())) << i;
    }
    for (const fs::path& folder : {mFolders.importedSamples, mFolders.importedPresets}) {
      fs::remove_all(folder);
      fs::create_directory(folder);
    }
  }
  EXPECT_EQ(Others(), before);
  EXPECT_GT(arrived, 0);
  EXPECT_LT(arrived, 40);
}

}  // namespace
