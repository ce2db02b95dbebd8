#pragma once

#include <array>

// The ways in which a block's sound is combined with those that it feeds, as "Blend" counts them.
inline constexpr std::array<const char*, 24> kBlendModeNames{
    "Off",        "Multiply", "Darken", "Add",   "Screen", "Lighten", "Overlay", "HardLight",
    "Difference", "Subtract", "AND",    "OR",    "XOR",    "NOT",     "NAND",    "NOR",
    "XNOR",       "Greater",  "Less",   "Equal", "Gate",   "Rectify", "Fold",    "Spectral"};
inline constexpr std::array<const char*, 24> kBlendModeShortNames{
    "Off", "Mult", "Darkn", "Add", "Scrn", "Lghtn", "Ovrly", "H.Lght", "Diff", "Sub",  "AND",  "OR",
    "XOR", "NOT",  "NAND",  "NOR", "XNOR", ">",     "<",     "=",      "Gate", "Rect", "Fold", "Spec"};
inline constexpr int kSpectralMode = 23;

// The last one has ways of its own.
inline constexpr std::array<const char*, 9> kSpectralBlendAlgorithmNames{
    "Subtract", "Multiply", "Darken", "Add", "Screen", "Lighten", "Overlay", "Hard Light", "Difference"};
inline constexpr std::array<const char*, 9> kSpectralBlendAlgorithmShortNames{
    "SSub", "SMult", "SDark", "SAdd", "SScrn", "SLght", "SOvrl", "SHard", "SDiff"};
