#include "game/title_art.h"

#include <atomic>
#include <utility>

#include "base/bytes.h"
#include "game/kept.h"

namespace title_art {
namespace {

// This build carries no title art.
constexpr SealedBlock kCarried{};

constexpr size_t kExpandedSize = 200'125;

Kept<Art> g_all;
std::atomic<const Art*> g_current = nullptr;

// Unpacks literal runs and copies of earlier output. Returns false unless they give exactly
// kExpandedSize bytes.
bool expand(const std::vector<uint8_t>& packed, std::vector<uint8_t>& out) {
    out.clear();
    out.reserve(kExpandedSize);
    ByteReader reader{packed};
    while (reader.left() > 0) {
        const uint8_t command = reader.u8();
        if (command < 0x80) {
            const auto literal = reader.take(size_t{command} + 1);
            out.insert(out.end(), literal.begin(), literal.end());
        } else {
            const size_t length = (command & 0x7F) + 3;
            const size_t distance = reader.u16();
            if (distance == 0 || distance > out.size()) return false;
            // Byte by byte, since the copy may reach into what it writes.
            for (size_t i = 0; i < length; i++) out.push_back(out[out.size() - distance]);
        }
        if (!reader.ok || out.size() > kExpandedSize) return false;
    }
    return out.size() == kExpandedSize;
}

bool read_picture(ByteReader& reader, const Area& area, Picture& picture) {
    const size_t colours = reader.u8();
    const auto palette = reader.take(colours * 3);
    const auto indices = reader.take(area.pixels());
    if (!reader.ok) return false;
    picture.reserve(indices.size());
    for (const uint8_t index : indices) {
        const size_t at = size_t{index} * 3;
        picture.push_back(
            index < colours ? palette[at] << 16 | palette[at + 1] << 8 | palette[at + 2] : 0);
    }
    return true;
}

bool read_art(const std::vector<uint8_t>& bytes, Art& art) {
    ByteReader reader{bytes};
    for (auto& entry : art.sets) {
        for (PictureSet& set : entry) {
            for (size_t area = 0; area < set.size(); area++) {
                if (!read_picture(reader, kAreas[area], set[area])) return false;
            }
        }
    }
    return reader.left() == 0;
}

}  // namespace

bool unseal(const std::vector<uint8_t>& rom) {
    return unseal(rom, kCarried);
}

bool unseal(const std::vector<uint8_t>& rom, const SealedBlock& block) {
    std::vector<uint8_t> packed, bytes;
    Art art;
    const bool good =
        open_checked(block, rom, packed) && expand(packed, bytes) && read_art(bytes, art);
    g_current = good ? g_all.keep(std::move(art)) : nullptr;
    return good;
}

const Art* get() {
    return g_current;
}

}  // namespace title_art
