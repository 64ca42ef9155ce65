// assembly.h: from all versions of all tiles to the one picture that each has in the pack.
//
// The steps stand in the order in which they are taken; each answers the number for its log line.
//
// Start reading tiles/ here. special_tiles.h has the tiles that are painted by rules of their own.
#pragma once

#include <map>
#include <set>
#include <vector>

#include "packgen/capture/findings.h"
#include "packgen/redraw/pool.h"

namespace packgen {

using PackTiles = std::map<TileKey, TileWords>;

// Marks the corners where two golden edges of a tile meet. Answers the corners.
int round_box_corners(RedrawResults& redraws, const TilePictures& special_tiles);

// The most frequent version, or the first of those. Answers the tiles that had several.
int choose_versions(const RedrawResults& redraws, PackTiles& tiles);

void lay_special_tiles(const TilePictures& special_tiles, PackTiles& tiles);

// Turns the shop's flat cyan into folds of cloth with a golden hem. Answers the tiles.
int redraw_curtains(PackTiles& tiles, const std::vector<Dump>& shop_dumps,
                    const std::set<TileKey>& curtain_keys);

// Single pixels of the game's art that the redraw gets wrong. Answers the pixels set.
int apply_pixel_edits(PackTiles& tiles);
int pixel_edit_count();

}  // namespace packgen
