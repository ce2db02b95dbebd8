/*
 * Shows blocks whose split is on as lanes and turns pulls on them into new low and high keys. The
 * parameters hold the truth: Follow copies them into mLanes for drawing and hit tests, while a
 * drag writes only to the parameters, so the lane moves with the next Follow. One finger at a time
 * holds a lane, from Press to Lift or LetGo.
 */
#include "editor/cards/split_lanes.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <utility>

#include "controls/text.h"
#include "framework/plugin/plugin.h"
#include "instrument/numbers/block_params.h"

namespace editor {
namespace {

using P = BlockParam;

constexpr float kGrace = 14;  // beside a lane's end, which still is the end
constexpr float kLeastForName = 30, kLeastHeight = 11;
// Indexed by block number in Draw, so each block needs an entry here.
constexpr IColor kBlockColors[] = {{255, 0, 255, 255}, {255, 255, 255, 0},  {255, 255, 0, 255},
                                   {255, 50, 255, 50}, {255, 255, 100, 0},  {255, 200, 100, 255},
                                   {255, 255, 50, 50}, {255, 150, 150, 150}};

}  // namespace

std::vector<SplitLanes::Lane> SplitLanes::Read() const {
  std::vector<Lane> lanes;
  const Plugin* plugin = mOwner.Delegate();
  for (int b = 0; plugin && b < kNumBlocks; ++b) {
    const auto value = [&](int param) { return plugin->GetParam(ParamOf(b, param)); };
    if (!value(P::kSplitOn) || !value(P::kSplitOn)->Bool()) continue;
    Lane lane{b, value(P::kSplitLow)->Int(), value(P::kSplitHigh)->Int()};
    // Both ends count as played: 0-60 and 60-127 share key 60 and get two rows, 0-59 and 60-127
    // fit in one. The lane drops a row until nothing there overlaps it.
    const auto isTaken = [&](const Lane& other) {
      return other.row == lane.row && lane.high >= other.low && other.high >= lane.low;
    };
    while (std::any_of(lanes.begin(), lanes.end(), isTaken)) ++lane.row;
    lanes.push_back(lane);
  }
  return lanes;
}

bool SplitLanes::Follow() {
  std::vector<Lane> lanes = Read();
  if (lanes == mLanes) return false;
  mLanes = std::move(lanes);
  return true;
}

IRECT SplitLanes::BoxOf(const Lane& lane) const {
  const IRECT keys = mKeyboard.Keys();
  const float left = mKeyboard.LeftOf(lane.low), right = mKeyboard.RightOf(lane.high);
  if (right <= keys.L || left >= keys.R) return {};
  int last = 0;
  for (const Lane& other : mLanes) last = std::max(last, other.row);
  const Keyboard::Room room = mKeyboard.LaneRoom();
  const auto rows = static_cast<float>(last);
  // The rows share the room left after the gaps. With a height of 88, a gap of 1 and limits 3 and
  // 22, three rows would get 28.7 and are cut to 22, while eight get 10.1, too low for names.
  const float height = std::clamp((room.height - room.gap * rows) / (rows + 1), room.lowest, room.highest);
  const float top = keys.T + 2 + (height + room.gap) * static_cast<float>(lane.row);
  return {left, top, right, top + height};
}

std::optional<SplitLanes::Grip> SplitLanes::Find(float x, float y) const {
  if (!mKeyboard.Keys().Contains(x, y)) return std::nullopt;
  for (const Lane& lane : mLanes) {
    const IRECT box = BoxOf(lane);
    if (box.Empty() || !box.Inset(-kGrace, -2).Contains(x, y)) continue;
    const float toLow = std::fabs(x - box.L), toHigh = std::fabs(x - box.R);
    // A lane 100 wide has 14 at each end to pull and 72 between to move it. One 20 wide is split
    // at its middle into two ends, so from inside it can't be moved whole.
    const float end = std::min(kGrace, box.W() / 2);
    if (toLow > end && toHigh > end) return Grip{lane, Part::kWhole};
    return Grip{lane, toLow <= toHigh ? Part::kLow : Part::kHigh};
  }
  return std::nullopt;
}

// The press opens a gesture: all that it changes is one step back.
bool SplitLanes::Press(float x, float y, uint64_t finger) {
  // Claiming the press keeps a second finger on a lane from playing the key beneath; beside the
  // lanes it still can.
  if (mDrag) return IsHit(x, y);  // another finger holds one already
  const auto grip = Find(x, y);
  if (!grip) return false;
  mDrag = {*grip, mKeyboard.KeyNear(x), finger};
  // Opened on the low key's parameter whichever part is held; Lift must close it on the same one.
  mOwner.Delegate()->BeginInformHostOfParamChangeFromUI(ParamOf(grip->lane.block, P::kSplitLow));
  Highlight(grip->lane.block);
  return true;
}

void SplitLanes::Send(int block, int param, int key) {
  const int number = ParamOf(block, param);
  const IParam* split = mOwner.Delegate()->GetParam(number);
  // Moving within one key sends nothing.
  if (split->Int() != key) mOwner.Delegate()->SendParameterValueFromUI(number, split->ToNormalized(key));
}

bool SplitLanes::Drag(float x, uint64_t finger) {
  if (!mDrag || mDrag->finger != finger) return false;
  const auto& [lane, part] = mDrag->grip;
  const int key = mKeyboard.KeyNear(x);
  const auto now = [this, block = lane.block](int param) {
    return mOwner.Delegate()->GetParam(ParamOf(block, param))->Int();
  };
  // The other end is read afresh, as it may have changed since the press. The ends can meet on one
  // key but never cross.
  if (part == Part::kLow) {
    Send(lane.block, P::kSplitLow, std::min(key, now(P::kSplitHigh)));
  } else if (part == Part::kHigh) {
    Send(lane.block, P::kSplitHigh, std::max(key, now(P::kSplitLow)));
  } else {
    // Measured from the lane and key at the press, so steps don't add up, and limited so that the
    // lane keeps its width. Lane 48-72 held at key 60 and pulled to 127 wants 67 but gets 55, and
    // ends at 103-127.
    const int way = std::clamp(key - mDrag->key, -lane.low, 127 - lane.high);
    Send(lane.block, P::kSplitLow, lane.low + way);
    Send(lane.block, P::kSplitHigh, lane.high + way);
  }
  return true;
}

void SplitLanes::LetGo() {
  if (mDrag) Lift(mDrag->finger);
}

bool SplitLanes::Lift(uint64_t finger) {
  if (!mDrag || mDrag->finger != finger) return false;
  mOwner.Delegate()->EndInformHostOfParamChangeFromUI(ParamOf(mDrag->grip.lane.block, P::kSplitLow));
  // The hold must go before Leave, which does nothing while a lane is held.
  mDrag.reset();
  Leave();
  return true;
}

void SplitLanes::Highlight(int block) {
  if (std::exchange(mHovered, block) != block) mOwner.SetDirty(false);
}

void SplitLanes::Hover(float x, float y) {
  const auto grip = Find(x, y);
  if (!grip) return Leave();
  Highlight(grip->lane.block);
  mOwner.Graphics()->SetMouseCursor(grip->part == Part::kWhole ? ECursor::Hand : ECursor::SizeWE);
}

void SplitLanes::Leave() {
  // A held lane stays lit even when the pointer wanders off it.
  if (mHovered < 0 || mDrag) return;
  Highlight(-1);
  mOwner.Graphics()->SetMouseCursor();
}

void SplitLanes::Draw(IGraphics& g) const {
  for (const Lane& lane : mLanes) {
    const IRECT box = BoxOf(lane);
    if (box.Empty()) continue;
    const bool active = lane.block == mHovered;
    const IColor color = kBlockColors[lane.block];
    g.FillRoundRect(color.WithAlpha(active ? 242 : 178), box, 3);
    g.DrawRoundRect(color.WithAlpha(active ? 255 : 229), box, 3, active ? 2 : 1);
    if (box.W() > kLeastForName && box.H() >= kLeastHeight) {
      // Where the lane is cut off, its name stays in sight.
      const IRECT seen = box.Intersection(mKeyboard.Keys());
      DrawRaisedText(g, {box.H() - 3, COLOR_WHITE, kBoldFont}, "OSC " + std::to_string(lane.block + 1), seen);
    }
    // A quarter of the width within limits: 5 for a lane 20 wide, 7 from 28 on.
    const float handle = std::clamp(0.25f * box.W(), 3.f, 7.f);
    for (const float x : {box.L + 1, box.R - 1 - handle})
      g.FillRoundRect(COLOR_WHITE.WithAlpha(active ? 255 : 216), {x, box.T + 1, x + handle, box.B - 1}, 2);
  }
}

}  // namespace editor
