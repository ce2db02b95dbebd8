#pragma once

#include "editor/cards.h"

// Makers of the cards, with the real services that they stand on. Each in a file of its own.
namespace editor {

MadeCard MakeAboutCard(const CardMaking& making);
MadeCard MakeFilmsCard(const CardMaking& making);
MadeCard MakeSampleCard(const CardMaking& making);
MadeCard MakeSlicerCard(const CardMaking& making);
MadeCard MakeMacrosCard(const CardMaking& making);
MadeCard MakeNewsCard(const CardMaking& making);
MadeCard MakeRoutingCard(const CardMaking& making);
MadeCard MakePerformanceCard(const CardMaking& making);
MadeCard MakeSettingsCard(const CardMaking& making);
MadeCard MakePicturesCard(const CardMaking& making);
MadeCard MakeSpectrumCard(const CardMaking& making);
MadeCard MakeLinkMatrixCard(const CardMaking& making);
MadeCard MakePedalsCard(const CardMaking& making);
MadeCard MakeSongCard(const CardMaking& making);
MadeCard MakeWheelsCard(const CardMaking& making);
MadeCard MakeWaveCard(const CardMaking& making);
MadeCard MakeBigKeysCard(const CardMaking& making);

}  // namespace editor
