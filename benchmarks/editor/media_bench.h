#pragma once

#include <functional>

class Velmora;

// How long frames take while something goes on, which is called for each of them.
using MeasureFrames = std::function<void(const char* name, Velmora& velmora, int frames,
                                         const std::function<void(int frame)>& act)>;

// The spectrum, a picture that becomes a sound, and a film that is cut.
void RunMedia(Velmora& velmora, const MeasureFrames& measure);
// The video synth with four films and four noises.
void RunFilms(Velmora& velmora, const MeasureFrames& measure);
