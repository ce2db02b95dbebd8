#pragma once

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

// A preset or a folder of presets, as menus and browsers show them.
struct PresetNode {
  std::string name;  // of a file without its ending
  std::string path;
  bool isFolder = false;
  std::vector<PresetNode> children;  // empty folders are shown too
};

// All ".fxp" files in and below the folder: "user presets" and "imported" first, then the other folders, then
// files, each in natural order. Hidden ones are left out, and so is the folder named `leftOut` at the top. A
// folder that can't be read is empty; links that lead back up are passed over.
std::vector<PresetNode> ScanPresetFolder(const std::filesystem::path& folder, std::string_view leftOut = {});

// The paths of all presets in the order of the tree: the order in which "next" steps through them.
void FlattenPresets(const std::vector<PresetNode>& nodes, std::vector<std::string>& paths);

// The path that this file has in the tree, whichever way leads to it; empty when it isn't there.
std::string FindPreset(const std::vector<PresetNode>& nodes, const std::filesystem::path& file);
