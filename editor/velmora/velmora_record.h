/*
 * One object stands behind two interfaces of the song editor, one for recording and one for
 * automation lanes. Both work on the same instrument, which is held by reference and must outlive
 * it. Apart from a count of calls without microphone input it keeps no state of its own.
 */
#pragma once

#include "editor/song/lane_services.h"
#include "editor/song/record_services.h"

class Velmora;

namespace editor {

class VelmoraRecord final : public RecordServices, public LaneServices {
 public:
  explicit VelmoraRecord(Velmora& velmora) : mVelmora(velmora) {}

  velmora_seq::SongTime Now() const override;
  uint64_t Installs() const override;
  bool ReadMidiSequencerInput(PlayedInput& input) override;

  double WheelInHand(int32_t target, int block) const override;

  bool IsRecording() const override;
  void SetMidiSeqRecording(bool on) override;
  bool IsCountingIn() const override;
  int CountedBeat() const override;
  void StartMidiSeqMetronomeCountIn(double beat) override;
  void CancelMidiSeqMetronomeCountIn() override;
  bool HasMetronome() const override;
  void SetMetronome(bool on) override;
  bool CountsIn() const override;
  void SetCountIn(bool on) override;

  int ArmedRows() const override;
  void ArmRow(int row, bool on) override;

  bool IsMicArmed() const override;
  void SetMidiSeqMicArmed(bool on) override;
  // Belongs in a regular tick: only here is mDeafTicks counted and set back, so irregular calls
  // shift the moment of the warning.
  std::vector<velmora_seq::Item> DrainMidiSeqMicRecording() override;
  bool IsMidiSeqMicTakeWaiting() const override;

  std::string NameOfTarget(int32_t target) const override;
  std::string TextOf(int32_t target, float value) const override;
  float ValueOf(int32_t target) const override;
  // Empty when the target has no zero between its two ends.
  std::optional<float> ZeroOf(int32_t target) const override;
  std::vector<int32_t> TargetsOf(int row) const override;

 private:
  void TellNoInput();

  Velmora& mVelmora;
  int mDeafTicks = 0;  // of a take without an input
};

}  // namespace editor
