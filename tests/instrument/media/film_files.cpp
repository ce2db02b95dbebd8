/*
 * Makes the test films with ffmpeg, and draws and reads the numbers in their pictures. MakeFilms
 * collects the films that aren't in the temporary folder yet, joins the pieces from Command and
 * Finish into one shell command and runs it; FilmPath does this for a single film. A number is
 * shown as ten bars, lowest bit on the left, above a red field. Command draws this form as an
 * ffmpeg filter and NumberedFrame in memory, and NumberIn reads both, so the three have to change
 * together.
 */
#include "instrument/media/film_files.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <string_view>
#include <vector>

#include "support/temporary_folder.h"

namespace {

struct Recipe {
  // Joined directly to the film's own filters, so it is empty or begins with a comma.
  const char* filters;
  const char* options;
  int sound = 0;  // 1 starts a second late, -1 means none
};
constexpr Recipe kRecipes[] = {
    {"", "-c:v libx264 -preset ultrafast -tune zerolatency -g 250 -keyint_min 250"},
    {"",
     "-c:v libx265 -preset ultrafast -x265-params "
     "log-level=none:keyint=24:min-keyint=24:open-gop=1:bframes=4:scenecut=0:b-adapt=0:pools=none:frame-"
     "threads=1"},
    {"", "-c:v libvpx-vp9 -deadline realtime -cpu-used 8 -g 60 -c:a libopus"},
    {"", "-c:v libvpx-vp9 -deadline realtime -cpu-used 8 -g 60 -c:a libopus -f webm"},
    {"", "-c:v mpeg4 -q:v 3 -bf 2 -g 50 -c:a pcm_s16le -ar 192000"},
    {"", "-c:v libx264 -preset veryfast -g 60"},
    {"", "-c:v libx264 -preset veryfast -g 60 -vsync vfr", -1},
    {",transpose=cclock", "-c:v libx264 -preset ultrafast"},
    {",scale=320:64,setsar=2", "-c:v libx264 -preset ultrafast -c:a aac -ar 96000"},
    {"", "-c:v libx264 -preset ultrafast", 1},
    {"", "-c:v libx264 -preset ultrafast", -1},
    {"", "-c:v mjpeg -q:v 3 -c:a pcm_s16le"},
};
// Compares only how many there are. RecipeOf goes by the index, so a recipe has to stand at the
// same position as its film.
static_assert(std::size(kRecipes) == std::size(kFilms));

const TemporaryFolder& Folder() {
  static const TemporaryFolder folder;
  return folder;
}

const Recipe& RecipeOf(const TestFilm& film) {
  for (size_t i = 0; i < std::size(kFilms); ++i) {
    if (std::string_view(kFilms[i].name) == film.name) return kRecipes[i];
  }
  std::abort();
}

// One row of pictures with their numbers goes into all films at their own pace.
std::string Command(std::span<const TestFilm> films) {
  // Ten dots side by side stand for the bits of the picture number N: dot X is white (235) where
  // bit X is set, else black (16), so picture 5 has dots 0 and 2 white. Scaling with neighbor
  // keeps the edges sharp and makes bars 64 wide. With the red field below, a picture has 640x64.
  std::string graph =
      "color=black:s=10x2:r=25:d=30,geq=lum='if(mod(floor(N/pow(2,X)),2),235,16)':cb=128:cr=128,"
      "scale=640:32:flags=neighbor[bars];color=red:s=640x32:r=25:d=30,format=yuv420p[field];"
      "[bars][field]vstack,setsar=1,split=" +
      std::to_string(films.size());
  std::string ways, outputs;
  for (size_t i = 0; i < films.size(); ++i) {
    const TestFilm& film = films[i];
    const Recipe& recipe = RecipeOf(film);
    const std::string number = std::to_string(i), rate = std::to_string(film.rate);
    graph += "[a" + number + "]";
    // In units of 1/90000 second a picture at 25 a second takes 3600. With pauses, N + floor(N/3)
    // puts pictures 0 to 3 at steps 0, 1, 2 and 4, just as TestFilm::Begin counts. Those films go
    // without fps, which would fill the pauses with repeated pictures.
    ways += ";[a" + number + "]trim=end_frame=" + std::to_string(film.pictures) +
            ",settb=1/90000,setpts='(N" + (film.pauses ? "+floor(N/3)" : "") + ")/TB/" + rate + "'" +
            (film.pauses ? "" : ",fps=" + rate) + recipe.filters + "[v" + number + "]";
    outputs += " -map '[v" + number + "]' -t " + std::to_string(film.Length());
    // The number is that of the ffmpeg input: 0 has the clicks on time, 1 the same clicks shifted
    // by -itsoffset.
    if (recipe.sound >= 0) outputs += " -map " + std::to_string(recipe.sound) + ":a";
    outputs += std::string(" -threads 1 ") + recipe.options + " " + film.name;
  }
  const std::string clicks = " -f lavfi -i \"aevalsrc='if(lt(mod(t,1),0.005),0.9,0)':s=44100:d=30\"";
  return "ffmpeg -nostdin -v error -y" + clicks + " -itsoffset 1" + clicks + " -filter_complex \"" + graph +
         ways + "\"" + outputs;
}

// ffmpeg marks a film as lying only when it copies it, and leaves out the length only when it can't go back.
std::string Finish(const TestFilm& film) {
  const std::string name = film.name;
  // ffmpeg can't write to the file it reads, so the film moves to another name first.
  const std::string copy = " && mv " + name + " first && ffmpeg -nostdin -v error -y -i first -c copy ";
  if (name == "turned.mp4") return copy + "-metadata:s:v rotate=270 " + name;
  if (name == "pipe.webm") return copy + "-f webm pipe: | cat > " + name;
  return "";
}

}  // namespace

int TestFilm::PictureAt(double seconds) const {
  // Rounding can leave a moment just before the beginning it stands for, hence the microsecond.
  // Moments before the film give picture 0, those after it the last one.
  int picture = 0;
  while (picture + 1 < pictures && Begin(picture + 1) <= seconds + 1e-6) ++picture;
  return picture;
}

void MakeFilms(std::span<const TestFilm> wanted) {
  std::vector<TestFilm> films;
  for (const TestFilm& film : wanted) {
    if (!std::filesystem::exists(Folder() / film.name)) films.push_back(film);
  }
  if (films.empty()) return;
  std::string command = "cd '" + Folder().Path().string() + "' && " + Command(films);
  for (const TestFilm& film : films) command += Finish(film);
  // Leaves only this function when it fails; FilmPath returns its path all the same.
  ASSERT_EQ(std::system(command.c_str()), 0) << command;
}

std::filesystem::path FilmPath(const TestFilm& film) {
  MakeFilms({&film, 1});
  return Folder() / film.name;
}

VelmoraVideoMedia::Frame NumberedFrame(int number, int width, int height) {
  // All bytes start at 255. The loop sets three of four, so alpha stays full.
  VelmoraVideoMedia::Frame frame{width, height, 0, std::vector<uint8_t>(size_t(width) * height * 4, 255)};
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      uint8_t* pixel = &frame.pixels[(size_t(y) * width + x) * 4];
      // x * 10 / width is the bar, 0 to 9, and the shift brings its bit down. At width 320, x = 70
      // lies in bar 2, which is white for the number 5.
      const bool red = y >= height / 2, white = number >> (x * 10 / width) & 1;
      pixel[0] = red || white ? 255 : 0;
      pixel[1] = pixel[2] = !red && white ? 255 : 0;
    }
  }
  return frame;
}

int NumberIn(const VelmoraVideoMedia::Frame& frame) {
  if (!frame.IsWellFormed()) return -1;
  const auto at = [&](double x, double y) {
    const int column = static_cast<int>(x * frame.width), row = static_cast<int>(y * frame.height);
    return &frame.pixels[(size_t(row) * frame.width + column) * 4];
  };
  for (const double x : {0.1, 0.5, 0.9}) {
    const uint8_t* field = at(x, 0.75);
    if (field[0] < 245 || field[1] > 10 || field[2] > 10 || field[3] != 255) return -1;
  }
  int number = 0;
  for (int bar = 0; bar < 10; ++bar) {
    // Read in the middle of the bar, away from edges that scaling and compression blur. Values
    // from 41 to 214 are neither black nor white, and the whole picture then counts as unreadable.
    const uint8_t value = at((bar + 0.5) / 10, 0.25)[1];
    if (value > 40 && value < 215) return -1;
    number |= (value > 127) << bar;
  }
  return number;
}
