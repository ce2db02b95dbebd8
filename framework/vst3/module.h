#pragma once

#include <cstdint>
#include <memory>

#include "framework/plugin/hosted_plugin.h"

namespace iplug::vst3 {

// A module that a host loads, with the one plug-in in it.
struct Module {
  const char *vendor, *url, *email;
  // Projects find the plug-in by these numbers: they never change.
  uint32_t id[4];
  const char *name, *version, *kind;  // "Effect"
  std::unique_ptr<HostedPlugin> (*make)(IProjectHost&);
};

// What a module's GetPluginFactory returns. The module has to stay where it is.
void* PluginFactory(const Module& module);

}  // namespace iplug::vst3
