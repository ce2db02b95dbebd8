/*
 * A card with five buttons is driven by a simulated pointer, and pixels of the painted picture
 * tell whether a button is still, lit or held. The card forwards presses, painting and the look
 * for changes to its CardButtons, which gets boxes, hints and callbacks from List. Light advances
 * time before it reads a pixel, so a test can move or press and then measure at once.
 */
#include "controls/card_buttons.h"

#include <gtest/gtest.h>

#include "controls/card.h"
#include "controls/test_window.h"

namespace controls {
namespace {

constexpr IRECT kFramed{20, 20, 100, 50}, kSigned{120, 20, 150, 50}, kPainted{170, 20, 250, 50},
    kIdle{270, 20, 350, 50}, kScrolled{20, 90, 100, 120}, kPage{20, 100, 400, 200};

class ButtonCard final : public Card {
 public:
  explicit ButtonCard(Host& host) : Card(host) {
    SetRECT({0, 0, 400, 300});
    SetTargetRECT({0, 0, 400, 300});
  }
  // Follow runs before the base class answers, so a change that it marks counts in this same
  // answer.
  bool IsDirty() override {
    buttons.Follow();
    return Card::IsDirty();
  }
  void OnMouseDown(float x, float y, const IMouseMod& mod) override { buttons.Press(x, y, mod); }
  void PaintContent(IGraphics& g, const IRECT&) override { buttons.Paint(g); }

  std::vector<CardButton> List() {
    const auto press = [this] {
      ++presses;
      if (givesAway) Graphics()->ReleaseMouseCapture();
    };
    const auto paint = [](IGraphics& g, const IRECT& box, ButtonLight light) {
      g.FillRect(light.On(light.isLit ? IColor{255, 200, 60, 60} : IColor{255, 160, 30, 30}), box);
    };
    return {{kFramed, {}, "A frame.", press},
            {kSigned,
             {},
             "A sign.",
             press,
             [](IGraphics& g, const IRECT& box, IColor color) { g.FillRect(color, box.Inset(12)); }},
            {.box = kPainted, .hint = "Its own look.", .press = press, .paint = paint},
            {kIdle, {.canPress = false}, "Nothing to do.", press},
            {.box = kScrolled, .hint = "Half of it is seen.", .press = press, .paint = paint, .page = kPage}};
  }
  CardButtons buttons{*this, [this] { return List(); }};
  int presses = 0;
  bool givesAway = false;
};

class CardButtonsTest : public testing::Test {
 protected:
  CardButtonsTest() {
    mHost.Open(mCard);
    mHost.Window().Advance(0.05);
  }
  // How bright the ground of a button is.
  int Light(const IRECT& box) {
    // Adds red, green and blue, 0 to 765, of one pixel 6 in from the left and bottom edges. For
    // kSigned that is (126, 44), clear of the sign, which fills 132 to 138 by 32 to 38; for
    // kScrolled it is (26, 114), below the page's top at 100.
    mHost.Window().Advance(0.05);
    const uint32_t c =
        mHost.Graphics()->Picture().Row(static_cast<int>(box.B) - 6)[static_cast<int>(box.L) + 6];
    return static_cast<int>((c >> 16 & 255) + (c >> 8 & 255) + (c & 255));
  }

  TestHost mHost;
  ButtonCard* mCard = new ButtonCard(mHost);
};

TEST_F(CardButtonsTest, DarkenWhileTheyAreHeldWhateverTheyLookLike) {
  for (const IRECT& box : {kFramed, kSigned, kPainted, kScrolled}) {
    const int still = Light(box);
    mHost.Window().MoveTo(box.MidX(), box.B - 5);
    const int lit = Light(box);
    EXPECT_GT(lit, still);
    mHost.Window().Press(box.MidX(), box.B - 5);
    EXPECT_LT(Light(box), lit);
    mHost.Window().MoveTo(390, 290);
    EXPECT_LT(Light(box), lit) << "until it is let go";
    mHost.Window().Release();
    EXPECT_EQ(Light(box), still);
  }
  EXPECT_EQ(mCard->presses, 4);
}

TEST_F(CardButtonsTest, NoneStaysDarkWhenAMenuTakesTheRestOfThePress) {
  mHost.Window().MoveTo(kFramed.MidX(), kFramed.MidY());
  const int lit = Light(kFramed);
  mCard->givesAway = true;
  mHost.Window().Press(kFramed.MidX(), kFramed.MidY());
  EXPECT_EQ(Light(kFramed), lit);
}

TEST_F(CardButtonsTest, TakeNoPressWhereNothingCanBePressed) {
  mHost.Window().Click(kIdle.MidX(), kIdle.MidY());
  // y = 95 is inside the box but above the page, which begins at 100, so there is neither a press
  // nor a hint. The idle button takes no press either but keeps its hint.
  mHost.Window().Click(kScrolled.MidX(), kScrolled.T + 5);  // scrolled away
  EXPECT_EQ(mCard->presses, 0);
  EXPECT_EQ(mCard->buttons.HintAt(kIdle.MidX(), kIdle.MidY()), "Nothing to do.");
  EXPECT_EQ(mCard->buttons.HintAt(kScrolled.MidX(), kScrolled.T + 5), "");
}

}  // namespace
}  // namespace controls
