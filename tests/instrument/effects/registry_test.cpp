/*
 * Pins the numbering of effect parameters and sends by fixed values and by round trips from number
 * to target and back. It also checks each kind's mix parameter and the texts shown for values.
 */
#include "instrument/effects/registry.h"

#include <gtest/gtest.h>

#include <string>

#include "instrument/effects/slots.h"
#include "instrument/effects/texts.h"

namespace {

// Saved sounds name parameters by these numbers.
TEST(FXParams, KeepTheirNumbersInTheInstrumentsList) {
  const int starts[] = {2214, 2219, 2225, 2230, 2235, 2239, 2243, 2248, 2253, 2259, 2270};
  // Includes kFXKinds itself, whose start is where the last kind ends: 2270 follows 2259 by that
  // kind's 11 parameters.
  for (int kind = 0; kind <= kFXKinds; ++kind) EXPECT_EQ(GetFXEffectParamStart(kind), starts[kind]);

  EXPECT_EQ(FXParamNumber(25, 0), 2507);  // the second filter
  EXPECT_EQ(FXParamNumber(87, 10), 2864);
  // Parameters count from 0, so 10 is the last one here and 11 has no number.
  EXPECT_EQ(FXParamNumber(87, 11), -1);
  EXPECT_EQ(FXParamNumber(12, 0), -1);
  int found = 0;
  for (int number = 2200; number <= 3502; ++number) {
    const FXParamTarget target = FXTargetOfParam(number);
    if (target.slot < 0) continue;
    ++found;
    EXPECT_EQ(FXParamNumber(target.slot, target.param), number);
  }
  // The loop skips numbers without a target, so only the total shows that none went missing.
  EXPECT_EQ(found, 448);

  int sends = 0;
  for (int number = 2200; number <= 3502; ++number) {
    const FXSendTarget target = FXSendTargetOfParam(number);
    if (target.slot < 0) continue;
    ++sends;
    // A negative block marks the slot's sum, which has a numbering function of its own.
    EXPECT_EQ(target.block < 0 ? FXSumParamNumber(target.slot) : FXSendParamNumber(target.slot, target.block),
              number);
  }
  EXPECT_EQ(sends, 88 * 8 + 78);
}

TEST(FXParams, EachKindKnowsItsMix) {
  for (const FXKind& kind : FXRegistry())
    EXPECT_TRUE(std::string(kind.params[static_cast<size_t>(kind.mixParam)].name).ends_with(" Mix"))
        << kind.caption;
}

TEST(FXParams, ReadAsMusiciansExpect) {
  EXPECT_EQ(FXSlopeText(0), "12dB");
  EXPECT_EQ(FXSlopeText(0.5), "50%");
  EXPECT_EQ(FXSlopeText(1), "24dB");
  EXPECT_EQ(FXDelayTimeText(500, false), "500.0 ms");
  // When synced, the value picks a note length, from 32/1 at 1 down to 1/1024 at 2000.
  EXPECT_EQ(FXDelayTimeText(1, true), "32/1");
  EXPECT_EQ(FXDelayTimeText(2000, true), "1/1024");
}

}  // namespace
