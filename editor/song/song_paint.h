#pragma once

#include <string>
#include <vector>

#include "blocks/waves/wave_picture.h"
#include "editor/song/song_part.h"
#include "editor/song/song_parts.h"

// What the song's editor looks like, piece by piece. Each piece is painted from the model alone.
namespace editor {

using namespace iplug;
using namespace iplug::igraphics;

// The ground with the buttons above and below, and the scroll bars.
void PaintBars(IGraphics& g, const SongTools& tools);
void PaintRuler(IGraphics& g, const SongTools& tools);
void PaintHeader(IGraphics& g, const SongTools& tools, const RowPlace& row);
// Clips, and the strips below.
void PaintTimeline(IGraphics& g, const SongTools& tools, const RowPlace& row, blocks::WavePicture& waves);
// Over the rows: clips on their way to other rows, the frame that chooses clips, and the buttons of the one
// that has the focus.
void PaintHeld(IGraphics& g, const SongTools& tools, blocks::WavePicture& waves);

// What moves while the song plays.
void PaintPlayhead(IGraphics& g, const SongTools& tools);
void PaintMeters(IGraphics& g, const SongTools& tools);
void PaintTime(IGraphics& g, const SongTools& tools, const IRECT& box);

// Where notes lie in the picture of their clip: a melody fills it, and an octave is seen at least.
struct NoteHeights {
  NoteHeights(const std::vector<velmora_seq::Note>& notes, const IRECT& clip, float unit);
  float YOf(int pitch) const { return room.B - (static_cast<float>(pitch) - base) / keys * room.H(); }

  IRECT room;
  float base = 60, keys = 12;
};

// The clips of a row that sound now.
std::vector<uint32_t> SoundingClips(const SongTools& tools, int row);
// How many of the row's clips show a wave. Their files are read in the background.
size_t ClipsWithWaves(const SongTools& tools, int row);
std::string NameOfKey(int key);  // "C4"
IColor ColorOfRow(const SongModel& model, int row);
bool IsHandled(const SongTools& tools, SongButton button);

}  // namespace editor
