#include "base/sha1.h"

#include <bit>
#include <cstring>

namespace {

constexpr size_t kBlockSize = 64;

void add_block(std::array<uint32_t, 5>& state, const uint8_t* block) {
    std::array<uint32_t, 80> words;
    for (int i = 0; i < 16; i++) {
        const uint8_t* word = block + 4 * i;
        words[i] = uint32_t{word[0]} << 24 | word[1] << 16 | word[2] << 8 | word[3];
    }
    for (int i = 16; i < 80; i++) {
        words[i] = std::rotl(words[i - 3] ^ words[i - 8] ^ words[i - 14] ^ words[i - 16], 1);
    }
    auto [a, b, c, d, e] = state;
    for (int i = 0; i < 80; i++) {
        uint32_t mixed, constant;
        if (i < 20) {
            mixed = (b & c) | (~b & d), constant = 0x5A827999;
        } else if (i < 40) {
            mixed = b ^ c ^ d, constant = 0x6ED9EBA1;
        } else if (i < 60) {
            mixed = (b & c) | (b & d) | (c & d), constant = 0x8F1BBCDC;
        } else {
            mixed = b ^ c ^ d, constant = 0xCA62C1D6;
        }
        const uint32_t next = std::rotl(a, 5) + mixed + e + constant + words[i];
        e = d, d = c, c = std::rotl(b, 30), b = a, a = next;
    }
    state[0] += a, state[1] += b, state[2] += c, state[3] += d, state[4] += e;
}

}  // namespace

Sha1Digest sha1(std::span<const uint8_t> bytes) {
    std::array<uint32_t, 5> state = {0x67452301, 0xEFCDAB89, 0x98BADCFE, 0x10325476, 0xC3D2E1F0};
    const size_t whole = bytes.size() / kBlockSize * kBlockSize;
    for (size_t at = 0; at < whole; at += kBlockSize) add_block(state, bytes.data() + at);

    // The message ends with the bytes left over, a single 1 bit, zeros, and its length in bits.
    std::array<uint8_t, 2 * kBlockSize> tail{};
    const size_t rest = bytes.size() - whole;
    if (rest > 0) std::memcpy(tail.data(), bytes.data() + whole, rest);
    tail[rest] = 0x80;
    const size_t tail_size = rest + 1 + 8 <= kBlockSize ? kBlockSize : 2 * kBlockSize;
    const uint64_t bits = uint64_t{bytes.size()} * 8;
    for (int i = 0; i < 8; i++) tail[tail_size - 1 - i] = uint8_t(bits >> (8 * i));
    for (size_t at = 0; at < tail_size; at += kBlockSize) add_block(state, tail.data() + at);

    Sha1Digest digest;
    for (int i = 0; i < 20; i++) digest[i] = uint8_t(state[i / 4] >> (24 - i % 4 * 8));
    return digest;
}

std::string sha1_hex(std::span<const uint8_t> bytes) {
    constexpr char kDigits[] = "0123456789abcdef";
    std::string text;
    for (const uint8_t byte : sha1(bytes)) {
        text += kDigits[byte >> 4];
        text += kDigits[byte & 15];
    }
    return text;
}
