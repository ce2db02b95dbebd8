/*
 * Runs the panel that shows a block's film or picture, or the matrix of all that sounds. IsDirty
 * drives it: Follow asks the services what the block has now and sets mShows, then only the parts
 * that changed are marked, and the paint methods draw what is held. Layout, buttons, hints and
 * title all depend on mShows, so a change of it repaints everything. The recorder runs apart from
 * this in OnIdle, even while the panel is hidden.
 */
#include "editor/films/video_sample_overlay.h"

#include <algorithm>
#include <chrono>
#include <cmath>

#include "controls/text.h"
#include "instrument/links/palette.h"
#include "support/steady_clock.h"
#include "support/text.h"

namespace editor {
namespace {

using VelmoraVideoMedia::Frame;

// The buttons' places are written out as numbers that fit into these heights, so both must change
// together.
constexpr float kHeader = 38, kFooter = 34;
constexpr IColor kBar{255, 19, 27, 49}, kAlert{255, 255, 100, 105};
constexpr IColor kPictureAccent{255, 0, 190, 235};
constexpr IColor kMatrixColor{255, kMatrixGround.red, kMatrixGround.green, kMatrixGround.blue};

IColor Lighter(IColor c) {
  // Limited before the step is added, so a channel can't pass 255: 100 becomes 120, and 250
  // becomes 255.
  const auto up = [](int x) { return std::min(x, 235) + 20; };
  return {255, up(c.R), up(c.G), up(c.B)};
}

// Over the right half of the canvas, or over all of it.
IRECT LayoutRect(const IRECT& area, bool expanded) {
  const float left = expanded ? area.L : area.MidX() + 10;
  const float right = expanded ? area.R - 16 : area.R - 15, bottom = area.B - (expanded ? 16 : 15);
  // At least one unit wide and high, so that a tiny window can't turn the box inside out.
  return {left, area.T, std::max(right, left + 1), std::max(bottom, area.T + 1)};
}

void PaintLetters(IGraphics& g, const IRECT& box, const char* letters) {
  g.DrawText({10.5f, COLOR_BLACK, kBoldFont}, letters, box);
}

void PaintClose(IGraphics& g, const IRECT& box, ButtonLight light) {
  g.FillRoundRect(light.On(light.isLit ? IColor{255, 85, 45, 55} : IColor{255, 50, 35, 48}), box, 4);
  g.DrawLine(COLOR_WHITE, box.L + 8, box.T + 7, box.R - 8, box.B - 7, 1.5f);
  g.DrawLine(COLOR_WHITE, box.R - 8, box.T + 7, box.L + 8, box.B - 7, 1.5f);
}

void PaintExpand(IGraphics& g, const IRECT& box, ButtonLight light, bool isExpanded) {
  constexpr IColor kOn{255, 0, 255, 200};
  const IColor face = isExpanded    ? IColor{255, 35, 75, 90}
                      : light.isLit ? IColor{255, 50, 65, 95}
                                    : IColor{255, 22, 33, 62};
  g.FillRoundRect(light.On(face), box, 4);
  g.DrawRoundRect(isExpanded ? kOn : light.isLit ? COLOR_WHITE : IColor{255, 100, 120, 160}, box, 4, 1);
  const IColor line = isExpanded ? kOn : light.isLit ? COLOR_WHITE : IColor{255, 180, 200, 225};
  const float corner = isExpanded ? 3 : 6, end = isExpanded ? 6 : 2;  // inwards or outwards
  // The two signs make the four corners, each drawn as two short lines that meet at the corner's
  // point.
  for (const float sx : {-1.f, 1.f}) {
    for (const float sy : {-1.f, 1.f}) {
      const float x = box.MidX(), y = box.MidY();
      g.DrawLine(line, x + corner * sx, y + end * sy, x + corner * sx, y + corner * sy, 1.4f);
      g.DrawLine(line, x + end * sx, y + corner * sy, x + corner * sx, y + corner * sy, 1.4f);
    }
  }
}

void PaintEdit(IGraphics& g, const IRECT& box, ButtonLight light) {
  g.FillRoundRect(light.On(light.isLit ? IColor{255, 0, 220, 255} : IColor{220, 0, 160, 210}), box, 4);
  PaintLetters(g, box, "EDIT");
  g.DrawRoundRect({255, 120, 230, 255}, box, 4, 1);
}

void PaintSynthButton(IGraphics& g, const IRECT& box, ButtonLight light) {
  g.FillRoundRect(light.On(light.isLit ? IColor{255, 45, 90, 110} : IColor{255, 30, 65, 80}), box, 4);
  DrawFittedText(g, {10, COLOR_WHITE, kBoldFont}, "ALL OSC", box);
}

// Copies the pixels, so the frame doesn't depend on the spectrum's life. At four bytes each, 640
// by 360 pixels take 921600 bytes.
std::shared_ptr<const Frame> FrameOf(const PictureWorker::Spectrum* spectrum) {
  if (!spectrum) return nullptr;
  const auto* bytes = reinterpret_cast<const uint8_t*>(spectrum->pixels.data());
  return std::make_shared<Frame>(
      Frame{spectrum->width, spectrum->height, 0, {bytes, bytes + spectrum->pixels.size() * 4}});
}

// Takes a missing frame too; the callers ask IsEmpty afterwards to learn whether a text is needed
// instead.
void Show(LivePicture& screen, IGraphics& g, const std::shared_ptr<const Frame>& frame) {
  if (frame) {
    screen.Show(g, frame, frame->width, frame->height, frame->pixels.data());
  } else {
    screen.Show(g, nullptr, 0, 0, nullptr);
  }
}

}  // namespace

VideoSampleOverlay::VideoSampleOverlay(Host& host, FilmServices& services)
    : Card(host),
      mServices(services),
      mFilm(std::chrono::milliseconds(150)),  // whoever walks through a list of films opens one of them
      mMatrix(services),
      mRecorder(services) {
  // Double-clicks have to arrive as such, since one on a trace resets its speed. OnMouseDblClick
  // passes the others on as presses.
  SetDblAsSingleClick(false);
}
VideoSampleOverlay::~VideoSampleOverlay() = default;

// --- What is shown

void VideoSampleOverlay::OnOpen(int block) {
  // The panel may be open already, as when ALL OSC is pressed, so what the matrix held goes first,
  // together with a pull under way.
  mMatrix.Close();
  mBlock = block;
  // A negative block stands for the matrix. For a block, Follow decides below what there is to
  // show.
  mShows = block < 0 ? Shows::kSynth : Shows::kNothing;
  mSynthShape = 0;
  const FilmFollower::Film film = FilmNow();
  if (!film.path.empty()) mFilm.Show(film, mServices.PlaceOf(block));  // one that was lost may be back
  Follow();
  SetDirty(false);
}

// Lets go of the films, screens and picture, but not of the recorder: a take goes on while the
// panel is closed. The seen pictures stay too, so opening the panel again may need no decoding.
void VideoSampleOverlay::OnClose() {
  mMatrix.Close();
  for (auto& screen : mScreens) screen = nullptr;
  mFilm.Show({}, 0);
  ShowPicture({});
  mShows = Shows::kNothing;
  mBlock = -1;
}

void VideoSampleOverlay::OnIdle() {
  // Once in the panel's life, before the first Update, so that takes left from earlier are in
  // line.
  if (!std::exchange(mHasResumed, true)) mRecorder.Resume();
  mRecorder.Update();
  // A panel with nothing to show stays while a take is recorded. Update comes first, so when the
  // take ends there, the panel closes in the same call.
  if (!IsHidden() && mShows == Shows::kNothing && !mRecorder.IsRecording()) Close();
}

FilmFollower::Film VideoSampleOverlay::FilmNow() const {
  FilmFollower::Film film = mServices.FilmOf(mBlock);
  const IRECT box = VideoRect();
  // SideFor's smallest size is left out: a box of 300 pixels still asks for 640, as one of 600
  // does, and between them the film can stay open.
  film.longestSide = std::max(SynthMatrix::SideFor(Pixels(box.W()), Pixels(box.H())), 640);
  return film;
}

int VideoSampleOverlay::Pixels(float length) const {
  const float scale = Graphics() ? Graphics()->GetBackingPixelScale() : 1;
  // Rounded to whole pixels of the screen: 100.4 at a scale of 1.5 gives 151. Never 0, as sizes
  // are made from it.
  return std::max(1, static_cast<int>(std::lround(length * scale)));
}

// A film wins over a picture. A block that has lost both closes the panel.
void VideoSampleOverlay::Follow() {
  if (mShows == Shows::kSynth) return FollowSynth();
  const FilmFollower::Film film = FilmNow();
  // With a film there is no need to ask for a picture, and the empty one makes ShowPicture drop
  // what it had.
  const FilmServices::Picture picture =
      film.path.empty() ? mServices.PictureOf(mBlock) : FilmServices::Picture{};
  const Shows shows = !film.path.empty()      ? Shows::kFilm
                      : !picture.path.empty() ? Shows::kPicture
                                              : Shows::kNothing;
  // Title, buttons, margins and colours differ by kind, so here the whole panel is painted.
  if (std::exchange(mShows, shows) != shows) SetDirty(false);
  if (shows == Shows::kFilm) mFilm.Follow(film, mServices.PlaceOf(mBlock));
  ShowPicture(picture);
}

void VideoSampleOverlay::ShowPicture(const FilmServices::Picture& picture) {
  // Follow comes here at each IsDirty. Leaving early for the same picture matters, since LookOf
  // reads a file and Open would begin the work again.
  if (std::exchange(mPictureShown, picture) == picture) return;
  mKept = std::nullopt;
  if (picture.path.empty()) return mPicture.Open({}, {});
  FilmServices::PictureLook look = mServices.LookOf(mBlock);
  // The preview has its own grid, whatever the sample was made with.
  look.settings.gridWidth = 640;
  look.settings.gridHeight = 360;
  // The key also takes the file's time, so a photo that was changed on the disk isn't mistaken for
  // the one seen before.
  mPictureKey = {picture.path, look.settings, look.turn};
  mKept = mSeenPictures.Find(mPictureKey);
  if (mKept) {
    // The view is at hand, so the worker is given nothing to do.
    mPicture.Open({}, {});
  } else {
    mPicture.Open(picture.path, look.settings, look.turn);
  }
}

void VideoSampleOverlay::FollowSynth() {
  const IRECT box = VideoRect();
  // Other fields mean other cells, so marking single cells wouldn't cover what was there before.
  if (mMatrix.Update(Pixels(box.W()), Pixels(box.H()))) SetDirty(false);
  mSynthShape = mIsExpanded ? box.W() / std::max(box.H(), 1.f) : 0;
}

// Only what has changed is painted again.
bool VideoSampleOverlay::IsDirty() {
  if (IsHidden()) return false;
  // Before the buttons, whose places and looks depend on what is shown.
  Follow();
  mButtons.Follow();
  if (mShows == Shows::kSynth) {
    const auto& fields = mMatrix.Fields();
    for (size_t i = 0; i < fields.size(); ++i) {
      const int64_t changes = mMatrix.ChangesIn(fields[i]);
      if (!fields[i].isFilm) {
        // A trace moves all the time and is drawn anew at each call. It must be drawn before its
        // cell is marked, as painting only copies the finished image.
        DrawTrace(i);
      } else if (std::exchange(mSeenFilms[fields[i].source], changes) == changes) {
        // A film's cell is left alone until its number of changes moves on.
        continue;
      }
      SetPartDirty(CellRect(i));
    }
  } else {
    const int64_t changes = mShows == Shows::kFilm ? mFilm.Changes() : mPicture.Changes();
    // One counter serves films and pictures. When the kind changes, Follow has already marked
    // everything, so equal numbers do no harm.
    if (std::exchange(mSeen, changes) != changes) {
      SetPartDirty(VideoRect());
      const PictureWorker::View view = PictureNow();
      // Stores a finished picture once: mKept is filled in the same step and bars a second entry.
      // A view without a spectrum isn't stored, as it is still being made or has failed.
      if (!mKept && view.spectrum && !mPictureShown.path.empty())
        mSeenPictures.Keep(mPictureKey, *(mKept = view));
    }
    std::string footer = FooterText();
    const std::pair take(mRecorder.IsRecording(), mRecorder.Now().has_value());
    // Starting or ending a take or other work changes the button in the header as well, so the
    // footer alone wouldn't do.
    if (std::exchange(mSeenTake, take) != take) SetDirty(false);
    // While a take is recorded its time has one decimal, so the footer is painted about ten times
    // a second and not at each call.
    if (footer != mSeenFooter) {
      mSeenFooter = std::move(footer);
      SetPartDirty(FooterRect());
    }
  }
  return Card::IsDirty();
}

// --- Places

void VideoSampleOverlay::OnResize() {
  // The whole area is noted before SetRECT replaces it with the panel's part. The other way round,
  // the panel would be laid out within itself and shrink with each resize.
  mArea = GetRECT();
  const IRECT box = LayoutRect(mArea, mIsExpanded);
  SetRECT(box);
  SetTargetRECT(box);
  Card::OnResize();
}

void VideoSampleOverlay::OnRescale() {
  Card::OnRescale();
  SetDirty(false);
}

void VideoSampleOverlay::SetExpanded(bool expanded) {
  mIsExpanded = expanded;
  // Goes back to the whole area and not the present box, or the panel couldn't grow again. It is a
  // copy, since OnResize writes mArea.
  Place(IRECT(mArea));
  // A panel that shrinks uncovers other controls, and these must be painted too.
  if (Graphics()) Graphics()->SetAllControlsDirty();
}

IRECT VideoSampleOverlay::HeaderRect() const {
  return Box().FromTop(kHeader);
}
IRECT VideoSampleOverlay::FooterRect() const {
  return Box().FromBottom(kFooter);
}

// What lies between header and footer. A panel of 400 by 300 leaves 400 by 228 for the matrix, and
// 384 by 212 for a film or picture with its margin.
IRECT VideoSampleOverlay::VideoRect() const {
  const IRECT box = Box();
  const float margin = mShows == Shows::kSynth ? 0 : 8;
  return {box.L + margin, box.T + kHeader + margin, box.R - margin, box.B - kFooter - margin};
}

IRECT VideoSampleOverlay::ActionRect() const {
  // Empty where there is nothing to export or edit; PaintHeader then gives the room to the title.
  if (mShows != Shows::kFilm && mShows != Shows::kPicture) return {};
  const IRECT box = Box();
  const float width = box.W() < 240 ? 38 : mShows == Shows::kPicture ? 50 : 52;
  // The 72 on the right belong to the buttons for closing and expanding, with a gap of 6.
  return {box.R - 72 - width, box.T + 6, box.R - 72, box.T + 32};
}

IRECT VideoSampleOverlay::SynthRect() const {
  if (mShows == Shows::kSynth) return {};
  const IRECT box = Box();
  // Its right edge lies at 30 percent of the width, but no further than 90: a panel of 240 gives
  // 72, one of 400 gives 90.
  return {box.L + 6, box.B - 30, box.L + std::min(0.3f * box.W(), 90.f), box.B - 4};
}

// The way back from Pixels: cells are laid out in the screen's pixels, so at a scale of 2 pixel
// 300 lies 150 units into the area. `i` counts as in the matrix's fields.
IRECT VideoSampleOverlay::CellRect(size_t i) const {
  const VelmoraVideoMedia::MatrixCell& cell = mMatrix.Cells()[i];
  const IRECT area = VideoRect();
  const float scale = Graphics() ? Graphics()->GetBackingPixelScale() : 1;
  const auto at = [scale](int pixels) { return static_cast<float>(pixels) / scale; };
  return {area.L + at(cell.x0), area.T + at(cell.y0), area.L + at(cell.x1), area.T + at(cell.y1)};
}

// Films are passed over, as they have no speed to pull. The pointer leads into the matrix's list
// and must not be kept beyond its next Update.
const SynthMatrix::Field* VideoSampleOverlay::TraceAt(float x, float y) const {
  if (mShows != Shows::kSynth) return nullptr;
  const auto& fields = mMatrix.Fields();
  for (size_t i = 0; i < fields.size(); ++i)
    if (!fields[i].isFilm && CellRect(i).Contains(x, y)) return &fields[i];
  return nullptr;
}

// --- Hands

std::vector<CardButton> VideoSampleOverlay::Buttons() {
  const IRECT box = Box();
  // True for a take of whichever block, so the button says STOP even when the panel shows another
  // one.
  const bool records = mRecorder.IsRecording();
  // PressAction looks at the state when pressed, while hint and paint are chosen now.
  CardButton action{.box = ActionRect(), .press = [this] { PressAction(); }};
  if (mShows == Shows::kPicture) {
    action.hint = "Edit Image: Open the Image to Sample synthesizer to customize parameters and sonify.";
    action.paint = PaintEdit;
  } else {
    action.hint = records ? "Stop Recording: Stop live video/audio recording and export."
                          : "Export: Record and export audio with live video playback.";
    // Face and state are copied into the painter, so that it doesn't reach back into the panel
    // when it runs.
    action.paint = [face = records ? IColor{255, 210, 45, 55} : Accent(), records](
                       IGraphics& g, const IRECT& r, ButtonLight light) {
      g.FillRoundRect(light.On(light.isLit ? Lighter(face) : face.WithAlpha(210)), r, 4);
      PaintLetters(g, r, records ? "STOP" : "EXPORT");
    };
  }
  return {{.box = {box.R - 34, box.T + 5, box.R - 6, box.T + 33},
           .hint = "Close: Close the video and image preview overlay.",
           .press = [this] { Close(); },
           .paint = PaintClose},
          {.box = {box.R - 66, box.T + 5, box.R - 38, box.T + 33},
           .hint = mIsExpanded ? "Collapse: Return preview overlay to compact size."
                               : "Expand: Expand preview overlay across the main interface.",
           .press = [this] { SetExpanded(!mIsExpanded); },
           .paint = [isExpanded = mIsExpanded](IGraphics& g, const IRECT& r,
                                               ButtonLight light) { PaintExpand(g, r, light, isExpanded); }},
          action,
          {.box = SynthRect(),
           .hint = "All OSC: Open the Video Synth matrix for all enabled oscillators.",
           .press = [this] { OnOpen(-1); },
           .paint = PaintSynthButton}};
}

void VideoSampleOverlay::PressAction() {
  // Picture first, so EDIT does its own work even while a take is recorded.
  if (mShows == Shows::kPicture) return mServices.EditPicture(mBlock);
  if (mRecorder.IsRecording()) {
    mRecorder.Stop();
  } else {
    mRecorder.Start(mBlock);
  }
  SetDirty(false);
}

void VideoSampleOverlay::OnMouseDown(float x, float y, const IMouseMod& mod) {
  // The buttons come first; only a press that none of them took can begin a pull.
  if (mButtons.Press(x, y, mod)) return;
  if (const auto* field = TraceAt(x, y)) mMatrix.BeginPull(field->source, y);
}

void VideoSampleOverlay::OnMouseDrag(float, float y, float, float, const IMouseMod& mod) {
  // A drag that began elsewhere does nothing, since Pull ignores it while no trace is held.
  mMatrix.Pull(y, mod.S);
}

void VideoSampleOverlay::OnMouseDblClick(float x, float y, const IMouseMod& mod) {
  const auto* field = TraceAt(x, y);
  if (field) {
    // The press before has already begun a pull on this trace; ResetSpeed drops that as well.
    mMatrix.ResetSpeed(field->source);
  } else {
    // Elsewhere the second click counts as a press of its own, so quick clicks on a button aren't
    // lost.
    OnMouseDown(x, y, mod);
  }
}

void VideoSampleOverlay::OnMouseWheel(float x, float y, const IMouseMod& mod, float d) {
  if (const auto* field = TraceAt(x, y)) mMatrix.Turn(field->source, d, mod.S);
}

// From the inside out: buttons, then footer and video, and last a text for the rest of the panel.
// The matrix answers before the footer is looked at, so its own footer gets the matrix's hint.
std::string VideoSampleOverlay::HintAt(float x, float y) const {
  const bool isPicture = mShows == Shows::kPicture;
  if (IsHidden() || !Box().Contains(x, y)) return {};
  if (const std::string_view hint = mButtons.HintAt(x, y); !hint.empty()) return std::string(hint);
  if (mShows == Shows::kSynth) {
    return TraceAt(x, y)
               ? "Waveform Sliding Speed: Drag up or down to adjust sliding speed. Double-click to reset "
                 "(1.0x)."
               : "Video Synth: Enabled oscillators and audio tracks show synchronized video or their "
                 "live audio waveform.";
  }
  if (FooterRect().Contains(x, y)) {
    if (isPicture) return "Image Status: Shows active image interpretation mode and parameters.";
    if (mRecorder.Now()) return "Render Status: Video export render progress.";
    if (mRecorder.IsRecording()) return "Recording Status: Shows active live video and audio recording time.";
    return "Playback Status: Shows voice playback tracking and active sample loop, ping-pong, and reverse "
           "modes.";
  }
  if (VideoRect().Contains(x, y)) {
    return isPicture ? "Image Preview: Displays the source image attached to this oscillator."
                     : "Video Preview: Live video preview synchronized with sample playback.";
  }
  return isPicture ? "Image Overlay: Preview attached image for this oscillator."
                   : "Live Video Overlay: Preview and export video synchronized with sample playback.";
}

// --- Picture

IColor VideoSampleOverlay::Accent() const {
  return mShows == Shows::kPicture ? kPictureAccent : UIConstants::kLfoColors[0];
}

void VideoSampleOverlay::PaintContent(IGraphics& g, const IRECT& box) {
  if (mShows != Shows::kSynth) g.FillRect({255, 10, 12, 24}, box);  // whose fields leave nothing free
  PaintHeader(g);
  if (mShows == Shows::kSynth) {
    PaintSynth(g);
  } else {
    PaintPicture(g);
  }
  PaintFooter(g);
  // After both bars, which would cover the buttons otherwise; the frame follows, over everything.
  mButtons.Paint(g);
  g.DrawRect(mShows == Shows::kPicture ? IColor{255, 0, 140, 200} : IColor{255, 70, 90, 130}, box, 1.5f);
}

void VideoSampleOverlay::PaintHeader(IGraphics& g) {
  const IRECT header = HeaderRect();
  g.FillRect(kBar, header);
  g.FillRect(Accent().WithAlpha(180), header.FromBottom(1));

  // As much of the title as there is room for.
  const IRECT action = ActionRect();
  // A film's panel of 400 keeps 72 for the two buttons on the right and 58 for EXPORT, so the
  // title gets 260 and is written in full.
  IRECT title{header.L + 10, header.T, header.R - 72 - (action.Empty() ? 0 : action.W() + 6), header.B};
  const bool isPicture = mShows == Shows::kPicture;
  // Blocks count from 0 inside, and from 1 for the user.
  const std::string number = mBlock >= 0 ? std::to_string(mBlock + 1) : "";
  std::string text;
  float size = 14;
  if (mShows == Shows::kSynth) {
    text = title.W() >= 100 ? "VIDEO SYNTH" : "SYNTH";
  } else if (title.W() >= 115) {
    text = (isPicture ? "IMAGE TO SAMPLE" : "LIVE VIDEO") + (number.empty() ? "" : "  •  OSC " + number);
  } else if (title.W() >= 48) {
    text = (isPicture ? "IMAGE " : "VIDEO ") + number;
    size = 11;
  } else {
    text = (isPicture ? "I" : "V") + number;
    size = 10;
  }
  const float width = g.TextWidth({size, COLOR_WHITE, kBoldFont}, text);
  // Shrinks in proportion: a text of 130 in a room of 104 goes from size 14 to 11.2. The room
  // counts as at least 1, so the size stays above 0.
  if (width > title.W()) size *= std::max(title.W(), 1.f) / width;
  if (title.W() > 4) g.DrawText({size, COLOR_WHITE, kBoldFont, EAlign::Near}, text, title);
}

void VideoSampleOverlay::PaintPicture(IGraphics& g) {
  const IRECT box = VideoRect();
  g.FillRect(COLOR_BLACK, box);
  std::shared_ptr<const Frame> frame;
  std::string text = "No video attached";
  std::pair<float, float> shape;  // of a picture
  if (mShows == Shows::kFilm) {
    const FilmFollower::View view = mFilm.Now();
    frame = view.picture;
    text = view.error.empty() ? "Loading video…" : "Video unavailable";
  } else if (mShows == Shows::kPicture) {
    const PictureWorker::View view = PictureNow();
    // The spectrum is compared by its pointer and copied only when there is a new one; other
    // paints use the frame made before.
    if (std::exchange(mSpectrum, view.spectrum) != view.spectrum) mPreview = FrameOf(view.spectrum.get());
    frame = mPreview;
    shape = {static_cast<float>(view.width), static_cast<float>(view.height)};
    text = view.error.empty() ? "Rendering image preview…" : "Image unavailable";
  }
  Show(mScreen, g, frame);
  // The text is for an empty screen, so an error doesn't cover a picture that is there.
  if (!mScreen.IsEmpty()) {
    if (mShows == Shows::kFilm) return mScreen.DrawFitted(g, box);
    const IRECT place = box.Fitted(shape.first, shape.second);  // its preview always has the same size
    return mScreen.Draw(g, place, place);
  }
  g.DrawText({13, {255, 170, 180, 195}}, text, box);
}

void VideoSampleOverlay::PaintSynth(IGraphics& g) {
  const auto& fields = mMatrix.Fields();
  if (fields.empty()) {
    g.FillRect(kMatrixColor, VideoRect());
    g.DrawText({13, COLOR_WHITE}, "Enable an OSC or audio track to begin", VideoRect());
  }
  for (size_t i = 0; i < fields.size(); ++i) {
    const IRECT cell = CellRect(i);
    // Kept by source and not by cell, so a source takes its screen along when the fields move.
    auto& screen = mScreens[fields[i].source];
    if (!screen) screen = std::make_unique<LivePicture>();
    const FilmFollower::View view = mMatrix.FilmIn(fields[i]);
    // A trace's screen was filled by DrawTrace already; only a film's picture has to be brought in
    // here.
    if (fields[i].isFilm) Show(*screen, g, view.picture);
    if (!screen->IsEmpty()) {
      screen->Draw(g, cell, cell);
      continue;
    }
    // Reached by a film that has no picture yet or can't be had, and by a trace that wasn't drawn
    // yet, which gets the plain ground.
    g.FillRect(kMatrixColor, cell);
    if (fields[i].isFilm)
      g.DrawText({11, {255, 160, 180, 205}}, view.error.empty() ? "Loading video…" : "Video unavailable",
                 cell);
  }
}

// Once for each frame, in the screen's pixels: the window may paint it in several parts.
void VideoSampleOverlay::DrawTrace(size_t cell) {
  const SynthMatrix::Field& field = mMatrix.Fields()[cell];
  const VelmoraVideoMedia::MatrixCell& place = mMatrix.Cells()[cell];
  mTrace.width = place.x1 - place.x0;
  mTrace.height = place.y1 - place.y0;
  // Four bytes for each pixel: 300 by 200 need 240000. The buffer is shared by all traces and may
  // hold the last one's pixels, so it is cleared next.
  mTrace.pixels.resize(size_t{4} * mTrace.width * mTrace.height);
  ClearMatrix(mTrace);
  // Scaled so that the line looks equally thick on each screen: 3 pixels at a scale of 2.
  const float line = 1.5f * Graphics()->GetBackingPixelScale();
  // Asking for the wave also moves it on to this moment, so a trace slides by as much time as has
  // passed.
  mTraces.Draw(mTrace, {0, 0, mTrace.width, mTrace.height}, mMatrix.WaveIn(field, SteadySeconds()),
               field.IsTrack() ? kTrackTrace : kBlockTrace, line);
  auto& screen = mScreens[field.source];
  if (!screen) screen = std::make_unique<LivePicture>();
  screen->Update(*Graphics(), mTrace.width, mTrace.height, mTrace.pixels.data());
}

std::string VideoSampleOverlay::FooterText() const {
  // Work between takes replaces the whole text; 0.456 done reads as 46%. PaintFooter chooses in
  // the same order, so its bar and this text go together.
  if (const auto work = mRecorder.Now()) {
    const char* const name = work->kind == FilmRecorder::Work::kSaves ? "Saving" : "Rendering export";
    return std::string(name) + "… " + std::to_string(std::lround(work->done * 100)) + "%";
  }
  const FilmServices::PlayMode mode = mBlock >= 0 ? mServices.ModeOf(mBlock) : FilmServices::PlayMode{};
  std::string text = "Newest voice";
  if (mode.loops) text += "  •  Loop";
  if (mode.pingPong) text += "  •  Ping-pong";
  if (mode.reverse) text += "  •  Reverse";
  if (!mRecorder.IsRecording()) return text;
  text += "  •  REC " + FixedText(mRecorder.Seconds(), 1) + "s";
  const int waiting = mRecorder.Waiting();
  // Takes recorded earlier can still be in line while a new one is recorded.
  if (waiting > 0)
    text += "  •  " + std::to_string(waiting) + (waiting == 1 ? " export waits" : " exports wait");
  return text;
}

void VideoSampleOverlay::PaintFooter(IGraphics& g) {
  const IRECT footer = FooterRect();
  g.FillRect(kBar, footer);
  if (mShows == Shows::kSynth) {
    const auto& fields = mMatrix.Fields();
    const bool hasFilm = std::any_of(fields.begin(), fields.end(), [](const auto& f) { return f.isFilm; });
    // The call to drop a film gives way as soon as one field shows a film.
    if (!hasFilm)
      return DrawFittedText(g, {15, COLOR_WHITE, kBoldFont}, "Drop a film here", footer.Inset(8, 0));
    return DrawFittedText(g, {11, {255, 170, 190, 210}},
                          "Enabled OSCs + Audio Tracks / Video + live waveforms", footer.Inset(8, 0));
  }
  // Begins to the right of the ALL OSC button, whose width depends on the panel's.
  const IRECT status{SynthRect().R + 8, footer.T, footer.R - 8, footer.B};
  if (mShows == Shows::kPicture) {
    const PictureWorker::View view = PictureNow();
    // Until the preview is made there are no settings to read, and the defaults stand in.
    const ImageSampleParameters settings = view.spectrum ? view.spectrum->settings : ImageSampleParameters();
    const std::string mode = std::string("Mode: ") +
                             (settings.interpretation == 1 ? "Filled Shapes" : "Edges") +
                             (settings.negativeGamma ? " (Inv)" : "");
    const IText bold{11, {255, 0, 220, 255}, kBoldFont, EAlign::Near};
    g.DrawText(bold, mode, status);
    const IText more{11, {255, 170, 185, 205}, kRegularFont, EAlign::Far};
    constexpr const char* kMore = "Click EDIT to customize parameters & sonify";
    // The longer text appears only when both fit with 12 between them; otherwise they would run
    // into each other.
    if (g.TextWidth(bold, mode) + g.TextWidth(more, kMore) + 12 < status.W()) g.DrawText(more, kMore, status);
  } else if (const auto work = mRecorder.Now()) {
    const IRECT track{status.L, footer.T + 5, status.R, footer.T + 11};
    const float done = track.W() * std::clamp(work->done, 0.f, 1.f);
    g.FillRoundRect({255, 12, 17, 30}, track, 3);
    g.DrawRoundRect({255, 60, 80, 120}, track, 3, 1);
    // Less than one unit is left out, as it is too narrow for a bar with round corners.
    if (done > 1) g.FillRoundRect({255, 245, 175, 55}, track.FromLeft(done), 3);
    DrawFittedText(g, {10.5f, {255, 255, 205, 95}, kBoldFont}, FooterText(),
                   {status.L, footer.T + 13, status.R, footer.B - 1});
  } else {
    DrawFittedText(g, {11, mRecorder.IsRecording() ? kAlert : IColor{255, 185, 195, 210}}, FooterText(),
                   status);
  }
}

}  // namespace editor
