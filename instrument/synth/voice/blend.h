#pragma once

#include <array>
#include <vector>

#include "instrument/synth/mod_value.h"

// What "Blend" makes of two signals: 24 ways, and everything between neighbouring ones. The numbers are those
// of the parameter.
struct BlendMode {
  enum Id : int {
    kOff,
    kMultiply,
    kDarken,
    kAdd,
    kScreen,
    kLighten,
    kOverlay,
    kHardLight,
    kDifference,
    kSubtract,
    kAnd,
    kOr,
    kXor,
    kNot,
    kNand,
    kNor,
    kXnor,
    kGreater,
    kLess,
    kEqual,
    kGate,
    kRectify,
    kFold,
    kSpectral,
    kCount
  };
};

// Blends `with` into the signal, sample by sample. Beyond kFold it stays with kFold: see SpectralBlend. Rows
// are read and written up to the next multiple of 8 frames.
void BlendRows(float* signal, const float* with, const ModValue& mode, int n);

// The last step of "Blend", which mixes the loudness of each frequency. It comes late by the 10.7 ms that it
// looks at, at every sample rate; a blend that moves in or out of it changes over softly. For one voice and
// one other block; knows its own memory only.
class SpectralBlend {
 public:
  // The ways to mix, as in the "Spectral Blend" parameter.
  enum Type : int {
    kSubtract,
    kMultiply,
    kDarken,
    kAdd,
    kScreen,
    kLighten,
    kOverlay,
    kHardLight,
    kDifference
  };

  // Until it has changed over, or back.
  static int StartFrames(double sampleRate) { return 2 * FramesAt(sampleRate); }

  explicit SpectralBlend(double sampleRate);

  // A note begins: nothing sounds on.
  void Reset();

  // The whole range of modes, in place of BlendRows. At most kPieceFrames. Mono without the right rows.
  void Process(float* left, float* right, const float* withLeft, const float* withRight, const ModValue& mode,
               int type, int n);

 private:
  struct Tables;
  struct Look {               // how much power each frequency has
    std::vector<float> a, b;  // in both signals
  };
  struct Channel {
    std::vector<float> a, b;    // the last frames of both signals, as many as a transform looks at
    std::vector<float> out;     // what is still to be played
    std::array<Look, 2> looks;  // the last two
  };
  static int FramesAt(double sampleRate);  // how far a transform looks: 512 at 48 kHz
  static const Tables& TablesFor(int frames);
  void ProcessHop(Channel& channel, int type) const;

  const Tables* mTables;
  std::array<Channel, 2> mChannels;
  int mSize;
  int mWritten = 0;  // frames since the last reset, up to one transform
  int mHop = 0;      // frames since the last transform
  int mPlace = 0;    // in the rings
  float mMix = 0;    // from plain to spectral
  bool mBegins = true, mStereo = false;
};
