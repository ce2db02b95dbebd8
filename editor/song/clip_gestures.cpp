#include <algorithm>
#include <cmath>
#include <optional>
#include <tuple>

#include "editor/song/song_gestures.h"
#include "instrument/sequencer/clip_drag.h"
#include "instrument/sequencer/clip_edits.h"
#include "support/sample_buffer.h"

// Presses on clips and on the rows below them.
namespace editor {

using namespace velmora_seq;

namespace {

constexpr double kMarqueeAfter = 0.25;
constexpr float kShortestFree = 0.01f;  // beats, for an edge that doesn't snap
constexpr double kHair = 0.001;         // beats

// The blocks' tracks where the clip and its copies lie, bit by bit: the layers of one instrument.
int TracksOfCopies(const Project& song, const Item& clip, int row) {
  int layers = row < kOscTracks ? 1 << row : 0;
  for (int t = 0; t < kOscTracks && clip.linkId != 0; ++t)
    for (const Item& other : song.tracks[t].items) layers |= (other.linkId == clip.linkId) << t;
  return layers;
}

SongPointer PressOf(SongPointer at) {
  std::tie(at.x, at.y) = std::pair(at.pressX, at.pressY);
  return at;
}

// Clips that the hand holds. The song's edit begins with the first move: a click changes nothing.
class HeldClips {
 public:
  HeldClips(SongTools& tools, uint32_t clip) : mTools(tools) {
    tools.model.selection.Add(clip);
    tools.model.ArmChosenTracks();
    tools.model.Touch();
    const Item& item = *tools.model.Clip(clip);
    start = item.start;
    end = start + HeardLength(tools.model.Song(), item);
    hidden = EndOf(item) - end;
    row = tools.model.FocusedRow();
  }
  // False for those that are gone.
  bool Take() {
    if (!mEdit) {
      mEdit.emplace(mTools.model);
      drag = ClipDrag(mEdit->song, mTools.model.selection.Set());
    }
    return !mEdit->IsLost() && !drag.IsEmpty();
  }
  Project& Song() { return mEdit->song; }
  bool IsTaken() const { return mEdit.has_value(); }
  void Arrive(const ClipSet& clips) { mEdit->arrived = clips; }
  // Where a beat of them goes that is pulled to another one. All stop with the first that comes to an end of
  // the song, but whole steps away from a beat that counts as a line.
  double Reach(double from, double to, double onLine, bool isFree) {
    const auto [back, ahead] = drag.Room();
    const double first = from + back, last = from + ahead, step = mTools.model.Grid().step;
    double line = to;
    if (to < first) line = std::min(onLine + SnapUp(first - onLine, step), from);
    if (to > last) line = std::max(onLine + SnapDown(last + kHair - onLine, step), from);
    mProblem = "";
    if (to > last + kHair) mProblem = "The song ends here. BARS makes it longer.";
    if (to < first && line > first + kHair) mProblem = "The first clip has no room before bar 1.";
    return isFree ? to : line;
  }
  void TellProblem(const SongPointer& at) {
    if (*mProblem) mTools.dialogs.TellAt(at.x, at.y, mProblem);
  }

  ClipDrag drag;
  double start = 0, end = 0;  // of the clip below the hand, as far as it is heard
  double hidden = 0;          // of it behind the song's end
  int row = 0;

 private:
  SongTools& mTools;
  std::optional<SongEdit> mEdit;
  const char* mProblem = "";  // why they are not where they were pulled to
};

class MoveClips final : public SongGesture {
 public:
  MoveClips(SongTools& tools, uint32_t clip, const SongPointer& at)
      : mTools(tools),
        mClip(clip),
        mClips(tools, clip),
        mLayers(TracksOfCopies(tools.model.Song(), *tools.model.Clip(clip), mClips.row)),
        mGrip(tools.model.view.time.TimeAt(at.x) - mClips.start) {}
  ~MoveClips() override {
    mTools.held.clips = mTools.held.going = nullptr;
    mTools.held.rowsDown = 0;
    mTools.held.takesNewTrack = false;
  }
  SongGesturePtr Move(const SongPointer& at) override {
    if (!mClips.Take()) return nullptr;
    SongModel& model = mTools.model;
    if (mMovers.empty()) {
      mMovers = mClips.drag.Clips(mKind);
      mGoing = mClips.drag.JoinCopies(model.Song(), mClips.row);
    }
    const RowPlace* const row = mTools.places.RowAt(at.y);
    if (row) {
      const bool isLayer = row->row < kOscTracks && (mLayers >> row->row & 1);  // no other place
      const int down = isLayer ? 0 : row->row - mClips.row;
      mTools.held.rowsDown = mClips.drag.CanChangeRows(model.Song(), down, mKind) ? down : 0;
    }
    const IRECT& add = mTools.places.addAudioTrack;
    mTools.held.takesNewTrack = !row && mKind == RowKind::kAudio && std::fabs(at.y - add.MidY()) < add.H();
    if (mTools.held.takesNewTrack) mTools.held.rowsDown = 0;
    // Whoever pulls it onto the button wants a track, and not another beat.
    const bool isOnButton = mTools.held.takesNewTrack && at.x >= add.L && at.x <= add.R;
    const TimeAxis& time = model.view.time;
    const double way = isOnButton ? 0 : time.TimeAt(at.x) - mGrip - mClips.start;
    const double wanted = at.Pull(
        mClips.start, way, time.Density(), [&](double beat) { return model.Snap(beat); }, model.Grid().step);
    const double start = mClips.Reach(mClips.start, wanted, mClips.start, at.isFree);
    mClips.drag.Move(mClips.Song(), static_cast<float>(start - mClips.start));
    mTools.held.clips = &mMovers;
    mTools.held.going = &mGoing;
    model.Touch();
    return nullptr;
  }
  void Release(const SongPointer& at) override {
    mClips.TellProblem(at);
    if (!mClips.IsTaken() && !at.mod.S && !at.mod.C) {  // a click means this clip alone
      mTools.model.selection.Choose({mClip});
      mTools.model.ArmChosenTracks();
      mTools.model.Touch();
    } else if (mClips.IsTaken() && mClips.Take() && Drop()) {
      mClips.Arrive(mMovers);
      mTools.model.ArmChosenTracks();
    }
  }
  Scrolls ScrollsAtEdge() const override { return Scrolls::kBothWays; }

 private:
  // True when the clips lie on other rows now.
  bool Drop() {
    Project& song = mClips.Song();
    if (!mTools.held.takesNewTrack) return mClips.drag.ChangeRows(song, mTools.held.rowsDown, mKind);
    const int row = AddAudioTrack(song, song.audioTracks[mClips.row - kFirstAudioRow].gain);
    mTools.model.view.rowToShow = row;
    if (row < 0) return false;
    if (mClips.drag.ChangeRows(song, row - mClips.row, mKind)) {
      if (mClips.row == kFirstAudioRow) mTools.model.view.rowToShow = SpreadPasses(song, row);
      return true;
    }
    song.audioTracks.pop_back();  // clips of several rows stay together
    return false;
  }

  SongTools& mTools;
  const uint32_t mClip;
  HeldClips mClips;
  const int mLayers;
  const RowKind mKind = KindOfRow(mClips.row);
  ClipSet mMovers;     // that may change rows: notes stay when a voice is pulled to another track
  ClipSet mGoing;      // see JoinCopies
  const double mGrip;  // from the clip's beginning
};

class PullEdge final : public SongGesture {
 public:
  PullEdge(SongTools& tools, uint32_t clip, bool stretch, const SongPointer& at)
      : mTools(tools),
        mClips(tools, clip),
        mEdge(tools.held.handlesOnLeft ? ClipDrag::Edge::kStart : ClipDrag::Edge::kEnd),
        mFrom(mEdge == ClipDrag::Edge::kStart ? mClips.start : mClips.end),
        mGrip(tools.model.view.time.TimeAt(at.x) - mFrom),
        mStretch(stretch) {}
  SongGesturePtr Move(const SongPointer& at) override {
    if (!mClips.Take()) return nullptr;
    SongModel& model = mTools.model;
    const TimeAxis& time = model.view.time;
    const double way = time.TimeAt(at.x) - mGrip - mFrom;
    double edge = at.Pull(mFrom, way, time.Density(), [&](double beat) { return model.Snap(beat); });
    const bool grows = (edge < mFrom) == (mEdge == ClipDrag::Edge::kStart);
    edge = grows ? mClips.Reach(mFrom, edge, edge, at.isFree) : edge;
    const double shortest = at.isFree ? kShortestFree : model.Grid().step;
    const double stretched = mStretch ? mClips.end - mClips.start : 0;
    double beats = edge - mFrom;
    if (!mStretch && mEdge == ClipDrag::Edge::kEnd && beats < 0) beats -= mClips.hidden;
    mClips.drag.Pull(mClips.Song(), mEdge, static_cast<float>(beats), static_cast<float>(shortest),
                     static_cast<float>(stretched));
    model.Touch();
    return nullptr;
  }
  void Release(const SongPointer& at) override { mClips.TellProblem(at); }
  Scrolls ScrollsAtEdge() const override { return Scrolls::kSideways; }

 private:
  SongTools& mTools;
  HeldClips mClips;
  const ClipDrag::Edge mEdge;
  const double mFrom, mGrip;
  const bool mStretch;
};

// The strip at a clip's end, which takes much of a short one: pulled to another row, or onto the button for
// tracks, the clip is meant.
class PullStrip final : public SongGesture {
 public:
  PullStrip(SongTools& tools, uint32_t clip, const SongPointer& at)
      : mTools(tools), mClip(clip), mPull(std::make_unique<PullEdge>(tools, clip, true, at)) {}
  SongGesturePtr Move(const SongPointer& at) override {
    const bool changesRow =
        std::exchange(mBegins, false) && std::fabs(at.y - at.pressY) > std::fabs(at.x - at.pressX);
    if (!mMoves && (changesRow || mTools.places.addAudioTrack.Contains(at.x, at.y))) {
      if (!changesRow) mPull->Move(PressOf(at));  // as long as it was
      mPull.reset();
      mPull = std::make_unique<MoveClips>(mTools, mClip, PressOf(at));
      mMoves = true;
    }
    mPull->Move(at);
    return nullptr;
  }
  void Release(const SongPointer& at) override { mPull->Release(at); }
  Scrolls ScrollsAtEdge() const override { return mPull->ScrollsAtEdge(); }

 private:
  SongTools& mTools;
  const uint32_t mClip;
  SongGesturePtr mPull;
  bool mBegins = true, mMoves = false;
};

// Slides the sample below its clip, to be heard at once.
class Slide final : public SongGesture {
 public:
  Slide(SongTools& tools, uint32_t clip, const SongPointer& at)
      : mTools(tools), mEdit(tools.model), mPlace(tools.model.Place(clip)), mX(at.x) {
    const Item& item = Clip();
    mOffset = item.sourceOffset;
    mSample = tools.model.Services().SampleOf(item.samplePath);
  }
  SongGesturePtr Move(const SongPointer& at) override {
    if (mEdit.IsLost()) return nullptr;
    Item& clip = Clip();
    const double way = (at.x - mX) / mTools.model.view.time.Density() * clip.rate;
    double offset = std::max(clip.reverse ? mOffset + way : mOffset - way, 0.0);
    if (mSample) offset = std::min(offset, mSample->frameCount / mSample->sampleRate * mEdit.song.tempo / 60);
    clip.sourceOffset = static_cast<float>(offset);
    mTools.model.Services().SetAudioTrackItemOffset(mPlace.row - kFirstAudioRow, mPlace.index,
                                                    clip.sourceOffset);
    mTools.model.Touch();
    return nullptr;
  }

 private:
  Item& Clip() { return ClipsOf(mEdit.song, mPlace.row)[mPlace.index]; }

  SongTools& mTools;
  SongEdit mEdit;
  const ClipPlace mPlace;
  const float mX;
  double mOffset = 0;
  std::shared_ptr<const SampleBuffer> mSample;
};

class Handle final : public SongGesture {
 public:
  Handle(SongTools& tools, const SongTarget& target, PressBelow below)
      : mTools(tools), mTarget(target), mBelow(std::move(below)) {}
  SongGesturePtr Move(const SongPointer& at) override {
    SongGesturePtr pull = PressClipButton(mTools, mTarget, PressOf(at));
    if (pull) pull->Move(at);
    return pull;
  }
  // A click means what lies below: another clip, or the next beat of a row where beats are tapped.
  void Release(const SongPointer& at) override {
    const SongTarget its =
        TargetAt(mTools.places, mTools.model, mTools.held.handlesOnLeft, at.x, at.y, false);
    const bool isNextBeat = its.row == mTarget.row && KindOfRow(its.row) == RowKind::kBlock;
    if (its.kind == SongTarget::kRow && !isNextBeat) return;
    if (mTarget.number == static_cast<int>(ClipButton::kSlide)) return;  // its name covers what is there
    if (const SongGesturePtr below = mBelow(at)) below->Release(at);
  }

 private:
  SongTools& mTools;
  const SongTarget mTarget;
  const PressBelow mBelow;
};

// A click chooses the clip, with Shift or Ctrl beside the others. Dragged, it pulls the view.
class ChooseClip final : public SongGesture {
 public:
  ChooseClip(SongTools& tools, const SongTarget& target) : mTools(tools), mTarget(target) {}
  SongGesturePtr Move(const SongPointer& at) override { return MakePan(mTools, at); }
  void Release(const SongPointer& at) override {
    SongModel& model = mTools.model;
    if (!model.Place(mTarget.clip).IsValid()) return;
    if (!at.mod.S && !at.mod.C) model.selection.Clear();
    model.selection.Add(mTarget.clip);
    mTools.held.handlesOnLeft = mTarget.isLeft;
    model.ArmChosenTracks();
    model.Touch();
  }

 private:
  SongTools& mTools;
  const SongTarget mTarget;
};

// Everything that a stroke has met since the last frame.
template <class F>
void ForEachMet(const SongTools& tools, const IRECT& stroke, F call) {
  const SongModel& model = tools.model;
  for (const RowPlace& row : tools.places.order) {
    if (row.bottom < stroke.T || row.top > stroke.B) continue;
    for (const Item& clip : ClipsOf(model.Song(), row.row))
      if (tools.places.Clip(model.view.time, row, clip).Intersects(stroke)) call(clip.identity);
  }
}

// What lies between the pointer and where it was, a little wider, since quick strokes leave gaps.
class Stroke {
 public:
  explicit Stroke(const SongPointer& at) : mX(at.x), mY(at.y) {}
  IRECT To(const SongPointer& at) {
    const IRECT met{std::min(mX, at.x), std::min(mY, at.y), std::max(mX, at.x), std::max(mY, at.y)};
    mX = at.x;
    mY = at.y;
    return met.Grown(2);
  }

 private:
  float mX, mY;
};

// The first clip that is met says whether all of them are chosen or left.
class PaintChoice final : public SongGesture {
 public:
  PaintChoice(SongTools& tools, const SongPointer& at) : mTools(tools), mStroke(at) { Paint(at); }
  SongGesturePtr Move(const SongPointer& at) override {
    Paint(at);
    return nullptr;
  }

 private:
  void Paint(const SongPointer& at) {
    SongSelection& selection = mTools.model.selection;
    ForEachMet(mTools, mStroke.To(at), [&](uint32_t clip) {
      if (!mChooses) mChooses = !selection.Has(clip);
      if (*mChooses) {
        selection.Add(clip);
      } else {
        selection.Remove(clip);
      }
    });
    mTools.model.ArmChosenTracks();
    mTools.model.Touch();
  }

  SongTools& mTools;
  Stroke mStroke;
  std::optional<bool> mChooses;
};

// One edit for the whole sweep.
class EraseSweep final : public SongGesture {
 public:
  EraseSweep(SongTools& tools, const SongPointer& at) : mTools(tools), mEdit(tools.model), mStroke(at) {
    Erase(at);
  }
  SongGesturePtr Move(const SongPointer& at) override {
    Erase(at);
    return nullptr;
  }

 private:
  void Erase(const SongPointer& at) {
    if (mEdit.IsLost()) return;
    ClipSet met;
    ForEachMet(mTools, mStroke.To(at), [&](uint32_t clip) { met.insert(clip); });
    if (met.empty()) return;
    DeleteClips(mEdit.song, met);
    mTools.model.Touch();
  }

  SongTools& mTools;
  SongEdit mEdit;
  Stroke mStroke;
};

class Marquee final : public SongGesture {
 public:
  Marquee(SongTools& tools, const SongPointer& at)
      : mTools(tools),
        mBeat(tools.model.view.time.TimeAt(at.pressX)),
        mY(at.pressY + tools.model.view.scrollY) {
    if (at.mod.S || at.mod.C) mBase = tools.model.selection.Clips();
    Choose(at);
  }
  ~Marquee() override { mTools.held.marquee = {}; }
  SongGesturePtr Move(const SongPointer& at) override {
    Choose(at);
    return nullptr;
  }
  Scrolls ScrollsAtEdge() const override { return Scrolls::kBothWays; }

 private:
  void Choose(const SongPointer& at) {
    SongModel& model = mTools.model;
    const float x = model.view.time.XOf(mBeat), y = mY - model.view.scrollY;
    mTools.held.marquee = {std::min(x, at.x), std::min(y, at.y), std::max(x, at.x) + 1,
                           std::max(y, at.y) + 1};
    std::vector<uint32_t> chosen = mBase;
    const ClipSet base(mBase.begin(), mBase.end());
    ForEachMet(mTools, mTools.held.marquee, [&](uint32_t clip) {
      if (!base.contains(clip)) chosen.push_back(clip);
    });
    model.selection.Choose(std::move(chosen));
    model.ArmChosenTracks();
    model.Touch();
  }

  SongTools& mTools;
  const double mBeat;
  const float mY;  // among the rows, whatever is scrolled
  std::vector<uint32_t> mBase;
};

// A click puts a new clip there. Dragged it pulls the view, held before it draws a frame around clips.
class EmptyRow final : public SongGesture {
 public:
  EmptyRow(SongTools& tools, int row, const SongPointer& at)
      : mTools(tools), mRow(row), mBeat(tools.model.view.time.TimeAt(at.x)) {}
  SongGesturePtr Move(const SongPointer& at) override { return MakePan(mTools, at); }
  double HoldSeconds() const override { return kMarqueeAfter; }
  SongGesturePtr Hold(const SongPointer& at) override { return std::make_unique<Marquee>(mTools, at); }
  void Release(const SongPointer&) override {
    mTools.model.ChooseRow(mRow);
    mTools.commands.Place(mRow, mBeat);
  }

 private:
  SongTools& mTools;
  const int mRow;
  const double mBeat;
};

}  // namespace

SongGesturePtr PressHandle(SongTools& tools, const SongTarget& handle, PressBelow below) {
  return std::make_unique<Handle>(tools, handle, std::move(below));
}

SongGesturePtr PressClipButton(SongTools& tools, const SongTarget& target, const SongPointer& at) {
  SongCommands& commands = tools.commands;
  if (!tools.model.Clip(target.clip)) return nullptr;  // another song has come since the press
  switch (static_cast<ClipButton>(target.number)) {
    case ClipButton::kLength:
      return std::make_unique<PullEdge>(tools, target.clip, false, at);
    case ClipButton::kStretch:
      return std::make_unique<PullEdge>(tools, target.clip, true, at);
    case ClipButton::kSlide:
      return std::make_unique<Slide>(tools, target.clip, at);
    case ClipButton::kSplit:
      commands.Split();
      break;
    case ClipButton::kResample:
      commands.Resample();
      break;
    case ClipButton::kReverse:
      commands.Reverse();
      break;
    case ClipButton::kDelete:
      commands.Delete();
      break;
    case ClipButton::kUnlink:
      commands.Unlink();
      break;
    case ClipButton::kCount:
      break;
  }
  return nullptr;
}

SongGesturePtr PressRow(SongTools& tools, const SongTarget& target, const SongPointer& at) {
  SongModel& model = tools.model;
  if (model.tool == SongTool::kErase) return std::make_unique<EraseSweep>(tools, at);
  if (model.tool == SongTool::kSelect) return std::make_unique<PaintChoice>(tools, at);
  if (target.kind == SongTarget::kRow) {
    if (at.mod.S) return MakePan(tools, at);
    return std::make_unique<EmptyRow>(tools, target.row, at);
  }
  if (!model.selection.Has(target.clip)) return std::make_unique<ChooseClip>(tools, target);
  if (target.kind == SongTarget::kClipEdge) {
    // Only the clip that has the focus may have its handles on the left.
    tools.held.handlesOnLeft &= target.clip == model.selection.Focused();
    return std::make_unique<PullStrip>(tools, target.clip, at);
  }
  tools.held.handlesOnLeft = target.isLeft;
  return std::make_unique<MoveClips>(tools, target.clip, at);
}

}  // namespace editor
