/*
 * Builds the effect's header, fits it to the window's width and keeps its state current. Build()
 * attaches the controls and notes each one's box in a wide window; Place() derives the present
 * boxes from those notes, hiding what has no room. Build() has to come first, because Place() and
 * OnIdle() use the pointers it sets. The lamp and the layer knobs ask the plug-in for its state
 * instead of being told.
 */
#include "effect/editor/header.h"

#include "blocks/layout/colors.h"
#include "controls/button.h"
#include "controls/cards/about_card.h"
#include "controls/cards/logo.h"
#include "controls/header_tags.h"
#include "controls/knob.h"
#include "controls/links/source_controls.h"
#include "controls/macro_label.h"
#include "controls/news/update_button.h"
#include "controls/panel.h"
#include "controls/preset_button.h"
#include "controls/preset_display.h"
#include "effect/editor/product_page.h"
#include "instrument/links/palette.h"

namespace velmora_fx {
namespace {

using blocks::Header;

// The arrows are 20 wide, so they end flush with the right edge of the preset well.
constexpr float kPreset = Header::kPreset, kArrows = kPreset + Header::kPresetWidth - 20;

// Lit while any pedal is in use.
class ChainLamp final : public Control {
 public:
  ChainLamp(Host& host, const IRECT& box, const VelmoraFX& plugin) : Control(host, box), mPlugin(plugin) {
    // It only shows a state, so it takes no clicks.
    SetIgnoreMouse(true);
  }
  // The question whether to repaint doubles as the moment to notice a new edition, so the rows are
  // fetched only when something has changed.
  bool IsDirty() override {
    if (mEdition != mPlugin.Edition()) {
      mEdition = mPlugin.Edition();
      Update(mIsLit, !mPlugin.GetRows().empty());
    }
    return Control::IsDirty();
  }
  void Paint(IGraphics& g, const IRECT& box) override {
    g.FillRoundRect(mIsLit ? IColor{255, 50, 200, 50} : look::kFaceQuiet, box, 3);
    g.DrawText({14, mIsLit ? COLOR_BLACK : COLOR_WHITE, kBoldFont}, "FX", box);
  }

 private:
  const VelmoraFX& mPlugin;
  uint32_t mEdition = ~0u;
  bool mIsLit = false;
};

// The two arrows, each 20 high, stand on one another from 13 to 53, the full height of the well
// that Build() draws behind them.
constexpr std::pair<PresetAction, IRECT> kPresetButtons[] = {
    {PresetAction::kPrevious, IRECT::Sized(kArrows, 13, 20, 20)},
    {PresetAction::kNext, IRECT::Sized(kArrows, 33, 20, 20)},
    {PresetAction::kSave, Header::Cell(0, 58)},
    {PresetAction::kSaveAs, Header::Cell(1, 58)},
    {PresetAction::kRename, Header::Cell(2, 58)},
    {PresetAction::kLoad, Header::Cell(3, 58)},
    {PresetAction::kDelete, Header::Cell(4, 58)},
    {PresetAction::kDefault, Header::Cell(5, 58)},
};

}  // namespace

// The controls keep using the services after this returns, so what the references name has to
// outlive them.
void EffectHeader::Build(IGraphics& g, const Services& s) {
  mPlugin = &s.plugin;
  // The box is noted as built, for a wide window. Place() starts from it each time, so repeated
  // resizing does not add up.
  const auto add = [&](IControl* control, int tag = -1) {
    mParts.push_back({control, control->GetRECT()});
    g.AttachControl(control, tag);
  };
  const auto line = [&](float x) { add(new PanelControl(s.host, {x, 12, x + 1, 118}, look::kFrame)); };
  const auto knob = [&](int param, const char* caption, float x, IColor color) {
    add(new ModulatableKnob(s.host,
                            IRECT::Sized(x, Header::kTop, ModulatableKnob::kWidth, ModulatableKnob::kHeight),
                            param, caption, color));
    return mParts.back().control;
  };

  // Attached first, so that it lies beneath the rest. The ground and the edge get their boxes in
  // Place() and stay out of mParts, because they span the window instead of moving with the
  // layout.
  mGround = g.AttachControl(new PanelControl(s.host, {}, look::kPanel));
  mEdge = g.AttachControl(new PanelControl(s.host, {}, look::kFrame));
  knob(GlobalParam::kMasterVolume, "M.Vol", 20, blocks::kOrange);
  // Braces evaluate from left to right, so the cutoff knob is attached before the resonance knob.
  mLayersOnly = {knob(GlobalParam::kMasterCutoff, "M.Cut", 122.5f, blocks::kBlue),
                 knob(GlobalParam::kMasterResonance, "M.Res", 225, blocks::kBlue)};
  line(335.5f);
  for (int m = 0; m < kLinkMacros; ++m) {
    auto* macro = new ModulatableKnob(s.host, Header::Macro(m, ModulatableKnob::kHeight),
                                      GlobalParam::kMacro + m, "", UIConstants::kMacroColors[m]);
    // The link button sits beside the value, and the knob leaves as much room as that button is
    // wide.
    macro->KeepRoomBesideValue(Header::MacroLink(m).W());
    add(macro, HeaderTag::kMacro + m);
    add(new MacroLinkButton(s.host, Header::MacroLink(m), m), HeaderTag::kMacroLink + m);
    add(new MacroLabelControl(s.host, s.macros, Header::MacroName(m), m), HeaderTag::kMacroName + m);
  }
  line(Header::kPresetLine);
  add(new WellControl(s.host, {kPreset, 13, kPreset + Header::kPresetWidth, 53}));
  // The well is shared from left to right: the display ends at kArrows - 42, the lamp runs from
  // kArrows - 38 to kArrows - 6, and the arrows begin at kArrows.
  add(new PresetDisplay(s.host, s.presets, {kPreset + 2, 15, kArrows - 42, 51}), HeaderTag::kPreset);
  add(new ChainLamp(s.host, {kArrows - 38, 20, kArrows - 6, 46}, s.plugin));
  for (const auto& [action, box] : kPresetButtons) add(new PresetButton(s.host, s.presets, box, action));
  // The card stack itself is captured, not s, since these functions run long after Build() has
  // returned.
  const auto macros = [&cards = s.cards] { return CardFace(cards, CardId::kMacros, {"MACROS"}); };
  add((new ActionButton(s.host, Header::Cell(0, 93), macros,
                        [&cards = s.cards](const IMouseMod&) { cards.Toggle(CardId::kMacros); }))
          ->LeadTo([](int param) { return MacroOfParam(param) >= 0; }),
      HeaderTag::kMacrosCard);
  // Kept apart because Place() shows this button under a condition of its own.
  mMacros = mParts.back().control;
  add(new ActionButton(
          s.host, Header::Cell(4, 93),
          [&cards = s.cards] { return CardFace(cards, CardId::kNews, {"NEWS"}); },
          [&cards = s.cards](const IMouseMod&) { cards.Toggle(CardId::kNews); }),
      HeaderTag::kNews);
  // With an empty page address a click does nothing.
  add(new UpdateButton(s.host, s.news, Header::Cell(5, 93), [&g] {
    if (*ProductPage()) ShowPage(g, ProductPage());
  }));
  const auto about = [&cards = s.cards] { cards.Open(CardId::kAbout); };
  // Not among mParts, since the layout has a rule of its own for the logo.
  mLogo = g.AttachControl(new SynthLogoControl(s.host, Header::Logo(), about, "FX Only"), HeaderTag::kLogo);
}

void EffectHeader::Place(float windowWidth) {
  const Header header(windowWidth);
  const auto place = [](IControl& control, const Header::Place& its) {
    control.Place(its.box);
    // Equal values mean that the control is in the wrong state: hidden though it should show, or
    // the reverse. Hide() is called only then.
    if (control.IsHidden() == its.shown) control.Hide(!its.shown);
  };
  mGround->Place({0, 0, windowWidth, Header::kHeight});
  mEdge->Place({0, Header::kHeight - 1, windowWidth, Header::kHeight});
  // The last macro stands for the whole row. This has to be known before the loop, which uses it
  // for the macros' button.
  mHidesMacros = !header.Of(Header::Macro(kLinkMacros - 1, ModulatableKnob::kHeight)).shown;
  for (const Part& part : mParts) {
    Header::Place its = header.Of(part.box);
    // Only the button for the macros' card is affected: in a wide window it is hidden, as the
    // macros are all in the header, and in a narrow one it follows the layout like the others.
    its.shown &= part.control != mMacros || mHidesMacros;
    place(*part.control, its);
  }
  place(*mLogo, header.OfLogo());
}

void EffectHeader::OnIdle() {
  // These knobs are usable only while the plug-in plays layers. Comparing first means that
  // SetDisabled() is called on a change and not at each idle moment.
  for (IControl* knob : mLayersOnly)
    if (knob->IsDisabled() == mPlugin->PlaysLayers()) knob->SetDisabled(!mPlugin->PlaysLayers());
}

}  // namespace velmora_fx
