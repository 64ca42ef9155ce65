// fnv.h: the 64-bit FNV-1a hash, one step at a time. For keys and checksums, not against attackers.
#pragma once

#include <cstdint>

constexpr uint64_t kFnvStart = 0xCBF29CE484222325;

// The published hash takes one byte at a time. For keys that never leave the program `value` may be
// larger.
constexpr uint64_t fnv1a(uint64_t hash, uint64_t value) {
    return (hash ^ value) * 0x100000001B3;
}
