#include "controls/news/announcer_overlay.h"
#include "editor/services.h"
#include "editor/velmora/cards.h"

namespace editor {

// Without a server there is nothing to read, and the button is dark.
MadeCard MakeNewsCard(const CardMaking& making) {
  const Services& services = making.services;
  return {services.news.HasServer() ? new AnnouncerOverlay(services.host, services.news) : nullptr};
}

}  // namespace editor
