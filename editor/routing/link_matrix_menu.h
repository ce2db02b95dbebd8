#pragma once

#include <functional>
#include <span>
#include <string>
#include <vector>

#include "controls/host.h"
#include "framework/graphics/popup_menu.h"
#include "instrument/links/link_names.h"

namespace editor {

using namespace controls;

// What the menus of new links are made from.
struct LinkChoices {
  const Host& host;
  const iplug::Plugin& plugin;
  MacroNames macros;
  std::vector<int> pedals;  // those that stand on the board, by their slots
};

// Fills `menu` with the sources of a kind, each with all that it can move. An item's tag is the place of its
// link in the result.
std::vector<Link> FillLinkMenu(IPopupMenu& menu, LinkSource::Kind kind, const LinkChoices& choices);

}  // namespace editor
