/*
 * Paints the spectrometer's card and lists its buttons. PaintContent lays the parts over each
 * other, from the ground and the waterfall up to header, footer and buttons, and gives header and
 * footer the room that PlotRect leaves above and below. Buttons builds its list from the present
 * look and flags, each entry with its own paint function; presses lead to Close, ShowSettings,
 * Arrange and Choose. The rows of settings and their options come from SpectrumRows.
 */
#include <cmath>

#include "controls/icons.h"
#include "controls/text.h"
#include "editor/spectrum/spectral_display_overlay.h"
#include "support/text.h"

namespace editor {
namespace {

constexpr IColor kPlain{255, 26, 26, 46}, kPlainEdge{255, 60, 70, 95}, kPlainText{255, 180, 195, 215};
constexpr IColor kDark{255, 22, 33, 62}, kHover{255, 50, 65, 95}, kEdge{255, 100, 120, 160};
constexpr IColor kOn{255, 0, 255, 200}, kRed{255, 233, 69, 96}, kViolet{255, 83, 52, 131};

IText Bold(float size, IColor color = COLOR_WHITE, EAlign align = EAlign::Center) {
  return {size, color, kBoldFont, align};
}

std::string Hertz(float hertz) {
  return hertz >= 1000 ? FixedText(hertz / 1000, 2) + " kHz" : FixedText(hertz, 1) + " Hz";
}

// Four corners, outwards or inwards.
void PaintCorners(IGraphics& g, const IRECT& box, bool inwards, IColor color) {
  const float corner = inwards ? 3 : 6, end = inwards ? 6 : 2;
  for (const float sx : {-1.f, 1.f}) {
    for (const float sy : {-1.f, 1.f}) {
      const float x = box.MidX() + corner * sx, y = box.MidY() + corner * sy;
      g.DrawLine(color, x, box.MidY() + end * sy, x, y, 1.4f);
      g.DrawLine(color, box.MidX() + end * sx, y, x, y, 1.4f);
    }
  }
}

using PaintFunction = CardButton::PaintFunction;

// A square in the title line.
PaintFunction Square(bool on, IColor onFace, IColor onEdge, CardButton::SignFunction sign) {
  // Everything is captured by value, since this runs after Square has returned. Being on goes
  // before being lit: a square that is on keeps its own edge under the pointer.
  return [=, sign = std::move(sign)](IGraphics& g, const IRECT& box, ButtonLight light) {
    g.FillRoundRect(light.On(on ? onFace : light.isLit ? kHover : kDark), box, 4);
    g.DrawRoundRect(on ? onEdge : light.isLit ? COLOR_WHITE : kEdge, box, 4);
    sign(g, box, on || light.isLit ? COLOR_WHITE : IColor{255, 180, 200, 225});
  };
}

void PaintClose(IGraphics& g, const IRECT& box, ButtonLight light) {
  g.FillRoundRect(light.On(light.isLit ? kRed : IColor{255, 55, 30, 42}), box, 4);
  g.DrawRoundRect(light.isLit ? IColor{255, 255, 120, 140} : IColor{255, 140, 70, 85}, box, 4);
  const IRECT cross = IRECT::Around(box.MidX(), box.MidY(), 9, 9);
  const IColor color = light.isLit ? COLOR_WHITE : IColor{255, 230, 190, 200};
  g.DrawLine(color, cross.L, cross.T, cross.R, cross.B, 1.8f);
  g.DrawLine(color, cross.L, cross.B, cross.R, cross.T, 1.8f);
}

void PaintDone(IGraphics& g, const IRECT& box, ButtonLight light) {
  g.FillRoundRect(light.On(light.isLit ? look::Lighter(kRed, 0.2f) : kRed), box, 4);
  g.DrawRoundRect({255, 255, 140, 160}, box, 4);
  g.DrawText(Bold(16), "DONE", box);
}

PaintFunction Choice(const SpectrumRow& row, const SpectrumRow::Option& option, bool on) {
  // Row and option are held by reference, which works because they lie in static tables; a row
  // built on the fly would leave the references dangling.
  return [&row, &option, on](IGraphics& g, const IRECT& r, ButtonLight light) {
    // Alpha above zero means there is a dot, as with the palettes. The name then starts 18 units
    // in, and a chosen button gets the dot's colour as its edge.
    const bool hasDot = option.dot.A > 0;
    g.FillRoundRect(light.On(on ? row.face : kPlain), r, 4);
    g.DrawRoundRect(on ? hasDot ? option.dot : row.edge : kPlainEdge, r, 4, on ? 2 : 1);
    if (hasDot) g.FillCircle(option.dot, r.L + 10, r.MidY(), 4.5f);
    DrawFittedText(
        g, Bold(hasDot ? 14 : 15, on ? COLOR_WHITE : kPlainText, hasDot ? EAlign::Near : EAlign::Center),
        option.name, {r.L + (hasDot ? 18 : 3), r.T, r.R - 3, r.B});
  };
}

}  // namespace

std::vector<CardButton> SpectralDisplayOverlay::Buttons() {
  constexpr float kReach = 2;  // there are no gaps between them
  std::vector<CardButton> buttons;
  const auto add = [&](const IRECT& box, std::string_view hint, std::function<void()> press,
                       PaintFunction paint) {
    buttons.push_back(
        {.box = box, .hint = hint, .press = std::move(press), .paint = std::move(paint), .reach = kReach});
  };
  const IRECT window = Box(), card = SettingsRect();
  // Each square is 30 wide and the next lies 34 further left, so 4 remain between them; a reach of
  // 2 from both sides closes that.
  const IRECT close{window.R - 36, window.T + 5, window.R - 6, window.T + 37};
  add(
      close, "Close Spectrometer: Hide the spectral analyzer.", [this] { Close(); }, PaintClose);
  add(
      close.Moved(-34, 0),
      mShowsSettings ? "Spectrometer Settings: Close the analyzer configuration panel."
                     : "Spectrometer Settings: Choose the analysis window, speed, resolution, frequency "
                       "scale, noise floor, opacity and colors.",
      [this] { ShowSettings(!mShowsSettings); },
      Square(mShowsSettings, kViolet, kRed, [](IGraphics& g, const IRECT& box, IColor color) {
        DrawGear(g, box.CentredSquare().Inset(5), color);
      }));
  add(
      close.Moved(-68, 0),
      mIsExpanded ? "Collapse Spectrometer: Return to the smaller analyzer view."
                  : "Expand Spectrometer: Use the full analyzer width.",
      [this] {
        mIsExpanded = !mIsExpanded;
        Arrange();
      },
      Square(mIsExpanded, {255, 35, 75, 90}, kOn,
             [on = mIsExpanded](IGraphics& g, const IRECT& box, IColor color) {
               // The sign shows what a press will do: when expanded, the corners point inwards.
               PaintCorners(g, box, on, on ? kOn : color);
             }));
  if (!mShowsSettings) return buttons;
  add(
      {card.R - 85, card.T + 7, card.R - 12, card.T + 35},
      "Done: Close spectral configuration and return to the waterfall display.",
      [this] { ShowSettings(false); }, PaintDone);
  for (size_t r = 0; r < SpectrumRows().size(); ++r) {
    const SpectrumRow& row = SpectrumRows()[r];
    // Rows with a slider list no options, so this loop passes them by and their unset choice is
    // never read through.
    for (size_t i = 0; i < row.options.size(); ++i) {
      const SpectrumRow::Option& option = row.options[i];
      add(
          OptionRect(r, i), option.hint, [this, r, i] { Choose(r, i); },
          Choice(row, option, mLook.*row.choice == option.value));
      // PaintSettings clips the rows to this area, but the buttons are painted after that clip is
      // lifted, so each option carries the area as its page.
      buttons.back().page = mScroll.Area();
    }
  }
  return buttons;
}

void SpectralDisplayOverlay::PaintContent(IGraphics& g, const IRECT& box) {
  const IRECT plot = PlotRect();
  if (mLook.opacity > 0.001f) g.FillRect({static_cast<int>(std::lround(mLook.opacity * 255)), 0, 0, 0}, plot);
  // The blocks beside it can't be used while the settings are open.
  if (const IRECT ground = Ground(); plot.L > ground.L)
    g.FillRect({190, 10, 10, 15}, {ground.L, ground.T, plot.L, ground.B});
  // Draw needs a corner on a whole pixel, or columns would be smeared over two. At a scale of
  // 1.25, 101 becomes 126.25, goes to pixel 126 and comes back as 100.8.
  const float scale = g.Scale();
  mPicture.Draw(g, NearestPixel(plot.L * scale) / scale, NearestPixel(plot.T * scale) / scale);
  PaintGrid(g, plot);
  PaintCrosshair(g, plot);
  // After the crosshair, so that the card covers it, and before the buttons, which include the
  // card's own.
  if (mShowsSettings) PaintSettings(g);
  PaintHeader(g, box.FromTop(plot.T - box.T));
  PaintFooter(g, box.FromBottom(box.B - plot.B));
  mButtons.Paint(g);
}

void SpectralDisplayOverlay::PaintGrid(IGraphics& g, const IRECT& plot) const {
  static constexpr struct {
    float hertz;
    const char* name;
  } kLines[] = {{50, "50"},   {100, "100"}, {250, "250"},   {500, "500"},  {1000, "1k"},
                {2000, "2k"}, {5000, "5k"}, {10000, "10k"}, {20000, "20k"}};
  // Starts below the plot, so the lowest line isn't refused its name for want of distance.
  float last = plot.B + 20;
  for (const auto& line : kLines) {
    const float y = plot.B - plot.H() * mScale.FrequencyToY(line.hertz);
    if (y < plot.T + 4 || y > plot.B - 4) continue;
    g.DrawLine({50, 255, 255, 255}, plot.L, y, plot.R, y);
    // Only the name is left out, the line is drawn by now. Distance counts from the last name
    // shown: with lines at 300, 290 and 280, the second goes unnamed, and the third, 20 away, gets
    // its name.
    if (last - y < 17 || y < plot.T + 9 || y > plot.B - 9) continue;  // letters need room
    last = y;
    const IText text = Bold(plot.H() < 300 ? 14 : 18, {220, 190, 210, 240}, EAlign::Near);
    const float right = plot.L + 8 + g.TextWidth(text, line.name);
    g.FillRoundRect({150, 0, 0, 0}, {plot.L + 4, y - 10, right + 4, y + 10}, 4);  // loud sounds are bright
    DrawRaisedText(g, text, line.name, {plot.L + 8, y - 12, plot.L + 75, y + 12});
  }
}

void SpectralDisplayOverlay::PaintCrosshair(IGraphics& g, const IRECT& plot) const {
  if (mPointerX < 0) return;
  constexpr IColor kLine{120, 255, 255, 255};
  g.DrawLine(kLine, plot.L, mPointerY, plot.R, mPointerY);
  g.DrawLine(kLine, mPointerX, plot.T, mPointerX, plot.B);
  const IText text = Bold(18, {255, 240, 250, 255});
  const std::string tone = Crosshair(mPointerY);
  const float width =
      std::min(g.TextWidth(text, tone) + 24, 220.f);  // no more than it needs: it covers things
  // The box is moved back where the plot ends: with the pointer at 700, a width of 200 and the
  // plot's right edge at 800, it starts at 596 instead of 712. The left limit is applied last, so
  // it wins in a plot narrower than the box; std::clamp doesn't allow limits that cross.
  const float left = std::max(std::min(mPointerX + 12, plot.R - width - 4), plot.L + 4);
  const float top = std::max(std::min(mPointerY - 38, plot.B - 38), plot.T + 4);
  const IRECT box = IRECT::Sized(left, top, width, 34);
  g.FillRoundRect({235, 22, 33, 62}, box, 4);
  g.DrawRoundRect({255, 0, 170, 255}, box, 4, 1.5f);
  DrawFittedText(g, text, tone, box.Inset(6, 0));
}

void SpectralDisplayOverlay::PaintHeader(IGraphics& g, const IRECT& box) const {
  g.FillRect({255, 15, 52, 96}, box);
  g.DrawLine(kViolet, box.L, box.B, box.R, box.B);
  // Ends 8 short of the leftmost square, which starts 104 from the right. The max keeps the width
  // from falling below zero on a narrow card.
  const IRECT title{box.L + 12, box.T, std::max(box.R - 112, box.L + 12), box.B};
  if (title.W() >= 50) {
    const bool isWide = title.W() >= 130;
    DrawFittedText(g, Bold(isWide ? 18 : 16, COLOR_WHITE, EAlign::Near), isWide ? "SPECTROMETER" : "SPECTRUM",
                   title);
  }
}

void SpectralDisplayOverlay::PaintFooter(IGraphics& g, const IRECT& box) const {
  g.FillRect(kPlain, box);
  g.DrawLine({255, 45, 50, 75}, box.L, box.T, box.R, box.T);
  // The levels get 58% of the width, at most 300. A footer of 400 gives them 232, just short of
  // the 235 that the full wording takes; one of 600 gives them 300.
  const IRECT right = IRECT(box.L, box.T, box.R - 12, box.B).FromRight(std::min(0.58f * box.W(), 300.f));
  const std::string hertz = Hertz(mShownLevels.peakHz), out = FixedText(mShownLevels.outputDb, 1);
  const std::string peak = FixedText(mShownLevels.peakDb, 1);
  // A peak of -100 dB or less counts as silence: dashes, and no output level. Levels start at
  // -120, so this also shows before anything was measured.
  const std::string levels = mShownLevels.peakDb <= -100 ? right.W() >= 130 ? "Peak: -- Hz (-- dB)" : "-- Hz"
                             : right.W() >= 235
                                 ? "Peak: " + hertz + " " + peak + " dB | Out: " + out + " dBFS"
                             : right.W() >= 155 ? hertz + " " + peak + " | Out " + out
                                                : hertz + " | " + out;
  DrawFittedText(g, Bold(15, {255, 0, 255, 136}, EAlign::Far), levels, right);

  const IRECT left{box.L + 12, box.T, std::max(right.L - 10, box.L + 12), box.B};
  if (left.W() < 50) return;
  const std::string window = SpectralEngine::GetWindowName(static_cast<ESpectralWindow>(mLook.window));
  const std::string fft = "FFT: " + std::to_string(mLook.fftSize);
  const std::string gate = " | Gate: " + FixedText(mLook.floor, 0) + " dB";
  const std::string width = " | Res: " + std::to_string(mLook.resolution);
  // Each wider step replaces the text before it, so the steps must stay in rising order.
  std::string status = fft;
  if (left.W() >= 110) status = window + " | " + fft;
  if (left.W() >= 200) status = window + " | " + fft + gate;
  if (left.W() >= 300) status = window + " | " + fft + width + gate;
  if (left.W() >= 440) {
    status = window + " | Speed: " + SpeedName(mLook.speed) + " | " + fft + width + "x" +
             std::to_string(std::min(mLook.resolution, 1024)) + gate;
  }
  DrawFittedText(g, {15, {255, 170, 185, 210}, kRegularFont, EAlign::Near}, status, left);
}

// --- The settings

void SpectralDisplayOverlay::PaintSettings(IGraphics& g) const {
  const IRECT card = SettingsRect();
  g.FillRoundRect({252, 20, 28, 48}, card, 8);
  g.DrawRoundRect(kViolet, card, 8, 2);
  DrawFittedText(g, Bold(20, COLOR_WHITE, EAlign::Near), "SPECTRAL CONFIGURATION",
                 {card.L + 16, card.T + 6, card.R - 95, card.T + 38});
  g.DrawLine(kPlainEdge, card.L, card.T + 44, card.R, card.T + 44);
  // Rows scroll, so they are cut to the list. The clip has to be lifted afterwards, or it would
  // also cut the thumbs, header and footer.
  g.PathClipRegion(mScroll.Area());
  for (size_t row = 0; row < SpectrumRows().size(); ++row) PaintRow(g, row);
  g.PathClipRegion();
  mScroll.DrawThumbs(g);
}

void SpectralDisplayOverlay::PaintRow(IGraphics& g, size_t index) const {
  const SpectrumRow& row = SpectrumRows()[index];
  const IRECT box = RowRect(index);
  DrawFittedText(g, Bold(16, {255, 200, 215, 240}, EAlign::Near), row.Label(mLook), box.FromTop(20));
  // Rows of choices need only their label here; their options are painted by mButtons.
  if (!row.level) return;
  const IRECT track{box.L, box.T + 22, box.R, box.T + 36};
  constexpr float kKnob = 8;
  // The knob's middle keeps 8 from both ends, so the knob stays within the track: on one 216 wide,
  // a place of 0.5 lands at 8 + 100 = 108.
  const float x = track.L + kKnob + (track.W() - 2 * kKnob) * row.PlaceOf(mLook);
  g.FillRoundRect({255, 10, 13, 26}, track, 4);
  g.DrawRoundRect(kPlainEdge, track, 4);
  g.FillRoundRect(row.face, {track.L, track.T, x, track.B}, 4);
  const IRECT knob{x - kKnob, track.T - 4, x + kKnob, track.B + 4};
  g.FillRoundRect(COLOR_WHITE, knob, 3);
  g.DrawRoundRect(row.face, knob, 3, 1.5f);
}

}  // namespace editor
