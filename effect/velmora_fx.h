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
  int TailFrames() const override { return mEngine.TailFrames(); }
  float OutputLevel(int side) const { return mEngine.Level(side); }

  // --- The sound as it is edited [UI thread]
  const FXStages& GetRows() const { return mState.rows; }
  void SetRows(const FXStages& rows);
  const LinkModel& Links() const { return mLinks; }
  bool SetLink(const LinkSource& source, int param, double amount);
  const std::string& MacroName(int macro) const { return mState.macroNames[macro]; }
  void SetMacroName(int macro, const std::string& name);
  void ResetToDefaults();
  // Plays another sound, and tells host and editor. Gives the reason when it can't; then nothing has changed.
  std::string LoadSound(const iplug::IByteChunk& chunk);
  PresetManager& Presets() { return mPresets; }

  // --- State [any thread]
  bool SerializeState(iplug::IByteChunk& chunk) const override;
  // -1: this is no sound of the effect, and nothing has changed.
  int UnserializeState(const iplug::IByteChunk& chunk, int pos) override;

  // --- Host and editor
  void OnParamChange(int paramIdx) override { mChanged.Mark(paramIdx); }
  void OnIdle() override { mQueue.Free(); }
  void OnUIClose() override;
  void GetBusName(iplug::ERoute direction, int bus, int nBuses, std::string& name) const override;
  std::pair<int, int> EditorSize() const override;

 private:
  template <class F>
  void Change(F&& change) {
    mQueue.Free();
    mQueue.Post(std::forward<F>(change));
  }
  void TakeChanges();
  void TellAll();
  void Adopt(const SoundState& state, const LinkTables& links);
  void SendRows();
  void SendLinks();
  void SendWaves();
  float EditorScale() const;
  void LayOut(iplug::igraphics::IGraphics& g);

  EffectEngine mEngine;
  ChangeMarks<kNumEffectParams> mChanged;
  ChangeQueue mQueue;
  // Held for as long as the values of another sound take to be stored. The audio thread only tries it, and
  // plays on with the old ones; an export waits.
  std::mutex mDoor;
  double mBeat = 0;  // of the free clock

  mutable std::mutex mStateMutex;  // hosts save on any thread
  SoundState mState;
  LinkModel mLinks{kVelmoraFXParams};
  EditorSettings mSettings;
  PresetManager mPresets{*this};
};

}  // namespace velmora_fx
