#pragma once

// True when a PulseAudio server answers within some seconds. The audio library would go on listing the
// devices of one that has died.
bool PulseAnswers();
