/*
 * Plays the whole instrument buffer by buffer and measures what comes out: levels, pitch, the
 * frame on which a sound starts, or equality with a second run. Keys and knob turns are scheduled
 * by frame on the player, and Play renders on and returns the sound of that stretch. Scheduled
 * frames count from the player's start, so later events add player.now, while positions in a
 * returned sound start at 0 again. Some tests hold the state lock or use a second thread, to show
 * what the callback does when it can't get at the state.
 */
#include <gtest/gtest.h>

#include <future>
#include <thread>

#include "instrument/core/performance/midi_dispatch.h"
#include "player/instrument_player.h"
#include "support/sample_buffer.h"

namespace {

// The floor of 1e-12 keeps the logarithm finite for silence: measured against 1, it gives -240 dB.
// The whole must not be 0.
double Decibels(double part, double whole) {
  return 20 * std::log10(std::max(part, 1e-12) / whole);
}

TEST(Callback, AKeySoundsOnItsFrameInItsPitchAndDiesAway) {
  InstrumentPlayer player;
  player.Press(84, 300);
  player.Release(84, 48300);
  const Sound sound = player.Play(96000);

  EXPECT_EQ(sound.Peak(0, 300), 0);
  EXPECT_GT(sound.Peak(300, 310), 0);
  // Key 84 lies 15 semitones above A at 440 Hz: 440 * 2^(15/12) is 1046.5 Hz.
  EXPECT_NEAR(sound.Frequency(10000, 48000), 1046.5, 0.1);
  EXPECT_NEAR(sound.Peak(24000, 48000), 0.35, 0.003);
  // Both count from the release at frame 48300: 14400 frames are 300 ms and 24000 are 500 ms at 48
  // kHz.
  const int64_t after300 = 48300 + 14400, after500 = 48300 + 24000;
  EXPECT_LT(Decibels(sound.Peak(after300, after300 + 100), 0.35), -59);
  EXPECT_LT(Decibels(sound.Peak(after500, 96000), 0.35), -120);

  for (const auto& side : {sound.left, sound.right}) {
    EXPECT_NEAR(*std::max_element(side.begin() + 24000, side.begin() + 48000), 0.35, 0.003);
  }
  // For those who want to listen.
  const std::filesystem::path file = std::filesystem::path(getenv("VELMORA_DATA_ROOT")) / "one note.wav";
  sound.WriteWav(file);
  // Two channels of 96000 floats take 768000 bytes. The header comes on top, hence "greater" and
  // not "equal".
  EXPECT_GT(std::filesystem::file_size(file), 96000 * 2 * sizeof(float));
}

TEST(Callback, BuffersOfAnyLengthPlayTheSame) {
  const auto play = [](int buffer) {
    InstrumentPlayer player(buffer);
    player.Turn(0, BlockParam::kWaveform, 2);
    // A key lasts 8000 frames and the next one comes after 3701, so up to three overlap and events
    // fall at odd places within the buffers.
    for (int i = 0; i < 12; ++i)
      player.Press(48 + 5 * i, 1000 + 3701 * i), player.Release(48 + 5 * i, 9000 + 3701 * i);
    return player.Play(60000);
  };
  const Sound expected = play(1024);
  EXPECT_EQ(play(4096).left, expected.left);
  // Longer buffers must match sample by sample. Shorter ones have to start on the same frame and
  // stay within 0.1 dB in each stretch of 4000 frames.
  for (const int buffer : {64, 480}) {
    const Sound sound = play(buffer);
    const auto start = [](const Sound& s) {
      return std::find_if(s.left.begin(), s.left.end(), [](double x) { return x != 0; }) - s.left.begin();
    };
    EXPECT_EQ(start(sound), start(expected));
    for (int64_t at = 2000; at < 58000; at += 4000) {
      EXPECT_NEAR(Decibels(sound.Peak(at, at + 4000), expected.Peak(at, at + 4000)), 0, 0.1) << at;
    }
  }
}

TEST(Callback, ABlockThatFeedsAnotherIsHeardOnlyThroughIt) {
  const auto play = [](std::vector<int> silent) {
    InstrumentPlayer player;
    for (int b = 0; b < 3; ++b) {
      player.Turn(b, BlockParam::kOscOn, 1);
      player.Turn(b, BlockParam::kOctave, b);
      // kSendTo is a bit mask of the receiving blocks: 2 << 0 sends block 0 into block 1, and 2 <<
      // 1 sends block 1 into block 2, which is the one that is heard.
      if (b < 2) player.Turn(b, BlockParam::kAM, 1), player.Turn(b, BlockParam::kSendTo, 2 << b);
    }
    for (const int b : silent) player.Turn(b, BlockParam::kVolume, 0);
    player.Press(57);
    player.Play(24000);
    return player.Play(24000);
  };
  const Sound all = play({}), last = play({0, 1});
  EXPECT_GT(all.Peak(), 0.1);
  // With the last block silent nothing may be left, or a feeding block would leak past it.
  EXPECT_EQ(play({2}).Peak(), 0);
  EXPECT_NE(play({0}).left, all.left);  // the first is heard through both others
  EXPECT_NE(last.left, all.left);
}

// Another thread works on the instrument: the listener hears nothing, but no key is lost.
TEST(Callback, KeysThatMeetABusyLockActInTheNextFreeBuffer) {
  InstrumentPlayer player;
  player.Press(60);
  EXPECT_GT(player.Play(4800).Peak(), 0.1);
  // The first promise tells that the other thread has the lock, the second lets it go. Without the
  // first, the buffer below might be played before the lock is taken.
  std::promise<void> locked, played;
  std::thread other([&] {
    std::lock_guard lock(player.velmora->mStateLock);
    locked.set_value();
    played.get_future().wait();
  });
  locked.get_future().wait();
  player.Release(60, player.now + 10);
  player.Press(72, player.now + 20);
  player.Press(76, player.now + 30);
  player.Release(76, player.now + 40);
  EXPECT_EQ(player.Play(1024).Peak(), 0);
  // A buffer that is skipped must not leave old levels standing in the meters.
  for (const auto& meter : player.velmora->View().mSeqMeters) EXPECT_EQ(meter, 0);
  played.set_value();
  other.join();

  player.Play(48000);
  // Key 72 is 523.25 Hz. The second played before lets key 60 fade. Key 76 was pressed and
  // released while the lock was busy, so it mustn't hang.
  EXPECT_NEAR(player.Play(48000).Frequency(0, 48000), 523.25, 0.1);
  EXPECT_TRUE(player.velmora->Block(0).IsNoteActive(72));
  EXPECT_FALSE(player.velmora->Block(0).IsNoteActive(60));
  EXPECT_FALSE(player.velmora->Block(0).IsNoteActive(76));
}

TEST(Callback, AKnobIsHeardFromTheNextBufferWhicheverThreadTurnsIt) {
  InstrumentPlayer player;
  player.Press(69);
  player.Play(48000);
  // The join puts the turn before the next buffer, so the thread is all that differs from an
  // ordinary turn.
  std::thread([&] { player.Turn(0, BlockParam::kOctave, 1); }).join();
  EXPECT_NEAR(player.Play(24000).Frequency(600, 24000), 880, 0.5);
  player.Turn(GlobalParam::kTune, 432);
  player.Play(512);
  // 432 Hz for A, with the octave from above still on, gives 864 Hz.
  EXPECT_NEAR(player.Play(24000).Frequency(0, 24000), 864, 0.5);
  player.Turn(GlobalParam::kMasterVolume, 0.5);
  player.Play(512);
  // Half of the usual peak of 0.35.
  EXPECT_NEAR(player.Play(24000).Peak(), 0.175, 0.002);
}

// Also keys that are held, perhaps by Hold, go on.
// While nothing sounds, most of the instrument rests. Whatever is turned then has to wake it.
TEST(Callback, WhatIsTurnedInSilenceIsHeardFromTheFirstFrame) {
  const auto play = [](bool inSilence) {
    InstrumentPlayer player(128);
    // Either before the first frame or at buffer 30, long before the key at buffer 100. Both runs
    // must then agree bit by bit.
    const int64_t at = inSilence ? 30 * 128 : 0;
    constexpr int kReverb = 9, kReverbMix = 2;
    player.Turn(FXSendParamNumber(kReverb, 0), 1.0, at);
    player.Turn(FXParamNumber(kReverb, kReverbMix), 40.0, at);
    player.Turn(GlobalParam::kMasterVolume, 0.6, at);
    player.Turn(1, BlockParam::kOscOn, 1, at);
    player.Turn(1, BlockParam::kSendTo, 1, at);
    player.Turn(1, BlockParam::kDFM, 1, at);
    player.Press(60, 100 * 128 + 5);
    player.Release(60, 150 * 128);
    // 250 buffers, 32000 frames, after the release, so the second key checks a start from near
    // silence again.
    player.Press(67, 400 * 128);
    return player.Play(500 * 128);
  };
  const Sound before = play(false), later = play(true);
  EXPECT_GT(before.Peak(), 0.1);
  EXPECT_EQ(before.left, later.left);
  EXPECT_EQ(before.right, later.right);
}

TEST(Callback, AnotherSampleRateChangesNothingThatIsHeard) {
  InstrumentPlayer player(512, 44100);
  player.Turn(0, BlockParam::kRelease, 1000);
  player.Press(84);
  const double before = player.Play(44100).Peak(22050, 44100);
  player.Restart(96000, 256);
  player.velmora->SetSampleRate(0);  // of a device that doesn't know
  player.velmora->OnReset();
  // A rate of 0 is ignored and the one from the restart stays.
  EXPECT_EQ(player.velmora->SampleRate(), 96000);
  // The key isn't pressed again: it was held across the restart and has to sound on in its old
  // pitch and level.
  const Sound after = player.Play(96000);
  EXPECT_NEAR(after.Frequency(48000, 96000), 1046.5, 0.1);
  EXPECT_NEAR(after.Peak(48000, 96000), before, 0.002);
  player.Release(84, player.now);
  const Sound end = player.Play(96000);
  // The release falls evenly in dB, by 60 within its 1000 ms. At 96 kHz, 48000 frames are half of
  // that, so -30 dB.
  EXPECT_NEAR(Decibels(end.Peak(48000, 48500), before), -30, 0.5);
  EXPECT_NEAR(Decibels(end.Peak(95500, 96000), before), -60, 0.5);
}

TEST(Callback, LiveInputReachesTheBlocksThatListenAndBadFramesStayOut) {
  InstrumentPlayer player;
  player.Press(60);
  // Frames 7, 1007, 2007 and so on are NaN, the rest is a sine of amplitude 0.5.
  player.ConnectInput([](int64_t frame) { return frame % 1000 == 7 ? NAN : 0.5 * std::sin(0.01 * frame); });
  player.Play(48000);
  const Sound alone = player.Play(48000);
  // No block listens to the input yet, so the level has to be that of the key alone.
  EXPECT_NEAR(alone.Peak(), 0.35, 0.01);
  EXPECT_NEAR(player.velmora->View().mSeqMeters[EngineView::kInput], 0.5, 0.05);
  player.Turn(0, BlockParam::kSidechainAM, 1);
  player.Play(48000);
  const Sound modulated = player.Play(48000);
  EXPECT_GT(modulated.Peak(), 0.01);
  EXPECT_GT(std::fabs(modulated.Peak() - alone.Peak()), 0.01);

  player.ConnectInput(nullptr);
  player.Turn(0, BlockParam::kSidechainAM, 0);
  player.Play(48000);
  EXPECT_NEAR(player.Play(48000).Peak(), 0.35, 0.01);
}

TEST(Callback, OneBadFrameDisturbsAtMostItsOwnBuffer) {
  std::vector<float> wave(48000);
  for (int i = 0; i < 48000; ++i) wave[i] = i == 9000 ? NAN : 20 * std::sin(0.05f * i);
  InstrumentPlayer player;
  // Far above full scale and with one NaN at frame 9000. The loop may lead playback past that
  // frame more than once.
  player.velmora->Block(0).mSample.sampleBuffer.Replace(MakeSampleBuffer(wave, {}, 48000));
  player.Turn(0, BlockParam::kWaveform, 10);
  player.Turn(0, BlockParam::kSampleLoop, 1);
  player.Turn(0, BlockParam::kVolume, 500);
  player.Press(60);
  const Sound sound = player.Play(96000);
  // A NaN fails this comparison too. ASSERT ends the test at the first bad sample instead of
  // reporting thousands.
  for (const double x : sound.left) ASSERT_LE(std::fabs(x), 8);
  player.Release(60, player.now);
  player.Play(48000);
  player.Turn(0, BlockParam::kWaveform, 0);
  player.Turn(0, BlockParam::kVolume, 50);
  player.Press(60, player.now);
  // A NaN that had stayed in some state of the block would still spoil this plain note.
  EXPECT_GT(player.Play(4800).Peak(), 0.1);
}

TEST(Callback, AValueThatIsSentAgainIsNotHeard) {
  const auto play = [](bool again) {
    InstrumentPlayer player;
    player.Turn(1, BlockParam::kOscOn, 1);
    player.Turn(1, BlockParam::kAM, 1);
    player.Turn(1, BlockParam::kSendTo, 1);
    player.Press(60);
    // Sends all values again at 20 places in mid-note. If that restarted a ramp or a modulator,
    // the samples would differ.
    for (int at = 0; again && at < 20000; at += 1000) {
      player.Do([&player] { player.velmora->OnParamReset(iplug::kReset); }, at);
    }
    return player.Play(20000);
  };
  EXPECT_EQ(play(true).left, play(false).left);
}

TEST(Callback, TheSpectrumRunsOnWhileNothingPlays) {
  InstrumentPlayer player;
  SpectralAudioRingBuffer& spectrum = player.velmora->Spectrum();
  spectrum.Enable();
  const int64_t start = spectrum.WritePosition();
  player.Play(2000);
  // Held here while another thread plays, so those 500 frames meet a busy lock. The spectrum must
  // count them all the same: 2000 + 500.
  const std::lock_guard lock(player.velmora->mStateLock);
  std::thread([&] { player.Play(500); }).join();
  EXPECT_EQ(spectrum.WritePosition() - start, 2500);
}

// Their lanes need memory that the audio thread can't make.
TEST(Callback, ABlendBeginsWithTheNextIdleTickAndInARenderAtOnce) {
  const auto setUp = [](InstrumentPlayer& player) {
    player.Turn(1, BlockParam::kOscOn, 1);
    player.Turn(1, BlockParam::kOctave, 2);
    player.Turn(1, BlockParam::kSendTo, 1);
    player.Press(48);
    player.Turn(1, BlockParam::kBlend, 3);
  };
  // Skips half a second for the change to settle. A single key peaks near 0.35 elsewhere in these
  // tests, so more than 0.4 shows that the second block has joined in.
  const auto isBlended = [](InstrumentPlayer& player) {
    player.Play(24000);
    return player.Play(24000).Peak() > 0.4;
  };
  InstrumentPlayer player, renderer;
  setUp(player);
  // A whole second without an idle tick, and still no blend.
  EXPECT_FALSE(isBlended(player));
  player.velmora->IdleTick();
  EXPECT_TRUE(isBlended(player));

  const Velmora::RenderAlone alone(*renderer.velmora);
  setUp(renderer);
  EXPECT_EQ(renderer.Play(512).Peak(), 0);  // keys do nothing now
  // While the instrument renders alone, notes come in by this direct way and not through the
  // player's queue.
  renderer.velmora->Keys().Play(iplug::IMidiMsg::NoteOn(48, 100));
  EXPECT_TRUE(isBlended(renderer));
  // A thread other than the rendering one gets silence and doesn't disturb the render.
  std::thread([&] { EXPECT_EQ(renderer.Play(512).Peak(), 0); }).join();  // the device
}

// Between 0 and 1 "Blend" leads from a sound of one's own into the other block.
TEST(Callback, ABlockGoesOverIntoTheOneItBlendsWith) {
  InstrumentPlayer player;
  // Block 0 is silent, so whatever share of block 1 moves into it drops out of the sum.
  player.Turn(0, BlockParam::kVolume, 0);
  player.Turn(1, BlockParam::kOscOn, 1);
  player.Turn(1, BlockParam::kSendTo, 1);
  player.Turn(1, BlockParam::kSustain, 100);
  player.Press(60);
  player.Play(24000);
  const double alone = player.Play(4800).Peak();
  EXPECT_GT(alone, 0.1);
  for (const double blend : {0.25, 0.5, 1.0}) {
    player.Turn(1, BlockParam::kBlend, blend, player.now);
    player.Play(9600);
    // A blend of 0.25 leaves 75 % of the level, 0.5 leaves half and 1.0 leaves nothing.
    EXPECT_NEAR(player.Play(4800).Peak(), (1 - blend) * alone, 0.02 * alone) << blend;
  }
}

}  // namespace
