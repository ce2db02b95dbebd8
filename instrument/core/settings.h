#pragma once

#include <atomic>
#include <string>

// What settings.ini remembers between two starts. A setting acts and is saved the moment it changes. The
// fields are called as in the file. Two more lie elsewhere (SettingsOfOthers).
struct Settings {
  static constexpr float kBottomArea = 130;  // UI units that the heights of the window leave out
  float width = 1740, height = 1024;  // to return to from full screen, and when it is no longer maximized
  float scale = 0.5f;                 // shown as 100 %
  bool fullScreen = false;
  bool maximized = false;

  float hintDelay = 1000;  // ms
  bool enableHints = true;
  bool legacyHints = false;
  bool showSendLines = true;
  bool lqMode = false;
  bool enableOversampling = true;
  int oversampling = 2;  // 2, 4, 8 or 16, as the next one
  bool enableFilterOversampling = true;
  int filterOversampling = 2;
  std::string lastLaunchDate;  // "2025-12-31"
  double globalTuning = 440;   // Hz
  bool enableDCBlocker = true;
  double dcBlockerFrequency = 30;  // Hz
  bool hideBottomPanel = false;
  int hideTopPanel = 0;  // 0 full, 1 compact, 2 minimal
  std::atomic<bool> iosEnableMic{true};

  int spectralWindow = 0;
  int spectralFPS = 60;
  int spectralFFTSize = 4096;
  float spectralLogCurve = 1;
  float spectralGating = -90;  // dB
  int spectralPalette = 0;
  int spectralResolution = 1024;
  float spectralOpacity = 1;
};

// The factor that is really used.
constexpr int OversamplingStep(int factor) {
  return factor > 15 ? 16 : factor > 7 ? 8 : factor < 4 ? 2 : 4;
}
