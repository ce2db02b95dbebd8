/*
 * Stands between the keys with their panel and the instrument, for notes, chords, scales, tempo
 * and recording. It keeps no playing state of its own, so the answers follow the instrument even
 * when something else has changed it.
 */
#pragma once

#include <functional>

#include "editor/services/key_services.h"

// Declared outside the namespace, as inside it the name would mean another class, editor::Velmora.
class Velmora;

namespace editor {

class VelmoraKeys final : public KeyServices {
 public:
  VelmoraKeys(Velmora& velmora, std::function<void()> releaseAll)
      : mVelmora(velmora), mReleaseAll(std::move(releaseAll)) {}

  int SnapToScale(int note) const override;
  KeyLook LookOf(int note) const override;
  // The function comes from the owner and has to be set, since calling an empty one throws.
  void ReleaseAll() override { mReleaseAll(); }

  double PitchWheel() const override;
  double ModWheel() const override;

  PlayingMode Mode() const override;
  void SetHold(bool on) override;
  void SetOneKeyFlip(bool on) override;
  void RecordChord(bool on) override;
  void PlayChord(bool on) override;
  void ClearChord() override;
  void SetScale(int root, int scale) override;

  void ClearTrackFocus() override;

  double Tempo() const override;
  void SetTempo(double bpm) override;
  void TapTempo(double seconds) override;
  BarMeter Meter() const override;
  bool SetMeter(const BarMeter& meter) override;

  bool IsSongPlaying() const override;
  bool IsSongRecording() const override;
  bool HasSong() const override;

  void ToggleRecording() override;
  double RecordedSeconds() const override;
  std::string TakeSavedRecording() override;
  bool HearsMicrophone() const override;

 protected:
  void PlayNote(int note, int velocity) override;

 private:
  // Runs the change as one step to undo; setters whose effect is remembered with the sound belong
  // in here.
  void Edit(const std::function<void()>& change);

  Velmora& mVelmora;
  std::function<void()> mReleaseAll;
};

}  // namespace editor
