// layout.h: lays a text out in the cells of the console's own letters.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

namespace msgtext {

// The console writes one letter into each cell, and has only capitals, digits and a few signs. For
// every other letter it writes a blank, and the picture gets the letter as an extra one.
struct Layout {
    struct Extra {
        uint16_t appears_with;  // the place in `bytes` of the blank that it stands for
        uint8_t row, column;    // from the text's first cell
        uint8_t shift;          // pairs of pixels further right; wide letters always have some
        uint32_t code_point;
    };
    std::vector<uint8_t> bytes;  // as the game reads them, without an end mark
    std::vector<Extra> extras;
    bool fits = true;  // into `columns` cells and `lines` lines a page
};

// Lines and pages end as in rom_texts.h. Between two lines there is a free row for accents.
Layout layout(std::string_view text, int columns, int lines);

}  // namespace msgtext
