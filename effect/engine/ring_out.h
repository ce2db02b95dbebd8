#pragma once

namespace velmora_fx {

// How long the effects go on after the input has fallen silent: the longer, the louder it was. In the last
// three seconds they fade, then they rest. Every frame counts, so the length of the host's buffers can't be
// heard. [audio thread]
class RingOut {
 public:
  void Reset(double sampleRate);

  // The next frames of the input. `echoSpan`: seconds after a sound in which an echo may still begin.
  void Hear(const double* left, const double* right, int frames, double echoSpan);
  bool Rests() const { return mRests; }
  // What the effects made of them. True when nothing will follow: the effects can be silenced.
  bool Fade(double* left, double* right, int frames);

 private:
  double mSampleRate = 44100, mFall = 1;
  double mLevel = 0;     // of the input, lately
  double mLength = 0;    // frames from the last sound to the end
  double mEchoSpan = 0;  // frames
  double mSilent = 0;    // frames since the last sound, at the end of the input that was heard
  double mQuiet = 0;     // frames since the effects were heard
  bool mRests = true;
};

}  // namespace velmora_fx
