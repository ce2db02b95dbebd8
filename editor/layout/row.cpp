/*
 * Builds rows for the layout's tables. The lambdas capture nothing and read box, colour and block
 * from Making, so the same row can be made for several blocks.
 */
#include "editor/layout/row.h"

#include "controls/knob.h"
#include "controls/panel.h"
#include "editor/canvas/title_control.h"
#include "editor/layout/tables.h"
#include "editor/services/services.h"

namespace editor {

// Fills in the first {} with the block's number counted from 1, so OSC{} in block 0 becomes OSC1.
// Captions without it stay as they are.
std::string Caption(const Making& making) {
  std::string text = making.row.caption;
  if (const size_t at = text.find("{}"); at != std::string::npos)
    text.replace(at, 2, std::to_string(making.block + 1));
  return text;
}

Row Knob(int param, const char* caption, float x, float y, IColor color) {
  // The centre is x + 29 whatever the knob's width, so a change of kWidth moves no column.
  const float left = x + 29 - ModulatableKnob::kWidth / 2;
  return {[](const Making& m) -> Control* {
            return new ModulatableKnob(m.services.host, m.box, m.param, Caption(m), m.row.color);
          },
          IRECT::Sized(left, y, ModulatableKnob::kWidth, ModulatableKnob::kHeight), param, caption, color};
}

Row Panel(const IRECT& box, IColor color) {
  return {[](const Making& m) -> Control* { return new PanelControl(m.services.host, m.box, m.row.color); },
          box, -1, "", color};
}

Row Title(const char* caption, const IRECT& box) {
  return {[](const Making& m) -> Control* {
            // Numbers the titles through the blocks; they stay distinct while m.section is below
            // kSections.
            return new SectionTitle(m.services.host, m.box, Caption(m), m.block * kSections + m.section);
          },
          box, -1, caption};
}

}  // namespace editor
