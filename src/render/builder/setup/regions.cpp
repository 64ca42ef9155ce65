// The title's pictures use the colour of its sky for other things too, and the shop has patches in
// its wall's colour. Only their shape tells them apart: they are small, or enclosed.

#include <algorithm>

#include "render/builder/setup/steps.h"

namespace render {

namespace {

namespace video = game::video;

constexpr int kPixels = kScreenWidth * kScreenHeight;

constexpr size_t kLargestGap = 1999;  // pixels
constexpr int kGapsAbove = 160;       // the line where the title's words begin
constexpr int kBlueOfAPicture = 100;  // pixels
constexpr size_t kLargestSpot = 399;  // pixels

using Region = std::vector<int>;  // pixel numbers; the first is the topmost

bool is_blue(uint8_t colour) {
    return (colour & 0x33) == 0x30;
}

template <class Visit>
void for_neighbours(int pixel, Visit visit) {
    const int x = pixel % kScreenWidth;
    if (x + 1 < kScreenWidth) visit(pixel + 1);
    if (x > 0) visit(pixel - 1);
    if (pixel + kScreenWidth < kPixels) visit(pixel + kScreenWidth);
    if (pixel >= kScreenWidth) visit(pixel - kScreenWidth);
}

template <class Test>
bool any_neighbour(const Region& region, Test test) {
    bool found = false;
    for (const int pixel : region) for_neighbours(pixel, [&](int next) { found |= test(next); });
    return found;
}

bool touches_edge(const Region& region, int left_edge) {
    return std::any_of(region.begin(), region.end(), [&](int pixel) {
        const int x = pixel % kScreenWidth;
        const int y = pixel / kScreenWidth;
        return x <= left_edge || x == kScreenWidth - 1 || y == 0 || y == kScreenHeight - 1;
    });
}

// Marks in `mask` those connected regions of `belongs` colours that are `wanted`.
template <class Belongs, class Wanted>
void mark_regions(RegionMemory& work, std::vector<uint8_t>& mask, Belongs belongs, Wanted wanted) {
    work.visited.assign(kPixels, 0);
    Region& region = work.region;
    const auto take = [&](int pixel) {
        if (work.visited[pixel] || !belongs(work.colours[pixel])) return;
        work.visited[pixel] = 1;
        region.push_back(pixel);
    };
    for (int seed = 0; seed < kPixels; seed++) {
        region.clear();
        take(seed);
        for (size_t i = 0; i < region.size(); i++) for_neighbours(region[i], take);
        if (region.empty() || !wanted(region)) continue;
        for (const int pixel : region) mask[pixel] = 1;
    }
}

void draw_background(const BuildContext& build, std::vector<uint8_t>& colours) {
    colours.resize(kPixels);
    for (int y = 0; y < kScreenHeight; y++) {
        const ShownRow row(build, y);
        for (int x = 0; x < kScreenWidth; x++) {
            const int table_x = (x - video::hscroll(build.record.lines[y])) & 0xFF;
            colours[y * kScreenWidth + x] =
                video::colour(build.line0, row.index_at(table_x / 8, table_x % 8));
        }
    }
}

// True when the memo doesn't hold this screen: it is then made ready for the search.
bool needs_search(const BuildContext& build, RegionMemo& memo) {
    RegionMemo::Key key{*build.vram, build.line0.cram, build.colours.backdrop_colour};
    for (int y = 0; y < kScreenHeight; y++) {
        const video::Line& line = build.record.lines[y];
        key.lines[y] = {line.regs[2], line.vscroll, video::hscroll(line)};
    }
    if (!memo.mask_a.empty() && key == memo.key) return false;
    memo.key = key;
    memo.mask_a.assign(kPixels, 0);
    draw_background(build, build.memory.regions.colours);
    return true;
}

void search_title(RegionMemory& work, RegionMemo& memo) {
    const auto& colours = work.colours;
    const auto is_sky = [](uint8_t colour) { return colour == kTitleSkyColour; };
    const auto is_picture = [](uint8_t colour) { return colour != kTitleSkyColour; };
    memo.mask_b.assign(kPixels, 0);

    mark_regions(work, memo.mask_a, is_sky, [&](const Region& gap) {
        return gap.size() <= kLargestGap && gap.front() < kGapsAbove * kScreenWidth &&
               any_neighbour(gap, [&](int pixel) { return colours[pixel] == kSkyColour; });
    });
    mark_regions(work, memo.mask_b, is_picture, [&](const Region& picture) {
        return std::count_if(picture.begin(), picture.end(),
                             [&](int pixel) { return is_blue(colours[pixel]); }) >= kBlueOfAPicture;
    });
    mark_regions(work, memo.mask_b, is_sky, [&](const Region& spot) {
        const auto outside = [&](int pixel) {
            return is_picture(colours[pixel]) && !memo.mask_b[pixel];
        };
        return spot.size() <= kLargestSpot && !touches_edge(spot, 0) &&
               !any_neighbour(spot, outside);
    });
    for (int pixel = 0; pixel < kPixels; pixel++) memo.mask_b[pixel] |= memo.mask_a[pixel];
}

void search_shop_old(RegionMemory& work, RegionMemo& memo, uint8_t backdrop_colour) {
    mark_regions(
        work, memo.mask_a, [&](uint8_t colour) { return colour == backdrop_colour; },
        [](const Region& region) { return !touches_edge(region, kTileSize); });
}

}  // namespace

const RegionMemo& title_regions(BuildContext& build) {
    RegionMemory& work = build.memory.regions;
    if (needs_search(build, work.title)) search_title(work, work.title);
    return work.title;
}

void search_regions(BuildContext& build) {
    if (!build.pack) return;
    RegionMemory& work = build.memory.regions;
    if (build.colours.backdrop_colour == kTitleSkyColour && !build.located) {
        const RegionMemo& title = title_regions(build);
        build.water.mask_a = title.mask_a;
        build.water.mask_b = title.mask_b;
    }
    if (build.switches.shop_window_old && build.mapless.shop_window) {
        if (needs_search(build, work.shop))
            search_shop_old(work, work.shop, build.colours.backdrop_colour);
        build.water.mask_a = work.shop.mask_a;
    }
}

}  // namespace render
