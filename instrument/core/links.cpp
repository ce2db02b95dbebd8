#include "instrument/core/velmora.h"

bool Velmora::IsBlockModulator(int) const {
  return false;
}
void Velmora::RefreshLfoRouteState(int) {}
void Velmora::RefreshLfoMacroRouteState(int, int) {}
double Velmora::GetLiveMacroValue(int) const {
  return 0.0;
}
void Velmora::SwapCarrierModulatorRouting(int, int) {}
