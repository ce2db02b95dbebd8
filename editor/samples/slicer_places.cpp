/*
 * Cuts the card up from its edges: title and zoom buttons above, status and buttons below, plot
 * and scroll bar between them. Each rectangle is measured from earlier ones, so the order of the
 * steps counts. A film's panel is taken from the top of the finished plot, which then begins
 * beneath it.
 */
#include "editor/samples/slicer_places.h"

namespace editor {
namespace {

constexpr float kButtonHeight = 28, kBelowPlot = 80;
constexpr float kLeastFilmHeight = 52, kLeastFilmWidth = 96;

float Part(float share, float of, float least, float most) {
  return std::clamp(share * of, least, most);
}

}  // namespace

SlicerPlaces::SlicerPlaces(const IRECT& card, bool hasFilm) {
  const float w = card.W(), h = card.H();
  const float head = Part(0.07f, h, 28, 36), row = Part(0.75f, head, 22, 28);
  const IRECT inner = card.Inset(Part(0.035f, w, 10, 30), Part(0.03f, h, 8, 18));
  const float button = Part(0.032f, w, 24, 30), step = button + Part(0.005f, w, 3, 5);
  whole = {inner.R - button, inner.T, inner.R, inner.T + row};
  zoomIn = whole.Moved(-step, 0);
  zoomOut = zoomIn.Moved(-step, 0);
  title = {inner.L, inner.T, zoomOut.L - 8, inner.T + row};

  const IRECT footer = inner.FromBottom(kButtonHeight);
  import = footer.FromRight(Part(0.16f, w, 110, 150));
  cancel = IRECT{footer.L, footer.T, import.L - 8, footer.B}.FromRight(Part(0.1f, w, 70, 90));
  play = IRECT{footer.L, footer.T, cancel.L - 8, footer.B}.FromRight(Part(0.13f, w, 90, 120));
  status = {footer.L, footer.T + 2, play.L - 12, footer.B - 2};

  const float gap = Part(0.012f, h, 6, 10), bottom = inner.B - kBelowPlot;
  // On a card that is too low the plot keeps a height of 1 instead of turning upside down.
  plot = {inner.L, title.B + 8, inner.R, std::max(bottom, title.B + 9)};
  bar = {plot.L, plot.B + 30, plot.R, plot.B + 42};
  if (!hasFilm) return;
  const float room = plot.H();
  // The plot's share goes first: of a room of 120 it keeps 52 and the gap takes 6, so the film
  // gets 62 although its own share would be 76.
  const float height = std::min(room - Part(0.3f, room, 52, 160) - gap, Part(0.58f, room, 76, 320));
  // Without enough room the film's rectangles stay empty and the plot keeps its full height.
  if (height < kLeastFilmHeight || inner.W() < kLeastFilmWidth) return;
  const float above = Part(0.13f, height, 13, 19), below = Part(0.12f, height, 12, 18);
  // Makes the picture 16 to 9 within its captions; the 6 are the margins of 3 on either side.
  const float width =
      std::min(inner.W(), std::max(kLeastFilmWidth, std::max(1.f, height - above - below) * 16 / 9 + 6));
  film = IRECT::Sized(card.MidX() - width / 2, plot.T, width, height);
  caption = film.FromTop(above).Inset(5, 1);
  picture = {film.L + 3, film.T + above, film.R - 3, film.B - below};
  range = IRECT::Sized(film.L + 9, film.B - 0.6f * below, width - 18, Part(0.28f, below, 3, 5));
  plot.T = film.B + gap;
}

}  // namespace editor
