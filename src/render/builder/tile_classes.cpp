#include "render/builder/tile_classes.h"

#include "render/builder/cells.h"

namespace render {

namespace {

// Pixels, of a tile's 64.
constexpr int kWaterTilePixels = 48;
constexpr int kWaterAroundPlant = 8;
constexpr int kPlantPixels = 6;

constexpr uint8_t kGreen = 0x08;
constexpr uint8_t kBrightGreen = 0x0C;

bool is_green(uint8_t colour) {
    const int green = colour >> 2 & 3;
    return green >= 2 && green > (colour & 3) && green > colour >> 4;
}

int count_pixels(const DecodedTile& tile, uint16_t entry, IndexSet indexes) {
    const IndexSet values = indexes >> game::entry::palette_start(entry);
    int count = 0;
    for (const uint8_t value : tile.pixels) count += int(values >> value & 1);
    return count;
}

}  // namespace

TileClasses::TileClasses(const game::video::Line& line, uint8_t backdrop_colour)
    : backdrop_(indexes_of_colour(line, backdrop_colour)),
      water_(indexes_of_colour(line, kWaterColour)),
      plant_(indexes_of_colour(line, kGreen) | indexes_of_colour(line, kBrightGreen)) {
    for (int i = 0; i < 32; i++) green_ |= IndexSet{is_green(game::video::colour(line, i))} << i;
}

bool TileClasses::water_tile_test(const DecodedTile& tile, uint16_t entry) const {
    if (entry & game::entry::kSolid || !has_water(tile, entry)) return false;
    return !(tile.indexes(entry) & ~water_) ||
           count_pixels(tile, entry, water_) >= kWaterTilePixels;
}

bool TileClasses::sky_tile_test(const DecodedTile& tile, uint16_t entry) const {
    const IndexSet used = tile.indexes(entry);
    if (entry & game::entry::kSolid || used & ~(water_ | plant_)) return false;
    if (!(used & water_) || !(used & plant_)) return false;
    const int water = count_pixels(tile, entry, water_);
    return water >= kWaterAroundPlant && 64 - water >= kPlantPixels;
}

}  // namespace render
