/*
 * Draws the recording button and passes its clicks on to KeyServices, which holds the actual
 * state. A click only toggles the recording; IsDirty then polls the length, the microphone and a
 * finished file, and keeps the first two for Paint. A length below zero means that nothing is
 * recorded, and this alone chooses between the idle and the recording picture.
 */
#include "editor/keys/export_button.h"

#include <cmath>

#include "controls/cards/hint_overlay.h"
#include "controls/text.h"
#include "editor/services.h"
#include "editor/services/tags.h"

namespace editor {
namespace {

constexpr IColor kRed{255, 210, 45, 45}, kBrightRed{255, 255, 70, 70};
constexpr double kBar = 30;  // seconds that fill the bar

// A microphone, 9 units wide and 14 high, with a line across it while it isn't heard.
void DrawMicrophone(IGraphics& g, float x, float y, IColor color, bool isHeard) {
  g.FillRoundRect(color, IRECT::Around(x, y - 2.5f, 5, 8), 2.5f);
  g.StrokeArc(color, x, y - 1.5f, 4.5f, 90, 270, 1.35f);
  g.DrawLine(color, x, y + 3, x, y + 6, 1.35f);
  g.DrawLine(color, x - 3, y + 6, x + 3, y + 6, 1.35f);
  if (!isHeard) g.DrawLine(kBrightRed, x - 5, y - 6, x + 5, y + 6, 1.65f, EEnds::Round);
}

}  // namespace

ExportButton::ExportButton(Host& host, KeyServices& keys, const IRECT& box)
    : Control(host, box), mKeys(keys) {
  SetDblAsSingleClick(true);
}

void ExportButton::OnMouseDown(float, float, const IMouseMod&) {
  mKeys.ToggleRecording();
  SetDirty(false);
}

bool ExportButton::IsDirty() {
  Update(mSeconds, mKeys.RecordedSeconds());
  Update(mHearsMicrophone, mKeys.HearsMicrophone());
  // A recording can end in a later poll than the click that stopped it, so the file's place is
  // told from here, once a name turns up.
  if (const std::string file = mKeys.TakeSavedRecording(); !file.empty()) TellWhere(*Graphics(), mRECT, file);
  return mSeconds >= 0 || Control::IsDirty();  // it pulses
}

void ExportButton::Paint(IGraphics& g, const IRECT& box) {
  if (mSeconds >= 0) {
    PaintRecording(g, box);
  } else {
    PaintIdle(g, box);
  }
}

void ExportButton::PaintRecording(IGraphics& g, const IRECT& box) const {
  // Brings the sine from -1..1 to 0..1, as the colour mixes and the alpha below need it. One pulse
  // takes 2 pi / 5.5, about 1.1 seconds.
  const auto pulse = static_cast<float>(0.5 + 0.5 * std::sin(5.5 * g.Now()));
  const IColor face = look::Mix({255, 176, 26, 26}, {255, 226, 46, 46}, pulse);
  const PillLook look{face, look::Mix({255, 255, 140, 140}, COLOR_WHITE, pulse / 2), GetMouseIsOver()};
  IRECT room = DrawPill(g, box, look);
  const IRECT bar{box.L + 12, box.B - 5, box.R - 12, box.B - 3};
  g.FillRect(COLOR_BLACK.WithAlpha(100), bar);
  // After 15 seconds half of the bar is filled; from 30 on it stays full while the time counts on.
  g.FillRect({255, 255, 240, 150},
             bar.FromLeft(bar.W() * static_cast<float>(std::min(mSeconds / kBar, 1.0))));
  g.FillCircle(COLOR_WHITE.WithAlpha(80 + static_cast<int>(150 * pulse)), box.L + 13, box.MidY() - 1,
               4 + 1.5f * pulse);
  g.FillCircle(COLOR_WHITE, box.L + 13, box.MidY() - 1, 3);
  const auto whole = static_cast<int>(mSeconds);
  // Seconds are padded to two digits: 65.8 is cut to 65 and gives "1:05".
  const std::string time =
      std::to_string(whole / 60) + (whole % 60 < 10 ? ":0" : ":") + std::to_string(whole % 60);
  // The caption starts right of the dot, whose halo reaches at most 13 + 5.5 = 18.5 from the left
  // edge.
  room.L = box.L + 21;
  constexpr float kLetters = 12;
  std::string text = GetMouseIsOver() ? "STOP (" + time + ")" : "REC " + time;
  // The time is dropped when it doesn't fit, so that STOP stays readable in a narrow pill.
  if (GetMouseIsOver() && g.TextWidth({kLetters, COLOR_WHITE, kBoldFont}, text) > room.W()) text = "STOP";
  DrawPillText(g, room.Moved(0, -1), look, text, kLetters);
}

void ExportButton::PaintIdle(IGraphics& g, const IRECT& box) const {
  const bool hovered = GetMouseIsOver();
  const PillLook look{.hovered = hovered};
  DrawPill(g, box, look);
  // At 90 wide this is the limit of 25, at 60 it is 18. The caption between the signs gets 2 * 25
  // - 14 = 36 in the first case.
  const float side = std::min(box.W() / 2 - 12, 25.f);  // where the signs are
  g.FillCircle(hovered ? kBrightRed : kRed, box.MidX() - side, box.MidY(), 3.5f);
  DrawPillText(g, IRECT::Around(box.MidX() - 2, box.MidY(), 2 * side - 14, box.H()), look, "REC");
  DrawMicrophone(g, box.MidX() + side - 1, box.MidY(), hovered ? COLOR_WHITE : look::kText, mHearsMicrophone);
}

Row RecordPill() {
  const Row row{
      [](const Making& m) -> IControl* { return new ExportButton(m.services.host, All(m).keys, m.box); },
      {0, 0, 90, 24}};
  return row.Tagged(Tag::kRecord);
}

}  // namespace editor
