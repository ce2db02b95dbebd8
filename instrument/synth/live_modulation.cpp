/*
 * Glides from one list of links to the next by mixing the results of both. Swap parks a new list
 * in mNext; once no glide is running, BeginPiece makes it mNow and the old one mBefore, and works
 * out the new list's part in the piece. Shared, Sum and Total rely on that part, so BeginPiece has
 * to come first. Lists that are done gather in mSpent until Swap hands them out.
 */
#include "instrument/synth/live_modulation.h"

#include <algorithm>

namespace {

constexpr double kGlideSeconds = 0.02;

float Ease(double t) {
  // Flat at both ends, so a glide sets off and arrives softly: 0.25 gives about 0.104, 0.5 gives
  // 0.5.
  return static_cast<float>(t * t * t * (10 + t * (6 * t - 15)));
}

}  // namespace

// What is spent hangs together in a chain, since nothing can be freed or made here.
void LiveModulation::Spend(std::unique_ptr<Modulation> list) {
  if (!list) return;
  list->spentBefore = std::move(mSpent);
  mSpent = std::move(list);
}

std::unique_ptr<Modulation> LiveModulation::Swap(std::unique_ptr<Modulation> next, bool glides) {
  if (!next) return nullptr;
  // A list that was still waiting is spent without having been played.
  Spend(std::exchange(mNext, std::move(next)));
  if (!glides) Arrive();
  return std::move(mSpent);
}

void LiveModulation::Arrive() {
  Spend(std::move(mBefore));
  if (mNext) Spend(std::exchange(mNow, std::move(mNext)));
}

bool LiveModulation::BeginPiece(const ModSources& sources, uint32_t shared, double sampleRate, int n) {
  // mTime reaches 1 in the glide's last piece, which still mixes both lists, so the old one goes
  // with the next piece.
  const bool arrived = mBefore && mTime >= 1;
  if (arrived) Spend(std::move(mBefore));
  if (!mBefore && mNext) {
    mBefore = std::exchange(mNow, std::move(mNext));
    mTime = 0;
  }
  mNow->BeginPiece(sources, shared, n);
  if (mBefore) {
    mBefore->BeginPiece(sources, shared, n);
    const double from = mTime;
    // At 48000 Hz a glide takes 960 frames, so a piece of 64 moves mTime by 1/15.
    mTime = std::min(mTime + n / (kGlideSeconds * sampleRate), 1.0);
    mPart = {Ease(from), Ease(mTime)};
    mFrames = n;
  }
  return arrived;
}

ModValue LiveModulation::Between(int destination, const ModValue& before, const ModValue& now, Row& row,
                                 int first, int n) const {
  // Within the piece the curve is a line: a stretch from frame 16 of 64 begins a quarter of the
  // way along it.
  const float step = (mPart.to - mPart.from) / static_cast<float>(mFrames);
  const Slide part{mPart.from + static_cast<float>(first) * step,
                   mPart.from + static_cast<float>(first + n) * step};
  if (!Modulation::FollowsFrames(destination)) {
    return {before.At(n / 2) + part.to * (now.At(n / 2) - before.At(n / 2))};
  }
  Row to;
  const float* const from = AsRow(before, row, n);
  if (from != row.v) Rows().Copy(row, from, n);
  Rows().Mix(row, AsRow(now, to, n), part, n);
  return {0, row};
}

ModValue LiveModulation::Shared(int destination, Row& row) const {
  const ModValue& now = mNow->Shared(destination);
  return mBefore ? Between(destination, mBefore->Shared(destination), now, row, 0, mFrames) : now;
}

ModValue LiveModulation::Sum(int destination, const ModSources& own, Row& row, int first, int n) const {
  if (!mBefore) return mNow->Sum(destination, own, row, first, n);
  Row before, now;
  return Between(destination, mBefore->Sum(destination, own, before, first, n),
                 mNow->Sum(destination, own, now, first, n), row, first, n);
}

ModValue LiveModulation::Total(int destination, const ModSources& sources, Row& row, int n) const {
  if (!mBefore) return mNow->Total(destination, sources, row, n);
  Row before, now;
  return Between(destination, mBefore->Total(destination, sources, before, n),
                 mNow->Total(destination, sources, now, n), row, 0, n);
}
