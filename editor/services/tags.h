#pragma once

#include "controls/header_tags.h"

namespace editor {

// Every control that is looked up by a number: these, those of the blocks (BlockTag) and of both products'
// headers (HeaderTag). The development build stops at a number that is taken.
struct Tag {
  using Shared = controls::HeaderTag;
  enum Id : int {
    // The top panel
    kNews = Shared::kNews,
    kLogo = Shared::kLogo,
    kMacrosCard = Shared::kMacrosCard,
    kPreset = Shared::kPreset,
    kMacroLink = Shared::kMacroLink,
    kMacroName = Shared::kMacroName,
    kMacro = Shared::kMacro,
    kUpdate = 8,
    kUndo = 9,
    kRedo = 10,
    kBigKeys = 15,
    kTempo = 16,
    kHideKeys = 18,
    kMode = 20,
    kSettings = 21,
    kSpectral = 26,
    kPanic = 27,
    kEffects = 28,
    kAlt = 31,
    kSave = 33,
    kSaveAs = 34,
    kRename = 35,
    kLoad = 36,
    kDelete = 37,
    kReset = 38,
    kPrevious = 50,
    kNext = 51,
    kPresetWell = 52,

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
    kBigKeysCard = 2,
    kSpectrumCard = 40,
    kFilmsCard = 42,
    kPicturesCard = 43,
    kSongCard = 9961,
    kRoutingCard = 9963,
    kLinksCard = 9964,
    kOpenLinks = 9965,  // on the strip of what is played
    kPillStrip = 9971,
    kMacroStrip = 9973,
    kModRatio = 9976,  // on the wheels' card, as the next one
    kPitchRange = 9977,
    kWheelsCard = 9978,
  };
};

}  // namespace editor
