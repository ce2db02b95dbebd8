#pragma once

#include <filesystem>
#include <functional>
#include <string>

// Brings a file to another place, where it takes that of an older one. On the same disk this takes no time.
// On another one it is copied, and goes when the copy is complete: `goesOn` is told how much is done, from 0
// to 1, and ends it with false. Not for the window's thread.
bool MoveFile(const std::filesystem::path& source, const std::filesystem::path& target,
              const std::function<bool(double done)>& goesOn, std::string* error = nullptr);
