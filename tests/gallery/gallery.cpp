/*
 * Lays out a fixed screen of sample controls in chosen states and opens menus, dialogs and a text
 * entry over it on request. The constructor fills the parameters and sets a layout function, which
 * builds the screen when it meets an empty one. Controls draw in the order in which they are
 * attached, so grounds come before what lies on them. Show opens one scene by name and needs the
 * screen built, since it uses the button and the tagged caption left by the builders. Play calls
 * Show and then moves the pointer of a headless window.
 */
#include "gallery.h"

#include <cmath>
#include <map>

#include "framework/graphics/controls/button_controls.h"
#include "framework/graphics/controls/keyboard_control.h"
#include "framework/graphics/controls/knob_control.h"
#include "framework/graphics/controls/simple_controls.h"
#include "framework/graphics/faces.h"
#include "framework/graphics/headless_window.h"
#include "framework/graphics/menus/popup_menu_control.h"
#include "instrument/links/palette.h"

using namespace iplug;
using namespace iplug::igraphics;

namespace {

// Each group starts where the one before it ends: knobs take 0 to 39, switches 40 to 59, the
// waveform 60. BuildBlock uses the first 15 knobs, BuildStates the next 5 and BuildRings the 12
// from 20 on, so a knob moved in one group leaves the others alone.
enum Params {
  kKnobs = 0,
  kKnobCount = 40,
  kSwitches = kKnobCount,
  kSwitchCount = 20,
  kWave = kSwitches + kSwitchCount,
  kParamCount
};

// BuildBlock gives this tag to the caption of the Vol knob, and the "text" scene finds the caption
// by it.
constexpr int kEditedCaption = 1;  // tag

const char* const kWaves[] = {"Sine",          "Triangle", "Saw Up", "Saw Down",   "Square", "Exp Ramp Up",
                              "Exp Ramp Down", "Custom",   "Noise",  "Rnd Square", "Sample"};

Config GalleryConfig() {
  Config config;
  config.nParams = kParamCount;
  config.pluginName = "Gallery";
  return config;
}

// GalleryKnob::Draw turns depth into a faint band on both sides of the value and live into a solid
// arc that starts at the value. A negative live runs backwards.
struct Ring {
  IColor color;
  float depth, live;  // shares of the full range
};

// Turned like the instrument's own knobs: 480 units for the whole range, five times that with Shift.
class GalleryKnob : public IVKnobControl {
 public:
  GalleryKnob(const IRECT& box, int param, const char* label, const IVStyle& style)
      : IVKnobControl(box, param, label, style) {}

  void OnResize() override {
    mWidgetBounds = IRECT::Around(mRECT.MidX(), mRECT.T + 78.75f, 57.5f, 57.5f);
    mTargetRECT = mWidgetBounds;
  }
  // The drag starts from a copy of the current value, taken before OnMouseDrag adds to it.
  // BuildStates also calls this by hand to show a pressed knob, which hides the cursor until Build
  // turns it on again at its end.
  void OnMouseDown(float x, float y, const IMouseMod& mod) override {
    mDragValue = GetValue();
    Graphics()->HideMouseCursor(true);
    IVKnobControl::OnMouseDown(x, y, mod);
  }
  // Right and up both raise the value, since y grows downwards. 48 units up add 48 / 480 = 0.1, or
  // 0.02 in fine mode. The sum is clamped at each step, so movement past the end is not stored:
  // from 0.95, 48 to the right give 1, and 48 back give 0.9 at once.
  void OnMouseDrag(float, float, float dX, float dY, const IMouseMod& mod) override {
    const double way = 480.0 * (ISliderControlBase::IsFineControl(mod, false) ? 5 : 1);
    mDragValue = std::clamp(mDragValue + static_cast<double>(dX - dY) / way, 0.0, 1.0);
    SetValueFromUserInput(mDragValue);
  }
  void DrawLabel(IGraphics& g) override {
    const IRECT& w = mWidgetBounds;
    g.DrawText(mStyle.labelText, mLabelStr, {w.L - 15, w.T - 20, w.R + 15, w.T});
  }
  // The value maps to 270 degrees with 0.5 in the middle at angle 0. There, a ring with depth 0.3
  // and live -0.2 gets a faint band from -81 to 81 and a solid arc from 0 to -54. Both stop at
  // -135 and 135, the ends of the travel. Inner rings step towards the middle by 3.5 units, outer
  // ones away from it, starting 5 units further out.
  void Draw(IGraphics& g) override {
    IVKnobControl::Draw(g);
    const float x = mWidgetBounds.MidX(), y = mWidgetBounds.MidY(), r = mWidgetBounds.W() / 2 - 5;
    const float angle = static_cast<float>(GetValue()) * 270 - 135;
    const auto draw = [&](const Ring& ring, float radius) {
      const float depth = ring.depth * 270, live = ring.live * 270;
      g.StrokeArc(ring.color.WithAlpha(40), x, y, radius, std::max(-135.f, angle - depth),
                  std::min(135.f, angle + depth), 3);
      g.StrokeArc(ring.color, x, y, radius, angle, std::clamp(angle + live, -135.f, 135.f), 3);
    };
    for (size_t i = 0; i < inner.size(); ++i) draw(inner[i], r - 3.5f * static_cast<float>(i));
    for (size_t i = 0; i < outer.size(); ++i) draw(outer[i], r + 5 + 3.5f * static_cast<float>(i));
  }

  std::vector<Ring> inner, outer;

 private:
  double mDragValue = 0;
};

// Replaces the pointer handling of its base without calling it, so a touch just changes which keys
// are shown pressed. A touch that has gone is passed on as (-1, -1).
class GalleryKeyboard : public IVKeyboardControl {
 public:
  using IVKeyboardControl::IVKeyboardControl;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override { Play(x, y, mod); }
  void OnMouseDrag(float x, float y, float, float, const IMouseMod& mod) override { Play(x, y, mod); }
  void OnMouseUp(float, float, const IMouseMod& mod) override { Play(-1, -1, mod); }
  void OnTouchCancelled(float, float, const IMouseMod& mod) override { Play(-1, -1, mod); }
  void Draw(IGraphics& g) override {
    IVKeyboardControl::Draw(g);
    for (int note = GetMinNote(); note <= GetMaxNote(); ++note) {
      if (note % 12 != 0) continue;
      const IRECT key = GetKeyRECT(note).FromBottom(20);
      const IColor c = IsKeyPressed(note) ? COLOR_WHITE : IColor{255, 60, 60, 60};
      g.DrawText({10, c, kBoldFont}, "C" + std::to_string(note / 12 - 1), key);
    }
  }

 private:
  // mHeld keeps the note plus one for each touch, so the zero that the map creates for a new touch
  // means no note. A first touch on 60 finds 0, releases -1, presses 60 and stores 61; sliding to
  // 62 then releases 60 and presses 62. SetKeyPressed therefore has to accept -1. A move within
  // the same key returns early.
  void Play(float x, float y, const IMouseMod& mod) {
    int& held = mHeld[mod.touch];
    const int note = NoteAt(x, y);
    if (held - 1 == note) return;
    SetKeyPressed(held - 1, false);
    SetKeyPressed(note, true);
    held = note + 1;
  }
  std::map<uint64_t, int> mHeld;
};

// Bound to the same parameter as the toggle beside it, so it follows that one without any call
// between the two. The caller has to attach it.
IControl* Lamp(float x, float y, int param) {
  return new ILambdaControl(
      IRECT::Sized(x, y, 22, 22),
      [](ILambdaControl* c, IGraphics& g, IRECT& r) {
        DrawLamp(g, r.MidX(), r.MidY(), 5, {255, 50, 200, 100}, c->GetValue() > 0.5);
      },
      param);
}

IVStyle KnobStyle(IColor color) {
  IVStyle style = DEFAULT_STYLE;
  style.showValue = style.drawFrame = false;
  style.labelText = {18, {255, 200, 200, 200}, kBoldFont};
  style.foreground = color;
  return style;
}

constexpr IColor kRed{255, 230, 80, 120}, kOrange{255, 255, 140, 20}, kBlue{255, 0, 140, 200},
    kViolet{255, 180, 60, 220};

}  // namespace

Gallery::Gallery() : Plugin(InstanceInfo{}, GalleryConfig()) {
  static const char* const kNames[] = {"Tune", "Oct",    "Fine",   "Gliss", "Cutoff", "Pan",   "Vol", "Phase",
                                       "PW",   "PW Rnd", "Unison", "Width", "Detune", "Drive", "Mix"};
  for (int i = 0; i < kKnobCount; ++i) {
    IParam& param = *GetParam(kKnobs + i);
    const char* name = kNames[i % 15];
    // The fifteen names repeat, so knobs 4, 19 and 34 are the cutoffs. They get a range in Hz with
    // an exponential shape; the others run from -100 to 100 %.
    if (i % 15 == 4) {
      param.InitDouble(name, 2400, 20, 20000, 1, "Hz", 0, "", IParam::ShapeExp());
    } else {
      param.InitDouble(name, 0, -100, 100, 0.1, "%");
    }
    // Spreads the start values so that neighbours differ. 7 and 15 share no factor, so fifteen
    // knobs in a row take fifteen different places from 0.08 to 0.92: knob 0 starts at 0.08, knob
    // 1 at 0.08 + 0.84 * 7 / 14 = 0.5, knob 2 at 0.92.
    param.SetNormalized(0.08 + 0.84 * ((i * 7) % 15) / 14.0);
  }
  for (int i = 0; i < kSwitchCount; ++i) GetParam(kSwitches + i)->InitBool("Switch", i % 3 == 0);
  GetParam(kWave)->InitEnum("Waveform", 2, std::vector<std::string>(std::begin(kWaves), std::end(kWaves)));
  // A call for a screen that already has controls does nothing, which keeps the whole set from
  // being attached twice.
  mLayoutFunc = [this](IGraphics* g) {
    if (g->NControls() == 0) Build(*g);
  };
}

void Gallery::BuildBlock(IGraphics& g, float x, float y) {
  g.AttachControl(new IPanelControl(IRECT::Sized(x, y, 520, 500), {255, 35, 40, 60}));
  g.AttachControl(new IPanelControl(IRECT::Sized(x, y, 520, 60), {255, 230, 80, 120}));
  const IText title{16, COLOR_WHITE, kBoldFont, EAlign::Near};
  g.AttachControl(
      new ITextControl(IRECT::Sized(x + 6, y + 6, 40, 21), "OSC1", title.WithColor({150, 0, 0, 0})));
  g.AttachControl(new ITextControl(IRECT::Sized(x + 5, y + 5, 40, 21), "OSC1", title));
  IVStyle style = DEFAULT_STYLE;
  style.foreground = {255, 120, 120, 130};
  style.labelText.font = kBoldFont;
  style.valueText = {14, COLOR_BLACK, kBoldFont};
  static const char* const kCaptions[2][5] = {{"ON", "SPLIT", "KT", "RTG", "LEG"},
                                              {"FX", "VOC", "AM", "AFM", "DFM"}};
  for (int row = 0; row < 2; ++row) {
    for (int i = 0; i < 5; ++i) {
      const int param = kSwitches + row * 5 + i;
      // Columns run from right to left: ON stands at x + 448 and LEG at x + 160. Since every third
      // switch starts on, ON, RTG, VOC and DFM are lit at first.
      const float left = x + 448 - static_cast<float>(i) * 72, top = y + 3 + static_cast<float>(row) * 28;
      const char* caption = kCaptions[row][i];
      g.AttachControl(
          new IVToggleControl(IRECT::Sized(left, top, 52, 26), param, "", style, caption, caption));
      g.AttachControl(Lamp(left + 50, top + 2, param))->SetIgnoreMouse(true);
    }
  }
  const IColor colors[] = {kRed, kViolet, kOrange};
  for (int i = 0; i < 15; ++i) {
    const float left = x + 23 + 104 * static_cast<float>(i % 5),
                top = y + 75 + 113 * static_cast<float>(i / 5);
    const int param = kKnobs + i;
    // Cells are 128 wide but stand 104 apart, so neighbours overlap by 24. The strip lies over the
    // bottom of the cell and has to be attached after the knob.
    const IRECT cell{left - 35, top - 30, left + 93, top + 98},
        strip{left - 18, top + 80, left + 76, top + 102};
    auto* knob = g.AttachControl(
        new GalleryKnob(cell, param, GetParam(param)->GetName(), KnobStyle(i == 14 ? kBlue : colors[i / 5])));
    if (i == 4)
      knob->inner = {{UIConstants::kLfoColors[0], 0.2f, 0.12f}, {UIConstants::kLfoColors[1], 0.3f, -0.2f}};
    if (i == 6) knob->outer = {{UIConstants::kMacroColors[4], 0.3f, 0.2f}};
    if (i == 8) {
      knob->inner = {{UIConstants::kLfoColors[3], 0.4f, 0.25f}};
      knob->outer = {{UIConstants::kVelColor, 0.3f, 0.15f}, {UIConstants::kMwColor, 0.2f, -0.1f}};
    }
    g.AttachControl(new IPanelControl(strip, look::kStrip));
    g.AttachControl(new ILambdaControl(strip, [](ILambdaControl*, IGraphics& gr, IRECT& r) {
       gr.DrawRect(look::kStripFrame, r);
     }))->SetIgnoreMouse(true);
    g.AttachControl(new ICaptionControl(strip, param, {14}), i == 6 ? kEditedCaption : -1);
  }
  g.AttachControl(new IPanelControl(IRECT::Sized(x + 18, y + 425, 484, 56), look::kStrip));
  g.AttachControl(
      new ICaptionControl(IRECT::Sized(x + 23, y + 440, 140, 24), kWave, {14}, {255, 45, 50, 70}));
}

void Gallery::BuildStates(IGraphics& g, float x, float y) {
  static const char* const kColumns[] = {"at rest", "hovered", "pressed", "on", "disabled"};
  constexpr float kColumn = 112;
  const IText head{13, look::kTextQuiet};
  g.AttachControl(new IPanelControl(IRECT::Sized(x, y, 5 * kColumn + 100, 500), look::kPanel));
  for (int i = 0; i < 5; ++i) {
    const float left = x + 90 + static_cast<float>(i) * kColumn;
    g.AttachControl(new ITextControl(IRECT::Sized(left, y + 6, kColumn, 20), kColumns[i], head));
    // Puts a control into the state of its column. Where holds is false, no click is sent in the
    // pressed column; the button gets a value of 1 there instead, and the keys are set by
    // SetKeyPressed.
    const auto set = [&](IControl* control, bool holds) {
      if (i == 1) control->SetMouseIsOver(true);
      if (i == 2 && holds) control->OnMouseDown(-1, -1, {});
      if (i == 3) control->SetValue(1);
      if (i == 4) control->SetDisabled(true);
    };
    auto* knob = g.AttachControl(
        new GalleryKnob(IRECT::Sized(left - 8, y + 10, 128, 128), kKnobs + 15 + i, "Knob", KnobStyle(kBlue)));
    // A knob has no state of being on, and a value of 1 would just turn it to its end.
    if (i != 3) set(knob, true);

    IVStyle button = DEFAULT_STYLE;
    set(g.AttachControl(new IVToggleControl(IRECT::Sized(left + 12, y + 142, 88, 28),
                                            IControl::ActionFunction(), "", button, "TOGGLE", "TOGGLE")),
        true);
    auto* pressed = g.AttachControl(
        new IVButtonControl(IRECT::Sized(left + 12, y + 182, 88, 28), nullptr, "BUTTON", button));
    set(pressed, false);
    if (i == 2) pressed->SetValue(1);
    // The same style object is changed and passed on, so the order of the toggles matters: what is
    // set for one stays for those after it.
    button.foreground = look::kFaceQuiet;
    set(g.AttachControl(new IVToggleControl(IRECT::Sized(left + 12, y + 222, 88, 28),
                                            IControl::ActionFunction(), "", button, "QUIET", "QUIET")),
        true);
    button.foreground = kOrange;
    button.pressed = {255, 185, 164, 252};
    set(g.AttachControl(new IVToggleControl(IRECT::Sized(left + 12, y + 262, 88, 28),
                                            IControl::ActionFunction(), "", button, "COLOUR", "COLOUR")),
        true);
    auto* keys = g.AttachControl(new GalleryKeyboard(IRECT::Sized(left + 8, y + 304, 96, 60), 60, 71, true));
    if (i == 2 || i == 3) {
      keys->SetKeyPressed(60, true);
      keys->SetKeyPressed(66, true);
    }
    set(keys, false);
    auto* bend = g.AttachControl(new IWheelControl(IRECT::Sized(left + 26, y + 376, 26, 110)));
    auto* wheel = g.AttachControl(new IWheelControl(IRECT::Sized(left + 60, y + 376, 26, 110), 1));
    set(bend, false);
    set(wheel, false);
    // Has to follow set, which has just moved both wheels of this column to 1.
    if (i == 3) bend->SetValue(0.8);
  }
  static const char* const kRows[] = {"Knob", "Toggle", "Button", "Quiet", "Coloured", "Keys", "Wheels"};
  // Kept in step with the rows above by hand. Toggles and buttons have the same offsets; the
  // others are centred, as with the keys from 304 to 364, whose middle 334 is 320 plus half of the
  // 28 high caption.
  static constexpr float kTops[] = {76, 142, 182, 222, 262, 320, 416};
  for (int i = 0; i < 7; ++i) {
    g.AttachControl(
        new ITextControl(IRECT::Sized(x + 12, y + kTops[i], 80, 28), kRows[i], head.WithAlign(EAlign::Near)));
  }
}

void Gallery::BuildRings(IGraphics& g, float x, float y) {
  g.AttachControl(new IPanelControl(IRECT::Sized(x, y, 460, 500), look::kPanel));
  using namespace UIConstants;
  // Two colours for each of the twelve knobs, so the list must hold 24. Knob 5 takes entries 10
  // and 11, knob 11 the last two, 22 and 23.
  const std::vector<IColor> all = {
      kLfoColors[0],   kLfoColors[1],   kLfoColors[2],   kLfoColors[3],   kArpColors[0],   kArpColors[1],
      kArpColors[2],   kArpColors[3],   kMacroColors[0], kMacroColors[1], kMacroColors[2], kMacroColors[3],
      kMacroColors[4], kMacroColors[5], kMacroColors[6], kMacroColors[7], kPbColor,        kMwColor,
      kVelColor,       kAtColor,        kKtColor,        kFfColor,        kBcColor,        kOscOutColor};
  for (int i = 0; i < 12; ++i) {
    const float left = x - 4 + 114 * static_cast<float>(i % 4), top = y + 6 + 160 * static_cast<float>(i / 4);
    auto* knob = g.AttachControl(
        new GalleryKnob(IRECT::Sized(left, top, 128, 128), kKnobs + 20 + i, "", KnobStyle(kBlue)));
    const auto color = [&](int k) { return all[static_cast<size_t>(i * 2 + k)]; };
    knob->inner = {{color(0), 0.3f, 0.2f}, {color(1), 0.3f, -0.2f}};
    knob->outer = {{color(0), 0.3f, 0.2f}, {color(1), 0.3f, -0.2f}};
  }
}

void Gallery::BuildGrounds(IGraphics& g, float x, float y) {
  static const struct {
    const char* name;
    IColor color;
  } kGrounds[] = {
      {"window", look::kWindow}, {"panel", look::kPanel}, {"strip", look::kStrip}, {"card", look::kCard}};
  for (int i = 0; i < 4; ++i) {
    const float left = x + static_cast<float>(i) * 200;
    g.AttachControl(new IPanelControl(IRECT::Sized(left, y, 190, 150), kGrounds[i].color));
    // Sizes go 9, 10, 11, 12, 15, 18. The row follows from the size: 9 to 11 give 0 to 2 by
    // subtraction, and 12, 15 and 18 give 12 / 3 - 1 = 3, then 4 and 5. kLines needs one offset
    // for each of the six.
    for (int size = 9; size <= 18; size += size < 12 ? 1 : 3) {
      static constexpr float kLines[] = {0, 18, 37, 57, 80, 108};
      const int row = size < 12 ? size - 9 : size / 3 - 1;
      const std::string text =
          std::string(kGrounds[i].name) + " " + std::to_string(size) + " Filter 440.0 Hz";
      g.AttachControl(new ITextControl(IRECT::Sized(left + 8, y + 6 + kLines[row], 180, 22), text.c_str(),
                                       {static_cast<float>(size), look::kText, kRegularFont, EAlign::Near}));
    }
  }
  g.AttachControl(
      new ILambdaControl(IRECT::Sized(x + 800, y, 300, 150), [](ILambdaControl*, IGraphics& gr, IRECT& r) {
        DrawWell(gr, r);
        gr.PathClear();
        // A sine that dies away over 151 points. It stays within 60 units of the middle, where
        // half the box gives 75, and the factor 1 - t brings it back to the dotted line at the
        // right end.
        for (int i = 0; i <= 150; ++i) {
          const float t = static_cast<float>(i) / 150;
          gr.PathLineTo(r.L + 4 + t * (r.W() - 8), r.MidY() - std::sin(t * 18) * (1 - t) * 60);
        }
        gr.PathStroke({255, 0, 220, 255}, 2, EJoin::Round);
        gr.DrawDottedLine(look::kTextQuiet, r.L + 4, r.MidY(), r.R - 4, r.MidY(), 1, 2);
        gr.DrawText({12, look::kTextQuiet, kRegularFont, EAlign::Center, EVAlign::Middle, -90}, "standing",
                    r.FromRight(24));
      }));
}

void Gallery::BuildKeyboard(IGraphics& g) {
  const IRECT window = g.GetBounds();
  auto* keys = g.AttachControl(new GalleryKeyboard(window.FromBottom(130), 24, 107));
  // These are not entered in mHeld, so they stay down until a touch on the same key moves off or
  // is lifted.
  for (const int note : {48, 55, 64, 70}) keys->SetKeyPressed(note, true);
}

void Gallery::Build(IGraphics& g) {
  g.AttachControl(new IPanelControl(g.GetBounds(), look::kWindow));
  BuildBlock(g, 20, 60);
  BuildStates(g, 560, 60);
  BuildRings(g, 1250, 60);
  BuildGrounds(g, 20, 580);
  float x = 20;
  for (const std::string& scene : Scenes()) {
    // "controls" is the bare screen and needs no button. The button of "menu" is kept as the owner
    // of the popups; Show uses it without a check, so that name must stay in Scenes(). The tooltip
    // set here is what Play looks for in its scene.
    if (scene == "controls") continue;
    auto* button = g.AttachControl(new IVButtonControl(
        IRECT::Sized(x, 16, 120, 28), [this, scene](IControl*) { Show(scene); }, scene.c_str()));
    if (scene == "menu") mMenuOwner = button;
    if (scene == "tooltip") button->SetTooltip("Tells what the pointer rests on");
    x += 130;
  }
  BuildKeyboard(g);
  g.HideMouseCursor(false);  // the pressed knobs are only shown
  g.EnableTooltips(true);
}

// The names are shared keys: Build makes buttons from them in this order, Show and Play compare
// against them, and WritePictures puts them into file names. One that Show has no branch for opens
// nothing, as with "controls" and "tooltip".
const std::vector<std::string>& Gallery::Scenes() {
  static const std::vector<std::string> kScenes = {"controls", "menu",     "presets", "text",
                                                   "message",  "question", "warning", "save",
                                                   "open",     "folder",   "tooltip"};
  return kScenes;
}

// mMenu is used again for each opening, so it is emptied first. Play finds its way by cell number,
// so an entry put before "Basic waves" would lead it elsewhere.
void Gallery::FillMenu() {
  mMenu.Clear();
  mMenu.AddItem("Waveforms", -1, IPopupMenu::kTitle);
  auto waves = std::make_unique<IPopupMenu>();
  for (int i = 0; i < 11; ++i) waves->AddItem(kWaves[i], i, i == 2 ? IPopupMenu::kChecked : 0);
  mMenu.AddItem("Basic waves", std::move(waves));
  mMenu.AddItem("[V] Harbour at night, second take", 100);
  mMenu.AddItem("[I] Mountains", 101, IPopupMenu::kChecked);
  mMenu.AddSeparator();
  mMenu.AddItem("Not to be had", 102, IPopupMenu::kDisabled);
  for (int i = 1; i <= 60; ++i) mMenu.AddItem("Sample " + std::to_string(i), 200 + i);
}

// Needs an open window with its controls built. The file prompts get a handler that does nothing,
// so a chosen path has no effect.
void Gallery::Show(const std::string& scene) {
  IGraphics& g = *Graphics();
  const IGraphics::FileHandler ignore = [](const std::string&, const std::string&) {};
  if (scene == "menu") {
    FillMenu();
    g.CreatePopupMenu(*mMenuOwner, mMenu, mMenuOwner->GetRECT());
  } else if (scene == "presets") {  // as the preset browser does it
    mMenu.Clear();
    for (const char* text : {"Export Presets", "Export Samples (ZIP)"}) mMenu.AddItem(text);
    mMenu.AddSeparator();
    mMenu.AddItem("Presets Folder");
    mMenu.AddSeparator();
    static const char* const kFolders[] = {"Basses", "Bells",  "Drones",    "Keys",    "Leads",
                                           "Pads",   "Plucks", "Sequences", "Strings", "Textures"};
    for (const char* folder : kFolders) {
      auto presets = std::make_unique<IPopupMenu>();
      for (int i = 1; i <= 40; ++i) {
        auto actions = std::make_unique<IPopupMenu>();
        for (const char* action : {"Load", "Export", "Delete", "Delete All"}) actions->AddItem(action, 1);
        presets->AddItem(std::string(folder) + " " + std::to_string(i), std::move(actions), i,
                         i == 7 ? IPopupMenu::kChecked : 0);
      }
      mMenu.AddItem(folder, std::move(presets));
    }
    g.AttachPopupMenuControl({24, {255, 230, 230, 230}});
    // The layout is meant for the next menu to open, so it is set between attaching the control
    // and CreatePopupMenu. Its area begins at 130, the height at which the menu opens.
    MenuLayout& layout = g.GetPopupMenuControl()->NextLayout();
    layout.area = {0, 130, kWidth, kHeight - 130};
    layout.fillArea = true;
    layout.maxColumns = 4;
    g.CreatePopupMenu(*mMenuOwner, mMenu, 0, 130);
  } else if (scene == "text") {
    IControl& caption = *g.GetControlWithTag(kEditedCaption);
    // The text is fixed and not the value of the knob, which starts at 60 %: 6 * 7 % 15 = 12, and
    // 0.08 + 0.84 * 12 / 14 = 0.8 of the way from -100 to 100.
    g.CreateTextEntry(caption, {14}, caption.GetRECT(), "44.2 %");
  } else if (scene == "message") {
    g.ShowMessageBox(
        "The file \"Harbour at night.wav\" could not be read. It may have been moved, or its drive is no "
        "longer connected.",
        "Sample missing", kMB_OK);
  } else if (scene == "question") {
    g.ShowMessageBox("Are you sure you want to change the preset? Unsaved changes will be lost.",
                     "Preset Changed", kMB_YESNO);
  } else if (scene == "warning") {
    g.ShowMessageBox("You are about to delete all presets in 'Night Drives'", "Delete All Presets",
                     kMB_OKCANCEL);
  } else if (scene == "save") {
    g.PromptForFile("Render", "", EFileAction::Save, "wav", ignore);
  } else if (scene == "open") {
    g.PromptForFile("", "/usr/share", EFileAction::Open, "", ignore);
  } else if (scene == "folder") {
    g.PromptForDirectory("/usr", ignore);
  }
}

void Gallery::Play(const std::string& scene) {
  HeadlessWindow& hand = HeadlessWindow::Of(*Graphics());
  Show(scene);
  if (scene == "menu") {
    // Looks the cell up anew at each call, because a panel is there only once the hand has moved
    // onto the entry that opens it: cell(1, 4), Square, needs the move to cell(0, 1), "Basic
    // waves", first.
    const auto cell = [&](size_t panel, size_t i) {
      return Graphics()->GetPopupMenuControl()->Panels()[panel].cells[i].rect;
    };
    hand.MoveTo(cell(0, 1).MidX(), cell(0, 1).MidY());
    hand.MoveTo(cell(1, 4).MidX(), cell(1, 4).MidY());
  } else if (scene == "presets") {
    const auto cell = [&](size_t panel, size_t i) {
      return Graphics()->GetPopupMenuControl()->Panels()[panel].cells[i].rect;
    };
    // Each move opens the panel that the next one needs. Cell 6 of the folder is its seventh
    // preset, the checked one, and cell 0 of the last panel is Load.
    hand.MoveTo(cell(0, 9).MidX(), cell(0, 9).MidY());
    hand.MoveTo(cell(1, 6).R - 8, cell(1, 6).MidY());  // the arrow opens what can be done with it
    hand.MoveTo(cell(2, 0).MidX(), cell(2, 0).MidY());
  } else if (scene == "tooltip") {
    // Goes over all the controls, so with more than one tooltip the hand would end on the last.
    for (int i = 0; i < Graphics()->NControls(); ++i) {
      const IControl& control = *Graphics()->GetControl(i);
      if (!control.GetTooltip().empty()) hand.MoveTo(control.GetRECT().MidX(), control.GetRECT().MidY());
    }
  }
  hand.Advance(1);
}
