#include "support/hand_made.h"

#include <cmath>

using render::ArtPack;
using render::Frame;

void paint(Frame& frame, const Area& area, uint32_t cell) {
    for (int y = area.y; y < area.y + area.height; y++) {
        for (int x = area.x; x < area.x + area.width; x++) {
            const int row = y + render::kScreenY;
            frame.canvas[row * render::kCanvasWidth + x + render::kScreenX] = cell;
        }
    }
}

namespace {

uint32_t& texel(Frame& frame, int pattern, int x, int y) {
    return frame.atlas[(pattern / 16 * 8 + y) * render::kAtlasSize + pattern % 16 * 8 + x];
}

// A figure of 16 x 16: patterns 0 and 1 on the left, 2 and 3 on the right.
void draw_figure(Frame& frame) {
    constexpr const char* kRows[16] = {
        "     kkkkkk     ", "    krrrrrrk    ", "   krrrrrrrrk   ", "   kssssssssk   ",
        "   kskssksssk   ", "   kssssssssk   ", "    ksswwssk    ", "     kkkkkk     ",
        "   kkbbbbbbkk   ", "  kskbbbbbbksk  ", "  kskbbbbbbksk  ", "   kkbbbbbbkk   ",
        "    kbbkkbbk    ", "    kbbk kbbk   ", "   kwwwk kwwwk  ", "   kkkkk kkkkk  ",
    };
    const auto colour = [](char letter) -> uint32_t {
        switch (letter) {
            case 'k': return 0xFF000000;
            case 'r': return 0xFFFF0000;
            case 's': return 0xFFFFAA55;
            case 'b': return 0xFF0055FF;
            case 'w': return 0xFFFFFFFF;
            default: return 0;
        }
    };
    for (int y = 0; y < 16; y++) {
        for (int x = 0; x < 16; x++)
            texel(frame, x / 8 * 2 + y / 8, x % 8, y % 8) = colour(kRows[y][x]);
    }
}

void add_figure(Frame& frame, int x, int y) {
    for (int half = 0; half < 2; half++) {
        Frame::Sprite sprite;
        sprite.x = int16_t(x + half * 8);
        sprite.y = int16_t(y);
        sprite.pattern = uint8_t(half * 2);
        sprite.tall = 1;
        sprite.anchor_x = 128;
        frame.sprites.push_back(sprite);
    }
}

}  // namespace

void fill_pattern(Frame& frame, int pattern, uint32_t colour) {
    for (int y = 0; y < 8; y++) {
        for (int x = 0; x < 8; x++) texel(frame, pattern, x, y) = colour;
    }
}

void double_size(Frame& frame) {
    const auto doubled = [](const auto& pixels, int width) {
        std::vector<uint32_t> result(pixels.size() * 4);
        for (size_t i = 0; i < result.size(); i++) {
            const size_t x = i % (width * 2);
            const size_t y = i / (width * 2);
            result[i] = pixels[y / 2 * width + x / 2];
        }
        return result;
    };
    frame.scale = 2;
    frame.hi_atlas = doubled(frame.atlas, render::kAtlasSize);
    frame.hi_canvas = doubled(frame.canvas, render::kCanvasWidth);
    for (uint32_t& cell : frame.hi_canvas) cell |= 0xFF000000;
}

Lake::Lake() {
    // A sky of coloured bands that are dithered where they meet, clouds whose rims repeat the sky's
    // colours, hills, and a sea with dithered rows.
    const auto sky_colour = [](int x, int y) -> uint32_t {
        constexpr uint32_t kBands[] = {0xFF003474, 0xFF005790, 0xFF3474AC, 0xFF5790CE, 0xFF90CEFF};
        const int band = y / 24;
        return kBands[std::min(band + (y % 24 > 15 && (x + y) % 2), 4)];
    };
    ArtPack::Layer sky = make_layer(2, 120, 0, sky_colour);
    sky.flags = ArtPack::Layer::kClampRows;
    ArtPack::Layer clouds = make_layer(160, 40, 20, [&](int x, int y) -> uint32_t {
        const float away = std::hypot((x - 60) / 2.5f, y - 20);
        if (away < 12) return 0xFFFFFFFF;
        return away < 16 ? sky_colour(x, y + 20) : 0;
    });
    clouds.drift_x = 0.3f;
    ArtPack::Layer hills = make_layer(256, 60, 70, [](int x, int y) -> uint32_t {
        const float top = 20 + 18 * std::sin(x * 6.2832f / 128) * std::cos(x * 6.2832f / 256);
        if (y < top) return 0;
        return y < top + 3 ? 0xFF74CE34 : (x / 4 + y / 4) % 2 ? 0xFF347434 : 0xFF005734;
    });
    hills.parallax = 0.3f;
    ArtPack::Layer sea = make_layer(64, 70, 122, [](int x, int y) -> uint32_t {
        return (x + y) % 2 && y % 12 < 6 ? 0xFF3474CE : 0xFF0057AC;
    });
    sea.parallax = 0.5f;
    backdrop.layers = {sky, clouds, hills, sea};

    frame->pack_on = 1;
    frame->clear_colour = 0xFF003474;
    frame->backdrop = &backdrop;
    frame->number = 100;

    paint(*frame, {-216, 160, 688, 48}, kSceneCell | 0x905734);              // ground
    paint(*frame, {-216, 160, 688, 4}, kSceneCell | 0x57CE34);               // grass
    paint(*frame, {100, 160, 40, 20}, (kOpenCell | 0x02000000) | 0x5790FF);  // a pool
    paint(*frame, {170, 112, 64, 48}, kSceneCell | 0xAC9074);                // a hut
    paint(*frame, {178, 120, 24, 24}, kOpenCell);                            // its window
    paint(*frame, {210, 130, 14, 30}, kSceneCell | 0x573400);                // its door
    paint(*frame, {60, 150, 20, 10}, kSceneCell | 0x40000000 | 0x007400);    // a bush in front
    paint(*frame, {150, 140, 8, 8}, kSceneCell | 0x0C000000 | 0xFFCE00);     // an item

    draw_figure(*frame);
    add_figure(*frame, 20, 144);
    add_figure(*frame, 56, 144);   // half behind the bush
    add_figure(*frame, 240, 100);  // in the air
}
