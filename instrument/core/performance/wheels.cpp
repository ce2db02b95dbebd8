/*
 * Decides for each block whether it hears the hand or the song's lines. Turning, joining and the
 * song's progress change the hands and lines, and then Show publishes what is in the hand for
 * other readers. HearsHand makes the choice for both Show and Heard.
 */
#include "instrument/core/performance/wheels.h"

#include <algorithm>
#include <cmath>

#include "instrument/sequencer/recorded_moves.h"

namespace {
constexpr double kPassing = 0.1;  // seconds: a hand that bends from up to down doesn't let go on its way
}

void Wheels::Turn(Kind wheel, int blocks, double to) {
  for (int b = 0; b < EngineView::kBlocks; ++b) {
    const auto& lines = mLines[wheel][b];
    // The passed points of both lines are noted with the turn; Heard compares them to see whether
    // a next point has come.
    if (blocks >> b & 1) mHands[wheel][b] = {to, 0, true, {lines[kOwn].point, lines[kOfAll].point}};
  }
  mView.wheels[wheel].store(static_cast<float>(to), std::memory_order_relaxed);
  Show();
}

void Wheels::Join(int blocks) {
  for (int wheel = 0; wheel < EngineView::kWheels; ++wheel) {
    for (int b = 0; b < EngineView::kBlocks; ++b) {
      // Only the position is taken over. It doesn't count as a turn, so a line of the song stays
      // in charge.
      if (blocks >> b & 1) mHands[wheel][b].stands = mView.wheels[wheel].load(std::memory_order_relaxed);
    }
  }
  Show();
}

void Wheels::FollowSong(const Lines& lines, std::optional<Whose> recorded, double seconds) {
  for (size_t wheel = 0; wheel < mHands.size(); ++wheel) {
    for (size_t b = 0; b < mHands[wheel].size(); ++b) {
      Hand& hand = mHands[wheel][b];
      hand.rested += seconds;
      for (int whose = 0; whose < kWhose; ++whose) {
        // A smaller count means that the line started over. A turn at point 3 must not match when
        // the new pass reaches 3 again. This needs the old lines, so it comes before they are
        // replaced.
        const bool beginsAnew = lines[wheel][b][whose].point < mLines[wheel][b][whose].point;
        if (beginsAnew) hand.points[whose] = -1;
      }
    }
  }
  mLines = lines;
  mRecorded = recorded;
  Show();
}

void Wheels::BeginSong() {
  for (auto& wheel : mHands) {
    for (Hand& hand : wheel) hand.hasTurned = false;
  }
  Show();
}

void Wheels::LeaveSong(int blocks) {
  for (auto& wheel : mLines) {
    for (int b = 0; b < EngineView::kBlocks; ++b) {
      if (blocks >> b & 1) wheel[b] = {};
    }
  }
  Show();
}

bool Wheels::IsAtRest(Kind wheel) const {
  return std::all_of(mHands[wheel].begin(), mHands[wheel].end(),
                     [](const Hand& hand) { return hand.stands == 0; });
}

bool Wheels::HearsHand(Kind wheel, int block) const {
  const Hand& hand = mHands[wheel][block];
  const auto& lines = mLines[wheel][block];
  if (lines[kOwn].point < 0 && lines[kOfAll].point < 0) return true;
  const bool isHeld = !velmora_seq::StandsAtRest(hand.stands);
  const bool isPassing = !mRecorded && hand.rested < kPassing;
  return hand.hasTurned && (isHeld || isPassing);
}

double Wheels::Heard(Kind wheel, int block) const {
  const Hand& hand = mHands[wheel][block];
  const bool hears = HearsHand(wheel, block);
  if (hears && !mRecorded) return hand.stands;
  double heard = 0;
  for (int whose = 0; whose < kWhose; ++whose) {
    const Line& line = mLines[wheel][block][whose];
    // A hand back at rest still holds the recorded line at 0 until that line's next point.
    const bool waits = hand.hasTurned && hand.points[whose] == line.point;
    // With the own line recorded at 0.8, the hand at 0.3 and the line of all at -0.5, the values
    // are 0.3 and -0.5, and -0.5 is heard.
    const double value = mRecorded != whose || !(hears || waits) ? line.value : hears ? hand.stands : 0;
    if (std::fabs(value) > std::fabs(heard)) heard = value;
  }
  return heard;
}

void Wheels::Show() {
  for (int wheel = 0; wheel < EngineView::kWheels; ++wheel) {
    for (int b = 0; b < EngineView::kBlocks; ++b) {
      const auto kind = static_cast<Kind>(wheel);
      const double inHand = HearsHand(kind, b) ? mHands[wheel][b].stands : 0;
      mView.wheelsInHand[wheel][b].store(static_cast<float>(inHand), std::memory_order_relaxed);
    }
  }
}
