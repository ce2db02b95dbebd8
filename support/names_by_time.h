#pragma once

#include <string>
#include <string_view>

// Files that are named by the moment of their making: "record_20270101_170533.wav".
std::string NameByTime(std::string_view start, std::string_view ending);

// Such a name as people read it in a list, where its end may be cut off: "1 Jan 2027, 17:05:33 (record.wav)".
// Others stay as they are.
std::string TimeFirst(const std::string& file);
