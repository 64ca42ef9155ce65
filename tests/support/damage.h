// damage.h: damaged copies of a file, the same ones on every run.
#pragma once

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <random>
#include <vector>

// How many damaged files a test tries; TEST_DAMAGED_FILES asks for a longer run.
inline int damaged_files(int usual) {
    const char* wanted = std::getenv("TEST_DAMAGED_FILES");
    return wanted ? std::atoi(wanted) : usual;
}

// Flips some bits or overwrites some bytes, and cuts about one copy in four short.
inline std::vector<uint8_t> damaged(std::vector<uint8_t> bytes, std::mt19937& random) {
    const auto below = [&](size_t limit) { return random() % std::max<size_t>(limit, 1); };
    if (below(4) == 0) bytes.resize(below(bytes.size()));
    if (bytes.empty()) return bytes;
    for (size_t i = 0, count = 1 + below(8); i < count; i++) {
        uint8_t& byte = bytes[below(bytes.size())];
        byte = below(2) ? uint8_t(random()) : uint8_t(byte ^ 1 << below(8));
    }
    return bytes;
}
