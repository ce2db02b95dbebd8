#pragma once

#include <filesystem>
#include <span>
#include <string>

#include "instrument/media/video_media.h"

// Films in which every picture shows its own number, as ten bars above a red field, and whose sound clicks
// once a second.
struct TestFilm {
  const char* name;
  double rate;  // pictures a second
  int pictures;
  bool pauses = false;  // every third picture lasts twice as long

  double Begin(int picture) const { return (picture + (pauses ? picture / 3 : 0)) / rate; }
  double Length() const { return Begin(pictures); }
  // The last one that begins no later.
  int PictureAt(double seconds) const;
};

inline constexpr TestFilm kLongGroups{"long.mp4", 25, 750};  // 250 pictures from key picture to key picture
inline constexpr TestFilm kFilms[] = {
    kLongGroups,
    {"overlapping.mp4", 30000 / 1001., 300},  // H.265, pictures of one group lean on the next
    {"vp9.webm", 25, 150},
    {"pipe.webm", 25, 150},  // no length, no list of key pictures
    {"old.avi", 25, 150},
    {"fast.mp4", 120, 240},
    {"varying.mov", 25, 150, true},
    {"turned.mp4", 25, 100},  // recorded with the camera on its side
    {"wide.3gp", 25, 100},    // wide pixels
    {"late.mp4", 25, 150},    // the sound starts a second late
    {"silent.m4v", 25, 100},
    {"keys.mov", 25, 100},  // JPEG pictures
};

// Made when a test asks first, gone with the test program. Who needs several makes them together: that is
// quicker.
std::filesystem::path FilmPath(const TestFilm& film);
void MakeFilms(std::span<const TestFilm> films);

VelmoraVideoMedia::Frame NumberedFrame(int number, int width, int height);
// What the picture shows; -1 when it has not the form of such a picture, or red isn't red.
int NumberIn(const VelmoraVideoMedia::Frame& frame);
