/*
 * Builds a scrolling piano for touch under a header of buttons and strips, with pitch and
 * modulation ribbons at its left when there are wheels. Key width, scroll and octave are the
 * shared state: the strips read them to show themselves and change them through callbacks. Changes
 * of size, octave or view all end in ScrollTo, which limits the scroll and has PlaceKeys move the
 * controls. OnAttached creates the controls with empty boxes, and OnResize gives them their
 * places.
 */
#include "editor/cards/touch_keyboard.h"

#include <cmath>

#include "controls/button.h"
#include "controls/text.h"
#include "editor/cards/key_buttons.h"
#include "editor/cards/touch_strip.h"
#include "framework/graphics/faces.h"
#include "instrument/synth/scales.h"

namespace editor {
namespace {

constexpr float kHeader = 60;
constexpr float kNarrowestKey = 35, kWidestKey = 140;
// The white keys among notes 0 to 127: ten octaves of seven, and five more from C to G.
constexpr float kWhiteKeys = 75;
constexpr int kHighestOctave = 8;
constexpr LitKeyboard::Feel kFeel{.white = 0.78f, .black = 0.58f, .late = 0.03};
constexpr IColor kPitch{255, 0, 220, 255}, kMod{255, 255, 140, 20};

// A wheel that goes where the finger is.
class Ribbon final : public IWheelControl {
 public:
  Ribbon(int controller, std::function<double()> position, const char* name, IColor color)
      : IWheelControl({}, controller, std::move(position)), mName(name), mColor(color) {}

  // The wheel jumps to the finger at once, without waiting for a movement.
  void OnMouseDown(float x, float y, const IMouseMod& mod) override {
    IWheelControl::OnMouseDown(x, y, mod);
    OnMouseDrag(x, y, 0, 0, mod);
  }
  void OnMouseDrag(float, float y, float, float, const IMouseMod&) override {
    // 0 at the bottom, 1 at the top: a ribbon 240 high touched 60 below its top gives 0.75. The
    // least height of 1 avoids dividing by zero while the box is empty.
    Turn(std::clamp((GetRECT().B - y) / std::max(GetRECT().H(), 1.f), 0.f, 1.f));
  }
  bool IsKeyboardControl() const override { return true; }  // bends on while a menu is open
  void Draw(IGraphics& g) override {
    g.FillRect(look::kWindow, GetRECT());
    IWheelControl::Draw(g);
    controls::DrawRaisedText(g, {12, mColor, kBoldFont}, mName, GetRECT().FromTop(28));
  }

 private:
  const char* const mName;
  const IColor mColor;
};

// Note 60 has name index 0 and octave 60 / 12 - 1 = 4, so middle C reads C4.
std::string NoteName(int note) {
  return std::string(GetRootNoteName(note % 12)) + std::to_string(note / 12 - 1);
}

}  // namespace

// --- Keys

TouchKeys::TouchKeys(Host& host, KeyServices& keys) : SplitKeyboard(host, keys, {}, 0, 127, kFeel) {}

// --- The card

MobilePianoRollOverlay::MobilePianoRollOverlay(Host& host, KeyServices& keys) : Card(host), mKeys(keys) {}

void MobilePianoRollOverlay::OnAttached() {
  mPiano = Add(new TouchKeys(mHost, mKeys));
  // The order matters: NameParts and Hide take index 0 for pitch.
  mWheels = {Add(new Ribbon(
                 0, [this] { return mKeys.PitchWheel(); }, "PITCH", kPitch)),
             Add(new Ribbon(
                 1, [this] { return mKeys.ModWheel(); }, "MOD", kMod))};
  AddHeader();
  NameParts();
}

void MobilePianoRollOverlay::AddHeader() {
  const auto button = [this](const char* caption, std::function<void()> press) {
    return Add(new ActionButton(mHost, {}, caption, std::move(press)));
  };
  mClose = button("CLOSE", [this] { Close(); });
  mScales = Add(new ScaleButton(mHost, mKeys));
  mChords = Add(new ChordButton(mHost, mKeys));
  mDown = button("-", [this] { ScrollToOctave(mOctave - 1); });
  mUp = button("+", [this] { ScrollToOctave(mOctave + 1); });
  // The strip works in fractions, the card in whole octaves: 0.5 becomes octave 4, labelled C3.
  mOctaves = Add(new TouchStrip(
      mHost, {.label = [this] { return "OCTAVE: C" + std::to_string(mOctave - 1); },
              .place = [this] { return static_cast<float>(mOctave) / kHighestOctave; },
              .move = [this](float place) { ScrollToOctave(std::lround(place * kHighestOctave)); }}));
  // The anchor is the position at the middle of the view, counted in white keys. It's noted when
  // the strip is taken, so that SetKeyWidth can hold that spot still through the whole slide.
  mSizes = Add(new TouchStrip(
      mHost,
      {.label = [this] { return "SIZE: " + std::to_string(std::lround(mKeyWidth)) + "px"; },
       .place = [this] { return (mKeyWidth - kNarrowestKey) / (kWidestKey - kNarrowestKey); },
       .move = [this](float place) { SetKeyWidth(kNarrowestKey + place * (kWidestKey - kNarrowestKey)); },
       .take = [this] { mAnchor = (KeyArea().W() / 2 + mScroll) / mKeyWidth; }}));
  // When all keys fit, nothing is hidden; the place is then 0 instead of a division by zero, and
  // the share is held at 1.
  mView = Add(new TouchStrip(
      mHost, {.label =
                  [this] {
                    const IRECT keys = KeyArea();
                    return "VIEW: " + NoteName(mPiano->NoteNear(keys.L + 5)) + " - " +
                           NoteName(mPiano->NoteNear(keys.R - 5));
                  },
              .place = [this] { return Hidden() > 0 ? mScroll / Hidden() : 0; },
              .move = [this](float place) { ScrollTo(place * Hidden()); },
              .share = [this] { return std::min(KeyArea().W() / (kWhiteKeys * mKeyWidth), 1.f); }}));
}

// For help.
void MobilePianoRollOverlay::NameParts() {
  // Needs the controls from OnAttached and AddHeader, so it runs after both.
  const std::pair<IControl*, const char*> kTexts[] = {
      {this, "BIG KEYS: A keyboard for ten fingers."},
      {mPiano, "Keyboard: Touch or slide to play. The lanes show which keys each oscillator has."},
      {mWheels[0], "Pitch Bend: Slide to bend the pitch. It springs back."},
      {mWheels[1], "Mod Wheel: Slide to set the modulation."},
      {mClose, "Close: Return to the instrument."},
      {mScales, "Scales: Let the keys play only notes of a scale."},
      {mChords, "Chords: Record a chord that every key then plays."},
      {mDown, "Octave Down: Move the keys down by an octave."},
      {mOctaves, "Octave: Slide to choose which keys are seen."},
      {mUp, "Octave Up: Move the keys up by an octave."},
      {mSizes, "Size: Slide to make the keys wider or narrower."},
      {mView, "View: Slide to move along the keyboard."}};
  for (const auto& [part, text] : kTexts) part->SetTooltip(text);
}

IRECT MobilePianoRollOverlay::KeyArea() const {
  const IRECT& all = GetRECT();
  // Each ribbon is as wide as a white key, so wider keys also leave less room for the piano.
  return {all.L + (HasWheels() ? 2 * mKeyWidth : 0), all.T + kHeader, all.R, all.B};
}

float MobilePianoRollOverlay::Hidden() const {
  // The furthest the view can scroll: keys 50 wide make 3750, so an area of 1000 hides 2750.
  return std::max(kWhiteKeys * mKeyWidth - KeyArea().W(), 0.f);
}

void MobilePianoRollOverlay::ScrollTo(float scroll) {
  mScroll = std::clamp(scroll, 0.f, Hidden());
  PlaceKeys();
}

void MobilePianoRollOverlay::ScrollToOctave(int octave) {
  mOctave = std::clamp(octave, 0, kHighestOctave);
  // Seven white keys to an octave: octave 5 with keys 50 wide starts at 1750. Near the upper end
  // ScrollTo may stop short of that.
  ScrollTo(7 * static_cast<float>(mOctave) * mKeyWidth);
}

void MobilePianoRollOverlay::SetKeyWidth(float width) {
  mKeyWidth = width;
  // The width is set first because KeyArea depends on it. Without ribbons, in a view 700 wide
  // scrolled to 1000 with keys of 50, the anchor is 27; keys of 80 then need a scroll of 27 * 80 -
  // 350 = 1810.
  ScrollTo(mAnchor * mKeyWidth - KeyArea().W() / 2);
}

void MobilePianoRollOverlay::PlaceKeys() {
  const IRECT& all = GetRECT();
  const IRECT keys = KeyArea();
  // The piano keeps its full width and slides left by the scroll. Its target box is only the
  // visible part, which the lanes also use to tell what is seen.
  mPiano->Place({keys.L - mScroll, keys.T, keys.L - mScroll + kWhiteKeys * mKeyWidth, keys.B});
  mPiano->SetTargetRECT(keys);
  for (int i = 0; i < 2; ++i) {
    const float left = all.L + static_cast<float>(i) * mKeyWidth;
    mWheels[i]->Place(HasWheels() ? IRECT{left, keys.T, left + mKeyWidth, keys.B} : IRECT{});
  }
  SetDirty(false);
}

void MobilePianoRollOverlay::OnResize() {
  // Before OnAttached there is nothing to place.
  if (!mPiano) return;
  const IRECT& all = GetRECT();
  const bool isNarrow = all.W() < 520;
  const float top = all.T + 10, bottom = all.T + 50;
  const float button = std::clamp(0.11f * all.W(), isNarrow ? 65.f : 75.f, 120.f);
  float x = all.L + 8;
  // Goes from left to right, moving x past each control and its gap; the last value makes the box
  // taller both ways.
  const auto place = [&](IControl* control, float width, float gap, float above = 0) {
    control->Place({x, top - above, x + width, bottom + above});
    x += width + gap;
  };
  place(mClose, isNarrow ? 55 : 70, 6);
  place(mScales, button, 6);
  place(mChords, button, 12);
  // In a card 1000 wide starting at 0, x has reached 322 here and leaves 663, so the octave group
  // gets 221, the size strip 177 and the view strip the remaining 245.
  const float rest = std::max(all.R - 15 - x, 60.f), octave = std::clamp(rest / 3, 85.f, 240.f);
  const IRECT octaves{x, top - 5, x + octave, bottom + 5};
  mDown->Place(octaves.FromLeft(25).FromBottom(25));
  mUp->Place(octaves.FromRight(25).FromBottom(25));
  mOctaves->Place(octaves.Inset(30, 0));
  x += octave + 10;
  place(mSizes, 0.8f * octave, 10, 5);
  place(mView, std::max(all.R - 15 - x, 1.f), 0, 5);
  // Scrolling again fits the old position to the new width. A scroll of 0 goes to the current
  // octave, which also sets the first view.
  ScrollTo(mScroll > 0 ? mScroll : 7 * static_cast<float>(mOctave) * mKeyWidth);
}

// Whatever fingers did when it went or another card came: nothing sounds on or stays bent.
void MobilePianoRollOverlay::Hide(bool hide) {
  Card::Hide(hide);
  if (!hide || !mPiano) return;
  // This also lets go of a held lane, closing its gesture. Of the wheels only pitch is cancelled;
  // modulation isn't touched.
  mPiano->ResetPressedKeys();
  mWheels[0]->OnTouchCancelled(0, 0, {});
}

// No chord waits for its end.
void MobilePianoRollOverlay::OnClose() {
  // Stops a recording only if one is running, so an ordinary close leaves the chord mode alone.
  if (mKeys.Mode().recordsChord) mKeys.RecordChord(false);
}

void MobilePianoRollOverlay::PaintContent(IGraphics& g, const IRECT& content) {
  // The header's panel goes over the window colour, so it must be painted second.
  g.FillRect(look::kWindow, content);
  g.FillRect(look::kPanel, content.FromTop(kHeader));
}

}  // namespace editor
