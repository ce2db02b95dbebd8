/*
 * Serves recording and automation lanes from the instrument's state. The first two parts read and
 * switch the song's sequencer state, partly by its fields and partly through the song desk, and
 * hand over what was played or sung. The last part turns a lane's target into a name, a text, a
 * present value and a zero line. A target is either a parameter number or one of the special
 * kTarget values, which are therefore sorted out before a parameter is looked up.
 */
#include "editor/velmora/velmora_record.h"

#include <cmath>

#include "instrument/core/audio/engine_view.h"
#include "instrument/core/settings.h"
#include "instrument/core/song/sequencer_input.h"
#include "instrument/core/song/song_desk.h"
#include "instrument/core/velmora.h"
#include "instrument/effects/slots.h"
#include "instrument/sequencer/clips.h"
#include "pedals/pedal_table.h"
#include "support/text.h"

namespace editor {

using namespace velmora_seq;
using P = BlockParam;

namespace {

constexpr char kMicCaption[] = "Mic SC Recording";

// Takes a share, not a percentage: 0.256 becomes "25.6%".
std::string Percent(double value) {
  return FixedText(100 * value, 1) + "%";
}

}  // namespace

// --- Playing

SongTime VelmoraRecord::Now() const {
  // One snapshot, so that position, clock and seconds belong to the same moment. Three separate
  // calls to Now() could straddle a step of the transport.
  const SongMoment now = mVelmora.Song().mSequencer.transport.Now();
  return {now.position, now.clock, now.seconds};
}

uint64_t VelmoraRecord::Installs() const {
  return mVelmora.Song().mSequencer.mForcedInstalls;
}

// Hands over one event per call. When there is none it returns false and leaves the caller's input
// as it was.
bool VelmoraRecord::ReadMidiSequencerInput(PlayedInput& input) {
  MidiSequencerInput played;
  if (!mVelmora.Song().ReadMidiSequencerInput(played)) return false;
  input = {played.msg, played.at, played.recordMask, played.transportRunning, played.wasDown, played.steps};
  return true;
}

// Whatever isn't the pitch bend is read as the mod wheel, so ask only for these two targets. The
// block is used as an index and isn't checked.
double VelmoraRecord::WheelInHand(int32_t target, int block) const {
  const auto wheel = target == kTargetPitchBend ? EngineView::kBend : EngineView::kMod;
  return mVelmora.View().wheelsInHand[wheel][static_cast<size_t>(block)];
}

bool VelmoraRecord::IsRecording() const {
  return mVelmora.Song().mSequencer.mSeqRecording;
}
void VelmoraRecord::SetMidiSeqRecording(bool on) {
  mVelmora.Song().SetMidiSeqRecording(on);
}
bool VelmoraRecord::IsCountingIn() const {
  return mVelmora.Song().mSequencer.mCountInActive;
}
int VelmoraRecord::CountedBeat() const {
  return mVelmora.Song().mSequencer.mCountInShown;
}
void VelmoraRecord::StartMidiSeqMetronomeCountIn(double beat) {
  mVelmora.Song().StartMidiSeqMetronomeCountIn(beat);
}
void VelmoraRecord::CancelMidiSeqMetronomeCountIn() {
  mVelmora.Song().CancelMidiSeqMetronomeCountIn();
}
bool VelmoraRecord::HasMetronome() const {
  return mVelmora.Song().mSequencer.mMetronome;
}
void VelmoraRecord::SetMetronome(bool on) {
  mVelmora.Song().mSequencer.mMetronome = on;
}
bool VelmoraRecord::CountsIn() const {
  return mVelmora.Song().mSequencer.mPreCount;
}
void VelmoraRecord::SetCountIn(bool on) {
  mVelmora.Song().mSequencer.mPreCount = on;
}

int VelmoraRecord::ArmedRows() const {
  return mVelmora.Song().mSequencer.mParamRecord;
}
// The global row has a switch of its own; the number of another row is passed on as that of the
// oscillator.
void VelmoraRecord::ArmRow(int row, bool on) {
  if (row == kGlobalRow) {
    mVelmora.Song().SetGlobalParamRecordActive(on);
  } else {
    mVelmora.Song().SetOscParamRecordActive(row, on);
  }
}

// --- Microphone

bool VelmoraRecord::IsMicArmed() const {
  return mVelmora.Song().mSequencer.mMicArmed;
}
void VelmoraRecord::SetMidiSeqMicArmed(bool on) {
  mVelmora.Song().SetMidiSeqMicArmed(on);
  // Looked up after arming, so the answer reflects the new state. The microphone stays armed
  // without an input; the user is only told.
  if (on && !mVelmora.Song().mSequencer.mHasInput) TellNoInput();
}
// The advice depends on the setting: with the microphone enabled an input has to be chosen,
// otherwise it has to be enabled first.
void VelmoraRecord::TellNoInput() {
  mVelmora.Tell(kMicCaption,
                mVelmora.mSettings.iosEnableMic
                    ? "No sound comes in yet. Choose an input: the gear leads to \"Audio & MIDI…\"."
                    : "No sound comes in. The gear leads to \"Enable Microphone Input\": switch it on.");
}
std::vector<Item> VelmoraRecord::DrainMidiSeqMicRecording() {
  constexpr int kPatience = 50;  // another microphone may take over
  const SequencerState& state = mVelmora.Song().mSequencer;
  const bool isDeaf =
      state.mMicArmed && state.mSeqRecording && state.transport.IsPlaying() && !state.mHasInput;
  // Counts calls in a row, not time. A single call with an input, or with the recording stopped,
  // starts the count again.
  mDeafTicks = isDeaf ? mDeafTicks + 1 : 0;
  // Equal, not "at least": the user is told at the 50th deaf call and not again at the 51st, until
  // the count has gone back to 0.
  if (mDeafTicks == kPatience) TellNoInput();
  std::string message;
  auto clips = mVelmora.Song().DrainMidiSeqMicRecording(message);
  // A message doesn't hold the clips back: those that were drained are returned either way.
  if (!message.empty()) mVelmora.Tell(kMicCaption, message);
  return clips;
}
bool VelmoraRecord::IsMidiSeqMicTakeWaiting() const {
  return mVelmora.Song().IsMidiSeqMicTakeWaiting();
}

// --- Lanes

std::string VelmoraRecord::NameOfTarget(int32_t target) const {
  if (target == kTargetVolume) return "Volume";
  if (target == kTargetPan) return "Pan";
  if (target == kTargetPitchBend) return "Pitch Bend";
  if (target == kTargetModWheel) return "Mod Wheel";
  // A block below 0 means that the target is no send. Blocks count from 0 but are shown from 1, so
  // block 0 reads "OSC 1".
  if (const FXSendTarget send = FXSendTargetOfParam(target); send.block >= 0)
    return pedals::PedalTitle(send.slot) + " OSC " + std::to_string(send.block + 1);
  const iplug::IParam* param = mVelmora.GetParam(target);
  const std::string name = param ? param->GetName() : "";
  // A target without a parameter, or with a nameless one, still gets a name that tells it apart,
  // such as "Param 57".
  return name.empty() ? "Param " + std::to_string(target) : name;
}

// The value is normalized, from 0 to 1, as it lies in the lane.
std::string VelmoraRecord::TextOf(int32_t target, float value) const {
  if (target == kTargetModWheel) return Percent(value);
  // The middle is full level: 0.5 reads "100.0%" and 1 reads "200.0%".
  if (target == kTargetVolume) return Percent(2 * value);
  if (FXSendTargetOfParam(target).block >= 0) return Percent(value);
  if (target == kTargetPitchBend) {
    // Spread to -1 to 1: 0.75 reads "+0.50" and 0.25 reads "-0.50". What would round to zero is
    // caught first, so that no sign stands before "0.00".
    const double bend = 2 * value - 1;
    return std::fabs(bend) < 0.005 ? "0.00" : (bend > 0 ? "+" : "") + FixedText(bend, 2);
  }
  if (target == kTargetPan) {
    // The distance from the middle, doubled: 0.25 reads "50.0% L" and 1 reads "100.0% R". Less
    // than 0.1% to either side is "Center".
    const double side = std::fabs(value - 0.5);
    return side < 0.0005 ? "Center" : Percent(2 * side) + (value < 0.5f ? " L" : " R");
  }
  const iplug::IParam* param = mVelmora.GetParam(target);
  if (!param) return "";
  // Constrained to the parameter's range and steps, so that the text shows a value it can really
  // take.
  const double plain = param->Constrain(param->FromNormalized(value));
  // The eight macros lie in a row from kMacro on. Like the volume they show 100% at a plain value
  // of 0.5.
  if (target >= GlobalParam::kMacro && target < GlobalParam::kMacro + 8) return Percent(2 * plain);
  if (target == GlobalParam::kMasterCutoff || target == GlobalParam::kMasterResonance) return Percent(plain);
  const std::string label = param->GetLabel();
  return param->DisplayText(plain) + (label.empty() ? "" : " " + label);
}

// The mod wheel rests at 0. Other targets without a parameter get the middle, which TextOf() shows
// as "0.00" for the bend and "Center" for the pan.
float VelmoraRecord::ValueOf(int32_t target) const {
  if (target == kTargetModWheel) return 0;
  const iplug::IParam* param = mVelmora.GetParam(target);
  return param ? static_cast<float>(param->GetNormalized()) : 0.5f;
}

std::optional<float> VelmoraRecord::ZeroOf(int32_t target) const {
  if (target == kTargetPitchBend || target == kTargetPan) return 0.5f;
  const iplug::IParam* param = mVelmora.GetParam(target);
  // Zero must lie strictly inside the range. A linear one from -12 to 12 gives 0.5, while one from
  // 0 to 1 gives nothing, as its zero is just the bottom.
  if (!param || param->GetMin() >= 0 || param->GetMax() <= 0) return {};
  return static_cast<float>(param->ToNormalized(0));
}

std::vector<int32_t> VelmoraRecord::TargetsOf(int row) const {
  if (KindOfRow(row) == RowKind::kAudio) return {kTargetVolume, kTargetPan};
  std::vector<int32_t> targets;
  if (row == kGlobalRow) {
    for (int macro = 0; macro < 8; ++macro) targets.push_back(GlobalParam::kMacro + macro);
    // The casts give the list a single element type; a braced list of different enums wouldn't
    // compile here.
    for (const int param :
         {static_cast<int>(kTargetPitchBend), static_cast<int>(kTargetModWheel),
          static_cast<int>(GlobalParam::kMasterVolume), static_cast<int>(GlobalParam::kMasterCutoff),
          static_cast<int>(GlobalParam::kMasterResonance)})
      targets.push_back(param);
    return targets;
  }
  // A block's row number is also its block number, so it goes into BlockParamIndex() as it is.
  for (const int param : {P::kCutoff, P::kVolume}) targets.push_back(BlockParamIndex(row, param));
  targets.insert(targets.end(), {kTargetPitchBend, kTargetModWheel});
  for (const int param : {P::kResonance, P::kPan, P::kTune, P::kAttack, P::kDecay, P::kSustain, P::kRelease})
    targets.push_back(BlockParamIndex(row, param));
  return targets;
}

}  // namespace editor
