#include "render/builder/canvas/room_colours.h"

#include <bit>

namespace render {

RoomColours::Colours RoomColours::scan(Room room) const {
    Colours colours;
    uint16_t last = kUnknownCell;
    for (int y = 0; y < kScreenTileRows; y++) {
        for (int x = 0; x < kScreenTileColumns; x++) {
            const uint16_t word = build_.map->at(room.column * kScreenTileColumns + x,
                                                 room.row * kScreenTileRows + y);
            if (word == kUnknownCell || word == last) continue;
            last = word;
            const ColourSet of_tile = colours_of(build_.line0, build_.level_tiles->indexes(word));
            colours.used |= of_tile;
            if (std::has_single_bit(of_tile)) colours.filling |= of_tile;
        }
    }
    if (colours.used == 0) colours.filling = ~ColourSet{0};
    return colours;
}

}  // namespace render
