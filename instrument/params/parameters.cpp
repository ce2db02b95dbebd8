/*
 * Declares the instrument's whole parameter set from constant tables, where a row gives a number,
 * name, range, default and the way a value reads. A block's table is written once and declared
 * again for each block, with a shifted base number and a suffix. Global parameters go in once,
 * while effects are worked out in a loop, since their names and numbers depend on the slot.
 * DeclareInstrumentParams runs it all, and there the order matters: a default that differs from
 * its row has to be set after the row was declared. Outside code can read the block and global
 * tables as spans.
 */
#include "instrument/params/parameters.h"

#include "instrument/effects/registry.h"
#include "instrument/effects/slots.h"
#include "instrument/numbers/param_ids.h"
#include "instrument/params/param_row.h"
#include "instrument/params/texts.h"

namespace {

using Row = ParamRow;
using P = BlockParam;

// The value of a choice is a position in its list, and Row::Choice takes the upper bound from the
// length: these eleven names allow 0 to 10. A name put in anywhere but at the end changes what the
// later positions mean, in the lists below as well.
constexpr const char* kWaves[] = {"Sine",   "Triangle",    "Saw Up",        "Saw Down",
                                  "Square", "Exp Ramp Up", "Exp Ramp Down", "Custom",
                                  "Noise",  "Rnd Square",  "Sample"};
// Position by position the same as kWaves, with Triangle shortened, but without Sample at the end,
// so the highest value is 9.
constexpr const char* kLfoWaves[] = {"Sine",        "Tri",           "Saw Up", "Saw Down", "Square",
                                     "Exp Ramp Up", "Exp Ramp Down", "Custom", "Noise",    "Rnd Square"};
constexpr const char* kFilterTypes[] = {"Off", "LP", "BP", "HP"};
constexpr const char* kFilterStyles[] = {"LDDR", "Diode", "StVar", "90DEG"};
constexpr const char* kLfoRetrigs[] = {"Off", "Retrig", "P.rate"};
constexpr const char* kArpRetrigs[] = {"Transpt", "StepRes", "KeyRes"};
constexpr const char* kArpTypes[] = {"Up",  "Down",   "Up/Dn", "Dn/Up",    "Flip",
                                     "Rnd", "Played", "Poly",  "StepTrig", "Unlocked"};
constexpr const char* kDrives[] = {"Tanh", "Sigmoid", "Hard Clip", "Foldback"};

// Of places in samples: in a long one even a small step would be heard.
constexpr double kNoStep = 0;

// All envelope times share their upper end and a cubic curve, which gives short times most of the
// knob's travel: half way, a range from 0 lies near 1250 ms (0.125 * 9999.9) instead of 5000. The
// lower end is the caller's, since attacks may go below the 0.1 ms of the others.
constexpr Row EnvelopeTime(int number, const char* name, double ms, double min, const char* group) {
  return Row::Number(number, name, ms, min, 9999.9, 0.1, "ms").Curved(3).In(group);
}
// Expects the row of the first LFO and repeats it for all four. Numbers below kArpOn lie in one
// group for each LFO, so the same parameter of the next one is kLfoParams further. Numbers from
// there on lie side by side, one apart.
constexpr Row ForLfos(Row row) {
  return row.Times(4, row.number < P::kArpOn ? int{P::kLfoParams} : 1);
}
// Expects the number of the first step. The other fifteen follow directly, as Times keeps its
// stride of 1.
constexpr Row ForSteps(Row row) {
  return row.Times(16).NotAutomatable();
}

// The value is in semitones from -1 to 1 although the label says cents: CentsText multiplies by
// 100, so 0.25 reads 25.0, and a step of 0.001 is a tenth of a cent. The note counts from C and is
// added to the number, so the twelve rows need consecutive numbers.
constexpr Row NoteRow(int note, const char* name) {
  return Row::Number(P::kNoteTuning + note, name, 0, -1, 1, 0.001, "cents").NotAutomatable().Shown(CentsText);
}

// The parameters of one block. Every name ends in the block's number.
constexpr Row kBlockRows[] = {
    Row::Number(P::kVolume, "Volume", 50, 0, 500, 0.1, "%").Curved(2),
    Row::Choice(P::kWaveform, "Waveform", kWaves),
    Row::Whole(P::kTune, "Tune", 0, -24, 24, "semi"),
    Row::Number(P::kFine, "Fine", 0, -100, 100, 0.1, "cts"),
    Row::Whole(P::kOctave, "Octave", 0, -12, 12, "oct"),
    Row::Number(P::kPulseWidth, "PW", 50, 1, 99, 0.1, "%"),
    Row::Percent(P::kPulseWidthRandom, "PW Rnd", 0, 0, 1),
    Row::Whole(P::kUnison, "Unison", 0, 0, 64),
    Row::Percent(P::kWidth, "Width", 0),
    Row::Number(P::kDetune, "Detune", 0, 0, 300, 0.1, "%"),
    EnvelopeTime(P::kAttack, "Attack", 10, 0.001, "ADSR"),
    EnvelopeTime(P::kDecay, "Decay", 100, 0.1, "ADSR"),
    Row::Percent(P::kSustain, "Sustain", 70, 0, 1).In("ADSR"),
    EnvelopeTime(P::kRelease, "Release", 300, 0.1, "ADSR"),
    Row::Number(P::kGlissando, "Glissando", 0, 0, 2000, 1, "ms"),
    Row::Switch(P::kAlwaysGlide, "Always Glide"),
    Row::Percent(P::kPan, "Pan", 0, -100),
    Row::Number(P::kPhase, "Phase", 0, 0, 360, kNoStep, "deg").Shown(DegreesText),
    Row::Switch(P::kOscOn, "Osc On"),
    Row::Switch(P::kRetrigger, "Retrigger"),
    Row::Percent(P::kVelSens, "Vel Sens", 0),
    Row::Switch(P::kLegato, "Legato"),
    Row::Switch(P::kDFM, "DFM"),
    Row::Switch(P::kAM, "AM"),
    Row::Switch(P::kSidechainFM, "SC-FM"),
    Row::Switch(P::kSidechainAM, "SC-AM"),
    Row::Switch(P::kVocoder, "Vocoder"),
    Row::Switch(P::kKeyTracking, "KT", true),
    Row::Whole(P::kSendTo, "Send To", 0, 0, 255),
    Row::Switch(P::kSolo, "Solo"),
    Row::Number(P::kBlend, "Blend", 0, 0, 23, 0.01).Shown(BlendText),
    Row::Number(P::kVocLow, "Voc Low", 0, -12, 12, 0.1, "dB"),
    Row::Number(P::kVocMid, "Voc Mid", 0, -12, 12, 0.1, "dB"),
    Row::Number(P::kVocHigh, "Voc High", 0, -12, 12, 0.1, "dB"),
    Row::Whole(P::kVocBands, "Voc Bands", 8, 4, 110, "bands"),
    Row::Percent(P::kVocSibilance, "Voc Sib", 0, 0, 1),
    Row::Number(P::kVocAttack, "Voc Atk", 0, -0.1, 0.1, 0.0001),
    Row::Number(P::kVocRelease, "Voc Rel", 0, -0.01, 0.01, 0.0001),
    Row::Percent(P::kVocSmooth, "Voc Smooth", 50, 0, 1),
    Row::Percent(P::kVocTrack, "Voc Track", 0, 0, 1),
    Row::Choice(P::kFilterType, "VCF Type", kFilterTypes),
    Row::Number(P::kCutoff, "Cutoff", 20000, 1, 20000, 1, "Hz").Exponential(),
    Row::Percent(P::kResonance, "Resonance", 0),
    Row::Percent(P::kFilterEnvAmount, "Env Amt", 0, -100),
    Row::Percent(P::kFilterVelocity, "Filter Vel", 0),
    Row::Percent(P::kFilterKeyTrack, "Key Track", 0),
    Row::Choice(P::kFilterStyle, "VCF Style", kFilterStyles),
    EnvelopeTime(P::kFilterAttack, "F.Attack", 10, 0.001, "VCF ADSR"),
    EnvelopeTime(P::kFilterDecay, "F.Decay", 100, 0.1, "VCF ADSR"),
    Row::Percent(P::kFilterSustain, "F.Sustain", 70, 0, 1).In("VCF ADSR"),
    EnvelopeTime(P::kFilterRelease, "F.Release", 300, 0.1, "VCF ADSR"),
    Row::Whole(P::kMidiMap, "MIDI Map", 4095, 0, 4095).NotAutomatable(),

    ForLfos(Row::Number(P::Lfo(0, P::kLfoRate), "Rate LFO {}", 2, 0.1, 100, 0.01)
                .Exponential()
                .Shown(LfoRateText)
                .SyncedBy(P::kLfoSync - P::kLfoRate)),
    ForLfos(Row::Percent(P::Lfo(0, P::kLfoGain), "Gain LFO {}", 100)),
    ForLfos(Row::Switch(P::Lfo(0, P::kLfoSync), "Sync LFO {}")),
    ForLfos(Row::Choice(P::Lfo(0, P::kLfoRetrig), "Retrig LFO {}", kLfoRetrigs)),
    ForLfos(Row::Choice(P::Lfo(0, P::kLfoWave), "Wave LFO {}", kLfoWaves)),
    ForLfos(Row::Percent(P::Lfo(0, P::kLfoEnvAmount), "Env Amt LFO {}", 0, -100)),
    ForLfos(EnvelopeTime(P::Lfo(0, P::kLfoAttack), "Attack LFO {}", 1, 0, "ADSR")),
    ForLfos(EnvelopeTime(P::Lfo(0, P::kLfoDecay), "Decay LFO {}", 100, 0.1, "ADSR")),
    ForLfos(Row::Percent(P::Lfo(0, P::kLfoSustain), "Sustain LFO {}", 100, 0, 1).In("ADSR")),
    ForLfos(EnvelopeTime(P::Lfo(0, P::kLfoRelease), "Release LFO {}", 300, 0.1, "ADSR")),
    ForLfos(Row::Number(P::kLfoStartPhase, "Start Phase LFO {}", 0, 0, 360, 1, "deg")),
    ForLfos(Row::Switch(P::kLfoHold, "Hold LFO {}")),

    Row::Switch(P::kArpOn, "Arp On"),
    Row::Number(P::kArpRate, "Arp Rate", 2.1, 0.1, 100, 0.01)
        .Exponential()
        .Shown(ArpRateText)
        .SyncedBy(P::kArpSync - P::kArpRate),
    Row::Switch(P::kArpSync, "Arp Sync", true),
    Row::Choice(P::kArpRetrig, "Arp Retrig", kArpRetrigs),
    Row::Whole(P::kArpSteps, "Arp Steps", 16, 1, 16, "steps"),
    Row::Percent(P::kArpSwing, "Arp Swing", 0),
    Row::Choice(P::kArpType, "Arp Type", kArpTypes),
    Row::Switch(P::kArpKeyStart, "Arp KeySt"),
    ForSteps(Row::Number(P::kArpGate, "Gate {}", 1, 0, 1, 0.01)),
    ForSteps(Row::Whole(P::kArpPitch, "Pitch {}", 0, -24, 24, "st")),
    ForSteps(Row::Number(P::kArpVelocity, "Vel {}", 1, 0, 1, 0.01)),
    ForSteps(Row::Switch(P::kArpJoint, "Arp Joint {}")),

    Row::Switch(P::kFXOn, "FX On"),
    Row::Number(P::kFXDrive, "FX Drive", 0, 0, 40, 0.1, "dB"),
    Row::Percent(P::kFXBias, "FX Bias", 0, -100),
    Row::Choice(P::kFXType, "FX Type", kDrives),
    Row::Number(P::kFXTone, "FX Tone", 1, 0, 1, 0.01),
    Row::Percent(P::kFXMix, "FX Mix", 0),
    Row::Number(P::kBitDepth, "Bit Depth", 32, 2, 32, 0.1, "bits"),
    Row::Number(P::kRateRedux, "Rate Redux", 1, 1, 100, 0.1, "x"),
    Row::Percent(P::kJitter, "Jitter", 0),
    Row::Number(P::kAAFilter, "AA Filter", 20000, 20, 20000, 1, "Hz").Exponential(),
    Row::Percent(P::kCrushMix, "Crush Mix", 0),

    Row::Switch(P::kSplitOn, "Split On"),
    Row::Whole(P::kSplitLow, "Split Low", 0, 0, 127),
    Row::Whole(P::kSplitHigh, "Split High", 127, 0, 127),
    NoteRow(0, "C"),
    NoteRow(1, "C#"),
    NoteRow(2, "D"),
    NoteRow(3, "D#"),
    NoteRow(4, "E"),
    NoteRow(5, "F"),
    NoteRow(6, "F#"),
    NoteRow(7, "G"),
    NoteRow(8, "G#"),
    NoteRow(9, "A"),
    NoteRow(10, "A#"),
    NoteRow(11, "B"),
    Row::Switch(P::kSmartGlide, "Smart Glide"),
    Row::Switch(P::kSnapTune, "Snap Tune", true),
    Row::Switch(P::kSnapOctave, "Snap Octave", true),
    Row::Switch(P::kAFM, "AFM"),

    Row::Whole(P::kSampleLoop, "Sample Loop", 0, 0, 2),
    Row::Number(P::kSampleLoopStart, "Sample Loop Start", 0, 0, 1, kNoStep).Shown(PlaceText),
    Row::Number(P::kSampleLoopEnd, "Sample Loop End", 1, 0, 1, kNoStep).Shown(PlaceText),
    Row::Whole(P::kSampleBaseNote, "Sample Base Note", 60, 0, 127),
    Row::Number(P::kSampleFadeIn, "Sample Fade In", 0, 0, 0.5, 0.0001),
    Row::Number(P::kSampleFadeOut, "Sample Fade Out", 0, 0, 0.5, 0.0001),
    Row::Whole(P::kSampleFadeInCurve, "Sample Fade In Curve", 0, 0, 3),
    Row::Whole(P::kSampleFadeOutCurve, "Sample Fade Out Curve", 0, 0, 3),
    Row::Switch(P::kSamplePingPong, "Sample Ping Pong"),
    Row::Switch(P::kSampleReverse, "Sample Reverse"),
    Row::Number(P::kSampleStartRandom, "Sample Start Random", 0, 0, 1, 0.0001),
    Row::Number(P::kSampleLoopShift, "Sample Loop Shift", 0, -1, 1, kNoStep).Shown(PlaceText),
    Row::Percent(P::kBlendGain, "Blend Gain", 100),
    Row::Percent(P::kDFMGain, "DFM Gain", 100),
    Row::Percent(P::kAFMGain, "AFM Gain", 100),
    Row::Percent(P::kAMGain, "AM Gain", 100),
};

using G = GlobalParam;

// These belong to a block too, but lie behind all blocks. The numbers are those of the first block.
constexpr Row kArpRandomRows[] = {
    Row::Number(G::kArpRandom, "Arp Rnd Speed", 0, 0, 1, 0.01),
    Row::Number(G::kArpRandom + 1, "Arp Rnd Note", 0, 0, 1, 0.01),
    Row::Number(G::kArpRandom + 2, "Arp Rnd Len", 0, 0, 1, 0.01),
    Row::Number(G::kArpRandom + 3, "Arp Rnd Vel", 0, 0, 1, 0.01),
};

// Declared with base 0, so these numbers are final. A row with Times stands for consecutive
// numbers, and {} in its name becomes the count: Macro 1 to Macro 8.
constexpr Row kGlobalRows[] = {
    Row::Number(G::kMasterVolume, "Master Vol", 1, 0, 2, 0.01),
    Row::Number(G::kMasterCutoff, "M.Cutoff", 0, -1, 1, 0.01),
    Row::Number(G::kMasterResonance, "M.Reso", 0, -1, 1, 0.01),
    Row::Number(G::kMacro, "Macro {}", 0, -1, 1, 0.01).Times(8),
    Row::Number(G::kPitchBendRange, "PB Range", 2, 0, 24, 1),
    Row::Number(G::kModWheelRatio, "MW Ratio", 1, 0.001, 1, 0.001),
    Row::Whole(G::kPolyphony, "Polyphony", 8, 1, 128),
    Row::Number(G::kTune, "Tune", 440, 240, 640, 0.1, "Hz"),
    Row::Percent(G::kMasterSwing, "Master Swing", 0),
    Row::Choice(G::kSpectralBlend, "Spectral Blend {}", kSpectralBlendAlgorithmNames).Times(kNumBlocks),
    Row::Switch(G::kSampleResample, "Sample Resample {}", true).Times(kNumBlocks),
    Row::Number(G::kStepTrigger, "ARP/SEQ {} step trigger", 0.5, 0, 1, 0.01).Times(kNumBlocks),
};

// The first table's numbers are relative to a block and get its base. The second has the final
// numbers of the first block, so it only moves on by four for each block, one for each of its
// rows. The third block has index 2: its random rows are shifted by 8, and its names end in 3.
void DeclareBlock(iplug::Plugin& plugin, int block) {
  const int base = BlockParamIndex(block, 0);
  const std::string suffix = " " + std::to_string(block + 1);
  DeclareParams(plugin, kBlockRows, base, suffix);
  DeclareParams(plugin, kArpRandomRows, 4 * block, suffix);
}

// A slot gets the parameters of its effect, the sends from the blocks and a sum switch. A negative
// kind skips only the first of these, so such a slot still has its sends.
void DeclareEffects(iplug::Plugin& plugin) {
  for (int slot = 0; slot < kFXSlots; ++slot) {
    const int kind = FXSlotKind(slot);
    if (kind >= 0) {
      // Slots before kFirstCopySlot are the originals and get no suffix. Behind them come whole
      // sets of kFXKinds slots, and the division tells which set it is: the first copy slot gives
      // 0 / kFXKinds + 1 = 1, and its names end in 2.
      const int copy = slot < kFirstCopySlot ? 0 : (slot - kFirstCopySlot) / kFXKinds + 1;
      // All copies of a kind share the rows in the registry. Only the base number and the suffix
      // tell their parameters apart.
      DeclareEffectParams(plugin, FXRegistry()[kind].params, FXParamNumber(slot, 0),
                          copy ? " " + std::to_string(copy + 1) : "");
    }
    const bool isVolume = IsVolumeSlot(slot);
    // Volume slots are counted on their own from 1, the others by their place among all slots, so
    // slot 0 is FX1.
    const std::string name =
        isVolume ? "Volume " + std::to_string(slot - kFirstVolumeSlot + 1) : "FX" + std::to_string(slot + 1);
    // A row keeps a bare pointer to its name. Both strings therefore have to be variables that
    // outlive the rows and the calls below; a temporary built inside a row would be gone before it
    // is declared.
    const std::string sends = name + (isVolume ? " OSC {}" : "_OSC{}");
    // Sends of a volume slot start at 1, those of the other slots at 0. The second row is the sum
    // switch, which starts on.
    const Row rows[] = {
        (isVolume ? Row::Number(FXSendParamNumber(slot, 0), sends.c_str(), 1, 0, 1, 0.001)
                  : Row::Number(FXSendParamNumber(slot, 0), sends.c_str(), 0, 0, 1, 0.01, "%"))
            .Times(kFXBlocks)
            .NotAutomatable(),
        Row::Switch(FXSumParamNumber(slot), name.c_str(), true).NotAutomatable(),
    };
    // The span of length 1 holds the sends only. The switch is declared by itself, because it
    // alone gets the suffix, as in FX1 Sum, and because it is left out where its number is
    // negative.
    DeclareParams(plugin, {rows, 1});
    if (rows[1].number >= 0) DeclareParams(plugin, {rows + 1, 1}, 0, " Sum");
  }
}

}  // namespace

// The table is constant and lasts for the whole run, so the span can be kept. Its numbers are
// relative and its names lack the block's number: whoever reads it has to add both.
std::span<const ParamRow> BlockParamRows() {
  return kBlockRows;
}
// Here the numbers are final, but a repeated row stands only once: a single Macro row means eight
// parameters, so the length of the span is not their count.
std::span<const ParamRow> GlobalParamRows() {
  return kGlobalRows;
}

void DeclareInstrumentParams(iplug::Plugin& plugin) {
  for (int block = 0; block < kNumBlocks; ++block) DeclareBlock(plugin, block);
  // This has to follow the loop, which declares the same switch with its row's default, off, and
  // would undo it. InitBool sets the name too, so it is given again in full, with the block's
  // number.
  plugin.GetParam(P::kOscOn)->InitBool("Osc On 1", true);  // something sounds at once
  DeclareParams(plugin, kGlobalRows);
  DeclareEffects(plugin);
}
