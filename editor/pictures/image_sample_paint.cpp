/*
 * Paints the picture-to-sample editor and builds its buttons. Buttons() packs the labels, states
 * and colours of the moment into closures that hold copies, so the list shows old values until it
 * is built again. PaintContent() works out the places afresh and paints from back to front:
 * ground, spectrum, play line, range, keys, waveform, sliders, then buttons, status and scroll
 * thumbs. The painters share one PicturePlaces, which keeps what is drawn in line with what
 * PicturePlaces::At() finds under the pointer.
 */
#include <cmath>

#include "controls/text.h"
#include "editor/pictures/image_sample_overlay.h"
#include "instrument/media/pictures/sound_source.h"
#include "support/text.h"

namespace editor {
namespace {

using Spot = PictureSpot;

// IColor takes alpha first, then red, green and blue.
constexpr IColor kGround{255, 28, 31, 42}, kCyan{255, 0, 190, 235}, kLitCyan{255, 80, 230, 255};
constexpr IColor kViolet{255, 190, 135, 255}, kGreen{255, 80, 235, 135};
constexpr IColor kHandle{255, 31, 37, 51}, kEdge{160, 115, 125, 150};

IText Bold(float size, IColor color = COLOR_WHITE, EAlign align = EAlign::Center) {
  return {size, color, kBoldFont, align};
}

// The icon colour gives way to white while the button is lit, see PaintFace().
struct Face {
  IColor ground, edge, icon;
};

using PaintFunction = CardButton::PaintFunction;

// Returns the colour for whatever goes on top, so the caller needn't repeat the choice between lit
// and unlit.
IColor PaintFace(IGraphics& g, const IRECT& box, const Face& face, ButtonLight light) {
  g.FillRoundRect(light.On(light.isLit ? look::Lighter(face.ground, 0.18f) : face.ground), box, 4);
  g.DrawRoundRect(face.edge, box, 4, light.isLit ? 2 : 1);
  return light.isLit ? COLOR_WHITE : face.icon;
}

// The text ends at R - 11, exactly where the left corner of the triangle begins (x - 4 with x = R
// - 7), so a long label is fitted and doesn't run into it.
PaintFunction MenuButton(const Face& face, std::string text) {
  return [face, text = std::move(text)](IGraphics& g, const IRECT& box, ButtonLight light) {
    PaintFace(g, box, face, light);
    DrawFittedText(g, Bold(13), text, {box.L + 3, box.T, box.R - 11, box.B});
    const float x = box.R - 7, y = box.MidY();
    g.FillTriangle(face.icon, x, y + 2.5f, x - 4, y - 1.5f, x + 4, y - 1.5f);
  };
}

// The closure copies the pointer and not the characters, so text has to outlive the button; string
// literals do.
PaintFunction Switch(const char* text, bool on, IColor groundOn, IColor edgeOn) {
  return [=](IGraphics& g, const IRECT& r, ButtonLight light) {
    const float h = r.H();
    const IColor ground = on ? groundOn : IColor{225, 44, 48, 60};
    g.FillRoundRect(light.On(light.isLit ? look::Lighter(ground, 0.18f) : ground), r, h / 2);
    g.DrawRoundRect(on ? edgeOn : IColor{255, 150, 156, 172}, r, h / 2, light.isLit ? 2 : 1);
    // The knob sits in a square of side h at the right end when on and at the left when off. The
    // text gets the rest, so the two swap sides. With h = 20 the knob has a radius of 6.8.
    g.FillCircle(COLOR_WHITE, on ? r.R - h / 2 : r.L + h / 2, r.MidY(), 0.34f * h);
    DrawFittedText(g, Bold(12), text,
                   on ? IRECT{r.L + 4, r.T, r.R - h, r.B} : IRECT{r.L + h, r.T, r.R - 4, r.B});
  };
}

// Half of a field that has its frame already.
PaintFunction ZoomHalf(const char* sign) {
  return [sign](IGraphics& g, const IRECT& box, ButtonLight light) {
    if (light.isLit || light.isHeld) g.FillRoundRect(light.On({255, 70, 78, 102}), box.Inset(0.5f), 4.5f);
    g.DrawText(Bold(17), sign, box);
  };
}

// (dx, dy) must have length 1, since the sizes are multiples of it: the tip lies 2 ahead of (x,
// y), the base 5 behind it and 3.5 to either side. (-dy, dx) is the direction turned by a right
// angle.
void PaintArrowHead(IGraphics& g, IColor c, float x, float y, float dx, float dy) {
  const float qx = x - 5 * dx, qy = y - 5 * dy;
  g.FillTriangle(c, x + 2 * dx, y + 2 * dy, qx - 3.5f * dy, qy + 3.5f * dx, qx + 3.5f * dy, qy - 3.5f * dx);
}

void PaintTransform(IGraphics& g, const IRECT& box, Spot spot, IColor c) {
  const float x = box.MidX(), y = box.MidY(), q = 0.28f * std::min(box.W(), box.H());
  if (spot == Spot::kRotateLeft || spot == Spot::kRotateRight) {
    const float side = spot == Spot::kRotateLeft ? 1 : -1;  // the two mirror each other
    // The same angle twice, 2.35 radians being about 134.6 degrees: the arc uses degrees, the
    // arrow head radians. Change both together or the head leaves the end of the arc.
    constexpr float kEnd = 2.35f, kDegrees = 134.6f;        // both count from that side
    g.StrokeArc(c, x, y, q, 90 * side - kDegrees, 90 * side + kDegrees, 2);
    // For a left turn the head sits at the upper left, at about (-0.70 q, -0.71 q) from the
    // centre, and points down and left along the circle. For a right turn, side flips x alone.
    PaintArrowHead(g, c, x + side * q * std::cos(kEnd), y - q * std::sin(kEnd), -side * std::sin(kEnd),
                   -std::cos(kEnd));
    return;
  }
  const bool lies = spot == Spot::kMirrorVertical;
  // Lets both mirror signs share one drawing: "along" follows the mirror line and "across" leaves
  // it. For the vertical mirror the line lies flat, so along becomes x; otherwise it becomes y.
  const auto at = [&](float along, float across) {
    return lies ? std::pair(x + along, y + across) : std::pair(x + across, y + along);
  };
  const auto [x1, y1] = at(-q, 0);
  const auto [x2, y2] = at(q, 0);
  g.DrawLine(c, x1, y1, x2, y2, 1.5f);
  // One triangle on either side of the line, tips 2 away from it and bases at distance q, so that
  // they face each other.
  for (const float side : {-1.f, 1.f}) {
    const auto [tx, ty] = at(0, 2 * side);
    const auto [ax, ay] = at(-0.65f * q, q * side);
    const auto [bx, by] = at(0.65f * q, q * side);
    g.FillTriangle(c, tx, ty, ax, ay, bx, by);
  }
}

// While playing the sign is a square, for stopping; otherwise a triangle that points right.
void PaintPlay(IGraphics& g, const IRECT& box, IColor c, bool isPlaying) {
  const float x = box.MidX(), y = box.MidY(), s = 0.23f * std::min(box.W(), box.H());
  if (isPlaying) {
    g.FillRect(c, {x - s, y - s, x + s, y + s});
  } else {
    g.FillTriangle(c, x + s, y, x - 0.75f * s, y - s, x - 0.75f * s, y + s);
  }
}

void PaintImport(IGraphics& g, const IRECT& box, IColor c) {
  const float x = box.MidX(), y = box.MidY(), s = 0.25f * std::min(box.W(), box.H());
  g.DrawLine(c, x, y - s, x, y + 0.15f * s, 2.2f);
  // The head starts at -0.05 s, above the end of the shaft at 0.15 s, so no gap shows between
  // them. Its tip at 0.55 s stays inside the tray, whose floor is at s.
  g.FillTriangle(c, x, y + 0.55f * s, x - 0.65f * s, y - 0.05f * s, x + 0.65f * s, y - 0.05f * s);
  const float left = x - 0.95f * s, right = x + 0.95f * s, top = y + 0.65f * s;
  g.DrawLine(c, left, top, left, y + s, 2);
  g.DrawLine(c, left, y + s, right, y + s, 2);
  g.DrawLine(c, right, top, right, y + s, 2);
}

}  // namespace

// The boxes are fixed here too, so a new card size or picture size also calls for a new list. The
// closures keep this, so the overlay must outlive its buttons.
std::vector<CardButton> ImageSampleOverlay::Buttons() {
  const PicturePlaces places = Places();
  std::vector<CardButton> buttons;
  // spot is captured by value because the press closure runs long after this call has returned.
  const auto add = [&](Spot spot, PaintFunction paint) {
    buttons.push_back(
        {.box = places.Of(spot), .press = [this, spot] { Press(spot); }, .paint = std::move(paint)});
  };
  add(Spot::kResolution, MenuButton({{255, 44, 42, 62}, kViolet, {255, 225, 215, 240}},
                                    "Res: " + std::to_string(mSettings.gridWidth)));
  add(Spot::kDuration, MenuButton({{255, 42, 48, 62}, kCyan, {255, 195, 225, 255}},
                                  "Dur: " + FixedText(mSettings.durationSeconds, 0) + "s"));
  // Without a picture to zoom, Of() gives these two an empty box; they stay in the list all the
  // same.
  add(Spot::kZoomOut, ZoomHalf("-"));
  add(Spot::kZoomIn, ZoomHalf("+"));

  constexpr IColor kMagenta{235, 92, 48, 125};
  const bool filters = mSettings.pitchClassFilter;
  // Interpretation 1 is the filled one; the captions and the last slider test for the same value.
  add(Spot::kFilled, Switch("FILLED", mSettings.interpretation == 1, kMagenta, {255, 225, 135, 255}));
  add(Spot::kImprint, Switch("IMPRINT", mSettings.imprint, kMagenta, {255, 205, 115, 255}));
  add(Spot::kNegative, Switch("NEG GAMMA", mSettings.negativeGamma, {235, 24, 92, 108}, {255, 70, 235, 215}));
  add(Spot::kFilter, Switch(filters ? "ON" : "BYPASS", filters, {255, 22, 104, 126}, {255, 0, 220, 255}));

  // The sign is painted over the face: PaintFace() is an argument, so it has finished drawing
  // before sign starts, and its result is the sign's colour.
  const auto addSign = [&](Spot spot, const Face& face, CardButton::SignFunction sign) {
    add(spot, [face, sign = std::move(sign)](IGraphics& g, const IRECT& box, ButtonLight light) {
      sign(g, box, PaintFace(g, box, face, light));
    });
  };
  for (const Spot spot :
       {Spot::kRotateLeft, Spot::kRotateRight, Spot::kMirrorHorizontal, Spot::kMirrorVertical})
    addSign(spot, {{255, 62, 38, 88}, kViolet, {255, 220, 205, 255}},
            [spot](IGraphics& g, const IRECT& box, IColor c) { PaintTransform(g, box, spot, c); });
  addSign(Spot::kPlay, {{255, 28, 55, 105}, {255, 90, 155, 255}, {255, 195, 225, 255}},
          [isPlaying = IsPlaying() || mView.isMakingSound](IGraphics& g, const IRECT& box, IColor c) {
            PaintPlay(g, box, c, isPlaying);
          });
  addSign(Spot::kImport, {{255, 28, 85, 45}, {255, 90, 230, 115}, {255, 190, 245, 200}}, PaintImport);
  addSign(Spot::kCancel, {{255, 70, 74, 84}, {255, 150, 155, 165}, COLOR_WHITE},
          [](IGraphics& g, const IRECT& box, IColor c) {
            DrawFittedText(g, Bold(18, c), "Cancel", box.Inset(3, 0));
          });
  return buttons;
}

void ImageSampleOverlay::PaintContent(IGraphics& g, const IRECT& box) {
  const PicturePlaces places = Places();
  g.FillRect(kGround, box);
  const float width = places.title.W();
  // The font shrinks in steps with the room left by the menus: a title 250 wide gets size 20, one
  // 150 wide gets 13.
  DrawFittedText(g,
                 Bold(width < 160   ? 13
                      : width < 230 ? 17
                      : width < 300 ? 20
                                    : 23,
                      COLOR_WHITE, EAlign::Near),
                 "OSC " + std::to_string(mBlock + 1) + ": Image to Sample", places.title);

  // Filled wins over the pitch class filter, so with both on the caption speaks of the filled
  // shape.
  const char* caption = mSettings.interpretation == 1 ? "FILLED-SHAPE SPECTRUM"
                        : mSettings.pitchClassFilter  ? "MUSICAL EDGE SPECTRUM"
                                                      : "FULL LOG EDGE SPECTRUM";
  const IRECT& s = places.spectrum;
  g.DrawText(Bold(16, COLOR_WHITE, EAlign::Near), caption, {s.L, s.T - 18, s.R, s.T - 2});
  g.FillRect({255, 12, 14, 20}, s);
  // The part the play line crosses. With imprint the picture is fitted into the range, so the line
  // runs over the picture and not over the whole axis.
  const IRECT& heard = mSettings.imprint ? places.picture : places.axis;
  if (mView.width > 0) {
    PaintSpectrum(g, places);
    PaintPlayLine(g, heard);
  }
  // Also done without a picture: the axis is then the whole spectrum field and the range can still
  // be seen.
  PaintRange(g, places);
  PaintBusyBar(g, s);
  g.DrawRect(kEdge, s);
  // Skipped when both frames would coincide, as this one would cover the one just drawn.
  if (heard != s) g.DrawRect({185, 145, 155, 180}, heard);

  const IRECT filter = places.Of(Spot::kFilter);
  // Portrait cards give the keys nearly the full width, so the long caption is used there; in
  // landscape it needs keys at least 520 wide.
  const bool isWide = box.W() < box.H() || places.keys.W() >= 520;
  DrawFittedText(g, Bold(14, COLOR_WHITE, EAlign::Near),
                 isWide ? "CUSTOM KEY: Tap to cancel notes" : "CUSTOM KEY",
                 {places.keys.L, filter.T, filter.L - 8, filter.B});
  PaintKeys(g, places);
  PaintWaveform(g, places);
  PaintSliders(g, places);
  // After the spectrum and the range, because the switches and zoom buttons lie on top of them.
  mButtons.Paint(g);
  const IRECT& card = places.card;
  // The status turns reddish when there is neither a picture nor one being loaded. Its line fits
  // between the sliders, which end at B - 94, and the bottom row, which starts at B - 48.
  DrawFittedText(
      g,
      {14, mView.width > 0 || mView.isLoading ? IColor{255, 170, 205, 225} : IColor{255, 255, 125, 125},
       kRegularFont, EAlign::Near},
      mStatus, {card.L + 24, card.B - 90, card.R - 24, card.B - 58});
  g.DrawRect({255, 95, 100, 120}, box);
  mScroll.DrawThumbs(g);
}

// --- The spectrum

void ImageSampleOverlay::PaintSpectrum(IGraphics& g, const PicturePlaces& places) {
  const auto& spectrum = mView.spectrum;
  // Without a spectrum this passes zero sizes and a null pointer, so nothing is read through the
  // missing object.
  mSpectrum.Show(g, spectrum, spectrum ? spectrum->width : 0, spectrum ? spectrum->height : 0,
                 spectrum ? spectrum->pixels.data() : nullptr);
  if (mSpectrum.IsEmpty()) return;
  // Zoomed above 1 the picture is taller than the axis; the second rectangle cuts off what sticks
  // out.
  mSpectrum.Draw(g, places.picture, places.picture.Intersection(places.axis));
  if (mSettings.pitchClassFilter) PaintSilentNotes(g, places);
}

void ImageSampleOverlay::PaintSilentNotes(IGraphics& g, const PicturePlaces& places) const {
  // Has to equal kLowestNote in picture_range.cpp, or the dark rows drift away from the range
  // ends.
  constexpr int kLowest = 16;
  const int top = TopNote(mSettings.sampleRate);
  const IRECT& axis = places.axis;
  const IRECT within = mSettings.imprint ? places.picture : axis;
  // The lowest and the top note lie exactly on the ends of the axis, so there is one step fewer
  // than there are notes.
  const float height = axis.H() / static_cast<float>(top - kLowest);
  for (int note = kLowest; note <= top; ++note) {
    // Reads as (mask >> (note % 12)) & 1. Note 16 tests bit 4, as do 28 and 40, so one key
    // silences its note in all octaves.
    if (mSettings.pitchClassMask >> note % 12 & 1) continue;
    // If top were 116 and the axis 500 high, a row would be 5 high and note 116 would start 2.5
    // above the axis. The next line cuts that half off.
    const float y = axis.T + (static_cast<float>(top - note) - 0.5f) * height;  // around the note's place
    const IRECT row{within.L, std::max(y, within.T), within.R, std::min(y + height, within.B)};
    if (!row.Empty()) g.FillRect({170, 18, 10, 22}, row);
  }
}

// Darkens what lies outside the range, then draws the rail, the two ends with their values, and
// the zoom and slide controls.
void ImageSampleOverlay::PaintRange(IGraphics& g, const PicturePlaces& places) const {
  constexpr IColor kSilent{205, 8, 10, 16};
  const IRECT &axis = places.axis, &band = places.band, &strip = places.strip;
  if (axis.T < band.T) g.FillRect(kSilent, {axis.L, axis.T, axis.R, band.T});
  if (band.B < axis.B) g.FillRect(kSilent, {axis.L, band.B, axis.R, axis.B});
  // The middle of the strip, which runs from axis.L - 30 to axis.L - 6.
  const float x = axis.L - 18;
  g.DrawLine({210, 82, 89, 108}, x, axis.T, x, axis.B, 3);
  g.DrawLine({255, 0, 220, 255}, x, band.T, x, band.B, 4);
  for (const Spot spot : {Spot::kHighEnd, Spot::kLowEnd}) {
    const RangeEnd end = spot == Spot::kHighEnd ? RangeEnd::kHigh : RangeEnd::kLow;
    const float y = places.EndY(end);
    const IColor color = IsLit(spot) ? COLOR_WHITE : kLitCyan;
    const IRECT handle = places.Of(spot);
    g.FillRoundRect(kHandle, handle, 3);
    g.DrawRoundRect(color, handle, 3, IsLit(spot) ? 2 : 1);
    // The tip touches the right edge of the handle, also strip.R - 2, and the base reaches 3 into
    // the axis, which ties the handle to its height.
    g.FillTriangle(color, strip.R - 2, y, axis.L + 3, y - 5, axis.L + 3, y + 5);
    // Centres the 18 high label on the end but keeps it on the axis. For an axis from 100 to 400,
    // an end at 100 puts the label's top at 100 instead of 91, and one at 400 puts it at 382.
    const float top = std::max(std::min(y - 9, axis.B - 18), axis.T);
    DrawRaisedText(g, Bold(13, color, EAlign::Near), RangeText(mSettings, end),
                   {axis.L + 7, top, axis.L + 64, top + 18});
  }

  if (places.canZoom) {
    const IRECT box = places.Of(Spot::kZoom), out = places.Of(Spot::kZoomOut), in = places.Of(Spot::kZoomIn);
    g.FillRoundRect({225, 24, 29, 41}, box, 5);
    g.DrawRoundRect(kLitCyan.WithAlpha(235), box, 5);
    // The signs on both sides come from the ZoomHalf() buttons; here are just the frame, the
    // dividers and the value between them.
    for (const float line : {out.R, in.L}) g.DrawLine({150, 115, 125, 150}, line, box.T + 3, line, box.B - 3);
    DrawFittedText(g, Bold(11), FixedText(mSettings.imageZoom, 2) + "x", {out.R, box.T, in.L, box.B});
  }
  if (const IRECT slide = places.Of(Spot::kSlide); !slide.Empty()) {
    const bool isLit = IsLit(Spot::kSlide) || IsLit(Spot::kBand);
    const IColor color = isLit ? COLOR_WHITE : kLitCyan.WithAlpha(225);
    g.FillRoundRect(kHandle.WithAlpha(isLit ? 230 : 190), slide, 5);
    g.DrawRoundRect(color, slide, 5, isLit ? 2 : 1);
    const float cx = slide.MidX();
    g.DrawLine(color, cx, slide.T + 9, cx, slide.B - 9, 1.5f);
    g.FillTriangle(color, cx, slide.T + 4, cx - 4, slide.T + 10, cx + 4, slide.T + 10);
    g.FillTriangle(color, cx, slide.B - 4, cx - 4, slide.B - 10, cx + 4, slide.B - 10);
  }
}

// A negative mPlayPlace means there is no line to show. Frame 24000 of 48000 lands in the middle,
// and places past the end stay at the right edge.
void ImageSampleOverlay::PaintPlayLine(IGraphics& g, const IRECT& box) const {
  if (mPlayPlace < 0 || !mWave) return;
  // At least 1, so that an empty wave doesn't divide by zero.
  const float share = static_cast<float>(mPlayPlace) / static_cast<float>(std::max(mWave->frameCount, 1));
  const float x = box.L + std::min(share, 1.f) * box.W();
  g.DrawLine({150, 0, 0, 0}, x + 1, box.T, x + 1, box.B, 3);
  g.DrawLine(COLOR_WHITE, x, box.T, x, box.B, 1.5f);
  g.FillTriangle({255, 0, 220, 255}, x, box.T + 7, x - 5, box.T, x + 5, box.T);
}

void ImageSampleOverlay::PaintBusyBar(IGraphics& g, const IRECT& above) const {
  constexpr double kCycle = 0.75, kPatience = 0.15;
  const double now = g.Now();
  // A negative mBusySince means idle. The first 0.15 seconds show nothing, so short work doesn't
  // make the bar flash.
  if (mBusySince < 0 || now - mBusySince <= kPatience) return;
  const IRECT track{above.L, above.B + 2, above.R, above.B + 5};
  g.FillRect({235, 20, 24, 34}, track);
  const IColor color = mView.isMakingSound ? kGreen : mView.isLoading ? IColor{255, 0, 220, 255} : kViolet;
  const float width = std::max(0.22f * track.W(), 32.f);
  // Two pieces about half a cycle apart, so that one is in view while the other wraps round.
  for (const double shift : {0.0, 0.52}) {
    const double phase = (now - mBusySince) / kCycle + shift;
    // Each piece starts fully left of the track and leaves fully at its right. On a track 200 wide
    // the piece is 44 wide, and at half a cycle x is L - 44 + 0.5 * 244 = L + 78.
    const float x = track.L - width + static_cast<float>(phase - std::floor(phase)) * (track.W() + width);
    const IRECT piece{std::max(x, track.L), track.T, std::min(x + width, track.R), track.B};
    if (!piece.Empty()) g.FillRect(color, piece);
  }
}

// --- Below it

void ImageSampleOverlay::PaintKeys(IGraphics& g, const PicturePlaces& places) const {
  // A key that is off gets a reddish ground and a cross. Hovering lightens the ground and thickens
  // the edge, whichever state the key is in.
  const auto paint = [&](int key, bool isBlack) {
    const IRECT r = places.Key(key);
    const bool on = mSettings.pitchClassMask >> key & 1, isLit = mHovered.key == key;
    IColor ground = isBlack ? on ? IColor{255, 24, 27, 37} : IColor{255, 91, 48, 58}
                    : on ? IColor{255, 214, 219, 228}
                            : IColor{255, 69, 63, 72};
    if (isLit) ground = look::Lighter(ground, isBlack ? 0.18f : 0.5f);
    g.FillRect(ground, r);
    if (!isBlack && on) g.FillRect(kCyan, r.FromBottom(3));
    if (!on) {
      const IRECT cross = r.Inset(2);
      const float d = std::min(0.2f * cross.W(), 5.f);
      constexpr IColor kOff{230, 255, 90, 105};
      g.DrawLine(kOff, cross.L + d, cross.T + d, cross.R - d, cross.B - d, 1.5f);
      g.DrawLine(kOff, cross.R - d, cross.T + d, cross.L + d, cross.B - d, 1.5f);
    }
    const IColor edge = isLit      ? isBlack ? COLOR_WHITE : IColor{255, 0, 220, 255}
                             : !isBlack ? IColor{255, 38, 42, 52}
                        : on       ? kCyan
                                   : IColor{255, 170, 75, 90};
    g.DrawRect(edge, r, isLit ? 2 : 1);
    const IColor text = isBlack ? IColor{255, 225, 230, 240}
                        : on    ? IColor{255, 28, 31, 42}
                                : IColor{255, 235, 225, 228};
    g.DrawText(Bold(isBlack ? 10 : 13, text), kPitchClassNames[key], r.FromBottom(isBlack ? 13 : 19));
  };
  // Whites first: the black keys overlap them and would be painted over otherwise.
  for (const int key : PicturePlaces::kWhites) paint(key, false);
  for (const int key : PicturePlaces::kBlacks) paint(key, true);
  // A veil over all keys while the filter is bypassed; the chosen notes still show through.
  if (!mSettings.pitchClassFilter) g.FillRect({120, 24, 27, 37}, places.keys);
}

void ImageSampleOverlay::PaintWaveform(IGraphics& g, const PicturePlaces& places) {
  const IRECT& r = places.waveform;
  // mWave can outlast mView.sound. The old wave is then still drawn, in a duller colour, and a
  // wide field says that a new one is pending.
  const bool isStale = !mView.sound, isWide = r.W() >= 250;
  const char* caption = mView.isMakingSound          ? isWide ? "WAVEFORM — GENERATING" : "GENERATING"
                        : isStale && mWave && isWide ? "WAVEFORM (generation pending)"
                                                     : "WAVEFORM";
  DrawFittedText(g, Bold(14, COLOR_WHITE, EAlign::Near), caption, {r.L, r.T - 22, r.R, r.T - 5});
  g.FillRect({255, 18, 22, 32}, r);
  g.DrawRect({120, 140, 150, 180}, r);
  const IRECT inner = r.Inset(2);
  if (!mWave || inner.Empty()) return;
  mWavePicture.Draw(g, {mWave, 0, static_cast<double>(mWave->frameCount)}, inner, inner,
                    isStale ? IColor{255, 70, 100, 115} : IColor{255, 0, 210, 255});
  // Called without a rectangle this lifts the clip, so the play line can use the full height of r,
  // 2 more than inner at either end.
  g.PathClipRegion();
  if (mPlayPlace < 0) return;
  const float x =
      r.L + r.W() * static_cast<float>(mPlayPlace) / static_cast<float>(std::max(mWave->frameCount, 1));
  g.DrawLine(COLOR_WHITE, x, r.T, x, r.B, 1.5f);
}

void ImageSampleOverlay::PaintSliders(IGraphics& g, const PicturePlaces& places) const {
  for (int i = 0; i < static_cast<int>(std::size(kPictureSliders)); ++i) {
    // Relies on kPictureSliders having the order of the spots from kExposure to kDepth.
    const Spot spot = static_cast<Spot>(static_cast<int>(Spot::kExposure) + i);
    const IRECT r = places.Of(spot);
    const bool isFill = spot == Spot::kDepth && mSettings.interpretation == 1;
    DrawFittedText(g, Bold(16, COLOR_WHITE, EAlign::Near),
                   isFill ? "Fill Strength" : kPictureSliders[i].caption, {r.L, r.T, r.R, r.T + 18});
    DrawFittedText(g, Bold(14, {255, 190, 200, 220}, EAlign::Near), PictureSliderText(mSettings, i),
                   {r.L, r.T + 18, r.R, r.T + 34});
    const IRECT track{r.L, r.T + 42, r.R, r.T + 49};
    // Of() gives the slider's share of its way: 0.25 on a slider 120 wide puts the knob 30 from
    // the left.
    const float way = r.W() * static_cast<float>(kPictureSliders[i].Of(mSettings));
    g.FillRoundRect({255, 40, 45, 58}, track, 3);
    if (way > 0) g.FillRoundRect(kCyan, track.FromLeft(way), 3);
    g.FillCircle(IsLit(spot) ? COLOR_WHITE : IColor{255, 100, 230, 255}, r.L + way, track.MidY(),
                 IsLit(spot) ? 5 : 4);
  }
}

}  // namespace editor
