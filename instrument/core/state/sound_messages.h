#pragma once

#include <string>
#include <vector>

struct SoundOutcome;

// What the user has to know about a saved sound that was loaded, or wasn't.
struct SoundMessage {
  std::string caption, text;
};
std::vector<SoundMessage> SoundMessages(const SoundOutcome& sound);
