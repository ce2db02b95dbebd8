/*
 * Gives the editor's song code its view of one Velmora instance behind the abstract SongServices.
 * The overrides cover the project and its history, the blocks, the track levels, the transport and
 * the samples, so a caller that holds the interface needs no knowledge of Velmora itself. The
 * object keeps no song data of its own: its one member is a reference to the instrument.
 */
#pragma once

#include "editor/song/song_services.h"

// The class holds just a reference, so this declaration is enough and including the header doesn't
// pull in the whole instrument.
class Velmora;

namespace editor {

class VelmoraSong final : public SongServices {
 public:
  explicit VelmoraSong(Velmora& velmora) : mVelmora(velmora) {}

  uint64_t EditGeneration() const override;
  // The project comes back by value, so what the caller does to it changes nothing here until it
  // is handed to UpdateMidiSequencerProject.
  velmora_seq::Project GetMidiSequencerProject(uint64_t* generation) const override;
  uint64_t UpdateMidiSequencerProject(const velmora_seq::Project& song, uint64_t baseGeneration) override;
  void RecordMidiSequencerHistory(const velmora_seq::Project& before, const velmora_seq::Project& after,
                                  bool editInProgress) override;
  void FlushMidiSequencerHistory() override;
  std::pair<int, int> GetMidiSeqTimeSignature() const override;
  double GetMidiSeqTempo() const override;
  void SetMidiSeqTempo(double bpm) override;
  void SetMidiSeqTimeSignature(int numerator, int denominator) override;
  double Swing() const override;
  velmora_seq::FileMusic& FromFiles() override;
  bool IsFactorySong() const override;
  // The action comes by reference to a function that may be a temporary, so whoever keeps it
  // beyond the call has to copy it.
  void RecordCopyAction(const std::function<void()>& action) override;

  velmora_seq::BlockTies Ties() const override;
  bool IsBlockModulator(int block) const override;
  bool HasListeningBlock() const override;
  std::pair<int, int> KeysOf(int block) const override;
  int BlocksOn() const override;
  bool AreDrums(int blocks) const override;
  void SwitchBlocksOn(int blocks, bool editInProgress) override;
  void SwitchBlocksOff(int blocks) override;
  int PlainBlocks() const override;
  void ResetOSCParameters(int blockMask) override;
  // Const for this object but not for the lane, which is the caller's and may be rewritten in
  // place. The result can be empty, so test it before use.
  std::optional<float> CarryLane(velmora_seq::AutomationEnvelope& lane, int fromBlock,
                                 int toBlock) const override;
  void SetTrackFocus(int block) override;
  void ClearTrackFocus() override;

  double TrackLevel(int row) const override;
  double DefaultTrackLevel(int row) const override;
  void SetTrackLevel(int row, double level) override;
  void FitTrackLevel(int row, double level) override;
  void BeginTrackLevel(int row) override;
  void EndTrackLevel(int row) override;
  float Meter(int row) const override;

  PlayMoment Now() const override;
  void SetMidiSequencerTransport(bool play, double beat) override;
  void SetMidiSequencerTransportLoop(double start, double end) override;
  void ScheduleMidiSequencerTransport(double beat, double quantum, double loopStart, double loopEnd) override;
  void ScheduleMidiSequencerTransportWithPlayOnce(double beat, double quantum, double playEnd,
                                                  double returnStart, double returnEnd) override;
  void CancelScheduledMidiSequencerTransport() override;
  void SetMidiSequencerPlayOnce(bool on, double playEnd, double returnStart, double returnEnd) override;
  void SetMidiSequencerInputMask(int tracks) override;
  void SendMidiSequencerEvent(int block, const iplug::IMidiMsg& msg, int lane) override;

  std::shared_ptr<const SampleBuffer> SampleOf(const std::string& path) override;
  void SetAudioTrackVolume(int track, float gain) override;
  void SetAudioTrackItemOffset(int track, int item, float beats) override;

  double Seconds() const override;
  void Tell(std::string_view problem) override;

 private:
  // Not owned: the instrument has to outlive this object.
  Velmora& mVelmora;
};

}  // namespace editor
