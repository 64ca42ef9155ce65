#include "render/builder/canvas/beyond_map.h"

#include "game_data/blocks.h"

namespace render {

namespace {

namespace entry = game::entry;

constexpr int kBlock = game::block::kPixels;

// A wall of fewer blocks is a ledge, which would draw a stripe across the whole wing.
constexpr int kShortestWall = 4;

bool shows_backdrop(const BuildContext& build, uint16_t word) {
    return build.classes.backdrop_pixel_test(build.level_tiles->of(word), word);
}

// `inwards` is +1 at the left edge and -1 at the right.
bool can_go_on(const BuildContext& build, int column, int row, int inwards) {
    const uint16_t word = build.map->at(column, row);
    if (word == kUnknownCell) return false;
    if (entry::kind(word) == game::block::kItem || entry::kind(word) == game::block::kBox)
        return false;
    const bool repeats = word == build.map->at(column + 2 * inwards, row);  // waves, grass, lava
    if (repeats || word & entry::kSolid) return true;
    // A wall in the background goes on, but not the one row of a pillar's capital.
    return !shows_backdrop(build, word) && !shows_backdrop(build, build.map->at(column, row ^ 1));
}

// The tile column of the block just inside the range.
int edge_column(WalledRange range, GridPoint point) {
    return (point.x < range.left ? range.left : range.right - kBlock) >> 3;
}

}  // namespace

std::optional<GridPoint> map_edge_walk(const BuildContext& build, GridPoint point) {
    const int column = edge_column({0, build.map->width * kTileSize}, point);
    const int inwards = point.x < 0 ? 1 : -1;
    const int row = point.y >> 3;
    if (!can_go_on(build, column, row, inwards) || !can_go_on(build, column + 1, row, inwards))
        return {};
    return GridPoint{column * kTileSize + (point.x & (kBlock - 1)), point.y};
}

bool WallWalker::is_wall(int column, int block_row) const {
    for (int i = 0; i < 4; i++) {
        const uint16_t word = build_.map->at(column + i % 2, block_row * 2 + i / 2);
        if (word == kUnknownCell || !(word & entry::kSolid) ||
            !build_.classes.closed(build_.level_tiles->of(word), word))
            return false;
    }
    return true;
}

int WallWalker::measure(int column, int block_row) const {
    if (!is_wall(column, block_row)) return 0;
    int top = block_row;
    int bottom = block_row + 1;
    while (bottom - top < kShortestWall && is_wall(column, top - 1)) top--;
    while (bottom - top < kShortestWall && is_wall(column, bottom)) bottom++;
    const bool at_map_end = top == 0 || bottom * 2 >= build_.map->height;
    if (bottom - top >= kShortestWall || at_map_end) return kEndless;
    return (build_.walls.mode + bottom - top) * kBlock;
}

int WallWalker::reach(WalledRange range, GridPoint point) {
    const int block_row = point.y >> 4;
    Column& known = wall_column_cache_[point.x < range.left ? 0 : 1];
    if (known.block_row != block_row || known.range != range || build_.switches.descent_perf_old)
        known = {range, block_row, measure(edge_column(range, point), block_row)};
    return known.reach;
}

std::optional<GridPoint> WallWalker::wall_run(WalledRange range, GridPoint point) {
    const int distance = point.x < range.left ? range.left - 1 - point.x : point.x - range.right;
    if (distance >= reach(range, point)) return {};
    const auto& blocks = build_.walls.blocks;
    const GridPoint block =
        blocks.empty() ? GridPoint{edge_column(range, point), point.y >> 4 << 1} : blocks.front();
    return GridPoint{block.x * kTileSize + (point.x & (kBlock - 1)),
                     block.y * kTileSize + (point.y & (kBlock - 1))};
}

}  // namespace render
