/*
 * Builds the rows for the pitch and modulation wheels, and for the text and small knob that go
 * with each. The wheels follow positions read from KeyServices, while texts and knobs are bound to
 * global parameters: a text and its knob share one, so both show the same value. The templates
 * bake in what differs, because the rows' lambdas capture nothing.
 */
#include "editor/keys/wheels.h"

#include <cmath>

#include "controls/knob.h"
#include "controls/text.h"
#include "editor/services.h"
#include "editor/services/tags.h"
#include "framework/graphics/controls/keyboard_control.h"
#include "framework/plugin/param.h"
#include "instrument/numbers/param_ids.h"
#include "support/text.h"

namespace editor {
namespace {

constexpr IColor kPitch{255, 0, 220, 255}, kMod{255, 255, 140, 20};

// The computer's wheel scrolls here too.
class PerformanceWheel final : public IWheelControl {
 public:
  // The row's option is the controller that Wheel was given: 0 for pitch, 1 for modulation.
  PerformanceWheel(const Making& m, std::function<double()> position)
      : IWheelControl(m.box, m.row.option, std::move(position)), mHost(m.services.host) {}
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float d) override {
    // Handed to the host, so that turning the computer's wheel here doesn't move the performance
    // wheel itself.
    mHost.TurnWheel(x, y, mod, d);
  }

 private:
  Host& mHost;
};

// Shows a parameter's value but doesn't edit it: a click opens the card with the wheels' settings.
// The format is a plain function, so each text picks its unit without a class of its own.
class RangeText final : public Control {
 public:
  using Format = std::string (*)(double value);

  RangeText(const Making& m, Format format)
      : Control(m.services.host, m.box, m.param),
        mCards(m.services.cards),
        mColor(m.row.color),
        mFormat(format) {
    SetDblAsSingleClick(true);
  }
  std::string HintAt(float, float) const override {
    return "Wheel Settings: Open overlay to adjust Pitch Bend range and Mod Wheel intensity.";
  }
  void OnMouseDown(float, float, const IMouseMod&) override { mCards.Open(CardId::kWheels); }
  void Paint(IGraphics& g, const IRECT& box) override {
    if (GetMouseIsOver()) g.FillRoundRect(look::kHover, box);
    // Without a parameter there is no value to format, so only the hover face is drawn.
    if (GetParam()) DrawFittedText(g, {12, mColor, kBoldFont}, mFormat(GetParam()->Value()), box.Inset(1, 0));
  }

 private:
  CardStack& mCards;
  IColor mColor;
  Format mFormat;
};

// Rounds to whole semitones: 2.0 reads "2 st".
std::string Semitones(double value) {
  return std::to_string(std::lround(value)) + " st";
}
std::string Ratio(double value) {
  // A ratio of 1.5 reads "x1.50".
  return "x" + FixedText(value, 2);
}

template <double (KeyServices::*kPosition)() const>
Row Wheel(int controller, int tag) {
  const Row row{[](const Making& m) -> IControl* {
                  // The position is asked for anew at each call. The lambda holds a reference to
                  // the KeyServices and not to m, which serves only the making; the services must
                  // outlive the wheel.
                  return new PerformanceWheel(m, [&keys = All(m).keys] { return (keys.*kPosition)(); });
                },
                {0, 0, 31, 76}};
  return row.Option(controller).Tagged(tag);
}

template <RangeText::Format kFormat>
Row Text(int param, IColor color, int tag) {
  const Row row{[](const Making& m) -> IControl* { return new RangeText(m, kFormat); },
                {0, 0, 35, 14},
                param,
                "",
                color};
  return row.Tagged(tag);
}

Row SmallKnob(int param, IColor color, int tag) {
  Row row = Knob(param, "", 0, 0, color);
  // Knob is given no place of its own, so the box is set here, at 30 by 30.
  row.box = {0, 0, 30, 30};
  return row.Tagged(tag);
}

}  // namespace

Row PitchWheel() {
  return Wheel<&KeyServices::PitchWheel>(0, Tag::kPitchWheel);
}
Row ModWheel() {
  return Wheel<&KeyServices::ModWheel>(1, Tag::kModWheel);
}
Row PitchRangeText() {
  return Text<Semitones>(GlobalParam::kPitchBendRange, {255, 180, 220, 255}, Tag::kPitchRangeText);
}
Row ModRatioText() {
  return Text<Ratio>(GlobalParam::kModWheelRatio, {255, 255, 180, 100}, Tag::kModRatioText);
}
Row PitchRangeKnob() {
  return SmallKnob(GlobalParam::kPitchBendRange, kPitch, Tag::kPitchRangeKnob);
}
Row ModRatioKnob() {
  return SmallKnob(GlobalParam::kModWheelRatio, kMod, Tag::kModRatioKnob);
}

}  // namespace editor
