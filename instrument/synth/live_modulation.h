#pragma once

#include <memory>
#include <utility>

#include "instrument/synth/modulation.h"
#include "instrument/synth/row_math.h"

// The links that a block plays with, and their way from one list to the next: what comes, goes or gets
// another depth under a held note glides. A list that arrives meanwhile waits, and only the newest does.
// [audio thread]
class LiveModulation {
 public:
  // Takes a new list; without `glides` at once. Gives what is no longer needed, to be freed elsewhere.
  std::unique_ptr<Modulation> Swap(std::unique_ptr<Modulation> next, bool glides);
  // Whatever is on its way is there.
  void Arrive();

  uint32_t Used() const { return mNow->Used() | (mBefore ? mBefore->Used() : 0); }
  bool Uses(int source) const { return Used() >> source & 1; }
  bool Empty() const { return mNow->Empty() && !mBefore && !mNext; }
  bool Links(int destination) const {
    return mNow->Links(destination) || (mBefore && mBefore->Links(destination));
  }
  // Calls take(destination) for those that are linked.
  template <class Take>
  void ForDestinations(Take&& take) const {
    for (const int d : mNow->Destinations()) take(d);
    if (!mBefore) return;
    for (const int d : mBefore->Destinations()) take(d);
  }

  // As Modulation has them. The first one is true when a glide has ended.
  bool BeginPiece(const ModSources& sources, uint32_t shared, double sampleRate, int n);
  ModValue Shared(int destination, Row& row) const;
  ModValue Sum(int destination, const ModSources& own, Row& row, int first, int n) const;
  ModValue Total(int destination, const ModSources& sources, Row& row, int n) const;

 private:
  void Spend(std::unique_ptr<Modulation> list);
  ModValue Between(int destination, const ModValue& before, const ModValue& now, Row& row, int first,
                   int n) const;

  std::unique_ptr<Modulation> mNow = std::make_unique<Modulation>();
  std::unique_ptr<Modulation> mBefore;  // while it fades out
  std::unique_ptr<Modulation> mNext, mSpent;
  double mTime = 0;  // of the glide, 0 to 1
  Slide mPart;       // of the new list, during the piece
  int mFrames = 1;   // of the piece
};
