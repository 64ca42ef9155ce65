// cjk_glyphs.h: the Chinese, Japanese and Korean characters that the program's texts use.
//
// tools/font makes cjk_glyphs.cpp from a free bitmap font; run it when the texts have gained
// characters. The glyphs' source and licence are in cjk_glyphs.licence.txt.
#pragma once

#include <cstdint>
#include <span>

namespace render::cjk {

struct Entry {
    uint32_t code_point;
    uint16_t rows[12];  // from the top; bit 11 is the leftmost of 12 pixels
};

// Sorted by code point. A character that several languages use is in the table of each; tools/font
// gives it the same glyph in all of them.
extern const std::span<const Entry> k_ja;
extern const std::span<const Entry> k_ko;
extern const std::span<const Entry> k_zh_hans;
extern const std::span<const Entry> k_zh_hant;

}  // namespace render::cjk
