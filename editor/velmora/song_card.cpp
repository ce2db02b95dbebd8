#include "editor/services.h"
#include "editor/song/midi_seq_overlay.h"
#include "editor/velmora/cards.h"
#include "editor/velmora/velmora_song.h"

namespace editor {

MadeCard MakeSongCard(const CardMaking& making) {
  const auto song = std::make_shared<VelmoraSong>(making.velmora);
  return {new MidiSeqOverlay(making.services.host, *song), song};
}

}  // namespace editor
