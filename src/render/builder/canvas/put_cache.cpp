#include "render/builder/canvas/put_cache.h"

#include <algorithm>
#include <bit>

namespace render {

void PutCache::begin(const PictureRules& rules, int view_width) {
    constexpr size_t kFewestColumns = 8;
    constexpr int kCutColumns = 3;  // at the edges of the view and of the screen
    const size_t columns =
        std::max(kFewestColumns, std::bit_ceil(size_t(view_width / 8 + kCutColumns)));
    if (columns == columns_ && rules == rules_) return;
    if (columns != columns_) records_.assign(columns * 2 * kLines, {});
    columns_ = columns;
    rules_ = rules;
    stamp_++;
}

uint32_t LinePalettes::id_of(const game::video::Line& line, const game::video::Line& top,
                             uint8_t backdrop_colour) {
    for (const Known& known : known_) {
        if (known.id != 0 && known.line == line.cram && known.top == top.cram &&
            known.backdrop_colour == backdrop_colour)
            return known.id;
    }
    last_id_++;
    known_[last_id_ % known_.size()] = {line.cram, top.cram, backdrop_colour, last_id_};
    return last_id_;
}

}  // namespace render
