#pragma once

#include <functional>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "instrument/core/song/sequencer_state.h"

class ClipSamples;
class ISequencerEditor;
class MicTake;
class SongPlayer;
class Velmora;
struct MidiSequencerInput;
struct PlayedTrack;
struct SampleBuffer;
struct SongTiming;
namespace iplug {
struct IMidiMsg;
}
namespace velmora_seq {
struct AudioTrack;
struct BlockTies;
class FileMusic;
struct Item;
struct Project;
class Transport;
}  // namespace velmora_seq

// All that is done with the song: its transport, its tempo, its tracks, and what records it. Beats are
// quarter notes. Unless a line says otherwise, operations belong to the UI thread.
class SongDesk {
 public:
  // The other one lends its clips, null for none; then it has to live longer.
  SongDesk(Velmora& velmora, const SongDesk* lender);
  ~SongDesk();

  void SetMidiSequencerTransport(bool play, double beat);
  void SetMidiSequencerTransportLoop(double start, double end);
  void ScheduleMidiSequencerTransport(double beat, double quantum, double loopStart, double loopEnd);
  void ScheduleMidiSequencerTransportWithPlayOnce(double beat, double quantum, double playEnd,
                                                  double returnStart, double returnEnd);
  void CancelScheduledMidiSequencerTransport();
  bool HasScheduledMidiSequencerTransport() const;
  double GetScheduledMidiSequencerBeat() const;  // -1 none
  void SetMidiSequencerPlayOnce(bool on, double playEnd, double returnStart, double returnEnd);
  bool IsMidiSeqPlayOnceActive() const;
  double GetMidiSeqTempo() const;
  void SetMidiSeqTempo(double bpm);
  void BeginWithTempo(double bpm);  // as the settings remember it. Nothing plays yet
  std::pair<int, int> GetMidiSeqTimeSignature() const;
  void SetMidiSeqTimeSignature(int numerator, int denominator);
  SongTiming Timing() const;
  void SetTiming(const SongTiming& timing);
  // Undo never touches the tempo and the meter, unless the edit that is open says so before it changes them.
  void KeepTimingInStep();
  // The song. An editor works on a copy, and hands it back with the number of the edit that it knows.
  velmora_seq::Project GetMidiSequencerProject(uint64_t* generation = nullptr) const;
  // Gives the number of this edit, or 0 when the song doesn't fit (see limits.h) or was changed meanwhile:
  // then nothing happens. 0 in place of the known edit installs in any case. The song brings its tempo.
  uint64_t UpdateMidiSequencerProject(velmora_seq::Project project, uint64_t baseGeneration);
  // What files have brought into it. Another sound's song begins without.
  velmora_seq::FileMusic& FromFiles() { return *mFromFiles; }
  void SetMidiSeqRecording(bool on);
  void SetMidiSeqMicArmed(bool on);
  void StartMidiSeqMetronomeCountIn(double startBeat);
  void CancelMidiSeqMetronomeCountIn();
  // Blocks that live keys play while the song takes them, and whose tracks record them, bit by bit. -1: it
  // doesn't take them, 0: they play all blocks, and none records.
  void SetMidiSequencerInputMask(int tracks);
  bool ReadMidiSequencerInput(MidiSequencerInput& input);  // the next key or wheel, false for none
  void SendMidiSequencerEvent(int block, const iplug::IMidiMsg& msg, int lane);
  void SetMidiSequencerSidechainGate(bool on);
  void SyncMidiSequencerOscSolo(int block);
  // After routes have changed: the song's links follow, as part of the same edit.
  void SyncSequencerCarrierModulatorRouting();
  void KeepRoutes();  // those of a sound that brings its own song
  // For music that has come to their tracks or left them, in the same undo step; see
  // RecordMidiSequencerHistory.
  void SwitchBlocks(int blocks, bool on, bool editInProgress);
  void FitLevel(int block, double level);  // 0 to 1 of its knob's way; no hand's move
  velmora_seq::BlockTies GetBlockTies() const;
  // The tracks that belong together with the block's. Arpeggiators tie them for who plays, not for clips.
  uint32_t GetLinkedOscMask(int block, bool withArpeggiators = false) const;
  // With the blocks that belong to it.
  void SetOscParamRecordActive(int block, bool on);
  bool GetOscParamRecordActive(int block) const;
  void SetGlobalParamRecordActive(bool on);
  bool GetGlobalParamRecordActive() const;
  bool HasAnyOscParamRecordActive() const;
  void ArmParamRecord(int tracks, bool on);  // exactly these, bit by bit
  void RecordTouchedSequencerParameter(int param);
  void SetAudioTrackVolume(int track, float gain);
  void SetAudioTrackMute(int track, bool on);
  void SetAudioTrackSolo(int track, bool on);
  void SetAudioTrackItemOffset(int track, int item, float beats);
  // The decoded file of a clip, null when it can't be read. Waits for it when it is new.
  std::shared_ptr<const SampleBuffer> GetAudioTrackSampleBuffer(const std::string& path);
  // The same without waiting: null until it is decoded.
  std::shared_ptr<const SampleBuffer> FindAudioTrackSample(const std::string& path) const;
  void ClearAudioTrackSampleCache();
  struct SynthAudioTrackInfo {
    int index = 0;
    std::string name;
    bool available = false;
  };
  std::vector<SynthAudioTrackInfo> GetSynthAudioTracks() const;
  // Clips of the microphone that are on disk since the last call; `message` says what went wrong.
  std::vector<velmora_seq::Item> DrainMidiSeqMicRecording(std::string& message);
  bool IsMidiSeqMicTakeWaiting() const;  // there is something to drain
  bool IsSungTo() const;                 // a voice is on its way into the song

  void SetSequencerEditor(ISequencerEditor* editor) { mSequencerEditor = editor; }
  ISequencerEditor* Editor() const { return mSequencerEditor; }  // null while none is open
  // Sends a command to the song's transport; until it arrives, everybody sees where it will lead.
  void Conduct(const SongMoment& expected, std::function<void(velmora_seq::Transport&)> command);
  SequencerState mSequencer;
  // What plays it. [with the state lock held]
  SongPlayer& Player() { return *mSongPlayer; }
  ClipSamples& Clips() { return *mClipSamples; }
  MicTake& Mic() { return *mMicTake; }

 private:
  void ChangeAudioTrack(int track, const std::function<void(velmora_seq::AudioTrack&)>& edit,
                        std::function<void(SongPlayer&, PlayedTrack&)> follow);
  void SendClips();  // with the tempo, which they follow

  Velmora& mVelmora;
  const std::shared_ptr<ClipSamples> mClipSamples;
  const std::unique_ptr<MicTake> mMicTake;
  const std::unique_ptr<SongPlayer> mSongPlayer;
  const std::unique_ptr<velmora_seq::Project> mSong;  // as the editors have it
  const std::unique_ptr<velmora_seq::FileMusic> mFromFiles;
  ISequencerEditor* mSequencerEditor = nullptr;
};
