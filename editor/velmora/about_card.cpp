#include "controls/cards/about_card.h"

#include "editor/services.h"
#include "editor/velmora/cards.h"

#ifndef VELMORA_PAGE
#define VELMORA_PAGE ""  // the product's page on the web, a value of the build
#endif

namespace editor {

MadeCard MakeAboutCard(const CardMaking& making) {
  return {new AboutOverlayControl(making.services.host,
                                  {"Dovrane Velmora App", "Eight oscillators, one voice", VELMORA_PAGE})};
}

}  // namespace editor
