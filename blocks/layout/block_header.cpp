/*
 * Describes the head of a block, with its name, small buttons, meter and switches, and in a second
 * table the route lines and gain faders that lie further up. Small builders wrap the control types
 * and store in the row's option what their lambdas can't capture. The page switches keep no record
 * of the page in view: they ask the block services for it and tell them to show another.
 */
#include "blocks/blend/blend_menu.h"
#include "blocks/blend/gain_fader.h"
#include "blocks/layout/colors.h"
#include "blocks/layout/tables.h"
#include "blocks/layout/tags.h"
#include "blocks/parts/header_buttons.h"
#include "blocks/parts/level_meter.h"
#include "blocks/parts/send_menu.h"
#include "blocks/routes/route_lines.h"
#include "blocks/services/services.h"
#include "controls/toggle.h"
#include "instrument/numbers/block_params.h"

namespace blocks {
namespace {

// Shows a page in place of the oscillator's, and switches on what the page is for. The lamp tells whether
// that is on.
class PageSwitch final : public ToggleControl {
 public:
  // The control's own value gets -1 as its parameter, because the page in view is no parameter;
  // m.param goes to the lamp instead. Both states have the same caption.
  PageSwitch(const Making& m, Page page)
      : ToggleControl(m.services.host, m.box, -1, {m.row.caption, m.row.caption}),
        mBlocks(m.services.blocks),
        mBlock(m.block),
        mPage(page) {
    SetLampParam(m.param);
    // Pressing it on also turns on the parameter behind the lamp, value 1, unless it is on
    // already. Pressing it off only leads back to the oscillator's page; the parameter stays on
    // when its page is closed.
    SetPress([this](bool on) {
      if (on && GetValue(1) < 0.5) SetValueFromUserInput(1, 1);
      mBlocks.ShowPage(mBlock, on ? mPage : Page::kOscillator);
    });
  }
  // Another switch can change the page too, so the state is fetched from the services here, before
  // the base class answers, and a change can count in the same call. Comparing first keeps an
  // unchanged page from setting the value again.
  bool IsDirty() override {
    const double shown = mBlocks.ShownPage(mBlock) == mPage ? 1 : 0;
    if (shown != GetValue()) SetValueFromDelegate(shown);
    return ToggleControl::IsDirty();
  }
  // To its page, and from there back to the oscillator's.
  IRECT LeadsTo(int param) const override {
    const ParamPlace place = mHost.Params().PlaceOf(param);
    if (place.block != mBlock) return {};
    const Page page = PageOf(place.param);
    // While the FX page is open, its switch leads to the oscillator's parameters as well as to
    // those of the effects; while it is closed, only to the latter. An empty box stands for no
    // way.
    const bool leadsBack = mBlocks.ShownPage(mBlock) == mPage && page == Page::kOscillator;
    return page == mPage || leadsBack ? mRECT : IRECT{};
  }

 private:
  // Not owned: the services must outlive the control, which asks them in IsDirty and LeadsTo.
  BlockServices& mBlocks;
  int mBlock;
  Page mPage;
};

// The page goes through the option as an int and is cast back when the control is made. The face
// is given without the lamp; the box adds kLamp on the right.
Row Switch(int param, const char* caption, Page page, const IRECT& face) {
  const Row row{
      [](const Making& m) -> IControl* { return new PageSwitch(m, static_cast<Page>(m.row.option)); },
      {face.L, face.T, face.R + ToggleControl::kLamp, face.B},
      param,
      caption};
  return row.Option(static_cast<int>(page));
}

Row OnSwitch(const IRECT& face) {
  return {[](const Making& m) -> IControl* {
            return new ToggleControl(m.services.host, m.box, m.param, {"Off", "On"});
          },
          {face.L, face.T, face.R + ToggleControl::kLamp, face.B},
          BlockParam::kOscOn};
}

Row Solo(float x, float y) {
  return {[](const Making& m) -> IControl* { return new SoloButton(m.services.host, m.box, m.param); },
          IRECT::Sized(x, y, 18, 18), BlockParam::kSolo};
}

Row Record(float x, float y) {
  return {[](const Making& m) -> IControl* {
            return new ParamRecordButton(m.services.host, m.services.blocks, m.box, m.block);
          },
          IRECT::Sized(x, y, 18, 18)};
}

Row Meter(const IRECT& box) {
  return {[](const Making& m) -> IControl* {
            return new LevelMeterControl(m.services.host, m.services.blocks, m.box, m.block);
          },
          box};
}

// Numbered as in kModulations.
constexpr IRECT kModulationFaces[] = {
    {160, 181, 212, 207}, {232, 181, 284, 207}, {304, 181, 356, 207}, {105, 181, 157, 207}};

// The same number picks the face and the entry of kModulations, so both arrays must keep one
// order: number 0 has its face at 160 to 212 and its parameter in kModulations[0].on.
Row Modulates(int which) {
  const IRECT& face = kModulationFaces[which];
  const Row row{[](const Making& m) -> IControl* {
                  return new ModulationSwitch(m.services.host, m.services.blocks, m.box, m.block,
                                              kModulations[m.row.option], m.row.caption);
                },
                {face.L, face.T, face.R + ToggleControl::kLamp, face.B},
                kModulations[which].on,
                kModulations[which].name};
  return row.Option(which);
}

// Takes the last face, 105 to 157, for which the table has no Modulates row; the fader of number 3
// hangs below this button.
Row Blend() {
  return {[](const Making& m) -> IControl* {
            return new BlendModeButton(m.services.host, m.services.blocks, m.box, m.block);
          },
          kModulationFaces[3]};
}

// The box follows from the face, so a face that moves takes its fader along.
Row Fader(int which) {
  const Row row{[](const Making& m) -> IControl* {
                  return new ModulatorGainFader(m.services.host, m.box, m.block, kModulations[m.row.option]);
                },
                ModulatorGainFader::BoxBelow(kModulationFaces[which])};
  return row.Option(which);
}

Row Routes() {
  return {[](const Making& m) -> IControl* {
            return new RouteLines(m.services.host, m.services.blocks, m.box, m.block);
          },
          RouteLines::kBox};
}

Row SendMenu(const IRECT& box) {
  return {[](const Making& m) -> IControl* {
            return new MultiTargetMenuControl(m.services, m.box, m.block, m.param);
          },
          box, BlockParam::kSendTo};
}

}  // namespace

std::span<const Row> BlockHeaderRows() {
  using P = BlockParam;
  using T = BlockTag;
  static const Row kRows[] = {
      Ground({0, 150, 520, 677}),
      HeaderGround({0, 150, 520, 210}),
      Title("OSC{}", {5, 155, 45, 176}),
      Copy(CopiedSection::kOscillator, 50, 157).Tagged(T::kCopyOscillator),
      Solo(71, 157).Tagged(T::kSolo),
      Copy(CopiedSection::kBlock, 92, 157).Tagged(T::kCopyBlock).Extra(),
      Record(113, 157).Tagged(T::kRecordKnobs).Extra(),
      Meter({136, 157, 298, 175}).Tagged(T::kMeter),
      Toggle(P::kKeyTracking, "KT", {304, 153, 356, 179}),
      Toggle(P::kSplitOn, "SPLIT", {376, 153, 428, 179}),
      OnSwitch({448, 153, 500, 179}),
      Text("SEND:", {6, 181, 49, 207}, 14, COLOR_WHITE),
      SendMenu({50, 181, 102, 207}).Tagged(T::kSendMenu),
      Blend(),
      Modulates(0),
      Modulates(1),
      Modulates(2),
      Switch(P::kVocoder, "VOC", Page::kVocoder, {376, 181, 428, 207}).Tagged(T::kVocoder),
      Switch(P::kFXOn, "FX", Page::kEffects, {448, 181, 500, 207}).Tagged(T::kEffects),
  };
  return kRows;
}

// They hang over the knobs below, and over their veil.
std::span<const Row> BlockFaderRows() {
  // The lines come first, so that the faders lie over them.
  static const Row kRows[] = {Routes(), Fader(0).Extra(), Fader(1).Extra(), Fader(2).Extra(),
                              Fader(3).Extra()};
  return kRows;
}

}  // namespace blocks
