#pragma once

namespace editor {

// By these numbers the layout finds its controls, help what it says of them, and a shell around the program
// both. They never change their meaning.
struct Tag {
  enum Id : int {
    // The top panel
    kNews = 7,
    kUpdate = 8,
    kUndo = 9,
    kRedo = 10,
    kLogo = 14,
    kBigKeys = 15,
    kTempo = 16,
    kHideKeys = 18,
    kMode = 20,
    kSettings = 21,
    kSpectral = 26,
    kPanic = 27,
    kEffects = 28,
    kMacrosCard = 29,
    kAlt = 31,
    kPreset = 32,
    kSave = 33,
    kSaveAs = 34,
    kRename = 35,
    kLoad = 36,
    kDelete = 37,
    kReset = 38,
    kPrevious = 50,
    kNext = 51,
    kPresetWell = 52,
    kMacroLink = 3000,  // and the next 7, as the following two
    kMacroName = 3100,
    kMacro = 3400,

    // The bottom panel
    kKeyboard = 1,
    kAnyOutputLink = 9962,
    kLinkMatrix = 9966,
    kBreathLink = 9967,
    kSwing = 9968,
    kMoreOctaves = 9969,
    kFewerOctaves = 9970,
    kMoreLinks = 9972,
    kOctaveUp = 9974,
    kOctaveDown = 9975,
    kHold = 9980,
    kBottomPanel = 9981,
    kModRatioText = 9983,
    kPitchRangeText = 9984,
    kModRatioKnob = 9985,
    kPitchRangeKnob = 9986,
    kRecord = 9987,
    kPolyphony = 9988,
    kTune = 9989,
    kFlipFlopLink = 9990,
    kKeytrackLink = 9991,
    kAftertouchLink = 9992,
    kVelocityLink = 9993,
    kModWheel = 9994,
    kPitchWheel = 9995,
    kModWheelLink = 9996,
    kPitchBendLink = 9997,

    // In the canvas' corner
    kVideoSynth = 9957,
    kHelp = 9958,
    kUnfocus = 9959,
    kSong = 9960,

    // Cards
    kSongCard = 9961,
    kRoutingCard = 9963,
    kLinksCard = 9964,
  };
};

}  // namespace editor
