#pragma once

#include <functional>
#include <optional>
#include <string_view>
#include <vector>

#include "editor/song/song_transport.h"
#include "instrument/sequencer/arrivals.h"

namespace editor {

// Music that comes into the song from elsewhere: from a file, or copied in another song. Rows are bits.
struct Arrival {
  std::vector<velmora_seq::Tune> tunes;
  std::vector<int> rows;  // for each tune those that somebody saw; empty: the sound decides
  bool isByHand = false;  // somebody has chosen rows, so nobody is asked about the others
  bool isFile = false;    // makes way for the next one, and lies over others where no row is free
  float from = 0, to = velmora_seq::kMaxSongLength;  // beats where it comes to lie
  // The song takes its tempo and meter unless other music stays: that keeps its own, and the tunes follow.
  struct {
    double tempo = 0;
    int meterNum = 0, meterDen = 0;
  } timing;
  // Puts the tunes on their rows, beside what has stayed there. Gives why it can't.
  std::function<std::string_view(velmora_seq::Project& song, const std::vector<int>& rows, bool isNew)> put;
  std::function<void(std::vector<uint32_t> clips)> then;  // they are in, and chosen
};

// The next file takes the song's place unasked if a former one or the factory has brought all that is there:
// then these blocks go to sleep. Nothing when somebody has played or changed it.
std::optional<int> MakesWay(const SongModel& model, const velmora_seq::Stage& stage);
// Asks whether others may play along, and puts it in as one undo step. Only a file makes way unasked. Nothing
// changes unless the song can hold all of it.
void Receive(SongModel& model, SongTransport& transport, Arrival arrival);

}  // namespace editor
