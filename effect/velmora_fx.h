#pragma once

#include <memory>
#include <mutex>

#include "effect/engine/effect_engine.h"
#include "effect/preset_manager.h"
#include "effect/state/editor_settings.h"
#include "effect/state/sound_state.h"
#include "framework/plugin/hosted_plugin.h"
#include "instrument/links/link_model.h"
#include "instrument/numbers/effect_ids.h"
#include "support/change_marks.h"
#include "support/change_queue.h"

namespace velmora_fx {

// The effect plug-in. Its engine belongs to the audio thread: values reach it as marks, everything else as
// finished changes, so nobody waits for anybody and no buffer is left out.
class VelmoraFX final : public iplug::HostedPlugin {
 public:
  explicit VelmoraFX(iplug::IProjectHost& host);
  ~VelmoraFX() override;

  // --- Sound
  void ProcessBlock(double** inputs, double** outputs, int nFrames) override;
  void OnReset() override;
  // Hosts send none: the layers are played by what runs the plug-in otherwise.
  void ProcessMidiMsg(const iplug::IMidiMsg& msg) override;
  int TailFrames() const override { return mEngine.TailFrames(); }
  float OutputLevel(int side) const { return mEngine.Level(side); }

  // --- The sound as it is edited, without its parameters [UI thread]. A host may bring another one at any
  // time and on any thread, so these are copies.
  uint32_t Edition() const { return mEdition; }  // another number after every change
  FXStages GetRows() const;
  void SetRows(const FXStages& rows);
  std::vector<Link> ListLinks() const;
  // Whether the effect would follow it. What older sounds have linked all the same stays.
  bool CanLink(const LinkSource& source, int param) const;
  bool SetLink(const LinkSource& source, int param, double amount);
  std::array<std::string, kLinkMacros> MacroNames() const;
  void SetMacroName(int macro, const std::string& name);
  std::array<LayerView, kNumBlocks> LayerViews() const;
  void ShowLayer(int layer, const LayerView& view);  // saved with the sound, but no change of it
  CustomWaveform LayerWave(int layer, int wave) const;
  void DrawLayerWave(int layer, int wave, std::vector<CustomWaveform::Point> points);
  void ResetToDefaults();
  // What is changed between these, the host hears of once.
  void BeginChange() { ++mOpenChanges; }
  void EndChange();
  // Plays another sound, and tells host and editor; OnPreset ends it. Gives the reason when it can't; then
  // nothing has changed.
  std::string LoadSound(const iplug::IByteChunk& chunk);
  // Whether a hand has changed the sound since a preset held it; what automation moves doesn't count.
  bool HasChanges() const { return mIsUnsaved; }  // [any thread]
  void OnSaved() { mIsUnsaved = false; }
  void OnPresetGone();                     // the file that held it
  void OnPreset(const std::string& path);  // what plays comes from this one now; empty: none
  PresetManager& Presets() { return mPresets; }

  // --- Copies between the layers, each one edit for the host [UI thread]. What doesn't exist copies nothing.
  void CopyOSCParams(int from, int to);
  void CopyVCFParams(int from, int to);
  void CopyARPParams(int from, int to);
  void CopyMIDIParams(int from, int to);
  void CopyLFOParams(int fromLayer, int fromLfo, int toLayer, int toLfo);  // fromLfo -1: all four
  struct WavePlace {
    int layer = 0;
    int lfo = -1;  // -1: the oscillator
    bool operator==(const WavePlace&) const = default;
  };
  void CopyWaveform(const WavePlace& from, const WavePlace& to);
  bool PlaysLayers() const { return mLayers; }  // once a note has come
  // Peaks of a layer's sound, falling slowly; 0 until notes have been played.
  float LayerLevel(int layer, int side) const { return mLayers ? mLayers->Level(layer, side) : 0; }
  // The step that its arpeggiator plays; -1: none.
  int LayerStep(int layer) const { return mLayers ? mLayers->PlayingStep(layer) : -1; }

  // --- State [any thread]
  bool SaveSound(iplug::IByteChunk& chunk) const;  // as a preset holds it
  // What a host's project holds: also which preset the sound comes from.
  bool SerializeState(iplug::IByteChunk& chunk) const override;
  // -1: this is no sound of the effect, and nothing has changed.
  int UnserializeState(const iplug::IByteChunk& chunk, int pos) override;

  // --- Host and editor
  void OnParamChange(int paramIdx) override { mChanged.Mark(paramIdx); }
  void BeforeParamChangeFromUI(int paramIdx) override { mBeforeHand = GetParam(paramIdx)->Value(); }
  void OnParamChangeUI(int paramIdx, iplug::EParamSource source) override;
  void OnValueFromHost(int paramIdx) override;
  void OnTurnedInHost(int) override { mIsUnsaved = true; }
  void OnIdle() override;
  void GetBusName(iplug::ERoute direction, int bus, int nBuses, std::string& name) const override;

  // --- Editor [UI thread]
  // Makes the editor, and lays it out.
  void SetEditorFactory(std::function<std::unique_ptr<iplug::IEditorView>()> make,
                        std::function<void(iplug::igraphics::IGraphics*)> layOut);
  std::function<void()> onIdle;      // of the open editor
  std::function<void()> onNewSound;  // another one plays, whoever brought it
  const LiveSources& Live() const { return mEngine.Live(); }
  // Size and scale of the next window, as they were chosen in any instance, or as they fit this screen.
  EditorSettings WindowSettings() const;
  void RememberWindow(const EditorSettings& settings);
  std::pair<int, int> EditorSize() const override;

 private:
  template <class F>
  void Change(F&& change) {
    mQueue.Free();
    mQueue.Post(std::forward<F>(change));
  }
  void TakeChanges();
  void TellAll();
  void Changed();  // something that no parameter tells
  bool IsFirstSound() const;
  std::string PresetPath() const;
  void Adopt(const SoundState& state, const LinkTables& links);
  void SendRows();
  void SendLinks();
  void SendWaves();
  void MakeRoom();
  // The layers (layer_notes.cpp)
  void MakeLayers();
  void PlayWaiting();
  void SendLayerLinks();
  void SendLayerWaves();
  // Copies (layer_copies.cpp)
  void CopyValues(int from, int fromParam, int to, int toParam, int count);
  void CopyWave(int from, int fromWave, int to, int toWave);
  void TellCopied();

  EffectEngine mEngine;
  ChangeMarks<kNumEffectParams> mChanged;
  ChangeQueue mQueue;
  // Held for as long as the values of another sound take to be stored. The audio thread only tries it, and
  // plays on with the old ones; an export waits.
  std::mutex mDoor;
  double mBeat = 0;  // of the free clock

  // Notes that wait for the layers, which are made when the first one comes.
  static constexpr size_t kMostWaiting = 256;
  std::vector<iplug::IMidiMsg> mWaiting;  // [audio thread]
  std::atomic<bool> mWantsLayers{false};
  Layers* mLayers = nullptr;                                                 // the engine's
  std::array<std::array<CustomWaveform::Table, 5>, kNumBlocks> mLayerWaves;  // that they have

  mutable std::mutex mStateMutex;  // hosts save on any thread
  SoundState mState;
  std::string mPreset;  // in their folder
  LinkModel mLinks{kVelmoraFXParams};
  int mOpenChanges = 0;
  bool mHasChanged = false;
  double mBeforeHand = 0;  // the value of what a hand is turning
  std::atomic<bool> mIsUnsaved{false};
  int mRoom = 0;  // frames of an echo that were made aside
  std::atomic<uint32_t> mEdition{0};
  std::atomic<bool> mIsNewSound{false};

  PresetManager mPresets{*this};
};

}  // namespace velmora_fx
