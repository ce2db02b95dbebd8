#pragma once

#include <cstddef>
#include <cstdint>

// FNV-1a: tells files and texts apart, quickly. Not against people who want two to be equal.
inline constexpr uint64_t kFnvStart = 14695981039346656037u;

constexpr uint64_t Fnv(const char* bytes, size_t size, uint64_t hash = kFnvStart) {
  for (size_t i = 0; i < size; ++i) hash = (hash ^ static_cast<uint8_t>(bytes[i])) * 1099511628211u;
  return hash;
}
