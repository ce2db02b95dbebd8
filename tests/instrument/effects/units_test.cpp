// How the single effects sound.
#include <gtest/gtest.h>

#include "instrument/effects/fx_room.h"
#include "pedal.h"
#include "support/dsp/fft.h"

namespace {

// Frame counts written out in these tests follow from this rate: half a second is 24000 frames and
// 10 ms are 480.
constexpr int kRate = 48000;

// The ratio is one of amplitudes, hence the factor 20: 10 gives 20 dB, 0.5 about -6 dB, and 0
// gives minus infinity.
double Decibels(double ratio) {
  return 20 * std::log10(ratio);
}

// The gain for a tone once the effect has settled.
double GainAt(Pedal& pedal, double hertz, double level = 0.1, int rate = kRate) {
  pedal.Settle();
  // A tone takes its pitch in turns per frame. It lasts two seconds, and the peak is taken from
  // the second one, so the onset does not count.
  const Sound sound = pedal.Played(Sound::Tone(hertz / rate, 2 * rate, level));
  return Decibels(sound.Peak(rate) / level);
}

TEST(Eq, TurnsItsThreeBands) {
  Pedal eq = Pedal::Named("EQ");
  eq.FullyWet().Set("EQ Low", 12).Set("EQ Mid", -9).Set("EQ High", 6);
  EXPECT_NEAR(GainAt(eq, 20), 12, 0.5);
  EXPECT_NEAR(GainAt(eq, 100), 6, 0.6);  // half way at the corner
  EXPECT_NEAR(GainAt(eq, 1000), -9, 0.3);
  EXPECT_NEAR(GainAt(eq, 15000), 6, 0.3);
  eq.Set("EQ Slope", 1);
  // At 1000 Hz the band cut 9 dB. With the steeper slope more than 6 dB of that must be gone an
  // octave higher.
  EXPECT_GT(GainAt(eq, 2000), -3);  // narrower
}

TEST(Eq, LeavesTheSoundAloneWithoutGains) {
  Pedal eq = Pedal::Named("EQ");
  const Sound noise = Sound::Noise(1000);
  // The gains keep their defaults, which therefore have to be neutral at a changed slope too. The
  // tolerance below leaves room for rounding.
  eq.FullyWet().Set("EQ Slope", 0.7).Settle();
  const Sound result = eq.Played(noise);
  for (int i = 0; i < 1000; ++i) ASSERT_NEAR(result.left[i], noise.left[i], 1e-13);
}

TEST(Distortion, ShapesAndFadesIn) {
  // At 20 dB the shape gets ten times the input. So 0.1 becomes 1, which type 0 turns into
  // tanh(1), about 0.76, and type 1 into 0.5. Type 2 keeps 0.05 * 10 = 0.5 but cuts 0.5 * 10 = 5
  // down to 1.
  const struct {
    int type;
    double input, output;  // at a drive of 20 dB
  } cases[] = {
      {0, 0.1, std::tanh(1)}, {1, 0.1, 0.5}, {2, 0.05, 0.5}, {2, 0.5, 1}, {3, 0.1, 1.5 * std::sin(0.5)}};
  for (const auto& c : cases) {
    Pedal pedal = Pedal::Named("DIST");
    pedal.FullyWet().Set("Dist Type", c.type).Set("Dist Drive", 50).Set("Dist Tone", 100).Settle();
    Sound step(80);
    std::fill(step.left.begin() + 1, step.left.end(), c.input);
    step.right = step.left;
    pedal.Play(step);
    // A held input is a constant part, which fades by a thousandth per frame. The result is also
    // three frames late, so 76 frames of fading are counted: 0.999 to the power of 76 is about
    // 0.927.
    EXPECT_NEAR(step.left[79], c.output * std::pow(0.999, 79 - 3), 0.003) << c.type;
  }
}

// What a bent sine gains above hearing must not come back down.
TEST(Distortion, BringsNothingFalse) {
  constexpr int kFrames = 16384;
  // Both counts are odd primes and fill the 16384 frames with whole turns. True overtones
  // therefore fall on multiples of the count, while folded ones land between them: 109 * 151 is
  // 16459, beyond the rate, and would come back at bin 75.
  for (const auto& [cycles, noise] : {std::pair{151, -60}, {601, -43}}) {  // 442 and 1760 Hz
    for (const int type : {0, 1, 2}) {
      Pedal pedal = Pedal::Named("DIST");
      pedal.FullyWet().Set("Dist Type", type).Set("Dist Drive", 50).Set("Dist Tone", 100).Settle();
      Sound sine(4 * kFrames);
      for (int i = 0; i < 4 * kFrames; ++i) {
        // The remainder keeps the phase within one turn, so the sine repeats exactly from one
        // stretch of 16384 frames to the next and needs no window.
        sine.left[i] = sine.right[i] = 0.5 * std::sin(2 * M_PI * (i * cycles % kFrames) / kFrames);
      }
      pedal.Play(sine);
      std::vector<double> re(kFrames / 2 + 1), im(re);
      // Just the last of four stretches is analysed, when the start of the sine has died away.
      RealFft<double>(kFrames).Forward(&sine.left[3 * kFrames], re.data(), im.data());
      double worst = 0;
      // A bin is 48000 / 16384, about 2.9 Hz, wide. The search runs from about 59 Hz, above any
      // rest of a constant part, up to 20 kHz.
      for (int i = 20; i < kFrames * 20 / 48; ++i) {
        if (i % cycles != 0) worst = std::max(worst, std::hypot(re[i], im[i]));
      }
      // The strongest false tone is measured against the fundamental, which lies in the bin
      // numbered like its turns.
      EXPECT_LT(20 * std::log10(worst / std::hypot(re[cycles], im[cycles])), noise) << type << " " << cycles;
    }
  }
}

// A bias leaves a constant part behind a shape. It must neither stay nor thump when the sound begins.
TEST(Distortion, BiasIsNotHeardInSilence) {
  Pedal pedal = Pedal::Named("DIST");
  pedal.Set("Dist Drive", 100).Set("Dist Bias", 100).Settle();
  EXPECT_EQ(pedal.Played(Sound(1000)).Peak(), 0);
  pedal.Set("Dist Mix", 100);
  // The mix opens without settling, so a constant part of the bias that was still on its way out
  // would show here.
  EXPECT_LT(pedal.Played(Sound(1000)).Peak(), 1e-7);
}

TEST(Bitcrusher, HoldsAndRounds) {
  Pedal pedal = Pedal::Named("BITCRUSH");
  pedal.FullyWet().Set("Bit Depth", 3).Set("Bit Redux", 4);
  const Sound noise = Sound::Noise(400), result = pedal.Played(noise);
  for (int i = 3; i < 400; ++i) {
    // One frame in four is taken and held, the first at 3: frames 3 to 6 give index 3, frame 7
    // gives 7. The loop starts at 3 because frame 0 would ask for index -1. Three bits round to
    // quarters.
    const double taken = noise.left[i - (i + 1) % 4];
    ASSERT_EQ(result.left[i], std::round(taken * 4) / 4) << i;
  }
}

TEST(Compressor, TurnsDownWhatIsAboveTheThreshold) {
  Pedal pedal = Pedal::Named("COMP");
  pedal.FullyWet()
      .Set("Comp Thresh", -30)
      .Set("Comp Ratio", 4)
      .Set("Comp Attack", 0.1)
      .Set("Comp Release", 1000);
  // Level 1 is 0 dB, 30 dB above the threshold. At a ratio of 4 a quarter remains, 7.5 dB, so 22.5
  // dB are taken away. Level 0.1 is 10 dB above and loses 7.5 dB; 0.01 lies below and loses
  // nothing.
  EXPECT_NEAR(GainAt(pedal, 1000, 1), -22.5, 0.1);
  EXPECT_NEAR(GainAt(pedal, 1000, 0.1), -7.5, 0.1);
  EXPECT_NEAR(GainAt(pedal, 1000, 0.01), 0, 1e-9);
  pedal.Set("Comp Ratio", 1);
  EXPECT_EQ(GainAt(pedal, 1000, 1), 0);
}

TEST(ModulatedDelays, AreFixedDelaysWithoutDepth) {
  // The frames stand for one time per effect at whatever rate: 5 ms for the flanger, 40 frames at
  // 8000 and 960 at 192000, and 10 ms for the chorus.
  const struct {
    const char *caption, *depth;
    int rate;
    int frames;
  } cases[] = {{"PHASER", "Phaser Depth", 48000, 10},  {"PHASER", "Phaser Depth", 192000, 40},
               {"FLANGER", "Flanger Depth", 8000, 40}, {"FLANGER", "Flanger Depth", 192000, 960},
               {"CHORUS", "Chorus Depth", 48000, 480}, {"CHORUS", "Chorus Depth", 192000, 1920}};
  for (const auto& c : cases) {
    Pedal pedal = Pedal::Named(c.caption, c.rate);
    pedal.Set(c.depth, 0).FullyWet();
    // The sound ends with the frame on which the click must come out. What comes before it has to
    // be silent, so a click smeared over its neighbours fails.
    const Sound click = pedal.Played(Sound::Click(c.frames + 1));
    EXPECT_NEAR(click.left[c.frames], 1, 1e-9) << c.caption << c.rate;
    EXPECT_LT(click.Peak(0, c.frames), 1e-9);
  }
}

// A chorus shorter than its sweep once played scraps of what lay at the far end of its line.
TEST(ModulatedDelays, KeepHighTonesCleanOnTheirWay) {
  Pedal pedal = Pedal::Named("CHORUS");
  pedal.Set("Chorus Depth", 100).Set("Chorus Rate", 0.2).FullyWet();
  const double turns = 10000. / kRate;
  const Sound sound = pedal.Played(Sound::Tone(turns, 2 * kRate));
  // The level of the tone, within stretches that are long for it and short for the sweep.
  double least = 9, most = 0;
  // A turn takes 4.8 frames, so 240 frames hold 50 of them, and their highest frame comes close to
  // the true peak. The first second is left out.
  for (int at = kRate; at + 240 < 2 * kRate; at += 240) {
    const double level = sound.Peak(at, at + 240);
    least = std::min(least, level);
    most = std::max(most, level);
  }
  EXPECT_LT(Decibels(most / least), 0.5);  // two points lose 2.3 dB half way between the frames
}

TEST(ModulatedDelays, NeverHearTheFuture) {
  Pedal pedal = Pedal::Named("CHORUS");
  pedal.Set("Chorus Delay", 1).Set("Chorus Depth", 100).Set("Chorus Rate", 5).FullyWet();
  pedal.Played(Sound::Noise(kRate));
  const Sound rest = pedal.Played(Sound(kRate));
  // After 600 frames, 12.5 ms, the short delay must have let go of the noise. A sweep that reached
  // ahead of the newest frame would bring back old noise from the line.
  EXPECT_EQ(rest.Peak(kRate / 80), 0);
}

TEST(ModulatedDelays, EndEvenAtFullFeedback) {
  for (const char* caption : {"PHASER", "FLANGER"}) {
    Pedal pedal = Pedal::Named(caption);
    const std::string name = caption[0] + std::string(caption[0] == 'P' ? "haser" : "langer");
    pedal.Set((name + " Feedback").c_str(), 100).Set((name + " Depth").c_str(), 0).FullyWet();
    // The tone turns once per delay, which is 10 frames for the phaser and 240 for the flanger at
    // this rate. Each round of feedback then adds to the last, the worst case for growth.
    const double comb = caption[0] == 'P' ? 0.1 : 1. / 240;
    // Feedback of 0.99 adds up to 1 / (1 - 0.99) = 100 times the tone, which this limit just
    // admits.
    EXPECT_LT(pedal.Played(Sound::Tone(comb, kRate)).Peak(), 101);
    EXPECT_LT(pedal.Played(Sound(10 * kRate)).Peak(9 * kRate), 1e-2);
  }
}

// ---- delay

// The frames at which a side of an echoed click is loud.
std::vector<int> Echoes(const std::vector<double>& side) {
  std::vector<int> found;
  // A side that stays loud for up to five frames after a find counts as the same echo, and its
  // first loud frame is the one reported. Loud frames at 480, 481 and 486 give 480 and 486.
  for (int i = 0; i < static_cast<int>(side.size()); ++i)
    if (side[i] > 0.05 && (found.empty() || i > found.back() + 5)) found.push_back(i);
  return found;
}

TEST(Delay, FollowsTheTempoAndItsSwing) {
  Pedal pedal = Pedal::Named("DELAY");
  pedal.Set("Delay Type", 1).Set("Delay Sync", 1).Set("Delay Feedback", 50);
  // The knob's range from 1 to 2000 is split into 32 steps of about 62.5, counted from 0. The half
  // aims at the middle of step 8, which gives 532, so rounding can't slip into a neighbour.
  const double wholeBeat = 1 + 1999 * 8.5 / 31.999;  // "1/1"
  pedal.Set("Delay Time 1", std::round(wholeBeat)).Set("Delay Time 2", std::round(wholeBeat));
  pedal.Unit().SetTempo(120, false);
  pedal.FullyWet();
  // A beat at 120 is half a second, 24000 frames. Feedback of 50 keeps the third echo above the
  // 0.05 that Echoes asks for.
  const std::vector<int> straight{24000, 48000, 72000};
  Sound click = pedal.Played(Sound::Click(80000));
  EXPECT_EQ(Echoes(click.left), straight);
  EXPECT_EQ(Echoes(click.right), straight);

  pedal.Unit().SetTransportSwing(0.5);
  pedal.Settle();
  click = pedal.Played(Sound::Click(50000));
  // Swing moves the sides against each other by 3960 frames: 24000 + 3960 on the left, 24000 -
  // 3960 on the right. A pair still lasts 48000. The second echo on the left would come at 55920,
  // after the end.
  EXPECT_EQ(Echoes(click.left), std::vector<int>{27960});
  EXPECT_EQ(Echoes(click.right), (std::vector<int>{20040, 40080}));
}

// Half the step, until there is memory for it.
TEST(Delay, RemembersAsLongAsAStepLasts) {
  // Step 4 is four beats, at tempo 80 four times 0.75 s. Step 0 is 32 beats, at tempo 20 that is
  // 96 s.
  const struct {
    double rate, tempo, step, seconds;
  } cases[] = {{44100, 80, 4.5, 3}, {48000, 80, 4.5, 3}, {96000, 80, 4.5, 3}, {8000, 20, 0.5, 96}};
  for (const auto& c : cases) {
    Pedal pedal = Pedal::Named("DELAY", c.rate);
    pedal.Unit().SetTempo(c.tempo, false);
    pedal.Set("Delay Sync", 1).Set("Delay Time 1", std::round(1 + 1999 * c.step / 31.999));
    pedal.Set("Delay Feedback", 50).FullyWet();
    const int frames = static_cast<int>(c.seconds * c.rate);
    if (const int missing = pedal.Unit().MissingFrames()) {
      // What is reported is the whole length needed, not the difference to the memory at hand, so
      // it can be passed to FXRoom as it is.
      EXPECT_EQ(missing, frames);
      FXRoom room(missing);
      pedal.Unit().TakeRoom(room);
      // The time changes from half the step to the full one with the new room, so the pedal has to
      // settle before echoes are measured.
      pedal.Settle();
    }
    EXPECT_EQ(pedal.Unit().MissingFrames(), 0);
    EXPECT_EQ(Echoes(pedal.Played(Sound::Click(2 * frames + 100)).left),
              std::vector<int>({frames, 2 * frames}))
        << c.rate << " " << c.tempo;
  }
}

TEST(Delay, BringsItsEchoesAlongIntoMoreRoom) {
  Pedal pedal = Pedal::Named("DELAY");
  pedal.Set("Delay Time 1", 500).Set("Delay Feedback", 0).FullyWet();
  pedal.Played(Sound::Click(12000));
  FXRoom room(400000);
  pedal.Unit().TakeRoom(room);
  // 500 ms are 24000 frames, of which 12000 had passed when the room changed. The click must still
  // come out after the other 12000.
  EXPECT_EQ(Echoes(pedal.Played(Sound(30000)).left), std::vector<int>{12000});
}

TEST(Delay, RepeatsKeepTheirTrebleAtEveryTempo) {
  const auto last = [](double tempo) {
    Pedal pedal = Pedal::Named("DELAY");
    pedal.Unit().SetTempo(tempo, false);
    pedal.Set("Delay Sync", 1).Set("Delay Time 1", std::round(1 + 1999 * 8.5 / 31.999));  // a beat
    pedal.Set("Delay Feedback", 100).FullyWet();
    // A beat at tempo 120 is exactly 24000 frames, at 121 about 23801.65. Reading between frames
    // dulls a 10 kHz tone a little at each repeat, and after 20 repeats that would add up.
    Sound tone = Sound::Tone(10000. / kRate, 21 * 24000);
    std::fill(tone.left.begin() + 9600, tone.left.end(), 0);
    tone.right = tone.left;
    // This catches the twentieth repeat alone: it begins at 480000 or about 476033, while the
    // nineteenth has ended by 465600, before frame 470000.
    return pedal.Played(tone).Peak(20 * 23500);
  };
  EXPECT_NEAR(Decibels(last(121) / last(120)), 0, 0.5);
}

TEST(Delay, AMixThatOpensAgainBringsNothingOfTheLastThrow) {
  for (const char* caption : {"DELAY", "REVERB"}) {
    Pedal pedal = Pedal::Named(caption);
    const std::string mix = caption[0] == 'D' ? "Delay Mix" : "Reverb Mix";
    pedal.FullyWet().Played(Sound::Noise(kRate / 2));
    // Closes the mix, lets the given number of silent frames pass, opens it again and returns the
    // loudest thing heard in the next second.
    const auto wet = [&](int frames) {  // what comes back in silence
      pedal.Set(mix.c_str(), 0);
      pedal.Played(Sound(frames));
      pedal.Set(mix.c_str(), 100);
      return pedal.Played(Sound(kRate)).Peak();
    };
    EXPECT_GT(wet(4800), 1e-3) << caption;  // it still rings
    EXPECT_EQ(wet(20 * kRate), 0) << caption;
  }
}

TEST(Delay, HasFiveWaysToRepeat) {
  const auto play = [](int type, double left, double right) {
    Pedal pedal = Pedal::Named("DELAY");
    pedal.Set("Delay Type", type).Set("Delay Time 1", 10).Set("Delay Time 2", 15).FullyWet();
    const Sound sound = pedal.Played(Sound::Click(2000, left, right));
    return std::pair(Echoes(sound.left), Echoes(sound.right));
  };
  using Frames = std::vector<int>;
  EXPECT_EQ(play(0, 1, 1), std::pair(Frames({480, 960, 1440, 1920}), Frames({480, 960, 1440, 1920})));
  EXPECT_EQ(play(1, 1, 1), std::pair(Frames({480, 960, 1440, 1920}), Frames({720, 1440})));
  // Time 1 leads to the left and time 2 on to the right: 480, then 480 + 720 = 1200, then 1200 +
  // 480 = 1680.
  EXPECT_EQ(play(3, 1, 0), std::pair(Frames({480, 1680}), Frames({1200})));
  // Here the sides repeat by themselves and also feed each other. The left has 480, 960 and 1440
  // of its own, plus 1200 + 480 from the right. The right gets 480 + 720 and 960 + 720 from the
  // left and repeats 1200 at 1920.
  EXPECT_EQ(play(4, 1, 0), std::pair(Frames({480, 960, 1440, 1680}), Frames({1200, 1680, 1920})));
}

// Left, right, left: also what lies in the middle, and with swing.
TEST(Delay, PingPongBouncesWithEqualTimes) {
  for (const auto& [left, right] : {std::pair{1., 1.}, {1., 0.}, {0., 1.}}) {
    for (const double swing : {0., 0.5}) {
      Pedal pedal = Pedal::Named("DELAY");
      pedal.Set("Delay Type", 3).Set("Delay Sync", 1).Set("Delay Time 1", 2000).Set("Delay Time 2", 2000);
      pedal.Unit().SetTransportSwing(swing);
      pedal.FullyWet();
      const Sound sound = pedal.Played(Sound::Click(kRate, left, right));
      const std::vector<int> onLeft = Echoes(sound.left), onRight = Echoes(sound.right);
      ASSERT_GE(onRight.size(), 2u);
      EXPECT_LT(onLeft[0], onRight[0]);
      EXPECT_LT(onRight[0], onLeft[1]);
      EXPECT_LT(onLeft[1], onRight[1]);
      const double power = std::pow(sound.left[onLeft[0]], 2);
      // The first echo carries the sum of both sides divided by the root of 2. A click on both
      // gives a power of 2, as much as 1 + 1 on two sides; one on a single side gives 0.5.
      EXPECT_NEAR(power, std::pow(left + right, 2) / 2, 1e-9) << "the middle is as loud as on both sides";
    }
  }
}

TEST(Delay, NeverGrowsBeyondBounds) {
  for (int type = 0; type < 5; ++type) {
    Pedal pedal = Pedal::Named("DELAY");
    pedal.Set("Delay Type", type).Set("Delay Time 1", 1).Set("Delay Time 2", 1).Set("Delay Feedback", 100);
    pedal.FullyWet();
    EXPECT_LE(pedal.Played(Sound::Tone(0, 1)).Peak(), 0);
    Sound loud(kRate);
    std::fill(loud.left.begin(), loud.left.end(), 1);
    loud.right = loud.left;
    // At 1 ms a second holds 1000 rounds, so a loop without loss would pile the constant input up
    // to about 1000.
    EXPECT_LE(pedal.Played(loud).Peak(), 64);
  }
}

// The largest step of a 100 Hz tone that plays for a second, at whose middle and peak a knob is turned.
double LargestStep(Pedal& pedal, const char* knob, double value) {
  pedal.Settle();
  Sound tone = Sound::Tone(100. / kRate, kRate);
  double largest = 0;
  for (int i = 0; i < kRate; i += 120) {
    // A turn takes 480 frames, so frame 24120 is turn 50.25, the peak of the sine, where a sudden
    // change of level makes the largest jump.
    if (i == kRate / 2 + 120) pedal.Set(knob, value);
    pedal.Unit().Process(&tone.left[i], &tone.right[i], 120);
  }
  // Starts one block before the knob is turned, so that the step across the change itself is
  // included.
  for (int i = kRate / 2; i < kRate; ++i)
    largest = std::max(largest, std::abs(tone.left[i] - tone.left[i - 1]));
  // Divided by the steepest step of the plain tone at level 1. A result of 1 means as smooth as
  // the input, and callers allow 2 or 3 for what the effect adds.
  return largest / (2 * M_PI * 100 / kRate);
}

// At full resonance it would sing for ever.
TEST(Filter, FallsSilentAfterTheLastNoteAndIsBackWithTheNext) {
  for (int style = 0; style < 4; ++style) {
    for (int type = 0; type < 3; ++type) {
      SCOPED_TRACE(std::to_string(style) + " " + std::to_string(type));
      Pedal pedal = Pedal::Named("FILTER");
      pedal.Set("Filter Style", style).Set("FX Filter Type", type).Set("FX Filter Reso", 100).FullyWet();
      const Sound note = Sound::Noise(kRate / 4, 0.3), first = pedal.Played(note);
      pedal.Played(Sound(kRate * 16 / 10));
      // After 1.6 s of silence the output must be exactly zero, not merely quiet.
      EXPECT_EQ(pedal.Played(Sound(kRate)).Peak(), 0);
      // Equal frame for frame, so nothing of the first note may be left in the filter's state.
      EXPECT_EQ(pedal.Played(note), first);
      // While the ringing fades, too.
      pedal.Played(Sound(kRate));
      // One second is shorter than the 1.6 s after which silence is asked for above, so this note
      // comes in during the fade. The first 256 frames are left out of the comparison.
      const double level = pedal.Played(note).Peak(256, 4800);
      EXPECT_NEAR(Decibels(level / first.Peak(256, 4800)), 0, 4);
    }
  }
}

TEST(Filter, BecomesAnotherOneWithoutAClick) {
  const std::pair<const char*, double> changes[] = {
      {"FX Filter Type", 1}, {"FX Filter Type", 2}, {"Filter Style", 2}, {"Filter Style", 3}};
  for (const auto& [knob, value] : changes) {
    Pedal pedal = Pedal::Named("FILTER");
    pedal.FullyWet();
    EXPECT_LT(LargestStep(pedal, knob, value), 2) << knob << " " << value;
  }
}

// Whoever leads over from the sound before it sees only its first frame.
TEST(Distortion, ThatComesInUnderASoundIsThereAtOnce) {
  Pedal pedal = Pedal::Named("DIST");
  pedal.Set("Dist Mix", 30).Settle();
  pedal.Unit().JoinSound();
  Sound sound(1000);
  for (int i = 0; i < sound.Frames(); ++i) sound.left[i] = sound.right[i] = 0.7 * std::cos(i * 0.02);
  pedal.Play(sound);
  // The input moves by at most 0.7 * 0.02 = 0.014 per frame. Were the shaped part missing for its
  // first three frames, its entry would exceed 0.02.
  for (int i = 1; i < sound.Frames(); ++i) ASSERT_LT(std::abs(sound.left[i] - sound.left[i - 1]), 0.02) << i;
}

// A track beside it that waits for three frames loses nothing.
TEST(Distortion, IsAsLateAtEachMix) {
  for (const double mix : {1., 30., 60., 100.}) {
    for (const double hertz : {1000., 8000., 15000.}) {
      Pedal pedal = Pedal::Named("DIST");
      pedal.Set("Dist Mix", mix).Set("Dist Tone", 100).Settle();
      pedal.Played(Sound(1000));  // a drum hit after a rest comes as late as any other
      const Sound tone = Sound::Tone(hertz / kRate, 4800, 0.01), late = pedal.Played(tone);
      double both = 0, alone = 0;
      for (int i = 3; i < 4800; ++i) {
        // The tone is quiet, so the shape hardly bends it. Added in step, the halves give the full
        // power, 0 dB. One frame off at 15 kHz is 112.5 degrees and would cost about 5 dB.
        both += std::pow(0.5 * (late.left[i] + tone.left[i - 3]), 2);
        alone += std::pow(tone.left[i - 3], 2);
      }
      EXPECT_GT(10 * std::log10(both / alone), -1) << mix << " % at " << hertz;
    }
  }
}

TEST(Distortion, ChangesNothingWithoutItsMix) {
  Pedal pedal = Pedal::Named("DIST");
  const Sound noise = Sound::Noise(3000);
  // Without a mix the sound isn't even three frames late, as it is in the test above, or the noise
  // would differ.
  EXPECT_EQ(pedal.Set("Dist Drive", 80).Played(noise), noise);
}

TEST(Distortion, BecomesAnotherOneWithoutAClick) {
  for (int from = 0; from < 4; ++from) {
    // Pairs of the same type stay in and show what the distortion does to the tone without a
    // change.
    for (int to = 0; to < 4; ++to) {
      Pedal pedal = Pedal::Named("DIST");
      pedal.Set("Dist Type", from).FullyWet();
      EXPECT_LT(LargestStep(pedal, "Dist Type", to), 3) << from << " to " << to;
    }
  }
}

TEST(Delay, ThatIsTurnedUpWhileANoteSoundsDoesNotClickInItsEchoes) {
  Pedal pedal = Pedal::Named("DELAY");
  pedal.Set("Delay Time 1", 100);
  // The echo comes 4800 frames after the knob is turned at the tone's peak. A line that began to
  // fill just then would start the echo with a jump, and that falls into the stretch LargestStep
  // looks at.
  EXPECT_LT(LargestStep(pedal, "Delay Mix", 100), 2);
}

TEST(Delay, APingPongBeginsAndEndsToBounceWithoutAClick) {
  for (const double before : {100., 101.}) {
    Pedal pedal = Pedal::Named("DELAY");
    pedal.Set("Delay Type", 3).Set("Delay Time 1", 100).Set("Delay Time 2", before).FullyWet();
    // Taking it from 201 swaps 100 and 101, so the two times stop being equal in the first round
    // and become equal in the second.
    EXPECT_LT(LargestStep(pedal, "Delay Time 2", 201 - before), 3) << before;
  }
}

TEST(Delay, ATurnedTimeBendsThePitchInsteadOfClicking) {
  Pedal pedal = Pedal::Named("DELAY");
  pedal.Set("Delay Time 1", 300).FullyWet();
  Sound tone = Sound::Tone(100. / kRate, 2 * kRate);
  double largest = 0;
  for (int i = 0; i < tone.Frames(); i += 100) {
    if (i == kRate) pedal.Set("Delay Time 1", 320);
    pedal.Unit().Process(&tone.left[i], &tone.right[i], 100);
  }
  for (int i = kRate; i < tone.Frames(); ++i)
    largest = std::max(largest, std::abs(tone.left[i] - tone.left[i - 1]));
  // The steepest step of the plain tone is about 0.013, so three times that leaves room for a bent
  // pitch but not for a break in the wave.
  EXPECT_LT(largest, 3 * 2 * M_PI * 100 / kRate);
}

// ---- reverb

Pedal Reverb(int type, double size, double rate = kRate) {
  Pedal pedal = Pedal::Named("REVERB", rate);
  // Without damping and modulation the decay is even and repeatable, which the tests of time and
  // of equality rely on.
  pedal.Set("Reverb Type", type).Set("Reverb Size", size).Set("Reverb Damp", 0).Set("Reverb ModDep", 0);
  pedal.FullyWet();
  return pedal;
}

TEST(Reverb, DecaysInItsTimeInEveryRoomAndAtEveryRate) {
  for (const double rate : {8000., 44100., 96000.})
    for (const int type : {0, 1, 2})
      for (const double size : {0.1, 1., 5.}) {
        Pedal pedal = Reverb(type, size, rate);
        pedal.Set("Reverb Decay", 2).Settle();
        const Sound sound = pedal.Played(Sound::Click(static_cast<int>(rate * 3.4)));
        // The energy that is still to come, in dB: from -5 to -65.
        std::vector<double> rest(sound.left);
        double sum = 0;
        // Summed from the end backwards, so rest[0] is the whole energy and the values never rise
        // towards the end. That is why the first one below a limit marks the crossing.
        for (int i = sound.Frames() - 1; i >= 0; --i) rest[i] = sum += sound.left[i] * sound.left[i];
        const auto below = [&](double decibels) {
          const double limit = sum * std::pow(10, decibels / 10);
          return std::find_if(rest.begin(), rest.end(), [&](double x) { return x < limit; }) - rest.begin();
        };
        // From -5 to -65 dB are 60 dB. Divided by the rate and by the 2 s that are set, the result
        // is a share of the set time: 1.08 means 2.16 s. The click's 3.4 s reach well past that.
        EXPECT_NEAR((below(-65) - below(-5)) / rate / 2, 1.08, 0.06) << rate << " " << type << " " << size;
      }
}

// Energy from one octave to the next, from 62.5 Hz to 8 kHz, in dB.
std::vector<double> Octaves(const Sound& sound, double rate, double from, double to) {
  const int begin = static_cast<int>(from * rate), end = static_cast<int>(to * rate);
  // The transform gets the next power of two, and the frames beyond the copied stretch stay zero.
  // At 48000, 0.8 s are 38400 frames in a size of 65536.
  int size = 2;
  while (size < end - begin) size *= 2;
  std::vector<double> signal(size), re(size / 2 + 1), im(re), octaves;
  std::copy(sound.left.begin() + begin, sound.left.begin() + end, signal.begin());
  RealFft<double>(size).Forward(signal.data(), re.data(), im.data());
  for (double low = 62.5; low < 8000; low *= 2) {
    double energy = 0;
    // The end is left out, so neighbouring octaves share no bin. With a size of 65536 at 48000 the
    // first one takes bins 85 to 169.
    for (int i = static_cast<int>(low * size / rate); i < static_cast<int>(2 * low * size / rate); ++i)
      energy += re[i] * re[i] + im[i] * im[i];
    // rate / size is the width of a bin in Hz, which makes the sum independent of how many bins an
    // octave has.
    octaves.push_back(10 * std::log10(energy * rate / size));
  }
  return octaves;
}

TEST(Rates, ChangeNeitherRoomsNorTapes) {
  const auto play = [](int type, double rate) {
    // A negative type stands for the delay, set to its type 2 below; the others are reverb types.
    const bool isTape = type < 0;
    Pedal pedal = Pedal::Named(isTape ? "DELAY" : "REVERB", rate);
    if (isTape) {
      pedal.Set("Delay Type", 2).Set("Delay Time 1", 250).Set("Delay Time 2", 250).Set("Delay Feedback", 80);
    } else {
      pedal.Set("Reverb Type", type).Set("Reverb ModDep", 0);
    }
    const Sound sound = pedal.FullyWet().Played(Sound::Click(static_cast<int>(1.3 * rate), 0.1, 0.1));
    // The window for the tape holds the fourth echo, at 4 * 250 ms = 1 s, and ends before the
    // fifth at 1.25 s.
    return isTape ? Octaves(sound, rate, 0.99, 1.24) : Octaves(sound, rate, 0.5, 1.3);
  };
  for (const int type : {-1, 0, 1, 2, 3}) {
    const std::vector<double> usual = play(type, 48000);
    for (const double rate : {44100., 96000., 192000.}) {
      const std::vector<double> octaves = play(type, rate);
      for (size_t i = 0; i < usual.size(); ++i)
        EXPECT_NEAR(octaves[i], usual[i], 2) << "type " << type << " at " << rate << ", octave " << i;
    }
  }
}

TEST(Rates, BendAThrownEchoAsFar) {
  const auto highest = [](int rate) {
    Pedal pedal = Pedal::Named("DELAY", rate);
    pedal.Set("Delay Time 1", 500).Set("Delay Feedback", 0).FullyWet();
    Sound tone = Sound::Tone(100. / rate, 2 * rate);
    for (int i = 0; i < tone.Frames(); i += 100) {
      if (i == rate) pedal.Set("Delay Time 1", 250);
      pedal.Unit().Process(&tone.left[i], &tone.right[i], 100);
    }
    double shortest = rate, last = 0;
    for (int i = rate; i < tone.Frames(); ++i) {
      // Goes on only where the wave rises through zero, from below it to zero or above.
      if (tone.left[i - 1] >= 0 || tone.left[i] < 0) continue;
      // A straight line between the two frames gives the crossing in fractions: from -0.01 to 0.03
      // it lies 0.75 frames before i. Whole frames would make the pitch coarse, more so at the
      // lower rate.
      const double at = i - tone.left[i] / (tone.left[i] - tone.left[i - 1]);
      if (last > 0) shortest = std::min(shortest, at - last);
      last = at;
    }
    return rate / shortest;
  };
  EXPECT_NEAR(highest(96000), highest(48000), 20);
}

TEST(Reverb, EveryStepOfItsSizeIsARoomOfItsOwn) {
  const Sound click = Sound::Click(kRate / 2);
  Pedal moved = Reverb(0, 0.1);
  for (int step = 2; step <= 30; ++step) {
    const Sound before = moved.Settle().Played(click);
    moved.Set("Reverb Size", step * 0.1);
    EXPECT_NE(moved.Settle().Played(click), before) << step;
  }
  moved.Set("Reverb Size", 3.04).Set("Reverb Size", 3);  // as an LFO might leave it
  // A pedal that went through 30 sizes must equal a new one, so neither the way there nor earlier
  // clicks may leave a trace after settling.
  EXPECT_EQ(moved.Settle().Played(click), Reverb(0, 3).Played(click));
}

TEST(Reverb, KeepsItsTailWhileItsSizeIsTurned) {
  const auto level = [](int type, double size) {
    Pedal pedal = Reverb(type, 2);
    pedal.Set("Reverb Decay", 8);
    pedal.Played(Sound::Noise(kRate));
    pedal.Set("Reverb Size", size);
    double energy = 0;
    const Sound tail = pedal.Played(Sound(kRate / 2));
    for (int i = 4800; i < tail.Frames(); ++i) energy += tail.left[i] * tail.left[i];
    return 10 * std::log10(energy);
  };
  for (const int type : {0, 3}) {
    for (const double size : {1., 1.9, 2.3, 4.})
      EXPECT_NEAR(level(type, size), level(type, 2), 6) << type << " " << size;
  }
}

TEST(Reverb, ANewRoomBeginsWithoutAClick) {
  Pedal pedal = Reverb(0, 1);
  Sound tone = Sound::Tone(50. / kRate, kRate);
  pedal.Play(tone);
  const double last = tone.left.back();
  pedal.Set("Reverb Type", 1);
  const Sound rest = pedal.Played(Sound(kRate));
  // Rules out that the comparison below passes because the old room was nearly silent at its end.
  EXPECT_GT(std::abs(last), 0.01);
  EXPECT_NEAR(rest.left[0], last, 0.05 * std::abs(last));
  EXPECT_EQ(rest.Peak(kRate / 50), 0);  // and nothing of the old one is left
}

TEST(Reverb, WidthZeroIsMono) {
  Pedal pedal = Reverb(2, 1);
  pedal.Set("Reverb Width", 0).Settle();
  const Sound sound = pedal.Played(Sound::Noise(kRate));
  // Two silent sides would be equal too.
  EXPECT_GT(sound.Peak(), 0.01);
  EXPECT_EQ(sound.left, sound.right);
}

}  // namespace
