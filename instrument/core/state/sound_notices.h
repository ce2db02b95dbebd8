#pragma once

#include <string>
#include <vector>

struct SoundOutcome;

// What the user has to know about a saved sound that was loaded, or wasn't.
struct SoundNotice {
  std::string caption, text;
};
std::vector<SoundNotice> SoundNotices(const SoundOutcome& sound);
