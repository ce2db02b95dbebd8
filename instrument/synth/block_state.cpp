/*
 * Works out what the voices of a block share: smoothing speeds, the change of the DC blocker, the
 * unison spread, what goes to other blocks, and the pitch of a key. Speeds, envelope rates and the
 * DC blocker depend on the sample rate, so SetSampleRate renews them together. A new DC setting
 * only waits in `wanted` until BeginPiece fades it in or Arrive takes it over at once.
 */
#include "instrument/synth/block_state.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "instrument/synth/lfo_params.h"
#include "instrument/synth/scales.h"
#include "support/dsp/eased.h"

void SmoothingRates::SetSampleRate(double sampleRate) {
  // At 96000 the exponent is 0.5: 0.5 becomes 0.7071, and two frames leave the same half as one at
  // 48000.
  const auto keep = [=](double at48k) { return static_cast<float>(std::pow(at48k, 48000 / sampleRate)); };
  levelRise = keep(0.5);
  levelFall = keep(0.85);
  velocity = keep(0.998);
  volume = keep(0.99);
  phase = keep(0.999);
  pitch = keep(0.99);
  line = keep(0.999177);  // a tenth of the way in 128 frames
  pieceWay = 1 - std::pow(line, static_cast<float>(kPieceFrames));
  knob = keep(0.99);
  sampleWidth = static_cast<float>(std::exp(-1 / (0.05 * sampleRate)));
  cutoff = keep(0.7);
  resonance = keep(0.99);
  input = keep(0.93);
}

void DCBlocking::Set(double hz, double sampleRate) {
  hz = hz > 0 ? hz : 30;
  wanted = {hz, static_cast<float>(std::exp(-6.283185307179586 * hz / sampleRate))};
}
void DCBlocking::Arrive() {
  if (now != wanted) ++version;
  now = wanted;
  time = 1;
  part = {1, 1};
}
void DCBlocking::BeginPiece(double sampleRate, int frames) {
  constexpr double kSeconds = 0.02;
  // A change under way runs to its end first. Of the settings that come meanwhile, only the last
  // one follows.
  if (time >= 1 && now != wanted) {
    before = std::exchange(now, wanted);
    ++version;
    time = 0;
  }
  part.from = static_cast<float>(Eased(time));
  // At 48000 a change takes 960 frames, so 96 frames move it by 0.1. `from` is read before this
  // step and `to` after it, so that the pieces join.
  time = std::min(time + frames / (kSeconds * sampleRate), 1.0);
  part.to = static_cast<float>(Eased(time));
}

void UnisonShape::Update(int newCount, float newWidth, float newDetune) {
  if (newCount == count && std::fabs(newWidth - width) <= 0.001f && std::fabs(newDetune - detune) <= 0.001f)
    return;
  count = newCount;
  width = newWidth;
  detune = newDetune;
  // A single voice has no spread, and count - 1 would divide by zero below.
  if (count == 1) {
    ratio[0] = left[0] = right[0] = 1;
    return;
  }
  const float share = 1 / std::sqrt(static_cast<float>(count));
  for (int i = 0; i < count; ++i) {
    const float x = 2.f * i / (count - 1) - 1;
    const float place = x * (0.4f * x * x + 0.6f);  // closer together in the middle
    ratio[i] = std::exp2(detune * place * 50 / 1200);
    // From 0, left only, to a quarter turn, right only, at full width. Without width all stay in
    // the middle.
    const float angle = (place * width + 1) * 0.78539816f;
    left[i] = std::cos(angle) * share;
    right[i] = std::sin(angle) * share;
  }
}

BlockInputs::BlockInputs() {
  for (LaneBus* bus : {&dfm, &afm, &am}) bus->MakeRoom();
}

void BlockInputs::Clear() {
  for (LaneBus* bus : {&dfm, &afm, &am}) bus->Clear();
  for (LaneBus& bus : blend) bus.Clear();
}

bool BlockInputs::Has(int lane) const {
  return dfm.Has(lane) || afm.Has(lane) || am.Has(lane) ||
         std::any_of(blend.begin(), blend.end(), [lane](const LaneBus& bus) { return bus.Has(lane); });
}

void SendTargets::Write(int lane, const float* left, const float* right, int first, int n) const {
  for (int i = 0; i < count; ++i) {
    const Target& to = targets[i];
    const int where = to.shared ? LaneBus::kShared : lane;
    if (!to.fade || to.fade->Is(true)) {
      to.bus->Add(where, left, right, first, n);
      continue;
    }
    const Slide part = to.fade->Part(first, n);
    Row gain, faded[2];
    Rows().Line(gain, part.from, (part.to - part.from) / n, n);
    // The same pointer twice means mono: one faded row then serves both sides. Copies are faded
    // because the next target needs the original.
    for (int c = 0; c <= (left != right); ++c) {
      Rows().Copy(faded[c], c ? right : left, n);
      Rows().Multiply(faded[c], gain, n);
    }
    to.bus->Add(where, faded[0], faded[left != right], first, n);
  }
}

void BlockState::SetSampleRate(double rate) {
  sampleRate = rate;
  smoothing.SetSampleRate(rate);
  dc.Set(dc.wanted.hz, rate);
  // The old setting was worked out for another rate, so there is nothing to fade from.
  dc.Arrive();
  tails.SetSampleRate(rate);
  lfoStates.fill(SynthLFO(rate));
  UpdateRates();
}

bool BlockState::SetLfo(int param, double value) {
  return SetLfoParam(lfos, param, value);
}

void BlockState::UpdateRates() {
  const BlockSettings& s = settings;
  ampRates = {s.attack, s.decay, s.release, sampleRate};
  filterRates = {s.filterAttack, s.filterDecay, s.filterRelease, sampleRate};
}

int BlockState::NoteOf(int key, double transpose) const {
  const auto snapped = [this](int note) { return SnapNoteToScale(note, scaleRoot, scale); };
  const int note = snapped(key + static_cast<int>(std::lround(transpose)));
  return snapped(GetMappedNote(note, settings.midiMap));
}

double BlockState::PitchOf(int key, double transpose) const {
  const int note = NoteOf(key, transpose);
  // The remainder of a negative note is negative: -1 stays -1, and becomes 11 here.
  const double tuning = settings.noteTuning[((note % 12) + 12) % 12];
  const bool isFixedSample = !settings.keyTracking && static_cast<Wave>(settings.waveform) == Wave::kSample;
  // Without key tracking, neither the key nor its tuning counts.
  const double played = settings.keyTracking ? note + tuning : isFixedSample ? settings.sampleBaseNote : 69;
  const double semitones = played - 69 + 12 * settings.octave + settings.tune + settings.fine / 100;
  // A fixed sample ignores tuningHz. At 440, a tracked key 60 without tunings is 9 semitones down:
  // 261.63 Hz.
  return (isFixedSample ? 440 : tuningHz) * std::exp2(semitones / 12);
}
