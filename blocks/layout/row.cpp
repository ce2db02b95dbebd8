/*
 * Builds the common rows that the tables of a block are made of. A row only describes a control;
 * its function gets a Making later and returns the new control. As these functions capture
 * nothing, what a control needs must come from the Making or lie in the row, and a number that is
 * no parameter, such as a text size or a kind of section, goes into the option.
 */
#include "blocks/layout/row.h"

#include <sstream>

#include "blocks/canvas/title_control.h"
#include "blocks/layout/tables.h"
#include "blocks/parts/cycle_switch.h"
#include "blocks/parts/grounds.h"
#include "blocks/parts/header_buttons.h"
#include "blocks/parts/knob_buttons.h"
#include "blocks/services/services.h"
#include "controls/button.h"
#include "controls/choice.h"
#include "controls/knob.h"
#include "controls/panel.h"
#include "controls/toggle.h"
#include "instrument/numbers/block_params.h"

namespace blocks {

// Puts the block's number, counted from 1, in place of the first "{}": "LFO{}" in block 0 reads
// "LFO1". A caption without it stays as it is.
std::string Caption(const Making& making) {
  std::string text = making.row.caption;
  if (const size_t at = text.find("{}"); at != std::string::npos)
    text.replace(at, 2, std::to_string(making.block + 1));
  return text;
}

Row Knob(int param, const char* caption, float x, float y, IColor color) {
  // x is the column, not the knob's left edge: the middle lies 29 further right, whatever kWidth
  // is. Snap and AlwaysGlide add the same 29, which keeps them on the knob's middle.
  const float left = x + 29 - ModulatableKnob::kWidth / 2;
  return {[](const Making& m) -> IControl* {
            return new ModulatableKnob(m.services.host, m.box, m.param, Caption(m), m.row.color);
          },
          IRECT::Sized(left, y, ModulatableKnob::kWidth, ModulatableKnob::kHeight), param, caption, color};
}

namespace {

// "Hz|Sync" are two.
std::vector<std::string> Captions(const Making& making) {
  std::vector<std::string> captions;
  std::stringstream all(making.row.caption);
  for (std::string caption; std::getline(all, caption, '|');) captions.push_back(caption);
  return captions;
}

}  // namespace

Row Toggle(int param, const char* caption, const IRECT& face) {
  return {[](const Making& m) -> IControl* {
            // A single caption, such as "KT", is both first and last and so serves both states. It
            // must not be empty: the list would be empty too, with nothing for front to read.
            const std::vector<std::string> captions = Captions(m);
            return new ToggleControl(m.services.host, m.box, m.param, {captions.front(), captions.back()});
          },
          {face.L, face.T, face.R + ToggleControl::kLamp, face.B},
          param,
          caption};
}

// Hands over the whole list, where Toggle takes just the first and the last:
// "Transpt|StepRes|KeyRes" arrives as three captions.
Row Cycle(int param, const char* captions, const IRECT& face) {
  return {[](const Making& m) -> IControl* {
            return new CycleSwitch(m.services.host, m.box, m.param, Captions(m));
          },
          {face.L, face.T, face.R + ToggleControl::kLamp, face.B},
          param,
          captions};
}

// The face is the whole box here, with no room added for a lamp.
Row BigToggle(int param, const IRECT& face) {
  return {[](const Making& m) -> IControl* {
            return new ToggleControl(m.services.host, m.box, m.param, {"OFF", "ON", false, 16});
          },
          face, param};
}

// One button of a group: the rows of a group share param, and the option keeps the value that this
// one stands for.
Row Choice(int param, int value, const char* caption, const IRECT& box) {
  const Row row{[](const Making& m) -> IControl* {
                  return new ChoiceButton(m.services.host, m.box, m.param, m.row.option, m.row.caption);
                },
                box, param, caption};
  return row.Option(value);
}

Row Menu(int param, const IRECT& box) {
  return {[](const Making& m) -> IControl* { return new ChoiceMenu(m.services.host, m.box, m.param); }, box,
          param};
}

Row Panel(const IRECT& box, IColor color) {
  return {[](const Making& m) -> IControl* { return new PanelControl(m.services.host, m.box, m.row.color); },
          box, -1, "", color};
}

Row Ground(const IRECT& section) {
  const Row row{[](const Making& m) -> IControl* {
                  const auto part = static_cast<BlockGround::Part>(m.row.option);
                  return new BlockGround(m.services.host, m.services.blocks, m.box, m.block, part);
                },
                section};
  return row.Option(BlockGround::kPanel);
}

// Ground has already put kPanel into the option; the second call replaces it.
Row HeaderGround(const IRECT& box) {
  return Ground(box).Option(BlockGround::kHeader);
}

// The size waits in the option as an int and becomes a float when the control is made. The text
// goes through Caption, so it may hold a "{}".
Row Text(const char* text, const IRECT& box, int size, IColor color) {
  const Row row{[](const Making& m) -> IControl* {
                  const IText text{static_cast<float>(m.row.option), m.row.color, kRegularFont, EAlign::Near};
                  return new TextControl(m.services.host, m.box, Caption(m), text);
                },
                box, -1, text, color};
  return row.Option(size);
}

Row Copy(int kind, float x, float y) {
  const Row row{[](const Making& m) -> IControl* {
                  // The last part says which LFO is meant. So kWave can serve more than one
                  // display: on an LFO's page it stands for that LFO's wave, elsewhere for the
                  // oscillator's.
                  const CopiedSection section{static_cast<CopiedSection::Kind>(m.row.option), m.block,
                                              LfoOf(m.row.page)};
                  return new CopyButton(m.services.host, m.services.blocks, m.box, section);
                },
                IRECT::Sized(x, y, 18, 18)};
  return row.Option(kind);
}

// Takes the same corner as the knob it sits on. The box is a square of twice the radius around a
// point in the knob's middle, 48.75 below its top.
Row Snap(int param, const char* caption, float knobX, float knobY) {
  constexpr float kSide = 2 * CenteredSnapButton::kRadius;
  return {[](const Making& m) -> IControl* {
            return new CenteredSnapButton(m.services.host, m.box, m.param, m.row.caption);
          },
          IRECT::Around(knobX + 29, knobY + 48.75f, kSide, kSide), param, caption};
}

Row AlwaysGlide(float knobX, float knobY) {
  return {
      [](const Making& m) -> IControl* { return new TriangularAGButton(m.services.host, m.box, m.param); },
      TriangularAGButton::BoxAt(knobX + 29, knobY + 48.75f), BlockParam::kAlwaysGlide};
}

Row Opens(CardId card, const char* caption, const IRECT& box) {
  const Row row{[](const Making& m) -> IControl* {
                  // The button's functions hold the card stack by reference, so it has to outlive
                  // the button. The face is a function too, not a fixed text, so it can be asked
                  // for again after a card was opened or closed.
                  CardStack& cards = m.services.cards;
                  const auto id = static_cast<CardId>(m.row.option);
                  return new ActionButton(
                      m.services.host, m.box,
                      [&cards, id, caption = m.row.caption] { return CardFace(cards, id, {caption}); },
                      [&cards, id](const IMouseMod&) { cards.Toggle(id); });
                },
                box, -1, caption};
  return row.Option(static_cast<int>(card));
}

// Block and section make one group number: section 2 of block 1 gives kSections + 2. Sections must
// stay below kSections, or two blocks would share a number.
Row Title(const char* caption, const IRECT& box) {
  return {[](const Making& m) -> IControl* {
            return new SectionTitle(m.services.host, m.box, Caption(m), m.block * kSections + m.section);
          },
          box, -1, caption};
}

// Belongs near the end of a section's rows, as it has to lie over their controls.
Row Veil(const IRECT& section) {
  return {[](const Making& m) -> IControl* { return new DimmingOverlay(m.services.host, m.box, m.block); },
          section};
}

// The box should be that of the section or display whose kind is given, as the mark is laid over
// exactly this box.
Row PasteMark(const IRECT& section, int copiedKind) {
  const Row row{[](const Making& m) -> IControl* {
                  const auto kind = static_cast<CopiedSection::Kind>(m.row.option);
                  return new HighlightControl(m.services.host, m.services.blocks, m.box, m.block, kind);
                },
                section};
  return row.Option(copiedKind);
}

}  // namespace blocks
