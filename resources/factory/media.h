#pragma once

#include <filesystem>
#include <string>

// Writes the factory samples that were made from a picture and from a film, with these beside them: so they
// can be seen, opened and changed. Gives what went wrong, empty for nothing.
std::string MakeFactoryMedia(const std::filesystem::path& folder);
