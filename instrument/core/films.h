#pragma once

#include <cstdint>

class Velmora;
struct EngineView;

// What the instrument tells the video synth and the films of its blocks. [any thread]

// The waves of these blocks and audio tracks are written from now on, bit by bit; see EngineView.
void ShowWaves(Velmora& velmora, uint32_t blocks, uint32_t tracks);

// Where the block's film is, 0 to 1 of its part: with the newest note that sounds, and at rest where the next
// one will begin.
double FilmPlace(const Velmora& velmora, int block);

// For what a film records until somebody takes it.
void MakeRoomForCapture(EngineView& view, double sampleRate);
// Between two frames of sound, before the first one at a new rate: what was recorded until then stays apart.
void KeepCapture(EngineView& view, double sampleRate);
