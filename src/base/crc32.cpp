#include "base/crc32.h"

#include <array>

namespace {

constexpr std::array<uint32_t, 256> kTable = [] {
    std::array<uint32_t, 256> table{};
    for (uint32_t byte = 0; byte < 256; byte++) {
        uint32_t sum = byte;
        for (int bit = 0; bit < 8; bit++) sum = (sum >> 1) ^ (sum & 1 ? 0xEDB88320u : 0);
        table[byte] = sum;
    }
    return table;
}();

}  // namespace

uint32_t crc32(std::span<const uint8_t> bytes, uint32_t before) {
    uint32_t sum = ~before;
    for (const uint8_t byte : bytes) sum = (sum >> 8) ^ kTable[(sum ^ byte) & 0xFF];
    return ~sum;
}
