// zip.h: a small reader for zip archives that are held whole in memory.
//
// list() names the entries, extract() unpacks one and checks it. It reads what players have:
// unencrypted archives in one part, under 4 GB, with stored or deflated entries. Damaged archives
// are expected: no size or offset in them is trusted before it is checked.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

namespace zip {

struct Entry {
    std::string name;  // bytes as stored
    uint16_t method = 0;
    uint16_t flags = 0;
    uint32_t crc32 = 0;
    uint64_t compressed = 0;
    uint64_t size = 0;
    uint64_t offset = 0;  // of the entry's own header
};

enum class Extracted : int { Ok = 0, TooLarge = 1, Damaged = 2 };

bool is_zip(const std::vector<uint8_t>& bytes);
bool list(const std::vector<uint8_t>& zip, std::vector<Entry>& out);
// `out` is empty unless the result is ok.
Extracted extract(const std::vector<uint8_t>& zip, const Entry& entry, size_t max,
                  std::vector<uint8_t>& out);

}  // namespace zip
