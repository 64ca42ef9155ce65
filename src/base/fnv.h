// fnv.h: the 64-bit FNV-1a hash, one step at a time. For keys and checksums, not against attackers.
#pragma once

#include <cstdint>

constexpr uint64_t kFnvStart = 0xCBF29CE484222325;

// In the published hash `value` is a single byte. It may be larger for keys that never leave the
// program.
constexpr uint64_t fnv1a(uint64_t hash, uint64_t value) {
    return (hash ^ value) * 0x100000001B3;
}
