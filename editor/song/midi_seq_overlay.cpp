/*
 * Shows the song as a card of rows, ruler and lanes, and turns pointer, wheel, keys and files into
 * edits of it. Before each frame an unseen layer calls Follow, which brings model, transport and
 * layout up to date and places the layers; each layer has a number to watch that stands for what
 * its picture shows. A press is resolved against mPlaces to a SongTarget, offered to the song
 * parts first and then to the song itself, and what comes back is a gesture that mHand leads until
 * release. As mPlaces is shared by drawing and hit tests, whatever scrolls or edits must lay out
 * again before places are used.
 */
#include "editor/song/midi_seq_overlay.h"

#include <algorithm>
#include <cmath>

#include "controls/cards/hint_overlay.h"
#include "editor/song/song_colors.h"
#include "editor/song/song_gestures.h"
#include "editor/song/song_hints.h"
#include "framework/graphics/pointer_router.h"
#include "instrument/sequencer/limits.h"

namespace editor {

using namespace velmora_seq;

namespace {

constexpr int kMostRows = kFirstAudioRow + kMaxAudioTracks;
constexpr float kWheelStep = 24;
constexpr double kWheelZoom = 1.15, kWheelLevel = 0.02, kFineWheelLevel = 0.005;
constexpr double kPressedSeconds = 0.16;
constexpr double kNextClick = 0.45;  // seconds, as between two
constexpr float kNextClickReach = 35;
constexpr int kLengthLetters = 8, kNameLetters = 32;
enum RegionTag { kEditText = 201, kRemove = 202 };

}  // namespace

MidiSeqOverlay::MidiSeqOverlay(controls::Host& host, SongServices& services)
    : Card(host),
      mModel(services),
      mTransport(mModel),
      mCommands(mModel, mTransport),
      mAudition(mModel),
      mTools{mModel, mTransport, mCommands, mAudition, *this, mPlaces, mHeld, mParts} {
  // Double clicks come to OnMouseDblClick instead of as a second press, so that it can compare
  // them with the first one.
  SetDblAsSingleClick(false);
  SetWantsMultiTouch(true);
  SetTextEntryLength(kLengthLetters);
  // What is being auditioned ends before the song changes below it.
  mModel.beforeEdit.push_back([this] { mAudition.End(); });
  mModel.endHand = [this] { mHand.Cancel(); };
  mModel.ask = [this](const std::string& question, SongModel::Then then) {
    Graphics()->ShowMessageBox(question.c_str(), "Song", kMB_YESNOCANCEL,
                               [then = std::move(then)](EMsgBoxResult answer) {
                                 // Yes and No both go on, with true or false; Cancel drops the
                                 // question and the callback never runs.
                                 if (answer != kCANCEL) then(answer == kYES);
                               });
  };
}

// --- Opening and closing

void MidiSeqOverlay::OnOpen(int) {
  mModel.Services().ClearTrackFocus();
  mModel.Follow();
  mModel.Touch();
  OnResize();
}

void MidiSeqOverlay::OnClose() {
  mAudition.End();
  mModel.isChoosingTracks = false;
  mWaves.Forget();
  // Lets go of the keys only if no part still needs them, as one may while the card is closed.
  TakeKeys(false);
}

void MidiSeqOverlay::FinishEdits() {
  mHand.Cancel();
  mPinch.isOn = false;
}

// Setting mKeys to -1 makes the next TakeKeys send its tracks again, even if they are the same as
// before.
void MidiSeqOverlay::BeginAnew() {
  for (SongPart* part : mParts) part->BeginAnew();
  mModel.BeginAnew();
  mTransport.BeginAnew();
  mKeys = -1;  // the sound that came has let go of them
  mModel.Follow();
  OnResize();
}

// While it is open or records, keys play the chosen tracks and their relatives.
void MidiSeqOverlay::TakeKeys(bool isOpen) {
  const bool on = isOpen || std::any_of(mParts.begin(), mParts.end(),
                                        [](const SongPart* part) { return part->NeedsKeys(); });
  const int tracks = on ? mModel.KeyTracks() : -1;
  // Follow comes here in each frame, so the instrument is told only when the tracks change. -1
  // stands for no keys.
  if (std::exchange(mKeys, tracks) == tracks) return;
  mModel.Services().SetMidiSequencerInputMask(tracks);
  mModel.Touch();  // headers show it
}

// --- Picture

SongLayer* MidiSeqOverlay::AddLayer(SongLayer::Watch watch, SongLayer::Paint paint) {
  return Add(new SongLayer(std::move(watch), std::move(paint)));
}

// The layer belongs to a place from the top, not to a row of the song: which row it shows is
// looked up in mPlaces each time.
SongLayer* MidiSeqOverlay::AddRow(int place) {
  const auto watch = [this, place] {
    const int row = mPlaces.order[place].row;
    uint64_t sum = mModel.Revision() * 31 + ClipsWithWaves(mTools, row);
    // Clips that sound count too, so that the row is painted again when one of them starts or
    // ends.
    for (const uint32_t clip : SoundingClips(mTools, row)) sum = sum * 31 + clip;
    return sum;
  };
  SongLayer* row = AddLayer(watch, [this, place](IGraphics& g) {
    const RowPlace& row = mPlaces.order[place];
    PaintHeader(g, mTools, row);
    PaintTimeline(g, mTools, row, mWaves);
    for (SongPart* part : mParts) part->DrawLanes(g, mPlaces, row);
  });
  row->SetScrollPane(&mPane);
  return row;
}

void MidiSeqOverlay::OnAttached() {
  Graphics()->AttachGestureRecognizer(EGestureType::Pinch);
  const auto revision = [this] { return mModel.Revision(); };
  // Works before each frame, whether the editor is open or not, and paints nothing.
  auto* follower = new SongLayer([] { return 0; }, [](IGraphics&) {});
  Graphics()->AttachControl(follower)->SetAnimation([this](IControl*) { Follow(); });
  // Controls are drawn in the order in which they are attached: rows first, then ruler and time,
  // and the see-through layers over all of them.
  for (int i = 0; i < kMostRows; ++i) mRows.push_back(AddRow(i));
  mRuler = AddLayer(revision, [this](IGraphics& g) { PaintRuler(g, mTools); });
  const auto seconds = [this] {
    const double now = mTransport.Position() * 60 / mModel.Services().GetMidiSeqTempo();
    // Whole seconds, with two bits below for the link button and the choosing of tracks. Beat 9 at
    // tempo 120 is 4.5 seconds, which gives 16, or 19 with both. So the time is painted once a
    // second while it plays, not in each frame.
    return static_cast<uint64_t>(std::max(now, 0.0)) * 4 + 2 * !mPlaces.linkTracks.Empty() +
           mModel.isChoosingTracks;
  };
  mTime = AddLayer(seconds, [this](IGraphics& g) { PaintTime(g, mTools, mTime->GetRECT()); });

  const auto levels = [this] {
    uint64_t sum = mModel.Revision();
    for (const RowPlace& row : mPlaces.order)
      sum = sum * 31 + static_cast<uint64_t>(mModel.Services().Meter(row.row) * 1000);
    return sum;
  };
  const auto moment = [this] {
    const PlayMoment now = mModel.Services().Now();
    // Positions count in 4096ths of a beat, moved up by one beat so that a little before the start
    // is still above zero. Beat 2.5 gives 14336.
    const auto number = [](double beat) { return static_cast<uint64_t>(std::llround((beat + 1) * 4096)); };
    return (mModel.Revision() * 1'000'003 + number(now.beat)) * 31 + number(now.jump);
  };
  const auto held = [this] {  // "SPLIT" travels with the play position, and others make room for it
    uint64_t sum = mModel.Revision();
    for (const IRECT& box : mPlaces.clipButtons)
      sum = (sum * 31 + static_cast<uint64_t>(std::lround(box.L * 8))) * 31 +
            static_cast<uint64_t>(std::lround(box.T * 8));
    return sum;
  };
  mOver = {AddLayer(levels, [this](IGraphics& g) { PaintMeters(g, mTools); }),
           AddLayer(held,
                    [this](IGraphics& g) {
                      // While a clip is open, the song's own held things and play position stay
                      // away, and only the parts draw here.
                      if (mModel.view.openClip == 0) PaintHeld(g, mTools, mWaves);
                      for (SongPart* part : mParts) part->Draw(g, mPlaces);
                    }),
           AddLayer(moment, [this](IGraphics& g) {
             if (mModel.view.openClip == 0) PaintPlayhead(g, mTools);
             for (SongPart* part : mParts) part->DrawMoving(g, mPlaces);
           })};
  for (SongLayer* layer : mOver) layer->SetSeeThroughLayer(true);
}

bool MidiSeqOverlay::IsDirty() {
  // Only what the card itself paints counts here. The play position isn't among it, so playing
  // doesn't repaint the card in each frame; the layers see to that.
  const Shown now{mModel.Revision(), mTransport.IsPlaying(), mPlaces.hThumb, mPlaces.vThumb};
  if (std::exchange(mShown, now) != now) SetDirty(false);
  return IControl::IsDirty();
}

void MidiSeqOverlay::LayOut() {
  // Rows lie on whole pixels, so that scrolling can move their picture.
  const float pixel = 1 / Graphics()->GetBackingPixelScale();
  // At two pixels per unit, 10.3 becomes 10.5.
  mModel.view.scrollY = std::round(mModel.view.scrollY / pixel) * pixel;
  const Project& song = mModel.Song();
  // While a hand is down the buttons of the clip stay at their end; else they could jump to the
  // other one in the middle of a pull.
  const Item* clip = mHand.IsDown() ? nullptr : mModel.FocusedClip();
  if (clip) mHeld.handlesOnLeft = mModel.PullsStart(*clip, mHeld.handlesOnLeft);
  mPlaces = PlaceSong(GetRECT(), mModel,
                      {mHeld.handlesOnLeft, mTransport.Position(), song.loopStart, song.loopEnd});
}

void MidiSeqOverlay::ShowRow() {
  SongView& view = mModel.view;
  const RowPlace* row = view.openClip == 0 ? mPlaces.Find(view.rowToShow) : nullptr;
  // A row that has no place yet is kept in rowToShow and tried again in the next frame.
  if (!row) return;
  view.rowToShow = -1;
  const IRECT& seen = mPlaces.rows;
  const float above = row->top - seen.T, below = row->bottom - seen.B;
  // Scrolls no further than needed. With 100 to 500 in view, a row from 480 to 560 moves by 60,
  // one from 60 to 140 by -40, and one that is seen whole by 0. A row taller than the view is
  // brought to its top. Scroll wants this as a share of the height.
  Scroll(0, std::min(above, std::max(below, 0.f)) / seen.H());
}

void MidiSeqOverlay::PlaceLayers() {
  const SongPlaces& p = mPlaces;
  const auto place = [](SongLayer* layer, const IRECT& box) {
    if (layer && layer->GetRECT() != box) layer->Place(box);
  };
  mPane.SetArea({p.content.L, p.rows.T, p.lanes.R, p.rows.B});
  mPane.ScrollTo(0, static_cast<int>(std::lround(mModel.view.scrollY * Graphics()->GetBackingPixelScale())));
  std::vector<float> heights;
  for (const RowPlace& row : p.order) heights.push_back(row.end - row.top);
  // Scrolling can reuse the picture of the rows, but when their heights or number change, what it
  // holds no longer fits.
  if (heights != mHeights) mPane.Renew();
  mHeights = std::move(heights);
  for (size_t i = 0; i < mRows.size(); ++i) {
    // Rows that are partly in view keep their full box; the others, and layers without a row, get
    // an empty one.
    const bool isShown = i < p.order.size() && p.order[i].top < p.rows.B && p.order[i].end > p.rows.T;
    place(mRows[i], isShown ? IRECT{p.content.L, p.order[i].top, p.lanes.R, p.order[i].end} : IRECT{});
  }
  place(mRuler, p.ruler);
  place(mTime, p.Corner());
  for (SongLayer* layer : mOver) place(layer, p.panel);
}

void MidiSeqOverlay::Follow() {
  const bool isOpen = !IsHidden() || IsWaiting();
  for (SongPart* part : mParts) part->Follow(isOpen);
  if (IsHidden()) {
    mAudition.Tick();
  } else {
    Tick();
  }
  // Comes last, since the parts and the transport may just have changed who needs the keys.
  TakeKeys(isOpen);
}

// The order matters: the model follows first, then comes the layout that the hand needs to know
// where things are. The hand may scroll or edit, so everything is laid out a second time before
// the layers get their places.
void MidiSeqOverlay::Tick() {
  mModel.Follow();
  if (mHeld.button != SongButton::kCount && Seconds() >= mPressedUntil) {
    mHeld.button = SongButton::kCount;
    mModel.Touch();
  }
  mTransport.Tick();
  mCommands.FollowCopies();
  mAudition.Tick();
  for (SongPart* part : mParts) part->Tick();
  LayOut();
  ShowRow();
  mHand.Tick(Seconds(), mPlaces, [this](float x, float y) { return Scroll(x, y); });
  LayOut();
  PlaceLayers();
}

void MidiSeqOverlay::OnResize() {
  if (IsHidden() || !Graphics()) return;
  // Rows fill the height until the user has zoomed them; from then on a new size leaves their zoom
  // alone.
  if (!mModel.view.isZoomed) FitRows(GetRECT(), mModel);
  mModel.Touch();
  LayOut();
  PlaceLayers();
}

// --- Pointer

namespace {

size_t RowsAndLanes(const Project& song) {
  size_t count = 0;
  // Each row counts as one, and each of its lanes as one more: three rows, one of them with two
  // lanes, give 5. OnMouseDblClick sees by it that the first click took something away.
  for (int row = 0; row < CountRows(song); ++row) count += 1 + LanesOf(song, row).size();
  return count;
}

}  // namespace

SongTarget MidiSeqOverlay::TargetAt(float x, float y) const {
  return editor::TargetAt(mPlaces, mModel, mHeld.handlesOnLeft, x, y);
}

// The lower buttons are done at once, and look pressed for a moment.
void MidiSeqOverlay::ShowPressed(const SongTarget& target) {
  const auto button = static_cast<SongButton>(target.number);
  if (target.kind != SongTarget::kButton || button < SongButton::kSelect) return;
  const auto command = CommandOf(button);
  // A button whose command can't be done now doesn't look pressed.
  if (command && !Can(mTools, *command)) return;
  mHeld.button = button;
  mPressedUntil = Seconds() + kPressedSeconds;
  mModel.Touch();
}

SongGesturePtr MidiSeqOverlay::PressAt(const SongPointer& at, const SongTarget& target) {
  // Kept before anything is done, so that the count of rows is the one from before the press. A
  // double click compares itself with this.
  mPressed = {target.kind, target.row, RowsAndLanes(mModel.Song()), at.mod.S || at.mod.C};
  ShowPressed(target);
  // Right clicks go no further unless they hit a button, and the parts don't hear of them either.
  if (at.mod.R && target.kind != SongTarget::kButton) return nullptr;
  for (SongPart* part : mParts)
    if (SongGesturePtr gesture = part->Press(target, at)) return gesture;
  return PressOn(mTools, target, at);
}

// Whoever goes on clicking where a double click has opened or erased something means no more than that.
bool MidiSeqOverlay::IsOneMoreClick(float x, float y) {
  const double now = Seconds();
  const bool isOne =
      now - mDone.seconds < kNextClick && std::hypot(x - mDone.x, y - mDone.y) < kNextClickReach;
  // Each click that is swallowed renews the time, so a row of clicks 0.3 seconds apart is ignored
  // to its end. It takes a pause of 0.45 seconds, or a click 35 units away, to count again.
  if (isOne) mDone.seconds = now;
  return isOne;
}

void MidiSeqOverlay::OnMouseDown(float x, float y, const IMouseMod& mod) {
  if (mPinch.isOn || IsOneMoreClick(x, y)) return;
  // A clip's button is pressed where it was seen: what another hand did last may move it.
  const SongTarget seen = mHand.IsDown() ? TargetAt(x, y) : SongTarget{};
  FinishEdits();
  mModel.Follow();
  LayOut();
  const SongPointer at{.x = x, .y = y, .mod = mod, .pressX = x, .pressY = y};
  const SongTarget handle = HandleAt(mPlaces, mModel, x, y);
  // Who adds clips to the chosen ones means clips, though a button of the last one may have come there.
  const SongTarget clip =
      mod.S || mod.C ? editor::TargetAt(mPlaces, mModel, mHeld.handlesOnLeft, x, y, false) : SongTarget{};
  mPressed = {};
  SongGesturePtr gesture;
  // The order decides what wins where things overlap: a clip that is added to the chosen ones,
  // then the clip's button as it was seen, then a handle, then whatever else lies there.
  if (clip.kind == SongTarget::kClip || clip.kind == SongTarget::kClipEdge) {
    gesture = PressAt(at, clip);
  } else if (seen.kind == SongTarget::kClipButton) {
    gesture = PressAt(at, seen);
  } else if (handle.kind != SongTarget::kNothing && !mod.R) {
    // A handle lies over other things, so it gets a way to pass the press on to what is below it.
    gesture = PressHandle(mTools, handle, [this](const SongPointer& below) {
      return PressAt(below, TargetAt(below.x, below.y));
    });
  } else {
    gesture = PressAt(at, TargetAt(x, y));
  }
  // Without a gesture the press has done its work already, and there is nothing to hold.
  if (gesture) mHand.Press(std::move(gesture), at, Seconds());
}

void MidiSeqOverlay::OnMouseDrag(float x, float y, float, float, const IMouseMod& mod) {
  if (HasHand(mod)) mHand.Move(x, y, mod);
}

void MidiSeqOverlay::OnMouseUp(float x, float y, const IMouseMod& mod) {
  if (HasHand(mod)) mHand.Release(x, y, mod);
}

namespace {

// Buttons that go when they have done their work. Who presses one twice doesn't mean what lies below.
bool IsPassing(SongTarget::Kind kind) {
  return kind == SongTarget::kClipButton || kind == SongTarget::kLinkTracks ||
         kind == SongTarget::kUnlinkTracks || kind == SongTarget::kRemoveLoop;
}

}  // namespace

void MidiSeqOverlay::OnMouseDblClick(float x, float y, const IMouseMod& mod) {
  if (IsOneMoreClick(x, y)) return;
  FinishEdits();
  const SongPointer at{.x = x, .y = y, .mod = mod, .pressX = x, .pressY = y};
  const SongTarget target = TargetAt(x, y);
  // Taken out, so that one first click can't serve two double clicks.
  const Pressed first = std::exchange(mPressed, {});
  const bool isSame = first.kind == target.kind && first.row == target.row;
  const bool hasRemoved = RowsAndLanes(mModel.Song()) < first.rowsAndLanes;  // the next has its place now
  if (mod.R || hasRemoved || (!isSame && IsPassing(first.kind))) return;
  // Who adds the last one to the chosen ones and pulls them at once doesn't click twice.
  const bool isPull = first.adds && !mod.S && !mod.C;
  // With the other tools, or after a click that added to the choice, the second click is a plain
  // press.
  if (mModel.tool != SongTool::kEdit || isPull) return OnMouseDown(x, y, mod);
  for (SongPart* part : mParts) {
    if (!part->DoubleClick(target, at)) continue;
    // From here IsOneMoreClick swallows further clicks, as what a part opened or erased may have
    // changed what lies below the pointer.
    mDone = {x, y, Seconds()};
    return;
  }
  if (!isSame) return OnMouseDown(x, y, mod);
  const bool isBlock = target.row >= 0 && KindOfRow(target.row) == RowKind::kBlock;
  if (target.kind == SongTarget::kHeader && isBlock && !mModel.isChoosingTracks && !mModel.IsRecording()) {
    const int block = target.row;
    Close();
    mModel.Services().SetTrackFocus(block);
    mHost.ShowBlock(block);
  } else if (target.kind == SongTarget::kFader) {
    // Levels of audio tracks are part of the song and need a SongEdit; those of other rows are set
    // without one, to the default that the services give.
    if (KindOfRow(target.row) != RowKind::kAudio)
      return SetLevel(mModel, nullptr, target.row, mModel.Services().DefaultTrackLevel(target.row));
    SongEdit edit(mModel);
    SetLevel(mModel, &edit, target.row, 0.5);
  } else {
    OnMouseDown(x, y, mod);
  }
}

std::string MidiSeqOverlay::HintAt(float x, float y) const {
  // Asks in the same order as a plain press: handle, parts, then the song, so the hint tells of
  // what a press would do.
  const SongTarget handle = HandleAt(mPlaces, mModel, x, y);
  if (handle.kind != SongTarget::kNothing) return std::string(HintFor(mTools, handle));
  const SongTarget target = TargetAt(x, y);
  for (const SongPart* part : mParts)
    if (const std::string_view hint = part->HintFor(target, x, y); !hint.empty()) return std::string(hint);
  return std::string(HintFor(mTools, target));
}

// The buttons of the clip that has the focus come to the end that the pointer is nearer to.
void MidiSeqOverlay::OnMouseOver(float x, float y, const IMouseMod&) {
  if (mHand.IsDown()) return;
  const SongTarget target = TargetAt(x, y);
  // The button for new tracks stays below the hand until it goes. Then the last one is shown.
  if (mPressed.kind == SongTarget::kAddAudioTrack && target.kind != SongTarget::kAddAudioTrack) {
    mPressed = {};
    // A new track comes at the end, so the last row is the one to show. ShowRow scrolls to it in
    // the next frame.
    mModel.view.rowToShow = CountRows(mModel.Song()) - 1;
    mModel.Touch();
  }
  const bool isClip = target.kind == SongTarget::kClip || target.kind == SongTarget::kClipEdge;
  if (!isClip || target.clip != mModel.selection.Focused()) return;
  if (std::exchange(mHeld.handlesOnLeft, target.isLeft) != target.isLeft) mModel.Touch();
}

// Both ways are shares of what is in view: 0.5 moves on by half of it. Returns false if nothing
// moved, as at an end, and lays out at once otherwise, so that the caller can go on with places
// that fit.
bool MidiSeqOverlay::Scroll(float x, float y) {
  SongView& view = mModel.view;
  const auto before = std::pair(view.time.Start(), view.scrollY);
  view.time.ScrollTo(before.first + x * view.time.Shown());
  view.scrollY = std::clamp(view.scrollY + y * mPlaces.rows.H(), 0.f, mPlaces.maxScroll);
  if (before == std::pair(view.time.Start(), view.scrollY)) return false;
  mModel.Touch();
  LayOut();
  return true;
}

void MidiSeqOverlay::OnMouseWheel(float x, float y, const IMouseMod& mod, float d) {
  const double before = std::exchange(mWheel.time, Seconds());
  // The target stays the same until the wheel rests for kWheelPause. Otherwise a fader that
  // scrolls below the pointer would suddenly take over the turn.
  if (before < 0 || mWheel.time - before >= kWheelPause) mWheel.target = TargetAt(x, y);
  const SongTarget& target = mWheel.target;
  SongView& view = mModel.view;
  // The row may have gone since the target was found.
  if (target.kind == SongTarget::kFader && HasRow(mModel.Song(), target.row)) {
    const double level = LevelOf(mModel, target.row) + d * (mod.S ? kFineWheelLevel : kWheelLevel);
    if (KindOfRow(target.row) != RowKind::kAudio) return SetLevel(mModel, nullptr, target.row, level);
    SongEdit edit(mModel);
    return SetLevel(mModel, &edit, target.row, level);
  }
  if (mod.A) {
    // Zooms by factors, so steps up and down cancel out: two steps make 1.3225, and two back
    // return to where it was.
    ZoomRows(GetRECT(), mModel, view.rowZoom * static_cast<float>(std::pow(kWheelZoom, d)), y);
  } else if (mod.C) {
    view.time.ZoomTo(view.time.Zoom() * std::pow(kWheelZoom, d), x);
    mModel.Touch();
  } else {
    const float way = -d * kWheelStep;
    // One step goes 24 units, given as a share of the view. In rows 400 units high that is 0.06.
    Scroll(mod.S ? way / mPlaces.lanes.W() : 0, mod.S ? 0 : way / mPlaces.rows.H());
  }
}

// On a button the second finger gives a command, whatever the first one holds.
bool MidiSeqOverlay::IsPinch(const IGestureInfo& info) const {
  // The gesture tells its middle and the second finger, so the first one lies as far on the other
  // side: a middle of 300 and a second finger at 340 put it at 260.
  if (!mPlaces.content.Contains(2 * info.x - info.secondX, 2 * info.y - info.secondY)) return false;
  const SongTarget second = TargetAt(info.secondX, info.secondY);
  for (const SongPart* part : mParts)
    if (part->HasButtonAt(second, info.secondX, info.secondY)) return false;
  switch (second.kind) {
    case SongTarget::kClipButton:
    case SongTarget::kHeaderButton:
    case SongTarget::kAddAudioTrack:
    case SongTarget::kLinkTracks:
    case SongTarget::kUnlinkTracks:
      return false;
    default:
      return mPlaces.content.Contains(info.secondX, info.secondY);
  }
}

// Over the headers rows are zoomed, over the ruler time, and elsewhere what the fingers show.
bool MidiSeqOverlay::OnGesture(const IGestureInfo& info) {
  SongView& view = mModel.view;
  if (info.state == EGestureState::Began) {
    if (!IsPinch(info)) return false;
    FinishEdits();
    // Zoom is reckoned from how it was at the start, not from the last step, so small errors don't
    // add up. The beat below the fingers is kept to hold on to it.
    mPinch = {true, view.time.Zoom(), view.time.TimeAt(info.x), view.rowZoom};
    return true;
  }
  // Ends the pinch, and returns true only if there was one to end.
  if (info.state == EGestureState::Ended || !mPinch.isOn) return std::exchange(mPinch.isOn, false);
  const bool onHeaders = info.x < mPlaces.lanes.L, onRuler = info.y < mPlaces.rows.T;
  // Over headers or ruler the angle doesn't count, nor where it is negative and thus unknown.
  const bool isKnown = info.angle >= 0 && !onHeaders && !onRuler;
  const float scale = std::max(info.scale, 0.01f);
  // Flat fingers zoom time and steep ones rows; from 40 to 50 both are zoomed. So 20 changes time
  // alone and 45 both. In the corner above the headers neither is.
  if (!onHeaders && (!isKnown || info.angle <= 50)) {
    view.time.ZoomTo(mPinch.timeZoom * scale, info.x, mPinch.beat);
    mModel.Touch();
  }
  if (!onRuler && (!isKnown || info.angle >= 40)) ZoomRows(GetRECT(), mModel, mPinch.rowZoom * scale, info.y);
  return true;
}

// --- Keys

namespace {

std::optional<SongCommand> CommandOf(const IKeyPress& key) {
  if (key.VK == kVK_DELETE || key.VK == kVK_BACK) return SongCommand::kDelete;
  if (!key.C) return {};
  if (key.VK == kVK_C) return SongCommand::kCopy;
  if (key.VK == kVK_V) return SongCommand::kPaste;
  if (key.VK == 'J') return SongCommand::kJoin;
  if (key.VK == 'M') return SongCommand::kMirror;
  return {};
}

}  // namespace

// Clips, or a row that waits to record the moves of its knobs.
bool MidiSeqOverlay::HasSomethingToPlay() {
  // Tick doesn't run while the card is hidden, so the model must catch up here before its clips
  // are looked at.
  mModel.Follow();
  bool has = std::any_of(mParts.begin(), mParts.end(), [](const SongPart* part) { return part->IsArmed(); });
  ForEachClip(mModel.Song(), [&](int, const Item&) { has = true; });
  return has;
}

bool MidiSeqOverlay::OnKey(const IKeyPress& key) {
  // The song is started and stopped from anywhere.
  if (key.VK == kVK_SPACE && !key.C) {
    // With nothing to play, the key is left to others rather than swallowed by a card that isn't
    // seen.
    if (IsHidden() && !mTransport.IsPlaying() && !HasSomethingToPlay()) return false;
    mTransport.Toggle();
    return true;
  }
  if (IsHidden()) return false;
  // Escape first lets go of what the hand holds. Only without that do the parts see it, and after
  // them the choosing of tracks.
  if (key.VK == kVK_ESCAPE && mHand.IsDown()) return FinishEdits(), true;
  for (SongPart* part : mParts)
    if (part->Key(key)) return true;
  if (const auto command = CommandOf(key)) return Do(mTools, *command), true;
  if (key.VK != kVK_ESCAPE || !mModel.isChoosingTracks) return false;  // Escape closes the card
  mModel.isChoosingTracks = false;
  mModel.Touch();
  return true;
}

bool MidiSeqOverlay::TakeFile(const std::string& path) {
  FinishEdits();  // a dialog may follow
  // The first part that takes the file ends the search.
  return std::any_of(mParts.begin(), mParts.end(), [&](SongPart* part) { return part->TakeFile(path); });
}

// --- Questions

void MidiSeqOverlay::AskWhatToClear() {
  mClearMenu.Clear();
  // The place of each text is its tag, which becomes a SongCommands::Clear, so the order must be
  // the same as there.
  const char* const texts[] = {"Cancel", "Clear Selected OSC", "Clear All OSC", "Clear MIDI Items",
                               "Clear Audio Items"};
  for (int i = 0; i < 5; ++i) mClearMenu.AddItem(texts[i], i);
  Graphics()->CreatePopupMenu(*this, mClearMenu, mPlaces.Of(SongButton::kClear));
}

void MidiSeqOverlay::AskForLength() {
  Graphics()->CreateTextEntry(*this, {14, song::kText, kMediumFont}, mPlaces.Of(SongButton::kBars),
                              std::to_string(mCommands.Bars()).c_str(), kLength);
}

void MidiSeqOverlay::AskAboutRegion(int region, float x) {
  if (region < 0 || region >= static_cast<int>(mModel.Song().regions.size())) return;
  // The identity is kept and not the index, since regions may come and go while the menu or the
  // text entry is open.
  mAskedRegion = mModel.Song().regions[region].identity;
  mRegionMenu.Clear();
  mRegionMenu.AddItem("Edit Text", kEditText);
  mRegionMenu.AddItem("Remove", kRemove);
  Graphics()->CreatePopupMenu(*this, mRegionMenu, {x - 2, mPlaces.regions.T, x + 2, mPlaces.regions.B});
}

void MidiSeqOverlay::TellAt(float x, float y, std::string text) {
  controls::TellBeside(*Graphics(), IRECT::Around(x, y, 2, 2), std::move(text));
}

void MidiSeqOverlay::AskForName(uint32_t identity) {
  const int index = mTransport.IndexOf(identity);
  if (index < 0) return;
  const Region& region = mModel.Song().regions[index];
  const TimeAxis& time = mModel.view.time;
  IRECT box = mPlaces.regions;
  box.L = std::max(time.XOf(region.start), box.L);
  // At least 80 units wide, to leave room for typing, but not beyond the right edge. A region seen
  // from 100 to 130 gets a box up to 180.
  box.R = std::min(std::max(time.XOf(region.end), box.L + 80 * mPlaces.unit), mPlaces.regions.R);
  SetTextEntryLength(kNameLetters);
  Graphics()->CreateTextEntry(*this, {14, song::kText}, box, region.name.c_str(), kRegionName);
}

void MidiSeqOverlay::OnPopupMenuSelection(IPopupMenu* menu, int) {
  const IPopupMenu::Item* item = menu ? menu->GetChosenItem() : nullptr;
  if (!item) return;
  if (menu == &mClearMenu) return mCommands.ClearSong(static_cast<SongCommands::Clear>(item->GetTag()));
  if (menu != &mRegionMenu) return;
  if (item->GetTag() == kRemove) mCommands.RemoveRegion(mTransport.IndexOf(mAskedRegion));
  if (item->GetTag() == kEditText) AskForName(mAskedRegion);
}

void MidiSeqOverlay::OnTextEntryCompletion(const char* text, int entry) {
  // Goes back to the short entry first, even if it ends without a text, because AskForName has
  // made it longer and AskForLength relies on this one.
  SetTextEntryLength(kLengthLetters);
  if (!text) return;
  if (entry == kLength) mCommands.SetLength(text);
  if (entry == kRegionName) mCommands.NameRegion(mTransport.IndexOf(mAskedRegion), text);
}

}  // namespace editor
