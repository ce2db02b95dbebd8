// What moves in the blocks, as everybody else sees it.

#include <gtest/gtest.h>

#include "instrument/core/audio/engine_view.h"
#include "instrument/links/link.h"
#include "instrument/numbers/param_ids.h"
#include "player/instrument_player.h"

using P = BlockParam;

TEST(Motion, ShowsLfosAndStepTriggersWhileTheyMove) {
  InstrumentPlayer player;
  const MotionView& motion = player.velmora->View().motion[0];
  player.Play(2048);
  EXPECT_EQ(motion.Read().lfoPhases[1], -1);

  player.velmora->SetLink(LinkSource::Lfo(0, 1), P::kPan, 0.5);
  player.Turn(0, P::kArpOn, 1);
  player.Turn(0, P::kArpRate, 20);
  player.Press(62, player.now);
  double lowest = 1, highest = 0;
  for (int i = 0; i < 100; ++i) {
    player.Play(960);
    const BlockMotion now = motion.Read();
    lowest = std::min<double>(lowest, now.lfoPhases[1]);
    highest = std::max<double>(highest, now.lfoPhases[1]);
    EXPECT_EQ(now.trigger, -1);
  }
  EXPECT_LT(lowest, 0.1);
  EXPECT_GT(highest, 0.9);

  player.velmora->SetLink(LinkSource::Macro(0), GlobalParam::kStepTrigger, 1);
  player.Turn(GlobalParam::kMacro, 1);
  player.Play(9600);
  EXPECT_NEAR(motion.Read().trigger, 1, 0.01);

  player.velmora->ResetToDefaults();
  player.Play(2048);
  EXPECT_EQ(motion.Read().lfos, BlockMotion().lfos);
  EXPECT_EQ(motion.Read().lfoPhases, BlockMotion().lfoPhases);
}
