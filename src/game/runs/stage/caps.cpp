// caps.cpp: where new ground ends beside the sky, it gets the block that ends ledges in the source
// level.
#include "game/runs/stage/work.h"

namespace game::solvane::maker {
namespace {

// Each may be kNoBlock.
struct Caps {
    int left = kNoBlock;
    int right = kNoBlock;
};

Caps learn_caps(const Source& source) {
    if (source.level == level::kForest || source.tall_grass) return {};
    Tally left;
    Tally right;
    for (int row = 1; row < kScreenRows; row++) {
        for (int col = 1; col < source.width() - 1; col++) {
            const int b = source.map.at(row, col);
            const bool top = b != source.sky && source.map.at(row - 1, col) == source.sky;
            if (!top || !source.is_stone(b) || source.is_ground(b)) continue;
            left[b] += source.map.at(row, col - 1) == source.sky;
            right[b] += source.map.at(row, col + 1) == source.sky;
        }
    }
    const Caps caps{left.commonest(2), right.commonest(2)};
    if (caps.left == kNoBlock) return {caps.right, caps.right};
    if (caps.right == kNoBlock) return {caps.left, caps.left};
    return caps;
}

bool is_built(const Work& work, int row, int col) {
    const int b = work.at(row, col);
    return work.stamped.at(row, col) && work.source.is_solid(b) && !block::is_box(b) &&
           b != block::kMoneyBag;
}

// kNoBlock when the cell stays as it is.
int cap_for(const Work& work, Caps caps, int row, int col) {
    const bool open_left = work.sky(row, col - 1);
    const bool open_right = work.sky(row, col + 1);
    if (!work.sky(row - 1, col) || (!open_left && !open_right) || work.columns[col].kept)
        return kNoBlock;
    if (!is_built(work, row, col)) {
        if (!work.source.is_ground(work.at(row, col))) return kNoBlock;
        if (row < kBottomRow && !work.solid(row + 1, col) && !work.island_tops.at(row, col)) {
            trace(work.switches.cap_debug, "cap skipped level %d at %d,%d block %02x under %02x\n",
                  work.plan.level, row, col, work.at(row, col), work.at(row + 1, col));
            return kNoBlock;
        }
    }
    if (open_left && open_right) return caps.left == caps.right ? caps.left : kNoBlock;
    return open_left ? caps.left : caps.right;
}

}  // namespace

void cap_ledges(Work& work) {
    if (work.plan.water || work.plan.castle) return;
    const Caps caps = learn_caps(work.source);
    trace(work.switches.cap_debug, "caps level %d: %d %d\n", work.plan.level, caps.left,
          caps.right);
    if (caps.left == kNoBlock) return;
    ByteMap capped = work.map;
    for (int row = 1; row < kScreenRows; row++) {
        for (int col = 0; col < work.width(); col++) {
            const int cap = cap_for(work, caps, row, col);
            if (cap != kNoBlock) capped.at(row, col) = uint8_t(cap);
        }
    }
    work.map = std::move(capped);
}

}  // namespace game::solvane::maker
