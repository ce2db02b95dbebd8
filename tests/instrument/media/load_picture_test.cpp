/*
 * Pictures of each supported kind are written to a temporary folder, loaded, and boiled down by
 * Load to a short text with size and field colours, or to the error. The usual picture has four
 * fields named in the order upper left, upper right, lower left, lower right, so a turn, a
 * mirroring or a wrong colour shows as other letters. The first tests cover photos, the next ones
 * drawings, and the last ones files that are broken, lying or greedy. Tests that need exact pixels
 * look at the picture member, which Load fills.
 */
#include "instrument/media/pictures/load_picture.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include "instrument/media/picture_files.h"
#include "support/files.h"
#include "support/temporary_folder.h"

namespace {

using namespace std::string_literals;

class LoadPictureTest : public testing::Test {
 protected:
  // "64x48 RGBW", or the error.
  std::string Load(const std::string& name, double patience = 10) {
    std::string error;
    // After a failure the picture member is no result, so tests look at it only where loading has
    // to succeed.
    if (!LoadPicture(folder / name, picture, error, patience)) return error;
    EXPECT_EQ(picture.pixels.size(), size_t(4) * picture.width * picture.height);
    return std::to_string(picture.width) + "x" + std::to_string(picture.height) + " " + FieldsOf(picture);
  }
  std::string LoadSvg(const std::string& text, double patience = 10) {
    // The ending is in capitals, so each drawing also shows that the case of the name doesn't
    // matter.
    EXPECT_TRUE(WriteFile(folder / "drawing.SVG", text));
    return Load("drawing.SVG", patience);
  }
  std::string Bytes(const std::string& name) {
    std::string bytes;
    EXPECT_TRUE(ReadFile(folder / name, 1 << 30, bytes));
    return bytes;
  }

  const TemporaryFolder folder;
  const Picture fields = FourFields(64, 48);
  Picture picture;
};

TEST_F(LoadPictureTest, PhotosStandUprightHoweverTheCameraWasHeld) {
  // How the fields have to be stored so that orientations 1 to 8 bring them upright. For 6 the
  // picture is turned right: the stored GWRB has red at the lower left, which lands at the upper
  // left.
  const char* stored[] = {"RGBW", "GRWB", "WBGR", "BWRG", "RBGW", "GWRB", "WGBR", "BRWG"};
  for (int orientation = 1; orientation <= 8; ++orientation) {
    // Orientations 5 to 8 swap the sides, so 48 by 64 is stored to get 64 by 48.
    const bool lying = orientation > 4;
    const Picture held = FourFields(lying ? 48 : 64, lying ? 64 : 48, stored[orientation - 1]);
    WriteJpeg(folder / "a.jpg", held, {.exifOrientation = orientation});
    EXPECT_EQ(Load("a.jpg"), "64x48 RGBW") << orientation;
    WriteHeic(folder / "a.heic", held, orientation);
    EXPECT_EQ(Load("a.heic"), "64x48 RGBW") << orientation;
  }
}

TEST_F(LoadPictureTest, EveryKindOfPhotoHasItsColours) {
  WriteJpeg(folder / "progressive.png", fields, {.progressive = true});  // its content counts
  EXPECT_EQ(Load("progressive.png"), "64x48 RGBW");
  for (const auto inks : {JpegKind::Inks, JpegKind::ReversedInks}) {
    WriteJpeg(folder / "inks.jpg", fields, {.colours = inks});
    EXPECT_EQ(Load("inks.jpg"), "64x48 RGBW") << inks;
  }
  // Grey can't hold the four colours, so black and white fields take their place.
  WriteJpeg(folder / "grey.jpg", FourFields(64, 48, "KWWK"), {.colours = JpegKind::Grey});
  EXPECT_EQ(Load("grey.jpg"), "64x48 KWWK");
  for (const auto kind : {PngKind::Plain, PngKind::Palette, PngKind::Deep, PngKind::Interlaced}) {
    WritePng(folder / "a.png", fields, kind);
    EXPECT_EQ(Load("a.png"), "64x48 RGBW");
    // PNG loses nothing, so each pixel has to match; for JPEG the four fields are enough.
    EXPECT_EQ(picture.pixels, fields.pixels);
  }
}

TEST_F(LoadPictureTest, TransparencyDarkens) {
  WritePng(folder / "a.png", {1, 1, {200, 100, 255, 51}});
  Load("a.png");
  // Colours are multiplied by alpha: 200 * 51 / 255 = 40. Alpha itself stays 51.
  EXPECT_EQ(picture.pixels, (std::vector<uint8_t>{40, 20, 51, 51}));
}

TEST_F(LoadPictureTest, LargePicturesShrinkToTheMeanOfWhatTheyShow) {
  Picture large = FourFields(3000, 750);
  // Flips the red of column 1700, which is 0 in the green field, to 255.
  for (int y = 0; y < 750; ++y) large.pixels[(y * 3000 + 1700) * 4] ^= 255;  // a line one pixel wide
  WritePng(folder / "a.png", large);
  // The longer side comes down to 2048 and the other follows: 750 * 2048 / 3000 = 512.
  EXPECT_EQ(Load("a.png"), "2048x512 RGBW");
  const Picture rows = picture;
  int line = 0;
  // Adds up what red row 100 has beyond the plain fields, where the left 1024 pixels are red.
  for (int x = 0; x < 2048; ++x) line += picture.pixels[(100 * 2048 + x) * 4] - (x < 1024 ? 255 : 0);
  // A mean keeps the line's share of light, 255 * 2048 / 3000 = 174, even when two pixels divide
  // it. Picking single pixels would give 255 or 0.
  EXPECT_NEAR(line, 255 * 2048 / 3000, 1);
  WritePng(folder / "a.png", large, PngKind::Interlaced);
  EXPECT_EQ(Load("a.png"), "2048x512 RGBW");
  // An interlaced PNG comes in passes over the whole picture and not row by row, but has to shrink
  // to the same pixels.
  EXPECT_EQ(picture.pixels, rows.pixels);
  WriteJpeg(folder / "a.jpg", large);
  EXPECT_EQ(Load("a.jpg"), "2048x512 RGBW");
}

constexpr char kFourRectangles[] =
    "<rect width='32' height='24' fill='red'/><rect x='32' width='32' height='24' fill='lime'/>"
    "<rect y='24' width='32' height='24' fill='blue'/><rect x='32' y='24' width='32' height='24' "
    "fill='white'/>";

TEST_F(LoadPictureTest, DrawingsHaveTheirOwnSize) {
  // Width and height decide, then the viewBox, and with neither the extent of what is drawn. An
  // inch is 96 pixels, and large sizes shrink to 2048 with their shape kept.
  const struct {
    const char* attributes;
    const char* expected;
  } cases[] = {
      {"width='64' height='48'", "64x48 RGBW"},
      {"viewBox='0 0 64 48'", "64x48 RGBW"},
      {"width='100%' height='100%' viewBox='0 0 64 48'", "64x48 RGBW"},
      {"", "64x48 RGBW"},
      {"width='1in' height='0.75in' viewBox='0 0 64 48'", "96x72 RGBW"},
      {"width='20000' height='15000' viewBox='0 0 64 48'", "2048x1536 RGBW"},
      {"width='0' height='48'", "The SVG does not contain a renderable image."},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(LoadSvg(std::string("<svg xmlns='http://www.w3.org/2000/svg' ") + c.attributes + ">" +
                      kFourRectangles + "</svg>"),
              c.expected)
        << c.attributes;
  }
  // Somewhere else than at the origin, and tiny.
  EXPECT_EQ(LoadSvg("<svg xmlns='http://www.w3.org/2000/svg'><g transform='translate(-500 90)'>" +
                    std::string(kFourRectangles) + "</g></svg>"),
            "64x48 RGBW");
  LoadSvg(
      "<svg xmlns='http://www.w3.org/2000/svg' width='0.4' height='0.4'><rect width='9' height='9'/></svg>");
  // A side of 0.4 is raised to one pixel: 1 * 10 + 1 = 11.
  EXPECT_EQ(picture.width * 10 + picture.height, 11);
}

TEST_F(LoadPictureTest, DrawingsReadNoOtherFile) {
  // The file is there and holds the four fields, so reading it would show them instead of black.
  WritePng(folder / "secret.png", fields);
  const std::string start = "<svg xmlns='http://www.w3.org/2000/svg' width='64' height='48'>";
  for (const std::string& address :
       {"secret.png"s, (folder / "secret.png").string(), "file://" + (folder / "secret.png").string()})
    EXPECT_EQ(LoadSvg(start + "<image style='display:inline !important' width='64' height='48' href='" +
                      address + "'/></svg>"),
              "64x48 KKKK");
  // The entity from outside must add nothing, while the rest of the drawing is still shown.
  EXPECT_EQ(LoadSvg("<!DOCTYPE svg [<!ENTITY e SYSTEM 'file://" + (folder / "secret.png").string() + "'>]>" +
                    start + "&e;" + kFourRectangles + "</svg>"),
            "64x48 RGBW");
}

TEST_F(LoadPictureTest, FilesThatNoOneWouldSendOnPurpose) {
  const std::string unreadable = "This image could not be decoded.";
  const std::string nothing = "The SVG does not contain a renderable image.";
  // Headers that claim 60,000 x 60,000 pixels.
  WritePngHeader(folder / "a.png", 60000, 60000);
  EXPECT_EQ(Load("a.png"), "This image has too many pixels.");
  WriteJpeg(folder / "a.jpg", fields);
  std::string jpeg = Bytes("a.jpg");
  const size_t frame = jpeg.find("\xFF\xC0");
  ASSERT_NE(frame, std::string::npos);
  // The sides come 5 bytes behind the start of the frame marker; EA60 is 60000. As four bytes a
  // pixel this would take 14.4 GB, so the header alone has to be enough to refuse.
  jpeg.replace(frame + 5, 4, "\xEA\x60\xEA\x60");
  ASSERT_TRUE(WriteFile(folder / "a.jpg", jpeg));
  EXPECT_EQ(Load("a.jpg"), "This image has too many pixels.");

  ASSERT_TRUE(WriteFile(folder / "text.png", "no picture"));
  EXPECT_EQ(Load("text.png"), unreadable);
  ASSERT_TRUE(WriteFile(folder / "empty.heic", ""));
  EXPECT_EQ(Load("empty.heic"), unreadable);
  EXPECT_EQ(Load("missing.jpg"), unreadable);
  // A plain open for reading waits on a pipe that no one writes to, so the loader has to notice
  // that this is no ordinary file.
  ASSERT_EQ(mkfifo((folder / "pipe").c_str(), 0600), 0);
  EXPECT_EQ(Load("pipe"), unreadable);

  EXPECT_EQ(LoadSvg(""), "The SVG file is empty or too large.");
  // The first bytes of a JPEG, and below those of a gzip file. The name makes both drawings, so
  // they get the message for drawings.
  EXPECT_EQ(LoadSvg("\xFF\xD8\xFF\xE0"), nothing);
  EXPECT_EQ(LoadSvg("\x1F\x8B\x08"), nothing);
  EXPECT_EQ(Load("missing.svg"), "The SVG file could not be opened.");
}

// Each loads, more or less whole, or says why not.
TEST_F(LoadPictureTest, CutAndDamagedFilesEndInAPictureOrAMessage) {
  const Picture larger = FourFields(300, 200);
  // Names without an ending: the kind has to be found in the content.
  WriteJpeg(folder / "0", larger, {.exifOrientation = 6});
  WriteJpeg(folder / "1", larger, {.progressive = true});
  WritePng(folder / "2", larger);
  WritePng(folder / "3", larger, PngKind::Interlaced);
  WriteHeic(folder / "4", larger, 8);
  // A fixed start makes the damage the same in each run, so a failure can be repeated.
  uint32_t random = 1;
  for (int file = 0; file < 5; ++file) {
    const std::string bytes = Bytes(std::to_string(file));
    int pictures = 0;
    for (int i = 0; i < (file == 4 ? 20 : 40); ++i) {
      std::string damaged = bytes;
      if (i < 10) {
        // From nothing up to nine tenths of the file.
        damaged.resize(bytes.size() * i / 10);
      } else {
        for (int k = 0; k < 4; ++k) {
          random = random * 1664525 + 1013904223;
          // The low bits of such a generator repeat quickly, so the place is taken from the bits
          // above them.
          damaged[(random >> 8) % damaged.size()] = static_cast<char>(random >> 24);
        }
      }
      ASSERT_TRUE(WriteFile(folder / "damaged", damaged));
      // In a size such as 300x200 the x comes within the first five signs. In the message about
      // too many pixels it comes far later, and without any x find gives a huge number.
      pictures += Load("damaged").find('x') < 5;
    }
    EXPECT_GT(pictures, 0) << file;
  }
}

TEST_F(LoadPictureTest, DrawingsThatRepeatThemselvesHoldUpNobody) {
  std::string text =
      "<svg xmlns='http://www.w3.org/2000/svg' width='2000' height='2000'><defs>"
      "<circle id='a0' r='900' fill-opacity='.01' stroke='red' stroke-dasharray='1'/>";
  // Each group uses the one before six times, so a short text asks for 6 * 6 * 6 = 216 circles.
  // The outline of each is over 5600 long and cut into dashes of length 1.
  for (int i = 1; i <= 3; ++i) {
    const std::string last = "<use href='#a" + std::to_string(i - 1) + "' x='1'/>";
    text += "<g id='a" + std::to_string(i) + "'>";
    for (int k = 0; k < 6; ++k) text += last;
    text += "</g>";
  }
  EXPECT_EQ(LoadSvg(text + "</defs><use href='#a3'/></svg>", 0.05), "This image takes too long to decode.");
  // A drawing that was given up must not spoil the next one.
  EXPECT_EQ(LoadSvg(std::string("<svg xmlns='http://www.w3.org/2000/svg'>") + kFourRectangles + "</svg>"),
            "64x48 RGBW");
}

// Each mask needs a picture of its own while the next one within it is drawn.
TEST_F(LoadPictureTest, DrawingsThatWantAllMemoryDontGetIt) {
  // At four bytes a pixel one picture of 2048 by 2048 takes 16 MiB, so 450 at once would need
  // about 7 GB.
  constexpr int kMasks = 450;
  std::string text = "<svg xmlns='http://www.w3.org/2000/svg' width='2048' height='2048'><defs>";
  for (int i = 0; i < kMasks; ++i) {
    text += "<mask id='m" + std::to_string(i) + "'><rect width='2048' height='2048' fill='white'" +
            (i ? " mask='url(#m" + std::to_string(i - 1) + ")'" : "") + "/></mask>";
  }
  // The name m449 is kMasks - 1 and has to change along with it.
  const std::string end = "</defs><rect width='2048' height='2048' mask='url(#m449)'/></svg>";
  // Any message without an x will do; the one about too many pixels has an x and would fail here.
  EXPECT_EQ(LoadSvg(text + end).find('x'), std::string::npos);
  EXPECT_EQ(LoadSvg(std::string("<svg xmlns='http://www.w3.org/2000/svg'>") + kFourRectangles + "</svg>"),
            "64x48 RGBW");
}

}  // namespace
