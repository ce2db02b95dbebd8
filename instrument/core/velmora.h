#pragma once

#include <array>
#include <bitset>
#include <chrono>
#include <functional>
#include <memory>
#include <mutex>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "framework/plugin/plugin.h"
#include "instrument/core/performance/play_modes.h"
#include "instrument/core/state/autosave_rule.h"
#include "instrument/effects/chain/fx_stages.h"
#include "instrument/effects/slots.h"
#include "instrument/numbers/param_ids.h"
#include "support/change_marks.h"
#include "support/change_queue.h"
#include "support/state_lock.h"

template <class Sample>
class VelmoraDSP;
class AudioEngine;
class AutosaveFile;
class EffectsPart;
class FactoryContent;
class IEditorLink;
class LinkModel;
class MidiDispatch;
class SpectralAudioRingBuffer;
class OfflineRender;
class OutputRecorder;
class OutputRecording;
class PresetManager;
class SampleDesk;
class SongDesk;
class TapTempoFinder;
class WaitingMidi;
class WorkerQueue;
struct DataFolders;
struct DisplayPreviews;
struct EngineView;
struct LinkSource;
struct LinkTables;
struct LoadedSample;
struct SampleBuffer;
struct EditState;
struct ParamHistoryStep;
struct Settings;
struct SoundDetails;
struct SoundOutcome;
struct SoundRecord;
struct WaveRecord;
namespace velmora_seq {
struct Project;
}

// The instrument: eight oscillator blocks, what plays them, and what is remembered. A host gives it MIDI and
// asks for sound (see iplug::Plugin); everything else reaches it through the operations below.
//
// They are grouped by their subject; a group's bodies share a file in this folder. Blocks count from 0; an
// index that doesn't exist changes nothing. Unless a line says otherwise, operations belong to the UI thread.
class Velmora final : public iplug::Plugin {
 public:
  explicit Velmora(const iplug::InstanceInfo& info);
  ~Velmora() override;

  // --- Host ------------------------------------------------------------------------------------------------
  void ProcessBlock(double** inputs, double** outputs, int nFrames) override;
  void ProcessMidiMsg(const iplug::IMidiMsg& msg) override;
  void OnReset() override;
  void OnParamChange(int paramIdx) override;
  void OnIdle() override;
  void OnUIClose() override { CancelOfflineRender(true); }  // nobody sees it any more

  bool IsRenderingOffline() const override { return mRenderThread.load() != std::thread::id(); }

  // --- Doors to the sound ----------------------------------------------------------------------------------
  // A parameter needs nothing but its value and OnParamChange. Everything else goes through here: the call is
  // carried out at the start of the next buffer with the state lock held, or at once when no stream runs. It
  // brings what it needs and takes away what it replaces, as ChangeQueue says.
  template <class F>
  void Change(F&& change) {
    if (mStateLock.IsHeldHere()) {
      mChanges.Run();
      change();
      return;
    }
    mChanges.Post(std::forward<F>(change));
    if (!IsStreamRunning()) CatchUp();
  }
  // While it lives, the sound stays as it is; then all that was changed arrives in one buffer.
  class WholeState {
   public:
    explicit WholeState(Velmora& velmora);
    ~WholeState();
    WholeState(const WholeState&) = delete;
    WholeState& operator=(const WholeState&) = delete;

   private:
    Velmora& mVelmora;
  };
  // While it lives, only this thread renders: the device is silent, and its keys do nothing.
  class RenderAlone {
   public:
    explicit RenderAlone(Velmora& velmora);
    ~RenderAlone();
    RenderAlone(const RenderAlone&) = delete;
    RenderAlone& operator=(const RenderAlone&) = delete;

   private:
    Velmora& mVelmora;
  };
  // What the sound shows. [any thread]
  const EngineView& View() const { return *mView; }
  SpectralAudioRingBuffer& Spectrum();  // for the one that draws it
  // What plays, and who plays it. [with the state lock held]
  AudioEngine& Engine() { return *mEngine; }
  MidiDispatch& Keys() { return *mKeys; }

  // --- Editor ----------------------------------------------------------------------------------------------
  // How a window is made and filled. The link is null while none is open.
  void SetEditorFactory(std::function<std::unique_ptr<iplug::IEditorView>()> makeGraphics,
                        std::function<void(iplug::igraphics::IGraphics*)> layout);
  void SetEditorLink(IEditorLink* link) { mEditorLink = link; }
  void RedrawEditor() const;
  // Says on the terminal what went wrong, each thing once. [any thread]
  void Report(const std::string& problem);
  // What the user has to know, as a message box. It waits until there is a window. [any thread]
  void Tell(const std::string& caption, const std::string& text);

  // --- Engine ----------------------------------------------------------------------------------------------
  void Panic();

  // --- Playing: scales, chords, hold, focus, arpeggiators (performance/) -----------------------------------
  void SendPlayModes();  // after a change of mModes
  void SetScale(int root, int scale);
  bool IsNoteInScale(int note) const;
  static const char* GetScaleName(int scale);
  int SnapNoteToScale(int note) const;
  void SetHold(bool on);
  void ToggleHold() { SetHold(!IsHoldActive()); }
  bool IsHoldActive() const;
  void SetHoldOneKeyFlip(bool on);
  bool IsRecordingChord() const;
  void StartChordRecording();
  void StopChordRecording();
  void ClearRecordedChord();
  void SetRecordedChord(const std::vector<int>& intervals, bool chordMode);
  void SetChordModeActive(bool on);
  bool ShouldFlipHeldKeys() const;  // the next key replaces those that are held
  bool IsKeyVisuallyPressed(int key) const;
  bool IsChordRootKeyHeld(int note) const;
  bool IsChordVoiceKeyHeld(int note) const;
  bool AreAnyKeysOrSequencerActive() const;
  void SetTrackFocus(int block);
  void RefreshTrackFocus();
  void ClearTrackFocus();
  // Lets a block play another one's pattern on its own keys; -1 for none.
  void SetArpSource(int block, int source);
  int GetArpMidiSource(int block) const;  // the block whose arpeggiator this one follows, or itself
  void TapTempo(std::chrono::steady_clock::time_point now);

  // --- Recording of the output, into a file ----------------------------------------------------------------
  void ToggleRecording();
  void FinishRecordings();             // waits until they are saved
  double GetRecordingSeconds() const;  // -1 while none runs
  std::string TakeSavedRecording();    // the path of one that was saved since this was last asked

  // --- Desks ----------------------------------------------------------------------------------------------
  // Operations that belong together have a desk of their own: song/song_desk.h and state/sample_desk.h.
  SongDesk& Song() { return *mSongDesk; }
  const SongDesk& Song() const { return *mSongDesk; }
  SampleDesk& Samples() { return *mSampleDesk; }
  const SampleDesk& Samples() const { return *mSampleDesk; }

  // --- Modulation links and routing ------------------------------------------------------------------------
  bool IsBlockModulator(int block) const;
  double GetLiveMacroValue(int macro) const;  // with all that moves it, -1 to 1
  // One link, as link_model.h has it. False when nothing changed.
  bool SetLink(const LinkSource& source, int param, double amount);
  bool ToggleLink(const LinkSource& source, int param);
  void SetLinks(const LinkTables& tables);  // all of them
  const LinkModel& Links() const { return *mLinks; }
  void SwapCarrierModulatorRouting(int modulator, int carrier);

  // --- Effects ---------------------------------------------------------------------------------------------
  // The pedals in their order. Units are made here; the sound only swaps them in.
  void SetFXStages(const FXStages& stages);
  const FXStages& GetFXStages() const;
  // "SUM": the blocks share a pedal's effect instead of having one each.
  void SetPedalSum(int slot, bool on);
  bool GetPedalSum(int slot) const;
  void SetFXBypassed(bool on);
  bool IsFXBypassed() const { return mFXBypassed; }
  // Each begins with the values that are set, and without echoes. Not softly where all other sound ends too.
  void RenewEffects(bool softly = true);

  // --- Previews and live capture ---------------------------------------------------------------------------
  // Samples are interleaved; start and end are fractions of them.
  void PlayPreview(const std::vector<float>& samples, int channels, double sampleRate, double start,
                   double end);
  void PlayPreview(std::shared_ptr<const SampleBuffer> sound, double start, double end);  // without a copy
  void MovePreview(const SampleBuffer& sound, double start, double end);                  // while it plays
  void StopPreview();
  bool IsPreviewPlaying() const;
  int GetPreviewPlayPos() const;  // in frames, -1 stopped
  bool BeginLiveVideoAudioCapture(int block);
  void EndLiveVideoAudioCapture();
  size_t DrainLiveVideoAudio(std::vector<float>& interleaved, size_t maxFrames, std::vector<float>* cursors);
  // While an envelope or filter knob is moved, and a moment longer, the block's display shows its curve.
  enum EOscPreviewType { kNoPreview, kAmpEnvelope, kFilterEnvelope, kFilterResponse };
  void TriggerOscPreview(int block, EOscPreviewType type, int paramIdx, bool gesture);
  void EndOscPreviewGesture(int block, int paramIdx);
  void CancelOscPreview(int block);
  void TriggerLfoAdsrPreview(int block, int lfo, int paramIdx, bool gesture);
  void EndLfoAdsrPreviewGesture(int block, int lfo, int paramIdx);
  void CancelLfoAdsrPreview(int block, int lfo);
  const DisplayPreviews& GetDisplayPreviews() const { return *mDisplayPreviews; }

  // --- The sound as a whole (state/) -----------------------------------------------------------------------
  // Everything that is saved, as one value. Without the song it is quick.
  std::unique_ptr<SoundRecord> CurrentSound(bool withSong = true) const;
  // Puts a whole sound in place. The old one plays until the new one is ready; then notes end softly. When it
  // was loaded, the user hears which samples are missing.
  void PutSound(std::unique_ptr<SoundRecord> sound, bool isLoaded = true);
  bool SerializeState(iplug::IByteChunk& chunk) const override;
  int UnserializeState(const iplug::IByteChunk& chunk, int pos) override;
  // The same, and what became of it. The user is told what matters.
  SoundOutcome RestoreState(const iplug::IByteChunk& chunk, int pos = 0);
  void ResetToDefaults();

  std::string GetAutosavePresetPath() const;
  void SaveAutosavePreset();  // in the background
  bool FinishAutosave();      // waits for it; false when it failed
  void LoadAutosavePreset();
  void CheckPeriodicAutosave();
  void Autosave() override { SaveAutosavePreset(); }
  // Whether something would be lost if another sound came now: whether this one differs from what its
  // preset's file holds, or without a preset from the one that came last. Sets mPresetModified, which is
  // quick to read and nearly always right.
  bool HasChanges();
  // Whether what was played, sung or drawn in the song belongs to that. Another tempo or knob doesn't.
  bool HasSongChanges() const;

  // --- Editing and undo (state/) ---------------------------------------------------------------------------
  // All that is changed while it lives is one undo step: parameters, waves, samples, links and the song. In
  // another one it belongs to that one's step. What ends as it began leaves no trace.
  class EditScope {
   public:
    explicit EditScope(Velmora& velmora) : mVelmora(velmora) { mVelmora.BeginEdit(); }
    ~EditScope() { mVelmora.EndEdit(); }
    EditScope(const EditScope&) = delete;
    EditScope& operator=(const EditScope&) = delete;

   private:
    Velmora& mVelmora;
  };
  // The door for all that is no parameter: the order of the pedals, names, pages, speeds of films. Change in
  // the record what you like, but for the song; it is heard, seen and saved, and is one undo step.
  //
  //   velmora.EditSound([&](SoundRecord& sound) { sound.details.macroNames[2] = "Breath"; });
  //
  // What is new in a sound begins in sound_details.h. What shall be no step is written to mDetails itself.
  void EditSound(const std::function<void(SoundRecord&)>& edit);
  // A drawn wave: 0 to 3 of the block's LFOs, 4 of its oscillator.
  void SetWave(int block, int wave, const WaveRecord& drawn);

  void BeginInformHostOfParamChangeFromUI(int paramIdx) override;  // a drag begins
  void EndInformHostOfParamChangeFromUI(int paramIdx) override;
  void OnParamChangeUI(int paramIdx, iplug::EParamSource source) override;
  void BeforeParamChangeFromUI(int paramIdx) override;
  void CommitActiveGesture();
  void ClearHistory();
  void RecordCopyAction(const std::function<void()>& action);  // one undo step for all that it changes
  void OnEdited() { mPresetModified = true; }  // after each change of what is saved, also if it is no step
  // Commits of the sequencer's editor. Those made while an edit goes on there become one step at its end.
  void RecordMidiSequencerHistory(const velmora_seq::Project& before, const velmora_seq::Project& after,
                                  bool editInProgress);
  void FlushMidiSequencerHistory();
  bool CanUndo() const;
  bool CanRedo() const;
  bool UndoParamChange();
  bool RedoParamChange();

  void ResetOSCParameters(int blockMask);
  void CopyAllParams(int from, int to);
  void CopyOSCParams(int from, int to);
  void CopyVCFParams(int from, int to);
  void CopyLFOParams(int fromBlock, int fromLfo, int toBlock, int toLfo);  // fromLfo -1: all four
  void CopyARPParams(int from, int to);
  void CopyMIDIParams(int from, int to);
  void CopyMicrotuningParams(int from, int to);
  void CopyWaveform(int fromBlock, bool fromIsLfo, int fromLfo, int toBlock, bool toIsLfo, int toLfo);

  // --- Settings and folders --------------------------------------------------------------------------------
  // The one way to change what settings.ini remembers: it acts at once, and is saved. False when it can't be
  // written. (A tempo goes through SetMidiSeqTempo, and is saved with SaveSettings.)
  bool ChangeSettings(const std::function<void(Settings&)>& change);
  std::string GetSettingsPath() const;
  void LoadSettings();
  bool SaveSettings();
  void EnsureFolderStructure();
  void InstallBundledFactoryContent();

  // --- Presets and renders ---------------------------------------------------------------------------------
  PresetManager& Presets() { return *mPresets; }
  bool ImportPresetFile(const std::string& path);
  // Exports ask where to, and write when the user has answered. False when there is nothing to export, or no
  // editor to ask.
  bool ExportSampleFile(int block);                      // what the block plays, as a WAV
  bool ExportSampleFilePath(const std::string& sample);  // the file as it is
  bool ExportPresetFilePath(const std::string& preset);  // with all that it plays
  bool ExportAllUserSamplesToZip();
  std::string GetRenderPresetName() const;
  // Plays these beats into a file, and is silent meanwhile; then the song stands as it did before. While a
  // render runs, another start does nothing. `progress` and `done` run on the render's own thread, which
  // can't start or cancel one. What the song will play itself leaves out "Master Vol", since it goes through
  // that again.
  void StartOfflineRender(float startBeat, float endBeat, const std::string& path,
                          std::function<void(float)> progress, std::function<void(bool)> done, bool video,
                          bool isForSong = false);
  void CancelOfflineRender(bool wait);
  const OfflineRender* GetOfflineRender() const { return mRender.get(); }  // the last one; null without any

 private:
  const std::unique_ptr<Settings> mOwnSettings;  // before the reference to them

 public:
  // --- What is remembered ----------------------------------------------------------------------------------
  VelmoraDSP<double>& Block(int block);
  const VelmoraDSP<double>& Block(int block) const;
  // Rounded switches and plain values of a block's parameters.
  bool BlockSwitch(int block, int param) const { return GetParam(BlockParamIndex(block, param))->Bool(); }
  double BlockValue(int block, int param) const { return GetParam(BlockParamIndex(block, param))->Value(); }

  const Settings& mSettings;
  PlayModes mModes;
  std::unique_ptr<SoundDetails> mDetails;
  const std::unique_ptr<const DataFolders> mFolders;
  std::atomic<bool> mPresetModified{false};  // what the title shows; see OnEdited and HasChanges
  std::atomic<bool> mApplyingState{false};   // a saved sound or the defaults are being put in place
  mutable StateLock mStateLock;

 private:
  friend class PresetManager;
  friend class SampleDesk;
  friend class SongDesk;

  // With the user's folders left alone; the other instrument lends its clips, and has to live longer.
  Velmora(const iplug::InstanceInfo& info, const Velmora* lender);
  // Makes one that sounds and plays as this one does now, for a render. [any thread]
  std::function<std::unique_ptr<Velmora>()> Copier(bool hasMasterVolume) const;
  bool IsRenderRunning() const;
  // Both channels of each direction, null where nothing is connected; at most 1,024 frames.
  void ProcessSlice(double** inputs, double** outputs, int nFrames);
  void ApplySettings();  // brings them to the engine, as the next three do
  void UpdateOversampling();
  void UpdateDCBlocker();
  void PropagateEffectiveTuning();
  void ShowCurveOf(int param);
  void LeaveCurveOf(int param);
  void ExpirePreviews();
  void ChangeOthers(int param);                 // what follows from its new value
  void SetOtherParam(int param, double value);  // because another one changed
  void SendChangedModes();
  void SyncLinkedArpeggiators();  // after a change of the blocks' arpSource
  void FollowArpSwitches();
  void SnapLoop(int block);
  bool IsStreamRunning() const;
  void CatchUp();    // for the stream that doesn't run
  void SendLinks();  // those that changed
  // With the state lock held.
  void Automate(int param, double normalized);
  void TakeForSong(int param, double value);
  void GiveBack(int param);
  void GiveAllBack();
  void HearGivenBack();
  void TurnBySong(int param, double value);
  void TakeChanges();
  void TakeParam(int param);

  void PutSound(std::unique_ptr<SoundRecord> sound, std::vector<LoadedSample> samples);
  void PutWave(int block, int wave, const WaveRecord& drawn);
  void PutDetails(const SoundDetails& details);
  void PutKeys(const SoundKeys& keys);
  void ArrangePedals();
  bool MoveInHistory(bool forwards);
  void ApplyStep(const ParamHistoryStep& step, bool forwards);
  void ReadCurrentSound(SoundRecord& sound) const;  // all but the song
  std::unique_ptr<SoundRecord> SoundWithRecorded() const;
  bool IsSavedAs(const SoundRecord& saved, const SoundRecord& now) const;
  void KeepFormerPreset(const FactoryContent& content) const;
  bool IsHeld(const SoundRecord& now, const std::function<void(SoundRecord& saved)>& adapt = nullptr) const;
  double HandValue(int param) const;  // where a hand has left it, wherever the song turns it now
  void ForgetSongValues();
  void BeginEdit();
  void EndEdit();
  bool IsRecordingEdits() const;
  void CopyBetweenBlocks(void (*copy)(SoundRecord&, int, int), int from, int to);
  void NoteFollowingParam(int param, double before);
  void FinishEdits();
  void ShowNextMessage();
  void TellOutcome(const SoundOutcome& sound);
  void KeepUnreadAutosave(const std::string& problem);
  void GiveBackMoved(const std::vector<int>& params, SoundRecord& sound) const;

  const std::unique_ptr<LinkModel> mLinks;
  const std::unique_ptr<EngineView> mView;
  const std::unique_ptr<AudioEngine> mEngine;
  const std::unique_ptr<MidiDispatch> mKeys;
  const std::unique_ptr<EffectsPart> mEffects;
  const std::unique_ptr<SampleDesk> mSampleDesk;
  const std::unique_ptr<SongDesk> mSongDesk;
  const std::unique_ptr<TapTempoFinder> mTaps;
  std::array<std::atomic<bool>, kNumParams> mParamsHeld{};  // by hands, so the song leaves them alone
  std::array<std::atomic<double>, kNumParams> mSongValues;  // what the song has set last, NaN for nothing
  std::array<std::atomic<double>, kNumParams> mHandValues;  // what it found there, likewise
  std::bitset<kFXSlots> mPedalsMade;                        // those that the chain has or will have
  bool mFXBypassed = false;
  std::array<std::atomic<int>, 8> mArpLeaders{0, 1, 2, 3, 4, 5, 6, 7};
  const std::unique_ptr<WaitingMidi> mWaitingMidi;
  ChangeQueue mChanges;
  ChangeMarks<kNumParams> mChangedParams;
  std::atomic<int64_t> mPosition{0};             // frames since the start, silent ones too
  std::atomic<int64_t> mLastSlice{INT64_MIN};    // nanoseconds
  std::atomic<std::thread::id> mRenderThread{};  // the one of RenderAlone

  const std::unique_ptr<PresetManager> mPresets;
  std::unique_ptr<SoundRecord> mStart;  // the sound that came last without a preset; null: nothing holds it
  AutosaveRule mAutosave;
  const std::unique_ptr<DisplayPreviews> mDisplayPreviews;
  int mPreviewId = 0, mPreviewStart = -1;  // of the sound that PlayPreview was given last

  const std::unique_ptr<EditState> mEdits;

  IEditorLink* mEditorLink = nullptr;
  std::mutex mReportMutex;
  std::set<std::string> mReported;
  std::vector<std::pair<std::string, std::string>> mMessages;  // captions and texts that wait

  // The last ones, since they may have something to report.
  const std::unique_ptr<OutputRecorder> mRecorder;
  std::shared_ptr<OutputRecording> mRecording;
  std::atomic<bool> mSaveFailed{false};
  const std::unique_ptr<AutosaveFile> mAutosaveFile;  // of the saver's thread
  const std::unique_ptr<WorkerQueue> mSaver;
  std::unique_ptr<OfflineRender> mRender;
};

std::unique_ptr<Velmora> MakePlug(const iplug::InstanceInfo& info);
