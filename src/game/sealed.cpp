#include "game/sealed.h"

#include "base/sha1.h"

std::string tagged_sha1(const char* tag, const std::vector<uint8_t>& data) {
    const std::string_view text(tag);
    std::vector<uint8_t> tagged(text.begin(), text.end());
    tagged.insert(tagged.end(), data.begin(), data.end());
    return sha1_hex(tagged);
}

std::vector<uint8_t> open_sealed(const uint8_t* sealed, size_t n,
                                 const std::vector<uint8_t>& key_block) {
    constexpr char kSeparator = ':';
    const std::string key = tagged_sha1(kKeyTag, key_block) + kSeparator;
    std::vector<uint8_t> plain(sealed, sealed + n);
    for (size_t at = 0, number = 0; at < n; number++) {
        const std::string text = key + std::to_string(number);
        for (const uint8_t byte :
             sha1({reinterpret_cast<const uint8_t*>(text.data()), text.size()})) {
            if (at == n) break;
            plain[at++] ^= byte;
        }
    }
    return plain;
}

bool open_checked(const SealedBlock& block, const std::vector<uint8_t>& key_block,
                  std::vector<uint8_t>& plain) {
    plain.clear();
    if (block.bytes.empty()) return false;
    plain = open_sealed(block.bytes.data(), block.bytes.size(), key_block);
    if (tagged_sha1(kCheckTag, plain) == block.check) return true;
    plain.clear();
    return false;
}
