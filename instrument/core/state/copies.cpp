#include "instrument/core/velmora.h"

void Velmora::CopyAllParams(int, int) {}
void Velmora::CopyOSCParams(int, int) {}
void Velmora::CopyVCFParams(int, int) {}
void Velmora::CopyLFOParams(int, int, int, int) {}
void Velmora::CopyARPParams(int, int) {}
void Velmora::CopyMIDIParams(int, int) {}
void Velmora::CopyMicrotuningParams(int, int) {}
void Velmora::CopyWaveform(int, bool, int, int, bool, int) {}
