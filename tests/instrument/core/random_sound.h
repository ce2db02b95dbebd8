/*
 * Builds sounds for tests that need every kind of saved value filled in. Make draws the parameters
 * first, within the ranges that Declarations knows, then the links and details of each block, the
 * global links, the names and a short song. One generator feeds all of it, so a sound depends on
 * the seed and on the order of the draws: a draw added in the middle changes whatever follows it.
 */
#pragma once

#include "framework/plugin/plugin.h"
#include "instrument/core/state/saved_params.h"
#include "instrument/core/state/sound_record.h"
#include "instrument/core/state/stored_links.h"
#include "instrument/effects/slots.h"
#include "instrument/numbers/param_ids.h"
#include "instrument/params/parameters.h"
#include "support/random.h"

// The instrument's parameters without the instrument.
inline const iplug::Plugin& Declarations() {
  struct Declared : iplug::Plugin {
    Declared() : Plugin({}, {.nParams = kNumParams}) { DeclareInstrumentParams(*this); }
  };
  // Declared once, at the first call, and shared from then on.
  static const Declared plugin;
  return plugin;
}

// A sound with a random valid value in every place.
class RandomSound {
 public:
  explicit RandomSound(uint64_t seed) : mRandom(seed) {}

  std::unique_ptr<SoundRecord> Make() {
    auto record = std::make_unique<SoundRecord>();
    for (int i = 0; i < kNumParams; ++i) {
      if (i >= kNumBlocks * BlockParam::kCount && i < GlobalParam::kMasterVolume) continue;  // nobody's
      const iplug::IParam& param = *Declarations().GetParam(i);
      record->params[i] = param.Constrain(param.FromNormalized(mRandom.Uniform()));  // as a hand sets it
    }
    // MakeBlock asks the record whether a row plays a sample, so the parameters are in place
    // before it.
    for (int b = 0; b < kNumBlocks; ++b) MakeBlock(*record, b);
    MakeGlobalLinks(record->links.global);
    SoundDetails& details = record->details;
    for (std::string& name : details.macroNames) name = "Höhe " + std::to_string(mRandom.Below(1000));
    // The three ranges, 0 to 19, 20 to 49 and 50 to 87, don't meet, so no number comes twice.
    // Braces also keep the draws in order, which the arguments of a function call wouldn't.
    details.fxStages = {{mRandom.Below(20), 20 + mRandom.Below(30)}, {50 + mRandom.Below(38)}};
    for (bool& sum : details.pedalSums) sum = Coin();
    for (float& speed : details.videoSpeeds) speed = static_cast<float>(mRandom.Uniform(0.05, 20));
    details.presetPath = "/presets/Lead " + std::to_string(mRandom.Below(100)) + ".fxp";
    record->keys = {mRandom.Below(12), mRandom.Below(15), Coin(), {0, 4, 7 + mRandom.Below(5)}, Coin()};
    MakeSong(record->project);
    return record;
  }

 private:
  bool Coin() { return mRandom.Below(2) == 1; }
  // Half of the amounts stay 0, so that unused links occur beside used ones.
  double Amount() { return Coin() ? mRandom.Bipolar() : 0; }
  template <class Table>
  void Fill(Table& table) {
    for (auto& row : table)
      for (double& amount : row) amount = Amount();
  }
  // More special than the template above, so it is chosen for OwnedLinks; the amounts inside go to
  // the one above.
  template <int N>
  void Fill(OwnedLinks<N>& links) {
    Fill(links.amounts);
    for (auto& row : links.slots)
      for (int& slot : row) slot = mRandom.Below(9) - 1;
  }

  void MakeBlock(SoundRecord& record, int b) {
    BlockLinks& links = record.links.blocks[b];
    Fill(links.mLfoLinks);
    Fill(links.mArpLinks);
    Fill(links.mMacroLinks);
    Fill(links.mPerfLinks);
    BlockDetails& details = record.details.blocks[b];
    for (WaveRecord& wave : details.waves) {
      wave.points.clear();
      const int count = mRandom.Below(9);
      for (int i = 0; i < count; ++i) {
        // Each point stays in its own part of the width, so they come in ascending order: of four,
        // the third lies between 0.5 and 0.75. With a count of 0 nothing is divided.
        wave.points.push_back(
            {(i + mRandom.Uniform()) / count, mRandom.Bipolar(), mRandom.Bipolar(), Coin()});
      }
      wave.mirrored = Coin();
      // The oscillator's wave is told apart by its address and gets 0 without a draw; the others
      // get 0 or 1.
      wave.noiseSeed = &wave != &details.waves[kOscillatorWave] && Coin();
    }
    details.arpSource = mRandom.Below(9) - 1;
    details.effectView = Coin();
    details.vocoderView = !details.effectView;
    details.noteHighlight = Coin();
    SampleSource& sample = record.samples[b];
    if (record.PlaysSample(b)) sample.samplePath = "/samples/" + std::to_string(mRandom.Below(100)) + ".wav";
    if (Coin()) {
      sample.videoPath = "/films/" + std::to_string(mRandom.Below(100)) + ".mp4";
      // The halves keep the start from passing the end.
      sample.videoStart = mRandom.Uniform(0, 0.5);
      sample.videoEnd = mRandom.Uniform(0.5, 1);
    } else {
      sample.imagePath = "/pictures/" + std::to_string(mRandom.Below(100)) + ".png";
    }
  }

  void MakeGlobalLinks(GlobalLinks& links) {
    Fill(links.mMacroGlobalRoutes);
    Fill(links.mPerfGlobalRoutes);
    Fill(links.lfoToGlobal);
    Fill(links.arpToGlobal);
    Fill(links.lfoToMacro);
    Fill(links.arpToMacro);
  }

  void MakeSong(velmora_seq::Project& project) {
    project.length = 32;
    project.tempo = 90 + mRandom.Below(100);
    // It ends at beat 11 at the latest, well within the 32 of the song, and its note lies inside
    // it.
    velmora_seq::Item item{.start = static_cast<float>(mRandom.Below(8)), .length = 4};
    item.notes.push_back({.start = 1, .length = 0.5f, .pitch = 40 + mRandom.Below(40), .tag = -1});
    project.tracks[mRandom.Below(8)].items.push_back(item);
  }

  Random mRandom;
};
