#pragma once

#include <filesystem>

// A killed program leaves hidden parts of the files that it was writing. Those that take long are noted in a
// folder, wherever they lie, so that the next start finds what is left of them. [any thread]

// From now on, and for the whole program. Without a folder nothing is noted.
void NoteUnfinishedFilesIn(const std::filesystem::path& folder);
// Removes the parts that are noted there and that nobody writes any more. One on a disk that is missing
// waits.
void RemoveUnfinishedFiles(const std::filesystem::path& folder);

// Gives the note; empty when there is none.
std::filesystem::path NoteUnfinished(const std::filesystem::path& part);
