// revision.h: recognises the one revision of the game whose addresses this folder gives.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <initializer_list>
#include <span>

namespace game {

inline bool has_bytes(std::span<const uint8_t> image, size_t at,
                      std::initializer_list<uint8_t> bytes) {
    return image.size() >= at + bytes.size() &&
           std::equal(bytes.begin(), bytes.end(), image.begin() + std::ptrdiff_t(at));
}

// Whether the game's code is where the patches expect it. Most fan translations and hacks pass too.
inline bool is_needed_revision(std::span<const uint8_t> image) {
    return has_bytes(image, 0x0A94, {0xCD, 0x94, 0x26}) &&
           has_bytes(image, 0x27ED, {0xDD, 0xCB, 0x01, 0x4E, 0xC2, 0x8A, 0x27}) &&
           has_bytes(image, 0x6F44, {0x2A, 0x89, 0xC0, 0xE9});
}

}  // namespace game
