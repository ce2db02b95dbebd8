#include "blocks/wave_editor/custom_wave_editor.h"
#include "editor/services.h"
#include "editor/velmora/cards.h"

namespace editor {

MadeCard MakeWaveCard(const CardMaking& making) {
  auto* editor = new CustomWaveEditor(making.services);
  // Another sound has other waves, and an undo may have brought another one back.
  making.services.notices.Listen([editor, &cards = making.services.cards](IEditorLink::Notice notice, int) {
    const bool isNew = notice == IEditorLink::kNewSound || notice == IEditorLink::kDefaults;
    if (isNew || (notice == IEditorLink::kHistory && !editor->IsHeard())) cards.Close(CardId::kWave);
  });
  return {editor};
}

}  // namespace editor
