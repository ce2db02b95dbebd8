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

  // [audio thread] `songMoves`: the host's transport plays, or has gone elsewhere
  void Begin(v3_param_changes** changes, bool songMoves);
  // Sets the values of this frame. Returns the frame where that has to be done again, at most `frames`.
  int Advance(int frame, int frames);
  void End();  // the last points hold, wherever they lie

  // Hosts tell the editor's side of each value that they automate, a little late. True while such a value is
  // older than what the sound has got already. [any thread]
  bool IsAhead(int paramIdx) const;
  // Hosts send what is turned among their own controls as they send automation. But that rests while the song
  // does, and for a moment after it has moved. [any thread]
  bool ComesByHand() const;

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
    Point from, to;
  };
  static constexpr int64_t kNever = std::numeric_limits<int64_t>::min() / 2;
  static int64_t Now();
  // What has come while the song rests: from a hand, or from a lane that was told to play just now? A hand's
  // value comes once, a lane's with each buffer.
  struct Doubt {
    int param;
    bool came = true, moved = true;  // in this buffer
    int repeats = 0;
  };
  void TakePoint(Lane& lane);
  void Set(int param, double normalized);
  void Decide();

  HostedPlugin& mPlugin;
  const Vst3Host& mHost;
  std::vector<Lane> mLanes;
  std::vector<Doubt> mDoubts;
  bool mMayBeByHand = false;                       // the values of this buffer
  std::unique_ptr<std::atomic<int64_t>[]> mSetAt;  // milliseconds, by parameter
  std::atomic<int64_t> mMovedAt{kNever};           // the song, last
};

}  // namespace iplug::vst3
