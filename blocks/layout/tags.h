#pragma once

namespace blocks {

// By these numbers help, tests and a shell around the program find the controls of the blocks and of the
// window around them. They never change their meaning. Each block has its own of most of them: the first
// block's stands here. Where a comment says "of four", each block has four in a row, and the next block's
// follow them.
struct BlockTag {
  enum : int {
    kCanvas = 4,
    kCopyOscillator = 1000,
    kSolo = 1100,
    kMeter = 1200,
    kCopyWave = 1300,
    kCopyFilter = 1400,
    kFilterStyle = 1450,  // of four
    kCopyLfo = 1500,
    kLfoTabs = 1600,
    kCopyArp = 1700,
    kCopyLfoWave = 1800,  // of four, as all that belongs to an LFO
    kCopyBlock = 1900,
    kArpLink = 1910,
    kRecordKnobs = 1920,
    kLfoSync = 2000,
    kLfoNoiseSeed = 2100,
    kVocoder = 3200,
    kEffects = 3300,
    kSendMenu = 4000,
    kMiniKeys = 4100,
    kStepLink = 4200,  // of four
    kShowNotes = 4300,
    kEditWave = 4400,
    kSlicer = 4650,
    kMirrorWave = 4700,
    kMirrorLfoWave = 4800,
    kEditLfoWave = 4900,
    // In the window's corner
    kScale = 9998,
    kSize = 9999,
  };
};

}  // namespace blocks
