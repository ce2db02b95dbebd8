/*
 * Lets the user cut a piece out of a sound or film with two handles, hear it and have it made into
 * a new sample for a block. Start and end are shares of the whole, from 0 to 1, and preview, film
 * picture and making all work from these two. Opening fetches the source, whose sound is either
 * there or must first be read. Watch then polls reading, making and playback and turns their state
 * into the status line. Once a piece is made, a flag is set and OnIdle closes the card.
 */
#include "editor/samples/sample_slicer_overlay.h"

#include <cmath>
#include <cstdio>

#include "controls/text.h"
#include "instrument/media/supported_files.h"

namespace editor {
namespace {

// kDrop is the handle's height of 24 plus a gap of 2.4, so a lowered end handle clears the start
// handle entirely.
constexpr float kHandleWidth = 30, kHandleHeight = 24, kReach = 6, kDrop = 26.4f;
constexpr double kFine = 0.1;
constexpr IColor kStartColor{255, 90, 230, 110}, kEndColor{255, 230, 90, 90}, kFilmColor{255, 0, 190, 230},
    kProblem{255, 255, 150, 120}, kWorking{255, 120, 210, 255};

// In the order of SampleSlicerOverlay::Spot.
constexpr const char* kHints[] = {
    "Start: Drag to where the sample shall begin. Hold Shift for small steps.",
    "End: Drag to where the sample shall end. Hold Shift for small steps.",
    "Range: Drag to move all of it.",
};

}  // namespace

SampleSlicerOverlay::SampleSlicerOverlay(controls::Host& host, SlicerServices& services)
    : SampleCard(host, SlicerPlaces::kLeastHeight), mServices(services) {}

// --- What is cut

void SampleSlicerOverlay::OnOpen(int block) {
  // Lets go of what an earlier opening left behind. The lines below count on it: they set a sound
  // or a reading, but clear neither, nor the flags of the making.
  OnClose();
  mBlock = std::max(block, 0);
  const SlicerServices::Source source = mServices.SourceFor(mBlock);
  mPath = source.path;
  // A source that brings its sound along isn't treated as a film, whatever its path says.
  mIsFilm = !source.sound && VelmoraVideoMedia::IsFilm(mPath);
  mStart = source.start;
  mEnd = source.end;
  // The range as it was opened. Unfinished compares against it, so handles put back to exactly
  // these places count as untouched.
  mWhole = {mStart, mEnd};
  mView.ShowAll();
  if (source.sound) {
    Take(source.sound);
  } else if (!mPath.empty()) {
    mReading = std::make_unique<SoundReading>(mPath);
  }
  if (mIsFilm) mFilm.Show({.path = mPath}, (mStart + mEnd) / 2);
  OnResize();
  Watch();
  SetDirty(false);
}

void SampleSlicerOverlay::OnClose() {
  FinishEdits();
  mServices.StopPreview();
  mServices.StopMaking();
  mIsMaking = mIsDone = false;
  mReading = nullptr;
  mSound = nullptr;
  mFilm.Show({}, 0);
  mStatus = {};
  mHovered = kNothing;
}

void SampleSlicerOverlay::FinishEdits() {
  mHeld = kNothing;
  SampleCard::FinishEdits();
}

// Empty while nothing would be lost: no making runs and the range is as it was opened. Blocks
// count from 0 but are shown from 1, so block 0 reads OSC 1.
std::string SampleSlicerOverlay::Unfinished() const {
  if (!mIsMaking && std::pair(mStart, mEnd) == mWhole) return {};
  return "The piece for OSC " + std::to_string(mBlock + 1) + " isn't imported yet.";
}

// Taken by value, so the sound outlives the reading it may come from, which is dropped here. At
// most one of mReading and mSound is set; with neither, there was nothing to read or the reading
// failed, and PaintPage and SliceAndImport rely on that.
void SampleSlicerOverlay::Take(std::shared_ptr<const SampleBuffer> sound) {
  mSound = std::move(sound);
  mReading = nullptr;
  mStatus = {};
}

void SampleSlicerOverlay::Watch() {
  // Polling mostly finds nothing new, so the status is compared with its former self and the whole
  // card is redrawn only if text, progress or kind changed.
  const Status before = mStatus;
  if (mReading) WatchReading();
  if (mIsMaking) WatchMaking();
  if (!(before == mStatus)) SetDirty(false);
  Update(mIsPlaying, mServices.PreviewFrame() >= 0);
  if (mIsFilm) WatchFilm();
}

void SampleSlicerOverlay::WatchReading() {
  if (!mReading->HasEnded()) {
    // Progress is kept in thousandths: 0.4567 becomes 456, which the text shows as 45 % and the
    // bar under it as 45.6 % of its width.
    const int progress = static_cast<int>(mReading->Progress() * 1000);
    mStatus = {"Reading the sound... " + std::to_string(progress / 10) + " %", progress};
  } else if (mReading->Sound()) {
    Take(mReading->Sound());
  } else {
    // The error must be fetched before the reading that holds it is dropped.
    mStatus = {.text = mReading->Error(), .isProblem = true};
    mReading = nullptr;
  }
}

void SampleSlicerOverlay::WatchMaking() {
  using Making = SlicerServices::Making;
  const Making now = mServices.Now();
  const int progress = static_cast<int>(now.progress * 1000);
  // Follows the state of each answer. After a failure neither mIsMaking nor mIsDone is set, so
  // Press lets the hand in again, and the same range can be changed or made once more.
  mIsMaking = now.state == Making::kRuns;
  if (mIsMaking) {
    mStatus = {mIsFilm ? "Creating a cropped video copy..." : "Writing the sample...", progress};
  } else if (now.state == Making::kDone) {
    mIsDone = true;
  } else {
    mStatus = {.text = now.error, .isProblem = true};
  }
}

// What is made arrives whatever lies over the card, which closes between two frames.
void SampleSlicerOverlay::OnIdle() {
  mServices.FreeStopped();
  if (mIsMaking && IsHidden()) WatchMaking();
  if (mIsDone) Close();
}

// The film follows the hand, and without one the ear.
void SampleSlicerOverlay::WatchFilm() {
  // While a handle is held, Pull steers the film, so the playing place must not draw it away.
  if (const double place = PlayPlace(); place >= 0 && mHeld == kNothing) mFilm.LookAt(place);
  const int64_t changes = mFilm.Changes();
  // Stores the new count and compares it with the last one in one go. Only the film's part is
  // redrawn, since the wave doesn't depend on its pictures.
  if (std::exchange(mSeenFilm, changes) != changes) SetPartDirty(mPlaces.film);
}

double SampleSlicerOverlay::PlayPlace() const {
  // Without a sound there is no length to measure the frame against, so that counts as not
  // playing, which is -1. Frame 24000 of 96000 gives 0.25.
  const int frame = mSound ? mServices.PreviewFrame() : -1;
  return frame < 0 ? -1 : static_cast<double>(frame) / mSound->frameCount;
}

std::vector<double> SampleSlicerOverlay::PlayPlaces() const {
  const double place = PlayPlace();
  return place < 0 ? std::vector<double>() : std::vector<double>{place};
}

// --- Places

void SampleSlicerOverlay::LayOut() {
  mPlaces = SlicerPlaces(Page(), mIsFilm);
  mView.Place(mPlaces.plot, mPlaces.bar);
}

bool SampleSlicerOverlay::AreHandlesClose() const {
  // The limit is 34.5 pixels, a little more than a handle's width, so the end drops shortly before
  // the two boxes would touch.
  return std::fabs(mView.XOf(mEnd) - mView.XOf(mStart)) < 1.15f * kHandleWidth;
}

// Where both would meet, the end hangs lower.
IRECT SampleSlicerOverlay::Handle(Spot handle) const {
  const float x = mView.XOf(handle == kStart ? mStart : mEnd);
  const float base = mPlaces.plot.B + (handle == kEnd && AreHandlesClose() ? kDrop : 0);
  return {x - kHandleWidth / 2, base - kHandleHeight, x + kHandleWidth / 2, base};
}

// Handles win over the range, which they partly cover. Their boxes grown by kReach can overlap, so
// the nearer centre counts, and the start at equal distance. 1e9 stands for out of reach; a handle
// zoomed out of the plot gets it too, as it isn't painted and must not be grabbed.
SampleSlicerOverlay::Spot SampleSlicerOverlay::SpotAt(float x, float y) const {
  if (!mSound) return kNothing;
  const auto distance = [&](Spot handle) {
    const IRECT box = Handle(handle);
    return mView.IsInPlot(box.MidX()) && box.Grown(kReach).Contains(x, y)
               ? std::hypot(x - box.MidX(), y - box.MidY())
               : 1e9f;
  };
  const float start = distance(kStart), end = distance(kEnd);
  if (std::min(start, end) < 1e9f) return start <= end ? kStart : kEnd;
  const bool isBetween = x >= mView.XOf(mStart) && x <= mView.XOf(mEnd);
  return mPlaces.plot.Contains(x, y) && isBetween ? kRange : kNothing;
}

// --- The hand

std::vector<controls::CardButton> SampleSlicerOverlay::Buttons() {
  using controls::kFrame, controls::kFrameDisabled;
  constexpr controls::FrameLooks kGreen{{{255, 30, 80, 40}, kStartColor, COLOR_WHITE},
                                        {{255, 45, 115, 55}, kStartColor, COLOR_WHITE}};
  constexpr double kStep = 1.5;
  const bool isReady = mSound && !mIsMaking;
  const char* import = mIsMaking ? "Cropping..." : mIsFilm ? "Trim & Use" : "Slice & Import";
  return {
      {mPlaces.whole, {"R"}, "Reset View: See the whole sound.", [this] { mView.ShowAll(); }},
      {mPlaces.zoomIn,
       {"+"},
       "Zoom In: See less of the sound, but larger.",
       [this] { mView.ZoomBy(kStep, mPlaces.plot.MidX()); }},
      {mPlaces.zoomOut,
       {"–"},
       "Zoom Out: See more of the sound.",
       [this] { mView.ZoomBy(1 / kStep, mPlaces.plot.MidX()); }},
      {mPlaces.play,
       {.label = mIsPlaying ? "Stop" : "Play Preview", .canPress = isReady},
       "Play Preview: Hear what lies between the handles.",
       [this] { TogglePlay(); }},
      {mPlaces.cancel,
       {"Cancel"},
       "Cancel: Close without a new sample.",
       [this] {
         Close();
         mServices.ShowFilmOf(mBlock);
       }},
      // Where nothing could be read, it closes the card.
      {mPlaces.import,
       {.label = import, .looks = isReady ? kGreen : kFrameDisabled, .canPress = !mReading},
       "Import: Make a new sample of what lies between the handles. The file itself stays as it is.",
       [this] { SliceAndImport(); }},
  };
}

bool SampleSlicerOverlay::Press(float x, float y, const IMouseMod& mod) {
  if ((mIsMaking || mIsDone) && !mPlaces.cancel.Contains(x, y)) return true;  // its piece is cut already
  if (mButtons.Press(x, y, mod)) return true;
  const Spot spot = mHovered = SpotAt(x, y);
  if (spot == kNothing) return false;
  mHeld = spot;
  mLength = mEnd - mStart;
  // Pull adds to mValue from here on. For a range it holds the start, and mLength gives the end.
  mValue = spot == kEnd ? mEnd : mStart;
  mFilm.LookAt(spot == kRange ? (mStart + mEnd) / 2 : mValue);
  return true;
}

void SampleSlicerOverlay::TogglePlay() {
  // Asks the services and not mIsPlaying, which is only as fresh as the last Watch.
  if (mServices.PreviewFrame() >= 0) return mServices.StopPreview();
  mServices.PlayPreview(mSound, mStart, mEnd);
  mFilm.LookAt(mStart);
}

void SampleSlicerOverlay::SliceAndImport() {
  mServices.StopPreview();
  if (!mSound) return Close();
  if (mIsFilm && mEnd <= mStart) {
    mStatus = {.text = "The selected video range is empty.", .isProblem = true};
    return;
  }
  mServices.Make(mBlock, {mPath, mSound, mStart, mEnd});
  // Set before Watch, which asks for the making's state only while this flag is on. The status
  // line thus changes at once.
  mIsMaking = true;
  Watch();
}

void SampleSlicerOverlay::Pull(float x, float dX, float, const IMouseMod& mod) {
  if (mHeld == kNothing) return;
  // mValue runs on past the limits and only the marks are clamped, so a hand that went too far
  // must come back as far before the mark follows. Pulled to -0.1, the start stays at 0; 0.15 back
  // puts it at 0.05. The step is measured through the view, so it shrinks with the zoom, and Shift
  // or Ctrl takes a tenth of it.
  mValue += (mView.PlaceAt(x) - mView.PlaceAt(x - dX)) * (mod.S || mod.C ? kFine : 1);
  if (mHeld == kStart) {
    mStart = std::clamp(mValue, 0.0, mEnd);
  } else if (mHeld == kEnd) {
    mEnd = std::clamp(mValue, mStart, 1.0);
  } else {
    // The range stops as a whole and keeps its length: with a length of 0.3, a value of 0.8 gives
    // 0.7 to 1.
    mStart = std::clamp(mValue, 0.0, 1 - mLength);
    mEnd = mStart + mLength;
  }
  mFilm.LookAt(mHeld == kStart ? mStart : mHeld == kEnd ? mEnd : (mStart + mEnd) / 2);
  // A running preview is told of the new limits, so the change is heard during the drag.
  if (mServices.PreviewFrame() >= 0) mServices.MovePreview(*mSound, mStart, mEnd);
  SetDirty(false);
}

void SampleSlicerOverlay::OnMouseOver(float x, float y, const IMouseMod& mod) {
  SampleCard::OnMouseOver(x, y, mod);
  Update(mHovered, SpotAt(x, y));
}

void SampleSlicerOverlay::OnMouseOut() {
  Update(mHovered, kNothing);
  SampleCard::OnMouseOut();
}

std::string SampleSlicerOverlay::HintAt(float x, float y) const {
  if (const std::string_view hint = mButtons.HintAt(x, y); !hint.empty()) return std::string(hint);
  const Spot spot = SpotAt(x, y);
  // kNothing has no entry in kHints, so it must be caught before the table is read.
  return spot == kNothing ? "" : kHints[spot];
}

// --- Picture

void SampleSlicerOverlay::PaintPage(IGraphics& g) {
  g.DrawText(
      {16, look::kText, kBoldFont, EAlign::Near},
      "OSC " + std::to_string(mBlock + 1) + (mIsFilm ? " — Video Slicer & Trim" : " — Import Sample Slicer"),
      mPlaces.title);
  PaintFilm(g);
  mView.DrawGround(g);
  if (mSound) {
    mView.DrawWave(g, mSound, 0.5);
    // The range and play lines must stay inside the plot. The clip is lifted again before the
    // handles, because a lowered end handle hangs below it.
    g.PathClipRegion(mPlaces.plot);
    PaintRange(g);
    DrawPlayLines(g);
    g.PathClipRegion();
    mView.DrawBar(g);
    PaintHandle(g, kStart);
    PaintHandle(g, kEnd);
  } else if (!mReading) {
    // While a sound is still being read, the plot stays without a message, as the status line
    // tells the progress.
    mView.DrawMessage(g, mStatus.isProblem ? mStatus.text : "No sample loaded");
  }
  mButtons.Paint(g);
  PaintStatus(g);
}

void SampleSlicerOverlay::PaintFilm(IGraphics& g) {
  const IRECT& panel = mPlaces.film;
  if (panel.Empty()) return;
  const FilmFollower::View now = mFilm.Now();
  g.FillRoundRect({255, 12, 17, 25}, panel);
  g.DrawRoundRect(kFilmColor.WithAlpha(230), panel, look::kCorner, 1.5f);
  // Stays as it is until the film's length is known. Then a place of 0.25 in 8 seconds reads 2.00s
  // / 8.00s.
  char caption[64] = "VIDEO PREVIEW";
  if (now.seconds > 0)
    std::snprintf(caption, sizeof(caption), "VIDEO PREVIEW  -  %.2fs / %.2fs", now.place * now.seconds,
                  now.seconds);
  controls::DrawFittedText(g, {11, {255, 190, 230, 245}, kMediumFont}, caption, mPlaces.caption);
  g.FillRect(COLOR_BLACK, mPlaces.picture);
  const auto& frame = now.picture;
  // Without a frame yet, sizes of 0 and no pixels are passed, and a text takes the picture's place
  // below.
  mPicture.Show(g, frame, frame ? frame->width : 0, frame ? frame->height : 0,
                frame ? frame->pixels.data() : nullptr);
  if (frame) {
    mPicture.DrawFitted(g, mPlaces.picture);
  } else {
    controls::DrawFittedText(g, {11, look::kTextQuiet},
                             now.error.empty() ? "Loading video frame..." : now.error,
                             mPlaces.picture.Inset(6, 0));
  }
  const IRECT& all = mPlaces.range;
  const auto x = [&](double place) { return all.L + static_cast<float>(place) * all.W(); };
  const auto tick = [&](double place, IColor color, float reach) {
    g.DrawLine(color, x(place), all.T - reach, x(place), all.B + reach, 1.5f);
  };
  g.FillRoundRect({255, 52, 58, 68}, all, all.H() / 2);
  if (mEnd > mStart) g.FillRoundRect({230, 35, 170, 205}, {x(mStart), all.T, x(mEnd), all.B}, all.H() / 2);
  tick(mStart, kStartColor, 2);
  tick(mEnd, kEndColor, 2);
  // Drawn last, so the place of the shown picture stays visible where it meets a mark.
  tick(now.place, COLOR_WHITE, 3);
}

// What stays is lit, what goes lies in the dark.
void SampleSlicerOverlay::PaintRange(IGraphics& g) const {
  const IRECT& plot = mPlaces.plot;
  // Zoomed in, a mark can lie outside the plot. Clamped to its edge, the dark part on that side
  // gets no width, or fills the plot if the whole range is out of view.
  const float start = std::clamp(mView.XOf(mStart), plot.L, plot.R);
  const float end = std::clamp(mView.XOf(mEnd), plot.L, plot.R);
  g.FillRect(COLOR_WHITE.WithAlpha(IsLit(kRange) ? 40 : 24), {start, plot.T, end, plot.B});
  g.FillRect(COLOR_BLACK.WithAlpha(130), {plot.L, plot.T, start, plot.B});
  g.FillRect(COLOR_BLACK.WithAlpha(130), {end, plot.T, plot.R, plot.B});
}

void SampleSlicerOverlay::PaintHandle(IGraphics& g, Spot handle) const {
  const IRECT box = Handle(handle);
  const float x = box.MidX();
  if (!mView.IsInPlot(x)) return;
  const IColor own = handle == kStart ? kStartColor : kEndColor, color = IsLit(handle) ? COLOR_WHITE : own;
  g.DrawLine(color, x, mPlaces.plot.T, x, box.T, 1.5f);
  g.FillTriangle(color, box.L, box.B, box.R, box.B, x, box.T);
  // The label sinks by as much as the handle, 0 or 26.4, so with a height of 14 the two labels
  // don't cover each other when the handles are close.
  const float top = mPlaces.plot.T + 2 + box.B - mPlaces.plot.B;
  // Half the label's width is 18, so a centre at least 19 from either edge keeps it inside the
  // plot.
  const IRECT label = IRECT::Around(std::clamp(x, mPlaces.plot.L + 19, mPlaces.plot.R - 19), top + 7, 36, 14);
  g.FillRoundRect(look::kWindow, label, 3);
  g.DrawText({11, own, kBoldFont}, handle == kStart ? "Start" : "End", label);
}

void SampleSlicerOverlay::PaintStatus(IGraphics& g) const {
  const IRECT& line = mPlaces.status;
  // Without a sound, PaintPage already writes the problem across the plot, so it isn't repeated
  // here.
  if (mStatus.text.empty() || (mStatus.isProblem && !mSound)) return;  // where there is room, it says why
  controls::DrawFittedText(g, {13, mStatus.isProblem ? kProblem : kWorking, kMediumFont, EAlign::Near},
                           mStatus.text, line);
  // A negative progress marks a status that has a text but no bar.
  if (mStatus.progress < 0) return;
  const IRECT all = line.FromBottom(3);
  g.FillRect({255, 55, 55, 55}, all);
  g.FillRect({255, 80, 190, 255}, all.FromLeft(all.W() * static_cast<float>(mStatus.progress) / 1000));
}

}  // namespace editor
