#include "render/builder/tile_set.h"

#include <bit>
#include <cstring>

namespace render {

void DecodedTile::decode(const uint8_t* bytes) {
    std::memcpy(pattern.data(), bytes, pattern.size());
    pixels = game::planar_pixels(bytes);
    values = 0;
    for (const uint8_t value : pixels) values |= uint16_t(1 << value);
    version++;
}

void TileSet::decode_vram_tiles(const Vram& vram) {
    const uint8_t* bytes = vram.data();
    for (DecodedTile& tile : tiles_) {
        if (std::memcmp(tile.pattern.data(), bytes, game::kTileBytes) != 0) tile.decode(bytes);
        bytes += game::kTileBytes;
    }
}

IndexSet indexes_of_colour(const game::video::Line& line, int colour) {
    IndexSet indexes = 0;
    for (int i = 0; i < 32; i++) indexes |= IndexSet{game::video::colour(line, i) == colour} << i;
    return indexes;
}

ColourSet colours_of(const game::video::Line& line, IndexSet indexes) {
    ColourSet colours = 0;
    for (; indexes != 0; indexes &= indexes - 1)
        colours |= colour_bit(game::video::colour(line, std::countr_zero(indexes)));
    return colours;
}

}  // namespace render
