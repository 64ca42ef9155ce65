// The fighters are the game's hero in four suits: his poses, recoloured, and the portraits.

#include "game/arena/picture/patterns.h"
#include "game_data/rom.h"

namespace game::arena {
namespace {

// A pose laid out on a sheet with room all round it.
class Sheet {
  public:
    Sheet(const sms::Vdp& vdp, const SpriteLayout& pose) {
        for (const SpriteLayout::Piece& piece : pose) {
            const TilePixels pixels = read_pattern(vdp, piece.tile);
            for (int i = 0; i < std::ssize(pixels); i++) {
                const int x = kMargin + piece.x + i % 8;
                const int y = kMargin + piece.y + i / 8;
                if (holds(x, y)) points_[y][x] = {piece.tile, i, pixels[i] == 0};
            }
        }
    }

    // Calls visit(pattern, pixel) for every clear pixel that the outline shuts in.
    template <typename Visit>
    void for_each_hole(Visit visit) {
        flood_from_border();
        for (const auto& row : points_) {
            for (const Point& point : row) {
                if (point.open && point.pattern >= 0) visit(point.pattern, point.pixel);
            }
        }
    }

  private:
    static constexpr int kSize = 48;
    static constexpr int kMargin = 16;

    struct Point {
        int pattern = -1;  // where it came from
        int pixel = 0;
        bool open = true;  // clear, and not yet reached from outside
    };

    static bool holds(int x, int y) { return x >= 0 && y >= 0 && x < kSize && y < kSize; }

    void flood_from_border() {
        std::array<int, kSize * kSize> waiting;
        int count = 0;
        const auto reach = [&](int x, int y) {
            if (!holds(x, y) || !points_[y][x].open) return;
            points_[y][x].open = false;
            waiting[count++] = kSize * y + x;
        };
        for (int i = 0; i < kSize; i++) {
            for (const int border : {0, kSize - 1}) {
                reach(i, border);
                reach(border, i);
            }
        }
        while (count > 0) {
            const int at = waiting[--count];
            for (const int step : {-1, 1}) {
                reach(at % kSize + step, at / kSize);
                reach(at % kSize, at / kSize + step);
            }
        }
    }

    std::array<std::array<Point, kSize>, kSize> points_;
};

void paint_portrait(Arena& arena, sms::Machine& machine, int player) {
    constexpr int kMargin = 4;
    const SpriteLayout pose = arena.load_pose(machine, rom::kStandRightPose, player, player, false);
    if (pose.count == 0) return;
    const int left = std::ranges::min(pose, {}, &SpriteLayout::Piece::x).x - kMargin;
    const int top = std::ranges::min(pose, {}, &SpriteLayout::Piece::y).y - kMargin;
    for (const SpriteLayout::Piece& piece : pose) {
        const TilePixels pixels = read_pattern(machine.vdp, piece.tile);
        for (int i = 0; i < std::ssize(pixels); i++) {
            const int x = piece.x - left + i % 8;
            const int y = piece.y - top + i / 8;
            if (pixels[i] == 0 || x >= kPortraitWidth || y >= kPortraitHeight) continue;
            const uint8_t colour = pixels[i] == suit_entry(arena, player)
                                       ? arena.suits[player]
                                       : machine.vdp.cram[kSpritePalette + pixels[i]];
            arena.portraits[player][y * kPortraitWidth + x] = console_colour(colour);
        }
    }
}

}  // namespace

void write_in_suit(Arena& arena, sms::Vdp& vdp, int number, TilePixels pixels, int player) {
    const bool flashes = is_seat(player) && arena.flash_entry[player] >= 0;
    const int entry = flashes ? arena.flash_entry[player] : suit_entry(arena, player);
    uint64_t mask = 0;
    for (size_t i = 0; i < pixels.size(); i++) {
        if (pixels[i] != arena.p1_suit) continue;
        pixels[i] = static_cast<uint8_t>(entry);
        if (flashes && !arena.switches.invinc_flash_old) mask |= uint64_t{1} << i;
    }
    write_pattern(vdp, number, pixels);
    arena.flash.mask[number] = mask;
    arena.flash.entry[number] = static_cast<uint8_t>(mask != 0 ? entry : 0);
}

SpriteLayout Arena::load_pose(sms::Machine& machine, size_t code, int block, int player,
                              bool mirror) {
    const int first = pattern::kBlock * block;
    const PoseTiles tiles(rom, code);
    for (int i = 0; i < std::min(tiles.count(), pattern::kBlock); i++) {
        const TilePixels pixels = tiles.pixels(i);
        write_in_suit(*this, machine.vdp, first + i, mirror ? mirrored(pixels) : pixels, player);
    }
    SpriteLayout pose = pose_layout(rom, code);
    const int width = pose.width();
    for (SpriteLayout::Piece& piece : pose) {
        piece.tile += first;
        if (mirror) piece.x = width - piece.x - 8;
    }
    return pose;
}

// The knocked-out hero is only an outline; filled, it shows whose it is.
void Arena::fill_pose(sms::Machine& machine, const SpriteLayout& pose, int colour) {
    Sheet(machine.vdp, pose).for_each_hole([&](int number, int pixel) {
        TilePixels pixels = read_pattern(machine.vdp, number);
        pixels[pixel] = static_cast<uint8_t>(colour);
        write_pattern(machine.vdp, number, pixels);
    });
}

// The round's last picture stays on the screen behind the results, so its patterns are put back.
void Arena::take_portraits(sms::Machine& machine) {
    const auto last_vram = machine.vdp.vram;
    const Flash last_flash = flash;
    flash_entry.fill(-1);  // nobody sits for it in the colours of the powder
    portraits = {};
    for (int player = 0; player < kSeats; player++) {
        if (fighters[player].present()) paint_portrait(*this, machine, player);
    }
    machine.vdp.vram = last_vram;
    flash = last_flash;
}

}  // namespace game::arena
