// vdp_line.cpp: draws one line of the picture, eight pixels at a time.
//
// A 64-bit word holds eight pixels, one in each byte, the leftmost in the lowest. A pixel's byte is
// its colour (0-15), kSpritePalette and, for the background, kInFront.
#include <algorithm>
#include <bit>
#include <cstring>

#include "console/vdp.h"

namespace sms {
namespace {

static_assert(std::endian::native == std::endian::little, "the lowest byte must lie leftmost");

constexpr uint64_t kEveryByte = 0x0101010101010101;
constexpr uint8_t kSpritePalette = 0x10;
constexpr uint8_t kInFront = 0x80;  // of every sprite

constexpr uint8_t kSpriteOverflow = 0x40;   // status
constexpr uint8_t kSpriteCollision = 0x20;  // status

constexpr int kTilesPerLine = 32;
constexpr int kNameTableHeight = 224;
constexpr int kSprites = 64;
constexpr int kSpritesPerLine = 8;
constexpr uint8_t kSpriteListEnd = 0xD0;

using BitTable = std::array<uint64_t, 256>;

// Spreads the bits of a byte over the bytes of a word, one bit plane of eight pixels.
constexpr BitTable spread_bits(bool highest_first) {
    BitTable table{};
    for (uint64_t byte = 0; byte < table.size(); byte++) {
        for (int pixel = 0; pixel < 8; pixel++) {
            const int bit = highest_first ? 7 - pixel : pixel;
            table[byte] |= (byte >> bit & 1) << (8 * pixel);
        }
    }
    return table;
}
constexpr BitTable g_bits_msb = spread_bits(true);
constexpr BitTable g_bits_lsb = spread_bits(false);  // mirrored

constexpr std::array<uint32_t, 64> kPixelOfColour = [] {
    std::array<uint32_t, 64> table{};
    for (uint32_t colour = 0; colour < table.size(); colour++) {
        const uint32_t red = (colour & 3) * 85;
        const uint32_t green = (colour >> 2 & 3) * 85;
        const uint32_t blue = (colour >> 4 & 3) * 85;
        table[colour] = 0xFF000000 | red << 16 | green << 8 | blue;
    }
    return table;
}();

uint32_t pixel_of(uint8_t colour) {
    return kPixelOfColour[colour & 0x3F];
}

// The colours of a tile's row, whose four planes begin at `planes`.
uint64_t tile_row(const uint8_t* planes, const BitTable& bits) {
    return bits[planes[0]] | bits[planes[1]] << 1 | bits[planes[2]] << 2 | bits[planes[3]] << 3;
}

uint64_t background_tile(const Vdp& vdp, int column, int y) {
    const int name_table = (vdp.reg[2] & 0x0E) << 10;
    const uint8_t* entry = &vdp.vram[name_table + y / 8 * 64 + (column & 31) * 2];
    const int attributes = entry[1];
    const int pattern = entry[0] | (attributes & 1) << 8;
    const bool mirrored = attributes & 2;
    const bool upside_down = attributes & 4;
    const int row = upside_down ? 7 - (y & 7) : y & 7;

    uint64_t tile = tile_row(&vdp.vram[pattern * 32 + row * 4], mirrored ? g_bits_lsb : g_bits_msb);
    // Colour 0 of a tile in front still lies behind the sprites; any other carries into bit 7.
    const uint64_t in_front = (tile + kEveryByte * 0x7F) & kEveryByte * kInFront;
    if (attributes & 8) tile |= kEveryByte * kSpritePalette;
    if (attributes & 16) tile |= in_front;
    return tile;
}

using Background = std::array<uint8_t, kPictureWidth + 8>;  // the last tile may hang over
using SpriteLine = std::array<uint8_t, kPictureWidth>;

void draw_background(const Vdp& vdp, int line, Background& out) {
    const bool top_stands = (vdp.reg[0] & 0x40) && line < 16;
    const bool right_stands = vdp.reg[0] & 0x80;
    const int hscroll = top_stands ? 0 : vdp.reg[8];
    const int first_column = -(hscroll >> 3);
    const int fine = hscroll & 7;

    const int scrolled_y = (line + vdp.vscroll) % kNameTableHeight;
    if (fine) {
        // The rest of this tile is drawn over by the next one.
        const uint64_t tile = background_tile(vdp, first_column - 1, scrolled_y) >> (64 - 8 * fine);
        std::memcpy(&out[0], &tile, sizeof tile);
    }
    for (int slot = 0; slot < kTilesPerLine; slot++) {
        const int y = right_stands && slot >= 24 ? line : scrolled_y;
        const uint64_t tile = background_tile(vdp, first_column + slot, y);
        std::memcpy(&out[fine + slot * 8], &tile, sizeof tile);
    }
}

// Sprites earlier in the table lie in front. Returns the status flags that they raise.
uint8_t draw_sprites(const Vdp& vdp, int line, SpriteLine& out) {
    const uint8_t* table = &vdp.vram[(vdp.reg[5] & 0x7E) << 7];
    const uint8_t* patterns = &vdp.vram[vdp.reg[6] & 4 ? 0x2000 : 0];
    const bool tall = vdp.reg[1] & 2;
    const int height = tall ? 16 : 8;
    const int shift = vdp.reg[0] & 8 ? 8 : 0;

    uint8_t flags = 0;
    int count = 0;
    for (int sprite = 0; sprite < kSprites; sprite++) {
        const uint8_t y = table[sprite];
        if (y == kSpriteListEnd) break;
        // In eight bits, so that the last 16 values of y start above the picture.
        const auto row = static_cast<uint8_t>(line - y - 1);
        if (row >= height) continue;
        if (count == kSpritesPerLine) return flags | kSpriteOverflow;
        count++;

        const uint8_t* place = table + 0x80 + 2 * sprite;
        const int pattern = tall ? place[1] & 0xFE : place[1];
        const uint64_t colours = tile_row(patterns + pattern * 32 + row * 4, g_bits_msb);
        if (colours == 0) continue;
        const int x = place[0] - shift;
        for (int pixel = std::max(0, -x); pixel < std::min(8, kPictureWidth - x); pixel++) {
            const uint8_t colour = colours >> (8 * pixel) & 0x0F;
            if (colour == 0) continue;
            if (out[x + pixel]) {
                flags |= kSpriteCollision;
            } else {
                out[x + pixel] = colour | kSpritePalette;
            }
        }
    }
    return flags;
}

}  // namespace

void Vdp::draw_line(int line, bool draw) {
    uint32_t* const out = &pixels[line * kPictureWidth];
    const uint32_t backdrop = pixel_of(cram[16 + (reg[7] & 0x0F)]);
    const bool display_on = reg[1] & 0x40;
    if (!display_on) {
        if (draw) std::fill_n(out, kPictureWidth, backdrop);
        return;
    }

    SpriteLine sprites{};
    status |= draw_sprites(*this, line, sprites);
    if (!draw) return;

    Background background;
    draw_background(*this, line, background);

    std::array<uint32_t, 32> palette;
    std::transform(cram.begin(), cram.end(), palette.begin(), pixel_of);
    for (int x = 0; x < kPictureWidth; x++) {
        const bool sprite_shows = sprites[x] != 0 && !(background[x] & kInFront);
        out[x] = palette[sprite_shows ? sprites[x] : background[x] & 0x1F];
    }
    const bool left_column_blank = reg[0] & 0x20;
    if (left_column_blank) std::fill_n(out, 8, backdrop);
}

}  // namespace sms
