/*
 * Builds a tree of popup menus in which the user picks a source and then a target for it.
 * FillLinkMenu walks the sources of the wanted kind, and TargetMenus hangs under each a menu of
 * the parameters it may move, grouped into macros, oscillators, global ones and pedals. Parameter
 * items come from AddLink, which appends the link to one shared vector and takes its place there
 * as the tag. The caller has to keep the returned vector for as long as the menu is in use, since
 * the tags mean nothing without it.
 */
#include "editor/routing/link_matrix_menu.h"

#include <algorithm>

#include "framework/plugin/param.h"
#include "framework/plugin/plugin.h"
#include "pedals/pedal_table.h"

namespace editor {
namespace {

using Menu = std::unique_ptr<IPopupMenu>;

class TargetMenus {
 public:
  // Both are held by reference and must outlive this object. mLinks keeps growing from one call of
  // Of to the next, so tags stay distinct across the submenus of different sources.
  TargetMenus(const LinkChoices& choices, std::vector<Link>& links) : mChoices(choices), mLinks(links) {}

  Menu Of(const LinkSource& source) {
    auto menu = std::make_unique<IPopupMenu>();
    Add(*menu, "Macros", Macros(source));
    for (int block = 0; block < kNumBlocks; ++block)
      Add(*menu, "OSC " + std::to_string(block + 1), Block(source, block));
    auto global = std::make_unique<IPopupMenu>();
    for (const int param : {GlobalParam::kMasterCutoff, GlobalParam::kMasterResonance})
      AddLink(*global, NameOf(param), source, param);
    for (int block = 0; block < kNumBlocks; ++block) {
      const int trigger = mChoices.host.NumberOf(block, BlockParam::kStepTrigger);
      // A negative number means that the block has no such parameter, so it has to be ruled out
      // before GetParam is asked with it.
      if (trigger >= 0) AddLink(*global, mChoices.plugin.GetParam(trigger)->GetName(), source, trigger);
    }
    Add(*menu, "Global", std::move(global));
    auto pedals = std::make_unique<IPopupMenu>();
    for (const int slot : mChoices.pedals) Add(*pedals, pedals::PedalTitle(slot), Pedal(source, slot));
    Add(*menu, "Pedals", std::move(pedals));
    return menu;
  }

 private:
  // Drops a submenu without items, so that no heading leads nowhere.
  static void Add(IPopupMenu& menu, const std::string& name, Menu submenu) {
    if (submenu->NItems() > 0) menu.AddItem(name, std::move(submenu));
  }
  void AddLink(IPopupMenu& menu, const std::string& name, const LinkSource& source, int param) {
    if (param < 0 || !mChoices.host.CanLink(source, param)) return;
    const std::vector<Link>& links = mChoices.host.LinksTo(param);
    const bool isThere =
        std::any_of(links.begin(), links.end(), [&](const Link& link) { return link.source == source; });
    // The size before push_back is the index that the new link gets: the first item has tag 0, the
    // next 1. Nothing that adds to mLinks may come between these two statements.
    menu.AddItem(name, static_cast<int>(mLinks.size()),
                 isThere ? IPopupMenu::kChecked : IPopupMenu::kNoFlags);
    mLinks.push_back({source, param, 1});
  }
  std::string NameOf(int param) const {
    return DestinationName(mChoices.plugin, param, mChoices.macros, mChoices.host.Params());
  }

  Menu Macros(const LinkSource& source) {
    auto menu = std::make_unique<IPopupMenu>();
    for (int macro = 0; macro < kLinkMacros; ++macro)
      AddLink(*menu, mChoices.macros[static_cast<size_t>(macro)], source, GlobalParam::kMacro + macro);
    return menu;
  }
  Menu Block(const LinkSource& source, int block) {
    std::vector<std::pair<std::string, int>> params;
    for (int param = 0; param < BlockParam::kEnd; ++param) {
      const int number = mChoices.host.NumberOf(block, param);
      if (param == BlockParam::kStepTrigger) continue;  // is among those that belong to no block
      if (number < 0 || !mChoices.host.CanLink(source, number)) continue;
      const std::string name = NameOf(number);  // "OSC3 Cutoff"
      // Cuts off the part that the submenu's title already tells: "OSC3 Cutoff" has its space at
      // 4, so what starts at 5, "Cutoff", remains. Without a space, npos + 1 wraps to 0 and the
      // name stays whole.
      params.emplace_back(name.substr(name.find(' ') + 1), number);
    }
    // Pairs compare by name first, then by number among equal names.
    std::sort(params.begin(), params.end());
    auto menu = std::make_unique<IPopupMenu>();
    for (const auto& [name, number] : params) AddLink(*menu, name, source, number);
    return menu;
  }
  Menu Pedal(const LinkSource& source, int slot) {
    auto menu = std::make_unique<IPopupMenu>();
    for (const pedals::PedalKnob& knob : pedals::PedalKindOf(slot).knobs)
      AddLink(*menu, knob.longCaption, source, FXParamNumber(slot, knob.param));
    return menu;
  }

  const LinkChoices& mChoices;
  std::vector<Link>& mLinks;
};

}  // namespace

std::vector<Link> FillLinkMenu(IPopupMenu& menu, LinkSource::Kind kind, const LinkChoices& choices) {
  std::vector<Link> links;
  TargetMenus targets(choices, links);
  const auto nameOf = [&](const LinkSource& source) { return ::NameOf(source, choices.macros); };
  menu.Clear();
  menu.AddItem("Select source, then target", -1, IPopupMenu::kTitle);
  if (kind == LinkSource::kMacro) {
    for (int macro = 0; macro < kLinkMacros; ++macro)
      menu.AddItem(nameOf(LinkSource::Macro(macro)), targets.Of(LinkSource::Macro(macro)));
  } else if (kind == LinkSource::kPerformance) {
    for (int source = 0; source < kFirstOutputSource; ++source)
      menu.AddItem(nameOf(LinkSource::Performance(source)), targets.Of(LinkSource::Performance(source)));
    // The sources from kFirstOutputSource on share a submenu of their own.
    auto outputs = std::make_unique<IPopupMenu>();
    for (int source = kFirstOutputSource; source < kLinkPerfSources; ++source)
      outputs->AddItem(nameOf(LinkSource::Performance(source)), targets.Of(LinkSource::Performance(source)));
    menu.AddItem("OSC 1-8", std::move(outputs));
  } else {
    for (int block = 0; block < kNumBlocks; ++block) {
      auto sources = std::make_unique<IPopupMenu>();
      for (int i = 0; i < 4; ++i) {
        const LinkSource source{kind, i, block};
        sources->AddItem(nameOf(source), targets.Of(source));
      }
      menu.AddItem("OSC " + std::to_string(block + 1), std::move(sources));
    }
  }
  return links;
}

}  // namespace editor
