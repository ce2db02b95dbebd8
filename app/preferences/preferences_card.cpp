/*
 * Draws a table of fields and turns clicks on them into calls to a Preferences object, which holds
 * the lists, the choices and whether it is busy. kFields places the fields for drawing, hit
 * testing and menus alike. A click goes from PlaceAt to OpenList, and the picked index on to
 * Choose; the buttons end in Press. Answers come back through the callbacks set in the
 * constructor. OpenPreferences gives the card its frame at once, since opening a list and closing
 * the card both need it.
 */
#include "app/preferences/preferences_card.h"

#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

#include "app/devices/device_names.h"
#include "app/devices/preferences.h"
#include "app/devices/sound_settings.h"
#include "framework/graphics/dialogs/dialog_frame.h"
#include "framework/graphics/faces.h"
#include "framework/graphics/menus/popup_menu_control.h"

using namespace iplug;
using namespace iplug::igraphics;

namespace {

constexpr char kGroup[] = "preferences";
constexpr float kWidth = 600, kHeight = 560;
// A row's 52 hold the label's 17, the cell's 26 and 6 below it, with 3 to spare. A higher cell or
// label needs a higher row.
constexpr float kRow = 52, kCell = 26, kHeadline = 30, kGap = 16;
constexpr int kAudioRows = 5, kMidiRows = 2;

// Places within a box: a row, and a part of the width.
struct Field {
  Preferences::List list;
  const char* label;
  bool midi;
  int row;
  float from, to;
};
constexpr float kLeft = 0.62f, kRight = 0.66f;  // the wide column ends, the narrow one begins
constexpr Field kFields[] = {
    {Preferences::kDriver, "Driver Type", false, 0, 0, kLeft},
    {Preferences::kInputDevice, "Input Device", false, 1, 0, kLeft},
    {Preferences::kOutputDevice, "Output Device", false, 2, 0, kLeft},
    {Preferences::kBufferSize, "Buffer Size", false, 0, kRight, 1},
    {Preferences::kSampleRate, "Sampling Rate", false, 1, kRight, 1},
    {Preferences::kInputL, "Input 1 (L)", false, 3, 0, 0.29f},
    {Preferences::kInputR, "Input 2 (R)", false, 3, 0.33f, kLeft},
    {Preferences::kOutputL, "Output 1 (L)", false, 4, 0, 0.29f},
    {Preferences::kOutputR, "Output 2 (R)", false, 4, 0.33f, kLeft},
    {Preferences::kMidiInput, "Input Device", true, 0, 0, kLeft},
    {Preferences::kMidiOutput, "Output Device", true, 1, 0, kLeft},
    {Preferences::kMidiInChannel, "Input Channel", true, 0, kRight, 1},
    {Preferences::kMidiOutChannel, "Output Channel", true, 1, kRight, 1},
};

// What stands where there is nothing to choose.
const char* Absent(const Field& field) {
  // A device field is known by its width: it fills the whole wide column. So does the driver type,
  // which gets the same words. Comparing floats with == holds because the table uses the same
  // constant.
  const bool isDevice = field.from == 0 && field.to == kLeft;
  return !isDevice ? "-" : field.midi ? "No MIDI device found" : "No sound device found";
}

// The card is a plain control and no dialog, so that menus and messages can lie above it.
class PreferencesCard final : public DialogControl {
 public:
  PreferencesCard(IPlugAPPHost& host, IGraphics& graphics)
      : DialogControl("Preferences", kWidth, kHeight),
        mGraphics(graphics),
        mHasSettings(HasSoundSettings()),
        mPreferences(host) {
    mPreferences.mOnChange = [this] { Refresh(); };
    mPreferences.mOnMessage = [this](const std::string& title, const std::string& text) {
      mGraphics.ShowMessageBox(text.c_str(), title.c_str(), kMB_OK);
    };
    // The frame is what was attached to the graphics, and the card lies inside it, so the frame is
    // the one to remove.
    mPreferences.mOnClose = [this] { mGraphics.RemoveControl(mFrame); };
    // Press gets a button's place in this list, so the order has to be that of EButton.
    SetButtons({{"Apply"}, {"OK", true}, {"Cancel", false, true}});
  }
  void SetFrame(DialogFrame* frame) { mFrame = frame; }
  bool Bends() const override { return false; }

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;

 private:
  enum EButton { kApply, kOk, kCancel };
  // Negative, so that neither can be an index into kFields.
  static constexpr int kNowhere = -1, kConfig = -2;

  IRECT Box(bool midi) const;
  IRECT Cell(bool midi, int row, float from, float to) const;
  IRECT Cell(const Field& field) const { return Cell(field.midi, field.row, field.from, field.to); }
  IRECT ConfigButton() const { return Cell(false, 4, kRight, 1); }
  int PlaceAt(float x, float y) const;
  std::vector<std::string> ShownItems(const Field& field) const;
  void OpenList(const Field& field);
  void Refresh();
  void DrawInside(IGraphics& g) override;
  void DrawField(IGraphics& g, const Field& field, bool hovered) const;
  void Press(int button) override;

  IGraphics& mGraphics;
  DialogFrame* mFrame = nullptr;
  const bool mHasSettings;
  IPopupMenu mMenu;
  int mHovered = kNowhere;
  Preferences mPreferences;
};

// Cuts from the top down to the end of the box, then keeps the lowest part of that. For MIDI,
// above is 30 + 5 * 52 + 16 = 306 and height 134: the top 440 are taken, and the box runs from 306
// to 440.
IRECT PreferencesCard::Box(bool midi) const {
  const float height = kHeadline + static_cast<float>(midi ? kMidiRows : kAudioRows) * kRow;
  const float above = midi ? kHeadline + kAudioRows * kRow + kGap : 0;
  return Inside().FromTop(above + height).FromBottom(height);
}

// Counts up from the row's lower end: in row 0 the cell lies from 50 to 76 below the box's top,
// and DrawField puts the label right above it.
IRECT PreferencesCard::Cell(bool midi, int row, float from, float to) const {
  const IRECT box = Box(midi);
  const float bottom = box.T + kHeadline + static_cast<float>(row + 1) * kRow - 6;
  return {box.L + from * box.W(), bottom - kCell, box.L + to * box.W(), bottom};
}

// Gives an index into kFields, kConfig or kNowhere. Nothing can be hit while Preferences is busy,
// nor a field with an empty list, so OpenList gets a field with something to choose.
int PreferencesCard::PlaceAt(float x, float y) const {
  if (mPreferences.IsBusy()) return kNowhere;
  if (mHasSettings && ConfigButton().Contains(x, y)) return kConfig;
  for (size_t i = 0; i < std::size(kFields); ++i) {
    if (Cell(kFields[i]).Contains(x, y) && !mPreferences.Get(kFields[i].list).items.empty()) {
      return static_cast<int>(i);
    }
  }
  return kNowhere;
}

void PreferencesCard::OnMouseDown(float x, float y, const IMouseMod& mod) {
  const int place = PlaceAt(x, y);
  if (place == kConfig) {
    OpenSoundSettings();
  } else if (place != kNowhere) {
    OpenList(kFields[place]);
  } else {
    DialogControl::OnMouseDown(x, y, mod);
  }
}

void PreferencesCard::OnMouseOver(float x, float y, const IMouseMod& mod) {
  if (std::exchange(mHovered, PlaceAt(x, y)) != mHovered) SetDirty(false);
  DialogControl::OnMouseOver(x, y, mod);
}

void PreferencesCard::OnMouseOut() {
  mHovered = kNowhere;
  DialogControl::OnMouseOut();
}

// On many computers the names of all outputs begin alike, and the field has no room for more than that.
std::vector<std::string> PreferencesCard::ShownItems(const Field& field) const {
  // The shown names must keep the number and order of the items: the menu's index goes to Choose
  // as it is, and DrawField looks a name up by the index of the choice.
  const std::vector<std::string>& items = mPreferences.Get(field.list).items;
  const bool isAudio = field.list == Preferences::kInputDevice || field.list == Preferences::kOutputDevice;
  return isAudio ? ShownNames(items) : items;
}

void PreferencesCard::OpenList(const Field& field) {
  const Preferences::Choice& choice = mPreferences.Get(field.list);
  mMenu.Clear();
  for (const std::string& item : ShownItems(field)) mMenu.AddItem(item);
  mMenu.CheckItemAlone(choice.selected);
  mMenu.SetFunction(
      [this, list = field.list](IPopupMenu* menu) { mPreferences.Choose(list, menu->GetChosenItemIdx()); });
  // The card lies over everything, and so do its lists.
  if (IPopupMenuControl* menu = mGraphics.GetPopupMenuControl()) {
    menu->NextLayout().area = mGraphics.GetBounds().Inset(4);
    menu->NextLayout().asWideAsAnchor = true;
  }
  // The frame may show the card at another size, and the menu's anchor is measured in the frame.
  // With a frame 450 wide for a card of 600 the zoom is 0.75, and a cell 26 high becomes 19.5.
  const float zoom = mFrame->GetRECT().W() / GetRECT().W();
  const IRECT cell = Cell(field);
  mGraphics.CreatePopupMenu(*mFrame, mMenu, {cell.L * zoom, cell.T * zoom, cell.R * zoom, cell.B * zoom});
}

void PreferencesCard::Refresh() {
  EnableButton(kApply, !mPreferences.IsBusy());
  EnableButton(kOk, !mPreferences.IsBusy());
}

// Closes nothing itself: the card goes when Preferences calls mOnClose. That may happen within
// these calls, so what follows them looks at the parameter and at no member.
void PreferencesCard::Press(int button) {
  if (button == kApply) mPreferences.Apply();
  if (button == kOk) mPreferences.Ok();
  if (button == kCancel) mPreferences.Cancel();
}

void PreferencesCard::DrawField(IGraphics& g, const Field& field, bool hovered) const {
  const Preferences::Choice& choice = mPreferences.Get(field.list);
  const IRECT cell = Cell(field);
  g.DrawText({12, look::kCardTextQuiet, kRegularFont, EAlign::Near}, field.label,
             {cell.L, cell.T - 17, cell.R, cell.T - 1});
  const bool disabled = choice.items.empty() || mPreferences.IsBusy();
  DrawFace(g, cell, look::kCardCell, {.hovered = hovered, .disabled = disabled});
  const IColor color = disabled ? look::kCardTextQuiet : look::kCardText;
  const float x = cell.R - 14, y = cell.MidY();
  g.FillTriangle(color, x - 4, y - 2, x + 4, y - 2, x, y + 3);
  const bool hasChoice = choice.selected >= 0 && choice.selected < static_cast<int>(choice.items.size());
  const IText text{14, color, kRegularFont, EAlign::Near};
  const std::string chosen = hasChoice ? ShownItems(field)[choice.selected] : "";
  const std::string shown = chosen.empty() ? Absent(field) : chosen;
  // Leaves room for the triangle on the right. Just the first line is drawn, so a long name ends
  // where it would wrap.
  const std::vector<std::string> lines = WrapText(g, text, shown, cell.W() - 36);
  if (!lines.empty()) g.DrawText(text, lines[0], {cell.L + 10, cell.T, cell.R - 24, cell.B});
}

void PreferencesCard::DrawInside(IGraphics& g) {
  const IText headline{14, look::kCardText, kBoldFont, EAlign::Near};
  g.DrawText(headline, "Audio Device Settings", Box(false).FromTop(kHeadline - 8));
  g.DrawText(headline, "MIDI Device Settings", Box(true).FromTop(kHeadline - 8));
  for (size_t i = 0; i < std::size(kFields); ++i) DrawField(g, kFields[i], static_cast<int>(i) == mHovered);

  const IText small{12, look::kAccent, kRegularFont, EAlign::Near};
  // The hint starts 144 below the box's top, under the sampling rate, which ends at 128. The
  // Config button begins at 258, so seven lines of 16 fit above it.
  IRECT line = Cell(false, 2, kRight, 1).Moved(0, -10).FromTop(16);
  for (const std::string& text : WrapText(g, small, mPreferences.Hint(), line.W())) {
    g.DrawText(small, text, line);
    line = line.Moved(0, 16);
  }
  if (mHasSettings) {
    DrawFace(g, ConfigButton(), look::kCardCell, {.hovered = mHovered == kConfig});
    g.DrawText({14, look::kCardText, kBoldFont}, "Config...", ConfigButton());
  }
}

}  // namespace

void OpenPreferences(IPlugAPPHost& host, IGraphics& graphics) {
  // The group marks the card's frame among the controls. A second card would bring a second
  // Preferences for the same host.
  for (int i = 0; i < graphics.NControls(); ++i) {
    if (graphics.GetControl(i)->GetGroup() == kGroup) return;
  }
  auto card = std::make_unique<PreferencesCard>(host, graphics);
  // Taken before the move: the frame gets the pointer, but the card itself stays where it is in
  // memory.
  PreferencesCard& inside = *card;
  auto* frame = new DialogFrame(std::move(card));
  inside.SetFrame(frame);
  graphics.AttachControl(frame, -1, kGroup);
  frame->Place(graphics.GetBounds());
}
