#pragma once

#include <string>

// The shapes and texts of an SVG and nothing else. The library that draws would also load pictures and other
// drawings that lie inside, to any size and however a style hides them, and run filters that cost a minute.
// Empty, with a sentence for the user, when it is too large or no XML at all.
std::string CleanDrawing(const std::string& svg, std::string& error);
