/*
 * Makes the card of the wave editor and listens to the editor's notices: a new sound or the
 * defaults close it, a step in the history leaves that to CloseUnheardWave.
 */
#include "blocks/wave_editor/custom_wave_editor.h"
#include "editor/services.h"
#include "editor/velmora/cards.h"

namespace editor {

MadeCard MakeWaveCard(const CardMaking& making) {
  // The listener keeps a reference to the cards, so they must outlive it.
  making.services.notices.Listen([&cards = making.services.cards](IEditorLink::Notice notice, int) {
    // Another sound has other waves.
    if (notice == IEditorLink::kNewSound || notice == IEditorLink::kDefaults) cards.Close(CardId::kWave);
    if (notice == IEditorLink::kHistory) CloseUnheardWave(cards);
  });
  return {new CustomWaveEditor(making.services)};
}

}  // namespace editor
