/*
 * Tables of parameter rows, one for each kind of effect, handed out as spans at the end. A row's
 * place in its table is its index, so a row put in or moved shifts the numbers of those behind it.
 * Each table has a mix that starts at 0.
 */
#include "instrument/effects/units/rows.h"

#include "instrument/effects/texts.h"

namespace {

using Row = FXParamRow;

// The figures of a Number are its start, lowest and highest value and its step: a band starts at 0
// dB and goes from -24 to 24 by 0.1.
constexpr Row kEq[] = {
    Row::Number("EQ Slope", 0, 0, 1, 0).Shown(FXSlopeText),
    Row::Number("EQ Low", 0, -24, 24, 0.1, "dB"),
    Row::Number("EQ Mid", 0, -24, 24, 0.1, "dB"),
    Row::Number("EQ High", 0, -24, 24, 0.1, "dB"),
    Row::Percent("EQ Mix", 0),
};

constexpr const char* kShapes[] = {"Soft", "Valve", "Hard", "Fuzz"};
constexpr Row kDistortion[] = {
    Row::Percent("Dist Drive", 0),
    Row::Number("Dist Bias", 0, -100, 100, 0, "%"),
    Row::Choice("Dist Type", kShapes).In("Dist"),
    Row::Percent("Dist Tone", 50),
    Row::Percent("Dist Volume", 100),
    Row::Percent("Dist Mix", 0),
};

constexpr Row kBitcrusher[] = {
    Row::Number("Bit Depth", 16, 1, 16, 0.1, "bits"),
    Row::Number("Bit Redux", 1, 1, 100, 0.1, "x"),
    Row::Percent("Bit Jitter", 0),
    Row::Percent("Bit Gate", 0),
    Row::Percent("Bit Mix", 0),
};

constexpr Row kCompressor[] = {
    Row::Number("Comp Thresh", 0, -60, 0, 0.1, "dB"),
    Row::Number("Comp Ratio", 1, 1, 20, 0.1, ":1"),
    Row::Number("Comp Attack", 10, 0.1, 100, 0.1, "ms"),
    Row::Number("Comp Release", 100, 1, 1000, 0.1, "ms"),
    Row::Percent("Comp Mix", 0),
};

constexpr Row kPhaser[] = {
    Row::Number("Phaser Rate", 0.5, 0.01, 10, 0.01, "Hz"),
    Row::Percent("Phaser Depth", 50),
    Row::Percent("Phaser Feedback", 0),
    Row::Percent("Phaser Mix", 0),
};
constexpr Row kFlanger[] = {
    Row::Number("Flanger Rate", 0.2, 0.01, 5, 0.01, "Hz"),
    Row::Percent("Flanger Depth", 50),
    Row::Percent("Flanger Feedback", 50),
    Row::Percent("Flanger Mix", 0),
};
constexpr Row kChorus[] = {
    Row::Number("Chorus Rate", 0.5, 0.01, 10, 0.01, "Hz"),
    Row::Percent("Chorus Depth", 50),
    Row::Number("Chorus Delay", 10, 1, 50, 0.1, "ms"),
    Row::Whole("Chorus Voices", 2, 1, 8),
    Row::Percent("Chorus Mix", 0),
};

constexpr const char* kFilterTypes[] = {"LP", "BP", "HP"};
constexpr const char* kFilterStyles[] = {"LDDR", "Diode", "SVar", "90DEG"};
constexpr Row kFilter[] = {
    Row::Number("FX Filter Cutoff", 1000, 20, 20000, 1, "Hz").Curved(2).In("Filter"),
    Row::Percent("FX Filter Reso", 0),
    Row::Choice("FX Filter Type", kFilterTypes).In("Filter"),
    Row::Choice("Filter Style", kFilterStyles),
    Row::Percent("FX Filter Mix", 0),
};

constexpr const char* kOffOn[] = {"off", "on"};
constexpr const char* kDelayTypes[] = {"Mono", "Stereo", "Tape", "P-Pong", "Multi"};
// SyncedBy takes an index in this table: 4 is Delay Sync, behind the times (0 and 1), feedback (2)
// and mix (3). If a row comes in before the switch, both 4s must change too.
constexpr Row kDelay[] = {
    Row::Number("Delay Time 1", 500, 1, 2000, 1).SyncedBy(4),
    Row::Number("Delay Time 2", 500, 1, 2000, 1).SyncedBy(4),
    Row::Percent("Delay Feedback", 50),
    Row::Percent("Delay Mix", 0),
    Row::Switch("Delay Sync", kOffOn),
    Row::Choice("Delay Type", kDelayTypes).In("Delay"),
};

// In the order of FXReverb::Type, from kHall at 0 to kShimmer at 4; moved alone, a text would name
// another room.
constexpr const char* kReverbTypes[] = {"Hall", "Room", "Plate", "Spring", "Shimmer"};
constexpr const char* kReverbPages[] = {"Basic", "Adv"};
constexpr Row kReverb[] = {
    Row::Number("Reverb Decay", 4, 0.1, 16, 0.1, "s"),
    Row::Number("Reverb Size", 3, 0.1, 5, 0.1, "s"),
    Row::Percent("Reverb Mix", 0),
    Row::Percent("Reverb Damp", 50),
    Row::Choice("Reverb Type", kReverbTypes).In("Reverb"),
    Row::Number("Reverb PreDly", 0.1, 0.1, 200, 0.1, "ms"),
    Row::Percent("Reverb Diff", 50),
    Row::Number("Reverb ModSpd", 0.5, 0, 100, 0.01, "Hz"),
    Row::Percent("Reverb ModDep", 5, 0.01),
    Row::Percent("Reverb Width", 100, 0.01),
    Row::Switch("Reverb Tab", kReverbPages, "Mode").In("Reverb"),
};

}  // namespace

// The spans own nothing but point at the tables, which last as long as the program. Their names
// reach other files only because the header declares them extern: a const at namespace scope is
// otherwise local. They are constant-initialized, so code that runs during static initialization
// can already read them.
const std::span<const FXParamRow> kEqParams = kEq, kDistortionParams = kDistortion,
                                  kBitcrusherParams = kBitcrusher, kCompressorParams = kCompressor,
                                  kPhaserParams = kPhaser, kFlangerParams = kFlanger, kChorusParams = kChorus,
                                  kFilterParams = kFilter, kDelayParams = kDelay, kReverbParams = kReverb;
