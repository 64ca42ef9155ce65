#include "render/draw/figures.h"

#include <algorithm>
#include <cmath>

namespace render {

namespace {

constexpr int kTile = 8;
constexpr int kCell = 16;

void add_tile(Point at, uint8_t pattern, float alpha, Point base, std::vector<SpriteVertex>* out) {
    // A little inside the tile, so that no edge reads the neighbour's texels.
    constexpr float kInset = 1.0f / 64;
    const float u = (pattern % 16) * kTile + kInset;
    const float v = (pattern / 16) * kTile + kInset;
    const float size = kTile - 2 * kInset;
    constexpr Point kCorners[] = {{0, 0}, {1, 0}, {0, 1}, {1, 0}, {1, 1}, {0, 1}};
    for (const Point& c : kCorners) {
        out->push_back({at.x + c.x * kTile, at.y + c.y * kTile, u + c.x * size, v + c.y * size,
                        alpha, base.x, base.y});
    }
}

// One tile, or the two of a tall sprite.
void add_sprite(const Frame::Sprite& sprite, Point at, float alpha,
                std::vector<SpriteVertex>* out) {
    const float own = sprite.own ? kOwnColours : 0;
    const Point base{sprite.x + kScreenX + own, float(sprite.y + kScreenY)};
    add_tile(at, sprite.pattern, alpha, base, out);
    if (!sprite.tall) return;
    add_tile({at.x, at.y + kTile}, sprite.pattern + 1, alpha, {base.x, base.y + kTile}, out);
}

}  // namespace

Point sprite_place(const FrameInfo& frame, const Frame::Sprite& sprite, const Look& look) {
    float offset = 0;
    float step = 0;
    if (look.subpixel) {
        offset = sprite.attached ? frame.motion_y : frame.motion_x;
        step = sprite.attached ? frame.motion_y_step : frame.motion_x_step;
    }
    const float lag = 1 - look.phase;
    return {sprite.x + offset - (step + sprite.move_x) * lag, sprite.y - sprite.move_y * lag};
}

void list_figures(const FrameInfo& frame, const Look& look, std::vector<SpriteVertex>* out) {
    out->clear();
    const float left = look.left();
    const float right = left + look.columns;
    for (auto sprite = frame.sprites.rbegin(); sprite != frame.sprites.rend(); ++sprite) {
        const bool in_view = sprite->anchor_x > left - 16 && sprite->anchor_x < right + 8;
        const float alpha = in_view ? sprite->opacity : 1;
        add_sprite(*sprite, sprite_place(frame, *sprite, look), alpha, out);
    }
}

void list_raw_figures(const FrameInfo& frame, std::vector<SpriteVertex>* out) {
    out->clear();
    for (auto sprite = frame.sprites.rbegin(); sprite != frame.sprites.rend(); ++sprite) {
        const Point at{float(sprite->x), float(sprite->y)};
        add_sprite(*sprite, at, 1, out);
    }
}

SpriteCells sprite_cells(const FrameInfo& frame, const Look& look) {
    std::array<uint16_t, kCellRows * 3> words{};
    const float shadow = 3 * std::abs(look.strength);
    const float shift = 1.5f * std::abs(look.strength) + 2;
    const float width = look.columns;
    const float height = kScreenHeight;
    const auto cell = [](float pixel, int count) {
        return std::clamp(int(std::floor(pixel / kCell)), 0, count - 1);
    };
    for (const Frame::Sprite& sprite : frame.sprites) {
        const Point place = sprite_place(frame, sprite, look);
        const float x = place.x - (look.left() - frame.shake_x);
        const float y = place.y + frame.shake_y;
        const float bottom = y + (sprite.tall ? 16 : 8) + std::max(2.0f, shadow) + shift;
        const int first_row = cell(std::min(height, y - shadow - shift), kCellRows);
        const int last_row = cell(std::min(height, bottom), kCellRows);
        const int first = cell(std::min(width, x - shadow - shift), kCellColumns);
        const int last = cell(std::min(width, x + 8 + shadow + shift), kCellColumns);
        for (int row = first_row; row <= last_row; row++) {
            for (int c = first; c <= last; c++) words[row * 3 + c / kCell] |= 1 << (c % kCell);
        }
    }
    SpriteCells cells;
    std::ranges::copy(words, cells.begin());
    return cells;
}

}  // namespace render
