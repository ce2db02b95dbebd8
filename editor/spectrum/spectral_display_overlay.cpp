/*
 * Shows the spectrum of the master output as a moving picture, with a card for its settings.
 * IsDirty does the work of a frame: it takes new columns, adds them to the picture and marks the
 * parts that changed. Changed settings go through SetLook, which corrects them, sets up scale and
 * waterfall and resizes the picture; storing them with Keep is left to its callers. OnResize cuts
 * the box from the whole area, and the other places are measured from that box, so Arrange has to
 * follow a change of mShowsSettings.
 */
#include "editor/spectrum/spectral_display_overlay.h"

#include <cmath>

#include "support/text.h"

namespace editor {
namespace {

constexpr float kHeader = 42, kFooter = 34;
constexpr double kFine = 1.0 / 3;

// Counts semitones from 440 Hz, which is note 69: 69 % 12 is 9, an A, and 69 / 12 - 1 is octave 4.
// What lies below note 0 gets no name.
std::string NoteText(double hertz) {
  static constexpr const char* kNames[] = {"C", "C#", "D", "D#", "E", "F", "F#", "G", "G#", "A", "A#", "B"};
  const int note = static_cast<int>(std::lround(12 * std::log2(hertz / 440) + 69));
  return note < 0 ? "" : kNames[note % 12] + std::to_string(note / 12 - 1);
}

}  // namespace

SpectralDisplayOverlay::SpectralDisplayOverlay(Host& host, SpectrumServices& services)
    : Card(host), mServices(services), mWaterfall(services.Output()) {
  SetSeeThroughLayer(true);
}

// --- Opening and closing

void SpectralDisplayOverlay::OnOpen(int) {
  // Has to be known before SetLook, which hands it to the scale and the waterfall.
  mSampleRate = mServices.SampleRate();
  SetLook(mServices.Look());
  Arrange();
}

// Nobody listens for a picture that isn't seen.
void SpectralDisplayOverlay::Hide(bool hide) {
  Card::Hide(hide);
  mWaterfall.Show(!hide);
  // Catches up with sizes that OnRescale has skipped while this was hidden.
  OnRescale();
}

void SpectralDisplayOverlay::OnClose() {
  mPicture.Clear();
  mLevels = mShownLevels = {};
  mPointerX = mPointerY = -1;
  if (std::exchange(mShowsSettings, false)) mServices.OnSettings();
}

void SpectralDisplayOverlay::FinishEdits() {
  // During a drag the look is only applied. It is stored here, once, and only if a row was held.
  if (std::exchange(mHeldRow, -1) >= 0) mServices.Keep(mLook);
  mScroll.LetGo();
  SetDirty(false);
}

bool SpectralDisplayOverlay::OnKey(const IKeyPress& key) {
  if (!mShowsSettings || key.VK != kVK_ESCAPE) return false;
  ShowSettings(false);
  return true;
}

void SpectralDisplayOverlay::ShowSettings(bool show) {
  // A level that is still held is stored before its row goes away.
  FinishEdits();
  mShowsSettings = show;
  mScroll.JumpTo(0, 0);
  Arrange();
  mServices.OnSettings();
}

void SpectralDisplayOverlay::SetLook(const SpectrumLook& look) {
  mLook = look;
  // Rounds up to one of three sizes: 700 becomes 1024, and whatever is above 1024 becomes 2048.
  const int size = look.resolution <= 512 ? 512 : look.resolution <= 1024 ? 1024 : 2048;
  mLook.resolution = size;
  // The speeds have to stay in row 1 of the table. A speed that isn't offered there becomes 60.
  const auto speeds = SpectrumRows()[1].options;
  if (std::none_of(speeds.begin(), speeds.end(), [&look](const auto& s) { return s.value == look.speed; }))
    mLook.speed = 60;
  mScale.SetSampleRate(mSampleRate);
  mScale.SetLogCurve(look.curve);
  // Sizes of 512, 1024 and 2048 give 1, 2 and 4 columns per step, while rows end at 1024: the
  // largest size is finer in time only.
  mWaterfall.Set({.fftSize = look.fftSize,
                  .sampleRate = mSampleRate,
                  .window = static_cast<ESpectralWindow>(look.window),
                  .logCurve = look.curve,
                  .gate = look.floor,
                  .palette = static_cast<ESpectralPalette>(look.palette),
                  .stepsPerSecond = mLook.speed,
                  .columnsPerStep = size / 512,
                  .rows = std::min(size, 1024)});
  OnRescale();
  SetDirty(false);
}

// --- Places

void SpectralDisplayOverlay::OnResize() {
  // This has to be the whole area, which is why Arrange passes mArea and not the box. Cut from the
  // box, the half would be halved again.
  mArea = GetRECT();
  const bool isWide = mIsExpanded || mShowsSettings;
  const IRECT box{isWide ? mArea.L : mArea.MidX() + 10, mArea.T, isWide ? mArea.R : mArea.R - 15,
                  mArea.B - 15};
  SetRECT(box);
  SetTargetRECT(box);
  // Only after SetRECT, because the card is measured from the new box.
  const IRECT card = SettingsRect();
  mScroll.SetArea({card.L, card.T + 45, card.R, card.B - 4}, card.W(), kSpectrumRowsHeight);
  OnRescale();
  Card::OnResize();
}

void SpectralDisplayOverlay::OnRescale() {
  // A large picture: made before it is opened, but it doesn't follow each size of the window unseen.
  if (!Graphics() || (IsHidden() && mPicture.HasSize())) return;
  const float scale = Graphics()->GetBackingPixelScale();
  const IRECT plot = PlotRect();
  if (plot.Empty()) return;  // it hasn't got its place yet
  // The edges are rounded, not the width, so that the picture covers the same pixels as the plot
  // between them.
  const auto pixel = [scale](float x) { return static_cast<int>(NearestPixel(x * scale)); };
  mPicture.SetSize(pixel(plot.R) - pixel(plot.L), pixel(plot.B) - pixel(plot.T), mLook.resolution);
}

void SpectralDisplayOverlay::Arrange() {
  Place(IRECT(mArea));
  if (Graphics()) Graphics()->SetAllControlsDirty();
}

IRECT SpectralDisplayOverlay::Ground() const {
  // Stays at least 1 high, even if header and footer need more than the box has.
  const IRECT box = Box();
  return {box.L, box.T + kHeader, box.R, std::max(box.B - kFooter, box.T + kHeader + 1)};
}

// The settings leave the half free that the waterfall had.
IRECT SpectralDisplayOverlay::PlotRect() const {
  const IRECT ground = Ground();
  return mShowsSettings && !mIsExpanded ? IRECT{ground.MidX() + 10, ground.T, ground.R, ground.B} : ground;
}

IRECT SpectralDisplayOverlay::SettingsRect() const {
  const IRECT ground = Ground();
  // Leaves a margin in a small window and stops growing in a large one: a ground 500 wide gives
  // 490, one of 900 gives 680.
  return IRECT::Around(ground.MidX(), ground.MidY(), std::clamp(ground.W() - 10, 1.f, 680.f),
                       std::clamp(ground.H() - 8, 1.f, 492.f));
}

IRECT SpectralDisplayOverlay::RowRect(size_t row) const {
  const IRECT& area = mScroll.Area();
  float top = area.T + 10 - mScroll.Y();
  for (size_t i = 0; i < row; ++i) top += SpectrumRows()[i].Height();
  // The wider margin keeps rows clear of the scroll bar, which is needed only when there is
  // something to scroll.
  const float right = area.R - (mScroll.Max(ScrollView::kY) > 0 ? 24 : 16);
  return {area.L + 16, top, right, top + SpectrumRows()[row].Height()};
}

IRECT SpectralDisplayOverlay::OptionRect(size_t row, size_t option) const {
  const IRECT box = RowRect(row);
  // Four options in a row of 400 get 100 each, of which the last 4 are the gap to the next.
  const float width = box.W() / static_cast<float>(SpectrumRows()[row].options.size());
  const float left = box.L + static_cast<float>(option) * width;
  return {left, box.T + 22, left + width - 4, box.T + 52};
}

int SpectralDisplayOverlay::RowAt(float x, float y) const {
  // Rows that are scrolled out of the card still have a rectangle, so the visible area is asked
  // first.
  if (!mShowsSettings || !mScroll.Area().Contains(x, y)) return -1;
  for (size_t i = 0; i < SpectrumRows().size(); ++i)
    if (RowRect(i).Inset(-8, 0).Contains(x, y)) return static_cast<int>(i);
  return -1;
}

// --- Hands

bool SpectralDisplayOverlay::IsHit(float x, float y) const {
  if (!Card::IsHit(x, y)) return false;
  // While the layer is see-through and no settings are shown, presses on the picture go to what
  // lies below. Header and footer still take theirs.
  return mShowsSettings || !IsSeeThrough() || !Ground().Contains(x, y);
}

void SpectralDisplayOverlay::Choose(size_t row, size_t option) {
  SpectrumLook look = mLook;
  look.*SpectrumRows()[row].choice = SpectrumRows()[row].options[option].value;
  SetLook(look);
  // Stores mLook and not look, because SetLook may have corrected the values.
  mServices.Keep(mLook);
}

void SpectralDisplayOverlay::OnMouseDown(float x, float y, const IMouseMod& mod) {
  if (mButtons.Press(x, y, mod) || !mShowsSettings) return;
  if (!SettingsRect().Contains(x, y)) return ShowSettings(false);
  if (mScroll.GrabThumb(x, y)) return;
  const int at = RowAt(x, y);
  if (at < 0) return mScroll.GrabContent(x, y);
  const SpectrumRow& row = SpectrumRows()[at];
  // The top 12 pixels of a level's row pull the list, as do rows without a level.
  if (!row.level || y - RowRect(at).T < 12) return mScroll.GrabContent(x, y);
  mHeldRow = at;
  mPulled = row.PlaceOf(mLook);
  SetDirty(false);
}

void SpectralDisplayOverlay::OnMouseDrag(float x, float y, float dX, float, const IMouseMod& mod) {
  if (mHeldRow < 0) {
    if (!mScroll.IsHeld()) return;
    mScroll.Pull(x, y);
    return SetDirty(false);
  }
  const SpectrumRow& row = SpectrumRows()[mHeldRow];
  const double fine = mod.S || mod.C || mod.A ? kFine : 1;
  Graphics()->HoldPointer(mod);
  // A row 600 wide takes 2100 pixels for the full range, so 21 pixels move it by 0.01, or a third
  // of that with a modifier key. Narrow rows take at least 380.
  mPulled += static_cast<double>(dX) * fine / std::max(3.5f * RowRect(mHeldRow).W(), 380.f);
  mPulled = std::clamp(mPulled, 0.0, 1.0);
  SpectrumLook look = mLook;
  look.*row.level = row.least + static_cast<float>(mPulled) * (row.most - row.least);
  SetLook(look);
}

void SpectralDisplayOverlay::OnMouseWheel(float, float, const IMouseMod& mod, float d) {
  if (mShowsSettings && mScroll.Wheel(mod, d)) SetDirty(false);
}

// --- What is seen

// Also where the pointer belongs to what lies below.
bool SpectralDisplayOverlay::FollowPointer() {
  float x, y;
  Graphics()->GetMouseLocation(x, y);
  // -1 means that the pointer isn't on the plot, so moving about elsewhere marks nothing dirty.
  if (mShowsSettings || !PlotRect().Contains(x, y)) x = y = -1;
  const bool hasMoved = x != mPointerX || y != mPointerY;
  mPointerX = x;
  mPointerY = y;
  return hasMoved;
}

bool SpectralDisplayOverlay::IsDirty() {
  if (IsHidden()) return false;
  if (mServices.SampleRate() != mSampleRate) {
    mSampleRate = mServices.SampleRate();
    SetLook(mLook);
  }
  if (mScroll.IsMoving() && mScroll.Advance(Graphics()->Now())) SetDirty(false);
  mButtons.Follow();
  const WaterfallColumns columns = mWaterfall.Take();
  // Called on its own line because inside the condition below, || would skip it whenever the
  // pointer has moved.
  const bool moved = mPicture.Add(columns);
  if (FollowPointer() || moved) SetPartDirty(PlotRect());
  if (columns.Count() > 0) mLevels = {columns.peakHz, columns.peakDb, columns.outputDb};
  constexpr double kReadable = 0.1;
  // Levels may change with new columns, but the footer takes them over at most ten times a second,
  // and is redrawn only if they differ.
  if (const double now = Graphics()->Now(); now - mLevelsSince >= kReadable) {
    mLevelsSince = now;
    if (std::exchange(mShownLevels, mLevels) != mLevels) SetPartDirty(Box().FromBottom(kFooter));
  }
  return Card::IsDirty();
}

std::string SpectralDisplayOverlay::Crosshair(float y) const {
  const IRECT plot = PlotRect();
  // The scale is asked with 0 at the bottom of the plot and 1 at its top. A result of 440 reads as
  // 440.0 Hz (A4).
  const double hertz = mScale.YToFrequency((plot.B - y) / plot.H());
  const std::string text = hertz >= 1000 ? FixedText(hertz / 1000, 2) + " kHz" : FixedText(hertz, 1) + " Hz";
  return text + " (" + NoteText(hertz) + ")";
}

std::string SpectralDisplayOverlay::HintAt(float x, float y) const {
  if (IsHidden() || !Box().Contains(x, y)) return {};
  if (const std::string_view hint = mButtons.HintAt(x, y); !hint.empty()) return std::string(hint);
  const IRECT box = Box();
  // The footer is split where the levels begin: they take 58% of the width, but 300 at most, so
  // 232 of 400 and 300 of 600.
  if (y >= box.B - kFooter)
    return x >= box.R - 12 - std::min(0.58f * box.W(), 300.f)
               ? "Peak / Output: Shows the strongest spectral frequency and its level, plus the master "
                 "output "
                 "peak in dBFS."
               : "Analyzer Status: Shows the current analysis window, FFT size, display resolution and noise "
                 "floor as space allows.";
  if (y < box.T + kHeader) return "Spectrometer: A live frequency view of the instrument's master output.";
  if (const int row = RowAt(x, y); row >= 0) return SpectrumRows()[row].hint;
  if (mShowsSettings && SettingsRect().Contains(x, y))
    return "Spectral Configuration: Adjust how the analyzer displays sound; these settings do not change the "
           "audio.";
  return "Spectral Waterfall: Frequency increases from bottom to top, time runs horizontally, and color "
         "shows "
         "signal strength. Hover to inspect frequency and pitch.";
}

}  // namespace editor
