// tile_set.h: the 512 tiles of a video memory, unpacked to one byte a pixel.
#pragma once

#include <array>
#include <cstdint>

#include "game_data/name_table.h"
#include "game_data/tiles.h"

namespace render {

using Vram = std::array<uint8_t, 0x4000>;
using Pattern = std::array<uint8_t, game::kTileBytes>;

// Sets of colour indexes (0 to 31) and of console colours (0 to 63): bit n stands for n.
using IndexSet = uint32_t;
using ColourSet = uint64_t;

constexpr ColourSet colour_bit(int colour) {
    return ColourSet{1} << colour;
}

// A pattern with what is worked out from it.
struct DecodedTile {
    Pattern pattern{};
    game::TilePixels pixels{};
    uint16_t values = 1;   // bit n: some pixel has the value n
    uint32_t version = 0;  // changes with the pattern

    void decode(const uint8_t* bytes);

    // The colour index, 0 to 31, that `entry` shows at a pixel of its cell.
    int index_at(uint16_t entry, int x, int y) const {
        return game::entry::palette_start(entry) +
               pixels[game::entry::pattern_y(entry, y) * 8 + game::entry::pattern_x(entry, x)];
    }
    IndexSet indexes(uint16_t entry) const {
        return IndexSet{values} << game::entry::palette_start(entry);
    }
};

class TileSet {
  public:
    static constexpr int kTiles = 512;

    // Unpacks only the tiles that have changed.
    void decode_vram_tiles(const Vram& vram);

    const DecodedTile& tile(int number) const { return tiles_[number]; }
    const DecodedTile& of(uint16_t entry) const { return tiles_[game::entry::tile(entry)]; }

    int index_at(uint16_t entry, int x, int y) const { return of(entry).index_at(entry, x, y); }
    IndexSet indexes(uint16_t entry) const { return of(entry).indexes(entry); }

  private:
    std::array<DecodedTile, kTiles> tiles_{};
};

// The indexes that have `colour` on a line, and the colours that `indexes` have there.
IndexSet indexes_of_colour(const game::video::Line& line, int colour);
ColourSet colours_of(const game::video::Line& line, IndexSet indexes);

}  // namespace render
