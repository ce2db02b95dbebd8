/*
 * Looks up the help text for a control in the tables of a HintBook. HintOf asks one of our own
 * controls about the spot first, then GetHintText about the parameter and tag there, and falls
 * back to the tooltip. GetHintText gives an empty string when no table knows the number.
 */
#include "controls/cards/hint_texts.h"

#include <algorithm>

#include "controls/control.h"

namespace controls {
namespace {

// With first 10, count 3 and step 4, the numbers 10, 14 and 18 match; 22 gives 12 / 4 = 3 and
// fails. `step` must not be 0.
const char* TextOf(std::span<const HintRow> rows, int number) {
  const auto found = std::find_if(rows.begin(), rows.end(), [number](const HintRow& row) {
    const int way = number - row.first;
    return way >= 0 && way % row.step == 0 && way / row.step < row.count;
  });
  return found == rows.end() ? nullptr : found->text;
}

}  // namespace

std::string GetHintText(const HintBook& book, int param, int tag) {
  const ParamPlace place = book.params.PlaceOf(param);
  // Searches one kind of table through all rooms before the next kind gets its turn, so a block
  // text in the last room wins over a plain parameter text in the first.
  const auto find = [&](std::span<const HintRow> HintTexts::*rows, int number) -> const char* {
    if (number < 0) return nullptr;
    for (const HintTexts* room : book.rooms) {
      if (const char* text = TextOf(room->*rows, number)) return text;
    }
    return nullptr;
  };
  const char* text = place.block >= 0 ? find(&HintTexts::blockParams, place.param) : nullptr;
  if (!text) text = find(&HintTexts::params, book.original ? book.original(param) : param);
  if (!text) text = find(&HintTexts::tags, tag);
  return text ? text : "";
}

std::string HintOf(const HintBook& book, IControl& control, float x, float y) {
  if (const Control* ours = control.As<Control>()) {
    if (std::string text = ours->HintAt(x, y); !text.empty()) return text;
  }
  const int value = std::max(control.GetValIdxForPos(x, y), 0);
  const std::string text = GetHintText(book, control.GetParamIdx(value), control.GetTag());
  return text.empty() ? control.GetTooltip() : text;
}

}  // namespace controls
