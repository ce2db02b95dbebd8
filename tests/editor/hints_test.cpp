/*
 * Checks the texts that explain the controls, and the ring and bubble that show them. Some tests
 * ask the text table directly, others move the ring or the pointer and let window time pass until
 * a bubble may appear. Since bubbles come after a delay, a test has to advance the window before
 * it reads the shown text.
 */
#include <gtest/gtest.h>

#include <set>

#include "controls/card_stack.h"
#include "controls/cards/hint_overlay.h"
#include "controls/panel.h"
#include "editor/hints.h"
#include "editor/open_window.h"
#include "instrument/core/settings.h"
#include "instrument/numbers/param_ids.h"

namespace editor {
namespace {

using namespace iplug::igraphics;
using controls::HintOf;
using controls::HintOverlay;

HintOverlay& Hints(OpenVelmora& open) {
  IGraphics& g = open.Graphics();
  // Found by its place in the stack: with 50 controls it is number 48. The cast isn't checked, so
  // whoever adds a control on top has to change this number.
  return static_cast<HintOverlay&>(*g.GetControl(g.NControls() - 2));  // below the flash
}

// Grounds take presses too, but only to be pulled.
bool IsGround(const IControl& control) {
  return dynamic_cast<const controls::PanelControl*>(&control) ||
         control.GetTag() == blocks::BlockTag::kCanvas;
}

// Collects type, tag and parameter of each control without a text, so that a failed comparison
// with the empty set prints the culprits.
std::set<std::string> SilentControls(IGraphics& g) {
  std::set<std::string> silent;
  for (int i = 0; i < g.NControls(); ++i) {
    IControl& control = *g.GetControl(i);
    if (control.IsHidden() || control.GetIgnoreMouse() || IsGround(control) || control.GetRECT().Empty())
      continue;
    const IRECT& r = control.GetTargetRECT();
    // A control may refuse a press in its middle, and then there is nothing to explain at that
    // point.
    if (!control.IsHit(r.MidX(), r.MidY())) continue;
    if (HintOf(HelpTexts(), control, r.MidX(), r.MidY()).empty())
      silent.insert(std::string(typeid(control).name()) + " tag " + std::to_string(control.GetTag()) +
                    " param " + std::to_string(control.GetParamIdx()));
  }
  return silent;
}

TEST(Hints, EverythingThatTakesAPressSaysWhatItDoes) {
  OpenVelmora open({1740, 1900, 1, "resources"});
  EXPECT_EQ(SilentControls(open.Graphics()), std::set<std::string>{});
  for (const int opener : {Tag::kSong, Tag::kSettings, Tag::kBigKeys, Tag::kLogo, Tag::kSpectral,
                           Tag::kEffects, Tag::kVideoSynth, Tag::kPitchRangeText, Tag::kLinkMatrix}) {
    open.Window().Click(*open.Graphics().GetControlWithTag(opener));
    open.Window().Advance(0.1);
    EXPECT_EQ(SilentControls(open.Graphics()), std::set<std::string>{}) << opener;
    // Closes what the click has opened, or it might lie over the next opener.
    open.Window().Key(iplug::kVK_ESCAPE);
  }
}

TEST(Hints, TabsAtTheCanvasSayWhereTheyLead) {
  OpenVelmora open;
  const IRECT canvas = open.Graphics().GetControlWithTag(blocks::BlockTag::kCanvas)->GetRECT();
  // Asks for the text at a point of the canvas, because one control holds many tabs: those of the
  // blocks at the bottom edge, those of the sections at the right one.
  const auto text = [&](float x, float y) {
    return HintOf(HelpTexts(), *open.Graphics().GetControlWithTag(blocks::BlockTag::kCanvas), x, y);
  };
  EXPECT_EQ(text(canvas.L + 20, canvas.B - 3), "OSC 1: Click to scroll viewport to Oscillator 1.");
  EXPECT_EQ(text(canvas.R - 3, canvas.T + 20), "OSC Section: Click to scroll/zoom to Oscillators.");
  EXPECT_EQ(text(canvas.MidX(), canvas.MidY()), "");
}

TEST(Hints, TheRingExplainsWhatItRestsOn) {
  OpenVelmora open;
  IGraphics& g = open.Graphics();
  HintOverlay& hints = Hints(open);
  open.Window().Click(*g.GetControlWithTag(Tag::kHelp));
  open.Window().Advance(0.05);
  // Pulled from the middle of the window, where it appears.
  const IRECT send = g.GetControlWithTag(blocks::BlockTag::kSendMenu)->GetRECT();
  open.Window().Press(870, 577);
  open.Window().MoveTo(send.MidX(), send.MidY());
  open.Window().Release();
  // The bubble waits for the ring to rest: nothing at 0.7 seconds, the text a tenth later.
  open.Window().Advance(0.7);
  EXPECT_EQ(hints.ShownText(), "");
  open.Window().Advance(0.1);
  EXPECT_TRUE(hints.ShownText().starts_with("Send: ")) << hints.ShownText();
  EXPECT_FALSE(hints.BubbleBox().Contains(send.MidX(), send.MidY()));
  // Eight units below the button, where the ring no longer touches it.
  hints.MoveRing(send.MidX(), send.B + 8);
  open.Window().Advance(0.8);
  EXPECT_TRUE(hints.ShownText().starts_with("Send: ")) << "beside it, the nearest is meant";
  open.Window().Key(iplug::kVK_ESCAPE);
  open.Window().Advance(0.05);
  EXPECT_EQ(hints.ShownText(), "");
  // When help has ended, a press on this button must reach the button and not the layer of hints.
  EXPECT_NE(g.GetMouseControl(send.MidX(), send.MidY(), false), &hints);
}

TEST(Hints, TheRestingPointerAsksOnlyWhoWantsThat) {
  OpenVelmora open;
  const IRECT mode = open.Graphics().GetControlWithTag(Tag::kMode)->GetRECT();
  // Goes away first, so that the pointer comes to the control anew and its rest is counted from
  // the start on both calls.
  const auto rest = [&] {
    open.Window().MoveTo(500, 500);
    open.Window().Advance(0.5);
    open.Window().MoveTo(mode.MidX(), mode.MidY());
    open.Window().Advance(1.5);
    return Hints(open).ShownText();
  };
  EXPECT_EQ(rest(), "");
  // The same window goes on, so the setting has to work without a restart.
  open.velmora.ChangeSettings([](Settings& settings) { settings.legacyHints = true; });
  EXPECT_TRUE(rest().starts_with("Top Panel: "));
}

TEST(Hints, CopiesOfAPedalShareItsTexts) {
  const auto text = [](int param, int tag = -1) { return controls::GetHintText(HelpTexts(), param, tag); };
  EXPECT_EQ(text(2473), "FX EQ Slope: Adjusts filter steepness (12-24 dB/oct).");
  EXPECT_EQ(text(2864), text(2269));
  EXPECT_EQ(text(BlockParamIndex(7, BlockParam::kCutoff)), "Cutoff: Filter frequency.");
  EXPECT_EQ(text(0, 9999), text(0)) << "a parameter says more than a tag";
  // Here the tag gets its say although a parameter is given, unlike in the line before.
  EXPECT_EQ(text(BlockParamIndex(0, BlockParam::kFilterStyle), 9999),
            "Resize Handle: Drag to resize the window.");
  EXPECT_EQ(text(-1, -1), "");
}

TEST(Hints, NoBubbleCoversTheButtonThatEndsHelp) {
  OpenVelmora open;
  open.Window().Advance(0.1);
  const IControl& help = *open.Graphics().GetControlWithTag(Tag::kHelp);
  open.Window().Click(help);
  open.Window().Advance(0.1);
  int bubbles = 0;
  for (float x = help.GetRECT().L - 300; x < 1740; x += 40) {
    Hints(open).MoveRing(x, help.GetRECT().B + 90);
    open.Window().Advance(1);
    bubbles += !Hints(open).ShownText().empty();
    EXPECT_FALSE(Hints(open).BubbleBox().Intersects(help.GetRECT())) << x;
  }
  // The check in the loop would pass if no bubble ever came, so a few have to be there.
  EXPECT_GT(bubbles, 5);
}

}  // namespace
}  // namespace editor
