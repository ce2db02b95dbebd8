/*
 * Works the knobs, switches and page buttons of the eight layer columns and checks which
 * parameters change and which knobs are visible. It relies on the layers' parameters lying one
 * after another, 201 to a layer. ForEach finds the controls, ChangedBy compares all parameters
 * around an action, and KnobsIn counts a layer's visible knobs.
 */
#include <gtest/gtest.h>

#include "blocks/layout/tags.h"
#include "controls/knob.h"
#include "controls/toggle.h"
#include "tests/open_effect/open_effect.h"

namespace velmora_fx {
namespace {

using namespace controls;

// The board covers them, so it is taken away; and the window is so large that nothing has to be scrolled.
class Columns : public testing::Test {
 protected:
  Columns() : effect({4400, 1900, 1, "resources"}) { effect.TakeBoardAway(); }
  std::vector<double> Values() const {
    std::vector<double> values;
    for (int i = 0; i < effect.plugin.ParamCount(); ++i) values.push_back(effect.Value(i));
    return values;
  }
  // What has changed, and only that.
  std::vector<int> ChangedBy(const std::function<void()>& act) {
    // All parameters are compared, not just the expected one, so a control that also moves a
    // neighbour or another layer is noticed.
    const std::vector<double> before = Values();
    act();
    const std::vector<double> after = Values();
    std::vector<int> changed;
    for (size_t i = 0; i < before.size(); ++i) {
      if (before[i] != after[i]) changed.push_back(static_cast<int>(i));
    }
    return changed;
  }
  // Visits only visible controls tied to a layer's parameter: 1608 is 8 * 201, so indices from
  // there on lie outside the layers. Returns how many were visited.
  template <class T, class F>
  int ForEach(F&& act) {
    int count = 0;
    for (int i = 0; i < effect.Graphics().NControls(); ++i) {
      IControl* control = effect.Graphics().GetControl(i);
      auto* found = dynamic_cast<T*>(control);
      if (!found || control->IsHidden() || control->GetParamIdx() < 0 || control->GetParamIdx() >= 1608)
        continue;
      act(*found);
      ++count;
    }
    return count;
  }
  int KnobsIn(int layer) {
    int count = 0;
    ForEach<ModulatableKnob>(
        [&](const ModulatableKnob& knob) { count += knob.GetParamIdx() / 201 == layer; });
    return count;
  }

  OpenEffect effect;
};

TEST_F(Columns, EachKnobAndSwitchTurnsItsOwnParameterInItsOwnLayer) {
  const int knobs = ForEach<ModulatableKnob>([&](ModulatableKnob& knob) {
    const IRECT dial = knob.LinkPlace();
    // Turns each knob away from its nearer end, downwards from above a half and upwards otherwise,
    // so that even one at its limit can change.
    const float way = knob.GetValue() > 0.5 ? 160 : -160;
    const auto changed = ChangedBy([&] {
      const float x = dial.L + 0.2f * dial.W();  // some have a button in the middle
      effect.Window().Press(x, dial.MidY());
      effect.Window().MoveTo(x, dial.MidY() + way);
      effect.Window().Release();
    });
    EXPECT_EQ(changed, std::vector{knob.GetParamIdx()})
        << effect.plugin.GetParam(knob.GetParamIdx())->GetName();
  });
  // Without a least number, a search that finds no knobs would pass.
  EXPECT_GE(knobs, 8 * 50);
  const int switches = ForEach<ToggleControl>([&](ToggleControl& toggle) {
    const IRECT& box = toggle.GetRECT();
    const auto changed = ChangedBy([&] { effect.Window().Click(box.L + 12, box.MidY()); });
    EXPECT_EQ(changed, std::vector{toggle.GetParamIdx()})
        << effect.plugin.GetParam(toggle.GetParamIdx())->GetName();
  });
  EXPECT_GT(switches, 8 * 15);
}

TEST_F(Columns, PagesAndLfosComeAndGo) {
  // A column's tag is the first column's plus its layer, so these are those of layer 3.
  constexpr int kFX = blocks::BlockTag::kEffects + 3, kVocoder = blocks::BlockTag::kVocoder + 3,
                kTabs = blocks::BlockTag::kLfoTabs + 3;
  const auto click = [&](int tag, float part) {
    const IRECT box = effect.Graphics().GetControlWithTag(tag)->GetRECT();
    effect.Window().Click(box.L + part * box.W(), box.MidY());
    effect.Run(0.1);
  };
  const int all = KnobsIn(3);
  click(kFX, 0.3f);
  EXPECT_EQ(effect.Value(3 * 201 + BlockParam::kFXOn), 1);
  const int effects = KnobsIn(3);
  EXPECT_LT(effects, all);
  // The vocoder's page takes the place of the effects'; a second press brings back the full
  // column.
  click(kVocoder, 0.3f);
  EXPECT_NE(KnobsIn(3), effects);
  click(kVocoder, 0.3f);
  EXPECT_EQ(KnobsIn(3), all);
  const auto showsLfo = [&](int lfo) {
    bool shows = false;
    ForEach<ModulatableKnob>([&](const ModulatableKnob& knob) {
      shows |= knob.GetParamIdx() == 3 * 201 + BlockParam::Lfo(lfo, BlockParam::kLfoRate);
    });
    return shows;
  };
  EXPECT_TRUE(showsLfo(0));
  // At 0.8 of the tabs' width lies the last LFO, number 3.
  click(kTabs, 0.8f);
  EXPECT_TRUE(showsLfo(3));
  EXPECT_FALSE(showsLfo(0));
}

}  // namespace
}  // namespace velmora_fx
