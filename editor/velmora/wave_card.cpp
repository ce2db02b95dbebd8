#include "blocks/wave_editor/custom_wave_editor.h"
#include "editor/services.h"
#include "editor/velmora/cards.h"

namespace editor {

MadeCard MakeWaveCard(const CardMaking& making) {
  // Another sound has other waves.
  making.services.notices.Listen([&cards = making.services.cards](IEditorLink::Notice notice, int) {
    if (notice == IEditorLink::kNewSound || notice == IEditorLink::kDefaults) cards.Close(CardId::kWave);
  });
  return {new CustomWaveEditor(making.services)};
}

}  // namespace editor
