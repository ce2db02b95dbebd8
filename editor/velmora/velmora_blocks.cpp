/*
 * Decides which page a block shows, marks its notes and pastes copied sections. Pages are written
 * straight into the sound's details, while marks go through an edit of the sound.
 */
#include "editor/velmora/velmora_blocks.h"

#include "blocks/routes/route_edits.h"
#include "instrument/core/settings.h"
#include "instrument/core/state/sound_details.h"
#include "instrument/core/state/sound_record.h"

namespace editor {

bool VelmoraBlocks::ShowsRoutes() const {
  return mVelmora.mSettings.showSendLines;
}

Page VelmoraBlocks::ShownPage(int block) const {
  const BlockDetails& details = mVelmora.mDetails->blocks[static_cast<size_t>(block)];
  // The effects win if both flags are set, and with neither set the oscillator page shows.
  return details.effectView ? Page::kEffects : details.vocoderView ? Page::kVocoder : Page::kOscillator;
}

// It is saved with the sound, but looking at something changes nothing.
void VelmoraBlocks::ShowPage(int block, Page page) {
  BlockDetails& details = mVelmora.mDetails->blocks[static_cast<size_t>(block)];
  // Both flags are written, so at most one is set afterwards; the oscillator page clears both. The
  // callback comes last, when the new page can already be read.
  details.effectView = page == Page::kEffects;
  details.vocoderView = page == Page::kVocoder;
  mOnPages();
}

bool VelmoraBlocks::MarksNotes(int block) const {
  return mVelmora.mDetails->blocks[static_cast<size_t>(block)].noteHighlight;
}
void VelmoraBlocks::MarkNotes(uint32_t blocks, bool on) {
  // Bit b stands for block b: a mask of 5 changes blocks 0 and 2 and leaves the others as they
  // are. One edit covers them together.
  mVelmora.EditSound([=](SoundRecord& sound) {
    for (size_t b = 0; b < kNumBlocks; ++b) {
      if (blocks >> b & 1) sound.details.blocks[b].noteHighlight = on;
    }
  });
}

// An LFO plays no samples.
bool VelmoraBlocks::CanPaste(const CopiedSection& from, const CopiedSection& to) const {
  if (from.kind != to.kind) return false;
  // An lfo below zero means the wave belongs to the block's oscillator. From -1 to LFO 1 is
  // refused if the block plays kSampleWave, while a wave that comes from an LFO may go anywhere.
  return from.kind != CopiedSection::kWave || from.lfo >= 0 || to.lfo < 0 ||
         mVelmora.BlockValue(from.block, BlockParam::kWaveform) != kSampleWave;
}

std::string VelmoraBlocks::Paste(const CopiedSection& from, const CopiedSection& to) {
  // An empty text comes back both for a refused paste and for one that has nothing to tell.
  if (!CanPaste(from, to)) return {};
  switch (from.kind) {
    case CopiedSection::kNothing:
      break;
    case CopiedSection::kOscillator:
      mVelmora.CopyOSCParams(from.block, to.block);
      break;
    case CopiedSection::kFilter:
      mVelmora.CopyVCFParams(from.block, to.block);
      break;
    case CopiedSection::kLfo:
      mVelmora.CopyLFOParams(from.block, from.lfo, to.block, to.lfo);
      break;
    case CopiedSection::kArpeggiator:
      mVelmora.CopyARPParams(from.block, to.block);
      break;
    case CopiedSection::kMidi:
      mVelmora.CopyMIDIParams(from.block, to.block);
      break;
    case CopiedSection::kWave:
      mVelmora.CopyWaveform(from.block, from.lfo >= 0, from.lfo, to.block, to.lfo >= 0, to.lfo);
      break;
    case CopiedSection::kTuning:
      mVelmora.CopyMicrotuningParams(from.block, to.block);
      break;
    case CopiedSection::kBlock: {
      // Read before the copy, which may change the routes. The text is worked out from these and
      // the result planned from them, not from what the instrument holds afterwards.
      const BlockRoutings before = Routes();
      mVelmora.CopyAllParams(from.block, to.block);
      return WhyRefused(before, Copied(before, from.block, to.block));
    }
  }
  return {};
}

}  // namespace editor
