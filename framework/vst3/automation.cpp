/*
 * Plays the host's parameter queues into the plug-in, spread over the buffer, and judges which
 * changes were made by hand in the host. Begin opens lanes for the queues, Advance sets the values
 * for a frame and returns the frame at which to call it again, and End sets the last values and
 * lets Decide settle the doubts. Lanes keep the host's queue pointers from Begin to End, so the
 * queues must stay valid that long.
 */
#include "framework/vst3/automation.h"

#include <algorithm>
#include <cmath>

namespace iplug::vst3 {
namespace {

constexpr int64_t kLate = 200, kLastValues = 500;  // milliseconds

// These parameters jump at their point; a line from 0 to 3 would pass through 1 and 2.
bool IsSwitch(const IParam& param) {
  return param.Type() == IParam::kTypeBool || param.Type() == IParam::kTypeEnum ||
         param.Type() == IParam::kTypeInt;
}

}  // namespace

Automation::Automation(HostedPlugin& plugin, const Vst3Host& host)
    : mPlugin(plugin), mHost(host), mSetAt(new std::atomic<int64_t>[plugin.ParamCount()]) {
  // One place for each parameter is enough: Begin stops adding lanes at the capacity, and the
  // other two lists hold a parameter at most once, so none of them grows later.
  mLanes.reserve(static_cast<size_t>(plugin.ParamCount()));
  mDoubts.reserve(static_cast<size_t>(plugin.ParamCount()));
  mPlayedParams.reserve(static_cast<size_t>(plugin.ParamCount()));
  for (int i = 0; i < plugin.ParamCount(); ++i) mSetAt[i] = kNever;
}

bool Automation::Has(const IParam& param, double normalized) {
  constexpr double kDigits = 1e-6;
  return param.FromNormalized(normalized) == param.Value() ||
         std::abs(param.GetNormalized() - normalized) < kDigits;
}

int64_t Automation::Now() {
  using namespace std::chrono;
  return duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count();
}

bool Automation::IsAhead(int paramIdx) const {
  return Now() - mSetAt[paramIdx].load(std::memory_order_relaxed) < kLate;
}

// False from a start or jump of the song until more than 20000 frames have played on, and for 500
// ms after it stops. Values that come then count as the song's.
bool Automation::MayComeByHand() const {
  return mPlaysOn.load(std::memory_order_relaxed) ||
         Now() - mMovedAt.load(std::memory_order_relaxed) > kLastValues;
}

void Automation::Begin(v3_param_changes** changes, Song song, int frames) {
  constexpr int64_t kFirstValues = 20'000;  // frames
  mLanes.clear();
  if (song != Song::kRests) mMovedAt.store(Now(), std::memory_order_relaxed);
  mPlayed = song == Song::kPlaysOn ? mPlayed + frames : 0;
  mPlaysOn.store(mPlayed > kFirstValues, std::memory_order_relaxed);
  if (song == Song::kRests) mPlayedParams.clear();
  const int32_t queues = changes ? v3_cpp_obj(changes)->get_param_count(changes) : 0;
  const int64_t now = queues > 0 ? Now() : 0;
  const bool mayBeByHand = queues > 0 && MayComeByHand();
  for (Doubt& doubt : mDoubts) doubt.came = doubt.moved = false;
  for (int32_t i = 0; i < queues && mLanes.size() < mLanes.capacity(); ++i) {
    v3_param_value_queue** queue = v3_cpp_obj(changes)->get_param_data(changes, i);
    if (!queue) continue;
    const int count = v3_cpp_obj(queue)->get_point_count(queue);
    const auto param = static_cast<int>(v3_cpp_obj(queue)->get_param_id(queue));
    const IParam* about = mPlugin.GetParam(param);
    // While the user holds the knob, what comes is the knob's own way, a little late.
    if (count <= 0 || !about || about->Type() == IParam::kTypeNone || mHost.IsHeld(param)) continue;
    mSetAt[param].store(now, std::memory_order_relaxed);
    for (Doubt& doubt : mDoubts) doubt.came |= doubt.param == param;
    Lane& lane = mLanes.emplace_back(Lane{param, IsSwitch(*about), queue, 0, count, mayBeByHand, {}, {}});
    // TakePoint moves this to `from`. With 0.2 now and a point of 0.6 at frame 9, frame 0 gets 0.2
    // + 0.4 * 1 / 10 = 0.24.
    lane.to = {-1, about->GetNormalized()};  // the line begins where the last buffer ended
    TakePoint(lane);
    // At rest mPlayed is 0, which IsPlayed would take for a start or jump. It runs even when
    // isByHand is already false, because it also remembers the parameter.
    if (song != Song::kRests) lane.isByHand &= !IsPlayed(lane);
  }
}

// No hand knows the song's frames, or where it jumps. Lanes that have told themselves so may send single
// values later.
bool Automation::IsPlayed(const Lane& lane) {
  if (std::ranges::find(mPlayedParams, lane.param) != mPlayedParams.end()) return true;
  const bool isPlayed = lane.count > 1 || lane.to.frame > 0 || mPlayed == 0;
  if (isPlayed) mPlayedParams.push_back(lane.param);
  return isPlayed;
}

void Automation::TakePoint(Lane& lane) {
  lane.from = lane.to;
  // Without another readable point, `from` and `to` are equal and the value holds.
  if (lane.next >= lane.count) return;
  int32_t frame = 0;
  double value = 0;
  if (v3_cpp_obj(lane.queue)->get_point(lane.queue, lane.next++, &frame, &value) != V3_OK) return;
  lane.to = {std::max(frame, lane.from.frame), value};
}

void Automation::Set(const Lane& lane, double normalized) {
  if (Has(*mPlugin.GetParam(lane.param), normalized)) return;
  mPlugin.SetParameterFromHost(lane.param, normalized);
  if (!lane.isByHand) return;
  const auto doubt = std::ranges::find(mDoubts, lane.param, &Doubt::param);
  if (doubt == mDoubts.end()) {
    mDoubts.push_back({lane.param});
  } else {
    doubt->moved = true;
  }
}

void Automation::Decide() {
  constexpr int kLaneRepeats = 4, kLaneMoves = 16;  // buffers; hands pause
  std::erase_if(mDoubts, [this](Doubt& doubt) {
    // When no queue comes any more, the change is reported as made by hand, unless the song plays
    // on and the value has moved in 16 buffers or more. A value that stands still for 4 buffers in
    // a row while its queue keeps coming is a lane's, and its doubt is dropped without a report.
    if (!doubt.came && (mPlayed == 0 || doubt.moves < kLaneMoves)) mPlugin.OnTurnedInHost(doubt.param);
    doubt.moves += doubt.moved;
    doubt.repeats = doubt.moved ? 0 : doubt.repeats + 1;
    return !doubt.came || doubt.repeats >= kLaneRepeats;
  });
}

int Automation::Advance(int frame, int frames) {
  int again = frames;
  const int nextPiece = (frame / kPiece + 1) * kPiece;
  for (Lane& lane : mLanes) {
    while (lane.to.frame <= frame && lane.next < lane.count) TakePoint(lane);
    const auto& [from, to] = std::pair(lane.from, lane.to);
    if (to.frame <= frame) {  // it has arrived
      Set(lane, to.value);
    } else if (lane.jumps) {
      Set(lane, from.value);
      // A switch needs the exact frame of its point, not the start of a piece.
      again = std::min(again, to.frame);
    } else if (from.value == to.value) {
      Set(lane, from.value);
      // Nothing changes before the piece that holds the point: if pieces had 32 frames, a point at
      // 100 would give 96.
      again = std::min(again, std::max(nextPiece, to.frame / kPiece * kPiece));
    } else {
      const double way = static_cast<double>(frame - from.frame) / (to.frame - from.frame);
      Set(lane, from.value + (to.value - from.value) * way);
      again = std::min(again, nextPiece);
    }
  }
  return again;
}

void Automation::End() {
  // Takes the points that Advance didn't reach. The buffer so ends on the queue's last value, from
  // which the next buffer's line begins.
  for (Lane& lane : mLanes) {
    while (lane.next < lane.count) TakePoint(lane);
    Set(lane, lane.to.value);
  }
  mLanes.clear();
  Decide();
}

}  // namespace iplug::vst3
