/*
 * Writes a sound's waves, links, names and effect rows into a chunk of bytes and reads them back.
 * The bytes carry no names, so WriteSoundState and ReadSoundState must go through the same fields
 * in the same order. Later sections begin with a marker, by which the reader knows whether they
 * are there. Reader holds the position that all its methods move on, limits the values it takes,
 * and mostly leaves what it was given where the data has ended.
 */
#include "effect/state/sound_state.h"

#include <algorithm>
#include <cmath>
#include <filesystem>

#include "framework/plugin/byte_reader.h"
#include "instrument/effects/registry.h"
#include "instrument/numbers/effect_ids.h"

namespace velmora_fx {
namespace {

// The saved form counts on these numbers.
constexpr int32_t kVersion = 8, kViews = 0x1337, kRows = 0x2D4659, kColumns = 0x2D4658, kCurves = 0xC0F1,
                  kLaneLinks = 0x1A9E5, kOrigin = 0x0419;
// The number of layer 1's first parameter serves as the count of parameters in a layer, which
// holds while layer 0 begins at 0.
constexpr int kLayerParams = kVelmoraFXParams.NumberOf(1, 0), kGlobals = kNumEffectParams - kFirstGlobalParam,
              kLanes = 3, kMostRows = 20, kPerformance = 5;
// The links of layers are saved with the wheel in front.
constexpr int kLayerOrder[kPerformance] = {LinkSource::kModWheel, LinkSource::kPitchBend,
                                           LinkSource::kVelocity, LinkSource::kAftertouch,
                                           LinkSource::kKeytrack};

double Limited(double value, double low, double high) {
  // clamp would let NaN through. 0 lies within each range that is asked for here.
  return std::isfinite(value) ? std::clamp(value, low, high) : 0;
}

// --- Writing

template <int N>
void PutOwned(iplug::IByteChunk& chunk, const OwnedLinks<N>& links, int source, int count) {
  // Each amount is followed by its slot. Reader::Owned takes them in the same pairs.
  for (int i = 0; i < count; ++i) {
    chunk.Put(links.amounts[source][i]);
    chunk.Put<int32_t>(links.slots[source][i]);
  }
}

void PutRow(iplug::IByteChunk& chunk, const double* row, int count) {
  chunk.PutBytes(row, count * static_cast<int>(sizeof(double)));
}

bool HasLaneLinks(const LinkTables& tables) {
  // One amount other than 0 is enough for the section to be written, and then it holds the rows of
  // all layers.
  return std::any_of(std::begin(tables.blocks), std::end(tables.blocks), [](const BlockLinks& links) {
    for (const auto& row : links.mArpLinks) {
      if (std::any_of(row, row + kLayerParams, [](double amount) { return amount != 0; })) return true;
    }
    return false;
  });
}

// --- Reading

struct Reader {
  ByteReader in;

  // What isn't there leaves the amount as it is.
  void Amount(double& amount) { amount = Limited(in.Take(amount), -1, 1); }
  void Row(double* row, int count) {
    for (int i = 0; i < count; ++i) Amount(row[i]);
  }
  template <int N>
  void Owned(OwnedLinks<N>& links, int source, int count) {
    for (int i = 0; i < count; ++i) {
      Amount(links.amounts[source][i]);
      const int layer = in.Take<int32_t>(links.slots[source][i]);
      // A layer that doesn't exist becomes -1.
      links.slots[source][i] = layer >= 0 && layer < kNumBlocks ? layer : -1;
    }
  }

  void Points(CustomWaveform& wave) {
    // If the count itself is missing, -1 skips the points. The wave is then empty, as it is for a
    // count above kMostPoints.
    const int count = in.Take<int32_t>(-1);
    wave.points.clear();
    if (count >= 0 && count <= CustomWaveform::kMostPoints) {
      // A point takes two doubles, 16 bytes, so 2048 points need 32768. The product is worked out
      // in 64 bits because the count comes from the data.
      if (!in.Holds(count * int64_t{16})) in.MoveTo(-1);
      for (int i = 0; i < count && !in.Failed(); ++i) {
        const double x = in.Take<double>(), y = in.Take<double>();
        wave.points.push_back({Limited(x, 0, 1), Limited(y, -1, 1)});
      }
    }
    // CalculateSampleFromPoints searches by x and needs ascending order. A stable sort keeps
    // points with equal x as they were saved, so a jump in the wave keeps its direction.
    std::stable_sort(wave.points.begin(), wave.points.end(), [](auto& a, auto& b) { return a.x < b.x; });
    wave.GenerateLUT();
  }
  void Curves(CustomWaveform& wave) {
    const int count = in.Take<int32_t>();
    // No section for this wave, or a count that makes no sense: its points stay round.
    if (count < 1 || count > CustomWaveform::kMostPoints) return;
    bool anyCurve = false;
    for (int i = 0; i < count; ++i) {
      const double curve = Limited(in.Take<double>(), -1, 1);
      // A curve belongs to the point with the same index, so the points have to be saved in
      // ascending order. Curves beyond the last point are still read, or the next wave would start
      // in the wrong place.
      if (i < static_cast<int>(wave.points.size())) wave.points[i].curve = curve;
      anyCurve |= curve != 0;
    }
    // Points has already made the table for curves of 0; only another value calls for a new one.
    if (anyCurve) wave.GenerateLUT();
  }

  void Layer(SoundState::Layer& layer, BlockLinks& links) {
    for (CustomWaveform& wave : layer.waves) Points(wave);
    for (auto& row : links.mLfoLinks) Row(row, kLayerParams);
    for (auto& row : links.mMacroLinks) {
      // Macro links that the data ends before are cleared. Row alone would leave the amounts of
      // the earlier sound.
      if (in.AtEnd()) std::fill_n(row, kLayerParams, 0);
      Row(row, kLayerParams);
    }
  }
  void Globals(SoundState& state, LinkTables& tables) {
    GlobalLinks& links = tables.global;
    for (BlockLinks& layer : tables.blocks) {
      // Parameter by parameter, with the five sources side by side in the order of kLayerOrder,
      // not in that of the table.
      for (int p = 0; p < kLayerParams; ++p)
        for (const int source : kLayerOrder) Amount(layer.mPerfLinks[source][p]);
    }
    for (std::string& name : state.macroNames) {
      if (!in.AtEnd()) name = in.TakeText();
    }
    for (int q = 0; q < kLinkLfos; ++q) Owned(links.lfoToMacro, q, kLinkMacros);
    for (int q = 0; q < kLinkLfos; ++q) Owned(links.lfoToGlobal, q, kGlobals);
    for (int k = 0; k < kLanes; ++k) {
      Owned(links.arpToMacro, k, kLinkMacros);
      Owned(links.arpToGlobal, k, kGlobals);
    }
    for (auto& row : links.mMacroGlobalRoutes) Row(row, kGlobals);
    for (int i = 0; i < kGlobals; ++i)
      for (int s = 0; s < kPerformance; ++s) Amount(links.mPerfGlobalRoutes[s][i]);
  }

  FXStages TakeRows(int count) {
    FXStages rows;
    // Failed is asked before each row and each entry, so a count larger than the data ends where
    // the data does.
    for (int r = 0; r < count && !in.Failed(); ++r) {
      const int entries = in.Take<int32_t>();
      rows.emplace_back();
      for (int i = 0; i < entries && !in.Failed(); ++i) rows.back().push_back(in.Take<int32_t>(-1));
    }
    return rows;
  }
  void Effects(FXStages& rows) {
    // The marker tells the layout. Columns are looked for only when the marker for rows isn't
    // there; with neither, a plain list follows.
    const bool asRows = in.TakeMarker(kRows), asColumns = !asRows && in.TakeMarker(kColumns);
    // Here, and for a count out of range, the rows stay as they were given.
    if (in.AtEnd()) return;
    const int count = in.Take<int32_t>(-1);
    if (count < 0 || count > kMostRows) return;
    FXStages read;
    if (asRows || asColumns) {
      read = TakeRows(count);
    } else {  // the oldest sounds have a plain list
      // Each effect gets a row of its own: the list 3, 5 becomes {3}, {5}.
      for (int i = 0; i < count; ++i) read.push_back({in.Take<int32_t>()});
    }
    if (asColumns) {
      FXStages turned;
      // Entry i of each column goes to row i: the columns {1, 2} and {3} become the rows {1, 3}
      // and {2}.
      for (const auto& column : read) {
        turned.resize(std::max(turned.size(), column.size()));
        for (size_t i = 0; i < column.size(); ++i) turned[i].push_back(column[i]);
      }
      read = turned;
    }
    rows = CleanRows(read);
  }
};

}  // namespace

FXStages CleanRows(const FXStages& rows) {
  FXStages clean = CleanFXStages(rows);
  for (auto& row : clean) std::erase_if(row, [](int kind) { return kind >= kFXKinds; });
  // Comes last, since removing kinds from a row may have emptied it.
  std::erase_if(clean, [](const auto& row) { return row.empty(); });
  return clean;
}

void WriteSoundState(const SoundState& state, const LinkTables& tables, iplug::IByteChunk& chunk) {
  // ReadSoundState skips this number and goes by the markers, so a new section needs a marker of
  // its own.
  chunk.Put(kVersion);
  for (int l = 0; l < kNumBlocks; ++l) {
    for (const CustomWaveform& wave : state.layers[l].waves) {
      chunk.Put(static_cast<int32_t>(wave.points.size()));
      for (const auto& point : wave.points) {
        chunk.Put(point.x);
        chunk.Put(point.y);
      }
    }
    for (const auto& row : tables.blocks[l].mLfoLinks) PutRow(chunk, row, kLayerParams);
    for (const auto& row : tables.blocks[l].mMacroLinks) PutRow(chunk, row, kLayerParams);
  }
  chunk.Put(kViews);
  for (const SoundState::Layer& layer : state.layers) {
    chunk.Put<uint8_t>(layer.view.effects);
    chunk.Put<uint8_t>(layer.view.vocoder);
  }
  for (const BlockLinks& links : tables.blocks) {
    for (int p = 0; p < kLayerParams; ++p)
      for (const int source : kLayerOrder) chunk.Put(links.mPerfLinks[source][p]);
  }
  for (const std::string& name : state.macroNames) chunk.PutStr(name);

  const GlobalLinks& links = tables.global;
  for (int q = 0; q < kLinkLfos; ++q) PutOwned(chunk, links.lfoToMacro, q, kLinkMacros);
  for (int q = 0; q < kLinkLfos; ++q) PutOwned(chunk, links.lfoToGlobal, q, kGlobals);
  for (int k = 0; k < kLanes; ++k) {
    PutOwned(chunk, links.arpToMacro, k, kLinkMacros);
    PutOwned(chunk, links.arpToGlobal, k, kGlobals);
  }
  for (const auto& row : links.mMacroGlobalRoutes) PutRow(chunk, row, kGlobals);
  for (int i = 0; i < kGlobals; ++i)
    for (int s = 0; s < kPerformance; ++s) chunk.Put(links.mPerfGlobalRoutes[s][i]);

  // Sounds are always written as rows; the other two layouts are only read.
  chunk.Put(kRows);
  chunk.Put(static_cast<int32_t>(state.rows.size()));
  for (const auto& row : state.rows) {
    chunk.Put(static_cast<int32_t>(row.size()));
    for (const int kind : row) chunk.Put<int32_t>(kind);
  }
  // Curves stand apart from x and y because Points counts on 16 bytes for each point.
  chunk.Put(kCurves);
  for (const SoundState::Layer& layer : state.layers) {
    for (const CustomWaveform& wave : layer.waves) {
      chunk.Put(static_cast<int32_t>(wave.points.size()));
      for (const auto& point : wave.points) chunk.Put(point.curve);
    }
  }
  // Without lane links the chunk ends after the curves, and the reader finds no marker.
  if (!HasLaneLinks(tables)) return;
  chunk.Put(kLaneLinks);
  for (const BlockLinks& layer : tables.blocks)
    for (int k = 0; k < kLanes; ++k) PutRow(chunk, layer.mArpLinks[k], kLayerParams);
}

int ReadSoundState(const iplug::IByteChunk& chunk, int position, SoundState& state, LinkTables& tables) {
  Reader reader{{chunk, position}};
  ByteReader& in = reader.in;
  in.Skip(sizeof(int32_t));  // the version: sections tell themselves what they are
  // The layers come first and without a marker, so their place depends on nothing but the
  // version's four bytes.
  for (int l = 0; l < kNumBlocks; ++l) reader.Layer(state.layers[l], tables.blocks[l]);
  if (in.TakeMarker(kViews)) {
    for (SoundState::Layer& layer : state.layers) {
      layer.view.effects = in.Take<uint8_t>(layer.view.effects) != 0;
      layer.view.vocoder = in.Take<uint8_t>(layer.view.vocoder) != 0;
    }
  }
  reader.Globals(state, tables);
  reader.Effects(state.rows);
  if (in.TakeMarker(kCurves)) {
    for (SoundState::Layer& layer : state.layers)
      for (CustomWaveform& wave : layer.waves) reader.Curves(wave);
  }
  const bool hasLaneLinks = in.TakeMarker(kLaneLinks);
  for (BlockLinks& layer : tables.blocks) {
    for (int k = 0; k < kLanes; ++k) {
      // Cleared even when there is no section, or the lane links of the sound before would remain.
      std::fill_n(layer.mArpLinks[k], kLayerParams, 0);
      if (hasLaneLinks) reader.Row(layer.mArpLinks[k], kLayerParams);
    }
  }
  // Where the sound ends, so that the caller can read on from there.
  return in.Position();
}

void WriteSoundOrigin(const SoundOrigin& origin, iplug::IByteChunk& chunk) {
  chunk.Put(kOrigin);
  chunk.PutStr(origin.preset);
  chunk.Put<uint8_t>(origin.isChanged);
}

std::optional<SoundOrigin> ReadSoundOrigin(const iplug::IByteChunk& chunk, int position) {
  ByteReader in(chunk, position);
  if (!in.TakeMarker(kOrigin)) return std::nullopt;
  // Braces evaluate from left to right, so the text is taken before the flag, as WriteSoundOrigin
  // put them.
  SoundOrigin origin{in.TakeText(), in.TakeFlag()};
  // Nothing outside of the presets' folder is meant, whatever the project says.
  const std::filesystem::path path = origin.preset;
  // An absolute path, or one with ".." as a part anywhere, is dropped and the sound counts as
  // changed. "user presets/a.fxp" is kept, but "a/../b.fxp" is not, though it would stay inside.
  if (path.is_absolute() || std::ranges::find(path, "..") != path.end()) origin = {"", true};
  return origin;
}

}  // namespace velmora_fx
