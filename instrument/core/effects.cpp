#include "instrument/core/velmora.h"

void Velmora::UpdateFXEntryPoints() {}
