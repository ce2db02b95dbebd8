#pragma once

#include <filesystem>
#include <optional>
#include <string>

bool HaveSameContent(const std::filesystem::path& a, const std::filesystem::path& b);

// Keeps a copy of the user's file in a folder, and gives its path. One with the same content is enough; what
// else has the name stays as it is, and the copy gets a number.
std::optional<std::filesystem::path> KeepCopy(const std::filesystem::path& file,
                                              const std::filesystem::path& folder,
                                              std::string* error = nullptr);
