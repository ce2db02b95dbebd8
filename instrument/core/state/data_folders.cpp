#include "instrument/core/velmora.h"

void Velmora::EnsureFolderStructure() {}
void Velmora::InstallBundledFactoryContent() {}
