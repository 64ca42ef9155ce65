#include "game/arena/name_table.h"

#include "base/bytes.h"
#include "game_data/rom.h"

namespace game::arena {
namespace {

constexpr int kWidth = 8 * video::kTableColumns;
constexpr int kHeight = video::kTableHeight;

int wrapped(int value, int size) {
    return (value % size + size) % size;
}

int scroll_x(const sms::Vdp& vdp) {
    return vdp.reg[8];
}
int scroll_y(const sms::Vdp& vdp) {
    return vdp.reg[9];
}

size_t address_of(const sms::Vdp& vdp, NameCell cell) {
    return video::table_address(vdp.reg[2]) + 2 * (video::kTableColumns * cell.row + cell.column);
}

}  // namespace

std::optional<NameCell> cell_of(const sms::Vdp& vdp, int row, int column) {
    const bool shown = column >= kFirstScreenColumn && column < kFirstScreenColumn + kScreenColumns;
    if (!shown || !on_map(row, column)) return std::nullopt;
    return NameCell{wrapped(8 * row + scroll_y(vdp), kHeight) / 8,
                    wrapped(8 * column - scroll_x(vdp), kWidth) / 8};
}

MapTile tile_of(const sms::Vdp& vdp, NameCell cell) {
    return {wrapped(8 * cell.row - scroll_y(vdp), kHeight) / 8,
            kFirstScreenColumn + (cell.column + scroll_x(vdp) / 8) % video::kTableColumns};
}

Spot middle_of_block(const sms::Vdp& vdp, NameCell corner) {
    return {float(wrapped(8 * corner.column + scroll_x(vdp), kWidth) + 8),
            float(wrapped(8 * corner.row - scroll_y(vdp), kHeight) + 8)};
}

NameCell quarter_of_block(NameCell corner, int quarter) {
    return {(corner.row + quarter / 2) % video::kTableRows,
            (corner.column + quarter % 2) % video::kTableColumns};
}

uint16_t word_in(const sms::Vdp& vdp, NameCell cell) {
    return read_u16(vdp.vram, address_of(vdp, cell));
}

void put_word(sms::Vdp& vdp, NameCell cell, uint16_t word) {
    const size_t at = address_of(vdp, cell);
    vdp.vram[at] = uint8_t(word);
    vdp.vram[at + 1] = uint8_t(word >> 8);
}

std::optional<uint16_t> nt_word(const sms::Vdp& vdp, int row, int column) {
    const std::optional<NameCell> cell = cell_of(vdp, row, column);
    if (!cell) return std::nullopt;
    return word_in(vdp, *cell);
}

void put_word(sms::Vdp& vdp, int row, int column, uint16_t word) {
    if (const std::optional<NameCell> cell = cell_of(vdp, row, column)) put_word(vdp, *cell, word);
}

void put_block(sms::Vdp& vdp, int block_row, int block_column, const BlockWords& words) {
    const std::optional<NameCell> corner = cell_of(vdp, 2 * block_row, 2 * block_column);
    if (!corner) return;
    for (int i = 0; i < 4; i++) put_word(vdp, quarter_of_block(*corner, i), words[i]);
}

BlockWords empty_block(std::span<const uint8_t> image) {
    BlockWords words;
    for (size_t i = 0; i < words.size(); i++) words[i] = read_u16(image, rom::kEmptyBlock + 2 * i);
    return words;
}

}  // namespace game::arena
