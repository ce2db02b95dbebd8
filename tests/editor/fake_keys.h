/*
 * Stands in for the services behind the keys: struck and released notes go into one text, switches
 * are kept in one mode that can be read back, and the rest gives fixed answers or does nothing.
 */
#pragma once

#include <string>
#include <utility>

#include "editor/services/key_services.h"

namespace editor {

// Writes down what it is asked to play.
struct FakeKeys final : KeyServices {
  std::string played;
  int scaleShift = 0;
  PlayingMode mode;

  void PlayNote(int note, int velocity) override {
    // Velocity 0 means a release: note 48 at 127 adds "+48:127 " and at 0 adds "-48 ", with a
    // blank after both.
    played += (velocity ? "+" : "-") + std::to_string(note) +
              (velocity ? ":" + std::to_string(velocity) : "") + " ";
  }
  int SnapToScale(int note) const override { return note + scaleShift; }
  KeyLook LookOf(int) const override { return {}; }
  void ReleaseAll() override {}
  PlayingMode Mode() const override { return mode; }
  void SetHold(bool on) override { mode.holds = on; }
  void SetOneKeyFlip(bool on) override { mode.oneKeyFlip = on; }
  void RecordChord(bool on) override { mode.recordsChord = on; }
  void PlayChord(bool on) override { mode.playsChord = on; }
  void ClearChord() override { mode.hasChord = false; }
  void SetScale(int root, int scale) override {
    mode.scaleRoot = root;
    mode.scale = scale;
  }
  double Tempo() const override { return 120; }
  void SetTempo(double) override {}
  void TapTempo(double) override {}
  BarMeter Meter() const override { return {}; }
  bool SetMeter(const BarMeter&) override { return true; }
  void ToggleRecording() override {}
  double RecordedSeconds() const override { return -1; }
  bool HearsMicrophone() const override { return true; }

  // Empties the text as it is read, so the next check sees just the notes played since.
  std::string Played() { return std::exchange(played, ""); }
};

}  // namespace editor
