#pragma once

#include <array>

namespace velmora_fx {

// How long the effects go on after the input has fallen silent: the longer, the louder it was. In the last
// three seconds they fade, then they rest. Every frame counts, so the length of the host's buffers can't be
// heard: ask for each piece how long it may be. [audio thread]
class RingOut {
 public:
  static constexpr int kMostFrames = 256;

  void Reset(double sampleRate);
  // `span`: seconds after a sound in which something of it may still begin, or change what comes next.
  void SetSpan(double span) { mSpan = static_cast<int>(span * mSampleRate) + 1; }

  bool Rests() const { return mRests; }
  // The frames of the input that don't end the rest.
  static int SilentFrames(const double* left, const double* right, int frames);
  // How many of the next frames belong together: the end can't come before the last of them.
  int PieceLength(int frames) const;
  // Such a piece of the input.
  void Hear(const double* left, const double* right, int frames);
  // What the effects made of it. True when nothing will follow: the effects can be silenced.
  bool Fade(double* left, double* right, int frames);

 private:
  double mSampleRate = 44100, mFall = 1;
  double mLevel = 0;    // of the input, lately
  int mLength = 0;      // frames from the last sound to the end
  int mSpan = 1;        // frames
  int mSilent = 0;      // frames since the last sound, at the end of the input that was heard
  int mQuiet = 0;       // frames since the effects were heard
  bool mFades = false;  // in the piece at hand
  std::array<double, kMostFrames> mGains{};
  bool mRests = true;
};

}  // namespace velmora_fx
