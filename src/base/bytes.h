// bytes.h: reads and appends little-endian values.
//
// Files and ROM data may be cut short anywhere, so every read checks its bounds: a value that
// reaches past the end reads as 0.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

inline uint8_t read_u8(std::span<const uint8_t> bytes, size_t at) {
    return at < bytes.size() ? bytes[at] : 0;
}

inline uint16_t read_u16(std::span<const uint8_t> bytes, size_t at) {
    if (at > bytes.size() || bytes.size() - at < 2) return 0;
    return uint16_t(bytes[at] | bytes[at + 1] << 8);
}

inline uint32_t read_u32(std::span<const uint8_t> bytes, size_t at) {
    if (at > bytes.size() || bytes.size() - at < 4) return 0;
    return read_u16(bytes, at) | uint32_t(read_u16(bytes, at + 2)) << 16;
}

inline uint64_t read_u64(std::span<const uint8_t> bytes, size_t at) {
    if (at > bytes.size() || bytes.size() - at < 8) return 0;
    return read_u32(bytes, at) | uint64_t(read_u32(bytes, at + 4)) << 32;
}

inline void append_u16(std::vector<uint8_t>& out, uint16_t value) {
    out.push_back(uint8_t(value));
    out.push_back(uint8_t(value >> 8));
}

inline void append_u32(std::vector<uint8_t>& out, uint32_t value) {
    append_u16(out, uint16_t(value));
    append_u16(out, uint16_t(value >> 16));
}

inline void append_u64(std::vector<uint8_t>& out, uint64_t value) {
    append_u32(out, uint32_t(value));
    append_u32(out, uint32_t(value >> 32));
}

// Reads a file's fields one after the other. After a read past the end `ok` stays false and every
// further value is 0, so a reader can take a whole header and look at `ok` once.
struct ByteReader {
    std::span<const uint8_t> bytes;
    size_t at = 0;
    bool ok = true;

    size_t left() const { return bytes.size() - at; }

    std::span<const uint8_t> take(size_t count) {
        if (!ok || count > left()) {
            ok = false;
            return {};
        }
        const auto taken = bytes.subspan(at, count);
        at += count;
        return taken;
    }

    uint8_t u8() {
        const auto taken = take(1);
        return taken.empty() ? 0 : taken[0];
    }
    uint16_t u16() { return read_u16(take(2), 0); }
    uint32_t u32() { return read_u32(take(4), 0); }
    uint64_t u64() { return read_u64(take(8), 0); }
};
