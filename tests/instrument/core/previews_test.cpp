/*
 * Previews of samples, the live capture of sound for a video and the display's knob previews are
 * checked here. The sound tests drive a whole instrument through InstrumentPlayer: Play renders a
 * number of frames and returns them, so what a call changes is heard in the Play that follows. The
 * display test moves a TestClock and calls OnIdle instead, since those previews end by time and
 * not by frames.
 */
#include <gtest/gtest.h>

#include "instrument/core/display_previews.h"
#include "instrument/numbers/param_ids.h"
#include "player/instrument_player.h"
#include "support/steady_clock.h"

namespace {

std::vector<float> Tone(int frames, double hz, double rate) {
  std::vector<float> tone(frames);
  for (int i = 0; i < frames; ++i) tone[i] = static_cast<float>(std::sin(2 * M_PI * hz * i / rate));
  return tone;
}

// The ends come swapped, 0.8 before 0.2, and are put in order: the position begins at 0.2 * 44100
// = 8820. The part has 26460 frames of its own and lasts 0.6 s, which is 28800 frames at the
// device's 48000, while the pitch stays 441 Hz.
TEST(SamplePreview, PlaysItsPartInItsPitchAndStops) {
  InstrumentPlayer player;
  player.velmora->PlayPreview(Tone(44100, 441, 44100), 1, 44100, 0.8, 0.2);
  EXPECT_TRUE(player.velmora->IsPreviewPlaying());
  EXPECT_EQ(player.velmora->GetPreviewPlayPos(), 8820);
  const Sound sound = player.Play(48000);
  EXPECT_NEAR(sound.Frequency(1000, 28000), 441, 0.1);
  EXPECT_NEAR(sound.Peak(1000, 28000), 0.7, 0.001);
  EXPECT_EQ(sound.left, sound.right);
  EXPECT_LT(sound.Peak(28800 + 500, 48000), 1e-4);
  EXPECT_FALSE(player.velmora->IsPreviewPlaying());
}

// Notes, "Master Vol" and an empty instrument leave it alone.
TEST(SamplePreview, KeepsItsLevelWhenNotesStartAndEnd) {
  InstrumentPlayer player;
  player.Turn(GlobalParam::kMasterVolume, 0);
  // Two seconds of tone outlast the 90000 frames played. A period has 100 frames, so each window
  // of 1000 holds ten and meets the full peak.
  player.velmora->PlayPreview(Tone(96000, 480, 48000), 1, 48000, 0, 1);
  player.Press(60, 20000);
  player.Release(60, 40000);
  const Sound sound = player.Play(90000);
  for (int i = 1000; i < 89000; i += 1000) EXPECT_NEAR(sound.Peak(i, i + 1000), 0.7, 0.001) << i;
}

TEST(SamplePreview, StartsStopsAndChangesWithoutAClick) {
  InstrumentPlayer player;
  std::vector<float> high(48000, 1.f);
  player.velmora->PlayPreview(high, 1, 48000, 0, 1);
  Sound sound = player.Play(5120);
  // Frame 12000, where this begins, is a zero of the tone, so a hard switch from the constant
  // would jump by 0.7. The tone itself moves by about 0.009 a frame, well below the limit of 0.03.
  player.velmora->PlayPreview(Tone(48000, 100, 48000), 1, 48000, 0.25, 1);
  const Sound second = player.Play(5120);
  player.velmora->StopPreview();
  const Sound end = player.Play(5120);
  // Joined into one row, so that the steps between two Play calls are compared as well.
  for (const Sound* next : {&second, &end})
    sound.left.insert(sound.left.end(), next->left.begin(), next->left.end());
  for (size_t i = 1; i < sound.left.size(); ++i)
    ASSERT_LT(std::fabs(sound.left[i] - sound.left[i - 1]), 0.03) << i;
  EXPECT_LT(end.Peak(1000, 5120), 1e-4);
}

TEST(SamplePreview, TakesWhateverAnEditorHandsOver) {
  InstrumentPlayer player;
  Velmora& velmora = *player.velmora;
  velmora.PlayPreview({}, 2, 48000, 0, 1);
  EXPECT_FALSE(velmora.IsPreviewPlaying());
  velmora.PlayPreview({1, 2, 3}, 0, 48000, 0, 1);
  EXPECT_FALSE(velmora.IsPreviewPlaying());
  velmora.PlayPreview({0.5f, 0.5f, 1, 1}, 2, 0, 1, 1);  // the last frame, at the device's rate
  EXPECT_EQ(velmora.GetPreviewPlayPos(), 1);
  velmora.PlayPreview({NAN, INFINITY, 0.5f, 0.5f}, 1, NAN, NAN, 2);
  EXPECT_LT(player.Play(1024).Peak(), 1);
  EXPECT_FALSE(velmora.IsPreviewPlaying());
}

TEST(LiveCapture, RecordsWhatIsHeardWithoutAGap) {
  InstrumentPlayer player;
  Velmora& velmora = *player.velmora;
  EXPECT_FALSE(velmora.BeginLiveVideoAudioCapture(8));
  EXPECT_TRUE(velmora.BeginLiveVideoAudioCapture(0));
  player.Press(60, 5000);
  const Sound sound = player.Play(20000);
  std::vector<float> captured, cursors;
  EXPECT_EQ(velmora.DrainLiveVideoAudio(captured, 48000, &cursors), 20000u);
  // The capture is interleaved, left before right, and has to match to the last bit.
  for (int i = 0; i < 20000; ++i) ASSERT_EQ(captured[2 * i], static_cast<float>(sound.left[i])) << i;
  EXPECT_EQ(cursors[10000], -1);
  velmora.EndLiveVideoAudioCapture();
  player.Play(1024);
  EXPECT_EQ(velmora.DrainLiveVideoAudio(captured, 48000, &cursors), 0u);
}

TEST(LiveCapture, NeverMixesTwoRates) {
  InstrumentPlayer player;
  Velmora& velmora = *player.velmora;
  velmora.BeginLiveVideoAudioCapture(0);
  player.Play(20000);
  player.Restart(96000, 512);
  player.Play(5000);
  std::vector<float> captured, cursors;
  // Even when asked for everything, a drain stops where the rate changes; the rest comes with the
  // next call.
  for (const size_t frames : {20000u, 5000u, 0u}) {
    EXPECT_EQ(velmora.DrainLiveVideoAudio(captured, SIZE_MAX, &cursors), frames);
    EXPECT_EQ(cursors.size(), frames);
  }
}

TEST(LiveCapture, TellsWhereTheSampleIs) {
  InstrumentPlayer player;
  player.velmora->Block(2).mSample.sampleBuffer.Replace(MakeSampleBuffer(Tone(48000, 100, 48000), {}, 48000));
  player.Turn(2, BlockParam::kOscOn, 1);
  player.Turn(2, BlockParam::kWaveform, 10);
  player.velmora->BeginLiveVideoAudioCapture(2);
  player.Press(60);
  player.Play(24064);
  std::vector<float> captured, cursors;
  player.velmora->DrainLiveVideoAudio(captured, 48000, &cursors);
  // A cursor is a fraction of the sample: 12000 of 48000 frames is 0.25.
  EXPECT_NEAR(cursors[12000], 0.25, 0.002);
  EXPECT_NEAR(cursors[24000], 0.5, 0.002);
}

TEST(DisplayPreviews, LastALittleLongerThanTheGesture) {
  TestClock clock;
  const auto velmora = MakePlug({});
  const auto& block = velmora->GetDisplayPreviews().blocks[3];
  const auto& lfo = velmora->GetDisplayPreviews().lfos[3][1];
  velmora->TriggerOscPreview(3, Velmora::kFilterResponse, 41, true);
  velmora->TriggerLfoAdsrPreview(3, 1, 68, false);
  // There is no such row; the call must leave the others alone.
  velmora->TriggerOscPreview(8, Velmora::kAmpEnvelope, 10, true);
  clock.Advance(1.3);
  velmora->OnIdle();
  EXPECT_EQ(block.kind, Velmora::kFilterResponse);
  EXPECT_EQ(lfo.kind, 0);
  velmora->EndOscPreviewGesture(3, 42);  // another knob's
  velmora->OnIdle();
  EXPECT_EQ(block.kind, Velmora::kFilterResponse);
  velmora->EndOscPreviewGesture(3, 41);
  // The time counts from the end of the gesture: 0.9 s later the preview is still there, at 1.1 s
  // it is gone.
  clock.Advance(0.9);
  velmora->OnIdle();
  EXPECT_EQ(block.kind, Velmora::kFilterResponse);
  clock.Advance(0.2);
  velmora->OnIdle();
  EXPECT_EQ(block.kind, 0);
}

}  // namespace
