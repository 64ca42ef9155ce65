#include "render/builder/snapshots.h"

#include "render/scene/wide_tracker.h"

namespace render {

void Snapshots::learned_keep(const LearnedState& state, const FrameInfo& frame,
                             LearnedCells& cells) {
    drop_from(frame.number);
    learned_.push_back({frame.number, state, Subpixels::of(frame)});
    while (frame.number - learned_.front().frame > kHistoryFrames) learned_.pop_front();
    cells.forget_before(frame.number - kHistoryFrames);
}

std::optional<Subpixels> Snapshots::learned_recall(uint32_t frame, LearnedState& state,
                                                   LearnedCells& cells) {
    const std::optional<Learned> dropped = drop_from(frame);
    cells.undo_after(learned_.empty() ? frame - 1 : learned_.back().frame);
    if (!learned_.empty()) state = learned_.back().state;
    if (!dropped) return {};
    state.holds.held = dropped->state.holds.held;
    return dropped->frame == frame ? std::optional(dropped->places) : std::nullopt;
}

std::optional<Snapshots::Learned> Snapshots::drop_from(uint32_t frame) {
    std::optional<Learned> dropped;
    for (; !learned_.empty() && !is_before(learned_.back().frame, frame); learned_.pop_back())
        dropped = std::move(learned_.back());
    return dropped;
}

}  // namespace render
