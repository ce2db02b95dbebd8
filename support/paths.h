#pragma once

#include <filesystem>
#include <string_view>
#include <vector>

// Where things lie. The product is "Velmora" or "VelmoraFX". Folders aren't made here; all is worked out anew
// at each call, so that a test can set the environment.

// What the user makes, with settings.ini: ~/.local/share/Velmora, or a folder in VELMORA_DATA_ROOT.
std::filesystem::path DataRoot(std::string_view product);
// What can be made again: ~/.cache/Velmora, or a folder in VELMORA_DATA_ROOT.
std::filesystem::path CacheRoot(std::string_view product);
// Whether a path is the folder or lies below it, by name alone.
bool IsInside(const std::filesystem::path& path, const std::filesystem::path& folder);
// The user's home folder, as the place where a file chooser starts.
std::filesystem::path HomeFolder();

// Where an installed program has its content, whether there is any or not: share/Velmora beside its folder.
std::filesystem::path InstalledResources();
// Content that comes with the program and is only read, the folders that exist, best first: what was built
// for it ("velmora.resources" beside "velmora"), the share folder of the install, those of the plug-in's
// bundle, beside the program and beside its build.
std::vector<std::filesystem::path> ProgramFolders();
// These, then `resources` in the working folder and in its parent.
std::vector<std::filesystem::path> ResourceFolders();
// The first of them that has this file or folder ("fonts/Roboto-Regular.ttf"); empty when none has.
std::filesystem::path FindResource(std::string_view name);
// A program that comes with this one: beside it, or where its content is. Empty when it is missing.
std::filesystem::path FindProgram(std::string_view name);
