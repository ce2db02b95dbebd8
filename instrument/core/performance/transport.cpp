/*
 * Gives these calls empty bodies, so they change nothing.
 */
#include "instrument/core/velmora.h"

void Velmora::TapTempo(std::chrono::steady_clock::time_point) {}
void Velmora::StartMidiSeqMetronomeCountIn(double) {}
void Velmora::CancelMidiSeqMetronomeCountIn() {}
