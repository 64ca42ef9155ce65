// xorshift.h: a small generator of random numbers that gives the same ones on every system.
#pragma once

#include <cstdint>

// The state after this one, which is also the number drawn. From 0 it never gets away.
constexpr uint32_t xorshift32(uint32_t state) {
    state ^= state << 13;
    state ^= state >> 17;
    return state ^ state << 5;
}
