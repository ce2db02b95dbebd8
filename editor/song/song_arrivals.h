#pragma once

#include <functional>
#include <string_view>
#include <vector>

#include "editor/song/song_transport.h"
#include "instrument/sequencer/arrivals.h"

namespace editor {

// Music that comes into the song from elsewhere: from a file, or copied in another song. Rows are bits.
struct Arrival {
  std::vector<velmora_seq::Tune> tunes;
  std::vector<int> rows;  // those that somebody saw and took; empty: the sound decides
  bool isByHand = false;  // somebody has chosen rows, so nobody is asked about the others
  // Beats where they lie beside what is there. Else they replace what their rows have.
  float from = 0, to = 0;
  bool Replaces() const { return to == 0; }
  // The song takes its tempo and meter unless other music stays: that keeps its own, and the tunes follow.
  struct {
    double tempo = 0;
    int meterNum = 0, meterDen = 0;
  } timing;
  // Puts the tunes on their rows, at the beginning of a song whose old notes have gone. Gives why it can't.
  std::function<std::string_view(velmora_seq::Project& song, const std::vector<int>& rows, bool isNew)> put;
  std::function<void(std::vector<uint32_t> clips)> then;  // they are in, and chosen
};

// Asks whether others may play along, and puts it in as one undo step. Nothing changes unless the song can
// hold all of it.
void Receive(SongModel& model, SongTransport& transport, Arrival arrival);

}  // namespace editor
