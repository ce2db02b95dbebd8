#pragma once

#include <array>
#include <atomic>
#include <optional>
#include <vector>

#include "instrument/core/audio/motion_view.h"
#include "instrument/media/video_synth_waveform.h"
#include "support/audio_fifo.h"
#include "support/spectral_ring.h"

// What the sound shows to everybody else. The audio thread writes it once per slice; any thread reads.
struct EngineView {
  // Levels beside the sequencer's rows, one for each that a song can have.
  enum Meter { kBlock = 0, kMaster = 8, kInput = 9, kAudioTrack = 10, kMeters = 74 };
  std::array<std::atomic<float>, kMeters> mSeqMeters{};
  std::array<std::array<std::atomic<float>, 2>, 8> mBlockLevels{};  // likewise, left and right
  std::array<std::atomic<double>, 8> mMacros{};                     // with all that moves them
  std::array<MotionView, 8> motion;                                 // of the blocks
  std::array<std::atomic<float>, 7> performance{};  // what macros and pedals follow: that of one block
  std::array<std::atomic<float>, 8> outputs{};      // levels of the blocks, for all that follows them
  std::array<std::atomic<int>, 8> mArpSteps{};      // that play now, from 1 on; 0 while an arpeggiator is off
  std::array<std::atomic<int>, 8> mPitchClasses{};  // that sound, a bit for each of the twelve
  std::atomic<bool> mSounds{false};                 // something can be heard
  SpectralAudioRingBuffer spectrum;

  // Where hands have left the wheels, and the same for each block that hears the hand and not the song. Pitch
  // bend goes from -1 to 1, the mod wheel from 0 to 1.
  enum Wheel { kBend, kMod, kWheels };
  static constexpr int kBlocks = 8;
  std::array<std::atomic<float>, kWheels> wheels{};
  std::array<std::array<std::atomic<float>, kBlocks>, kWheels> wheelsInHand{};

  // The waves of what the video synth shows, bit by bit. Others aren't written.
  VideoSynthWaves waves;
  std::atomic<uint32_t> shownBlocks{0}, shownTracks{0};
  bool ShowsTrack(int track) const {
    return track < VideoSynthWaves::kTracks && (shownTracks.load(std::memory_order_relaxed) >> track & 1);
  }

  // The output, and where the block's sample is, while a film is recorded. -1: none is.
  AudioFIFO capture;
  std::atomic<int> capturedBlock{-1};
  // What of it came before the device changed its rate, and nobody has taken yet. [UI thread]
  struct Captured {
    std::vector<float> samples, places;
  };
  std::optional<Captured> capturedBefore;

  // For slices that are not rendered.
  void ShowSilence(int frames) {
    for (auto& meter : mSeqMeters) meter.store(0, std::memory_order_relaxed);
    for (auto& block : mBlockLevels) {
      for (auto& level : block) level.store(0, std::memory_order_relaxed);
    }
    for (auto& level : outputs) level.store(0, std::memory_order_relaxed);
    spectrum.Write(nullptr, 0, frames);
    if (capturedBlock >= 0) capture.TryPush<double>(nullptr, nullptr, frames);
  }
};
