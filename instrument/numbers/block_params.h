#pragma once

// Numbers of an oscillator block's parameters. They are part of every saved sound: a number, once given a
// meaning, keeps it. Where they lie in a product's list is told by its map (param_map.h).
struct BlockParam {
  static constexpr int kCount = 219;

  enum Id : int {
    kVolume = 0,
    kWaveform = 1,
    kTune = 2,
    kFine = 3,
    kOctave = 4,
    kPulseWidth = 5,
    kPulseWidthRandom = 6,
    kUnison = 7,
    kWidth = 8,
    kDetune = 9,
    kAttack = 10,
    kDecay = 11,
    kSustain = 12,
    kRelease = 13,
    kGlissando = 14,
    kAlwaysGlide = 15,
    kPan = 16,
    kPhase = 17,
    kOscOn = 18,
    kRetrigger = 19,
    kVelSens = 20,
    kLegato = 21,
    kDFM = 22,
    kAM = 23,
    kSidechainFM = 24,
    kSidechainAM = 25,
    kVocoder = 26,
    kKeyTracking = 27,  // "KT": off plays every key at one pitch
    kSendTo = 28,       // bit k: feeds block k
    kSolo = 29,
    kBlend = 30,
    kVocLow = 31,
    kVocMid = 32,
    kVocHigh = 33,
    kVocBands = 34,
    kVocSibilance = 35,
    kVocAttack = 36,
    kVocRelease = 37,
    kVocSmooth = 38,
    kVocTrack = 39,
    kFilterType = 40,
    kCutoff = 41,
    kResonance = 42,
    kFilterEnvAmount = 43,
    kFilterVelocity = 44,
    kFilterKeyTrack = 45,
    kFilterStyle = 46,
    kFilterAttack = 47,
    kFilterDecay = 48,
    kFilterSustain = 49,
    kFilterRelease = 50,
    kMidiMap = 51,  // 12 bits, the pitch classes that may sound
    kLfoFirst = 52,
    kArpOn = 92,
    kArpRate = 93,
    kArpSync = 94,
    kArpRetrig = 95,
    kArpSteps = 96,
    kArpSwing = 97,
    kArpType = 98,
    kArpKeyStart = 99,
    kArpGate = 100,      // and the next 15, one for each step
    kArpPitch = 116,     // likewise
    kArpVelocity = 132,  // likewise
    kArpJoint = 148,     // likewise
    kFXOn = 164,
    kFXDrive = 165,
    kFXBias = 166,
    kFXType = 167,
    kFXTone = 168,
    kFXMix = 169,
    kBitDepth = 170,
    kRateRedux = 171,
    kJitter = 172,
    kAAFilter = 173,
    kCrushMix = 174,
    kSplitOn = 175,
    kSplitLow = 176,
    kSplitHigh = 177,
    kNoteTuning = 178,     // and the next 11, C to B
    kLfoStartPhase = 190,  // and the next 3, one for each LFO
    kLfoHold = 194,        // likewise
    kSmartGlide = 198,
    kSnapTune = 199,
    kSnapOctave = 200,
    kAFM = 201,
    kSampleLoop = 202,
    kSampleLoopStart = 203,
    kSampleLoopEnd = 204,
    kSampleBaseNote = 205,
    kSampleFadeIn = 206,
    kSampleFadeOut = 207,
    kSampleFadeInCurve = 208,
    kSampleFadeOutCurve = 209,
    kSamplePingPong = 210,
    kSampleReverse = 211,
    kSampleStartRandom = 212,
    kSampleLoopShift = 213,
    kSampleZeroSnap = 214,  // a switch without a name
    kBlendGain = 215,
    kDFMGain = 216,
    kAFMGain = 217,
    kAMGain = 218,

    // These came later.
    kArpRandom = kCount,   // and the next 3: speed, note, length, velocity
    kSpectralBlend = 223,  // 0 to 8
    kSampleResample = 224,
    kStepTrigger = 225,

    kEnd
  };

  // The ten parameters that lie together for each LFO.
  enum LfoId : int {
    kLfoRate,
    kLfoGain,
    kLfoSync,
    kLfoRetrig,
    kLfoWave,
    kLfoEnvAmount,
    kLfoAttack,
    kLfoDecay,
    kLfoSustain,
    kLfoRelease,
    kLfoParams
  };
  static constexpr int Lfo(int lfo, LfoId param) { return kLfoFirst + lfo * kLfoParams + param; }
};
