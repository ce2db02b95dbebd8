#pragma once

#include <array>
#include <optional>

#include "instrument/core/audio/engine_view.h"

// The one place that knows where the wheels stand. A block hears the hand. Where the song has a line for the
// wheel, it hears that, until a hand turns the wheel, and again once the wheel has come to rest. Of its own
// line and that of all blocks, the one counts that is farther from rest. While the wheel is recorded, the
// hand takes the place of the line that gets it, up to that line's next point, as it will in the take: that
// gives back what was heard. [with the state lock held]
class Wheels {
 public:
  explicit Wheels(EngineView& view) : mView(view) {}

  // Pitch bend goes from -1 to 1, the mod wheel from 0 to 1.
  using Kind = EngineView::Wheel;
  struct Line {
    double value = 0;
    int point = -1;  // how many of its points have passed; -1: there is no line
  };
  enum Whose { kOwn, kOfAll, kWhose };
  using Lines = std::array<std::array<std::array<Line, kWhose>, EngineView::kBlocks>, EngineView::kWheels>;

  void Turn(Kind wheel, int blocks, double to);
  void Join(int blocks);  // they hear the wheels as these stand now
  // For so long. These lines take what is turned; none while nobody records.
  void FollowSong(const Lines& lines, std::optional<Whose> recorded, double seconds);
  // Its lines count from now on, wherever the wheels stand.
  void BeginSong();
  // It rests: the hands bend these blocks alone.
  void LeaveSong(int blocks);
  bool IsAtRest(Kind wheel) const;  // in all hands
  double Heard(Kind wheel, int block) const;

 private:
  struct Hand {
    double stands = 0;
    double rested = 0;                          // seconds
    bool hasTurned = false;                     // since the song began
    std::array<int, kWhose> points = {-1, -1};  // of the lines, when it did so last
  };
  bool HearsHand(Kind wheel, int block) const;
  void Show();

  EngineView& mView;
  std::array<std::array<Hand, EngineView::kBlocks>, EngineView::kWheels> mHands;
  Lines mLines;
  std::optional<Whose> mRecorded;
};
