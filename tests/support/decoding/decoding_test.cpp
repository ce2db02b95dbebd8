/*
 * Compares decoded audio with a tone that is known sample by sample, and feeds the decoder
 * damaged, lying and disguised files. The suite writes the tone once as source.wav into a shared
 * folder; tests that need other formats call MakeFormats first, which has ffmpeg convert it. Two
 * tests make films of their own, with a gap in the sound or with odd time stamps. As the folder
 * outlives the single test, source.wav must stay as it is, and ffmpeg must be on the path.
 */
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <cmath>
#include <cstdlib>
#include <cstring>
#include <numbers>

#include "support/decoding/decode_audio.h"
#include "support/decoding/media_file.h"
#include "support/files.h"
#include "support/random.h"
#include "support/temporary_folder.h"
#include "support/wav_writer.h"

namespace fs = std::filesystem;

namespace {

constexpr int kRate = 44100;
// No multiple of a codec's block: 29 blocks of 1024 leave 305 frames over. A decoder that kept the
// padding of the last block would return too many frames.
constexpr int kFrames = 30001;

// The options stand before the name on ffmpeg's command line. The tolerance is the largest
// difference allowed for a sample; 0 marks a file without sound, which must be refused.
struct Format {
  const char* name;
  const char* options;
  double tolerance;
  int missingFrames;  // at the end: the length of AAC is told in milliseconds
};
// The first entry also tells MakeFormats whether its work is done. Tolerances follow the format: a
// step of 8 bits is 1/128, about 0.008, and one of 16 bits about 0.00003. With "-map 1 -map 0" the
// pictures become the first stream, so the decoder has to look for the sound behind them.
const Format kFormats[] = {
    {"a.wav", "-c:a pcm_s24le", 1e-6, 0},
    {"b.wav", "-c:a pcm_u8", 0.01, 0},
    {"c.wav", "-c:a pcm_f64le", 1e-7, 0},
    {"a.aif", "", 1e-4, 0},
    {"a.caf", "-c:a pcm_s16be", 1e-4, 0},
    {"a.flac", "", 1e-4, 0},
    {"a.ogg", "-c:a libvorbis -q:a 8", 0.05, 0},
    {"a.mp3", "-b:a 256k", 0.05, 0},
    {"a.m4a", "-c:a aac -b:a 256k", 0.05, 44},
    {"alac.m4a", "-c:a alac", 1e-4, 0},
    {"a.mov", "-map 1 -map 0 -c:a pcm_s16le", 1e-4, 0},
    {"a.avi", "-map 1 -map 0 -c:a pcm_s16le", 1e-4, 0},
    {"silent.mp4", "-map 1", 0, 0},
};

// A rising tone, on the right at half its level, written once and turned into all formats by one run of
// ffmpeg.
class Decoding : public testing::Test {
 protected:
  static void SetUpTestSuite() {
    sFolder = new TemporaryFolder;
    sSound = new std::vector<float>;
    for (int i = 0; i < kFrames; ++i) {
      const double time = static_cast<double>(i) / kRate;
      // The phase is (300 + 400t)t, so the pitch is its derivative, 300 + 800t: from 300 Hz to
      // about 844 Hz at the end. As the pitch keeps changing, sound at the wrong place can't match
      // by chance.
      const auto x = static_cast<float>(0.5 * std::sin(2 * std::numbers::pi * (300 + 400 * time) * time));
      sSound->insert(sSound->end(), {x, x / 2});
    }
    ASSERT_TRUE(WriteWav(*sFolder / "source.wav", WavFormat::Float32, 2, kRate, sSound->data(), kFrames));
  }
  // Only for the tests that need them: starting ffmpeg takes longer than all the rest.
  static void MakeFormats() {
    // Tests can run alone or in any order, so the first that needs the files makes them and the
    // others find them.
    if (std::filesystem::exists(*sFolder / kFormats[0].name)) return;
    // Input 0 is the tone, input 1 half a second of test pictures; the -map options refer to these
    // numbers. Without -nostdin ffmpeg would read from the terminal of the test.
    std::string command = "cd '" + sFolder->Path().string() +
                          "' && ffmpeg -nostdin -v error -y -i source.wav -f lavfi -i testsrc=d=0.5:s=64x64";
    // Without an edit list the file itself doesn't say how much the encoder put in front;
    // LoopsInM4aKeepTheirExactLength adds that as a tag.
    command += " -c:a aac -use_editlist 0 loop.m4a";
    for (const Format& format : kFormats) command += std::string(" ") + format.options + " " + format.name;
    // A failed assertion leaves only this function and not the test that called it, so its message
    // is the one to read first.
    ASSERT_EQ(std::system(command.c_str()), 0) << command;
  }
  static void TearDownTestSuite() {
    delete sFolder;
    delete sSound;
  }

  // Static, since googletest builds a new fixture object for each test. The suite's set-up and
  // tear-down own both.
  static TemporaryFolder* sFolder;
  static std::vector<float>* sSound;
};

TemporaryFolder* Decoding::sFolder = nullptr;
std::vector<float>* Decoding::sSound = nullptr;

TEST_F(Decoding, DamagedPacketsDontTurnIntoThunder) {
  MakeFormats();
  std::string whole;
  ASSERT_TRUE(ReadFile(*sFolder / "a.mp3", 1 << 24, whole));
  // A fixed seed, so each run damages the same bytes.
  Random random(2);
  float loudest = 0;
  for (int i = 0; i < 15; ++i) {
    std::string bytes = whole;
    // Spares at least the first 1000 bytes and then hits one byte in 300, so that most of the file
    // still looks like MP3.
    for (size_t at = 1000 + random.Below(500); at < bytes.size(); at += 300) {
      bytes[at] = static_cast<char>(random.Next());
    }
    ASSERT_TRUE(WriteFile(*sFolder / "damaged.mp3", bytes));
    DecodedAudio audio;
    // The result doesn't matter here: a file may be refused, but what is decoded must not be loud.
    DecodeAudio(*sFolder / "damaged.mp3", audio);
    for (const float x : audio.samples) loudest = std::max(loudest, std::abs(x));
  }
  // The tone peaks at 0.5, so a sample above 1 proves that the damage reached the decoded sound.
  // Without this the limit below could pass for nothing.
  EXPECT_GT(loudest, 1) << "not damaged enough for this test";
  EXPECT_LE(loudest, 4);
}

// A film whose sound pauses for a second: what comes behind stays where its pictures are.
TEST_F(Decoding, AHoleInAFilmsSoundIsSilence) {
  const std::string film = (*sFolder / "hole.mkv").string();
  const std::string command =
      "ffmpeg -v error -f lavfi -i testsrc=s=32x32:d=3 -f lavfi -i sine=r=44100:d=3 -af "
      "\"aselect='not(between(t,1,2))'\" -c:v mjpeg -c:a pcm_s16le -y " +
      film;
  ASSERT_EQ(std::system(command.c_str()), 0);
  DecodedAudio audio;
  std::string error;
  ASSERT_TRUE(DecodeAudio(film, audio, &error)) << error;
  // The dropped second has to be filled: 132300 frames in all, where sound simply joined together
  // would give about 88200.
  EXPECT_NEAR(audio.frames, 3 * kRate, 2000);
  // The sine has one channel, so a frame's number is also its index in samples. The windows keep
  // 0.1 s away from the gap's edges, because aselect drops whole blocks and doesn't cut exactly at
  // 1 and 2 s.
  const auto loudest = [&](double from, double to) {
    float most = 0;
    for (auto i = static_cast<int>(from * kRate); i < to * kRate; ++i)
      most = std::max(most, std::abs(audio.samples[i]));
    return most;
  };
  EXPECT_GT(loudest(0.1, 0.9), 0.05f);
  EXPECT_EQ(loudest(1.1, 1.9), 0);
  EXPECT_GT(loudest(2.1, 2.9), 0.05f);
}

TEST_F(Decoding, AnOggFilmPlaysOnOverOddTimeStamps) {
  const std::string film = (*sFolder / "odd.ogv").string();
  // Sound packets stamped above 50000 are moved by 22050, half a second, though no sound is
  // missing between them. Unlike the gap in the film above, this jump must not become silence:
  // 22050 more frames would break the limit of 2000.
  const std::string command =
      "cd " + sFolder->Path().string() +
      " && ffmpeg -v error -f lavfi -i testsrc=s=32x32:d=3 -f lavfi -i sine=r=44100:d=3 -c:v libtheora "
      "-c:a libvorbis -y even.ogv && ffmpeg -v error -i even.ogv -c copy -page_duration 20000 "
      "-bsf:a 'setts=ts=TS+gt(TS\\,50000)*22050' -y odd.ogv";
  ASSERT_EQ(std::system(command.c_str()), 0);
  DecodedAudio audio;
  std::string error;
  ASSERT_TRUE(DecodeAudio(film, audio, &error)) << error;
  EXPECT_NEAR(audio.frames, 3 * kRate, 2000);
}

}  // namespace

TEST_F(Decoding, EveryFormatGivesTheSameSoundAtTheSamePlace) {
  MakeFormats();
  for (const Format& format : kFormats) {
    SCOPED_TRACE(format.name);
    DecodedAudio audio;
    std::string error;
    // Pictures only: the call has to fail and say why.
    if (format.tolerance == 0) {
      EXPECT_FALSE(DecodeAudio(*sFolder / format.name, audio, &error));
      EXPECT_NE(error.find("no sound"), std::string::npos) << error;
      continue;
    }
    ASSERT_TRUE(DecodeAudio(*sFolder / format.name, audio, &error)) << error;
    EXPECT_EQ(audio.sampleRate, kRate);
    EXPECT_EQ(audio.channels, 2);
    EXPECT_LE(audio.frames, kFrames);
    // For AAC 29957 frames are enough; 44 frames are just under a millisecond at 44100 Hz.
    EXPECT_GE(audio.frames, kFrames - format.missingFrames);
    ASSERT_EQ(audio.samples.size(), 2u * audio.frames);
    double worst = 0;
    // Leaves out 1000 frames at each end, where lossy codecs are least exact. Equal indices are
    // compared, so a shift shows as well: near the end one frame moves the left channel by up to
    // 0.059, more than the widest tolerance.
    for (size_t i = 2000; i < audio.samples.size() - 2000; ++i) {
      worst = std::max(worst, std::fabs(static_cast<double>(audio.samples[i]) - (*sSound)[i]));
    }
    EXPECT_LT(worst, format.tolerance);
  }
}

TEST_F(Decoding, ASampleKeepsTheMeanOrTheFirstTwoChannels) {
  const fs::path path = *sFolder / "three.wav";
  // Two frames of three channels. The means are (1 + 0 + 0.5) / 3 = 0.5 and (0 + 0.25 - 1) / 3 =
  // -0.25, with the NAN counted as 0.
  const float frames[] = {1, 0, 0.5f, NAN, 0.25f, -1};
  ASSERT_TRUE(WriteWav(path, WavFormat::Float32, 3, 12345, frames, 2));
  const auto block = LoadSampleBuffer(path, KeepChannels::Mean);
  ASSERT_TRUE(block);
  EXPECT_EQ(block->left, (std::vector<float>{0.5f, -0.25f}));
  EXPECT_TRUE(block->right.empty());
  EXPECT_EQ(block->channelCount, 1);
  EXPECT_EQ(block->sampleRate, 12345);
  const auto track = LoadSampleBuffer(path, KeepChannels::FirstTwo);
  ASSERT_TRUE(track);
  EXPECT_EQ(track->left, (std::vector<float>{1, 0}));
  EXPECT_EQ(track->right, (std::vector<float>{0, 0.25f}));
  // FirstTwo keeps two channels but reports the three of the file, while Mean reports 1.
  EXPECT_EQ(track->channelCount, 3);
  float low, high;
  track->peaks.Range(track->left, 0, 2, low, high);
  EXPECT_EQ(high, 1);
}

TEST_F(Decoding, OnlyRegularFilesOfKnownKindsAreOpened) {
  const auto refused = [&](const fs::path& path) {
    MediaFile file;
    std::string error;
    const bool opened = file.Open(path, &error);
    // An error text must be there exactly when opening fails.
    EXPECT_NE(error.empty(), !opened);
    return !opened && !file.Context();
  };
  // Nobody writes to this pipe, so a plain blocking open would hang the test.
  ASSERT_EQ(mkfifo((*sFolder / "pipe.wav").c_str(), 0600), 0);
  EXPECT_TRUE(refused(*sFolder / "pipe.wav"));
  EXPECT_TRUE(refused(sFolder->Path()));
  EXPECT_TRUE(refused(*sFolder / "missing.wav"));
  EXPECT_TRUE(refused("/dev/zero"));
  // A file name here is never a URL: with "file:" in front it names something that doesn't exist.
  EXPECT_TRUE(refused("file:" + (*sFolder / "source.wav").string()));
  // Texts that name other files or addresses, dressed up as films.
  const std::string other = (*sFolder / "source.wav").string();
  const std::string playlists[] = {"ffconcat version 1.0\nfile '" + other + "'\n",
                                   "#EXTM3U\n#EXT-X-TARGETDURATION:10\n#EXTINF:10,\n" + other + "\n", ""};
  for (const std::string& text : playlists) {
    ASSERT_TRUE(WriteFile(*sFolder / "list.mp4", text));
    EXPECT_TRUE(refused(*sFolder / "list.mp4"));
  }
  // A name that looks like an address is only a name.
  fs::copy_file(*sFolder / "source.wav", *sFolder / "http:\xff%s.wav");
  // The name also has a byte that isn't valid UTF-8 and a %s, which must pass through unchanged.
  EXPECT_FALSE(refused(*sFolder / "http:\xff%s.wav"));
}

TEST_F(Decoding, AHeaderThatLiesCostsNothing) {
  std::string bytes;
  ASSERT_TRUE(ReadFile(*sFolder / "source.wav", 1 << 20, bytes));
  // Nearly 4 GiB, while the samples take 30001 * 8 = 240008 bytes. The decoder has to go by what
  // is there.
  const uint32_t huge = 0xFFFFFFF0;
  std::memcpy(&bytes[4], &huge, 4);
  // The offset depends on the header that WriteWav lays out for Float32, so the two change
  // together.
  std::memcpy(&bytes[54], &huge, 4);
  ASSERT_TRUE(WriteFile(*sFolder / "huge.wav", bytes));
  DecodedAudio audio;
  ASSERT_TRUE(DecodeAudio(*sFolder / "huge.wav", audio));
  EXPECT_EQ(audio.frames, kFrames);
}

// As other programs tell it: a text at the end of the file.
TEST_F(Decoding, LoopsInM4aKeepTheirExactLength) {
  MakeFormats();
  // An MP4 box is its size in four bytes, highest first, then a type of four letters and the
  // content. The size counts these 8 bytes too: 10 bytes of content give 18.
  const auto box = [](const std::string& type, const std::string& content) {
    const auto size = static_cast<uint32_t>(content.size() + 8);
    const char bytes[] = {static_cast<char>(size >> 24), static_cast<char>(size >> 16),
                          static_cast<char>(size >> 8), static_cast<char>(size)};
    return std::string(bytes, 4) + type + content;
  };
  const std::string zero(4, '\0');
  // The numbers are hexadecimal: 400 is 1024 and 7531 is 30001, which has to agree with kFrames.
  const std::string text =
      " 00000000 00000400 00000000 0000000000007531 00000000";  // 1024 in front, 30001 in all
  // In "data" the first four bytes are the number 1, for UTF-8 text, and the next four the locale.
  const std::string tag =
      box("----", box("mean", zero + "com.apple.iTunes") + box("name", zero + "iTunSMPB") +
                      box("data", zero.substr(1) + "\1" + zero + text));
  const std::string handler = box("hdlr", zero + zero + "mdirappl" + zero + zero + '\0');
  const std::string added = box("udta", box("meta", zero + handler + box("ilst", tag)));
  std::string bytes;
  ASSERT_TRUE(ReadFile(*sFolder / "loop.m4a", 1 << 20, bytes));
  // The size stands in the four bytes before the type. Everything from here to the end becomes the
  // new box, which works because ffmpeg writes "moov" last; the sound before it doesn't move, so
  // the offsets to it stay valid.
  const size_t last = bytes.rfind("moov") - 4;
  const std::string changed = bytes.substr(0, last) + box("moov", bytes.substr(last + 8) + added);
  ASSERT_TRUE(WriteFile(*sFolder / "loop.m4a", changed));
  DecodedAudio audio;
  ASSERT_TRUE(DecodeAudio(*sFolder / "loop.m4a", audio));
  EXPECT_EQ(audio.frames, kFrames);
  // The left sample of frame 10000. The right length alone wouldn't show that the 1024 frames were
  // taken from the front.
  EXPECT_NEAR(audio.samples[20000], (*sSound)[20000], 0.05);
}

// Cut anywhere and with random bytes: some sound or a sentence, and numbers that fit together.
TEST_F(Decoding, DamagedFilesDoNoHarm) {
  MakeFormats();
  Random random(1);
  for (const Format& format : kFormats) {
    SCOPED_TRACE(format.name);
    std::string whole;
    ASSERT_TRUE(ReadFile(*sFolder / format.name, 1 << 24, whole));
    for (int i = 0; i < 6; ++i) {
      // Even rounds cut the file at a random place, odd ones keep it whole. The round is also the
      // number of bytes overwritten: round 0 only cuts, round 5 changes five bytes of the whole
      // file.
      std::string bytes =
          whole.substr(0, i % 2 ? whole.size() : random.Below(static_cast<int>(whole.size())));
      for (int n = 0; n < i && !bytes.empty(); ++n) {
        // Every other byte falls into the first 300, where headers are, as random places in a long
        // file would seldom hit them.
        const int range =
            n % 2 ? static_cast<int>(bytes.size()) : std::min<int>(300, static_cast<int>(bytes.size()));
        bytes[random.Below(range)] = static_cast<char>(random.Next());
      }
      ASSERT_TRUE(WriteFile(*sFolder / "damaged", bytes));
      DecodedAudio audio;
      std::string error;
      const bool decoded = DecodeAudio(*sFolder / "damaged", audio, &error);
      // Either sound and no error, or no frames and an error; nothing in between.
      EXPECT_NE(decoded, audio.frames == 0);
      EXPECT_NE(decoded, !error.empty());
      EXPECT_EQ(audio.samples.size(), static_cast<size_t>(audio.frames) * audio.channels);
      // Random bytes in a floating-point file can spell NAN or infinity, which must not get out.
      for (const float sample : audio.samples) ASSERT_TRUE(std::isfinite(sample));
    }
  }
}
