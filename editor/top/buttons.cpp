/*
 * Describes the top panel's buttons in one table and makes a row for each on request. An entry
 * pairs a function that gives the face with either a press function or a card to toggle. Button
 * puts the enum's value into the row as its option; when the control is made, that option finds
 * the entry, whose functions then read and change the state held by the services.
 */
#include "editor/top/buttons.h"

#include "controls/button.h"
#include "controls/icons.h"
#include "editor/services.h"
#include "instrument/effects/slots.h"
#include "instrument/links/link_model.h"

namespace editor {
namespace {

constexpr FrameLooks kAlarm{kFrame.still, {{240, 140, 50, 40}, {255, 255, 120, 80}, COLOR_WHITE}};
constexpr FrameLooks kLatched{{{255, 225, 165, 55}, {255, 255, 235, 150}, {255, 20, 20, 20}, 1.5f},
                              {{255, 240, 180, 70}, {255, 255, 235, 150}, {255, 20, 20, 20}, 1.5f}};

// In the full panel words have room, and need no icon.
DrawIcon InBar(const Services& s, DrawIcon icon) {
  return s.window.ShownTopPanel() == TopPanel::kFull ? nullptr : icon;
}

ButtonFace ModeFace(const Services& s) {
  constexpr ButtonFace kFaces[] = {{.icon = DrawUpArrow},
                                   {.icon = DrawTwoUpArrows, .looks = kFrameOn},
                                   {.icon = DrawDownArrow, .looks = kFrameOn}};
  // The mode is the index, so the faces must stand in the order of TopPanel's values, with one for
  // each.
  return kFaces[static_cast<int>(s.window.ShownTopPanel())];
}
void StepMode(const Services& s, const IMouseMod& mod) {
  const int mode = static_cast<int>(s.window.ShownTopPanel());
  // Two steps forward in a ring of three are one step back: from 0 the right button gives (0 + 2)
  // % 3 = 2.
  const auto next = static_cast<TopPanel>((mode + (mod.R ? 2 : 1)) % 3);
  if (next == TopPanel::kFull) s.cards.Close(CardId::kMacros);  // they are there again
  s.window.ShowTopPanel(next);
}

ButtonFace HideKeysFace(const Services& s) {
  const DrawIcon icon = InBar(s, DrawKeys);
  return s.window.IsBottomCollapsed() ? ButtonFace{"SHOW KEY", "SHOW", icon, kFrameOn}
                                      : ButtonFace{"HIDE KEY", "HIDE", icon};
}

// The effects are bypassed, or their board is open, or something of them is heard.
ButtonFace EffectsFace(const Services& s) {
  constexpr FrameLooks kBypassed{{{220, 140, 35, 35}, {255, 200, 60, 60}, COLOR_WHITE, 1.5f},
                                 {{255, 180, 45, 45}, {255, 255, 100, 100}, COLOR_WHITE, 1.5f}};
  constexpr FrameLooks kHeard{{{220, 25, 110, 45}, {255, 50, 180, 90}, COLOR_WHITE, 1.5f},
                              {{255, 35, 150, 60}, {255, 80, 230, 120}, COLOR_WHITE, 1.5f}};
  // Bypass is asked first, so it shows even while the board is open; an open board in turn hides
  // whether effects are heard.
  if (s.effects.AreBypassed()) return {.label = "BP", .looks = kBypassed};
  if (s.cards.IsOpen(CardId::kPedals)) return {.label = "FX", .looks = kFrameOn};
  return {.label = "FX", .looks = s.effects.AreHeard() ? kHeard : kFrame};
}
void PressEffects(const Services& s, const IMouseMod& mod) {
  // While the effects are bypassed, a plain press only brings them back, and it takes another one
  // to open the board. A press that reaches all blocks switches the bypass either way.
  if (s.host.ReachesAllBlocks(mod) || s.effects.AreBypassed())
    return s.effects.Bypass(!s.effects.AreBypassed());
  s.cards.Toggle(CardId::kPedals);
}

// An entry without `press` needs a card, as Button then toggles that card and lets CardFace shape
// the face.
struct Kind {
  ButtonFace (*face)(const Services& s);
  void (*press)(const Services& s, const IMouseMod& mod) = nullptr;
  CardId card = CardId::kNone;         // without `press`: it opens this one
  bool (*holds)(int param) = nullptr;  // the knobs that are found there
};

// In the order of TopButton.
constexpr Kind kKinds[] = {
    {ModeFace, StepMode},
    {[](const Services& s) {
       return ButtonFace{.label = "ALT", .looks = s.host.altLatched ? kLatched : kFrame};
     },
     [](const Services& s, const IMouseMod&) { s.host.altLatched = !s.host.altLatched; }},
    {HideKeysFace,
     [](const Services& s, const IMouseMod&) {
       // The big keys are closed both when the bottom is hidden and when it returns.
       s.cards.Close(CardId::kBigKeys);
       s.window.CollapseBottom(!s.window.IsBottomCollapsed());
     }},
    {[](const Services& s) {
       return ButtonFace{"BIG KEYS", "BIG", InBar(s, DrawBigKeys)};
     },
     nullptr, CardId::kBigKeys},
    {[](const Services& s) { return ButtonFace{.icon = DrawUndo, .canPress = s.history.CanUndo()}; },
     [](const Services& s, const IMouseMod&) { s.history.Undo(); }},
    {[](const Services& s) { return ButtonFace{.icon = DrawRedo, .canPress = s.history.CanRedo()}; },
     [](const Services& s, const IMouseMod&) { s.history.Redo(); }},
    {[](const Services&) {
       return ButtonFace{"PANIC", "PNC", DrawWarningSign, kAlarm};
     },
     [](const Services& s, const IMouseMod&) { s.history.Panic(); }},
    {[](const Services&) { return ButtonFace{.icon = DrawGear}; }, nullptr, CardId::kSettings},
    {[](const Services&) {
       return ButtonFace{"SPECTRAL", "SPEC", DrawSpectrum};
     },
     nullptr, CardId::kSpectrum},
    {EffectsFace, PressEffects, CardId::kNone, [](int param) { return FXTargetOfParam(param).slot >= 0; }},
    {[](const Services&) {
       return ButtonFace{"MACROS", "MCR", DrawKnobs};
     },
     nullptr, CardId::kMacros, [](int param) { return MacroOfParam(param) >= 0; }},
    {[](const Services&) { return ButtonFace{"NEWS"}; }, nullptr, CardId::kNews},
};

}  // namespace

Row Button(TopButton button, int tag, const IRECT& box) {
  const Row row{[](const Making& m) -> IControl* {
                  // The maker captures nothing, so the button's place in the table arrives through
                  // the row's option. The table is static, which lets both functions below keep a
                  // reference to the entry.
                  const Kind& kind = kKinds[m.row.option];
                  const Services& services = All(m);
                  auto* button = new ActionButton(
                      services.host, m.box,
                      [&kind, &services] {
                        const ButtonFace face = kind.face(services);
                        return kind.press ? face : CardFace(services.cards, kind.card, face);
                      },
                      [&kind, &services](const IMouseMod& mod) {
                        if (kind.press) {
                          kind.press(services, mod);
                        } else {
                          services.cards.Toggle(kind.card);
                        }
                      });
                  return button->LeadTo(kind.holds);
                },
                box};
  // A new TopButton value needs its entry at the same place in kKinds, or this index picks a wrong
  // one.
  return row.Option(static_cast<int>(button)).Tagged(tag);
}

}  // namespace editor
