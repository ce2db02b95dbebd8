/*
 * Opens the pages, cards and switches of the editor one after another and checks that none counts
 * as a change. A pending redo serves as the probe: a new step in the history would drop it.
 */
#include <gtest/gtest.h>

#include "editor/open_window.h"
#include "editor/services/tags.h"
#include "instrument/core/presets/preset_manager.h"
#include "instrument/numbers/param_ids.h"

namespace editor {
namespace {

using P = BlockParam;

// What was taken back can be done again after a look around, and the sound counts as it did before.
TEST(Looks, AreNoChanges) {
  OpenVelmora open({1740, 1900, 1, "resources"});
  // Switched on before saving, so that their pages can be visited without altering the preset.
  for (const int on : {P::kFXOn, P::kVocoder})
    open.velmora.SendParameterValueFromUI(BlockParamIndex(0, on), 1);
  ASSERT_TRUE(open.velmora.Presets().SavePreset("Looked at"));
  const int cutoff = BlockParamIndex(0, P::kCutoff);
  const double before = open.Value(cutoff);
  // Changed and taken back at once, which leaves exactly this value to be redone at the end.
  open.velmora.SendParameterValueFromUI(cutoff, 0.3);
  const double after = open.Value(cutoff);
  ASSERT_TRUE(open.velmora.UndoParamChange());

  constexpr int kEffectsPage = blocks::BlockTag::kEffects, kVocoderPage = blocks::BlockTag::kVocoder;
  for (const int tag :
       {kEffectsPage, kVocoderPage, kVocoderPage, kEffectsPage, int{Tag::kHideKeys}, int{Tag::kHideKeys},
        int{Tag::kSong}, int{Tag::kSong}, int{Tag::kEffects}, int{Tag::kEffects}, int{Tag::kLinkMatrix},
        int{Tag::kSpectral}, int{Tag::kVideoSynth}, int{Tag::kSettings}, int{Tag::kBigKeys}}) {
    open.Window().Click(*open.Graphics().GetControlWithTag(tag));
    open.Window().Advance(0.3);
    // Only for the song: the wheel turns one way and then back, plain, with Ctrl and with Shift.
    for (int i = 0; tag == Tag::kSong && i < 2; ++i) {
      const float turn = i == 0 ? 1.f : -1.f;
      open.Window().Wheel(600, 700, turn);
      open.Window().Wheel(600, 700, turn, {.C = true});  // a zoom
      open.Window().Wheel(600, 700, turn, {.S = true});
    }
    open.velmora.IdleTick();
    EXPECT_TRUE(open.velmora.CanRedo()) << "tag " << tag;
    EXPECT_FALSE(open.velmora.mPresetModified) << "tag " << tag;
    // Closes what the click opened. The two block pages are left out and are clicked a second time
    // instead.
    if (tag != kEffectsPage && tag != kVocoderPage) open.Window().Key(iplug::kVK_ESCAPE);
  }
  EXPECT_FALSE(open.velmora.HasChanges());
  EXPECT_EQ(open.Value(cutoff), before);
  ASSERT_TRUE(open.velmora.RedoParamChange());
  EXPECT_EQ(open.Value(cutoff), after);
}

}  // namespace
}  // namespace editor
