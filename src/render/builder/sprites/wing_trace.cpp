// TB_WING_TRACE=FILE writes a line for every picture, and one for each object that sprites were
// added for. An object's kind is L (live) or F (ghost).
//
//   F frame mode map camera_x camera_y map_left map_right
//   O id kind type x y opacity anchor [left top right bottom] sprites

#include <algorithm>
#include <climits>
#include <cstdio>

#include "base/printed.h"
#include "render/builder/sprites/sprites.h"

namespace render {

namespace {

// One file for all builders, open until the process ends.
FILE* trace_file(const std::string& path) {
    static FILE* const file = [&] {
        FILE* opened = std::fopen(path.c_str(), "w");
        if (!opened) std::fprintf(stderr, "TB_WING_TRACE: can't write %s\n", path.c_str());
        return opened;
    }();
    return file;
}

void trace_object(FILE* file, const Followed& object, int follow, const Frame& frame) {
    int left = INT_MAX, top = INT_MAX, right = INT_MIN, bottom = INT_MIN, count = 0;
    for (const Sprite& sprite : frame.sprites) {
        if (sprite.follow != follow || sprite.x + kSpriteWidth <= frame.sprite_clip_x) continue;
        left = std::min<int>(left, sprite.x);
        top = std::min<int>(top, sprite.y);
        right = std::max(right, sprite.x + kSpriteWidth);
        bottom = std::max(bottom, sprite.y + height_of(sprite));
        count++;
    }
    const std::string box = count > 0 ? printed("%d %d %d %d ", left, top, right, bottom) : "";
    std::fprintf(file, "O %u %c %02x %.2f %.2f %.3f %.0f %s%d\n", object.id, object.kind,
                 object.type, double(object.x), double(object.y), double(object.opacity),
                 double(object.anchor), box.c_str(), count);
}

}  // namespace

void trace_wings(const BuildContext& build) {
    FILE* file = trace_file(*build.switches.wing_trace);
    if (!file) return;
    const Frame& frame = build.frame;
    std::fprintf(file, "F %u %u %llu %d %d %d %d\n", frame.number, unsigned{build.raw_mode},
                 static_cast<unsigned long long>(build.learned.entities.serial), frame.camera[0],
                 frame.camera[1], frame.map_left, frame.map_right);
    int follow = 0;
    for (const Followed& object : build.memory.sprites.followed)
        trace_object(file, object, ++follow, frame);
}

}  // namespace render
