#pragma once

struct FXRoom;

// One effect. It knows neither the pedals around it nor the instrument: values, tempo and swing are handed
// in. Whoever owns it sees to it that only one thread uses it at a time.
//
// A new unit is set up by Reset, SetParam for all parameters, and Reset again. Afterwards the audio thread
// may call everything but a Reset with a new rate.
class FXBase {
 public:
  static constexpr int kMaxParams = 16;

  FXBase();
  virtual ~FXBase() = default;
  FXBase(const FXBase&) = delete;
  FXBase& operator=(const FXBase&) = delete;

  // Takes all memory that the unit can need at this rate and leaves the one start state for the values it
  // has: silent, nothing gliding, the random source at its beginning. Allocates only for a new rate.
  void Reset(double sampleRate);

  // Replaces a slice of the sound. The result doesn't depend on how a sound is cut into slices. Input that
  // isn't finite counts as silence; a unit that fails to give a finite output starts afresh.
  void Process(double* left, double* right, int frames);
  void Process(double& left, double& right) { Process(&left, &right, 1); }

  // The value of a parameter in its own units (dB, %, ms, item), by its place in the registry's row. A value
  // that is already there costs nothing and disturbs nothing; unknown indices and numbers that aren't finite
  // are ignored.
  void SetParam(int index, double value);

  // Some settings need more memory than the unit has, which the audio thread can't make. Until it is there
  // the unit makes do. Frames that are missing; 0: none.
  virtual int MissingFrames() const { return 0; }
  // Swaps in what was made aside.
  virtual void TakeRoom(FXRoom& /*room*/) {}

  // Whether it takes Wait::kFrames before anything comes out, the dry sound too. What is heard beside it has
  // to wait as long.
  virtual bool IsLate() const { return false; }
  // For hosts that make up for it: so late at all times, whatever is set. Before the first sound.
  virtual void StayLate() {}
  // After a Reset: its input has sounded for a while, so nothing may leap.
  virtual void JoinSound() {}

  // Does now what would make the next slice dearer than others.
  virtual void PrepareForRender() {}
  virtual void SetTempo(double /*beatsPerMinute*/, bool /*transportRuns*/) {}
  virtual void SetTransportSwing(double /*amount*/) {}
  virtual void SetFilterOversampling(int /*factor*/) {}

 protected:
  // Takes memory for the rate, if it needs any.
  virtual void Prepare(double /*sampleRate*/) {}
  // Back to the start state, without allocating.
  virtual void Clear() = 0;
  // Only called with a value that is new.
  virtual void Apply(int index, double value) = 0;
  virtual void Render(double* left, double* right, int frames) = 0;

  double SampleRate() const { return mSampleRate; }
  // Of what a frame at 48 kHz leaves, the part that a frame leaves at this rate: both fall in the same time.
  double Kept(double part) const;

 private:
  double mSampleRate = 0;
  double mValues[kMaxParams];
};
