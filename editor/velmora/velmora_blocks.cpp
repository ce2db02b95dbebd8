#include "editor/velmora/velmora_blocks.h"

#include "instrument/core/settings.h"
#include "instrument/core/state/sound_details.h"
#include "instrument/core/state/sound_record.h"

namespace editor {

bool VelmoraBlocks::ShowsRoutes() const {
  return mVelmora.mSettings.showSendLines;
}

Page VelmoraBlocks::ShownPage(int block) const {
  const BlockDetails& details = mVelmora.mDetails->blocks[static_cast<size_t>(block)];
  return details.effectView ? Page::kEffects : details.vocoderView ? Page::kVocoder : Page::kOscillator;
}

// It is saved with the sound, but looking at something changes nothing.
void VelmoraBlocks::ShowPage(int block, Page page) {
  BlockDetails& details = mVelmora.mDetails->blocks[static_cast<size_t>(block)];
  details.effectView = page == Page::kEffects;
  details.vocoderView = page == Page::kVocoder;
  mOnPages();
}

bool VelmoraBlocks::MarksNotes(int block) const {
  return mVelmora.mDetails->blocks[static_cast<size_t>(block)].noteHighlight;
}
void VelmoraBlocks::MarkNotes(uint32_t blocks, bool on) {
  mVelmora.EditSound([=](SoundRecord& sound) {
    for (size_t b = 0; b < kNumBlocks; ++b) {
      if (blocks >> b & 1) sound.details.blocks[b].noteHighlight = on;
    }
  });
}

void VelmoraBlocks::Paste(const CopiedSection& from, const CopiedSection& to) {
  switch (from.kind) {
    case CopiedSection::kNothing:
      return;
    case CopiedSection::kOscillator:
      return mVelmora.CopyOSCParams(from.block, to.block);
    case CopiedSection::kFilter:
      return mVelmora.CopyVCFParams(from.block, to.block);
    case CopiedSection::kLfo:
      return mVelmora.CopyLFOParams(from.block, from.lfo, to.block, to.lfo);
    case CopiedSection::kArpeggiator:
      return mVelmora.CopyARPParams(from.block, to.block);
    case CopiedSection::kMidi:
      return mVelmora.CopyMIDIParams(from.block, to.block);
    case CopiedSection::kWave:
      return mVelmora.CopyWaveform(from.block, from.lfo >= 0, from.lfo, to.block, to.lfo >= 0, to.lfo);
    case CopiedSection::kTuning:
      return mVelmora.CopyMicrotuningParams(from.block, to.block);
    case CopiedSection::kBlock:
      return mVelmora.CopyAllParams(from.block, to.block);
  }
}

}  // namespace editor
