// The scene shader against plain loops over hand-made canvases.
#include "render/scene.h"

#include <algorithm>
#include <array>
#include <memory>
#include <random>

#include "support/hand_made.h"
#include "support/gpu.h"

namespace {

using render::Frame;
using render::kScreenHeight;

constexpr int kLevels[8] = {0, 52, 87, 116, 144, 172, 206, 255};

uint32_t nearest_level(int channel) {
    const auto distance = [&](int level) { return std::abs(level - channel); };
    return *std::ranges::min_element(kLevels, {}, distance);
}

uint32_t to_levels(uint32_t colour) {
    return nearest_level(colour >> 16 & 0xFF) << 16 | nearest_level(colour >> 8 & 0xFF) << 8 |
           nearest_level(colour & 0xFF);
}

class SceneTest : public GpuTest {
  protected:
    void SetUp() override {
        GpuTest::SetUp();
        quad_.make(&device());
        std::string error;
        ASSERT_TRUE(scene_.init(&device(), &quad_, &timer_, &error)) << error;
    }

    Picture draw(const Frame& frame, const render::View& view, int scale = 1) {
        const int columns = std::lround(view.aspect * kScreenHeight);
        const auto place =
            render::place_picture(columns * scale, kScreenHeight * scale, view, frame.scale == 2);
        const auto target =
            gfx::make_texture(&device(), place.scene_width, place.scene_height, gfx::Format::RGBA8,
                              gfx::kSampled | gfx::kDrawnInto);
        scene_.take(frame);
        EXPECT_TRUE(scene_.draw(target.get(), view, place));
        return read_picture(device(), target.get());
    }

  private:
    render::ScreenQuad quad_;
    render::PassTimer timer_;
    render::Scene scene_;
};
INSTANTIATE_ON_EVERY_GPU(SceneTest);

// Canvas, one backdrop layer and sprites, as a few lines of C++ see them.
uint32_t expected_colour(const Frame& frame, int x, int y) {
    const uint32_t cell = frame.canvas[(y + render::kScreenY) * render::kCanvasWidth + x +
                                       render::kScreenX];
    const uint32_t flags = cell >> 24;
    uint32_t colour = flags & render::kCellScene ? cell & 0xFFFFFF : frame.clear_colour & 0xFFFFFF;

    const bool open = !(flags & render::kCellScene) || (flags & render::kCellOpen);
    const bool plain_pool = (flags & render::kCellScene) && (flags & render::kCellPool) &&
                            !(flags & render::kCellOther);
    if (open && frame.backdrop && !plain_pool) {
        const render::ArtPack::Layer& layer = frame.backdrop->layers[0];
        const int row = y - layer.y;
        const int column = (x % layer.width + layer.width) % layer.width;
        if (row >= 0 && row < layer.height) {
            const uint32_t texel = layer.pixels[row * layer.width + column];
            if (texel >> 24 > 0x7F) colour = texel & 0xFFFFFF;
        }
    }
    for (const Frame::Sprite& sprite : frame.sprites) {
        const int column = x - sprite.x;
        const int row = y - sprite.y;
        if (column < 0 || column > 7 || row < 0 || row > (sprite.tall ? 15 : 7)) continue;
        const int pattern = (sprite.pattern + row / 8) % 256;
        const uint32_t texel = frame.atlas[(pattern / 16 * 8 + row % 8) * render::kAtlasSize +
                                           pattern % 16 * 8 + column];
        if (texel >> 24 == 0) continue;
        if (!(flags & render::kCellFront)) colour = texel & 0xFFFFFF;
        break;
    }
    return frame.pack_on ? to_levels(colour) : colour;
}

TEST_P(SceneTest, EqualsAPlainLoopOverTheCanvas) {
    std::mt19937 random(7);
    render::ArtPack::Backdrop backdrop;
    backdrop.layers.push_back(make_layer(50, 90, 30, [&](int, int) { return random(); }));

    const auto frame = std::make_unique<Frame>();
    // All flags but the two that mix the backdrop in or mark items.
    for (uint32_t& cell : frame->canvas) cell = random() & 0xE3FFFFFF;
    for (uint32_t& texel : frame->atlas) texel = (random() & 0xFFFFFF) | (random() % 2 * 0xFF000000);
    for (int i = 0; i < 64; i++) {
        Frame::Sprite sprite;
        sprite.x = static_cast<int16_t>(random() % 340) - 50;
        sprite.y = static_cast<int16_t>(random() % 200) - 8;
        sprite.pattern = i == 0 ? 255 : random();
        sprite.tall = i % 2 == 0;
        sprite.own = 1;  // their colours stay as they are
        frame->sprites.push_back(sprite);
    }
    frame->clear_colour = 0xFF804020;

    struct Case {
        const char* name;
        bool art, backdrop;
        float aspect;
    };
    const Case cases[] = {
        {"the console's colours", false, false, 4.0f / 3},
        {"with a backdrop", false, true, 4.0f / 3},
        {"remastered and wide", true, true, 16.0f / 9},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        frame->pack_on = c.art;
        frame->backdrop = c.backdrop ? &backdrop : nullptr;
        const Picture picture = draw(*frame, {.aspect = c.aspect});
        const int left = (256 - picture.w) / 2;
        int wrong = 0;
        for (int y = 0; y < picture.h; y++) {
            for (int x = 0; x < picture.w; x++) {
                const uint32_t colour = expected_colour(*frame, x + left, y);
                const uint32_t drawn = picture.at(x, y);
                if (drawn == rgba(colour >> 16, colour >> 8 & 0xFF, colour & 0xFF)) continue;
                if (wrong++ == 0) {
                    ADD_FAILURE() << "at " << x + left << ", " << y << ": " << std::hex << drawn
                                  << ", not (as 0xRRGGBB) " << colour;
                }
            }
        }
        EXPECT_EQ(wrong, 0);
        keep_picture(picture, std::string("scene ") + c.name);
    }
}

}  // namespace
