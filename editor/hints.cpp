#include "editor/hints.h"

#include "blocks/hints/block_hints.h"
#include "instrument/effects/slots.h"
#include "instrument/numbers/param_ids.h"

namespace editor {
namespace {

using controls::HintRow;
using controls::HintTexts;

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

constexpr HintRow kTagRows[] = {
    {1, "Keyboard: Click or drag to play. The letters of your computer's keyboard play the same keys."},
    {7, "NEWS: Read what is new in this program."},
    {9, "Undo: Step backward through parameter changes."},
    {10, "Redo: Step forward through undone parameter changes."},
    {14, "About: The version of this program, and where it comes from."},
    {15, "BIG KEYS: Toggle the mobile piano roll overlay."},
    {16,
     "Tempo / Tap: Click repeatedly in rhythm to set BPM master tempo. Hold or right-click to set tempo or "
     "time signature."},
    {18, "Hide Keys: Toggle bottom keyboard and performance panel visibility."},
    {20, "Top Panel: Cycle between full, compact, and minimal panel views."},
    {21, "Settings: Open configuration panel."},
    {26, "Spectral Analyzer: Toggle 60 FPS scrolling spectrometer."},
    {27, "Panic: Immediately kill all voices and stop all sound."},
    {28, "FX Pedals: Open FX overlay pedalboard. Alt+Click to toggle master FX bypass."},
    {29, "Macros: Show or hide the macro controls."},
    {31, "ALT Modifier: Toggles ALT mode for secondary knob and button actions on touch/mobile."},
    {32, "Preset: Click to open preset menu."},
    {9957, "V.SYNTH: Open the combined video and live waveform grid for enabled oscillators."},
    {9958,
     "HELP: Drag anywhere inside the circle onto a control to read its hint. Tap the X, Hide, or HELP again "
     "to exit."},
    {9959, "UNFOCUS: Leave track focus and show all oscillator tracks again."},
    {9960, "MIDI Seq: Open the MIDI, audio and automation sequencer."},
    {9964, "Link Matrix: Add, adjust, or remove Macro, LFO, and Performance modulation links.", 3},
    {9962, "OSC 1-8 Link: Drag or click to link OSC 1-8 to control knobs."},
    {9967, "Breath Control Link: Drag to link Breath Controller (CC2) to control knobs."},
    {9969, "More Octaves: Show one more octave on the piano."},
    {9970, "Fewer Octaves: Show one octave less on the piano."},
    {9974, "Octave Up: Move the piano up by an octave."},
    {9975, "Octave Down: Move the piano down by an octave."},
    {9990, "Flip Flop Link: Drag to link alternating voice Flip Flop to control knobs."},
    {9991, "Keytrack Link: Drag to link Note Pitch to control knobs."},
    {9992, "Aftertouch Link: Drag to link Aftertouch to control knobs."},
    {9993, "Velocity Link: Drag to link Note Velocity to control knobs."},
    {9994, "Mod Wheel: Modulation intensity control."},
    {9995, "Pitch Bend: Bend pitch up or down."},
    {9996, "Mod Wheel Link: Drag to link Mod Wheel to control knobs."},
    {9997, "Pitch Bend Link: Drag to link Pitch Bend to control knobs."},
    {9968, "Swing: Adjust master transport swing (0-100%) synchronized across LFO, Arp, and Delay."},
    {9972,
     "Performance Link: Open overlay for all performance linking sources (Pitch Bend, Mod Wheel, Velocity, "
     "Aftertouch, Keytrack, Flip Flop, Breath Control)."},
    {9980,
     "Hold: Tap to toggle hold. Hold/Right-click for Menu (1 Key flip, Record Chords, Musical Scales, "
     "Clear). "
     "1 Key flip keeps one held key or recorded chord at a time with overlap for Legato/Glide. The 1 badge "
     "shows it is selected."},
    {9987, "Audio Capture: Record and export synth audio output."},
    {9988, "Polyphony: Set maximum active synth voice count."},
    {9989, "Master Tuning: Base reference pitch in Hz."},
};

// Copies of a pedal say what the first one says.
int FirstPedalsParam(int param) {
  if (param < kFirstFXCopyParam || param >= kFirstFXCopyParam + kFXCopies * kFXParamsPerCopy) return param;
  return kFirstFXParam + (param - kFirstFXCopyParam) % kFXParamsPerCopy;
}

}  // namespace

const controls::HintBook& HelpTexts() {
  static constexpr HintTexts kOwn{.params = kParamRows, .tags = kTagRows};
  static const HintTexts* const kRooms[] = {&kOwn, &blocks::BlockHints(), &controls::SharedHints()};
  static const controls::HintBook kBook{kRooms, kVelmoraParams, FirstPedalsParam};
  return kBook;
}

}  // namespace editor
