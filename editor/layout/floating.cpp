/*
 * Places the small buttons over the canvas' lower right corner, the shade behind them, the resizer
 * and the size readout. FloatingTable lists them in the order of the enum, and Arrange goes by the
 * same indexes, from the right edge to the left, with smaller buttons in a narrow window. The song
 * and help buttons get their faces from functions that read shared state, so a click doesn't have
 * to set a label.
 */
#include "blocks/canvas/canvas_view.h"
#include "blocks/window/corner.h"
#include "blocks/window/scale_menu.h"
#include "controls/button.h"
#include "controls/panel.h"
#include "editor/layout/window_places.h"
#include "editor/services.h"
#include "editor/services/tags.h"

namespace editor {
namespace {

// kScale to kHelp must stay in one run, as kWidths is indexed from kScale.
enum Rows { kShade, kScale, kVideoSynth, kSequencer, kUnfocus, kHelp, kCorner, kReadout, kCount };

constexpr float kHeight = 27.5f, kGap = 7.5f;
constexpr float kWidths[] = {62.5f, 75, 85, 85, 62.5f};                // from the right
// Sums of widths and gaps: 62.5 + 75 + 85 + 62.5 and three gaps of 7.5 make 307.5, and UNFOCUS
// adds 85 + 7.5 to reach 400.
constexpr float kWholeRow = 307.5f, kWithUnfocus = 400, kMargin = 26;  // a narrower window makes them smaller
constexpr float kLeastCanvas = 150;  // lower, and they would hide what they lie on

// The canvas fades out below the buttons. What it hides can't be hit.
class Shade final : public PanelControl {
 public:
  static constexpr float kEdge = 16;
  Shade(Host& host, const IRECT& box) : PanelControl(host, box, COLOR_TRANSPARENT) {}
  void Paint(IGraphics& g, const IRECT& box) override {
    g.PathClipRegion(box);
    // Eight layers, each 2 further in. Their alpha grows from 30, 34 and 46 up to 174, and the
    // last one is opaque. The boxes reach beyond the right and the bottom, where the clip cuts
    // them, so only the upper left corner looks round.
    for (float edge = 0; edge < kEdge; edge += 2) {
      const IRECT inner{box.L + edge, box.T + edge, box.R + kEdge, box.B + kEdge};
      g.FillRoundRect(look::kWindow.WithAlpha(edge < kEdge - 2 ? 30 + static_cast<int>(edge * edge) : 255),
                      inner, kEdge);
    }
  }
};

template <class T>
Row WindowPart(int tag = -1) {
  const Row row{[](const Making& m) -> IControl* { return new T(m.services.host, All(m).window, m.box); }};
  return row.Tagged(tag);
}

// Opens the song's editor, and tells from outside whether there is a song, and whether it plays.
constexpr FrameLooks kSongLooks{{{200, 18, 62, 35}, {220, 60, 190, 100}, {240, 220, 250, 230}},
                                {{230, 25, 80, 45}, {255, 90, 230, 140}, COLOR_WHITE}};

IControl* MakeSongButton(const Making& m) {
  // The captures refer to the services and not to m, so the face doesn't need m once this function
  // has returned.
  const auto face = [&cards = m.services.cards, &keys = All(m).keys] {
    const char* const label = !keys.IsSongPlaying()    ? "MIDI SEQ"
                              : keys.IsSongRecording() ? "RECORDING"
                                                       : "PLAYING";
    ButtonFace face = CardFace(cards, CardId::kSong, {.label = label});
    // A stopped song keeps the label MIDI SEQ but gets the song's looks, which tells that there is
    // one.
    if (keys.IsSongPlaying() || keys.HasSong()) face.looks = kSongLooks;
    return face;
  };
  return new ActionButton(m.services.host, m.box, face,
                          [&cards = m.services.cards](const IMouseMod&) { cards.Toggle(CardId::kSong); });
}

IControl* MakeHelpButton(const Making& m) {
  Host& host = m.services.host;
  return new ActionButton(
      host, m.box, [&host] { return ButtonFace{.label = "HELP", .looks = host.helps ? kFrameOn : kFrame}; },
      [&host](const IMouseMod&) { host.helps = !host.helps; });
}

// In the corner that the canvas' two strips leave.
void Arrange(const WindowState& window, std::span<const Row>, std::span<Place> places) {
  // With a focused track and a width of 326, 300 / 400 brings the buttons to three quarters. The
  // inner limit keeps the size above zero.
  const float size =
      std::min(std::max(window.width - kMargin, 1.f) / (window.trackFocused ? kWithUnfocus : kWholeRow), 1.f);
  const float bottom = window.height - window.BottomHeight() - 24, top = bottom - kHeight * size;
  float right = window.width - 18;
  for (int row = kScale; row <= kHelp; ++row) {
    // Skipped before right moves, so HELP closes up to the song's button.
    if (row == kUnfocus && !window.trackFocused) continue;
    const float left = right - kWidths[row - kScale] * size;
    places[static_cast<size_t>(row)].box = {left, top, right, bottom};
    right = left - kGap * size;
  }
  places[kShade].box = {right - Shade::kEdge, top - Shade::kEdge - 4, window.width - CanvasView::kTrack,
                        window.height - window.BottomHeight() - CanvasView::kTrack};
  // Applies to the shade and the five buttons, but not to the resizer and the readout.
  for (int i = kShade; i < kCorner; ++i) places[i].shown = window.Canvas().H() >= kLeastCanvas;
  places[kUnfocus].shown &= window.trackFocused;
  const IRECT corner{window.width - 30, window.height - 30, window.width, window.height};
  places[kCorner].box = corner;
  places[kReadout].box = corner;  // until it is wanted
}

}  // namespace

PanelTable FloatingTable() {
  const Row shade{[](const Making& m) -> IControl* { return new Shade(m.services.host, m.box); }};
  const Row unfocus = Row{[](const Making& m) -> IControl* {
                        return new ActionButton(m.services.host, m.box, "UNFOCUS",
                                                [&keys = All(m).keys] { keys.ClearTrackFocus(); });
                      }}.Tagged(Tag::kUnfocus);
  static const Row kRows[kCount] = {shade,
                                    WindowPart<ScaleMenuButton>(ScaleMenuButton::kTag),
                                    Opens(CardId::kFilms, "V.SYNTH").Tagged(Tag::kVideoSynth),
                                    Row{MakeSongButton}.Tagged(Tag::kSong),
                                    unfocus,
                                    Row{MakeHelpButton}.Tagged(Tag::kHelp),
                                    WindowPart<CustomCornerResizer>(CustomCornerResizer::kTag),
                                    WindowPart<SizeReadout>()};
  return {kRows, Arrange};
}

}  // namespace editor
