#pragma once

#include <string_view>

namespace editor {

// What the window's keyboards play: the piano's keys from the lowest to the highest, and the note of the
// letter A. They keep together when the piano moves.
struct KeyRange {
  int low = 0, high = 127;
  int letters = 48;

  static constexpr int kLetterSpan = 14, kMostOctaves = 11;
  // The keys that play them, semitone by semitone: by their places on an American keyboard.
  static constexpr std::string_view kLetterKeys = "AWSEDFTGYHUJKOL";

  int Octaves() const;
  // By an octave down or up. While the piano shows all keys, only the letters move.
  bool CanShift(int direction) const;
  void Shift(int direction);
  // One octave less or more, with the letters in sight.
  bool CanResize(int octaves) const;
  void Resize(int octaves);

  bool operator==(const KeyRange&) const = default;

 private:
  bool ShowsAll() const { return low == 0 && high == 127; }
};

}  // namespace editor
