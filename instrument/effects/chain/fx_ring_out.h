#pragma once

// Whether the pedals of one block still ring after the block itself has fallen silent: until nothing has come
// out of them for as long as an echo may take to return.
class FXRingOut {
 public:
  void Sound() {
    mRings = true;
    mQuiet = 0;
  }
  // A slice in which nothing came in. `peak`: the loudest that came out lately. `echoSpan`: see FXTail.
  void Silence(double peak, double seconds, double echoSpan) {
    mQuiet = peak > kInaudible ? 0 : mQuiet + seconds;
    if (mQuiet > echoSpan) mRings = false;
  }
  bool Rings() const { return mRings; }

 private:
  static constexpr double kInaudible = 1e-5;
  bool mRings = false;
  double mQuiet = 0;  // seconds
};
