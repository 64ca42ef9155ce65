// game_objects.h: the game's objects as a picture shows them, and the pieces that they are made of.
#pragma once

#include <cstdint>
#include <span>

#include "game_data/sprite_layout.h"
#include "render/builder/build_context.h"

namespace render {

struct GameObject {
    uint8_t type = 0;  // 0: no object, or one above or below the screen
    float x = 0;       // screen pixels
    int y = 0;
    bool off_screen = false;  // left or right of the screen
    uint16_t look = 0;
};

// Copies the game's object table from RAM, where it is one step ahead of the picture. `counted`
// keeps the largest number of records that the game has used so far: any after them hold old data.
void copy_object_table(const sms::Machine& machine, Entities::Table& table, int32_t& counted);

// `shift` is added to x: the picture scrolls in whole pixels, and may be a step behind the table.
GameObject object_in(const Entities::Table& table, int slot, float shift);

// Empty if there is nothing like a sprite layout at `look`.
game::SpriteLayout pieces_of(std::span<const uint8_t> rom, uint16_t look);

}  // namespace render
