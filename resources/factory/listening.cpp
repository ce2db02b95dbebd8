/*
 * Plays lists of notes through an instrument, block by block, and measures the recorded stereo
 * samples: loudness, spectrum, pitch, fading and processor time. Listen leads: it takes an
 * instrument from `make`, has Play record a take, hands the Played to the measuring functions and
 * collects the results in one Impression. Only the load is measured on an instrument that has
 * already played. Times in notes are beats, times in takes are seconds, and both become frames at
 * kRate, so the instrument has to run at that rate too. Distance and PictureOf work without an
 * instrument, on pictures alone.
 */
#include "listening.h"

#include <algorithm>
#include <cmath>
#include <ctime>

#include "instrument/core/song/song_desk.h"
#include "instrument/core/velmora.h"
#include "instrument/sequencer/project.h"
#include "support/decoding/decode_audio.h"
#include "support/dsp/fft.h"
#include "support/wav_writer.h"

namespace {

// The filter numbers and piece lengths in Loudness hold for this rate only, and `make` has to set
// the instrument to the same one. Changing it here alone would shift pitches, times and loudness.
constexpr double kRate = 48000;
constexpr int kBuffer = 256;

// Left and right alternate: frame f lies at 2 * f and 2 * f + 1. Functions that take a place in
// seconds or frames have to double it before they index.
struct Played {
  std::vector<float> samples;  // left and right
  size_t Frames() const { return samples.size() / 2; }
  double Peak(size_t from = 0, size_t to = SIZE_MAX) const {
    float peak = 0;
    // `from` and `to` count frames. The default `to` wraps to SIZE_MAX - 1 when doubled, which is
    // still more than any size, so the minimum picks the end of the samples. An empty range gives
    // 0.
    for (size_t i = 2 * from; i < std::min(2 * to, samples.size()); ++i)
      peak = std::max(peak, std::fabs(samples[i]));
    return peak;
  }
};

// Asks for the samples of each clip before the transport starts at 0. These calls wait, so the
// song doesn't begin while its audio is still being loaded.
void StartSong(Velmora& velmora) {
  const velmora_seq::Project song = velmora.Song().GetMidiSequencerProject();
  for (const auto& track : song.audioTracks) {
    for (const auto& clip : track.items) velmora.Song().GetAudioTrackSampleBuffer(clip.samplePath);  // waits
  }
  velmora.Song().SetMidiSequencerTransport(true, 0);
}

// `before` comes right before the first note.
Played Play(
    Velmora& velmora, const std::vector<PlayedNote>& notes, double seconds,
    const std::function<void()>& before = [] {}) {
  // Frames per beat at 120 beats per minute: 24000, so beat 1.5 falls on frame 36000.
  constexpr double kBeat = kRate / 2;
  struct Event {
    int64_t at;
    iplug::IMidiMsg msg;
  };
  std::vector<Event> events;
  for (const PlayedNote& note : notes) {
    events.push_back(
        {static_cast<int64_t>(note.beat * kBeat), iplug::IMidiMsg::NoteOn(note.key, note.velocity)});
    events.push_back(
        {static_cast<int64_t>((note.beat + note.length) * kBeat), iplug::IMidiMsg::NoteOff(note.key)});
  }
  // Stable, so events on the same frame keep the order of the list. When a key is repeated without
  // a gap, the end of the earlier note goes out before the new start and can't cut it off.
  std::stable_sort(events.begin(), events.end(), [](const Event& a, const Event& b) { return a.at < b.at; });

  std::vector<double> left(kBuffer), right(kBuffer);
  double* outputs[2] = {left.data(), right.data()};
  velmora.Panic();
  velmora.ProcessBlock(nullptr, outputs, kBuffer);  // ends what sounded, and keys that came before it
  // Runs after the panic and the block that isn't recorded, so a pedal, a wheel or a transport set
  // here is still in force when frame 0 is played.
  before();
  Played played;
  size_t next = 0;
  // Whole blocks only, so a take may be a little longer than asked: 1.5 s are 72000 frames, which
  // become 282 blocks or 72192 frames. Events beyond the end are never sent, and such notes simply
  // stay held.
  for (int64_t now = 0; now < static_cast<int64_t>(seconds * kRate); now += kBuffer) {
    for (; next < events.size() && events[next].at < now + kBuffer; ++next) {
      // The place inside this block: beat 1 is frame 24000, the block starts at 23808, so the
      // offset is 192. Beats mustn't be negative, or the offset in the first block would be too.
      events[next].msg.mOffset = static_cast<int>(events[next].at - now);
      velmora.ProcessMidiMsg(events[next].msg);
    }
    velmora.ProcessBlock(nullptr, outputs, kBuffer);
    velmora.IdleTick();
    for (int i = 0; i < kBuffer; ++i) {
      played.samples.push_back(static_cast<float>(left[i]));
      played.samples.push_back(static_cast<float>(right[i]));
    }
  }
  return played;
}

// Keeps the last two inputs and outputs between calls, so one object serves one channel, fed in
// order from the start. The feedback terms a1 and a2 are subtracted.
struct Weight {  // one stage of the filter that hears like an ear
  double b0, b1, b2, a1, a2;
  double x1 = 0, x2 = 0, y1 = 0, y2 = 0;
  double operator()(double x) {
    const double y = b0 * x + b1 * x1 + b2 * x2 - a1 * y1 - a2 * y2;
    x2 = std::exchange(x1, x);
    y2 = std::exchange(y1, y);
    return y;
  }
};

// As broadcasters measure it: in pieces of 400 ms, without those that are far quieter than the rest.
double Loudness(const Played& played) {
  std::vector<double> power(played.Frames());
  for (int side = 0; side < 2; ++side) {
    // New filters for each side: with shared ones the end of the left channel would ring into the
    // start of the right. The powers of both sides are added, not averaged.
    Weight shelf{1.53512485958697, -2.69169618940638, 1.19839281085285, -1.69065929318241, 0.73248077421585};
    Weight pass{1, -2, 1, -1.99004745483398, 0.99007225036621};
    for (size_t i = 0; i < power.size(); ++i) {
      const double y = pass(shelf(played.samples[2 * i + side]));
      power[i] += y * y;
    }
  }
  // 400 ms and 100 ms at 48 kHz, so neighbours overlap by three quarters. One second gives 7
  // pieces, and a take under 400 ms gives none.
  constexpr size_t kPiece = 19200, kHop = 4800;
  std::vector<double> pieces;
  for (size_t at = 0; at + kPiece <= power.size(); at += kHop) {
    double sum = 0;
    for (size_t i = at; i < at + kPiece; ++i) sum += power[i];
    pieces.push_back(sum / kPiece);
  }
  // Averages the pieces above a limit. With none left it gives a tiny power instead of zero, so
  // the logarithm stays finite and pure silence comes out at about -120.7.
  const auto mean = [&](double least) {
    double sum = 0;
    int count = 0;
    for (const double piece : pieces) {
      if (piece > least) sum += piece, ++count;
    }
    return count ? sum / count : 1e-12;
  };
  // Two passes: the inner mean leaves out near silence, and a tenth of it, 10 dB less, is the
  // limit for the outer one. Pieces of 0.01 and 0.0001 have the mean 0.00505, so the limit is
  // 0.000505, the second is dropped and the result is -20.7.
  return -0.691 + 10 * std::log10(mean(0.1 * mean(1e-7)));
}

// Where the strongest partial of a held note lies, with all that is detuned around it. It may be an octave up
// or down.
double Cents(const Played& played, double hz) {
  constexpr int kSize = 1 << 16;
  const RealFft<double> fft(kSize);
  std::vector<double> signal(kSize), re(fft.Bins()), im(fft.Bins());
  for (int i = 0; i < kSize; ++i) {
    // Skips the first 50 ms, where the attack would blur the pitch. The window then reaches to
    // about 1.42 s, and what a shorter take lacks counts as zeros.
    const size_t frame = 2 * (static_cast<size_t>(i) + 2400);
    const double window = 0.5 - 0.5 * std::cos(2 * M_PI * i / kSize);
    if (frame + 1 < played.samples.size())
      signal[i] = window * (played.samples[frame] + played.samples[frame + 1]);
  }
  fft.Forward(signal.data(), re.data(), im.data());
  const auto power = [&](int k) { return re[k] * re[k] + im[k] * im[k]; };
  const auto bin = [&](double frequency) { return static_cast<int>(frequency * kSize / kRate); };
  int top = bin(0.45 * hz);
  for (int k = top; k < bin(2.2 * hz); ++k) top = power(k) > power(top) ? k : top;
  // Snaps the strongest bin to a multiple of half the pitch, which is what allows for octaves. For
  // 261.6 Hz a peak at 525 Hz is 4.01 halves, so it is measured against 523.3 Hz.
  const double harmonic = std::max(std::round(top * kRate / kSize / (hz / 2)), 1.0) * hz / 2;
  double sum = 0, moment = 0;
  // The centre of the power within 3% of that partial, so detuned voices on both sides balance
  // out. A bin is 0.73 Hz wide, and the weighting gives finer steps than that. Shifts beyond about
  // 50 cents lie outside the range.
  for (int k = bin(0.97 * harmonic); k <= bin(1.03 * harmonic) + 1; ++k) {
    sum += power(k);
    moment += k * power(k);
  }
  return 1200 * std::log2(moment / sum * kRate / kSize / harmonic);
}

using Notes = std::vector<PlayedNote>;

Notes ChordOf(double beat, double length, const std::vector<int>& keys, int velocity) {
  Notes notes;
  for (const int key : keys) notes.push_back({beat, length, key, velocity});
  return notes;
}
// Joins the parts without moving them: each one carries its beats from the start of the phrase.
// They needn't be in order, since Play sorts the events.
Notes Row(const std::vector<Notes>& parts) {
  Notes notes;
  for (const Notes& part : parts) notes.insert(notes.end(), part.begin(), part.end());
  return notes;
}

// A chord and a melody: with the same notes, sounds can be told from each other.
Phrase ForAll() {
  return {Row({ChordOf(0, 3.6, {45, 57, 60, 64}, 92),
               {{4, 0.9, 69, 100}, {5, 0.45, 72, 84}, {5.5, 0.45, 76, 92}, {6, 1.8, 74, 108}},
               {{8, 0.9, 72, 96}, {9, 0.45, 71, 80}, {9.5, 0.45, 67, 88}},
               ChordOf(10, 3, {41, 57, 60, 69}, 104)}),
          8};
}

// What a macro is tried with: held keys, short ones, and the end.
Phrase Brief(const std::string& folder) {
  if (folder == "Drums") {
    Phrase beat = PhraseFor(folder);
    // Keeps the second bar, which has the fill that PhraseFor puts in odd bars, and then moves it
    // to beat 0. Two seconds of beat leave half a second for the end.
    std::erase_if(beat.notes, [](const PlayedNote& note) { return note.beat < 4 || note.beat >= 8; });
    for (PlayedNote& note : beat.notes) note.beat -= 4;
    return {beat.notes, 2.5};
  }
  const int low = folder == "Basses" ? 33 : 48;
  return {Row({ChordOf(0, 2, {low, low + 7, low + 16}, 100),
               {{2.5, 0.6, low + 12, 100}, {3, 0.6, low + 19, 80}, {3.5, 0.6, low + 24, 110}}}),
          2.7};
}

constexpr int kPictureWindow = 4096, kPictureHop = static_cast<int>(kRate / 20);

// Makes one column for each 2400 frames from a window of 4096, so windows overlap. A take shorter
// than one window gives a picture without columns.
SoundPicture Paint(const Played& played) {
  constexpr double kLowest = 50;
  constexpr size_t kBands = std::tuple_size_v<decltype(SoundPicture::columns)::value_type> / 2;
  static const RealFft<double> fft(kPictureWindow);
  std::vector<double> signal(kPictureWindow), re(fft.Bins()), im(fft.Bins());
  SoundPicture picture;
  for (size_t at = 0; at + kPictureWindow <= played.Frames(); at += kPictureHop) {
    auto& column = picture.columns.emplace_back();
    for (int side = 0; side < 2; ++side) {
      for (int i = 0; i < kPictureWindow; ++i) {
        const float* const frame = &played.samples[2 * (at + i)];
        // The first half of a column is the sum of left and right, the second their difference. A
        // mono sound therefore has -90 dB in its whole second half, which is what the 1e-9 below
        // gives for no power.
        signal[i] = (0.5 - 0.5 * std::cos(2 * M_PI * i / kPictureWindow)) *
                    (side ? frame[0] - frame[1] : frame[0] + frame[1]);
      }
      fft.Forward(signal.data(), re.data(), im.data());
      double power[kBands] = {};
      for (int k = 1; k < fft.Bins(); ++k) {
        // The number of thirds of an octave above 50 Hz, rounded: a bin at 996 Hz gives 12.95 and
        // goes to band 13. What lies below about 44.5 Hz or above 18.1 kHz has no band and is left
        // out.
        const double band = std::round(3 * std::log2(k * kRate / kPictureWindow / kLowest));
        if (band >= 0 && band < kBands) power[static_cast<size_t>(band)] += re[k] * re[k] + im[k] * im[k];
      }
      for (size_t b = 0; b < kBands; ++b)
        column[side * kBands + b] = static_cast<float>(10 * std::log10(power[b] + 1e-9));
    }
  }
  return picture;
}

// Power of a range of frequencies, from a place on.
double Power(const Played& played, double seconds, double lowest, double highest, int size = 1 << 15) {
  const RealFft<double> fft(size);
  std::vector<double> signal(size), re(fft.Bins()), im(fft.Bins());
  double power = 1e-9;
  // Adds the powers of the sides instead of mixing them first, so sides in opposite phase don't
  // cancel. The size isn't divided out here: compare only results that were taken with the same
  // one.
  for (int side = 0; side < 2; ++side) {
    for (int i = 0; i < size; ++i) {
      const size_t sample = 2 * (static_cast<size_t>(seconds * kRate) + i) + side;
      const double window = 0.5 - 0.5 * std::cos(2 * M_PI * i / size);
      signal[i] = sample < played.samples.size() ? window * played.samples[sample] : 0;
    }
    fft.Forward(signal.data(), re.data(), im.data());
    const auto bin = [&](double hz) { return std::min(static_cast<int>(hz * size / kRate), fft.Bins() - 1); };
    for (int k = bin(lowest); k <= bin(highest); ++k) power += re[k] * re[k] + im[k] * im[k];
  }
  return power;
}
double Decibels(double power) {
  return 10 * std::log10(power);
}

// From a hard key to a soft one.
void Feel(const std::function<std::unique_ptr<Velmora>()>& make, const std::string& folder,
          Impression& heard) {
  const bool drums = folder == "Drums";
  const int key = folder == "Basses" ? 36 : 60;
  // Between the fourth and fifth harmonic of the key, about 1177 Hz for key 60, so the fundamental
  // counts as low and the upper partials as high.
  const double middle = drums ? 1500 : 4.5 * 440 * std::pow(2, (key - 69) / 12.0);
  double low[2], high[2], loudness[2];
  for (const int soft : {0, 1}) {
    const auto velmora = make();
    const int velocity = soft ? 20 : 127;
    const Notes notes = drums
                            ? Notes{{0, 0.2, 36, velocity}, {0.5, 0.2, 38, velocity}, {1, 0.2, 42, velocity}}
                            : Notes{{0, 3, key, velocity}};
    const Played played = Play(*velmora, notes, 1.5);
    low[soft] = Decibels(Power(played, 0, 20, middle, 1 << 16));
    high[soft] = Decibels(Power(played, 0, middle, 20000, 1 << 16));
    loudness[soft] = Loudness(played);
  }
  heard.softer = loudness[0] - loudness[1];
  // The fall of the highs less the fall of the lows, so plain volume cancels out: 30 dB less above
  // and 18 dB less below make 12.
  heard.darker = high[0] - high[1] - (low[0] - low[1]);
}

// The other keys lie above, and none has C3 below itself: so what is heard there belongs to it.
double HeldByPedal(const std::function<std::unique_ptr<Velmora>()>& make) {
  double left[2];
  for (const int alone : {0, 1}) {
    const auto velmora = make();
    Notes notes = {{0, 0.2, 48, 110}};
    // Thirty keys from 49 up, without the Cs: one of those, sounding an octave or more lower,
    // could land on C3. The last ends at beat 3.48, or 1.74 s, just before the measuring starts at
    // 1.8 s.
    for (int i = 0, key = 49; i < 30 && !alone; ++i, ++key) {
      if (key % 12 == 0) ++key;
      notes.push_back({0.5 + 0.1 * i, 0.08, key, 70});
    }
    const Played played = Play(*velmora, notes, 2.6, [&] {
      velmora->ProcessMidiMsg(iplug::IMidiMsg::ControlChange(iplug::IMidiMsg::kSustain, 127));
    });
    left[alone] = Decibels(Power(played, 1.8, 129, 133));
  }
  // About 0 when the pedal note is as strong as in the take without the other keys, negative when
  // they have cost it some of its sound.
  return left[0] - left[1];
}

}  // namespace

// Compares the names of folders exactly, and a folder without a phrase of its own gets the slow
// chords at the end. `seconds` has to reach past the last note, or its release is cut off.
Phrase PhraseFor(const std::string& folder) {
  if (folder == "Arps") {
    return {Row({ChordOf(0, 7.8, {45, 57, 60, 64}, 92), ChordOf(8, 7.8, {41, 57, 60, 65}, 92),
                 ChordOf(16, 3.8, {43, 55, 59, 62}, 100), ChordOf(20, 3.8, {40, 55, 59, 64}, 108)}),
            15};
  }
  if (folder == "Basses") {
    return {{{0, 0.7, 33, 110},
             {1, 0.4, 33, 80},
             {1.5, 0.8, 45, 100},
             {2.25, 0.5, 33, 95},
             {3, 0.9, 36, 110},
             {4, 0.7, 29, 110},
             {5, 0.4, 29, 80},
             {5.5, 0.8, 41, 100},
             {6.25, 0.5, 29, 95},
             {7, 0.9, 31, 110},
             {8, 2.1, 33, 120},
             {10, 2, 40, 100},
             {12, 3.5, 28, 115}},
            9};
  }
  if (folder == "Drums") {
    std::vector<PlayedNote> notes;
    for (int bar = 0; bar < 4; ++bar) {
      const double at = 4 * bar;
      for (const double beat : {0.0, 1.75, 2.5}) notes.push_back({at + beat, 0.2, 36, beat == 0 ? 120 : 96});
      for (const double beat : {1.0, 3.0}) notes.push_back({at + beat, 0.2, 38, 112});
      for (int i = 0; i < 8; ++i) notes.push_back({at + 0.5 * i, 0.1, i == 7 ? 46 : 42, i % 2 ? 70 : 100});
      // The fill is in the second and fourth bar. Brief cuts out beats 4 to 8, so moving the fill
      // also changes what the macros of drums are tried with.
      if (bar % 2) {
        for (int i = 0; i < 4; ++i) notes.push_back({at + 3 + 0.25 * i, 0.1, i < 2 ? 47 : 41, 90 + 8 * i});
      }
      notes.push_back({at + 2.75, 0.1, 37, 80});
      if (bar == 0) notes.push_back({at, 1, 49, 100});
    }
    return {notes, 9};
  }
  if (folder == "Leads" || folder == "Brass & Reeds") {
    // Notes that overlap glide.
    return {{{0, 1.55, 69, 100},
             {1.5, 0.55, 72, 90},
             {2, 1.9, 76, 110},
             {4, 1.05, 74, 95},
             {5, 0.55, 72, 85},
             {5.5, 0.55, 71, 85},
             {6, 1.9, 67, 105},
             {8, 0.55, 69, 90},
             {8.5, 0.55, 71, 95},
             {9, 0.55, 72, 100},
             {9.5, 0.55, 76, 105},
             {10, 4, 81, 118}},
            10};
  }
  if (folder == "Plucks" || folder == "Bells & Mallets" || folder == "Guitars") {
    std::vector<PlayedNote> notes;
    const int keys[] = {57, 64, 69, 72, 76, 72, 69, 64, 53, 60, 65, 69, 72, 69, 65, 60,
                        55, 62, 67, 71, 74, 71, 67, 62, 48, 60, 64, 67, 72, 76, 79, 84};
    for (int i = 0; i < 32; ++i)
      notes.push_back({0.5 * i, 0.45, keys[i], i % 4 == 0 ? 110 : 78 + 7 * (i % 4)});
    return {notes, 11};
  }
  if (folder == "Keys") {
    return {
        Row({ChordOf(0, 1.8, {45, 60, 64, 67}, 85), ChordOf(2, 0.4, {71}, 95), ChordOf(2.5, 1.3, {72}, 100),
             ChordOf(4, 1.8, {41, 57, 60, 64}, 90), ChordOf(6, 0.4, {67}, 95), ChordOf(6.5, 1.3, {69}, 100),
             ChordOf(8, 1.8, {38, 57, 60, 65}, 100), ChordOf(10, 1.8, {43, 59, 62, 65}, 112),
             ChordOf(12, 4, {36, 55, 64, 71}, 70)}),
        11};
  }
  if (folder == "Songs") return {{}, 62, true};
  return {Row({ChordOf(0, 7.9, {45, 57, 64, 71}, 90), ChordOf(8, 7.9, {41, 57, 60, 67}, 90),
               ChordOf(16, 8, {48, 55, 64, 74}, 100)}),
          17};
}

double Distance(const SoundPicture& a, const SoundPicture& b) {
  constexpr float kHeard = 50;  // below the loudest
  float loudest = -200;
  for (const SoundPicture* const picture : {&a, &b}) {
    for (const auto& column : picture->columns)
      loudest = std::max(loudest, *std::max_element(column.begin(), column.end()));
  }
  double sum = 0;
  int count = 0;
  for (size_t i = 0; i < std::min(a.columns.size(), b.columns.size()); ++i) {
    for (size_t k = 0; k < a.columns[i].size(); ++k) {
      const float floor = loudest - kHeard;
      const float x = std::max(a.columns[i][k], floor), y = std::max(b.columns[i][k], floor);
      // Cells that are too quiet in both are skipped, not counted as equal, so silence doesn't
      // pull the mean down. With the loudest at 40 the floor is -10: -30 against 5 counts as 15,
      // -30 against -12 not at all.
      if (x == floor && y == floor) continue;
      sum += std::fabs(x - y);
      ++count;
    }
  }
  // With nothing to compare, as when one picture has no columns, this is 0, the same as for equal
  // sounds.
  return count ? sum / count : 0;
}

SoundPicture PictureOf(const std::filesystem::path& wav) {
  DecodedAudio sound;
  return DecodeAudio(wav, sound) && sound.channels == 2 ? Paint({std::move(sound.samples)}) : SoundPicture{};
}

Impression Listen(const std::function<std::unique_ptr<Velmora>()>& make, const std::string& folder,
                  const std::filesystem::path& phraseFile, const std::filesystem::path& same) {
  Impression heard;
  auto velmora = make();
  const Phrase phrase = PhraseFor(folder);
  const Played played = Play(*velmora, phrase.notes, phrase.seconds, [&] {
    if (phrase.withSong) StartSong(*velmora);
  });
  WriteWav(phraseFile, WavFormat::Pcm16, 2, kRate, played.samples.data(), played.Frames());
  heard.peak = played.Peak();
  heard.loudness = Loudness(played);

  const bool drums = folder == "Drums";
  velmora = make();
  const Phrase all = drums ? PhraseFor(folder) : ForAll();
  const Played alike = Play(*velmora, all.notes, all.seconds);
  // PictureOf reads this file back to compare presets. Floats keep peaks above 1 and quiet tails
  // that 16 bits would clip or round.
  WriteWav(same, WavFormat::Float32, 2, kRate, alike.samples.data(), alike.Frames());

  const Phrase brief = Brief(folder);
  // A `param` of 0 or more is set to `value` before the take. With -1 no parameter is touched, and
  // a value above 0 turns the wheel up instead, so (-1, 0) is the sound at rest that the others
  // are compared with.
  const auto play = [&](int param, double value) {
    velmora = make();
    if (param >= 0) velmora->SendParameterValueFromUI(param, value);
    return Play(*velmora, brief.notes, brief.seconds, [&] {
      if (param < 0 && value > 0)
        velmora->ProcessMidiMsg(iplug::IMidiMsg::ControlChange(iplug::IMidiMsg::kModWheel, 127));
    });
  };
  const Played rest = play(-1, 0);
  const SoundPicture picture = Paint(rest);
  const double loudness = Loudness(rest);
  // Keeps the larger result over all calls with the same Move, so the two ends of a macro share
  // one. `louder` starts at 0, so an end that only makes the sound softer leaves it there.
  const auto compare = [&](const Played& moved, Move& move) {
    move.distance = std::max(move.distance, Distance(Paint(moved), picture));
    move.louder = std::max(move.louder, Loudness(moved) - loudness);
  };
  for (int macro = 0; macro < 8; ++macro) {
    for (const double end : {0.0, 1.0}) compare(play(GlobalParam::kMacro + macro, end), heard.macros[macro]);
  }
  compare(play(-1, 1), heard.wheel);

  const int low = folder == "Basses" ? 33 : 48;
  const Notes four =
      ChordOf(0, 6, drums ? std::vector{36, 38, 42, 46} : std::vector{low, low + 7, low + 12, low + 16}, 127);
  velmora = make();
  heard.movedPeak =
      Play(*velmora, four, 2.5, [&] {
        velmora->ProcessMidiMsg(iplug::IMidiMsg::ControlChange(iplug::IMidiMsg::kModWheel, 127));
      }).Peak();
  velmora = make();
  const Played released = Play(*velmora, four, 10);
  heard.chordPeak = released.Peak();
  size_t last = 0;
  for (size_t i = 0; i < released.samples.size(); ++i)
    last = std::fabs(released.samples[i]) > 1e-4f ? i / 2 : last;
  // The chord is let go after 6 beats, or 3 s. If the last sample above 1e-4 is at frame 240000,
  // that is 5 s and gives 2. A sound that doesn't fade within the take gives about 7.
  heard.silence = std::max(static_cast<double>(last) / kRate - 3, 0.0);

  velmora = make();
  const Notes eight = ChordOf(0, 8, {36, 43, 48, 52, 55, 60, 64, 67}, 100);
  // Not measured: it takes the work of the first blocks out of the result. The notes last 4 s, so
  // they are held throughout the 2 s that count. 0.3 s of processor time there make a load of
  // 0.15.
  Play(*velmora, eight, 0.5);
  const std::clock_t start = std::clock();
  Play(*velmora, eight, 2);
  heard.load = static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC / 2;

  Feel(make, folder, heard);
  heard.held = drums ? 0 : HeldByPedal(make);
  velmora = make();
  // With the arpeggiators off, key 60 is one held note, as Cents needs it.
  for (int b = 0; b < kNumBlocks; ++b)
    velmora->SendParameterValueFromUI(BlockParamIndex(b, BlockParam::kArpOn), 0);
  if (!drums) heard.cents = Cents(Play(*velmora, {{0, 4, 60, 100}}, 2), 261.6255653);
  return heard;
}
