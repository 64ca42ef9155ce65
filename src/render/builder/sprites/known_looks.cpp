#include "render/builder/sprites/known_looks.h"

#include <algorithm>
#include <cstring>

#include "base/fnv.h"
#include "render/builder/sprites/game_objects.h"

namespace render {

namespace {

namespace video = game::video;

uint16_t checksum_of_tiles(const BuildContext& build, uint16_t look) {
    const int first = video::first_sprite_tile(build.line0);
    const int tall = video::tall_sprites(build.line0);
    uint64_t hash = 0;  // and 0 it stays without pieces, as for a free entry
    for (const auto& piece : pieces_of(build.machine.rom, look)) {
        for (int tile = piece.tile & ~tall; tile <= (piece.tile | tall); tile++) {
            std::array<uint64_t, sizeof(Pattern) / sizeof(uint64_t)> rows;
            std::memcpy(rows.data(), build.tiles->tile(first + tile).pattern.data(), sizeof rows);
            for (const uint64_t row : rows) hash = fnv1a(hash, row);
        }
    }
    return uint16_t(hash >> 48);
}

template <typename Looks>
auto find(Looks& looks, uint16_t look) {
    return std::find_if(looks.begin(), looks.end(),
                        [&](const KnownLook& known) { return known.look == look; });
}

}  // namespace

void learn_look(BuildContext& build, uint16_t look) {
    Entities& entities = build.learned.entities;
    auto known = find(entities.known_looks, look);
    if (known == entities.known_looks.end()) {
        known = entities.known_looks.begin() + entities.oldest_look;
        entities.oldest_look = (entities.oldest_look + 1) % Entities::kKnownLooks;
    }
    *known = {look, checksum_of_tiles(build, look)};
}

bool has_its_tiles(const BuildContext& build, uint16_t look) {
    const auto& looks = build.learned.entities.known_looks;
    const auto known = find(looks, look);
    return known == looks.end() || known->tiles == checksum_of_tiles(build, look);
}

}  // namespace render
