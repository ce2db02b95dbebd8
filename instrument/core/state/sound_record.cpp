/*
 * Fills gaps in one sound from another. Complete looks at each mark in absent, copies that part
 * from the current sound, and at the end clears the marks, so the record is whole and a second
 * call changes nothing. TakeLooks ignores the marks and copies just the preset path and the view
 * settings. Link tables are copied by rows and columns because a single table can hold several
 * parts, each with its own mark.
 */
#include "instrument/core/state/sound_record.h"

#include <algorithm>

#include "instrument/numbers/param_ids.h"

namespace {

constexpr int kParams = BlockParam::kCount;

// Some rows of a table, from one column to before another.
template <int Columns>
void CopyRows(const double (*from)[Columns], double (*to)[Columns], int rows, int first = 0,
              int end = Columns) {
  // Both first and end count from the start of the row, and end itself is not copied.
  for (int row = 0; row < rows; ++row) std::copy(from[row] + first, from[row] + end, to[row] + first);
}

template <int Columns>
void CopyRows(const OwnedLinks<Columns>& from, OwnedLinks<Columns>& to, int rows) {
  // An amount and its slot belong together by row and column, so both tables are copied for the
  // same rows.
  CopyRows(from.amounts, to.amounts, rows);
  for (int row = 0; row < rows; ++row) std::copy_n(from.slots[row], Columns, to.slots[row]);
}

// Takes the columns from kParams on, which lie behind the block's own parameters. Complete handles
// the columns before them under other marks.
void CopyRandomLinks(const BlockLinks& from, BlockLinks& to) {
  CopyRows(from.mLfoLinks, to.mLfoLinks, kLinkLfos, kParams);
  CopyRows(from.mMacroLinks, to.mMacroLinks, kLinkMacros, kParams);
  CopyRows(from.mPerfLinks, to.mPerfLinks, 5, kParams);
  CopyRows(from.mArpLinks, to.mArpLinks, 3, kParams);
}

}  // namespace

void SoundRecord::TakeLooks(const SoundRecord& from) {
  details.presetPath = from.details.presetPath;
  for (int b = 0; b < kNumBlocks; ++b) {
    details.blocks[b].effectView = from.details.blocks[b].effectView;
    details.blocks[b].vocoderView = from.details.blocks[b].vocoderView;
  }
  velmora_seq::TakeView(project, from.project);
}

void SoundRecord::Complete(const SoundRecord& current) {
  using P = SoundPart;
  const GlobalLinks& from = current.links.global;
  GlobalLinks& to = links.global;
  if (IsAbsent(P::kLfoToMacro)) to.lfoToMacro = from.lfoToMacro;
  if (IsAbsent(P::kLfoToGlobal)) to.lfoToGlobal = from.lfoToGlobal;
  if (IsAbsent(P::kMacroToGlobal)) CopyRows(from.mMacroGlobalRoutes, to.mMacroGlobalRoutes, kLinkMacros);
  if (IsAbsent(P::kPlayerToGlobal)) CopyRows(from.mPerfGlobalRoutes, to.mPerfGlobalRoutes, 5);
  if (IsAbsent(P::kArpToOthers)) {
    CopyRows(from.arpToMacro, to.arpToMacro, 3);
    CopyRows(from.arpToGlobal, to.arpToGlobal, 3);
  }
  // Rows 5 and 6 of the controller tables are parts of their own, so the copy of rows 0 to 4 above
  // leaves them out.
  for (const auto& [part, source] : {std::pair{P::kFlipFlopLinks, 5}, std::pair{P::kBreathLinks, 6}}) {
    if (IsAbsent(part)) CopyRows(from.mPerfGlobalRoutes + source, to.mPerfGlobalRoutes + source, 1);
  }
  if (IsAbsent(P::kMacroNames)) details.macroNames = current.details.macroNames;
  if (IsAbsent(P::kEffectChain)) details.fxStages = current.details.fxStages;
  // Nothing but the tempo is taken over; the rest of the project stays as this record has it.
  if (IsAbsent(P::kSong)) project.tempo = current.project.tempo;
  if (IsAbsent(P::kPresetPath)) details.presetPath = current.details.presetPath;

  for (int b = 0; b < kNumBlocks; ++b) {
    const BlockLinks& fromBlock = current.links.blocks[b];
    BlockLinks& toBlock = links.blocks[b];
    // Ends before kParams because the columns behind have their own mark, kArpRandomLinks.
    if (IsAbsent(P::kPlayerLinks)) CopyRows(fromBlock.mPerfLinks, toBlock.mPerfLinks, 5, 0, kParams);
    if (IsAbsent(P::kFlipFlopLinks))
      CopyRows(fromBlock.mPerfLinks + 5, toBlock.mPerfLinks + 5, 1, 0, kParams);
    if (IsAbsent(P::kBreathLinks)) CopyRows(fromBlock.mPerfLinks + 6, toBlock.mPerfLinks + 6, 1, 0, kParams);
    if (IsAbsent(P::kArpRandomLinks)) CopyRandomLinks(fromBlock, toBlock);

    const BlockDetails& fromDetails = current.details.blocks[b];
    BlockDetails& toDetails = details.blocks[b];
    if (IsAbsent(P::kArpSources)) toDetails.arpSource = fromDetails.arpSource;
    if (IsAbsent(P::kViews)) {
      toDetails.effectView = fromDetails.effectView;
      toDetails.vocoderView = fromDetails.vocoderView;
    }
    // Each block has its own bit: kSample is 15, so block 2 is looked up at bit 17.
    if (IsAbsent(P::kSample, b)) {
      samples[b].samplePath = current.samples[b].samplePath;
      samples[b].sampleMissing = current.samples[b].sampleMissing;
    }
  }
  // Has to come last, since every copy above depends on these marks.
  absent.reset();
}
