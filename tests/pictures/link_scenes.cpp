/*
 * Brings the instrument and its window into states that show links, for pictures. A scene sets
 * links and values on the instrument itself, then reads from the graphics where controls lie and
 * moves or clicks the simulated hand there. Several scenes build on others: LinkEverything also
 * serves ScrollToLinks and, through it, RestOnDepth, so a change to one alters several pictures.
 * Whoever draws a scene lets its rest pass after the function returns, then takes the picture, so
 * what the hand holds or points at must still be so at the end.
 */
#include "blocks/canvas/scroll_control.h"
#include "controls/control.h"
#include "controls/knob.h"
#include "editor/services/tags.h"
#include "instrument/core/state/sample_desk.h"
#include "instrument/numbers/param_ids.h"
#include "instrument/synth/arpeggiator/arp_settings.h"
#include "scenes.h"

using namespace iplug;
using namespace iplug::igraphics;

namespace {

// A macro is pulled onto a knob, while it moves others already.
void PullLink(Velmora& velmora, HeadlessWindow& window) {
  using P = BlockParam;
  // Half of the full depth on four knobs of block 0; two more follow on other blocks, so the macro
  // has six links before the pull begins.
  for (const int param : {P::kPan, P::kDetune, P::kVocLow, P::kAttack})
    velmora.SetLink(LinkSource::Macro(0), BlockParamIndex(0, param), 0.5);
  velmora.SetLink(LinkSource::Macro(0), BlockParamIndex(6, P::kCutoff), 0.5);
  velmora.SetLink(LinkSource::Macro(0), BlockParamIndex(1, P::Lfo(2, P::kLfoGain)), 0.5);
  const IControl& handle = *velmora.Graphics()->GetControlWithTag(editor::Tag::kMacroLink);
  const IRECT cutoff = ShownControl(*velmora.Graphics(), BlockParamIndex(0, P::kCutoff)).GetRECT();
  window.Press(handle.GetRECT().MidX(), handle.GetRECT().MidY());
  // There is no release: the picture shows the link still in the hand.
  window.MoveTo(cutoff.MidX() + 10, cutoff.T + 60);
}

// What the Mod Wheel moves: 25 knobs.
void ShowLinks(Velmora& velmora, HeadlessWindow& window) {
  using P = BlockParam;
  const int params[] = {P::kTune,   P::kPan,       P::kVolume,         P::kWidth,
                        P::kCutoff, P::kResonance, P::kFilterEnvAmount};
  // Seven knobs a block: three full blocks make 21, and the first four knobs of the next one make
  // 25.
  int left = 25;
  for (int block = 0; block < kNumBlocks; ++block) {
    for (const int param : params) {
      if (left-- > 0)
        velmora.SetLink(LinkSource::Performance(LinkSource::kModWheel), BlockParamIndex(block, param), 0.5);
    }
  }
  const IRECT pill = velmora.Graphics()->GetControlWithTag(editor::Tag::kModWheelLink)->GetRECT();
  // The hand only rests there; nothing is pressed.
  window.MoveTo(pill.MidX(), pill.MidY());
}

// A knob with eight links, whose strip is open, beside others that are closed.
void ShowDepths(Velmora& velmora, HeadlessWindow& window) {
  using P = BlockParam;
  const int cutoff = BlockParamIndex(0, P::kCutoff);
  // Four rounds with two links each give the cutoff its eight. The LFO depths run from -0.6 to
  // 0.6, the others from 0.9 down to -0.6, so both signs are seen.
  for (int i = 0; i < 4; ++i) {
    velmora.SetLink(LinkSource::Lfo(0, i), cutoff, 0.4 * i - 0.6);
    velmora.SetLink(LinkSource::Performance(i), cutoff, 0.9 - 0.5 * i);
    velmora.SetLink(LinkSource::Macro(i), BlockParamIndex(0, P::kDecay + i), 0.4);
    // Macros 0 to 3 move macros 4 to 7, so none moves itself. Each of these targets gets a second
    // link from an LFO.
    velmora.SetLink(LinkSource::Macro(i), GlobalParam::kMacro + 4 + i, 0.4);
    velmora.SetLink(LinkSource::Lfo(2, i), GlobalParam::kMacro + 4 + i, 0.4);
  }
  velmora.SetLink(LinkSource::Macro(0), BlockParamIndex(0, P::kStepTrigger), 0.5);
  window.Advance(0.1);
  const IRECT dial = ShownControl(*velmora.Graphics(), cutoff).GetRECT();
  // The place of a knob's depth, as in RestOnDepth, but for a knob that isn't zoomed.
  window.MoveTo(dial.MidX() + 44, dial.T + 69);
}

// An open strip where the preset begins. Narrow windows have no room for the macros.
void ShowMacroDepths(Velmora& velmora, HeadlessWindow& window) {
  constexpr int kMacro = GlobalParam::kMacro + 7;
  for (int i = 0; i < 8; ++i) {
    // Four LFOs of four different blocks, then performance sources 4 to 7. The depths go from -0.7
    // to 0.7 in steps of 0.2 and so never meet 0.
    const LinkSource source = i < 4 ? LinkSource::Lfo(i, i) : LinkSource::Performance(i);
    velmora.SetLink(source, kMacro, 0.2 * i - 0.7);
  }
  window.Advance(0.1);
  IGraphics& g = *velmora.Graphics();
  // Searches by hand because the macro may not be shown at all; then the pointer stays where it
  // was.
  for (int i = 0; i < g.NControls(); ++i) {
    const IControl& control = *g.GetControl(i);
    if (control.GetParamIdx() == kMacro && !control.IsHidden())
      window.MoveTo(control.GetRECT().MidX() + 44, control.GetRECT().T + 69);
  }
}

// Pedals that links move, on the board.
void LinkPedals(Velmora& velmora, HeadlessWindow& window) {
  for (int i = 0; i < 5; ++i) {
    // The division drops the rest: macros 0 to 2 share 2215, and 3 and 4 share 2216. The LFOs
    // below get a target each.
    velmora.SetLink(LinkSource::Macro(i), 2215 + i / 3, 0.4);
    velmora.SetLink(LinkSource::Lfo(i, 0), 2250 + i, 0.4);
  }
  window.Click(*velmora.Graphics()->GetControlWithTag(editor::Tag::kEffects));
  window.Advance(1);
  const IRECT handle = velmora.Graphics()->GetControlWithTag(editor::Tag::kMacroLink)->GetRECT();
  window.MoveTo(handle.MidX(), handle.MidY());
}

// Links to all that is no knob: a gain fader, a blend button, the steps, a marker.
void LinkOthers(Velmora& velmora, HeadlessWindow& window) {
  using P = BlockParam;
  // Two links with opposite signs on block 0, and a single one on block 1 for comparison.
  for (const int param : {P::kAMGain, P::kBlend, P::kStepTrigger, P::kPhase}) {
    velmora.SetLink(LinkSource::Macro(2), BlockParamIndex(0, param), 0.6);
    velmora.SetLink(LinkSource::Lfo(0, 1), BlockParamIndex(0, param), -0.4);
    velmora.SetLink(LinkSource::Performance(LinkSource::kModWheel), BlockParamIndex(1, param), -0.4);
  }
}
void LinkFader(Velmora& velmora, HeadlessWindow& window) {
  LinkOthers(velmora, window);
  window.Advance(0.1);
  const IRECT am = ShownControl(*velmora.Graphics(), BlockParamIndex(0, BlockParam::kAM)).GetRECT();
  // The hand goes there in stages, with time for the window to react between them. It halts on the
  // button, then 60 below its middle, and ends 67 right of its left edge and 78 below its bottom.
  window.MoveTo(am.L + 26, am.MidY());
  window.Advance(0.5);
  window.MoveTo(am.L + 26, am.MidY() + 60);
  window.Advance(0.1);
  window.MoveTo(am.L + 26 + 26 + 15, am.B + 78);
}
void LinkMarker(Velmora& velmora, HeadlessWindow& window) {
  LinkOthers(velmora, window);
  window.Advance(0.1);
  IGraphics& g = *velmora.Graphics();
  for (int i = 0; i < g.NControls(); ++i) {
    // As() gives null for controls of another kind, which are passed over like hidden ones.
    auto* control = g.GetControl(i)->As<controls::Control>();
    if (!control || control->IsHidden() || !control->IsWaveformMarker()) continue;
    const IRECT handle = control->LinkPlace();
    // A marker may not answer at its own handle. Only one that does can take the clicks.
    if (!control->IsHit(handle.MidX(), handle.MidY())) continue;
    // No time passes on the window's clock between the two, as in a double click. The first marker
    // that is found ends the search.
    for (int press = 0; press < 2; ++press) window.Click(handle.MidX(), handle.MidY());
    return;
  }
}

// One knob that everything moves, beside others with fewer links.
void LinkEverything(Velmora& velmora, HeadlessWindow&) {
  using P = BlockParam;
  const int cutoff = BlockParamIndex(0, P::kCutoff);
  Set(velmora, cutoff, 800);
  // The cutoff gets one link from each performance source and each macro, then four from LFOs and
  // four from the arpeggiator, in depths that differ.
  for (int i = 0; i < kLinkPerfSources; ++i)
    velmora.SetLink(LinkSource::Performance(i), cutoff, 0.1 + 0.05 * i);
  for (int i = 0; i < kLinkMacros; ++i) velmora.SetLink(LinkSource::Macro(i), cutoff, 0.2);
  for (int i = 0; i < 4; ++i) {
    velmora.SetLink(LinkSource::Lfo(0, i), cutoff, 0.1 + 0.1 * i);
    velmora.SetLink(LinkSource::Arp(0, i), cutoff, 0.5 - 0.1 * i);
    velmora.SetLink(LinkSource::Macro(i), BlockParamIndex(0, P::kFilterType), 0.1 + 0.1 * i);
    velmora.SetLink(LinkSource::Lfo(0, i), BlockParamIndex(0, P::kResonance), 0.3);
  }
  for (int i = 0; i < 8; ++i) {
    velmora.SetLink(LinkSource::Performance(i), BlockParamIndex(0, P::kFilterType), 0.3);
    // The macros stand at 0.1 to 0.8. At 0 they would have nothing to pass on.
    Set(velmora, GlobalParam::kMacro + i, 0.1 * (i + 1));
  }
  // The key isn't released, so the note is still held when the picture is taken.
  velmora.SendMidiMsgFromUI(IMidiMsg::NoteOn(48, 100));
  Sound(velmora, 0.6);
}

// The same where little room is left: both strips are open, and the filter is scrolled to. The hand rests on
// a knob's depth.
void ScrollToLinks(Velmora& velmora, HeadlessWindow& window) {
  LinkEverything(velmora, window);
  OpenStrips(velmora, window);
  window.Advance(0.5);
  auto& canvas = FindControl<blocks::PluginScrollControl>(*velmora.Graphics());
  canvas.NavigateAndFocusSection(1);
  // The canvas needs time to come to rest; boxes read earlier would be those of a page in motion.
  window.Advance(3);
  // A single row of knobs is higher than what is left of the smallest windows: to its dials and values.
  const IRECT knob = ShownControl(*velmora.Graphics(), BlockParamIndex(0, BlockParam::kCutoff)).GetRECT();
  // A knob that ends at 700 over a pane that ends at 640 needs 60 more. One that fits leaves the
  // page as it is.
  if (const float hidden = knob.B - canvas.View().Pane().B; hidden > 0) canvas.ScrollBy(0, hidden);
  window.Advance(3);
}
void RestOnDepth(Velmora& velmora, HeadlessWindow& window) {
  ScrollToLinks(velmora, window);
  const IRECT knob = ShownControl(*velmora.Graphics(), BlockParamIndex(0, BlockParam::kCutoff)).GetRECT();
  // The knob may be drawn larger or smaller than its nominal height, and the offsets go with it:
  // at half size, 44 and 69 become 22 and 34.5.
  const float zoom = knob.H() / controls::ModulatableKnob::kHeight;
  window.MoveTo(knob.MidX() + 44 * zoom, knob.T + 69 * zoom);
}

// A short loop whose places are all moved by links, and steps that three sources move.
void LinkLoop(Velmora& velmora, HeadlessWindow&) {
  using P = BlockParam;
  PlayLoop(velmora, 0, 0.45, 0.52);
  const int marks[] = {P::kSampleLoopStart, P::kSampleLoopEnd, P::kSampleLoopShift, P::kPhase};
  for (int i = 0; i < 4; ++i) {
    // Each mark has an LFO and a macro of its own. The loop's end also gets the velocity below,
    // which makes three sources.
    velmora.SetLink(LinkSource::Lfo(0, i), BlockParamIndex(0, marks[i]), 0.5);
    velmora.SetLink(LinkSource::Macro(i), BlockParamIndex(0, marks[i]), 0.15);
    Set(velmora, GlobalParam::kMacro + i, 0.6);
  }
  velmora.SetLink(LinkSource::Performance(LinkSource::kVelocity), BlockParamIndex(0, marks[1]), -0.2);
  // Played last, so that the loop, the links and the macros are set when the note begins.
  velmora.SendMidiMsgFromUI(IMidiMsg::NoteOn(60, 100));
  Sound(velmora, 0.4);
}
// One place that a single source moves, and two that lie far apart.
void LinkPhase(Velmora& velmora, HeadlessWindow&) {
  using P = BlockParam;
  Set(velmora, BlockParamIndex(0, P::kPhase), 120);
  velmora.SetLink(LinkSource::Lfo(0, 1), BlockParamIndex(0, P::kPhase), 0.4);
  // The second block is switched on before its loop is set up, and the one note below plays both
  // blocks.
  Set(velmora, BlockParamIndex(1, P::kOscOn), 1);
  PlayLoop(velmora, 1, 0.2, 0.85);
  velmora.SetLink(LinkSource::Lfo(1, 0), BlockParamIndex(1, P::kSampleLoopStart), 0.2);
  velmora.SetLink(LinkSource::Macro(4), BlockParamIndex(1, P::kSampleLoopEnd), -0.3);
  Set(velmora, GlobalParam::kMacro + 4, 0.5);
  velmora.SendMidiMsgFromUI(IMidiMsg::NoteOn(60, 100));
  Sound(velmora, 0.4);
}
void LinkSteps(Velmora& velmora, HeadlessWindow& window) {
  using P = BlockParam;
  Set(velmora, BlockParamIndex(0, P::kArpOn), 1);
  // Pitches climb 0, 1, 2, 3, 4 and begin again, so neighbouring steps differ.
  for (int step = 0; step < 16; ++step) Set(velmora, BlockParamIndex(0, P::kArpPitch + step), step % 5);
  const int trigger = BlockParamIndex(0, P::kStepTrigger);
  velmora.SetLink(LinkSource::Lfo(0, 0), trigger, 0.8);
  velmora.SetLink(LinkSource::Macro(2), trigger, 0.4);
  velmora.SetLink(LinkSource::Performance(LinkSource::kModWheel), trigger, -0.3);
  // The macro has to stand above 0 for its link to move the trigger.
  Set(velmora, GlobalParam::kMacro + 2, 0.7);
  // Runs the page far down, towards the steps. The two seconds at the end let it settle.
  window.Wheel(300, 500, -1000);
  velmora.SendMidiMsgFromUI(IMidiMsg::NoteOn(60, 100));
  Sound(velmora, 0.4);
  window.Advance(2);
}
// Here the sources say which of eight steps plays.
void PickSteps(Velmora& velmora, HeadlessWindow& window) {
  // Type and number of steps come first, as LinkSteps plays its note at once.
  Set(velmora, BlockParamIndex(0, BlockParam::kArpType), ArpSettings::kUnlocked);
  Set(velmora, BlockParamIndex(0, BlockParam::kArpSteps), 8);
  LinkSteps(velmora, window);
}

// The list of all links, full or empty.
void OpenMatrix(Velmora& velmora, HeadlessWindow& window) {
  window.Click(*velmora.Graphics()->GetControlWithTag(editor::Tag::kLinkMatrix));
}
void ShowMatrix(Velmora& velmora, HeadlessWindow& window) {
  ShowDepths(velmora, window);
  // Sources repeat after 7 and blocks after 8, so no pair of source and target comes twice in 20
  // rounds; a repeat would overwrite a link instead of adding one. The depths fall from 1 to -0.9.
  for (int i = 0; i < 20; ++i) {
    velmora.SetLink(LinkSource::Performance(i % 7), BlockParamIndex(i % 8, BlockParam::kTune + i % 4),
                    1 - 0.1 * i);
  }
  velmora.SetLink(LinkSource::Lfo(2, 0), 2214, 0.6);
  OpenMatrix(velmora, window);
}

}  // namespace

std::span<const Scene> LinkScenes() {
  // Static, because the span that is returned only points to the table. The names become part of
  // the pictures' file names.
  static constexpr Scene kScenes[] = {{"link", PullLink},
                                      {"links", ShowLinks},
                                      {"depths", ShowDepths},
                                      {"macro_depths", ShowMacroDepths},
                                      {"link_pedals", LinkPedals},
                                      {"link_fader", LinkFader},
                                      {"link_marker", LinkMarker},
                                      {"no_links", OpenMatrix},
                                      {"matrix", ShowMatrix},
                                      {"many_links", LinkEverything},
                                      {"linked_loop", LinkLoop},
                                      {"linked_steps", LinkSteps},
                                      {"picked_steps", PickSteps},
                                      {"linked_phase", LinkPhase},
                                      {"scrolled_links", ScrollToLinks},
                                      {"scrolled_depth", RestOnDepth}};
  return kScenes;
}
