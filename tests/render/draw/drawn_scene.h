// drawn_scene.h: for tests that look at the scene before it goes to the window.
#pragma once

#include <cmath>

#include "render/draw/scene.h"
#include "support/gpu.h"

inline constexpr int kLevels[8] = {0, 52, 87, 116, 144, 172, 206, 255};

class DrawnScene : public GpuTest {
  protected:
    void SetUp() override {
        GpuTest::SetUp();
        if (HasFatalFailure()) return;
        quad_.make(&device());
        std::string error;
        ASSERT_TRUE(scene_.init(&device(), &quad_, &timer_, &error)) << error;
    }

    Picture draw(const render::Frame& frame, const render::View& view, int scale = 1) {
        const int columns = std::lround(view.aspect * render::kScreenHeight);
        const auto place = render::place_picture(columns * scale, render::kScreenHeight * scale,
                                                 view, frame.scale == 2, frame.columns);
        const auto target = gfx::make_texture(&device(), place.scene_width, place.scene_height,
                                              gfx::Format::RGBA8, gfx::kSampled | gfx::kDrawnInto);
        scene_.forget_backdrops();  // those of two cases may lie at one address
        scene_.take(frame);
        EXPECT_TRUE(scene_.draw(target.get(), view, place));
        return read_picture(device(), target.get());
    }

  private:
    render::ScreenQuad quad_;
    render::PassTimer timer_;
    render::Scene scene_;
};
