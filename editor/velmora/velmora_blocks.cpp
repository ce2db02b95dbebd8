#include "editor/velmora/velmora_blocks.h"

namespace editor {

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
