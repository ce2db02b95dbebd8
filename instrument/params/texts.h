#pragma once

#include <array>
#include <string>

// How values read that aren't a number with a label.
std::string LfoRateText(double hz);
std::string ArpRateText(double hz);
std::string CentsText(double semitones);
std::string DegreesText(double degrees);
std::string PlaceText(double place);  // in a sample, 0 to 1

inline constexpr std::array<const char*, 24> kBlendModeNames{
    "Off",        "Multiply", "Darken", "Add",   "Screen", "Lighten", "Overlay", "HardLight",
    "Difference", "Subtract", "AND",    "OR",    "XOR",    "NOT",     "NAND",    "NOR",
    "XNOR",       "Greater",  "Less",   "Equal", "Gate",   "Rectify", "Fold",    "Spectral"};
inline constexpr std::array<const char*, 24> kBlendModeShortNames{
    "Off", "Mult", "Darkn", "Add", "Scrn", "Lghtn", "Ovrly", "H.Lght", "Diff", "Sub",  "AND",  "OR",
    "XOR", "NOT",  "NAND",  "NOR", "XNOR", ">",     "<",     "=",      "Gate", "Rect", "Fold", "Spec"};
// Modes lie along one way; between two of them both are heard: "Mult 40% Darkn".
std::string BlendText(double blend);
