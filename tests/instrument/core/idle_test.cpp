/*
 * Checks what the instrument does while nobody touches it: when an autosave is due, whether a key
 * or the sequencer counts as active, and how changes reach the engine without running audio. The
 * last test destroys a busy player and passes if that ends cleanly.
 */
#include <gtest/gtest.h>

#include "instrument/core/state/autosave_rule.h"
#include "instrument/numbers/param_ids.h"
#include "player/instrument_player.h"

namespace {

TEST(Autosave, ComesEveryTwoSecondsAndWaitsOnlyForAnEdit) {
  TestClock clock;
  AutosaveRule rule;
  const auto idle = [&](double seconds, bool isEditing) {
    clock.Advance(seconds);
    return rule.IsDue(isEditing);
  };
  EXPECT_FALSE(idle(1.9, false));
  EXPECT_TRUE(idle(0.1, false));
  EXPECT_FALSE(idle(1, false));
  // The time goes on counting during an edit, so a save that was held back is due on the first
  // call after it, here only 0.02 seconds later.
  EXPECT_FALSE(idle(400, true));
  EXPECT_TRUE(idle(0.02, false));
}

TEST(Idle, KnowsWhetherSomebodyPlays) {
  InstrumentPlayer player;
  Velmora& velmora = *player.velmora;
  player.Play(512);
  EXPECT_FALSE(velmora.AreAnyKeysOrSequencerActive());
  player.Press(60);
  player.Play(512);
  EXPECT_TRUE(velmora.AreAnyKeysOrSequencerActive());
  EXPECT_TRUE(velmora.IsKeyVisuallyPressed(60));
  EXPECT_FALSE(velmora.IsKeyVisuallyPressed(61));
  player.Release(60);
  player.Play(512);
  EXPECT_FALSE(velmora.IsKeyVisuallyPressed(60));
  EXPECT_TRUE(velmora.AreAnyKeysOrSequencerActive());  // it still rings
  // Long enough for the release to die away; only then does nothing count as active.
  player.Play(96000);
  EXPECT_FALSE(velmora.AreAnyKeysOrSequencerActive());
}

TEST(Idle, BringsChangesToASoundThatHasNoStream) {
  const auto velmora = MakePlug({});
  velmora->GetParam(GlobalParam::kTune)->Set(442);
  velmora->OnParamChange(GlobalParam::kTune);
  // No buffer is ever played here, so the idle call alone has to carry the new tuning to the
  // engine.
  velmora->OnIdle();
  EXPECT_EQ(velmora->Engine().Param(GlobalParam::kTune), 442);
}

TEST(Teardown, MayComeInTheMiddleOfEverything) {
  auto player = std::make_unique<InstrumentPlayer>();
  player->Press(60);
  player->Play(512);
  player->velmora->PlayPreview(std::vector<float>(48000), 2, 48000, 0, 1);
  player->Play(512);
  player->velmora->PlayPreview(std::vector<float>(48000), 2, 48000, 0, 1);  // never taken
  player->velmora->BeginLiveVideoAudioCapture(0);
  // A key is down, one preview is playing, another waits and a capture is open when all is
  // destroyed.
  player.reset();
}

}  // namespace
