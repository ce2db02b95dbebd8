#pragma once

#include <atomic>
#include <chrono>
#include <limits>
#include <memory>
#include <vector>

#include "framework/plugin/hosted_plugin.h"
#include "framework/vst3/vst3_host.h"

namespace iplug::vst3 {

// The values that come along with a buffer. They run in a line from point to point: while one moves, the
// buffer is rendered in small pieces, each with the value of its start. Switches and lists jump.
class Automation {
 public:
  static constexpr int kPiece = 32;

  // It has this value already. Hosts may keep fewer digits, and send back what they were told.
  static bool Has(const IParam& param, double normalized);

  Automation(HostedPlugin& plugin, const Vst3Host& host);

  enum class Song { kRests, kPlaysOn, kJumps };  // the last one also when it starts
  // [audio thread] `frames`: that the buffer has
  void Begin(v3_param_changes** changes, Song song, int frames);
  // Sets the values of this frame. Returns the frame where that has to be done again, at most `frames`.
  int Advance(int frame, int frames);
  void End();  // the last points hold, wherever they lie

  // Hosts tell the editor's side of each value that they automate, a little late. True while such a value is
  // older than what the sound has got already. [any thread]
  bool IsAhead(int paramIdx) const;
  // Hosts send what is turned among their own controls as they send automation. But the values of all lanes
  // come when the song starts, stops or goes elsewhere; what comes later without a lane is a hand's. [any
  // thread]
  bool MayComeByHand() const;

 private:
  struct Point {
    int frame = -1;
    double value = 0;
  };
  struct Lane {
    int param;
    bool jumps;
    v3_param_value_queue** queue;
    int next, count;  // points
    bool isByHand;    // or a lane that was told to play just now
    Point from, to;
  };
  static constexpr int64_t kNever = std::numeric_limits<int64_t>::min() / 2;
  static int64_t Now();
  // What may have come from a hand, or from a lane: a hand's value comes once, a lane's with each buffer.
  struct Doubt {
    int param;
    bool came = true, moved = true;  // in this buffer
    int repeats = 0, moves = 0;
  };
  bool IsPlayed(const Lane& lane);  // by the song
  void TakePoint(Lane& lane);
  void Set(const Lane& lane, double normalized);
  void Decide();

  HostedPlugin& mPlugin;
  const Vst3Host& mHost;
  std::vector<Lane> mLanes;
  std::vector<Doubt> mDoubts;
  std::vector<int> mPlayedParams;                  // since the song has begun
  int64_t mPlayed = 0;                             // frames, since it started or jumped
  std::atomic<bool> mPlaysOn{false};               // for long enough
  std::unique_ptr<std::atomic<int64_t>[]> mSetAt;  // milliseconds, by parameter
  std::atomic<int64_t> mMovedAt{kNever};           // the song, last
};

}  // namespace iplug::vst3
