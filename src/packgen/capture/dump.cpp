#include "packgen/capture/dump.h"

#include <algorithm>
#include <string_view>

#include "base/printed.h"

namespace packgen {
namespace {

constexpr std::string_view kRedrawGroups[] = {
    "l1",   "l10",   "l11",   "l12",   "l13",   "l14",   "l15",   "l16",   "l17",
    "l2",   "l3",    "l4",    "l5",    "l6",    "l7",    "l8",    "l9",    kShopGroup,
    "map1", "map10", "map11", "map12", "map13", "map14", "map15", "map16", "map17",
    "map2", "map3",  "map4",  "map5",  "map6",  "map7",  "map8",  "map9",
};

}  // namespace

std::string level_group(int level) {
    return "l" + std::to_string(level);
}

std::string map_group(int level) {
    return "map" + std::to_string(level);
}

std::string frame_name(int frame) {
    return printed("f%05d_bg", frame);
}

Img cut_tile(const Img& picture, const Cell& cell) {
    Img tile(kTileSize, kTileSize);
    for (Point p : kTileBox) tile[p] = picture[cell.shown_at(p)];
    return tile;
}

int redraw_group(const Dump& dump) {
    const auto found = std::find(std::begin(kRedrawGroups), std::end(kRedrawGroups), dump.group);
    return found == std::end(kRedrawGroups) ? kNotRedrawn : int(found - kRedrawGroups);
}

uint64_t order_key(const Dump& dump) {
    return uint64_t(redraw_group(dump)) << 40 | uint64_t(dump.frame) << 16;
}

}  // namespace packgen
