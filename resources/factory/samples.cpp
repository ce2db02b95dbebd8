/*
 * Computes the factory samples and gathers them in one list with their file names. Struck and
 * plucked sounds are functions of time that Make calls once for each frame, in order; their noise
 * and filters carry state from one call to the next, so they work only in that order. Loops are
 * written as spectra and turned into sound by Loop. Each generator starts its Random from a fixed
 * seed, so changing how often one draws changes the rest of its sound.
 */
#include "samples.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <functional>
#include <initializer_list>
#include <numbers>

#include "sample_tools.h"
#include "support/random.h"

namespace {

constexpr double kRate = kFactorySampleRate;

// A membrane: its pitch falls from `from` to `to` while it dies away.
double Drop(double t, double from, double to, double speed) {
  // The bracket is the integral of the pitch to + (from - to) * exp(-speed * t); multiplying the
  // falling pitch by t instead would give a wrong sweep. For the kick, from 320 to 47 at a speed
  // of 34, the pitch after 0.02 s is about 185 Hz.
  return std::sin(kTurn * (to * t + (from - to) / speed * (1 - std::exp(-speed * t))));
}

// The body goes through tanh, which rounds its peaks and makes it fuller. The click of the beater
// is added afterwards, so that it stays sharp.
Samples Kick() {
  Random random(1);
  Band click(3200, 0.8);
  return Make(0.7, [&](double t) {
    const double body = Drop(t, 320, 47, 34) * std::exp(-5.2 * t) * (1 - 0.25 * std::exp(-60 * t));
    const double beater = click(random.Bipolar()) * std::exp(-260 * t);
    return std::tanh(1.7 * body) + 0.9 * beater;
  });
}

Samples Snare() {
  Random random(2);
  Band low(1900, 0.6), high(6500, 0.7);
  return Make(0.45, [&](double t) {
    // One noise for both bands, drawn once for each frame.
    const double noise = random.Bipolar();
    const double wires = (low(noise) + 0.9 * high(noise)) * (std::exp(-15 * t) + 0.7 * std::exp(-70 * t));
    const double skin =
        Drop(t, 330, 186, 60) * std::exp(-22 * t) + 0.5 * Drop(t, 480, 331, 60) * std::exp(-32 * t);
    return std::tanh(1.5 * (1.5 * wires + 0.75 * skin));
  });
}

Samples Clap() {
  Random random(3);
  Band hands(1250, 1.1), air(2900, 0.7);
  return Make(0.4, [&](double t) {
    double level = 0;
    // Three short bursts, about 10 ms apart, and then a longer tail: several hands never meet
    // quite. A burst adds nothing before its own time.
    for (const double at : {0.0, 0.0105, 0.0205}) level += t >= at ? std::exp(-230 * (t - at)) : 0;
    if (t >= 0.0295) level += 0.85 * std::exp(-19 * (t - 0.0295));
    const double noise = random.Bipolar();
    return (hands(noise) + 0.45 * air(noise)) * level;
  });
}

// Six squares that don't fit together, and the noise of metal.
Samples Hat(double seconds, double speed, uint64_t seed) {
  Random random(seed);
  Band low(8300, 0.9), high(11500, 0.9);
  return Make(seconds, [&](double t) {
    double metal = 0;
    // Only the sign of each sine counts, which makes it a square. The six add up to between -6 and
    // 6, so times 0.16 the metal stays below 1.
    for (const double hz : {2490.0, 3681.0, 4467.0, 5347.0, 6231.0, 7353.0})
      metal += std::sin(kTurn * hz * t) > 0 ? 1 : -1;
    const double sound = 0.16 * metal + 0.55 * random.Bipolar();
    return (low(sound) + 1.2 * high(sound)) * (std::exp(-speed * t) + 0.5 * std::exp(-9 * speed * t));
  });
}

Samples Tom() {
  Random random(6);
  Band skin(700, 0.8);
  return Make(0.7, [&](double t) {
    return Drop(t, 210, 104, 22) * std::exp(-6.5 * t) + 0.25 * Drop(t, 330, 166, 22) * std::exp(-11 * t) +
           0.7 * skin(random.Bipolar()) * std::exp(-60 * t);
  });
}

Samples Shaker() {
  Random random(7);
  Band beads(6800, 1.2);
  return Make(0.16, [&](double t) {
    // The rise and the fall are both 1 at 0.018 s, so there is no step between them.
    const double level = t < 0.018 ? t / 0.018 : std::exp(-38 * (t - 0.018));
    return beads(random.Bipolar()) * level;
  });
}

struct Partial {
  double ratio, level, speed, turn = 0;  // of the fundamental; of its decay
};
// The partials all begin at 0 and rise from there, so the stroke starts without a jump. `turn` is
// not read here; String is the one that uses it.
Samples Struck(double seconds, std::initializer_list<Partial> partials) {
  return Make(seconds, [&](double t) {
    double sum = 0;
    for (const Partial& p : partials)
      sum += p.level * std::sin(kTurn * kMiddleC * p.ratio * t) * std::exp(-p.speed * t);
    return sum;
  });
}

// A string as a sum of its partials: stiff, so that they lie a little wide, and picked at a fifth of its
// length. High ones die first. They begin at any point of their cycles: together they would only be a peak.
Samples String() {
  Random random(8);
  std::vector<Partial> partials;
  for (int k = 1; k <= 40; ++k) {
    // Divided by 1.00006 so that the first partial stays exactly in tune. The others spread: the
    // 40th lies at about 41.9 times the fundamental.
    const double wide = std::sqrt((1 + 0.00006 * k * k) / 1.00006);
    partials.push_back({k * wide, std::sin(std::numbers::pi * k * 0.19) / std::pow(k, 0.85),
                        1.1 + 0.11 * std::pow(k, 1.5), random.Uniform()});
  }
  return Make(2.6, [&](double t) {
    double sum = 0;
    for (const Partial& p : partials) {
      // Twelve e-folds down, a partial can't be heard and needn't be worked out. The 40th, with a
      // speed of about 28.9, is left out after 0.42 s.
      if (p.speed * t < 12)
        sum += p.level * std::sin(kTurn * (kMiddleC * p.ratio * t + p.turn)) * std::exp(-p.speed * t);
    }
    return sum;
  });
}

// A hammer on three strings that are a little apart: they swell into each other, and go on when the first
// push has died. The higher the key, the shorter and softer the partials.
Samples PianoString(int key, double seconds) {
  // Key 60 gives 261.63 Hz. `high` counts octaves from there: -2 for key 36, 2 for key 84.
  const double hz = 440 * std::pow(2, (key - 69) / 12.0), high = (key - 60) / 12.0;
  const double stiff = 0.00011 * std::pow(2, 0.9 * high);
  Random random(static_cast<uint64_t>(20 + key));
  // Inside this function it hides the Tone of sample_tools.h. `push` and `rest` are two speeds of
  // decay, the rest being a fraction of the push.
  struct Tone {
    double hz, level, push, rest, turn;
  };
  std::vector<Tone> tones;
  for (int k = 1; k <= 48; ++k) {
    const double partial = k * hz * std::sqrt((1 + stiff * k * k) / (1 + stiff));
    // The partials only rise, so the first one that is too high ends the list. Key 84 keeps 11 of
    // them.
    if (partial > 12000) break;
    const double strike = std::fabs(std::sin(std::numbers::pi * k / 8.3)) + 0.08;
    const double level = strike * std::exp(-partial / (3300 + 450 * high)) / std::pow(k, 0.35);
    const double push = (2.2 + 0.35 * k) * std::pow(2, 0.45 * high);
    // In cents. The outer two strings are 0.75 apart, which at middle C is one slow swell in about
    // nine seconds for the fundamental, and faster ones further up. A third of the level for each,
    // so that the three make up the whole.
    for (const double apart : {-0.35, 0.05, 0.4}) {
      tones.push_back({partial * std::pow(2, apart / 1200), level / 3, push,
                       push * (0.16 + 0.05 * random.Uniform()), random.Uniform()});
    }
  }
  Band felt(260, 0.9), wood(1100, 0.8);
  return Make(seconds, [&](double t) {
    double sum = 0;
    for (const Tone& tone : tones) {
      // Only the slower speed is asked: when the rest has died, the push is long gone.
      if (tone.rest * t > 9) continue;
      const double fall = 0.72 * std::exp(-tone.push * t) + 0.28 * std::exp(-tone.rest * t);
      sum += tone.level * fall * std::sin(kTurn * (tone.hz * t + tone.turn));
    }
    const double noise = random.Bipolar();
    return sum + (1.1 * felt(noise) + 0.35 * wood(noise)) * std::exp(-55 * t);
  });
}

// Many players of one note: none hits it quite, so each harmonic is a small cloud, wider the higher it lies.
Samples Ensemble(uint64_t seed, double cents, const std::function<double(int harmonic, double hz)>& level) {
  constexpr int kSize = 1 << 17;
  constexpr double kPerBin = kRate / kSize;
  std::vector<double> levels(kSize / 2 + 1);
  for (int k = 1; k * kMiddleC < 14000; ++k) {
    // Eleven cents are about 1.7 Hz at middle C and ten times that at the tenth harmonic. The
    // floor of 0.8 Hz keeps a narrow cloud wider than a bin, which is about 0.34 Hz.
    const double hz = k * kMiddleC, width = std::max(hz * (std::pow(2, cents / 1200) - 1), 0.8);
    for (int bin = static_cast<int>((hz - 4 * width) / kPerBin); bin * kPerBin < hz + 4 * width; ++bin) {
      const double away = (bin * kPerBin - hz) / width;
      // Bins of random phase add up by their power, and a wider cloud covers more of them.
      // Dividing by the root of the width keeps each harmonic as strong as its level says.
      levels[bin] += level(k, hz) * std::exp(-away * away) / std::sqrt(width);
    }
  }
  Random random(seed);
  return Loop(kSize, [&](int bin) { return std::polar(levels[bin], kTurn * random.Uniform()); });
}

double BowedLevel(int harmonic, double hz) {  // the box of a violin, and the bow's air
  const double box = 0.35 + Resonance(hz, 290, 60) + 0.9 * Resonance(hz, 480, 90) +
                     0.7 * Resonance(hz, 1100, 260) + 1.1 * Resonance(hz, 2700, 900);
  return box / std::pow(harmonic, 0.85) * std::exp(-hz / 15000);
}
double BrassLevel(int harmonic, double hz) {
  return (0.25 + Resonance(hz, 620, 330) + 0.8 * Resonance(hz, 1500, 700)) / std::pow(harmonic, 0.35) *
         std::exp(-hz / 3800);
}

double Vowel(double hz) {  // an open "ah"
  return Resonance(hz, 720, 90) + 0.5 * Resonance(hz, 1150, 110) + 0.16 * Resonance(hz, 2650, 170) +
         0.09 * Resonance(hz, 3500, 220) + 0.02;
}

// "One, two, three, four": where the tongue and the lips are, and how much voice and hiss they let through.
// A vocoder needs no more of a speaker.
struct Mouth {
  double at, first, second, third, voice, hiss;  // seconds; Hz; levels
};
// The times must rise, start at 0, and end with the bar: 4 * 60 / 100 is 2.4 s, the last row. The
// frames stay below it, so the search in Counting can't run past the table. First and last row are
// the same silent mouth, so bars can follow each other.
constexpr Mouth kCounting[] = {
    {0.00, 300, 640, 2300, 0.0, 0},    {0.04, 320, 680, 2300, 0.6, 0},     {0.13, 680, 1180, 2500, 1.0, 0},
    {0.28, 640, 1250, 2500, 0.9, 0},   {0.34, 270, 1350, 2500, 0.4, 0},    {0.44, 270, 1350, 2500, 0.3, 0},
    {0.49, 270, 1350, 2500, 0.0, 0},   {0.590, 320, 1700, 2600, 0.0, 0},   {0.595, 320, 1700, 2600, 0.0, 1.0},
    {0.64, 320, 1600, 2500, 0.1, 0.4}, {0.67, 320, 1350, 2400, 0.9, 0},    {0.76, 310, 900, 2250, 1.0, 0},
    {0.98, 310, 850, 2250, 0.8, 0},    {1.06, 310, 850, 2250, 0.0, 0},     {1.14, 320, 1400, 2500, 0.0, 0},
    {1.18, 320, 1400, 2500, 0.0, 0.4}, {1.25, 340, 1300, 2000, 0.1, 0.35}, {1.28, 340, 1150, 1600, 0.7, 0},
    {1.36, 290, 2200, 2950, 1.0, 0},   {1.60, 280, 2250, 3000, 0.9, 0},    {1.68, 280, 2250, 3000, 0.0, 0},
    {1.75, 400, 1000, 2300, 0.0, 0},   {1.79, 400, 1000, 2300, 0.0, 0.5},  {1.85, 420, 950, 2300, 0.1, 0.4},
    {1.88, 470, 820, 2400, 1.0, 0},    {2.04, 480, 830, 2400, 1.0, 0},     {2.14, 450, 1150, 1650, 0.7, 0},
    {2.27, 440, 1200, 1650, 0.0, 0},   {2.40, 300, 640, 2300, 0.0, 0}};

Samples Counting() {
  Random random(40);
  Band hiss(5600, 0.7), breath(3200, 0.7);
  constexpr double kVoice = 118;
  // Starts at the second row, so that next[-1] exists. It only moves forward, which is enough
  // because t only grows.
  const Mouth* next = kCounting + 1;
  return Make(4 * 60 / kCountingTempo, [&](double t) {
    while (t > next->at) ++next;
    const Mouth &from = next[-1], &to = *next;
    // From 0 to 1 between two rows. At 0.085 s, halfway between 0.04 and 0.13, the first resonance
    // is at 500 Hz, between 320 and 680.
    const double way = (t - from.at) / (to.at - from.at);
    const auto now = [&](double Mouth::*part) { return from.*part + way * (to.*part - from.*part); };
    const double first = now(&Mouth::first), second = now(&Mouth::second), third = now(&Mouth::third);
    const double voice = now(&Mouth::voice), noise = random.Bipolar();
    double sum = 0;
    for (int k = 1; voice > 0 && k * kVoice < 5200; ++k) {
      const double hz = k * kVoice;
      const double level = Resonance(hz, first, 60) + 0.7 * Resonance(hz, second, 80) +
                           0.4 * Resonance(hz, third, 130) + 0.15 * Resonance(hz, 3700, 250);
      // The term with k * k spreads the phases; if they began together, each cycle would be one
      // sharp peak.
      sum += level * std::sin(kTurn * (hz * t + 0.31 * k * k));
    }
    return voice * sum + now(&Mouth::hiss) * (1.6 * hiss(noise) + 0.8 * breath(noise));
  });
}

}  // namespace

std::vector<FactorySample> MakeFactorySamples() {
  // Three singers, a few cents apart: whole numbers of cycles fit into the file.
  constexpr int kVowelSize = 1 << 17, kBreathSize = 1 << 17;
  const double perBin = kRate / kVowelSize;
  std::vector<std::complex<double>> voices(kVowelSize / 2 + 1);
  Random random(9);
  for (const int detuned : {-2, 0, 1}) {
    // Middle C is 777.59 bins, rounded to 778, so the singers get 776, 778 and 779 cycles: about
    // 261.1, 261.8 and 262.1 Hz. As these are whole numbers, their harmonics fall on whole bins
    // too, and the seam closes.
    const int cycle = static_cast<int>(std::lround(kMiddleC / perBin)) + detuned;
    for (int k = 1; k * cycle < static_cast<int>(voices.size()) - 1; ++k) {
      const double hz = k * cycle * perBin;
      if (hz > 12000) break;
      voices[k * cycle] += std::polar(Vowel(hz) / std::pow(k, 0.55), kTurn * random.Uniform());
    }
  }
  // The loops don't go through Finished, whose fades would be heard at each turn. "Breath Loop"
  // draws its phases from the same Random after the singers, so a change to their partials changes
  // the breath as well.
  std::vector<FactorySample> all = {
      {"Kick.wav", Finished(Kick())},
      {"Snare.wav", Finished(Snare())},
      {"Clap.wav", Finished(Clap())},
      {"Hat Closed.wav", Finished(Hat(0.14, 42, 4))},
      {"Hat Open.wav", Finished(Hat(0.7, 7, 5))},
      {"Tom.wav", Finished(Tom())},
      {"Shaker.wav", Finished(Shaker())},
      {"Wood Block.wav", Finished(Struck(0.3, {{1, 1, 26}, {2.58, 0.55, 45}, {4.9, 0.25, 80}}))},
      {"String.wav", Finished(String())},
      {"Metal Bar.wav", Finished(Struck(3, {{1, 1, 1.5},
                                            {1.004, 0.35, 1.7},
                                            {2.756, 0.6, 2.8},
                                            {5.404, 0.45, 4.5},
                                            {8.933, 0.3, 8},
                                            {13.34, 0.18, 14}}))},
      {"Piano Low.wav", Finished(PianoString(36, 5))},
      {"Piano Middle.wav", Finished(PianoString(60, 4.5))},
      {"Piano High.wav", Finished(PianoString(84, 2.5))},
      {"Counting.wav", Finished(Counting())},
      {"Strings Loop.wav", Ensemble(30, 11, BowedLevel)},
      {"Brass Loop.wav", Ensemble(31, 5, BrassLevel)},
      {"Vowel Loop.wav", Loop(kVowelSize, [&](int k) { return voices[k]; })},
      {"Breath Loop.wav", Loop(kBreathSize,
                               [&](int k) {
                                 const double hz = k * kRate / kBreathSize;
                                 // hz / (hz + 400) thins out the bass, with half left at 400 Hz,
                                 // and the last divisor halves the level at 9000 Hz.
                                 const double level =
                                     (Resonance(hz, 1400, 700) + 0.6 * Resonance(hz, 3900, 1300) + 0.04) *
                                     hz / (hz + 400) / (1 + std::pow(hz / 9000, 4));
                                 return std::polar(level, kTurn * random.Uniform());
                               })},
  };
  for (const auto& make : {MakeStringSamples, MakeStruckSamples, MakeStillSamples, MakeDrumSamples})
    for (FactorySample& sample : make()) all.push_back(std::move(sample));
  return all;
}
