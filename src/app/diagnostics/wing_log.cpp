#include "app/diagnostics/wing_log.h"

#include <cstdio>

#include "base/env.h"
#include "base/fnv.h"

namespace {

constexpr int kInnerWing = 96;  // columns

struct Hash {
    unsigned long long value = kFnvStart;

    // Adds the lowest `bytes` bytes of the number, the lowest first.
    void add(uint32_t number, int bytes) {
        for (int i = 0; i < bytes; i++) value = fnv1a(value, uint8_t(number >> 8 * i));
    }
    void add_fraction(float number) { add(uint32_t(int32_t(number * 256)), 4); }
};

Hash columns_hash(const render::Frame& frame, int first, int count) {
    Hash hash;
    for (int y = render::kScreenY; y < render::kScreenY + render::kScreenHeight; y++) {
        for (int x = first; x < first + count; x++)
            hash.add(frame.canvas[size_t(y * render::kCanvasWidth + x)], 4);
    }
    return hash;
}

struct SpriteHashes {
    Hash looks;
    Hash motion;
};

SpriteHashes frame_hash(const render::Frame& frame) {
    SpriteHashes hashes;
    for (const render::Frame::Sprite& sprite : frame.sprites) {
        hashes.looks.add(uint16_t(sprite.x), 2);
        hashes.looks.add(uint16_t(sprite.y), 2);
        hashes.looks.add(sprite.pattern, 1);
        hashes.looks.add(sprite.tall, 1);
        hashes.looks.add(sprite.extra, 2);
        hashes.looks.add_fraction(sprite.opacity);
        hashes.motion.add_fraction(sprite.move_x);
        hashes.motion.add_fraction(sprite.move_y);
    }
    return hashes;
}

}  // namespace

void write_wing_log(uint64_t iteration, const render::Frame& frame) {
    static FILE* const file = [] {
        const auto path = env_text("TB_WING_LOG");
        return path ? std::fopen(path->c_str(), "w") : nullptr;
    }();
    if (!file) return;
    using render::kScreenWidth, render::kScreenX;
    const SpriteHashes sprites = frame_hash(frame);
    std::fprintf(file,
                 "%ld %016llx %u %d %d %d %016llx %016llx %016llx %.4f %.4f %.4f %.4f %d %d "
                 "%016llx %016llx\n",
                 long(iteration), 0ULL, frame.number, frame.camera[0], frame.camera[1],
                 frame.map != nullptr, columns_hash(frame, kScreenX - kInnerWing, kInnerWing).value,
                 columns_hash(frame, kScreenX, kScreenWidth).value,
                 columns_hash(frame, kScreenX + kScreenWidth, kInnerWing).value, frame.motion_x,
                 frame.motion_x_step, frame.motion_y, frame.motion_y_step, frame.map_left,
                 frame.map_right, sprites.looks.value, sprites.motion.value);
    std::fflush(file);
}
