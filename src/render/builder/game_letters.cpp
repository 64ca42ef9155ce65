#include "render/builder/game_letters.h"

#include <algorithm>
#include <array>
#include <utility>

#include "console/machine.h"
#include "font/font.h"
#include "game_data/ram.h"
#include "game_data/tiles.h"
#include "text/endtext.h"
#include "text/msgtext.h"

namespace render {
namespace {

constexpr int kCell = 8;
constexpr int kColumns = 32;
constexpr int kRows = 28;
constexpr int kLockedColumn = 192;  // from here on a picture may stand still vertically
constexpr uint16_t kFreeCell = 0x10B0;
constexpr int kLongestTime = 0x1000;  // in frames

using Line = sms::FrameRecord::Line;

// A letter's rows, bit 15 left, and where the first one lies from the top of its cell.
struct Shape {
    std::array<uint16_t, 16> rows{};
    int top = 0;
};

class Letters {
  public:
    explicit Letters(const sms::Machine& machine) : record_(machine.vdp.record) {
        has_rom_font_ = read_rom_font(machine.rom, rom_font_.data());
    }

    // The word of the name table there; rows and columns wrap around.
    uint16_t cell(int row, int column) const {
        const int base = (record_.lines[0].regs[2] & 0x0E) << 10;
        const int at = (base + row % kRows * 64 + column % kColumns * 2) & 0x3FFE;
        return static_cast<uint16_t>(record_.vram[at] | record_.vram[at + 1] << 8);
    }
    uint8_t colour(int entry) const { return record_.lines[0].cram[entry]; }

    Shape shape_of(uint32_t c, bool shifted, bool message) const {
        Shape shape;
        const auto take_small = [&](const uint8_t* rows) {
            std::transform(rows, rows + 8, shape.rows.begin(),
                           [](uint8_t row) { return static_cast<uint16_t>(row << 8); });
        };
        const uint32_t capital = c >= 'a' && c <= 'z' ? c - 0x20 : c;
        if (const uint8_t* japanese = message ? msgtext::jp_glyph(c) : nullptr) {
            take_small(japanese);
        } else if (has_rom_font_ && capital > 0x20 && capital < 0x60) {
            take_small(&rom_font_[(capital - 0x20) * 8]);
            shape.top = -2;
        } else if (const int slot = glyph::slot_of(c); slot >= 0) {
            std::copy_n(glyph::at(slot)->rows, 16, shape.rows.begin());
            shape.top = shifted ? -7 : -4;
        }
        return shape;
    }

    // A message box may stand in the part of the picture that doesn't scroll vertically.
    void draw(int row, int column, int shift, const Shape& shape, uint8_t colour, bool may_lock) {
        for (int r = 0; r < 16; r++) {
            for (int c = 0; c < 16; c++) {
                if (!(shape.rows[r] & 0x8000 >> c)) continue;
                const int from_left = column * kCell + 2 * shift + c;
                const int unscrolled = wrapped(row * kCell + shape.top + r);
                int y = wrapped(unscrolled - record_.lines[0].vscroll);
                if (y >= sms::kPictureHeight || !shown(y)) continue;
                int x = column_on(y, from_left);
                if (may_lock && locked(y) && x >= kLockedColumn) {
                    y = unscrolled;
                    if (y >= sms::kPictureHeight || !locked(y)) continue;
                    x = column_on(y, from_left);
                    if (x < kLockedColumn) continue;
                }
                pixels.push_back({static_cast<uint8_t>(x), static_cast<uint8_t>(y), colour});
            }
        }
    }

    std::vector<LetterPixel> pixels;

  private:
    static int wrapped(int y) { return (y + 2 * kRows * kCell) % (kRows * kCell); }
    bool shown(int y) const { return record_.lines[y].regs[1] & 0x40; }
    bool locked(int y) const { return record_.lines[y].regs[0] & 0x80; }
    int column_on(int y, int from_left) const {
        const Line& line = record_.lines[y];
        const bool still = y < 16 && (line.regs[0] & 0x40);
        return (from_left + (still ? 0 : line.regs[8])) & 0xFF;
    }

    const sms::FrameRecord& record_;
    std::array<uint8_t, 512> rom_font_{};
    bool has_rom_font_ = false;
};

// The colour that most of the story's letters have: the commonest in tile D1 that isn't the
// paper's.
int story_colour(const std::array<uint8_t, 0x4000>& vram) {
    std::array<int, 16> counts{};
    for (const uint8_t entry : game::planar_pixels(&vram[0xD1 * game::kTileBytes])) counts[entry]++;
    counts[game::tile_pixel(&vram[0xB0 * game::kTileBytes], 0)] = 0;
    return static_cast<int>(std::ranges::max_element(counts) - counts.begin());
}

}  // namespace

std::vector<LetterPixel> message_letters(const sms::Machine& machine) {
    const msgtext::Shown box = msgtext::shown();
    if (!box.open || !box.letters || box.columns == 0 || box.rows == 0) return {};
    const uint16_t now = game::ram::read_word(machine, game::ram::kFrameCounter);
    const uint16_t age = static_cast<uint16_t>(now - box.start_time);
    if (age >= kLongestTime) return {};  // also when the text is yet to begin

    Letters letters(machine);
    const int left = box.vram_address >> 1 & 31;
    const int top = box.vram_address >> 6 & 31;
    // A corner that something else stands on tells that the box is closing.
    for (const int row : {top, top + box.rows - 1}) {
        for (const int column : {left, left + box.columns - 1}) {
            if (letters.cell(row, column) != kFreeCell) return {};
        }
    }
    for (const msgtext::Letter& letter : *box.letters) {
        const int row = (top + letter.row) % kRows;
        const int column = (left + letter.column) % kColumns;
        if (letter.time >= age || letters.cell(row, column) != kFreeCell) continue;
        letters.draw(row, column, letter.shift,
                     letters.shape_of(letter.code_point, letter.shift != 0, true),
                     letters.colour(1), true);
    }
    return std::move(letters.pixels);
}

std::vector<LetterPixel> ending_letters(const sms::Machine& machine) {
    static thread_local std::vector<endtext::Cell> cells;
    endtext::shown(machine, cells);
    if (cells.empty()) return {};

    Letters letters(machine);
    const uint8_t colour = letters.colour(story_colour(machine.vdp.record.vram));
    for (const endtext::Cell& cell : cells) {
        if ((letters.cell(cell.row, cell.column) & 0xFF) != (kFreeCell & 0xFF)) continue;
        letters.draw(cell.row, cell.column, cell.shift,
                     letters.shape_of(cell.code_point, cell.shift != 0, false), colour, false);
    }
    return std::move(letters.pixels);
}

void draw_game_letters(sms::Machine& machine) {
    for (const auto& letters : {message_letters(machine), ending_letters(machine)}) {
        for (const LetterPixel& pixel : letters) {
            machine.vdp.pixels[pixel.y * sms::kPictureWidth + pixel.x] =
                0xFF000000 | game::console_colour(pixel.colour) >> 8;
        }
    }
}

}  // namespace render
