/*
 * Works out folders from environment variables, the password database and the place of the running
 * module, and keeps nothing between calls. User data and cache lie below VELMORA_DATA_ROOT or,
 * without it, below the XDG folders, which fall back to the home folder. Content is looked for
 * from the module's own file outwards: ProgramFolders gathers the candidates that exist,
 * ResourceFolders adds those near the working folder, and the two Find functions take the first
 * hit.
 */
#include "support/paths.h"

#include <dlfcn.h>
#include <pwd.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>

namespace fs = std::filesystem;

namespace {

// An unset variable and an empty one both give an empty path, so callers need one test for the
// two.
fs::path FromEnvironment(const char* name) {
  const char* value = std::getenv(name);
  return value ? fs::path(value) : fs::path();
}

// The override for tests and portable use, as an absolute path; or empty.
fs::path OwnRoot() {
  const fs::path root = FromEnvironment("VELMORA_DATA_ROOT");
  std::error_code error;
  // Empty has to stay empty, as the callers read it as "no override".
  return root.empty() ? root : fs::absolute(root, error);
}

// Relative paths in these variables are to be ignored.
fs::path UserFolder(const char* variable, const char* inHome) {
  const fs::path folder = FromEnvironment(variable);
  // An empty path isn't absolute either, so an unset variable takes the folder in the user's home
  // as well.
  return folder.is_absolute() ? folder : HomeFolder() / inHome;
}

// The file that this code runs from: the program, or the plug-in that a host has loaded.
fs::path ModuleFile() {
  std::error_code error;
  Dl_info info{};
  // The address of this very function leads to the module that holds it, so a plug-in finds its
  // own file and not its host's. A name that isn't absolute would depend on the working folder;
  // then the link in /proc names the running executable.
  if (dladdr(reinterpret_cast<void*>(&ModuleFile), &info) && info.dli_fname) {
    const fs::path file(info.dli_fname);
    if (file.is_absolute() && fs::is_regular_file(file, error)) return fs::canonical(file, error);
  }
  return fs::read_symlink("/proc/self/exe", error);
}

// Links are resolved before the comparison, so a folder reached in two ways is listed once, at its
// first and better place. The order of the calls is the order of preference.
void AddFolder(const fs::path& folder, std::vector<fs::path>& folders) {
  std::error_code error;
  const fs::path real = fs::canonical(folder, error);
  if (error || !fs::is_directory(real, error)) return;
  if (std::find(folders.begin(), folders.end(), real) == folders.end()) folders.push_back(real);
}

}  // namespace

// Compares whole elements, not letters: "/a/bc" isn't inside "/a/b", and "/a/b/../c" counts as
// "/a/c". Links aren't followed.
bool IsInside(const fs::path& path, const fs::path& folder) {
  // Without this, an empty folder would have no element to differ in and would contain every path.
  if (folder.empty()) return false;
  const fs::path inner = path.lexically_normal();
  fs::path outer = folder.lexically_normal();
  // The slash would leave an empty last element, which the inner path has no match for.
  if (!outer.has_filename()) outer = outer.parent_path();  // without "/" at the end
  return std::mismatch(outer.begin(), outer.end(), inner.begin(), inner.end()).first == outer.end();
}

fs::path HomeFolder() {
  const fs::path home = FromEnvironment("HOME");
  if (home.is_absolute()) return home;
  // The password entry stands in when HOME is missing or relative, and /tmp when that names no
  // folder either.
  const passwd* user = getpwuid(getuid());
  return user && user->pw_dir && *user->pw_dir ? fs::path(user->pw_dir) : fs::path("/tmp");
}

fs::path DataRoot(std::string_view product) {
  const fs::path own = OwnRoot();
  return (own.empty() ? UserFolder("XDG_DATA_HOME", ".local/share") : own) / product;
}

fs::path CacheRoot(std::string_view product) {
  const fs::path own = OwnRoot();
  // "Cache" keeps the two roots apart under an override: with /x, data goes to /x/Velmora and
  // cache to /x/Cache/Velmora.
  return (own.empty() ? UserFolder("XDG_CACHE_HOME", ".cache") : own / "Cache") / product;
}

fs::path InstalledResources() {
  // Two steps up from the file: /usr/bin/velmora leads to /usr/share/Velmora.
  return ModuleFile().parent_path().parent_path() / "share/Velmora";
}

std::vector<fs::path> ProgramFolders() {
  std::vector<fs::path> folders;
  const fs::path module = ModuleFile(), beside = module.parent_path();
  // With no module path the candidates below would become relative and be searched for in the
  // working folder.
  if (beside.empty()) return folders;
  // Joined as text, because "/" would make it a folder below the module's name.
  AddFolder(module.string() + ".resources", folders);
  AddFolder(InstalledResources(), folders);
  AddFolder(beside.parent_path() / "Resources", folders);
  AddFolder(beside / "resources", folders);
  AddFolder(beside.parent_path().parent_path() / "resources", folders);  // build/development/Velmora
  return folders;
}

std::vector<fs::path> ResourceFolders() {
  std::vector<fs::path> folders = ProgramFolders();
  std::error_code error;
  const fs::path working = fs::current_path(error);
  if (error) return folders;
  AddFolder(working / "resources", folders);
  AddFolder(working.parent_path() / "resources", folders);
  return folders;
}

fs::path FindResource(std::string_view name) {
  std::error_code error;
  for (const fs::path& folder : ResourceFolders()) {
    if (fs::exists(folder / name, error)) return folder / name;
  }
  return {};
}

fs::path FindProgram(std::string_view name) {
  std::vector<fs::path> folders = ProgramFolders();
  // The module's own folder goes in front, so a program beside it wins over one among the content.
  folders.insert(folders.begin(), ModuleFile().parent_path());
  for (const fs::path& folder : folders) {
    if (access((folder / name).c_str(), X_OK) == 0) return folder / name;
  }
  return {};
}
