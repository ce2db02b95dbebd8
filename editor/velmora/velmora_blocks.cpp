#include "editor/velmora/velmora_blocks.h"

#include "instrument/core/state/sound_details.h"
#include "instrument/core/state/sound_record.h"

namespace editor {

void VelmoraBlocks::FollowArp(int block, int leader) {
  mVelmora.EditSound([=](SoundRecord& sound) {
    sound.details.blocks[static_cast<size_t>(block)].arpSource = leader;
    if (leader >= 0 && mVelmora.BlockSwitch(leader, BlockParam::kArpOn))
      sound.params[static_cast<size_t>(BlockParamIndex(block, BlockParam::kArpOn))] = 1;
  });
}

bool VelmoraBlocks::MarksNotes(int block) const {
  return mVelmora.mDetails->blocks[static_cast<size_t>(block)].noteHighlight;
}
void VelmoraBlocks::MarkNotes(int block, bool on) {
  mVelmora.EditSound(
      [=](SoundRecord& sound) { sound.details.blocks[static_cast<size_t>(block)].noteHighlight = on; });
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
