#include "support/creature_judge.h"

#include <algorithm>

#include "render/builder/sprites/sprite_memory.h"

using render::Frame;

void CreatureJudge::watch(const Frame& frame, bool running) {
    constexpr int kNearest = 24, kFarthest = 180;  // pixels beside the screen
    constexpr float kFaint = 0.25f;
    constexpr int kSoon = 8;  // pictures; no creature of the game turns twice in so short a time
    std::map<int, Creature> now;
    for (const Frame::Sprite& sprite : frame.sprites) {
        if (!sprite.extra) continue;
        const int beside = sprite.x < 0 ? -sprite.x : sprite.x - render::kScreenWidth;
        Creature& creature =
            now.try_emplace(sprite.owner, Creature{.x = frame.camera[0] + sprite.x}).first->second;
        creature.x = std::min(creature.x, frame.camera[0] + sprite.x);
        const bool is_cut =
            sprite.x < frame.map_left || sprite.x + render::kSpriteWidth > frame.map_right;
        creature.may_pop |=
            is_cut || sprite.opacity < kFaint || beside < kNearest || beside > kFarthest;
    }
    if (running && was_running_) {
        for (auto& [owner, creature] : now) {
            const auto before = creatures_.find(owner);
            seen++;
            if (before == creatures_.end()) {
                pops += !creature.may_pop;
                continue;
            }
            const Creature& last = before->second;
            const int step = creature.x - last.x;
            const bool turned = step * last.step < 0;
            jumps += turned && last.since_turn < kSoon && !creature.may_pop && !last.may_pop;
            creature.step = step != 0 ? step : last.step;
            creature.since_turn = turned ? 0 : last.since_turn + 1;
        }
        for (const auto& [owner, creature] : creatures_)
            pops += !creature.may_pop && !now.contains(owner);
    }
    creatures_ = std::move(now);
    was_running_ = running;
}
