/*
 * Types texts into number fields of an open editor window and checks the parameter values that
 * come out.
 */
#include <gtest/gtest.h>

#include "editor/open_window.h"
#include "instrument/numbers/param_ids.h"

namespace editor {
namespace {

using namespace iplug;

TEST(Fields, TypedValuesAreKeptInTheirRangeAndOtherTextChangesNothing) {
  OpenVelmora open;
  // The rows share one window and run in order, so a refused text expects what the row before it
  // left: "many" keeps the 128 to which 200 was cut, and "nan" keeps 30. The second 432.1 replaces
  // 441.5, so "1e999" has to leave 432.1.
  const struct {
    int tag, param;
    const char* text;
    double value;
  } kCases[] = {
      {Tag::kPolyphony, GlobalParam::kPolyphony, "200", 128},
      {Tag::kPolyphony, GlobalParam::kPolyphony, "many", 128},
      {Tag::kPolyphony, GlobalParam::kPolyphony, "0", 1},
      {Tag::kPolyphony, GlobalParam::kPolyphony, "", 1},
      {Tag::kTune, GlobalParam::kTune, "432.1", 432.1},
      {Tag::kTune, GlobalParam::kTune, "high", 432.1},
      {Tag::kTune, GlobalParam::kTune, "441,5", 441.5},
      {Tag::kTune, GlobalParam::kTune, "432.1", 432.1},
      {Tag::kTune, GlobalParam::kTune, "1e999", 432.1},
      {Tag::kSwing, GlobalParam::kMasterSwing, "30", 30},
      {Tag::kSwing, GlobalParam::kMasterSwing, "nan", 30},
  };
  for (const auto& [tag, param, text, value] : kCases) {
    open.Window().Advance(1);
    open.Window().Click(*open.Graphics().GetControlWithTag(tag));
    ASSERT_TRUE(open.Graphics().IsTextEntryActive()) << tag;
    // The old text is selected and deleted first, so the row with an empty text really enters
    // nothing.
    open.Window().Key('A', {.C = true});
    open.Window().Key(kVK_BACK);
    open.Window().Type(text);
    open.Window().Key(kVK_RETURN);
    EXPECT_NEAR(open.Value(param), value, 1e-9) << tag << " " << text;
  }
}

}  // namespace
}  // namespace editor
