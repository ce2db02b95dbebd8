#pragma once

#include <algorithm>

#include "instrument/effects/fx_base.h"
#include "instrument/effects/param_row.h"
#include "instrument/effects/tail.h"
#include "instrument/effects/units/echo_mix.h"
#include "instrument/effects/units/glide.h"
#include "support/dsp/delay_line.h"

// Echoes, free or in time with the music. A time that changes glides there, which bends the pitch of the
// echoes.
class FXDelay : public FXBase {
 public:
  static const std::span<const FXParamRow> kParams;
  static FXTail Tail(const double* values, double tempo);
  enum Type { kMono, kStereo, kTape, kPingPong, kMulti };

  void PrepareForRender() override;
  void SetTempo(double beatsPerMinute, bool transportRuns) override;
  void SetTransportSwing(double amount) override;
  int MissingFrames() const override { return mMix.IsOpen() ? mMissing : 0; }
  void TakeRoom(FXRoom& room) override;

 private:
  // One side.
  struct Echo {
    DelayLine line;
    int heard = 0;                 // frames since it was emptied: what lies behind them counts as silence
    double delay = 1, target = 1;  // frames
    double moves = 0;              // the part of the way between them in each frame
    double tape = 0;               // low-pass of the tape's feedback

    bool Moving() const { return delay != target; }
    void Arrive() { delay = target; }
    // Frames that can be read before the first of them is written.
    int Run() const { return static_cast<int>(std::min(delay, target)); }
    void Read(double* echoes, int frames);
    void Advance(int frames) {
      line.Advance(frames);
      heard = std::min(heard + frames, 1 << 30);
    }
  };

  void Prepare(double sampleRate) override;
  void Clear() override;
  void Apply(int index, double value) override;
  void Render(double* left, double* right, int frames) override;
  void Retime();
  void Feed(const double* left, const double* right, const double* echoLeft, const double* echoRight,
            int frames);

  double mTimes[2] = {500, 500};  // as the parameters say
  bool mSync = false;
  int mType = kMono;
  double mTapeMoves = 0;  // the part that the low-pass of the tape goes in each frame
  double mTempo = 120;
  double mSwing = 0;
  bool mTransportRuns = false;
  bool mSnap = false;  // playback starts in time, not on the way there
  Glide mFeedback;
  Glide mBounce;  // how much of the input goes to the left line alone
  EchoMix mMix;
  int mLongest = 1, mMissing = 0;  // frames
  Echo mLeft, mRight;
};
