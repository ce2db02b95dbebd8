/*
 * Makes the sample editor card, together with a small object that passes its questions about the
 * played loop and its export requests straight to the instrument.
 */
#include "editor/samples/sample_editor_overlay.h"
#include "editor/services.h"
#include "editor/velmora/cards.h"
#include "instrument/core/velmora.h"
#include "instrument/synth/velmora_dsp.h"

namespace editor {
namespace {

class VelmoraSampleEditor final : public SampleEditorServices {
 public:
  explicit VelmoraSampleEditor(Velmora& velmora) : mVelmora(velmora) {}
  std::optional<SampleLoop> PlayedLoop(int block) const override {
    return mVelmora.Block(block).GetPlayedLoop();
  }
  void ExportSample(int block) override { mVelmora.ExportSampleFile(block); }

 private:
  Velmora& mVelmora;
};

}  // namespace

MadeCard MakeSampleCard(const CardMaking& making) {
  // A new sound or a return to defaults replaces what was being edited, so the card closes
  // whichever block it was opened for.
  making.services.notices.Listen([&cards = making.services.cards](IEditorLink::Notice notice, int) {
    if (notice == IEditorLink::kNewSound || notice == IEditorLink::kDefaults) cards.Close(CardId::kSample);
  });
  const auto own = std::make_shared<VelmoraSampleEditor>(making.velmora);
  // The overlay refers to *own without owning it, so `own` is returned beside it.
  return {new SampleEditorOverlay(making.services, *own), own};
}

}  // namespace editor
