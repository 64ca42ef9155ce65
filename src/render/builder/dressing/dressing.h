// dressing.h: the steps that work on the finished background, by file. dressing.cpp has their
// order.
//
// Some soften the level's square blocks and extend its waves when there is an art pack. Others
// redraw the title screen or write words. All change canvas cells in place.
#pragma once

#include <cstdint>

#include "game_data/blocks.h"
#include "render/builder/build_context.h"

namespace render {

void round_corners(BuildContext& build);     // corners.cpp
void round_block_tops(BuildContext& build);  // block_tops.cpp
void spread_wave_tops(BuildContext& build);  // wave_tops.cpp

// title_pictures.cpp
void colour_title_sky(BuildContext& build);
void draw_title_pictures(BuildContext& build);

// title_words.cpp
void mend_title_lettering(BuildContext& build);
void draw_title_caption(BuildContext& build);
void draw_title_menu(BuildContext& build);

void fade_title_backdrops(BuildContext& build);  // title_pictures.cpp

// game_letters.cpp
void draw_message_letters(BuildContext& build);
void draw_ending_letters(BuildContext& build);

void draw_run_caption(BuildContext& build);  // run_caption.cpp

inline constexpr GridBox kCanvasBox{0, 0, kCanvasWidth, kCanvasHeight};

constexpr int canvas_index(GridPoint p) {
    return canvas_index(p.x, p.y);
}

// Returns an empty cell outside the canvas.
inline uint32_t cell_at(const BuildContext& build, GridPoint p) {
    return kCanvasBox.contains(p) ? build.frame.canvas[canvas_index(p)] : 0;
}

// The cell's double-size texels no longer count: touch_up() makes new ones.
inline void put_cell(BuildContext& build, int index, uint32_t cell) {
    build.frame.canvas[index] = cell;
    build.marks.hi_written[index] = 0;
}

// Texel `within` (0 to scale - 1 each way) of a cell; only at scale 2.
inline uint32_t& texel_at(Frame& frame, GridPoint cell, GridPoint within) {
    const GridPoint p = cell * frame.scale + within;
    return frame.hi_canvas[size_t(p.y * kCanvasWidth * frame.scale + p.x)];
}

// What lies behind the level: sky, water, a far wall.
constexpr bool is_far(uint32_t cell) {
    return (flags_of(cell) & kCellScene) && (flags_of(cell) & (kCellOpen | kCellPool));
}

// A cell of the scene that hides the backdrop.
constexpr bool is_closed(uint32_t cell) {
    return (flags_of(cell) & kOpenCell) == kSceneCell;
}

constexpr bool is_ground(uint16_t map_word) {
    return game::entry::kind(map_word) == game::block::kSolid;
}

}  // namespace render
