#pragma once

#include <initializer_list>
#include <span>

#include "patch.h"

// Samples that were made for several keys, so that low and high ones sound like the same thing. Each key
// plays the nearest.
struct SampleRegister {
  const char* file;
  int key;
  double seconds;
};
inline constexpr SampleRegister kSteel[] = {
    {"Steel Low.wav", 45, 3.5}, {"Steel Middle.wav", 58, 3}, {"Steel High.wav", 71, 2.2}};
inline constexpr SampleRegister kNylon[] = {
    {"Nylon Low.wav", 45, 2.9}, {"Nylon Middle.wav", 58, 2.2}, {"Nylon High.wav", 71, 1.7}};
inline constexpr SampleRegister kWire[] = {
    {"Wire Low.wav", 41, 2.6}, {"Wire Middle.wav", 58, 2.2}, {"Wire High.wav", 75, 1.6}};
inline constexpr SampleRegister kQuill[] = {
    {"Quill Low.wav", 41, 3}, {"Quill Middle.wav", 58, 2.4}, {"Quill High.wav", 75, 1.8}};
inline constexpr SampleRegister kZither[] = {{"Zither Low.wav", 48, 4}, {"Zither High.wav", 68, 3}};
inline constexpr SampleRegister kFinger[] = {
    {"Finger Low.wav", 43, 1.8}, {"Finger Middle.wav", 60, 1.3}, {"Finger High.wav", 77, 0.9}};
inline constexpr SampleRegister kTongue[] = {
    {"Tongue Low.wav", 38, 2.6}, {"Tongue Middle.wav", 57, 2.3}, {"Tongue High.wav", 76, 1.6}};
inline constexpr SampleRegister kPlate[] = {{"Plate Low.wav", 67, 2.2}, {"Plate High.wav", 86, 1.5}};
inline constexpr SampleRegister kField[] = {{"Field Low.wav", 58, 2.2}, {"Field High.wav", 75, 1.6}};

// One block for each, from the first one on, all with these settings.
void PlayRegisters(Patch& patch, int firstBlock, std::span<const SampleRegister> registers,
                   std::initializer_list<Value> values);
