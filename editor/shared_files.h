#pragma once

#include <string>
#include <vector>

namespace editor {

// Files for the open window, or for the next one: from the program's start, from another start, or from
// whoever stands around it. They wait in a queue, since several may come at once. [any thread]
void ShareFile(const std::string& path);
std::vector<std::string> TakeSharedFiles();  // each once

}  // namespace editor
