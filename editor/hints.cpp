/*
 * Holds the help texts of the editor's window and gathers them with those of the blocks and the
 * shared controls into one book. Two tables made at compile time pair a parameter number or a tag
 * with its text. HelpTexts() wraps them as one source, lists it beside the two others and hands
 * the list to the book together with FirstPedalsParam(), which turns a copied pedal's parameter
 * into the first pedal's. The book is made once and lent out by reference.
 */
#include "editor/hints.h"

#include "blocks/hints/block_hints.h"
#include "editor/services/tags.h"
#include "instrument/effects/slots.h"
#include "instrument/numbers/param_ids.h"

namespace editor {
namespace {

using controls::HintRow;
using controls::HintTexts;

// The numbers are worked out at compile time, so FXSendParamNumber() has to stay usable in
// constant expressions. The rows for slot 0 and for kFirstCopySlot repeat the same words: change
// both together.
constexpr HintRow kParamRows[] = {
    {GlobalParam::kTune, "Local master tuning. (Saved in preset, stacked with global tuning)"},
    {GlobalParam::kMasterSwing,
     "Master Swing: Global transport swing (0-100%) applied additively to Arp, LFO, and Delay."},
    {FXSendParamNumber(0, 0),
     "Routing Gain: Input level from Oscillator to this Pedal. Drag to adjust, Click to toggle.", 80},
    {FXSendParamNumber(kFirstVolumeSlot, 0),
     "Volume: Drag left/right or click to set this oscillator's level. 0% mutes it at this pedal; 100% keeps "
     "its level.",
     64},
    {FXSendParamNumber(kFirstCopySlot, 0),
     "Routing Gain: Input level from Oscillator to this Pedal. Drag to adjust, Click to toggle.", 560},
};

// Neighbouring literals are joined with nothing between them, so a piece that breaks off between
// two words has to end in a space. Ranges and gestures, such as 0-100% or OSC 1-8, are plain words
// here: nothing updates them when a control changes. Tuning and swing have rows in both tables,
// each with its own wording.
constexpr HintRow kTagRows[] = {
    {Tag::kKeyboard,
     "Keyboard: Click or drag to play. The letters of your computer's keyboard play the keys that they "
     "stand on. The first two letters of your keyboard's lowest row move them by an octave. Drum kits begin "
     "an octave lower: press the first of the two, then the first letter of the row above is the kick and "
     "the next one the snare."},
    {Tag::kNews, "NEWS: Read what is new in this program."},
    {Tag::kUndo, "Undo: Step backward through parameter changes."},
    {Tag::kRedo, "Redo: Step forward through undone parameter changes."},
    {Tag::kLogo, "About: The version of this program, and where it comes from."},
    {Tag::kBigKeys, "BIG KEYS: Toggle the mobile piano roll overlay."},
    {Tag::kTempo,
     "Tempo / Tap: Click repeatedly in rhythm to set BPM master tempo. Hold or right-click to set tempo or "
     "time signature."},
    {Tag::kHideKeys, "Hide Keys: Toggle bottom keyboard and performance panel visibility."},
    {Tag::kMode, "Top Panel: Cycle between full, compact, and minimal panel views."},
    {Tag::kSettings, "Settings: Open configuration panel."},
    {Tag::kSpectral, "Spectral Analyzer: Toggle 60 FPS scrolling spectrometer."},
    {Tag::kPanic, "Panic: Immediately kill all voices and stop all sound."},
    {Tag::kEffects, "FX Pedals: Open FX overlay pedalboard. Alt+Click to toggle master FX bypass."},
    {Tag::kMacrosCard, "Macros: Show or hide the macro controls."},
    {Tag::kAlt, "ALT Modifier: Toggles ALT mode for secondary knob and button actions on touch/mobile."},
    {Tag::kPreset, "Preset: Click to open preset menu."},
    {Tag::kVideoSynth, "V.SYNTH: Open the combined video and live waveform grid for enabled oscillators."},
    {Tag::kHelp,
     "HELP: Drag anywhere inside the circle onto a control to read its hint. Tap the X, Hide, or HELP again "
     "to exit."},
    {Tag::kUnfocus, "UNFOCUS: Leave track focus and show all oscillator tracks again."},
    {Tag::kSong, "MIDI Seq: Open the MIDI, audio and automation sequencer."},
    {Tag::kLinksCard, "Link Matrix: Add, adjust, or remove Macro, LFO, and Performance modulation links.", 3},
    {Tag::kAnyOutputLink, "OSC 1-8 Link: Drag or click to link OSC 1-8 to control knobs."},
    {Tag::kBreathLink, "Breath Control Link: Drag to link Breath Controller (CC2) to control knobs."},
    {Tag::kMoreOctaves, "More Octaves: Show one more octave on the piano."},
    {Tag::kFewerOctaves, "Fewer Octaves: Show one octave less on the piano."},
    {Tag::kOctaveUp, "Octave Up: Move the piano up by an octave."},
    {Tag::kOctaveDown, "Octave Down: Move the piano down by an octave."},
    {Tag::kFlipFlopLink, "Flip Flop Link: Drag to link alternating voice Flip Flop to control knobs."},
    {Tag::kKeytrackLink, "Keytrack Link: Drag to link Note Pitch to control knobs."},
    {Tag::kAftertouchLink, "Aftertouch Link: Drag to link Aftertouch to control knobs."},
    {Tag::kVelocityLink, "Velocity Link: Drag to link Note Velocity to control knobs."},
    {Tag::kModWheel, "Mod Wheel: Modulation intensity control."},
    {Tag::kPitchWheel, "Pitch Bend: Bend pitch up or down."},
    {Tag::kModWheelLink, "Mod Wheel Link: Drag to link Mod Wheel to control knobs."},
    {Tag::kPitchBendLink, "Pitch Bend Link: Drag to link Pitch Bend to control knobs."},
    {Tag::kSwing, "Swing: Adjust master transport swing (0-100%) synchronized across LFO, Arp, and Delay."},
    {Tag::kMoreLinks,
     "Performance Link: Open overlay for all performance linking sources (Pitch Bend, Mod Wheel, Velocity, "
     "Aftertouch, Keytrack, Flip Flop, Breath Control)."},
    {Tag::kHold,
     "Hold: Tap to toggle hold. Hold/Right-click for Menu (1 Key flip, Record Chords, Musical Scales, "
     "Clear). "
     "1 Key flip keeps one held key or recorded chord at a time with overlap for Legato/Glide. The 1 badge "
     "shows it is selected."},
    {Tag::kRecord, "Audio Capture: Record and export synth audio output."},
    {Tag::kPolyphony, "Polyphony: Set maximum active synth voice count."},
    {Tag::kTune, "Master Tuning: Base reference pitch in Hz."},
};

// Copies of a pedal say what the first one says.
int FirstPedalsParam(int param) {
  // The range is half open: kFirstFXCopyParam is the first number that gets mapped, and the one
  // just after the last copy comes back as it is, like those of all other parameters. The first
  // pedals' own numbers need no mapping.
  if (param < kFirstFXCopyParam || param >= kFirstFXCopyParam + kFXCopies * kFXParamsPerCopy) return param;
  // Relies on each copy laying out its parameters in the same order as the first set. For example,
  // kFirstFXCopyParam + 2 * kFXParamsPerCopy + 5 lies in the third copy; the remainder is 5, so
  // the result is kFirstFXParam + 5, provided a copy has more than 5 parameters.
  return kFirstFXParam + (param - kFirstFXCopyParam) % kFXParamsPerCopy;
}

}  // namespace

const controls::HintBook& HelpTexts() {
  // Static because kRooms keeps its address: an ordinary local would be gone after the return.
  static constexpr HintTexts kOwn{.params = kParamRows, .tags = kTagRows};
  // Filled at the first call of HelpTexts(), which is when the other two sources are asked for
  // theirs.
  static const HintTexts* const kRooms[] = {&kOwn, &blocks::BlockHints(), &controls::SharedHints()};
  // Made once, after the list it is given; later calls return this same book.
  static const controls::HintBook kBook{kRooms, kVelmoraParams, FirstPedalsParam};
  return kBook;
}

}  // namespace editor
